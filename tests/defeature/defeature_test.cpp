#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepTools.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <filesystem>
#include <gp_Circ.hxx>
#include <set>
#include <vector>

#include "CombineKernel.h"
#include "LeanedBody.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDeclarativeContext.h"
#include "ZavDefeatureOpe.h"
#include "ZavHoxDebug.h"
#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavTopOpInError.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

namespace {

class Defeature : public testing::Test, protected Scene {
 protected:
  // Runs on a body, and checks what is left of it.
  std::unique_ptr<ZavDefeatureOpe> Create(ZavBody* body) {
    return ZavCreateDefeatureOpe(&factory, &topData, body, options.get());
  }
  static void ExpectResult(ZavDefeatureOpe& op, double volume, int faces) {
    ASSERT_EQ(op.Run(), 0);
    ASSERT_TRUE(op.GetResult());
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op.GetResult()), faces);
    EXPECT_TRUE(IsValid(op.GetResult()));
  }
  static ZavDefeatureRunCounts CountsOf(const ZavDefeatureOpe& op) {
    ZavDefeatureRunCounts counts;
    op.GetDefeatureRunCounts(counts);
    return counts;
  }
  void AskForAllFillets() { options->SetRecognizeFillets(true), options->SetSelectAllFilletFaces(true); }
  void AskForAllHoles() { options->SetRecognizeHoles(true), options->SetSelectAllFacesFromHoles(true); }

  ZavBody* TwoRounds() {
    return Filleted(Filleted(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 3), {EdgeAt{100, 60, 10}}, 8);
  }
  ZavBody* Drafted(ZavBody* body, const ZavMathPoint& side, double degrees, const ZavMathPoint& neutral) {
    auto op =
        ZavCreateRiloShapeDraftFaceOpe(&factory, &topData, body, {FaceAt(body, side)}, degrees * ZavDegreeToRadian);
    op->SetNeutral(ZavListPtrZavFace{FaceAt(body, neutral)});
    op->SetDRepBehavior(&behavior);
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  ZavBody* FourHoles() { return Drilled(Block(100, 60, 10), {{20, 20, 2}, {20, 40, 2}, {70, 20, 5}, {70, 40, 5}}); }

  std::unique_ptr<ZavPJexDefeatureRunOptions> options = ZavCreateDefeatureRunOptions();
};

TEST_F(Defeature, APickedFaceGoesWithoutAnyRecognition) {
  ZavBody* block = Filleted(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 5);
  const auto op = Create(block);
  op->SetInputFaceList({FaceAt(block, {1.464, 1.464, 10})});
  ExpectResult(*op, 120000, 6);
  const ZavDefeatureRunCounts counts = CountsOf(*op);
  EXPECT_EQ(counts.NbInputFaces, 1);
  EXPECT_EQ(counts.NbPropagatedFaces, 1);
  EXPECT_EQ(counts.NbUnremovableFaces, 0);

  // One that runs on around a corner goes whole.
  ZavBody* round = Filleted(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 8);
  ZavBody* both = Filleted(round, {EdgeAt{50, 0, 20}}, 2);
  const auto along = Create(both);
  along->SetInputFaceList({FaceAt(both, {50, 0.586, 19.414})});
  ExpectResult(*along, Volume(round), 7);
}

TEST_F(Defeature, WhoPicksOneHalfOfAHoleOrBossPicksAllOfIt) {
  ZavBody* plate = Block(100, 60, 10);
  const auto hole = Create(Drilled(plate, {{50, 30, 4}}));
  hole->SetInputFaceList({FaceAt(hole->GetPersistentOperatorImpl()->GetInputBody(), {50, 34, 5})});
  ExpectResult(*hole, 60000, 6);
  ZavBody* pin = Joined(plate, Cylinder(50, 30, 10, 20));
  const auto boss = Create(pin);
  boss->SetInputFaceList({FaceAt(pin, {50, 40, 15}), FaceAt(pin, {50, 30, 20})});
  ExpectResult(*boss, 60000, 6);
  const TopoDS_Shape dome = BRepPrimAPI_MakeSphere(gp_Pnt(50, 30, 7), 13).Solid();
  ZavBody* rivet = Joined(plate, ZavBodyOf(factory, CommonPart(ZavShapeOf(*Cylinder(50, 30, 5, 20)), dome).shape));
  for (ZavBody* body : {rivet, Filleted(rivet, {EdgeAt{50, 35, 19}}, 0.5)}) {
    const auto side = Create(body);
    side->SetInputFaceList({FaceAt(body, {50, 35, 15})});
    ExpectResult(*side, 60000, 6);
  }
}

// A round or bevel that ran on over a round, in a corner or outside, gets a corner there.
TEST_F(Defeature, ARoundGoesWithTheEdgesThatItHad) {
  AskForAllFillets();
  options->SetFilletRadiusInterval(5.9, 8.1);
  ZavBody* block = Block(100, 60, 30);
  ZavBody* bracket = Joined(Block(80, 60, 10), Block(10, 60, 50));
  ZavBody* pocket = Cut(Block(84, 72, 26), Block({12, 12, 13}, {72, 60, 27}));  // one of its corners is sharp
  const std::vector<EdgeAt> threeCorners{{72, 12, 20}, {72, 60, 20}, {12, 12, 20}};
  const struct {
    ZavBody *sharp, *solid;
    std::vector<EdgeAt> left;
    double radius;  // of a bevel when it is below 0
  } cases[] = {{block, Filleted(block, {EdgeAt{0, 0, 15}}, 8), {EdgeAt{50, 0, 30}, EdgeAt{0, 30, 30}}, 2},
               {block, Filleted(block, {EdgeAt{0, 0, 15}}, 8), {EdgeAt{50, 0, 30}, EdgeAt{0, 30, 30}}, -2},
               {bracket, Filleted(bracket, {EdgeAt{10, 30, 10}}, 6), {EdgeAt{40, 0, 10}, EdgeAt{10, 0, 30}}, 1},
               {pocket,
                Filleted(pocket, threeCorners, 8),
                {EdgeAt{42, 12, 13}, EdgeAt{42, 60, 13}, EdgeAt{12, 36, 13}, EdgeAt{72, 36, 13}},
                4.5}};
  for (const auto& [sharp, solid, left, radius] : cases) {
    const auto along = [&](ZavBody* body, const std::vector<EdgeAt>& edges) {
      return radius > 0 ? Filleted(body, edges, radius) : Chamfered(body, edges, -radius);
    };
    ZavBody* wanted = along(sharp, left);
    ExpectResult(*Create(along(solid, {left[0]})), Volume(wanted), FaceCount(wanted));
  }
  options = ZavCreateDefeatureRunOptions();
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* bevelled = Chamfered(block, {EdgeAt{0, 0, 15}}, 8);
  ZavBody* wanted = Filleted(block, {EdgeAt{50, 0, 30}, EdgeAt{0, 30, 30}}, 2);
  ExpectResult(*Create(Filleted(bevelled, {EdgeAt{50, 0, 30}, EdgeAt{4, 4, 30}, EdgeAt{0, 30, 30}}, 2)), Volume(wanted),
               FaceCount(wanted));
}

TEST_F(Defeature, AllFilletsUpToARadiusGo) {
  AskForAllFillets();
  const auto filter = ZavCreateDefeatureFilletSelectionFilter();
  filter->SetRadiusInterval(0, 5);
  const auto filtered = Create(TwoRounds());
  filtered->AppendSelectionFilter(filter.get());
  ExpectResult(*filtered, 119725.3096, 7);
  EXPECT_EQ(CountsOf(*filtered).NbFilletRibbons, 1);
  EXPECT_EQ(CountsOf(*filtered).NbRemovedFilletRibbons, 1);

  options->SetFilletMaxRadius(5);
  ExpectResult(*Create(TwoRounds()), 119725.3096, 7);
}

TEST_F(Defeature, RecognisingAloneFindsFilletsThatWerePicked) {
  options->SetRecognizeFillets(true);
  ZavBody* block = TwoRounds();
  const auto op = Create(block);
  ExpectResult(*op, Volume(block), 8);
  op->SetInputFaceList({FaceAt(block, {0.879, 0.879, 10})});
  ExpectResult(*op, 119725.3096, 7);
}

TEST_F(Defeature, SmallHolesGoAndLargeOnesStay) {
  AskForAllHoles();
  options->SetHoleRadiusInterval(0, 3);
  const auto op = Create(FourHoles());
  ExpectResult(*op, 58429.2037, 10);
  ZavDefeatureRunCounts counts = CountsOf(*op);
  EXPECT_EQ(counts.NbHoles, 2);
  EXPECT_EQ(counts.NbRemovedHoles, 2);
  EXPECT_EQ(counts.NbHoleFaces, 4);
  EXPECT_EQ(counts.NbRemovedHoleFaces, 4);

  // The second run starts from the present options.
  op->SetRecognizeOnly(true);
  ExpectResult(*op, 58177.8763, 14);
  counts = CountsOf(*op);
  EXPECT_EQ(counts.NbUnremovableFaces, 4);
  EXPECT_EQ(counts.NbPropagatedFaces, 4);
}

TEST_F(Defeature, RibbonsThatMeetInACornerAreOne) {
  AskForAllFillets();
  const auto op = Create(Filleted(Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{0, 30, 40}, EdgeAt{0, 0, 20}}, 5));
  ExpectResult(*op, 240000, 6);
  EXPECT_EQ(CountsOf(*op).NbFilletRibbons, 1);
  EXPECT_EQ(CountsOf(*op).NbFilletFaces, 4);
}

// The rounds of a corner part where its walls begin to lean.
TEST_F(Defeature, LedgesBetweenRoundsGoWithThem) {
  AskForAllFillets();
  ZavBody* upper = Block({0, 0, 5}, {40, 40, 15});
  for (const ZavMathPoint& side : {ZavMathPoint{20, 0, 10}, ZavMathPoint{0, 20, 10}})
    upper = Drafted(upper, side, 10, {20, 20, 5});
  ZavBody* sharp = Joined(Block(40, 40, 5), upper);
  ZavBody* round = Filleted(sharp, {EdgeAt{0, 0, 2.5}, EdgeAt{0.9, 0.9, 10}}, 2);
  ASSERT_EQ(FaceCount(round), 11);
  ExpectResult(*Create(round), Volume(sharp), 8);
}

