#include "GapKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomProjLib.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>

#include "CrossingKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"

// How it works. Around the gap runs a cycle of regions: the faces beside it, each from one side edge to the next. Side
// edges stand between two regions and end at the gap; they are the first fronts. Every front grows into the gap along
// the curve where its two regions meet. Where the fronts on both sides of a region arrive at one point, that region is
// closed, and its neighbours go on with a new front between them, until two regions are left and their fronts join.
//
// A ring of removed faces has a cycle on either side. It is cut across one of its faces into a single cycle; the cut
// lies on the curve where the regions on its two sides meet, and its vertex disappears again in the end.
namespace {

constexpr double TOUCHING = 1e-3;  // what counts as one point
constexpr double VERTEX_SIZE = 1e-7;
constexpr int MAX_STEPS = 3000, MAX_OUTCOMES = 6;  // of the search for the right order

constexpr int NONE = -1;
constexpr int CutEnd(int cut) {
  return -2 - cut;
}  // an end of a region's border that lies on a cut

struct Half {  // an edge as it runs around a face, seen from outside
  TopoDS_Edge edge;
  int loop = 0, next = 0;
  bool gone = false;
};

struct Loop {
  int face = 0;
  TopoDS_Wire wire;
  int first = 0, count = 0;
};

struct Piece {  // a bow as it runs around a face
  int bow = 0;
  bool forward = true;
};

struct Region {
  int face = 0;
  int arrive = NONE, leave = NONE;          // the halves before and after the gap, or cut ends
  std::vector<int> run = {};                // halves that go
  std::vector<Piece> head = {}, tail = {};  // new border so far: after `arrive`, before `leave`
};

struct Node {
  gp_Pnt point;
  TopoDS_Vertex old = {};
  bool passing = false;  // only there until the bows on its sides are one
  int same = NONE;       // stands for this other node
};

struct Bow {  // an edge to be
  Handle(Geom_Curve) curve;
  double t[2] = {0, 0};
  int node[2] = {0, 0};
  TopoDS_Edge old;  // the side edge that it extends
  int faces[2] = {0, 0};
  int absorber = NONE;  // the bow that it became part of
};

struct Front {
  int id = 0;
  Handle(Geom_Curve) curve;
  double t = 0;
  int sense = 0;      // 0: not known yet
  double behind = 0;  // parameters that a side edge can give up: a round that ends at a wall made the wall longer
  int node = 0;
  int side = NONE;  // the bow of a side edge
  int faces[2] = {NONE, NONE};
};

struct Link {  // a closed stretch of border
  int from = NONE;
  std::vector<Piece> pieces;
  int to = NONE;
};

struct Meeting {  // where a region could be closed
  gp_Pnt point;
  bool joins = false;  // its neighbours are one surface: the fronts run into each other
  double cost = 0;
};

struct State {
  std::vector<Region> regions;
  std::vector<Front> fronts;  // fronts[i] stands between regions i and i + 1
  std::vector<Node> nodes;
  std::vector<Bow> bows;
  std::vector<Link> links;
  std::vector<std::pair<int, int>> merged;  // faces that became one
};

using Cycle = std::pair<std::vector<Region>, std::vector<Front>>;

double PeriodOf(const Handle(Geom_Curve) & curve) {
  return curve->IsPeriodic() ? curve->Period() : 0;
}

double LengthBetween(const Handle(Geom_Curve) & curve, double from, double to) {
  return from == to ? 0
                    : GCPnts_AbscissaPoint::Length(GeomAdaptor_Curve(curve), std::min(from, to), std::max(from, to));
}

class Closing {
 public:
  Closing(const FaceNet& net, const std::vector<int>& removed) : _Net(net), _Removed(removed.begin(), removed.end()) {}

  std::optional<ClosedGap> Run() {
    if (!FindCycles()) return {};
    if (auto closed = Search(Joined())) return closed;
    return _Cuts > 0 ? Search(_Cycles) : std::nullopt;
  }

 private:
  // ---- The border of the gap

  int LoopOf(int face, const TopoDS_Shape& edge) {
    for (size_t i = 0; i < _Loops.size(); i++)
      if (_Loops[i].face == face && FindHalf(int(i), edge) != NONE) return int(i);
    const TopoDS_Face& used = _Net.Face(face);
    const TopoDS_Face forward = TopoDS::Face(used.Oriented(TopAbs_FORWARD));
    for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
      for (TopoDS_Iterator it(wire.Value()); it.More(); it.Next())
        if (it.Value().IsSame(edge)) return AddLoop(face, TopoDS::Wire(wire.Value()), forward, used.Orientation());
    return NONE;
  }

  int AddLoop(int face, const TopoDS_Wire& wire, const TopoDS_Face& forward, TopAbs_Orientation orientation) {
    std::vector<TopoDS_Edge> edges;
    for (BRepTools_WireExplorer it(wire, forward); it.More(); it.Next()) edges.push_back(it.Current());
    if (int(edges.size()) != wire.NbChildren()) return NONE;
    if (orientation == TopAbs_REVERSED) {
      std::reverse(edges.begin(), edges.end());
      for (TopoDS_Edge& edge : edges) edge.Reverse();
    }
    Loop loop{face, wire, int(_Halves.size()), int(edges.size())};
    for (int i = 0; i < loop.count; i++) {
      if (BRep_Tool::Degenerated(edges[i])) return NONE;
      const bool gone = _Removed.contains(_Net.Across(edges[i], face));
      _Halves.push_back({edges[i], int(_Loops.size()), loop.first + (i + 1) % loop.count, gone});
    }
    _Loops.push_back(loop);
    return int(_Loops.size()) - 1;
  }

