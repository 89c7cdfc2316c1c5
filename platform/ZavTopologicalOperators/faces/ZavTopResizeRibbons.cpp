/*
 * Resizes fillets and chamfers by way of ResizeRibbons. Chamfers are looked up among the bevels
 * that the body knows, and pass on their growth there. The resizing is first tried through
 * ChangeWithSidesBack, then on the body as it is.
 */
#include "ZavTopResizeRibbons.h"

#include <algorithm>

#include "OperatorKernel.h"
#include "ResizeKernel.h"
#include "ZavBevelsToKeep.h"
#include "ZavUsedUpSides.h"

ZavBody* ZavTopResizeRibbons::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "ResizeRibbons", "TopOpIntBadTopology", [&] {
    std::vector<RoundToResize> rounds;
    for (const Fillet& fillet : _Fillets)
      rounds.push_back({ZavFacesOf(*_Body, fillet.faces), fillet.radius, fillet.growth});
    std::vector<BevelToKeep> bevels = ZavBevelsToKeep(*_Body);
    for (const Chamfer& chamfer : _Chamfers) {
      const TopoDS_Face face = ZavFacesOf(*_Body, chamfer.faces).front();
      // The first face is enough to find the bevel. IsSame disregards orientation, so a reversed
      // face matches too.
      const auto bevel = std::find_if(bevels.begin(), bevels.end(), [&](const BevelToKeep& each) {
        return std::any_of(each.faces.begin(), each.faces.end(), [&](const auto& own) { return own.IsSame(face); });
      });
      if (bevel == bevels.end()) ZAV_THROW(InvalidInternalData);
      std::copy_n(chamfer.growth, 2, bevel->growth);
    }
    const TopoDS_Shape& shape = ZavShapeOf(*_Body);
    std::vector<TopoDS_Face> faces;
    for (const RoundToResize& round : rounds) std::ranges::copy(round.faces, std::back_inserter(faces));
    for (const Chamfer& chamfer : _Chamfers)
      std::ranges::copy(ZavFacesOf(*_Body, chamfer.faces), std::back_inserter(faces));
    // This works on another shape than the body, so rounds and bevels have to be traced to it
    // through its history first.
    const auto resize = [&](const KernelResult& now) {
      std::vector<RoundToResize> others = rounds;
      for (RoundToResize& round : others) round.faces = ImagesOf(round.faces, *now.history);
      return ResizeRibbons(now.shape, others, ImagesOf(bevels, *now.history));
    };
    const auto resized = ChangeWithSidesBack(shape, faces, ZavBevelsToKeep(*_Body), ZavUsedUpSides(*_Body), resize);
    return resized ? *resized : ResizeRibbons(shape, rounds, bevels);
  });
}
