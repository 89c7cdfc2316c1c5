/*
 * Finds the curves in which two surfaces cross, and measures, cuts and closes such curves.
 * CrossingsOf first asks the helpers that build exact curves; each answers with an empty list
 * where the case is not its own, and then the next one is asked. The search of the kernel comes
 * last, on surfaces that count their points against the shared EditEffort, and its pieces are
 * joined afterwards. GoingRound makes a closed spline periodic, and BegunAt can then open it
 * elsewhere, which BegunOpposite and PartOf build on. They work on copies, so the curves and
 * surfaces of the caller stay as they are.
 */
#include "CrossingKernel.h"

#include <ElCLib.hxx>
#include <GCPnts_AbscissaPoint.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <GeomConvert_CompCurveToBSplineCurve.hxx>
#include <GeomInt_IntSS.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <IntAna2d_AnaIntersection.hxx>
#include <gp_Circ2d.hxx>
#include <gp_Lin2d.hxx>

#include "CountedSurface.h"
#include "EditEffort.h"
#include "PrismsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkCosts.h"

inline namespace kernel {

// Loops because the basis of a trimmed curve may be trimmed itself. A null handle comes back as
// null.
Handle(Geom_Curve) Untrimmed(Handle(Geom_Curve) curve) {
  while (const Handle(Geom_TrimmedCurve) trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve))
    curve = trimmed->BasisCurve();
  return curve;
}

namespace {

constexpr double CROSSING_TOLERANCE = 1e-7;
// Looser than the tolerance of the search by a factor of a hundred: ends of pieces that were found
// one by one agree less well than points on one curve.
constexpr double SAME_POINT = 1e-5;

// From a parameter that the kernel reads off one coordinate alone: where that hardly changes along the curve, as
// between a steep cone and a side of a rib, it misses the point by far more than that lies off.
double NearestFrom(double start, const Handle(Geom_Curve) & curve, const gp_Pnt& point) {
  double off = curve->Value(start).Distance(point);
  for (int i = 0; i < 5; i++) {
    const gp_Vec way = curve->DN(start, 1);
    // One step along the tangent: where the derivative is 2 long and the point lies 4 ahead, the
    // parameter grows by 4 * 2 / 4 = 2.
    const double next = start + gp_Vec(curve->Value(start), point) * way / way.SquareMagnitude();
    const double left = curve->Value(next).Distance(point);
    // A step counts only if it comes nearer, so the result is never farther from the point than
    // the start was.
    if (left >= off) break;
    start = next, off = left;
  }
  return start;
}

double NearestParameter(const Handle(Geom_Curve) & curve, const gp_Pnt& point) {
  const GeomAdaptor_Curve adaptor(curve);
  switch (adaptor.GetType()) {
    case GeomAbs_Line:
      return ElCLib::Parameter(adaptor.Line(), point);
    case GeomAbs_Circle:
      return ElCLib::Parameter(adaptor.Circle(), point);
    case GeomAbs_Hyperbola:  // unbounded: a search would not end
      return NearestFrom(ElCLib::Parameter(adaptor.Hyperbola(), point), curve, point);
    case GeomAbs_Parabola:
      return NearestFrom(ElCLib::Parameter(adaptor.Parabola(), point), curve, point);
    default:
      break;
  }
  // Splines, ellipses and the rest are searched for perpendicular feet. There may be none, or only
  // one farther off than an end of the curve, so the ends compete: beyond the end of an open
  // spline, that end is the nearest place.
  const GeomAPI_ProjectPointOnCurve foot(point, curve);
  double best = curve->FirstParameter(), least = curve->Value(best).Distance(point);
  if (const double last = curve->LastParameter(); curve->Value(last).Distance(point) < least) {
    best = last;
    least = curve->Value(last).Distance(point);
  }
  return foot.NbPoints() > 0 && foot.LowerDistance() <= least ? foot.LowerDistanceParameter() : best;
}

// The part of an endless cylinder or cone that reaches through the region; of a cone only the side where that lies.
Handle(Geom_Surface) Within(const Handle(Geom_Surface) & surface, const Bnd_Box& region) {
  // Other surfaces come back unchanged, and so does everything when the region is void, since
  // there is nothing then to limit them to.
  const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface);
  const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface);
  if ((cylinder.IsNull() && cone.IsNull()) || region.IsVoid()) return surface;
  const gp_Ax3 frame = cone.IsNull() ? cylinder->Position() : cone->Position();
  const double steepness = cone.IsNull() ? 1 : std::cos(cone->SemiAngle());
  // The second parameter of a cone runs along its slope, so heights are divided by the cosine of
  // the half angle. With 60 degrees and a box with a diagonal of 10, half of that, 5, becomes a
  // reach of 10. For a cylinder both measures are the same.
  const double reach = std::sqrt(region.SquareExtent()) / 2 / steepness;
  const gp_Pnt centre = region.CornerMin().Translated(gp_Vec(region.CornerMin(), region.CornerMax()) / 2);
  const double middle = HeightOver(frame, centre) / steepness;
  double low = middle - reach, high = middle + reach;
  if (!cone.IsNull()) {
    // The parameter at which the radius comes down to zero. With a radius of 2 and a half angle of
    // 30 degrees it is -4; a range from -7 to 9 whose middle is 1 then becomes -4 to 9, and the
    // half beyond the tip is left out.
    const double tip = -cone->RefRadius() / std::sin(cone->SemiAngle());
    (middle > tip ? low : high) = middle > tip ? std::max(low, tip) : std::min(high, tip);
  }
  // The limits are those along the axis; the turn around it stays whole. A range of next to no
  // length is not cut out, and the surface remains endless.
  return high - low < CROSSING_TOLERANCE ? surface
                                         : new Geom_RectangularTrimmedSurface(surface, low, high, Standard_False);
}

