// What operators ask of fillets and chamfers before they take them off and when they put them back.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopoDS_Wire.hxx>

#include "BlendKernel.h"
#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavHVertex.h"
#include "ZavJexSpecInfra.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavManifoldRibbonPropagationOpe.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletOrderUtilities.h"
#include "ZavRiloFilletUtilities.h"

namespace {

// Rounds edges of simple solids, has the result recognised and asks what operators need to know
// about the ribbons: which come off with a face, where they run and end, and which radii they have
// or should get. InTheWayOf runs the propagation for one face and sums up its answer as radii, so
// that tests can tell ribbons apart by giving them different ones. Points such as 50, 1, 39 lie
// close to a round and just inside the sharp edge it replaced.
class Ribbons : public testing::Test {
 protected:
  // Radii of the fillets that must come off before the face can move, and how many corners with them.
  std::multiset<double> InTheWayOf(const ZavBody* body, const ZavMathPoint& at, int* corners = nullptr,
                                   const ZavListPtrZavFace& restrictions = {}) {
    const std::unique_ptr<ZavManifoldRibbonPropagationOpe> op(ZavCreateManifoldRibbonPropagationOpe(
        &scene.factory, &scene.topData, const_cast<ZavBody*>(body), {FaceAt(body, at)}));
    op->SetUserRestrictionFaces(restrictions);
    // A failure is noted but doesn't stop here, as the ASSERT macros can't be used in a function
    // that returns a value.
    EXPECT_EQ(op->Run(), 0);
    ZavListPtrZavDeclarativeManifold features;
    op->GetManifoldsToRemove(features);
    ZavListPtrZavBoneFillet bones;
    ZavRiloFilletUtilities::GetBoneFillets(features, bones);
    // Whatever is not the bone of a fillet counts as a corner, so the bodies in these tests should
    // carry no other features that could come off.
    if (corners) *corners = features.Size() - bones.Size();
    std::multiset<double> radii;
    // Rounding to three decimals lets the radii be compared exactly with literals such as 0.8. A
    // multiset keeps equal radii apart.
    for (const ZavBoneFillet* bone : bones) radii.insert(std::round(bone->GetRadius() * 1000) / 1000);
    return radii;
  }

  RecognisedScene scene;
};

TEST_F(Ribbons, WhatRestsOnAFaceComesOffWithWhatRunsOverIt) {
  // The order of the fillets matters: 3 is laid over the end of 5, so taking 5 off takes 3 with
  // it, but not the other way round.
  ZavBody* five = scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5);
  const ZavBody* body =
      scene.Recognised(scene.Filleted(scene.Filleted(five, {EdgeAt{100, 30, 40}}, 3), {EdgeAt{0, 60, 20}}, 2));
  using Radii = std::multiset<double>;
  EXPECT_EQ(InTheWayOf(body, {50, 0, 20}), (Radii{3, 5}));
  EXPECT_EQ(InTheWayOf(body, {100, 30, 20}), (Radii{3}));
  // The ribbon of radius 2 merely ends on the bottom, which doesn't hold it. In the same way 5
  // ends at the side x 0, where only 2 is in the way.
  EXPECT_EQ(InTheWayOf(body, {50, 30, 0}), (Radii{}));
  EXPECT_EQ(InTheWayOf(body, {0, 30, 20}), (Radii{2}));
}

// The round at the foot of a wall ends at a rib, partly on the round along the edge of that.
TEST_F(Ribbons, RoundsOfInnerCornersLeaveThoseOfOuterEdgesOn) {
  const ZavBody* step = scene.Joined(scene.Block(60, 40, 10), scene.Block({0, 30, 10}, {60, 40, 30}));
  // The rib stands out by 1.3, from y 28.7 to 30. Its rounds of 0.8 reach y 29.5 and those at the
  // foot start at 29, so they overlap by 0.5.
  ZavBody* ribbed = scene.Joined(step, scene.Block({25, 28.7, 10}, {35, 30, 30}));
  ZavBody* foot = scene.Filleted(ribbed, {EdgeAt{12, 30, 10}, EdgeAt{48, 30, 10}}, 1);
  const ZavBody* body = scene.Recognised(scene.Filleted(foot, {EdgeAt{25, 28.7, 20}, EdgeAt{35, 28.7, 20}}, 0.8));
  // The rib cuts the foot in two, hence 1 twice. The rounds of the rib end on the floor too but
  // stay on.
  EXPECT_EQ(InTheWayOf(body, {30, 10, 10}), (std::multiset<double>{1, 1}));
  EXPECT_EQ(InTheWayOf(body, {30, 28.7, 20}), (std::multiset<double>{0.8, 0.8}));
}

