#include "ZavThick.h"

#include <TopoDS.hxx>

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "ReintersectKernel.h"

namespace {

// What a face became after some steps: itself, its images, or nothing.
void AppendImages(const KernelResult& steps, const TopoDS_Face& face, std::vector<TopoDS_Face>& images) {
  if (steps.history->IsRemoved(face)) return;
  const TopTools_ListOfShape& modified = steps.history->Modified(face);
  for (const TopoDS_Shape& image : modified) images.push_back(TopoDS::Face(image));
  if (modified.IsEmpty()) images.push_back(face);
}

}  // namespace

ZavBody* ZavThick::Compute() {
  if (_Body->IsSurfacic() && _Offsets.empty())
    return ZavRunAlgorithm(*this, {_Body}, "Thick", "TopOpIntBadTopology",
                           [&] { return OffsetSkin(ZavShapeOf(*_Body), _Default); });
  std::vector<Offset> offsets = _Offsets;
  if (_Default != 0) {
    ZavListPtrZavFace others;
    _Body->GetAllFaces(others);
    for (const Offset& offset : _Offsets) others.Remove(offset.faces);
    offsets.push_back({others, _Default});
  }
  return ZavRunAlgorithm(*this, {_Body}, "Thick", "TopOpIntBadTopology", [&] {
    KernelResult steps;
    steps.shape = ZavShapeOf(*_Body);
    for (const Offset& offset : offsets) {
      std::vector<TopoDS_Face> faces;
      for (const TopoDS_Face& face : ZavFacesOf(*_Body, offset.faces)) AppendImages(steps, face, faces);
      if (!faces.empty() && offset.distance != 0) steps.Then(OffsetFaces(steps.shape, faces, offset.distance));
    }
    return steps;
  });
}
