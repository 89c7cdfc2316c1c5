/*
 * Streams an empty header of version 1 and no fields, so Read and Write must change together.
 */
#include "ZavRfoSpecData_CascadingProto.h"

#include "ZavMathStream.h"

void ZavRfoSpecData_CascadingProto::Write(ZavMathStream& stream) const {
  stream.OpenWriteStreamHeader(1, "");
  stream.CloseWriteStreamHeader();
}

void ZavRfoSpecData_CascadingProto::Read(ZavMathStream& stream) {
  stream.OpenReadStreamHeader(1, "");
  stream.CloseReadStreamHeader();
}
