#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <array>

#include "DefeatureRuns.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavMathConstants.h"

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

  // A wide slope is none, either, where a notch leaves little of it and a bore nearly parts it from its top.
  ZavBody* slope = Chamfered(Block(20, 40, 30), {EdgeAt{0, 20, 30}}, 10);
  ZavBody* notched = Cut(Cut(slope, Block({1.5, -1, 21.5}, {21, 10, 31})), Cylinder(14, 26, 12, 31));
  const auto narrow = Create(notched);
  narrow->AppendSelectionFilter(filter.get());
  filter->SetChordLengthInterval(0, 4);
  ExpectResult(*narrow, Volume(notched), FaceCount(notched));
}

// A web between two channels looks like a filled corner from both sides. Only the outer edge is bevelled.
TEST_F(Defeature, TheWebOfAProfileStays) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* one = Chamfered(Block({1, 1, 0}, {22, 22, 100}), {EdgeAt{22, 22, 50}}, 8);
  ZavBody* other = Chamfered(Block({18, 18, 0}, {39, 39, 100}), {EdgeAt{18, 18, 50}}, 8);
  ZavBody* profile = Cut(Cut(Block(40, 40, 100), one), other);
  ExpectResult(*Create(Chamfered(profile, {EdgeAt{0, 40, 50}}, 0.5)), Volume(profile), FaceCount(profile));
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
  const auto bevelled = [&](const std::array<double, 3>& widths) {
    const EdgeAt edges[] = {{0, 0, 10}, {50, 0, 20}, {0, 30, 20}};
    BRepFilletAPI_MakeChamfer chamfer(ZavShapeOf(*block));
    for (size_t i = 0; i < widths.size(); ++i)
      if (widths[i] > 0) chamfer.Add(widths[i], ZavEdgeOf(*EdgeNear(block, {edges[i].x, edges[i].y, edges[i].z})));
    return ZavBodyOf(factory, chamfer.Shape());
  };
  ExpectResult(*Create(bevelled({1, 3, 2})), 120000, 6);

  // And with any of them: the others meet without it. Never alone, though one looks like a chamfer that is 1.7 wide.
  const struct {
    std::array<double, 3> widths;
    double least, most;
    std::array<double, 3> left;
  } cases[] = {{{1, 3, 2}, 1.4, 1.5, {0, 3, 2}},
               {{1, 3, 2}, 4.2, 4.3, {1, 0, 2}},
               {{1, 3, 2}, 2.8, 2.9, {1, 3, 0}},
               {{1.4, 3.5, 1.4}, 1.6, 1.8, {1.4, 3.5, 1.4}}};
  for (const auto& [widths, least, most, left] : cases) {
    SCOPED_TRACE(least);
    const auto filter = ZavCreateDefeatureChamferSelectionFilter();
    const auto op = Create(bevelled(widths));
    op->AppendSelectionFilter(filter.get());
    filter->SetChordLengthInterval(least, most);
    const ZavBody* wanted = bevelled(left);
    ExpectResult(*op, Volume(wanted), FaceCount(wanted));
  }
}

// There a free form leads from one to the other, and beyond both. It stayed, or kept the chamfer from going.
TEST_F(Defeature, AChamferThatMeetsThatOfAnInnerEdgeGoesWithTheirCorner) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* angle = Cut(Block(50, 40, 30), Block({12, 12, -1}, {51, 41, 31}));
  const EdgeAt inner{12, 12, 15}, outer{30, 12, 30};
  BRepFilletAPI_MakeChamfer both(ZavShapeOf(*angle));
  both.Add(0.8, ZavEdgeOf(*EdgeNear(angle, {inner.x, inner.y, inner.z})));
  both.Add(2.3, ZavEdgeOf(*EdgeNear(angle, {outer.x, outer.y, outer.z})));
  ZavBody* bevelled = ZavBodyOf(factory, both.Shape());
  const struct {
    double least, most;
    ZavBody* wanted;
  } cases[] = {{3, 4, Chamfered(angle, {inner}, 0.8)}, {1, 2, Chamfered(angle, {outer}, 2.3)}};
  for (const auto& [least, most, wanted] : cases) {
    SCOPED_TRACE(least);
    const auto filter = ZavCreateDefeatureChamferSelectionFilter();
    const auto op = Create(bevelled);
    op->AppendSelectionFilter(filter.get());
    filter->SetChordLengthInterval(least, most);
    ExpectResult(*op, Volume(wanted), FaceCount(wanted));
  }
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

// The cones are round like what fills an inner corner, and yet there is more without them.
TEST_F(Defeature, TheBevelsOfHolesGo) {
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  ZavBody* plate = Drilled(Block(60, 40, 10), {{20, 20, 3}, {40, 20, 4}});
  ExpectResult(*Create(Chamfered(plate, {EdgeAt{23, 20, 10}, EdgeAt{23, 20, 0}, EdgeAt{44, 20, 10}}, 1)), Volume(plate),
               FaceCount(plate));
}

// Without the bend, its sides would meet far away.
TEST_F(Defeature, AWallStillEndsInItsBendWhenTheBevelsAroundItGo) {
  AskForAllFillets();
  options->SetRecognizeChamfers(true), options->SetSelectAllChamferFaces(true);
  BRepBuilderAPI_MakeWire outline;
  const auto line = [&](const gp_Pnt& a, const gp_Pnt& b) { outline.Add(BRepBuilderAPI_MakeEdge(a, b)); };
  const auto arc = [&](const gp_Pnt& a, const gp_Vec& way, const gp_Pnt& b) {
    outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(a, way, b).Value()));
  };
  const gp_Vec end(std::cos(1.37), 0, std::sin(1.37));  // the way in which it leaves the bend
  const auto at = [&](double radius) { return gp_Pnt(35 + radius * end.Z(), 0, 8.8 - radius * end.X()); };
  line({0, 0, 0}, {35, 0, 0}), arc({35, 0, 0}, {1, 0, 0}, at(8.8));
  arc(at(8.8), end, at(6.6)), arc(at(6.6), -end, {35, 0, 2.2});
  line({35, 0, 2.2}, {0, 0, 2.2}), line({0, 0, 2.2}, {0, 0, 0});
  ZavBody* wall = ZavBodyOf(
      factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 30, 0)).Shape());
  ExpectResult(*Create(Chamfered(wall, {EdgeAt{10, 0, 2.2}, EdgeAt{10, 30, 2.2}}, 0.2)), Volume(wall), FaceCount(wall));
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
