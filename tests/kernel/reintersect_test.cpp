// Moved faces: their neighbours are cut anew, and open or close corners.

#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFeat_SplitShape.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <gp_Pln.hxx>
#include <numbers>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "FoldsKernel.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "MovedSolids.h"
#include "ReintersectKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SweepCheckKernel.h"
#include "UntangleKernel.h"

using namespace kernel_test;

namespace {

// Only one end of an edge lies beside its line, as in rough files: the corner at the other one stays exact, and touches
// nothing that lies close to it.
TEST(MoveFaces, LeaveCornersAsExactAsTheyCanBe) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto cornerAt = [](const TopoDS_Shape& solid, const gp_Pnt& at) {
    return TopoDS::Vertex(CellAt(solid, at, TopAbs_VERTEX));
  };
  constexpr double Off = 8e-4;
  BRep_Builder().UpdateVertex(cornerAt(block, {0, 0, 40}), {0, 0, 40 + Off}, 1.1 * Off);
  gp_Trsf motion;
  motion.SetTranslation({5, 0, 0});
  const TopoDS_Shape moved = MoveFaces(block, {FaceAt(block, {100, 30, 20})}, motion).shape;
  EXPECT_TRUE(IsSolid(moved, 105 * 60 * 40, 6));
  EXPECT_LT(BRep_Tool::Tolerance(cornerAt(moved, {105, 0, 40})), 1e-6);
}

// One that was as wide as it has to be stays so: it would touch others on small forms, as in the tip of a socket.
TEST(MoveFaces, LeaveCornersAsWideAsTheyWere) {
  const TopoDS_Shape block = Block(100, 60, 40);
  constexpr double Off = 0.02;
  const gp_Pnt corner(0, 0, 40 + Off);
  BRep_Builder().UpdateVertex(TopoDS::Vertex(CellAt(block, {0, 0, 40}, TopAbs_VERTEX)), corner, 1.1 * Off);
  const TopoDS_Shape moved = MoveFaces(block, {FaceAt(block, 100, 30, 20)}, Shift(5, 0, 0)).shape;
  EXPECT_TRUE(IsSolid(moved, 105 * 60 * 40, 6));
  EXPECT_LT(BRep_Tool::Tolerance(TopoDS::Vertex(CellAt(moved, corner, TopAbs_VERTEX))), 1.2 * Off);
}

TEST(MoveFaces, OnlyTheNeighboursOfAMovedFaceChange) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const KernelResult result = MoveFaces(block, {FaceAt(block, 50, 30, 40)}, Shift(0, 0, 10));
  EXPECT_TRUE(IsSolid(result.shape, 300000, 6, 1e-6));
  EXPECT_TRUE(FaceAt(block, 50, 30, 0).IsSame(FaceAt(result.shape, 50, 30, 0)));
  const TopTools_ListOfShape& top = result.history->Modified(FaceAt(block, 50, 30, 40));
  ASSERT_EQ(top.Extent(), 1);
  EXPECT_TRUE(top.First().IsSame(FaceAt(result.shape, 50, 30, 50)));
}

// Its sides wind on beyond the end that the bar had, as those of a thread do.
TEST(MoveFaces, ATwistedBarGetsLonger) {
  constexpr double height = 30;
  const auto twisted = [](double pitch) {
    const double rise = pitch / (2 * std::numbers::pi);  // for each radian
    const Handle(Geom2d_Line) rising = new Geom2d_Line(gp_Pnt2d(0, 0), gp_Dir2d(1, rise));
    TopoDS_Edge helix = BRepBuilderAPI_MakeEdge(rising, new Geom_CylindricalSurface(gp_Ax3(), 20), 0,
                                                height * std::hypot(1, rise) / rise);
    BRepLib::BuildCurve3d(helix);
    const TopoDS_Edge spine = BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(0, 0, height));
    BRepOffsetAPI_MakePipeShell sweep(BRepBuilderAPI_MakeWire(spine).Wire());
    sweep.SetMode(BRepBuilderAPI_MakeWire(helix).Wire(), true);
    sweep.Add(BRepBuilderAPI_MakePolygon(gp_Pnt(5, 5, 0), gp_Pnt(-5, 5, 0), gp_Pnt(-5, -5, 0), gp_Pnt(5, -5, 0), true));
    sweep.Build();
    return sweep.MakeSolid() ? sweep.Shape() : TopoDS_Shape();
  };
  const TopoDS_Shape below = BRepPrimAPI_MakeBox(gp_Pnt(-20, -20, -1), gp_Pnt(20, 20, 5)).Solid();
  const TopoDS_Shape bar = twisted(40);
  const struct {
    const char* what;
    TopoDS_Shape bar;
    double length, move;
  } cases[] = {{"less than once", bar, height, 6},
               {"cut off where its surfaces go on already", BRepAlgoAPI_Cut(bar, below).Shape(), height - 5, 6},
               {"six times", twisted(5), height, 0.5}};
  for (const auto& each : cases)
    for (const double way : {1., -1.}) {
      const TopoDS_Shape solid = ToSolid(each.bar).shape;
      const KernelResult result = MoveFaces(solid, {FaceAt(solid, 0, 0, height)}, Shift(0, 0, way * each.move));
      EXPECT_TRUE(IsSolid(result.shape, 100 * (each.length + way * each.move), 6)) << each.what;
    }
}

// Its border on the ramp goes on around the axis, where it gets much longer or shorter at one end only.
TEST(MoveFaces, ATopMovesAcrossARampThatWinds) {
  constexpr double Rise = 0.2, Lean = 0.3;  // along the way around, and outwards
  TColgp_Array2OfPnt places(1, 30, 1, 8);
  for (int i = 1; i <= 30; i++)
    for (int j = 1; j <= 8; j++) {
      const double turn = -0.4 + (std::numbers::pi + 0.8) * (i - 1) / 29, out = 4 + 4. * (j - 1) / 7;
      places(i, j) = gp_Pnt(out * std::cos(turn), out * std::sin(turn), Rise * turn + Lean * (out - 5));
    }
  const TopoDS_Face ramp = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(places).Surface(), 1e-6);
  const TopoDS_Shape below = ToNormalForm(BRepPrimAPI_MakePrism(ramp, gp_Vec(0, 0, -8)).Shape()).shape;
  const TopoDS_Shape ring =
      Boolean(BooleanKind::Difference, Cylinder({0, 0, -3}, 7, 10), Cylinder({0, 0, -4}, 5, 20)).shape;
  const auto upTo = [&](double top) {
    const TopoDS_Shape half = BRepPrimAPI_MakeBox(gp_Pnt(-9, 0, -2), gp_Pnt(9, 9, top)).Solid();
    return Boolean(BooleanKind::Intersection, Boolean(BooleanKind::Intersection, ring, half).shape, below).shape;
  };
  const TopoDS_Shape solid = upTo(0.8);
  for (const double way : {0.2, -0.2}) {
    const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, -6.9, 0.01, 0.8)}, Shift(0, 0, way), true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(upTo(0.8 + way)), 7, 0.005)) << way;
  }
}

