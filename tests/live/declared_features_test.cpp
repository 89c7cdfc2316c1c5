// What users told a body about its features outlives live edits.

#include <gtest/gtest.h>

#include <functional>

#include "RecognisedScene.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavMathTransformation.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// Three bosses in a row on a block with two fillets.
class DeclaredFeatures : public testing::Test {
 protected:
  // The fillets of radius 5 run up the edge at x = 100, y = 0 and along the top edge at y = 0. The
  // bosses are cubes of 10 that begin at x = 10, 40 and 70, so one step of the row is 30; the
  // positions and volumes expected below count on that.
  DeclaredFeatures() {
    solid = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {50, 0, 40}}, 5);
    for (const double x : {10, 40, 70}) solid = scene.Joined(solid, scene.Block({x, 20, 40}, {x + 10, 30, 50}));
    Recognise();
  }
  // Makes body out of solid. Whoever assigns solid again has to call this afterwards, or the edits
  // go on with the earlier body.
  void Recognise() {
    const auto recogniser =
        ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, solid, ZavDRepBehavior::Patterns);
    EXPECT_EQ(recogniser->Run(), 0);
    body = recogniser->GetResult();
  }
  static auto PatternsOf(const ZavBody* of) {
    return ZavDRepNavigator(of->GetLiveBody()).GetCellManifoldPatternNavigators();
  }
  // The edge is looked up in body as it is at the time of the call, so a second bevel on top of a
  // first one needs the result assigned to body before.
  std::unique_ptr<ZavRiloShapeOperator> Bevel(const ZavMathPoint& edge, double size = 2) {
    return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body, ZavListPtrZavEdge{EdgeNear(body, edge)},
                                        {}, ZavDynChamfer_TwoLengths, size, size);
  }
  RecognisedScene scene;
  ZavBody *solid, *body;
};

}  // namespace

TEST_F(DeclaredFeatures, KeepTheirNamesAndStayAPattern) {
  const ZavJexDRepLabelUtilities names;
  ASSERT_EQ(PatternsOf(body).size(), 1u);
  // Both names are given before any edit exists. As body is not assigned again in this test, each
  // edit starts from the named body and not from the result of the edit before it.
  names.PushLabelRequest(body->GetLiveBody(), "Row", {PatternsOf(body)[0]->GetNetworkGroup()});
  names.PushLabelRequest(body->GetLiveBody(), "Round", {scene.FilletAt(body, {98.5, 1.5, 20})});

  const auto move = [&](const ZavMathPoint& at, const ZavMathVector& by) {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, ZavListPtrZavFace{FaceAt(body, at)},
                                              ZavMathTransformation(by));
  };
  const struct {
    const char* name;
    std::function<std::unique_ptr<ZavRiloShapeOperator>()> make;
  } edits[] = {
      {"side beside the fillet",
       [&] {
         return move({100, 30, 20}, {10, 0, 0});
       }},
      {"top under the bosses",
       [&] {
         return move({5, 50, 40}, {0, 0, 3});
       }},
      {"one boss",
       [&] {
         return move({45, 25, 50}, {0, 0, 3});
       }},
      {"the other fillet",
       [&] {
         return ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                               ZavListPtrZavFace{FaceAt(body, {50, 1.5, 38.5})});
       }},
      {"a new chamfer",
       [&] {
         return Bevel({50, 60, 40});
       }},
  };
  for (const auto& [name, make] : edits) {
    SCOPED_TRACE(name);
    const auto edit = make();
    edit->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(edit->Run(), 0);
    const ZavBody* result = edit->GetResult();
    ASSERT_EQ(PatternsOf(result).size(), 1u);
    // Pointers are compared: the name has to lead to the very group that the pattern of the result
    // uses, not just to one with equal faces.
    EXPECT_EQ(names.GetManifold("Row", {edit->GetResult()}), PatternsOf(result)[0]->GetNetworkGroup());
    const ZavManifold* round = names.GetManifold("Round", {edit->GetResult()});
    ASSERT_TRUE(round);
    EXPECT_TRUE(result->GetLiveBody()->Contains(round));
  }
}

