// Holes, bosses and other forms that move, or that faces get past.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "MoveOverFormsKernel.h"
#include "MovedSolids.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

using namespace kernel_test;

namespace {

TEST(MoveFaces, BothHalvesOfAHoleMoveAndOtherHolesStay) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 10), {{25, 30, 0}, {75, 30, 0}}, 5);
  const KernelResult result = MoveFaces(plate, {FaceAt(plate, 25, 35, 5), FaceAt(plate, 25, 25, 5)}, Shift(5, 0, 0));
  // 60000 less two holes of 250 * pi each is 58429.2037. The ten faces are six of the block and
  // two halves for each hole.
  EXPECT_TRUE(IsSolid(result.shape, 58429.2037, 10));
  // That leaves the four sides and both halves of the hole that stays.
  EXPECT_EQ(Shared(plate, result.shape), 6) << "all but top, bottom and the moved hole";
}

// Below the floor of a blind hole, where wall and side would meet, is nothing; one that closes is still there.
TEST(MoveFaces, HolesOpenAndCloseAtALeaningSide) {
  // The side runs from y = 0 at the bottom to y = lean at height 12.5, and the hole reaches y =
  // from - radius. In the first case that is 0.6, which opens the side above 0.6 / 0.8 * 12.5 =
  // 9.4; after the move it is -1.3, so that the hole is open from its floor up. In the last case
  // the hole ends at -1.3, where it stays open below 7.4 and is closed above.
  const struct {
    const char* name;
    double lean, radius, floor, from, to;
  } cases[] = {{"opens further", 0.8, 5.4, 8.4, 6, 4.1},
               {"closes", -0.2, 4, -1, 3.4, 5.2},
               {"closes at one end", -2.2, 4.9, -1, 1.9, 3.6}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape block = Leaning({{0, 0, 0}, {0, 30, 0}, {0, 30, 12.5}, {0, c.lean, 12.5}}, {50, 0, 0});
    const auto drilled = [&](double y) {
      return Boolean(BooleanKind::Difference, block, Cylinder({25, y, c.floor}, c.radius, 20)).shape;
    };
    const TopoDS_Shape before = drilled(c.from);
    std::vector<TopoDS_Face> hole;
    for (const TopoDS_Shape& face : CellsOf(before, TopAbs_FACE))
      if (!IsFlat(TopoDS::Face(face))) hole.push_back(TopoDS::Face(face));
    // A floor at -1 lies below the block, so that hole goes through and has no bottom face to
    // pick. The blind one has to take its bottom along with the wall.
    if (c.floor > 0) hole.push_back(FaceAt(before, {25, c.from, c.floor}));
    const std::vector<FacesToMove> move{{hole, Shift(0, c.to - c.from, 0)}};
    // The result is compared with a block that was drilled at the new place from the start, so the
    // old opening has to be filled as well.
    const TopoDS_Shape after = MoveOverForms(before, move, {}, [] { return std::vector<BevelToKeep>(); }).shape;
    EXPECT_TRUE(IsValid(after));
    EXPECT_NEAR(Volume(after), Volume(drilled(c.to)), 0.01);
  }
}

// A round wall that slides along itself stays where it is, also where its border would meet the dome farther down.
TEST(MoveFaces, AWallThatSlidesAlongItselfStaysBelowItsDome) {
  // The radius is chosen so that the dome meets a wall of radius 10 exactly 6 above its centre, at
  // height 20. The whole ball would meet the same wall again at 14 - 6 = 8.
  const TopoDS_Shape dome = BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 14), std::hypot(10, 6)).Solid();
  const TopoDS_Shape above = Block(40, 40, 40).Moved(Shift(-20, -20, 14));
  const TopoDS_Shape cap = Boolean(BooleanKind::Intersection, dome, above).shape;
  const TopoDS_Shape room = Boolean(BooleanKind::Union, Cylinder({0, 0, 0}, 30, 14), cap).shape;
  const TopoDS_Shape pin = Boolean(BooleanKind::Intersection, room, Cylinder({0, 0, 0}, 10, 40)).shape;
  std::vector<TopoDS_Face> wall;
  for (const TopoDS_Shape& face : CellsOf(pin, TopAbs_FACE))
    if (FormOf(TopoDS::Face(face)).kind == SurfaceKind::Cylinder) wall.push_back(TopoDS::Face(face));
  // Moved by -9, the upper border of the wall would be at 11, which is nearer to the second
  // meeting at 8 than to the right one at 20. The other two ways leave it nearer to 20. The volume
  // must stay as it was each time, since a cylinder that slides along its axis is the same
  // surface.
  for (const double by : {-9., -3., 5.})
    EXPECT_NEAR(Volume(MoveFaces(pin, wall, Shift(0, 0, by)).shape), Volume(pin), 1e-3) << by;
}

// A bore along the side covers the upper wall of a slot there, and gets narrower farther out.
TEST(MoveFaces, TheWallOfASlotComesBackBehindABore) {
  // The upper wall of the slot is at height 14, where the bore reaches sqrt(25 - 4.5 * 4.5) = 2.18
  // to both sides of its axis. With the side at y = 0 there is nothing left of that wall in front
  // of the bore; with the side at -4 it shows again between -4 and -2.18.
  const auto made = [](double side) {
    const TopoDS_Shape block = Block(40, 30 - side, 20).Moved(Shift(0, side, 0));
    const TopoDS_Shape slot = Block(20, 20, 4).Moved(Shift(10, -11, 10));
    const TopoDS_Shape slotted = Boolean(BooleanKind::Difference, block, slot).shape;
    return Boolean(BooleanKind::Difference, slotted, Cylinder({-1, 0, 9.5}, 5, 42, gp::DX())).shape;
  };
  const TopoDS_Shape before = made(0), wanted = made(-4);
  // The bore runs along the whole side and leaves it in two strips, below 4.5 and above 14.5. Both
  // have to be moved together.
  const std::vector<FacesToMove> out{{{FaceAt(before, 5, 0, 1), FaceAt(before, 5, 0, 19)}, Shift(0, -4, 0)}};
  const TopoDS_Shape after = MoveOverForms(before, out, {}, [] { return std::vector<BevelToKeep>(); }).shape;
  EXPECT_TRUE(IsSolid(after, Volume(wanted), FaceCount(wanted)));
}

