// How borders and surfaces look along a direction.

#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>

#include "SeenAlongKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

namespace {

// Half of a disc, whose arc files keep some ten thousandths beside the wall that it belongs to: what is drawn of it
// lies on the wall, whichever way the arc runs, so that two neighbours have the same side.
TEST(SeenAlong, BordersBesideRoundWallsAreDrawnOnThem) {
  constexpr double Radius = 3, Beside = 4e-4;
  const std::vector<gp_Circ> walls{gp_Circ(gp_Ax2(gp_Pnt(1, 2, -5), gp::DZ()), Radius)};
  const gp_Circ wavering(gp_Ax2(gp_Pnt(1 + Beside, 2, 5), gp::DZ()), Radius);
  for (const bool runsForwards : {true, false}) {
    const Handle(Geom_TrimmedCurve) arc = GC_MakeArcOfCircle(wavering, 0, ZavMathPI, runsForwards).Value();
    FlatBorder border(gp::DZ(), 0, walls);
    ASSERT_TRUE(border.Add(BRepBuilderAPI_MakeEdge(arc)));
    ASSERT_TRUE(border.Add(BRepBuilderAPI_MakeEdge(arc->EndPoint(), arc->StartPoint())));
    for (const double fraction : {0.2, 0.5, 0.8})
      EXPECT_NEAR(PointAt(border.Lines()[0], fraction).Distance(gp_Pnt(1, 2, 0)), Radius, 1e-9);
    const TopoDS_Face half = border.Face();
    ASSERT_FALSE(half.IsNull());
    EXPECT_TRUE(BRepCheck_Analyzer(half).IsValid());
    EXPECT_NEAR(MeasureArea(half).amount, ZavMathPI * Radius * Radius / 2, 1e-3);
  }
}

// Half of a rod, stored as a spline: to find the place of a line on such a face takes the kernel long.
TEST(SeenAlong, LinesWhereFreeFacesTurnKnowTheirPlaceOnThem) {
  const Handle(Geom_Surface) rod = new Geom_CylindricalSurface(gp_Ax3({1, 2, 3}, gp::DZ(), gp::DX()), 4);
  const TopoDS_Face half = BRepBuilderAPI_MakeFace(
      GeomConvert::SurfaceToBSplineSurface(new Geom_RectangularTrimmedSurface(rod, 0., ZavMathPI, 0., 10.)), 1e-6);
  const std::vector<TopoDS_Edge> turns = TurnsOf(half, gp::DX());
  ASSERT_EQ(turns.size(), 1u);
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) place = BRep_Tool::CurveOnSurface(turns[0], half, first, last);
  ASSERT_FALSE(place.IsNull());
  for (const double at : {first, 0.3 * first + 0.7 * last, last}) {
    const gp_Pnt point = PointAt(half, place->Value(at));
    EXPECT_NEAR(point.X(), 1, 1e-6);
    EXPECT_NEAR(point.Distance(BRepAdaptor_Curve(turns[0]).Value(at)), 0, 1e-6);
  }
}

}  // namespace
