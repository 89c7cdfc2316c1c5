/*
 * Changes the surfaces of some faces of a solid and works out anew where they and their neighbours
 * meet. MoveFaces, OffsetFaces and ReplaceSurfaces describe the change as a Stage, which InStages
 * sets up on a fresh Reintersection. Orderly then makes corners, edges and faces in this order and
 * swaps neighbours where an edge shrinks away. Only when it gives up does Rearranged add or
 * subtract the swept region, or else untangle faces that cross. Maps from old cells to new ones
 * carry both the result and its history.
 */
#include "ReintersectKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Ellipse.hxx>
#include <IntAna_QuadQuadGeo.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <gp_Quaternion.hxx>
#include <gp_QuaternionSLerp.hxx>
#include <map>
#include <set>

#include "BordersKernel.h"
#include "CollisionKernel.h"
#include "CombineKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "TangencyKernel.h"
#include "UntangleKernel.h"

namespace {

constexpr double SAME_PLACE = 1e-9;  // what moves less has not moved

// One change in progress. Faces and links go by their index in the graph of the old solid, a link
// being an edge with the faces along it. The caller fills `changes` and calls Orderly, and
// Rearranged only after that has come back empty, since it builds on the corners and edges found
// there.
class Reintersection {
 public:
  explicit Reintersection(const TopoDS_Shape& solid) : changes(solid), _Solid(solid) {}

  FaceChanges changes;

  int FaceOf(const TopoDS_Face& face) const {
    const int found = changes.graph.FindFace(face);
    if (found < 0) throw KernelFailure("The face does not belong to the solid.", {face});
    return found;
  }
  // The changed solid, when faces keep their neighbours or swap them at most.
  std::optional<KernelResult> Orderly();
  // After Orderly has found none: with faces and edges gone, split or joined.
  KernelResult Rearranged();
  bool EdgesVanish() const { return !_Gone.empty(); }

 private:
  // `next` is the old vertex itself as long as the corner has not moved. A lost corner keeps its
  // old point and vertex, so code that reads it has to look at `lost` first.
  struct Corner {
    gp_Pnt point;
    TopoDS_Vertex next;
    bool lost = false;  // its faces no longer meet
  };
  // An edge that would shrink beyond nothing: the two faces along it part, and those at its ends meet instead.
  struct Swap {
    int link;               // -1 where four faces met in one corner
    TopoDS_Vertex ends[2];  // of the old edge
    int parted[2], met[2];  // faces; met[0] at the start of the old edge
    Corner corners[2];      // where the new edge ends on each parted face
    TopoDS_Edge edge;       // from corners[0] to corners[1]
  };

  const FaceGraph::Link& Link(int link) const { return changes.graph.Links()[link]; }
  bool Bounds(int link, int face) const { return Link(link).first == face || Link(link).second == face; }
  std::vector<TopoDS_Vertex> EndsOf(int link) const;
  TopAbs_Orientation DirectionIn(int link, int face) const;

  const CurvePiece& GuideOf(int link);
  Corner NewCorner(const gp_Pnt& point) const;
  void PlaceCorner(const TopoDS_Vertex& vertex);
  void PlaceBetween(const TopoDS_Vertex& vertex);
  const Corner& CornerOf(int link, const TopoDS_Shape& vertex);
  CurvePiece NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to);
  TopoDS_Edge EdgeBetween(const CurvePiece& piece, const Corner& start, const Corner& end) const;
  bool MakeEdge(int link);
  std::vector<gp_Pnt2d> ArrivalsAt(const TopoDS_Vertex& vertex, int face);
  void MakeDegenerateEdge(const TopoDS_Edge& edge, int face);
  TopoDS_Face MakeFace(int face);

  std::vector<int> Reshape();
  gp_Pnt2d HintAt(int face, const TopoDS_Vertex& vertex);
  bool FitsIn(const Swap& swap);
  bool DrawsBack(const Swap& swap);
  bool SwapAcross(int link);
  bool OpenCorner(const TopoDS_Vertex& vertex);
  bool Meet(Swap swap);
  // How the new edge runs around a face where it follows the given one.
  TopAbs_Orientation DirectionAfter(const TopoDS_Edge& edge, const Swap& swap) const {
    // The new edge runs from its corner on parted[0] to the one on parted[1]. A border that
    // arrives along parted[0] therefore takes it forward.
    return Bounds(changes.graph.FindLink(edge), swap.parted[0]) ? TopAbs_FORWARD : TopAbs_REVERSED;
  }
  TopoDS_Shape Substitute(const TopoDS_Shape& shape) const;
  KernelResult Result() const;
  const TopoDS_Shape* LostCorner() const;
  const Swap* SwapAt(const TopoDS_Shape& vertex) const;
  bool RunsThroughItself();
  void Rearrange(KernelResult& result);
  void RefuseWhenGone(const KernelResult& result) const;
  TopoDS_Edge PathOf(const TopoDS_Vertex& vertex);
  std::pair<TopoDS_Shape, BooleanKind> SweptRegion();
  std::optional<KernelResult> Swept();

  TopoDS_Shape _Solid;
  // The elements of this map stay where they are when others are added, which matters because
  // GuideOf hands out references that callers keep. Reshape leaves the map alone, as the guides
  // depend on the surfaces and not on the corners.
  std::map<int, CurvePiece> _Guides;
  // Survives Reshape, which applies the swaps again each time.
  std::vector<Swap> _Swaps;

  // Also holds corners that were looked at and have not moved.
  NCollection_DataMap<TopoDS_Shape, Corner, TopTools_ShapeMapHasher> _Corners;
  // A cell without an entry is kept as it is; an entry with a null shape means that the cell is
  // gone.
  TopTools_DataMapOfShapeShape _Next;  // faces and edges
  std::set<int> _Rebuilt;              // faces
  std::set<int> _Crossed;              // faces whose borders run wrong
  std::set<int> _Inexact;              // faces with approximated borders
  std::vector<int> _Gone;              // edges that have shrunk to nothing or beyond
};

std::vector<TopoDS_Vertex> Reintersection::EndsOf(int link) const {
  // The order follows the parameter of the curve and not the orientation, so index 0 goes with
  // fraction 0 everywhere.
  const TopoDS_Edge forward = TopoDS::Edge(Link(link).edge.Oriented(TopAbs_FORWARD));
  return {TopExp::FirstVertex(forward), TopExp::LastVertex(forward)};
}

// How the edge runs around the face when that is forward.
TopAbs_Orientation Reintersection::DirectionIn(int link, int face) const {
  // The orientation in the link holds for its first face. Looking from the second face turns it,
  // and so does a face that is itself reversed; both together cancel out, so a forward edge stays
  // forward in a reversed second face.
  const TopAbs_Orientation around = Link(link).edge.Orientation();
  const bool turned = (Link(link).first != face) != (changes.graph.Face(face).Orientation() == TopAbs_REVERSED);
  return turned ? TopAbs::Reverse(around) : around;
}

// The curve on which a smooth edge lies afterwards.
const CurvePiece& Reintersection::GuideOf(int link) {
  if (!changes.Of(Link(link).first) && !changes.Of(Link(link).second)) return changes.OldCurve(link);
  const auto found = _Guides.find(link);
  return found != _Guides.end() ? found->second : _Guides.emplace(link, TouchingCurve(changes, link)).first->second;
}

