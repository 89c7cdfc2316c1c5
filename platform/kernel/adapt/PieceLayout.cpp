/*
 * Plans how the corners and edges of a solid run once some of its faces are joined on new
 * surfaces. BorderSides links the uses of edges by faces into closed borders. On these,
 * PieceLayout works in a fixed order, each step reading what the earlier ones left in skins,
 * corners and lines: faces are grouped into skins, corners are moved or passed over, edges between
 * the remaining corners become lines, round surfaces are turned to begin in a good place, and
 * rings are cut in halves. Last, each line gets its curve, its images on the surfaces and the
 * distance that it has to reach.
 */
#include "PieceLayout.h"

#include <Eigen/Dense>
#include <GCPnts_AbscissaPoint.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Line.hxx>
#include <TopTools_MapOfShape.hxx>
#include <numbers>
#include <numeric>

#include "CrossingKernel.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

// A side is one use of an edge by a face. An edge between two faces has two of them, a free edge
// one, and a seam two in the same face.
BorderSides::BorderSides(const FaceGraph& graph) : _Graph(graph), _OfLinks(graph.Links().size()) {
  for (int face = 0; face < graph.NbFaces(); face++)
    for (const TopoDS_Shape& wire : EachPart(graph.Face(face))) {
      std::vector<int> border;
      for (const TopoDS_Shape& edge : EachPart(wire)) {
        const int link = graph.FindLink(edge);
        if (link < 0) continue;  // a pole
        border.push_back(int(_Sides.size()));
        _OfLinks[link].push_back(border.back());
        _Sides.push_back({link, face, edge.Orientation() == TopAbs_FORWARD});
      }
      Follow(border);
    }
}

// A border may pass a corner twice. It then goes on as it is written, as a rule.
void BorderSides::Follow(const std::vector<int>& border) {
  // A side goes on to the one written after it, the last to the first. Where that starts elsewhere
  // or is taken, the search runs on round the border. As each side is taken only once, two passes
  // through a corner get different followers. A closed edge alone in its border follows itself.
  std::vector<bool> taken(border.size());
  for (size_t i = 0; i < border.size(); i++) {
    const auto goesOn = [&](size_t next) { return !taken[next] && StartOf(border[next]) == EndOf(border[i]); };
    size_t next = (i + 1) % border.size();
    while (next != i && !goesOn(next)) next = (next + 1) % border.size();
    if (!goesOn(next)) throw KernelFailure("The border of a face is open.", {_Graph.Face(FaceOf(border[i]))});
    taken[next] = true;
    _Sides[border[i]].next = border[next];
  }
}

int BorderSides::Of(int link, int face) const {
  // The face has to be at this edge. Of a seam, which has two sides in one face, this is the
  // first.
  return *std::ranges::find_if(Of(link), [&](int side) { return FaceOf(side) == face; });
}

int BorderSides::Across(int side) const {
  const std::vector<int>& both = Of(LinkOf(side));
  // Free edges and those where more than two sides meet have no single other side, so they give -1
  // and end a walk across.
  return both.size() != 2 ? -1 : both.front() == side ? both.back() : both.front();
}

std::pair<int, int> BorderSides::EndsOf(int side) const {
  const FaceGraph::Link& link = _Graph.Links()[LinkOf(side)];
  return IsForward(side) ? std::pair(link.start, link.end) : std::pair(link.end, link.start);
}

int BorderSides::Next(int side, const std::vector<int>& groups) const {
  const int group = groups[FaceOf(side)];
  int next = _Sides[side].next;
  // While the face across belongs to the same group, the edge is inside of it: the walk steps over
  // and goes on from there, turning about the corner until it meets the outline of the group. More
  // steps than there are sides mean that it goes in circles.
  for (size_t steps = 0; Across(next) >= 0 && groups[FaceOf(Across(next))] == group; next = _Sides[Across(next)].next)
    if (steps++ > _Sides.size()) throw KernelFailure("The border of some faces has no end.");
  return next;
}

