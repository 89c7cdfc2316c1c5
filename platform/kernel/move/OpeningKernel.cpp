#include "OpeningKernel.h"

#include <numbers>

#include "Cells.h"
#include "ContactKernel.h"
#include "FaceBorderKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

Corner NewCorner(const gp_Pnt& point) {
  Corner corner{point, {}};
  BRep_Builder().MakeVertex(corner.next, point, Precision::Confusion());
  return corner;
}

TopoDS_Edge EdgeBetween(const CurvePiece& piece, const Corner& start, const Corner& end) {
  return EdgeAlong(piece, start.next, end.next, Precision::Confusion());
}

namespace {

constexpr int MOST_FACES = 8;  // around an opening; the arrangements are tried one by one
constexpr double MEETS = 1e-6;
constexpr double SPECK = 5e-4;          // nobody needs an edge between nearer corners: it would only be noise
constexpr double LARGEST_SPECK = 1e-3;  // where the input is less exact

bool Arrives(const FaceChanges& changes, const Opening::Spoke& spoke, int face) {
  return (changes.DirectionIn(spoke.link, face) == TopAbs_FORWARD) == changes.EndsOf(spoke.link)[1].IsSame(spoke.at);
}

// The bridges that lead from one corner to another, each with its direction. They form a tree: there is one way.
using Way = std::vector<std::pair<int, bool>>;
bool FindWay(const std::vector<Opening::Bridge>& bridges, int from, int to, int notOver, Way& way) {
  if (from == to) return true;
  for (int i = 0; i < int(bridges.size()); i++) {
    const bool forward = bridges[i].from == from;
    if (i == notOver || (!forward && bridges[i].to != from)) continue;
    way.emplace_back(i, forward);
    if (FindWay(bridges, forward ? bridges[i].to : bridges[i].from, to, i, way)) return true;
    way.pop_back();
  }
  return false;
}

// Finds out which faces meet. Around the opening lies a ring of faces; each way to cut it into triangles, as one does
// with a polygon, is an arrangement: triangles are corners, the cuts between them are new edges.
class Arranger {
 public:
  Arranger(FaceChanges& changes, Opening opening, Parting parting)
      : _Changes(changes), _Opening(std::move(opening)), _Parting(parting) {
    for (const TopoDS_Vertex& vertex : _Opening.vertices) _Within = std::max(_Within, 2 * BRep_Tool::Tolerance(vertex));
  }

  bool GoAround();
  std::optional<Opening> Best();

 private:
  using Triangle = std::array<int, 3>;  // of the ring, rising
  using Triangles = std::vector<Triangle>;

  int Count() const { return int(_Opening.faces.size()); }
  int Face(int side) const { return _Opening.faces[side]; }
  const Sheet& SheetOf(int side) { return _Changes.SheetOf(Face(side)); }
  gp_Pnt2d HintOf(int side) { return _Changes.HintAt(Face(side), _Opening.spokes[side].at); }
  SheetNear Near(int side) { return {&SheetOf(side), HintOf(side)}; }
  gp_Pnt Middle() const;
  gp_Pnt MiddleOf(const std::set<int>& spokes) const;  // of where they end

  std::vector<Triangles> CutsOf(int first, int last) const;
  bool StayOne(int a, int b);
  bool AreOne(int a, int b);
  double WithinOf(const Triangle& triangle);
  int SpokeBetween(int a, int b) const;
  std::optional<gp_Pnt> PointOnSpoke(int spoke, double away);
  const std::optional<gp_Pnt>& FarEndOf(int spoke);
  std::vector<CurvePiece> SeamsThrough(int side, const gp_Pnt& point);
  std::optional<gp_Pnt> MeetAt(const Triangle& triangle);
  gp_Pnt OnContactOf(const int (&pair)[2], int other, const gp_Pnt& place);
  const std::optional<gp_Pnt>& CornerAt(const Triangle& triangle);
  std::optional<std::vector<gp_Pnt>> PlacesOf(const Triangles& triangles);
  std::optional<Opening> Arrange(const Triangles& triangles);
  void MakeBridge(Opening::Bridge& bridge, const Opening& opening);
  bool MakeBridges(Opening& opening);
  double HeightOf(const Opening& opening) const;
  size_t BestOf(const std::vector<Opening>& found) const;
  void AdmitGap(const TopoDS_Edge& edge, const CurvePiece& piece, const int (&sides)[2]);
  std::vector<gp_Pnt> PlacesAlong(const Opening& opening, int spoke, int side);
  bool IsSimple(const Opening& opening, int side);
  bool IsTurned(const Opening& opening, const Opening::Bridge& bridge);

