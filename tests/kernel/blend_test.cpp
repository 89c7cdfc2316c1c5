#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "BevelAlongKernel.h"
#include "BlendKernel.h"
#include "BuiltRibbons.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "DivideClosedKernel.h"
#include "FaceGraph.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PocketsAsideKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SimpleFormsKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"
#include "WedgeKernel.h"
#include "WorkOnce.h"
#include "ZavHostProcess.h"

using namespace kernel_test;

namespace {

// The builder may leave an edge without its image on a face, as where the sinks of two holes overlap.
TEST(Blend, BearsEdgesWithoutImages) {
  TopoDS_Shape plate = Block(40, 32, 22);
  for (const auto& [x, radius] : {std::pair(7., 1.5), {12., 3.8}}) {
    const gp_Ax2 bottom(gp_Pnt(x, 18, -1), gp::DZ()), sink(gp_Pnt(x, 18, 20), gp::DZ());
    plate = BRepAlgoAPI_Cut(plate, BRepPrimAPI_MakeCylinder(bottom, radius, 30).Solid());
    plate = BRepAlgoAPI_Cut(plate, BRepPrimAPI_MakeCone(sink, radius, radius + 2, 2).Solid());
  }
  BRepFilletAPI_MakeFillet first(plate);
  first.Add(3, EdgeAt(plate, 5.5, 18, 20));
  const TopoDS_Shape body = ToSolid(first.Shape()).shape;
  EXPECT_NO_THROW(OrNone([&] { return Fillet(body, {{{EdgeAt(body, 7.622, 20.866, 21.433)}, 1.9}}); }));
}

// Checked by hand: what a fillet or chamfer takes away.
TEST(Blend, RoundsEdges) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto corner = [&] {
    return Fillet(
               block,
               {{{EdgeAt(block, 50, 0, 40)}, 5}, {{EdgeAt(block, 100, 30, 40)}, 5}, {{EdgeAt(block, 100, 0, 20)}, 5}})
        .shape;
  };
  const auto overEarlier = [&] {
    const TopoDS_Shape first = Fillet(block, {{{EdgeAt(block, 50, 0, 40)}, 5}}).shape;
    return Fillet(first, {{{EdgeAt(first, 100, 30, 40)}, 3}}).shape;
  };
  const auto tangentTop = [&] {
    const TopoDS_Shape first = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 10}}).shape;
    return Fillet(first, {{{EdgeAt(first, 50, 0, 40)}, 3}}).shape;
  };
  const auto upright = [&] { return Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 5}}).shape; };
  const auto bevel = [&] { return Chamfer(block, {{{EdgeAt(block, 50, 0, 40)}, 5}}).shape; };
  const struct {
    const char* name;
    TopoDS_Shape shape;
    double volume;
    int faces;
  } cases[] = {
      {"three edges of a corner", corner(), 238947.916, 10},
      {"one over an earlier one", overEarlier(), 239276.532, 10},
      {"chain over a rounded corner", tangentTop(), 238842.889, 10},
      {"upright edge", upright(), 239785.398, 7},
      {"chamfer", bevel(), 238750, 7},
  };
  for (const auto& it : cases) {
    EXPECT_TRUE(IsSolid(it.shape, it.volume, it.faces)) << it.name;
  }
}

// The edge of the second one had been shortened by the first.
// The builder would lead the round around the inner corners, which reach into its strip.
TEST(Blend, RoundsTheRimOfATrayPastItsCorners) {
  const TopoDS_Shape block = Block(80, 60, 25);
  const TopoDS_Shape outside =
      Fillet(
          block,
          {{{EdgeAt(block, 0, 0, 9), EdgeAt(block, 80, 0, 9), EdgeAt(block, 0, 60, 9), EdgeAt(block, 80, 60, 9)}, 8}})
          .shape;
  const auto opened = [](const TopoDS_Shape& solid) {
    const TopoDS_Shape inside = BRepPrimAPI_MakeBox(gp_Pnt(3, 3, 3), gp_Pnt(77, 57, 30)).Solid();
    return Boolean(BooleanKind::Difference, solid, inside).shape;
  };
  const auto rounded = [](const TopoDS_Shape& solid) { return Fillet(solid, {{{EdgeAt(solid, 40, 0, 25)}, 2}}).shape; };
  EXPECT_TRUE(IsSolid(rounded(opened(outside)), Volume(opened(rounded(outside))), 26));

  const auto drilled = [](const TopoDS_Shape& solid) {  // the strip just touches the hole
    return Boolean(BooleanKind::Difference, solid, Cylinder({40, 6, -1}, 4, 99)).shape;
  };
  EXPECT_TRUE(IsSolid(rounded(drilled(outside)), Volume(drilled(rounded(outside))), 20));
  const auto bevelled = [](const TopoDS_Shape& solid) {
    return Chamfer(solid, {{{EdgeAt(solid, 40, 0, 25)}, 3}}).shape;
  };
  EXPECT_TRUE(IsSolid(bevelled(drilled(outside)), Volume(drilled(bevelled(outside))), 20)) << "bevelled";
}

TEST(Blend, RoundsBuiltOneAfterTheOtherGrowOutOfTheirEdges) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Edge edges[] = {EdgeAt(block, 50, 0, 40), EdgeAt(block, 100, 0, 20)};
  KernelResult steps{block};
  for (const TopoDS_Edge& edge : edges)
    steps.Then(Fillet(steps.shape, {{ImagesOf(std::vector<TopoDS_Edge>{edge}, *steps.history), 5}}));
  for (const TopoDS_Edge& edge : edges) {
    EXPECT_TRUE(steps.history->IsRemoved(edge));
    EXPECT_EQ(steps.history->Generated(edge).Extent(), 1);
  }
}

// A block whose side at x = 0 goes out and in by so much.
TopoDS_Shape WavyBlock(double length, double depth) {
  const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, 5);
  for (int i = 0; i < 5; i++) points->SetValue(i + 1, {i % 2 * (i < 2 ? depth : -depth), 40 - 10. * i, 0});
  GeomAPI_Interpolate side(points, false, 1e-7);
  side.Perform();
  BRepBuilderAPI_MakeWire outline;
  const gp_Pnt corners[] = {{0, 0, 0}, {length, 0, 0}, {length, 40, 0}, {0, 40, 0}};
  for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  outline.Add(BRepBuilderAPI_MakeEdge(side.Curve()));
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(gp_Pln(), outline.Wire()).Shape(), gp_Vec(0, 0, 15)).Shape();
}

// What the builder makes of these is sound in some positions only.
TEST(Blend, RoundsComeOutAlikeHoweverTheSolidIsTurned) {
  const auto leaning = [] {
    const double in = 10 * std::tan(std::numbers::pi / 72);
    return BRepPrimAPI_MakeWedge({gp_Pnt(), -gp::DY(), gp::DX()}, 50, 10, 30, in, in, 50 - in, 30 - in).Solid();
  };
  const struct {
    const char* name;
    TopoDS_Shape solid;
    std::vector<gp_Pnt> edges;
    double radius, volume;
  } cases[] = {
      {"a leaning block", leaning(), {{25, 0, 0}, {50, -15, 0}, {25, -30, 0}, {0, -15, 0}}, 0.5, 14643.816},
      {"a block with a wavy side",
       WavyBlock(30, 2),
       {{15, 0, 15}, {30, 20, 15}, {15, 40, 15}, {0, 20, 15}},
       2,
       17882.11},
  };
  for (const auto& c : cases)
    for (const double turn : {0., 0.4, 1.3, 2.2, 2.9}) {
      gp_Trsf way;
      way.SetRotation({gp_Pnt(), gp_Dir(0.3, 0.5, 0.8)}, turn);
      const TopoDS_Shape turned = BRepBuilderAPI_Transform(c.solid, way, true).Shape();
      std::vector<FilletRibbon> ribbons;
      for (const gp_Pnt& place : c.edges) ribbons.push_back({{EdgeAt(turned, place.Transformed(way))}, c.radius});
      EXPECT_TRUE(IsSolid(Fillet(turned, ribbons).shape, c.volume, 10, 0.02)) << c.name << ", turned by " << turn;
    }
}

// The builder refuses a first try, whose second one depends on what it had made.
TEST(Blend, CopiesOfTheProcessLeadToTheSameRounds) {
  for (const bool mayCopy : {false, true}) {
    ZavSurviveKernelCrashes(mayCopy);
    const TopoDS_Shape block = WavyBlock(60, 1);
    std::vector<FilletRibbon> ribbons;
    for (const gp_Pnt& place : {gp_Pnt(30, 0, 15), {60, 20, 15}, {30, 40, 15}, {0, 20, 15}})
      ribbons.push_back({{EdgeAt(block, place)}, 0.9});
    EXPECT_TRUE(IsSolid(Fillet(block, ribbons).shape, 35965.47, 10, 0.02)) << mayCopy;
  }
  ZavSurviveKernelCrashes(false);
}

// An end that is square by all but 1e-13 radians, as in solids from files.
TEST(Blend, RoundsEndBesideALeaningWallDespiteRoundingErrors) {
  BRepBuilderAPI_MakePolygon side({0, 0, 0}, {0, 40, 0}, {0, 42, 20}, {0, 0, 20}, true);
  for (const double error : {1e-11, -1e-11}) {
    const TopoDS_Shape wedge =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(side.Wire()).Face(), gp_Vec(60, 0, error)).Shape();
    for (const double x : {0, 60})
      EXPECT_TRUE(IsSolid(Fillet(wedge, {{{EdgeAt(wedge, x, 41, 10)}, 2}}).shape, 49182.746, 7)) << error << " " << x;
  }
}

