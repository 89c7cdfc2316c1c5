// The container of the ribbon model, its lists, and the variants that a run chooses.

#include <gmock/gmock.h>

#include "RibbonModel.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavMathStream.h"
#include "ZavRfoSpecData.h"
#include "ZavTopOpIntError.h"
#include "ZavfynProjectPilot.h"

namespace {

// Checks how the container hands out wrappers, bones and joints, how its lists grow, and which
// modes and variants a run accepts. The fixture recognises a plain block of 100 x 60 x 40 and puts
// it into a ribbon model that has no bones until a test creates some. GoogleTest builds the
// fixture anew for each test, so tags and counts start afresh. The RibbonRun tests at the end need
// no geometry and go without it.
class RibbonModelParts : public testing::Test {
 protected:
  // Must stay before model, whose initialiser already uses the scene.
  RecognisedScene scene;
  RibbonModel model{scene, scene.Recognised(scene.Block(100, 60, 40))};
};

TEST_F(RibbonModelParts, ACellHasOneWrapper) {
  ZavFace* top = FaceAt(model.body, {50, 30, 40});
  bool created;
  ZavTopRfoFac* face = model.container.GetOrCreateFac(top, &created);
  EXPECT_TRUE(created);
  EXPECT_EQ(model.container.GetOrCreateFac(top, &created), face);
  EXPECT_FALSE(created);
  // A second binding is refused even with the wrapper the cell already has. The next line offers
  // the wrapper of an edge to the bottom face, which is the wrong kind.
  EXPECT_THROW(model.container.BindCell(top, face), ZavTopOpIntError);
  EXPECT_THROW(model.container.BindCell(FaceAt(model.body, {50, 30, 0}), model.EdgAt({50, 0, 0})), ZavTopOpIntError);

  // Compared as a difference, so nulls counted earlier do not matter.
  const int before = ZavHoxnullCount();
  EXPECT_EQ(model.container.GetOrCreateFac(nullptr), nullptr);
  EXPECT_EQ(ZavHoxnullCount(), before + 1);
}

TEST_F(RibbonModelParts, ObjectsAreNumberedAndCastToWhatTheyAre) {
  ZavRfoBone* bone = model.container.CreateBone();
  ZavRfoJoin* join = model.container.CreateJoin();
  // Bones and joints share one run of tags, while GetRibbon and GetBone count from 1 by kind; with
  // one bone, GetBone(2) is out of range.
  EXPECT_EQ(join->GetObjectTag(), bone->GetObjectTag() + 1);
  EXPECT_EQ(bone->CastToRibbon(), model.container.GetRibbon(1));
  EXPECT_EQ(bone->CastToJoin(), nullptr);
  EXPECT_EQ(bone->GetObjectType(), ZavRfoObj::Bone);
  EXPECT_EQ(join->CastToJoin(), join);
  EXPECT_THROW(model.container.GetBone(2), ZavTopOpIntError);
  for (const unsigned type : {5u, 8u, 16u}) EXPECT_THROW(ZavRfoBFilBase(&model.container, type), ZavTopOpIntError);
  EXPECT_THROW(model.container.SetContext(&model.context), ZavTopOpIntError);
}

TEST_F(RibbonModelParts, CollectionsKeepTheirOrderWhenTheyGrow) {
  constexpr int Threshold = 10;
  HTLpZavRfoObj collection(HTLpZavRfoObj::Automatic, Threshold);
  EXPECT_THROW(collection.Get(1), ZavTopOpIntError);
  std::vector<ZavRfoObj*> bones;
  for (int i = 0; i <= Threshold; ++i) {
    // Asked before the insertion: with 10 elements it is still a list, and the eleventh turns it
    // into a hash table.
    EXPECT_EQ(collection.GetCurrentMode(), HTLpZavRfoObj::List);
    collection.Insert(bones.emplace_back(model.container.CreateBone()));
    if (i > 0) continue;
    ZavHoxOutputCapture output;
    // A duplicate is reported as text and dropped, without an exception.
    collection.Insert(bones[0]);
    EXPECT_EQ(output.GetText(), "\nPb HTLpZavRfoObj: doublon detecte!!\n");
    EXPECT_EQ(collection.Size(), 1);
  }
  EXPECT_EQ(collection.GetCurrentMode(), HTLpZavRfoObj::HashTable);
  ASSERT_EQ(collection.Size(), Threshold + 1);
  // Get counts from 1 and the vector from 0, so valid indices here are 1 to 11, and 0 and 12
  // throw.
  for (int i = 0; i <= Threshold; ++i) EXPECT_EQ(collection.Get(i + 1), bones[i]);
  EXPECT_THROW(collection.Get(0), ZavTopOpIntError);
  EXPECT_THROW(collection.Get(Threshold + 2), ZavTopOpIntError);
}

TEST_F(RibbonModelParts, BonesAreSortedByShapeAndPlace) {
  const ZavBody* body = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{50, 60, 40}}, 5);
  // The radius 3 is rounded last but has to be sorted first; the two ribbons of radius 5 then
  // follow as neighbours linked by GetNext.
  RibbonModel ordered(scene, scene.Recognised(scene.Filleted(body, {EdgeAt{50, 0, 0}}, 3)));
  ordered.BuildRibbons();
  ordered.container.ReorderBones();
  ASSERT_EQ(ordered.container.GetNbBones(), 3);
  EXPECT_NEAR(ordered.container.GetBone(1)->GetRadius(), 3, 1e-9);
  EXPECT_EQ(ordered.container.GetBone(2)->GetNext(), ordered.container.GetBone(3));
  EXPECT_NE(ordered.container.GetCentre(), nullptr);
  EXPECT_THROW(model.container.ReorderBones(), ZavTopOpIntError);  // has none
}