// A search for where a plane meets a cylinder or cone may never end if the plane runs along the line at which that
// begins.
Handle(Geom_Surface) BegunBeside(const Handle(Geom_Surface) & surface, const Handle(Geom_Surface) & other) {
  const auto round = Handle(Geom_ElementarySurface)::DownCast(surface);
  const auto plane = Handle(Geom_Plane)::DownCast(other);
  if (round.IsNull() || plane.IsNull() || surface->IsKind(STANDARD_TYPE(Geom_Plane)) || !surface->IsUPeriodic())
    return surface;
  // On a cylinder or cone the line at which the turn begins is straight, so two of its points in
  // the plane put all of it there.
  for (const double v : {0, 1})
    if (plane->Pln().Distance(surface->Value(0, v)) > SAME_POINT) return surface;
  // A quarter turn about its own axis leaves the surface where it is and moves only the line at
  // which it begins.
  return Handle(Geom_Surface)::DownCast(surface->Rotated(round->Axis(), M_PI / 2));
}

// A plane that leans almost as a side of a cone meets it far out, and the kernel follows it there for seconds.
bool LeanAlmostAlike(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b) {
  constexpr double Exactly = 1e-10, Almost = 1e-4;
  const auto plane = Handle(Geom_Plane)::DownCast(a);
  const auto cone = Handle(Geom_ConicalSurface)::DownCast(b);
  if (plane.IsNull() || cone.IsNull()) return false;
  const double rise = plane->Axis().Direction().Dot(cone->Axis().Direction());
  // A plane is parallel to a side of the cone when its normal rises along the axis by the sine of
  // the half angle. For 30 degrees that is 0.5: a rise of 0.50005 is almost alike, while 0.5
  // itself is not meant, as the crossing is a true parabola then.
  const double off = std::abs(std::abs(rise) - std::sin(std::abs(cone->SemiAngle())));
  return off > Exactly && off < Almost;
}

bool ComesBack(const Handle(Geom_BSplineCurve) & curve) {
  return curve->StartPoint().Distance(curve->EndPoint()) < SAME_POINT;
}

