// Rounds beside a changed face: the result is the solid rounded anew.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom_BezierCurve.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <functional>

#include "BevelledSolids.h"
#include "BevelsToKeep.h"
#include "BlendKernel.h"
#include "CompanionsKernel.h"
#include "KernelSolids.h"
#include "MovedSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// A top moves by these: the solid is as it would be made with that height.
void ExpectToFollow(const std::function<TopoDS_Shape(double z)>& make, const gp_Pnt& top,
                    const std::vector<double>& ways, bool knowsBevels = false) {
  const TopoDS_Shape before = make(top.Z());
  const std::vector<BevelToKeep> bevels = knowsBevels ? BevelsOf(before) : std::vector<BevelToKeep>();
  for (const double by : ways)
    ExpectSame(MoveFaces(before, {FaceAt(before, top)}, Shift(0, 0, by), true, bevels).shape, make(top.Z() + by),
               std::to_string(by).c_str());
}

// A free-form patch lies between the rounds of a rim and the one of an upright edge below it.
TEST(RoundsBesideMovedFaces, TakeTheirCornerPatchAlong) {
  const auto make = [](double z) {
    const TopoDS_Shape bevelled = Bevelled(Block(40, 30, z), {{{0, 0, z / 2}, 1.6}});
    const TopoDS_Shape rim = Rounded(bevelled, {{20, 0, z}, {0.8, 0.8, z}}, 1.1);
    return Rounded(rim, {{0, 15, z}}, 0.7);
  };
  ExpectToFollow(make, {20, 15, 12}, {-0.1, 0.2}, true);
}

// A boss stands on one of two rounds that meet in a corner, and has cut its end off. That still belongs to it.
TEST(RoundsBesideMovedFaces, TakeThePiecesAlongThatABossHasCutOff) {
  const auto make = [](double z) {
    const TopoDS_Shape block = Rounded(Block(60, 40, z), {{30, 0, z}, {60, 20, z}}, 2);
    const TopoDS_Shape boss = BRepPrimAPI_MakeBox(gp_Pnt(40, 1.5, 5), gp_Pnt(60, 14, 25));
    ShapeUpgrade_UnifySameDomain whole(BRepAlgoAPI_Fuse(block, boss));
    whole.Build();
    return ToNormalForm(whole.Shape()).shape;
  };
  const TopoDS_Shape before = make(15);
  gp_Trsf down;
  down.SetTranslation({0, 0, -1});
  ExpectSame(MoveFaces(before, {FaceAt(before, 20, 20, 15)}, down, true).shape, make(14), "down");
}

// A bore leaves a top in two pieces, and gets as far as the round along its edge. That runs along both.
TEST(RoundsBesideMovedFaces, TakeBothPiecesOfTheirSideAlong) {
  const auto make = [](double z) {
    const TopoDS_Shape block = Rounded(Block(40, 20, z), {{20, 0, z}}, 3);
    return ToNormalForm(BRepAlgoAPI_Cut(block, Cylinder({20, 11.5, 4}, 9.5, 50))).shape;
  };
  ExpectToFollow(make, {5, 10, 15}, {-0.2, 0.3});
}

// The ridges of a grip part a side. They are as high as that, and touch the round along its edge.
TEST(RoundsBesideMovedFaces, FollowBothSidesOfAGrip) {
  const auto make = [](double y) {
    TopoDS_Shape block = Rounded(Block(40, y, 30), {{40, y, 15}}, 3);
    for (const double z : {13, 15, 17}) {
      BRepBuilderAPI_MakePolygon groove({-1, 19, z}, {-1, 29, z - 10}, {-1, 29, z + 10}, true);
      block = BRepAlgoAPI_Cut(block, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(groove.Wire()), gp_Vec(50, 0, 0)));
    }
    return ToNormalForm(block).shape;
  };
  const TopoDS_Shape before = make(20);
  gp_Trsf out;
  out.SetTranslation(gp_Vec(0, 0.2, 0));
  const std::vector sides{FaceAt(before, 20, 20, 5), FaceAt(before, 20, 20, 25)};
  ExpectSame(MoveFaces(before, sides, out, true).shape, make(20.2), "out");
}

// Where the round along an edge runs out until that is sharp, it no longer runs on into the top. That comes in pieces.
TEST(RoundsBesideMovedFaces, TakeTheirEndsAlong) {
  const auto make = [](double z) {
    const auto profile = [&](double x, double round) {
      TColgp_Array1OfPnt poles(1, 3);
      poles(1) = {x, 10, z - 1}, poles(2) = {x, 10, z - (1 - round) / 2}, poles(3) = {x, 10 - round, z};
      BRepBuilderAPI_MakeWire wire;
      const std::vector<gp_Pnt> corners = {poles(3), {x, 0, z}, {x, 0, 0}, {x, 10, 0}, poles(1)};
      for (size_t i = 1; i < corners.size(); i++) wire.Add(BRepBuilderAPI_MakeEdge(corners[i - 1], corners[i]));
      wire.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
      return wire.Wire();
    };
    BRepOffsetAPI_ThruSections end(true, true);
    end.AddWire(profile(0, 1)), end.AddWire(profile(40, 0));
    const TopoDS_Shape round = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(profile(0, 1)), gp_Vec(-20, 0, 0)),
                       sharp = BRepPrimAPI_MakeBox(gp_Pnt(40, 0, 0), gp_Pnt(60, 10, z));
    return ToNormalForm(BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(round, end.Shape()), sharp)).shape;
  };
  ExpectToFollow(make, {20, 4, 8}, {-0.5, 0.5});
}

// The bevel of a thin plate runs on into a round that leads to the underside: these could go up with the top as one
// piece, and the whole plate with them.
TEST(RoundsBesideMovedFaces, DoNotTakeTheOtherSideAlong) {
  constexpr double HIGH = 1.9, WIDTH = 1, LONG = 20;
  const double low = HIGH - WIDTH, radius = low / (1 + std::sqrt(0.5)), centre = LONG - radius * std::sqrt(0.5);
  const gp_Pnt corners[] = {{centre, 0, 0}, {0, 0, 0}, {0, 0, HIGH}, {LONG - WIDTH, 0, HIGH}, {LONG, 0, low}};
  BRepBuilderAPI_MakeWire section(
      BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[4], gp_Vec(1, 0, -1), corners[0]).Value()));
  for (int i = 0; i < 4; i++) section.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  const TopoDS_Shape plate =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(section.Wire()).Face(), gp_Vec(0, 10, 0)).Shape();
  FaceChanges changes(plate);
  const auto find = [&](double x, double z) { return changes.graph.FindFace(FaceAt(plate, x, 5, z)); };
  gp_Trsf up;
  up.SetTranslation(gp_Vec(0, 0, 0.1));
  TakeAlong(changes, {{find(5, HIGH)}, std::make_shared<const gp_Trsf>(up)});
  const int bevel = find(LONG - WIDTH / 2, HIGH - WIDTH / 2);
  const std::vector<int> along = CompanionsOf(changes, {{bevel, {find(5, HIGH)}}}, false).faces;
  EXPECT_EQ(std::count(along.begin(), along.end(), find(5, 0)), 0);
}

}  // namespace
