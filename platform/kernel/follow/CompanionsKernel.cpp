#include "CompanionsKernel.h"

#include <algorithm>
#include <gp_Quaternion.hxx>
#include <set>

inline namespace kernel {

namespace {

// The motion that all changed faces share, when it is a shift.
std::shared_ptr<const gp_Trsf> ShiftOf(const FaceChanges& changes) {
  if (changes.All().empty()) return {};
  const std::shared_ptr<const gp_Trsf> motion = changes.All().begin()->second.motion;
  const bool isShift =
      motion && motion->GetRotation().IsEqual(gp_Quaternion()) &&
      std::ranges::all_of(changes.All(), [&](const auto& each) { return each.second.motion == motion; });
  return isShift ? motion : nullptr;
}

bool IsFreeForm(FaceChanges& changes, int face) {
  return face >= 0 && changes.OldSheetOf(face).Type() >= GeomAbs_BezierSurface;
}

// Free forms run on into their neighbours no better than their makers needed.
bool RunsOn(FaceChanges& changes, int link) {
  const FaceGraph::Link& edge = changes.Link(link);
  return changes.IsSmooth(link) ||
         ((IsFreeForm(changes, edge.first) || IsFreeForm(changes, edge.second)) && changes.IsNearlySmooth(link));
}

// What fills the corner between rounds: it runs on smoothly all around, into three or more.
bool IsCorner(FaceChanges& changes, int face) {
  constexpr size_t LEAST = 3;
  const GeomAbs_SurfaceType type = changes.OldSheetOf(face).Type();
  if (type != GeomAbs_Sphere && type != GeomAbs_Torus && !IsFreeForm(changes, face)) return false;
  std::set<int> beside;
  for (int link : changes.graph.LinksOf(face)) {
    if (!RunsOn(changes, link)) return false;
    beside.insert(changes.graph.Across(link, face));
  }
  return beside.size() >= LEAST;
}

bool IsBetween(FaceChanges& changes, int face, const BevelSides& bevels) {
  std::set<int> beside;
  for (int link : changes.graph.LinksOf(face)) beside.insert(changes.graph.Across(link, face));
  return std::ranges::count_if(beside, [&](int other) { return bevels.contains(other); }) > 1;
}

// Flat faces may slide along themselves, so that they go along walls that lean: the ways that such walls give.
std::vector<std::shared_ptr<const gp_Trsf>> WaysOf(FaceChanges& changes, const BevelSides& bevels) {
  const std::shared_ptr<const gp_Trsf> motion = ShiftOf(changes);
  if (!motion) return {};
  std::vector<std::shared_ptr<const gp_Trsf>> ways{motion};
  const int first = changes.All().begin()->first;
  const auto normalOf = [&](int face) -> gp_Vec {
    return changes.OldSheetOf(face).Adaptor().Plane().Axis().Direction();
  };
  for (const auto& [face, change] : changes.All())
    if (changes.OldSheetOf(face).Type() != GeomAbs_Plane || !normalOf(face).IsParallel(normalOf(first), SameDirection))
      return ways;
  const gp_Vec normal = normalOf(first), shift = motion->TranslationPart();
  const auto add = [&](int wall) {
    const Sheet& sheet = changes.OldSheetOf(wall);
    const std::optional<gp_Dir> along =
        sheet.Type() == GeomAbs_Cylinder ? sheet.Adaptor().Cylinder().Axis().Direction() : StraightAlong(sheet, normal);
    if (!along || std::abs(normal.Dot(*along)) < SmoothAngle || RunsAlong(sheet, *ways.back())) return;
    gp_Trsf way;
    way.SetTranslation(gp_Vec(*along) * (normal.Dot(shift) / normal.Dot(*along)));
    ways.push_back(std::make_shared<const gp_Trsf>(way));
  };
  for (const auto& [face, change] : changes.All())
    for (int link : changes.graph.LinksOf(face)) {
      const int beside = changes.graph.Across(link, face);
      if (beside < 0) return ways;
      if (!bevels.contains(beside))
        add(beside);
      else
        for (int next : changes.graph.LinksOf(beside))
          if (const int behind = changes.graph.Across(next, beside); behind >= 0 && !bevels.contains(behind))
            add(behind);
    }
  return ways;
}

// Whether it rounds the edge of a wall along the way.
bool LeadsToWall(FaceChanges& changes, int round, const gp_Trsf& way) {
  return std::ranges::any_of(changes.graph.LinksOf(round), [&](int link) {
    const int beside = changes.graph.Across(link, round);
    return beside >= 0 && !changes.Of(beside) && RunsOn(changes, link) && RunsAlong(changes.OldSheetOf(beside), way);
  });
}

std::vector<int> CompanionsOn(const gp_Trsf& motion, FaceChanges& changes, const BevelSides& bevels) {
  std::vector<int> group;
  for (const auto& [face, change] : changes.All()) group.push_back(face);
  const size_t moving = group.size();
  bool havePatches = false;
  std::set<int> besideBevels;
  for (size_t i = 0; i < group.size(); i++)
    for (int link : changes.graph.LinksOf(group[i])) {
      const int next = changes.graph.Across(link, group[i]);
      if (next < 0) return {};
      if (std::ranges::find(group, next) != group.end()) continue;
      const Sheet& sheet = changes.OldSheetOf(next);
      const bool isSlanted = bevels.contains(next) || (IsFreeForm(changes, next) && IsBetween(changes, next, bevels));
      if (RunsAlong(sheet, motion)) continue;
      if (isSlanted) {
        havePatches = havePatches || IsFreeForm(changes, next);
        group.push_back(next);
        continue;
      }
      // A bevel keeps its width only on walls along the way. What else cuts it off stays, but for rounds at its ends.
      if (const auto bevel = bevels.find(group[i]); i >= moving && bevel != bevels.end()) {
        if (bevel->second.contains(next)) return {};
        if (RunsOn(changes, link)) besideBevels.insert(next);
        continue;
      }
      if (!RunsOn(changes, link)) continue;
      const bool isRound = i < moving && sheet.Type() != GeomAbs_Plane &&
                           (!IsFreeForm(changes, next) || LeadsToWall(changes, next, motion));
      if ((!isRound && !IsCorner(changes, next)) || changes.bevels.contains(next)) return {};
      havePatches = havePatches || IsFreeForm(changes, next);
      group.push_back(next);
    }
  const auto goesAlong = [&](int face) { return std::ranges::find(group, face) != group.end(); };
  if (!havePatches || !std::ranges::all_of(besideBevels, goesAlong)) return {};
  return {group.begin() + std::ptrdiff_t(moving), group.end()};
}

}  // namespace

Companions CompanionsOf(FaceChanges& changes, const BevelSides& bevels) {
  for (const auto& way : WaysOf(changes, bevels))
    if (const std::vector<int> faces = CompanionsOn(*way, changes, bevels); !faces.empty()) return {faces, way};
  return {};
}

void TakeAlong(FaceChanges& changes, const Companions& companions) {
  const auto& [faces, motion] = companions;
  std::vector<int> all = faces;
  for (const auto& [face, change] : changes.All()) all.push_back(face);
  for (const int face : all) {
    const Handle(Geom_Surface) shifted =
        Handle(Geom_Surface)::DownCast(changes.OldSheetOf(face).Surface()->Transformed(*motion));
    changes.Set(face, {{shifted, {}}, [motion](const gp_Pnt& p) { return p.Transformed(*motion); }, true, motion});
  }
}

}  // namespace kernel
