/*
 * Closes gaps by editing the face net directly, where the faces around a gap already decide the
 * result. One pass lets neighbours lose whole inner borders. The other replaces a four-sided face
 * by the edge in which its two long neighbours meet, and lets four edges beside it grow up to the
 * new corners. That second pass first plans each ribbon without touching the net, then builds the
 * new faces of all plans together and checks them. Net and history are written only once no built
 * face is spoilt; until then, plans beside a spoilt face are dropped and the rest is built anew.
 */
#include "PlainGapsKernel.h"

#include <BndLib_Add3dCurve.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <Geom_Line.hxx>
#include <IntAna_QuadQuadGeo.hxx>
#include <NCollection_DataMap.hxx>
#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "GainKernel.h"
#include "GapKernel.h"
#include "GapRim.h"
#include "PrismsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The hasher compares with IsSame, so an edge is found again whichever way round a face uses it.
template <class Value>
using MapOfShape = NCollection_DataMap<TopoDS_Shape, Value, TopTools_ShapeMapHasher>;

// With all that it is made of.
void TakeOff(int face, FaceNet& net, BRepTools_History& history) {
  // Wires are left out because the history only takes vertices, edges, faces and solids.
  for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
    for (const TopoDS_Shape& cell : CellListOf(net.Face(face), kind)) history.Remove(cell);
  // The place in the net stays, with a null face in it, so the numbers in the groups still hold.
  net.Exchange(face, {});
}

// ---- Inner borders

// The borders of one face, and which of them go.
class Borders {
 public:
  explicit Borders(const TopoDS_Face& face) : _Face(face) {
    // The outer wire is asked of the forward face. It is found again below with IsSame, so its
    // orientation there does not matter.
    const TopoDS_Wire outer = BRepTools::OuterWire(TopoDS::Face(face.Oriented(TopAbs_FORWARD)));
    for (const TopoDS_Shape& wire : EachPart(face)) {
      if (wire.IsSame(outer)) _Outer = int(_Wires.size());
      for (const TopoDS_Shape& edge : EachPart(wire)) _WireOf.Bind(edge, int(_Wires.size()));
      _Wires.push_back(wire);
    }
    _Gone.resize(_Wires.size());
  }

  // -1 for an edge that is not on this face, which IsInner then turns down.
  int WireOf(const TopoDS_Shape& edge) const { return _WireOf.IsBound(edge) ? _WireOf.Find(edge) : -1; }
  int NbEdges(int wire) const { return _Wires[wire].NbChildren(); }
  // When no outer wire was recognised, no border counts as inner, and the face cannot lose one.
  bool IsInner(int wire) const { return _Outer >= 0 && wire >= 0 && wire != _Outer; }
  void Drop(int wire) { _Gone[wire] = true; }
  bool HasLostAny() const { return std::find(_Gone.begin(), _Gone.end(), true) != _Gone.end(); }

  // Builds the face anew from the wires that were not dropped, which are handed over as they are.
  TopoDS_Face Rest() const {
    std::vector<TopoDS_Shape> kept;
    for (size_t i = 0; i < _Wires.size(); i++)
      if (!_Gone[i]) kept.push_back(_Wires[i]);
    return FaceWithBorders(_Face, kept, {});
  }

 private:
  TopoDS_Face _Face;
  std::vector<TopoDS_Shape> _Wires;
  std::vector<bool> _Gone;
  MapOfShape<int> _WireOf;
  int _Outer = -1;
};

}  // namespace

