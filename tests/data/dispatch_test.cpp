/*
 * Checks how the result of an operation is fitted back to the bodies it started from: closed skins
 * turn into volumes, left-over cells are removed, and new cells are repeated across mirror planes.
 * An entry is made from input bodies, a result body and a journal of what happened to the cells;
 * its Run methods then work on these, and the tests measure the outcome by volume, area and number
 * of faces. RunMirror also affects later removals on the same entry. The last test follows a
 * persistent body while the body behind it is exchanged.
 */
#include <gtest/gtest.h>

#include "IsSolid.h"
#include "Receiver.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynDRepDependencyUpdaterContext.h"
#include "ZavfynDispatchBodyInputData.h"

namespace {

class Dispatch : public testing::Test {
 protected:
  Scene scene;
  ZavBody* cube = scene.Block(10, 10, 10);
  std::unique_ptr<Receiver> made = std::make_unique<Receiver>(scene, cube);
  // Bound to the object before made is moved into front, so it stays usable while made becomes
  // null.
  Receiver& op = *made;
  ZavRiloShapeOperator front{&scene.factory, scene.topData, std::move(made)};
  ZavfynLiveContext context{*cube, &op};

  // Extracts the faces of a body without its volume. Leaving one out gives an open skin.
  ZavBody* Skin(const ZavBody* of, const ZavListPtrZavCell& without = {}) {
    ZavListPtrZavCell faces;
    of->GetAllCells(2, faces);
    faces.Remove(without);
    return ZavfynBodyUtil::CreateBodyByExtract(faces, of);
  }
  std::unique_ptr<ZavHoxJournalList> Journal() { return std::make_unique<ZavHoxJournalList>(&scene.configuration); }
};

}  // namespace

TEST_F(Dispatch, ClosedSkinsBecomeVolumes) {
  ZavBody* closed = Skin(cube);
  ASSERT_TRUE(closed->IsSurfacic());
  ZavfynDispatchBodyInputData entry({}, {closed}, closed, nullptr);
  entry.CreateVolumeWithClosedShell(context);
  // All six faces are kept and now enclose 10 x 10 x 10 = 1000.
  EXPECT_TRUE(IsSolid(entry.GetResultBody(), 1000, 6, 1e-6));
  // Turning a skin into a volume is reported as a warning, not done silently.
  ASSERT_TRUE(op.GetPersistentCellInfra()->GetLastWarning());

  ZavBody* open = Skin(cube, {FaceAt(cube, {5, 5, 10})});
  ZavfynDispatchBodyInputData opened({}, {open}, open, nullptr);
  opened.CreateVolumeWithClosedShell(context);
  // With five faces there is nothing to enclose, and the very same body stays the result.
  EXPECT_EQ(opened.GetResultBody(), open);

  ZavBody* both = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(
      {Skin(scene.Block({20, 0, 0}, {30, 10, 10})), Skin(scene.Block({40, 0, 0}, {50, 10, 10}), {}), open});
  ZavfynDispatchBodyInputData mixed({both}, {}, both, nullptr);
  mixed.CreateVolumeWithClosedShell(context);
  // Two cubes of 1000 each and 6 + 6 + 5 = 17 faces, the last five from the open skin.
  EXPECT_TRUE(IsSolid(mixed.GetResultBody(), 2000, 17, 1e-6)) << "the open one stays beside them";

  // The skins are listed as innermost, outermost, middle, so the nesting has to be found from
  // where they lie and not from their order.
  ZavBody* nested = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(
      {Skin(scene.Block({3, 3, 3}, {7, 7, 7})), Skin(cube), Skin(scene.Block({1, 1, 1}, {9, 9, 9}))});
  ZavfynDispatchBodyInputData hollow({nested}, {}, nested, nullptr);
  hollow.CreateVolumeWithClosedShell(context);
  // The 8 x 8 x 8 skin is cut out of the 1000 and the 4 x 4 x 4 one within it is solid again: 1000
  // - 512 + 64 = 552. That makes two separate domains.
  EXPECT_NEAR(Volume(hollow.GetResultBody()), 1000 - 512 + 64, 1e-6) << "a void, and a cube within it";
  EXPECT_EQ(hollow.GetResultBody()->GetNbDomains(), 2);
}

