// Cycles around a gap that are cut open across a ring, or parted along a strip, before their fronts grow.

#include "CrossingKernel.h"
#include "GapSearch.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

static int CutEnd(int cut) {
  return GapPlan::NONE - 1 - cut;
}

// Cuts rings open where a removed face lies between two cycles whose faces meet near it.
std::vector<GapSearch::Cycle> GapSearch::Joined() {
  std::vector<Cycle> cycles = _Cycles;
  if (cycles.size() < 2) return cycles;
  const auto lengthOf = [&](const Cycle& cycle, std::pair<int, int> at) {
    return MeasureLength(_Rim.Halves()[cycle.regions[at.first].run[at.second]].edge).amount;
  };
  // First across strips that have the two faces on their long sides: only there the faces are sure to meet underneath.
  for (double share : {0.6, 0.})
    for (int removed : _Rim.Removed()) {
      double around = 0;
      for (const TopoDS_Edge& edge : EachEdge(_Rim.Face(removed))) around += MeasureLength(edge).amount;
      for (size_t a = 0; a < cycles.size(); a++)
        for (size_t b = a + 1; b < cycles.size(); b++) {
          const auto atA = Place(cycles[a], removed), atB = Place(cycles[b], removed);
          if (!atA || !atB || lengthOf(cycles[a], *atA) + lengthOf(cycles[b], *atB) < share * around) continue;
          if (!Cut(cycles[a], *atA, cycles[b], *atB)) continue;
          cycles.erase(cycles.begin() + b--);
          _Cuts++;
        }
    }
  return cycles;
}

// Cuts rings open that more than one removed face lies across, as a counterbore and its floor, where their borders are
// nearest to each other.
bool GapSearch::Bridge(std::vector<Cycle>& cycles) {
  using Place = std::pair<std::pair<int, int>, gp_Pnt>;
  const auto placesOf = [&](const Cycle& cycle) {
    std::vector<Place> places;
    for (size_t i = 0; i < cycle.regions.size(); i++)
      for (size_t k = 0; k < cycle.regions[i].run.size(); k++)
        places.push_back({{int(i), int(k)}, MiddlePoint(_Rim.Halves()[cycle.regions[i].run[k]].edge)});
    return places;
  };
  bool any = false;
  for (size_t a = 0; a < cycles.size(); a++)
    for (size_t b = a + 1; b < cycles.size(); b++) {
      const Place *atA = nullptr, *atB = nullptr;
      const std::vector<Place> placesA = placesOf(cycles[a]), placesB = placesOf(cycles[b]);
      for (const Place& one : placesA)
        for (const Place& other : placesB)
          if (!atA || one.second.Distance(other.second) < atA->second.Distance(atB->second)) atA = &one, atB = &other;
      if (!atA || !Cut(cycles[a], atA->first, cycles[b], atB->first)) continue;
      cycles.erase(cycles.begin() + b--);
      any = true;
    }
  return any;
}

// The region, and the position in its run, where the cycle passes longest along a removed face.
std::optional<std::pair<int, int>> GapSearch::Place(const Cycle& cycle, int removed) const {
  std::optional<std::pair<int, int>> place;
  double longest = 0;
  for (size_t i = 0; i < cycle.regions.size(); i++) {
    const Region& region = cycle.regions[i];
    for (size_t k = 0; k < region.run.size(); k++) {
      const TopoDS_Edge& edge = _Rim.Halves()[region.run[k]].edge;
      if (_Rim.Across(edge, region.face) != removed) continue;
      const double length = MeasureLength(edge).amount;
      if (length <= longest) continue;
      longest = length;
      place = std::pair(int(i), int(k));
    }
  }
  return place;
}

// On the curve where two regions meet between these places of their borders: the front from the first one to the
// second, and the one back. Nothing where they do not meet near there.
std::optional<std::pair<GapSearch::Front, GapSearch::Front>> GapSearch::FrontsAcross(const Region& a, int atA,
                                                                                     const Region& b, int atB) {
  if (_Rim.SameSurfaces(a.face, b.face)) return {};
  const TopoDS_Edge &edgeA = _Rim.Halves()[a.run[atA]].edge, &edgeB = _Rim.Halves()[b.run[atB]].edge;
  const gp_Pnt middleA = MiddlePoint(edgeA), middleB = MiddlePoint(edgeB);
  const gp_Pnt middle = middleA.Translated(gp_Vec(middleA, middleB) / 2);
  const std::vector<Front> fronts = FrontsNear(a.face, b.face, middle, MostWidthsOff * middleA.Distance(middleB));
  if (fronts.empty()) return {};

  Front front = fronts.front();
  const BRepAdaptor_Curve border(edgeA);
  const gp_Dir run = TangentAt(edgeA, (border.FirstParameter() + border.LastParameter()) / 2);
  front.sense = front.curve->DN(front.t, 1).Dot(run) > 0 ? -1 : 1;
  front.node = int(_Start.nodes.size());
  _Start.nodes.push_back({front.curve->Value(front.t), {}, true});
  Front back = front;
  std::swap(back.faces[0], back.faces[1]);
  back.sense = -front.sense;
  back.id = _FrontIds++;
  return std::pair(front, back);
}

