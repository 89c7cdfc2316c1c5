#include "ZavfynAnalysisOpe.h"

#include "ZavDeclOpFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

ZavExtHoxReplay* ZavfynAnalysisOpe::IsRecordable(short& first, short& second) {
  first = second = 1;
  return new ZavDeclOpFactory;
}

void ZavfynAnalysisOpe::WriteOutput(ZavMathStream& stream) {
  ZavHoxOutput found;
  DumpOutput(found);
  stream.WriteString(found.GetText(), "Output");
}

bool ZavfynAnalysisOpe::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output) {
  std::string before;
  ZavHoxOutput now;
  DumpOutput(now);
  if (recorded.ReadString(before, "Output") && before == now.GetText()) return true;
  output << "Recorded:\n" << before << "Found now:\n" << now.GetText();
  return false;
}
