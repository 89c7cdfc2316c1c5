#include "RepetitionKernel.h"

#include <Eigen/Dense>
#include <array>
#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "Cells.h"
#include "GroupsKernel.h"
#include "MarksKernel.h"
#include "OneSurface.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct OutlineEdge {
  int link;
  MarkedEdge edge;
};
using Outline = std::vector<OutlineEdge>;

// Edges around some faces and between them. Seams between faces on one surface lie where the surface happens to begin.
Outline OutlineOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::vector<int> links;
  for (const TopoDS_Face& face : faces) {
    const std::vector<int>& around = graph.LinksOf(graph.FindFace(face));
    links.insert(links.end(), around.begin(), around.end());
  }
  std::ranges::sort(links);
  links.erase(std::unique(links.begin(), links.end()), links.end());
  std::erase_if(links, [&](int link) { return PartsOneSurface(graph, graph.Links()[link]); });
  Outline outline;
  for (const int link : links) outline.push_back({link, MarkedEdge(graph.Edge(link))});
  return outline;
}

std::vector<const MarkedEdge*> AllOf(const Outline& outline) {
  std::vector<const MarkedEdge*> edges;
  for (const OutlineEdge& each : outline) edges.push_back(&each.edge);
  return edges;
}

// What is the same wherever ends of a feature lie: not its borders there, and not the walls that reach up to them.
std::vector<const MarkedEdge*> AllWithout(const FaceGraph& graph, const Outline& outline,
                                          const std::vector<std::vector<TopoDS_Face>>& ends) {
  std::set<int> faces, corners;
  for (const std::vector<TopoDS_Face>& end : ends)
    for (const TopoDS_Face& face : end) faces.insert(graph.FindFace(face));
  for (const OutlineEdge& each : outline) {
    const FaceGraph::Link& at = graph.Links()[each.link];
    if (faces.contains(at.first) || faces.contains(at.second)) corners.insert({at.start, at.end});
  }
  std::vector<const MarkedEdge*> edges;
  for (const OutlineEdge& each : outline)
    if (const FaceGraph::Link& at = graph.Links()[each.link]; !corners.contains(at.start) && !corners.contains(at.end))
      edges.push_back(&each.edge);
  return edges;
}

struct Instance {
  int feature;
  Marks marks;
  std::vector<TopoDS_Face> ground;  // what others have to lie on, too
  gp_Pnt centre;
  double length = 0, spread = 0;
  int surfaces = 0;  // of the feature, where one end was left out: that may have had a bevel
};

Instance InstanceOf(int feature, const std::vector<const MarkedEdge*>& edges, std::vector<TopoDS_Face> ground) {
  Instance instance{feature, MarksOf(edges), std::move(ground), {}, 0, 0};
  gp_XYZ sum;
  for (const Mark& mark : instance.marks) {
    sum += mark.length * mark.point.XYZ();
    instance.length += mark.length;
  }
  instance.centre = gp_Pnt(sum / instance.length);
  for (const Mark& mark : instance.marks) instance.spread += mark.length * mark.point.Distance(instance.centre);
  return instance;
}

// Whether each of some faces continues one of the others.
bool LieOn(const std::vector<TopoDS_Face>& faces, const std::vector<TopoDS_Face>& others) {
  return std::ranges::all_of(faces, [&](const TopoDS_Face& face) { return HasSurfaceOf(others, face); });
}

bool LooksAlike(const Instance& a, const Instance& b, const std::vector<FormFeature>& features) {
  return features[a.feature].kind == features[b.feature].kind && a.marks.size() == b.marks.size() &&
         a.surfaces == b.surfaces && std::abs(a.length - b.length) <= NearMark * a.marks.size() &&
         std::abs(a.spread - b.spread) <= NearMark * (1 + a.length) && LieOn(a.ground, b.ground);
}

gp_Trsf Shift(const gp_Pnt& from, const gp_Pnt& to) {
  const gp_Trsf motion = ShiftBy(gp_Vec(from, to));
  return motion;
}

using Team = std::vector<const Instance*>;

bool Same(double a, double b) {
  return std::abs(a - b) <= NearMark;
}

// The farthest from the middle is a corner; of several the first one in space, so that equal bodies answer alike.
const Instance* CornerOf(const Team& team) {
  gp_XYZ sum;
  for (const Instance* one : team) sum += one->centre.XYZ();
  const gp_Pnt middle(sum / static_cast<double>(team.size()));
  return *std::ranges::max_element(team, [&](const Instance* a, const Instance* b) {
    const double one = a->centre.Distance(middle), other = b->centre.Distance(middle);
    if (!Same(one, other)) return one < other;
    return a->centre.X() + 1.01 * a->centre.Y() + 1.02 * a->centre.Z() >
           b->centre.X() + 1.01 * b->centre.Y() + 1.02 * b->centre.Z();
  });
}