// The kernel cuts a crossing where a closed surface begins.
void JoinPieces(std::vector<Handle(Geom_Curve)>& curves) {
  const auto endsAt = [&](const Handle(Geom_Curve) & curve, const gp_Pnt& point) {
    const auto spline = Handle(Geom_BSplineCurve)::DownCast(curve);
    return !spline.IsNull() && !ComesBack(spline) &&
           (spline->StartPoint().Distance(point) < SAME_POINT || spline->EndPoint().Distance(point) < SAME_POINT);
  };
  for (size_t i = 0; i < curves.size(); i++)
    for (bool grown = true; grown;) {
      grown = false;
      const auto spline = Handle(Geom_BSplineCurve)::DownCast(curves[i]);
      if (spline.IsNull() || ComesBack(spline)) break;
      for (const gp_Pnt& end : {spline->StartPoint(), spline->EndPoint()}) {
        std::vector<size_t> others;
        for (size_t k = 0; k < curves.size(); k++)
          if (k != i && endsAt(curves[k], end)) others.push_back(k);
        // Only later pieces are taken, so that erasing one does not shift the piece at i.
        if (others.size() != 1 || others[0] < i) continue;  // more than two cross here
        GeomConvert_CompCurveToBSplineCurve whole(spline);
        if (!whole.Add(Handle(Geom_BSplineCurve)::DownCast(curves[others[0]]), SAME_POINT)) continue;
        curves[i] = whole.BSplineCurve();
        curves.erase(curves.begin() + static_cast<std::ptrdiff_t>(others[0]));
        grown = true;
        // The ends in this loop belong to the spline before it grew, so they are read anew.
        break;
      }
    }
}

// Places in a half plane through an axis: how far along it, and how far from it.
gp_Pnt2d PlaceBeside(const gp_Ax1& axis, const gp_Pnt& point) {
  const gp_Vec way(axis.Location(), point);
  return {way * axis.Direction(), way.Crossed(axis.Direction()).Magnitude()};
}

// How a surface that turns about an axis cuts that half plane: in a circle, or in lines, of which a cone has another
// one beyond its tip.
struct Meridian {
  std::vector<gp_Lin2d> lines;
  std::optional<gp_Circ2d> circle;
};
// Empty for a surface that does not turn about this axis, and for kinds not listed here, planes
// among them. MeetingsOf then finds no points, which is how the callers learn that the case is not
// theirs.
Meridian MeridianOf(const Handle(Geom_Surface) & surface, const gp_Ax1& axis) {
  const GeomAdaptor_Surface form(surface);
  const auto turnsAbout = [&](const gp_Ax1& own) {
    return own.IsParallel(axis, SameDirection) && PlaceBeside(axis, own.Location()).Y() < CROSSING_TOLERANCE;
  };
  const auto circle = [](const gp_Pnt2d& centre, double radius) {
    return gp_Circ2d(gp_Ax2d(centre, gp::DX2d()), radius);
  };
  switch (form.GetType()) {
    case GeomAbs_Cylinder:
      if (turnsAbout(form.Cylinder().Axis()))
        return {{gp_Lin2d(PlaceBeside(axis, surface->Value(0, 0)), gp::DX2d())}, {}};
      return {};
    case GeomAbs_Cone:
      if (const gp_Cone& cone = form.Cone(); turnsAbout(cone.Axis())) {
        const gp_Pnt2d tip = PlaceBeside(axis, cone.Apex());
        const double rise = std::tan(cone.SemiAngle());
        // Both lines run endlessly through the tip. With a half angle of 45 degrees and a cylinder
        // of radius 2 about the same axis, one meets it 2 beyond the tip and the other 2 before
        // it, so both halves of the cone get their ring.
        return {{gp_Lin2d(tip, gp_Dir2d(1, rise)), gp_Lin2d(tip, gp_Dir2d(1, -rise))}, {}};
      }
      return {};
    case GeomAbs_Sphere:
      // A ball turns about every axis through its centre, so only the place of that counts and not
      // the direction of its own axis.
      if (const gp_Pnt2d centre = PlaceBeside(axis, form.Sphere().Location()); centre.Y() < CROSSING_TOLERANCE)
        return {{}, circle(centre, form.Sphere().Radius())};
      return {};
    case GeomAbs_Torus:
      if (turnsAbout(form.Torus().Axis()))
        return {{},
                circle({PlaceBeside(axis, form.Torus().Location()).X(), form.Torus().MajorRadius()},
                       form.Torus().MinorRadius())};
      return {};
    default:
      return {};
  }
}

