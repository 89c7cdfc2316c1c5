#pragma once
#include "CutterMaker.h"

class ZavfynSweepableElementContext;

// What follows the cylinders of a volume instead of a single element: planes that part holes running across each other,
// or that slice a shaft at its shoulders. Null when there is nothing of the kind.
ZavBody* MakeGlobalCutter(ZavfynSweepableElementContext& elements, CutterMaker& maker);