  FaceChanges& _Changes;
  Opening _Opening;
  Parting _Parting;
  double _Within = MEETS;  // corners need not be more exact than those that they come from
  double _Narrow = 0;      // borders that run back along themselves so closely are none
  std::map<Triangle, std::optional<gp_Pnt>> _Met;
  std::map<std::pair<int, int>, bool> _One;
  std::map<std::pair<int, double>, std::optional<gp_Pnt>> _OnSpokes;
  std::map<int, std::optional<gp_Pnt>> _FarEnds;
};

gp_Pnt Arranger::Middle() const {
  gp_XYZ sum;
  for (const TopoDS_Vertex& vertex : _Opening.vertices) sum += BRep_Tool::Pnt(vertex).XYZ();
  return sum / double(_Opening.vertices.size());
}

gp_Pnt Arranger::MiddleOf(const std::set<int>& spokes) const {
  gp_XYZ sum;
  for (const int spoke : spokes) sum += BRep_Tool::Pnt(_Opening.spokes[spoke].at).XYZ();
  return sum / double(spokes.size());
}

// False where the faces around form no simple ring.
bool Arranger::GoAround() {
  const FaceGraph& graph = _Changes.graph;
  size_t leading = 0;
  int link = -1;
  TopoDS_Vertex at;
  for (const TopoDS_Vertex& vertex : _Opening.vertices)
    for (int each : graph.LinksAt(vertex)) {
      if (_Opening.gone.contains(each)) continue;
      if (_Changes.Link(each).second < 0 || _Changes.Link(each).crowded) return false;
      leading++, link = each, at = vertex;
    }
  if (leading < 3 || leading > MOST_FACES) return false;
  const int first = link;
  int face = _Changes.Link(link).first;
  do {
    _Opening.spokes.push_back({link, at});
    _Opening.faces.push_back(face);
    if (_Opening.spokes.size() > leading) return false;
    while (true) {
      int next = -1;
      for (int each : graph.LinksAt(at)) {
        if (each == link || !_Changes.Bounds(each, face)) continue;
        if (next >= 0) return false;  // the face comes here more than once
        next = each;
      }
      if (next < 0) return false;
      link = next;
      if (!_Opening.gone.contains(link)) break;
      at = _Changes.EndsOf(link)[1 - _Changes.EndAt(link, at)];
    }
    face = graph.Across(link, face);
  } while (link != first);
  return _Opening.spokes.size() == leading;
}

// All ways to cut the part of the ring from one face to another into triangles.
std::vector<Arranger::Triangles> Arranger::CutsOf(int first, int last) const {
  if (last - first < 2) return {{}};
  std::vector<Triangles> cuts;
  for (int tip = first + 1; tip < last; tip++)
    for (const Triangles& left : CutsOf(first, tip))
      for (const Triangles& right : CutsOf(tip, last)) {
        cuts.push_back(left);
        cuts.back().insert(cuts.back().end(), right.begin(), right.end());
        cuts.back().push_back({first, tip, last});
      }
  return cuts;
}

// Whether two faces that each follow others, such as the pieces of a round, are still on one surface.
bool Arranger::StayOne(int a, int b) {
  if (!OnSameSurface(_Changes.graph.Face(Face(a)), _Changes.graph.Face(Face(b)))) return false;
  return std::ranges::all_of(_Changes.graph.LinksOf(Face(a)), [&](int link) {
    const gp_Pnt place = _Changes.CarriedPoint(link, Face(a), 0.5);
    return std::abs(SheetOf(b).FootOf(place, HintOf(b)).distance) < Precision::Confusion();
  });
}

// Whether two faces lie on one surface after the changes.
bool Arranger::AreOne(int a, int b) {
  const auto [found, isNew] = _One.try_emplace({std::min(a, b), std::max(a, b)});
  if (!isNew) return found->second;
  const FaceChange *first = _Changes.Of(Face(a)), *second = _Changes.Of(Face(b));
  const bool goTogether = (!first && !second) || (first && second && first->motion && first->motion == second->motion);
  return found->second = _Changes.SupportOf(Face(a)) == _Changes.SupportOf(Face(b)) ||
                         (goTogether && OnSameSurface(_Changes.graph.Face(Face(a)), _Changes.graph.Face(Face(b)))) ||
                         (first && second && StayOne(a, b));
}

// The edge that parts two neighbours of the ring, else -1.
int Arranger::SpokeBetween(int a, int b) const {
  if (a > b) std::swap(a, b);
  return b == a + 1 ? b : a == 0 && b == Count() - 1 ? 0 : -1;
}

// Where an edge runs after the changes, at a share of its length away from the opening.
std::optional<gp_Pnt> Arranger::PointOnSpoke(int spoke, double away) {
  const auto [found, isNew] = _OnSpokes.try_emplace({spoke, away});
  if (!isNew) return found->second;
  const int link = _Opening.spokes[spoke].link;
  const double fraction = std::abs(_Changes.EndAt(link, _Opening.spokes[spoke].at) - away);
  const auto [first, second] = _Changes.SidesOf(link);
  const int leader = _Changes.Of(first) ? first : second;
  const gp_Pnt guess = _Changes.Carry(leader, _Changes.OldPoint(link, fraction))
                           .Translated(_Changes.PastContact(link, leader, fraction));
  if (_Changes.IsSmooth(link) && !_Changes.IsLoose(link)) {
    const CurvePiece guide = TouchingCurve(_Changes, link);
    return found->second = MeetingPoint(guess, {}, {&guide}, _Within);
  }
  return found->second = MeetingPoint(
             guess, {_Changes.Near(link, first, fraction), _Changes.Near(link, second, fraction)}, {}, _Within);
}

// Where an edge between flat faces ends after the changes, when the faces there still meet: its other end may move far
// less than this one.
const std::optional<gp_Pnt>& Arranger::FarEndOf(int spoke) {
  const auto [found, isNew] = _FarEnds.try_emplace(spoke);
  std::optional<gp_Pnt>& place = found->second;
  if (!isNew) return place;
  const int link = _Opening.spokes[spoke].link;
  const TopoDS_Vertex end = _Changes.EndsOf(link)[1 - _Changes.EndAt(link, _Opening.spokes[spoke].at)];
  const auto isFlat = [&](int face) { return _Changes.SheetOf(face).Type() == GeomAbs_Plane; };
  if (_Opening.Holds(end) || !std::ranges::all_of(_Changes.SidesOf(link), isFlat)) return place;
  std::set<int> faces;
  for (int each : _Changes.graph.LinksAt(end))
    for (int face : _Changes.SidesOf(each)) faces.insert(face);
  std::vector<SheetNear> sheets;
  for (int face : faces) sheets.push_back({&_Changes.SheetOf(face), _Changes.HintAt(face, end)});
  return place = MeetingPoint(BRep_Tool::Pnt(end), sheets, {}, _Within);
}

// Two pieces of one surface can meet anywhere on it; on a round one along it or across, so that they can be merged.
std::vector<CurvePiece> Arranger::SeamsThrough(int side, const gp_Pnt& point) {
  const Sheet& sheet = SheetOf(side);
  if (!sheet.Adaptor().IsUPeriodic()) return {};
  const gp_Pnt2d at = sheet.FootOf(point, HintOf(side)).parameter;
  return {{sheet.Surface()->UIso(at.X())}, {sheet.Surface()->VIso(at.Y())}};
}

// How far beside its faces a new corner may lie: as far as the old ones do. Their tolerance says less, as it also
// covers rough edges, and flat faces that run side by side just miss each other everywhere.
double Arranger::WithinOf(const Triangle& triangle) {
  if (!std::ranges::all_of(triangle, [&](int side) { return SheetOf(side).Type() == GeomAbs_Plane; })) return _Within;
  double off = 0;
  for (const int side : triangle)
    for (const TopoDS_Vertex& vertex : _Opening.vertices)
      if (std::ranges::any_of(_Changes.graph.LinksAt(vertex),
                              [&](int link) { return _Changes.Bounds(link, Face(side)); }))
        off = std::max(off,
                       std::abs(_Changes.OldSheetOf(Face(side)).FootOf(BRep_Tool::Pnt(vertex), HintOf(side)).distance));
  return std::clamp(2 * off, MEETS, _Within);
}

// Surfaces can meet in several places. The right one is near, and on the side from which the edges come.
std::optional<gp_Pnt> Arranger::MeetAt(const Triangle& triangle) {
  std::vector<CurvePiece> guides;
  std::set<int> guided, own;
  bool slides = false;  // on a seam between two pieces of one surface
  for (int i = 0; i < 3; i++) {
    const int a = triangle[i], b = triangle[(i + 1) % 3], spoke = SpokeBetween(a, b);
    if (spoke < 0) continue;
    own.insert(spoke);
    slides = slides || AreOne(a, b);
    const int link = _Opening.spokes[spoke].link;
    if (!_Changes.IsSmooth(link) || _Changes.IsLoose(link)) continue;
    guides.push_back(TouchingCurve(_Changes, link));
    guided.insert({a, b});
  }
  std::vector<SheetNear> sheets;
  for (int side : triangle)
    if (!guided.contains(side)) sheets.push_back(Near(side));
  std::vector<const CurvePiece*> curves;
  for (const CurvePiece& guide : guides) curves.push_back(&guide);

  // Both ends of a seam may be in one opening, as where half of a border around a bore vanishes.
  const gp_Pnt middle = slides ? MiddleOf(own) : Middle();
  std::vector<gp_Pnt> beside;
  for (int spoke : own)
    for (double away : {0.05, 0.2})
      if (const auto point = PointOnSpoke(spoke, away)) beside.push_back(*point);
  std::optional<gp_Pnt> best;
  double least = RealLast();
  const double within = WithinOf(triangle);
  const auto look = [&](const gp_Pnt& start) {
    const std::optional<gp_Pnt> met = MeetingPoint(start, sheets, curves, within);
    if (!met) return;
    double far = met->Distance(middle);
    if (!slides)
      for (const gp_Pnt& point : beside) far += met->Distance(point) / double(beside.size());
    if (far < least - SAME_PLACE) best = met, least = far;
  };
  look(middle);
  // Where a seam runs along the surface that it is to meet, as that of a shaft that touches a wall, the way shows only
  // farther on.
  if (!slides || !best) std::ranges::for_each(beside, look);
  return best;
}

const std::optional<gp_Pnt>& Arranger::CornerAt(const Triangle& triangle) {
  const auto [found, isNew] = _Met.try_emplace(triangle);
  if (isNew) found->second = OrNone([&] { return MeetAt(triangle); });
  return found->second;
}

// Where a smooth edge joins one of two pieces to a third face: the nearest place on that.
gp_Pnt Arranger::OnContactOf(const int (&pair)[2], int other, const gp_Pnt& place) {
  for (const int side : pair) {
    const int spoke = SpokeBetween(side, other);
    if (spoke < 0 || !_Changes.IsSmooth(_Opening.spokes[spoke].link) || _Changes.IsLoose(_Opening.spokes[spoke].link))
      continue;
    const CurvePiece guide = TouchingCurve(_Changes, _Opening.spokes[spoke].link);
    if (const auto on = MeetingPoint(place, {}, {&guide}, _Within)) return *on;
  }
  return place;
}

// The corners of an arrangement. Where two pieces of one surface meet, the corner takes the place of the next one if
// it can.
std::optional<std::vector<gp_Pnt>> Arranger::PlacesOf(const Triangles& triangles) {
  std::vector<std::optional<gp_Pnt>> places(triangles.size());
  std::vector<size_t> open;
  for (size_t i = 0; i < triangles.size(); i++) {
    const auto [a, b, c] = triangles[i];
    const bool isOpen = (AreOne(a, b) && SpokeBetween(a, b) < 0) || (AreOne(b, c) && SpokeBetween(b, c) < 0) ||
                        (AreOne(a, c) && SpokeBetween(a, c) < 0);
    if (isOpen)
      open.push_back(i);
    else if (!(places[i] = CornerAt(triangles[i])))
      return {};
  }
  for (size_t i : open) {
    int pair[2] = {-1, -1}, other = -1;
    for (int at : {0, 1, 2}) {
      const int a = triangles[i][at], b = triangles[i][(at + 1) % 3];
      if (pair[0] < 0 && AreOne(a, b) && SpokeBetween(a, b) < 0)
        pair[0] = a, pair[1] = b, other = triangles[i][(at + 2) % 3];
    }
    gp_Pnt through = Middle();
    for (size_t next = 0; next < triangles.size(); next++) {
      const auto has = [&](int side) { return std::ranges::find(triangles[next], side) != triangles[next].end(); };
      if (next != i && has(pair[0]) && has(pair[1]) && places[next]) through = *places[next];
    }
    // Near a line of contact all is near to both: the corner lies on it.
    const gp_Pnt near = OnContactOf(pair, other, through);
    if (std::abs(SheetOf(other).FootOf(near, HintOf(other)).distance) < _Within &&
        std::abs(SheetOf(pair[0]).FootOf(near, HintOf(pair[0])).distance) < _Within) {
      places[i] = near;
      continue;
    }
    const std::vector<CurvePiece> seams = SeamsThrough(pair[0], through);
    std::vector<gp_Pnt> starts = {through};  // where the seam runs along the other face, the way there shows farther on
    for (int side : pair)
      if (const int spoke = SpokeBetween(side, other); spoke >= 0)
        if (const auto point = PointOnSpoke(spoke, 0.2)) starts.push_back(*point);
    for (const gp_Pnt& start : seams.empty() ? starts : std::vector<gp_Pnt>())
      if (!places[i]) places[i] = MeetingPoint(start, {Near(pair[0]), Near(other)}, {}, _Within);
    for (const CurvePiece& seam : seams)
      for (const gp_Pnt& start : starts)
        if (!places[i]) places[i] = MeetingPoint(start, {Near(other)}, {&seam}, _Within);
    if (!places[i]) return {};
  }
  std::vector<gp_Pnt> points;
  for (const auto& place : places) points.push_back(*place);
  return points;
}

// A flat face has no image of the edge that would show how far this lies beside it.
void Arranger::AdmitGap(const TopoDS_Edge& edge, const CurvePiece& piece, const int (&sides)[2]) {
  double gap = 0;
  for (const int side : sides)
    for (const double share : {0., 0.5, 1.}) {
      const gp_Pnt point = piece.curve->Value(piece.first + share * (piece.last - piece.first));
      gap = std::max(gap, std::abs(SheetOf(side).FootNear(point, HintOf(side)).distance));
    }
  if (gap < Precision::Confusion()) return;
  if (gap > LengthTolerance) throw KernelFailure("An edge strays from its face.", {edge});
  BRep_Builder().UpdateEdge(edge, 1.01 * gap);
  for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) BRep_Builder().UpdateVertex(end, 2 * gap);
}

