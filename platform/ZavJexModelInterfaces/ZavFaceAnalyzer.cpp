/*
 * Answers questions about the shape of a face from its surface; the face itself is needed only for
 * the normal of a plane and for the search for parallel lines. The creating functions give null
 * when there is no face to look at, so the methods use theirs without a test. The one that takes a
 * manifold looks at a single face of it and passes the body on, which decides how GetPlane turns
 * its normal.
 */
#include "ZavFaceAnalyzer.h"

#include "SweptFeaturesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavLiveBody.h"
#include "ZavMathKernel.h"

// Two borders or iso lines in one direction are enough to try; the face itself confirms.
bool ZavFaceAnalyzer::GetAxis(ZavMathDirection& direction) const {
  if (_Face->GetSurface()->GetCanonicalType() != 0) return false;
  const TopoDS_Face face = ZavFaceOf(*_Face);
  ZavListPtrZavCell edges;
  _Face->GetCells(1, edges);
  for (const ZavCell* edge : edges) {
    ZavMathLine line;
    const ZavCurve* curve = const_cast<ZavCell*>(edge)->GetAsEdge()->GetCurve();
    // A border only proposes a direction, and RunsAlong decides whether the face follows it. The
    // tests must keep this order: GetLine needs a curve, and the line holds a direction only once
    // GetLine has succeeded. A rejected border just leads to the next one.
    if (!curve || !curve->GetLine(line) || !RunsAlong(face, gp_Dir(KernelVector(line.GetDirection())))) continue;
    direction = line.GetDirection();
    return true;
  }
  return false;
}

bool ZavFaceAnalyzer::IsAxial() const {
  ZavMathDirection direction;
  return GetAxis(direction);
}

bool ZavFaceAnalyzer::GetPlane(ZavMathPoint& origin, ZavMathDirection& normal) const {
  ZavMathPlane plane;
  if (!_Face->GetSurface()->GetPlane(plane)) return false;
  ZavMathVector outwards = plane.GetNormal();
  const ZavSurParam at = _Face->GetInnerParam();
  // The normal of the plane need not point out of the material, so it serves only as a starting
  // value and the direction is evaluated at a parameter inside the face.
  _Body ? _Body->GetOutwardNormal(_Face, at, outwards) : _Face->EvalNormal(at, outwards);
  origin = plane.GetOrigin();
  normal = outwards;
  return true;
}

bool ZavFaceAnalyzer::GetCylinder(ZavMathPoint& origin, ZavMathDirection& axis, double& radius) const {
  ZavMathAxis system;
  // The kind is tested first because an axis system alone does not tell a cylinder: cones and tori
  // are asked for theirs too.
  if (!IsCylinder() || !_Face->GetSurface()->GetAxisSystem(system)) return false;
  origin = system.GetOrigin(), axis = system.GetThirdDirection();
  return _Face->GetSurface()->GetRadius(radius);
}

bool ZavFaceAnalyzer::GetCone(ZavMathPoint& apex, ZavMathDirection& axis, double& halfAngle) const {
  ZavMathAxis system;
  // Here the surface's own answer is the test of kind, and it fills apex and angle at once.
  if (!_Face->GetSurface()->GetCone(apex, halfAngle)) return false;
  _Face->GetSurface()->GetAxisSystem(system);
  axis = system.GetThirdDirection();
  return true;
}

bool ZavFaceAnalyzer::GetSphere(ZavMathPoint& centre, double& radius) const {
  ZavMathAxis system;
  if (!IsSphere() || !_Face->GetSurface()->GetAxisSystem(system)) return false;
  centre = system.GetOrigin();
  return _Face->GetSurface()->GetRadius(radius);
}

bool ZavFaceAnalyzer::GetTorus(ZavMathPoint& centre, ZavMathDirection& axis, double& majorRadius,
                               double& minorRadius) const {
  ZavMathAxis system;
  if (!_Face->GetSurface()->GetTorus(majorRadius, minorRadius)) return false;
  _Face->GetSurface()->GetAxisSystem(system);
  centre = system.GetOrigin(), axis = system.GetThirdDirection();
  return true;
}

std::unique_ptr<ZavFaceAnalyzer> ZavCreateFaceAnalyzer(const ZavSoftwareConfiguration*, ZavFace* face,
                                                       const ZavBody* body) {
  return face ? std::make_unique<ZavFaceAnalyzer>(face, body) : nullptr;
}

std::unique_ptr<ZavFaceAnalyzer> ZavCreateFaceAnalyzer(const ZavSoftwareConfiguration* configuration,
                                                       const ZavCellManifold* manifold, const ZavLiveBody* liveBody) {
  ZavListPtrZavFace faces;
  if (manifold) manifold->GetFaces(faces);
  return faces.IsEmpty() ? nullptr
                         : ZavCreateFaceAnalyzer(configuration, faces[1], liveBody ? liveBody->GetBody() : nullptr);
}
