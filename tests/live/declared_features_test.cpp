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
  DeclaredFeatures() {
    ZavBody* solid = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {50, 0, 40}}, 5);
    for (const double x : {10, 40, 70}) solid = scene.Joined(solid, scene.Block({x, 20, 40}, {x + 10, 30, 50}));
    const auto recogniser =
        ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, solid, ZavDRepBehavior::Patterns);
    EXPECT_EQ(recogniser->Run(), 0);
    body = recogniser->GetResult();
  }
  static auto PatternsOf(const ZavBody* of) {
    return ZavDRepNavigator(of->GetLiveBody()).GetCellManifoldPatternNavigators();
  }
  std::unique_ptr<ZavRiloShapeOperator> Bevel(const ZavMathPoint& edge) {
    return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body, ZavListPtrZavEdge{EdgeNear(body, edge)},
                                        {}, ZavDynChamfer_TwoLengths, 2, 2);
  }
  RecognisedScene scene;
  ZavBody* body;
};

}  // namespace

TEST_F(DeclaredFeatures, KeepTheirNamesAndStayAPattern) {
  const ZavJexDRepLabelUtilities names;
  ASSERT_EQ(PatternsOf(body).size(), 1u);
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
  EXPECT_NEAR(Volume(body) - Volume(edit->GetResult()), 60, 0.01);
  const auto patterns = PatternsOf(edit->GetResult());
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(edit->GetResult(), {75, 21, 49})), 2);
}
