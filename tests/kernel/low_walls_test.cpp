/*
 * Moves a flat face so far that low walls beside it vanish, and checks the body that is left by
 * its volume and face count. In one test the top sinks onto bevels that are recognised first and
 * handed to MoveFaces; in the other a floor rises past the straight neck of a hole.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "ChamferFeaturesKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// The mouth of a recess has a bevel that leaves little of its walls. Nothing is left of these as the top sinks.
TEST(MoveFaces, ABevelEndsOnTheFloorOfAShallowRecess) {
  // The recess is 0.6 deep, and the bevel of 0.5 leaves 0.1 of its walls. Sinking by 0.2 uses
  // these up.
  const TopoDS_Shape recess = BRepPrimAPI_MakeBox(gp_Pnt(10, 10, 9.4), gp_Pnt(20, 16, 11)).Solid();
  const TopoDS_Shape sharp = ToNormalForm(BRepAlgoAPI_Cut(Block(40, 30, 10), recess).Shape()).shape;
  ChamferRibbon mouth{{}, 0.5};
  for (const gp_Pnt& middle : {gp_Pnt(15, 10, 10), gp_Pnt(15, 16, 10), gp_Pnt(10, 13, 10), gp_Pnt(20, 13, 10)})
    mouth.edges.push_back(EdgeAt(sharp, middle));
  const TopoDS_Shape solid = Chamfer(sharp, {mouth}).shape;
  std::vector<BevelToKeep> bevels;
  for (const Bevel& bevel : RecogniseChamfers(FaceGraph(solid)).chamfers)
    bevels.push_back({bevel.faces, {bevel.supports[0], bevel.supports[1]}});
  gp_Trsf down;
  down.SetTranslation({0, 0, -0.2});
  const TopoDS_Shape lower = MoveFaces(solid, {FaceAt(solid, 30, 20, 10)}, down, true, bevels).shape;
  // With the top at 9.8, a bevel of 0.5 would end at 9.3, below the floor at 9.4. It therefore
  // meets the floor 0.1 outside the old walls: 10.2 by 6.2 there, 11 by 7 at the mouth. Ends and
  // middle section give the exact volume. The 11 faces are six outside, four bevels and the floor.
  const double hollow = 0.4 / 6 * (11 * 7 + 4 * 10.6 * 6.6 + 10.2 * 6.2);  // from the mouth to the floor
  EXPECT_TRUE(IsSolid(lower, 40 * 30 * 9.8 - hollow, 11, 1e-3));
}

// As in files: the round beside the floor touches it not quite, and the mouth of the hole has a lip that nobody sees.
TEST(MoveFaces, AFloorPassesTheLipOfAHoleWithTheRoundBesideIt) {
  constexpr double Miss = 0.8 * std::numbers::pi / 180, Lip = 0.05;
  // The arc's centre lies at height 3, and the larger radius lets it reach height 0 at `start`,
  // 0.8 degrees before its lowest point. At x = 23 it touches the upright side exactly.
  const double radius = 3 / std::cos(Miss), middle = 23 - radius, start = middle + radius * std::sin(Miss);
  const double over = radius * std::sqrt(0.5);
  const auto round = GC_MakeArcOfCircle(gp_Pnt(start, 0, 0), gp_Pnt(middle + over, 0, 3 - over), gp_Pnt(23, 0, 3));
  BRepBuilderAPI_MakePolygon others;
  for (const auto& [x, z] : {std::pair(23., 3.), {23., 10.}, {0., 10.}, {0., 0.}, {start, 0.}})
    others.Add(gp_Pnt(x, 0, z));
  BRepBuilderAPI_MakeWire outline(others.Wire(), BRepBuilderAPI_MakeEdge(round.Value()));
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 20, 0));
  BRepOffsetAPI_ThruSections hole(true, true);
  // The hole begins below the bar to cut cleanly through the floor, stays 4 wide up to the lip's
  // height and then widens to 8.
  for (const auto& [half, z] : {std::pair(2., -1.), {2., Lip}, {4., 10.}})
    hole.AddWire(BRepBuilderAPI_MakePolygon(gp_Pnt(10 - half, 10 - half, z), gp_Pnt(10 + half, 10 - half, z),
                                            gp_Pnt(10 + half, 10 + half, z), gp_Pnt(10 - half, 10 + half, z), true));
  const TopoDS_Shape solid = ToSolid(BRepAlgoAPI_Cut(bar, hole.Shape()).Shape()).shape;
  gp_Trsf up;
  up.SetTranslation({0, 0, 0.1});
  const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 3, 3, 0)}, up, true).shape;
  // The round goes up with the floor, so the loss counts the full width of 23. The four walls of
  // the lip, 0.05 high, are gone after a rise of 0.1.
  EXPECT_TRUE(IsSolid(moved, Volume(solid) - 0.1 * (23 * 20 - 4 * 4), FaceCount(solid) - 4));
}

}  // namespace
