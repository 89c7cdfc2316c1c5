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
#include <BRepFeat_SplitShape.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_MakePipeShell.hxx>
#include <BRepOffsetAPI_MakeThickSolid.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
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
#include "FaceGraph.h"
#include "FoldsKernel.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "SweepCheckKernel.h"
#include "UntangleKernel.h"

using namespace kernel_test;

namespace {

gp_Trsf Shift(double x, double y, double z) {
  gp_Trsf motion;
  motion.SetTranslation({x, y, z});
  return motion;
}

TopoDS_Shape Drilled(TopoDS_Shape block, const std::vector<gp_Pnt>& feet, double radius) {
  for (const gp_Pnt& foot : feet) block = BRepAlgoAPI_Cut(block, Cylinder(foot.Translated({0, 0, -1}), radius, 200));
  return ToNormalForm(block).shape;
}

int Shared(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(a, TopAbs_FACE, faces);
  int count = 0;
  for (const TopoDS_Shape& face : CellsOf(b, TopAbs_FACE)) count += faces.Contains(face);
  return count;
}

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

// A corner of a plate whose edge is round all over, with a parting line. The rounds still fill its thickness.
TEST(MoveFaces, APlateWithARoundEdgeGetsThicker) {
  const auto make = [](double height) {
    const double radius = height / 2, over = radius * std::sqrt(0.5);
    BRepBuilderAPI_MakePolygon flat;
    for (const auto& [x, z] : {std::pair(10., height), {0., height}, {0., 0.}, {10., 0.}}) flat.Add(gp_Pnt(x, 0, z));
    BRepBuilderAPI_MakeWire section(flat.Wire());
    const gp_Pnt foot(10, 0, 0), parting(10 + radius, 0, radius), top(10, 0, height);
    section.Add(
        BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(foot, gp_Pnt(10 + over, 0, radius - over), parting).Value()));
    section.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(parting, gp_Pnt(10 + over, 0, radius + over), top).Value()));
    const TopoDS_Face end = BRepBuilderAPI_MakeFace(section.Wire());
    gp_Trsf turn;
    turn.SetRotation(gp::OZ(), std::numbers::pi / 2);
    const TopoDS_Shape corner = BRepPrimAPI_MakeRevol(end, gp::OZ(), std::numbers::pi / 2);
    const TopoDS_Shape sides[] = {BRepPrimAPI_MakePrism(end, gp_Vec(0, -20, 0)),
                                  BRepPrimAPI_MakePrism(end.Moved(turn), gp_Vec(-20, 0, 0))};
    return ToSolid(Join({corner, sides[0], sides[1], Block(20, 20, height).Moved(Shift(-20, -20, 0))}).shape).shape;
  };
  const TopoDS_Shape plate = make(4);
  for (const double way : {0.2, -0.2}) {
    const TopoDS_Shape moved = MoveFaces(plate, {FaceAt(plate, -5, -5, 4)}, Shift(0, 0, way), true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(make(4 + way)), FaceCount(plate), 1e-4)) << way;
  }
}

TEST(MoveFaces, BothHalvesOfAHoleMoveAndOtherHolesStay) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 10), {{25, 30, 0}, {75, 30, 0}}, 5);
  const KernelResult result = MoveFaces(plate, {FaceAt(plate, 25, 35, 5), FaceAt(plate, 25, 25, 5)}, Shift(5, 0, 0));
  EXPECT_TRUE(IsSolid(result.shape, 58429.2037, 10));
  EXPECT_EQ(Shared(plate, result.shape), 6) << "all but top, bottom and the moved hole";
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

TEST(MoveFaces, PocketsBreakThroughAndBossesSinkIn) {
  gp_Trsf place = Shift(20, 20, 30), above = Shift(20, 20, 40);
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape pocket = Boolean(BooleanKind::Difference, block, Block(40, 20, 20).Moved(place)).shape;
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, block, Block(40, 20, 10).Moved(above)).shape;
  const struct {
    const char* name;
    const TopoDS_Shape& solid;
    gp_Pnt face;
    gp_Vec by;
    double volume;
  } cases[] = {
      {"through the bottom", pocket, {40, 30, 30}, {0, 0, -40}, 240000 - 40 * 20 * 40},
      {"just through the bottom", pocket, {40, 30, 30}, {0, 0, -30}, 240000 - 40 * 20 * 40},
      {"out of the side", pocket, {20, 30, 35}, {-25, 0, 0}, 240000 - 60 * 20 * 10},
      {"into the block", boss, {40, 30, 50}, {0, 0, -18}, 240000 - 40 * 20 * 8},
      {"twice its height", boss, {40, 30, 50}, {0, 0, -20}, 240000 - 40 * 20 * 10},
      {"deep into the block", boss, {40, 30, 50}, {0, 0, -40}, 240000 - 40 * 20 * 30},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const KernelResult result =
        MoveFaces(it.solid, {FaceAt(it.solid, it.face)}, Shift(it.by.X(), it.by.Y(), it.by.Z()));
    EXPECT_TRUE(IsValid(result.shape));
    EXPECT_NEAR(Volume(result.shape), it.volume, 0.01);
  }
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

// A bevel gets wider as it sinks into its tooth, and could reach the next one.
TEST(MoveFaces, ASinkingBevelStaysWithinItsTooth) {
  TopoDS_Shape teeth = Block(34, 18, 10);  // on a ridge, from 0 to 10 and from 14 to 24
  for (const double gap : {10., 24.})
    teeth =
        BRepAlgoAPI_Cut(teeth, BRepPrimAPI_MakeBox(gp_Pnt(gap, 10, -1), gp_Pnt(gap == 10 ? 14 : 35, 19, 11)).Solid());
  const TopoDS_Shape solid = Chamfer(teeth, {{{EdgeAt(teeth, 24, 14, 10)}, 2}}).shape;
  const TopoDS_Face bevel = FaceAt(solid, 23, 14, 9);
  for (const auto& [way, left] : {std::pair{7., 8.}, {10., 0.}}) {  // of a section of 98
    const TopoDS_Shape sunk = MoveFaces(solid, {bevel}, Shift(-way, 0, -way)).shape;
    EXPECT_TRUE(IsValid(sunk)) << way;
    EXPECT_NEAR(Volume(sunk), Volume(solid) - (98 - left) * 8, 1e-5) << way;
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

// A boss of two halves, on a plate: the seam between them runs over its top and down its sides, which stay on their
// planes when the boss moves along these.
TEST(MoveFaces, ASeamGoesAlongWithItsBoss) {
  TopoDS_Shape solid = Block(60, 30, 5);
  for (const double x : {20, 30}) solid = BRepAlgoAPI_Fuse(solid, Block(10, 20, 5).Moved(Shift(x, 5, 5)));
  std::vector<TopoDS_Face> boss = {FaceAt(solid, 20, 15, 8), FaceAt(solid, 40, 15, 8)};
  for (const double x : {25, 35})
    for (const gp_Pnt& inside : {gp_Pnt(x, 5, 8), gp_Pnt(x, 25, 8), gp_Pnt(x, 15, 10)})
      boss.push_back(FaceAt(solid, inside));
  const TopoDS_Shape moved = MoveFaces(solid, boss, Shift(7, 0, 0)).shape;
  EXPECT_TRUE(IsSolid(moved, 11000, FaceCount(solid)));
  for (const double x : {32, 42}) {
    EXPECT_NEAR(MeasureArea(FaceAt(moved, x, 15, 10)).amount, 200, 1e-6);
    EXPECT_NEAR(MeasureArea(FaceAt(moved, x, 5, 8)).amount, 50, 1e-6);
  }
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

// Their surfaces end at the top, and booleans lose what lies beyond: what was there already was added again.
TEST(MoveFaces, LeaningFreeFormsGrowIntoWhatHangsOverThem) {
  for (const double bow : {0., 1.}) {  // else they are flat
    BRepOffsetAPI_ThruSections loft(true, bow == 0);
    for (const auto& [height, half] : {std::pair{0., 20.}, {5., 15 + bow}, {10., 10.}})
      loft.AddWire(BRepBuilderAPI_MakePolygon({-half, -half, height}, {half, -half, height}, {half, half, height},
                                              {-half, half, height}, true));
    const TopoDS_Shape post = BRepPrimAPI_MakeBox({-5, -25, 0}, {5, -18, 20}).Solid(),
                       arm = BRepPrimAPI_MakeBox({-5, -25, 12}, {5, 0, 15}).Solid();
    const auto risen = [&](const TopoDS_Shape& solid) {
      return MoveFaces(solid, {FaceAt(solid, 7, 7, 10)}, Shift(0, 0, 4)).shape;
    };
    const TopoDS_Shape stump = ToSolid(loft.Shape()).shape,
                       held = ToSolid(BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(stump, post), arm)).shape;
    const TopoDS_Shape whole = BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(risen(stump), post), arm);
    EXPECT_TRUE(IsSolid(risen(held), Volume(whole), FaceCount(held))) << bow;
  }
}

// The straight side of a plate runs into a round corner at an angle of 1.4 degrees. Outwards it would leave that
// behind.
TEST(MoveFaces, AnAlmostSmoothNeighbourFollows) {
  const double angle = 1.4 * std::numbers::pi / 180;
  const gp_Pnt centre(30 - 3 * std::sin(angle), 3 * std::cos(angle), 0), end = centre.Translated({3, 0, 0});
  const gp_Pnt over = centre.Translated(gp_Vec(1, -1, 0).Normalized() * 3);
  BRepBuilderAPI_MakeWire outline;
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(30, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(gp_Pnt(30, 0, 0), over, end).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(end, gp_Pnt(end.X(), 20, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(end.X(), 20, 0), gp_Pnt(0, 20, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt(0, 0, 0)));
  const TopoDS_Shape plate =
      ToSolid(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 2)).Shape()).shape;
  for (const double by : {0.02, 0.1}) {
    const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 15, 0, 1)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result) - Volume(plate), 2 * by * end.X(), 1e-4);
  }
}

