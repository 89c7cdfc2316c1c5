/*
 * Answers questions about faces, edges and solids: normals and bending, where points lie, nearest
 * places and measures. A point is taken to a surface by `FootOnSurface`, which may answer in
 * another turn of a periodic surface; `ProjectOnSurface` and `LocateInFace` then shift the
 * parameters to where the face lies. Surface searches and solid locators are kept through
 * `WorkTask`, as building them is costly, and inner parameters are kept per thread only after
 * `RememberInsides(true)`.
 */
#include "ShapeQueriesKernel.h"

#include <BOPTools_AlgoTools3D.hxx>
#include <BRepClass_FaceClassifier.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepGProp.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <Eigen/Dense>
#include <Extrema_ExtPC.hxx>
#include <GProp_GProps.hxx>
#include <Geom_ElementarySurface.hxx>
#include <IntTools_Context.hxx>
#include <NCollection_DataMap.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopTools_ShapeMapHasher.hxx>

#include "FaceRange.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "InsideKernel.h"
#include "PointSearchKernel.h"
#include "ShapeBasics.h"
#include "SheetKernel.h"
#include "SolidLocator.h"
#include "VolumeKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// Where a periodic surface is left or entered elsewhere than the face lies.
gp_Pnt2d BringIntoRange(const TopoDS_Face& face, gp_Pnt2d at) {
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  if (!surface->IsUPeriodic() && !surface->IsVPeriodic()) return at;
  const FaceRange range(face);
  const auto nearest = [](double value, double low, double high, double period) {
    const double middle = (low + high) / 2;
    // Whole periods are taken off until the value lies within half a period of the middle. With a
    // range of 0 to 3.14 and a period of 6.28, a value of 6 is 0.71 periods past the middle, so
    // one is taken off and -0.28 remains.
    return value - std::round((value - middle) / period) * period;
  };
  if (surface->IsUPeriodic()) at.SetX(nearest(at.X(), range.u1, range.u2, surface->UPeriod()));
  if (surface->IsVPeriodic()) at.SetY(nearest(at.Y(), range.v1, range.v2, surface->VPeriod()));
  return at;
}

// The middle of the longest run of points of a grid that lie on the face.
std::optional<gp_Pnt2d> InnerParameterOnGrid(const TopoDS_Face& face, int steps) {
  const FaceRange range(face);
  const BRepTopAdaptor_FClass2d classifier(face, 1e-9);
  std::optional<gp_Pnt2d> found;
  int longest = 0;
  for (int row = 1; row < steps; row++)
    for (int i = 1, run = 0; i < steps; i++) {
      const bool isInside = classifier.Perform(range.At(double(i) / steps, double(row) / steps)) == TopAbs_IN;
      run = isInside ? run + 1 : 0;
      // The run ends at i, so its middle lies (run - 1) / 2 steps back: five points ending at 9 of
      // 16 give 7/16. Of equally long runs the first is kept.
      if (run > longest) longest = run, found = range.At((i - (run - 1) / 2.0) / steps, double(row) / steps);
    }
  return found;
}

Measure MeasureOf(const GProp_GProps& properties) {
  return {properties.Mass(), properties.CentreOfMass(), properties.MatrixOfInertia()};
}

std::optional<Nearest> CompareWhole(const TopoDS_Shape& first, const TopoDS_Shape& second) {
  try {
    // Lets the kernel's signals arrive as exceptions where it is set up to do so. An empty result
    // tells `NearestPoints` to try the corners instead.
    OCC_CATCH_SIGNALS
    const BRepExtrema_DistShapeShape extrema(first, second);
    if (!extrema.IsDone() || extrema.NbSolution() == 0) return {};
    return Nearest{extrema.Value(), extrema.PointOnShape1(1), extrema.PointOnShape2(1)};
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return {};
  }
}

}  // namespace

// ---- Faces and edges

