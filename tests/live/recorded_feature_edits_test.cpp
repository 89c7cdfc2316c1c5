// Edits of features, and questions about them, that were recorded: they run again and give the same.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <cmath>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathStream.h"
#include "ZavRiloSelectionAnalyzerOpe.h"
#include "ZavRiloShapeAutoMirrorOpe.h"
#include "ZavRiloShapeCleanGeomOpe.h"
#include "ZavRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavRiloShapeDRepGroupOpe.h"
#include "ZavRiloShapeMirrorNavigatorOpe.h"
#include "ZavSingleManifoldEditor.h"
#include "ZavTopCheckJournal.h"
#include "ZavTopMoveFaces.h"
#include "ZavWumBaseServices.h"

namespace {

using Operator = std::unique_ptr<ZavTopOperator>;

// A new fixture is made for each test, so bodies, journals and configuration do not carry over
// from one to the next.
class RecordedFeatureEdits : public testing::Test {
 protected:
  ZavBody* Recognised(ZavBody* body) {
    const auto op =
        ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, ZavDRepBehavior::DirectEditing);
    // An EXPECT, because an ASSERT would need a function that returns nothing. After a failure the
    // test goes on with whatever result there is.
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  // Its features with their values, and what a run tells of itself.
  static std::string OutcomeOf(ZavTopOperator& op) {
    // The text grows in stages and ends early where an operator has less to tell: one that only
    // answers a question has no result body, and a plain body has no groups. Two outcomes are then
    // compared as strings.
    ZavHoxOutput text;
    if (op.Run() != 0) return "refused";
    op.DumpOutput(text);
    const ZavBody* result = op.GetResult();
    if (!result) return text.GetText();
    // Rounded to whole cubic millimetres, so that tiny differences between two runs do not show in
    // the text.
    text << std::round(Volume(result)) << " mm3, " << FaceCount(result) << " faces";
    if (!result->GetLiveBody()) return text.GetText();
    ZavListPtrZavCellManifoldGroup groups;
    result->GetLiveBody()->GetCellManifoldGroups(groups);
    text << ", " << groups.Size() << " groups";
    return text.GetText();
  }
  // The scene has to be declared first: the two members after it are initialised from it, in the
  // order of their declaration.
  Scene scene;
  // The round along the front top edge takes off (1 - pi / 4) x 25 x 100 = 536.5, which leaves
  // 239463 of 240000. With the round the block has 7 faces.
  ZavBody* round = Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  ZavHoxJournalList raising{&scene.configuration};
};

}  // namespace

