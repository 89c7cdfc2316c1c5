// Overlaps that an edit of several bodies causes: found, offered as choices, solved.

#include <gmock/gmock.h>

#include <numbers>

#include "IsSolid.h"
#include "Recognised.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavJexMultiBodyMergerOpe.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavMathBox.h"
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavRiloShapeSolveClashOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopCurveOperator.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

namespace {

using testing::ElementsAre;
using Status = std::shared_ptr<ZavRiloShapeClashStatus>;

// Most tests follow one path: Compare turns a state before and a state after an edit into a
// status, Solve picks an option on that status and runs the solver, and OnlyResult takes the body
// out. The status carries the choice, so it has to be set before the solver runs.
class Clashes : public testing::Test {
 protected:
  ZavBody* Cube(double x) { return scene.Block({x, 0, 0}, {x + 10, 10, 10}); }
  static ZavBody* Skin(ZavBody* cube, const ZavMathPoint& at) {
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(cube, at)}, cube);
  }
  // The merged bodies become domains of one body and may overlap. That is how the tests make a
  // clash without running an edit.
  static ZavBody* Together(const ZavListPtrZavBody& bodies) {
    return ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(bodies);
  }
  // In the tests slot 2 carries wires, slot 3 skins and slot 4 solids; the other slots stay null.
  // Both systems end with this call, while the shared status is used on by the caller.
  Status Compare(ZavBody* before, ZavBody* after, int slot = 4) {
    ZavRiloShapeBodySystem previous(nullptr, nullptr, nullptr, nullptr), current(nullptr, nullptr, nullptr, nullptr);
    previous.SetBodyAtSlot(slot, before), current.SetBodyAtSlot(slot, after);
    const auto op = ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {&previous}, {&current});
    EXPECT_EQ(op->Run(), 0);
    return op->GetClashStatus();
  }
  // The options that are available, and how many bodies they create.
  static std::vector<std::pair<int, int>> Options(const ZavRiloShapeClashStatus& status) {
    std::vector<std::pair<int, int>> options;
    // The count starts at 0 for each option, so a pair never shows the count of the option before
    // it. Pairs come out in ascending order, which the expected lists rely on.
    for (int option = 0; option <= 4; ++option)
      if (int count = 0; status.ClashOptionAvailable(option, count)) options.emplace_back(option, count);
    return options;
  }
  // The operator comes back after its run, so results can be read at once. The checks are EXPECT
  // and not ASSERT because ASSERT needs a function that returns void.
  std::unique_ptr<ZavRiloShapeSolveClashOpe> Solve(const Status& status, int option) {
    EXPECT_EQ(status->SetSelectedClashOption(option), S_OK);
    auto op = ZavCreateRiloShapeSolveClashOpe(&scene.factory, &scene.topData, status);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    return op;
  }
  // A failed EXPECT does not stop the function, so an empty list is caught here and gives null.
  // Lists count from 1.
  static ZavBody* OnlyResult(const ZavRiloShapeSolveClashOpe& op) {
    ZavListPtrZavBody results;
    op.GetBodyResults(results);
    EXPECT_EQ(results.Size(), 1);
    return results.IsEmpty() ? nullptr : results[1];
  }

  Scene scene;
  // The cubes fill x from 0 to 10 and from 20 to 30. The gap of 10 means that they neither touch
  // nor overlap before the edit.
  ZavBody *a = Cube(0), *b = Cube(20);
  ZavBody* apart = Together({a, b});
};

