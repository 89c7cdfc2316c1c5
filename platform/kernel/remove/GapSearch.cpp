#include "GapSearch.h"

#include <GeomAPI_ExtremaCurveCurve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Plane.hxx>

#include "CrossingKernel.h"
#include "EditEffort.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

using Bow = GapPlan::Bow;

namespace {

constexpr int NONE = GapPlan::NONE;
constexpr int MAX_STEPS = 600, STEPS_OF_CORNER = 100, MAX_OFFERS = 12;
constexpr double WORK_OF_STEP = 2e-5, WORK_OF_OFFER = 1e-3, WORK_OF_FREE_BORDER = 3e-3;
constexpr double WORK_OF_PLACE = 8e-6, WORK_OF_POLE = 8e-8;  // of a spline
constexpr double OFF_WEIGHT = 10;        // new corners lie near the old border, however far the fronts have to run
constexpr double VagueTolerance = 1e-3;  // where a curve touches a face

bool IsSpline(const TopoDS_Face& face) {
  return GeomAdaptor_Surface(WholeSurfaceOf(face)).GetType() == GeomAbs_BSplineSurface;
}

// The line of a free form that an edge between two pieces of it follows, as the halves of a grip, to the end of the
// surface. Null for edges that run across such lines.
Handle(Geom_Curve) SurfaceLineBetween(const TopoDS_Edge& edge, const TopoDS_Face& face, const TopoDS_Face& other) {
  const auto [image, first, last] = ImageOn(face, edge);
  if (image.IsNull() || !IsSpline(face) || !IsSpline(other)) return {};
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  const gp_Pnt2d ends[] = {image->Value(first), image->Value((first + last) / 2), image->Value(last)};
  const auto stays = [&](int axis) {
    const double at = ends[0].Coord(axis);
    return std::max(std::abs(ends[1].Coord(axis) - at), std::abs(ends[2].Coord(axis) - at)) < 1e-9;
  };
  return stays(1) ? surface->UIso(ends[0].X()) : stays(2) ? surface->VIso(ends[0].Y()) : Handle(Geom_Curve)();
}

// Whether the first one, a circle, lies wholly on one side of the plane of the other one. Between such circles the
// kernel finds hundreds of nearest points, and compares each with all others.
bool IsBesidePlaneOf(const Handle(Geom_Curve) & one, const Handle(Geom_Curve) & other) {
  const GeomAdaptor_Curve curve(one), beside(other);
  if (curve.GetType() != GeomAbs_Circle || beside.GetType() != GeomAbs_Circle) return false;
  const gp_Circ circle = curve.Circle();
  const gp_Ax1 axis = beside.Circle().Axis();
  const double height = HeightOver(axis, circle.Location());
  const double reach = circle.Radius() * std::sin(axis.Angle(circle.Axis()));
  return std::abs(height) - reach > GapTolerance;
}

// Between two curves that run across each other, and may miss each other a little. Free forms are not looked at.
std::optional<gp_Pnt> WherePassing(const Handle(Geom_Curve) & one, const Handle(Geom_Curve) & other) {
  if (IsFree(one) || IsFree(other)) return {};
  if (IsBesidePlaneOf(one, other) || IsBesidePlaneOf(other, one)) return {};
  EditEffort::Spend(CostOfPassing(one, other));
  const GeomAPI_ExtremaCurveCurve nearest(one, other);
  if (nearest.Extrema().IsParallel() || nearest.NbExtrema() == 0 || nearest.LowerDistance() > GapTolerance) return {};
  gp_Pnt ends[2];
  nearest.NearestPoints(ends[0], ends[1]);
  return ends[0].Translated(gp_Vec(ends[0], ends[1]) / 2);
}

size_t HashOf(std::initializer_list<int> numbers, const gp_Pnt& point) {
  size_t hash = 0;
  const auto add = [&](long number) { hash = (hash ^ size_t(number)) * 0x9E3779B97F4A7C15u, hash ^= hash >> 29; };
  for (const int number : numbers) add(number);
  for (const int axis : {1, 2, 3}) add(std::lround(point.Coord(axis) / GapTolerance));
  return hash;
}

}  // namespace

GapSearch::GapSearch(const GapRim& rim)
    : _Rim(rim), _Farthest(2 * MostWidthsOff * rim.Breadth()), _MostSteps(MAX_STEPS) {
  for (const GapRim::Cycle& stretches : rim.Cycles()) {
    Cycle cycle;
    for (const GapRim::Stretch& stretch : stretches) cycle.regions.push_back({stretch});
    for (size_t i = 0; i < stretches.size() && stretches[0].leave != NONE; i++) {
      const size_t next = (i + 1) % stretches.size();
      cycle.fronts.push_back(SideFront(stretches[i].leave, stretches[i].face, stretches[next].face));
      cycle.regions[i].sides[1] = cycle.regions[next].sides[0] = int(_SideFronts.size());
      _SideFronts.push_back(cycle.fronts.back());
    }
    _Cycles.push_back(cycle);
  }
}

