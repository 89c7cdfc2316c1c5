// How moves are judged, and what that stands on: places on sheets, borders, shares of the volume.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <gp_Pln.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "BordersKernel.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "MovedSolids.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SweepCheckKernel.h"
#include "UntangleKernel.h"

using namespace kernel_test;

namespace {

TEST(Shares, OfAllFacesAddUpToTheVolume) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const std::vector<TopoDS_Shape> solids = {
      Drilled(block, {{50, 30, 0}}, 5), CrossDrilled(3, 4), BRepPrimAPI_MakeSphere(gp_Pnt(5, 5, 5), 10).Solid(),
      BRepPrimAPI_MakeCone(10, 4, 30).Solid(),
      // Planes that count their normal the other way round.
      ReplaceSurfaces(block, {{FaceAt(block, 50, 30, 40), new Geom_Plane(gp_Pnt(0, 0, 30), gp_Dir(-0.1, 0, -1))}})
          .shape};
  for (const TopoDS_Shape& solid : solids) {
    double volume = 0, area = 0;
    for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
      const FaceShare share = ShareOf(TopoDS::Face(face.Current()), gp_Pln({1, 2, 3}, {1, 2, 2}));
      volume += share.volume, area += share.area;
    }
    EXPECT_NEAR(volume, Volume(solid), 1e-3 * Volume(solid));
    EXPECT_NEAR(area, MeasureArea(solid).amount, 1e-3 * area);
  }
}

// Borders of files don't quite close, and some planes lie half a kilometre away.
TEST(Shares, AreTheSameWhereverAPlaneWasPlaced) {
  const gp_Pnt a(0, 0, 0), b(10, 0, 0), c(0, 10, 5), nearlyA(1e-5, 1e-5, 0);
  const gp_Dir normal = gp_Vec(a, b).Crossed(gp_Vec(a, c));
  const BRep_Builder builder;
  TopoDS_Wire border;
  builder.MakeWire(border);
  for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, nearlyA}})
    builder.Add(border, BRepBuilderAPI_MakeEdge(from, to).Edge());
  for (const double away : {0., 5e5}) {
    TopoDS_Face face;
    builder.MakeFace(face, new Geom_Plane(a.Translated(gp_Vec(a, c).Normalized() * away), normal), 1e-4);
    builder.Add(face, border);
    EXPECT_NEAR(ShareOf(face, gp_Pln({0, 0, -1}, gp::DZ())).volume, 50 * (1 + 5. / 3), 1e-3) << away;
  }
}

// Beyond its end the surface turns back after 0.1 and covers the same points again.
TEST(Sheets, FindFeetOnThisSideOfTheirEnd) {
  TColgp_Array2OfPnt poles(1, 2, 1, 3);
  for (int i : {1, 2})
    poles(i, 1) = {i - 1., 0, 0.01}, poles(i, 2) = {i - 1., 0, 0.11}, poles(i, 3) = {i - 1., 0, 1.21};
  const Sheet sheet(new Geom_BezierSurface(poles));
  const gp_Pnt point = sheet.Surface()->Value(0.5, 0.02);
  EXPECT_NEAR(sheet.Surface()->Value(0.5, -0.22).Distance(point), 0, 1e-12);
  EXPECT_NEAR(sheet.FootOf(point, {0.5, -0.2}).parameter.Y(), 0.02, 1e-9);
}

// The curve ends a little beyond the pole of a small ball, where the surface's parameters have turned round.
// As where a boss touches both the side of a plate and the round along it.
TEST(Sheets, SurfacesThatTouchMeetExactly) {
  const Sheet side(new Geom_Plane(gp_Pnt(4, 0, 0), gp::DX())), boss(new Geom_CylindricalSurface(gp::XOY(), 4)),
      round(new Geom_CylindricalSurface(gp_Ax3({2.8, 0, 28.7}, gp::DY()), 1.2));
  const auto met = MeetingPoint({3.9, 0.3, 28.5}, {{&side, {}}, {&boss, {}}, {&round, {}}}, {});
  ASSERT_TRUE(met);
  EXPECT_LT(met->Distance({4, 0, 28.7}), 1e-7);
}