// A free-form wall leads from one side of a plate to another and bends by 0.8 degrees where it meets them.
TEST(MoveFaces, AnAlmostSmoothTransitionIsShapedAnew) {
  TColgp_Array1OfPnt poles(1, 4);
  const double rise = 10 * std::tan(0.8 * std::numbers::pi / 180);
  poles(1) = {30, 0, 0}, poles(2) = {40, rise, 0}, poles(3) = {50, 6 - rise, 0}, poles(4) = {60, 6, 0};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(30, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  const gp_Pnt corners[] = {{60, 6, 0}, {90, 6, 0}, {90, 20, 0}, {0, 20, 0}, {0, 0, 0}};
  for (int i = 0; i < 4; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
  const TopoDS_Shape plate = ToSolid(BRepBuilderAPI_NurbsConvert(bar).Shape()).shape;
  for (const double by : {0.5, -0.5}) {
    const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 15, 0, 5)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsSolid(result, Volume(plate) + 10 * by * (30 + 15), 8, 30));
  }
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

TopoDS_Shape Leaning(const std::vector<gp_Pnt>& profile, const gp_Vec& along) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& point : profile) outline.Add(point);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), along).Shape();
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

// The ledge touches the bore in a line that ends at its rounded rim. Lower down it leaves the bore, and the rim goes on
// between both.
TEST(MoveFaces, ALedgeLeavesABoreThatItTouched) {
  const TopoDS_Shape bored =
      Boolean(BooleanKind::Difference, Block(10, 10, 15), Cylinder({-1, 5, 7}, 2, 12, gp::DX())).shape;
  const TopoDS_Shape rounded = Fillet(bored, {{{EdgeAt(bored, 10, 6.4, 8.4), EdgeAt(bored, 10, 3.6, 5.6)}, 0.5}}).shape;
  const auto withLedge = [&](double height) {
    return Boolean(BooleanKind::Union, rounded, Block(11, 10, height).Moved(Shift(9, 0, 0))).shape;
  };
  const TopoDS_Shape body = withLedge(5);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 15, 5, 5)}, Shift(0, 0, -0.1)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(withLedge(4.9)), FaceCount(withLedge(4.9))));
}

// A shaft with a keyway 4 wide, and a hole as wide that comes from below and touches both of its sides.
TEST(MoveFaces, TheSideOfAKeywayMovesBesideAHoleAsWide) {
  const double radius = 20, floor = 15, length = 20;
  const TopoDS_Shape keyed = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, radius, length, gp::DY()),
                                     Block(4, length, radius).Moved(Shift(-2, 0, floor)))
                                 .shape;
  const TopoDS_Shape shaft =
      Boolean(BooleanKind::Difference, keyed, Cylinder({0, length / 2, -radius}, 2, radius + floor)).shape;
  const auto sectionTo = [&](double x) {
    return (x * std::sqrt(radius * radius - x * x) + radius * radius * std::asin(x / radius)) / 2 - floor * x;
  };
  for (const double side : {1.5, 1.9, 2.3}) {
    const KernelResult moved = MoveFaces(shaft, {FaceAt(shaft, 2, 2, 17)}, Shift(side - 2, 0, 0));
    const double gain = length * (sectionTo(2) - sectionTo(side));
    EXPECT_TRUE(IsValid(moved.shape)) << side;
    EXPECT_NEAR(Volume(moved.shape) - Volume(shaft), gain, 1e-3 * std::abs(gain)) << side;
  }
}

// Corners and edges that lie as near to each other become one, as in files of other systems.
static TopoDS_Shape JoinedRoughly(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double ROUGH = 1e-4;
  BRepAlgoAPI_Fuse join;
  TopTools_ListOfShape first, second;
  first.Append(one), second.Append(other);
  join.SetArguments(first), join.SetTools(second);
  join.SetFuzzyValue(ROUGH);
  join.Build();
  return CellsOf(join.Shape(), TopAbs_SOLID).front();
}

// The moulded body of a chip leans above its parting line only: there, its corners end in crescents narrower than the
// way. The side takes these along.
TEST(MoveFaces, RoundCornersPassEachOtherAtAPartingLine) {
  constexpr double LEAN = 0.2, RADIUS = 0.2;
  const auto rounded = [](const TopoDS_Shape& body, double depth) {
    std::vector<TopoDS_Edge> edges;
    for (const double x : {0., 8.})
      for (const double z : {0., depth}) edges.push_back(EdgeAt(body, x, 0, z));
    return Fillet(body, {{edges, RADIUS}}).shape;
  };
  const auto upper = [&](double depth) {
    const TopoDS_Shape wedge =
        BRepPrimAPI_MakeWedge(8 + 2 * LEAN, 2, depth + 2 * LEAN, 2 * LEAN, 2 * LEAN, 8, depth).Solid();
    return rounded(wedge.Moved(Shift(-LEAN, -1, -LEAN)), depth);
  };
  const TopoDS_Shape lower = rounded(Block(8, 2, 4).Moved(Shift(0, -1, 0)), 4);
  const TopoDS_Shape below = Block(10, 2, 6).Moved(Shift(-1, -2, -1));
  const TopoDS_Shape body = JoinedRoughly(Boolean(BooleanKind::Difference, upper(4), below).shape,
                                          Boolean(BooleanKind::Intersection, lower, below).shape);
  for (const double way : {0.01, -0.01}) {
    const TopoDS_Shape expected = Boolean(BooleanKind::Intersection, upper(4 + way), lower).shape;
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 4, 0.5, 3.9)}, Shift(0, 0, way), true).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), Volume(expected), 2e-4) << way;
  }
}

TEST(MoveFaces, AWallLeavesARibBehindThatItsBoreHadCut) {
  const TopoDS_Shape rib = BRepPrimAPI_MakeWedge(gp_Ax2({9, 6.5, 0}, -gp::DY(), gp::DX()), 8, 8, 3, 0).Solid();
  const auto withWallAt = [&](double x) {
    const TopoDS_Shape whole = Boolean(BooleanKind::Union, Block(x, 10, 15), rib).shape;
    return Boolean(BooleanKind::Difference, whole, Cylinder({-1, 5, 8.95}, 2, 12, gp::DX())).shape;
  };
  const TopoDS_Shape body = withWallAt(10), expected = withWallAt(10.1);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 10, 1, 14)}, Shift(0.1, 0, 0), true).shape;
  EXPECT_TRUE(IsSolid(result, Volume(expected), FaceCount(expected)));
  EXPECT_EQ(CellsOf(result, TopAbs_EDGE).size(), CellsOf(expected, TopAbs_EDGE).size());
}

TEST(MoveFaces, ARoundBelowABoreGetsIntoItAndOut) {
  const auto withFloorAt = [](double z) {
    const TopoDS_Shape block = Block(30, 20, 20 - z).Moved(Shift(0, 0, z));
    const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 15, 0, z)}, 3}}).shape;
    return Boolean(BooleanKind::Difference, rounded, Cylinder({14, -1, 6}, 2.9, 22, gp::DY())).shape;
  };
  for (const auto& [from, to] : {std::pair{0., 0.3}, {0.3, 0.}}) {
    const TopoDS_Shape body = withFloorAt(from), expected = withFloorAt(to);
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 15, 15, from)}, Shift(0, 0, to - from), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(expected), FaceCount(expected)));
    EXPECT_EQ(CellsOf(result, TopAbs_EDGE).size(), CellsOf(expected, TopAbs_EDGE).size());
  }
}

// The low end of a free-form hump goes under; the rest still leans.
TEST(MoveFaces, APlateRisesAroundAHump) {
  const TopoDS_Shape round = Cylinder({-15, 0, -4.45}, 4.5, 30, gp_Dir(1, 0, 0.08));
  const TopoDS_Shape part =
      Boolean(BooleanKind::Intersection, round, Block(20, 20, 20).Moved(Shift(-10, -10, -2))).shape;
  const TopoDS_Shape hump = ToSolid(BRepBuilderAPI_NurbsConvert(part).Shape()).shape;
  const auto plate = [&](double height) {
    return Boolean(BooleanKind::Union, Block(40, 20, 4 + height).Moved(Shift(-20, -10, -4)), hump).shape;
  };
  const TopoDS_Shape low = plate(0);
  const TopoDS_Shape result = MoveFaces(low, {FaceAt(low, -15, 0, 0)}, Shift(0, 0, 0.5)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(plate(0.5)), FaceCount(plate(0.5))));
}

// The skirt runs on smoothly from the middle of a block's side only, and ends there: its upper border goes along, the
// lower one stays.
TEST(MoveFaces, ASkirtThatTouchesInTheMiddleIsStretched) {
  BRepOffsetAPI_ThruSections skirt(true, true);
  for (const double depth : {0., 3.}) {
    const gp_Pnt corners[] = {{20, 0, -4 * depth}, {20, 16, -4 * depth}, {0, 16, -4 * depth}, {0, 0, -4 * depth}};
    TColgp_Array1OfPnt poles(1, 3);
    poles(1) = corners[3].Translated({0, depth, 0}), poles(2) = {10, -depth, -4 * depth};
    poles(3) = corners[0].Translated({0, depth, 0});
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    outline.Add(BRepBuilderAPI_MakeEdge(poles(3), corners[1]));
    outline.Add(BRepBuilderAPI_MakeEdge(corners[1], corners[2]));
    outline.Add(BRepBuilderAPI_MakeEdge(corners[2], poles(1)));
    skirt.AddWire(outline.Wire());
  }
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(20, 16, 10), ToSolid(skirt.Shape()).shape).shape;
  for (const double by : {0.1, -0.1}) {
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 10, 0, 5)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsSolid(result, Volume(body) + (20 * 10 + 20 * 12 / 2) * by, FaceCount(body)));
  }
}

