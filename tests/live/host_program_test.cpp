// What a program around the edits counts on: data that need no arguments, a journal over many edits, stops and refusals
// that say what they are, values that are looked at, and quiet.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepGProp_Face.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeHalfSpace.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <chrono>
#include <functional>
#include <gp_Pln.hxx>
#include <iostream>
#include <limits>
#include <numbers>

#include "EditEffort.h"
#include "QelScopedTimer.h"
#include "Solids.h"
#include "VopLoggerInterface.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDefeatureOpe.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavRecognizers.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCornerFaceOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtrapolOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWholeShape.h"
#include "ZavfynAutoPartitioningOpe.h"

namespace {

// Runs edits on solids of a scene with nothing but a default ZavTopData, and checks what a calling
// program gets to see: volumes, faces, errors, warnings and printed text. Operators take a body
// and the data, and their results can be the input of further operators. The journal in the shared
// data links the faces of each input to those of its result, so a face can be followed over a
// chain of edits. Later tests start from shapes of the modelling kernel and trace their faces into
// the results.
class HostProgram : public testing::Test {
 protected:
  // Makes the operator without running it, so that a test can change the way or set a callback
  // first. The point has to lie on a face of the very body that is passed.
  auto Move(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way) {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, body, {FaceAt(body, face)}, way);
  }
  // Asks the journal for what a face has become after the last edit, not after the next one, so
  // the answer changes with each run that is recorded.
  ZavListPtrZavGeometry ImagesOf(ZavFace* face) const {
    ZavListPtrZavGeometry images;
    data.GetJournal()->FindLasts(face, images);
    return images;
  }

  Scene scene;  // its solids alone
  // Const, and yet its journal fills up, as operators record their runs through it.
  const ZavTopData data;
};

}  // namespace

TEST_F(HostProgram, NeedsNoMoreThanDataToKeepFeatures) {
  ZavBody* bevelled = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto move = Move(bevelled, {50, 0, 10}, By(0, -10));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  // The side takes its bevel along: the block is now 70 deep, and the triangle of 5 * 5 / 2 still
  // runs along 100, which leaves 278750.
  EXPECT_NEAR(Volume(move->GetResult()), 100 * 70 * 40 - 5 * 5 / 2. * 100, 1e-3);
}

TEST_F(HostProgram, FollowsFacesOverSeveralEdits) {
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *side = FaceAt(block, {100, 30, 20}), *top = FaceAt(block, {50, 30, 40}), *left = FaceAt(block, {0, 30, 20});
  const auto drag = Move(block, {100, 30, 20}, By(5, 0));
  ASSERT_EQ(drag->Run(), 0);
  drag->SetMathTransformation(By(10, 0));
  ASSERT_EQ(drag->Run(), 0);  // takes the place of the first run
  // Works on the result of the first edit, so the journal has to lead across two bodies from here
  // on.
  const auto lift = Move(drag->GetResult(), {50, 30, 40}, Up(5));
  ASSERT_EQ(lift->Run(), 0);
  ZavBody* result = lift->GetResult();
  // The side is at 110, not at 115: the two runs of the drag do not add up.
  EXPECT_EQ(ImagesOf(side), ZavListPtrZavGeometry{FaceAt(result, {110, 30, 20})});
  EXPECT_EQ(ImagesOf(top), ZavListPtrZavGeometry{FaceAt(result, {50, 30, 45})});
  // Neither edit moves this face, and the journal still leads from it into the last body.
  EXPECT_EQ(ImagesOf(left), ZavListPtrZavGeometry{FaceAt(result, {0, 30, 20})});

  // Counted while the successful lift is still recorded, as the refused run has to end up below
  // this number.
  const int before = data.GetJournal()->GetNbItems();
  // The top of a block 40 high cannot go down by 200, so this run has to fail.
  lift->SetMathTransformation(Up(-200));
  ASSERT_NE(lift->Run(), 0);
  EXPECT_LT(data.GetJournal()->GetNbItems(), before) << "the run that was refused left what the one before it did";
  // With the lift gone from the journal, the trail of the side ends in the result of the drag.
  EXPECT_EQ(ImagesOf(side), ZavListPtrZavGeometry{FaceAt(drag->GetResult(), {110, 30, 20})});
}

