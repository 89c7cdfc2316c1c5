#pragma once
#include <optional>

#include "ZavRmbPpg.h"

// A fillet in pieces: cylinders, tori and balls of nearly one radius that continue each other. Finds the radius that
// they have in common, and what the fillet rests on.
class ZavRmbFltB : public ZavRmbPpg {
 public:
  ZavRmbFltB(ZavRmbContainer* container, ZavTopRmbFac* seed);

  // Once each, in this order.
  void AnalyseBorders();  // finds the faces that it touches
  void AnalyseRadii();
  void LinkSupportSpecs();  // a fillet follows what it rests on, a ball its fillets
  void ApplyToSpecs();      // proposes the common radius; nothing for a single face

  double GetWeightedRadius() const;  // by area
  // Too short to be meant: between pieces that should have continued each other.
  const ZavListPtrZavTopRmbEdg& GetBorderProblemEdges() const { return _ProblemEdges; }

 protected:
  int GetLoopMode() const override { return 1; }
  bool Accept(ZavTopRmbFac* current, ZavTopRmbFac* neighbour) override;
  void Finish() override;

 private:
  // Counts the borders; marks the edges between pieces and gives those on the border.
  int CollectBorder(ZavListPtrZavTopRmbEdg& border) const;

  ZavListPtrZavTopRmbEdg _ProblemEdges;
  bool _BordersAnalysed = false, _Rests = false;
  std::optional<double> _Radius;
  double _SolidArea = 0;
};
