#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Circ.hxx>
#include <gp_Cylinder.hxx>
#include <gp_Pln.hxx>

#include "CombineKernel.h"
#include "EdgeClearance.h"
#include "FacePatches.h"
#include "KernelSolids.h"
#include "PlaneSides.h"

using namespace kernel_test;

namespace {

TopoDS_Face Ring(const gp_Pnt& centre, const gp_Dir& axis, double radius, double thickness, bool isFree) {
  Handle(Geom_Surface) surface = new Geom_ToroidalSurface(gp_Ax3(centre, axis), radius, thickness);
  if (isFree) surface = GeomConvert::SurfaceToBSplineSurface(surface);
  return BRepBuilderAPI_MakeFace(surface, 1e-7);
}

// Links of a chain, whose boxes lie within each other.
TEST(FacePatches, TellLinksOfAChainApartUntilTheyTouch) {
  for (const bool isFree : {false, true})
    for (const double thickness : {0.5, 2., 3.5, 5., 5.1}) {
      SCOPED_TRACE(std::to_string(thickness) + (isFree ? " free" : ""));
      FacePatches first(Ring({0, 0, 0}, gp::DZ(), 10, thickness, isFree));
      FacePatches second(Ring({10, 0, 0}, gp::DY(), 10, thickness, isFree));
      EXPECT_EQ(first.IsApartFrom(second), thickness < 5);
      EXPECT_EQ(second.IsApartFrom(first), thickness < 5);
    }
}

// Links that touch on one side are apart on the other.
TEST(FacePatches, TellWhatIsApartWithinARegion) {
  FacePatches first(Ring({0, 0, 0}, gp::DZ(), 10, 5.1, true)), second(Ring({10, 0, 0}, gp::DY(), 10, 5.1, true));
  const auto areApartBeyond = [&](double x) {
    return first.IsApartWithin(Bnd_Box(gp_Pnt(x, -20, -20), gp_Pnt(30, 20, 20)), second);
  };
  EXPECT_FALSE(areApartBeyond(-20));
  EXPECT_TRUE(areApartBeyond(16));
}

// A ring that runs through a hole lies on the plane of the plate around it.
TEST(FacePatches, HeedTheBordersOfAFace) {
  const TopoDS_Face plate = BRepBuilderAPI_MakeFace(gp_Pln(), -50, 50, -50, 50);
  const TopoDS_Edge rim = BRepBuilderAPI_MakeEdge(gp_Circ(gp::XOY(), 20));
  BRepBuilderAPI_MakeFace drilled(plate, TopoDS::Wire(BRepBuilderAPI_MakeWire(rim).Wire().Reversed()));
  FacePatches around(drilled.Face());
  for (const double thickness : {2., 5., 10.1}) {
    SCOPED_TRACE(thickness);
    FacePatches ring(Ring({0, 0, 0}, gp::DY(), 10, thickness, false));
    EXPECT_EQ(around.IsApartFrom(ring), thickness < 10);
  }
}

// A line beside a ring, through it, or through the hole in its middle.
TEST(EdgeClearance, TellsWhetherAnEdgeStaysOffAFace) {
  for (const bool isFree : {false, true})
    for (const auto& [place, isClear] : {std::pair(12.1, true), {12., false}, {11.9, false}, {7.9, true}, {0., true}}) {
      SCOPED_TRACE(std::to_string(place) + (isFree ? " free" : ""));
      const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(gp_Pnt(place, 0, -30), gp_Pnt(place, 0, 30));
      EXPECT_EQ(EdgeClearance().MeetInCorners(line, Ring({0, 0, 0}, gp::DZ(), 10, 2, isFree)), isClear);
    }
}

// From the corner of a quarter of a ring, out of it or through it.
TEST(EdgeClearance, AllowsForCornersThatBothHave) {
  const Handle(Geom_Surface) surface = new Geom_ToroidalSurface(gp_Ax3(), 10, 2);
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(surface, 0, M_PI / 2, -M_PI / 2, M_PI / 2, 1e-7);
  const TopoDS_Vertex corner = TopExp::FirstVertex(TopoDS::Edge(CellsOf(face, TopAbs_EDGE)[0]));
  const gp_Pnt from = BRep_Tool::Pnt(corner);
  const gp_Vec outwards(gp_Pnt(5, 5, 0), from);
  const auto edgeTo = [&](const gp_Pnt& end) {
    return BRepBuilderAPI_MakeEdge(corner, BRepBuilderAPI_MakeVertex(end).Vertex()).Edge();
  };
  EXPECT_TRUE(EdgeClearance().MeetInCorners(edgeTo(from.Translated(outwards)), face));
  EXPECT_FALSE(EdgeClearance().MeetInCorners(edgeTo(surface->Value(0.7, 0.3)), face));
  const TopoDS_Edge other = BRepBuilderAPI_MakeEdge(from, from.Translated(outwards));  // it only begins there
  EXPECT_FALSE(EdgeClearance().MeetInCorners(other, face));
}

// The walls of a thin shell, in few comparisons: else it is faster to search for a crossing.
TEST(FacePatches, TellLongRoundWallsApartThatRunSideBySide) {
  const auto tube = [](double radius) {
    return BRepBuilderAPI_MakeFace(gp_Cylinder(gp::XOY(), radius), 0, M_PI / 2, 0, 100).Face();
  };
  const auto bend = [](double radius) {
    const Handle(Geom_Surface) surface = new Geom_ToroidalSurface(gp_Ax3(gp::XOY()), 50, radius);
    return BRepBuilderAPI_MakeFace(surface, 0, M_PI / 2, 0, M_PI / 2, 1e-7).Face();
  };
  const std::pair<TopoDS_Face, TopoDS_Face> walls[] = {{tube(10), tube(9.5)}, {bend(2.5), bend(1.9)}};
  for (const auto& [outside, inside] : walls) {
    FacePatches outer(outside), inner(inside);
    EXPECT_TRUE(outer.IsApartFrom(inner));
    EXPECT_TRUE(inner.IsApartFrom(outer));
  }
}

// Stripes that run slantwise over one plane: their boxes lie within each other.
TEST(FacePatches, TellSlantingStripesOfAPlaneApart) {
  const auto stripe = [](double from, double to) {
    BRepBuilderAPI_MakePolygon outline({from, 0, 0}, {to, 0, 0}, {to + 30, 34, 0}, {from + 30, 34, 0}, true);
    return BRepBuilderAPI_MakeFace(gp_Pln(), outline.Wire()).Face();
  };
  FacePatches first(stripe(0, 4)), beside(stripe(7, 11)), across(stripe(3, 7));
  EXPECT_TRUE(first.IsApartFrom(beside));
  EXPECT_TRUE(beside.IsApartFrom(first));
  EXPECT_FALSE(first.IsApartFrom(across));
}

// Below an arch that stands on a plate, or sinks into it.
TEST(PlaneSides, TellWhetherFacesMeetOnlyWhereTheyAreJoined) {
  const TopoDS_Face plate = BRepBuilderAPI_MakeFace(gp_Pln(), -50, 50, -50, 50);
  const auto meetNowhereElse = [](const TopoDS_Face& a, const TopoDS_Face& b) {
    PlaneSides sides;
    EXPECT_EQ(sides.MeetInSharedCells(a, b), sides.MeetInSharedCells(b, a));
    return sides.MeetInSharedCells(a, b);
  };
  struct Row {
    double height;
    double from,
        to;  // a tube along the plate with a radius of 5: its ends are lines, the arc sags or rises between them
    bool expected;
  };
  for (const Row& row : std::initializer_list<Row>{{1, 0, M_PI, true},
                                                   {0, 0, M_PI, false},
                                                   {1, M_PI, 2 * M_PI, false},
                                                   {5.5, M_PI, 2 * M_PI, true},
                                                   {4, M_PI, 2 * M_PI, false}}) {
    SCOPED_TRACE(row.height);
    const gp_Cylinder tube(gp_Ax3({0, 0, row.height}, gp::DX(), gp::DY()), 5);
    EXPECT_EQ(meetNowhereElse(BRepBuilderAPI_MakeFace(tube, row.from, row.to, 0, 20), plate), row.expected);
  }

  // A step: its tread and riser are joined; the riser's plane runs through the top of the block beside it.
  const TopoDS_Shape step =
      Boolean(BooleanKind::Difference, Block(100, 60, 40), BRepPrimAPI_MakeBox({50, 0, 20}, {100, 30, 40}).Solid())
          .shape;
  const TopoDS_Face riser = FaceAt(step, 50, 15, 30), tread = FaceAt(step, 75, 15, 20), top = FaceAt(step, 25, 50, 40),
                    side = FaceAt(step, 75, 30, 30);
  EXPECT_TRUE(meetNowhereElse(riser, tread));
  EXPECT_TRUE(meetNowhereElse(riser, side));
  EXPECT_TRUE(meetNowhereElse(riser, top)) << "it lies below";
  EXPECT_FALSE(meetNowhereElse(FaceAt(step, 75, 15, 0), FaceAt(Block(100, 60, 40), 75, 15, 0))) << "one on the other";
  EXPECT_FALSE(meetNowhereElse(tread, BRepBuilderAPI_MakeFace(BRepTools::OuterWire(tread)))) << "the same borders";
}

}  // namespace
