#include "ShapeQueriesKernel.h"

#include <BOPTools_AlgoTools3D.hxx>
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepClass_FaceClassifier.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepGProp.hxx>
#include <BRepTools.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Eigen/Dense>
#include <ElCLib.hxx>
#include <Extrema_ExtPC.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_Plane.hxx>
#include <IntTools_Context.hxx>
#include <Precision.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VolumeKernel.h"

inline namespace kernel {

namespace {

constexpr double Pi = std::numbers::pi;

struct Derivatives {
  gp_Pnt point;
  gp_Vec u, v, uu, vv, uv;
};

void Move(const TopLoc_Location& location, Derivatives& d) {
  if (location.IsIdentity()) return;
  const gp_Trsf& move = location.Transformation();
  d.point.Transform(move);
  for (gp_Vec* vector : {&d.u, &d.v, &d.uu, &d.vv, &d.uv}) vector->Transform(move);
}

Derivatives FirstDerivatives(const TopoDS_Face& face, const gp_Pnt2d& at) {
  TopLoc_Location location;
  Derivatives d;
  BRep_Tool::Surface(face, location)->D1(at.X(), at.Y(), d.point, d.u, d.v);
  Move(location, d);
  return d;
}

struct Range {
  double u1, u2, v1, v2;
  explicit Range(const TopoDS_Face& face) {
    BRepTools::UVBounds(face, u1, u2, v1, v2);
    Limit(u1, u2), Limit(v1, v2);
  }
  gp_Pnt2d At(double u, double v) const { return {u1 + u * (u2 - u1), v1 + v * (v2 - v1)}; }

 private:
  // A part tells enough of a surface that goes on for ever, and beyond it there are no numbers for some.
  static void Limit(double& low, double& high) {
    constexpr double Part = 10;
    if (Precision::IsInfinite(low)) low = Precision::IsInfinite(high) ? -Part : high - 2 * Part;
    if (Precision::IsInfinite(high)) high = low + 2 * Part;
  }
};

// Where a periodic surface is left or entered elsewhere than the face lies.
gp_Pnt2d BringIntoRange(const TopoDS_Face& face, gp_Pnt2d at) {
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  if (!surface->IsUPeriodic() && !surface->IsVPeriodic()) return at;
  const Range range(face);
  const auto nearest = [](double value, double low, double high, double period) {
    const double middle = (low + high) / 2;
    return value - std::round((value - middle) / period) * period;
  };
  if (surface->IsUPeriodic()) at.SetX(nearest(at.X(), range.u1, range.u2, surface->UPeriod()));
  if (surface->IsVPeriodic()) at.SetY(nearest(at.Y(), range.v1, range.v2, surface->VPeriod()));
  return at;
}

Eigen::Vector3d Eig(const gp_XYZ& v) {
  return {v.X(), v.Y(), v.Z()};
}
gp_XYZ Occ(const Eigen::Vector3d& v) {
  return {v.x(), v.y(), v.z()};
}

// Points of a free-form surface with their normals, and the simple surfaces that might run through them all. Each fit
// is linear, so it is as exact as the samples; whether it holds is checked afterwards.
struct Samples {
  std::vector<Eigen::Vector3d> points, normals;

  explicit Samples(const TopoDS_Face& face) {
    const Range range(face);
    constexpr int Steps = 5;
    for (int i = 0; i < Steps; ++i)
      for (int j = 0; j < Steps; ++j) {
        const Derivatives d = FirstDerivatives(face, range.At((i + 0.1) / (Steps - 0.8), (j + 0.1) / (Steps - 0.8)));
        const gp_Vec normal = d.u.Crossed(d.v);
        if (normal.Magnitude() < 1e-12) continue;
        points.push_back(Eig(d.point.XYZ()));
        normals.push_back(Eig(normal.XYZ()).normalized());
      }
  }

  Eigen::Vector3d Mean(const std::vector<Eigen::Vector3d>& of) const {
    Eigen::Vector3d sum = Eigen::Vector3d::Zero();
    for (const Eigen::Vector3d& one : of) sum += one;
    return sum / static_cast<double>(of.size());
  }

  // The direction to which all normals keep the same angle.
  Eigen::Vector3d AxisDirection(bool throughOrigin) const {
    const Eigen::Vector3d mean = throughOrigin ? Eigen::Vector3d(Eigen::Vector3d::Zero()) : Mean(normals);
    Eigen::Matrix3d spread = Eigen::Matrix3d::Zero();
    for (const Eigen::Vector3d& n : normals) spread += (n - mean) * (n - mean).transpose();
    return Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors().col(0);
  }

  SurfaceForm Plane() const {
    return {SurfaceKind::Plane, gp_Ax3(gp_Pnt(Occ(Mean(points))), gp_Dir(Occ(Mean(normals)))), 0, 0, 0};
  }

  // |p|^2 = 2 c.p + (r^2 - |c|^2) is linear in the centre and the bracket.
  SurfaceForm Sphere() const {
    Eigen::MatrixXd a(points.size(), 4);
    Eigen::VectorXd b(points.size());
    const Eigen::Vector3d middle = Mean(points);
    for (size_t i = 0; i < points.size(); ++i) {
      const Eigen::Vector3d p = points[i] - middle;
      a.row(i) << 2 * p.transpose(), 1;
      b(i) = p.squaredNorm();
    }
    const Eigen::Vector4d x = a.colPivHouseholderQr().solve(b);
    const Eigen::Vector3d centre = x.head<3>();
    const double radius = std::sqrt(std::max(0.0, x(3) + centre.squaredNorm()));
    return {SurfaceKind::Sphere, gp_Ax3(gp_Pnt(Occ(centre + middle)), gp::DZ()), radius, 0, 0};
  }

  SurfaceForm Cylinder() const {
    const Eigen::Vector3d axis = AxisDirection(true), x = axis.unitOrthogonal(), y = axis.cross(x),
                          middle = Mean(points);
    std::vector<Eigen::Vector2d> flat;
    for (const Eigen::Vector3d& p : points) flat.emplace_back((p - middle).dot(x), (p - middle).dot(y));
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
      a.row(i) = normals[i].transpose();
      b(i) = normals[i].dot(points[i] - middle);
    }
    const Eigen::Vector3d tip = Eigen::Vector3d(a.colPivHouseholderQr().solve(b)) + middle;
    if ((middle - tip).dot(axis) < 0) axis = -axis;
    const double halfAngle = std::asin(std::min(1.0, std::abs(Mean(normals).dot(axis))));
    const double height = (middle - tip).dot(axis);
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
      line << ((points[i] - middle) / size).cross(normals[i]), normals[i];
      sum += line * line.transpose();
    }
    const Eigen::Matrix<double, 6, 1> axis = Eigen::SelfAdjointEigenSolver<decltype(sum)>(sum).eigenvectors().col(0);
    Eigen::Vector3d direction = axis.head<3>(), moment = axis.tail<3>();
    if (direction.norm() < 1e-9) return {};
    moment /= direction.norm();
    direction.normalize();
    const Eigen::Vector3d origin = middle + size * direction.cross(moment);
    std::vector<Eigen::Vector2d> profile;
    for (const Eigen::Vector3d& p : points) {
      const double height = (p - origin).dot(direction);
      profile.emplace_back((p - origin - height * direction).norm(), height);
    }
    const auto [centre, radius] = Circle(profile);
    return {SurfaceKind::Torus, gp_Ax3(gp_Pnt(Occ(origin + centre.y() * direction)), gp_Dir(Occ(direction))),
            centre.x(), radius, 0};
  }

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
  const gp_Vec axis(form.frame.Direction()), from(form.frame.Location(), point);
  const double height = from * axis;
  const gp_Vec outwards = from - height * axis;
  const double distance = outwards.Magnitude();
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
      return {(distance - form.radius) * std::cos(form.halfAngle) - height * std::sin(form.halfAngle), normal};
    }
    case SurfaceKind::Torus: {
      const gp_Vec tube = from - form.radius * radial;
      return {tube.Magnitude() - form.minorRadius, tube};
    }
    case SurfaceKind::Free:
      break;
  }
  return {1e100, axis};
}

