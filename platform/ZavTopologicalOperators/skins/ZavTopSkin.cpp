/*
 * Builds one square face on the plane and sews it into a skin.
 */
#include "ZavTopSkin.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Pln.hxx>

#include "OperatorKernel.h"
#include "SewKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopSkin::Compute() {
  return ZavRunAlgorithm(*this, {}, "Skin", "TopOpIntBadTopology", [&] {
    const double half = _Side / 2;
    // Written as a negation so that NaN is refused as well as zero and negative sides.
    if (!(half > 0)) throw KernelFailure("the skin has no size");
    return Sew({BRepBuilderAPI_MakeFace(gp_Pln(KernelAxes(_Plane)), -half, half, -half, half).Face()});
  });
}