  int FindHalf(int loop, const TopoDS_Shape& edge) const {
    for (int i = _Loops[loop].first; i < _Loops[loop].first + _Loops[loop].count; i++)
      if (_Halves[i].edge.IsSame(edge)) return i;
    return NONE;
  }

  bool FindCycles() {
    std::vector<int> starts;
    for (int removed : _Removed)
      for (TopExp_Explorer edge(_Net.Face(removed), TopAbs_EDGE); edge.More(); edge.Next()) {
        const int face = _Net.Across(edge.Current(), removed);
        if (face == NONE || _Removed.contains(face)) continue;
        const int loop = LoopOf(face, edge.Current());
        if (loop == NONE) return false;
        starts.push_back(FindHalf(loop, edge.Current()));
      }
    std::set<int> seen;
    for (int start : starts)
      if (!seen.contains(start) && !FollowCycle(start, seen)) return false;
    return !_Cycles.empty();
  }

  bool FollowCycle(int start, std::set<int>& seen) {
    Cycle cycle;
    auto& [regions, fronts] = cycle;
    const int face = _Loops[_Halves[start].loop].face;
    int first = start;  // back to the first half of the run
    for (int i = 0; i < _Loops[_Halves[start].loop].count; i++) {
      const int before = Before(first);
      if (!_Halves[before].gone) break;
      first = before;
    }
    if (_Halves[Before(first)].gone) {  // the whole loop goes
      Region region{face};
      for (int half = start; region.run.empty() || half != start; half = _Halves[half].next) region.run.push_back(half);
      seen.insert(region.run.begin(), region.run.end());
      regions.push_back(region);
      _Cycles.push_back(cycle);
      return true;
    }
    int arrive = Before(first);
    const int begin = arrive;
    do {
      Region region{_Loops[_Halves[arrive].loop].face, arrive};
      int half = _Halves[arrive].next;
      for (; _Halves[half].gone; half = _Halves[half].next) region.run.push_back(half);
      seen.insert(region.run.begin(), region.run.end());
      region.leave = half;
      regions.push_back(region);
      const TopoDS_Edge& edge = _Halves[half].edge;
      const int other = _Net.Across(edge, region.face);
      if (other == NONE || other == region.face) return false;
      const int loop = LoopOf(other, edge);
      if (loop == NONE) return false;
      arrive = FindHalf(loop, edge);
      fronts.push_back(SideFront(half, region.face, other));
      if (regions.size() > 1000) return false;
    } while (arrive != begin);
    _Cycles.push_back(cycle);
    return true;
  }

  int Before(int half) const {
    const Loop& loop = _Loops[_Halves[half].loop];
    return loop.first + (half - loop.first + loop.count - 1) % loop.count;
  }

  // ---- Fronts

  int NodeOf(const TopoDS_Vertex& vertex) {
    for (size_t i = 0; i < _Nodes.size(); i++)
      if (_Nodes[i].old.IsSame(vertex)) return int(i);
    _Nodes.push_back({BRep_Tool::Pnt(vertex), vertex});
    return int(_Nodes.size()) - 1;
  }

  // The bow of a side edge, on a curve that goes on beyond its ends.
  int SideBow(const TopoDS_Edge& edge, int left, int right) {
    for (size_t i = 0; i < _Bows.size(); i++)
      if (_Bows[i].old.IsSame(edge)) return int(i);
    Bow bow;
    bow.old = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
    bow.faces[0] = left;
    bow.faces[1] = right;
    BRep_Tool::Range(edge, bow.t[0], bow.t[1]);
    bow.curve = WholeCurveOf(edge);
    if (IsFree(bow.curve)) FindLonger(bow);
    bow.node[0] = NodeOf(TopExp::FirstVertex(bow.old));
    bow.node[1] = NodeOf(TopExp::LastVertex(bow.old));
    _Bows.push_back(bow);
    return int(_Bows.size()) - 1;
  }

  // Replaces a free-form curve by the line or circle that it is, or by the whole crossing of its two surfaces.
  void FindLonger(Bow& bow) const {
    const gp_Pnt ends[3] = {bow.curve->Value(bow.t[0]), bow.curve->Value((bow.t[0] + bow.t[1]) / 2),
                            bow.curve->Value(bow.t[1])};
    std::vector<Handle(Geom_Curve)> curves;
    const CurveForm form = FormOf(bow.old, VERTEX_SIZE);
    if (form.kind == CurveKind::Line) curves.push_back(new Geom_Line(form.frame.Axis()));
    if (form.kind == CurveKind::Circle) curves.push_back(new Geom_Circle(form.frame, form.radius));
    if (curves.empty() && !SameSurfaces(bow.faces[0], bow.faces[1])) curves = Crossings(bow.faces[0], bow.faces[1]);
    for (Handle(Geom_Curve) curve : curves) {
      auto from = ParameterOn(curve, ends[0], TOUCHING), over = ParameterOn(curve, ends[1], TOUCHING),
           to = ParameterOn(curve, ends[2], TOUCHING);
      if (!from || !over || !to) continue;
      if (const double period = PeriodOf(curve); period > 0) {  // over the middle, whichever way that is
        while (*over < *from) *over += period;
        while (*to < *from) *to += period;
        if (*to < *over) *from += period;
      }
      if ((*over - *from) * (*to - *over) <= 0) continue;
      const bool turned = *to < *from;
      if (turned) curve = curve->Reversed();
      bow.t[0] = turned ? curve->ReversedParameter(*from) : *from;
      bow.t[1] = turned ? curve->ReversedParameter(*to) : *to;
      bow.curve = curve;
      return;
    }
  }

