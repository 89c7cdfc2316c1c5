/*
 * Puts one face in place of several that belong together, and rebuilds the solid around it. A
 * PieceLayout decides which corners, lines and skins there will be; Joining makes their cells from
 * it, puts them into a copy of the solid and records what became of the old ones. TryToJoin runs
 * that for a batch and takes the result only if the volume fits and the new faces are sound,
 * otherwise it tells which groups are at fault. JoinPieces works through a stack of such batches,
 * halving or thinning them until each group is joined or handed back in `left`. The accepted steps
 * add up in one KernelResult, whose history leads from the faces first given to those of the
 * present shape.
 */
#include "JoinPiecesKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <Geom_ElementarySurface.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <numbers>

#include "BordersKernel.h"
#include "Cells.h"
#include "CollisionKernel.h"
#include "DivideClosedKernel.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "PieceLayout.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "VolumeKernel.h"

inline namespace kernel {

// Measured at samples: one point inside the face and three on each edge, so a triangle gives 1 + 3
// * 3 = 10 of them. The greatest distance counts, whichever side of the surface the point lies on.
double DistanceFrom(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const Sheet sheet(surface);
  const auto distance = [&](const gp_Pnt2d& at) { return std::abs(sheet.FootOf(PointAt(face, at), at).distance); };
  double farthest = distance(InnerParameter(face));
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    for (const double fraction : {0., 0.3, 0.7})
      farthest = std::max(farthest, distance(ParameterOn(face, edge, ParameterAt(edge, fraction))));
  }
  return farthest;
}

// The widest tolerance among its edges: with edges of 1e-7 and 0.002 it is 0.002. A face without
// edges gives 0.
double ReachOf(const TopoDS_Face& face) {
  double farthest = 0;
  for (const TopoDS_Edge& it : EachEdge(face)) farthest = std::max(farthest, BRep_Tool::Tolerance(it));
  return farthest;
}

namespace {

// Makes the cells of a layout. Those that stay are the same objects; those of the input are never changed.
class Joining {
 public:
  // The order matters: edges are built on the finished vertices, and faces ask which edges are
  // new. Each list has the same numbering as its list in the layout. Only a reference to the
  // layout is kept, so it has to outlive this object.
  explicit Joining(const PieceLayout& layout)
      : _Layout(layout), _Vertices(layout.corners.size()), _Edges(layout.lines.size()) {
    for (size_t i = 0; i < layout.corners.size(); i++) _Vertices[i] = VertexOf(layout.corners[i]);
    for (size_t i = 0; i < layout.lines.size(); i++) _Edges[i] = EdgeOf(layout.lines[i]);
    for (const PieceLayout::Skin& skin : layout.skins) _Faces.push_back(FaceOf(skin));
  }

  // The history is written before round faces are closed, since that is a further step, which
  // starts from the shape made here and is appended to this history.
  KernelResult Build(const TopoDS_Shape& solid) const {
    KernelResult result{Rebuilt(solid)};
    Report(*result.history);
    CloseRoundFaces(result);
    return result;
  }

 private:
  using Corner = PieceLayout::Corner;
  using Line = PieceLayout::Line;
  using Skin = PieceLayout::Skin;

  // --- Corners and edges ----------------------------------------------------------------------------------------

  static TopoDS_Vertex VertexOf(const Corner& corner) {
    // An old vertex will do if its point stays and its tolerance already covers the reach that is
    // needed. If only the tolerance is too small, a new one is made nevertheless, because the
    // input must not change.
    const bool stays = !corner.IsMoved() && corner.reach <= BRep_Tool::Tolerance(corner.vertex);
    if (!corner.isTouched || corner.isPassed || stays) return corner.vertex;
    TopoDS_Vertex vertex;
    // One percent more than the reach keeps the ends of the edges inside the vertex in spite of
    // rounding: a reach of 0.02 gives 0.0202.
    BRep_Builder().MakeVertex(vertex, corner.point, std::max(VertexSize, 1.01 * corner.reach));
    return vertex;
  }
  bool IsNew(int corner) const { return !_Vertices[corner].IsSame(_Layout.corners[corner].vertex); }

