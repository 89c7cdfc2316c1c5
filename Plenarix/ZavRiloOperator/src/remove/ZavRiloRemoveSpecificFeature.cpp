/*
 * Runs the removal of faces from a body and closes the gap, then gives the new body its manifolds.
 * RemoveFaces configures the remover, runs it on the source and the limiting bodies, and passes a
 * result on to Describe. Failures become a null result with the error stored in the infra, while
 * interruptions travel on to the caller.
 */
#include "ZavRiloRemoveSpecificFeature.h"

#include "TraceNumbers.h"
#include "ZavError.h"
#include "ZavRiloInfra.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavfynLiveContext.h"
#include "ZavfynTrace.h"

// The journal belongs to the unique pointer until the manifolds exist; only then is it released to
// InsertJournalForLastResult.
void ZavRiloRemoveSpecificFeature::Describe(ZavPersistentBody*& body, ZavPersistentBody* from) {
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  if (GetLiveInfra().CreateManifolds(body, journal.get(), GetPersistentContext(), ZavRiloInfra::Bodies{from}) != S_OK)
    ZAV_THROW(InvalidInternalData);
  InsertJournalForLastResult(journal.release(), false);
}

ZavPersistentBody* ZavRiloRemoveSpecificFeature::RemoveFaces(ZavPersistentBody* from, const ZavListPtrZavFace& faces,
                                                             ZavHoxJournalList& journal, ZavListPtrZavFace& left,
                                                             const ZavListPtrZavPersistentBody& limitingBodies,
                                                             bool namesAll) {
  ZavRiloInfra& infra = GetLiveInfra();
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto remover = ZavCreateTopRemoveFaceG1G2OpeBridge(infra.GetFactory(), &data, from->GetBody(), faces);
  if (!remover) return nullptr;
  infra.TransfertDRepBehavior(remover.get());
  remover->AllowPartialRemoval(GetPartialRemoveAllowed());
  remover->SetForNow(GetFollowersCreation() && !infra.IsMorvanexMode());  // there the bared body is the result
  remover->SetNamesAll(namesAll);
  ZavPersistentBody* result = nullptr;
  ZavListPtrZavPersistentBody sources{from};
  // The source stays first, and a limiting body equal to it is not listed twice.
  sources.AppendIfAbsent(limitingBodies);
  try {
    result = infra.RunTopOperatorRethrowingError(remover.get(), sources, GetPersistentContext());
    if (result) Describe(result, from);
  } catch (const ZavError& error) {
    constexpr int TraceNumber = TraceNumbers::RemoveFeature;
    FYNTraceLevelN(TraceNumber, 1, "RemoveFace KO");
    // An interruption must stop the caller too, so it is not turned into a mere null result.
    if (error.IsInterruption()) throw;
    infra.SetLastError(error.Clone());
    result = nullptr;
  }
  // Asked after the try block, so a failed run also tells which faces stayed.
  remover->GetNotRemovedFaces(left);
  return result;
}
