// Planes of symmetry of what a user picked.

#include <cmath>

#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeMathUtilities.h"

namespace {

// A picked vertex, or faces that act as one: the halves of a hole.
struct Picked {
  ZavMathPoint centre;
  const ZavSurface* surface = nullptr;  // of the faces

  bool IsPlane() const { return surface && surface->GetCanonicalType() == ZavTypeId_Plane; }
  bool IsSphere() const { return surface && surface->GetCanonicalType() == ZavTypeId_Sphere; }
  bool IsAxial() const {
    return surface && (surface->GetCanonicalType() == ZavTypeId_Cylinder ||
                       surface->GetCanonicalType() == ZavTypeId_Cone || surface->GetCanonicalType() == ZavTypeId_Torus);
  }
  ZavMathAxis GetAxis() const {
    ZavMathAxis axis;
    surface->GetAxisSystem(axis);
    return axis;
  }
  ZavMathPlane GetPlane() const { return {centre, GetAxis().GetThirdDirection()}; }
  ZavMathLine GetLine() const { return {GetAxis().GetOrigin(), GetAxis().GetThirdDirection()}; }
};

using Plane = std::optional<ZavMathPlane>;

Plane Between(const ZavMathPoint& a, const ZavMathPoint& b) {
  if (a.DistanceTo(b) < 1e-6) return {};
  return ZavMathPlane(a.GetMiddle(b), b - a);
}

// Halves the angle in which two half-planes meet; each of them holds its centre.
Plane BetweenPlanes(const Picked& a, const Picked& b) {
  const ZavMathPlane first = a.GetPlane(), second = b.GetPlane();
  ZavMathLine common;
  const int how = first.Intersect(second, common);
  if (how == 2) return Between(a.centre, b.centre);
  if (how == 0) {
    const ZavMathVector half = (a.centre - second.Project(a.centre)) / 2;
    return ZavMathPlane(second.Project(a.centre).GetMiddle(b.centre) + half, second.GetNormal());
  }
  const ZavMathVector out = a.centre - common.Project(a.centre), other = b.centre - common.Project(b.centre);
  if (out.Norm() < 1e-6 || other.Norm() < 1e-6) return {};
  const ZavMathVector across = other / other.Norm() - out / out.Norm();
  const ZavMathPoint middle = common.Project(a.centre) + (out + other * (out.Norm() / other.Norm())) / 2;
  return ZavMathPlane(middle, across);
}

// With its origin beside the middle of both.
Plane BetweenAxes(const Picked& a, const Picked& b) {
  const ZavMathLine first = a.GetLine(), second = b.GetLine();
  if (!ZavRiloShapeMathUtilities::AreCoplanarMathLine(first, second)) return {};
  const ZavMathPoint middle = a.centre.GetMiddle(b.centre);
  const ZavMathVector along = first.GetDirection(), other = second.GetDirection();
  Plane plane;
  if (along.Cross(other).Norm() < 1e-6) {
    plane = Between(first.GetOrigin(), second.Project(first.GetOrigin()));
    if (!plane) return Between(a.centre, b.centre);  // one behind the other
  } else {
    // Of the two planes between crossing lines the one that keeps the centres apart.
    const ZavMathVector normal = along.Cross(other);
    ZavMathPoint crossing;
    ZavMathPlane(second.GetOrigin(), normal.Cross(other)).Intersect(first, crossing);
    for (const ZavMathVector& across : {along - other, along + other}) {
      const ZavMathPlane candidate(crossing, across);
      if (!plane || candidate.SignedDistanceTo(a.centre) * candidate.SignedDistanceTo(b.centre) < 0) plane = candidate;
    }
  }
  plane->SetOrigin(plane->Project(middle));
  return plane;
}

Plane PlaneOf(const std::vector<Picked>& picked) {
  if (picked.size() == 1) return picked[0].IsPlane() ? Plane(picked[0].GetPlane()) : Plane();
  if (picked.size() != 2) return {};
  const Picked &a = picked[0], &b = picked[1];
  if (a.surface && b.surface) {
    if (a.IsPlane() && b.IsPlane()) return BetweenPlanes(a, b);
    if (a.IsAxial() && b.IsAxial()) return BetweenAxes(a, b);
    return Between(a.centre, b.centre);
  }
  if (!a.surface && !b.surface) return Between(a.centre, b.centre);
  const Picked &face = a.surface ? a : b, &vertex = a.surface ? b : a;
  if (!face.IsPlane()) return {};
  const ZavMathPlane plane = face.GetPlane();
  return ZavMathPlane(vertex.centre.GetMiddle(plane.Project(vertex.centre)), plane.GetNormal());
}

}  // namespace

HRESULT ZavRiloMirrorUtilities::ComputePlaneOfSymmetry(const ZavListPtrZavCell& cells, ZavMathPlane& plane) const {
  std::vector<Picked> picked;
  ZavListPtrZavFace seen;
  for (ZavCell* cell : cells) {
    if (!cell || cell->GetDimension() == 1) return E_FAIL;
    if (const ZavVertex* vertex = cell->GetAsVertex()) picked.push_back({vertex->GetPoint()});
    ZavFace* face = cell->GetAsFace();
    if (!face || seen.Contains(face)) continue;
    const ZavLiveBody* live = ZavLiveBody::GetLiveBody(GetBody(face));
    ZavListPtrZavFace whole{face};
    if (const ZavCellManifold* manifold = live ? live->GetCellManifold(face) : nullptr) manifold->GetFaces(whole);
    whole.RemoveDuplicates();
    seen.Append(whole);
    const ZavMathPoint centre = face->GetSurface()->GetCanonicalType() == ZavTypeId_Sphere
                                    ? Picked{{}, face->GetSurface()}.GetAxis().GetOrigin()
                                    : ZavRiloShapeMathUtilities::GetCenter(whole);
    picked.push_back({centre, face->GetSurface()});
  }
  const Plane found = PlaneOf(picked);
  if (!found) return E_FAIL;
  plane = *found;
  return S_OK;
}
