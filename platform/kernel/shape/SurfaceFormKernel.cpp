/*
 * Tells which simple surface or curve lies under a face or an edge, and whether two faces lie on
 * one surface. `FormOf` takes plain surfaces as the kernel describes them; others go through
 * `FreeForm` to `FittedForm`, which samples points and normals, tries five kinds in turn and keeps
 * the first that `Fits` confirms. `OnSameSurface` first compares the surfaces themselves, which is
 * how two free-form ones can match, and then their forms with `SameSurface`. Between
 * `RememberForms(true)` and `RememberForms(false)` a thread keeps the fitted forms in
 * `KnownForms`. Edges go by their curve type, else by points along them.
 */
#include "SurfaceFormKernel.h"

#include <Eigen/Dense>
#include <Geom_ElementarySurface.hxx>
#include <Geom_SweptSurface.hxx>
#include <NCollection_DataMap.hxx>
#include <TopTools_ShapeMapHasher.hxx>

#include "FaceRange.h"
#include "HalfDegree.h"
#include "MeasuredOnce.h"
#include "ShapeBasics.h"

inline namespace kernel {

namespace {

Eigen::Vector3d Eig(const gp_XYZ& v) {
  return {v.X(), v.Y(), v.Z()};
}
gp_XYZ Occ(const Eigen::Vector3d& v) {
  return {v.x(), v.y(), v.z()};
}

// Points of a free-form surface with their normals, and the simple surfaces that might run through them all. Each fit
// is linear, so it is as exact as the samples; whether it holds is checked afterwards.
struct Samples {
  // Equally long: a normal belongs to the point with the same index.
  std::vector<Eigen::Vector3d> points, normals;

  explicit Samples(const TopoDS_Face& face) {
    const FaceRange range(face);
    constexpr int Steps = 5;
    for (int i = 0; i < Steps; ++i)
      for (int j = 0; j < Steps; ++j) {
        // The shares run from 0.1 / 4.2 = 0.024 to 4.1 / 4.2 = 0.976, so no sample falls on the
        // ends of the range, where a surface may shrink to a point.
        const SurfaceDerivatives d =
            FirstDerivatives(face, range.At((i + 0.1) / (Steps - 0.8), (j + 0.1) / (Steps - 0.8)));
        const gp_Vec normal = d.u.Crossed(d.v);
        // Where both derivatives are parallel or one vanishes there is no normal. The point is
        // left out as well, which keeps the lists in step.
        if (normal.Magnitude() < 1e-12) continue;
        points.push_back(Eig(d.point.XYZ()));
        normals.push_back(Eig(normal.XYZ()).normalized());
      }
  }

  // Needs at least one element; `FittedForm` sees to that before it tries any fit.
  Eigen::Vector3d Mean(const std::vector<Eigen::Vector3d>& of) const {
    Eigen::Vector3d sum = Eigen::Vector3d::Zero();
    for (const Eigen::Vector3d& one : of) sum += one;
    return sum / static_cast<double>(of.size());
  }

  // The direction to which all normals keep the same angle.
  Eigen::Vector3d AxisDirection(bool throughOrigin) const {
    // Normals of a cylinder are perpendicular to its axis, so their spread is taken around zero.
    // Those of a cone all lean by the same amount, which the mean takes away first.
    const Eigen::Vector3d mean = throughOrigin ? Eigen::Vector3d(Eigen::Vector3d::Zero()) : Mean(normals);
    Eigen::Matrix3d spread = Eigen::Matrix3d::Zero();
    for (const Eigen::Vector3d& n : normals) spread += (n - mean) * (n - mean).transpose();
    // Eigenvalues come in ascending order, so the first vector is the direction along which the
    // normals differ least. Its sign is arbitrary.
    return Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors().col(0);
  }

  SurfaceForm Plane() const {
    // The averages always give some plane, even for a curved face; only `Fits` finds out whether
    // the samples lie on it.
    return {SurfaceKind::Plane, gp_Ax3(gp_Pnt(Occ(Mean(points))), gp_Dir(Occ(Mean(normals)))), 0, 0, 0};
  }

  // |p|^2 = 2 c.p + (r^2 - |c|^2) is linear in the centre and the bracket.
  SurfaceForm Sphere() const {
    Eigen::MatrixXd a(points.size(), 4);
    Eigen::VectorXd b(points.size());
    const Eigen::Vector3d middle = Mean(points);
    for (size_t i = 0; i < points.size(); ++i) {
      // Counted from the middle of the samples, so that a face far from the origin doesn't lose
      // digits in the squares.
      const Eigen::Vector3d p = points[i] - middle;
      a.row(i) << 2 * p.transpose(), 1;
      b(i) = p.squaredNorm();
    }
    const Eigen::Vector4d x = a.colPivHouseholderQr().solve(b);
    const Eigen::Vector3d centre = x.head<3>();
    // The last unknown is r^2 - |c|^2: with a centre 3 away from the middle and a radius of 5 it
    // is 16, and 16 + 9 gives back 25. The lower limit keeps a bad fit from taking the root of a
    // negative number.
    const double radius = std::sqrt(std::max(0.0, x(3) + centre.squaredNorm()));
    return {SurfaceKind::Sphere, gp_Ax3(gp_Pnt(Occ(centre + middle)), gp::DZ()), radius, 0, 0};
  }

  SurfaceForm Cylinder() const {
    const Eigen::Vector3d axis = AxisDirection(true), x = axis.unitOrthogonal(), y = axis.cross(x),
                          middle = Mean(points);
    std::vector<Eigen::Vector2d> flat;
    for (const Eigen::Vector3d& p : points) flat.emplace_back((p - middle).dot(x), (p - middle).dot(y));
    // Seen along the axis, a cylinder is a circle; its centre is then carried back into space by
    // the same x and y.
    const auto [centre, radius] = Circle(flat);
    return {SurfaceKind::Cylinder, gp_Ax3(gp_Pnt(Occ(middle + centre.x() * x + centre.y() * y)), gp_Dir(Occ(axis))),
            radius, 0, 0};
  }

  // All tangent planes of a cone run through its tip.
  SurfaceForm Cone() const {
    Eigen::Vector3d axis = AxisDirection(false);
    Eigen::MatrixXd a(points.size(), 3);
    Eigen::VectorXd b(points.size());
    const Eigen::Vector3d middle = Mean(points);
    for (size_t i = 0; i < points.size(); ++i) {
      // A tangent plane through the tip means n.(p - tip) = 0, one linear equation for each
      // sample.
      a.row(i) = normals[i].transpose();
      b(i) = normals[i].dot(points[i] - middle);
    }
    const Eigen::Vector3d tip = Eigen::Vector3d(a.colPivHouseholderQr().solve(b)) + middle;
    // The eigenvector may point either way. Turned from the tip towards the samples, it makes the
    // height positive and lets the radius grow along the axis.
    if ((middle - tip).dot(axis) < 0) axis = -axis;
    // A normal leans against the axis by the half angle: at 30 degrees the product is 0.5. The
    // upper limit keeps rounding from pushing the argument beyond 1.
    const double halfAngle = std::asin(std::min(1.0, std::abs(Mean(normals).dot(axis))));
    const double height = (middle - tip).dot(axis);
    // The frame sits level with the middle of the samples, not at the tip: 10 above the tip, a
    // half angle of 45 degrees gives a radius of 10.
    return {SurfaceKind::Cone, gp_Ax3(gp_Pnt(Occ(tip + height * axis)), gp_Dir(Occ(axis))),
            height * std::tan(halfAngle), 0, halfAngle};
  }

  // Every normal of a surface of revolution meets the axis, which is linear in the axis' line coordinates.
  SurfaceForm Torus() const {
    const Eigen::Vector3d middle = Mean(points);
    double size = 0;
    for (const Eigen::Vector3d& p : points) size = std::max(size, (p - middle).norm());
    Eigen::Matrix<double, 6, 6> sum = Eigen::Matrix<double, 6, 6>::Zero();
    for (size_t i = 0; i < points.size(); ++i) {
      Eigen::Matrix<double, 6, 1> line;
      // Two lines meet when d.(p x n) + m.n = 0, with d and m the direction and moment of the
      // axis. Dividing by the size gives both halves of the row a similar weight, whatever the
      // unit or extent of the face.
      line << ((points[i] - middle) / size).cross(normals[i]), normals[i];
      sum += line * line.transpose();
    }
    const Eigen::Matrix<double, 6, 1> axis = Eigen::SelfAdjointEigenSolver<decltype(sum)>(sum).eigenvectors().col(0);
    Eigen::Vector3d direction = axis.head<3>(), moment = axis.tail<3>();
    // Without a direction the solution is a line at infinity. The empty form is of kind `Free`,
    // which `Fits` refuses.
    if (direction.norm() < 1e-9) return {};
    moment /= direction.norm();
    direction.normalize();
    // The cross product is the point of the axis closest to the middle, still in units of `size`.
    const Eigen::Vector3d origin = middle + size * direction.cross(moment);
    std::vector<Eigen::Vector2d> profile;
    for (const Eigen::Vector3d& p : points) {
      const double height = (p - origin).dot(direction);
      // Turned into one half plane, as distance from the axis and height, the samples of a torus
      // lie on one circle. With its centre at (20, 3) and radius 5, the torus has radii 20 and 5,
      // and its centre is 3 up the axis.
      profile.emplace_back((p - origin - height * direction).norm(), height);
    }
    const auto [centre, radius] = Circle(profile);
    return {SurfaceKind::Torus, gp_Ax3(gp_Pnt(Occ(origin + centre.y() * direction)), gp_Dir(Occ(direction))),
            centre.x(), radius, 0};
  }

  // The linear trick of `Sphere` in two dimensions; the last unknown is again r^2 - |c|^2.
  static std::pair<Eigen::Vector2d, double> Circle(const std::vector<Eigen::Vector2d>& points) {
    Eigen::MatrixXd a(points.size(), 3);
    Eigen::VectorXd b(points.size());
    Eigen::Vector2d middle = Eigen::Vector2d::Zero();
    for (const Eigen::Vector2d& p : points) middle += p / static_cast<double>(points.size());
    for (size_t i = 0; i < points.size(); ++i) {
      const Eigen::Vector2d p = points[i] - middle;
      a.row(i) << 2 * p.transpose(), 1;
      b(i) = p.squaredNorm();
    }
    const Eigen::Vector3d x = a.colPivHouseholderQr().solve(b);
    const Eigen::Vector2d centre = x.head<2>();
    return {centre + middle, std::sqrt(std::max(0.0, x(2) + centre.squaredNorm()))};
  }
};

// Distance from a surface and direction of its normal, up to sign, at a point near it.
std::pair<double, gp_Vec> Deviation(const SurfaceForm& form, const gp_Pnt& point) {
  // The vector from the frame's origin is split into a part along the axis and one across it, from
  // which each kind takes what it needs. Normals of spheres and tori come back unnormalized, and
  // may even be zero.
  const gp_Vec axis(form.frame.Direction()), from(form.frame.Location(), point);
  const double height = from * axis;
  const gp_Vec outwards = from - height * axis;
  const double distance = outwards.Magnitude();
  // On the axis itself no outward direction exists, so one of the frame stands in.
  const gp_Vec radial = distance > 1e-12 ? outwards / distance : gp_Vec(form.frame.XDirection());
  switch (form.kind) {
    case SurfaceKind::Plane:
      return {height, axis};
    case SurfaceKind::Cylinder:
      return {distance - form.radius, radial};
    case SurfaceKind::Sphere:
      return {from.Magnitude() - form.radius, from};
    case SurfaceKind::Cone: {
      const gp_Vec normal = std::cos(form.halfAngle) * radial - std::sin(form.halfAngle) * axis;
      // The gap across the axis at this height, shortened to the perpendicular: at height 0 and a
      // half angle of 60 degrees, a point 2 outside the radius is 1 away from the surface.
      return {(distance - form.radius) * std::cos(form.halfAngle) - height * std::sin(form.halfAngle), normal};
    }
    case SurfaceKind::Torus: {
      // From the nearest point of the circle that the tube runs along.
      const gp_Vec tube = from - form.radius * radial;
      return {tube.Magnitude() - form.minorRadius, tube};
    }
    case SurfaceKind::Free:
      break;
  }
  // Beyond any sensible tolerance, so nothing fits a free form.
  return {1e100, axis};
}

bool Fits(const SurfaceForm& form, const Samples& samples, double tolerance) {
  constexpr double TooLarge = 1e6;                      // flatter than anything a designer calls round
  constexpr double TooFlat = 89.9 * ZavDegreeToRadian;  // a bevel that bows by some last digits is no cone
  if (form.kind == SurfaceKind::Free || form.radius > TooLarge || form.minorRadius > TooLarge) return false;
  if (form.kind == SurfaceKind::Cone && form.halfAngle > TooFlat) return false;
  for (size_t i = 0; i < samples.points.size(); ++i) {
    const auto [distance, normal] = Deviation(form, gp_Pnt(Occ(samples.points[i])));
    // Written as a negation so that a NaN from a failed fit is refused too.
    if (!(std::abs(distance) <= tolerance)) return false;
    // At the centre of a sphere or tube there is no direction, and normalizing would throw.
    if (normal.Magnitude() < 1e-12) return false;
    // The absolute value lets normals on either side count. Without this test, a surface that
    // ripples within the tolerance would pass.
    if (std::abs(samples.normals[i].dot(Eig(normal.Normalized().XYZ()))) < std::cos(SmoothAngle)) return false;
  }
  return true;
}

SurfaceForm FittedForm(const TopoDS_Face& face, double tolerance) {
  const Samples samples(face);
  // Of 25 samples, at least nine need a normal; with fewer, a fit could hold by chance.
  if (samples.points.size() < 9) return {};
  // A torus whose tube reaches beyond its axis, such as a barrel, is none that the kernel has.
  const auto isKnown = [](const SurfaceForm& form) { return form.kind != SurfaceKind::Torus || form.radius > 0; };
  using Fit = SurfaceForm (Samples::*)() const;
  // The order matters, as the first that holds wins: a flat face would also suit a cylinder or
  // sphere of large radius, so the plane comes first.
  for (Fit fit : {&Samples::Plane, &Samples::Cylinder, &Samples::Sphere, &Samples::Cone, &Samples::Torus})
    if (const SurfaceForm form = (samples.*fit)(); isKnown(form) && Fits(form, samples, tolerance)) return form;
  return {};
}

// Empty while nothing is to be remembered. The keys ignore the orientation of a face but not its
// location.
thread_local std::optional<NCollection_DataMap<TopoDS_Shape, SurfaceForm, TopTools_ShapeMapHasher>> KnownForms;

SurfaceForm FreeForm(const TopoDS_Face& face, double tolerance) {
  // The key doesn't contain the tolerance, so only results for the usual one may be stored.
  if (!KnownForms || tolerance != LengthTolerance) return FittedForm(face, tolerance);
  if (const SurfaceForm* known = KnownForms->Seek(face)) return *known;
  return *KnownForms->Bound(face, FittedForm(face, tolerance));
}

bool SameLine(const gp_Ax1& a, const gp_Ax1& b, double tolerance) {
  // Opposite directions count as parallel. The distance is measured from the second location to
  // the first line.
  return a.Direction().IsParallel(b.Direction(), SmoothAngle) &&
         gp_Vec(a.Location(), b.Location()).Crossed(gp_Vec(a.Direction())).Magnitude() <= tolerance;
}

// Some files mean the other half of a cone, beyond its tip, where its radius counts as negative.
SurfaceForm ConeAt(const gp_Cone& cone, double along) {
  // `along` is measured on the slanted side, hence the sine for the radius and the cosine for the
  // way along the axis.
  const double angle = cone.SemiAngle(), radius = cone.RefRadius() + along * std::sin(angle);
  if (radius >= 0) return {SurfaceKind::Cone, cone.Position(), cone.RefRadius(), 0, angle};
  const gp_Dir axis = cone.Axis().Direction();
  const gp_Pnt place = cone.Location().Translated(gp_Vec(axis) * (along * std::cos(angle)));
  // With a radius of 5, 30 degrees and `along` = -20, the radius becomes 5 - 10 = -5. The frame
  // moves there and turns round, so that the radius is 5 and grows along the new axis with the
  // same angle.
  return {SurfaceKind::Cone, gp_Ax3(place, axis.Reversed()), -radius, 0, angle};
}

}  // namespace

void RememberForms(bool remember) {
  // Both calls drop what was known, so remembering starts empty. Other threads are not affected.
  KnownForms.reset();
  if (remember) KnownForms.emplace();
}

SurfaceForm FormOf(const TopoDS_Face& face, double tolerance) {
  const BRepAdaptor_Surface surface(face, false);
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      return {SurfaceKind::Plane, surface.Plane().Position(), 0, 0, 0};
    case GeomAbs_Cylinder: {
      const gp_Cylinder cylinder = surface.Cylinder();
      return {SurfaceKind::Cylinder, cylinder.Position(), cylinder.Radius(), 0, 0};
    }
    case GeomAbs_Cone:
      // The middle of the face decides on which side of the tip it lies.
      return ConeAt(surface.Cone(), FaceRange(face).At(0.5, 0.5).Y());
    case GeomAbs_Sphere:
      return {SurfaceKind::Sphere, surface.Sphere().Position(), surface.Sphere().Radius(), 0, 0};
    case GeomAbs_Torus: {
      const gp_Torus torus = surface.Torus();
      return {SurfaceKind::Torus, torus.Position(), torus.MajorRadius(), torus.MinorRadius(), 0};
    }
    default:
      return FreeForm(face, tolerance);
  }
}