// A block with one wall bent around a far axis; the edge where this meets the flat end is rounded.
TopoDS_Shape BentWall(double length) {
  const TopoDS_Shape round = Cylinder({50, -50, -10}, 100, 60);
  const TopoDS_Shape body = Boolean(BooleanKind::Intersection, Block(length, 60, 40), round).shape;
  return Fillet(body, {{{EdgeAt(body, length, -50 + std::sqrt(10000 - (length - 50) * (length - 50)), 20)}, 5}}).shape;
}

TopoDS_Shape RoundedHole(double x) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 20), {{x, 30, 0}}, 6);
  return Fillet(plate, {{{EdgeAt(plate, x, 36, 20), EdgeAt(plate, x, 24, 20)}, 2}}).shape;
}

TopoDS_Shape SmallCorner(double height) {
  const TopoDS_Shape block = Block(4, 2, height);
  return Fillet(block, {{{EdgeAt(block, 2, 0, height)}, 0.1},
                        {{EdgeAt(block, 4, 1, height)}, 0.1},
                        {{EdgeAt(block, 4, 0, height / 2)}, 0.1}})
      .shape;
}

// The fillets meet in a free-form patch.
TopoDS_Shape UnequalCorner(double height) {
  const TopoDS_Shape block = Block(40, 30, height);
  return Fillet(block, {{{EdgeAt(block, 20, 0, height)}, 2},
                        {{EdgeAt(block, 40, 15, height)}, 3},
                        {{EdgeAt(block, 40, 0, height / 2)}, 4}})
      .shape;
}

// The fillet between a flat end and a cone that stands askew on it is free-form all along.
TopoDS_Shape AskewCone(double height) {
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp_Ax2({0, 0, -40}, gp_Dir(0.1, 0, 1)), 30, 20, 100).Shape();
  const TopoDS_Shape body =
      Boolean(BooleanKind::Intersection, ToNormalForm(cone).shape,
              ToNormalForm(BRepPrimAPI_MakeBox(gp_Pnt(-60, -60, 0), gp_Pnt(60, 60, height)).Shape()).shape)
          .shape;
  std::vector<TopoDS_Edge> rim;
  for (const TopoDS_Shape& edge : CellsOf(FaceAt(body, 3, 0, height), TopAbs_EDGE)) rim.push_back(TopoDS::Edge(edge));
  return Fillet(body, {{rim, 3}}).shape;
}

// A slanted cut goes through the fillet, too.
TopoDS_Shape SlicedCone(double height) {
  const TopoDS_Shape away = BRepPrimAPI_MakeBox(gp_Ax2({12, -60, -20}, gp_Dir(-0.2, 0.3, 1)), 60, 160, 100).Shape();
  return Boolean(BooleanKind::Difference, AskewCone(height), ToNormalForm(away).shape).shape;
}

// The round at its foot is wider than those of its upright edges.
TopoDS_Shape PostOn(double floor) {
  const TopoDS_Shape post = Block(20, 20, 20).Moved(Shift(20, 20, 0));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(60, 60, floor), post).shape;
  std::vector<TopoDS_Edge> upright;
  for (const double x : {20, 40})
    for (const double y : {20, 40}) upright.push_back(EdgeAt(body, x, y, 15));
  const TopoDS_Shape rounded = Fillet(body, {{upright, 1}}).shape;
  return Fillet(rounded, {{SmoothChain(FaceGraph(rounded), EdgeAt(rounded, 30, 20, floor)), 1.5}}).shape;
}

// In solids from outside its mouth is one closed spline, which begins somewhere.
TEST(MoveFaces, ACrossHoleGoesAlongItsShaft) {
  const auto drilled = [](double z) {
    const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 0}, gp::DZ(), gp::DY()), 20, 100).Solid();
    const TopoDS_Shape drill = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 4, z}, gp::DX()), 5, 50).Solid();
    return OnlySolidOf(ToNormalForm(BRepAlgoAPI_Cut(shaft, drill)).shape);
  };
  const TopoDS_Shape shaft = drilled(50);
  std::vector<TopoDS_Face> hole = ContinuedFace(FaceGraph(shaft), FaceAt(shaft, 10, 9, 50));
  hole.push_back(FaceAt(shaft, 0, 4, 50));
  EXPECT_TRUE(IsSolid(MoveFaces(shaft, hole, Shift(0, 0, 7)).shape, Volume(drilled(57)), FaceCount(shaft)));
}

TEST(MoveFaces, FilletsFollowAndKeepTheirRadius) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape oneEdge = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 5}}).shape;
  const TopoDS_Shape corner =
      Fillet(block,
             {{{EdgeAt(block, 50, 0, 40)}, 5}, {{EdgeAt(block, 100, 30, 40)}, 5}, {{EdgeAt(block, 100, 0, 20)}, 5}})
          .shape;
  const struct {
    const char* name;
    TopoDS_Shape body;
    gp_Pnt face;
    gp_Vec by;
    double volume, within = 0.01;
  } cases[] = {
      {"one edge", oneEdge, {100, 30, 20}, {10, 0, 0}, 264000 - 214.6018},
      {"three edges and the corner between them", corner, {50, 30, 40}, {0, 0, 10}, 300000 - 1052.084 - 53.650},
      {"a step of a hundredth", SmallCorner(1), {2, 1, 1}, {0, 0, 0.01}, Volume(SmallCorner(1.01))},
      {"one support is round", BentWall(100), {100, 10, 20}, {5, 0, 0}, Volume(BentWall(105))},
      {"unequal fillets meet", UnequalCorner(20), {20, 15, 20}, {0, 0, 0.5}, Volume(UnequalCorner(20.5))},
      {"a free-form fillet", AskewCone(20), {3, 0, 20}, {0, 0, 0.3}, Volume(AskewCone(20.3)), 0.5},
      {"one that is cut off", SlicedCone(20), {3, 0, 20}, {0, 0, 0.3}, Volume(SlicedCone(20.3)), 0.05},
      {"a floor around a post", PostOn(10), {5, 5, 10}, {0, 0, -0.5}, Volume(PostOn(9.5))},
      {"a rounded hole moves far", RoundedHole(30), {30, 36, 10}, {40, 0, 0}, Volume(RoundedHole(30))},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape result =
        MoveFaces(c.body, ContinuedFace(FaceGraph(c.body), FaceAt(c.body, c.face)), Shift(c.by.X(), c.by.Y(), c.by.Z()))
            .shape;
    EXPECT_TRUE(IsSolid(result, c.volume, FaceCount(c.body), c.within));
  }
}

// A block whose sides lean inwards as far as its upright corners get sharper on their way up.
TopoDS_Shape LeaningBlock(double x, double y, double height, double radius, double in) {
  BRepOffsetAPI_ThruSections sides(true, true);
  for (const double z : {0., height}) {
    const double r = z ? radius - in : radius;
    const gp_Pnt centres[] = {
        {radius, radius, z}, {x - radius, radius, z}, {x - radius, y - radius, z}, {radius, y - radius, z}};
    BRepBuilderAPI_MakeWire outline;
    for (int i = 0; i < 4; i++) {
      const gp_Dir out(i == 1 || i == 2 ? 1 : -1, i < 2 ? -1 : 1, 0);
      const gp_Vec before(i % 2 ? 0 : out.X(), i % 2 ? out.Y() : 0, 0),
          after(i % 2 ? out.X() : 0, i % 2 ? 0 : out.Y(), 0);
      const gp_Pnt start = centres[i].Translated(before.Normalized() * r),
                   end = centres[i].Translated(after.Normalized() * r);
      const gp_Pnt& next = centres[(i + 1) % 4];
      outline.Add(
          BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(start, centres[i].Translated(gp_Vec(out) * r), end).Value()));
      outline.Add(BRepBuilderAPI_MakeEdge(end, next.Translated(after.Normalized() * r)));
    }
    sides.AddWire(outline);
  }
  return ToNormalForm(sides.Shape()).shape;
}

// Its sides lean by 2 degrees; one corner goes on as a post.
TopoDS_Shape WithCornerPost(double x, double y) {
  const double slope = std::tan(2 * std::numbers::pi / 180);
  const TopoDS_Shape post = BRepPrimAPI_MakeCone(gp_Ax2({3, 3, 0}, gp::DZ()), 3, 3 - 20 * slope, 20);
  return Boolean(BooleanKind::Union, LeaningBlock(x, y, 10, 3, 10 * slope), ToNormalForm(post).shape).shape;
}

