/*
 * Takes a face's outward normal as z and, as x, the longest chord between the ends of an edge,
 * once its part along the normal is removed.
 */
#include "FaceAxes.h"

#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

gp_Ax3 AxesOf(const TopoDS_Face& face) {
  const gp_Vec normal(OutwardNormal(face, InnerParameter(face)));
  gp_Vec along;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    constexpr double Longer = 1 + 1e-6;  // of equal sides the first one counts
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    const gp_Vec chord(BRep_Tool::Pnt(TopExp::FirstVertex(edge)), BRep_Tool::Pnt(TopExp::LastVertex(edge)));
    const gp_Vec level = chord - normal * (normal * chord);
    if (level.Magnitude() > along.Magnitude() * Longer) along = level;
  }
  const gp_Pnt origin;
  // A closed edge has no chord; when none gives a direction, gp_Ax3 chooses x itself.
  return along.Magnitude() < gp::Resolution() ? gp_Ax3(origin, normal) : gp_Ax3(origin, normal, along);
}

}  // namespace kernel
