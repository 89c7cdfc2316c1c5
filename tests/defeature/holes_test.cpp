#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <gp_Circ.hxx>
#include <vector>

#include "DefeatureRuns.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDeclarativeContext.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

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

// It has no end of its own without the hole, and the hole could not close beside it.
TEST_F(Defeature, AHoleGoesWithTheNotchAtItsSide) {
  ZavBody* drilled = Drilled(Block(40, 40, 6), {{20, 20, 5}});
  AskForAllHoles();
  ExpectResult(*Create(Cut(drilled, Block({18.4, 20, 3.6}, {21.6, 27.8, 6}))), 9600, 6);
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
