/*
 * Measures how points or an edge wind about an axis, and builds lines and solids that wind the
 * same way. The measuring half unrolls the angles and fits one pitch to them. The building half
 * starts from one B-spline screw of radius 1 and maps its poles, to a single line or, combined
 * with the poles of a profile's edges, to side surfaces that are sewn into a solid. Both halves
 * share the axis frame and the signed turns and pitch of a ScrewWay.
 */
#include "ScrewKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>

#include "AxialPlaces.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

static constexpr double Turn = 2 * ZavMathPI;

// The library picks the zero direction from the axis alone, so angles agree between calls only for
// the same axis.
static gp_Ax3 FrameOf(const gp_Ax1& axis) {
  return gp_Ax3(axis.Location(), axis.Direction());
}

// The line that the heights follow best over the angles tells the pitch.
ScrewWay ScrewWayOf(const std::vector<gp_Pnt>& row, const gp_Ax1& axis) {
  const gp_Ax3 frame = FrameOf(axis);
  std::vector<AxialPlace> places;
  double turned = 0, last = 0, a = 0, h = 0, aa = 0, ah = 0, r = 0;
  for (const gp_Pnt& point : row) {
    AxialPlace at = PlaceAbout(frame, point);
    // The shortest way round: from 170 to -170 degrees counts as +20, not -340. Neighbouring
    // points must therefore lie less than half a turn apart.
    if (!places.empty()) turned += std::remainder(at.angle - last, Turn);
    last = std::exchange(at.angle, turned);
    places.push_back(at);
    a += turned, h += at.height, aa += turned * turned, ah += turned * at.height, r += at.radius;
  }
  const double n = static_cast<double>(row.size());
  // Less than a quarter turn in all is too little to tell a pitch. An empty row leaves here too,
  // before anything is divided by its size.
  if (std::abs(turned) < ZavMathPI / 2) return {axis};
  // Least squares: heights 0, 1, 2 at angles 0, pi, 2 pi give a slope of 1/pi, hence a pitch of 2.
  const double slope = (n * ah - a * h) / (n * aa - a * a), start = (h - slope * a) / n;
  const auto isOff = [&](const AxialPlace& at) {
    return std::abs(start + slope * at.angle - at.height) > OffScrew || std::abs(at.radius - r / n) > OffScrew;
  };
  if (std::ranges::any_of(places, isOff)) return {axis};
  return {axis, slope * Turn, turned / Turn};
}

ScrewWay ScrewWayOf(const TopoDS_Edge& edge, const gp_Ax1& axis) {
  const BRepAdaptor_Curve curve(edge);
  // A spline may wind many times, so its samples grow with its poles: 20 poles give 250 steps.
  const int steps = 50 + 10 * (curve.GetType() == GeomAbs_BSplineCurve ? curve.NbPoles() : 0);
  std::vector<gp_Pnt> row;
  for (int i = 0; i <= steps; ++i) row.push_back(PointAt(edge, static_cast<double>(i) / steps));
  return ScrewWayOf(row, axis);
}

// About the axis of z with a radius of 1, as high as the angle.
static Handle(Geom_BSplineCurve) UnitScrew(double from, double to) {
  constexpr double Step = 15 * ZavDegreeToRadian;
  const int steps = std::max(4, static_cast<int>(std::ceil(std::abs(to - from) / Step)));
  Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, steps + 1);
  Handle(TColStd_HArray1OfReal) angles = new TColStd_HArray1OfReal(1, steps + 1);
  for (int i = 0; i <= steps; ++i) {
    const double share = static_cast<double>(i) / steps, angle = from + (to - from) * share;
    points->SetValue(i + 1, gp_Pnt(std::cos(angle), std::sin(angle), angle));
    angles->SetValue(i + 1, share);
  }
  // Derivatives by the share from 0 to 1, not by the angle, hence the factor. They are loaded
  // unscaled, so that pieces of equal span meet smoothly.
  const auto wayAt = [&](double angle) { return gp_Vec(-std::sin(angle), std::cos(angle), 1) * (to - from); };
  GeomAPI_Interpolate line(points, angles, false, Precision::Confusion());
  line.Load(wayAt(from), wayAt(to), false);
  line.Perform();
  const Handle(Geom_BSplineCurve) screw = line.Curve();
  // Between the points it runs a hair beside the circle, always on the same side: half as much on either one instead.
  const gp_Pnt between = screw->Value(0.5 / steps);
  // The deviation between two points runs like 16t²(1-t)², whose mean is 8/15 of its peak. Taking
  // off that mean leaves the points 8/15 of the peak inside and the middles 7/15 outside.
  const double scale = 1 - (std::hypot(between.X(), between.Y()) - 1) * 8 / 15;
  for (int i = 1; i <= screw->NbPoles(); ++i) {
    const gp_Pnt pole = screw->Pole(i);
    screw->SetPole(i, gp_Pnt(pole.X() * scale, pole.Y() * scale, pole.Z()));
  }
  return screw;
}

