/*
 * Checks the curves found between pairs of faces and replaces those of a ball and a cylinder when
 * part of their loop is missing. LoopOnBall gives the loop as a formula, which UseLoopsOnBalls
 * samples at 48 places. A place that lies over both faces but on none of the found curves shows a
 * loss; one curve built from the formula then takes the place of all that the pair had. The data
 * is changed in place, after the search for curves has filled it.
 */
#include "LoopsOnBalls.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <functional>

#include "FaceRange.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// The loop around which a ball and a cylinder meet that cut into each other, by shares of a turn; nothing for others.
std::function<gp_Pnt(double)> LoopOnBall(const TopoDS_Face& one, const TopoDS_Face& other) {
  constexpr double Grazing = 1e-3;  // of the radii: there it is no plain loop
  const BRepAdaptor_Surface round(one, false), next(other, false);
  if (round.GetType() == GeomAbs_Cylinder && next.GetType() == GeomAbs_Sphere) return LoopOnBall(other, one);
  if (round.GetType() != GeomAbs_Sphere || next.GetType() != GeomAbs_Cylinder) return {};
  const gp_Sphere ball = round.Sphere();
  const gp_Cylinder rod = next.Cylinder();
  const gp_Vec up(rod.Axis().Direction()), way(rod.Location(), ball.Location()), aside = way - up * (way * up);
  const double away = aside.Magnitude(), radius = rod.Radius(), reach = ball.Radius(), slack = Grazing * reach;
  // With less reach the two surfaces do not meet, with more the rod goes right through the ball
  // and leaves two loops. An axis through the centre would give plain circles.
  if (away < slack || reach < std::abs(away - radius) + slack || reach > away + radius - slack) return {};
  const gp_Pnt middle = ball.Location().Translated(-aside);
  const gp_Vec towards = aside / away, across = up.Crossed(towards);
  const double high = std::sqrt(reach * reach - (away - radius) * (away - radius));
  return [=](double share) {
    // The height is set to high * sin(turn), and the angle around the rod follows from it. For a
    // ball of 5, a rod of 3 and 4 between axis and centre, share 0 gives 90 degrees at height 0:
    // the root of 16 + 9 is 5, so the point is on the ball. The limits above keep the arcsine
    // defined.
    const double turn = 2 * M_PI * share, at = 2 * std::asin(high * std::cos(turn) / (2 * std::sqrt(away * radius)));
    return middle.Translated((towards * std::cos(at) + across * std::sin(at)) * radius + up * (high * std::sin(turn)));
  };
}

bool IsBeside(const TopoDS_Face& face, const gp_Pnt& point) {
  const Sheet sheet(BRep_Tool::Surface(face));
  const FaceRange range(face);
  // The foot is compared with a rectangle of parameters, not with the border, so a point in a hole
  // still counts as over the face.
  const gp_Pnt2d at = sheet.FootOf(point, {(range.u1 + range.u2) / 2, (range.v1 + range.v2) / 2}).parameter;
  return at.X() < range.u1 || at.X() > range.u2 || at.Y() < range.v1 || at.Y() > range.v2;
}

bool IsFound(const BOPDS_InterfFF& crossing, const gp_Pnt& point) {
  constexpr double Rough = 1e-6;
  return std::ranges::any_of(crossing.Curves(), [&](const BOPDS_Curve& found) {
    const Handle(Geom_Curve)& curve = found.Curve().Curve();
    const CurvePiece piece{curve, curve->FirstParameter(), curve->LastParameter()};
    return curve->Value(NearestParameter(piece, point)).Distance(point) < Rough;
  });
}

// Close beside a pole the loop runs so fast through the parameters of the ball that the builders lose it.
bool GrazesPole(const CurvePiece& loop, const TopoDS_Face& face) {
  constexpr double Close = 0.02;  // of the radius
  const BRepAdaptor_Surface round(face, false);
  return round.GetType() == GeomAbs_Sphere && std::ranges::any_of(std::array{-1, 1}, [&](int end) {
           const gp_Pnt pole = round.Value(0, end * M_PI / 2);
           const double distance = loop.curve->Value(NearestParameter(loop, pole)).Distance(pole);
           // A loop right through the pole does not count, only one that passes beside it, nearer
           // than 0.2 for a radius of 10.
           return distance > LengthTolerance && distance < Close * round.Sphere().Radius();
         });
}

}  // namespace

void UseLoopsOnBalls(BOPDS_DS& found) {
  constexpr int Places = 48;
  for (BOPDS_InterfFF& crossing : found.InterfFF()) {
    int numbers[2];
    crossing.Indices(numbers[0], numbers[1]);
    const TopoDS_Face faces[] = {TopoDS::Face(found.Shape(numbers[0])), TopoDS::Face(found.Shape(numbers[1]))};
    const auto loop = LoopOnBall(faces[0], faces[1]);
    if (!loop) continue;
    int longest = 0, start = 0;  // it begins and ends in the middle of what lies beside the faces
    bool isLost = false;
    // Goes around twice, so that a stretch across the start is counted whole: places 44 to 47 and
    // 0 to 3 make a length of 8 at i = 51, and `start` becomes 47. Losses are looked for in the
    // first round only.
    for (int i = 0, length = 0; i < 2 * Places; i++) {
      const gp_Pnt point = loop(double(i) / Places);
      const bool isBeside = IsBeside(faces[0], point) || IsBeside(faces[1], point);
      isLost |= !isBeside && i < Places && !IsFound(crossing, point);
      length = isBeside ? length + 1 : 0;
      if (length > longest) longest = length, start = i - length / 2;
    }
    if (!isLost) continue;
    const CurvePiece whole =
        CurveThrough([&](double share) { return loop(double(start) / Places + share); }, Precision::Confusion() / 2);
    if (GrazesPole(whole, faces[0]) || GrazesPole(whole, faces[1])) continue;
    BOPDS_Curve curve;
    curve.SetCurve(IntTools_Curve(new Geom_TrimmedCurve(whole.curve, whole.first, whole.last), {}, {},
                                  Precision::Confusion(), Precision::Confusion()));
    curve.SetTolerance(Precision::Confusion());
    curve.SetBox(BoxOf(BRepBuilderAPI_MakeEdge(whole.curve, whole.first, whole.last).Edge()));
    crossing.ChangeCurves().Clear();
    crossing.ChangeCurves().SetIncrement(1);
    crossing.ChangeCurves().Append(curve);
    found.AddInterf(numbers[0], numbers[1]);
  }
}

}  // namespace kernel
