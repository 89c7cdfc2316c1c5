// Solids as files bring them that write few digits: nothing meets exactly, and still they can be edited.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <cmath>
#include <gp_Pln.hxx>
#include <numbers>
#include <regex>
#include <sstream>

#include "BlendKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

TopoDS_Shape WrittenWithFourDecimals(const TopoDS_Shape& solid) {
  std::ostringstream exact;
  BRepTools::Write(solid, exact);
  std::istringstream rough(std::regex_replace(exact.str(), std::regex("(\\.[0-9]{4})[0-9]+(?![0-9e])"), "$1"));
  TopoDS_Shape read;
  BRepTools::Read(read, rough, BRep_Builder());
  BRepLib::SameParameter(read, 1e-5, true);
  return ToSolid(read).shape;
}

}  // namespace

// Where a round runs around the corner of leaning walls, four faces meet smoothly in one point. A wall that moves along
// itself still nearly touches the rounds, which says nothing about where they meet.
TEST(RoughSolids, LeaningWallsMoveWithTheRoundsAroundThem) {
  const TopoDS_Shape block = Block(40, 30, 10);
  TopoDS_Shape solid = Fillet(block, {{{EdgeAt(block, 40, 30, 5)}, 5}}).shape;
  const double lean = 2 * std::numbers::pi / 180;
  BRepOffsetAPI_DraftAngle leaning(solid);
  for (const gp_Pnt& side : {gp_Pnt(40, 10, 5), gp_Pnt(10, 30, 5), gp_Pnt(38.5, 28.5, 5)})
    leaning.Add(FaceAt(solid, side), gp::DZ(), lean, gp_Pln(gp_Pnt(), gp::DZ()));
  solid = leaning.Shape();
  solid =
      Fillet(solid, {{{EdgeAt(solid, 40, 10, 10), EdgeAt(solid, 10, 30, 10), EdgeAt(solid, 38.5, 28.5, 10)}, 2}}).shape;
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1(gp::Origin(), gp_Dir(1, 2, 0.5)), 33 * std::numbers::pi / 180);
  solid = WrittenWithFourDecimals(BRepBuilderAPI_Transform(solid, turn, true).Shape());
  const TopoDS_Face wall = FaceAt(solid, gp_Pnt(10, 29.8, 5).Transformed(turn));
  for (const double way : {0.3, -0.3}) {
    gp_Trsf move;
    move.SetTranslation(gp_Vec(0, way, way * std::tan(lean)).Transformed(turn));
    const TopoDS_Shape moved = MoveFaces(solid, {wall}, move).shape;
    EXPECT_TRUE(IsValid(moved));
    EXPECT_NEAR(Volume(moved) - Volume(solid), 396 * way, 3);  // what lies behind the wall, on average
  }
}
