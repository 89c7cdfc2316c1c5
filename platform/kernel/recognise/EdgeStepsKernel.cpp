/*
 * Turns the rounds and bevels of a solid into steps that cut away or fill in one edge each.
 * StripsIn splits what the recognisers find into single faces with their borders, and Finder makes
 * an extrusion from a strip between lines and a partial revolution from one between circles. Both
 * ways build a cross-section at one end of the strip, lengthen the step where an end allows it,
 * move the section to the new start and only then draw the profile. Strips that fit neither way
 * are left out.
 */
#include "EdgeStepsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <algorithm>
#include <cmath>

#include "ChamferFeaturesKernel.h"
#include "FeaturesKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Cut across: where the strip ends on its sides, and where these meet.
struct Section {
  // All in one plane across the strip; Move keeps them together when the start of the step shifts.
  gp_Pnt ends[2], corner;
  gp_Vec out[2];  // of the sides, away from what stays as it is
  double Size() const { return std::max(corner.Distance(ends[0]), corner.Distance(ends[1])); }
  void Move(const gp_Trsf& move) {
    for (gp_Pnt* place : {&ends[0], &ends[1], &corner}) place->Transform(move);
    for (gp_Vec& one : out) one.Transform(move);
  }
};
std::optional<Section> SectionAt(const gp_Pnt& a, const gp_Dir& normalA, const gp_Pnt& b, const gp_Dir& normalB,
                                 const gp_Dir& across, bool adds) {
  // Runs within side A in the plane of the section. The corner is where this line from `a` meets
  // side B: with `a` at (-2, 0) on a side facing up and `b` at (0, -2) on one facing right, it is
  // (0, 0).
  const gp_Vec along = gp_Vec(across).Crossed(gp_Vec(normalA));
  const double turn = along.Dot(gp_Vec(normalB)), way = adds ? -1 : 1;
  // `turn` is the sine between the sides. Near zero they hardly meet, and the division below would
  // throw the corner far away.
  if (std::abs(turn) <= SmoothAngle) return {};
  return Section{{a, b},
                 a.Translated(along * (gp_Vec(a, b).Dot(gp_Vec(normalB)) / turn)),
                 {gp_Vec(normalA) * way, gp_Vec(normalB) * way}};
}

// The strip is an arc about a centre, or straight without one. The feature reaches a little beyond the sides: a round
// would meet them in a border without an angle.
TopoDS_Wire BorderOf(const Section& section, const std::optional<gp_Pnt>& centre) {
  constexpr double Beyond = 0.2;  // of its size
  const double more = Beyond * section.Size();
  const auto& [a, b] = section.ends;
  // Its share along either `out` is exactly 1, so the moved corner lies `more` beyond both sides
  // whatever their angle. At a right angle it is simply the sum of the two. Opposite directions
  // would divide by zero, but SectionAt has already refused such sides.
  const gp_Vec both = (section.out[0] + section.out[1]) / (1 + section.out[0].Dot(section.out[1]));
  const gp_Pnt border[] = {a, a.Translated(section.out[0] * more), section.corner.Translated(both * more),
                           b.Translated(section.out[1] * more), b};
  std::vector<TopoDS_Edge> edges;
  for (int i = 0; i < 4; ++i) edges.push_back(BRepBuilderAPI_MakeEdge(border[i], border[i + 1]));
  if (!centre) {
    edges.push_back(BRepBuilderAPI_MakeEdge(b, a));
  } else {
    // The arc passes through the point above the middle of the chord, away from the centre, so it
    // must be less than half a turn. At half a turn the arm would have no length to normalise.
    const gp_Vec arm(*centre, gp_Pnt((a.XYZ() + b.XYZ()) / 2));
    const GC_MakeArcOfCircle arc(b, centre->Translated(arm.Normalized() * centre->Distance(a)), a);
    if (!arc.IsDone()) return {};
    edges.push_back(BRepBuilderAPI_MakeEdge(arc.Value()));
  }
  return ClosedWireOf(edges);
}

struct Strip {
  TopoDS_Face face;
  bool convex;
  std::vector<TopoDS_Edge> tracks[2] = {}, ends = {};  // its borders on its sides, and the others
};

