/*
 * Builds faces parallel to the walls of a solid or skin, at a depth against their normals, and
 * lengthens them so that they reach their neighbours and the openings. The constructor does all
 * the work in a fixed order: it classes the edges, draws the bare parallels, then places the walls
 * and closes the openings. Placing looks up which neighbours were drawn, as a wall without a
 * parallel changes how far those around it must go. The queries then read the placed faces, the
 * strips below openings, and a map from their parts back to the wall they came from.
 */
#include "ParallelFaces.h"

#include <BOPAlgo_Tools.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepFill.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakeOffset.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_Plane.hxx>
#include <numbers>

#include "Cells.h"
#include "EditEffort.h"
#include "ExtendKernel.h"
#include "FaceRange.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SkinHolesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The curves of a parallel are fitted a hundred times closer than the length tolerance, so that
// their error hardly counts beside it.
constexpr double EXACT = LengthTolerance / 100;

// What goes on straight from an edge of a face.
TopoDS_Face StripBeyond(const TopoDS_Face& face, const TopoDS_Edge& border, double length) {
  // The edge is looked up in the face because its orientation there tells which side is out; the
  // one passed in may be turned the other way.
  TopoDS_Edge edge;
  for (const TopoDS_Edge& each : EachEdge(face))
    if (each.IsSame(border)) edge = each;
  const CurvePiece far = CurveThrough(
      [&](double share) {
        const double at = ParameterAt(edge, share);
        // Along the lower side of a square the tangent is +x and the normal +z, and their cross
        // product is -y, away from the face.
        const gp_Vec out = gp_Vec(TangentAt(edge, at)).Crossed(OutwardNormal(face, ParameterOn(face, edge, at)));
        return BRepAdaptor_Curve(edge).Value(at).Translated(out * length);
      },
      1e-3 * length);
  const TopoDS_Edge end = BRepBuilderAPI_MakeEdge(far.curve, far.first, far.last);
  const TopoDS_Shape near = edge.Oriented(TopAbs_FORWARD);
  return BRepFill::Face(TopoDS::Edge(near), end);
}

// A flat face with its border so much farther out all around: strips beyond its edges would leave gaps at corners.
TopoDS_Face WidenedFlat(const TopoDS_Face& face, double length) {
  if (FormOf(face).kind != SurfaceKind::Plane) return {};
  const gp_Pnt inside = InnerPoint(face);
  const double area = MeasureArea(face).amount;
  const auto moveBorder = [&](GeomAbs_JoinType corners, double by) {
    // The offset works on the forward face whatever the orientation of the original; a cell that
    // faces the other way is turned back below.
    BRepOffsetAPI_MakeOffset moved(TopoDS::Face(face.Oriented(TopAbs_FORWARD)), corners);
    moved.Perform(by);
    TopoDS_Shape cells;
    if (!moved.IsDone() || !BOPAlgo_Tools::WiresToFaces(moved.Shape(), cells)) return TopoDS_Face();
    for (const TopoDS_Face& cell : EachFace(cells)) {
      // The right cell holds the old inner point and is no smaller than the old face, which rules
      // out a border that moved inward.
      if (LocateInFace(cell, inside) >= 0 || MeasureArea(cell).amount < area) continue;
      const bool isTurned = OutwardNormal(cell, inside) * OutwardNormal(face, inside) < 0;
      return isTurned ? TopoDS::Face(cell.Reversed()) : cell;
    }
    return TopoDS_Face();
  };
  const TopoDS_Face wide = OrNone([&] { return moveBorder(GeomAbs_Intersection, length); });
  // Round corners have to reach as far as the sharp ones of a square.
  return wide.IsNull() ? OrNone([&] { return moveBorder(GeomAbs_Arc, std::numbers::sqrt2 * length); }) : wide;
}