bool Fits(const SurfaceForm& form, const Samples& samples, double tolerance) {
  constexpr double TooLarge = 1e6;  // flatter than anything a designer calls round
  if (form.kind == SurfaceKind::Free || form.radius > TooLarge || form.minorRadius > TooLarge) return false;
  for (size_t i = 0; i < samples.points.size(); ++i) {
    const auto [distance, normal] = Deviation(form, gp_Pnt(Occ(samples.points[i])));
    if (!(std::abs(distance) <= tolerance)) return false;
    if (normal.Magnitude() < 1e-12) return false;
    if (std::abs(samples.normals[i].dot(Eig(normal.Normalized().XYZ()))) < std::cos(SmoothAngle)) return false;
  }
  return true;
}

SurfaceForm FreeForm(const TopoDS_Face& face, double tolerance) {
  const Samples samples(face);
  if (samples.points.size() < 9) return {};
  // A torus whose tube reaches beyond its axis, such as a barrel, is none that the kernel has.
  const auto isKnown = [](const SurfaceForm& form) { return form.kind != SurfaceKind::Torus || form.radius > 0; };
  using Fit = SurfaceForm (Samples::*)() const;
  for (Fit fit : {&Samples::Plane, &Samples::Cylinder, &Samples::Sphere, &Samples::Cone, &Samples::Torus})
    if (const SurfaceForm form = (samples.*fit)(); isKnown(form) && Fits(form, samples, tolerance)) return form;
  return {};
}

