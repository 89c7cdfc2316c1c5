#include "Reintersection.h"

#include <BRepCheck_Analyzer.hxx>

#include "BevelsKernel.h"
#include "BordersKernel.h"
#include "Cells.h"
#include "CollisionKernel.h"
#include "CompanionsKernel.h"
#include "GainKernel.h"
#include "LoftsKernel.h"
#include "NormalFormKernel.h"
#include "ShapeBasics.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "SweepCheckKernel.h"

inline namespace kernel {

std::set<int> Reintersection::WhollyMoved(const std::vector<TopoDS_Face>& moving) const {
  std::set<int> whole;
  if (!IsOpen()) return whole;
  const std::set<int> given = NumbersOf(changes.graph, moving);
  for (const std::vector<int>& piece : PiecesOf(changes.graph))
    if (std::ranges::all_of(piece, [&](int face) { return given.contains(face); }))
      whole.insert(piece.begin(), piece.end());
  return whole;
}

// Lets other faces meet at some vertices, also where earlier openings touch these. False when none can.
bool Reintersection::Open(const std::vector<TopoDS_Vertex>& vertices, const std::set<int>& gone,
                          std::set<int>& touched) {
  std::vector<TopoDS_Vertex> all = vertices;
  std::set<int> links = gone;
  std::vector<Opening> others;
  for (const Opening& opening : _Work.openings) {
    if (std::ranges::none_of(vertices, [&](const auto& vertex) { return opening.Holds(vertex); })) {
      others.push_back(opening);
      continue;
    }
    links.insert(opening.gone.begin(), opening.gone.end());
    for (const TopoDS_Vertex& vertex : opening.vertices) AddCell(all, vertex);
  }
  std::set<int> around;
  for (const TopoDS_Vertex& vertex : all)
    for (int link : changes.graph.LinksAt(vertex)) around.insert(link);
  if (std::ranges::any_of(around, [&](int link) { return touched.contains(link); })) return false;
  std::optional<Opening> opening = Reopen(changes, all, links);
  if (!opening) return false;
  touched.insert(around.begin(), around.end());
  others.push_back(std::move(*opening));
  _Work.openings = std::move(others);
  return true;
}

// The same where edges go, with all their corners.
bool Reintersection::Open(const std::set<int>& gone, std::set<int>& touched) {
  std::vector<TopoDS_Vertex> corners;
  for (int link : gone)
    for (const TopoDS_Vertex& end : changes.EndsOf(link)) AddCell(corners, end);
  return Open(corners, gone, touched);
}

// Whether a face that stays is narrow beside the way of its neighbours; less so where nobody can have meant it.
bool Reintersection::IsNarrow(int face) {
  constexpr size_t MOST_EDGES = 4;
  constexpr double SLIVER = 5 * LengthTolerance;
  if (face < 0 || changes.Of(face) || changes.graph.LinksOf(face).size() > MOST_EDGES) return false;
  double longest = 0, way = 0;
  for (int link : changes.graph.LinksOf(face)) {
    longest = std::max(longest, MeasureLength(changes.Link(link).edge).amount);
    for (int side : {changes.Link(link).first, changes.Link(link).second})
      way = std::max(way, changes.OldPoint(link, 0).Distance(changes.Carry(side, changes.OldPoint(link, 0))));
  }
  const double width = AreaOf(changes.graph.Face(face)) / longest;
  return width <= (width < SLIVER ? 0.5 : 0.1) * way;
}

// Lets a face go with all its edges when the faces around it can do without.
bool Reintersection::Swallow(int face, std::set<int>& touched) {
  const std::vector<int>& around = changes.graph.LinksOf(face);
  return Open({around.begin(), around.end()}, touched);
}

// A sliver beside a lost corner.
bool Reintersection::SwallowFaceAt(const TopoDS_Vertex& vertex, std::set<int>& touched) {
  return std::ranges::any_of(changes.graph.FacesAt(vertex),
                             [&](int face) { return IsNarrow(face) && Swallow(face, touched); });
}

// A cut that a bore had left goes as a whole, such as the notch in a rib beside its wall: from one lost corner over the
// seam of the bore to the other, the short way.
bool Reintersection::CloseCutAt(const TopoDS_Vertex& vertex, std::set<int>& touched) {
  const std::vector<TopoDS_Vertex> lost = _Work.LostCorners();
  const auto otherEnd = [&](int link, const TopoDS_Vertex& from) {
    return changes.EndsOf(link)[1 - changes.EndAt(link, from)];
  };
  const auto length = [&](int link) { return MeasureLength(changes.Link(link).edge).amount; };
  std::map<double, std::set<int>> ways;
  for (int first : changes.graph.LinksAt(vertex)) {
    const TopoDS_Vertex seam = otherEnd(first, vertex);
    for (int second : changes.graph.LinksAt(seam)) {
      const FaceGraph::Link& half = changes.Link(first);
      if (second == first || !(changes.Bounds(second, half.first) || changes.Bounds(second, half.second))) continue;
      const TopoDS_Vertex end = otherEnd(second, seam);
      if (!end.IsSame(vertex) && HasCell(lost, end)) ways.insert({length(first) + length(second), {first, second}});
    }
  }
  return !ways.empty() && Open(ways.begin()->second, touched);
}

// The bevels and rounds that go along with something else, up the wall that they run along.
std::set<int> Reintersection::StripsAlong(int wall) {
  std::set<int> strips;
  for (const auto [link, round] : changes.Around(wall))
    if (changes.Of(round) && changes.IsSmooth(link))
      if (!changes.IsFlat(round)) strips.insert(round);
  const auto isWall = [&](const TopoDS_Face& side) { return changes.graph.FindFace(side) == wall; };
  for (const BevelToKeep& bevel : bevels)
    if (std::ranges::any_of(bevel.sides[0], isWall) || std::ranges::any_of(bevel.sides[1], isWall))
      for (const TopoDS_Face& face : bevel.faces) strips.insert(FaceOf(face));
  return strips;
}

// Slopes may begin right at the lower border of a bevel or round: the edges between them lie on the wall below that,
// one after the other from where the wall ends. Those from which the bevel moves away.
std::set<int> Reintersection::EdgesBesideWall(int wall, const TopoDS_Vertex& end) {
  const std::set<int> strips = StripsAlong(wall);
  const auto liesOnWall = [&](int link) {
    return std::ranges::all_of(std::array{0., 0.5, 1.}, [&](double share) {
      const gp_Pnt point = changes.OldPoint(link, share);
      return std::abs(changes.OldSheetOf(wall).FootOf(point, changes.HintAt(wall, end)).distance) < LengthTolerance;
    });
  };
  const auto isLeft = [&](int link, int strip, int slope) {
    const gp_Pnt before = changes.OldPoint(link, 0.5);
    const Sheet::Foot now = changes.SheetOf(wall).FootOf(before, changes.HintAt(wall, end));
    const TopoDS_Face& face = changes.graph.Face(strip);
    const gp_Vec along(changes.OldPoint(link, 0), changes.OldPoint(link, 1)), normal(now.normal);
    const gp_Vec up = along.Crossed(normal), inwards(before, InnerPoint(face));
    // Where the wall has gone, too, it meets the slope elsewhere.
    const gp_Vec down = along.Crossed(OutwardNormal(changes.graph.Face(slope), before));
    const double fall = down.Dot(normal);
    const gp_Pnt top =
        std::abs(fall) < SmoothAngle * down.Magnitude() ? before : before.Translated(down * (-now.distance / fall));
    return gp_Vec(top, changes.CarriedPoint(link, strip, 0.5)).Dot(up) * inwards.Dot(up) > 0;
  };
  std::set<int> edges;
  std::vector<TopoDS_Vertex> corners = {end};
  for (size_t i = 0; i < corners.size() && !strips.empty(); i++)
    for (int link : changes.graph.LinksAt(corners[i])) {
      const auto [first, second] = changes.SidesOf(link);
      const auto [strip, other] = strips.contains(first) ? std::pair(first, second) : std::pair(second, first);
      if (!strips.contains(strip) || strips.contains(other) || changes.Of(other) || other == wall) continue;
      if (OnSameSurface(changes.graph.Face(other), changes.graph.Face(wall))) continue;  // a piece of it is no slope
      if (!liesOnWall(link) || !isLeft(link, strip, other) || !edges.insert(link).second) continue;
      for (const TopoDS_Vertex& next : changes.EndsOf(link)) corners.push_back(next);
    }
  return edges;
}

// When the bevel moves away from the slopes, the wall comes back between them. Where two pieces of a wall end beside
// the same slope, the one that gets farther does.
bool Reintersection::BringWallsBack(const std::vector<TopoDS_Vertex>& lost, std::set<int>& touched) {
  std::vector<std::pair<double, std::set<int>>> ways;
  for (const TopoDS_Vertex& vertex : lost)
    for (int wall : changes.graph.FacesAt(vertex)) {
      const std::set<int> edges = EdgesBesideWall(wall, vertex);
      double length = 0;
      for (int edge : edges) length += MeasureLength(changes.Link(edge).edge).amount;
      if (!edges.empty()) ways.emplace_back(length, edges);
    }
  std::ranges::stable_sort(ways, [](const auto& one, const auto& other) { return one.first > other.first; });
  bool opened = false;
  for (const auto& [length, edges] : ways) opened = Open(edges, touched) || opened;
  return opened;
}

// Whether a gone edge was the foot of a step between two tops that stays lower than anybody sees.
bool Reintersection::IsLowStep(int link) {
  constexpr double Low = 50 * LengthTolerance;
  const auto [first, second] = changes.SidesOf(link);
  if (bool(changes.Of(first)) == bool(changes.Of(second))) return false;
  const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
  return _Work.CornerOf(link, ends[0]).point.Distance(_Work.CornerOf(link, ends[1]).point) < Low;
}

// Two tops that run side by side along a moved face may change places in height as it passes the step between them. The
// wall there should go on and look the other way. Where it cannot, one of the tops ends at the other all along the
// face: the one with less to lose, or else the lower one.
bool Reintersection::LetTopRunOn(int link, std::set<int>& touched) {
  if (!IsLowStep(link)) return false;
  const auto [first, second] = changes.SidesOf(link);
  const auto [moved, step] = changes.Of(first) ? std::pair(first, second) : std::pair(second, first);
  std::map<double, int> borders;
  for (const TopoDS_Vertex& end : changes.EndsOf(link)) {
    const std::vector<int> around = changes.graph.LinksAt(end);
    const bool isHigher = std::ranges::any_of(around, [&](int next) {
      return next != link && changes.Bounds(next, step) && KindOfEdge(changes.graph, next) == EdgeKind::Convex;
    });
    for (const int next : around)
      if (next != link && changes.Bounds(next, moved))
        borders.emplace(MeasureLength(changes.Link(next).edge).amount + (isHigher ? LengthTolerance : 0), next);
  }
  return std::ranges::any_of(borders, [&](const auto& each) { return Open({link, each.second}, touched); });
}

// Edges that shrank to nothing side by side where a seam divides a plane: one alone leaves no room for the others.
bool Reintersection::OpenNeighboursTogether(std::set<int>& touched) {
  const auto dividesPlane = [&](int link) {
    const auto [first, second] = changes.SidesOf(link);
    return changes.IsSmooth(link) && changes.IsFlat(first) && changes.IsFlat(second);
  };
  std::set<int> left(_Gone.begin(), _Gone.end());
  bool opened = false;
  while (!left.empty()) {
    std::set<int> together;
    std::vector<int> next = {*left.begin()};
    bool isAtSeam = false;
    while (!next.empty()) {
      const int link = next.back();
      next.pop_back();
      isAtSeam = isAtSeam || dividesPlane(link);
      if (left.erase(link) == 0) continue;
      together.insert(link);
      for (const TopoDS_Vertex& end : changes.EndsOf(link))
        std::ranges::copy(changes.graph.LinksAt(end), std::back_inserter(next));
    }
    if (isAtSeam && together.size() > 1) opened = Open(together, touched) || opened;
  }
  return opened;
}

// Where faces no longer meet, and where edges shrank to nothing: the shortest first, as others may recover with them.
bool Reintersection::OpenCorners() {
  std::set<int> touched;
  const std::vector<TopoDS_Vertex> lost = _Work.LostCorners();
  bool opened = BringWallsBack(lost, touched);
  for (const TopoDS_Vertex& vertex : lost) opened = Open({vertex}, {}, touched) || opened;
  const auto length = [&](int link) { return changes.OldPoint(link, 0).Distance(changes.OldPoint(link, 1)); };
  std::ranges::sort(_Gone, [&](int a, int b) { return length(a) < length(b); });
  for (int link : _Gone) opened = Open({link}, touched) || opened;
  if (opened || OpenNeighboursTogether(touched)) return true;
  for (int link : _Gone) opened = (rules.letsTopsRunOn && LetTopRunOn(link, touched)) || opened;
  if (opened) return true;
  for (const TopoDS_Vertex& vertex : _Work.LostCorners()) opened = CloseCutAt(vertex, touched) || opened;
  if (opened) return true;
  for (int link : _Gone) opened = SwallowFaceAt(changes.EndsOf(link)[0], touched) || opened;
  return opened;
}

// Until all faces meet again.
bool Reintersection::OpenAll() {
  const auto areDone = [&] { return _Gone.empty() && _Work.LostCorners().empty(); };
  for (int round = 0; round < 8 && !areDone() && OpenCorners(); round++) _Gone = _Work.Reshape();
  return areDone();
}

// Another arrangement from the start: `open` lets some corners go together, the others follow as they have to.
bool Reintersection::SettlesWith(const std::function<bool()>& open) {
  std::vector<Opening> before;
  std::swap(before, _Work.openings);
  const bool opened = open();
  if (opened) {
    _Gone = _Work.Reshape();
    if (Settles()) return true;
  }
  std::swap(before, _Work.openings);
  if (!opened) return false;
  _Gone = _Work.Reshape();
  if (_Gone.empty() && _Work.LostCorners().empty()) RunsThroughItself();  // it tells who is crossed
  return false;
}

// Corners that opened one by one beside a sliver may have left no place for the next ones, or lead its borders through
// each other: then that goes first.
bool Reintersection::SettlesWithoutSlivers(const std::vector<TopoDS_Vertex>& lost) {
  return SettlesWith([&] {
    std::set<int> touched;
    bool swallowed = false;
    for (const TopoDS_Vertex& vertex : lost) swallowed = SwallowFaceAt(vertex, touched) || swallowed;
    return swallowed;
  });
}

// An edge beside a lost corner that is shorter than the way of its faces has gone with it, though its other end may
// still find a place.
bool Reintersection::SettlesWithoutSpecks(const std::vector<TopoDS_Vertex>& lost) {
  const auto isSpeck = [&](int link) {
    const gp_Pnt start = changes.OldPoint(link, 0);
    const double length = start.Distance(changes.OldPoint(link, 1));
    return std::ranges::any_of(changes.SidesOf(link),
                               [&](int side) { return length < start.Distance(changes.Carry(side, start)); });
  };
  return SettlesWith([&] {
    std::set<int> touched;
    bool opened = false;
    for (const TopoDS_Vertex& vertex : lost) {
      std::set<int> specks;
      std::ranges::copy_if(changes.graph.LinksAt(vertex), std::inserter(specks, specks.end()), isSpeck);
      opened = (!specks.empty() && Open(specks, touched)) || opened;
    }
    return opened;
  });
}

// Whether a face has been carried off as a whole. Then its borders lie to each other as they did, however roughly.
bool Reintersection::IsCarriedWhole(int face) {
  constexpr double SAME = LengthTolerance / 10;
  const FaceChange* change = changes.Of(face);
  return change && change->motion && std::ranges::all_of(changes.graph.LinksOf(face), [&](int link) {
           const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
           return std::ranges::all_of(ends, [&](const TopoDS_Vertex& end) {
             const gp_Pnt carried = BRep_Tool::Pnt(end).Transformed(*change->motion);
             return _Work.CornerOf(link, end).point.Distance(carried) < SAME;
           });
         });
}

// Whether an edge is gone, but not the place where its faces cross: a bore that came out of a top in the mouth of a
// groove has left its rim now, and still opens into the groove.
bool Reintersection::LosesCrossing() {
  const auto isInside = [&](int face, const gp_Pnt& point) {
    const TopoDS_Shape* next = _Work.Next().Seek(changes.graph.Face(face));
    return next && !next->IsNull() && LocateInFace(TopoDS::Face(*next), point) < 0;
  };
  for (TopTools_DataMapOfShapeShape::Iterator it(_Work.Next()); it.More(); it.Next()) {
    if (it.Key().ShapeType() != TopAbs_EDGE || !it.Value().IsNull()) continue;
    const int link = changes.graph.FindLink(TopoDS::Edge(it.Key()));
    if (link < 0) continue;
    const auto [first, second] = changes.SidesOf(link);
    if (changes.Of(first) || changes.Of(second)) continue;
    const gp_Pnt middle = MiddlePoint(TopoDS::Edge(it.Key()));
    if (isInside(first, middle) && isInside(second, middle)) return true;
  }
  return false;
}

bool Reintersection::RunsThroughItself() {
  const std::map<int, Bnd_Box> regions = ChangedRegions(changes.graph, _Work.Next(), _Work.Rebuilt());
  const RoughBoxes boxes;
  for (int face : _Work.Rebuilt()) {
    std::vector<TopoDS_Edge> changed;
    for (int link : changes.graph.LinksOf(face))
      if (const TopoDS_Shape* next = _Work.Next().Seek(changes.Link(link).edge); next && !next->IsNull())
        changed.push_back(TopoDS::Edge(*next));
    const TopoDS_Face& next = TopoDS::Face(_Work.Next().Find(changes.graph.Face(face)));
    if (next.IsNull() || _Work.crossed.contains(face) || IsCarriedWhole(face)) continue;
    if (BordersCross(next, changed, regions.at(face), boxes)) _Work.crossed.insert(face);
  }
  return !_Work.crossed.empty() || LosesCrossing() || FacesCollide(changes.graph, _Work.Next(), regions, boxes);
}

// A face that ran on almost smoothly into its neighbour may have left it altogether: then that one follows, and with it
// what continues the border between them, as around the rim of a lid whose walls lean a little.
bool Reintersection::HoldNearlySmooth() {
  std::set<int> links;
  std::vector<TopoDS_Vertex> corners = _Work.LostCorners();
  for (size_t i = 0; i < corners.size(); i++)
    for (int link : changes.graph.LinksAt(corners[i])) {
      const FaceGraph::Link& edge = changes.Link(link);
      if (changes.IsSmooth(link) || bool(changes.Of(edge.first)) == bool(changes.Of(edge.second)) ||
          !changes.IsNearlySmooth(link) || !links.insert(link).second)
        continue;
      for (const TopoDS_Vertex& end : changes.EndsOf(link)) corners.push_back(end);
    }
  for (int link : links) changes.TakeAsSmooth(link);
  return !links.empty();
}

// Pieces of a rough chain of bevels may run on into each other almost smoothly. Each goes its own way with its sides,
// and then they cross anywhere: they are to stay together.
bool Reintersection::HoldBevelsTogether() {
  std::set<int> links;
  for (const int bevel : changes.bevels)
    for (const auto [link, next] : changes.Around(bevel))
      if (changes.bevels.contains(next) && changes.Of(bevel) && changes.Of(next) &&
          (changes.IsFreeForm(bevel) || changes.IsFreeForm(next)) && !changes.IsSmooth(link) &&
          changes.IsNearlySmooth(link))
        links.insert(link);
  for (const int link : links) changes.TakeAsSmooth(link);
  return !links.empty();
}

std::set<int> Reintersection::NearlySmoothPatches() {
  const auto holds = [&](int link) { return !changes.IsSmooth(link) && changes.IsNearlySmooth(link); };
  // A round leads from one side to another; what a flat has cut off a shaft does not.
  const auto leadsOn = [&](int face) {
    const GeomAbs_SurfaceType type = changes.OldSheetOf(face).Type();
    if (type != GeomAbs_Cylinder) return type >= GeomAbs_BezierSurface;
    std::set<int> beside;
    for (const auto [link, next] : changes.Around(face))
      if (changes.IsNearlySmooth(link) && changes.IsFlat(next)) beside.insert(next);
    return beside.size() == 2;
  };
  // What a free form rolls along. Others beside it are further pieces of the same round, which go their own way.
  const auto isSide = [&](int face) { return face >= 0 && changes.OldSheetOf(face).Type() <= GeomAbs_Cone; };
  const auto isBore = [&](int face) { return face >= 0 && changes.OldSheetOf(face).Type() == GeomAbs_Cylinder; };
  std::set<int> patches, rounds, links;
  for (const auto& [face, change] : changes.All())
    for (const auto [link, other] : changes.Around(face)) {
      if (other < 0 || changes.Of(other)) continue;
      if (holds(link) && leadsOn(other)) patches.insert(other);
      if (changes.IsSmooth(link) && changes.OldSheetOf(other).Type() == GeomAbs_Cylinder) rounds.insert(other);
      const bool isFree = changes.IsSmooth(link) && changes.IsFreeForm(other);
      for (int end : isFree || rounds.contains(other) ? changes.graph.LinksOf(other) : std::vector<int>())
        if (const int beside = changes.graph.Across(end, other);
            holds(end) && (isFree ? isSide(beside) : isBore(beside)))
          links.insert(end);  // it rolls along that
    }
  for (int patch : patches)
    for (int link : changes.graph.LinksOf(patch))
      if (holds(link)) links.insert(link);
  for (int corner : RoughCornersBetween(rounds))
    for (int link : changes.graph.LinksOf(corner))
      if (!changes.IsSmooth(link)) links.insert(link);
  return links;
}

// Where two of these or more meet.
std::set<int> Reintersection::RoughCornersBetween(const std::set<int>& rounds) {
  std::map<int, int> sides;
  for (int round : rounds)
    for (int beside : changes.graph.NeighboursOf(round)) sides[beside]++;
  std::set<int> corners;
  for (const auto& [face, count] : sides)
    if (face >= 0 && count > 1 && FillsCorner(changes, face)) corners.insert(face);
  return corners;
}

bool Reintersection::ReachesFreeForms() const {
  const auto isFree = [&](int face) { return changes.IsFreeForm(face); };
  return std::ranges::any_of(changes.All(), [&](const auto& each) {
    return isFree(each.first) || std::ranges::any_of(changes.graph.NeighboursOf(each.first), isFree);
  });
}

bool Reintersection::HoldRoughPatches() {
  constexpr double ROUGH = 11 * std::numbers::pi / 180;
  std::vector<int> links;
  for (int link = 0; link < int(changes.graph.Links().size()); link++) {
    const FaceGraph::Link& edge = changes.Link(link);
    if (edge.second >= 0 && !edge.crowded && (changes.IsFreeForm(edge.first) || changes.IsFreeForm(edge.second)) &&
        !changes.IsSmooth(link) && std::abs(BendAt(changes.graph, link)) < ROUGH)
      links.push_back(link);
  }
  for (const int link : links) changes.TakeAsSmooth(link);
  return !links.empty();
}

bool Reintersection::HoldRoundsBehind() {
  // One that leads on to nothing is no fillet, as the pin of a hinge that touches its wall.
  const auto leadsOn = [&](int round) {
    return round >= 0 && !changes.IsFlat(round) && std::ranges::any_of(changes.graph.LinksOf(round), [&](int link) {
             const int next = changes.graph.Across(link, round);
             return changes.IsNearlySmooth(link) && !OnSameSurface(changes.graph.Face(round), changes.graph.Face(next));
           });
  };
  std::set<int> links;
  for (const auto& [face, change] : changes.All())
    if (change.motion && changes.IsFlat(face))
      for (const int link : changes.graph.LinksOf(face))
        if (changes.IsFolded(link) && leadsOn(changes.graph.Across(link, face))) links.insert(link);
  for (const int link : links) changes.TakeAsSmooth(link);
  return !links.empty();
}

bool Reintersection::MovesFlatFacesOnly() const {
  return std::ranges::all_of(changes.All(),
                             [&](const auto& each) { return each.second.motion && changes.IsFlat(each.first); });
}

// A border between a smooth follower and a missing face has to go with the follower.
bool Reintersection::TakeBordersAlong() {
  std::set<int> links;
  for (const TopoDS_Vertex& lost : _Work.LostCorners())
    for (int link : changes.graph.LinksAt(lost))
      if (changes.Link(link).second < 0 && changes.Of(changes.Link(link).first)) links.insert(link);
  for (int link : links) changes.TakeBorderAlong(link);
  return !links.empty();
}

bool Reintersection::FindsPlace() {
  const std::vector<TopoDS_Vertex> lost = _Work.LostCorners();
  return Settles() || SettlesWithoutSlivers(lost) || SettlesWithoutSpecks(lost);
}

void Reintersection::PlaceNeighbours() {
  if (!rules.isComplete) LetNeighboursFollow(changes, bevels);
  if (rules.leadsLoftsOn && !LeadLoftsOn(changes)) throw KernelFailure("No free form leads to another outline.");
  try {
    _Gone = _Work.Reshape();
  } catch (const KernelFailure&) {
    if (rules.isComplete || !HoldBevelsTogether()) throw;
    LetNeighboursFollow(changes, bevels);
    _Gone = _Work.Reshape();
  }
  if (IsOpen()) {
    if (TakeBordersAlong()) _Gone = _Work.Reshape();
    return;
  }
  while (!rules.isComplete && (HoldNearlySmooth() || (!_Work.LostCorners().empty() &&
                                                      HoldBevelsTogether()))) {  // one after the other, in a chain
    LetNeighboursFollow(changes, bevels);
    _Gone = _Work.Reshape();
  }
}

std::optional<KernelResult> Reintersection::Orderly() {
  if (IsOpen()) {
    if (!_Gone.empty() || !_Work.LostCorners().empty() || RunsThroughItself()) return {};
    return _Work.Result();
  }
  if (!FindsPlace()) return {};
  KernelResult result = _Work.Result();
  if (changes.hasShapedCones && !BRepCheck_Analyzer(result.shape).IsValid()) return {};
  // Pieces of one surface that meet again become one face; two rounds that have come to touch stay two.
  std::vector<TopoDS_Edge> seams;
  const auto areTwoRounds = [&](int one, int other) {
    return !changes.IsFlat(one) && !OnSameSurface(changes.graph.Face(one), changes.graph.Face(other));
  };
  for (const Opening& opening : _Work.openings)
    for (const Opening::Bridge& bridge : opening.bridges)
      if (bridge.onOne && !areTwoRounds(opening.faces[bridge.sides[0]], opening.faces[bridge.sides[1]]))
        seams.push_back(bridge.edge);
  if (!seams.empty()) result.Then(WithoutSeams(result.shape, seams));
  const auto isPlausible = [&](const FacesOfTwo& exchanged) {
    return SweepIsPlausible(_Solid, exchanged, *result.history, changes, false);
  };
  if (_Work.openings.empty()) return isPlausible(_Work.Exchanged()) ? std::optional(result) : std::nullopt;
  const SolidChange change(_Solid, result.shape);
  const bool isGood = isPlausible(change.exchanged) && !FoldsBack(change) &&  // as where a collar gets over a bore
                      (!changes.hasShiftedRounds || FewAreSound(change));
  return isGood ? std::optional(result) : std::nullopt;
}

}  // namespace kernel