// Judges all groups on the unchanged net, then takes off their faces, then rebuilds the
// neighbours. Dropped borders add up in `around`, so a plate with thirty holes gets each of its
// two large faces rebuilt once, without thirty borders.
std::vector<bool> DropInnerBorders(FaceNet& net, const std::vector<std::vector<int>>& groups,
                                   BRepTools_History& history) {
  std::map<int, Borders> around;
  // The borders along which a group touches other faces; none when one of them would only be cut short.
  const auto bordersOf = [&](const std::vector<int>& group) {
    // Edges between two faces of the group lie inside the gap and say nothing about its borders.
    const std::set<int> removed(group.begin(), group.end());
    std::map<std::pair<int, int>, int> touched;  // edges of each border
    for (int face : group)
      for (const TopoDS_Edge& edge : EachEdge(net.Face(face))) {
        const int other = net.Across(edge, face);
        if (removed.contains(other)) continue;
        if (other < 0) return decltype(touched)();
        const Borders& borders = around.try_emplace(other, net.Face(other)).first->second;
        const int wire = borders.WireOf(edge);
        // One edge on an outer border is enough to refuse the group: the neighbour would have to
        // change its outline, not just lose a hole.
        if (!borders.IsInner(wire)) return decltype(touched)();
        ++touched[{other, wire}];
      }
    // The group has to own a border completely. If it touches three of the four edges around an
    // opening, 3 differs from 4 and the group stays.
    for (const auto& [border, count] : touched)
      if (count != around.at(border.first).NbEdges(border.second)) return decltype(touched)();
    return touched;
  };

  std::vector<bool> gone;
  for (const std::vector<int>& group : groups) {
    const auto borders = bordersOf(group);
    // An empty map stands for a refusal. A group that touches no other face at all gives one, too,
    // and is left alone.
    gone.push_back(!borders.empty());
    for (const auto& [border, count] : borders) around.at(border.first).Drop(border.second);
  }
  // Only now, as bordersOf reads the faces from the net while groups are still being judged.
  for (size_t i = 0; i < groups.size(); i++)
    if (gone[i])
      for (const int face : groups[i]) TakeOff(face, net, history);
  for (const auto& [face, borders] : around) {
    // Some neighbours were only looked at for groups that stay. Others belonged to a group
    // themselves and are null by now.
    if (!borders.HasLostAny() || net.Face(face).IsNull()) continue;
    const TopoDS_Face rest = borders.Rest();
    // The history needs the old face, so this comes before the exchange.
    history.AddModified(net.Face(face), rest);
    net.Exchange(face, rest);
  }
  return gone;
}

// ---- Plain ribbons

