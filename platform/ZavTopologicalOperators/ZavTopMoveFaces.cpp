/*
 * Moves groups of faces one after another and then puts faces on new surfaces, all in one run.
 * Each step works on the shape the last one left, so ImagesOf first carries the caller's faces
 * through the history so far.
 */
#include "ZavTopMoveFaces.h"

#include "OperatorKernel.h"
#include "ReintersectKernel.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

#include <TopoDS.hxx>

// What became of faces in the steps done so far.
static std::vector<TopoDS_Face> ImagesOf(const ZavListPtrZavFace& faces, const KernelResult& soFar) {
  std::vector<TopoDS_Face> images;
  for (const TopoDS_Face& face : ZavFacesOf(faces)) {
    const TopTools_ListOfShape& modified = soFar.history->Modified(face);
    // An untouched face stands for itself, a split one gives several images and a removed one
    // none.
    if (modified.IsEmpty() && !soFar.history->IsRemoved(face)) images.push_back(face);
    for (const TopoDS_Shape& image : modified) images.push_back(TopoDS::Face(image));
  }
  return images;
}

ZavBody* ZavTopMoveFaces::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "MoveFaces", "TopOpIntBadTopology", [&] {
    KernelResult result;
    result.shape = ZavShapeOf(*_Body);
    for (const Move& each : _Moves)
      result.Then(MoveFaces(result.shape, ImagesOf(each.faces, result), KernelTransformation(each.move)));
    // Gathered only after the last move, as each face must be one of the moved shape.
    std::vector<SurfaceChange> changes;
    for (const Surface& each : _Surfaces)
      for (const TopoDS_Face& face : ImagesOf({each.face}, result)) changes.push_back({face, each.surface->GetKernel().surface});
    if (!changes.empty()) result.Then(ReplaceSurfaces(result.shape, changes));
    return result;
  });
}