bool SameLine(const gp_Ax1& a, const gp_Ax1& b, double tolerance) {
  return a.Direction().IsParallel(b.Direction(), SmoothAngle) &&
         gp_Vec(a.Location(), b.Location()).Crossed(gp_Vec(a.Direction())).Magnitude() <= tolerance;
}

gp_Dir NormalOnEdge(const TopoDS_Face& face, const TopoDS_Edge& edge, double parameter) {
  TopLoc_Location location;
  const Handle(Geom_Surface)& surface = BRep_Tool::Surface(face, location);
  if (surface->DynamicType() == STANDARD_TYPE(Geom_Plane)) return OutwardNormal(face, gp_Pnt2d(0, 0));
  return OutwardNormal(face, ParameterOn(face, edge, parameter));
}

// `edge` runs around the first face with the material on its left.
double Bend(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double parameter) {
  const gp_Dir n1 = NormalOnEdge(first, edge, parameter);
  const gp_Dir n2 = NormalOnEdge(second, TopoDS::Edge(edge.Reversed()), parameter);
  const double cosine = n1.Dot(n2), sine = gp_Vec(n1).Crossed(gp_Vec(n2)).Magnitude();
  if (sine < 1e-9) return cosine > 0 ? 0 : Pi;
  const gp_Vec inwards = gp_Vec(n1).Crossed(gp_Vec(TangentAt(edge, parameter)));
  return inwards.Dot(gp_Vec(n2)) > 0 ? -std::atan2(sine, cosine) : std::atan2(sine, cosine);
}

// The edge as it runs around the first face. Both faces are searched in step: the smaller one answers soon.
TopoDS_Edge RunningAround(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second) {
  TopExp_Explorer one(first, TopAbs_EDGE), other(second, TopAbs_EDGE);
  for (; one.More() || other.More(); one.More() ? one.Next() : void(), other.More() ? other.Next() : void()) {
    if (one.More() && one.Current().IsSame(edge)) return TopoDS::Edge(one.Current());
    if (other.More() && other.Current().IsSame(edge)) return TopoDS::Edge(other.Current().Reversed());
  }
  throw KernelFailure("the edge does not bound the faces", {edge, first, second});
}

EdgeKind KindOf(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double smoothAngle) {
  bool convex = false, concave = false;
  for (double fraction : {0.5, 0.04, 0.27, 0.73, 0.96}) {
    const double bend = Bend(edge, first, second, ParameterAt(edge, fraction));
    convex |= bend > smoothAngle;
    concave |= bend < -smoothAngle;
    if (convex && concave) return EdgeKind::Mixed;
  }
  return convex ? EdgeKind::Convex : concave ? EdgeKind::Concave : EdgeKind::Smooth;
}

Measure MeasureOf(const GProp_GProps& properties) {
  return {properties.Mass(), properties.CentreOfMass(), properties.MatrixOfInertia()};
}

}  // namespace

// ---- Geometry

