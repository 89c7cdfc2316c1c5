/*
 * Cuts long edges near the ends of smooth chains, so that the builder of chamfers meets only short
 * pieces there, and joins them again later. CutBesideEnds finds the ends, replaces the edges by
 * pieces and returns the new vertices; once the chamfer is built, WithoutCuts takes these vertices
 * to know where to join.
 */
#include "ShortEndsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>

#include "OutcomeKernel.h"
#include "SimplifyKernel.h"

inline namespace kernel {

// The edge in pieces, cut at these parameters.
static TopoDS_Shape Pieces(const TopoDS_Edge& edge, const std::vector<double>& at,
                           std::vector<TopoDS_Shape>& vertices) {
  // The parameters have to rise along the edge. Cuts at 2 and 8 in an edge from 0 to 10 give the
  // pieces 0 to 2, 2 to 8 and 8 to 10. The outer pieces keep the vertices of the edge itself, so
  // they stay joined to its neighbours.
  const BRep_Builder builder;
  const BRepAdaptor_Curve curve(edge);
  TopoDS_Wire pieces;
  builder.MakeWire(pieces);
  TopoDS_Vertex begin = TopExp::FirstVertex(edge);
  double from = curve.FirstParameter();
  for (size_t i = 0; i <= at.size(); ++i) {
    const double to = i < at.size() ? at[i] : curve.LastParameter();
    TopoDS_Vertex end = TopExp::LastVertex(edge);
    if (i < at.size()) {
      builder.MakeVertex(end, curve.Value(to), BRep_Tool::Tolerance(edge));
      vertices.push_back(end);
    }
    // A copy without vertices keeps the curves of the edge, also those on its faces; only the
    // range gets shorter.
    TopoDS_Edge piece = TopoDS::Edge(edge.EmptyCopied());
    builder.Add(piece, begin.Oriented(TopAbs_FORWARD));
    builder.Add(piece, end.Oriented(TopAbs_REVERSED));
    builder.Range(piece, from, to);
    builder.Add(pieces, piece);
    begin = end;
    from = to;
  }
  return pieces;
}

ShortEnds CutBesideEnds(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges,
                        double distance) {
  // Of the distance: so short is the side of a shallow groove that a chain ends at. A ribbon has no room to end there,
  // and the builder may look without end for the middle of one that has no width.
  constexpr double LEDGE = 0.4;
  TopTools_MapOfShape chains, ends;
  for (const TopoDS_Edge& edge : edges)
    for (const TopoDS_Edge& next : SmoothChain(graph, edge)) {
      // Two given edges may lie in one chain. It must be counted once, or its ends would cancel
      // out below.
      if (!chains.Add(next)) continue;
      // A vertex that comes a second time is taken out again, so inner corners vanish and a closed
      // chain has no ends.
      for (const TopoDS_Vertex& vertex : {TopExp::FirstVertex(next), TopExp::LastVertex(next)})
        if (!ends.Add(vertex)) ends.Remove(vertex);
    }
  ShortEnds result;
  const Handle(BRepTools_ReShape) context = new BRepTools_ReShape;
  for (const FaceGraph::Link& link : graph.Links()) {
    const TopoDS_Edge edge = TopoDS::Edge(link.edge.Oriented(TopAbs_FORWARD));
    if (chains.Contains(edge) || BRep_Tool::Degenerated(edge)) continue;
    const bool first = ends.Contains(TopExp::FirstVertex(edge)), last = ends.Contains(TopExp::LastVertex(edge));
    if (!first && !last) continue;
    const BRepAdaptor_Curve curve(edge);
    const double length = GCPnts_AbscissaPoint::Length(curve);
    // Nothing has been applied to the solid yet, so cuts noted before are dropped as well. With a
    // distance of 2, an edge below 0.8 ends it all, one up to 6 stays whole, and longer ones are
    // cut.
    if (length < LEDGE * distance) return {};
    if (length < 3 * distance) continue;
    std::vector<double> at;
    // Measured as length along the curve, not as parameter. The cut near the start comes first,
    // which keeps the order that Pieces needs.
    if (first) at.push_back(GCPnts_AbscissaPoint(curve, distance, curve.FirstParameter()).Parameter());
    if (last) at.push_back(GCPnts_AbscissaPoint(curve, -distance, curve.LastParameter()).Parameter());
    context->Replace(edge, Pieces(edge, at, result.vertices));
  }
  result.cut = StepOf(solid, *context);
  return result;
}

KernelResult WithoutCuts(const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& vertices) {
  // The builder may have used up some of the vertices, and only those still in the solid can be
  // joined at.
  TopTools_MapOfShape present;
  for (TopExp_Explorer vertex(solid, TopAbs_VERTEX); vertex.More(); vertex.Next()) present.Add(vertex.Current());
  std::vector<TopoDS_Shape> left;
  for (const TopoDS_Shape& vertex : vertices)
    if (present.Contains(vertex)) left.push_back(vertex);
  KernelResult same;
  same.shape = solid;
  if (left.empty()) return same;
  try {
    return Simplify(solid, SameSurfaceGap, left);
  } catch (const KernelFailure&) {
    // The extra vertices do no harm to the shape, so a failure here keeps the solid as it came.
    return same;
  }
}

}  // namespace kernel
