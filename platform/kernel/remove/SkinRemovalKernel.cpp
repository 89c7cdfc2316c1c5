#include "SkinRemovalKernel.h"

#include <BRepTools_ReShape.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopTools_MapOfShape.hxx>
#include <gp_Lin.hxx>

#include "Cells.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "OffsetSkinKernel.h"
#include "OutcomeKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkinHolesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

double ThinOn(const TopoDS_Shape& skin) {
  return std::sqrt(BoxOf(skin).SquareExtent()) / 200;
}

// `fill` makes a solid of the skin for as long as it takes; what runs beside the faces there goes with them.
KernelResult RemoveFilled(const TopoDS_Shape& skin, const std::vector<TopoDS_Face>& faces,
                          std::vector<TopoDS_Face>* left, const RemoveFromSolid& removeFrom,
                          const std::function<KernelResult(const TopoDS_Shape&)>& fill) {
  if (left) left->clear();
  const auto remove = [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
    std::vector<TopoDS_Face> given, stuck;
    for (const TopoDS_Face& face : faces) given.push_back(TopoDS::Face(ImageOf(face, way)));
    for (const TopoDS_Face& face : faces)
      for (const TopoDS_Shape& beside : way.Generated(face))
        if (beside.ShapeType() == TopAbs_FACE) given.push_back(TopoDS::Face(beside));
    const KernelResult removed = removeFrom(solid, given, left ? &stuck : nullptr);
    for (size_t i = 0; i < faces.size(); i++)
      if (HasCell(stuck, given[i])) left->push_back(faces[i]);
    return removed;
  };
  return WorkAsSolid(skin, remove, fill);
}

// Whether an edge lies where another one does, or would if it were longer.
bool LiesAlong(const TopoDS_Edge& edge, const TopoDS_Edge& old) {
  const gp_Pnt middle = MiddlePoint(edge);
  const CurveForm form = FormOf(old);
  if (form.kind == CurveKind::Line) return gp_Lin(form.frame.Axis()).Distance(middle) < LengthTolerance;
  return ProjectOnEdge(old, middle).distance < LengthTolerance;
}

// Where the neighbours of a gap have not met, they have a border there that the skin did not have.
bool HasNewBorder(const TopoDS_Shape& skin, const KernelResult& removed) {
  const std::vector<TopoDS_Edge> old = FreeEdges(skin);
  TopTools_MapOfShape known;
  for (const TopoDS_Edge& edge : ImagesOf(old, *removed.history)) known.Add(edge);
  return std::ranges::any_of(FreeEdges(removed.shape), [&](const TopoDS_Edge& edge) {
    return !known.Contains(edge) && std::ranges::none_of(old, [&](auto& each) { return LiesAlong(edge, each); });
  });
}

// What hangs together without the erased faces stays, or goes as one piece beside a larger one, such as the floor of a
// pocket. Nothing comes apart.
bool KeepsTheRest(const TopoDS_Shape& skin, const std::vector<TopoDS_Face>& faces, const KernelResult& removed) {
  const FaceGraph graph(skin);
  if (PiecesOf(FaceGraph(removed.shape)).size() > PiecesOf(graph).size()) return false;
  std::vector<bool> isOther;
  for (int face = 0; face < graph.NbFaces(); ++face) isOther.push_back(!HasCell(faces, graph.Face(face)));
  const TopTools_IndexedMapOfShape now = CellsIn(removed.shape, TopAbs_FACE);
  const auto isThere = [&](int face) {
    return std::ranges::any_of(ImagesOf(std::vector{graph.Face(face)}, *removed.history),
                               [&](const TopoDS_Face& image) { return now.Contains(image); });
  };
  double largest = 0;
  bool staysLargest = true;
  for (const std::vector<int>& piece : PiecesAmong(graph, isOther)) {
    const auto nbThere = std::ranges::count_if(piece, isThere);
    if (nbThere != 0 && nbThere != std::ssize(piece)) return false;
    double area = 0;
    for (const int face : piece) area += AreaOf(graph.Face(face));
    if (area > largest) largest = area, staysLargest = nbThere > 0;
  }
  return staysLargest;
}

int NbBorders(const TopoDS_Shape& skin) {
  return ShapeAnalysis_FreeBounds(AsShell(skin)).GetClosedWires().NbChildren();
}

