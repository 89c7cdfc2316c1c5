#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <Geom_CylindricalSurface.hxx>

#include "CombineKernel.h"
#include "KernelSolids.h"
#include "MergeableFaces.h"

using namespace kernel_test;

// Merging them, the kernel may crash or search without end.
TEST(MergeableFaces, PiecesOfACylinderThatLieOverEachOtherStayApart) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 10);
  const auto piece = [&](double from, double to) {
    return BRepBuilderAPI_MakeFace(cylinder, from, to, 0, 5, 1e-7).Face();
  };
  for (const auto& [from, to, lieApart] : {std::tuple(-1., 0., true), {0., 1., false}}) {
    const TopoDS_Shape skin = Sew({piece(0, 2), piece(from, to)}).shape;
    TopTools_MapOfShape kept;
    EXPECT_EQ(KeepWhatMakesNoFace(skin, kept), !lieApart);
    EXPECT_EQ(kept.Contains(EdgeAt(skin, {10, 0, 2.5})), !lieApart);
  }
}
