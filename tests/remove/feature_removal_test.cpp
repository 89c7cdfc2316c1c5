#include "Solids.h"
#include "ZavError.h"
#include "ZavExtHoxReplay.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavfynTrace.h"

#include <gtest/gtest.h>

namespace {

class FeatureRemoval : public testing::Test {
 protected:
  ZavPersistentBody* Described(ZavBody* body) {
    infra.SetDRepBehavior(&scene.behavior);
    ZavPersistentBody* input = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    return input;
  }
  ZavListPtrZavPersistentFace FaceOf(ZavPersistentBody* body, const ZavMathPoint& at) {
    ZavListPtrZavPersistentFace faces;
    infra.GetListOfPersistentFacesInContainer({FaceAt(body->GetBody(), at)}, body, faces);
    return faces;
  }
  ZavRiloInfra::Followers Followers(int numOperatorId) {
    ZavRiloInfra::Followers followers;
    infra.GetAllFollowerList(numOperatorId, followers);
    return followers;
  }
  Scene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
};

}  // namespace

TEST_F(FeatureRemoval, RibbonsAroundAPickedFaceComeOffInOrder) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint picked;
    std::vector<double> radii;  // of the fillets, in the order in which they come off; 0 for a chamfer
    int filletPasses;
  } cases[] = {
      {"one fillet", scene.Filleted(block, {{100, 0, 20}}, 5), {100, 30, 20}, {5}, 1},
      {"the fillet itself", scene.Filleted(block, {{100, 0, 20}}, 5), {98.5355, 1.4645, 20}, {5}, 1},
      {"corner with joint", scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5), {50, 30, 40}, {5, 5, 5}, 1},
      {"a chain over an earlier fillet", scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3), {50, 0, 20}, {3, 10}, 2},
      {"chamfer", scene.Chamfered(block, {{50, 0, 40}}, 5), {50, 30, 40}, {0}, 0},
      {"nothing there", scene.Filleted(block, {{100, 0, 20}}, 5), {0, 30, 20}, {}, 0},
  };
  int number = 0;
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavPersistentBody* input = Described(each.body);
    ZavHoxOutput trace;
    const ZavScopedTrace listen(trace);
    ZavPersistentBody* bared = infra.RemoveFeature(input, FaceOf(input, each.picked), ZavfynRemoveFeatureSettings(++number));
    ASSERT_TRUE(bared);
    const ZavRiloInfra::Followers followers = Followers(number);
    std::vector<double> radii;
    for (ZavRiloContextualFeatureFollower* follower : followers) {
      ASSERT_TRUE(follower->GetAsBoneFollower());
      const ZavBoneFillet* fillet = follower->GetAsBoneFollower()->GetContextualManifold()->GetAsBoneFillet();
      radii.push_back(fillet ? fillet->GetRadius() : 0);
      EXPECT_FALSE(follower->GetAsBoneFollower()->GetEdgesToFillet().IsEmpty());
    }
    EXPECT_EQ(radii.size(), each.radii.size());
    for (size_t i = 0; i < std::min(radii.size(), each.radii.size()); ++i) EXPECT_NEAR(radii[i], each.radii[i], 1e-6) << i;
    if (each.radii.empty()) {
      EXPECT_EQ(bared, input);
      continue;
    }
    EXPECT_NEAR(Volume(bared->GetBody()), 240000, 0.01);
    EXPECT_EQ(FaceCount(bared->GetBody()), 6);
    EXPECT_TRUE(IsValid(bared->GetBody()));
    EXPECT_NE(trace.GetText().find("RemoveFeature Nb Fillet Pass   : " + std::to_string(each.filletPasses)), std::string::npos)
        << trace.GetText();
  }
}
