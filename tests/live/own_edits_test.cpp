// What programs do to bodies by their own means, and what they say of them.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>

#include "Recognised.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloShapeCleanGeomOpe.h"
#include "ZavRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavRiloShapeDRepGroupOpe.h"
#include "ZavTopMoveFaces.h"
#include "ZavWumBaseServices.h"

namespace {

// Checks edits in which the caller supplies part of the knowledge: a body changed elsewhere
// together with a journal of what became of its faces, groups of cells declared by hand, and
// free-form surfaces that are really planes or cylinders. The fixture gives each test a new Scene
// and describes plain bodies for a chosen application before they are edited. Operators are filled
// first, then run, and their result is read afterwards; some are filled further and run a second
// time. Expected volumes come from simple arithmetic or from the exact solid before its
// conversion.
class OwnEdits : public testing::Test {
 protected:
  ZavBody* Recognised(ZavBody* body, int application = ZavDRepBehavior::DirectEditing) {
    ZavBody* recognised = ::Recognised(scene, body, application);
    EXPECT_TRUE(recognised);
    return recognised;
  }
  Scene scene;
};

}  // namespace

TEST_F(OwnEdits, GetTheFeaturesBackThatWereInTheWay) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto op =
      ZavCreateRiloShapeDRepDependencyUpdaterOpe(&scene.factory, &scene.topData, round, {FaceAt(round, {50, 30, 40})});
  op->SetDRepBehavior(&scene.behavior);
  // With no intermediate body yet, the first run only clears the way: it takes off the round
  // beside the picked face and leaves the plain block.
  ASSERT_EQ(op->Run(), 0);
  ZavBody* bare = op->GetResult();
  EXPECT_NEAR(Volume(bare), 240000, 0.01);
  EXPECT_EQ(FaceCount(bare), 6);

  ZavHoxJournalList journal(&scene.configuration);
  // The move writes into this journal through the data it is given. The updater needs that record
  // to follow the faces of the bare block into the raised one.
  const ZavTopData data(&scene.configuration, &journal);
  const auto raise = ZavCreateTopMoveFaces(&scene.factory, &data, bare);
  raise->Append(ZavListPtrZavFace{FaceAt(bare, {50, 30, 40})}, ZavMathTransformation(ZavMathVector(0, 0, 10)));
  ASSERT_EQ(raise->Run(), 0);
  op->AppendIntermediateBody(raise->GetResult(), &journal);
  // The second run puts the round back on the edge that is now at z = 50: 100 * 60 * 50 - 536.505
  // = 299463.495.
  ASSERT_EQ(op->Run(), 0);
  ZavBody* result = op->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), 299463.495, 0.01);
  EXPECT_EQ(FaceCount(result), 7);
  ZavDeclarativeManifold* fillet = result->GetLiveBody()->GetDeclarativeManifold(FaceAt(result, {50, 1.46, 48.54}));
  EXPECT_TRUE(fillet && fillet->GetAsBoneFillet());

  // At once, for who knows what became of the input.
  ZavHoxJournalList whole(&scene.configuration);
  // These two entries lead straight from the rounded input to the raised body, skipping the bare
  // one. They name the top and the front, the two faces between which the round has to be built
  // again.
  whole.Report(ZavJournal_Modification, {FaceAt(round, {50, 30, 40})}, {FaceAt(raise->GetResult(), {50, 30, 50})});
  whole.Report(ZavJournal_Modification, {FaceAt(round, {50, 0, 10})}, {FaceAt(raise->GetResult(), {50, 0, 10})});
  const auto once =
      ZavCreateRiloShapeDRepDependencyUpdaterOpe(&scene.factory, &scene.topData, round, {FaceAt(round, {50, 30, 40})});
  once->SetDRepBehavior(&scene.behavior);
  once->AppendIntermediateBody(raise->GetResult(), &whole);
  ASSERT_EQ(once->Run(), 0);
  EXPECT_NEAR(Volume(once->GetResult()), 299463.495, 0.01);
}