// Where unequal rounds run out into one flat side, they touch each other in a point of it. Their mitre starts there.
TEST(Sheets, SurfacesMeetRightBesideThePointInWhichTheyTouch) {
  const gp_Pnt touch(-100.3, 530.7, -70.9);  // a part in its place in a machine
  const Sheet low(new Geom_CylindricalSurface(gp_Ax3(touch.Translated(gp_Vec(0, -17, 0)), gp::DX()), 17)),
      high(new Geom_CylindricalSurface(gp_Ax3(touch.Translated(gp_Vec(0, -2, 0)), gp::DZ()), 2));
  for (double off = 3e-4; off < 1; off *= 1.1) {
    const double depth = 2 - std::sqrt(4 - off * off);
    const gp_Pnt mitre = touch.Translated(gp_Vec(off, -depth, std::sqrt(17 * 17 - (17 - depth) * (17 - depth))));
    const auto met = MeetingPoint(mitre.Translated(gp_Vec(off, 0, off) / 1000), {{&low, {}}, {&high, {}}}, {});
    ASSERT_TRUE(met) << off;
    EXPECT_LT(met->Distance(mitre), off / 100);
  }
}

// A free form that ends a hair before its tip. Without the short edge there, its border closes in space alone.
TEST(Soundness, BordersDoNotLeapAcrossTheirFace) {
  TColgp_Array2OfPnt poles(1, 2, 1, 2);
  poles(1, 1) = poles(1, 2) = {0, 0, 0}, poles(2, 1) = {10, 0, 0}, poles(2, 2) = {0, 10, 3};
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(new Geom_BezierSurface(poles), 2e-5, 1, 0, 1, 1e-7);
  const auto isOld = [](const TopoDS_Shape&) { return false; };
  EXPECT_TRUE(IsSound(face, isOld));
  TopoDS_Vertex tip;
  BRep_Builder().MakeVertex(tip, {0, 0, 0}, 4e-4);
  BRepTools_ReShape change;
  for (const TopoDS_Edge& edge : EachEdge(face))
    if (MeasureLength(edge).amount < 0.001) {
      change.Remove(edge);
      for (const TopoDS_Vertex& end : EachVertex(edge)) change.Replace(end.Oriented(TopAbs_FORWARD), tip);
    }
  EXPECT_FALSE(IsSound(TopoDS::Face(change.Apply(face)), isOld));
}

TEST(Sheets, ImagesRunStraightIntoAPoleThatTheyMiss) {
  const Sheet ball(new Geom_SphericalSurface(gp_Ax3(), 0.3));
  const CurvePiece arc{new Geom_Circle(gp_Ax2(gp::Origin(), -gp::DY(), gp::DX()), 0.3), 0, std::numbers::pi / 2 + 5e-4};
  EXPECT_NEAR(ImageOn(ball, arc, {0, 0.8})->Value(arc.last).X(), 0, 1e-3);
}

// Two half circles that lie a little apart: neither passes the level of the middle.
TEST(Borders, RunAroundAPointThatIsLevelWithTheirGaps) {
  constexpr double Gap = 1e-6, Radius = 10;
  const BRep_Builder builder;
  TopoDS_Vertex ends[2];
  for (const int side : {0, 1}) builder.MakeVertex(ends[side], gp_Pnt(side ? -Radius : Radius, 0, 0), 2 * Gap);
  TopoDS_Wire wire;
  builder.MakeWire(wire);
  for (const int side : {0, 1}) {
    const gp_Ax2 place({0, side ? -Gap : Gap, 0}, gp::DZ(), side ? -gp::DX() : gp::DX());
    TopoDS_Edge half;
    builder.MakeEdge(half, new Geom_Circle(place, Radius), Precision::Confusion());
    builder.Add(half, ends[side].Oriented(TopAbs_FORWARD));
    builder.Add(half, ends[1 - side].Oriented(TopAbs_REVERSED));
    builder.Range(half, 0, std::numbers::pi);
    builder.Add(wire, half);
  }
  TopoDS_Face disc;
  builder.MakeFace(disc, new Geom_Plane(gp::XOY()), Precision::Confusion());
  EXPECT_EQ(Border(disc, wire).TurnsAround({5, 0}), 1);
  EXPECT_EQ(Border(disc, wire).TurnsAround({5, 12}), 0);
}