namespace {

constexpr int NONE = -1;

// An edge between a side and an end of the ribbon. It grows up to the new corner.
struct Leading {
  TopoDS_Edge edge;
  TopoDS_Vertex from;        // where it touches the ribbon
  Handle(Geom_Curve) curve;  // its own, or the same one with a longer reach
  double range[2] = {0, 0};  // of the old edge there
  // Outside of the range at the end where `from` is: below range[0] or above range[1].
  double t = 0;              // of the corner
};

// A plan only; nothing in it changes the net. Track i borders on side i and tip i on end i. Around
// the face they follow each other as track 0, tip 0, track 1, tip 1.
struct Ribbon {
  size_t group = 0;
  int face = NONE, sides[2] = {NONE, NONE}, ends[2] = {NONE, NONE};
  TopoDS_Edge tracks[2], tips[2];  // its borders there
  gp_Pnt corners[2];               // that it leaves beside its ends
  CurvePiece edge;                 // between them
  Leading leading[2][2];           // by end and side
};

// The edge that goes on from a corner of the ribbon, between two of its neighbours. Nothing when others end there, too.
std::optional<TopoDS_Edge> EdgeBetween(const FaceNet& net, int side, int end, const TopoDS_Vertex& corner,
                                       const TopoDS_Edge& own) {
  std::optional<TopoDS_Edge> found;
  for (const TopoDS_Edge& edge : EachEdge(net.Face(side))) {
    if (edge.IsSame(own) || (!TopExp::FirstVertex(edge).IsSame(corner) && !TopExp::LastVertex(edge).IsSame(corner)))
      continue;
    // Apart from the track, just one edge of the side may touch the corner, and it must have the
    // end on its other side. With a second one there, growth of the first would leave the other
    // behind at the old corner.
    if (found || net.Across(edge, side) != end || BRep_Tool::Degenerated(edge)) return {};
    found = edge;
  }
  return found;
}

// An edge on a curve that reaches as far as the faces beside it do: its own is no longer than itself where a file
// stores it as a spline.
std::optional<Leading> OnLongerCurve(const FaceNet& net, const Leading& leading, int side, int end) {
  const Handle(Geom_Surface) one = WholeSurfaceOf(net.Face(side)), other = WholeSurfaceOf(net.Face(end));
  // Either surface may be the prism, so both orders are tried.
  std::vector<Handle(Geom_Curve)> curves = CrossingsOfPrism(one, other);
  if (curves.empty()) curves = CrossingsOfPrism(other, one);
  for (const Handle(Geom_Curve) & curve : curves) {
    // Both old vertices must lie on the new curve, or it is a different branch of the crossing.
    // Closed curves are skipped, since there the order of two parameters does not tell which way
    // the edge runs.
    const auto first = ParameterOn(curve, BRep_Tool::Pnt(TopExp::FirstVertex(leading.edge)), 10 * VertexSize);
    const auto last = ParameterOn(curve, BRep_Tool::Pnt(TopExp::LastVertex(leading.edge)), 10 * VertexSize);
    if (!first || !last || curve->IsClosed()) continue;
    if (*first < *last) return Leading{leading.edge, leading.from, curve, {*first, *last}};
    // The curve must run like the edge, so that the first vertex keeps the lower parameter. On a
    // line, where reversing negates parameters, 7 and 3 become -7 and -3, which rise again.
    return Leading{leading.edge,
                   leading.from,
                   curve->Reversed(),
                   {curve->ReversedParameter(*first), curve->ReversedParameter(*last)}};
  }
  return {};
}

// Nothing when the edge would get shorter, or does not run through the point.
std::optional<Leading> LeadTo(const FaceNet& net, const TopoDS_Edge& edge, const TopoDS_Vertex& from, int side, int end,
                              const gp_Pnt& corner) {
  std::optional<Leading> leading = Leading{edge, from, WholeCurveOf(edge)};
  BRep_Tool::Range(edge, leading->range[0], leading->range[1]);
  // A longer curve replaces the range as well, since its parameters need not be those of the old
  // one.
  if (IsFree(leading->curve)) leading = OnLongerCurve(net, *leading, side, end);
  if (!leading) return {};
  std::optional<double> t = ParameterOn(leading->curve, corner, 10 * VertexSize);
  if (!t) return {};
  // FirstVertex goes by the direction of the curve, not by the orientation of the edge, and so
  // fits to range[0].
  const bool isFirst = TopExp::FirstVertex(edge).IsSame(from);
  const double old = leading->range[isFirst ? 0 : 1], period = PeriodOf(leading->curve);
  // Moves the parameter to the turn nearest to the old end. With a period of 6.283, an old end at
  // 6.2 and a corner at 0.1, one period is added: 6.383 lies just beyond the end, while 0.1 would
  // seem far before it.
  if (period > 0) *t += std::round((old - *t) / period) * period;
  // For a range that starts at 2, a corner at 1.5 gives 0.5 and the edge grows; one at 2.5 gives
  // -0.5 and is refused. No growth at all is refused, too.
  if ((isFirst ? old - *t : *t - old) <= 0) return {};
  leading->t = *t;
  return leading;
}

gp_Pnt NearestOn(const Handle(Geom_Curve) & curve, const gp_Pnt& point) {
  // The infinite tolerance means that distance is no reason for a refusal, so the result is read
  // without asking.
  return curve->Value(*ParameterOn(curve, point, Precision::Infinite()));
}

// The line or conic in which the sides of a ribbon meet, nearest to a point of it. Null where that may take a search,
// or where they hardly bend against each other: they would meet far out.
Handle(Geom_Curve)
    MeetingOf(const TopoDS_Face& one, const TopoDS_Face& other, const TopoDS_Face& ribbon, const gp_Pnt& middle) {
  // The sine of the angle between unit normals, so about 8.6 degrees. Planes at 5 degrees give
  // 0.087 and are refused, and so are those at 175 degrees, which nearly fold onto each other.
  constexpr double LeastBend = 0.15;
  const auto bends = [&](const gp_Vec& a, const gp_Vec& b) { return a.CrossMagnitude(b) >= LeastBend; };
  const BRepAdaptor_Surface a(one, false), b(other, false);
  if (a.GetType() == GeomAbs_Plane && b.GetType() == GeomAbs_Plane) {
    // Normals of planes are the same everywhere, so the bend can be tested before the line is
    // known.
    if (!bends(a.Plane().Axis().Direction(), b.Plane().Axis().Direction())) return {};
    const IntAna_QuadQuadGeo meeting(a.Plane(), b.Plane(), 1e-12, 1e-12);
    if (!meeting.IsDone() || meeting.TypeInter() != IntAna_Line) return {};
    return new Geom_Line(meeting.Line(1));
  }
  const auto isTube = [](const BRepAdaptor_Surface& side) { return side.GetType() == GeomAbs_Cylinder; };
  // Relies on the order of the enumeration, in which plane, cylinder, cone and sphere come first.
  const auto isSimple = [](const BRepAdaptor_Surface& side) { return side.GetType() <= GeomAbs_Sphere; };
  const bool isPlain = (a.GetType() == GeomAbs_Plane && isSimple(b)) || (b.GetType() == GeomAbs_Plane && isSimple(a)) ||
                       (isTube(a) && isTube(b) && a.Cylinder().Axis().IsParallel(b.Cylinder().Axis(), 1e-9));
  const Handle(Geom_Surface) first = WholeSurfaceOf(one), second = WholeSurfaceOf(other);
  std::vector<Handle(Geom_Curve)> curves;
  if (isPlain) {
    Bnd_Box region;
    for (const TopoDS_Vertex& corner : EachVertex(ribbon)) region.Add(BRep_Tool::Pnt(corner));
    // Three diagonals of the ribbon's box on each side: with a diagonal of 10, curves are looked
    // for up to 30 beyond it.
    region.Enlarge(3 * std::sqrt(region.SquareExtent()));
    curves = CrossingsOf(first, second, region);
  } else {
    curves = CrossingsOfPrism(first, second);
    if (curves.empty()) curves = CrossingsOfPrism(second, first);
  }
  Handle(Geom_Curve) nearest;
  double least = 1e100;
  // A plane can cut a cylinder in two lines; the one closer to the ribbon is meant. Free curves
  // are passed over.
  for (const Handle(Geom_Curve) & curve : curves)
    if (const double off = NearestOn(curve, middle).Distance(middle); !IsFree(curve) && off < least)
      least = off, nearest = curve;
  if (nearest.IsNull()) return {};
  const gp_Pnt there = NearestOn(nearest, middle);
  // On curved sides the normals change from place to place, so the bend is measured where the new
  // edge would run.
  return bends(OutwardNormal(one, there), OutwardNormal(other, there)) ? nearest : Handle(Geom_Curve)();
}

// With these two borders along its sides; nothing when the sides do not meet plainly behind the face.
std::optional<Ribbon> RibbonAlong(const FaceNet& net, int face, const std::array<TopoDS_Edge, 4>& edges, int first) {
  Ribbon ribbon;
  ribbon.face = face;
  for (int i : {0, 1}) {
    // With `first` 0 the tracks are edges 0 and 2 and the tips 1 and 3. With 1 the tracks are 1
    // and 3 and the tips 2 and 0.
    ribbon.tracks[i] = edges[(first + 2 * i) % 4], ribbon.tips[i] = edges[(first + 2 * i + 1) % 4];
    ribbon.sides[i] = net.Across(ribbon.tracks[i], face), ribbon.ends[i] = net.Across(ribbon.tips[i], face);
  }
  const std::set<int> around{ribbon.sides[0], ribbon.sides[1], ribbon.ends[0], ribbon.ends[1]};
  // Four different neighbours are needed. When one face is both a side and an end, the set has
  // only three members.
  if (around.size() < 4 || around.contains(NONE) || around.contains(face)) return {};
  const gp_Pnt middles[] = {MiddlePoint(ribbon.tracks[0]), MiddlePoint(ribbon.tracks[1])};
  // Halfway between the tracks; it decides below which of several meeting curves, and which part
  // of the curve, belongs to the ribbon.
  const gp_Pnt middle = middles[0].Translated(gp_Vec(middles[0], middles[1]) / 2);
  const Handle(Geom_Curve) line =
      MeetingOf(net.Face(ribbon.sides[0]), net.Face(ribbon.sides[1]), net.Face(face), middle);
  if (line.IsNull()) return {};
  for (int end : {0, 1}) {
    const TopoDS_Face& at = net.Face(ribbon.ends[end]);
    // Again by the order of the enumeration: planes, cylinders, cones, spheres and tori may be
    // ends, splines and the like may not.
    if (BRepAdaptor_Surface(at, false).GetType() > GeomAbs_Torus) return {};
    const gp_Pnt middle = MiddlePoint(ribbon.tips[end]);
    // The curve may cross the whole surface of the end more than once, as it does with a cylinder,
    // so the crossing closest to the tip is the corner. If the start value is left, there was
    // none.
    double nearest = 1e100;
    for (const double t : CrossingsOf(line, WholeSurfaceOf(at)))
      if (const double distance = line->Value(t).Distance(middle); distance < nearest)
        nearest = distance, ribbon.corners[end] = line->Value(t);
    if (nearest > 1e99) return {};
    for (int side : {0, 1}) {
      TopoDS_Vertex corner;
      if (!TopExp::CommonVertex(ribbon.tracks[side], ribbon.tips[end], corner)) return {};
      const auto edge = EdgeBetween(net, ribbon.sides[side], ribbon.ends[end], corner, ribbon.tracks[side]);
      const auto leading =
          edge ? LeadTo(net, *edge, corner, ribbon.sides[side], ribbon.ends[end], ribbon.corners[end]) : std::nullopt;
      // All four edges must be able to grow. If just one cannot, its corner would stay open.
      if (!leading) return {};
      ribbon.leading[end][side] = *leading;
    }
  }
  // They run the same way: between ends that lean towards each other, nothing might be left of the new edge.
  const gp_Vec now(ribbon.corners[0], ribbon.corners[1]);
  const gp_Vec before(MiddlePoint(ribbon.tips[0]), MiddlePoint(ribbon.tips[1]));
  if (now.Magnitude() < 2 * LengthTolerance || now * before <= 0) return {};
  // The point in between picks the arc: on a circle, two of them join the same corners.
  const auto edge = PieceOf(line, ribbon.corners[0], NearestOn(line, middle), ribbon.corners[1]);
  if (!edge) return {};
  ribbon.edge = *edge;
  return ribbon;
}

// How far the new corners lie from the face. For a bevel that takes 1 off both sides of a right
// angle, the tip's middle is at (0.5, 0.5) from the corner, so this gives 0.71.
double HeightOf(const Ribbon& ribbon) {
  return std::max(ribbon.corners[0].Distance(MiddlePoint(ribbon.tips[0])),
                  ribbon.corners[1].Distance(MiddlePoint(ribbon.tips[1])));
}

std::optional<Ribbon> RibbonOf(const FaceNet& net, int face) {
  const TopoDS_Face& at = net.Face(face);
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(at, false).GetType();
  // Exactly one wire, so a face with a hole in it is no ribbon.
  if ((type != GeomAbs_Plane && type != GeomAbs_Cylinder && type != GeomAbs_BSplineSurface &&
       type != GeomAbs_SurfaceOfExtrusion) ||
      at.NbChildren() != 1)
    return {};
  const RunningEdges border = RunningEdgesOf(at, TopoDS::Wire(TopoDS_Iterator(at, false).Value()));
  if (border.size() != 4) return {};
  const std::array<TopoDS_Edge, 4> edges{border[0], border[1], border[2], border[3]};
  if (type != GeomAbs_Plane) {
    const auto isLine = [&](int i) { return FormOf(edges[i]).kind == CurveKind::Line; };
    // Straight edges are the tracks here. Line, arc, line, arc starts at 0, and arc, line, arc,
    // line at 1. If the edge next to the first track is straight as well, the direction is not
    // clear and the face is refused.
    const int first = isLine(0) ? 0 : 1;
    if (!isLine(first) || !isLine(first + 2) || isLine(1 - first)) return {};
    return RibbonAlong(net, face, edges, first);
  }
  // A bevel is much nearer to the edge that it took than to where its ends meet.
  constexpr double Nearer = 3;
  const auto along = RibbonAlong(net, face, edges, 0), across = RibbonAlong(net, face, edges, 1);
  // A flat face may fit both ways. Heights of 0.7 and 12 decide for the first, as 2.1 is below 12.
  // With 0.7 and 1.5 neither is three times nearer, and nothing is returned.
  if (!along || !across) return along ? along : across;
  if (HeightOf(*along) * Nearer < HeightOf(*across)) return along;
  return HeightOf(*across) * Nearer < HeightOf(*along) ? across : std::nullopt;
}

// The flank of a tooth often ends where its round begins.
bool LengthenPrisms(FaceNet& net, int ribbon) {
  const auto isPrism = [&](const TopoDS_Edge& edge) {
    const int side = net.Across(edge, ribbon);
    return side != NONE && PrismOf(WholeSurfaceOf(net.Face(side)));
  };
  BRepTools_History whole;  // who closes the gap tells it in one step
  // Surfaces are lengthened only if a neighbour is a prism. The net that is passed in changes,
  // also when no ribbon comes of it afterwards, so the caller gives a working copy.
  return std::ranges::any_of(EachEdge(net.Face(ribbon)), isPrism) &&
         LengthenSurfaces(net, GapRim(net, {ribbon}), whole);
}

// What closes the gaps of some ribbons at once.
class Closure {
 public:
  Closure(const FaceNet& net, const std::vector<Ribbon>& ribbons) : _Net(net), _Ribbons(ribbons) {
    // The edges of all ribbons are collected before the first face is rebuilt: a face can lie
    // beside several ribbons and must take in all their changes at once.
    for (const Ribbon& ribbon : ribbons) {
      AddEdges(ribbon);
      // Only makes the entries, with null faces; a neighbour of several ribbons gets a single one.
      for (int i : {0, 1}) _Faces[ribbon.sides[i]], _Faces[ribbon.ends[i]];
    }
    for (auto& [index, face] : _Faces) face = Rebuilt(net.Face(index));
  }