// Pairs everything in one outline with everything in the other. Parallel lines, as from two
// cylinders about one axis, give no point.
std::vector<gp_Pnt2d> MeetingsOf(const Meridian& one, const Meridian& other) {
  std::vector<gp_Pnt2d> points;
  const auto add = [&](const auto& a, const auto& b) {
    const IntAna2d_AnaIntersection meeting(a, b);
    for (int i = 1; meeting.IsDone() && i <= meeting.NbPoints(); i++) points.push_back(meeting.Point(i).Value());
  };
  for (const gp_Lin2d& line : one.lines) {
    for (const gp_Lin2d& next : other.lines) add(line, next);
    if (other.circle) add(line, *other.circle);
  }
  for (const gp_Lin2d& line : other.lines)
    if (one.circle) add(line, *one.circle);
  if (one.circle && other.circle) add(*one.circle, *other.circle);
  return points;
}

// The circles in which surfaces meet that turn about one axis. The kernel takes those of a torus for free forms, and
// searches for the others where the axes differ in their last digits, as in files.
std::vector<Handle(Geom_Curve)> RingsOf(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b) {
  const auto isAround = [](const Handle(Geom_Surface) & surface) {
    return surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) && !surface->IsKind(STANDARD_TYPE(Geom_Plane)) &&
           !surface->IsKind(STANDARD_TYPE(Geom_SphericalSurface));
  };
  // One of the two has to supply the axis: a cylinder, cone or torus. A plane has none that it
  // turns about in this sense, and a ball has no particular one.
  if (!isAround(a) && !isAround(b)) return {};
  const gp_Ax3 frame = Handle(Geom_ElementarySurface)::DownCast(isAround(a) ? a : b)->Position();
  std::vector<Handle(Geom_Curve)> rings;
  // A cylinder of radius 3 and a ball of radius 5 around a point of its axis: the line at 3 meets
  // the circle at 4 and -4 along the axis, which makes two rings of radius 3.
  for (const gp_Pnt2d& at : MeetingsOf(MeridianOf(a, frame.Axis()), MeridianOf(b, frame.Axis()))) {
    // Points on the axis would be rings without a radius, and those below it are only mirror
    // images, since the lines of a cone run on across the axis.
    if (at.Y() < SAME_POINT) continue;
    const gp_Pnt centre = frame.Location().Translated(gp_Vec(frame.Direction()) * at.X());
    rings.push_back(new Geom_Circle(gp_Ax2(centre, frame.Direction(), frame.XDirection()), at.Y()));
  }
  return rings;
}