SurfaceForm FormOf(const TopoDS_Face& face, double tolerance) {
  const BRepAdaptor_Surface surface(face, false);
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      return {SurfaceKind::Plane, surface.Plane().Position(), 0, 0, 0};
    case GeomAbs_Cylinder: {
      const gp_Cylinder cylinder = surface.Cylinder();
      return {SurfaceKind::Cylinder, cylinder.Position(), cylinder.Radius(), 0, 0};
    }
    case GeomAbs_Cone: {
      const gp_Cone cone = surface.Cone();
      return {SurfaceKind::Cone, cone.Position(), cone.RefRadius(), 0, cone.SemiAngle()};
    }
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
  if (a.kind != b.kind || std::abs(a.minorRadius - b.minorRadius) > tolerance) return false;
  const gp_Ax1& axis = a.frame.Axis();
  const gp_Pnt &p = a.frame.Location(), &q = b.frame.Location();
  const bool sameRadius = std::abs(a.radius - b.radius) <= tolerance;
  switch (a.kind) {
    case SurfaceKind::Plane:
      return axis.Direction().IsParallel(b.frame.Direction(), SmoothAngle) &&
             std::abs(gp_Vec(p, q) * gp_Vec(axis.Direction())) <= tolerance;
    case SurfaceKind::Cylinder:
      return sameRadius && SameLine(axis, b.frame.Axis(), tolerance);
    case SurfaceKind::Sphere:
      return sameRadius && p.Distance(q) <= tolerance;
    case SurfaceKind::Torus:
      return sameRadius && p.Distance(q) <= tolerance && axis.Direction().IsParallel(b.frame.Direction(), SmoothAngle);
    case SurfaceKind::Cone: {
      if (!SameLine(axis, b.frame.Axis(), tolerance)) return false;
      const double side = axis.Direction() * b.frame.Direction() < 0 ? -1 : 1;
      const double height = gp_Vec(p, q) * gp_Vec(axis.Direction());
      return std::abs(a.halfAngle - side * b.halfAngle) <= SmoothAngle &&
             std::abs(a.radius + height * std::tan(a.halfAngle) - b.radius) <= tolerance;
    }
    case SurfaceKind::Free:
      break;
  }
  return false;
}

bool OnSameSurface(const TopoDS_Face& a, const TopoDS_Face& b, double tolerance) {
  TopLoc_Location first, second;
  if (BRep_Tool::Surface(a, first) == BRep_Tool::Surface(b, second) && first == second) return true;
  return SameSurface(FormOf(a, tolerance), FormOf(b, tolerance), tolerance);
}

CurveForm FormOf(const TopoDS_Edge& edge, double tolerance) {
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
  const gp_Pnt &start = points[0], &middle = points[Steps / 3], &end = points[2 * Steps / 3];
  const auto all = [&](auto&& near) { return std::all_of(points.begin(), points.end(), near); };
  if (const gp_Vec chord(start, points[Steps]); chord.Magnitude() > tolerance) {
    const gp_Dir direction(chord);
    if (all([&](const gp_Pnt& p) { return gp_Vec(start, p).Crossed(gp_Vec(direction)).Magnitude() <= tolerance; }))
      return {CurveKind::Line, gp_Ax2(start, direction), 0, 0};
  }
  // Centre of the circle through three points.
  const gp_Vec a(start, middle), b(start, end), normal = a.Crossed(b);
  if (normal.SquareMagnitude() < 1e-12) return {};
  const gp_Vec offset = (a.SquareMagnitude() * b.Crossed(normal) + b.SquareMagnitude() * normal.Crossed(a)) /
                        (2 * normal.SquareMagnitude());
  const gp_Pnt centre = start.Translated(offset);
  const gp_Dir axis(normal);
  if (!all([&](const gp_Pnt& p) {
        return std::abs(p.Distance(centre) - offset.Magnitude()) <= tolerance &&
               std::abs(gp_Vec(centre, p) * gp_Vec(axis)) <= tolerance;
      }))
    return {};
  return {CurveKind::Circle, gp_Ax2(centre, axis, gp_Dir(gp_Vec(centre, start))), offset.Magnitude(), 0};
}

double SurfacePoint::CurvatureAlong(const gp_Dir& tangent) const {
  const double cosine = tangent.Dot(direction[0]), sine = tangent.Dot(direction[1]);
  return curvature[0] * cosine * cosine + curvature[1] * sine * sine;
}

SurfacePoint EvaluateFace(const TopoDS_Face& face, const gp_Pnt2d& at) {
  TopLoc_Location location;
  Derivatives d;
  BRep_Tool::Surface(face, location)->D2(at.X(), at.Y(), d.point, d.u, d.v, d.uu, d.vv, d.uv);
  Move(location, d);
  SurfacePoint result{d.point, OutwardNormal(face, at), {gp::DX(), gp::DY()}, {0, 0}};
  const gp_Vec n(result.normal);
  if (d.u.Crossed(d.v).Magnitude() < 1e-12) {  // at a pole only the normal is known
    const gp_Ax2 frame(d.point, result.normal);
    result.direction[0] = frame.XDirection(), result.direction[1] = frame.YDirection();
    return result;
  }
  // The bending in an orthonormal frame of the tangent plane; its eigenvectors are the principal directions.
  const gp_Vec x = d.u.Normalized(), y = n.Crossed(x);
  Eigen::Matrix2d jacobian, second;
  jacobian << d.u * x, d.v * x, d.u * y, d.v * y;
  second << d.uu * n, d.uv * n, d.uv * n, d.vv * n;
  const Eigen::Matrix2d inverse = jacobian.inverse();
  const Eigen::SelfAdjointEigenSolver<Eigen::Matrix2d> solver(inverse.transpose() * second * inverse);
  for (int i = 0; i < 2; ++i) {
    result.curvature[i] = solver.eigenvalues()(i);
    result.direction[i] = gp_Dir(solver.eigenvectors()(0, i) * x + solver.eigenvectors()(1, i) * y);
  }
  return result;
}