// To the nearest one, and to the nearest one in another direction, if there is any.
std::array<gp_Vec, 2> StepsFrom(const Instance* corner, const Team& team) {
  std::array<gp_Vec, 2> steps;
  for (int i : {0, 1}) {
    double least = 1e100;
    for (const Instance* one : team) {
      const gp_Vec step(corner->centre, one->centre);
      const bool free =
          one != corner && (i == 0 || step.Crossed(steps[0]).Magnitude() > NearMark * steps[0].Magnitude());
      if (free && step.Magnitude() < least - NearMark) least = step.Magnitude(), steps[i] = step;
    }
  }
  return steps;
}

// A row is a grid of one line. Every place between the corners must be taken.
bool MakeGrid(const Team& team, Pattern& pattern) {
  const Instance* corner = CornerOf(team);
  const std::array<gp_Vec, 2> steps = StepsFrom(corner, team);
  struct Place {
    long row, column;
    const Instance* instance;
  };
  std::vector<Place> places;
  const gp_Vec normal = steps[0].Crossed(steps[1]);
  const bool line = steps[1].Magnitude() < NearMark;
  long rows = 0, columns = 0;
  for (const Instance* one : team) {
    const gp_Vec from(corner->centre, one->centre);
    const double column = line ? from * steps[0] / steps[0].SquareMagnitude()
                               : from.Crossed(steps[1]) * normal / normal.SquareMagnitude();
    const double row = line ? 0 : steps[0].Crossed(from) * normal / normal.SquareMagnitude();
    const Place place{std::lround(row), std::lround(column), one};
    const gp_Vec expected = steps[0] * static_cast<double>(place.column) + steps[1] * static_cast<double>(place.row);
    if ((from - expected).Magnitude() > NearMark || place.row < 0 || place.column < 0) return false;
    rows = std::max(rows, place.row + 1), columns = std::max(columns, place.column + 1);
    places.push_back(place);
  }
  if (static_cast<size_t>(rows * columns) != team.size()) return false;
  std::ranges::sort(
      places, [](const Place& a, const Place& b) { return std::pair(a.row, a.column) < std::pair(b.row, b.column); });
  pattern.kind = line ? PatternKind::Row : PatternKind::Grid;
  pattern.counts[0] = static_cast<int>(columns), pattern.counts[1] = static_cast<int>(rows);
  pattern.steps[0] = steps[0], pattern.steps[1] = steps[1];
  for (const Place& place : places) {
    pattern.members.push_back(place.instance->feature);
    pattern.places.push_back(Shift(corner->centre, place.instance->centre));
  }
  return true;
}

// Equal angles about an axis; the instances are turned with it, or shifted where that looks the same.
bool MakeRing(const Team& team, Pattern& pattern) {
  if (team.size() < 3) return false;
  const gp_Vec a(team[0]->centre, team[1]->centre), b(team[0]->centre, team[2]->centre), normal = a.Crossed(b);
  if (a.Magnitude() < NearMark || normal.Magnitude() < NearMark * a.Magnitude()) return false;
  const gp_Vec offset = (a.SquareMagnitude() * b.Crossed(normal) + b.SquareMagnitude() * normal.Crossed(a)) /
                        (2 * normal.SquareMagnitude());
  const gp_Ax2 frame(team[0]->centre.Translated(offset), gp_Dir(normal), gp_Dir(-offset));
  std::vector<std::pair<double, const Instance*>> places;
  for (const Instance* one : team) {
    const gp_Vec from(frame.Location(), one->centre);
    if (!Same(from.Magnitude(), offset.Magnitude()) || !Same(from * gp_Vec(frame.Direction()), 0)) return false;
    const double angle = AngleAbout(frame, from);
    places.emplace_back(angle < -1e-6 ? angle + 2 * ZavMathPI : angle, one);
  }
  std::ranges::sort(places, [](auto& x, auto& y) { return x.first < y.first; });
  // Begin behind the widest gap.
  size_t begin = 0;
  double widest = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    const double gap =
        i ? places[i].first - places[i - 1].first : places[0].first + 2 * ZavMathPI - places.back().first;
    if (gap > widest + 1e-6) widest = gap, begin = i;
  }
  std::rotate(places.begin(), places.begin() + static_cast<long>(begin), places.end());
  const Instance& first = *places[0].second;
  const auto angleOf = [&](size_t i) {
    return std::fmod(places[i].first - places[0].first + 2 * ZavMathPI, 2 * ZavMathPI);
  };
  pattern.angle = angleOf(1);
  for (size_t i = 0; i < places.size(); ++i) {
    if (std::abs(angleOf(i) - static_cast<double>(i) * pattern.angle) * offset.Magnitude() > NearMark) return false;
    gp_Trsf turn;
    turn.SetRotation(frame.Axis(), angleOf(i));
    if (!Covers(first.marks, turn, MarkMap(places[i].second->marks))) return false;
    pattern.members.push_back(places[i].second->feature);
    pattern.places.push_back(turn);
  }
  pattern.kind = PatternKind::Ring;
  pattern.counts[0] = static_cast<int>(places.size());
  pattern.axis = frame.Axis();
  return true;
}

