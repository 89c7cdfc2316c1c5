// In which order fillets were built, as those ask who take them off.

#include <gmock/gmock.h>

#include "BossOnARidge.h"
#include "IsSolid.h"
#include "RecognisedScene.h"
#include "RecordToRead.h"
#include "ZavExtHoxReplay.h"
#include "ZavHoxOutput.h"
#include "ZavIntraFeatureOrder.h"
#include "ZavMathStream.h"
#include "ZavRfoLevel.h"
#include "ZavRfoOrderImp.h"
#include "ZavRibFilOrder.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavfynProjectPilot.h"

namespace {

using Fillets = ZavListPtrZavDeclarativeManifold;

// Builds solids with fillets, asks which of these can be taken off next, and compares the answer
// by radius. Next leaves the fillets it was given in a member, and WithoutNext removes their faces
// and recognises what remains, so the two are called in turn on the same body until the plain
// solid is back. Later tests drive ZavRibFilOrder directly, write and reload records, and try
// settings that are refused.
class FilletOrder : public testing::Test {
 protected:
  // Keeps ribbons and corners and leaves out other features that recognition found on the body.
  static Fillets AllFillets(const ZavBody* body) {
    Fillets features, fillets;
    body->GetLiveBody()->GetDeclarativeManifolds(features);
    for (ZavDeclarativeManifold* feature : features)
      if (feature->GetAsBoneFillet() || feature->GetAsJointFillet()) fillets.Append(feature);
    return fillets;
  }

  std::unique_ptr<ZavIntraFeatureOrder> Order(ZavBody* body, const Fillets& fillets) {
    const ZavTopData data(&scene.configuration);
    std::unique_ptr<ZavIntraFeatureOrder> order(ZavCreateIntraFeatureOrder(&scene.factory, &data, body));
    // Needed before the run: with NoContext it fails, as the last test shows.
    order->SetContext(ZavIntraFeatureOrder::RemoveFeature);
    order->AddInputDeclarativeManifolds(fillets);
    return order;
  }

  // Radii of the ribbons to take off next, and 0 for each corner.
  std::multiset<double> Next(ZavBody* body, bool cascade = false, bool boss = false) {
    // Offers all fillets of the body as input, so the answer is a choice among all of them.
    const auto order = Order(body, AllFillets(body));
    EXPECT_EQ(order->RunAndCatch(), 0);
    EXPECT_EQ(order->GetCascadeFlag(), cascade);
    EXPECT_EQ(order->GetBossFlag(), boss);
    // Has to replace the list and not extend it: tests call Next several times, and every entry is
    // counted below.
    order->GetResultDeclarativeManifolds(next);
    std::multiset<double> radii;
    // Radii are rounded to three decimals because the sets are compared exactly; 4.9999999 becomes
    // 5. A corner is no bone fillet and counts as 0.
    for (ZavDeclarativeManifold* fillet : next)
      radii.insert(fillet->GetAsBoneFillet() ? std::round(fillet->GetAsBoneFillet()->GetRadius() * 1000) / 1000 : 0);
    return radii;
  }

  ZavBody* WithoutNext(ZavBody* body) {
    ZavListPtrZavFace faces;
    // Relies on GetFaces adding to the list, so that the faces of all fillets go in one operation.
    for (const ZavDeclarativeManifold* fillet : next) fillet->GetFaces(faces);
    ZavHoxJournalList journal(&scene.configuration);
    const ZavTopData data(&scene.configuration, &journal);
    const auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, &data, body, faces);
    EXPECT_EQ(op->Run(), 0);
    // Recognised again, because the next question is put to the fillets of the new body.
    return scene.Recognised(op->GetResult());
  }

  using Radii = std::multiset<double>;
  RecognisedScene scene;
  // Made from the scene, which therefore has to be declared first.
  ZavBody* block = scene.Block(100, 60, 40);
  Fillets next;
};