// What stands on the rounds of a rim comes off meanwhile, but nothing else, however the solid lies.
TEST(MoveFaces, ATopRisesOverAPostInItsRim) {
  const auto made = [](double top) {
    // The walls lean inwards by 1.5 degrees, so the top is set in by 0.21 at height 8 and by 0.45
    // at height 17. The foot is the same for both, which makes the taller block the one that the
    // walls of the lower one run on into.
    const double in = top * std::tan(std::numbers::pi / 120);
    TopoDS_Shape block =
        BRepPrimAPI_MakeWedge({{0, 32, 0}, -gp::DY(), gp::DX()}, 89, top, 32, in, in, 89 - in, 32 - in).Solid();
    std::vector<FilletRibbon> upright, rim;
    for (const gp_Pnt& edge : {gp_Pnt(in / 2, in / 2, top / 2), {89 - in / 2, in / 2, top / 2}})
      upright.push_back({{EdgeAt(block, edge)}, 4.9});
    block = Fillet(block, upright).shape;
    block = Fillet(block, {{{EdgeAt(block, {45, in, top})}, 0.5}}).shape;
    // The post ends at 14.5, so it stands out of a top at 8 and is below one at 17. It also
    // reaches from y = -3.8 to 4 and thereby cuts through the rounded rim.
    const TopoDS_Shape post = Block(4.9, 7.8, 14.5).Moved(Shift(10.6, -3.8, 0));
    const TopoDS_Shape whole = Boolean(BooleanKind::Union, block, post).shape;
    return Boolean(BooleanKind::Difference, whole, Cylinder({49.6, 5.75, 5.4}, 1.75, 40)).shape;
  };
  gp_Trsf way, up;
  way.SetRotation({gp_Pnt(), gp_Dir(0.3, 0.5, 0.8)}, 1.2);
  // The way up is turned like the solid, so that the top still moves square to itself. The point
  // that picks the face is turned in the same manner.
  up.SetTranslation(gp_Vec(0, 0, 9).Transformed(way));
  const TopoDS_Shape before = BRepBuilderAPI_Transform(made(8), way, true).Shape(), wanted = made(17);
  const std::vector<FacesToMove> top{{{FaceAt(before, gp_Pnt(70, 15, 8).Transformed(way))}, up}};
  const TopoDS_Shape after = MoveOverForms(before, top, {}, [] { return std::vector<BevelToKeep>(); }).shape;
  // The wanted solid was not turned. That does no harm here, as volume and number of faces don't
  // depend on how a solid lies.
  EXPECT_TRUE(IsSolid(after, Volume(wanted), FaceCount(wanted)));
}

// It covers the end of a round corner, too, which the side has to meet again.
TEST(MoveFaces, TheWallOfASlotComesBackBehindABoreInARound) {
  const auto made = [](double side) {
    const TopoDS_Shape block = Block(115.1, side, 35.6);
    const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, {115.1, side, 20})}, 3.9}}).shape;
    const TopoDS_Shape slot = Block(4.8, 60, 10).Moved(Shift(105.9, -5, -2.1));
    const TopoDS_Shape slotted = Boolean(BooleanKind::Difference, round, slot).shape;
    // With the side at 40.3 the bore cuts it from x = 108.5 to 111.3. This takes in the wall of
    // the slot at 110.7 and the start of the round at 115.1 - 3.9 = 111.2. The bore ends at y =
    // 41, so a side at 41.3 closes in front of it and has to meet both of them again.
    return Boolean(BooleanKind::Difference, slotted, Cylinder({109.9, 39.2, -1}, 1.8, 40)).shape;
  };
  const TopoDS_Shape before = made(40.3), wanted = made(41.3);
  const std::vector<FacesToMove> out{{{FaceAt(before, 50, 40.3, 20)}, Shift(0, 1, 0)}};
  const TopoDS_Shape after = MoveOverForms(before, out, {}, [] { return std::vector<BevelToKeep>(); }).shape;
  EXPECT_NEAR(Volume(after), Volume(wanted), 0.01);
}

TEST(MoveFaces, PocketsBreakThroughAndBossesSinkIn) {
  gp_Trsf place = Shift(20, 20, 30), above = Shift(20, 20, 40);
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape pocket = Boolean(BooleanKind::Difference, block, Block(40, 20, 20).Moved(place)).shape;
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, block, Block(40, 20, 10).Moved(above)).shape;
  // The pocket is 10 deep with its floor at 30, and the boss is 10 high with its top at 50. A boss
  // that is pushed in farther than its height leaves a pocket: by 18 it goes to 32, which is 8
  // below the top of the block. A floor that ends exactly in the bottom, at 30 - 30 = 0, must open
  // it and leave no skin of zero thickness.
  const struct {
    const char* name;
    const TopoDS_Shape& solid;
    gp_Pnt face;
    gp_Vec by;
    double volume;
  } cases[] = {
      {"through the bottom", pocket, {40, 30, 30}, {0, 0, -40}, 240000 - 40 * 20 * 40},
      {"just through the bottom", pocket, {40, 30, 30}, {0, 0, -30}, 240000 - 40 * 20 * 40},
      {"out of the side", pocket, {20, 30, 35}, {-25, 0, 0}, 240000 - 60 * 20 * 10},
      {"into the block", boss, {40, 30, 50}, {0, 0, -18}, 240000 - 40 * 20 * 8},
      {"twice its height", boss, {40, 30, 50}, {0, 0, -20}, 240000 - 40 * 20 * 10},
      {"deep into the block", boss, {40, 30, 50}, {0, 0, -40}, 240000 - 40 * 20 * 30},
  };
  for (const auto& it : cases) {
    SCOPED_TRACE(it.name);
    const KernelResult result =
        MoveFaces(it.solid, {FaceAt(it.solid, it.face)}, Shift(it.by.X(), it.by.Y(), it.by.Z()));
    EXPECT_TRUE(IsValid(result.shape));
    EXPECT_NEAR(Volume(result.shape), it.volume, 0.01);
  }
}