// What lies before a place in its run, and what lies behind it.
std::pair<GapSearch::Region, GapSearch::Region> GapSearch::Parted(const Region& region, int at) {
  Region before = region, behind = region;
  before.leave = behind.arrive = CutEnd(_CutEnds++);
  before.sides[1] = behind.sides[0] = NONE;
  before.run.resize(at + 1);
  behind.run.erase(behind.run.begin(), behind.run.begin() + at);
  return {before, behind};
}

// Merges b into a.
bool GapSearch::Cut(Cycle& a, std::pair<int, int> atA, Cycle& b, std::pair<int, int> atB) {
  const auto fronts = FrontsAcross(a.regions[atA.first], atA.second, b.regions[atB.first], atB.second);
  if (!fronts) return false;
  Open(a, atA);
  Open(b, atB);
  a.fronts.push_back(fronts->first);
  a.regions.insert(a.regions.end(), b.regions.begin(), b.regions.end());
  a.fronts.insert(a.fronts.end(), b.fronts.begin(), b.fronts.end());
  a.fronts.push_back(fronts->second);
  return true;
}

// Turns the cycle until it begins and ends at the cut through one of its regions.
void GapSearch::Open(Cycle& cycle, std::pair<int, int> at) {
  auto& [regions, fronts] = cycle;
  std::rotate(regions.begin(), regions.begin() + at.first, regions.end());
  if (!fronts.empty()) std::rotate(fronts.begin(), fronts.begin() + at.first, fronts.end());
  Region& whole = regions.front();
  if (whole.arrive == NONE) {  // a whole loop
    std::rotate(whole.run.begin(), whole.run.begin() + at.second, whole.run.end());
    whole.run.push_back(whole.run.front());
    whole.arrive = whole.leave = CutEnd(_CutEnds++);
    return;
  }
  const auto [before, behind] = Parted(whole, at.second);
  whole = behind;
  regions.push_back(before);
}

// Parts long cycles across the strips that go, where the faces on their long sides are sure to meet underneath. What is
// left are the corners between them, each with a few faces around it.
std::vector<GapSearch::Cycle> GapSearch::Divided(std::vector<Cycle> cycles) {
  constexpr size_t Few = 4;
  constexpr double Long = 0.5;  // of the border of the strip
  for (const int removed : _Rim.Removed()) {
    double around = 0;
    for (TopExp_Explorer edge(_Rim.Face(removed), TopAbs_EDGE); edge.More(); edge.Next())
      around += MeasureLength(edge.Current()).amount;
    for (size_t c = 0; c < cycles.size(); c++) {
      if (cycles[c].regions.size() <= Few) continue;
      const auto sides = SidesOf(cycles[c], removed);
      if (!sides || sides->length < Long * around || !Divide(cycles, c, sides->places[0], sides->places[1])) continue;
      break;
    }
  }
  return cycles;
}

// The two regions that a cycle passes longest along a removed face.
std::optional<GapSearch::Sides> GapSearch::SidesOf(const Cycle& cycle, int removed) const {
  std::map<int, std::pair<double, int>> longest;  // by region, with the place in its run
  for (int i = 0; i < int(cycle.regions.size()); i++)
    for (size_t k = 0; k < cycle.regions[i].run.size(); k++) {
      const TopoDS_Edge& edge = _Rim.Halves()[cycle.regions[i].run[k]].edge;
      if (_Rim.Across(edge, cycle.regions[i].face) != removed) continue;
      auto& [length, at] = longest[i];
      if (const double own = MeasureLength(edge).amount; own > length) length = own, at = int(k);
    }
  if (longest.size() < 2) return {};
  std::vector<std::pair<int, std::pair<double, int>>> sorted(longest.begin(), longest.end());
  std::ranges::stable_sort(sorted, [](auto& a, auto& b) { return a.second.first > b.second.first; });
  sorted.resize(2);
  std::ranges::sort(sorted);
  Sides sides;
  for (int i : {0, 1}) {
    sides.places[i] = {sorted[i].first, sorted[i].second.second};
    sides.length += sorted[i].second.first;
  }
  return sides;
}

bool GapSearch::Divide(std::vector<Cycle>& cycles, size_t at, std::pair<int, int> first, std::pair<int, int> second) {
  const auto [regions, fronts] = cycles[at];
  const auto across = FrontsAcross(regions[second.first], second.second, regions[first.first], first.second);
  if (!across) return false;
  const auto [arriving, leaving] = Parted(regions[first.first], first.second);
  const auto [ending, beginning] = Parted(regions[second.first], second.second);
  Cycle between{{leaving}, {}}, around{{beginning}, {}};
  const int n = int(regions.size());
  const auto add = [&](Cycle& to, int from, int end, const Region& last, const Front& front) {
    for (int i = from; i % n != end; i++) {
      to.fronts.push_back(fronts[i % n]);
      to.regions.push_back((i + 1) % n == end ? last : regions[(i + 1) % n]);
    }
    to.fronts.push_back(front);
  };
  add(between, first.first, second.first, ending, across->first);
  add(around, second.first, first.first, arriving, across->second);
  cycles[at] = between;
  cycles.push_back(around);
  return true;
}

}  // namespace kernel