// How far a round face can go on about its axis beyond an edge: after a quarter turn it comes back, and what is added
// on both sides may not meet.
double RoomAround(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  constexpr double ALONG = 0.1, LESS_THAN_HALF = 0.49;
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() != GeomAbs_Cylinder && surface.GetType() != GeomAbs_Cone) return RealLast();
  const gp_Ax1 axis = surface.GetType() == GeomAbs_Cylinder ? surface.Cylinder().Axis() : surface.Cone().Axis();
  const gp_Pnt middle = MiddlePoint(edge);
  const gp_Vec around = gp_Vec(axis.Direction()).Crossed(gp_Vec(axis.Location(), middle));
  // Beyond an edge that itself runs around the axis, the face goes on along the axis and never
  // comes back.
  if (gp_Vec(TangentAt(edge, ParameterAt(edge, 0.5))).IsParallel(around, ALONG)) return RealLast();
  // With radius 10, a half turn leaves 0.49 * 3.14 = 1.54 radians or 15.4 of length on each side,
  // and three quarters of a turn leave 7.7. A closed face has no room at all.
  return std::min(M_PI / 2, LESS_THAN_HALF * (2 * M_PI - FaceRange(face).Turn())) * gp_Lin(axis).Distance(middle);
}

// Edges of holes that are to become so much smaller that they would turn inside out.
std::vector<TopoDS_Edge> AroundNarrowHoles(const TopoDS_Face& face,
                                           const std::function<double(const TopoDS_Shape&)>& loss) {
  std::vector<TopoDS_Edge> around;
  const Handle(Geom_Plane) plane = Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(face));
  if (plane.IsNull()) return around;
  const TopoDS_Wire outer = BRepTools::OuterWire(face);
  for (const TopoDS_Wire& wire : EachPart<TopoDS_Wire>(face)) {
    if (wire.IsSame(outer)) continue;
    std::vector<TopoDS_Edge> edges;
    double length = 0, least = RealLast();
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
      edges.push_back(edge);
      length += MeasureLength(edges.back()).amount;
      // The smallest loss counts, so one edge that stays where it is keeps the whole hole.
      least = std::min(least, loss(edge));
    }
    const double area = MeasureArea(BRepBuilderAPI_MakeFace(plane, wire).Shape()).amount;
    // A square hole of side 4 has area 16 and border length 16, so it goes once each side loses
    // more than 1. That is earlier than it would really close, which happens at 2.
    if (least * length > std::abs(area)) around.insert(around.end(), edges.begin(), edges.end());
  }
  return around;
}

// Whether a free form bends so tightly that its parallel turns inside out everywhere, as that of too small a round.
bool TurnsInsideOut(const TopoDS_Face& face, double depth) {
  constexpr int STEPS = 4;
  if (FormOf(face).kind != SurfaceKind::Free) return false;
  std::vector<gp_Pnt2d> places = FaceRange(face).Spread(STEPS);
  places.push_back(InnerParameter(face));
  // A curvature of -0.5 at depth 3 gives -1.5: the radius of 2 is used up. Places outside the face
  // don't count against it, and the inner point added above makes sure that at least one real
  // place is tested.
  return std::ranges::all_of(places, [&](const gp_Pnt2d& at) {
    const SurfacePoint place = EvaluateFace(face, at);
    return std::min(place.curvature[0], place.curvature[1]) * depth < -1 || LocateInFace(face, at) >= 0;
  });
}

}  // namespace

ParallelFaces::ParallelFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                             const std::vector<TopoDS_Face>& swallowed)
    : _Graph(solid),
      _Depth(depth),
      _IsSkin(std::ranges::any_of(_Graph.Links(), [](const FaceGraph::Link& link) { return link.second < 0; })) {
  // The free border of a skin has no face on its other side to compare with, so it counts as
  // convex.
  for (int link = 0; link < int(_Graph.Links().size()); link++)
    _Kinds.push_back(_Graph.Links()[link].second < 0 ? EdgeKind::Convex : KindOfEdge(_Graph, link));
  for (const TopoDS_Face& opening : openings) _Openings.Add(opening);
  // All parallels are drawn before the first is placed, because Lacking and Close look up those of
  // the neighbours. Swallowed walls get none and are then treated like walls that vanished.
  for (int face = 0; face < _Graph.NbFaces(); face++)
    if (!IsOpen(face) && !HasCell(swallowed, _Graph.Face(face))) Draw(face);
  for (int face = 0; face < _Graph.NbFaces(); face++) IsOpen(face) ? Close(face) : Place(face);
}

std::vector<TopoDS_Face> ParallelFaces::Walls() const {
  std::vector<TopoDS_Face> walls;
  for (int face = 0; face < _Graph.NbFaces(); face++)
    if (!IsOpen(face)) walls.push_back(_Graph.Face(face));
  return walls;
}

std::vector<TopoDS_Shape> ParallelFaces::Of(int face) const {
  const auto found = _Placed.find(face);
  return found == _Placed.end() ? std::vector<TopoDS_Shape>{} : found->second;
}

