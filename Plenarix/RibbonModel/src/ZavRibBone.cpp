/*
 * Describes one bone fillet: its radius and kind, the two sides it rests on, its joins and its
 * place in a sorting order. SetBoneFillet has to come first; Init then reads the fillet and its
 * supports, and Build looks up the wrappers of the support faces. Later questions work on the two
 * entries of _Sides, which keep the manifolds, faces and wrappers of each side apart. Convexity
 * and sort key are computed when first needed and then kept.
 */
#include "ZavRibBone.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "ZavCell.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavMathPlane.h"
#include "ZavRibContainer.h"
#include "ZavRibCtxt.h"
#include "ZavRibJoin.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibVtx.h"

void ZavRibBone::RequireObject(const void* object) {
  if (!object) ZavHoxnull();
}

void ZavRibBone::SetBoneFillet(ZavBoneFillet* fillet) {
  if (!fillet) return ZavHoxnull();
  // A second fillet is refused, since what Init has read would belong to the first.
  if (_BoneFillet) ThrowInvalidInput();
  _BoneFillet = fillet;
  SetManifold(fillet);
}
ZavBoneFillet* ZavRibBone::GetBoneFillet() const {
  RequireObject(_BoneFillet);
  return _BoneFillet;
}

void ZavRibBone::Init() {
  ZavRibRibbon::Init();
  if (!_BoneFillet) return ZavHoxnull();
  double least, greatest, sectionValue;
  int radiusType, sectionType;
  // A nonzero result means that the radius varies. _Radius is then not set, and GetRadius refuses
  // to answer.
  _VariableRadius =
      ZavRiloFilletUtilities::GetRadius(_BoneFillet, least, greatest, radiusType, sectionType, sectionValue) != 0;
  // The two bounds are averaged: 4.999 and 5.001 give 5.
  if (!_VariableRadius) _Radius = (least + greatest) / 2;
  // Only kinds 1 and 2 are handled, and 2 makes the bone tritangent.
  if (_BoneFillet->GetKind() != 1 && _BoneFillet->GetKind() != 2) ThrowBadTopology();
  _Tritangent = _BoneFillet->GetKind() == 2;

  _BoneFillet->GetSupports(_Sides[0].manifolds, _Sides[1].manifolds);
  for (Side& side : _Sides)
    for (const ZavCellManifold* manifold : side.manifolds) {
      manifold->GetFaces(side.faces);
      ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
      ZavJointFillet* fillet = feature ? feature->GetAsJointFillet() : nullptr;
      // From this level on, a support can itself be a joint fillet. Its join, if the container has
      // one, is told which bone rests on it.
      if (!fillet || !Reaches(ZavHoxVersionLevel_RibFilOrder_JointsAsSupports)) continue;
      if (ZavRibJoin* join = GetContainer()->GetJoinOfManifold(fillet)) join->AddSupportedBone(this);
    }

  ZavListPtr<ZavJointFillet> joints;
  _BoneFillet->GetJoints(GetLiveBody(), joints);
  GetContainer()->GetJoinsOfManifolds(joints, _Joins);
  // Comes last, because GetRadius and ComputeSortKey rely on this mark and must not see values
  // that are only half read.
  SetInitialised();
}

void ZavRibBone::Build() {
  ZavRibRibbon::Build();
  for (Side& side : _Sides) {
    if (!side.faces.IsEmpty()) CollectSupportRfoFacs(side.faces, side.rfoFacs);
    // One paired face on either side is enough. The old value is kept in the test so that the
    // second side cannot clear what the first one found.
    _PairedSupport = _PairedSupport || std::any_of(side.rfoFacs.begin(), side.rfoFacs.end(),
                                                   [](const ZavTopRibFac* face) { return face->IsPaired(); });
  }
}

double ZavRibBone::GetRadius() const {
  RequireInitialised();
  // A varying radius has no single value to give, so asking for it is an error.
  if (_VariableRadius) ThrowInvalidInput();
  return _Radius;
}

void ZavRibBone::ComputeConvexity() {
  // 0 stands for not yet computed. Once there is another value a direct call throws, while
  // GetConvexity just returns it.
  if (_Convexity != 0) ThrowInvalidInput();
  _Convexity = ZavRiloFilletUtilities::GetFilletBoneConvexity(GetBoneFillet(), GetInputBody());
}
short ZavRibBone::GetConvexity() {
  if (_Convexity == 0) ComputeConvexity();
  return _Convexity;
}