// What a face sweeps over is added or taken away, also when nothing of it is left in the end.
// They lie on one surface, which one of them has at another location.
TEST(MoveFaces, TheEndsOfASweptSolidMoveTogether) {
  const TopoDS_Face end = BRepBuilderAPI_MakeFace(gp_Pln(gp::XOY()), 0, 20, 0, 10);
  const TopoDS_Shape prism = BRepPrimAPI_MakePrism(end, gp_Vec(0, 0, 5)).Shape();
  const std::vector<TopoDS_Face> ends = {FaceAt(prism, 1, 1, 0), FaceAt(prism, 1, 1, 5)};
  const KernelResult moved = MoveFaces(prism, ends, Shift(0, 0, 2));
  EXPECT_TRUE(IsSolid(moved.shape, 1000, 6, 1e-6));
  EXPECT_NEAR(MeasureVolume(moved.shape).centre.Z(), 4.5, 1e-6);
  const KernelResult offset = OffsetFaces(prism, {{{ends[0]}, -1}, {{ends[1]}, 1}});
  EXPECT_NEAR(MeasureVolume(offset.shape).centre.Z(), 3.5, 1e-6);
}

// As sheet metal has them where a bend was cut free: the faces on both sides of its mouth only touch.
TEST(MoveFaces, ASlitWithoutWidthGoesAlong) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [x, y] : {std::pair{0, 0}, {10, 0}, {10, 10}, {5, 10}, {10, 10}, {10, 20}, {0, 20}, {0, 10}})
    outline.Add(gp_Pnt(x, y, 0));
  outline.Close();
  const TopoDS_Shape slit = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 5));
  const auto cornerAt = [&](const gp_Pnt& place) {
    for (const TopoDS_Shape& corner : CellsOf(slit, TopAbs_VERTEX))
      if (BRep_Tool::Pnt(TopoDS::Vertex(corner)).Distance(place) < 1e-6) return TopoDS::Vertex(corner);
    return TopoDS_Vertex();
  };
  BRepFeat_SplitShape divided(slit);  // each side has a top of its own
  divided.Add(BRepBuilderAPI_MakeEdge(cornerAt({0, 10, 5}), cornerAt({5, 10, 5})).Edge(), FaceAt(slit, 2, 9, 5));
  const TopoDS_Shape solid = divided.Shape();
  const TopoDS_Shape result =
      MoveFaces(solid, {FaceAt(solid, 2, 5, 5), FaceAt(solid, 2, 15, 5)}, Shift(0, 0, 2), true).shape;
  EXPECT_NEAR(Volume(result), 1400, 1e-6);
  EXPECT_EQ(FaceCount(result), FaceCount(solid));
}

// Faces vanish, open up and run into each other.
TEST(MoveFaces, NeighboursAreRearrangedWhereTheyHaveTo) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 10), {{25, 30, 0}, {75, 30, 0}}, 5);
  const double hole = std::numbers::pi * 25 * 10;
  const struct {
    const char* name;
    gp_Pnt face;
    gp_Vec by;
    double volume;
    int faces;
  } cases[] = {
      {"a side passes a whole hole", {0, 30, 5}, {40, 0, 0}, 36000 - hole, 8},
      {"a side stops in the middle of a hole", {0, 30, 5}, {25, 0, 0}, 45000 - 1.5 * hole, 10},
      {"a hole opens to the side", {25, 35, 5}, {-25, 0, 0}, 60000 - 1.5 * hole, 10},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::vector<TopoDS_Face> faces = ContinuedFace(FaceGraph(plate), FaceAt(plate, c.face));
    const KernelResult result = MoveFaces(plate, faces, Shift(c.by.X(), c.by.Y(), c.by.Z()));
    EXPECT_TRUE(IsSolid(result.shape, c.volume, c.faces));
  }
}

TEST(MoveFaces, WhatLeavesNoSoundSolidIsRefused) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 10), {{25, 30, 0}}, 5);
  const std::vector<TopoDS_Face> hole = ContinuedFace(FaceGraph(plate), FaceAt(plate, 25, 35, 5));
  EXPECT_THROW(MoveFaces(plate, hole, Shift(100, 0, 0)), KernelFailure) << "out of the body";
  EXPECT_THROW(MoveFaces(plate, {FaceAt(plate, 50, 5, 10)}, Shift(0, 0, -10)), KernelFailure) << "flat";
  EXPECT_THROW(MoveFaces(plate, {FaceAt(plate, 50, 5, 10)}, Shift(0, 0, -20)), KernelFailure) << "inside out";
  EXPECT_THROW(MoveFaces(plate, {FaceAt(Block(1, 1, 1), 1, 0, 0)}, Shift(1, 0, 0)), KernelFailure) << "not its face";
}

TEST(MoveFaces, ASolidDoesNotFallIntoPieces) {
  TopoDS_Shape link = Block(10, 10, 10);  // two blocks and a web between them, which is thicker at one end
  for (const TopoDS_Shape& part : {Block(10, 10, 10).Moved(Shift(20, 0, 0)), Block(10, 2, 5).Moved(Shift(10, 4, 0)),
                                   Block(5, 4, 5).Moved(Shift(15, 4, 0))})
    link = BRepAlgoAPI_Fuse(link, part);
  link = ToNormalForm(link).shape;
  try {
    MoveFaces(link, {FaceAt(link, 15, 4, 2)}, Shift(0, 3, 0));
    ADD_FAILURE();
  } catch (const KernelFailure& failure) {
    EXPECT_STREQ(failure.what(), "The solid would fall into pieces.");
  }
}

TEST(MoveFaces, MovesWithinTheirOwnPlaneChangeNothing) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const KernelResult result = MoveFaces(block, {FaceAt(block, 50, 30, 40)}, Shift(10, 5, 0));
  EXPECT_NEAR(Volume(result.shape), 240000, 1e-6);
  EXPECT_EQ(Shared(block, result.shape), 6);
}

TEST(MoveFaces, LeaningNeighboursAreExtended) {
  const TopoDS_Shape block = Block(100, 60, 40);
  gp_Trsf lean;  // about the bottom edge of the side, inwards
  lean.SetRotation({{100, 0, 0}, gp::DY()}, -10 * std::numbers::pi / 180);
  const TopoDS_Shape leaning = MoveFaces(block, {FaceAt(block, 100, 30, 20)}, lean).shape;
  EXPECT_NEAR(Volume(leaning), 231536.305, 0.01);
  const TopoDS_Shape higher = MoveFaces(leaning, {FaceAt(leaning, 50, 30, 40)}, Shift(0, 0, 10)).shape;
  EXPECT_TRUE(IsSolid(higher, 286775.476, 6));
}

// Cuts side by side have left one floor in pieces. The seams between these begin in corners of the walls.
TEST(MoveFaces, AFloorInPiecesTurnsAsOne) {
  TopoDS_Shape solid = Block(30, 30, 20);
  solid = BRepAlgoAPI_Cut(solid, Block(10, 10, 10).Moved(Shift(10, 0, 10)));
  solid = BRepAlgoAPI_Cut(solid, Block(30, 10, 10).Moved(Shift(0, 10, 10)));
  solid = BRepAlgoAPI_Cut(solid, Block(10, 10, 10).Moved(Shift(10, 20, 10)));
  constexpr double ANGLE = 3 * std::numbers::pi / 180;
  gp_Trsf turn;
  turn.SetRotation({{15, 5, 10}, gp::DX()}, ANGLE);
  std::vector<TopoDS_Face> floor;
  for (const double y : {5, 15, 25}) floor.push_back(FaceAt(solid, 15, y, 10));
  const TopoDS_Shape turned = MoveFaces(solid, floor, turn).shape;
  EXPECT_TRUE(IsSolid(turned, Volume(solid) + (300 * 10 + 100 * 20) * std::tan(ANGLE), FaceCount(solid)));
}

