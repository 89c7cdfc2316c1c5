#pragma once
#include <BRep_ListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <vector>

#include "ResultKernel.h"

class BRepTools_ReShape;

inline namespace kernel {

// Some algorithms of the kernel write new images into edges that their result shares with the input, which is then
// damaged, even when the result is thrown away. A guard that stands around such an algorithm puts them back as they
// were.
//
//   InputGuard guard(solid);
//   ... run the algorithm; whoever leaves here has refused ...
//   return guard.Separated(outcome);
class InputGuard {
 public:
  explicit InputGuard(const TopoDS_Shape& input);
  InputGuard(const InputGuard&) = delete;
  ~InputGuard() { Restore(); }

  // The outcome with edges of its own in place of those that were written to.
  KernelResult Separated(const KernelResult& outcome);

 private:
  struct Kept {
    TopoDS_Shape edge;
    BRep_ListOfCurveRepresentation curves;
  };
  void Restore();

  std::vector<Kept> _Kept;
};

// The outcome with other cells in it.
KernelResult WithExchanged(const KernelResult& outcome, BRepTools_ReShape& cells);

}  // namespace kernel
