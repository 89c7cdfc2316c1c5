#include "WallThicknessKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRep_Builder.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <algorithm>

#include "FaceGraph.h"
#include "HollowCoreKernel.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

namespace {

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
  for (TopExp_Explorer it(solid, TopAbs_FACE); it.More(); it.Next()) {
    TopTools_IndexedMapOfShape edges;
    TopExp::MapShapes(it.Current(), TopAbs_EDGE, edges);
    faces.push_back({-MeasureArea(it.Current()).amount / edges.Extent(), TopoDS::Face(it.Current())});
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

// Tells how far places lie from faces: most of them are too far away to be asked.
class DepthGauge {
 public:
  explicit DepthGauge(const std::vector<TopoDS_Face>& faces) {
    for (const TopoDS_Face& face : faces) _Faces.push_back({face, BoxOf(face)});
  }
  // Without faces, endless.
  double At(const gp_Pnt& place) const {
    const Bnd_Box point(place, place);
    std::vector<std::pair<double, size_t>> order;
    for (size_t i = 0; i < _Faces.size(); i++) order.push_back({_Faces[i].box.Distance(point), i});
    std::ranges::sort(order);
    double depth = RealLast();
    for (const auto& [least, i] : order) {
      if (least >= depth) break;
      depth = std::min(depth, DistanceTo(_Faces[i].face, place, depth));
    }
    return depth;
  }

 private:
  // What is no less than `most` need not be exact. The borders of a flat face, which may be those of letters, are asked
  // only where the place lies beside it.
  static double DistanceTo(const TopoDS_Face& face, const gp_Pnt& place, double most) {
    if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_Plane) {
      const gp_Pln plane = surface.Plane();
      const double distance = plane.Distance(place);
      const gp_Vec up = plane.Axis().Direction();
      if (distance >= most || LocateInFace(face, place.Translated(up * (gp_Vec(place, plane.Location()) * up))) < 0)
        return distance;
    }
    return NearestPoints(BRepBuilderAPI_MakeVertex(place).Shape(), face).distance;
  }

  struct Bounded {
    TopoDS_Face face;
    Bnd_Box box;
  };
  std::vector<Bounded> _Faces;
};

gp_Pnt Behind(const TopoDS_Face& wall, double depth) {
  const gp_Pnt2d middle = InnerParameter(wall);
  return PointAt(wall, middle).Translated(gp_Vec(OutwardNormal(wall, middle)) * -depth);
}

}  // namespace

std::vector<TopoDS_Face> WallsWithout(const TopoDS_Shape& outcome, const TopoDS_Shape& solid,
                                      const std::vector<TopoDS_Face>& walls, double thickness) {
  SolidLocator full(SimplestFirst(solid)), hollow(SimplestFirst(outcome));
  std::vector<TopoDS_Face> without;
  for (const TopoDS_Face& wall : walls)
    if (const gp_Pnt within = Behind(wall, thickness / 2); hollow.Locate(within) >= 0 && full.Locate(within) < 0)
      without.push_back(wall);
  return without;
}

bool IsHollow(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
              const std::vector<TopoDS_Face>& openings, double thickness) {
  constexpr double LEAST = 0.9, MOST = 4;  // of the thickness; sharp inner corners hold more
  if (MeasureVolume(solid).amount <= MeasureVolume(outcome).amount) return false;
  if (!WallsWithout(outcome, solid, walls, thickness).empty()) return false;
  SolidLocator hollow(SimplestFirst(outcome));
  const DepthGauge closed(walls), open(openings);
  for (const TopoDS_Face& wall : walls)  // a thin limb can be left full
    if (const gp_Pnt deep = Behind(wall, 3 * thickness);
        hollow.Locate(deep) < 0 && closed.At(deep) > 2.9 * thickness)
      return false;
  int filled = 0, empty = 0;  // places where there should be room
  for (const gp_Pnt& place : PlacesIn(solid)) {
    const double depth = closed.At(place);
    const bool isFilled = hollow.Locate(place) < 0;
    if (isFilled && depth > MOST * thickness) return false;
    // The room goes out beside walls that end at an opening.
    if (!isFilled && depth < LEAST * thickness && open.At(place) > 2 * thickness) return false;
    if (depth > 1.5 * thickness) ++(isFilled ? filled : empty);
  }
  return filled <= empty;
}

bool IsAllWall(const TopoDS_Shape& solid, double thickness) {
  const DepthGauge walls(FacesIn(solid));
  return std::ranges::all_of(PlacesIn(solid), [&](const gp_Pnt& place) { return walls.At(place) <= thickness; });
}

}  // namespace kernel
