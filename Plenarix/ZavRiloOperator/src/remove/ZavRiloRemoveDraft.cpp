/*
 * Takes drafts off a body in two ways: drafts due for new values may just lose their draft
 * meaning, while the others are gathered into groups whose faces are removed.
 * RunPersistentOperator first lets DowngradeDM produce a starting body, then fills _Context with
 * groups and finally runs them in sequence, each on the body the previous one left. Grouping
 * handles thin walls first, drops drafts that can't be treated, and grows the remaining groups
 * from a seed. At the end each draft is judged by its faces, and this decides whether there is a
 * result at all.
 */
#include "ZavRiloRemoveDraft.h"

#include <algorithm>
#include <cmath>

#include "Same.h"
#include "ZavDeclarativeOperator.h"
#include "ZavDraftGroupRecognizerOpe.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

using Drafts = ZavRiloRemoveDraft::Drafts;

ZavRiloRemoveDraft::ZavRiloRemoveDraft(const ZavTopData& data, ZavPersistentBody* body, const Drafts& drafts,
                                       ZavRiloInfra& infra, int numOperatorId)
    : ZavRiloRemoveSpecificFeature(data, body, infra, numOperatorId),
      _Drafts(drafts),
      _Context(*GetInputPersistentBodyWithCheck()->GetBody(), this, data.GetSoftwareConfiguration()) {}

int ZavRiloRemoveDraft::RunPersistentOperator() {
  ZavPersistentBody* const input = GetInputPersistentBodyWithCheck();
  // With nothing to remove the input is the result. Otherwise it starts as null, and simulation
  // mode leaves it so: that mode stops once the faces to remove are known.
  SetPersistentResultBody(_Drafts.IsEmpty() ? input : nullptr);
  if (_Drafts.IsEmpty()) return 0;
  ZavListPtrZavFace faces;
  for (const ZavDeclarativeManifold* draft : _Drafts) draft->GetFaces(faces);
  SetAllFacesToRemove(faces);
  if (GetSimulationMode()) return 0;

  Drafts downgraded;
  ZavPersistentBody* start = DowngradeDM(downgraded);
  CreateAllRemoveDraftGroups(downgraded);
  SetPersistentResultBody(RunRemoveDraft(start ? start : input, downgraded));
  if (const auto trace = GetFYNTraceOuput(6, 66)) {
    _Context.DumpStatistics(*trace);
    _Context.Dump(*trace);
  }
  return 0;
}

// --- Drafts that get new values ---------------------------------------------------------------------------------

static const ZavDraftManifold& AsDraft(const ZavDeclarativeManifold& feature) {
  // The cast is unchecked, so callers must pass features that are drafts.
  return static_cast<const ZavDraftManifold&>(feature);
}

// Before, drafts that got new values came off like all others.
bool ZavRiloRemoveDraft::ReachesAddRemoveEdit(const char* behaviour) const {
  return GetWQXDRepDraft() == 2 ||
         GetHoxLevel(GetSoftwareConfiguration(), behaviour) >= ZavHoxVersionLevel_LiveDraft_AddRemoveEdit;
}

static double FoldedAngle(const ZavMathDirection& a, const ZavMathDirection& b) {  // opposite directions are the same
  const double angle = a.GetAngleTo(b);
  // The result never exceeds a right angle: 3.0 radians becomes about 0.14, as does 0.14 itself.
  return std::min(angle, ZavMathPI - angle);
}

// Whether the faces lean more than they did before they were drafted, or are to: only then is there a draft to take
// off.
bool ZavRiloRemoveDraft::IsLeanedFurther(const ZavDraftManifold& draft) const {
  ZavMathDirection before, target = draft.GetPullingDirection();
  double angleBefore = 0, targetAngle = draft.GetDraftAngle();
  // Without data from before the draft there is nothing to compare, and the draft can still be
  // downgraded.
  if (!ZavRiloDraftUtilities::GetRemoveDraftData(&draft, before, angleBefore)) return false;
  // Target and angle start out as the draft's present values.
  ZavRiloDraftUtilities::GetTargetDraftValues(&draft, target, targetAngle, GetNumOperatorIdForFollowers(),
                                              GetPersistentCellInfra()->GetSpecInfra());
  // Below this level, and with the filter at 0, a changed direction alone is enough and the angles
  // don't count.
  if (IsFilterAddRemove() == 0 &&
      GetHoxLevel(GetSoftwareConfiguration(), "DowngradeDM") < ZavHoxVersionLevel_LiveDraft_AddRemoveEdit)
    return FoldedAngle(target, before) >= NearlySameDirection;
  const auto exceeds = [&](const ZavMathDirection& direction, double angle) {
    const double turn = FoldedAngle(direction, before);
    // With a turn of 0.05 and an earlier angle of 0.02, the sum 0.07 exceeds a draft angle of
    // 0.03, so the draft leans further. If the direction has not turned, the answer is no,
    // whatever the angles.
    return turn > 1e-9 && turn + std::abs(angleBefore) > std::abs(angle);
  };
  return exceeds(draft.GetPullingDirection(), draft.GetDraftAngle()) || exceeds(target, targetAngle);
}

