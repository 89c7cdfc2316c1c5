#include "WallThicknessKernel.h"

#include <TopoDS_Solid.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "HollowCoreKernel.h"
#include "OneSurface.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double LEAST = 0.9;  // of the thickness

// What lies that close to the border of a wall may count as lying on it.
double Near(double thickness) {
  return std::min(LengthTolerance, (1 - LEAST) * thickness / 2);
}

// Part of the digits of a number behind the point, in reverse: they fill a room evenly, in the same order every time.
double Scattered(int number, int base) {
  double place = 0, share = 1;
  for (; number > 0; number /= base) place += (share /= base) * (number % base);
  return place;
}

// Whoever tells where places lie begins with the first face each time. That takes long where it bears letters, or is
// a sliver.
TopoDS_Shape SimplestFirst(const TopoDS_Shape& solid) {
  std::vector<std::pair<double, TopoDS_Face>> faces;
  for (const TopoDS_Face& it : EachFace(solid)) {
    const TopTools_IndexedMapOfShape edges = CellsIn(it, TopAbs_EDGE);
    faces.push_back({-MeasureArea(it).amount / edges.Extent(), it});
  }
  std::ranges::stable_sort(faces, {}, &std::pair<double, TopoDS_Face>::first);
  TopoDS_Shell skin;
  TopoDS_Solid sorted;
  BRep_Builder().MakeShell(skin);
  BRep_Builder().MakeSolid(sorted);
  for (const auto& [order, face] : faces) BRep_Builder().Add(skin, face);
  BRep_Builder().Add(sorted, skin);
  return sorted;
}

// Places all over a solid, in the same order every time.
std::vector<gp_Pnt> PlacesIn(const TopoDS_Shape& solid) {
  constexpr int PLACES = 120;
  const Bnd_Box box = BoxOf(solid);
  const gp_XYZ from = box.CornerMin().XYZ(), size = box.CornerMax().XYZ() - from;
  std::vector<gp_Pnt> places;
  SolidLocator locator(SimplestFirst(solid));
  for (int i = 1; i <= PLACES; i++) {
    const gp_Pnt place(from + size.Multiplied(gp_XYZ(Scattered(i, 2), Scattered(i, 3), Scattered(i, 5))));
    if (locator.Locate(place) < 0) places.push_back(place);
  }
  return places;
}

gp_Pnt Behind(const TopoDS_Face& wall, double depth) {
  const gp_Pnt2d middle = InnerParameter(wall);
  return PointAt(wall, middle).Translated(gp_Vec(OutwardNormal(wall, middle)) * -depth);
}

// Walls that an inner side comes too close to. Where they end, at openings, it may. Where rounds of different sizes
// meet in a corner, the patches inside and outside are no exact parallels.
TopTools_IndexedMapOfShape ThinWalls(const TopoDS_Shape& outcome, const std::vector<TopoDS_Face>& walls,
                                     const std::vector<TopoDS_Face>& openings, double least) {
  constexpr double LEAST_AT_PATCHES = 0.8;  // of what is asked of others
  const DepthGauge closed(walls);
  const std::vector<TopoDS_Edge> ends = FreeEdges(CompoundOf(walls));
  const auto isAtEnd = [&](const gp_Pnt& point) {
    return std::ranges::any_of(
        ends, [&](const TopoDS_Edge& end) { return ProjectOnEdge(end, point).distance < LengthTolerance; });
  };
  TopTools_IndexedMapOfShape thin;
  // Whether it lies inside.
  const auto check = [&](const gp_Pnt& place, double enough) {
    const auto foot = closed.Nearest(place);
    if (foot.distance <= LengthTolerance) return false;
    if (foot.distance < enough && !isAtEnd(foot.point)) thin.Add(foot.face);
    return true;
  };
  for (const TopoDS_Face& face : FacesIn(outcome)) {
    if (HasSurfaceOf(openings, face)) continue;
    const double atPatches = LEAST_AT_PATCHES * least;
    if (!check(InnerPoint(face), FormOf(face).kind == SurfaceKind::Free ? atPatches : least)) continue;
    for (const TopoDS_Edge& edge : EachEdge(face))  // a patch may begin there
      for (const double share : {0., 0.5, 1.}) check(PointAt(edge, share), atPatches);
  }
  return thin;
}