TEST(RibbonRun, ModesAreCheckedAndRecorded) {
  for (const int mode : {0, 11, -1, 98, 100}) EXPECT_THROW(ZavRfoSpecData{mode}, ZavTopOpIntError) << mode;
  const ZavRfoSpecData data(7), next(99);
  EXPECT_EQ(next.GetSerial(), data.GetSerial() + 1);
  ZavMathStream out;
  data.Write(out);
  ZavMathStream in(out.GetBytes());
  // Starts with another mode than 7, so that the value can come only from the record.
  ZavRfoSpecData read(1);
  read.Read(in);
  EXPECT_EQ(read.GetMode(), 7);

  ZavMathStream bad;
  bad.OpenWriteStreamHeader(1, "");
  bad.WriteShort(42, "");
  bad.CloseWriteStreamHeader();
  ZavMathStream damaged(bad.GetBytes());
  // A failed read has to leave the object as it was, with mode 7.
  EXPECT_THROW(read.Read(damaged), ZavTopOpIntError);
  EXPECT_EQ(read.GetMode(), 7);
}

TEST(RibbonRun, LevelsChooseTheVariantsUnlessSomebodyDebugs) {
  const ZavRfoCtxt current(ZavHoxVersionLevel_Current), old(ZavHoxVersionLevel_RibFilOrder_Model);
  EXPECT_TRUE(current.GetMultiStifMode());
  EXPECT_FALSE(current.GetCneStifMode());
  EXPECT_EQ(current.GetBossMode(), 3);
  EXPECT_FALSE(old.GetMultiStifMode());
  EXPECT_EQ(old.GetBossMode(), 0);
  EXPECT_EQ(ZavRfoCtxt(ZavRfoLevel_Bosses2).GetBossMode(), 2);

  // The switches are kept in named variables because a temporary would end with its statement.
  const auto stiffeners = ZavScopedSwitch::Environment("ZavRFO_MultiStifMode", "1");
  EXPECT_TRUE(ZavRfoCtxt(0).GetMultiStifMode());
  const auto one = ZavScopedSwitch::Environment("ZavRFO_BossMode", "1");
  EXPECT_EQ(ZavRfoCtxt(ZavHoxVersionLevel_Current).GetBossMode(), 1);
  // Laid over the switch to 1. An unknown value does not count, so the level decides again and
  // gives 3.
  const auto unknown = ZavScopedSwitch::Environment("ZavRFO_BossMode", "4");
  EXPECT_EQ(ZavRfoCtxt(ZavHoxVersionLevel_Current).GetBossMode(), 3);
}

}  // namespace
