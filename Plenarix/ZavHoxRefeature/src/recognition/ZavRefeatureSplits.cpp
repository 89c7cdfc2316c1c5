/*
 * Turns sets of body faces into cutting surfaces, each one an open profile extruded along a
 * direction. Face sets are gathered first, and recognition then works through them or through
 * faces handed in directly. Each set goes by its shape down a planar or a general path, and both
 * paths end in one step that picks the side to take away and stores the candidate. Faces that got
 * a candidate are remembered in _SplitFaces, so the order of calls decides which later sets are
 * passed over. Bodies made on the way stay in _TemporaryBodies until the object is destroyed.
 */
#include "ZavRefeatureSplits.h"

#include <algorithm>

#include "ExtrusionRecogniser.h"
#include "QelSketchGeometry.h"
#include "RefeatureNotice.h"
#include "TopologicalBasic.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavMathBox.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopCurveOperator.h"
#include "ZavTopExtrapolWireOpe.h"
#include "ZavTopProjection.h"
#include "ZavfynProjectPilot.h"

namespace {

// Caps how many of the largest planar faces are tried as cuts.
constexpr std::size_t MostFlatCuts = 12;
constexpr double Beyond = 10 * ZavResolution;  // by which every surface reaches through the border of the body

Eigen::Vector3d E(const ZavMathVector& vector) {
  return {vector.GetX(), vector.GetY(), vector.GetZ()};
}

// The list counts from 1 and must not be empty. One face without a plane is enough for the answer
// to be false.
bool AreFacesCoplanar(const ZavListPtrZavFace& faces) {
  ZavMathPlane first;
  if (!faces[1]->GetSurface()->GetPlane(first)) return false;
  return std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
    ZavMathPlane plane;
    return face->GetSurface()->GetPlane(plane) && plane.GetNormal().IsParallel(first.GetNormal()) &&
           std::abs(first.SignedDistanceTo(plane.GetOrigin())) <= ZavResolution;
  });
}

// From where to where faces reach along a direction.
std::pair<double, double> ExtentOf(const ZavListPtrZavFace& faces, const ZavMathVector& direction) {
  // Starts the wrong way round so that the first face sets both ends. If no face gives an extent,
  // the result keeps from greater than to.
  std::pair<double, double> extent(1e100, -1e100);
  for (const ZavFace* face : faces) {
    double from = 0, to = 0;
    if (!face->GetExtentAlong(direction, from, to)) continue;
    extent = {std::min(extent.first, from), std::max(extent.second, to)};
  }
  return extent;
}

// Does the first side of a line cross the last one? So it is where ends that were drawn out meet: the line would cut a
// piece out of the body instead of dividing it.
bool DoEndsMeet(const std::vector<Eigen::Vector2d>& points) {
  // With fewer than four points the first and last sides are the same or share a point, so they
  // cannot cross.
  if (points.size() < 4) return false;
  const Eigen::Vector2d &a = points[0], &b = points[1], &c = points[points.size() - 2], &d = points.back();
  // Each product is negative only if the ends of one side lie strictly on both sides of the other,
  // so mere touching does not count. With a (0,0), b (4,0), c (2,2), d (2,-1) the products are 8 *
  // -4 and -6 * 6: the sides cross.
  return QelCross(b - a, c - a) * QelCross(b - a, d - a) < 0 && QelCross(d - c, a - c) * QelCross(d - c, b - c) < 0;
}

}  // namespace

// The factory has to outlive this object, as the bodies are removed through it.
ZavRefeatureSplits::~ZavRefeatureSplits() {
  for (ZavBody* body : _TemporaryBodies) _Factory->Remove(body);
}

// Empty sets are kept out because later steps read faces[1] without asking.
void ZavRefeatureSplits::AddFaceSet(const ZavListPtrZavFace& faces) {
  const auto isSame = [&](const ZavListPtrZavFace& other) { return other.IsSameSet(faces); };
  if (!faces.IsEmpty() && std::none_of(_FaceSets.begin(), _FaceSets.end(), isSame)) _FaceSets.push_back(faces);
}

// The faces are also remembered as limits, since RecognizePlanarExtrude may make the extrusion
// longer for them.
void ZavRefeatureSplits::AddLimits(const ZavListPtrZavFace& limits) {
  AddFaceSet(limits);
  _Limits.AppendIfAbsent(limits);
}