// Something else may touch an edge where it is divided, such as a pin beside the wall of a recess.
TEST(MoveFaces, WhatDividesAnEdgeStaysWhenThatGetsLonger) {
  TopTools_ListOfShape block, corner;
  block.Append(Block(40, 30, 20));
  corner.Append(BRepBuilderAPI_MakeVertex({0, 20, 0}).Vertex());
  BRepAlgoAPI_Splitter divide;
  divide.SetArguments(block);
  divide.SetTools(corner);
  divide.Build();
  const TopoDS_Shape solid = CellsOf(divide.Shape(), TopAbs_SOLID).at(0);
  ASSERT_EQ(CellsOf(solid, TopAbs_VERTEX).size(), 9);
  const TopoDS_Shape longer = MoveFaces(solid, {FaceAt(solid, 20, 30, 10)}, Shift(0, 10, 0)).shape;
  EXPECT_TRUE(IsSolid(longer, 32000, 6));
  EXPECT_NEAR(BRep_Tool::Pnt(TopoDS::Vertex(CellAt(longer, {0, 20, 0}, TopAbs_VERTEX))).Y(), 20, 1e-9);
}

TEST(MoveFaces, ASeamStaysOnThatOfTheNextWall) {
  const TopoDS_Shape solid = BRepAlgoAPI_Fuse(Block(20, 20, 5), Block(20, 20, 5).Moved(Shift(0, 0, 5)));
  const TopoDS_Shape moved =
      MoveFaces(solid, {FaceAt(solid, 20, 10, 2), FaceAt(solid, 20, 10, 8)}, Shift(2, 0, 1)).shape;
  EXPECT_TRUE(IsSolid(moved, 4400, FaceCount(solid)));
  EXPECT_NEAR(MeasureArea(FaceAt(moved, 22, 10, 2)).amount, 100, 1e-6);
}

// A roof whose four sides rise at 45 degrees, over a rectangle with a corner at the origin.
TopoDS_Shape Roof(double x, double y) {
  TopoDS_Shape roof = Block(x, y, x + y);
  const gp_Pln slopes[] = {
      {{0, 0, 0}, {-1, 0, 1}}, {{x, 0, 0}, {1, 0, 1}}, {{0, 0, 0}, {0, -1, 1}}, {{0, y, 0}, {0, 1, 1}}};
  for (const gp_Pln& slope : slopes) {
    const TopoDS_Face sheet = BRepBuilderAPI_MakeFace(slope, -500, 500, -500, 500);
    roof = BRepAlgoAPI_Cut(roof, BRepPrimAPI_MakePrism(sheet, gp_Vec(slope.Axis().Direction()) * 500));
  }
  return ToNormalForm(roof).shape;
}

TEST(MoveFaces, NeighboursSwapWhereAnEdgeShrinksToNothing) {
  const struct {
    const char* name;
    double x, y;  // of the base
    double by;    // the end at x moves
    double volume;
  } cases[] = {
      {"the ridge turns", 60, 40, -30, 6750},
      {"a tip becomes a ridge", 40, 40, 10, 14666.6667},
      {"a tip becomes a ridge across", 40, 40, -10, 6750},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape roof = Roof(c.x, c.y);
    ASSERT_EQ(FaceCount(roof), 5);
    const KernelResult result = MoveFaces(roof, {FaceAt(roof, c.x - 5, c.y / 2, 5)}, Shift(c.by, 0, 0));
    EXPECT_TRUE(IsSolid(result.shape, c.volume, 5));
  }
}

// A low top beside one that rises from y = 0. As the front moves out, the higher one gets the lower there, and the wall
// between them goes on and looks the other way, though a leaning one hangs over then. Corners may be less exact than
// the tops lie apart.
TEST(MoveFaces, TopsChangePlacesInHeight) {
  const auto prism = [](const std::vector<gp_Pnt>& points, const gp_Vec& along) {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& point : points) outline.Add(point);
    outline.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), along).Shape();
  };
  const gp_Pnt upright[] = {{10, 0, -1}, {10, 0, 40}}, leaning[] = {{0, 0, 0}, {40, 0, 40}};
  const struct {
    const char* name;
    const gp_Pnt (&wall)[2];
    double by, gain;
  } cases[] = {
      {"upright", upright, -3, 870},
      {"leaning", leaning, -3, 868.5},
      {"just past the crossing", leaning, -1.01, 312.8323},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape slope = prism({{0, 0, 0}, {0, 10, 0}, {0, 10, 21}, {0, 0, 11}}, {30, 0, 0});
    const TopoDS_Shape beyond = prism({{-1, 0, -1}, c.wall[0], c.wall[1], {-1, 0, 40}}, {0, 10, 0});
    const TopoDS_Shape high = Boolean(BooleanKind::Difference, slope, beyond).shape;
    const TopoDS_Shape both = Boolean(BooleanKind::Union, Block(30, 10, 10), high).shape;
    ASSERT_EQ(FaceCount(both), 8);
    for (const TopoDS_Shape& corner : CellsOf(both, TopAbs_VERTEX))
      BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 0.006);
    const KernelResult result = MoveFaces(both, {FaceAt(both, 5, 0, 5)}, Shift(0, c.by, 0));
    EXPECT_TRUE(IsSolid(result.shape, Volume(both) + c.gain, 9, 0.001));
  }
}

// A prism whose upper end is cut by a cone, seen from above as a polygon with these distances from the axis; the cone
// has a radius of 5 where z is 5.
TopoDS_Shape Nut(const std::vector<double>& sides, double height) {
  BRepBuilderAPI_MakePolygon outline;
  const double step = 2 * std::numbers::pi / double(sides.size());
  for (size_t i = 0; i < sides.size(); i++) {  // where a side meets the next one
    const double next = sides[(i + 1) % sides.size()], along = (next - sides[i] * std::cos(step)) / std::sin(step);
    const gp_Vec out(std::cos(i * step), std::sin(i * step), 0);
    outline.Add(gp_Pnt((out * sides[i] + gp_Vec(-out.Y(), out.X(), 0) * along).XYZ()));
  }
  outline.Close();
  const TopoDS_Shape prism =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, height));
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(5 + 5 * std::sqrt(3), 5 + (5 - height) * std::sqrt(3), height);
  return Boolean(BooleanKind::Intersection, prism, ToNormalForm(cone).shape).shape;
}

