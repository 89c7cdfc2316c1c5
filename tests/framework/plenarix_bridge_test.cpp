/*
 * Checks a bridge that removes faces from a body and groups its cell manifolds into patterns. The
 * fixture describes a plate with three holes, and the tests pick a hole by its position and hand
 * its faces or manifolds to the bridge. Group calls change the plate's own live body, while
 * removing faces gives a separate result. A changed group is replaced by a new one, so a caller
 * must follow the journal to the group that is valid now.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCellManifoldGroupOperator.h"
#include "ZavLiveBody.h"
#include "ZavPlenarixBridgeImpl.h"
#include "ZavRiloInfra.h"

namespace {

class Bridge : public testing::Test {
 protected:
  // The members are ready when this body runs, so plate exists. The manifolds must be created here
  // because HoleAt and Groups read them from the live body.
  Bridge() {
    ZavPersistentBody* described = infra.AppendInputBody(plate);
    infra.CreateManifolds(described, nullptr, nullptr);
  }
  ZavListPtrZavCellManifold HoleAt(double x) {
    // The point lies on the wall of the hole, one radius from its axis: the hole at x = 25 is
    // found at (30, 30, 5).
    return {plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {x + 5, 30, 5}))};
  }
  ZavListPtrZavCellManifoldGroup Groups(const ZavBody* body) {
    ZavListPtrZavCellManifoldGroup groups;
    body->GetLiveBody()->GetCellManifoldGroups(groups);
    return groups;
  }
  ZavCellManifoldGroup* NewGroup(const ZavListPtrZavCellManifold& manifolds,
                                 const ZavListPtrZavCellManifoldGroup& children = {}) {
    ZavCellManifoldGroup* group = nullptr;
    EXPECT_EQ(bridge.RunGroupOperator_CreatePatternGroup(plate, manifolds, children, group), S_OK);
    return group;
  }

  Scene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {50, 30, 5}, {75, 30, 5}});
  ZavPlenarixBridgeImpl bridge{&scene.configuration};
};

}  // namespace

TEST_F(Bridge, RemovesFacesOrLeavesEverythingAsItWas) {
  ZavListPtrZavFace hole;
  HoleAt(25)[1]->GetFaces(hole);
  ZavBody* result = nullptr;
  ZavHoxJournalList journal;
  ASSERT_EQ(bridge.RunRemoveFace(plate, hole, result, &journal), S_OK);
  // The plate without holes holds 100 * 60 * 10 = 60000. One hole is closed, and each of the other
  // two takes pi * 25 * 10 = 785.398163.
  EXPECT_NEAR(Volume(result), 60000 - 2 * 785.398163, 0.01);
  EXPECT_FALSE(journal.IsEmpty());

  ZavBody* same = nullptr;
  ZavBody* other = scene.Block(10, 10, 10);
  EXPECT_EQ(bridge.RunRemoveFace(other, hole, same, nullptr), S_OK);
  EXPECT_EQ(same, other) << "faces of another body do not count";
  EXPECT_EQ(bridge.RunRemoveFace(other, {FaceAt(other, {5, 5, 10})}, result, nullptr), E_FAIL)
      << "its neighbours are parallel";
  EXPECT_EQ(bridge.RunRemoveFacesInShell(other, {FaceAt(other, {5, 5, 10})}, result, nullptr), E_FAIL)
      << "a volume has no border";
}

TEST_F(Bridge, GroupsFollowWhatHappensInsideThem) {
  ZavCellManifoldGroup* first = NewGroup(HoleAt(25));
  ZavCellManifoldGroup* second = NewGroup(HoleAt(50));
  ZavCellManifoldGroup* pattern = NewGroup({}, {first, second});
  ZavHoxJournalList journal;
  ASSERT_EQ(bridge.RunGroupOperator_AddCMInPatternGroup(plate, second, HoleAt(75), &journal), S_OK);
  ZavListPtrZavGeometry lasts;
  // Adding to the child also replaced its parent, so the old pattern pointer leads to the new one
  // only through the journal.
  journal.FindLasts(pattern, lasts);
  ASSERT_EQ(lasts.Size(), 1);
  ZavCellManifoldGroup* now = ZavCast<ZavCellManifoldGroup>(lasts[1]);
  EXPECT_TRUE(now->Contains(HoleAt(75)[1]));
  EXPECT_EQ(Groups(plate).Size(), 3);
  EXPECT_EQ(bridge.RunGroupOperator_DeletePatternGroup(plate, pattern, nullptr), E_FAIL) << "that one was replaced";

  const auto op = ZavCreateCellManifoldGroupOperator(&scene.factory, &scene.topData, plate, now->GetLayer());
  op->RemoveGroup({now});
  ASSERT_EQ(op->Run(), 0);
  // The operator edits a copy and takes out just the named group: its result keeps the two
  // children, while the plate still has all three groups.
  EXPECT_EQ(Groups(op->GetResult()).Size(), 2);
  EXPECT_TRUE(op->GetResult()->Contains(FaceAt(plate, {30, 30, 5}))) << "the copy shares its faces";
  EXPECT_EQ(Groups(plate).Size(), 3);

  // Unlike the operator above, the bridge works on the plate itself, and the children go together
  // with the pattern: from three groups to none.
  ASSERT_EQ(bridge.RunGroupOperator_DeletePatternGroup(plate, now, nullptr), S_OK);
  EXPECT_TRUE(Groups(plate).IsEmpty());
}
