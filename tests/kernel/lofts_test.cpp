// Free forms that lead from one outline to another.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GC_MakeSegment.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <GeomConvert_CompCurveToBSplineCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <gp_Elips.hxx>
#include <numbers>

#include "HollowKernel.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

using Outline = std::vector<Handle(Geom_TrimmedCurve)>;

// As many arcs as the other outline has pieces.
Outline Circle(double radius, double y) {
  // A wide and a narrow arc make a quarter turn together, so the eight of them close the circle.
  constexpr double WIDE = 1, NARROW = std::numbers::pi / 2 - WIDE;
  Outline arcs;
  const auto at = [&](double turn) { return gp_Pnt(radius * std::cos(turn), y + radius * std::sin(turn), 0); };
  // Half a wide arc before the lowest point, so that the first arc lies centred below the middle,
  // as the first line of Rectangle does. Wide arcs thus face its sides and narrow ones its
  // corners.
  double from = -std::numbers::pi / 2 - WIDE / 2;
  for (const double turn : {WIDE, NARROW, WIDE, NARROW, WIDE, NARROW, WIDE, NARROW}) {
    arcs.push_back(GC_MakeArcOfCircle(at(from), at(from + turn / 2), at(from + turn)).Value());
    from += turn;
  }
  return arcs;
}

// From one y to another, with round corners.
Outline Rectangle(double width, double from, double to, double radius, double height) {
  // How far the middle of a corner's arc lies from both sides that it joins: 0.88 for a radius of
  // 3.
  const double x = width / 2, beside = radius * (1 - std::sqrt(0.5));
  Outline pieces;
  const auto at = [&](double x, double y) { return gp_Pnt(x, y, height); };
  const auto line = [&](const gp_Pnt& start, const gp_Pnt& end) {
    pieces.push_back(GC_MakeSegment(start, end).Value());
  };
  const auto corner = [&](const gp_Pnt& start, const gp_Pnt& over, const gp_Pnt& end) {
    pieces.push_back(GC_MakeArcOfCircle(start, over, end).Value());
  };
  // The pieces run counterclockwise from the left end of the side at `from`, each beginning where
  // the one before it ended. Both width and depth have to exceed twice the radius, else a line
  // would have no length or run backwards.
  line(at(radius - x, from), at(x - radius, from));
  corner(at(x - radius, from), at(x - beside, from + beside), at(x, from + radius));
  line(at(x, from + radius), at(x, to - radius));
  corner(at(x, to - radius), at(x - beside, to - beside), at(x - radius, to));
  line(at(x - radius, to), at(radius - x, to));
  corner(at(radius - x, to), at(beside - x, to - beside), at(-x, to - radius));
  line(at(-x, to - radius), at(-x, from + radius));
  corner(at(-x, from + radius), at(beside - x, from + beside), at(radius - x, from));
  return pieces;
}

// The handle of a plug: a loft leads from its round end to a block.
TopoDS_Shape PlugHandle(double side, double end) {
  // Makes a single edge of an outline, so that the loft gets one free form around it and not a
  // face for each piece. The pieces have to follow each other end to end.
  const auto inOne = [](const Outline& pieces) {
    GeomConvert_CompCurveToBSplineCurve all(pieces.front());
    for (size_t i = 1; i < pieces.size(); i++) all.Add(pieces[i], 1e-6);
    return BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(all.BSplineCurve())).Wire();
  };
  const Outline top = Rectangle(20, side, 16, 3, 10);
  BRepOffsetAPI_ThruSections loft(true, true);
  loft.AddWire(inOne(Circle(end, 8)));
  loft.AddWire(inOne(top));
  // The block keeps the pieces as separate edges, which gives it a flat face at y = `side` that
  // can be picked and moved.
  BRepBuilderAPI_MakeWire outline;
  for (const auto& piece : top) outline.Add(BRepBuilderAPI_MakeEdge(piece));
  const TopoDS_Shape block = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 12));
  return ToNormalForm(BRepAlgoAPI_Fuse(loft.Shape(), block)).shape;
}