// In some orders the builder ended the corner beside the edges of its rounds.
TEST(Blend, UnequalRoundsMeetAlikeInAnyOrder) {
  const TopoDS_Shape block = Block(43.9, 38.5, 37.3);
  std::vector<FilletRibbon> ribbons = {
      {{EdgeAt(block, 43.9, 20, 37.3)}, 4.9}, {{EdgeAt(block, 20, 0, 37.3)}, 2.3}, {{EdgeAt(block, 43.9, 0, 20)}, 4.9}};
  const TopoDS_Shape first = Fillet(block, ribbons).shape;
  for (int turn : {1, 2}) {
    std::rotate(ribbons.begin(), ribbons.begin() + 1, ribbons.end());
    EXPECT_TRUE(IsSolid(Fillet(block, ribbons).shape, Volume(first), 10)) << turn;
  }
  for (TopExp_Explorer edge(first, TopAbs_EDGE); edge.More(); edge.Next())
    EXPECT_LT(BRep_Tool::Tolerance(TopoDS::Edge(edge.Current())), 1e-4);
}

TEST(Blend, NoRoundGrowsBeyondTheRadiiGivenAlongIt) {
  const TopoDS_Shape block = Block(100, 60, 100);
  for (const double share : {0.1, 0.25, 0.5}) {
    const FilletRibbon ribbon{{EdgeAt(block, 100, 0, 50)}, 5, {{0, 5}, {share, 9}, {1, 5}}};
    const TopoDS_Shape round = Fillet(block, {ribbon}).shape;
    EXPECT_TRUE(IsValid(round));
    EXPECT_NEAR(BoxOf(FaceAt(round, 98, 2, 50)).CornerMin().X(), 91, 0.2) << share;
  }
}

// The ball touches the dent long before it would touch what goes on straight from the rim.
TEST(Blend, RoundsTheSharpRimOfADeepDent) {
  const double radius = 6, deep = 4, ball = (radius * radius + deep * deep) / 2 / deep;
  const TopoDS_Shape dent = BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 30 - deep + ball), ball).Solid();
  const TopoDS_Shape pin = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, radius, 30), dent).shape;
  const TopoDS_Edge rim = EdgeAt(pin, 0, radius, 30);
  BRepFilletAPI_MakeFillet bare(pin);
  bare.Add(2, rim);
  EXPECT_NEAR(MeasureVolume(Fillet(pin, {{{rim}, 2}}).shape).amount, MeasureVolume(bare.Shape()).amount, 0.05);
}

// The builder would search for a minute for what lies between them.
TEST(Blend, RoundsMeetOneThatIsSmallerByAHair) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto roundBoth = [&](double radius) {
    const TopoDS_Shape first = Fillet(block, {{{EdgeAt(block, 50, 0, 0)}, radius}}).shape;
    return Fillet(first, {{{EdgeAt(first, 0, 0, 20)}, 5}}).shape;
  };
  const double wanted = Volume(roundBoth(5));
  for (const double off : {1e-6, 1e-5, 5e-5}) EXPECT_NEAR(Volume(roundBoth(5 - off)), wanted, 0.05) << off;
}

// The kernel makes it a free form where a piece of the side is narrower than the round.
TEST(Blend, ARoundBesideASideInPiecesIsACylinder) {
  BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {9.9, 0, 0}, {10, 0, 0}, {10, 10, 0});
  outline.Add(gp_Pnt(0, 10, 0));
  outline.Close();
  const TopoDS_Shape solid = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 1));
  const TopoDS_Shape round = Fillet(solid, {{{EdgeAt(solid, 10, 0, 0.5)}, 0.3}}).shape;
  EXPECT_TRUE(IsSolid(round, 100 - 0.09 * (1 - M_PI / 4), 7, 1e-5));
  EXPECT_EQ(BRepAdaptor_Surface(FaceAt(round, 9.912, 0.088, 0.5)).GetType(), GeomAbs_Cylinder);
}

// The kernel's builder leaves a free form some hundred thousandths beside it.
TEST(Blend, ARoundBetweenSidesAroundOneAxisIsARing) {
  const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(4, 20), foot = BRepPrimAPI_MakeCone(10, 4, 6);
  const TopoDS_Shape solid = ToNormalForm(Simplify(BRepAlgoAPI_Fuse(shaft, foot)).shape).shape;
  const TopoDS_Shape round = Fillet(solid, {{{EdgeAt(solid, {0, 4, 6})}, 0.5}}).shape;
  int rings = 0;
  for (const TopoDS_Face& face : FacesIn(round)) {
    const BRepAdaptor_Surface surface(face, false);
    EXPECT_LT(surface.GetType(), GeomAbs_BezierSurface);
    if (surface.GetType() != GeomAbs_Torus) continue;
    EXPECT_NEAR(surface.Torus().MajorRadius(), 4.5, 1e-9);
    EXPECT_NEAR(surface.Torus().MinorRadius(), 0.5, 1e-12);
    rings++;
  }
  EXPECT_EQ(rings, 2) << "halves";
}

// The builder follows a null pointer where the ball gets to the far border of a wall at a joint of its pieces.
// Its sides are flat, but stored as splines: where they had to get longer, the builder gets lost at their corners.
TEST(Blend, RoundsTheTopOfALoftThatHasGrown) {
  BRepOffsetAPI_ThruSections loft(true, true);
  for (const double at : {0., 2.}) {
    BRepBuilderAPI_MakePolygon outline({at, at, at}, {20 - at, at, at}, {20 - at, 10 - at, at}, {at, 10 - at, at},
                                       true);
    loft.AddWire(outline.Wire());
  }
  gp_Trsf up;
  up.SetTranslation({0, 0, 1});
  const TopoDS_Shape solid = MoveFaces(loft.Shape(), {FaceAt(loft.Shape(), 10, 5, 2)}, up).shape;
  const TopoDS_Shape round = Fillet(solid, {{{EdgeAt(solid, 10, 3, 3)}, 0.3}}).shape;
  EXPECT_TRUE(IsSolid(round, 366 - 14 * 0.09 * (std::tan(M_PI / 8) - M_PI / 8), 7, 1e-3));
}

TEST(Blend, RefusesRoundsThatAreTooWideForAWallInPieces) {
  const TopoDS_Shape halves = BRepAlgoAPI_Fuse(BRepPrimAPI_MakeBox({0, -15, 0}, {50, 0, 40}).Solid(),
                                               BRepPrimAPI_MakeBox({0, 0, 0}, {50, 15, 40}).Solid());
  const TopoDS_Shape tube = BRepAlgoAPI_Cut(halves, BRepPrimAPI_MakeBox({-1, -10, 1}, {51, 10, 39}).Solid());
  std::vector<TopoDS_Edge> around;
  for (const gp_Pnt& at : {gp_Pnt(0, 5, 40), {50, 5, 40}, {25, 15, 40}, {25, -15, 40}})
    around.push_back(EdgeAt(tube, at));
  for (const double radius : {1., 2.5}) EXPECT_THROW(Fillet(tube, {{around, radius}}), KernelFailure) << radius;
}

// Its underside, in halves here, begins where the edge ends, and its border runs on from that.
TEST(Blend, RoundsEndBesideAPinThatHangsOverTheirSide) {
  const auto half = [](const gp_Dir& from) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2({4, 10, 30}, gp::DZ(), from), 4, 10, M_PI).Solid();
  };
  const TopoDS_Shape pin = BRepAlgoAPI_Fuse(half(gp::DX()), half(-gp::DX()));
  const TopoDS_Shape body = OnlySolidOf(ToNormalForm(BRepAlgoAPI_Fuse(Block(7.92, 20, 30), pin)).shape);
  const TopoDS_Shape rounded = Fillet(body, {{{EdgeAt(body, 7.92, 3, 30), EdgeAt(body, 7.92, 17, 30)}, 1.2}}).shape;
  EXPECT_TRUE(IsValid(rounded));
  EXPECT_EQ(FaceCount(rounded), FaceCount(body) + 2);
}

// What stands below another volume has left its outline there, a little beside the edge.
// Files draw the borders of a nut's bevelled end roughly. A round makes them shorter, and what is left of them can lie
// farther from the faces than was measured along the whole.
TEST(Blend, RoundsShortenRoughBorders) {
  const gp_Ax2 middle({5, 5, 0}, gp::DZ());
  const TopoDS_Shape cone = ToNormalForm(BRepPrimAPI_MakeCone(middle, 9, 5.5, 7).Solid()).shape;
  const TopoDS_Shape rod = Boolean(BooleanKind::Intersection, Block(10, 10, 6), cone).shape;
  const FaceGraph graph(rod);
  for (const FaceGraph::Link& link : graph.Links()) {
    const BRepAdaptor_Curve curve(link.edge);
    if (curve.GetType() == GeomAbs_Line) continue;
    const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, 3);
    const Handle(TColStd_HArray1OfReal) places = new TColStd_HArray1OfReal(1, 3);
    for (int i = 0; i < 3; i++) {
      places->SetValue(i + 1, (curve.FirstParameter() * (2 - i) + curve.LastParameter() * i) / 2);
      points->SetValue(i + 1, curve.Value(places->Value(i + 1)));
    }
    GeomAPI_Interpolate rough(points, places, false, 1e-9);
    rough.Perform();
    BRep_Builder().UpdateEdge(link.edge, rough.Curve(), 1e-7);
    const double off = DeviationOf(link.edge);
    BRep_Builder().UpdateEdge(link.edge, off);
    for (TopoDS_Iterator end(link.edge); end.More(); end.Next())
      BRep_Builder().UpdateVertex(TopoDS::Vertex(end.Value()), off);
  }
  for (const double radius : {0.05, 0.1, 0.3}) {
    BRepFilletAPI_MakeFillet round(rod);
    round.Add(radius, EdgeAt(rod, 10, 10, 1));
    EXPECT_TRUE(Built(round, rod)) << radius;
  }
}

