#include "LowWallsKernel.h"

#include <BRepTools_ReShape.hxx>
#include <algorithm>
#include <gp_Quaternion.hxx>
#include <optional>

#include "CornerReach.h"
#include "GainKernel.h"
#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

struct LowWall {
  int face, top, bottom;  // borders
  std::vector<int> upright;
};

// A wall along the way of the bevel above it, with one border there and one on a floor that stays.
std::optional<LowWall> LowWallBelow(FaceChanges& changes, int top, int bevel) {
  const int face = changes.graph.Across(top, bevel);
  const FaceChange* change = changes.Of(bevel);
  const std::shared_ptr<const gp_Trsf> motion = change ? change->motion : nullptr;
  if (face < 0 || changes.Of(face) || !motion || !motion->GetRotation().IsEqual(gp_Quaternion()) ||
      changes.graph.LinksOf(face).size() != 4 || !RunsAlong(changes.OldSheetOf(face), *motion))
    return {};
  const gp_Vec way = motion->TranslationPart();
  const auto [low, high] = CornerReach(changes.graph.Face(face), way);
  if (high - low >= way.Magnitude()) return {};
  const auto isBelow = [&](int link, double at) {
    return gp_Vec(changes.OldPoint(top, 0), changes.OldPoint(link, at)).Dot(way) > (high - low) / 2 * way.Magnitude();
  };
  LowWall wall{face, top, -1, {}};
  for (const int link : changes.graph.LinksOf(face)) {
    if (link == top) continue;
    const int beside = changes.graph.Across(link, face);
    if (isBelow(link, 0) && isBelow(link, 1) && !changes.Of(beside) && IsFlat(changes.graph.Face(beside)))
      wall.bottom = link;
    else
      wall.upright.push_back(link);
  }
  return wall.upright.size() == 2 ? std::optional(wall) : std::nullopt;
}

// The border of the bevel takes the place of that of the floor, above which it lies for now.
void LetEndOnFloor(FaceChanges& changes, const LowWall& wall, BRepTools_ReShape& exchanged) {
  const auto edgeOf = [&](int link) { return changes.Link(link).edge.Oriented(TopAbs_FORWARD); };
  const auto alongOf = [&](int link) { return gp_Vec(changes.OldPoint(link, 0), changes.OldPoint(link, 1)); };
  const bool runsAlong = alongOf(wall.top).Dot(alongOf(wall.bottom)) > 0;
  exchanged.Replace(edgeOf(wall.bottom), edgeOf(wall.top).Oriented(runsAlong ? TopAbs_FORWARD : TopAbs_REVERSED));
}

}  // namespace

KernelResult WithoutLowWalls(const TopoDS_Shape& solid, FaceChanges& changes) {
  std::vector<LowWall> walls;
  for (const int bevel : changes.bevels)
    for (const int link : changes.graph.LinksOf(bevel))
      if (const auto wall = LowWallBelow(changes, link, bevel)) walls.push_back(*wall);
  if (walls.empty()) return {};
  BRepTools_ReShape exchanged;
  for (const LowWall& wall : walls) {
    exchanged.Remove(changes.graph.Face(wall.face));
    LetEndOnFloor(changes, wall, exchanged);
    const std::vector<TopoDS_Vertex> floor = changes.EndsOf(wall.bottom);
    for (const int link : wall.upright) {
      const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
      const int below = std::ranges::any_of(floor, [&](const auto& corner) { return corner.IsSame(ends[0]); }) ? 0 : 1;
      if (exchanged.IsRecorded(changes.Link(link).edge)) continue;
      exchanged.Remove(changes.Link(link).edge);
      exchanged.Replace(ends[below].Oriented(TopAbs_FORWARD), ends[1 - below].Oriented(TopAbs_FORWARD));
    }
  }
  return StepOf(solid, exchanged);
}

}  // namespace kernel
