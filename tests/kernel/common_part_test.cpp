/*
 * Intersects a block with seven neighbours and counts the solids, faces, edges and vertices of
 * what they share, so that contact without volume must come back as a face, an edge or a point.
 */
#include <gtest/gtest.h>

#include "CombineKernel.h"
#include "KernelSolids.h"

using namespace kernel_test;

TEST(CommonPart, HasTheHighestDimensionInWhichShapesMeet) {
  const TopoDS_Shape block = Block(10, 10, 10);
  const auto moved = [&](double x, double y, double z) {
    gp_Trsf move;
    move.SetTranslation({x, y, z});
    return block.Moved(move);
  };
  const struct {
    const char* name;
    TopoDS_Shape other;
    size_t solids, faces, edges, vertices;
  } cases[] = {
      {"overlapping", moved(5, 5, 5), 1, 6, 12, 8},
      {"side by side", moved(10, 0, 0), 0, 1, 4, 4},
      {"half side by side", moved(10, 5, 0), 0, 1, 4, 4},
      {"edge on edge", moved(10, 10, 0), 0, 0, 1, 2},
      {"corner on corner", moved(10, 10, 10), 0, 0, 0, 1},
      {"edge on a face", Cylinder({15, 5, 0}, 5, 10), 0, 0, 1, 2},
      {"apart", moved(11, 0, 0), 0, 0, 0, 0},
  };
  for (const auto& [name, other, solids, faces, edges, vertices] : cases) {
    const TopoDS_Shape common = CommonPart(block, other).shape;
    // A null result counts as no cells of the kind, so CellsOf is not called with it. The row
    // "apart", with a gap of 1, passes either way.
    const auto count = [&](TopAbs_ShapeEnum type) { return common.IsNull() ? 0 : CellsOf(common, type).size(); };
    EXPECT_EQ(count(TopAbs_SOLID), solids) << name;
    EXPECT_EQ(count(TopAbs_FACE), faces) << name;
    EXPECT_EQ(count(TopAbs_EDGE), edges) << name;
    EXPECT_EQ(count(TopAbs_VERTEX), vertices) << name;
  }
}