  Front SideFront(int half, int left, int right) {
    const TopoDS_Edge& edge = _Halves[half].edge;
    Front front;
    front.id = _FrontIds++;
    front.side = SideBow(edge, left, right);
    const Bow& bow = _Bows[front.side];
    const int end = edge.Orientation() == TopAbs_REVERSED ? 1 : 0;  // the half leaves the gap at its start
    front.curve = bow.curve;
    front.t = bow.t[end];
    front.sense = end == 0 ? -1 : 1;
    front.behind = bow.t[1] - bow.t[0];
    front.node = bow.node[end];
    front.faces[0] = left;
    front.faces[1] = right;
    return front;
  }

  const std::vector<Handle(Geom_Curve)>& Crossings(int a, int b) const {
    const auto key = std::minmax(a, b);
    auto found = _Crossings.find(key);
    if (found == _Crossings.end()) found = _Crossings.emplace(key, CrossingsOf(SurfaceOf(a), SurfaceOf(b))).first;
    return found->second;
  }

  const Handle(Geom_Surface) & SurfaceOf(int face) const {
    Handle(Geom_Surface)& surface = _Surfaces[face];
    if (surface.IsNull()) surface = WholeSurfaceOf(_Net.Face(face));
    return surface;
  }

  bool SameSurfaces(int a, int b) const {
    if (a == b) return true;
    const auto key = std::minmax(a, b);
    const auto found = _Same.find(key);
    if (found != _Same.end()) return found->second;
    return _Same[key] = OnSameSurface(_Net.Face(a), _Net.Face(b), VERTEX_SIZE);
  }

  bool ShareAnEdge(int a, int b) const {
    for (TopExp_Explorer edge(_Net.Face(a), TopAbs_EDGE); edge.More(); edge.Next())
      if (_Net.Across(edge.Current(), a) == b) return true;
    return false;
  }

  // ---- Rings

  // Cuts rings open where a removed face lies between two cycles whose faces meet near it.
  std::vector<Cycle> Joined() {
    std::vector<Cycle> cycles = _Cycles;
    if (cycles.size() < 2) return cycles;
    for (int removed : _Removed)
      for (size_t a = 0; a < cycles.size(); a++)
        for (size_t b = a + 1; b < cycles.size(); b++) {
          const auto atA = Place(cycles[a], removed), atB = Place(cycles[b], removed);
          if (!atA || !atB || !Cut(cycles[a], *atA, cycles[b], *atB)) continue;
          cycles.erase(cycles.begin() + b--);
          _Cuts++;
        }
    return cycles;
  }

  // The region and the position in its run where the cycle passes along a removed face.
  std::optional<std::pair<int, int>> Place(const Cycle& cycle, int removed) const {
    for (size_t i = 0; i < cycle.first.size(); i++) {
      const Region& region = cycle.first[i];
      for (size_t k = 0; k < region.run.size(); k++)
        if (_Net.Across(_Halves[region.run[k]].edge, region.face) == removed) return std::pair(int(i), int(k));
    }
    return {};
  }

  // Merges b into a.
  bool Cut(Cycle& a, std::pair<int, int> atA, Cycle& b, std::pair<int, int> atB) {
    const int halfA = a.first[atA.first].run[atA.second], halfB = b.first[atB.first].run[atB.second];
    const int faceA = a.first[atA.first].face, faceB = b.first[atB.first].face;
    if (SameSurfaces(faceA, faceB)) return false;
    const gp_Pnt middleA = MiddlePoint(_Halves[halfA].edge), middleB = MiddlePoint(_Halves[halfB].edge);
    const gp_Pnt middle = middleA.Translated(gp_Vec(middleA, middleB) / 2);
    Front front;
    double least = 20 * middleA.Distance(middleB);
    for (const Handle(Geom_Curve) & curve : Crossings(faceA, faceB)) {
      const auto t = ParameterOn(curve, middle, least);
      if (!t) continue;
      least = curve->Value(*t).Distance(middle);
      front.curve = curve;
      front.t = *t;
    }
    if (front.curve.IsNull()) return false;
    gp_Pnt point;
    gp_Vec along;
    front.curve->D1(front.t, point, along);
    const TopoDS_Edge& edge = _Halves[halfA].edge;
    const BRepAdaptor_Curve border(edge);
    const gp_Dir run = TangentAt(edge, (border.FirstParameter() + border.LastParameter()) / 2);
    front.node = int(_Nodes.size());
    _Nodes.push_back({point, {}, true});
    front.sense = along.Dot(run) > 0 ? -1 : 1;
    front.id = _FrontIds++;
    front.faces[0] = faceA;
    front.faces[1] = faceB;
    Front back = front;
    std::swap(back.faces[0], back.faces[1]);
    back.sense = -front.sense;
    back.id = _FrontIds++;

    Opened(a, atA);
    Opened(b, atB);
    a.second.push_back(front);
    a.first.insert(a.first.end(), b.first.begin(), b.first.end());
    a.second.insert(a.second.end(), b.second.begin(), b.second.end());
    a.second.push_back(back);
    return true;
  }

  // Turns the cycle until it begins and ends at the cut through one of its regions.
  void Opened(Cycle& cycle, std::pair<int, int> at) {
    auto& [regions, fronts] = cycle;
    const int end = CutEnd(_CutEnds++);
    _CutFaces[end] = regions[at.first].face;
    std::rotate(regions.begin(), regions.begin() + at.first, regions.end());
    if (!fronts.empty()) std::rotate(fronts.begin(), fronts.begin() + at.first, fronts.end());
    Region& whole = regions.front();
    if (whole.arrive == NONE) {  // a whole loop
      std::rotate(whole.run.begin(), whole.run.begin() + at.second, whole.run.end());
      whole.run.push_back(whole.run.front());
      whole.arrive = whole.leave = end;
      return;
    }
    Region before = whole;
    before.leave = end;
    before.run.resize(at.second + 1);
    whole.arrive = end;
    whole.run.erase(whole.run.begin(), whole.run.begin() + at.second);
    regions.push_back(before);
  }