// The side runs on into one loft in the middle, which leans against it farther out, and meets the other at an angle.
TEST(Lofts, GoWithTheOutlineThatASideChanges) {
  // The circle around y = 8 reaches y = 0 with a radius of 8, in line with the side, but only y =
  // 2 with a radius of 6.
  for (const double end : {8., 6.}) {
    const TopoDS_Shape solid = PlugHandle(0, end);
    for (const double by : {-1., -0.1, 0.1, 1.}) {
      gp_Trsf shift;
      shift.SetTranslation(gp_Vec(0, by, 0));
      const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 0, 0, 16)}, shift).shape;
      // A hundredth of a layer of area 400 that is as thick as the shift: 4 for a shift of 1, and
      // 0.4 for 0.1.
      const double drawnAnew = 0.01 * 400 * std::abs(by);  // with other parameters, it bulges a little more or less
      EXPECT_TRUE(IsSolid(moved, Volume(PlugHandle(by, end)), FaceCount(solid), drawnAnew)) << end << " " << by;
    }
  }
}

// The cover's surface reaches beyond its end, which only cuts it.
TEST(Lofts, AreNoneWhereAFreeFormIsCutOff) {
  TColgp_Array2OfPnt points(1, 9, 1, 7);
  for (int i = 1; i <= 9; i++)
    for (int j = 1; j <= 7; j++) {
      // The grid spans x from -14 to 114 and y from -12 to 72. That is more than the longest cover
      // of 110 by 60 needs, so the box cuts the surface on each side.
      const double x = 16 * i - 30, y = 14 * j - 26;
      points(i, j) = gp_Pnt(x, y, 35 + 12 * std::sin(x / 32) * std::cos(y / 38));
    }
  const TopoDS_Face top = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1e-6);
  // The surface stays between heights 23 and 47, so what is swept up by 99 from it takes the box's
  // flat top at 60 away entirely.
  const TopoDS_Shape above = BRepPrimAPI_MakePrism(top, gp_Vec(0, 0, 99));
  const auto cover = [&](double length) {
    return ToNormalForm(BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(length, 60, 60), above).Shape()).shape;
  };
  const TopoDS_Shape solid = cover(100);
  // The end goes to 88, 100.5 and 110. The moved body has to equal a cover cut at that length from
  // the same surface, with its bulges where they were, and not one stretched along with the end.
  for (const double by : {-12., 0.5, 10.}) {
    gp_Trsf shift;
    shift.SetTranslation(gp_Vec(by, 0, 0));
    const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 100, 30, 10)}, shift).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(cover(100 + by)), 6)) << by;
  }
}

// As funnels are. The void within goes on as it is.
TEST(Lofts, AreHollowedUpToTheirEnds) {
  BRepOffsetAPI_ThruSections loft(true);
  // The lower outline is a circle written as an ellipse with equal radii, the upper one is 16 by
  // 10. The wall therefore leans differently all around.
  for (const gp_Elips& outline : {gp_Elips(gp::XOY(), 20, 20), gp_Elips(gp_Ax2({0, 0, 40}, gp::DZ()), 16, 10)})
    loft.AddWire(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(outline).Edge()).Wire());
  const TopoDS_Shape funnel = ToNormalForm(loft.Shape()).shape;
  const double closed = Volume(HollowBetween(funnel, {}, 0, 1.5).shape);
  const TopoDS_Shape open = HollowBetween(funnel, {FaceAt(funnel, 0, 0, 40)}, 0, 1.5).shape;
  // Opening the top takes away a lid 1.5 thick. 14.57 and 8.65 are about the half axes of the void
  // halfway through it, at z = 39.25: for the longer one, 16 + 0.075 for the lean, less 1.507 for
  // the wall measured level. The volume is some 594, and 5 allows for the rounding.
  EXPECT_NEAR(closed - Volume(open), 1.5 * std::numbers::pi * 14.57 * 8.65, 5);  // the lid's inner side
}

}  // namespace