// The circles in which a turned outline meets a plane across its axis, or what else turns about that.
std::vector<Handle(Geom_Curve)> RingsOfOutline(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b) {
  const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(a);
  if (turned.IsNull()) return {};
  const gp_Ax1 axis = turned->Axis();
  const auto plane = Handle(Geom_Plane)::DownCast(b);
  const Meridian meridian = MeridianOf(b, axis);
  // The other surface has to turn about the same axis, or be a plane whose normal is parallel to
  // it. Otherwise the crossing is no set of circles.
  if (plane.IsNull() ? meridian.lines.empty() && !meridian.circle : !plane->Axis().IsParallel(axis, SameDirection))
    return {};
  std::vector<Handle(Geom_Curve)> rings;
  // As both surfaces keep their form when turned about the axis, each point where the outline
  // alone meets the other one sweeps a whole circle. Its centre is the foot of the point on the
  // axis.
  for (const double t : CrossingsOf(turned->BasisCurve(), b)) {
    const gp_Pnt point = turned->BasisCurve()->Value(t);
    const gp_Vec along(axis.Direction());
    const gp_Pnt centre = axis.Location().Translated(along * (gp_Vec(axis.Location(), point) * along));
    if (const double radius = centre.Distance(point); radius > SAME_POINT)
      rings.push_back(new Geom_Circle(gp_Ax2(centre, axis.Direction(), gp_Vec(centre, point)), radius));
  }
  return rings;
}

// The two loops in which a cylinder crosses a wider one that it touches from within, as unequal rounds do where they
// meet under a plane. Each begins and ends where they touch. The kernel cuts the whole 8 by chance, and roughly there.
std::vector<Handle(Geom_Curve)> LoopsOfTouching(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b) {
  const auto one = Handle(Geom_CylindricalSurface)::DownCast(a), other = Handle(Geom_CylindricalSurface)::DownCast(b);
  if (one.IsNull() || other.IsNull()) return {};
  const bool isNarrower = one->Radius() < other->Radius();
  const gp_Ax1 axis = (isNarrower ? one : other)->Axis(), wide = (isNarrower ? other : one)->Axis();
  const double radius = std::min(one->Radius(), other->Radius()), step = std::abs(one->Radius() - other->Radius());
  const gp_Vec along(axis.Direction()), common = along.Crossed(wide.Direction());
  const double slant = common.Magnitude();
  // Axes that are almost parallel have no usable common normal, and the division by the slant
  // would blow up. Equal radii cannot touch from within.
  if (slant < SmoothAngle || step < SAME_POINT) return {};
  const gp_Vec between(wide.Location(), axis.Location());
  const double away = between * common / slant;
  // The axes have to pass each other at the difference of the radii: 2 for radii of 3 and 5. The
  // narrower cylinder then just reaches the wall of the wider one.
  if (std::abs(std::abs(away) - step) > CROSSING_TOLERANCE) return {};
  // Points from the wide axis to the narrow one, whichever way the axes run, so that the two touch
  // on the side of `up`.
  const gp_Vec up = common / std::copysign(slant, away), side = along.Crossed(up);
  const double leaning = side * wide.Direction() * (along * wide.Direction()) / (slant * slant);
  const double nearest = common * between.Crossed(wide.Direction()) / (slant * slant);
  // The place on the narrower axis that is nearest to the wide one, from which the loops are
  // measured.
  const gp_Pnt middle = axis.Location().Translated(along * -nearest);
  std::vector<Handle(Geom_Curve)> loops;
  for (const int half : {-1, 1})
    loops.push_back(CurveThrough([&](double share) {
                      const double turn = 2 * M_PI * share, rise = std::sin(turn / 2);
                      // How far a point at this turn lies sideways from the wide axis. For radii 3
                      // and 5, half way round, it is 2 * sqrt(3 * (5 - 3)), about 4.9, the same as
                      // sqrt(25 - 1) from its height of -1. Written like this, the root never gets
                      // a negative number near the touching point, and both loops meet there.
                      const double deep = 2 * rise * std::sqrt(radius * (radius + step - radius * rise * rise));
                      // The first two terms go round the narrower cylinder. The last one moves
                      // along its axis to the wall of the wide one, where `leaning` makes up for
                      // the slant between the axes and `half` picks the loop.
                      return middle.Translated(up * (radius * std::cos(turn)) + side * (radius * std::sin(turn)) +
                                               along * (radius * std::sin(turn) * leaning + half * deep / slant));
                    }).curve);
  return loops;
}