Reintersection::Corner Reintersection::NewCorner(const gp_Pnt& point) const {
  Corner corner{point, {}};
  BRep_Builder().MakeVertex(corner.next, point, Precision::Confusion());
  return corner;
}

// Finds the new place of a vertex as the point where the surfaces around it meet. When it finds
// none, the corner is only marked as lost, because Orderly may still open it or swap the edge next
// to it.
void Reintersection::PlaceCorner(const TopoDS_Vertex& vertex) {
  if (_Corners.IsBound(vertex)) return;
  std::vector<SheetNear> faces;
  std::vector<const CurvePiece*> guides;
  std::vector<int> seen;
  // Takes each surface once, since the two halves of a cylinder would only state the same
  // condition twice. With link -1 a face is merely marked as seen: a guide already keeps the point
  // on it.
  const auto add = [&](int link, int face, double fraction) {
    const auto same = [&](int other) { return other == face || changes.SupportOf(other) == changes.SupportOf(face); };
    if (std::any_of(seen.begin(), seen.end(), same)) return;
    seen.push_back(face);
    if (link >= 0) faces.push_back({&changes.SheetOf(face), changes.HintFor(link, face, fraction)});
  };
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  const FaceChange* moved = changes.Of(Link(links.front()).first);
  // Compares the pointers to the motions: if all faces around the vertex share one, the corner is
  // carried along as it stands and nothing has to be intersected.
  bool together = moved && moved->motion;
  for (int link : links) {
    const FaceGraph::Link& edge = Link(link);
    if (edge.second < 0 || edge.crowded) throw KernelFailure("The solid is not closed here.", {edge.edge});
    for (int face : {edge.first, edge.second})
      together = together && changes.Of(face) && changes.Of(face)->motion == moved->motion;
  }
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  gp_Pnt point = old;
  if (together) {
    point = moved->carry(old);
  } else {
    for (int link : links)
      if (changes.IsSmooth(link)) {  // what runs on a guide lies on the guide's faces
        guides.push_back(&GuideOf(link));
        add(-1, Link(link).first, 0), add(-1, Link(link).second, 0);
      }
    for (int link : links)
      for (int face : {Link(link).first, Link(link).second}) add(link, face, EndsOf(link)[0].IsSame(vertex) ? 0 : 1);
    const std::optional<gp_Pnt> met = MeetingPoint(old, faces, guides);
    if (!met) {
      _Corners.Bind(vertex, {old, vertex, true});
      return;
    }
    point = *met;
  }
  // Keeping the old vertex for a corner that has not moved also spares the edges beyond it,
  // because Reshape goes on only from corners with a new vertex.
  _Corners.Bind(vertex, point.Distance(old) > SAME_PLACE ? NewCorner(point) : Corner{old, vertex});
}

// A vertex that only divides the border between two faces could lie anywhere on it: it keeps its place between the next
// ones.
void Reintersection::PlaceBetween(const TopoDS_Vertex& vertex) {
  const std::vector<int> links = changes.graph.LinksAt(vertex);
  // Besides vertices that are placed already, this skips those that do not lie between exactly two
  // edges.
  if (_Corners.IsBound(vertex) || links.size() != 2) return;
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  double distances[2];
  gp_Vec shifts[2];
  for (int side : {0, 1}) {
    const std::vector<TopoDS_Vertex> ends = EndsOf(links[side]);
    const TopoDS_Vertex& next = ends[ends[0].IsSame(vertex) ? 1 : 0];
    const Corner* corner = _Corners.Seek(next);
    distances[side] = old.Distance(BRep_Tool::Pnt(next));
    if (corner) shifts[side] = gp_Vec(BRep_Tool::Pnt(next), corner->point);
  }
  // The nearer neighbour weighs more: at distances 1 and 3 the shift of the first counts three
  // quarters and that of the second one quarter. A neighbour without a corner of its own counts as
  // unmoved.
  const gp_Pnt guess =
      old.Translated((shifts[0] * distances[1] + shifts[1] * distances[0]) / (distances[0] + distances[1]));
  std::vector<SheetNear> faces;
  std::vector<const CurvePiece*> guides;
  const double fraction = EndsOf(links[0])[0].IsSame(vertex) ? 0 : 1;
  // Both edges run between the same two faces, so the first one is enough to name them. The two
  // surfaces leave a line open, and the guess settles where on it the vertex goes.
  if (changes.IsSmooth(links[0]))
    guides.push_back(&GuideOf(links[0]));
  else
    for (int face : {Link(links[0]).first, Link(links[0]).second})
      faces.push_back({&changes.SheetOf(face), changes.HintFor(links[0], face, fraction)});
  const std::optional<gp_Pnt> met = MeetingPoint(guess, faces, guides);
  if (!met)
    _Corners.Bind(vertex, {old, vertex, true});
  else
    _Corners.Bind(vertex, met->Distance(old) > SAME_PLACE ? NewCorner(*met) : Corner{old, vertex});
}

const Reintersection::Corner& Reintersection::CornerOf(int link, const TopoDS_Shape& vertex) {
  // A swapped vertex becomes two, one on each parted face, and the link tells which of them this
  // edge ends in.
  if (const Swap* swap = SwapAt(vertex)) return swap->corners[Bounds(link, swap->parted[0]) ? 0 : 1];
  if (!_Corners.IsBound(vertex))
    _Corners.Bind(vertex, {BRep_Tool::Pnt(TopoDS::Vertex(vertex)), TopoDS::Vertex(vertex)});
  return _Corners.Find(vertex);
}

// Tries the simplest exact curves first: the carried one, a straight line between planes, a piece
// of the old curve or of the guide, then a circle or an ellipse. Only when none of them fits are
// points computed one by one and a curve put through them.
CurvePiece Reintersection::NewCurve(int link, const gp_Pnt& from, const gp_Pnt& to) {
  const FaceGraph::Link& edge = Link(link);
  const CurvePiece& old = changes.OldCurve(link);
  if (auto carried = changes.CarriedCurve(link)) {
    const auto at = [&](double fraction) {
      return carried->curve->Value(carried->first + fraction * (carried->last - carried->first));
    };
    // The carried curve may be used whole only if both ends land on the new corners; otherwise a
    // piece of it has to be cut or extended to them.
    if (at(0).Distance(from) < SAME_PLACE && at(1).Distance(to) < SAME_PLACE) return *carried;
    if (auto piece = PieceOf(carried->curve, from, at(0.5), to)) return *piece;
  }
  const gp_Vec atStart(old.curve->Value(old.first), from), atEnd(old.curve->Value(old.last), to);
  const bool smooth = changes.IsSmooth(link);
  const auto at = [&](double fraction) {
    // Blends the shifts of both ends: at fraction 0.25 the guess moves by three quarters of the
    // shift at the start and one quarter of that at the end. A smooth edge follows its guide,
    // since surfaces that merely touch have no clear crossing there.
    const gp_Pnt guess = changes.OldPoint(link, fraction).Translated(atStart * (1 - fraction) + atEnd * fraction);
    std::vector<SheetNear> faces;
    if (!smooth)
      for (int face : {edge.first, edge.second})
        faces.push_back({&changes.SheetOf(face), changes.HintFor(link, face, fraction)});
    const auto met =
        MeetingPoint(guess, faces, smooth ? std::vector{&GuideOf(link)} : std::vector<const CurvePiece*>());
    if (!met)
      throw KernelFailure("Two neighbours no longer meet.",
                          {changes.graph.Face(edge.first), changes.graph.Face(edge.second)});
    return *met;
  };
  const Sheet *plane = &changes.SheetOf(edge.first), *round = &changes.SheetOf(edge.second);
  // If one of the two is a plane, it is `plane` from here on; the type still has to be asked, as
  // there may be none.
  if (plane->Type() != GeomAbs_Plane) std::swap(plane, round);
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Plane && !smooth) return StraightPiece(from, to);

  // Two points leave open which way round a closed curve the piece goes, so a point from the
  // middle is handed along.
  const gp_Pnt over = at(0.5);
  if (smooth || (!changes.Of(edge.first) && !changes.Of(edge.second)))
    if (auto piece = PieceOf(smooth ? GuideOf(link).curve : old.curve, from, over, to)) return *piece;
  if (plane->Type() == GeomAbs_Plane && round->Type() == GeomAbs_Cylinder) {
    // A plane square to the axis cuts the cylinder in a circle, a tilted one in an ellipse. Any
    // other outcome is left to the general way at the end.
    IntAna_QuadQuadGeo both(plane->Adaptor().Plane(), round->Adaptor().Cylinder(), 1e-9, 1e-9);
    if (both.IsDone() && both.TypeInter() == IntAna_Circle)
      if (auto piece = PieceOf(new Geom_Circle(both.Circle(1)), from, over, to)) return *piece;
    if (both.IsDone() && both.TypeInter() == IntAna_Ellipse)
      if (auto piece = PieceOf(new Geom_Ellipse(both.Ellipse(1)), from, over, to)) return *piece;
  }
  return CurveThrough(at);
}

