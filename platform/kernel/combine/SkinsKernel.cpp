/*
 * Cuts skins with faces or wires, decides which pieces stay, and builds simple surfaces to cut
 * with. The cutting functions share one path: a splitter divides the faces, the edges along the
 * cuts part them into connected pieces, and a function given by the caller chooses among these.
 * Sides are told from the cutter's normals or, for wires, from how many of them surround a piece.
 * Trimming by a solid goes its own way: skin and walls are fused, and the pieces of skin within
 * the solid are collected with the walls that their borders lie on.
 */
#include "SkinsKernel.h"

#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <Geom_SphericalSurface.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <gp_Circ.hxx>
#include <gp_Cylinder.hxx>

#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

namespace {

// Where the normals of a skin point to at one of its points; over a fold between those of both sides. Nowhere on its
// border and at corners.
std::optional<gp_Vec> NormalAt(const FaceGraph& skin, const BRepExtrema_DistShapeShape& distance, int solution) {
  const TopoDS_Shape support = distance.SupportOnShape2(solution);
  if (distance.SupportTypeShape2(solution) == BRepExtrema_IsInFace) {
    double u = 0, v = 0;
    distance.ParOnFaceS2(solution, u, v);
    return OutwardNormal(TopoDS::Face(support), {u, v});
  }
  // Only an edge with faces on both sides can give a normal here. The sum of the two is not
  // brought to unit length, as only its sign against another vector is used.
  const int fold = distance.SupportTypeShape2(solution) == BRepExtrema_IsOnEdge ? skin.FindLink(support) : -1;
  if (fold < 0 || skin.Links()[fold].second < 0) return {};
  const gp_Pnt point = distance.PointOnShape2(solution);
  return gp_Vec(OutwardNormal(skin.Face(skin.Links()[fold].first), point)) +
         gp_Vec(OutwardNormal(skin.Face(skin.Links()[fold].second), point));
}

// A point of a piece as far from the cutter as its faces have one inside, and how it lies to the cutter's normals.
bool LiesBehind(const FaceGraph& graph, const std::vector<int>& piece, const TopoDS_Shape& cutter) {
  const FaceGraph skin(cutter);
  double farthest = -1, side = 0;
  for (const int i : piece) {
    const gp_Pnt point = InnerPoint(graph.Face(i));
    const BRepExtrema_DistShapeShape distance(BRepBuilderAPI_MakeVertex(point), cutter);
    for (int k = 1; k <= distance.NbSolution(); k++) {
      const std::optional<gp_Vec> normal = NormalAt(skin, distance, k);
      // The point farthest from the cutter decides, because near the cut the sign hangs on tiny
      // distances. Nearest points without a normal are passed over, and of equally far ones the
      // first counts.
      if (!normal || distance.Value() <= farthest) continue;
      farthest = distance.Value();
      // With a cutter at height 0 whose normal points up, a point at height -3 gives -3 and lies
      // behind; one at height 3 gives 3 and lies in front.
      side = gp_Vec(distance.PointOnShape2(k), point).Dot(*normal);
    }
  }
  if (farthest < 0) throw KernelFailure("a piece lies beyond the border of what cuts it", {cutter});
  return side < 0;
}

// How many wires surround each piece: 0 for those that reach the skin's own border beside the wires.
std::vector<int> DepthsOf(const FaceGraph& graph, const std::vector<std::vector<int>>& pieces,
                          const TopTools_MapOfShape& wires) {
  // One more than the number of pieces is larger than any depth that can be reached from a border,
  // so it serves as infinity. The depths then sink until a pass changes nothing.
  const int unknown = static_cast<int>(pieces.size()) + 1;
  std::vector<int> pieceOf(graph.NbFaces()), depths(pieces.size(), unknown);
  for (size_t i = 0; i < pieces.size(); i++)
    for (const int face : pieces[i]) pieceOf[face] = static_cast<int>(i);
  for (bool changed = true; changed;) {
    changed = false;
    const auto reach = [&](int face, int depth) {
      int& known = depths[pieceOf[face]];
      if (depth < known) known = depth, changed = true;
    };
    for (const FaceGraph::Link& link : graph.Links()) {
      const int across = wires.Contains(link.edge) ? 1 : 0;
      // Beyond a free edge the depth is 0, and crossing a wire adds 1. On a disc with two circles,
      // one within the other, the outer ring gets 0, the ring between them 1 and the core 2.
      reach(link.first, (link.second < 0 ? 0 : depths[pieceOf[link.second]]) + across);
      if (link.second >= 0) reach(link.second, depths[pieceOf[link.first]] + across);
    }
  }
  return depths;
}

// No point of the box is farther from the frame's origin than the box's diagonal plus the way to
// one of its corners; a tenth is added on top. A cube of side 10 with the frame at its low corner
// gives 1.1 * (17.32 + 17.32), about 38.1.
double ReachOf(const gp_Ax3& frame, const Bnd_Box& box) {
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  return 1.1 * (low.Distance(high) + std::max(frame.Location().Distance(low), frame.Location().Distance(high)));
}

}  // namespace

