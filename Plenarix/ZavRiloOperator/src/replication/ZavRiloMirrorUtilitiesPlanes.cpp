// Planes of symmetry of what a user picked, and of whole bodies.

#include <cmath>
#include <optional>

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavRecognizerAdvBridges.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeAutoMirrorOpe.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavfynProjectPilot.h"

namespace {

// A picked vertex, or faces that act as one: the halves of a hole.
struct Picked {
  // For a vertex its point, for a sphere the centre of the ball, and for other faces what
  // GetCenter finds. The surface stays null for a vertex, which is how PlaneOf tells the two kinds
  // apart.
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
  // Goes through the centre of the picked faces and not through the origin of the surface, which
  // may lie far from them. GetAxis dereferences the surface, so neither this nor GetLine may be
  // called for a vertex.
  ZavMathPlane GetPlane() const { return {centre, GetAxis().GetThirdDirection()}; }
  ZavMathLine GetLine() const { return {GetAxis().GetOrigin(), GetAxis().GetThirdDirection()}; }
};

using Plane = std::optional<ZavMathPlane>;

// The plane halfway between two points, with its normal from a to b. Points closer than 1e-6 give
// no direction for a normal, hence no plane.
Plane Between(const ZavMathPoint& a, const ZavMathPoint& b) {
  if (a.DistanceTo(b) < 1e-6) return {};
  return ZavMathPlane(a.GetMiddle(b), b - a);
}

// Halves the angle in which two half-planes meet; each of them holds its centre.
Plane BetweenPlanes(const Picked& a, const Picked& b) {
  const ZavMathPlane first = a.GetPlane(), second = b.GetPlane();
  ZavMathLine common;
  const int how = first.Intersect(second, common);
  // Both faces lie in one plane, so only their centres can tell them apart; this fails if these
  // coincide too.
  if (how == 2) return Between(a.centre, b.centre);
  if (how == 0) {
    // Parallel planes. With a.centre (0,0,10) and b.centre (4,0,0) on z=0, the projection is
    // (0,0,0), half is (0,0,5) and the origin becomes (2,0,5): midway in height and between the
    // centres.
    const ZavMathVector half = (a.centre - second.Project(a.centre)) / 2;
    return ZavMathPlane(second.Project(a.centre).GetMiddle(b.centre) + half, second.GetNormal());
  }
  // A centre on the common line says nothing: then either half does.
  const auto along = [&](const ZavMathPlane& plane, const ZavMathPoint& centre) {
    // Lies in the plane, square to the common line, and is turned round if it points away from the
    // centre.
    const ZavMathVector half = ZavMathVector(plane.GetNormal()).Cross(common.GetDirection());
    return half.Dot(centre - common.Project(centre)) < 0 ? -half : half;
  };
  // Both directions must have the same length, or their sum would not halve the angle. With
  // centres (4,0,0) on z=0 and (0,0,6) on x=0, they are (1,0,0) and (0,0,1), so the origin is
  // (2,0,2) and the normal (-1,0,1).
  const ZavMathVector out = along(first, a.centre), other = along(second, b.centre);
  const ZavMathPoint foot = common.Project(a.centre);
  return ZavMathPlane(foot + (out + other) * (a.centre.DistanceTo(foot) / 2), other - out);
}

// With its origin beside the middle of both.
Plane BetweenAxes(const Picked& a, const Picked& b) {
  const ZavMathLine first = a.GetLine(), second = b.GetLine();
  // Skew axes have no plane that mirrors one onto the other.
  if (!ZavRiloShapeMathUtilities::AreCoplanarMathLine(first, second)) return {};
  const ZavMathPoint middle = a.centre.GetMiddle(b.centre);
  const ZavMathVector along = first.GetDirection(), other = second.GetDirection();
  Plane plane;
  // Parallel axes: the plane stands midway between one origin and its foot on the other axis. If
  // that distance vanishes, both share one line and the centres have to decide.
  if (along.Cross(other).Norm() < 1e-6) {
    plane = Between(first.GetOrigin(), second.Project(first.GetOrigin()));
    if (!plane) return Between(a.centre, b.centre);  // one behind the other
  } else {
    // Of the two planes between crossing lines the one that keeps the centres apart.
    const ZavMathVector normal = along.Cross(other);
    ZavMathPoint crossing;
    // This helper plane holds the second axis and stands upright on the plane of both, so the
    // first axis pierces it where the two cross.
    ZavMathPlane(second.GetOrigin(), normal.Cross(other)).Intersect(first, crossing);
    // The first candidate is kept unless the second has the centres on opposite sides. For axes
    // along x and y with centres (5,0,0) and (0,5,0), the normal (1,-1,0) separates them and
    // (1,1,0) does not, so the first one stays.
    for (const ZavMathVector& across : {along - other, along + other}) {
      const ZavMathPlane candidate(crossing, across);
      if (!plane || candidate.SignedDistanceTo(a.centre) * candidate.SignedDistanceTo(b.centre) < 0) plane = candidate;
    }
  }
  // Only slides the origin within the plane, since the projected point lies in it already.
  plane->SetOrigin(plane->Project(middle));
  return plane;
}

// One planar face is its own plane; any other single pick, or more than two, gives nothing. Two
// planes or two axial faces have rules of their own, while other pairs of faces, such as a plane
// and a cylinder, are judged by their centres alone.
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
  // Parallel to the face and halfway to the vertex: for a vertex at (0,0,8) over z=0 the origin is
  // (0,0,4).
  return ZavMathPlane(vertex.centre.GetMiddle(plane.Project(vertex.centre)), plane.GetNormal());
}

