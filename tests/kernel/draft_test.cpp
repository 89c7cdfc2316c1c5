/*
 * Leans faces of simple solids about the line where they meet a neutral plane, and compares the
 * results with volumes or angles worked out by hand. A request holds the faces, the neutral plane,
 * the pull direction and the angle, measured from the pull. A positive angle takes material away
 * on the side of the plane the pull points to, a negative one adds it. Faces are picked by a point
 * on them, so changing the size of a solid means changing these points too. Requests that cannot
 * be met have to end in a KernelFailure.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <Geom_BezierCurve.hxx>
#include <TopoDS_Solid.hxx>
#include <cmath>
#include <gp_Elips.hxx>
#include <gp_Pln.hxx>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "DraftKernel.h"
#include "FaceGraph.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

using namespace kernel_test;

namespace {

constexpr double FIVE_DEGREES = M_PI / 36;
const gp_Pln Ground(gp::XOY());

TEST(Draft, LeansFacesAboutTheirNeutralLine) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Face side = FaceAt(block, 100, 30, 20);
  // At the top, 40 above the ground, the side has moved by 40 * tan(5°) = 3.5, so the triangle
  // between old and new side, 60 long, holds about 4199.46.
  const double slope = std::tan(FIVE_DEGREES), wedge = 0.5 * 40 * 40 * slope * 60;

  const KernelResult leaning = Draft(block, {{{side}, Ground, gp::DZ(), FIVE_DEGREES}});
  // This is 240000 less the wedge, since a positive angle leans the side inwards above the ground.
  EXPECT_TRUE(IsSolid(leaning.shape, 235800.544, 6));
  EXPECT_EQ(leaning.history->Modified(EdgeAt(block, 100, 30, 40)).Extent(), 1);
  // The history leads from the old side to the one that leans, which a case below then sets
  // upright again.
  const TopoDS_Face now = TopoDS::Face(leaning.history->Modified(side).First());

  const TopoDS_Shape pin = Cylinder({0, 0, 0}, 10, 30);
  // The tool starts below the block and ends above it, so that none of its ends lies in a face of
  // the block.
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, block, Cylinder({50, 30, -1}, 10, 42)).shape;
  const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 5}}).shape;
  // Volume of a cone cut off between two radii. The pin narrows from 10 to 7.38 over its height of
  // 30, while the hole widens from 10 to 13.5 over 40, because leaning a hole by a positive angle
  // removes material as well.
  const auto cone = [&](double foot, double top, double height) {
    return M_PI * height / 3 * (foot * foot + foot * top + top * top);
  };
  const struct {
    const char* name;
    TopoDS_Shape shape;
    double volume;
    // Round walls count as two halves: the pin has two and its two ends, the drilled block six
    // flat faces and two halves. Only one half is named in those cases, yet the volumes expect the
    // whole mantle to lean.
    int faces;
  } cases[] = {
      {"outwards", Draft(block, {{{side}, Ground, gp::DZ(), -FIVE_DEGREES}}).shape, 240000 + wedge, 6},
      {"two sides, about ground and top",
       Draft(block, {{{side}, Ground, gp::DZ(), FIVE_DEGREES},
                     {{FaceAt(block, 0, 30, 20)}, gp_Pln(gp_Pnt(0, 0, 40), gp::DZ()), gp::DZ(), FIVE_DEGREES}})
           .shape,
       240000, 6},
      {"upright again", Draft(leaning.shape, {{{now}, Ground, gp::DZ(), 0}}).shape, 240000, 6},
      {"pulled down", Draft(block, {{{side}, gp_Pln(gp_Pnt(0, 0, 40), gp::DZ()), -gp::DZ(), FIVE_DEGREES}}).shape,
       240000 - wedge, 6},
      {"a pin, by one half", Draft(pin, {{{FaceAt(pin, 0, 10, 15)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape,
       cone(10, 10 - 30 * slope, 30), 4},
      {"a hole", Draft(holed, {{{FaceAt(holed, 50, 20, 20)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape,
       240000 - cone(10, 10 + 40 * slope, 40), 8},
  };
  for (const auto& it : cases) {
    EXPECT_TRUE(IsSolid(it.shape, it.volume, it.faces)) << it.name;
  }
  // Only the flat side is named here. The rounding next to it has to stay a face of its own, which
  // makes seven, and has to follow the side, so the loss comes close to that of a sharp block but
  // not exactly to it.
  const TopoDS_Shape follows = Draft(rounded, {{{FaceAt(rounded, 100, 30, 20)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape;
  EXPECT_EQ(FaceCount(follows), 7);
  EXPECT_NEAR(Volume(rounded) - Volume(follows), wedge, 10) << "the round beside it leans along";
  EXPECT_TRUE(IsValid(follows));
}

// A free form that ends with its face has to go on beside a side that leans away from it.
TEST(Draft, LeansAwayFromABentSide) {
  TColgp_Array1OfPnt poles(1, 3);
  // With these poles the border is y = 60 + 20t(1 - t) at x = 100t, highest in the middle at 65.
  poles(1) = {0, 60, 0}, poles(2) = {50, 70, 0}, poles(3) = {100, 60, 0};
  const TopoDS_Edge bent = BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge();
  BRepBuilderAPI_MakePolygon straight(gp_Pnt(100, 60, 0), gp_Pnt(100, 0, 0), gp_Pnt(0, 0, 0), gp_Pnt(0, 60, 0));
  BRepBuilderAPI_MakeWire outline(straight.Wire());
  outline.Add(bent);
  const TopoDS_Shape block =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 40)).Shape();
  // Area of the ground plan from 0 to x, the integral of that border. Beyond x = 100 the same
  // parabola runs on below 60, which is how the bent side is expected to continue.
  const auto sectionUpTo = [](double x) { return 60 * x + 20 * (x * x / 200 - x * x * x / 30000); };
  for (const double degrees : {1., 2.}) {
    const double more = 40 * std::tan(degrees * M_PI / 180);
    // Simpson's rule over the height is exact here: the side moves evenly with the height and the
    // area is a cubic in x. At 1 degree it ends 0.698 further out at the top.
    const double wanted = 40 / 6. * (sectionUpTo(100) + 4 * sectionUpTo(100 + more / 2) + sectionUpTo(100 + more));
    const KernelResult leaning = Draft(block, {{{FaceAt(block, 100, 30, 20)}, Ground, gp::DZ(), -degrees * M_PI / 180}});
    EXPECT_TRUE(IsSolid(leaning.shape, wanted, 6, 0.05)) << degrees;
  }
}

TEST(Draft, WallsOfAnyFormLeanEvenly) {
  const auto angleAt = [](const TopoDS_Shape& solid, const gp_Pnt& at, const gp_Dir& pull) {
    // The sine of the lean is the part of the outward normal that points along the pull, so an
    // upright wall gives 0 and one that narrows along the pull a positive angle.
    return std::asin(OutwardNormal(FaceAt(solid, at.X(), at.Y(), at.Z()), at).Dot(pull));
  };
  const double slope = std::tan(FIVE_DEGREES);
  {
    const gp_Elips foot(gp_Ax2(gp::Origin(), gp::DZ()), 20, 12);
    const TopoDS_Edge around = BRepBuilderAPI_MakeEdge(foot);
    const TopoDS_Face ground = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(around).Wire());
    const TopoDS_Shape post = ToNormalForm(BRepPrimAPI_MakePrism(ground, gp_Vec(0, 0, 15)).Shape()).shape;
    const TopoDS_Shape leaning = Draft(post, {{{FaceAt(post, 0, 12, 7)}, Ground, gp::DZ(), FIVE_DEGREES}}).shape;
    const double length = 102.108;  // of the edge
    // At height z the outline has moved inwards by d = z * slope, which leaves the area A - length
    // * d + pi * d * d; this is the sum over 15 of height. It holds as long as d stays below the
    // tightest radius of the ellipse, 12 * 12 / 20 = 7.2, and d reaches only 1.3.
    EXPECT_TRUE(IsSolid(
        leaning, M_PI * 20 * 12 * 15 - length * slope * 15 * 15 / 2 + M_PI * slope * slope * 15 * 15 * 15 / 3, 4));
  }
  {  // stands on a shaft, whose mantle it meets in an arc
    const TopoDS_Shape shaft = Cylinder({0, 0, 0}, 50, 60);
    const TopoDS_Shape solid =
        Boolean(BooleanKind::Union, shaft, BRepPrimAPI_MakeBox(gp_Pnt(20, -20, 28), gp_Pnt(65, 20, 32)).Solid()).shape;
    FaceDraft draft{{FaceAt(solid, 57, 0, 32)}, Ground, gp::DX(), FIVE_DEGREES};
    const FaceGraph graph(solid);
    // Of the edges around the upper face only the one on the mantle is a circle, and it becomes
    // the hinge. The graph has to be that of the solid the face was taken from.
    for (const int link : graph.LinksOf(graph.FindFace(draft.faces[0])))
      if (FormOf(graph.Links()[link].edge).kind == CurveKind::Circle) draft.hinge.push_back(graph.Links()[link].edge);
    const TopoDS_Shape leaning = Draft(solid, {draft}).shape;
    EXPECT_TRUE(IsValid(leaning));
    const TopoDS_Face now = FaceAt(leaning, 60, 0, 32);
    for (const double y : {-20., 0., 15.}) {
      // The arc must stay where it was, though its x changes with y: 50 in the middle, but 45.83
      // at y = -20. The angle to the pull has to be the same at each of these places.
      const gp_Pnt foot(std::sqrt(2500 - y * y), y, 32);
      EXPECT_LT(ProjectOnSurface(now, foot).distance, 1e-6) << y;
      EXPECT_NEAR(angleAt(leaning, foot.Translated({5, 0, -5 * slope}), gp::DX()), FIVE_DEGREES, 1e-6) << y;
    }
  }
  const TopoDS_Shape block = Block(100, 60, 40);
  // This plane is z = 20 + x / 2, so it meets the side at y = 0 in a line that climbs from z = 20
  // to the top edge at x = 40. The point (20, 0, 30) asked for below lies on that line and
  // therefore does not move.
  const gp_Pln slanted(gp_Pnt(0, 0, 20), gp_Dir(-1, 0, 2));
  const TopoDS_Shape leaning = Draft(block, {{{FaceAt(block, 50, 0, 20)}, slanted, gp::DZ(), FIVE_DEGREES}}).shape;
  EXPECT_NEAR(angleAt(leaning, {20, 0, 30}, gp::DZ()), FIVE_DEGREES, 1e-9) << "about a line that rises";
}

TEST(Draft, NamesWhatCannotLean) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Face top = FaceAt(block, 50, 30, 40);
  // Caught by hand because the failure also has to name the face at fault, which EXPECT_THROW
  // would not let us look at.
  try {
    Draft(block, {{{top}, Ground, gp::DZ(), FIVE_DEGREES}});
    FAIL() << "it lies across the pull";
  } catch (const KernelFailure& failure) {
    ASSERT_EQ(failure.culprits.size(), 1u);
    EXPECT_TRUE(failure.culprits[0].IsSame(top));
  }
  EXPECT_THROW(Draft(block, {{{FaceAt(block, 100, 30, 20)}, Ground, gp::DZ(), M_PI / 2}}), KernelFailure);
  // The two sides rise from x = 0 and x = 10 to a ridge at x = 5. Turned upright about the ground
  // they are parallel, so the ridge has no place left.
  const TopoDS_Shape roof = BRepPrimAPI_MakeWedge(10, 8, 20, 5, 0, 5, 20).Solid();
  EXPECT_THROW(Draft(roof, {{{FaceAt(roof, 2.5, 4, 10), FaceAt(roof, 7.5, 4, 10)}, gp_Pln(gp::ZOX()), gp::DY(), 0}}),
               KernelFailure)
      << "upright, its sides never meet";
}

}  // namespace
