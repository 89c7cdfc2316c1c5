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
  int face, kept, given;  // of its borders with what moves and with what that meets, a floor or top gives up its own
  std::vector<int> upright;
};

// Whether a face ends a wall where a moved one may get past it. The floor of a recess does below a bevel. A flat face
// gets onto the bevel or round of what stands on it, not onto an end that lies level with it, nor past the whole.
bool MayEnd(FaceChanges& changes, int near, int moved, int end, const gp_Trsf& motion) {
  if (end < 0 || changes.Of(end)) return false;
  if (changes.bevels.contains(moved)) return IsFlat(changes.graph.Face(end));
  const Sheet& sheet = changes.OldSheetOf(end);
  const gp_Vec way = motion.TranslationPart();
  const double place = gp_Vec(changes.OldPoint(near, 0).XYZ()).Dot(way) / way.Magnitude() + way.Magnitude();
  return !RunsAlong(sheet, motion) && CornerReach(changes.graph.Face(end), way).second > place + LengthTolerance &&
         (sheet.Type() != GeomAbs_Plane || !sheet.Adaptor().Plane().Axis().Direction().IsParallel(way, SmoothAngle));
}

// A wall along the way of the bevel or flat face beside it that reaches less far than this moves.
std::optional<LowWall> LowWallBeside(FaceChanges& changes, int near, int moved) {
  const int face = changes.graph.Across(near, moved);
  const FaceChange* change = changes.Of(moved);
  const std::shared_ptr<const gp_Trsf> motion = change ? change->motion : nullptr;
  if (face < 0 || changes.Of(face) || !motion || !motion->GetRotation().IsEqual(gp_Quaternion()) ||
      changes.graph.LinksOf(face).size() != 4 || !RunsAlong(changes.OldSheetOf(face), *motion))
    return {};
  const gp_Vec way = motion->TranslationPart();
  const auto [low, high] = CornerReach(changes.graph.Face(face), way);
  if (high - low >= way.Magnitude()) return {};
  const auto isAhead = [&](int link, double at) {
    return gp_Vec(changes.OldPoint(near, 0), changes.OldPoint(link, at)).Dot(way) > (high - low) / 2 * way.Magnitude();
  };
  int far = -1;
  std::vector<int> upright;
  for (const int link : changes.graph.LinksOf(face)) {
    if (link == near) continue;
    if (isAhead(link, 0) && isAhead(link, 1) && MayEnd(changes, near, moved, changes.graph.Across(link, face), *motion))
      far = link;
    else
      upright.push_back(link);
  }
  if (upright.size() != 2) return {};
  return changes.bevels.contains(moved) ? LowWall{face, near, far, upright} : LowWall{face, far, near, upright};
}

// The border that is kept takes the place of the other one, beside which it lies for now.
void LetMeet(FaceChanges& changes, const LowWall& wall, BRepTools_ReShape& exchanged) {
  const auto edgeOf = [&](int link) { return changes.Link(link).edge.Oriented(TopAbs_FORWARD); };
  const auto alongOf = [&](int link) { return gp_Vec(changes.OldPoint(link, 0), changes.OldPoint(link, 1)); };
  const bool runsAlong = alongOf(wall.kept).Dot(alongOf(wall.given)) > 0;
  exchanged.Replace(edgeOf(wall.given), edgeOf(wall.kept).Oriented(runsAlong ? TopAbs_FORWARD : TopAbs_REVERSED));
}

}  // namespace

KernelResult WithoutLowWalls(const TopoDS_Shape& solid, FaceChanges& changes, bool onlyByBevels) {
  std::vector<LowWall> walls;
  for (const auto& [face, change] : changes.All())
    if (changes.bevels.contains(face) || (!onlyByBevels && IsFlat(changes.graph.Face(face))))
      for (const int link : changes.graph.LinksOf(face))
        if (const auto wall = LowWallBeside(changes, link, face)) walls.push_back(*wall);
  if (walls.empty()) return {};
  BRepTools_ReShape exchanged;
  for (const LowWall& wall : walls) {
    exchanged.Remove(changes.graph.Face(wall.face));
    LetMeet(changes, wall, exchanged);
    const std::vector<TopoDS_Vertex> given = changes.EndsOf(wall.given);
    for (const int link : wall.upright) {
      const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
      const int own = std::ranges::any_of(given, [&](const auto& corner) { return corner.IsSame(ends[0]); }) ? 0 : 1;
      if (exchanged.IsRecorded(changes.Link(link).edge)) continue;
      exchanged.Remove(changes.Link(link).edge);
      exchanged.Replace(ends[own].Oriented(TopAbs_FORWARD), ends[1 - own].Oriented(TopAbs_FORWARD));
    }
  }
  return StepOf(solid, exchanged);
}

}  // namespace kernel