// Whether what a feature stands on is round about an axis, as a flange is.
bool StandsAround(const FormFeature& feature, const gp_Ax1& axis) {
  for (const TopoDS_Face& base : feature.bases)
    for (const TopoDS_Edge& edge : EachEdge(base)) {
      const CurveForm form = FormOf(edge);
      if (form.kind == CurveKind::Circle && gp_Lin(axis).Distance(form.frame.Location()) <= NearMark &&
          axis.Direction().IsParallel(form.frame.Direction(), SmoothAngle))
        return true;
    }
  return false;
}

// Three or more that stand in order, well apart from all others of their team.
bool MakePatternApart(const Team& part, const Team& others, double reach, Pattern& pattern) {
  constexpr size_t Least = 3;
  constexpr double Apart = 1.5;  // times as far as from one to the next
  const auto isNear = [&](const Instance* other) {
    return std::ranges::any_of(part, [&](auto* one) { return one->centre.Distance(other->centre) < Apart * reach; });
  };
  return part.size() >= Least && std::ranges::none_of(others, isNear) &&
         (MakeGrid(part, pattern) || MakeRing(part, pattern));
}

// Some of a team may stand in order apart from the others, as a row beside a single hole or two rows at opposite sides.
// They leave the team. The nearest ones come together first, and the largest part in order counts.
std::vector<Pattern> TakeOrderlyParts(Team& team) {
  constexpr size_t Most = 300;
  if (team.size() > Most) return {};
  struct Way {
    double length;
    int from, to;
  };
  std::vector<Way> ways;
  for (int i = 0; i < static_cast<int>(team.size()); ++i)
    for (int k = 0; k < i; ++k) ways.push_back({team[i]->centre.Distance(team[k]->centre), i, k});
  std::ranges::sort(ways, {}, &Way::length);
  const auto holds = [](const Pattern& pattern, int feature) {
    return std::ranges::find(pattern.members, feature) != pattern.members.end();
  };
  Groups parts(team.size());
  std::vector<Pattern> found;
  for (size_t i = 0; i < ways.size();) {
    const double reach = ways[i].length + NearMark;
    std::set<int> grown;
    for (; i < ways.size() && ways[i].length <= reach; ++i)
      if (parts.Find(ways[i].from) != parts.Find(ways[i].to))
        parts.Join(ways[i].from, ways[i].to), grown.insert(ways[i].from);
    std::set<int> names;
    for (const int one : grown) names.insert(parts.Find(one));
    for (const int name : names) {
      Team part, others;
      for (int one = 0; one < static_cast<int>(team.size()); ++one)
        (parts.Find(one) == name ? part : others).push_back(team[one]);
      Pattern pattern;
      if (!MakePatternApart(part, others, reach, pattern)) continue;
      std::erase_if(found, [&](const Pattern& smaller) { return holds(pattern, smaller.members[0]); });
      found.push_back(std::move(pattern));
    }
  }
  std::erase_if(team, [&](const Instance* one) {
    return std::ranges::any_of(found, [&](const Pattern& pattern) { return holds(pattern, one->feature); });
  });
  return found;
}

// Rows along one way that hold the whole team, each in steps of its own. Nothing when one is no row of three or more.
std::vector<Pattern> RowsAlong(const gp_Vec& way, Team team) {
  std::vector<Pattern> rows;
  while (!team.empty()) {
    Team row, others;
    for (const Instance* one : team) {
      const gp_Vec from(team[0]->centre, one->centre);
      (from.Crossed(way).Magnitude() <= NearMark * way.Magnitude() ? row : others).push_back(one);
    }
    Pattern pattern;
    if (row.size() < 3 || !MakeGrid(row, pattern)) return {};
    rows.push_back(std::move(pattern));
    team = std::move(others);
  }
  return rows;
}

