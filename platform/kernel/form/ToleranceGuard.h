#pragma once
#include <BRep_CurveRepresentation.hxx>
#include <Geom2d_Curve.hxx>
#include <utility>
#include <vector>

#include "FaceGraph.h"

inline namespace kernel {

// Algorithms raise tolerances of what they are given where they go astray, and sometimes where they do not. A guard
// puts them back.
//
//   const ToleranceGuard tolerances(solid);
//   ... run the algorithm; whoever leaves here has refused ...
//   return tolerances.Separated(outcome);
class ToleranceGuard {
 public:
  explicit ToleranceGuard(const TopoDS_Shape& input);
  ToleranceGuard(const ToleranceGuard&) = delete;
  ~ToleranceGuard();
  bool HaveChanged() const;
  // The outcome with cells of its own in place of those that had to become rougher.
  KernelResult Separated(const KernelResult& outcome) const;

 private:
  std::vector<double> Now() const;
  void RestoreCurves();

  const FaceGraph _Cells;
  const std::vector<double> _Were;  // of the vertices, then of the edges
  // Images that had to become rougher as well go back with the tolerance: those of each edge, up to its end.
  std::vector<std::pair<Handle(BRep_CurveRepresentation), Handle(Geom2d_Curve)>> _Curves;
  std::vector<size_t> _Ends;
};

}  // namespace kernel