TEST_F(HostProgram, StopsEveryOperatorAndRunsItAgain) {
  bool wantsToStop = false;
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 4}});
  const auto options = ZavCreateDefeatureRunOptions();
  options->SetRecognizeHoles(true), options->SetSelectAllFacesFromHoles(true);
  const auto move = Move(drilled, {100, 30, 20}, By(10, 0));
  const auto defeature = ZavCreateDefeatureOpe(&scene.factory, &data, drilled, options.get());
  const auto partition = ZavCreatefynAutoPartitioningOpe(&scene.factory, data, *drilled);
  for (ZavPersistentOperator* op :
       std::initializer_list<ZavPersistentOperator*>{move.get(), defeature.get(), partition.get()}) {
    // The callback holds a reference to the flag, so changing the flag is enough to stop or
    // release later runs of the same operator.
    op->EnableInterrupt([&](int, int) { return wantsToStop; });
    // Stopped twice in a row, since the first stop must not use up the callback or leave a state
    // in which the second run answers otherwise.
    for (int time : {1, 2}) {
      wantsToStop = true;
      EXPECT_NE(op->Run(), 0);
      EXPECT_EQ(op->GetResult(), nullptr);
      ASSERT_NE(op->GetLastError(), nullptr) << time;
      EXPECT_TRUE(op->GetLastError()->IsInterruption());
      EXPECT_EQ(op->GetLastErrorText(), "The run was stopped.");
    }
    wantsToStop = false;
    // A run that gets through also has to clear the error that the stopped ones left behind.
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastError(), nullptr);
  }
}

TEST_F(HostProgram, IsAskedWhileSearchesGoOn) {
  bool wantsToStop = false;
  const EditEffort::Watch watch([&] { return wantsToStop; });
  // Polls for 200 ms and returns true if it was never told to stop. A wish to stop may therefore
  // be noticed with some delay, as long as that happens within this time.
  const auto spendsMore = [] {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
    while (std::chrono::steady_clock::now() < end)
      if (EditEffort::IsSpent()) return false;
    return true;
  };
  EXPECT_TRUE(spendsMore());
  wantsToStop = true;
  EXPECT_FALSE(spendsMore());
  // Once a stop is wanted, nothing remains of a budget of 5 either.
  EXPECT_EQ(EditEffort::Left(5), 0);
}