  // Faces whose borders would run across each other.
  std::set<int> Spoilt() const {
    std::set<int> spoilt;
    for (const auto& [index, face] : _Faces) {
      // Tells the check which wires were on the face before, as opposed to those built here.
      TopTools_MapOfShape old;
      for (const TopoDS_Shape& wire : EachPart(_Net.Face(index))) old.Add(wire);
      // A null face, from a border that could not be rebuilt, counts as spoilt.
      if (face.IsNull() || !IsSound(face, [&](const TopoDS_Shape& wire) { return old.Contains(wire); }))
        spoilt.insert(index);
    }
    return spoilt;
  }

  void Apply(FaceNet& net, BRepTools_History& history) const {
    BRepTools_History changed;  // a face may have lost holes before, and no history follows it through two steps
    // The old faces come from the net that is written to, not from `_Net`, whose faces may have
    // been lengthened on the way. The history has to start at faces that its owner knows.
    for (const auto& [index, face] : _Faces) changed.AddModified(net.Face(index), face);
    for (MapOfShape<Growth>::Iterator it(_Growing); it.More(); it.Next()) {
      const TopoDS_Edge &old = TopoDS::Edge(it.Key()), &now = it.Value().now;
      changed.AddModified(old, now);
      const auto [left, right] = it.Value().faces;
      // Continuity is kept in the edge for a pair of faces, so a new edge would come without it.
      if (BRep_Tool::HasContinuity(old, net.Face(left), net.Face(right)))
        BRep_Builder().Continuity(now, net.Face(left), net.Face(right),
                                  BRep_Tool::Continuity(old, net.Face(left), net.Face(right)));
    }
    history.Merge(changed);
    for (size_t i = 0; i < _Ribbons.size(); i++) {
      // A copy, because TakeOff empties the place, and the new edge is still to be recorded as
      // generated from this face.
      const TopoDS_Face face = net.Face(_Ribbons[i].face);
      TakeOff(_Ribbons[i].face, net, history);
      history.AddGenerated(face, _New[i]);
    }
    // Empties all places before it fills the first, so that no new face is in the net together
    // with an old one of this set.
    for (const auto& face : _Faces) net.Exchange(face.first, {});
    for (const auto& [index, face] : _Faces) net.Exchange(index, face);
  }