TEST_F(Defeature, WhoFindsTheRibbonsThatGoTogetherMayBeChosen) {
  AskForAllFillets();
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  ZavBody* corner = Filleted(Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{0, 30, 40}, EdgeAt{0, 0, 20}}, 5);
  options->SetSelectAllFilletFaces(false);
  for (const char* known : {"1", "2", "3"}) {
    const ZavScopedSwitch choice = ZavScopedSwitch::Environment("ZavfynDefeature_RibbonPropagator", known);
    const auto op = Create(corner);
    op->SetInputFaceList({FaceAt(corner, {50, 1.464, 38.536})});
    ExpectResult(*op, 240000, 6);
  }
  options->SetSelectAllFilletFaces(true);
  const ZavScopedSwitch choice = ZavScopedSwitch::Environment("ZavfynDefeature_RibbonPropagator", "4");
  const ZavHoxOutputCapture written;
  ExpectResult(*Create(corner), Volume(corner), 10);
  EXPECT_NE(written.GetText().find("ERROR. Undefined propagator choice"), std::string::npos);
}

TEST_F(Defeature, ChamfersAreChosenByTheirWidth) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  const auto filter = ZavCreateDefeatureChamferSelectionFilter();
  const auto op = Create(Chamfered(Chamfered(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 1), {EdgeAt{100, 60, 10}}, 3));
  op->AppendSelectionFilter(filter.get());
  filter->SetChordLengthInterval(0.9, 1.1);
  ExpectResult(*op, 119900, 8);
  filter->SetChordLengthInterval(1.3, 1.5);
  ExpectResult(*op, 119910, 7);

  // With a rounded border, too.
  ZavBody* block = Block(100, 60, 20);
  ZavBody* rounded = Filleted(Chamfered(block, {EdgeAt{0, 0, 10}}, 6), {EdgeAt{6, 0, 10}}, 1);
  const auto wide = Create(rounded);
  wide->AppendSelectionFilter(filter.get());
  ExpectResult(*wide, Volume(rounded), FaceCount(rounded));
  filter->SetChordLengthInterval(0, 10);
  ExpectResult(*wide, 120000, 6);
  ZavBody* pillow = Filleted(block, {EdgeAt{0, 0, 10}, EdgeAt{100, 0, 10}, EdgeAt{0, 60, 10}, EdgeAt{100, 60, 10}}, 10);
  ZavBody* rim = Filleted(Chamfered(pillow, {EdgeAt{50, 0, 20}}, 3), {EdgeAt{50, 3, 20}}, 1);
  const auto around = Create(rim);
  around->AppendSelectionFilter(filter.get());
  filter->SetChordLengthInterval(0, 4);
  ExpectResult(*around, Volume(rim), FaceCount(rim));
  filter->SetChordLengthInterval(4.2, 4.3);
  ExpectResult(*around, Volume(pillow), FaceCount(pillow));

  // An uneven one, 4.47 wide, stays without a word.
  BRepFilletAPI_MakeChamfer uneven(ZavShapeOf(*block));
  uneven.Add(2, 4, ZavEdgeOf(*EdgeNear(block, {0, 0, 10})), ZavFaceOf(*FaceAt(block, {50, 0, 10})));
  const auto lopsided = Create(ZavBodyOf(factory, uneven.Shape()));
  lopsided->AppendSelectionFilter(filter.get());
  ExpectResult(*lopsided, 119920, 7);
  EXPECT_EQ(lopsided->GetLastWarningText(), "");

  // The side of a sheet between two wide rounds is none, however thin the sheet is.
  ZavBody* sheet = Chamfered(Block(60, 40, 2.5), {EdgeAt{0, 0, 1}}, 14);
  ZavBody* outline = Filleted(sheet, {EdgeAt{14, 0, 1}, EdgeAt{0, 14, 1}}, 12);
  ExpectResult(*Create(outline), Volume(outline), FaceCount(outline));
}

// A wall may keep little beside a wide one, where its other side keeps much. What stays is named.
TEST_F(Defeature, WideChamfersGoOrAreNamed) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* boss = Joined(Block(100, 60, 40), Block({30, 15, 39}, {60, 45, 51}));
  ZavBody* onBevel = Chamfered(Chamfered(Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 2), {EdgeAt{50, 2, 40}}, 1);
  const struct {
    ZavBody* body;
    double volume;
    int faces;
    bool isNamed;
  } cases[] = {{Chamfered(boss, {EdgeAt{45, 15, 51}}, 8), 249900, 11, false},
               {Chamfered(boss, {EdgeAt{45, 15, 51}}, 10), 248400, 12, true},
               {onBevel, Volume(onBevel), 8, true}};
  for (const auto& [body, volume, faces, isNamed] : cases) {
    const auto op = Create(body);
    ExpectResult(*op, volume, faces);
    EXPECT_EQ(op->GetLastWarningText().find("Chamfer at") != std::string::npos, isNamed);
  }
}

TEST_F(Defeature, TheTurnedCornersOfANutAreChamfers) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* around = Cut(Cylinder(10, 10, 30, 10), Cone(10, 10, 23, 13, 10));
  ZavBody* nut = Cut(Block(20, 20, 10), around);
  ExpectResult(*Create(nut), 4000, 6);
  const auto filter = ZavCreateDefeatureChamferSelectionFilter();  // they are 1.61 wide
  const auto narrow = Create(nut);
  narrow->AppendSelectionFilter(filter.get());
  filter->SetChordLengthInterval(0, 1.5);
  ExpectResult(*narrow, Volume(nut), 10);
}

// Where they differ in width, the corner between them reaches a side of the block.
TEST_F(Defeature, TheCornerBetweenThreeChamfersGoesWithThem) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* block = Block(100, 60, 20);
  ExpectResult(*Create(Chamfered(block, {EdgeAt{0, 0, 10}, EdgeAt{50, 0, 20}, EdgeAt{0, 30, 20}}, 4)), 120000, 6);
  BRepFilletAPI_MakeChamfer uneven(ZavShapeOf(*block));
  uneven.Add(1, ZavEdgeOf(*EdgeNear(block, {0, 0, 10})));
  uneven.Add(3, ZavEdgeOf(*EdgeNear(block, {50, 0, 20})));
  uneven.Add(2, ZavEdgeOf(*EdgeNear(block, {0, 30, 20})));
  ExpectResult(*Create(ZavBodyOf(factory, uneven.Shape())), 120000, 6);
}

TEST_F(Defeature, TheTopOfANarrowBarStaysBetweenItsChamfers) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  for (const double size : {2.9, 3., 4.})
    ExpectResult(*Create(Chamfered(Block(10, 70, 20), {EdgeAt{0, 35, 20}, EdgeAt{10, 35, 20}}, size)), 14000, 6);
}

// One side of the pocket looks like a chamfer, too. Without it the pocket would come through the side of the block, so
// that only closing the pocket would take off all at once.
TEST_F(Defeature, WhatChamfersRunAroundStays) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* pocket =
      Cut(Block(100, 60, 20), Chamfered(Block({1, 20, 5}, {60, 40, 20}), {EdgeAt{1, 20, 10}, EdgeAt{1, 40, 10}}, 9.5));
  ZavBody* rimmed = Chamfered(pocket,
                              {EdgeAt{40, 20, 20}, EdgeAt{60, 30, 20}, EdgeAt{40, 40, 20}, EdgeAt{5, 36, 20},
                               EdgeAt{1, 30, 20}, EdgeAt{5, 24, 20}},
                              0.5);
  ExpectResult(*Create(rimmed), Volume(pocket), FaceCount(pocket));
  ZavBody* shaft = Cylinder(0, 0, 10, 30);
  ExpectResult(*Create(Chamfered(shaft, {EdgeAt{10, 0, 30}, EdgeAt{-10, 0, 30}}, 3)), Volume(shaft), FaceCount(shaft));
}

// The neighbour along the upper edge y = 0 has left a vertex in its middle.
TEST_F(Defeature, EdgesInPiecesBecomeOneWhereAFeatureWent) {
  ZavBody* glued = Glued({Drilled(Block(100, 60, 20), {{50, 30, 5}}), Block({0, -10, 20}, {50, 0, 30})});
  ZavListPtrZavCell volumes;
  glued->GetAllCells(3, volumes);
  ZavBody* plate = ZavfynBodyUtil::CreateBodyByExtract({volumes[2]}, glued);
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
  options->SetHoleRadiusInterval(0, 3);
  for (const char* box : {"1", "2"}) {
    const ZavScopedSwitch split = ZavScopedSwitch::Environment("ZavfynDefeature_ForceSplitBody", box);
    const auto op = Create(
        Drilled(Block(100, 60, 10), {{20, 15, 2}, {20, 45, 2}, {80, 15, 2}, {80, 45, 2}, {50, 30, 2}, {35, 15, 5}}));
    ExpectResult(*op, 59214.6018, 8);
    EXPECT_EQ(CountsOf(*op).NbRemovedHoles, 5);
  }
}

TEST_F(Defeature, AllCylindersOfASteppedHoleCount) {
  AskForAllHoles();
  ZavBody* plate = Cut(Drilled(Block(100, 60, 20), {{50, 30, 5}}), Cylinder(50, 30, 9, 6, 14));
  const auto filter = ZavCreateDefeatureHoleSelectionFilter();
  const auto op = Create(plate);
  op->AppendSelectionFilter(filter.get());
  filter->SetRadiusInterval(0, 6);
  ExpectResult(*op, 117373.6285, 11);
  filter->SetRadiusInterval(4, 10);
  ExpectResult(*op, 120000, 6);
  EXPECT_EQ(CountsOf(*op).NbHoles, 1);

  // Also where its mouth lies across an edge.
  options = ZavCreateDefeatureRunOptions();
  AskForAllHoles();
  options->SetHoleRadiusInterval(0, 3);
  ZavBody* bevelled = Chamfered(Block(80, 60, 40), {EdgeAt{40, 0, 40}}, 10);
  ZavBody* across = Drilled(Cut(bevelled, Cylinder(40, 10, 6, 30, 20)), {{40, 10, 2}});
  ExpectResult(*Create(across), Volume(across), FaceCount(across));
  options->SetHoleRadiusInterval(0, 7);
  ExpectResult(*Create(across), Volume(bevelled), FaceCount(bevelled));

  // And where the wider one is open at a side, runs into another, or has a groove across it.
  const auto stepped = [&](ZavBody* body, double x) {
    return Cut(Drilled(body, {{x, 20, 1.5}}), Cylinder(x, 20, 5, 10, 6));
  };
  ZavBody* small = Block(40, 40, 10);
  ZavBody* groove = Block({-1, 19, 8}, {41, 21, 11});
  struct Case {
    ZavBody *body, *without;
  };
  for (const auto& [body, without] : {Case{stepped(small, 4), small}, Case{stepped(stepped(small, 16), 24), small},
                                      Case{Cut(stepped(small, 20), groove), Cut(small, groove)}}) {
    options->SetHoleRadiusInterval(0, 2);
    ExpectResult(*Create(body), Volume(body), FaceCount(body));
    options->SetHoleRadiusInterval(0, 6);
    ExpectResult(*Create(body), Volume(without), FaceCount(without));
  }
}