// --- Supports ---------------------------------------------------------------------------------------------------

void ZavRibBone::CollectSupportRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRibFac& rfoFacs) const {
  rfoFacs.RemoveAll();
  for (const ZavFace* face : faces) {
    ZavRibObj* wrapper = GetContainer()->GetCellWrapper(face);
    ZavTopRibFac* rfoFac = wrapper ? wrapper->CastToFac() : nullptr;
    // Faces without a wrapper, or not next to the ribbon, are left out. The wrapper list can
    // therefore be shorter than the face list, and a caller that needs a single support has to
    // check both counts.
    if (rfoFac && IsEdgeNeighbourFace(rfoFac)) rfoFacs.Append(rfoFac);
  }
}

ZavTopRibFac* ZavRibBone::GetSupportRfoFac(const Side& side, int i) const {
  if (i < 1 || i > side.rfoFacs.Size()) ThrowInvalidInput();
  return side.rfoFacs[i];
}
bool ZavRibBone::IsSupportRfoFac(const ZavTopRibFac* face) const {
  return _Sides[0].rfoFacs.Contains(face) || _Sides[1].rfoFacs.Contains(face);
}
// Looks at wrappers only: a side with two faces, of which just one was kept as a wrapper, still
// passes.
bool ZavRibBone::IsSoleSupport(const ZavTopRibFac* face) const {
  return std::any_of(std::begin(_Sides), std::end(_Sides),
                     [&](const Side& side) { return side.rfoFacs.Size() == 1 && side.rfoFacs[1] == face; });
}

// The side is given as 1 or 2, while the helpers count from 0. True with a null support means that
// the side has a single face but no wrapper for it.
bool ZavRibBone::GetOnlySupport(int side, const ZavTopRibFac* face, ZavTopRibFac*& support) {
  const Side& own = _Sides[side - 1];
  support = nullptr;
  if (own.faces.Size() == 1) return support = own.rfoFacs.IsEmpty() ? nullptr : own.rfoFacs[1], true;
  // The order matters: the count leaves its find in _PendingSupport, and the next call collects it
  // from there.
  if (!HasPairedSupport() || CountSupportNeighbours(face, side - 1) != 1) return false;
  support = TakeSupportNeighbour(face, side - 1);
  return true;
}

int ZavRibBone::CountSupportNeighbours(const ZavTopRibFac* face, int side) {
  if (!face) return ZavHoxnull(), 0;
  if (!GetRfoFacs().Contains(face)) ThrowInvalidInput();
  ZavListPtrZavTopRibFac neighbours;
  face->GetNeighbourFaces(neighbours, 1);
  const ZavListPtrZavTopRibFac found = _Sides[side].rfoFacs.Intersection(neighbours);
  // Below the pairing level, two neighbours on one side are an error. From it on they are accepted
  // if all lie on the same surface.
  for (const ZavTopRibFac* other : found)
    if (!Reaches(ZavHoxVersionLevel_RibFilOrder_Pairing) ? found.Size() > 1
                                                         : other->GetSurface() != found[1]->GetSurface())
      ThrowBadTopology();
  // Only a single find is kept, together with its side, so that it cannot be taken for the other
  // one.
  if (found.Size() == 1) _PendingSupport = found[1], _PendingSide = side;
  return found.Size();
}

ZavTopRibFac* ZavRibBone::TakeSupportNeighbour(const ZavTopRibFac* face, int side) {
  if (!GetRfoFacs().Contains(face) || _PendingSide != side) ThrowInvalidInput();
  RequireObject(_PendingSupport);
  // The find is handed over once and cleared, so each call needs a new count before it.
  return std::exchange(_PendingSupport, nullptr);
}

// --- Joints -----------------------------------------------------------------------------------------------------

int ZavRibBone::CountCommonJoins(const ZavRibBone* other) const {
  if (!other) return ZavHoxnull(), 0;
  if (other == this) ThrowInvalidInput();
  return _Joins.Intersection(other->_Joins).Size();
}

ZavRibJoin* ZavRibBone::GetCommonJoin(const ZavRibBone* other) const {
  const int count = CountCommonJoins(other);
  // Bones that share several joins have no single answer, so this throws. None in common gives
  // null.
  if (count > 1) ThrowInvalidInput();
  return count == 1 ? _Joins.Intersection(other->_Joins)[1] : nullptr;
}