TopoDS_Edge Reintersection::EdgeBetween(const CurvePiece& piece, const Corner& start, const Corner& end) const {
  const BRep_Builder builder;
  TopoDS_Edge edge;
  // The forward vertex belongs to the first parameter and the reversed one to the last, so the
  // corners have to come in the order in which the piece runs.
  builder.MakeEdge(edge, piece.curve, Precision::Confusion());
  builder.Add(edge, start.next.Oriented(TopAbs_FORWARD));
  builder.Add(edge, end.next.Oriented(TopAbs_REVERSED));
  builder.Range(edge, piece.first, piece.last);
  return edge;
}

// False when the edge has shrunk to nothing or beyond.
bool Reintersection::MakeEdge(int link) {
  const FaceGraph::Link& old = Link(link);
  const std::vector<TopoDS_Vertex> ends = EndsOf(link);
  const Corner start = CornerOf(link, ends[0]), end = CornerOf(link, ends[1]);
  // With both ends lost the edge counts as gone, which lets Orderly try a swap across it. With one
  // lost end it does not, and the lost corner alone keeps Orderly from succeeding.
  if (start.lost || end.lost) return !start.lost || !end.lost;
  // An edge without length would make the curve meaningless, so it is noted as gone before one is
  // computed.
  if (start.point.Distance(end.point) < Precision::Confusion()) {
    _Next.Bind(old.edge, {});
    return false;
  }
  const CurvePiece piece = NewCurve(link, start.point, end.point);
  const TopoDS_Edge edge = EdgeBetween(piece, start, end);
  bool exact = true;
  for (int face : {old.first, old.second}) {
    // On a plane the kernel works out the flat image of an edge by itself; other surfaces need it
    // stored.
    if (changes.SheetOf(face).Type() == GeomAbs_Plane) continue;
    const Handle(Geom2d_Curve) image = ImageOn(changes.SheetOf(face), piece, changes.HintFor(link, face, 0.5));
    const Support& support = changes.SupportOf(face);
    AddImage(TopoDS::Edge(edge.Oriented(DirectionIn(link, face))), image, support.surface, support.location);
    // Only a straight image counts as exact. For others the tolerance is widened, and the faces
    // are marked for a closer look in RunsThroughItself.
    exact = exact && image->IsKind(STANDARD_TYPE(Geom2d_Line));
  }
  if (!exact) {
    AdmitDeviation(edge);
    _Inexact.insert({old.first, old.second});
  }
  _Next.Bind(old.edge, edge);

  // Tells an edge that has turned round: one from 0 to 10 whose ends move to 7 and 4 now runs the
  // other way, and the product is negative. It remains in _Next all the same, because Rearranged
  // needs the crossed border to work on.
  gp_Pnt point;
  gp_Vec before, after;
  const CurvePiece& curve = changes.OldCurve(link);
  curve.curve->D1((curve.first + curve.last) / 2, point, before);
  piece.curve->D1((piece.first + piece.last) / 2, point, after);
  return before.Dot(after) > 0;
}

// The surface parameters at which the new edges of a face end in a vertex.
std::vector<gp_Pnt2d> Reintersection::ArrivalsAt(const TopoDS_Vertex& vertex, int face) {
  std::vector<gp_Pnt2d> arrivals;
  const Support& support = changes.SupportOf(face);
  for (int link : changes.graph.LinksAt(vertex)) {
    if (Link(link).first != face && Link(link).second != face) continue;
    // An edge without an entry is unchanged and counts with its old image, while one that is gone
    // does not arrive at all. The old edge may name the end, as a new edge keeps the direction of
    // the old one.
    const TopoDS_Shape* next = _Next.Seek(Link(link).edge);
    if (next && next->IsNull()) continue;
    const TopoDS_Edge edge = TopoDS::Edge(next ? *next : Link(link).edge);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, support.surface, support.location, first, last);
    if (!image.IsNull())
      arrivals.push_back(image->Value(TopExp::FirstVertex(Link(link).edge).IsSame(vertex) ? first : last));
  }
  return arrivals;
}

void Reintersection::MakeDegenerateEdge(const TopoDS_Edge& old, int face) {
  const TopoDS_Vertex vertex = TopExp::FirstVertex(old);
  const Corner* corner = _Corners.Seek(vertex);
  // Nothing is due when the edge has been made before, or when neither its vertex nor its face is
  // touched.
  if (_Next.IsBound(old) || (!corner && !changes.Of(face))) return;
  BRep_Builder builder;
  TopoDS_Edge edge;
  double first = 0, last = 0;
  Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(old, changes.graph.Face(face), first, last);
  // Spans the directions from which its neighbours reach the pole.
  gp_Pnt2d from = image->Value(first), to = image->Value(last);
  // Each end goes to the nearest place where a real edge arrives, so that the border has no gap in
  // the parameters. With no arrivals it stays where it was.
  for (gp_Pnt2d* end : {&from, &to}) {
    gp_Pnt2d nearest = *end;
    double least = RealLast();
    for (const gp_Pnt2d& arrival : ArrivalsAt(vertex, face))
      if (arrival.Distance(*end) < least) least = arrival.Distance(*end), nearest = arrival;
    *end = nearest;
  }
  // The direction has unit length, so the range is the distance itself: from (0, 1) to (3, 1) it
  // goes from 0 to 3.
  if (from.Distance(to) > 1e-9) {
    image = new Geom2d_Line(from, gp_Dir2d(gp_Vec2d(from, to)));
    first = 0, last = from.Distance(to);
  }
  builder.MakeEdge(edge);
  builder.Degenerated(edge, true);
  builder.UpdateEdge(edge, image, changes.SupportOf(face).surface, changes.SupportOf(face).location,
                     Precision::Confusion());
  const TopoDS_Vertex at = corner ? corner->next : vertex;
  builder.Add(edge, at.Oriented(TopAbs_FORWARD));
  builder.Add(edge, at.Oriented(TopAbs_REVERSED));
  builder.Range(edge, first, last);
  _Next.Bind(old, edge);
}