TEST_F(OwnEdits, PutPartsUnderOneHead) {
  ZavBody* plate = Recognised(scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {50, 30, 5}, {80, 30, 5}}),
                              ZavDRepBehavior::Patterns);
  const auto groupsOf = [&](const ZavBody* body) {
    ZavListPtrZavCellManifoldGroup groups;
    body->GetLiveBody()->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetDRepGroupThreadLayer(), nullptr,
                                               groups);
    return groups;
  };
  const auto add = ZavCreateRiloShapeDRepGroupOpe(&scene.factory, &scene.topData, plate);
  // An empty group is refused, and the operator still takes the ones that follow.
  EXPECT_EQ(add->AppendGroup({}), E_FAIL);
  for (const double x : {25, 55, 85})
    EXPECT_EQ(add->AppendGroup({plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {x, 30, 5}))}), S_OK);
  ASSERT_EQ(add->Run(), 0);
  ZavBody* grouped = add->GetResult();
  ASSERT_EQ(groupsOf(grouped).Size(), 3);
  // Grouping changes the description and not the shape, so faces of the input are found in the
  // result.
  EXPECT_TRUE(grouped->Contains(FaceAt(plate, {25, 30, 5})));

  const auto dissolve = ZavCreateRiloShapeDRepGroupOpe(&scene.factory, &scene.topData, grouped);
  EXPECT_EQ(dissolve->RemoveGroup(groupsOf(grouped)[1]), S_OK);
  // The list counts from 1. A group that is already marked for removal cannot be given again.
  EXPECT_EQ(dissolve->RemoveGroup(groupsOf(grouped)[1]), E_FAIL);
  ASSERT_EQ(dissolve->Run(), 0);
  // One removal was asked for, but the groups of the other two holes go with it.
  EXPECT_TRUE(groupsOf(dissolve->GetResult()).IsEmpty()) << "the holes are a pattern";

  // Beyond a plane of symmetry the image goes, and no group that only has a member with it in common.
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  ZavBody* block = Recognised(scene.Block(100, 60, 20), ZavDRepBehavior::DirectEditing);
  const auto group = ZavCreateRiloShapeDRepGroupOpe(&scene.factory, &scene.topData, block);
  const auto at = [&](double x, double y) { return block->GetLiveBody()->GetCellManifold(FaceAt(block, {x, y, 10})); };
  // The plane x = 50 swaps the ends at x = 0 and x = 100 and maps the front and the back onto
  // themselves. So the second group is the image of the first, while the third merely shares the
  // front with it.
  for (const ZavListPtrZavCellManifold& members :
       {ZavListPtrZavCellManifold{at(0, 30), at(50, 0)}, {at(100, 30), at(50, 0)}, {at(50, 0), at(50, 60)}})
    EXPECT_EQ(group->AppendGroup(members), S_OK);
  ASSERT_EQ(group->Run(), 0);
  const auto both = ZavCreateRiloShapeDRepGroupOpe(&scene.factory, &scene.topData, group->GetResult());
  both->SetWumBaseServices(&services);
  EXPECT_EQ(both->RemoveGroup(groupsOf(group->GetResult())[1]), S_OK);
  ASSERT_EQ(both->Run(), 0);
  ASSERT_EQ(groupsOf(both->GetResult()).Size(), 1);
  ZavListPtrZavCellManifold left;
  groupsOf(both->GetResult())[1]->GetAllCellManifolds(left);
  // The back belongs to the third group alone, which tells the survivor from the other two.
  EXPECT_TRUE(left.Contains(both->GetResult()->GetLiveBody()->GetCellManifold(FaceAt(block, {50, 60, 10}))));
}

TEST_F(OwnEdits, FindFreeFormsThatArePlanes) {
  const ZavBody* exact = scene.Block(100, 60, 40);
  ZavBody* converted = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*exact)).Shape());
  ZavBody* result = nullptr;
  ZavListPtrZavCell detected;
  // Without a body the call reports failure instead of stopping the program.
  EXPECT_EQ(ZavRiloShapeCleanGeom(&scene.factory, &scene.configuration, nullptr, result, detected), E_FAIL);
  ASSERT_EQ(ZavRiloShapeCleanGeom(&scene.factory, &scene.configuration, Recognised(converted), result, detected), S_OK);
  EXPECT_NEAR(Volume(result), Volume(exact), 0.01);
  EXPECT_TRUE(FaceAt(result, {50, 50, 40})->GetSurface()->IsPlane());
  // The wall at x = 10 bounds both volumes, so it has to be replaced by a plane for both of them
  // at once.
  const ZavBody* walled = scene.Glued({scene.Block(10, 10, 10), scene.Block({10, 0, 0}, {20, 10, 10})});
  ZavBody* splines = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*walled)).Shape());
  ASSERT_EQ(ZavRiloShapeCleanGeom(&scene.factory, &scene.configuration, Recognised(splines), result, detected), S_OK);
  EXPECT_TRUE(FaceAt(result, {10, 5, 5})->GetSurface()->IsPlane()) << "the wall between two volumes";

  const ZavBody* finished =
      scene.Chamfered(scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, 8), {{100, 30, 40}}, 3);
  ZavBody* file = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*finished)).Shape());
  // Once as it would be read, without a description, and once described.
  for (ZavBody* body : {file, Recognised(file)}) {
    ASSERT_EQ(ZavRiloShapeCleanGeom(&scene.factory, &scene.configuration, body, result, detected), S_OK);
    EXPECT_TRUE(FaceAt(result, {98.5, 30, 38.5})->GetSurface()->IsPlane()) << "the bevel";
    const auto rounds = ZavCreateRiloCleanGeomOpe(&scene.factory, &scene.topData, body);
    rounds->SetCleanGeomType(ZavCleanGeom_Cylinders);
    ASSERT_EQ(rounds->Run(), 0) << rounds->GetLastErrorText();
    // The axis of the round stands at (8, 8), and 8 - 8 / sqrt(2) = 2.343. Cylinders have to be
    // asked for by their type.
    EXPECT_EQ(FaceAt(rounds->GetResult(), {2.343, 2.343, 20})->GetSurface()->GetType(), ZavTypeId_Cylinder);
    EXPECT_NEAR(Volume(rounds->GetResult()), Volume(finished), 0.01);
  }

  ZavHoxOutput text;
  const auto op = ZavCreateRiloCleanGeomOpe(&scene.factory, &scene.topData, Recognised(scene.Block(100, 60, 40)));
  op->SetDetectionOnly(true);
  ASSERT_EQ(op->Run(), 0);
  op->DumpOutput(text);
  // The block was not converted, so its six faces are counted as planes without any change. Text
  // before and after these two lines does not matter.
  EXPECT_NE(text.GetText().find("CleanGeomTrace,Plan,6,0,0\nCleanGeomTrace,Cylinder,0,0,0\n"), std::string::npos);
}