// The kernel makes the rounds in the corners of a hollowed block as parallels to those outside, wider than their way.
// Some systems store all faces as splines, the flat ones included.
TEST(MoveFaces, AWallOfAHousingMovesWithItsRounds) {
  constexpr double Wall = 1.5, Inside = 2.7 - Wall;
  const TopoDS_Shape block = Block(50, 40, 20);
  BRepFilletAPI_MakeFillet upright(block);
  for (const double x : {0, 50})
    for (const double y : {0, 40}) upright.Add(3, EdgeAt(block, x, y, 9));
  BRepFilletAPI_MakeFillet below(upright.Shape());
  below.Add(2.7, EdgeAt(upright.Shape(), 25, 0, 0));
  TopTools_ListOfShape open;
  open.Append(FaceAt(below.Shape(), 25, 20, 20));
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(below.Shape(), open, -Wall, 1e-4, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  const TopoDS_Shape housing = ToSolid(hollow.Shape()).shape,
                     splines = ToSolid(BRepBuilderAPI_NurbsConvert(hollow.Shape()).Shape()).shape;

  const double section = (50 - 2 * Wall) * (20 - Wall) - 2 * (1 - std::numbers::pi / 4) * Inside * Inside;
  for (const TopoDS_Shape& solid : {housing, splines})
    for (double way : {0.5, -0.5}) {
      const TopoDS_Shape result = MoveFaces(solid, {FaceAt(solid, 25, Wall, 10)}, Shift(0, way, 0), true).shape;
      EXPECT_TRUE(IsSolid(result, Volume(housing) + way * section, FaceCount(housing)));
    }
}

// Some files store the corners of a housing as turned arcs.
TEST(MoveFaces, AWallMovesBesideTurnedCorners) {
  TopoDS_Shape block = Block(50, 40, 20);
  block = Fillet(block, {{{EdgeAt(block, 0, 0, 10), EdgeAt(block, 0, 40, 10)}, 6}}).shape;
  block = Fillet(block, {{{EdgeAt(block, 0, 20, 0)}, 3}}).shape;
  TopTools_ListOfShape open;
  open.Append(FaceAt(block, 25, 20, 20));
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(block, open, -1.5, 1e-4, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  const TopoDS_Shape housing = ToSolid(hollow.Shape()).shape;
  std::vector<SurfaceChange> turned;
  for (const TopoDS_Shape& face : CellsOf(housing, TopAbs_FACE))
    if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(BRep_Tool::Surface(TopoDS::Face(face))))
      turned.push_back({TopoDS::Face(face), new Geom_SurfaceOfRevolution(torus->UIso(0), torus->Axis())});
  const TopoDS_Shape stored = ReplaceSurfaces(housing, turned).shape;
  for (const double way : {0.2, -0.2}) {
    const auto moved = [&](const TopoDS_Shape& solid) {
      return MoveFaces(solid, {FaceAt(solid, 1.5, 20, 10)}, Shift(way, 0, 0), true).shape;
    };
    EXPECT_TRUE(IsSolid(moved(stored), Volume(moved(housing)), FaceCount(housing)));
  }
}

// Its round side touches the wall along a line above it.
TEST(MoveFaces, AHingeGetsAFootWhereItsWallMovesBack) {
  const TopoDS_Shape block = Block(10, 40, 20), wall = Fillet(block, {{{EdgeAt(block, 0, 0, 10)}, 3}}).shape;
  const TopoDS_Shape arm = BRepPrimAPI_MakeBox(gp_Pnt(-2.5, 10, 8), gp_Pnt(1, 20, 13)).Solid();
  const TopoDS_Shape hinge = BRepAlgoAPI_Fuse(arm, Cylinder({-2.5, 10, 13}, 2.5, 10, gp::DY()));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, wall, hinge).shape;
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 0, 30, 10)}, Shift(0.2, 0, 0)).shape;
  const double gain = -0.2 * 40 * 20 + 0.2 * 10 * 5;
  EXPECT_TRUE(IsSolid(result, Volume(body) + gain, FaceCount(body) + 1));
}

// An oval case with round edges, which came in two halves, and a pin that stands on the border between these.
TEST(MoveFaces, RoundsInPiecesFollowBesideAPin) {
  const auto box = [](const gp_Pnt& from, const gp_Pnt& to) { return BRepPrimAPI_MakeBox(from, to).Solid(); };
  const TopoDS_Shape oval =
      Join({box({0, -1.5, 0}, {5, 1.5, 5.5}), Cylinder({0, 0, 0}, 1.5, 5.5), Cylinder({5, 0, 0}, 1.5, 5.5)}).shape;
  BRepFilletAPI_MakeFillet rounds(oval);
  for (const double z : {0., 5.5}) rounds.Add(1.2, EdgeAt(oval, 2.5, 1.5, z));
  const TopoDS_Shape whole = Join({rounds.Shape(), Cylinder({0, 0, -4}, 0.35, 5)}).shape;
  const TopoDS_Shape back = BRepAlgoAPI_Cut(whole, box({-9, -9, -9}, {9, 0, 9})),
                     front = BRepAlgoAPI_Cut(whole, box({-9, 0, -9}, {9, 9, 9}));
  const TopoDS_Shape halves = TopExp_Explorer(BRepAlgoAPI_Fuse(back, front), TopAbs_SOLID).Current();
  ASSERT_GT(FaceCount(halves), FaceCount(whole));
  const auto moved = [](const TopoDS_Shape& solid, double way) {
    return MoveFaces(solid, {FaceAt(solid, 2.5, 1.5, 2.5)}, Shift(0, way, 0), true).shape;
  };
  for (const double way : {0.03, -0.03})
    EXPECT_NEAR(Volume(moved(halves, way)), Volume(moved(whole, way)), 1e-4) << way;
}

// Its bottom round touches the plate all around.
TEST(MoveFaces, APlateRisesAroundACanThatStandsOnIt) {
  const TopoDS_Shape can = Cylinder({20, 20, 10}, 8, 20);
  const std::vector<FilletRibbon> round{{{EdgeAt(can, 20, 28, 10), EdgeAt(can, 20, 12, 10)}, 2}};
  const auto on = [&](double height) {
    return Boolean(BooleanKind::Union, Fillet(can, round).shape, Block(40, 40, height)).shape;
  };
  const TopoDS_Shape body = on(10), wanted = on(10.05);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 2, 2, 10)}, Shift(0, 0, 0.05)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(wanted), FaceCount(wanted), 1e-4));
}

// The flat of a shaft just touches its bore: each half of it goes its way.
TEST(MoveFaces, AFlatThatTouchesABoreGoesAlone) {
  const double end = std::sqrt(11);
  const auto at = [](double x, double y) { return BRepBuilderAPI_MakeVertex({x, y, 0}).Vertex(); };
  const TopoDS_Vertex right = at(end, -5), touching = at(0, -5), there = at(0, -5), left = at(-end, -5), top = at(0, 5);
  const gp_Circ shaft(gp::XOY(), 6), bore(gp_Ax2(gp::Origin(), -gp::DZ()), 5);
  TopoDS_Wire outline;
  const BRep_Builder builder;
  builder.MakeWire(outline);
  for (const TopoDS_Edge& edge :
       {BRepBuilderAPI_MakeEdge(shaft, right, left).Edge(), BRepBuilderAPI_MakeEdge(left, touching).Edge(),
        BRepBuilderAPI_MakeEdge(bore, touching, top).Edge(), BRepBuilderAPI_MakeEdge(bore, top, there).Edge(),
        BRepBuilderAPI_MakeEdge(there, right).Edge()})
    builder.Add(outline, edge);
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(gp_Pln(), outline);
  BRepPrimAPI_MakePrism prism(section, gp_Vec(0, 0, 20));
  BRepTools_ReShape joined;  // both corners are one
  joined.Replace(prism.FirstShape(there), prism.FirstShape(touching));
  joined.Replace(prism.LastShape(there), prism.LastShape(touching));
  const TopoDS_Shape body = ToNormalForm(joined.Apply(prism.Shape())).shape;
  const auto under = [](double radius, double height) {  // the integral of half a disc's width
    return (height * std::sqrt(radius * radius - height * height) + radius * radius * std::asin(height / radius)) / 2;
  };
  const double lost = under(6, 5) - under(6, 4.8) - under(5, 5) + under(5, 4.8);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 2, -5, 10)}, Shift(0, 0.2, 0)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(body) - lost * 20, FaceCount(body), 1e-3));
}

// A side that nearly runs on into a round end gets farther than that reaches: it ends with a step where that is widest.
TEST(MoveFaces, ASideLeavesARoundEnd) {
  const double width = 15.96, past = std::sqrt(64 - width * width / 4);
  const TopoDS_Shape end = Cylinder({60 + past, width / 2, 0}, 8, 6);
  const TopoDS_Shape bar = Boolean(BooleanKind::Union, Block(60, width, 6), end).shape;
  const TopoDS_Shape result = MoveFaces(bar, {FaceAt(bar, 30, 0, 3)}, Shift(0, -0.2, 0)).shape;
  const double bulge = 64 * std::asin(past / 8) - past * width / 2;  // of the end, beyond the side
  EXPECT_TRUE(IsSolid(result, Volume(bar) + ((60 + past) * 0.2 - bulge / 2) * 6, FaceCount(bar) + 1, 1e-4));
}

// A fin of a heat sink, whose sides lean by 2 degrees: its round end just misses them. It gets as much wider as the
// fin.
TEST(MoveFaces, ARoundEndGrowsThoughItOnlyNearlyTouchesTheSides) {
  const double lean = std::tan(2 * std::numbers::pi / 180);
  const auto fin = Leaning({{-1, 30, 0}, {-1 - 30 * lean, 0, 0}, {1 + 30 * lean, 0, 0}, {1, 30, 0}}, gp_Vec(0, 0, 20));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, fin, Cylinder({0, 30, 0}, 1, 20)).shape;
  const gp_Vec out = gp_Vec(1, lean, 0).Normalized();
  for (const double way : {0.1, -0.1}) {
    const TopoDS_Shape result =
        MoveFaces(body, {FaceAt(body, 1 + 15 * lean, 15, 10)}, Shift(out.X() * way, out.Y() * way, 0)).shape;
    EXPECT_TRUE(
        IsSolid(result, Volume(body) + way * 20 * (30 + std::numbers::pi * (1 + way / 4) / 2), FaceCount(body), 0.2))
        << way;
  }
  gp_Trsf turn;  // about its middle: as much thicker at one end as thinner at the other
  turn.SetRotation(gp_Ax1(gp_Pnt(1 + 15 * lean, 15, 10), gp_Vec(-lean, 1, 0)), std::numbers::pi / 90);
  const TopoDS_Shape turned = MoveFaces(body, {FaceAt(body, 1 + 15 * lean, 15, 10)}, turn).shape;
  EXPECT_TRUE(IsSolid(turned, Volume(body), FaceCount(body), 0.5));
}