// A boss of two halves, on a plate: the seam between them runs over its top and down its sides, which stay on their
// planes when the boss moves along these.
TEST(MoveFaces, ASeamGoesAlongWithItsBoss) {
  TopoDS_Shape solid = Block(60, 30, 5);
  // The halves are fused one after the other and their faces are not merged, which keeps the seam
  // at x = 30. Each half therefore has a top and two sides of its own, and the boss has eight
  // faces to move.
  for (const double x : {20, 30}) solid = BRepAlgoAPI_Fuse(solid, Block(10, 20, 5).Moved(Shift(x, 5, 5)));
  std::vector<TopoDS_Face> boss = {FaceAt(solid, 20, 15, 8), FaceAt(solid, 40, 15, 8)};
  for (const double x : {25, 35})
    for (const gp_Pnt& inside : {gp_Pnt(x, 5, 8), gp_Pnt(x, 25, 8), gp_Pnt(x, 15, 10)})
      boss.push_back(FaceAt(solid, inside));
  const TopoDS_Shape moved = MoveFaces(solid, boss, Shift(7, 0, 0)).shape;
  EXPECT_TRUE(IsSolid(moved, 11000, FaceCount(solid)));
  // The volume can't tell whether the seam went along. Had it stayed at x = 30, the tops would be
  // 3 and 17 wide, with areas of 60 and 340 instead of 200 each.
  for (const double x : {32, 42}) {
    EXPECT_NEAR(MeasureArea(FaceAt(moved, x, 15, 10)).amount, 200, 1e-6);
    EXPECT_NEAR(MeasureArea(FaceAt(moved, x, 5, 8)).amount, 50, 1e-6);
  }
}

// Their surfaces end at the top, and booleans lose what lies beyond: what was there already was added again.
TEST(MoveFaces, LeaningFreeFormsGrowIntoWhatHangsOverThem) {
  for (const double bow : {0., 1.}) {  // else they are flat
    // With a bow of 0 the half widths 20, 15 and 10 lie on a line and the ruled loft has flat
    // sides. With 1 the middle one is 16, and the loft bends smoothly through all three sections.
    BRepOffsetAPI_ThruSections loft(true, bow == 0);
    for (const auto& [height, half] : {std::pair{0., 20.}, {5., 15 + bow}, {10., 10.}})
      loft.AddWire(BRepBuilderAPI_MakePolygon({-half, -half, height}, {half, -half, height}, {half, half, height},
                                              {-half, half, height}, true));
    const TopoDS_Shape post = BRepPrimAPI_MakeBox({-5, -25, 0}, {5, -18, 20}).Solid(),
                       arm = BRepPrimAPI_MakeBox({-5, -25, 12}, {5, 0, 15}).Solid();
    // The top is picked at x = 7, beside post and arm, which reach from -5 to 5. It rises from 10
    // to 14 and so ends inside the arm, which hangs between 12 and 15.
    const auto risen = [&](const TopoDS_Shape& solid) {
      return MoveFaces(solid, {FaceAt(solid, 7, 7, 10)}, Shift(0, 0, 4)).shape;
    };
    const TopoDS_Shape stump = ToSolid(loft.Shape()).shape,
                       held = ToSolid(BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(stump, post), arm)).shape;
    // Raising the bare stump first and adding post and arm afterwards must give the same as
    // raising it with both in place.
    const TopoDS_Shape whole = BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(risen(stump), post), arm);
    EXPECT_TRUE(IsSolid(risen(held), Volume(whole), FaceCount(held))) << bow;
  }
}

// The ledge touches the bore in a line that ends at its rounded rim. Lower down it leaves the bore, and the rim goes on
// between both.
TEST(MoveFaces, ALedgeLeavesABoreThatItTouched) {
  // The lowest line of the bore is at 7 - 2 = 5, just as high as the ledge. The round of 0.5
  // widens the mouth to a radius of 2.5, down to 4.5. With the ledge at 4.9 there is 0.1 between
  // it and the bore, but the rim still reaches below it.
  const TopoDS_Shape bored =
      Boolean(BooleanKind::Difference, Block(10, 10, 15), Cylinder({-1, 5, 7}, 2, 12, gp::DX())).shape;
  const TopoDS_Shape rounded = Fillet(bored, {{{EdgeAt(bored, 10, 6.4, 8.4), EdgeAt(bored, 10, 3.6, 5.6)}, 0.5}}).shape;
  const auto withLedge = [&](double height) {
    return Boolean(BooleanKind::Union, rounded, Block(11, 10, height).Moved(Shift(9, 0, 0))).shape;
  };
  const TopoDS_Shape body = withLedge(5);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 15, 5, 5)}, Shift(0, 0, -0.1)).shape;
  // Expected is the solid with the lower ledge and not the number of faces from before, because
  // the faces around the rim may be divided differently there.
  EXPECT_TRUE(IsSolid(result, Volume(withLedge(4.9)), FaceCount(withLedge(4.9))));
}

