#include "Solids.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyChecker.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloKeepTopFollower.h"

#include <gtest/gtest.h>

namespace {

class Agent : public ZavDeclarativeManifoldAgent {
 public:
  explicit Agent(int priority) : _Priority(priority) {}
  HRESULT CreateImageManifolds() override { return S_OK; }
  int GetPriority() const override { return _Priority; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return std::make_unique<Agent>(_Priority); }

 private:
  int _Priority;
};

class LiveInfra : public testing::Test {
 protected:
  void Remember(std::unique_ptr<ZavRiloContextualFeatureFollower> follower, int numOperatorId) {
    follower->SetNumOperatorIdForFollowers(numOperatorId);
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
    followers.push_back(std::move(follower));
    infra.AddContextualFeatureFollowers(std::move(followers));
  }
  Scene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
};

}  // namespace

TEST_F(LiveInfra, HoldsOneAgentForEachPriority) {
  std::unique_ptr<ZavDeclarativeManifoldAgent> first = std::make_unique<Agent>(21), second = std::make_unique<Agent>(21);
  const ZavDeclarativeManifoldAgent* held = first.get();
  EXPECT_EQ(infra.AddAgent(std::move(first)), S_OK);
  EXPECT_EQ(infra.AddAgent(std::move(second)), E_FAIL);
  ASSERT_TRUE(second) << "a refused agent stays the caller's";
  EXPECT_EQ(infra.ReplaceAgent(second.get(), std::make_unique<Agent>(21)), E_FAIL) << "not held";
  EXPECT_EQ(infra.ReplaceAgent(held, std::make_unique<Agent>(22)), E_FAIL) << "another priority";
  EXPECT_EQ(infra.ReplaceAgent(held, std::move(second)), S_OK);
}

TEST_F(LiveInfra, RemembersFeaturesUnderTheOperatorThatTookThemOff) {
  ZavPersistentBody* body = infra.AppendInputBody(scene.Block(10, 10, 10));
  infra.SetMorvanexMode(true);
  Remember(std::make_unique<ZavRiloDraftFollower>(nullptr, body, &infra), 1);
  Remember(std::make_unique<ZavRiloDraftFollower>(nullptr, body, &infra), 2);
  Remember(std::make_unique<ZavRiloKeepTopFollower>(nullptr, body, &infra, ZavListPtrZavPersistentFace{}), 1);
  Remember(std::make_unique<ZavRiloContextualFeatureFollower>(body, &infra), 1);  // of no kind that comes back

  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(1, followers);
  EXPECT_EQ(followers.Size(), 1) << "tops that are kept do not count";
  infra.GetContextualFeatureFollowers(followers);
  EXPECT_EQ(followers.Size(), 3);
  infra.CleanFollowersForOperator(1);
  infra.GetContextualFeatureFollowers(followers);
  ASSERT_EQ(followers.Size(), 1) << "none that is gone";
  EXPECT_EQ(followers[1]->GetNumOperatorIdForFollowers(), 2);
}

TEST_F(LiveInfra, TakesPersistentBodiesOnlyWithARepresentation) {
  ZavBody* block = scene.Block(10, 10, 10);
  ZavRiloInfra other(scene.factory, &scene.configuration);
  ZavPersistentBody* body = other.AppendInputBody(block);
  EXPECT_FALSE(infra.AppendInputPersistentBody(body));
  ASSERT_EQ(other.CreateManifolds(body, nullptr, nullptr), S_OK);
  EXPECT_TRUE(infra.AppendInputPersistentBody(body));
}

TEST_F(LiveInfra, BlamesAnEditOnlyForItsOwnFaults) {
  const auto withHoleInItsRepresentation = [&] {
    ZavBody* block = scene.Block(10, 10, 10);
    block->SetLiveBody(std::make_unique<ZavLiveBody>(block));
    return block;
  };
  const ZavLiveBody* broken = withHoleInItsRepresentation()->GetLiveBody();
  EXPECT_EQ(infra.CheckLiveBodyIfRequested(broken), ZavLiveBodyChecker::FaceWithoutManifold);
  infra.AppendInputBody(withHoleInItsRepresentation());
  EXPECT_EQ(infra.CheckLiveBodyIfRequested(broken), 0);
}