TEST_F(HostProgram, IsToldWhatIsWrongAndWhere) {
  constexpr double NoNumber = std::numeric_limits<double>::quiet_NaN(),
                   Infinite = std::numeric_limits<double>::infinity();
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 5}});
  // The list none has one entry, which is null. That is another case than an empty list, and the
  // table below has both.
  const ZavListPtrZavFace side{FaceAt(block, {100, 30, 20})}, hole{FaceAt(block, {35, 30, 20})}, none{nullptr};
  ZavBody* other = scene.Block(20, 20, 20);
  // Filled while the other block still exists. After the removal the list names a face whose body
  // is no longer there.
  const ZavListPtrZavFace gone{FaceAt(other, {10, 0, 5})};
  scene.factory.Remove(other);
  ZavGeoFactory* factory = &scene.factory;
  using Edit = std::unique_ptr<ZavRiloShapeOperator>;
  const auto hollow = [&](double wall) {
    auto edit = ZavCreateRiloShapeThicknessFaceOpe(factory, &data, block, side);
    edit->SetShellValues(0, wall);
    return edit;
  };
  const auto lean = [&](const ZavListPtrZavFace& faces, const ZavListPtrZavFace& about, double angle = .1) -> Edit {
    auto op = ZavCreateRiloShapeDraftFaceOpe(factory, &data, block, faces, angle);
    op->SetNeutral(about);
    return op;
  };
  // Copies of the hole, each a step along x from the one before. The largest int as a count has to
  // be refused rather than worked through.
  const auto copies = [&](int count, double step) -> Edit {
    auto op = ZavCreateRiloShapeTransformFaceOpe(factory, &data, block, hole, By(step, 0));
    op->SetNbDuplicatedInstances(count, true);
    return op;
  };
  // Stands outside the lambda, because the ribbon gets its address and the edit runs in the loop
  // further down, when the lambda has long returned. A radius of 200 exceeds each side of the
  // block.
  ZavDynFilletRadius wide(200);
  const auto round = [&]() -> Edit {
    auto op = ZavCreateRiloShapeFilletOpe(factory, &data, block);
    op->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(block, {100, 60, 20})}, {&wide}));
    return op;
  };
  // A body of a single face without any volume, for the operators that extend edges or round
  // corners of skins.
  ZavBody* skin = ZavBodyOf(scene.factory, ZavFaceOf(*side[1]));
  // The edits are made here and run in the loop below. Some values lie just beyond a limit: 1.7 is
  // more than pi / 2 = 1.571, a way of -120 is longer than the block's 100, and the box to
  // subtract sticks out by 1 on each side. The box that only touches starts at z = 40, the height
  // of the block, so the two share an area but no volume.
  struct {
    const char *what, *text;
    Edit edit;
    // Whether the error names cells. It is false where no usable face or edge was selected and for
    // the operations between two bodies.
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
      {"hollow by nothing", "The wall would have no thickness.", hollow(0)},
      {"erase nothing", "There is nothing to erase.",
       ZavCreateRiloShapeEraseFaceOpe(factory, &data, block, ZavListPtrZavFace()), false},
      {"replace by nothing", "There is no skin to put in the place of the faces.",
       ZavCreateRiloShapeReplaceFaceOpe(factory, &data, block, side)},
      {"lean by nothing", "There is no neutral element that the faces could lean about.",
       ZavCreateRiloShapeDraftFaceOpe(factory, &data, block, side, .1)},
      {"extend nothing", "There is no edge to extend.", ZavCreateRiloShapeExtrapolOpe(factory, &data, skin), false},
      {"round no corner", "There is no corner to round.", ZavCreateRiloShapeCornerFaceOpe(factory, &data, skin), false},
      {"subtract all", "Nothing of the solid is left.",
       ZavCreateRiloShapeSingleBooleanOpe(factory, &data, block, scene.Block({-1, -1, -1}, {101, 61, 41}),
                                          ZavClashSolver_Difference),
       false},
      {"keep what is elsewhere", "The bodies have nothing in common.",
       ZavCreateRiloShapeSingleBooleanOpe(factory, &data, block, scene.Block({200, 0, 0}, {210, 9, 9}),
                                          ZavClashSolver_Intersection),
       false},
      {"keep what only touches", "The bodies have nothing in common.",
       ZavCreateRiloShapeSingleBooleanOpe(factory, &data, block, scene.Block({10, 10, 40}, {20, 20, 60}),
                                          ZavClashSolver_Intersection),
       false},
      {"round far too wide", "The radius is larger than the solid.", round()},
      {"move through the other side", "Nothing of the solid is left.",
       ZavCreateRiloShapeTransformFaceOpe(factory, &data, block, side, By(-120, 0))},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    EXPECT_NE(each.edit->Run(), 0);
    // A refused edit must not hand out anything, not even a partial body.
    EXPECT_EQ(each.edit->GetResult(), nullptr);
    EXPECT_EQ(each.edit->GetLastErrorText(), each.text);
    EXPECT_EQ(!each.edit->GetLastErrorCells().IsEmpty(), each.hasCells);
  }
  // Without a factory there is no operator that could carry an error, so the answer is null.
  EXPECT_EQ(ZavCreatefynAutoPartitioningOpe(nullptr, data, *block), nullptr);
}

// What the kernel raises is no std::exception.
TEST_F(HostProgram, GetsTheLibrarysErrorsForWhatTheKernelRefuses) {
  constexpr double NoNumber = std::numeric_limits<double>::quiet_NaN();
  ZavGeoFactory& factory = scene.factory;
  const ZavMathAxis axes;
  // Drops the body that it gets, as only the error matters here.
  const auto enter = [&](const TopoDS_Shape& shape) { ZavSolidBodyOf(factory, shape); };
  // Radii that are negative or no number, a point without a place, a null shape, solids that are
  // tiny or as thin as 1e-6, and half spaces, which are solids without end. The half space goes
  // through both ways into the library.
  const std::function<void()> calls[] = {
      [&] { factory.CreateCylinder(axes, -3); },
      [&] { factory.CreateSphere(axes, NoNumber); },
      [&] { factory.CreateTorus(axes, 3, -5); },
      [&] {
        factory.CreateVertex({NoNumber, 0, 0});
      },
      [&] { enter({}); },
      [&] { enter(BRepPrimAPI_MakeBox(1e-5, 1e-5, 1e-5).Solid()); },
      [&] { enter(BRepPrimAPI_MakeBox(100, 60, 1e-6).Solid()); },
      [&] { enter(BRepPrimAPI_MakeHalfSpace(BRepBuilderAPI_MakeFace(gp_Pln()).Face(), gp_Pnt(0, 0, 1)).Solid()); },
      [&] {
        ZavBodyOf(factory, BRepPrimAPI_MakeHalfSpace(BRepBuilderAPI_MakeFace(gp_Pln()).Face(), {0, 0, 1}).Solid());
      },
  };
  // An exception of another type fails the expectation too. The index of the call is printed,
  // since lambdas have no name.
  for (const auto& call : calls) EXPECT_THROW(call(), ZavError) << &call - calls;
}

