/*
 * Grows and shrinks skins, which are faces or joined faces with free borders, and open wires, and
 * compares the area or length with values worked out by hand. ExtendSkin takes the borders to
 * move, where an empty list stands for all free ones, and a length that shortens when negative.
 * ExtendSkinUpTo goes on until a target stops it, and ExtendWire moves one end of a wire. Borders
 * are picked by a point on the very skin that is passed on. Lengths that leave nothing sensible
 * have to end in a KernelFailure.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <cmath>
#include <gp_Cylinder.hxx>
#include <gp_Elips.hxx>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "ExtendKernel.h"
#include "KernelSolids.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "WiresKernel.h"

using namespace kernel_test;

namespace {

// Faces of a solid, joined to a skin.
TopoDS_Shape Skin(const std::vector<TopoDS_Face>& faces) {
  // A single face is passed on as it is, so edges picked from it can be used without sewing.
  return faces.size() == 1 ? TopoDS_Shape(faces[0]) : Sew({faces.begin(), faces.end()}).shape;
}

TEST(Extend, MovesTheBordersOfSkins) {
  const TopoDS_Shape block = Block(100, 60, 40), pin = Cylinder({0, 0, 0}, 10, 30);
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, block, Cylinder({50, 30, -1}, 10, 50)).shape;
  const TopoDS_Shape top = FaceAt(block, 50, 30, 40);
  const TopoDS_Shape corner = Skin({FaceAt(block, 50, 30, 40), FaceAt(block, 100, 30, 20)});
  const TopoDS_Shape holedTop = Skin({FaceAt(holed, 5, 5, 40)});
  const TopoDS_Shape notched =
      FaceAt(Boolean(BooleanKind::Difference, block, Cylinder({50, 60, -1}, 10, 50)).shape, 5, 5, 40);
  const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, block, Cylinder({50, -1, 20}, 10, 62, gp::DY())).shape;
  // The four walls without floor or lid, two of them with a round window from z = 10 to 30. Their
  // upper edges form the rim moved down by 20 below, which goes through the middle of both windows
  // and leaves half of each.
  const TopoDS_Shape tray = Skin({FaceAt(drilled, 0, 30, 20), FaceAt(drilled, 100, 30, 20), FaceAt(drilled, 5, 0, 20),
                                  FaceAt(drilled, 5, 60, 20)});
  const std::vector<TopoDS_Edge> trayRim{EdgeAt(tray, 0, 30, 40), EdgeAt(tray, 100, 30, 40), EdgeAt(tray, 50, 0, 40),
                                         EdgeAt(tray, 50, 60, 40)};
  const TopoDS_Shape side = Skin({FaceAt(pin, 0, 10, 15), FaceAt(pin, 0, -10, 15)});
  const TopoDS_Shape disc = Skin({FaceAt(pin, 0, 0, 30)});
  const auto triangle = [](const gp_Pnt& a, const gp_Pnt& b, const gp_Pnt& c) {
    return BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(a, b, c, true).Wire()).Face();
  };
  // Four triangles around (50, 30) that together make a flat rectangle of 100 by 60, so the inner
  // edges have to move along with the border.
  const TopoDS_Shape fan =
      Skin({triangle({0, 0, 0}, {100, 0, 0}, {50, 30, 0}), triangle({100, 0, 0}, {100, 60, 0}, {50, 30, 0}),
            triangle({100, 60, 0}, {0, 60, 0}, {50, 30, 0}), triangle({0, 60, 0}, {0, 0, 0}, {50, 30, 0})});
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, 0, 0, 20)}, 5}}).shape;
  // The top has one corner rounded by 5 and the opposite one bevelled by 2. Moved inwards by 8,
  // both are used up and plain corners remain, which gives 84 * 44.
  const TopoDS_Shape blunt = FaceAt(Chamfer(round, {{{EdgeAt(round, 100, 60, 20)}, 2}}).shape, 50, 30, 40);
  // Two rectangles in one plane that meet at x = 50. Shortened by 70 from x = 100, the second is
  // gone and the first is left with 30, hence the single face expected for it below.
  const TopoDS_Shape halves = Skin({FaceAt(Block(50, 60, 40), 25, 30, 0),
                                    FaceAt(BRepPrimAPI_MakeBox(gp_Pnt(50, 0, 0), 50, 60, 40).Solid(), 75, 30, 0)});
  const struct {
    const char* name;
    TopoDS_Shape skin;
    std::vector<TopoDS_Edge> border;
    // Corners stay sharp when both their edges move: 5 all around the top gives 110 * 70 = 7700,
    // where rounded corners would give about 7679. A hole is a free border too and gets smaller as
    // the skin grows, here from radius 10 to 5.
    double area, length = 5;
  } cases[] = {
      {"all around", top, {}, 110 * 70},
      {"one edge", top, {EdgeAt(top, 100, 30, 40)}, 105 * 60},
      {"two edges with their corner", top, {EdgeAt(top, 100, 30, 40), EdgeAt(top, 50, 60, 40)}, 105 * 65},
      {"over an edge between faces", corner, {}, 70 * 105 + 70 * 45},
      {"one face beside the other", corner, {EdgeAt(corner, 50, 0, 40)}, 65 * 100 + 60 * 40},
      {"both ends of a tube", side, {}, 2 * M_PI * 10 * 40},
      {"a disc", disc, {}, M_PI * 225},
      {"a plate and its hole", Skin({FaceAt(holed, 5, 5, 40)}), {}, 110 * 70 - M_PI * 25},
      {"a flat fan", fan, {}, 110 * 70},
      {"one edge of a flat fan", fan, {EdgeAt(fan, 50, 0, 0)}, 100 * 65},
      {"a shorter flat fan", fan, {}, 90 * 50, -5},
      {"shorter at one edge", top, {EdgeAt(top, 100, 30, 40)}, 90 * 60, -10},
      {"shorter across an edge between faces",
       corner,
       {EdgeAt(corner, 50, 0, 40), EdgeAt(corner, 100, 0, 20)},
       140 * 50,
       -10},
      {"shorter through a hole", holedTop, {EdgeAt(holedTop, 100, 30, 40)}, 50 * 60 - M_PI * 50, -50},
      {"shorter past a hole", holedTop, {EdgeAt(holedTop, 100, 30, 40)}, 30 * 60, -70},
      {"shorter past a notch", notched, {EdgeAt(notched, 100, 10, 40)}, 30 * 60, -70},
      {"shorter past a face of two in one plane", halves, {EdgeAt(halves, 100, 30, 0)}, 30 * 60, -70},
      {"shorter all around than its round corner and its bevel", blunt, {}, 84 * 44, -8},
      {"a tray down through its window", tray, trayRim, 320 * 20 - M_PI * 100, -20},
  };
  for (const auto& it : cases) {
    const KernelResult grown = ExtendSkin(it.skin, it.border, {it.length});
    EXPECT_NEAR(MeasureArea(grown.shape).amount, it.area, 0.001) << it.name;
    EXPECT_TRUE(IsValid(grown.shape)) << it.name;
    EXPECT_EQ(FaceCount(grown.shape), it.skin.IsSame(halves) ? 1 : FaceCount(it.skin)) << it.name;
  }
  // The edge lies between the two faces of the skin, so there is no free side to grow into.
  EXPECT_THROW(ExtendSkin(corner, {EdgeAt(corner, 100, 30, 40)}, {5}), KernelFailure) << "not free";
  // The hole has a radius of 10, so growing by 10 shrinks it to a point. Without closesHoles that
  // is refused.
  EXPECT_THROW(ExtendSkin(Skin({FaceAt(holed, 5, 5, 40)}), {}, {10}), KernelFailure) << "the hole is gone by then";
  EXPECT_THROW(ExtendSkin(top, {EdgeAt(top, 100, 30, 40)}, {-110}), KernelFailure) << "shorter than that";
  EXPECT_THROW(ExtendSkin(block, {}, {5}), KernelFailure) << "nothing is free";
}

// Not by a turn more or less.
TEST(Extend, TubesGrowAndShrinkAroundTheirAxis) {
  const auto tube = [](double angle) -> TopoDS_Shape {
    return BRepBuilderAPI_MakeFace(gp_Cylinder(gp::XOY(), 10), 0, angle, 0, 30).Face();
  };
  // The full circumference is 62.83. A quarter of it, 15.71 long, may therefore grow by 45, and
  // three quarters may shrink by 40 down to 7.12.
  for (const auto& [angle, length] :
       {std::pair(M_PI / 2, 45.), {M_PI / 2, -10.}, {1.5 * M_PI, -40.}, {1.5 * M_PI, 10.}, {0.2, 1.}}) {
    const TopoDS_Shape piece = tube(angle), now = ExtendSkin(piece, {EdgeAt(piece, 10, 0, 15)}, {length}).shape;
    EXPECT_NEAR(MeasureArea(now).amount, (10 * angle + length) * 30, 0.001) << angle << " by " << length;
    EXPECT_TRUE(IsValid(now));
  }
  const TopoDS_Shape quarter = tube(M_PI / 2);
  // Each of these leaves less than nothing or more than a full turn, yet would look possible a
  // turn off: 15.71 + 80 is 95.71, which less one turn is 32.88. They must be refused instead.
  for (const double length : {48., 60., 80., -16., -70.})
    EXPECT_THROW(ExtendSkin(quarter, {EdgeAt(quarter, 10, 0, 15)}, {length}), KernelFailure) << length;
}

TEST(Extend, KeepsItsDistanceAlongAnyCurve) {
  const TopoDS_Wire oval = BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Elips(gp::XOY(), 20, 10)));
  const TopoDS_Shape disc = ToNormalForm(BRepBuilderAPI_MakeFace(oval).Face()).shape;
  const double area = 200 * M_PI, border = 96.88448;
  const TopoDS_Shape grown = ExtendSkin(disc, {}, {5}).shape, shrunk = ExtendSkin(disc, {}, {-2}).shape;
  // Moving a smooth convex border outwards by d adds border * d + pi * d * d. Inwards the first
  // term changes its sign, which holds while d is below the tightest radius of the oval, 10 * 10 /
  // 20 = 5.
  EXPECT_NEAR(MeasureArea(grown).amount, area + 5 * border + 25 * M_PI, 0.01);
  EXPECT_NEAR(MeasureArea(shrunk).amount, area - 2 * border + 4 * M_PI, 0.01);
  EXPECT_TRUE(IsValid(grown));
}

TEST(Extend, KeepsItsDistanceAroundABend) {
  const Handle(Geom_Surface) ring = new Geom_ToroidalSurface(gp_Ax3(), 20, 5);
  const TopoDS_Shape piece = BRepBuilderAPI_MakeFace(ring, 0, 1, 0, 1, 1e-7).Face();
  const TopoDS_Shape longer = ExtendSkin(piece, {EdgeAt(piece, ring->Value(0.5, 1))}, {5}).shape;
  // The tube has a radius of 5, so a length of 5 along it is one more radian and the piece then
  // spans 0 to 2. The area follows from integrating 5 * (20 + 5 * cos(v)) over that span and one
  // radian around the ring.
  EXPECT_NEAR(MeasureArea(longer).amount, 5 * (20 * 2 + 5 * std::sin(2)), 0.001);
}

TEST(Extend, EndsWhereATargetStopsTheSkin) {
  const TopoDS_Shape block = Block(100, 60, 40), top = FaceAt(block, 50, 30, 40);
  const std::vector<TopoDS_Edge> end{EdgeAt(top, 100, 30, 40)};
  // Leaves a body from x = 130 on that is wider than the skin, so the skin stops at its flat
  // front.
  const TopoDS_Shape wide = Boolean(BooleanKind::Difference, Block(300, 90, 90), Block(130, 90, 90)).shape;
  const TopoDS_Shape grown = ExtendSkinUpTo(top, end, wide).shape;
  EXPECT_NEAR(MeasureArea(grown).amount, 130 * 60, 0.001);
  EXPECT_EQ(FaceCount(grown), 1);
  // This front covers only y from 0 to 30, half of the moving edge.
  const TopoDS_Shape narrow = Boolean(BooleanKind::Difference, Block(300, 30, 90), Block(130, 30, 90)).shape;
  EXPECT_THROW(ExtendSkinUpTo(top, end, narrow), KernelFailure) << "it would pass beside that";
}

// Up to the far wall of a tube that has its near one within the skin.
TEST(Extend, LeavesTheSkinWholeWhereTheTargetRunsThroughItToo) {
  const TopoDS_Shape top = FaceAt(Block(100, 60, 40), 50, 30, 40);
  // Half the width of the skin is 30, so at its long edges the walls of the tube are 40 from the
  // axis at x = 80. The far wall stops the skin at x = 120 there and at x = 130 in the middle.
  const double radius = 50, reach = std::sqrt(radius * radius - 30 * 30);
  const TopoDS_Shape rod = Cylinder({80, 30, 0}, radius, 90);
  const TopoDS_Shape tube = Skin({FaceAt(rod, 80, 30 + radius, 50), FaceAt(rod, 80, 30 - radius, 50)});
  const TopoDS_Shape grown = ExtendSkinUpTo(top, {EdgeAt(top, 100, 30, 40)}, tube).shape;
  // Up to the axis the skin is a rectangle of 80 by 60; the rest is the part of a disc between y =
  // 0 and 60. Nothing is taken off for the near wall, which crosses the skin between x = 30 and
  // 40.
  EXPECT_NEAR(MeasureArea(grown).amount, 80 * 60 + 30 * reach + radius * radius * std::asin(30 / radius), 0.001);
  EXPECT_EQ(FaceCount(grown), 1);
}

TEST(Extend, ClosesHoles) {
  const TopoDS_Shape block = Block(100, 60, 40), pin = Cylinder({0, 0, 0}, 10, 30);
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, block, Cylinder({50, 30, -1}, 10, 50)).shape;
  const TopoDS_Shape armed = Boolean(BooleanKind::Union, pin, Block(40, 4, 10)).shape;  // over the edge of a half
  const TopoDS_Shape cone = ToNormalForm(BRepPrimAPI_MakeCone(10, 5, 10).Solid()).shape;
  const TopoDS_Shape plate = Skin({FaceAt(holed, 5, 5, 40)});
  // All of these grow by 15, more than the hole's radius of 10, so the hole vanishes. The shaft
  // gains 15 at both ends and becomes 60 high. The cone reaches 15 further down, to a radius of
  // 17.5, but upwards only to its tip at height 20.
  const struct {
    const char* name;
    TopoDS_Shape skin;
    std::vector<TopoDS_Edge> border;
    double area;
  } cases[] = {
      {"a plate and its hole", plate, {}, 130 * 90},
      {"only the hole", plate, {EdgeAt(plate, 50, 40, 40), EdgeAt(plate, 50, 20, 40)}, 100 * 60},
      {"a shaft with an arm at its foot", Skin({FaceAt(armed, 0, 10, 20), FaceAt(armed, 0, -10, 20)}), {}, 1200 * M_PI},
      {"a half shaft", Skin({FaceAt(armed, 0, -10, 20)}), {}, 1200 * M_PI},
      {"a cone, but not beyond its tip", Skin({FaceAt(cone, 0, 7.5, 5)}), {}, M_PI * 17.5 * std::hypot(35, 17.5)},
  };
  for (const auto& it : cases) {
    const KernelResult grown = ExtendSkin(it.skin, it.border, {.length = 15, .closesHoles = true});
    EXPECT_NEAR(MeasureArea(grown.shape).amount, it.area, 0.001) << it.name;
    EXPECT_TRUE(IsValid(grown.shape)) << it.name;
  }
}

TEST(Extend, MovesTheEndsOfWires) {
  const TopoDS_Wire wire = BRepBuilderAPI_MakePolygon({0, 0, 0}, {10, 0, 0}, {10, 10, 0}).Wire();
  const TopoDS_Vertex end = TopoDS::Vertex(CellAt(wire, {10, 10, 0}, TopAbs_VERTEX));
  // The wire is 20 long, in two edges of 10. Taking off 10 uses up the last edge exactly, 13 goes
  // on into the first one, and 20 would leave nothing. The middle corner is refused because it is
  // no end.
  EXPECT_NEAR(MeasureLength(ExtendWire(wire, end, 5).shape).amount, 25, 1e-6);
  EXPECT_NEAR(MeasureLength(ExtendWire(wire, end, -4).shape).amount, 16, 1e-6);
  EXPECT_NEAR(MeasureLength(ExtendWire(wire, end, -10).shape).amount, 10, 1e-6);
  EXPECT_NEAR(MeasureLength(ExtendWire(wire, end, -13).shape).amount, 7, 1e-6);
  EXPECT_THROW(ExtendWire(wire, end, -20), KernelFailure);
  EXPECT_THROW(ExtendWire(wire, TopoDS::Vertex(CellAt(wire, {10, 0, 0}, TopAbs_VERTEX)), 5), KernelFailure);
}

// A gentle wave in both directions, whose rest is flat enough for the new strip to be as wide as it is long.
TEST(Extend, FreeFormsGrowAtAnyBorder) {
  TColgp_Array2OfPnt points(1, 9, 1, 7);
  for (int i = 1; i <= 9; i++)
    for (int j = 1; j <= 7; j++) {
      const double x = 12.5 * (i - 1), y = 10 * (j - 1);
      points(i, j) = gp_Pnt(x, y, 3 * std::sin(x / 32) * std::cos(y / 38));
    }
  const TopoDS_Shape sheet = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1e-6).Face();
  for (const double length : {0.5, 3., 8., 20.}) {
    const TopoDS_Shape grown = ExtendSkin(sheet, {EdgeAt(sheet, 0, 30, 0)}, {length}).shape;
    EXPECT_TRUE(BRepCheck_Analyzer(grown).IsValid()) << length;
    // The border at x = 0 is 60 long and the sheet rises by less than 1 in 10 there, so the new
    // strip has nearly the area of a flat one. The allowance of one percent grows with the length:
    // 0.3 for 0.5, but 12 for 20.
    EXPECT_NEAR(MeasureArea(grown).amount - MeasureArea(sheet).amount, 60 * length, 0.01 * 60 * length) << length;
  }
}

}  // namespace
