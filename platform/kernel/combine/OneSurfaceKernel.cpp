/*
 * Lets faces that share a surface be changed as one and then gives them back as separate faces.
 * ChangeAsOneFace merges the skin, hands the result to the caller's function, runs the dividing
 * edges out to the new border and cuts along them. The edges are lengthened after the change,
 * since the new border decides how far they must go. One history joins the three steps.
 */
#include "OneSurfaceKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinsKernel.h"

inline namespace kernel {

TopoDS_Edge Lengthened(const TopoDS_Edge& edge, bool atStart, double length) {
  double range[2];
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, range[0], range[1]);
  if (IsFree(curve)) return edge;
  // On a reversed edge the start as oriented lies at the high end of the curve's range, so
  // range[1] moves instead of range[0].
  const bool first = atStart == (edge.Orientation() != TopAbs_REVERSED);
  gp_Pnt point;
  gp_Vec tangent;
  curve->D1(range[first ? 0 : 1], point, tangent);
  // Dividing by the tangent turns a length into a parameter step: on a circle of radius 5 a length
  // of 10 moves the parameter by 2. Where the speed varies it is an estimate.
  range[first ? 0 : 1] += (first ? -length : length) / tangent.Magnitude();
  const TopoDS_Vertex tip = BRepBuilderAPI_MakeVertex(curve->Value(range[first ? 0 : 1]));
  const TopoDS_Vertex start = first ? tip : TopExp::FirstVertex(edge), end = first ? TopExp::LastVertex(edge) : tip;
  return TopoDS::Edge(
      BRepBuilderAPI_MakeEdge(curve, start, end, range[0], range[1]).Edge().Oriented(edge.Orientation()));
}

// Where an end was on the border, and the skin has grown there, the edge runs on until it leaves the skin.
static TopoDS_Edge RunningOut(TopoDS_Edge edge, const TopoDS_Shape& before, const TopoDS_Shape& skin) {
  const TopoDS_Shape border = FreeBorder(skin).shape;
  const auto isOn = [](const TopoDS_Shape& shape, const TopoDS_Vertex& end) {
    return NearestPoints(shape, end).distance < LengthTolerance;
  };
  // A free form comes back from Lengthened unchanged, so its end stays on the skin and this limit
  // is what stops the doubling.
  const double most = 2 * std::sqrt(BoxOf(skin).SquareExtent());
  for (const bool atStart : {true, false}) {
    const auto end = [&] { return atStart ? TopExp::FirstVertex(edge, true) : TopExp::LastVertex(edge, true); };
    if (!isOn(before, end()) || isOn(border, end())) continue;
    for (double length = 1; isOn(skin, end()) && length < most; length *= 2) edge = Lengthened(edge, atStart, length);
  }
  return edge;
}

KernelResult ChangeAsOneFace(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& between,
                             const std::function<KernelResult(const KernelResult&)>& change) {
  KernelResult steps = Simplify(skin, SameSurfaceGap, {between.begin(), between.end()});
  const KernelResult changed = change(steps);
  const TopoDS_Shape before = FreeBorder(skin).shape;
  std::vector<TopoDS_Shape> borders;
  for (const TopoDS_Edge& edge : between) borders.push_back(RunningOut(edge, before, changed.shape));
  const KernelResult parted = CutBySkin(changed.shape, CompoundOf(borders));
  // Too few faces mean that an edge no longer parts its faces, too many that it cuts more than it
  // should.
  if (FacesIn(parted.shape).size() != FacesIn(skin).size())
    throw KernelFailure("there is no room for the change", {between.begin(), between.end()});
  steps.Then(changed);
  steps.Then(parted);
  const auto holds = [](const TopoDS_Shape& face, const TopoDS_Shape& other) {
    const TopoDS_Face inner = TopoDS::Face(other);
    return LocateInFace(TopoDS::Face(face), PointAt(inner, InnerParameter(inner))) < 0;
  };
  return OutcomeOf({skin}, parted.shape,
                   {[&](const TopoDS_Shape& cell) {
                      // The history leads from each merged face to all the pieces cut from the
                      // whole. Of several images a face keeps those that share an inner point with
                      // it, tried both ways because either may have outgrown the other.
                      const TopTools_ListOfShape images = steps.history->Modified(cell);
                      if (cell.ShapeType() != TopAbs_FACE || images.Extent() < 2) return images;
                      TopTools_ListOfShape own;
                      for (const TopoDS_Shape& image : images)
                        if (holds(image, cell) || holds(cell, image)) own.Append(image);
                      return own;
                    },
                    [&](const TopoDS_Shape& cell) { return steps.history->Generated(cell); }});
}

}  // namespace kernel
