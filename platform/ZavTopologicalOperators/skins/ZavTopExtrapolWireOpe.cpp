/*
 * Lengthens or shortens a wire step by step, each step working on the result of the one before.
 */
#include "ZavTopExtrapolWireOpe.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "ShapeBasics.h"
#include "TolerancesKernel.h"
#include "WiresKernel.h"
#include "ZavCellKernel.h"

ZavBody* ZavTopExtrapolWireOpe::Compute() {
  return ZavRunAlgorithm(*this, {_Wire}, "WireExtrapolation", "TopOpIntBadTopology", [&] {
    KernelResult result{ZavShapeOf(*_Wire)};
    // ExtendWire takes a wire, so the edges of a body of another type are joined into one first.
    if (result.shape.ShapeType() != TopAbs_WIRE)
      result.Then(JoinWires(CellListOf(result.shape, TopAbs_EDGE), LengthTolerance));
    for (const Step& step : _Steps) {
      ZavCheckCells(*_Wire, {step.end});
      // The caller named the end on the original wire; the history leads to where it is now. No
      // image, or more than one, stops the run.
      const std::vector<TopoDS_Vertex> ends =
          ImagesOf(std::vector{TopoDS::Vertex(step.end->GetKernel().shape)}, *result.history);
      if (ends.size() != 1) throw KernelFailure("the end is gone", {result.shape});
      result.Then(ExtendWire(TopoDS::Wire(result.shape), ends.front(), step.length, _Continuity));
    }
    return result;
  });
}
