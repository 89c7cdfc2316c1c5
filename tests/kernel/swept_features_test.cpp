/*
 * Checks how features are read back from finished solids: forms as extrusions, whole bodies as
 * pads or stacked layers, turned parts as revolutions. The tests build a body from blocks and
 * cylinders, wrap it in a FaceGraph and give that to the recogniser, in the layer tests together
 * with the solid itself. Answers are compared by direction, size, whether material is added, and
 * how many faces play each role. A full round wall counts as two faces, since it comes in halves.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Circ.hxx>
#include <utility>
#include <vector>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "DraftKernel.h"
#include "KernelSolids.h"
#include "LayersKernel.h"
#include "NormalFormKernel.h"
#include "ProfilesKernel.h"
#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

using namespace kernel_test;

namespace {

constexpr double Pi = std::numbers::pi;

TopoDS_Shape Cut(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  return Boolean(BooleanKind::Difference, a, b).shape;
}
TopoDS_Shape Box(const gp_Pnt& at, double x, double y, double z) {
  return BRepPrimAPI_MakeBox(at, x, y, z).Shape();
}
// A foot of 100 x 10 with a wall of 10 x 30 on it, 60 wide.
TopoDS_Shape Bracket() {
  return Join({Block(100, 60, 10), Box({0, 0, 10}, 10, 60, 30)}).shape;
}

TEST(Extrusions, LeadFromTheContourThroughTheFeature) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const struct {
    const char* name;
    TopoDS_Shape body;
    gp_Dir direction;
    // Measured from the lowest point of the contour. The boss of radius 8 meets the lying cylinder
    // of radius 20 at heights from sqrt(400 - 64) = 18.33 to 20, and its top is at 40, so 21.67 is
    // expected. The tolerance of 0.3 still rules out 20, the depth from the ridge.
    double depth;
    bool adds;
    size_t walls, ends, exits, blends;
  } cases[] = {
      {"pocket", Cut(block, Box({30, 20, 30}, 40, 20, 20)), -gp::DZ(), 10, false, 4, 1, 0, 0},
      {"blind hole from the side", Cut(block, Cylinder({80, 30, 20}, 5, 30, gp::DX())), -gp::DX(), 20, false, 2, 1, 0,
       0},
      {"pad", Join({block, Box({30, 20, 40}, 40, 20, 15)}).shape, gp::DZ(), 15, true, 4, 1, 0, 0},
      {"boss on a round body", Join({Cylinder({-40, 0, 0}, 20, 80, gp::DX()), Cylinder({0, 0, 0}, 8, 40)}).shape,
       gp::DZ(), 40 - std::sqrt(400 - 64), true, 2, 1, 0, 0},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    // The second round has its surfaces converted to NURBS, so the answer must not depend on faces
    // being stored as planes or cylinders.
    for (const TopoDS_Shape& body : {one.body, BRepBuilderAPI_NurbsConvert(one.body).Shape()}) {
      const std::vector<FormFeature> forms = RecogniseForms(FaceGraph(body));
      ASSERT_EQ(forms.size(), 1u);
      const std::optional<Extrusion> extrusion = ExtrusionOf(forms[0]);
      ASSERT_TRUE(extrusion);
      EXPECT_TRUE(extrusion->direction.IsEqual(one.direction, 1e-4));
      EXPECT_NEAR(extrusion->depth, one.depth, 0.3);
      EXPECT_EQ(extrusion->adds, one.adds);
      EXPECT_EQ(extrusion->walls.size(), one.walls);
      EXPECT_EQ(extrusion->ends.size(), one.ends);
      EXPECT_EQ(extrusion->exits.size(), one.exits);
      EXPECT_EQ(extrusion->blends.size(), one.blends);
    }
  }
  const std::vector<FormFeature> through = RecogniseForms(FaceGraph(Cut(block, Cylinder({50, 30, -1}, 10, 42))));
  ASSERT_EQ(through.size(), 1u);
  EXPECT_NEAR(ExtrusionOf(through[0])->depth, 40, 1e-6);
  EXPECT_EQ(ExtrusionOf(through[0])->exits.size(), 1u);
}

TEST(Extrusions, ExplainTheWholeBody) {
  // Six walls run along Y, one per side of the L-shaped section, against five along X and five
  // along Z. The direction with the most is expected first.
  const std::vector<WallDirection> directions = WallDirections(FaceGraph(Bracket()));
  ASSERT_EQ(directions.size(), 3u);
  EXPECT_TRUE(directions[0].direction.IsEqual(gp::DY(), 1e-9));  // along the width
  EXPECT_EQ(directions[0].walls.size(), 6u);

  const std::vector<Extrusion> pads = OuterPads(FaceGraph(Bracket()), gp::DY());
  ASSERT_EQ(pads.size(), 1u);
  EXPECT_EQ(pads[0].walls.size(), 6u);
  EXPECT_EQ(pads[0].contour.size(), 6u);
  EXPECT_EQ(pads[0].exits.size(), 1u);
  EXPECT_NEAR(pads[0].depth, 60, 1e-9);
  // A hole along the direction is no outer wall.
  const TopoDS_Shape drilled = Cut(Block(100, 60, 40), Cylinder({50, 30, -1}, 10, 42));
  ASSERT_EQ(OuterPads(FaceGraph(drilled), gp::DZ()).size(), 1u);
  EXPECT_EQ(OuterPads(FaceGraph(drilled), gp::DZ())[0].walls.size(), 4u);
}

TEST(Extrusions, MakeUpAnyBodyInLayers) {
  // The foot with its hole, and the wall.
  const TopoDS_Shape drilled = Cut(Bracket(), Cylinder({50, 30, -1}, 10, 42));
  // Pairs of adding and depth. Rounding permits an exact comparison, and sorting makes it
  // independent of the order in which layers are found; false sorts before true.
  std::vector<std::pair<bool, double>> found;
  for (const Extrusion& layer : LayersAlong(drilled, FaceGraph(drilled), gp::DZ()))
    found.emplace_back(layer.adds, std::round(layer.depth));
  std::sort(found.begin(), found.end());
  EXPECT_EQ(found, (std::vector<std::pair<bool, double>>{{false, 10}, {true, 10}, {true, 30}}));
  const TopoDS_Shape block = Block(100, 60, 40);
  // A plain block is a single layer already, and the answer for that is an empty list.
  EXPECT_TRUE(LayersAlong(block, FaceGraph(block), gp::DZ()).empty());
  // As large as what it stands on, but another shape.
  const TopoDS_Shape cross = Join({Box({-20, -10, 0}, 40, 20, 10), Box({-10, -20, 10}, 20, 40, 10)}).shape;
  EXPECT_EQ(LayersAlong(cross, FaceGraph(cross), gp::DZ()).size(), 2u);
}

// The bevels are a layer of their own, unless a narrow round side ends on the way up.
TEST(Extrusions, LeanWhereALayerIsBevelledAllAround) {
  // Makes a wedge that shaves one top edge. The first slope runs from x = -1, z = 7 to x = 3, z =
  // 11, so it leaves the side at z = 8 and reaches the top at x = 2. All four together bevel the
  // plate by 2 at 45 degrees.
  const auto under = [](const gp_Pnt& a, const gp_Pnt& b, const gp_Pnt& c, const gp_Vec& along) {
    return BRepPrimAPI_MakePrism(FlatFaceIn(BRepBuilderAPI_MakePolygon(a, b, c, true).Wire()), along).Shape();
  };
  // Lets the recogniser ask whether a profile can be built with leaning sides; a null shape means
  // that it cannot.
  const auto canLean = [](const Prism& prism, double draft) {
    return !WithLeaningSides(prism.Solid(), gp_Pln(FormOf(prism.profile).frame), prism.direction, draft).IsNull();
  };
  // The cornered plate has its upright edge at the origin rounded with radius 0.5. A bevel 2 wide
  // has used up that radius at z = 8.5, before it reaches the top at 10.
  const TopoDS_Shape plate = Block(60, 40, 10),
                     cornered = Cut(plate, Cut(Box({-1, -1, -1}, 1.5, 1.5, 12), Cylinder({0.5, 0.5, -2}, 0.5, 14)));
  // The number paired with each plate is how many leaning layers to expect. The plain plate gives
  // a straight layer and a leaning one, the cornered plate a single layer without draft.
  for (const auto& [before, drafts] : {std::pair(plate, 1), std::pair(cornered, 0)}) {
    TopoDS_Shape solid = before;
    for (const TopoDS_Shape& beyond : {under({-1, -1, 7}, {-1, -1, 11}, {3, -1, 11}, gp_Vec(0, 42, 0)),
                                       under({61, -1, 7}, {61, -1, 11}, {57, -1, 11}, gp_Vec(0, 42, 0)),
                                       under({-1, -1, 7}, {-1, -1, 11}, {-1, 3, 11}, gp_Vec(62, 0, 0)),
                                       under({-1, 41, 7}, {-1, 41, 11}, {-1, 37, 11}, gp_Vec(62, 0, 0))})
      solid = Cut(solid, beyond);
    const std::vector<Extrusion> layers = ExactLayersAlong(before, gp::DZ(), solid, FaceGraph(solid), canLean);
    EXPECT_EQ(layers.size(), drafts + 1u);
    EXPECT_EQ(std::ranges::count_if(layers, [](const Extrusion& layer) { return layer.draft > 0; }), drafts);
  }
}

TEST(Revolutions, AreShaftsBoresAndParts) {
  const TopoDS_Shape shaft = Join({Cylinder({0, 0, 0}, 20, 50), Cylinder({0, 0, 50}, 10, 30)}).shape;
  const std::vector<Revolution> whole = RecogniseRevolutions(FaceGraph(shaft));
  ASSERT_EQ(whole.size(), 1u);
  EXPECT_TRUE(whole[0].adds);
  EXPECT_NEAR(whole[0].angle, 2 * Pi, 1e-6);
  // Two round walls in halves make four faces. The three caps are the bottom, the ledge at z = 50
  // and the top.
  EXPECT_EQ(whole[0].faces.size(), 4u);
  EXPECT_EQ(whole[0].caps.size(), 3u);

  const std::vector<Revolution> half =
      RecogniseRevolutions(FaceGraph(Boolean(BooleanKind::Intersection, shaft, Box({-30, 0, -1}, 60, 30, 90)).shape));
  ASSERT_EQ(half.size(), 1u);
  EXPECT_NEAR(half[0].angle, Pi, 1e-6);
  // The cut at y = 0 goes through the axis, so one flat face bounds the half turn at both its
  // start and its end.
  EXPECT_EQ(half[0].limits.size(), 1u);

  const std::vector<Revolution> bore =
      RecogniseRevolutions(FaceGraph(Cut(Block(100, 60, 40), Cylinder({50, 30, -1}, 10, 42))));
  ASSERT_EQ(bore.size(), 1u);
  EXPECT_FALSE(bore[0].adds);
}

TEST(Revolutions, TurnPartOfTheWayAboutTheirOwnSide) {
  // The centre is 2.801 from the axis and the radius 2.8, so the inner side of the bend passes the
  // axis at a distance of only 0.001. It must still be read as one quarter turn.
  const gp_Circ border(gp_Ax2({2.801, 0, 0}, gp::DY()), 2.8);
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(border)));
  const TopoDS_Shape bend = BRepPrimAPI_MakeRevol(section, gp::OZ(), Pi / 2);
  const std::vector<Revolution> found = RecogniseRevolutions(FaceGraph(ToNormalForm(bend).shape));
  ASSERT_EQ(found.size(), 1u);
  EXPECT_TRUE(found[0].isPart);
  EXPECT_NEAR(found[0].angle, Pi / 2, 1e-6);
}

}  // namespace