bool GapSearch::Run(const std::function<bool(const GapPlan&)>& accept, bool cornersAlone) {
  if (_Cycles.empty()) return false;
  std::vector<Cycle> joined = Joined();
  constexpr size_t Many = 16;  // they would meet in too many ways
  const bool areMany = std::ranges::any_of(joined, [](const Cycle& cycle) { return cycle.regions.size() > Many; });
  const bool cornersFirst = areMany || cornersAlone;
  if (cornersFirst) {
    const auto closed = CloseCorners(joined, accept);
    if (closed && (*closed || cornersAlone)) return *closed;
  }
  _Accept = accept;
  for (bool grow : {true, false}) {
    _FacesGrow = grow;
    if (Search(joined) || (_Cuts > 0 && Search(_Cycles))) return true;
  }
  _FacesGrow = true;
  if (!cornersFirst && CloseCorners(joined, accept).value_or(false)) return true;
  return Bridge(joined) && Search(joined);
}

// Nothing where no strips run between corners.
std::optional<bool> GapSearch::CloseCorners(const std::vector<Cycle>& joined,
                                            const std::function<bool(const GapPlan&)>& accept) {
  const std::vector<Cycle> corners = Divided(joined);
  if (corners.size() == joined.size()) return {};
  if (!std::ranges::all_of(corners, [&](const Cycle& corner) { return Closes(corner); })) return false;
  _Accept = accept;
  return Search(corners);
}

bool GapSearch::Closes(const Cycle& corner) {
  _Accept = {};
  _MostSteps = STEPS_OF_CORNER;
  const bool closes = Search({corner});
  _MostSteps = MAX_STEPS;
  return closes;
}

// ---- Side edges

int GapSearch::NodeOf(const TopoDS_Vertex& vertex) {
  for (size_t i = 0; i < _Start.nodes.size(); i++)
    if (_Start.nodes[i].old.IsSame(vertex)) return int(i);
  _Start.nodes.push_back({BRep_Tool::Pnt(vertex), vertex});
  return int(_Start.nodes.size()) - 1;
}

// The bow of a side edge, on a curve that goes on beyond its ends.
int GapSearch::SideBow(const TopoDS_Edge& edge, int left, int right) {
  for (size_t i = 0; i < _Start.bows.size(); i++)
    if (_Start.bows[i].old.IsSame(edge)) return int(i);
  Bow bow;
  bow.old = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
  bow.faces[0] = left;
  bow.faces[1] = right;
  BRep_Tool::Range(edge, bow.t[0], bow.t[1]);
  bow.curve = WholeCurveOf(edge);
  if (IsFree(bow.curve) || BRep_Tool::Tolerance(edge) > VertexSize) FindLonger(bow);
  bow.node[0] = NodeOf(TopExp::FirstVertex(bow.old));
  bow.node[1] = NodeOf(TopExp::LastVertex(bow.old));
  _Start.bows.push_back(bow);
  return int(_Start.bows.size()) - 1;
}

// The kernel takes long to find no crossing of surfaces that just touch.
bool GapSearch::TouchSmoothly(const Bow& bow, const gp_Pnt& at) const {
  return OutwardNormal(_Rim.Face(bow.faces[0]), at).Angle(OutwardNormal(_Rim.Face(bow.faces[1]), at)) < SmoothAngle;
}

