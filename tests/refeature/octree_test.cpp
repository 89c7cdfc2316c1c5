/*
 * Checks which elements an octree keeps together in its cells, and compares its search in a turned
 * box with a direct test of each point.
 */
#include <gmock/gmock.h>

#include <random>

#include "QelOctree.h"

namespace {

using testing::ElementsAre;

TEST(Octree, SplitsUntilCellsHoldOnePointOrAreSmallest) {
  QelOctree tree({0, 0, 0}, {1, 1, 1}, {0.5, 0.5, 0.5});
  EXPECT_TRUE(tree.isEmpty());
  tree.addElement(3, {0, -0.5, 0.5});  // on the middle plane: the upper side along x
  EXPECT_TRUE(tree.isLeaf());
  tree.addElement(1, {0.9, -0.9, 0.9});
  tree.addElement(7, {-0.5, 0.5, 0.5});
  EXPECT_FALSE(tree.isLeaf());
  // Halving 1 gives the smallest size of 0.5, so 1 and 3 must share a cell.
  EXPECT_THAT(tree.getCommonCellElements(), ElementsAre(std::set<unsigned>{7}, std::set<unsigned>{1, 3}));
}

TEST(Octree, FindsWhatLiesInABox) {
  const Eigen::Matrix3d turn = Eigen::AngleAxisd(0.5, Eigen::Vector3d(1, 2, 3).normalized()).toRotationMatrix();
  QelOctree::OrientedBoundingBox box{{0.1, 0.2, -0.1}, {turn.col(0), turn.col(1), turn.col(2)}, {0.8, 0.3, 0.5}};
  QelOctree tree({0, 0, 0}, {1, 1, 1}, {0.01, 0.01, 0.01});
  const auto find = [&] {
    auto found = tree.getElementsInsideBox(box, QelOctree::getAxisAlignedBoundingBox(box));
    std::sort(found.begin(), found.end());
    return found;
  };
  EXPECT_TRUE(find().empty());

  std::mt19937 random;
  // The generator's default seed repeats the same numbers in every run.
  const auto coordinate = [&] { return random() / 4294967296. * 3 - 1.5; };  // some outside of the tree's own cell
  std::vector<unsigned> expected;
  for (unsigned i = 0; i < 2000; ++i) {
    Eigen::Vector3d point(coordinate(), coordinate(), coordinate());
    if (i == 0) point = box.center + 0.8 * box.axes[0] + 0.3 * box.axes[1] + 0.5 * box.axes[2];  // its corner
    tree.addElement(i, point);
    if (QelOctree::isPointInsideBox(point, box)) expected.push_back(i);
  }
  // The box fills 0.96 of a cube of 27, so about 71 of 2000 points are expected; an empty match
  // would prove nothing.
  EXPECT_GT(expected.size(), 20);
  EXPECT_EQ(find(), expected);
}

}  // namespace
