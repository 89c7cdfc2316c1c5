#pragma once
#include "ZavfynTransformFaceContext.h"

// The context in which live operators transform faces: keeps a best result only when the run options ask for one, and
// lets live operators help the engine.
class ZavfynTransformFaceContext2 : public ZavfynTransformFaceContext {
 public:
  using ZavfynTransformFaceContext::ZavfynTransformFaceContext;
  void SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) override;
  ZavfynTransformFaceResultDomain& CreateOneTranformFaceResultDomain(ZavfynTransformFaceInputFaceList* input,
                                                                     int number) override;
};