  // The old edge is taken forward, so that the start of the line is its first vertex. It is kept
  // if nothing about it changes: no new curve, no new image on a surface, both corners the same
  // and its tolerance wide enough.
  TopoDS_Edge EdgeOf(const Line& line) const {
    const TopoDS_Edge old = TopoDS::Edge(_Layout.EdgeOf(line.sides.front()).Oriented(TopAbs_FORWARD));
    const bool isNew = !line.piece.curve.IsNull();
    if (!isNew && line.images.empty() && !IsNew(line.start) && !IsNew(line.end) &&
        line.reach <= BRep_Tool::Tolerance(old))
      return old;
    const BRep_Builder builder;
    TopoDS_Edge edge;
    // A new curve makes a wholly new edge, which needs its range set below. Otherwise the empty
    // copy brings its curves and their range along, and only loses its vertices; its tolerance can
    // grow here, but not shrink.
    if (isNew)
      builder.MakeEdge(edge, line.piece.curve, std::max(VertexSize, line.reach));
    else
      edge = TopoDS::Edge(old.EmptyCopied()), builder.UpdateEdge(edge, line.reach);
    builder.Add(edge, _Vertices[line.start].Oriented(TopAbs_FORWARD));
    builder.Add(edge, _Vertices[line.end].Oriented(TopAbs_REVERSED));
    if (isNew) builder.Range(edge, line.piece.first, line.piece.last);
    for (const auto& [skin, image] : line.images) AddImage(edge, image, _Layout.skins[skin].surface, {});
    return edge;
  }
  // The number of the line comes from its address, so the argument must be an element of the
  // layout's own list and not a copy. It can be asked only once the edges are made.
  bool IsNew(const Line& line) const {
    return !_Edges[&line - _Layout.lines.data()].IsSame(_Layout.EdgeOf(line.sides.front()));
  }

  // What takes the place of an edge, as it runs along its curve or against it.
  std::vector<TopoDS_Shape> EdgesFor(int link, bool isForward) const {
    // The link must have a line, and so be one of that line's sides. Several links may share a
    // line and run against each other; the direction is therefore worked out from this link's own
    // side, then turned if the line does not run along its edge.
    const BorderSides& sides = _Layout.sides;
    const int number = _Layout.lineOf[link];
    const Line& line = _Layout.lines[number];
    const auto own = std::ranges::find(line.sides, link, [&](int side) { return sides.LinkOf(side); });
    const bool isSameWay = sides.IsForward(*own) == isForward;
    const TopAbs_Orientation way = isSameWay == line.runsAlong ? TopAbs_FORWARD : TopAbs_REVERSED;
    std::vector<TopoDS_Shape> edges = {_Edges[number].Oriented(way)};
    // A ring consists of two lines with consecutive numbers. If they are 4 and 5, they follow as
    // 4, 5 one way round and as 5, 4 the other way.
    if (line.isRing) edges.insert(isSameWay ? edges.end() : edges.begin(), _Edges[number + 1].Oriented(way));
    return edges;
  }

  // --- Faces ----------------------------------------------------------------------------------------------------

  // Null for pieces, whose face comes later.
  TopoDS_Face FaceOf(const Skin& skin) const {
    if (skin.IsJoined()) return JoinedFace(skin);
    const int face = skin.faces.front();
    // The face now belongs to a joined skin, but the empty entry must stay: faces are looked up by
    // the number of their skin.
    if (_Layout.skins[_Layout.skinOf[face]].IsJoined()) return {};
    const auto isNew = [&](int link) { return IsNew(_Layout.lines[_Layout.lineOf[link]]); };
    return std::ranges::any_of(_Layout.graph.LinksOf(face), isNew) ? WithNewEdges(face) : _Layout.graph.Face(face);
  }

  // Tells whether the new surface points into the solid. Its normal is compared with the outward
  // one of the largest piece, at a point inside that piece; a negative product means that they
  // oppose each other.
  bool IsTurned(const Skin& skin) const {
    const auto area = [&](int face) { return std::abs(AreaOf(_Layout.graph.Face(face))); };
    const TopoDS_Face& largest = _Layout.graph.Face(*std::ranges::max_element(skin.faces, {}, area));
    const gp_Pnt2d inside = InnerParameter(largest);
    return OutwardNormal(largest, inside).Dot(Sheet(skin.surface).FootOf(PointAt(largest, inside), inside).normal) < 0;
  }