namespace {

constexpr double Turn = 2 * std::numbers::pi;

// The point where planes meet, or as near to that as it gets without going farther than `within`: planes that are
// nearly one would send it far away.
gp_Pnt MeetingOf(const std::vector<gp_Pln>& planes, const gp_Pnt& from, double within) {
  using Vector = Eigen::Vector3d;
  // This is a least squares fit: `rows` gathers the directions that the planes fix, `ways` how far
  // they are from the start. Along the eigenvectors of `rows` the move falls into three that don't
  // depend on each other.
  Eigen::Matrix3d rows = Eigen::Matrix3d::Zero();
  Vector ways = Vector::Zero();
  for (const gp_Pln& plane : planes) {
    const gp_Dir& n = plane.Axis().Direction();
    const Vector normal(n.X(), n.Y(), n.Z());
    rows += normal * normal.transpose();
    ways += normal * gp_Vec(from, plane.Location()).Dot(n);
  }
  const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> axes(rows);
  Vector move = Vector::Zero();
  for (int i = 0; i < 3; i++) {
    const Vector axis = axes.eigenvectors().col(i);
    // A direction that no plane fixes has an eigenvalue of about 0, so its way is huge or not a
    // number, fails the comparison and is left out. For the plane x = 1 alone, seen from the
    // origin, x gives 1 / 1 = 1, while y and z give 0 / 0.
    const double way = axis.dot(ways) / axes.eigenvalues()(i);
    if (std::abs(way) <= within) move += way * axis;
  }
  return from.Translated(gp_Vec(move.x(), move.y(), move.z()));
}

bool IsStraight(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  return BRep_Tool::Curve(edge, first, last)->IsKind(STANDARD_TYPE(Geom_Line));
}

double TurnOf(const Handle(Geom_Surface) & round, const gp_Pnt& at) {
  return Sheet(round).FootOf(at, {Turn / 2, 0}).parameter.X();
}

Handle(Geom_Surface) BegunAt(const Handle(Geom_Surface) & round, double turn) {
  // What was at `turn` comes to be at 0. In a left-handed frame the parameter runs the other way
  // about the axis, hence the sign. Only elementary surfaces have such a frame, so the caller has
  // to see to that.
  const gp_Ax3 frame = Handle(Geom_ElementarySurface)::DownCast(round)->Position();
  return Handle(Geom_Surface)::DownCast(round->Rotated(frame.Axis(), frame.Direct() ? turn : -turn));
}

}  // namespace

PieceLayout::PieceLayout(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
                         const TopoDS_Shape& before)
    : graph(solid), sides(graph), skinOf(size_t(graph.NbFaces())), _Within(within) {
  // Each face begins as a skin with its own number. Joined skins are added behind these, and the
  // faces in them point there; their old skins stay in the list, so that the numbers hold.
  std::iota(skinOf.begin(), skinOf.end(), 0);
  for (int i = 0; i < graph.NbFaces(); i++) {
    const TopoDS_Face& face = graph.Face(i);
    skins.push_back({{i}, IsFlat(face) ? WholeSurfaceOf(face) : BRep_Tool::Surface(face)});
  }
  for (const FaceRenewal& renewal : faces) {
    Skin joined = {{}, renewal.surface, true};
    for (const TopoDS_Face& piece : renewal.pieces) {
      joined.faces.push_back(graph.FindFace(piece));
      skinOf[joined.faces.back()] = int(skins.size());
    }
    skins.push_back(joined);
  }
  FindCorners(solid, before);
  FindLines();
  BeginSurfaces();
  // FindLines puts a ring in twice, one right after the other. Both halves are set at once, so the
  // second is skipped.
  for (size_t i = 0; i < lines.size(); i++)
    if (lines[i].isRing) DivideRing(lines[i], lines[i + 1]), i++;
  // Only now, as this keeps references to corners, and dividing a ring adds some to that list.
  for (Line& line : lines) Place(line);
}

bool PieceLayout::IsBetweenPieces(int link) const {
  const std::vector<int>& both = sides.Of(link);
  // A seam has the same skin on both sides as well, but it goes only when that skin is a joined
  // one.
  return both.size() == 2 && SkinOf(both.front()) == SkinOf(both.back()) && skins[SkinOf(both.front())].IsJoined();
}

std::vector<int> PieceLayout::SkinsOf(const Line& line) const {
  std::vector<int> around;
  for (const int side : sides.Of(sides.LinkOf(line.sides.front()))) around.push_back(SkinOf(side));
  return around;
}

