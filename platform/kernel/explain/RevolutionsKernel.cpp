#include "RevolutionsKernel.h"

#include <TopoDS_Wire.hxx>
#include <gp_Ax3.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "AxialPlaces.h"
#include "FaceRange.h"
#include "GroupsKernel.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

namespace {

// A flat face with the faces around it, of which one at least is free-form.
struct End {
  int face;
  std::vector<int> sides;
};

std::optional<End> EndAt(const FaceGraph& graph, int face) {
  if (FormOf(graph.Face(face)).kind != SurfaceKind::Plane) return {};
  End end{face, {}};
  for (const TopoDS_Edge& edge : EachEdge(BRepTools::OuterWire(graph.Face(face)))) {
    const int link = graph.FindLink(edge), side = link < 0 ? -1 : graph.Across(link, face);
    if (side < 0) return {};
    AddOnce(end.sides, side);
  }
  std::ranges::sort(end.sides);
  const auto isFree = [&](int side) { return FormOf(graph.Face(side)).kind == SurfaceKind::Free; };
  return std::ranges::any_of(end.sides, isFree) ? std::optional(end) : std::nullopt;
}

// Whether the sides hold the border of the first end when it has turned half the way, and the other end holds it then.
bool Turns(const FaceGraph& graph, const End& from, const End& to, const gp_Ax1& axis, double angle) {
  const auto turned = [&](const gp_Pnt& point, double part) { return point.Rotated(axis, part * angle); };
  for (const TopoDS_Edge& edge : EachEdge(BRepTools::OuterWire(graph.Face(from.face)))) {
    const TopoDS_Face& side = graph.Face(graph.Across(graph.FindLink(edge), from.face));
    for (double fraction : {0.0, 0.3, 0.7}) {
      const gp_Pnt point = PointAt(edge, fraction);
      if (LocateInFace(graph.Face(to.face), turned(point, 1)) != 0) return false;
      if (ProjectOnSurface(side, turned(point, 0.5)).distance > LengthTolerance) return false;
    }
  }
  return true;
}

std::optional<Revolution> BendBetween(const FaceGraph& graph, const End& from, const End& to) {
  const gp_Ax3 start = FormOf(graph.Face(from.face)).frame, end = FormOf(graph.Face(to.face)).frame;
  if (from.sides != to.sides || start.Direction().IsParallel(end.Direction(), SmoothAngle)) return {};
  // About the line in which both ends would meet.
  const gp_Vec along = gp_Vec(start.Direction()).Crossed(gp_Vec(end.Direction()));
  const gp_Vec within = along.Crossed(gp_Vec(start.Direction()));
  const double way =
      gp_Vec(start.Location(), end.Location()).Dot(gp_Vec(end.Direction())) / within.Dot(gp_Vec(end.Direction()));
  const gp_Pnt foot = start.Location().Translated(within * way);
  Revolution bend;
  const gp_Pnt inside = InnerPoint(graph.Face(from.face));
  // So that the turn leads into the material.
  bend.axis = gp_Ax1(foot, along);
  const auto armAt = [&](const gp_Pnt& point) {
    const gp_Vec arm(foot, point);
    return gp_Dir(arm - arm.Dot(gp_Vec(bend.axis.Direction())) * gp_Vec(bend.axis.Direction()));
  };
  bend.start = armAt(inside);
  if (gp_Vec(bend.axis.Direction().Crossed(bend.start)).Dot(gp_Vec(OutwardNormal(graph.Face(from.face), inside))) > 0)
    bend.axis.Reverse();
  const gp_Pnt beyond = InnerPoint(graph.Face(to.face));
  bend.angle = bend.start.AngleWithRef(armAt(beyond), bend.axis.Direction());
  if (bend.angle < 0) bend.angle += 2 * std::numbers::pi;
  if (!Turns(graph, from, to, bend.axis, bend.angle)) return {};
  bend.adds = bend.isPart = true;
  for (int side : from.sides) bend.faces.push_back(graph.Face(side));
  bend.ends = {graph.Face(from.face), graph.Face(to.face)};
  bend.profile = BRepTools::OuterWire(graph.Face(from.face));
  return bend;
}

// Parts of rings between two flat ends whose free-form sides do not tell how they turn: the ends do.
std::vector<Revolution> FreeBends(const FaceGraph& graph) {
  std::vector<End> ends;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (std::optional<End> end = EndAt(graph, face)) ends.push_back(std::move(*end));
  std::vector<Revolution> bends;
  for (std::size_t i = 0; i < ends.size(); ++i)
    for (std::size_t k = i + 1; k < ends.size(); ++k)
      if (std::optional<Revolution> bend = BendBetween(graph, ends[i], ends[k])) bends.push_back(std::move(*bend));
  return bends;
}

// How much of a full turn arcs cover together, but for gaps between them other than the widest, and where that begins.
struct Turn {
  double start = 0, angle = 0;
};
Turn TurnOf(std::vector<std::pair<double, double>> arcs) {
  if (arcs.empty()) return {};
  for (auto& [from, to] : arcs) {
    const double whole = 2 * ZavMathPI * std::floor(from / (2 * ZavMathPI));
    from -= whole, to -= whole;
  }
  std::ranges::sort(arcs);
  double end = arcs[0].second, gap = -1;
  Turn turn;
  const auto look = [&](double next) {
    if (next - end > gap) gap = next - end, turn.start = next;
  };
  for (const auto& [from, to] : arcs) look(from), end = std::max(end, to);
  look(arcs[0].first + 2 * ZavMathPI);
  turn.angle = gap <= SmoothAngle ? 2 * ZavMathPI : std::max(0., 2 * ZavMathPI - gap);
  return turn;
}

// Whether the section is closed and all of it shows in the half-planes where the turn begins and ends: then nothing was
// cut off.
bool IsPartTurn(const Revolution& revolution) {
  const double around = revolution.angle > 2 * ZavMathPI - SmoothAngle ? 0 : LengthAroundSection(revolution);
  if (around == 0) return false;
  std::vector<TopoDS_Face> faces = revolution.faces;
  faces.insert(faces.end(), revolution.caps.begin(), revolution.caps.end());
  const gp_Dir& axis = revolution.axis.Direction();
  const auto showsAll = [&](const gp_Dir& outwards) {
    const gp_Vec normal(axis.Crossed(outwards));
    double length = 0;
    for (const TopoDS_Face& face : faces)
      for (const TopoDS_Edge& edge : EachEdge(face)) {
        // What goes round close to the axis hardly leaves the half-plane.
        const CurveForm form = FormOf(edge);
        if (form.kind == CurveKind::Circle && form.frame.Direction().IsParallel(axis, SmoothAngle)) continue;
        const auto lies = [&](double fraction) {
          const gp_Vec arm(revolution.axis.Location(), PointAt(edge, fraction));
          const double least = fraction == 0 || fraction == 1 ? -LengthTolerance : 0;  // it may end on the axis
          return std::abs(arm.Dot(normal)) <= LengthTolerance && arm.Dot(gp_Vec(outwards)) > least;
        };
        if (lies(0) && lies(0.4) && lies(1)) length += MeasureLength(edge).amount;
      }
    return std::abs(length - around) <= 1e-4 * around;
  };
  return showsAll(revolution.start) && showsAll(revolution.start.Rotated(revolution.axis, revolution.angle));
}

// The widest place of all faces that turn about an axis tells whether material was put on.
class WidestPlace {
 public:
  explicit WidestPlace(const gp_Ax1& axis) : _Axis(axis) {}