// Those along the rim of the wall end on those of a boss that stands over it.
TEST_F(Ribbons, RoundsOfABossLeaveThoseOfTheWallBehindItOn) {
  const ZavBody* wall = scene.Joined(scene.Block({0, 30, 0}, {60, 40, 30}), scene.Block({25, 25, 0}, {35, 40, 30.3}));
  // The boss rises only 0.3 over the wall. Its rounds of 0.8 reach down to z 29.5, into the height
  // from 29 to 30 that the rounds of the rim take up.
  ZavBody* rim = scene.Filleted(wall, {EdgeAt{12, 30, 30}, EdgeAt{48, 30, 30}}, 1);
  const ZavBody* body = scene.Recognised(scene.Filleted(rim, {EdgeAt{25, 32, 30.3}, EdgeAt{35, 32, 30.3}}, 0.8));
  EXPECT_EQ(InTheWayOf(body, {30, 30, 30.3}), (std::multiset<double>{0.8, 0.8}));
  // The boss also splits the top of the wall, so only the rim on the side of x 10 comes off.
  EXPECT_EQ(InTheWayOf(body, {10, 35, 30}), (std::multiset<double>{1}));
}

TEST_F(Ribbons, ACornerComesOffAsAWhole) {
  const ZavBody* body = scene.Recognised(
      scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{100, 30, 40}, EdgeAt{100, 0, 20}}, 5));
  int corners = 0;
  // Only two of the three ribbons rest on the top. The upright one comes off because it shares the
  // corner with them.
  EXPECT_EQ(InTheWayOf(body, {50, 30, 40}, &corners), (std::multiset<double>{5, 5, 5}));
  EXPECT_EQ(corners, 1);
  // A user may forbid a ribbon; what would have come with it stays.
  EXPECT_EQ(InTheWayOf(body, {50, 30, 40}, &corners,
                       {scene.FilletAt(body, {99, 1, 20})->GetCellManifolds()[1]->GetCells()[1]->GetAsFace()}),
            (std::multiset<double>{5, 5}));
}

TEST_F(Ribbons, TracksAndEndsOfARibbon) {
  const ZavBody* body = scene.Recognised(
      scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}, EdgeAt{100, 30, 40}, EdgeAt{100, 0, 20}}, 5));
  const ZavBoneFillet* bone = scene.FilletAt(body, {50, 1, 39});
  ASSERT_NE(bone, nullptr);
  ZavListPtrZavEdge first, second;
  ZavRiloBoneUtilities::GetBoneTracks(bone, first, second);
  // One track on each side of the ribbon.
  ASSERT_EQ(first.Size() + second.Size(), 2);
  // The edge is 100 long, but the last 5 belong to the corner at x 100.
  EXPECT_NEAR(ZavRiloBoneUtilities::ComputeLength(bone), 95, 1e-6);
  ZavListPtrZavJointFillet one, other;
  ZavRiloFilletUtilities::GetJoints(bone, body->GetLiveBody(), one, other);
  // Which end comes first depends on the direction of the bone, so the test only asks for one
  // joint in all, with nothing at the other end.
  EXPECT_EQ(one.Size() + other.Size(), 1);
  EXPECT_TRUE(one.IsEmpty() || other.IsEmpty());
  ZavListPtrZavCellManifold relimiting;
  EXPECT_EQ(ZavRiloFilletUtilities::GetFilletBoneRelimitingCellManifolds(body->GetLiveBody(), bone, relimiting), S_OK);
  // At its free end the ribbon is limited by the side at x 0.
  EXPECT_TRUE(relimiting.Contains(body->GetLiveBody()->GetCellManifold(FaceAt(body, {0, 30, 20}))));
}

