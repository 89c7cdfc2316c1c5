/*
 * Finds the axis around which a face, or a whole set of faces, turns. A plane does not name such
 * an axis, so for planar faces the circles on the border supply it; other canonical surfaces are
 * asked for their axis system. A set has a common axis if each face agrees with the first.
 */
#include "RevolutionAxis.h"

#include "ZavMathBox.h"
#include "ZavMathCircle.h"
#include "ZavRiloShapeUtilities.h"

bool AreSameAxis(const ZavMathAxis& a, const ZavMathAxis& b, const ZavTolerance& tolerance) {
  const ZavMathLine line(a.GetOrigin(), a.GetThirdDirection());
  // Compares lines, not origins: origins at heights 0 and 10 on the same line still give the same
  // axis.
  return line.DistanceTo(b.GetOrigin()) <= tolerance.GetResolution() &&
         a.GetThirdDirection().IsParallel(b.GetThirdDirection(), tolerance.GetEpsilonAngle());
}

// A turned end is bounded by circles around one axis. Two straight edges are allowed, where it is only a part of a
// turn; tiny ones do not count.
static std::optional<ZavMathAxis> FindAxisOfBorders(const ZavFace& face, const ZavTolerance& tolerance) {
  constexpr int LeastBorders = 4, MostStraight = 2;
  constexpr double Tiny = 1e-3;
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetBorders({const_cast<ZavFace*>(&face)}, borders);
  if (borders.Size() < LeastBorders) return {};
  const double size = face.GetBoundingBox().GetDiagonal();
  std::optional<ZavMathAxis> axis;
  int straight = 0;
  for (const ZavEdge* edge : borders) {
    ZavMathCircle circle;
    if (!ZavRiloShapeUtilities::GetCircle(edge, circle)) {
      // Adds 1 for a straight or other non-circular edge that is large enough. The limit follows
      // the size of the face: at a diagonal of 200, edges up to 0.2 are passed over.
      straight += edge->GetBoundingBox().GetDiagonal() > Tiny * size;
      continue;
    }
    if (!axis) axis = circle.GetPlane().GetAxis();
    if (!AreSameAxis(*axis, circle.GetPlane().GetAxis(), tolerance)) return {};
  }
  // Without any circle the axis is still empty here, however few other edges were counted.
  return straight <= MostStraight ? axis : std::nullopt;
}

std::optional<ZavMathAxis> FindRevolutionAxis(const ZavFace& face, const ZavTolerance& tolerance) {
  const ZavSurface* surface = face.GetSurface();
  const int kind = surface ? surface->GetCanonicalType() : 0;
  if (kind == ZavTypeId_Plane) return FindAxisOfBorders(face, tolerance);
  ZavMathAxis axis;
  // Kind 0 includes a face without a surface, so it must be tested before the surface is used.
  return kind && surface->GetAxisSystem(axis) ? std::optional(axis) : std::nullopt;
}

std::optional<ZavMathAxis> FindCommonAxis(const ZavListPtrZavFace& faces, const ZavTolerance& tolerance,
                                          bool& areOfRevolution) {
  std::optional<ZavMathAxis> common;
  // The flag tells two empty results apart: an empty list leaves it true, and a face that has no
  // axis or a different one sets it to false.
  areOfRevolution = true;
  for (const ZavFace* face : faces) {
    const std::optional<ZavMathAxis> axis = FindRevolutionAxis(*face, tolerance);
    areOfRevolution = axis && (!common || AreSameAxis(*common, *axis, tolerance));
    if (!areOfRevolution) return {};
    if (!common) common = axis;
  }
  return common;
}