// Null when no draft gets new values.
ZavPersistentBody* ZavRiloRemoveDraft::DowngradeDM(Drafts& downgraded) {
  // Forcing skips both the version check and the lean test, but a draft still needs target values.
  const bool isForced = IsForcedSkipRemoveDraft() != 0;
  if (!isForced && !ReachesAddRemoveEdit("RemoveDeclarativeManifold")) return nullptr;
  ZavMathDirection target;
  double angle = 0;
  for (ZavDeclarativeManifold* draft : _Drafts)
    if (ZavRiloDraftUtilities::GetTargetDraftValues(&AsDraft(*draft), target, angle, GetNumOperatorIdForFollowers(),
                                                    GetPersistentCellInfra()->GetSpecInfra()) &&
        (isForced || !IsLeanedFurther(AsDraft(*draft))))
      downgraded.Append(draft);
  if (downgraded.IsEmpty()) return nullptr;
  ZavRiloInfra& infra = GetLiveInfra();
  const auto op = ZavCreateDeclarativeOperator(infra.GetFactory(), ZavTopData(GetSoftwareConfiguration()),
                                               GetInputPersistentBodyWithCheck(), &infra);
  if (!op) ZAV_THROW(InvalidInternalData);
  op->IsNotADraft(downgraded);
  ZavPersistentBody* result = nullptr;
  // On failure the list is emptied, so these drafts go through the groups like the rest.
  if (infra.RunSameInfraOperator(op.get(), result, GetPersistentContext()) != 0 || !result) downgraded.RemoveAll();
  return result;
}

// --- Groups -----------------------------------------------------------------------------------------------------

static ZavListPtrZavFace GetNeutralFaces(const ZavDraftManifold& draft) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : draft.GetNeutralCellManifolds()) manifold->GetFaces(faces);
  return faces;
}

static bool IsSameDirection(const ZavDraftManifold& a, const ZavDraftManifold& b) {
  return a.GetPullingDirection().GetAngleTo(b.GetPullingDirection()) <= NearlySameDirection;
}

static bool AreCompatibleDrafts(const ZavDraftManifold& a, const ZavDraftManifold& b) {
  // Besides direction and angle, the drafts must share at least one neutral face. The direction
  // tolerance also serves for the angle.
  return IsSameDirection(a, b) && std::abs(a.GetDraftAngle() - b.GetDraftAngle()) < NearlySameDirection &&
         ZavRiloShapeUtilities::HaveCommonElements(GetNeutralFaces(a), GetNeutralFaces(b));
}

bool ZavRiloRemoveDraft::RunsIntoOtherFeature(const ZavDraftManifold& draft) const {
  const ZavLiveBody* live = GetInputLiveBodyWithCheck();
  ZavListPtrZavFace faces, beside;
  draft.GetFaces(faces);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(faces, live->GetBody(), beside);
  ZavListPtrZavDeclarativeManifold others, along;
  ZavRiloShapeUtilities::GetDeclManifolds(beside, live, others);
  ZavRiloDraftUtilities::GetRoundsDraftedWith(&draft, live->GetBody(), along);
  // Rounds drafted along with the faces come off in the same group, so they are no obstacle.
  others.Remove(along);
  return std::any_of(others.begin(), others.end(), [&](ZavDeclarativeManifold* other) {
    if (!GetFollowersCreation() && ZavRiloBoneUtilities::IsRibbon(other)) return false;  // it follows the wall
    // If the draft meets itself here it passes, since the caller has already made sure that it has
    // a neutral face to share.
    return !other->GetAsDraftManifold() || !AreCompatibleDrafts(draft, *other->GetAsDraftManifold());
  });
}

