// Drafts get upright: together, without the rounds beside them, or one by one.

#include <algorithm>
#include <cmath>

#include "EditEffort.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynDftrCornerRounds.h"
#include "ZavfynDftrDefeatureEngine.h"
#include "ZavfynDftrHealingUtil.h"

using FaceToRemove = ZavfynDftrFaceToRemove;
using Settings = ZavfynDefeatureSettings;

// The lookup takes two steps: the draft's faces are found on the persistent body, then the feature
// behind each is asked of the live body. Several faces can share one feature, so it is listed
// once. An empty result means that no face of the draft carries a draft feature on that body,
// which RemoveDrafts and StraightenWithoutRounds use as their test of success.
ZavListPtrZavManifold ZavfynDftrDefeatureEngine::GetDraftManifolds(const ZavfynDftrRecognizedFeature& draft,
                                                                   const ZavfynDftrWorkBody& body) const {
  ZavListPtrZavManifold manifolds;
  for (const ZavFace* face : draft.GetFaces(body.GetPersistentBody(), false))
    if (ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(face);
        feature && feature->GetAsDraftManifold())
      manifolds.AppendIfAbsent(feature);
  return manifolds;
}

// A ribbon that was to go and could not would have to be built again on what a draft leaves: it holds the others back.
ZavListPtrZavCellManifold ZavfynDftrDefeatureEngine::GetSupportsOfStuckRibbons() const {
  // Every status but Removed counts as stuck, so this must be asked after the ribbons have had
  // their turn.
  const ZavListPtrZavFace stuck =
      FaceToRemove::GetFaces(GetDefeatureContext(), _Current->GetPersistentBody(),
                             [](const FaceToRemove& face) { return face.GetStatus() != FaceToRemove::Removed; });
  ZavListPtrZavDeclarativeManifold features;
  ZavListPtrZavCellManifold supports;
  ZavRiloShapeUtilities::GetDeclManifolds(stuck, _Current->GetLiveBody(), features);
  for (const ZavDeclarativeManifold* feature : features)
    if (ZavRiloBoneUtilities::IsRibbon(feature)) feature->GetContextCellManifolds(supports);
  return supports;
}

// Whether all began to lean in the middle of a side: then the rounds beside them keep them from getting upright.
bool ZavfynDftrDefeatureEngine::BeginInSides(const Features& drafts) const {
  // A neutral face counts as a side when it is planar and runs along the pulling direction. With
  // pulling (0,0,1), a normal of (1,0,0) gives 0 and passes, while a floor with normal (0,0,1)
  // gives 1 and fails. One failing face of one draft makes the whole answer false, whereas a draft
  // with no neutral face on this body passes.
  return std::all_of(drafts.begin(), drafts.end(), [&](const ZavfynDftrRecognizedFeature* draft) {
    ZavListPtrZavFace neutral;
    GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(
        draft->GetDraft().neutral, _Current->GetPersistentBody(), neutral);
    return std::all_of(neutral.begin(), neutral.end(), [&](const ZavFace* face) {
      ZavMathPlane plane;
      return face->GetSurface()->GetPlane(plane) &&
             std::abs(plane.GetNormal().Dot(draft->GetDraft().pulling)) <= ZavfynDefeatureContext::AngleTolerance;
    });
  });
}