TEST_F(Defeature, TheBoreOfATubeIsNoHole) {
  AskForAllHoles();
  for (const double length : {3., 40., 400.}) {
    const auto op = Create(Cut(Cylinder(0, 0, 20, length), Cylinder(0, 0, 13.5, length)));
    ExpectResult(*op, M_PI * (400 - 13.5 * 13.5) * length, 6);
    EXPECT_EQ(CountsOf(*op).NbHoles, 0);
    ExpectResult(*Create(Cut(Cylinder(0, 0, 20, length), Cylinder(0, 0, 13, length))), M_PI * 400 * length, 4);
  }
}

// It is wider than the groove across its mouth.
TEST_F(Defeature, AHoleGoesFromUnderAGroove) {
  AskForAllHoles();
  ZavBody* grooved = Cut(Block(60, 40, 20), Block({-1, 16, 15}, {61, 24, 21}));
  ExpectResult(*Create(Drilled(grooved, {{30, 20, 6}})), Volume(grooved), FaceCount(grooved));
}

// What was drilled from both sides, or is wider inside, is one hole. One without cylinder is as wide as its mouth, and
// so is a funnel; a screw head is no funnel.
TEST_F(Defeature, HolesAreAsWideAsUsersSeeThem) {
  AskForAllHoles();
  ZavBody* block = Block(100, 60, 20);
  ZavBody* drilled = Drilled(block, {{50, 30, 3}});
  struct Case {
    ZavBody* body;
    double widest;
  };
  for (const auto& [body, widest] :
       {Case{Cut(Cut(drilled, Cylinder(50, 30, 6, 5)), Cylinder(50, 30, 8, 5, 15)), 8},
        Case{Cut(drilled, Cylinder(50, 30, 6, 8, 6)), 6}, Case{Cut(block, Cone(50, 30, 9, 14, 20)), 14},
        Case{Cut(drilled, Cone(50, 30, 3, 20, 20)), 20}, Case{Cut(drilled, Cone(50, 30, 6, 3, 3)), 3}}) {
    options->SetHoleRadiusInterval(0, widest - 0.1);
    ExpectResult(*Create(body), Volume(body), FaceCount(body));
    options->SetHoleRadiusInterval(0, widest + 0.1);
    ExpectResult(*Create(body), Volume(block), FaceCount(block));
  }
}

// The narrow part alone could go, and would leave a wide hole right through the part. Its mouth is a free form.
TEST_F(Defeature, AHoleGoesWholeOrStays) {
  AskForAllHoles();
  const auto ring = [](double radius, double z) {
    return BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ({{15, 15, z}, gp::DZ()}, radius))).Wire();
  };
  BRepOffsetAPI_ThruSections mouth(true, false);
  for (const auto& [radius, z] : {std::pair(5., 17.), {5.3, 18.}, {6.5, 19.}, {8., 21.}})
    mouth.AddWire(ring(radius, z));
  ZavBody* drilled = Cut(Drilled(Block(30, 30, 20), {{15, 15, 2}}), Cylinder(15, 15, 5, 10, 12));
  ZavBody* bevelled = Cut(drilled, ZavBodyOf(factory, mouth.Shape()));
  ExpectResult(*Create(bevelled), 18000, 6);
  const auto op = Create(bevelled);
  op->SetStoppingFaceList({FaceAt(bevelled, {20.9, 15, 18.5})});  // its mouth
  ExpectResult(*op, Volume(bevelled), FaceCount(bevelled));
}

// Its sides lean by 3 degrees each and would meet 50 farther on.
TEST_F(Defeature, TheRoundEndOfASlotStays) {
  AskForAllFillets();
  ZavBody* plate = Block({-30, 0, 0}, {30, 60, 10});
  const double lean = 3 * ZavDegreeToRadian, high = 3 * std::cos(lean), low = high + 20 * std::tan(lean);
  BRepBuilderAPI_MakePolygon sides;
  for (const auto& [x, y] : {std::pair(-low, 0.), {low, 0.}, {high, 20.}, {-high, 20.}}) sides.Add({x, y, -1});
  sides.Close();
  ZavBody* slot = ZavBodyOf(factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(sides), gp_Vec(0, 0, 12)).Shape());
  ZavBody* slotted = Cut(Cut(plate, slot), Cylinder(0, 20 - 3 * std::sin(lean), 3, 12, -1));
  const auto op = Create(Filleted(slotted, {EdgeAt{-30, 60, 5}}, 2));
  ExpectResult(*op, Volume(slotted), FaceCount(slotted));
  ZavListPtrZavFace left;
  op->GetUnremovableFaceList(left);
  ASSERT_FALSE(left.IsEmpty());
  EXPECT_EQ(op->GetReason(left[1]), "It is a round end: the sides beside it would meet far away.");
}

TEST_F(Defeature, HolesOverAnEdgeAndThoseThatCrossGo) {
  AskForAllHoles();
  ZavBody* block = Block(80, 60, 40);
  ZavBody* bevelled = Chamfered(block, {EdgeAt{40, 0, 40}}, 10);
  ExpectResult(*Create(Drilled(bevelled, {{40, 10, 4}})), Volume(bevelled), 7);
  ZavBody* across = ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2({0, 30, 20}, gp::DX()), 8, 80).Solid());
  ExpectResult(*Create(Cut(Drilled(block, {{40, 30, 8}}), across)), 192000, 6);
}

// The faces that it cut into get whole again; none of them goes with it.
TEST_F(Defeature, WhatANarrowHoleRunsThroughStays) {
  AskForAllHoles();
  options->SetHoleRadiusInterval(0, 3);
  ZavBody* block = Block(80, 60, 40);
  const auto across = [&](double radius, double z) {
    return ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 29, z}, gp::DX()), radius, 82).Solid());
  };
  ZavBody* cup = Cut(Cylinder(40, 30, 20, 40), Cylinder(40, 30, 14, 40, 12));
  for (ZavBody* hollow : {Cut(block, Cylinder(40, 30, 14, 40, 12)), Cut(block, Block({20, 10, 12}, {60, 50, 40})), cup})
    ExpectResult(*Create(Cut(hollow, across(2, 12.5))), Volume(hollow), FaceCount(hollow));
  ZavBody* narrow = Cut(Cylinder(40, 29, 12, 40), Cylinder(40, 29, 6, 40, 12));  // its floor gets cut in two
  ExpectResult(*Create(Cut(narrow, across(2.5, 12.5))), Volume(narrow), FaceCount(narrow));
  // The floor is no bevel between the sides of the notch.
  ZavBody* bored = Cut(block, Cylinder(40, 30, 13.7, 40, 18));
  ZavBody* outwards =
      ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2({40, 26.2, 19.52}, gp::DX()), 1.9, 50).Solid());
  ExpectResult(*Create(Cut(bored, outwards)), Volume(bored), FaceCount(bored));
}

TEST_F(Defeature, ARoundOrBevelGoesWhateverStandsInIt) {
  AskForAllFillets();
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* block = Block(80, 60, 40);
  for (ZavBody* edged : {Filleted(block, {EdgeAt{40, 0, 40}}, 10), Chamfered(block, {EdgeAt{40, 0, 40}}, 10)}) {
    for (const double y : {5, 9}) {  // through its middle, and over its border
      ZavBody* drilled = Drilled(block, {{40, y, 3}});
      ExpectResult(*Create(Drilled(edged, {{40, y, 3}})), Volume(drilled), FaceCount(drilled));
    }
    ZavBody* pin = Cylinder(40, 5, 3, 45);  // more than half of it stands below the new corner
    ZavBody* pinned = Joined(block, pin);
    ExpectResult(*Create(Joined(edged, pin)), Volume(pinned), FaceCount(pinned));
  }
}

TEST_F(Defeature, APillarInACornerStaysWhenItsRoundsGo) {
  AskForAllFillets();
  ZavBody* corner = Cut(Block(40, 40, 10), Block({-1, -1, -1}, {30, 30, 11}));
  ZavBody* pillar = Joined(corner, Cylinder(32, 32, 4, 10));
  const double beside = 32 - std::sqrt(12.0);  // where it meets the walls
  ExpectResult(*Create(Filleted(pillar, {EdgeAt{30, beside, 5}, EdgeAt{beside, 30, 5}}, 0.8)), Volume(pillar),
               FaceCount(pillar));

  // The rounds meet this one just squarely to the walls, as if there were flat ones behind them.
  ZavBody* square = Joined(corner, Cylinder(29.1, 29.1, 5, 10));
  const double next = 29.1 - std::sqrt(25 - 0.81);
  ExpectResult(*Create(Filleted(square, {EdgeAt{30, next, 5}, EdgeAt{next, 30, 5}}, 0.9)), Volume(square),
               FaceCount(square));
}