TEST(Blend, RoundsEndWhereAPlaneIsInPieces) {
  const TopoDS_Shape below = BRepPrimAPI_MakeBox({1, -10, -10}, {30, 12, 0}).Solid();
  const TopoDS_Shape both = GeneralFuse({Block(20, 20, 10), below}).shape;
  const TopoDS_Shape block = CellAt(both, {10, 10, 10}, TopAbs_SOLID);
  ASSERT_EQ(FaceCount(block), 7);
  const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 0, 0, 5)}, 3}}).shape;
  EXPECT_TRUE(IsValid(rounded));
  EXPECT_NEAR(Volume(rounded), 4000 - 90 * (1 - M_PI / 4), 0.01);
}

TEST(Blend, WhatFillsAnInnerCornerLeavesNoSeams) {
  const TopoDS_Shape corner =
      BRepAlgoAPI_Cut(Block(20, 20, 20), BRepPrimAPI_MakeBox({10, -1, 10}, {21, 21, 21}).Solid());
  const auto filled = FilletByWedge(corner, FaceGraph(corner), EdgeAt(corner, 10, 10, 10), 2);
  ASSERT_TRUE(filled);
  EXPECT_TRUE(IsSolid(filled->shape, 6000 + 20 * 4 * (1 - M_PI / 4), FaceCount(corner) + 1));
}

// The side runs on into that of the wall, but ends there as a face.
TEST(Blend, RoundsEndAtAWallThatStandsFlushWithTheirSide) {
  const TopoDS_Shape block = Block(60, 40, 10),
                     wall = BRepPrimAPI_MakeBox(gp_Pnt(30, 0, 0), gp_Pnt(50, 40, 30)).Solid();
  const TopoDS_Shape both = Boolean(BooleanKind::Union, block, wall, false).shape;
  const TopoDS_Shape solid = Fillet(both, {{{EdgeAt(both, 0, 0, 5)}, 5}}).shape;
  const TopoDS_Shape round = Fillet(solid, {{{EdgeAt(solid, 10, 0, 10)}, 2}}).shape;
  const double section = 4 * (1 - M_PI / 4), fromCorner = 2 * (10 - 3 * M_PI) / (3 * (4 - M_PI));
  EXPECT_TRUE(IsValid(round));
  EXPECT_NEAR(Volume(solid) - Volume(round), section * (25 + 35 + M_PI / 2 * (5 - fromCorner)), 1e-3);
}

// There the builder makes the borders of the inner round longer: an arc gets beyond the beginning of its circle, and on
// a leaning floor splines beyond their ends.
TEST(Blend, RoundsOfARibEndOnTheRoundAtItsFoot) {
  const TopoDS_Shape bore = Cylinder({0, 0, 2}, 11.5, 20);
  const TopoDS_Shape plain = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, 14, 12), bore).shape;
  BRepBuilderAPI_MakePolygon foot({9.8, -2, 1}, {12.74, -3.26, 1}, {12.74, 3.26, 1}, {9.8, 2, 1}, true);
  const TopoDS_Shape rib = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(foot.Wire()), gp_Vec(0, 0, 7.45)).Shape();
  const TopoDS_Shape sharp = Boolean(BooleanKind::Union, plain, rib).shape;
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({0, 0, 2}, gp::DY()), 0.05);
  for (const TopoDS_Shape& cup : {sharp, MoveFaces(sharp, {FaceAt(sharp, 0, 0, 2)}, lean).shape}) {
    const WorkOnce edit;  // the borders are known from one round to the next
    const TopoDS_Shape solid = Fillet(cup, {{{EdgeAt(cup, -11.5, 0, 2)}, 1}}).shape;
    std::vector<TopoDS_Edge> edges;
    for (const gp_Pnt& at : {gp_Pnt(9.8, 2, 5), {9.8, -2, 5}, {9.8, 0, 8.45}, {10.5, 2.3, 8.45}, {10.5, -2.3, 8.45}})
      edges.push_back(EdgeAt(solid, at));
    EXPECT_TRUE(IsValid(Fillet(solid, {{{edges[0]}, 0.8}}).shape));
    const TopoDS_Shape rounded = Fillet(solid, {{edges, 0.8}}).shape;
    EXPECT_TRUE(IsValid(rounded));
    EXPECT_EQ(FaceCount(rounded), FaceCount(solid) + 7);
  }
}

// Built along both pieces of the edge at once, it would leave a lip in the groove.
TEST(Blend, ARoundRunsOnOverAShallowGroove) {
  const TopoDS_Shape grooved =
      BRepAlgoAPI_Cut(Block(60, 20, 10), BRepPrimAPI_MakeBox({27, -1, 9.5}, {33, 21, 11}).Solid());
  const TopoDS_Shape round = Fillet(grooved, {{{EdgeAt(grooved, 10, 20, 10), EdgeAt(grooved, 50, 20, 10)}, 2}}).shape;
  const double aboveFloor = 1 - (M_PI - (1.5 * std::sqrt(1.75) + 4 * std::asin(0.75)) / 2);
  EXPECT_TRUE(IsSolid(round, 12000 - 60 - 60 * (4 - M_PI) + 6 * aboveFloor, 11, 1e-4));
}

TEST(Blend, ARoundEndsWithAnEdgeThatHardlyStandsOut) {
  const TopoDS_Shape bump = BRepPrimAPI_MakeBox(gp_Pnt(20, 10, 0), gp_Pnt(30, 20.5, 10)).Solid();
  const TopoDS_Shape solid = Boolean(BooleanKind::Union, Block(60, 20, 10), bump).shape;
  const TopoDS_Shape round = Fillet(solid, {{{EdgeAt(solid, 25, 20.5, 10)}, 1.2}}).shape;
  EXPECT_TRUE(IsValid(round));
  EXPECT_NEAR(Volume(solid) - Volume(round), 10 * 1.44 * (1 - M_PI / 4), 1e-6);
}

TEST(Blend, ABevelRunsOnOverAShallowGrooveOnly) {
  for (const auto& [depth, taken] : {std::pair(2., 8 * 0.5), {0.1, 16 * 0.5 + 4 * 0.9 * 0.9 / 2}}) {
    const TopoDS_Shape groove = BRepPrimAPI_MakeBox(gp_Pnt(-1, 8, 10 - depth), gp_Pnt(21, 12, 11)).Solid();
    const TopoDS_Shape solid = BRepAlgoAPI_Cut(Block(20, 20, 10), groove).Shape();
    const TopoDS_Shape bevelled = Chamfer(solid, {{{EdgeAt(solid, 20, 4, 10)}, 1}}).shape;
    EXPECT_TRUE(IsValid(bevelled));
    EXPECT_NEAR(Volume(bevelled), Volume(solid) - taken, 1e-6) << depth;
  }
}

// Beside a round corner the ball touches a leaning wall where that has gone over into the corner.
TEST(Blend, RoundsRunAroundCornersBetweenLeaningWalls) {
  BRepBuilderAPI_MakePolygon foot;
  for (const gp_Pnt& at : {gp_Pnt(0, 0, 0), {70, 0, 0}, {56, 60, 0}, {7, 60, 0}}) foot.Add(at);
  foot.Close();
  const TopoDS_Shape wedge = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(foot.Wire()), gp_Vec(0, -5, 25)).Shape();
  const TopoDS_Shape upright = Fillet(wedge, {{{EdgeAt(wedge, 0, -2.5, 12.5)}, 2.4}}).shape;
  for (const gp_Pnt& at : {gp_Pnt(35, 0, 0), gp_Pnt(35, -5, 25)})
    EXPECT_TRUE(IsValid(Fillet(upright, {{{EdgeAt(upright, at)}, 1.3}}).shape));
}

// On the rim of a hood whose opening has corners it crashes, or searches without end.
TEST(Blend, RefusesRoundsThatAreTooWideForARim) {
  const auto bar = [](double from, const std::vector<gp_Pnt>& half) {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& at : half) outline.Add({from, at.Y(), at.Z()});
    for (size_t i = half.size(); i-- > 0;) outline.Add({from, -half[i].Y(), half[i].Z()});
    outline.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(100, 0, 0)).Shape();
  };
  TopoDS_Shape hood = bar(0, {{0, 55, 0}, {0, 28, 10}, {0, 15, 36}});
  hood = Fillet(hood, {{{EdgeAt(hood, {50, 28, 10}), EdgeAt(hood, {50, -28, 10})}, 10}}).shape;
  hood = BRepAlgoAPI_Cut(hood, bar(-1, {{0, 49, -1}, {0, 26, 8}, {0, 14, 34}}));
  gp_Trsf lean;
  lean.SetRotation({{60, 0, 0}, gp::DY()}, -0.436);
  hood = BRepAlgoAPI_Cut(hood, BRepPrimAPI_MakeBox({60, -100, -100}, {200, 100, 100}).Solid().Moved(lean));
  hood = CellsOf(hood, TopAbs_SOLID)[0];
  EXPECT_THROW(Fillet(hood, {{{EdgeAt(hood, {49.3, 21.5, 23}), EdgeAt(hood, {49.3, -21.5, 23})}, 10}}), KernelFailure);
}

// A round of 3 along a free-form corner that is rounded at 3 has no width there; the builder would search for ever.
TEST(Blend, RefusesRoundsThatShrinkToAPointOnFreeForms) {
  const TopoDS_Shape block = Block(40, 30, 20);
  const TopoDS_Shape corner = Fillet(block, {{{EdgeAt(block, 40, 0, 10)}, 3}}).shape;
  const TopoDS_Shape free = BRepBuilderAPI_NurbsConvert(corner, true).Shape();
  for (const double radius : {3.0, 3.0002}) {
    EXPECT_THROW(Fillet(free, {{{EdgeAt(free, 20, 0, 20)}, radius}}), KernelFailure) << radius;
  }
  EXPECT_TRUE(IsSolid(Fillet(free, {{{EdgeAt(free, 20, 0, 20)}, 2}}).shape, Volume(corner) - 58.381, 10, 0.1));
  EXPECT_TRUE(IsValid(Fillet(corner, {{{EdgeAt(corner, 20, 0, 20)}, 3}}).shape)) << "a piece of a sphere";
}