// Their faces stay, and are no drafts any more. What does not come off together is put upright one by one.
void ZavfynDftrDefeatureEngine::RemoveDrafts(const Features& drafts) {
  GetDefeatureContext().CheckInterruption(22308003);
  if (BeginInSides(drafts)) StraightenWithoutRounds(drafts);
  const Settings& settings = GetDefeatureContext().GetSettings();
  // Read only after the first attempt, because that may have replaced the current body and the
  // supports must belong to the body that is worked on next.
  const ZavListPtrZavCellManifold held = GetSupportsOfStuckRibbons();
  ZavListPtrZavManifold manifolds;
  // Drafts that hand over at least one manifold. The test for success below asks for an empty
  // list, which a draft without any manifold would meet though nothing was done to it.
  Features named;
  for (ZavfynDftrRecognizedFeature* draft : drafts) {
    ZavListPtrZavManifold own;
    for (ZavManifold* manifold : GetDraftManifolds(*draft, *_Current))
      if (held.Intersection(static_cast<ZavDeclarativeManifold*>(manifold)->GetCellManifolds()).IsEmpty())
        own.Append(manifold);
    // A draft held back only in part is named too, but its held manifolds remain on the body, so
    // it is not marked as removed by the joint step.
    if (!own.IsEmpty()) named.push_back(draft);
    manifolds.AppendIfAbsent(own);
  }
  const bool isStraight = settings[Settings::DisableRemoveRedoForDrafts] || settings[Settings::DisableRemoveRedo];
  if (settings[Settings::NRF] >= 2 && Take(_Current->RemoveDrafts(manifolds, isStraight)))
    for (const ZavfynDftrRecognizedFeature* draft : named)
      if (GetDraftManifolds(*draft, *_Current).IsEmpty()) draft->SetFacesRemoved();
  const auto isLeft = [](const ZavfynDftrRecognizedFeature* draft) {
    return draft->GetStatus() == ZavfynDftrRecognizedFeature::Pending;
  };
  Features left;
  // Each stage gets only what the one before left pending: first all together without rounds,
  // then, filtered once more, wall by wall.
  std::copy_if(drafts.begin(), drafts.end(), std::back_inserter(left), isLeft);
  StraightenWithoutRounds(left);
  std::erase_if(left, [&](const auto* draft) { return !isLeft(draft); });
  // The groups are formed once, on the body as it is before the loop. Only a draft that stands
  // alone gets the second attempt with its ends that StraightenDraft makes.
  for (const Features& wall : GetSidesOfWalls(left))
    wall.size() == 1 ? StraightenDraft(*wall[0]) : StraightenWall(wall);
  Take(&MergeWithSides(*_Current, drafts));
}

// What began to lean in the middle of a side is a part of that side again.
ZavfynDftrWorkBody& ZavfynDftrDefeatureEngine::MergeWithSides(ZavfynDftrWorkBody& body, const Features& drafts) const {
  // Faces belong to one body, so they are looked up anew on the merged body before its vertices
  // are simplified.
  const auto upright = [&](const ZavfynDftrWorkBody& on) {
    ZavListPtrZavFace faces;
    for (const ZavfynDftrRecognizedFeature* draft : drafts)
      faces.AppendIfAbsent(draft->GetFaces(on.GetPersistentBody()));
    return faces;
  };
  // Both steps are optional: without a merge the given body comes back, and without a
  // simplification the merged one, so callers need no null check.
  ZavfynDftrWorkBody* merged = ZavfynDftrHealingUtil::MergeFlatFaces(body, upright(body));
  if (!merged) return body;
  ZavfynDftrWorkBody* simple = ZavfynDftrHealingUtil::SimplifyVertices(*merged, upright(*merged));
  return simple ? *simple : *merged;
}