// The wall of a compartment moves out through the shell: the round of an outer edge is interrupted there.
TEST_F(HostProgram, IsWarnedOnlyOfWhatIsLost) {
  ZavBody* shell =
      scene.Cut(scene.Filleted(scene.Block(50, 60, 100), {{50, 0, 50}}, 1), scene.Block({2, 2, 30}, {49.5, 50, 70}));
  // The wall moves from y = 2 to y = -8 and so past the outer side at y = 0. The compartment
  // reaches x = 49.5 while the round begins at x = 49, so the round is cut between z = 30 and z =
  // 70. Its ends remain, and it must not be reported.
  const auto open = Move(shell, {20, 2, 50}, By(0, -10));
  ASSERT_EQ(open->Run(), 0) << open->GetLastErrorText();
  EXPECT_EQ(open->GetLastWarningText(), "Some faces have no room any more and are gone.");  // the wall itself
}

// Holes, pockets and tops that an edit leaves no room are named; what it is meant to close is not.
TEST_F(HostProgram, IsWarnedOfFeaturesWithoutRoom) {
  // The hole of the first solid spans x = 75 to 85, the top of the second stands 10 above its
  // base, and the third is a plate only 1 thick with a hole from y = 33 to 37.
  ZavBody *drilled = scene.Drilled(scene.Block(100, 60, 40), {{80, 30, 5}}),
          *boss = scene.Joined(scene.Block(100, 60, 20), scene.Block({20, 20, 20}, {60, 40, 30})),
          *plate = scene.Drilled(scene.Block(100, 40, 1), {{50, 35, 2}});
  // The top sinks by tan(0.035) = 0.035 for each unit of y and meets the bottom at about y = 28.6.
  // The back at y = 40 and the hole lie beyond that and are lost.
  const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &data, plate, {FaceAt(plate, {10, 10, 1})}, 0.035);
  lean->SetNeutral({FaceAt(plate, {10, 0, 0.5})});
  // The side stops at x = 60, before the hole, or at x = 80, on its axis. In the second case half
  // of the hole is left, so there is nothing to warn of. The last one lowers the top of the boss
  // exactly to its base, which is meant to close it.
  const auto pass = Move(drilled, {100, 30, 20}, By(-40, 0)), cut = Move(drilled, {100, 30, 20}, By(-20, 0)),
             flush = Move(boss, {40, 30, 30}, Up(-10));
  const std::pair<ZavRiloShapeOperator*, ZavListPtrZavCell> cases[] = {
      {pass.get(), {FaceAt(drilled, {85, 30, 20}), FaceAt(drilled, {75, 30, 20})}},
      {cut.get(), {}},
      {flush.get(), {}},
      {lean.get(), {FaceAt(plate, {50, 40, 0.5}), FaceAt(plate, {52, 35, 0.5}), FaceAt(plate, {48, 35, 0.5})}},
  };
  for (const auto& [op, lost] : cases) {
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastWarningCells().Size(), lost.Size()) << &op - &cases[0].first;
    // Together with the equal size this makes both lists the same, whatever their order.
    EXPECT_TRUE(lost.Difference(op->GetLastWarningCells()).IsEmpty());
  }
}

// A pin half sunk in one side: that one would no longer meet it.
TEST_F(HostProgram, IsToldWhichWallsCannotLean) {
  ZavBody* body = scene.Joined(scene.Block({-50, -30, 0}, {50, 30, 40}), scene.Cylinder(60, 0, 12, 40));
  const ZavListPtrZavFace walls{FaceAt(body, {-50, 20, 5}), FaceAt(body, {50, 25, 20}), FaceAt(body, {0, -30, 20})};
  const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &data, body, walls, 0.2);
  lean->SetNeutral({FaceAt(body, {0, 0, 0})});
  ASSERT_NE(lean->Run(), 0);
  // As lists count from 1, this is the side at x = 50. At an angle of 0.2 it leans in by about 8.1
  // over the height of 40, to x = 41.9, while the pin reaches only to x = 48. The other two walls
  // could lean and are not blamed.
  EXPECT_EQ(lean->GetLastErrorCells(), ZavListPtrZavCell{walls[2]});
}