// The fewest parallel rows that a team falls into. It is empty then.
std::vector<Pattern> TakeParallelRows(Team& team) {
  constexpr size_t Most = 300;
  std::vector<Pattern> fewest;
  for (size_t i = 1; i < team.size() && team.size() <= Most; ++i) {
    std::vector<Pattern> rows = RowsAlong(gp_Vec(team[0]->centre, team[i]->centre), team);
    if (!rows.empty() && (fewest.empty() || rows.size() < fewest.size())) fewest = std::move(rows);
  }
  if (!fewest.empty()) team.clear();
  return fewest;
}

Pattern LooseFrom(const Team& team) {
  Pattern loose;
  loose.counts[0] = static_cast<int>(team.size());
  for (const Instance* one : team) {
    loose.members.push_back(one->feature);
    loose.places.push_back(Shift(team[0]->centre, one->centre));
  }
  return loose;
}

// Whether a shift alone brings one onto the other.
bool IsShifted(const Instance& one, const Instance& other) {
  return Covers(one.marks, Shift(one.centre, other.centre), MarkMap(other.marks));
}

// The ring or grid that a whole team forms. Four in a square may be either when none of them is turned: a ring when
// they stand on something round.
std::optional<Pattern> WholePattern(const Team& team, const std::vector<FormFeature>& features) {
  const auto areShifted = [&] {
    return std::ranges::all_of(team, [&](const Instance* one) { return IsShifted(*team[0], *one); });
  };
  Pattern ring, grid;
  const bool isRing = MakeRing(team, ring);
  if (isRing && (team.size() != 4 || !areShifted() || StandsAround(features[team[0]->feature], ring.axis))) return ring;
  if (MakeGrid(team, grid) && areShifted()) return grid;
  return isRing ? std::optional(ring) : std::nullopt;
}

void MakePatterns(Team team, const std::vector<FormFeature>& features, std::vector<Pattern>& patterns) {
  if (std::optional<Pattern> whole = WholePattern(team, features)) return patterns.push_back(std::move(*whole));
  const auto isLikeFirst = [&](const Instance* one) { return IsShifted(*team[0], *one); };
  while (team.size() > 1) {
    Team shifted, others;
    for (const Instance* one : team) (isLikeFirst(one) ? shifted : others).push_back(one);
    Pattern grid, ring;
    if (shifted.size() > 1 && MakeGrid(shifted, grid)) {
      patterns.push_back(std::move(grid));
    } else if (MakeRing(shifted, ring)) {
      patterns.push_back(std::move(ring));
    } else if (shifted.size() > 1) {
      for (Pattern& part : TakeOrderlyParts(shifted)) patterns.push_back(std::move(part));
      for (Pattern& row : TakeParallelRows(shifted)) patterns.push_back(std::move(row));
      if (shifted.size() > 1) patterns.push_back(LooseFrom(shifted));
    }
    team = std::move(others);
  }
}

std::vector<Team> TeamsOf(const std::vector<Instance>& instances, const std::vector<FormFeature>& features) {
  std::vector<Team> teams;
  for (const Instance& instance : instances) {
    const auto team =
        std::ranges::find_if(teams, [&](const Team& one) { return LooksAlike(*one[0], instance, features); });
    if (team == teams.end())
      teams.push_back({&instance});
    else
      team->push_back(&instance);
  }
  return teams;
}

// Faces beside a feature, but not of others that stand on it; those on one surface together.
std::vector<std::vector<TopoDS_Face>> EndsOf(const FaceGraph& graph, const FormFeature& feature,
                                             const std::vector<const FormFeature*>& standing) {
  std::vector<std::vector<TopoDS_Face>> ends;
  std::set<int> seen = NumbersOf(graph, feature.faces);
  for (const FormFeature* other : standing)
    for (const TopoDS_Face& face : other->faces) seen.insert(graph.FindFace(face));
  for (const TopoDS_Face& own : feature.faces)
    for (const auto [link, beside] : graph.Around(graph.FindFace(own))) {
      if (beside < 0 || !seen.insert(beside).second) continue;
      const TopoDS_Face& face = graph.Face(beside);
      const auto same = std::ranges::find_if(ends, [&](const auto& end) { return OnSameSurface(end[0], face); });
      (same == ends.end() ? ends.emplace_back() : *same).push_back(face);
    }
  return ends;
}