// The journal of the edit may be given, also when nobody has described the bodies. Without a domain to combine with,
// they stay as they are.
TEST_F(Clashes, OfAPlainEditAreSolvedWithItsJournal) {
  // Gathers the faces of the second cube alone: its domain ends at x = 30, that of the first one
  // at x = 10, and the limit is 15.
  ZavListPtrZavFace faces;
  for (int i = 1; i <= apart->GetNbDomains(); ++i)
    if (apart->GetDomain(i)->GetBoundingBox().GetHighLimit().GetX() > 15) {
      ZavListPtrZavCell cells;
      apart->GetDomain(i)->GetCells(cells, 2);
      ZavRiloShapeUtilities::GetFaces(cells, faces);
    }
  ZavHoxJournalList journal(&scene.configuration);
  // Ties the edit to its own journal, so that the steps of the move are written there. The
  // comparison works with the data of the scene and gets this journal as an argument.
  const ZavTopData own(&scene.configuration, &journal);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &own, apart, faces, By(-15, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  ZavRiloShapeBodySystem before(nullptr, nullptr, nullptr, apart), now(nullptr, nullptr, nullptr, move->GetResult());
  // The domains to keep are set on the status, so each pass compares anew and the first one leaves
  // nothing behind.
  for (const bool isKept : {false, true}) {
    const auto op = ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {&before}, {&now}, &journal);
    ASSERT_EQ(op->Run(), 0);
    ZavListPtrZavDomain domains;
    move->GetResult()->GetDomains(3, 3, domains);
    if (isKept) op->GetClashStatus()->SetForceToKeepDomainList(domains);
    const ZavBody* result = OnlyResult(*Solve(op->GetClashStatus(), ZavClashSolver_Difference));
    // The moved cube fills x from 5 to 15 and overlaps the first one by 5 * 10 * 10 = 500. The
    // difference leaves 1000 - 500; with all domains kept, both cubes count in full, 2000.
    EXPECT_NEAR(Volume(result), isKept ? 2000 : 500, 0.01);
  }
}

TEST_F(Clashes, OfVolumesThatOverlapAreSolvedAsChosen) {
  ZavBody* moved = Together({a, Cube(5)});
  const std::vector<std::pair<int, int>> all{{0, 0}, {1, 0}, {2, 0}, {3, 1}};
  // Two cubes of 1000 share 500, so together they make 1500, while the difference and the
  // intersection leave 500 each. Results must not depend on the generation.
  constexpr std::tuple<int, int, double> choices[] = {{0, 0, 1500}, {0, 1, 1500}, {0, 2, 1500}, {1, 0, 500},
                                                      {1, 2, 500},  {2, 0, 500},  {2, 2, 500}};
  for (const auto& [option, generation, volume] : choices) {
    SCOPED_TRACE(std::to_string(option) + " as of " + std::to_string(generation));
    // Holds the level for this pass only; it ends with the scope.
    const auto combined = ZavScopedSwitch::Level(61, generation);
    const Status status = Compare(apart, moved);
    EXPECT_TRUE(status->ClashDetected());
    EXPECT_EQ(Options(*status), all);
    // An option that is not on offer is turned down with S_FALSE. Solve sets an available one
    // afterwards.
    EXPECT_EQ(status->SetSelectedClashOption(ZavClashSolver_CreateSeveralSystems), S_FALSE);
    const auto op = Solve(status, option);
    ZavBody* result = OnlyResult(*op);
    // Six faces mean a plain box: the union must not keep seams where the sides of the two cubes
    // run on in one plane.
    EXPECT_TRUE(IsSolid(result, volume, 6));
    EXPECT_EQ(result->GetNbDomains(), 1);
    // A second run must start from the same inputs and not from the result of the first one.
    ASSERT_EQ(op->Run(), 0) << "once more";
    EXPECT_TRUE(IsSolid(OnlyResult(*op), volume, 6));
    ZavListPtrZavRiloShapeBodySystem created;
    op->GetCreatedBodySystemList(created);
    EXPECT_TRUE(created.IsEmpty());
  }

  // This option splits the outcome: one cube of 1000 stays in the old system, the other goes into
  // a new one, in the slot for solids, with the slot for skins left empty.
  const auto op = Solve(Compare(apart, moved), ZavClashSolver_CreateOneSystem);
  EXPECT_TRUE(IsSolid(OnlyResult(*op), 1000, 6));
  ZavListPtrZavRiloShapeBodySystem created;
  op->GetCreatedBodySystemList(created);
  ASSERT_EQ(created.Size(), 1);
  EXPECT_TRUE(IsSolid(created[1]->GetBody(4), 1000, 6));
  EXPECT_EQ(created[1]->GetBody(3), nullptr);
}

