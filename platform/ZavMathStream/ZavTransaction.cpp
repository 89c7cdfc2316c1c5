/*
 * Links the transactions of a thread into a stack, from the innermost outwards, which TrueSearch
 * walks.
 */
#include "ZavTransaction.h"

#include <utility>

namespace {
thread_local ZavTransaction* Innermost = nullptr;
}

ZavTransaction::ZavTransaction(int kind) : _Kind(kind), _Outer(std::exchange(Innermost, this)) {}
ZavTransaction::~ZavTransaction() {
  // Right only when transactions end in the reverse order of their start, as locals do.
  Innermost = _Outer;
}

ZavTransaction* ZavTransaction::TrueSearch(int kind, bool) {
  ZavTransaction* found = Innermost;
  while (found && found->_Kind != kind) found = found->_Outer;
  return found;
}

bool ZavTransaction::SetNoInterruptMode(bool on) {
  return std::exchange(_NoInterrupt, on);
}

bool ZavTransaction::LockProgressValue(int identifier) {
  // 0 means free. The owner may lock again, and a single release then frees it.
  if (_ProgressOwner && _ProgressOwner != identifier) return false;
  _ProgressOwner = identifier;
  return true;
}

void ZavTransaction::ReleaseProgressValue(int identifier) {
  if (_ProgressOwner == identifier) _ProgressOwner = 0;
}