double SurfacePoint::CurvatureAlong(const gp_Dir& tangent) const {
  // Euler's formula. With curvatures -0.1 and 0, a tangent at 45 degrees to both directions gets
  // -0.05. The tangent must lie in the tangent plane: any part along the normal is lost from both
  // cosines.
  const double cosine = tangent.Dot(direction[0]), sine = tangent.Dot(direction[1]);
  return curvature[0] * cosine * cosine + curvature[1] * sine * sine;
}

SurfacePoint EvaluateFace(const TopoDS_Face& face, const gp_Pnt2d& at) {
  TopLoc_Location location;
  SurfaceDerivatives d;
  // The surface is evaluated in its own place and the derivatives are moved afterwards, which
  // spares a transformed copy of the surface.
  BRep_Tool::Surface(face, location)->D2(at.X(), at.Y(), d.point, d.u, d.v, d.uu, d.vv, d.uv);
  Move(location, d);
  SurfacePoint result{d.point, OutwardNormal(face, at), {gp::DX(), gp::DY()}, {0, 0}};
  const gp_Vec n(result.normal);
  // Here the jacobian below could not be inverted. Both curvatures stay 0 and the directions are
  // arbitrary ones across the normal.
  if (d.u.Crossed(d.v).Magnitude() < 1e-12) {  // at a pole only the normal is known
    const gp_Ax2 frame(d.point, result.normal);
    result.direction[0] = frame.XDirection(), result.direction[1] = frame.YDirection();
    return result;
  }
  // The bending in an orthonormal frame of the tangent plane; its eigenvectors are the principal directions.
  const gp_Vec x = d.u.Normalized(), y = n.Crossed(x);
  Eigen::Matrix2d jacobian, second;
  // The jacobian turns steps in u and v into lengths along x and y, and `second` holds the bending
  // per step in u and v, so the inverse is applied from both sides. On a cylinder of radius 10
  // turned by an angle, `d.uu * n` is -10 and the jacobian is diag(10, 1): the curvatures become
  // -10 / 100 = -0.1 and 0. The solver sorts them, the smaller first.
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
  SurfaceDerivatives d = FirstDerivatives(face, at);
  gp_Vec normal = d.u.Crossed(d.v);
  // The bound grows with the derivatives, so that a small or finely parametrised surface is not
  // mistaken for a pole.
  if (normal.Magnitude() <= 1e-9 * (d.u.SquareMagnitude() + d.v.SquareMagnitude())) {  // a pole: ask a little beside it
    const gp_Pnt2d middle = FaceRange(face).At(0.5, 0.5);
    // One ten-thousandth of the way to the middle of the face's range, so that the step leads
    // towards the face and not off the surface's end.
    d = FirstDerivatives(face, {at.X() + 1e-4 * (middle.X() - at.X()), at.Y() + 1e-4 * (middle.Y() - at.Y())});
    normal = d.u.Crossed(d.v);
    if (normal.Magnitude() < 1e-100) throw KernelFailure("the face has no normal there", {face});
  }
  return gp_Dir(face.Orientation() == TopAbs_REVERSED ? -normal : normal);
}

// To look everywhere on a free-form surface takes long, and an edit asks about the same ones again and again.
struct AnalysedSurface {
  // Only B-spline surfaces get the quicker search; for others `ParameterOf` relies on the analysis
  // alone.
  explicit AnalysedSurface(const Handle(Geom_Surface) & surface) : analysis(new ShapeAnalysis_Surface(surface)) {
    if (const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface); !spline.IsNull()) search.emplace(spline);
  }
  // Of the foot of a point. Most points lie on the surface, not far from the last one.
  gp_Pnt2d ParameterOf(const gp_Pnt& point) {
    constexpr double EXACT = 1e-7, ON_IT = 1e-6;
    // Whichever way finds the foot, it becomes the start for the next point. Only when nothing is
    // known yet does the analysis look over the whole surface.
    if (const auto found = search ? search->Find(point, ON_IT) : std::nullopt)
      last = found;
    else
      last = last ? analysis->NextValueOfUV(*last, point, EXACT, ON_IT) : analysis->ValueOfUV(point, EXACT);
    return *last;
  }
  const Handle(ShapeAnalysis_Surface) analysis;
  std::optional<PointSearch> search;
  std::optional<gp_Pnt2d> last;
};

