// What a program around the edits counts on: data that need no arguments, a journal over many edits, stops and refusals
// that say what they are, values that are looked at, and quiet.

#include <gtest/gtest.h>

#include <BRepGProp_Face.hxx>
#include <functional>
#include <iostream>
#include <limits>
#include <numbers>

#include "EditEffort.h"
#include "QelScopedTimer.h"
#include "Solids.h"
#include "VopLoggerInterface.h"
#include "ZavBodyKernel.h"
#include "ZavDefeatureOpe.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynAutoPartitioningOpe.h"

namespace {

class HostProgram : public testing::Test {
 protected:
  auto Move(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way) {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, body, {FaceAt(body, face)}, way);
  }
  ZavListPtrZavGeometry ImagesOf(ZavFace* face) const {
    ZavListPtrZavGeometry images;
    data.GetJournal()->FindLasts(face, images);
    return images;
  }

  Scene scene;  // its solids alone
  const ZavTopData data;
};

}  // namespace

TEST_F(HostProgram, NeedsNoMoreThanDataToKeepFeatures) {
  ZavBody* bevelled = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto move = Move(bevelled, {50, 0, 10}, By(0, -10));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_NEAR(Volume(move->GetResult()), 100 * 70 * 40 - 5 * 5 / 2. * 100, 1e-3);
}

TEST_F(HostProgram, FollowsFacesOverSeveralEdits) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *side = FaceAt(block, {100, 30, 20}), *top = FaceAt(block, {50, 30, 40}), *left = FaceAt(block, {0, 30, 20});
  const auto drag = Move(block, {100, 30, 20}, By(5, 0));
  ASSERT_EQ(drag->Run(), 0);
  drag->SetMathTransformation(By(10, 0));
  ASSERT_EQ(drag->Run(), 0);  // takes the place of the first run
  const auto lift = Move(drag->GetResult(), {50, 30, 40}, Up(5));
  ASSERT_EQ(lift->Run(), 0);
  ZavBody* result = lift->GetResult();
  EXPECT_EQ(ImagesOf(side), ZavListPtrZavGeometry{FaceAt(result, {110, 30, 20})});
  EXPECT_EQ(ImagesOf(top), ZavListPtrZavGeometry{FaceAt(result, {50, 30, 45})});
  EXPECT_EQ(ImagesOf(left), ZavListPtrZavGeometry{FaceAt(result, {0, 30, 20})});

  const int before = data.GetJournal()->GetNbItems();
  lift->SetMathTransformation(Up(-200));
  ASSERT_NE(lift->Run(), 0);
  EXPECT_LT(data.GetJournal()->GetNbItems(), before) << "the run that was refused left what the one before it did";
  EXPECT_EQ(ImagesOf(side), ZavListPtrZavGeometry{FaceAt(drag->GetResult(), {110, 30, 20})});
}

TEST_F(HostProgram, StopsEveryOperatorAndRunsItAgain) {
  static bool wantsToStop;
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 4}});
  const auto options = ZavCreateDefeatureRunOptions();
  options->SetRecognizeHoles(true), options->SetSelectAllFacesFromHoles(true);
  const auto move = Move(drilled, {100, 30, 20}, By(10, 0));
  const auto defeature = ZavCreateDefeatureOpe(&scene.factory, &data, drilled, options.get());
  const auto partition = ZavCreatefynAutoPartitioningOpe(&scene.factory, data, *drilled);
  for (ZavPersistentOperator* op :
       std::initializer_list<ZavPersistentOperator*>{move.get(), defeature.get(), partition.get()}) {
    op->EnableInterrupt([](int, int) -> unsigned char { return wantsToStop; });
    for (int time : {1, 2}) {
      wantsToStop = true;
      EXPECT_NE(op->Run(), 0);
      EXPECT_EQ(op->GetResult(), nullptr);
      ASSERT_NE(op->GetLastError(), nullptr) << time;
      EXPECT_TRUE(op->GetLastError()->IsInterruption());
      EXPECT_EQ(op->GetLastErrorText(), "The run was stopped.");
    }
    wantsToStop = false;
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastError(), nullptr);
  }
}

TEST_F(HostProgram, IsAskedWhileSearchesGoOn) {
  bool wantsToStop = false;
  const EditEffort::Watch watch([&] { return wantsToStop; });
  const auto spendsMore = [] {
    for (const double start = EditEffort::Worked(); EditEffort::Worked() < start + .2;)
      if (EditEffort::IsSpent()) return false;
    return true;
  };
  EXPECT_TRUE(spendsMore());
  wantsToStop = true;
  EXPECT_FALSE(spendsMore());
  EXPECT_EQ(EditEffort::Left(5), 0);
}