TEST_F(Defeature, SlotsAreChosenByTheirSize) {
  options->SetRecognizeSlots(true), options->SetSelectAllFacesFromSlots(true);
  const auto slot = [&](double y, double depth) {  // 30 x 8
    ZavBody* middle = Block({39, y - 4, 10 - depth}, {61, y + 4, 10});
    return Joined(Joined(middle, Cylinder(39, y, 4, depth, 10 - depth)), Cylinder(61, y, 4, depth, 10 - depth));
  };
  ZavBody* groove = Cut(Cut(Block(100, 60, 10), slot(20, 10)), slot(40, 4));
  const auto filter = ZavCreateDefeatureSlotSelectionFilter();
  filter->SetExtensionType(2);
  const auto through = Create(groove);
  through->AppendSelectionFilter(filter.get());
  ExpectResult(*through, 59094.9381, 11);

  const auto sized = ZavCreateDefeatureSlotSelectionFilter();
  sized->SetWidthInterval(7.9, 8.1), sized->SetLengthInterval(29.9, 30.1);
  const auto both = Create(groove);
  both->AppendSelectionFilter(sized.get());
  ExpectResult(*both, 60000, 6);
  EXPECT_EQ(CountsOf(*both).NbRemovedSlots, 2);

  for (const double edge : {6., 10.})  // around the floor, around the mouth
    ExpectResult(*Create(Filleted(Cut(Block(100, 60, 10), slot(40, 4)), {EdgeAt{50, 44, edge}}, 1)), 60000, 6);
  const auto tip = [&](double x) { return Cone(x, 40, 3.8, 4, 4, 6); };  // its sides lean
  ZavBody* leaning = ZavBodyOf(
      factory,
      BRepPrimAPI_MakePrism(
          BRepBuilderAPI_MakeFace(
              BRepBuilderAPI_MakePolygon({39, 36, 10}, {39, 44, 10}, {39, 43.8, 6}, {39, 36.2, 6}, true).Wire()),
          gp_Vec(22, 0, 0))
          .Shape());
  const auto wide = Create(Cut(Block(100, 60, 10), Joined(Joined(leaning, tip(39)), tip(61))));
  wide->AppendSelectionFilter(sized.get());
  ExpectResult(*wide, 60000, 6);
  for (const double from : {-1., 6.})  // a wider hole at its end, through the block or as deep
    ExpectResult(*Create(Cut(Cut(Block(100, 60, 10), slot(40, 4)), Cylinder(61, 40, 7, 20, from))), 60000, 6);

  // What runs across them leaves no closed border: another slot, which goes too, and grooves, which stay.
  ZavBody* across =
      Joined(Joined(Block({47, 25, 3}, {53, 55, 10}), Cylinder(50, 25, 3, 7, 3)), Cylinder(50, 55, 3, 7, 3));
  ExpectResult(*Create(Cut(Cut(Block(100, 60, 10), slot(40, 4)), across)), 60000, 6);
  for (const double floor : {4., 8.})
    ExpectResult(*Create(Cut(Cut(Block(100, 60, 10), Block({47, 0, floor}, {53, 60, 10})), slot(40, 4))),
                 60000 - 360 * (10 - floor), 10);
}

TEST_F(Defeature, LetteringGoesAndPinsStay) {
  options->SetRecognizeLogos(true), options->SetSelectAllFacesFromLogos(true);
  const auto bar = [&](double x, double y, double dx, double dy) { return Block({x, y, 20}, {x + dx, y + dy, 20.5}); };
  ZavBody* block = Block(100, 60, 20);
  ZavBody* marked = block;
  const auto add = [&](ZavBody* letter) { marked = Joined(marked, letter); };
  add(Joined(bar(20, 20, 2, 10), bar(20, 20, 6, 2)));  // L I T
  add(bar(29, 20, 2, 10));
  add(Joined(bar(36, 20, 2, 10), bar(34, 28, 6, 2)));
  const auto op = Create(marked);
  ExpectResult(*op, 120000, 6);
  EXPECT_EQ(CountsOf(*op).NbRemovedLogos, 1);
  const auto filter = ZavCreateDefeatureLogoSelectionFilter();
  op->AppendSelectionFilter(filter.get());
  filter->SetHeightInterval(0.6, 1);
  ExpectResult(*op, Volume(marked), FaceCount(marked));
  filter->SetHeightInterval(0.4, 0.6), filter->SetSizeInterval(20, 25);
  ExpectResult(*op, 120000, 6);

  ZavBody* moulded = marked;
  for (const ZavMathPoint& side : std::vector<ZavMathPoint>{{20, 25, 20.2},
                                                            {21, 30, 20.2},
                                                            {22, 26, 20.2},
                                                            {24, 22, 20.2},
                                                            {26, 21, 20.2},
                                                            {23, 20, 20.2},
                                                            {36, 24, 20.2},
                                                            {38, 24, 20.2}})
    moulded = Drafted(moulded, side, 5, {10, 10, 20});
  ExpectResult(*Create(moulded), 120000, 6);

  // On a rod, they end as far from its axis everywhere.
  ZavBody* rod = ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2({0, 25, -20}, gp::DX()), 40, 60).Solid());
  ZavBody* band = ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2({0, 25, -20}, gp::DX()), 39.5, 60).Solid());
  const ZavBody* letters = Joined(Joined(Block({20, 20, 10}, {22, 30, 30}), Block({20, 20, 10}, {26, 22, 30})),
                                  Block({29, 20, 10}, {31, 30, 30}));
  ExpectResult(*Create(Cut(rod, Cut(letters, band))), Volume(rod), FaceCount(rod));

  // An O holds an island. One alone is a ring, and several are a pattern.
  const auto ring = [&](ZavBody* body, double x, double r) {
    return Joined(body, Cut(Cylinder(x, 25, r, 0.5, 20), Cylinder(x, 25, r - 2, 0.5, 20)));
  };
  ZavBody* rings = ring(ring(block, 60, 5), 80, 6);
  ExpectResult(*Create(rings), Volume(rings), FaceCount(rings));
  ExpectResult(*Create(ring(Joined(block, Joined(bar(20, 20, 2, 10), bar(20, 20, 6, 2))), 33, 5)), 120000, 6);

  // On a sheet they must not be higher than it is thick, if the part is known to be made of walls.
  ZavBody* sheet = Cut(marked, Block({-1, -1, -1}, {101, 61, 19.6}));
  const auto onSheet = Create(sheet);
  ExpectResult(*onSheet, 6000 * 0.4, 6);
  const ZavScopedSwitch walls = ZavScopedSwitch::Environment("ZavDefeature_ForceIndustrialContext", "HighTech");
  ExpectResult(*onSheet, Volume(sheet), FaceCount(sheet));

  // Pins are all alike, the components of a board all boxes.
  for (const double longer : {0., 2.}) {
    ZavBody* pins = Joined(Joined(Joined(block, bar(20, 20, 3 + longer, 3)), bar(27, 20, 3, 3)), bar(32, 20, 3, 3));
    ExpectResult(*Create(pins), Volume(pins), FaceCount(pins));
  }

  // Bent ones are wide, not high.
  ZavBody* bent = block;
  for (const double x : {20, 30, 40}) {
    ZavBody* pin = Joined(Block({x, 20, 20}, {x + 0.5, 21, 23}), Block({x, 20, 22}, {x + 0.5, 24, 23}));
    bent = Joined(bent, Chamfered(pin, {EdgeAt{x + 0.25, 24, 23}}, x / 100));
  }
  ExpectResult(*Create(bent), Volume(bent), FaceCount(bent));
}

// Its sides never meet. Cut down to the level of the solid, or sheared off by another pad, it would lack its end, too.
TEST_F(Defeature, ALowPadKeepsItsRoundEnd) {
  AskForAllFillets();
  ZavBody* body = Block(2, 4, 1);
  for (const double y : {0.3, 0.8}) {
    ZavBody* pad = Joined(Block({-0.05, y - 0.1, 0.9}, {0.2, y + 0.1, 1.05}), Cylinder(0.2, y, 0.1, 0.15, 0.9));
    body = Joined(body, pad);
    ExpectResult(*Create(body), Volume(body), FaceCount(body));
  }
}

TEST_F(Defeature, DraftsArePutUpright) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* block = Block(100, 60, 40);
  const auto draft = [&](ZavBody* body, const ZavMathPoint& side, double degrees) {
    return Drafted(body, side, degrees, {50, 30, 0});
  };
  ZavBody* drafted = draft(draft(block, {100, 30, 20}, 5), {50, 60, 20}, 2);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  const auto op = Create(drafted);
  ExpectResult(*op, 240000, 6);
  EXPECT_EQ(CountsOf(*op).NbRemovedDrafts, 2);
  op->AppendSelectionFilter(filter.get());
  filter->SetAngleInterval(4, 6);
  ExpectResult(*op, Volume(draft(block, {50, 60, 20}, 2)), 6);
  filter->SetPullingDirection({0, 0.05, 1}, 5);
  ExpectResult(*op, Volume(draft(block, {50, 60, 20}, 2)), 6);
  filter->SetPullingDirection({0, 0, -1}, 5);
  ExpectResult(*op, Volume(drafted), 6);

  options = ZavCreateDefeatureRunOptions();
  const ZavScopedSwitch set = ZavScopedSwitch::Environment("ZavDefeature_AddDraftFilter", "[Angle:4,6]");
  ExpectResult(*Create(drafted), Volume(draft(block, {50, 60, 20}, 2)), 6);
}

// The round uprights of a moulded block are cones.
TEST_F(Defeature, LeaningRoundsGetUprightWithTheirDraftUnderARoundedRim) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const std::vector<EdgeAt> uprights{{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}};
  ZavBody* block = Filleted(Block(100, 60, 40), uprights, 6);
  const auto rounded = [&](ZavBody* body) { return Filleted(body, {{50, 0, 40}}, 2); };
  ZavBody* moulded = Leaned(
      *this, block,
      {{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}, {1, 1, 20}, {99, 1, 20}, {1, 59, 20}, {99, 59, 20}},
      {50, 30, 0}, 3);
  ASSERT_TRUE(moulded);
  ExpectResult(*Create(rounded(moulded)), Volume(rounded(block)), 18);
}

// The core for what stands on the end of the block was pulled along it.
TEST_F(Defeature, DraftsOfSideCoresGoWithTheOthers) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* body =
      Joined(Joined(Block(100, 60, 40), Block({20, 20, 40}, {40, 40, 60})), Block({100, 20, 10}, {120, 40, 30}));
  for (const ZavMathPoint& wall : {ZavMathPoint{20, 30, 50}, {40, 30, 50}, {30, 20, 50}, {30, 40, 50}})
    body = Drafted(body, wall, 3, {5, 5, 40});
  for (const ZavMathPoint& wall : {ZavMathPoint{110, 20, 20}, {110, 40, 20}, {110, 30, 10}, {110, 30, 30}})
    body = Drafted(body, wall, 4, {100, 5, 5});
  ExpectResult(*Create(body), 256000, 16);
}

