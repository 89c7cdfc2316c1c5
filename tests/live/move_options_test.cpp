/*
 * Checks the options for moving faces of a solid: repeated instances, planes of symmetry, filled
 * gaps, limits, several transformations and stored records. The usual path is that Move gets a
 * body, points that pick faces and a transformation, options are set on the operator it returns,
 * Run computes, and the volume of GetResult is compared with one worked out by hand. Options have
 * to be set before the Run that is to use them, and an operator may be run again with new values.
 * Bodies, factory, journal and behavior come from the fixture's scene, which the cases within a
 * test share.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "MovedFaces.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxDebug.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeTransformFaceImpl.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavWumBaseServices.h"

// Instances of a pattern stay equal, and stay a pattern.
TEST_F(MovedFaces, WhatHappensToOneInstanceHappensToAll) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  auto copy = Move(plate, pocket, By(25, 0));
  // Two duplicates and the original make three pockets, at x = 10, 35 and 60, each 10 by 10 and 5
  // deep.
  copy->SetNbDuplicatedInstances(2, true);
  ASSERT_EQ(copy->Run(), 0);
  ZavBody* row = copy->GetResult();
  // Counts patterns, not their instances: three equal pockets that belong together give 1.
  const auto patterns = [](const ZavBody* body) {
    return ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators().size();
  };
  // The first x picks the original's floor, the second that of a copy, so it must not matter which
  // instance is touched.
  for (const double x : {15, 40}) {
    auto floor = Move(row, {{x, 15, 5}}, Up(-1));
    for (const double depth : {1, 2}) {
      // Replaces the Up(-1) given at creation. Depth 2 must take away 3 * 100 * 2 = 600 from row;
      // if it were added to the run before, it would be 900.
      floor->SetMathTransformation(Up(-depth));
      ASSERT_EQ(floor->Run(), 0);
      EXPECT_NEAR(Volume(row) - Volume(floor->GetResult()), 3 * 100 * depth, 0.01);
      EXPECT_EQ(patterns(floor->GetResult()), 1u);
    }
  }

  // Around an axis each of them goes its own way.
  ZavBody* disc = scene.Drilled(scene.Cylinder(0, 0, 50, 10), {{30, 0, 5}});
  // The picked wall at x = 35 belongs to a hole around x = 30. Five further turns of 60 degrees
  // make six holes in a full circle.
  auto ring = Move(disc, {{35, 0, 5}}, ZavMathTransformation(ZavMathLine({0, 0, 0}, {0, 0, 1}), std::numbers::pi / 3));
  ring->SetNbDuplicatedInstances(5, true);
  ASSERT_EQ(ring->Run(), 0);
  auto out = Move(ring->GetResult(), {{35, 0, 5}}, By(6, 0));
  ASSERT_EQ(out->Run(), 0);
  EXPECT_EQ(patterns(out->GetResult()), 1u);
  // The picked hole goes from x = 30 to 36, so its wall is met at 31 and 41. The opposite one must
  // go to -36, away from the axis, and not to -24 as the same translation would take it.
  for (const double x : {-41, -31, 31, 41}) EXPECT_EQ(FaceAt(out->GetResult(), {x, 0, 5})->Locate({x, 0, 5}), 0) << x;
}

// The plane lies at x = 50, so a point at x has its partner at 100 - x. Only one side is picked in
// each case, and the point called other has to be on the wall that moved along on the opposite
// side.
TEST_F(MovedFaces, WhatHappensBesideAPlaneOfSymmetryHappensOnBothSides) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const struct {
    const char* name;
    ZavMathPoint face;
    ZavMathTransformation move;
    ZavRiloShapeRevolPrismMode mode;
    double volume;
    ZavMathPoint other;
  } cases[] = {
      {"hole", {80, 30, 5}, By(5, 0), ZavRiloShapeRevolPrismMode_None, Volume(plate), {15, 30, 5}},
      {"side", {100, 30, 5}, By(10, 0), ZavRiloShapeRevolPrismMode_None, Volume(plate) + 12000, {-10, 30, 5}},
      {"turned side",
       {100, 30, 5},
       ZavMathTransformation(ZavMathLine({100, 60, 0}, {0, 0, 1}), std::numbers::pi / 2),
       ZavRiloShapeRevolPrismMode_Revolution,
       Volume(plate) + 2 * 600 * 30 * std::numbers::pi / 2,
       {-30, 60, 5}},
  };
  for (const auto& it : cases) {
    auto op = Move(plate, {it.face}, it.move, it.mode);
    op->SetWumBaseServices(&services);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    EXPECT_EQ(FaceAt(op->GetResult(), it.other)->Locate(it.other) == 1, false) << it.name;
  }

  // What stands on the plane goes along it only.
  ZavBody* middle = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  // The hole around x = 50 is its own mirror image, so a shift of 4 across the plane has to fail
  // while 0 works. The front may have either shift: x runs within its own plane, and only the 7
  // along y changes the solid.
  for (const double by : {0, 4}) {
    auto along = Move(middle, {{55, 30, 5}, {45, 30, 5}}, By(by, 7));
    along->SetWumBaseServices(&services);
    EXPECT_EQ(along->Run() == 0, by == 0);
    auto front = Move(middle, {{10, 0, 5}}, By(by, 7));
    front->SetWumBaseServices(&services);
    EXPECT_EQ(front->Run(), 0);
  }

  // Each side gets up to its own wall.
  auto far = Move(plate, {{100, 30, 5}}, By(1, 0), ZavRiloShapeRevolPrismMode_Prism);
  far->SetWumBaseServices(&services);
  // The wall begins at x = 120, so the picked side travels 20 although the transformation says 1.
  // The other side must stop at x = -20, where the mirrored wall would be.
  far->SetUpToBody(By(1, 0), scene.Block({120, -10, -10}, {130, 70, 20}));
  // The second run must give the same volume, so the mirrored limit may not be turned over again
  // or pile up.
  for (int run = 1; run <= 2; ++run) {
    ASSERT_EQ(far->Run(), 0);
    EXPECT_NEAR(Volume(far->GetResult()), Volume(plate) + 2 * 20 * 600, 0.01);
  }

  // Who looks at a dump sees the two sides in colours.
  auto op = Move(plate, {{80, 30, 5}}, By(5, 0));
  op->SetWumBaseServices(&services);
  ZavHoxOutput text;
  // Dump is what colours the faces, without any Run before it. The top crosses the plane, belongs
  // to neither side and must stay without a colour.
  op->Dump(text);
  const ZavHoxDebug::Color *one = ZavHoxDebug::GetColor(FaceAt(plate, {0, 30, 5})),
                           *other = ZavHoxDebug::GetColor(FaceAt(plate, {100, 30, 5}));
  ASSERT_TRUE(one && other);
  EXPECT_NE(*one, *other);
  EXPECT_EQ(ZavHoxDebug::GetColor(FaceAt(plate, {50, 30, 10})), nullptr);
}

// A plain move would let the leaning neighbours run on; these fill the gap straight.
TEST_F(MovedFaces, FillTheGapAndLeaveTheirNeighbours) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavRiloShapeRevolPrismMode mode;
    ZavMathTransformation move;
    double volume;
  } cases[] = {
      {"prism", ZavRiloShapeRevolPrismMode_Prism, Up(10), 300000},
      {"prism into the solid", ZavRiloShapeRevolPrismMode_Prism, Up(-10), 180000},
      {"turn about the edge at x = 0", ZavRiloShapeRevolPrismMode_Revolution,
       ZavMathTransformation(ZavMathLine({0, 0, 40}, {0, -1, 0}), std::numbers::pi / 2),
       240000 + 6000 * 50 * std::numbers::pi / 2},
  };
  for (const auto& it : cases) {
    // The cases share the block and the journal, so entries about its top from the case before
    // would otherwise still be there when FindLasts looks for the images.
    scene.journal.RemoveAll();
    auto op = Move(block, {{50, 30, 40}}, it.move, it.mode);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    ZavListPtrZavGeometry images;
    scene.journal.FindLasts(FaceAt(block, {50, 30, 40}), images);
    EXPECT_EQ(images.Size(), 1) << it.name;
  }
}

TEST_F(MovedFaces, GoUpToABodyToBothSidesAndNarrower) {
  ZavBody* block = scene.Block(100, 60, 40);
  const double t = std::tan(0.1);
  const struct {
    const char* name;
    ZavRiloShapeRevolPrismMode mode;
    std::function<void(ZavRiloShapeTransformFaceOpe&)> option;
    double volume;
  } cases[] = {
      {"up to a body", ZavRiloShapeRevolPrismMode_Prism,
       [&](auto& op) {
         // The body's lower side at z = 55 sets the height, not the length of Up(1): 6000 * 55 =
         // 330000.
         op.SetUpToBody(Up(1), scene.Block({-10, -10, 55}, {200, 200, 60}));
       },
       330000},
      {"both sides of the middle", ZavRiloShapeRevolPrismMode_Prism,
       [&](auto& op) {
         // The top gets to z = 50, which is 30 above the middle at z = 20. The same below it
         // reaches z = -10, so the height is 60.
         EXPECT_EQ(op.SetBothSideParam(true, ZavMathPlane({0, 0, 20}, {1, 0, 0}, {0, 1, 0})), S_OK);
       },
       360000},
      {"leaning sides", ZavRiloShapeRevolPrismMode_DraftedExtrude,
       [&](auto& op) { op.SetExtrudeDraftParam(0.1, false, false); },
       240000 + 60000 - 160 * 100 * t + 4 * 1000 / 3. * t * t},
  };
  for (const auto& it : cases) {
    auto op = Move(block, {{50, 30, 40}}, Up(10), it.mode);
    it.option(*op);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    // Eight times the volume is that of a solid with all lengths doubled; the tolerance is wider
    // to match.
    EXPECT_NEAR(VolumeOfReplay(*op), it.volume * 8, 0.1) << it.name;
  }
}

TEST_F(MovedFaces, OptionsOfAGapNeedOneToFill) {
  auto op = Move(scene.Block(10, 10, 10), {{5, 5, 10}}, Up(5));
  // Values that ask for nothing special, such as an angle of 0, are accepted even without a gap.
  op->SetRevolModeAngle(0);
  op->SetKeepDanglingFaces(true);
  // This one refuses by its return value, whereas the setters below throw.
  EXPECT_EQ(op->SetBothSideParam(true, ZavMathPlane()), E_FAIL);
  EXPECT_THROW(op->SetRevolModeAngle(0.5), ZavError);
  EXPECT_THROW(op->SetExtrudeDraftParam(0.1, false, false), ZavError);
  EXPECT_THROW(op->SetKeepInitialFaces(true), ZavError);
  EXPECT_THROW(op->SetRequireVolumicResult(true), ZavError);
  EXPECT_THROW(op->SetUpToBody(Up(5), scene.Block(20, 20, 20)), ZavError);
}

// Every further run begins at the input and takes the newest values.
TEST_F(MovedFaces, FurtherRunsBeginAtTheInput) {
  auto prism = Move(scene.Block(100, 60, 40), {{50, 30, 40}}, Up(10), ZavRiloShapeRevolPrismMode_Prism);
  ASSERT_EQ(prism->Run(), 0);
  prism->SetMathTransformation(Up(20));
  ASSERT_EQ(prism->Run(), 0);
  // 6000 * (40 + 20). Had the second run gone on from the first result, it would be 420000.
  EXPECT_NEAR(Volume(prism->GetResult()), 360000, 0.01);

  // One half of a hole stands for the whole of it.
  auto copy = Move(scene.Drilled(scene.Block(100, 60, 10), {{15, 30, 5}}), {{20, 30, 5}}, By(20, 0));
  for (const int count : {1, 3}) {
    copy->SetNbDuplicatedInstances(count, false);
    ASSERT_EQ(copy->Run(), 0);
    // A hole of radius 5 through a thickness of 10 takes 250 * pi, and the original counts besides
    // its copies: two holes for a count of 1, four for 3.
    EXPECT_NEAR(Volume(copy->GetResult()), 60000 - (count + 1) * 250 * std::numbers::pi, 0.01);
  }
}

// Also for faces that were named at creation, or for some of them, and for those that come again with others.
TEST_F(MovedFaces, TheNewestValueOfAFaceCounts) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *right = FaceAt(block, {100, 30, 20}), *back = FaceAt(block, {50, 60, 20}),
          *top = FaceAt(block, {50, 30, 40});
  // Runs the same steps on each of the three operators below, whichever way they were created.
  const auto check = [&](auto op) {
    op->SetDRepBehavior(&scene.behavior);
    // A failed ASSERT_EQ leaves only this lambda, so the steps after it are still tried.
    const auto expect = [&](double volume) {
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    };
    // Each face follows just the part of the way along its normal: right takes the 10, back the
    // 20.
    op->AppendOtherTransformation({right, back}, By(10, 20));
    expect(110 * 80 * 40);
    // The general transformation, coming later, also overrides what was appended for the two faces
    // named at creation.
    op->SetMathTransformation(By(20, 30));
    expect(120 * 90 * 40);
    op->AppendOtherTransformation({back}, By(0, -10));
    expect(120 * 50 * 40);
    // Back goes to 60 + 10 and not on from 50, since values replace each other. Top was not named
    // at creation and joins here.
    op->AppendOtherTransformation({back, top}, By(0, 10, 10));
    expect(120 * 70 * 50);
    op->AppendOtherTransformation({top}, Up(20));
    expect(120 * 70 * 60);
    op->AppendOtherTransformation({right, back}, By(5, 5));
    expect(105 * 65 * 60);
  };
  check(ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {right, back}, By(5, 5)));
  check(ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block, {right, back}, By(5, 5)));
  check(ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, block, {right, back}, By(5, 5)));
}

// What a record did not hold yet has its default.
TEST_F(MovedFaces, OldRecordsAreRead) {
  // Writes its input in the layout of a chosen version, from 1 to 10, so that reading can be tried
  // on each. It calls the WriteInput of ZavRiloShapeModifyFaceImpl directly and writes the part
  // for the transformation itself. The fields and their order must stay as they are, because they
  // stand for records that exist already.
  class OldRecord : public ZavRiloShapeTransformFaceImpl {
   public:
    using ZavRiloShapeTransformFaceImpl::ZavRiloShapeTransformFaceImpl;
    short version = 1;
    void RequireDefinitionOfInputAndOutputObjects() override {
      AddInputBody(GetInputBody());
      AddInputObject(GetInputFacesToModify()[1]);
      ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
    }
    void WriteInput(ZavMathStream& stream) override {
      ZavRiloShapeModifyFaceImpl::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      stream.WriteLong(1, "NbFacesToTransform");
      if (version >= 2) stream.WriteObject(GetInputFacesToModify()[1], "");
      stream.Write(Up(10), "FaceTransformation");
      stream.WriteBoolean(false, "DuplicateMode");
      stream.WriteLong(0, "NbInstances");
      if (version >= 2) {
        stream.WriteBoolean(false, "PasteMode");
        stream.WriteULong(0, "");
        stream.WriteLong(0, "");
      }
      if (version >= 3) stream.WriteBoolean(true, "GetTryToCloseForPasteMode");
      if (version >= 4) stream.WriteBoolean(false, "DrepPattern");
      ZavOperatorRecord record(stream);
      // The mode has three forms: none up to version 5, a plain number in 6 and 7, with an angle
      // only in 7, and the whole block of data from 8 on.
      if (version >= 8) ZavfynRevolPrismData().Exchange(record);
      // Prism is written here although the operator is created with None. For the top of an
      // upright block both give 300000, so one expected volume serves all versions.
      if (version == 6 || version == 7) stream.WriteLong(ZavRiloShapeRevolPrismMode_Prism, "RevolPrismMode");
      if (version == 7) stream.WriteDouble(0, "RevolAngle");
      if (version >= 9) stream.WriteBoolean(false, "CloningMode");
      if (version >= 10) stream.WriteULong(0, "");
      // These inputs came with version 5 but stay last, behind the fields of versions 6 to 10.
      if (version >= 5) ZavRiloShapeModifyFaceInputs(*this).Exchange(record);
      stream.CloseWriteStreamHeader();
    }
  };
  ZavBody* block = scene.Block(100, 60, 40);
  for (short version = 1; version <= 10; ++version) {
    auto impl = std::make_unique<OldRecord>(&scene.factory, ZavListPtrZavBody{block}, &scene.configuration,
                                            ZavListPtrZavFace{FaceAt(block, {50, 30, 40})}, Up(10),
                                            ZavRiloShapeRevolPrismMode_None);
    // Has to be set before impl is moved into the operator, which leaves the pointer empty.
    impl->version = version;
    ZavRiloShapeTransformFaceOpe op(&scene.factory, scene.topData, std::move(impl));
    EXPECT_NEAR(VolumeOfReplay(op), 300000 * 8, 0.1) << version;
  }
}