// The round ends of the slot become cones between the side that turns and the upright one. Level sections
// through these are ellipses, and as wide as the slot.
TEST(MoveFaces, TheSideOfASlotLeansWithItsRoundEnds) {
  const double angle = 3 * std::numbers::pi / 180, wider = std::tan(angle) / 2, flatter = std::tan(angle / 2);
  const double ends = std::numbers::pi * std::sqrt(1 - flatter * flatter) * (250 + wider * wider * 1000 / 12);
  TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(20, 10, 0), gp_Pnt(40, 20, 10)).Solid();
  for (const double x : {20., 40.}) slot = Boolean(BooleanKind::Union, slot, Cylinder({x, 15, 0}, 5, 10)).shape;
  const TopoDS_Shape plate = Boolean(BooleanKind::Difference, Block(60, 30, 10), slot).shape;
  for (const double side : {10., 20.}) {
    gp_Trsf lean;
    lean.SetRotation(gp_Ax1(gp_Pnt(30, side, 5), gp::DX()), angle);
    const KernelResult result = MoveFaces(plate, {FaceAt(plate, 30, side, 5)}, lean);
    EXPECT_TRUE(IsSolid(result.shape, 18000 - 2000 - ends, FaceCount(plate))) << side;
    const TopoDS_Shape back = MoveFaces(result.shape, {FaceAt(result.shape, 30, side, 5)}, lean.Inverted()).shape;
    EXPECT_TRUE(IsSolid(back, Volume(plate), FaceCount(plate))) << side;
  }
}

// A head with rounded edges below stands on a shaft that reaches out under them. The bits of the shaft that can be seen
// from above end where the rounds touch them: nothing bounds their way down.
TEST(MoveFaces, ABitOfAShaftDoesNotTakeOthersAlong) {
  const TopoDS_Shape block = Block(20, 20, 10);
  std::vector<FilletRibbon> rounds(1);
  rounds[0].radius = 1;
  for (const gp_Pnt& at : {gp_Pnt(10, 0, 0), gp_Pnt(20, 10, 0), gp_Pnt(10, 20, 0), gp_Pnt(0, 10, 0)})
    rounds[0].edges.push_back(EdgeAt(block, at.X(), at.Y(), at.Z()));
  const TopoDS_Shape head = Fillet(block, rounds).shape;
  const auto on = [&](double radius) {
    return Boolean(BooleanKind::Union, head, Cylinder({radius, 10, -20}, radius, 20, gp::DZ())).shape;
  };
  const TopoDS_Shape one = on(8), four = on(10);
  const TopoDS_Face bit = FaceAt(one, 0.5, 10, 0);
  const TopoDS_Shape sunk = MoveFaces(one, {bit}, Shift(0, 0, -4)).shape;
  EXPECT_TRUE(IsSolid(sunk, Volume(one) - 4 * MeasureArea(bit).amount, FaceCount(one) + 1));
  EXPECT_THROW(MoveFaces(four, {FaceAt(four, 0.5, 10, 0)}, Shift(0, 0, -4)), KernelFailure);
}

// With leaning walls, these corners are parallels to free forms.
TEST(MoveFaces, TheFloorOfAMouldedHousingMovesWithItsRounds) {
  const TopoDS_Shape block = BRepPrimAPI_MakeWedge(50, 20, 40, 1, 1, 49, 39).Solid();  // open at y = 0
  BRepFilletAPI_MakeFillet upright(block);
  for (const double x : {0.5, 49.5})
    for (const double z : {0.5, 39.5}) upright.Add(4, EdgeAt(block, x, 10, z));
  BRepFilletAPI_MakeFillet below(upright.Shape());
  below.Add(2.7, EdgeAt(upright.Shape(), 25, 20, 1));
  TopTools_ListOfShape open;
  open.Append(FaceAt(below.Shape(), 25, 0, 20));
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(below.Shape(), open, -2, 1e-4, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  const TopoDS_Shape housing = ToSolid(hollow.Shape()).shape;
  const TopoDS_Face floor = FaceAt(housing, 25, 18, 20);

  const TopoDS_Shape result = MoveFaces(housing, {floor}, Shift(0, -0.5, 0), true).shape;
  EXPECT_TRUE(IsValid(result));
  EXPECT_EQ(FaceCount(result), FaceCount(housing));
  const double gain = Volume(result) - Volume(housing);
  EXPECT_GT(gain, 0.5 * MeasureArea(floor).amount);
  EXPECT_LT(gain, 0.5 * 46 * 36);  // the opening
}

// The rounds run on below a shallow groove in the top: they are parted where its wall stands.
TEST(MoveFaces, AGroovedTopMovesInPieces) {
  const TopoDS_Shape block = Block(60, 20, 10);
  const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 30, 0, 10), EdgeAt(block, 30, 20, 10)}, 2}}).shape;
  const TopoDS_Shape body = Boolean(BooleanKind::Difference, rounded, Block(6, 22, 2).Moved(Shift(27, -1, 9.5))).shape;
  for (const auto& [by, faces] : {std::pair{0.1, 14}, {-0.1, 16}}) {  // a step down has walls of its own
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 10, 10, 10)}, Shift(0, 0, by), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(body) + 27 * 20 * by, faces));
  }
}

// The kernel stores the round between a flat side and a bent one as a free form.
// The top between the tabs passed for a round beside theirs: part of it went along with both.
TEST(MoveFaces, ATopStoredAsAFreeFormIsNoRoundBesideItsTabs) {
  TopoDS_Shape solid = BRepBuilderAPI_NurbsConvert(Block(10, 30, 10)).Shape();
  for (const double y : {5., 20.})
    solid = BRepAlgoAPI_Fuse(solid, BRepPrimAPI_MakeBox({10, y, 5}, {15, y + 5, 10}).Solid());
  solid = ToSolid(solid).shape;
  const KernelResult risen = MoveFaces(solid, {FaceAt(solid, 13, 7, 10)}, Shift(0, 0, 3));
  EXPECT_TRUE(IsSolid(risen.shape, 3250 + 350 * 3, FaceCount(solid)));
}

TEST(MoveFaces, RoundsStoredAsFreeFormsKeepTheirRadius) {
  constexpr double Radius = 3;
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = {40, 20, 0}, poles(2) = {20, 30, 0}, poles(3) = {0, 20, 0};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  outline.Add(BRepBuilderAPI_MakeEdge(poles(3), gp_Pnt(0, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(40, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(40, 0, 0), poles(1)));
  const TopoDS_Shape block = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
  BRepFilletAPI_MakeFillet fillet(block);
  fillet.Add(Radius, EdgeAt(block, 40, 20, 5));
  const TopoDS_Shape body = ToSolid(fillet.Shape()).shape;
  for (const double by : {0.2, -0.2}) {
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 40, 10, 5)}, Shift(by, 0, 0), true).shape;
    ASSERT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(body));
    const SurfaceForm round = FormOf(FaceAt(result, 39.5 + by, 18.5, 5));
    EXPECT_EQ(round.kind, SurfaceKind::Cylinder);
    EXPECT_NEAR(round.radius, Radius, 1e-4);
  }
}

TEST(MoveFaces, RoundCornersOfLeaningWallsFollow) {
  const TopoDS_Shape block = WithCornerPost(40, 30);
  for (const double by : {0.5, -0.5}) {
    const TopoDS_Shape result = MoveFaces(block, {FaceAt(block, 20, 0.17, 5)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(block));
    EXPECT_NEAR(Volume(result), Volume(WithCornerPost(40, 30 + by)), 0.01);
  }
}

// The walls of a lid lean by 1.5 degrees, but for a straight rim, and are round in the corners: one side moves as a
// whole.
TEST(MoveFaces, AStraightRimFollowsALeaningWall) {
  constexpr double Lean = 1.5 * std::numbers::pi / 180;
  const auto outline = [](double height) {
    const TopoDS_Shape block = Block(60, 40, height);
    std::vector<TopoDS_Edge> corners;
    for (const double x : {0., 60.})
      for (const double y : {0., 40.}) corners.push_back(EdgeAt(block, x, y, height / 2));
    return Fillet(block, {{corners, 5}}).shape;
  };
  const TopoDS_Shape upper = outline(12), rim = outline(1).Moved(Shift(0, 0, -1));
  BRepOffsetAPI_DraftAngle lean(upper);
  for (const TopoDS_Shape& face : CellsOf(upper, TopAbs_FACE))
    if (const gp_Pnt inside = PointAt(TopoDS::Face(face), InnerParameter(TopoDS::Face(face)));
        inside.Z() > 0.1 && inside.Z() < 11.9)
      lean.Add(TopoDS::Face(face), gp::DZ(), Lean, gp_Pln(gp::Origin(), gp::DZ()));
  const TopoDS_Shape lid = Boolean(BooleanKind::Union, lean.Shape(), rim).shape;
  for (const double by : {0.2, -0.2}) {
    const TopoDS_Shape result = MoveFaces(lid, {FaceAt(lid, 30, 0.15, 6)}, Shift(0, -by, 0), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(lid) + by * (60 * 13 - 12 * 12 * std::tan(Lean)), FaceCount(lid), 0.1));
  }
}

// Flat for 3, then down by 6 in an S.
// The corners of ramps go far along the ground.
TEST(MoveFaces, ARampMovesWithItsRoundCorners) {
  constexpr double Height = 0.5, In = 5;
  const TopoDS_Shape pad = LeaningBlock(40, 30, Height, 6, In);
  const gp_Vec out = gp_Vec(Height, 0, In).Normalized();
  for (const double by : {0.05, -0.05}) {
    const double longer = by / out.X();
    const TopoDS_Shape result =
        MoveFaces(pad, {FaceAt(pad, 40 - In / 2, 15, Height / 2)}, Shift(by * out.X(), 0, by * out.Z()), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(pad) + longer * (30 - In) * Height, FaceCount(pad), 1e-3));
  }
}

