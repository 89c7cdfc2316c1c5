#include "SurroundingsKernel.h"

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <cmath>

inline namespace kernel {

// Followers find their place up to the last digits.
void AddPlaceTo(WorkTask& task, FaceChanges& changes, int face) {
  constexpr double SAME = LengthTolerance * 1e-5;
  const auto add = [&](double number) { task << std::round(number / SAME); };
  const Sheet& now = changes.SheetOf(face);
  for (const gp_Pnt2d& at : PlacesOn(changes.graph.Face(face))) {
    if (now.Type() == GeomAbs_Plane) {
      const gp_Ax1 axis = now.Adaptor().Plane().Axis();
      const gp_Pnt old = changes.OldSheetOf(face).Surface()->Value(at.X(), at.Y());
      add(gp_Vec(axis.Location(), old).Dot(axis.Direction()));
    } else {
      const gp_Pnt point = now.Surface()->Value(at.X(), at.Y());
      for (int axis : {1, 2, 3}) add(point.Coord(axis));
    }
  }
}

WorkTask TaskAround(std::string_view name, FaceChanges& changes, const std::set<int>& faces) {
  WorkTask task(name);
  task << changes.closesGaps;
  std::set<int> around, corners, borders;
  for (int face : faces)
    for (int link : changes.graph.LinksOf(face)) {
      task << changes.OldCurve(link).curve;
      corners.insert({changes.Link(link).start, changes.Link(link).end});
      for (const TopoDS_Vertex& end : changes.EndsOf(link))
        for (int border : changes.graph.LinksAt(end)) {
          borders.insert(border);
          around.insert({changes.Link(border).first, changes.Link(border).second});
        }
    }
  for (int corner : corners)
    for (int axis : {1, 2, 3}) task << changes.graph.PointOf(corner).Coord(axis);
  for (int border : borders) task << changes.IsSmooth(border);  // those that lead away may end elsewhere
  for (int face : around) {
    if (face < 0) continue;
    TopLoc_Location location;
    const TopoDS_Face& old = changes.graph.Face(face);
    const bool isGiven = faces.contains(face), isChanged = !isGiven && changes.Of(face);
    task << BRep_Tool::Surface(old, location) << location.Transformation() << isGiven << isChanged;
    if (isChanged) AddPlaceTo(task, changes, face);
  }
  return task;
}

std::vector<gp_Pnt2d> PlacesOn(const TopoDS_Face& face) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  std::vector<gp_Pnt2d> places;
  for (double u : {0.1, 0.3, 0.5, 0.7, 0.9})
    for (double v : {0.1, 0.3, 0.5, 0.7, 0.9}) places.emplace_back(u1 + u * (u2 - u1), v1 + v * (v2 - v1));
  return places;
}

}  // namespace kernel