// All that are left together, as the rounds between them hang together.
void ZavfynDftrDefeatureEngine::StraightenWithoutRounds(const Features& drafts) {
  ZavfynDftrCornerRounds rounds(*_Current, GetFaces(drafts));
  ZavfynDftrWorkBody* body = rounds.TakeOff();
  if (!body) return;
  ZavListPtrZavManifold manifolds;
  for (const ZavfynDftrRecognizedFeature* draft : drafts) manifolds.AppendIfAbsent(GetDraftManifolds(*draft, *body));
  // The joint result counts only if no draft keeps a manifold; otherwise it is dropped and the
  // loop below starts again from the body without rounds.
  ZavfynDftrWorkBody* upright = body->RemoveDrafts(manifolds, false);
  if (upright && !std::all_of(drafts.begin(), drafts.end(),
                              [&](const auto* draft) { return GetDraftManifolds(*draft, *upright).IsEmpty(); }))
    upright = nullptr;
  // Each draft builds on the result of the one before, and upright is set only after the last.
  // With three drafts, the first two passes change just body and the third sets upright, which
  // ends the loop. One failure gives up the whole attempt before anything is taken over.
  for (size_t i = 0; !upright && i < drafts.size(); ++i) {
    body = Straighten(*body, *drafts[i]);
    if (!body) return;
    if (i + 1 == drafts.size()) upright = body;
  }
  // The sides are merged before the rounds return, so that these are put back on whole sides. No
  // draft is marked unless the finished body is taken.
  if (!Take(rounds.PutBack(MergeWithSides(*upright, drafts)))) return;
  for (const ZavfynDftrRecognizedFeature* draft : drafts) draft->SetFacesRemoved();
}

// Vertices are the cells of dimension 0. One shared by several faces is listed once, so two
// entries in a common list are two different vertices.
static ZavListPtrZavCell GetCorners(const ZavListPtrZavFace& faces) {
  ZavListPtrZavCell corners;
  for (const ZavFace* face : faces) {
    ZavListPtrZavCell own;
    face->GetCells(0, own);
    corners.AppendIfAbsent(own);
  }
  return corners;
}

// Whether upright drafted faces would lie in this side of the body, which may be in pieces: they begin at a line of it.
static bool IsSideBehind(const ZavListPtrZavFace& drafted, const ZavListPtrZavFace& side,
                         const ZavMathDirection& pulling) {
  // Half the length is the cosine of 60 degrees: the line must be steeper than that against the
  // pulling direction. With pulling (0,0,1), a line (8,0,3) has length 8.54 and passes, as 3 is
  // below 4.27; (3,0,8) fails.
  constexpr double Askew = 0.5;
  ZavMathPlane plane;
  // One face speaks for all, since the caller collects them by equal surface. These lists count
  // from 1, unlike the vectors of drafts.
  if (!side[1]->GetSurface()->GetPlane(plane) ||
      std::abs(plane.GetNormal().Dot(pulling)) > ZavfynDefeatureContext::AngleTolerance)
    return false;
  const ZavListPtrZavCell corners = GetCorners(side);
  return std::all_of(drafted.begin(), drafted.end(), [&](ZavFace* face) {
    const ZavListPtrZavCell common = GetCorners({face}).Intersection(corners);
    if (common.Size() < 2) return false;
    const ZavMathVector line = common[2]->GetAsVertex()->GetPoint() - common[1]->GetAsVertex()->GetPoint();
    return std::abs(line.Dot(pulling)) < Askew * line.Norm();
  });
}

// Faces that lean only along a part of a side have ends that stand between them and that side. Upright they fall back
// into it, and the ends vanish.
static ZavListPtrZavFace GetEndsOfDraft(const ZavListPtrZavFace& drafted, const ZavMathDirection& pulling,
                                        const ZavBody& body) {
  // Two rings of neighbours are needed: the ends touch the drafted faces, but the side may touch
  // only the ends.
  ZavListPtrZavFace around, others, ends;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(drafted), &body, around);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(around), &body, others);
  others.AppendIfAbsent(around);
  others = others.Difference(drafted);
  for (const ZavFace* one : others) {
    ZavListPtrZavFace side;
    for (ZavFace* each : others)
      if (each->GetSurface()->IsSameAs(one->GetSurface())) side.Append(each);
    if (!IsSideBehind(drafted, side, pulling)) continue;
    // The drafted faces join the side only after the test. An end then has every corner on one or
    // the other: a triangle with two corners on the side and one on the drafted face qualifies,
    // but one more corner elsewhere rules a face out.
    side.Append(drafted);
    const ZavListPtrZavCell corners = GetCorners(side);
    for (ZavFace* face : around.Difference(side))
      if (GetCorners({face}).Difference(corners).IsEmpty()) ends.AppendIfAbsent(face);
  }
  return ends;
}