// Forms in the middle of faces leave nothing but borders there, which go. Null for others.
KernelResult RemoveFromInside(const TopoDS_Shape& skin, const std::vector<TopoDS_Face>& faces) {
  const FaceGraph graph(skin);
  std::vector<bool> isGone(graph.NbFaces());
  BRepTools_ReShape without;
  for (const TopoDS_Face& face : faces) {
    const int own = graph.FindFace(face);
    if (own < 0) return {};
    isGone[own] = true;
    without.Remove(face);
  }
  std::vector<TopoDS_Edge> border;
  for (const FaceGraph::Link& link : graph.Links()) {
    if (link.crowded) return {};
    if (link.second >= 0 && isGone[link.first] != isGone[link.second]) border.push_back(link.edge);
  }
  KernelResult rest = StepOf(skin, without);
  if (border.empty() || rest.shape.IsNull()) return {};
  rest.Then(WithoutHoles(rest.shape, border));
  const TopTools_IndexedMapOfShape there = CellsIn(rest.shape, TopAbs_EDGE);
  const bool isOpen = std::ranges::any_of(border, [&](const TopoDS_Edge& edge) { return there.Contains(edge); });
  return isOpen ? KernelResult() : rest;
}

}  // namespace

KernelResult RemoveFromSkin(const TopoDS_Shape& skin, const std::vector<TopoDS_Face>& faces,
                            std::vector<TopoDS_Face>* left, const RemoveFromSolid& remove) {
  if (left) left->clear();
  KernelResult removed = RemoveFromInside(skin, faces);
  if (!removed.shape.IsNull() && KeepsTheRest(skin, faces, removed)) return removed;
  std::vector<TopoDS_Face> stuck = faces;
  try {
    removed = RemoveFilled(skin, faces, left ? &stuck : nullptr, remove, CloseShell);
    const bool isDone = !left || stuck.empty(), isClosed = !HasNewBorder(skin, removed);
    if (isDone && isClosed && KeepsTheRest(skin, faces, removed)) return removed;
    if (isDone || !isClosed) stuck = faces;
  } catch (const KernelFailure&) {
    EditEffort::RefuseWhenSpent();
    stuck = faces;
  }
  // The lids that close a bent skin may be in the way. The walls around a thin solid on it never are.
  try {
    const auto thicken = [](const TopoDS_Shape& open) { return Thicken(open, 0, ThinOn(open)); };
    const KernelResult onThin = RemoveFilled(skin, faces, left, remove, thicken);
    if (NbBorders(onThin.shape) <= NbBorders(skin) && !HasNewBorder(skin, onThin) && KeepsTheRest(skin, faces, onThin))
      return onThin;
  } catch (const KernelFailure&) {
    EditEffort::RefuseWhenSpent();
  }
  if (stuck.size() == faces.size()) throw KernelFailure("a gap would stay", {faces.begin(), faces.end()});
  *left = stuck;
  return removed;
}

// Walls of a flat sheet can be higher, and their neighbours may meet as much farther out.
static double HeightOfWallsOn(const TopoDS_Shape& skin) {
  const std::vector<TopoDS_Face> faces = FacesIn(skin);
  const bool isFlat = FormOf(faces[0]).kind == SurfaceKind::Plane &&
                      std::ranges::all_of(faces, [&](auto& face) { return OnSameSurface(faces[0], face); });
  return ThinOn(skin) * (isFlat ? 20 : 1);
}

// A thin solid on the skin has a wall on every border edge. Without the wall its neighbours meet.
KernelResult RemoveBorder(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges,
                          std::vector<TopoDS_Edge>* left) {
  const auto bounds = [](const TopoDS_Shape& edge, const TopoDS_Shape& face) {
    return std::ranges::any_of(EachEdge(face), [&](const TopoDS_Edge& each) { return each.IsSame(edge); });
  };
  const auto removeWalls = [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
    TopTools_MapOfShape own;
    for (const TopoDS_Face& face : EachFace(skin)) own.Add(ImageOf(face, way));
    std::vector<TopoDS_Face> walls, standing;
    for (const TopoDS_Edge& edge : edges)
      for (const TopoDS_Face& face : EachFace(solid))
        if (!own.Contains(face) && bounds(ImageOf(edge, way), face)) walls.push_back(face);
    if (walls.size() != edges.size()) throw KernelFailure("the edges are no border of the skin");
    const KernelResult done = RemoveFaces(solid, walls, left ? &standing : nullptr);
    for (size_t i = 0; i < edges.size(); i++)
      if (HasCell(standing, walls[i])) left->push_back(edges[i]);
    return done;
  };
  if (left) left->clear();
  try {
    return WorkAsSolid(skin, removeWalls,
                       [&](const TopoDS_Shape& open) { return Thicken(open, 0, HeightOfWallsOn(open)); });
  } catch (const KernelFailure& failure) {
    throw KernelFailure(failure.reason, {edges.begin(), edges.end()});
  }
}

}  // namespace kernel
