/*
 * Gives each object a tag from one counter shared by all threads, and throws typed errors after
 * recording an anomaly.
 */
#include "ZavRftObj.h"

#include <atomic>

#include "ZavTopOpIntError.h"

static std::atomic<unsigned> LastTag = 0;

ZavRftObj::ZavRftObj(ZavTopRftContainer& container, unsigned type) : _Container(container), _Tag(0) {
  if (type > HoleSpec && type != Checker) ThrowInvalidInput();
  // The tag is taken after the type check, so a refused type uses up none.
  _Tag = ++LastTag;
}

void ZavRftObj::ThrowInvalidInput() {
  RecordAnomaly();
  throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
}
void ZavRftObj::ThrowBadTopology() {
  RecordAnomaly();
  throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
}
void ZavRftObj::ThrowNotImplemented() {
  RecordAnomaly();
  throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
}
