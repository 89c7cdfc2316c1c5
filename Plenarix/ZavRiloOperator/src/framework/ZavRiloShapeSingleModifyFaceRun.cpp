// The run of an edit of one domain, and the ways in which it can be done.

#include <algorithm>

#include "EarlierWarning.h"
#include "EditChoice.h"
#include "FeatureNaming.h"
#include "ZavError.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHoxOutput.h"
#include "ZavHoxVersionLevel.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynLocalBuildServices.h"
#include "ZavfynSingleModifyFaceContext.h"
#include "ZavfynTrace.h"

int ZavRiloShapeSingleModifyFaceImpl::RunPersistentOperator() {
  const unsigned start = GetCPUTime();
  if (OwnsInfra()) {
    GetLiveInfra().CleanLastError();
    CheckSelectedCells();
  }
  GetLiveInfra().CleanStructures();
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  context.SetInterruptionRequested(false);
  _SingleModifyContext->SetInterruptionRequested(false);
  _SingleModifyContext->SetInterruptCallback(context.GetInterruptCallback());
  SetInterruptLevel(ZavRiloShapeInterruptLevel_None, true);

  const int status = RunSingleModifiy();

  if (status == 0) ActiveJournalForLastResult();
  if (context.GetInterruptionRequested() && GetResult())
    context.SetBestResultPersistentBody(GetResultPersistentBody(), GetJournalForLastResult());
  if (ZavHoxOutput* trace = GetFYNTraceOuput())
    *trace << "RunAllPassZavRiloShapeOperator" << GetNumberOfRun() << " : " << GetCPUTime() - start
           << "\n  ZavfynUtilTrace_SINGLEMODIFYFACE is " << (IsLastRun() ? "THE LAST RUN" : " not Last Run") << "\n";
  return status;
}

// What the caller wishes for features becomes parameters that whoever rebuilds them reads.
static void GenerateParameters(const ZavGlobalDRepModification& wishes, ZavRiloInfra& infra, int numOperatorId) {
  if (!infra.GetSpecInfra()) infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
  for (int i = 1; i <= wishes.Size(); ++i) {
    const ZavOneDRepModification& wish = *wishes.Get(i);
    auto* feature = ZavCast<ZavDeclarativeManifold>(wish.GetManifold());
    const auto parameter =
        SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldIntValue(wish.GetParameterId(), feature, wish.GetValue()));
    infra.GetSpecInfra()->AppendParameter(numOperatorId, parameter.get());
  }
}

int ZavRiloShapeSingleModifyFaceImpl::RunSingleModifiy() {
  try {
    if (!_Interruption.IsAskedAt(7000010) && !_InADuplicatedOperator && !NeverDealWithPatternReference())
      _Patterns.RunDealWithPatternReference();
  } catch (const ZavError&) {
    CleanInputParams();
    if (!_Interruption.IsAskedAt(7000011) && !GetLiveContextWithCheck().IsBestResultRequired()) throw;
  }
  CheckBeforeRun();
  TreatmentBeforeRun();
  if (GetGlobalDRepModification()) GenerateParameters(*GetGlobalDRepModification(), GetLiveInfra(), GetNumOperatorId());
  if (GetNumberOfRun() >= 2 && CleanAddRemoveDraftSecondaryDMs()) _Ways.RemoveAgain();

  const EarlierWarning earlier(GetLiveInfra());
  const int status = EditChoice(*this, _Ways).Run();
  earlier.Join(GetLiveInfra());
  CleanAfterRedoFeature();
  UpdateTopologicalPatternReference();
  if (FeatureNaming(*this).UpdatePersistentNamingOnResult()) {
    ZavListPtrZavBody inputs;
    GetRefInputBodies(inputs);
    CheckKnowledgeConsistencyWithNaming(inputs, GetResult()->GetLiveBody());
  }
  return status;
}

// Where ribbons come off all at once, as they did at first, nothing tells in which order they return: they may then
// cross what is around them.
bool ZavRiloShapeSingleModifyFaceImpl::MayHaveCrossingRibbons() const {
  const bool inOnePass =
      GetHoxLevel(GetSoftwareConfiguration(), "RemoveFeature_Cleaning") < ZavHoxVersionLevel_RiloShapeLevelJ;
  return inOnePass && GetInputBody() && GetInputBody()->IsVolumic() && GetInputBody()->GetLiveBody();
}

// --- Ways -------------------------------------------------------------------------------------------------------

// All that the caller selected, whatever becomes of it.
ZavListPtrZavFace ZavRiloShapeSingleModifyFaceImpl::GetSelectedFaces() const {
  ZavListPtrZavCell selected;
  ZavListPtrZavFace faces;
  GetSelectedCells(selected);
  ZavRiloShapeUtilities::GetFaces(selected, faces);
  return faces;
}

