#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Circ.hxx>
#include <vector>

#include "DefeatureRuns.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavfynProjectPilot.h"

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
  ExpectResult(*Create(Glued({round, Block({60, 0, 0}, {70, 10, 10})})), Volume(sharp) + 1000, 14);
}

// There it may go on as a cone.
TEST_F(Defeature, ARoundGoesWithItsLeaningPart) {
  AskForAllFillets();
  const auto leaning = [&](ZavBody* upper, const std::vector<ZavMathPoint>& sides) {
    BRepOffsetAPI_DraftAngle lean(ZavShapeOf(*upper));
    for (const ZavMathPoint& side : sides)
      lean.Add(TopoDS::Face(ZavShapeOf(*FaceAt(upper, side))), gp::DZ(), 7 * ZavDegreeToRadian,
               gp_Pln({0, 0, 5}, gp::DZ()));
    return ZavBodyOf(factory, lean.Shape());
  };
  ZavBody *lower = Block(40, 40, 5), *upper = Block({0, 0, 5}, {40, 40, 15});
  ZavBody* sharp = Joined(lower, leaning(upper, {{20, 0, 10}, {0, 20, 10}}));
  ZavBody* round =
      Joined(Filleted(lower, {EdgeAt{0, 0, 2.5}}, 4), leaning(Filleted(upper, {EdgeAt{0, 0, 10}}, 4), {{20, 0, 10}}));
  ASSERT_EQ(FaceCount(round), 10);
  ExpectResult(*Create(round), Volume(sharp), FaceCount(sharp));
}

// The round at the foot of a boss ran over it, and ends where that is level with the side of its plate.
TEST_F(Defeature, AFootRoundEndsWhereItsBendHadEnded) {
  AskForAllFillets();
  options->SetFilletRadiusInterval(3, 5);
  const EdgeAt corner{0, 10, 20}, front{10, 10, 10}, side{0, 20, 10};
  ZavBody* boss = Joined(Block({-10, 0, 0}, {40, 40, 10}), Block({0, 10, 10}, {20, 30, 30}));
  const auto level = [&](ZavBody* body) { return Cut(body, Block({-11, -1, -1}, {0, 41, 31})); };
  ZavBody* sharp = level(Filleted(boss, {front, side}, 1));
  ExpectResult(*Create(level(Filleted(Filleted(boss, {corner}, 4), {front}, 1))), Volume(sharp), FaceCount(sharp));
}