// The builder would take the rib away with the side that it stands on.
TEST(Blend, RefusesRoundsAndBevelsBelowARib) {
  const TopoDS_Shape rib = BRepPrimAPI_MakeBox(gp_Pnt(20, -3, 0), gp_Pnt(22, 4, 8)).Shape();
  const TopoDS_Shape solid = Boolean(BooleanKind::Union, Block(23, 30, 10), rib).shape;
  const TopoDS_Edge edge = EdgeAt(solid, 23, 0, 5);
  EXPECT_THROW(Fillet(solid, {{{edge}, 4}}), KernelFailure);
  EXPECT_THROW(Chamfer(solid, {{{edge}, 4}}), KernelFailure);
  EXPECT_TRUE(IsValid(Fillet(solid, {{{edge}, 0.9}}).shape));
}

TEST(Blend, BuildsManyRibbonsGroupByGroup) {
  TopoDS_Shape plate = Block(80, 80, 10);
  std::vector<gp_Pnt> corners;
  for (const double x : {10, 30, 50, 70})
    for (const double y : {10, 30, 50, 70}) {
      const TopoDS_Shape pad = BRepPrimAPI_MakeBox(gp_Pnt(x - 4, y - 4, 10), gp_Pnt(x + 4, y + 4, 15)).Shape();
      plate = Boolean(BooleanKind::Union, plate, pad).shape;
      for (const double dx : {-4, 4})
        for (const double dy : {-4, 4}) corners.emplace_back(x + dx, y + dy, 12.5);
    }
  std::vector<FilletRibbon> ribbons;
  for (const gp_Pnt& at : corners) ribbons.push_back({{EdgeAt(plate, at.X(), at.Y(), at.Z())}, 1});
  const KernelResult round = Fillet(plate, ribbons);
  EXPECT_NEAR(Volume(plate) - Volume(round.shape), 64 * (1 - M_PI / 4) * 5, 0.001);
  for (const FilletRibbon& ribbon : ribbons) EXPECT_EQ(round.history->Generated(ribbon.edges[0]).Extent(), 1);
}

TEST(Blend, RoundsSeveralSolidsOfOneBody) {
  const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(40, -1, -1), gp_Pnt(60, 61, 41)).Shape();
  const TopoDS_Shape pair = Boolean(BooleanKind::Difference, Block(100, 60, 40), slot).shape;
  const KernelResult round = Fillet(pair, {{{EdgeAt(pair, 20, 0, 40), EdgeAt(pair, 80, 0, 40)}, 5}});
  EXPECT_TRUE(IsSolid(round.shape, 192000 - (1 - M_PI / 4) * 25 * 80, 14));
  EXPECT_EQ(round.history->Generated(EdgeAt(pair, 20, 0, 40)).Extent(), 1);
  EXPECT_EQ(round.history->Generated(EdgeAt(pair, 80, 0, 40)).Extent(), 1);
}

TEST(Blend, LeavesSkinsBesideASolidAlone) {
  const TopoDS_Shape block = Block(100, 60, 40),
                     skin = FaceAt(BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 60), gp_Pnt(10, 10, 70)).Shape(), 5, 5, 70);
  const TopoDS_Shape both = CompoundOf({block, skin});
  for (const KernelResult& done :
       {Fillet(both, {{{EdgeAt(block, 50, 0, 40)}, 5}}), Chamfer(both, {{{EdgeAt(block, 50, 0, 40)}, 5}})}) {
    EXPECT_EQ(FaceCount(done.shape), 8);
    EXPECT_TRUE(FaceAt(done.shape, 5, 5, 70).IsSame(skin));
  }
}

// No sliver is left of the face between them.
TEST(Blend, TwoRoundsMakeARoundEnd) {
  const TopoDS_Shape plate = Block(60, 40, 8);
  const TopoDS_Edge edges[] = {EdgeAt(plate, 60, 0, 4), EdgeAt(plate, 60, 40, 4)};
  const KernelResult round = Fillet(plate, {{{edges[0]}, 20}, {{edges[1]}, 20}});
  EXPECT_TRUE(IsSolid(round.shape, (40 * 40 + M_PI * 200) * 8, 7, 1e-6));
  for (const TopoDS_Edge& edge : edges) EXPECT_EQ(round.history->Generated(edge).Extent(), 1);
  std::vector<FilletRibbon> all;
  for (const double x : {0, 60})
    for (const double y : {0, 40}) all.push_back({{EdgeAt(plate, x, y, 4)}, 20});
  const TopoDS_Shape oblong = Fillet(plate, all).shape;
  EXPECT_NEAR(Volume(oblong), (20 * 40 + M_PI * 400) * 8, 1e-6);
  for (const TopoDS_Shape& face : CellsOf(oblong, TopAbs_FACE)) EXPECT_GT(MeasureArea(face).amount, 1);
}

// The builder makes one border of the outline and a pit that reaches it in a corner, and no one could walk around that.
TEST(Blend, RoundsBesideAPitThatReachesTheOutline) {
  const auto outlineOf = [](const std::vector<gp_Pnt>& corners) {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& corner : corners) outline.Add(corner);
    outline.Close();
    return outline.Wire();
  };
  const TopoDS_Wire notched =
      outlineOf({{0, 0, 0}, {40, 0, 0}, {40, 40, 0}, {0, 40, 0}, {0, 30, 0}, {20, 20, 0}, {0, 10, 0}});
  BRepOffsetAPI_ThruSections pit(true, true);
  pit.AddWire(outlineOf({{20, 20, 10}, {21, 15, 10}, {38, 2, 10}, {38, 38, 10}, {21, 25, 10}}));
  pit.AddWire(outlineOf({{24, 20, 5}, {25, 17, 5}, {36, 4, 5}, {36, 36, 5}, {25, 23, 5}}));
  const TopoDS_Shape block = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(notched).Face(), gp_Vec(0, 0, 10));
  const TopoDS_Shape solid = OnlySolidOf(BRepAlgoAPI_Cut(block, pit.Shape()));
  const FilletRibbon outer{{EdgeAt(solid, 40, 40, 5)}, 3}, inner{{EdgeAt(solid, 37, 37, 7.5)}, 1};
  const double volume = Volume(Fillet(solid, {outer}).shape) + Volume(Fillet(solid, {inner}).shape) - Volume(solid);
  EXPECT_TRUE(IsSolid(Fillet(solid, {outer, inner}).shape, volume, FaceCount(solid) + 2));
}

TEST(Blend, DoesNotRunThroughAThinWall) {
  const TopoDS_Shape block = Block(100, 60, 40);
  for (const double bottom : {-1.0, 1.0}) {  // a tray upside down, and a closed cavity
    const TopoDS_Shape inside = BRepPrimAPI_MakeBox(gp_Pnt(1, 1, bottom), gp_Pnt(99, 59, 39)).Shape();
    const TopoDS_Shape hollow = Boolean(BooleanKind::Difference, block, inside).shape;
    const TopoDS_Edge edge = EdgeAt(hollow, 50, 0, 40);
    EXPECT_NEAR(Volume(hollow) - Volume(Fillet(hollow, {{{edge}, 3}}).shape), (1 - M_PI / 4) * 900, 0.01);
    EXPECT_THROW(Fillet(hollow, {{{edge}, 4}}), KernelFailure);
  }
}

// On a body with many faces only those around the edges take part.
TEST(Blend, LeavesTheRestOfALargePlateAlone) {
  TopoDS_Shape plate = Block(100, 100, 10);
  for (int x = 10; x < 100; x += 20)
    for (int y = 10; y < 100; y += 20)
      plate = Boolean(BooleanKind::Difference, plate, Cylinder({double(x), double(y), -1}, 3, 12)).shape;
  const double volume = Volume(plate);
  const KernelResult round = Fillet(plate, {{{EdgeAt(plate, 100, 0, 5)}, 5}});
  EXPECT_NEAR(volume - Volume(round.shape), (1 - M_PI / 4) * 250, 0.001);
  EXPECT_EQ(FaceCount(round.shape), FaceCount(plate) + 1);
  EXPECT_TRUE(IsValid(round.shape));
  EXPECT_EQ(round.history->Generated(EdgeAt(plate, 100, 0, 5)).Extent(), 1);
  EXPECT_EQ(round.history->Modified(FaceAt(plate, 50, 20, 10)).Extent(), 1);
  EXPECT_TRUE(FaceAt(plate, 7, 10, 5).IsSame(FaceAt(round.shape, 7, 10, 5)));

  const KernelResult bevel = Chamfer(plate, {{{EdgeAt(plate, 100, 0, 5)}, 2, 4, 0, {FaceAt(plate, 50, 0, 5)}}});
  EXPECT_NEAR(volume - Volume(bevel.shape), 40, 0.001);
  EXPECT_NEAR(MeasureArea(FaceAt(bevel.shape, 50, 0, 5)).amount, 980, 0.001);
  // Nothing as wide as this fits.
  EXPECT_THROW(Fillet(plate, {{{EdgeAt(plate, 100, 0, 5)}, 1000}}), KernelFailure);
}

// A moulded plate leans by a degree above its parting line and below it, where its corners bend.
TEST(Blend, RoundsAndBevelsRunOnOverAPartingLine) {
  BRepOffsetAPI_ThruSections loft(true, true);
  for (const double z : {0., 5., 10.}) {
    const double in = std::abs(z - 5) * std::tan(M_PI / 180);
    BRepBuilderAPI_MakePolygon ring({in, in, z}, {40 - in, in, z}, {40 - in, 30 - in, z}, {in, 30 - in, z}, true);
    loft.AddWire(ring.Wire());
  }
  const TopoDS_Shape plate = WithoutFlatSplines(loft.Shape()).shape;
  ASSERT_EQ(FaceCount(plate), 10);
  const TopoDS_Edge upper = EdgeAt(plate, 0, 0, 7.5), lower = EdgeAt(plate, 0, 0, 2.5);
  for (const double size : {0.1, 0.25, 2.})
    for (const std::vector<TopoDS_Edge>& picked : {std::vector{upper}, std::vector{lower}, std::vector{upper, lower}}) {
      const double section = size * size, within = 0.03 * 10 * section;
      EXPECT_TRUE(
          IsSolid(Fillet(plate, {{picked, size}}).shape, Volume(plate) - (1 - M_PI / 4) * 10 * section, 12, within));
      EXPECT_TRUE(IsSolid(Chamfer(plate, {{picked, size}}).shape, Volume(plate) - 5 * section, 12, within));
    }
}