bool ZavRibBone::GetRSCOBones(ZavListPtrZavRibBone* bones) const {
  // The list is optional: a caller that only wants the yes or no passes null.
  if (bones) *bones = _RSCO;
  return !_RSCO.IsEmpty();
}

// --- Shape ------------------------------------------------------------------------------------------------------

bool ZavRibBone::HasSinglePlanarNeighbour() const {
  if (GetNbFaces() != 1) return false;
  const ZavTopRibFac* own = GetRfoFacs()[1];
  ZavListPtrZavTopRibEdg edges;
  own->GetEdges(edges, 1);
  ZavListPtrZavTopRibFac across;
  for (const ZavTopRibEdg* edge : edges) {
    if (!edge->IsConvex()) continue;
    // The angle is in radians and the tolerance in degrees, hence the conversion. With a tolerance
    // of 0.5 an edge may be 2.5 degrees off a right angle: 92 passes, 93 does not.
    const double deviation = std::abs(edge->GetFacesAngle() - ZavMathPI / 2) * ZavRadianToDegree;
    if (deviation > 5 * GetAngleToleranceInDegrees()) return false;
    // A face met along several edges counts once, so a size of 1 below means that all convex edges
    // lead to the same neighbour.
    across.AppendIfAbsent(edge->GetOtherFace(own));
  }
  return across.Size() == 1 && across[1]->IsPlane();
}

// Ends and middle of the longest edge along which the axis face meets a side.
struct ZavRibBone::SupportPoints {
  ZavMathPoint start, end, middle;
};

bool ZavRibBone::GetSupportPoints(int side, const ZavTopRibFac* axisFace, SupportPoints& points) const {
  const ZavTopRibEdg* longest = nullptr;
  // These edges come from ComputeSupportEdges, which must have run before.
  for (const ZavTopRibEdg* edge : _Sides[side].edges)
    if (edge->HasFace(axisFace) && (!longest || edge->GetLength() > longest->GetLength())) longest = edge;
  if (!longest) return false;
  points.start = longest->GetStVertex()->GetCell()->GetPoint();
  points.end = longest->GetEnVertex()->GetCell()->GetPoint();
  // Halfway between the two ends in a straight line, which on a curved edge is not a point of the
  // edge.
  points.middle = points.start.GetMiddle(points.end);
  return true;
}

// Looks for the plane midway between the two planar supports. Shape, position, angle and area are
// tested in turn, and the two faces are handed out only after all of these have passed.
bool ZavRibBone::GetTritangentSymmetry(ZavTopRibFac*& first, ZavTopRibFac*& second, ZavMathPlane& middle) {
  constexpr double AreaRatio = 1.5;
  first = second = nullptr;
  if (!IsTritangent()) ThrowInvalidInput();
  if (GetNbSupportRfoFacs1() != 1 || GetNbSupportRfoFacs2() != 1) return false;
  ZavTopRibFac *plane1 = GetSupportRfoFac1(1), *plane2 = GetSupportRfoFac2(1);
  if (!plane1->IsPlane() || !plane2->IsPlane()) return false;

  ZavListPtrZavTopRibFac cylinders, cones;
  for (ZavTopRibFac* face : GetRfoFacs()) {
    if (face->IsCylinder()) cylinders.Append(face);
    // Cones are considered only when the context asks for them.
    if (GetContext().GetCneStifMode() && face->IsCone()) cones.Append(face);
  }
  if (cylinders.Size() > 1 || cones.Size() > 1 || (cylinders.IsEmpty() && cones.IsEmpty())) return false;
  // With one cylinder and one cone, the cylinder gives the axis.
  ZavTopRibFac* axisFace = cylinders.IsEmpty() ? cones[1] : cylinders[1];

  ComputeSupportEdges();
  SupportPoints points1, points2;
  if (!GetSupportPoints(0, axisFace, points1) || !GetSupportPoints(1, axisFace, points2)) return false;
  // Each plane runs through the edge of one side and the middle of the other. For parallel edges
  // facing each other the two planes coincide, and the tests below look for that within tolerance.
  const auto through1 = ZavMathPlane::Through(points1.start, points1.end, points2.middle);
  const auto through2 = ZavMathPlane::Through(points2.start, points2.end, points1.middle);
  if (through2.DistanceTo(points1.middle) > GetResolution() || through1.DistanceTo(points2.middle) > GetResolution() ||
      !through1.GetNormal().IsParallel(through2.GetNormal(), ZavSmoothAngle))
    return false;

  // Parallel normals may point in opposite directions and would then cancel out. For n and -n the
  // factor is -1, and the sum becomes 2n.
  const double turned = through1.GetNormal().Dot(through2.GetNormal()) < 0 ? -1 : 1;
  const ZavMathDirection normal(through1.GetNormal() + through2.GetNormal() * turned);
  const double angle1 = normal.GetAngleTo(plane1->GetOrientedPlaneNormal());
  const double angle2 = normal.GetAngleTo(plane2->GetOrientedPlaneNormal());
  const double ratio = plane1->GetArea() / plane2->GetArea();
  // Both supports must lean equally against the normal and be similar in size: areas 30 and 20
  // pass with 1.5, 31 and 20 fail with 1.55.
  if (std::abs(angle1 - angle2) > ZavSmoothAngle || ratio > AreaRatio || ratio < 1 / AreaRatio) return false;
  first = plane1, second = plane2;
  return middle.Set(points1.middle.GetMiddle(points2.middle), axisFace->GetAxisDirection(), normal) == S_OK;
}