TEST_F(Dispatch, CellsLeftBehindAreErasedFromTheirBody) {
  ZavBody* skin = Skin(cube);
  ZavFace* top = FaceAt(cube, {5, 5, 10});
  ZavRiloShapeBodySystem system(nullptr, nullptr, skin, cube);
  ZavfynDispatchBodyInputData entry({skin}, {}, cube, nullptr);
  // Without cells to remove no body is chosen; with a face it is the skin, which shares its faces
  // with the cube.
  EXPECT_EQ(entry.ChooseRemovalDimension({}, system), nullptr);
  EXPECT_EQ(entry.ChooseRemovalDimension({top}, system), skin);
  entry.RunRemoveCells(context, {top}, system, false);
  ASSERT_NE(system.GetBody(3), nullptr);
  // The skin of 600 loses one face of 100. The cube in place 4 is left as it was.
  EXPECT_NEAR(Area(system.GetBody(3)), 500, 1e-6);
  EXPECT_EQ(system.GetBody(4), cube);
  ASSERT_TRUE(entry.GetRemovalJournal());
  EXPECT_FALSE(entry.GetRemovalJournal()->IsEmpty());

  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({5, 5, 5}, {1, 0, 0}));
  // Has to run before the next removal: it is what makes the plane x = 5 count there.
  entry.RunMirror(context, &services);
  entry.RunRemoveCells(context, {FaceAt(cube, {0, 5, 5})}, system, false);
  // Starts from the 500 left by the first removal. The face at x = 0 goes together with its mirror
  // image at x = 10, which takes away 200.
  EXPECT_NEAR(Area(system.GetBody(3)), 300, 1e-6) << "the face on the other side goes, too";
}

TEST_F(Dispatch, TheJournalTellsWhatWasOnlyCreatedAndWhatWasLost) {
  ZavBody* result = scene.Block(20, 10, 10);
  auto creation = Journal();
  ZavListPtrZavCell faces;
  result->GetAllCells(2, faces);
  // Every face of the result is reported as created and nothing as changed or deleted, which is
  // what both questions below depend on.
  creation->ReportCreation(faces);
  const ZavfynDispatchBodyInputData created({cube}, {}, result, std::move(creation));
  EXPECT_TRUE(created.IsOnlyCreation());
  EXPECT_TRUE(created.IsCreationVsModifyOrder());

  // A solid of which a face remains.
  ZavFace* top = FaceAt(cube, {5, 5, 10});
  ZavBody* face = ZavfynBodyUtil::CreateBodyByExtract({top});
  // A lost face and a lost edge, in this order; the check below picks the edge by its index.
  const ZavListPtrZavCell lost{FaceAt(cube, {0, 5, 5}), EdgeNear(cube, {5, 0, 0})};
  auto deletion = Journal();
  for (ZavCell* cell : lost) deletion->ReportDeletion(cell);
  const ZavfynDispatchBodyInputData decreased(
      {Skin(cube)}, {}, ZavfynBodyUtil::CreateBodyByExtract({EdgeNear(cube, {5, 0, 10})}), std::move(deletion));
  ZavListPtrZavCell cells;
  EXPECT_TRUE(decreased.FindDimensionDecrease(cells));
  // The input had faces and the result is a single edge. Only the lost cell of the result's
  // dimension is returned, so the face is left out.
  EXPECT_EQ(cells, ZavListPtrZavCell{lost[1]});
  const ZavfynDispatchBodyInputData same({face}, {}, face, nullptr);
  EXPECT_FALSE(same.FindDimensionDecrease(cells));
  // An entry without a journal is not taken for a creation.
  EXPECT_FALSE(same.IsOnlyCreation());
}

