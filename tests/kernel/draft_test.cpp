#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeWedge.hxx>
#include <TopoDS_Solid.hxx>
#include <cmath>
#include <gp_Pln.hxx>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "DraftKernel.h"
#include "KernelSolids.h"

using namespace kernel_test;

namespace {

constexpr double FIVE_DEGREES = M_PI / 36;
const gp_Pln Ground(gp::XOY());

TEST(Draft, LeansFacesAboutTheirNeutralLine) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Face side = FaceAt(block, 100, 30, 20);
  const double slope = std::tan(FIVE_DEGREES), wedge = 0.5 * 40 * 40 * slope * 60;

  const KernelResult leaning = Draft(block, {{{side}, Ground, gp::DZ(), FIVE_DEGREES}});
  EXPECT_TRUE(IsSolid(leaning.shape, 235800.544, 6));
  EXPECT_EQ(leaning.history->Modified(EdgeAt(block, 100, 30, 40)).Extent(), 1);
  const TopoDS_Face now = TopoDS::Face(leaning.history->Modified(side).First());

  const TopoDS_Shape pin = Cylinder({0, 0, 0}, 10, 30);
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, block, Cylinder({50, 30, -1}, 10, 42)).shape;
  const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 5}}).shape;
  const auto cone = [&](double foot, double top, double height) {
    return M_PI * height / 3 * (foot * foot + foot * top + top * top);
  };
  const struct {
    const char* name;
    TopoDS_Shape shape;
    double volume;
    int faces;
  } cases[] = {
      {"outwards", Draft(block, {{{side}, Ground, gp::DZ(), -FIVE_DEGREES}}).shape, 240000 + wedge, 6},
      {"two sides, about ground and top",
       Draft(block, {{{side}, Ground, gp::DZ(), FIVE_DEGREES},
                     {{FaceAt(block, 0, 30, 20)}, gp_Pln(gp_Pnt(0, 0, 40), gp::DZ()), gp::DZ(), FIVE_DEGREES}})
           .shape,
       240000, 6},
      {"upright again", Draft(leaning.shape, {{{now}, Ground, gp::DZ(), 0}}).shape, 240000, 6},
      {"pulled down", Draft(block, {{{side}, gp_Pln(gp_Pnt(0, 0, 40), gp::DZ()), -gp::DZ(), FIVE_DEGREES}}).shape,
       240000 - wedge, 6},
      {"a pin, by one half", Draft(pin, {{{FaceAt(pin, 0, 10, 15)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape,
       cone(10, 10 - 30 * slope, 30), 4},
      {"a hole", Draft(holed, {{{FaceAt(holed, 50, 20, 20)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape,
       240000 - cone(10, 10 + 40 * slope, 40), 8},
  };
  for (const auto& it : cases) {
    EXPECT_TRUE(IsSolid(it.shape, it.volume, it.faces)) << it.name;
  }
  const TopoDS_Shape follows = Draft(rounded, {{{FaceAt(rounded, 100, 30, 20)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape;
  EXPECT_EQ(FaceCount(follows), 7);
  EXPECT_NEAR(Volume(rounded) - Volume(follows), wedge, 10) << "the round beside it leans along";
  EXPECT_TRUE(IsValid(follows));
}

TEST(Draft, NamesWhatCannotLean) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Face top = FaceAt(block, 50, 30, 40);
  try {
    Draft(block, {{{top}, Ground, gp::DZ(), FIVE_DEGREES}});
    FAIL() << "it lies across the pull";
  } catch (const KernelFailure& failure) {
    ASSERT_EQ(failure.culprits.size(), 1u);
    EXPECT_TRUE(failure.culprits[0].IsSame(top));
  }
  EXPECT_THROW(Draft(block, {{{FaceAt(block, 100, 30, 20)}, Ground, gp::DZ(), M_PI / 2}}), KernelFailure);
  const TopoDS_Shape roof = BRepPrimAPI_MakeWedge(10, 8, 20, 5, 0, 5, 20).Solid();
  EXPECT_THROW(Draft(roof, {{{FaceAt(roof, 2.5, 4, 10), FaceAt(roof, 7.5, 4, 10)}, gp_Pln(gp::ZOX()), gp::DY(), 0}}),
               KernelFailure)
      << "upright, its sides never meet";
}

}  // namespace