// The faces around the walls fall into connected groups, one for each end. An end that is flat and
// square to the direction needs no split, because a plain extrusion already stops that way.
void ZavRefeatureSplits::AddPad(const ZavListPtrZavFace& walls, const ZavMathVector& direction) {
  ZavListPtrZavCell cells;
  for (ZavFace* wall : walls) cells.Append(wall);
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(cells, _Body, around);
  std::vector<ZavListPtrZavFace> ends;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(around, ends);
  const auto isSquare = [&](const ZavFace* face) {
    ZavMathPlane plane;
    return face->GetSurface()->GetPlane(plane) && plane.GetNormal().IsParallel(direction, ZavSmoothAngle);
  };
  // One slanted or curved face is enough to keep a group, but its rim must pass the convexity test
  // as well.
  for (const ZavListPtrZavFace& end : ends)
    if (!std::all_of(end.begin(), end.end(), isSquare) && IsValidSetForSplitCandidate(end, walls)) AddFaceSet(end);
}

// All around, the body bends away from the faces to the walls: a surface through them leaves it there.
bool ZavRefeatureSplits::IsValidSetForSplitCandidate(const ZavListPtrZavFace& faces,
                                                     const ZavListPtrZavFace& walls) const {
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetBorders(faces, borders);
  std::vector<ZavListPtrZavEdge> rims;  // the widest one is the outer one
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(borders, rims);
  // Rims are compared by the diagonal of their boxes, so the rim of a hole loses against the one
  // around it.
  const auto sizeOf = [](const ZavListPtrZavEdge& rim) {
    ZavMathBox box;
    for (const ZavEdge* edge : rim) box.AddInside(edge->GetBoundingBox());
    return box.GetDiagonal();
  };
  const auto outer =
      std::max_element(rims.begin(), rims.end(), [&](const auto& a, const auto& b) { return sizeOf(a) < sizeOf(b); });
  // Faces without any border have no rim, and the answer is false.
  return outer != rims.end() && std::all_of(outer->begin(), outer->end(), [&](const ZavEdge* edge) {
           ZavListPtrZavFace sides;
           _Body->GetBnddFaces(edge, sides);
           // The count is tested first because sides[2] is read right after it.
           return sides.Size() == 2 && (walls.Contains(sides[1]) || walls.Contains(sides[2])) &&
                  TopologicalBasic::GetGlobalSharpness(edge, _Body).GetConvexity() == 1;
         });
}

// Asks the first loop only, so concave edges around further loops in the face do not matter.
bool ZavRefeatureSplits::IsAnyOuterBoundaryEdgeConcave(const ZavFace* face) const {
  ZavListPtrZavEdge rim;
  face->GetLoopEdges(1, rim);
  return std::any_of(rim.begin(), rim.end(), [&](const ZavEdge* edge) {
    return TopologicalBasic::GetGlobalSharpness(edge, _Body).GetConvexity() == -1;
  });
}

void ZavRefeatureSplits::RecognizeSurfacicFeatures(QelCandidateList& candidates) {
  const bool merges = ZavGetEnvInteger("K3R_MergePlanarSplits") != 0;
  for (const ZavListPtrZavFace& faces : _FaceSets) {
    // Coplanar faces taken together give one sheet over their common extent, gaps between them
    // included. So each gets a sheet of its own unless merging is switched on.
    if (merges || !AreFacesCoplanar(faces)) {
      RecognizeSplit(faces, 0, candidates);
      continue;
    }
    for (ZavFace* face : faces) RecognizeSplit({face}, 0, candidates);
  }
  // Has to come last: it passes over faces that the sets above have already split.
  if (ZavGetEnvInteger("K3R_RecogMoreSplits") != 0) RecognizeMoreSplits();
}