  // The borders run as seen from outside. On a turned surface the face gets reversed, which would
  // turn its borders as well, so they are reversed beforehand and both cancel out.
  TopoDS_Face JoinedFace(const Skin& skin) const {
    const bool isTurned = IsTurned(skin);
    TopoDS_Face face;
    BRep_Builder().MakeFace(face, skin.surface, VertexSize);
    for (const TopoDS_Wire& border : BordersOf(skin))
      BRep_Builder().Add(face, isTurned ? border.Reversed() : TopoDS_Shape(border));
    return isTurned ? TopoDS::Face(face.Reversed()) : face;
  }

  // As they run around it.
  std::vector<TopoDS_Wire> BordersOf(const Skin& skin) const {
    // Starts from each side of the pieces not yet met and follows the sides until it comes back,
    // which gives one wire for each outline or hole.
    const BorderSides& sides = _Layout.sides;
    std::vector<TopoDS_Wire> borders;
    std::set<int> met, lines;
    for (const int face : skin.faces)
      for (const int link : _Layout.graph.LinksOf(face)) {
        const int first = sides.Of(link, face);
        // Links without a line vanish within the new face and bound nothing. A side already met
        // belongs to a wire that is finished.
        if (_Layout.lineOf[link] < 0 || met.contains(first)) continue;
        BRep_Builder().MakeWire(borders.emplace_back());
        // The walk passes over vanished links, as it is told which faces share a skin. Where three
        // links in a row have become one line, the first of them adds its edge and the other two
        // add nothing.
        for (int side = first; met.insert(side).second; side = sides.Next(side, _Layout.skinOf))
          if (const int next = sides.LinkOf(side); lines.insert(_Layout.lineOf[next]).second)
            for (const TopoDS_Shape& edge : EdgesFor(next, sides.IsForward(side)))
              BRep_Builder().Add(borders.back(), edge);
        // The builder does not find out by itself that a wire is closed.
        borders.back().Closed(true);
      }
    return borders;
  }

