/*
 * Asks whether the faces of a shape cross, mostly in pairs of cases that lie close together: one
 * that just misses and one that just cuts. Where IntersectsItself gets a second shape, that is the
 * state before an edit, and crossings among faces that were already there do not count. The tests
 * therefore put the same neighbour into both states, and change or add the rest. Others try
 * surfaces that are hard to judge: long splines, walls with a common edge, smooth borders and wide
 * vertices.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFill.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopoDS_Iterator.hxx>

#include "CompoundKernel.h"
#include "KernelSolids.h"
#include "RemoveFacesKernel.h"
#include "SelfIntersectionKernel.h"

using namespace kernel_test;

// A compound and not a fusion: a fusion would cut the faces where they cross, and leave nothing to
// find.
static TopoDS_Shape Together(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  return CompoundOf(std::vector{one, other});
}

TEST(SelfIntersection, IsFoundAmongFacesThatAreNew) {
  const TopoDS_Shape block = Block(10, 10, 10);
  // The small cube spans x to x + 4. From 12 it stands clear of the block, which ends at 10; from
  // 8 it sticks through that side.
  const auto with = [&](double x) {
    gp_Trsf move;
    move.SetTranslation({x, 3, 3});
    return Together(block, Block(4, 4, 4).Moved(move));
  };
  EXPECT_FALSE(IntersectsItself(Cylinder({0, 0, 0}, 5, 10)));
  EXPECT_FALSE(IntersectsItself(with(12)));
  EXPECT_TRUE(IntersectsItself(with(8)));
  EXPECT_TRUE(IntersectsItself(with(8), block));
  // At x = 10 the point lies on the side that the small cube pierces, at x = 0 on the far side,
  // which it does not reach. The faces belong to the block, which is common to both compounds.
  const auto faceOf = [&](const TopoDS_Shape& both, double x) { return FaceAt(both, {x, 5, 5}); };
  EXPECT_TRUE(CrossOthers({faceOf(with(8), 10)}, with(8)));
  EXPECT_FALSE(CrossOthers({faceOf(with(8), 0)}, with(8))) << "others that cross do not count";
  // Kept in a variable so that both arguments have the very same faces. Calling the lambda twice
  // would build the small cube twice, and the second would be new.
  const TopoDS_Shape crossing = with(8);
  EXPECT_FALSE(IntersectsItself(crossing, crossing)) << "nothing is new";
}

// A pin stands in one of two holes. The plate stays the same but for the hole that is closed.
TEST(SelfIntersection, IsFoundWhereAFlatFaceWasClosed) {
  const TopoDS_Shape one = BRepAlgoAPI_Cut(Block(40, 20, 5), Cylinder({10, 10, -1}, 4, 7)).Shape();
  const TopoDS_Shape plate = ToNormalForm(BRepAlgoAPI_Cut(one, Cylinder({30, 10, -1}, 4, 7)).Shape()).shape;
  // Radius 2 in a hole of radius 4, and longer than the plate is thick: it touches nothing until
  // that hole is closed.
  const TopoDS_Shape pin = Cylinder({10, 10, -3}, 2, 11);
  const auto with = [&](const TopoDS_Shape& part) { return Together(part, pin); };
  for (const double x : {10., 30.}) {
    // Two points on opposite sides of the hole, so that its wall goes whole even if it is in two
    // pieces.
    const std::vector<TopoDS_Face> walls{FaceAt(plate, {x, 14, 2.5}), FaceAt(plate, {x, 6, 2.5})};
    // Closing the hole at 10 spreads the flat faces over the place where the pin passes. Closing
    // the one at 30 changes the same faces, but far from the pin.
    EXPECT_EQ(IntersectsItself(with(RemoveFaces(plate, walls).shape), with(plate)), x == 10) << x;
  }
}

// A pin gets longer as its bevel goes, and reaches into what stands beside that.
TEST(SelfIntersection, IsFoundWhereARoundFaceGrew) {
  const TopoDS_Shape tip = BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(0, 0, 9), gp::DZ()), 4, 3, 1).Shape();
  const TopoDS_Shape pin = ToNormalForm(BRepAlgoAPI_Fuse(Cylinder({0, 0, 0}, 4, 9), tip).Shape()).shape;
  const std::vector<TopoDS_Face> bevel{FaceAt(pin, {0, 3.5, 9.5}), FaceAt(pin, {0, -3.5, 9.5})};
  // The nearest edge of the block is sqrt(3.5² + 1²) = 3.64 from the axis. At z = 9.6 the bevel
  // has radius 3.4 and misses it, but the wall that replaces the bevel has radius 4 and cuts it.
  // From 10.1 the block is above the pin, which ends at 10.
  for (const double z : {9.6, 10.1}) {
    gp_Trsf move;
    move.SetTranslation({3.5, 1, z});
    const TopoDS_Shape block = Block(4, 2, 0.8).Moved(move);
    const auto with = [&](const TopoDS_Shape& part) { return Together(part, block); };
    EXPECT_EQ(IntersectsItself(with(RemoveFaces(pin, bevel).shape), with(pin)), z < 10) << z;
  }
}

TEST(SelfIntersection, OfAnOldFaceDoesNotCount) {
  TColgp_Array1OfPnt loop(1, 4);
  // The middle poles have changed sides, so the curve makes a loop and crosses itself at (5,
  // 3.75).
  loop(1) = {0, 0, 0}, loop(2) = {30, 20, 0}, loop(3) = {-20, 20, 0}, loop(4) = {10, 0, 0};
  const Handle(Geom_Surface) wave = new Geom_SurfaceOfLinearExtrusion(new Geom_BezierCurve(loop), gp::DZ());
  const TopoDS_Shape flawed =
      BRepBuilderAPI_MakeFace(
          GeomConvert::SurfaceToBSplineSurface(new Geom_RectangularTrimmedSurface(wave, 0., 1., 0., 10.)), 1e-7)
          .Face();
  EXPECT_TRUE(IntersectsItself(flawed));
  // The new cylinder stands within the extent of the wall, so the two must be compared, but it
  // does not touch it. The crossing left is the wall's own, which is old.
  EXPECT_FALSE(IntersectsItself(Together(flawed, Cylinder({9.8, 14.8, 0}, 0.5, 10)), flawed));
}

// Two flanks of a thread with hundreds of poles, for which the kernel would need seconds: one beside the other, or
// turned against it.
TEST(SelfIntersection, IsFoundBetweenLongThreads) {
  const auto flank = [](double turns, double z) {
    constexpr int Poles = 300, Degree = 2, Knots = Poles - Degree + 1;
    TColStd_Array1OfReal knots(1, Knots);
    TColStd_Array1OfInteger times(1, Knots);
    // End knots count three times, so that the curve begins and ends at its outer poles. That
    // makes 297 + 2 * 3 = 303, which is poles + degree + 1, as a spline needs.
    for (int i = 1; i <= Knots; i++) knots(i) = i, times(i) = i == 1 || i == Knots ? Degree + 1 : 1;
    const auto border = [&](double radius, double from) {
      TColgp_Array1OfPnt poles(1, Poles);
      for (int i = 1; i <= Poles; i++) {
        const double angle = 2 * M_PI * turns * (i - 1) / (Poles - 1);
        // The height grows by 2 with each turn, and by the absolute angle, so that a thread with
        // negative turns climbs too.
        poles(i) = {radius * std::cos(angle), radius * std::sin(angle), from + std::abs(angle) / M_PI};
      }
      return BRepBuilderAPI_MakeEdge(new Geom_BSplineCurve(poles, knots, times, Degree)).Edge();
    };
    return BRepFill::Face(border(5, z), border(4, z + 0.3));
  };
  // Half a pitch apart, flanks of the same hand stay beside each other. Those of opposite hands
  // meet: after 225 degrees the first is at height 1.25, and the second, having turned 135 degrees
  // the other way, at 0.5 + 0.75.
  EXPECT_FALSE(IntersectsItself(Together(flank(3, 0), flank(3, 1))));
  EXPECT_TRUE(IntersectsItself(Together(flank(3, 0), flank(-3, 0.5))));
}

// Two bent walls begin at one edge; the second comes down beside the first, or through it.
TEST(SelfIntersection, IsFoundBesideACommonEdge) {
  const auto bow = [](double top, double end) {
    TColgp_Array1OfPnt poles(1, 4);
    poles(1) = {0, 0, 0}, poles(2) = {3, top, 0}, poles(3) = {7, top, 0}, poles(4) = {10, end, 0};
    return BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge();
  };
  // Both curves have the same x at the same parameter. With the end at 2 the second stays above
  // the first; with -2 it falls through it near x = 9.
  for (const double end : {2., -2.}) {
    const TopoDS_Wire outline = BRepBuilderAPI_MakeWire(bow(1, 0), bow(6, end));
    const TopoDS_Shape walls =
        BRepBuilderAPI_NurbsConvert(BRepPrimAPI_MakePrism(outline, gp_Vec(0, 0, 5)).Shape()).Shape();
    // Two edges below, two above and three uprights: the walls share the upright at their
    // beginning. Meeting there is no crossing.
    ASSERT_EQ(CellsOf(walls, TopAbs_EDGE).size(), 7);
    EXPECT_EQ(IntersectsItself(walls), end < 0) << end;
  }
}

// A bent hexagonal bar without the round in its bend: cones touch its sides smoothly there. Which way it lies tells
// whether the kernel takes their borders for more.
TEST(SelfIntersection, IsNotFoundInSmoothBorders) {
  const double half = 2 / std::sqrt(3.);  // of a side
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [x, y] :
       {std::pair(half, 3.), {2 * half, 5.}, {half, 7.}, {-half, 7.}, {-2 * half, 5.}, {-half, 3.}})
    outline.Add(gp_Pnt(x, y, 0));
  outline.Close();
  const TopoDS_Face profile = BRepBuilderAPI_MakeFace(outline.Wire());
  const TopoDS_Shape bend = BRepPrimAPI_MakeRevol(profile, {{0, 0, 0}, {-1, 0, 0}}, M_PI / 2).Shape();
  // The turn about -x takes the middle of the profile from (0, 5, 0) to (0, 0, -5), where the bend
  // leaves along -y. The legs go on from both ends in its direction.
  const TopoDS_Shape end = FaceAt(bend, {0, 0, -5});
  const TopoDS_Shape legs[] = {BRepPrimAPI_MakePrism(profile, gp_Vec(0, 0, 20)).Shape(),
                               BRepPrimAPI_MakePrism(end, gp_Vec(0, -40, 0)).Shape()};
  const TopoDS_Shape bar = BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(bend, legs[0]).Shape(), legs[1]).Shape();
  for (const double angle : {0., 0.37, 0.74, 2.22}) {
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({3, -7, 2}, {0.3, -0.8, 0.52}), angle);
    const TopoDS_Shape turned = ToNormalForm(BRepBuilderAPI_Transform(bar, turn, true).Shape()).shape;
    // The middle of the bend's inner side, which has radius 3, halfway through the quarter turn:
    // (0, 2.12, -2.12).
    const double inner = -3 / std::sqrt(2.);
    const TopoDS_Shape sharp = RemoveFaces(turned, {FaceAt(turned, gp_Pnt(0, -inner, inner).Transformed(turn))}).shape;
    EXPECT_FALSE(IntersectsItself(sharp, turned)) << angle;
  }
}

// A file has left an edge that is shorter than the corner at its end is wide. Another edge that starts there is
// renewed.
TEST(SelfIntersection, IsNotFoundAtEdgesThatAreShorterThanTheirCorners) {
  constexpr double Wide = 3.5e-4;
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner :
       {gp_Pnt(0, 0, 0), gp_Pnt(10, 0, 0), gp_Pnt(10, 10, 0), gp_Pnt(0, 10, 0), gp_Pnt(1.5e-4, 3.4e-4, 0)})
    outline.Add(corner);
  outline.Close();
  const TopoDS_Shape plate =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 5)).Shape();
  // Only the upper corner is widened. It lies 0.00034 from the line of the front edge and so
  // reaches it with 0.00035, but not the vertex at the edge's start, which is 0.00037 away.
  for (const TopoDS_Shape& corner : CellsOf(plate, TopAbs_VERTEX))
    if (BRep_Tool::Pnt(TopoDS::Vertex(corner)).Distance({1.5e-4, 3.4e-4, 5}) < 1e-5)
      BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), Wide);
  // Going through the parts of an edge mixes its orientation into theirs. Taken forwards, the
  // vertices enter the copy as they are in the original.
  const TopoDS_Shape edge = EdgeAt(plate, 5, 0, 5).Oriented(TopAbs_FORWARD);
  TopoDS_Shape again = edge.EmptyCopied();
  // The copy gets the same vertices, so that it still joins its neighbours, while it counts as a
  // new edge.
  for (TopoDS_Iterator corner(edge); corner.More(); corner.Next()) BRep_Builder().Add(again, corner.Value());
  BRepTools_ReShape renewed;
  renewed.Replace(edge, again);
  EXPECT_FALSE(IntersectsItself(renewed.Apply(plate), plate));
}