// It gives up where the sides lean above the parting line only, or makes free forms that nobody takes for rounds.
TEST(Blend, RoundsOverAPartingLineStayCylinders) {
  for (const double lean : {0., 0.07}) {  // of the second side
    const double x = 15 * std::tan(0.07), y = 15 * std::tan(lean);
    BRepOffsetAPI_ThruSections upper(true, true);
    upper.AddWire(BRepBuilderAPI_MakePolygon({0, 0, 25}, {100, 0, 25}, {100, 60, 25}, {0, 60, 25}, true));
    upper.AddWire(BRepBuilderAPI_MakePolygon({0, y, 40}, {100 - x, y, 40}, {100 - x, 60, 40}, {0, 60, 40}, true));
    const TopoDS_Shape plate =
        Boolean(BooleanKind::Union, Block(100, 60, 25), WithoutFlatSplines(upper.Shape()).shape).shape;
    const TopoDS_Shape round = Fillet(plate, {{{EdgeAt(plate, 100, 0, 12)}, 5}}).shape;
    EXPECT_TRUE(IsSolid(round, Volume(plate) - 25 * (1 - M_PI / 4) * 40, FaceCount(plate) + 2, 1)) << lean;
    for (const gp_Pnt& on : {gp_Pnt(98.5, 1.5, 12), gp_Pnt(98, 2, 32)})
      EXPECT_NEAR(FormOf(FaceAt(round, on)).radius, 5, 1e-6) << lean;
  }
}

// The builder gives up on the inner corner and forgets its contours.
TEST(Blend, ARefusalIsAnAnswer) {
  const TopoDS_Shape notch = BRepPrimAPI_MakeBox(gp_Pnt(60, -1, 20), gp_Pnt(101, 61, 41)).Solid();
  const TopoDS_Shape bracket = Boolean(BooleanKind::Difference, Block(100, 60, 40), notch).shape;
  const std::vector<TopoDS_Edge> edges = {EdgeAt(bracket, 60, 30, 20), EdgeAt(bracket, 50, 0, 0),
                                          EdgeAt(bracket, 60, 0, 30), EdgeAt(bracket, 60, 60, 30)};
  EXPECT_THROW(Fillet(bracket, {{edges, 3}}), KernelFailure);

  // What the builder makes of the first round has a border that cannot go on.
  const TopoDS_Shape rib = BRepPrimAPI_MakeBox(gp_Pnt(12, 19, 7), gp_Pnt(21, 32, 10)).Shape();
  const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(23, 7, 15), gp::DY()), 2, 50).Shape();
  const TopoDS_Shape ribbed = ToSolid(BRepAlgoAPI_Cut(BRepAlgoAPI_Fuse(Block(40, 30, 20), rib), hole).Shape()).shape;
  EXPECT_THROW(Fillet(ribbed, {{{EdgeAt(ribbed, 25, 30, 15)}, 5}, {{EdgeAt(ribbed, 21, 32, 8.5)}, 5}}), KernelFailure);
}

// Where the top bends a little, the sides become free forms on the way to a round, and some of these were fatal.
TEST(Blend, TheRimOfAnUnevenTopIsRoundedOrRefused) {
  BRepBuilderAPI_MakePolygon section({0, 0, 0}, {21.5, 0, 0}, {21.5, 0, 18.051}, {15, 0, 17.945});
  for (const gp_Pnt& corner : {gp_Pnt(6.5, 0, 18.435), gp_Pnt(0, 0, 18.699)}) section.Add(corner);
  section.Close();
  const TopoDS_Shape plate =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(section.Wire()).Face(), gp_Vec(0, 37, 0)).Shape();
  std::vector<TopoDS_Edge> rim;
  for (const double y : {0, 37})
    for (const double x : {3, 10, 18}) rim.push_back(EdgeAt(plate, x, y, 18.3));
  rim.insert(rim.end(), {EdgeAt(plate, 0, 18, 18.699), EdgeAt(plate, 21.5, 18, 18.051)});
  const auto round = OrNone([&] { return std::optional(Fillet(plate, {{rim, 0.8}})); });
  EXPECT_TRUE(!round || IsSolid(round->shape, Volume(plate) - 0.64 * (1 - M_PI / 4) * 117, 16, 2));
}

// A chain that the builder gives up on, or whose gap it would cover with a vertex of radius 10: a round of equal size
// ends there, or the edges beside the end are long.
TEST(Blend, RoundsMeetOnABossInACorner) {
  const TopoDS_Shape wall = Boolean(BooleanKind::Union, Block(100, 60, 10), Block(12, 60, 70)).shape;
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp_Ax2({14, 30, 10}, gp::DZ()), 14, 10, 40).Solid();
  for (const TopoDS_Shape& part : {cone, Cylinder({18, 30, 10}, 12, 40)}) {
    const TopoDS_Shape boss = Boolean(BooleanKind::Union, wall, part).shape;
    const TopoDS_Shape round = Fillet(boss, {{{EdgeAt(boss, {12, 30, 50})}, 2}}).shape;
    for (const gp_Pnt& at : {gp_Pnt(12, 18.9, 30), gp_Pnt(30, 30, 50)}) {
      const auto taken = [&](double radius) {
        const TopoDS_Shape both = Fillet(round, {{{EdgeAt(round, at)}, radius}}).shape;
        EXPECT_TRUE(IsValid(both));
        return Volume(both);
      };
      EXPECT_NEAR(taken(2), (taken(1.99) + taken(2.01)) / 2, 0.01);
    }
  }
}

// Two faces that continue each other were so before.
TEST(Blend, LeavesFacesApartThatWereApart) {
  const auto quarter = [](const gp_Dir& from) {
    return TopoDS_Shape(BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 0}, gp::DZ(), from), 20, 10, M_PI / 2).Solid());
  };
  const TopoDS_Shape half = OnlySolidOf(BRepAlgoAPI_Fuse(quarter(gp::DX()), quarter(gp::DY())).Shape());
  const int faces = FaceCount(half);
  EXPECT_FALSE(FaceAt(half, 14, 14, 5).IsSame(FaceAt(half, -14, 14, 5)));
  EXPECT_EQ(FaceCount(Fillet(half, {{{EdgeAt(half, 20, 0, 5)}, 1}}).shape), faces + 1);
}

// The prism of the chamfer is 1250; 90 of it are missing already.
TEST(Blend, ChamfersRunIntoPockets) {
  const TopoDS_Shape pocket = BRepPrimAPI_MakeBox(gp_Pnt(40, 2, 30), gp_Pnt(60, 10, 41)).Solid();
  const TopoDS_Shape block = Boolean(BooleanKind::Difference, Block(100, 60, 40), pocket).shape;
  const TopoDS_Edge edge = EdgeAt(block, 50, 0, 40);
  const KernelResult bevel = Chamfer(block, {{{edge}, 5}});
  EXPECT_TRUE(IsSolid(bevel.shape, 240000 - 1600 - 1250 + 90, 12));
  ASSERT_EQ(bevel.history->Generated(edge).Extent(), 1);
  EXPECT_TRUE(bevel.history->Generated(edge).First().IsSame(FaceAt(bevel.shape, 10, 2.5, 37.5)));
  const KernelResult uneven = Chamfer(block, {{{edge}, 4, 0, M_PI / 3, {FaceAt(block, 50, 30, 40)}}});
  EXPECT_NEAR(Volume(uneven.shape), 238400 - 800 * std::sqrt(3) + 20 * 2 * std::sqrt(3), 0.01);
}

// Either half of a hole's wall stands for all of it, wherever the chamfer begins.
TEST(Blend, ChamfersAreMeasuredOnWholeWalls) {
  const TopoDS_Shape hole = Cylinder({30, 20, -1}, 7, 50);
  const TopoDS_Shape plate = Boolean(BooleanKind::Difference, Block(60, 40, 20), hole).shape;
  for (const double edge : {13., 27.})
    for (const double wall : {13., 27.}) {
      const KernelResult bevel =
          Chamfer(plate, {{{EdgeAt(plate, 30, edge, 20)}, 1, 2, 0, {FaceAt(plate, 30, wall, 10)}}});
      EXPECT_NEAR(Volume(plate) - Volume(bevel.shape), M_PI * (7 * 2 + 4. / 3), 1e-3);
    }
}

// On the rim of a pocket and down into it.
// Also where the angle is so small that the kernel's builder takes more from one side, or gives up.
TEST(Blend, ChamfersAreAsWideOnBothSidesOfARod) {
  for (const auto& [radius, angle, width] :
       {std::tuple(20., 0.6, 2.), std::tuple(40., 0.3, 0.4), std::tuple(20., -0.6, 2.)}) {
    const double end = radius - 10 * std::tan(angle);
    const TopoDS_Shape tip = BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(0, 0, 30), gp::DZ()), radius, end, 10).Solid();
    const TopoDS_Shape rod = Join({Cylinder({0, 0, 0}, radius, 30), tip}).shape;
    const TopoDS_Edge edges[] = {EdgeAt(rod, 0, radius, 30), EdgeAt(rod, 0, -radius, 30)};
    const double section = width * width * std::sin(angle) / 2, middle = radius - width * std::sin(angle) / 3;
    for (const std::vector<TopoDS_Edge>& picked : {std::vector{edges[0]}, std::vector{edges[0], edges[1]}}) {
      const KernelResult bevelled = Chamfer(rod, {{picked, width}});
      EXPECT_TRUE(IsSolid(bevelled.shape, Volume(rod) - 2 * M_PI * middle * section, 8, 1e-3))
          << radius << " " << angle;
      for (const TopoDS_Shape& bevel : bevelled.history->Generated(edges[0]))
        EXPECT_EQ(FormOf(TopoDS::Face(bevel)).kind, SurfaceKind::Cone);
    }
  }
}

