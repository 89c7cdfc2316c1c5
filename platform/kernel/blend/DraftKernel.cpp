#include "DraftKernel.h"

#include <BRepOffsetAPI_DraftAngle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <IntAna_QuadQuadGeo.hxx>
#include <Standard_ErrorHandler.hxx>
#include <cmath>
#include <functional>
#include <optional>

#include "OutcomeKernel.h"
#include "RefilletKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"

namespace {

Handle(Geom_Surface) LeaningPlane(const TopoDS_Face& face, const gp_Pln& plane, const FaceDraft& pull) {
  const gp_Vec outward = OutwardNormal(face, InnerParameter(face)), up = pull.direction;
  const gp_Vec level = outward - up * outward.Dot(up);
  const IntAna_QuadQuadGeo hinge(plane, pull.neutral, 1e-9, 1e-9);
  if (level.Magnitude() < 1e-6 || !hinge.IsDone() || hinge.TypeInter() != IntAna_Line) return {};
  const gp_Vec along = hinge.Line(1).Direction();
  gp_Vec normal = level.Normalized() * std::cos(pull.angle) + up * std::sin(pull.angle);
  normal -= along * normal.Dot(along);  // where the hinge is not level
  return new Geom_Plane(hinge.Line(1).Location(), normal);
}

// A cylinder or cone along the pull keeps its circle in the neutral plane.
Handle(Geom_Surface) LeaningCone(const TopoDS_Face& face, const SurfaceForm& form, const FaceDraft& pull) {
  const gp_Dir up = pull.direction;
  if (!form.frame.Direction().IsParallel(up, 1e-6) || !pull.neutral.Axis().Direction().IsParallel(up, 1e-6)) return {};
  const gp_Pnt origin = form.frame.Location();
  const double rise = gp_Vec(origin, pull.neutral.Location()).Dot(up);
  const double along = form.frame.Direction().Dot(up) > 0 ? rise : -rise;
  const double radius = form.radius + along * std::tan(form.halfAngle);
  if (radius <= 0) return {};
  const gp_Pnt centre = origin.Translated(gp_Vec(up) * rise);
  const gp_Pnt2d at = InnerParameter(face);
  const gp_Vec fromAxis(centre, PointAt(face, at));
  const bool bulges = fromAxis.Dot(OutwardNormal(face, at)) - fromAxis.Dot(up) * OutwardNormal(face, at).Dot(up) > 0;
  const double half = bulges ? -pull.angle : pull.angle;
  const gp_Ax3 frame(centre, up, form.frame.XDirection());
  if (std::abs(half) < 1e-9) return new Geom_CylindricalSurface(frame, radius);
  return new Geom_ConicalSurface(frame, half, radius);
}

std::vector<SurfaceChange> ChangesOf(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts) {
  const FaceGraph graph(solid);
  std::vector<SurfaceChange> changes;
  const auto change = [&](const TopoDS_Face& face, const FaceDraft& pull) {
    if (face.IsNull() || graph.FindFace(face) < 0) throw KernelFailure("the face does not belong to the solid", {face});
    for (const TopoDS_Face& part : ContinuedFace(graph, face)) {
      const auto isPart = [&](const TopoDS_Face& other) { return other.IsSame(part); };
      const auto same = [&](const SurfaceChange& known) { return isPart(known.face); };
      if (std::any_of(changes.begin(), changes.end(), same) ||
          std::any_of(pull.still.begin(), pull.still.end(), isPart))
        continue;
      const SurfaceForm form = FormOf(part);
      const bool flat = form.kind == SurfaceKind::Plane;
      const bool round = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
      const Handle(Geom_Surface) surface = flat    ? LeaningPlane(part, gp_Pln(form.frame), pull)
                                           : round ? LeaningCone(part, form, pull)
                                                   : nullptr;
      if (surface.IsNull()) throw KernelFailure("the face cannot be drafted about this plane", {face});
      changes.push_back({part, surface});
    }
  };
  for (const FaceDraft& draft : drafts)
    for (const TopoDS_Face& face : draft.faces) change(face, draft);
  return changes;
}

std::optional<KernelResult> DraftByKernel(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts) {
  constexpr double Least = 1e-4;  // below it, the kernel leaves the face as it is
  if (std::any_of(drafts.begin(), drafts.end(), [](const FaceDraft& draft) { return std::abs(draft.angle) <= Least; }))
    return {};
  try {
    OCC_CATCH_SIGNALS
    BRepOffsetAPI_DraftAngle maker(solid);
    for (const FaceDraft& draft : drafts)
      for (const TopoDS_Face& face : draft.faces) {
        if (maker.ModifiedFaces().Contains(face)) continue;
        maker.Add(face, draft.direction, draft.angle, draft.neutral);
        if (!maker.AddDone()) return {};
      }
    maker.Build();
    if (maker.IsDone() && ChangeIsSound(solid, maker.Shape())) return OutcomeOf({solid}, maker);
  } catch (const Standard_Failure&) {
  }
  return {};
}

// Takes the fillets beside the faces off for the time of the draft.
KernelResult DraftBelowFillets(const TopoDS_Shape& solid, std::vector<FaceDraft> drafts,
                               const std::vector<TopoDS_Face>& faces) {
  LiftedFillets lifted(solid, faces);
  if (lifted.IsEmpty()) throw KernelFailure("no fillet stands in the way");
  const TopoDS_Shape bare = lifted.Bare().shape;
  for (FaceDraft& draft : drafts) draft.faces = lifted.Follow(draft.faces);
  return lifted.PutBack(ReplaceSurfaces(bare, ChangesOf(bare, drafts)));
}

}  // namespace

KernelResult Draft(const TopoDS_Shape& solid, const std::vector<FaceDraft>& drafts) {
  std::vector<TopoDS_Face> faces;
  for (const FaceDraft& draft : drafts) {
    if (!(std::abs(draft.angle) < M_PI / 2)) throw KernelFailure("the angle must be less than a right one");
    faces.insert(faces.end(), draft.faces.begin(), draft.faces.end());
  }
  if (faces.empty()) throw KernelFailure("no face to draft");
  const std::vector<SurfaceChange> changes = ChangesOf(solid, drafts);
  const std::function<KernelResult()> ways[] = {[&] { return ReplaceSurfaces(solid, changes); },
                                                [&] { return DraftBelowFillets(solid, drafts, faces); }};
  for (const auto& way : ways) {
    try {
      return way();
    } catch (const KernelFailure&) {
    }
  }
  if (const auto result = DraftByKernel(solid, drafts)) return *result;
  throw KernelFailure("the neighbours of the drafted faces do not meet them any more", {faces.begin(), faces.end()});
}
