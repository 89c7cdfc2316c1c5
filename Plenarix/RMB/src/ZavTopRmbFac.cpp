/*
 * Describes a face by its kind of surface and compares it with others. Axes, centres and radii
 * feed IsSameGeometry(), by which pieces of one surface are recognised, and IsCoaxial(), on which
 * several of its cases rest. A separate ranking, IsBefore(), weighs area against kind and falls
 * back on position; its figures are computed once per face and kept. Lengths are compared within
 * 100 times the resolution in the geometric tests, directions within the angle tolerance.
 */
#include "ZavTopRmbFac.h"

#include <algorithm>
#include <cmath>

#include "ZavCell.h"
#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavMathPlane.h"
#include "ZavRibBone.h"
#include "ZavRmbContainer.h"
#include "ZavSurface.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRmbEdg.h"

void ZavTopRmbFac::SetFilletAnalysis(ZavRmbFltB* analysis) {
  if (_FilletAnalysis) ThrowInvalidInput();
  _FilletAnalysis = analysis;
}
void ZavTopRmbFac::SetTarget(ZavSpcRmbFac* target) {
  // A face can join one target only, and a second call throws even for the same target.
  if (_Target) ThrowInvalidInput();
  _Target = target;
}

// Leaves out the micro faces and keeps the order of the rest.
ZavListPtrZavTopRmbFac ZavTopRmbFac::SolidOnes(const ZavListPtrZavTopRmbFac& faces) {
  ZavListPtrZavTopRmbFac solid;
  for (ZavTopRmbFac* face : faces)
    if (!face->IsMicro()) solid.Append(face);
  return solid;
}

ZavListPtrZavTopRmbFac ZavTopRmbFac::GetNeighbours(int loop, ZavListPtrZavTopRmbEdg* over) const {
  ZavListPtrZavTopRibFac faces;
  ZavListPtrZavTopRibEdg edges;
  GetNeighbourFaces(faces, loop, &edges);
  ZavListPtrZavTopRmbFac neighbours;
  for (ZavTopRibFac* face : faces) neighbours.Append(static_cast<ZavTopRmbFac*>(face));
  // A list passed by the caller is emptied first, so it holds only the edges of this call.
  if (over) over->RemoveAll();
  for (ZavTopRibEdg* edge : edges)
    if (over) over->Append(static_cast<ZavTopRmbEdg*>(edge));
  return neighbours;
}

ZavListPtrZavTopRmbEdg ZavTopRmbFac::GetEdges(int loop) const {
  ZavListPtrZavTopRibEdg edges;
  ZavTopRibFac::GetEdges(edges, loop);
  ZavListPtrZavTopRmbEdg own;
  for (ZavTopRibEdg* edge : edges) own.Append(static_cast<ZavTopRmbEdg*>(edge));
  return own;
}

// --- Geometry ---------------------------------------------------------------------------------------------------

bool ZavTopRmbFac::HasDirection() {
  // A sphere has no preferred direction, and for the kind Other none is known. Ask this before
  // GetDirection(), which takes everything but a plane to have an axis.
  const Kind kind = GetKind();
  return kind != Kind::Sphere && kind != Kind::Other;
}
ZavMathDirection ZavTopRmbFac::GetDirection() {
  return IsPlane() ? GetPlaneNormal() : GetAxisDirection();
}
ZavMathPoint ZavTopRmbFac::GetCentre() {
  GetKind();
  return GetAxis({Kind::Plane, Kind::Cylinder, Kind::Cone, Kind::Sphere, Kind::Torus}).point;
}

// Any point of an axis describes it; this one lies beside the middle of the face, about which the axis may have turned.
ZavMathLine ZavTopRmbFac::GetAxisLine() {
  if (!HasAxis()) ThrowInvalidInput();
  const ZavMathLine axis(GetCentre(), GetAxisDirection());
  // The centre of a torus is already a well-defined point on its axis, so it is not moved.
  if (IsTorus()) return axis;
  double low = 1e9, high = -1e9;
  for (const ZavTopRmbEdg* edge : GetEdges(1)) {
    // End vertices are projected onto the axis. If they reach from parameter 2 to 10, the new
    // origin lies at 6. Without edges the limits cancel out to parameter 0.
    const double at = axis.GetParam(edge->GetStVertex()->GetCell()->GetPoint());
    const double other = axis.GetParam(edge->GetEnVertex()->GetCell()->GetPoint());
    low = std::min({low, at, other}), high = std::max({high, at, other});
  }
  return {axis.EvalPoint((low + high) / 2), axis.GetDirection()};
}

double ZavTopRmbFac::GetMajorRadius() {
  GetKind();
  return GetAxis({Kind::Torus}).value;
}
double ZavTopRmbFac::GetMinorRadius() {
  GetKind();
  return GetAxis({Kind::Torus}).minorRadius;
}
double ZavTopRmbFac::GetRoundRadius() {
  // For a torus the radius of the tube is the one that rounds, not the one around the axis.
  return IsTorus() ? GetMinorRadius() : GetRadius();
}

bool ZavTopRmbFac::GetFilletValue(double& value) {
  const ZavRmbBone* bone = GetRibbon() ? GetRibbon()->CastToBone() : nullptr;
  // A variable radius has no single value to give. On false, value is left as it was.
  if (!bone || bone->IsVariableRadius()) return false;
  value = bone->GetRadius();
  return true;
}

