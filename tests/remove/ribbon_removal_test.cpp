#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveSpecificRibbonsOpe.h"

namespace {

class RibbonRemoval : public testing::Test {
 protected:
  ZavPersistentBody* Described(ZavBody* body) {
    ZavPersistentBody* input = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    return input;
  }
  // All fillets and corners, or all chamfers.
  static ZavListPtrZavDeclarativeManifold RibbonsOf(const ZavPersistentBody* body) {
    ZavListPtrZavDeclarativeManifold all, ribbons;
    body->GetBody()->GetLiveBody()->GetDeclarativeManifolds(all);
    for (ZavDeclarativeManifold* each : all)
      if (each->GetAsBoneFillet() || each->GetAsJointFillet() || each->GetAsBoneChamfer()) ribbons.Append(each);
    return ribbons;
  }
  std::unique_ptr<ZavRiloRemoveSpecificRibbonsOpe> RemoverOf(ZavPersistentBody* body) {
    const ZavListPtrZavDeclarativeManifold ribbons = RibbonsOf(body);
    if (ribbons.Size() > 0 && ribbons[1]->GetAsBoneChamfer())
      return ZavCreateRiloRemoveChamferOpe(&scene.factory, &scene.topData, body, ribbons, &infra, 7);
    return ZavCreateRiloRemoveFilletOpe(&scene.factory, &scene.topData, body, ribbons, &infra, 7);
  }
  ZavListPtrZavEdge EdgesOf(const ZavRiloContextualFeatureFollower& follower, ZavPersistentBody* body) {
    ZavListPtrZavEdge edges;
    infra.GetListOfPersistentEdgesRepresentation(
        const_cast<ZavRiloContextualFeatureFollower&>(follower).GetAsBoneFollower()->GetEdgesToFillet(), body, edges);
    return edges;
  }
  Scene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
};

}  // namespace

TEST_F(RibbonRemoval, LeavesTheSharpBodyAndRemembersEachEdge) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavBody* body;
    double volume;
    int faces;
    std::vector<EdgeAt> edges;
  } cases[] = {
      {"one fillet", scene.Filleted(block, {{50, 0, 40}}, 5), 240000, 6, {{50, 0, 40}}},
      {"corner",
       scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5),
       240000,
       6,
       {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}},
      {"chamfer", scene.Chamfered(block, {{50, 0, 40}}, 5), 240000, 6, {{50, 0, 40}}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavPersistentBody* input = Described(each.body);
    const auto remover = RemoverOf(input);
    ASSERT_EQ(remover->Run(), 0);
    ZavPersistentBody* result = remover->GetResultPersistentBody();
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result->GetBody()), each.volume, 0.001);
    EXPECT_EQ(FaceCount(result->GetBody()), each.faces);
    const ZavRiloFeatureFollowers followers = remover->TakeFeatureFollowers();
    ASSERT_EQ(followers.size(), each.edges.size());
    ZavListPtrZavEdge expected, found;
    for (const EdgeAt& at : each.edges) expected.Append(EdgeNear(result->GetBody(), {at.x, at.y, at.z}));
    for (const auto& follower : followers) {
      EXPECT_EQ(follower->GetNumOperatorIdForFollowers(), 7);
      EXPECT_EQ(EdgesOf(*follower, result).Size(), 1);
      found.Append(EdgesOf(*follower, result));
    }
    EXPECT_TRUE(found.IsSameSet(expected));
  }
}