// Replaces a free-form curve by the line or circle that it is, or by the whole crossing of its two surfaces; one that
// runs a little beside them would get farther off where it goes on.
void GapSearch::FindLonger(Bow& bow) const {
  const gp_Pnt ends[3] = {bow.curve->Value(bow.t[0]), bow.curve->Value((bow.t[0] + bow.t[1]) / 2),
                          bow.curve->Value(bow.t[1])};
  std::vector<Handle(Geom_Curve)> curves;
  if (const Handle(Geom_Curve) simple = SimpleCurveOf(bow.old); IsFree(bow.curve) && !simple.IsNull()) {
    curves.push_back(simple);
  } else if (!_Rim.SameSurfaces(bow.faces[0], bow.faces[1]) && !TouchSmoothly(bow, ends[1])) {
    curves = _Rim.Crossings(bow.faces[0], bow.faces[1]);
  } else if (const auto line = SurfaceLineBetween(bow.old, _Rim.Face(bow.faces[0]), _Rim.Face(bow.faces[1]));
             !line.IsNull()) {
    curves.push_back(line);
  }
  const double off = std::max(GapTolerance, 2 * BRep_Tool::Tolerance(bow.old));
  for (Handle(Geom_Curve) curve : curves) {
    auto from = ParameterOn(curve, ends[0], off), over = ParameterOn(curve, ends[1], off),
         to = ParameterOn(curve, ends[2], off);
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

GapSearch::Front GapSearch::SideFront(int half, int left, int right) {
  const TopoDS_Edge& edge = _Rim.Halves()[half].edge;
  Front front;
  front.id = _FrontIds++;
  front.side = SideBow(edge, left, right);
  const Bow& bow = _Start.bows[front.side];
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

// Fronts on the curves where two faces meet, from their points nearest to the given one, nearest first. Curves that lie
// farther off are left out.
std::vector<GapSearch::Front> GapSearch::FrontsNear(int left, int right, const gp_Pnt& point, double distance) {
  std::vector<Front> fronts;
  for (const Handle(Geom_Curve) & curve : _Rim.Crossings(left, right))
    if (const auto t = PlaceOn(curve, point, distance)) {
      Front front;
      front.id = _FrontIds++;
      front.curve = BegunOpposite(curve, *t);
      front.t = front.curve == curve ? *t : *ParameterOn(front.curve, point, distance);
      front.faces[0] = left;
      front.faces[1] = right;
      fronts.push_back(front);
    }
  const auto off = [&](const Front& front) { return front.curve->Value(front.t).Distance(point); };
  std::ranges::stable_sort(fronts, [&](auto& a, auto& b) { return off(a) < off(b); });
  return fronts;
}

// ---- Growing the fronts

// How far a point is from where the two faces of the front ended.
double GapSearch::DistanceToBorder(const Front& front, const gp_Pnt& point) const {
  double sum = 0;
  for (int face : front.faces) {
    double least = 1e100;
    for (const gp_Pnt& sample : _Rim.SamplesOf(face)) least = std::min(least, sample.Distance(point));
    if (least < 1e100) sum += least;
  }
  return sum;
}

// Faces around a gap grow as a rule: their old border lies on the inner side of the new edge. That tells which way a
// front runs; 0 when it does not. Where two rounds of one side cross, their curve has a bend: each way counts by
// itself.
int GapSearch::SenseOf(const Front& front, const gp_Pnt& from) const {
  const double step = _Rim.Width() / 100 / std::max(front.curve->DN(front.t, 1).Magnitude(), 1e-9);
  const auto inwards = [&](int sense) {
    const gp_Vec way(front.curve->Value(front.t), front.curve->Value(front.t + sense * step));
    if (way.Magnitude() < gp::Resolution()) return 0.;
    const gp_Vec along = way.Normalized();
    double sum = 0;
    for (int side : {0, 1}) {
      const std::vector<gp_Pnt>& border = _Rim.SamplesOf(front.faces[side]);
      const auto nearer = [&](const gp_Pnt& a, const gp_Pnt& b) { return a.Distance(from) < b.Distance(from); };
      const auto nearest = std::min_element(border.begin(), border.end(), nearer);
      if (nearest == border.end() || nearest->Distance(from) < GapTolerance) continue;
      // The face on the left of the front runs back along it.
      const gp_Vec inner =
          gp_Vec(OutwardNormal(_Rim.Face(front.faces[side]), from)).Crossed(side == 0 ? -along : along);
      sum += inner.Dot(gp_Vec(from, *nearest).Normalized());
    }
    return sum;
  };
  constexpr double CLEAR = 0.1;
  const double clear = (inwards(1) - inwards(-1)) / 2;
  return clear > CLEAR ? 1 : clear < -CLEAR ? -1 : 0;
}

// Whether the two faces of a front touch smoothly there.
bool GapSearch::StartsSmoothly(const Front& front) {
  const auto [known, isNew] = _Touching.try_emplace(front.id);
  const gp_Pnt at = front.curve->Value(front.t);
  const auto normal = [&](int side) { return OutwardNormal(_Rim.Face(front.faces[side]), at); };
  if (isNew) known->second = normal(0).Angle(normal(1)) < SmoothAngle;
  return known->second;
}

// Which way a face goes on from a smooth edge that it shares with its neighbour: beyond that edge a round turns back.
// Nothing for sharp ones.
std::optional<gp_Vec> GapSearch::InwardsFrom(const Front& front, double t, int side) const {
  const gp_Pnt point = front.curve->Value(t);
  const gp_Vec own = OutwardNormal(_Rim.Face(front.faces[side]), point),
               other = OutwardNormal(_Rim.Face(front.faces[1 - side]), point);
  if (own.Angle(other) > SmoothAngle) return {};
  return own.Crossed(front.curve->DN(t, 1) * (side == 0 ? -front.sense : front.sense)).Normalized();
}

// Whether region i or its neighbours would have to run on beyond smooth edges on their other sides to close it. A flat
// one may do so where the round there has ended.
bool GapSearch::IsBeyondTangent(const Cycle& cycle, int i, const gp_Pnt& point) {
  const int n = int(cycle.regions.size()), l = (i + n - 1) % n, r = (i + 1) % n;
  const auto isBeyond = [&](const Front& front, int side) {
    const auto [known, isNew] = _Beyond.try_emplace({front.id, side, point.X(), point.Y(), point.Z()});
    if (!isNew) return known->second;
    if (!StartsSmoothly(front)) return false;
    const auto t = PlaceOn(front.curve, point, _Farthest);
    const auto inwards = t ? InwardsFrom(front, *t, side) : std::nullopt;
    return known->second = inwards && gp_Vec(front.curve->Value(*t), point).Dot(*inwards) < -GapTolerance;
  };
  const auto meetsHere = [&](const Front& front) {
    return front.id == cycle.fronts[l].id || front.id == cycle.fronts[i].id ||
           (n == 3 && front.id == cycle.fronts[r].id);
  };
  const auto bounds = [&](const Front& front, int region) {
    return !meetsHere(front) && (std::ranges::any_of(cycle.fronts, [&](auto& each) { return each.id == front.id; }) ||
                                 !_Rim.SurfaceOf(cycle.regions[region].face)->IsKind(STANDARD_TYPE(Geom_Plane)));
  };
  return std::ranges::any_of(std::array{l, i, r}, [&](int region) {
    return std::ranges::any_of(std::array{0, 1}, [&](int end) {
      const int side = cycle.regions[region].sides[end];
      return side != NONE && bounds(_SideFronts[side], region) && isBeyond(_SideFronts[side], 1 - end);
    });
  });
}

// How far the curve of a front lies off the middle between the old borders of its two faces, near its start, as a share
// of the way between them.
double GapSearch::DistanceToMiddle(const Front& front) const {
  const gp_Pnt start = front.curve->Value(front.t);
  const auto distanceTo = [&](int side, const gp_Pnt& point) {
    double least = 1e100;
    for (const gp_Pnt& sample : _Rim.SamplesOf(front.faces[side]))
      if (sample.Distance(start) > GapTolerance)
        least = std::min(least, sample.Distance(point));  // else they meet there
    return least;
  };
  const double reach = std::max(std::min(distanceTo(0, start), distanceTo(1, start)), _Rim.Width() / 2);
  const double speed = std::max(front.curve->DN(front.t, 1).Magnitude(), 1e-9);
  const double period = PeriodOf(front.curve);
  const double way = period > 0 ? std::min(reach / speed, period / 2) : reach / speed;  // the kernel counts the turns
  double sum = 0;
  for (const double share : {-1., -0.5, 0.5, 1.}) {
    const gp_Pnt point = front.curve->Value(front.t + share * way);
    const double one = distanceTo(0, point), other = distanceTo(1, point);
    sum += std::abs(one - other) / std::max(one + other, GapTolerance);
  }
  return sum;
}

// Where a curve runs through a point, or within a distance of it.
std::optional<double> GapSearch::PlaceOn(const Handle(Geom_Curve) & curve, const gp_Pnt& point, double distance) const {
  const auto [known, isNew] =
      _Places.try_emplace({curve, std::array<double, 4>{point.X(), point.Y(), point.Z(), distance}});
  if (!isNew) return known->second;
  if (const auto spline = Handle(Geom_BSplineCurve)::DownCast(curve); !spline.IsNull())
    EditEffort::Spend(WORK_OF_PLACE + WORK_OF_POLE * spline->NbPoles());
  known->second = ParameterOn(curve, point, distance);
  return known->second;
}

// The parameter at which a front reaches the point that `t` stands for; nothing when that lies behind it.
std::optional<double> GapSearch::Reach(const Front& front, double t) const {
  const double period = PeriodOf(front.curve);
  const double slack = GapTolerance / std::max(front.curve->DN(front.t, 1).Magnitude(), 1e-9);
  const double back = front.behind + slack;
  if (period <= 0) return front.sense * (t - front.t) < -back ? std::nullopt : std::optional(t);
  double ahead = std::fmod(t - front.t, period);
  if (ahead < 0) ahead += period;
  if (ahead < slack || ahead > period - slack) return front.t;
  const double along = front.sense < 0 ? period - ahead : ahead;
  if (front.sense != 0 && period - along < std::min(back, along)) return front.t - front.sense * (period - along);
  if (front.sense > 0) return front.t + ahead;
  if (front.sense < 0) return front.t + ahead - period;
  const auto costOf = [&](double way) {
    const double to = front.t + way;
    return DistanceToBorder(front, front.curve->Value(front.t + way / 2)) +
           LengthOf(front.curve, std::min(front.t, to), std::max(front.t, to));
  };
  return costOf(ahead) <= costOf(ahead - period) ? front.t + ahead : front.t + ahead - period;
}

std::optional<double> GapSearch::Reach(const Front& front, const gp_Pnt& point) const {
  const auto t = PlaceOn(front.curve, point, GapTolerance);
  return t ? Reach(front, *t) : std::nullopt;
}

bool GapSearch::AreOneLine(const Front& one, const Front& other) const {
  // A curve may stand still where it begins: the kernel takes seconds to find a place that lies many turns away.
  const double most = (one.curve->LastParameter() - one.curve->FirstParameter()) / 4;
  const double step = std::min(_Rim.Width() / std::max(one.curve->DN(one.t, 1).Magnitude(), 1e-9), most);
  return std::ranges::all_of(std::array{-step, 0., step}, [&](double ahead) {
    return PlaceOn(other.curve, one.curve->Value(one.t + ahead), GapTolerance).has_value();
  });
}

bool GapSearch::GoTheSameWay(const Front& one, const Front& other) {
  return one.curve->DN(one.t, 1) * one.sense * (other.curve->DN(other.t, 1) * other.sense) >= 0;
}

double GapSearch::LengthOf(const Handle(Geom_Curve) & curve, double from, double to) const {
  const auto [known, isNew] = _Lengths.try_emplace({curve, from, to});
  if (isNew) known->second = LengthBetween(curve, from, to);
  return known->second;
}

// Where two fronts between the same surfaces can run into each other.
void GapSearch::AddJoin(const Front& left, const Front& right, std::vector<Meeting>& meetings) const {
  if (left.side != NONE && left.side == right.side) return;  // both ends of one edge
  const gp_Pnt from = left.curve->Value(left.t), to = right.curve->Value(right.t);
  if (left.node == right.node) {  // once around, from the only node
    if (const double period = PeriodOf(left.curve); period > 0)
      meetings.push_back({to, true, LengthBetween(left.curve, 0, period)});
  } else if (const auto l = Reach(left, to); l && Reach(right, from)) {
    const double off = DistanceToBorder(left, left.curve->Value((left.t + *l) / 2));
    meetings.push_back({to, true, OFF_WEIGHT * off + LengthBetween(left.curve, left.t, *l)});
  }
}

// Where two fronts can meet in a corner. `near` tells which places count as one.
void GapSearch::AddCorner(const Front& left, const Front& right, const gp_Pnt& point, double near,
                          std::vector<Meeting>& meetings) const {
  if (std::ranges::any_of(meetings, [&](const Meeting& other) { return other.point.Distance(point) < near; })) return;
  const auto l = Reach(left, point), r = Reach(right, point);
  if (!l || !r) return;
  const double off = std::max(DistanceToBorder(left, point), DistanceToBorder(right, point));
  if (off >= _Farthest) return;
  const double runs[] = {LengthOf(left.curve, left.t, *l), LengthOf(right.curve, right.t, *r)};
  // More than three faces can meet in one corner. That this one lies there has been decided already.
  const bool isThere = (left.side == NONE && runs[0] < GapTolerance) || (right.side == NONE && runs[1] < GapTolerance);
  // Where both edges only get shorter, nothing is left of the face: rather any other way.
  const auto isBehind = [](const Front& front, double t, double run) {
    return front.side != NONE && front.sense * (t - front.t) < 0 && run > GapTolerance;
  };
  const bool vanishes = isBehind(left, *l, runs[0]) && isBehind(right, *r, runs[1]);
  meetings.push_back(
      {point, false,
       (isThere ? 0 : OFF_WEIGHT * off) + std::max(runs[0], runs[1]) + (vanishes ? OFF_WEIGHT * _Farthest : 0)});
}

// Where region i can be closed, nearest first.
const std::vector<GapSearch::Meeting>& GapSearch::MeetingsOf(const Cycle& cycle, int i) {
  const int n = int(cycle.regions.size());
  const Front &left = cycle.fronts[(i + n - 1) % n], &right = cycle.fronts[i];
  auto [found, isNew] = _Meetings.try_emplace(std::pair(left.id, right.id));
  std::vector<Meeting>& meetings = found->second;
  if (!isNew) return meetings;
  const int before = cycle.regions[(i + n - 1) % n].face, after = cycle.regions[(i + 1) % n].face;

  if (_Rim.SameSurfaces(before, after)) {
    const bool areHalves = before != after && _Rim.AreNeighbours(before, after);  // these stay halves
    if (!areHalves) AddJoin(left, right, meetings);
    return meetings;
  }
  // A curve that touches a face smoothly crosses it many times at one place, and nobody knows just where. That comes
  // second, and counts as known where the other curve met its face nearby.
  const bool isRightVague = StartsSmoothly(left), isLeftVague = StartsSmoothly(right);
  const auto add = [&](const gp_Pnt& point, bool isVague) {
    AddCorner(left, right, point, isVague ? VagueTolerance : GapTolerance, meetings);
  };
  const auto addLeft = [&] {
    for (double t : _Rim.Crossings(left.curve, after)) add(left.curve->Value(t), isLeftVague);
  };
  if (!isLeftVague) addLeft();
  for (double t : _Rim.Crossings(right.curve, before)) add(right.curve->Value(t), isRightVague);
  if (isLeftVague) addLeft();
  // Rounded by a file, both may just miss their faces, as the tracks of unequal rounds on one plane.
  if (isLeftVague && isRightVague && meetings.empty())
    if (const auto passing = WherePassing(left.curve, right.curve)) add(*passing, true);
  // A region that only touches the gap is closed where it does, unless its two edges are one line: then only when both
  // would go on along it, as where a shaft touches the walls beside it.
  if (AreOneLine(left, right) ? GoTheSameWay(left, right) : left.node == right.node)
    for (const Front& front : {left, right}) add(front.curve->Value(front.t), false);
  std::ranges::sort(meetings, [](auto& a, auto& b) { return a.cost < b.cost; });
  return meetings;
}

namespace {

// Ends a front at a node; what it traced becomes border of the regions on both sides.
template <class Front, class Region>
void Finish(GapPlan& plan, const Front& front, int node, double t, Region& left, Region& right) {
  if (front.side != NONE) {
    Bow& bow = plan.bows[front.side];
    const int end = front.sense > 0 ? 1 : 0;
    bow.t[end] = t;
    bow.node[end] = node;
    return;
  }
  const bool forward = t > front.t;
  Bow bow;
  bow.curve = front.curve;
  bow.t[forward ? 0 : 1] = front.t;
  bow.t[forward ? 1 : 0] = t;
  bow.node[forward ? 0 : 1] = front.node;
  bow.node[forward ? 1 : 0] = node;
  bow.faces[0] = left.face;
  bow.faces[1] = right.face;
  const int id = int(plan.bows.size());
  plan.bows.push_back(bow);
  left.tail.insert(left.tail.begin(), {id, !forward});
  right.head.push_back({id, forward});
}

// The border that arrives beside one region goes on beside the other.
template <class Region>
void Connect(GapPlan& plan, const Region& from, const Region& to) {
  GapPlan::Link link{from.face, from.arrive, from.head, to.leave};
  link.pieces.insert(link.pieces.end(), to.tail.begin(), to.tail.end());
  plan.links.push_back(link);
}

// One node out of two at one point; nothing when both are vertices of the solid.
std::optional<int> Unified(GapPlan& plan, int a, int b) {
  a = plan.Resolved(a);
  b = plan.Resolved(b);
  if (a == b) return a;
  if (!plan.nodes[a].old.IsNull()) std::swap(a, b);
  if (!plan.nodes[a].old.IsNull()) return {};
  plan.nodes[a].same = b;
  return b;
}

// Almost all stretches tell by their ends alone that they are not: to measure a free-form curve takes long.
bool IsShort(const Handle(Geom_Curve) & curve, double from, double to) {
  return curve->Value(from).Distance(curve->Value(to)) < GapTolerance && LengthBetween(curve, from, to) < GapTolerance;
}

// The node that a front finds at `t`: its own start, or the far end of its side edge, which shrinks away then.
template <class Front>
int NodeAt(const GapPlan& plan, const Front& front, double t) {
  if (IsShort(front.curve, front.t, t)) return front.node;
  if (front.side == NONE) return NONE;
  const Bow& bow = plan.bows[front.side];
  const int far = front.sense > 0 ? 0 : 1;
  return IsShort(bow.curve, t, bow.t[far]) ? bow.node[far] : NONE;
}

}  // namespace

// Closes region i where its fronts meet. The answer are the fronts that may go on between its neighbours, in the place
// of the one on its left: where two tubes cross, more than one curve runs through the point.
std::vector<GapSearch::Front> GapSearch::Meet(State& state, int i, const gp_Pnt& point) {
  GapPlan& plan = state.plan;
  const int n = int(state.regions.size()), l = (i + n - 1) % n, r = (i + 1) % n;
  const Front left = state.fronts[l], right = state.fronts[i];
  const double tl = *Reach(left, point), tr = *Reach(right, point);
  const int atLeft = NodeAt(plan, left, tl), atRight = NodeAt(plan, right, tr);
  std::optional<int> node = int(plan.nodes.size());
  plan.nodes.push_back({point});
  for (int known : {atLeft, atRight})
    if (known != NONE && !(node = Unified(plan, *node, known))) return {};
  plan.nodes[*node].passing = false;
  if (atLeft != left.node) Finish(plan, left, *node, tl, state.regions[l], state.regions[i]);
  if (atRight != right.node) Finish(plan, right, *node, tr, state.regions[i], state.regions[r]);
  Connect(plan, state.regions[i], state.regions[i]);

  std::vector<Front> next = FrontsNear(state.regions[l].face, state.regions[r].face, point, GapTolerance);
  for (Front& front : next) {
    front.node = *node;
    if (_FacesGrow) front.sense = SenseOf(front, point);
  }
  if (next.size() > 1) {
    std::map<int, double> off;
    for (const Front& front : next) off[front.id] = DistanceToMiddle(front);
    std::ranges::stable_sort(next, {}, [&](const Front& front) { return off[front.id]; });
    // Rather another order than a curve that runs across the gap.
    constexpr int MANY_DOUBTS = 4;
    constexpr double CLEAR = 0.5;
    const double most = off[next.front().id] + CLEAR;
    if (state.doubts < MANY_DOUBTS) std::erase_if(next, [&](const Front& front) { return off[front.id] > most; });
  }
  state.fronts.erase(state.fronts.begin() + i);
  state.regions.erase(state.regions.begin() + i);
  return next;
}

// Lets the fronts on both sides of region i run into each other; its neighbours become one region.
bool GapSearch::Join(State& state, int i) const {
  GapPlan& plan = state.plan;
  const int n = int(state.regions.size()), l = (i + n - 1) % n, r = (i + 1) % n;
  const Front left = state.fronts[l], right = state.fronts[i];
  const double period = PeriodOf(left.curve);
  const bool leftMoves = left.side != NONE || right.side == NONE;
  const Front &moving = leftMoves ? left : right, &waiting = leftMoves ? right : left;
  if (left.side == NONE && left.node == right.node && period > 0) {
    const double around = left.t + period * (left.sense < 0 ? -1 : 1);
    Finish(plan, left, left.node, around, state.regions[l], state.regions[i]);
  } else {
    const auto t = Reach(moving, waiting.curve->Value(waiting.t));
    if (!t) return false;
    const int known = NodeAt(plan, moving, *t);
    const auto node = known == NONE ? waiting.node : Unified(plan, waiting.node, known);
    if (!node) return false;
    if (known != moving.node)
      Finish(plan, moving, *node, *t, state.regions[leftMoves ? l : i], state.regions[leftMoves ? i : r]);
    if (left.side != NONE && right.side != NONE) plan.nodes[*node].passing = true;
  }
  Connect(plan, state.regions[i], state.regions[i]);
  Connect(plan, state.regions[r], state.regions[l]);
  if (n == 2) return true;

  Region& kept = state.regions[l];
  const Region& other = state.regions[r];
  if (kept.face != other.face) plan.merged.push_back({kept.face, other.face});
  kept.leave = other.leave;
  kept.sides[1] = other.sides[1];
  kept.tail = other.tail;
  kept.run.insert(kept.run.end(), other.run.begin(), other.run.end());
  state.fronts[l] = state.fronts[r];
  for (int gone : {std::max(i, r), std::min(i, r)}) {
    state.regions.erase(state.regions.begin() + gone);
    state.fronts.erase(state.fronts.begin() + gone);
  }
  return true;
}

bool GapSearch::Search(const std::vector<Cycle>& cycles) {
  _Steps = _Offers = 0;
  _Explored.clear();
  for (int doubts : {0, 1, 2, 4, 100}) {  // an early mistake is found before all that follows from it has been tried
    State state;
    state.plan = _Start;
    state.doubts = doubts;
    if (TakeUp(state, cycles, 0)) return true;
    if (_Offers >= MAX_OFFERS || _Steps > _MostSteps) return false;
  }
  return false;
}

bool GapSearch::TakeUp(State& state, const std::vector<Cycle>& cycles, size_t next) {
  if (next == cycles.size()) return !_Accept || Offer(state.plan);
  static_cast<Cycle&>(state) = cycles[next];
  state.closed += HashOf({int(next)}, {});
  if (!state.fronts.empty()) return Advance(state, cycles, next);
  // A whole loop goes: the face closes over a hole.
  return _Rim.Face(state.regions[0].face).NbChildren() > 1 && TakeUp(state, cycles, next + 1);
}

// Regions can be closed in many orders, which all lead to the same plan.
bool GapSearch::Offer(const GapPlan& plan) {
  std::vector<std::array<long, 5>> looks;
  for (const Bow& bow : plan.bows) {
    const auto [least, most] = std::minmax(bow.faces[0], bow.faces[1]);
    const gp_Pnt middle = bow.curve->Value((bow.t[0] + bow.t[1]) / 2);
    std::array<long, 5> look{least, most};
    for (int axis : {0, 1, 2}) look[2 + axis] = std::lround(middle.Coord(axis + 1) / GapTolerance);
    looks.push_back(look);
  }
  std::ranges::sort(looks);
  if (!_Offered.insert(looks).second) return false;
  _Offers++;
  const auto free = std::ranges::count_if(plan.bows, [](const Bow& bow) { return IsFree(bow.curve); });
  EditEffort::Spend(WORK_OF_OFFER + WORK_OF_FREE_BORDER * double(free));
  return _Accept(plan);
}

bool GapSearch::Advance(const State& state, const std::vector<Cycle>& cycles, size_t current) {
  EditEffort::RefuseWhenSpent();
  EditEffort::Spend(WORK_OF_STEP);
  if (state.regions.size() < 2) return false;
  const auto [known, isNew] = _Explored.try_emplace(state.closed, state.doubts);
  if (!isNew && std::exchange(known->second, std::max(known->second, state.doubts)) >= state.doubts) return false;
  if (++_Steps > _MostSteps) return false;
  if (state.regions.size() == 2) {
    State joined = state;
    return Join(joined, 1) && TakeUp(joined, cycles, current + 1);
  }
  std::vector<std::pair<Meeting, int>> choices;
  for (int i = 0; i < int(state.regions.size()); i++)
    for (const Meeting& meeting : MeetingsOf(state, i)) {
      choices.push_back({meeting, i});
      if (IsBeyondTangent(state, i, meeting.point)) choices.back().first.cost += OFF_WEIGHT * _Farthest;
    }
  std::ranges::stable_sort(choices, [](auto& a, auto& b) { return a.first.cost < b.first.cost; });
  State closer = state;
  for (auto choice = choices.begin(); choice != choices.end(); ++choice) {
    const auto& [meeting, i] = *choice;
    const std::optional<bool> closed = Close(closer, i, meeting, cycles, current);
    if (closed.value_or(false)) return true;
    // Where four faces meet in one corner, only two of them may do so that are closed there one after the other.
    const auto isThere = [&](auto& other) { return other.first.point.Distance(meeting.point) < GapTolerance; };
    if (const auto there = std::find_if(choice + 1, choices.end(), isThere); !closed && there != choices.end()) {
      std::rotate(choice + 1, there, there + 1);
      continue;
    }
    if (closer.doubts-- == 0 || _Offers >= MAX_OFFERS || _Steps > _MostSteps) return false;
  }
  return false;
}

// Nothing where the neighbours of the region do not meet then.
std::optional<bool> GapSearch::Close(const State& state, int i, const Meeting& meeting,
                                     const std::vector<Cycle>& cycles, size_t current) {
  State closer = state;
  const int n = int(state.regions.size());
  closer.closed += HashOf(
      {state.regions[(i + n - 1) % n].face, state.regions[i].face, state.regions[(i + 1) % n].face, meeting.joins},
      meeting.point);
  if (meeting.joins) return Join(closer, i) && Advance(closer, cycles, current);
  const std::vector<Front> fronts = Meet(closer, i, meeting.point);
  if (fronts.empty()) return {};
  const size_t left = i > 0 ? i - 1 : closer.fronts.size() - 1;
  const size_t closed = closer.closed;
  for (size_t choice = 0; choice < fronts.size(); choice++) {
    closer.fronts[left] = fronts[choice];
    closer.closed = closed + choice;
    if (Advance(closer, cycles, current)) return true;
  }
  return false;
}

}  // namespace kernel
