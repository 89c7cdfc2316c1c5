#include "ZavRiloRedoDraft.h"

#include <algorithm>
#include <cmath>

#include "ZavError.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloDraftUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"

ZavRiloRedoDraft::ZavRiloRedoDraft(const ZavTopData& data, ZavPersistentBody* body, Structure* structure,
                                   ZavRiloInfra& infra, int numOperatorId, ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRedoSpecificFeature(data, body, structure, infra, numOperatorId, carrier),
      _Context(*GetInputPersistentBodyWithCheck()->GetBody(), this, data.GetSoftwareConfiguration()) {}

ZavfynRedoDraftGroup::Data ZavRiloRedoDraft::GetDraftGroupData(const ZavRiloContextualFeatureFollower& each) const {
  const ZavRiloDraftFollower* follower = const_cast<ZavRiloContextualFeatureFollower&>(each).GetAsDraftFollower();
  if (!follower || !follower->GetDraftManifold()) ZAV_THROW(InvalidInternalData);
  const ZavDraftManifold& draft = *follower->GetDraftManifold();
  const auto now = [&](const ZavListPtrZavCellManifold& manifolds) {
    ZavListPtrZavFace before, after;
    for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(before);
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(
        before, each.GetInitialPersistentBodyWithContextualFeature(), GetInputPersistentBody(), after);
    return after;
  };
  ZavfynRedoDraftGroup::Data data{now(draft.GetCellManifolds()), draft.GetPullingDirection(), draft.GetDraftAngle(),
                                  now(draft.GetNeutralCellManifolds()), GetInputPersistentBody()};
  ZavRiloDraftUtilities::GetTargetDraftValues(&draft, data.pullingDirection, data.angle, GetNumOperatorId(),
                                              GetPersistentCellInfra()->GetSpecInfra());
  return data;
}

std::vector<ZavRiloRedoDraft::Draft> ZavRiloRedoDraft::MergeEquivalentDraftFollowers() const {
  constexpr double Same = 1e-6;  // radians
  std::vector<Draft> drafts;
  for (ZavRiloContextualFeatureFollower* follower : GetContextualFollowers()) {
    const ZavfynRedoDraftGroup::Data data = GetDraftGroupData(*follower);
    const auto equivalent = std::find_if(drafts.begin(), drafts.end(), [&](const Draft& other) {
      return data.pullingDirection.GetAngleTo(other.data.pullingDirection) <= Same &&
             std::abs(data.angle - other.data.angle) <= Same && data.neutralFaces.IsSameSet(other.data.neutralFaces);
    });
    if (equivalent == drafts.end()) {
      drafts.push_back({data, {follower}});
      continue;
    }
    equivalent->data.faces.AppendIfAbsent(data.faces);
    equivalent->followers.Append(follower);
  }
  return drafts;
}

// Steps beside the drafts that went with them.
ZavListPtrZavFace ZavRiloRedoDraft::GetStepsThatWent(const Followers& followers) {
  ZavListPtrZavFace steps;
  for (ZavRiloContextualFeatureFollower* follower : followers) {
    ZavPersistentBody *before = follower->GetInitialPersistentBodyWithContextualFeature(),
                      *after = follower->GetInitialPersistentBodyWithoutContextualFeature();
    if (!before || !after) continue;
    ZavListPtrZavFace faces, beside;
    follower->GetAsDraftFollower()->GetDraftManifold()->GetFaces(faces);
    ZavRiloShapeUtilities::GetAdjacentFaces(faces, before->GetBody(), beside);
    for (ZavFace* face : beside) {
      ZavListPtrZavFace images;
      ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, before, after, images);
      if (images.IsEmpty()) steps.AppendIfAbsent(face);
    }
  }
  return steps;
}

// Leaned by its values, the whole side would lean: the draft returns as the piece that it took out of it.
ZavPersistentBody* ZavRiloRedoDraft::RestoreWithSteps(ZavPersistentBody* body, const Followers& followers,
                                                      ZavListPtrZavFace faces) {
  for (ZavRiloContextualFeatureFollower* follower : followers)
    follower->GetAsDraftFollower()->GetDraftManifold()->GetFaces(faces);
  try {
    return RestoreFaces(body, followers[1]->GetInitialPersistentBodyWithContextualFeature(), faces, true);
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    GetLiveInfra().SetLastWarning(error.Clone(), faces);
    return nullptr;
  }
}

int ZavRiloRedoDraft::RunPersistentOperator() {
  ZavPersistentBody* current = nullptr;
  for (const Draft& draft : MergeEquivalentDraftFollowers()) {
    ZavPersistentBody* const body = current ? current : GetInputPersistentBody();
    ZavPersistentBody* next = nullptr;
    if (const ZavListPtrZavFace steps = GetStepsThatWent(draft.followers); !steps.IsEmpty())
      next = RestoreWithSteps(body, draft.followers, steps);
    else
      next = _Context.AppendRedoDraftGroup(draft.data).ComputeDraft(GetLiveInfra(), body);
    for (ZavRiloContextualFeatureFollower* follower : draft.followers)
      if (follower->IsMarked()) follower->SetRedoStatus(next != nullptr);
    if (next) current = next;
  }
  SetPersistentResultBody(current);
  return 0;
}
