/*
 * Appends a later step: its shape replaces this one, its history is merged.
 */
#include "ResultKernel.h"

void KernelResult::Then(const KernelResult& next) {
  shape = next.shape;
  history->Merge(next.history);
}