// --- Corners ----------------------------------------------------------------------------------------------------

bool PieceLayout::Corner::IsMoved() const {
  // A corner without a vertex is one that DivideRing has added, so it has no old place to keep.
  return vertex.IsNull() || !point.IsEqual(BRep_Tool::Pnt(vertex), VertexSize / 2);
}

void PieceLayout::FindCorners(const TopoDS_Shape& solid, const TopoDS_Shape& before) {
  TopTools_IndexedMapOfShape known;
  if (!before.IsNull()) TopExp::MapShapes(before, TopAbs_EDGE, known);
  // A surface comes to a point at a pole. Such a corner stays, even where two edges run smoothly
  // through it.
  TopTools_MapOfShape poles;
  for (const TopoDS_Edge& it : EachEdge(solid))
    if (const TopoDS_Edge& edge = it; BRep_Tool::Degenerated(edge)) poles.Add(TopExp::FirstVertex(edge));

  for (const gp_Pnt& point : graph.Points()) corners.push_back({{}, {}, point, 0, false});
  for (int link = 0; link < int(graph.Links().size()); link++) {
    const FaceGraph::Link& edge = graph.Links()[link];
    const auto isJoined = [&](int side) { return skins[SkinOf(side)].IsJoined(); };
    // Without a former shape only edges at joined skins count; with one, also those that it does
    // not have.
    const bool isChanged =
        std::ranges::any_of(sides.Of(link), isJoined) || (!before.IsNull() && !known.Contains(edge.edge));
    for (const int end : {edge.start, edge.end}) {
      Corner& corner = corners[end];
      corner.vertex = end == edge.start ? TopExp::FirstVertex(edge.edge) : TopExp::LastVertex(edge.edge);
      corner.isTouched = corner.isTouched || isChanged;
      // A closed edge is listed twice at its corner, so this counts the ends that meet there and
      // not the edges.
      if (!IsBetweenPieces(link)) corner.links.push_back(link);
    }
  }
  for (int i = 0; i < int(corners.size()); i++) {
    Corner& corner = corners[i];
    if (!corner.isTouched) continue;
    // A corner that has lost all its edges is inside of a joined skin. One with two edges goes
    // when they run on as one; any other stays, and may move.
    corner.isPassed = corner.links.empty() || (corner.links.size() == 2 && !poles.Contains(corner.vertex) && RunsOn(i));
    if (!corner.isPassed) Place(corner);
  }
}

// Whether the two edges at a corner are one.
bool PieceLayout::RunsOn(int corner) const {
  // More than two faces may meet in an edge, and a face itself in a slit.
  const auto isOdd = [&](int link) {
    return graph.Links()[link].crowded || graph.Links()[link].first == graph.Links()[link].second;
  };
  if (std::ranges::any_of(corners[corner].links, isOdd)) return false;
  gp_Vec ways[2];  // away from it
  gp_Pnt ends[2];
  for (const int i : {0, 1}) {
    const FaceGraph::Link& link = graph.Links()[corners[corner].links[i]];
    const bool begins = link.start == corner;
    // Turned forward, the edge has its start at share 0, whichever way the face uses it.
    const TopoDS_Edge forward = TopoDS::Edge(link.edge.Oriented(TopAbs_FORWARD));
    ends[i] = graph.PointOf(begins ? link.end : link.start);
    ways[i] = gp_Vec(TangentAt(forward, ParameterAt(forward, begins ? 0 : 1))) * (begins ? 1 : -1);
  }
  const auto isStraight = [&](int link) { return IsStraight(graph.Edge(link)); };
  // Both ways lead off from the corner, so on a smooth one they are opposite. The tangents decide
  // as soon as one of the edges is curved.
  if (!std::ranges::all_of(corners[corner].links, isStraight)) return ways[0].Angle(-ways[1]) < SmoothAngle;
  // Straight edges may bend a little, as long as the corner is within _Within of the line between
  // their far ends. Its distance is the cross product divided by the length of `across`: for ends
  // at (0, 0) and (10, 0) and a corner at (4, 0.01) that is 0.1 / 10 = 0.01. The ways also have to
  // be opposed, or an edge that turns back on itself would pass.
  const gp_Vec across(ends[0], ends[1]), to(ends[0], graph.PointOf(corner));
  return across.Magnitude() > _Within && ways[0].Dot(ways[1]) < 0 &&
         to.Crossed(across).Magnitude() <= _Within * across.Magnitude();
}