gp_Dir OutwardNormal(const TopoDS_Face& face, const gp_Pnt2d& at) {
  Derivatives d = FirstDerivatives(face, at);
  gp_Vec normal = d.u.Crossed(d.v);
  if (normal.Magnitude() <= 1e-9 * (d.u.SquareMagnitude() + d.v.SquareMagnitude())) {  // a pole: ask a little beside it
    const gp_Pnt2d middle = Range(face).At(0.5, 0.5);
    d = FirstDerivatives(face, {at.X() + 1e-4 * (middle.X() - at.X()), at.Y() + 1e-4 * (middle.Y() - at.Y())});
    normal = d.u.Crossed(d.v);
    if (normal.Magnitude() < 1e-100) throw KernelFailure("the face has no normal there", {face});
  }
  return gp_Dir(face.Orientation() == TopAbs_REVERSED ? -normal : normal);
}

gp_Dir OutwardNormal(const TopoDS_Face& face, const gp_Pnt& near) {
  return OutwardNormal(face, ProjectOnSurface(face, near).parameter);
}

// The middle of the longest run of points of a grid that lie on the face.
static std::optional<gp_Pnt2d> InnerParameterOnGrid(const TopoDS_Face& face, int steps) {
  const Range range(face);
  const BRepTopAdaptor_FClass2d classifier(face, 1e-9);
  std::optional<gp_Pnt2d> found;
  int longest = 0;
  for (int row = 1; row < steps; row++)
    for (int i = 1, run = 0; i < steps; i++) {
      const bool isInside = classifier.Perform(range.At(double(i) / steps, double(row) / steps)) == TopAbs_IN;
      run = isInside ? run + 1 : 0;
      if (run > longest) longest = run, found = range.At((i - (run - 1) / 2.0) / steps, double(row) / steps);
    }
  return found;
}

gp_Pnt2d InnerParameter(const TopoDS_Face& face) {
  gp_Pnt point;
  gp_Pnt2d parameter;
  if (BOPTools_AlgoTools3D::PointInFace(face, point, parameter, new IntTools_Context) == 0) return parameter;
  // It fails on some small corners.
  for (const int steps : {16, 128})
    if (const auto found = InnerParameterOnGrid(face, steps)) return *found;
  throw KernelFailure("the face has no inside", {face});
}

gp_Pnt PointAt(const TopoDS_Face& face, const gp_Pnt2d& at) {
  return FirstDerivatives(face, at).point;
}

double ParameterAt(const TopoDS_Edge& edge, double fraction) {
  double first, last;
  BRep_Tool::Range(edge, first, last);
  return first + fraction * (last - first);
}

gp_Pnt2d ParameterOn(const TopoDS_Face& face, const TopoDS_Edge& edge, double parameter) {
  double first, last;
  if (const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last); !curve.IsNull())
    return curve->Value(parameter);
  return ProjectOnSurface(face, BRepAdaptor_Curve(edge).Value(parameter)).parameter;
}

gp_Pnt MiddlePoint(const TopoDS_Edge& edge) {
  return BRepAdaptor_Curve(edge).Value(ParameterAt(edge, 0.5));
}

gp_Dir TangentAt(const TopoDS_Edge& edge, double parameter) {
  gp_Pnt point;
  gp_Vec tangent;
  TopLoc_Location location;
  double first, last;
  if (const Handle(Geom_Curve)& curve = BRep_Tool::Curve(edge, location, first, last); !curve.IsNull()) {
    curve->D1(parameter, point, tangent);
    if (!location.IsIdentity()) tangent.Transform(location.Transformation());
  } else {
    BRepAdaptor_Curve(edge).D1(parameter, point, tangent);
  }
  if (tangent.Magnitude() < 1e-12) throw KernelFailure("the edge has no direction there", {edge});
  return gp_Dir(edge.Orientation() == TopAbs_REVERSED ? -tangent : tangent);
}

// ---- Places

