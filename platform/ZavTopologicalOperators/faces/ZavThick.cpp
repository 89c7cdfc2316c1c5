#include "ZavThick.h"

#include "GroovesKernel.h"
#include "OffsetSkinKernel.h"
#include "OperatorKernel.h"
#include "ReintersectKernel.h"
#include "RoundFormsKernel.h"
#include "SimpleFormsKernel.h"
#include "ZavBevelsToKeep.h"

// Where bores run into others, sorting out the faces takes much longer than cutting, if it ever ends.
static KernelResult OffsetOrRemake(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets,
                                   const std::vector<BevelToKeep>& bevels) {
  if (BoresReachOthers(solid, offsets))
    if (const auto remade = RemakeRoundForms(solid, offsets)) return *remade;
  try {
    return OffsetFaces(solid, offsets, false, false, bevels);
  } catch (const KernelFailure&) {
    const auto remade = RemakeRoundForms(solid, offsets);
    if (!remade) throw;
    return *remade;
  }
}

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
    std::vector<FacesToOffset> together;
    std::vector<TopoDS_Face> all;
    for (const Offset& offset : offsets) {
      if (offset.distance == 0) continue;
      together.push_back({ZavFacesOf(*_Body, offset.faces), offset.distance});
      all.insert(all.end(), together.back().faces.begin(), together.back().faces.end());
    }
    KernelResult result = WithSimpleForms(ZavShapeOf(*_Body), all);
    for (FacesToOffset& offset : together) offset.faces = ImagesOf(offset.faces, *result.history);
    if (const auto past = WidenPastPockets(result.shape, together)) {
      result.Then(*past);
      if (together.empty()) return result;
    }
    const auto bevels = ZavBevelsToKeep(*_Body, _BevelsFollow);
    result.Then(OffsetOrRemake(result.shape, together, ImagesOf(bevels, *result.history)));
    return WithGroovesFilled(ZavShapeOf(*_Body), result, _BevelsFollow ? bevels : ZavBevelsToKeep(*_Body));
  });
}
