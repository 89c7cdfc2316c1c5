/*
 * Puts the faces of each keep-top follower back into the body, one follower at a time, each step
 * working on the body the previous one gave, and stops with status 1 at the first that yields
 * none.
 */
#include "ZavRiloUpdateKeepTopBehavior.h"

#include "ZavError.h"
#include "ZavRiloInfra.h"
#include "ZavRiloKeepTopFollower.h"

int ZavRiloUpdateKeepTopBehavior::RunPersistentOperator() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  for (ZavRiloContextualFeatureFollower* each : GetContextualFollowers()) {
    const ZavRiloKeepTopFollower* follower = each->GetAsKeepTopFollower();
    if (!follower) ZAV_THROW(InvalidInternalData);
    ZavPersistentBody* before = each->GetInitialPersistentBodyWithContextualFeature();
    ZavListPtrZavFace faces;
    infra.GetListOfPersistentFacesRepresentation(follower->GetPersistentFaces(), before, faces);
    try {
      current = RestoreFaces(current, before, faces, false);
    } catch (const ZavError& error) {
      // An interruption has to reach the caller; another error counts as a null body.
      if (error.IsInterruption()) throw;
      current = nullptr;
    }
    if (!current) return infra.SetLastError("TopOpInKeepTopBehavior_ERR_8930"), 1;
  }
  SetPersistentResultBody(current);
  return 0;
}