 private:
  // One entry for each old edge, with both of its ends, since ribbons at either end may lengthen
  // the same edge.
  struct Growth {
    Handle(Geom_Curve) curve;
    double range[2];
    TopoDS_Vertex ends[2];
    std::array<int, 2> faces;
    TopoDS_Edge now = {};
  };

  void AddEdges(const Ribbon& ribbon) {
    TopoDS_Vertex corners[2];
    for (int end : {0, 1}) {
      // One vertex serves the new edge and both edges that grow to this corner, so the rebuilt
      // faces stay connected.
      BRep_Builder().MakeVertex(corners[end], ribbon.corners[end], VertexSize);
      _Gone.Add(ribbon.tips[end]);
      for (int side : {0, 1}) {
        const Leading& leading = ribbon.leading[end][side];
        Growth* growth = _Growing.ChangeSeek(leading.edge);
        // When another ribbon came first, only the end on this side is moved. A range of 0 to 10
        // becomes -2 to 10 with the first, and -2 to 12 with the second.
        if (!growth) {
          const Growth from{leading.curve,
                            {leading.range[0], leading.range[1]},
                            {TopExp::FirstVertex(leading.edge), TopExp::LastVertex(leading.edge)},
                            {ribbon.sides[side], ribbon.ends[end]}};
          growth = _Growing.Bound(leading.edge, from);
        }
        const int grows = growth->ends[0].IsSame(leading.from) ? 0 : 1;
        growth->range[grows] = leading.t, growth->ends[grows] = corners[end];
      }
    }
    const gp_Vec along(ribbon.corners[0], ribbon.corners[1]);
    const TopoDS_Edge edge = EdgeAlong(ribbon.edge, corners[0], corners[1]);
    _New.push_back(edge);
    for (const TopoDS_Edge& track : ribbon.tracks) {
      // Compares the chords, without regard to how a face uses the track. If the new edge runs
      // along x and the track from x = 9 to x = 1, the product is negative and the new edge is
      // stored reversed.
      const gp_Vec before(BRep_Tool::Pnt(TopExp::FirstVertex(track)), BRep_Tool::Pnt(TopExp::LastVertex(track)));
      _Tracks.Bind(track, TopoDS::Edge(edge.Oriented(before * along > 0 ? TopAbs_FORWARD : TopAbs_REVERSED)));
    }
  }