// A shaft with a keyway 4 wide, and a hole as wide that comes from below and touches both of its sides.
TEST(MoveFaces, TheSideOfAKeywayMovesBesideAHoleAsWide) {
  const double radius = 20, floor = 15, length = 20;
  const TopoDS_Shape keyed = Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, radius, length, gp::DY()),
                                     Block(4, length, radius).Moved(Shift(-2, 0, floor)))
                                 .shape;
  const TopoDS_Shape shaft =
      Boolean(BooleanKind::Difference, keyed, Cylinder({0, length / 2, -radius}, 2, radius + floor)).shape;
  // The area of the keyway's section from its middle to x: what is under the circle of the shaft,
  // less what is under the floor. It is the integral of sqrt(radius^2 - t^2) - floor from 0 to x.
  const auto sectionTo = [&](double x) {
    return (x * std::sqrt(radius * radius - x * x) + radius * radius * std::asin(x / radius)) / 2 - floor * x;
  };
  for (const double side : {1.5, 1.9, 2.3}) {
    const KernelResult moved = MoveFaces(shaft, {FaceAt(shaft, 2, 2, 17)}, Shift(side - 2, 0, 0));
    // Positive where the side moves inwards and fills the keyway: for 1.5 the gain is about 0.5 *
    // 4.92 * 20 = 49. For 2.3 it is negative, about -29. The tolerance goes with the gain, as one
    // that goes with the whole shaft would hide a side that did not move.
    const double gain = length * (sectionTo(2) - sectionTo(side));
    EXPECT_TRUE(IsValid(moved.shape)) << side;
    EXPECT_NEAR(Volume(moved.shape) - Volume(shaft), gain, 1e-3 * std::abs(gain)) << side;
  }
}

TEST(MoveFaces, AWallLeavesARibBehindThatItsBoreHadCut) {
  // The back of the rib slopes down from height 8 at x = 9 by one for one. At x = 10 it is at 7,
  // which is 0.05 above the bottom of the bore at 6.95, so the bore nicks it. At x = 10.1 it is at
  // 6.9 and the bore passes over it.
  const TopoDS_Shape rib = BRepPrimAPI_MakeWedge(gp_Ax2({9, 6.5, 0}, -gp::DY(), gp::DX()), 8, 8, 3, 0).Solid();
  const auto withWallAt = [&](double x) {
    const TopoDS_Shape whole = Boolean(BooleanKind::Union, Block(x, 10, 15), rib).shape;
    return Boolean(BooleanKind::Difference, whole, Cylinder({-1, 5, 8.95}, 2, 12, gp::DX())).shape;
  };
  const TopoDS_Shape body = withWallAt(10), expected = withWallAt(10.1);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 10, 1, 14)}, Shift(0.1, 0, 0), true).shape;
  EXPECT_TRUE(IsSolid(result, Volume(expected), FaceCount(expected)));
  // Volume and faces hardly show a leftover of the small nick, so the edges are counted, too.
  EXPECT_EQ(CellsOf(result, TopAbs_EDGE).size(), CellsOf(expected, TopAbs_EDGE).size());
}

// The low end of a free-form hump goes under; the rest still leans.
TEST(MoveFaces, APlateRisesAroundAHump) {
  // The cylinder climbs by 0.08 for each unit of x, so its highest line is at 0.46 at the low end
  // of the hump and at 2.06 at the other. A plate that rises to 0.5 covers it up to about x =
  // -9.6, and the hump gets a new end there.
  const TopoDS_Shape round = Cylinder({-15, 0, -4.45}, 4.5, 30, gp_Dir(1, 0, 0.08));
  const TopoDS_Shape part =
      Boolean(BooleanKind::Intersection, round, Block(20, 20, 20).Moved(Shift(-10, -10, -2))).shape;
  const TopoDS_Shape hump = ToSolid(BRepBuilderAPI_NurbsConvert(part).Shape()).shape;
  const auto plate = [&](double height) {
    return Boolean(BooleanKind::Union, Block(40, 20, 4 + height).Moved(Shift(-20, -10, -4)), hump).shape;
  };
  const TopoDS_Shape low = plate(0);
  const TopoDS_Shape result = MoveFaces(low, {FaceAt(low, -15, 0, 0)}, Shift(0, 0, 0.5)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(plate(0.5)), FaceCount(plate(0.5))));
}

// In solids from outside its mouth is one closed spline, which begins somewhere.
TEST(MoveFaces, ACrossHoleGoesAlongItsShaft) {
  const auto drilled = [](double z) {
    const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 0}, gp::DZ(), gp::DY()), 20, 100).Solid();
    // The drill starts in the middle of the shaft, so the hole is blind with its floor at x = 0.
    // Its axis is 4 beside that of the shaft, which makes the mouth lopsided.
    const TopoDS_Shape drill = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 4, z}, gp::DX()), 5, 50).Solid();
    return OnlySolidOf(ToNormalForm(BRepAlgoAPI_Cut(shaft, drill)).shape);
  };
  const TopoDS_Shape shaft = drilled(50);
  std::vector<TopoDS_Face> hole = ContinuedFace(FaceGraph(shaft), FaceAt(shaft, 10, 9, 50));
  // The wall alone is not enough: the floor moves within its own plane, but its border has to go
  // along.
  hole.push_back(FaceAt(shaft, 0, 4, 50));
  EXPECT_TRUE(IsSolid(MoveFaces(shaft, hole, Shift(0, 0, 7)).shape, Volume(drilled(57)), FaceCount(shaft)));
}

