#include "ZavRefeatureProfiles.h"

#include <algorithm>

#include "QelCADSketchBRep.h"
#include "QelWireProfile.h"
#include "ZavBody.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxTessBody.h"
#include "ZavTopologicalAutomaticFill.h"

namespace {

Eigen::Vector3d E(const ZavMathVector& vector) {
  return {vector.GetX(), vector.GetY(), vector.GetZ()};
}
bool IsSingleClosedWire(const ZavBody* body) {
  return body && body->GetNbDomains() == 1 && body->GetDomain(1)->IsWire() && body->GetDomain(1)->IsClosed();
}

}  // namespace

std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::CreateForExtrude(ZavBody* wire,
                                                                               const ZavMathVector& direction,
                                                                               bool removes) {
  const std::optional<ZavMathPoint> inside = FindPointInside(wire);
  return inside ? Create(wire, ZavMathPlane(*inside, direction), removes) : nullptr;
}

std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::CreateForRevolve(ZavBody* wire, const ZavMathLine& axis,
                                                                               bool removes) {
  const std::optional<ZavMathPoint> inside = FindPointInside(wire);
  if (!inside) return nullptr;
  return Create(wire, ZavMathPlane(axis.GetOrigin(), *inside - axis.Project(*inside), axis.GetDirection()), removes);
}

std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::CreateForSplit(ZavBody* wire,
                                                                             const ZavMathVector& direction) {
  ZavListPtrZavVertex ends;
  wire->GetAllVertices(ends);
  return Create(wire, ZavMathPlane(ends[1]->GetPoint(), direction), {});
}

std::optional<ZavMathPoint> ZavRefeatureProfiles::FindPointInside(ZavBody* wire) {
  std::optional<ZavMathPoint> inside;
  if (IsSingleClosedWire(wire)) try {
      const auto fill = ZavPJexCreateTopologicalAutomaticFill(_Factory, &_TopData, wire);
      if (fill->Run() == 0 && fill->GetResult()) {
        ZavListPtrZavFace faces;
        fill->GetResult()->GetAllFaces(faces);
        if (faces.Size() == 1) inside = faces[1]->GetInnerPoint();
        _Factory->Remove(fill->GetResult());
      }
    } catch (const ZavError&) {  // no flat face lies over it
    }
  if (!inside) ZavHoxOutput::GetOut() << "### Profile is not closed ! " << (wire ? wire->GetTag() : 0ul) << "\n";
  return inside;
}

// An open profile neither adds nor removes.
std::shared_ptr<QelDigitizationProfile> ZavRefeatureProfiles::Create(ZavBody* wire, const ZavMathPlane& plane,
                                                                     std::optional<bool> removes) {
  const ZavMathVector center = plane.GetOrigin() - ZavMathPoint();
  const auto frame =
      std::make_shared<QelCADPlane>(E(center), E(plane.GetFirstDirection()), E(plane.GetSecondDirection()));
  const auto tessellation = SharedPtr<ZavHoxTessBody>::Take(
      ZavHoxCreateTessBody(wire, _TopData.GetSoftwareConfiguration(), ZavHoxTessellateParam(_Sag)));
  std::vector<Eigen::Vector2d> points =
      QelPointsOfWire(*wire, *frame, [&](const ZavEdge* edge) { return tessellation->GetEdgePoints(edge); });
  if (removes && (QelTurnOf(points) < 0) != *removes) std::reverse(points.begin(), points.end());
  double length = 0;
  ZavListPtrZavEdge edges;
  wire->GetAllEdges(edges);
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