// The end touches each side in one point, with the chamfer on both sides of it.
TEST(MoveFaces, CornersOfManyFacesOpen) {
  const std::vector<double> even(6, 5);
  const auto withOne = [&](double side) { return std::vector<double>{5, side, 5, 5, 5, 5}; };
  const TopoDS_Shape nut = Nut(even, 5);
  const gp_Pnt end(0, 0, 5), side(5 * std::cos(std::numbers::pi / 3), 5 * std::sin(std::numbers::pi / 3), 1);
  const struct {
    const char* name;
    gp_Pnt face;
    double by;
    TopoDS_Shape expected;
  } cases[] = {
      {"the chamfer becomes one ring", end, 0.1, Nut(even, 5.1)},
      {"the end reaches the sides", end, -0.1, Nut(even, 4.9)},
      {"a side leaves the end", side, 0.1, Nut(withOne(5.1), 5)},
      {"a side cuts into the end", side, -0.1, Nut(withOne(4.9), 5)},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const TopoDS_Face face = FaceAt(nut, it.face);
    gp_Trsf motion;
    motion.SetTranslation(gp_Vec(OutwardNormal(face, it.face)) * it.by);
    const TopoDS_Shape result = MoveFaces(nut, {face}, motion).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(it.expected));
    EXPECT_NEAR(Volume(result), Volume(it.expected), 1e-4);
  }
}

// Far outside it, the space that the side takes away may end in more than one face.
TEST(MoveFaces, TheSideOfANutIsKnownAgainHoweverThatLies) {
  const TopoDS_Shape upright = Nut(std::vector<double>(6, 5.5), 5);
  const gp_Vec out(std::cos(std::numbers::pi / 3), std::sin(std::numbers::pi / 3), 0);
  for (int turn = 0; turn < 3; turn++) {
    gp_Trsf place, inwards;
    place.SetRotation(gp_Ax1({3, -5, 11}, {0.3, 0.5, 0.8}), turn);
    inwards.SetTranslation((out * -1.5).Transformed(place));
    const TopoDS_Shape nut = BRepBuilderAPI_Transform(upright, place, true).Shape();
    const TopoDS_Face side = FaceAt(nut, gp_Pnt(out.XYZ() * 5.5).Translated({0, 0, 1}).Transformed(place));
    const KernelResult result = MoveFaces(nut, {side}, inwards);
    EXPECT_EQ(ImagesOf(std::vector{side}, *result.history).size(), 1) << turn;
  }
}

// Four sides meet in the tip. When one of them moves out, a ridge takes its place, unless that would be too short.
TEST(MoveFaces, ACornerDoesNotOpenForASpeck) {
  const gp_Pnt corners[] = {{10, 10, 0}, {-10, 10, 0}, {-10, -10, 0}, {10, -10, 0}}, tip(0, 0, 10);
  const auto face = [](std::initializer_list<gp_Pnt> points) {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& point : points) outline.Add(point);
    outline.Close();
    return BRepBuilderAPI_MakeFace(outline.Wire()).Face();
  };
  std::vector<TopoDS_Shape> skins = {face({corners[0], corners[1], corners[2], corners[3]})};
  for (int i = 0; i < 4; i++) skins.push_back(face({corners[i], corners[(i + 1) % 4], tip}));
  const TopoDS_Shape pyramid = ToSolid(Sew(skins).shape).shape;
  for (const auto& [by, edges] : {std::pair(0.1, 9u), {0.0002, 8u}}) {
    const TopoDS_Shape result = MoveFaces(pyramid, {FaceAt(pyramid, 5, 0, 5)}, Shift(by, 0, by)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(CellsOf(result, TopAbs_EDGE).size(), edges) << by;
    EXPECT_GT(Volume(result), Volume(pyramid));
  }
}

// Solids of other systems have edges that lie beside their faces, and say so in their tolerance.
TEST(MoveFaces, NewEdgesMayStrayAsFarAsTheOldOnes) {
  const TopoDS_Shape exact = Block(100, 60, 40);
  std::vector<TopoDS_Shape> skins;
  for (const TopoDS_Shape& face : CellsOf(exact, TopAbs_FACE))
    skins.push_back(face.IsSame(FaceAt(exact, 50, 30, 40)) ? face.Moved(Shift(0, 0, 5e-4)) : face);
  const TopoDS_Shape block = ToSolid(Sew(skins, 2e-3).shape).shape;
  ASSERT_TRUE(IsValid(block));
  for (const double by : {0.05, -0.05}) {
    const TopoDS_Shape result = MoveFaces(block, {FaceAt(block, 100, 30, 20)}, Shift(by, 0, 0)).shape;
    EXPECT_TRUE(IsSolid(result, 240000 + 2400 * by, 6, 5));
  }
}

// Some files end the curve of an edge where the edge ends. The flat side of a disc with a round rim moves outwards.
TEST(MoveFaces, ArcsGoOnBeyondTheirEnds) {
  const TopoDS_Shape half = BRepAlgoAPI_Common(Cylinder({0, 0, 0}, 20, 10), Block(40, 40, 40).Moved(Shift(-5, -20, 0)));
  BRepFilletAPI_MakeFillet rim(half);
  rim.Add(3, EdgeAt(half, 20, 0, 10));
  const TopoDS_Shape exact = ToNormalForm(rim.Shape()).shape, trimmed = BRepBuilderAPI_Copy(exact);
  for (const TopoDS_Shape& cell : CellsOf(trimmed, TopAbs_EDGE)) {
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(cell), first, last);
    BRep_Builder().UpdateEdge(TopoDS::Edge(cell), new Geom_TrimmedCurve(curve, first, last), 1e-7);
  }
  const auto moved = [](const TopoDS_Shape& disc) {
    return MoveFaces(disc, {FaceAt(disc, -5, 0, 5)}, Shift(-1, 0, 0)).shape;
  };
  EXPECT_TRUE(IsSolid(moved(trimmed), Volume(moved(exact)), FaceCount(exact), 1e-4));
}

// Rough files end an edge and its image a little before their corners. The next edge leads up to them, and so does its
// image.
TEST(MoveFaces, ImagesGoOnToTheirCorners) {
  constexpr double SHORT = 1e-7, ROUGH = 2e-3;
  const TopoDS_Shape sharp = Block(40, 30, 20);
  BRepFilletAPI_MakeFillet upright(sharp);
  upright.Add(5, EdgeAt(sharp, 40, 30, 10));
  const TopoDS_Shape block = BRepBuilderAPI_Copy(upright.Shape());
  const TopoDS_Face round = FaceAt(block, 38.5, 28.5, 10);
  const TopoDS_Edge rim = EdgeAt(block, 38.5, 28.5, 20);
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(rim, round, first, last);
  first += SHORT, last -= SHORT;
  const BRep_Builder builder;
  builder.UpdateEdge(rim, Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(image, first, last)), round,
                     ROUGH);
  builder.Range(rim, first, last);
  for (const TopoDS_Shape& corner : CellsOf(rim, TopAbs_VERTEX)) builder.UpdateVertex(TopoDS::Vertex(corner), ROUGH);
  ASSERT_TRUE(IsValid(block));
  const TopoDS_Shape result = MoveFaces(block, {FaceAt(block, 10, 10, 20)}, Shift(0, 0, 1), true).shape;
  EXPECT_TRUE(IsSolid(result, Volume(block) * 21 / 20, 7));
}