void Arranger::MakeBridge(Opening::Bridge& bridge, const Opening& opening) {
  const Corner &start = opening.corners[bridge.from], &end = opening.corners[bridge.to];
  const auto [a, b] = bridge.sides;
  bridge.onOne = AreOne(a, b);
  std::vector<SheetNear> between = {Near(a)};
  if (!bridge.onOne) between.push_back(Near(b));
  const gp_Vec chord(start.point, end.point);
  const auto guess = [&](double share) { return start.point.Translated(chord * share); };
  const auto meeting = [&](double share) {  // faces that hardly cross may do so far off
    std::optional<gp_Pnt> met = MeetingPoint(guess(share), between, {});
    return met && met->Distance(guess(share)) < chord.Magnitude() ? met : std::nullopt;
  };
  // A curve that jumps to and fro between where they meet and the way straight on would take seconds.
  const bool theyMeet = meeting(0.25) || meeting(0.5) || meeting(0.75);
  const auto at = [&](double share) { return (theyMeet ? meeting(share) : std::nullopt).value_or(guess(share)); };
  const CurvePiece piece = CurveThrough(at);
  bridge.edge = EdgeBetween(piece, start, end);
  for (int side : bridge.sides) {
    if (SheetOf(side).Type() == GeomAbs_Plane) continue;
    // As it runs around the face.
    const int next = (side + 1) % Count();
    const bool arrives = Arrives(_Changes, opening.spokes[side], Face(side));
    Way way;
    FindWay(opening.bridges, opening.spokes[arrives ? side : next].corner, opening.spokes[arrives ? next : side].corner,
            -1, way);
    bool forward = true;
    for (const auto& [index, along] : way)
      if (&opening.bridges[index] == &bridge) forward = along;
    const Support& support = _Changes.SupportOf(Face(side));
    AddImage(TopoDS::Edge(bridge.edge.Oriented(forward ? TopAbs_FORWARD : TopAbs_REVERSED)),
             ImageOn(SheetOf(side), piece, HintOf(side)), support.surface, support.location);
  }
  AdmitDeviation(bridge.edge);
  AdmitGap(bridge.edge, piece, bridge.sides);
}

