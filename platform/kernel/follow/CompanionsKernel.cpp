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

bool IsBetween(FaceChanges& changes, int face, const std::set<int>& bevels) {
  std::set<int> beside;
  for (int link : changes.graph.LinksOf(face)) beside.insert(changes.graph.Across(link, face));
  return std::ranges::count_if(beside, [&](int other) { return bevels.contains(other); }) > 1;
}

}  // namespace

std::vector<int> CompanionsOf(FaceChanges& changes, const std::set<int>& bevels) {
  const std::shared_ptr<const gp_Trsf> motion = ShiftOf(changes);
  if (!motion) return {};
  std::vector<int> group;
  for (const auto& [face, change] : changes.All()) group.push_back(face);
  const size_t moving = group.size();
  bool havePatches = false;
  for (size_t i = 0; i < group.size(); i++)
    for (int link : changes.graph.LinksOf(group[i])) {
      const int next = changes.graph.Across(link, group[i]);
      if (next < 0) return {};
      if (std::ranges::find(group, next) != group.end()) continue;
      const Sheet& sheet = changes.OldSheetOf(next);
      const bool isSlanted = bevels.contains(next) || (IsFreeForm(changes, next) && IsBetween(changes, next, bevels));
      if (RunsAlong(sheet, *motion)) continue;
      if (isSlanted) {
        havePatches = havePatches || IsFreeForm(changes, next);
        group.push_back(next);
        continue;
      }
      // A bevel keeps its width only on walls along the way.
      if (i >= moving && bevels.contains(group[i])) return {};
      if (!RunsOn(changes, link)) continue;
      const bool isRound = i < moving && sheet.Type() != GeomAbs_Plane && !IsFreeForm(changes, next);
      if ((!isRound && !IsCorner(changes, next)) || changes.bevels.contains(next)) return {};
      havePatches = havePatches || IsFreeForm(changes, next);
      group.push_back(next);
    }
  if (!havePatches) return {};
  return {group.begin() + std::ptrdiff_t(moving), group.end()};
}

void TakeAlong(FaceChanges& changes, const std::vector<int>& companions) {
  const std::shared_ptr<const gp_Trsf> motion = ShiftOf(changes);
  for (const int face : companions) {
    const Handle(Geom_Surface) shifted =
        Handle(Geom_Surface)::DownCast(changes.OldSheetOf(face).Surface()->Transformed(*motion));
    changes.Set(face, {{shifted, {}}, [motion](const gp_Pnt& p) { return p.Transformed(*motion); }, true, motion});
  }
}

}  // namespace kernel
