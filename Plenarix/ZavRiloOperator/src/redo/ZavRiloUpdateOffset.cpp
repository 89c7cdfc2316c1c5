#include "ZavRiloUpdateOffset.h"

#include <cmath>

#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavPersistentUtilities.h"
#include "ZavProjectionPtSur.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavThick.h"

// How far a face lies from the surface on the other side of its wall; negative when there is none.
static double ThicknessAt(const ZavBody& body, const ZavFace& face, const ZavFace& opposite) {
  const ZavMathPoint point = face.GetInnerPoint();
  ZavSurParam at;
  ZavMathVector outwards;
  if (!face.GetSurface()->GetParamOfPoint(point, at) || !body.GetOutwardNormal(&face, at, outwards)) return -1;
  ZavProjectionPtSur across(point, *opposite.GetSurface(), outwards);
  return across.Run() == S_OK ? std::abs(across.GetSolutions().front().distance) : -1;
}

// Null when nothing has to move, or nothing can.
ZavPersistentBody* ZavRiloUpdateOffset::BringInLine(const ZavCellManifoldOffsetNavigator& offset,
                                                    ZavPersistentBody* initial, ZavPersistentBody* edited) {
  short leading = offset.GetNumberOfSkins();
  while (--leading >= 0 && !offset.IsNullOffset(leading)) continue;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavThick thick(GetFactory(), &data, edited->GetBody());
  bool moves = false;
  const auto facesNow = [&](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavFace before, now;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(before);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(before, initial, edited, now);
    return now;
  };
  for (short skin = 0; skin < offset.GetNumberOfSkins() && leading >= 0; ++skin) {
    const double thickness = std::abs(offset.GetOffsetValue(skin) - offset.GetOffsetValue(leading));
    ZavListPtrZavCellManifold manifolds;
    if (skin != leading) offset.GetSkinCellManifolds(skin, manifolds);
    for (ZavCellManifold* manifold : manifolds) {
      ZavListPtrZavCellManifold references, led;
      offset.GetReferenceCellManifold(manifold, references);
      for (const ZavCellManifold* reference : references)
        offset.GetReferenceCellManifoldImages(reference, leading, led);
      const ZavListPtrZavFace faces = facesNow({manifold}), opposite = facesNow(led);
      if (faces.IsEmpty() || opposite.IsEmpty()) continue;
      const double now = ThicknessAt(*edited->GetBody(), *faces[1], *opposite[1]);
      if (now < 0 || std::abs(thickness - now) <= GetFactory()->GetResolution()) continue;
      thick.Append(faces, thickness - now);
      moves = true;
    }
  }
  return moves ? GetLiveInfra().RunTopOperator(&thick, {edited}, GetPersistentContext()) : nullptr;
}

int ZavRiloUpdateOffset::RunPersistentOperator() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* const input = GetInputPersistentBodyWithCheck();
  ZavPersistentBody* current = input;
  ZavListPtrZavCellManifoldGroup done;  // offsets, each of which has a follower for every skin
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    ZavRiloOffsetFollower* follower = each->GetAsOffsetFollower();
    if (!follower || !follower->GetOffsetNavigator()) ZAV_THROW(InvalidInternalData);
    if (follower->GetNumOperatorIdForFollowers() != GetNumOperatorId() || done.Contains(follower->GetGroup())) continue;
    ZavPersistentBody* next = BringInLine(*follower->GetOffsetNavigator(),
                                          follower->GetInitialPersistentBodyWithContextualFeature(), current);
    if (!next) continue;
    if (current != input) infra.RemoveBody(current);
    current = next;
    done.Append(follower->GetGroup());
  }
  if (infra.CreateManifolds(current, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{input}) == E_FAIL) return 0;
  SetPersistentResultBody(current);
  return 0;
}