bool Cross(const gp_Pnt2d& a, const gp_Pnt2d& b, const gp_Pnt2d& c, const gp_Pnt2d& d) {
  const auto side = [](const gp_Pnt2d& from, const gp_Pnt2d& to, const gp_Pnt2d& point) {
    return gp_Vec2d(from, to).Crossed(gp_Vec2d(from, point));
  };
  return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

// Or whether it turns back along itself.
bool CrossesItself(const std::vector<gp_Pnt2d>& border, double mostNarrow) {
  for (size_t i = 0; i + 1 < border.size(); i++) {
    for (size_t j = i + 2; j + 1 < border.size(); j++)
      if (Cross(border[i], border[i + 1], border[j], border[j + 1])) return true;
    if (i + 2 >= border.size()) continue;
    const gp_Vec2d in(border[i], border[i + 1]), out(border[i + 1], border[i + 2]);
    const double narrow = std::max(1e-6 * std::min(in.Magnitude(), out.Magnitude()), mostNarrow);
    if (in.Dot(out) < 0 && std::abs(in.Crossed(out)) < narrow * std::max(in.Magnitude(), out.Magnitude())) return true;
  }
  return false;
}

// Places along a spoke, towards its new corner, as the border of a face runs there. None where the way does not show.
std::vector<gp_Pnt> Arranger::PlacesAlong(const Opening& opening, int spoke, int side) {
  constexpr double STRAIGHT = 0.01;
  const auto& [link, at, corner] = opening.spokes[spoke];
  const gp_Pnt& from = opening.corners[corner].point;
  if (const std::optional<gp_Pnt>& end = FarEndOf(spoke)) {
    const gp_Vec before(BRep_Tool::Pnt(at), BRep_Tool::Pnt(_Changes.EndsOf(link)[1 - _Changes.EndAt(link, at)]));
    if (gp_Vec(from, *end).Dot(before) > 3 * _Within * before.Magnitude()) return {*end};
  }
  // Seen from the first corner of the side, what lies farther around a cylinder folds back.
  const auto isAround = [&](const gp_Pnt& point) {
    if (SheetOf(side).Type() != GeomAbs_Cylinder) return false;
    const gp_Pnt& first = opening.corners[opening.spokes[side].corner].point;
    return SheetOf(side).FootOf(first, HintOf(side)).normal.Angle(SheetOf(side).FootOf(point, HintOf(side)).normal) >
           std::numbers::pi / 3;
  };
  // Where the corner has come farther than half of a straight edge, the way there shows beyond.
  const auto middle = PointOnSpoke(spoke, 0.5), beyond = PointOnSpoke(spoke, 0.9);
  const auto runsOn = [&](const gp_Vec& way) { return way.Angle({*middle, *beyond}) < STRAIGHT; };
  const bool isFar = middle && beyond && from.Distance(*middle) > _Within && from.Distance(*beyond) > _Within &&
                     middle->Distance(*beyond) > _Within && runsOn({*middle, from}) && runsOn({from, *beyond});
  std::vector<gp_Pnt> places;
  for (double away : {isFar ? 0.9 : 0.5, 0.3, 0.15, 0.07, 0.03, 0.01, 0.003, 0.001}) {
    const auto point = PointOnSpoke(spoke, away);
    if (!point || (places.empty() && away > 0.001 && isAround(*point))) continue;
    if (!places.empty() && from.Distance(*point) < 3 * _Within) break;  // too near to tell where it leads
    if (!places.empty() && gp_Vec(from, *point).Dot(gp_Vec(from, places.front())) <= 0) break;  // before its start
    places.push_back(*point);
  }
  return places;
}

// Whether the border of a face, coming in along one edge and leaving along another, does not cross itself on the way.
bool Arranger::IsSimple(const Opening& opening, int side) {
  const int next = (side + 1) % Count();
  Way way;
  if (!FindWay(opening.bridges, opening.spokes[side].corner, opening.spokes[next].corner, -1, way)) return false;
  if (way.empty()) return true;
  std::vector<gp_Pnt> border = PlacesAlong(opening, side, side);
  if (border.empty()) return false;
  const gp_Pnt& origin = opening.corners[opening.spokes[side].corner].point;
  border.push_back(origin);
  for (const auto& [index, forward] : way) {
    const Opening::Bridge& bridge = opening.bridges[index];
    border.push_back(opening.corners[forward ? bridge.to : bridge.from].point);
  }
  const std::vector<gp_Pnt> leaving = PlacesAlong(opening, next, side);
  if (leaving.empty()) return false;
  border.insert(border.end(), leaving.rbegin(), leaving.rend());

  const gp_Ax2 frame(origin, SheetOf(side).FootOf(origin, HintOf(side)).normal);
  std::vector<gp_Pnt2d> flat;
  for (const gp_Pnt& point : border) {
    const gp_Vec to(origin, point);
    flat.emplace_back(to.Dot(frame.XDirection()), to.Dot(frame.YDirection()));
  }
  return !CrossesItself(flat, _Narrow);
}

// Whether a gone edge would come back the other way round, perhaps between other pieces of the same surfaces.
bool Arranger::IsTurned(const Opening& opening, const Opening::Bridge& bridge) {
  const auto liesOn = [&](int face, int side) {
    const auto own = std::ranges::find(_Opening.faces, face);
    return own != _Opening.faces.end() && AreOne(int(own - _Opening.faces.begin()), side);
  };
  const auto startOf = [&](int corner) {  // of the edges that lead away from there now
    gp_XYZ sum;
    int count = 0;
    for (const Opening::Spoke& spoke : opening.spokes)
      if (spoke.corner == corner) sum += BRep_Tool::Pnt(spoke.at).XYZ(), count++;
    return gp_Pnt(count > 0 ? sum / count : opening.corners[corner].point.XYZ());
  };
  const auto [a, b] = bridge.sides;
  for (int link : opening.gone) {
    const auto [first, second] = _Changes.SidesOf(link);
    if (!(liesOn(first, a) && liesOn(second, b)) && !(liesOn(first, b) && liesOn(second, a))) continue;
    const gp_Vec before(startOf(bridge.from), startOf(bridge.to));
    return before.Dot(gp_Vec(opening.corners[bridge.from].point, opening.corners[bridge.to].point)) <= 0;
  }
  return false;
}

std::optional<Opening> Arranger::Arrange(const Triangles& triangles) {
  const auto places = PlacesOf(triangles);
  if (!places) return {};
  Opening opening = _Opening;
  double near = SPECK;
  for (const TopoDS_Vertex& vertex : _Opening.vertices)
    near = std::clamp(2 * BRep_Tool::Tolerance(vertex), near, LARGEST_SPECK);
  std::vector<int> cornerOf(triangles.size());
  for (size_t i = 0; i < triangles.size(); i++) {
    int corner = 0;
    while (corner < int(opening.corners.size()) && opening.corners[corner].point.Distance((*places)[i]) > near)
      corner++;
    if (corner == int(opening.corners.size())) opening.corners.push_back(NewCorner((*places)[i]));
    cornerOf[i] = corner;
  }
  std::map<std::pair<int, int>, int> sides;  // of the triangles, with the first one that has them
  for (size_t i = 0; i < triangles.size(); i++) {
    const auto [a, b, c] = triangles[i];
    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {a, c}}) {
      if (const int spoke = SpokeBetween(from, to); spoke >= 0) {
        opening.spokes[spoke].corner = cornerOf[i];
        continue;
      }
      const auto [known, isNew] = sides.try_emplace({from, to}, cornerOf[i]);
      if (!isNew && known->second != cornerOf[i])
        opening.bridges.push_back({{}, known->second, cornerOf[i], {from, to}});
    }
  }
  // Corners that fell together must not close a circle.
  if (opening.bridges.size() + 1 != opening.corners.size()) return {};
  if (_Parting == Parting::WhereverTheyGo) return opening;
  for (const Opening::Bridge& bridge : opening.bridges)
    if (IsTurned(opening, bridge)) return {};
  for (int side = 0; side < Count(); side++)
    if (!IsSimple(opening, side)) return {};
  return opening;
}