// Only what clashes is combined: a cube that moved away from all others, and a skin that is new elsewhere, stay.
TEST_F(Clashes, LeaveWhatStandsClearAsItIs) {
  ZavBody *floor = Skin(a, {5, 5, 0}), *far = Skin(b, {25, 5, 0});
  // Among the solids only the cubes at 0 and 5 overlap. The cube at 80 is clear of both, and the
  // two skins lie apart, under x from 0 to 10 and from 20 to 30.
  ZavRiloShapeBodySystem before(nullptr, nullptr, floor, Together({a, b, Cube(60)})),
      now(nullptr, nullptr, Together({floor, far}), Together({a, Cube(5), Cube(80)}));
  for (const int option : {ZavClashSolver_Union, ZavClashSolver_Difference, ZavClashSolver_Intersection}) {
    const auto op = ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {&before}, {&now});
    ASSERT_EQ(op->Run(), 0);
    ZavListPtrZavBody results, replayed;
    const auto solve = Solve(op->GetClashStatus(), option);
    solve->GetBodyResults(results);
    // The input is written after the run and must still describe the same task, so that the loaded
    // operator yields as many bodies.
    ZavMathStream record;
    solve->WriteInput(record);
    RecordToRead stream(record);
    const auto again = ZavLoadRiloShapeSolveClash(stream);
    ASSERT_EQ(again->Run(), 0);
    again->GetBodyResults(replayed);
    EXPECT_EQ(replayed.Size(), results.Size());
    double volume = 0, area = 0;
    for (const ZavBody* body : results)
      (body->IsVolumic() ? volume : area) += body->IsVolumic() ? Volume(body) : Area(body);
    // The clear cube adds 1000 to each case: 1500 + 1000 for the union, 500 + 1000 for the other
    // two. The skins keep 100 each.
    EXPECT_NEAR(volume, option == ZavClashSolver_Union ? 2500 : 1500, 0.01) << option;
    EXPECT_NEAR(area, 200, 0.01) << option;
  }
}

// Three like pins sink halfway into their plate: they are united with it together, as a pattern.
TEST_F(Clashes, OfPatternsCanBeUnited) {
  ZavListPtrZavBody bodies{scene.Block(120, 60, 10)};
  for (const double x : {20, 50, 80}) bodies.Append(scene.Cylinder(x, 30, 5, 20, 20));
  ZavBody* known = Recognised(scene, Together(bodies), ZavDRepBehavior::Patterns);
  ASSERT_TRUE(known);
  // Without a recognised pattern the rest would pass without showing anything about patterns, so
  // the test stops here.
  ASSERT_TRUE(ZavDRepNavigator(known->GetLiveBody()).LiveBodyHasPatterns());
  ZavListPtrZavFace all, pins;
  known->GetAllFaces(all);
  // The plate ends at z = 10 and the pins start at z = 20, so a limit of 15 picks the faces of the
  // pins.
  for (ZavFace* face : all)
    if (face->GetInnerPoint().GetZ() > 15) pins.Append(face);
  ZavHoxJournalList journal(&scene.configuration);
  const ZavTopData own(&scene.configuration, &journal);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &own, known, pins, By(0, 0, -20));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  ZavRiloShapeBodySystem before(nullptr, nullptr, nullptr, known), now(nullptr, nullptr, nullptr, move->GetResult());
  const auto op = ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {&before}, {&now}, &journal);
  ASSERT_EQ(op->Run(), 0);
  // The plate has 120 * 60 * 10 = 72000. Lowered by 20, each pin reaches from z = 0 to 20 and adds
  // only the half above the plate: three times 25 * pi * 10.
  EXPECT_NEAR(Volume(OnlyResult(*Solve(op->GetClashStatus(), ZavClashSolver_Union))), 72000 + 750 * std::numbers::pi,
              0.01);
}

