/*
 * Prints two of the run options as text, and writes and reads all four through a stream.
 */
#include "ZavRiloShapeRunOptions.h"

#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

void ZavRiloShapeRunOptions::Dump(ZavHoxOutput& output) const {
  output << "  LastRun = " << _LastRun << "\n  BestResultAsked = " << _BestResultAsked << "\n";
}

void ZavRiloShapeRunOptions::Stream(ZavMathStream& stream) const {
  stream.OpenWriteStreamHeader(1, "RunOptions");
  // The flags are written without names, so UnStream has to read them in this same order and under
  // the same header.
  for (const bool option : {_LastRun, _BestResultAsked, _CheckAtDeletion, _PreviousRunInterrupted})
    stream.WriteBoolean(option);
  stream.CloseWriteStreamHeader();
}

void ZavRiloShapeRunOptions::UnStream(ZavMathStream& stream) {
  stream.OpenReadStreamHeader(1, "RunOptions");
  for (bool* option : {&_LastRun, &_BestResultAsked, &_CheckAtDeletion, &_PreviousRunInterrupted})
    stream.ReadBoolean(*option);
  stream.CloseReadStreamHeader();
}