  void Look(const TopoDS_Face& face, const gp_Pnt& place) {
    const gp_Vec outwards = FromAxis(_Axis, place);
    if (outwards.Magnitude() <= _Widest + LengthTolerance) return;
    _Widest = outwards.Magnitude();
    _Adds = gp_Vec(OutwardNormal(face, place)) * outwards > 0;
  }
  void Look(const FaceGraph& graph, int face) {
    Look(graph.Face(face), InnerPoint(graph.Face(face)));
    for (int link : graph.LinksOf(face))
      for (double fraction : {0.0, 0.25, 0.5, 0.75}) {
        const TopoDS_Edge& edge = graph.Edge(link);
        Look(graph.Face(face), PointAt(edge, fraction));
      }
  }
  bool Adds() const { return _Adds; }

 private:
  const gp_Ax1 _Axis;
  double _Widest = -1;
  bool _Adds = false;
};

class TurnedFaces {
 public:
  // What slots and flats left of a ring or of a round face may count as one, so that the faces beyond belong to it.
  TurnedFaces(const FaceGraph& graph, bool acrossSlots)
      : _Graph(graph),
        _AcrossSlots(acrossSlots),
        _Forms(FormsOf(graph)),
        _Taken(graph.NbFaces(), false),
        _Borders(graph.NbFaces()) {
    for (int face = 0; face < graph.NbFaces(); ++face) _Free.push_back(FreeTurnOf(graph.Face(face)));
  }

