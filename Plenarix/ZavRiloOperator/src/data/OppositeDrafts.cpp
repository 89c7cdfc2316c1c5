#include "OppositeDrafts.h"

#include <algorithm>
#include <cmath>

#include "ZavRiloOffsetUtilities.h"

using Draft = ZavfynDraftInputData::Data;

namespace {

// The plane in which everything neutral lies.
std::optional<ZavMathPlane> NeutralPlaneOf(const Draft& draft) {
  if (draft.neutralPlane) return draft.neutralPlane;
  constexpr double Close = 1e-6;
  std::optional<ZavMathPlane> common;
  for (const ZavFace* face : draft.neutralFaces) {
    ZavMathPlane plane;
    if (!face->GetSurface()->GetPlane(plane)) return {};
    if (common && (common->DistanceTo(plane.GetOrigin()) > Close ||
                   std::abs(common->GetNormal() * plane.GetNormal()) < 1 - Close))
      return {};
    common = plane;
  }
  for (const ZavEdge* edge : draft.neutralWire)
    for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      if (!common) common = ZavMathPlane(end->GetPoint(), draft.pullingDirection);
      if (common->DistanceTo(end->GetPoint()) > Close) return {};
    }
  return common;
}

// Sides of a wall stay parallel when each leans about a line of its own: the opposite one about the line where it is
// now crosses where it will be. Both are as far behind the face as the wall is thick.
std::optional<ZavMathPlane> NeutralPlaneAcross(const ZavMathPlane& neutral, const ZavMathVector& normal,
                                               const Draft& draft, double wall) {
  const ZavMathVector hinge = neutral.GetNormal() ^ normal;
  if (hinge.Norm() < 1e-3) return {};
  const ZavMathVector up = (hinge ^ normal) * (1 / hinge.Norm()), pulling = draft.pullingDirection;
  const double along = normal * pulling, across = up * pulling, reach = std::hypot(along, across);
  if (reach <= std::abs(std::sin(draft.angle))) return {};
  const double towards = std::atan2(across, along), beside = std::acos(std::sin(draft.angle) / reach);
  const double turn = std::abs(towards - beside) < std::abs(towards + beside) ? towards - beside : towards + beside;
  const ZavMathVector leaning = normal * std::cos(turn) + up * std::sin(turn);
  ZavMathPlane there = neutral;
  there.Translate((normal + leaning) * (-wall / (1 + normal * leaning)));
  return there;
}

}  // namespace

std::vector<Draft> GetOppositeDrafts(const Draft& given, const FacesAcrossWall& faces, const ZavBody& body) {
  std::vector<Draft> drafts;
  const std::optional<ZavMathPlane> neutral = NeutralPlaneOf(given);
  if (!neutral) return drafts;
  for (const auto& [face, opposite] : faces) {
    ZavMathVector normal;
    const double wall = ZavRiloOffsetUtilities::GetThickness(body, *face, *opposite[1]);
    if (wall <= 0 || !body.GetOutwardNormal(face, face->GetInnerParam(), normal)) continue;
    const std::optional<ZavMathPlane> there = NeutralPlaneAcross(*neutral, normal, given, wall);
    if (!there) continue;
    auto same = std::find_if(drafts.begin(), drafts.end(), [&](const Draft& each) {
      return each.neutralPlane->DistanceTo(there->GetOrigin()) < 1e-6;
    });
    if (same == drafts.end()) {
      Draft draft = given;
      draft.faces.RemoveAll(), draft.neutralFaces.RemoveAll(), draft.neutralWire.RemoveAll();
      draft.angle = -given.angle, draft.neutralPlane = there;
      same = drafts.insert(same, draft);
    }
    same->faces.AppendIfAbsent(opposite);
  }
  return drafts;
}