static std::shared_ptr<AnalysedSurface> AnalysisOf(const TopoDS_Face& face) {
  constexpr size_t MOST = 16;
  TopLoc_Location location;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, location);
  // A moved face gets a newly transformed copy of its surface on each call, so its analysis is
  // made for this call and not kept.
  if (!location.IsIdentity()) return std::make_shared<AnalysedSurface>(BRep_Tool::Surface(face));
  const WorkTask task = WorkTask("ProjectOnSurface") << surface;
  if (const auto known = std::static_pointer_cast<AnalysedSurface>(task.Kept())) return known;
  const auto analysed = std::make_shared<AnalysedSurface>(surface);
  task.Keep(analysed, MOST);
  return analysed;
}

static gp_Pnt2d FootOnSurface(const TopoDS_Face& face, const gp_Pnt& point) {
  TopLoc_Location location;
  // On simple surfaces the point is brought into the surface's own frame, as moving both together
  // leaves the parameters alone. Elementary surfaces are just the five kinds that `FootOnSimple`
  // answers for, so its result is there to be read.
  const Handle(Geom_Surface)& surface = BRep_Tool::Surface(face, location);
  if (surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)))
    return *FootOnSimple(surface, location.IsIdentity() ? point : point.Transformed(location.Inverted()));
  return AnalysisOf(face)->ParameterOf(point);
}

// The same in every turn of a round surface.
gp_Dir OutwardNormal(const TopoDS_Face& face, const gp_Pnt& near) {
  return OutwardNormal(face, FootOnSurface(face, near));
}

static gp_Pnt2d FindInside(const TopoDS_Face& face) {
  // Each way is tried only when the one before has failed. The coarse grid asks about 15 x 15 =
  // 225 points, the fine one about 127 x 127 = 16129.
  if (const auto inside = InnerParameterBetweenLines(face)) return *inside;
  gp_Pnt point;
  gp_Pnt2d parameter;
  if (BOPTools_AlgoTools3D::PointInFace(face, point, parameter, new IntTools_Context) == 0) return parameter;
  // It fails on some small corners.
  for (const int steps : {16, 128})
    if (const auto found = InnerParameterOnGrid(face, steps)) return *found;
  throw KernelFailure("the face has no inside", {face});
}

// No map means that nothing is remembered; an empty one means that remembering has begun. The
// hasher ignores orientation, which does no harm, as a face and its reverse have the same inside.
static thread_local std::optional<NCollection_DataMap<TopoDS_Shape, gp_Pnt2d, TopTools_ShapeMapHasher>> KnownInsides;

void RememberInsides(bool remember) {
  // Old entries go in either case, so switching on again also starts afresh.
  KnownInsides.reset();
  if (remember) KnownInsides.emplace();
}

gp_Pnt2d InnerParameter(const TopoDS_Face& face) {
  if (!KnownInsides) return FindInside(face);
  if (const gp_Pnt2d* known = KnownInsides->Seek(face)) return *known;
  // `FindInside` runs before anything is bound: a face for which it throws leaves no entry behind.
  return *KnownInsides->Bound(face, FindInside(face));
}

gp_Pnt PointAt(const TopoDS_Face& face, const gp_Pnt2d& at) {
  return FirstDerivatives(face, at).point;
}

gp_Pnt InnerPoint(const TopoDS_Face& face) {
  return PointAt(face, InnerParameter(face));
}

double ParameterAt(const TopoDS_Edge& edge, double fraction) {
  double first, last;
  BRep_Tool::Range(edge, first, last);
  // Orientation is not looked at: on a reversed edge, fraction 0 is where the edge ends.
  return first + fraction * (last - first);
}

