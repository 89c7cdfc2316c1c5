/*
 * Splits faces that carry a seam and edges that end where they start, and keeps a history from the
 * old cells to the new ones. ToSolid first picks or builds a solid and turns it right side out,
 * then passes it to ToNormalForm. That runs two dividers in turn, the second on whatever the first
 * has left. Both go through Divide, which widens the tolerances of new edges and notes the
 * replacements.
 */
#include "NormalFormKernel.h"

#include <BRepClass3d_SolidClassifier.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Precision.hxx>
#include <ShapeAnalysis_Edge.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeUpgrade_ShapeDivideClosed.hxx>
#include <ShapeUpgrade_ShapeDivideClosedEdges.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

namespace {

// A degenerate edge, as at the tip of a cone, has one vertex at both ends too, but no curve that
// could be split.
bool IsClosedEdge(const TopoDS_Edge& edge) {
  return !BRep_Tool::Degenerated(edge) && TopExp::FirstVertex(edge).IsSame(TopExp::LastVertex(edge));
}

// Whether an edge lies twice on the face.
bool HasSeam(const TopoDS_Face& face) {
  // The map ignores orientation: the seam of a cylinder side comes once forward and once reversed,
  // and the second time it is not added.
  TopTools_MapOfShape seen;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (!seen.Add(edge.Current())) return true;
  return false;
}

bool HasClosedFace(const TopoDS_Shape& shape) {
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (HasSeam(TopoDS::Face(face.Current()))) return true;
  return false;
}

bool HasClosedEdge(const TopoDS_Shape& shape) {
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    if (IsClosedEdge(TopoDS::Edge(edge.Current()))) return true;
  return false;
}

// What the context of a dividing tool put in place of each face, edge and vertex of `before`.
void NoteReplacements(const TopoDS_Shape& before, const Handle(ShapeBuild_ReShape)& context, BRepTools_History& history) {
  for (TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) {
    TopTools_IndexedMapOfShape shapes;
    TopExp::MapShapes(before, type, shapes);
    for (int i = 1; i <= shapes.Extent(); ++i) {
      const TopoDS_Shape& old = shapes(i);
      TopoDS_Shape next = context->Apply(old);
      if (next.IsNull()) history.Remove(old);
      // A cell that comes back as itself was not touched and gets no entry.
      if (next.IsNull() || next.IsSame(old)) continue;
      // The replacement may be a container with several pieces, and each piece needs an entry of
      // its own.
      for (TopExp_Explorer image(next, type); image.More(); image.Next()) history.AddModified(old, image.Current());
    }
  }
}

// Pieces of an approximated edge can stray from their faces further than their tolerances, and those of their ends, say.
void AdmitDeviations(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  TopTools_IndexedMapOfShape known, edges;
  TopExp::MapShapes(before, TopAbs_EDGE, known);
  TopExp::MapShapes(after, TopAbs_EDGE, edges);
  for (int i = 1; i <= edges.Extent(); i++)
    if (!known.Contains(edges(i))) AdmitDeviation(TopoDS::Edge(edges(i)));
}

template <class Divider>
KernelResult Divide(const TopoDS_Shape& shape) {
  KernelResult result;
  Divider divider(shape);
  divider.SetNbSplitPoints(1);
  divider.SetSurfaceSegmentMode(false);
  // Without a division the input goes back as the same object, with nothing noted.
  if (!divider.Perform()) {
    result.shape = shape;
    return result;
  }
  result.shape = divider.Result();
  AdmitDeviations(shape, result.shape);
  NoteReplacements(shape, divider.GetContext(), *result.history);
  return result;
}

// A single solid is taken out of its container, while two or more leave the shape as it came.
// Without a solid the first shell is wrapped into one, provided that it is closed.
TopoDS_Shape TheSolid(const TopoDS_Shape& shape) {
  if (shape.IsNull()) throw KernelFailure("There is no shape.");
  TopExp_Explorer solids(shape, TopAbs_SOLID);
  if (solids.More()) {
    TopoDS_Shape first = solids.Current();
    solids.Next();
    return solids.More() ? shape : first;
  }
  TopExp_Explorer shells(shape, TopAbs_SHELL);
  if (!shells.More() || !BRep_Tool::IsClosed(shells.Current())) throw KernelFailure("The shape holds no closed solid.");
  TopoDS_Solid solid;
  BRep_Builder().MakeSolid(solid);
  BRep_Builder().Add(solid, shells.Current());
  return solid;
}

}  // namespace

void AdmitDeviation(const TopoDS_Edge& edge) {
  if (BRep_Tool::Degenerated(edge)) return;
  double deviation = 0;
  ShapeAnalysis_Edge().CheckSameParameter(edge, deviation);
  deviation *= 1.01;  // measured at some points only
  // These updates raise a tolerance but never lower it. The vertices follow because a vertex must
  // be at least as tolerant as its edges.
  BRep_Builder().UpdateEdge(edge, deviation);
  for (TopoDS_Iterator vertex(edge); vertex.More(); vertex.Next())
    BRep_Builder().UpdateVertex(TopoDS::Vertex(vertex.Value()), deviation);
}

KernelResult ToNormalForm(const TopoDS_Shape& shape) {
  KernelResult result;
  result.shape = shape;
  if (HasClosedFace(result.shape)) result.Then(Divide<ShapeUpgrade_ShapeDivideClosed>(result.shape));
  if (HasClosedEdge(result.shape)) result.Then(Divide<ShapeUpgrade_ShapeDivideClosedEdges>(result.shape));
  return result;
}

KernelResult ToSolid(const TopoDS_Shape& shape) {
  TopoDS_Shape solid = TheSolid(shape);
  if (solid.ShapeType() == TopAbs_SOLID) {
    // A point at infinity lies inside only when the faces look inwards; then the solid is
    // reversed. A container of several solids skips this test.
    BRepClass3d_SolidClassifier classifier(solid);
    classifier.PerformInfinitePoint(Precision::Confusion());
    if (classifier.State() == TopAbs_IN) solid.Reverse();
  }
  return ToNormalForm(solid);
}
