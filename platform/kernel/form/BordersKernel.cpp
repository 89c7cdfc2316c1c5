/*
 * Turns the wires of a face into borders, chains of points in the u and v of its surface, and
 * tells from them whether edges cross, holes lie in each other or a hole leaves the outline. Cheap
 * tests come first: boxes of whole pieces, then boxes of single steps, and only what is left goes
 * to the exact curves. Direction carries meaning throughout: on a face turned forward the outline
 * runs counterclockwise and has a positive area, holes run clockwise. One check looks only at
 * pairs with a changed edge and also judges nesting; the other two take the borders as they are
 * and look for crossings alone.
 */
#include "BordersKernel.h"

#include <ElSLib.hxx>
#include <Geom2dAPI_InterCurveCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_Plane.hxx>
#include <TopTools_MapOfShape.hxx>
#include <numbers>

#include "CollisionKernel.h"
#include "CrossingKernel.h"
#include "GainKernel.h"
#include "ResultKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

constexpr int STEPS = 16;  // along a curve

// Gives the points in the direction in which the wire runs through the edge, both ends included:
// two for a straight edge, 17 for others. Neighbouring edges therefore each bring their own copy
// of the corner between them, and the copies may differ a little.
std::vector<gp_Pnt2d> LineOf(const TopoDS_Edge& edge, const TopoDS_Face& forward) {
  std::vector<gp_Pnt2d> line;
  const auto follow = [&](double first, double last, bool straight, const auto& at) {
    // Without the swap a reversed edge would run against its wire, and both the sign of the area
    // and the count of turns would be wrong.
    if (edge.Orientation() == TopAbs_REVERSED) std::swap(first, last);
    const int steps = straight ? 1 : STEPS;
    for (int i = 0; i <= steps; i++) line.push_back(at(first + (last - first) * i / steps));
  };
  TopLoc_Location location;
  const auto plane = Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(forward, location));
  double first = 0, last = 0;
  // On a plane the points come from the curve in space, so no image of the edge on the face is
  // needed; on other surfaces a missing image is an error.
  if (plane.IsNull()) {
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, forward, first, last);
    if (image.IsNull()) throw KernelFailure("an edge has no curve on its face", {edge});
    follow(first, last, image->IsKind(STANDARD_TYPE(Geom2d_Line)), [&](double t) { return image->Value(t); });
  } else {
    const BRepAdaptor_Curve curve(edge);
    // The surface comes without the location of the face, while the curve gives placed points, so
    // the plane has to be moved there first.
    const gp_Pln frame = plane->Pln().Transformed(location.Transformation());
    follow(curve.FirstParameter(), curve.LastParameter(), curve.GetType() == GeomAbs_Line, [&](double t) {
      double u = 0, v = 0;
      ElSLib::Parameters(frame, curve.Value(t), u, v);
      return gp_Pnt2d(u, v);
    });
  }
  return line;
}

bool SharePoint(const TopoDS_Edge& a, const TopoDS_Edge& b) {
  for (const TopoDS_Shape& one : EachPart(a))
    for (const TopoDS_Shape& other : EachPart(b))
      if (one.IsSame(other)) return true;
  return false;
}

// Whether each edge ends where another one starts.
bool Closes(const TopoDS_Wire& wire) {
  // Compared as sorted lists, so the order of the edges does not matter, but how often a corner
  // occurs does. Edges AB, BC, CA start at A, B, C and end at the same three; without CA the
  // starts are A, B and the ends B, C.
  std::vector<const TopoDS_TShape*> starts, ends;
  for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
    starts.push_back(TopExp::FirstVertex(edge, true).TShape().get());
    ends.push_back(TopExp::LastVertex(edge, true).TShape().get());
  }
  std::ranges::sort(starts);
  std::ranges::sort(ends);
  return starts == ends;
}

}  // namespace

Border::Border(const TopoDS_Face& face, const TopoDS_Wire& wire) {
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
    Piece& piece = _Pieces.emplace_back(Piece{edge, LineOf(edge, forward)});
    for (const gp_Pnt2d& point : piece.line) piece.box.Add(point);
    // Chords cut off the bulge of a curve, so its boxes are widened by a fiftieth of their
    // diagonal. A full circle of radius 10 strays about 0.19 from its 16 chords, and its box with
    // a diagonal of 28.3 gives 0.57.
    if (piece.line.size() > 2) piece.cut = 0.02 * std::sqrt(piece.box.SquareExtent());
    piece.box.Enlarge(piece.cut);
    _Box.Add(piece.box);
  }
}

