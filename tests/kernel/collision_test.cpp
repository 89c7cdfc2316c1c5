// Whether changed faces have run into others.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <TopoDS_Iterator.hxx>
#include <gp_Pln.hxx>

#include "CollisionKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// A bore whose lid has no thickness: its floor lies in the top of the block, and touches it all over.
TopoDS_Shape BlockWithBareLid() {
  // The cylinder starts below the block and ends above it, so the bore is open at both ends and
  // its rim becomes a second wire of the top face.
  const TopoDS_Shape block = Block(40, 20, 20);
  BRepFilletAPI_MakeChamfer corner(block);
  corner.Add(12, EdgeAt(block, 40, 0, 10));
  const TopoDS_Shape open = BRepAlgoAPI_Cut(corner.Shape(), Cylinder({30, 10, -1}, 3, 30));
  const BRep_Builder builder;
  TopoDS_Shell skin;
  builder.MakeShell(skin);
  const TopoDS_Face top = FaceAt(open, 5, 10, 20);
  for (const TopoDS_Shape& face : CellsOf(open, TopAbs_FACE))
    if (!face.IsSame(top)) builder.Add(skin, face);
  for (TopoDS_Iterator border(top); border.More(); border.Next()) {
    // The outer wire gives a top without a hole, and the rim of the bore gives a second face in
    // the same plane. That one is reversed so that it looks down into the bore.
    const TopoDS_Shape lid = BRepBuilderAPI_MakeFace(gp_Pln({0, 0, 20}, gp::DZ()), TopoDS::Wire(border.Value())).Face();
    builder.Add(skin, border.Value().IsSame(BRepTools::OuterWire(top)) ? lid : lid.Reversed());
  }
  skin.Closed(true);
  TopoDS_Solid solid;
  builder.MakeSolid(solid);
  builder.Add(solid, skin);
  return ToNormalForm(solid).shape;
}

TEST(Collisions, AreNoneWhereFacesTouchAsBefore) {
  const TopoDS_Shape solid = BlockWithBareLid();
  gp_Trsf way;
  way.SetTranslation({0.5, -0.5, 0});
  const KernelResult moved = MoveFaces(solid, {FaceAt(solid, 34, 6, 10)}, way, true);
  // The bevel's legs shrink from 12 to 11, so the triangle cut off the corner falls from 72 to
  // 60.5, and 11.5 over a height of 20 adds 230.
  ASSERT_TRUE(IsSolid(moved.shape, Volume(solid) + 230, FaceCount(solid)));
  const FaceGraph before(solid);
  TopTools_DataMapOfShapeShape next;
  std::set<int> rebuilt;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE})
    for (const TopoDS_Shape& old : CellsOf(solid, type))
      if (const TopTools_ListOfShape& images = moved.history->Modified(old); !images.IsEmpty()) {
        // Faces and edges share one map from old to new, but only faces enter the set of rebuilt
        // ones, by their number in the graph of the solid before the move.
        next.Bind(old, images.First());
        if (type == TopAbs_FACE) rebuilt.insert(before.FindFace(old));
      }
  EXPECT_FALSE(FacesCollide(before, next, ChangedRegions(before, next, rebuilt), {}));
}

}  // namespace