// Without one end, which may lie anywhere; the other ends and the flat faces apart from it have to be the same.
Instance InstanceWithout(const FaceGraph& graph, const std::vector<FormFeature>& features, int feature,
                         const Outline& outline, const std::vector<std::vector<TopoDS_Face>>& ends, size_t without) {
  std::vector<TopoDS_Face> ground;
  for (size_t i = 0; i < ends.size(); ++i)
    if (i != without) ground.insert(ground.end(), ends[i].begin(), ends[i].end());
  for (const TopoDS_Face& own : features[feature].faces) {
    const auto isAtEnd = [&](int link) {
      const int beside = graph.Across(link, graph.FindFace(own));
      return beside >= 0 && HasCell(ends[without], graph.Face(beside));
    };
    if (FormOf(own).kind == SurfaceKind::Plane && std::ranges::none_of(graph.LinksOf(graph.FindFace(own)), isAtEnd))
      ground.push_back(own);
  }
  std::vector<const MarkedEdge*> edges = AllWithout(graph, outline, ends);  // the other ends may lean
  if (edges.empty()) edges = AllWithout(graph, outline, {ends[without]});
  return InstanceOf(feature, edges, ground.empty() ? ends[without] : ground);
}

// Whether the walls of a feature get to those of another one. Free forms don't tell.
bool BringsWallsTo(const FormFeature& other, const FormFeature& feature, const gp_Trsf& place) {
  int known = 0;
  for (const TopoDS_Face& wall : feature.faces) {
    const SurfaceForm there = FormOf(TopoDS::Face(wall.Moved(place)));
    if (there.kind == SurfaceKind::Free) continue;
    const auto isThere = [&](const TopoDS_Face& own) { return SameSurface(there, FormOf(own), NearMark); };
    if (std::ranges::none_of(other.faces, isThere)) return false;
    known++;
  }
  return known > 0;
}

// Borders on a leaning side nearly form a ring about its normal.
bool BringsWallsAlong(const Pattern& pattern, const std::vector<FormFeature>& features) {
  for (size_t i = 1; i < pattern.members.size(); ++i)
    if (!BringsWallsTo(features[pattern.members[i]], features[pattern.members[0]], pattern.places[i])) return false;
  return true;
}

// Whether the features are on the same side of what looks the same: the two halves of a hole that a bore runs through
// are not one a shift of the other, although their borders there look like it.
bool LeadTheSameWay(const Pattern& pattern, const Team& team, const std::vector<Instance>& wholes) {
  const auto centreOf = [&](int feature) { return (*std::ranges::find(team, feature, &Instance::feature))->centre; };
  const gp_Vec way(centreOf(pattern.members[0]), wholes[pattern.members[0]].centre);
  if (way.Magnitude() < NearMark) return true;
  const auto rangeOf = [&](size_t member) {
    const int feature = pattern.members[member];
    const gp_Vec along = way.Normalized().Transformed(pattern.places[member]);
    std::pair<double, double> range(0, 0);
    for (const Mark& mark : wholes[feature].marks) {
      const double place = gp_Vec(centreOf(feature), mark.point) * along;
      range = {std::min(range.first, place), std::max(range.second, place)};
    }
    return range;
  };
  const auto [low, high] = rangeOf(0);
  for (size_t i = 1; i < pattern.members.size(); ++i) {
    const auto [from, to] = rangeOf(i);
    if (std::min(high, to) - std::max(low, from) < std::min(high - low, to - from) / 2) return false;
  }
  return true;
}

int CountSurfaces(const FormFeature& feature) {
  std::vector<TopoDS_Face> different;
  for (const TopoDS_Face& face : feature.faces)
    if (!LieOn({face}, different)) different.push_back(face);
  return int(different.size());
}