  // ---- Growing the fronts

  // Points on the old border of a face, beside the gap.
  const std::vector<gp_Pnt>& SamplesOf(int face) const {
    std::vector<gp_Pnt>& samples = _Samples[face];
    if (!samples.empty()) return samples;
    for (const Half& half : _Halves) {
      if (!half.gone || _Loops[half.loop].face != face) continue;
      const BRepAdaptor_Curve curve(half.edge);
      for (double share : {0.1, 0.3, 0.5, 0.7, 0.9})
        samples.push_back(
            curve.Value(curve.FirstParameter() + (curve.LastParameter() - curve.FirstParameter()) * share));
    }
    return samples;
  }

  // How far a point is from where the two faces of the front ended.
  double DistanceToBorder(const Front& front, const gp_Pnt& point) const {
    double sum = 0;
    for (int face : front.faces) {
      double least = 1e100;
      for (const gp_Pnt& sample : SamplesOf(face)) least = std::min(least, sample.Distance(point));
      if (least < 1e100) sum += least;
    }
    return sum;
  }

  // The parameter at which a front reaches the point that `t` stands for; nothing when that lies behind it.
  std::optional<double> Reach(const Front& front, double t) const {
    const double period = PeriodOf(front.curve);
    const double slack = TOUCHING / std::max(front.curve->DN(front.t, 1).Magnitude(), 1e-9);
    const double back = front.behind + slack;
    if (period <= 0) return front.sense * (t - front.t) < -back ? std::nullopt : std::optional(t);
    double ahead = std::fmod(t - front.t, period);
    if (ahead < 0) ahead += period;
    if (ahead < slack || ahead > period - slack) return front.t;
    const double along = front.sense < 0 ? period - ahead : ahead;
    if (front.sense != 0 && period - along < std::min(back, along)) return front.t - front.sense * (period - along);
    if (front.sense > 0) return front.t + ahead;
    if (front.sense < 0) return front.t + ahead - period;
    const gp_Pnt up = front.curve->Value(front.t + ahead / 2),
                 down = front.curve->Value(front.t + (ahead - period) / 2);
    return DistanceToBorder(front, up) <= DistanceToBorder(front, down) ? front.t + ahead : front.t + ahead - period;
  }

  std::optional<double> Reach(const Front& front, const gp_Pnt& point) const {
    const auto t = ParameterOn(front.curve, point, TOUCHING);
    return t ? Reach(front, *t) : std::nullopt;
  }

  double CostOf(const Front& front, double reached) const { return LengthBetween(front.curve, front.t, reached); }

  // Where the region between the fronts can be closed, nearest first.
  const std::vector<Meeting>& MeetingsOf(const State& state, int i) {
    const int n = int(state.regions.size());
    const Front &left = state.fronts[(i + n - 1) % n], &right = state.fronts[i];
    auto [found, isNew] = _Meetings.try_emplace(std::pair(left.id, right.id));
    std::vector<Meeting>& meetings = found->second;
    if (!isNew) return meetings;
    const int before = state.regions[(i + n - 1) % n].face, after = state.regions[(i + 1) % n].face;
    const auto add = [&](const gp_Pnt& point, bool joins) {
      const auto l = Reach(left, point), r = Reach(right, point);
      if (l && r) meetings.push_back({point, joins, std::max(CostOf(left, *l), CostOf(right, *r))});
    };
    if (SameSurfaces(before, after)) {
      if (left.node == right.node && PeriodOf(left.curve) <= 0) return meetings;
      const gp_Pnt from = left.curve->Value(left.t), to = right.curve->Value(right.t);
      const auto l = Reach(left, to), r = Reach(right, from);
      const double cost = left.node == right.node ? LengthBetween(left.curve, 0, PeriodOf(left.curve))
                          : l                     ? CostOf(left, *l)
                                                  : 0;
      if (l && r && (before == after || !ShareAnEdge(before, after))) meetings.push_back({to, true, cost});
      return meetings;
    }
    for (double t : CrossingsOf(left.curve, SurfaceOf(after))) add(left.curve->Value(t), false);
    for (double t : CrossingsOf(right.curve, SurfaceOf(before))) add(right.curve->Value(t), false);
    std::sort(meetings.begin(), meetings.end(), [](auto& a, auto& b) { return a.cost < b.cost; });
    return meetings;
  }

  // Ends a front at a node; what it traced becomes border of the regions on both sides.
  static void Finish(State& state, const Front& front, int node, double t, Region& left, Region& right) {
    if (front.side != NONE) {
      Bow& bow = state.bows[front.side];
      const int end = front.sense > 0 ? 1 : 0;
      bow.t[end] = t;
      bow.node[end] = node;
      return;
    }
    Bow bow;
    bow.curve = front.curve;
    const bool forward = t > front.t;
    bow.t[forward ? 0 : 1] = front.t;
    bow.t[forward ? 1 : 0] = t;
    bow.node[forward ? 0 : 1] = front.node;
    bow.node[forward ? 1 : 0] = node;
    bow.faces[0] = left.face;
    bow.faces[1] = right.face;
    const int id = int(state.bows.size());
    state.bows.push_back(bow);
    left.tail.insert(left.tail.begin(), {id, !forward});
    right.head.push_back({id, forward});
  }

