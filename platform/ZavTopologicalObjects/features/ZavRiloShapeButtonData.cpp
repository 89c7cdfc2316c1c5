/*
 * Works out what follows from the values of a button: the height of its cap, whether a manifold or
 * a face belongs to it, and whether two buttons match. The face lookup and the comparison go
 * through the union of top and supports, so there it makes no difference which list holds a
 * manifold.
 */
#include "ZavRiloShapeButtonData.h"

#include <algorithm>
#include <cmath>

double ZavRiloShapeButtonData::GetButtonHeight() const {
  // The cap is the part of the sphere on the side of the rim that its top lies on.
  const double depth = _SphereCenter.DistanceTo(_Rim.GetCenter());
  ZavMathPoint top = _Rim.GetCenter();
  for (const ZavCellManifold* manifold : _Top)
    for (ZavCell* cell : manifold->GetCells())
      if (const ZavFace* face = cell->GetAsFace()) top = face->GetInnerPoint();
  const double sideOfTop = _Rim.GetPlane().SignedDistanceTo(top);
  const double sideOfCenter = _Rim.GetPlane().SignedDistanceTo(_SphereCenter);
  // With radius 5 and a sphere centre 3 away from the rim, the cap is 8 high when top and centre
  // lie on the same side, else 2. Without a top face the product is 0 and the lower value results.
  return _SphereRadius + (sideOfTop * sideOfCenter > 0 ? depth : -depth);
}

ZavListPtrZavCellManifold ZavRiloShapeButtonData::GetAllCellManifolds() const {
  ZavListPtrZavCellManifold all = _Top;
  all.AppendIfAbsent(_Supports);
  return all;
}

bool ZavRiloShapeButtonData::Contains(const ZavCellManifold* manifold) const {
  return _Top.Contains(manifold) || _Supports.Contains(manifold);
}

bool ZavRiloShapeButtonData::Contains(ZavFace* face) const {
  const ZavListPtrZavCellManifold all = GetAllCellManifolds();
  return std::any_of(all.begin(), all.end(), [&](const auto* manifold) { return manifold->GetCells().Contains(face); });
}

bool ZavRiloShapeButtonData::IsEquivalentTo(const ZavRiloShapeButtonData& other, double tolerance) const {
  const auto same = [&](double a, double b) { return std::abs(a - b) <= tolerance; };
  return _Side == other._Side && GetAllCellManifolds().IsSameSet(other.GetAllCellManifolds()) &&
         same(_SphereRadius, other._SphereRadius) && same(_Rim.GetRadius(), other._Rim.GetRadius()) &&
         _SphereCenter.DistanceTo(other._SphereCenter) <= tolerance;
}