// The faces that continue an opening are not noted in the map and so give false. The strips below
// its smooth edges give true, as they are noted under the wall.
bool ParallelFaces::IsBehindWall(const TopoDS_Shape& parallel) const {
  const int* wall = _Origins.Seek(parallel);
  return wall && !IsOpen(*wall);
}

std::vector<TopoDS_Shape> ParallelFaces::All() const {
  std::vector<TopoDS_Shape> all = _Ends;
  for (const auto& [face, parallels] : _Placed) all.insert(all.end(), parallels.begin(), parallels.end());
  return all;
}

// True for parts of one wall's parallel, or of two walls joined by a smooth edge, if at least one
// part is a face.
bool ParallelFaces::RunOn(const TopoDS_Shape& a, const TopoDS_Shape& b) const {
  if (a.ShapeType() != TopAbs_FACE && b.ShapeType() != TopAbs_FACE) return false;
  const int *first = _Origins.Seek(a), *second = _Origins.Seek(b);
  if (!first || !second) return false;
  const auto leadsOver = [&](int link) { return IsSmooth(link) && _Graph.Across(link, *first) == *second; };
  return *first == *second || std::ranges::any_of(_Graph.LinksOf(*first), leadsOver);
}

void ParallelFaces::Draw(int wall) {
  constexpr int MOST_DEGREE = 14, MOST_SEGMENTS = 200;
  // A wall left out here has no entry in _Drawn, and that absence is how the other methods
  // recognise a vanished wall.
  if (TurnsInsideOut(_Graph.Face(wall), _Depth)) return;
  OrNone([&] {  // it may shrink to nothing
    BRepOffset_Offset offset(_Graph.Face(wall), -_Depth, false, GeomAbs_Intersection);
    if (offset.Status() != BRepOffset_Good) return;
    // The edges need curves in space that agree with those on the offset surface, since strips and
    // growth are built from them.
    BRepLib::BuildCurves3d(offset.Face(), EXACT, GeomAbs_C1, MOST_DEGREE, MOST_SEGMENTS);
    BRepLib::SameParameter(offset.Face(), EXACT, true);
    _Drawn.emplace(wall, offset);
  });
}

// Not at the ends: where a patch closes a corner its sides can shrink to nothing, and have no normal there.
double ParallelFaces::MostBend(int link) const {
  double most = 0;
  for (const double fraction : {0.05, 0.25, 0.5, 0.75, 0.95})
    most = std::max(most, std::abs(BendAt(_Graph, link, fraction)));
  return most;
}

// Whether a round that vanishes lies between a wall and an opening.
bool ParallelFaces::LeadsToOpening(int round) const {
  // The list is also the queue: it grows while it is walked, hence the index. The search passes
  // through vanished walls and stops at those that have a parallel.
  std::vector<int> reached{round};
  for (size_t i = 0; i < reached.size(); i++)
    for (const auto [link, next] : _Graph.Around(reached[i])) {
      if (IsOpen(next)) return true;
      if (next >= 0 && !_Drawn.contains(next) && std::ranges::find(reached, next) == reached.end())
        reached.push_back(next);
    }
  return false;
}

// Where more than three sharp edges end, or a short one between, faces that merely touch there can become neighbours.
bool ParallelFaces::IsAtCrowdedEnd(int link) const {
  for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(_Graph.Edge(link))) {
    int sharp = 0;
    for (const int at : _Graph.LinksAt(end)) {
      if (IsSmooth(at)) continue;
      // The edge itself is counted, so the corner of a box, with three sharp edges, is not crowded
      // unless another of them is shorter than the depth.
      if (++sharp > 3 || (at != link && MeasureLength(_Graph.Edge(at)).amount < _Depth)) return true;
    }
  }
  return false;
}

bool ParallelFaces::RunsOn(int face) const {
  return std::ranges::any_of(_Graph.LinksOf(face), [&](int link) { return IsSmooth(link); });
}

