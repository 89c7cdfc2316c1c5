/*
 * Takes borders apart where they pass one corner more than once. Each edge of a wire becomes a
 * Side with its directions of travel, NextOf picks the way on at a corner, and LoopsOf walks the
 * sides and cuts off a loop whenever the walk is back at a corner it has passed. On this rest the
 * splitting of a face into parts, the giving of separate wires to one face, and the rebuilding of
 * faces after a shared corner was doubled. The results go through StepOf, so they carry a history
 * but are not yet in normal form.
 */
#include "PinchedFacesKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <BRepTools_ReShape.hxx>
#include <numbers>

#include "BordersKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// An edge as it runs around its face, and where it leads at both ends, in surface parameters.
struct Side {
  TopoDS_Edge edge;
  TopoDS_Vertex start, end;
  // Both point in the direction of travel, so the way back from the end of a side is the negative
  // of `arrives`.
  gp_Vec2d leaves, arrives;
  bool isTaken = false;
};

// The vertices already follow the orientation of the edge, but its image does not. For a reversed
// edge the derivative at `last` therefore belongs to the start, and both vectors are turned round.
// The face must be forward, so that the material lies to the left of the travel.
Side SideOf(const TopoDS_Edge& edge, const TopoDS_Face& forward) {
  Side side{edge, TopExp::FirstVertex(edge, true), TopExp::LastVertex(edge, true), {}, {}};
  const auto [image, first, last] = ImageOn(forward, edge);
  const bool turned = edge.Orientation() == TopAbs_REVERSED;
  gp_Pnt2d point;
  image->D1(turned ? last : first, point, side.leaves);
  image->D1(turned ? first : last, point, side.arrives);
  if (turned) side.leaves.Reverse(), side.arrives.Reverse();
  return side;
}

// The border goes on with the next edge to the right of where it came from: the material between both lies on its left.
// At a pole it first leads along that.
int NextOf(const Side& side, const std::vector<Side>& sides) {
  int next = -1;
  double least = 0;
  for (int i = 0; i < int(sides.size()); i++) {
    if (sides[i].isTaken || !sides[i].start.IsSame(side.end)) continue;
    if (BRep_Tool::Degenerated(sides[i].edge)) return i;
    // Counted counterclockwise from the way back. Arriving along (1, 0), the way back is (-1, 0):
    // a side that leaves along (0, -1) has a turn of pi/2, one along (0, 1) gets -pi/2 and so 3/2
    // pi. The least turn, here the first, is the sharpest to the right.
    double turn = sides[i].leaves.Angle(-side.arrives);
    // A side that leads straight back has the angle 0 and becomes a full turn, so it is the last
    // choice and not the first.
    if (turn <= 0) turn += 2 * std::numbers::pi;
    if (next < 0 || turn < least) next = i, least = turn;
  }
  return next;
}

// Takes the sides in the order of the walk. The closed flag is set without a test, so the caller
// must pass a run that ends where it began.
TopoDS_Wire WireOf(const std::vector<const Side*>& sides) {
  TopoDS_Wire wire;
  const BRep_Builder builder;
  builder.MakeWire(wire);
  for (const Side* side : sides) builder.Add(wire, side->edge);
  wire.Closed(true);
  return wire;
}

// The border in pieces that pass each corner once; empty when it does not close.
std::vector<TopoDS_Wire> LoopsOf(std::vector<Side>& sides) {
  // Say the sides are X-A, A-B, B-A and A-X, walked in this order. After B-A the walk is at A
  // again, where the second side started, so the second and third become a loop and the first
  // stays in `way`. Then A-X reaches X, the rest becomes the other loop, and `way` is empty. The
  // pointers in `way` lead into `sides`, which must not grow meanwhile.
  std::vector<TopoDS_Wire> loops;
  for (Side& start : sides) {
    if (start.isTaken || BRep_Tool::Degenerated(start.edge)) continue;
    std::vector<const Side*> way;
    for (Side* at = &start;;) {
      at->isTaken = true;
      way.push_back(at);
      const int next = NextOf(*at, sides);
      // A degenerated side starts and ends at the same pole. If one comes next, the loop must not
      // be cut yet, or that side would be missing from it.
      if (next < 0 || !BRep_Tool::Degenerated(sides[next].edge)) {
        const auto passed = std::ranges::find_if(
            way, [&](const Side* each) { return !BRep_Tool::Degenerated(each->edge) && each->start.IsSame(at->end); });
        if (passed != way.end()) loops.push_back(WireOf({passed, way.end()}));
        way.erase(passed, way.end());
        if (way.empty()) break;
      }
      // The walk is stuck with sides left over: the loops found so far are given up too, as they
      // would be only a part of the border.
      if (next < 0) return {};
      at = &sides[next];
    }
  }
  return loops;
}

