#include "WholeFacesKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <TopoDS_Iterator.hxx>

#include "CommonSurfaceKernel.h"
#include "FaceGraph.h"
#include "GivenFacesKernel.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"

inline namespace kernel {

namespace {

// Whether two faces on one surface go once round it together, or once round the pipe of a bend.
bool GoRound(const TopoDS_Face& a, const TopoDS_Face& b) {
  constexpr double Exact = 1e-6;
  const BRepAdaptor_Surface surface(a, false);
  if (surface.GetType() == GeomAbs_Plane || !OnSameSurface(a, b, Exact)) return false;
  double low[2][2], high[2][2];
  BRepTools::UVBounds(a, low[0][0], high[0][0], low[0][1], high[0][1]);
  BRepTools::UVBounds(b, low[1][0], high[1][0], low[1][1], high[1][1]);
  const auto isWhole = [&](int parameter, double period) {
    const double together = high[0][parameter] - low[0][parameter] + high[1][parameter] - low[1][parameter];
    return together / period > 1 - Exact;
  };
  return (surface.IsUPeriodic() && isWhole(0, surface.UPeriod())) ||
         (surface.GetType() == GeomAbs_Torus && isWhole(1, surface.VPeriod()));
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
    if (links.size() >= 2 && GoRound(graph.Face(faces.first), graph.Face(faces.second)))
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

// Edges and corners that part what closes on itself, but for those of faces that stay as they are.
TopTools_MapOfShape OpenCells(const FaceGraph& graph, const std::set<int>& staying) {
  TopTools_MapOfShape open;
  const auto stays = [&](const FaceGraph::Link& edge) {
    return staying.contains(edge.first) || staying.contains(edge.second);
  };
  for (int link : SeamsOf(graph)) {
    if (stays(graph.Links()[link])) continue;
    const TopoDS_Edge& edge = graph.Links()[link].edge;
    open.Add(edge);
    for (const TopoDS_Vertex& end : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)}) open.Add(end);
  }
  // Two arcs that close to a circle and part the same faces. Around a sphere that is cut off askew, the kernel would
  // make a seam from pole to pole.
  const auto isBall = [&](int face) {
    return face >= 0 && BRepAdaptor_Surface(graph.Face(face), false).GetType() == GeomAbs_Sphere;
  };
  std::map<std::array<int, 4>, TopoDS_Edge> arcs;
  for (const FaceGraph::Link& edge : graph.Links()) {
    if (stays(edge) || isBall(edge.first) || isBall(edge.second)) continue;
    const auto [low, high] = std::minmax(edge.start, edge.end);
    const auto [first, second] = std::minmax(edge.first, edge.second);
    if (const auto [other, isNew] = arcs.try_emplace(std::array{low, high, first, second}, edge.edge); !isNew)
      for (const TopoDS_Vertex& end : {TopExp::FirstVertex(edge.edge), TopExp::LastVertex(edge.edge)})
        if (graph.LinksAt(end).size() == 2) open.Add(end);
  }
  return open;
}

// Two rings that share a circle, each with a seam of its own, get arcs whose images run at another pace than they do.
void PaceImages(const TopoDS_Shape& solid) {
  for (TopExp_Explorer it(solid, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    if (!BRep_Tool::SameRange(edge)) BRepLib::SameRange(edge);
    if (!BRep_Tool::SameParameter(edge)) BRepLib::SameParameter(edge);
  }
}

// Notes which faces don't come out soundly: they had better stay.
KernelResult Joined(const TopoDS_Shape& original, std::set<int>& staying) {
  // The kernel writes new images into the edges that it keeps. When it found them there again, it would lose its way.
  BRepBuilderAPI_Copy copy(original, false);
  const TopTools_MapOfShape open = OpenCells(FaceGraph(copy.Shape()), staying);
  TopTools_MapOfShape kept;
  for (TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer it(copy.Shape(), type); it.More(); it.Next())
      if (!open.Contains(it.Current())) kept.Add(it.Current());
  KernelResult whole = StepOf({original}, copy.Shape(), ImagesOf(copy));
  whole.Then(OnCommonSurfaces(whole.shape, kept, true));
  KeepWhatMakesNoFace(whole.shape, kept);
  for (TopTools_MapOfShape::Iterator it(open); it.More(); it.Next())  // a seam that stays needs its ends
    if (it.Value().ShapeType() == TopAbs_EDGE && kept.Contains(it.Value()))
      for (TopoDS_Iterator end(it.Value()); end.More(); end.Next()) kept.Add(end.Value());
  SurfaceMerger unify(whole.shape);
  unify.KeepShapes(kept);
  unify.Build();
  PaceImages(unify.Shape());
  whole.Then({unify.Shape(), unify.History()});
  const FaceGraph graph(original);
  for (int face = 0; face < graph.NbFaces(); face++)
    for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(face)}, *whole.history))
      if (!image.IsSame(graph.Face(face)) && !BRepCheck_Analyzer(image).IsValid()) staying.insert(face);
  for (TopExp_Explorer it(whole.shape, TopAbs_FACE); it.More(); it.Next())  // the kernel gives merged ones none
    if (const TopoDS_Face& face = TopoDS::Face(it.Current()); BRep_Tool::Tolerance(face) < Precision::Confusion())
      BRep_Builder().UpdateFace(face, Precision::Confusion());
  return whole;
}

}  // namespace

KernelResult WholeFaces(const TopoDS_Shape& original, const std::vector<GivenFace>& given) {
  KernelResult same{original};
  if (original.IsNull()) return same;
  const auto isOther = [](const GivenFace& face) { return !face.given.IsSame(face.own); };
  std::set<int> staying;
  if (OpenCells(FaceGraph(original), staying).IsEmpty() && std::ranges::none_of(given, isOther)) return same;
  constexpr double Measured = 1e-5;  // of the volume: so well the kernel measures round faces with many borders
  const double volume = MeasureVolume(original).amount;
  const auto isSound = [&](const TopoDS_Shape& leaving) {
    return BRepCheck_Analyzer(leaving).IsValid() &&
           std::abs(MeasureVolume(leaving).amount - volume) < Measured * std::abs(volume) && FindsItsWayBack(leaving);
  };
  try {
    for (size_t known = 0, trials = 0; trials < 3 && (trials == 0 || staying.size() > known); trials++) {
      known = staying.size();
      KernelResult whole = Joined(original, staying);
      if (const KernelResult leaving = WithGivenFaces(whole.shape, given); isSound(leaving.shape))
        return whole.Then(leaving), whole;
      if (isSound(whole.shape)) return whole;
    }
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return same;
}

}  // namespace kernel