TEST_F(RecordedFeatureEdits, GiveTheSameAgain) {
  // The point lies in the middle of the round. Its axis is at y = 5, z = 35, and 5 / sqrt(2) =
  // 3.54 from there towards the edge gives 1.46 and 38.54.
  const auto fillet = [&] { return round->GetLiveBody()->GetCellManifold(FaceAt(round, {50, 1.46, 38.54})); };
  // A radius of 8 takes off (1 - pi / 4) x 64 x 100 = 1373.4, and the outcome is 238627. Other
  // parameters keep their values.
  const auto widen = [](const ZavListPtrZavManifoldParameter& parameters) {
    for (ZavManifoldParameter* each : parameters)
      if (each->GetKey() == ZavManifoldParameter::FilletRadius) each->GetAsValue()->SetValue(8);
  };
  // The updater runs once here to give a body that can be edited. The caller then appends the
  // edited body, and a second run, in OutcomeOf, finishes the work. Appending before this first
  // run would leave nothing to edit.
  const auto bared = [&] {  // for an edit of one's own on the top
    auto op = ZavCreateRiloShapeDRepDependencyUpdaterOpe(&scene.factory, &scene.topData, round,
                                                         {FaceAt(round, {50, 30, 40})});
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0);
    return op;
  };
  // The operators are made by functions, so each comes into being under the trace of its own case
  // and just before it is recorded. The part is a piece of the outcome that has to be there;
  // comparing the two outcomes alone would also pass if both were refused.
  const struct {
    const char* name;
    std::function<Operator()> create;
    const char* part;  // of the outcome
  } cases[] = {
      {"value",
       [&]() -> Operator {
         auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, round);
         editor->SetDRepBehavior(&scene.behavior);
         EXPECT_EQ(editor->RetrieveManifoldUpdaters({fillet()}), S_OK);
         ZavListPtrZavManifoldParameter parameters;
         editor->GetManifoldParameters(parameters);
         widen(parameters);
         return editor;
       },
       "238627 mm3, 7 faces"},
      {"value in one domain",
       [&]() -> Operator {
         auto editor = ZavCreateSingleManifoldEditor(&scene.factory, &scene.topData, round);
         editor->SetDRepBehavior(&scene.behavior);
         // The same change of radius through the editor for a single domain, so the same volume is
         // expected.
         EXPECT_EQ(editor->GetImpl()->RetrieveManifoldUpdaters({fillet()}, true), S_OK);
         ZavListPtrZavManifoldParameter parameters;
         editor->GetImpl()->GetManifoldParameters(parameters);
         widen(parameters);
         return editor;
       },
       "238627 mm3, 7 faces"},
      {"group",
       [&]() -> Operator {
         auto group = ZavCreateRiloShapeDRepGroupOpe(&scene.factory, &scene.topData, round);
         EXPECT_EQ(group->AppendGroup({fillet()}), S_OK);
         return group;
       },
       "1 groups"},
      {"planes of symmetry",
       [&]() -> Operator {
         return ZavCreateRiloShapeAutoMirrorOpe(&scene.factory, &scene.topData, round,
                                                ZavListPtrZavFace{FaceAt(round, {50, 30, 0})});
       },
       "Number of planes of symmetry : 3"},
      {"mirror image",
       [&]() -> Operator {
         auto op = ZavCreateRiloShapeMirrorNavigatorOpe(&scene.factory, &scene.topData, round,
                                                        ZavMathPlane({50, 0, 0}, {1, 0, 0}));
         // The face at x = 0 is given, and beyond the plane x = 50 its counterpart is the face at
         // x = 100.
         op->SetCellToMirror(FaceAt(round, {0, 30, 20}));
         return op;
       },
       "Symmetric cell : "},
      {"free forms", [&]() -> Operator { return ZavCreateRiloCleanGeomOpe(&scene.factory, &scene.topData, round); },
       "CleanGeomTrace,Plan,6,0,0"},
      {"own edit",
       [&]() -> Operator {
         auto op = bared();
         // The history of the raise goes to a journal of its own and not to the scene's. It is a
         // member of the fixture because the operator is given its address below and is still to
         // run when this function has ended.
         const ZavTopData data(&scene.configuration, &raising);
         const auto raise = ZavCreateTopMoveFaces(&scene.factory, &data, op->GetResult());
         // The top goes up from 40 to 50. The round is there again at the end: 100 x 60 x 50 -
         // 536.5 gives 299463, with 7 faces.
         raise->Append(ZavListPtrZavFace{FaceAt(op->GetResult(), {50, 30, 40})}, Up(10));
         EXPECT_EQ(raise->Run(), 0);
         op->AppendIntermediateBody(raise->GetResult(), &raising);
         return op;
       },
       "299463 mm3, 7 faces"},
      {"own edit that changes nothing",
       [&]() -> Operator {
         auto op = bared();
         // The body is the one that the first run gave, so there is no history to hand over. The
         // second run has to restore the block as it was, with its round.
         op->AppendIntermediateBody(op->GetResult(), nullptr);
         return op;
       },
       "239463 mm3, 7 faces"},
      {"selection",
       [&]() -> Operator {
         auto analyzer = ZavCreateRiloSelectionAnalyzer(&scene.factory, &scene.topData);
         // This is the back top edge, a sharp one away from the round.
         EXPECT_EQ(analyzer->Append(round, {EdgeNear(round, {50, 60, 40})}), S_OK);
         return analyzer;
       },
       "IsChamferWorkable = S_OK"},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const Operator op = each.create();
    ZavMathStream record;
    // Recorded before OutcomeOf runs the operator, so the record holds the question and not its
    // answer.
    ASSERT_TRUE(ZavSaveHoxReplay(*op, record));
    ZavMathStream read(record.GetBytes());
    const auto replay = ZavRebindOnLoadHoxReplay(read);
    ASSERT_TRUE(replay && replay->GetReplayDefinition());
    // The original runs first, though the replay is loaded already. It is checked against the
    // expected part, and then serves as the measure for the replay.
    const std::string outcome = OutcomeOf(*op);
    EXPECT_NE(outcome.find(each.part), std::string::npos) << outcome;
    EXPECT_EQ(OutcomeOf(*replay->GetReplayDefinition()), outcome);
  }
}

