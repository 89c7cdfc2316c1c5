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
  ZavRfoLevel_SharedBosses,  // several bundles may run around one boss
  ZavRfoLevel_Inflexions,    // a border that levels off on its way down goes on down
  ZavRfoLevel_Bosses1,       // generations of the boss analysis
  ZavRfoLevel_Bosses2,
  ZavRfoLevel_Bosses3,
  ZavRfoLevel_StepTieBreaks,  // radii and neighbours decide where the solid does not
  ZavRfoLevel_StepConvexity,
  ZavRfoLevel_LikeTritangents,
  ZavRfoLevel_SkipTritangents,  // tritangent ribbons wait for the others
  ZavRfoLevel_Notches,          // ribbons cut out by others wait, too
  ZavRfoLevel_Cascades,         // a bundle may lie under several others
  // Meetings of two fillets that are cascades, too, by what lies across the common edge.
  ZavRfoLevel_CascadeEndOnInternals,
  ZavRfoLevel_CascadeTangentCorners,
  ZavRfoLevel_CascadeTangentSteps,
  ZavRfoLevel_CascadeCorners,
  ZavRfoLevel_CascadeMorePairs,
  ZavRfoLevel_CascadeEndOnEnd,
  ZavRfoLevel_ConvexityAgreement,
  ZavRfoLevel_Stiffeners,      // each has its own ends instead of those of all
  ZavRfoLevel_BossCorners,     // corners of a ring are told by the boss instead of by their three edges
  ZavRfoLevel_SpecialJoints,   // a ring without corners is no ring around a boss
  ZavRfoLevel_ClosedSkins,     // rings are told by their outer borders instead of by two borders of any kind
  ZavRfoLevel_SkinUpdate,      // a bundle with too many borders is passed over instead of ending the run
  ZavRfoLevel_JoinsOnlyCheck,  // a bundle of corners alone does not come off
  ZavRfoLevel_StiffenerCrossings,
  // Which analyses are asked when fillets are taken off.
  ZavRfoLevel_OrderByCascades,
  ZavRfoLevel_OrderByPpln,
  ZavRfoLevel_OrderByTrtg,
  ZavRfoLevel_OrderByBifurcations,
  ZavRfoLevel_OrderByBosses,
  ZavRfoLevel_OrderByStiffeners,
};