TopoDS_Face Reintersection::MakeFace(int index) {
  // Goes through the old wires in their own order, so the new border runs as the old one did.
  // Edges that are gone drop out, others are replaced with their orientation kept, and a wire in
  // which nothing has changed is used again.
  const TopoDS_Face& old = changes.graph.Face(index);
  const Support& support = changes.SupportOf(index);
  const BRep_Builder builder;
  TopoDS_Face face;
  builder.MakeFace(face, support.surface, support.location, Precision::Confusion());
  for (TopoDS_Iterator wires(old.Oriented(TopAbs_FORWARD)); wires.More(); wires.Next()) {
    if (wires.Value().ShapeType() != TopAbs_WIRE) continue;
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    bool changed = false;
    for (TopoDS_Iterator it(wires.Value().Oriented(TopAbs_FORWARD)); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
      const TopoDS_Shape* next = _Next.Seek(edge);
      changed = changed || next;
      if (next && next->IsNull()) continue;
      builder.Add(wire, next ? next->Oriented(edge.Orientation()) : it.Value());
      // A new edge goes in where this one used to meet its successor.
      for (const Swap& swap : _Swaps)
        for (int end : {0, 1})
          if (swap.met[end] == index && TopExp::LastVertex(edge, true).IsSame(swap.ends[end]))
            builder.Add(wire, swap.edge.Oriented(DirectionAfter(edge, swap)));
    }
    wire.Closed(true);
    builder.Add(face, changed ? wire.Oriented(wires.Value().Orientation()) : wires.Value());
  }
  // Wires and edges were read from the face turned forward; its own orientation comes back only
  // now, or it would be applied twice.
  face.Orientation(old.Orientation());
  return face;
}

// Makes corners, edges and faces anew; answers with the edges that have shrunk to nothing or beyond.
std::vector<int> Reintersection::Reshape() {
  // Whatever is derived from the surfaces is thrown away and built again, so this may run after
  // every new swap. What depends on earlier steps comes later: corners, vertices between corners,
  // edges, degenerate edges, faces.
  _Corners.Clear();
  _Next.Clear();
  _Rebuilt.clear();
  _Crossed.clear();
  _Inexact.clear();
  std::set<int> links;
  std::vector<TopoDS_Vertex> between;
  for (const Swap& swap : _Swaps) {
    // Noting the swapped edge as gone beforehand keeps the loop over the links from making it
    // anew.
    if (swap.link >= 0) _Next.Bind(Link(swap.link).edge, {});
    for (const TopoDS_Vertex& end : swap.ends)
      for (int link : changes.graph.LinksAt(end)) links.insert(link);
  }
  // Vertices with more than two edges are fixed by their surfaces and can be placed at once. Those
  // with two have to wait, since their place depends on how their neighbours move.
  for (const auto& [face, change] : changes.All())
    for (int link : changes.graph.LinksOf(face)) {
      links.insert(link);
      for (const TopoDS_Vertex& vertex : EndsOf(link))
        if (changes.graph.LinksAt(vertex).size() > 2)
          PlaceCorner(vertex);
        else
          between.push_back(vertex);
    }
  // A corner that has moved drags all its edges along, including those between two faces that do
  // not change themselves. Lost corners do so as well, since a swap may need those edges.
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost || !corner.Value().next.IsSame(corner.Key()))
      for (int link : changes.graph.LinksAt(TopoDS::Vertex(corner.Key()))) {
        links.insert(link);
        for (const TopoDS_Vertex& vertex : EndsOf(link))
          if (changes.graph.LinksAt(vertex).size() == 2) between.push_back(vertex);
      }
  for (const TopoDS_Vertex& vertex : between) {
    PlaceBetween(vertex);
    for (int link : changes.graph.LinksAt(vertex)) links.insert(link);
  }

  std::vector<int> gone;
  for (int link : links) {
    _Rebuilt.insert({Link(link).first, Link(link).second});
    // The faces beside an edge that is gone or turned round have a wrong border, so both go to
    // _Crossed without any further test.
    if (_Next.IsBound(Link(link).edge) || MakeEdge(link)) continue;
    gone.push_back(link);
    _Crossed.insert({Link(link).first, Link(link).second});
  }
  // Has to come after the ordinary edges, whose images tell where a degenerate edge begins and
  // ends.
  for (int face : _Rebuilt)
    for (TopExp_Explorer edge(changes.graph.Face(face), TopAbs_EDGE); edge.More(); edge.Next())
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) MakeDegenerateEdge(TopoDS::Edge(edge.Current()), face);
  // MakeFace reads the new edges from _Next, so by now all of them must be there.
  for (int face : _Rebuilt) _Next.Bind(changes.graph.Face(face), MakeFace(face));
  return gone;
}

// Surface parameters near one of the face's corners.
gp_Pnt2d Reintersection::HintAt(int face, const TopoDS_Vertex& vertex) {
  // Any edge of the face that ends in the vertex will do. The hint only says where on the surface
  // a search begins.
  for (int link : changes.graph.LinksAt(vertex))
    if (Bounds(link, face)) return changes.HintFor(link, face, EndsOf(link)[0].IsSame(vertex) ? 0 : 1);
  return {};
}

// Whether the faces that now meet stay simple around the new edge.
bool Reintersection::FitsIn(const Swap& swap) {
  for (int end : {0, 1}) {
    // The two parted faces and the one at this end cross in a point of their own, which shows how
    // far the edges beside it may run.
    const gp_Pnt old = BRep_Tool::Pnt(swap.ends[end]);
    std::vector<SheetNear> faces;
    for (int face : {swap.parted[0], swap.parted[1], swap.met[end]})
      faces.push_back({&changes.SheetOf(face), HintAt(face, swap.ends[end])});
    const std::optional<gp_Pnt> crossing = MeetingPoint(old, faces, {});
    // Without such a point, as between parallel faces, the sides have to decide. That takes an old
    // edge, so an opened corner is refused here.
    if (!crossing) return swap.link >= 0 && DrawsBack(swap);
    // Two edges that both ran on beyond the point where they cross would tie a knot.
    int beyond = 0;
    for (int side : {0, 1})
      for (int link : changes.graph.LinksAt(swap.ends[end])) {
        if (link == swap.link || !Bounds(link, swap.met[end]) || !Bounds(link, swap.parted[side])) continue;
        const bool atStart = EndsOf(link)[0].IsSame(swap.ends[end]);
        // The short piece at the very end of the old edge shows the direction in which it would
        // run on past its vertex. One edge that passes the crossing is harmless; when both do,
        // they cross each other.
        const gp_Vec outwards(changes.OldPoint(link, atStart ? 0.01 : 0.99), changes.OldPoint(link, atStart ? 0 : 1));
        beyond += gp_Vec(*crossing, swap.corners[side].point).Dot(outwards) > 0;
      }
    if (beyond == 2) return false;
  }
  return true;
}

