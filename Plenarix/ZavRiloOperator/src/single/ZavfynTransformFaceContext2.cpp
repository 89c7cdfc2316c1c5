/*
 * Makes the context create result domains of the second kind, each tied to this context, and
 * passes a best result on only when the live context wants one.
 */
#include "ZavfynTransformFaceContext2.h"

#include "ZavfynLiveContext.h"
#include "ZavfynTransformFaceResultDomain2.h"

void ZavfynTransformFaceContext2::SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) {
  if (ZavfynLiveContext::IsBestResultWanted(*this, false)) SetBestResultPersistentBodyForLive(body, journal);
}

ZavfynTransformFaceResultDomain& ZavfynTransformFaceContext2::CreateOneTranformFaceResultDomain(
    ZavfynTransformFaceInputFaceList* input, int number) {
  return *new ZavfynTransformFaceResultDomain2(input, number, this);
}
