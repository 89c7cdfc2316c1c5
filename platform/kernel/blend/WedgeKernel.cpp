#include "WedgeKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <gp_Lin.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceBorderKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// From the edge into a flat face, square to the edge.
gp_Dir Into(const FaceGraph& graph, int link, int face) {
  const TopoDS_Edge edge = graph.EdgeOn(link, face);
  return OutwardNormal(graph.Face(face), MiddlePoint(edge)).Crossed(TangentAt(edge, ParameterAt(edge, 0.5)));
}

// Whether the borders of both faces leave an end of the edge at right angles.
bool EndsSquareAt(const FaceGraph& graph, int link, int end, const gp_Dir& along) {
  const FaceGraph::Link& edge = graph.Links()[link];
  for (const int face : {edge.first, edge.second})
    for (const int other : graph.LinksOf(face)) {
      const FaceGraph::Link& border = graph.Links()[other];
      if (other == link || (border.start != end && border.end != end)) continue;
      const gp_Dir direction = TangentAt(border.edge, ParameterAt(border.edge, border.start == end ? 0 : 1));
      if (std::abs(direction.Dot(along)) > SmoothAngle) return false;
    }
  return true;
}

// How far the wedge has to run on beyond an end of an outer edge: past the bevels and rounds that close the corner
// there. 0 at a plain end.
double RunBeyond(const FaceGraph& graph, int link, const TopoDS_Vertex& end, const gp_Dir& outwards,
                 size_t fewest = 2) {
  for (const int other : graph.LinksAt(end))
    if (graph.Links()[other].second < 0 || BendAt(graph, other) < -SmoothAngle) return 0;
  std::set<int> closing = graph.FacesAt(end);
  closing.erase(graph.Links()[link].first);
  closing.erase(graph.Links()[link].second);
  if (closing.size() < fewest) return 0;
  double least = RealLast();
  for (const int face : closing) least = std::min(least, CornerReach(graph.Face(face), outwards).second);
  return least - Along(BRep_Tool::Pnt(end), outwards);
}

// The strip along an edge that a wedge can work on: straight and between flat faces.
struct Strip {
  gp_Dir first, second;  // from the edge into its faces
  gp_Pnt from, to;
  bool isOuter;
};

// Whatever its ends.
std::optional<Strip> PlainStrip(const FaceGraph& graph, int at) {
  if (at < 0 || FormOf(graph.Edge(at)).kind != CurveKind::Line) return {};
  const FaceGraph::Link& link = graph.Links()[at];
  if (link.second < 0 || link.crowded) return {};
  const EdgeKind kind = KindOfEdge(graph, at);
  const bool isFlat = FormOf(graph.Face(link.first)).kind == SurfaceKind::Plane &&
                      FormOf(graph.Face(link.second)).kind == SurfaceKind::Plane;
  if (!isFlat || (kind != EdgeKind::Convex && kind != EdgeKind::Concave)) return {};
  return Strip{Into(graph, at, link.first), Into(graph, at, link.second),
               BRep_Tool::Pnt(TopExp::FirstVertex(link.edge)), BRep_Tool::Pnt(TopExp::LastVertex(link.edge)),
               kind == EdgeKind::Convex};
}

// Whether nothing stands out where an edge ends, as at a bore or at the bevel of the next edge: the strip runs on
// there.
bool MayRunOn(const FaceGraph& graph, const TopoDS_Vertex& end) {
  return std::ranges::all_of(graph.LinksAt(end), [&](int link) { return KindOfEdge(graph, link) == EdgeKind::Convex; });
}

// Whether all that lies beyond an end of an edge turns away from it. Below a parting line the edge goes on, a little
// askew.
bool IsClosedAt(const FaceGraph& graph, const FaceGraph::Link& link, const TopoDS_Vertex& end, const gp_Dir& outwards) {
  constexpr double Least = 0.17;  // the sine
  return std::ranges::all_of(graph.FacesAt(end), [&](int face) {
    return face == link.first || face == link.second ||
           OutwardNormal(graph.Face(face), BRep_Tool::Pnt(end)).Dot(outwards) > Least;
  });
}