  // As it is from now on; null when it is gone.
  TopoDS_Edge Now(const TopoDS_Edge& old) {
    if (_Gone.Contains(old)) return {};
    if (const TopoDS_Edge* track = _Tracks.Seek(old)) return *track;
    Growth* growth = _Growing.ChangeSeek(old);
    // Forward, because Rebuilt puts the old orientation on top. Otherwise a reversed edge would be
    // reversed twice and run the wrong way.
    if (!growth) return TopoDS::Edge(old.Oriented(TopAbs_FORWARD));
    // Both faces beside the edge ask for it and must get the very same one, or they would no
    // longer be joined.
    if (!growth->now.IsNull()) return growth->now;
    const double off = std::max(BRep_Tool::Tolerance(old), VertexSize);
    // A vertex may not have a smaller tolerance than the edges that end there.
    for (const TopoDS_Vertex& end : growth->ends) BRep_Builder().UpdateVertex(end, off);
    growth->now = EdgeAlong({growth->curve, growth->range[0], growth->range[1]}, growth->ends[0], growth->ends[1], off);
    return growth->now;
  }

  TopoDS_Face Rebuilt(const TopoDS_Face& face) {
    std::vector<TopoDS_Shape> kept;
    std::vector<RunningEdges> borders;
    for (const TopoDS_Shape& wire : EachPart(face)) {
      bool isKept = true;
      // A single changed edge is enough to build the whole border anew.
      for (TopoDS_Iterator it(wire); it.More() && isKept; it.Next())
        isKept = !_Gone.Contains(it.Value()) && !_Tracks.IsBound(it.Value()) && !_Growing.IsBound(it.Value());
      if (isKept) {
        kept.push_back(wire);
        continue;
      }
      // Edges are wanted in the order and sense in which they run around the face as it is used in
      // the solid, so its own orientation counts, too.
      const TopAbs_Orientation own = TopAbs::Compose(face.Orientation(), wire.Orientation());
      RunningEdges border;
      for (const TopoDS_Edge& edge : RunningEdgesOf(face, TopoDS::Wire(wire.Oriented(own))))
        if (const TopoDS_Edge now = Now(edge); !now.IsNull())
          border.push_back(TopoDS::Edge(now.Oriented(TopAbs::Compose(now.Orientation(), edge.Orientation()))));
      if (border.empty()) return {};
      borders.push_back(border);
    }
    return FaceWithBorders(face, kept, borders);
  }

