/*
 * Merges neighbouring faces that lie on one surface, and lets a change treat several such faces as
 * one before they are parted again. Where curved faces may merge across given edges, a trial on a
 * copy decides first whether the result is sound. A change as one face merges across the chosen
 * edges, applies the change and cuts along the same edges, lengthened where the skin has grown;
 * the history is chained in that order.
 */
#include "SimplifyKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <TopTools_MapOfShape.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "MergeableFaces.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"

inline namespace kernel {

namespace {

Handle(ShapeUpgrade_UnifySameDomain)
    Merged(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  const Handle(ShapeUpgrade_UnifySameDomain) unifier = new SurfaceMerger(shape);
  unifier->SetLinearTolerance(tolerance);
  TopTools_IndexedMapOfShape going;
  for (const TopoDS_Shape& cell : across) TopExp::MapShapes(cell, going);
  TopTools_MapOfShape kept;
  // Without `across` this loop keeps nothing, so merging is free everywhere. Otherwise all edges
  // and vertices but the given ones are kept; `going` also holds the ends of given edges, so these
  // may vanish.
  for (const TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer cell(shape, type); cell.More() && !across.empty(); cell.Next())
      if (!going.Contains(cell.Current())) kept.Add(cell.Current());
  KeepWhatMakesNoFace(shape, kept);
  unifier->KeepShapes(kept);
  unifier->Build();
  return unifier;
}

// Halves of a round face that merge with those of another one can come out inside out, and the kernel's merger damages
// the old faces on the way: it shows on a copy.
bool MergesSoundly(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  const FaceGraph graph(shape);
  // Edges that the graph does not know count as flat, and so does an empty list: simplifying
  // without given edges skips the trial. One face of each link is enough to look at, as only faces
  // on a common surface merge.
  const bool allFlat = std::ranges::all_of(across, [&](const TopoDS_Shape& edge) {
    const int link = graph.FindLink(edge);
    return link < 0 || FormOf(graph.Face(graph.Links()[link].first)).kind == SurfaceKind::Plane;
  });
  if (allFlat) return true;
  // The copy has cells of its own but shares the curves and surfaces. Cells are found by identity,
  // so the given edges have to be translated into their copies.
  BRepBuilderAPI_Copy copy(shape, Standard_False);
  std::vector<TopoDS_Shape> same;
  for (const TopoDS_Shape& cell : across) same.push_back(copy.ModifiedShape(cell));
  return NewFacesAreSound(copy.Shape(), Merged(copy.Shape(), tolerance, same)->Shape());
}

}  // namespace

KernelResult Simplify(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  CheckGiven({shape});
  return Guarded("the body cannot be simplified", {shape}, [&] {
    if (!MergesSoundly(shape, tolerance, across)) throw KernelFailure("the faces do not merge", across);
    InputGuard guard(shape);
    const Handle(ShapeUpgrade_UnifySameDomain) unifier = Merged(shape, tolerance, across);
    const Handle(BRepTools_History) history = unifier->History();
    return guard.Separated(OutcomeOf({shape}, unifier->Shape(),
                                     {[&](const TopoDS_Shape& cell) { return history->Modified(cell); },
                                      [&](const TopoDS_Shape& cell) { return history->Generated(cell); }}));
  });
}

TopoDS_Edge Lengthened(const TopoDS_Edge& edge, bool atStart, double length) {
  double range[2];
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, range[0], range[1]);
  if (IsFree(curve)) return edge;
  // The range follows the curve, but `atStart` follows the edge: the start of a reversed edge is
  // the upper end of the range.
  const bool first = atStart == (edge.Orientation() != TopAbs_REVERSED);
  gp_Pnt point;
  gp_Vec tangent;
  curve->D1(range[first ? 0 : 1], point, tangent);
  // Dividing by the speed of the curve turns a length into a parameter. On a circle of radius 5
  // the speed is 5, so 10 mm add 2 radians. Where the speed varies along the curve, the length is
  // approximate.
  range[first ? 0 : 1] += (first ? -length : length) / tangent.Magnitude();
  const TopoDS_Vertex tip = BRepBuilderAPI_MakeVertex(curve->Value(range[first ? 0 : 1]));
  // The end that does not move keeps its vertex, so the edge stays connected there.
  const TopoDS_Vertex start = first ? tip : TopExp::FirstVertex(edge), end = first ? TopExp::LastVertex(edge) : tip;
  return TopoDS::Edge(
      BRepBuilderAPI_MakeEdge(curve, start, end, range[0], range[1]).Edge().Oriented(edge.Orientation()));
}

std::vector<TopoDS_Edge> InnerEdgesAt(const TopoDS_Shape& skin, const TopoDS_Vertex& vertex) {
  const FaceGraph graph(skin);
  std::vector<TopoDS_Edge> edges;
  // A negative second face marks a border edge, which is left out.
  for (const int link : graph.LinksAt(vertex))
    if (graph.Links()[link].second >= 0) edges.push_back(graph.Edge(link));
  return edges;
}

