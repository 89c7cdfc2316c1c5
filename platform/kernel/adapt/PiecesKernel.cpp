/*
 * Measures how far a face strays from a surface, by sampling it, and how large the tolerances of
 * its edges get.
 */
#include "PiecesKernel.h"

#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

double DistanceFrom(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const Sheet sheet(surface);
  const auto distance = [&](const gp_Pnt2d& at) { return std::abs(sheet.FootOf(PointAt(face, at), at).distance); };
  // Starts inside the face: its edges may lie on the surface while its middle bulges away from it.
  double farthest = distance(InnerParameter(face));
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    for (const double fraction : {0., 0.3, 0.7})
      farthest = std::max(farthest, distance(ParameterOn(face, edge, ParameterAt(edge, fraction))));
  }
  return farthest;
}

double ReachOf(const TopoDS_Face& face) {
  double farthest = 0;
  for (const TopoDS_Edge& it : EachEdge(face)) farthest = std::max(farthest, BRep_Tool::Tolerance(it));
  return farthest;
}

}  // namespace kernel
