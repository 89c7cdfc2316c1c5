/*
 * Measures how far an edge strays from the faces it borders, and how far the edges around a vertex
 * end from it. Both return the largest gap found, or 0 when nothing could be measured.
 */
#include "ZavEdgeCurveQuality.h"

#include <TopoDS.hxx>
// This header relies on the one before.
#include <BRepLib_CheckCurveOnSurface.hxx>
#include <BRep_Tool.hxx>
#include <Precision.hxx>
#include <algorithm>

#include "ZavBodyKernel.h"

double ZavEdgeCurveQuality::GetMaximumGap(const ZavEdge& edge, const ZavBody& body) {
  const TopoDS_Edge& shape = TopoDS::Edge(ZavShapeOf(edge));
  // An edge with a tolerance this small counts as exact, which saves the costly check against each
  // face.
  if (BRep_Tool::Tolerance(shape) <= Precision::Confusion()) return 0;
  ZavListPtrZavFace faces;
  body.GetBnddFaces(&edge, faces);
  double gap = 0;
  for (const ZavFace* face : faces) {
    BRepLib_CheckCurveOnSurface check(shape, ZavFaceOf(*face));
    check.Perform();
    // A face whose check fails adds nothing to the result.
    if (check.IsDone()) gap = std::max(gap, check.MaxDistance());
  }
  return gap;
}

double ZavEdgeCurveQuality::GetMaximumGap(const ZavVertex& vertex, const ZavBody& body) {
  const TopoDS_Vertex& shape = TopoDS::Vertex(ZavShapeOf(vertex));
  ZavListPtrZavEdge edges;
  body.GetEdgesAround(&vertex, edges);
  double gap = 0;
  for (const ZavEdge* edge : edges) {
    const TopoDS_Edge& around = TopoDS::Edge(ZavShapeOf(*edge));
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(around, first, last);
    // Degenerate edges, such as the pole of a sphere, have no curve in space.
    if (!curve.IsNull())
      gap = std::max(gap, curve->Value(BRep_Tool::Parameter(shape, around)).Distance(BRep_Tool::Pnt(shape)));
  }
  return gap;
}
