/*
 * Follows features and groups through the infra as bodies are copied, transformed and edited. A
 * body is appended first, which gives the persistent body that later calls work on;
 * CreateManifolds then describes it, and for a copy it is also given the bodies the copy came
 * from. Features taken off on the way are kept as followers under the number of an operator, from
 * where they can be listed or cleaned. The tests share this infra through the fixture and add a
 * second one where a body has to come from elsewhere or an edit has to start anew.
 */
#include <gtest/gtest.h>

#include "Recognised.h"
#include "Solids.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldOffsetNavigator.h"
#include "ZavFilletManifoldCreatorInfraContext.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyChecker.h"
#include "ZavMathTransformation.h"
#include "ZavOffsetManifoldAttribute.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloDraftFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloKeepTopFollower.h"
#include "ZavRiloOffsetFollower.h"

namespace {

// Declares nothing and only carries a priority, which is all that the rules for adding and
// replacing agents look at here.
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
  // The number is set while the follower is still at hand, since it is moved away afterwards. The
  // vector is filled with push_back because an initializer list would have to copy the unique_ptr.
  void Remember(std::unique_ptr<ZavRiloContextualFeatureFollower> follower, int numOperatorId) {
    follower->SetNumOperatorIdForFollowers(numOperatorId);
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
    followers.push_back(std::move(follower));
    infra.AddContextualFeatureFollowers(std::move(followers));
  }
  // No journal and no origin are given, so the features are recognised from the shape alone.
  ZavPersistentBody* Described(ZavBody* body) {
    ZavPersistentBody* input = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    return input;
  }
  Scene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
};

// Gives the fillets in the order in which the live body lists its features. These lists count from
// 1, so the first fillet is at [1], and reading it requires that the list is not empty.
ZavListPtrZavDeclarativeManifold FilletsOf(const ZavPersistentBody* body) {
  ZavListPtrZavDeclarativeManifold all, fillets;
  body->GetBody()->GetLiveBody()->GetDeclarativeManifolds(all);
  for (ZavDeclarativeManifold* each : all)
    if (each->GetAsBoneFillet()) fillets.Append(each);
  return fillets;
}

}  // namespace

TEST_F(LiveInfra, HoldsOneAgentForEachPriority) {
  std::unique_ptr<ZavDeclarativeManifoldAgent> first = std::make_unique<Agent>(21),
                                               second = std::make_unique<Agent>(21);
  // Taken before the move, which leaves first null. The pointer still identifies the agent once
  // the infra owns it.
  const ZavDeclarativeManifoldAgent* held = first.get();
  EXPECT_EQ(infra.AddAgent(std::move(first)), S_OK);
  EXPECT_EQ(infra.AddAgent(std::move(second)), E_FAIL);
  ASSERT_TRUE(second) << "a refused agent stays the caller's";
  // To be replaced, an agent must be held by the infra, and its successor must have the same
  // priority. The last call meets both conditions, using the very agent that was refused above.
  EXPECT_EQ(infra.ReplaceAgent(second.get(), std::make_unique<Agent>(21)), E_FAIL) << "not held";
  EXPECT_EQ(infra.ReplaceAgent(held, std::make_unique<Agent>(22)), E_FAIL) << "another priority";
  EXPECT_EQ(infra.ReplaceAgent(held, std::move(second)), S_OK);
}

TEST_F(LiveInfra, HandsOutAnAgentThatDeclaresFeaturesOnce) {
  std::unique_ptr<ZavDeclarativeManifoldAgent> creator = std::make_unique<ZavFilletManifoldCreatorInfraContext>();
  const ZavDeclarativeManifoldAgent* held = creator.get();
  infra.AddAgent(std::move(creator));
  // The first call gives away the agent that was added. The second must still give one, while for
  // drafts, where none was added, the answer is null.
  EXPECT_EQ(infra.GetCellManifoldFilletCreator().get(), held);
  EXPECT_NE(infra.GetCellManifoldFilletCreator(), nullptr) << "a plain one afterwards";
  EXPECT_EQ(infra.GetCellManifoldDraftCreator(), nullptr);
}

TEST_F(LiveInfra, CopiesKeepTheirFeatures) {
  ZavPersistentBody* body = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
  ASSERT_EQ(FilletsOf(body).Size(), 1);
  const ZavPersistentBody* copy = infra.DuplicateLivePersistentBody(body, nullptr);
  ASSERT_TRUE(copy);
  EXPECT_EQ(FilletsOf(copy).Size(), 1);

  ZavListPtrZavDeclarativeManifold images;
  // This form also reports what became of the features passed in: images receives their
  // counterparts on the copy, never the originals.
  copy = infra.DuplicateLivePersistentBody(body, FilletsOf(body), images);
  EXPECT_TRUE(images == FilletsOf(copy));
  EXPECT_FALSE(images.Contains(FilletsOf(body)[1]));

  // Scaling by 2 about the origin must reach the numbers stored in a feature as well, so the
  // radius goes from 5 to 10.
  const ZavMathTransformation twice({0, 0, 0}, 2);
  copy = infra.CreatePersistentLiveBodyFromTransfo(body, twice, nullptr);
  ASSERT_EQ(FilletsOf(copy).Size(), 1);
  EXPECT_NEAR(FilletsOf(copy)[1]->GetAsBoneFillet()->GetRadius(), 10, 1e-6);
}