  std::vector<Revolution> Find() {
    // Rounds that were stored as free forms tell their axis less exactly; a ball turns about any.
    const auto rank = [&](int face) {
      const SurfaceKind kind = _Forms[face].kind;
      return kind == SurfaceKind::Sphere ? 2 : kind == SurfaceKind::Torus || kind == SurfaceKind::Free ? 1 : 0;
    };
    std::vector<int> seeds;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (IsRound(face) || _Forms[face].kind == SurfaceKind::Sphere) seeds.push_back(face);
    std::ranges::stable_sort(seeds, {}, rank);
    std::vector<Revolution> revolutions;
    for (int seed : seeds) {
      if (_Taken[seed]) continue;
      Revolution revolution = GrowFrom(seed, AxisOf(seed));
      // A rounded edge turns, too, but nobody turned it.
      const auto wasTurned = [&] {
        return revolution.angle > ZavMathPI + SmoothAngle || !revolution.limits.empty() || revolution.isPart;
      };
      if (!wasTurned() && _Forms[seed].kind == SurfaceKind::Sphere && !IsRoundedCorner(seed))
        revolution = GrowFrom(seed, AxisThroughMiddle(_Forms[seed], std::exchange(revolution.faces, {})));
      if (wasTurned()) revolutions.push_back(std::move(revolution));
    }
    return revolutions;
  }

 private:
  bool IsRound(int face) const {
    const SurfaceKind kind = _Forms[face].kind;
    return kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone || kind == SurfaceKind::Torus || _Free[face];
  }
  const gp_Ax1& AxisOf(int face) const { return _Free[face] ? _Free[face]->axis : _Forms[face].frame.Axis(); }
  bool Turns(int face, const gp_Ax1& axis) const {
    const bool isAlong = IsRound(face) && AxisOf(face).Direction().IsParallel(axis.Direction(), SmoothAngle);
    return (isAlong || _Forms[face].kind == SurfaceKind::Sphere) &&
           gp_Lin(axis).Distance(AxisOf(face).Location()) <= LengthTolerance;
  }
  // A flat face in which the axis lies.
  bool IsLimit(int face, const gp_Ax1& axis) const {
    const gp_Ax3& frame = _Forms[face].frame;
    return _Forms[face].kind == SurfaceKind::Plane && frame.Direction().IsNormal(axis.Direction(), SmoothAngle) &&
           std::abs(HeightOver(frame, axis.Location())) <= LengthTolerance;
  }

  // A ring or disc, or what slots left of it: nowhere does it reach farther out than the turned faces around it. The
  // floor of a slot lies below the rim of such a face.
  bool IsRing(int cap, const gp_Ax1& axis) const {
    double reach = 0, turned = -1;
    if (_Borders[cap].IsNull()) _Borders[cap] = BRepTools::OuterWire(_Graph.Face(cap));  // many axes ask for it
    for (const TopoDS_Edge& edge : EachEdge(_Borders[cap])) {
      const int link = _Graph.FindLink(edge), other = link < 0 ? -1 : _Graph.Across(link, cap);
      const bool isTurned = other >= 0 && Turns(other, axis);
      if (isTurned && BendAt(_Graph, link) > SmoothAngle) {
        const gp_Pnt rim = MiddlePoint(edge);
        if (ExtentOf({_Graph.Face(other)}, rim, OutwardNormal(_Graph.Face(cap), rim)).second > LengthTolerance)
          return false;
      }
      if (!_AcrossSlots && !isTurned && (other < 0 || !IsLimit(other, axis))) return false;
      for (double fraction : {0.0, 0.5, 1.0}) {
        const double distance = gp_Lin(axis).Distance(PointAt(edge, fraction));
        reach = std::max(reach, distance);
        if (isTurned) turned = std::max(turned, distance);
      }
    }
    return turned >= 0 && reach <= turned + LengthTolerance;
  }

  bool IsRoundedCorner(int ball) const {
    return std::ranges::any_of(_Graph.LinksOf(ball), [&](int link) {
      const int other = _Graph.Across(link, ball);
      return other >= 0 && !SameSurface(_Forms[ball], _Forms[other]) && std::abs(BendAt(_Graph, link)) <= SmoothAngle;
    });
  }
  // Of what is left of a ball, which turns about that, however the ball was drawn. Frees its faces for another try.
  gp_Ax1 AxisThroughMiddle(const SurfaceForm& ball, const std::vector<TopoDS_Face>& faces) {
    const gp_Pnt& centre = ball.frame.Location();
    gp_Vec middle;
    for (const TopoDS_Face& face : faces) {
      _Taken[_Graph.FindFace(face)] = false;
      const Measure area = MeasureArea(face);
      if (SameSurface(ball, _Forms[_Graph.FindFace(face)])) middle += gp_Vec(centre, area.centre) * area.amount;
    }
    return middle.Magnitude() > LengthTolerance ? gp_Ax1(centre, middle) : ball.frame.Axis();
  }

