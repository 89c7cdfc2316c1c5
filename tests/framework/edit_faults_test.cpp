// Which of two results of an edit is the better one.

#include <gtest/gtest.h>

#include "EditTry.h"
#include "Solids.h"

namespace {

TEST(EditFaults, OneChangedSizeIsNoWorseThanSeveralLostRounds) {
  Scene scene;
  ZavListPtrZavFace faces;
  scene.Block(10, 10, 10)->GetAllFaces(faces);
  EditFaults resized, lost, both;
  resized.resized = {faces[1]};
  lost.lost = faces;
  both.resized = both.lost = {faces[1]};
  EXPECT_TRUE(resized.AreLessThan(lost));
  EXPECT_FALSE(lost.AreLessThan(resized));
  EXPECT_TRUE(resized.AreLessThan(both));
  EXPECT_TRUE(both.AreLessThan(lost));
}

}  // namespace
