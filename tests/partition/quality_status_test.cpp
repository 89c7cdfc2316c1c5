/*
 * Checks the quality figures of a 100 x 60 x 20 block, first for the whole body and then for one
 * chosen face. The status is null until the checker has run.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "Solids.h"
#include "ZavfynAutoPartitioningQualityCheckerOpe.h"

TEST(QualityStatus, NamesTheSharpestAnglesAndShortestEdges) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 20);
  const auto checker = ZavCreatefynAutoPartitioningQualityCheckerOpe(&scene.factory, scene.topData, *block);
  EXPECT_EQ(checker->GetResultQualityStatus(), nullptr);
  ASSERT_EQ(checker->Run(), 0);
  const auto status = checker->GetResultQualityStatus();
  double least;
  ZavListPtrZavEdge edges;
  status->GetMinAngle(least, edges);
  EXPECT_NEAR(least, std::numbers::pi / 2, 1e-9);
  EXPECT_EQ(edges.Size(), 12);
  status->GetMinEdgeSize(least, edges);
  EXPECT_NEAR(least, 20, 1e-9);
  // Four upright edges are 20 long. At the right angle above, all 12 edges tie, and each is
  // listed.
  EXPECT_EQ(edges.Size(), 4);
  EXPECT_NEAR(status->GetVolume(), 120000, 1e-6);
}

TEST(QualityStatus, MeasuresOnlyTheGivenFacesAndWhatTouchesThem) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 20);
  const auto checker = ZavCreatefynAutoPartitioningQualityCheckerOpe(&scene.factory, scene.topData, *block,
                                                                     {FaceAt(block, {50, 30, 20})});
  checker->Run();
  double least;
  ZavListPtrZavEdge edges;
  checker->GetResultQualityStatus()->GetMinEdgeSize(least, edges);
  // The top is bounded by edges of 100 and 60; the upright ones of 20 meet it only at their
  // corners and do not count.
  EXPECT_NEAR(least, 60, 1e-9);
  EXPECT_EQ(edges.Size(), 2);
}