// They are not equally wide beside walls at other angles: in the corner, one of them meets the other wall, too.
TEST_F(Defeature, BevelsMeetInACornerWhereTheRoundBetweenThemGoes) {
  AskForAllFillets();
  ZavBody* block = Drafted(Block(60, 40, 30), {0, 20, 15}, 11, {30, 20, 0});
  const double back = 30 * std::tan(11 * ZavDegreeToRadian);
  const EdgeAt above{back, 20, 30}, beside{back / 2, 0, 15};
  ZavBody* wanted = Chamfered(block, {above, beside}, 1);
  ExpectResult(*Create(Chamfered(Filleted(block, {EdgeAt{30, 0, 30}}, 5), {above}, 1)), Volume(wanted),
               FaceCount(wanted));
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

// The bevel stays, and gets sharp corners with the block.
TEST_F(Defeature, TakesRoundCornersBelowABevelWithRoundBorders) {
  ZavBody* rounded = Filleted(Block(40, 30, 10), {{0, 0, 5}, {40, 0, 5}, {40, 30, 5}, {0, 30, 5}}, 4);
  ZavBody* bevelled = Chamfered(rounded, {{20, 0, 10}}, 2);
  AskForAllFillets();
  ExpectResult(*Create(Filleted(bevelled, {{20, 0, 8}}, 0.5)), 9600 + 2400 - 280 + 32. / 3, 10);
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

// A sharp corner inside would cut through the round outside. The sheet has a window in its bend, so that it would hold
// together above or below.
TEST_F(Defeature, ABentSheetIsNotCutAtItsBend) {
  const ZavBody* angle = Cut(Block(60, 60, 60), Block({2, 2, -1}, {61, 61, 61}));
  const ZavBody* bent = Filleted(Filleted(angle, {EdgeAt{2, 2, 30}}, 8), {EdgeAt{0, 0, 30}}, 10);
  ZavBody* sheet = Cut(bent, Block({-1, -1, 20}, {20, 20, 40}));
  AskForAllFillets();
  options->SetFilletRadiusInterval(0, 9);
  const auto inside = Create(sheet);
  ExpectResult(*inside, Volume(sheet), FaceCount(sheet));
  EXPECT_EQ(CountsOf(*inside).NbUnremovableFaces, 2);
  options->SetFilletRadiusInterval(0, 11);
  const ZavBody* sharp = Cut(angle, Block({-1, -1, 20}, {20, 20, 40}));
  ExpectResult(*Create(sheet), Volume(sharp), FaceCount(sharp));
}

// The bottom of the drop is smooth beside the flat walls, as the bend of a bevel is.
TEST_F(Defeature, AHoleLikeADropStaysWhereItReachesIntoARound) {
  AskForAllFillets();
  options->SetFilletRadiusInterval(4, 6);
  constexpr double radius = 2.7, depth = 8;
  const gp_Pnt middle(20, 23.5, 20 - depth);
  gp_Trsf away;  // from the round
  away.SetRotation(gp::OZ(), -3 * ZavMathPI / 4);
  away.SetTranslationPart(middle.XYZ());
  ZavBody* drop =
      Joined(ZavBodyOf(factory, BRepPrimAPI_MakeCylinder(gp_Ax2(middle, gp::DZ()), radius, depth + 1).Shape()),
             ZavBodyOf(factory, BRepPrimAPI_MakeBox(radius, radius, depth + 1).Shape().Moved(away)));
  ZavBody* block = Block(40, 30, 20);
  const ZavBody* sharp = Cut(block, drop);
  ExpectResult(*Create(Cut(Filleted(block, {EdgeAt{20, 30, 20}}, 5), drop)), Volume(sharp), FaceCount(sharp));
}

// The post leans against the round, and would take the place of its edge all along, as a bevel.
TEST_F(Defeature, ARoundWithAPostOnItGetsASharpEdge) {
  AskForAllFillets();
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [y, z] : {std::pair(25., 18.), {38.2, 18.}, {30.2, 26.}, {25., 26.}}) outline.Add(gp_Pnt(20, y, z));
  outline.Close();
  ZavBody* post = ZavBodyOf(
      factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(10, 0, 0)).Shape());
  ZavBody* block = Block(60, 40, 20);
  const ZavBody* sharp = Joined(block, post);
  for (const double radius : {0., 0.8}) {
    ZavBody* rounded = Joined(Filleted(block, {EdgeAt{30, 40, 20}}, 5), post);
    if (radius > 0) rounded = Filleted(rounded, {EdgeAt{20, 30, 20}, EdgeAt{30, 30, 20}}, radius);
    ExpectResult(*Create(rounded), Volume(sharp), FaceCount(sharp));
  }
}

TEST_F(Defeature, ACornerGetsSharpBelowARimOfTwoStrips) {
  AskForAllFillets();
  options->SetFilletRadiusInterval(4.9, 5.1);
  const auto rimmed = [&](ZavBody* block) {
    const auto strip = [&](ZavBody* body, double inset, double size) {
      return Chamfered(body, {EdgeAt{50, inset, 20}, EdgeAt{inset, 30, 20}}, size);
    };
    return strip(strip(block, 0, 3), 3, 1);
  };
  ZavBody* block = Block(100, 60, 20);
  ZavBody* sharp = rimmed(block);
  ExpectResult(*Create(rimmed(Filleted(block, {EdgeAt{0, 0, 10}}, 5))), Volume(sharp), FaceCount(sharp));
}
