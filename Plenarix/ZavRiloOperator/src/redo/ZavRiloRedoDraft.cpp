/*
 * Puts drafts back on the faces that carried them, after an edit has changed the body. Followers
 * with the same pull, angle and neutral faces are merged into one group, so that their faces lean
 * together. For each group, RunPersistentOperator works out which neighbouring faces must stay as
 * they are, computes the draft on the body left by the previous group, and records on marked
 * followers whether it came back.
 */
#include "ZavRiloRedoDraft.h"

#include <algorithm>
#include <cmath>

#include "Same.h"
#include "ZavError.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"

// The base is constructed first, and _Context relies on that: it is built from the body of the
// input that the base holds.
ZavRiloRedoDraft::ZavRiloRedoDraft(const ZavTopData& data, ZavPersistentBody* body, Structure* structure,
                                   ZavRiloInfra& infra, int numOperatorId, ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRedoSpecificFeature(data, body, structure, infra, numOperatorId, carrier),
      _Context(*GetInputPersistentBodyWithCheck()->GetBody(), this, data.GetSoftwareConfiguration()) {}

ZavfynRedoDraftGroup::Data ZavRiloRedoDraft::GetDraftGroupData(const ZavRiloContextualFeatureFollower& each) const {
  const ZavRiloDraftFollower* follower = const_cast<ZavRiloContextualFeatureFollower&>(each).GetAsDraftFollower();
  if (!follower || !follower->GetDraftManifold()) ZAV_THROW(InvalidInternalData);
  const ZavDraftManifold& draft = *follower->GetDraftManifold();
  // Follows faces from the body that had the draft to the present input. Faces that the edit
  // removed have no image, so the lists can come back shorter or empty.
  const auto now = [&](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavFace before, after;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(before);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
        before, each.GetInitialPersistentBodyWithContextualFeature(), GetInputPersistentBody(), after);
    return after;
  };
  // Rounds that were drafted along with the faces must lean again too, so their manifolds join the
  // list before it is mapped to the input.
  ZavListPtrZavCellManifold leaning = draft.GetCellManifolds();
  ZavListPtrZavDeclarativeManifold rounds;
  ZavRiloDraftUtilities::GetRoundsDraftedWith(&draft, each.GetInitialBodyWithContextualFeature(), rounds);
  for (const ZavDeclarativeManifold* round : rounds) leaning.Append(round->GetCellManifolds());
  ZavfynRedoDraftGroup::Data data{now(leaning), draft.GetPullingDirection(), draft.GetDraftAngle(),
                                  now(draft.GetNeutralCellManifolds()), GetInputPersistentBody()};
  // Starts from the recorded direction and angle, which this call can replace with the values
  // wanted for this operator number. It has to come before the merging, which compares the final
  // values.
  ZavRiloDraftUtilities::GetTargetDraftValues(&draft, data.pullingDirection, data.angle, GetNumOperatorId(),
                                              GetPersistentCellInfra()->GetSpecInfra());
  return data;
}

std::vector<ZavRiloRedoDraft::Draft> ZavRiloRedoDraft::MergeEquivalentDraftFollowers() const {
  std::vector<Draft> drafts;
  for (ZavRiloContextualFeatureFollower* follower : GetContextualFollowers()) {
    const ZavfynRedoDraftGroup::Data data = GetDraftGroupData(*follower);
    // Direction and angle are compared within one tolerance, the neutral faces as sets, so their
    // order does not matter.
    const auto equivalent = std::find_if(drafts.begin(), drafts.end(), [&](const Draft& other) {
      return data.pullingDirection.GetAngleTo(other.data.pullingDirection) <= NearlySameDirection &&
             std::abs(data.angle - other.data.angle) <= NearlySameDirection &&
             data.neutralFaces.IsSameSet(other.data.neutralFaces);
    });
    if (equivalent == drafts.end()) {
      drafts.push_back({data, {follower}});
      continue;
    }
    // The first follower's direction, angle and neutral faces stand for the group; later ones add
    // only their faces, without duplicates.
    equivalent->data.faces.AppendIfAbsent(data.faces);
    equivalent->followers.Append(follower);
  }
  return drafts;
}