// Signed: 1 for a point within a counterclockwise border, -1 within a clockwise one, 0 outside.
int Border::TurnsAround(const gp_Pnt2d& point) const {
  if (_Box.IsOut(point)) return 0;
  // Pieces meet only roughly: level with the point, one could pass beside it that neither of them shows.
  const auto isLevel = [&](const gp_Pnt2d& end) { return std::abs(end.Y() - point.Y()) < LengthTolerance; };
  if (std::ranges::any_of(_Pieces, [&](const Piece& piece) { return isLevel(piece.line.front()); })) {
    // Adds up the angles under which the steps are seen from the point. Small gaps between pieces
    // leave the sum a little off a full turn, which rounding removes; four sides of a square seen
    // from its middle give 4 times 90 degrees, one turn.
    double angle = 0;
    for (const Piece& piece : _Pieces)
      for (size_t i = 1; i < piece.line.size(); i++) {
        const gp_Vec2d from(point, piece.line[i - 1]), to(point, piece.line[i]);
        angle += std::atan2(from.Crossed(to), from.Dot(to));
      }
    return int(std::lround(angle / (2 * std::numbers::pi)));
  }
  int turns = 0;  // counted where it passes beside the point
  for (const Piece& piece : _Pieces)
    for (size_t i = 1; i < piece.line.size(); i++) {
      const gp_Vec2d from(point, piece.line[i - 1]), to(point, piece.line[i]);
      // Only steps to the right of the point count. Zero belongs to the lower side in both cases,
      // so that a corner exactly level with the point is not counted twice. A step from (1, -1) to
      // (1, 1), seen from the point, rises with a cross product of 2 and adds a turn.
      const bool rises = from.Y() <= 0 && to.Y() > 0, falls = from.Y() > 0 && to.Y() <= 0;
      if (rises && from.Crossed(to) > 0) turns++;
      if (falls && from.Crossed(to) < 0) turns--;
    }
  return turns;
}

std::vector<Border> BordersOf(const TopoDS_Face& face) {
  std::vector<Border> borders;
  // The face is turned forward so that the direction of a wire does not depend on which side of
  // the surface the face shows. Empty wires are left out, as they have no first point to start
  // from.
  for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD)))
    if (wire.ShapeType() == TopAbs_WIRE && wire.NbChildren()) borders.emplace_back(face, TopoDS::Wire(wire));
  return borders;
}

// Positive when counterclockwise. Sums the triangles from the first point to each step: the
// corners (0, 0), (2, 0), (2, 1), (0, 1) give 2 + 2, halved to 2. Curves count by their chords, so
// the size is approximate there.
double Border::Area() const {
  double twice = 0;
  const gp_Pnt2d& origin = Start();
  for (const Piece& piece : _Pieces)
    for (size_t i = 1; i < piece.line.size(); i++)
      twice += gp_Vec2d(origin, piece.line[i - 1]).Crossed(gp_Vec2d(origin, piece.line[i]));
  return twice / 2;
}

namespace {

struct Crossing {
  double at[2];  // on the curves of the edges
};

}  // namespace

