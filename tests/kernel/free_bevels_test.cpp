// Bevels that are free forms where their walls bend or lean.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <gp_Elips.hxx>
#include <numbers>

#include "BevelsToKeep.h"
#include "ChamferFeaturesKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// A plate with a notch whose end leans. The bevel around its round corner begins above the straight wall, as some
// systems draw it: a narrow piece of it touches that wall, and the next one the corner.
TopoDS_Shape NotchedPlate(double height) {
  constexpr double LEAN = -0.14, RADIUS = 2, QUARTER = std::numbers::pi / 2, TURNED = QUARTER - 0.1;
  const double straight = 50 + LEAN * height;
  const auto outline = [&](double z, double wider, double divided) {
    const gp_Pnt centre(50 + LEAN * z, 13, z);
    const double wall = 13 + RADIUS + wider, end = centre.X() + RADIUS * std::hypot(1, LEAN) + wider;
    const gp_Elips corner(gp_Ax2(centre, gp::DZ()), end - centre.X(), RADIUS + wider);
    BRepBuilderAPI_MakeWire wire;
    const auto add = [&](const auto&... piece) { wire.Add(BRepBuilderAPI_MakeEdge(piece...).Edge()); };
    add(gp_Pnt(0, -5, z), gp_Pnt(0, wall, z));
    add(gp_Pnt(0, wall, z), gp_Pnt(straight, wall, z));
    if (divided < QUARTER)
      add(corner, divided, QUARTER);
    else
      add(gp_Pnt(straight, wall, z), gp_Pnt(centre.X(), wall, z));
    add(corner, 0., divided);
    add(gp_Pnt(end, 13, z), gp_Pnt(end, -5, z));
    add(gp_Pnt(end, -5, z), gp_Pnt(0, -5, z));
    return wire.Wire();
  };
  BRepOffsetAPI_ThruSections notch(true, true), bevel(true, true);
  bevel.CheckCompatibility(false);
  notch.AddWire(outline(-1, 0, QUARTER)), notch.AddWire(outline(height - 1, 0, QUARTER));
  bevel.AddWire(outline(height - 1, 0, QUARTER)), bevel.AddWire(outline(height, 1, TURNED));
  const TopoDS_Shape half = BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(Block(80, 40, height), notch.Shape()), bevel.Shape());
  gp_Trsf mirror;
  mirror.SetMirror(gp_Ax2(gp::Origin(), gp::DX()));
  return ToNormalForm(BRepAlgoAPI_Fuse(half, BRepBuilderAPI_Transform(half, mirror))).shape;
}

TEST(FreeFormBevels, GoWithTheLeaningCornerNextToThem) {
  const TopoDS_Shape solid = NotchedPlate(10);
  for (const double by : {0.3, -0.3}) {
    gp_Trsf up;
    up.SetTranslation({0, 0, by});
    const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 40, 30, 10)}, up, true, BevelsOf(solid)).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(NotchedPlate(10 + by)), FaceCount(solid), 1e-3)) << by;
  }
}

}  // namespace
