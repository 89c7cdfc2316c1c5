/*
 * Builds solids whose fillets, chamfers, drafts, holes, bosses and symmetries are known from their
 * making, and expects the recognisers to read them back from the faces. Most tests take the same
 * path: make a body, pick edges or faces by a point near them, apply a feature of known size,
 * recognise, and compare counts, sizes and neighbours. Points refer to the body as it is at that
 * step, so a pick after an earlier feature has to use that feature's result. Chamfers, drafts,
 * forms and patterns are read from a FaceGraph. Where the order of results or of the two sides of
 * a strip is open, the tests sort, or find the right side first.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRep_Builder.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <LocOpe_DPrism.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <cmath>
#include <gp_Elips.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "Cells.h"
#include "ChamferFeaturesKernel.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "DraftFeaturesKernel.h"
#include "DraftKernel.h"
#include "FaceGraph.h"
#include "FeaturesKernel.h"
#include "FormFeaturesKernel.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "RemoveFacesKernel.h"
#include "RepetitionKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "SymmetryKernel.h"

using namespace kernel_test;

namespace {

// Makes one ribbon of each picked edge, all with the same radius, and rounds them in a single
// call, so that strips which meet are solved together. The points are looked up on the body as
// passed in. To let one round run over another, callers nest two calls, and the outer points then
// refer to the result of the inner one.
TopoDS_Shape Filleted(const TopoDS_Shape& body, std::initializer_list<gp_Pnt> edges, double radius) {
  std::vector<FilletRibbon> ribbons;
  for (const gp_Pnt& edge : edges) ribbons.push_back({{EdgeAt(body, edge)}, radius});
  return Fillet(body, ribbons).shape;
}

// The bone whose strip runs through a point.
const Bone& BoneAt(const Fillets& fillets, const TopoDS_Shape& body, const gp_Pnt& point) {
  // IsSame ignores the orientation of a face, so a strip is found whichever way round the lookup
  // returns it. The result refers into the fillets passed in, which have to outlive it.
  const TopoDS_Face face = FaceAt(body, point);
  for (const Bone& bone : fillets.bones)
    for (const TopoDS_Face& one : bone.faces)
      if (one.IsSame(face)) return bone;
  // A point that misses the strips ends the test here, rather than letting it go on with some
  // other bone.
  throw std::runtime_error("no bone there");
}

// Which support is listed first is left open, so either assignment of the two faces to the two
// sides counts. A side may consist of several faces, and one match among them is enough.
bool RestsOn(const Bone& bone, const TopoDS_Face& one, const TopoDS_Face& other) {
  const auto holds = [&](int side, const TopoDS_Face& face) {
    return std::any_of(bone.supports[side].begin(), bone.supports[side].end(), [&](auto& f) { return f.IsSame(face); });
  };
  return (holds(0, one) && holds(1, other)) || (holds(0, other) && holds(1, one));
}

// Gives one radius for each ribbon, in a form that can be compared with ==. Rounding to four
// places removes the noise of the geometry, such as 4.99999998, which becomes 50000 / 10000 = 5.
// Sorting makes the result independent of the order in which ribbons are found, so expected lists
// have to be written in ascending order.
std::vector<double> RadiiOf(const Fillets& fillets) {
  std::vector<double> radii;
  for (const Ribbon& ribbon : fillets.ribbons) radii.push_back(std::round(ribbon.radius * 1e4) / 1e4);
  std::sort(radii.begin(), radii.end());
  return radii;
}

// The corners of leaning walls are cones. Those of a bevel are, too, but lower than the round below them is wide, and
// they never lean out.
TEST(Fillets, OfLeaningWallsAreToldFromBevels) {
  // Rounds the four upright edges of a box, grows walls from its top that lean by the given angle
  // in radians, rounds the seam between both by 0.5, and counts the fillet strips that are cones.
  const auto cones = [](double radius, double height, double lean) {
    const TopoDS_Shape box = BRepPrimAPI_MakeBox(40, 30, 10).Solid();
    const TopoDS_Shape foot = Filleted(box, {{0, 0, 5}, {40, 0, 5}, {40, 30, 5}, {0, 30, 5}}, radius);
    LocOpe_DPrism walls(TopoDS::Face(FaceAt(foot, {20, 15, 10})), height, lean);
    const TopoDS_Shape solid = Filleted(BRepAlgoAPI_Fuse(foot, walls.Shape()).Shape(), {{20, 0, 10}}, 0.5);
    return std::ranges::count_if(RecogniseFillets(solid).bones,
                                 [](const Bone& bone) { return FormOf(bone.faces[0]).kind == SurfaceKind::Cone; });
  };
  // With a height of 12 the cones are taller than the round of 4 is wide. With a height of 2 they
  // are lower, so only the sign of the lean decides between the last two: four fillets when
  // leaning out, none when leaning in as a bevel does.
  EXPECT_EQ(cones(4, 12, -0.3), 4);
  EXPECT_EQ(cones(4, 2, -0.3), 4);
  EXPECT_EQ(cones(4, 2, 0.3), 0);
}

// The three picked edges run into the corner at (100, 0, 40). One joint has to tie their strips
// together.
TEST(Fillets, MeetInACorner) {
  const TopoDS_Shape body = Filleted(Block(100, 60, 40), {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5);
  const Fillets fillets = RecogniseFillets(body);
  EXPECT_EQ(RadiiOf(fillets), (std::vector<double>{5, 5, 5}));
  ASSERT_EQ(fillets.joints.size(), 1u);
  EXPECT_EQ(fillets.joints[0].bones.size(), 3u);
  EXPECT_TRUE(fillets.over.empty());
  // The point is the middle of the strip's arc. A round of radius r passes its lost edge at r * (1
  // - sqrt(1/2)) from both sides, here 5 * 0.2929 = 1.4645, which gives y = 1.4645 and z = 40 -
  // 1.4645 = 38.5355. Points on other rounds are derived the same way, so they change with the
  // radius.
  const Bone& front = BoneAt(fillets, body, {50, 1.4645, 38.5355});
  EXPECT_TRUE(front.convex);
  EXPECT_TRUE(RestsOn(front, FaceAt(body, {50, 30, 40}), FaceAt(body, {50, 0, 20})));
  // All three come off in one go, also when only one of them is in the way.
  const std::vector<FilletStep> steps = FilletsOn(fillets, {FaceAt(body, {50, 0, 20})});
  ASSERT_EQ(steps.size(), 1u);
  // The four faces are the three strips and the patch in the corner between them.
  EXPECT_EQ(steps[0].faces.size(), 4u);
}

// Each edge is a ribbon with its own radius, and all go into one call, so the kernel builds the
// corner for the three together. It still has to count as a single joint of three bones, though no
// ball of one size fits it.
TEST(Fillets, MeetInACornerWithDifferentRadii) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const Fillets fillets = RecogniseFillets(Fillet(block, {{{EdgeAt(block, {50, 0, 40})}, 5},
                                                          {{EdgeAt(block, {100, 30, 40})}, 4},
                                                          {{EdgeAt(block, {100, 0, 20})}, 3}})
                                               .shape);
  EXPECT_EQ(RadiiOf(fillets), (std::vector<double>{3, 4, 5}));
  ASSERT_EQ(fillets.joints.size(), 1u);
  EXPECT_EQ(fillets.joints[0].bones.size(), 3u);
}

// The bevel leaves a small flat face between the rounds, beside the top.
TEST(Fillets, HaveNoCornerInAFlatSide) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto edge = [&](double x, double y, double z) { return FilletRibbon{{EdgeAt(block, x, y, z)}, 5}; };
  const TopoDS_Shape mitred = Fillet(block, {edge(50, 60, 40), edge(100, 30, 40), edge(100, 30, 0)}).shape;
  const TopoDS_Shape bevelled = Chamfer(mitred, {{{EdgeAt(mitred, 100, 60, 20)}, 1}}).shape;
  // This guards the body, not the recogniser. The main top still measures about 95 * 55, so an
  // area below 1 proves that the point hits the small flat face. If the bevel left none, the
  // expectations below would say nothing about this case.
  ASSERT_LT(MeasureArea(FaceAt(bevelled, 94, 54.2, 40)).amount, 1);
  const Fillets fillets = RecogniseFillets(bevelled);
  EXPECT_EQ(fillets.bones.size(), 3u);
  EXPECT_TRUE(fillets.joints.empty());
}

// An eye with an arm. Its small foot is round first. The larger rounds along the arm then run up over that, and cross
// it at a slant.
struct Lever {
  // The sharp body is the reference that should come back when the rounds are removed, and the
  // solid is that body with them. Both are made at the same place, so volume and face count can be
  // compared directly.
  TopoDS_Shape sharp, solid;
  std::vector<FilletStep> steps;  // to free its top

  // Places the lever before any edge is rounded, so that the rounds are computed at the turned or
  // distant place instead of being moved there afterwards. The eye has a radius of 16 and a height
  // of 20. The arm is 9 high and narrows from 11.2 to 9 on each side of its middle.
  explicit Lever(const gp_Trsf& place) {
    BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 11.2, 0), gp_Pnt(89, 9, 0), gp_Pnt(89, -9, 0), gp_Pnt(0, -11.2, 0),
                                       true);
    const TopoDS_Shape arm =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 9)).Shape();
    const TopoDS_Shape upright = Boolean(BooleanKind::Union, Cylinder({0, 0, 0}, 16, 20), arm).shape;
    sharp = BRepBuilderAPI_Transform(upright, place, true).Shape();
    // Maps a point on the arm's upper side to the placed body, so that one set of picks serves all
    // places.
    const auto at = [&](double x, double y) { return gp_Pnt(x, y, 9).Transformed(place); };
    // The order matters: the foot gets its 1.1 first, and the edges of the arm are then picked on
    // that result. The points lie close to the edges rather than on them. At x = 50 the arm
    // reaches 11.2 - 2.2 * 50 / 89 = 9.96 to each side, which is picked with 10.
    solid = Filleted(Filleted(sharp, {at(15.7, 3)}, 1.1), {at(50, 10), at(50, -10)}, 2.3);
    steps = FilletsOn(RecogniseFillets(solid), {FaceAt(solid, at(50, 0))});
  }
};

TEST(Fillets, RunUpOverTheFootOfALever) {
  const Lever lever{gp_Trsf()};
  const Fillets fillets = RecogniseFillets(lever.solid);
  EXPECT_EQ(RadiiOf(fillets), (std::vector<double>{1.1, 2.3, 2.3}));
  // Both rounds along the arm cross the one at the foot, which makes two crossings for three
  // ribbons.
  EXPECT_EQ(fillets.over.size(), 2u);
}

// Turned and far away, the tracks of rounds are less exact, and stray more from their faces where they become longer.
// Where a track ends at a wall, only the wall tells the place: the round and the face that it touches do not.
TEST(Fillets, ComeOffALeverWhereverItLies) {
  gp_Trsf turned, away;
  turned.SetRotation(gp_Ax1({3, 1, 2}, gp_Dir(1, 2, 3)), 0.7);
  away.SetTranslation({2500, -1800, 900});
  // The product applies its right side first: the lever is turned about its own neighbourhood and
  // then carried away. In the other order the shift would be turned as well.
  for (const gp_Trsf& place : {gp_Trsf(), turned, away * turned}) {
    const Lever lever{place};
    KernelResult plain;
    plain.shape = lever.solid;
    // The steps were planned on the solid with all its rounds, and name faces of that solid. Each
    // removal replaces faces, so the faces of a later step have to be followed through the history
    // gathered so far. Then() adds the new result to that history, also for the next round of the
    // loop.
    for (const FilletStep& step : lever.steps)
      plain.Then(RemoveFaces(plain.shape, ImagesOf(step.faces, *plain.history)));
    // Volume and face count together show that the rounds are gone and that no sliver or extra
    // face stays behind.
    EXPECT_TRUE(IsSolid(plain.shape, Volume(lever.sharp), FaceCount(lever.sharp), 0.001));
  }
}

// Lets a round of 3 run over an earlier one, once lying along the top and once standing upright.
// Both bodies have ten faces: six sides, one strip of the earlier round and three of the later
// one, which follows the smooth border around the earlier round.
TEST(Fillets, RunOverEarlierOnes) {
  const TopoDS_Shape first = Filleted(Block(100, 60, 40), {{50, 0, 40}}, 5);
  const TopoDS_Shape upright = Filleted(Block(100, 60, 40), {{100, 0, 20}}, 10);
  struct Case {
    TopoDS_Shape body;
    double earlier;
    gp_Pnt onEarlier;
  };
  // Each row holds the body, the radius of the earlier round and a point on its strip. For the
  // upright one of 10 that point is 10 * 0.2929 = 2.9289 away from both sides, so x = 97.0711 and
  // y = 2.9289.
  for (const Case& one : {Case{Filleted(first, {{100, 30, 40}}, 3), 5, {50, 1.4645, 38.5355}},
                          Case{Filleted(upright, {{50, 0, 40}}, 3), 10, {97.0711, 2.9289, 20}}}) {
    SCOPED_TRACE(one.earlier);
    EXPECT_EQ(FaceCount(one.body), 10);
    const Fillets fillets = RecogniseFillets(one.body);
    EXPECT_EQ(RadiiOf(fillets), (std::vector<double>{3, one.earlier}));
    EXPECT_TRUE(fillets.joints.empty());
    ASSERT_EQ(fillets.over.size(), 1u);
    // The first of a crossing names the ribbon that runs over the other, which is the one of 3
    // here. The steps below have to follow the same order.
    EXPECT_NEAR(fillets.ribbons[fillets.over[0].first].radius, 3, 1e-6);
    const Ribbon& later = fillets.ribbons[fillets.over[0].first];
    ASSERT_EQ(later.bones.size(), 3u);
    // All three keep the face along which they run on the same side.
    const auto side = [&](int bone, int which) { return fillets.bones[later.bones[bone]].supports[which][0]; };
    // Which side holds the shared face is open, so it is read off the first two pieces. The check
    // then covers the third piece too, and fails if the sides are swapped along the ribbon.
    const int common = side(0, 0).IsSame(side(1, 0)) ? 0 : 1;
    EXPECT_TRUE(side(0, common).IsSame(side(1, common)) && side(1, common).IsSame(side(2, common)));
    // The later one comes off first, even when only the earlier one rests on the face.
    const std::vector<FilletStep> steps = FilletsOn(fillets, BoneAt(fillets, one.body, one.onEarlier).supports[0]);
    ASSERT_EQ(steps.size(), 2u);
    EXPECT_NEAR(fillets.ribbons[steps[0].ribbons[0]].radius, 3, 1e-6);
  }
}

// Covers a round in an inner edge, one around a foot and one around a rim. The circular ones
// consist of two halves that close on themselves, and the straight one of a single open piece.
TEST(Fillets, KnowConvexFromConcave) {
  const TopoDS_Shape bracket = Join({Block(80, 20, 50), Block(20, 80, 50)}).shape;
  const TopoDS_Shape boss = Join({Block(100, 60, 40), Cylinder({50, 30, 40}, 10, 20)}).shape;
  const struct {
    const char* name;
    TopoDS_Shape body;
    size_t bones;
    bool convex;
  } cases[] = {{"inner edge", Filleted(bracket, {{20, 20, 25}}, 6), 1, false},
               {"foot of a boss", Filleted(boss, {{60, 30, 40}}, 3), 2, false},
               {"rim of a boss", Filleted(boss, {{60, 30, 60}}, 3), 2, true}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    // The second body has the same form with its surfaces turned into B-splines. The recogniser
    // has to reach the same answer without being told that a face is a cylinder or a torus.
    for (const TopoDS_Shape& body : {one.body, BRepBuilderAPI_NurbsConvert(one.body).Shape()}) {
      const Fillets fillets = RecogniseFillets(body);
      ASSERT_EQ(fillets.ribbons.size(), 1u);
      EXPECT_EQ(fillets.ribbons[0].convex, one.convex);
      EXPECT_EQ(fillets.ribbons[0].bones.size(), one.bones);
      // The number of bones also stands for two other facts in these rows: one bone means open
      // with a radius of 6, two mean closed with a radius of 3. A new row has to keep to that, or
      // needs fields of its own.
      EXPECT_EQ(fillets.ribbons[0].closed, one.bones == 2);
      EXPECT_NEAR(fillets.ribbons[0].radius, one.bones == 1 ? 6 : 3, 1e-4);
    }
  }
}

TEST(Fillets, MayVary) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // With a radius of 0 and a list of pairs, the size follows the list: 4 at the start of the edge
  // and 8 at its end.
  const TopoDS_Shape body = Fillet(block, {{{EdgeAt(block, {50, 0, 40})}, 0, {{0, 4}, {1, 8}}}}).shape;
  const Fillets fillets = RecogniseFillets(body);
  ASSERT_EQ(fillets.ribbons.size(), 1u);
  const Ribbon& ribbon = fillets.ribbons[0];
  ASSERT_GE(ribbon.radii.size(), 2u);
  // The track may be read from either end, so the smaller of the two ends is compared with 4. The
  // radius of the ribbon as a whole is its largest, 8.
  EXPECT_NEAR(std::min(ribbon.radii.front().second, ribbon.radii.back().second), 4, 0.01);
  EXPECT_NEAR(ribbon.radius, 8, 0.01);
}

// The radii are those at the ends of the sharp edges, which neither fillet reaches.
TEST(Fillets, VaryUpToACornerThatTheyShare) {
  // The two edges meet at (0, 0, 40), where the strips cut each other short.
  const TopoDS_Shape block = Block(100, 60, 40);
  const std::vector<FilletRibbon> both{{{EdgeAt(block, {50, 0, 40})}, 0, {{0, 4}, {1, 8}}},
                                       {{EdgeAt(block, {0, 0, 20})}, 0, {{0, 3}, {1, 6}}}};
  std::vector<double> ends;
  for (const Ribbon& ribbon : RecogniseFillets(Fillet(block, both).shape).ribbons)
    ends.insert(ends.end(), {ribbon.radii.front().second, ribbon.radii.back().second});
  std::ranges::sort(ends);
  // Sorting makes the check independent of which ribbon comes first and which way it runs.
  // Pointwise also compares lengths, so exactly two ribbons with two ends each have to be found.
  EXPECT_THAT(ends, testing::Pointwise(testing::DoubleNear(0.01), {3, 4, 6, 8}));
}

TEST(Fillets, GoOnAroundABendWhereTheyVaryOnOneSideOfIt) {
  const TopoDS_Shape bent = Filleted(Block(100, 60, 40), {{100, 0, 20}}, 10);
  BRepFilletAPI_MakeFillet rim(bent);
  // Adding one edge takes in the whole smooth border: the front, the arc around the upright round
  // and the side. The next call sets the first edge of the first contour, both counted from 1, to
  // run from 6 to 3.
  rim.Add(EdgeAt(bent, {50, 0, 40}));
  rim.SetRadius(6, 3, 1, 1);
  // One ribbon is the upright round of 10. The other is the rim, which must not fall apart where
  // the radius stops changing.
  EXPECT_EQ(RecogniseFillets(rim.Shape()).ribbons.size(), 2u);
}

// No piece of it is a corner between constant ones.
TEST(Fillets, VaryAroundAllBendsThatTheyPass) {
  // The distance of the middle of an arc of radius 8 from the two sides it joins, about 2.34. It
  // is needed to pick the curved edges of the rim by a point on them.
  constexpr double Half = 8 * (1 - M_SQRT1_2);
  const TopoDS_Shape bent = Filleted(Block(100, 60, 40), {{100, 0, 20}, {100, 60, 20}}, 8);
  FilletRibbon rim{{}, 0, {{0, 2}, {1, 4}}};
  // The five edges are listed in the order in which they follow each other: front, arc, side, arc,
  // back. The radii from 2 to 4 spread over this chain as a whole, not over each edge.
  for (const auto& [x, y] : {std::pair(50., 0.), {100 - Half, Half}, {100., 30.}, {100 - Half, 60 - Half}, {50., 60.}})
    rim.edges.push_back(EdgeAt(bent, {x, y, 40}));
  const Fillets fillets = RecogniseFillets(Fillet(bent, {rim}).shape);
  EXPECT_EQ(fillets.ribbons.size(), 3u) << "with the upright ones";
  EXPECT_EQ(fillets.joints.size(), 0u);
}

TEST(Fillets, AreNotHolesShaftsOrSlotEnds) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  // Two cylinders and a box between them. The box is 16 wide, twice the radius of 8, so its sides
  // run smoothly into the round ends, just as the sides of a fillet would.
  const TopoDS_Shape slot = Join({Cylinder({30, 30, -1}, 8, 12), Cylinder({70, 30, -1}, 8, 12),
                                  BRepPrimAPI_MakeBox(gp_Pnt(30, 22, -1), 40, 16, 12).Shape()})
                                .shape;
  for (const TopoDS_Shape& body :
       {Boolean(BooleanKind::Difference, plate, Cylinder({25, 30, -1}, 5, 12)).shape,
        Boolean(BooleanKind::Difference, plate, slot).shape, slot, Cylinder({0, 0, 0}, 5, 20)})
    EXPECT_TRUE(RecogniseFillets(body).ribbons.empty());
  // The two ends of the slot are not lost, but reported apart from the ribbons as full rounds.
  EXPECT_EQ(RecogniseFillets(slot).fullRounds.size(), 2u);
}

// They come off one by one, and the groove stays.
TEST(Fillets, AreTheRoundedRimsOfAGrooveAndNotTheGroove) {
  const TopoDS_Shape grooved =
      Boolean(BooleanKind::Difference, Block(100, 60, 40), Cylinder({50, -5, -1}, 15, 42)).shape;
  // The cylinder's axis lies 5 outside the front side, so its radius of 15 cuts that side at
  // sqrt(225 - 25) = 14.14 to both sides of x = 50. Those are the two sharp rims, at about 35.86
  // and 64.14.
  const double rim = std::sqrt(15 * 15 - 5 * 5);
  const TopoDS_Shape one = Filleted(grooved, {{50 - rim, 0, 20}}, 4), both = Filleted(one, {{50 + rim, 0, 20}}, 4);
  const Fillets fillets = RecogniseFillets(both);
  EXPECT_EQ(RadiiOf(fillets), (std::vector<double>{4, 4}));
  EXPECT_TRUE(fillets.over.empty());
}

// A round side was taken for one that rolls around the foot: it could not be moved.
TEST(Fillets, AreNotTheArchOnWhichARoundFootStands) {
  // Tries the arch along both directions, since the boss stands off the crest by a different
  // distance each time.
  for (const gp_Dir& along : {gp::DX(), gp::DY()}) {
    // The rod's axis lies 170 below the origin and its radius is 195, so the crest of the arch is
    // at z = 25, under the block's height of 30. The rod starts 40 before the middle and is 80
    // long, which reaches past the block at both ends.
    const gp_Pnt from = gp_Pnt(30, 20, -170).Translated(gp_Vec(along) * -40);
    const TopoDS_Shape rod = BRepPrimAPI_MakeCylinder(gp_Ax2(from, along, gp::DZ().Reversed()), 195, 80).Shape();
    const TopoDS_Shape arch = BRepAlgoAPI_Common(Block(60, 40, 30), rod).Shape();
    // The foot is picked at (20, 29, 24.8). With the rod along x that point is 9 off the crest, at
    // a height of sqrt(195 * 195 - 81) - 170 = 24.79. With the rod along y it is 10 off, at 24.74.
    // One pick is close enough for both.
    const TopoDS_Shape bossed = BRepAlgoAPI_Fuse(arch, Cylinder({20, 23, 5}, 6, 30)).Shape();
    EXPECT_THAT(RadiiOf(RecogniseFillets(ToNormalForm(Filleted(bossed, {{20, 29, 24.8}}, 1)).shape)), testing::Each(1));
  }
}

Chamfers ChamfersOf(const TopoDS_Shape& body) {
  return RecogniseChamfers(FaceGraph(body));
}

// The first length is measured on the face named at the end, here the top, and the second on the
// other side. A recognised bevel has to give both back on the right sides, with the angle that
// goes with each.
TEST(Chamfers, TellBothLengths) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Edge edge = EdgeAt(block, {50, 0, 40});
  const TopoDS_Face top = FaceAt(block, {50, 30, 40});
  for (const double other : {5.0, 8.0, 1.3397}) {  // the last leans by 15 degrees, rounded
    const TopoDS_Shape body = Chamfer(block, {{{edge}, 5, other, 0, {top}}}).shape;
    const Chamfers found = ChamfersOf(body);
    ASSERT_EQ(found.chamfers.size(), 1u);
    const Bevel& chamfer = found.chamfers[0];
    EXPECT_TRUE(chamfer.convex);
    // The order of the two supports is open, so the index of the top is found first and the other
    // side is 1 minus that. The angle at the top follows from the lengths: 5 and 5 give 45
    // degrees, 5 and 1.3397 give 15.
    const int onTop = chamfer.supports[0][0].IsSame(FaceAt(body, {50, 30, 40})) ? 0 : 1;
    EXPECT_NEAR(chamfer.lengths[onTop], 5, 1e-6);
    EXPECT_NEAR(chamfer.lengths[1 - onTop], other, 1e-6);
    EXPECT_NEAR(chamfer.angles[onTop], std::atan(other / 5), 1e-6);
  }
}

TEST(Chamfers, MayBeBevelledThemselves) {
  TopoDS_Shape body = Block(100, 60, 40);
  body = Chamfer(body, {{{EdgeAt(body, {0, 0, 20})}, 4.5}}).shape;
  // The first bevel leaves an edge at x = 4.5 on the front side, and the second one breaks that
  // edge.
  body = Chamfer(body, {{{EdgeAt(body, {4.5, 0, 20})}, 0.7}}).shape;
  const Chamfers found = ChamfersOf(body);
  ASSERT_EQ(found.chamfers.size(), 2u);
  for (const Bevel& chamfer : found.chamfers) {
    // The point lies in the middle of the first bevel, where x + y = 4.5. Its lengths have to stay
    // 4.5 although the second bevel took away a part of it, so they are measured to the lost edge
    // and not to the present border.
    const bool isWide = chamfer.faces[0].IsSame(FaceAt(body, {2, 2.5, 20}));
    for (const double length : chamfer.lengths) EXPECT_NEAR(length, isWide ? 4.5 : 0.7, 1e-6);
  }
}

TEST(Chamfers, MayLeaveLittleOfAShaftEnd) {
  const TopoDS_Shape shaft = Cylinder({0, 0, 0}, 8, 15);
  // A bevel of 5 on a radius of 8 leaves a disc with a radius of 3. The rim consists of two half
  // circles, which is why two edges are picked and two faces are expected in one chamfer.
  const Chamfers found = ChamfersOf(Chamfer(shaft, {{{EdgeAt(shaft, 0, 8, 15), EdgeAt(shaft, 0, -8, 15)}, 5}}).shape);
  ASSERT_EQ(found.chamfers.size(), 1u);
  EXPECT_EQ(found.chamfers[0].faces.size(), 2u);
}

TEST(Chamfers, MayLeaveLessOfALowPinThanTheyTake) {
  // The pin is 3.4 high. A bevel of 2.4 at its foot leaves 1.0 of the wall and still counts. One
  // of 3.2 leaves only 0.2, and then the slant counts as a part of the pin's own form.
  const TopoDS_Shape pin = Boolean(BooleanKind::Union, Block(60, 60, 20), Cylinder({30, 30, 20}, 9, 3.4)).shape;
  const TopoDS_Edge foot[] = {EdgeAt(pin, 30, 39, 20), EdgeAt(pin, 30, 21, 20)};
  EXPECT_EQ(ChamfersOf(Chamfer(pin, {{{foot[0], foot[1]}, 2.4}}).shape).chamfers.size(), 1u);
  EXPECT_EQ(ChamfersOf(Chamfer(pin, {{{foot[0], foot[1]}, 3.2}}).shape).chamfers.size(), 0u);  // a cone of its own
}

// A ledge and the side below it keep little more than the bevel between them takes.
TEST(Chamfers, MayTakeHalfOfBothSides) {
  // The step has a wall of 4 between z = 36 and z = 40. A bevel of 2 takes half of it, one of 3.9
  // leaves 0.1.
  const TopoDS_Shape ledge = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 36), gp_Pnt(100, 5, 40)).Shape();
  const TopoDS_Shape block = Boolean(BooleanKind::Difference, Block(100, 60, 40), ledge).shape;
  const TopoDS_Edge edge = EdgeAt(block, 50, 5, 40);
  EXPECT_EQ(ChamfersOf(Chamfer(block, {{{edge}, 2}}).shape).chamfers.size(), 1u);
  EXPECT_EQ(ChamfersOf(Chamfer(block, {{{edge}, 3.9}}).shape).chamfers.size(), 0u);  // rather a slope
}

// A slot with slanted walls ends round above a bore, whose mouth the cone there would be.
TEST(Chamfers, AreNoPartsOfSlopesThatLeadToAFloor) {
  BRepBuilderAPI_MakePolygon across;
  // The section of the slot is 8 wide at the floor and 10 at the mouth, 1 deep, with walls that
  // slant by 45 degrees. The cone widens from 4 to 5 over the same depth, so it continues these
  // walls smoothly.
  for (const gp_Pnt& corner : {gp_Pnt(20, 15, 10), gp_Pnt(20, 16, 9), gp_Pnt(20, 24, 9), gp_Pnt(20, 25, 10)})
    across.Add(corner);
  across.Close();
  const TopoDS_Shape slot = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(across.Wire()).Face(), gp_Vec(30, 0, 0));
  const TopoDS_Shape end = BRepPrimAPI_MakeCone(gp_Ax2({20, 20, 9}, gp::DZ()), 4, 5, 1).Shape();
  TopoDS_Shape plate = BRepAlgoAPI_Cut(Block(40, 40, 10), Cylinder({20, 20, 0}, 4.2, 10));
  // With the cone alone there is a bevelled bore: the bore of 4.2 cuts the cone's lower part away,
  // and the rest widens to 5. This result is not kept, so the slot below is cut into the plate
  // that only has its bore.
  EXPECT_EQ(ChamfersOf(ToNormalForm(BRepAlgoAPI_Cut(plate, end)).shape).chamfers.size(), 1u);
  plate = BRepAlgoAPI_Cut(plate, BRepAlgoAPI_Fuse(slot, end));
  EXPECT_EQ(ChamfersOf(ToNormalForm(plate).shape).chamfers.size(), 0u);
}

// The less the slot keeps of its sides, the more the top has to.
TEST(Chamfers, MayTakeMostOfASlot) {
  // The slot is 3 wide. A bevel of 2.4 leaves 1.6 of walls that are 4 deep, and 1.1 of those that
  // are 3.5 deep. On the top, 8.6 and 5.6 remain beside it.
  for (const double depth : {4., 3.5}) {
    const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(0, 11, 40 - depth), gp_Pnt(100, 14, 40)).Shape();
    const TopoDS_Shape block = Boolean(BooleanKind::Difference, Block(100, 22, 40), slot).shape;
    const std::vector<TopoDS_Edge> rim{EdgeAt(block, 50, 11, 40), EdgeAt(block, 50, 14, 40)};
    EXPECT_EQ(ChamfersOf(Chamfer(block, {{rim, 2.4}}).shape).chamfers.size(), 2u) << depth;
  }
}

// Without the round at its floor there is enough of the wall.
TEST(Chamfers, MayMeetTheRoundAtTheFloorOfAHole) {
  // The wall of the hole is 20 - 17.2 = 2.8 high. The round takes 1.6 of it and the bevel 1.1, so
  // only 0.1 of the wall is left between them. If the round is counted with the wall, 1.7 remains.
  const TopoDS_Shape hole =
      Boolean(BooleanKind::Difference, Block(50, 50, 20), Cylinder({25, 25, 17.2}, 9.65, 5)).shape;
  const TopoDS_Shape round = Filleted(hole, {{25, 34.65, 17.2}, {25, 15.35, 17.2}}, 1.6);
  const std::vector<TopoDS_Edge> rim{EdgeAt(round, 25, 34.65, 20), EdgeAt(round, 25, 15.35, 20)};
  EXPECT_EQ(ChamfersOf(Chamfer(round, {{rim, 1.1}}).shape).chamfers.size(), 1u);
}

// Close to a border a bevel leaves less than it takes.
TEST(Chamfers, GoAllAroundAPocketBesideABorder) {
  // Between the pocket and the side at y = 60 the top is 2.5 wide. The bevel there leaves 1.3 of
  // it and is itself 1.2 * sqrt(2) = 1.70 across. The pocket's tool ends at 41, above the block,
  // so that no face of it coincides with the top.
  const TopoDS_Shape pocket = BRepPrimAPI_MakeBox(gp_Pnt(20, 20, 36), gp_Pnt(50, 57.5, 41)).Shape();
  const TopoDS_Shape block = Boolean(BooleanKind::Difference, Block(100, 60, 40), pocket).shape;
  const Chamfers rim = ChamfersOf(Chamfer(block, {{{EdgeAt(block, 35, 20, 40)}, 1.2},
                                                  {{EdgeAt(block, 50, 40, 40)}, 1.2},
                                                  {{EdgeAt(block, 35, 57.5, 40)}, 1.2},
                                                  {{EdgeAt(block, 20, 40, 40)}, 1.2}})
                                      .shape);
  EXPECT_EQ(rim.chamfers.size(), 4u);
}

// Slants that lead alike into a hole all around are bevels, though little is left of its walls.
TEST(Chamfers, MayTakeMostOfAHoleThatTheyGoAround) {
  // The engraving is 1 deep, and a bevel of 0.8 all around leaves 0.2 of its walls. On one side
  // alone that would be little to tell a bevel by.
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(gp_Pnt(20, 20, 39), gp_Pnt(24, 30, 41)).Shape();
  const TopoDS_Shape engraved = Boolean(BooleanKind::Difference, Block(100, 60, 40), box).shape;
  const std::vector<TopoDS_Edge> mouth{EdgeAt(engraved, 22, 20, 40), EdgeAt(engraved, 24, 25, 40),
                                       EdgeAt(engraved, 22, 30, 40), EdgeAt(engraved, 20, 25, 40)};
  EXPECT_EQ(ChamfersOf(Chamfer(engraved, {{mouth, 0.8}}).shape).chamfers.size(), 4u);

  const TopoDS_Shape drilled =
      Boolean(BooleanKind::Difference, Block(100, 60, 40), Cylinder({30, 30, 36.25}, 3, 9)).shape;
  const std::vector<TopoDS_Edge> rim{EdgeAt(drilled, 30, 33, 40), EdgeAt(drilled, 30, 27, 40)};
  // Naming the top ties the 1.2 to it, and the 1.7 goes down the wall of the hole, which is 3.75
  // deep. The slant is therefore not at 45 degrees.
  const std::vector<TopoDS_Face> top{FaceAt(drilled, 80, 30, 40)};
  EXPECT_EQ(ChamfersOf(Chamfer(drilled, {{rim, 1.2, 1.7, 0, top}}).shape).chamfers.size(), 1u);
}

TEST(Chamfers, AreNoSidesOfAHexagonKey) {
  // Turns the hexagon by half a side, which changes the faces in the bend. Without a turn, two
  // sides are parallel to the plane of the bend and stay flat, and with it two become cylinders.
  // The rest are cones in both cases, the form that a bevel has around a round edge.
  for (double turn : {0., 0.5}) {
    BRepBuilderAPI_MakePolygon outline;
    for (int corner = 0; corner < 6; corner++)
      outline.Add(gp_Pnt(2 * std::cos((corner + turn) * M_PI / 3), 2 * std::sin((corner + turn) * M_PI / 3), 0));
    outline.Close();
    const TopoDS_Face profile = BRepBuilderAPI_MakeFace(outline.Wire());
    const TopoDS_Shape leg = BRepPrimAPI_MakePrism(profile, gp_Vec(0, 0, -20)).Shape();
    const gp_Ax1 axis(gp_Pnt(5, 0, 0), gp::DY());
    const TopoDS_Shape bend = BRepPrimAPI_MakeRevol(profile, axis, M_PI / 2).Shape();
    const TopoDS_Shape key = Join({leg, bend}).shape;
    // Makes sure that the leg and the bend were joined properly, since an empty result for a
    // broken body would prove nothing.
    EXPECT_TRUE(IsValid(key));
    EXPECT_TRUE(ChamfersOf(key).chamfers.empty()) << turn;
  }
}

// First a bevel on one picked edge that goes on around a smooth corner: three faces, but one
// chamfer with two ends. Then three bevels at a sharp corner, which stay three and share one
// corner.
TEST(Chamfers, FollowSmoothEdgesAndMeetInCorners) {
  const TopoDS_Shape rounded = Filleted(Block(100, 60, 40), {{100, 0, 20}}, 10);
  const Chamfers chain = ChamfersOf(Chamfer(rounded, {{{EdgeAt(rounded, {50, 0, 40})}, 3}}).shape);
  ASSERT_EQ(chain.chamfers.size(), 1u);
  EXPECT_EQ(chain.chamfers[0].faces.size(), 3u);
  EXPECT_EQ(chain.chamfers[0].ends.size(), 2u);

  const TopoDS_Shape block = Block(100, 60, 40);
  const Chamfers corner = ChamfersOf(Chamfer(block, {{{EdgeAt(block, {50, 0, 40})}, 5},
                                                     {{EdgeAt(block, {100, 30, 40})}, 5},
                                                     {{EdgeAt(block, {100, 0, 20})}, 5}})
                                         .shape);
  EXPECT_EQ(corner.chamfers.size(), 3u);
  EXPECT_EQ(corner.corners.size(), 1u);
}

// ASSERT_EQ leaves only this helper, not the test that calls it. Tests that go on to read the
// first chamfer therefore wrap the call in ASSERT_NO_FATAL_FAILURE, or they would read from an
// empty list. The last argument widens the tolerance for bodies whose bevels are not exact.
void ExpectOneOfWidth(const Chamfers& found, double width, double off = 1e-6) {
  ASSERT_EQ(found.chamfers.size(), 1u);
  for (const double length : found.chamfers[0].lengths) EXPECT_NEAR(length, width, off);
}

// It takes up most of the border there, but not of the chain's.
TEST(Chamfers, RunOnAboveARamp) {
  const TopoDS_Shape rounded = Filleted(Block(100, 60, 40), {{100, 0, 20}, {0, 0, 20}}, 10);
  const TopoDS_Shape bevelled = Chamfer(rounded, {{{EdgeAt(rounded, {50, 0, 40})}, 3}}).shape;
  // The ramp touches the front at z = 37, just where the bevel of 3 ends. It covers x from 25 to
  // 75, which is 50 of the 80 between the two round corners.
  BRepBuilderAPI_MakePolygon side(gp_Pnt(25, 0, 37), gp_Pnt(25, -7, 27), gp_Pnt(25, 0, 27), true);
  const TopoDS_Shape ramp = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(side.Wire()).Face(), gp_Vec(50, 0, 0));
  const Chamfers found = ChamfersOf(Boolean(BooleanKind::Union, bevelled, ramp).shape);
  ASSERT_NO_FATAL_FAILURE(ExpectOneOfWidth(found, 3));
  // The five faces are the bevels along the front and the two sides, and those around the two
  // round corners between them.
  EXPECT_EQ(found.chamfers[0].faces.size(), 5u);
}

// The lost edge lies where the supports meet, not their tangents.
TEST(Chamfers, AreMeasuredAlongRoundSupports) {
  // The cylinder stands 6 in front of the wall at x = 12 and has a radius of 12, so it leaves the
  // wall at 30 - sqrt(144 - 36) = 19.61. The inner edge is picked there. One support is flat and
  // the other round, and both lengths still have to be 3.
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, Block(12, 60, 40), Cylinder({18, 30, 0}, 12, 40)).shape;
  const TopoDS_Edge inner = EdgeAt(boss, {12, 19.6, 20});
  const Chamfers found = ChamfersOf(Chamfer(boss, {{{inner}, 3}}).shape);
  ExpectOneOfWidth(found, 3);
}

// The ball is in halves there, whose borders have their middles elsewhere.
TEST(Chamfers, AreMeasuredAtOnePlace) {
  // The ball's top is at z = 30. Above the middle of the front side, 21 away from its axis, it has
  // come down to sqrt(110 * 110 - 21 * 21) - 80 = 27.98, which is where the edge is picked.
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Ax2({39, 21, -80}, gp::DZ(), gp::DY()), 110).Shape();
  const TopoDS_Shape dome = BRepAlgoAPI_Common(Block(78, 42, 40), ball).Shape();
  BRepFilletAPI_MakeChamfer chamfer(dome);
  chamfer.Add(1.8, EdgeAt(dome, {39, 0, 28}));
  const Chamfers found = ChamfersOf(ToNormalForm(chamfer.Shape()).shape);
  ExpectOneOfWidth(found, 1.8, 0.01);
}

// Beside a top that waves, the kernel's builder lets the width on the other side waver a little.
TEST(Chamfers, RunAlongWaves) {
  // The grid has a step of 13 and reaches 52 to each side of its middle, so it covers more than
  // the block of 66 by 38. Otherwise the prism below the surface would cut the block's sides too.
  // Indices of this array start at 1.
  TColgp_Array2OfPnt points(1, 9, 1, 9);
  for (int i = 1; i <= 9; ++i)
    for (int k = 1; k <= 9; ++k) {
      const double x = 13 * (i - 5), y = 13 * (k - 5);
      // The sine is zero at x = 33, so the top is at a height of 26 there for each y. That makes
      // the pick of the front edge below exact, while the edge waves by up to about 1.2 to both
      // sides of it.
      points(i, k) = gp_Pnt(33 + x, 19 + y, 26 + 1.2 * std::sin(x / 8) * std::cos(y / 18));
    }
  GeomAPI_PointsToBSplineSurface waves;
  waves.Interpolate(points);
  const TopoDS_Face top = BRepBuilderAPI_MakeFace(waves.Surface(), 1e-6);
  const TopoDS_Shape body =
      BRepAlgoAPI_Common(Block(66, 38, 40), BRepPrimAPI_MakePrism(top, gp_Vec(0, 0, -60)).Shape()).Shape();
  BRepFilletAPI_MakeChamfer chamfer(body);
  chamfer.Add(1.8, EdgeAt(body, {33, 0, 26}));
  const Chamfers found = ChamfersOf(ToNormalForm(chamfer.Shape()).shape);
  ExpectOneOfWidth(found, 1.8, 0.02);
}

TEST(Chamfers, RunOnOverTheEndsOfFillets) {
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, Block(12, 60, 70), Cylinder({18, 30, 0}, 12, 50)).shape;
  // Rounds the inner edge in which the round step meets the taller wall. Its ends lie on the rim
  // that the bevel then follows, so the bevel has to cross them.
  const TopoDS_Shape round = Filleted(boss, {{12, 30, 50}}, 2);
  const Chamfers found = ChamfersOf(Chamfer(round, {{{EdgeAt(round, {30, 30, 50})}, 1}}).shape);
  ASSERT_EQ(found.chamfers.size(), 1u);
  EXPECT_EQ(found.chamfers[0].faces.size(), 3u);  // a cone between two free forms
  EXPECT_EQ(found.chamfers[0].ends.size(), 2u);
}

// Above round corners that lean, the cones between the bevels turn about other axes than the rounds.
TEST(Fillets, AreNotTheBevelsAboveRoundCornersThatLean) {
  // The walls lean by 3 degrees from z = 0 up, which moves the top in by tan(3 degrees) * 20 =
  // 1.05 on each side. Half of that is the offset at the middle of the height, where the upright
  // edges are picked.
  constexpr double Length = 40, Width = 30, Height = 20, Lean = 3 * std::numbers::pi / 180;
  const double in = std::tan(Lean) * Height;
  const auto rounded = [](const TopoDS_Shape& block, double off, double radius) {
    const double x = Length - off, y = Width - off, z = Height / 2;
    return Filleted(block, {{off, off, z}, {x, off, z}, {off, y, z}, {x, y, z}}, radius);
  };
  const TopoDS_Shape block = Block(Length, Width, Height);
  BRepOffsetAPI_DraftAngle leaning(block);
  for (const gp_Pnt& side : {gp_Pnt(9, 0, 5), gp_Pnt(0, 9, 5), gp_Pnt(Length, 9, 5), gp_Pnt(9, Width, 5)})
    leaning.Add(FaceAt(block, side), gp::DZ(), Lean, gp_Pln(gp::XOY()));
  leaning.Build();
  const TopoDS_Shape walls = rounded(ToNormalForm(leaning.Shape()).shape, in / 2, 3);
  // This larger box is bevelled by 2.2 and then intersected with the leaning body. It stands 1.1
  // outside the leaning body's top, so about 1.1 of the bevel is left on the result. Its corners
  // have a radius of 4.1, 1.1 more than the walls' 3, so the arcs have the same centres at the
  // top.
  const TopoDS_Shape around =
      BRepPrimAPI_MakeBox(gp_Pnt(in - 1.1, in - 1.1, -1), gp_Pnt(Length - in + 1.1, Width - in + 1.1, Height)).Solid();
  const TopoDS_Shape tent = rounded(ToNormalForm(around).shape, in - 1.1, 4.1);
  const TopoDS_Shape rim = Chamfer(tent, {{{EdgeAt(tent, {20, in - 1.1, Height})}, 2.2}}).shape;
  const FaceGraph graph(Boolean(BooleanKind::Intersection, walls, rim).shape);
  // Only the four upright rounds are ribbons. The cones of the bevel above them must not add to
  // them.
  EXPECT_EQ(RecogniseFillets(graph).ribbons.size(), 4u);
}

// Around the corners of leaning sides the widths of a bevel are rough. They were those of the first piece.
TEST(Chamfers, AreAsWideWhicheverPieceComesFirst) {
  const double in = 15 * std::tan(std::numbers::pi / 72);
  // The wedge's local axes are turned: its height runs along z, and its depth towards negative y.
  // The base measures 50 by 30 at z = 0, and the top at 15 is smaller by 0.65 on each side.
  // Upright edges are therefore picked at half that offset, at z = 7.5.
  TopoDS_Shape block =
      BRepPrimAPI_MakeWedge({gp_Pnt(), -gp::DY(), gp::DX()}, 50, 15, 30, in, in, 50 - in, 30 - in).Solid();
  block = Fillet(block, {{{EdgeAt(block, in / 2, -in / 2, 7.5)}, 4}, {{EdgeAt(block, 50 - in / 2, -in / 2, 7.5)}, 4}})
              .shape;
  block = Chamfer(block, {{{EdgeAt(block, 25, -in, 15)}, 1.5}}).shape;
  std::vector<TopoDS_Face> faces = FacesIn(block);
  for (size_t first = 0; first < faces.size(); first++) {
    // Turning the list by one before each run lets each face come first once. The compound takes
    // the faces in that order, and they still share their edges, so that only the order differs
    // between the runs.
    std::ranges::rotate(faces, faces.begin() + 1);
    const std::vector<Bevel> bevels = RecogniseChamfers(FaceGraph(CompoundOf(faces))).chamfers;
    ASSERT_EQ(bevels.size(), 1u) << first;
    for (const double length : bevels[0].lengths) EXPECT_NEAR(length, 1.5, 1e-4) << first;
  }
}

// Around a mouth that is no circle they are free forms, as are countersinks that only look like them.
TEST(Chamfers, GoAroundTheMouthOfAHoleInALeaningSide) {
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(80, 0, 0), gp_Pnt(75, 60, 0), gp_Pnt(0, 60, 0), true);
  const TopoDS_Shape leaning =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 40)).Shape();
  // The bore runs along x through the whole body and leaves it in the leaning side, which is at x
  // = 77.5 for y = 30. The mouth is an ellipse in two halves, above and below the middle.
  const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, leaning, Cylinder({-1, 30, 20}, 5, 90, gp::DX())).shape;
  const std::vector<TopoDS_Edge> mouth{EdgeAt(drilled, 77.5, 30, 25), EdgeAt(drilled, 77.5, 30, 15)};
  const Chamfers rim = ChamfersOf(Chamfer(drilled, {{mouth, 1.5}}).shape);
  ASSERT_EQ(rim.chamfers.size(), 1u);
  EXPECT_EQ(rim.chamfers[0].faces.size(), 2u);
  for (const double length : rim.chamfers[0].lengths) EXPECT_NEAR(length, 1.5, 1e-4);

  BRepOffsetAPI_ThruSections funnel(true, true);
  // The funnel starts as a circle of 5, like the bore, and becomes an ellipse of 15 by 11 over a
  // length of 10. It widens by 1.0 for each unit along y but by 0.6 along z, so it has no common
  // width around the mouth and is not a chamfer.
  for (const auto& [x, wide, high] : {std::tuple{72., 5., 5.}, std::tuple{82., 15., 11.}})
    funnel.AddWire(BRepBuilderAPI_MakeWire(
        BRepBuilderAPI_MakeEdge(gp_Elips(gp_Ax2({x, 30, 20}, gp::DX(), gp::DY()), wide, high)).Edge()));
  const TopoDS_Shape sunk = Boolean(BooleanKind::Difference, drilled, ToNormalForm(funnel.Shape()).shape).shape;
  EXPECT_TRUE(ChamfersOf(sunk).chamfers.empty());
}

// Where it turns about another axis than the round corner below, a cone borders on the sides beside that, too.
TEST(Chamfers, RunAroundCornersThatAreLessRound) {
  // Picks the upright edge in the corner at (40 - from, from), so that the same helper serves the
  // block, with 0, and the box that stands 1 outside it, with -1.
  const auto rounded = [](const TopoDS_Shape& block, double from, double radius) {
    return Filleted(block, {{40 - from, from, 5}}, radius);
  };
  const TopoDS_Shape around = BRepPrimAPI_MakeBox(gp_Pnt(-1, -1, -1), gp_Pnt(41, 31, 20)).Solid();
  // The outer corner turns about (37.4, 2.6), since 41 - 3.6 = 37.4, and the block's own about
  // (38, 2). Of the bevel of 2.9, 1.9 is left once the part outside the block is cut off.
  const TopoDS_Shape tent = rounded(around, -1, 3.6);
  const TopoDS_Shape rim = Chamfer(tent, {{{EdgeAt(tent, 20, -1, 20)}, 2.9}}).shape;
  const TopoDS_Shape walls = rounded(Block(40, 30, 20), 0, 2);
  const Chamfers found = ChamfersOf(Boolean(BooleanKind::Intersection, walls, rim).shape);
  ASSERT_EQ(found.chamfers.size(), 1u);
  EXPECT_EQ(found.chamfers[0].faces.size(), 3u);
}

// A thin wall across a corner has its sides at the same angles.
TEST(Chamfers, AreNotTheSidesOfAWeb) {
  const TopoDS_Shape angle = Boolean(BooleanKind::Difference, Block(40, 40, 60), Block(35, 35, 60)).shape;
  const auto filled = [&](double beyond) {
    // The web lies across the inner corner at (35, 35). With 3 it is a wall about 3 / sqrt(2) =
    // 2.1 thick, and a hollow stays behind it. With 15 the two middle points both fall on (35,
    // 35), so the hollow is gone and what is left is a slant in the corner.
    BRepBuilderAPI_MakePolygon web(gp_Pnt(35, 20, 0), gp_Pnt(35, 20 + beyond, 0), gp_Pnt(20 + beyond, 35, 0),
                                   gp_Pnt(20, 35, 0), true);
    const TopoDS_Shape wall =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(web.Wire()).Face(), gp_Vec(0, 0, 60)).Shape();
    return ChamfersOf(Boolean(BooleanKind::Union, angle, wall).shape).chamfers.size();
  };
  EXPECT_EQ(filled(3), 0u);
  EXPECT_EQ(filled(15), 1u) << "without the room behind it";
}

// The wall of a housing has a flange outside.
TEST(Chamfers, AreOnBothSidesOfABendAboveAFlange) {
  // Adds the inner line of the wall to a given outer line and raises the outline to a height. The
  // outer points have to run from the end at y = 60 to the end at x = 60, because the inner ones
  // go back the other way and close the outline there.
  const auto outline = [](const std::vector<gp_Pnt>& outside, double height) {
    BRepBuilderAPI_MakePolygon around;
    for (const gp_Pnt& corner : outside) around.Add(corner);
    for (const gp_Pnt& corner : {gp_Pnt(60, 3, 0), {11, 3, 0}, {3, 11, 0}, {3, 60, 0}}) around.Add(corner);
    around.Close();
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(around.Wire()).Face(), gp_Vec(0, 0, height)).Shape();
  };
  // The wall is 3 thick. Its bend is cut by a slant outside, from (0, 10) to (10, 0), and by one
  // inside, from (11, 3) to (3, 11). The flange covers the lowest 3 of the outer one with a square
  // corner, and both still have to be found.
  const TopoDS_Shape wall = outline({{0, 60, 0}, {0, 10, 0}, {10, 0, 0}, {60, 0, 0}}, 30);
  const TopoDS_Shape flange = outline({{-5, 60, 0}, {-5, -5, 0}, {60, -5, 0}}, 3);
  EXPECT_EQ(ChamfersOf(wall).chamfers.size(), 2u);
  EXPECT_EQ(ChamfersOf(Boolean(BooleanKind::Union, wall, flange).shape).chamfers.size(), 2u);
}

TEST(Chamfers, LeaveALandThatIsNone) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  // Two bevels of 4 on a side of 10 leave a land of 2 between them. It is narrower than the bevels
  // and has a slant on each side, but it is the old side and not a chamfer.
  const TopoDS_Shape bevelled = Chamfer(plate, {{{EdgeAt(plate, 50, 0, 0), EdgeAt(plate, 50, 0, 10)}, 4}}).shape;
  const Chamfers found = RecogniseChamfers(FaceGraph(bevelled));
  ASSERT_EQ(found.chamfers.size(), 2u);
  for (const Bevel& chamfer : found.chamfers) EXPECT_FALSE(chamfer.faces[0].IsSame(FaceAt(bevelled, 50, 0, 5)));
}

// A flange whose rim is bevelled above, and stands on a slope.
TEST(Chamfers, LeaveARimThatIsNone) {
  BRepBuilderAPI_MakePolygon outline;
  // The rim is the upright piece from 8.6 to 9.6 at x = 20. Below it, the slope takes 2 in both
  // directions, and above it the bevel takes 0.4. Only that bevel counts, and its middle is at
  // (19.8, 9.8).
  for (const auto& [x, z] : {std::pair{0., 0.}, {18, 0}, {18, 6.6}, {20, 8.6}, {20, 9.6}, {19.6, 10}, {0, 10}})
    outline.Add({x, 0, z});
  outline.Close();
  const TopoDS_Shape flange =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 30, 0)).Shape();
  const Chamfers found = RecogniseChamfers(FaceGraph(flange));
  ASSERT_EQ(found.chamfers.size(), 1u);
  EXPECT_TRUE(found.chamfers[0].faces[0].IsSame(FaceAt(flange, 19.8, 15, 9.8)));
}

TEST(Chamfers, GoAlongAllEdgesOfABar) {
  const TopoDS_Shape bar = Block(64, 31, 27);
  std::vector<TopoDS_Edge> edges;
  for (const double y : {0., 31.})
    for (const double z : {0., 27.}) edges.push_back(EdgeAt(bar, 32, y, z));
  // At a width of 6 the bevels leave 27 - 12 = 15 and 31 - 12 = 19 of the sides, while each is 8.5
  // across. The count must not change as they grow.
  for (const double width : {2., 4., 6.}) {
    const Chamfers found = RecogniseChamfers(FaceGraph(Chamfer(bar, {{edges, width}}).shape));
    EXPECT_EQ(found.chamfers.size(), 4u) << width;
    for (const Bevel& chamfer : found.chamfers) EXPECT_NEAR(chamfer.lengths[0], width, 1e-6);
  }
}

// Around the round corners of a peg for moulds they are free forms, and a little narrower.
TEST(Chamfers, GoOnAroundCornersThatLean) {
  const TopoDS_Shape peg =
      BRepPrimAPI_MakeWedge(gp_Ax2({0, 20, 0}, -gp::DY(), gp::DX()), 24, 10, 20, 1, 1, 23, 19).Solid();
  // The peg narrows by 1 on each side over its height of 10, so its leaning edges are 0.5 inside
  // the base at z = 5, where they are picked.
  BRepFilletAPI_MakeFillet rounds(peg);
  for (const double x : {0.5, 23.5})
    for (const double y : {0.5, 19.5}) rounds.Add(2, EdgeAt(peg, x, y, 5));
  BRepFilletAPI_MakeChamfer bevel(rounds.Shape());
  // The edge has to come from the rounded body, since that is what the chamfer is built on. One
  // edge is enough to take in the smooth border of the top: four straight sides and four round
  // corners, which gives the eight faces below.
  bevel.Add(0.6, EdgeAt(rounds.Shape(), 12, 1, 10));
  const Chamfers found = ChamfersOf(ToNormalForm(bevel.Shape()).shape);
  ASSERT_NO_FATAL_FAILURE(ExpectOneOfWidth(found, 0.6));
  EXPECT_EQ(found.chamfers[0].faces.size(), 8u);
}

// The tips of two set screws end at the same height: neither tells that the other one goes on there.
TEST(Chamfers, AreFoundOnEachSolidAlone) {
  TopoDS_Compound screws;
  BRep_Builder().MakeCompound(screws);
  for (const double y : {0., 10.}) {
    const TopoDS_Shape tip = BRepPrimAPI_MakeCone(gp_Ax2({0, y, 0}, gp::DZ()), 0.6, 1.6, 0.6).Solid();
    // The compound grows in the loop, so the first check sees one screw and the second sees both.
    // The tip widens from 0.6 to 1.6 and runs straight into the shaft, and its flat ends are both
    // at z = 0.
    BRep_Builder().Add(screws, Boolean(BooleanKind::Union, Cylinder({0, y, 0.6}, 1.6, 4), tip).shape);
    EXPECT_TRUE(ChamfersOf(screws).chamfers.empty()) << y;
  }
}

// Where they are cut off obliquely at both ends, they look like strips between what cuts them.
TEST(Chamfers, RunAlongTheirOwnEdge) {
  const TopoDS_Shape plate = Block(100, 60, 10), block = Block(100, 60, 40);
  const TopoDS_Shape upright = Chamfer(block, {{{EdgeAt(block, 0, 0, 20)}, 4}}).shape;
  // In both bodies the bevel on an upright edge is cut at its two ends by other strips: by bevels
  // in the first row and by rounds in the second. Its supports have to be the sides along its
  // edge, not those strips.
  const struct {
    TopoDS_Shape solid;
    size_t chamfers;
  } cases[] = {
      {Chamfer(plate, {{{EdgeAt(plate, 50, 60, 0), EdgeAt(plate, 100, 60, 5), EdgeAt(plate, 100, 30, 10)}, 3}}).shape,
       3},
      {Fillet(upright, {{{EdgeAt(upright, 50, 0, 40)}, 3}, {{EdgeAt(upright, 0, 30, 0)}, 3}}).shape, 1},
  };
  for (const auto& [solid, count] : cases) {
    const Chamfers found = RecogniseChamfers(FaceGraph(solid));
    ASSERT_EQ(found.chamfers.size(), count);
    for (const Bevel& chamfer : found.chamfers)
      for (const auto& side : chamfer.supports) {
        // A round is ruled out as a support because it is no plane, and a small strip because of
        // its size. The upright bevel of 4 on the block, for instance, measures only about 4 *
        // sqrt(2) * 40 = 226.
        EXPECT_EQ(FormOf(side[0]).kind, SurfaceKind::Plane);
        EXPECT_GT(MeasureArea(side[0]).amount, 300);
      }
  }
}

// The floor of a steep groove and the top of a steep rib are sides of their own.
TEST(Chamfers, AreNoFloorsOfSteepGrooves) {
  const auto wedge = [](double at, double half) {  // on the plane at this height, with sides that lean by 1 : 3
    // The half width picks the direction: up to 1 the wedge widens upwards and makes a groove,
    // above 1 it narrows and makes a rib. The change is 8 / 3 over a height of 8. A groove from 32
    // starts 2 wide, and a rib on 40 ends 2 wide, so both have the same section.
    const double high = at + 8, wide = half + (half > 1 ? -8 / 3. : 8 / 3.);
    BRepBuilderAPI_MakePolygon outline({50 - half, 0, at}, {50 + half, 0, at}, {50 + wide, 0, high},
                                       {50 - wide, 0, high}, true);
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 60, 0)).Shape();
  };
  const TopoDS_Shape block = Block(100, 60, 40);
  EXPECT_TRUE(ChamfersOf(Boolean(BooleanKind::Difference, block, wedge(32, 1)).shape).chamfers.empty());
  EXPECT_TRUE(ChamfersOf(Boolean(BooleanKind::Union, block, wedge(40, 1 + 8 / 3.)).shape).chamfers.empty());
}

// Pins stand flush with the side of a board and reach down past its bevel.
TEST(Chamfers, RunOnBehindPins) {
  const TopoDS_Shape board = Block(100, 60, 10);
  TopoDS_Shape body = Chamfer(board, {{{EdgeAt(board, 50, 0, 0)}, 2}}).shape;
  for (const double x : {20., 40., 60.}) {
    // The pin's back lies in the plane y = 0 and reaches from z = -5 to z = 8. The bevel leaves
    // that plane at z = 2, so below this the pin stands free in front of it, and above it is
    // joined to the side.
    const TopoDS_Shape pin = BRepPrimAPI_MakeBox(gp_Pnt(x, -3, -5), gp_Pnt(x + 4, 0, 8)).Solid();
    body = Boolean(BooleanKind::Union, body, pin).shape;
  }
  const Chamfers found = ChamfersOf(body);
  ASSERT_EQ(found.chamfers.size(), 1u);
  EXPECT_NEAR(found.chamfers[0].lengths[0], 2, 1e-6);
}

// Else the pin gets longer when one of its sides moves.
TEST(Chamfers, AreNotTheEndOfAPinBetweenItsSlopes) {
  // The end of the pin is 2 wide, between slopes that each take 4 of the width and 5 of the
  // height. Neither the slopes nor the end may count.
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(0, 0, 45), gp_Pnt(4, 0, 50), gp_Pnt(6, 0, 50));
  for (const gp_Pnt& corner : {gp_Pnt(10, 0, 45), gp_Pnt(10, 0, 0)}) outline.Add(corner);
  outline.Close();
  const TopoDS_Shape pin = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 5, 0));
  EXPECT_TRUE(ChamfersOf(pin).chamfers.empty());

  const TopoDS_Shape contact = Block(1, 1, 10);  // its four slopes rise by 37 degrees
  const TopoDS_Face end = FaceAt(contact, 0.5, 0.5, 10);
  // The 0.4 is measured on the end and the 0.3 down the sides, so the slopes rise by atan(0.3 /
  // 0.4) = 37 degrees. They leave a square of 0.2 at the end.
  BRepFilletAPI_MakeChamfer taper(contact);
  for (const auto& [x, y] : {std::pair(0., 0.5), {1, 0.5}, {0.5, 0}, {0.5, 1}})
    taper.Add(0.4, 0.3, TopoDS::Edge(EdgeAt(contact, x, y, 10)), end);
  EXPECT_TRUE(ChamfersOf(taper.Shape()).chamfers.empty());

  // A bevelled block of the same form: one side leans by 2 degrees.
  BRepBuilderAPI_MakePolygon around(gp_Pnt(3, 0, 0), gp_Pnt(0, 0, 3), gp_Pnt(0, 0, 37), gp_Pnt(3, 0, 40));
  // Extended, the leaning side meets the top at x = 78.6032 and the bottom at x = 80. The corners
  // lie 3 away from those points, along the top or bottom and along the leaning side, so all four
  // bevels take 3 on both of their sides.
  for (const gp_Pnt& corner :
       {gp_Pnt(75.6032, 0, 40), gp_Pnt(78.7079, 0, 37.00183), gp_Pnt(79.8953, 0, 2.99817), gp_Pnt(77, 0, 0)})
    around.Add(corner);
  around.Close();
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(around.Wire()).Face(), gp_Vec(0, 60, 0));
  EXPECT_EQ(ChamfersOf(bar).chamfers.size(), 4u);
}

// Its long sides are no bevels that leave a land between them: one had lost its neighbours when the tip got sharp.
TEST(Chamfers, BreakTheTipOfAnArrow) {
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(80, 0, 0), gp_Pnt(95, 15, 0), gp_Pnt(80, 30, 0));
  outline.Add(gp_Pnt(0, 30, 0));
  outline.Close();
  const TopoDS_Shape arrow = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
  // Breaks the given upright edges by one width and expects as many chamfers, each with that
  // width. The edges are picked on the sharp arrow at half its thickness, so the points' own z is
  // not used.
  const auto expectBevels = [&](double width, const std::vector<gp_Pnt>& edges) {
    BRepFilletAPI_MakeChamfer bevels(arrow);
    for (const gp_Pnt& edge : edges) bevels.Add(width, TopoDS::Edge(EdgeAt(arrow, edge.X(), edge.Y(), 5)));
    const Chamfers found = ChamfersOf(bevels.Shape());
    EXPECT_EQ(found.chamfers.size(), edges.size()) << width;
    for (const Bevel& bevel : found.chamfers) EXPECT_NEAR(bevel.lengths[0], width, 1e-6);
  };
  expectBevels(1, {{95, 15, 5}});
  // Now the blunt corners at the ends of the long slanted sides are broken too, so those sides lie
  // between two bevels each. They are 15 * sqrt(2) = 21.2 long before that.
  expectBevels(2, {{80, 0, 5}, {95, 15, 5}, {80, 30, 5}});  // as wide as the others
}

// Its two pieces lie in one plane beside one side, and neither bevels the other's border.
TEST(Chamfers, StayChamfersWhereASlotPartsThem) {
  // The slanted side joins (10, 0) to (13, 0.88). The corner that it takes off would be at (13,
  // 0), so its lengths are 3 and 0.88, and the larger one is compared below.
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(0, 0, 0), gp_Pnt(10, 0, 0), gp_Pnt(13, 0.88, 0));
  for (const gp_Pnt& corner : {gp_Pnt(13, 10, 0), gp_Pnt(0, 10, 0)}) outline.Add(corner);
  outline.Close();
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 3));
  // The slot runs from x = 10, where the slant begins, to beyond the end of the bar. It parts the
  // slant into a piece below z = 1.2 and one above z = 1.8. The check is on the width of what is
  // found, not on the number of pieces.
  const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(10, -1, 1.2), gp_Pnt(14, 11, 1.8)).Solid();
  for (const TopoDS_Shape& body : {bar, Boolean(BooleanKind::Difference, bar, slot).shape}) {
    const Chamfers found = ChamfersOf(body);
    ASSERT_FALSE(found.chamfers.empty());
    for (const Bevel& chamfer : found.chamfers) EXPECT_NEAR(std::max(chamfer.lengths[0], chamfer.lengths[1]), 3, 1e-6);
  }
}

// Large ones on a small block, whose walls are cut short.
TEST(Chamfers, StayChamfersWhereWallsAreCut) {
  const TopoDS_Shape cube = Block(10, 10, 10), wall = Block(4.7, 40, 10.8);
  const TopoDS_Shape bevelled = Chamfer(cube, {{{EdgeAt(cube, 5, 10, 10)}, 3.5}}).shape;
  const auto cut = [](const TopoDS_Shape& body, const gp_Pnt& from, const gp_Pnt& to) {
    return Boolean(BooleanKind::Difference, body, BRepPrimAPI_MakeBox(from, to).Solid()).shape;
  };
  // The slot leaves a wall only 1 thick at x from 9 to 10. A bevel of 0.7 on its edge leaves 0.3
  // of the top there.
  const TopoDS_Shape slot = cut(cube, {5, 0, 7}, {9, 10, 10});
  const TopoDS_Shape angle = cut(cube, {3, 3, 0}, {10, 10, 10});
  // A cut with the section of a bevel of 3 that starts at x = 4 instead of running through. It
  // ends at a wall of its own inside the cube, which makes it a step.
  BRepBuilderAPI_MakePolygon corner(gp_Pnt(4, 10, 10), gp_Pnt(4, 7, 10), gp_Pnt(4, 10, 7), Standard_True);
  const TopoDS_Shape wedge = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(corner.Wire()).Face(), gp_Vec(6, 0, 0));
  const struct {
    const char* name;
    TopoDS_Shape solid;
    size_t chamfers;
  } cases[] = {
      {"beside another one", Chamfer(cube, {{{EdgeAt(cube, 5, 10, 10)}, 4}, {{EdgeAt(cube, 5, 10, 0)}, 3}}).shape, 2},
      {"on a narrow land", Chamfer(wall, {{{EdgeAt(wall, 4.7, 20, 10.8)}, 2.2}}).shape, 1},
      {"on both sides of a slot",
       Chamfer(slot, {{{EdgeAt(slot, 5, 5, 10)}, 0.7}, {{EdgeAt(slot, 9, 5, 10)}, 0.7}}).shape, 2},
      {"with a passage in it", cut(bevelled, {4, 7.5, 0}, {6, 8.5, 10}), 1},
      {"above a groove", cut(bevelled, {0, 8, 4}, {10, 10, 6}), 1},
      {"inside, beside a notch that leaves little of its border",
       cut(Chamfer(angle, {{{EdgeAt(angle, 3, 3, 5)}, 2}}).shape, {0, 3, 3}, {10, 4, 10}), 1},
      {"a step that ends inside is none", Boolean(BooleanKind::Difference, cube, wedge).shape, 0},
  };
  for (const auto& [name, solid, count] : cases) EXPECT_EQ(ChamfersOf(solid).chamfers.size(), count) << name;
}

TEST(Chamfers, AreNotTheSidesOfANut) {
  // With eight sides, each one is at 45 degrees to its neighbours, just like a bevel of equal
  // lengths in a square corner. Only the evenness of the outline tells them apart.
  for (int sides : {3, 6, 8}) {
    BRepBuilderAPI_MakePolygon outline;
    for (int i = 0; i < sides; ++i) {
      const double angle = 2 * std::numbers::pi * i / sides;
      outline.Add(gp_Pnt(10 * std::cos(angle), 10 * std::sin(angle), 0));
    }
    outline.Close();
    const TopoDS_Shape nut =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 15)).Shape();
    EXPECT_TRUE(ChamfersOf(nut).chamfers.empty()) << sides;
  }
}

// A shaft as wide as the head that it stands on leaves the top in its corners alone.
TEST(Chamfers, MayHaveAShaftOnThem) {
  BRepBuilderAPI_MakePolygon outline;
  // Gives the corners of a hexagon with a radius of 4.62 at z = 5. The middle of a side is taken
  // between corners i and i + 1, and i + 1 = 6 leads back to the first one.
  const auto corner = [](double i) {
    return gp_Pnt(0, 0, 5).Translated(gp_Vec(4.62 * std::cos(i * M_PI / 3), 4.62 * std::sin(i * M_PI / 3), 0));
  };
  for (int i = 0; i < 6; i++) outline.Add(corner(i));
  outline.Close();
  const TopoDS_Shape hexagon =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, -5)).Shape();
  std::vector<TopoDS_Edge> rim;
  for (int i = 0; i < 6; i++) {
    const gp_Pnt middle((corner(i).XYZ() + corner(i + 1).XYZ()) / 2);
    rim.push_back(EdgeAt(hexagon, middle.X(), middle.Y(), middle.Z()));
  }
  // The distance from the axis to the sides, 4.62 * cos(30 degrees) = 4.0, is also the radius of
  // the shaft. After the bevel of 0.2 the top's sides are at 3.8 and its corners at 4.39, so the
  // shaft covers the sides and leaves only the corners free.
  const double across = 4.62 * std::cos(M_PI / 6);
  const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder({{0, 0, 5}, gp::DZ()}, across, 6).Shape();
  const TopoDS_Shape head = Boolean(BooleanKind::Union, Chamfer(hexagon, {{rim, 0.2}}).shape, shaft).shape;
  EXPECT_EQ(ChamfersOf(head).chamfers.size(), 6u);
}

// Nor are those of an uneven outline, unless they take little of a corner.
TEST(Chamfers, AreNoUnevenSidesAcrossAPointedCorner) {
  for (const auto& [size, count] : {std::pair(1., 0u), {0.2, 1u}}) {
    BRepBuilderAPI_MakePolygon outline;  // a triangle with equal sides, cut at the origin
    // The cut takes 8 * size from one side and 2 * 3.7 * size = 7.4 * size from the other, so it
    // is slightly uneven. At size 1 that is about a third of the sides of 25, at 0.2 it is 1.6 and
    // 1.48.
    for (const gp_Pnt& corner : {gp_Pnt(8 * size, 0, 0), gp_Pnt(25, 0, 0), gp_Pnt(12.5, 12.5 * std::sqrt(3.), 0),
                                 gp_Pnt(3.7 * size, 3.7 * std::sqrt(3.) * size, 0)})
      outline.Add(corner);
    outline.Close();
    const TopoDS_Shape plate =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 20)).Shape();
    EXPECT_EQ(ChamfersOf(plate).chamfers.size(), count) << size;
  }
}

// A slope between two others meets a post on it with a round: it is no bevel in the corner below the post.
TEST(Chamfers, AreNoSlopesOnWhichAPostStands) {
  // The outline falls by 17 degrees, then by 34 from x = 15.08 to 17.72, and then by 17 again. The
  // post covers x from 12.4 to 20.4, so its foot crosses all three slopes.
  BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {0, 0, 12.3}, {8.5, 0, 12.3}, {15.08, 0, 10.29});
  for (const gp_Pnt& corner : {gp_Pnt(17.72, 0, 8.51), {24.3, 0, 6.5}, {60, 0, 6.5}, {60, 0, 0}}) outline.Add(corner);
  outline.Close();
  const TopoDS_Shape slopes =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 40, 0)).Shape();
  const TopoDS_Shape post = BRepPrimAPI_MakeBox(gp_Pnt(12.4, 8, 1), gp_Pnt(20.4, 15, 20)).Solid();
  const TopoDS_Shape solid = BRepAlgoAPI_Fuse(slopes, post).Shape();
  // Collects the eight edges of the foot: one at each end, and three along each side, one for each
  // slope. The heights follow from the slopes, for instance 12.3 - 5 * 0.3055 = 10.77 at x = 13.5,
  // and change with the outline.
  std::vector<TopoDS_Edge> foot{EdgeAt(solid, 12.4, 11, 11.1), EdgeAt(solid, 20.4, 11, 7.7)};
  for (const double y : {8., 15.})
    for (const gp_Pnt& on : {gp_Pnt(13.5, y, 10.77), {16.4, y, 9.4}, {19, y, 8.12}}) foot.push_back(EdgeAt(solid, on));
  EXPECT_TRUE(ChamfersOf(Fillet(solid, {{foot, 1.3}}).shape).chamfers.empty());
}

// Whoever breaks so blunt an edge does it by a little.
TEST(Chamfers, AreNoSidesOfAnOutlineThatBendsTwice) {
  for (const auto& [width, count] : {std::pair(12., 0u), {1., 1u}}) {
    // Height and run of a side that is as long as the width and leans by 15 degrees. The next side
    // rises by 10 over sqrt(300) = 17.3, which is 30 degrees, so the outline turns by 15 at both
    // ends of the piece in question.
    const double low = width * std::sin(std::numbers::pi / 12), reach = width * std::cos(std::numbers::pi / 12);
    BRepBuilderAPI_MakePolygon outline;  // its third side leans by 15 degrees, the next one by 30
    for (const gp_Pnt& corner : {gp_Pnt(0, 0, 0), gp_Pnt(30, 0, 0), gp_Pnt(30 + reach, low, 0),
                                 gp_Pnt(30 + reach + std::sqrt(300.), low + 10, 0), gp_Pnt(0, 40, 0)})
      outline.Add(corner);
    outline.Close();
    const TopoDS_Shape plate =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 2)).Shape();
    EXPECT_EQ(ChamfersOf(plate).chamfers.size(), count) << width;
  }
}

TEST(Drafts, HaveAnAngleAndANeutralFace) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const double angle = 5 * std::numbers::pi / 180;
  // Leans the given faces about the plane z = 0, which leaves their lower borders in place. That
  // is why the bottom is expected as the neutral face.
  const auto drafted = [&](std::vector<TopoDS_Face> faces, const TopoDS_Shape& body) {
    return Draft(body, {{faces, gp_Pln(gp::XOY()), gp::DZ(), angle}}).shape;
  };
  const TopoDS_Shape one = drafted({FaceAt(block, {100, 30, 20})}, block);
  const std::vector<DraftedWalls> drafts = RecogniseDrafts(FaceGraph(one), gp::DZ());
  ASSERT_EQ(drafts.size(), 1u);
  EXPECT_NEAR(drafts[0].angle, angle, 1e-6);
  ASSERT_EQ(drafts[0].neutral.size(), 1u);
  EXPECT_TRUE(drafts[0].neutral[0].IsSame(FaceAt(one, {50, 30, 0})));

  EXPECT_TRUE(LikelyPull(FaceGraph(drafted({FaceAt(block, {100, 30, 20}), FaceAt(block, {50, 60, 20})}, block)))
                  ->IsEqual(gp::DZ(), 1e-6));

  // All around, with a rounded corner that becomes a cone: one group, and the direction can be guessed.
  const TopoDS_Shape rounded = Filleted(block, {{100, 0, 20}}, 10);
  // The last point is the middle of the round of 10, whose distance from both sides is 2.9289.
  // With it the group has five walls: four flat ones and the cone between two of them.
  const TopoDS_Shape all =
      drafted({FaceAt(rounded, {100, 30, 20}), FaceAt(rounded, {50, 0, 20}), FaceAt(rounded, {0, 30, 20}),
               FaceAt(rounded, {50, 60, 20}), FaceAt(rounded, {97.0711, 2.9289, 20})},
              rounded);
  const std::optional<gp_Dir> pull = LikelyPull(FaceGraph(all));
  ASSERT_TRUE(pull);
  EXPECT_TRUE(pull->IsEqual(gp::DZ(), 1e-6));
  ASSERT_EQ(RecogniseDrafts(FaceGraph(all), *pull).size(), 1u);
  EXPECT_EQ(RecogniseDrafts(FaceGraph(all), *pull)[0].faces.size(), 5u);
  // A block with upright walls gives no hint of a direction, so the guess stays empty rather than
  // naming one of its axes.
  EXPECT_FALSE(LikelyPull(FaceGraph(block)));
}

TEST(Forms, AreCutInOrPutOn) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const auto cut = [](const TopoDS_Shape& a, const TopoDS_Shape& b) {
    return Boolean(BooleanKind::Difference, a, b).shape;
  };
  const TopoDS_Shape bore = Join({Cylinder({50, 30, -1}, 5, 42), Cylinder({50, 30, 30}, 9, 11)}).shape;
  const TopoDS_Shape prism = BRepPrimAPI_MakeBox(gp_Pnt(20, 15, 30), 30, 20, 20).Shape();
  // A round wall consists of two halves, which explains the numbers of faces: the stepped hole has
  // 2 + 2 for its walls and 1 for the ledge between them. A hole that goes through has one base
  // and one exit, a blind one has a floor and no exit.
  const struct {
    const char* name;
    TopoDS_Shape body;
    FormKind kind;
    size_t faces, exits;
    std::vector<double> radii;
  } cases[] = {
      {"hole", cut(block, Cylinder({50, 30, -1}, 5, 42)), FormKind::Hole, 2, 1, {5}},
      {"blind hole", cut(block, Cylinder({50, 30, 20}, 5, 30)), FormKind::Hole, 3, 0, {5}},
      {"stepped hole", cut(block, bore), FormKind::Hole, 5, 1, {5, 9}},
      {"pocket", cut(block, prism), FormKind::Pocket, 5, 0, {}},
      {"boss", Join({block, Cylinder({50, 30, 40}, 5, 12)}).shape, FormKind::Boss, 3, 0, {5}},
      {"pad", Join({block, prism}).shape, FormKind::Pad, 5, 0, {}},
      {"boss with a round foot",
       Filleted(Join({block, Cylinder({50, 30, 40}, 5, 12)}).shape, {{55, 30, 40}}, 2),
       FormKind::Boss,
       5,
       0,
       {5}},
      {"hole with a round rim",
       Filleted(cut(block, Cylinder({50, 30, -1}, 5, 42)), {{55, 30, 40}}, 2),
       FormKind::Hole,
       4,
       1,
       {5}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const std::vector<FormFeature> forms = RecogniseForms(FaceGraph(one.body));
    ASSERT_EQ(forms.size(), 1u);
    EXPECT_EQ(forms[0].kind, one.kind);
    EXPECT_EQ(forms[0].faces.size(), one.faces);
    EXPECT_EQ(forms[0].bases.size(), 1u);
    EXPECT_EQ(forms[0].exits.size(), one.exits);
    // The radii are those of the walls, in ascending order in these rows. A round foot or rim adds
    // its faces to the form, but its radius of 2 is not listed. Comparing the sizes first keeps
    // the loop within both lists.
    ASSERT_EQ(forms[0].radii.size(), one.radii.size());
    for (size_t i = 0; i < one.radii.size(); ++i) EXPECT_NEAR(forms[0].radii[i], one.radii[i], 1e-6);
  }
  EXPECT_TRUE(RecogniseForms(FaceGraph(block)).empty());
  // A body without anything on it has no forms. A bare cylinder is not a boss, since there is
  // nothing that it stands on.
  EXPECT_TRUE(RecogniseForms(FaceGraph(Cylinder({0, 0, 0}, 5, 20))).empty());
}

TEST(Forms, StandOnEachOther) {
  const TopoDS_Shape boss = Join({Block(100, 60, 40), Cylinder({50, 30, 40}, 15, 12)}).shape;
  // The hole starts at 45, inside the boss that reaches from 40 to 52, so it touches nothing but
  // the boss.
  const TopoDS_Shape body = Boolean(BooleanKind::Difference, boss, Cylinder({50, 30, 45}, 5, 10)).shape;
  const std::vector<FormFeature> forms = RecogniseForms(FaceGraph(body));
  ASSERT_EQ(forms.size(), 2u);
  // The order of the forms is open, so the index of the hole is found first and the boss is the
  // other one. "on" is the index of the form that carries this one, or -1 for the body itself. The
  // hole's axis has to point up, out of the hole.
  const int hole = forms[0].kind == FormKind::Hole ? 0 : 1;
  EXPECT_EQ(forms[hole].on, 1 - hole);
  EXPECT_EQ(forms[1 - hole].kind, FormKind::Boss);
  EXPECT_EQ(forms[1 - hole].on, -1);
  EXPECT_TRUE(forms[hole].axis.Direction().IsEqual(gp::DZ(), 1e-9));
}

// Drills holes of radius 3 from z = -1 to z = 11, one after the other. They go through a plate
// that lies between 0 and 10, and the z of the places is not used.
TopoDS_Shape DrilledAt(const TopoDS_Shape& body, const std::vector<gp_Pnt>& places) {
  TopoDS_Shape drilled = body;
  for (const gp_Pnt& place : places)
    drilled = Boolean(BooleanKind::Difference, drilled, Cylinder({place.X(), place.Y(), -1}, 3, 12)).shape;
  return drilled;
}

// Places the first "count" of "of" equal steps around a circle, starting in the direction of x.
// Equal numbers give a full ring. With 4 of 7 the places are at 0, 51, 103 and 154 degrees, and
// the ring stays open.
std::vector<gp_Pnt> Around(double x, double y, double radius, int count, int of) {
  std::vector<gp_Pnt> places;
  for (int i = 0; i < count; ++i)
    places.emplace_back(x + radius * std::cos(2 * std::numbers::pi * i / of),
                        y + radius * std::sin(2 * std::numbers::pi * i / of), 0);
  return places;
}

TEST(Patterns, AreRowsGridsAndRings) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  const struct {
    const char* name;
    std::vector<gp_Pnt> places;
    PatternKind kind;
    int counts[2];
  } cases[] = {{"row", {{10, 10, 0}, {30, 10, 0}, {50, 10, 0}}, PatternKind::Row, {3, 1}},
               {"grid",
                {{10, 10, 0}, {30, 10, 0}, {50, 10, 0}, {10, 40, 0}, {30, 40, 0}, {50, 40, 0}},
                PatternKind::Grid,
                {3, 2}},
               {"ring", Around(50, 30, 20, 6, 6), PatternKind::Ring, {6, 1}},
               {"part of a ring", Around(50, 30, 20, 4, 7), PatternKind::Ring, {4, 1}},
               {"no order", {{10, 10, 0}, {33, 17, 0}, {52, 41, 0}, {80, 12, 0}}, PatternKind::Loose, {4, 1}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const FaceGraph graph(DrilledAt(plate, one.places));
    // The forms come from the same graph that the patterns are looked for in. In a grid the first
    // count is the longer direction here, 3 by 2, and patterns in one direction have 1 as the
    // second count.
    const std::vector<Pattern> patterns = RecognisePatterns(graph, RecogniseForms(graph));
    ASSERT_EQ(patterns.size(), 1u);
    EXPECT_EQ(patterns[0].kind, one.kind);
    EXPECT_EQ(patterns[0].members.size(), one.places.size());
    EXPECT_EQ(patterns[0].counts[0], one.counts[0]);
    EXPECT_EQ(patterns[0].counts[1], one.counts[1]);
  }
}

// Under the steps of some there is more of the bore than above them, under others less.
TEST(Patterns, GoOnAboveALeaningFoot) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [y, z] : {std::pair(0., 0.), {0., -12.}, {120., -17.}, {120., 0.}}) outline.Add(gp_Pnt(0, y, z));
  outline.Close();
  TopoDS_Shape plate = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(60, 0, 0)).Shape();
  for (const double x : {15., 45.})
    for (const double y : {10., 35., 60., 85., 110.})
      for (const auto& [radius, depth] : {std::pair(6.5, 5.), {3.6, 20.}})
        plate = Boolean(BooleanKind::Difference, plate, Cylinder({x, y, -depth}, radius, depth + 1)).shape;
  const FaceGraph graph(plate);
  const std::vector<Pattern> patterns = RecognisePatterns(graph, RecogniseForms(graph));
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0].members.size(), 10u);
}

// Where one end is left out of account, bevelled holes look like the others.
TEST(Patterns, BevelsTellHolesInALeaningPlateApart) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [y, z] : {std::pair(0., 0.), {0., -12.}, {120., -17.}, {120., 0.}}) outline.Add(gp_Pnt(0, y, z));
  outline.Close();
  TopoDS_Shape plate = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(90, 0, 0)).Shape();
  const auto drill = [&](double x, double y) {
    plate = Boolean(BooleanKind::Difference, plate, Cylinder({x, y, -20}, 3, 30)).shape;
  };
  // Four holes around (30, 30) get a cone that widens from 3 at z = -1 to 5 at z = 1. It is 4 wide
  // at the top, so it leaves a bevel of 1.
  for (const auto& [x, y] : {std::pair(30., 20.), {40., 30.}, {30., 40.}, {20., 30.}}) {
    drill(x, y);
    const TopoDS_Shape bevel = BRepPrimAPI_MakeCone(gp_Ax2({x, y, -1}, gp::DZ()), 3, 5, 2).Solid();
    plate = Boolean(BooleanKind::Difference, plate, bevel).shape;
  }
  for (const double y : {20., 35., 50., 65., 80.}) drill(75, y);
  const FaceGraph graph(plate);
  std::vector<size_t> sizes;
  for (const Pattern& pattern : RecognisePatterns(graph, RecogniseForms(graph)))
    sizes.push_back(pattern.members.size());
  std::sort(sizes.begin(), sizes.end());
  // The four bevelled holes and the row of five plain ones have the same radius and lean of the
  // plate. They have to stay two patterns instead of becoming one of nine.
  EXPECT_EQ(sizes, (std::vector<size_t>{4, 5}));
}

TEST(Symmetry, PlanesMirrorTheSolidOntoItself) {
  const TopoDS_Shape plate = Block(100, 60, 10), square = Block(60, 60, 10);
  // The centre is 7.5 below the given height and the radius 8.5, so the ball stands out by 1 over
  // a circle of radius sqrt(8.5 * 8.5 - 7.5 * 7.5) = 4. Added at the top and cut out at the
  // bottom, it gives equal circles, and only the sense of the two tells that z = 20 is no mirror
  // plane.
  const auto ball = [](double z) { return BRepPrimAPI_MakeSphere(gp_Pnt(50, 30, z - 7.5), 8.5).Shape(); };
  const TopoDS_Shape bumped = BRepAlgoAPI_Cut(BRepAlgoAPI_Fuse(Block(100, 60, 40), ball(40)), ball(0));
  // The bores lie 1.25 to both sides of x = 10, the middle of the block, but at z = 10 instead of
  // 15. So the planes across x and y remain, and the one across z is lost.
  const auto bore = [](double x) { return BRepPrimAPI_MakeCylinder(gp_Ax2({x, 0, 10}, gp::DY()), 0.5, 540).Solid(); };
  const TopoDS_Shape bored = BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(Block(20, 540, 30), bore(8.75)), bore(11.25));
  const TopoDS_Wire triangle = BRepBuilderAPI_MakePolygon({0, 0, 0}, {30, 0, 0}, {0, 40, 0}, true);
  // The counts follow from the form. A square plate has two planes along its sides, two along the
  // diagonals and one halfway up. The ring of six has six through the axis and the one halfway up.
  // Flat faces and wires count their own plane too, so even an uneven triangle has 1.
  const struct {
    const char* name;
    TopoDS_Shape body;
    size_t planes;
  } cases[] = {{"block", plate, 3},
               {"hole in the middle line", DrilledAt(plate, {{20, 30, 0}}), 2},
               {"hole anywhere", DrilledAt(plate, {{20, 20, 0}}), 1},
               {"square", square, 5},
               {"cube", Block(10, 10, 10), 9},
               {"ring of six in a round plate", DrilledAt(Cylinder({0, 0, 0}, 40, 10), Around(0, 0, 20, 6, 6)), 7},
               {"a bump on top and an equal dimple below", bumped, 2},
               {"one rounded edge", Filleted(plate, {{100, 0, 5}}, 10), 1},
               {"long thin bores", ToNormalForm(bored).shape, 2},
               {"flat triangle", BRepBuilderAPI_MakeFace(triangle).Face(), 1},
               {"flat square", BRepBuilderAPI_MakeFace(gp_Pln(), 0, 10, 0, 10).Face(), 5},
               {"wire around a triangle", triangle, 1},
               {"uneven angle", BRepBuilderAPI_MakePolygon({0, 0, 0}, {10, 0, 0}, {10, 20, 0}).Wire(), 1},
               {"even angle", BRepBuilderAPI_MakePolygon({0, 0, 0}, {10, 0, 0}, {10, 10, 0}).Wire(), 2}};
  for (const auto& one : cases) EXPECT_EQ(SymmetryPlanes(one.body).size(), one.planes) << one.name;
  // Of all planes through a ball, those that users think of.
  const std::vector<gp_Pln> through = SymmetryPlanes(BRepPrimAPI_MakeSphere(10).Shape());
  ASSERT_GE(through.size(), 3u);
  // The planes through the coordinate axes should come first, beginning with the one across x.
  // IsParallel accepts both senses of the normal, since a mirror plane has no front.
  EXPECT_TRUE(through[0].Axis().Direction().IsParallel(gp::DX(), 1e-9));
}

}  // namespace