TEST_F(FilletOrder, RibbonsThatNoOtherRestsOnComeAtOnce) {
  EXPECT_EQ(Next(scene.Recognised(scene.Filleted(block, {{50, 0, 40}}, 5))), (Radii{5}));
  ZavBody* opposite = scene.Recognised(scene.Filleted(block, {{50, 0, 40}, {50, 60, 40}}, 5));
  EXPECT_EQ(Next(opposite), (Radii{5, 5}));

  const ZavTopData data(&scene.configuration);
  const std::unique_ptr<ZavRibFilOrder> order(ZavCreateRibFilOrder(&scene.factory, &data, opposite));
  for (int time = 0; time < 2; ++time) order->SetInputs(AllFillets(opposite));  // naming them again changes nothing
  order->SetSpec(ZavRibFilOrder::SpecBifurcations);
  ASSERT_EQ(order->Run(), 0);
  // The two ribbons do not touch, so they form two groups of one fillet each.
  ASSERT_EQ(order->GetOrder().size(), 2u);
  EXPECT_EQ(order->GetOrder()[0].Size(), 1);
  // An operator runs once; another question needs a new one.
  EXPECT_THROW(order->Run(), ZavTopOpIntError);
}

TEST_F(FilletOrder, WhatRestsOnAnotherComesFirst) {
  // The upright edge is rounded with 10 first, and the round of 3 along the top then bends over
  // it. That makes 6 faces of the block, 1 of the upright round and 3 of the bent one, 10
  // together. Taking off the 3 leaves 7, and taking off the 10 leaves the block of 100 x 60 x 40 =
  // 240000.
  ZavBody* body = scene.Recognised(scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3));
  EXPECT_EQ(FaceCount(body), 10);
  EXPECT_EQ(Next(body), (Radii{3}));
  body = WithoutNext(body);
  EXPECT_EQ(FaceCount(body), 7);
  EXPECT_EQ(Next(body), (Radii{10}));
  body = WithoutNext(body);
  EXPECT_TRUE(IsSolid(body, 240000, 6));
}

TEST_F(FilletOrder, RibbonsOfACornerComeWithIt) {
  std::vector<EdgeAt> all;
  // The two factors pick the near or far side, which gives 4 edges in each direction and 12 in
  // all. For low 1 and high 0 they are {50, 60, 0}, {100, 30, 0} and {100, 0, 20}.
  for (const double low : {0., 1.})
    for (const double high : {0., 1.})
      all.insert(all.end(), {{50, 60 * low, 40 * high}, {100 * low, 30, 40 * high}, {100 * low, 60 * high, 20}});
  // 12 ribbons and 8 corners, since neither can go without the other.
  EXPECT_EQ(Next(scene.Recognised(scene.Filleted(block, all, 5))).size(), 12u + 8u);
  EXPECT_EQ(Next(scene.Recognised(scene.Filleted(block, {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5))),
            (Radii{0, 5, 5, 5}));
}

TEST_F(FilletOrder, TheFootOfARoundBossIsARibbonLikeOthers) {
  // The boss has radius 10 around (50, 30), so the point {50, 40, 10} lies on its foot. The fillet
  // there and the one on the rim of the plate do not meet, and both come off at once.
  ZavBody* plate = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(50, 30, 10, 30));
  EXPECT_EQ(Next(scene.Recognised(scene.Filleted(scene.Filleted(plate, {{50, 40, 10}}, 2), {{50, 0, 10}}, 3))),
            (Radii{2, 3}));
}