  // All that turns about the axis and hangs together with the seed.
  Revolution GrowFrom(int seed, const gp_Ax1& axis) {
    Revolution revolution;
    revolution.axis = axis;
    std::vector<int> found{seed};
    _Taken[seed] = true;
    const gp_Ax3 reference(revolution.axis.Location(), revolution.axis.Direction());
    std::vector<std::pair<double, double>> arcs;
    WidestPlace widest(revolution.axis);
    for (size_t i = 0; i < found.size(); ++i) {
      const int face = found[i];
      const bool cap = _Forms[face].kind == SurfaceKind::Plane, ends = cap && !IsRing(face, revolution.axis);
      (ends ? revolution.seats : cap ? revolution.caps : revolution.faces).push_back(_Graph.Face(face));
      if (ends) continue;
      AddNeighbours(face, revolution, found);
      if (cap) continue;
      arcs.push_back(ArcOf(face, reference));
      widest.Look(_Graph, face);
    }
    const Turn turn = TurnOf(arcs);
    revolution.adds = widest.Adds();
    revolution.angle = turn.angle;
    revolution.start = reference.XDirection().Rotated(revolution.axis, turn.start);
    FindEnds(revolution);
    return revolution;
  }

  void AddNeighbours(int face, Revolution& revolution, std::vector<int>& found) {
    const bool cap = _Forms[face].kind == SurfaceKind::Plane;
    for (const int other : _Graph.NeighboursOf(face)) {
      if (other < 0) continue;
      if (!cap && IsLimit(other, revolution.axis)) AddOnce(revolution.limits, _Graph.Face(other));
      const bool belongs =
          Turns(other, revolution.axis) || (!cap && IsAcross(_Forms[other], revolution.axis.Direction()));
      if (!belongs || std::ranges::find(found, other) != found.end()) continue;
      if (_Forms[other].kind != SurfaceKind::Plane) _Taken[other] = true;
      found.push_back(other);
    }
    for (int other = 0; !cap && _AcrossSlots && other < _Graph.NbFaces(); ++other)
      if (!_Taken[other] && SameSurface(_Forms[face], _Forms[other])) _Taken[other] = true, found.push_back(other);
  }

  // From where to where a face turns, as angles from the reference.
  std::pair<double, double> ArcOf(int face, const gp_Ax3& reference) const {
    if (const SurfaceForm& form = _Forms[face];
        form.kind == SurfaceKind::Sphere && !form.frame.Direction().IsParallel(reference.Direction(), SmoothAngle) &&
        !IsRoundedCorner(face) && !PolesIn(_Graph.Face(face), form, reference.Direction()).empty())
      return {-ZavMathPI, ZavMathPI};
    const FaceRange range(_Graph.Face(face));
    const std::optional<FreeTurn>& free = _Free[face];
    const double half = (free ? free->angle : range.Turn()) / 2;
    gp_Vec own;  // any place in its middle that is not on the axis
    for (const double part : {0.5, 0.0, 1.0}) {
      const gp_Pnt place = free ? free->line->Value(free->first + part * (free->last - free->first))
                                : PointAt(_Graph.Face(face), range.At(0.5, part));
      const gp_Vec arm = FromAxis(reference.Axis(), place);
      if (arm.Magnitude() > own.Magnitude() + LengthTolerance) own = arm;
    }
    const double at = AngleAbout(reference, own);
    return {at - half, at + half};
  }

  void FindEnds(Revolution& revolution) const {
    if (IsPartTurn(revolution)) {
      revolution.isPart = true;
      revolution.ends = EnclosedFaces(_Graph, std::exchange(revolution.limits, {}), revolution.faces);
    } else if (!revolution.adds && !revolution.limits.empty()) {
      // Its ends were cut with it.
      revolution.isPart = true;
      revolution.ends = std::exchange(revolution.limits, {});
    }
  }