// How much longer than its wall a parallel must be to reach what lies beyond an edge.
double ParallelFaces::Lacking(int link, int face) const {
  // The cases below are tried in order and the first that fits decides. Near a fold tan(bend / 2)
  // would grow without end; the cap of 2.8 holds it at 5.8, or about 7 depths with the spare.
  constexpr double MOST_BEND = 2.8, SPARE = 1.2;
  const int other = _Graph.Across(link, face);
  if (other < 0) return 0;
  const EdgeKind kind = _Kinds[link];
  const double bend = std::min(MostBend(link), MOST_BEND);
  // An opening has to reach the parallel of a wall that rises from it: at a right angle and depth
  // 2 that is 2 / sin(90°), or 2.4 with the spare.
  if (IsOpen(face)) return kind == EdgeKind::Concave ? SPARE * _Depth / std::sin(bend) : 0;
  if (!IsOpen(other) && !_Drawn.contains(other))
    return kind == EdgeKind::Concave || LeadsToOpening(other) ? SPARE * _Depth : 0;
  if (kind == EdgeKind::Smooth) return 0;
  // Below a concave edge the parallels draw apart. At a right angle each lacks depth * tan(45°),
  // so 2.4 at depth 2.
  if (kind != EdgeKind::Convex) return SPARE * _Depth * std::tan(bend / 2);
  // An opening that slopes away lies farther out at depth than at the edge. For a bend of 45° and
  // depth 2 that is 2 / tan(45°), or 2.4 with the spare; from a right angle on the parallel is
  // long enough already.
  if (IsOpen(other) && bend < M_PI / 2) return SPARE * _Depth / std::tan(bend);
  if (_IsSkin) return 0;
  if (IsAtCrowdedEnd(link)) return SPARE * _Depth;
  // With a tolerance of 0.01 and a bend of 0.1 this gives 0.02 / sin(0.1), about 0.2.
  const double slack = 2 * BRep_Tool::Tolerance(_Graph.Edge(link));  // where they cross flatly, that is far
  return slack > LengthTolerance ? slack / std::sin(bend) : 0;
}

// A face and, where that is needed, what continues it. Free forms go astray beyond their own ends.
std::vector<TopoDS_Shape> ParallelFaces::Widened(const TopoDS_Face& face, std::vector<Lack> lacks, bool runsOn) {
  EditEffort::RefuseWhenSpent();
  std::vector<TopoDS_Shape> parts;
  // Its history follows the border through each step, so edges must be looked up with edgeNow
  // rather than taken from the lacks directly.
  KernelResult wide{face};
  const auto edgeNow = [&](const Lack& lack) { return ImagesOf(std::vector<TopoDS_Edge>{lack.edge}, *wide.history); };
  const auto lengthOf = [&](const TopoDS_Shape& edge) {
    const auto lack = std::ranges::find_if(lacks, [&](const Lack& each) { return each.edge.IsSame(edge); });
    return lack == lacks.end() ? 0 : lack->length;
  };
  if (const auto narrow = AroundNarrowHoles(face, lengthOf); !narrow.empty()) {
    // The edges of a removed hole have no image any more, and what they lacked must go too, or
    // front() below would read an empty list.
    wide = WithoutHoles(face, narrow);
    std::erase_if(lacks, [&](const Lack& lack) { return edgeNow(lack).empty(); });
  }
  const auto grow = [&](const std::vector<TopoDS_Edge>& border, double length) {
    if (FormOf(face).kind == SurfaceKind::Free) return false;
    SkinGrowth growth;
    growth.length = length;
    growth.propagates = false;
    // If extending fails, wide stays as it was, so the next attempt starts from a good face.
    return OrNone([&] { return wide.Then(ExtendSkin(wide.shape, border, growth)), true; });
  };
  const auto goOnStraight = [&](const TopoDS_Edge& edge, double length) {
    parts.push_back(StripBeyond(TopoDS::Face(wide.shape), edge, length));
  };
  std::vector<Lack> around;  // about an axis, where the face would come back
  std::erase_if(lacks, [&](const Lack& lack) {
    const bool comesBack = lack.length > RoomAround(face, lack.edge);
    if (comesBack) around.push_back(lack);
    return comesBack;
  });
  std::vector<TopoDS_Edge> all;
  double most = 0;
  for (const Lack& lack : lacks) {
    all.push_back(edgeNow(lack).front());
    most = std::max(most, lack.length);
  }
  // First all edges grow together by the largest length, which keeps the corners closed. Failing
  // that, a flat face is widened as a whole, unless it runs on smoothly into a neighbour. Last,
  // each edge grows by its own length or gets a straight strip.
  if (!all.empty() && !grow(all, most)) {
    const TopoDS_Face flat = runsOn ? TopoDS_Face() : WidenedFlat(TopoDS::Face(wide.shape), most);
    // Nothing in around is lost by returning here, because RoomAround sets no limit for a flat
    // face.
    if (!flat.IsNull()) return {flat};
    for (const Lack& lack : lacks)
      for (const TopoDS_Edge& edge : edgeNow(lack))
        if (!grow({edge}, lack.length)) goOnStraight(edge, lack.length);
  }
  // These strips come last so that they start from the edges as growth has left them.
  for (const Lack& lack : around)
    for (const TopoDS_Edge& edge : edgeNow(lack)) goOnStraight(edge, lack.length);
  for (const TopoDS_Face& face : EachFace(wide.shape)) parts.push_back(face);
  return parts;
}

