#include "ReintersectKernel.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <gtest/gtest.h>

#include "KernelSolids.h"

using namespace kernel_test;

namespace {

gp_Trsf Shift(double x, double y, double z) {
  gp_Trsf motion;
  motion.SetTranslation({x, y, z});
  return motion;
}

TopoDS_Shape Drilled(TopoDS_Shape block, const std::vector<gp_Pnt>& feet, double radius) {
  for (const gp_Pnt& foot : feet) block = BRepAlgoAPI_Cut(block, Cylinder(foot.Translated({0, 0, -1}), radius, 200));
  return ToNormalForm(block).shape;
}

int Shared(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(a, TopAbs_FACE, faces);
  int count = 0;
  for (const TopoDS_Shape& face : CellsOf(b, TopAbs_FACE)) count += faces.Contains(face);
  return count;
}

TEST(MoveFaces, OnlyTheNeighboursOfAMovedFaceChange) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const KernelResult result = MoveFaces(block, {FaceAt(block, 50, 30, 40)}, Shift(0, 0, 10));
  EXPECT_TRUE(IsValid(result.shape));
  EXPECT_EQ(FaceCount(result.shape), 6);
  EXPECT_NEAR(Volume(result.shape), 300000, 1e-6);
  EXPECT_TRUE(FaceAt(block, 50, 30, 0).IsSame(FaceAt(result.shape, 50, 30, 0)));
  const TopTools_ListOfShape& top = result.history->Modified(FaceAt(block, 50, 30, 40));
  ASSERT_EQ(top.Extent(), 1);
  EXPECT_TRUE(top.First().IsSame(FaceAt(result.shape, 50, 30, 50)));
}

TEST(MoveFaces, BothHalvesOfAHoleMoveAndOtherHolesStay) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 10), {{25, 30, 0}, {75, 30, 0}}, 5);
  const KernelResult result = MoveFaces(plate, {FaceAt(plate, 25, 35, 5), FaceAt(plate, 25, 25, 5)}, Shift(5, 0, 0));
  EXPECT_TRUE(IsValid(result.shape));
  EXPECT_EQ(FaceCount(result.shape), 10);
  EXPECT_NEAR(Volume(result.shape), 58429.2037, 0.01);
  EXPECT_EQ(Shared(plate, result.shape), 6) << "all but top, bottom and the moved hole";
}

}  // namespace
