/*
 * Finds groups of neighbouring faces on one periodic surface that should not become a single face,
 * and adds their edges to `kept`. In each lump, edges that have to stay anyway divide the faces
 * into groups. A group of two or more is then tried for overlaps, crowded edges and corners close
 * to the seam. Edges in `kept` from the start count as borders too, so they shape the groups.
 */
#include "MergeableFaces.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <cmath>
#include <vector>

#include "SelfIntersectionKernel.h"
#include "ShapeQueriesKernel.h"

// Whether some faces of one surface lie over each other, or more than two faces of their solid meet at one of their
// edges.
static bool MakeNoFace(const FaceGraph& solid, const std::vector<int>& faces) {
  BRep_Builder builder;
  TopoDS_Compound all;
  builder.MakeCompound(all);
  for (int face : faces) {
    builder.Add(all, solid.Face(face));
    const std::vector<int>& links = solid.LinksOf(face);
    // One crowded link settles it before the compound is searched as a whole.
    if (std::any_of(links.begin(), links.end(), [&](int link) { return solid.Links()[link].crowded; })) return true;
  }
  return IntersectsItself(all);
}

// Whether a border ends just beside the line where a round surface begins anew.
static bool EndsBesideSeam(const TopoDS_Face& face) {
  constexpr double OnSeam = 1e-5, Beside = 1e-3;
  const BRepAdaptor_Surface surface(face);
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    gp_Pnt2d ends[2];
    BRep_Tool::UVPoints(TopoDS::Edge(edge.Current()), face, ends[0], ends[1]);
    for (const gp_Pnt2d& end : ends) {
      // Gives the signed distance to the nearest multiple of the period: with 6.28319, a `u` of
      // 6.2827 gives about -0.0005, which is beside the seam. A direction without a period gives 0
      // and does not count.
      const double u = surface.IsUPeriodic() ? std::remainder(end.X(), surface.UPeriod()) : 0;
      const double v = surface.IsVPeriodic() ? std::remainder(end.Y(), surface.VPeriod()) : 0;
      for (const double beside : {std::abs(u), std::abs(v)})
        if (beside > OnSeam && beside < Beside) return true;
    }
  }
  return false;
}

bool KeepWhatMakesNoFace(const TopoDS_Shape& shape, TopTools_MapOfShape& kept) {
  bool found = false;
  for (const TopoDS_Shape& solid : Lumps(shape)) {
    const FaceGraph graph(solid);
    const auto isRound = [&](int face) {
      const BRepAdaptor_Surface surface(graph.Face(face));
      return surface.IsUPeriodic() || surface.IsVPeriodic();
    };
    TopTools_MapOfShape borders;
    for (const FaceGraph::Link& link : graph.Links())
      if (link.second < 0 || kept.Contains(link.edge) || !isRound(link.first) || !isRound(link.second) ||
          !OnSameSurface(graph.Face(link.first), graph.Face(link.second)))
        borders.Add(link.edge);
    for (const std::vector<int>& group : PiecesOf(graph, borders)) {
      if (group.size() < 2) continue;
      const bool makesNoFace = MakeNoFace(graph, group);
      if (!makesNoFace &&
          std::none_of(group.begin(), group.end(), [&](int face) { return EndsBesideSeam(graph.Face(face)); }))
        continue;
      // A group that only ends beside the seam is kept as well, outer edges included, but does not
      // make the result true.
      found |= makesNoFace;
      for (int face : group)
        for (int link : graph.LinksOf(face)) kept.Add(graph.Links()[link].edge);
    }
  }
  return found;
}
