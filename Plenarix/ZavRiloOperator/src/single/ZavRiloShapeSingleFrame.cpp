/*
 * Loads the input and output of a recorded operator from a stream, then accepts its version if it
 * lies between 1 and the caller's newest.
 */
#include "ZavRiloShapeSingleFrame.h"

#include "ZavMathStream.h"

bool ZavRecordedOperator::Open(ZavMathStream& stream, short newest, double replayScale) {
  scale = replayScale;
  if (!ZavTopOperator::LoadInOutput(stream, inputs, scale) || !inputs.GetBody()) return ZavHoxnull(), false;
  stream.OpenReadStreamHeader(1, "");
  stream.ReadShort(version, "iVersion");
  if (version >= 1 && version <= newest) return true;
  ZavHoxnull();
  return false;
}