// Equal features whose mouths lie on a leaning side or on both sides of a step: they differ in how far their walls
// reach up. Takes them in place of patterns of a part of them.
void JoinAcrossLevels(const FaceGraph& graph, const std::vector<FormFeature>& features,
                      const std::vector<Outline>& outlines, const std::vector<Instance>& wholes,
                      std::vector<Pattern>& patterns) {
  std::vector<int> holder(graph.NbFaces(), -1);
  for (int i = 0; i < static_cast<int>(features.size()); ++i)
    for (const TopoDS_Face& face : features[i].faces) holder[graph.FindFace(face)] = i;
  std::vector<std::vector<const FormFeature*>> standing(features.size());
  std::vector<bool> stands(features.size());
  for (size_t i = 0; i < features.size(); ++i)
    for (const std::vector<TopoDS_Face>& grounds : {features[i].bases, features[i].exits})
      for (const TopoDS_Face& ground : grounds)
        if (const int below = holder[graph.FindFace(ground)]; below >= 0 && below != int(i))
          standing[below].push_back(&features[i]), stands[i] = true;
  std::vector<Instance> instances;
  for (int i = 0; i < static_cast<int>(features.size()); ++i) {
    constexpr size_t MostFaces = 60, MostEnds = 8;  // larger ones are the ground of others
    if (features[i].faces.size() > MostFaces) continue;
    const auto ends = EndsOf(graph, features[i], standing[i]);
    if (ends.size() > MostEnds) continue;
    const int surfaces = CountSurfaces(features[i]);
    for (size_t end = 0; end < ends.size(); ++end) {
      Instance instance = InstanceWithout(graph, features, i, outlines[i], ends, end);
      instance.surfaces = surfaces;
      if (!instance.marks.empty()) instances.push_back(std::move(instance));
    }
  }
  std::vector<Team> teams = TeamsOf(instances, features);
  // Borders are shortest where they are square to the walls: those on a leaning side would lead askew.
  std::ranges::stable_sort(teams, {}, [](const Team& team) { return team[0]->length; });
  for (const Team& team : teams) {
    const bool mayBeChance = std::ranges::any_of(team, [&](const Instance* one) { return stands[one->feature]; });
    if (team.size() < (mayBeChance ? 3 : 2)) continue;  // a hole in a plate and one in a pad
    std::optional<Pattern> whole = WholePattern(team, features);
    if (!whole || !BringsWallsAlong(*whole, features) || !LeadTheSameWay(*whole, team, wholes)) continue;
    const auto isMember = [&](int feature) {
      return std::ranges::any_of(team, [&](const Instance* one) { return one->feature == feature; });
    };
    const auto touches = [&](const Pattern& one) { return std::ranges::any_of(one.members, isMember); };
    const auto isLarger = [&](const Pattern& one) {
      return one.kind != PatternKind::Loose && touches(one) &&
             (one.members.size() >= team.size() || !std::ranges::all_of(one.members, isMember));
    };
    if (std::ranges::any_of(patterns, isLarger)) continue;
    std::erase_if(patterns, touches);
    patterns.push_back(std::move(*whole));
  }
}

// Equal features in flats around an axis, each in one of its own.
void FindRingsOnFlats(std::vector<Instance> instances, const std::vector<FormFeature>& features,
                      std::vector<Pattern>& patterns) {
  std::erase_if(instances, [&](const Instance& one) {
    return std::ranges::any_of(patterns, [&](const Pattern& pattern) {
      return pattern.kind != PatternKind::Loose &&
             std::ranges::find(pattern.members, one.feature) != pattern.members.end();
    });
  });
  for (Instance& instance : instances) instance.ground.clear();
  for (const Team& team : TeamsOf(instances, features))
    if (Pattern ring; MakeRing(team, ring)) patterns.push_back(std::move(ring));
}

}  // namespace

std::vector<Pattern> RecognisePatterns(const FaceGraph& graph, const std::vector<FormFeature>& features) {
  std::vector<Outline> outlines;
  std::vector<Instance> instances;
  for (int i = 0; i < static_cast<int>(features.size()); ++i) {
    std::vector<TopoDS_Face> ground = features[i].bases;
    ground.insert(ground.end(), features[i].exits.begin(), features[i].exits.end());
    outlines.push_back(OutlineOf(graph, features[i].faces));
    instances.push_back(InstanceOf(i, AllOf(outlines.back()), ground));
  }
  const std::vector<Team> teams = TeamsOf(instances, features);
  std::vector<Pattern> patterns;
  for (const Team& team : teams)
    if (team.size() > 1) MakePatterns(team, features, patterns);
  if (teams.size() > 1) JoinAcrossLevels(graph, features, outlines, instances, patterns);
  if (teams.size() > 1) FindRingsOnFlats(instances, features, patterns);
  return patterns;
}

namespace {

gp_Pnt MiddleOf(const FormFeature& feature) {
  gp_XYZ sum;
  int count = 0;
  for (const TopoDS_Edge& edge : feature.rims)
    for (TopExp_Explorer vertex(edge, TopAbs_VERTEX); vertex.More(); vertex.Next(), ++count)
      sum += BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current())).XYZ();
  return gp_Pnt(count ? sum / count : sum);
}