TEST_F(HostProgram, GivesFeaturesOfPlainSolidsNewValues) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &data, round);
  // A face of another solid is refused, and that must not keep the editor from taking the right
  // one next.
  EXPECT_NE(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(scene.Block(9, 9, 9), {0, 5, 5})}), S_OK);
  // A point on the round, whose axis runs through y = 5, z = 35: 3.5 away in both directions is
  // 4.95, close to the radius of 5.
  ASSERT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(round, {50, 1.5, 38.5})}), S_OK);
  ZavListPtrZavManifoldParameter values;
  editor->GetManifoldParameters(values);
  for (ZavManifoldParameter* each : values)
    if (each->GetKey() == ZavManifoldParameter::FilletRadius) each->GetAsValue()->SetValue(8);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  // A round of radius 8 takes 8 * 8 less a quarter of a disc along 100, about 1373. With the old
  // radius it would be about 537.
  EXPECT_NEAR(Volume(editor->GetResult()), 240000 - (1 - std::numbers::pi / 4) * 64 * 100, 1e-2);
}

TEST_F(HostProgram, GivesPatternsAndDraftsNewValuesOnceTheyAreKnown) {
  // Recognises patterns and drafts in a plain solid first and then opens an editor for the feature
  // at the given point. The agent for drafts has to be added before the run.
  const auto editorOf = [&](ZavBody* plain, const ZavMathPoint& at) {
    const auto known =
        ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, plain, ZavDRepBehavior::Patterns);
    known->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
    EXPECT_EQ(known->Run(), 0);
    auto editor = ZavCreateManifoldEditor(&scene.factory, &data, known->GetResult());
    editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(known->GetResult(), at)});
    return editor;
  };
  // Sets whichever of the two values the feature has. A failed run gives 0, which no expected
  // volume comes near.
  const auto volumeWith = [](ZavManifoldEditor& editor, double value) {
    ZavListPtrZavManifoldParameter values;
    editor.GetManifoldParameters(values);
    for (ZavManifoldParameter* each : values) {
      if (each->GetKey() == ZavManifoldParameter::DraftAngle) each->GetAsValue()->SetValue(value);
      // A count is a whole number, so it is set through the integer value and not like the angle.
      if (each->GetKey() == ZavManifoldParameter::PatternCount)
        each->GetAs<ZavManifoldIntValue>()->SetValue(static_cast<int>(value));
    }
    return editor.Run() == 0 ? Volume(editor.GetResult()) : 0;
  };
  const auto row =
      editorOf(scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {40, 30, 5}, {60, 30, 5}}), {25, 30, 5});
  // Each hole takes 25 * pi * 10 = 250 * pi, and now there are four of them instead of three.
  EXPECT_NEAR(volumeWith(*row, 4), 60000 - 4 * 250 * std::numbers::pi, 1e-3);

  const auto leaning = [&](double angle) {
    ZavBody* block = scene.Block(100, 60, 40);
    ZavListPtrZavFace sides;
    for (const ZavMathPoint& at : {ZavMathPoint(100, 30, 20), {0, 30, 20}, {50, 0, 20}, {50, 60, 20}})
      sides.Append(FaceAt(block, at));
    const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &data, block, sides, angle);
    lean->SetNeutral({FaceAt(block, {50, 30, 0})});
    EXPECT_EQ(lean->Run(), 0);
    // The copy has no tie to the operator that made the draft, so the angle has to be found from
    // the faces alone.
    return ZavBodyOf(scene.factory, BRepBuilderAPI_Copy(ZavShapeOf(*lean->GetResult())).Shape());
  };
  // Half way up, a side that leans by 0.1 has come in by 20 * 0.1 = 2, hence x = 98.
  const auto draft = editorOf(leaning(.1), {98, 30, 20});
  // Changing the angle afterwards has to give the same solid as drafting a fresh block by the new
  // angle.
  EXPECT_NEAR(volumeWith(*draft, .05), Volume(leaning(.05)), 1e-3);
}

