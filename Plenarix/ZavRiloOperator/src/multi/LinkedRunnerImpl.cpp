/*
 * Runs an outside runner as if it were an operator of this infrastructure: settings and moves go
 * in, and its body and journal come back as a persistent result.
 */
#include "LinkedRunnerImpl.h"

#include "AskFor.h"
#include "ZavBaseUnknown.h"
#include "ZavError.h"
#include "ZavRiloInfra.h"

LinkedRunner LinkedRunner::Of(ZavBaseUnknown* object) {
  if (!object) return {};
  return {AskFor<ZavIPRiloRunnerOperator>(*object, IID_ZavIPRiloRunnerOperator),
          AskFor<ZavIPJexRunnerOperator>(*object, IID_ZavIPJexRunnerOperator)};
}

int LinkedRunnerImpl::RunAllPassZavRiloShapeOperator() {
  _Linked.live->SetWumBaseServices(GetWumBaseServices());
  _Linked.live->SetDRepBehavior(GetDRepBehavior());
  _Linked.live->SetPreviewMode(GetPreviewMode());
  ZavListPtrZavCell moved;
  bool isTaken = true;
  for (const Move& move : _Moves) {
    // After the first refusal no further move is handed over and the runner is not run, but the
    // cells are still gathered for the error.
    isTaken = isTaken && _Linked.live->AppendTransfo(move.cells, move.transformation) >= 0;
    moved.Append(move.cells);
  }
  ZavBody* result = isTaken && _Linked.runner->Run() >= 0 ? _Linked.runner->GetResult() : nullptr;
  // Copied before the result is tested, so a failed run passes on its level too.
  SetInterruptLevel(static_cast<ZavRiloShapeInterruptLevel>(_Linked.live->GetInterruptLevel()));
  if (!result) {
    ZavHoxInputError error("TopOpIntInvalidInput");
    error.AddParameter("the runner that is linked to the body refuses the move");
    GetPersistentCellInfra()->SetLastError(error.Clone(), moved);
    return 1;
  }
  SetResultBeforeRedoFeature(GetPersistentCellInfra()->CreatePersistentBodyFromJournal(
      result, {GetInputPersistentBody()}, _Linked.runner->GetCMJournal()));
  return 0;
}
