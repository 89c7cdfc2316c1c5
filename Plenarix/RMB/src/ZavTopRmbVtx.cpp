/*
 * Holds a target that cannot be replaced once it is non-null.
 */
#include "ZavTopRmbVtx.h"

void ZavTopRmbVtx::SetTarget(ZavSpcRmbVtx* target) {
  if (_Target) ThrowInvalidInput();
  _Target = target;
}