  static void Link_(State& state, const Region& from, const Region& to) {
    Link link{from.arrive, from.head, to.leave};
    link.pieces.insert(link.pieces.end(), to.tail.begin(), to.tail.end());
    state.links.push_back(link);
  }

  static int Resolved(const State& state, int node) {
    while (state.nodes[node].same != NONE) node = state.nodes[node].same;
    return node;
  }

  // One node out of two at one point; nothing when both are vertices of the solid.
  static std::optional<int> Unified(State& state, int a, int b) {
    a = Resolved(state, a);
    b = Resolved(state, b);
    if (a == b) return a;
    if (!state.nodes[a].old.IsNull()) std::swap(a, b);
    if (!state.nodes[a].old.IsNull()) return {};
    state.nodes[a].same = b;
    return b;
  }

  // The other end of a side edge that shrinks away, where a front reaches that.
  static int FarNode(const State& state, const Front& front, double t) {
    if (front.side == NONE) return NONE;
    const int end = front.sense > 0 ? 0 : 1;
    const Bow& bow = state.bows[front.side];
    return LengthBetween(bow.curve, t, bow.t[end]) < TOUCHING ? bow.node[end] : NONE;
  }

  // Closes region i where its fronts meet, and sends a new front between its neighbours.
  bool Meet(State& state, int i, const gp_Pnt& point) {
    const int n = int(state.regions.size()), l = (i + n - 1) % n, r = (i + 1) % n;
    const Front left = state.fronts[l], right = state.fronts[i];
    const double tl = *Reach(left, point), tr = *Reach(right, point);
    const bool hereLeft = CostOf(left, tl) < TOUCHING, hereRight = CostOf(right, tr) < TOUCHING;
    std::optional<int> node = int(state.nodes.size());
    state.nodes.push_back({point});
    for (int known :
         {hereLeft ? left.node : FarNode(state, left, tl), hereRight ? right.node : FarNode(state, right, tr)})
      if (known != NONE && !(node = Unified(state, *node, known))) return false;
    state.nodes[*node].passing = false;
    if (!hereLeft) Finish(state, left, *node, tl, state.regions[l], state.regions[i]);
    if (!hereRight) Finish(state, right, *node, tr, state.regions[i], state.regions[r]);
    Link_(state, state.regions[i], state.regions[i]);

    Front next;
    next.id = _FrontIds++;
    next.node = *node;
    next.faces[0] = state.regions[l].face;
    next.faces[1] = state.regions[r].face;
    double least = TOUCHING;
    for (const Handle(Geom_Curve) & curve : Crossings(state.regions[l].face, state.regions[r].face)) {
      const auto t = ParameterOn(curve, point, least);
      if (!t) continue;
      least = curve->Value(*t).Distance(point);
      next.curve = curve;
      next.t = *t;
    }
    if (next.curve.IsNull()) return false;
    state.fronts[l] = next;
    state.fronts.erase(state.fronts.begin() + i);
    state.regions.erase(state.regions.begin() + i);
    return true;
  }

  // Lets the fronts on both sides of region i run into each other; its neighbours become one region.
  bool Join(State& state, int i) {
    const int n = int(state.regions.size()), l = (i + n - 1) % n, r = (i + 1) % n;
    const Front left = state.fronts[l], right = state.fronts[i];
    const double period = PeriodOf(left.curve);
    const bool leftMoves = left.side != NONE || right.side == NONE;
    const Front &moving = leftMoves ? left : right, &waiting = leftMoves ? right : left;
    if (left.side == NONE && left.node == right.node && period > 0) {  // once around from the only node
      Finish(state, left, left.node, left.t + period * (left.sense < 0 ? -1 : 1), state.regions[l], state.regions[i]);
    } else {
      const auto t = Reach(moving, waiting.curve->Value(waiting.t));
      if (!t) return false;
      int node = waiting.node;
      const int known = CostOf(moving, *t) < TOUCHING ? moving.node : FarNode(state, moving, *t);
      if (known != NONE) {
        const auto unified = Unified(state, node, known);
        if (!unified) return false;
        node = *unified;
      }
      if (known != moving.node)
        Finish(state, moving, node, *t, state.regions[leftMoves ? l : i], state.regions[leftMoves ? i : r]);
      if (left.side != NONE && right.side != NONE) state.nodes[node].passing = true;
    }
    Link_(state, state.regions[i], state.regions[i]);
    Link_(state, state.regions[r], state.regions[l]);
    if (n == 2) {
      state.regions.clear();
      return true;
    }
    Region& kept = state.regions[l];
    const Region& other = state.regions[r];
    if (kept.face != other.face) state.merged.push_back({kept.face, other.face});
    kept.leave = other.leave;
    kept.tail = other.tail;
    kept.run.insert(kept.run.end(), other.run.begin(), other.run.end());
    state.fronts[l] = state.fronts[r];
    for (int gone : {std::max(i, r), std::min(i, r)}) {
      state.regions.erase(state.regions.begin() + gone);
      state.fronts.erase(state.fronts.begin() + gone);
    }
    return true;
  }

  std::optional<ClosedGap> Search(const std::vector<Cycle>& cycles) {
    State state;
    state.nodes = _Nodes;
    state.bows = _Bows;
    _Steps = _Outcomes = 0;
    return Search(state, cycles, 0);
  }

