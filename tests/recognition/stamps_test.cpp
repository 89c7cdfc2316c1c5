#include <gtest/gtest.h>

#include <cmath>

#include "IsSolid.h"
#include "LeanedBody.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavfynProjectPilot.h"

static ZavListPtrZavCellManifoldGroup StampsOn(const ZavBody* body) {
  ZavListPtrZavCellManifoldGroup stamps;
  body->GetLiveBody()->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer(),
                                             nullptr, stamps);
  return stamps;
}

TEST(Stamps, AreRecognisedWhereTheSwitchAsksForThem) {
  Scene scene;
  ZavBody* pad = Leaned(scene, scene.Joined(scene.Block(100, 60, 40), scene.Block({30, 15, 40}, {70, 45, 50})),
                        {{30, 30, 45}, {70, 30, 45}, {50, 15, 45}, {50, 45, 45}}, {1, 1, 40}, 10);
  for (const int level : {0, 1}) {
    const ZavScopedSwitch stamps = ZavScopedSwitch::Named("GetAdvancedStampLevel", level);
    const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, pad, ZavDRepBehavior::General);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(StampsOn(op->GetResult()).Size(), level);
  }
}

TEST(Stamps, AreBuiltFromTheirTop) {
  Scene scene;
  const ZavBody* block = scene.Block(40, 30, 5);
  ZavBody* top =
      ZavPersistentUtilities(&scene.factory, &scene.configuration).CreateBodyFromCellPack({FaceAt(block, {20, 15, 5})});
  const double slope = std::tan(10 * ZavDegreeToRadian);
  const auto area = [&](double below) { return (40 + 2 * below * slope) * (30 + 2 * below * slope); };
  const auto op = ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, top,
                                                     {{0, 0, 1}, 10 * ZavDegreeToRadian, 8, 0});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 8.0 / 6 * (area(0) + 4 * area(4) + area(8)), 6));
  ASSERT_EQ(StampsOn(op->GetResult()).Size(), 1);
  ZavListPtrZavFace faces;
  StampsOn(op->GetResult())[1]->GetFaces(faces);
  EXPECT_EQ(faces.Size(), 5);

  const auto rounded = ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, top,
                                                          {{0, 0, 1}, 10 * ZavDegreeToRadian, 8, 1});
  rounded->SetNoDRepCreation();
  ASSERT_EQ(rounded->Run(), 0);
  EXPECT_GT(FaceCount(rounded->GetResult()), 9);
  EXPECT_TRUE(IsValid(rounded->GetResult()));
  EXPECT_TRUE(StampsOn(rounded->GetResult()).IsEmpty());
}
