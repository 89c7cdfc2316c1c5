#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCloseOperator.h"
#include "ZavDynBoolean.h"
#include "ZavJexMultiBodyMergerOpe.h"
#include "ZavNewTopAssemble.h"
#include "ZavRelimitByVolume.h"
#include "ZavShellOperator.h"
#include "ZavThick.h"
#include "ZavTopClashOperator.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopMoveFaces.h"
#include "ZavTopOpInError.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopSimplify.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"

using testing::ElementsAre;

namespace {

ZavBody* ResultOf(std::unique_ptr<ZavTopOperator> op) {
  EXPECT_EQ(op->Run(), 0);
  return op->GetResult();
}

class BodyOperators : public testing::Test {
 protected:
  ZavBody* Combined(ZavDynBooleanType type, ZavBody* a, ZavBody* b) {
    return ResultOf(ZavCreateDynBoolean(&scene.factory, &scene.topData, type, a, b));
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

}  // namespace

TEST_F(BodyOperators, CombineBodies) {
  ZavBody* pin = scene.Cylinder(50, 30, 10, 60);
  EXPECT_NEAR(Volume(Combined(ZavDynBooleanType::Union, block, pin)), 246283.185, 0.01);
  EXPECT_NEAR(Volume(Combined(ZavDynBooleanType::Difference, block, pin)), 227433.629, 0.01);
  EXPECT_NEAR(Volume(Combined(ZavDynBooleanType::Intersection, block, pin)), 12566.371, 0.01);
  EXPECT_EQ(Combined(ZavDynBooleanType::Difference, scene.Cylinder(50, 30, 10, 30), block), nullptr)
      << "nothing is left";
  ZavBody* beside = scene.Block({100, 0, 0}, {120, 60, 40});
  const ZavBody* wall = Combined(ZavDynBooleanType::Intersection, block, beside);
  EXPECT_TRUE(wall->IsSurfacic());
  EXPECT_NEAR(Area(wall), 2400, 0.01);
  EXPECT_EQ(ZavCreateDynBoolean(&scene.factory, nullptr, ZavDynBooleanType::Union, block, nullptr), nullptr);
}

TEST_F(BodyOperators, MergeWhatTouchesAndKeepTheRestApart) {
  const ZavListPtrZavBody bodies{block, scene.Block({100, 0, 0}, {120, 60, 40}),
                                 scene.Block({200, 0, 0}, {210, 10, 10})};
  const auto merger = ZavCreateJexMultiBodyMergerOpe(&scene.factory, &scene.topData, bodies);
  merger->Run();
  EXPECT_NEAR(Volume(merger->GetResult()), 289000, 0.01);
  EXPECT_EQ(merger->GetResult()->GetNbDomains(), 2);
  EXPECT_EQ(FaceCount(merger->GetResult()), 12);
  merger->SetSimplificationBetweenVolums(false);
  merger->Run();
  EXPECT_EQ(FaceCount(merger->GetResult()), 16) << "the seams stay";
}

TEST_F(BodyOperators, TellWhereBodiesMeet) {
  ZavBody* beside = scene.Block({100, 0, 0}, {120, 60, 40});
  const auto clash = ZavCreateTopClashOperator(&scene.factory, &scene.topData, block, beside);
  clash->Run();
  EXPECT_TRUE(clash->IsClashing());
  ZavListPtrZavCell touched;
  ZavfynJournalUtil::OriginalCellListFromNoKeep(&scene.journal, touched);
  EXPECT_TRUE(touched.Contains(FaceAt(block, {100, 30, 20})) ||
              clash->GetResult()->Contains(FaceAt(block, {100, 30, 20})));
  EXPECT_FALSE(touched.Contains(FaceAt(block, {0, 30, 20})));
  const auto apart = ZavCreateTopClashOperator(&scene.factory, nullptr, block, scene.Block({101, 0, 0}, {120, 60, 40}));
  apart->Run();
  EXPECT_FALSE(apart->IsClashing());

  EXPECT_EQ(ResultOf(ZavCreateRelimitByVolume(&scene.factory, nullptr, scene.Cylinder(50, 30, 10, 40), block)),
            nullptr);
  EXPECT_NEAR(Volume(ResultOf(ZavCreateRelimitByVolume(&scene.factory, nullptr, beside, scene.Block(110, 60, 40)))),
              24000, 0.01);
}

TEST_F(BodyOperators, RemoveFacesAndNameThoseThatCannotGo) {
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  ZavFace* fillet = FaceAt(round, {50, 1.5, 38.5});
  EXPECT_NEAR(Volume(ResultOf(ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, &scene.topData, round, {fillet}))),
              240000, 0.01);

