#pragma once
#include <vector>

#include "ZavfynSideHashTable.h"

class ZavfynSweepableElementContext;

// Ends of different elements that meet at slightly bent edges, and which have no clear neighbours on their own. Sides
// of one set may count as a single side; then elements that run to all of it appear.
std::vector<ZavfynSideHashTable> FindStartTargetMerges(ZavfynSweepableElementContext& context);