  // The same face; poles stay where they are.
  TopoDS_Face WithNewEdges(int face) const {
    // For a face that keeps its surface, but has a new edge somewhere. It is rebuilt in forward
    // orientation and gets its own back at the end; otherwise a reversed face would turn its wires
    // a second time.
    const TopoDS_Face& old = _Layout.graph.Face(face);
    TopoDS_Shape next = old.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Shape& it : EachPart(old.Oriented(TopAbs_FORWARD))) {
      TopoDS_Wire wire;
      BRep_Builder().MakeWire(wire);
      std::set<int> lines;
      for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(it)) {
        const int link = _Layout.graph.FindLink(edge);
        const int line = link < 0 ? -1 : _Layout.lineOf[link];
        // Edges that the graph has no link for, such as the degenerate ones at a pole, have no
        // line to be replaced by. They must stay in the wire, or it would have a gap on the
        // surface.
        if (line < 0)
          BRep_Builder().Add(wire, PoleOf(edge));
        else if (lines.insert(line).second || _Layout.lines[line].sides.size() == 1)  // a slit passes it twice
          for (const TopoDS_Shape& each : EdgesFor(link, edge.Orientation() == TopAbs_FORWARD))
            BRep_Builder().Add(wire, each);
      }
      wire.Closed(it.Closed());
      BRep_Builder().Add(next, wire);
    }
    return TopoDS::Face(next.Oriented(old.Orientation()));
  }

  TopoDS_Edge PoleOf(const TopoDS_Edge& old) const {
    // The map counts from 1 and the corners from 0, so index 1 is corner 0. A pole has the same
    // vertex at both ends, and both are exchanged together.
    const int corner = _Layout.graph.Vertices().FindIndex(TopExp::FirstVertex(old)) - 1;
    if (!IsNew(corner)) return old;
    TopoDS_Shape pole = old.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopAbs_Orientation end : {TopAbs_FORWARD, TopAbs_REVERSED})
      BRep_Builder().Add(pole, _Vertices[corner].Oriented(end));
    return TopoDS::Edge(pole.Oriented(old.Orientation()));
  }

  // --- The solid ------------------------------------------------------------------------------------------------

  TopoDS_Shape Rebuilt(const TopoDS_Shape& shape) const {
    // Goes down through solids and shells to the faces. In the kernel's order of shape types,
    // whatever comes before a face is a container, and is rebuilt the same way.
    TopoDS_Shape next = shape.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Shape& child : EachPart(shape)) {
      if (child.ShapeType() < TopAbs_FACE) {
        BRep_Builder().Add(next, Rebuilt(child));
        continue;
      }
      const int face = _Layout.graph.FindFace(child), skin = _Layout.skinOf[face];
      // Of the pieces of a skin only the first brings in the new face. With pieces 3, 7 and 9,
      // face 3 is replaced, while 7 and 9 drop out; otherwise the shell would have the same face
      // three times.
      if (_Layout.skins[skin].faces.front() != face) continue;
      // Between two solids it is met from both sides.
      const bool isSameSide = child.Orientation() == _Layout.graph.Face(face).Orientation();
      BRep_Builder().Add(next, isSameSide ? TopoDS_Shape(_Faces[skin]) : _Faces[skin].Reversed());
    }
    next.Closed(shape.Closed());
    return next;
  }

  // Faces that go all round get the seams and poles that their surface needs.
  void CloseRoundFaces(KernelResult& result) const {
    // One context serves all the faces, so that what is changed for one of them holds for its
    // neighbours in the shell too. Flat faces have no seams or poles and are passed over.
    const Handle(ShapeBuild_ReShape) changes = new ShapeBuild_ReShape;
    bool hasRound = false;
    for (size_t i = 0; i < _Faces.size(); i++)
      if (_Layout.skins[i].IsJoined() && _Layout.skins[i].Plane().IsNull()) {
        ShapeFix_Face fix;
        fix.SetContext(changes);
        fix.Init(_Faces[i]);
        fix.Perform();
        hasRound = true;
      }
    if (!hasRound) return;
    // Kept because the next line puts another shape in its place, while the edges are still
    // compared with this one.
    const TopoDS_Shape open = result.shape;
    result.Then(StepOf(open, *changes));
    CompleteEdges(open, result.shape);
  }

  // Several old cells may lead to the same new one, as pieces do to their face, and an edge on a
  // ring leads to two. What is unchanged gets no entry.
  void Report(BRepTools_History& history) const {
    const FaceGraph& graph = _Layout.graph;
    for (int face = 0; face < graph.NbFaces(); face++)
      if (const TopoDS_Face& next = _Faces[_Layout.skinOf[face]]; !next.IsSame(graph.Face(face)))
        history.AddModified(graph.Face(face), next);
    for (int link = 0; link < int(graph.Links().size()); link++) {
      const TopoDS_Edge& old = graph.Edge(link);
      if (_Layout.lineOf[link] < 0)
        history.Remove(old);
      else if (IsNew(_Layout.lines[_Layout.lineOf[link]]))
        for (const TopoDS_Shape& edge : EdgesFor(link, true)) history.AddModified(old, edge);
    }
    for (size_t i = 0; i < _Vertices.size(); i++) {
      const Corner& corner = _Layout.corners[i];
      // A corner that the layout has added itself has no old vertex to report on.
      if (corner.vertex.IsNull()) continue;
      if (corner.isPassed)
        history.Remove(corner.vertex);
      else if (IsNew(int(i)))
        history.AddModified(corner.vertex, _Vertices[i]);
    }
  }

  const PieceLayout& _Layout;
  std::vector<TopoDS_Vertex> _Vertices;
  std::vector<TopoDS_Edge> _Edges;
  std::vector<TopoDS_Face> _Faces;
};

KernelResult JoinAll(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within) {
  // The layout is a temporary and lives until the end of this statement, which is long enough for
  // Joining and its reference.
  KernelResult result = Joining(PieceLayout(solid, faces, within, {})).Build(solid);
  const auto isFlat = [](const FaceRenewal& face) { return face.surface->IsKind(STANDARD_TYPE(Geom_Plane)); };
  if (std::ranges::all_of(faces, isFlat)) return result;
  // Round faces may have closed on themselves. Where they are divided then, other corners are needed than before.
  result.Then(ToNormalForm(result.shape));
  // The solid from before the join tells which corners it had already, so that only those brought
  // in by joining and dividing are removed.
  result.Then(WithoutLoneCorners(result.shape, solid, within));
  return result;
}