gp_Pnt2d ParameterOn(const TopoDS_Face& face, const TopoDS_Edge& edge, double parameter) {
  // Most edges have no image on a plane, and the kernel would make one for a single point.
  if (IsFlat(face)) return FootOnSurface(face, BRepAdaptor_Curve(edge).Value(parameter));
  // The image is asked with the parameter of the curve in space, so both must run alike.
  // Projection comes last, since on a seam it could not tell the two sides apart.
  double first, last;
  if (const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last); !curve.IsNull())
    return curve->Value(parameter);
  return ProjectOnSurface(face, BRepAdaptor_Curve(edge).Value(parameter)).parameter;
}

gp_Pnt PointAt(const TopoDS_Edge& edge, double fraction) {
  return BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
}

gp_Pnt MiddlePoint(const TopoDS_Edge& edge) {
  return PointAt(edge, 0.5);
}

gp_Dir TangentAt(const TopoDS_Edge& edge, double parameter) {
  gp_Pnt point;
  gp_Vec tangent;
  TopLoc_Location location;
  double first, last;
  // Edges without a curve in space are left to the adaptor, which can also follow their image on a
  // face.
  if (const Handle(Geom_Curve)& curve = BRep_Tool::Curve(edge, location, first, last); !curve.IsNull()) {
    curve->D1(parameter, point, tangent);
    if (!location.IsIdentity()) tangent.Transform(location.Transformation());
  } else {
    BRepAdaptor_Curve(edge).D1(parameter, point, tangent);
  }
  // Curves may come to rest at an end, as those of corner patches do, and still arrive there from one direction.
  if (constexpr double Rest = 1e-12; tangent.Magnitude() < Rest) {
    gp_Vec start;
    // Where the first derivative vanishes, the second tells the direction. At the start it points
    // the way the curve sets off. At the end it points back, as that of a body braking to a halt
    // does, so it is reversed in the later half.
    BRepAdaptor_Curve(edge).D2(parameter, point, start, tangent);
    if (tangent.Magnitude() < Rest) throw KernelFailure("the edge has no direction there", {edge});
    if (parameter > ParameterAt(edge, 0.5)) tangent.Reverse();
  }
  return gp_Dir(edge.Orientation() == TopAbs_REVERSED ? -tangent : tangent);
}

// ---- Places

double Along(const gp_Pnt& point, const gp_Dir& direction) {
  return gp_Vec(point.XYZ()) * gp_Vec(direction);
}

double HeightOver(const gp_Ax1& axis, const gp_Pnt& point) {
  return gp_Vec(axis.Location(), point) * gp_Vec(axis.Direction());
}

int LocateInFace(const TopoDS_Face& face, const gp_Pnt& point, double tolerance) {
  const SurfaceFoot foot = ProjectOnSurface(face, point);
  // A point off the surface is out, even when its foot lies inside the borders.
  return foot.distance > tolerance ? 1 : LocateInFace(face, foot.parameter, tolerance);
}

// Told from the whole line or circle that an edge is a part of: a face may have thousands of them.
static bool MayReach(const TopoDS_Edge& edge, const gp_Pnt& point, double tolerance) {
  const BRepAdaptor_Curve curve(edge);
  if (curve.GetType() == GeomAbs_Line) return curve.Line().Distance(point) <= tolerance;
  // A part is never nearer than its whole line or circle, so no edge within the tolerance is
  // passed over. Other curves always go on to the full projection.
  return curve.GetType() != GeomAbs_Circle || curve.Circle().Distance(point) <= tolerance;
}

int LocateInFace(const TopoDS_Face& face, const gp_Pnt2d& at, double tolerance) {
  // The border is judged in space, because the tolerance is a length while parameters may be
  // angles. Degenerated edges have no curve there to measure.
  const gp_Pnt point = PointAt(face, at);
  for (const TopoDS_Edge& edge : EachEdge(face))
    if (!BRep_Tool::Degenerated(edge) && MayReach(edge, point, tolerance) &&
        ProjectOnEdge(edge, point).distance <= tolerance)
      return 0;
  // In another turn of a periodic surface, a place inside the face would be taken for one outside.
  // The border test above does not need this, as the point in space is the same in every turn.
  const gp_Pnt2d place = BringIntoRange(face, at);
  if (const auto isInside = IsBetweenLines(face, place)) return *isInside ? -1 : 1;
  const BRepClass_FaceClassifier classifier(face, place, 1e-9);
  return classifier.State() == TopAbs_IN ? -1 : classifier.State() == TopAbs_ON ? 0 : 1;
}