// Of a `Bone` or a `Bevel`, which may run on around corners.
template <class Strips>
void AddStrips(const FaceGraph& graph, const Strips& whole, std::vector<Strip>& strips) {
  // Each face becomes a strip of its own, so the edges where a run goes on into its next face
  // count as ends here.
  for (const TopoDS_Face& face : whole.faces) {
    Strip strip{face, whole.convex};
    for (const int link : graph.LinksOf(graph.FindFace(face))) {
      const auto isTrack = [&](const std::vector<TopoDS_Edge>& track) {
        return std::ranges::any_of(track, [&](const TopoDS_Edge& one) { return graph.FindLink(one) == link; });
      };
      (isTrack(whole.tracks[0])   ? strip.tracks[0]
       : isTrack(whole.tracks[1]) ? strip.tracks[1]
                                  : strip.ends)
          .push_back(graph.Links()[link].edge);
    }
    if (strip.tracks[0].empty() || strip.tracks[1].empty() || strip.ends.empty()) continue;
    // Only the first edge on either side is looked at. Both must be lines or both circles, with
    // parallel directions, since Finder sweeps one section along or around that direction.
    const CurveForm one = FormOf(strip.tracks[0][0]), other = FormOf(strip.tracks[1][0]);
    if (one.kind == other.kind && (one.kind == CurveKind::Line || one.kind == CurveKind::Circle) &&
        one.frame.Direction().IsParallel(other.frame.Direction(), SmoothAngle))
      strips.push_back(std::move(strip));
  }
}

std::vector<Strip> StripsIn(const FaceGraph& graph) {
  std::vector<Strip> strips;
  for (const Bone& round : RecogniseFillets(graph).bones) AddStrips(graph, round, strips);
  for (const Bevel& bevel : RecogniseChamfers(graph).chamfers) AddStrips(graph, bevel, strips);
  return strips;
}

class Finder {
 public:
  explicit Finder(const FaceGraph& graph) : _Graph(graph) {}

  void Add(const Strip& strip) {
    const CurveForm track = FormOf(strip.tracks[0][0]);
    if (track.kind == CurveKind::Line)
      AddStraight(strip, track.frame.Direction());
    else
      AddTurned(strip, track.frame.Axis());
  }
  // Moves the result out, so call it once, after the last Add.
  EdgeSteps Take() { return std::move(_Found); }

 private:
  gp_Dir SideAt(const Strip& strip, int side, const gp_Pnt& place) const {
    return OutwardNormal(
        _Graph.Face(_Graph.Across(_Graph.FindLink(strip.tracks[side][0]), _Graph.FindFace(strip.face))), place);
  }
  // Whether a step may go on beyond this end without changing the solid.
  bool GoesOn(const TopoDS_Edge& end, bool adds) const {
    const int link = _Graph.FindLink(end);
    // The sign of the bend is turned for steps that add. A smooth end, as where a round runs on
    // into the next face, never passes, so the step stops exactly there.
    return link >= 0 && _Graph.Links()[link].second >= 0 && BendAt(_Graph, link) * (adds ? -1 : 1) > SmoothAngle;
  }