// The line or circle in the middle of a round.
struct Spine {
  double tube = 0;  // its radius; 0 for other surfaces
  gp_Ax1 axis;
  double radius = 0;  // of a circle
};
Spine SpineOf(const Handle(Geom_Surface) & surface) {
  const GeomAdaptor_Surface form(surface);
  if (form.GetType() == GeomAbs_Cylinder) return {form.Cylinder().Radius(), form.Cylinder().Axis()};
  if (form.GetType() != GeomAbs_Torus) return {};
  return {form.Torus().MinorRadius(), form.Torus().Axis(), form.Torus().MajorRadius()};
}

// Where a round around a corner runs on smoothly into one of the same radius, straight or around another corner: the
// ring across both. The kernel finds it roughly, and with it how they cross beyond.
std::vector<Handle(Geom_Curve)> RingBetweenRounds(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b) {
  Spine one = SpineOf(a), other = SpineOf(b);
  // Puts a torus first. If neither has a circle for a spine, the next line ends it.
  if (one.radius == 0) std::swap(one, other);
  if (one.radius == 0 || other.tube == 0 || std::abs(one.tube - other.tube) > CROSSING_TOLERANCE) return {};
  const gp_Vec up(one.axis.Direction()), along(other.axis.Direction());
  const gp_Vec between(one.axis.Location(), other.axis.Location());
  const bool isStraight = other.radius == 0;
  // From the middle of the corner to where the spines touch.
  const gp_Vec way = isStraight ? between - along * along.Dot(between) : between;
  const bool isLevel = isStraight ? std::abs(up.Dot(along)) < SameDirection : up.IsParallel(along, SameDirection);
  const double off = way.Magnitude();
  // A straight spine has to touch the circle, so it passes at its radius. Two circles touch from
  // outside or from within: with radii of 5 and 3, their centres are 8 or 2 apart.
  const double apart = isStraight ? off - one.radius
                                  : std::min(std::abs(off - one.radius - other.radius),
                                             std::abs(off - std::abs(one.radius - other.radius)));
  // Spines in different planes do not touch even if the distances fit. Centres that coincide give
  // no direction, and the division below needs one.
  if (!isLevel || off < SAME_POINT || std::abs(apart) > CROSSING_TOLERANCE ||
      std::abs(up.Dot(way)) > CROSSING_TOLERANCE)
    return {};
  // The spines touch on the side of the other centre, except where the first circle is the smaller
  // one inside the other. With radii 3 and 5 and centres 2 apart, they touch 3 behind the first
  // centre, so the sign is negative.
  const double sign = isStraight || off > std::max(one.radius, other.radius) || one.radius > other.radius ? 1 : -1;
  const gp_Pnt centre = one.axis.Location().Translated(way * (sign * one.radius / off));
  // The ring stands across the spine where both touch: its normal is the direction in which they
  // run there, and its radius is that of the tube.
  return {new Geom_Circle(gp_Ax2(centre, up.Crossed(way), up), one.tube)};
}

}  // namespace

Handle(Geom_Surface) WholeSurfaceOf(const TopoDS_Face& face) {
  Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  while (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface))
    surface = trimmed->BasisSurface();
  return surface;
}

// Null for an edge without a curve in space, as a degenerate one.
Handle(Geom_Curve) WholeCurveOf(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  return Untrimmed(BRep_Tool::Curve(edge, first, last));
}

// Null for an edge that is neither straight nor round within the tolerance, so the result has to
// be checked.
Handle(Geom_Curve) SimpleCurveOf(const TopoDS_Edge& edge) {
  const CurveForm form = FormOf(edge, CROSSING_TOLERANCE);
  if (form.kind == CurveKind::Line) return new Geom_Line(form.frame.Axis());
  if (form.kind == CurveKind::Circle) return new Geom_Circle(form.frame, form.radius);
  return {};
}

bool IsFree(const Handle(Geom_Curve) & curve) {
  const GeomAbs_CurveType type = GeomAdaptor_Curve(curve).GetType();
  return type != GeomAbs_Line && type != GeomAbs_Circle && type != GeomAbs_Ellipse && type != GeomAbs_Hyperbola &&
         type != GeomAbs_Parabola;
}