bool SameSurface(const SurfaceForm& a, const SurfaceForm& b, double tolerance) {
  // The second radius is zero for all but a torus, so this does no harm to the other kinds.
  if (a.kind != b.kind || std::abs(a.minorRadius - b.minorRadius) > tolerance) return false;
  const gp_Ax1& axis = a.frame.Axis();
  const gp_Pnt &p = a.frame.Location(), &q = b.frame.Location();
  const bool sameRadius = std::abs(a.radius - b.radius) <= tolerance;
  switch (a.kind) {
    case SurfaceKind::Plane:
      return axis.Direction().IsParallel(b.frame.Direction(), JustSmooth) &&
             std::abs(gp_Vec(p, q) * gp_Vec(axis.Direction())) <= tolerance;
    case SurfaceKind::Cylinder:
      return sameRadius && SameLine(axis, b.frame.Axis(), tolerance);
    case SurfaceKind::Sphere:
      return sameRadius && p.Distance(q) <= tolerance;
    case SurfaceKind::Torus:
      return sameRadius && p.Distance(q) <= tolerance && axis.Direction().IsParallel(b.frame.Direction(), SmoothAngle);
    case SurfaceKind::Cone: {
      if (!SameLine(axis, b.frame.Axis(), tolerance)) return false;
      // The same cone seen along the opposite axis has a half angle of the other sign.
      const double side = axis.Direction() * b.frame.Direction() < 0 ? -1 : 1;
      const double height = gp_Vec(p, q) * gp_Vec(axis.Direction());
      // The radius of the first cone is carried to the origin of the second: 10 at 45 degrees, 5
      // further on, must meet 15.
      return std::abs(a.halfAngle - side * b.halfAngle) <= SmoothAngle &&
             std::abs(a.radius + height * std::tan(a.halfAngle) - b.radius) <= tolerance;
    }
    case SurfaceKind::Free:
      break;
  }
  return false;
}

