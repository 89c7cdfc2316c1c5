#pragma once
#include "ZavHoxVersionLevel.h"

// Since when single behaviours of the ribbon order exist, beside those that the platform names.
enum ZavRfoLevel : int {
  ZavRfoLevel_SupportWrappers =
      ZavHoxVersionLevel_RibFilOrder_BFil + 1,  // wires have twins; supports count as neighbours only
  ZavRfoLevel_MixedChains,                      // ends between a support and the ribbon's own faces
  ZavRfoLevel_MultiStiffeners,
  ZavRfoLevel_IncrementalStiffeners,
  ZavRfoLevel_Bosses1,  // generations of the boss analysis
  ZavRfoLevel_Bosses2,
  ZavRfoLevel_Bosses3,
};
