// What a solid lacks between sides that run along different directions, no single extrusion takes away or puts on.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "KernelSolids.h"
#include "OpenFormsKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"

using kernel_test::Block;

namespace {

TopoDS_Shape Swept(const std::vector<gp_Pnt>& corners, const gp_Vec& along) {
  BRepBuilderAPI_MakePolygon border;
  for (const gp_Pnt& corner : corners) border.Add(corner);
  border.Close();
  return BRepPrimAPI_MakePrism(FlatFaceIn(border.Wire()), along).Shape();
}

// Takes the steps one after the other.
TopoDS_Shape Built(TopoDS_Shape shape, const std::vector<Extrusion>& steps) {
  for (const Extrusion& step : steps) {
    const TopoDS_Shape tool = Prism{FlatFaceIn(step.profile), step.direction, step.depth}.Solid();
    shape = step.adds ? Boolean(BooleanKind::Union, shape, tool, false).shape : Minus(shape, tool);
  }
  return shape;
}

TEST(MendedPieces, LeadToTheSolid) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // A rounded upright edge, with a rib across it that leans.
  const TopoDS_Shape round = BRepPrimAPI_MakeCylinder(gp_Ax2({20, 20, 0}, gp::DZ()), 20, 40).Shape();
  const TopoDS_Shape rib = Swept({{0, 0, 0}, {0, 30, 0}, {0, 0, 25}}, {20, 0, 0});
  const TopoDS_Shape corner = Minus(Block(20, 20, 40), {round, rib});
  const TopoDS_Shape without = Minus(block, corner);
  const TopoDS_Shape around = BRepPrimAPI_MakeBox(gp_Pnt(-20, -20, 0), gp_Pnt(100, 60, 40)).Shape();
  for (const auto& [made, solid] : {std::pair(block, without), {Minus(around, block), Minus(around, without)}}) {
    const Differences found = DifferencesBetween(made, solid, FaceGraph(solid));
    EXPECT_NEAR(MeasureVolume(Built(made, found.straight)).amount, MeasureVolume(solid).amount, 0.01);
  }
}

}  // namespace