TEST_F(Clashes, OfVolumesThatOnlyTouchCanBeUnited) {
  const Status status = Compare(apart, Together({a, Cube(10)}));
  // Cubes that share just the plane x = 10 have no common volume, so the options with the numbers
  // 1 and 2 drop out. Uniting them and moving one to a new system remain.
  EXPECT_EQ(Options(*status), (std::vector<std::pair<int, int>>{{0, 0}, {3, 1}}));
  EXPECT_TRUE(IsSolid(OnlyResult(*Solve(status, ZavClashSolver_Union)), 2000, 6));
  EXPECT_EQ(Options(*Compare(a, Together({a, Cube(10)}))), Options(*status)) << "a new one beside the old one";
}

TEST_F(Clashes, AreOnlyWhatTheEditCaused) {
  const Status none = Compare(apart, apart);
  EXPECT_FALSE(none->ClashDetected());
  // With nothing to solve no option is preselected, yet the setter and the dump below must still
  // work on such a status.
  EXPECT_EQ(none->GetSelectedClashOption(), ZavClashSolver_Unknown);
  EXPECT_EQ(none->SetCallJoin(true, 1), S_OK);
  ZavHoxOutput text;
  none->Dump(text);
  EXPECT_THAT(text.GetText(), testing::HasSubstr("No clash, then no bodyClashStatus recorded"));

  // The second cube touches the first one before and after it grew.
  ZavBody* touching = Together({a, Cube(10)});
  // Growing from x = 20 to 25 leaves the contact at x = 10 as it was, which is no clash. Starting
  // at 9 instead turns it into an overlap, which is one.
  EXPECT_FALSE(Compare(touching, Together({a, scene.Block({10, 0, 0}, {25, 10, 10})}))->ClashDetected());
  EXPECT_TRUE(Compare(touching, Together({a, scene.Block({9, 0, 0}, {25, 10, 10})}))->ClashDetected());
  // It touched one neighbour and touches the other one now.
  ZavBody* far = Cube(30);
  // The middle cube touched the one at x = 30 and now touches the first one at x = 10. The number
  // of contacts is the same, but the pair is new.
  EXPECT_TRUE(Compare(Together({a, b, far}), Together({a, Cube(10), far}))->ClashDetected());
}

TEST_F(Clashes, BetweenChangedBodiesCanBeTakenApart) {
  // Both cubes have moved and overlap between x = 45 and 50. No unchanged body is left to stay
  // behind, so the choice is to unite them or to give each its own system.
  const Status status = Compare(apart, Together({Cube(40), Cube(45)}));
  EXPECT_EQ(Options(*status), (std::vector<std::pair<int, int>>{{0, 0}, {4, 2}}));
  const auto op = Solve(status, ZavClashSolver_CreateSeveralSystems);
  ZavListPtrZavBody results;
  op->GetBodyResults(results);
  EXPECT_TRUE(results.IsEmpty()) << "nothing stays in the old system";
  ZavListPtrZavRiloShapeBodySystem created;
  op->GetCreatedBodySystemList(created);
  ASSERT_EQ(created.Size(), 2);
  EXPECT_TRUE(IsSolid(created[2]->GetBody(4), 1000, 6));
}

