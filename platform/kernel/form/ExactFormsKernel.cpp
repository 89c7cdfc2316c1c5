#include "ExactFormsKernel.h"

#include <Geom_ElementarySurface.hxx>
#include <gce_MakeCirc.hxx>

#include "CrossingKernel.h"
#include "FaceRange.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "PlainFormsKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Exact = 1e-6;

// The direction around which the surface runs in a circle there.
std::optional<gp_Dir> AxisAlong(const TopoDS_Face& face, const gp_Pnt2d& a, const gp_Pnt2d& b, const gp_Pnt2d& c) {
  const gce_MakeCirc circle(PointAt(face, a), PointAt(face, b), PointAt(face, c));
  return circle.IsDone() ? std::optional(circle.Value().Axis().Direction()) : std::nullopt;
}

// Whether a ball around this axis has its poles where the face has them, and no other one within it.
bool SuitsPoles(const SurfaceForm& ball, const gp_Dir& axis, const TopoDS_Face& face) {
  constexpr double Beside = 0.01;  // of the radius: a border cannot be told from one through the pole
  const auto offAxis = [&](const gp_Pnt& point) {
    return gp_Vec(ball.frame.Location(), point).Crossed(axis).Magnitude();
  };
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    if (BRep_Tool::Degenerated(edge) && offAxis(BRep_Tool::Pnt(TopExp::FirstVertex(edge))) > LengthTolerance)
      return false;
  }
  if (HasPole(face)) return true;
  const std::vector<gp_Pnt2d> places = FaceRange(face).Spread(9);
  return std::ranges::none_of(places, [&](auto& at) { return offAxis(PointAt(face, at)) < Beside * ball.radius; });
}

std::optional<gp_Dir> AxisOfBall(const SurfaceForm& ball, const TopoDS_Face& face) {
  const FaceRange range(face);
  const gp_Dir outwards(gp_Vec(ball.frame.Location(), PointAt(face, range.At(0.5, 0.5))));
  for (const std::optional<gp_Dir>& axis : {AxisAlong(face, range.At(0.1, 0.5), range.At(0.5, 0.5), range.At(0.9, 0.5)),
                                            AxisAlong(face, range.At(0.5, 0.1), range.At(0.5, 0.5), range.At(0.5, 0.9)),
                                            std::optional(gp_Ax2(ball.frame.Location(), outwards).XDirection())})
    if (axis && SuitsPoles(ball, *axis, face)) return axis;
  return {};
}

// Also between the places by which its form was found.
bool IsExact(const SurfaceChange& change) {
  const Sheet sheet(change.surface);
  const auto isOn = [&](const gp_Pnt& point, double tolerance) {
    const gp_Pnt2d foot = *FootOnSimple(sheet.Adaptor(), point);
    return change.surface->Value(foot.X(), foot.Y()).Distance(point) <= tolerance;
  };
  constexpr int Along = 20;
  const std::vector<gp_Pnt2d> places = FaceRange(change.face).Spread(Along);
  if (!std::ranges::all_of(places, [&](auto& at) { return isOn(PointAt(change.face, at), Exact); })) return false;
  for (TopExp_Explorer it(change.face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    if (BRep_Tool::Degenerated(edge)) continue;
    const BRepAdaptor_Curve curve(edge);
    const double first = curve.FirstParameter(), last = curve.LastParameter();
    for (int i = 0; i <= Along; i++)
      if (!isOn(curve.Value(first + i * (last - first) / Along), Exact + BRep_Tool::Tolerance(edge))) return false;
  }
  return true;
}

}  // namespace

bool IsFree(const TopoDS_Face& face) {
  return !WholeSurfaceOf(face)->IsKind(STANDARD_TYPE(Geom_ElementarySurface));
}

std::vector<SurfaceChange> SimpleSurfacesOf(const std::vector<TopoDS_Face>& faces,
                                            const std::function<double(const TopoDS_Face&)>& toleranceOf) {
  std::vector<std::pair<SurfaceForm, Handle(Geom_Surface)>> forms;
  std::vector<SurfaceChange> surfaces;
  for (const TopoDS_Face& face : faces) {
    if (!IsFree(face)) continue;
    const double tolerance = toleranceOf(face);
    SurfaceForm form = FormOf(face, tolerance);
    if (form.kind == SurfaceKind::Free) continue;
    const bool isBall = form.kind == SurfaceKind::Sphere;
    if (isBall) {
      const std::optional<gp_Dir> axis = AxisOfBall(form, face);
      if (!axis) continue;
      form.frame = gp_Ax3(form.frame.Location(), *axis);
    } else if (HasPole(face) && form.kind != SurfaceKind::Cone) {
      continue;
    }
    auto known = std::ranges::find_if(forms, [&](const auto& each) {
      return SameSurface(each.first, form, tolerance) &&
             (!isBall || each.first.frame.Direction().IsParallel(form.frame.Direction(), SameDirection));
    });
    if (known == forms.end()) known = forms.insert(forms.end(), {form, SurfaceOf(form, FrameBeside(form, face))});
    surfaces.push_back({face, known->second});
  }
  return surfaces;
}

KernelResult WithSurfacesBelowEdges(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes,
                                    double allowed) {
  KernelResult same{solid};
  if (changes.empty()) return same;
  try {
    const KernelResult simple = PutUnder(solid, changes, allowed);
    MakeFormsPlain(simple.shape, solid);
    MakeArcsRound(simple.shape, solid);
    if (ChangeIsSound(solid, simple.shape)) return simple;
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return same;
}

KernelResult WithExactForms(const TopoDS_Shape& solid) {
  std::vector<TopoDS_Face> faces;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    faces.push_back(TopoDS::Face(face.Current()));
  std::vector<SurfaceChange> changes = SimpleSurfacesOf(faces, [](const TopoDS_Face&) { return Exact; });
  std::erase_if(changes, [](const SurfaceChange& change) { return !IsExact(change); });
  return WithSurfacesBelowEdges(solid, changes, 2 * Exact);
}

}  // namespace kernel