std::vector<Handle(Geom_Curve)> CrossingsOf(const Handle(Geom_Surface) & a, const Handle(Geom_Surface) & b,
                                            const Bnd_Box& region) {
  std::vector<Handle(Geom_Curve)> curves = RingsOf(a, b);
  // The turned outline has to come first, so both orders are tried.
  if (curves.empty()) curves = RingsOfOutline(a, b);
  if (curves.empty()) curves = RingsOfOutline(b, a);
  if (curves.empty()) curves = LoopsOfTouching(a, b);
  if (curves.empty()) curves = RingBetweenRounds(a, b);
  if (curves.empty()) curves = CrossingsOfPrism(a, b);
  if (curves.empty()) curves = CrossingsOfPrism(b, a);
  if (!curves.empty()) return curves;
  const bool isFlat = a->IsKind(STANDARD_TYPE(Geom_Plane)) || b->IsKind(STANDARD_TYPE(Geom_Plane));
  const double cost = CostOfCrossing(a, b);
  EditEffort::Spend(std::min(cost, EditEffort::Left(cost)));  // more than is left is not searched
  // A plane as partner needs no limits, unless it leans almost like the cone; then the region
  // keeps the search from running far out. Without a plane, endless cylinders and cones are cut to
  // the region.
  const bool isWhole = isFlat && !LeanAlmostAlike(a, b) && !LeanAlmostAlike(b, a);
  GeomInt_IntSS crossing;
  crossing.Perform(new CountedSurface(isWhole ? BegunBeside(a, b) : Within(a, region)),
                   new CountedSurface(isWhole ? BegunBeside(b, a) : Within(b, region)), CROSSING_TOLERANCE);
  // A search that fails leaves the list empty, just as surfaces that do not meet.
  if (crossing.IsDone())
    for (int i = 1; i <= crossing.NbLines(); i++) curves.push_back(Untrimmed(crossing.Line(i)));
  JoinPieces(curves);
  return curves;
}

std::optional<double> ParameterOn(const Handle(Geom_Curve) & curve, const gp_Pnt& point, double tolerance) {
  // The parameter may well be 0, so a miss is told by an empty result and not by a number.
  const double t = NearestParameter(curve, point);
  if (curve->Value(t).Distance(point) > tolerance) return {};
  return t;
}

// Hands back the same handle when there is nothing to do: for other kinds of curve, open splines
// and those already periodic. BegunOpposite recognises that by comparing the handles.
Handle(Geom_Curve) GoingRound(const Handle(Geom_Curve) & curve) {
  const auto spline = Handle(Geom_BSplineCurve)::DownCast(curve);
  if (spline.IsNull() || spline->IsPeriodic() || !ComesBack(spline)) return curve;
  const auto round = Handle(Geom_BSplineCurve)::DownCast(spline->Copy());
  // The ends may still differ by up to SAME_POINT, while a spline has to be closed to become
  // periodic. So the last pole is put onto the first.
  round->SetPole(round->NbPoles(), round->Pole(1));
  round->SetPeriodic();
  return Handle(Geom_Curve)(round);
}

namespace {

// Cut open at a parameter, where it begins from now on.
Handle(Geom_BSplineCurve) BegunAt(const Handle(Geom_Curve) & round, double t) {
  const auto turned = Handle(Geom_BSplineCurve)::DownCast(round->Copy());
  turned->SetOrigin(t, CROSSING_TOLERANCE);
  turned->SetNotPeriodic();
  turned->Segment(turned->FirstParameter(), turned->LastParameter());  // else it cannot be reversed
  return turned;
}

}  // namespace

