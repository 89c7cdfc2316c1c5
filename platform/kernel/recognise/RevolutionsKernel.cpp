/*
 * Gathers the faces of a solid that turn about one axis, with the rings between them, the faces
 * where they stop and the angle they span. TurnedFaces grows a group from a seed face over the
 * links of the graph, TurnOf merges the arcs of its faces into one angle, and IsPartTurn tells
 * whether the whole section shows at both ends of that angle. RecogniseRevolutions makes this walk
 * twice, first joining what slots have parted, then by neighbours alone, and puts free bends last.
 * RevolutionOf converts a feature that is already known, without a walk.
 */
#include "RevolutionsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <utility>

#include "FreeBendsKernel.h"
#include "GroupsKernel.h"
#include "ProfilesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

namespace {

// How much of a full turn arcs cover together, but for gaps between them other than the widest, and where that begins.
struct Turn {
  double start = 0, angle = 0;
};
// Sweeps over the sorted arcs and keeps the widest gap; the turn begins where that gap ends. Arcs
// of 0 to 90 and 120 to 200 degrees leave gaps of 30 and 160: the turn starts at 360, the same as
// 0, and its angle is 200, so the gap of 30 counts as covered.
Turn TurnOf(std::vector<std::pair<double, double>> arcs) {
  if (arcs.empty()) return {};
  for (auto& [from, to] : arcs) {
    // Brings each beginning into one turn, so that sorting puts neighbours side by side. The end
    // moves along and may pass the full turn: -45 to 45 degrees becomes 315 to 405.
    const double whole = 2 * ZavMathPI * std::floor(from / (2 * ZavMathPI));
    from -= whole, to -= whole;
  }
  std::sort(arcs.begin(), arcs.end());
  double end = arcs[0].second, gap = -1;
  Turn turn;
  const auto look = [&](double next) {
    if (next - end > gap) gap = next - end, turn.start = next;
  };
  for (const auto& [from, to] : arcs) look(from), end = std::max(end, to);
  // The gap from the last arc around to the first one. A single closed face, 0 to 360 degrees,
  // gives a gap of 0 here and so a full turn.
  look(arcs[0].first + 2 * ZavMathPI);
  turn.angle = gap <= SmoothAngle ? 2 * ZavMathPI : std::max(0., 2 * ZavMathPI - gap);
  return turn;
}

// Whether the section is closed and all of it shows in the half-planes where the turn begins and ends: then nothing was
// cut off.
bool IsPartTurn(const Revolution& revolution) {
  // A full turn has no end planes to look into, so it gets zero and is turned down like a section
  // without length.
  const double around = revolution.angle > 2 * ZavMathPI - SmoothAngle ? 0 : LengthAroundSection(revolution);
  if (around == 0) return false;
  std::vector<TopoDS_Face> faces = revolution.faces;
  faces.insert(faces.end(), revolution.caps.begin(), revolution.caps.end());
  const auto showsAll = [&](const gp_Dir& outwards) {
    const gp_Vec normal(revolution.axis.Direction().Crossed(outwards));
    double length = 0;
    for (const TopoDS_Face& face : faces)
      for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
        const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
        // An edge counts if its two ends and a place between them lie in the half-plane. The ends
        // alone would also let in an arc that bulges out of it.
        const auto lies = [&](double fraction) {
          const gp_Vec arm(revolution.axis.Location(), BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction)));
          return std::abs(arm.Dot(normal)) <= LengthTolerance && arm.Dot(gp_Vec(outwards)) > 0;
        };
        if (lies(0) && lies(0.4) && lies(1)) length += MeasureLength(edge).amount;
      }
    return std::abs(length - around) <= 1e-4 * around;
  };
  // The angle and start of the revolution must be set before this is asked, since the second
  // half-plane is the first one rotated by the angle.
  return showsAll(revolution.start) && showsAll(revolution.start.Rotated(revolution.axis, revolution.angle));
}

