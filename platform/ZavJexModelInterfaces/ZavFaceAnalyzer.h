#pragma once
#include <memory>

#include "ZavCell.h"
#include "ZavManifold.h"
#include "ZavMathLine.h"

class ZavSoftwareConfiguration;

// What a face is, also where it is described as a free-form surface. Questions about another kind answer false and
// change nothing. Radii are positive, angles in radians.
//
//   const auto analyzer = ZavCreateFaceAnalyzer(configuration, face, body);
//   if (analyzer->GetCylinder(point, axis, radius)) ...
class ZavFaceAnalyzer {
 public:
  explicit ZavFaceAnalyzer(ZavFace* face, const ZavBody* body = nullptr) : _Face(face), _Body(body) {}

  bool IsPlane() const { return _Face->GetSurface()->GetCanonicalType() == ZavTypeId_Plane; }
  bool IsCylinder() const { return _Face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder; }
  bool IsAxial() const;  // made of parallel lines, but no plane or cylinder
  bool IsCone() const { return _Face->GetSurface()->GetCanonicalType() == ZavTypeId_Cone; }
  bool IsSphere() const { return _Face->GetSurface()->GetCanonicalType() == ZavTypeId_Sphere; }
  bool IsTorus() const { return _Face->GetSurface()->GetCanonicalType() == ZavTypeId_Torus; }

  // The normal points out of the body's material; without body it is the face's own.
  bool GetPlane(ZavMathPoint& origin, ZavMathDirection& normal) const;
  bool GetCylinder(ZavMathPoint& origin, ZavMathDirection& axis, double& radius) const;
  bool GetAxis(ZavMathDirection& direction) const;  // of an axial face
  bool GetCone(ZavMathPoint& apex, ZavMathDirection& axis, double& halfAngle) const;
  bool GetSphere(ZavMathPoint& centre, double& radius) const;
  bool GetTorus(ZavMathPoint& centre, ZavMathDirection& axis, double& majorRadius, double& minorRadius) const;

 private:
  ZavFace* _Face;
  const ZavBody* _Body;
};

// Null without face.
std::unique_ptr<ZavFaceAnalyzer> ZavCreateFaceAnalyzer(const ZavSoftwareConfiguration* configuration, ZavFace* face,
                                                       const ZavBody* body = nullptr);
std::unique_ptr<ZavFaceAnalyzer> ZavCreateFaceAnalyzer(const ZavSoftwareConfiguration* configuration,
                                                       const ZavCellManifold* manifold, const ZavLiveBody* liveBody);
