/*
 * Offsets a surfacic body without offsets of its own as one skin, and anything else by groups of
 * faces, each with its distance.
 */
#include "ZavThick.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "ReintersectKernel.h"
#include "ZavBevelsToKeep.h"

ZavBody* ZavThick::Compute() {
  if (_Body->IsSurfacic() && _Offsets.empty())
    return ZavRunAlgorithm(*this, {_Body}, "Thick", "TopOpIntBadTopology",
                           [&] { return OffsetSkin(ZavShapeOf(*_Body), _Default); });
  std::vector<Offset> offsets = _Offsets;
  // On a box with two faces at 3 and a default of 1, the other four get 1. A zero default or
  // distance leaves its faces out of the call.
  if (_Default != 0) {
    ZavListPtrZavFace others;
    _Body->GetAllFaces(others);
    for (const Offset& offset : _Offsets) others.Remove(offset.faces);
    offsets.push_back({others, _Default});
  }
  return ZavRunAlgorithm(*this, {_Body}, "Thick", "TopOpIntBadTopology", [&] {
    std::vector<FacesToOffset> together;
    for (const Offset& offset : offsets)
      if (offset.distance != 0) together.push_back({ZavFacesOf(*_Body, offset.faces), offset.distance});
    return OffsetFaces(ZavShapeOf(*_Body), together, false, false,
                       _BevelsFollow ? ZavBevelsToKeep(*_Body) : std::vector<BevelToKeep>());
  });
}
