#include <gtest/gtest.h>

#include <BRep_Builder.hxx>
#include <TopoDS_Compound.hxx>

#include "KernelSolids.h"
#include "SelfIntersectionKernel.h"

using namespace kernel_test;

TEST(SelfIntersection, IsFoundAmongFacesThatAreNew) {
  const TopoDS_Shape block = Block(10, 10, 10);
  const auto with = [&](double x) {
    gp_Trsf move;
    move.SetTranslation({x, 3, 3});
    BRep_Builder builder;
    TopoDS_Compound both;
    builder.MakeCompound(both);
    builder.Add(both, block);
    builder.Add(both, Block(4, 4, 4).Moved(move));
    return both;
  };
  EXPECT_FALSE(IntersectsItself(Cylinder({0, 0, 0}, 5, 10)));
  EXPECT_FALSE(IntersectsItself(with(12)));
  EXPECT_TRUE(IntersectsItself(with(8)));
  EXPECT_TRUE(IntersectsItself(with(8), block));
  const TopoDS_Shape crossing = with(8);
  EXPECT_FALSE(IntersectsItself(crossing, crossing)) << "nothing is new";
}
