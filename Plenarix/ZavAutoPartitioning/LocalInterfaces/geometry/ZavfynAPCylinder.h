#pragma once
#include "FacesOnSurface.h"

class ZavfynSweepableElement;

// Faces on one cylinder, and the part of its axis that they cover. Without faces it has no axis, and asking for one is
// broken internal data.
class ZavfynAPCylinder : public FacesOnSurface {
 public:
  ZavfynAPCylinder() : FacesOnSurface(ZavTypeId_Cylinder) {}
  static void CreateCylinders(const ZavListPtrZavFace& faces,
                              std::vector<std::unique_ptr<ZavfynAPCylinder>>& cylinders) {
    SortBySurface(faces, cylinders);
  }
  static ZavListPtrZavFace GetCylinderFaces(const ZavfynSweepableElement& element);  // none unless it is a cylinder

  ZavMathAxis GetAxis() const;
  ZavMathDirection GetAxisDirection() const { return GetAxis().GetThirdDirection(); }
  double GetRadius() const;                                                 // 0 without faces
  void GetAxisEnds(ZavMathPoint& start, ZavMathPoint& end) const;           // the start is the lower one
  ZavMathPoint GetClosestPointOnAxis(const ZavfynAPCylinder& other) const;  // to the other's axis
  // The nearer end of the axis, and how far it is from the plane. 0, and no point, when the plane does not stand across
  // the axis or both ends are equally far.
  double GetAxisEndNearPlane(const ZavMathPlane& plane, ZavMathPoint& point) const;

  bool IsOrthogonalTo(const ZavfynAPCylinder& other) const {
    return GetAxisDirection().IsOrthogonal(other.GetAxisDirection());
  }
  bool IsPerpendicularTo(const ZavMathPlane& plane) const { return plane.GetNormal().IsParallel(GetAxisDirection()); }
};