// Edges of a skin along which a face cuts it: nothing new parts the faces beside them.
static std::vector<TopoDS_Shape> OldEdgesIn(const std::vector<TopoDS_Shape>& cutters, const FaceGraph& graph) {
  std::vector<TopoDS_Face> faces;
  for (const TopoDS_Shape& cutter : cutters)
    for (const TopoDS_Face& face : EachFace(cutter)) faces.push_back(face);
  const DepthGauge depth(faces);
  const auto isOn = [&](const gp_Pnt& point) { return depth.At(point, 2 * LengthTolerance) < LengthTolerance; };
  std::vector<TopoDS_Shape> edges;
  for (const FaceGraph::Link& link : graph.Links()) {
    if (link.second < 0 || BRep_Tool::Degenerated(link.edge)) continue;
    const auto [curve, first, last] = PieceOf(link.edge);
    const auto isThere = [&](double share) { return isOn(curve->Value(std::lerp(first, last, share))); };
    // Three points tell an edge that runs along the cutter from one that merely crosses it. The
    // faces beside it must leave the cutter: where one of them lies on it, the edge is no cut.
    if (std::ranges::all_of(std::array{0.5, 0.1, 0.8}, isThere) && !isOn(InnerPoint(graph.Face(link.first))) &&
        !isOn(InnerPoint(graph.Face(link.second))))
      edges.push_back(link.edge);
  }
  return edges;
}

// Cuts a skin. `choose(graph, pieces, cuts)` answers for each piece whether it stays.
template <class Choose>
static KernelResult KeepPieces(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& cutters,
                               const Choose& choose) {
  // The skin comes first and the cutters follow in their order. The shape is split, its faces are
  // grouped into pieces that end at the cuts, and each piece that `choose` keeps becomes a shell
  // of its own.
  std::vector<TopoDS_Shape> inputs = cutters;
  inputs.insert(inputs.begin(), skin);
  CheckGiven(inputs);
  return Guarded("the skin cannot be cut", inputs, [&]() -> KernelResult {
    BRepAlgoAPI_Splitter splitter;
    splitter.SetArguments(ListOf({skin}));
    splitter.SetTools(ListOf(cutters));
    splitter.SetNonDestructive(Standard_True);
    BuildInTime(splitter);
    if (splitter.HasErrors()) throw KernelFailure("the skin cannot be cut", inputs);

    const FaceGraph graph(splitter.Shape());
    const Handle(BRepTools_History) steps = splitter.History();
    // Edges of the split skin that come from its former edges are no cuts by themselves. Whatever
    // is not among them is new, and so was made by a cutter.
    const TopTools_MapOfShape old = OldCells(skin, TopAbs_EDGE, *steps);
    TopTools_MapOfShape cuts = OldCells(CompoundOf(cutters), TopAbs_EDGE, *steps);  // also along old edges
    for (const FaceGraph::Link& link : graph.Links())
      if (!old.Contains(link.edge)) cuts.Add(link.edge);
    for (const TopoDS_Shape& edge : OldEdgesIn(cutters, graph)) cuts.Add(edge);

    const std::vector<std::vector<int>> pieces = PiecesOf(graph, cuts);
    std::vector<TopoDS_Shape> kept;
    const std::vector<bool> isKept = choose(graph, pieces, cuts);
    for (size_t i = 0; i < pieces.size(); i++)
      if (isKept[i]) kept.push_back(ShellOf(FacesOf(graph, pieces[i])));
    // When nothing stays, the result is empty and not a failure, so callers have to look for a
    // null shape.
    return kept.empty() ? KernelResult() : OutcomeOf(inputs, CompoundOf(kept), ImagesOf(splitter));
  });
}

