// Rounds that the kernel's builder refuses in one go.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>

#include "BlendKernel.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "SimplifyKernel.h"

using namespace kernel_test;

namespace {

TopoDS_Shape Box(const gp_Pnt& from, const gp_Pnt& to) {
  return BRepPrimAPI_MakeBox(from, to).Solid();
}

TopoDS_Shape Joined(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  return Simplify(ToNormalForm(BRepAlgoAPI_Fuse(a, b)).shape).shape;
}

// The wider one along the straight edge of half a disc.
TEST(SingleRounds, MeetInAMitreBesideARoundEdge) {
  const TopoDS_Shape disc = BRepPrimAPI_MakeCylinder(30, 20).Solid();
  const TopoDS_Shape half = ToNormalForm(BRepAlgoAPI_Cut(disc, Box({-50, -50, -1}, {50, 0, 50}))).shape;
  const FilletRibbon straight{{EdgeAt(half, 0, 0, 20)}, 4}, arc{{EdgeAt(half, 0, 30, 20)}, 1};
  const KernelResult both = Fillet(half, {straight, arc});
  const TopoDS_Shape wanted = BRepAlgoAPI_Common(Fillet(half, {straight}).shape, Fillet(half, {arc}).shape);
  EXPECT_NEAR(Volume(both.shape), Volume(wanted), 1e-3);
  for (const FilletRibbon& ribbon : {straight, arc}) EXPECT_EQ(both.history->Generated(ribbon.edges[0]).Extent(), 1);
}

// The edges of a bar run into the round at its foot.
TEST(SingleRounds, EndAtThatOfAnInnerEdge) {
  const TopoDS_Shape disc = BRepPrimAPI_MakeCylinder(30, 20).Solid();
  const TopoDS_Shape solid = Joined(disc, Box({-10, -50, 0}, {10, 0, 10}));
  const auto edgesOf = [](const TopoDS_Shape& bar) {
    return std::vector{EdgeAt(bar, 10, -40, 10), EdgeAt(bar, -10, -40, 10)};
  };
  const TopoDS_Edge inner = EdgeAt(solid, 0, -30, 10);
  const TopoDS_Shape footed = Fillet(solid, {{{inner}, 2.5}}).shape;
  const double wanted = Volume(Fillet(footed, {{edgesOf(footed), 4}}).shape);
  EXPECT_NEAR(Volume(Fillet(solid, {{edgesOf(solid), 4}, {{inner}, 2.5}}).shape), wanted, 1e-3);
}

// Bevels of unequal widths keep these, and end at the round.
TEST(SingleRounds, CutUnequalBevelsOffAtTheirCorner) {
  const TopoDS_Shape block = Box({0, 0, 0}, {80, 60, 30});
  const auto bevelled = [](const TopoDS_Shape& solid) {
    const TopoDS_Shape first = Chamfer(solid, {{{EdgeAt(solid, 40, 0, 30)}, 1}}).shape;
    return Chamfer(first, {{{EdgeAt(first, 80, 30, 30)}, 3}}).shape;
  };
  const TopoDS_Shape solid = bevelled(block);
  for (const double radius : {5., 8.}) {
    SCOPED_TRACE(radius);
    const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, 80, 0, 15)}, radius}}).shape;
    const TopoDS_Shape result = Fillet(solid, {{{EdgeAt(solid, 80, 0, 15)}, radius}}).shape;
    EXPECT_NEAR(Volume(result), Volume(BRepAlgoAPI_Common(solid, round)), 1e-3);
  }
}

// The round of an upright runs on along the top up to a round eye, and ends where that is divided.
TEST(SingleRounds, EndAtTheSeamOfAnEye) {
  const auto changeWith = [](double seam) {
    const gp_Ax2 place({40, 0, 0}, gp::DZ(), gp_Dir(std::cos(seam), std::sin(seam), 0));
    const TopoDS_Shape solid = Joined(Box({0, 0, 0}, {80, 60, 15}), BRepPrimAPI_MakeCylinder(place, 15, 35).Solid());
    const TopoDS_Shape rounded = Fillet(solid, {{{EdgeAt(solid, 0, 30, 15)}, 2}}).shape;
    return Volume(Fillet(rounded, {{{EdgeAt(rounded, 0, 0, 5)}, 1}}).shape) - Volume(rounded);
  };
  EXPECT_NEAR(changeWith(0), changeWith(0.3), 1e-3);
}

// The rim of a rod ends at another one, which is divided so close to that corner that the round reaches over both.
TEST(SingleRounds, ReachOverASeamBesideTheirEnd) {
  const auto gainAt = [](double seam) {
    const auto rod = [&](double x, double radius, double height) {
      const gp_Ax2 place({x, 0, 0}, gp::DZ(), gp_Dir(std::cos(seam), std::sin(seam), 0));
      return BRepPrimAPI_MakeCylinder(place, radius, height).Solid();
    };
    const TopoDS_Shape solid = Joined(rod(0, 15, 30), rod(20, 12, 45));
    return Volume(Fillet(solid, {{{EdgeAt(solid, -15 * std::cos(0.1), -15 * std::sin(0.1), 30)}, 1.5}}).shape) -
           Volume(solid);
  };
  EXPECT_NEAR(gainAt(0.785), gainAt(0.1), 0.01);
}

// It stands a little behind the edge: the builder rounded its corner, too.
TEST(SingleRounds, EndBelowABoxThatStandsFlushWithTheirSide) {
  const TopoDS_Shape solid = Joined(Box({0, 0, 0}, {40, 40, 20}), Box({1, 1, 20}, {40, 39, 50}));
  const TopoDS_Shape round = Fillet(solid, {{{EdgeAt(solid, 40, 0, 10)}, 2}}).shape;
  EXPECT_TRUE(IsSolid(round, Volume(solid) - 20 * 4 * (1 - M_PI / 4), FaceCount(solid) + 2));
}

}  // namespace