TEST_F(FilletOrder, TheRingAroundAConicalBossOpensAtItsLowestCorners) {
  const BossOnARidge boss(scene);

  // The corner on the ridge belongs to the ring, those beside the wall do not.
  ZavBody* body = scene.Recognised(boss.rounded);
  // The boss flag is expected here, unlike in the other tests: three ribbons of the ring come with
  // one corner.
  EXPECT_EQ(Next(body, false, true), (Radii{0, 2, 2, 2}));
  // Equal radii do not tell which ribbons were chosen, so the four features are also looked up by
  // a point on each. Two of the points mirror each other about y = 30.
  for (const ZavMathPoint& at : {ZavMathPoint(0.4, 30, 60.7), ZavMathPoint(9.4, 19.9, 25.3),
                                 ZavMathPoint(9.4, 40.1, 25.3), ZavMathPoint(14.1, 30, 35.4)})
    EXPECT_TRUE(next.Contains(scene.FeatureAt(body, at))) << at.GetX() << " " << at.GetY();
  // Rounded later, the ridge comes off first.
  EXPECT_EQ(Next(scene.Recognised(scene.Filleted(scene.Filleted(boss.rimmed, boss.around, 2), {boss.ridge}, 1))),
            (Radii{1}));
}

TEST_F(FilletOrder, ARoundThatLiesOverOthersComesFirst) {
  // A slot with round floor edges leaves the block through the corner of the round along its top.
  ZavBody* round = scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3);
  // The slot is 4 wide and reaches 2 below the top at z = 40. It starts at x = 60 and runs past
  // the end of the block at 100, so 40 of its length cuts material.
  ZavBody* slot = scene.Filleted(scene.Block({60, 3.5, 38}, {110, 7.5, 45}), {{85, 3.5, 38}, {85, 7.5, 38}}, 1);
  ZavBody* body = scene.Recognised(scene.Cut(round, slot));
  // Here the cascade flag is expected too. Once the round of 3 is gone, the floor edges of the
  // slot and the upright round no longer wait for anything.
  EXPECT_EQ(Next(body, true), (Radii{3}));
  body = WithoutNext(body);
  EXPECT_EQ(Next(body), (Radii{1, 1, 10}));
  body = WithoutNext(body);
  // 240000 - 320 = 239680 remains, with the 6 faces of the block and 4 of the slot: its floor, two
  // sides and one end.
  EXPECT_TRUE(IsSolid(body, 240000 - 40 * 4 * 2, 10));
}

TEST_F(FilletOrder, TheRoundBackOfARibComesLast) {
  ZavBody* corner = scene.Joined(scene.Block(10, 60, 60), scene.Block(60, 60, 15));
  // The rib is 4 thick, from y = 28 to 32, and the cylinder of radius 2 closes it tangentially.
  // Nobody filleted this back, yet it is recognised as a ribbon of radius 2.
  ZavBody* rib = scene.Joined(scene.Block({5, 28, 12}, {40, 32, 45}), scene.Cylinder(40, 30, 2, 33, 12));
  // The foot is one ribbon that runs around the back, and the two edges at the wall give one each:
  // hence three of radius 1.
  ZavBody* body = scene.Filleted(scene.Joined(corner, rib), {{25, 28, 15}, {10, 28, 30}, {10, 32, 30}}, 1);
  body = scene.Recognised(scene.Filleted(body, {{60, 0, 7}}, 3));
  EXPECT_EQ(Next(body), (Radii{1, 1, 1, 3}));
  // The back is free only after the ribbon around its foot has gone.
  EXPECT_EQ(Next(WithoutNext(body)), (Radii{2}));
}

TEST_F(FilletOrder, ARecordRunsAgain) {
  ZavBody* body = scene.Recognised(scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3));
  const auto order = Order(body, AllFillets(body));
  short first = 0, second = 0;
  // Take holds the replay in a shared pointer, because the stream that reads the record back uses
  // it further down.
  const auto replay = SharedPtr<ZavExtHoxReplay>::Take(order->IsRecordable(first, second));
  ASSERT_TRUE(replay);
  ZavMathStream out;
  // The input is written before the run, so the record holds the question and not the answer.
  order->WriteInput(out);
  ASSERT_EQ(order->Run(), 0);
  // The result consists of the faces to take off, here the three of the bent round, and not of the
  // whole solid.
  EXPECT_EQ(FaceCount(order->GetResult()), 3);

  ZavMathStream in(out.GetBytes());
  // Set before loading, so that the replay is there when the operator is read.
  in.SetReplay(replay.get());
  const auto again = ZavLoadIntraFeatureOrder(in);
  ASSERT_TRUE(again);
  ASSERT_EQ(again->Run(), 0);
  EXPECT_EQ(FaceCount(again->GetResult()), 3);
  EXPECT_NEAR(Area(again->GetResult()), Area(order->GetResult()), 1e-6);
}

