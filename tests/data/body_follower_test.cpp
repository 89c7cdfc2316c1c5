/*
 * Follows one name request through a body follower: refused before Unify, then set and removed on
 * the fillet of the result while the input block keeps none. As the checks show, the call returns
 * true when it could not do what was asked.
 */
#include <gtest/gtest.h>

#include "Receiver.h"
#include "RecognisedScene.h"
#include "ZavDRepLabelRequest.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavManifoldParameter.h"
#include "ZavfynBodyFollower.h"

TEST(BodyFollower, NamesReachTheResultAndNotTheInput) {
  RecognisedScene scene;
  ZavBody* block = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  Receiver op(scene, block);
  ZavfynModifyFaceContext context(op);
  auto& follower = *new ZavfynBodyFollower(op.GetInputPersistentBody(), &context);
  follower.CutPersistBodyToOneDomainBodyList_V2(true);
  follower.GetParts()[0].output = op.GetInputPersistentBody();
  EXPECT_TRUE(follower.ApplyDRepLabelRequests(nullptr, {}, 1)) << "there is no result yet";
  ASSERT_EQ(follower.Unify(), 0);

  // The middle of the fillet of radius 5, whose axis runs at y 5 and z 35: at 45 degrees that is
  // about y 1.46 and z 38.54.
  const ZavMathPoint round{50, 5 - 5 * std::sqrt(0.5), 35 + 5 * std::sqrt(0.5)};
  ZavBody* result = follower.GetUnifyResult()->GetBody();
  ZavDRepLabelRequest radius(block, scene.FilletAt(block, round), "Rim", ZavManifoldParameter::FilletRadius);
  ZavDRepLabelRequest elsewhere(scene.Block(1, 1, 1), scene.FilletAt(block, round), "Other");
  const ZavJexDRepLabelUtilities labels;
  const auto nameIn = [&](ZavBody* body) {
    return labels.GetDRepName(body->GetLiveBody(), scene.FilletAt(body, round));
  };
  // The request for another body and the null one are passed over without spoiling the first.
  EXPECT_FALSE(follower.ApplyDRepLabelRequests(nullptr, {&radius, &elsewhere, nullptr}, 1));
  EXPECT_EQ(nameIn(result), "Rim");
  EXPECT_EQ(nameIn(block), "");
  // The last argument chooses: 1 sets the name, 0 takes it away.
  EXPECT_FALSE(follower.ApplyDRepLabelRequests(nullptr, {&radius}, 0));
  EXPECT_EQ(nameIn(result), "");
  EXPECT_TRUE(follower.ApplyDRepLabelRequests(nullptr, {&radius}, 0)) << "it had none any more";
  ZavDRepLabelRequest nothing(block, nullptr, "Nothing");
  EXPECT_THROW(follower.ApplyDRepLabelRequests(nullptr, {&nothing}, 1), ZavError);
}
