/*
 * Finds where lines cross the faces of a shape, using a box and an intersector prepared once per
 * face, which RaysThrough keeps for each solid.
 */
#include "RaysKernel.h"

#include <BRepBndLib.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "WorkTask.h"

inline namespace kernel {

Rays::Rays(const TopoDS_Shape& shape) {
  for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& face = TopoDS::Face(it.Current());
    Face& one = _Faces.emplace_back();
    BRepBndLib::Add(face, one.box, false);
    one.crossings = std::make_unique<IntCurvesFace_Intersector>(face, 1e-7);
  }
}

std::vector<double> Rays::Cross(const gp_Lin& line, double from, double to) {
  constexpr double Same = 1e-6;  // both faces answer for a place on their edge
  std::vector<double> places;
  if (!(from < to)) return places;
  for (const Face& face : _Faces) {
    if (face.box.IsOut(line)) continue;
    // The results stay in the intersector of the face, so calls on one shared Rays must not
    // overlap.
    face.crossings->Perform(line, from, to);
    for (int i = 1; face.crossings->IsDone() && i <= face.crossings->NbPnt(); ++i)
      places.push_back(face.crossings->WParameter(i));
  }
  std::sort(places.begin(), places.end());
  // Needs sorted places and compares with the last one kept: 0, 0.8e-6 and 1.6e-6 leave 0 and
  // 1.6e-6.
  places.erase(std::unique(places.begin(), places.end(), [](double a, double b) { return b - a <= Same; }),
               places.end());
  return places;
}

std::shared_ptr<Rays> RaysThrough(const TopoDS_Shape& solid) {
  const WorkTask task = WorkTask("RaysThrough") << solid;
  // The cast is unchecked: only Rays may be kept under this task.
  auto rays = std::static_pointer_cast<Rays>(task.Kept());
  if (!rays) task.Keep(rays = std::make_shared<Rays>(solid));
  return rays;
}

}  // namespace kernel