// Whether the parted faces draw back, each to its own side.
bool Reintersection::DrawsBack(const Swap& swap) {
  const gp_Pnt middle = changes.OldPoint(swap.link, 0.5);
  gp_Vec along(changes.OldPoint(swap.link, 0.49), changes.OldPoint(swap.link, 0.51));
  if (Link(swap.link).edge.Orientation() == TopAbs_REVERSED) along.Reverse();
  // Normal times direction points from the old edge into the face on its left; the other face sees
  // the edge the other way round. With `into` at (-1, 0) and (1, 0), a new edge from x = -2 to x =
  // 3 gives 10 and passes, and the opposite one gives -10.
  const gp_Vec into[2] = {gp_Vec(OutwardNormal(changes.graph.Face(swap.parted[0]), middle)).Crossed(along),
                          gp_Vec(OutwardNormal(changes.graph.Face(swap.parted[1]), middle)).Crossed(-along)};
  return gp_Vec(swap.corners[0].point, swap.corners[1].point).Dot(into[1] - into[0]) > 0;
}

// The faces along an edge part, those at its ends meet.
bool Reintersection::SwapAcross(int link) {
  const std::vector<TopoDS_Vertex> ends = EndsOf(link);
  // For an edge between A and B that ends at C and at D, A and B part, and C and D get the new
  // edge between them.
  Swap swap{link, {ends[0], ends[1]}, {Link(link).first, Link(link).second}, {-1, -1}, {}, {}};
  for (int end : {0, 1}) {
    const std::vector<int> around = changes.graph.LinksAt(ends[end]);
    // With three edges in the vertex there is just one face besides the parted ones; with more, it
    // would be open which face the new edge borders on.
    if (around.size() != 3) return false;
    for (int side : around)
      for (int face : {Link(side).first, Link(side).second})
        if (face != swap.parted[0] && face != swap.parted[1]) swap.met[end] = face;
  }
  return swap.met[0] >= 0 && swap.met[1] >= 0 && swap.met[0] != swap.met[1] && Meet(swap);
}

// Of four faces that met in a corner and no longer do, two get a common edge.
bool Reintersection::OpenCorner(const TopoDS_Vertex& vertex) {
  const std::vector<int> around = changes.graph.LinksAt(vertex);
  if (around.size() != 4) return false;
  const int first = Link(around[0]).first, second = Link(around[0]).second;
  int opposite[2] = {-1, -1};  // of these two
  for (int link : around)
    if (!Bounds(link, first))
      opposite[0] =
          Link(link).first == second || Bounds(around[0], Link(link).first) ? Link(link).second : Link(link).first;
  for (int link : around)
    if (!Bounds(link, second) && Bounds(link, first))
      opposite[1] = Link(link).first == first ? Link(link).second : Link(link).first;
  if (opposite[0] < 0 || opposite[1] < 0 || opposite[0] == opposite[1]) return false;
  // Either pair of faces across the corner may be the one that parts, so the second way is tried
  // when the first gives no edge.
  return Meet({-1, {vertex, vertex}, {first, opposite[0]}, {second, opposite[1]}, {}, {}}) ||
         Meet({-1, {vertex, vertex}, {second, opposite[1]}, {first, opposite[0]}, {}, {}});
}

// Finds the new edge of a swap; false when there is none.
bool Reintersection::Meet(Swap swap) {
  // A vertex can belong to one swap only, because SwapAt answers with the first that it finds.
  // When two edges with a common vertex are gone, the second has to wait for another way.
  if (SwapAt(swap.ends[0]) || SwapAt(swap.ends[1])) return false;
  const gp_Pnt middle = swap.link < 0 ? BRep_Tool::Pnt(swap.ends[0]) : changes.OldPoint(swap.link, 0.5);
  const Sheet &one = changes.SheetOf(swap.met[0]), &other = changes.SheetOf(swap.met[1]);
  const gp_Pnt2d hints[2] = {HintAt(swap.met[0], swap.ends[0]), HintAt(swap.met[1], swap.ends[1])};
  const Sheet::Foot foot = one.FootOf(middle, hints[0]);
  std::vector<SheetNear> between = {{&one, hints[0]}, {&other, hints[1]}};
  CurvePiece seam;
  std::vector<const CurvePiece*> guides;
  // Two pieces of one surface meet anywhere on it: where the edge was.
  if (std::abs(other.FootOf(foot.point, hints[1]).distance) < SAME_PLACE && one.Type() == other.Type() &&
      one.Adaptor().IsUPeriodic()) {
    // Two pieces of one surface do not cross in a line, so the line of constant U through the
    // middle of the old edge serves as a guide in place of both.
    seam.curve = one.Surface()->UIso(foot.parameter.X());
    guides = {&seam};
    between.clear();
  }
  for (int side : {0, 1}) {
    // The line where the two faces meet ends at the parted faces, so each of these gives one end
    // of the new edge.
    std::vector<SheetNear> faces = between;
    faces.push_back({&changes.SheetOf(swap.parted[side]), HintAt(swap.parted[side], swap.ends[0])});
    const std::optional<gp_Pnt> point = MeetingPoint(middle, faces, guides);
    if (!point) return false;
    swap.corners[side] = NewCorner(*point);
  }
  const gp_Pnt &from = swap.corners[0].point, &to = swap.corners[1].point;
  // An edge without length or one that would tie a knot is refused before anything is stored; a
  // failed attempt thus leaves _Swaps as it was.
  if (from.Distance(to) < Precision::Confusion() || !FitsIn(swap)) return false;

  const auto at = [&](double fraction) {
    const gp_Pnt guess = from.Translated(gp_Vec(from, to) * fraction);
    return MeetingPoint(guess, between, guides).value_or(guess);
  };
  const CurvePiece piece = CurveThrough(at);
  swap.edge = EdgeBetween(piece, swap.corners[0], swap.corners[1]);
  for (int end : {0, 1}) {
    const int face = swap.met[end];
    if (changes.SheetOf(face).Type() == GeomAbs_Plane) continue;
    const Support& support = changes.SupportOf(face);
    // Looks for the same predecessor as MakeFace does, so that the image is stored for the
    // direction in which the border will use the edge. The loop relies on one being there, as the
    // vertex lies on this face.
    TopExp_Explorer before(changes.graph.Face(face).Oriented(TopAbs_FORWARD), TopAbs_EDGE);
    while (!TopExp::LastVertex(TopoDS::Edge(before.Current()), true).IsSame(swap.ends[end])) before.Next();
    AddImage(TopoDS::Edge(swap.edge.Oriented(DirectionAfter(TopoDS::Edge(before.Current()), swap))),
             ImageOn(changes.SheetOf(face), piece, hints[end]), support.surface, support.location);
  }
  AdmitDeviation(swap.edge);
  _Swaps.push_back(swap);
  return true;
}

// The shape with its new faces; whatever holds none of them is shared.
TopoDS_Shape Reintersection::Substitute(const TopoDS_Shape& shape) const {
  if (shape.ShapeType() == TopAbs_FACE) {
    const TopoDS_Shape* next = _Next.Seek(shape);
    return next ? next->Oriented(shape.Orientation()) : shape;
  }
  BRep_Builder builder;
  TopoDS_Shape copy = shape.EmptyCopied();
  copy.Orientation(TopAbs_FORWARD);
  // The iterator hands out the children with the place of the parent applied, so the copy itself
  // has none.
  copy.Location(TopLoc_Location());
  bool changed = false;
  for (TopoDS_Iterator child(shape.Oriented(TopAbs_FORWARD)); child.More(); child.Next()) {
    const TopoDS_Shape next = Substitute(child.Value());
    changed = changed || !next.IsSame(child.Value());
    builder.Add(copy, next);
  }
  // Returning the old object, and not an equal copy, is what keeps untouched parts shared.
  if (!changed) return shape;
  copy.Closed(shape.Closed());
  return copy.Oriented(shape.Orientation());
}