TEST_F(RecordedFeatureEdits, CleanTheKindOfFacesThatTheyWereAskedFor) {
  const ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  // The conversion turns the surfaces of the plate into B-splines, so that neither the plane nor
  // the cylinder is known as such before the cleaning.
  ZavBody* converted = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*plate), true).Shape());
  const auto op = ZavCreateRiloCleanGeomOpe(&scene.factory, &scene.topData, Recognised(converted));
  op->SetCleanGeomType(ZavCleanGeom_Cylinders);
  ZavMathStream record;
  ASSERT_TRUE(ZavSaveHoxReplay(*op, record));
  ZavMathStream read(record.GetBytes());
  const auto replay = ZavRebindOnLoadHoxReplay(read);
  ASSERT_TRUE(replay && replay->GetReplayDefinition());
  // The cast rests on the record having been written by an operator of this kind; nothing checks
  // it at run time.
  auto& again = static_cast<ZavRiloShapeCleanGeomOpe&>(*replay->GetReplayDefinition());
  ASSERT_EQ(again.Run(), 0);
  const auto typeAt = [&](const ZavMathPoint& at) {
    return FaceAt(again.GetResult(), at)->GetSurface()->GetBasicSurface()->GetType();
  };
  // The first point lies on the wall of the hole, at 50 + 5, and the second on the top. A replay
  // that had lost the chosen kind and cleaned everything would make a plane of the top as well.
  EXPECT_EQ(typeAt({55, 30, 5}), ZavTypeId_Cylinder);
  EXPECT_NE(typeAt({1, 1, 10}), ZavTypeId_Plane);
}

// Of a mirror that the caller's data model names.
TEST_F(RecordedFeatureEdits, ImagesBeyondAMirrorAreComparedWithEarlierOnes) {
  ZavWumBaseServices services;
  // A plane at x = 0 that is no mirror of this body comes first, so that the number of the middle
  // one matters.
  services.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {1, 0, 0}));
  const int middle = services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const auto op = ZavCreateRiloShapeMirrorNavigatorOpe(&scene.factory, &scene.topData, round);
  op->SetWumBaseServices(&services);
  op->SetMirror(middle);
  // The same operator is asked again and again; setting another manifold replaces the question and
  // the next run the answer.
  const auto find = [&](const ZavMathPoint& at) {
    op->SetCellManifoldToMirror(round->GetLiveBody()->GetCellManifold(FaceAt(round, at)));
    EXPECT_EQ(op->Run(), 0);
    return op->GetSymmetricCellManifold();
  };
  EXPECT_EQ(find({0, 30, 20}), round->GetLiveBody()->GetCellManifold(FaceAt(round, {100, 30, 20})));
  ZavMathStream record;
  op->WriteOutput(record);
  // The record says that the image is the face at x = 100. Asking for x = 0 gives that again,
  // while asking for x = 100 gives the face at x = 0 and must be told apart.
  for (const double x : {0, 100}) {
    find({x, 30, 20});
    // Each comparison reads from a fresh stream, since reading uses up the one it is given.
    ZavMathStream read(record.GetBytes());
    ZavHoxOutput difference;
    EXPECT_EQ(op->ValidateOutput(read, difference), x == 0);
  }
  // Two planes were appended, so there is none with this number. Setting it is accepted, and the
  // refusal comes when the plane is asked for.
  op->SetMirror(7);
  EXPECT_THROW(op->GetMirrorPlane(), ZavError);
}

