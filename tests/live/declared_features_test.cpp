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

// Three bosses in a row on a block with two fillets.
TEST(DeclaredFeatures, KeepTheirNamesAndStayAPattern) {
  RecognisedScene scene;
  ZavBody* solid = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {50, 0, 40}}, 5);
  for (const double x : {10, 40, 70}) solid = scene.Joined(solid, scene.Block({x, 20, 40}, {x + 10, 30, 50}));
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, solid, ZavDRepBehavior::Patterns);
  ASSERT_EQ(recogniser->Run(), 0);
  ZavBody* body = recogniser->GetResult();
  const auto patternsOf = [](const ZavBody* of) {
    return ZavDRepNavigator(of->GetLiveBody()).GetCellManifoldPatternNavigators();
  };
  const ZavJexDRepLabelUtilities names;
  ASSERT_EQ(patternsOf(body).size(), 1u);
  names.PushLabelRequest(body->GetLiveBody(), "Row", {patternsOf(body)[0]->GetNetworkGroup()});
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
         return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, body,
                                             ZavListPtrZavEdge{EdgeNear(body, {50, 60, 40})}, {},
                                             ZavDynChamfer_TwoLengths, 2, 2);
       }},
  };
  for (const auto& [name, make] : edits) {
    SCOPED_TRACE(name);
    const auto edit = make();
    edit->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(edit->Run(), 0);
    const ZavBody* result = edit->GetResult();
    ASSERT_EQ(patternsOf(result).size(), 1u);
    EXPECT_EQ(names.GetManifold("Row", {edit->GetResult()}), patternsOf(result)[0]->GetNetworkGroup());
    const ZavManifold* round = names.GetManifold("Round", {edit->GetResult()});
    ASSERT_TRUE(round);
    EXPECT_TRUE(result->GetLiveBody()->Contains(round));
  }
}