// The kernel's check of a face looks for each of its edges among all others.
bool IsSoundQuickly(const TopoDS_Face& face) {
  // Comparing pairs grows with the square: 1000 edges make about half a million of them. Beyond
  // 100 edges a flat face is therefore only asked whether its borders cross; curved faces get the
  // full check at any size.
  constexpr size_t ManyEdges = 100;
  std::vector<TopoDS_Edge> edges;
  for (const TopoDS_Edge& it : EachEdge(face)) edges.push_back(it);
  if (edges.size() > ManyEdges && IsFlat(face)) return !BordersCross(face, edges, RoughBox(face));
  return IsSound(face, [](auto&) { return false; });
}

// Whether a joined solid encloses what the pieces did, but for the room between them where they lay apart, and between
// them and their new surface.
bool KeepsVolume(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<FaceRenewal>& faces) {
  // Only faces that differ between the two solids are compared, as the others enclose the same on
  // both sides.
  const FacesOfTwo exchanged = FacesExchanged(before, after);
  const auto& [gone, come] = exchanged;
  double room = 0;
  // Each piece may shift the volume by its distance from the new surface times its area: 0.01 off
  // with an area of 50 allows 0.5. Each face that is gone adds its edge tolerance times its area.
  for (const FaceRenewal& face : faces)
    for (const TopoDS_Face& piece : face.pieces) room += DistanceFrom(piece, face.surface) * RoughAreaOf(piece);
  for (const TopoDS_Face& face : gone) room += ReachOf(face) * RoughAreaOf(face);
  // Flat faces are compared by what lies between them and a plane close by, without the volume of
  // the whole solid. The test for emptiness is needed, since all_of also holds for no faces at
  // all, and then there is no front.
  if (std::ranges::all_of(gone, IsFlat) && !gone.empty())
    return GainBetween(gone, come, PlaneNear(gone.front())).Fits(room);
  // A share of the whole volume is allowed on top of the room: for a solid of 2000 that is 0.2.
  constexpr double Same = 1e-4;
  return std::abs(VolumeGained(exchanged)) <= room + Same * std::abs(MeasureVolume(before).amount);
}

// Which of the faces would not be sound, though their pieces were; all when others around them suffer.
std::vector<bool> FaultsOf(const std::vector<FaceRenewal>& faces, const FaceGraph& solid, const KernelResult& joined) {
  // Gives the group that each face of the solid is a piece of, or -1 for a face that only stands
  // beside one.
  std::vector<int> ownerOf(size_t(solid.NbFaces()), -1);
  for (size_t i = 0; i < faces.size(); i++)
    for (const TopoDS_Face& piece : faces[i].pieces) ownerOf[solid.FindFace(piece)] = int(i);
  std::vector<bool> faults(faces.size());
  TopTools_DataMapOfShapeInteger known;
  for (int face = 0; face < solid.NbFaces(); face++)
    for (const TopoDS_Shape& image : joined.history->Modified(solid.Face(face))) {
      // All pieces of a group have the same image, so each answer is kept and the costly check
      // runs once per new face.
      if (!known.IsBound(image)) known.Bind(image, IsSoundQuickly(TopoDS::Face(image)));
      // A face that was not sound before is not held against the join, as long as its image passes
      // the kernel's own check.
      if (known(image) || (!IsSoundQuickly(solid.Face(face)) && BRepCheck_Analyzer(image).IsValid())) continue;
      // The damaged neighbour may touch several groups, and nothing here tells which one did it.
      // So all are blamed, and the caller goes on to divide the batch.
      if (ownerOf[face] < 0) return std::vector<bool>(faces.size(), true);
      faults[ownerOf[face]] = true;
    }
  return faults;
}

