/*
 * Moves a solid into a frame chosen from its plane faces, runs the given work there and moves the
 * outcome back. The three steps are chained into one result, whose history leads from the given
 * solid to the final shape. Culprits of a failure are traced back the same way.
 */
#include "UprightKernel.h"

#include <BRepBuilderAPI_Transform.hxx>

#include "BoxKernel.h"
#include "Cells.h"
#include "GainKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

static KernelResult MovedBy(const gp_Trsf& way, const TopoDS_Shape& shape) {
  BRepBuilderAPI_Transform moved(shape, way, true);
  return StepOf({shape}, moved.Shape(), ImagesOf(moved));
}

// Along the largest flat face, and the largest one that is square to it.
static std::optional<gp_Ax3> MainAxesOf(const TopoDS_Shape& solid) {
  std::vector<std::pair<double, TopoDS_Face>> flat;
  for (const TopoDS_Face& face : FacesIn(solid))
    if (FormOf(face).kind == SurfaceKind::Plane) flat.emplace_back(AreaOf(face), face);
  if (flat.empty()) return {};
  std::ranges::stable_sort(flat, std::greater(), [](const auto& each) { return each.first; });
  const gp_Ax3 axes = AxesOf(flat.front().second);
  // Runs from large to small, so that the first hit is the largest; the front face never matches
  // itself.
  for (const auto& [area, face] : flat)
    if (const gp_Dir across = FormOf(face).frame.Direction(); across.IsNormal(axes.Direction(), SameDirection))
      return gp_Ax3(axes.Location(), axes.Direction(), across);
  return axes;
}

// Those of a solid whose images are given.
static std::vector<TopoDS_Shape> OriginsOf(const std::vector<TopoDS_Shape>& images, const TopoDS_Shape& solid,
                                           const BRepTools_History& way) {
  std::vector<TopoDS_Shape> origins;
  const TopTools_IndexedMapOfShape cells = CellsIn(solid);
  // The history leads only from origin to image, so each cell is tried; a move gives one image for
  // each.
  for (int i = 1; i <= cells.Extent() && !images.empty(); i++)
    if (const TopoDS_Shape image = ImagesOf(std::vector<TopoDS_Shape>{cells(i)}, way).front(); HasCell(images, image))
      origins.push_back(cells(i));
  return origins;
}

KernelResult WorkUpright(const TopoDS_Shape& solid, const std::function<KernelResult(const KernelResult&)>& work) {
  const std::optional<gp_Ax3> axes = MainAxesOf(solid);
  const auto isAlongAxis = [](const gp_Dir& way) {
    return std::ranges::any_of(std::array{gp::DX(), gp::DY(), gp::DZ()},
                               [&](const gp_Dir& axis) { return axis.IsParallel(way, SameDirection); });
  };
  // Opposite directions count as along an axis too: a normal of -Z with X along Y needs no move.
  if (!axes || (isAlongAxis(axes->Direction()) && isAlongAxis(axes->XDirection()))) return work({solid});
  gp_Trsf way;
  // Takes the location of the axes to the origin and their main direction to Z.
  way.SetTransformation(*axes);
  KernelResult result = MovedBy(way, solid);
  try {
    result.Then(work(result));
  } catch (const KernelFailure& failure) {
    // When `work` throws, `result` still holds just the way there, which is what the culprits have
    // to be traced through.
    throw KernelFailure(failure.reason, OriginsOf(failure.culprits, solid, *result.history));
  }
  result.Then(MovedBy(way.Inverted(), result.shape));
  return result;
}

}  // namespace kernel
