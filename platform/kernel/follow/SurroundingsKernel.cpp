/*
 * Describes faces and what lies around them as a row of rounded numbers, so that a task can be
 * compared by place. TaskAround enters points along the links of the given faces, then the
 * corners, the smoothness of all links that meet there, and the surfaces on both sides of those
 * links. Surfaces are told by where sample points lie, not by which object holds them.
 */
#include "SurroundingsKernel.h"

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <cmath>

inline namespace kernel {

namespace {

// Followers find their place up to the last digits.
void Add(WorkTask& task, double number) {
  constexpr double SAME = LengthTolerance * 1e-5;
  task << std::round(number / SAME);
}

void Add(WorkTask& task, const gp_Pnt& point) {
  for (int axis : {1, 2, 3}) Add(task, point.Coord(axis));
}

// Where a surface lies, whatever object it is, and however much of it the face needs. `face` has the same parameters.
void AddSurface(WorkTask& task, const Sheet& sheet, const TopoDS_Face& face) {
  constexpr double FAR = 1000;  // tells of the direction
  task << int(sheet.Type());
  if (sheet.Type() == GeomAbs_Plane) {
    const gp_Ax1 axis = sheet.Adaptor().Plane().Axis();
    // Four signed distances fix the plane and the way it faces, but not its origin: at z = 5 with
    // the normal up they are -5, -5, -5 and 995, wherever on the plane its location is.
    for (const gp_Pnt& point : {gp_Pnt(0, 0, 0), gp_Pnt(FAR, 0, 0), gp_Pnt(0, FAR, 0), gp_Pnt(0, 0, FAR)})
      Add(task, gp_Vec(axis.Location(), point).Dot(axis.Direction()));
  } else if (sheet.Type() <= GeomAbs_Torus) {
    for (double u : {0, 2, 4})
      for (double v : {0., FAR}) Add(task, sheet.Surface()->Value(u, v));
  } else {
    for (const gp_Pnt2d& at : PlacesOn(face)) {
      Add(task, sheet.Surface()->Value(at.X(), at.Y()));
      Add(task, at.X()), Add(task, at.Y());
    }
  }
}

}  // namespace

void AddPlaceTo(WorkTask& task, FaceChanges& changes, int face) {
  AddSurface(task, changes.SheetOf(face), changes.graph.Face(face));
}

WorkTask TaskAround(std::string_view name, FaceChanges& changes, const std::set<int>& faces) {
  WorkTask task(name);
  task << changes.closesGaps;
  std::set<int> around, corners, borders;
  for (int face : faces)
    for (int link : changes.graph.LinksOf(face)) {
      for (double fraction : {0.25, 0.5, 0.75}) Add(task, changes.OldPoint(link, fraction));
      corners.insert({changes.Link(link).start, changes.Link(link).end});
      for (const TopoDS_Vertex& end : changes.EndsOf(link))
        for (int border : changes.graph.LinksAt(end)) {
          borders.insert(border);
          around.insert({changes.Link(border).first, changes.Link(border).second});
        }
    }
  for (int corner : corners) Add(task, changes.graph.PointOf(corner));
  for (int border : borders) task << changes.IsSmooth(border);  // those that lead away may end elsewhere
  for (int face : around) {
    if (face < 0) continue;
    const bool isGiven = faces.contains(face), isChanged = !isGiven && changes.Of(face);
    AddSurface(task, changes.OldSheetOf(face), changes.graph.Face(face));
    // The second flag tells whether a new surface follows; a given face is entered only as it was,
    // even if it has changed.
    task << isGiven << isChanged;
    if (isChanged) AddPlaceTo(task, changes, face);
  }
  return task;
}

std::vector<gp_Pnt2d> PlacesOn(const TopoDS_Face& face) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  std::vector<gp_Pnt2d> places;
  // Keeps off the bounds: u from 0 to 10 gives 1, 3, 5, 7 and 9. The bounds form a rectangle, so a
  // place may fall into a hole or outside the outline.
  for (double u : {0.1, 0.3, 0.5, 0.7, 0.9})
    for (double v : {0.1, 0.3, 0.5, 0.7, 0.9}) places.emplace_back(u1 + u * (u2 - u1), v1 + v * (v2 - v1));
  return places;
}

}  // namespace kernel
