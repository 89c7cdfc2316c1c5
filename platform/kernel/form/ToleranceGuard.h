#pragma once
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

  const FaceGraph _Cells;
  const std::vector<double> _Were;  // of the vertices, then of the edges
};

}  // namespace kernel
