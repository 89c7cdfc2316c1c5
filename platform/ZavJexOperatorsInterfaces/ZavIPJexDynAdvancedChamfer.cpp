/*
 * Turns each chamfer ribbon into lengths, an angle and support faces for the kernel, and cuts them
 * all in one call. When that fails and approximation is on, slightly shorter lengths are tried;
 * afterwards grooves are filled if wanted. The tracker is told of the faces only when there is a
 * result.
 */
#include "ZavIPJexDynAdvancedChamfer.h"

#include <numbers>

#include "BlendKernel.h"
#include "GroovesKernel.h"
#include "OperatorKernel.h"
#include "RibbonTrackerKernel.h"
#include "ZavTopOpIntError.h"

static ChamferRibbon KernelRibbon(const ZavBody& body, const ZavDynChamferRibbon& ribbon) {
  const ZavListPtrZavEdge& edges = ribbon.GetEdge();
  // Null entries have to be refused before the loop below dereferences them.
  if (edges.IsEmpty() || edges.Contains(nullptr))
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  ZavCheckCells(body, edges);
  ChamferRibbon result;
  for (const ZavEdge* edge : edges) result.edges.push_back(ZavEdgeOf(*edge));
  const bool first = ZavDynChamferRibbon::IsLeftLength(ribbon.GetTypeChamfer());
  const bool second = ZavDynChamferRibbon::IsRightLength(ribbon.GetTypeChamfer());
  // A left length of 2 and a right value of 45 degrees give length 2 and angle pi/4. With two
  // lengths, the right one goes to otherLength instead.
  if (first) {
    result.length = ribbon.GetLeftValue();
    (second ? result.otherLength : result.angle) =
        second ? ribbon.GetRightValue() : ribbon.GetRightValue() * ZavDegreeToRadian;
  } else if (second) {  // an angle, then the length
    result.length = ribbon.GetRightValue();
    result.angle = ribbon.GetLeftValue() * ZavDegreeToRadian;
  } else {  // two angles tell no size
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  }
  result.faces = ZavFacesOf(body, ribbon.GetSupport());
  return result;
}

static KernelResult ChamferNearly(const TopoDS_Shape& solid, const std::vector<ChamferRibbon>& ribbons) {
  // A length of 10 is tried as 9.99, then as 9.9. Both lengths shrink by the same share and the
  // angle stays, so the bevel keeps its slope.
  for (const double share : {0.999, 0.99}) {
    std::vector<ChamferRibbon> shorter = ribbons;
    for (ChamferRibbon& ribbon : shorter) ribbon.length *= share, ribbon.otherLength *= share;
    try {
      return Chamfer(solid, shorter);
    } catch (const KernelFailure&) {
    }
  }
  return Chamfer(solid, ribbons);  // for its reason
}

ZavBody* ZavIPJexDynAdvancedChamfer::Compute() {
  std::vector<ChamferRibbon> ribbons;
  KernelResult made;
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "Chamfer", "TopOpIntBadTopology", [&] {
    for (const ZavDynChamferRibbon& ribbon : _Ribbons) {
      ribbons.push_back(KernelRibbon(*_Body, ribbon));
      ribbons.back().runsOn = ribbon.GetPropagationType() != 0 || _FillGrooves;
    }
    try {
      made = Chamfer(ZavShapeOf(*_Body), ribbons);
    } catch (const KernelFailure&) {
      if (!_Approximate) throw;
      made = ChamferNearly(ZavShapeOf(*_Body), ribbons);
    }
    // Each filling starts from the result of the one before, so that they add up over the ribbons.
    if (_FillGrooves)
      for (const ChamferRibbon& ribbon : ribbons) made = WithGroovesFilled(ZavShapeOf(*_Body), made, ribbon.edges);
    return made;
  });
  if (result) ZavTellTracker(_Tracker, *this, *result, made, ribbons);
  return result;
}
