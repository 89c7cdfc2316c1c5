#include <gtest/gtest.h>

#include "BlendKernel.h"
#include "KernelSolids.h"

using namespace kernel_test;

namespace {

// Checked by hand: what a fillet or chamfer takes away.
TEST(Blend, RoundsEdges) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto corner = [&] {
    return Fillet(
               block,
               {{{EdgeAt(block, 50, 0, 40)}, 5}, {{EdgeAt(block, 100, 30, 40)}, 5}, {{EdgeAt(block, 100, 0, 20)}, 5}})
        .shape;
  };
  const auto overEarlier = [&] {
    const TopoDS_Shape first = Fillet(block, {{{EdgeAt(block, 50, 0, 40)}, 5}}).shape;
    return Fillet(first, {{{EdgeAt(first, 100, 30, 40)}, 3}}).shape;
  };
  const auto tangentTop = [&] {
    const TopoDS_Shape first = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 10}}).shape;
    return Fillet(first, {{{EdgeAt(first, 50, 0, 40)}, 3}}).shape;
  };
  const auto upright = [&] { return Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 5}}).shape; };
  const auto bevel = [&] { return Chamfer(block, {{{EdgeAt(block, 50, 0, 40)}, 5}}).shape; };
  const struct {
    const char* name;
    TopoDS_Shape shape;
    double volume;
    int faces;
  } cases[] = {
      {"three edges of a corner", corner(), 238947.916, 10},
      {"one over an earlier one", overEarlier(), 239276.532, 10},
      {"chain over a rounded corner", tangentTop(), 238842.889, 10},
      {"upright edge", upright(), 239785.398, 7},
      {"chamfer", bevel(), 238750, 7},
  };
  for (const auto& it : cases) {
    EXPECT_NEAR(Volume(it.shape), it.volume, 0.01) << it.name;
    EXPECT_EQ(FaceCount(it.shape), it.faces) << it.name;
    EXPECT_TRUE(IsValid(it.shape)) << it.name;
  }
}

}  // namespace