// The room of a ridge that is open at a side: behind its walls, and as far out as these reach.
class RidgeRoom {
 public:
  explicit RidgeRoom(const FormFeature& ridge) {
    for (const TopoDS_Face& wall : ridge.faces) {
      const gp_Pnt2d inside = InnerParameter(wall);
      _Walls.push_back({FormOf(wall), PointAt(wall, inside), OutwardNormal(wall, inside)});
      _Box.Add(BoxOf(wall));
    }
  }
  bool Holds(const gp_Pnt& place) const {
    return !_Walls.empty() && !_Box.IsOut(place) && std::ranges::all_of(_Walls, [&](const Wall& wall) {
      if (wall.form.kind == SurfaceKind::Cylinder)
        return gp_Lin(wall.form.frame.Axis()).Distance(place) < wall.form.radius;
      return wall.form.kind == SurfaceKind::Plane && gp_Vec(wall.point, place) * wall.outwards < 0;
    });
  }

 private:
  struct Wall {
    SurfaceForm form;
    gp_Pnt point;
    gp_Vec outwards;
  };
  std::vector<Wall> _Walls;
  Bnd_Box _Box;
};

// Whether a feature begins or ends on another one, as a hole through a boss does.
bool StandsOn(const FormFeature& feature, int other, const std::vector<FormFeature>& features) {
  const auto isOfOther = [&](const TopoDS_Face& face) { return HasCell(features[other].faces, face); };
  const bool isOpen = features[other].contour.empty();  // no form knows that it is on that, as pegs on a rib
  return feature.on == other || std::ranges::any_of(feature.exits, isOfOther) ||
         (isOpen && std::ranges::any_of(feature.bases, isOfOther));
}

// Whether one drill has made both, as a hole through the two walls of a tube.
bool AreOneBore(const FormFeature& one, const FormFeature& other) {
  const auto goesThrough = [](const FormFeature& hole) { return hole.kind == FormKind::Hole && !hole.exits.empty(); };
  return goesThrough(one) && goesThrough(other) && one.radii.size() == 1 && other.radii.size() == 1 &&
         Same(one.radii[0], other.radii[0]) && one.axis.Direction().IsParallel(other.axis.Direction(), SmoothAngle) &&
         gp_Lin(one.axis).Distance(other.axis.Location()) <= NearMark;
}

bool IsOpenHollow(const FormFeature& feature) {
  return feature.kind == FormKind::Pocket && feature.contour.empty();
}

// Whether a hollow is a groove around a hole, as for a circlip.
bool IsGrooveIn(const FormFeature& groove, const FormFeature& hole) {
  if (!IsOpenHollow(groove) || hole.kind != FormKind::Hole) return false;
  const auto turns = [&](const TopoDS_Face& face) {
    const SurfaceForm form = FormOf(face);
    return form.kind != SurfaceKind::Free && form.frame.Direction().IsParallel(hole.axis.Direction(), SmoothAngle) &&
           (form.kind == SurfaceKind::Plane || gp_Lin(hole.axis).Distance(form.frame.Location()) <= NearMark);
  };
  const auto isEnd = [&](const TopoDS_Face& face) { return HasCell(hole.bases, face) || HasCell(hole.exits, face); };
  return std::ranges::any_of(groove.faces, isEnd) && std::ranges::all_of(groove.faces, turns);
}

// Finds what stands on the members of patterns.
class Carrying {
 public:
  Carrying(const std::vector<Pattern>& patterns, const std::vector<FormFeature>& features)
      : _Patterns(patterns), _Features(features), _Gone(patterns.size()) {
    for (const FormFeature& feature : features) _Middles.push_back(MiddleOf(feature));
    for (const Pattern& pattern : patterns)
      for (const int member : pattern.members)
        if (features[member].kind == FormKind::Pad && features[member].contour.empty())
          _Ridges.try_emplace(member, features[member]);
  }

  std::vector<Pattern> Run() {
    for (size_t below = 0; below < _Patterns.size(); ++below)
      if (!_Gone[below] && !IsOpenHollow(_Features[_Patterns[below].members[0]])) CarryAll(below);
    std::vector<Pattern> left;
    for (size_t i = 0; i < _Patterns.size(); ++i)
      if (!_Gone[i]) left.push_back(std::move(_Patterns[i]));
    return left;
  }