// Where only flat faces meet, it goes where they do; but not past the next corner.
void PieceLayout::Place(Corner& corner) const {
  std::set<int> around;
  for (const int link : corner.links)
    for (const int side : sides.Of(link)) {
      // One free edge or one curved skin is enough to leave the corner where it is.
      if (sides.Of(link).size() == 1 || skins[SkinOf(side)].Plane().IsNull()) return;
      around.insert(SkinOf(side));
    }
  std::vector<gp_Pln> planes;
  for (const int skin : around) planes.push_back(skins[skin].Plane()->Pln());
  const auto isThere = [&](const gp_Pln& plane) { return plane.Distance(corner.point) <= VertexSize / 2; };
  if (!std::ranges::all_of(planes, isThere)) {
    constexpr double Share = 0.25;
    // The shortest edge sets the limit: with _Within 3 and edges of 8 and 20, it is 8 / 4 = 2.
    double farthest = _Within;
    for (const int link : corner.links) farthest = std::min(farthest, Share * LengthOf(link));
    corner.point = MeetingOf(planes, corner.point, farthest);
  }
  // What is left between the corner and its planes becomes its reach, also when it didn't move.
  for (const gp_Pln& plane : planes) corner.reach = std::max(corner.reach, plane.Distance(corner.point));
}

// --- Which edges become one -------------------------------------------------------------------------------------

// The side of the same skin at the other edge that ends there.
int PieceLayout::Beside(int side, int corner) const {
  const std::vector<int>& links = corners[corner].links;
  // This holds at passed corners only, as they have just two edges and none where more than two
  // faces meet. So when the first side there is of another skin, it is the last one; a free edge
  // has a single side that is both.
  const std::vector<int>& next = sides.Of(links[0] == sides.LinkOf(side) ? links[1] : links[0]);
  return SkinOf(next.front()) == SkinOf(side) ? next.front() : next.back();
}

PieceLayout::Line PieceLayout::LineThrough(int side) const {
  Line line;
  // The walk goes back to a corner that stays, then forward from there to the next. If it comes
  // back to where it began, no corner stays and the line is a ring.
  int first = side;
  while (!line.isRing && corners[sides.StartOf(first)].isPassed)
    line.isRing = (first = Beside(first, sides.StartOf(first))) == side;
  line.sides = {first};
  while (corners[sides.EndOf(line.sides.back())].isPassed) {
    const int next = Beside(line.sides.back(), sides.EndOf(line.sides.back()));
    if (next == first) break;
    line.sides.push_back(next);
  }
  // A line of several edges runs as its sides follow each other, but a single edge keeps the
  // direction of its curve. If its side runs backwards, start and end are swapped to fit that
  // curve.
  line.runsAlong = line.sides.size() > 1 || sides.IsForward(first);
  line.start = sides.StartOf(first), line.end = sides.EndOf(line.sides.back());
  if (!line.runsAlong) std::swap(line.start, line.end);
  return line;
}

void PieceLayout::FindLines() {
  // Edges inside of joined skins keep -1. For a ring this names the first of its two lines.
  lineOf.assign(graph.Links().size(), -1);
  for (int link = 0; link < int(graph.Links().size()); link++) {
    if (lineOf[link] >= 0 || IsBetweenPieces(link)) continue;
    const Line line = LineThrough(sides.Of(link).front());
    for (const int each : line.sides) lineOf[sides.LinkOf(each)] = int(lines.size());
    lines.push_back(line);
    if (line.isRing) lines.push_back(line);  // no edge closes on itself
  }
}

// --- Round faces ------------------------------------------------------------------------------------------------

