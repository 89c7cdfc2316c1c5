#include "WholeFacesKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>

#include "Cells.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "MergeableFaces.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"

inline namespace kernel {

namespace {

constexpr double Same = 1e-6;  // mm, and surface parameters

constexpr std::array Shares{0., 0.3, 0.7, 1.};  // of an edge, by which it is told from others

struct Run {
  explicit Run(const TopoDS_Edge& edge) : edge(edge) {
    const auto [curve, first, last] = PieceOf(edge);
    for (size_t i = 0; i < Shares.size() && !curve.IsNull(); i++)
      points[i] = curve->Value(first + Shares[i] * (last - first));
  }
  bool IsSame(const Run& other) const { return std::ranges::equal(points, other.points, AreClose); }
  Run Reversed() const {
    Run other = *this;
    other.edge.Reverse();
    std::ranges::reverse(other.points);
    return other;
  }
  static bool AreClose(const gp_Pnt& a, const gp_Pnt& b) { return a.Distance(b) < Same; }

  TopoDS_Edge edge;
  std::array<gp_Pnt, Shares.size()> points;
};

// An edge, forward, with the given one that runs the same way in its place.
using Pairs = std::vector<std::pair<TopoDS_Edge, TopoDS_Edge>>;

std::vector<Run> RunsOf(const TopoDS_Face& face) {
  const TopTools_IndexedMapOfShape edges = CellsIn(face, TopAbs_EDGE);
  std::vector<Run> runs;
  for (int i = 1; i <= edges.Extent(); i++) runs.emplace_back(TopoDS::Edge(edges(i).Oriented(TopAbs_FORWARD)));
  return runs;
}

// None unless both faces have the same border.
Pairs PairsOf(const TopoDS_Face& face, const TopoDS_Face& given) {
  std::multimap<double, Run> places;
  for (const Run& run : RunsOf(given))
    for (const Run& way : {run, run.Reversed()}) places.emplace(way.points[1].X(), way);
  const std::vector<Run> runs = RunsOf(face);
  if (2 * runs.size() != places.size()) return {};
  Pairs pairs;
  for (const Run& run : runs) {
    auto found = places.lower_bound(run.points[1].X() - Same);
    while (found != places.end() && found->first < run.points[1].X() + Same && !found->second.IsSame(run)) ++found;
    if (found == places.end() || !found->second.IsSame(run)) return {};
    pairs.emplace_back(run.edge, found->second.edge);
  }
  return pairs;
}

struct Placed {
  Handle(Geom_Surface) surface;
  TopLoc_Location location;
  static Placed Of(const TopoDS_Face& face) {
    Placed placed;
    placed.surface = BRep_Tool::Surface(face, placed.location);
    return placed;
  }
  gp_Pnt At(const gp_Pnt2d& at) const { return surface->Value(at.X(), at.Y()).Transformed(location); }
  bool operator==(const Placed& other) const { return surface == other.surface && location == other.location; }
};

// The surface on which a given edge already runs as the one that it replaces does on a face. None when there is none.
std::optional<Placed> SurfaceOf(const TopoDS_Edge& own, const TopoDS_Edge& edge, const TopoDS_Face& face) {
  const auto [image, first, last] = ImageOn(face, edge);
  if (image.IsNull()) return {};
  const Placed here = Placed::Of(face);
  const auto isSame = [&](const BRep_GCurve& known, const Placed& there) {
    if (there.surface->DynamicType() != here.surface->DynamicType()) return false;
    return std::ranges::all_of(Shares, [&](double share) {
      const gp_Pnt2d at = image->Value(first + share * (last - first)), beside = at.XY() + gp_XY(0.1, 0.1);
      const double along = own.Orientation() == TopAbs_FORWARD ? share : 1 - share;
      return known.PCurve()->Value(known.First() + along * (known.Last() - known.First())).Distance(at) < Same &&
             Run::AreClose(there.At(beside), here.At(beside));
    });
  };
  const auto& inner = static_cast<const BRep_TEdge&>(*own.TShape());
  for (BRep_ListIteratorOfListOfCurveRepresentation it(inner.Curves()); it.More(); it.Next()) {
    if (!it.Value()->IsCurveOnSurface()) continue;
    const Placed there{it.Value()->Surface(), own.Location() * it.Value()->Location()};
    if (isSame(static_cast<const BRep_GCurve&>(*it.Value()), there)) return there;
  }
  return {};
}

// The same face on a surface that is the same, too.
void PutOn(const TopoDS_Face& itself, const Placed& there) {
  const TopoDS_Face face = TopoDS::Face(itself.Oriented(TopAbs_FORWARD));  // else both sides of a seam are swapped
  const BRep_Builder builder;
  for (const Run& run : RunsOf(face)) {
    const auto [image, first, last] = ImageOn(face, run.edge);
    const double tolerance = BRep_Tool::Tolerance(run.edge);
    if (BRep_Tool::IsClosed(run.edge, face))
      builder.UpdateEdge(run.edge, image, ImageOn(face, TopoDS::Edge(run.edge.Reversed())).curve, there.surface,
                         there.location, tolerance);
    else
      builder.UpdateEdge(run.edge, image, there.surface, there.location, tolerance);
    builder.Range(run.edge, there.surface, there.location, first, last);
  }
  builder.UpdateFace(face, there.surface, there.location, BRep_Tool::Tolerance(face));
}

class Exchange {
 public:
  explicit Exchange(const TopoDS_Shape& solid) : _Solid(solid), _Graph(solid) {
    for (int face = 0; face < _Graph.NbFaces(); face++)
      if (IsFlat(_Graph.Face(face))) _Flat.emplace(BRep_Tool::Surface(_Graph.Face(face)).get(), face);
  }

  // Faces keep their planes, whatever else is made anew.
  void Take(const TopoDS_Face& own, const TopoDS_Face& given) {
    const auto [begin, end] = _Flat.equal_range(BRep_Tool::Surface(own).get());
    for (auto each = begin; each != end; ++each) {
      const TopoDS_Face& face = _Graph.Face(each->second);
      const Pairs borders = PairsOf(face, given);
      std::vector<std::pair<TopoDS_Shape, TopoDS_Shape>> cells(borders.begin(), borders.end());
      for (const auto& [edge, next] : borders)
        for (const auto end : {&TopExp::FirstVertex, &TopExp::LastVertex})
          cells.emplace_back(Forward(end(edge, true)), Forward(end(next, true)));
      const auto isFree = [&](const auto& cell) {  // a face beside it may have brought cells of its own
        return !_Exchanged.IsRecorded(cell.first) || _Exchanged.Value(cell.first).IsSame(cell.second);
      };
      if (borders.empty() || !std::ranges::all_of(cells, isFree) || !LetNeighboursFollow(each->second, borders))
        continue;
      cells.emplace_back(Forward(face), Forward(given));
      for (const auto& [cell, next] : cells)
        if (!cell.IsSame(next)) _Exchanged.Replace(cell, next);
      return;
    }
  }
  KernelResult Result() { return StepOf(_Solid, _Exchanged); }

 private:
  static TopoDS_Shape Forward(const TopoDS_Shape& cell) { return cell.Oriented(TopAbs_FORWARD); }

  // Round neighbours need the edges' images: those that the given edges have lie on other surfaces, which are the same.
  bool LetNeighboursFollow(int face, const Pairs& pairs) const {
    std::vector<std::pair<TopoDS_Face, Placed>> moves;
    for (const auto& [edge, own] : pairs) {
      const int beside = _Graph.Across(_Graph.FindLink(edge), face);
      if (beside < 0) return false;
      if (IsFlat(_Graph.Face(beside))) continue;
      const std::optional<Placed> there = SurfaceOf(own, edge, _Graph.Face(beside));
      if (!there) return false;
      moves.emplace_back(_Graph.Face(beside), *there);
    }
    for (const auto& [neighbour, there] : moves)
      if (!(there == Placed::Of(neighbour))) PutOn(neighbour, there);
    return true;
  }

  const TopoDS_Shape _Solid;
  const FaceGraph _Graph;
  std::multimap<const Geom_Surface*, int> _Flat;
  BRepTools_ReShape _Exchanged;
};

// Finds the given faces again wherever a solid that leaves still has the same: whoever has marked them knows them by
// that. Changes faces of the solid, which must be a copy; the given ones stay as they are.
KernelResult WithGivenFaces(const TopoDS_Shape& solid, const std::vector<GivenFace>& given) {
  Exchange exchange(solid);
  for (const bool isOther : {true, false})  // what the solid has itself gives way
    for (const GivenFace& face : given)
      if (face.given.IsSame(face.own) != isOther && !face.given.Location().Transformation().IsNegative())
        exchange.Take(face.own, face.given);
  return exchange.Result();
}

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
  return OrNone([&] { return !ToSolid(solid).shape.IsNull(); });
}

// Edges and corners that part what closes on itself, but for those of faces that stay as they are.
TopTools_MapOfShape OpenCells(const FaceGraph& graph, const std::set<int>& staying) {
  TopTools_MapOfShape open;
  const auto stays = [&](const FaceGraph::Link& edge) {
    return staying.contains(edge.first) || staying.contains(edge.second);
  };
  for (int link : SeamsOf(graph)) {
    if (stays(graph.Links()[link])) continue;
    const TopoDS_Edge& edge = graph.Edge(link);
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
  for (const TopoDS_Edge& edge : EachEdge(solid)) {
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
      for (const TopoDS_Shape& end : EachPart(it.Value())) kept.Add(end);
  SurfaceMerger unify(whole.shape);
  unify.KeepShapes(kept);
  unify.Build();
  PaceImages(unify.Shape());
  whole.Then({unify.Shape(), unify.History()});
  const FaceGraph graph(original);
  for (int face = 0; face < graph.NbFaces(); face++)
    for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(face)}, *whole.history))
      if (!image.IsSame(graph.Face(face)) && !BRepCheck_Analyzer(image).IsValid()) staying.insert(face);
  for (const TopoDS_Face& each : EachFace(whole.shape))  // the kernel gives merged ones none
    if (BRep_Tool::Tolerance(each) < Precision::Confusion()) BRep_Builder().UpdateFace(each, Precision::Confusion());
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
  const auto whole = OrNone([&]() -> std::optional<KernelResult> {
    for (size_t known = 0, trials = 0; trials < 3 && (trials == 0 || staying.size() > known); trials++) {
      known = staying.size();
      KernelResult whole = Joined(original, staying);
      if (const KernelResult leaving = WithGivenFaces(whole.shape, given); isSound(leaving.shape))
        return whole.Then(leaving), whole;
      if (isSound(whole.shape)) return whole;
    }
    return {};
  });
  return whole.value_or(same);
}

}  // namespace kernel