TEST_F(Ribbons, AnEditAsksForAnotherRadius) {
  const ZavBody* body = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  ZavBoneFillet* bone = scene.FilletAt(body, {50, 1, 39});
  const auto radius =
      SharedPtr<ZavManifoldValue>::Take(new ZavManifoldValue(ZavManifoldParameter::FilletRadius, bone, 5.0));
  EXPECT_EQ(radius->SetValue(8), S_OK);
  // A value that is no number is refused and leaves the 8 in place, as the target radius below
  // shows.
  EXPECT_EQ(radius->SetValue(std::nan("")), E_FAIL);
  ZavJexSpecInfra wanted;
  wanted.AppendParameter(7, radius.get());
  EXPECT_EQ(ZavRiloFilletUtilities::GetTargetRadius(bone, 7, &wanted), 8);
  // Without a value under the given number, the answer is the radius that the fillet has now.
  EXPECT_NEAR(ZavRiloFilletUtilities::GetTargetRadius(bone, 6, &wanted), 5, 1e-6);
  // Switched off after it was appended: the 5 below is right only if the infrastructure refers to
  // this parameter and not to a copy.
  radius->SetActive(false);
  EXPECT_NEAR(ZavRiloFilletUtilities::GetTargetRadius(bone, 7, &wanted), 5, 1e-6);
}

// Places along a ribbon are found again on any chain of edges that follows it, whichever end that starts from.
TEST_F(Ribbons, PlacesAlongAFillet) {
  const ZavBody* body = scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  const ZavLiveBody* live = body->GetLiveBody();
  const ZavBoneFillet* bone = scene.FilletAt(body, {50, 1, 39});
  ZavListPtrZavCellManifold first, second;
  bone->GetSupports(first, second);
  // The places refer to the supports of the fillet rather than to an edge, so they can be solved
  // on any chain along it.
  const auto along = ZavRiloFilletUtilities::CreateHEdge(live, first, second, {});
  ASSERT_TRUE(along);
  ZavListPtrZavEdge tracks[2];
  ZavRiloBoneUtilities::GetBoneTracks(bone, tracks[0], tracks[1]);
  // A quarter of the length could mean x 25 or x 75; the position set next agrees with 75. It lies
  // on the former sharp edge, 5 away from either track.
  const auto quarter = ZavRiloFilletUtilities::CreateRatioHVertex(live, along.get(), 0.25, 1);
  quarter->SetPosition({75, 0, 40});
  const auto tenth = ZavRiloFilletUtilities::CreateDistanceHVertex(live, along.get(), 10, -1);
  tenth->SetPosition({10, 0, 40});
  for (const ZavListPtrZavEdge& track : tracks) {
    ZavCell* cell = nullptr;
    double ratio = 0;
    ASSERT_EQ(ZavRiloFilletUtilities::SolveHVertexOnEdges(quarter.get(), body, track, cell, ratio), S_OK);
    // Ratios run with the track, whose direction isn't fixed. From the low end x 75 is 0.75, from
    // the other 0.25; likewise 10 of 100 is 0.1 or 0.9.
    const bool fromLowX = track[1]->GetStartVertex()->GetPoint().GetX() < 50;
    EXPECT_NEAR(ratio, fromLowX ? 0.75 : 0.25, 1e-6);
    ASSERT_EQ(ZavRiloFilletUtilities::SolveHVertexOnEdges(tenth.get(), body, track, cell, ratio), S_OK);
    EXPECT_NEAR(ratio, fromLowX ? 0.1 : 0.9, 1e-6);
  }
  // Starts at -1 so that a call that leaves it alone can't pass for the 0 expected.
  int situation = -1;
  EXPECT_EQ(ZavRiloFilletUtilities::CheckBoundingStatus(live, quarter.get(), bone, situation), S_OK);
  EXPECT_EQ(situation, 0);
}

