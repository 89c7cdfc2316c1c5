#pragma once
#include "CutterMaker.h"

class ZavfynSweepableElementContext;

// What follows the cylinders of a volume instead of a single element. Null when there is nothing of the kind.
ZavBody* MakeSeparatingCutter(ZavfynSweepableElementContext& elements,
                              CutterMaker& maker);                                        // holes that cross in space
ZavBody* MakeSlicingCutter(ZavfynSweepableElementContext& elements, CutterMaker& maker);  // a shaft at its shoulders
// Openings in flat walls that lead different ways, and prints of what stood on them and was cut off: a plane parts
// them, or one below the print. For volumes that nothing else cuts.
ZavBody* MakeOpeningsCutter(ZavfynSweepableElementContext& elements, CutterMaker& maker);