std::optional<Strip> StripAlong(const FaceGraph& graph, int at) {
  std::optional<Strip> strip = PlainStrip(graph, at);
  if (!strip) return {};
  const gp_Dir along(gp_Vec(strip->from, strip->to));
  const FaceGraph::Link& link = graph.Links()[at];
  for (const bool isLast : {false, true}) {
    const TopoDS_Vertex end = isLast ? TopExp::LastVertex(link.edge) : TopExp::FirstVertex(link.edge);
    const bool isSquare = EndsSquareAt(graph, at, isLast ? link.end : link.start, along);
    const gp_Dir outwards = isLast ? along : along.Reversed();
    if (!isSquare && !(strip->isOuter && MayRunOn(graph, end) && IsClosedAt(graph, link, end, outwards))) return {};
    if (!strip->isOuter) continue;
    (isLast ? strip->to : strip->from)
        .Translate(gp_Vec(outwards) * RunBeyond(graph, at, end, outwards, isSquare ? 2 : 1));
  }
  return strip;
}

constexpr int PlacesAlong = 9;

// The places along a line beside the edge, of nine, that are on the face or on its border.
int PlacesOn(const TopoDS_Face& face, const Strip& strip, const gp_Dir& into, double distance) {
  int places = 0;
  for (int i = 0; i < PlacesAlong; i++) {
    const gp_Vec along = gp_Vec(strip.from, strip.to) * (double(i) / (PlacesAlong - 1));
    places += LocateInFace(face, strip.from.Translated(along + gp_Vec(into) * distance)) <= 0;
  }
  return places;
}

// Takes a wedge with this section off, or fills the corner with it. The side of the section that holds the given point
// becomes the face in the edge's place.
std::optional<KernelResult> UseWedge(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges,
                                     const Strip& strip, const TopoDS_Face& section, const gp_Pnt& across,
                                     bool mergeSeams) {
  BRepPrimAPI_MakePrism wedge(section, gp_Vec(strip.from, strip.to));
  const gp_Pnt middle = across.Translated(gp_Vec(strip.from, strip.to) / 2);
  TopoDS_Shape made;
  for (const TopoDS_Face& face : EachFace(wedge.Shape()))
    if (LocateInFace(face, middle) == -1) made = face;
  if (made.IsNull()) return {};  // it is thinner than what counts as a length
  const KernelResult result =
      Boolean(strip.isOuter ? BooleanKind::Difference : BooleanKind::Union, solid, wedge.Shape(), mergeSeams);
  const TopoDS_Shape shape = OnlySolidOf(result.shape);
  if (shape.IsNull() || !ChangeIsSound(solid, shape)) return {};
  TopTools_ListOfShape faces = result.history->Modified(made);
  if (faces.IsEmpty()) faces.Append(made);
  const auto generated = [&](const TopoDS_Shape& cell) {
    return HasCell(edges, cell) ? faces : TopTools_ListOfShape();
  };
  const auto modified = [&](const TopoDS_Shape& cell) { return result.history->Modified(cell); };
  return OutcomeOf({solid}, shape, {modified, generated});
}

// The triangle between the edge and places so far from it in both faces.
std::optional<KernelResult> UseTriangle(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges,
                                        const Strip& strip, const gp_Dir& first, double length, const gp_Dir& second,
                                        double other) {
  const gp_Pnt onFirst = strip.from.Translated(gp_Vec(first) * length),
               onSecond = strip.from.Translated(gp_Vec(second) * other);
  const TopoDS_Wire triangle = BRepBuilderAPI_MakePolygon(strip.from, onFirst, onSecond, true);
  return UseWedge(solid, edges, strip, BRepBuilderAPI_MakeFace(triangle).Face(),
                  onFirst.Translated(gp_Vec(onFirst, onSecond) / 2), true);
}