// As if it had been bevelled first, and grooved then. What stands in a groove keeps its edges.
TEST(Blend, ChamfersRunAroundAGroovedShaft) {
  const double radius = 10, width = 1.5, depth = 2;
  const auto shaft = [&](double lean) {
    const TopoDS_Shape straight = Cylinder({0, 0, 0}, radius, 20);
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({0, 0, 20}, gp::DX()), lean);
    return MoveFaces(straight, {FaceAt(straight, 0, 0, 20)}, turn).shape;
  };
  const auto grooved = [&](TopoDS_Shape solid, bool withPin) {
    for (const int quarter : {0, 1, 2, 3}) {
      const gp_Ax2 at(gp_Pnt(radius - depth, 0, -5), gp::DZ(), gp_Dir(1, -1, 0));
      const gp_Ax1 turn(gp::Origin(), gp::DZ());
      const TopoDS_Shape groove = BRepPrimAPI_MakeBox(at.Rotated(turn, quarter * M_PI / 2), 6, 6, 30).Solid();
      solid = Boolean(BooleanKind::Difference, solid, groove).shape;
    }
    const TopoDS_Shape pin = BRepPrimAPI_MakeBox(gp_Pnt(0, radius - depth - 1, 0), gp_Pnt(0.2, radius - 1, 21)).Solid();
    return withPin ? Boolean(BooleanKind::Union, solid, pin).shape : solid;
  };
  const auto rimOf = [](const TopoDS_Shape& solid) {
    std::vector<TopoDS_Edge> arcs;
    for (const TopoDS_Shape& edge : CellsOf(solid, TopAbs_EDGE))
      if (MiddlePoint(TopoDS::Edge(edge)).Z() > 15 && FormOf(TopoDS::Edge(edge)).kind != CurveKind::Line)
        arcs.push_back(TopoDS::Edge(edge));
    return arcs;
  };
  for (const auto& [lean, withPin] : {std::pair(0., false), {0.05, false}, {0., true}}) {
    const TopoDS_Shape whole = shaft(lean), solid = grooved(whole, withPin);
    const double wanted = Volume(grooved(Chamfer(whole, {{rimOf(whole), width}}).shape, withPin));
    const KernelResult bevelled = Chamfer(solid, {{rimOf(solid), width}});
    EXPECT_NEAR(Volume(bevelled.shape), wanted, 5e-3) << lean << " " << withPin;
    EXPECT_TRUE(IsValid(bevelled.shape));
    for (const TopoDS_Edge& arc : rimOf(solid)) EXPECT_FALSE(bevelled.history->Generated(arc).IsEmpty());
    if (lean != 0 || withPin) continue;
    const double one = Volume(Chamfer(solid, {{{rimOf(solid)[0]}, width}}).shape);
    EXPECT_NEAR(Volume(solid) - one, (Volume(solid) - wanted) / 4, 5e-3);
  }
}

TEST(Blend, BevelsOfAShaftSpareItsFlats) {
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Pnt(-8, -20, -1), gp_Pnt(8, 20, 21)).Solid();
  const TopoDS_Shape rod = Cylinder({0, 0, 0}, 10, 20);
  const auto flattened = [&](const TopoDS_Shape& solid) {
    return Boolean(BooleanKind::Intersection, solid, box).shape;
  };
  const auto bevelled = [](const TopoDS_Shape& solid) {
    return Chamfer(solid, {{{EdgeAt(solid, 0, 10, 20), EdgeAt(solid, 0, -10, 20)}, 1}}).shape;
  };
  EXPECT_NEAR(Volume(bevelled(flattened(rod))), Volume(flattened(bevelled(rod))), 1e-3);
}

// Around a flat on a shaft, from its sides over small rounds to its square ends: the kernel's builder gives up there.
TEST(Blend, ChamfersFollowAnAngleThatChanges) {
  const double radius = 20, flat = 17, width = 0.2, small = 0.3;
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Pnt(flat, -30, 10), gp_Pnt(30, 30, 20)).Solid();
  const TopoDS_Shape tool = Fillet(box, {{{EdgeAt(box, flat, 0, 10), EdgeAt(box, flat, 0, 20)}, small}}).shape;
  const TopoDS_Shape shaft = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, radius, 30), tool).shape;
  const double angle = std::acos(flat / radius), sides = 2 * 10 * std::sin(angle), ends = 4 * radius * angle;
  const TopoDS_Edge edge = EdgeAt(shaft, flat, radius * std::sin(angle), 15);
  EXPECT_TRUE(IsSolid(Chamfer(shaft, {{{edge}, width}}).shape, Volume(shaft) - (sides + ends) * width * width / 2, 23,
                      0.02 * (sides + ends) * width * width / 2));
}

// Around a corner that is rounded at 5 the bevel is a cone. It ends in its tip where the bevel is as wide, and a wider
// one meets itself in a mitre. The builder refuses these, and takes too little where the round is a free form.
TEST(Blend, ChamfersRunAroundRoundCorners) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const std::vector<TopoDS_Edge> upright{EdgeAt(block, 0, 0, 20), EdgeAt(block, 100, 0, 20), EdgeAt(block, 0, 60, 20),
                                         EdgeAt(block, 100, 60, 20)};
  const double radius = 5;
  const TopoDS_Shape round = Fillet(block, {{upright, radius}}).shape,
                     free = ToNormalForm(BRepBuilderAPI_NurbsConvert(round, true).Shape()).shape,
                     open = Fillet(block, {{{upright.begin(), upright.end() - 1}, radius}}).shape;
  struct Row {
    TopoDS_Shape solid;
    double width, depth;
    int faces = 18, corners = 4;  // the latter are round
  };
  for (const auto& [solid, width, depth, faces, corners] : {Row{round, 4, 4},
                                                            {round, 4.9, 4.9},
                                                            {round, 5, 5},
                                                            {round, 8, 8},
                                                            {round, 8, 3},
                                                            {round, 3, 8},
                                                            {free, 1, 1},
                                                            {free, 8, 8},
                                                            {open, 8, 8, 16, 3},
                                                            {open, 8, 3, 16, 3}}) {
    const auto inset = [&, corners = corners](double by) {  // what is left of the top's outline
      return (100 - 2 * by) * (60 - 2 * by) - (4 - M_PI) / 4 * corners * std::pow(std::max(radius - by, 0.), 2);
    };
    double taken = 0;
    constexpr int Steps = 8000;
    for (int i = 0; i < Steps; i++) taken += (inset(0) - inset((i + 0.5) * width / Steps)) * depth / Steps;
    std::vector<ChamferRibbon> ribbons;  // each runs around all the corners
    for (const TopoDS_Edge& edge : {EdgeAt(solid, 50, 0, 40), EdgeAt(solid, 0, 30, 40)})
      ribbons.push_back({{edge}, width, depth, 0, {FaceAt(solid, 50, 30, 40)}});
    const KernelResult bevelled = Chamfer(solid, ribbons);
    EXPECT_TRUE(IsSolid(bevelled.shape, Volume(solid) - taken, faces, 0.05)) << width << " " << depth;
  }
  EXPECT_THROW(Chamfer(round, {{{EdgeAt(round, 50, 0, 40)}, 1}, {{EdgeAt(round, 0, 30, 40)}, 2}}), KernelFailure);
}

// Below a wall at the end of its edge a bevel opens more of that, which stays one face; an older bevel that it runs on
// into stays a face of its own.
TEST(Blend, BevelsLeaveTheFacesAtTheirEndsWhole) {
  const double width = 2;
  const auto withBox = [](const TopoDS_Shape& solid, const gp_Pnt& from, const gp_Pnt& to) {
    return Boolean(BooleanKind::Union, solid, BRepPrimAPI_MakeBox(from, to).Solid()).shape;
  };
  const TopoDS_Shape block = Block(30, 20, 10), older = Chamfer(block, {{{EdgeAt(block, 15, 0, 10)}, width}}).shape;
  const TopoDS_Shape step = withBox(block, {20, 0, 5}, {30, 20, 15}), filled = withBox(older, {0, 0, 5}, {20, 5, 10});
  for (const auto& [solid, faces] : {std::pair(step, 9), {filled, 8}}) {
    const auto bevelled = BevelAlong(solid, FaceGraph(solid), {{EdgeAt(solid, 10, 0, 10)}, width});
    ASSERT_TRUE(bevelled);
    EXPECT_TRUE(IsSolid(bevelled->shape, Volume(solid) - 20 * width * width / 2, faces));
  }
}

TEST(Blend, BevelsAroundAnInnerCornerAreConesThere) {
  const double radius = 3, width = 2;
  const TopoDS_Shape corner = BRepPrimAPI_MakeBox(gp_Pnt(20, 20, -1), gp_Pnt(50, 50, 11)).Solid();
  const TopoDS_Shape angle = Boolean(BooleanKind::Difference, Block(40, 40, 10), corner).shape;
  const TopoDS_Shape round = Fillet(angle, {{{EdgeAt(angle, 20, 20, 5)}, radius}}).shape;
  const auto bevelled = BevelAlong(round, FaceGraph(round), {{EdgeAt(round, 30, 20, 10)}, width});
  ASSERT_TRUE(bevelled);
  const double way = 2 * (20 - radius) + M_PI / 2 * (radius + width / 3);
  EXPECT_TRUE(IsSolid(bevelled->shape, Volume(round) - way * width * width / 2, 12, 1e-3));
  for (const TopoDS_Shape& face : CellsOf(bevelled->shape, TopAbs_FACE))
    EXPECT_LE(BRepAdaptor_Surface(TopoDS::Face(face)).GetType(), GeomAbs_Cone);
}

