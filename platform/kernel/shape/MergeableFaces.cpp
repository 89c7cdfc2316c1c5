#include "MergeableFaces.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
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
    if (std::any_of(links.begin(), links.end(), [&](int link) { return solid.Links()[link].crowded; })) return true;
  }
  return IntersectsItself(all);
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
      if (group.size() < 2 || !MakeNoFace(graph, group)) continue;
      found = true;
      for (int face : group)
        for (int link : graph.LinksOf(face)) kept.Add(graph.Links()[link].edge);
    }
  }
  return found;
}