// With its walls as thick as they were, and as wide at its rim.
TEST_F(Defeature, ACapWithLeaningWallsGetsUprightOnBothSides) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto leaning = [&](ZavBody* box, double x, double y, double low) {
    for (const ZavMathPoint& side : {ZavMathPoint(low, 25, 14), {x, 25, 14}, {40, low, 14}, {40, y, 14}})
      box = Drafted(box, side, 3, {40, 25, 0});
    return box;
  };
  ZavBody* cap = Cut(leaning(Block(80, 50, 30), 80, 50, 0), leaning(Block({2, 2, 0}, {78, 48, 28}), 78, 48, 2));
  const auto op = Create(cap);
  ExpectResult(*op, 22112, 11);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  op->AppendSelectionFilter(filter.get());
  for (const double up : {1, -1})
    for (const double tolerance : {1, 180}) {
      filter->SetPullingDirection({0, 0, up}, tolerance);
      ExpectResult(*op, 22112, 11);
    }
  filter->SetPullingDirection({1, 0, 0}, 5);
  ExpectResult(*op, Volume(cap), 11);

  // Its boss and rib lean as it does, and each turns about its own foot.
  const auto hanging = [&](const ZavMathPoint& from, const ZavMathPoint& to, const std::vector<ZavMathPoint>& sides) {
    ZavBody* body = Block(from, to);
    for (const ZavMathPoint& side : sides) body = Drafted(body, side, 3, {from.GetX() + 1, 25, 28});
    return body;
  };
  ZavBody* boss = hanging({10, 18, 10}, {25, 32, 28}, {{10, 25, 20}, {25, 25, 20}, {18, 18, 20}, {18, 32, 20}});
  ExpectResult(*Create(Joined(cap, boss)), 22112 + 15 * 14 * 18, 16);
  ZavBody* rib = hanging({39, 2, 10}, {42, 48, 28}, {{39, 25, 20}, {42, 25, 20}});
  ExpectResult(*Create(Joined(cap, rib)), 22112 + 3 * 46 * 18, 15);

  const double lean = std::tan(3 * ZavDegreeToRadian);
  ZavBody* cup = Cut(Cone(0, 0, 20, 20 - 30 * lean, 30), Cone(0, 0, 18, 18 - 28 * lean, 28));
  ExpectResult(*Create(cup), M_PI * (20 * 20 * 30 - 18 * 18 * 28), FaceCount(cup));
}

// Round uprights between its sides, and the rounds above and below them.
TEST_F(Defeature, DraftsOfAPadWithRoundsAllOverGo) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const std::vector<ZavMathPoint> sides{{20, 30, 23}, {80, 30, 23}, {50, 10, 23}, {50, 50, 23},
                                        {21, 11, 23}, {79, 11, 23}, {21, 49, 23}, {79, 49, 23}};
  const auto pad = [&](double degrees) {
    ZavBody* body = Joined(Block(100, 60, 20), Block({20, 10, 20}, {80, 50, 27}));
    body = Filleted(body, {{20, 10, 23}, {80, 10, 23}, {20, 50, 23}, {80, 50, 23}}, 4);
    if (degrees > 0) body = Leaned(*this, body, sides, {5, 5, 20}, degrees);
    return Filleted(Filleted(body, {{50, 10, 27}}, 1.5), {{50, 10, 20}}, 1.5);
  };
  ExpectResult(*Create(pad(2.5)), Volume(pad(0)), FaceCount(pad(0)));
}

// One opens upwards, the other to the side.
TEST_F(Defeature, EachSolidOfABodyHasAMouldOfItsOwn) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody *high = Block(100, 60, 40), *lying = Block({200, 0, 0}, {300, 40, 60});
  for (const ZavMathPoint& side : {ZavMathPoint{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}})
    high = Drafted(high, side, 3, {50, 30, 0});
  for (const ZavMathPoint& side : {ZavMathPoint{200, 20, 30}, {300, 20, 30}, {250, 20, 0}, {250, 20, 60}})
    lying = Drafted(lying, side, 3, {250, 0, 30});
  ExpectResult(*Create(Joined(high, lying)), 480000, 12);
}

// Few small walls tell where a mould opens when they go around something.
TEST_F(Defeature, SmallDraftsAreFoundAsWell) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* block = Block(100, 60, 40);
  ExpectResult(*Create(Joined(block, Cone(50, 30, 10, 9, 15, 40))), 240000 + 1500 * M_PI, 9);

  for (const double degrees : {3., 0.5})  // a single one
    ExpectResult(*Create(Drafted(block, {100, 30, 20}, degrees, {50, 30, 0})), 240000, 6);

  ZavBody* hollow = Filleted(Block({20, 20, 20}, {60, 40, 40}),
                             {EdgeAt{20, 20, 30}, EdgeAt{60, 20, 30}, EdgeAt{20, 40, 30}, EdgeAt{60, 40, 30}}, 4);
  const double upright = Volume(hollow);
  for (const ZavMathPoint& side :
       {ZavMathPoint{40, 20, 30}, ZavMathPoint{60, 30, 30}, ZavMathPoint{40, 40, 30}, ZavMathPoint{20, 30, 30}})
    hollow = Drafted(hollow, side, -3, {40, 30, 20});
  ExpectResult(*Create(Cut(block, hollow)), 240000 - upright, 15);

  // A single wall does not, but who knows the direction may say so.
  ZavBody* notch = Drafted(Block({20, 10, 20}, {60, 30, 41}), {40, 10, 30}, -3, {40, 20, 20});
  const auto op = Create(Cut(block, notch));
  ExpectResult(*op, Volume(Cut(block, notch)), 11);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetPullingDirection({0, 0, 1}, 5);
  op->AppendSelectionFilter(filter.get());
  ExpectResult(*op, 240000 - 40 * 20 * 20, 11);
}

// Upright, they lie in the side again, and nothing is left between them and it.
TEST_F(Defeature, DraftsAlongPartOfASideFallBackIntoIt) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetPullingDirection({0, 0, 1}, 180);
  ZavBody* block = Block(100, 60, 40);
  for (const double from : {0., 10.}) {  // where the wall begins to lean
    ZavBody* recess = Drafted(Block({20, -10, from}, {60, 0, 40}), {40, 0, (from + 40) / 2}, -5, {40, -5, from});
    ZavBody* leaning = Cut(block, recess);
    const auto op = Create(leaning);
    op->AppendSelectionFilter(filter.get());
    ExpectResult(*op, 240000, 6);
    op->SetStoppingFaceList({FaceAt(leaning, {20, 1, 38})});
    ExpectResult(*op, Volume(leaning), FaceCount(leaning));
  }
}

TEST_F(Defeature, NothingThatIsKeptGoesWithWhatIsAroundIt) {
  ZavBody* pocket = Cut(Block(100, 60, 40), Block({20, 20, 30}, {50, 40, 41}));
  const auto op = Create(pocket);
  op->SetInputFaceList({FaceAt(pocket, {20, 30, 35}), FaceAt(pocket, {50, 30, 35}), FaceAt(pocket, {35, 20, 35}),
                        FaceAt(pocket, {35, 40, 35})});
  ExpectResult(*op, 240000, 6);
  op->SetStoppingFaceList({FaceAt(pocket, {35, 30, 30})});
  ExpectResult(*op, Volume(pocket), 11);
}

// Rounded corners lean with the wall, and stand upright with it; also where drafts are taken one by one.
TEST_F(Defeature, RoundsBesideADraftStayOn) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* block = Filleted(Block(100, 60, 40), {EdgeAt{0, 0, 20}, EdgeAt{100, 0, 20}}, 10);
  ZavBody* leaning = Drafted(block, {50, 0, 20}, 3, {50, 30, 0});
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  for (const char* level : {"1", "2"}) {
    const ZavScopedSwitch removal = ZavScopedSwitch::Environment("ZavfynDefeature_NRF", level);
    const auto op = Create(leaning);
    ExpectResult(*op, Volume(block), FaceCount(block));
    EXPECT_EQ(CountsOf(*op).NbUnremovableFaces, 0);
  }
}

// The rounds of the corners hang together with those of the upright band, and with those around the top.
TEST_F(Defeature, DraftsOnBothSidesOfABandGoAlsoBetweenRounds) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const std::vector<EdgeAt> top{{30, 0, 24}, {30, 40, 24}, {0, 20, 24}, {60, 20, 24}};
  std::vector<EdgeAt> corners, all, uprights = top;
  for (const double x : {0., 60.})
    for (const double y : {0., 40.}) {
      for (const double z : {5., 12., 19.}) corners.push_back({x, y, z});
      uprights.push_back({x, y, 12});
    }
  all = corners, all.insert(all.end(), top.begin(), top.end());
  ZavBody* rounded = Filleted(Block(60, 40, 24), uprights, 1);
  for (const double degrees : {6., 15.}) {
    const auto half = [&](double from, double to, double neutral) {
      const double middle = (from + to) / 2;
      ZavBody* body = Block({0, 0, from}, {60, 40, to});
      for (const ZavMathPoint& side :
           {ZavMathPoint{0, 20, middle}, {60, 20, middle}, {30, 0, middle}, {30, 40, middle}})
        body = Drafted(body, side, degrees, {30, 20, neutral});
      return body;
    };
    ZavBody* sharp = Joined(Joined(Block({0, 0, 10}, {60, 40, 14}), half(14, 24, 14)), half(0, 10, 10));
    ExpectResult(*Create(sharp), 60 * 40 * 24, 6);
    ExpectResult(*Create(Filleted(sharp, corners, 1)), (60 * 40 - 4 + M_PI) * 24, 10);
    if (degrees < 10) ExpectResult(*Create(Filleted(sharp, all, 1)), Volume(rounded), FaceCount(rounded));
  }
}

// Seen across one slope of the valley in its top, both ends of the block lean.
TEST_F(Defeature, SlopesMakeNoDraftsOfUprightSides) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* left = Drafted(Block({-1, -1, 65}, {50, 61, 101}), {25, 30, 65}, 14, {50, 30, 80});
  ZavBody* right = Drafted(Block({50, -1, 65}, {101, 61, 101}), {75, 30, 65}, 14, {50, 30, 80});
  ZavBody* opening = Drafted(Drafted(Block({60, -1, 34}, {95, 101, 50}), {60, 50, 40}, 24, {70, 50, 34}), {95, 50, 40},
                             45, {70, 50, 34});
  ZavBody* block = Chamfered(Cut(Cut(Cut(Block(100, 100, 100), left), right), opening), {EdgeAt{0, 50, 0}}, 31);
  ExpectResult(*Create(block), Volume(block), FaceCount(block));
}

// Those of a rib stay, others go.
TEST_F(Defeature, DraftsOnBothSidesOfAWallMayStay) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* ribbed = Joined(Block(100, 60, 20), Block({40, 10, 20}, {43, 50, 40}));
  for (const double x : {40., 43.}) ribbed = Drafted(ribbed, {x, 30, 30}, 2, {10, 30, 20});
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetThinWallDraftsFiltering(nullptr);
  const auto op = Create(Drafted(ribbed, {100, 30, 10}, 2, {50, 30, 0}));
  op->AppendSelectionFilter(filter.get());
  ExpectResult(*op, Volume(ribbed), FaceCount(ribbed));
  EXPECT_EQ(CountsOf(*op).NbRemovedDrafts, 1);
}

