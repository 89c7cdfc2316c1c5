/*
 * Gives skin operators a common base that switches off the removal and redo of features in both
 * constructors, and a helper that runs one topological step. A derived class passes the step as a
 * function, and gets back a persistent body or null with the error placed on its cells.
 */
#include "ZavRiloShapeSingleSkinImpl.h"

#include "ZavError.h"
#include "ZavRiloInfra.h"

ZavRiloShapeSingleSkinImpl::ZavRiloShapeSingleSkinImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                                       ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {
  SetAllowRemoveRedoFeature(false);
}

ZavRiloShapeSingleSkinImpl::ZavRiloShapeSingleSkinImpl(ZavGeoFactory* factory,
                                                       const ZavListPtrZavPersistentBody& bodies,
                                                       ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {
  SetAllowRemoveRedoFeature(false);
}

ZavPersistentBody* ZavRiloShapeSingleSkinImpl::RunStep(ZavPersistentBody* body, const ZavListPtrZavCell& cells,
                                                       const CreateStep& create) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavRiloInfra& infra = GetLiveInfra();
  // Cleared first, so that an error found after the run comes from this step and not from an
  // earlier one.
  infra.CleanLastError();
  // The step is created here because it needs the local data and journal, and it has to be
  // finished before they go out of scope.
  const auto step = create(data, body->GetBody());
  ZavPersistentBody* result = infra.RunTopOperator(step.get(), {body}, GetPersistentContext());
  // The error is cloned to carry the cells of the caller, which tell the user where the step
  // failed.
  if (!result && infra.GetLastError()) infra.SetLastError(infra.GetLastError()->Clone(), cells);
  return result;
}