// False where their sides do not meet between the corners.
bool Arranger::MakeBridges(Opening& opening) {
  return OrNone([&] {
    for (Opening::Bridge& bridge : opening.bridges) MakeBridge(bridge, opening);
    return true;
  });
}

// How far out of the material the new edges of an opening lie.
double Arranger::HeightOf(const Opening& opening) const {
  gp_XYZ outwards, middle;
  for (int face : _Opening.faces) outwards += OutwardNormal(_Changes.graph.Face(face), Middle()).XYZ();
  for (const Opening::Bridge& bridge : opening.bridges)
    middle += (opening.corners[bridge.from].point.XYZ() + opening.corners[bridge.to].point.XYZ()) / 2;
  return middle.Dot(outwards);
}

// The one with the shortest new edges. Where four faces met in a point, there may be two ways to part them, neither of
// which leads far. Then each wall goes on up to the wider bevel: that adds no material in a corner that is hollow on
// the whole, and takes none away from one that bulges.
size_t Arranger::BestOf(const std::vector<Opening>& found) const {
  constexpr double FAR = 4;  // times the shorter way
  std::vector<double> lengths;
  for (const Opening& opening : found) {
    lengths.push_back(0);
    for (const Opening::Bridge& bridge : opening.bridges)
      lengths.back() += opening.corners[bridge.from].point.Distance(opening.corners[bridge.to].point);
  }
  const auto partsOnce = [](const Opening& opening) { return opening.bridges.size() == 1; };
  if (Count() == 4 && _Opening.gone.empty() && found.size() == 2 && std::ranges::all_of(found, partsOnce) &&
      std::ranges::max(lengths) < FAR * std::ranges::min(lengths)) {
    double bulge = 0;
    for (const Opening::Spoke& spoke : _Opening.spokes) bulge += BendAt(_Changes.graph, spoke.link);
    return (HeightOf(found[1]) - HeightOf(found[0])) * bulge > 0 ? 1 : 0;
  }
  size_t best = 0;
  for (size_t i = 1; i < found.size(); i++)
    if (lengths[i] < lengths[best] - SAME_PLACE) best = i;
  return best;
}

