/*
 * Runs an edit that touches a pattern on one reference instance, then brings the other instances
 * into line. Before the edit, RunDealWithPatternReference finds the followers and runs each on its
 * reference. After it, UpdateFollowers has to come before RepeatOnOtherInstances, as it collects
 * the followers for which the edit must be repeated on the body. All steps share the followers
 * held by the context, and those of iso patterns take no part in the runs and repetitions.
 */
#include "PatternEditing.h"

#include <utility>

#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynPatternRefFollower.h"

// Counts followers of iso patterns as well, so this may be true while GetEditedPatterns returns
// nothing.
bool PatternEditing::SomePatternToRedo() const {
  return _Context.GetPatternFollowers()->GetNbElts() > 0;
}

PatternEditing::Followers PatternEditing::GetEditedPatterns() const {
  Followers followers;
  for (ZavfynPatternRefFollower& each : ZavfynInputs<ZavfynPatternRefFollower>(_Context.GetPatternFollowers()))
    if (each.GetPatternNavigator().GetPatternBuildingType() != ZavPatternBuilding_Iso) followers.push_back(&each);
  return followers;
}

// --- Before the edit --------------------------------------------------------------------------------------------

void PatternEditing::RunDealWithPatternReference() {
  const bool bestResult = _Operator.GetLiveContextWithCheck().IsBestResultRequired();
  for (ZavfynPatternRefFollower* each : GetEditedPatterns()) each->SetRecordBestResult(bestResult);
  // A value of -1 skips a single call: it becomes 0 here, and the next call finds that, sets 1 and
  // does the work.
  if (std::exchange(_DealWithPatternReference, 1) == -1) {
    _DealWithPatternReference = 0;
    return;
  }
  if (_Operator.NeedToComputePatternFollowers()) {
    ComputePatternRefFollowers();
    for (ZavfynPatternRefFollower* each : GetEditedPatterns()) each->CreateRefOnTouchedArea(bestResult);
  }
  for (ZavfynPatternRefFollower* each : GetEditedPatterns()) {
    each->SetRecordBestResult(bestResult);
    const ZavRiloShapeRunOptions* options = _Operator.GetRunOptions();
    // Where an edit takes several runs, a missing reference is made up for in the last one only;
    // without run options, this run counts as the last.
    if (!options || options->IsLastRun()) each->CreateRefOnTouchedAreaIfMissing();
    RunOnNewReference(*each);
  }
  _Operator.GetLiveContextWithCheck().IsInterrupted(false, 7000017, "PatternEditing");
}

// What an interrupted run has got to counts, whether it ends or throws.
void PatternEditing::RunOnNewReference(ZavfynPatternRefFollower& follower) {
  const auto takeOver = [&](int checkpoint) {
    const auto level = static_cast<ZavRiloShapeInterruptLevel>(follower.GetInterruptLevel());
    _Operator.SetInterruptLevel(level);
    if (level == ZavRiloShapeInterruptLevel_None) return;
    const ZavHoxJournalList* journal = nullptr;
    ZavPersistentBody* best = follower.GetResultOnReference(journal);
    _Context.SetBestResultPersistentBody(best, const_cast<ZavHoxJournalList*>(journal));
    _Operator.GetLiveContextWithCheck().SetInterruptionRequested(_Context.IsInterrupted(false, checkpoint));
  };
  try {
    follower.RunOnNewReference();
  } catch (const ZavError&) {
    takeOver(7000018);
    throw;
  }
  takeOver(7000019);
}

void PatternEditing::ComputePatternRefFollowers() {
  ZavfynChainMaster* followers = _Context.GetPatternFollowers();
  // When a best result is required, followers that exist already are kept, and the count below
  // then ends the method. Otherwise the list is built afresh.
  if (!_Operator.GetLiveContextWithCheck().IsBestResultRequired()) followers->DeleteAllObjects();
  ZavLiveBody* live = _Operator.GetLiveBodyHox();
  if (followers->GetNbElts() > 0 || !live) return;
  for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators()) {
    std::vector<short> touched;
    ZavListPtrZavCell cells;
    _Operator.ComputeTouchedAreaData(*pattern, cells, touched);
    if (touched.empty()) continue;
    const bool iso = pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso;
    // Without a replicator only one instance can serve as reference. If two are touched, the cells
    // of both are reported and the pattern gets no follower, but the loop goes on with the next
    // pattern.
    if (!iso && touched.size() > 1 && !_Operator.NeedPatternReplicator()) {
      for (const short instance : touched) pattern->GetInstanceCells(instance, cells);
      cells.RemoveDuplicates();
      _Operator.GetLiveInfra().SetLastError("TopOpInLivePatternDirectEditOpe_ERR_8809", cells);
      continue;
    }
    // The first touched instance becomes the reference: with 3 and 5 touched, that is 3. An iso
    // pattern gets -1 instead of an instance, and leaves the settings below as they are.
    new ZavfynPatternRefFollower(*pattern, iso ? -1 : touched[0], _Operator.GetInputPersistentBody(), &_Operator,
                                 &_Context);
    if (iso) continue;
    _ComputeWithReferenceEdition = true;
    // The edited instance has to stay: the others become copies of it.
    _Operator.GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);
  }
}

// --- After the edit ---------------------------------------------------------------------------------------------

void PatternEditing::UpdateFollowers() {
  // Followers left from an earlier edit must not be repeated again.
  _ToRepeat.clear();
  for (ZavfynPatternRefFollower* each : GetEditedPatterns())
    if (!each->UpdatePatternFollowers()) _ToRepeat.push_back(each);
}

void PatternEditing::RepeatOnOtherInstances(ZavPersistentBody*& body) {
  for (ZavfynPatternRefFollower* each : _ToRepeat) {
    // Each follower works on the body that the one before it returned. Once one fails, the body
    // stays null, so the rest are not run but still report the cells of their touched instance.
    ZavPersistentBody* repeated = body ? each->RepeatOnOtherInstances(body) : nullptr;
    if (!repeated) {
      ZavListPtrZavCell cells;
      each->GetPatternNavigator().GetInstanceCells(short(each->GetTouchedInstance()), cells);
      _Operator.GetLiveInfra().SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8806", cells);
    }
    body = repeated;
  }
}

void PatternEditing::RunOnlyMovingFacesForBestResult() {
  ZavfynLiveContext& context = _Operator.GetLiveContextWithCheck();
  ZavPersistentBody* best = context.GetBestResultPersistentBody();
  // Here all edited patterns are repeated, whatever UpdateFollowers collected.
  _ToRepeat = GetEditedPatterns();
  if (!best || _ToRepeat.empty()) return;
  RepeatOnOtherInstances(best);
  // Stored even if a repetition failed and left null, so that the context doesn't keep a body
  // whose instances differ; the interrupt level then says that there is no best result.
  context.SetBestResultPersistentBody(best, nullptr);
  if (!best) _Operator.SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
}
