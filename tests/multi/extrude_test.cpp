// Faces swept into solids, alone or together with the volume that they belong to.

#include <gtest/gtest.h>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavRiloExtrudeOpe.h"
#include "ZavfynBodyUtil.h"

namespace {

// The members are initialised in the order of their declaration, and each needs the ones before
// it: the scene makes the bodies, and the skin is taken from the pad. The block holds 240000. The
// skin is one face of 20 x 10 = 200 at z = 40, level with the block's top.
class Extrude : public testing::Test {
 protected:
  Extrude() { scene.topData.SetDRepBehavior(&scene.behavior); }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* pad = scene.Block({40, 25, 30}, {60, 35, 40});
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(pad, {50, 30, 40})}, pad);  // inside the block's top
};

TEST_F(Extrude, AFaceAloneBecomesASolid) {
  // Here the face comes without a volume to join, so a volumic result is asked for explicitly. 200
  // x 5 = 1000, with the two ends and four sides as the 6 faces.
  const auto extrude = ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, skin, {FaceAt(skin, {50, 30, 40})},
                                               Up(5), ZavRiloShapeRevolPrismMode_Prism);
  extrude->SetRequireVolumicResult(true);
  ASSERT_EQ(extrude->Run(), 0) << extrude->GetLastErrorText();
  EXPECT_TRUE(IsSolid(extrude->GetResult(), 1000, 6));
}

TEST_F(Extrude, AFaceThatBelongsToAVolumeIsJoinedToIt) {
  // Up adds 200 x 5 = 1000 to the 240000, down takes the same away. Both ways give 11 faces: the
  // block's 6, four walls and one end.
  for (const auto& [height, volume] : {std::pair(5., 241000.), std::pair(-5., 239000.)}) {
    SCOPED_TRACE(height);
    const auto extrude =
        ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, Up(height), ZavRiloShapeRevolPrismMode_Prism);
    extrude->AppendExtrude({FaceAt(skin, {50, 30, 40})}, {skin, block});
    ZavMathStream record;
    // Written before the run, so the record holds the inputs as they were given. The replay must
    // reach the same volume from them alone.
    extrude->WriteInput(record);
    ASSERT_EQ(extrude->Run(), 0) << extrude->GetLastErrorText();
    EXPECT_TRUE(IsSolid(extrude->GetResult(), volume, 11));
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloExtrude), volume, 0.01);
    // The same operator runs again with twice the height. The change must be counted from the
    // untouched block, so 5 gives 242000 and not 243000.
    extrude->SetMathTransformation(Up(2 * height));
    ASSERT_EQ(extrude->Run(), 0);
    EXPECT_TRUE(IsSolid(extrude->GetResult(), 240000 + 2 * (volume - 240000), 11));
  }
  EXPECT_EQ(ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, Up(5), ZavRiloShapeRevolPrismMode_None), nullptr);
}

// Each feature counts, whether it has a volume of its own or shares one.
TEST_F(Extrude, SeveralFeaturesGoIntoTheirVolumes) {
  // A square of 10 x 10 at z = 40, placed at y = 10 to 20 and so clear of the skin, which starts
  // at y = 25.
  const auto skinAt = [&](double x) {
    ZavBody* square = scene.Block({x, 10, 35}, {x + 10, 20, 40});
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(square, {x + 5, 15, 40})}, square);
  };
  ZavBody* far = scene.Block({200, 0, 0}, {300, 60, 40});
  for (ZavBody* volume : {block, far}) {
    ZavBody* other = skinAt(volume == block ? 80 : 280);
    // The features are handed over by address and live to the end of the pass, beyond the run that
    // uses them.
    ZavRiloShapeBodySystem first(nullptr, nullptr, skin, block), second(nullptr, nullptr, other, volume);
    const auto extrude =
        ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, Up(5), ZavRiloShapeRevolPrismMode_Prism);
    extrude->AppendExtrude({FaceAt(skin, {50, 30, 40})}, {skin, block});
    extrude->AppendExtrude({FaceAt(other, {0, 0, 40})}, {other, volume});
    extrude->AppendFeatures({&first, &second});
    ASSERT_EQ(extrude->Run(), 0) << extrude->GetLastErrorText();
    // Both faces are swept by 5, which adds 5 x 300 = 1500. If the second volume is the far one,
    // the result holds both blocks: 480000 + 1500.
    EXPECT_NEAR(Volume(extrude->GetResult()), (volume == block ? 240000 : 480000) + 5 * (200 + 100), 0.01);
  }
}

// Extracts share their faces with the body that they were taken from.
TEST_F(Extrude, AFaceOfTheVolumeItselfGoesOnce) {
  ZavFace* top = FaceAt(block, {50, 30, 40});
  ZavBody* extract = ZavfynBodyUtil::CreateBodyByExtract({top}, block);
  for (const double height : {5., -5.}) {
    SCOPED_TRACE(height);
    const auto extrude =
        ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, Up(height), ZavRiloShapeRevolPrismMode_Prism);
    extrude->AppendExtrude({top}, {extract, block});
    ASSERT_EQ(extrude->Run(), 0) << extrude->GetLastErrorText();
    // The whole top moves, so no step appears and the 6 faces stay: 6000 x 45 = 270000 or 6000 x
    // 35 = 210000.
    EXPECT_TRUE(IsSolid(extrude->GetResult(), 6000 * (40 + height), 6));
  }
  const auto through =
      ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, Up(-60), ZavRiloShapeRevolPrismMode_Prism);
  through->AppendExtrude({top}, {extract, block});
  // 60 down is more than the 40 of the block, so the run must fail, leave no result and say why.
  EXPECT_NE(through->Run(), 0);
  EXPECT_EQ(through->GetResult(), nullptr);
  EXPECT_NE(through->GetLastErrorText().find("Nothing would be left"), std::string::npos)
      << through->GetLastErrorText();
}

// It comes out below, where it adds nothing.
TEST_F(Extrude, AWayThroughAVolumeIsAHole) {
  // 40 ends exactly in the bottom face and 60 goes 20 beyond it. Both must leave the same hole of
  // 200 x 40 = 8000 with four walls, hence 10 faces.
  for (const double depth : {40., 60.}) {
    SCOPED_TRACE(depth);
    const auto extrude =
        ZavCreateRiloExtrudeOpe(&scene.factory, &scene.topData, Up(-depth), ZavRiloShapeRevolPrismMode_Prism);
    extrude->AppendExtrude({FaceAt(skin, {50, 30, 40})}, {skin, block});
    ASSERT_EQ(extrude->Run(), 0) << extrude->GetLastErrorText();
    EXPECT_TRUE(IsSolid(extrude->GetResult(), 240000 - 20 * 10 * 40, 10));
  }
}

}  // namespace