// Joins faces, unless some of them would be at fault: then it tells which, or says all when nobody can tell.
std::vector<bool> TryToJoin(KernelResult& result, std::vector<FaceRenewal> faces, double within) {
  // The pieces are faces of the first solid, while earlier batches may have changed it since. They
  // are looked up in the history, on a copy of the list, so the caller keeps the first ones.
  for (FaceRenewal& face : faces) face.pieces = ImagesOf(face.pieces, *result.history);
  // Starts with all at fault, so that an exception or a wrong volume leaves that answer standing.
  // The result is touched only when no fault remains.
  std::vector<bool> faults(faces.size(), true);
  try {
    const KernelResult joined = JoinAll(result.shape, faces, within);
    if (KeepsVolume(result.shape, joined.shape, faces)) faults = FaultsOf(faces, FaceGraph(result.shape), joined);
    if (std::ranges::find(faults, true) == faults.end()) result.Then(joined);
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return faults;
}

constexpr double TURN = 2 * std::numbers::pi;

// Where a round surface begins, a face that goes all round is divided. Across its other borders that may leave no sound
// halves, while it does elsewhere.
bool JoinBegunElsewhere(KernelResult& result, const FaceRenewal& face, double within) {
  const auto round = Handle(Geom_ElementarySurface)::DownCast(face.surface);
  if (round.IsNull() || !round->IsUPeriodic()) return false;
  // A face that closes is divided into halves, so a beginning turned by 0.5 would have its cuts
  // where 0 has them. A quarter turn puts them at 90 and 270 degrees, farthest from the first
  // ones; 45 and 135 degrees follow. The first success is already in the result, and ends the
  // search.
  return std::ranges::any_of(std::initializer_list<double>{0.25, 0.125, 0.375}, [&](double share) {
    const auto turned = Handle(Geom_Surface)::DownCast(round->Rotated(round->Axis(), share * TURN));
    return !TryToJoin(result, {{face.pieces, turned}}, within).front();
  });
}

// Compares angles across the place where a turn begins anew: 6.2831853 and 0 differ by almost a
// full turn, but the remainder is about -7e-9, so they are the same.
bool IsSameTurn(double a, double b) {
  constexpr double Same = 1e-6;
  return std::abs(std::remainder(a - b, TURN)) < Same;
}

// Where an edge runs straight over a round surface: across it at a turn of its axis, or around it at one of its tube.
struct Seam {
  bool isAcross;
  // In radians: the first parameter of the surface for a seam across, the second for one around. A
  // straight line at a quarter turn of a cylinder gives 1.5708.
  double place;
};
std::optional<Seam> SeamOf(const TopoDS_Edge& edge, const Sheet& round) {
  const auto at = [&](double share) { return round.FootOf(PointAt(edge, share), {TURN / 2, TURN / 2}).parameter; };
  // Keeps away from the ends, since at the pole of a sphere no turn about the axis is defined.
  const gp_Pnt2d start = at(0.1), middle = at(0.5), end = at(0.9);
  if (IsSameTurn(start.X(), middle.X()) && IsSameTurn(middle.X(), end.X())) return Seam{true, middle.X()};
  const bool isAround = IsSameTurn(start.Y(), middle.Y()) && IsSameTurn(middle.Y(), end.Y());
  // A circle around a cylinder also stays at one second parameter, but the surface does not close
  // that way, so it is no seam.
  return isAround && round.Adaptor().IsVPeriodic() ? std::optional(Seam{false, middle.Y()}) : std::nullopt;
}

// Whether pieces are the halves of a whole round, as the normal form has them: all of their seams lie at one place or
// opposite. Torus faces may go round in both directions; a ring without one of its quarters goes on doing so.
bool AreHalves(const FaceRenewal& face, const FaceGraph& solid) {
  const Sheet round(face.surface);
  if (!round.Adaptor().IsUPeriodic()) return false;
  const std::set<int> own = NumbersOf(solid, face.pieces);
  std::vector<Seam> seams;
  for (const FaceGraph::Link& link : solid.Links())
    if (own.contains(link.first) && own.contains(link.second)) {
      const std::optional<Seam> seam = SeamOf(link.edge, round);
      if (!seam) return false;
      seams.push_back(*seam);
    }
  // Doubles for each direction whose seams lie at two places. A cylinder with seams at 0 and pi
  // gives 2, which matches two pieces. With a seam at 0 only, it stays 1, so two pieces are not
  // halves and do get joined.
  size_t halves = 1;
  for (const bool isAcross : {true, false}) {
    const auto first = std::ranges::find(seams, isAcross, &Seam::isAcross);
    const auto isElsewhere = [&](const Seam& seam) {
      // The direction must be compared first: without a seam of that direction, `first` is the end
      // of the list and must not be read.
      return seam.isAcross == isAcross && !IsSameTurn(seam.place, first->place);
    };
    const auto isOdd = [&](const Seam& seam) {
      return isElsewhere(seam) && !IsSameTurn(seam.place, first->place + TURN / 2);
    };
    if (std::ranges::any_of(seams, isOdd)) return false;
    if (std::ranges::any_of(seams, isElsewhere)) halves *= 2;
  }
  return halves == face.pieces.size() || (halves == 4 && face.pieces.size() == 3);
}

// Pieces that a third face stands between, as a wall within a solid does, are none of one face.
std::vector<FaceRenewal> ApartAtWalls(const FaceRenewal& face, const FaceGraph& solid) {
  // Numbers the pieces in the order of the list, so that a group's members can be used as indices
  // into it. This needs each piece to be listed once.
  std::map<int, int> places;
  for (const TopoDS_Face& piece : face.pieces) places.emplace(solid.FindFace(piece), int(places.size()));
  Groups groups(places.size());
  for (const FaceGraph::Link& link : solid.Links())
    if (!link.crowded && places.contains(link.first) && places.contains(link.second))
      groups.Join(places[link.first], places[link.second]);
  std::vector<FaceRenewal> parts;
  for (const std::vector<int>& members : groups.Members()) {
    // The copy keeps the surface, and only its pieces are exchanged. If A and B share an edge and
    // C lies behind a wall, the parts are A with B, and C alone.
    FaceRenewal& part = parts.emplace_back(face);
    part.pieces.clear();
    for (const int member : members) part.pieces.push_back(face.pieces[member]);
  }
  return parts;
}

}  // namespace

