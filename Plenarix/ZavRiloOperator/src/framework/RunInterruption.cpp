/*
 * Lets an operator run stop at numbered checkpoints and still hand over a partial result. LeaveAt
 * asks the live context and, when a stop is wanted, goes on to LeaveWithMovingFaces, which builds
 * what it may from the moving faces alone and then throws Interrupt, so control does not come back
 * to the caller. The force mode is one atomic shared by the whole process.
 */
#include "RunInterruption.h"

#include <atomic>

#include "LibrarySwitches.h"
#include "ZavError.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynLiveContext.h"

static std::atomic<int> ForceBestResultMode = LibrarySwitches::Interrupt_ForceResultMode;
int GetForceBestResultMode() {
  return ForceBestResultMode;
}
void SetForceBestResultMode(int mode) {
  ForceBestResultMode = mode;
}

bool RunInterruption::IsAskedAt(int checkpoint) const {
  return _Op.GetLiveContextWithCheck().IsInterrupted(false, checkpoint, "ZavRiloShapeSingleModifyFaceImpl");
}

void RunInterruption::ReportAt(int checkpoint) const {
  _Op.GetLiveContextWithCheck().IsInterrupted(true, checkpoint, "ZavRiloShapeSingleModifyFaceImpl");
}

void RunInterruption::LeaveAt(int checkpoint) const {
  if (IsAskedAt(checkpoint)) LeaveWithMovingFaces();
}

// Apart from local builds and runs that did not ask for it, a flagged context answers true at
// once. Otherwise only the step equal to the force mode does: with mode 3, step 2 gives false and
// step 3 sets the flag, which later steps then find. Step 0 never forces, as mode 0 means none.
bool RunInterruption::IsBestResultRequired(int step) const {
  ZavfynLiveContext& context = _Op.GetLiveContextWithCheck();
  if (_Op.IsLocalBuild() || (_Op.GetRunOptions() && !_Op.GetRunOptions()->IsBestResultAsked())) return false;
  if (context.IsBestResultRequired()) return true;
  if (step == 0 || step != ForceBestResultMode) return false;
  context.SetBestResultRequired(true);
  return true;
}

bool RunInterruption::ForcesOnlyMovingFaces() const {
  return _Op.GetRunOptions() && !_Op.GetRunOptions()->IsLastRun() && _Op.GetNumberOfRun() >= 2 &&
         _Op.GetBestInterruptLevel() == ZavRiloShapeInterruptLevel_AllMovingFaces;
}

bool RunInterruption::MayLeavePart() const {
  return _Op.GetRunOptions() ? _Op.GetRunOptions()->IsBestResultAsked() : ForceBestResultMode != 0;
}

void RunInterruption::LeaveWithMovingFaces() const {
  ZavfynLiveContext& context = _Op.GetLiveContextWithCheck();
  if (MayLeavePart()) {
    context.SetBestResultRequired(true);
    if (!_Op._Ways.Now().isPrepared) _Op.ComputeSpecificWorkForChildClass();
    _Op.RunOnlyMovingFacesForBestResult();
    _Op._Patterns.RunOnlyMovingFacesForBestResult();
  } else {
    _Op.SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
  }
  const ZavPersistentBody* best = context.GetBestResultPersistentBody();
  // The edited body is given up before the throw, unless it is the best result itself, which has
  // to outlive it.
  if (ZavPersistentBody*& edited = _Op._Ways.Now().edited; edited != best)
    _Op.GetPersistentCellInfra()->RemoveBody(edited);
  ReportAt(7000013);
  // When nothing is left, the next run shall try everything again.
  if (!best || _Op.GetInterruptLevel() == ZavRiloShapeInterruptLevel_NoBestResult) context.SetBestResultRequired(false);
  ZAV_THROW(Interrupt);
}