// Older configurations ask for fewer reasons, and debug variables for others.
TEST_F(FilletOrder, ModesTellWhichAnalysesAreAsked) {
  ZavBody* body = scene.Recognised(scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3));
  {
    // With no analysis asked, the run still succeeds but names no fillet. The braces end each
    // switch before the next setting is tried.
    const auto none = ZavScopedSwitch::Environment("RFO_Mode", "Old");
    EXPECT_EQ(Next(body), (Radii{}));
  }
  {
    const auto joints = ZavScopedSwitch::Environment("RFO_Mode", "JointsOnly_proto");
    EXPECT_EQ(Next(body), (Radii{3, 10}));  // nobody asks which one lies over the other
  }
  // The level itself is the first that knows cascades; one below it, the 3 and the 10 come
  // together again.
  scene.configuration.SetHoxLevel("", ZavRfoLevel_OrderByCascades);
  EXPECT_EQ(Next(body), (Radii{3}));
  scene.configuration.SetHoxLevel("", ZavRfoLevel_OrderByCascades - 1);
  EXPECT_EQ(Next(body), (Radii{3, 10}));
}

// The shell was an object among the others once, and there was no level.
TEST_F(FilletOrder, OldRecordsAreRead) {
  // Writes a record in the layout of versions 1 to 4, so that today's loader can be tried on each.
  // It is used for writing alone, hence the dummy RunOperator.
  class OldRecord : public ZavRfoOrderImp {
   public:
    using ZavRfoOrderImp::ZavRfoOrderImp;
    short version = 1;
    Fillets fillets;
    int RunOperator() override { return 1; }
    void RequireDefinitionOfInputAndOutputObjects() override {
      AddInputBody(GetBody());
      ZavListPtrZavFace faces;
      fillets[1]->GetFaces(faces);
      // Versions 1 to 3 put the shell between the body and the fillets. A reader that missed it
      // would take it for the first fillet.
      if (version < 4) AddInputObject(GetBody()->GetShell(faces[1]));
      for (ZavDeclarativeManifold* fillet : fillets) AddInputObject(fillet);
      // Names ZavExtTopOperator on purpose: going through ZavRfoOrderImp would not leave the list
      // of inputs to the lines above.
      ZavExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
    }
    void WriteInput(ZavMathStream& stream) override {
      ZavRfoOrderImp::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      // The order of the fields is the format. Version 1 ends with the number of fillets, version
      // 2 adds the shell flag, version 3 the level. The flag is true in 2 and 3 and false in 4;
      // version 1 has a shell but no flag to say so.
      stream.WriteShort(version, "iVersion");
      stream.WriteShort(ZavRibFilOrder::SpecBifurcations, "Spec");
      stream.WriteBoolean(false, "GblRecog");
      stream.WriteBoolean(false, "CnxCertified");
      stream.WriteLong(fillets.Size(), "LInputCtxMFSize");
      if (version >= 2) stream.WriteBoolean(version < 4, "ShellSpecified");
      if (version >= 3) stream.WriteShort(1, "LevelOp");
      stream.CloseWriteStreamHeader();
    }
  };
  ZavBody* body = scene.Recognised(scene.Filleted(scene.Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3));
  for (short version = 1; version <= 4; ++version) {
    auto implementation = std::make_unique<OldRecord>(&scene.factory, &scene.configuration, body);
    // Version and fillets are set before the operator takes over the implementation, as the
    // pointer is empty after the move.
    implementation->version = version;
    implementation->fillets = AllFillets(body);
    ZavTopOperator old(&scene.factory, scene.topData, std::move(implementation));
    ZavMathStream out;
    old.WriteInput(out);
    RecordToRead in(out);
    const auto order = ZavLoadRibFilOrder(in);
    ASSERT_TRUE(order) << version;
    ASSERT_EQ(order->Run(), 0) << version;
    ASSERT_EQ(order->GetOrder().size(), 1u) << version;
    // The vector of groups counts from 0 but a list of fillets from 1, so this is the first fillet
    // of the first group.
    EXPECT_NEAR(order->GetOrder()[0][1]->GetAsBoneFillet()->GetRadius(), 3, 1e-9) << version;
  }
}