// Whether only a part of a side leaned: the steps to the rest of it went with the draft.
static bool HadSteps(const ZavRiloRedoDraft::Followers& followers) {
  return std::any_of(followers.begin(), followers.end(), [](ZavRiloContextualFeatureFollower* follower) {
    ZavPersistentBody* const before = follower->GetInitialPersistentBodyWithContextualFeature();
    ZavPersistentBody* const after = follower->GetInitialPersistentBodyWithoutContextualFeature();
    // Without both bodies there is nothing to compare, so this follower counts as having had no
    // steps.
    if (!before || !after) return false;
    ZavListPtrZavFace faces, beside;
    follower->GetAsDraftFollower()->GetDraftManifold()->GetFaces(faces);
    // A step is a neighbour of the drafted faces that has no image on the body without the draft.
    // One such face is enough.
    ZavRiloShapeUtilities::GetAdjacentFaces(faces, before->GetBody(), beside);
    return std::any_of(beside.begin(), beside.end(), [&](ZavFace* face) {
      ZavListPtrZavFace images;
      ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, before, after, images);
      return images.IsEmpty();
    });
  });
}

// Faces that run on from the upright ones, but did not lean with them: the rest of a side, and rounds that the draft
// cut.
static ZavListPtrZavFace GetFacesThatStay(const ZavRiloRedoDraft::Draft& draft, ZavPersistentBody* body, bool isPart) {
  ZavRiloContextualFeatureFollower& follower = *draft.followers[1];
  ZavPersistentBody* const before = follower.GetInitialPersistentBodyWithContextualFeature();
  ZavListPtrZavFace leaning, beside, staying;
  // These are the faces as they leaned on the earlier body; draft.data.faces are their upright
  // images on the present one. Both are needed to compare how a neighbour met them before and how
  // it meets them now.
  follower.GetAsDraftFollower()->GetDraftManifold()->GetFaces(leaning);
  ZavRiloShapeUtilities::GetAdjacentFaces(draft.data.faces, body->GetBody(), beside);
  const auto isSharp = [](const ZavListPtrZavFace& a, const ZavListPtrZavFace& b, const ZavPersistentBody* on) {
    return ZavRiloShapeUtilities::GetFrontierContinuity(a, b, on->GetBody()) == 1;
  };
  for (ZavFace* face : beside) {
    const bool continues = std::any_of(draft.data.faces.begin(), draft.data.faces.end(), [&](const ZavFace* own) {
      return own->GetSurface()->IsSameAs(face->GetSurface());
    });
    ZavListPtrZavFace then;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, body, before, then);
    // A neighbour on the same surface stays only if the draft covered part of a side; otherwise it
    // is no limit. Any other neighbour stays if it now meets the faces smoothly but met the
    // leaning ones at a sharp edge before, as a round does that the draft had cut.
    if (continues ? isPart : !isSharp({face}, draft.data.faces, body) && isSharp(then, leaning, before))
      staying.Append(face);
  }
  return staying;
}

int ZavRiloRedoDraft::RunPersistentOperator() {
  ZavPersistentBody* current = nullptr;
  for (Draft& draft : MergeEquivalentDraftFollowers()) {
    // Gone with the edit, as it was asked to. A draft that names no faces would mean all those around the neutral one.
    if (draft.data.faces.IsEmpty()) continue;
    const bool isPart = HadSteps(draft.followers);
    // Faces and limits are taken from the input, even when an earlier group has already produced a
    // newer body for ComputeDraft to work on.
    draft.data.limitingFaces = GetFacesThatStay(draft, GetInputPersistentBody(), isPart);
    ZavPersistentBody* next = nullptr;
    // A draft over part of a side needs a limit, or it could not be told where to end. A draft
    // over a whole side runs without one.
    if (!isPart || !draft.data.limitingFaces.IsEmpty())
      next = _Context.AppendRedoDraftGroup(draft.data)
                 .ComputeDraft(GetLiveInfra(), current ? current : GetInputPersistentBody());
    else  // the edit has made one face of the side
      GetLiveInfra().SetLastWarning("TopOpInWarningRedoFeatureLost_WNG_8807", draft.data.faces);
    for (ZavRiloContextualFeatureFollower* follower : draft.followers)
      if (follower->IsMarked()) follower->SetRedoStatus(next != nullptr);
    // A group that fails leaves the body of the groups before it in place.
    if (next) current = next;
  }
  // Null when no group returned; RunFeatureStage in the calling operator then carries on with the
  // body it had.
  SetPersistentResultBody(current);
  return 0;
}
