#include "WholeFacesKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <array>
#include <map>
#include <numbers>

#include "FaceGraph.h"
#include "GivenFacesKernel.h"
#include "GuardedKernel.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"

inline namespace kernel {

namespace {

// How far round its surface a face reaches, as a share of the whole turn.
double TurnOf(const TopoDS_Face& face) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  return (u2 - u1) / (2 * std::numbers::pi);
}

// Edges between two faces that go once round their surface together.
std::vector<int> SeamsOf(const FaceGraph& graph) {
  std::map<std::pair<int, int>, std::vector<int>> between;
  for (int link = 0; link < int(graph.Links().size()); link++) {
    const FaceGraph::Link& edge = graph.Links()[link];
    if (edge.second >= 0 && edge.first != edge.second && !edge.crowded)
      between[std::minmax(edge.first, edge.second)].push_back(link);
  }
  std::vector<int> seams;
  for (const auto& [faces, links] : between) {
    const TopoDS_Face &a = graph.Face(faces.first), &b = graph.Face(faces.second);
    const BRepAdaptor_Surface surface(a, false);
    if (links.size() < 2 || !surface.IsUPeriodic() || surface.GetType() == GeomAbs_Plane ||
        !OnSameSurface(a, b, 1e-6) || std::abs(TurnOf(a) + TurnOf(b) - 1) > 1e-6)
      continue;
    seams.insert(seams.end(), links.begin(), links.end());
  }
  return seams;
}

bool FindsItsWayBack(const TopoDS_Shape& solid) {
  try {
    return !ToSolid(solid).shape.IsNull();
  } catch (const KernelFailure&) {
    return false;
  }
}

}  // namespace

KernelResult WholeFaces(const TopoDS_Shape& original, const std::vector<GivenFace>& given) {
  KernelResult same;
  same.shape = original;
  if (original.IsNull()) return same;
  // The kernel writes new images into the edges that it keeps. When it found them there again, it would lose its way.
  BRepBuilderAPI_Copy copy(original, false);
  const TopoDS_Shape solid = copy.Shape();
  const FaceGraph graph(solid);
  TopTools_MapOfShape open;
  for (int link : SeamsOf(graph)) {
    const TopoDS_Edge& edge = graph.Links()[link].edge;
    open.Add(edge);
    for (const TopoDS_Vertex& end : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)}) open.Add(end);
  }
  // Two arcs that close to a circle and part the same faces.
  std::map<std::array<int, 4>, TopoDS_Edge> arcs;
  for (const FaceGraph::Link& edge : graph.Links()) {
    const auto [low, high] = std::minmax(edge.start, edge.end);
    const auto [first, second] = std::minmax(edge.first, edge.second);
    if (const auto [other, isNew] = arcs.try_emplace(std::array{low, high, first, second}, edge.edge); !isNew)
      for (const TopoDS_Vertex& end : {TopExp::FirstVertex(edge.edge), TopExp::LastVertex(edge.edge)})
        if (graph.LinksAt(end).size() == 2) open.Add(end);
  }
  const auto isOther = [](const GivenFace& face) { return !face.given.IsSame(face.own); };
  if (open.IsEmpty() && std::ranges::none_of(given, isOther)) return same;
  TopTools_MapOfShape kept;
  for (TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer it(solid, type); it.More(); it.Next())
      if (!open.Contains(it.Current())) kept.Add(it.Current());
  KeepWhatMakesNoFace(solid, kept);
  try {
    SurfaceMerger unify(solid);
    unify.KeepShapes(kept);
    unify.Build();
    KernelResult whole = StepOf({original}, solid, ImagesOf(copy)), merged;
    merged.shape = unify.Shape(), merged.history = unify.History();
    whole.Then(merged);
    for (TopExp_Explorer it(whole.shape, TopAbs_FACE); it.More(); it.Next())  // the kernel gives merged ones none
      if (const TopoDS_Face& face = TopoDS::Face(it.Current()); BRep_Tool::Tolerance(face) < Precision::Confusion())
        BRep_Builder().UpdateFace(face, Precision::Confusion());
    const double volume = MeasureVolume(solid).amount;
    const auto isSound = [&](const TopoDS_Shape& leaving) {
      return BRepCheck_Analyzer(leaving).IsValid() &&
             std::abs(MeasureVolume(leaving).amount - volume) < 1e-6 * std::abs(volume) && FindsItsWayBack(leaving);
    };
    if (const KernelResult leaving = WithGivenFaces(whole.shape, given); isSound(leaving.shape))
      return whole.Then(leaving), whole;
    if (isSound(whole.shape)) return whole;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return same;
}

}  // namespace kernel
