// What an operation states, and whether results hold it.

#include "Expectation.h"

#include <gtest/gtest.h>

#include "Solids.h"

namespace {

// Takes the scene as a base, so that tests call its builders directly. The block must be declared
// before the top, which is looked up on it while the members are set up.
class Expectations : public testing::Test, protected Scene {
 protected:
  // An expectation holds if comparing the bodies before and after gives no fault.
  bool Holds(const Expectation& expected, const ZavBody* before, const ZavBody* after) {
    return expected.FindFault(ChangeReport(*before, *after)).IsNone();
  }
  ZavBody* block = Block(100, 60, 40);
  const ZavListPtrZavFace top{FaceAt(block, {50, 30, 40})};
};

TEST_F(Expectations, TellWhereFacesGoAndWhatThatGains) {
  const Expectation up{.moves = {{top, Up(10)}}, .knowsAll = true};
  EXPECT_TRUE(Holds(up, block, Block(100, 60, 50)));
  EXPECT_FALSE(Holds(up, block, Block(100, 60, 45))) << "not there yet";
  EXPECT_FALSE(Holds(up, block, Block(300, 60, 50))) << "far more than it can sweep over";
  EXPECT_EQ(up.ShiftOf(top[1])->GetZ(), 10);
  EXPECT_FALSE(up.WayOf(FaceAt(block, {50, 30, 0})));
}

TEST_F(Expectations, KeepVolumesApartAndWhole) {
  // Removes the middle from x = 40 to 60 and overlaps the other sides by 1, so that two pieces
  // stand apart.
  ZavBody* halves = Cut(block, Block({40, -1, -1}, {60, 61, 41}));
  EXPECT_FALSE(Holds({}, block, halves));
  EXPECT_TRUE(Holds({.mayCut = true}, block, halves));

  ZavBody *left = Block({0, 0, 0}, {20, 30, 40}), *right = Block({20, 0, 0}, {55, 30, 40});
  ZavBody* two = Glued({left, right});
  EXPECT_TRUE(Holds({}, two, Glued({left, Block({20, 0, 0}, {60, 30, 40})})));
  EXPECT_FALSE(Holds({}, two, left)) << "one is gone";
  EXPECT_TRUE(Holds({.mayEmpty = true}, two, left));
  EXPECT_FALSE(Holds({}, two, Joined(left, right))) << "the wall is gone";
  EXPECT_TRUE(Holds({.mayJoin = true}, two, Joined(left, right)));
}

TEST_F(Expectations, MayLimitTheVolume) {
  Expectation expected;
  expected.volume = {200000, 250000};
  // Radius 10 leaves about 227434, within the limits; radius 20 leaves about 189735, below them.
  EXPECT_TRUE(Holds(expected, block, Drilled(block, {{50, 30, 10}})));
  EXPECT_FALSE(Holds(expected, block, Drilled(block, {{50, 30, 20}})));
}

}  // namespace