// How far from the edge a round ends on both sides.
double WidthOf(const Strip& strip, double radius) {
  return radius / std::tan(strip.first.Angle(strip.second) / 2);
}

// What a ball that touches both faces leaves between itself and the edge.
std::optional<KernelResult> UseArc(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges, const Strip& strip,
                                   double radius) {
  const gp_Vec middle = (gp_Vec(strip.first) + gp_Vec(strip.second)).Normalized();
  const double width = WidthOf(strip, radius), half = strip.first.Angle(strip.second) / 2;
  const gp_Pnt onFirst = strip.from.Translated(gp_Vec(strip.first) * width),
               onSecond = strip.from.Translated(gp_Vec(strip.second) * width),
               nearest = strip.from.Translated(middle * (radius / std::sin(half) - radius));
  const TopoDS_Face section = FaceBeyondArc(strip.from, onFirst, nearest, onSecond);
  // What fills an inner corner continues the faces at its ends.
  return UseWedge(solid, edges, strip, section, nearest, !strip.isOuter);
}

// The strip of one edge of a chain that bends. At a bend, the wedges of both edges run through each other: beyond it,
// the bend has left the corner that a wedge takes off, or fills. So it has at the plain end of an outer edge.
std::optional<Strip> StripBetweenBends(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain,
                                       const TopoDS_Edge& edge, double length) {
  const int at = graph.FindLink(edge);
  std::optional<Strip> strip = PlainStrip(graph, at);
  if (!strip) return {};
  const gp_Dir along(gp_Vec(strip->from, strip->to));
  const gp_Vec inwards = gp_Vec(strip->first) + gp_Vec(strip->second);
  for (const bool atEnd : {false, true}) {
    const TopoDS_Vertex corner = atEnd ? TopExp::LastVertex(edge) : TopExp::FirstVertex(edge);
    const gp_Vec outwards = atEnd ? gp_Vec(along) : -gp_Vec(along);
    bool isBend = false;
    for (const TopoDS_Edge& next : chain) {
      const TopoDS_Vertex ends[] = {TopExp::FirstVertex(next), TopExp::LastVertex(next)};
      if (next.IsSame(edge) || (!ends[0].IsSame(corner) && !ends[1].IsSame(corner))) continue;
      const gp_Pnt &near = BRep_Tool::Pnt(corner), &far = BRep_Tool::Pnt(ends[ends[0].IsSame(corner)]);
      if (gp_Vec(near, far).Dot(inwards) <= 0) return {};
      isBend = true;
    }
    const bool isPlain = strip->isOuter && graph.LinksAt(corner).size() == 3 && MayRunOn(graph, corner);
    if (!isBend && !isPlain) return {};
    (atEnd ? strip->to : strip->from).Translate(outwards * length);
  }
  return strip;
}

// One strip along the pieces of an edge that notches have parted. Nothing where they don't lie on one line.
std::optional<Strip> StripOverNotches(const FaceGraph& graph, const std::vector<TopoDS_Edge>& pieces) {
  const int at = graph.FindLink(pieces[0]);
  if (pieces.size() == 1) return StripAlong(graph, at);
  std::optional<Strip> whole = PlainStrip(graph, at);
  if (!whole) return {};
  const gp_Dir along(gp_Vec(whole->from, whole->to));
  struct End {
    double place;
    int link, corner;
    TopoDS_Vertex vertex;
  };
  std::vector<End> ends;
  const FaceGraph::Link& first = graph.Links()[at];
  for (const TopoDS_Edge& piece : pieces) {
    const int next = graph.FindLink(piece);
    const std::optional<Strip> strip = PlainStrip(graph, next);
    if (!strip || strip->isOuter != whole->isOuter) return {};
    const FaceGraph::Link& link = graph.Links()[next];
    if (std::minmax(link.first, link.second) != std::minmax(first.first, first.second)) return {};
    for (const bool isLast : {false, true}) {
      const gp_Pnt& place = isLast ? strip->to : strip->from;
      if (gp_Lin(whole->from, along).Distance(place) > LengthTolerance) return {};
      ends.push_back({gp_Vec(whole->from, place).Dot(along), next, isLast ? link.end : link.start,
                      isLast ? TopExp::LastVertex(piece) : TopExp::FirstVertex(piece)});
    }
  }
  std::ranges::sort(ends, {}, &End::place);
  const auto isSquare = [&](const End& end) { return EndsSquareAt(graph, end.link, end.corner, along); };
  if (!std::ranges::all_of(
          ends, [&](const End& end) { return isSquare(end) || (whole->isOuter && MayRunOn(graph, end.vertex)); }))
    return {};
  const auto beyond = [&](const End& end, const gp_Dir& outwards) {
    return whole->isOuter ? RunBeyond(graph, end.link, end.vertex, outwards, isSquare(end) ? 2 : 1) : 0;
  };
  const gp_Pnt from = whole->from;
  whole->from = from.Translated(gp_Vec(along) * (ends.front().place - beyond(ends.front(), along.Reversed())));
  whole->to = from.Translated(gp_Vec(along) * (ends.back().place + beyond(ends.back(), along)));
  return whole;
}

}  // namespace

