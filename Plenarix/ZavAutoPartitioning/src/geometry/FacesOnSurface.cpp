/*
 * Gathers faces that lie on one common surface of a given kind and tells how a plane lies to them.
 * The plane tests sample points on the edges of each face and sort them by signed distance.
 */
#include "FacesOnSurface.h"

#include "ZavCell.h"
#include "ZavError.h"

ZavSurface* FacesOnSurface::GetSurface() const {
  return _Faces.IsEmpty() ? nullptr : _Faces[1]->GetSurface();
}

bool FacesOnSurface::AddFace(ZavFace* face) {
  const ZavSurface* surface = face ? face->GetSurface() : nullptr;
  if (!surface) ZAV_THROW(InvalidInternalData);
  // All faces held share one surface, so the first one speaks for them. A face of another kind or
  // surface is refused with false, while a missing face or surface throws.
  if (surface->GetCanonicalType() != _Kind || (GetSurface() && !GetSurface()->IsSameAs(surface))) return false;
  _Faces.Insert(face);
  return true;
}

namespace {

struct Sides {
  bool above = false, on = false, below = false;
};

Sides SidesOf(const ZavFace& face, const ZavMathPlane& plane, double tolerance) {
  Sides sides;
  const auto visit = [&](const ZavMathPoint& point) {
    // With a tolerance of 0.1, distances of 0.5, -0.05 and -0.2 count as above, on and below.
    const double distance = plane.SignedDistanceTo(point);
    (distance > tolerance ? sides.above : distance < -tolerance ? sides.below : sides.on) = true;
  };
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    // The middle point catches an arc that bulges through the plane while both its ends stay on
    // one side.
    for (const ZavMathPoint& point :
         {edge->GetStartVertex()->GetPoint(), edge->GetMiddlePoint(), edge->GetEndVertex()->GetPoint()})
      visit(point);
  }
  return sides;
}

}  // namespace

bool FacesOnSurface::IsMetByPlane(const ZavMathPlane& plane, double tolerance) const {
  return std::any_of(_Faces.begin(), _Faces.end(), [&](const ZavFace* face) {
    const Sides sides = SidesOf(*face, plane, tolerance);
    return sides.on || (sides.above && sides.below);
  });
}

bool FacesOnSurface::IsSeparatedByPlane(const ZavMathPlane& plane, double tolerance) const {
  return std::any_of(_Faces.begin(), _Faces.end(), [&](const ZavFace* face) {
    const Sides sides = SidesOf(*face, plane, tolerance);
    // Some single face must reach both sides; whole faces lying on opposite sides do not count.
    return sides.above && sides.below;
  });
}
