/*
 * Describes one fillet ribbon between two sides of supports: its radius and kind, its support
 * faces, the joints it meets and its place in the sorting order. SetBoneFillet comes first, then
 * Init reads the fillet, and Build turns the support faces into the wrappers that most support
 * queries use. Convexity and sort key are worked out on first demand and kept.
 * CountSupportNeighbours leaves the support it finds for TakeSupportNeighbour to collect.
 */
#include "ZavRfoBone.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "ZavCell.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavMathPlane.h"
#include "ZavRfoContainer.h"
#include "ZavRfoCtxt.h"
#include "ZavRfoJoin.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoVtx.h"

void ZavRfoBone::RequireObject(const void* object) {
  if (!object) ZavHoxnull();
}

// The fillet can be set once only; a second call throws, even with the same one.
void ZavRfoBone::SetBoneFillet(ZavBoneFillet* fillet) {
  if (!fillet) return ZavHoxnull();
  if (_BoneFillet) ThrowInvalidInput();
  _BoneFillet = fillet;
  SetManifold(fillet);
}
ZavBoneFillet* ZavRfoBone::GetBoneFillet() const {
  RequireObject(_BoneFillet);
  return _BoneFillet;
}

void ZavRfoBone::Init() {
  ZavRfoRibbon::Init();
  if (!_BoneFillet) return ZavHoxnull();
  double least, greatest, sectionValue;
  int radiusType, sectionType;
  _VariableRadius =
      ZavRiloFilletUtilities::GetRadius(_BoneFillet, least, greatest, radiusType, sectionType, sectionValue) != 0;
  // A constant radius is taken as the middle of both bounds, so 4 and 4 give 4. For a variable one
  // _Radius is left alone, and GetRadius refuses to return it.
  if (!_VariableRadius) _Radius = (least + greatest) / 2;
  // Only kinds 1 and 2 are accepted, and 2 marks the tritangent fillet.
  if (_BoneFillet->GetKind() != 1 && _BoneFillet->GetKind() != 2) ThrowBadTopology();
  _Tritangent = _BoneFillet->GetKind() == 2;

  _BoneFillet->GetSupports(_Sides[0].manifolds, _Sides[1].manifolds);
  for (Side& side : _Sides)
    for (const ZavCellManifold* manifold : side.manifolds) {
      manifold->GetFaces(side.faces);
      ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
      ZavJointFillet* fillet = feature ? feature->GetAsJointFillet() : nullptr;
      // A support may itself be a joint fillet. From this level on, its joint is told that it
      // carries this bone.
      if (!fillet || !Reaches(ZavHoxVersionLevel_RibFilOrder_JointsAsSupports)) continue;
      if (ZavRfoJoin* join = GetContainer()->GetJoinOfManifold(fillet)) join->AddSupportedBone(this);
    }

  ZavListPtr<ZavJointFillet> joints;
  _BoneFillet->GetJoints(GetLiveBody(), joints);
  GetContainer()->GetJoinsOfManifolds(joints, _Joins);
  // Comes last, because GetRadius and ComputeSortKey demand an initialised bone.
  SetInitialised();
}

void ZavRfoBone::Build() {
  ZavRfoRibbon::Build();
  for (Side& side : _Sides) {
    if (!side.faces.IsEmpty()) CollectSupportRfoFacs(side.faces, side.rfoFacs);
    // One paired face on either side is enough, and the flag then stays set. GetOnlySupport
    // depends on it.
    _PairedSupport = _PairedSupport || std::any_of(side.rfoFacs.begin(), side.rfoFacs.end(),
                                                   [](const ZavTopRfoFac* face) { return face->IsPaired(); });
  }
}

double ZavRfoBone::GetRadius() const {
  RequireInitialised();
  if (_VariableRadius) ThrowInvalidInput();
  return _Radius;
}

void ZavRfoBone::ComputeConvexity() {
  // Zero stands for not yet computed, so a direct call after the value is known throws.
  // GetConvexity avoids that by testing first.
  if (_Convexity != 0) ThrowInvalidInput();
  _Convexity = ZavRiloFilletUtilities::GetFilletBoneConvexity(GetBoneFillet(), GetInputBody());
}
short ZavRfoBone::GetConvexity() {
  if (_Convexity == 0) ComputeConvexity();
  return _Convexity;
}

// --- Supports ---------------------------------------------------------------------------------------------------