// Who knows that the fillets hang together saves the search, and is told about tritangent ones.
TEST_F(FilletOrder, ARunWithinAnotherOne) {
  ZavBody* body = scene.Recognised(scene.Filleted(block, {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5));
  const ZavTopData data(&scene.configuration);
  const std::unique_ptr<ZavRibFilOrder> order(ZavCreateRibFilOrder(&scene.factory, &data, body));
  order->SetInputs(AllFillets(body));
  order->SetSpec(ZavRibFilOrder::SpecBifurcations);
  order->SetCreRes();
  order->SetCnxCertified();
  // Level 3 is refused at once by the setter, and the tritangent question throws as long as
  // nothing has run.
  EXPECT_THROW(order->SetLevOpe(3), ZavTopOpIntError);
  EXPECT_THROW(order->HasTritangentOrder(), ZavTopOpIntError);
  order->SetLevOpe(2);
  ASSERT_EQ(order->Run(), 0);
  ASSERT_EQ(order->GetOrder().size(), 1u);
  // Three ribbons and their corner hang together, so one group holds all 4.
  EXPECT_EQ(order->GetOrder()[0].Size(), 4);
  // The data above carries no journal, so after SetCreRes the operator has to provide the journal
  // and the result itself.
  ASSERT_TRUE(order->GetResult() && order->GetJournal()) << "the caller has given none";
  EXPECT_FALSE(order->GetJournal()->IsEmpty());
  ZavHoxOutput text;
  order->Dump(text);
  // Fixes the wording of the dump. The corner is counted among the 4 as well.
  EXPECT_THAT(text.GetText(), testing::HasSubstr("- Shell  : 0\n- Spec : 7\n- LevelOp : 2\n"
                                                 "- Rubans fillet en entree (ContextualManifolds) - 4 rubans:\n"));
  EXPECT_FALSE(order->HasTritangentOrder());

  short first = 0, second = 0;
  // The tag decides whether there is a replay: 1 gives null, the tag of an ordered fillet gives
  // one.
  order->SetRibTag(1);
  EXPECT_EQ(order->IsRecordable(first, second), nullptr);
  order->SetRibTag(static_cast<int>(order->GetOrder()[0][1]->GetTag()));
  EXPECT_TRUE(SharedPtr<ZavExtHoxReplay>::Take(order->IsRecordable(first, second)));
}

TEST_F(FilletOrder, WhatCannotBeOrderedIsRefused) {
  ZavBody* body = scene.Recognised(scene.Filleted(block, {{50, 0, 40}}, 5));
  // An empty selection is an error, not an empty answer.
  EXPECT_NE(Order(body, {})->RunAndCatch(), 0);
  const auto order = Order(body, AllFillets(body));
  order->SetContext(ZavIntraFeatureOrder::NoContext);
  EXPECT_NE(order->RunAndCatch(), 0);
  // Without a body no operator is made at all, so callers have to check the pointer.
  EXPECT_EQ(ZavCreateIntraFeatureOrder(&scene.factory, &scene.topData, nullptr), nullptr);

  const ZavTopData data(&scene.configuration);
  for (const int spec : {0, 11}) {
    const std::unique_ptr<ZavRibFilOrder> other(ZavCreateRibFilOrder(&scene.factory, &data, body));
    other->SetInputs(AllFillets(body));
    // The setter accepts any of these numbers and Run reports the bad one by returning 1. Each
    // number gets its own operator.
    other->SetSpec(spec);
    EXPECT_EQ(other->Run(), 1) << spec;
  }
}

}  // namespace