  const FaceNet& _Net;
  // Held by reference, and matched with `_New` by position, so the ribbons must stay as they are
  // until Apply is done.
  const std::vector<Ribbon>& _Ribbons;
  MapOfShape<Growth> _Growing;
  MapOfShape<TopoDS_Edge> _Tracks;  // the new edge in their place, as they run
  TopTools_MapOfShape _Gone;
  std::vector<TopoDS_Edge> _New;
  std::map<int, TopoDS_Face> _Faces;
};

// Whether the new edge, or what leads there, runs through another face.
bool RunsThroughOthers(const FaceNet& net, const Ribbon& ribbon) {
  ClosedGap closed;
  const auto add = [&](const Handle(Geom_Curve) & curve, double from, double to) {
    // An edge that grows at its first end runs downwards, as from 2 to 1.5, but a stretch needs
    // the lower value first.
    ClosedGap::Stretch stretch{curve, std::min(from, to), std::max(from, to), {}};
    BndLib_Add3dCurve::Add(GeomAdaptor_Curve(curve, stretch.from, stretch.to), 0, stretch.box);
    closed.stretches.push_back(stretch);
  };
  add(ribbon.edge.curve, ribbon.edge.first, ribbon.edge.last);
  for (const auto& end : ribbon.leading)
    for (const Leading& leading : end)
      add(leading.curve, leading.range[TopExp::FirstVertex(leading.edge).IsSame(leading.from) ? 0 : 1], leading.t);
  for (int i : {0, 1}) closed.faces.push_back({ribbon.sides[i], {}}), closed.faces.push_back({ribbon.ends[i], {}});
  return RunsThroughOthers(net, {ribbon.face}, closed);
}

// Those that share a corner with another one are left to a search.
void DropTouching(std::vector<Ribbon>& ribbons) {
  MapOfShape<int> uses;
  // Asked only when all uses are counted, so both ribbons at a shared corner go, not just the
  // later one.
  const auto isShared = [&](const Ribbon& ribbon) {
    return std::ranges::any_of(ribbon.leading, [&](const auto& end) {
      return std::ranges::any_of(end, [&](const Leading& each) { return uses.Find(each.from) > 1; });
    });
  };
  for (const Ribbon& ribbon : ribbons)
    for (const auto& end : ribbon.leading)
      for (const Leading& leading : end) {
        if (!uses.IsBound(leading.from)) uses.Bind(leading.from, 0);
        uses.ChangeFind(leading.from)++;
      }
  std::erase_if(ribbons, isShared);
}

}  // namespace