// Here the reach is the diagonal of the body's box, so each sheet runs right through the body
// rather than just past the face.
void ZavRefeatureSplits::RecognizeFlatCuts(const ZavListPtrZavFace& faces, QelCandidateList& candidates) {
  std::vector<std::pair<double, ZavFace*>> flat;
  // The area is negated to sort the largest first: areas 5, 9, 2 become -9, -5, -2. The stable
  // sort keeps equal faces in their given order, so the cut at MostFlatCuts gives the same choice
  // each time.
  for (ZavFace* face : faces)
    if (face->GetSurface()->IsPlane()) flat.emplace_back(-face->GetArea(), face);
  std::stable_sort(flat.begin(), flat.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  if (flat.size() > MostFlatCuts) flat.resize(MostFlatCuts);
  for (const auto& [area, face] : flat) RecognizeSplit({face}, _Body->GetBoundingBox().GetDiagonal(), candidates);
}

// Every free face where the body does not rise beside it, and then such faces with all that continue them smoothly.
void ZavRefeatureSplits::RecognizeMoreSplits() {
  const double reach = _Body->GetBoundingBox().GetDiagonal();
  ZavListPtrZavFace all, seeds;
  _Body->GetAllFaces(all);
  for (ZavFace* face : all) {
    ZavListPtrZavFace sameSurface;
    // Another face on the same surface that is already split would only lead to the same sheet
    // again.
    ZavRiloShapeUtilities::GetFacesFromSurface(face->GetSurface(), _Body, sameSurface);
    if (!sameSurface.Intersection(_SplitFaces).IsEmpty() || _CutFaces.Contains(face) || _SplitFaces.Contains(face) ||
        IsAnyOuterBoundaryEdgeConcave(face))
      continue;
    // A face becomes a seed even if its own split fails, since it may still work together with its
    // smooth neighbours.
    seeds.Append(face);
    RecognizeSplit({face}, reach, _Extra);
  }
  for (ZavFace* seed : seeds) {
    ZavListPtrZavFace smooth{seed};
    ZavRiloShapeUtilities::GetAllConnectedFacesProvidedSharpness({seed}, _Body, 2, smooth);
    smooth.RemoveDuplicates();
    // A seed without smooth neighbours was already tried in the loop above.
    if (smooth.Size() > 1) RecognizeSplit(smooth, reach, _Extra);
  }
}

void ZavRefeatureSplits::RecognizeSplit(const ZavListPtrZavFace& faces, double reach, QelCandidateList& candidates) {
  // A set is dropped only if all its faces have a split already; one new face is enough to try it.
  if (faces.Difference(_SplitFaces).IsEmpty()) return;
  try {
    if (AreFacesCoplanar(faces))
      RecognizePlanarExtrude(faces, reach, candidates);
    else
      RecognizeSurfacicExtrude(faces, reach, candidates);
  } catch (const ZavError&) {  // they make no single surface
  }
}

// The sheet is a rectangle in the plane: a straight line along the first direction, extruded along
// the second one over the height of the faces.
void ZavRefeatureSplits::RecognizePlanarExtrude(const ZavListPtrZavFace& faces, double reach,
                                                QelCandidateList& candidates) {
  ZavMathPlane plane;
  faces[1]->GetSurface()->GetPlane(plane);
  const ZavMathVector along = plane.GetFirstDirection(), up = plane.GetSecondDirection(), normal = plane.GetNormal();
  const auto [from, to] = ExtentOf(faces, along);
  const auto [low, high] = ExtentOf(faces, up);
  // The point of the plane at height low, with nothing along the line yet. For the plane z = 5
  // with up = y and low = 2 it is (0, 2, 5), and from 1 to 4 along x the line runs at y = 2 from 1
  // - beyond to 4 + beyond.
  const ZavMathPoint foot = ZavMathPoint() + normal * (plane.GetOrigin() - ZavMathPoint()).Dot(normal) + up * low;
  const double beyond = std::max(reach, Beyond);
  const auto line = ZavPJexCreateTopLineOperatorFromPoints(
      _Factory, &_Profiles.GetTopData(), foot + along * (from - beyond), foot + along * (to + beyond));
  if (line->Run() != 0) return;
  // The shaft was whole where something else stands beside its limit now.
  const bool goesOn = ZavGetEnvInteger("K3R_PlanarFaceSplit_LargeExtrusionLimits") != 0 &&
                      std::any_of(faces.begin(), faces.end(), [&](const ZavFace* face) {
                        return _Limits.Contains(face) && IsAnyOuterBoundaryEdgeConcave(face);
                      });
  // The longer reach applies to the extrusion only; the line keeps the ends it got from the given
  // reach.
  AddCandidate(line->GetResult(), up, high - low, goesOn ? _Body->GetBoundingBox().GetDiagonal() : reach, faces,
               candidates);
}

// Faces that run along one direction shrink to a curve when projected along it. That curve, drawn
// out at both ends, is the profile.
void ZavRefeatureSplits::RecognizeSurfacicExtrude(const ZavListPtrZavFace& faces, double reach,
                                                  QelCandidateList& candidates) {
  ZavTopData& data = _Profiles.GetTopData();
  const auto recogniser = ExtrusionRecogniser::CreateExtrusionRecogniser(_Body, _Body->GetShell(faces[1]), faces,
                                                                         data.GetSoftwareConfiguration());
  if (!recogniser || recogniser->Run() != 0 || !recogniser->IsExtrusion()) return;
  const ZavMathVector up = recogniser->GetExtrusionDirection();
  const auto [low, high] = ExtentOf(faces, up);

  ZavListPtrZavCell cells;
  for (ZavFace* face : faces) cells.Append(face);
  // The faces are copied into a body of their own so that nothing else of the solid gets into the
  // projection.
  ZavBody* skin = ZavPersistentUtilities(_Factory).CreateBodyFromCellPack(cells);
  _TemporaryBodies.Append(skin);
  const auto projection = ZavCreateTopProjection(_Factory, &data, skin, ZavMathPlane(ZavMathPoint() + up * low, up));
  if (projection->Run() != 0 || !projection->GetResult()) return;
  ZavBody* wire = projection->GetResult();
  // Registered before the checks below, so that a wire that is turned down is removed too.
  _TemporaryBodies.Append(wire);
  // Only a single open wire has the two ends that can be drawn out.
  if (wire->GetNbDomains() != 1 || !wire->GetDomain(1)->IsWire() || wire->GetDomain(1)->IsClosed()) return;
  ZavVertex *start = nullptr, *end = nullptr;
  wire->GetDomain(1)->GetExtremities(start, end);
  const auto extension = ZavCreateTopExtrapolWireOpe(_Factory, &data, wire);
  extension->SetContinuityMode(1);
  // Even with a reach of 0 the ends move on by Beyond, or the sheet would stop right at the border
  // of the body.
  for (ZavVertex* at : {start, end}) extension->Append(at, std::max(reach, Beyond));
  if (extension->Run() == 0) AddCandidate(extension->GetResult(), up, high - low, reach, faces, candidates);
}

// The wire lies where the faces begin along the direction.
void ZavRefeatureSplits::AddCandidate(ZavBody* wire, const ZavMathVector& direction, double height, double reach,
                                      const ZavListPtrZavFace& faces, QelCandidateList& candidates) {
  // The wire belongs to this object from here on, whether or not a candidate comes of it.
  _TemporaryBodies.Append(wire);
  const ZavMathPoint inner = faces[1]->GetInnerPoint();
  ZavMathVector outwards;
  _Body->GetOutwardNormal(faces[1], faces[1]->GetInnerParam(), outwards);
  // Reversing the direction swaps the sides of the profile, so at most one of the two ways is
  // taken. If neither fits, no candidate is added.
  for (const int way : {1, -1}) {
    const auto sketch = _Profiles.CreateForSplit(wire, direction * way);
    if (DoEndsMeet(sketch->getSegments().front()->getPoints()))
      return WriteRefeatureNotice("Self-closing split wire on extend : Discarded for split");
    // What lies on the right of the profile goes: it has to be the outside of the faces.
    const Eigen::Vector2d at = sketch->getPlane()->projectPoint(E(inner - ZavMathPoint()));
    const Eigen::Vector2d right = sketch->computeClosestPointAndNormalFromPoint(at).second;
    if (right.dot(sketch->getPlane()->projectVector(E(outwards))) <= 0) continue;
    if (way < 0) WriteRefeatureNotice("Split profile wire orientation inverted : ", wire->GetTag());
    auto candidate = std::make_shared<QelDigitizationExtrude>(sketch, false);
    candidate->setActionType(QelDigitizationProfileShape::Surface);
    candidate->setExtrudeDirection(E(direction * way));
    // Both ways cover the same span. With height 10 and reach 3, the first goes 13 ahead and 3
    // back, the reversed one 3 ahead and 13 back: from -3 to 13 as seen from the wire.
    candidate->setExtrudeLengths(way > 0 ? height + reach : reach, way > 0 ? reach : height + reach);
    candidate->SetFeatureBrepFaces(faces);
    candidates.push_back(candidate);
    // Noted only on success, so faces of a failed set stay open for another grouping.
    _SplitFaces.AppendIfAbsent(faces);
    return;
  }
}
