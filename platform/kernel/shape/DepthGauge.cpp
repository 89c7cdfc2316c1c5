#include "DepthGauge.h"

#include <BRepBuilderAPI_MakeVertex.hxx>

#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// What is no less than `most` need not be exact. The borders of a flat face, which may be those of letters, are asked
// only where the place lies beside it.
DepthGauge::Foot FootOn(const TopoDS_Face& face, const gp_Pnt& place, double most) {
  if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_Plane) {
    const gp_Pln plane = surface.Plane();
    const gp_Vec up = plane.Axis().Direction();
    const DepthGauge::Foot foot{plane.Distance(place), place.Translated(up * (gp_Vec(place, plane.Location()) * up)),
                                face};
    if (foot.distance >= most || LocateInFace(face, foot.point) < 0) return foot;
  }
  const auto nearest = NearestPoints(BRepBuilderAPI_MakeVertex(place).Shape(), face);
  return {nearest.distance, nearest.onSecond, face};
}

}  // namespace

DepthGauge::DepthGauge(const std::vector<TopoDS_Face>& faces) {
  for (const TopoDS_Face& face : faces) _Faces.push_back({face, BoxOf(face)});
}

DepthGauge::Foot DepthGauge::Nearest(const gp_Pnt& place, double most) const {
  const Bnd_Box point(place, place);
  std::vector<std::pair<double, size_t>> order;
  for (size_t i = 0; i < _Faces.size(); i++)
    if (const double least = _Faces[i].box.Distance(point); least < most) order.push_back({least, i});
  std::ranges::sort(order);
  Foot nearest{most, {}, {}};
  for (const auto& [least, i] : order) {
    if (least >= nearest.distance) break;
    if (const Foot foot = FootOn(_Faces[i].face, place, nearest.distance); foot.distance < nearest.distance)
      nearest = foot;
  }
  return nearest;
}

}  // namespace kernel