void ZavRfoBone::CollectSupportRfoFacs(const ZavListPtrZavFace& faces, ZavListPtrZavTopRfoFac& rfoFacs) const {
  rfoFacs.RemoveAll();
  for (const ZavFace* face : faces) {
    ZavRfoObj* wrapper = GetContainer()->GetCellWrapper(face);
    ZavTopRfoFac* rfoFac = wrapper ? wrapper->CastToFac() : nullptr;
    // Only faces that have a wrapper and meet the ribbon along an edge are kept, so a side may
    // have fewer wrappers than faces, or none.
    if (rfoFac && IsEdgeNeighbourFace(rfoFac)) rfoFacs.Append(rfoFac);
  }
}

ZavTopRfoFac* ZavRfoBone::GetSupportRfoFac(const Side& side, int i) const {
  // Positions start at 1, as in the lists.
  if (i < 1 || i > side.rfoFacs.Size()) ThrowInvalidInput();
  return side.rfoFacs[i];
}
bool ZavRfoBone::IsSupportRfoFac(const ZavTopRfoFac* face) const {
  return _Sides[0].rfoFacs.Contains(face) || _Sides[1].rfoFacs.Contains(face);
}
bool ZavRfoBone::IsSoleSupport(const ZavTopRfoFac* face) const {
  return std::any_of(std::begin(_Sides), std::end(_Sides),
                     [&](const Side& side) { return side.rfoFacs.Size() == 1 && side.rfoFacs[1] == face; });
}

// Finds the one support of a side, numbered 1 or 2, where the helpers below count from 0. A side
// with a single face gives true even if that face has no wrapper, so support can be null on
// success. A side with several faces needs paired supports and exactly one of them beside the
// given face.
bool ZavRfoBone::GetOnlySupport(int side, const ZavTopRfoFac* face, ZavTopRfoFac*& support) {
  const Side& own = _Sides[side - 1];
  support = nullptr;
  if (own.faces.Size() == 1) return support = own.rfoFacs.IsEmpty() ? nullptr : own.rfoFacs[1], true;
  if (!HasPairedSupport() || CountSupportNeighbours(face, side - 1) != 1) return false;
  support = TakeSupportNeighbour(face, side - 1);
  return true;
}

int ZavRfoBone::CountSupportNeighbours(const ZavTopRfoFac* face, int side) {
  if (!face) return ZavHoxnull(), 0;
  if (!GetRfoFacs().Contains(face)) ThrowInvalidInput();
  ZavListPtrZavTopRfoFac neighbours;
  face->GetNeighbourFaces(neighbours, 1);
  const ZavListPtrZavTopRfoFac found = _Sides[side].rfoFacs.Intersection(neighbours);
  // Below the pairing level two supports beside one face are an error. From it on they are allowed
  // as long as they lie on the same surface.
  for (const ZavTopRfoFac* other : found)
    if (!Reaches(ZavHoxVersionLevel_RibFilOrder_Pairing) ? found.Size() > 1
                                                         : other->GetSurface() != found[1]->GetSurface())
      ThrowBadTopology();
  // Remembered only when the support is unique, for the call to TakeSupportNeighbour that follows.
  if (found.Size() == 1) _PendingSupport = found[1], _PendingSide = side;
  return found.Size();
}

// Must follow a CountSupportNeighbours that returned 1 for the same side. The support is handed
// out once and then cleared.
ZavTopRfoFac* ZavRfoBone::TakeSupportNeighbour(const ZavTopRfoFac* face, int side) {
  if (!GetRfoFacs().Contains(face) || _PendingSide != side) ThrowInvalidInput();
  RequireObject(_PendingSupport);
  return std::exchange(_PendingSupport, nullptr);
}

// --- Joints -----------------------------------------------------------------------------------------------------

int ZavRfoBone::CountCommonJoins(const ZavRfoBone* other) const {
  if (!other) return ZavHoxnull(), 0;
  if (other == this) ThrowInvalidInput();
  return _Joins.Intersection(other->_Joins).Size();
}

// Null means that the bones share no joint. Two shared joints throw, so a caller that may meet
// this case should ask CountCommonJoins first.
ZavRfoJoin* ZavRfoBone::GetCommonJoin(const ZavRfoBone* other) const {
  const int count = CountCommonJoins(other);
  if (count > 1) ThrowInvalidInput();
  return count == 1 ? _Joins.Intersection(other->_Joins)[1] : nullptr;
}

