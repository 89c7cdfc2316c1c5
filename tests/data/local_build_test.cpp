/*
 * Checks that a zone of faces can be cut out of a body, edited by itself and joined back into the
 * whole. StartOn builds operator, context and services; CreateLocalResult then yields the zone,
 * Move or a plain transformation edits it, and CreateGlobalResult joins it and fills the journal.
 * The level of switch 29 decides how zones are taken and which edits pass, so it is set before
 * StartOn. Volumes are reckoned from 200 * 100 * 20 + 20 * 20 * 10 = 404000.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "IsSolid.h"
#include "Receiver.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopMoveFaces.h"
#include "ZavfynLocalBuildServices.h"
#include "ZavfynProjectPilot.h"

namespace {

using Faces = ZavListPtrZavFace;

// A plate of 200 x 100 x 20 with a pad of 20 x 20 x 10 in its middle.
class LocalBuild : public testing::Test {
 protected:
  // Services are built on the context and the context on the operator, so a repeated call takes
  // the old ones down in reverse before replacing the operator.
  void StartOn(ZavBody* body) {
    services.reset();
    context.reset();
    op = std::make_unique<Receiver>(scene, body);
    context = std::make_unique<ZavfynPersistentContext>(body, op.get());
    input = context->GetInputPersistentBody();
    services = std::make_unique<ZavfynLocalBuildServices>(input, context.get());
  }
  // The face is looked up on the body handed in, so the point has to lie on the zone, not just on
  // the plate.
  ZavPersistentBody* Move(ZavPersistentBody* body, const ZavMathPoint& face, const ZavMathVector& by) {
    ZavHoxJournalList journal(&scene.configuration);
    const ZavTopData data(&scene.configuration, &journal);
    ZavTopMoveFaces move(&scene.factory, &data, body->GetBody());
    move.Append(Faces{FaceAt(body->GetBody(), face)}, ZavMathTransformation(by));
    return context->GetPersistentCellInfra()->RunTopOperator(&move, {body}, context.get());
  }

  // Order matters: plate needs the scene and top needs the plate.
  Scene scene;
  ZavBody* plate = scene.Joined(scene.Block(200, 100, 20), scene.Block({90, 40, 20}, {110, 60, 30}));
  Faces top{FaceAt(plate, {100, 50, 30})};
  std::unique_ptr<Receiver> op;
  std::unique_ptr<ZavfynPersistentContext> context;
  std::unique_ptr<ZavfynLocalBuildServices> services;
  ZavPersistentBody* input = nullptr;
  std::unique_ptr<ZavHoxJournalList> journal;
};

TEST_F(LocalBuild, AnEditOfAZoneBecomesOneOfTheWhole) {
  for (const int level : {11, 12, 13, 14, -15, 16}) {
    SCOPED_TRACE(level);
    const auto local = ZavScopedSwitch::Level(29, level);
    StartOn(plate);
    ZavPersistentBody* zone = services->CreateLocalResult(input, top);
    ASSERT_TRUE(zone);
    // The pad's top and four sides make 5; the whole plate has 6 + 5 = 11.
    EXPECT_EQ(FaceCount(zone->GetBody()), level == 16 ? 10 : 5) << "at level 16 what is near counts too";
    ZavPersistentBody* edited = Move(zone, {100, 50, 30}, {0, 0, 5});
    ASSERT_TRUE(edited);
    ZavPersistentBody* result = services->CreateGlobalResult(edited, journal);
    ASSERT_TRUE(result);
    EXPECT_TRUE(services->IsLocalBuildDone());
    // Raising the pad by 5 adds 20 * 20 * 5 = 2000, and its sides stretch, so there are still 11
    // faces.
    EXPECT_TRUE(IsSolid(result->GetBody(), 406000, 11));
    EXPECT_TRUE(result->GetBody()->Contains(FaceAt(plate, {100, 50, 0}))) << "untouched";
    const ZavHoxJournalItem* moved = nullptr;
    // Finds the entry that starts from the old top; lists count from 1.
    for (const ZavHoxJournalItem* item = journal->Next(nullptr); item; item = journal->Next(item))
      if (item->GetFirstObjs().Contains(top[1])) moved = item;
    ASSERT_TRUE(moved);
    EXPECT_EQ(moved->GetType(), ZavJournal_Modification);
    EXPECT_THAT(moved->GetLastObjs(), testing::ElementsAre(FaceAt(result->GetBody(), {100, 50, 35})));
  }
}

TEST_F(LocalBuild, NoZoneIsTakenWhereItWouldBeAllOrInPieces) {
  const auto local = ZavScopedSwitch::Level(29, 14);
  StartOn(plate);
  ZavPersistentBody* zone = services->CreateLocalResult(input, top);
  Faces all;
  plate->GetAllFaces(all);
  // Taking all 11 faces would leave no rest to join with.
  EXPECT_EQ(services->CreateLocalResult(input, all), nullptr);
  EXPECT_EQ(services->GetLocalBuildPBody(), zone) << "the one before stays";
  // This switch overrides the one above while both live. The pad's top and the end at x = 0 do not
  // touch, so they make no single zone.
  const auto exact = ZavScopedSwitch::Level(29, 18);
  EXPECT_EQ(services->CreateLocalResult(input, {top[1], FaceAt(plate, {0, 50, 10})}), nullptr);
  EXPECT_EQ(services->CreateLocalResult(input, {}), nullptr);
  const auto off = ZavScopedSwitch::Level(29, 0);
  EXPECT_THROW(services->CreateLocalResult(input, top), ZavError);
}

TEST_F(LocalBuild, TheJoinedBodyCanBeClosedAfterwards) {
  const auto local = ZavScopedSwitch::Level(29, 14);
  const auto extended = ZavScopedSwitch::Named("CreateGlobalResult_FastExtract", 0);
  for (const int closes : {0, 1}) {
    const auto close = ZavScopedSwitch::Named("POC1_Close", closes);
    StartOn(plate);
    ZavPersistentBody* edited = Move(services->CreateLocalResult(input, top), {100, 50, 30}, {0, 0, 5});
    ZavPersistentBody* result = services->CreateGlobalResult(edited, journal);
    ASSERT_TRUE(result) << closes;
    EXPECT_NEAR(Volume(result->GetBody()), 406000, 0.01);
  }
}

// A zone that was pushed into the body as it is.
TEST_F(LocalBuild, WhatMovedItsBorderIsTrimmedAtOneLevelOnly) {
  for (const int level : {12, 13}) {
    const auto local = ZavScopedSwitch::Level(29, level);
    StartOn(plate);
    // Sinking the pad by 4 takes away 20 * 20 * 4 = 1600, which gives 402400.
    ZavPersistentBody* edited = context->GetPersistentCellInfra()->CreatePersistentBodyFromTransfo(
        services->CreateLocalResult(input, top), ZavMathTransformation({0, 0, -4}));
    ZavPersistentBody* result = services->CreateGlobalResult(edited, journal);
    ASSERT_EQ(result != nullptr, level == 12);
    // Without a result the expected value is compared with itself.
    EXPECT_NEAR(result ? Volume(result->GetBody()) : 402400, 402400, 0.01);
  }
}

TEST_F(LocalBuild, AnEditThatMovesTheBorderOfItsZoneIsRefused) {
  const auto local = ZavScopedSwitch::Level(29, 18);
  StartOn(plate);
  ZavPersistentBody* zone = services->CreateLocalResult(input, top);
  ASSERT_TRUE(zone);
  // Lifted by 5, the sides begin at z = 25 while the opening in the plate stays at z = 20.
  ZavPersistentBody* edited =
      context->GetPersistentCellInfra()->CreatePersistentBodyFromTransfo(zone, ZavMathTransformation({0, 0, 5}));
  EXPECT_EQ(services->CreateGlobalResult(edited, journal), nullptr);
  EXPECT_FALSE(journal);
  EXPECT_FALSE(services->IsLocalBuildDone());
  EXPECT_TRUE(context->GetPersistentCellInfra()->GetLastError());
  EXPECT_EQ(context->GetPersistentCellInfra()->GetExpectedCellsReportingMode(), 0);
}

// The copy has edges of its own, so that the zone has to grow by its neighbours.
TEST_F(LocalBuild, AZoneWithANewBorderGrows) {
  const auto local = ZavScopedSwitch::Level(29, 17);
  StartOn(plate);
  // No body comes back at this level, but the services keep the zone, so AddLocalFaces can extend
  // it before GetLocalBuildPBody hands it out.
  EXPECT_EQ(services->CreateLocalResult(input, top), nullptr) << "the zone is declared";
  Faces zone = top;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(top), plate, zone);
  services->AddLocalFaces(zone);
  ZavPersistentBody* copy = context->GetPersistentCellInfra()->DuplicatePersistentBody(services->GetLocalBuildPBody());
  ZavPersistentBody* result = services->CreateGlobalResult(Move(copy, {100, 50, 30}, {0, 0, 5}), journal);
  ASSERT_TRUE(result);
  EXPECT_TRUE(IsSolid(result->GetBody(), 406000, 11));
}

TEST_F(LocalBuild, TheRestIsKnownByWhatABoxMeets) {
  const auto local = ZavScopedSwitch::Level(29, 14);
  StartOn(plate);
  services->CreateLocalResult(input, top);
  // The pad is the zone and does not count. From z = 15 the box meets the plate's top at 20 but
  // not its bottom at 0.
  const ZavBody* above = services->GetLocalComplementaryBody({{80, 30, 15}, {120, 70, 50}});
  EXPECT_EQ(FaceCount(above), 1);
  // Meeting the same faces gives back the very same body.
  EXPECT_EQ(services->GetLocalComplementaryBody({{80, 30, 10}, {120, 70, 60}}), above);
  EXPECT_EQ(FaceCount(services->GetLocalComplementaryBody({{80, 30, -5}, {120, 70, 60}})), 2);
  EXPECT_EQ(services->GetLocalComplementaryBody({{80, 30, 25}, {120, 70, 60}}), nullptr);
}

}  // namespace