// Both rounds of a bent wall stay, others go.
TEST_F(Defeature, RoundsOnBothSidesOfAWallMayStay) {
  AskForAllFillets();
  ZavBody* outer = Filleted(Filleted(Block(100, 60, 40), {EdgeAt{0, 0, 20}}, 5), {EdgeAt{100, 60, 20}}, 1);
  ZavBody* shell = Cut(outer, Filleted(Block({2, 2, 2}, {98, 58, 40}), {EdgeAt{2, 2, 20}}, 3));
  const auto filter = ZavCreateDefeatureFilletSelectionFilter();
  filter->SetWallFilletPairsFiltering(nullptr);
  const auto op = Create(shell);
  op->AppendSelectionFilter(filter.get());
  ExpectResult(*op, Volume(shell) + 40 * (1 - M_PI / 4), FaceCount(shell) - 1);
}

// The wall is so thin that an inner corner, once sharp, would reach through the round outside.
TEST_F(Defeature, RoundsStayWhereTheSolidWouldCutItself) {
  AskForAllFillets();
  options->SetFilletRadiusInterval(2.9, 3.1);
  ZavBody* outside = Filleted(Block(40, 30, 20), {EdgeAt{0, 0, 10}, EdgeAt{40, 30, 10}}, 2.5);
  ZavBody* inside =
      Filleted(Block({0.6, 0.6, 0.6}, {39.4, 29.4, 20}), {EdgeAt{0.6, 0.6, 10}, EdgeAt{39.4, 29.4, 10}}, 3);
  ZavBody* can = Cut(outside, inside);
  const auto op = Create(can);
  ExpectResult(*op, Volume(can), FaceCount(can));
  EXPECT_EQ(CountsOf(*op).NbUnremovableFaces, 2);
}

// The small round along the rim hangs together with inner corners that cannot go.
TEST_F(Defeature, RoundsGoWithoutTheFilletsThatTheyEndIn) {
  AskForAllFillets();
  const auto small = ZavCreateDefeatureFilletSelectionFilter(), inner = ZavCreateDefeatureFilletSelectionFilter();
  small->SetRadiusInterval(0.1, 0.3), inner->SetRadiusInterval(2.9, 3.1);
  ZavBody* outside = Filleted(Block(40, 30, 20), {EdgeAt{0, 0, 10}, EdgeAt{40, 30, 10}}, 2.5);
  ZavBody* inside =
      Filleted(Block({0.6, 0.6, 0.6}, {39.4, 29.4, 20}), {EdgeAt{0.6, 0.6, 10}, EdgeAt{39.4, 29.4, 10}}, 3);
  ZavBody* can = Cut(outside, inside);
  ZavBody* rounded = Filleted(can,
                              {EdgeAt{20, 0.6, 20}, EdgeAt{20, 29.4, 20}, EdgeAt{0.6, 15, 20}, EdgeAt{39.4, 15, 20},
                               EdgeAt{1.479, 1.479, 20}, EdgeAt{38.521, 28.521, 20}},
                              0.2);
  const auto op = Create(rounded);
  op->AppendSelectionFilter(small.get()), op->AppendSelectionFilter(inner.get());
  ExpectResult(*op, Volume(can), FaceCount(can));
  EXPECT_EQ(CountsOf(*op).NbUnremovableFaces, 2);
}

TEST_F(Defeature, TheRoundsOfManySlotsGoWhileTheirRimsStayRound) {
  AskForAllFillets();
  options->SetFilletRadiusInterval(0.9, 1.1);
  constexpr int Slots = 14;
  ZavBody* plate = Block(10 * Slots, 20, 5);
  std::vector<EdgeAt> corners, rims;
  for (int i = 0; i < Slots; i++) {
    const double x = 10 * i + 2;
    plate = Cut(plate, Block({x, 5, -1}, {x + 6, 15, 6}));
    for (const double y : {5., 15.}) {
      corners.push_back({x, y, 2.5}), corners.push_back({x + 6, y, 2.5});
      rims.push_back({x + 3, y, 5});
    }
    rims.push_back({x, 10, 5}), rims.push_back({x + 6, 10, 5});
  }
  ZavBody* sharp = Filleted(plate, rims, 0.4);
  for (int i = 0; i < Slots; i++)
    for (const double x : {10. * i + 2, 10. * i + 8})
      for (const double y : {5., 15.}) {
        const double middle = 1 - std::sqrt(0.5);
        rims.push_back({x + (x == 10. * i + 2 ? middle : -middle), y + (y == 5 ? middle : -middle), 5});
      }
  const auto op = Create(Filleted(Filleted(plate, corners, 1), rims, 0.4));
  ExpectResult(*op, Volume(sharp), FaceCount(sharp));
  EXPECT_EQ(CountsOf(*op).NbRemovedFilletRibbons, 4 * Slots);
}

// All hang together: at once, nothing finds the way to close them.
TEST_F(Defeature, BevelsGoFromASideWithManyBendsAndTheseAfterThem) {
  AskForAllFillets();
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  options->SetFilletRadiusInterval(0, 2);
  BRepBuilderAPI_MakeWire outline;
  gp_Pnt last(0, 20, 0);
  const auto line = [&](const gp_Pnt& to) { outline.Add(BRepBuilderAPI_MakeEdge(last, to)), last = to; };
  const auto arc = [&](const gp_Pnt& to, const gp_Vec& way) {
    outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(last, way, to).Value())), last = to;
  };
  constexpr int Steps = 6;
  for (int i = 0; i < Steps; i++) {
    const double x = 10 * i, up = i % 2 ? -1.5 : 1.5, y = i % 2 ? 23 : 20;
    line({x + 6, y, 0});
    arc({x + 7.5, y + up, 0}, {1, 0, 0});
    arc({x + 9, y + 2 * up, 0}, {0, up, 0});
  }
  line({10 * Steps, 20, 0}), line({10 * Steps, 0, 0}), line({0, 0, 0}), line({0, 20, 0});
  ZavBody* stepped = ZavBodyOf(
      factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10)).Shape());
  const auto op = Create(Chamfered(stepped, {EdgeAt{3, 20, 0}, EdgeAt{3, 20, 10}}, 0.5));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(CountsOf(*op).NbRemovedChamferRibbons, CountsOf(*op).NbChamferRibbons);
  EXPECT_EQ(CountsOf(*op).NbRemovedFilletRibbons, CountsOf(*op).NbFilletRibbons);
  EXPECT_NEAR(Volume(op->GetResult()), Volume(stepped), 0.01);
}

// Holes of electronic parts have a radius of 10 at most, those of engines 75.
TEST_F(Defeature, KindsOfPartsLimitWhatIsAHole) {
  AskForAllHoles();
  ZavBody* plate = Drilled(Block(100, 60, 10), {{25, 30, 5}, {70, 30, 12}});
  {
    const ZavScopedSwitch set = ZavScopedSwitch::Environment("ZavDefeature_ForceIndustrialContext", "HighTech");
    const auto op = Create(plate);
    ExpectResult(*op, 60000 - 1440 * M_PI, 8);
    EXPECT_EQ(op->GetChosenIndustry(), ZavIndustry_HighTech);
  }
  options->SetAutoDetectIndustrialContext(true);
  options->SetAvailableIndustries({ZavIndustry_HighTech, ZavIndustry_PowerTrain});
  const auto op = Create(plate);
  ZavHoxOutput trace;
  {
    const ZavScopedTrace scoped(trace);
    ExpectResult(*op, 60000, 6);
  }
  EXPECT_NE(trace.GetText().find("Auto-detection : SUCCESS\nBestIndustry[1] = PowerTrain\n"), std::string::npos);
  EXPECT_EQ(op->GetChosenIndustry(), ZavIndustry_PowerTrain);
  EXPECT_EQ(op->GetResult()->GetLiveBody()->GetIndustry(), ZavIndustry_PowerTrain);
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
  context.SetInterruptCallback([&](int at) { return checkpoints.insert(at), ++stops, false; });
  ExpectResult(*op, 60000, 6);
  EXPECT_TRUE(checkpoints.contains(22301001) && checkpoints.contains(22301002));  // before and after recognition
  EXPECT_TRUE(checkpoints.contains(22309001));                                    // at the end
  EXPECT_GT(progress.size(), 2u);
  EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));
  EXPECT_EQ(progress.back(), 100);

  EXPECT_GT(stops, 2);
  for (int at = 1; at <= stops; ++at) {
    const auto stopped = Create(plate);
    int asked = 0;
    stopped->GetPersistentOperatorImpl()->GetPersistentContext()->SetInterruptCallback(
        [&](int) { return ++asked == at; });
    const int status = stopped->Run();
    const bool wasAsked = asked >= at;  // how often depends on the time that it takes
    EXPECT_EQ(status != 0, wasAsked) << at;
    EXPECT_EQ(!stopped->GetResult(), wasAsked) << at;
  }
}

TEST_F(Defeature, AFaceOfAnotherBodyIsRefused) {
  ZavBody* block = Block(100, 60, 20);
  const auto op = Create(block);
  op->SetInputFaceList({FaceAt(block, {100, 30, 10}), FaceAt(Block(10, 10, 10), {5, 5, 10})});
  EXPECT_NE(op->Run(), 0);
  EXPECT_FALSE(op->GetResult());
  EXPECT_EQ(op->GetLastErrorText(), "A selected cell belongs to none of the edited bodies.");
}

TEST_F(Defeature, WhatCannotGoStaysAndIsTold) {
  ZavBody* block = Block(100, 60, 20);
  const auto op = Create(block);
  op->SetInputFaceList({FaceAt(block, {100, 30, 10})});
  ExpectResult(*op, 120000, 6);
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
  EXPECT_EQ(op->GetReason(left[1]), "The faces around cannot close the gap.");
  EXPECT_EQ(op->GetReason(FaceAt(block, {0, 30, 10})), "");
  ASSERT_EQ(warning->GetDiagnoses().size(), 1u);
  EXPECT_EQ(warning->GetDiagnoses()[0]->GetKey(), "TopOpInDefeature_ERR_9102");
}

