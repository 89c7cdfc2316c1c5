/*
 * Looks for one plane that parts a volume whose walls have openings or filled-in prints, and
 * returns it as a cutter. MakeOpeningsCutter first collects the openings of the flat walls, then
 * looks for a gap between two places whose openings do not go together, and only without such a
 * gap for a level below a print. Both searches start from the same lower limit and raise their own
 * copy with each better find, so the widest gap or the greatest depth wins.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "GlobalCuts.h"
#include "ZavTolerance.h"
#include "ZavfynSweepableElementContext.h"

namespace {

struct Reach {  // along a direction
  double from = 0, to = 0;
};

// An inner border of a flat wall, or the one to a smaller face in the same plane.
struct Opening {
  const ZavFace* wall;
  ZavMathPlane plane;  // looks out of the material
  ZavListPtrZavEdge border;
  bool isPrinted;  // something stood there that was cut off: a face in the same plane fills it
};

// Loop 1 is the outer border: there each edge with a smaller coplanar face beside it gives an
// opening of its own, with that single edge as border. Comparing the areas lets only the larger of
// the two faces report it. Loops from 2 on are holes, and each gives one opening with its whole
// border; the neighbour at its first edge decides whether it is printed.
std::vector<Opening> FindOpenings(const ZavBody& volume) {
  std::vector<Opening> openings;
  ZavListPtrZavFace faces;
  volume.GetAllFaces(faces);
  for (const ZavFace* face : faces) {
    ZavMathPlane plane;
    ZavMathVector outwards;
    // The direction comes from the volume, as the plane of a surface alone does not tell on which
    // side the material is.
    if (!face->GetSurface()->GetPlane(plane) || !volume.GetOutwardNormal(face, face->GetInnerParam(), outwards))
      continue;
    ZavListPtrZavEdge outer;
    face->GetLoopEdges(1, outer);
    for (ZavEdge* edge : outer)
      if (const ZavFace* beside = volume.GetAdjacentFace(face, edge);
          beside && beside->GetSurface()->IsSameAs(face->GetSurface()) && beside->GetArea() < face->GetArea())
        openings.push_back({face, ZavMathPlane(plane.GetOrigin(), outwards), {edge}, true});
    for (int loop = 2; loop <= face->GetNbLoops(); ++loop) {
      ZavListPtrZavEdge edges;
      face->GetLoopEdges(loop, edges);
      const ZavFace* inside = volume.GetAdjacentFace(face, edges[1]);
      const bool isPrinted = inside && inside->GetSurface()->IsSameAs(face->GetSurface());
      openings.push_back({face, ZavMathPlane(plane.GetOrigin(), outwards), edges, isPrinted});
    }
  }
  return openings;
}

// --- Between openings -------------------------------------------------------------------------------------------

bool GetDirection(const ZavEdge& edge, ZavMathDirection& direction) {
  ZavMathLine line;
  if (!edge.GetCurve() || !edge.GetCurve()->GetLine(line)) return false;
  direction = line.GetDirection();
  return true;
}

// What lies within the volume along a direction, in places that do not touch each other. Edges that run that way and
// those at its ends are none.
std::vector<Reach> FindPlaces(const ZavListPtrZavEdge& edges, const ZavMathDirection& along) {
  const double resolution = ZavGetDefaultTolerance().GetResolution();
  std::vector<Reach> reaches, places;
  for (const ZavEdge* edge : edges) {
    Reach reach;
    ZavMathDirection own;
    if (edge->GetExtentAlong(along, reach.from, reach.to) && !(GetDirection(*edge, own) && own.IsParallel(along)))
      reaches.push_back(reach);
  }
  std::sort(reaches.begin(), reaches.end(), [](const Reach& a, const Reach& b) { return a.from < b.from; });
  for (const Reach& reach : reaches) {
    // Reaches come sorted by start, so one that begins more than the resolution behind the last
    // place opens a new one, and others only extend it. With 0..0, 40..55, 50..60 and 100..100 the
    // places are 0..0, 40..60 and 100..100; the flat ones at both ends go below, which leaves
    // 40..60.
    if (places.empty() || reach.from > places.back().to + resolution) places.push_back(reach);
    places.back().to = std::max(places.back().to, reach.to);
  }
  if (!places.empty() && places.front().to - places.front().from < resolution) places.erase(places.begin());
  if (!places.empty() && places.back().to - places.back().from < resolution) places.pop_back();
  return places;
}

bool Holds(const Reach& place, const Opening& opening, const ZavMathDirection& along) {
  return std::any_of(opening.border.begin(), opening.border.end(), [&](const ZavEdge* edge) {
    Reach own;
    return edge->GetExtentAlong(along, own.from, own.to) && place.from <= own.to && place.to >= own.from;
  });
}

// Whether two places hold openings that lead different ways, or a print and anything else.
bool AreAtOdds(const Reach& a, const Reach& b, const std::vector<Opening>& openings, const ZavMathDirection& along) {
  // An opening may be in both lists, or in neither. Unless just one side has a print, it takes two
  // openings whose normals are not parallel, so an empty place is at odds only with one that holds
  // a print.
  std::vector<const Opening*> inA, inB;
  for (const Opening& opening : openings) {
    if (Holds(a, opening, along)) inA.push_back(&opening);
    if (Holds(b, opening, along)) inB.push_back(&opening);
  }
  const auto isPrinted = [](const Opening* opening) { return opening->isPrinted; };
  if (std::any_of(inA.begin(), inA.end(), isPrinted) != std::any_of(inB.begin(), inB.end(), isPrinted)) return true;
  return std::any_of(inA.begin(), inA.end(), [&](const Opening* ofA) {
    return std::any_of(inB.begin(), inB.end(),
                       [&](const Opening* ofB) { return !ofA->plane.GetNormal().IsParallel(ofB->plane.GetNormal()); });
  });
}

// In the middle of the widest gap between two such places.
std::optional<ZavMathPlane> FindPlaneBetween(const std::vector<Opening>& openings, const ZavBody& volume,
                                             double narrowest) {
  std::optional<ZavMathPlane> best;
  ZavListPtrZavEdge all;
  volume.GetAllEdges(all);
  std::vector<ZavMathDirection> tried;
  for (const Opening& opening : openings) {
    ZavListPtrZavEdge border;
    opening.wall->GetLoopEdges(1, border);
    for (const ZavEdge* edge : border) {
      ZavMathDirection along;
      if (!GetDirection(*edge, along) ||
          std::any_of(tried.begin(), tried.end(), [&](const auto& one) { return one.IsParallel(along); }))
        continue;
      tried.push_back(along);
      const std::vector<Reach> places = FindPlaces(all, along);
      for (std::size_t i = 1; i < places.size(); ++i) {
        const double gap = places[i].from - places[i - 1].to;
        // Raising the limit to the gap found means that a later one has to be wider, not just as
        // wide. Places 10..30 and 50..70 leave a gap of 20, and the plane goes through 50 - 20 / 2
        // = 40, counted from the origin.
        if (gap <= narrowest || !AreAtOdds(places[i - 1], places[i], openings, along)) continue;
        narrowest = gap;
        best = ZavMathPlane(ZavMathPoint() + along * (places[i].from - gap / 2), along);
      }
    }
  }
  return best;
}

// --- Below the print --------------------------------------------------------------------------------------------

// How far the volume goes straight on below a wall. Not above 0 where it also reaches beyond the wall.
double GetFreeDepth(const Opening& print, const ZavListPtrZavEdge& edges) {
  const ZavMathDirection inwards(-print.plane.GetNormal());
  const double resolution = ZavGetDefaultTolerance().GetResolution();
  double begin = 0, from = 0, to = 0, depth = 0;
  bool isFirst = true;
  if (!print.wall->GetExtentAlong(inwards, begin, to)) return 0;
  for (const ZavEdge* edge : edges) {
    if (!edge->GetExtentAlong(inwards, from, to)) return 0;
    // An edge that starts at the wall counts by its far end, another by its near end. With the
    // wall at 5, an edge 5..25 gives 20 and one at 12..12 gives 7, so the depth is 7; an edge 0..5
    // lies in front of the wall and gives -5, which rules the print out.
    const double next = (std::abs(from - begin) > resolution ? from : to) - begin;
    if (std::abs(next) < resolution) continue;
    depth = isFirst ? next : std::min(depth, next);
    isFirst = false;
  }
  return depth;
}

std::optional<ZavMathPlane> FindPlaneBelow(const std::vector<Opening>& openings, const ZavBody& volume,
                                           double shallowest) {
  std::optional<ZavMathPlane> best;
  ZavListPtrZavEdge edges;
  volume.GetAllEdges(edges);
  for (const Opening& print : openings) {
    const double depth = print.isPrinted ? GetFreeDepth(print, edges) : 0;
    if (depth <= shallowest) continue;
    shallowest = depth;
    // Halfway down, so that the plane touches neither the print nor the next level below.
    best = ZavMathPlane(print.plane.GetOrigin() - print.plane.GetNormal() * (depth / 2), print.plane.GetNormal());
  }
  return best;
}

}  // namespace

ZavBody* MakeOpeningsCutter(ZavfynSweepableElementContext& elements, CutterMaker& maker) {
  constexpr double Narrowest = 0.01;  // of the volume's size
  const ZavBody& volume = *elements.GetBody();
  const std::vector<Opening> openings = FindOpenings(volume);
  std::optional<ZavMathPlane> plane = FindPlaneBetween(openings, volume, Narrowest * maker.GetReach());
  if (!plane) plane = FindPlaneBelow(openings, volume, Narrowest * maker.GetReach());
  return plane ? maker.Finish(maker.MakePlane(*plane), {}) : nullptr;
}