TEST(Blend, ChamfersThatWouldTakeAWholeSideAreRefused) {
  const TopoDS_Shape strip = Block(30, 12, 0.3);
  EXPECT_THROW(Chamfer(strip, {{{EdgeAt(strip, 0, 6, 0.3)}, 1.2}}), KernelFailure);
}

// An edit remembers which bevels were refused.
TEST(Blend, ARefusedBevelIsBuiltOnceThereIsRoomForIt) {
  const WorkOnce edit;
  const auto isBuilt = [](double bottom) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, bottom), gp_Pnt(30, 12, 10)).Solid();
    return BevelAlong(block, FaceGraph(block), {{EdgeAt(block, 0, 6, 10)}, 1.2}).has_value();
  };
  EXPECT_FALSE(isBuilt(9.7));
  EXPECT_FALSE(isBuilt(9.7));
  EXPECT_TRUE(isBuilt(0));
}

// Above an arc of that radius the bevel is a cone up to its tip. In files its ends may point a little off.
TEST(Blend, BevelsAsWideAsTheirCornerIsRoundMayRunOnRoughly) {
  constexpr double RADIUS = 3, OFF = 3e-6;
  const double way = RADIUS * (1 - std::sqrt(0.5)) + OFF;
  const gp_Pnt corners[] = {{0, 0, 0}, {30, 0, 0}, {30, 17, 0}, {27, 20, 0}, {0, 20, 0}};
  BRepBuilderAPI_MakeWire outline;
  for (const int i : {0, 1, 2, 3, 4})
    outline.Add(i == 2 ? BRepBuilderAPI_MakeEdge(
                             GC_MakeArcOfCircle(corners[2], gp_Pnt(30 - way, 20 - way, 0), corners[3]).Value())
                       : BRepBuilderAPI_MakeEdge(corners[i], corners[(i + 1) % 5]));
  const TopoDS_Shape pin = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 15));
  const auto bevelled = BevelAlong(pin, FaceGraph(pin), {{EdgeAt(pin, 30, 8, 15)}, RADIUS});
  ASSERT_TRUE(bevelled);
  const double taken = (17 + 27) * RADIUS * RADIUS / 2 + M_PI * std::pow(RADIUS, 3) / 6;
  EXPECT_TRUE(IsSolid(bevelled->shape, Volume(pin) - taken, 10, 0.01));
}

// Also where the top leans: its corner is no true arc then.
TEST(Blend, BevelsAsWideAsTheirCornerIsRoundFollowASlope) {
  constexpr double RADIUS = 3;
  const TopoDS_Shape block = Block(30, 20, 15);
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, 30, 20, 7)}, RADIUS}}).shape;
  for (const gp_Dir& axis : {gp::DX(), gp::DY(), gp_Dir(1, 1, 0)}) {
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({15, 10, 15}, axis), 0.05);
    const TopoDS_Shape leaning = MoveFaces(round, {FaceAt(round, 15, 10, 15)}, turn).shape;
    const TopoDS_Edge edge = EdgeAt(leaning, gp_Pnt(30, 10, 15).Transformed(turn));
    const double taken = (17 + 27) * RADIUS * RADIUS / 2 + M_PI * std::pow(RADIUS, 3) / 6;
    const KernelResult bevelled = Chamfer(leaning, {{{edge}, RADIUS}});
    EXPECT_TRUE(IsSolid(bevelled.shape, Volume(leaning) - taken, 10, 0.01));
  }
}

TEST(Blend, ChamfersWhoseLengthWasRoundedReachTheCorner) {
  const TopoDS_Shape block = Block(10, 20, 30);
  EXPECT_TRUE(IsSolid(Chamfer(block, {{{EdgeAt(block, 0, 0, 15)}, 9.9999995}}).shape, 4500, 6, 1e-6));
}

// The builder crashed where the corner of a slot lies on the border of the new face.
TEST(Blend, EndsJustAboveASlot) {
  const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(35, 10, -1), gp_Pnt(41, 20, 15)).Shape();
  const TopoDS_Shape slotted = Boolean(BooleanKind::Difference, Block(40, 30, 20), slot).shape;
  const TopoDS_Edge edge = EdgeAt(slotted, 40, 15, 20);
  EXPECT_TRUE(IsSolid(Fillet(slotted, {{{edge}, 5}}).shape, Volume(slotted) - (1 - M_PI / 4) * 750, 12, 1e-6));
  EXPECT_TRUE(IsSolid(Chamfer(slotted, {{{edge}, 5}}).shape, Volume(slotted) - 375, 12, 1e-6));
}

// A blind bore has parted one edge of a bevelled rim: the bevel goes on behind it, and meets those of the other edges.
TEST(Blend, BevelsRunAroundARimThatABoreHasParted) {
  const TopoDS_Shape block = Block(40, 30, 12),
                     bore = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(38.8, 12, 10), gp::DZ()), 1.3, 9).Solid();
  const std::vector<TopoDS_Edge> rim = {EdgeAt(block, 20, 0, 12), EdgeAt(block, 40, 15, 12), EdgeAt(block, 20, 30, 12),
                                        EdgeAt(block, 0, 15, 12)};
  const TopoDS_Shape wanted = Boolean(BooleanKind::Difference, Chamfer(block, {{rim, 2.2}}).shape, bore).shape;
  const TopoDS_Shape bored = ToSolid(Boolean(BooleanKind::Difference, block, bore).shape).shape;
  const std::vector<TopoDS_Edge> parted = {EdgeAt(bored, 20, 0, 12), EdgeAt(bored, 40, 5, 12),
                                           EdgeAt(bored, 40, 20, 12), EdgeAt(bored, 20, 30, 12),
                                           EdgeAt(bored, 0, 15, 12)};
  EXPECT_TRUE(IsSolid(Chamfer(bored, {{parted, 2.2}}).shape, Volume(wanted), FaceCount(wanted), 1e-3));
}

// The borders of both bevels lie on one circle.
TEST(Blend, BevelsTheRimsOfWindowsAlongOneArc) {
  const auto window = [](double from, double to, double radius, const std::vector<gp_Pnt>& uprights) {
    const TopoDS_Shape disc = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, -1}, gp::DZ()), 30, 20).Solid();
    const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Pnt(12, from, -1), gp_Pnt(40, to, 19)).Solid();
    const TopoDS_Shape solid = BRepAlgoAPI_Common(box, disc);
    BRepFilletAPI_MakeFillet rounds(solid);
    for (const gp_Pnt& upright : uprights) rounds.Add(radius, EdgeAt(solid, upright));
    return rounds.Shape();
  };
  const TopoDS_Shape upper = window(6.5, 19, 2, {{12, 6.5, 9}, {12, 19, 9}, {23.2, 19, 9}}),
                     lower = window(-9, 3.5, 3, {{12, -9, 9}, {12, 3.5, 9}, {28.6, -9, 9}, {29.8, 3.5, 9}}),
                     plate = BRepPrimAPI_MakeBox(gp_Pnt(0, -40, 0), gp_Pnt(40, 40, 6)).Solid(),
                     pierced = BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(plate, upper), lower);
  BRepFilletAPI_MakeChamfer first(pierced);
  first.Add(1, EdgeAt(pierced, 20, -9, 6));
  const TopoDS_Shape solid = ToNormalForm(first.Shape()).shape;
  const double y = 12;
  const TopoDS_Shape both = Chamfer(solid, {{{EdgeAt(solid, std::sqrt(900 - y * y), y, 6)}, 1}}).shape;
  EXPECT_TRUE(IsValid(both));
  EXPECT_EQ(FaceCount(both), FaceCount(solid) + 7);
}

// The builder filled what opens within the strip, and a notch that parts the edge.
TEST(Blend, BevelsKeepWhatIsCutIntoTheirStrip) {
  for (const double front : {0.8, 0., -0.8}) {
    SCOPED_TRACE(front);
    const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(20, front, 15), gp_Pnt(32, front + 3, 30)).Shape(),
                       block = Block(60, 35, 20), solid = Boolean(BooleanKind::Difference, block, slot).shape;
    const TopoDS_Shape bevelled = Chamfer(block, {{{EdgeAt(block, 30, 0, 20)}, 6}}).shape;
    const std::vector<TopoDS_Edge> pieces = front > 0 ? std::vector{EdgeAt(solid, 30, 0, 20)}
                                                      : std::vector{EdgeAt(solid, 10, 0, 20), EdgeAt(solid, 50, 0, 20)};
    EXPECT_TRUE(IsSolid(Chamfer(solid, {{pieces, 6}}).shape,
                        Volume(Boolean(BooleanKind::Difference, bevelled, slot).shape), 11, 1e-6));
  }
}

// A wall that ends in a half circle: nothing is left of its rim.
TEST(Blend, RoundsRimsAsAWhole) {
  const double share = 1 - M_PI / 4, inwards = 5. / 6 - M_PI / 4;  // of a square, its centre of gravity from the edge
  const TopoDS_Shape tube = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, 10, 20), Cylinder({0, 0, -1}, 8, 30))
                                .shape,
                     disc = Cylinder({0, 0, 0}, 15, 2);
  const std::vector<TopoDS_Edge> rim{EdgeAt(tube, 0, 10, 20), EdgeAt(tube, 0, 8, 20)};
  EXPECT_TRUE(IsSolid(Fillet(tube, {{rim, 1}}).shape, Volume(tube) - 2 * M_PI * 18 * share, 9, 1e-4));
  EXPECT_THROW(Fillet(tube, {{rim, 1.1}}), KernelFailure);
  const double ring = 2 * M_PI * (15 * share - inwards);
  const TopoDS_Shape above = Fillet(disc, {{{EdgeAt(disc, 0, 15, 2)}, 1}}).shape;
  EXPECT_TRUE(IsSolid(Fillet(above, {{{EdgeAt(above, 0, 15, 0)}, 1}}).shape, Volume(disc) - 2 * ring, 6, 1e-4));
}