// Three lines that meet after the last one has moved, and two skins that cross.
TEST_F(Clashes, OfWiresAndSkinsAreSolvedToo) {
  const auto line = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    const auto op = ZavPJexCreateTopLineOperatorFromPoints(&scene.factory, &scene.topData, from, to);
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  };
  const auto corner = ZavCreateJexMultiBodyMergerOpe(&scene.factory, &scene.topData,
                                                     {line({0, 0, 0}, {10, 0, 0}), line({10, 0, 0}, {10, 10, 0})});
  ASSERT_EQ(corner->Run(), 0);
  for (const bool closes : {true, false}) {
    // The line from (10, 10) to (0, 0) comes down from z = 9 to z = 0, where it closes the corner
    // to a triangle. With closure drawn, the union is filled and has 10 * 10 / 2 = 50; without it
    // only wires remain, with area 0.
    const Status status = Compare(Together({corner->GetResult(), line({10, 10, 9}, {0, 0, 9})}),
                                  Together({corner->GetResult(), line({10, 10, 0}, {0, 0, 0})}), 2);
    EXPECT_EQ(Options(*status), (std::vector<std::pair<int, int>>{{0, 0}, {2, 0}, {3, 1}}));
    EXPECT_EQ(status->SetDrawClosure(closes), S_OK);
    EXPECT_NEAR(Area(OnlyResult(*Solve(status, ZavClashSolver_Union))), closes ? 50 : 0, 1e-6);
  }

  // The wall stands at x = 5 from z = -5 to 5, so the two cross along the middle of both. Each is
  // parted in two, which makes 4 faces with the total area unchanged.
  ZavBody *floor = Skin(a, {5, 5, 0}), *wall = Skin(scene.Block({5, 0, -5}, {15, 10, 5}), {5, 5, 0});
  const Status status = Compare(Together({floor, Skin(b, {20, 5, 5})}), Together({floor, wall}), 3);
  EXPECT_EQ(Options(*status).size(), 4u);
  ZavBody* crossed = OnlyResult(*Solve(status, ZavClashSolver_Union));
  EXPECT_NEAR(Area(crossed), 200, 1e-6);
  EXPECT_EQ(FaceCount(crossed), 4);

  // Spans y from 5 to 15 while the floor ends at 10, so the common line stops inside each of the
  // two.
  ZavBody* halfWay = Skin(scene.Block({5, 5, -5}, {15, 15, 5}), {5, 10, 0});  // parts neither of both
  ZavBody* both = OnlyResult(*Solve(Compare(floor, Together({floor, halfWay}), 3), ZavClashSolver_Union));
  EXPECT_NEAR(Area(both), 200, 1e-6);
  EXPECT_TRUE(IsValid(both));
}

// Nothing has been selected on the status, so the run fails, gives no body and leaves an error.
// Empty lists of systems are refused even earlier, when the operator is made.
TEST_F(Clashes, WithoutAChoiceAreRefused) {
  const Status status = Compare(apart, Together({a, Cube(5)}));
  const auto op = ZavCreateRiloShapeSolveClashOpe(&scene.factory, &scene.topData, status);
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  ASSERT_NE(op->GetLastError(), nullptr);
  EXPECT_THROW(ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {}, {}), ZavError);
}

TEST_F(Clashes, AreFoundAndSolvedAgainFromRecords) {
  ZavRiloShapeBodySystem previous(nullptr, nullptr, nullptr, apart),
      current(nullptr, nullptr, nullptr, Together({a, Cube(5)}));
  const auto find = ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {&previous}, {&current});
  ZavMathStream found;
  find->WriteInput(found);
  // The finder has not run. Its record holds the input only, and the loaded operator does the
  // search itself.
  RecordToRead findAgain(found);
  const auto repeated = ZavLoadRiloShapeClashStatus(findAgain);
  ASSERT_EQ(repeated->Run(), 0);
  const Status status = repeated->GetClashStatus();
  EXPECT_EQ(Options(*status).size(), 4u);

  ASSERT_EQ(status->SetSelectedClashOption(ZavClashSolver_Union), S_OK);
  // Takes factory and data from the loaded operator, because the status refers to bodies read from
  // the record and not to those of the scene.
  const auto solve = ZavCreateRiloShapeSolveClashOpe(repeated->GetFactory(), &repeated->GetTopData(), status);
  ZavMathStream solved;
  solve->WriteInput(solved);
  EXPECT_NEAR(VolumeOfReplay(solved, ZavLoadRiloShapeSolveClash), 1500, 0.01);
}