  const FaceGraph& _Graph;
  const bool _AcrossSlots;
  const std::vector<SurfaceForm> _Forms;
  std::vector<std::optional<FreeTurn>> _Free;
  std::vector<bool> _Taken;
  mutable std::vector<TopoDS_Wire> _Borders;  // outer ones, once somebody has asked
};

}  // namespace

std::vector<Revolution> RecogniseRevolutions(const FaceGraph& graph) {
  std::vector<Revolution> revolutions = TurnedFaces(graph, true).Find();
  const size_t whole = revolutions.size();
  for (Revolution& part : TurnedFaces(graph, false).Find()) {
    const auto isSame = [&](const Revolution& other) {
      return part.faces.size() == other.faces.size() && part.caps.size() == other.caps.size() &&
             part.faces[0].IsSame(other.faces[0]);
    };
    if (std::none_of(revolutions.begin(), revolutions.begin() + static_cast<long>(whole), isSame))
      revolutions.push_back(std::move(part));
  }
  for (Revolution& bend : FreeBends(graph)) revolutions.push_back(std::move(bend));
  return revolutions;
}

Revolution RevolutionOf(const FormFeature& round) {
  Revolution revolution;
  revolution.axis = round.axis;
  revolution.angle = 2 * ZavMathPI;
  revolution.start = gp_Ax3(round.axis.Location(), round.axis.Direction()).XDirection();
  revolution.adds = round.kind == FormKind::Boss;
  revolution.seats = round.bases;
  for (const TopoDS_Face& face : round.faces)
    (FormOf(face).kind == SurfaceKind::Plane ? revolution.caps : revolution.faces).push_back(face);
  return revolution;
}

namespace {

std::vector<gp_Ax1> AxesAt(const TopoDS_Face& face) {
  if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_SurfaceOfRevolution)
    return {surface.AxeOfRevolution()};
  std::vector<gp_Ax1> axes;
  for (const TopoDS_Edge& edge : EachEdge(face))
    if (const CurveForm form = FormOf(edge); form.kind == CurveKind::Circle) axes.push_back(form.frame.Axis());
  return axes;
}

// Whether one family of the surface's lines are circles about the axis, and the other ones lie in planes through it.
std::optional<FreeTurn> TurnAbout(const gp_Ax1& axis, const TopoDS_Face& face, bool turnsAlongU) {
  constexpr int Steps = 8;  // of less than half a turn each
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  const gp_Ax3 frame(axis.Location(), axis.Direction());
  using Place = AxialPlace;
  const auto at = [&](int turn, int along) {
    const double a = double(turn) / Steps, b = double(along) / Steps;
    return PlaceAbout(frame,
                      surface->Value(u1 + (turnsAlongU ? a : b) * (u2 - u1), v1 + (turnsAlongU ? b : a) * (v2 - v1)));
  };
  const auto turnBetween = [](const Place& a, const Place& b) {
    return std::remainder(b.angle - a.angle, 2 * ZavMathPI);
  };

  std::array<Place, Steps + 1> line;
  for (int along = 0; along <= Steps; ++along) line[along] = at(0, along);
  const auto widest = std::ranges::max_element(line, [](auto& a, auto& b) { return a.radius < b.radius; });
  const int outer = static_cast<int>(widest - line.begin());
  if (widest->radius <= LengthTolerance) return {};
  double angle = 0;
  for (int turn = 0; turn <= Steps; ++turn) {
    const Place reference = at(turn, outer);
    if (turn > 0) angle += turnBetween(at(turn - 1, outer), reference);
    for (int along = 0; along <= Steps; ++along) {
      const Place place = at(turn, along);
      if (std::abs(place.radius - line[along].radius) > LengthTolerance ||
          std::abs(place.height - line[along].height) > LengthTolerance ||
          std::abs(turnBetween(reference, place)) * place.radius > LengthTolerance)
        return {};
    }
  }
  if (turnsAlongU) return FreeTurn{axis, surface->UIso((u1 + u2) / 2), v1, v2, std::abs(angle)};
  return FreeTurn{axis, surface->VIso((v1 + v2) / 2), u1, u2, std::abs(angle)};
}

}  // namespace

std::optional<FreeTurn> FreeTurnOf(const TopoDS_Face& face, double tolerance) {
  if (FormOf(face, tolerance).kind != SurfaceKind::Free) return {};
  for (const gp_Ax1& axis : AxesAt(face))
    for (const bool turnsAlongU : {true, false})
      if (std::optional<FreeTurn> turn = TurnAbout(axis, face, turnsAlongU)) return turn;
  return {};
}

}  // namespace kernel