// A round surface begins beside its face. Where that goes all round, it begins in a corner, and so do those of all
// others: the seams of neighbours meet.
void PieceLayout::BeginSurfaces() {
  // These point into `skins`, which must not grow until the end of this method.
  std::vector<Skin*> around;
  for (Skin& skin : skins) {
    // Planes have no turn to begin at, and surfaces that are not elementary have no axis to turn
    // them about.
    if (!skin.IsJoined() || !skin.Plane().IsNull() || !skin.surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)))
      continue;
    const std::optional<double> gap = GapBeside(skin);
    skin.goesRound = !gap;
    if (gap)
      skin.surface = BegunAt(skin.surface, *gap);
    else
      around.push_back(&skin);
  }
  std::optional<gp_Pnt> start;
  // Each of these surfaces is turned until the same point is at its beginning. Those about a
  // common axis then begin in the same half-plane, and their seams meet at the edge between them.
  for (const Skin* skin : around)
    for (const int face : skin->faces)
      for (const int link : graph.LinksOf(face))
        for (const int end : {graph.Links()[link].start, graph.Links()[link].end})
          if (corners[end].links.size() > 2) start = corners[end].point;
  if (!start && around.size() > 1) start = gp_Pnt(1e5, 2e5, 3e5);  // any place will do
  for (Skin* skin : around)
    if (start) skin->surface = BegunAt(skin->surface, TurnOf(skin->surface, *start));
}

// The middle of the widest part of the turn that a skin leaves free; nothing when it goes all round.
std::optional<double> PieceLayout::GapBeside(const Skin& skin) const {
  constexpr int NbSteps = 128;
  // An edge that goes all round in 128 even steps leaves 6.283 / 128 = 0.049 between two of them,
  // which must not pass for a gap.
  constexpr double Narrowest = 0.05;  // one step leads not so far
  std::vector<double> turns;
  for (const int face : skin.faces)
    for (const int link : graph.LinksOf(face)) {
      // Edges inside of the skin are no part of its outline.
      if (lineOf[link] < 0) continue;
      for (int i = 0; i <= NbSteps; i++)
        turns.push_back(TurnOf(skin.surface, PointAt(graph.Edge(link), double(i) / NbSteps)));
    }
  if (turns.empty()) return {};
  std::ranges::sort(turns);
  // The gap across the old beginning comes first, from the last turn on to the first. Turns from 1
  // to 4 leave 1 + 6.283 - 4 = 3.283 there, with the middle at 1 - 1.642 = -0.642. Those between
  // neighbours have to be wider to replace it.
  double widest = turns.front() + Turn - turns.back(), middle = turns.front() - widest / 2;
  for (size_t i = 1; i < turns.size(); i++)
    if (const double gap = turns[i] - turns[i - 1]; gap > widest) widest = gap, middle = turns[i] - gap / 2;
  return widest > Narrowest ? std::optional(middle) : std::nullopt;
}

// The halves of a ring end where a face that goes round is going to have its seams; else anywhere.
void PieceLayout::DivideRing(Line& first, Line& second) {
  double places[] = {0, 0.5};
  // If the skins on both sides go round, the last one on which both places are found decides.
  for (const int skin : SkinsOf(first))
    if (skins[skin].goesRound) {
      const auto begin = PlaceAt(first, skins[skin].surface, 0), half = PlaceAt(first, skins[skin].surface, Turn / 2);
      if (begin && half) places[0] = std::min(*begin, *half), places[1] = std::max(*begin, *half);
    }
  // The second half goes on beyond 1, which PointOn takes as the beginning: places 0.2 and 0.7
  // give halves from 0.2 to 0.7 and from 0.7 to 1.2. Both share two new corners, in opposite
  // order.
  first.from = places[0], first.to = second.from = places[1], second.to = places[0] + 1;
  first.start = second.end = int(corners.size()), first.end = second.start = first.start + 1;
  for (const double place : places) corners.push_back({{}, {}, PointOn(first.sides, place)});
}

// Where a ring passes a certain turn of a surface.
std::optional<double> PieceLayout::PlaceAt(const Line& ring, const Handle(Geom_Surface) & round, double turn) const {
  constexpr int NbSteps = 64, NbHalves = 40;
  const auto beyond = [&](double place) {
    return std::remainder(TurnOf(round, PointOn(ring.sides, place)) - turn, Turn);
  };
  for (int i = 0; i < NbSteps; i++) {
    double from = double(i) / NbSteps, to = double(i + 1) / NbSteps;
    const double before = beyond(from), after = beyond(to);
    // The difference jumps from half a turn to minus half a turn on the far side of the surface.
    // The sign changes there as well, but the ring does not pass the turn that is sought.
    if (std::abs(before - after) > Turn / 4 || (before < 0) == (after < 0)) continue;
    // Forty halvings bring a step of 1/64 down to about 1e-14.
    for (int half = 0; half < NbHalves; half++) {
      const double middle = (from + to) / 2;
      ((beyond(middle) < 0) == (before < 0) ? from : to) = middle;
    }
    return from;
  }
  return {};
}