  // Takes up the next cycle.
  std::optional<ClosedGap> Search(State& state, const std::vector<Cycle>& cycles, size_t next) {
    if (next == cycles.size()) {
      _Outcomes++;
      return Build(state);
    }
    state.regions = cycles[next].first;
    state.fronts = cycles[next].second;
    if (state.fronts.empty()) {  // a whole loop goes: the face closes over a hole
      if (_Net.Face(state.regions[0].face).NbChildren() < 2) return {};
      state.regions.clear();
      return Search(state, cycles, next + 1);
    }
    return Advance(state, cycles, next);
  }

  std::optional<ClosedGap> Advance(const State& state, const std::vector<Cycle>& cycles, size_t current) {
    if (state.regions.size() < 2 || ++_Steps > MAX_STEPS) return {};
    if (state.regions.size() == 2) {
      State joined = state;
      return Join(joined, 1) ? Search(joined, cycles, current + 1) : std::nullopt;
    }
    std::vector<std::pair<Meeting, int>> choices;
    for (int i = 0; i < int(state.regions.size()); i++)
      for (const Meeting& meeting : MeetingsOf(state, i)) choices.push_back({meeting, i});
    std::stable_sort(choices.begin(), choices.end(), [](auto& a, auto& b) { return a.first.cost < b.first.cost; });
    for (const auto& [meeting, i] : choices) {
      State closer = state;
      if (!(meeting.joins ? Join(closer, i) : Meet(closer, i, meeting.point))) continue;
      if (auto closed = Advance(closer, cycles, current)) return closed;
      if (_Outcomes >= MAX_OUTCOMES || _Steps > MAX_STEPS) return {};
    }
    return {};
  }

  // ---- Making faces

  // Two bows that only a passing node parts become one; the second is absorbed by the first.
  static bool MergeBows(State& state) {
    for (Bow& bow : state.bows)
      for (int& node : bow.node) node = Resolved(state, node);
    for (int node = 0; node < int(state.nodes.size()); node++) {
      if (!state.nodes[node].passing || state.nodes[node].same != NONE) continue;
      std::vector<int> beside;
      for (int i = 0; i < int(state.bows.size()); i++)
        if (state.bows[i].absorber == NONE && (state.bows[i].node[0] == node || state.bows[i].node[1] == node))
          beside.push_back(i);
      if (beside.size() == 2 && !MergeBows(state, beside[0], beside[1], node)) return false;
    }
    return true;
  }

  static bool MergeBows(State& state, int first, int second, int node) {
    Bow &a = state.bows[first], &b = state.bows[second];
    const int at = a.node[1] == node ? 1 : 0, far = b.node[0] == node ? 1 : 0;
    if (a.node[1 - at] == b.node[far]) return true;  // a closed edge stays in two
    auto t = ParameterOn(a.curve, b.curve->Value(b.t[far]), TOUCHING);
    if (!t) return false;
    if (const double period = PeriodOf(a.curve); period > 0) {
      while (at == 1 && *t < a.t[1]) *t += period;
      while (at == 1 && *t > a.t[1] + period) *t -= period;
      while (at == 0 && *t > a.t[0]) *t -= period;
      while (at == 0 && *t < a.t[0] - period) *t += period;
    }
    a.t[at] = *t;
    a.node[at] = b.node[far];
    b.absorber = first;
    return true;
  }

  const TopoDS_Vertex& VertexOf(State& state, int node) const {
    Node& it = state.nodes[node];
    if (it.old.IsNull()) BRep_Builder().MakeVertex(it.old, it.point, VERTEX_SIZE);
    return it.old;
  }

  bool IsUnchanged(const State& state, const Bow& bow) const {
    return !bow.old.IsNull() && state.nodes[bow.node[0]].old.IsSame(TopExp::FirstVertex(bow.old)) &&
           state.nodes[bow.node[1]].old.IsSame(TopExp::LastVertex(bow.old));
  }

  // Edges for all bows, in the direction of their curves. Empty when one has no length left.
  std::vector<TopoDS_Edge> MakeEdges(State& state) const {
    std::vector<TopoDS_Edge> edges;
    const BRep_Builder builder;
    for (const Bow& bow : state.bows) {
      TopoDS_Edge edge = bow.old;
      if (!bow.old.IsNull() && bow.node[0] == bow.node[1]) {
        edge.Nullify();  // it shrank away
      } else if (bow.absorber == NONE && !IsUnchanged(state, bow)) {
        if (bow.t[1] - bow.t[0] < 1e-9 || LengthBetween(bow.curve, bow.t[0], bow.t[1]) < TOUCHING) return {};
        builder.MakeEdge(edge, bow.curve, VERTEX_SIZE);
        for (int end : {0, 1}) {
          const TopoDS_Vertex vertex = VertexOf(state, bow.node[end]);
          const double gap = bow.curve->Value(bow.t[end]).Distance(BRep_Tool::Pnt(vertex));
          if (gap > BRep_Tool::Tolerance(vertex)) builder.UpdateVertex(vertex, gap * 1.01);
          builder.Add(edge, vertex.Oriented(end == 0 ? TopAbs_FORWARD : TopAbs_REVERSED));
        }
        builder.Range(edge, bow.t[0], bow.t[1]);
      }
      edges.push_back(edge);
    }
    return edges;
  }

  int BowOf(const State& state, const TopoDS_Edge& edge) const {
    for (int i = 0; i < int(_Bows.size()); i++)  // side edges come first
      if (state.bows[i].old.IsSame(edge)) return i;
    return NONE;
  }

  using Border = std::vector<TopoDS_Edge>;  // a wire in running order, seen from outside