// Pass null to ask only whether there are any.
bool ZavRfoBone::GetRSCOBones(ZavListPtrZavRfoBone* bones) const {
  if (bones) *bones = _RSCO;
  return !_RSCO.IsEmpty();
}

// --- Shape ------------------------------------------------------------------------------------------------------

bool ZavRfoBone::HasSinglePlanarNeighbour() const {
  // True for a ribbon of one face whose convex edges all lead at about a right angle to the same
  // plane. PropagateStiffenerCross uses it to recognise bones that run out.
  if (GetNbFaces() != 1) return false;
  const ZavTopRfoFac* own = GetRfoFacs()[1];
  ZavListPtrZavTopRfoEdg edges;
  own->GetEdges(edges, 1);
  ZavListPtrZavTopRfoFac across;
  for (const ZavTopRfoEdg* edge : edges) {
    if (!edge->IsConvex()) continue;
    const double deviation = std::abs(edge->GetFacesAngle() - ZavMathPI / 2) * ZavRadianToDegree;
    // The limit is in degrees, hence the conversion above. With a tolerance of 0.1 an edge of 90.4
    // degrees passes and one of 90.6 does not.
    if (deviation > 5 * GetAngleToleranceInDegrees()) return false;
    // Several edges to the same face count once. Without a convex edge the list stays empty and
    // the answer is false.
    across.AppendIfAbsent(edge->GetOtherFace(own));
  }
  return across.Size() == 1 && across[1]->IsPlane();
}

// Ends and middle of the longest edge along which the axis face meets a side.
struct ZavRfoBone::SupportPoints {
  ZavMathPoint start, end, middle;
};

bool ZavRfoBone::GetSupportPoints(int side, const ZavTopRfoFac* axisFace, SupportPoints& points) const {
  const ZavTopRfoEdg* longest = nullptr;
  // Reads the edges that ComputeSupportEdges has to supply beforehand. The middle is that of the
  // straight line between the ends, so on a curved edge it lies off the edge.
  for (const ZavTopRfoEdg* edge : _Sides[side].edges)
    if (edge->HasFace(axisFace) && (!longest || edge->GetLength() > longest->GetLength())) longest = edge;
  if (!longest) return false;
  points.start = longest->GetStVertex()->GetCell()->GetPoint();
  points.end = longest->GetEnVertex()->GetCell()->GetPoint();
  points.middle = points.start.GetMiddle(points.end);
  return true;
}

// Tests whether a tritangent fillet lies evenly between two planar supports and, if so, gives both
// planes and the middle plane. It compares the edges along which the cylinder or cone meets each
// side, then the tilt and area of the supports.
bool ZavRfoBone::GetTritangentSymmetry(ZavTopRfoFac*& first, ZavTopRfoFac*& second, ZavMathPlane& middle) {
  constexpr double HalfDegree = 0.5 * ZavDegreeToRadian, AreaRatio = 1.5;
  first = second = nullptr;
  if (!IsTritangent()) ThrowInvalidInput();
  if (GetNbSupportRfoFacs1() != 1 || GetNbSupportRfoFacs2() != 1) return false;
  ZavTopRfoFac *plane1 = GetSupportRfoFac1(1), *plane2 = GetSupportRfoFac2(1);
  if (!plane1->IsPlane() || !plane2->IsPlane()) return false;

  ZavListPtrZavTopRfoFac cylinders, cones;
  for (ZavTopRfoFac* face : GetRfoFacs()) {
    if (face->IsCylinder()) cylinders.Append(face);
    if (GetContext().GetCneStifMode() && face->IsCone()) cones.Append(face);
  }
  // At most one cylinder and one cone are allowed, and at least one of them. With both, the
  // cylinder gives the axis.
  if (cylinders.Size() > 1 || cones.Size() > 1 || (cylinders.IsEmpty() && cones.IsEmpty())) return false;
  ZavTopRfoFac* axisFace = cylinders.IsEmpty() ? cones[1] : cylinders[1];

  ComputeSupportEdges();
  SupportPoints points1, points2;
  if (!GetSupportPoints(0, axisFace, points1) || !GetSupportPoints(1, axisFace, points2)) return false;
  // Each plane holds one edge and the middle of the opposite one. If the edges are parallel, both
  // planes are the same and their normals agree up to sign.
  const auto through1 = ZavMathPlane::Through(points1.start, points1.end, points2.middle);
  const auto through2 = ZavMathPlane::Through(points2.start, points2.end, points1.middle);
  if (through2.DistanceTo(points1.middle) > GetResolution() || through1.DistanceTo(points2.middle) > GetResolution() ||
      !through1.GetNormal().IsParallel(through2.GetNormal(), HalfDegree))
    return false;

  // The normals may point opposite ways and would then cancel out. For (0,0,1) and (0,0,-1) the
  // factor is -1 and the sum is (0,0,2).
  const double turned = through1.GetNormal().Dot(through2.GetNormal()) < 0 ? -1 : 1;
  const ZavMathDirection normal(through1.GetNormal() + through2.GetNormal() * turned);
  const double angle1 = normal.GetAngleTo(plane1->GetOrientedPlaneNormal());
  const double angle2 = normal.GetAngleTo(plane2->GetOrientedPlaneNormal());
  const double ratio = plane1->GetArea() / plane2->GetArea();
  // Neither support may be more than one and a half times as large as the other: areas of 140 and
  // 100 pass in either order, 160 and 100 do not.
  if (std::abs(angle1 - angle2) > HalfDegree || ratio > AreaRatio || ratio < 1 / AreaRatio) return false;
  // Set only now, so that a failed test leaves both null.
  first = plane1, second = plane2;
  return middle.Set(points1.middle.GetMiddle(points2.middle), axisFace->GetAxisDirection(), normal) == S_OK;
}

