#include <gtest/gtest.h>

#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Shell.hxx>
#include <cmath>

#include "BlendKernel.h"
#include "KernelSolids.h"
#include "RemoveFacesKernel.h"

using namespace kernel_test;

namespace {

double Area(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(shape, properties);
  return properties.Mass();
}

// A block without its top, its normals out of the block or into it.
TopoDS_Shape OpenBox(bool inwards) {
  const TopoDS_Shape block = Block(100, 60, 40), top = FaceAt(block, 50, 30, 40);
  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  for (TopExp_Explorer face(block, TopAbs_FACE); face.More(); face.Next())
    if (!face.Current().IsSame(top)) BRep_Builder().Add(shell, inwards ? face.Current().Reversed() : face.Current());
  return shell;
}

}  // namespace

TEST(OpenSkin, IsRoundedBevelledAndBaredLikeASolid) {
  for (const bool inwards : {false, true}) {
    const TopoDS_Shape box = OpenBox(inwards);
    const TopoDS_Edge upright = EdgeAt(box, 0, 0, 20);
    const TopoDS_Shape round = Fillet(box, {{{upright}, 5}}).shape;
    EXPECT_NEAR(Area(round), 18800 - (2 * 5 - M_PI * 5 / 2) * 40 - (25 - M_PI * 25 / 4), 0.001);
    EXPECT_EQ(FaceCount(round), 6);
    const TopoDS_Shape bevelled = Chamfer(box, {{{upright}, 5}}).shape;
    EXPECT_NEAR(Area(bevelled), 18800 - (2 * 5 - std::sqrt(50)) * 40 - 12.5, 0.001);
    for (const TopoDS_Shape& blended : {round, bevelled}) {
      const TopoDS_Shape bared = RemoveFaces(blended, {FaceAt(blended, 2, 2, 20)}).shape;
      EXPECT_NEAR(Area(bared), 18800, 0.001);
      EXPECT_EQ(FaceCount(bared), 5);
      EXPECT_EQ(FaceAt(bared, 100, 30, 20).Orientation(), FaceAt(box, 100, 30, 20).Orientation());
    }
  }
}

TEST(OpenSkin, ItsBorderIsNoEdgeToRound) {
  const TopoDS_Shape box = OpenBox(false);
  EXPECT_THROW(Fillet(box, {{{EdgeAt(box, 50, 0, 40)}, 5}}), KernelFailure);
}
