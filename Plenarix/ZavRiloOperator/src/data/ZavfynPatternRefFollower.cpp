#include "ZavfynPatternRefFollower.h"

#include "ZavError.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"

ZavfynPatternRefFollower::ZavfynPatternRefFollower(const ZavCellManifoldPatternNavigator& navigator,
                                                   int touchedInstance, ZavPersistentBody* input,
                                                   ZavRiloShapeSingleModifyFaceImpl* op,
                                                   ZavfynSingleModifyFaceContext* context)
    : ZavfynSingleModifyFaceAlgoElt(context, context->GetPatternFollowers()),
      _Navigator(navigator),
      _TouchedInstance(touchedInstance),
      _Input(input),
      _Operator(op) {
  _Navigator.SetEditionMode(false);
}

void ZavfynPatternRefFollower::CreateRefOnTouchedArea(bool) {
  if (_TouchedInstance >= 0) throw ZavInternalError("TopOpIntNotImplemented");
}

void ZavfynPatternRefFollower::RunOnNewReference() {
  if (_TouchedInstance >= 0) throw ZavInternalError("TopOpIntNotImplemented");
}

int ZavfynPatternRefFollower::GetInterruptLevel() const {
  return _Operator->GetInterruptLevel();
}

ZavPersistentBody* ZavfynPatternRefFollower::GetResultOnReference(const ZavHoxJournalList*&) const {
  return nullptr;
}

void ZavfynPatternRefFollower::UpdatePatternFollowers(ZavPersistentBody*) {}

void ZavfynPatternRefFollower::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  bodies.AppendIfAbsent(_Input);
}