TEST_F(HostProgram, KeepsItsOutputAndItsLogLevel) {
  std::ostringstream written;
  // Stands in for the program's own output, so that anything that slips past the capture shows up
  // in written.
  std::streambuf* const before = std::cout.rdbuf(written.rdbuf());
  std::string caught;
  {
    const ZavHoxOutputCapture capture;
    QelScopedTimer("timer", true).stop();
    VopLoggerInterface::log_info(0) << "log" << std::endl;
    // Read before the capture ends with this block, into a string that outlives it.
    caught = capture.GetText();
  }
  // Has to come before the end of the test, as std::cout would otherwise go on using the buffer of
  // a stream that is gone.
  std::cout.rdbuf(before);
  EXPECT_EQ(written.str(), "");
  EXPECT_NE(caught.find("timer: 0s"), std::string::npos) << caught;
  EXPECT_NE(caught.find("log"), std::string::npos) << caught;
}

// What a program knows of faces, such as names and colours, holds for the faces of its own shape.
TEST_F(HostProgram, FindsTheFlatFacesOfItsOwnShapeInResults) {
  const auto pin = [](double radius, double from) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2({50, 30, from}, gp::DZ()), radius, 50).Shape();
  };
  // A through hole of radius 5, widened to 10 from z = 30 upwards, which leaves a flat ring as a
  // floor there.
  const TopoDS_Shape made =
      BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(100, 60, 40).Shape(), pin(5, -1)).Shape(), pin(10, 30));
  gp_Trsf away;
  away.SetTranslation({1, 2, 3});
  // Moved back by the inverse here and forward again by a location below, so both shapes fill the
  // same space and the same points find their faces. They differ in whether their faces carry a
  // location.
  const TopoDS_Shape elsewhere = BRepBuilderAPI_Transform(made, away.Inverted(), true);
  for (const TopoDS_Shape& own : {BRepBuilderAPI_Copy(made).Shape(), elsewhere.Located(TopLoc_Location(away))}) {
    SCOPED_TRACE(own.Location().IsIdentity() ? "made here" : "placed here");
    ZavBody* body = ZavSolidBodyOf(scene.factory, own);
    // Finds the face of the program's shape that belongs to the cell at the point, then looks for
    // that same face in the result. The map compares identity and place, not geometry, so a
    // rebuilt face does not count even if it looks alike.
    const auto keeps = [&](const ZavBody* result, const ZavMathPoint& at) {
      TopTools_IndexedMapOfShape faces;
      TopExp::MapShapes(ZavWholeShapeOf(*result), TopAbs_FACE, faces);
      for (TopExp_Explorer face(own, TopAbs_FACE); face.More(); face.Next())
        if (ZavCellOf(scene.factory, face.Current()) == FaceAt(body, at)) return faces.Contains(face.Current());
      ADD_FAILURE() << "the body has lost it";
      return false;
    };
    // The floor is hit 7 from the axis, between the radii of 5 and 10.
    const ZavMathPoint left(0, 30, 20), floor(57, 30, 30), top(5, 5, 40), front(50, 0, 20);
    for (const ZavMathPoint& at : {left, floor, top, front}) EXPECT_TRUE(keeps(body, at));
    // Both start from the same body. The first moves the right side, the second the bottom.
    const auto wider = Move(body, {100, 30, 20}, By(10, 0)), higher = Move(body, {5, 5, 0}, Up(-5));
    ASSERT_EQ(wider->Run() + higher->Run(), 0);
    EXPECT_TRUE(keeps(wider->GetResult(), left));
    EXPECT_TRUE(keeps(wider->GetResult(), floor));
    // The top borders on the side that moved and has grown with it, so it cannot be the old face.
    // Lowering the bottom leaves it alone.
    EXPECT_FALSE(keeps(wider->GetResult(), top));
    EXPECT_TRUE(keeps(higher->GetResult(), floor));
    EXPECT_TRUE(keeps(higher->GetResult(), top));
  }
}