KernelResult CutSkin(const TopoDS_Shape& skin, const TopoDS_Shape& cutter, CutSide side, int* nbDropped) {
  // Set before any work, so that the count is 0 even when the cut throws.
  if (nbDropped) *nbDropped = 0;
  return KeepPieces(skin, {cutter}, [&](const FaceGraph& graph, const auto& pieces, const TopTools_MapOfShape& cuts) {
    const bool byFaces = TopExp_Explorer(cutter, TopAbs_FACE).More();
    const std::vector<int> depths = DepthsOf(graph, pieces, cuts);
    const bool surrounds = std::ranges::any_of(depths, [](int depth) { return depth > 0; });
    std::vector<bool> isKept;
    for (size_t i = 0; i < pieces.size(); i++) {
      // Three ways to tell the sides. Faces decide by their normals. Closed wires make odd depths
      // the inside: with depths 0, 1 and 2 only the middle piece is inside. If no piece is
      // surrounded, as with an open wire, the first piece is outside and the others inside.
      const bool isInside = byFaces ? LiesBehind(graph, pieces[i], cutter) : surrounds ? depths[i] % 2 == 1 : i > 0;
      isKept.push_back(isInside == (side == CutSide::Inside));
      // Counts faces of the split skin, not pieces: a face that was cut in two on the dropped side
      // counts twice.
      if (nbDropped && !isKept.back()) *nbDropped += static_cast<int>(pieces[i].size());
    }
    return isKept;
  });
}

SkinPieces CutSkinInPieces(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& cutters) {
  SkinPieces outcome;
  // Every piece is kept here; the chooser is used to note the sides while the graph and the cuts
  // are at hand.
  outcome.result = KeepPieces(skin, cutters, [&](const FaceGraph& graph, const auto& pieces, const auto& cuts) {
    for (const std::vector<int>& piece : pieces) {
      std::vector<int>& sides = outcome.sides.emplace_back();
      for (const TopoDS_Shape& cutter : cutters) {
        // A face is bounded by a cutter if one of its edges is a cut and has its middle on that
        // cutter. Being a cut is not enough, since another cutter may have made it.
        const auto isBounded = [&](int face) {
          return std::ranges::any_of(graph.LinksOf(face), [&](int link) {
            const TopoDS_Edge& edge = graph.Edge(link);
            if (!cuts.Contains(edge)) return false;
            return NearestPoints(BRepBuilderAPI_MakeVertex(MiddlePoint(edge)), cutter).distance < LengthTolerance;
          });
        };
        // Only pieces that touch the cutter are given a side. Another cutter may part a piece from
        // this one, and it gets 0.
        const bool touches = std::ranges::any_of(piece, isBounded);
        sides.push_back(!touches ? 0 : LiesBehind(graph, piece, cutter) ? -1 : 1);
      }
    }
    return std::vector<bool>(pieces.size(), true);
  });
  outcome.pieces = Lumps(outcome.result.shape);
  // Sides and shells are matched by position, so their numbers must agree before anyone reads them
  // together.
  if (outcome.pieces.size() != outcome.sides.size()) throw KernelFailure("the skin cannot be cut", {skin});
  return outcome;
}

KernelResult CutSkinAround(const TopoDS_Shape& skin, const std::vector<TopoDS_Shape>& cutters,
                           const std::vector<gp_Pnt>& points, bool others) {
  return KeepPieces(skin, cutters, [&](const FaceGraph& graph, const auto& pieces, const TopTools_MapOfShape&) {
    // A piece stays if one of its faces holds one of the points; with `others` the answer is
    // turned round, and it stays if none does. A point for which the location is 0 counts as held.
    std::vector<bool> isKept;
    for (const std::vector<int>& piece : pieces)
      isKept.push_back(others != std::ranges::any_of(piece, [&](int face) {
                         return std::ranges::any_of(
                             points, [&](const gp_Pnt& point) { return LocateInFace(graph.Face(face), point) <= 0; });
                       }));
    return isKept;
  });
}

