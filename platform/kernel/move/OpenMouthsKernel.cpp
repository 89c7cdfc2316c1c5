/*
 * Cuts columns out of added space where it would close a hole or pocket in a flat face that does
 * not change. Inner borders are tested from cheap to costly: whether boxes touch, whether the
 * walls go down, whether the space begins right above, and last whether a column raised from the
 * border meets the solid. The tests look at the space as it came in, while the cuts add up in the
 * result.
 */
#include "OpenMouthsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

bool IsWayOut(const TopoDS_Shape& column, const TopoDS_Shape& solid) {
  // Where both only touch, the common part has no solid, so a column that just grazes a wall still
  // counts as free.
  return !TopExp_Explorer(Boolean(BooleanKind::Intersection, column, solid).shape, TopAbs_SOLID).More();
}

namespace {

// Whether the solid is hollow beyond a border inside a flat face.
bool IsMouth(const FaceGraph& graph, int face, const TopoDS_Shape& border, const gp_Dir& up) {
  const gp_Pnt level = PointAt(graph.Face(face), InnerParameter(graph.Face(face)));
  for (TopoDS_Iterator edge(border); edge.More(); edge.Next()) {
    const int wall = graph.Across(graph.FindLink(edge.Value()), face);
    if (wall < 0) return false;
    const gp_Pnt beyond = PointAt(graph.Face(wall), InnerParameter(graph.Face(wall)));
    // With the face at height 10, a wall whose inner point is at 6 gives -4 and goes down; one at
    // 13 gives 3 and belongs to something that stands on the face.
    if (gp_Vec(level, beyond) * gp_Vec(up) > -LengthTolerance) return false;
  }
  return true;
}

// Whether the space begins right on the face, somewhere beside a border.
bool CoversSome(SolidLocator& space, const TopoDS_Shape& border, const gp_Dir& up) {
  // Right on the face, the places could lie on the skin of the space instead of in it.
  constexpr double Above = 10 * LengthTolerance;
  constexpr int Places = 32;
  for (TopoDS_Iterator it(border); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
    for (int i = 1; i < Places; i++) {
      const gp_Pnt at = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, double(i) / Places));
      if (space.Locate(at.Translated(gp_Vec(up) * Above)) < 0) return true;
    }
  }
  return false;
}

}  // namespace

KernelResult WithMouthsOpen(const TopoDS_Shape& space, const TopoDS_Shape& solid, const FaceChanges& changes) {
  const FaceGraph graph(solid);
  const Bnd_Box room = BoxOf(space);
  // Longer than either diagonal, as 50 for 30 and 40, so that a column passes through all of the
  // space and the solid above the face.
  const double height = std::sqrt(BoxOf(solid).SquareExtent() + room.SquareExtent());
  SolidLocator inSpace(space);
  KernelResult open;
  open.shape = space;
  for (int index = 0; index < graph.NbFaces(); ++index) {
    const TopoDS_Face& face = graph.Face(index);
    // A face that is not found among the changes counts as unchanged.
    const int known = changes.graph.FindFace(face);
    if (face.NbChildren() < 2 || (known >= 0 && changes.Of(known)) || FormOf(face).kind != SurfaceKind::Plane ||
        BoxOf(face).IsOut(room))
      continue;
    const gp_Dir up = OutwardNormal(face, InnerParameter(face));
    const TopoDS_Wire outline = BRepTools::OuterWire(face);
    for (TopoDS_Iterator border(face); border.More(); border.Next()) {
      if (border.Value().IsSame(outline) || BoxOf(border.Value()).IsOut(room) ||
          !IsMouth(graph, index, border.Value(), up) || !CoversSome(inSpace, border.Value(), up))
        continue;
      // An inner border runs round the other way than an outline; the last argument makes the face
      // cover what the border encloses, not the plane around it.
      const TopoDS_Face mouth = BRepBuilderAPI_MakeFace(FormOf(face).frame, TopoDS::Wire(border.Value()), true);
      const TopoDS_Shape column = BRepPrimAPI_MakePrism(mouth, gp_Vec(up) * height).Shape();
      if (IsWayOut(column, solid)) open.Then(Boolean(BooleanKind::Difference, open.shape, column));
    }
  }
  return open;
}

}  // namespace kernel