TEST_F(Ribbons, AVaryingRadiusIsFoundAgainWhereItWas) {
  ZavBody* plain = scene.Block(100, 60, 40);
  // The chamfer cuts the edge at x 70, where the ribbon now meets a slanted face.
  ZavBody* slanted = scene.Chamfered(plain, {EdgeAt{100, 0, 20}}, 30);
  // The side turns by only 3 in 20 at x 80, about 8.5 degrees. The constructor takes four points
  // and leaves the outline open, so the fifth is added and then closed.
  BRepBuilderAPI_MakePolygon corners({0, 0, 0}, {80, 0, 0}, {100, 3, 0}, {100, 60, 0});
  corners.Add({0, 60, 0});
  corners.Close();
  const TopoDS_Face bottom = BRepBuilderAPI_MakeFace(corners.Wire());
  ZavBody* bent = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(bottom, gp_Vec(0, 0, 40)));
  // Beside a slanted end, too, and before a flat bend, over which the fillet runs on.
  for (ZavBody* block : {plain, slanted, bent}) {
    SCOPED_TRACE(FaceCount(block));
    const ZavEdge* edge = EdgeNear(block, {40, 0, 40});
    // The radius goes from 3 at the start of the edge to 6 at its end, whichever way the edge
    // runs; the check below therefore compares with the start vertex, not with an x.
    const KernelResult varying = Fillet(ZavShapeOf(*block), {{{ZavEdgeOf(*edge)}, 0, {{0, 3}, {1, 6}}}});
    const ZavBody* body = scene.Recognised(ZavBodyOf(scene.factory, varying.shape));
    const ZavBoneFillet* bone = scene.FilletAt(body, {40, 1, 39});
    ASSERT_NE(bone, nullptr);
    EXPECT_FALSE(bone->IsConstant());
    const auto radii = ZavRiloFilletUtilities::GetLocalRadii(bone);
    ASSERT_GE(radii.size(), 2u);
    // On the sharp edge of the block, each radius stands at the end that it was given for.
    for (const auto& local : {radii.front(), radii.back()}) {
      ZavCell* end = nullptr;
      double ratio = -1;
      ASSERT_EQ(ZavRiloFilletUtilities::SolveHVertexOnEdges(local->GetLocation(), block, {EdgeNear(block, {40, 0, 40})},
                                                            end, ratio),
                S_OK);
      // A location somewhere within the edge would yield the edge itself, so a vertex proves that
      // the end was met exactly.
      ASSERT_NE(end->GetAsVertex(), nullptr);
      EXPECT_NEAR(local->GetRadius(), edge->GetStartVertex() == end ? 3 : 6, 0.01);
    }
  }
}

TEST_F(Ribbons, RadiiChangeAlongOneAsAlongAnother) {
  const auto varying = [&](double from, double to) {
    const ZavBody* block = scene.Block(100, 60, 40);
    const ZavEdge* edge = EdgeNear(block, {50, 0, 40});
    return scene.Recognised(
        ZavBodyOf(scene.factory, Fillet(ZavShapeOf(*block), {{{ZavEdgeOf(*edge)}, 0, {{0, from}, {1, to}}}}).shape));
  };
  const ZavBoneFillet* bone = scene.FilletAt(varying(3, 6), {50, 1, 39});
  ASSERT_NE(bone, nullptr);
  for (const auto& [from, to, isSame] :
       {std::tuple(3., 6., true), {3.01, 6.01, true}, {6., 3., true}, {3., 5.8, false}}) {
    // Radii 0.01 off still count as the same and 0.2 off don't. From 6 to 3 is the same as from 3
    // to 6, as only the direction differs.
    const ZavBody* other = varying(from, to);
    EXPECT_EQ(ZavRiloFilletUtilities::HasRadiiOf({FaceAt(other, {50, 1, 39})}, *other, *bone), isSame) << from << to;
  }
}

}  // namespace

// The round at the foot of a post whose sides lean unequally reaches up to other heights there, so that what leads it
// round an upright edge also touches one of the sides.
TEST_F(Ribbons, SmallFreeFormsLeadThemRoundSharpEdges) {
  const auto outline = [](double x, double y, double z) {
    BRepBuilderAPI_MakePolygon corners({-x, -y, z}, {x, -y, z}, {x, y, z}, {-x, y, z}, true);
    return corners.Wire();
  };
  // A closed solid with flat, ruled sides. Over a height of 27 they lean in by 18 along x and by
  // 8.5 along y, the inequality that this test needs.
  BRepOffsetAPI_ThruSections post(true, true);
  post.AddWire(outline(29, 16, 0)), post.AddWire(outline(11, 7.5, 27));
  const ZavBody* solid = scene.Joined(scene.Block({-35, -21, -5}, {35, 21, 0}), ZavBodyOf(scene.factory, post.Shape()));
  // A round of radius r touches a side at height r x (1 - sine of its lean): 2 x (1 - 0.555) =
  // 0.89 on the sides at x, 2 x (1 - 0.300) = 1.40 on those at y.
  const ZavBody* body = scene.Recognised(
      scene.Filleted(solid, {EdgeAt{0, -16, 0}, EdgeAt{29, 0, 0}, EdgeAt{0, 16, 0}, EdgeAt{-29, 0, 0}}, 2));
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  // One face is expected at each of the four upright edges. The long rounds between them must not
  // count.
  EXPECT_EQ(
      std::count_if(faces.begin(), faces.end(),
                    [&](ZavFace* face) { return ZavRiloBoneUtilities::LeadsRibbonsOn(*body->GetLiveBody(), face); }),
      4);
}