TEST(MoveFaces, ABentSideGrowsEvenlyWithItsFlatEnd) {
  const auto profile = [](double z) {
    TColgp_Array1OfPnt poles(1, 6);
    const gp_Pnt points[] = {{3, 0, 0}, {8, 0, 0}, {10, 0, -1}, {14, 0, -5}, {16, 0, -6}, {21, 0, -6}};
    for (int i = 0; i < 6; i++) poles(i + 1) = points[i].Translated({0, 0, z});
    return Handle(Geom_BezierCurve)(new Geom_BezierCurve(poles));
  };
  const Handle(Geom_BezierCurve) top = profile(0), bottom = profile(-0.3);
  BRepBuilderAPI_MakeWire outline;
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(3, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(top));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(21, 0, -6), gp_Pnt(21, 0, -6.3)));
  outline.Add(BRepBuilderAPI_MakeEdge(bottom));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(3, 0, -0.3), gp_Pnt(0, 0, -0.3)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, -0.3), gp_Pnt(0, 0, 0)));
  const TopoDS_Shape strip =
      ToSolid(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 12, 0)).Shape()).shape;
  const double area = MeasureArea(FaceAt(strip, 1.5, 6, 0)).amount + MeasureArea(FaceAt(strip, 12, 6, -3)).amount;
  for (const double by : {0.1, -0.1}) {
    const TopoDS_Shape result = MoveFaces(strip, {FaceAt(strip, 1.5, 6, 0)}, Shift(0, 0, by)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(strip));
    EXPECT_NEAR(Volume(result) - Volume(strip), by * area, 0.02);
  }
}

// A shaft along z with a hole across it; the lines that divide the two round faces start out from common corners.
TopoDS_Shape CrossDrilled(double aside, double radius) {
  return Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, 10, 40), Cylinder({-20, aside, 20}, radius, 40, gp::DX()))
      .shape;
}

TEST(MoveFaces, HolesMoveAcrossRoundFaces) {
  const TopoDS_Shape shaft = CrossDrilled(0, 4);
  const std::vector<TopoDS_Face> hole = ContinuedFace(FaceGraph(shaft), FaceAt(shaft, 0, 4, 20));
  const TopoDS_Shape moved = MoveFaces(shaft, hole, Shift(0, 3, 2)).shape;
  EXPECT_TRUE(IsValid(moved));
  EXPECT_NEAR(Volume(moved), Volume(CrossDrilled(3, 4)), 0.01);
  const TopoDS_Shape wider = OffsetFaces(shaft, hole, -2).shape;
  EXPECT_TRUE(IsValid(wider));
  EXPECT_NEAR(Volume(wider), Volume(CrossDrilled(0, 6)), 0.01);
}

TEST(MoveFaces, ABossMayHangOverTheBorder) {
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(100, 60, 10), Cylinder({30, 30, 5}, 8, 20)).shape;
  const std::vector<TopoDS_Face> boss = ContinuedFace(FaceGraph(body), FaceAt(body, 30, 38, 20));
  for (double by : {20., 65.}) {
    const TopoDS_Shape result = MoveFaces(body, boss, Shift(by, 0, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), 60000 + std::numbers::pi * 64 * 15, 0.01);
  }
}

// The hole stays, closed above; the pocket leaves the side open.
TEST(MoveFaces, BossesAndPocketsMoveOntoHolesAndOutOfTheSide) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 20), {{70, 30, 0}}, 5);
  const TopoDS_Shape box = Block(20, 20, 15).Moved(Shift(20, 20, 0));
  const double pin = std::numbers::pi * 25 * 20;
  const struct {
    const char* name;
    BooleanKind kind;
    double foot, end, by, volume;
  } cases[] = {
      {"a boss onto the hole", BooleanKind::Union, 20, 35, 40, 120000 - pin + 6000},
      {"a pocket half out of the side", BooleanKind::Difference, 12, 12, 70, 120000 - pin - 10 * 20 * 8},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape body = Boolean(c.kind, plate, box.Moved(Shift(0, 0, c.foot))).shape;
    std::vector<TopoDS_Face> feature = {FaceAt(body, 30, 30, c.end)};
    for (const gp_Pnt& at : {gp_Pnt(20, 30, 0), gp_Pnt(40, 30, 0), gp_Pnt(30, 20, 0), gp_Pnt(30, 40, 0)})
      feature.push_back(FaceAt(body, at.Translated({0, 0, (20 + c.end) / 2})));
    const TopoDS_Shape result = MoveFaces(body, feature, Shift(c.by, 0, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), c.volume, 0.01);
  }
}

TEST(MoveFaces, AFeatureMayTurn) {
  TopoDS_Shape plate =
      Boolean(BooleanKind::Difference, Block(100, 60, 20), Block(30, 10, 30).Moved(Shift(25, 25, -5))).shape;
  std::vector<TopoDS_Face> walls;
  for (const gp_Pnt& at : {gp_Pnt(25, 30, 10), gp_Pnt(55, 30, 10), gp_Pnt(40, 25, 10), gp_Pnt(40, 35, 10)})
    walls.push_back(FaceAt(plate, at));
  gp_Trsf turn;
  turn.SetRotation({{40, 30, 0}, gp::DZ()}, std::numbers::pi / 2);
  const TopoDS_Shape turned = MoveFaces(plate, walls, turn).shape;
  EXPECT_TRUE(IsValid(turned));
  EXPECT_NEAR(Volume(turned), 114000, 0.01);
  EXPECT_TRUE(FaceAt(turned, 40, 45, 10).IsSame(FaceAt(turned, 38, 45, 5))) << "the end of the slot";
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

TEST(MoveFaces, ARoundSeamStillTouchesTheSide) {
  const TopoDS_Shape plug =
      Boolean(BooleanKind::Intersection, Cylinder({20, 10, 0}, 10, 5), Block(14, 30, 5).Moved(Shift(13, 0, 0))).shape;
  const TopoDS_Shape around = Boolean(BooleanKind::Difference, Block(40, 30, 5), plug).shape;
  const TopoDS_Shape both = Boolean(BooleanKind::Union, around, plug, false).shape;
  for (const double way : {0.1, 0.5, -0.5}) {
    const TopoDS_Shape moved =
        MoveFaces(both, {FaceAt(both, 5, 0, 2), FaceAt(both, 35, 0, 2)}, Shift(0, way, 0), true).shape;
    EXPECT_TRUE(IsSolid(moved, 40 * (30 - way) * 5, FaceCount(both))) << way;
  }
}

// Nothing stays above the top of a plate that sinks into a slot from the side or into a void.
TEST(MoveFaces, NoRidgeStaysBeyondAPocket) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  for (double side : {-1., 20.}) {
    const TopoDS_Shape hollow =
        Boolean(BooleanKind::Difference, plate, Block(50 - side, 20, 4).Moved(Shift(side, 20, 4))).shape;
    const TopoDS_Shape lower = MoveFaces(hollow, {FaceAt(hollow, 90, 10, 10)}, Shift(0, 0, -3)).shape;
    EXPECT_TRUE(IsValid(lower));
    EXPECT_NEAR(Volume(lower), 42000 - (50 - std::max(side, 0.)) * 20 * 3, 0.01);
    EXPECT_NEAR(BoxOf(lower).CornerMax().Z(), 7, 1e-3);
  }
}

TEST(MoveFaces, WhatSwallowsAShelfGoesOnBeyondIt) {
  TopoDS_Shape corner = Boolean(BooleanKind::Union, Block(100, 60, 10), Block(5, 60, 50)).shape;
  corner = Boolean(BooleanKind::Union, corner, Block(35, 60, 3).Moved(Shift(0, 0, 15))).shape;
  const TopoDS_Shape filled = MoveFaces(corner, {FaceAt(corner, 90, 30, 10)}, Shift(0, 0, 20)).shape;
  EXPECT_TRUE(IsValid(filled));
  EXPECT_NEAR(Volume(filled), 100 * 60 * 30 + 5 * 60 * 20, 0.01);
}

// The rounds at both ends of a slotted plate touch a side that leans with different radii; they must not run together.
TEST(MoveFaces, RoundEndsStayApartWhenTheirSideLeans) {
  TopoDS_Shape plate = Block(40, 20, 8);
  for (double x : {0., 40.}) plate = Boolean(BooleanKind::Union, plate, Cylinder({x, 10, 0}, 10, 8)).shape;
  ASSERT_EQ(FaceCount(plate), 6);
  for (double degrees : {0.1, 3., 12.}) {
    gp_Trsf lean;
    lean.SetRotation({{20, 20, 4}, gp::DZ()}, degrees * std::numbers::pi / 180);
    const TopoDS_Shape leaning = MoveFaces(plate, {FaceAt(plate, 20, 20, 4)}, lean).shape;
    EXPECT_TRUE(IsValid(leaning));
    EXPECT_NEAR(Volume(leaning), Volume(plate), 0.01 * Volume(plate)) << degrees;
  }
}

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

// Both poles of the sphere lie on the border of the flat side, here and below.
TEST(MoveFaces, PlatesMoveUnderDomesAndAroundDimples) {
  const TopoDS_Shape ball = ToNormalForm(BRepPrimAPI_MakeSphere(gp_Ax2({20, 15, 20}, gp::DX()), 5).Solid()).shape;
  const double slice = std::numbers::pi * (25 * 0.5 - 0.125 / 3);  // of the ball, 0.5 thick, beside its middle
  for (const bool isDome : {true, false}) {
    const TopoDS_Shape plate =
        Boolean(isDome ? BooleanKind::Union : BooleanKind::Difference, Block(40, 30, 20), ball).shape;
    for (const double by : {0.5, -0.5}) {
      const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 1, 1, 20)}, Shift(0, 0, by)).shape;
      EXPECT_TRUE(IsValid(result));
      EXPECT_NEAR(Volume(result), Volume(plate) + 1200 * by - (by > 0 ? slice : -slice), 1e-3) << isDome << " " << by;
    }
  }
}

