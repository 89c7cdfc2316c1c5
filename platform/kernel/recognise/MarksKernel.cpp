/*
 * Reduces edges to marks that do not depend on where the edges are split, and compares such marks.
 * MarksOf sends the edges without an arc through CurvesOf, which joins smooth neighbours and
 * measures them as one, and adds up the arcs that share centre, radius and plane. Covers then
 * moves marks and looks them up in a MarkMap, where Fits decides.
 */
#include "MarksKernel.h"

#include <Eigen/Dense>
#include <GCPnts_AbscissaPoint.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <ranges>

#include "CompoundKernel.h"
#include "GroupsKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Lines and free curves that run on smoothly are one.
Marks CurvesOf(const std::vector<TopoDS_Edge>& edges) {
  if (edges.empty()) return {};
  Groups groups(edges.size());
  TopTools_IndexedDataMapOfShapeListOfShape atVertex;
  TopTools_DataMapOfShapeInteger places;
  for (int i = 0; i < static_cast<int>(edges.size()); ++i) {
    TopExp::MapShapesAndUniqueAncestors(edges[i], TopAbs_VERTEX, TopAbs_EDGE, atVertex);
    places.Bind(edges[i], i);
  }
  for (int i = 1; i <= atVertex.Extent(); ++i) {
    const TopoDS_Vertex& vertex = TopoDS::Vertex(atVertex.FindKey(i));
    const auto direction = [&](const TopoDS_Shape& edge) {
      return TangentAt(TopoDS::Edge(edge), BRep_Tool::Parameter(vertex, TopoDS::Edge(edge)));
    };
    // Opposite tangents count as parallel too, so it does not matter which way either edge runs
    // through the vertex.
    for (const TopoDS_Shape& one : atVertex(i))
      for (const TopoDS_Shape& other : atVertex(i))
        if (!one.IsSame(other) && direction(one).IsParallel(direction(other), SmoothAngle))
          groups.Join(places.Find(one), places.Find(other));
  }
  Marks marks;
  for (const std::vector<int>& pieces : groups.Members()) {
    const Measure all = MeasureLength(CompoundOf(pieces | std::views::transform([&](int i) { return edges[i]; })));
    marks.push_back({all.centre, {}, all.amount, 0});
  }
  return marks;
}

// Length and radius are carried over as they are, so the motion must not scale.
Mark Moved(const Mark& mark, const gp_Trsf& motion) {
  return {mark.point.Transformed(motion), mark.towards.Transformed(motion), mark.length, mark.radius};
}

}  // namespace

bool Fits(const Mark& a, const Mark& b) {
  // `towards` is a distance times a length, so its tolerance grows with the length: at length 9 it
  // is ten times NearMark.
  return a.point.Distance(b.point) <= NearMark && std::abs(a.length - b.length) <= NearMark &&
         std::abs(a.radius - b.radius) <= NearMark && (a.towards - b.towards).Magnitude() <= NearMark * (1 + a.length);
}

MarkedEdge::MarkedEdge(const TopoDS_Edge& edge) : edge(edge) {
  const CurveForm form = FormOf(edge);
  if (form.kind != CurveKind::Circle) return;
  const BRepAdaptor_Curve curve(edge);
  const gp_Pnt centre = form.frame.Location(), middle = curve.Value(ParameterAt(edge, 0.5));
  // `half` is half the angle of the arc. A half circle has the weight 2 * sin(90°) = 2, and two
  // opposite halves add up to null; a full circle has sin(180°) = 0 and is null from the start.
  const double length = GCPnts_AbscissaPoint::Length(curve), half = length / (2 * form.radius);
  // Middle of an arc, weighted so that the arcs of a full circle cancel out.
  arc = Mark{centre, gp_Vec(centre, middle) * (2 * std::sin(half)), length, form.radius};
  axis = form.frame.Direction();
}

Marks MarksOf(const std::vector<const MarkedEdge*>& edges) {
  std::vector<TopoDS_Edge> others;
  for (const MarkedEdge* each : edges)
    if (!each->arc) others.push_back(each->edge);
  Marks marks = CurvesOf(others);
  std::map<std::array<long long, 4>, std::vector<int>> circles;
  for (const MarkedEdge* each : edges) {
    if (!each->arc) continue;
    const auto& [centre, towards, length, radius] = *each->arc;
    const auto round = [](double value) {
      return std::llround(value / NearMark + 0.3);
    };  // plain numbers stay off the limits
    std::vector<int>& same = circles[{round(centre.X()), round(centre.Y()), round(centre.Z()), round(radius)}];
    // Arcs join only while they fit into one circumference, so two full circles in the same place
    // stay two marks. The product with the axis keeps apart circles that share centre and radius
    // but lie in different planes.
    const auto twin = std::ranges::find_if(same, [&, &length = length, &radius = radius](int i) {
      return marks[i].length + length <= 2 * ZavMathPI * radius + NearMark &&
             std::abs(marks[i].towards * gp_Vec(each->axis)) <= NearMark * radius;
    });
    if (twin == same.end()) {
      same.push_back(static_cast<int>(marks.size()));
      marks.push_back(*each->arc);
    } else {
      marks[*twin].towards += towards;
      marks[*twin].length += length;
    }
  }
  return marks;
}

// This goes one way only: `onto` may hold marks that nothing reaches, and an empty list is covered
// by anything.
bool Covers(const Marks& marks, const gp_Trsf& motion, const MarkMap& onto) {
  return std::ranges::all_of(marks, [&](const Mark& mark) { return onto.Has(Moved(mark, motion)); });
}

}  // namespace kernel