  // The new borders of the faces `members`, which are one from now on. Empty when a border does not close.
  std::vector<Border> Borders(const State& state, const std::vector<TopoDS_Edge>& edges,
                              const std::set<int>& members) const {
    std::vector<Border> borders;
    std::set<int> seen;
    const auto linkFrom = [&](int from) {
      return std::find_if(state.links.begin(), state.links.end(), [&](const Link& link) { return link.from == from; });
    };
    const auto follow = [&](int start) {
      Border border;
      int at = start;
      do {
        if (!seen.insert(at).second) return false;
        if (at >= 0) {
          const TopoDS_Edge& edge = _Halves[at].edge;
          const int bow = BowOf(state, edge);
          if (bow == NONE) {
            border.push_back(edge);
          } else if (state.bows[bow].absorber == NONE && !edges[bow].IsNull()) {
            border.push_back(TopoDS::Edge(edges[bow].Oriented(edge.Orientation())));
          }
        }
        const auto link = linkFrom(at);
        if (link == state.links.end() && at < 0) return false;
        if (link != state.links.end())
          for (const Piece& piece : link->pieces)
            if (state.bows[piece.bow].absorber == NONE)
              border.push_back(
                  TopoDS::Edge(edges[piece.bow].Oriented(piece.forward ? TopAbs_FORWARD : TopAbs_REVERSED)));
        at = link != state.links.end() ? link->to : _Halves[at].next;
        if (at >= 0 && _Halves[at].gone) return false;
      } while (at != start);
      if (!border.empty()) borders.push_back(border);
      return true;
    };
    for (const Loop& loop : _Loops)
      for (int half = loop.first; members.contains(loop.face) && half < loop.first + loop.count; half++)
        if (!_Halves[half].gone && !seen.contains(half) && !follow(half)) return {};
    for (const Link& link : state.links)
      if (link.from < NONE && !seen.contains(link.from) && members.contains(_CutFaces.at(link.from)) &&
          !follow(link.from))
        return {};
    return borders;
  }

  // Gives the edges of a border their images on the face's surface, each continuing the one before.
  bool AddImages(const TopoDS_Face& face, Border border, const std::function<gp_Pnt2d(const gp_Pnt&)>& hint) const {
    if (!Handle(Geom_Plane)::DownCast(WholeSurfaceOf(face)).IsNull()) return true;
    double first = 0, last = 0;
    const auto known = [&](const TopoDS_Edge& edge) {
      return !BRep_Tool::CurveOnSurface(edge, face, first, last).IsNull();
    };
    if (auto start = std::find_if(border.begin(), border.end(), known); start != border.end())
      std::rotate(border.begin(), start, border.end());
    std::optional<gp_Pnt2d> end;
    for (const TopoDS_Edge& edge : border) {
      if (!known(edge) && !AddImage(face, edge, end, hint)) return false;
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
      end = image->Value(edge.Orientation() == TopAbs_REVERSED ? first : last);
    }
    return true;
  }

  bool AddImage(const TopoDS_Face& face, const TopoDS_Edge& edge, const std::optional<gp_Pnt2d>& start,
                const std::function<gp_Pnt2d(const gp_Pnt&)>& hint) const {
    const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
    double first = 0, last = 0, tolerance = VERTEX_SIZE;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
    Handle(Geom2d_Curve) image = GeomProjLib::Curve2d(curve, first, last, surface, tolerance);
    if (image.IsNull()) return false;
    const double middle = (first + last) / 2;
    const gp_Pnt2d at = image->Value(start ? (edge.Orientation() == TopAbs_REVERSED ? last : first) : middle);
    const gp_Pnt2d wanted = start ? *start : hint(curve->Value(middle));
    const auto turns = [](double from, double to, double period) { return std::round((to - from) / period) * period; };
    image->Translate(gp_Vec2d(surface->IsUPeriodic() ? turns(at.X(), wanted.X(), surface->UPeriod()) : 0,
                              surface->IsVPeriodic() ? turns(at.Y(), wanted.Y(), surface->VPeriod()) : 0));
    TopLoc_Location place;
    const Handle(Geom_Surface) own = BRep_Tool::Surface(face, place);
    const BRep_Builder builder;
    builder.UpdateEdge(edge, image, own, place, std::max(tolerance, VERTEX_SIZE));
    builder.Range(edge, own, place, first, last);
    const GeomAbs_CurveType type = GeomAdaptor_Curve(curve).GetType();
    if (type != GeomAbs_Line && type != GeomAbs_Circle) {
      builder.SameParameter(edge, Standard_False);
      BRepLib::SameParameter(edge, 1e-6);
    }
    return true;
  }

  // Parameters of a face near a point of the border that it had.
  gp_Pnt2d OldParameter(int face, const gp_Pnt& point) const {
    gp_Pnt2d best;
    double least = 1e100;
    for (const Loop& loop : _Loops) {
      if (loop.face != face) continue;
      for (int half = loop.first; half < loop.first + loop.count; half++) {
        double first = 0, last = 0;
        const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(_Halves[half].edge, _Net.Face(face), first, last);
        if (image.IsNull()) continue;
        const gp_Pnt2d at = image->Value((first + last) / 2);
        const double distance = SurfaceOf(face)->Value(at.X(), at.Y()).SquareDistance(point);
        if (distance >= least) continue;
        least = distance;
        best = at;
      }
    }
    return best;
  }

