/*
 * Collects the wires' shapes and joins them with JoinWires at the factory's resolution; an empty
 * list gives null without a run.
 */
#include "ZavTopAssemble.h"

#include "OperatorKernel.h"
#include "WiresKernel.h"

ZavBody* ZavTopAssemble::Compute() {
  if (_Wires.IsEmpty()) return nullptr;
  return ZavRunAlgorithm(*this, _Wires, "Assemble", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Shape> shapes;
    for (const ZavBody* wire : _Wires) shapes.push_back(ZavShapeOf(*wire));
    return JoinWires(shapes, GetFactory()->GetResolution());
  });
}