KernelResult Reintersection::Result() const {
  KernelResult result;
  result.shape = Substitute(_Solid);
  // _Next holds faces and edges together, and a null value becomes a removal. Vertices come from
  // _Corners, where those that kept their place are left out.
  for (TopTools_DataMapOfShapeShape::Iterator next(_Next); next.More(); next.Next())
    if (next.Value().IsNull())
      result.history->Remove(next.Key());
    else
      result.history->AddModified(next.Key(), next.Value());
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (!corner.Value().next.IsSame(corner.Key())) result.history->AddModified(corner.Key(), corner.Value().next);
  for (const Swap& swap : _Swaps) {
    result.history->AddGenerated(swap.link < 0 ? TopoDS_Shape(swap.ends[0]) : TopoDS_Shape(Link(swap.link).edge),
                                 swap.edge);
    // An opened corner has the same vertex at both ends, and so it gets two images, one for each
    // end of the new edge.
    for (int end : {0, 1}) result.history->AddModified(swap.ends[end], swap.corners[end].next);
  }
  return result;
}

bool Reintersection::RunsThroughItself() {
  // Apart from giving an answer this completes _Crossed, and Rearranged calls it for that alone.
  const std::map<int, Bnd_Box> regions = ChangedRegions(changes.graph, _Next, _Rebuilt);
  for (int face : _Rebuilt) {
    std::vector<TopoDS_Edge> changed;
    for (int link : changes.graph.LinksOf(face))
      if (const TopoDS_Shape* next = _Next.Seek(Link(link).edge); next && !next->IsNull())
        changed.push_back(TopoDS::Edge(*next));
    const TopoDS_Face& next = TopoDS::Face(_Next.Find(changes.graph.Face(face)));
    if (_Crossed.contains(face)) continue;
    // Approximated borders on a curved face can go wrong in ways that a crossing test does not
    // show, so the kernel checks such a face in full. This costs more and is left out for exact
    // borders.
    const bool doubtful = _Inexact.contains(face) && changes.SheetOf(face).Type() != GeomAbs_Plane;
    if (BordersCross(next, changed, regions.at(face)) || (doubtful && !BRepCheck_Analyzer(next).IsValid()))
      _Crossed.insert(face);
  }
  // Collisions between faces are looked for only when no single face is crossed, since one crossed
  // face settles the answer.
  return !_Crossed.empty() || FacesCollide(changes.graph, _Next, regions);
}

std::optional<KernelResult> Reintersection::Orderly() {
  // Smooth neighbours have to be settled first, because they add to the changes that Reshape works
  // from.
  LetSmoothNeighboursFollow(changes);
  _Gone = Reshape();
  std::vector<TopoDS_Vertex> lost;
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost) lost.push_back(TopoDS::Vertex(corner.Key()));
  // Counting, unlike a search for the first success, gives every lost corner its try before the
  // shape is built again.
  if (std::count_if(lost.begin(), lost.end(), [&](const TopoDS_Vertex& vertex) { return OpenCorner(vertex); }))
    _Gone = Reshape();
  for (int round = 0; round < 5 && !_Gone.empty(); round++) {
    const auto length = [&](int link) { return changes.OldPoint(link, 0).Distance(changes.OldPoint(link, 1)); };
    // Shorter edges get the first chance. It matters because a swap blocks its two vertices for
    // any other edge that ends there.
    std::sort(_Gone.begin(), _Gone.end(), [&](int a, int b) { return length(a) < length(b); });
    // If no swap has worked, another round would see the same edges again, so the loop ends before
    // its five rounds are over.
    if (std::count_if(_Gone.begin(), _Gone.end(), [&](int link) { return SwapAcross(link); }) == 0) break;
    _Gone = Reshape();
  }
  // The collision test comes last: it is the costliest, and it needs edges and corners that are
  // complete.
  if (!_Gone.empty() || LostCorner() || RunsThroughItself()) return {};
  return Result();
}

const TopoDS_Shape* Reintersection::LostCorner() const {
  for (decltype(_Corners)::Iterator corner(_Corners); corner.More(); corner.Next())
    if (corner.Value().lost && !SwapAt(corner.Key())) return &corner.Key();
  return nullptr;
}

const Reintersection::Swap* Reintersection::SwapAt(const TopoDS_Shape& vertex) const {
  for (const Swap& swap : _Swaps)
    if (swap.ends[0].IsSame(vertex) || swap.ends[1].IsSame(vertex)) return &swap;
  return nullptr;
}

// The edge along which a corner has moved between two faces that stay on their surfaces. Null when it has not moved.
TopoDS_Edge Reintersection::PathOf(const TopoDS_Vertex& vertex) {
  // The link is looked at only for a swapped vertex, and Swept gives up beforehand when there are
  // swaps, so -1 will do.
  const Corner corner = CornerOf(-1, vertex);
  if (corner.next.IsSame(vertex)) return {};
  int border = -1;
  // An edge between two faces that both stay is the line on which the corner has slid. With two
  // such edges the path is not clear, and with none the corner has left the old surfaces; both end
  // the attempt at a swept region.
  for (int link : changes.graph.LinksAt(vertex))
    if (!changes.Of(Link(link).first) && !changes.Of(Link(link).second)) {
      if (border >= 0) throw KernelFailure("A corner has moved in more than one way.");
      border = link;
    }
  if (border < 0) throw KernelFailure("A corner has left its border.");
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  CurvePiece along = changes.OldCurve(border);
  // Takes the curve of the new edge, which reaches the new corner, and cuts out the piece between
  // the old place and the new one.
  along.curve = BRep_Tool::Curve(TopoDS::Edge(_Next.Find(Link(border).edge)), along.first, along.last);
  const CurvePiece piece = PieceBetween(along, old, corner.point);
  const TopoDS_Edge path = EdgeBetween(piece, {old, vertex}, corner);
  // The path lies on both faces beside the border, and its image has to be stored for each that is
  // not a plane.
  for (int face : {Link(border).first, Link(border).second}) {
    if (changes.SheetOf(face).Type() == GeomAbs_Plane) continue;
    const Support& support = changes.SupportOf(face);
    AddImage(TopoDS::Edge(path.Oriented(DirectionIn(border, face))),
             ImageOn(changes.SheetOf(face), piece, HintAt(face, vertex)), support.surface, support.location);
  }
  return path;
}