// 60 long, 16 wide and 10 thick, between x = 15 and 75; its sides bend to one side and back.
static TopoDS_Shape WavyArm() {
  const auto side = [](double y) {
    TColgp_Array1OfPnt points(1, 5);
    const double bend[] = {0, 2, 0, -2, 0};
    for (int i = 0; i < 5; ++i) points(i + 1) = gp_Pnt(15 + 15 * i, y + bend[i], 5);
    return BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(points).Curve()).Edge();
  };
  const auto end = [](double x) { return BRepBuilderAPI_MakeEdge(gp_Pnt(x, 12, 5), gp_Pnt(x, 28, 5)).Edge(); };
  BRepBuilderAPI_MakeWire border(side(12), end(75), side(28), end(15));
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 0, 10)).Shape();
}

// The sides end where the rounds begin, as in many files.
TEST_F(Defeature, RoundsAllAroundAFreeFormArmGo) {
  ZavBody* sharp =
      Joined(Joined(ZavBodyOf(factory, WavyArm()), Block({0, 0, 0}, {15, 40, 20})), Block({75, 0, 0}, {90, 40, 20}));
  std::vector<EdgeAt> edges;
  for (const double z : {5, 15})
    for (const EdgeAt& edge : {EdgeAt{45, 12, z}, {45, 28, z}, {15, 20, z}, {75, 20, z}}) edges.push_back(edge);
  for (const double x : {15, 75})
    for (const double y : {12, 28}) edges.push_back({x, y, 10});
  const ZavBody* round = Filleted(sharp, edges, 1);
  AskForAllFillets();
  const auto op = Create(ZavBodyOf(factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*round), true).Shape()));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), Volume(sharp), 0.5);  // sides that got longer follow the old ones roughly
  EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(sharp));
}

TEST_F(Defeature, RoundsWithAParabolaForASectionGo) {
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = gp_Pnt(0, 5, 0), poles(2) = gp_Pnt(0, 0, 0), poles(3) = gp_Pnt(5, 0, 0);
  BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  const gp_Pnt corners[] = {poles(3), {40, 0, 0}, {40, 30, 0}, {0, 30, 0}, poles(1)};
  for (int i = 0; i < 4; ++i) border.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  AskForAllFillets();
  const auto op = Create(
      ZavBodyOf(factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 0, 20)).Shape()));
  ExpectResult(*op, 24000, 6);
  EXPECT_EQ(CountsOf(*op).NbRemovedFilletRibbons, 1);
  EXPECT_FALSE(op->GetWarning());
}

// A block of 40 x 30 at its foot. Two of its sides lean outwards up to a bevel, and the round between them gets wider
// with them.
static TopoDS_Shape WithWideningCorner() {
  BRepOffsetAPI_ThruSections block(true, true);
  for (const auto& [radius, z] : {std::pair(3., 0.), {6., 30.}, {4., 32.}}) {
    const double x = 37 + radius, y = 27 + radius;
    const gp_Circ corner(gp_Ax2(gp_Pnt(37, 27, z), gp::DZ()), radius);
    const gp_Pnt points[] = {{37, y, z}, {0, y, z}, {0, 0, z}, {x, 0, z}, {x, 27, z}};
    BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(corner, 0, M_PI / 2));
    for (int i = 0; i < 4; ++i) border.Add(BRepBuilderAPI_MakeEdge(points[i], points[i + 1]));
    block.AddWire(border);
  }
  return block.Shape();
}

TEST_F(Defeature, RoundsThatAreNotRecognisedAreTold) {
  AskForAllFillets();
  const auto op = Create(ZavBodyOf(factory, WithWideningCorner()));
  ASSERT_EQ(op->Run(), 0);
  const auto warning = op->GetWarning();
  ASSERT_TRUE(warning);
  ASSERT_EQ(warning->GetParameters().size(), 1u);
  EXPECT_TRUE(warning->GetParameters()[0].starts_with("Fillet at (4")) << warning->GetParameters()[0];

  options->SetFilletMaxRadius(2);  // that one is wider
  ASSERT_EQ(op->Run(), 0);
  EXPECT_FALSE(op->GetWarning());
  options = ZavCreateDefeatureRunOptions();
  AskForAllFillets();
  options->SetFilletRadiusInterval(0, 2);
  const auto within = Create(op->GetPersistentOperatorImpl()->GetInputBody());
  ASSERT_EQ(within->Run(), 0);
  EXPECT_FALSE(within->GetWarning());
}

TEST_F(Defeature, TellsHowToRunItAgainAndWhatCameOfIt) {
  AskForAllHoles();
  ZavBody* plate = FourHoles();
  const auto op = Create(plate);
  const auto filter = ZavCreateDefeatureHoleSelectionFilter();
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
  BRepTools::Write(BRepBuilderAPI_NurbsConvert(ZavShapeOf(*boss), true).Shape(), file.c_str());
  AskForAllFillets();
  ExpectResult(*Create(Read(file)), 120000 + M_PI * 20 / 3 * (225 + 150 + 100), 9);
}

// One over the side of the plate, two through it that run into each other, and two blind ones with a common floor.
TEST_F(Defeature, HolesThatAreOpenAtASideGo) {
  ZavBody* plate = Drilled(Drilled(Block(100, 60, 10), {{0, 20, 6}, {30, 25, 6}}), {{38, 25, 5}});
  plate = Cut(Cut(plate, Cylinder(80, 40, 5, 10, 5)), Cylinder(80, 34, 4, 10, 5));
  AskForAllHoles();
  ExpectResult(*Create(plate), 60000, 6);

  ZavBody* ribbed = Joined(Block(100, 60, 10), Block({48, 0, 0}, {52, 60, 30}));
  for (const double bottom : {0, 10, 12})  // each cuts the rib in two: through the plate, down to it, and above it
    ExpectResult(*Create(Cut(ribbed, Cylinder(50, 30, 6, 40, bottom))), Volume(ribbed), FaceCount(ribbed));
}

// The steep slope at the mouth of the opening is no bevel. It bends with the rounds, and gets sharp corners with them.
TEST_F(Defeature, TheCornersOfAFunnelGetSharpAllTheWay) {
  const auto opening = [&](double radius) {
    ZavBody* hole = Block({20, 10, -1}, {40, 30, 6});
    if (radius > 0) hole = Filleted(hole, {{20, 10, 2}, {40, 10, 2}, {40, 30, 2}, {20, 30, 2}}, radius);
    ZavBody* plate = Cut(Block(60, 40, 5), hole);
    const TopoDS_Shape& solid = ZavShapeOf(*plate);
    const TopoDS_Face top = ZavFaceOf(*FaceAt(plate, {5, 5, 5}));
    BRepFilletAPI_MakeChamfer slope(solid);
    slope.Add(0.5, 2, TopoDS::Edge(ZavShapeOf(*EdgeNear(plate, {30, 10, 5}))), top);
    if (radius == 0)
      for (const ZavMathPoint& edge : {ZavMathPoint{30, 30, 5}, {20, 20, 5}, {40, 20, 5}})
        slope.Add(0.5, 2, TopoDS::Edge(ZavShapeOf(*EdgeNear(plate, edge))), top);
    return ZavBodyOf(factory, slope.Shape());
  };
  AskForAllFillets();
  ExpectResult(*Create(opening(2)), Volume(opening(0)), FaceCount(opening(0)));
}

// The flat piece that cuts the countersink off has nothing to stand on without it.
TEST_F(Defeature, ACountersinkThatIsCutOffAtOneSideGoesWithItsHole) {
  ZavBody* sink = Cut(Cone(37, 20, 2, 6, 4, 6), Block({40, 0, 0}, {60, 40, 20}));
  AskForAllHoles();
  ExpectResult(*Create(Cut(Drilled(Block(60, 40, 10), {{37, 20, 2}}), sink)), 24000, 6);
}

// The bevel at its mouth runs on along the slot. It stays there, down to the floor of the slot.
TEST_F(Defeature, AHoleAtTheEndOfABevelledSlotGoes) {
  ZavBody* slotted = Cut(Block(60, 40, 4), Block({30, 18.8, 2.6}, {60, 21.2, 4}));
  const std::vector<EdgeAt> sides{{45, 18.8, 4}, {45, 21.2, 4}}, rim{{45, 18.8, 4}, {45, 21.2, 4}, {27.6, 20, 4}};
  ZavBody* expected = Cut(Chamfered(slotted, sides, 0.8), Cone(30, 20, 1.8, 3.2, 1.4, 2.6));
  AskForAllHoles();
  ZavBody* bored = Chamfered(Drilled(slotted, {{30, 20, 2.4}}), rim, 0.8);
  ExpectResult(*Create(bored), Volume(expected), FaceCount(bored) - 2);
}

// The same where the slot has nothing but sides that slope, and gets wider: they meet the cone at a small angle.
TEST_F(Defeature, AHoleAtTheEndOfASlotWithSlopingSidesGoes) {
  const double lean = 3 * ZavDegreeToRadian, from = 29.9, to = 61;
  BRepOffsetAPI_ThruSections slot(true, true);
  for (const double high : {0., 1.}) {
    BRepBuilderAPI_MakePolygon border;
    const auto halfWidth = [&](double x) { return 1.6 + high / std::cos(lean) + (x - 30) * std::tan(lean); };
    for (const auto& [x, side] : {std::pair(from, -1), {to, -1}, {to, 1}, {from, 1}})
      border.Add({x, 20 + side * halfWidth(x), 3.2 + high});
    border.Close();
    slot.AddWire(border);
  }
  ZavBody* expected = Cut(Cut(Block(60, 40, 4), ZavBodyOf(factory, slot.Shape())), Cone(30, 20, 1.6, 2.6, 1, 3.2));
  AskForAllHoles();
  ZavBody* bored = Drilled(expected, {{30, 20, 1.6}});
  ExpectResult(*Create(bored), Volume(expected), FaceCount(bored) - 2);
}

// Each of them borders on both large faces, which have hundreds of edges.
TEST_F(Defeature, ManyRoundedCornersOfAPlateGoAtOnce) {
  constexpr int Notches = 24;
  ZavBody* plate = Block(10 * Notches, 60, 3);
  std::vector<Hole> holes;
  std::vector<EdgeAt> corners;
  for (int i = 0; i < Notches; i++) {
    const double x = 10 * i + 3;
    plate = Cut(plate, Block({x, 0, 0}, {x + 4, 12, 3}));
    for (const auto& [along, across] : {std::pair(x, 0), {x + 4, 0}, {x, 12}, {x + 4, 12}})
      corners.push_back({along, double(across), 1.5});
    for (const double y : {20, 28, 36, 44, 52}) holes.push_back({x + 2, y, 2});
  }
  plate = Drilled(plate, holes);
  AskForAllFillets();
  ExpectResult(*Create(Filleted(plate, corners, 1)), Volume(plate), FaceCount(plate));
}

