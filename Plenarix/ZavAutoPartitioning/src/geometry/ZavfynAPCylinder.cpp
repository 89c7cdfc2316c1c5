/*
 * Measures a cylinder from the faces that lie on it: their surface gives axis and radius, and
 * their vertices give the stretch of the axis they cover. The queries for a closest point and for
 * a plane build on the two ends of that stretch.
 */
#include "ZavfynAPCylinder.h"

#include "ZavError.h"
#include "ZavfynSweepableElement.h"

ZavListPtrZavFace ZavfynAPCylinder::GetCylinderFaces(const ZavfynSweepableElement& element) {
  return element.IsCylinder() ? element.GetRibbonFaces() : ZavListPtrZavFace();
}

ZavMathAxis ZavfynAPCylinder::GetAxis() const {
  ZavMathAxis axis;
  if (!GetSurface() || !GetSurface()->GetAxisSystem(axis)) ZAV_THROW(InvalidInternalData);
  return axis;
}

double ZavfynAPCylinder::GetRadius() const {
  double radius = 0;
  if (GetSurface()) GetSurface()->GetRadius(radius);
  return radius;
}

void ZavfynAPCylinder::GetAxisEnds(ZavMathPoint& start, ZavMathPoint& end) const {
  const ZavMathLine axis(GetAxis().GetOrigin(), GetAxisDirection());
  // The reversed limits let the first vertex set both ends; parameters 2, 7 and 4 give 2 and 7.
  // Without faces GetAxis has already thrown.
  double low = ZavMathInfinite, high = -ZavMathInfinite;
  for (const ZavFace* face : GetFaces()) {
    ZavListPtrZavCell vertices;
    face->GetCells(0, vertices);
    for (ZavCell* vertex : vertices) {
      const double at = axis.GetParam(vertex->GetAsVertex()->GetPoint());
      low = std::min(low, at), high = std::max(high, at);
    }
  }
  start = axis.EvalPoint(low), end = axis.EvalPoint(high);
}

ZavMathPoint ZavfynAPCylinder::GetClosestPointOnAxis(const ZavfynAPCylinder& other) const {
  ZavMathPoint start, otherStart, unused;
  GetAxisEnds(start, unused);
  other.GetAxisEnds(otherStart, unused);
  const ZavMathLine axis(start, GetAxisDirection());
  double at = 0, atOther;
  int diagnosis;
  axis.DistanceTo(ZavMathLine(otherStart, other.GetAxisDirection()), at, atOther, diagnosis);
  // With any other diagnosis the parameter is not used, and the start of this cylinder's axis
  // serves instead.
  return diagnosis == 1 ? axis.EvalPoint(at) : start;
}

double ZavfynAPCylinder::GetAxisEndNearPlane(const ZavMathPlane& plane, ZavMathPoint& point) const {
  // Gives 0 and leaves the point alone if the axis is not perpendicular to the plane or both ends
  // are equally far. With ends at distances 3 and 8 it gives 3 and the nearer end.
  if (!IsPerpendicularTo(plane)) return 0;
  ZavMathPoint start, end;
  GetAxisEnds(start, end);
  const double ofStart = plane.DistanceTo(start), ofEnd = plane.DistanceTo(end);
  if (ZavGetDefaultTolerance().IsEqual(ofStart, ofEnd)) return 0;
  point = ofStart < ofEnd ? start : end;
  return std::min(ofStart, ofEnd);
}