// What lies between the old and the new place of the changed faces, and whether it is added or taken away.
std::pair<TopoDS_Shape, BooleanKind> Reintersection::SweptRegion() {
  // The shell consists of the changed faces in their new place, the same faces in the old place
  // turned round, and a strip on each unmoved neighbour between the old edge and the new one.
  const BRep_Builder builder;
  TopoDS_Shell shell;
  builder.MakeShell(shell);
  NCollection_DataMap<TopoDS_Shape, TopoDS_Edge, TopTools_ShapeMapHasher> paths;
  // Two strips that meet in a corner must share the very same path edge, or the shell would not be
  // closed there. So each path is made once and kept, a null one included.
  const auto pathOf = [&](const TopoDS_Vertex& vertex) {
    if (!paths.IsBound(vertex)) paths.Bind(vertex, PathOf(vertex));
    return paths.Find(vertex);
  };
  bool grows = false, shrinks = false;
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& old = changes.graph.Face(face);
    if (_Crossed.contains(face)) throw KernelFailure("The face itself is crossed.");
    builder.Add(shell, _Next.Find(old).Oriented(old.Orientation()));
    builder.Add(shell, old.Reversed());
    for (int link : changes.graph.LinksOf(face)) {
      const int other = changes.graph.Across(link, face);
      // An edge between two changed faces sweeps over no surface that stays, so it gets no strip.
      if (changes.Of(other)) continue;
      const std::vector<TopoDS_Vertex> ends = EndsOf(link);
      // Looks at both ends and the middle of the edge, since a tilted face can go out at one end
      // and in at the other. Shifts within the tolerance count for neither side.
      for (double fraction : {0., 0.5, 1.}) {
        const gp_Pnt point = changes.OldPoint(link, fraction);
        const double outwards =
            gp_Vec(point, change.carry(point)).Dot(OutwardNormal(old, changes.OldParameter(link, face, fraction)));
        grows = grows || outwards > Precision::Confusion(), shrinks = shrinks || outwards < -Precision::Confusion();
      }
      // Around the strip: the new edge forwards, back at its end, the old edge backwards.
      const bool forward = DirectionIn(link, other) == TopAbs_FORWARD;
      const TopoDS_Edge start = pathOf(ends[forward ? 0 : 1]), end = pathOf(ends[forward ? 1 : 0]);
      TopoDS_Wire wire;
      builder.MakeWire(wire);
      builder.Add(wire, _Next.Find(Link(link).edge).Oriented(forward ? TopAbs_FORWARD : TopAbs_REVERSED));
      if (!end.IsNull()) builder.Add(wire, end.Reversed());
      builder.Add(wire, Link(link).edge.Oriented(forward ? TopAbs_REVERSED : TopAbs_FORWARD));
      if (!start.IsNull()) builder.Add(wire, start.Oriented(TopAbs_FORWARD));
      wire.Closed(true);
      TopoDS_Face strip;
      const Support& support = changes.SupportOf(other);
      builder.MakeFace(strip, support.surface, support.location, Precision::Confusion());
      // A negative area means that the wire runs clockwise in the parameters and would border the
      // outside of the strip, so it is turned.
      const bool turned = Border(strip, wire).Area() < 0;
      builder.Add(strip, turned ? wire.Reversed() : TopoDS_Shape(wire));
      // The strip is turned once for its wire and once for a reversed neighbour, and both together
      // cancel out.
      const bool reversed = turned != (changes.graph.Face(other).Orientation() == TopAbs_REVERSED);
      builder.Add(shell, strip.Oriented(reversed ? TopAbs_REVERSED : TopAbs_FORWARD));
    }
  }
  // Also true when no face has moved noticeably at its edges, for then both are false.
  if (grows == shrinks) throw KernelFailure("The faces move to both sides.");
  shell.Closed(true);
  TopoDS_Solid region;
  builder.MakeSolid(region);
  // When material goes away the new faces lie behind the old ones and the shell looks inwards, so
  // it is turned to bound a proper solid.
  builder.Add(region, shrinks ? shell.Reversed() : TopoDS_Shape(shell));
  if (!BRepCheck_Analyzer(region).IsValid()) throw KernelFailure("There is no simple region.");
  return {region, shrinks ? BooleanKind::Difference : BooleanKind::Union};
}

// Adds or takes away what the changed faces have swept over: far quicker than sorting out all faces, but only good for
// faces that move to one side and stay simple.
std::optional<KernelResult> Reintersection::Swept() {
  // The region is built from old edges and their successors one to one, which fails once edges are
  // gone or swapped.
  if (!_Gone.empty() || !_Swaps.empty() || LostCorner()) return {};
  try {
    const auto [region, kind] = SweptRegion();
    KernelResult result = Boolean(kind, _Solid, region);
    // The faces went on with the region.
    TopTools_IndexedMapOfShape cells;
    TopExp::MapShapes(result.shape, cells);
    // A copy, because the loop adds to the history that it would otherwise be reading from.
    const BRepTools_History combined = *result.history;
    for (TopTools_DataMapOfShapeShape::Iterator next(_Next); next.More(); next.Next()) {
      // Unchanged neighbours are left out: they are faces of the old solid, so the Boolean
      // operation has noted their fate itself. The region brought the changed faces in as new
      // ones, so their link to the old faces has to be added here.
      const bool changed = next.Key().ShapeType() == TopAbs_EDGE || changes.Of(changes.graph.FindFace(next.Key()));
      if (!changed || cells.Contains(next.Key()) || next.Value().IsNull()) continue;
      TopTools_ListOfShape images = combined.Modified(next.Value());
      if (images.IsEmpty() && cells.Contains(next.Value())) images.Append(next.Value());
      for (const TopoDS_Shape& image : images)
        if (cells.Contains(image)) result.history->AddModified(next.Key(), image);
    }
    return result;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure&) {
  }
  return {};
}

KernelResult Reintersection::Rearranged() {
  // The quick way is tried first. A failure inside it comes back as an empty answer, so the slow
  // way still gets its turn.
  if (auto result = Swept()) {
    RefuseWhenGone(*result);
    return *result;
  }
  while (true) {
    try {
      if (const TopoDS_Shape* corner = LostCorner())
        throw KernelFailure("The faces no longer meet in one point.", {*corner});
      // Called only to complete _Crossed, from which Rearrange learns which faces to sort out; the
      // answer itself is of no interest.
      RunsThroughItself();
      KernelResult result = Result();
      Rearrange(result);
      return result;
    } catch (const KernelFailure& failure) {
      // There are two rounds at most: one with the swaps that Orderly found and one without any. A
      // failure in the second goes to the caller.
      if (_Swaps.empty()) throw;
    }
    _Swaps.clear();
    // The list of vanished edges can be dropped, since their faces have been noted in _Crossed.
    Reshape();
  }
}

void Reintersection::RefuseWhenGone(const KernelResult& result) const {
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(result.shape, TopAbs_FACE, cells);
  std::vector<TopoDS_Shape> gone;
  // One survivor is enough, under its own identity or through an image in the history; only when
  // all changed faces are gone is the change refused.
  for (const auto& [face, change] : changes.All()) {
    gone.push_back(changes.graph.Face(face));
    if (cells.Contains(gone.back()) || !result.history->Modified(gone.back()).IsEmpty()) return;
  }
  throw KernelFailure("The change leaves nothing of the face.", gone);
}

// Sorts out faces that run through each other: edges and faces vanish, new neighbours meet.
void Reintersection::Rearrange(KernelResult& result) {
  std::vector<TopoDS_Face> all, crossed;
  for (TopExp_Explorer face(result.shape, TopAbs_FACE); face.More(); face.Next())
    all.push_back(TopoDS::Face(face.Current()));
  // The crossed faces are handed over in their new form, with the wrong borders that Untangle has
  // to sort out.
  for (int face : _Crossed) crossed.push_back(TopoDS::Face(_Next.Find(changes.graph.Face(face))));
  result.Then(Untangle(all, crossed));
  // Untangling joins and splits faces, so closed faces or edges may have come up that the other
  // solids of this layer do not have.
  result.Then(ToNormalForm(result.shape));
  if (!ChangeIsSound(_Solid, result.shape)) throw KernelFailure("The change leaves no sound solid.");
  RefuseWhenGone(result);
}

}  // namespace