// The wall ends where its surface does.
TEST(MoveFaces, SplineNeighboursAreMadeLonger) {
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {0, 0, 0}, poles(2) = {10, 6, 0}, poles(3) = {20, -6, 0}, poles(4) = {30, 0, 0};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(30, 0, 0), gp_Pnt(30, 20, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(30, 20, 0), gp_Pnt(0, 20, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt(0, 0, 0)));
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
  const TopoDS_Shape block = ToSolid(BRepBuilderAPI_NurbsConvert(bar).Shape()).shape;
  const TopoDS_Shape higher = MoveFaces(block, {FaceAt(block, 15, 10, 10)}, Shift(0, 0, 3)).shape;
  EXPECT_TRUE(IsSolid(higher, 600 * 13, 6));
  const TopoDS_Shape longer = MoveFaces(block, {FaceAt(block, 30, 10, 5)}, Shift(1, 0, 0)).shape;
  EXPECT_TRUE(IsValid(longer));
  EXPECT_NEAR(Volume(longer), 6000 + 200, 10);  // the wall runs on as it ended
}

// The kernel's booleans lose faces that reach beyond the end of their surface: nothing would come off.
TEST(MoveFaces, WhatGotLongerCanBeCut) {
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {0, 0, 0}, poles(2) = {10, 6, 0}, poles(3) = {20, -6, 0}, poles(4) = {30, 0, 0};
  TColStd_Array1OfReal weights(1, 4);
  weights(1) = weights(4) = 1, weights(2) = weights(3) = 1.2;
  for (const bool isRational : {false, true}) {
    const Handle(Geom_Curve) wave = isRational ? new Geom_BezierCurve(poles, weights) : new Geom_BezierCurve(poles);
    BRepBuilderAPI_MakeWire outline;
    outline.Add(BRepBuilderAPI_MakeEdge(wave));
    for (const auto& [from, to] : {std::pair{gp_Pnt(30, 0, 0), gp_Pnt(30, 20, 0)},
                                   {gp_Pnt(30, 20, 0), gp_Pnt(0, 20, 0)},
                                   {gp_Pnt(0, 20, 0), gp_Pnt(0, 0, 0)}})
      outline.Add(BRepBuilderAPI_MakeEdge(from, to));
    const TopoDS_Shape swept = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
    for (const TopoDS_Shape& given : {swept, BRepBuilderAPI_NurbsConvert(swept).Shape()}) {
      const TopoDS_Shape bar = ToSolid(given).shape;
      const TopoDS_Shape higher = MoveFaces(bar, {FaceAt(bar, 15, 10, 10)}, Shift(0, 0, 3)).shape;
      const TopoDS_Shape longer = MoveFaces(higher, {FaceAt(higher, 30, 10, 5)}, Shift(1, 0, 0)).shape;
      const TopoDS_Shape lower = BRepAlgoAPI_Cut(longer, Block(50, 50, 50).Moved(Shift(-1, -20, 12)));
      EXPECT_TRUE(IsValid(lower));
      EXPECT_NEAR(Volume(lower), Volume(longer) * 12 / 13, 1e-3);
    }
  }
}

// A loft has its flat walls as free forms that end at the top. They lean as they did, up to where they meet.
TEST(MoveFaces, FlatWallsStoredAsFreeFormsKeepTheirSlope) {
  BRepOffsetAPI_ThruSections loft(true, true);
  for (const double height : {0., 10.}) {
    BRepBuilderAPI_MakePolygon outline;
    const double half = 20 - height;
    for (const auto& [x, y] : {std::pair{-half, -half}, {half, -half}, {half, half}, {-half, half}})
      outline.Add(gp_Pnt(x, y, height));
    outline.Close();
    loft.AddWire(outline.Wire());
  }
  const TopoDS_Shape stump = ToSolid(loft.Shape()).shape;
  const std::vector<TopoDS_Face> top = {FaceAt(stump, 0, 0, 10)};
  const auto pyramid = [](double height) { return 4. / 3 * std::pow(height, 3); };
  const TopoDS_Shape higher = MoveFaces(stump, top, Shift(0, 0, 8)).shape;
  EXPECT_TRUE(IsSolid(higher, pyramid(20) - pyramid(2), 6));
  EXPECT_THROW(MoveFaces(stump, top, Shift(0, 0, 12)), KernelFailure);
}

// The surfaces of two walls that hardly bend at their edge do not tell where a corner on it lies, least of all when
// they miss each other a little.
TEST(MoveFaces, ACornerStaysOnAShallowEdge) {
  const double angle = 2 * std::numbers::pi / 180;
  const gp_Pnt centre(8, 4, 0), end = centre.Translated(gp_Vec(std::sin(angle), std::cos(angle), 0) * 2);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(10, 0, 0), gp_Pnt(10, 4, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(
      GC_MakeArcOfCircle(gp_Pnt(10, 4, 0), centre.Translated(gp_Vec(1, 1, 0).Normalized() * 2), end).Value()));
  const gp_Pnt corners[] = {end, {0, end.Y(), 0}, {0, 0, 0}, {10, 0, 0}};
  for (int i = 0; i < 3; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  const TopoDS_Shape exact = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 2));
  std::vector<TopoDS_Shape> skins;
  for (const TopoDS_Shape& face : CellsOf(exact, TopAbs_FACE))
    skins.push_back(face.IsSame(FaceAt(exact, 9.4142, 5.4142, 1)) ? face.Moved(Shift(0, 1.5e-3, 0)) : face);
  const TopoDS_Shape plate = ToSolid(Sew(skins, 4e-3).shape).shape;
  ASSERT_TRUE(IsValid(plate));
  const TopoDS_Shape higher = MoveFaces(plate, {FaceAt(plate, 5, 3, 2)}, Shift(0, 0, 0.1)).shape;
  EXPECT_TRUE(IsSolid(higher, 1.05 * Volume(exact), 7, 0.05));
}

// Where other faces swallow a small one, it goes, without a look at the rest of the body.
TEST(MoveFaces, ASliverGoesWhenItsNeighboursMeet) {
  const TopoDS_Face cut = BRepBuilderAPI_MakeFace(gp_Pln({10, 10, 9.99}, {1, 1, 1}), -50, 50, -50, 50);
  const TopoDS_Shape outside = BRepPrimAPI_MakePrism(cut, gp_Vec(1, 1, 1) * 50);
  const TopoDS_Shape block = Boolean(BooleanKind::Difference, Block(10, 10, 10), outside).shape;
  ASSERT_EQ(FaceCount(block), 7);
  const KernelResult result = MoveFaces(block, {FaceAt(block, 5, 5, 10)}, Shift(0, 0, -0.2), true);
  EXPECT_TRUE(IsValid(result.shape));
  EXPECT_EQ(FaceCount(result.shape), 6);
  EXPECT_NEAR(Volume(result.shape), 980, 1e-6);
  EXPECT_TRUE(result.history->IsRemoved(FaceAt(block, 9.997, 9.997, 9.997)));
}

