/*
 * Picks faces of small solids by a point on them and counts how far a selection spreads in each
 * propagation mode. The helper expects the call to succeed and returns the size, so each check
 * compares one number.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavRiloShapeSelectFaces.h"

using Mode = ZavRiloShapeSelectFacePropagateMode;

static int Selected(const ZavBody* body, const ZavListPtrZavFace& faces, Mode mode,
                    const ZavListPtrZavFace* limits = nullptr) {
  ZavListPtrZavFace selected;
  EXPECT_EQ(ZavRiloShapeSelectFaces(body, faces, mode, selected, limits), S_OK);
  return selected.Size();
}

TEST(SelectFaces, SpreadsOverWholeFeatures) {
  Scene scene;
  const ZavBody* plate =
      scene.Joined(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}}), scene.Block({60, 20, 10}, {80, 40, 20}));
  ZavFace *hole = FaceAt(plate, {20, 30, 5}), *boss = FaceAt(plate, {70, 30, 20}), *side = FaceAt(plate, {0, 30, 5});
  // The wall of the bore is two faces on one cylinder, so the picked half brings the other.
  EXPECT_EQ(Selected(plate, {hole}, Mode::SameSurface), 2);
  EXPECT_EQ(Selected(plate, {hole}, Mode::Depression), 2) << "the hole, up to its rims";
  EXPECT_EQ(Selected(plate, {boss}, Mode::Protrusion), 5) << "the boss, up to its foot";
  EXPECT_EQ(Selected(plate, {hole}, Mode::Protrusion), FaceCount(plate) - 5) << "all but the boss";
  EXPECT_EQ(Selected(plate, {side}, Mode::Tangent), 1);
  // With one of the boss's four sides as a limit, 5 faces become 4.
  const ZavListPtrZavFace limits{FaceAt(plate, {60, 30, 15})};
  EXPECT_EQ(Selected(plate, {boss}, Mode::Protrusion, &limits), 4);
}

TEST(SelectFaces, FindsWhatGoesWithItsNeighbours) {
  Scene scene;
  const ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5);
  // The points lie about 0.66 outside the rounds: 4 · √2 = 5.66 from the axis against a radius of
  // 5. FaceAt must still pick the round there.
  const ZavListPtrZavFace bones{FaceAt(round, {50, 1, 39}), FaceAt(round, {1, 30, 39}), FaceAt(round, {1, 1, 20})};
  EXPECT_EQ(Selected(round, bones, Mode::Joints), 4) << "their common corner";
  EXPECT_EQ(Selected(round, {bones[1]}, Mode::Joints), 1);
  EXPECT_EQ(Selected(round, bones, Mode::Tangent), FaceCount(round) - 3) << "three sharp-edged sides are not reached";
}