 private:
  static bool Holds(const std::vector<int>& list, int feature) {
    return std::ranges::find(list, feature) != list.end();
  }
  bool StandsOnMember(int feature, const Pattern& below, size_t member) const {
    const auto standsOn = [&](int other) {
      if (StandsOn(_Features[feature], other, _Features) || AreOneBore(_Features[feature], _Features[other]) ||
          IsGrooveIn(_Features[feature], _Features[other]))
        return true;
      const auto ridge = _Ridges.find(other);  // the ends of a hole in a lug are those of the body
      return ridge != _Ridges.end() && !_Features[feature].contour.empty() && ridge->second.Holds(_Middles[feature]);
    };
    const bool carries = !below.carried.empty();
    return standsOn(below.members[member]) || (carries && std::ranges::any_of(below.carried[member], standsOn));
  }
  // What runs from one member to the next belongs to neither, as a bore along a row of holes.
  bool StandsOnMemberAlone(int feature, const Pattern& below, size_t member) const {
    if (!StandsOnMember(feature, below, member)) return false;
    for (size_t other = 0; other < below.members.size(); ++other)
      if (other != member && StandsOnMember(feature, below, other)) return false;
    return true;
  }
  // The same feature on each member; nothing unless all have it.
  std::vector<int> ImagesOf(const Pattern& below, int feature) const {
    std::vector<int> images{feature};
    for (size_t member = 1; member < below.members.size(); ++member) {
      for (int other = 0; other < int(_Features.size()) && images.size() == member; ++other)
        if (_Features[other].kind == _Features[feature].kind &&
            std::ranges::equal(_Features[feature].radii, _Features[other].radii, Same) &&
            StandsOnMemberAlone(other, below, member) && IsAt(feature, below.places[member], other))
          images.push_back(other);
      if (images.size() == member) return {};
    }
    return images;
  }
  // Holes may end at a leaning side, and be longer or shorter there.
  bool IsAt(int feature, const gp_Trsf& place, int other) const {
    return _Middles[other].Distance(_Middles[feature].Transformed(place)) < NearMark ||
           BringsWallsTo(_Features[other], _Features[feature], place);
  }
  // What stands on the first member and on all others alike, with what stands on that; by feature, then by member.
  std::vector<std::vector<int>> FindCarried(size_t below, const std::vector<int>& butThese) const {
    Pattern pattern = _Patterns[below];
    pattern.carried.assign(pattern.members.size(), {});
    std::vector<std::vector<int>> carried;
    for (int feature = 0; feature < int(_Features.size()); ++feature) {
      if (Holds(pattern.members, feature) || Holds(pattern.carried[0], feature) || Holds(butThese, feature) ||
          !StandsOnMemberAlone(feature, pattern, 0))
        continue;
      const std::vector<int> images = ImagesOf(pattern, feature);
      if (images.empty()) continue;
      for (size_t i = 0; i < images.size(); ++i) pattern.carried[i].push_back(images[i]);
      carried.push_back(images);
      feature = -1;  // others may stand on that one
    }
    return carried;
  }
  // Several on one member repeat there, too. Nothing can be in two patterns: theirs goes when all of it is carried,
  // else they stay in it.
  void CarryAll(size_t below) {
    std::vector<int> others;
    std::vector<std::vector<int>> carried;
    std::vector<size_t> replaced;
    for (bool isClear = false; !isClear;) {
      isClear = true;
      carried = FindCarried(below, others);
      replaced.clear();
      const auto isCarried = [&](int member) {
        return std::ranges::any_of(carried, [&](const auto& images) { return Holds(images, member); });
      };
      for (size_t i = 0; i < _Patterns.size(); ++i) {
        const std::vector<int>& members = _Patterns[i].members;
        if (_Gone[i] || i == below || std::ranges::none_of(members, isCarried)) continue;
        replaced.push_back(i);
        if (std::ranges::all_of(members, isCarried)) continue;
        isClear = false;
        for (const std::vector<int>& images : carried)
          if (std::ranges::any_of(images, [&](int image) { return Holds(members, image); }))
            others.push_back(images.front());
      }
    }
    if (carried.empty()) return;
    for (const size_t i : replaced) _Gone[i] = true;
    Pattern& pattern = _Patterns[below];
    pattern.carried.assign(pattern.members.size(), {});
    for (const std::vector<int>& images : carried)
      for (size_t i = 0; i < images.size(); ++i) pattern.carried[i].push_back(images[i]);
  }

  std::vector<Pattern> _Patterns;
  const std::vector<FormFeature>& _Features;
  std::vector<bool> _Gone;  // those that others carry
  std::vector<gp_Pnt> _Middles;
  std::map<int, RidgeRoom> _Ridges;
};

}  // namespace

std::vector<Pattern> JoinCarried(const std::vector<Pattern>& patterns, const std::vector<FormFeature>& features) {
  return Carrying(patterns, features).Run();
}

}  // namespace kernel