// Whether the room reaches an opening: behind some place of it all is empty, down to where that lies as deep as the
// walls are thick. Where these meet over an opening nothing comes out there, or a groove that ends before the room.
bool LeadsInside(const TopoDS_Face& opening, SolidLocator& hollow, const DepthGauge& closed, double thickness) {
  constexpr int PLACES = 8, STEPS = 10;  // along each side, and as deep as the thickness
  std::vector<gp_Pnt2d> places = FaceRange(opening).Spread(PLACES);
  places.push_back(InnerParameter(opening));
  return std::ranges::any_of(places, [&](const gp_Pnt2d& at) {
    if (LocateInFace(opening, at) >= 0) return false;
    const gp_Vec inwards = -gp_Vec(OutwardNormal(opening, at));
    for (int step = 0; step <= STEPS; step++) {  // from right behind the opening on: the room can be shallow
      const gp_Pnt place = PointAt(opening, at).Translated(inwards * (thickness * (step + 0.1) / STEPS));
      if (hollow.Locate(place, Near(thickness)) <= 0) return false;
      if (closed.At(place, thickness) >= LEAST * thickness) return true;
    }
    return false;
  });
}

}  // namespace

std::vector<TopoDS_Face> FaultyWalls(const TopoDS_Shape& outcome, const TopoDS_Shape& solid,
                                     const std::vector<TopoDS_Face>& walls, const std::vector<TopoDS_Face>& openings,
                                     double thickness) {
  SolidLocator full(SimplestFirst(solid)), hollow(SimplestFirst(outcome));
  const TopTools_IndexedMapOfShape thin = ThinWalls(outcome, walls, openings, LEAST * thickness);
  const double near = Near(thickness);
  std::vector<TopoDS_Face> faulty;
  for (const TopoDS_Face& wall : walls)
    if (const gp_Pnt within = Behind(wall, LEAST * thickness);
        thin.Contains(wall) || (hollow.Locate(within, near) >= 0 && full.Locate(within) < 0))
      faulty.push_back(wall);
  return faulty;
}

bool IsHollowedRight(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
                     const std::vector<TopoDS_Face>& openings, double thickness) {
  constexpr double MOST = 4;  // of the thickness; sharp inner corners hold more
  if (MeasureVolume(solid).amount <= MeasureVolume(outcome).amount) return false;
  if (!FaultyWalls(outcome, solid, walls, openings, thickness).empty()) return false;
  const DepthGauge closed(walls), open(openings);
  SolidLocator hollow(SimplestFirst(outcome));
  for (const TopoDS_Face& face : FacesIn(solid))  // there they are turned as they should be
    if (HasCell(openings, face) && !LeadsInside(face, hollow, closed, thickness)) return false;
  for (const TopoDS_Face& wall : walls)  // a thin limb can be left full
    if (const gp_Pnt deep = Behind(wall, 3 * thickness); hollow.Locate(deep) < 0 && closed.At(deep) > 2.9 * thickness)
      return false;
  int filled = 0, empty = 0;  // places where there should be room
  for (const gp_Pnt& place : PlacesIn(solid)) {
    const double depth = closed.At(place);
    const bool isFilled = hollow.Locate(place, Near(thickness)) < 0;
    if (isFilled && depth > MOST * thickness) return false;
    // The room goes out beside walls that end at an opening.
    if (!isFilled && depth < LEAST * thickness && open.At(place) > 2 * thickness) return false;
    if (depth > 1.5 * thickness) ++(isFilled ? filled : empty);
  }
  return filled <= empty;
}

bool HasRoomWithin(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls, double thickness) {
  constexpr double HOPEFUL = 0.6;  // of the thickness: few places lie right in the middle of a narrow room
  const DepthGauge closed(walls);
  SolidLocator full(SimplestFirst(solid));
  const auto hasRoomBehind = [&](const TopoDS_Face& wall) {
    const gp_Pnt place = Behind(wall, thickness);
    return full.Locate(place) < 0 && closed.At(place, thickness) > LEAST * thickness;
  };
  const auto isDeep = [&](const gp_Pnt& place) { return closed.At(place) > HOPEFUL * thickness; };
  return std::ranges::any_of(walls, hasRoomBehind) || std::ranges::any_of(PlacesIn(solid), isDeep);
}

bool IsAllWall(const TopoDS_Shape& solid, double thickness) {
  const DepthGauge walls(FacesIn(solid));
  return std::ranges::all_of(PlacesIn(solid), [&](const gp_Pnt& place) { return walls.At(place) <= thickness; });
}

}  // namespace kernel