// Where two edges cross on the face. Of some arcs the kernel tells that as a stretch without length.
static std::vector<Crossing> CrossingsOn(const TopoDS_Face& face, const TopoDS_Edge& one, const TopoDS_Edge& other) {
  // Trimmed to the ends of the edge, as the whole curve could cross the other one far outside it.
  // An edge without an image yields no crossings.
  const auto imageOf = [&](const TopoDS_Edge& edge) {
    const auto [image, first, last] = ImageOn(face, edge);
    return image.IsNull() ? Handle(Geom2d_TrimmedCurve)() : new Geom2d_TrimmedCurve(image, first, last);
  };
  const Handle(Geom2d_TrimmedCurve) first = imageOf(one), second = imageOf(other);
  std::vector<Crossing> found;
  if (first.IsNull() || second.IsNull()) return found;
  const Geom2dAPI_InterCurveCurve search(first, second, 1e-9);
  const auto add = [&](const IntRes2d_IntersectionPoint& point) {
    found.push_back({{point.ParamOnFirst(), point.ParamOnSecond()}});
  };
  for (int i = 1; i <= search.NbPoints(); i++) add(search.Intersector().Point(i));
  for (int i = 1; i <= search.NbSegments(); i++) {
    const IntRes2d_IntersectionSegment& stretch = search.Intersector().Segment(i);
    // A longer stretch, where the two run along each other, is not reported as a crossing.
    if (stretch.HasFirstPoint() && stretch.HasLastPoint() &&
        stretch.FirstPoint().Value().Distance(stretch.LastPoint().Value()) < Precision::Confusion())
      add(stretch.FirstPoint());
  }
  return found;
}

// Whether two edges cross on the face, though they pass each other in space: rough ones lie a little beside it.
static bool ImagesCross(const TopoDS_Face& face, const TopoDS_Edge& one, const TopoDS_Edge& other) {
  return !CrossingsOn(face, one, other).empty();
}

// Step by step: a hole lies within the box of the outline, but seldom beside it.
static bool AreApart(const Border::Piece& one, const Border::Piece& other) {
  const auto boxOf = [](const Border::Piece& piece, size_t step) {
    Bnd_Box2d box;
    box.Add(piece.line[step - 1]), box.Add(piece.line[step]);
    box.Enlarge(piece.cut);
    return box;
  };
  // False only means that the two may meet, and the exact curves have to decide. Two curved pieces
  // can take 256 pairs of boxes, so each step is first held against the whole box of the other
  // piece.
  for (size_t i = 1; i < one.line.size(); i++) {
    const Bnd_Box2d near = boxOf(one, i);
    if (near.IsOut(other.box)) continue;
    for (size_t j = 1; j < other.line.size(); j++)
      if (!near.IsOut(boxOf(other, j))) return false;
  }
  return true;
}

// Whether edges that share a corner meet again behind it, as an arc and a line do that begins nearly along it.
static bool MeetAgain(const TopoDS_Face& flat, const TopoDS_Edge& one, const TopoDS_Edge& other) {
  // Lines come before circles in the enumeration of types, so the larger type is a circle just for
  // a line with an arc or for two arcs. Two lines cannot meet a second time.
  const BRepAdaptor_Curve first(one), second(other);
  // Of others the check of the result tells.
  if (std::max(first.GetType(), second.GetType()) != GeomAbs_Circle) return false;
  double from = 0, to = 0;
  const Handle(Geom_Curve) beside = BRep_Tool::Curve(other, from, to);
  const auto isCorner = [&](double at) {
    const gp_Pnt point = first.Value(at);
    return std::ranges::any_of(std::array{TopExp::FirstVertex(one), TopExp::LastVertex(one)},
                               [&](const auto& end) { return BRep_Tool::Pnt(end).Distance(point) < LengthTolerance; });
  };
  for (const Crossing& crossing : CrossingsOn(flat, one, other)) {
    const double at = crossing.at[0];
    if (isCorner(at)) continue;
    // Finds which end of the first edge is the shared corner, to measure from there to the second
    // meeting.
    const bool beginsTogether = ParameterOn(beside, first.Value(first.FirstParameter()), LengthTolerance).has_value();
    const double corner = beginsTogether ? first.FirstParameter() : first.LastParameter();
    // Where they touch smoothly, rounding parts them by less than they reach.
    const double reach = 2 * (BRep_Tool::Tolerance(one) + BRep_Tool::Tolerance(other));
    // Halfway between corner and crossing the edges must lie clearly apart. With a corner at 0 and
    // a crossing at 4 the point at 2 is tried; if it is still within reach of the other edge, they
    // only touch.
    if (!ParameterOn(beside, first.Value((corner + at) / 2), reach)) return true;
  }
  return false;
}

namespace {

// Suspect when it has a changed edge. Left and right are the extent of its box in u, by which the
// borders are sorted and swept.
struct OwnBorder {  // of a face
  Border border;
  bool isOutline, isSuspect;
  double left, right;
};

}  // namespace

