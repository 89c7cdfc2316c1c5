#pragma once
#include "ZavManifold.h"

class ZavSoftwareConfiguration;

// Which of two fillets was built last.
class ZavRiloFilletOrderUtilities {
 public:
  // For two that run into each other smoothly: the later one. Null and `undecided` when the solid does not tell, null
  // alone when none of them comes first.
  static ZavBoneFillet* HasStepPriority(const ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                        ZavBoneFillet* a, ZavBoneFillet* b, bool& undecided);
  // For two that end on each other in a sharp edge: they can only have been built in one go.
  static bool HaveSamePriorityForCriteriaRSCO(const ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                              const ZavBoneFillet* a, const ZavBoneFillet* b, double resolution);
};
