// What solids look like from afar, and what can be cut away beside them.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <numbers>

#include "CombineKernel.h"
#include "KernelSolids.h"
#include "SilhouetteKernel.h"

using kernel_test::Cylinder;

namespace {

TopoDS_Shape Block(const gp_Pnt& from, const gp_Pnt& to) {
  return BRepPrimAPI_MakeBox(from, to).Solid();
}

// A plate with a hole and, below its end, a narrower foot.
TopoDS_Shape Bracket() {
  const TopoDS_Shape plate = Minus(Block({0, 0, 20}, {60, 2, 30}), Cylinder({10, -1, 25}, 3, 4, gp::DY()));
  return Boolean(BooleanKind::Union, plate, Block({45, -6, 0}, {60, 0, 20.5})).shape;
}

TEST(Silhouette, ShowsOutlineAndHoles) {
  const std::vector<TopoDS_Face> front = SilhouetteOf(Bracket(), gp_Ax3(gp::Origin(), gp::DY()));
  ASSERT_EQ(front.size(), 1u);
  EXPECT_EQ(front[0].NbChildren(), 2);
  EXPECT_NEAR(MeasureArea(front[0]).amount, 600 - 9 * std::numbers::pi + 300, 1e-3);
}

TEST(Silhouette, FollowsRoundSolids) {
  const TopoDS_Shape closed = BRepPrimAPI_MakeCylinder(5, 20).Solid();
  for (const TopoDS_Shape& solid : {Cylinder({0, 0, 0}, 5, 20), closed})
    for (const gp_Dir& sight : {gp::DX(), gp::DY(), gp_Dir(1, 2, 0)}) {
      const std::vector<TopoDS_Face> side = SilhouetteOf(solid, gp_Ax3(gp::Origin(), sight));
      ASSERT_EQ(side.size(), 1u);
      EXPECT_NEAR(MeasureArea(side[0]).amount, 200, 0.2);
    }
}

TEST(Silhouette, TellsHullAndGaps) {
  const TopoDS_Shape bracket = Bracket();
  const std::optional<Prism> hull = HullAlong(bracket, gp::DY());
  ASSERT_TRUE(hull);
  EXPECT_NEAR(hull->Volume(), 900 * 8, 1e-2);
  double volume = 0;
  for (const Prism& gap : GapsAlong(bracket, Block({0, -6, 0}, {60, 2, 30}), gp::DY())) {
    EXPECT_NEAR(MeasureVolume(Overlap(gap.Solid(), bracket)).amount, 0, 1e-3);
    volume += gap.Volume();
  }
  EXPECT_NEAR(volume, (45 * 20 + 9 * std::numbers::pi) * 8, 1e-2);
}

// The outline of the cable leaves the border of its end, which is seen edge on: the kernel may look for it without end.
TEST(Silhouette, IgnoresWhatLiesAboveAPlate) {
  const Handle(TColgp_HArray1OfPnt) places = new TColgp_HArray1OfPnt(1, 4);
  places->SetValue(1, {20, 20, 0}), places->SetValue(2, {22, 23, 10});
  places->SetValue(3, {30, 21, 18}), places->SetValue(4, {38, 25, 30});
  GeomAPI_Interpolate guide(places, false, 1e-6);
  guide.Load(gp_Vec(0, 0, 1), gp_Vec(0, 0, 1));
  guide.Perform();
  const TopoDS_Edge ring = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2({20, 20, 0}, gp::DZ()), 2));
  const TopoDS_Face end = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(ring).Wire());
  BRepOffsetAPI_MakePipe cable(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(guide.Curve())).Wire(), end);
  const TopoDS_Shape solid = Boolean(BooleanKind::Union, Block({0, 0, -5}, {60, 50, 1}), cable.Shape()).shape;
  const std::optional<Prism> hull = HullAlong(solid, gp::DZ());
  ASSERT_TRUE(hull);
  EXPECT_NEAR(hull->Volume(), 60 * 50 * 35, 1);
}

}  // namespace
