/*
 * Checks the operators that take fillets and chamfers off a body and hand back followers, which
 * remember the sharp edges where the ribbons lay. A body is first registered and described,
 * because the ribbons are picked from the declarative manifolds of its live body. The remover then
 * gets its settings, runs, and is asked for its result body, its followers and what it failed to
 * remove. A run can return 0 and still give no body, so the tests look at both. Expected volumes
 * start from a block of 100 x 60 x 40, which is 240000.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <algorithm>
#include <cmath>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveSpecificRibbonsOpe.h"
#include "ZavfynBodyUtil.h"

namespace {

// Handed to the removers as their operator id; the followers they make have to report the same
// number.
constexpr int Number = 7;

// Holds the scene and the infrastructure that a remover works with, and picks the remover that
// suits the ribbons of a body. The infrastructure and the removers refer to objects of the scene,
// so the scene has to outlive them.
class RibbonRemoval : public testing::Test {
 protected:
  ZavPersistentBody* Described(ZavBody* body) {
    ZavPersistentBody* input = infra.AppendInputBody(body);
    // An EXPECT, because the ASSERT macros return without a value and so cannot stand in a
    // function that returns a pointer. Without the manifolds RibbonsOf would find nothing to
    // remove.
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    return input;
  }
  // All fillets and corners, or all chamfers.
  static ZavListPtrZavDeclarativeManifold RibbonsOf(const ZavPersistentBody* body) {
    ZavListPtrZavDeclarativeManifold all, ribbons;
    body->GetBody()->GetLiveBody()->GetDeclarativeManifolds(all);
    for (ZavDeclarativeManifold* each : all)
      if (each->GetAsBoneFillet() || each->GetAsJointFillet() || each->GetAsBoneChamfer()) ribbons.Append(each);
    return ribbons;
  }
  std::unique_ptr<ZavRiloRemoveSpecificRibbonsOpe> RemoverOf(ZavPersistentBody* body) {
    const ZavListPtrZavDeclarativeManifold ribbons = RibbonsOf(body);
    // The first ribbon, at index 1, decides for the whole list, so a body must not mix fillets and
    // chamfers. An empty list goes to the fillet operator.
    if (ribbons.Size() > 0 && ribbons[1]->GetAsBoneChamfer())
      return ZavCreateRiloRemoveChamferOpe(&scene.factory, &scene.topData, body, ribbons, &infra, Number);
    return ZavCreateRiloRemoveFilletOpe(&scene.factory, &scene.topData, body, ribbons, &infra, Number);
  }
  // Looks up the edges a follower remembers in the given body, normally the sharp result. The list
  // stays empty if none of them is there, which RibbonsThatLeaveNoEdgeAreRemembered relies on.
  ZavListPtrZavEdge EdgesOf(ZavRiloContextualFeatureFollower& follower, ZavPersistentBody* body) {
    ZavListPtrZavEdge edges;
    infra.GetListOfPersistentEdgesRepresentation(follower.GetAsBoneFollower()->GetEdgesToFillet(), body, edges);
    return edges;
  }
  Scene scene;
  // Built from members of the scene, so it has to be declared after it.
  ZavRiloInfra infra{scene.factory, &scene.configuration};
};

}  // namespace

TEST_F(RibbonRemoval, LeavesTheSharpBodyAndRemembersTheEdges) {
  ZavBody* block = scene.Block(100, 60, 40);
  // Its upright edge at x = 100, y = 0 is rounded first, so that the later fillet of 3 along the
  // top runs around that round. Once both are gone, the later ribbon belongs to two sharp edges,
  // at (50, 0, 40) and (100, 30, 40).
  ZavBody* upright = scene.Filleted(block, {{100, 0, 20}}, 10);
  // The slot takes 10 x 60 x 20 = 12000 away and leaves 228000. It parts the top in two and adds
  // two walls and a floor: 6 + 1 + 3 = 10 faces. Both fillets then lie between the same front side
  // and a top of the same height, yet must stay two ribbons.
  ZavBody* slotted = scene.Cut(block, scene.Block({45, -1, 20}, {55, 61, 41}));
  // The hole of radius 10 takes pi * 100 * 40 = 12566.371 away. Its wall counts as two faces, so
  // its rim has two edges and the body 8 faces.
  ZavBody* drilled = scene.Drilled(block, {{50, 30, 10}});
  const struct {
    const char* name;
    ZavBody* body;
    double volume;
    int faces;
    // One inner list for each follower expected, with a point near each edge it has to remember.
    // The corner case lists three although a patch joins its fillets: that patch gets no follower
    // of its own.
    std::vector<std::vector<EdgeAt>> ribbons;
    // True for a ribbon that closes on itself, as around the rim.
    bool loop = false;
  } cases[] = {
      {"one fillet", scene.Filleted(block, {{50, 0, 40}}, 5), 240000, 6, {{{50, 0, 40}}}},
      {"corner",
       scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5),
       240000,
       6,
       {{{50, 0, 40}}, {{0, 30, 40}}, {{0, 0, 20}}}},
      {"a fillet over another one",
       scene.Filleted(upright, {{50, 0, 40}}, 3),
       240000,
       6,
       {{{100, 0, 20}}, {{50, 0, 40}, {100, 30, 40}}}},
      {"two between the same sides",
       scene.Filleted(slotted, {{20, 0, 40}, {80, 0, 40}}, 5),
       228000,
       10,
       {{{20, 0, 40}}, {{80, 0, 40}}}},
      {"rim", scene.Filleted(drilled, {{40, 30, 40}}, 2), 227433.629, 8, {{{50, 20, 40}, {50, 40, 40}}}, true},
      {"chamfer", scene.Chamfered(block, {{50, 0, 40}}, 5), 240000, 6, {{{50, 0, 40}}}},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const auto remover = RemoverOf(Described(each.body));
    ASSERT_EQ(remover->Run(), 0);
    ZavPersistentBody* result = remover->GetResultPersistentBody();
    ASSERT_TRUE(result);
    EXPECT_TRUE(IsSolid(result->GetBody(), each.volume, each.faces, 0.001));
    const ZavRiloFeatureFollowers followers = remover->TakeFeatureFollowers();
    ASSERT_EQ(followers.size(), each.ribbons.size());
    for (const auto& ribbon : each.ribbons) {
      ZavListPtrZavEdge edges;
      // Looked up in the result, since the sharp edges do not exist in the input.
      for (const EdgeAt& at : ribbon) edges.Append(EdgeNear(result->GetBody(), {at.x, at.y, at.z}));
      // The order of the followers and of their edges is left open. As the numbers agree and the
      // expected sets differ, finding each set once is enough.
      EXPECT_TRUE(std::any_of(followers.begin(), followers.end(),
                              [&](const auto& follower) { return EdgesOf(*follower, result).IsSameSet(edges); }));
    }
    for (const auto& follower : followers) {
      EXPECT_EQ(follower->GetNumOperatorIdForFollowers(), Number);
      EXPECT_EQ(follower->GetAsBoneFollower()->HasFullScar(), each.loop);
    }
  }
}

TEST_F(RibbonRemoval, KeepsAFeatureOfSeveralRibbonsTogetherForWhoAsks) {
  ZavBody* ring = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}}, 5);
  // Set before the body is described and the remover is made. With it the four connected fillets
  // around the top share one follower, while the corner case above, without it, gets one for each
  // ribbon.
  infra.SetMorvanexMode(true);
  const auto remover = RemoverOf(Described(scene.Filleted(ring, {{50, 0, 0}}, 3)));
  ASSERT_EQ(remover->Run(), 0);
  const ZavRiloFeatureFollowers followers = remover->TakeFeatureFollowers();
  ASSERT_EQ(followers.size(), 2u);
  const int edges[] = {EdgesOf(*followers[0], remover->GetResultPersistentBody()).Size(),
                       EdgesOf(*followers[1], remover->GetResultPersistentBody()).Size()};
  // A sum of 5 with a maximum of 4 leaves 4 and 1, whichever follower comes first: the ring around
  // the top and the single edge below.
  EXPECT_EQ(edges[0] + edges[1], 5);
  EXPECT_EQ(std::max(edges[0], edges[1]), 4);
}

TEST_F(RibbonRemoval, OnlyTellsWhatWouldGo) {
  ZavPersistentBody* input = Described(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5));
  const auto remover = RemoverOf(input);
  // A simulated run succeeds but makes neither body nor followers; it just collects the faces that
  // would go.
  remover->SetSimulationMode(true);
  ASSERT_EQ(remover->Run(), 0);
  EXPECT_EQ(remover->GetResultPersistentBody(), nullptr);
  EXPECT_TRUE(remover->TakeFeatureFollowers().empty());
  ZavListPtrZavFace faces;
  remover->GetAllFacesToRemove(faces);
  // The middle of a fillet of radius 5 lies 5 - 5 / sqrt(2) = 1.46 from both sides, so (50, 1.5,
  // 38.5) is near enough to find it.
  EXPECT_EQ(faces, ZavListPtrZavFace{FaceAt(input->GetBody(), {50, 1.5, 38.5})});
}

// Its sharp corner runs through the outer round: fine as long as the inner one comes back.
TEST_F(RibbonRemoval, TheInnerRoundOfAThinWallGoesForNowOnly) {
  ZavBody* outer = scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, 10);
  // Both rounds have their axis at x = y = 10, with radii 10 and 8. The sharp inner corner at (2,
  // 2) would be 8 * sqrt(2) = 11.3 from that axis, beyond the outer round.
  ZavBody* inner = scene.Filleted(scene.Block({2, 2, 2}, {98, 58, 38}), {{2, 2, 20}}, 8);
  ZavPersistentBody* input = Described(scene.Cut(outer, inner));
  const ZavLiveBody* live = input->GetBody()->GetLiveBody();
  // The inner round alone is handed over, not what RibbonsOf finds, because the outer one has to
  // stay. Its middle lies at 10 - 8 / sqrt(2) = 4.34.
  const ZavListPtrZavDeclarativeManifold round{live->GetDeclarativeManifold(FaceAt(input->GetBody(), {4.3, 4.3, 20}))};
  for (const bool comesBack : {true, false}) {
    const auto remover = ZavCreateRiloRemoveFilletOpe(&scene.factory, &scene.topData, input, round, &infra, Number);
    // Followers announce that the ribbon will come back. Without them the run still returns 0 but
    // gives no body.
    remover->SetFollowersCreation(comesBack);
    ASSERT_EQ(remover->Run(), 0);
    EXPECT_EQ(remover->GetResultPersistentBody() != nullptr, comesBack);
    EXPECT_EQ(remover->TakeFeatureFollowers().size(), comesBack ? 1u : 0u);
  }
}

TEST_F(RibbonRemoval, WhatASkinEndsWithIsCutOut) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  ZavListPtrZavFace faces;
  round->GetAllFaces(faces);
  // Without the front side the fillet strip ends at a free border, and 6 of the 7 faces are left.
  faces.Remove(FaceAt(round, {50, 0, 20}));
  ZavPersistentBody* input = Described(ZavfynBodyUtil::CreateBodyByExtract(faces, round));
  ZavLiveBody* live = input->GetBody()->GetLiveBody();
  ZavCellManifold* strip = live->GetCellManifold(FaceAt(input->GetBody(), {50, 1.5, 38.5}));
  // The strip's description with two supports makes way for one that names the top alone, as the
  // front side is missing.
  live->RemoveDeclarativeManifold(strip->GetDeclarativeManifold());
  ZavBoneFillet::Definition onTopAlone;
  onTopAlone.firstSupports.Append(live->GetCellManifold(FaceAt(input->GetBody(), {50, 30, 40})));
  onTopAlone.radius = 5;
  live->AddDeclarativeManifold(
      std::make_shared<ZavBoneFillet>(&scene.factory, 0, ZavListPtrZavCellManifold{strip}, onTopAlone));
  const auto remover = RemoverOf(input);
  ASSERT_EQ(remover->Run(), 0);
  ASSERT_TRUE(remover->GetResultPersistentBody());
  EXPECT_EQ(FaceCount(remover->GetResultPersistentBody()->GetBody()), 5);
  // The quarter cylinder of radius 5 and length 100 is all that goes. The top keeps its border
  // where the strip began and is not extended.
  EXPECT_NEAR(Area(remover->GetResultPersistentBody()->GetBody()), Area(input->GetBody()) - M_PI * 5 / 2 * 100, 0.001);
  EXPECT_TRUE(remover->TakeFeatureFollowers().empty()) << "nothing is left to put it on";
}

// A plate whose side leans by 45 degrees and runs into the back in an inner round and an outer one. Its foot is at x.
static TopoDS_Shape PlateWithTwoRoundsInARow(double x) {
  // The point at an angle on a circle around a centre, counted in degrees from the x direction
  // towards y.
  const auto on = [](const gp_Pnt& centre, double radius, double degrees) {
    return gp_Pnt(centre.XYZ() + radius * gp_XYZ(std::cos(degrees * M_PI / 180), std::sin(degrees * M_PI / 180), 0));
  };
  // The centres are 25 = 20 + 5 apart, so the two arcs touch from outside, at 150 degrees of the
  // outer one. They pass into each other without an edge to see.
  const gp_Pnt outer(60, 30, 0), inner = on(outer, 25, 150);
  const gp_Pnt foot(x, 0, 0), right(100, 0, 0), corner(100, 50, 0), back = on(outer, 20, 90), side = on(inner, 5, -45);
  BRepBuilderAPI_MakeWire outline;
  // The edges follow one another around the outline, because the wire maker takes an edge only if
  // it connects to what is there.
  for (const auto& [from, to] : {std::pair(foot, right), {right, corner}, {corner, back}})
    outline.Add(BRepBuilderAPI_MakeEdge(from, to));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(back, on(outer, 20, 120), on(outer, 20, 150)).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(on(outer, 20, 150), on(inner, 5, -40), side).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(side, foot));
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 10)).Shape();
}

TEST_F(RibbonRemoval, RibbonsThatLeaveNoEdgeAreRemembered) {
  // Puts the foot where the line at 45 degrees touches the inner round. That round ends at about
  // (41.88, 38.96), so the foot is at 41.88 - 38.96 = 2.92. Elsewhere the side would meet the
  // round at an angle.
  const double foot = 17.5 - 25 * std::sqrt(0.75) + std::sqrt(50.);
  const auto remover = RemoverOf(Described(ZavBodyOf(scene.factory, PlateWithTwoRoundsInARow(foot))));
  ASSERT_EQ(remover->Run(), 0);
  ZavPersistentBody* bared = remover->GetResultPersistentBody();
  ASSERT_TRUE(bared);
  // The bare outline is a trapezoid 50 deep, with sides 100 - foot and 50 - foot. Its area is 50 *
  // (75 - foot), and the plate is 10 high.
  EXPECT_TRUE(IsSolid(bared->GetBody(), 500 * (75 - foot), 6));
  const auto followers = remover->TakeFeatureFollowers();
  EXPECT_EQ(followers.size(), 2u) << "else nobody would miss them";
  for (const auto& follower : followers) EXPECT_TRUE(EdgesOf(*follower, bared).IsEmpty());
}

// Nothing could put a ribbon back that stops in the middle of an edge.
TEST_F(RibbonRemoval, ARibbonThatStopsMidwayGoesForGoodOrNotAtAll) {
  ZavBody* half = scene.Chamfered(scene.Block({0, 0, 0}, {50, 60, 40}), {{25, 0, 40}}, 5);
  // The second chamfer runs along the whole back edge and can be removed in each case that gives a
  // body. The first one ends at x = 50, where the sharp half begins.
  ZavBody* body = scene.Chamfered(scene.Joined(half, scene.Block({50, 0, 0}, {100, 60, 40})), {{50, 60, 40}}, 5);
  ZavPersistentBody* input = Described(body);
  const ZavListPtrZavManifold midway{body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, {25, 2.5, 37.5}))};
  const struct {
    bool partial, followers;
    double volume;  // 0: no body
    ZavListPtrZavManifold failed;
  } cases[] = {{false, true, 0, midway}, {true, true, 239375, midway}, {false, false, 240000, {}}};
  for (const auto& each : cases) {
    const auto remover = RemoverOf(input);
    remover->SetPartialRemoveAllowed(each.partial);
    remover->SetFollowersCreation(each.followers);
    ASSERT_EQ(remover->Run(), 0);
    ZavPersistentBody* result = remover->GetResultPersistentBody();
    EXPECT_NEAR(result ? Volume(result->GetBody()) : 0, each.volume, 0.001);
    EXPECT_EQ(remover->TakeFeatureFollowers().size(), each.partial ? 1u : 0u);
    ZavListPtrZavManifold failed;
    remover->GetListOfManifoldsFailedToRemove(failed);
    EXPECT_EQ(failed, each.failed);
  }
}
