#pragma once
#include "ZavHoxVersionLevel.h"

// Since when single behaviours of the ribbon order exist, beside those that the platform names.
enum ZavRfoLevel : int {
  ZavRfoLevel_SupportWrappers =
      ZavHoxVersionLevel_RibFilOrder_BFil + 1,  // wires have twins; supports count as neighbours only
  ZavRfoLevel_MixedChains,                      // ends between a support and the ribbon's own faces
  ZavRfoLevel_MultiStiffeners,
  ZavRfoLevel_IncrementalStiffeners,
  ZavRfoLevel_BossSupports,
  ZavRfoLevel_BossMarch,
  ZavRfoLevel_Bosses1,  // generations of the boss analysis
  ZavRfoLevel_Bosses2,
  ZavRfoLevel_Bosses3,
  ZavRfoLevel_StepTieBreaks,  // radii and neighbours decide where the solid does not
  ZavRfoLevel_StepConvexity,
  ZavRfoLevel_LikeTritangents,
  ZavRfoLevel_SkipTritangents,  // tritangent ribbons wait for the others
  ZavRfoLevel_Notches,          // ribbons cut out by others wait, too
  ZavRfoLevel_Cascades,         // a bundle may lie under several others
  ZavRfoLevel_ConvexityAgreement,
  ZavRfoLevel_Stiffeners,
  ZavRfoLevel_StiffenerCrossings,
  // Which analyses are asked when fillets are taken off.
  ZavRfoLevel_Order,
  ZavRfoLevel_OrderByCascades,
  ZavRfoLevel_OrderByPpln,
  ZavRfoLevel_OrderByTrtg,
  ZavRfoLevel_OrderByBifurcations,
  ZavRfoLevel_OrderByBosses,
  ZavRfoLevel_OrderByStiffeners,
};
