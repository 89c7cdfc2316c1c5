/*
 * Writes the run options to an output, one indented line each.
 */
#include "ZavRiloShapeRunOptions.h"

#include "ZavHoxOutput.h"

void ZavRiloShapeRunOptions::Dump(ZavHoxOutput& output) const {
  output << "  LastRun = " << _LastRun << "\n  BestResultAsked = " << _BestResultAsked << "\n";
}