  ZavFace* side = FaceAt(round, {50, 60, 20});
  const auto refused = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, nullptr, round, {side});
  EXPECT_THROW(refused->Run(), ZavTopOpInError);
  ZavListPtrZavFace left;
  refused->GetNotRemovedFaces(left);
  EXPECT_THAT(left, ElementsAre(side));
}

TEST_F(BodyOperators, GiveFacesAnotherPlace) {
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {100, 30, 20});
  const auto replace = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, &scene.topData, block);
  replace->Append(top, scene.factory.CreatePlane(ZavMathPlane({0, 0, 50}, {0, 0, 1})));
  replace->Run();
  EXPECT_NEAR(Volume(replace->GetResult()), 300000, 0.01);
  EXPECT_EQ(FaceAt(replace->GetResult(), {50, 30, 0}), FaceAt(block, {50, 30, 0})) << "untouched";

  ZavThick thick(&scene.factory, nullptr, block);
  thick.Append({top}, 10);
  thick.Append({side}, -10);
  thick.Run();
  EXPECT_NEAR(Volume(thick.GetResult()), 90 * 60 * 50, 0.01);

  ZavThick beyond(&scene.factory, nullptr, block);  // each side passes the old place of the other one
  beyond.Append({side}, 150);
  beyond.Append({FaceAt(block, {0, 30, 20})}, -120);
  beyond.Run();
  EXPECT_NEAR(Volume(beyond.GetResult()), 130 * 60 * 40, 0.01);
}

TEST_F(BodyOperators, HollowVolumes) {
  ZavFace* top = FaceAt(block, {50, 30, 40});
  ZavShellOperator shell(&scene.factory, nullptr, block, 0, 2);
  shell.SetOpenings({top});
  shell.Run();
  EXPECT_NEAR(Volume(shell.GetResult()), 35712, 0.01);
}

TEST_F(BodyOperators, JoinCloseAndSimplifySkins) {
  ZavListPtrZavCell faces;
  block->GetAllCells(2, faces);
  faces.Remove(FaceAt(block, {50, 30, 40}));
  ZavListPtrZavBody skins;
  for (ZavCell* face : faces) skins.Append(ZavfynBodyUtil::CreateBodyByExtract({face}, block));
  ZavBody* open = ResultOf(ZavPJexCreateNewTopAssemble(&scene.factory, nullptr, skins));
  EXPECT_TRUE(open->IsSurfacic() && open->GetNbDomains() == 1);
  EXPECT_NEAR(Volume(ResultOf(ZavCreateCloseOperator(&scene.factory, nullptr, open))), 240000, 0.01);
  EXPECT_EQ(ResultOf(ZavCreateTopSimplify(&scene.factory, nullptr, block)), nullptr) << "simple already";
}

TEST_F(BodyOperators, RefuseFacesOfAnotherBody) {
  ZavBody* other = scene.Block({200, 0, 0}, {220, 20, 20});
  ZavFace *own = FaceAt(block, {50, 30, 40}), *foreign = FaceAt(other, {210, 10, 20});
  auto moved = ZavCreateTopMoveFaces(&scene.factory, nullptr, block);
  moved->Append(ZavListPtrZavFace{own, foreign}, ZavMathTransformation(ZavMathVector(0, 0, 5)));
  auto replaced = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, nullptr, block);
  replaced->Append(foreign, own->GetSurface());
  auto thick = std::make_unique<ZavThick>(&scene.factory, nullptr, block);
  thick->Append({foreign}, 2);
  const auto removed = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, nullptr, block, {foreign});
  for (ZavTopOperator* op :
       std::initializer_list<ZavTopOperator*>{moved.get(), replaced.get(), thick.get(), removed.get()})
    try {
      op->Run();
      ADD_FAILURE() << "no error";
    } catch (const ZavTopOpInError& error) {
      EXPECT_THAT(error.what(), testing::HasSubstr("another body"));
      EXPECT_EQ(error.GetCells().Size(), 1);
    }
}