std::optional<KernelResult> ChamferByWedge(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::vector<TopoDS_Edge>& pieces, const ChamferRibbon& values) {
  const int at = graph.FindLink(pieces[0]);
  const std::optional<Strip> strip = StripOverNotches(graph, pieces);
  if (!strip) return {};
  const FaceGraph::Link& link = graph.Links()[at];
  const auto isMeasured = [&](int face) { return HasCell(values.faces, graph.Face(face)); };
  const bool swapped = isMeasured(link.second) && !isMeasured(link.first);
  const gp_Dir &first = swapped ? strip->second : strip->first, &second = swapped ? strip->first : strip->second;
  double other = values.otherLength > 0 ? values.otherLength : values.length;
  if (values.otherLength <= 0 && values.angle > 0) {  // the third angle of the triangle closes it
    const double corner = first.Angle(second), last = std::numbers::pi - corner - values.angle;
    if (last < SmoothAngle) return {};
    other = values.length * std::sin(values.angle) / std::sin(last);
  }
  // A side may have pockets there, but one that is narrower all along would go, and its neighbour be cut.
  if (PlacesOn(graph.Face(swapped ? link.second : link.first), *strip, first, values.length) == 0 ||
      PlacesOn(graph.Face(swapped ? link.first : link.second), *strip, second, other) == 0)
    return {};
  return OrNone([&] { return UseTriangle(solid, pieces, *strip, first, values.length, second, other); });
}

// Uses a wedge for each edge of a chain that bends. `widthOf` tells how far one reaches into the faces.
static std::optional<KernelResult> UseWedgesOverBends(
    const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain,
    const std::function<double(const Strip&)>& widthOf,
    const std::function<std::optional<KernelResult>(const TopoDS_Shape&, const std::vector<TopoDS_Edge>&,
                                                    const Strip&)>& use) {
  std::vector<std::pair<TopoDS_Edge, Strip>> strips;
  for (const TopoDS_Edge& edge : chain) {
    const std::optional<Strip> plain = PlainStrip(graph, graph.FindLink(edge));
    const double width = plain ? widthOf(*plain) : 0;
    const std::optional<Strip> strip = StripBetweenBends(graph, chain, edge, width);
    if (!strip) return {};
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
    if (PlacesOn(graph.Face(link.first), *strip, strip->first, width) == 0 ||
        PlacesOn(graph.Face(link.second), *strip, strip->second, width) == 0)
      return {};
    strips.emplace_back(edge, *strip);
  }
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult steps{solid};
    for (const auto& [edge, strip] : strips) {
      const std::vector<TopoDS_Edge> now = ImagesOf(std::vector<TopoDS_Edge>{edge}, *steps.history);
      const auto cut = now.size() == 1 ? use(steps.shape, now, strip) : std::nullopt;
      if (!cut) return {};
      steps.Then(*cut);
    }
    return steps;
  });
}