// Where an end was on the border, and the skin has grown there, the edge runs on until it leaves the skin.
static TopoDS_Edge RunningOut(TopoDS_Edge edge, const TopoDS_Shape& before, const TopoDS_Shape& skin) {
  const TopoDS_Shape border = FreeBorder(skin).shape;
  const auto isOn = [](const TopoDS_Shape& shape, const TopoDS_Vertex& end) {
    return NearestPoints(shape, end).distance < LengthTolerance;
  };
  // Twice the diagonal of the skin's box bounds the search, which also ends it for free forms that
  // do not get longer at all.
  const double most = 2 * std::sqrt(BoxOf(skin).SquareExtent());
  for (const bool atStart : {true, false}) {
    const auto end = [&] { return atStart ? TopExp::FirstVertex(edge, true) : TopExp::LastVertex(edge, true); };
    // Ends that were inside the old skin stay, and so do those that are on the new border already.
    if (!isOn(before, end()) || isOn(border, end())) continue;
    // The steps add up: after 1, 2 and 4 the edge is 7 longer. The last one may reach beyond the
    // skin.
    for (double length = 1; isOn(skin, end()) && length < most; length *= 2) edge = Lengthened(edge, atStart, length);
  }
  return edge;
}

// Faces merge only across all that they share, also where a hole parts the edge between them.
static std::vector<TopoDS_Edge> AllEdgesBetweenFacesAt(const std::vector<TopoDS_Edge>& edges,
                                                       const TopoDS_Shape& skin) {
  const FaceGraph graph(skin);
  TopTools_MapOfShape others;
  for (const FaceGraph::Link& link : graph.Links()) others.Add(link.edge);
  // What remains are the edges that must not be crossed, so the pieces are groups of faces that
  // hang together through the given edges.
  for (const TopoDS_Edge& edge : edges) others.Remove(edge);
  std::vector<int> pieceOf(graph.NbFaces());
  const std::vector<std::vector<int>> pieces = PiecesOf(graph, others);
  for (size_t i = 0; i < pieces.size(); i++)
    for (const int face : pieces[i]) pieceOf[face] = static_cast<int>(i);
  std::vector<TopoDS_Edge> all;
  // Takes each edge between two faces of one group. Where a hole parts the edge between two faces
  // in two and only one half is given, both come back. Seams have the same face twice and stay
  // out.
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second >= 0 && link.first != link.second && pieceOf[link.first] == pieceOf[link.second])
      all.push_back(link.edge);
  return all;
}

KernelResult ChangeAsOneFace(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges,
                             const std::function<KernelResult(const KernelResult&)>& change) {
  const std::vector<TopoDS_Edge> between = AllEdgesBetweenFacesAt(edges, skin);
  KernelResult steps = Simplify(skin, SameSurfaceGap, {between.begin(), between.end()});
  const KernelResult changed = change(steps);
  const TopoDS_Shape before = FreeBorder(skin).shape;
  std::vector<TopoDS_Shape> borders;
  // Needs the skin after the change, to see how far it has grown, and the old border, to know
  // which ends were on it.
  for (const TopoDS_Edge& edge : between) borders.push_back(RunningOut(edge, before, changed.shape));
  const KernelResult parted = CutBySkin(changed.shape, CompoundOf(borders));
  const auto holds = [](const TopoDS_Shape& face, const TopoDS_Shape& other) {
    const TopoDS_Face inner = TopoDS::Face(other);
    return LocateInFace(TopoDS::Face(face), InnerPoint(inner)) < 0;
  };
  const std::vector<TopoDS_Face> old = FacesIn(skin), now = FacesIn(parted.shape);
  const auto isStillWhole = [&](const TopoDS_Face& face) {
    return std::ranges::count_if(old, [&](const TopoDS_Face& each) { return holds(face, each); }) > 1;
  };
  // More faces than before mean that the cut left extra pieces. Fewer are accepted where the
  // change has consumed a face, but not where a new face holds inner points of two old ones: there
  // an edge failed to part it.
  if (now.size() > old.size() || (now.size() < old.size() && std::ranges::any_of(now, isStillWhole)))
    throw KernelFailure("there is no room for the change", {between.begin(), between.end()});
  // `steps` holds the merge so far. The change and the cut follow in the order they were made, so
  // that images lead from the given skin to the parted one.
  steps.Then(changed);
  steps.Then(parted);
  return OutcomeOf({skin}, parted.shape,
                   {[&](const TopoDS_Shape& cell) {
                      // After merging and cutting, each old face has all pieces of the merged one
                      // as images. Only those that lie where it was are its own. The test goes
                      // both ways, since a piece may have become larger or smaller than the old
                      // face.
                      const TopTools_ListOfShape images = steps.history->Modified(cell);
                      if (cell.ShapeType() != TopAbs_FACE || images.Extent() < 2) return images;
                      TopTools_ListOfShape own;
                      for (const TopoDS_Shape& image : images)
                        if (holds(image, cell) || holds(cell, image)) own.Append(image);
                      return own;
                    },
                    [&](const TopoDS_Shape& cell) { return steps.history->Generated(cell); }});
}

}  // namespace kernel
