/*
 * Recognises free-form faces that are in truth a line turned about an axis. AxesAt proposes axes,
 * and TurnAbout tests each against a grid of samples, once with the turn along u and once along v.
 * The first pair that fits within the tolerance is the answer.
 */
#include "FreeTurnsKernel.h"

#include <gp_Ax3.hxx>

#include "ShapeBasics.h"

inline namespace kernel {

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
  struct Place {
    double radius, height, angle;
  };
  // A sample in cylinder coordinates about the axis. The first index goes along the turn and the
  // second along the line, whichever of u and v these are.
  const auto at = [&](int turn, int along) {
    const double a = double(turn) / Steps, b = double(along) / Steps;
    const gp_Vec from(axis.Location(),
                      surface->Value(u1 + (turnsAlongU ? a : b) * (u2 - u1), v1 + (turnsAlongU ? b : a) * (v2 - v1)));
    const double x = from * gp_Vec(frame.XDirection()), y = from * gp_Vec(frame.YDirection());
    return Place{std::hypot(x, y), from * gp_Vec(frame.Direction()), std::atan2(y, x)};
  };
  const auto turnBetween = [](const Place& a, const Place& b) {
    // Takes the shorter way round: from 170 to -170 degrees is 20, not -340. Hence a step between
    // samples must stay below half a turn.
    return std::remainder(b.angle - a.angle, 2 * ZavMathPI);
  };

  std::array<Place, Steps + 1> line;
  for (int along = 0; along <= Steps; ++along) line[along] = at(0, along);
  // Angles mean little close to the axis, so the place farthest from it tells how far each line
  // has turned. A line that lies wholly on the axis has no such place.
  const auto widest = std::ranges::max_element(line, [](auto& a, auto& b) { return a.radius < b.radius; });
  const int outer = static_cast<int>(widest - line.begin());
  if (widest->radius <= LengthTolerance) return {};
  double angle = 0;
  for (int turn = 0; turn <= Steps; ++turn) {
    const Place reference = at(turn, outer);
    // Summed step by step, since a single difference could not tell a whole turn from none: eight
    // steps of 45 degrees make 360.
    if (turn > 0) angle += turnBetween(at(turn - 1, outer), reference);
    for (int along = 0; along <= Steps; ++along) {
      const Place place = at(turn, along);
      // Each line must repeat the radii and heights of the first one and lie in one half plane.
      // The angle is multiplied by the radius to compare a length, which also lets places on the
      // axis pass.
      if (std::abs(place.radius - line[along].radius) > LengthTolerance ||
          std::abs(place.height - line[along].height) > LengthTolerance ||
          std::abs(turnBetween(reference, place)) * place.radius > LengthTolerance)
        return {};
    }
  }
  // Holding u fixed leaves a curve in v, so its ends are v1 and v2; the other case is the reverse.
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