// Each piece of a divided face gets a copy of its surface. Splines may stay parted: the kernel takes minutes to see
// whether both halves together cross themselves.
static bool AreCopies(const Handle(Geom_Surface) & one, const Handle(Geom_Surface) & other) {
  // Only extruded and revolved surfaces are compared here; equal ranges and five points that
  // coincide exactly then count as a copy.
  if (one->DynamicType() != other->DynamicType() || !one->IsKind(STANDARD_TYPE(Geom_SweptSurface))) return false;
  double ends[4], others[4];
  one->Bounds(ends[0], ends[1], ends[2], ends[3]);
  other->Bounds(others[0], others[1], others[2], others[3]);
  if (!std::ranges::equal(ends, others)) return false;
  const auto at = [](double low, double high, double share) {
    // An endless range has no middle to scale to, so the share itself serves as the parameter.
    return Precision::IsInfinite(low) || Precision::IsInfinite(high) ? share : low + share * (high - low);
  };
  return std::ranges::all_of(std::array{0.1, 0.3, 0.5, 0.7, 0.9}, [&](double share) {
    // The squared share keeps the points off a straight line in the parameters: v goes 0.99, 0.91,
    // 0.75, 0.51, 0.19.
    const double u = at(ends[0], ends[1], share), v = at(ends[2], ends[3], 1 - share * share);
    return one->Value(u, v).IsEqual(other->Value(u, v), 0);
  });
}

