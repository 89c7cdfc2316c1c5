#pragma once
#include "ZavMathAxis.h"
#include "ZavfynSweepableElementCriteria.h"

class ZavHoxOutput;

// Whether the ribbon faces turn around one axis, and of which kind they are. Every element has an axis and radii: those
// of other elements follow the edges that run along the sweep.
class ZavfynSweepableElementAxialType : public ZavfynSweepableElementCriteria {
 public:
  enum Kind { None, Cylinder, Sphere, Tore };

  using ZavfynSweepableElementCriteria::ZavfynSweepableElementCriteria;
  bool IsRevolution() const { return Require(), _IsRevolution; }
  Kind GetKind() const { return Require(), _Kind; }  // None for cylinders of several radii
  const ZavMathAxis& GetAxis() const { return Require(), _Axis; }
  double GetMinRadius() const { return Require(), _MinRadius; }
  double GetMaxRadius() const { return Require(), _MaxRadius; }
  bool HasSameAxis(const ZavfynSweepableElementAxialType& other) const;  // within ten degrees

  void Dump(ZavHoxOutput& output) const;

 private:
  void Compute() override;
  void ComputeMeanAxis();
  void TurnAxisOfSphere();
  void ComputeRadii();

  bool _IsRevolution = false;
  Kind _Kind = None;
  ZavMathAxis _Axis;
  double _MinRadius = 0, _MaxRadius = 0;
};