TEST(MoveFaces, HolesMoveAcrossRoundFaces) {
  const TopoDS_Shape shaft = CrossDrilled(0, 4);
  const std::vector<TopoDS_Face> hole = ContinuedFace(FaceGraph(shaft), FaceAt(shaft, 0, 4, 20));
  const TopoDS_Shape moved = MoveFaces(shaft, hole, Shift(0, 3, 2)).shape;
  EXPECT_TRUE(IsValid(moved));
  // The shift by 2 along the shaft doesn't change the volume, so only the 3 to the side have to be
  // in the solid to compare with.
  EXPECT_NEAR(Volume(moved), Volume(CrossDrilled(3, 4)), 0.01);
  // A negative offset takes material away, which makes a hole wider: its radius goes from 4 to 6.
  const TopoDS_Shape wider = OffsetFaces(shaft, hole, -2).shape;
  EXPECT_TRUE(IsValid(wider));
  EXPECT_NEAR(Volume(wider), Volume(CrossDrilled(0, 6)), 0.01);
}

TEST(MoveFaces, ABossMayHangOverTheBorder) {
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(100, 60, 10), Cylinder({30, 30, 5}, 8, 20)).shape;
  const std::vector<TopoDS_Face> boss = ContinuedFace(FaceGraph(body), FaceAt(body, 30, 38, 20));
  // By 65 the axis gets to x = 95 and the boss hangs 3 over the border at 100. The volume is the
  // same for both ways, as the part outside has to end level with the top of the plate and must
  // not reach down beside it.
  for (double by : {20., 65.}) {
    const TopoDS_Shape result = MoveFaces(body, boss, Shift(by, 0, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), 60000 + std::numbers::pi * 64 * 15, 0.01);
  }
}

// The hole stays, closed above; the pocket leaves the side open.
TEST(MoveFaces, BossesAndPocketsMoveOntoHolesAndOutOfTheSide) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 20), {{70, 30, 0}}, 5);
  const TopoDS_Shape box = Block(20, 20, 15).Moved(Shift(20, 20, 0));
  const double pin = std::numbers::pi * 25 * 20;
  const struct {
    const char* name;
    BooleanKind kind;
    double foot, end, by, volume;
  } cases[] = {
      {"a boss onto the hole", BooleanKind::Union, 20, 35, 40, 120000 - pin + 6000},
      {"a pocket half out of the side", BooleanKind::Difference, 12, 12, 70, 120000 - pin - 10 * 20 * 8},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape body = Boolean(c.kind, plate, box.Moved(Shift(0, 0, c.foot))).shape;
    std::vector<TopoDS_Face> feature = {FaceAt(body, 30, 30, c.end)};
    for (const gp_Pnt& at : {gp_Pnt(20, 30, 0), gp_Pnt(40, 30, 0), gp_Pnt(30, 20, 0), gp_Pnt(30, 40, 0)})
      feature.push_back(FaceAt(body, at.Translated({0, 0, (20 + c.end) / 2})));
    const TopoDS_Shape result = MoveFaces(body, feature, Shift(c.by, 0, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), c.volume, 0.01);
  }
}

TEST(MoveFaces, AFeatureMayTurn) {
  TopoDS_Shape plate =
      Boolean(BooleanKind::Difference, Block(100, 60, 20), Block(30, 10, 30).Moved(Shift(25, 25, -5))).shape;
  std::vector<TopoDS_Face> walls;
  for (const gp_Pnt& at : {gp_Pnt(25, 30, 10), gp_Pnt(55, 30, 10), gp_Pnt(40, 25, 10), gp_Pnt(40, 35, 10)})
    walls.push_back(FaceAt(plate, at));
  gp_Trsf turn;
  // A quarter turn about the middle of the slot. It then reaches from x = 35 to 45 and from y = 15
  // to 45, and the volume stays at 120000 - 30 * 10 * 20.
  turn.SetRotation({{40, 30, 0}, gp::DZ()}, std::numbers::pi / 2);
  const TopoDS_Shape turned = MoveFaces(plate, walls, turn).shape;
  EXPECT_TRUE(IsValid(turned));
  EXPECT_NEAR(Volume(turned), 114000, 0.01);
  // Two points on the new end must find one and the same face, so the end may not come back in
  // pieces.
  EXPECT_TRUE(FaceAt(turned, 40, 45, 10).IsSame(FaceAt(turned, 38, 45, 5))) << "the end of the slot";
}

// Nothing stays above the top of a plate that sinks into a slot from the side or into a void.
TEST(MoveFaces, NoRidgeStaysBeyondAPocket) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  // At -1 the hollow is open to the side, at 20 it is closed all around. It lies between 4 and 8,
  // so a top at 7 runs through it and leaves a pocket that is 3 deep. The skin above it, from 8 to
  // 10, has to go as a whole.
  for (double side : {-1., 20.}) {
    const TopoDS_Shape hollow =
        Boolean(BooleanKind::Difference, plate, Block(50 - side, 20, 4).Moved(Shift(side, 20, 4))).shape;
    const TopoDS_Shape lower = MoveFaces(hollow, {FaceAt(hollow, 90, 10, 10)}, Shift(0, 0, -3)).shape;
    EXPECT_TRUE(IsValid(lower));
    EXPECT_NEAR(Volume(lower), 42000 - (50 - std::max(side, 0.)) * 20 * 3, 0.01);
    EXPECT_NEAR(BoxOf(lower).CornerMax().Z(), 7, 1e-3);
  }
}

TEST(MoveFaces, WhatSwallowsAShelfGoesOnBeyondIt) {
  TopoDS_Shape corner = Boolean(BooleanKind::Union, Block(100, 60, 10), Block(5, 60, 50)).shape;
  corner = Boolean(BooleanKind::Union, corner, Block(35, 60, 3).Moved(Shift(0, 0, 15))).shape;
  const TopoDS_Shape filled = MoveFaces(corner, {FaceAt(corner, 90, 30, 10)}, Shift(0, 0, 20)).shape;
  EXPECT_TRUE(IsValid(filled));
  // The shelf lies between 15 and 18, and the top ends at 30. If filling stopped at the shelf, the
  // space above it would stay empty, which is 30 * 60 * 12 = 21600.
  EXPECT_NEAR(Volume(filled), 100 * 60 * 30 + 5 * 60 * 20, 0.01);
}