Handle(Geom_Curve) BegunOpposite(const Handle(Geom_Curve) & curve, double t) {
  const Handle(Geom_Curve) round = GoingRound(curve);
  if (round == curve) return curve;
  const double first = round->FirstParameter(), half = round->Period() / 2;
  // Half a period away, to the side that stays within the first turn: with a period of 10 from 0,
  // 2 becomes 7 and 8 becomes 3.
  return BegunAt(round, t < first + half ? t + half : t - half);
}

Handle(Geom_Surface) BegunOpposite(const Handle(Geom_Surface) & surface, const gp_Pnt& point) {
  const auto round = Handle(Geom_ElementarySurface)::DownCast(surface);
  if (round.IsNull() || !surface->IsUPeriodic()) return surface;
  const gp_Ax3 old = round->Position();
  const gp_Vec away(point, old.Location());
  const bool isBall = !Handle(Geom_SphericalSurface)::DownCast(surface).IsNull();
  // A point on the axis, or in the centre of a ball, has no opposite side, and no frame could be
  // built from it.
  if ((isBall ? away : away.Crossed(old.Direction())).Magnitude() < CROSSING_TOLERANCE) return surface;
  // The turn begins at the x direction, which now points away from the point: for one at x = 5
  // beside the z axis, it begins at x = -5. A ball also gets a new axis across that direction, so
  // that its poles lie a quarter turn from the point.
  gp_Ax3 frame(old.Location(), isBall ? gp_Ax2(old.Location(), away).XDirection() : old.Direction(), away);
  // The new frame is right-handed. A left-handed one is restored, or the surface would be turned
  // inside out.
  if (!old.Direct()) frame.YReverse();
  const auto turned = Handle(Geom_ElementarySurface)::DownCast(surface->Copy());
  turned->SetPosition(frame);
  return Handle(Geom_Surface)(turned);
}

Handle(Geom_Curve) PartOf(const Handle(Geom_Curve) & curve, double from, double to) {
  const auto whole = Handle(Geom_BSplineCurve)::DownCast(curve);
  if (whole.IsNull()) return curve;
  // A periodic spline is opened at `from` first, so that the part may run across its old
  // beginning: with a period of 10, the part from 8 to 12 is cut from a curve that runs from 8 to
  // 18.
  const auto part = whole->IsPeriodic() ? BegunAt(whole, from) : Handle(Geom_BSplineCurve)::DownCast(whole->Copy());
  const double first = part->FirstParameter(), last = part->LastParameter();
  // Limits outside of the curve give the whole curve back, not a shortened part. Those that
  // overstep by no more than the tolerance are drawn in below.
  if (from < first - CROSSING_TOLERANCE || to > last + CROSSING_TOLERANCE) return curve;
  part->Segment(std::max(from, first), std::min(to, last));
  return Handle(Geom_Curve)(part);
}

double PeriodOf(const Handle(Geom_Curve) & curve) {
  return curve->IsPeriodic() ? curve->Period() : 0;
}

double LengthBetween(const Handle(Geom_Curve) & curve, double from, double to) {
  if (from > to) std::swap(from, to);
  if (from == to) return 0;
  const GeomAdaptor_Curve adaptor(curve);
  const double period = PeriodOf(curve), first = curve->FirstParameter();
  // Open curves are measured directly, and so are circles and ellipses, even beyond one turn.
  if (period <= 0 || !IsFree(curve)) return GCPnts_AbscissaPoint::Length(adaptor, from, to);
  // The kernel measures nothing outside of the first turn.
  const double turns = std::floor((from - first) / period) * period;
  // With a period of 10 from 0, the stretch from 23 to 28 is measured as 3 to 8.
  from -= turns, to -= turns;
  if (to <= first + period) return GCPnts_AbscissaPoint::Length(adaptor, from, to);
  // What runs past the end is measured again from the beginning: 8 to 23 gives 8 to 10, then 0 to
  // 13, which splits once more into 0 to 10 and 0 to 3.
  return GCPnts_AbscissaPoint::Length(adaptor, from, first + period) + LengthBetween(curve, first, to - period);
}

}  // namespace kernel