// Those that may have come to cross others, from left to right. Nothing when one does not close.
static std::optional<std::vector<OwnBorder>> BordersNear(const TopoDS_Face& face, const TopTools_MapOfShape& suspects,
                                                         const Bnd_Box& region, const RoughBoxes& boxes) {
  std::vector<std::pair<TopoDS_Wire, Bnd_Box>> wires;
  double widest = 0;
  for (const TopoDS_Shape& each : EachPart(face.Oriented(TopAbs_FORWARD))) {
    if (each.ShapeType() != TopAbs_WIRE || !each.NbChildren()) continue;
    wires.emplace_back(TopoDS::Wire(each), boxes.Of(each));
    if (!wires.back().second.IsVoid()) widest = std::max(widest, wires.back().second.SquareExtent());
  }
  std::vector<OwnBorder> borders;
  for (const auto& [wire, box] : wires) {
    bool isSuspect = false;
    // The map ignores orientation, so an edge is found whichever way the wire uses it.
    for (TopoDS_Iterator edge(wire); edge.More() && !isSuspect; edge.Next())
      isSuspect = suspects.Contains(edge.Value());
    if (isSuspect && !Closes(wire)) return {};
    // The wire with the largest box is kept even far from the region, since holes are later tested
    // against the outline.
    if (!isSuspect && box.SquareExtent() < widest && box.IsOut(region))
      continue;  // neither the outline nor near a change
    Border border(face, wire);
    double left, low, right, high;
    border.Box().Get(left, low, right, high);
    const bool isOutline = border.Area() > 0;
    borders.push_back({std::move(border), isOutline, isSuspect, left, right});
  }
  std::ranges::sort(borders, {}, &OwnBorder::left);
  return borders;
}

// Also true where the borders are unusable for other reasons: a changed one does not close, there
// is not exactly one outline, a hole lies in another or outside the outline. Pairs of unchanged
// edges are not compared, so they must have been in order before.
bool BordersCross(const TopoDS_Face& face, const std::vector<TopoDS_Edge>& changed, const Bnd_Box& region,
                  const RoughBoxes& boxes) {
  TopTools_MapOfShape suspects;
  for (const TopoDS_Edge& edge : changed) suspects.Add(edge);
  const std::optional<std::vector<OwnBorder>> borders = BordersNear(face, suspects, region, boxes);
  // The search for the outline further down relies on there being one.
  if (!borders || std::ranges::count(*borders, true, &OwnBorder::isOutline) != 1) return true;

  const bool isFlat = IsFlat(face);
  const auto cross = [&](const Border::Piece& a, const Border::Piece& b) {
    if (a.box.IsOut(b.box) || (!suspects.Contains(a.edge) && !suspects.Contains(b.edge)) ||
        BRep_Tool::Degenerated(a.edge) || BRep_Tool::Degenerated(b.edge) || AreApart(a, b))
      return false;
    // Edges with a common corner are at distance zero anyway, so the distance tells nothing about
    // them.
    if (SharePoint(a.edge, b.edge)) return isFlat && MeetAgain(face, a.edge, b.edge);
    const double apart = NearestPoints(a.edge, b.edge).distance;
    // Between touching and the sum of both tolerances the images decide. With tolerances of 0.001
    // and 0.002, edges 0.0025 apart are looked at on the face, while those 0.004 apart do not
    // cross.
    return apart < Precision::Confusion() ||
           (apart < BRep_Tool::Tolerance(a.edge) + BRep_Tool::Tolerance(b.edge) && ImagesCross(face, a.edge, b.edge));
  };
  // One point stands for the whole hole, because this is asked only after the pieces of both have
  // been compared.
  const auto liesWithin = [](const OwnBorder& hole, const OwnBorder& other) {
    return other.border.TurnsAround(hole.border.Start()) != 0;
  };
  for (auto one = borders->begin(); one != borders->end(); ++one) {
    const std::vector<Border::Piece>& own = one->border.Pieces();
    for (size_t a = 0; a < own.size() && one->isSuspect; a++)
      for (size_t b = a + 1; b < own.size(); b++)
        if (cross(own[a], own[b])) return true;
    // Sorted by left end, so the first border that begins beyond the right end of this one ends
    // the search: after one from 0 to 10, a border starting at 12 and all behind it are out of
    // reach.
    for (auto other = one + 1; other != borders->end() && other->left <= one->right; ++other) {
      if ((!one->isSuspect && !other->isSuspect) || one->border.Box().IsOut(other->border.Box())) continue;
      for (const Border::Piece& a : own)
        for (const Border::Piece& b : other->border.Pieces())
          if (cross(a, b)) return true;
      if (!one->isOutline && !other->isOutline && (liesWithin(*one, *other) || liesWithin(*other, *one))) return true;
    }
  }
  const auto outline = std::ranges::find(*borders, true, &OwnBorder::isOutline);
  return std::ranges::any_of(*borders, [&](const OwnBorder& hole) {
    // Exactly one turn, as the outline runs counterclockwise; a hole outside gives 0. Where
    // neither of the two has changed, nothing is tested.
    return !hole.isOutline && (hole.isSuspect || outline->isSuspect) &&
           outline->border.TurnsAround(hole.border.Start()) != 1;
  });
}