double ZavTopRmbFac::GetAreaRatio() {
  double border = 0;
  for (const ZavTopRmbEdg* edge : GetEdges(1)) border += edge->GetLength();
  // For a long strip this comes to about half its width: 100 by 2 gives 200 / 204, or 0.98. A face
  // without border length gives 0 instead of a division by zero.
  return border > 0 ? GetArea() / border : 0;
}

// --- Comparing --------------------------------------------------------------------------------------------------

const ZavTopRmbFac::Order& ZavTopRmbFac::GetOrder() {
  // Computed once, so the container must have its centre before the first comparison, and a centre
  // set later has no effect on this face.
  if (_Order) return *_Order;
  const Kind kind = GetKind();
  // The weight divides the area in IsBefore(), so a higher one moves a face back. A plane of area
  // 50 counts 0.5 and a cylinder of area 100 only 0.25, so the plane goes first.
  const double weight = kind == Kind::Plane                             ? 100
                        : kind == Kind::Cylinder || kind == Kind::Torus ? 400
                        : kind == Kind::Cone                            ? 800
                        : kind == Kind::Sphere                          ? 2000
                        : kind == Kind::Axial                           ? 4000
                                                                        : 10000;
  const ZavMathPoint at = GetInnerPoint();
  const ZavMathPoint* centre = GetContainer()->GetCentre();
  if (!centre) ThrowInvalidInput();
  _Order = Order{weight, GetArea(), centre->DistanceTo(at), at};
  return *_Order;
}

bool ZavTopRmbFac::IsBefore(ZavTopRmbFac* other) {
  // Micro faces come after all others, whatever their size or kind.
  if (_Micro != other->_Micro) return other->_Micro;
  const Order &a = GetOrder(), &b = other->GetOrder();
  const double resolution = GetResolution();
  // At practically equal area the simpler kind wins directly, as weighted areas of tiny faces
  // could differ by less than the resolution.
  if (std::abs(a.area - b.area) < 100 * resolution && a.weight != b.weight) return a.weight < b.weight;
  // The first difference above the resolution decides, and a negative one puts this face first:
  // larger weighted area, then nearer to the centre, then lower Z, X and Y.
  for (const double difference : {b.area / b.weight - a.area / a.weight, a.distance - b.distance,
                                  a.at.GetZ() - b.at.GetZ(), a.at.GetX() - b.at.GetX(), a.at.GetY() - b.at.GetY()})
    if (std::abs(difference) > resolution) return difference < 0;
  AddAnomaly();
  return true;
}

bool ZavTopRmbFac::IsCoaxial(ZavTopRmbFac* other) {
  if (!HasAxis() || !other->HasAxis()) return false;
  const double near = 100 * GetResolution();
  // The origins lie beside the middle of each face, so the distances are taken where the faces
  // are. Testing both ways matters because axes that are slightly tilted may be close at one face
  // and apart at the other.
  const ZavMathLine own = GetAxisLine(), others = other->GetAxisLine();
  return own.GetDirection().IsParallel(others.GetDirection(), GetAngleTolerance()) &&
         own.DistanceTo(others.GetOrigin()) <= near && others.DistanceTo(own.GetOrigin()) <= near;
}

bool ZavTopRmbFac::IsSameGeometry(ZavTopRmbFac* other) {
  // Pieces that share one surface object need no measuring.
  if (GetSurface() == other->GetSurface()) return true;
  const Kind kind = GetKind();
  if (kind != other->GetKind()) return false;
  const double near = 100 * GetResolution();
  const auto isNear = [&](double a, double b) { return std::abs(a - b) <= near; };
  const auto isOnPlaneOf = [&](ZavTopRmbFac* plane, const ZavTopRmbFac* face) {
    // Checks an inner point of the one face against the plane of the other. It is asked in both
    // directions, since a small tilt grows with distance.
    return ZavMathPlane(plane->GetCentre(), plane->GetPlaneNormal()).DistanceTo(face->GetInnerPoint()) <= near;
  };
  switch (kind) {
    case Kind::Plane:
      return GetPlaneNormal().IsParallel(other->GetPlaneNormal(), GetAngleTolerance()) && isOnPlaneOf(this, other) &&
             isOnPlaneOf(other, this);
    case Kind::Cylinder:
      return IsCoaxial(other) && isNear(GetRadius(), other->GetRadius());
    case Kind::Cone:
      // Coaxial cones of equal angle may still be shifted along the axis, so their centres have to
      // agree as well. The same holds for the torus below, whereas a cylinder has no position
      // along its axis to compare.
      return IsCoaxial(other) && std::abs(GetConeAngle() - other->GetConeAngle()) <= GetAngleTolerance() &&
             GetCentre().DistanceTo(other->GetCentre()) <= near;
    case Kind::Sphere:
      return isNear(GetRadius(), other->GetRadius()) && GetCentre().DistanceTo(other->GetCentre()) <= near;
    case Kind::Torus:
      return IsCoaxial(other) && isNear(GetMajorRadius(), other->GetMajorRadius()) &&
             isNear(GetMinorRadius(), other->GetMinorRadius()) && GetCentre().DistanceTo(other->GetCentre()) <= near;
    default:
      // Kinds without a case of their own leave the comparison to the surfaces.
      return GetSurface()->IsSameAs(other->GetSurface());
  }
}