namespace {

// Whether a motion leaves the surface where it was: a plane moved along itself.
bool StaysInPlace(const TopoDS_Face& face, const Sheet& sheet, const gp_Trsf& motion) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  // Tests a grid of four by four points over the bounds of the face: i = 5 lies a third of the way
  // in both directions. A cylinder turned about its axis passes as well.
  for (int i = 0; i < 16; i++) {
    const gp_Pnt2d at(u1 + (u2 - u1) * (i % 4) / 3, v1 + (v2 - v1) * (i / 4) / 3);
    const gp_Pnt moved = sheet.Surface()->Value(at.X(), at.Y()).Transformed(motion);
    if (std::abs(sheet.FootOf(moved, at).distance) > SAME_PLACE) return false;
  }
  return true;
}

}  // namespace

namespace {

// Sets up the part of a change between two of its stages, from 0 to 1.
using Stage = std::function<void(Reintersection&, const std::vector<TopoDS_Face>&, double, double)>;

constexpr double SHORTEST = 0.25;  // stage of a change that is not divided any further

// Neighbours can swap more than once on a long way: then it is gone in steps, and only a step that cannot do without
// rearranges faces.
KernelResult InStages(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const Stage& stage, double from,
                      double to) {
  Reintersection work(solid);
  stage(work, faces, from, to);
  if (auto result = work.Orderly()) return *result;
  // Halving helps only where edges have vanished. A full change is cut at 0.5 and its halves at
  // 0.25 and 0.75; stages of 0.25 are not divided again, so there are four at most.
  if (to - from > SHORTEST && work.EdgesVanish()) {
    try {
      const double middle = (from + to) / 2;
      KernelResult result = InStages(solid, faces, stage, from, middle);
      std::vector<TopoDS_Face> there;
      // The second half works on the solid that the first has left, so the faces have to be looked
      // up in the history: some are gone, others have been split into several.
      for (const TopoDS_Face& face : faces) {
        if (result.history->IsRemoved(face)) continue;
        const TopTools_ListOfShape& images = result.history->Modified(face);
        if (images.IsEmpty()) there.push_back(face);
        for (const TopoDS_Shape& image : images) there.push_back(TopoDS::Face(image));
      }
      result.Then(InStages(result.shape, there, stage, middle, to));
      return result;
    } catch (const KernelFailure&) {  // perhaps it works in one go
    }
  }
  // Reached when halving does not apply or one of the halves has failed. It uses the state that
  // Orderly left in `work` for the whole stage.
  return work.Rearranged();
}

// Runs the stages and turns exceptions of the kernel into a KernelFailure that names the faces.
// `length` is where the change ends; a caller that passes no more than SHORTEST gets it undivided.
KernelResult Change(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const Stage& stage,
                    double length = 1) {
  try {
    return InStages(solid, faces, stage, 0, length);
  } catch (const Standard_Failure&) {
    throw KernelFailure("The surfaces around the change cannot be intersected.", {faces.begin(), faces.end()});
  }
}

gp_Trsf ShareOf(const gp_Trsf& motion, double share) {
  gp_Trsf part;
  // Half of a quarter turn with a shift of 10 is a turn by 45 degrees with a shift of 5.
  part.SetTransformation(gp_QuaternionSLerp::Interpolate(gp_Quaternion(), motion.GetRotation(), share),
                         gp_Vec(motion.TranslationPart()) * share);
  // The whole motion is returned as given, so that no rounding from the interpolation gets into
  // the end position.
  return share == 1 ? motion : part;
}

}  // namespace

KernelResult MoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Trsf& motion) {
  return Change(solid, faces,
                [&](Reintersection& work, const std::vector<TopoDS_Face>& moving, double from, double to) {
                  // Leads from the place at `from` to the place at `to`: undoing the first share
                  // and applying the second gives just the step between them.
                  const gp_Trsf step = ShareOf(motion, to) * ShareOf(motion, from).Inverted();
                  // One object for all faces of the step, since PlaceCorner recognises faces that
                  // move together by this pointer.
                  const auto together = std::make_shared<const gp_Trsf>(step);
                  std::map<const Geom_Surface*, Handle(Geom_Surface)> moved;  // halves of one surface stay on one
                  for (const TopoDS_Face& face : moving) {
                    const int index = work.FaceOf(face);
                    // A face that only slides along itself does not count as changed, so its
                    // neighbours keep the borders they share with it.
                    if (StaysInPlace(face, work.changes.OldSheetOf(index), step)) continue;
                    TopLoc_Location location;
                    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, location);
                    Handle(Geom_Surface)& next = moved[surface.get()];
                    if (next.IsNull())
                      next = Handle(Geom_Surface)::DownCast(surface->Transformed(step * location.Transformation()));
                    work.changes.Set(
                        index, {{next, {}}, [step](const gp_Pnt& p) { return p.Transformed(step); }, true, together});
                  }
                });
}

KernelResult OffsetFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, double distance) {
  return Change(solid, faces,
                [&](Reintersection& work, const std::vector<TopoDS_Face>& growing, double from, double to) {
                  // As with moved faces, halves of one surface get one grown surface, which lets
                  // PlaceCorner see that they belong together.
                  std::map<const Geom_Surface*, Handle(Geom_Surface)> grown;
                  for (const TopoDS_Face& face : growing) {
                    const int index = work.FaceOf(face);
                    const Sheet old = work.changes.OldSheetOf(index);
                    // The normal of the surface points into the material on a reversed face, so
                    // the sign turns: a distance of 2 from stage 0 to 0.5 gives 1 on a forward
                    // face and -1 on a reversed one.
                    const double growth = (face.Orientation() == TopAbs_REVERSED ? from - to : to - from) * distance;
                    Handle(Geom_Surface)& next = grown[work.changes.SupportOf(index).surface.get()];
                    if (next.IsNull()) next = GrownSurface(old.Surface(), growth);
                    // The function is kept in `changes` beyond this loop, so it holds copies and
                    // no references.
                    const auto carry = [old, growth](const gp_Pnt& p) {
                      return p.Translated(gp_Vec(old.FootOf(p, {}).normal) * growth);
                    };
                    work.changes.Set(index, {{next, {}}, carry, true, {}});
                  }
                });
}

KernelResult ReplaceSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  std::vector<TopoDS_Face> faces;
  for (const SurfaceChange& change : changes) faces.push_back(change.face);
  const Stage stage = [&](Reintersection& work, const std::vector<TopoDS_Face>& those, double, double) {
    for (size_t i = 0; i < changes.size(); i++) {
      // The faces match the changes by position. This holds because the change is never divided,
      // so `those` is the very list made above.
      const int index = work.FaceOf(those[i]);
      if (changes[i].surface.IsNull()) throw KernelFailure("There is no surface for the face.", {those[i]});
      const gp_Pnt2d inside = InnerParameter(those[i]);
      const Sheet sheet(changes[i].surface);
      const Sheet::Foot foot = sheet.FootOf(PointAt(those[i], inside), {});
      // Compares the new normal with the outward side at a point inside the face. If the two do
      // not go together as the orientation of the face demands, the surface is reversed in U,
      // which turns its normal, and the face keeps its orientation.
      const bool turned =
          (OutwardNormal(those[i], inside).Dot(foot.normal) < 0) != (those[i].Orientation() == TopAbs_REVERSED);
      const Sheet next(turned ? sheet.Surface()->UReversed() : sheet.Surface());
      const auto carry = [next](const gp_Pnt& p) { return next.FootOf(p, {}).point; };
      work.changes.Set(index, {{next.Surface(), {}}, carry, false, {}});
    }
  };
  return Change(solid, faces, stage, SHORTEST);  // all at once
}
