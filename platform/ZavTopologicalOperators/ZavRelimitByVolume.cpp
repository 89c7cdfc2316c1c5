/*
 * Trims a body by a volume with a difference, an intersection or a skin trim, depending on the
 * mode and on whether the body is a skin, and then records which faces of the volume the skin's
 * border ends on.
 */
#include "ZavRelimitByVolume.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "SkinsKernel.h"

ZavBody* ZavRelimitByVolume::Compute() {
  // Cleared first, so that a run without a result does not leave the border of an earlier one.
  _Border.RemoveAll();
  // Lives outside the callback because its border is read after the run. The Boolean branches
  // leave it empty, and the table with it.
  InnerSkin inner;
  ZavBody* result = ZavRunAlgorithm(*this, {_Body, _Volume}, "Relimit", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape &body = ZavShapeOf(*_Body), &volume = ZavShapeOf(*_Volume);
    if (_Mode == ZavRelimitMode::Outside) return Boolean(BooleanKind::Difference, body, volume);
    if (!_Body->IsSurfacic()) return Boolean(BooleanKind::Intersection, body, volume);
    inner = SkinInside(body, volume);
    return inner.result;
  });
  if (!result) return nullptr;
  for (const auto& [edge, walls] : inner.border) {
    ZavListPtrZavFace faces;
    for (const TopoDS_Face& wall : walls) faces.Append(ZavCellOf(*GetFactory(), wall)->GetAsFace());
    _Border.Insert(ZavCellOf(*GetFactory(), edge)->GetAsEdge(), faces);
  }
  return result;
}