// Names and colours that a program read with a solid go on to the one that it writes.
TEST_F(HostProgram, FollowsTheFacesOfItsOwnShapeToTheOneThatLeaves) {
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2({50, 30, -1}, gp::DZ()), 5, 50),
                     own = BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(100, 60, 40).Shape(), pin);
  ZavBody* body = ZavSolidBodyOf(scene.factory, own);
  const auto wider = Move(body, {100, 30, 20}, By(10, 0));
  ASSERT_EQ(wider->Run(), 0);
  const ZavListPtrZavFace hole{FaceAt(wider->GetResult(), {55, 30, 20})};
  // Works on the result of the first edit and widens the hole from radius 5 to 6, which is why its
  // wall is looked up at x = 56 afterwards.
  const auto larger = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &data, wider->GetResult(), hole, -1);
  ASSERT_EQ(larger->Run(), 0);
  const ZavWholeShape whole(*larger->GetResult());
  TopTools_IndexedMapOfShape there, found;
  TopExp::MapShapes(whole.GetShape(), TopAbs_FACE, there);
  // Six sides and the wall of the hole.
  EXPECT_EQ(there.Extent(), 7);
  for (TopExp_Explorer face(own, TopAbs_FACE); face.More(); face.Next()) {
    // Leads from a face of the original shape through both edits to the faces that stand for it in
    // the shape that leaves.
    const std::vector<TopoDS_Face> now = whole.Modified(TopoDS::Face(face.Current()), data.GetJournal());
    ASSERT_EQ(now.size(), 1U);
    EXPECT_TRUE(there.Contains(now.front()));
    found.Add(now.front());
  }
  // The map holds each face once, so seven entries mean that no two original faces ended in the
  // same one.
  EXPECT_EQ(found.Extent(), 7);

  const auto filled = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &data, larger->GetResult(),
                                                     {FaceAt(larger->GetResult(), {56, 30, 20})});
  ASSERT_EQ(filled->Run(), 0);
  int left = 0;
  const ZavWholeShape block(*filled->GetResult());
  for (TopExp_Explorer face(own, TopAbs_FACE); face.More(); face.Next())
    left += block.Modified(TopoDS::Face(face.Current()), data.GetJournal()).size();
  // With the hole filled, its wall has no successor and adds 0, while the six sides add one each.
  EXPECT_EQ(left, 6);
}

TEST_F(HostProgram, PaintsCopiesAsWhatTheyAreCopiedFrom) {
  TopoDS_Shape own = BRepPrimAPI_MakeBox(100, 60, 10).Shape();
  for (const double x : {20, 45})
    own = BRepAlgoAPI_Cut(own, BRepPrimAPI_MakeCylinder(gp_Ax2({x, 30, -1}, gp::DZ()), 5, 20));
  ZavBody* body = ZavSolidBodyOf(scene.factory, own);
  // The member is const, so the recogniser is given a copy.
  ZavTopData sameData = data;
  const auto known = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &sameData, body, ZavDRepBehavior::Patterns);
  ASSERT_EQ(known->Run(), 0);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &data, known->GetResult());
  // The face is taken from the body before recognition, and the editor of the recognised one
  // accepts it.
  ASSERT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(body, {25, 30, 5})}), S_OK);
  ZavListPtrZavManifoldParameter values;
  editor->GetManifoldParameters(values);
  for (ZavManifoldParameter* each : values)
    if (each->GetKey() == ZavManifoldParameter::PatternCount) each->GetAs<ZavManifoldIntValue>()->SetValue(3);
  ASSERT_EQ(editor->Run(), 0);
  const ZavWholeShape whole(*editor->GetResult());
  TopTools_IndexedMapOfShape there, found;
  TopExp::MapShapes(whole.GetShape(), TopAbs_FACE, there);
  // Six sides and three holes, one more hole than the program's shape has.
  EXPECT_EQ(there.Extent(), 9);
  for (TopExp_Explorer face(own, TopAbs_FACE); face.More(); face.Next())
    for (const TopoDS_Face& now : whole.Modified(TopoDS::Face(face.Current()), data.GetJournal())) found.Add(now);
  // The eight faces of the original lead to nine, so the wall of the new hole is reached from one
  // that it was copied from and can take its colour.
  EXPECT_EQ(found.Extent(), 9);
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
    // Seen from the centre of a convex block, each side's normal has to point away. At x = 0 the
    // way to the point has -50 along x and the normal -1, which gives 50.
    EXPECT_GT(normal.Dot(gp_Vec(gp_Pnt(50, 30, 20), point)), 0);
  }
  // A face is given out only together with a body that it belongs to.
  EXPECT_THROW(ZavFaceOf(*faces[1], *scene.Block(1, 1, 1)), ZavError);
}