std::optional<KernelResult> ChamferOverBends(const TopoDS_Shape& solid, const FaceGraph& graph,
                                             const std::vector<TopoDS_Edge>& chain, double length) {
  return UseWedgesOverBends(
      solid, graph, chain, [&](const Strip&) { return length; },
      [&](const TopoDS_Shape& now, const std::vector<TopoDS_Edge>& edges, const Strip& strip) {
        return UseTriangle(now, edges, strip, strip.first, length, strip.second, length);
      });
}

std::optional<KernelResult> RoundOverBends(const TopoDS_Shape& solid, const FaceGraph& graph,
                                           const std::vector<TopoDS_Edge>& chain, double radius) {
  return UseWedgesOverBends(
      solid, graph, chain, [&](const Strip& strip) { return WidthOf(strip, radius); },
      [&](const TopoDS_Shape& now, const std::vector<TopoDS_Edge>& edges, const Strip& strip) {
        return UseArc(now, edges, strip, radius);
      });
}

namespace {

// Whether faces that do not touch the edge, or the strip that goes with it, are as large as they were. A round that the
// new one continues grows by it.
bool OnlyChangesAround(const TopoDS_Shape& solid, const TopoDS_Shape& around, const BRepTools_History& history) {
  const TopTools_IndexedMapOfShape ends = CellsIn(around, TopAbs_VERTEX);
  const auto isEnd = [&](const TopoDS_Vertex& corner) { return ends.Contains(corner); };
  for (const TopoDS_Face& face : EachFace(solid)) {
    if ((history.Modified(face).IsEmpty() && !history.IsRemoved(face)) || std::ranges::any_of(EachVertex(face), isEnd))
      continue;
    double area = 0;
    for (const TopoDS_Shape& now : history.Modified(face)) area += MeasureArea(now).amount;
    const double before = MeasureArea(face).amount;
    if (before - area > 1e-6 * before) return false;
  }
  return true;
}

// The wall that leans in a little below a plain side of an outer edge, as at the parting line of a moulded part; -1
// when there is none.
int LeaningWallBelow(const FaceGraph& graph, int edge, int side) {
  constexpr size_t Plain = 4;    // edges
  constexpr double Most = 0.17;  // radians
  if (graph.LinksOf(side).size() != Plain) return -1;
  const auto directionOf = [&](int link) {
    const TopoDS_Edge& each = graph.Edge(link);
    return TangentAt(each, ParameterAt(each, 0.5));
  };
  for (const auto [link, wall] : graph.Around(side)) {
    if (link == edge || wall < 0 || FormOf(graph.Face(wall)).kind != SurfaceKind::Plane) continue;
    const double bend = BendAt(graph, link);
    if (bend > SmoothAngle && bend < Most && gp_Dir(directionOf(link)).IsParallel(directionOf(edge), SmoothAngle))
      return wall;
  }
  return -1;
}

// The strip as if its narrow side were not there: the wall below runs on up to the other side.
Strip WithWall(const Strip& strip, const gp_Dir& across, const TopoDS_Face& wall) {
  const gp_Pnt onWall = InnerPoint(wall);
  const gp_Vec normal = OutwardNormal(wall, onWall), along(strip.from, strip.to);
  const gp_Vec shift = gp_Vec(across) * (gp_Vec(strip.from, onWall).Dot(normal) / normal.Dot(across));
  gp_Dir down = normal.Crossed(along);
  if (gp_Vec(strip.from.Translated(shift), onWall).Dot(down) < 0) down.Reverse();
  return {across, down, strip.from.Translated(shift), strip.to.Translated(shift), strip.isOuter};
}

// Where a round lies.
struct Seat {
  Strip strip;
  TopoDS_Shape around;  // what touches this may get smaller
};

// The edge, and the outer edges of what closes its ends where its round runs on there. Null where bevels of one width
// meet at an end: these run on around the round instead.
TopoDS_Shape Around(const FaceGraph& graph, int at, const Strip& plain, const Strip& strip) {
  const FaceGraph::Link& link = graph.Links()[at];
  const gp_Dir along(gp_Vec(plain.from, plain.to));
  std::vector<TopoDS_Shape> edges{link.edge};
  for (const bool isLast : {false, true}) {
    if (isLast ? plain.to.IsEqual(strip.to, LengthTolerance) : plain.from.IsEqual(strip.from, LengthTolerance))
      continue;
    if (EndsSquareAt(graph, at, isLast ? link.end : link.start, along)) return {};
    for (const int face : graph.FacesAt(isLast ? TopExp::LastVertex(link.edge) : TopExp::FirstVertex(link.edge)))
      for (const int border : graph.LinksOf(face))
        if (KindOfEdge(graph, border) == EdgeKind::Convex) edges.push_back(graph.Edge(border));
  }
  return CompoundOf(edges);
}

// Where a round is higher than one side all along, it rests on the wall below, which may be shorter at its ends.
std::optional<Seat> SeatOf(const FaceGraph& graph, int edge, double radius) {
  const std::optional<Strip> strip = StripAlong(graph, edge), plain = PlainStrip(graph, edge);
  if (!strip) return {};
  const FaceGraph::Link& link = graph.Links()[edge];
  const int onFirst = PlacesOn(graph.Face(link.first), *plain, plain->first, WidthOf(*plain, radius)),
            onSecond = PlacesOn(graph.Face(link.second), *plain, plain->second, WidthOf(*plain, radius));
  if (onFirst == PlacesAlong && onSecond == PlacesAlong) {
    const TopoDS_Shape around = Around(graph, edge, *plain, *strip);
    return around.IsNull() ? std::nullopt : std::optional(Seat{*strip, around});
  }
  if (!strip->isOuter || std::min(onFirst, onSecond) > 0 || std::max(onFirst, onSecond) < PlacesAlong) return {};
  const int narrow = onFirst == 0 ? link.first : link.second, wall = LeaningWallBelow(graph, edge, narrow);
  if (wall < 0) return {};
  const Strip lower = WithWall(*strip, onFirst == 0 ? strip->second : strip->first, graph.Face(wall));
  if (PlacesOn(graph.Face(wall), lower, lower.second, WidthOf(lower, radius)) < PlacesAlong - 2) return {};
  return Seat{lower, graph.Face(narrow)};
}

// Whether a side of an inner edge goes on beyond an end of it, within the round's width. Where all that the round would
// have there is a sliver, it ends with the edge: so it does at the end of a slot that a shallow bend slides past.
bool RisesBeyond(const FaceGraph& graph, int edge, const Strip& strip, double radius) {
  constexpr double Sliver = 0.2;  // of the radius: the round is fifty times as thin there
  const double width = WidthOf(strip, radius) - Sliver * radius;
  if (width <= 0) return false;
  const FaceGraph::Link& link = graph.Links()[edge];
  const gp_Vec beyond = gp_Vec(strip.from, strip.to).Normalized() * (10 * LengthTolerance);
  for (const auto& [face, into] : {std::pair(link.first, strip.first), std::pair(link.second, strip.second)})
    for (const gp_Pnt& end : {strip.from.Translated(-beyond), strip.to.Translated(beyond)})
      if (LocateInFace(graph.Face(face), end.Translated(gp_Vec(into) * width)) == -1) return true;
  return false;
}

}  // namespace

std::optional<KernelResult> FilletByWedge(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                          double radius) {
  const int at = graph.FindLink(edge);
  const std::optional<Seat> seat = SeatOf(graph, at, radius);
  if (!seat) return {};
  if (!seat->strip.isOuter && RisesBeyond(graph, at, seat->strip, radius)) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    const auto rounded = UseArc(solid, {edge}, seat->strip, radius);
    return rounded && OnlyChangesAround(solid, seat->around, *rounded->history) ? rounded : std::nullopt;
  });
}

}  // namespace kernel