TEST_F(DeclaredFeatures, WhatIsBuiltOnAllInstancesBelongsToThem) {
  const auto edit = Bevel({45, 20, 50});
  edit->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(edit->Run(), 0);
  // One bevel takes 2 * 2 / 2 * 10 = 20 off a boss. Only the edge of the middle boss was picked,
  // so 60 shows that all three got theirs.
  EXPECT_NEAR(Volume(body) - Volume(edit->GetResult()), 60, 0.01);
  const auto patterns = PatternsOf(edit->GetResult());
  ASSERT_EQ(patterns.size(), 1u);
  // Instances count from zero, and (75, 21, 49) is the middle of the new bevel on the third boss.
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(edit->GetResult(), {75, 21, 49})), 2);
}

// The faces between two bevels that run round the same corner look alike on all instances.
TEST_F(DeclaredFeatures, FacesThatComeBackBelongToTheSameInstanceAsBefore) {
  solid = scene.Filleted(solid, {{10, 20, 45}, {40, 20, 45}, {70, 20, 45}}, 1);
  Recognise();
  // The first point is the middle of the rounded corner of the first boss: 11 - 0.7071 = 10.2929.
  // That bevel leaves a radius of 0.6 at the top, so the second point is at 71 - 0.6 * 0.7071 =
  // 70.5757, now on the third boss.
  for (const ZavMathPoint& edge : {ZavMathPoint(10.2929, 20.2929, 50), ZavMathPoint(70.5757, 20.5757, 50)}) {
    const auto bevel = Bevel(edge, 0.4);
    bevel->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(bevel->Run(), 0);
    body = bevel->GetResult();
  }
  const auto wider = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                        ZavListPtrZavFace{FaceAt(body, {80, 26, 44})}, By(1, 0));
  wider->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(wider->Run(), 0);
  const auto patterns = PatternsOf(wider->GetResult());
  ASSERT_EQ(patterns.size(), 1u);
  for (const short instance : {0, 1, 2}) {
    ZavListPtrZavFace faces;
    patterns[0]->GetInstanceGroup(instance)->GetFaces(faces);
    EXPECT_GE(faces.Size(), 6);
    // Wider by 1, the first boss reaches from 10 to 21. Its middle is 15.5 and its half width 5.5,
    // so a face that had gone to a neighbour, 30 farther on, would be far out of range.
    for (const ZavFace* face : faces) EXPECT_NEAR(face->GetInnerPoint().GetX(), 15.5 + 30 * instance, 5.6);
  }
}

// On a plain solid nobody would take so flat a strip for one.
TEST_F(DeclaredFeatures, AFlatBevelStaysOneEditAfterEdit) {
  solid = scene.Block(100, 60, 40);
  Recognise();
  const auto bevel = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body,
                                                  ZavListPtrZavEdge{EdgeNear(body, {100, 30, 40})}, {},
                                                  ZavDynChamfer_TwoLengths, 3, 0.5);
  ASSERT_EQ(bevel->Run(), 0);
  body = bevel->GetResult();
  // The bevel takes 3 * 0.5 / 2 = 0.75 of the section along 60. Each move then adds 5 * 60 * 40 =
  // 12000, but only if the strip travels with the side unchanged.
  double volume = 240000 - 0.75 * 60;
  for (const double x : {100, 105, 110}) {
    EXPECT_NEAR(Volume(body), volume, 0.01) << x;
    const auto out = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                        ZavListPtrZavFace{FaceAt(body, {x, 30, 10})}, By(5, 0));
    ASSERT_EQ(out->Run(), 0) << out->GetLastErrorText();
    body = out->GetResult();
    volume += 12000;
  }
}
