/*
 * Checks that a factory written to a stream and read into an empty one gives the same objects
 * under the same tags, with names, shared cells and recognised features. The later tests take a
 * sound record, damage it and expect a ZavError with nothing left behind. Tags are what links both
 * sides: pointers differ after reading, so objects are looked up by the tag of their original.
 * Reading needs a factory that holds nothing yet.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <cstdint>
#include <cstring>
#include <sstream>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavfynBodyUtil.h"

class Record : public testing::Test {
 protected:
  std::string Write() {
    std::ostringstream stream;
    scene.factory.Write(stream);
    return stream.str();
  }
  Scene scene;
};

TEST_F(Record, FindsEveryObjectByTagAgain) {
  const ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* drilled = scene.Drilled(block, {{50, 30, 8}});
  drilled->SetName("Drilled");
  // The skin is made of the block's own face, so the record has a cell that two bodies share.
  const ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(block, {50, 30, 0})}, block);
  const ZavFace* hole = FaceAt(drilled, {50, 38, 20});
  const ZavSurface* cylinder = hole->GetSurface();
  // No body uses this plane. It is recorded for its own sake, and as the last object made it has
  // the highest tag so far.
  const ZavSurface* plane = scene.factory.CreatePlane(ZavMathPlane({1, 2, 3}, {0, 0, 1}));
  const ZavShell* shell = drilled->GetShell(hole);

  ZavGeoFactory copy;
  std::istringstream stream(Write());
  copy.Read(stream);

  ZavListPtrZavBody bodies;
  copy.GetBodies(bodies);
  EXPECT_EQ(bodies.Size(), 3);
  const ZavBody* again = copy.FindByTag<ZavBody>(drilled->GetTag());
  ASSERT_NE(again, nullptr);
  EXPECT_EQ(again->GetName(), "Drilled");
  EXPECT_NEAR(Volume(again), Volume(drilled), 1e-6);
  ZavListPtrZavCell before, after;
  // A dimension of -1 asks for cells of all dimensions.
  drilled->GetAllCells(-1, before);
  again->GetAllCells(-1, after);
  ASSERT_EQ(after.Size(), before.Size());
  // These lists count from 1. Comparing place by place also checks that the order of the cells
  // survives.
  for (int i = 1; i <= before.Size(); ++i) EXPECT_EQ(after[i]->GetTag(), before[i]->GetTag());
  const ZavFace* holeAgain = copy.FindByTag<ZavFace>(hole->GetTag());
  ASSERT_NE(holeAgain, nullptr);
  EXPECT_EQ(holeAgain->GetSurface()->GetTag(), cylinder->GetTag());
  EXPECT_EQ(again->GetShell(holeAgain)->GetTag(), shell->GetTag());
  ASSERT_NE(copy.FindByTag<ZavSurface>(plane->GetTag()), nullptr);
  EXPECT_TRUE(copy.FindByTag<ZavSurface>(plane->GetTag())->IsPlane());
  // Shared cells are shared again, and new objects get tags of their own.
  const ZavBody* skinAgain = copy.FindByTag<ZavBody>(skin->GetTag());
  // Contains must find the very face object that the block got back, not an equal copy of it.
  EXPECT_TRUE(skinAgain->Contains(FaceAt(copy.FindByTag<ZavBody>(block->GetTag()), {50, 30, 0})));
  EXPECT_GT(copy.CreateBody()->GetTag(), plane->GetTag());
}

TEST_F(Record, KeepsWhatFacesMean) {
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5);
  std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, block));
  ASSERT_EQ(op->Run(), 0);
  ZavLiveBody* live = op->GetResult()->GetLiveBody();
  live->SetDRepOptions(ZavLiveBody::Options{ZavDRepBehavior::DirectEditing, 2, ZavIndustry_Plastic});
  // The mark goes on the plain block and not on the recognised body, so reading must keep the two
  // apart: 3 for the one, 0 for the other.
  ZavLiveBodyValidityServices::SetNotValid(block, 3);
  ZavListPtrZavDeclarativeManifold before, after;
  live->GetDeclarativeManifolds(before);

  ZavGeoFactory copy;
  std::istringstream stream(Write());
  copy.Read(stream);
  // The tag is that of the operator's result, since the live body hangs on this one.
  const ZavBody* again = copy.FindByTag<ZavBody>(op->GetResult()->GetTag());
  ASSERT_NE(again->GetLiveBody(), nullptr);
  const ZavLiveBody::Options* options = again->GetLiveBody()->GetDRepOptions();
  ASSERT_NE(options, nullptr) << "else edits for another purpose would take these features for theirs";
  EXPECT_EQ(options->application, ZavDRepBehavior::DirectEditing);
  EXPECT_EQ(options->originModeler, 2);
  EXPECT_EQ(options->industry, ZavIndustry_Plastic);
  EXPECT_EQ(ZavLiveBodyValidityServices::GetStatus(again), 0);
  EXPECT_EQ(ZavLiveBodyValidityServices::GetStatus(copy.FindByTag<ZavBody>(block->GetTag())), 3);
  again->GetLiveBody()->GetDeclarativeManifolds(after);
  ASSERT_EQ(after.Size(), before.Size());
  for (int i = 1; i <= before.Size(); ++i) {
    EXPECT_EQ(after[i]->GetTag(), before[i]->GetTag());
    EXPECT_EQ(after[i]->GetType(), before[i]->GetType());
  }
  ZavBoneFillet* fillet = again->GetLiveBody()->GetDeclarativeManifold(FaceAt(again, {50, 1, 39}))->GetAsBoneFillet();
  ASSERT_NE(fillet, nullptr);
  EXPECT_NEAR(fillet->GetRadius(), 5, 1e-6);
  ZavListPtr<ZavJointFillet> joints;
  fillet->GetJoints(again->GetLiveBody(), joints);
  // Each ribbon meets the rounded corner at one of its ends only; its other end runs out at the
  // side of the block.
  EXPECT_EQ(joints.Size(), 1);
}

TEST_F(Record, RefusesDamageAndStaysEmpty) {
  scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  const std::string bytes = Write();
  // Nothing at all, a few foreign letters, a record cut in half, and one that lacks just its last
  // byte.
  std::vector<std::string> damaged{"", "solid", bytes.substr(0, bytes.size() / 2), bytes.substr(0, bytes.size() - 1)};
  for (const size_t at : {size_t(20), bytes.size() / 3, bytes.size() - 40}) {
    damaged.push_back(bytes);
    // Exclusive or with a value other than zero changes the byte whatever it was, so each of these
    // records truly differs from the sound one.
    damaged.back()[at] ^= 0x55;
  }
  for (const std::string& each : damaged) {
    ZavGeoFactory factory;
    std::istringstream stream(each);
    EXPECT_THROW(factory.Read(stream), ZavError) << each.size();
    ZavListPtrZavBody bodies;
    factory.GetBodies(bodies);
    // A failed read leaves no half-built bodies, and the next tag is 1 as in a new factory.
    EXPECT_TRUE(bodies.IsEmpty());
    EXPECT_EQ(factory.CreateBody()->GetTag(), 1u);
  }
  std::istringstream stream(bytes);
  EXPECT_THROW(scene.factory.Read(stream), ZavError);  // it holds something
}

// A sound curve has far more poles times knots than its record has bytes.
TEST_F(Record, KeepsCurvesWithManyPoles) {
  // A curve without inner repeats has poles - degree + 1 distinct knots, here 200 - 3 + 1 = 198.
  constexpr int Poles = 200, Degree = 3, Knots = Poles - Degree + 1;
  TColgp_Array1OfPnt poles(1, Poles);
  TColStd_Array1OfReal knots(1, Knots);
  TColStd_Array1OfInteger repeats(1, Knots);
  for (int i = 1; i <= Poles; ++i) poles(i) = gp_Pnt(i, i % 7, 0);
  // The end knots count Degree + 1 times, so that the repeats add up to poles + degree + 1: 196 +
  // 2 * 4 = 204. The kernel refuses a curve where this sum is wrong.
  for (int i = 1; i <= Knots; ++i) knots(i) = i, repeats(i) = i == 1 || i == Knots ? Degree + 1 : 1;
  const Handle(Geom_BSplineCurve) curve = new Geom_BSplineCurve(poles, knots, repeats, Degree);
  const ZavBody* wire = ZavBodyOf(scene.factory, BRepBuilderAPI_MakeEdge(curve).Edge());
  const std::string bytes = Write();
  // Makes sure the case is the one meant: 200 * 198 = 39600 is more than the record has bytes, so
  // a check that multiplies both counts would refuse a sound curve.
  ASSERT_LT(bytes.size(), size_t(Poles * Knots));

  ZavGeoFactory copy;
  std::istringstream stream(bytes);
  copy.Read(stream);
  EXPECT_EQ(copy.FindByTag<ZavBody>(wire->GetTag())->GetNbCells(1), wire->GetNbCells(1));
}

// The kernel's reader makes room for them before it looks whether they are there.
TEST_F(Record, RefusesMorePolesThanItCanHold) {
  // Converted to splines, edges and faces are recorded with counts of poles, which lines and
  // planes don't have.
  ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*scene.Block(100, 60, 40)), true).Shape());
  const std::string sound = Write();
  struct Case {
    const char* section;
    // The length is given to the strings because they contain zero bytes, where a plain literal
    // would end. Both must be equally long, so that nothing behind them shifts.
    std::string counts, damaged;
  };
  // Of a line its poles and knots; of a plane rows and columns of poles.
  for (const Case& each : {Case{"Curves ", std::string("\2\0\0\0\2\0\0\0", 8), std::string("\2\0\0\x70\2\0\0\0", 8)},
                           Case{"Surfaces ", std::string("\2\0\0\0\2\0\0\0", 8), std::string("\0\4\0\0\0\4\0\0", 8)}}) {
    // Each case starts from the sound record, so that only one count is wrong at a time.
    std::string bytes = sound;
    // The section's name is found first, since the same eight bytes may stand elsewhere before it.
    const size_t counts = bytes.find(each.counts, bytes.find(each.section));
    ASSERT_NE(counts, std::string::npos) << each.section;
    bytes.replace(counts, each.counts.size(), each.damaged);
    bytes.replace(bytes.find("PLXR") + 5, 8, 8,
                  '\0');  // its checksum is not to be looked at, and the one at the end right
    // FNV-1a over everything but the last 8 bytes, which hold the sum itself. It must be computed
    // after both replacements, or the read would fail on the checksum and never reach the counts.
    std::uint64_t sum = 0xcbf29ce484222325u;
    for (size_t i = 0; i < bytes.size() - 8; ++i) sum = (sum ^ static_cast<unsigned char>(bytes[i])) * 0x100000001b3u;
    std::memcpy(&bytes[bytes.size() - 8], &sum, 8);
    ZavGeoFactory factory;
    std::istringstream stream(bytes);
    try {
      factory.Read(stream);
      ADD_FAILURE() << "it was read: " << each.section;
    } catch (const ZavError& error) {
      // The parameter proves the reason: the count was refused, not the checksum or a failed
      // allocation.
      EXPECT_THAT(error.GetParameters(), testing::ElementsAre("a number beyond its size"));
    }
  }
}