// An edit asks about many points of the same few solids. Other shapes may still be under construction.
int LocateInSolid(const TopoDS_Shape& solid, const gp_Pnt& point, double tolerance) {
  if (solid.ShapeType() != TopAbs_SOLID) return SolidLocator(solid).Locate(point, tolerance);
  const WorkTask task = WorkTask("LocateInSolid") << solid;
  auto locator = std::static_pointer_cast<SolidLocator>(task.Kept());
  // Built at the first question about a solid and then used for all later ones while the task
  // keeps it.
  if (!locator) task.Keep(locator = std::make_shared<SolidLocator>(solid));
  return locator->Locate(point, tolerance);
}

// Parallel edges that end beside each other can be too much for the kernel; there a vertex is nearest.
Nearest NearestPoints(const TopoDS_Shape& first, const TopoDS_Shape& second) {
  if (const auto nearest = CompareWhole(first, second)) return *nearest;
  std::optional<Nearest> best;
  const auto consider = [&](const std::optional<Nearest>& found) {
    if (found && (!best || found->distance < best->distance)) best = found;
  };
  // The arguments keep their order in both loops, so `onFirst` still lies on the first shape. Only
  // pairs with a corner on at least one side are compared here.
  for (const TopoDS_Vertex& corner : EachVertex(first)) consider(CompareWhole(corner, second));
  for (const TopoDS_Vertex& corner : EachVertex(second)) consider(CompareWhole(first, corner));
  if (!best) throw KernelFailure("no nearest points", {first, second});
  return *best;
}

EdgeFoot ProjectOnEdge(const TopoDS_Edge& edge, const gp_Pnt& point) {
  const BRepAdaptor_Curve curve(edge);
  // Any real distance beats the starting one. The ends must be tried on their own, as the search
  // finds only feet where the curve runs square to the way to the point: for a line from 0 to 10
  // along x and the point (12, 3) there is none, and the end at 10 wins with a distance of 3.61.
  EdgeFoot best{1e100, 0, {}};
  const auto consider = [&](double parameter) {
    const gp_Pnt on = curve.Value(parameter);
    if (const double distance = on.Distance(point); distance < best.distance) best = {distance, parameter, on};
  };
  consider(curve.FirstParameter());
  consider(curve.LastParameter());
  const Extrema_ExtPC extrema(point, curve);
  // `IsDone` has to be asked first, as the number of feet may not be read from a search that
  // failed.
  for (int i = 1; extrema.IsDone() && i <= extrema.NbExt(); ++i) consider(extrema.Point(i).Parameter());
  return best;
}

SurfaceFoot ProjectOnSurface(const TopoDS_Face& face, const gp_Pnt& point) {
  // The shift by whole periods changes the parameters but not the place, so the distance is still
  // that of the foot.
  const gp_Pnt2d parameter = BringIntoRange(face, FootOnSurface(face, point));
  const gp_Pnt on = PointAt(face, parameter);
  return {on.Distance(point), parameter, on};
}

// ---- Measures

Measure MeasureLength(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  // The last argument counts an edge shared by several faces once: a cube with sides of 1 gives 12
  // and not 24.
  BRepGProp::LinearProperties(shape, properties, true);
  return MeasureOf(properties);
}

Measure MeasureArea(const TopoDS_Shape& shape) {
  return MeasureOf(MeasuredSkin(shape));
}

Measure MeasureVolume(const TopoDS_Shape& shape) {
  return MeasureOf(EnclosedBy(shape));
}

}  // namespace kernel