bool OnSameSurface(const TopoDS_Face& a, const TopoDS_Face& b, double tolerance) {
  TopLoc_Location first, second;
  const Handle(Geom_Surface)& one = BRep_Tool::Surface(a, first), &other = BRep_Tool::Surface(b, second);
  // The surfaces are given without their locations, so comparing them means something only where
  // these agree.
  if (first == second && (one == other || AreCopies(one, other))) return true;
  // Two different plain kinds can't match. A plain and a free-form one still may, as the latter
  // can turn out to be a plane or the like.
  if (one->DynamicType() != other->DynamicType() && one->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) &&
      other->IsKind(STANDARD_TYPE(Geom_ElementarySurface)))
    return false;
  return SameSurface(FormOf(a, tolerance), FormOf(b, tolerance), tolerance);
}

CurveForm FormOf(const TopoDS_Edge& edge, double tolerance) {
  // Such an edge has no curve in space that could be asked.
  if (BRep_Tool::Degenerated(edge)) return {};
  const BRepAdaptor_Curve curve(edge);
  switch (curve.GetType()) {
    case GeomAbs_Line:
      return {CurveKind::Line, gp_Ax2(curve.Line().Location(), curve.Line().Direction()), 0, 0};
    case GeomAbs_Circle:
      return {CurveKind::Circle, curve.Circle().Position(), curve.Circle().Radius(), 0};
    case GeomAbs_Ellipse:
      return {CurveKind::Ellipse, curve.Ellipse().Position(), curve.Ellipse().MajorRadius(),
              curve.Ellipse().MinorRadius()};
    default:
      break;
  }
  if (Precision::IsInfinite(curve.FirstParameter()) || Precision::IsInfinite(curve.LastParameter())) return {};
  constexpr int Steps = 12;
  std::array<gp_Pnt, Steps + 1> points;
  for (int i = 0; i <= Steps; ++i)
    points[i] = curve.Value(curve.FirstParameter() + i * (curve.LastParameter() - curve.FirstParameter()) / Steps);
  // Thirds of the way, not the ends: on a closed curve the first and last points coincide and
  // would not fix a circle.
  const gp_Pnt &start = points[0], &middle = points[Steps / 3], &end = points[2 * Steps / 3];
  const auto all = [&](auto&& near) { return std::ranges::all_of(points, near); };
  // A closed curve has no chord and can't be a line.
  if (const gp_Vec chord(start, points[Steps]); chord.Magnitude() > tolerance) {
    const gp_Dir direction(chord);
    if (all([&](const gp_Pnt& p) { return gp_Vec(start, p).Crossed(gp_Vec(direction)).Magnitude() <= tolerance; }))
      return {CurveKind::Line, gp_Ax2(start, direction), 0, 0};
  }
  // Centre of the circle through three points.
  const gp_Vec a(start, middle), b(start, end), normal = a.Crossed(b);
  // Three points in a line, or two that coincide, have no circle through them.
  if (normal.SquareMagnitude() < 1e-12) return {};
  const gp_Vec offset = (a.SquareMagnitude() * b.Crossed(normal) + b.SquareMagnitude() * normal.Crossed(a)) /
                        (2 * normal.SquareMagnitude());
  const gp_Pnt centre = start.Translated(offset);
  const gp_Dir axis(normal);
  if (!all([&](const gp_Pnt& p) {
        // Distance alone would let any curve on a sphere pass, so each point must also lie in the
        // plane of the circle.
        return std::abs(p.Distance(centre) - offset.Magnitude()) <= tolerance &&
               std::abs(gp_Vec(centre, p) * gp_Vec(axis)) <= tolerance;
      }))
    return {};
  // The x direction points to the start of the edge, and the axis is such that the first points
  // follow each other counterclockwise around it.
  return {CurveKind::Circle, gp_Ax2(centre, axis, gp_Dir(gp_Vec(centre, start))), offset.Magnitude(), 0};
}

bool AreOneAxis(const gp_Ax1& one, const gp_Ax1& other) {
  return SameLine(one, other, LengthTolerance);
}

}  // namespace kernel