TEST_F(Clashes, AreComparedWithThoseOfAnEarlierRun) {
  ZavRiloShapeBodySystem before(nullptr, nullptr, nullptr, apart),
      after(nullptr, nullptr, nullptr, Together({a, Cube(5)}));
  const auto find = [&](ZavRiloShapeBodySystem& now) {
    auto op = ZavCreateRiloShapeClashStatusOpe(&scene.factory, &scene.topData, {&before}, {&now});
    EXPECT_EQ(op->Run(), 0);
    return op;
  };
  ZavMathStream found;
  find(after)->WriteOutput(found);
  for (const bool same : {true, false}) {
    // Reads from a fresh copy of the bytes, so the second pass starts at the beginning of the
    // record again.
    ZavMathStream recorded(found.GetBytes());
    ZavHoxOutput differences;
    // In the second pass the state before is compared with itself. It finds no clash, while the
    // record holds one, and the text must name both counts.
    EXPECT_EQ(find(same ? after : before)->ValidateOutput(recorded, differences), same);
    EXPECT_EQ(differences.GetText(), same ? "" : "  Error : 0 Clash Result / 1 Clash Reference\n");
  }
}

// An interrupted edit has left the moved cube unfinished.
TEST_F(Clashes, OfUnsoundBodiesGiveUnsoundBodies) {
  ZavBody* moved = Together({a, Cube(5)});
  // The mark on the input has to reach the united body with the same number, although the union
  // itself succeeds.
  ZavLiveBodyValidityServices::SetNotValid(moved, 3);
  EXPECT_EQ(ZavLiveBodyValidityServices::GetStatus(OnlyResult(*Solve(Compare(apart, moved), ZavClashSolver_Union))), 3);
}

// The plate has a grid of holes and a rounded edge; two blocks run into it, one of them right through the round.
TEST_F(Clashes, BesidePatternsKeepFeatures) {
  ZavBody* plate = scene.Drilled(scene.Block(120, 80, 10), {{20, 20, 5}, {60, 20, 5}, {20, 60, 5}, {60, 60, 5}});
  const auto recognition = ZavCreateAdvancedBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(plate, {{60, 0, 10}}, 3), ZavDRepBehavior::Patterns);
  ASSERT_EQ(recognition->Run(), 0);
  plate = recognition->GetResult();
  // The side block enters at the end x = 120. The front one covers x from 30 to 50 and y up to 10,
  // so it interrupts the round but stays clear of the holes, which begin at y = 15.
  ZavBody *side = scene.Block({110, 10, 2}, {140, 30, 30}), *front = scene.Block({30, -20, 2}, {50, 10, 10});
  const Status status =
      Compare(Together({plate, scene.Block({200, 0, 0}, {220, 20, 10}), scene.Block({200, 50, 0}, {220, 70, 10})}),
              Together({plate, side, front}));
  const ZavBody* united = OnlyResult(*Solve(status, ZavClashSolver_Union));
  // The volume to expect comes from joining the same three bodies outside the solver.
  EXPECT_TRUE(IsSolid(united, Volume(scene.Joined(scene.Joined(plate, side), front)), 26));
  ASSERT_TRUE(united->GetLiveBody());
  EXPECT_TRUE(ZavDRepNavigator(united->GetLiveBody()).LiveBodyHasPatterns());
  // The round has radius 3 and its axis at y = 3, z = 7. Its middle lies at 3 - 3 / sqrt(2) = 0.88
  // and 7 + 3 / sqrt(2) = 9.12, and x = 80 is beyond the front block.
  ZavFace* round = FaceAt(united, {80, 0.88, 9.12});
  const ZavDeclarativeManifold* fillet = united->GetLiveBody()->GetDeclarativeManifold(round);
  EXPECT_TRUE(fillet && fillet->IsATypeOf(ZavTypeId_BoneFillet));
}

}  // namespace
