/*
 * Checks how edges are classed as convex, concave or smooth, how the angle tolerance decides
 * between them, and what is built on that: skins of smoothly joined faces and tangency of edges at
 * a vertex. Each test makes its own solid and picks edges by a nearby point. Sharpness is a pair
 * of kind and convexity, where a smooth edge has convexity 0.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "Solids.h"
#include "TopologicalBasic.h"
#include "ZavCXTools.h"

TEST(Sharpness, TellsConvexConcaveAndSmoothEdges) {
  Scene scene;
  // The cut leaves a foot 10 high and a wall 30 thick. The cutter sticks out by 1 on the open
  // sides, so that none of its faces coincides with one of the block.
  const ZavBody* bracket =
      scene.Filleted(scene.Cut(scene.Block(100, 60, 40), scene.Block({30, -1, 10}, {101, 61, 41})), {{100, 0, 5}}, 4);
  const struct {
    ZavMathPoint at;
    short kind, convexity;
  } cases[] = {
      {{50, 60, 10}, 1, 1},   // rim of the foot
      {{30, 30, 10}, 1, -1},  // inner corner
      {{96, 0, 5}, 2, 0},     // where the fillet begins
      {{0, 0, 20}, 1, 1},
  };
  for (const auto& each : cases) {
    const ZavEdge* edge = EdgeNear(bracket, each.at);
    const ZavTopSharpness expected(each.kind, each.convexity);
    EXPECT_EQ(TopologicalBasic::GetGlobalSharpness(edge, bracket), expected) << each.at.GetX();
    ZavListPtrZavFace faces;
    bracket->GetBnddFaces(edge, faces);
    // The faces are handed over second first, and the answer must be the one found with the body.
    EXPECT_EQ(TopologicalBasic::GetGlobalSharpness(edge, faces[2], faces[1]), expected) << "without a shell";
  }
}

TEST(Sharpness, DependsOnTheAngleAsked) {
  Scene scene;
  const ZavBody* block = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const ZavEdge* edge = EdgeNear(block, {50, 5, 40});
  // The chamfer of 5 by 5 meets the top at pi / 4, about 0.7854: smooth if 0.8 is allowed, sharp
  // if only 0.78 is.
  EXPECT_TRUE(TopologicalBasic::GetGlobalSharpness(edge, block, 0.8).IsSmooth());
  EXPECT_FALSE(TopologicalBasic::GetGlobalSharpness(edge, block, 0.78).IsSmooth());
  ZavListPtrZavFace faces;
  block->GetBnddFaces(edge, faces);
  double angle;
  ASSERT_TRUE(TopologicalBasic::GetAngle(edge, faces[1], faces[2], edge->GetLimits().GetMiddle(), angle));
  EXPECT_NEAR(angle, std::numbers::pi / 4, 1e-9);
}

TEST(Sharpness, SmoothSkinsEndAtCreases) {
  Scene scene;
  const ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5);
  ZavListPtrZavFace faces;
  block->GetAllFaces(faces);
  std::vector<ZavListPtrZavFace> skins;
  TopologicalBasic::GetSmoothSkins(faces, block, skins);
  // Of the 7 faces 3 are joined by the fillet, which leaves 1 + 4 skins.
  EXPECT_EQ(skins.size(), 5u);  // two sides and the fillet between them are one
}

TEST(Sharpness, ArcsOfACircleContinueEachOther) {
  Scene scene;
  const ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  const ZavEdge *arc = EdgeNear(block, {50, 38, 40}), *other = EdgeNear(block, {50, 22, 40});
  ASSERT_NE(arc, other);
  // The half circles share both ends, so the start of one is a vertex of the other as well.
  EXPECT_EQ(TopologicalBasic::CheckTangencyContinuity(arc, other, arc->GetStartVertex()), 2);
  const ZavEdge *rim = EdgeNear(block, {50, 0, 40}), *side = EdgeNear(block, {0, 30, 40});
  // 1 stands for edges that meet at an angle, 0 for edges that don't both end at the vertex.
  EXPECT_EQ(TopologicalBasic::CheckTangencyContinuity(rim, side, VertexNear(block, {0, 0, 40})), 1);
  EXPECT_EQ(TopologicalBasic::CheckTangencyContinuity(rim, arc, arc->GetStartVertex()), 0);
}