void ZavRiloRemoveDraft::AppendGroup(const ZavDraftManifold& first, const Drafts& drafts) {
  ZavfynRemoveDraftGroup::Data data;
  data.body = GetInputPersistentBodyWithCheck();
  data.pullingDirection = first.GetPullingDirection();
  // Direction and angle are taken from the first draft and hold for the whole group, so its
  // members must agree with it.
  ZavRiloDraftUtilities::GetRemoveDraftData(&first, data.pullingDirection, data.angle);
  for (const ZavDeclarativeManifold* draft : drafts) {
    Drafts rounds;
    draft->GetFaces(data.faces);
    ZavRiloDraftUtilities::GetRoundsDraftedWith(&AsDraft(*draft), data.body->GetBody(), rounds);
    for (const ZavDeclarativeManifold* round : rounds) round->GetFaces(data.faces);
    data.neutralFaces.AppendIfAbsent(GetNeutralFaces(AsDraft(*draft)));
  }
  // A round between two drafts would otherwise be listed twice.
  data.faces.RemoveDuplicates();
  _Context.AppendRemoveDraftGroup(data, GetPartialRemoveAllowed());
}

// The drafts that go with the first one: all that hang together with it, where they all touch the neutral faces or none
// does. They need not hang together, or each goes alone, where a switch says so.
Drafts ZavRiloRemoveDraft::PropagateDraftGroup(const ZavDraftManifold& seed, const Drafts& open) const {
  constexpr int Unconnected = 3;
  Drafts alike;
  ZavListPtrZavFace candidates, own, neutral;
  // Lists count from 1. The caller has dropped drafts without neutral faces, so this one exists.
  const ZavFace* hinge = GetNeutralFaces(seed)[1];
  for (ZavDeclarativeManifold* draft : open) {
    const ZavListPtrZavFace others = GetNeutralFaces(AsDraft(*draft));
    // A draft is alike when it pulls the same way, has the same first neutral face and carries no
    // removal data of its own. The seed meets this too.
    if (!IsSameDirection(seed, AsDraft(*draft)) || others.IsEmpty() || others[1] != hinge ||
        ZavRiloDraftUtilities::IsRemoveDraftDataSet(&AsDraft(*draft)))
      continue;
    alike.Append(draft);
    draft->GetFaces(candidates);
    neutral.AppendIfAbsent(others);
  }
  // The value 3 takes all alike drafts, connected or not; other values except 0 take just open[1],
  // which is the seed.
  if (IsDraftGroupingStopped() != 0) return IsDraftGroupingStopped() == Unconnected ? alike : Drafts{open[1]};
  seed.GetFaces(own);
  ZavListPtrZavFace reached;
  ZavRiloShapeUtilities::PropagateFacesAmongFaces(own, candidates, reached);
  const auto touches = [&](const ZavFace* face) { return ZavRiloShapeUtilities::AreConnected(face, neutral); };
  const auto nbTouching = std::count_if(reached.begin(), reached.end(), touches);
  // If 2 of 5 reached faces touch the neutral faces, the set is mixed and the seed goes alone.
  // With 0 or 5 touching, each draft that has a reached face joins.
  const bool mixed = nbTouching != 0 && nbTouching != reached.Size();
  Drafts together;
  for (ZavDeclarativeManifold* draft : alike) {
    ZavListPtrZavFace faces;
    draft->GetFaces(faces);
    if (draft == &seed || (!mixed && !faces.Intersection(reached).IsEmpty())) together.Append(draft);
  }
  return together;
}

void ZavRiloRemoveDraft::CreateThinWallGroups(Drafts& open) {
  if (GetFYNProjectLevel(83) == 0 && GetHoxLevel(GetSoftwareConfiguration(), "CreateAllRemoveDraftGroups") <
                                         ZavHoxVersionLevel_Defeature_DraftGroupingDrop1)
    return;
  const ZavLiveBody& live = *GetInputLiveBodyWithCheck();
  ZavListPtrZavCellManifoldGroup walls;
  ZavDraftGroupRecognizerOpe::GetDraftGroups(live, walls);
  for (const ZavCellManifoldGroup* wall : walls) {
    ZavfynRemoveDraftGroup::Data data;
    wall->GetFaces(data.faces);
    Drafts drafts;
    ZavRiloShapeUtilities::GetDeclManifolds(data.faces, &live, drafts);
    // A wall is skipped unless all its features are still open. That excludes drafts that were
    // downgraded or taken by an earlier wall, and features that are no drafts, so the later casts
    // hold.
    if (!drafts.Difference(open).IsEmpty()) continue;
    ZavMiddleOfWall middle;
    // A plane is tried first, then a skin. The failed plane is reset so that middle doesn't carry
    // both, and a wall with neither leaves its drafts to the ordinary grouping.
    if (ZavDraftGroupRecognizerOpe::ComputeNeutralSurface(wall, middle.plane.emplace()) != S_OK) {
      middle.plane.reset();
      if (ZavDraftGroupRecognizerOpe::ComputeNeutralSurface(GetLiveInfra().GetFactory(), GetSoftwareConfiguration(),
                                                            live.GetBody(), wall, middle.skin) != S_OK)
        continue;
    }
    // The wall's faces served to find the drafts; the group receives the drafts' own faces
    // instead.
    data.faces.RemoveAll();
    for (const ZavDeclarativeManifold* draft : drafts) draft->GetFaces(data.faces);
    data.pullingDirection = AsDraft(*drafts[1]).GetPullingDirection(), data.body = GetInputPersistentBodyWithCheck();
    _Context.AppendRemoveDraftGroup(data, GetPartialRemoveAllowed(), middle);
    open.Remove(drafts);
  }
}

