#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <cmath>

#include "CombineKernel.h"
#include "KernelSolids.h"
#include "MergeableFaces.h"

using namespace kernel_test;

// Merging them, the kernel may crash or search without end.
TEST(MergeableFaces, PiecesOfACylinderThatMakeNoFaceStayApart) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(gp::XOY(), 10);
  const auto piece = [&](double from, double to) {
    return BRepBuilderAPI_MakeFace(cylinder, from, to, 0, 5, 1e-7).Face();
  };
  const struct {
    double start, from, to;  // the first piece ends at 2
    bool lieOverEachOther, stayApart;
  } cases[] = {{0, -1, 0, false, false}, {0, 0, 1, true, true}, {1e-4, 2, 3, false, true}};  // just beside the seam
  for (const auto& each : cases) {
    const TopoDS_Shape skin = Sew({piece(each.start, 2), piece(each.from, each.to)}).shape;
    TopTools_MapOfShape kept;
    EXPECT_EQ(KeepWhatMakesNoFace(skin, kept), each.lieOverEachOther);
    EXPECT_EQ(kept.Contains(EdgeAt(skin, {10 * std::cos(each.from), 10 * std::sin(each.from), 2.5})), each.stayApart)
        << each.start;
  }
}