// The corner of a hole gets over a round notch, whose arc begins just before the start of its circle.
TEST(Borders, AreSeenToCrossBesideAnArc) {
  constexpr double Notch = 1;
  BRepBuilderAPI_MakePolygon sides(gp_Pnt(Notch, 0, 0), gp_Pnt(32, 0, 0), gp_Pnt(32, 25, 0), gp_Pnt(0, 25, 0));
  sides.Add(gp_Pnt(0, Notch, 0));
  BRepBuilderAPI_MakeWire outline(sides.Wire());
  const gp_Circ circle({gp::Origin(), gp::DZ(), gp_Dir(1, 0.01, 0)}, Notch);
  outline.Add(BRepBuilderAPI_MakeEdge(circle, gp_Pnt(Notch, 0, 0), gp_Pnt(0, Notch, 0)));
  for (const double corner : {0.5, 0.9}) {
    BRepBuilderAPI_MakeFace face(outline.Wire());
    face.Add(BRepBuilderAPI_MakePolygon({corner, corner, 0}, {corner, 20, 0}, {20, 20, 0}, {20, corner, 0}, true));
    EXPECT_EQ(IsSound(face, [](auto&) { return false; }), corner > 0.71) << corner;
  }
}

// Both ends of a swept profile are one face of the kernel, in two places.
TEST(Shares, AFaceThatStandsInTwoPlacesCanGoFromOne) {
  const TopoDS_Shape face = FaceAt(Block(1, 1, 1), 0.5, 0.5, 0), other = face.Moved(Shift(0, 0, 2));
  const FacesOfTwo exchanged = FacesExchanged(CompoundOf(std::vector{face, other}), face);
  ASSERT_EQ(exchanged.gone.size(), 1);
  EXPECT_TRUE(exchanged.gone.front().IsSame(other));
  EXPECT_TRUE(exchanged.come.empty());
}

// Solids that are sound in themselves, but not what an edit should make of a block.
TEST(MoveFaces, AreCheckedByWhatTheSolidGains) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Face right = FaceAt(block, 100, 30, 20);
  const auto moved = [&](double by) { return MoveFaces(block, {right}, Shift(by, 0, 0)).shape; };
  const auto isAccepted = [&](const TopoDS_Shape& after) {
    const SolidChange change(block, after);
    return FaultOfMove(change, {{right, Shift(1, 0, 0)}}).IsNone() && FewAreSound(change);
  };
  EXPECT_TRUE(isAccepted(moved(1)));
  const TopoDS_Wire thread = BRepBuilderAPI_MakePolygon({0, 0, 0}, {20, 0, 0}, {0, 1.5e-7, 0}, true);
  EXPECT_FALSE(isAccepted(CompoundOf({moved(1), BRepBuilderAPI_MakeFace(thread).Face()}))) << "a thread was left";
  EXPECT_FALSE(isAccepted(moved(0.5))) << "the face has not arrived";
  EXPECT_FALSE(isAccepted(Drilled(moved(1), {{50, 30, 0}}, 15))) << "28000 are lost elsewhere";
  EXPECT_FALSE(isAccepted(Drilled(moved(1), {{50, 30, 0}}, 8))) << "8000 are lost, and the face sweeps over 2400";
}

TEST(MoveFaces, HaveArrivedOrNotBeforeRoundsAreBack) {
  const TopoDS_Shape block = Block(100, 60, 40);
  BRepFilletAPI_MakeFillet rounds(block);
  rounds.Add(5, EdgeAt(block, 100, 30, 40));
  const TopoDS_Shape before = rounds.Shape();
  const TopoDS_Face right = FaceAt(before, 100, 30, 20);
  EXPECT_TRUE(HaveArrived({before, Block(101, 60, 40)}, {{right, Shift(1, 0, 0)}}));
  EXPECT_FALSE(HaveArrived({before, Block(100.5, 60, 40)}, {{right, Shift(1, 0, 0)}}));

  // As near as anyone can tell.
  const TopoDS_Shape drilled = Drilled(block, {{30, 30, 0}}, 5);
  for (const double off : {0.9 * LengthTolerance, 10 * LengthTolerance}) {
    const SolidChange change(drilled, Drilled(block, {{31, 30 + off, 0}}, 5));
    EXPECT_EQ(HaveArrived(change, {{FaceAt(drilled, 35, 30, 20), Shift(1, 0, 0)}}), off < LengthTolerance) << off;
  }
}