KernelResult FreeBorder(const TopoDS_Shape& skin) {
  Handle(TopTools_HSequenceOfShape) edges = new TopTools_HSequenceOfShape, wires;
  for (const TopoDS_Shape& edge : FreeEdges(skin)) edges->Append(edge);
  if (edges->IsEmpty()) return {};
  // The flag joins edges only where they share a vertex; ends that merely lie close together stay
  // apart.
  ShapeAnalysis_FreeBounds::ConnectEdgesToWires(edges, LengthTolerance, Standard_True, wires);
  return OutcomeOf({skin}, CompoundOf(*wires), KernelImages());
}

KernelResult TurnRound(const TopoDS_Shape& skin) {
  // Only the orientation of the whole changes. Faces, edges and vertices remain the same cells, so
  // there is nothing to trace.
  return {skin.Reversed()};
}

TopoDS_Shape PlaneThrough(const gp_Ax3& frame, const Bnd_Box& box) {
  const double reach = ReachOf(frame, box);
  return BRepBuilderAPI_MakeFace(gp_Pln(frame), -reach, reach, -reach, reach).Face();
}

TopoDS_Shape CylinderThrough(const gp_Ax3& frame, double radius, const Bnd_Box& box) {
  const double reach = ReachOf(frame, box);
  return ToNormalForm(BRepBuilderAPI_MakeFace(gp_Cylinder(frame, radius), 0, 2 * M_PI, -reach, reach).Face()).shape;
}

static TopoDS_Wire RimOf(const gp_Ax3& frame, double radius) {
  BRepBuilderAPI_MakeWire rim;
  const gp_Circ circle(frame.Ax2(), radius);
  const TopoDS_Vertex ends[] = {
      BRepBuilderAPI_MakeVertex(frame.Location().Translated(gp_Vec(frame.XDirection()) * radius)),
      BRepBuilderAPI_MakeVertex(frame.Location().Translated(gp_Vec(frame.XDirection()) * -radius))};
  // Both halves follow the circle's sense, the first from the X side to the opposite point and the
  // second back. They share their two vertices, which closes the wire.
  for (const int half : {0, 1}) rim.Add(BRepBuilderAPI_MakeEdge(circle, ends[half], ends[1 - half]));
  return rim.Wire();
}

// Makes a flat face for heights within the tolerance and a piece of a sphere otherwise. The normal
// points along the frame's axis for positive and negative heights alike. A given rim is used
// itself, not copied: the tolerances of its edges and vertices may be raised in place.
TopoDS_Face CapOver(const gp_Ax3& frame, double radius, double height, const TopoDS_Wire& rim) {
  if (std::abs(height) > radius - LengthTolerance) throw KernelFailure("a cap is lower than half a sphere");
  const TopoDS_Wire border = rim.IsNull() ? RimOf(frame, radius) : rim;
  if (std::abs(height) < LengthTolerance) return BRepBuilderAPI_MakeFace(gp_Pln(frame), border);
  // Poles and seam lie beyond the circle, so that the cap is one plain face.
  const double ball = (radius * radius + height * height) / (2 * std::abs(height));
  const gp_Dir up = height > 0 ? frame.Direction() : frame.Direction().Reversed();
  const gp_Pnt centre = frame.Location().Translated(gp_Vec(frame.Direction()) * height - gp_Vec(up) * ball);
  // The sphere's own axis lies in the direction of X and its seam starts opposite the cap. Half a
  // turn from the seam is the middle of the cap, hence the parameters (pi, 0) below.
  const Handle(Geom_Surface) sphere =
      new Geom_SphericalSurface(gp_Ax3(centre, frame.XDirection(), up.Reversed()), ball);
  const BRep_Builder builder;
  TopoDS_Face cap;
  builder.MakeFace(cap, sphere, Precision::Confusion());
  // For a negative height the sphere's normal points against the frame's axis. The border is
  // reversed here and the whole face at the end, so that both turn together.
  builder.Add(cap, height > 0 ? border : TopoDS::Wire(border.Reversed()));
  const gp_Pnt2d top(M_PI, 0);
  for (const TopoDS_Edge& edge : EachEdge(border)) {
    CurvePiece half;
    half.curve = BRep_Tool::Curve(edge, half.first, half.last);
    AddImage(edge, ImageOn(Sheet(sphere), half, top), sphere, {});
    constexpr double Least = 1e-6;  // the kernel's check often takes finer ones for open
    builder.UpdateEdge(edge, Least);
    // A vertex must not have a finer tolerance than the edges that end in it.
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) builder.UpdateVertex(end, Least);
  }
  if (height < 0) cap.Reverse();
  return cap;
}