int LocateInFace(const TopoDS_Face& face, const gp_Pnt& point, double tolerance) {
  const SurfaceFoot foot = ProjectOnSurface(face, point);
  return foot.distance > tolerance ? 1 : LocateInFace(face, foot.parameter, tolerance);
}

int LocateInFace(const TopoDS_Face& face, const gp_Pnt2d& at, double tolerance) {
  const gp_Pnt point = PointAt(face, at);
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Current())) &&
        ProjectOnEdge(TopoDS::Edge(edge.Current()), point).distance <= tolerance)
      return 0;
  const BRepClass_FaceClassifier classifier(face, BringIntoRange(face, at), 1e-9);
  return classifier.State() == TopAbs_IN ? -1 : classifier.State() == TopAbs_ON ? 0 : 1;
}

int LocateInSolid(const TopoDS_Shape& solid, const gp_Pnt& point, double tolerance) {
  const BRepClass3d_SolidClassifier classifier(solid, point, tolerance);
  return classifier.State() == TopAbs_IN ? -1 : classifier.State() == TopAbs_ON ? 0 : 1;
}

static std::optional<Nearest> CompareWhole(const TopoDS_Shape& first, const TopoDS_Shape& second) {
  try {
    OCC_CATCH_SIGNALS
    const BRepExtrema_DistShapeShape extrema(first, second);
    if (!extrema.IsDone() || extrema.NbSolution() == 0) return {};
    return Nearest{extrema.Value(), extrema.PointOnShape1(1), extrema.PointOnShape2(1)};
  } catch (const Standard_Failure&) {
    return {};
  }
}

// Parallel edges that end beside each other can be too much for the kernel; there a vertex is nearest.
Nearest NearestPoints(const TopoDS_Shape& first, const TopoDS_Shape& second) {
  if (const auto nearest = CompareWhole(first, second)) return *nearest;
  std::optional<Nearest> best;
  const auto consider = [&](const std::optional<Nearest>& found) {
    if (found && (!best || found->distance < best->distance)) best = found;
  };
  for (TopExp_Explorer it(first, TopAbs_VERTEX); it.More(); it.Next()) consider(CompareWhole(it.Current(), second));
  for (TopExp_Explorer it(second, TopAbs_VERTEX); it.More(); it.Next()) consider(CompareWhole(first, it.Current()));
  if (!best) throw KernelFailure("no nearest points", {first, second});
  return *best;
}

EdgeFoot ProjectOnEdge(const TopoDS_Edge& edge, const gp_Pnt& point) {
  const BRepAdaptor_Curve curve(edge);
  EdgeFoot best{1e100, 0, {}};
  const auto consider = [&](double parameter) {
    const gp_Pnt on = curve.Value(parameter);
    if (const double distance = on.Distance(point); distance < best.distance) best = {distance, parameter, on};
  };
  consider(curve.FirstParameter());
  consider(curve.LastParameter());
  const Extrema_ExtPC extrema(point, curve);
  for (int i = 1; extrema.IsDone() && i <= extrema.NbExt(); ++i) consider(extrema.Point(i).Parameter());
  return best;
}

SurfaceFoot ProjectOnSurface(const TopoDS_Face& face, const gp_Pnt& point) {
  ShapeAnalysis_Surface surface(BRep_Tool::Surface(face));
  const gp_Pnt2d parameter = BringIntoRange(face, surface.ValueOfUV(point, 1e-7));
  const gp_Pnt on = surface.Value(parameter);
  return {on.Distance(point), parameter, on};
}

// ---- Measures

Measure MeasureLength(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::LinearProperties(shape, properties, true);
  return MeasureOf(properties);
}

Measure MeasureArea(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(shape, properties, true);
  return MeasureOf(properties);
}

Measure MeasureVolume(const TopoDS_Shape& shape) {
  return MeasureOf(EnclosedBy(shape));
}

// ---- How faces meet

FaceGraph::FaceGraph(const TopoDS_Shape& shape) {
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    const int index = _Faces.Add(face.Current()) - 1;
    if (index < NbFaces()) continue;  // inside a body of several cells a face is met from both sides
    std::vector<int>& around = _Around.emplace_back();
    for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next()) {
      const TopoDS_Edge& current = TopoDS::Edge(edge.Current());
      if (BRep_Tool::Degenerated(current)) continue;
      const int link = _Edges.Add(current) - 1;
      if (link == static_cast<int>(_Links.size())) {
        FaceGraph::Link& added = _Links.emplace_back();
        added.edge = current;
        added.first = index;
        for (TopoDS_Iterator vertex(current, false); vertex.More(); vertex.Next()) {
          const int at = _Vertices.Add(vertex.Value()) - 1;
          if (at == static_cast<int>(_AtVertex.size())) {
            _AtVertex.emplace_back();
            _Points.push_back(BRep_Tool::Pnt(TopoDS::Vertex(vertex.Value())));
          }
          if (_AtVertex[at].empty() || _AtVertex[at].back() != link) _AtVertex[at].push_back(link);
          if (vertex.Value().Orientation() == TopAbs_FORWARD) added.start = at;
          if (vertex.Value().Orientation() == TopAbs_REVERSED) added.end = at;
        }
      } else if (_Links[link].second < 0) {
        _Links[link].second = index;
        if (_Links[link].first == index) continue;  // a seam is listed once
      } else {
        _Links[link].crowded = true;
      }
      around.push_back(link);
    }
  }
}

