/*
 * Checks that a skin, a solid's shell with some faces left out, can be rounded, bevelled, bared,
 * moved and closed much as a solid can. The skins are built from the very faces of a solid, so a
 * face found by a point in one can be looked up in the other and in the histories of both. Results
 * are measured by area, since an open skin has no volume, and compared with sums worked out by
 * hand or with the same change made to the whole solid. Only skins that have been closed are
 * compared by volume.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Shell.hxx>
#include <algorithm>
#include <cmath>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"

using namespace kernel_test;

namespace {

double Area(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(shape, properties);
  return properties.Mass();
}

// A solid without some faces, its normals out of it or into it.
TopoDS_Shape Open(const TopoDS_Shape& solid, const std::vector<gp_Pnt>& missing, bool inwards = false) {
  // The shell takes over the solid's own faces without copying them. Neighbours thus still share
  // their edges, and the tests below may pass a face of the solid to an operation on the skin.
  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
    // IsSame disregards orientation, so a face is recognised whichever way it is turned.
    const auto isAt = [&](const gp_Pnt& point) { return face.Current().IsSame(FaceAt(solid, point)); };
    if (std::none_of(missing.begin(), missing.end(), isAt))
      BRep_Builder().Add(shell, inwards ? face.Current().Reversed() : face.Current());
  }
  return shell;
}

// The top is missing. What is left measures 2 * (100 + 60) * 40 + 100 * 60 = 18800 in 5 faces.
TopoDS_Shape OpenBox(bool inwards) {
  return Open(Block(100, 60, 40), {{50, 30, 40}}, inwards);
}

}  // namespace

TEST(OpenSkin, IsRoundedBevelledAndBaredLikeASolid) {
  for (const bool inwards : {false, true}) {
    const TopoDS_Shape box = OpenBox(inwards);
    const TopoDS_Edge upright = EdgeAt(box, 0, 0, 20);
    const TopoDS_Shape round = Fillet(box, {{{upright}, 5}}).shape;
    // Along the height of 40 the two sides lose 5 each and gain a quarter circle, 5 * pi / 2. The
    // corner cut from a 5 by 5 square counts once, at the bottom, as there is no top: about
    // 18708.79 remains.
    EXPECT_NEAR(Area(round), 18800 - (2 * 5 - M_PI * 5 / 2) * 40 - (25 - M_PI * 25 / 4), 0.001);
    EXPECT_EQ(FaceCount(round), 6);
    const TopoDS_Shape bevelled = Chamfer(box, {{{upright}, 5}}).shape;
    // The slant is sqrt(50) wide in place of 5 + 5, and the bottom loses a triangle of 5 * 5 / 2.
    EXPECT_NEAR(Area(bevelled), 18800 - (2 * 5 - std::sqrt(50)) * 40 - 12.5, 0.001);
    for (const TopoDS_Shape& blended : {round, bevelled}) {
      // One point serves both blends: it is 0.76 from the round and 0.71 from the bevel, and
      // farther from the other faces.
      const TopoDS_Shape bared = RemoveFaces(blended, {FaceAt(blended, 2, 2, 20)}).shape;
      EXPECT_NEAR(Area(bared), 18800, 0.001);
      EXPECT_EQ(FaceCount(bared), 5);
      // A skin that came in with its normals inwards has to come out that way, which areas and
      // counts would not tell.
      EXPECT_EQ(FaceAt(bared, 100, 30, 20).Orientation(), FaceAt(box, 100, 30, 20).Orientation());
    }
  }
}

TEST(OpenSkin, ItsBorderIsNoEdgeToRound) {
  const TopoDS_Shape box = OpenBox(false);
  // With the top gone, this edge has a face on one side only, so there is nothing to blend it
  // with.
  EXPECT_THROW(Fillet(box, {{{EdgeAt(box, 50, 0, 40)}, 5}}), KernelFailure);
}

// The border lies in several surfaces. What becomes of the skin is what becomes of the same faces in the whole solid.
TEST(OpenSkin, IsChangedWithinTheBordersOfTheMissingFaces) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, 0, 0, 20)}, 8}}).shape;
  const TopoDS_Shape bevel = Chamfer(block, {{{EdgeAt(block, 50, 0, 40)}, 8}}).shape;
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, block, Cylinder({50, 30, -1}, 10, 42)).shape;
  const TopoDS_Shape notched = Boolean(BooleanKind::Difference, block, Cylinder({50, 0, -1}, 15, 42)).shape;
  const struct {
    const char* name;
    TopoDS_Shape solid;
    std::vector<gp_Pnt> missing;
    // Lies on the face to be moved, which must not be among the missing ones: it is looked up in
    // the solid but then moved in the skin, too.
    gp_Pnt moved;
  } cases[] = {
      {"two neighbours", block, {{50, 30, 40}, {100, 30, 20}}, {50, 0, 20}},
      {"a corner", block, {{50, 30, 40}, {100, 30, 20}, {50, 60, 20}}, {50, 30, 0}},
      {"beside a fillet", round, {{0, 34, 20}, {50, 60, 20}}, {54, 0, 20}},
      {"a slanted face and one beside it", bevel, {{50, 4, 36}, {100, 30, 20}}, {50, 34, 40}},
      {"half a hole", holed, {{50, 40, 20}}, {5, 5, 40}},
      {"a round notch", notched, {{50, 15, 20}}, {10, 0, 20}},
  };
  for (const auto& [name, solid, missing, at] : cases) {
    SCOPED_TRACE(name);
    // Outwards the neighbours have to grow, inwards they have to shrink.
    for (const double distance : {3., -3.}) {
      const TopoDS_Face face = FaceAt(solid, at);
      gp_Trsf move;
      move.SetTranslation(gp_Vec(OutwardNormal(face, InnerParameter(face))) * distance);
      const KernelResult whole = MoveFaces(solid, {face}, move);
      const TopoDS_Shape skin = Open(solid, missing);
      const KernelResult moved = MoveFaces(skin, {face}, move);
      EXPECT_TRUE(IsValid(moved.shape));
      // Faces are compared one by one, so that a gain on one cannot hide a loss on another. The
      // missing faces are left out, having no counterpart in the skin.
      for (const TopoDS_Shape& each : CellsOf(skin, TopAbs_FACE))
        EXPECT_NEAR(Area(ImageOf(each, *moved.history)), Area(ImageOf(each, *whole.history)), 0.001);
    }
  }
}

TEST(OpenSkin, IsClosedWithTheMissingFaces) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape pad = BRepPrimAPI_MakeBox(gp_Pnt(40, 20, 40), 20, 20, 10).Solid();
  const TopoDS_Shape padded = Boolean(BooleanKind::Union, block, pad).shape;
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, 0, 0, 20)}, 8}}).shape;
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, block, Cylinder({50, 30, -1}, 10, 42)).shape;
  // An upright prism 40 high. The points have to follow each other around the outline; Close adds
  // the last side.
  const auto bar = [](std::initializer_list<gp_Pnt> outline) {
    BRepBuilderAPI_MakePolygon border;
    for (const gp_Pnt& point : outline) border.Add(point);
    border.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()).Face(), gp_Vec(0, 0, 40)).Shape();
  };
  // Takes away the half of the shaft with y > 0, which leaves a flat side at y = 0.
  const TopoDS_Shape behind = BRepPrimAPI_MakeBox(gp_Pnt(-20, 0, 0), gp_Pnt(20, 20, 40));
  const TopoDS_Shape half = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, 10, 40), behind).shape;
  const TopoDS_Shape wedge = bar({{0, 0, 0}, {60, 0, 0}, {0, 30, 0}});
  const TopoDS_Shape five = bar({{0, 0, 0}, {60, 0, 0}, {80, 40, 0}, {30, 70, 0}, {-20, 40, 0}});
  const struct {
    const char* name;
    TopoDS_Shape solid;
    std::vector<gp_Pnt> missing;
  } cases[] = {
      {"two neighbours", block, {{50, 30, 40}, {100, 30, 20}}},
      {"a corner", block, {{50, 30, 40}, {100, 30, 20}, {50, 60, 20}}},
      {"the sides of a channel", block, {{50, 30, 40}, {0, 30, 20}, {100, 30, 20}}},
      {"around an island", padded, {{5, 5, 40}, {100, 30, 20}}},
      {"running on smoothly", round, {{0, 34, 20}, {50, 60, 20}, {50, 30, 40}}},
      {"half a hole", holed, {{50, 40, 20}}},
      {"all but the round of a shaft", half, {{0, -5, 0}, {0, -5, 40}, {5, 0, 20}}},
      {"both ends and a side of two", wedge, {{10, 10, 0}, {10, 10, 40}, {30, 15, 20}}},
      {"both ends and a side of four", five, {{30, 30, 0}, {30, 30, 40}, {30, 0, 20}}},
  };
  for (const auto& [name, solid, missing] : cases) {
    SCOPED_TRACE(name);
    const TopoDS_Shape closed = CloseShell(Open(solid, missing)).shape;
    // The right volume alone is not enough: with the same number of faces, a gap left by two faces
    // has to be filled by two again, and none may merge with a neighbour.
    EXPECT_TRUE(IsSolid(closed, Volume(solid), FaceCount(solid), 0.001));
  }
}

TEST(OpenSkin, TakesItsBordersAlongWhenNothingStaysBehind) {
  // Only the bottom and the side at x = 0 remain, and both are moved.
  const TopoDS_Shape corner = Open(Block(100, 60, 40), {{50, 30, 40}, {100, 30, 20}, {50, 60, 20}, {50, 0, 20}});
  std::vector<TopoDS_Face> faces;
  for (const TopoDS_Shape& face : CellsOf(corner, TopAbs_FACE)) faces.push_back(TopoDS::Face(face));
  gp_Trsf move;
  move.SetRotation(gp::OX(), 0.3);
  // The order matters: SetRotation would overwrite a translation set before it, while this call
  // keeps the rotation.
  move.SetTranslationPart({7, 0, 0});
  const TopoDS_Shape moved = MoveFaces(corner, faces, move).shape;
  EXPECT_NEAR(Area(moved), Area(corner), 1e-6);
  // The area stays the same even if nothing moves; the centre shows that the skin arrived.
  EXPECT_NEAR(MeasureArea(moved).centre.Distance(MeasureArea(corner).centre.Transformed(move)), 0, 1e-6);
}

// The border lies in two planes, so that nothing flat can fill it meanwhile.
TEST(OpenSkin, KeepsWhatAMoveLeavesAlone) {
  const TopoDS_Shape pad = BRepPrimAPI_MakeBox(gp_Pnt(40, 20, 40), 20, 20, 10).Solid();
  const TopoDS_Shape box = Open(Boolean(BooleanKind::Union, Block(100, 60, 40), pad).shape, {{5, 5, 0}, {0, 30, 20}});
  gp_Trsf up;
  up.SetTranslation({0, 0, 5});
  // The function works on the closed solid, not on the skin, so the top of the pad must first be
  // traced there through the history.
  const KernelResult moved = WorkAsSolid(box, [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
    return MoveFaces(solid, {TopoDS::Face(ImageOf(FaceAt(box, 50, 30, 50), way))}, up);
  });
  // The pad's top keeps its size, and its four sides, 20 wide, grow by 5: 400 in all.
  EXPECT_NEAR(Area(moved.shape), Area(box) + 4 * 20 * 5, 0.001);
  // The first two edges belong to the border, the third joins two remaining faces. All must still
  // be the same objects, with no change recorded.
  for (const gp_Pnt& at : {gp_Pnt(50, 0, 0), gp_Pnt(0, 30, 40), gp_Pnt(100, 0, 20)}) {
    const TopoDS_Edge edge = EdgeAt(box, at);
    EXPECT_TRUE(EdgeAt(moved.shape, at).IsSame(edge)) << at.X();
    EXPECT_TRUE(moved.history->Modified(edge).IsEmpty());
  }
  EXPECT_TRUE(FaceAt(moved.shape, 50, 0, 20).IsSame(FaceAt(box, 50, 0, 20)));
}

// What fills the border of a flat skin lies on the skin itself.
TEST(OpenSkin, MayBeFlatAroundTheRimThatIsRounded) {
  const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(50, 30, 34), gp::DZ()), 5, 6).Shape();
  const TopoDS_Shape block = Boolean(BooleanKind::Difference, Block(100, 60, 40), hole).shape;
  // Leaves the top, the wall of the blind hole and its floor. The outer border lies wholly in the
  // plane of the top.
  const TopoDS_Shape sheet = Open(block, {{50, 30, 0}, {0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}});
  const TopoDS_Shape round = Fillet(sheet, {{{EdgeAt(sheet, 50, 35, 40)}, 1}}).shape;
  // The round is a quarter circle of radius 1 turned about the hole's axis, its centre 6 away: 2 *
  // pi * (6 - 2 / pi) * pi / 2 = 6 * pi^2 - 2 * pi. The top loses the ring between radii 5 and 6,
  // 11 * pi, and the wall a height of 1, 10 * pi. The skin shrinks by about 13.04.
  EXPECT_NEAR(Area(round) - Area(sheet), 6 * M_PI * M_PI - 2 * M_PI - 11 * M_PI - 10 * M_PI, 0.001);
}