// --- Sorting ----------------------------------------------------------------------------------------------------

void ZavRibBone::ComputeSortKey() {
  RequireInitialised();
  const ZavListPtrZavTopRibFac& faces = GetRfoFacs();
  // The key is computed once and needs at least one face, since the centroid is divided by their
  // number.
  if (_SortKey || faces.IsEmpty()) ThrowInvalidInput();
  // The second entry ranks the kind: 1 for tritangent, 2 for a varying radius, 3 for a constant
  // one.
  SortKey key{faces.Size(), _Tritangent ? 1 : _VariableRadius ? 2 : 3, 0, 0, 0, {}};
  ZavMathVector sum;
  for (ZavTopRibFac* face : faces) {
    // The weights are added up over the faces, so two cylinders and a face of none of the listed
    // sorts give 10200.
    key.surfaceWeight += face->IsBasicType6051005() || face->IsBasicType6053005()             ? 1
                         : face->IsBasicType6054005() || face->IsCylinder() || face->IsCone() ? 100
                                                                                              : 10000;
    key.area += face->GetArea();
    // Points cannot be added, so their vectors from the origin are summed and averaged afterwards.
    sum += face->GetInnerPoint() - ZavMathPoint();
  }
  key.centroid += sum / faces.Size();
  // Without a centre the distance stays 0 and the rest of the key is still usable.
  if (const ZavMathPoint* centre = GetContainer()->GetCentre())
    key.distance = centre->DistanceTo(key.centroid);
  else
    ZavHoxnull();
  _SortKey = key;
}

// The smaller key comes first. Face count, kind and surface weight decide exactly; after them, the
// first measure that differs by more than the resolution settles it. A null bone counts as coming
// later.
bool ZavRibBone::IsBefore(ZavRibBone* other) {
  if (!other) return ZavHoxnull(), true;
  if (!_SortKey) ComputeSortKey();
  if (!other->_SortKey) other->ComputeSortKey();
  const SortKey &a = *_SortKey, &b = *other->_SortKey;
  const auto shape = [](const SortKey& key) { return std::tie(key.nbFaces, key.kind, key.surfaceWeight); };
  if (shape(a) != shape(b)) return shape(a) < shape(b);
  // Both bones are of the same kind at this point, so looking at one is enough to know that the
  // two radii are constant.
  const double differences[] = {a.kind == 3 ? _Radius - other->_Radius : 0,
                                a.area - b.area,
                                a.distance - b.distance,
                                a.centroid.GetZ() - b.centroid.GetZ(),
                                a.centroid.GetX() - b.centroid.GetX(),
                                a.centroid.GetY() - b.centroid.GetY()};
  for (const double difference : differences)
    if (std::abs(difference) > GetResolution()) return difference < 0;
  // Bones alike in all of this answer true both ways round, so the result is not a strict order.
  return true;
}

void ZavRibBone::SetNext(ZavRibBone* bone) {
  RequireObject(bone);
  _Next = bone;
}