// Four faces meet where the tab leaves the sheet. Above, a part of the end that it covered so far comes to light.
TEST(MoveFaces, AFaceRisesBesideALeaningTab) {
  const TopoDS_Shape tab = Leaning({{10, 0, 20}, {10, 6, 20}, {10, 2, 30}, {10, -4, 30}}, {20, 0, 0});
  const TopoDS_Shape sheet = Boolean(BooleanKind::Union, Block(40, 6, 20), tab).shape;
  const TopoDS_Shape result = MoveFaces(sheet, {FaceAt(sheet, 5, 3, 20)}, Shift(0, 0, 1)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(sheet) + 60, FaceCount(sheet) + 1));
  const std::vector<TopoDS_Face> topAndEnd = {FaceAt(sheet, 5, 3, 20), FaceAt(sheet, 0, 3, 10)};
  EXPECT_TRUE(IsSolid(MoveFaces(sheet, topAndEnd, Shift(-1, 0, 1)).shape, Volume(sheet) + 66 + 120, FaceCount(result)));
}

// A plug stands flush with the side of its board: the edge between the two sides rises with the board's top.
TEST(MoveFaces, EdgesWithinAPlaneGoWhereTheirEndsGo) {
  const TopoDS_Shape board = Block(100, 60, 10), plug = Block(20, 20, 30).Moved(Shift(40, 0, 0));
  const TopoDS_Shape both = Boolean(BooleanKind::Union, board, plug, false).shape;
  ASSERT_FALSE(FaceAt(both, 50, 0, 5).IsSame(FaceAt(both, 50, 0, 20))) << "the common side is parted";
  const TopoDS_Shape moved = MoveFaces(both, {FaceAt(both, 10, 40, 10)}, Shift(0, 0, 1)).shape;
  EXPECT_TRUE(IsValid(moved));
  EXPECT_EQ(FaceCount(moved), FaceCount(both));
  EXPECT_NEAR(Volume(moved), Volume(both) + 5600, 0.01);
}

// The same with a round plug: the seam below the top has corners of its own, and its arcs need not go on above that.
TEST(MoveFaces, BentSeamsWithinAPlaneFollow) {
  const TopoDS_Shape board = Block(100, 60, 10);
  const TopoDS_Shape hump =
      BRepAlgoAPI_Common(Cylinder({50, 0, 4}, 20, 20, gp::DY()), Block(100, 60, 30).Moved(Shift(0, 0, 4)));
  const TopoDS_Shape post =
      BRepAlgoAPI_Fuse(Cylinder({50, 0, 10}, 5, 20, gp::DY()), Block(10, 20, 20).Moved(Shift(45, 0, 10)));
  for (const TopoDS_Shape& plug : {hump, post}) {
    const TopoDS_Shape both = Boolean(BooleanKind::Union, board, plug, false).shape;
    const TopoDS_Shape higher = Boolean(BooleanKind::Union, Block(100, 60, 11), plug, false).shape;
    const TopoDS_Shape moved = MoveFaces(both, {FaceAt(both, 10, 40, 10)}, Shift(0, 0, 1)).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(higher), FaceCount(both)));
  }
}

TEST(MoveFaces, ConesGrowAndShrinkAtTheirBase) {
  const TopoDS_Shape cone = ToNormalForm(BRepPrimAPI_MakeCone(10, 0, 20).Solid()).shape;
  for (const double by : {1., -1.}) {
    const TopoDS_Shape result = MoveFaces(cone, {FaceAt(cone, 5, 0, 0)}, Shift(0, 0, -by)).shape;
    const double height = 20 + by;
    EXPECT_TRUE(IsSolid(result, std::numbers::pi * height * height * height / 12, 3, 1e-3)) << by;
  }
}

TEST(MoveFaces, FlatSidesOfCutBallsMoveBothWays) {
  const struct {
    double angle;
    int pieces;  // of the sphere, when it grows beyond its poles
  } balls[] = {{std::numbers::pi, 2}, {std::numbers::pi / 2, 1}};
  for (const auto& [angle, pieces] : balls) {
    const TopoDS_Shape ball = ToSolid(BRepPrimAPI_MakeSphere(10, angle).Shape()).shape;
    for (const double by : {0.5, -0.5}) {
      const TopoDS_Shape result =
          MoveFaces(ball, ContinuedFace(FaceGraph(ball), FaceAt(ball, 5, 0, 0)), Shift(0, -by, 0)).shape;
      const double disc = std::numbers::pi * (100 * by - by * by * by / 3);  // half of it on the quarter
      const double volume = angle * 2000 / 3 + disc * angle / std::numbers::pi;
      EXPECT_TRUE(IsSolid(result, volume, 2 + (by > 0 ? pieces : 1), 1e-3)) << angle << " " << by;
    }
  }
}

// A leaning neighbour begins right beside the point by which a face is known, and passes it as the face moves.
TEST(MoveFaces, AreFoundBesideALeaningNeighbour) {
  const TopoDS_Shape block = Block(10, 10, 10);
  const gp_Pnt known = PointAt(FaceAt(block, 5, 0, 5), InnerParameter(FaceAt(block, 5, 0, 5)));
  const gp_Pnt start(known.X() - 1, 0, known.Z() + 0.04);
  const TopoDS_Wire slope =
      BRepBuilderAPI_MakePolygon(start, {start.X(), 0, 11}, {start.X(), 0.4 * (11 - start.Z()), 11}, true);
  const TopoDS_Shape wedge = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(slope).Face(), gp_Vec(10, 0, 0));
  const TopoDS_Shape body = Boolean(BooleanKind::Difference, block, wedge).shape;
  const TopoDS_Face front = FaceAt(body, 1, 0, 5);
  const gp_Trsf way = Shift(0, -0.1, 0);
  const TopoDS_Shape result = MoveFaces(body, {front}, way).shape;
  EXPECT_LT(LocateInFace(FaceAt(result, 1, -0.1, 5), known.Transformed(Shift(0, -0.1, -1))), 0);
  EXPECT_GT(LocateInFace(FaceAt(result, 1, -0.1, 5), known.Transformed(way)), 0) << "the slope has passed it";
  EXPECT_EQ(FaultOfMove({body, result}, {{front, way}}).GetText(), "");
}

TEST(OffsetFaces, AddsMaterialOutwards) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 10), {{50, 30, 0}}, 5);
  const std::vector<TopoDS_Face> hole = ContinuedFace(FaceGraph(plate), FaceAt(plate, 50, 35, 5));
  EXPECT_NEAR(Volume(OffsetFaces(plate, hole, 2).shape), 60000 - std::numbers::pi * 9 * 10, 0.01);
  EXPECT_NEAR(Volume(OffsetFaces(plate, {FaceAt(plate, 10, 10, 10)}, -2).shape), 0.8 * Volume(plate), 0.01);
  EXPECT_THROW(OffsetFaces(plate, hole, 6), KernelFailure);
}

// A top that turns away from the wall of a groove by next to nothing: they meet in a line, not in an ellipse that is
// longer than a file can tell.
TEST(MoveFaces, KeepsBordersOfGroovesStraight) {
  const TopoDS_Shape block = BRepAlgoAPI_Cut(Block(30, 20, 10), Cylinder({15, -5, 11}, 4, 40, gp::DY())).Shape();
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1({0, 0, 10}, gp::DX()), 1e-8);
  const TopoDS_Shape higher = MoveFaces(block, {FaceAt(block, 5, 10, 10)}, Shift(0, 0, 0.5) * turn, true).shape;
  for (const TopoDS_Shape& edge : CellsOf(higher, TopAbs_EDGE))
    EXPECT_NE(BRepAdaptor_Curve(TopoDS::Edge(edge)).GetType(), GeomAbs_Ellipse);
}

