/*
 * Turns wire bodies into the flat, digitized profiles of extrudes, revolves and split sheets. The
 * three entry points choose a plane and hand it to Create: across the direction for extrudes and
 * splits, through the axis for revolves. Extrudes and revolves need closed, flat wires, and others
 * are refused with a notice and a null result. Create tessellates the edges, projects them into
 * the plane, gives closed outlines the sense of turning that belongs to adding or removing, and
 * wraps them up together with the wire.
 */
#include "ZavRefeatureProfiles.h"

#include <algorithm>

#include "QelCADSketchBRep.h"
#include "QelWireProfile.h"
#include "RefeatureNotice.h"
#include "ZavBody.h"
#include "ZavGeoFactory.h"
#include "ZavHoxTessBody.h"
#include "ZavMathConstants.h"

namespace {

Eigen::Vector3d E(const ZavMathVector& vector) {
  return {vector.GetX(), vector.GetY(), vector.GetZ()};
}
bool AreClosedWires(const ZavBody* body) {  // the first has the others as its windows
  bool are = body && body->GetNbDomains() > 0;
  for (int i = 1; are && i <= body->GetNbDomains(); ++i)
    are = body->GetDomain(i)->IsWire() && body->GetDomain(i)->IsClosed();
  return are;
}
bool IsFlat(const ZavBody& wire, const ZavMathDirection& normal) {
  constexpr double FlatWithin = 10 * ZavResolution;
  ZavListPtrZavVertex corners;
  wire.GetAllVertices(corners);
  ZavListPtrZavEdge edges;
  wire.GetAllEdges(edges);
  // Distances are measured from the first vertex, as these lists count from one. The middle points
  // are needed too: an arc may have both ends in the plane and still bulge out of it.
  const auto isOff = [&](const ZavMathPoint& point) {
    return std::abs((point - corners[1]->GetPoint()).Dot(normal)) > FlatWithin;
  };
  return std::none_of(corners.begin(), corners.end(), [&](const ZavVertex* at) { return isOff(at->GetPoint()); }) &&
         std::none_of(edges.begin(), edges.end(), [&](const ZavEdge* at) { return isOff(at->GetMiddlePoint()); });
}
bool IsProfileAcross(const ZavBody* wire, const ZavMathVector& direction, const std::string& otherwise) {
  if (AreClosedWires(wire) && IsFlat(*wire, direction)) return true;
  WriteRefeatureNotice(otherwise, wire ? wire->GetTag() : 0ul);
  return false;
}

}  // namespace

std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::CreateForExtrude(ZavBody* wire,
                                                                               const ZavMathVector& direction,
                                                                               bool removes,
                                                                               const std::string& feature) {
  if (!IsProfileAcross(wire, direction, feature + "### Profile is not closed ! ")) return nullptr;
  ZavListPtrZavVertex corners;
  wire->GetAllVertices(corners);
  return Create(wire, ZavMathPlane(corners[1]->GetPoint(), direction), removes, true);
}

std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::CreateForRevolve(ZavBody* wire, const ZavMathLine& axis,
                                                                               bool removes) {
  ZavListPtrZavEdge edges;  // of a ball all corners lie on the axis
  if (wire) wire->GetAllEdges(edges);
  // The arm to the farthest point gives the plane, as small errors in the points tilt a long arm
  // the least.
  ZavMathVector outwards;
  for (const ZavEdge* edge : edges)
    for (const ZavMathPoint& point : {edge->GetStartVertex()->GetPoint(), edge->GetMiddlePoint()})
      if (const ZavMathVector arm = point - axis.Project(point); arm.Norm() > outwards.Norm()) outwards = arm;
  if (!IsProfileAcross(wire, outwards.Cross(axis.GetDirection()), "### Either Profile is not closed or Fill failed ! "))
    return nullptr;
  // The axis is the second direction of the plane, so x is the distance from the axis, which
  // ZavVolumeOf relies on.
  return Create(wire, ZavMathPlane(axis.GetOrigin(), outwards, axis.GetDirection()), removes, false);
}

std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::CreateForSplit(ZavBody* wire,
                                                                             const ZavMathVector& direction) {
  ZavListPtrZavVertex ends;
  wire->GetAllVertices(ends);
  return Create(wire, ZavMathPlane(ends[1]->GetPoint(), direction), {}, false);
}

// An open profile neither adds nor removes.
std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::Create(ZavBody* wire, const ZavMathPlane& plane,
                                                                     std::optional<bool> removes, bool movesInside) {
  const ZavMathVector center = plane.GetOrigin() - ZavMathPoint();
  const auto frame =
      std::make_shared<QelCADPlane>(E(center), E(plane.GetFirstDirection()), E(plane.GetSecondDirection()));
  const auto tessellation = SharedPtr<ZavHoxTessBody>::Take(
      ZavHoxCreateTessBody(wire, _TopData.GetSoftwareConfiguration(), ZavHoxTessellateParam(_Sag)));
  std::vector<Eigen::Vector2d> points =
      QelPointsOfWire(*wire, *frame, [&](const ZavEdge* edge) { return tessellation->GetEdgePoints(edge); });
  // An open profile has no value in removes, so it skips both this test and the orientation.
  if (removes && QelCrossesItself(points)) return nullptr;
  // Afterwards the outline of an adding feature turns positively and that of a removing one
  // negatively. An adding outline with a turn of -4, for example, is reversed to +4.
  if (removes && (QelTurnOf(points) < 0) != *removes) std::reverse(points.begin(), points.end());
  // The origin moves to a point within the outline, and the points are shifted back by as much, so
  // they keep their place in space. RecognizePadOrPocket takes this origin as the neutral point of
  // a draft.
  if (movesInside) {
    const Eigen::Vector2d inside = QelPointWithin(points);
    frame->setPlaneParameters(frame->unprojectPoint(inside), E(plane.GetFirstDirection()),
                              E(plane.GetSecondDirection()));
    for (Eigen::Vector2d& point : points) point -= inside;
  }
  double length = 0;
  ZavListPtrZavEdge edges;
  wire->GetAllEdges(edges);
  // The length is that of the exact edges, not of the tessellated points.
  for (const ZavEdge* edge : edges) length += edge->GetLength();

  auto profile = std::make_shared<QelDigitizationProfile>(frame, removes.has_value(), 0);
  profile->SetFactory(_Factory);
  profile->SetTopData(&_TopData);
  profile->setProfileBody(wire);
  const auto segment = std::make_shared<QelCADSketchBRep>(wire, frame, points, length);
  segment->setIsClosed(removes.has_value());
  profile->addSegment(segment);
  return profile;
}
