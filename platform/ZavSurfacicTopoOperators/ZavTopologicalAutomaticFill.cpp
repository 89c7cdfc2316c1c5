#include "ZavTopologicalAutomaticFill.h"

#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavTopologicalAutomaticFill::Compute() {
  return ZavRunAlgorithm(*this, {_Wire}, "Fill", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape& shape = ZavShapeOf(*_Wire);
    const TopExp_Explorer wire(shape, TopAbs_WIRE);
    if (!wire.More()) throw KernelFailure("the wire is not closed", {shape});
    return FillWire(TopoDS::Wire(wire.Current()));
  });
}
