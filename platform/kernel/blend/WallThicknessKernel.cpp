#include "WallThicknessKernel.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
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

// Places all over a solid, in the same order every time.
std::vector<gp_Pnt> PlacesIn(const TopoDS_Shape& solid) {
  constexpr int PLACES = 120;
  const Bnd_Box box = BoxOf(solid);
  const gp_XYZ from = box.CornerMin().XYZ(), size = box.CornerMax().XYZ() - from;
  std::vector<gp_Pnt> places;
  SolidLocator locator(solid);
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
    const TopoDS_Shape vertex = BRepBuilderAPI_MakeVertex(place).Shape();
    double depth = RealLast();
    for (const auto& [least, i] : order) {
      if (least >= depth) break;
      depth = std::min(depth, NearestPoints(vertex, _Faces[i].face).distance);
    }
    return depth;
  }

 private:
  struct Bounded {
    TopoDS_Face face;
    Bnd_Box box;
  };
  std::vector<Bounded> _Faces;
};

}  // namespace

bool IsHollow(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
              const std::vector<TopoDS_Face>& openings, double thickness) {
  constexpr double LEAST = 0.9, MOST = 4;  // of the thickness; sharp inner corners hold more
  if (MeasureVolume(solid).amount <= MeasureVolume(outcome).amount) return false;
  SolidLocator full(solid), hollow(outcome);
  const DepthGauge closed(walls), open(openings);
  for (const TopoDS_Face& wall : walls) {
    const gp_Pnt2d middle = InnerParameter(wall);
    const auto behind = [&](double depth) {
      return PointAt(wall, middle).Translated(gp_Vec(OutwardNormal(wall, middle)) * -depth);
    };
    if (hollow.Locate(behind(thickness / 2)) >= 0 && full.Locate(behind(thickness / 2)) < 0) return false;
    // A thin limb can be left full.
    const gp_Pnt deep = behind(3 * thickness);
    if (hollow.Locate(deep) < 0 && closed.At(deep) > 2.9 * thickness) return false;
  }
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