// Each corner should start one edge. A border of four edges that meets itself in one corner has
// three different starts, and 3 < 4. Degenerated edges do not count, since they start where the
// next edge does.
bool IsPinched(const TopoDS_Wire& wire) {
  TopTools_IndexedMapOfShape starts;
  int edges = 0;
  for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
    if (BRep_Tool::Degenerated(edge)) continue;
    starts.Add(TopExp::FirstVertex(edge, true));
    edges++;
  }
  return starts.Extent() < edges;
}

// The kernel's dividing may leave edges without one: others refuse the face.
bool HasAllImages(const TopoDS_Face& forward) {
  return std::ranges::none_of(EachEdge(forward), [&](auto& edge) { return ImageOn(forward, edge).curve.IsNull(); });
}

// All borders of a face, which pass each corner once. Empty when they did so before, or do not close.
std::vector<TopoDS_Wire> PartedBorders(const TopoDS_Face& forward) {
  bool isPinched = false;
  for (const TopoDS_Shape& each : EachPart(forward)) {
    // A face that holds anything besides wires, such as a loose vertex, is left alone.
    if (each.ShapeType() != TopAbs_WIRE) return {};
    isPinched = isPinched || IsPinched(TopoDS::Wire(each));
  }
  // SideOf reads the image of every edge without a test for null, so this check has to come first.
  if (!isPinched || !HasAllImages(forward)) return {};
  std::vector<TopoDS_Wire> borders;
  for (const TopoDS_Wire& wire : EachPart<TopoDS_Wire>(forward)) {
    std::vector<TopoDS_Wire> loops = {wire};
    if (IsPinched(wire)) {
      std::vector<Side> sides;
      for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) sides.push_back(SideOf(edge, forward));
      loops = LoopsOf(sides);
      // One border that does not close is enough to leave the whole face as it was.
      if (loops.empty()) return {};
    }
    borders.insert(borders.end(), loops.begin(), loops.end());
  }
  return borders;
}

// Empty when the face is in one part.
std::vector<TopoDS_Shape> PartsOf(const TopoDS_Face& face) {
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  std::vector<TopoDS_Wire> outlines, holes;
  // The sign of the area tells the way round: positive is an outline, the rest are holes. This
  // again needs the forward face.
  for (const TopoDS_Wire& border : PartedBorders(forward))
    (Border(forward, border).Area() > 0 ? outlines : holes).push_back(border);
  // A hole that merely touches the outline leaves one outline, so the face is still in one part
  // and is not exchanged here.
  if (outlines.size() < 2) return {};
  std::vector<TopoDS_Shape> parts;
  for (const TopoDS_Wire& outline : outlines) {
    std::vector<TopoDS_Shape> own{outline};
    const Border border(forward, outline);
    // One point of the hole stands for all of it, which is enough because the borders no longer
    // cross into one another.
    for (const TopoDS_Wire& hole : holes)
      if (border.TurnsAround(Border(forward, hole).Start()) == 1) own.push_back(hole);
    parts.push_back(WithWires(face, own));
  }
  return parts;
}

}  // namespace

// Faces of `before` stay as they are, and those for which no pieces are given.
static KernelResult Exchanged(const TopoDS_Shape& shape, const TopoDS_Shape& before,
                              const std::function<std::vector<TopoDS_Shape>(const TopoDS_Face&)>& piecesOf) {
  // The pieces are collected for all faces first and exchanged in one go, so the loop runs over an
  // unchanged shape.
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_FACE);
  BRepTools_ReShape exchanged;
  for (const TopoDS_Face& face : EachFace(shape))
    if (!known.Contains(face))
      if (const std::vector<TopoDS_Shape> pieces = piecesOf(face); !pieces.empty())
        exchanged.Replace(face, Unpacked(CompoundOf(pieces)));
  return StepOf(shape, exchanged);
}

KernelResult WithoutPinchedFaces(const TopoDS_Shape& shape, const TopoDS_Shape& before) {
  return Exchanged(shape, before,
                   [](const TopoDS_Face& face) { return IsFlat(face) ? std::vector<TopoDS_Shape>() : PartsOf(face); });
}

KernelResult WithTouchingBordersParted(const TopoDS_Shape& shape, const TopoDS_Shape& before) {
  return Exchanged(shape, before, [](const TopoDS_Face& face) -> std::vector<TopoDS_Shape> {
    const std::vector<TopoDS_Wire> borders = PartedBorders(TopoDS::Face(face.Oriented(TopAbs_FORWARD)));
    // Touching borders alone are no reason to change a face: one that the checker accepts stays.
    // The check runs only where there are borders to part.
    if (borders.empty() || BRepCheck_Analyzer(face).IsValid()) return {};
    return {WithWires(face, {borders.begin(), borders.end()})};
  });
}

