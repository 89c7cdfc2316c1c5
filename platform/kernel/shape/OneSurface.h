#pragma once
// Which of many faces lie on one surface.

#include <algorithm>
#include <vector>

#include "FaceGraph.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

inline bool HasSurfaceOf(const std::vector<TopoDS_Face>& faces, const TopoDS_Face& face) {
  return std::ranges::any_of(faces, [&](const TopoDS_Face& each) { return OnSameSurface(each, face); });
}

inline bool PartsOneSurface(const FaceGraph& graph, const FaceGraph::Link& link) {  // as a seam does
  return link.second >= 0 && OnSameSurface(graph.Face(link.first), graph.Face(link.second));
}

}  // namespace kernel
