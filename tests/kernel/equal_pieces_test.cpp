// What a solid lacks in several places alike is explained once.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "EqualPiecesKernel.h"
#include "FaceGraph.h"
#include "KernelSolids.h"
#include "OpenFormsKernel.h"
#include "ProfilesKernel.h"

using kernel_test::Block;

namespace {

// Over the corner of a block at the origin, leaning another way along each axis.
TopoDS_Shape Corner(double x, double y, double z) {
  // The triangle reaches 1 beyond the block's faces, so the prism never ends in one of them. With
  // 6, 8 and 11 it cuts the three edges at about 4.64, 5.96 and 7.95, all different, so the piece
  // has no symmetry.
  BRepBuilderAPI_MakePolygon border({x, -1, -1}, {-1, y, -1}, {-1, -1, z}, true);
  return BRepPrimAPI_MakePrism(FlatFaceIn(border.Wire()), gp_Vec(-20, -20, -20)).Shape();
}
TopoDS_Shape Moved(const TopoDS_Shape& shape, const gp_Trsf& move) {
  // Copying the geometry keeps the moved shape from sharing any with the first, so a match has to
  // come from the form alone.
  return BRepBuilderAPI_Transform(shape, move, true).Shape();
}

TEST(EqualPieces, AreFoundTurnedAndMirrored) {
  const TopoDS_Shape piece = Overlap(Block(100, 60, 40), Corner(6, 8, 11)),
                     other = Overlap(Block(100, 60, 40), Corner(6, 8, 11.5));
  gp_Trsf turn, mirror;
  turn.SetRotation(gp_Ax1({5, 3, 1}, gp_Dir(1, 2, 3)), 1.2);
  mirror.SetMirror(gp_Ax2({50, 30, 20}, gp_Dir(3, 1, 0)));
  for (const gp_Trsf& move : {turn, mirror, turn * mirror}) {
    const std::optional<gp_Trsf> found = MoveOnto(piece, Moved(piece, move));
    ASSERT_TRUE(found);
    // As the piece has no symmetry, only one move leads onto its copy, and comparing where both
    // moves take one point is enough here.
    const gp_Pnt place(4, 1, 2);
    EXPECT_LT(place.Transformed(*found).Distance(place.Transformed(move)), 1e-6);
    EXPECT_FALSE(MoveOnto(other, Moved(piece, move)));
  }
}

TEST(EqualPieces, LeadToTheSolid) {
  const TopoDS_Shape block = Block(100, 60, 40);
  gp_Trsf across, along;
  across.SetMirror(gp_Ax2({50, 30, 20}, gp::DX())), along.SetMirror(gp_Ax2({50, 30, 20}, gp::DY()));
  const TopoDS_Shape corner = Corner(6, 8, 11);
  // Mirroring across both middle planes in turn reaches the corner diagonally opposite, so all
  // four at the bottom are cut.
  const TopoDS_Shape solid =
      Minus(block, {corner, Moved(corner, across), Moved(corner, along), Moved(corner, across * along)});
  const Differences found = DifferencesBetween(block, solid, FaceGraph(solid));
  ASSERT_EQ(found.straight.size(), 4u);
  std::vector<TopoDS_Shape> cuts;
  for (const Extrusion& cut : found.straight) {
    EXPECT_FALSE(cut.adds);
    EXPECT_EQ(cut.walls.size() + cut.ends.size(), 1u);
    // Building each cut anew from its profile, direction and depth shows that the description is
    // complete: taken from the block, they must leave the volume of the solid.
    cuts.push_back(Prism{FlatFaceIn(cut.profile), cut.direction, cut.depth}.Solid());
  }
  EXPECT_NEAR(MeasureVolume(Minus(block, cuts)).amount, MeasureVolume(solid).amount, 1e-3);
}

}  // namespace