TEST_F(HostProgram, IsToldWhatIsWrongAndWhere) {
  constexpr double NoNumber = std::numeric_limits<double>::quiet_NaN(),
                   Infinite = std::numeric_limits<double>::infinity();
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 5}});
  const ZavListPtrZavFace side{FaceAt(block, {100, 30, 20})}, hole{FaceAt(block, {35, 30, 20})}, none{nullptr};
  ZavBody* other = scene.Block(20, 20, 20);
  const ZavListPtrZavFace gone{FaceAt(other, {10, 0, 5})};
  scene.factory.Remove(other);
  ZavGeoFactory* factory = &scene.factory;
  using Edit = std::unique_ptr<ZavRiloShapeOperator>;
  const auto lean = [&](const ZavListPtrZavFace& faces, const ZavListPtrZavFace& about, double angle = .1) -> Edit {
    auto op = ZavCreateRiloShapeDraftFaceOpe(factory, &data, block, faces, angle);
    op->SetNeutral(about);
    return op;
  };
  const auto copies = [&](int count, double step) -> Edit {
    auto op = ZavCreateRiloShapeTransformFaceOpe(factory, &data, block, hole, By(step, 0));
    op->SetNbDuplicatedInstances(count, true);
    return op;
  };
  struct {
    const char *what, *text;
    Edit edit;
    bool hasCells = true;
  } const cases[] = {
      {"move by no number", "A value is no finite number.",
       ZavCreateRiloShapeTransformFaceOpe(factory, &data, block, side, By(NoNumber, 0))},
      {"offset without end", "A value is no finite number.",
       ZavCreateRiloShapeThicknessFaceOpe(factory, &data, block, side, Infinite)},
      {"offset beyond everything", "A value is larger than any model.",
       ZavCreateRiloShapeThicknessFaceOpe(factory, &data, block, side, 1e9)},
      {"bevel by no number", "A value is no finite number.",
       ZavCreateRiloShapeChamferOpe(factory, &data, block, {EdgeNear(block, {100, 0, 20})}, {},
                                    ZavDynChamfer_TwoLengths, 2, Infinite)},
      {"copies without end", "There are more copies than any body holds.", copies(std::numeric_limits<int>::max(), 30)},
      {"lean about nothing", "A selected face, edge or feature is gone, or there is none.", lean(side, none)},
      {"lean about what is gone", "A selected face, edge or feature is gone, or there is none.", lean(side, gone)},
      {"lean of nothing", "A selected face, edge or feature is gone, or there is none.", lean(none, side), false},
      {"lean too far", "The angle must be less than a right one.", lean(side, {FaceAt(block, {70, 30, 0})}, 1.7)},
      {"round nothing", "There is no edge to work on.", ZavCreateRiloShapeFilletOpe(factory, &data, block), false},
      {"move of nothing", "There is no face to move.",
       ZavCreateRiloShapeTransformFaceOpe(factory, &data, block, ZavListPtrZavFace(), By(5, 0)), false},
      {"offset of nothing", "There is no face to offset.",
       ZavCreateRiloShapeThicknessFaceOpe(factory, &data, block, {}, 5), false},
      {"erase nothing", "There is nothing to erase.",
       ZavCreateRiloShapeEraseFaceOpe(factory, &data, block, ZavListPtrZavFace()), false},
      {"move through the other side", "Nothing of the solid is left.",
       ZavCreateRiloShapeTransformFaceOpe(factory, &data, block, side, By(-120, 0))},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    EXPECT_NE(each.edit->Run(), 0);
    EXPECT_EQ(each.edit->GetResult(), nullptr);
    EXPECT_EQ(each.edit->GetLastErrorText(), each.text);
    EXPECT_EQ(!each.edit->GetLastErrorCells().IsEmpty(), each.hasCells);
  }
  EXPECT_EQ(ZavCreatefynAutoPartitioningOpe(nullptr, data, *block), nullptr);
}

TEST_F(HostProgram, GivesFeaturesOfPlainSolidsNewValues) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &data, round);
  EXPECT_NE(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(scene.Block(9, 9, 9), {0, 5, 5})}), S_OK);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(round, {50, 1.5, 38.5})}), S_OK);
  ZavListPtrZavManifoldParameter values;
  editor->GetManifoldParameters(values);
  for (ZavManifoldParameter* each : values)
    if (each->GetKey() == ZavManifoldParameter::FilletRadius) each->GetAsValue()->SetValue(8);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), 240000 - (1 - std::numbers::pi / 4) * 64 * 100, 1e-2);
}

TEST_F(HostProgram, KeepsItsOutputAndItsLogLevel) {
  std::ostringstream written;
  std::streambuf* const before = std::cout.rdbuf(written.rdbuf());
  std::string caught;
  {
    const ZavHoxOutputCapture capture;
    QelScopedTimer("timer", true).stop();
    VopLoggerInterface::log_info(0) << "log" << std::endl;
    caught = capture.GetText();
  }
  std::cout.rdbuf(before);
  EXPECT_EQ(written.str(), "");
  EXPECT_NE(caught.find("timer: 0s"), std::string::npos) << caught;
  EXPECT_NE(caught.find("log"), std::string::npos) << caught;
}

TEST_F(HostProgram, GetsFacesWhoseNormalsLeaveTheMaterial) {
  const ZavBody* block = scene.Block(100, 60, 40);
  ZavListPtrZavFace faces;
  block->GetAllFaces(faces);
  for (const ZavFace* face : faces) {
    const ZavSurParam inside = face->GetInnerParam();
    gp_Pnt point;
    gp_Vec normal;
    BRepGProp_Face(ZavFaceOf(*face, *block)).Normal(inside.GetParamU(), inside.GetParamV(), point, normal);
    EXPECT_GT(normal.Dot(gp_Vec(gp_Pnt(50, 30, 20), point)), 0);
  }
  EXPECT_THROW(ZavFaceOf(*faces[1], *scene.Block(1, 1, 1)), ZavError);
}