// The floor of a groove with leaning sides.
TEST(MoveFaces, AFaceLeavesTheSolidOnlyWhereItsWayIsFree) {
  const auto grooved = [](const std::vector<gp_Pnt>& groove) {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& corner : groove) outline.Add(corner);
    outline.Close();
    const TopoDS_Shape tool = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 80, 0));
    return TopoDS_Shape(BRepAlgoAPI_Cut(Block(100, 60, 40), tool));
  };
  const TopoDS_Shape before = grooved({{40, -10, 40}, {45, -10, 30}, {55, -10, 30}, {60, -10, 40}});
  const TopoDS_Shape closed = grooved({{40, -10, 40}, {50, -10, 20}, {60, -10, 40}});
  const TopoDS_Shape divided =
      grooved({{40, -10, 40}, {45, -10, 30}, {45, -10, -1}, {55, -10, -1}, {55, -10, 30}, {60, -10, 40}});
  const auto isAccepted = [&](const TopoDS_Shape& after) {
    return FaultOfMove({before, after}, {{FaceAt(before, 50, 30, 30), Shift(0, 0, -35)}}).IsNone();
  };
  EXPECT_TRUE(isAccepted(divided));
  EXPECT_FALSE(isAccepted(closed)) << "its sides met before";

  // Through a wall that is 2 thick, of which a hair is left.
  const auto walled = [](double right) {
    const TopoDS_Shape room = BRepPrimAPI_MakeBox(gp_Pnt(10, -1, 10), gp_Pnt(98, 61, 41)).Solid();
    return TopoDS_Shape(BRepAlgoAPI_Cut(Block(right, 60, 40), room));
  };
  const TopoDS_Shape wall = walled(100);
  EXPECT_FALSE(FaultOfMove({wall, walled(98.01)}, {{FaceAt(wall, 100, 30, 20), Shift(-15, 0, 0)}}).IsNone());
}

// The top of a pad that gets wider with its height rises past the arm above it: there it is as wide as it was where it
// went in, and never wider than the whole solid.
TEST(FaultOfMove, TellsOfFacesThatOutgrowTheirSolid) {
  const auto solid = [](const std::vector<std::array<double, 2>>& section) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, z] : section) outline.Add(gp_Pnt(x, 0, z));
    outline.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 10, 0)).Shape();
  };
  const TopoDS_Shape bracket =
      solid({{0, 0}, {20, 0}, {20, 4}, {8, 4}, {10, 6}, {3, 6}, {3, 16}, {20, 16}, {20, 20}, {0, 20}});
  const std::vector<Sweep> rise{{FaceAt(bracket, 7, 5, 6), Shift(0, 0, 30)}};
  const TopoDS_Shape post = solid({{0, 0}, {20, 0}, {20, 36}, {3, 36}, {3, 20}, {0, 20}}),
                     slope = solid({{0, 0}, {8, 0}, {8, 4}, {40, 36}, {3, 36}, {3, 20}, {0, 20}});
  EXPECT_TRUE(FaultOfMove(SolidChange(bracket, post), rise).IsNone());
  EXPECT_FALSE(FaultOfMove(SolidChange(bracket, slope), rise).IsNone());

  // The sides of a strip hardly bend away from it, so that it would grow into a wing; steeper ones may get wider.
  const auto strip = [&](double foot, double end, double top) {
    return solid(
        {{0, -5}, {20, -5}, {20, 0}, {10 + foot, 0}, {10 + end, top}, {10 - end, top}, {10 - foot, 0}, {0, 0}});
  };
  for (const auto& [low, high, fits] : {std::tuple(strip(0.5, 1.5, 0.2), strip(0.5, 16.5, 3.2), false),
                                        {strip(0.5, 1.5, 1), strip(0.5, 4.5, 4), true}}) {
    const std::vector<Sweep> up{{FaceAt(low, 10, 5, fits ? 1 : 0.2), Shift(0, 0, 3)}};
    EXPECT_EQ(FaultOfMove(SolidChange(low, high), up).IsNone(), fits);
  }
}