TopoDS_Edge ScrewLine(const gp_Pnt& from, const ScrewWay& way) {
  const gp_Ax3 frame = FrameOf(way.axis);
  const AxialPlace start = PlaceAbout(frame, from);
  const Handle(Geom_BSplineCurve) line = UnitScrew(0, way.turns * Turn);
  for (int i = 1; i <= line->NbPoles(); ++i) {
    const gp_Pnt pole = line->Pole(i);
    // Scaling, turning and stretching along the axis are affine, so moving the poles moves the
    // whole curve exactly.
    const gp_Pnt turned =
        PointAbout(frame, {start.radius * std::hypot(pole.X(), pole.Y()), start.height + pole.Z() / Turn * way.pitch,
                           start.angle + std::atan2(pole.Y(), pole.X())});
    line->SetPole(i, turned);
  }
  return BRepBuilderAPI_MakeEdge(line);
}

TopoDS_Shape SweptAlong(const TopoDS_Face& profile, const ScrewWay& way) {
  const gp_Ax3 frame = FrameOf(way.axis);
  const AxialPlace inner = PlaceAbout(frame, InnerPoint(profile));
  // The scaled screw misses the end profiles by a hair that grows with the radius, and so does the
  // tolerance.
  BRepBuilderAPI_Sewing skin(1e-5 * (1 + inner.radius));
  // One piece for each turn begun: 2.5 turns make three of 5/6 turn. The small deduction keeps
  // rounding from adding another.
  const int pieces = std::max(1, static_cast<int>(std::ceil(std::abs(way.turns) - 1e-9)));
  const gp_Dir axis = way.axis.Direction();
  const gp_Vec out(way.axis.Location(), PointAbout(frame, {1, 0, inner.angle}));
  const gp_Vec aside = gp_Vec(axis).Crossed(out);
  const double whole = way.turns * Turn;
  for (int piece = 0; piece < pieces; ++piece) {
    const Handle(Geom_BSplineCurve) screw = UnitScrew(whole * piece / pieces, whole * (piece + 1) / pieces);
    for (const TopoDS_Edge& edge : EachEdge(profile)) {
      double first = 0, last = 0;
      const Handle(Geom_Curve) line = BRep_Tool::Curve(edge, first, last);
      const Handle(Geom_BSplineCurve) side = GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(line, first, last));
      TColgp_Array2OfPnt poles(1, side->NbPoles(), 1, screw->NbPoles());
      TColStd_Array2OfReal weights(1, side->NbPoles(), 1, screw->NbPoles());
      for (int i = 1; i <= side->NbPoles(); ++i)
        for (int j = 1; j <= screw->NbPoles(); ++j) {
          const gp_Vec at(way.axis.Location(), side->Pole(i));
          const gp_Pnt turned = screw->Pole(j);
          // Only the distance along out and the height of a pole count, so the profile must lie in
          // the half-plane through the axis and its inner point.
          const gp_Vec way3 = (out * turned.X() + aside * turned.Y()) * (at * out) +
                              gp_Vec(axis) * (at * gp_Vec(axis) + way.pitch * turned.Z() / Turn);
          poles(i, j) = way.axis.Location().Translated(way3);
          // The screw has no weights of its own, so those of the profile's edge are enough to keep
          // its arcs exact.
          weights(i, j) = side->Weight(i);
        }
      skin.Add(BRepBuilderAPI_MakeFace(
          new Geom_BSplineSurface(poles, weights, side->Knots(), screw->Knots(), side->Multiplicities(),
                                  screw->Multiplicities(), side->Degree(), screw->Degree()),
          Precision::Confusion()));
    }
  }
  // The profile itself closes both ends: with a pitch of 2, 1.5 turns move the second copy by 540
  // degrees and 3 upwards.
  for (const double turns : {0., way.turns}) {
    gp_Trsf turn, rise;
    turn.SetRotation(way.axis, turns * Turn), rise.SetTranslation(gp_Vec(axis) * (turns * way.pitch));
    skin.Add(BRepBuilderAPI_Transform(profile, rise * turn, true).Shape());
  }
  skin.Perform();
  // Only a single shell without open edges encloses a solid.
  if (skin.SewedShape().ShapeType() != TopAbs_SHELL || skin.NbFreeEdges() > 0)
    throw KernelFailure("what winds runs into itself");
  TopoDS_Solid solid = BRepBuilderAPI_MakeSolid(TopoDS::Shell(skin.SewedShape()));
  // The shell may come out inside out, depending on the profile's side and the sense of the turn.
  BRepLib::OrientClosedSolid(solid);
  return solid;
}

}  // namespace kernel