// Null when it cannot be done.
ZavfynDftrWorkBody* ZavfynDftrDefeatureEngine::Straighten(ZavfynDftrWorkBody& body,
                                                          const ZavfynDftrRecognizedFeature& draft) const {
  // Looked up on the given body, not the current one, as callers also pass intermediate bodies.
  ZavListPtrZavFace neutral;
  GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(
      draft.GetDraft().neutral, body.GetPersistentBody(), neutral);
  return body.Straighten(draft.GetFaces(body.GetPersistentBody(), false), neutral, draft.GetDraft().pulling);
}

// In groups that lie on both sides of one wall.
std::vector<ZavfynDftrDefeatureEngine::Features> ZavfynDftrDefeatureEngine::GetSidesOfWalls(
    const Features& drafts) const {
  std::vector<Features> walls;
  for (ZavfynDftrRecognizedFeature* draft : drafts) {
    // Only offset pairs within the thickness bound make a wall. If A and B face each other so and
    // C stands apart, A opens a group, B finds A behind it and joins, and C opens its own: {A, B},
    // {C}.
    ZavListPtrZavFace behind;
    for (const ZavFace* face : GetFaces({draft}))
      for (const ZavWallAnalyzer::Opposite& wall : _Current->GetWalls().GetOppositeFaces(face))
        if (wall.pairing == ZavFacePairing::Offset && wall.thickness <= _Current->GetThicknessBound())
          behind.Append(wall.face);
    const auto isBehind = [&](const Features& wall) { return !GetFaces(wall).Intersection(behind).IsEmpty(); };
    const auto known = std::ranges::find_if(walls, isBehind);
    (known == walls.end() ? walls.emplace_back() : *known).push_back(draft);
  }
  return walls;
}

// Both sides get upright, or none: else the wall would get thicker towards one end.
void ZavfynDftrDefeatureEngine::StraightenWall(const Features& sides) {
  GetDefeatureContext().CheckInterruption(22308003);
  if (IsEnough(GetFaces(sides))) return;
  // The sides are straightened in a chain on a local body. After a failure the rest are skipped,
  // and the sides are marked together only once the result is taken.
  ZavfynDftrWorkBody* body = _Current;
  for (const ZavfynDftrRecognizedFeature* side : sides)
    if (body) body = Straighten(*body, *side);
  if (!Take(body)) return;
  for (const ZavfynDftrRecognizedFeature* side : sides) side->SetFacesRemoved();
}

void ZavfynDftrDefeatureEngine::StraightenDraft(const ZavfynDftrRecognizedFeature& draft) {
  GetDefeatureContext().CheckInterruption(22308003);
  const ZavListPtrZavFace faces = draft.GetFaces(_Current->GetPersistentBody(), false);
  if (IsEnough(faces)) return;
  if (Take(Straighten(*_Current, draft))) return draft.SetFacesRemoved();
  ZavListPtrZavFace neutral;
  GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(
      draft.GetDraft().neutral, _Current->GetPersistentBody(), neutral);
  // Second attempt: the draft is removed along with its ends. Neutral faces are left out, since
  // the draft begins at them and they have to stay.
  ZavListPtrZavFace ends = GetEndsOfDraft(faces, draft.GetDraft().pulling, *_Current->GetBody()).Difference(neutral);
  const ZavListPtrZavFace kept = GetDefeatureContext().GetStoppingFacesIn(_Current->GetPersistentBody());
  // A single stopping face among the ends calls off the removal, and the draft stays as it is.
  if (ends.IsEmpty() || !ends.Intersection(kept).IsEmpty()) return;
  ends.Append(faces);
  if (!Remove(ends, true)) Remove(ends, false);
}