// A side between two rounds moves inwards by 1, and a boss far behind it is gone.
TEST(FaultOfMove, TellsOfWhatNobodyReached) {
  const auto solid = [](double length, bool hasBoss) {
    const TopoDS_Shape block = Block(length, 20, 10);
    BRepFilletAPI_MakeFillet rounds(block);
    for (const double y : {0., 20.}) rounds.Add(3, EdgeAt(block, length, y, 5));
    const TopoDS_Shape round = rounds.Shape();
    return hasBoss ? BRepAlgoAPI_Fuse(round, Block(10, 10, 15)).Shape() : round;
  };
  const TopoDS_Shape before = solid(30, true);
  const std::vector<Sweep> inwards{{FaceAt(before, 30, 10, 5), Shift(-1, 0, 0)}};
  EXPECT_TRUE(FaultOfMove(SolidChange(before, solid(29, true)), inwards).IsNone());
  EXPECT_FALSE(FaultOfMove(SolidChange(before, solid(29, false)), inwards).IsNone());

  // The end of a rod is mostly round, and follows the small flat in its middle.
  const auto rod = [](double height) {
    const TopoDS_Shape straight = BRepPrimAPI_MakeCylinder(1, height).Shape();
    BRepFilletAPI_MakeFillet round(straight);
    round.Add(0.8, EdgeAt(straight, 1, 0, height));
    return round.Shape();
  };
  const TopoDS_Shape longer = rod(5);
  const std::vector<Sweep> down{{FaceAt(longer, 0, 0, 5), Shift(0, 0, -0.01)}};
  EXPECT_TRUE(FaultOfMove(SolidChange(longer, rod(4.99)), down).IsNone());

  // That of a post may be mostly bevels.
  const auto post = [](double height) {
    const TopoDS_Shape block = Block(8, 7, height);
    const std::vector<TopoDS_Edge> rim{EdgeAt(block, 4, 0, height), EdgeAt(block, 8, 3, height),
                                       EdgeAt(block, 4, 7, height), EdgeAt(block, 0, 3, height)};
    return Chamfer(block, {{rim, 1.5}}).shape;
  };
  const TopoDS_Shape higher = post(20);
  const std::vector<Sweep> lower{{FaceAt(higher, 4, 3, 20), Shift(0, 0, -0.05)}};
  EXPECT_TRUE(FaultOfMove(SolidChange(higher, post(19.95)), lower).IsNone());
}

// A ramp of three degrees beside the top: the border between them slides back below the rounded foot of a boss.
TEST(MoveFaces, TellWhenTheBorderOfAShallowSideSlidesTooFar) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [x, z] : {std::pair{0., 0.}, {60., 0.}, {60., 18.95}, {40., 20.}, {0., 20.}})
    outline.Add(gp_Pnt(x, 0, z));
  outline.Close();
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 30, 0));
  const TopoDS_Shape sharp = Boolean(BooleanKind::Union, bar, Cylinder({36, 15, 10}, 2, 20)).shape;
  const TopoDS_Shape solid = Fillet(sharp, {{{EdgeAt(sharp, 36, 17, 20), EdgeAt(sharp, 36, 13, 20)}, 0.5}}).shape;
  try {
    MoveFaces(solid, {FaceAt(solid, 10, 5, 20)}, Shift(0, 0, 0.2), true);
    ADD_FAILURE() << "the boss has lost its round, or the ramp its slope";
  } catch (const KernelFailure& refusal) {
    EXPECT_STREQ(refusal.what(), "The border with a side that hardly bends there would slide too far.");
  }
}

// A side comes down on a bore that opens into a tunnel behind it.
TEST(MoveFaces, InwardsDoNotFillWhatTheyReach) {
  const auto tunnelled = [](double length, bool isBored) {
    const TopoDS_Shape solid = BRepAlgoAPI_Cut(Block(length, 40, 20), Block(10, 40, 10).Moved(Shift(45, 0, 5))).Shape();
    return isBored ? BRepAlgoAPI_Cut(solid, Cylinder({57, 0, 10}, 2.5, 40, gp::DY())).Shape() : solid;
  };
  const TopoDS_Shape before = tunnelled(60, true);
  EXPECT_TRUE(KeepsToSide(-1, SolidChange(before, tunnelled(59, true))));
  EXPECT_FALSE(KeepsToSide(-1, SolidChange(before, tunnelled(59, false))));
  EXPECT_FALSE(KeepsToSide(1, SolidChange(tunnelled(59, false), before)));
}

TEST(LostSpace, IsWhatTheNewSolidDoesNotHoldAnyMore) {
  const TopoDS_Shape before = Drilled(Block(100, 60, 40), {{25, 30, 0}, {75, 30, 0}}, 8);
  const TopoDS_Shape lower = MoveFaces(before, {FaceAt(before, 50, 30, 40)}, Shift(0, 0, -10)).shape;
  const TopoDS_Shape after = MoveFaces(lower, {FaceAt(lower, 100, 30, 10)}, Shift(5, 0, 0)).shape;
  EXPECT_NEAR(Volume(LostSpace(before, after)), (100 * 60 - 2 * 64 * std::numbers::pi) * 10, 1e-3);
  EXPECT_NEAR(Volume(LostSpace(after, before)), 5 * 60 * 30, 1e-3);
  EXPECT_EQ(LostSpace(before, before).NbChildren(), 0);
}

}  // namespace
