/*
 * Checks that loose edges are joined into a wire within a tolerance, and that edges become points
 * with bounds on both sag and length of the pieces.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRep_Tool.hxx>
#include <Geom_BezierCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <gp_Circ.hxx>

#include "KernelSolids.h"
#include "WiresKernel.h"

using namespace kernel_test;

namespace {

TopoDS_Edge Line(const gp_Pnt& from, const gp_Pnt& to) {
  return BRepBuilderAPI_MakeEdge(from, to);
}

}  // namespace

TEST(Wires, JoinAcrossSmallGapsInAnyOrder) {
  const gp_Pnt a(0, 0, 0), b(10, 0, 0), c(10, 10, 0);
  // The last edge starts 5e-4 above b, within the 1e-3 allowed, so its end must merge with b and
  // leave three corners. A gap of 5e-3 is refused below.
  const KernelResult triangle = JoinWires({Line(a, b), Line(c, a), Line({10, 0, 5e-4}, c)}, 1e-3);
  EXPECT_TRUE(BRep_Tool::IsClosed(triangle.shape));
  EXPECT_EQ(CellsOf(triangle.shape, TopAbs_VERTEX).size(), 3u);
  EXPECT_THROW(JoinWires({Line(a, b), Line({10, 0, 5e-3}, c)}, 1e-3), KernelFailure);
  EXPECT_FALSE(BRep_Tool::IsClosed(JoinWires({Line(a, b), Line(b, c)}, 1e-3).shape));
}

TEST(Wires, BecomePolylinesAsFineAsAsked) {
  // A straight edge has no sag, so length alone decides: 10 in pieces of at most 2.5 gives four
  // pieces and five points.
  EXPECT_EQ(PointsAlong(Line({0, 0, 0}, {10, 0, 0}), 1, 2.5).size(), 5u);
  EXPECT_EQ(PointsAlong(Line({0, 0, 0}, {10, 0, 0}), 1, 100).size(), 2u);
  const double radius = 10, sag = 0.01;
  const auto points = PointsAlong(BRepBuilderAPI_MakeEdge(gp_Circ(gp::XOY(), radius), 0, M_PI), sag, 100);
  for (size_t i = 1; i < points.size(); ++i) {
    // The arc rises above its chord by r - sqrt(r * r - h * h), with h half the chord.
    const double halfChord = points[i].Distance(points[i - 1]) / 2;
    EXPECT_LE(radius - std::sqrt(radius * radius - halfChord * halfChord), sag);
  }
  EXPECT_LT(points.size(), 100u);

  // An S crosses its chord half-way.
  TColgp_Array1OfPnt poles(1, 4);
  // The middle of this curve is (5, 5), exactly on the chord, so measuring the sag there alone
  // would find none and stop too early.
  poles(1) = {0, 0, 0}, poles(2) = {10, 0, 0}, poles(3) = {0, 10, 0}, poles(4) = {10, 10, 0};
  EXPECT_GT(PointsAlong(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)), sag, 100).size(), 8u);
}
