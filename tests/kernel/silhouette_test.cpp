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
  // The cylinder starts 1 before the plate and is 4 long, so it pierces the thickness of 2 with 1
  // to spare at both ends.
  const TopoDS_Shape plate = Minus(Block({0, 0, 20}, {60, 2, 30}), Cylinder({10, -1, 25}, 3, 4, gp::DY()));
  // Foot and plate lie on either side of y = 0 and share only the strip from z = 20 to 20.5. With
  // its top at 20 the foot would touch along a mere line, and no single solid would come of it.
  return Boolean(BooleanKind::Union, plate, Block({45, -6, 0}, {60, 0, 20.5})).shape;
}

TEST(Silhouette, ShowsOutlineAndHoles) {
  const std::vector<TopoDS_Face> front = SilhouetteOf(Bracket(), gp_Ax3(gp::Origin(), gp::DY()));
  ASSERT_EQ(front.size(), 1u);
  EXPECT_EQ(front[0].NbChildren(), 2);
  // The upper 0.5 of the foot falls within the plate's outline and must not count twice, so it
  // adds 15 * 20.
  EXPECT_NEAR(MeasureArea(front[0]).amount, 600 - 9 * std::numbers::pi + 300, 1e-3);
}

TEST(Silhouette, FollowsRoundSolids) {
  const TopoDS_Shape closed = BRepPrimAPI_MakeCylinder(5, 20).Solid();
  // The seam of the primitive stands at x = 5: on the outline when seen along Y, amid the view
  // when seen along X.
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
  // The hole is filled here: 600 + 300, from y = -6 to 2.
  EXPECT_NEAR(hull->Volume(), 900 * 8, 1e-2);
  double volume = 0;
  for (const Prism& gap : GapsAlong(bracket, Block({0, -6, 0}, {60, 2, 30}), gp::DY())) {
    EXPECT_NEAR(MeasureVolume(Overlap(gap.Solid(), bracket)).amount, 0, 1e-3);
    volume += gap.Volume();
  }
  // Open are 45 * 20 beside the foot and the hole, both through the full depth of 8. The room in
  // front of the plate is no gap, because the plate lies in the line of sight.
  EXPECT_NEAR(volume, (45 * 20 + 9 * std::numbers::pi) * 8, 1e-2);
}

// Round, and as thick all along.
TopoDS_Shape Cable(const std::vector<gp_Pnt>& along, const gp_Dir& end) {
  const Handle(TColgp_HArray1OfPnt) places = new TColgp_HArray1OfPnt(1, static_cast<int>(along.size()));
  for (size_t i = 0; i < along.size(); ++i) places->SetValue(static_cast<int>(i) + 1, along[i]);
  GeomAPI_Interpolate guide(places, false, 1e-6);
  // The guide has to set out along Z, as the ring swept along it is drawn square to Z.
  guide.Load(gp_Vec(0, 0, 1), end);
  guide.Perform();
  const TopoDS_Edge ring = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(along[0], gp::DZ()), 2));
  const TopoDS_Face start = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(ring).Wire());
  return BRepOffsetAPI_MakePipe(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(guide.Curve())).Wire(), start).Shape();
}

// The outline of the cable leaves the border of its end, which is seen edge on: the kernel may look for it without end.
TEST(Silhouette, FollowsABentCable) {
  const TopoDS_Shape cable = Cable({{0, 0, 0}, {3, 0, 10}, {12, 0, 18}, {25, 0, 20}}, gp::DX());
  const std::vector<TopoDS_Face> front = SilhouetteOf(cable, gp_Ax3(gp::Origin(), gp::DZ()));
  ASSERT_EQ(front.size(), 1u);
  // A strip 4 wide up to x = 25, and the half of the starting disc that sticks out beyond x = 0.
  EXPECT_NEAR(MeasureArea(front[0]).amount, 4 * 25 + 2 * std::numbers::pi, 0.05);
}

TEST(Silhouette, IgnoresWhatLiesAboveAPlate) {
  const TopoDS_Shape cable = Cable({{20, 20, 0}, {22, 23, 10}, {30, 21, 18}, {38, 25, 30}}, gp::DZ());
  const TopoDS_Shape solid = Boolean(BooleanKind::Union, Block({0, 0, -5}, {60, 50, 1}), cable).shape;
  const std::optional<Prism> hull = HullAlong(solid, gp::DZ());
  ASSERT_TRUE(hull);
  // The cable stays within the plate's outline and adds only height: z runs from -5 to 30.
  EXPECT_NEAR(hull->Volume(), 60 * 50 * 35, 1);
}

}  // namespace
