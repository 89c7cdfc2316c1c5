/*
 * Opens a record as far as its version and leaves the stream inside the header, ready for the
 * fields. The first record brings its bodies itself; a further one takes factory and scale from
 * the operator that it changes.
 */
#include "ZavOperatorInputs.h"

#include "ZavHoxnull.h"
#include "ZavPersistentOperator.h"

bool ZavRecordedOperator::Open(ZavMathStream& stream, short newest, double replayScale, bool needsBody) {
  scale = replayScale;
  if (!ZavTopOperator::LoadInOutput(stream, inputs, scale)) return false;
  if (needsBody && !inputs.GetBody()) return ZavHoxnull(), false;
  return ReadVersion(stream, newest);
}

bool ZavRecordedOperator::OpenNext(ZavMathStream& stream, short newest, const ZavPersistentOperator& op) {
  if (stream.IsAtStart()) ZAV_THROW(InvalidInternalData);
  const ZavPersistentExtTopOperator* implementation = op.GetPersistentOperatorImpl();
  if (!implementation) return ZavHoxnull(), false;
  inputs.factory = op.GetFactory();
  scale = implementation->GetScaleRatio();
  // These bodies stand before the header, so they must be read before ReadVersion opens it.
  if (inputs.factory) later = ZavReadLaterBodies(stream, *inputs.factory, scale);
  return ReadVersion(stream, newest);
}

bool ZavRecordedOperator::ReadVersion(ZavMathStream& stream, short newest) {
  stream.OpenReadStreamHeader(1, "");
  const short oldest = stream.IsNext("version") ? 0 : 1;  // those that name it so count from 0
  stream.ReadShort(version, "iVersion");
  // If the newest is 3, a record with "version" may hold 0 to 3, others 1 to 3.
  if (version >= oldest && version <= newest) return true;
  ZavHoxnull();
  return false;
}