TEST_F(RecordedFeatureEdits, PlanesOfSymmetryAreComparedWithThoseFoundBefore) {
  // The hole at (20, 20) breaks the symmetry about x = 50, which the block with the round has.
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{20, 20, 5}});
  const auto find = [&](ZavBody* body) {
    auto op = ZavCreateRiloShapeAutoMirrorOpe(&scene.factory, &scene.topData, body);
    EXPECT_EQ(op->Run(), 0);
    return op;
  };
  ZavMathStream record;
  find(round)->WriteOutput(record);
  for (const auto& [body, same] : {std::pair{round, true}, {drilled, false}}) {
    ZavMathStream read(record.GetBytes());
    ZavHoxOutput difference;
    // The operator is made and run anew for each body. The text of the difference must be empty
    // exactly when the comparison succeeds.
    EXPECT_EQ(find(body)->ValidateOutput(read, difference), same);
    EXPECT_EQ(difference.GetText().empty(), same);
  }
}

TEST_F(RecordedFeatureEdits, AnswersToASelectionAreComparedWithEarlierOnes) {
  const auto analyze = [&](ZavCell* cell) {
    auto analyzer = ZavCreateRiloSelectionAnalyzer(&scene.factory, &scene.topData);
    EXPECT_EQ(analyzer->Append(round, {cell}), S_OK);
    EXPECT_EQ(analyzer->Run(), 0);
    return analyzer;
  };
  ZavMathStream record;
  analyze(EdgeNear(round, {50, 60, 40}))->WriteOutput(record);
  // The back bottom edge is as long and as sharp as the recorded one and gets the same answers,
  // though it is another edge. The edge at y = 5 is where the round runs smoothly into the top, so
  // the answers there differ.
  for (const auto& [at, same] : {std::pair{ZavMathPoint(50, 60, 0), true}, {ZavMathPoint(50, 5, 40), false}}) {
    ZavMathStream read(record.GetBytes());
    ZavHoxOutput difference;
    EXPECT_EQ(analyze(EdgeNear(round, at))->ValidateOutput(read, difference), same);
    EXPECT_EQ(difference.GetText().empty(), same);
  }
}

// On a body of its own, and whatever comes first.
TEST_F(RecordedFeatureEdits, GroupsAreComparedWithEarlierOnes) {
  using Groups = std::vector<std::vector<ZavMathPoint>>;
  // Each inner list of points becomes one group: a point picks a face, and the face its manifold.
  // The body must have been recognised, since the manifolds come from its live body.
  const auto group = [&](ZavBody* body, const Groups& groups) {
    auto op = ZavCreateRiloShapeDRepGroupOpe(&scene.factory, &scene.topData, body);
    for (const std::vector<ZavMathPoint>& points : groups) {
      ZavListPtrZavCellManifold manifolds;
      for (const ZavMathPoint& at : points) manifolds.Append(body->GetLiveBody()->GetCellManifold(FaceAt(body, at)));
      EXPECT_EQ(op->AppendGroup(manifolds), S_OK);
    }
    EXPECT_EQ(op->Run(), 0);
    return op;
  };
  const ZavMathPoint back(50, 60, 20), left(0, 30, 20), right(100, 30, 20);
  const auto first = group(round, {{back}, {left, right}});
  ZavMathStream record;
  first->WriteOutput(record);
  ZavTopCheckJournal result(first->GetResult());
  // An equal body built anew. Its cells are other objects, so a comparison by address would fail
  // even for the same groups.
  ZavBody* same = Recognised(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  // Neither the order of the groups nor that of their members counts, as the second case shows. A
  // group that lacks a member or is missing altogether does.
  const std::pair<Groups, bool> cases[] = {{{{back}, {left, right}}, true},
                                           {{{right, left}, {back}}, true},
                                           {{{back}, {left}}, false},
                                           {{{left, right}}, false}};
  for (const auto& [groups, isSame] : cases) {
    const auto again = group(same, groups);
    ZavMathStream read(record.GetBytes());
    ZavHoxOutput difference;
    // Grouping leaves the shape alone, so the body passes in all cases, even where the groups
    // differ.
    EXPECT_TRUE(again->ValidateTopOutput(&result, difference));
    EXPECT_EQ(again->ValidateOutput(read, difference), isSame) << difference.GetText();
  }
}
