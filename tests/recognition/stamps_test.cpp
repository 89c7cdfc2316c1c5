/*
 * Checks how stamps are recognised on described bodies, found from a single top face, built from
 * loose top faces, and moved or erased as one. Most bodies are a block with a leaning pad, and
 * StampsOn reads the stamp groups from the live body of a result. The general description makes
 * such groups only while the switch GetAdvancedStampLevel is 1, so the switch has to be set before
 * the body is described. Volumes and face counts are worked out from the measures of the bodies.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "Recognised.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavJexLocalAdvancedStampRecognizerOpe.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPersistentUtilities.h"
#include "ZavRecognizers.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynProjectPilot.h"

static ZavBody* Pad(Scene& scene) {
  // The four picks are the sides at half height; {1, 1, 40} is the block's top, on which they
  // hinge. The foot stays 40 by 30 while the top gets smaller.
  return Leaned(scene, scene.Joined(scene.Block(100, 60, 40), scene.Block({30, 15, 40}, {70, 45, 50})),
                {{30, 30, 45}, {70, 30, 45}, {50, 15, 45}, {50, 45, 45}}, {1, 1, 40}, 10);
}

static ZavListPtrZavCellManifoldGroup StampsOn(const ZavBody* body) {
  ZavListPtrZavCellManifoldGroup stamps;
  body->GetLiveBody()->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer(),
                                             nullptr, stamps);
  return stamps;
}

TEST(Stamps, AreRecognisedWhereTheSwitchAsksForThem) {
  Scene scene;
  ZavBody* pad = Pad(scene);
  for (const int level : {0, 1}) {
    // Lasts for one pass of the loop, so the level of one pass does not reach into the next.
    const ZavScopedSwitch asked = ZavScopedSwitch::Named("GetAdvancedStampLevel", level);
    const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, pad, ZavDRepBehavior::General);
    ASSERT_EQ(op->Run(), 0);
    const ZavListPtrZavCellManifoldGroup stamps = StampsOn(op->GetResult());
    // There is one pad, so the number of stamps equals the level: none at 0, one at 1.
    ASSERT_EQ(stamps.Size(), level);
    ZavListPtrZavFace faces;
    if (level) stamps[1]->GetFaces(faces);
    // The top and four sides. The face of the block around the pad is not part of the stamp.
    EXPECT_EQ(faces.Size(), level ? 5 : 0);
    EXPECT_EQ(faces.Contains(FaceAt(op->GetResult(), {50, 30, 50})), level == 1);
  }
}

TEST(Stamps, AWholeBodyIsNone) {
  Scene scene;
  const ZavScopedSwitch asked = ZavScopedSwitch::Named("GetAdvancedStampLevel", 1);
  ZavBody* wedge =
      Leaned(scene, scene.Block(100, 60, 40), {{100, 30, 20}, {0, 30, 20}, {50, 0, 20}, {50, 60, 20}}, {50, 30, 0}, 10);
  const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, wedge, ZavDRepBehavior::General);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(StampsOn(op->GetResult()).IsEmpty());
}

TEST(Stamps, AreFoundFromTheirTopAloneAndAgainFromARecord) {
  Scene scene;
  const ZavScopedSwitch stamps = ZavScopedSwitch::Named("GetAdvancedStampLevel", 1);
  ZavBody* body = Recognised(scene, Pad(scene), ZavDRepBehavior::General);
  ASSERT_NE(body, nullptr);
  // The top of the pad, and the underside of the block, from which no stamp can be found.
  for (const double z : {50, 0}) {
    const auto op = ZavCreateJexLocalAdvancedStampRecognizerOpe(
        &scene.factory, &scene.topData, body, body->GetLiveBody()->GetCellManifold(FaceAt(body, {50, 30, z})));
    ZavMathStream out;
    ASSERT_TRUE(ZavSaveHoxReplay(*op, out));
    EXPECT_EQ(op->Run(), z == 50 ? 0 : 1);
    ZavMathStream in(out.GetBytes());
    const auto again = ZavRebindOnLoadHoxReplay(in);
    ASSERT_TRUE(again);
    // A refusal has to come back from the record as well as a success.
    EXPECT_EQ(again->GetReplayDefinition()->Run(), z == 50 ? 0 : 1);
  }
}

TEST(Stamps, MayRunOutInRounds) {
  Scene scene;
  const std::vector<EdgeAt> foot{{30, 30, 40}, {70, 30, 40}, {50, 15, 40}, {50, 45, 40}};
  // The corners of the foot are at {30, 15} and the like. Half way up they have moved in by 5 *
  // tan(10°) = 0.88, so these points lie next to the leaning edges.
  const std::vector<EdgeAt> uprights{{31, 16, 45}, {69, 16, 45}, {31, 44, 45}, {69, 44, 45}};
  // The uprights come first: after that the rim of the top runs around the corners without a kink
  // when its round is made.
  const ZavBody* pressed = scene.Filleted(scene.Filleted(Pad(scene), uprights, 4), {EdgeAt{50, 17, 50}}, 1);
  // The cast gives both entries one type, without which the list could not be deduced.
  for (const ZavBody* pad : {static_cast<const ZavBody*>(Pad(scene)), pressed}) {
    SCOPED_TRACE(FaceCount(pad));
    const auto described = ZavCreateAdvancedBRepToDRepOperator(
        &scene.factory, &scene.topData, scene.Filleted(pad, foot, 2), ZavDRepBehavior::DirectEditing);
    // Has to be added before the run, which is when the agents are used.
    described->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
    ASSERT_EQ(described->Run(), 0);
    ZavBody* body = described->GetResult();
    const auto op = ZavCreateJexLocalAdvancedStampRecognizerOpe(
        &scene.factory, &scene.topData, body, body->GetLiveBody()->GetCellManifold(FaceAt(body, {50, 30, 50})));
    ASSERT_EQ(op->Run(), 0);
    // The four flat sides, also when the corners between them are rounded.
    EXPECT_EQ(op->GetResultAdvancedStampLiveData()->drafts.Size(), 4);
    // Rounds of 2 lie between the sides and the block here, and no support is listed.
    EXPECT_TRUE(op->GetResultAdvancedStampLiveData()->support.IsEmpty());
  }
}

TEST(Stamps, OfATopInTwoPiecesAreTwo) {
  Scene scene;
  const ZavBody* blocks = scene.Joined(scene.Block(40, 30, 5), scene.Block({100, 0, 0}, {140, 30, 5}));
  ZavBody* tops = ZavPersistentUtilities(&scene.factory, &scene.configuration)
                      .CreateBodyFromCellPack({FaceAt(blocks, {20, 15, 5}), FaceAt(blocks, {120, 15, 5})});
  // With an angle of 0.1 and a height of 8 each stamp spreads by 8 * tan(0.1) = 0.8. The tops are
  // 60 apart, so the two cannot meet.
  const auto op = ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, tops, {{0, 0, 1}, 0.1, 8, 0});
  ASSERT_EQ(op->Run(), 0);
  ASSERT_EQ(StampsOn(op->GetResult()).Size(), 2);
  for (const ZavCellManifoldGroup* stamp : StampsOn(op->GetResult())) {
    ZavListPtrZavFace faces;
    stamp->GetFaces(faces);
    EXPECT_EQ(faces.Size(), 5);
  }
}

TEST(Stamps, AreBuiltFromTheirTop) {
  Scene scene;
  const ZavBody* block = scene.Block(40, 30, 5);
  ZavBody* top =
      ZavPersistentUtilities(&scene.factory, &scene.configuration).CreateBodyFromCellPack({FaceAt(block, {20, 15, 5})});
  const double slope = std::tan(10 * ZavDegreeToRadian);
  // The section at a depth below the top: both measures grow by the slope on two sides, so 4 below
  // it is 41.41 by 31.41.
  const auto area = [&](double below) { return (40 + 2 * below * slope) * (30 + 2 * below * slope); };
  const auto op = ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, top,
                                                     {{0, 0, 1}, 10 * ZavDegreeToRadian, 8, 0});
  ASSERT_EQ(op->Run(), 0);
  // Height / 6 * (top + 4 * middle + bottom) is exact here, because the section is quadratic in
  // the depth: 8 / 6 * (1200 + 4 * 1300.7 + 1405.4), about 10411. The sixth face is the underside,
  // which the stamp leaves out.
  EXPECT_TRUE(IsSolid(op->GetResult(), 8.0 / 6 * (area(0) + 4 * area(4) + area(8)), 6));
  ASSERT_EQ(StampsOn(op->GetResult()).Size(), 1);
  ZavListPtrZavFace faces;
  StampsOn(op->GetResult())[1]->GetFaces(faces);
  EXPECT_EQ(faces.Size(), 5);

  const auto rounded = ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, top, 1, true, {0, 0, 1},
                                                          10 * ZavDegreeToRadian, 8);
  // Set before both the dump and the run: the dump must tell of it, and the run must then build
  // the shape without declaring a stamp.
  rounded->SetNoDRepCreation();
  ZavHoxOutput text;
  rounded->Dump(text);
  EXPECT_NE(text.GetText().find("AdvancedStamp DRep creation mode : NO\n"), std::string::npos);
  ASSERT_EQ(rounded->Run(), 0);
  EXPECT_GT(FaceCount(rounded->GetResult()), 9);
  EXPECT_TRUE(IsValid(rounded->GetResult()));
  EXPECT_TRUE(StampsOn(rounded->GetResult()).IsEmpty());
}

TEST(Stamps, MoveAndVanishAsAWhole) {
  Scene scene;
  const ZavScopedSwitch asked = ZavScopedSwitch::Named("GetAdvancedStampLevel", 1);
  ZavBody* body = Recognised(scene, Pad(scene), ZavDRepBehavior::General);
  ASSERT_NE(body, nullptr);
  ASSERT_EQ(StampsOn(body).Size(), 1);
  ZavListPtrZavFace faces;
  StampsOn(body)[1]->GetFaces(faces);
  const auto moved = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, By(-15, 5));
  ASSERT_EQ(moved->Run(), 0) << moved->GetLastErrorText();
  // The pad goes from x = 30..70 to 15..55 and from y = 15..45 to 20..50, so it still stands
  // wholly on the block. The volume stays, and so do the 5 + 6 faces.
  EXPECT_TRUE(IsSolid(moved->GetResult(), Volume(body), 11));
  EXPECT_EQ(moved->GetLastWarningText(), "");
  // Starts again from the body as it was and not from the moved one, so the same faces can be
  // used.
  const auto erased = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, faces);
  ASSERT_EQ(erased->Run(), 0) << erased->GetLastErrorText();
  // What is left is the plain block, 100 * 60 * 40, with its hole closed.
  EXPECT_TRUE(IsSolid(erased->GetResult(), 240000, 6));
}
