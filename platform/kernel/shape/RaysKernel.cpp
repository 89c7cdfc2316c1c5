#include "RaysKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <ElCLib.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "EditEffort.h"
#include "FlatRegionKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

Rays::Rays(const TopoDS_Shape& shape) {
  for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& face = TopoDS::Face(it.Current());
    Face& one = _Faces.emplace_back();
    one.box = WideBoxOf(face);
    one.crossings = std::make_unique<IntCurvesFace_Intersector>(face, 1e-7);
    const BRepAdaptor_Surface surface(face, false);
    const GeomAbs_SurfaceType type = surface.GetType();
    if (type == GeomAbs_Cylinder) one.straight = surface.Cylinder().Axis().Direction();
    if (type == GeomAbs_SurfaceOfExtrusion) one.straight = surface.Direction();
    one.cost = type <= GeomAbs_Torus ? 5e-6 : 5e-4;
    if (const SurfaceForm form = FormOf(face); form.kind == SurfaceKind::Plane)
      one.flat = std::make_unique<Face::Flat>(Face::Flat{form.frame, FlatRegion(face)});
  }
}

std::vector<double> Rays::Cross(const gp_Lin& line, double from, double to) {
  constexpr double Parallel = 1e-9;
  constexpr double Same = 1e-6;  // both faces answer for a place on their edge
  std::vector<double> places;
  if (!(from < to)) return places;
  for (const Face& face : _Faces) {
    if (face.box.IsOut(line)) continue;
    if (face.flat) {
      constexpr double Work = 5e-7;
      EditEffort::Spend(Work);
      const gp_Vec normal(face.flat->frame.Direction());
      const double turn = normal * gp_Vec(line.Direction());
      const double place = normal * gp_Vec(line.Location(), face.flat->frame.Location()) / turn;
      const int side = std::abs(turn) > SmoothAngle ? face.flat->region.Locate(ElCLib::Value(place, line)) : 0;
      if (side < 0 && place >= from && place <= to) places.push_back(place);
      if (side != 0) continue;  // on the border the kernel tells more exactly
    }
    if (face.straight && face.straight->IsParallel(line.Direction(), Parallel)) continue;
    EditEffort::Spend(face.cost);
    face.crossings->Perform(line, from, to);
    for (int i = 1; face.crossings->IsDone() && i <= face.crossings->NbPnt(); ++i)
      places.push_back(face.crossings->WParameter(i));
  }
  std::sort(places.begin(), places.end());
  places.erase(std::unique(places.begin(), places.end(), [](double a, double b) { return b - a <= Same; }),
               places.end());
  return places;
}

std::shared_ptr<Rays> RaysThrough(const TopoDS_Shape& solid) {
  const WorkTask task = WorkTask("RaysThrough") << solid;
  auto rays = std::static_pointer_cast<Rays>(task.Kept());
  if (!rays) task.Keep(rays = std::make_shared<Rays>(solid));
  return rays;
}

}  // namespace kernel
