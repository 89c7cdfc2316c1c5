/*
 * Holds what the recognizers of the different kinds share: the filters, the frozen and picked
 * faces, the recording of features and the pairing of features across walls. A recognizer records
 * a list of faces, which become entries to remove, grouped in one feature. Pairs have to be made
 * by PairAcrossWalls before IsOnWall is asked, as that only looks up existing ones.
 */
#include "ZavfynDftrFeatureRecognizer.h"

#include <algorithm>

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynDftrPairingManifolds.h"

ZavfynDftrFeatureRecognizer::ZavfynDftrFeatureRecognizer(ZavfynDftrWorkBody& body, ZavfynDftrFeatureKind kind)
    : ZavfynDftrElement(body.GetDefeatureContext(), InChain), _Body(body), _Kind(kind) {
  // Filters are stored under the kind plus one, so kind 0 reads list 1. Filters, frozen and picked
  // faces are read once, here; what is recorded later does not change them.
  _Filters = GetDefeatureContext().GetRequest().GetFilters(static_cast<int>(kind) + 1);
  _Frozen = GetDefeatureContext().GetStoppingFacesIn(body.GetPersistentBody());
  _Picked = ZavfynDftrFaceToRemove::GetFaces(GetDefeatureContext(), body.GetPersistentBody(),
                                             [](const auto& face) { return !face.IsPropagated(); });
}

// Collected anew at each call, unlike the picked faces, so it includes what has been recorded in
// the meantime.
ZavfynDftrFeatureRecognizer::Faces ZavfynDftrFeatureRecognizer::GetFacesToGo() const {
  return ZavfynDftrFaceToRemove::GetFaces(GetDefeatureContext(), _Body.GetPersistentBody(),
                                          [](const auto&) { return true; });
}

ZavfynDftrRecognizedFeature* ZavfynDftrFeatureRecognizer::Record(const Faces& faces) {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  ZavListPtrZavPersistentFace identities;
  context.GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, _Body.GetPersistentBody(), identities);
  ZavListPtrZavfynDftrFaceToRemove toRemove;
  for (ZavPersistentFace* face : identities)
    toRemove.Append(ZavfynDftrFaceToRemove::FindOrCreate(context, face, false));
  toRemove.RemoveDuplicates();
  // Null if none of the faces has a persistent identity in the body. Entries that exist are
  // reused, so one face can belong to several features.
  return toRemove.IsEmpty() ? nullptr : new ZavfynDftrRecognizedFeature(context, _Kind, toRemove);  // the chain owns it
}

// --- Walls ------------------------------------------------------------------------------------------------------

static bool Touch(const ZavDeclarativeManifold& a, const ZavDeclarativeManifold& b) {
  // Features that share an edge are neighbours rather than two sides of a wall, and are not
  // paired.
  ZavListPtrZavFace ofA, ofB;
  a.GetFaces(ofA), b.GetFaces(ofB);
  ZavListPtrZavEdge common;
  ZavRiloShapeUtilities::GetCommonEdges(ofA, ofB, common);
  return !common.IsEmpty();
}

bool ZavfynDftrFeatureRecognizer::NeedsWalls() const {
  return GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::ForcePairingsDetection] ||
         std::any_of(_Filters.begin(), _Filters.end(), [](ZavPJexDefeatureSelectionFilter* filter) {
           const auto* fillets = dynamic_cast<const ZavDefeatureFilletSelectionFilter*>(filter);
           const auto* drafts = dynamic_cast<const ZavDefeatureDraftSelectionFilter*>(filter);
           return (fillets && fillets->walls.IsOn()) || (drafts && drafts->walls.IsOn());
         });
}

void ZavfynDftrFeatureRecognizer::PairAcrossWalls(const ZavListPtrZavDeclarativeManifold& features) {
  using Pairing = ZavfynDftrPairingManifolds;
  for (ZavDeclarativeManifold* feature : features) {
    Faces faces;
    feature->GetFaces(faces);
    for (const ZavFace* face : faces)
      for (const ZavWallAnalyzer::Opposite& wall : _Body.GetWalls().GetOppositeFaces(face)) {
        // Two features can face each other with many faces. The first match that is allowed sets
        // the pairing and thickness, and IsKnown keeps the rest from adding the pair again.
        ZavDeclarativeManifold* other = _Body.GetLiveBody()->GetDeclarativeManifold(wall.face);
        if (other && other != feature && MayPair(*feature, *other, wall.pairing) && !Touch(*feature, *other) &&
            !Pairing::IsKnown(GetDefeatureContext(), feature, other))
          new Pairing(GetDefeatureContext(), _Kind, *feature, *other, wall.pairing, wall.thickness);  // the chain's
      }
  }
}

bool ZavfynDftrFeatureRecognizer::IsOnWall(const ZavDeclarativeManifold& feature,
                                           const ZavDefeatureWallCriterion& walls) const {
  bool hasMax = false;
  double thickness = 0;
  if (!walls.Get(hasMax, thickness)) return false;
  // Without a maximum in the criterion, the body's own bound decides how thick a wall may be.
  if (!hasMax) thickness = _Body.GetThicknessBound(), GetDefeatureContext().CheckInterruption(22301003);
  return !ZavfynDftrPairingManifolds::GetPairedManifolds(GetDefeatureContext(), feature, thickness).IsEmpty();
}
