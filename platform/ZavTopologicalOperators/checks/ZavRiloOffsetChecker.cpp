/*
 * Compares the offsets recorded in a live body with its actual geometry, taking the leading skin
 * as the one that distances are measured from. An offset first has to be complete; only then are
 * its elements measured and the faces that do not fit collected. Run stores those faces for the
 * caller, while ForgetBroken makes the same judgement anew with a list of its own, so it needs no
 * run before it and leaves the stored faces alone.
 */
#include "ZavRiloOffsetChecker.h"

#include <algorithm>
#include <cmath>

#include "ZavCellManifoldGroupUtilities.h"
#include "ZavDRepNavigator.h"
#include "ZavRiloOffsetUtilities.h"

bool ZavRiloOffsetChecker::IsComplete(const ZavCellManifoldOffsetNavigator& offset) const {
  const ZavLiveBody* reference = offset.GetReferenceLiveBody();
  if (!reference) return false;
  for (short skin = 0; skin < offset.GetNumberOfSkins(); ++skin) {
    ZavListPtrZavCellManifold elements;
    offset.GetSkinCellManifolds(skin, elements);
    const bool holds = std::all_of(elements.begin(), elements.end(), [&](const ZavCellManifold* element) {
      ZavListPtrZavCellManifold origins;
      offset.GetReferenceCellManifold(element, origins);
      return _Live.Contains(element) && std::all_of(origins.begin(), origins.end(),
                                                    [&](const auto* origin) { return reference->Contains(origin); });
    });
    if (elements.IsEmpty() || !holds) return false;
  }
  return true;
}

bool ZavRiloOffsetChecker::IsAtDistance(const ZavCellManifoldOffsetNavigator& offset, short skin,
                                        ZavCellManifold& element) const {
  if (ZavRiloOffsetUtilities::IsFittedIn(element)) return true;
  const short leading = offset.GetLeadingSkin();
  ZavListPtrZavFace faces;
  element.GetFaces(faces);
  const ZavListPtrZavFace there = ZavRiloOffsetUtilities::GetFacesOnSkin(offset, {&element}, leading);
  const double distance = offset.GetDistance(skin, leading);
  // One matching face is enough. A failed measurement comes back as -1, which is more than the
  // play away from any distance of 0 or more and so never matches.
  return std::any_of(there.begin(), there.end(), [&](const ZavFace* face) {
    const double thickness = ZavRiloOffsetUtilities::GetThickness(*_Live.GetBody(), *faces[1], *face, distance);
    return std::abs(thickness - distance) < ZavRiloOffsetUtilities::GetPlay(distance);
  });
}

void ZavRiloOffsetChecker::AppendFacesElsewhere(const ZavCellManifoldOffsetNavigator& offset,
                                                ZavListPtrZavFace& faces) const {
  ZavListPtrZavCellManifold leading;
  offset.GetSkinCellManifolds(offset.GetLeadingSkin(), leading);
  for (short skin = 0; skin < offset.GetNumberOfSkins(); ++skin) {
    if (skin == offset.GetLeadingSkin()) continue;
    ZavListPtrZavCellManifold elements;
    offset.GetSkinCellManifolds(skin, elements);
    for (ZavCellManifold* element : elements)
      if (!IsAtDistance(offset, skin, *element)) element->GetFaces(faces);
    // The other direction: an element of the leading skin without a face on this skin is a gap
    // that the loop above cannot see.
    for (ZavCellManifold* element : leading)
      if (ZavRiloOffsetUtilities::GetFacesOnSkin(offset, {element}, skin).IsEmpty()) element->GetFaces(faces);
  }
}

int ZavRiloOffsetChecker::Run() {
  _Broken.RemoveAll();
  for (const auto& offset : ZavDRepNavigator(&_Live).GetCellManifoldOffsetNavigators()) {
    // Stops at the first incomplete offset without adding faces for it, so a result of 1 can come
    // with an empty list of broken faces.
    if (!IsComplete(*offset)) return 1;
    AppendFacesElsewhere(*offset, _Broken);
  }
  return _Broken.IsEmpty() ? 0 : 1;
}

void ZavRiloOffsetChecker::ForgetBroken() {
  for (const auto& offset : ZavDRepNavigator(&_Live).GetCellManifoldOffsetNavigators()) {
    ZavListPtrZavFace elsewhere;
    // Measuring needs complete skins, so an incomplete offset goes without being measured.
    if (IsComplete(*offset)) AppendFacesElsewhere(*offset, elsewhere);
    if (!IsComplete(*offset) || !elsewhere.IsEmpty())
      ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(_Live, offset->GetNetworkGroup());
  }
}
