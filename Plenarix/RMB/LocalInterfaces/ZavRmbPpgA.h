#pragma once
#include "ZavMathDirection.h"
#include "ZavRmbPpg.h"

// Cylinders, cones and tori around one axis. Finds the direction that they have in common, helped by the planes at
// their ends, and proposes it for what the faces become.
class ZavRmbPpgA : public ZavRmbPpg {
 public:
  ZavRmbPpgA(ZavRmbContainer* container, ZavTopRmbFac* seed);

  void Analyse();  // once
  void ApplyToSpecs();
  const ZavMathDirection& GetDirection() const { return _Direction; }

 protected:
  bool Accept(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) override;
  void Finish() override;

 private:
  void ReportMismatch(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) const;
  void AnalyseAxes();
  void AnalyseEndPlanes();
  void TraceSidePlanes() const;
  void TraceDimensions() const;
  ZavTopRmbFac* ChooseReferencePlane() const;
  bool Snap(ZavMathDirection& direction, const char* trace) const;

  ZavListPtrZavTopRmbFac _EndPlanes, _SidePlanes;
  double _Area = 0;
  ZavMathDirection _Direction;
  bool _Analysed = false;
};
