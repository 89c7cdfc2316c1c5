/*
 * Finds where a removed fillet, chamfer or draft would go on the present body and describes it as
 * a digitized feature, without building it. Compute asks the follower for its live one and lets
 * LocateRibbon or LocateDraft fill _Feature. Both go through the initial body without the feature,
 * from which Map carries cells to _Body. LocateRibbon also collects _LocationCells, from which
 * GetContextualLocation makes a body on demand, so Compute has to run before it.
 */
#include "ZavContextualRedoOpe.h"

#include "ZavCellMappingInBodies.h"
#include "ZavDigitizedRibbons.h"
#include "ZavHoxnull.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloShapeUtilities.h"

ZavListPtrZavCell ZavContextualRedoOpe::Map(ZavBody* from, ZavBody* to, const ZavListPtrZavCell& cells) const {
  ZavListPtrZavCell images;
  ZavCellMappingInBodies mapping(from, to, _Data, cells);
  mapping.RunOperator();
  mapping.GetMappingCells(cells, images);
  // Several cells can share a nearest image, which must count once.
  images.RemoveDuplicates();
  return images;
}

static ZavListPtrZavCell CellsOf(const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavCell cells;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetCells(cells);
  return cells;
}

void ZavContextualRedoOpe::LocateRibbon(const ZavRiloBoneFollower& follower) {
  ZavBody* const with = follower.GetInitialBodyWithContextualFeature();
  ZavBody* const without = follower.GetInitialBodyWithoutContextualFeature();
  ZavListPtrZavEdge sharp, edges;
  follower.GetPersistentInfra()->GetListOfPersistentEdgesRepresentation(
      follower.GetEdgesToFillet(), follower.GetInitialPersistentBodyWithoutContextualFeature(), sharp);
  ZavRiloShapeUtilities::GetEdges(Map(without, _Body, sharp), edges);
  // Without a sharp edge on _Body there is nothing to put the ribbon on, so _Feature and
  // _LocationCells stay empty.
  if (edges.IsEmpty()) return;
  // These cells belong to the initial body without the feature, not to _Body.
  _LocationCells = sharp;
  if (const ZavBoneFillet* fillet = follower.GetBoneManifold()->GetAsBoneFillet()) {
    _Feature = std::make_unique<ZavDigitizationFillet>(edges, fillet->GetDefinition());
    return;
  }
  const ZavBoneChamfer* chamfer = follower.GetBoneManifold()->GetAsBoneChamfer();
  if (!chamfer) return;
  double first = 0, second = 0;
  int type = 0;
  bool swapped = false;
  ZavRiloChamferUtilities::GetTargetChamferValues(chamfer, first, second, type, swapped, 0, nullptr);
  ZavListPtrZavFace supports[2];
  for (const int side : {0, 1}) {
    const ZavBoneChamfer::Definition& is = chamfer->GetDefinition();
    // The supports are known on the body with the ribbon, so they take two steps: to the body
    // without it, then to _Body.
    const ZavListPtrZavCell there = Map(with, without, CellsOf(side == 0 ? is.firstSupports : is.secondSupports));
    _LocationCells.Append(there);
    // If the target values came out swapped, the supports swap too, so that first still goes with
    // supports[0]: side 0 then fills supports[1].
    ZavRiloShapeUtilities::GetFaces(Map(without, _Body, there), supports[swapped ? 1 - side : side]);
  }
  _Feature = std::make_unique<ZavDigitizationChamfer>(edges, first, second, type, supports[0], supports[1]);
}

void ZavContextualRedoOpe::LocateDraft(const ZavRiloDraftFollower& follower) {
  const ZavDraftManifold* draft = follower.GetDraftManifold();
  if (!draft) return;
  const auto locate = [&](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavFace before, without, located;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(before);
    // The step between the two initial bodies goes by persistent faces; the one to _Body goes by
    // nearest cells.
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
        before, follower.GetInitialPersistentBodyWithContextualFeature(),
        follower.GetInitialPersistentBodyWithoutContextualFeature(), without);
    ZavRiloShapeUtilities::GetFaces(Map(follower.GetInitialBodyWithoutContextualFeature(), _Body, without), located);
    return located;
  };
  const ZavListPtrZavFace faces = locate(draft->GetCellManifolds()), neutral = locate(draft->GetNeutralCellManifolds());
  // If either the drafted or the neutral faces are lost on _Body, _Feature stays null.
  if (!faces.IsEmpty() && !neutral.IsEmpty())
    _Feature =
        std::make_unique<ZavDigitizationDraft>(faces, neutral, draft->GetPullingDirection(), draft->GetDraftAngle());
}

// Returns null on each path: the outcome is _Feature, which stays null if nothing could be
// located.
ZavBody* ZavContextualRedoOpe::Compute() {
  _Feature.reset();
  _LocationCells.RemoveAll();
  _Location = nullptr;
  ZavRiloContextualFeatureFollower* live = nullptr;
  if (!_Follower->GetLiveFollower(live) || !live->GetInitialBodyWithContextualFeature() ||
      !live->GetInitialBodyWithoutContextualFeature())
    return ZavHoxnull(), nullptr;
  if (const ZavRiloBoneFollower* ribbon = live->GetAsBoneFollower())
    LocateRibbon(*ribbon);
  else if (const ZavRiloDraftFollower* draft = live->GetAsDraftFollower())
    LocateDraft(*draft);
  return nullptr;
}

ZavBody* ZavContextualRedoOpe::GetContextualLocation() {
  // Built once and kept until Compute resets it.
  if (!_Location)
    _Location = ZavPersistentUtilities(GetFactory(), GetSoftwareConfiguration()).CreateBodyFromCellPack(_LocationCells);
  return _Location;
}

std::unique_ptr<ZavContextualRedoOpe> ZavCreateContextualRedoOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                 ZavBody* body,
                                                                 ZavIPJexContextualFeatureFollower* follower) {
  if (!factory || !data || !body || !follower) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavContextualRedoOpe>(factory, data, body, follower);
}