// The walls lean to both sides of a belt, so that four faces meet in its corners, and these are rough.
// Losing the whole boss is no more than its wall could have swept over, but that got wider.
TEST(OffsetFaces, WhatGrowsLosesNothing) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, plate, Cylinder({50, 30, 10}, 5, 5)).shape;
  const std::vector<TopoDS_Face> wall = {FaceAt(boss, 50, 35, 12), FaceAt(boss, 50, 25, 12)};
  const gp_Ax3 axis(gp_Pnt(50, 30, 10), gp::DZ());
  FaceChange next;
  next.support = {new Geom_CylindricalSurface(axis, 6), {}};
  next.carry = [](const gp_Pnt& point) {
    const gp_Pnt centre(50, 30, point.Z());
    return centre.Translated(gp_Vec(centre, point) * 1.2);
  };
  FaceChanges changes(boss);
  for (const TopoDS_Face& face : wall) changes.Set(changes.graph.FindFace(face), next);
  const KernelResult wider = OffsetFaces(boss, wall, 1);
  EXPECT_TRUE(SweepIsPlausible(boss, SolidChange(boss, wider.shape).exchanged, *wider.history, changes, false));
  EXPECT_FALSE(SweepIsPlausible(boss, SolidChange(boss, plate).exchanged, {}, changes, false));
}

TEST(OffsetFaces, RoughCornersOfFourFacesOpen) {
  BRepOffsetAPI_ThruSections sides(true, true);
  for (const auto& [x, y, z] :
       {std::array{2.172, 2.502, 0.051}, {2.248, 2.553, 0.48}, {2.248, 2.553, 0.765}, {2.07, 2.527, 1.194}}) {
    BRepBuilderAPI_MakePolygon outline({x, y, z}, {-x, y, z}, {-x, -y, z}, {x, -y, z}, true);
    sides.AddWire(outline.Wire());
  }
  const TopoDS_Shape body = ToSolid(sides.Shape()).shape;
  for (const TopoDS_Shape& corner : CellsOf(body, TopAbs_VERTEX))
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 7e-4);
  for (const double depth : {0.03, 0.05106}) {
    std::vector<TopoDS_Face> all;
    for (const TopoDS_Shape& face : CellsOf(body, TopAbs_FACE)) all.push_back(TopoDS::Face(face));
    const TopoDS_Shape inset = OffsetFaces(body, all, -depth).shape;
    EXPECT_TRUE(IsValid(inset));
    EXPECT_EQ(FaceCount(inset), 14);
    EXPECT_NEAR(Volume(inset), Volume(body) - MeasureArea(body).amount * depth, 0.15);
  }
}

// Sliding along itself makes no difference to a plane, nor to the rounds that end at it or lead from it to others.
TEST(MoveFaces, NeighboursFollowOnlyTheWayAcrossAPlane) {
  const TopoDS_Shape foot = BRepPrimAPI_MakeCone(gp_Ax2({0, 0, 17}, gp::DZ()), 13, 10, 3).Solid();
  const TopoDS_Shape slotted = BRepAlgoAPI_Cut(BRepAlgoAPI_Fuse(Cylinder({0, 0, 0}, 10, 40), foot),
                                               BRepPrimAPI_MakeBox({-1, -20, 20}, {1, 20, 41}).Solid());
  BRepFilletAPI_MakeFillet rounds(slotted);
  for (const double x : {-1, 1})
    for (const double y : {-std::sqrt(99), std::sqrt(99)}) rounds.Add(0.8, EdgeAt(slotted, x, y, 30));
  const TopoDS_Shape pin = ToNormalForm(rounds.Shape()).shape;
  const auto moved = [](const TopoDS_Shape& solid, const std::vector<gp_Pnt>& points, const gp_Trsf& way) {
    std::vector<TopoDS_Face> faces;
    for (const gp_Pnt& point : points) faces.push_back(FaceAt(solid, point));
    return MoveFaces(solid, faces, way, true).shape;
  };
  const gp_Pnt floor(0, 0, 20), wall(-1, 0, 30);
  const TopoDS_Shape raised = moved(pin, {floor}, Shift(0, 0, 0.25));
  for (const double along : {0.25, 3.})
    EXPECT_TRUE(IsSolid(moved(pin, {floor}, Shift(along, 0, 0.25)), MeasureVolume(raised).amount, 17));
  const double both = MeasureVolume(moved(raised, {wall}, Shift(0.25, 0, 0))).amount;
  EXPECT_TRUE(IsSolid(moved(pin, {floor, wall}, Shift(0.25, 0, 0.25)), both, 17));
}

// Its round touched the tongue's underside, and crosses that on both sides of its top as soon as it is higher.
// The flat on the end of a spring runs out into a sharp tip, and begins in the middle of the wire.
TEST(MoveFaces, TheFlatEndOfASpringMovesBothWays) {
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({4, 0, 0}, gp::DY()), 5 * std::numbers::pi / 180);
  const TopoDS_Shape coil = BRepPrimAPI_MakeTorus(4, 0.45, std::numbers::pi).Solid().Moved(lean);
  const TopoDS_Shape below = BRepPrimAPI_MakeBox(gp_Pnt(-9, -9, -9), gp_Pnt(9, 9, 0)).Solid();
  const auto cutAt = [&](double height) { return Volume(BRepAlgoAPI_Cut(coil, below.Moved(Shift(0, 0, height)))); };
  const TopoDS_Shape spring = ToNormalForm(BRepAlgoAPI_Cut(coil, below)).shape;
  for (const double way : {0.02, -0.02}) {
    const TopoDS_Shape moved = MoveFaces(spring, {FaceAt(spring, 3.9, 1, 0)}, Shift(0, 0, way)).shape;
    EXPECT_TRUE(IsSolid(moved, cutAt(way), FaceCount(spring), 1e-3)) << "by " << way;
  }
}

// The slab comes down over a bar with round edges, which bends under it: the border between the rounds is an ellipse.
TEST(MoveFaces, CutArcsDownToAnyRemnant) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner :
       {gp_Pnt(0, 0, 0), gp_Pnt(0, 20, 0), gp_Pnt(0, 20, 10), gp_Pnt(0, 10, 12), gp_Pnt(0, 0, 12)})
    outline.Add(corner);
  outline.Close();
  const TopoDS_Shape bar =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(6, 0, 0)).Shape();
  BRepFilletAPI_MakeFillet rounded(bar);
  for (const double x : {0., 6.})
    for (const gp_Pnt& place : {gp_Pnt(x, 5, 12), gp_Pnt(x, 15, 11)}) rounded.Add(2, EdgeAt(bar, place));
  const TopoDS_Shape slab = BRepPrimAPI_MakeBox(gp_Pnt(-5, -5, 11.5), gp_Pnt(11, 25, 20)).Solid();
  const TopoDS_Shape body = Boolean(BooleanKind::Union, rounded.Shape(), slab).shape;
  for (const double way : {0.5, 1.4, 1.49}) {
    gp_Trsf down;
    down.SetTranslation(gp_Vec(0, 0, -way));
    const TopoDS_Shape low = BRepPrimAPI_MakeBox(gp_Pnt(-5, -5, 11.5 - way), gp_Pnt(11, 25, 20)).Solid();
    const double volume = Volume(Boolean(BooleanKind::Union, rounded.Shape(), low).shape);
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, -3, 0, 11.5)}, down, true).shape;
    EXPECT_TRUE(IsSolid(result, volume, FaceCount(body))) << way;
  }
}

