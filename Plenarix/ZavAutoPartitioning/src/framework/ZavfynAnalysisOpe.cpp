/*
 * Passes the writing, dumping and checking of findings on to the implementation behind the
 * operator. That has to be a ZavfynAnalysisImpl, since the static casts do not check it.
 */
#include "ZavfynAnalysisOpe.h"

#include "ZavDeclOpFactory.h"
#include "ZavfynAnalysisImpl.h"

ZavExtHoxReplay* ZavfynAnalysisOpe::IsRecordable(short& first, short& second) {
  first = second = 1;
  return new ZavDeclOpFactory;
}

void ZavfynAnalysisOpe::WriteOutput(ZavMathStream& stream) {
  static_cast<ZavfynAnalysisImpl&>(*RequireExtensible()).WriteFindings(stream);
}

void ZavfynAnalysisOpe::DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level) {
  // A level of 0 or below dumps nothing.
  if (level > 0) static_cast<ZavfynAnalysisImpl&>(*RequireExtensible()).DumpFindingsOf(recorded, output);
}

bool ZavfynAnalysisOpe::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output) {
  return static_cast<ZavfynAnalysisImpl&>(*RequireExtensible()).HasFindingsOf(recorded, output);
}