// What slots and flats left of a ring or of a round face may count as one, so that the faces beyond belong to it.
std::vector<Revolution> TurnedFaces(const FaceGraph& graph, bool acrossSlots) {
  const std::vector<SurfaceForm> forms = FormsOf(graph);
  const auto round = [&](int face) {
    const SurfaceKind kind = forms[face].kind;
    return kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone || kind == SurfaceKind::Torus;
  };
  // Spheres need only their centre on the axis, as they have no direction of their own; the other
  // round kinds must also run parallel to it.
  const auto turns = [&](int face, const gp_Ax1& axis) {
    const gp_Ax3& frame = forms[face].frame;
    if (forms[face].kind != SurfaceKind::Sphere &&
        !(round(face) && frame.Direction().IsParallel(axis.Direction(), SmoothAngle)))
      return false;
    return gp_Lin(axis).Distance(frame.Location()) <= LengthTolerance;
  };
  // A flat face in which the axis lies.
  const auto isLimit = [&](int face, const gp_Ax1& axis) {
    const gp_Ax3& frame = forms[face].frame;
    return forms[face].kind == SurfaceKind::Plane && frame.Direction().IsNormal(axis.Direction(), SmoothAngle) &&
           std::abs(gp_Vec(frame.Location(), axis.Location()) * gp_Vec(frame.Direction())) <= LengthTolerance;
  };
  // A ring or disc, or what slots left of it: nowhere does it reach farther out than the turned faces around it. The
  // floor of a slot lies below the rim of such a face.
  const auto isRing = [&](int cap, const gp_Ax1& axis) {
    // Stays negative until a turned neighbour is met, so that a flat face without one is no ring.
    double reach = 0, turned = -1;
    for (TopExp_Explorer it(BRepTools::OuterWire(graph.Face(cap)), TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      const int link = graph.FindLink(edge), other = link < 0 ? -1 : graph.Across(link, cap);
      if (other >= 0 && turns(other, axis) && BendAt(graph, link) > SmoothAngle) {
        const gp_Pnt rim = MiddlePoint(edge);
        if (ExtentOf({graph.Face(other)}, rim, OutwardNormal(graph.Face(cap), rim)).second > LengthTolerance)
          return false;
      }
      // Without slots, an edge of the outline may border only turned faces or flat ones that hold
      // the axis; one other neighbour is enough to refuse the ring.
      if (!acrossSlots && (other < 0 || !(turns(other, axis) || isLimit(other, axis)))) return false;
      for (double fraction : {0.0, 0.5, 1.0}) {
        const double distance = gp_Lin(axis).Distance(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction)));
        reach = std::max(reach, distance);
        if (other >= 0 && turns(other, axis)) turned = std::max(turned, distance);
      }
    }
    return turned >= 0 && reach <= turned + LengthTolerance;
  };
  std::vector<bool> taken(graph.NbFaces(), false);
  std::vector<Revolution> revolutions;
  std::vector<int> seeds;  // a ball turns about any axis: it comes last
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (round(face)) seeds.push_back(face);
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (forms[face].kind == SurfaceKind::Sphere) seeds.push_back(face);
  for (int seed : seeds) {
    if (taken[seed]) continue;
    Revolution revolution;
    revolution.axis = forms[seed].frame.Axis();
    std::vector<int> found{seed};
    taken[seed] = true;
    const gp_Ax3 reference(revolution.axis.Location(), revolution.axis.Direction());
    std::vector<std::pair<double, double>> arcs;
    double widest = -1;
    // The list grows while it is walked, hence the index: neighbours found on the way are looked
    // at in their turn.
    for (size_t i = 0; i < found.size(); ++i) {
      const int face = found[i];
      // A flat face that is no ring ends the walk: it is kept as a seat, but nothing beyond it is
      // reached through it.
      const bool cap = forms[face].kind == SurfaceKind::Plane, ends = cap && !isRing(face, revolution.axis);
      (ends ? revolution.seats : cap ? revolution.caps : revolution.faces).push_back(graph.Face(face));
      if (ends) continue;
      for (int link : graph.LinksOf(face)) {
        const int other = graph.Across(link, face);
        if (other < 0) continue;
        if (!cap && isLimit(other, revolution.axis)) AddOnce(revolution.limits, graph.Face(other));
        // From a turned face the walk goes on to turned faces and to flat ones across the axis,
        // from a ring to turned faces alone. So two flat faces side by side do not pull each other
        // in.
        const bool belongs =
            turns(other, revolution.axis) || (!cap && IsAcross(forms[other], revolution.axis.Direction()));
        if (!belongs || std::find(found.begin(), found.end(), other) != found.end()) continue;
        // Flat faces are not marked, since one ring may belong to revolutions about different
        // axes.
        if (forms[other].kind != SurfaceKind::Plane) taken[other] = true;
        found.push_back(other);
      }
      if (cap) continue;
      // Faces of the same surface join even if no link leads to them, such as the pieces of a
      // cylinder that a slot has cut through.
      for (int other = 0; acrossSlots && other < graph.NbFaces(); ++other)
        if (!taken[other] && SameSurface(forms[face], forms[other])) taken[other] = true, found.push_back(other);
      double u1, u2, v1, v2;
      BRepTools::UVBounds(graph.Face(face), u1, u2, v1, v2);
      const gp_Vec along(revolution.axis.Direction());
      const auto armAt = [&](double v) {
        const gp_Vec from(revolution.axis.Location(), PointAt(graph.Face(face), {(u1 + u2) / 2, v}));
        return from - (from * along) * along;
      };
      gp_Vec own;  // any place in its middle that is not on the axis
      // The middle comes first; the borders replace it only if they lie farther out. At the tip of
      // a cone or the pole of a ball the arm has no length and would give no angle.
      for (double v : {(v1 + v2) / 2, v1, v2})
        if (armAt(v).Magnitude() > own.Magnitude() + LengthTolerance) own = armAt(v);
      // The widest place of all faces tells whether material was put on.
      const auto look = [&](const gp_Pnt& place) {
        const gp_Vec from(revolution.axis.Location(), place), outwards = from - (from * along) * along;
        if (outwards.Magnitude() <= widest + LengthTolerance) return;
        widest = outwards.Magnitude();
        // At the widest place a normal that points away from the axis means material within, as on
        // a shaft; in a bore it points towards the axis.
        revolution.adds = gp_Vec(OutwardNormal(graph.Face(face), place)) * outwards > 0;
      };
      look(PointAt(graph.Face(face), InnerParameter(graph.Face(face))));
      for (int link : graph.LinksOf(face))
        for (double fraction : {0.0, 0.25, 0.5, 0.75}) {
          const TopoDS_Edge& edge = graph.Links()[link].edge;
          look(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction)));
        }
      // The middle of the face gives the direction and its range in u the width: a face centred at
      // 90 degrees and 60 wide becomes the arc from 60 to 120.
      const double at = std::atan2(own * gp_Vec(reference.YDirection()), own * gp_Vec(reference.XDirection()));
      arcs.push_back({at - (u2 - u1) / 2, at + (u2 - u1) / 2});
    }
    const Turn turn = TurnOf(arcs);
    revolution.angle = turn.angle;
    revolution.start = reference.XDirection().Rotated(revolution.axis, turn.start);
    if (IsPartTurn(revolution)) {
      // The limits move over into the ends and are left empty, so that what still has limits below
      // is no part turn.
      revolution.isPart = true;
      revolution.ends = EnclosedFaces(graph, std::exchange(revolution.limits, {}), revolution.faces);
    } else if (!revolution.adds && !revolution.limits.empty()) {
      // Its ends were cut with it.
      revolution.isPart = true;
      revolution.ends = std::exchange(revolution.limits, {});
    }
    // A rounded edge turns, too, but nobody turned it.
    if (revolution.angle > ZavMathPI + SmoothAngle || !revolution.limits.empty() || revolution.isPart)
      revolutions.push_back(std::move(revolution));
  }
  return revolutions;
}

}  // namespace

std::vector<Revolution> RecogniseRevolutions(const FaceGraph& graph) {
  std::vector<Revolution> revolutions = TurnedFaces(graph, true);
  // Counts the first pass only, so that finds of the second are compared with it and not with one
  // another.
  const size_t whole = revolutions.size();
  for (Revolution& part : TurnedFaces(graph, false)) {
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

// Takes the feature as a full turn. The start is then arbitrary, but must still stand square to
// the axis; flat faces become caps and the others turned faces.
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

}  // namespace kernel