// --- Where edges run --------------------------------------------------------------------------------------------

// A point on edges that follow each other, by the share of the way to it. Beyond the end it begins again.
gp_Pnt PieceLayout::PointOn(const std::vector<int>& way, double place) const {
  double length = 0;
  for (const int side : way) length += LengthOf(sides.LinkOf(side));
  // On edges of 2, 3 and 5, the place 0.4 is 4 along the whole way, and so 2 along the second
  // edge. The last edge takes whatever remains, so rounding cannot lead past it.
  double rest = (place > 1 ? place - 1 : place) * length;
  size_t i = 0;
  for (; i + 1 < way.size() && rest > LengthOf(sides.LinkOf(way[i])); i++) rest -= LengthOf(sides.LinkOf(way[i]));

  const BRepAdaptor_Curve curve(EdgeOf(way[i]));
  const double first = curve.FirstParameter(), last = curve.LastParameter(), own = LengthOf(sides.LinkOf(way[i]));
  const double along = std::clamp(rest / own, 0., 1.), share = sides.IsForward(way[i]) ? along : 1 - along;
  // On lines and circles the parameter grows evenly with the length. Other curves need a search,
  // except at their ends, which come out exact without one.
  if (curve.GetType() <= GeomAbs_Circle || share == 0 || share == 1) return curve.Value(first + share * (last - first));
  return curve.Value(GCPnts_AbscissaPoint(curve, share * own, first).Parameter());
}

// Pieces of one curve are that curve again; others are drawn anew.
CurvePiece PieceLayout::JoinedCurve(const Line& line) const {
  constexpr double Same = 1e-6;
  const auto at = [&](double share) { return PointOn(line.sides, line.from + share * (line.to - line.from)); };
  double first = 0, last = 0, length = 0;
  // For half of a ring this is only its part of the whole length.
  for (const int side : line.sides) length += (line.to - line.from) * LengthOf(sides.LinkOf(side));
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(EdgeOf(line.sides.front()), first, last);
  // The curve of the first edge is laid through the start, the middle and the end. It is taken
  // only if its length agrees to a millionth and eight places between lie on it, too; if not, a
  // new curve is drawn through the points of the edges.
  if (auto piece = PieceOf(curve, at(0), at(0.5), at(1))) {
    if (!piece->curve->IsPeriodic()) {  // it may end a rounding error sooner
      piece->first = std::max(piece->first, piece->curve->FirstParameter());
      piece->last = std::min(piece->last, piece->curve->LastParameter());
    }
    const auto isOn = [&](double share) { return ParameterOn(piece->curve, at(share), Same).has_value(); };
    constexpr std::array Between = {0.1, 0.2, 0.3, 0.4, 0.6, 0.7, 0.8, 0.9};
    if (std::abs(LengthBetween(piece->curve, piece->first, piece->last) - length) < Same * length &&
        std::ranges::all_of(Between, isOn))
      return *piece;
  }
  return CurveThrough(at);
}

double PieceLayout::LengthOf(int link) const {
  // Each edge is measured once, on the first call for it, as walks along lines ask for the same
  // lengths again and again.
  const auto [known, isNew] = _Lengths.try_emplace(link);
  const FaceGraph::Link& edge = graph.Links()[link];
  if (isNew)
    known->second = IsStraight(edge.edge) ? graph.PointOf(edge.start).Distance(graph.PointOf(edge.end))
                                          : MeasureLength(edge.edge).amount;
  return known->second;
}

CurvePiece PieceLayout::CurveOf(const Line& line) const {
  // A line has no piece of its own as long as it is a single edge that keeps its curve.
  return line.piece.curve.IsNull() ? PieceOf(EdgeOf(line.sides.front())) : line.piece;
}