// --- Sorting ----------------------------------------------------------------------------------------------------

void ZavRfoBone::ComputeSortKey() {
  RequireInitialised();
  const ZavListPtrZavTopRfoFac& faces = GetRfoFacs();
  // The key is computed once and not renewed, so the faces must be complete by then.
  if (_SortKey || faces.IsEmpty()) ThrowInvalidInput();
  SortKey key{faces.Size(), _Tritangent ? 1 : _VariableRadius ? 2 : 3, 0, 0, 0, {}};
  ZavMathVector sum;
  for (ZavTopRfoFac* face : faces) {
    // The weights keep the counts of three classes of surface apart in one number while each stays
    // below 100: two of the first, one cylinder and one other face give 2 + 100 + 10000 = 10102.
    key.surfaceWeight += face->IsBasicType6051005() || face->IsBasicType6053005()             ? 1
                         : face->IsBasicType6054005() || face->IsCylinder() || face->IsCone() ? 100
                                                                                              : 10000;
    key.area += face->GetArea();
    sum += face->GetInnerPoint() - ZavMathPoint();
  }
  // The plain mean of one inner point per face, not weighted by area.
  key.centroid += sum / faces.Size();
  if (const ZavMathPoint* centre = GetContainer()->GetCentre())
    key.distance = centre->DistanceTo(key.centroid);
  else
    ZavHoxnull();
  _SortKey = key;
}

// Compares face count, kind and surface weight exactly, in that order, and goes on to the measured
// values only if all three agree.
bool ZavRfoBone::IsBefore(ZavRfoBone* other) {
  if (!other) return ZavHoxnull(), true;
  if (!_SortKey) ComputeSortKey();
  if (!other->_SortKey) other->ComputeSortKey();
  const SortKey &a = *_SortKey, &b = *other->_SortKey;
  const auto shape = [](const SortKey& key) { return std::tie(key.nbFaces, key.kind, key.surfaceWeight); };
  if (shape(a) != shape(b)) return shape(a) < shape(b);
  // Only kind 3 has a single radius. The kinds are equal at this point, so testing one key is
  // enough. Radii 5 and 8 give -3, which puts the smaller first.
  const double differences[] = {a.kind == 3 ? _Radius - other->_Radius : 0,
                                a.area - b.area,
                                a.distance - b.distance,
                                a.centroid.GetZ() - b.centroid.GetZ(),
                                a.centroid.GetX() - b.centroid.GetX(),
                                a.centroid.GetY() - b.centroid.GetY()};
  for (const double difference : differences)
    if (std::abs(difference) > GetResolution()) return difference < 0;
  // A full tie gives true whichever bone is asked, so this is not the strict order that std::sort
  // requires.
  return true;
}

void ZavRfoBone::SetNext(ZavRfoBone* bone) {
  RequireObject(bone);
  _Next = bone;
}