// Its wall ends in a free form if the way is not made exact.
TEST(MoveFaces, ABossStaysRoundWhereTheWayLeansByARounding) {
  const TopoDS_Shape ledge = Block(5, 20, 2).Moved(Shift(20, 0, 8)), boss = Cylinder({10, 10, 5}, 3, 10);
  const TopoDS_Shape plate = Boolean(BooleanKind::Union, Block(20, 20, 10), ledge).shape;
  const TopoDS_Shape before = Boolean(BooleanKind::Union, plate, boss).shape;
  // The top sinks from 10 to 7, below the ledge at 8, which therefore goes with it: 20 * 20 * 7 =
  // 2800. The boss stays up to 15 and gets 8 high.
  const std::vector<FacesToMove> move{{{FaceAt(before, 1, 1, 10)}, Shift(6e-12, 0, -3)}};
  const TopoDS_Shape after = MoveOverForms(before, move, {}, [] { return std::vector<BevelToKeep>(); }).shape;
  EXPECT_TRUE(IsSolid(after, 2800 + 8 * 9 * std::numbers::pi, 9)) << "with both halves of the wall";
}

// Both poles of the sphere lie on the border of the flat side, here and below.
TEST(MoveFaces, PlatesMoveUnderDomesAndAroundDimples) {
  const TopoDS_Shape ball = ToNormalForm(BRepPrimAPI_MakeSphere(gp_Ax2({20, 15, 20}, gp::DX()), 5).Solid()).shape;
  // The integral of pi * (25 - t^2) from 0 to 0.5, about 39.14.
  const double slice = std::numbers::pi * (25 * 0.5 - 0.125 / 3);  // of the ball, 0.5 thick, beside its middle
  for (const bool isDome : {true, false}) {
    const TopoDS_Shape plate =
        Boolean(isDome ? BooleanKind::Union : BooleanKind::Difference, Block(40, 30, 20), ball).shape;
    for (const double by : {0.5, -0.5}) {
      const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 1, 1, 20)}, Shift(0, 0, by)).shape;
      EXPECT_TRUE(IsValid(result));
      // One formula does for both forms. Going up, the plate does not gain the slice that the dome
      // already fills or that the dimple keeps empty; going down, it does not lose it.
      EXPECT_NEAR(Volume(result), Volume(plate) + 1200 * by - (by > 0 ? slice : -slice), 1e-3) << isDome << " " << by;
    }
  }
}

// It is no round that runs out into the walls of the plate.
TEST(MoveFaces, ADomeStoredAsAFreeFormStaysWhereItIs) {
  const auto plateUpTo = [](double top) {
    const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Pnt(20, 15, 16), 8).Solid();
    // The ball is cut off at 15, below its middle at 16 and below each top used here. The cut thus
    // stays buried in the block, and just the free-form dome shows.
    const TopoDS_Shape dome = BRepAlgoAPI_Cut(ball, BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(40, 30, 15)).Solid());
    return ToNormalForm(BRepAlgoAPI_Fuse(Block(40, 30, top), BRepBuilderAPI_NurbsConvert(dome).Shape())).shape;
  };
  const TopoDS_Shape plate = plateUpTo(20);
  for (const double by : {0.5, -0.5}) {
    const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 1, 1, 20)}, Shift(0, 0, by), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(plateUpTo(20 + by)), FaceCount(plate), 1e-2)) << by;
  }
}

TEST(OffsetFaces, FloorsOfPocketsGoThroughThePlate) {
  TopoDS_Shape plate = Block(90, 50, 16);
  // The floors are at 6 and 10. Offset by -11 they would be at -5 and -1, so both pockets go
  // through, and each keeps four walls: 6 + 8 = 14 faces.
  for (const double x : {10., 50.})
    plate = Boolean(BooleanKind::Difference, plate, Block(20, 20, 20).Moved(Shift(x, 10, x / 10 + 5))).shape;
  const TopoDS_Shape result = OffsetFaces(plate, {FaceAt(plate, 20, 20, 6), FaceAt(plate, 60, 20, 10)}, -11).shape;
  EXPECT_TRUE(IsSolid(result, 90 * 50 * 16 - 2 * 400 * 16, 14));
}

TEST(OffsetFaces, AHoleGrowsOverAnother) {
  const TopoDS_Shape plate = Drilled(Drilled(Block(100, 60, 20), {{40, 30, 0}}, 5), {{50, 30, 0}}, 2);
  const TopoDS_Shape result = OffsetFaces(plate, ContinuedFace(FaceGraph(plate), FaceAt(plate, 35, 30, 10)), -10).shape;
  // The radius grows from 5 to 15 and the hole reaches x = 55. The small one ends at 52, so
  // nothing of it may be left.
  EXPECT_TRUE(IsSolid(result, 120000 - std::numbers::pi * 225 * 20, 8));
}