std::vector<bool> DropPlainRibbons(FaceNet& net, const std::vector<std::vector<int>>& groups, bool forNow,
                                   BRepTools_History& history, bool& onlyFlat) {
  // Lengthened surfaces go into this copy. They reach the net only through Apply, so a ribbon that
  // fails leaves no trace there.
  FaceNet longer = net;
  std::vector<Ribbon> ribbons;
  for (size_t i = 0; i < groups.size(); i++) {
    if (groups[i].size() != 1) continue;
    const int face = groups[i].front();
    std::optional<Ribbon> ribbon = RibbonOf(longer, face);
    // A second try with longer neighbours, which is left out for a removal that is only for now.
    if (!ribbon && !forNow && LengthenPrisms(longer, face)) ribbon = RibbonOf(longer, face);
    if (ribbon && (forNow || !RunsThroughOthers(net, *ribbon))) ribbon->group = i, ribbons.push_back(*ribbon);
  }
  DropTouching(ribbons);
  std::vector<bool> gone(groups.size());
  // Ends in any case: a spoilt face is a side or an end of at least one ribbon, so each further
  // round has fewer of them. All ribbons beside such a face go together, as it is not known which
  // of them spoilt it.
  while (!ribbons.empty()) {
    const Closure closure(longer, ribbons);
    const std::set<int> spoilt = closure.Spoilt();
    if (spoilt.empty()) {
      closure.Apply(net, history);
      for (const Ribbon& ribbon : ribbons) {
        gone[ribbon.group] = true;
        // Looks at the new faces, after Apply. The flag is only ever lowered here, so the caller
        // sets it to true beforehand.
        for (int i : {0, 1})
          onlyFlat = onlyFlat && IsFlat(net.Face(ribbon.sides[i])) && IsFlat(net.Face(ribbon.ends[i]));
      }
      break;
    }
    std::erase_if(ribbons, [&](const Ribbon& ribbon) {
      return spoilt.contains(ribbon.sides[0]) || spoilt.contains(ribbon.sides[1]) || spoilt.contains(ribbon.ends[0]) ||
             spoilt.contains(ribbon.ends[1]);
    });
  }
  return gone;
}

}  // namespace kernel