TEST_F(Dispatch, WhatIsNewOnOneSideOfAMirrorComesToTheOther) {
  const auto cubeAt = [&](double x, double y) { return scene.Block({x, y, 0}, {x + 10, y + 10, 10}); };
  ZavBody* one = cubeAt(10, 10);
  ZavBody* two = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList({one, cubeAt(-20, 10)});
  ZavBody* four = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList({two, cubeAt(10, -20), cubeAt(-20, -20)});
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {1, 0, 0}));
  services.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {0, 1, 0}));
  // The result is the single cube each time; the input decides which planes count. One cube alone
  // is symmetric to neither plane and stays at 1000, two are symmetric to x = 0 and give 2000,
  // four are symmetric to both and give 4000.
  for (const auto& [input, volume] : {std::pair(one, 1000.), std::pair(two, 2000.), std::pair(four, 4000.)}) {
    auto journal = Journal();
    ZavListPtrZavCell faces;
    one->GetAllCells(2, faces);
    for (ZavCell* face : faces) journal->ReportCreation({face});
    ZavfynDispatchBodyInputData entry({input}, {}, one, std::move(journal));
    entry.RunMirror(context, &services);
    EXPECT_NEAR(Volume(entry.GetResultBody()), volume, 1e-6);
    EXPECT_TRUE(IsValid(entry.GetResultBody()));
    // The journal starts with the six faces of the cube and must grow exactly when copies were
    // added.
    EXPECT_EQ(entry.GetJournal()->GetNbItems() > 6, volume > 1000);
  }
}

TEST_F(Dispatch, ASkinOnBothSidesOfAMirrorComesOnlyOnce) {
  const auto topOf = [&](ZavBody* block, double x) {
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(block, {x, 5, 10})});
  };
  ZavBody* beside = topOf(scene.Block({20, 0, 0}, {30, 10, 10}), 25);
  // The first skin lies across the plane x = 0 and is its own mirror image; the other lies wholly
  // on one side.
  ZavBody* skins =
      ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList({topOf(scene.Block({-5, 0, 0}, {5, 10, 10}), 0), beside});
  ZavBody* input = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(
      {skins, topOf(scene.Block({-30, 0, 0}, {-20, 10, 10}), -25)});
  auto journal = Journal();
  ZavListPtrZavCell faces;
  skins->GetAllCells(2, faces);
  for (ZavCell* face : faces) journal->ReportCreation({face});
  ZavfynDispatchBodyInputData entry({input}, {}, skins, std::move(journal));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {1, 0, 0}));
  entry.RunMirror(context, &services);
  // 100 for the skin across the plane, 100 for the one beside it and 100 for its copy. Mirroring
  // the first one as well would give 400.
  EXPECT_NEAR(Area(entry.GetResultBody()), 300, 1e-6);
}

TEST_F(Dispatch, AnUpdatedBodyIsFollowedFromTheInput) {
  ZavfynDRepDependencyUpdaterContext updater(*cube, &op);
  ZavBody* first = scene.Block(20, 10, 10);
  auto* body = new ZavfynDRepDependencyUpdaterBody(first, nullptr, nullptr, updater);
  // A body passed to the constructor is not enough: only SetBody with a journal lets the
  // persistent body be made.
  EXPECT_THROW(body->GetPersistentBody(), ZavError) << "nobody told how it came about";
  body->SetBody(first, &scene.journal);
  ZavPersistentBody* persistent = body->GetPersistentBody();
  ASSERT_TRUE(persistent);
  EXPECT_EQ(persistent->GetBody(), first);
  // Asking again returns the same object and does not make another.
  EXPECT_EQ(body->GetPersistentBody(), persistent);
  ZavBody* second = scene.Block(30, 10, 10);
  // Once the persistent body exists, a change without a journal is accepted and the new body is
  // followed.
  body->SetBody(second, nullptr);
  EXPECT_EQ(body->GetPersistentBody()->GetBody(), second);
}
