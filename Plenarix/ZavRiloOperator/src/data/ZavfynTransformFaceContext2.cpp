/*
 * Passes a best result on for live use if the run options of the shape operator ask for it, and
 * creates the result domains that belong to this context.
 */
#include "ZavfynTransformFaceContext2.h"

#include "ZavError.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavfynTransformFaceResultDomain2.h"

void ZavfynTransformFaceContext2::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  ZavPersistentExtTopOperator* op = GetPersistentExtTopOperator();
  const ZavRiloShapeExtTopOperator* live = op ? op->CastToZavRiloShapeExtTopOperator() : nullptr;
  // A missing operator and one of another kind both end here.
  if (!live) ZAV_THROW(InvalidInternalData);
  if (live->GetRunOptions() && live->GetRunOptions()->IsBestResultAsked())
    SetBestResultPersistentBodyForLive(body, journal);
}

ZavfynTransformFaceResultDomain& ZavfynTransformFaceContext2::CreateOneTranformFaceResultDomain(
    ZavfynTransformFaceInputFaceList* input, int number) {
  return *new ZavfynTransformFaceResultDomain2(input, number, this);
}
