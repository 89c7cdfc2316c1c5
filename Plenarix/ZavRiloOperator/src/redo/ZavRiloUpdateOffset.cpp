/*
 * Keeps the walls of offset bodies at their thickness after faces have been edited.
 * RunPersistentOperator walks the followers that belong to this operator and hands the body from
 * one to the next. For each it tries MendWalls, which shells the body again when the edit has
 * produced new faces, and falls back on BringInLine, which shifts one side of a wall by what its
 * thickness is off. Both find the old faces in the edited body through persistent faces and answer
 * null when they change nothing.
 */
#include "ZavRiloUpdateOffset.h"

#include <cmath>

#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavShellOperator.h"
#include "ZavThick.h"

// Null when nothing has to move, or nothing can.
ZavPersistentBody* ZavRiloUpdateOffset::BringInLine(const ZavRiloOffsetFollower& follower, ZavPersistentBody* edited) {
  const ZavCellManifoldOffsetNavigator& offset = *follower.GetOffsetNavigator();
  ZavPersistentBody* initial = follower.GetInitialPersistentBodyWithContextualFeature();
  const short leading = offset.GetLeadingSkin();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavThick thick(GetFactory(), &data, edited->GetBody());
  bool moves = false;
  // The manifolds' faces are those of the initial body, so they are carried over to the edited one
  // before anything is measured or moved there.
  const auto facesNow = [&](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavFace before, now;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(before);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(before, initial, edited, now);
    return now;
  };
  ZavListPtrZavPersistentFace selected;
  ZavListPtrZavFace edits;  // where the caller wants them to be
  follower.GetSelectedPersistentFaces(selected);
  GetLiveInfra().GetListOfPersistentFacesRepresentation(selected, edited, edits);
  for (short skin = 0; skin < offset.GetNumberOfSkins(); ++skin) {
    const double thickness = offset.GetDistance(skin, leading);
    ZavListPtrZavCellManifold manifolds;
    // The leading skin is what the others are measured against, so its own pass does nothing.
    if (skin != leading) offset.GetSkinCellManifolds(skin, manifolds);
    for (ZavCellManifold* manifold : manifolds) {
      ZavListPtrZavCellManifold references, led;
      offset.GetReferenceCellManifold(manifold, references);
      for (const ZavCellManifold* reference : references)
        offset.GetReferenceCellManifoldImages(reference, leading, led);
      const ZavListPtrZavFace faces = facesNow({manifold}), opposite = facesNow(led);
      if (faces.IsEmpty() || opposite.IsEmpty()) continue;
      // The edited side stays and the other follows: if faces holds an edit, opposite moves,
      // otherwise faces does. When both were edited, following still meets edits and the pair is
      // skipped below.
      const ZavListPtrZavFace& following = faces.Intersection(edits).IsEmpty() ? faces : opposite;
      const double now = ZavRiloOffsetUtilities::GetThickness(*edited->GetBody(), *faces[1], *opposite[1], thickness);
      if (now < 0 || std::abs(thickness - now) <= GetFactory()->GetResolution() ||
          !following.Intersection(edits).IsEmpty())
        continue;
      // With a thickness of 3 and a measured 2.5 the faces are queued to move by 0.5; a measured
      // 3.5 gives -0.5. The queued moves run together after the loops.
      thick.Append(following, thickness - now);
      moves = true;
    }
  }
  return moves ? GetLiveInfra().RunTopOperator(&thick, {edited}, GetPersistentContext()) : nullptr;
}

// Where one side gets past another one, steps turn round, and faces arise that know nothing of the other side: the
// walls are too thin there, or torn. Null when they are not, or cannot be made again.
ZavPersistentBody* ZavRiloUpdateOffset::MendWalls(const ZavRiloOffsetFollower& follower, ZavPersistentBody* edited) {
  const ZavCellManifoldOffsetNavigator& offset = *follower.GetOffsetNavigator();
  ZavPersistentBody* before = follower.GetInitialPersistentBodyWithContextualFeature();
  const short leading = offset.GetLeadingSkin(), inner = 1 - leading;
  // Only with two skins does 1 - leading name the other one: 1 for 0, 0 for 1.
  if (offset.GetNumberOfSkins() != 2 || offset.GetOffsetValue(inner) <= 0) return nullptr;
  const auto now = [&](const ZavListPtrZavFace& faces) {
    ZavListPtrZavFace images;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, before, edited, images);
    return images;
  };
  ZavListPtrZavFace inside, outside, openings;
  offset.GetSkinFaces(inner, inside);
  offset.GetSkinFaces(leading, outside);
  ZavListPtrZavFace old, all;
  before->GetBody()->GetAllFaces(old);
  edited->GetBody()->GetAllFaces(all);
  // Images of old faces drop out; if nothing is left, the edit made no new face and BringInLine
  // can do the work.
  if (all.Difference(now(old)).IsEmpty()) return nullptr;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(inside), before->GetBody(), openings);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavShellOperator again(GetFactory(), &data, edited->GetBody(), 0, offset.GetOffsetValue(inner));
  // The openings are the neighbours of the inner side that belong to neither side.
  again.SetOpenings(now(openings.Difference(inside).Difference(outside)));
  again.SetTorn(before->GetBody(), inside, now(inside), now(outside));
  ZavPersistentBody* result = GetLiveInfra().RunTopOperator(&again, {edited}, GetPersistentContext());
  if (!result) GetLiveInfra().CleanLastError();  // the walls stay as they are
  return result;
}

int ZavRiloUpdateOffset::RunPersistentOperator() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* const input = GetInputPersistentBodyWithCheck();
  ZavPersistentBody* current = input;
  ZavListPtrZavCellManifoldGroup done;  // offsets, each of which has a follower for every skin
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    ZavRiloOffsetFollower* follower = each->GetAsOffsetFollower();
    if (!follower || !follower->GetOffsetNavigator()) ZAV_THROW(InvalidInternalData);
    // A group that has changed the body is done for its other followers; one that has not is tried
    // again with the next of them.
    if (follower->GetNumOperatorIdForFollowers() != GetNumOperatorId() || done.Contains(follower->GetGroup())) continue;
    ZavPersistentBody* next = MendWalls(*follower, current);
    if (!next) next = BringInLine(*follower, current);
    if (!next) continue;
    // Intermediate bodies are dropped once replaced, but the input stays.
    if (current != input) infra.RemoveBody(current);
    current = next;
    done.Append(follower->GetGroup());
  }
  const bool isKnown = current == input && infra.IsPersistentBodyAlreadyLive(input);
  if (!isKnown &&
      infra.CreateManifolds(current, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{input}) == E_FAIL)
    return 0;
  SetPersistentResultBody(current);
  return 0;
}
