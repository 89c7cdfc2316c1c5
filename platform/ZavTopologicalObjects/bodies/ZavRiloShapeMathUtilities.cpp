/*
 * Compares points, vectors, planes, lines and transformations within a tolerance, and derives
 * boxes, centres and elementary surfaces from faces. The comparisons hand the geometry to the math
 * classes and add the choice of tolerance. Where a factory is a parameter, its tolerance decides,
 * or the default one when it is null. The plane list test builds on the test for two planes, and
 * the face functions read kernel measures or the surface under the face.
 */
#include "ZavRiloShapeMathUtilities.h"

#include <algorithm>
#include <numbers>

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavGeoFactory.h"
#include "ZavMathKernel.h"
#include "ZavRiloShapeUtilities.h"

using Utilities = ZavRiloShapeMathUtilities;

static const ZavTolerance& ToleranceOf(const ZavGeoFactory* factory) {
  return factory ? *factory->GetTolerance() : ZavGetDefaultTolerance();
}

bool Utilities::AreSamePoint(const ZavMathPoint& a, const ZavMathPoint& b, double tolerance) {
  return a.DistanceTo(b) <= tolerance;
}

// The tolerance bounds a cube, not a sphere: with tolerance 1, a difference of (0.9, 0.9, 0.9)
// passes although its length is about 1.56.
bool Utilities::AreSameVector(const ZavMathVector& a, const ZavMathVector& b, double tolerance) {
  const ZavMathVector difference = a - b;
  return std::abs(difference.GetX()) <= tolerance && std::abs(difference.GetY()) <= tolerance &&
         std::abs(difference.GetZ()) <= tolerance;
}

bool Utilities::AreParallel(const ZavMathVector& a, const ZavMathVector& b, double angle) {
  return a.IsParallel(b, angle);
}

bool Utilities::AreSamePlane(const ZavMathPlane& a, const ZavMathPlane& b, double tolerance) {
  // Normals that are parallel within an angle still let the planes drift apart with distance, so
  // each origin is measured against the other plane. The tolerance is a length only; the angle
  // comes from the default tolerance.
  return a.GetNormal().IsParallel(b.GetNormal(), ZavGetDefaultTolerance().GetAngle()) &&
         a.DistanceTo(b.GetOrigin()) <= tolerance && b.DistanceTo(a.GetOrigin()) <= tolerance;
}

bool Utilities::AreSamePlane(const ZavMathPlane& a, const ZavMathPlane& b, const ZavGeoFactory* factory) {
  return AreSamePlane(a, b, ToleranceOf(factory).GetResolution());
}

bool Utilities::AreSameMathPlaneList(const ZavListVal<ZavMathPlane>& a, const ZavListVal<ZavMathPlane>& b,
                                     const ZavGeoFactory* factory) {
  const auto holds = [&](const ZavListVal<ZavMathPlane>& list, const ZavMathPlane& plane) {
    return std::any_of(list.begin(), list.end(),
                       [&](const ZavMathPlane& each) { return AreSamePlane(each, plane, factory); });
  };
  // Equal sizes and one direction are not enough: {P, P} and {P, Q} have the same size and every
  // plane of the first is in the second, but Q is not in the first.
  return a.Size() == b.Size() &&
         std::all_of(a.begin(), a.end(), [&](const ZavMathPlane& each) { return holds(b, each); }) &&
         std::all_of(b.begin(), b.end(), [&](const ZavMathPlane& each) { return holds(a, each); });
}

bool Utilities::AreOrthogonalMathPlanes(const ZavMathPlane& a, const ZavMathPlane& b) {
  return a.GetNormal().IsOrthogonal(b.GetNormal(), ZavGetDefaultTolerance().GetAngle());
}

bool Utilities::AreCoplanarMathLine(const ZavMathLine& a, const ZavMathLine& b, const ZavGeoFactory* factory) {
  double atA, atB;
  int diagnosis;
  const double distance = a.DistanceTo(b, atA, atB, diagnosis);
  // The distance decides only under diagnosis 1. Under another diagnosis the lines count as
  // coplanar however far apart they are.
  return diagnosis != 1 || distance <= ToleranceOf(factory).GetResolution();
}

double Utilities::GetAngle(const ZavMathPlane& plane, const ZavMathLine& line) {
  // A line along the normal has angle 0 to it and gives pi/2; one against it has pi and gives pi/2
  // too, thanks to the absolute value. A line in the plane has pi/2 and gives 0.
  return std::abs(std::numbers::pi / 2 - plane.GetNormal().GetAngleTo(line.GetDirection()));
}

bool Utilities::AreSameTransfo(const ZavMathTransformation& a, const ZavMathTransformation& b, double tolerance) {
  return a.IsSameAs(b, tolerance);
}

bool Utilities::IsTransfoNull(const ZavMathTransformation& transformation, const ZavGeoFactory* factory) {
  return transformation.IsIdentity(ToleranceOf(factory).GetTransformationTolerance());
}

int Utilities::GetTransformationType(const ZavMathTransformation& transformation) {
  ZavMathLine axis;
  // Translations are settled first, so the rotation test sees only what is left. The axis it fills
  // in is not used.
  if (transformation.IsTranslation()) return 1;
  return transformation.IsRotation(1e-6, axis) ? 2 : 3;
}

ZavMathBox Utilities::ComputeMathBox(const ZavListPtrZavFace& faces) {
  ZavMathBox box;
  for (const ZavFace* face : faces)
    if (face) box.AddInside(face->GetBoundingBox());
  return box;
}

ZavMathPoint Utilities::GetCenter(const ZavListPtrZavFace& faces) {
  ZavMathVector sum;
  double area = 0;
  for (const ZavFace* face : faces) {
    const Measure own = MeasureArea(ZavShapeOf(*face));
    // Each centre weighs as much as its area: areas 1 and 3 with centres at x = 0 and x = 4 give
    // 12 / 4 = 3.
    sum += (FromKernel(own.centre) - ZavMathPoint()) * own.amount;
    area += own.amount;
  }
  return ZavMathPoint() + sum / area;
}

ZavSurface* Utilities::GetElementarySurface(const ZavFace* face, bool& created) {
  created = false;
  ZavSurface* surface = ZavRiloShapeUtilities::RetrieveUnderlyingSurface(face);
  const int type = surface ? surface->GetCanonicalType() : 0;
  // A surface already stored in its canonical type is returned as it is, with created still false,
  // so the caller must not remove it. Only a different stored type leads to a new surface below.
  if (!type || type == surface->GetType()) return type ? surface : nullptr;
  created = true;
  ZavGeoFactory* factory = face->GetFactory();
  ZavMathAxis axis;
  ZavMathPlane plane;
  ZavMathPoint apex;
  double radius = 0, second = 0;
  surface->GetAxisSystem(axis);
  surface->GetRadius(radius);
  switch (type) {
    case ZavTypeId_Plane:
      return surface->GetPlane(plane), factory->CreatePlane(plane);
    case ZavTypeId_Cylinder:
      return factory->CreateCylinder(axis, radius);
    case ZavTypeId_Sphere:
      return factory->CreateSphere(axis, radius);
    case ZavTypeId_Torus:
      return surface->GetTorus(radius, second), factory->CreateTorus(axis, radius, second);
    default:
      return surface->GetCone(apex, second), factory->CreateCone({apex, axis.GetThirdDirection()}, second);
  }
}