// It is no round that runs out into the walls of the plate.
TEST(MoveFaces, ADomeStoredAsAFreeFormStaysWhereItIs) {
  const auto plateUpTo = [](double top) {
    const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Pnt(20, 15, 16), 8).Solid();
    const TopoDS_Shape dome = BRepAlgoAPI_Cut(ball, BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(40, 30, 15)).Solid());
    return ToNormalForm(BRepAlgoAPI_Fuse(Block(40, 30, top), BRepBuilderAPI_NurbsConvert(dome).Shape())).shape;
  };
  const TopoDS_Shape plate = plateUpTo(20);
  for (const double by : {0.5, -0.5}) {
    const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 1, 1, 20)}, Shift(0, 0, by), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(plateUpTo(20 + by)), FaceCount(plate), 1e-2)) << by;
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

TEST(OffsetFaces, FloorsOfPocketsGoThroughThePlate) {
  TopoDS_Shape plate = Block(90, 50, 16);
  for (const double x : {10., 50.})
    plate = Boolean(BooleanKind::Difference, plate, Block(20, 20, 20).Moved(Shift(x, 10, x / 10 + 5))).shape;
  const TopoDS_Shape result = OffsetFaces(plate, {FaceAt(plate, 20, 20, 6), FaceAt(plate, 60, 20, 10)}, -11).shape;
  EXPECT_TRUE(IsSolid(result, 90 * 50 * 16 - 2 * 400 * 16, 14));
}

TEST(OffsetFaces, AHoleGrowsOverAnother) {
  const TopoDS_Shape plate = Drilled(Drilled(Block(100, 60, 20), {{40, 30, 0}}, 5), {{50, 30, 0}}, 2);
  const TopoDS_Shape result = OffsetFaces(plate, ContinuedFace(FaceGraph(plate), FaceAt(plate, 35, 30, 10)), -10).shape;
  EXPECT_TRUE(IsSolid(result, 120000 - std::numbers::pi * 225 * 20, 8));
}

// The hole in a leaning side gets whole, or goes with what is cut off.
TEST(MoveFaces, GetPastAHoleThatTheyLeanOver) {
  const auto wedge = [](double length) {
    BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(length, 0, 0), gp_Pnt(length - 10, 0, 20),
                                       gp_Pnt(0, 0, 20), true);
    const TopoDS_Face side = BRepBuilderAPI_MakeFace(outline.Wire());
    const TopoDS_Shape hole = Cylinder({54, 0, 10}, 4, 40, gp::DY());
    return Boolean(BooleanKind::Difference, BRepPrimAPI_MakePrism(side, gp_Vec(0, 40, 0)).Shape(), hole).shape;
  };
  const TopoDS_Shape body = wedge(60);
  for (const double longer : {6., -8.}) {
    gp_Trsf move;
    move.SetTranslation(gp_Vec(2, 0, 1) * (longer * 0.4));
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 59, 20, 2), FaceAt(body, 51, 20, 18)}, move).shape;
    EXPECT_TRUE(IsSolid(result, Volume(wedge(60 + longer)), FaceCount(wedge(60 + longer)))) << longer;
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

// Along the side of a lever, around the corner beside its eye and around that: the eye stays.
TEST(MoveFaces, TakeTheRoundRimOfARoundCornerAlong) {
  const auto lever = [](double width) {
    const TopoDS_Shape bar = BRepPrimAPI_MakeBox(gp_Pnt(0, -5, 0), gp_Pnt(60, width, 8)).Solid();
    const TopoDS_Shape sharp = Boolean(BooleanKind::Union, bar, Cylinder({0, 0, 0}, 10, 8)).shape;
    BRepFilletAPI_MakeFillet corner(sharp);
    corner.Add(2, EdgeAt(sharp, std::sqrt(100 - width * width), width, 4));
    const TopoDS_Shape round = corner.Shape();
    BRepFilletAPI_MakeFillet rim(round);
    rim.Add(1, EdgeAt(round, 40, width, 8));
    return ToNormalForm(rim.Shape()).shape;
  };
  const TopoDS_Shape body = lever(5);
  for (const double way : {1., -1.}) {
    gp_Trsf move;
    move.SetTranslation(gp_Vec(0, way, 0));
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 40, 5, 4)}, move, true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(lever(5 + way)), FaceCount(body))) << way;
  }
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

// As on a plug: the rounds of the box end where its shaft touches the side, and become one beside it.
TEST(MoveFaces, ASideLeavesTheShaftThatItTouches) {
  const auto plug = [](double side) {
    const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Pnt(-4, -5, 0), gp_Pnt(side, 5, 10)).Solid();
    BRepFilletAPI_MakeFillet rounds(box);
    for (const double x : {-4., side}) rounds.Add(1, EdgeAt(box, x, 0, 0));
    const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, -6}, gp::DZ()), 4, 10).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(rounds.Shape(), shaft)).shape;
  };
  const TopoDS_Shape before = plug(4), wide = plug(4.1);
  const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 4, 4.5, 8)}, Shift(0.1, 0, 0), true).shape;
  EXPECT_TRUE(IsSolid(moved, Volume(wide), FaceCount(wide), 1e-3));
}

TEST(MoveFaces, LeaveATongueThatLayOnThemWhereItIs) {
  const auto solid = [](double height) {
    const TopoDS_Shape shaft = Cylinder({0, 0, 0}, 34, height);
    BRepFilletAPI_MakeFillet rim(shaft);
    rim.Add(1, EdgeAt(shaft, 0, 34, height));
    const TopoDS_Shape tongue = BRepPrimAPI_MakeBox(gp_Pnt(0, -10, 25), gp_Pnt(50, 10, 27)).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(rim.Shape(), tongue)).shape;
  };
  const TopoDS_Shape low = solid(25);
  for (const double by : {0.02, 0.2, 0.5}) {
    const KernelResult result = MoveFaces(low, {FaceAt(low, -10, 0, 25)}, Shift(0, 0, by));
    EXPECT_TRUE(IsSolid(result.shape, Volume(solid(25 + by)), FaceCount(low), 0.001)) << by;
  }
}

// Its sides lean, and reach those of the block before it gets up to the new ground.
TEST(MoveFaces, AFootDoesNotStickOutOfItsBlock) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [x, z] : {std::pair{5., 0.}, {10., -5.}, {30., -5.}, {35., 0.}}) outline.Add(gp_Pnt(x, 10, z));
  outline.Close();
  const TopoDS_Shape foot = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 20, 0));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(40, 40, 20), foot).shape;
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 2, 2, 0)}, Shift(0, 0, 10)).shape;
  EXPECT_TRUE(IsSolid(result, 40 * 40 * 10 + 20 * (10 * 30 + 5 * 40), 12));
}

// The round edge of a housing ends where it touches a lead: there is a crack between them with no angle at its ground.
TEST(MoveFaces, KeepARoundTouchingTheWallThatItLiesOn) {
  const auto solid = [](double height) {
    const TopoDS_Shape housing = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(20, 20, height)).Solid();
    BRepFilletAPI_MakeFillet edge(housing);
    edge.Add(1, EdgeAt(housing, 20, 10, height));
    const TopoDS_Shape lead = BRepPrimAPI_MakeBox(gp_Pnt(20, -5, 0), gp_Pnt(25, 25, 15)).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(edge.Shape(), lead)).shape;
  };
  const TopoDS_Shape low = solid(10);
  for (const double by : {-2., 0.3, 2.}) {
    const KernelResult result = MoveFaces(low, {FaceAt(low, 5, 10, 10)}, Shift(0, 0, by), true);
    EXPECT_TRUE(IsSolid(result.shape, Volume(solid(10 + by)), FaceCount(low), 0.001)) << by;
  }
}

// A lead lies a hair's breadth below its housing, with a round where they hang together. None of the faces in the gap
// is there any more when the housing gets past it.
TEST(MoveFaces, CloseAGapBetweenRounds) {
  const TopoDS_Shape lead = BRepPrimAPI_MakeBox(gp_Pnt(5, 5, 0), gp_Pnt(20, 15, 1.95)).Solid();
  const auto housing = [](double bottom) {
    return TopoDS_Shape(BRepPrimAPI_MakeBox(gp_Pnt(0, 0, bottom), gp_Pnt(20, 20, 10)).Solid());
  };
  const auto rootBeside = [](double from, double to, double axis) -> TopoDS_Shape {
    const TopoDS_Shape root = BRepPrimAPI_MakeBox(gp_Pnt(from, 5, 1.95), gp_Pnt(to, 15, 2)).Solid();
    return BRepAlgoAPI_Cut(root, BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(axis, 0, 2.95), gp::DY()), 1, 20).Solid());
  };
  TopoDS_Shape apart = housing(2);
  for (const TopoDS_Shape& each : {rootBeside(5, 9, 9), rootBeside(16, 20, 16), lead})
    apart = Boolean(BooleanKind::Union, apart, each).shape;
  const TopoDS_Shape together = Boolean(BooleanKind::Union, housing(1.7), lead).shape;
  const KernelResult result = MoveFaces(apart, {FaceAt(apart, 2, 2, 2)}, Shift(0, 0, -0.3));
  EXPECT_TRUE(IsSolid(result.shape, Volume(together), FaceCount(together), 0.001));
}

// It cuts just into the round, so that its corners are near to all faces around, wherever they lie beside the line
// where the round touches the top.
TEST(MoveFaces, AHoleClosesWhereTheRoundBesideItLeaves) {
  const auto solid = [](double width) {
    const TopoDS_Shape block = Block(width, 60, 20);
    BRepFilletAPI_MakeFillet edge(block);
    edge.Add(5, EdgeAt(block, width, 30, 20));
    return ToNormalForm(BRepAlgoAPI_Cut(edge.Shape(), Cylinder({90, 30, -1}, 5.003, 30))).shape;
  };
  const TopoDS_Shape rough = solid(100);
  for (const TopoDS_Shape& corner : CellsOf(rough, TopAbs_VERTEX))
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 5e-4);
  for (const double by : {0.02, 0.1}) {
    const TopoDS_Shape moved = MoveFaces(rough, {FaceAt(rough, 100, 5, 5)}, Shift(by, 0, 0), true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(solid(100 + by)), FaceCount(rough), 1e-3)) << by;
  }
}

