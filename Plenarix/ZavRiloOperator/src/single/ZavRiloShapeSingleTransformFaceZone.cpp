#include "ZavError.h"
#include "ZavJexTopoUtilities.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynLiveContext.h"
#include "ZavfynLocalBuildServices.h"
#include "ZavfynProjectPilot.h"

using Impl = ZavRiloShapeSingleTransformFaceImpl;
using Services = ZavfynLocalBuildServices;

// Levels up to this one leave an interrupted run with the zone as its best result.
constexpr int LastLevelThatInterrupts = 2;

// The last run gives the whole body, made in one piece but at two levels. A zone alone will do for a preview.
bool Impl::AllowsLocalBuild() const {
  const int level = Services::GetLevel();
  const ZavRiloShapeRunOptions* options = GetRunOptions();
  if (level == Services::LevelThatCuts || level == Services::LevelWithBaredZone) return true;
  if (level == 0 || (options && options->IsLastRun())) return false;
  if (level >= Services::FirstLevelThatJoins) return true;
  return options && (level > LastLevelThatInterrupts || options->IsBestResultAsked());
}

void Impl::CheckBeforeRun() {
  if (IsLocalBuild() && !AllowsLocalBuild()) LeaveLocalBuild();
}

// Copies and what is filled up can reach anywhere.
bool Impl::StaysNearItsFaces() const {
  return !_Context->options.pasteMode && !_Context->options.CopyFaces() && !_Context->HasRevolPrism();
}

void Impl::PrepareLocalBuild() {
  constexpr int ManyFaces = 500;
  if (IsLocalBuild() || !AllowsLocalBuild() || Services::GetLevel() > Services::LevelWithPlainPreviews ||
      !GetLiveContextWithCheck().IsActive("LocalBuildIso") || !StaysNearItsFaces())
    return;
  // Small bodies are edited as a whole, unless the level is negative.
  if (GetFYNProjectLevel(29) > 0 && GetInputBody()->GetNbCells(2) < ManyFaces) return;
  if (GetLocalBuildServices().CreateLocalResult(GetInputPersistentBody(), GetFacesToModify()))
    SetLocalBuild(ZavfynLocalBuildStatus_Local);
}

// At that level the first run leaves a zone for further ones, which need not take features off again.
void Impl::TreatmentAfterRemoveFeature() {
  const ZavBody* input = GetInputBodyWithCheck();
  if (Services::GetLevel() != Services::LevelWithBaredZone || !GetLocalBuildServices().TakesZoneFromBaredBody() ||
      !input->IsVolumic() || !StaysNearItsFaces())
    return;
  const ZavLiveBody* live = input->GetLiveBody();
  ZavListPtrZavCellManifoldGroup groups;
  if (live) live->GetCellManifoldGroups(groups);
  if (!groups.IsEmpty()) return;  // an edit of one member changes the others

  ZavPersistentBody* bared = GetInputPersistentBodyAfterRemove();
  ZavListPtrZavFace before, after, zoneBefore = GetFacesToModify(), zone;
  ZavJexTopoUtilities::FindAdjacentFacesToFaces(GetFacesToModify(), input, zoneBefore);
  input->GetAllFaces(before);
  bared->GetBody()->GetAllFaces(after);
  zoneBefore.AppendIfAbsent(before.Difference(after));
  zone = after.Difference(before);
  const auto addImages = [&](const ZavListPtrZavFace& from, ZavPersistentBody* of, ZavPersistentBody* in,
                             ZavListPtrZavFace& images) {
    images.AppendIfAbsent(ZavPersistentUtilities::FollowFaces(from, of, in));
  };
  addImages(zoneBefore, GetInputPersistentBody(), bared, zone);
  if (bared->GetBody()->GetLiveBody()) {
    ZavListPtrZavFace whole;
    ZavRiloShapeUtilities::ExtendTroughDeclarativeManifolds(zone, bared->GetBody()->GetLiveBody(), whole);
    zone.AppendIfAbsent(whole);
  }
  addImages(zone, bared, GetInputPersistentBody(), zoneBefore);

  constexpr int ManyBorders = 500;
  ZavListPtrZavEdge borders;
  ZavJexTopoUtilities::GetBorderEdges(zone, borders);
  if (4 * zone.Size() > after.Size() || borders.Size() > ManyBorders) return;
  if (GetLocalBuildServices().CreateLocalResult(bared, zone, &zoneBefore))
    SetLocalBuild(ZavfynLocalBuildStatus_Undeclared);
}

void Impl::TreatmentAfterRedoFeature() {
  if (!EditsZone() || Services::GetLevel() > LastLevelThatInterrupts) return;
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  context.SetBestResultRequired(true);
  context.SetBestResultPersistentBody(GetResultPersistentBody(), nullptr);
  SetInterruptLevel(ZavRiloShapeInterruptLevel_NotChecked);
  ZAV_THROW(Interrupt);
}