const TopoDS_Face& FaceGraph::Face(int face) const {
  return TopoDS::Face(_Faces(face + 1));
}

int FaceGraph::Across(int link, int face) const {
  const Link& at = _Links[link];
  return at.first == face ? at.second : at.first;
}

TopoDS_Edge FaceGraph::EdgeOn(int link, int face) const {
  const Link& at = _Links[link];
  return at.first == face ? at.edge : TopoDS::Edge(at.edge.Reversed());
}

std::vector<int> FaceGraph::LinksAt(const TopoDS_Vertex& vertex) const {
  const int index = _Vertices.FindIndex(vertex);
  return index ? _AtVertex[index - 1] : std::vector<int>();
}

double BendAt(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double parameter) {
  return Bend(RunningAround(edge, first, second), first, second, parameter);
}

double BendAt(const FaceGraph& graph, int link, double fraction) {
  const FaceGraph::Link& at = graph.Links()[link];
  if (at.second < 0) throw KernelFailure("the edge bounds one face only", {at.edge});
  return Bend(at.edge, graph.Face(at.first), graph.Face(at.second), ParameterAt(at.edge, fraction));
}

EdgeKind KindOfEdge(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double smoothAngle) {
  return KindOf(RunningAround(edge, first, second), first, second, smoothAngle);
}

EdgeKind KindOfEdge(const FaceGraph& graph, int link, double smoothAngle) {
  const FaceGraph::Link& at = graph.Links()[link];
  if (at.second < 0) throw KernelFailure("the edge bounds one face only", {at.edge});
  return KindOf(at.edge, graph.Face(at.first), graph.Face(at.second), smoothAngle);
}

int ContinuityAt(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double smoothAngle) {
  if (KindOfEdge(edge, first, second, smoothAngle) != EdgeKind::Smooth) return 0;
  for (double fraction : {0.1, 0.5, 0.9}) {
    const double parameter = ParameterAt(edge, fraction);
    const SurfacePoint one = EvaluateFace(first, ParameterOn(first, edge, parameter));
    const SurfacePoint other = EvaluateFace(second, ParameterOn(second, TopoDS::Edge(edge.Reversed()), parameter));
    const gp_Dir across(gp_Vec(one.normal).Crossed(gp_Vec(TangentAt(edge, parameter))));
    const double a = one.CurvatureAlong(across), b = other.CurvatureAlong(across);
    if (std::abs(a - b) > 0.01 * std::max(std::abs(a), std::abs(b)) + 1e-5) return 1;
  }
  return 2;
}

std::vector<std::vector<int>> PiecesOf(const FaceGraph& graph, const TopTools_MapOfShape& edges) {
  std::vector<std::vector<int>> pieces;
  std::vector<bool> seen(graph.NbFaces());
  for (int first = 0; first < graph.NbFaces(); first++) {
    if (seen[first]) continue;
    std::vector<int> piece = {first};
    seen[first] = true;
    for (size_t i = 0; i < piece.size(); i++)
      for (const int link : graph.LinksOf(piece[i])) {
        const int next = edges.Contains(graph.Links()[link].edge) ? -1 : graph.Across(link, piece[i]);
        if (next < 0 || seen[next]) continue;
        seen[next] = true;
        piece.push_back(next);
      }
    pieces.push_back(piece);
  }
  return pieces;
}

