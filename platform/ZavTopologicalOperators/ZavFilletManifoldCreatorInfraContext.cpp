/*
 * Carries the meaning of fillets and chamfers over to the body that an edit has produced.
 * Followers are gathered first; Find then looks up which manifolds of the output their faces
 * became, and what became of the supports on either side. Both creators let their recognizer work
 * first and then declare, from the former definition, what is still undeclared. The chamfer
 * creator also aligns the sides of those already declared.
 */
#include "ZavFilletManifoldCreatorInfraContext.h"

#include <algorithm>

#include "ZavCellManifoldsManager.h"
#include "ZavChamferManifoldCreatorInfraContext.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"

// Operator number 0 takes all followers. With 3, one that belongs to operator 5 is passed over.
void ZavRibbonFollowers::Append(const ZavListPtr<ZavRiloContextualFeatureFollower>& followers, int numOperatorId) {
  for (ZavRiloContextualFeatureFollower* follower : followers)
    if (follower && (numOperatorId == 0 || follower->GetNumOperatorIdForFollowers() == numOperatorId))
      _Followers.AppendIfAbsent(follower);
}

// Manifolds are not traced directly: their cells are followed from one body to the other, and the
// manifolds of the images are collected. A support that was split can give several, one that
// vanished gives none.
static ZavListPtrZavCellManifold ImagesOf(const ZavListPtrZavCellManifold& manifolds, ZavPersistentBody* from,
                                          ZavPersistentBody* to, const ZavPersistentCellInfra& infra,
                                          const ZavLiveBody& live) {
  ZavListPtrZavCell images;
  for (const ZavCellManifold* manifold : manifolds)
    for (ZavCell* cell : manifold->GetCells()) infra.GetCellImages(cell, from, to, images);
  ZavListPtrZavCellManifold found;
  live.GetCellManifolds(images, found);
  return found;
}

// With `declared` it finds the manifolds that already have a declarative one, without it those
// that have none. A follower whose faces fell into both groups is found by both calls, each time
// with only the matching manifolds.
std::vector<ZavRibbonFollowers::Followed> ZavRibbonFollowers::Find(ZavCellManifoldsManager& manager,
                                                                   bool declared) const {
  std::vector<Followed> found;
  ZavPersistentBody* output = manager.GetOutputPersistentBody();
  const ZavLiveBody& live = *manager.GetOutputLiveBody();
  for (ZavRiloContextualFeatureFollower* each : _Followers) {
    ZavRiloBoneFollower* follower = each->GetAsBoneFollower();
    if (!follower || !output || follower->GetFilletedPFaces().IsEmpty()) continue;
    ZavListPtrZavFace faces;
    follower->GetPersistentInfra()->GetListOfPersistentFacesRepresentation(follower->GetFilletedPFaces(), output,
                                                                           faces);
    Followed followed{follower, {}, {}, {}};
    for (const ZavFace* face : faces)
      if (ZavCellManifold* manifold = live.GetCellManifold(face);
          manifold && (manifold->GetDeclarativeManifold() != nullptr) == declared)
        followed.own.AppendIfAbsent(manifold);
    // Every entry returned has at least one manifold of its own, which callers rely on when they
    // take the first.
    if (followed.own.IsEmpty()) continue;
    // Both stay empty when the bone is neither fillet nor chamfer; the entry is still returned,
    // without supports.
    ZavListPtrZavCellManifold first, second;
    if (const ZavBoneFillet* fillet = follower->GetBoneManifold()->GetAsBoneFillet())
      fillet->GetSupports(first, second);
    if (const ZavBoneChamfer* chamfer = follower->GetBoneManifold()->GetAsBoneChamfer())
      chamfer->GetSupports(first, second);
    // The supports are those of the body before the edit, so the tracing starts there and not at
    // the output.
    ZavPersistentBody* before = follower->GetInitialPersistentBodyWithContextualFeature();
    followed.firstSupports = ImagesOf(first, before, output, *follower->GetPersistentInfra(), live);
    followed.secondSupports = ImagesOf(second, before, output, *follower->GetPersistentInfra(), live);
    found.push_back(std::move(followed));
  }
  return found;
}

HRESULT ZavFilletManifoldCreatorInfraContext::CreateImageManifolds() {
  // The recognizer has to come first: what it declares is then passed over by Find, so no second
  // fillet is laid on it.
  if (ZavFilletRecognizer::CreateImageManifolds() == E_FAIL) return E_FAIL;
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), false)) {
    const ZavBoneFillet* bone = follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet();
    if (!bone) continue;
    // Works on a copy, so whatever is not replaced below carries over from the former fillet.
    ZavBoneFillet::Definition definition = bone->GetDefinition();
    // The former supports belong to the body before the edit, so their images in the output take
    // their place.
    definition.firstSupports = first, definition.secondSupports = second;
    definition.over.RemoveAll();
    definition.radius = ZavRiloFilletUtilities::GetTargetRadius(bone, follower->GetNumOperatorIdForFollowers(),
                                                                follower->GetPersistentInfra()->GetSpecInfra());
    GetManager()->GetOutputLiveBody()->AddDeclarativeManifold(
        std::make_shared<ZavBoneFillet>(GetManager()->GetOutputBody()->GetFactory(), 0, own, std::move(definition)));
  }
  return S_OK;
}

// Goes through the followers twice: first to align the chamfers that are already declared, then to
// declare the remaining ones.
HRESULT ZavChamferManifoldCreatorInfraContext::CreateImageManifolds() {
  if (ZavChamferRecognizer::CreateImageManifolds() == E_FAIL) return E_FAIL;
  // Whoever edits a chamfer twice finds its first length on the same side again.
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), true)) {
    // Safe to follow without tests up to the conversion: the list has a first entry, and asking
    // for declared ones guarantees its declarative manifold. That may be something else than a
    // chamfer, hence the null test below.
    ZavBoneChamfer* now = own[1]->GetDeclarativeManifold()->GetAsBoneChamfer();
    if (!now || !follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer()) continue;
    const ZavListPtrZavCellManifold& begins = now->GetDefinition().firstSupports;
    // Say the former first support became A and the second B. A chamfer that now begins at B
    // misses A and meets B, so it is swapped. One that meets A, or neither of them, stays as it
    // is.
    if (begins.Intersection(first).IsEmpty() && !begins.Intersection(second).IsEmpty()) now->SwapSides();
  }
  for (const auto& [follower, own, first, second] : _Followers.Find(*GetManager(), false)) {
    const ZavBoneChamfer* bone = follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
    if (!bone) continue;
    // The copy supplies the former values and type, which are handed on below together with the
    // operator's number. This must be finished before the definition is moved into the new
    // chamfer.
    ZavBoneChamfer::Definition definition = bone->GetDefinition();
    definition.firstSupports = first, definition.secondSupports = second;
    bool swapped = false;
    ZavRiloChamferUtilities::GetTargetChamferValues(bone, definition.firstValue, definition.secondValue,
                                                    definition.type, swapped, follower->GetNumOperatorIdForFollowers(),
                                                    follower->GetPersistentInfra()->GetSpecInfra());
    GetManager()->GetOutputLiveBody()->AddDeclarativeManifold(
        std::make_shared<ZavBoneChamfer>(GetManager()->GetOutputBody()->GetFactory(), 0, own, std::move(definition)));
  }
  return S_OK;
}
