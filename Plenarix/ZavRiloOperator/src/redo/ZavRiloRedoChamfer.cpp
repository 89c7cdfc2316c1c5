#include "ZavRiloRedoChamfer.h"

#include "ZavIPJexDynAdvancedChamfer.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloInfra.h"

// What became of one side of a ribbon.
static ZavListPtrZavFace GetSupportFaces(const ZavListPtrZavCellManifold& support, const ZavRiloBoneFollower& follower,
                                         ZavPersistentBody& body) {
  ZavListPtrZavFace before, now;
  for (const ZavCellManifold* manifold : support) manifold->GetFaces(before);
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
      before, follower.GetInitialPersistentBodyWithContextualFeature(), &body, now);
  return now;
}

void ZavRiloRedoChamfer::OrderEdgesToFillet(ZavPersistentBody&, const RibbonPlaces& places, RibbonPlaces& ordered) {
  for (const RibbonPlace& place : places)
    for (ZavEdge* edge : place.edges) ordered.push_back({place.follower, {edge}});
}

ZavPersistentBody* ZavRiloRedoChamfer::CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                            ZavHoxJournalList& journal) {
  ZavRiloInfra& infra = GetLiveInfra();
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavPJexCreateDynAdvancedChamfer(GetFactory(), &data, body.GetBody());
  if (!op) return nullptr;
  for (const RibbonPlace& place : ordered) {
    const ZavBoneChamfer* bone = place.follower->GetBoneManifold()->GetAsBoneChamfer();
    if (!bone) continue;
    double first = 0, second = 0;
    int type = 0;
    bool swapped = false;
    ZavRiloChamferUtilities::GetTargetChamferValues(bone, first, second, type, swapped, GetNumOperatorId(),
                                                    infra.GetSpecInfra());
    ZavListPtrZavCellManifold supports[2];
    bone->GetSupports(supports[swapped], supports[!swapped]);
    const ZavListPtrZavFace firstSide = GetSupportFaces(supports[0], *place.follower, body),
                            secondSide = GetSupportFaces(supports[1], *place.follower, body);
    for (ZavEdge* edge : place.edges) {
      ZavListPtrZavFace sides;
      body.GetBody()->GetBnddFaces(edge, sides);
      // The first value is measured on the first side, or on whatever took its place.
      ZavListPtrZavFace measured = firstSide.Intersection(sides);
      if (measured.IsEmpty()) measured = sides.Difference(secondSide);
      if (measured.IsEmpty()) return nullptr;
      op->Append(ZavDynChamferRibbon({edge}, {measured[1]}, static_cast<ZavDynTypeChamfer>(type), first, second,
                                     place.follower->IsPropagationManual() ? 0 : 1));
    }
  }
  return infra.RunTopOperatorRethrowingError(op.get(), {&body}, GetPersistentContext());
}