// Compares all pairs, also within one border, and goes by the images on the face alone, not by the
// distance in space. Neighbours are left out, since their common corner would be reported each
// time.
std::vector<BorderCrossing> BorderCrossingsOf(const TopoDS_Face& face) {
  std::vector<Border::Piece> pieces;
  for (const Border& border : BordersOf(face))
    pieces.insert(pieces.end(), border.Pieces().begin(), border.Pieces().end());
  std::vector<BorderCrossing> found;
  for (auto one = pieces.begin(); one != pieces.end(); ++one)
    for (auto other = one + 1; other != pieces.end(); ++other) {
      if (one->box.IsOut(other->box) || BRep_Tool::Degenerated(one->edge) || BRep_Tool::Degenerated(other->edge) ||
          AreApart(*one, *other) || SharePoint(one->edge, other->edge))
        continue;
      for (const auto& [at] : CrossingsOn(face, one->edge, other->edge))
        found.push_back({{one->edge, other->edge}, {at[0], at[1]}});
    }
  return found;
}

// Neither near an end nor at a flat angle, where rounding could be the reason.
static bool CutEachOther(const TopoDS_Face& flat, const TopoDS_Edge& one, const TopoDS_Edge& other) {
  // About 5.7 degrees.
  constexpr double Clearly = 0.1;  // sine of the angle
  const auto isAtEnd = [](const TopoDS_Edge& edge, const gp_Pnt& point) {
    const auto isNear = [&](const TopoDS_Vertex& end) { return BRep_Tool::Pnt(end).Distance(point) < LengthTolerance; };
    return isNear(TopExp::FirstVertex(edge)) || isNear(TopExp::LastVertex(edge));
  };
  for (const auto& [at] : CrossingsOn(flat, one, other)) {
    gp_Pnt point, same;
    gp_Vec along, across;
    // The parameters were found on the images but are used on the curves in space. Both points are
    // compared below, so a crossing counts only where the curves really meet there.
    BRepAdaptor_Curve(one).D1(at[0], point, along);
    BRepAdaptor_Curve(other).D1(at[1], same, across);
    if (point.Distance(same) < LengthTolerance && !isAtEnd(one, point) && !isAtEnd(other, point) &&
        along.Crossed(across).Magnitude() > Clearly * along.Magnitude() * across.Magnitude())
      return true;
  }
  return false;
}

// Looks only at pairs from different borders; one that crosses itself goes unnoticed here.
bool BordersCutOthers(const TopoDS_Face& flat) {
  const std::vector<Border> borders = BordersOf(flat);
  for (size_t i = 0; i < borders.size(); i++)
    for (size_t j = i + 1; j < borders.size(); j++) {
      if (borders[i].Box().IsOut(borders[j].Box())) continue;
      for (const Border::Piece& a : borders[i].Pieces())
        for (const Border::Piece& b : borders[j].Pieces())
          if (!a.box.IsOut(b.box) && !AreApart(a, b) && CutEachOther(flat, a.edge, b.edge)) return true;
    }
  return false;
}

}  // namespace kernel