// A later cut took one side of the rim's last piece, which only the rest of the rim tells for a round.
TEST_F(Defeature, ARoundGoesWithThePieceThatLostASide) {
  ZavBody* block = Filleted(Block(40, 40, 20), {EdgeAt{40, 40, 10}}, 8);
  ZavBody* rim = Filleted(block, {EdgeAt{40, 16, 20}, EdgeAt{16, 40, 20}, EdgeAt{37.656, 37.656, 20}}, 3);
  AskForAllFillets();
  ExpectResult(*Create(Cut(rim, Block({30, 0, 18.5}, {40, 32, 20}))), 40 * 40 * 20 - 10 * 32 * 1.5, 9);
}

// Files are rough: the round and the hollow do not quite touch. No bevel has taken a wall between them.
TEST_F(Defeature, ARoundBesideAHollowLeavesItsEdge) {
  const auto notched = [&](double radius) { return Cut(Block(60, 40, 10), Cylinder(30, 44, radius, 10)); };
  ZavBody* round = Filleted(notched(8), {EdgeAt{30 - std::sqrt(48), 40, 5}}, 1);
  ZavBody* rough = Cut(round, Cylinder(30, 44, 8.00007, 10));
  AskForAllFillets();
  ExpectResult(*Create(rough), Volume(notched(8.00007)), FaceCount(notched(8)));
}

TEST_F(Defeature, TheBoreOfATubeWithShouldersStays) {
  ZavBody* ends = Joined(Cylinder(0, 0, 15, 7), Cylinder(0, 0, 15, 7, 93));
  ZavBody* tube = Cut(Joined(ends, Cylinder(0, 0, 16, 86, 7)), Cylinder(0, 0, 14, 100));
  AskForAllHoles();
  ExpectResult(*Create(tube), Volume(tube), FaceCount(tube));
}

TEST_F(Defeature, TheBoreOfAToothedTubeStays) {
  ZavBody* wheel = Cut(Cylinder(0, 0, 14, 20), Cylinder(0, 0, 10, 20));
  for (int tooth = 0; tooth < 20; tooth++) {
    const double angle = tooth * M_PI / 10;
    wheel = Cut(wheel, Cylinder(14 * std::cos(angle), 14 * std::sin(angle), 1.8, 20));
  }
  AskForAllHoles();
  ExpectResult(*Create(wheel), Volume(wheel), FaceCount(wheel));
}

TEST_F(Defeature, AGrooveInABoreIsNoHole) {
  ZavBody* tube = Cut(Cut(Cylinder(0, 0, 11, 25), Cylinder(0, 0, 8, 25)), Cylinder(0, 0, 9, 2, 11));
  AskForAllHoles();
  ExpectResult(*Create(tube), Volume(tube), FaceCount(tube));
}

// A pocket whose corners are round below, and sharp above.
TEST_F(Defeature, RoundsThatEndBelowASharpCornerGo) {
  const std::vector<EdgeAt> corners = {{20, 15, 15}, {80, 15, 15}, {20, 45, 15}, {80, 45, 15}};
  ZavBody* below = Filleted(Block({20, 15, 10}, {80, 45, 20}), corners, 4);
  ZavBody* pocket = Cut(Cut(Block(100, 60, 40), below), Block({20, 15, 20}, {80, 45, 40}));
  AskForAllFillets();
  const auto op = Create(pocket);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_FALSE(op->GetWarning());
  EXPECT_NEAR(Volume(op->GetResult()), 100 * 60 * 40 - 60 * 30 * 30, 0.01);
}

// A wheel with a recess on either side of its web: only the five holes of the web are some.
TEST_F(Defeature, RecessesAroundAHubAreNoHoles) {
  const auto ring = [&](double z) { return Cut(Cylinder(0, 0, 30, 4, z), Cylinder(0, 0, 12, 4, z)); };
  ZavBody* wheel = Cut(Cut(Cut(Cylinder(0, 0, 40, 14), ring(0)), ring(10)), Cylinder(0, 0, 6, 14));
  ZavBody* drilled = Drilled(wheel, {{21, 0, 5}, {-21, 0, 5}});
  AskForAllHoles();
  const auto op = Create(drilled);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_FALSE(op->GetWarning());
  EXPECT_EQ(CountsOf(*op).NbRemovedHoles, CountsOf(*op).NbHoles);
  EXPECT_NEAR(Volume(op->GetResult()), M_PI * (40 * 40 * 14 - 8 * (30 * 30 - 12 * 12)), 0.01);
}

// The outer side of the clamp goes nearly all the way around, and its slit nearly touches the bore.
TEST_F(Defeature, SolidsStoredAsSplinesAreWhatTheyAre) {
  ZavBody* clamp = Cut(Joined(Cylinder(0, 0, 24, 18), Block({10, -12, 0}, {42, 12, 18})), Cylinder(0, 0, 15, 18));
  clamp = Filleted(Cut(clamp, Block({0, -1.5, 0}, {50, 1.5, 18})), {EdgeAt{42, 12, 9}, EdgeAt{42, -12, 9}}, 3);
  ZavBody* stored = ZavBodyOf(factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*clamp), true).Shape());
  const double removed = 2 * (1 - M_PI / 4) * 9 * 18, whole = Volume(clamp) + removed;
  const auto one = Create(stored);
  one->SetInputFaceList({FaceAt(stored, {41.121, 11.121, 9})});
  ExpectResult(*one, whole - removed / 2, FaceCount(clamp) - 1);
  AskForAllFillets();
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
  const auto* shown = stuck->GetWarning()->GetDiagnoses()[0]->GetLocation()[1]->FindAttribute<std::string>("Name");
  EXPECT_TRUE(shown && *shown == "DFTR::DIAG");
  ZavHoxOutput chains;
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
  EXPECT_FALSE(std::filesystem::exists(page));
  const ZavRunUnderTest run(
      {.output = testing::TempDir() + "defeature_run.", .name = "plate", .scenarioName = "", .workspaceLog = ""});
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(std::filesystem::remove(page));
}

TEST_F(Defeature, ComesOutAsRecorded) {
  AskForAllHoles();
  ZavBody* plate = FourHoles();
  const auto op = Create(plate);
  const auto filter = ZavCreateDefeatureHoleSelectionFilter();
  filter->SetRadiusInterval(0, 3);
  op->AppendSelectionFilter(filter.get());
  op->SetStoppingFaceList({FaceAt(plate, {20, 18, 5})});
  ZavMathStream input, output;
  op->WriteInput(input);
  ASSERT_EQ(op->Run(), 0);
  op->WriteOutput(output);

  RecordToRead record(input);
  const auto again = ZavLoadZavDefeatureOpe(record);
  ASSERT_TRUE(again);
  ExpectResult(*again, 60000 - 50 * M_PI * 10 - 4 * M_PI * 10, 12);
  ZavMathStream same(output.GetBytes()), other(output.GetBytes()), shown(output.GetBytes());
  ZavHoxOutput told, expected;
  again->DumpOutput(shown, expected);
  EXPECT_NE(expected.GetText().find("\n  # Nb propagated faces = 2\n  SET PROPAGATED_FACE   tag"), std::string::npos);
  EXPECT_NE(expected.GetText().find("\nHOLES \t\t: 1/1 (100%)\n"), std::string::npos) << expected.GetText();
  EXPECT_TRUE(again->ValidateOutput(same, told)) << told.GetText();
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
  op->SetWorkArea(frozen, true);
  ExpectResult(*op, 60000 - 40 * 3.14159265, 8);
  op->SetWorkArea(frozen, false);
  ExpectResult(*op, 58177.8763 + 40 * 3.14159265, 12);
  const ZavScopedSwitch off = ZavScopedSwitch::Environment("ZavDefeature_EnableWorkArea", "0");
  ExpectResult(*op, 60000, 6);
}

TEST_F(Defeature, AVoidStaysWhereItIs) {
  ZavBody* cube = Filleted(Block(40, 40, 40), {EdgeAt{0, 0, 20}}, 5);
  ZavBody* hollow = Cut(cube, Cylinder(20, 20, 2, 5, 15));
  const auto op = Create(hollow);
  op->SetInputFaceList({FaceAt(hollow, {1.464, 1.464, 20})});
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

// A round that fills a corner, with a void in it, goes with the void, unless that lies only partly in it.
TEST_F(Defeature, NoVoidIsCutOpen) {
  AskForAllFillets();
  ZavBody* corner = Filleted(Cut(Block(100, 60, 40), Block({20, -1, 20}, {101, 61, 41})), {EdgeAt{20, 30, 20}}, 15);
  ExpectResult(*Create(Cut(corner, Cylinder(23, 30, 1, 2, 21))), 144000, 8);
  for (ZavBody* hollow : {Cut(corner, Cylinder(23, 30, 1, 5, 18)), Cut(corner, Block({21, 20, 21}, {23, 40, 23}))}) {
    const auto op = Create(hollow);
    ExpectResult(*op, Volume(hollow), FaceCount(hollow));
    EXPECT_EQ(CountsOf(*op).NbUnremovableFaces, 1);
  }
}

}  // namespace

// A window through both rounds or bevels of a bent wall stays open, however long it is, and so does a notch: they went
// with them.
TEST_F(Defeature, BendsLeaveTheirWindowsOpen) {
  gp_Trsf aslant;
  aslant.SetRotation({{0, 0, 0}, gp::DZ()}, ZavMathPI / 4);
  const ZavBody* angle = Cut(Block(60, 60, 60), Block({2, 2, -1}, {61, 61, 61}));
  ZavBody* round = Filleted(Filleted(angle, {EdgeAt{2, 2, 30}}, 5), {EdgeAt{0, 0, 30}}, 7);
  ZavBody* bevelled = Chamfered(Chamfered(angle, {EdgeAt{2, 2, 30}}, 7), {EdgeAt{0, 0, 30}}, 8);
  AskForAllFillets();
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  for (ZavBody* bent : {round, bevelled})
    for (const auto& [from, to] : {std::pair(28., 32.), {20., 40.}, {40., 70.}}) {
      const ZavBody* window =
          ZavBodyOf(factory, BRepPrimAPI_MakeBox({-9, -1, from}, {50, 1, to}).Shape().Moved(aslant));
      const ZavBody* sharp = Cut(angle, window);
      ExpectResult(*Create(Cut(bent, window)), Volume(sharp), FaceCount(sharp));
    }
}