// The hole in a leaning side gets whole, or goes with what is cut off.
TEST(MoveFaces, GetPastAHoleThatTheyLeanOver) {
  const auto wedge = [](double length) {
    BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(length, 0, 0), gp_Pnt(length - 10, 0, 20),
                                       gp_Pnt(0, 0, 20), true);
    const TopoDS_Face side = BRepBuilderAPI_MakeFace(outline.Wire());
    const TopoDS_Shape hole = Cylinder({54, 0, 10}, 4, 40, gp::DY());
    return Boolean(BooleanKind::Difference, BRepPrimAPI_MakePrism(side, gp_Vec(0, 40, 0)).Shape(), hole).shape;
  };
  const TopoDS_Shape body = wedge(60);
  for (const double longer : {6., -8.}) {
    gp_Trsf move;
    // The way is square to the side, which goes back by 1 for each 2 of height. Moving by (2, 0,
    // 1) * k shifts the side along x by 2.5 * k, so the factor 0.4 makes that just as much as the
    // length changes.
    move.SetTranslation(gp_Vec(2, 0, 1) * (longer * 0.4));
    // The hole cuts the side into a lower and an upper strip, and both are given. Afterwards its
    // axis is 7 * 2 / sqrt 5 = 6.3 away from the side in either case, more than its radius of 4,
    // so it is whole or gone.
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 59, 20, 2), FaceAt(body, 51, 20, 18)}, move).shape;
    EXPECT_TRUE(IsSolid(result, Volume(wedge(60 + longer)), FaceCount(wedge(60 + longer)))) << longer;
  }
}

// As on a plug: the rounds of the box end where its shaft touches the side, and become one beside it.
TEST(MoveFaces, ASideLeavesTheShaftThatItTouches) {
  const auto plug = [](double side) {
    const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Pnt(-4, -5, 0), gp_Pnt(side, 5, 10)).Solid();
    BRepFilletAPI_MakeFillet rounds(box);
    for (const double x : {-4., side}) rounds.Add(1, EdgeAt(box, x, 0, 0));
    const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, -6}, gp::DZ()), 4, 10).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(rounds.Shape(), shaft)).shape;
  };
  // At 4 the shaft reaches the side in its middle and parts the round there. At 4.1 a strip of 0.1
  // is left in front of the shaft, through which the two parts join.
  const TopoDS_Shape before = plug(4), wide = plug(4.1);
  const TopoDS_Shape moved = MoveFaces(before, {FaceAt(before, 4, 4.5, 8)}, Shift(0.1, 0, 0), true).shape;
  EXPECT_TRUE(IsSolid(moved, Volume(wide), FaceCount(wide), 1e-3));
}

TEST(MoveFaces, LeaveATongueThatLayOnThemWhereItIs) {
  const auto solid = [](double height) {
    const TopoDS_Shape shaft = Cylinder({0, 0, 0}, 34, height);
    BRepFilletAPI_MakeFillet rim(shaft);
    rim.Add(1, EdgeAt(shaft, 0, 34, height));
    const TopoDS_Shape tongue = BRepPrimAPI_MakeBox(gp_Pnt(0, -10, 25), gp_Pnt(50, 10, 27)).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(rim.Shape(), tongue)).shape;
  };
  const TopoDS_Shape low = solid(25);
  // The tongue lies on the top, from 25 to 27. A rising top swallows its lower part, at most 0.5
  // of it, but must not lift it: the rest stays where it was.
  for (const double by : {0.02, 0.2, 0.5}) {
    const KernelResult result = MoveFaces(low, {FaceAt(low, -10, 0, 25)}, Shift(0, 0, by));
    EXPECT_TRUE(IsSolid(result.shape, Volume(solid(25 + by)), FaceCount(low), 0.001)) << by;
  }
}

// Its sides lean, and reach those of the block before it gets up to the new ground.
TEST(MoveFaces, AFootDoesNotStickOutOfItsBlock) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [x, z] : {std::pair{5., 0.}, {10., -5.}, {30., -5.}, {35., 0.}}) outline.Add(gp_Pnt(x, 10, z));
  outline.Close();
  const TopoDS_Shape foot = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 20, 0));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(40, 40, 20), foot).shape;
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 2, 2, 0)}, Shift(0, 0, 10)).shape;
  // The foot's sides go out by 1 for each 1 of height and meet those of the block at height 5.
  // From -5 to 5 the foot is 30 wide on average, and from there to the new ground at 10 it is 40
  // wide.
  EXPECT_TRUE(IsSolid(result, 40 * 40 * 10 + 20 * (10 * 30 + 5 * 40), 12));
}

// The corners of a housing lean out over the leads on its sides. When its end gets past them, the leads stay whole.
TEST(MoveFaces, LeaveWhatStandsBehindLeaningCorners) {
  const TopoDS_Shape lead = BRepPrimAPI_MakeBox(gp_Pnt(20, 8, 2), gp_Pnt(24, 13, 5)).Solid();
  const auto housing = [&](const std::vector<gp_Pnt>& outline) {
    return Boolean(BooleanKind::Union, Leaning(outline, gp_Vec(0, 0, 10)), lead).shape;
  };
  // Extended to y = 11, the slanting corners would be at x = 24 and -4, outside of the long sides.
  // The end must become a plain one between x = 0 and 20, and the lead, which goes on to y = 13,
  // must not be cut with it.
  const TopoDS_Shape whole = housing({{0, 0, 0}, {20, 0, 0}, {20, 15, 0}, {15, 20, 0}, {5, 20, 0}, {0, 15, 0}});
  const TopoDS_Shape cut = housing({{0, 0, 0}, {20, 0, 0}, {20, 11, 0}, {0, 11, 0}});
  EXPECT_TRUE(
      IsSolid(MoveFaces(whole, {FaceAt(whole, 10, 20, 5)}, Shift(0, -9, 0)).shape, Volume(cut), FaceCount(cut)));
}

