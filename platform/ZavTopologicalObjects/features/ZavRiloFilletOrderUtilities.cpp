/*
 * Compares two fillets by what WasBuiltAfter tells, either to name the later one or to find that
 * neither is later and that their radius, convexity and common border agree.
 */
#include "ZavRiloFilletOrderUtilities.h"

#include <cmath>

#include "TopologicalBasic.h"
#include "ZavRiloShapeUtilities.h"

ZavBoneFillet* ZavRiloFilletOrderUtilities::HasStepPriority(const ZavSoftwareConfiguration*, const ZavBody*,
                                                            ZavBoneFillet* a, ZavBoneFillet* b, bool& undecided) {
  undecided = false;
  // A missing fillet, or one compared with itself, is a settled null: `undecided` stays false.
  if (!a || !b || a == b) return nullptr;
  if (a->WasBuiltAfter(b)) return a;
  if (b->WasBuiltAfter(a)) return b;
  undecided = true;
  return nullptr;
}

bool ZavRiloFilletOrderUtilities::HaveSamePriorityForCriteriaRSCO(const ZavSoftwareConfiguration*, const ZavBody* body,
                                                                  const ZavBoneFillet* a, const ZavBoneFillet* b,
                                                                  double resolution) {
  if (!a || !b || std::abs(a->GetRadius() - b->GetRadius()) > resolution) return false;
  // A known order between the two rules out a common step, whichever way it runs.
  if (a->GetDefinition().convexity != b->GetDefinition().convexity || a->WasBuiltAfter(b) || b->WasBuiltAfter(a))
    return false;
  ZavListPtrZavFace ofA, ofB;
  a->GetFaces(ofA), b->GetFaces(ofB);
  return ZavRiloShapeUtilities::GetFrontierContinuity(ofA, ofB, body) == ZavTopSharpness::Sharp;
}