// The best of those that can be made.
std::optional<Opening> Arranger::Best() {
  for (const double narrow : {_Within, 0.}) {  // slivers may be narrower than rough corners
    _Narrow = narrow;
    std::vector<Opening> found;
    for (const Triangles& triangles : CutsOf(0, Count() - 1))
      if (std::optional<Opening> opening = Arrange(triangles)) found.push_back(std::move(*opening));
    while (!found.empty()) {
      const auto best = found.begin() + long(BestOf(found));
      if (MakeBridges(*best)) return std::move(*best);
      found.erase(best);
    }
  }
  return {};
}

}  // namespace

bool Opening::Holds(const TopoDS_Shape& vertex) const {
  return HasCell(vertices, vertex);
}

const Corner& Opening::CornerOf(int link) const {
  const auto found = std::ranges::find(spokes, link, &Spoke::link);
  return corners[found == spokes.end() ? 0 : found->corner];
}

std::vector<TopoDS_Edge> Opening::BordersAfter(const FaceChanges& changes, const TopoDS_Edge& before, int face) const {
  const int link = changes.graph.FindLink(before), count = int(faces.size());
  std::vector<TopoDS_Edge> borders;
  for (int side = 0; side < count; side++) {
    const int next = (side + 1) % count;
    if (faces[side] != face || (spokes[side].link != link && spokes[next].link != link)) continue;
    const int from = spokes[side].link == link ? side : next;
    if (!TopExp::LastVertex(before, true).IsSame(spokes[from].at)) continue;
    Way way;
    FindWay(bridges, spokes[from].corner, spokes[from == side ? next : side].corner, -1, way);
    for (const auto& [index, forward] : way)
      borders.push_back(TopoDS::Edge(bridges[index].edge.Oriented(forward ? TopAbs_FORWARD : TopAbs_REVERSED)));
  }
  return borders;
}

std::optional<Opening> Reopen(FaceChanges& changes, const std::vector<TopoDS_Vertex>& vertices,
                              const std::set<int>& gone, Parting parting) {
  Arranger arranger(changes, {vertices, gone, {}, {}, {}, {}}, parting);
  return arranger.GoAround() ? arranger.Best() : std::nullopt;
}

}  // namespace kernel