// Needs at least one face; lists count from 1, and the first face lends its surface to all. A
// sphere uses its true centre, since the middle of a partial patch lies elsewhere.
Picked PickedOf(const ZavListPtrZavFace& whole) {
  const ZavSurface* surface = whole[1]->GetSurface();
  if (surface->GetCanonicalType() == ZavTypeId_Sphere) return {Picked{{}, surface}.GetAxis().GetOrigin(), surface};
  return {ZavRiloShapeMathUtilities::GetCenter(whole), surface};
}

// Leaves the plane of the caller untouched on failure.
HRESULT Answer(const std::vector<Picked>& picked, ZavMathPlane& plane) {
  const Plane found = PlaneOf(picked);
  if (!found) return E_FAIL;
  plane = *found;
  return S_OK;
}

}  // namespace

// --- Between what is picked -------------------------------------------------------------------------------------

// Some configurations take the plane of the whole body, whatever was picked.
HRESULT ZavRiloMirrorUtilities::ComputePlaneOfSymmetry(const ZavListPtrZavCell& cells, ZavMathPlane& plane) const {
  if (GetFYNProjectLevel(65) != 0) return ComputePlaneOfSymmetry(plane) ? S_OK : E_FAIL;
  std::vector<Picked> picked;
  // Faces that an earlier pick has brought in already. Picking both halves of a hole thus counts
  // once, and a second, different pick can still pair with it.
  ZavListPtrZavFace seen;
  for (ZavCell* cell : cells) {
    // Edges have dimension 1 and fail the whole request, as does a null cell.
    if (!cell || cell->GetDimension() == 1) return E_FAIL;
    // Vertices are not checked for repeats: the same one twice makes two entries at distance zero,
    // for which Between finds no plane.
    if (const ZavVertex* vertex = cell->GetAsVertex()) picked.push_back({vertex->GetPoint()});
    ZavFace* face = cell->GetAsFace();
    if (!face || seen.Contains(face)) continue;
    const ZavLiveBody* live = ZavLiveBody::GetLiveBody(GetBody(face));
    // Without a live body or a manifold the picked face stands for itself.
    ZavListPtrZavFace whole{face};
    if (const ZavCellManifold* manifold = live ? live->GetCellManifold(face) : nullptr) manifold->GetFaces(whole);
    whole.RemoveDuplicates();
    seen.Append(whole);
    picked.push_back(PickedOf(whole));
  }
  return Answer(picked, plane);
}

