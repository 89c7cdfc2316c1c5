#pragma once
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"

// Recorded findings may read differently from those of a run.
template <class Outputs>
void ZavDumpRecorded(const Outputs& outputs, ZavHoxOutput& output) {
  if constexpr (requires { outputs.DumpRecorded(output); })
    outputs.DumpRecorded(output);
  else
    outputs.Dump(output);
}

// Reads what an earlier run found, to compare a later one with it. It is described like inputs and written by
// ZavWriteInputs. Answers the version of the record, or -1 for one that is not known, which changes nothing.
template <class Outputs>
short ZavReadOutputs(ZavMathStream& recorded, const ZavGeoFactory& factory, Outputs& outputs) {
  ZavOperatorRecord record(recorded, factory);
  recorded.OpenReadStreamHeader(1, "");
  const short version = record.Version(0);
  if (version < 0 || version > Outputs::Newest) return ZavHoxnull(), -1;
  outputs.Exchange(record);
  recorded.CloseReadStreamHeader();
  return version;
}
