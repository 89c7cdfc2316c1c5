/*
 * Checks how a skin is cut by other skins and by wires, how the free border of a skin is found,
 * and how walls divide a solid. The tests build small shapes whose areas, lengths and volumes can
 * be worked out by hand, send them through the kernel and compare what it measures. No state
 * passes from one test to the next.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <gp_Pln.hxx>

#include "CombineKernel.h"
#include "KernelSolids.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"

using namespace kernel_test;

namespace {

// A cut that leaves nothing may come back as a null shape, which counts as area 0 and is not
// measured.
double AreaCut(const TopoDS_Shape& skin, const TopoDS_Shape& cutter, CutSide side) {
  const TopoDS_Shape cut = CutSkin(skin, cutter, side).shape;
  return cut.IsNull() ? 0 : MeasureArea(cut).amount;
}

}  // namespace

TEST(Skins, AreCutBySkinsAndByTheirOwnWires) {
  const TopoDS_Shape skin = BRepBuilderAPI_MakeFace(gp_Pln(gp::XOY()), 0, 10, 0, 10).Face();
  const Bnd_Box box = BoxOf(skin);
  // With its normal along +X at x = 3, it leaves 7 * 10 = 70 outside and 3 * 10 = 30 inside.
  const TopoDS_Shape plane = PlaneThrough(gp_Ax3({3, 0, 0}, gp::DX()), box);
  const TopoDS_Shape cylinder = CylinderThrough(gp_Ax3({5, 5, 0}, gp::DZ()), 2, box);
  // A flat skin and a cutter that crosses it share only a curve, so these two cut by edges that
  // lie in the skin.
  const TopoDS_Shape circle = CommonPart(skin, cylinder).shape;
  const TopoDS_Shape line = CommonPart(skin, plane).shape;
  const double disc = 4 * M_PI;
  EXPECT_NEAR(AreaCut(skin, plane, CutSide::Outside), 70, 1e-6) << "where the normal points";
  EXPECT_NEAR(AreaCut(skin, plane, CutSide::Inside), 30, 1e-6);
  EXPECT_NEAR(AreaCut(skin, cylinder, CutSide::Inside), disc, 1e-6);
  EXPECT_NEAR(AreaCut(skin, cylinder, CutSide::Outside), 100 - disc, 1e-6);
  EXPECT_NEAR(AreaCut(skin, circle, CutSide::Inside), disc, 1e-6);
  EXPECT_NEAR(AreaCut(skin, circle, CutSide::Outside), 100 - disc, 1e-6);
  const TopoDS_Shape ring = CutSkin(skin, cylinder, CutSide::Outside).shape;
  // The border of the ring has two loops. Inside means between them, so the hole stays out.
  EXPECT_NEAR(AreaCut(skin, FreeBorder(ring).shape, CutSide::Inside), 100 - disc, 1e-6) << "wires within wires";
  // Which part of an open line is inside is left open; both only have to add up to the square.
  EXPECT_NEAR(AreaCut(skin, line, CutSide::Inside) + AreaCut(skin, line, CutSide::Outside), 100, 1e-6);
  EXPECT_EQ(AreaCut(skin, PlaneThrough(gp_Ax3({-3, 0, 0}, gp::DX()), box), CutSide::Inside), 0)
      << "a cutter that misses";
}

// All that lies behind the fold is nearest to its edge.
TEST(Skins, AreCutByFoldedOnes) {
  BRepBuilderAPI_MakePolygon strip({0, 1, 0}, {1, 0, 0}, {10, 9, 0}, {9, 10, 0}, true);
  const TopoDS_Shape skin = BRepBuilderAPI_MakeFace(strip.Wire()).Face();
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(5, 5, -10), gp_Pnt(50, 50, 10));
  // The strip has an area of 18. Its part where x and y both exceed 5 is 8.5 and lies behind the
  // fold, which leaves 9.5 outside.
  const TopoDS_Shape folded = Sew({FaceAt(block, 5, 20, 0), FaceAt(block, 20, 5, 0)}).shape;
  EXPECT_NEAR(AreaCut(skin, folded, CutSide::Outside), 9.5, 1e-6);
  EXPECT_NEAR(AreaCut(skin, folded, CutSide::Inside), 8.5, 1e-6);
}

TEST(Skins, HaveTheirFreeEdgesAsWires) {
  const TopoDS_Shape disc =
      CutSkin(BRepBuilderAPI_MakeFace(gp_Pln(gp::XOY()), 0, 10, 0, 10).Face(),
              CylinderThrough(gp_Ax3({5, 5, 0}, gp::DZ()), 2, BoxOf(Block(10, 10, 10))), CutSide::Outside)
          .shape;
  // The square has kept a round hole, so there are two loops: 4 * 10 around it and 2 * pi * 2
  // within.
  const TopoDS_Shape border = FreeBorder(disc).shape;
  EXPECT_EQ(CellsOf(border, TopAbs_WIRE).size(), 2u);
  EXPECT_NEAR(MeasureLength(border).amount, 40 + 4 * M_PI, 1e-6);
  EXPECT_TRUE(FreeBorder(Block(1, 1, 1)).shape.IsNull());
}

// Walls that end on the faces of a solid cut it sooner, and those that don't as any other skin.
TEST(Skins, CutTheSamePiecesWhetherTheyFitOrNot) {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(20, 10, 10).Solid();
  // The cylinder sticks out by 1 at both ends, so the bore goes right through and takes 40 * pi of
  // the 2000.
  const TopoDS_Shape bored =
      BRepAlgoAPI_Cut(block, BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(10, 5, -1), gp::DZ()), 2, 12).Shape()).Shape();
  const auto wallAt = [](double x, double size) {
    return BRepBuilderAPI_MakeFace(gp_Pln(gp_Pnt(x, 5, 5), gp::DX()), -size, size, -size, size).Shape();
  };
  // The smaller volume is given: 5 * 100 = 500 at x = 5, or half of the bored block at x = 10.
  const struct {
    const char* name;
    TopoDS_Shape wall;
    double first;  // volume
  } walls[] = {
      {"beside the hole", wallAt(5, 5), 500},
      {"in two pieces beside it", CommonPart(wallAt(10, 5), bored).shape, 1000 - 20 * M_PI},
      {"through it", wallAt(10, 5), 1000 - 20 * M_PI},
      {"beyond the solid", wallAt(5, 50), 500},
  };
  for (const auto& [name, wall, first] : walls) {
    std::vector<double> volumes;
    for (const TopoDS_Shape& piece : CellListOf(CutByWalls(bored, wall).shape, TopAbs_SOLID))
      volumes.push_back(MeasureVolume(piece).amount);
    // The test relies on no order of the pieces, so the smaller one is put first.
    std::ranges::sort(volumes);
    ASSERT_EQ(volumes.size(), 2u) << name;
    EXPECT_NEAR(volumes[0], first, 1e-3) << name;
    EXPECT_NEAR(volumes[1], 2000 - 40 * M_PI - first, 1e-3) << name;
  }
}
