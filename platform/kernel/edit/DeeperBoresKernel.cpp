/*
 * Cleans up after a bore has been moved deeper, where a step under another floor would remain
 * inside it. From the wall and floor among the moved faces it gets the bore's axis and radius,
 * compares the depth gained with the other flat floors of the solid before, and cuts from the
 * moved solid what is left under them within the bore.
 */
#include "DeeperBoresKernel.h"

#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <gp_Lin.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "DriftKernel.h"
#include "FormBody.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

struct Bore {
  gp_Ax1 axis;  // from the middle of its floor out of it
  double radius;
};

// Takes the first hollow cylinder and the first flat face; without both, or with a floor that
// isn't square to the axis, there is no bore.
std::optional<Bore> BoreOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  const std::vector<TopoDS_Face> own = AsInSolid(solid, faces);
  const auto isWall = [](const TopoDS_Face& face) {
    return FormOf(face).kind == SurfaceKind::Cylinder && !BulgesOut(face);
  };
  const auto wall = std::ranges::find_if(own, isWall), floor = std::ranges::find_if(own, IsFlat);
  if (wall == own.end() || floor == own.end()) return {};
  const SurfaceForm form = FormOf(*wall);
  const gp_Pln ground = PlaneNear(*floor);
  const gp_Dir out = ground.Axis().Direction();
  if (!out.IsParallel(form.frame.Direction(), SmoothAngle)) return {};
  // Slides the cylinder's origin along the axis onto the floor: with the origin at height 0 and
  // the floor at -10, this is -10.
  const double height = gp_Vec(form.frame.Location(), ground.Location()) * gp_Vec(out);
  return Bore{{form.frame.Location().Translated(gp_Vec(out) * height), out}, form.radius};
}

}  // namespace

void ClearDeeperBore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& shift,
                     KernelResult& moved) {
  const std::optional<Bore> bore = faces.size() < 2 ? std::nullopt : BoreOf(solid, faces);
  if (!bore) return;
  const gp_Vec out(bore->axis.Direction());
  const double depth = -(shift * out);
  // Goes on only if the bore moves straight into the material: the cross product with the unit
  // axis is the sideways part of the shift.
  if (depth < LengthTolerance || shift.Crossed(out).Magnitude() > LengthTolerance) return;
  const auto isWithin = [&](const TopoDS_Edge& edge) {
    return gp_Lin(bore->axis).Distance(PointAt(edge, 0.5)) < bore->radius - LengthTolerance;
  };
  for (const TopoDS_Face& face : EachFace(solid)) {
    if (HasCell(faces, face) || !IsFlat(face)) continue;
    const gp_Pln floor = PlaneNear(face);
    // With the bore's floor at 10, the other at 4 and a depth of 9, it has passed that one by 6
    // and 3 are left, as the new floor is at 1. Both must be positive, so the other floor lies
    // between the old place and the new.
    const double passed = gp_Vec(floor.Location(), bore->axis.Location()) * out, left = depth - passed;
    if (!floor.Axis().Direction().IsEqual(bore->axis.Direction(), SmoothAngle) || passed < LengthTolerance ||
        left < LengthTolerance)
      continue;
    for (const TopoDS_Face& ledge : ImagesOf(std::vector{face}, *moved.history)) {
      if (std::ranges::none_of(EachEdge(ledge), isWithin)) continue;
      const gp_Pnt foot = bore->axis.Location().Translated(shift);
      // The cylinder reaches from the new floor up to the passed one; the prism limits the cut to
      // what is right under the ledge.
      const TopoDS_Shape within = BRepPrimAPI_MakeCylinder({foot, bore->axis.Direction()}, bore->radius, left);
      const TopoDS_Shape below = BRepPrimAPI_MakePrism(ledge, out * -left);
      const KernelResult rest = Boolean(BooleanKind::Intersection, below, within);
      moved.Then(Boolean(BooleanKind::Difference, moved.shape, rest.shape));
    }
  }
}

}  // namespace kernel
