/*
 * Runs defeaturing from end to end on solids whose volume and face count can be worked out by
 * hand. Faces reach an operator in two ways: a test picks them by a point that lies on them, or it
 * sets options and filters that have features recognised. After the run, the tests compare the
 * resulting body, and some also the counts, warnings, dumps and recorded streams. A feature that
 * went leaves the volume of the plain solid, and one that stayed shows in both numbers.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepTools.hxx>
#include <filesystem>
#include <set>
#include <vector>

#include "CombineKernel.h"
#include "DefeatureRuns.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDefeatureOpe.h"
#include "ZavHoxDebug.h"
#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavMessageCatalogue.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"

TEST_F(Defeature, APickedFaceGoesWithoutAnyRecognition) {
  ZavBody* block = Filleted(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 5);
  const auto op = Create(block);
  // The middle of a round of radius 5 lies 5 * (1 - 1 / sqrt(2)) = 1.464 from both sides. The
  // point has to lie on the round to pick it.
  op->SetInputFaceList({FaceAt(block, {1.464, 1.464, 10})});
  ExpectResult(*op, 120000, 6);
  const ZavDefeatureRunCounts counts = CountsOf(*op);
  EXPECT_EQ(counts.NbInputFaces, 1);
  EXPECT_EQ(counts.NbPropagatedFaces, 1);
  EXPECT_EQ(counts.NbUnremovableFaces, 0);

  // One that runs on around a corner goes whole.
  ZavBody* round = Filleted(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 8);
  // The small round follows the upper edge across the large one, so it has more faces than the one
  // picked below. The point there is 2 * (1 - 1 / sqrt(2)) = 0.586 from the side and from the top.
  ZavBody* both = Filleted(round, {EdgeAt{50, 0, 20}}, 2);
  const auto along = Create(both);
  along->SetInputFaceList({FaceAt(both, {50, 0.586, 19.414})});
  // Seven faces are the six of the block and the round of radius 8, which was not picked and
  // stays.
  ExpectResult(*along, Volume(round), 7);
}

TEST_F(Defeature, WhoPicksOneHalfOfAHoleOrBossPicksAllOfIt) {
  ZavBody* plate = Block(100, 60, 10);
  const auto hole = Create(Drilled(plate, {{50, 30, 4}}));
  // The wall of a hole consists of two half faces. The point at y = 34 lies on one of them, and
  // the other has to follow.
  hole->SetInputFaceList({FaceAt(hole->GetPersistentOperatorImpl()->GetInputBody(), {50, 34, 5})});
  ExpectResult(*hole, 60000, 6);
  ZavBody* pin = Joined(plate, Cylinder(50, 30, 10, 20));
  const auto boss = Create(pin);
  // The picks are one half of the pin's side and its top; the second half is left to the operator.
  boss->SetInputFaceList({FaceAt(pin, {50, 40, 15}), FaceAt(pin, {50, 30, 20})});
  ExpectResult(*boss, 60000, 6);
  // The sphere has its top at z = 7 + 13 = 20 and meets the cylinder of radius 5 at z = 7 + 12 =
  // 19, since 5, 12 and 13 form a right triangle. So the rivet has a side up to 19 and a cap above
  // it, and the edge to round is at 19.
  const TopoDS_Shape dome = BRepPrimAPI_MakeSphere(gp_Pnt(50, 30, 7), 13).Solid();
  ZavBody* rivet = Joined(plate, ZavBodyOf(factory, CommonPart(ZavShapeOf(*Cylinder(50, 30, 5, 20)), dome).shape));
  for (ZavBody* body : {rivet, Filleted(rivet, {EdgeAt{50, 35, 19}}, 0.5)}) {
    const auto side = Create(body);
    // The side alone is picked. The cap, and in the second body the small round too, must go with
    // it.
    side->SetInputFaceList({FaceAt(body, {50, 35, 15})});
    ExpectResult(*side, 60000, 6);
  }
}

// The neighbour along the upper edge y = 0 has left a vertex in its middle.
TEST_F(Defeature, EdgesInPiecesBecomeOneWhereAFeatureWent) {
  ZavBody* glued = Glued({Drilled(Block(100, 60, 20), {{50, 30, 5}}), Block({0, -10, 20}, {50, 0, 30})});
  ZavListPtrZavCell volumes;
  glued->GetAllCells(3, volumes);
  ZavBody* plate = ZavfynBodyUtil::CreateBodyByExtract({volumes[2]}, glued);
  // The block has 12 edges, the hole adds 6 (two halves of each circle and two lines between the
  // half faces), and the vertex at x = 50 splits one upper edge: 19. When the hole is gone, 12
  // must be left, so the split edge is joined again.
  ASSERT_EQ(plate->GetNbCells(1), 19);
  AskForAllHoles();
  const auto op = Create(plate);
  ExpectResult(*op, 120000, 6);
  EXPECT_EQ(op->GetResult()->GetNbCells(1), 12);
}

// The hole in the middle lies across both cuts.
TEST_F(Defeature, LargeBodiesAreDefeaturedInPieces) {
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  AskForAllHoles();
  // The limit keeps the hole of radius 5 out of it. What it takes stays missing, 60000 - 250 * pi
  // = 59214.6018, and its two half faces bring the count to 8.
  options->SetHoleRadiusInterval(0, 3);
  for (const char* box : {"1", "2"}) {
    const ZavScopedSwitch split = ZavScopedSwitch::Environment("ZavfynDefeature_ForceSplitBody", box);
    const auto op = Create(
        Drilled(Block(100, 60, 10), {{20, 15, 2}, {20, 45, 2}, {80, 15, 2}, {80, 45, 2}, {50, 30, 2}, {35, 15, 5}}));
    ExpectResult(*op, 59214.6018, 8);
    EXPECT_EQ(CountsOf(*op).NbRemovedHoles, 5);
  }
}

TEST_F(Defeature, NothingThatIsKeptGoesWithWhatIsAroundIt) {
  ZavBody* pocket = Cut(Block(100, 60, 40), Block({20, 20, 30}, {50, 40, 41}));
  const auto op = Create(pocket);
  // The four walls are picked, but not the floor. Nothing protects the floor in the first run, so
  // it goes with them and the block is full again.
  op->SetInputFaceList({FaceAt(pocket, {20, 30, 35}), FaceAt(pocket, {50, 30, 35}), FaceAt(pocket, {35, 20, 35}),
                        FaceAt(pocket, {35, 40, 35})});
  ExpectResult(*op, 240000, 6);
  // Now the floor has to stay. Since it cannot do so without its walls, the whole pocket does: 6
  // faces of the block and 5 of the pocket.
  op->SetStoppingFaceList({FaceAt(pocket, {35, 30, 30})});
  ExpectResult(*op, Volume(pocket), 11);
}

TEST_F(Defeature, TellsHowFarItIsAndStopsWhenAsked) {
  AskForAllHoles(), AskForAllFillets();
  ZavBody* plate = Filleted(FourHoles(), {EdgeAt{0, 0, 5}}, 5);
  const auto op = Create(plate);
  ZavfynPersistentContext& context = *op->GetPersistentOperatorImpl()->GetPersistentContext();
  std::vector<double> progress;
  int stops = 0;
  std::set<int> checkpoints;
  context.SetProgressCallback([&](double percent) { progress.push_back(percent); });
  // The comma operator notes the checkpoint and counts the question, and then answers false, which
  // lets the run go on.
  context.SetInterruptCallback([&](int at) { return checkpoints.insert(at), ++stops, false; });
  ExpectResult(*op, 60000, 6);
  EXPECT_TRUE(checkpoints.contains(22301001) && checkpoints.contains(22301002));  // before and after recognition
  EXPECT_TRUE(checkpoints.contains(22309001));                                    // at the end
  EXPECT_GT(progress.size(), 2u);
  EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));
  EXPECT_EQ(progress.back(), 100);

  EXPECT_GT(stops, 2);
  // Every question counted above is a place to stop. Each round takes a new operator and says yes
  // at the question numbered at, after which there must be an error status and no result.
  for (int at = 1; at <= stops; ++at) {
    const auto stopped = Create(plate);
    int asked = 0;
    stopped->GetPersistentOperatorImpl()->GetPersistentContext()->SetInterruptCallback(
        [&](int) { return ++asked == at; });
    const int status = stopped->Run();
    // A run that asks fewer questions than the first one did may end before its turn comes; then
    // it has to succeed.
    const bool wasAsked = asked >= at;  // how often depends on the time that it takes
    EXPECT_EQ(status != 0, wasAsked) << at;
    EXPECT_EQ(!stopped->GetResult(), wasAsked) << at;
  }
}

TEST_F(Defeature, AFaceOfAnotherBodyIsRefused) {
  ZavBody* block = Block(100, 60, 20);
  const auto op = Create(block);
  // One face of the block's own does not save the list: a single foreign face makes the whole run
  // fail.
  op->SetInputFaceList({FaceAt(block, {100, 30, 10}), FaceAt(Block(10, 10, 10), {5, 5, 10})});
  EXPECT_NE(op->Run(), 0);
  EXPECT_FALSE(op->GetResult());
  EXPECT_EQ(op->GetLastErrorText(), "A selected cell belongs to none of the edited bodies.");
}

TEST_F(Defeature, WhatCannotGoStaysAndIsTold) {
  ZavBody* block = Block(100, 60, 20);
  const auto op = Create(block);
  // The four faces around this side are parallel in pairs and run on without meeting, so nothing
  // can close the gap.
  op->SetInputFaceList({FaceAt(block, {100, 30, 10})});
  ExpectResult(*op, 120000, 6);
  // The run still succeeds, and hands back the input body itself instead of a copy.
  EXPECT_EQ(op->GetResult(), block);
  ZavListPtrZavFace left;
  op->GetUnremovableFaceList(left);
  EXPECT_EQ(left, ZavListPtrZavFace{FaceAt(block, {100, 30, 10})});
  const auto warning = op->GetWarning();
  ASSERT_TRUE(warning);
  EXPECT_EQ(warning->GetNumber(), 9101);
  ASSERT_EQ(warning->GetParameters().size(), 1u);
  const std::string& stay = warning->GetParameters()[0];
  EXPECT_TRUE(stay.starts_with("Face at (100, ") && stay.ends_with(": The faces around cannot close the gap.")) << stay;
  // These lists count from 1, unlike the vectors of parameters and diagnoses. A face that was not
  // asked for has an empty reason.
  EXPECT_EQ(op->GetReason(left[1]), "The faces around cannot close the gap.");
  EXPECT_EQ(op->GetReason(FaceAt(block, {0, 30, 10})), "");
  ASSERT_EQ(warning->GetDiagnoses().size(), 1u);
  EXPECT_EQ(warning->GetDiagnoses()[0]->GetKey(), "TopOpInDefeature_ERR_9102");
}

TEST_F(Defeature, TellsHowToRunItAgainAndWhatCameOfIt) {
  AskForAllHoles();
  ZavBody* plate = FourHoles();
  const auto op = Create(plate);
  const auto filter = ZavCreateDefeatureHoleSelectionFilter();
  // Of the radii 2, 2, 5 and 5 only the first two pass, so two holes are counted and removed.
  filter->SetRadiusInterval(0, 3);
  op->AppendSelectionFilter(filter.get());
  ZavHoxOutput script, result;
  op->Dump(script);
  EXPECT_NE(script.GetText().find("  Holes : 0mm <= radius <= 3mm\n"), std::string::npos);
  EXPECT_NE(script.GetText().find("\n  SET RECOGNIZE_HOLES\n  SET SELECT_ALL_FACES_FROM_HOLES   1\n\n"
                                  "  SET ADD_FILTER  HOLES\n  SET HOLE_RADIUS_INTERVAL  0  3\n\n"
                                  "  # _InputFaceList.Size() = 0\n\n  COMPUTE      0\nEND DEFEATURE\n"),
            std::string::npos)
      << script.GetText();

  ZavDefeatureRunCounts expected;
  // One removed hole is expected where two will go, to make the report say that it beats the
  // reference.
  expected.NbHoles = 2, expected.NbRemovedHoles = 1;
  op->SetExpectedRunCounts(expected);
  ASSERT_EQ(op->Run(), 0);
  op->DumpOutput(result);
  EXPECT_NE(result.GetText().find("  SET RECOGNIZED_FEAT 1  HOLE  2  REMOVED\n"), std::string::npos);
  EXPECT_NE(result.GetText().find("HOLES \t\t: 2/2 (100%) (  > REFERENCE )\n"), std::string::npos) << result.GetText();
  EXPECT_NE(result.GetText().find("  SET REMOVED_HOLES  2  2\t# HOLES : 2/2 (100%)\n"), std::string::npos);
  EXPECT_EQ(*ZavHoxDebug::GetColor(FaceAt(plate, {20, 18, 5})), (ZavHoxDebug::Color{8, 14, 8}));
}

// Other systems write round faces as free forms, which cannot close the gap of a fillet.
TEST_F(Defeature, ConesAroundAFeatureBecomeTrueOnes) {
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  const ZavScopedSwitch cones = ZavScopedSwitch::Environment("ZavfynDefeature_CanonicDetectionAndReplacement", "1");
  ZavBody* boss = Filleted(Joined(Block(100, 60, 20), Cone(50, 30, 15, 10, 20, 20)), {EdgeAt{50, 15, 20}}, 3);
  const std::string file = testing::TempDir() + "free_form_boss.brep";
  // The copy is written as splines throughout and read back from the disk, so no cone is left in
  // the input as such.
  BRepTools::Write(BRepBuilderAPI_NurbsConvert(ZavShapeOf(*boss), true).Shape(), file.c_str());
  AskForAllFillets();
  // The cone between radii 15 and 10 over a height of 20 has the volume pi * 20 / 3 * (15 * 15 +
  // 15 * 10 + 10 * 10). Nine faces are the block's six, two halves of the cone and its top.
  ExpectResult(*Create(Read(file)), 120000 + M_PI * 20 / 3 * (225 + 150 + 100), 9);
}

// The outer side of the clamp goes nearly all the way around, and its slit nearly touches the bore.
TEST_F(Defeature, SolidsStoredAsSplinesAreWhatTheyAre) {
  ZavBody* clamp = Cut(Joined(Cylinder(0, 0, 24, 18), Block({10, -12, 0}, {42, 12, 18})), Cylinder(0, 0, 15, 18));
  clamp = Filleted(Cut(clamp, Block({0, -1.5, 0}, {50, 1.5, 18})), {EdgeAt{42, 12, 9}, EdgeAt{42, -12, 9}}, 3);
  ZavBody* stored = ZavBodyOf(factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*clamp), true).Shape());
  // A round of radius 3 on an outer edge takes off (1 - pi / 4) * 9 of area over a height of 18.
  // There are two of them, and whole is the clamp with both corners sharp.
  const double removed = 2 * (1 - M_PI / 4) * 9 * 18, whole = Volume(clamp) + removed;
  const auto one = Create(stored);
  one->SetInputFaceList({FaceAt(stored, {41.121, 11.121, 9})});
  // With one round picked, half of that comes back and one face goes; the other round stays.
  ExpectResult(*one, whole - removed / 2, FaceCount(clamp) - 1);
  AskForAllFillets();
  // The clamp with its true cylinders sets the measure, and the stored one must then come to the
  // same numbers.
  ExpectResult(*Create(clamp), whole, FaceCount(clamp) - 2);
  const auto all = Create(stored);
  ExpectResult(*all, whole, FaceCount(clamp) - 2);
  ZavListPtrZavFace gone;
  all->GetPropagatedFaceList(gone);
  EXPECT_TRUE(gone.Size() == 2 && gone.Contains(FaceAt(stored, {41.121, 11.121, 9})));  // those that the caller has
}

TEST_F(Defeature, NamesItsBodiesForWhoeverWatches) {
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  const ZavScopedSwitch bodies = ZavScopedSwitch::Environment("ZavfynDefeature_CreateDebugBodies", "1");
  AskForAllHoles();
  const auto op = Create(FourHoles());
  ExpectResult(*op, 60000, 6);
  const auto* name = op->GetResult()->FindAttribute<std::string>("Name");
  ASSERT_TRUE(name);
  EXPECT_EQ(*name, "DFTR::RESULT");
  ZavBody* block = Block(100, 60, 20);
  const auto stuck = Create(block);
  stuck->SetInputFaceList({FaceAt(block, {100, 30, 10})});
  ASSERT_EQ(stuck->Run(), 0);
  // The diagnoses are a vector and count from 0, while the cells of a location count from 1.
  const auto* shown = stuck->GetWarning()->GetDiagnoses()[0]->GetLocation()[1]->FindAttribute<std::string>("Name");
  EXPECT_TRUE(shown && *shown == "DFTR::DIAG");
  ZavHoxOutput chains;
  // A closed cylinder inside the cube gives the body a second skin, which the dump has to list as
  // an inner shell.
  const auto hollow = Create(Cut(Block(40, 40, 40), Cylinder(20, 20, 2, 5, 15)));
  ASSERT_EQ(hollow->Run(), 0);
  hollow->GetPersistentOperatorImpl()->GetPersistentContext()->Dump(chains);
  EXPECT_NE(chains.GetText().find("\n  _IsInnerShell = 1\n  _IsBubble     = 0\n"), std::string::npos);
}

TEST_F(Defeature, ReportsToAHarness) {
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  const ZavScopedSwitch report = ZavScopedSwitch::Environment("ZavfynDefeature_HtmlReport", "1");
  const std::string page = testing::TempDir() + "defeature_run_Report.html";
  AskForAllHoles();
  const auto op = Create(FourHoles());
  ASSERT_EQ(op->Run(), 0);
  // The switch alone writes no page; that takes a run under test, which is declared next and has
  // to live through the second run.
  EXPECT_FALSE(std::filesystem::exists(page));
  const ZavRunUnderTest run(
      {.output = testing::TempDir() + "defeature_run.", .name = "plate", .scenarioName = "", .workspaceLog = ""});
  ASSERT_EQ(op->Run(), 0);
  // Removing returns true just when the page was there, so this checks for it and tidies up at
  // once.
  EXPECT_TRUE(std::filesystem::remove(page));
}

TEST_F(Defeature, ComesOutAsRecorded) {
  AskForAllHoles();
  ZavBody* plate = FourHoles();
  const auto op = Create(plate);
  const auto filter = ZavCreateDefeatureHoleSelectionFilter();
  filter->SetRadiusInterval(0, 3);
  op->AppendSelectionFilter(filter.get());
  // Half of the first small hole is protected, which keeps all of that hole. The other small hole
  // is the one that goes.
  op->SetStoppingFaceList({FaceAt(plate, {20, 18, 5})});
  ZavMathStream input, output;
  op->WriteInput(input);
  ASSERT_EQ(op->Run(), 0);
  op->WriteOutput(output);

  RecordToRead record(input);
  const auto again = ZavLoadZavDefeatureOpe(record);
  ASSERT_TRUE(again);
  // Two holes of radius 5 and one of radius 2 are left, each with two half faces: 6 + 3 * 2 = 12.
  ExpectResult(*again, 60000 - 50 * M_PI * 10 - 4 * M_PI * 10, 12);
  // Reading moves a stream on, so each reader gets its own copy of the recorded bytes.
  ZavMathStream same(output.GetBytes()), other(output.GetBytes()), shown(output.GetBytes());
  ZavHoxOutput told, expected;
  again->DumpOutput(shown, expected);
  EXPECT_NE(expected.GetText().find("\n  # Nb propagated faces = 2\n  SET PROPAGATED_FACE   tag"), std::string::npos);
  EXPECT_NE(expected.GetText().find("\nHOLES \t\t: 1/1 (100%)\n"), std::string::npos) << expected.GetText();
  EXPECT_TRUE(again->ValidateOutput(same, told)) << told.GetText();
  // Without the protected face the first small hole goes too, and its faces are not in the record,
  // so the comparison must fail.
  again->SetStoppingFaceList({});
  const ZavHoxOutputCapture counts;
  ASSERT_EQ(again->Run(), 0);
  EXPECT_FALSE(again->ValidateOutput(other, told));
  EXPECT_NE(told.GetText().find("does not belong to the list of expected faces"), std::string::npos);
}

TEST_F(Defeature, NothingGoesOutsideTheWorkArea) {
  AskForAllHoles();
  ZavBody* plate = FourHoles();
  const auto op = Create(plate);
  const ZavListPtrZavFace frozen{FaceAt(plate, {20, 18, 5}), FaceAt(plate, {20, 22, 5})};
  // With true, the faces given are closed to the run: their hole stays, 40 * pi is missing, and
  // its two halves make 8 faces.
  op->SetWorkArea(frozen, true);
  ExpectResult(*op, 60000 - 40 * 3.14159265, 8);
  // With false it is the other way round: the run may touch these faces alone, so just their hole
  // is filled and the other three stay, with 6 + 3 * 2 = 12 faces.
  op->SetWorkArea(frozen, false);
  ExpectResult(*op, 58177.8763 + 40 * 3.14159265, 12);
  // When the work area is switched off, the faces still set on the operator no longer hold
  // anything back, and all four holes go.
  const ZavScopedSwitch off = ZavScopedSwitch::Environment("ZavDefeature_EnableWorkArea", "0");
  ExpectResult(*op, 60000, 6);
}

TEST_F(Defeature, AVoidStaysWhereItIs) {
  ZavBody* cube = Filleted(Block(40, 40, 40), {EdgeAt{0, 0, 20}}, 5);
  ZavBody* hollow = Cut(cube, Cylinder(20, 20, 2, 5, 15));
  const auto op = Create(hollow);
  op->SetInputFaceList({FaceAt(hollow, {1.464, 1.464, 20})});
  // The void of radius 2 and height 5 takes 20 * pi. Its bottom, its top and two halves of its
  // side make 10 faces with the six of the cube.
  ExpectResult(*op, 64000 - 20 * M_PI, 10);
  EXPECT_TRUE(op->GetResult()->Contains(FaceAt(hollow, {20, 20, 15})));
  const auto warning = op->GetWarning();
  ASSERT_TRUE(warning);
  EXPECT_EQ(warning->GetDiagnoses()[0]->GetKey(), "TopOpInDefeature_ERR_9103");
  EXPECT_EQ(ZavMessageText(*warning), "Other skins of the body were left as they are.");

  // One that was picked goes.
  op->SetInputFaceList({FaceAt(hollow, {20, 20, 15}), FaceAt(hollow, {20, 20, 20}), FaceAt(hollow, {20, 18, 17}),
                        FaceAt(hollow, {20, 22, 17})});
  ExpectResult(*op, Volume(cube), 7);
  EXPECT_FALSE(op->GetWarning());
}

// Also with many faces, beside which a small void's skin is simply put aside.
TEST_F(Defeature, AVoidKeepsItsBevels) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  // The bevel takes 2 * 2 / 2 * 10 = 20 from the 1000 of the room. It must stay although all
  // chamfers are selected, so the room keeps 7 faces, and 13 are left with the six of the cube.
  ZavBody* room = Chamfered(Block({15, 15, 15}, {25, 25, 25}), {EdgeAt{20, 15, 25}}, 2);
  const auto op = Create(Cut(Chamfered(Block(40, 40, 40), {EdgeAt{0, 0, 20}}, 5), room));
  ExpectResult(*op, 64000 - Volume(room), 13);
}

// A small bevel takes those along that it was built with, but not a wide one that it ends at.
TEST_F(Defeature, APickedBevelLeavesSidesThatAreMuchWider) {
  options->SetRecognizeChamfers(true);
  // The bevel picked is 1 wide and ends at a cut of 10 or of 2. The wide cut stays as a seventh
  // face, and the narrow one goes along.
  for (const auto& [length, stays] : {std::pair(10., true), {2., false}}) {
    ZavBody* block = Block(40, 40, 40);
    ZavBody* cut = Chamfered(block, {EdgeAt{0, 0, 20}}, length);
    ZavBody* bevelled = Chamfered(cut, {EdgeAt{25, 0, 40}}, 1);
    const auto op = Create(bevelled);
    op->SetInputFaceList({FaceAt(bevelled, {25, 0.5, 39.5})});
    ExpectResult(*op, Volume(stays ? cut : block), stays ? 7 : 6);
  }
}

// A round that fills a corner, with a void in it, goes with the void, unless that lies only partly in it.
TEST_F(Defeature, NoVoidIsCutOpen) {
  AskForAllFillets();
  ZavBody* corner = Filleted(Cut(Block(100, 60, 40), Block({20, -1, 20}, {101, 61, 41})), {EdgeAt{20, 30, 20}}, 15);
  // The round has its axis at x = 35, z = 35. The corner of the void nearest to it, at x = 24, z =
  // 23, is 16.3 away, more than the radius of 15, so the void lies wholly in what the round fills.
  // Without both, 60 * (100 * 20 + 20 * 20) = 144000 is left.
  ExpectResult(*Create(Cut(corner, Cylinder(23, 30, 1, 2, 21))), 144000, 8);
  // The cylinder here begins at z = 18, below the floor at 20. Taking the round away would open
  // it, so the body has to come out unchanged.
  for (ZavBody* hollow : {Cut(corner, Cylinder(23, 30, 1, 5, 18)), Cut(corner, Block({21, 20, 21}, {23, 40, 23}))}) {
    const auto op = Create(hollow);
    ExpectResult(*op, Volume(hollow), FaceCount(hollow));
    EXPECT_EQ(CountsOf(*op).NbUnremovableFaces, 1);
  }
}
