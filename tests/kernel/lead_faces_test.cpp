/*
 * Checks what becomes of a body when its edges or corners are led away. Led cells pass through
 * SurfacesLedBy, which finds the new surfaces of the faces beside them, and ReplaceSurfaces, which
 * builds the body anew on these. Volumes worked out by hand show which way a face has turned. The
 * last test moves a corner of an open sheet with MoveBorder instead.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <cmath>
#include <gp.hxx>

#include "KernelSolids.h"
#include "LeadFacesKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"

using namespace kernel_test;

namespace {

gp_Trsf By(double x, double y, double z) {
  gp_Trsf motion;
  motion.SetTranslation(gp_Vec(x, y, z));
  return motion;
}

}  // namespace

// A corner lifted by 12 raises the middle of the flat top by 6, as the opposite corner stays at 0:
// 6000 * 6 more volume. Two edges led alike shift the whole side: 110 * 60 * 40 = 264000.
TEST(LeadFaces, FollowEdgesAndCorners) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const struct {
    const char* name;
    std::vector<LedCell> cells;
    double volume;
  } cases[] = {
      // The side leans about its lower edge; the top grows with it.
      {"edge outwards", {Led(EdgeAt(block, 100, 30, 40), By(10, 0, 0))}, 240000 + 10 * 40 / 2. * 60},
      {"edge upwards", {Led(EdgeAt(block, 100, 30, 40), By(0, 0, 10))}, 240000 + 100 * 10 / 2. * 60},
      {"two edges of one face",
       {Led(EdgeAt(block, 100, 30, 40), By(10, 0, 0)), Led(EdgeAt(block, 100, 30, 0), By(10, 0, 0))},
       264000},
      {"corner along its edge", {Led(CellAt(block, {100, 60, 40}, TopAbs_VERTEX), By(0, 0, 12))}, 240000 + 6000 * 6},
  };
  for (const auto& it : cases) {
    const KernelResult result = ReplaceSurfaces(block, SurfacesLedBy(block, it.cells));
    EXPECT_TRUE(IsSolid(result.shape, it.volume, 6)) << it.name;
  }
}

// A triangle turns about the line through its other corners, whatever opens into it.
TEST(LeadFaces, TakeHolesAlong) {
  const TopoDS_Shape foot = BRepBuilderAPI_MakeFace(
      BRepBuilderAPI_MakePolygon(gp_Pnt(0, 0, 0), gp_Pnt(60, 0, 0), gp_Pnt(0, 50, 0), true).Wire());
  const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(12, 12, 5), gp::DZ()), 3, 15);
  const TopoDS_Shape solid = ToNormalForm(BRepAlgoAPI_Cut(BRepPrimAPI_MakePrism(foot, gp_Vec(0, 0, 20)), hole)).shape;
  const LedCell corner = Led(CellAt(solid, {60, 0, 20}, TopAbs_VERTEX), By(0, 0, 6));
  const KernelResult result = ReplaceSurfaces(solid, SurfacesLedBy(solid, {corner}));
  // The top rises by x / 10: by 2 at the triangle's centroid (x = 20) and by 1.2 at the hole's
  // axis (x = 12). The hole's floor stays, so its depth grows from 15 to 16.2.
  EXPECT_TRUE(IsSolid(result.shape, 1500 * (20 + 2) - 9 * M_PI * (15 + 1.2), 8));
}

TEST(LeadFaces, RoundFacesRefuseToFollow) {
  const TopoDS_Shape cylinder = Cylinder({0, 0, 0}, 10, 40);
  const TopoDS_Shape seam = CellAt(cylinder, {10, 0, 20}, TopAbs_EDGE);
  EXPECT_THROW(SurfacesLedBy(cylinder, {Led(seam, By(5, 0, 0))}), KernelFailure);
  // A motion that leads nowhere asks for no new surface, so even a round face is no reason to
  // throw.
  EXPECT_TRUE(SurfacesLedBy(cylinder, {Led(seam, By(0, 0, 0))}).empty());
}

// Nothing moved at all, as a success.
TEST(MoveBorder, TakesACornerOfSeveralFacesAlong) {
  const gp_Pnt a(0, 0, 0), b(50, 0, 0), c(50, 40, 0), d(0, 40, 0);
  const TopoDS_Shape sheet = Sew({BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(a, b, c, true).Wire()).Face(),
                                  BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(a, c, d, true).Wire()).Face()})
                                 .shape;
  gp_Trsf way;
  way.SetTranslation({10, 5, 0});
  const BorderMove move{CellAt(sheet, c, TopAbs_VERTEX), way};
  ASSERT_TRUE(StaysOnSkin(sheet, move));
  const TopoDS_Shape moved = MoveBorder(sheet, {move}).shape;
  // One triangle grows in height by 5 over its side of 50, the other by 10 over its side of 40:
  // 2000 + 200 + 125.
  EXPECT_NEAR(MeasureArea(moved).amount, 2000 + 10 * 40 / 2. + 5 * 50 / 2., 1e-6);
  EXPECT_EQ(FaceCount(moved), 2);
}