  TopoDS_Face MakeFace(const State& state, const std::vector<TopoDS_Edge>& edges, const std::set<int>& members) const {
    const int root = *members.begin();
    const TopoDS_Face& old = _Net.Face(root);
    const bool reversed = old.Orientation() == TopAbs_REVERSED;
    TopoDS_Face face = TopoDS::Face(old.EmptyCopied().Oriented(TopAbs_FORWARD));
    const BRep_Builder builder;
    TopTools_MapOfShape kept;
    for (int member : members)
      for (TopoDS_Iterator wire(_Net.Face(member)); wire.More(); wire.Next()) {
        const auto same = [&](const Loop& loop) { return loop.wire.IsSame(wire.Value()); };
        if (std::any_of(_Loops.begin(), _Loops.end(), same)) continue;
        builder.Add(face, reversed ? wire.Value().Reversed() : wire.Value());
        kept.Add(wire.Value());
      }
    const std::vector<Border> borders = Borders(state, edges, members);
    for (const Border& border : borders) {
      if (!AddImages(face, border, [&](const gp_Pnt& point) { return OldParameter(root, point); })) return {};
      TopoDS_Wire wire;
      builder.MakeWire(wire);
      for (const TopoDS_Edge& edge : border) builder.Add(wire, reversed ? edge.Reversed() : TopoDS_Shape(edge));
      wire.Closed(Standard_True);
      builder.Add(face, wire);
    }
    if (face.NbChildren() == 0 || !IsSound(face, [&](const TopoDS_Shape& wire) { return kept.Contains(wire); }))
      return {};
    face.Orientation(old.Orientation());
    return face;
  }

  std::optional<ClosedGap> Build(State state) const {
    if (!MergeBows(state)) return {};
    const std::vector<TopoDS_Edge> edges = MakeEdges(state);
    if (edges.size() != state.bows.size()) return {};
    std::map<int, std::set<int>> groups;  // by one of their faces
    for (const Loop& loop : _Loops) groups[loop.face] = {loop.face};
    for (const auto& [a, b] : state.merged) {
      auto holder = [&](int face) {
        return std::find_if(groups.begin(), groups.end(), [&](auto& group) { return group.second.contains(face); });
      };
      const auto into = holder(a), from = holder(b);
      if (into == from) continue;
      into->second.merge(from->second);
      groups.erase(from);
    }
    ClosedGap closed;
    closed.history = new BRepTools_History;
    for (const auto& [key, members] : groups) {
      const TopoDS_Face face = MakeFace(state, edges, members);
      if (face.IsNull()) return {};
      for (int member : members) {
        closed.faces.push_back({member, member == *members.begin() ? face : TopoDS_Face()});
        closed.history->AddModified(_Net.Face(member), face);
      }
    }
    Record(state, edges, *closed.history);
    return closed;
  }

  void Record(const State& state, const std::vector<TopoDS_Edge>& edges, BRepTools_History& history) const {
    const BRep_Builder builder;
    TopTools_MapOfShape lasting;
    for (size_t i = 0; i < edges.size(); i++) {
      const Bow& bow = state.bows[i];
      const int absorber = bow.absorber == NONE ? int(i) : bow.absorber;
      if (bow.old.IsNull()) {
        for (int removed : _Removed)
          if (bow.absorber == NONE && Touches(removed, bow.faces[0]) && Touches(removed, bow.faces[1]))
            history.AddGenerated(_Net.Face(removed), edges[i]);
      } else if (edges[absorber].IsNull()) {
        history.Remove(bow.old);
        continue;
      } else if (!edges[absorber].IsSame(bow.old)) {
        history.AddModified(bow.old, edges[absorber]);
        const TopoDS_Face &left = _Net.Face(bow.faces[0]), &right = _Net.Face(bow.faces[1]);
        if (BRep_Tool::HasContinuity(bow.old, left, right))
          builder.Continuity(edges[absorber], left, right, BRep_Tool::Continuity(bow.old, left, right));
      }
      for (TopExp_Explorer vertex(edges[absorber], TopAbs_VERTEX); vertex.More(); vertex.Next())
        lasting.Add(vertex.Current());
    }
    for (int removed : _Removed) {
      history.Remove(_Net.Face(removed));
      for (TopExp_Explorer edge(_Net.Face(removed), TopAbs_EDGE); edge.More(); edge.Next()) {
        history.Remove(edge.Current());
        for (TopExp_Explorer vertex(edge.Current(), TopAbs_VERTEX); vertex.More(); vertex.Next())
          if (!lasting.Contains(vertex.Current())) history.Remove(vertex.Current());
      }
    }
  }

  bool Touches(int removed, int face) const {
    for (TopExp_Explorer edge(_Net.Face(removed), TopAbs_EDGE); edge.More(); edge.Next())
      if (_Net.Across(edge.Current(), removed) == face) return true;
    return false;
  }

  const FaceNet& _Net;
  std::set<int> _Removed;
  std::vector<Half> _Halves;
  std::vector<Loop> _Loops;
  std::vector<Cycle> _Cycles;
  std::vector<Node> _Nodes;
  std::vector<Bow> _Bows;
  mutable std::map<int, std::vector<gp_Pnt>> _Samples;
  std::map<int, int> _CutFaces;  // the face that a cut end lies on
  int _FrontIds = 0, _CutEnds = 0, _Cuts = 0, _Steps = 0, _Outcomes = 0;
  std::map<std::pair<int, int>, std::vector<Meeting>> _Meetings;
  mutable std::map<std::pair<int, int>, std::vector<Handle(Geom_Curve)>> _Crossings;
  mutable std::map<std::pair<int, int>, bool> _Same;
  mutable std::map<int, Handle(Geom_Surface)> _Surfaces;
};

}  // namespace

std::optional<ClosedGap> CloseGap(const FaceNet& net, const std::vector<int>& removed) {
  try {
    OCC_CATCH_SIGNALS
    return Closing(net, removed).Run();
  } catch (const Standard_Failure&) {
    return {};
  }
}
