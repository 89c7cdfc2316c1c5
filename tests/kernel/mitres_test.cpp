// Rounds that cut each other in a corner, without a ball between them, as on bent sheets.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>

#include "FinishRoundsKernel.h"
#include "KernelSolids.h"

using namespace kernel_test;

namespace {

TopoDS_Shape Rounded(const std::vector<gp_Pnt>& edges) {
  const TopoDS_Shape block = Block(40, 30, 20);
  BRepFilletAPI_MakeFillet rounds(block);
  for (const gp_Pnt& edge : edges) rounds.Add(2, EdgeAt(block, edge));
  return ToNormalForm(rounds.Shape()).shape;
}

}  // namespace

TEST(Mitres, ComeBackWhereTheyWere) {
  const gp_Pnt upright(0, 0, 10), front(20, 0, 20), side(0, 15, 20);
  // Each solid has one round, so the common part keeps three cylinders that cut each other.
  // Rounding all three edges at once puts a ball there, which takes more away: with radius 2 the
  // corner holds 8 * (2 - sqrt 2) = 4.69 without it and 8 * pi / 6 = 4.19 with it.
  const TopoDS_Shape twoRounds = BRepAlgoAPI_Common(Rounded({upright}), Rounded({front}));
  const TopoDS_Shape mitred = ToNormalForm(BRepAlgoAPI_Common(twoRounds, Rounded({side}))).shape;
  const TopoDS_Shape withBall = Rounded({upright, front, side});
  ASSERT_GT(Volume(mitred), Volume(withBall) + 0.4);

  KernelResult builtAgain{withBall};
  BringMitresBack(mitred, builtAgain);
  EXPECT_TRUE(IsSolid(builtAgain.shape, Volume(mitred), FaceCount(mitred)));

  // A corner that had its ball must come back as the very same shape.
  KernelResult hadBall{withBall};
  BringMitresBack(Rounded({upright, front, side}), hadBall);
  EXPECT_TRUE(hadBall.shape.IsSame(withBall));
}