// Fillets and chamfers that lean on the edited faces, or end there.
ZavListPtrZavFace ZavRiloShapeSingleModifyFaceImpl::GetRibbonsBeside() const {
  ZavListPtrZavFace edited = GetSelectedFaces(), beside;
  edited.AppendIfAbsent(GetFacesToModify());
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(edited), GetInputBody(), beside);
  const ZavLiveBody* live = GetInputBody()->GetLiveBody();
  beside.AppendIfAbsent(ZavRiloBoneUtilities::GetRibbonsOn(*live, edited));
  return ZavRiloBoneUtilities::GetRibbons(live, beside);
}

// Where there are none, those that only lean on their neighbours, as at the foot of the next step of a shaft: it may
// get past them.
ZavListPtrZavFace ZavRiloShapeSingleModifyFaceImpl::GetRibbonsInReach() const {
  const ZavListPtrZavFace beside = GetRibbonsBeside();
  if (!beside.IsEmpty()) return beside;
  ZavListPtrZavFace neighbours;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(GetSelectedFaces()), GetInputBody(), neighbours);
  return ZavRiloBoneUtilities::GetRibbonsOn(*GetInputBody()->GetLiveBody(), neighbours);
}

// Those beside the edited faces, and all that lean on the next sides behind them: a pad with rounded uprights may get
// past the rim of a hole.
ZavListPtrZavFace ZavRiloShapeSingleModifyFaceImpl::GetRibbonsAround() const {
  ZavListPtrZavFace around = GetRibbonsBeside(), edited = GetSelectedFaces(), sides;
  edited.AppendIfAbsent(around);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(edited), GetInputBody(), sides);
  around.AppendIfAbsent(ZavRiloBoneUtilities::GetRibbonsOn(*GetInputBody()->GetLiveBody(), sides));
  return around.Difference(GetSelectedFaces());
}

// Ribbons that are edited together with both of their sides, as with a hole that moves with all that is in it.
bool ZavRiloShapeSingleModifyFaceImpl::HasWholeRibbons() const {
  ZavListPtrZavDeclarativeManifold features;
  GetInputBody()->GetLiveBody()->GetDeclarativeManifolds(features);
  const ZavListPtrZavFace edited = GetSelectedFaces();
  return std::any_of(features.begin(), features.end(), [&](ZavDeclarativeManifold* feature) {
    if (!ZavRiloBoneUtilities::IsRibbon(feature)) return false;
    ZavListPtrZavFace faces, around;
    feature->GetFaces(faces);
    ZavRiloShapeUtilities::GetSmoothAdjacentFaces(faces, GetInputBody(), around);
    faces.Append(around);
    return faces.Difference(edited).IsEmpty();
  });
}

ZavRiloInfra::Followers ZavRiloShapeSingleModifyFaceImpl::GetRibbonFollowers() const {
  ZavRiloInfra::Followers followers;
  for (auto* structure : {GetLiveInfra().GetFilletStructure(), GetLiveInfra().GetChamferStructure()})
    structure->GetListOfContextualFollower(GetNumOperatorId(), followers);
  return followers;
}

std::vector<EditWay> ZavRiloShapeSingleModifyFaceImpl::GetWays() const {
  if (IsLocalBuild() || ZavfynLocalBuildServices::GetLevel() != 0)
    return {&EditWays::EditInZone, &EditWays::TakeFeaturesOff};
  if (!_AllowRemoveRedoFeature || SomePatternToRedo() || !GetInputBody()->GetLiveBody())
    return {&EditWays::TakeFeaturesOff};
  const bool hasRibbonsBeside = !GetRibbonsBeside().IsEmpty();
  std::vector<EditWay> ways;
  // Features that follow need not come off and return, which is quicker and loses none.
  if (MayLeaveFeaturesInPlace() && (hasRibbonsBeside || HasWholeRibbons())) ways.push_back(&EditWays::FollowInPlace);
  ways.push_back(&EditWays::TakeFeaturesOff);
  if (hasRibbonsBeside) ways.push_back(&EditWays::TakeNearSideOff);
  const ZavListPtrZavFace inReach = GetRibbonsInReach();
  if (!inReach.IsEmpty()) ways.push_back(&EditWays::TakeNeighboursOff);
  if (!GetRibbonsAround().Difference(inReach).IsEmpty()) ways.push_back(&EditWays::TakeAllAroundOff);
  return ways;
}

// --- Selection --------------------------------------------------------------------------------------------------

// Fillets and chamfers within the selection come off and return instead of being edited.
void ZavRiloShapeSingleModifyFaceImpl::TreatmentToRemoveInternalRibbon() {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!_RemoveRedoInternalRibbonOfUserSelection || !live) return;
  for (int i = _FacesToModify.Size(); i > 0; --i) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(_FacesToModify[i]);
    if (feature && feature->IsContextual()) _FacesToModify.RemoveAt(i);
  }
}

ZavListPtrZavPersistentFace ZavRiloShapeSingleModifyFaceImpl::GetPersistentFacesMeant() {
  ZavListPtrZavPersistentFace meant;
  GetSpecificPersistentFacesToModify(meant);
  meant.AppendIfAbsent(_PersistentFacesToModify);
  return meant;
}
