#pragma once
#include "ZavRftObj.h"

class ZavPersistentBody;
class ZavPstFeatSpec;

// Looks at a body on which a feature was put back, beside the body that had it first and the one without it.
class ZavTopRftChecker : public ZavRftObj {
 public:
  ZavTopRftChecker(ZavTopRftContainer& container, ZavPersistentBody* before, ZavPersistentBody* without,
                   ZavPersistentBody* again)
      : ZavRftObj(container, Checker), _Before(before), _Without(without), _Again(again) {}

  // The faces that were made stand for those of the feature from now on: each for the one that lay there, or nearest.
  // Features that lean on this one find it again that way.
  void Identify(const ZavPstFeatSpec& feature) const;
  // As much material as before, in as many faces, whatever pieces these are in.
  bool Check() const;

 private:
  ZavPersistentBody *_Before, *_Without, *_Again;
};
