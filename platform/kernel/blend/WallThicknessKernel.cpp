#include "WallThicknessKernel.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <algorithm>

#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "HollowCoreKernel.h"
#include "ShapeQueriesKernel.h"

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
  for (int i = 1; i <= PLACES; i++) {
    const gp_Pnt place(from + size.Multiplied(gp_XYZ(Scattered(i, 2), Scattered(i, 3), Scattered(i, 5))));
    if (LocateInSolid(solid, place) < 0) places.push_back(place);
  }
  return places;
}

double DistanceTo(const TopoDS_Shape& faces, const gp_Pnt& place) {
  return NearestPoints(BRepBuilderAPI_MakeVertex(place).Shape(), faces).distance;
}

}  // namespace

bool IsHollow(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
              const std::vector<TopoDS_Face>& openings, double thickness) {
  constexpr double LEAST = 0.9, MOST = 4;  // of the thickness; sharp inner corners hold more
  if (MeasureVolume(solid).amount <= MeasureVolume(outcome).amount) return false;
  const auto isWithin = [](const TopoDS_Shape& shape, const gp_Pnt& point) { return LocateInSolid(shape, point) < 0; };
  const TopoDS_Shape closed = CompoundOf(walls), open = CompoundOf(openings);
  for (const TopoDS_Face& wall : walls) {
    const gp_Pnt2d middle = InnerParameter(wall);
    const auto behind = [&](double depth) {
      return PointAt(wall, middle).Translated(gp_Vec(OutwardNormal(wall, middle)) * -depth);
    };
    if (!isWithin(outcome, behind(thickness / 2)) && isWithin(solid, behind(thickness / 2))) return false;
    // A thin limb can be left full.
    const gp_Pnt deep = behind(3 * thickness);
    if (isWithin(outcome, deep) && DistanceTo(closed, deep) > 2.9 * thickness) return false;
  }
  int filled = 0, empty = 0;  // places where there should be room
  for (const gp_Pnt& place : PlacesIn(solid)) {
    const double depth = DistanceTo(closed, place);
    const bool isFilled = isWithin(outcome, place);
    if (isFilled && depth > MOST * thickness) return false;
    // The room goes out beside walls that end at an opening.
    if (!isFilled && depth < LEAST * thickness && (openings.empty() || DistanceTo(open, place) > 2 * thickness))
      return false;
    if (depth > 1.5 * thickness) ++(isFilled ? filled : empty);
  }
  return filled <= empty;
}

bool IsAllWall(const TopoDS_Shape& solid, double thickness) {
  const TopoDS_Shape walls = CompoundOf(FacesIn(solid));
  return std::ranges::all_of(PlacesIn(solid),
                             [&](const gp_Pnt& place) { return DistanceTo(walls, place) <= thickness; });
}

}  // namespace kernel