std::vector<TopoDS_Face> SmoothFaces(const FaceGraph& graph, const std::vector<TopoDS_Face>& from) {
  std::vector<TopoDS_Face> faces;
  std::vector<bool> seen(graph.NbFaces(), false);
  const auto add = [&](int face) {
    if (face < 0 || seen[face]) return;
    seen[face] = true;
    faces.push_back(graph.Face(face));
  };
  for (const TopoDS_Face& face : from) {
    if (graph.FindFace(face) < 0) throw KernelFailure("the face is not part of the shape", {face});
    add(graph.FindFace(face));
  }
  for (size_t i = 0; i < faces.size(); ++i) {
    const int face = graph.FindFace(faces[i]);
    for (int link : graph.LinksOf(face)) {
      const int next = graph.Across(link, face);
      if (next >= 0 && !seen[next] && KindOfEdge(graph, link) == EdgeKind::Smooth) add(next);
    }
  }
  return faces;
}

std::vector<TopoDS_Edge> SmoothChain(const FaceGraph& graph, const TopoDS_Edge& from) {
  const int start = graph.FindLink(from);
  if (start < 0) throw KernelFailure("the edge is not part of the shape", {from});
  const auto directionAt = [](const TopoDS_Edge& edge, bool end) {  // `edge` taken forward
    return TangentAt(edge, ParameterAt(edge, (edge.Orientation() == TopAbs_REVERSED) != end ? 1 : 0));
  };
  std::vector<TopoDS_Edge> chain{from};
  std::vector<bool> used(graph.Links().size(), false);
  used[start] = true;
  // Walks from the end of the last edge, and returns what follows it.
  const auto next = [&](const TopoDS_Edge& edge) -> TopoDS_Edge {
    const TopoDS_Vertex corner = TopExp::LastVertex(edge, true);
    const gp_Dir direction = directionAt(edge, true);
    for (int link : graph.LinksAt(corner)) {
      if (used[link] || graph.Links()[link].second < 0) continue;
      for (TopAbs_Orientation way : {TopAbs_FORWARD, TopAbs_REVERSED}) {
        const TopoDS_Edge candidate = TopoDS::Edge(graph.Links()[link].edge.Oriented(way));
        if (!TopExp::FirstVertex(candidate, true).IsSame(corner) ||
            !direction.IsEqual(directionAt(candidate, false), SmoothAngle) ||
            KindOfEdge(graph, link) == EdgeKind::Smooth)
          continue;
        used[link] = true;
        return candidate;
      }
    }
    return {};
  };
  for (TopoDS_Edge edge = next(chain.back()); !edge.IsNull(); edge = next(chain.back())) chain.push_back(edge);
  std::vector<TopoDS_Edge> before{TopoDS::Edge(from.Reversed())};
  for (TopoDS_Edge edge = next(before.back()); !edge.IsNull(); edge = next(before.back())) before.push_back(edge);
  std::vector<TopoDS_Edge> result;
  for (size_t i = before.size() - 1; i > 0; --i) result.push_back(TopoDS::Edge(before[i].Reversed()));
  result.insert(result.end(), chain.begin(), chain.end());
  return result;
}

std::vector<TopoDS_Face> ContinuedFace(const FaceGraph& graph, const TopoDS_Face& face) {
  const int start = graph.FindFace(face);
  if (start < 0) throw KernelFailure("the face is not part of the shape", {face});
  const SurfaceForm form = FormOf(face);
  std::vector<int> found{start};
  for (size_t i = 0; i < found.size(); ++i)
    for (int link : graph.LinksOf(found[i])) {
      const int next = graph.Across(link, found[i]);
      if (next < 0 || std::find(found.begin(), found.end(), next) != found.end()) continue;
      TopLoc_Location one, other;
      const bool sameObject =
          BRep_Tool::Surface(face, one) == BRep_Tool::Surface(graph.Face(next), other) && one == other;
      if (sameObject || SameSurface(form, FormOf(graph.Face(next)))) found.push_back(next);
    }
  std::vector<TopoDS_Face> faces;
  for (int index : found) faces.push_back(graph.Face(index));
  return faces;
}

std::vector<TopoDS_Edge> FreeEdges(const TopoDS_Shape& shape) {
  const FaceGraph graph(shape);
  std::vector<TopoDS_Edge> edges;
  for (const FaceGraph::Link& link : graph.Links())
    if (link.second < 0) edges.push_back(link.edge);
  return edges;
}

std::vector<TopoDS_Shape> Lumps(const TopoDS_Shape& shape) {
  std::vector<TopoDS_Shape> lumps;
  for (TopAbs_ShapeEnum kind : {TopAbs_SOLID, TopAbs_SHELL, TopAbs_FACE, TopAbs_WIRE, TopAbs_EDGE}) {
    for (TopExp_Explorer part(shape, kind); part.More(); part.Next()) lumps.push_back(part.Current());
    if (!lumps.empty()) break;
  }
  return lumps;
}

}  // namespace kernel