// A side that ends at a leaning one gets past a pocket, or a bore that is half open there: no post stays behind them.
TEST(MoveFaces, TakeAllBehindPocketsAlong) {
  const auto block = [](double side) {
    // The second corner moves with the side, so the slanting wall is the same plane for each
    // length: y = -8 at 20 and -8.4 at 16.
    return Leaning({{-20, -12, 0}, {side, -12 + (side + 20) / 10, 0}, {side, 12, 0}, {-20, 12, 0}}, gp_Vec(0, 0, 10));
  };
  const TopoDS_Shape cut = block(16);
  const gp_Ax2 halfOpen(gp_Pnt(20.3, 0, 6), gp::DZ());
  for (const TopoDS_Shape& gap : {TopoDS_Shape(BRepPrimAPI_MakeBox(gp_Pnt(17, -2, 6), gp_Pnt(18.5, 3, 10)).Solid()),
                                  TopoDS_Shape(BRepPrimAPI_MakeCylinder(halfOpen, 1, 4).Solid())}) {
    // Both gaps lie beyond x = 16, the pocket from 17 and the bore from 19.3, so the plain shorter
    // block is what must remain.
    const TopoDS_Shape whole = ToSolid(Boolean(BooleanKind::Difference, block(20), gap).shape).shape;
    const TopoDS_Shape result = MoveFaces(whole, {FaceAt(whole, 20, 8, 3)}, Shift(-4, 0, 0)).shape;
    EXPECT_TRUE(IsSolid(result, Volume(cut), FaceCount(cut)));
  }
}

// The side of a moulded body leans, the foot below it doesn't: that keeps its flat top where the side gets past it.
TEST(MoveFaces, LeaveAFootFlatThatComesOutBelowALeaningSide) {
  const TopoDS_Shape foot = BRepPrimAPI_MakeBox(gp_Pnt(5, 5, 0), gp_Pnt(25, 15, 2)).Solid();
  const auto moulded = [&](double side) {  // where it is at the parting line
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [y, z] : std::vector<std::pair<double, double>>{{1, 2}, {0, 6}, {1, 12}, {side - 1, 12}})
      outline.Add(gp_Pnt(0, y, z));
    if (side == 20) outline.Add(gp_Pnt(0, 20, 6));
    // The shorter body has no parting line on this side. Its upper side goes on down with the same
    // lean, 1 for 6 of height, from 12 at height 6 to 12 + 4 / 6 at height 2. The foot reaches y =
    // 15 and comes out below it.
    outline.Add(gp_Pnt(0, side == 20 ? 19 : side + 2. / 3, 2));
    outline.Close();
    const TopoDS_Shape body =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(30, 0, 0)).Shape();
    return ToSolid(Boolean(BooleanKind::Union, body, foot).shape).shape;
  };
  const TopoDS_Shape whole = moulded(20), cut = moulded(12);
  // At a fixed height, moving by (6, 1) * k shifts the side by k * (6 + 1 / 6) = k * 37 / 6. With
  // this factor that is -8, from 20 to 12.
  const gp_Vec way = gp_Vec(0, 6, 1) * (-8 * 6 / 37.);  // square to the side
  const TopoDS_Shape result = MoveFaces(whole, {FaceAt(whole, 15, 19.5, 9)}, Shift(0, way.Y(), way.Z())).shape;
  EXPECT_TRUE(IsSolid(result, Volume(cut), FaceCount(cut)));
}

// Two of them over the seams of the mantle.
TEST(OffsetFaces, HolesGrowAllAroundAShaft) {
  const auto shaftOf = [](double radius) {
    TopoDS_Shape shaft = Cylinder({0, 0, 0}, 20, 30);
    for (int i = 0; i < 4; i++) {
      // On the mantle a bore of radius 2 spans asin(2 / 20) = 0.1002 to each side, so one that is
      // turned by 0.1 just gets over angle 0. With radius 3 it spans 0.15 and lies well across it.
      const double angle = 0.1 + i * std::numbers::pi / 2, x = std::cos(angle), y = std::sin(angle);
      const TopoDS_Shape bore =
          BRepPrimAPI_MakeCylinder(gp_Ax2({12 * x, 12 * y, 15}, gp_Dir(x, y, 0)), radius, 20).Solid();
      shaft = Boolean(BooleanKind::Difference, shaft, bore).shape;
    }
    return ToNormalForm(shaft).shape;
  };
  const TopoDS_Shape shaft = shaftOf(2);
  std::vector<TopoDS_Face> walls;
  for (const TopoDS_Shape& face : CellsOf(shaft, TopAbs_FACE))
    if (const SurfaceForm form = FormOf(TopoDS::Face(face)); form.kind == SurfaceKind::Cylinder && form.radius < 5)
      walls.push_back(TopoDS::Face(face));
  const TopoDS_Shape result = OffsetFaces(shaft, walls, -1).shape;
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), Volume(shaftOf(3)), 0.01);
}

// A pocket has taken a flange off, down into the round below it. Nothing tells where the flange ended: once it ran on
// into the air, up to the wall of the pocket.
TEST(MoveFaces, AFloorDoesNotGrowBeyondTheRoundBesideIt) {
  const TopoDS_Shape sharp =
      Boolean(BooleanKind::Union, BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 6), gp_Pnt(40, 12, 10)).Solid(), Block(40, 5, 10))
          .shape;
  const TopoDS_Shape round = Fillet(sharp, {{{EdgeAt(sharp, {20, 5, 6})}, 1}}).shape;
  // The round fills the corner between heights 5 and 6, and the floor of the pocket at 5.5 cuts
  // through the middle of it. The flange above is gone as far as the pocket reaches.
  const TopoDS_Shape before = ToNormalForm(BRepAlgoAPI_Cut(round, Cylinder({20, 3, 5.5}, 13, 20))).shape;
  // Raised to 7.5, the floor would be above the underside of the flange at 6 and need a border
  // that no face gives. The move has to be refused instead of ending anywhere.
  EXPECT_THROW(MoveFaces(before, {FaceAt(before, 20, 2, 5.5)}, Shift(0, 0, 2)), KernelFailure);
}

}  // namespace
