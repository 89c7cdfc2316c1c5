/*
 * Finds the ways in which a volume could be swept and grades each up to 1, where 0 means that it
 * cannot be. FindSweepWays and FindRoughWays choose patches as start and target, write that down
 * as one SweepEnd for each face, and hand it to GradeSweep. There a WayCheck follows the walls
 * from the ends: a failed test gives 0, while the others lower the grade to that of the worst
 * angle or proportion. The net and the outline are only read, and nothing is kept between calls.
 */
#include "SweepWaysKernel.h"

#include <algorithm>
#include <map>
#include <numbers>
#include <set>

inline namespace kernel {

namespace {

using std::numbers::pi;
using Link = VolumeOutline::Link;

constexpr double Sharpest = 8 * ZavDegreeToRadian;  // of a section or a wall
constexpr double MostBend = VolumeOutline::MostBend;

// Good for one grading only, since the tests fill _Sides, _Runs and _Grade as they go. It holds
// references, so the net, the volume and the ends must outlive it.
class WayCheck {
 public:
  WayCheck(const VolumeNet& net, const VolumeOutline& volume, const std::vector<SweepEnd>& ends)
      : _Net(net), _Volume(volume), _Ends(ends), _Runs(volume.links.size(), Unknown), _Sides(volume.links.size()) {}
  // The order matters: AreWallsFourSided numbers the sides that DoWallsAgree compares, and
  // RateSides needs both these numbers and the runs.
  double Grade() {
    return DoEndsFit() && AreWallsFourSided() && AreEndsApart() && DoWallsAgree() && DoBordersMatch() ? RateSides() : 0;
  }

 private:
  // Across runs like the borders of the ends, Lengthwise leads from one end towards the other.
  enum Run : char { Unknown, Across, Lengthwise };
  bool IsWall(int face) const { return _Ends[face] == SweepEnd::None; }
  // An end must win over None here, so None has to stay the least value of SweepEnd. None as the
  // result then means walls on both sides.
  SweepEnd EndAt(const Link& link) const { return std::max(_Ends[link.faces[0]], _Ends[link.faces[1]]); }
  bool IsBorder(const Link& link) const { return _Ends[link.faces[0]] != _Ends[link.faces[1]]; }
  int& SideOf(int link, int face) { return _Sides[link][_Volume.links[link].faces[0] == face ? 0 : 1]; }
  // A right angle or more changes nothing, 45 degrees bring the grade down to 0.5. Only the worst
  // angle counts.
  void Rate(double angle) { _Grade = std::min(_Grade, angle / (pi / 2)); }

  // A vertex on the borders of both ends would leave a wall no length there to be swept along.
  bool AreEndsApart() const {
    std::vector<int> ofStart, ofTarget, common;
    for (const Link& link : _Volume.links) {
      if (!IsBorder(link)) continue;
      std::vector<int>& vertices = EndAt(link) == SweepEnd::Start ? ofStart : ofTarget;
      vertices.insert(vertices.end(), {_Net.edges[link.edge].start, _Net.edges[link.edge].end});
    }
    std::sort(ofStart.begin(), ofStart.end()), std::sort(ofTarget.begin(), ofTarget.end());
    std::set_intersection(ofStart.begin(), ofStart.end(), ofTarget.begin(), ofTarget.end(), std::back_inserter(common));
    return common.empty();
  }

  // An end must meet its walls at a real corner, neither folded back nor nearly flat. Both
  // extremes along a link count: angles from 60 to 100 degrees rate as 60 and 80, so the grade is
  // at most 0.67.
  bool DoEndsFit() {
    for (const Link& link : _Volume.links) {
      if (!IsBorder(link)) continue;
      if (link.least < VolumeOutline::Corner || link.most > pi - VolumeOutline::Corner) return false;
      Rate(link.least), Rate(pi - link.most);
    }
    return true;
  }

  // Sides bend only where a wall would have another number of them else.
  bool AreWallsFourSided() {
    // The loose limit is tried only where the strict one fails, and then numbers the sides of that
    // wall anew.
    for (int face = 0; face < static_cast<int>(_Volume.faces.size()); ++face)
      if (IsWall(face) && !HasFourSides(face, VolumeOutline::Corner) && !HasFourSides(face, MostBend)) return false;
    return true;
  }
  // Where a wall meets an end that is bent itself, it has one side all the same.
  bool HasFourSides(int face, double mostBend) {
    // The angle of a step lies between it and the next one, so the corner is counted only after
    // the step has got its side.
    const std::vector<VolumeOutline::Step>& border = _Volume.faces[face].border;
    int corners = 0;
    double bend = 0;
    for (size_t i = 0; i < border.size(); ++i) {
      const SweepEnd end = EndAt(_Volume.links[border[i].link]),
                     next = EndAt(_Volume.links[border[(i + 1) % border.size()].link]);
      // Two steps in a row at the same end: the bend between them is no corner, whatever its
      // angle.
      const bool isAtBend = end != SweepEnd::None && end == next;
      const bool isCorner = end != next || (!isAtBend && border[i].angle < pi - mostBend);
      if (border[i].angle < Sharpest || border[i].angle > pi + (isAtBend ? MostBend : mostBend)) return false;
      if (end != next && border[i].angle > pi - VolumeOutline::Corner) return false;  // an end stops within a side
      if (!isCorner && !isAtBend) bend = std::max(bend, std::abs(pi - border[i].angle));
      // The border may begin in the middle of a side. With five steps and corners after the first
      // four, the sides are 0, 1, 2, 3 and 4 % 4 = 0, which puts the last step together with the
      // first.
      SideOf(border[i].link, face) = corners % 4;
      corners += isCorner;
    }
    // Only the loose try costs something: a side that bends by 30 degrees rates as 90 - 30 = 60
    // degrees, so 0.67 at most.
    if (corners == 4 && mostBend > VolumeOutline::Corner) Rate(pi / 2 - bend);
    return corners == 4;
  }

  // Says on from the ends which way each side of a wall runs.
  bool DoWallsAgree() {
    // Holds links whose run is known but not yet passed on. Each gets in only when its run is
    // first set, so the search comes to an end.
    std::vector<int> open;
    for (int i = 0; i < static_cast<int>(_Volume.links.size()); ++i)
      if (IsBorder(_Volume.links[i])) _Runs[i] = Across, open.push_back(i);
    std::vector<bool> isReached(_Volume.faces.size());
    while (!open.empty()) {
      const int link = open.back();
      open.pop_back();
      for (const int face : _Volume.links[link].faces) {
        if (!IsWall(face)) continue;
        isReached[face] = true;
        if (!GoOnAround(face, link, open)) return false;
      }
    }
    // A wall that no chain of walls connects to an end has no direction to be swept in.
    for (int face = 0; face < static_cast<int>(_Volume.faces.size()); ++face)
      if (IsWall(face) && !isReached[face]) return false;
    return AreWallsWide();
  }

  // Sides of the same parity run alike, the others the other way: if side 1 is Across, so is side
  // 3, while 0 and 2 are Lengthwise. A link that already runs otherwise, as seen from another
  // wall, is a contradiction and rules out the sweep.
  bool GoOnAround(int face, int from, std::vector<int>& open) {
    for (const VolumeOutline::Step& step : _Volume.faces[face].border) {
      const bool isSame = (SideOf(step.link, face) - SideOf(from, face)) % 2 == 0;
      const Run run = isSame == (_Runs[from] == Across) ? Across : Lengthwise;
      if (_Runs[step.link] == Unknown) _Runs[step.link] = run, open.push_back(step.link);
      if (_Runs[step.link] != run) return false;
    }
    return true;
  }

  // Along the sweep walls may be folded; sections keep their corners.
  bool AreWallsWide() {
    constexpr double MostFold = 80 * ZavDegreeToRadian;
    for (size_t i = 0; i < _Volume.links.size(); ++i) {
      const Link& link = _Volume.links[i];
      if (EndAt(link) != SweepEnd::None) continue;
      if (link.least < Sharpest) return false;
      // A lengthwise link is a corner of the section, so a sharp one costs grade. Folds across the
      // sweep cost nothing here, but must stay between 100 and 260 degrees.
      if (_Runs[i] == Lengthwise) Rate(link.least);
      if (_Runs[i] == Across && (link.least < pi - MostFold || link.most > pi + MostFold)) return false;
    }
    return true;
  }

  // Walls are best when their opposite sides are alike, when all are equally long, and when no border is very short.
  double RateSides() {
    constexpr double Worst = 1e-3;                            // it can be swept all the same
    constexpr double Ordinary = 0.02, OrdinaryLength = 0.15;  // of the longest side: borders that do no harm
    // Where no wall reaches both ends, or all edges are given, the huge values stay and have no
    // effect on the minimum below.
    double shortest = 1e300, longest = 0, shortestBorder = 1e300;
    for (int face = 0; face < static_cast<int>(_Volume.faces.size()); ++face) {
      if (!IsWall(face)) continue;
      std::array<double, 4> lengths{};
      std::map<std::pair<int, int>, double> borders;  // by side and neighbour
      Run first = Unknown;                            // how side 0 runs
      std::set<SweepEnd> ends;
      for (const VolumeOutline::Step& step : _Volume.faces[face].border) {
        const Link& link = _Volume.links[step.link];
        const int side = SideOf(step.link, face);
        const VolumeNet::Edge& edge = _Net.edges[link.edge];
        lengths[side] += edge.length;
        // Edges towards the same neighbour are added up, so that a border split into many pieces
        // is not taken for a short one.
        if (!edge.isGiven) borders[{side, link.faces[link.faces[0] == face ? 1 : 0]}] += edge.length;
        if (side == 0) first = _Runs[step.link];
        ends.insert(EndAt(link));
      }
      // Opposite sides are two numbers apart: if side 0 runs lengthwise, so does side 2, and 1 and
      // 3 run across.
      const int along = first == Lengthwise ? 0 : 1, across = 1 - along;
      const auto [least, most] = std::minmax(lengths[along], lengths[along + 2]);
      longest = std::max(longest, most);
      // A wall that does not touch both ends is only part of the way, so it must not count as the
      // shortest sweep.
      if (ends.contains(SweepEnd::Start) && ends.contains(SweepEnd::Target)) shortest = std::min(shortest, least);
      const auto [narrow, wide] = std::minmax(lengths[across], lengths[across + 2]);
      // A wall 10 wide on one side and 4 on the opposite one brings the grade down to 0.4.
      _Grade = std::min(_Grade, narrow / wide);
      for (const auto& [place, length] : borders) shortestBorder = std::min(shortestBorder, length);
    }
    // With a longest side of 20, borders count as short below max(0.15, 0.02 * 20) = 0.4, so one
    // of 0.1 gives 0.25. Worst keeps the result above 0, which would mean that no sweep is
    // possible.
    return std::max(
        Worst, std::min({_Grade, shortest / longest, shortestBorder / std::max(OrdinaryLength, Ordinary * longest)}));
  }

  bool DoBordersMatch() const {
    // Rings are walls that hang together; borders are links around an end, joined where they share
    // a vertex.
    Clusters rings(_Volume.faces.size()), borders(_Volume.links.size());
    std::map<int, int> linkAt;  // of a border, by vertex
    for (int i = 0; i < static_cast<int>(_Volume.links.size()); ++i) {
      const Link& link = _Volume.links[i];
      if (EndAt(link) == SweepEnd::None) rings.Join(link.faces[0], link.faces[1]);
      if (!IsBorder(link)) continue;
      for (const int vertex : {_Net.edges[link.edge].start, _Net.edges[link.edge].end})
        borders.Join(linkAt.emplace(vertex, i).first->second, i);
    }
    std::map<int, std::set<int>> bordersOf[2];  // of the start and of the target, by ring
    std::set<int> all;
    for (int i = 0; i < static_cast<int>(_Volume.links.size()); ++i) {
      const Link& link = _Volume.links[i];
      if (!IsBorder(link)) continue;
      const int ring = rings.Of(link.faces[IsWall(link.faces[0]) ? 0 : 1]);
      bordersOf[EndAt(link) == SweepEnd::Start ? 0 : 1][ring].insert(borders.Of(i));
      all.insert(borders.Of(i));
    }
    const auto hasOne = [](const auto& ofRing) { return ofRing.second.size() == 1; };
    // A ring has just one border at an end it touches, and no border serves two rings. A tube has
    // an outer and an inner ring, so two borders at the start, two at the target, and 4 = 2 * 2 in
    // all.
    return !all.empty() && bordersOf[0].size() == bordersOf[1].size() && all.size() == 2 * bordersOf[0].size() &&
           std::all_of(bordersOf[0].begin(), bordersOf[0].end(), hasOne) &&
           std::all_of(bordersOf[1].begin(), bordersOf[1].end(), hasOne);
  }

  const VolumeNet& _Net;
  const VolumeOutline& _Volume;
  const std::vector<SweepEnd>& _Ends;      // by face
  std::vector<Run> _Runs;                  // by link
  std::vector<std::array<int, 2>> _Sides;  // of both faces, by link
  double _Grade = 1;
};

}  // namespace

// Start and target are treated alike, so swapping them gives the same grade; FindSweepWays relies
// on that.
double GradeSweep(const VolumeNet& net, const VolumeOutline& volume, const std::vector<SweepEnd>& ends) {
  return volume.isSound ? WayCheck(net, volume, ends).Grade() : 0;
}

namespace {

using Patches = std::vector<bool>;

// The direction may have any length, as the limit is scaled by it, but the normals are taken as
// unit vectors. One normal too far off is enough to fail.
bool LooksAlong(const VolumeNet& net, const VolumeOutline::Face& face, const gp_XYZ& direction,
                double mostTurn = MostTurnOfEnd) {
  for (size_t i = 0; i < face.pieces.size(); ++i)
    for (const gp_XYZ& normal : net.faces[face.pieces[i]].normals)
      if (normal.Dot(direction) * (face.isTurned[i] ? -1 : 1) < std::cos(mostTurn) * direction.Modulus()) return false;
  return true;
}

// A patch with those around it, as far as all of them look nearly the same way: the top of a plate with its bevels.
// Just itself where one of these is larger.
Patches FindBentEnd(const VolumeNet& net, const VolumeOutline& volume, const std::vector<gp_XYZ>& areas, int patch) {
  Patches alone(volume.nbPatches), looksAlong(volume.nbPatches, true);
  alone[patch] = true;
  for (const VolumeOutline::Face& face : volume.faces)
    if (looksAlong[face.patch] && !LooksAlong(net, face, areas[patch])) looksAlong[face.patch] = false;
  if (!looksAlong[patch]) return alone;
  Patches isIn = alone;
  // Links come in any order, so the passes go on until one adds nothing.
  for (bool grows = true; grows;) {
    grows = false;
    for (const Link& link : volume.links) {
      const int first = volume.faces[link.faces[0]].patch, second = volume.faces[link.faces[1]].patch;
      if (isIn[first] == isIn[second] || !looksAlong[first] || !looksAlong[second]) continue;
      if (areas[isIn[first] ? second : first].Modulus() > areas[patch].Modulus()) return alone;
      isIn[first] = isIn[second] = grows = true;
    }
  }
  return isIn;
}

// What hangs together among all patches that look nearly that way: the tip of a drill, or the slanted floor of a
// socket.
std::vector<Patches> FindEndsAlong(const VolumeNet& net, const VolumeOutline& volume, const gp_XYZ& direction) {
  // Two patches that lean 40 degrees to opposite sides meet at 180 - 2 * 40 = 100 degrees, which
  // is also the sharpest fold that AreWallsWide lets pass.
  constexpr double MostTurn = 40 * ZavDegreeToRadian;  // a ridge between steeper ones is too sharp for a mesh
  Patches looksAlong(volume.nbPatches, true);
  for (const VolumeOutline::Face& face : volume.faces)
    if (looksAlong[face.patch] && !LooksAlong(net, face, direction, MostTurn)) looksAlong[face.patch] = false;
  Clusters joined(volume.nbPatches);
  for (const Link& link : volume.links) {
    const int first = volume.faces[link.faces[0]].patch, second = volume.faces[link.faces[1]].patch;
    if (looksAlong[first] && looksAlong[second]) joined.Join(first, second);
  }
  std::map<int, Patches> ends;
  for (int patch = 0; patch < volume.nbPatches; ++patch)
    if (looksAlong[patch]) ends.emplace(joined.Of(patch), Patches(volume.nbPatches)).first->second[patch] = true;
  std::vector<Patches> all;
  for (const auto& [first, end] : ends) all.push_back(end);
  return all;
}

// A quick test before any ends are chosen: HasFourSides needs four real corners. More than four
// may do, since some can pass as bends or lie at an end.
bool MayBeWall(const VolumeOutline::Face& face) {
  const auto isCorner = [](const auto& step) { return step.angle < pi - VolumeOutline::Corner; };
  const auto isTooBent = [](const auto& step) { return step.angle < Sharpest || step.angle > pi + MostBend; };
  return std::count_if(face.border.begin(), face.border.end(), isCorner) >= 4 &&
         std::none_of(face.border.begin(), face.border.end(), isTooBent);
}

}  // namespace

// Tries single patches as both ends first, then bent starts with single targets. A plain box
// standing alone gives 6 ways if no role is forbidden: of its 15 pairs only the 3 opposite ones
// share no vertex, and each counts in both directions.
std::vector<SweepWay> FindSweepWays(const VolumeNet& net, const VolumeOutline& volume) {
  constexpr int Many = 60;  // patches, of which few volumes that can be swept have as many
  std::vector<SweepWay> ways;
  if (!volume.isSound) return ways;
  std::set<int> onlyEnds;
  // A target must have the same behind all its faces, be it one solid or the outside; a start may
  // have several.
  std::vector<std::set<int>> behind(volume.nbPatches);
  std::vector<gp_XYZ> areas(volume.nbPatches);
  for (const VolumeOutline::Face& face : volume.faces) {
    if (!MayBeWall(face)) onlyEnds.insert(face.patch);
    behind[face.patch].insert(face.behind);
    areas[face.patch] += face.area;
  }
  // Shared by the lambdas: gradeBetween fills it and add stores a copy. So add may only follow a
  // grade above 0, as an early return leaves the ends of an earlier try here.
  std::vector<SweepEnd> ends;
  const auto add = [&](double grade) {
    // The roles have one bit for each value of SweepEnd, and every piece of a face must have the
    // bit of its end.
    for (size_t i = 0; i < ends.size(); ++i)
      for (const int piece : volume.faces[i].pieces)
        if ((net.faces[piece].origin.roles >> static_cast<int>(ends[i]) & 1) == 0) return;  // a neighbour forbids it
    ways.push_back({ends, grade});
  };
  const auto gradeBetween = [&](const Patches& isStart, int target) {
    const auto isWall = [&](int patch) { return !isStart[patch] && patch != target; };
    if (isStart[target] || std::any_of(onlyEnds.begin(), onlyEnds.end(), isWall)) return 0.;
    ends.clear();
    for (const VolumeOutline::Face& face : volume.faces)
      ends.push_back(isStart[face.patch] ? SweepEnd::Start : face.patch == target ? SweepEnd::Target : SweepEnd::None);
    return GradeSweep(net, volume, ends);
  };
  // Two single patches cannot cover more than two that are unfit as walls, so the loop is skipped
  // then.
  for (int start = 0; start < volume.nbPatches && onlyEnds.size() <= 2; ++start) {
    Patches isStart(volume.nbPatches);
    isStart[start] = true;
    for (int target = start + 1; target < volume.nbPatches; ++target) {
      const double grade = gradeBetween(isStart, target);
      if (grade <= 0) continue;
      if (behind[target].size() == 1) add(grade);
      // The other direction has the same grade, but its own demands on roles and on what is behind
      // the target.
      for (SweepEnd& end : ends)
        if (end != SweepEnd::None) end = end == SweepEnd::Start ? SweepEnd::Target : SweepEnd::Start;
      if (behind[start].size() == 1) add(grade);
    }
  }
  const bool isAlone = std::all_of(volume.faces.begin(), volume.faces.end(),
                                   [](const VolumeOutline::Face& face) { return face.behind == VolumeNet::Outside; });
  if ((isAlone && !ways.empty()) || volume.nbPatches > Many) return ways;  // neighbours may forbid those
  std::set<std::pair<Patches, int>> known;
  const auto tryBetween = [&](const Patches& isStart, int target) {
    // Single starts were dealt with above, and several patches can lead to the same bent start.
    if (std::count(isStart.begin(), isStart.end(), true) > 1 && known.emplace(isStart, target).second)
      if (const double grade = gradeBetween(isStart, target); grade > 0) add(grade);
  };
  for (int patch = 0; patch < volume.nbPatches; ++patch) {
    const Patches isStart = FindBentEnd(net, volume, areas, patch);
    for (int target = 0; target < volume.nbPatches; ++target)
      if (behind[target].size() == 1) tryBetween(isStart, target);
    // Now the patch is the target, and the starts sought are those that look the opposite way.
    if (behind[patch].size() == 1)
      for (const Patches& along : FindEndsAlong(net, volume, areas[patch].Reversed())) tryBetween(along, patch);
  }
  return ways;
}

// Only faces towards another solid that are cut, so have fewer pieces than the whole, can fail.
// They do if their settled roles are start alone, or start and wall while the face is not
// four-sided. Roles are compared as a whole, so unsettled ones pass.
bool LeavesNeighboursTheirWays(const VolumeNet& net, const VolumeOutline& volume) {
  constexpr unsigned Start = VolumeNet::Settled | 1U << static_cast<int>(SweepEnd::Start),
                     Wall = 1U << static_cast<int>(SweepEnd::None);
  return std::all_of(volume.faces.begin(), volume.faces.end(), [&](const VolumeOutline::Face& face) {
    const VolumeNet::Origin& origin = net.faces[face.pieces[0]].origin;
    const bool isCut = static_cast<int>(face.pieces.size()) < net.nbPieces[origin.whole];
    return face.behind >= VolumeNet::Outside || !isCut ||
           (origin.roles != Start && (origin.roles != (Start | Wall) || face.isFourSided));
  });
}

// Unlike FindSweepWays, this looks neither at roles nor at what is behind, and the target may be
// bent too. Without betweenAll, both ends must hold a patch that cannot be a wall, if there is
// any; where there is just one, ways are found with betweenAll only.
std::vector<SweepWay> FindRoughWays(const VolumeNet& net, const VolumeOutline& volume, bool betweenAll) {
  constexpr size_t Many = 60;  // ends, of which few volumes that can be swept so have as many
  std::set<int> onlyEnds;
  std::vector<gp_XYZ> areas(volume.nbPatches);
  for (const VolumeOutline::Face& face : volume.faces) {
    if (!MayBeWall(face)) onlyEnds.insert(face.patch);
    areas[face.patch] += face.area;
  }
  std::set<Patches> ends;
  for (int patch = 0; patch < volume.nbPatches; ++patch) {
    Patches alone(volume.nbPatches);
    alone[patch] = true;
    const Patches bent = FindBentEnd(net, volume, areas, patch);
    for (const Patches& end : {alone, bent})
      if (betweenAll || onlyEnds.empty() ||
          std::any_of(onlyEnds.begin(), onlyEnds.end(), [&](int each) { return end[each]; }))
        ends.insert(end);
  }
  std::vector<SweepWay> ways;
  if (!volume.isSound || ends.size() > Many) return ways;
  // Every pair comes in both orders, so each direction gets a way of its own.
  for (const Patches& start : ends)
    for (const Patches& target : ends) {
      const auto isInBoth = [&](int patch) { return start[patch] && target[patch]; };
      const auto isWall = [&](int patch) { return !start[patch] && !target[patch]; };
      SweepWay way{{}, 0};
      for (const VolumeOutline::Face& face : volume.faces)
        way.ends.push_back(start[face.patch]    ? SweepEnd::Start
                           : target[face.patch] ? SweepEnd::Target
                                                : SweepEnd::None);
      // Ends that share a patch, such as an end with itself, are not graded; their grade stays 0
      // and the way is dropped.
      if (std::none_of(onlyEnds.begin(), onlyEnds.end(), isWall) &&
          std::none_of(volume.faces.begin(), volume.faces.end(),
                       [&](const auto& face) { return isInBoth(face.patch); }))
        way.grade = GradeSweep(net, volume, way.ends);
      if (way.grade > 0) ways.push_back(way);
    }
  return ways;
}

}  // namespace kernel