  void AddStraight(const Strip& strip, const gp_Dir& along) {
    const SurfaceForm form = FormOf(strip.face);
    if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Cylinder) return;
    // Heights are measured from the origin along `along`, as in `atHeight` and for the middles of
    // the ends below; the three have to agree.
    auto [low, high] = ExtentOf({strip.face}, gp::Origin(), along);
    const gp_Pnt places[2] = {MiddlePoint(strip.tracks[0][0]), MiddlePoint(strip.tracks[1][0])};
    const auto atHeight = [&](const gp_Pnt& place, double height) {
      return place.Translated(gp_Vec(along) * (height - gp_Vec(place.XYZ()).Dot(gp_Vec(along))));
    };
    std::optional<Section> section =
        SectionAt(atHeight(places[0], low), SideAt(strip, 0, places[0]), atHeight(places[1], low),
                  SideAt(strip, 1, places[1]), along, !strip.convex);
    if (!section) return;
    // `start` remembers the height at which the section was built, because `low` may move below.
    const double middle = (low + high) / 2, start = low;
    bool before = false, after = false;
    for (const TopoDS_Edge& end : strip.ends)
      if (GoesOn(end, !strip.convex))
        (gp_Vec(MiddlePoint(end).XYZ()).Dot(gp_Vec(along)) < middle ? before : after) = true;
    // A strip from 0 to 30 with a section of size 2 and two free ends becomes a step from -2 to
    // 32, 34 deep.
    if (before) low -= section->Size();
    if (after) high += section->Size();
    gp_Trsf toStart;
    toStart.SetTranslation(gp_Vec(along) * (low - start));
    section->Move(toStart);
    Extrusion step;
    step.direction = along, step.depth = high - low;
    step.adds = !strip.convex;
    step.walls = {strip.face};
    // The section has been moved by now, so the centre must be taken at the new `low` to lie in
    // the same plane.
    step.profile = BorderOf(
        *section, form.kind == SurfaceKind::Plane ? std::nullopt : std::optional(atHeight(form.frame.Location(), low)));
    if (!SoundFaceIn(step.profile).IsNull()) _Found.straight.push_back(std::move(step));
  }

  void AddTurned(const Strip& strip, const gp_Ax1& axis) {
    const SurfaceForm form = FormOf(strip.face);
    if (form.kind != SurfaceKind::Cone && form.kind != SurfaceKind::Torus) return;
    if (!form.frame.Direction().IsParallel(axis.Direction(), SmoothAngle)) return;
    const gp_Vec up(axis.Direction());
    const auto armTo = [&](const gp_Pnt& place) {
      const gp_Vec way(axis.Location(), place);
      return way - up * way.Dot(up);
    };
    const gp_Pnt places[2] = {MiddlePoint(strip.tracks[0][0]), MiddlePoint(strip.tracks[1][0])};
    // Angle zero is at the middle of the first track, so the range grown from 0 below includes it,
    // and `from` is never positive.
    const gp_Dir reference(armTo(places[0]));
    const auto turnOf = [&](const gp_Pnt& place) {
      return reference.AngleWithRef(gp_Dir(armTo(place)), axis.Direction());
    };
    double from = 0, to = 0;
    for (const auto& track : strip.tracks)
      for (const TopoDS_Edge& edge : track)
        for (const double fraction : {0., 0.25, 0.5, 0.75, 1.}) {
          const double turn = turnOf(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction)));
          from = std::min(from, turn), to = std::max(to, turn);
        }
    // The middles of the two tracks may lie at different angles. The second and its normal are
    // turned back into the half-plane of the first, since SectionAt needs both in one plane.
    const gp_Pnt second = places[1].Rotated(axis, -turnOf(places[1]));
    const gp_Dir normal = SideAt(strip, 1, places[1]).Rotated(axis, -turnOf(places[1]));
    const gp_Dir across(up.Crossed(gp_Vec(reference)));
    std::optional<Section> section =
        SectionAt(places[0], SideAt(strip, 0, places[0]), second, normal, across, !strip.convex);
    if (!section) return;
    // The angle whose arc at the corner is as long as the section is large: a size of 2 at a
    // radius of 20 gives 0.1 radians.
    const double beyond = section->Size() / armTo(section->corner).Magnitude(), middle = (from + to) / 2;
    bool before = false, after = false;
    for (const TopoDS_Edge& end : strip.ends)
      if (GoesOn(end, !strip.convex)) (turnOf(MiddlePoint(end)) < middle ? before : after) = true;
    if (before) from -= beyond;
    if (after) to += beyond;
    // Only partial turns are made here. One lengthened to a full circle would run into its own
    // start.
    if (to - from >= 2 * ZavMathPI - SmoothAngle) return;
    std::optional<gp_Pnt> centre;
    // Here `radius` is the distance from the axis to the centre of the tube. A cone has no centre,
    // and its profile closes with a straight line.
    if (form.kind == SurfaceKind::Torus) centre = form.frame.Location().Translated(gp_Vec(reference) * form.radius);
    gp_Trsf toStart;
    toStart.SetRotation(axis, from);
    section->Move(toStart);
    if (centre) centre->Transform(toStart);
    Revolution step;
    step.axis = axis;
    // The start direction, section and centre must all turn by the same `from`, or the profile
    // would not lie where the sweep begins.
    step.start = reference.Rotated(axis, from);
    step.angle = to - from;
    step.isPart = true;
    step.adds = !strip.convex;
    step.faces = {strip.face};
    step.profile = BorderOf(*section, centre);
    if (!SoundFaceIn(step.profile).IsNull()) _Found.turned.push_back(std::move(step));
  }

  const FaceGraph& _Graph;
  EdgeSteps _Found;
};

}  // namespace

EdgeSteps StepsAtEdges(const FaceGraph& graph) {
  Finder finder(graph);
  for (const Strip& strip : StripsIn(graph)) OrNone([&] { finder.Add(strip); });
  return finder.Take();
}

// Taken before Finder sorts out any strips, so a face listed here need not have a step. The
// recognition runs anew on each call.
std::vector<TopoDS_Face> FacesOfEdgeSteps(const FaceGraph& graph) {
  std::vector<TopoDS_Face> faces;
  for (const Strip& strip : StripsIn(graph)) faces.push_back(strip.face);
  return faces;
}

}  // namespace kernel
