/*
 * Unites several bodies into one, either by a single join of all shapes or, without
 * simplification, by one union after another.
 */
#include "ZavJexMultiBodyMergerOpe.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavJexMultiBodyMergerOpe::Compute() {
  // The union path below starts from the first shape, so it needs at least one body.
  if (_Bodies.IsEmpty()) return nullptr;
  return ZavRunAlgorithm(*this, _Bodies, "Merge", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Shape> shapes;
    for (const ZavBody* body : _Bodies) shapes.push_back(ZavShapeOf(*body));
    if (_Simplify) return Join(shapes);
    KernelResult merged{shapes.front()};
    // Each union works on the result so far; a single body skips the loop and keeps its shape.
    for (size_t i = 1; i < shapes.size(); ++i) merged.Then(Boolean(BooleanKind::Union, merged.shape, shapes[i], false));
    return merged;
  });
}