TEST_F(LiveInfra, CopiesTurnTheWayOfTheirPatterns) {
  // The holes are 20 apart along x. A quarter turn about z takes the step (20, 0, 0) to (0, 20,
  // 0), so the length has to turn up in y.
  const std::vector<Hole> row{{20, 15, 5}, {40, 15, 5}, {60, 15, 5}};
  ZavPersistentBody* body = infra.AppendInputBody(Recognised(scene, scene.Drilled(scene.Block(100, 60, 10), row)));
  const ZavMathTransformation quarter(ZavMathLine({0, 0, 0}, {0, 0, 1}), M_PI / 2);
  const ZavPersistentBody* copy = infra.CreatePersistentLiveBodyFromTransfo(body, quarter, nullptr);
  ASSERT_TRUE(copy);
  int patterns = 0;
  ZavListPtrZavCellManifoldGroup groups;
  copy->GetBody()->GetLiveBody()->GetCellManifoldGroups(groups);
  for (const ZavCellManifoldGroup* group : groups)
    if (const auto* pattern = group->GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>()) {
      patterns++;
      // The sign is dropped because a row may be counted from either end.
      EXPECT_NEAR(std::abs(pattern->GetTranslation().GetY()), 20, 1e-6);
    }
  EXPECT_EQ(patterns, 1);
}