// As sharp as a burr, but it was there before.
TEST(Folds, TheLedgeAroundTheDrilledTipOfASocketStaysAsItsSideMoves) {
  const TopoDS_Shape tip = BRepPrimAPI_MakeCone(gp_Ax2({10, 10, 15}, -gp::DZ()), 4, 0, 2).Solid();
  const auto socket = [&](double side) {
    const TopoDS_Shape hole = BRepPrimAPI_MakeBox(gp_Pnt(side, 8, 15), gp_Pnt(12, 12, 20)).Solid();
    return Boolean(BooleanKind::Difference, Block(20, 20, 20), Boolean(BooleanKind::Union, tip, hole).shape).shape;
  };
  const TopoDS_Shape after = socket(8.5);
  EXPECT_TRUE(WithoutFoldsBesideRounds(socket(8), after, BooleanKind::Union).shape.IsSame(after));
}

// The arc of its head has its centre a little beside the axis: the torus of the head runs through itself.
TEST(MoveFaces, TheTopOfAButtonHeadMoves) {
  const auto head = [](double beside, double top) {
    const Handle(Geom_Surface) arc = new Geom_ToroidalSurface(gp_Ax3(), std::abs(beside), 10);
    const auto at = [&](double z) { return beside < 0 ? std::numbers::pi - std::asin(z / 10) : std::asin(z / 10); };
    const auto [from, to] = std::minmax({at(0), at(top)});
    BRepBuilderAPI_Sewing faces;
    faces.Add(BRepBuilderAPI_MakeFace(arc, 0, 2 * std::numbers::pi, from, to, 1e-7));
    for (const double z : {0., top}) {
      const gp_Circ border(gp_Ax2({0, 0, z}, gp::DZ()), std::sqrt(100 - z * z) + beside);
      faces.Add(BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(border))));
    }
    faces.Perform();
    return ToSolid(faces.SewedShape()).shape;
  };
  for (const double beside : {-0.02, -0.001, 0.02})
    for (const double way : {1., -1.}) {
      const TopoDS_Shape screw = head(beside, 6), wanted = head(beside, 6 + way);
      const TopoDS_Shape result = MoveFaces(screw, {FaceAt(screw, 0, 0, 6)}, Shift(0, 0, way)).shape;
      EXPECT_TRUE(IsSolid(result, Volume(wanted), FaceCount(wanted))) << beside << " " << way;
    }
}

// The walls beside its side lean away from each other: farther on, the space between them comes out of the ball.
TEST(MoveFaces, TheSideOfASocketInABallFillsNothingOutsideOfThat) {
  constexpr double Top = 2.725, Depth = 1, Way = 1.19;
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(3).Solid();
  const TopoDS_Shape room = BRepPrimAPI_MakeBox(gp_Pnt(-5, -5, 1), gp_Pnt(5, 5, Top)).Solid();
  BRepBuilderAPI_MakePolygon outline;
  for (int i = 0; i < 6; i++) {
    const double angle = (2 * i + 1) * std::numbers::pi / 6, radius = 2 / std::sqrt(3);
    outline.Add(gp_Pnt(radius * std::cos(angle), radius * std::sin(angle), Top - Depth));
  }
  outline.Close();
  const TopoDS_Shape hole = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, Depth));
  const TopoDS_Shape head = Boolean(BooleanKind::Intersection, ball, room).shape;
  const TopoDS_Shape screw = Boolean(BooleanKind::Difference, head, hole).shape;
  const double left = 2 - Way;  // of the width, between the two walls at the other side
  const double socket = Depth * left * (2 + left) / std::sqrt(3);
  for (const double turn : {0., 1.2345}) {
    gp_Trsf place;
    place.SetRotation({{3, -5, 11}, {0.3, 0.5, 0.8}}, turn);
    const TopoDS_Shape placed = BRepBuilderAPI_Transform(screw, place, true);
    const TopoDS_Face side = FaceAt(placed, gp_Pnt(1, 0.05, Top - Depth / 2).Transformed(place));
    gp_Trsf motion;
    motion.SetTranslation(gp_Vec(-Way, 0, 0).Transformed(place));
    const TopoDS_Shape result = MoveFaces(placed, {side}, motion).shape;
    EXPECT_TRUE(IsSolid(result, Volume(head) - socket, FaceCount(screw) - 2, 1e-5)) << turn;
  }
}

// Where it gets beyond the ball, that is whole again.
TEST(MoveFaces, AFlatLeavesTheBallThatItWasCutOff) {
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Pnt(20, 20, 12), 10).Solid();
  const auto knob = [&](double top) {
    return Boolean(BooleanKind::Union, Block(40, 40, 5),
                   Boolean(BooleanKind::Intersection, ball, Block(40, 40, top)).shape)
        .shape;
  };
  const TopoDS_Shape flat = knob(18), whole = knob(30);
  const TopoDS_Shape result = MoveFaces(flat, {FaceAt(flat, 20, 20, 18)}, Shift(0, 0, 7)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(whole), FaceCount(whole)));
}

// It gets wider with them. Beyond their end, upright sides would start from where it was.
TEST(MoveFaces, ATopBetweenHollowSidesRisesAsFarAsTheyReach) {
  const auto between = [](double top) {
    TopoDS_Shape block = Block(20, 40, top);
    for (const double y : {0., 40.})
      block = Boolean(BooleanKind::Difference, block, Cylinder({-1, y, 20}, 12, 22, gp::DX())).shape;
    return block;
  };
  const TopoDS_Shape low = between(23), wanted = between(31);
  const std::vector<TopoDS_Face> top{FaceAt(low, 10, 20, 23)};
  EXPECT_TRUE(IsSolid(MoveFaces(low, top, Shift(0, 0, 8)).shape, Volume(wanted), FaceCount(wanted)));
  EXPECT_THROW(MoveFaces(low, top, Shift(0, 0, 10)), KernelFailure);
}

TEST(ReplaceSurfaces, TheDirectionOfTheSurfaceDoesNotMatter) {
  const TopoDS_Shape block = Block(100, 60, 40);
  for (double up : {1., -1.}) {
    const Handle(Geom_Surface) slope = new Geom_Plane(gp_Pnt(0, 0, 40), gp_Dir(-0.1 * up, 0, up));
    const TopoDS_Shape result = ReplaceSurfaces(block, {{FaceAt(block, 50, 30, 40), slope}}).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), 270000, 0.01);
  }
  const Handle(Geom_Surface) dome = new Geom_CylindricalSurface(gp_Ax3(gp_Pnt(0, 30, 0), gp::DX()), 50);
  const TopoDS_Shape result = ReplaceSurfaces(block, {{FaceAt(block, 50, 30, 40), dome}}).shape;
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), 100 * (60 * 40 + 2500 * std::asin(0.6) - 1200), 0.01);
}

}  // namespace