// No face is renewed here: the layout has only corners to take out.
KernelResult WithoutLoneCorners(const TopoDS_Shape& solid, const TopoDS_Shape& before, double within) {
  return Joining(PieceLayout(solid, {}, within, before)).Build(solid);
}

// Makes one attempt, without setting walls or halves apart and without trying another beginning of
// the surface.
std::optional<KernelResult> JoinedOn(const TopoDS_Shape& solid, const FaceRenewal& face, double within) {
  KernelResult result{solid};
  return TryToJoin(result, {face}, within).front() ? std::nullopt : std::optional(result);
}

KernelResult JoinPieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
                        std::vector<TopoDS_Face>& left) {
  using Batch = std::vector<FaceRenewal>;
  // Made from the first solid, which the pieces belong to, and used before any join changes it.
  const FaceGraph graph(solid);
  Batch all;
  for (const FaceRenewal& face : faces)
    if (face.pieces.size() > 1)
      std::ranges::copy_if(ApartAtWalls(face, graph), std::back_inserter(all),
                           [&](const FaceRenewal& part) { return part.pieces.size() > 1 && !AreHalves(part, graph); });
  KernelResult result{solid};
  // All at once, as a rule. Those at fault are left out, and where nobody can tell, halves are tried.
  for (std::vector<Batch> batches = {all}; !batches.empty();) {
    const Batch batch = batches.back();
    batches.pop_back();
    if (batch.empty()) continue;
    const std::vector<bool> faults = TryToJoin(result, batch, within);
    const auto nbFaults = std::ranges::count(faults, true);
    if (nbFaults == 0) continue;
    // With all of several at fault, the blame tells nothing. Of five groups, the first two are put
    // on top and tried next, and the other three after them.
    if (nbFaults > 1 && nbFaults == std::ssize(batch)) {
      const auto middle = batch.begin() + nbFaults / 2;
      batches.insert(batches.end(), {Batch(middle, batch.end()), Batch(batch.begin(), middle)});
      continue;
    }
    // Those without fault get another attempt together. Each one at fault is tried alone with
    // another beginning, and otherwise its pieces go to `left` as the faces first given. Nothing
    // may be added to `batches` within this loop, as `rest` refers into it.
    Batch& rest = batches.emplace_back();
    for (size_t i = 0; i < batch.size(); i++)
      if (!faults[i])
        rest.push_back(batch[i]);
      else if (!JoinBegunElsewhere(result, batch[i], within))
        left.insert(left.end(), batch[i].pieces.begin(), batch[i].pieces.end());
  }
  return result;
}

}  // namespace kernel
