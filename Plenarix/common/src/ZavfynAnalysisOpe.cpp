/*
 * Passes the findings of a ZavfynAnalysisImpl to a stream when a run is recorded, and dumps or
 * compares them on replay. A reference kept by ReadReferenceOutput replaces the recorded stream in
 * ValidateOutput, but not in DumpOutput.
 */
#include "ZavfynAnalysisOpe.h"

#include "ZavHoxReplay.h"
#include "ZavfynAnalysisImpl.h"

ZavExtHoxReplay* ZavfynAnalysisOpe::IsRecordable(short& first, short& second) {
  first = second = 1;
  return ZavCreateExtHoxReplay();
}

void ZavfynAnalysisOpe::WriteOutput(ZavMathStream& stream) {
  // The cast is unchecked: the extensible has to be a ZavfynAnalysisImpl.
  static_cast<ZavfynAnalysisImpl&>(*RequireExtensible()).WriteFindings(stream);
}

void ZavfynAnalysisOpe::DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level) {
  if (level > 0) static_cast<ZavfynAnalysisImpl&>(*RequireExtensible()).DumpFindingsOf(recorded, output);
}

bool ZavfynAnalysisOpe::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level) {
  const auto& implementation = static_cast<ZavfynAnalysisImpl&>(*RequireExtensible());
  if (!_Reference) return implementation.HasFindingsOf(recorded, output, level);
  ZavMathStream reference = *_Reference;  // reading moves on
  return implementation.HasFindingsOf(reference, output, level);
}

bool ZavfynAnalysisOpe::ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) {
  // A run without a result passes; the base compares only when there is one.
  return !GetResult() || ZavPersistentOperator::ValidateTopOutput(recorded, output);
}

bool ZavfynAnalysisOpe::ReadReferenceOutput(const ZavMathStream& recorded) {
  // An empty stream is refused, and a reference kept earlier stays.
  if (recorded.IsEmpty()) return false;
  _Reference = recorded;
  return true;
}