void ParallelFaces::Note(const TopoDS_Shape& parallel, int wall) {
  const TopTools_IndexedMapOfShape parts = CellsIn(parallel);
  // Binding again replaces the entry, so a part shared by two parallels belongs to the wall noted
  // last.
  for (int part = 1; part <= parts.Extent(); part++) _Origins.Bind(parts(part), wall);
}

// Neighbours that meet almost smoothly, or only within a tolerance, have parallels that lie a little apart.
void ParallelFaces::Loosen(const TopoDS_Edge& edge, int link) const {
  // Two parallels part by about depth times angle: a bend of 0.01 at depth 2 leaves 0.02, to which
  // the edge's own tolerance is added twice.
  const double gap = _Depth * MostBend(link) + 2 * BRep_Tool::Tolerance(_Graph.Edge(link));
  BRep_Builder().UpdateEdge(edge, gap);
  // A vertex may not have a smaller tolerance than its edges, so the ends are loosened along with
  // the edge.
  for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) BRep_Builder().UpdateVertex(end, gap);
}

void ParallelFaces::Place(int face) {
  const auto drawn = _Drawn.find(face);
  // A vanished wall gets no entry in _Placed, and Of returns an empty list for it.
  if (drawn == _Drawn.end()) return;
  std::vector<Lack> lacks;
  for (const int link : _Graph.LinksOf(face)) {
    const TopoDS_Shape edge = drawn->second.Generated(_Graph.Edge(link));
    if (edge.IsNull()) continue;
    if (const double length = Lacking(link, face); length > LengthTolerance)
      lacks.push_back({TopoDS::Edge(edge), length});
    // The tolerance belongs to the shape that the drawn face shares, so loosening the edge here,
    // before Widened runs, loosens the face as well.
    if (IsSmooth(link)) Loosen(TopoDS::Edge(edge), link);
  }
  _Placed[face] = Widened(drawn->second.Face(), lacks, RunsOn(face));
  for (const TopoDS_Shape& parallel : _Placed[face]) Note(parallel, face);
}

// The room goes straight down from edges at which an opening runs on smoothly into a wall.
void ParallelFaces::Close(int opening) {
  std::vector<Lack> lacks;
  for (const int link : _Graph.LinksOf(opening)) {
    const TopoDS_Edge& edge = _Graph.Edge(link);
    // What is lengthened here is the opening's own face, at its old place and not at the depth.
    if (const double length = Lacking(link, opening); length > LengthTolerance) lacks.push_back({edge, length});
    const auto wall = _Drawn.find(_Graph.Across(link, opening));
    if (wall == _Drawn.end() || !IsSmooth(link)) continue;
    const TopoDS_Shape below = wall->second.Generated(edge);
    if (below.IsNull()) continue;
    const TopoDS_Face& face = _Graph.Face(opening);
    // Below a flat opening the edge is swept by the depth against the normal. A curved one has no
    // single direction, so there the strip spans from the edge to its counterpart on the wall's
    // parallel.
    const TopoDS_Shape strip =
        FormOf(face).kind == SurfaceKind::Plane
            ? BRepPrimAPI_MakePrism(edge, gp_Vec(OutwardNormal(face, InnerParameter(face))) * -_Depth).Shape()
            : BRepFill::Face(TopoDS::Edge(edge.Oriented(TopAbs_FORWARD)), TopoDS::Edge(below.Oriented(TopAbs_FORWARD)));
    _Ends.push_back(strip);
    // Noted under the wall, the strip counts in RunOn as a continuation of that wall's parallel.
    Note(strip, wall->first);
  }
  _Placed[opening] = Widened(_Graph.Face(opening), lacks, RunsOn(opening));
}

}  // namespace kernel