// How far a curve lies off the surface of a skin, at most; where that is curved, off its image there.
static double DistanceOf(const CurvePiece& piece, const PieceLayout::Skin& skin, const Handle(Geom2d_Curve) & image) {
  constexpr int Many = 100, InSpan = 5;
  constexpr double Between = 1.2;  // what it may be more between the steps
  const auto spline = Handle(Geom2d_BSplineCurve)::DownCast(image);
  // A line is farthest from a plane at one of its ends, so these two points will do. Other curves
  // get 100 steps, or five for each knot of the image if that is more: 40 knots give 200.
  const int steps = image.IsNull() && piece.curve->IsKind(STANDARD_TYPE(Geom_Line)) ? 1
                    : spline.IsNull()                                               ? Many
                                      : std::max(Many, InSpan * spline->NbKnots());
  double farthest = 0;
  for (int i = 0; i <= steps; i++) {
    const double at = piece.first + i * (piece.last - piece.first) / steps;
    const gp_Pnt point = piece.curve->Value(at);
    const gp_Pnt2d on = image.IsNull() ? gp_Pnt2d() : image->Value(at);
    farthest = std::max(farthest, image.IsNull() ? skin.Plane()->Pln().Distance(point)
                                                 : point.Distance(skin.surface->Value(on.X(), on.Y())));
  }
  return Between * farthest;
}

// Decides where an edge runs, and how far it and its corners then have to reach.
void PieceLayout::Place(Line& line) {
  const std::vector<int> around = SkinsOf(line);
  const auto isJoined = [&](int skin) { return skins[skin].IsJoined(); };
  Corner &start = corners[line.start], &end = corners[line.end];
  const bool stays = line.sides.size() == 1 && !start.IsMoved() && !end.IsMoved();
  // With nothing new beside it or at its ends, an edge is left as it is, without any reach.
  if (stays && std::ranges::none_of(around, isJoined)) return;
  // If a corner has moved, straight edges are drawn from corner to corner. A single curved edge
  // keeps its curve even then, and the reach of its corners covers what is between.
  if (!stays && std::ranges::all_of(line.sides, [&](int side) { return IsStraight(EdgeOf(side)); }))
    line.piece = StraightPiece(start.point, end.point);
  else if (line.sides.size() > 1)
    line.piece = JoinedCurve(line);

  const CurvePiece piece = CurveOf(line);
  for (const int skin : around) {
    const bool isFlat = !skins[skin].Plane().IsNull();
    if (!isFlat && !isJoined(skin) && line.piece.curve.IsNull()) continue;  // it has its image there
    // Planes get no image, and DistanceOf measures from the plane itself when there is none.
    if (!isFlat) line.images.emplace_back(skin, ImageOf(line, skin));
    const Handle(Geom2d_Curve) image = isFlat ? Handle(Geom2d_Curve)() : line.images.back().second;
    line.reach = std::max(line.reach, DistanceOf(piece, skins[skin], image));
  }
  // A corner has to cover each line that ends in it, and the gap between its point and the end of
  // the curve.
  start.reach = std::max({start.reach, line.reach, start.point.Distance(piece.curve->Value(piece.first))});
  end.reach = std::max({end.reach, line.reach, end.point.Distance(piece.curve->Value(piece.last))});
}

// Joined surfaces begin on the far side of their face: all of its parameters are near those half round. On others the
// image stays near the old one.
Handle(Geom2d_Curve) PieceLayout::ImageOf(const Line& line, int skin) const {
  const CurvePiece piece = CurveOf(line);
  const Sheet sheet(skins[skin].surface);
  gp_Pnt2d near(Turn / 2, 0);
  if (!skins[skin].IsJoined()) {
    const int middle = line.sides[line.sides.size() / 2], face = skins[skin].faces.front();
    // An edge from the middle of the line gives the parameters to stay near to, as the face has
    // them for it.
    near = ParameterOn(graph.Face(face), EdgeOf(middle), ParameterAt(EdgeOf(middle), 0.5));
  }
  // On a surface that closes, a point has parameters a full turn apart. The foot of the curve's
  // middle, sought close to `near`, settles which of them the image takes.
  return ImageOn(sheet, piece, sheet.FootOf(piece.curve->Value((piece.first + piece.last) / 2), near).parameter);
}

}  // namespace kernel
