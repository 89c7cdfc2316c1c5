/*
 * Checks that IsWellFormed accepts a plain box and refuses shapes with impossible orientations,
 * missing geometry, disordered ranges or a coordinate that is no number.
 */
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeBox.hxx>
#include <BRep_Builder.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <limits>

#include "WellFormedKernel.h"

TEST(WellFormed, TellsShapesThatAFileMadeUp) {
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(1, 2, 3).Solid();
  EXPECT_TRUE(IsWellFormed(box));
  EXPECT_FALSE(IsWellFormed({}));
  // TopAbs_Orientation has the four values 0 to 3, so neither 7 nor the 4 to 39 further down name
  // one.
  EXPECT_FALSE(IsWellFormed(box.Oriented(static_cast<TopAbs_Orientation>(7))));

  const BRep_Builder builder;
  // Puts the bad part beside a good box, so the check has to look at what a compound holds and not
  // just at its outermost shape.
  const auto within = [&](const TopoDS_Shape& part) {
    TopoDS_Compound whole;
    builder.MakeCompound(whole);
    builder.Add(whole, box);
    builder.Add(whole, part);
    return whole;
  };
  for (int turned = 4; turned < 40; ++turned)
    EXPECT_FALSE(IsWellFormed(within(box.Oriented(static_cast<TopAbs_Orientation>(turned))))) << turned;
  TopoDS_Face face;
  builder.MakeFace(face);
  EXPECT_FALSE(IsWellFormed(within(face))) << "a face without surface";
  TopoDS_Edge edge;
  builder.MakeEdge(edge);
  EXPECT_FALSE(IsWellFormed(within(edge))) << "an edge without curve";
  builder.UpdateEdge(edge, new Geom_Line(gp::OX()), 1e-7);
  builder.Range(edge, 1 + 1e-9, 1);
  EXPECT_FALSE(IsWellFormed(within(edge))) << "an edge that ends before it begins";
  // Once around is no part of 1e18 any more, so that the ends come in the wrong order.
  const Handle(Geom_Curve) circle = new Geom_Circle(gp_Ax2(), 5);
  // Doubles near 1e18 lie 128 apart, so adding 2 * pi there changes nothing.
  builder.UpdateEdge(edge, new Geom_TrimmedCurve(circle, 1e8, 1e18 + 1e8), 1e-7);
  // The edge's own range is in order again, which leaves the curve beneath as the reason to
  // refuse.
  builder.Range(edge, 0, 1);
  EXPECT_FALSE(IsWellFormed(within(edge))) << "a part of a curve that the kernel cannot copy";
  TopoDS_Vertex vertex;
  builder.MakeVertex(vertex, {0, std::numeric_limits<double>::quiet_NaN(), 0}, 1e-7);
  EXPECT_FALSE(IsWellFormed(within(vertex))) << "a corner nowhere";
}