HRESULT ZavRiloMirrorUtilities::ComputePlaneOfSymmetry(const ZavListPtrZavCellManifold& manifolds,
                                                       ZavMathPlane& plane) const {
  std::vector<Picked> picked;
  for (const ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavFace faces;
    if (manifold) manifold->GetFaces(faces);
    // A manifold counts as a vertex if its first cell is one, otherwise by its faces. A null
    // manifold or one with neither fails the request.
    ZavCell* first = manifold && !manifold->GetCells().IsEmpty() ? manifold->GetCells()[1] : nullptr;
    if (const ZavVertex* vertex = first ? first->GetAsVertex() : nullptr)
      picked.push_back({vertex->GetPoint()});
    else if (!faces.IsEmpty())
      picked.push_back(PickedOf(faces));
    else
      return E_FAIL;
  }
  return Answer(picked, plane);
}

HRESULT ZavRiloMirrorUtilities::ComputePlaneOfSymmetryBetweenFaces(ZavFace* a, ZavFace* b, ZavMathPlane& plane) const {
  // Takes both faces as they are, without looking up the other faces of their manifolds.
  return a && b ? Answer({PickedOf({a}), PickedOf({b})}, plane) : E_FAIL;
}

HRESULT ZavRiloMirrorUtilities::CheckPlaneOfSymmetryInput(const ZavListPtrZavCell& cells,
                                                          unsigned char* isRight) const {
  ZavMathPlane unused;
  // Runs the full computation and drops the plane, so the check cannot disagree with the real
  // call. The flag is optional.
  const HRESULT found = ComputePlaneOfSymmetry(cells, unused);
  if (isRight) *isRight = found == S_OK;
  return found;
}
HRESULT ZavRiloMirrorUtilities::CheckPlaneOfSymmetryInput(const ZavListPtrZavCellManifold& manifolds,
                                                          unsigned char* isRight) const {
  ZavMathPlane unused;
  const HRESULT found = ComputePlaneOfSymmetry(manifolds, unused);
  if (isRight) *isRight = found == S_OK;
  return found;
}

// --- Of whole bodies --------------------------------------------------------------------------------------------

std::vector<ZavMathPlane> ZavRiloMirrorUtilities::ComputePlaneOfSymmetryList(const ZavListPtrZavFace& faces) const {
  // Only the first body is examined. A failing run yields an empty list, which callers cannot tell
  // from a body without symmetry.
  if (_Bodies.IsEmpty()) ZAV_THROW(InvalidInternalData);
  const ZavTopData data(nullptr);
  const auto op = ZavCreateRiloShapeAutoMirrorOpe(_Bodies[1]->GetFactory(), &data, _Bodies[1], faces);
  if (op->Run() != 0) return {};
  return op->GetPlaneOfSymmetryList();
}

bool ZavRiloMirrorUtilities::ComputePlaneOfSymmetry(ZavMathPlane& plane) const {
  const std::vector<ZavMathPlane> planes = ComputePlaneOfSymmetryList();
  // Several planes are as useless as none here, since nothing says which one is meant; the
  // argument then keeps its value.
  if (planes.size() == 1) plane = planes[0];
  return planes.size() == 1;
}

// --- For other libraries ----------------------------------------------------------------------------------------

namespace {

class ZavRiloMirrorUtilitiesAdvBridge : public ZavRiloMirrorUtilitiesBridge {
 public:
  explicit ZavRiloMirrorUtilitiesAdvBridge(ZavBody& body) : _Utilities({&body}) {}
  std::vector<ZavMathPlane> ComputePlaneOfSymmetryList() const override {
    return _Utilities.ComputePlaneOfSymmetryList();
  }

 private:
  ZavRiloMirrorUtilities _Utilities;
};

}  // namespace

std::unique_ptr<ZavRiloMirrorUtilitiesBridge> ZavCreateRiloMirrorUtilitiesAdvBridge(ZavBody& body,
                                                                                    ZavSoftwareConfiguration*) {
  return std::make_unique<ZavRiloMirrorUtilitiesAdvBridge>(body);
}
