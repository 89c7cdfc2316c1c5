#include "SolidLocator.h"

#include <BRepBuilderAPI_MakeVertex.hxx>

#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

// The kernel's classifier goes through all edges for each point, and its answer can depend on the points before. A ray
// tells as much from the few faces that it meets, where it runs clearly through each of them; else another one does.
int SolidLocator::Locate(const gp_Pnt& point, double tolerance) {
  if (_Box.IsVoid()) Prepare();
  Bnd_Box place(point, point);
  place.Enlarge(tolerance);
  if (_Box.IsOut(place)) return 1;
  for (const Wall& wall : _Walls)
    if (!wall.box.IsOut(place) && LocateInFace(wall.face, point, tolerance) <= 0) return 0;
  for (const gp_Dir& way : {gp_Dir(0.31, 0.17, 0.94), gp_Dir(-0.83, 0.47, -0.29), gp_Dir(0.23, -0.91, 0.34)})
    if (const std::optional<int> side = LocateAlong({point, way})) return *side;
  if (!_Classifier) _Classifier.emplace(_Solid);
  _Classifier->Perform(point, tolerance);
  return _Classifier->State() == TopAbs_IN ? -1 : _Classifier->State() == TopAbs_ON ? 0 : 1;
}

void SolidLocator::Prepare() {
  for (const TopoDS_Face& face : EachFace(_Solid)) {
    _Walls.push_back({face, WideBoxOf(face), {}});
    _Box.Add(_Walls.back().box);
  }
}

// Nothing where the ray touches a face or a border, or the faces don't part inside from outside.
std::optional<int> SolidLocator::LocateAlong(const gp_Lin& ray) {
  constexpr double Flattest = 0.02;
  std::vector<std::pair<double, bool>> crossings;  // where, and whether it leaves the material
  for (Wall& wall : _Walls) {
    if (wall.box.IsOut(ray)) continue;
    if (!wall.crossings) wall.crossings = std::make_unique<IntCurvesFace_Intersector>(wall.face, LengthTolerance);
    wall.crossings->Perform(ray, 0, RealLast());
    if (!wall.crossings->IsDone()) return {};
    for (int i = 1; i <= wall.crossings->NbPnt(); ++i) {
      const gp_Pnt2d at(wall.crossings->UParameter(i), wall.crossings->VParameter(i));
      const double turn = OutwardNormal(wall.face, at) * ray.Direction();
      if (wall.crossings->State(i) != TopAbs_IN || std::abs(turn) < Flattest) return {};
      crossings.push_back({wall.crossings->WParameter(i), turn > 0});
    }
  }
  std::ranges::sort(crossings);
  for (size_t i = 0; i < crossings.size(); ++i)
    if (crossings[i].second != ((crossings.size() - i) % 2 == 1)) return {};
  return crossings.size() % 2 == 1 ? -1 : 1;
}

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
