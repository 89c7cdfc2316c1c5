#include "SolidLocator.h"

#include "KernelBasics.h"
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
  for (TopExp_Explorer it(_Solid, TopAbs_FACE); it.More(); it.Next()) {
    _Walls.push_back({TopoDS::Face(it.Current()), WideBoxOf(it.Current()), {}});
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

}  // namespace kernel
