/*
 * Moves a side of a block until it breaks into a cone-shaped sink, and checks both the result and
 * how little work it took. ScannedBlock draws a heavy prism, a boolean cuts the sink into it, and
 * MoveFaces shifts the side by two distances. The outcome is held against a plain boolean that
 * takes the same slab away.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>

#include "EditEffort.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// 40 x 30 x 10; one end is a scanned wall, with many poles.
TopoDS_Shape ScannedBlock() {
  constexpr int Points = 500;
  TColgp_Array1OfPnt points(0, Points);
  for (int i = 0; i <= Points; i++)
    points(i) = {40 + 0.2 * std::sin(i * 0.1) * std::sin(i * 0.37), 0, i * 10. / Points};
  const Handle(Geom_BSplineCurve) wave = GeomAPI_PointsToBSpline(points, 3, 3, GeomAbs_C2, 1e-7).Curve();
  const gp_Pnt low(0, 0, 0), high(0, 0, 10);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(low, wave->StartPoint()), BRepBuilderAPI_MakeEdge(wave),
                                  BRepBuilderAPI_MakeEdge(wave->EndPoint(), high), BRepBuilderAPI_MakeEdge(high, low));
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 30, 0)).Shape();
}

// A side that gets to a sink or an engraving beside it. The scanned wall, which only gets shorter, costs nothing.
TEST(MoveFaces, ASideOpensWhatItGetsTo) {
  const TopoDS_Shape sink = BRepPrimAPI_MakeCone(gp_Ax2({12, 3.2, 10}, -gp::DZ()), 3, 1, 2).Solid();
  const TopoDS_Shape solid = ToNormalForm(BRepAlgoAPI_Cut(ScannedBlock(), sink).Shape()).shape;
  for (const double way : {0.5, 1.5}) {
    // The box ends at y = way, so it takes off just what the side passes over. At the top the sink
    // reaches from y 3.2 down to 0.2, so 0.5 and 1.5 both get into it, but not to its floor, which
    // begins at 2.2.
    const TopoDS_Shape rest = BRepAlgoAPI_Cut(solid, BRepPrimAPI_MakeBox(gp_Pnt(-1, -1, -1), 50, 1 + way, 12).Solid());
    const EditEffort effort;
    gp_Trsf motion;
    motion.SetTranslation({0, way, 0});
    const KernelResult result = MoveFaces(solid, {FaceAt(solid, 30, 0, 5)}, motion, true);
    EXPECT_TRUE(IsSolid(result.shape, Volume(rest), FaceCount(ToNormalForm(rest).shape)));
    EXPECT_LT(EditEffort::Worked(), 0.02);
  }
}

}  // namespace