TEST_F(LiveInfra, AFeatureMayBecomeSomethingElse) {
  ZavPersistentBody* body = Described(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
  ZavListPtrZavFace round;
  FilletsOf(body)[1]->GetFaces(round);
  // Has to be said before the manifolds of the copy are created, for that is when the fillet is
  // either carried over or recognised as something else.
  infra.SetTypeChangeAllowedDeclarativeManifolds(FilletsOf(body));
  ZavHoxJournalList journal;
  ZavPersistentBody* copy = infra.DuplicatePersistentBody(body);
  // Naming the old body as origin is what links the copy to the fillet released above.
  ASSERT_EQ(infra.CreateManifolds(copy, &journal, nullptr, {body}), S_OK);
  EXPECT_TRUE(FilletsOf(copy).IsEmpty());
  EXPECT_EQ(FilletsOf(body).Size(), 1) << "the old body keeps its own";
  // The round is still there as a face, now described by an axial manifold instead of a fillet.
  const ZavDeclarativeManifold* now =
      copy->GetBody()->GetLiveBody()->GetDeclarativeManifold(FaceAt(copy->GetBody(), {98.5, 1.5, 20}));
  ASSERT_TRUE(now);
  EXPECT_TRUE(now->IsATypeOf(ZavTypeId_AxialManifold));
}

TEST_F(LiveInfra, RemembersFeaturesUnderTheOperatorThatTookThemOff) {
  ZavPersistentBody* body = infra.AppendInputBody(scene.Block(10, 10, 10));
  infra.SetMorvanexMode(true);
  // Operator 1 gets a draft, a kept top and a plain follower, operator 2 gets one draft. Listed
  // for operator 1, only the draft counts; listed over all operators, the kept top counts too,
  // which makes 3, and the plain one is left out both times.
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
  // The same list is passed again while it still holds three followers. It must be filled anew, or
  // it would keep pointers to followers that were just cleaned away.
  infra.GetContextualFeatureFollowers(followers);
  ASSERT_EQ(followers.Size(), 1) << "none that is gone";
  EXPECT_EQ(followers[1]->GetNumOperatorIdForFollowers(), 2);
}

TEST_F(LiveInfra, TakesPersistentBodiesOnlyWithARepresentation) {
  ZavBody* block = scene.Block(10, 10, 10);
  ZavRiloInfra other(scene.factory, &scene.configuration);
  // The body belongs to another infra and has no manifolds yet, so it is refused; once they are
  // created, the same body is accepted.
  ZavPersistentBody* body = other.AppendInputBody(block);
  EXPECT_FALSE(infra.AppendInputPersistentBody(body));
  ASSERT_EQ(other.CreateManifolds(body, nullptr, nullptr), S_OK);
  EXPECT_TRUE(infra.AppendInputPersistentBody(body));
}

TEST_F(LiveInfra, BlamesAnEditOnlyForItsOwnFaults) {
  const auto withHoleInItsRepresentation = [&] {
    ZavBody* block = scene.Block(10, 10, 10);
    // A live body made this way has no manifolds at all, so each face of the block lacks one.
    block->SetLiveBody(std::make_unique<ZavLiveBody>(block));
    return block;
  };
  const ZavLiveBody* broken = withHoleInItsRepresentation()->GetLiveBody();
  EXPECT_EQ(infra.CheckLiveBodyIfRequested(broken), ZavLiveBodyChecker::FaceWithoutManifold);
  // The input is another block with the same kind of fault. From then on that fault counts as
  // brought in from outside, and the check of the first block reports 0.
  infra.AppendInputBody(withHoleInItsRepresentation());
  EXPECT_EQ(infra.CheckLiveBodyIfRequested(broken), 0);
}

// A wall of 10 between its lower side, which lies on the reference, and its upper side.
TEST_F(LiveInfra, RemembersWhichSkinOfAWallAnEditTouched) {
  ZavPersistentBody* wall = Described(scene.Block(100, 60, 10));
  ZavLiveBody* live = wall->GetBody()->GetLiveBody();
  // A separate block of the same size whose bottom, at z = 0, serves as the reference for both
  // skins.
  ZavLiveBody* reference = Described(scene.Block(100, 60, 10))->GetBody()->GetLiveBody();
  const auto manifoldAt = [](const ZavLiveBody* body, double z) {
    return ZavListPtrZavCellManifold{body->GetCellManifold(FaceAt(body->GetBody(), {50, 30, z}))};
  };
  // Puts a group on the wall's live body and returns a plain pointer to it. The pointer stays good
  // because the live body shares ownership, and the groups are built from the inside out, as
  // children must exist before their parent.
  const auto add = [&](const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifoldGroup& children,
                       ZavManifoldAttribute* attribute) {
    const auto group = std::make_shared<ZavCellManifoldGroup>(
        &scene.factory, 0, ZavCellManifoldGroupLayerCatalog::GetCellManifoldOffsetLayer(), manifolds, children);
    group->SetManifoldAttribute(SharedPtr<ZavManifoldAttribute>::Take(attribute).get());
    live->AddGroup(group);
    return group.get();
  };
  ZavListPtrZavCellManifoldGroup skins;
  // Skin 0 lies at z = 0 with offset 0 and skin 1 at z = 10 with offset 10. Each is a group around
  // one part, and the part holds the face and its link to the reference.
  for (const short skin : {0, 1}) {
    const double height = 10 * skin;
    auto* part = add(manifoldAt(live, height), {},
                     new ZavOffsetReferenceManifoldAttribute(manifoldAt(reference, 0), skin == 0, height));
    skins.Append(add({}, {part}, new ZavOffsetManifoldAttribute(skin)));
  }
  ZavCellManifoldGroup* offset = add({}, skins, new ZavOffsetManifoldSpecificationAttribute(2));

  // The edit gets its own infra, so it knows the wall only as an input and starts without
  // followers.
  ZavRiloInfra edit(scene.factory, &scene.configuration);
  ZavPersistentBody* input = edit.AppendInputBody(wall->GetBody());
  ZavPersistentBody* copy = edit.DuplicatePersistentBody(input);
  ZavListPtrZavPersistentCell top;
  edit.GetListOfPersistentCellsInContainer({FaceAt(input->GetBody(), {50, 30, 10})}, input, top);
  ZavListPtrZavCell images;
  std::vector<int> types;
  // The top has exactly one child in the copy, and types gets one entry for each child.
  edit.GetAllChildrenWithTypes(top[1], input, copy, images, types);
  EXPECT_EQ(types, std::vector<int>{2});

  const ZavJexDRepLabelUtilities names;
  // The label is put on the input before the groups of the copy are made, because it is carried
  // over in that step. The cell manifolds have to come even earlier, since the groups are built on
  // them.
  ASSERT_EQ(names.PushLabelRequest(live, "Wall", {offset}), S_OK);
  ASSERT_EQ(edit.CreateManifolds(copy, nullptr, nullptr, {input}), S_OK);
  ASSERT_EQ(edit.CreateManifoldGroupsAndLabels(copy, 7, {input}), S_OK);
  const ZavManifold* named = names.GetManifold("Wall", {copy->GetBody()});
  EXPECT_TRUE(copy->GetBody()->GetLiveBody()->Contains(named)) << "the name follows the group that was made again";

  ZavHoxJournalList edited, references;
  // Only the top is reported as edited. The second journal ties the bottom of the reference to the
  // bottom of the wall, and this is how a follower gets from a reference on another body to a
  // manifold of the wall.
  edited.ReportModification(manifoldAt(live, 10)[1], manifoldAt(reference, 10)[1]);
  references.ReportModification(manifoldAt(reference, 0)[1], manifoldAt(live, 0)[1]);
  const auto navigator = std::make_shared<ZavCellManifoldOffsetNavigator>(live, offset);
  // Running twice under the same number must not double the followers.
  for (int run = 0; run < 2; ++run)
    edit.UpdateDRepOffsetFollowers(navigator, input, copy, copy, &edited, &references, 7);
  ZavRiloInfra::Followers followers;
  edit.GetOffsetFollowerList(7, followers);
  ASSERT_EQ(followers.Size(), 2) << "one for each skin, however often";
  EXPECT_TRUE(followers[1]->GetAsOffsetFollower()->GetLinkedReferences().IsEmpty());
  // The follower of the upper skin keeps the wall's own bottom as its reference, found through the
  // second journal, together with the distance of 10 from it.
  EXPECT_EQ(followers[2]->GetAsOffsetFollower()->GetLinkedReferences(), manifoldAt(live, 0));
  EXPECT_EQ(followers[2]->GetAsOffsetFollower()->GetOffsetValues().front(), 10);
}
