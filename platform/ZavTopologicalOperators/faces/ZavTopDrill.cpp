/*
 * Cuts a cylinder out of the body with one boolean difference. The kernel wants a radius, so a
 * diameter of 10 goes in as 5.
 */
#include "ZavTopDrill.h"

#include <BRepPrimAPI_MakeCylinder.hxx>

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopDrill::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Drill", "TopOpIntBadTopology", [&] {
    const gp_Ax2 axes(KernelPoint(_Axis.GetOrigin()), gp_Dir(KernelVector(_Axis.GetDirection())));
    const TopoDS_Shape drill = BRepPrimAPI_MakeCylinder(axes, _Diameter / 2, _Depth).Solid();
    return Boolean(BooleanKind::Difference, ZavShapeOf(*_Body), drill);
  });
}