TopoDS_Shape SolidOf(const Bnd_Box& box) {
  return BRepPrimAPI_MakeBox(box.CornerMin(), box.CornerMax()).Solid();
}

namespace {

constexpr double TRIM_PATIENCE = 3;  // seconds; what works takes less than two

// The map takes in pieces, wires, edges and vertices, so one lookup tells whether the skin shares
// any of them with this wall.
struct SolidFace {
  TopoDS_Face face;
  TopTools_IndexedMapOfShape parts;  // what the skin cut it into, with its edges
};

std::vector<TopoDS_Shape> PiecesOfFace(BRepAlgoAPI_BuilderAlgo& fuse, const TopoDS_Shape& face) {
  // The builder lists no images for a face that it left as it was; such a face is its own single
  // piece.
  const TopTools_ListOfShape pieces = fuse.Modified(face);
  return pieces.IsEmpty() ? std::vector<TopoDS_Shape>{face} : std::vector<TopoDS_Shape>(pieces.begin(), pieces.end());
}

std::vector<SolidFace> CutFaces(BRepAlgoAPI_BuilderAlgo& fuse, const TopoDS_Shape& solid) {
  std::vector<SolidFace> faces;
  for (const TopoDS_Face& face : EachFace(solid)) {
    faces.push_back({face, {}});
    for (const TopoDS_Shape& piece : PiecesOfFace(fuse, face)) TopExp::MapShapes(piece, faces.back().parts);
  }
  return faces;
}

}  // namespace

// Skin and walls are fused so that they share cells where they meet. That makes two questions
// simple lookups: whether a piece lies on a wall, and which walls a border edge runs along.
InnerSkin SkinInside(const TopoDS_Shape& skin, const TopoDS_Shape& solid) {
  CheckGiven({skin, solid});
  return Guarded("the skin cannot be trimmed", {skin, solid}, [&]() -> InnerSkin {
    BRepAlgoAPI_BuilderAlgo fuse;
    TopTools_ListOfShape both;
    both.Append(skin);
    for (const TopoDS_Shape& shell : EachShell(solid))
      both.Append(shell);  // without the solid, which would be built anew for nothing
    fuse.SetArguments(both);
    fuse.SetNonDestructive(Standard_True);
    BuildInTime(fuse, TRIM_PATIENCE);
    if (fuse.HasErrors()) throw KernelFailure("the skin cannot be trimmed", {skin, solid});
    const std::vector<SolidFace> walls = CutFaces(fuse, solid);

    TopoDS_Compound inside = CompoundOf({});
    SolidLocator locator(solid);
    for (const TopoDS_Face& each : EachFace(skin))
      for (const TopoDS_Shape& piece : PiecesOfFace(fuse, each)) {
        if (std::ranges::any_of(walls, [&](auto& wall) { return wall.parts.Contains(piece); })) continue;
        const TopoDS_Face& face = TopoDS::Face(piece);
        // One inner point is enough: the fuse has cut the skin along the walls, so a piece does
        // not pass from one side to the other.
        if (locator.Locate(InnerPoint(face), LengthTolerance / 10) < 0) BRep_Builder().Add(inside, piece);
      }
    InnerSkin inner;
    // Nothing inside gives a null shape and no border, which is no failure.
    if (inside.NbChildren() == 0) return inner;
    inner.result = OutcomeOf({skin, solid}, inside, ImagesOf(fuse));
    // The walls are known by the cells of the fuse, so the border is looked up among those first,
    // and each edge is then followed through the history to the cells of the result. An edge along
    // a corner of the solid is listed with both walls.
    for (const TopoDS_Edge& edge : FreeEdges(inside)) {
      std::vector<TopoDS_Face> on;
      for (const SolidFace& wall : walls)
        if (wall.parts.Contains(edge)) on.push_back(wall.face);
      for (const TopoDS_Edge& now : ImagesOf(std::vector{edge}, *inner.result.history))
        inner.border.push_back({now, on});
    }
    return inner;
  });
}

}  // namespace kernel
