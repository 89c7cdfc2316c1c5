/*
 * Decides by place which volumes lie in another. GetVolumesInside takes one inner point of each
 * candidate and asks Contains about it, so that point stands for the whole volume.
 */
#include "ZavfynVolumeUtil.h"

#include <Standard_ErrorHandler.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>

#include "GuardedKernel.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

// What the kernel cannot place is not inside.
static bool IsInside(const TopoDS_Shape& solid, const gp_Pnt& point) {
  try {
    OCC_CATCH_SIGNALS
    return LocateInSolid(solid, point) < 0;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    return false;
  }
}

bool ZavfynVolumeUtil::GetInnerPoint(const ZavCell* volume, ZavMathPoint& inner) {
  const TopoDS_Shape& solid = ZavShapeOf(*volume);
  constexpr double Thinnest = 2 * LengthTolerance;
  const double size = std::sqrt(WideBoxOf(solid).SquareExtent());
  for (TopExp_Explorer it(solid, TopAbs_FACE); it.More(); it.Next()) {
    const TopoDS_Face& face = TopoDS::Face(it.Current());
    const gp_Pnt2d at = InnerParameter(face);
    const gp_Vec inwards = -gp_Vec(OutwardNormal(face, at));
    // Starts deep, to stay far from the face, and quarters the step: a box diagonal of 16 gives
    // depths 1, 0.25, 0.0625 and so on. When no depth works, the next face is tried.
    for (double depth = size / 16; depth > Thinnest; depth /= 4) {
      const gp_Pnt point = PointAt(face, at).Translated(inwards * depth);
      if (!IsInside(solid, point)) continue;
      inner = FromKernel(point);
      return true;
    }
  }
  return false;
}

bool ZavfynVolumeUtil::Contains(const ZavCell* volume, const ZavMathPoint& point) {
  const TopoDS_Shape& solid = ZavShapeOf(*volume);
  // The box test spares the costlier search in the solid for points that are far off.
  return !WideBoxOf(solid).IsOut(KernelPoint(point)) && IsInside(solid, KernelPoint(point));
}

void ZavfynVolumeUtil::GetVolumesInside(const ZavCell* volume, const ZavListPtrZavCell& among,
                                        ZavListPtrZavCell& inside) {
  ZavMathPoint point;
  for (ZavCell* each : among)
    if (GetInnerPoint(each, point) && Contains(volume, point)) inside.Append(each);
}