void ZavRiloRemoveDraft::CreateAllRemoveDraftGroups(const Drafts& downgraded) {
  _Context.GetAdmin(0)->DeleteAllObjects();
  Drafts open = _Drafts.Difference(downgraded);
  CreateThinWallGroups(open);
  // Loops over a copy because the body removes drafts from open. Those dropped here join no group
  // and are reported as failed later.
  for (ZavDeclarativeManifold* draft : Drafts(open)) {
    const bool hasNeutral = !GetNeutralFaces(AsDraft(*draft)).IsEmpty();
    if (!hasNeutral) ZavHoxOutput::GetOut() << "## DraftManifold without Neutral Element " << draft->GetTag() << "\n";
    if (!hasNeutral || RunsIntoOtherFeature(AsDraft(*draft))) open.Remove(draft);
  }
  while (!open.IsEmpty()) {
    const ZavDraftManifold& seed = AsDraft(*open[1]);
    // A draft with removal data of its own forms a group by itself. In either case the seed is in
    // the group, so open shrinks on each pass and the loop ends.
    const Drafts together =
        ZavRiloDraftUtilities::IsRemoveDraftDataSet(&seed) ? Drafts{open[1]} : PropagateDraftGroup(seed, open);
    AppendGroup(seed, together);
    open.Remove(together);
  }
}

// --- The run ----------------------------------------------------------------------------------------------------

// Null when a draft stays and a removal in part is not allowed, or when none goes.
ZavPersistentBody* ZavRiloRemoveDraft::RunRemoveDraft(ZavPersistentBody* body, const Drafts& downgraded) {
  ZavPersistentBody* const input = GetInputPersistentBodyWithCheck();
  ZavPersistentBody* current = body;
  // A group that fails leaves current as it was. Where partial removal is allowed the next group
  // goes on from there, otherwise the rest are not tried.
  for (ZavfynRemoveDraftGroup& group : _Context.GetGroups()) {
    if (ZavPersistentBody* next = group.Run(current, GetFollowersCreation()))
      current = next;
    else if (!GetPartialRemoveAllowed())
      break;
  }
  ZavListPtrZavFace removed;
  // Removed faces are looked up in the input body, since the drafts' faces are compared with them
  // below.
  _Context.GetRemovedFaces(input, removed);
  // Downgraded drafts count as gone from the start. Any other must have lost all its faces: with 2
  // of 3 removed it is put down as left.
  Drafts gone = downgraded, left;
  for (ZavDeclarativeManifold* draft : _Drafts.Difference(downgraded)) {
    ZavListPtrZavFace faces;
    draft->GetFaces(faces);
    (faces.Difference(removed).IsEmpty() ? gone : left).Append(draft);
  }
  SetListOfManifoldsFailedToRemove(left);
  if (gone.IsEmpty() || (!left.IsEmpty() && !GetPartialRemoveAllowed())) return nullptr;
  if (current != body) Describe(current, body);  // else only meanings went
  if (GetFollowersCreation()) CreateDraftFollowers(current, gone);
  return current;
}

void ZavRiloRemoveDraft::CreateDraftFollowers(ZavPersistentBody* result, const Drafts& gone) {
  // Downgraded drafts get a follower as well, because they are in the list of those gone.
  for (ZavDeclarativeManifold* draft : gone)
    AddFeatureFollower(std::make_unique<ZavRiloDraftFollower>(
        draft->GetAsDraftManifold(), GetInputPersistentBodyWithCheck(), &GetLiveInfra(), ZavListPtrZavPersistentFace(),
        ZavListPtrZavPersistentFace(), result));
}
