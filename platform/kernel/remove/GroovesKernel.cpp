#include "GroovesKernel.h"

#include <TopExp.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <optional>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "VolumeKernel.h"

inline namespace kernel {

// Whether a face lies on the plane of a wall, with the material on its other side.
static bool IsBackOf(const TopoDS_Face& face, const TopoDS_Face& wall) {
  return IsFlat(face) && IsFlat(wall) && OnSameSurface(face, wall) &&
         OutwardNormal(face, InnerParameter(face)).IsOpposite(OutwardNormal(wall, InnerParameter(wall)), 1e-6);
}

static std::vector<TopoDS_Face> FacesBeside(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::vector<TopoDS_Face> beside;
  for (const TopoDS_Face& each : faces)
    if (const int face = graph.FindFace(each); face >= 0)
      for (const int link : graph.LinksOf(face))
        if (const int other = graph.Across(link, face); other >= 0) beside.push_back(graph.Face(other));
  return beside;
}

static std::optional<KernelResult> Filled(const TopoDS_Shape& solid, const TopoDS_Face& back) {
  const auto filled = OrNone([&] { return std::optional(RemoveFaces(solid, {back})); });
  const bool isMore = filled && VolumeGained(FacesExchanged(solid, filled->shape)) > 0;
  return isMore ? filled : std::nullopt;
}

// What has closed behind `bevels` of the result, on the planes of walls that stood there before.
static void FillBehind(const std::vector<TopoDS_Face>& walls, const std::vector<TopoDS_Face>& bevels,
                       const TopTools_MapOfShape& before, KernelResult& result) {
  for (const TopoDS_Face& face : FacesBeside(FaceGraph(result.shape), bevels))
    if (!before.Contains(face) &&
        std::ranges::any_of(walls, [&](const TopoDS_Face& wall) { return IsBackOf(face, wall); }))
      if (const auto filled = Filled(result.shape, face)) result.Then(*filled);
}

static TopTools_MapOfShape CellsOf(const TopoDS_Shape& shape) {
  TopTools_MapOfShape cells;
  TopExp::MapShapes(shape, cells);
  return cells;
}

KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<BevelToKeep>& bevels) {
  const TopTools_MapOfShape before = CellsOf(solid), now = CellsOf(moved.shape);
  const auto hasStayed = [&](const TopoDS_Face& face) { return now.Contains(face); };
  KernelResult result = moved;
  for (const BevelToKeep& bevel : bevels) {
    if (bevel.isTurned) continue;
    std::vector<TopoDS_Face> walls = FacesBeside(FaceGraph(solid), bevel.faces);
    std::erase_if(walls, hasStayed);
    if (!walls.empty()) FillBehind(walls, ImagesOf(bevel.faces, *result.history), before, result);
  }
  return result;
}

KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& bevelled,
                               const std::vector<TopoDS_Edge>& edges) {
  const FaceGraph graph(solid);
  KernelResult result = bevelled;
  for (const TopoDS_Edge& edge : edges) {
    std::vector<TopoDS_Face> walls, bevels;
    if (const int link = graph.FindLink(edge); link >= 0)
      for (const int side : {graph.Links()[link].first, graph.Links()[link].second})
        if (side >= 0) walls.push_back(graph.Face(side));
    for (const TopoDS_Shape& bevel : result.history->Generated(edge))
      if (bevel.ShapeType() == TopAbs_FACE) bevels.push_back(TopoDS::Face(bevel));
    FillBehind(walls, bevels, CellsOf(solid), result);
  }
  return result;
}

}  // namespace kernel
