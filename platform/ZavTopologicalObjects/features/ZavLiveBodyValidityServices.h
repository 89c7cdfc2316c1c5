#pragma once
#include "ZavBody.h"

// The mark of a result that an interruption or a failed check left behind, so that nobody takes it for sound.
class ZavLiveBodyValidityServices {
 public:
  static void PassedForValidation(ZavBody* body) {
    if (body) body->RemoveAttribute(Key);
  }
  static void SetNotValid(ZavBody* body, int status) {
    if (body) body->PutAttribute(Key, status);
  }
  static int GetStatus(const ZavBody* body) {  // 0 for a sound body
    const int* status = body ? body->FindAttribute<int>(Key) : nullptr;
    return status ? *status : 0;
  }

 private:
  static constexpr char Key[] = "NotValid";
};
