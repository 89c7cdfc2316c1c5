#include "ZavTopExtrapolWireOpe.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "WiresKernel.h"
#include "ZavCellKernel.h"

ZavBody* ZavTopExtrapolWireOpe::Compute() {
  return ZavRunAlgorithm(*this, {_Wire}, "WireExtrapolation", "TopOpIntBadTopology", [&] {
    KernelResult result{ZavShapeOf(*_Wire)};
    if (result.shape.IsNull() || result.shape.ShapeType() != TopAbs_WIRE)
      throw KernelFailure("there is not exactly one wire", {result.shape});
    for (const Step& step : _Steps) {
      ZavCheckCells(*_Wire, {step.end});
      const std::vector<TopoDS_Vertex> ends =
          ImagesOf(std::vector{TopoDS::Vertex(step.end->GetKernel().shape)}, *result.history);
      if (ends.size() != 1) throw KernelFailure("the end is gone", {result.shape});
      result.Then(ExtendWire(TopoDS::Wire(result.shape), ends.front(), step.length, _Continuity));
    }
    return result;
  });
}