// It leads from the edge of the top back below it.
TEST(MoveFaces, ALipTakesTheHollowRoundBelowItAlong) {
  constexpr double Radius = 4;
  const auto lip = [](double height) {
    const gp_Pnt foot(-Radius, 0, height - Radius), tip(0, 0, height), corner(-20, 0, height);
    const gp_Pnt middle = gp_Pnt(0, 0, height - Radius).Translated(gp_Vec(-1, 0, 1) * (Radius * std::sqrt(0.5)));
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(-20, 0, 0), gp_Pnt(-Radius, 0, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(-Radius, 0, 0), foot));
    outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(foot, middle, tip).Value()));
    outline.Add(BRepBuilderAPI_MakeEdge(tip, corner));
    outline.Add(BRepBuilderAPI_MakeEdge(corner, gp_Pnt(-20, 0, 0)));
    return TopoDS_Shape(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 10, 0)));
  };
  const TopoDS_Shape low = lip(20);
  const TopoDS_Shape high = MoveFaces(low, {FaceAt(low, -10, 5, 20)}, Shift(0, 0, 0.2), true).shape;
  EXPECT_TRUE(IsSolid(high, Volume(lip(20.2)), FaceCount(low), 1e-3));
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

// The edge of the wall that a ledge ends at is round: the ledge runs on to the round, or to the top behind it.
TEST(MoveFaces, RunOnToTheRoundThatTheyGetPast) {
  const auto step = [](double width, double height) { return Block(width, 10, height); };
  const auto joined = [](const TopoDS_Shape& one, const TopoDS_Shape& other) {
    return Boolean(BooleanKind::Union, one, other).shape;
  };
  const TopoDS_Shape wall = BRepPrimAPI_MakeBox(gp_Pnt(10, 0, 0), gp_Pnt(20, 10, 10)).Solid();
  BRepFilletAPI_MakeFillet edge(wall);
  edge.Add(2, EdgeAt(wall, 10, 5, 10));
  const TopoDS_Shape low = joined(step(10, 5), edge.Shape());
  for (const auto& [height, wanted] :
       {std::pair{9., joined(step(12, 9), edge.Shape())}, {12., joined(step(10, 12), wall)}})
    EXPECT_TRUE(IsSolid(MoveFaces(low, {FaceAt(low, 5, 5, 5)}, Shift(0, 0, height - 5)).shape, Volume(wanted),
                        FaceCount(wanted)))
        << height;
}

// The corners of a housing lean out over the leads on its sides. When its end gets past them, the leads stay whole.
TEST(MoveFaces, LeaveWhatStandsBehindLeaningCorners) {
  const TopoDS_Shape lead = BRepPrimAPI_MakeBox(gp_Pnt(20, 8, 2), gp_Pnt(24, 13, 5)).Solid();
  const auto housing = [&](const std::vector<gp_Pnt>& outline) {
    return Boolean(BooleanKind::Union, Leaning(outline, gp_Vec(0, 0, 10)), lead).shape;
  };
  const TopoDS_Shape whole = housing({{0, 0, 0}, {20, 0, 0}, {20, 15, 0}, {15, 20, 0}, {5, 20, 0}, {0, 15, 0}});
  const TopoDS_Shape cut = housing({{0, 0, 0}, {20, 0, 0}, {20, 11, 0}, {0, 11, 0}});
  EXPECT_TRUE(
      IsSolid(MoveFaces(whole, {FaceAt(whole, 10, 20, 5)}, Shift(0, -9, 0)).shape, Volume(cut), FaceCount(cut)));
}

// A side that ends at a leaning one gets past a pocket, or a bore that is half open there: no post stays behind them.
TEST(MoveFaces, TakeAllBehindPocketsAlong) {
  const auto block = [](double side) {
    return Leaning({{-20, -12, 0}, {side, -12 + (side + 20) / 10, 0}, {side, 12, 0}, {-20, 12, 0}}, gp_Vec(0, 0, 10));
  };
  const TopoDS_Shape cut = block(16);
  const gp_Ax2 halfOpen(gp_Pnt(20.3, 0, 6), gp::DZ());
  for (const TopoDS_Shape& gap : {TopoDS_Shape(BRepPrimAPI_MakeBox(gp_Pnt(17, -2, 6), gp_Pnt(18.5, 3, 10)).Solid()),
                                  TopoDS_Shape(BRepPrimAPI_MakeCylinder(halfOpen, 1, 4).Solid())}) {
    const TopoDS_Shape whole = ToSolid(Boolean(BooleanKind::Difference, block(20), gap).shape).shape;
    const TopoDS_Shape result = MoveFaces(whole, {FaceAt(whole, 20, 8, 3)}, Shift(-4, 0, 0)).shape;
    EXPECT_TRUE(IsSolid(result, Volume(cut), FaceCount(cut)));
  }
}

// The side of a moulded body leans, the foot below it doesn't: that keeps its flat top where the side gets past it.
TEST(MoveFaces, LeaveAFootFlatThatComesOutBelowALeaningSide) {
  const TopoDS_Shape foot = BRepPrimAPI_MakeBox(gp_Pnt(5, 5, 0), gp_Pnt(25, 15, 2)).Solid();
  const auto moulded = [&](double side) {  // where it is at the parting line
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [y, z] : std::vector<std::pair<double, double>>{{1, 2}, {0, 6}, {1, 12}, {side - 1, 12}})
      outline.Add(gp_Pnt(0, y, z));
    if (side == 20) outline.Add(gp_Pnt(0, 20, 6));
    outline.Add(gp_Pnt(0, side == 20 ? 19 : side + 2. / 3, 2));
    outline.Close();
    const TopoDS_Shape body =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(30, 0, 0)).Shape();
    return ToSolid(Boolean(BooleanKind::Union, body, foot).shape).shape;
  };
  const TopoDS_Shape whole = moulded(20), cut = moulded(12);
  const gp_Vec way = gp_Vec(0, 6, 1) * (-8 * 6 / 37.);  // square to the side
  const TopoDS_Shape result = MoveFaces(whole, {FaceAt(whole, 15, 19.5, 9)}, Shift(0, way.Y(), way.Z())).shape;
  EXPECT_TRUE(IsSolid(result, Volume(cut), FaceCount(cut)));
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

// Two of them over the seams of the mantle.
TEST(OffsetFaces, HolesGrowAllAroundAShaft) {
  const auto shaftOf = [](double radius) {
    TopoDS_Shape shaft = Cylinder({0, 0, 0}, 20, 30);
    for (int i = 0; i < 4; i++) {
      const double angle = 0.1 + i * std::numbers::pi / 2, x = std::cos(angle), y = std::sin(angle);
      const TopoDS_Shape bore =
          BRepPrimAPI_MakeCylinder(gp_Ax2({12 * x, 12 * y, 15}, gp_Dir(x, y, 0)), radius, 20).Solid();
      shaft = Boolean(BooleanKind::Difference, shaft, bore).shape;
    }
    return ToNormalForm(shaft).shape;
  };
  const TopoDS_Shape shaft = shaftOf(2);
  std::vector<TopoDS_Face> walls;
  for (const TopoDS_Shape& face : CellsOf(shaft, TopAbs_FACE))
    if (const SurfaceForm form = FormOf(TopoDS::Face(face)); form.kind == SurfaceKind::Cylinder && form.radius < 5)
      walls.push_back(TopoDS::Face(face));
  const TopoDS_Shape result = OffsetFaces(shaft, walls, -1).shape;
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), Volume(shaftOf(3)), 0.01);
}

TEST(LostSpace, IsWhatTheNewSolidDoesNotHoldAnyMore) {
  const TopoDS_Shape before = Drilled(Block(100, 60, 40), {{25, 30, 0}, {75, 30, 0}}, 8);
  const TopoDS_Shape lower = MoveFaces(before, {FaceAt(before, 50, 30, 40)}, Shift(0, 0, -10)).shape;
  const TopoDS_Shape after = MoveFaces(lower, {FaceAt(lower, 100, 30, 10)}, Shift(5, 0, 0)).shape;
  EXPECT_NEAR(Volume(LostSpace(before, after)), (100 * 60 - 2 * 64 * std::numbers::pi) * 10, 1e-3);
  EXPECT_NEAR(Volume(LostSpace(after, before)), 5 * 60 * 30, 1e-3);
  EXPECT_EQ(LostSpace(before, before).NbChildren(), 0);
}

TEST(MoveFaces, FilletsTurnWithTheEdgesOfASideThatLeans) {
  const auto rounded = [](const TopoDS_Shape& block) {
    BRepFilletAPI_MakeFillet edges(block);
    for (const gp_Pnt& at : {gp_Pnt(0, 0, 10), gp_Pnt(40, 0, 10), gp_Pnt(40, 30, 10)}) edges.Add(4, EdgeAt(block, at));
    return ToNormalForm(edges.Shape()).shape;
  };
  const TopoDS_Shape block = Block(40, 30, 20), before = rounded(block);
  for (const double degrees : {2., -5.}) {
    gp_Trsf lean;
    lean.SetRotation(gp_Ax1({0, 0, 5}, gp::DX()), degrees * std::numbers::pi / 180);
    const TopoDS_Shape wanted = rounded(MoveFaces(block, {FaceAt(block, 20, 0, 10)}, lean).shape);
    const TopoDS_Shape leaning = MoveFaces(before, {FaceAt(before, 20, 0, 10)}, lean, true).shape;
    EXPECT_TRUE(IsSolid(leaning, Volume(wanted), FaceCount(wanted))) << degrees;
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