namespace {

// The edges at a corner, by the borders that they belong to: faces that come there once hold theirs together. One group
// where no face comes twice.
std::vector<std::vector<int>> StrandsAt(const FaceGraph& graph, const TopoDS_Vertex& corner) {
  // Suppose a face has the links 0 to 3 at the corner, a second face 0 and 1, a third 2 and 3.
  // Each link starts as its own strand. The first face has four links and joins nothing, the
  // others join theirs, and {0, 1} and {2, 3} remain. Where no face has more than two links the
  // result is empty, which the caller treats like a single strand.
  std::map<int, std::vector<int>> byFace;
  for (const int link : graph.LinksAt(corner))
    for (const int face : {graph.Links()[link].first, graph.Links()[link].second}) byFace[face].push_back(link);
  if (std::ranges::all_of(byFace, [](const auto& each) { return each.second.size() <= 2; })) return {};
  std::vector<std::vector<int>> strands;
  for (const int link : graph.LinksAt(corner)) strands.push_back({link});
  const auto strandOf = [&](int link) {
    return std::ranges::find_if(strands, [&](const auto& each) { return std::ranges::count(each, link) > 0; });
  };
  for (const auto& [face, links] : byFace) {
    if (face < 0 || links.size() != 2 || strandOf(links[0]) == strandOf(links[1])) continue;
    // Copied before the erasure destroys it. The target is looked up again afterwards, because
    // erasing moves the strands behind it.
    const std::vector<int> joined = *strandOf(links[1]);
    strands.erase(strandOf(links[1]));
    strandOf(links[0])->insert(strandOf(links[0])->end(), joined.begin(), joined.end());
  }
  return strands;
}

}  // namespace

KernelResult WithTouchingCornersParted(const TopoDS_Shape& shape, const std::vector<TopoDS_Face>& faces) {
  const FaceGraph graph(shape);
  const BRep_Builder builder;
  TopTools_IndexedMapOfShape corners;
  for (const TopoDS_Face& face : faces) TopExp::MapShapes(face, TopAbs_VERTEX, corners);
  NCollection_DataMap<TopoDS_Shape, TopoDS_Shape, TopTools_ShapeMapHasher> edges;
  std::set<int> touched;
  for (int index = 1; index <= corners.Extent(); index++) {
    const TopoDS_Shape& corner = corners(index);
    const std::vector<std::vector<int>> strands = StrandsAt(graph, TopoDS::Vertex(corner));
    // The first strand keeps the old corner, so a corner with n strands gets n - 1 new ones.
    for (size_t i = 1; i < strands.size(); i++) {
      const TopoDS_Shape own = corner.EmptyCopied();
      for (const int link : strands[i]) {
        const TopoDS_Edge& edge = graph.Edge(link);
        // An edge may have been copied already for its other corner. Going on from that copy keeps
        // both changes; starting from the original would lose the first.
        const TopoDS_Shape old = (edges.IsBound(edge) ? edges.Find(edge) : edge).Oriented(TopAbs_FORWARD);
        TopoDS_Shape next = old.EmptyCopied();
        for (const TopoDS_Shape& end : EachPart(old))
          builder.Add(next, end.IsSame(corner) ? own.Oriented(end.Orientation()) : end);
        edges.Bind(edge, next);
      }
    }
    if (strands.size() > 1)
      for (const int link : graph.LinksAt(TopoDS::Vertex(corner)))
        touched.insert({graph.Links()[link].first, graph.Links()[link].second});
  }
  // Their borders join in another way now.
  const Handle(BRepTools_ReShape) parted = new BRepTools_ReShape;
  // Done once all corners are parted, so a face that has several of them is rebuilt a single time,
  // with the final edges.
  for (const int index : touched) {
    const TopoDS_Face old = TopoDS::Face(graph.Face(index).Oriented(TopAbs_FORWARD));
    TopoDS_Shape face = old.EmptyCopied();
    std::vector<Side> sides;
    for (const TopoDS_Edge& edge : EachEdge(old)) {
      const TopoDS_Shape* next = edges.Seek(edge);
      // The copied edge still has its image on the old surface, so its directions can be read
      // there. Its vertices are new, which keeps LoopsOf from crossing over to another strand.
      sides.push_back(SideOf(next ? TopoDS::Edge(next->Oriented(edge.Orientation())) : edge, old));
    }
    for (const TopoDS_Wire& loop : LoopsOf(sides)) builder.Add(face, loop);
    parted->Replace(graph.Face(index), face.Oriented(graph.Face(index).Orientation()));
  }
  for (decltype(edges)::Iterator it(edges); it.More(); it.Next()) parted->Replace(it.Key(), it.Value());
  if (!touched.empty()) return StepOf(shape, *parted);
  return {shape};
}

}  // namespace kernel