// Nothing is left of the side of a boss.
TEST(Blend, BevelsRimsAsDeepAsTheyStand) {
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, Block(60, 60, 10), Cylinder({30, 30, 9}, 12, 6)).shape;
  const double taken = 12.5 * 2 * M_PI * (12 - 5. / 3);
  EXPECT_TRUE(IsSolid(Chamfer(boss, {{{EdgeAt(boss, 30, 42, 15)}, 5}}).shape, Volume(boss) - taken, 9, 1e-4));
}

// Such a bevel asked for itself until the stack was full, and the builder ran around touching pockets for ever.
TEST(Blend, RefusesSeamsAndBordersThatTouch) {
  const TopoDS_Shape post = BRepPrimAPI_MakeBox(gp_Pnt(22, 13, 15), gp_Pnt(40, 24, 35)).Shape();
  const TopoDS_Shape seamed = ToSolid(BRepAlgoAPI_Fuse(Block(40, 30, 20), post).Shape()).shape;
  const ChamferRibbon seam{{EdgeAt(seamed, 40, 13, 17.5)}, 1}, sharp{{EdgeAt(seamed, 0, 0, 10)}, 1};
  EXPECT_THROW(Chamfer(seamed, {seam}), KernelFailure);
  EXPECT_THROW(Chamfer(seamed, {seam, sharp}), KernelFailure);

  TopoDS_Shape pockets = Block(40, 30, 20);
  for (const double x : {12, 22}) {
    const gp_Ax2 axis(gp_Pnt(x, 15, 13), gp::DZ());
    pockets = BRepAlgoAPI_Cut(pockets, BRepPrimAPI_MakeCylinder(axis, 5, 10).Shape()).Shape();
  }
  pockets = ToSolid(pockets).shape;
  const TopoDS_Edge border = EdgeAt(pockets, 7, 15, 13);
  EXPECT_THROW(Fillet(pockets, {{{border}, 1}}), KernelFailure);
  EXPECT_THROW(Chamfer(pockets, {{{border}, 1}}), KernelFailure);
}

TEST(Blend, OuterAndInnerChamfersMeetFlat) {
  const TopoDS_Shape hole = BRepPrimAPI_MakeBox(gp_Pnt(30, 20, 25), gp_Pnt(70, 45, 41)).Solid();
  const TopoDS_Shape pocket = Boolean(BooleanKind::Difference, Block(100, 60, 40), hole).shape;
  const TopoDS_Edge rim = EdgeAt(pocket, 70, 32.5, 40), upright = EdgeAt(pocket, 70, 45, 32.5);
  const TopoDS_Shape one = Chamfer(pocket, {{{rim, upright}, 3}}).shape;
  EXPECT_TRUE(IsSolid(one, Volume(Chamfer(pocket, {{{upright}, 3}, {{rim}, 3}}).shape), 13, 1e-6));
  for (const TopoDS_Shape& face : CellsOf(one, TopAbs_FACE))
    EXPECT_EQ(FormOf(TopoDS::Face(face)).kind, SurfaceKind::Plane);
}

// As wide as the bevel that it ends on: the arc between them reaches from corner to corner.
TEST(Blend, RoundsEndOnABevel) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape bevelled = Chamfer(block, {{{EdgeAt(block, 100, 30, 0)}, 2}}).shape;
  std::vector<FilletRibbon> ribbons;
  for (const gp_Pnt& at : {gp_Pnt(0, 60, 20), gp_Pnt(50, 0, 40), gp_Pnt(100, 0, 20)})
    ribbons.push_back({{EdgeAt(bevelled, at.X(), at.Y(), at.Z())}, 2});
  const TopoDS_Shape round = Fillet(bevelled, ribbons).shape;
  EXPECT_EQ(FaceGraph(round).LinksOf(FaceGraph(round).FindFace(FaceAt(round, 99, 30, 1))).size(), 4u);
  EXPECT_TRUE(IsValid(round));
}

// Whichever was there first.
TEST(Blend, ChamfersRunOnThroughOthersAtACorner) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto upright = [](const TopoDS_Shape& solid) {
    return Chamfer(solid, {{{EdgeAt(solid, 100, 60, 20)}, 2}}).shape;
  };
  const auto below = [](const TopoDS_Shape& solid) {
    return Chamfer(solid, {{{EdgeAt(solid, 50, 60, 0), EdgeAt(solid, 100, 30, 0)}, 1}}).shape;
  };
  const TopoDS_Shape last = upright(below(block));
  EXPECT_TRUE(IsSolid(last, Volume(below(upright(block))), 9, 1e-3));
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, 50, 60, 0)}, 1}, {{EdgeAt(block, 100, 30, 0)}, 1}}).shape;
  EXPECT_EQ(FaceCount(upright(round)), 9);
}

TEST(Blend, RadiusVariesAlongAChain) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Edge edge = EdgeAt(block, 50, 0, 40);
  const TopoDS_Shape cone = Fillet(block, {{{edge}, 0, {{0, 2}, {1, 6}}}}).shape;
  EXPECT_TRUE(IsValid(cone));
  // The cut-off corner has (1 - pi/4) r^2 everywhere; r runs from 2 to 6 smoothly.
  const double removed = 240000 - Volume(cone), least = (1 - M_PI / 4) * 100 * 4, most = (1 - M_PI / 4) * 100 * 36;
  EXPECT_GT(removed, least);
  EXPECT_LT(removed, most);
  const auto widthAt = [&](double x) {
    const TopoDS_Face top = FaceAt(cone, 50, 30, 40);
    double width = 0;
    while (width < 10 && LocateInFace(top, gp_Pnt(x, width, 40)) > 0) width += 0.01;
    return width;
  };
  const bool startsAtZero = TopExp::FirstVertex(edge, true).IsSame(CellAt(block, {0, 0, 40}, TopAbs_VERTEX));
  EXPECT_NEAR(widthAt(startsAtZero ? 0.1 : 99.9), 2, 0.05);
  EXPECT_NEAR(widthAt(startsAtZero ? 99.9 : 0.1), 6, 0.05);
}

// There it fades out. The builder finds its way to the corner from one end of the edge only.
TEST(Blend, ABevelEndsInTheMitreBetweenTwoRounds) {
  const TopoDS_Shape block = Block(40, 30, 18), blunt = Chamfer(block, {{{EdgeAt(block, 40, 0, 9)}, 6}}).shape;
  const TopoDS_Shape rounded =
      Fillet(blunt, {{{EdgeAt(blunt, 17, 0, 18)}, 1.4}, {{EdgeAt(blunt, 37, 3, 18)}, 1.4}}).shape;
  gp_Trsf mirror;
  mirror.SetMirror(gp_Ax2({}, gp::DX()));
  const TopoDS_Shape mirrored = BRepBuilderAPI_Transform(rounded, mirror, true).Shape();
  const TopoDS_Shape one = Chamfer(rounded, {{{EdgeAt(rounded, 34, 0, 8)}, 0.228}}).shape;
  const TopoDS_Shape other = Chamfer(mirrored, {{{EdgeAt(mirrored, -34, 0, 8)}, 0.228}}).shape;
  for (const TopoDS_Shape& solid : {one, other}) EXPECT_TRUE(IsSolid(solid, Volume(one), FaceCount(rounded) + 1));
}

// Plugs that were square to the side lay loosely in them, and the blend was tried on the same solid for ever.
TEST(Blend, BoresInLeaningSidesAreFilledMeanwhile) {
  const double in = 12.5 * std::tan(std::numbers::pi / 120);
  const TopoDS_Shape block =
      BRepPrimAPI_MakeWedge({{0, 37, 0}, -gp::DY(), gp::DX()}, 85, 12.5, 37, in, in, 85 - in, 37 - in).Solid();
  const TopoDS_Shape bored =
      Boolean(BooleanKind::Difference, block, Cylinder({15, -1, 10.45}, 1.75, 4, gp::DY())).shape;
  const std::vector<StripBeside> rim{{EdgeAt(bored, {43, in, 12.5}), 0.9}};
  const auto blended = BlendOverPockets(bored, FaceGraph(bored), rim, [&](const KernelResult& filled) {
    EXPECT_EQ(CellsOf(filled.shape, TopAbs_SOLID).size(), 1u);
    return KernelResult{filled.shape};
  });
  ASSERT_TRUE(blended);
  EXPECT_TRUE(IsSolid(blended->shape, Volume(bored), FaceCount(bored)));
}

// It runs on along the end of that round, and into the plate; so it does in the pocket that the pad would fill.
TEST(Blend, BevelsOfAnUprightRunDownItsRoundedFoot) {
  const TopoDS_Shape plate = BRepPrimAPI_MakeBox({0, 0, 0}, gp_Pnt(80, 60, 15)).Solid(),
                     post = BRepPrimAPI_MakeBox({20, 15, 15}, gp_Pnt(60, 45, 30)).Solid(),
                     whole = BRepPrimAPI_MakeBox({0, 0, 0}, gp_Pnt(80, 60, 30)).Solid();
  const TopoDS_Shape pad = Simplify(ToNormalForm(BRepAlgoAPI_Fuse(plate, post)).shape).shape,
                     pocket = ToNormalForm(BRepAlgoAPI_Cut(whole, post)).shape;
  for (const double length : {1., 2.}) {
    SCOPED_TRACE(length);
    const auto changeOf = [&](const TopoDS_Shape& solid, double foot) {
      const TopoDS_Shape rounded = Fillet(solid, {{{EdgeAt(solid, 40, 15, foot)}, 1}}).shape;
      return Volume(Chamfer(rounded, {{{EdgeAt(rounded, 60, 15, 22)}, length}}).shape) - Volume(rounded);
    };
    const double lost = -changeOf(pad, 15);
    EXPECT_NEAR(lost, length * length / 2 * 15, 0.3);
    EXPECT_NEAR(lost, changeOf(pocket, 30), 1e-3);
  }
}

}  // namespace
