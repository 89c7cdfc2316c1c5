/*
 * Takes fillets, chamfers and hole patterns off a body, edits the body, and checks that the redo
 * builds them again as if they had been made on the edited shape. Bared describes the body and
 * leaves followers waiting under Number in infra, an edit follows, and Redone needs both those
 * followers and the input that Bared stored. Wishes for other values go into the spec parameters
 * of infra while the fillets are still on. Later tests also write the redo to a stream and run
 * what is loaded from it, try older configurations, and interrupt a run.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <numbers>

#include "RedoTest.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavExtHoxReplay.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavJexSpecInfra.h"
#include "ZavManifoldLocalRadius.h"
#include "ZavMathStream.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloRedoFeatureOpe.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"

namespace {

constexpr double Pi = std::numbers::pi;

class FeatureRedo : public RedoTest {
 protected:
  // Takes the features around a face off; they wait for the redo.
  using Wish = std::function<void(ZavBoneFillet*)>;  // sees every fillet before they come off
  // Followers of an earlier call are dropped first, so a test can call this in a loop. If nothing
  // comes off, the test is marked as failed and input is returned, which lets the callers go on
  // without a null check.
  ZavPersistentBody* Bared(ZavBody* body, const ZavMathPoint& at, const Wish& wish = {}) {
    infra.CleanFollowersForOperator(Number);
    input = Described(body);
    ZavListPtrZavDeclarativeManifold features;
    if (wish) body->GetLiveBody()->GetDeclarativeManifolds(features);
    // A wish has to see the fillets before Off, since its parameters refer to these very objects.
    // Without a wish the list stays empty and the loop does nothing.
    for (ZavDeclarativeManifold* feature : features)
      if (ZavBoneFillet* fillet = feature->GetAsBoneFillet()) wish(fillet);
    ZavPersistentBody* bared = Off({FaceAt(body, at)});
    if (!bared) ADD_FAILURE() << "the features don't come off";
    return bared ? bared : input;
  }
  // The same point picks the face whose features come off and the face that moves. Where these
  // differ, call Bared and RedoTest::Moved separately.
  ZavPersistentBody* Moved(ZavBody* body, const ZavMathPoint& at, const ZavMathVector& move, const Wish& wish = {}) {
    return RedoTest::Moved(Bared(body, at, wish), at, move);
  }
  // The record is taken before the redo runs, while the followers are still waiting, and the
  // result is then held against it.
  ZavPersistentBody* Redone(ZavPersistentBody* edited, int number = Number) {
    const std::string record = RecordOfRedo(edited, number);
    ZavPersistentBody* result = infra.RedoFeature(edited, number, {input});
    ExpectFromRecord(record, result);
    return result;
  }
  // The edge nearest to a point, with radii at shares of its length from its left end.
  ZavBody* Varying(ZavBody* body, const ZavMathPoint& at, const std::vector<std::pair<double, double>>& radii) {
    ZavEdge* edge = EdgeNear(body, at);
    // Shares count from the left, but the edge may run either way. On an edge that runs from right
    // to left, a share of 0.25 becomes a ratio of 0.75.
    const bool forwards = edge->GetStartVertex()->GetPoint().GetX() < edge->GetEndVertex()->GetPoint().GetX();
    std::vector<ZavDynFilletRadius> given;
    ZavListPtrZavDynFilletRadius list;
    for (const auto& [share, radius] : radii) {
      given.emplace_back(radius, edge);
      given.back().SetRatio(forwards ? share : 1 - share);
    }
    // The list keeps pointers into the vector, so it is filled only after the vector has stopped
    // growing. Appending in the first loop would leave dangling pointers whenever the vector
    // reallocates.
    for (ZavDynFilletRadius& each : given) list.Append(&each);
    const ZavTopData data(&scene.configuration);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, &data, body);
    op->Append({{edge}, list});
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  // One radius for each fillet feature; chamfers and other features are passed over.
  static std::vector<double> RadiiOf(const ZavPersistentBody* body) {
    std::vector<double> radii;
    ZavListPtrZavDeclarativeManifold features;
    body->GetBody()->GetLiveBody()->GetDeclarativeManifolds(features);
    for (ZavDeclarativeManifold* feature : features)
      if (const ZavBoneFillet* fillet = feature->GetAsBoneFillet()) radii.push_back(fillet->GetRadius());
    return radii;
  }
};

}  // namespace

// Each result is the solid that one gets by building the larger block and its ribbons in the same order.
TEST_F(FeatureRedo, FeaturesComeBackInTheOrderTheyWereBuiltIn) {
  // The back stays at y = 60 and the bottom at z = 0, so y = -10 or z = 50 gives the block as the
  // edits below leave it.
  const auto block = [&](double y, double z) { return scene.Block({0, y, 0}, {100, 60, z}); };
  const struct {
    const char* name;
    std::function<ZavBody*(double y, double z)> build;  // with its front at y and its top at z
  } cases[] = {
      {"a fillet",
       [&](double y, double z) {
         return scene.Filleted(block(y, z), {{100, y, 20}}, 5);
       }},
      {"a chain over an earlier fillet",
       [&](double y, double z) {
         // The upright edge is rounded first, so the top edge runs smoothly around it. Picking its
         // front part takes the whole chain: front, arc and right side.
         return scene.Filleted(scene.Filleted(block(y, z), {{100, y, 20}}, 10), {{50, y, z}}, 3);
       }},
      {"a corner",
       [&](double y, double z) {
         return scene.Filleted(block(y, z), {{50, y, z}, {0, 30, z}, {0, y, 20}}, 5);
       }},
      {"a chamfer",
       [&](double y, double z) {
         return scene.Chamfered(block(y, z), {{50, y, z}}, 5);
       }},
      {"a chain over an earlier chamfer",
       [&](double y, double z) {
         return scene.Chamfered(scene.Chamfered(block(y, z), {{100, y, 20}}, 8), {{50, y, z}}, 3);
       }},
      {"a fillet beside a chamfer",
       [&](double y, double z) {
         return scene.Filleted(scene.Chamfered(block(y, z), {{50, y, z}}, 5), {{50, 60, z}}, 4);
       }},
      {"a chamfer, then fillets across its ends",
       [&](double y, double z) {
         return scene.Filleted(scene.Chamfered(block(y, z), {{50, y, z}}, 5), {{100, y, 20}, {0, y, 20}}, 6);
       }},
      {"chamfers all around, then fillets across their corners",
       [&](double y, double z) {
         return scene.Filleted(scene.Chamfered(block(y, z), {{50, y, z}, {50, 60, z}, {0, 30, z}, {100, 30, z}}, 2),
                               {{100, y, 20}, {0, y, 20}}, 6);
       }},
      {"chamfers on every edge",
       [&](double y, double z) {
         return scene.Chamfered(block(y, z),
                                {{50, y, 0},
                                 {50, 60, 0},
                                 {50, y, z},
                                 {50, 60, z},
                                 {0, 30, 0},
                                 {0, 30, z},
                                 {100, 30, 0},
                                 {100, 30, z},
                                 {0, y, 20},
                                 {0, 60, 20},
                                 {100, y, 20},
                                 {100, 60, 20}},
                                3);
       }},
      {"a larger fillet that ran on over a smaller one",
       [&](double y, double z) {
         return scene.Filleted(scene.Filleted(block(y, z), {{0, 30, z}}, 3), {{0, y, 20}}, 8);
       }},
      {"chamfers as long as the radius that they run over",
       [&](double y, double z) {
         // Moving an arc of radius 5 inwards by 5 leaves radius 0, so the chamfer around the
         // corner ends in a point on the top.
         return scene.Chamfered(scene.Filleted(block(y, z), {{100, y, 20}}, 5), {{50, y, z}, {100, 30, z}}, 5);
       }},
      {"small chamfers over a large one",
       [&](double y, double z) {
         return scene.Chamfered(scene.Chamfered(block(y, z), {{100, y, 20}}, 4), {{50, y, z}, {100, 30, z}}, 1);
       }},
      {"small chamfers around a large one",
       [&](double y, double z) {
         // The first chamfer cuts the corner from (92, y) to (100, y + 8). The middle pick, (96, y
         // + 4), is the midpoint of the short top edge that this leaves.
         return scene.Chamfered(scene.Chamfered(block(y, z), {{100, y, 20}}, 8),
                                {{50, y, z}, {96, y + 4, z}, {100, 30, z}}, 3);
       }},
      {"large chamfers over a small one",
       [&](double y, double z) {
         return scene.Chamfered(scene.Chamfered(block(y, z), {{50, y, z}}, 1), {{100, y, 20}, {100, 30, z}}, 4);
       }},
      {"chamfers between fillets of one size",
       [&](double y, double z) {
         ZavBody* round = scene.Filleted(block(y, z), {{100, y, 20}}, 3);
         return scene.Filleted(scene.Chamfered(round, {{50, y, 0}, {50, y, z}}, 2), {{0, 30, z}}, 3);
       }},
      {"large fillets that ran on over small ones",
       [&](double y, double z) {
         ZavBody* round = scene.Filleted(block(y, z), {{50, 60, z}, {0, 30, 0}}, 1);
         return scene.Filleted(round, {{50, y, 0}, {100, 30, 0}, {100, y, 20}, {0, 30, z}}, 5);
       }},
      {"chamfers of one size in two steps",
       [&](double y, double z) {
         return scene.Chamfered(scene.Chamfered(block(y, z), {{50, y, z}}, 4), {{100, y, 20}, {100, 30, z}}, 4);
       }},
      {"a fillet along the mitre of earlier ones",
       [&](double y, double z) {
         // The two ribbons of 5 meet in a sharp mitre above the upright edge, and the fillet of 2
         // runs on from that edge into the mitre.
         return scene.Filleted(scene.Filleted(block(y, z), {{50, y, z}, {100, 30, z}}, 5), {{100, y, 20}}, 2);
       }},
  };
  for (const auto& [name, build] : cases) {
    SCOPED_TRACE(name);
    // A failed ASSERT leaves only this lambda, so the other edit and the remaining cases still
    // run.
    const auto expect = [&](ZavPersistentBody* result, const ZavBody* expected) {
      ASSERT_TRUE(result);
      // The tolerance is relative: for a volume near 280000 it is about 0.28.
      EXPECT_NEAR(Volume(result->GetBody()), Volume(expected), 1e-6 * Volume(expected));  // corners are approximated
      EXPECT_EQ(FaceCount(result->GetBody()), FaceCount(expected));
      EXPECT_TRUE(IsValid(result->GetBody()));
      EXPECT_EQ(infra.GetLastWarning(), nullptr);
    };
    // Each edit starts from a newly built body. The first pulls the front out by 10, the second
    // lifts the top by 10, and the expected solid is built directly at the final size.
    expect(Redone(Moved(build(0, 40), {50, 0, 20}, {0, -10, 0})), build(-10, 40));
    expect(Redone(Moved(build(0, 40), {50, 30, 40}, {0, 0, 10})), build(0, 50));
  }
}

TEST_F(FeatureRedo, AnEditedBodyWithoutFeaturesOfItsOwnGetsThem) {
  ZavPersistentBody* bared = Bared(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {50, 0, 20});
  ZavHoxJournalList journal;
  const ZavTopData data(&scene.configuration, &journal);
  const auto op = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, &data, bared->GetBody());
  ZavMathPlane plane;
  // The plane is read from the front face and shifted by 10, then put under that face in place of
  // its surface. This edits the body by another operator than the usual move.
  FaceAt(bared->GetBody(), {50, 0, 20})->GetSurface()->GetPlane(plane);
  plane.Translate(ZavMathVector(0, -10, 0));
  op->Append(FaceAt(bared->GetBody(), {50, 0, 20}), scene.factory.CreatePlane(plane));
  ZavPersistentBody* result = Redone(infra.RunTopOperatorRethrowingError(op.get(), {bared}));
  ASSERT_TRUE(result);
  ASSERT_TRUE(result->GetBody()->GetLiveBody());
  // The radius is compared without a tolerance, so it has to come back as exactly 5.
  EXPECT_EQ(RadiiOf(result), std::vector<double>{5});
}

TEST_F(FeatureRedo, AFilletIsTheSameFeatureAfterwards) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5);
  ZavPersistentBody* moved = Moved(round, {50, 0, 20}, {0, -10, 0});
  // A number without followers gives back the same body object, not a copy. The followers under
  // Number must survive this call, as the next lines and the real redo use them.
  EXPECT_EQ(Redone(moved, Number + 1), moved) << "nothing waits under this number";
  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(Number, followers);
  ASSERT_EQ(followers.Size(), 1);
  followers[1]->SetMarked(true);

  ZavPersistentBody* result = Redone(moved);
  ASSERT_TRUE(result);
  // The longer block has 100 * 70 * 40 = 280000. An upright fillet of radius 5 and height 40
  // removes 40 * 25 * (1 - pi / 4), about 214.6.
  EXPECT_NEAR(Volume(result->GetBody()), 280000 - 40 * 25 * (1 - Pi / 4), 0.001);
  ASSERT_EQ(RadiiOf(result).size(), 1u);
  EXPECT_NEAR(RadiiOf(result)[0], 5, 1e-6);
  // The list was fetched before the redo, so this asks the same follower object that was marked
  // above.
  EXPECT_TRUE(followers[1]->GetRedoStatus());
}

TEST_F(FeatureRedo, EachRoundedFaceIsTheOneThatStoodInItsPlace) {
  // The four top edges and the four upright ones are rounded, the bottom ones are not. This gives
  // a ribbon along each top edge and a rounded corner where three ribbons meet.
  ZavBody* round = scene.Filleted(
      scene.Block(100, 60, 40),
      {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}, {0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 5);
  ZavPersistentBody* result = Redone(Moved(round, {50, 30, 40}, {0, 0, 10}));
  ASSERT_TRUE(result);
  // The nine points reach the four corners, the four top ribbons and the top itself. For example
  // (2, 2) lies at a corner, (50, 2) on the front ribbon and (50, 30) under the top.
  for (const double x : {2.0, 50.0, 98.0})
    for (const double y : {2.0, 30.0, 58.0}) {
      ZavListPtrZavFace now;
      // The old face is traced through the persistent faces from input to result. It must lead to
      // exactly one face, the one that lies 10 higher at the same place.
      ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({FaceAt(round, {x, y, 38})}, input, result, now);
      EXPECT_EQ(now, ZavListPtrZavFace{FaceAt(result->GetBody(), {x, y, 48})}) << x << " " << y;
    }
}

// The upright fillet comes off second, from a body on which it is another object.
TEST_F(FeatureRedo, FilletsGetTheRadiusThatTheEditAsksFor) {
  const auto build = [&](double y, double radius) {
    ZavBody* block = scene.Filleted(scene.Block({0, y, 0}, {100, 60, 40}), {{100, y, 20}}, radius);
    return scene.Filleted(block, {{50, y, 40}}, 3);
  };
  ZavBody* body = build(0, 10);
  const auto ask = [&](ZavBoneFillet* fillet) {
    // This skips the ribbons of radius 3, so the wish reaches just the upright fillet of 10. It
    // also keeps the spec infra below from being replaced for every fillet.
    if (fillet->GetRadius() < 5) return;
    infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
    infra.GetSpecInfra()->AppendParameter(
        Number,
        SharedPtr<ZavManifoldValue>::Take(new ZavManifoldValue(ZavManifoldParameter::FilletRadius, fillet, 12.0))
            .get());
  };
  ZavPersistentBody* result = Redone(Moved(body, {50, 0, 20}, {0, -10, 0}, ask));
  ASSERT_TRUE(result);
  // The expected body has 12 on the upright edge from the start, so the chain of 3 must also have
  // adapted to the wider arc.
  EXPECT_NEAR(Volume(result->GetBody()), Volume(build(-10, 12)), 0.01);
}

// Recognised with five radii, from one end to the other. The edit asks for another second one, or elsewhere.
TEST_F(FeatureRedo, VaryingFilletsKeepTheirRadiiAndGetEditedOnes) {
  using Radii = std::vector<std::pair<double, double>>;
  const auto build = [&](double y, const Radii& radii) {
    return Varying(scene.Block({0, y, 0}, {100, 60, 40}), {50, y, 40}, radii);
  };
  // The edge is 100 long, so the radii 2, 3, 4, 5 and 6 sit at x = 0, 25, 50, 75 and 100.
  ZavBody* body = build(0, {{0, 2}, {0.25, 3}, {0.5, 4}, {0.75, 5}, {1, 6}});
  enum Wanted { Nothing, Radius, Ratio, Distance };
  // The map gives the second radius that each kind of wish should lead to; the other four stay. It
  // is sorted by key, so the round without a wish comes first.
  for (const auto& [wanted, second] : std::map<Wanted, std::pair<double, double>>{
           {Nothing, {0.25, 3}}, {Radius, {0.25, 5}}, {Ratio, {0.4, 3}}, {Distance, {0.1, 3}}}) {
    SCOPED_TRACE(wanted);
    const Radii expected{{0, 2}, second, {0.5, 4}, {0.75, 5}, {1, 6}};
    const auto ask = [&](ZavBoneFillet* fillet) {
      using Key = ZavManifoldParameter;
      const auto radii = ZavRiloFilletUtilities::GetLocalRadii(fillet);
      ASSERT_EQ(radii.size(), 5u);
      // The recognised fillet may list its radii from either end. If it starts with 2, the second
      // from the left is at index 1; if it starts with 6, it is at index 3.
      const bool fromLeft = radii[0]->GetRadius() < 3;
      const ZavManifoldLocalRadius& local = *radii[fromLeft ? 1 : 3];
      // The share is turned round in the same way: a wish for 0.4 from the left is 0.6 on a fillet
      // that starts at the right. As a distance on this edge, 0.1 becomes 10, or 90 from the other
      // end.
      const double share = fromLeft ? second.first : 1 - second.first;
      SharedPtr<ZavManifoldParameter> parameter;
      if (wanted == Radius)
        parameter = SharedPtr<ZavManifoldParameter>::Take(
            new ZavManifoldHValue(Key::FilletLocalRadius, fillet, 5, local.GetLocation()));
      else if (wanted != Nothing)
        parameter = SharedPtr<ZavManifoldParameter>::Take(
            new ZavManifoldValue(wanted == Ratio ? Key::FilletLocalRatio : Key::FilletLocalDistance, fillet,
                                 wanted == Ratio ? share : 100 * share));
      // A new spec infra is set even when nothing is wanted, so that no wish of an earlier round
      // is left over.
      infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
      if (!parameter) return;
      // The id tells which of the five radii the parameter is meant for.
      parameter->SetId(local.GetSpecId());
      infra.GetSpecInfra()->AppendParameter(Number, parameter.get());
    };
    ZavPersistentBody* result = Redone(Moved(body, {50, 0, 20}, {0, -10, 0}, ask));
    ASSERT_TRUE(result);
    EXPECT_NEAR(Volume(result->GetBody()), Volume(build(-10, expected)), 0.01);
  }
}

TEST_F(FeatureRedo, WhatIsTooLargeNowIsNamedAndTheRestComesBack) {
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 20);
  // The right side moves from x = 100 to x = 10, and both upright fillets touch it.
  ZavPersistentBody* result = Redone(Moved(scene.Filleted(block, {{100, 60, 20}}, 5), {100, 30, 20}, {-90, 0, 0}));
  ASSERT_TRUE(result);
  // A block 10 wide has no room for the radius of 20. What is left is 10 * 60 * 40 = 24000 less
  // the fillet of 5.
  EXPECT_NEAR(Volume(result->GetBody()), 24000 - 40 * 25 * (1 - Pi / 4), 0.001);
  ASSERT_TRUE(infra.GetLastWarning());
  EXPECT_EQ(infra.GetLastWarning()->GetKey(), "TopOpInWarningRedoFeatureLost_WNG_8807");
  // The warning points at the edge that stayed sharp, as found on the result and not on the old
  // body.
  EXPECT_EQ(infra.GetLastWarningCells(), ZavListPtrZavCell{EdgeNear(result->GetBody(), {10, 0, 20})});
}

TEST_F(FeatureRedo, FilletsThatFindOneEdgeBecomeTheSmallerOne) {
  // The cutter reaches past the block by 1 at the front, back and top, so the slot is open there
  // and splits the top front edge into two pieces.
  ZavBody* slotted = scene.Cut(scene.Block(100, 60, 40), scene.Block({45, -1, 20}, {55, 61, 41}));
  // Both arrangements are tried, so that the smaller radius has to win whichever side it is on and
  // whichever fillet was made first.
  for (const auto& [left, right] : {std::pair{2, 3}, {3, 2}}) {
    ZavBody* round = scene.Filleted(scene.Filleted(slotted, {{80, 0, 40}}, right), {{20, 0, 40}}, left);
    ZavPersistentBody* bared = Bared(round, {20, 0, 20});
    // Walls and floor of the slot. Removing them fills it, and the two pieces of the front edge
    // become one.
    const ZavListPtrZavFace slot{FaceAt(bared->GetBody(), {45, 30, 30}), FaceAt(bared->GetBody(), {55, 30, 30}),
                                 FaceAt(bared->GetBody(), {50, 30, 20})};
    ZavHoxJournalList journal;
    const ZavTopData data(&scene.configuration, &journal);
    ZavPersistentBody* result =
        Redone(Edited(bared, *ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, &data, bared->GetBody(), slot)));
    ASSERT_TRUE(result);
    // The filled block is 240000 again, and one fillet of radius 2 over the full length of 100
    // removes 100 * 4 * (1 - pi / 4), about 85.8.
    EXPECT_NEAR(Volume(result->GetBody()), 240000 - 100 * 4 * (1 - Pi / 4), 0.001);
    ASSERT_TRUE(infra.GetLastWarning());
    EXPECT_EQ(infra.GetLastWarning()->GetKey(), "TopOpInWarningLiveFilletMergedRibbons_WNG_8815");
  }
}

// A top rim of radius 2 on one half and 3 on the other, with a step in between that the removal closes.
TEST_F(FeatureRedo, FilletsThatFindOneSmoothChainBecomeOneThatChanges) {
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, 10);
  const auto half = [&](double radius, double x) {
    // The cutter is 51 wide and takes one half away: from x = 50 it covers 50 to 101, from x = -1
    // it covers -1 to 50. It overshoots the block on its other sides.
    return scene.Cut(scene.Filleted(block, {{50, 0, 40}}, radius), scene.Block({x, -1, -1}, {x + 51, 61, 41}));
  };
  // The left half gets the 3 and the right half the 2. Both halves share the front face, so moving
  // it takes both fillets off.
  ZavPersistentBody* result = Redone(Moved(scene.Joined(half(3, 50), half(2, -1)), {80, 0, 20}, {0, -5, 0}));
  ASSERT_TRUE(result);
  ASSERT_TRUE(infra.GetLastWarning());
  EXPECT_EQ(infra.GetLastWarning()->GetKey(), "TopOpInWarningLiveFilletMergedRibbons_WNG_8815");
  ZavListPtrZavDeclarativeManifold features;
  result->GetBody()->GetLiveBody()->GetDeclarativeManifolds(features);
  std::vector<double> radii;
  for (ZavDeclarativeManifold* feature : features)
    if (const ZavBoneFillet* fillet = feature->GetAsBoneFillet())
      for (const auto& local : fillet->GetDefinition().localRadii) radii.push_back(local.radius);
  ASSERT_FALSE(radii.empty());
  // Both old radii have to survive as the extremes of the local radii, rather than one replacing
  // the other.
  EXPECT_NEAR(*std::min_element(radii.begin(), radii.end()), 2, 0.01);
  EXPECT_NEAR(*std::max_element(radii.begin(), radii.end()), 3, 0.01);
}

TEST_F(FeatureRedo, ARecordRunsAgain) {
  ZavBody* rounded = scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 10), {{50, 0, 40}}, 3);
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {40, 30, 5}, {60, 30, 5}});
  const auto know =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, plate, ZavDRepBehavior::Patterns);
  ASSERT_EQ(know->Run(), 0);
  const struct {
    ZavBody* body;
    ZavMathPoint picked;
    // The rounded block has 6 faces, the upright fillet and 3 ribbons of the chain, which makes
    // 10. The plate has 6 and two half walls for each of its three holes, which makes 12.
    int faces;
  } cases[] = {{rounded, {50, 0, 20}, 10}, {know->GetResult(), {20, 25, 5}, 12}};
  for (const auto& [body, picked, faces] : cases) {
    SCOPED_TRACE(faces);
    // Here the picked face differs from the moved one: on the plate a hole wall takes the pattern
    // off, and then the front moves.
    ZavPersistentBody* moved = RedoTest::Moved(Bared(body, picked), {50, 0, 5}, {0, -10, 0});
    const auto op = ZavCreateRiloRedoFeatureOpe(&scene.factory, &scene.topData, moved, &infra, {input}, Number);
    ZavMathStream out;
    // The input is written before the run, so the stream holds what the operator starts from.
    op->WriteInput(out);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(FaceCount(op->GetResult()), faces);

    short first = 0, second = 0;
    // The stream alone is not used for loading: the replay is taken from the operator after its
    // run and attached before the load.
    const auto replay = SharedPtr<ZavExtHoxReplay>::Take(op->IsRecordable(first, second));
    ZavMathStream in(out.GetBytes());
    in.SetReplay(replay.get());
    const std::unique_ptr<ZavTopOperator> again(ZavLoadRiloRedoFeature(in));
    ASSERT_TRUE(again);
    ASSERT_EQ(again->Run(), 0);
    EXPECT_EQ(FaceCount(again->GetResult()), faces);
    EXPECT_NEAR(Volume(again->GetResult()), Volume(op->GetResult()), 1e-6);
  }
}

// They know fewer families of features, at first one removal each and no operator number, and list the initial bodies
// last or not at all.
TEST_F(FeatureRedo, OldRecordsRunAgain) {
  // Writes the operator's input in the layouts of versions 1 to 4, so that the loader can be fed
  // old streams. The caller has to set version and both bodies before WriteInput, which
  // dereferences them.
  class OldRecord : public ZavRiloRedoFeature {
   public:
    using ZavRiloRedoFeature::ZavRiloRedoFeature;
    short version = 0;
    ZavPersistentBody *with = nullptr, *without = nullptr;
    void WriteInput(ZavMathStream& stream) override {
      // Writes one step between two bodies: both bodies, then the journal that infra gives for
      // getting from the first to the second.
      const auto writeWay = [&](ZavPersistentBody* from, ZavPersistentBody* to) {
        ZavHoxJournalList journal(GetSoftwareConfiguration());
        GetLiveInfra().FillHoxJournal(to, &journal, {from});
        stream.WriteObject(from->GetBody()), stream.WriteObject(to->GetBody());
        ZavfynBodyUtil::StreamJournal(stream, &journal);
      };
      ZavRiloRemoveRedoOperator::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      stream.WriteObjects(ZavListPtrZavFace()), stream.WriteObjects(ZavListPtrZavFace());
      stream.WriteBoolean(false, "IsThereRunOptions");
      ZavRiloFollowerStructures& families = GetLiveInfra().GetFollowerStructures();
      // The stream is read by position, so the families have to follow in this order.
      for (const auto* family : {&families.chamfer, &families.fillet, &families.pattern}) {
        if (family == &families.fillet) stream.WriteBoolean(true), writeWay(with, without);
        // A false ends the removals of a family. Chamfers and patterns have none and write just
        // the false. The fillet writes true and its removal, and closes with false only from
        // version 2 on, because version 1 has room for a single removal.
        if (family != &families.fillet || version > 1) stream.WriteBoolean(false);
        family->Stream(stream, Number);
      }
      // The last step leads from the bared body to the edited one, which is the input of the redo.
      stream.WriteBoolean(true), writeWay(without, GetInputPersistentBody());
      if (version >= 3) stream.WriteLong(Number, "NumOperatorIDForFollower");
      // Version 9 gets the number but no bodies, which makes no difference as the loader has to
      // turn it down.
      if (version == 4) stream.WriteObjects(ZavListPtrZavBody{with->GetBody()}, "NbInitialPersistentBodies");
      stream.CloseWriteStreamHeader();
    }
  };
  ZavPersistentBody* moved =
      Moved(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {50, 0, 20}, {0, -10, 0});
  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(Number, followers);
  // All versions share one edited body and its followers. That works because the operators built
  // on infra in this loop are never run.
  for (const short version : {1, 2, 3, 4, 9}) {
    SCOPED_TRACE(version);
    OldRecord old(scene.topData, moved, infra, {input}, Number, nullptr);
    old.version = version, old.with = input;
    old.without = followers[1]->GetInitialPersistentBodyWithoutContextualFeature();
    ZavMathStream out;
    old.WriteInput(out);
    short first = 0, second = 0;
    // This operator serves only to hand out the replay that goes with the stream.
    const auto op = ZavCreateRiloRedoFeatureOpe(&scene.factory, &scene.topData, moved, &infra, {input}, Number);
    const auto replay = SharedPtr<ZavExtHoxReplay>::Take(op->IsRecordable(first, second));
    ZavMathStream in(out.GetBytes());
    in.SetReplay(replay.get());
    const std::unique_ptr<ZavTopOperator> again(ZavLoadRiloRedoFeature(in));
    // An unknown version has to give null, not an operator that fails later.
    ASSERT_EQ(again != nullptr, version != 9);
    if (!again) continue;
    ASSERT_EQ(again->Run(), 0);
    EXPECT_NEAR(Volume(again->GetResult()), 280000 - 40 * 25 * (1 - Pi / 4), 0.001);
  }
}

// The top sinks below a face that it met. Older configurations round the border that it gets there only between fillets
// of the same size.
TEST_F(FeatureRedo, OlderConfigurationsOnlyContinueRims) {
  // The upper slab juts out by 10 beyond x = 90. When the top sinks from 40 to 20 the slab is
  // gone, and the top meets the side at x = 90 instead of the one at x = 100.
  ZavBody* table = scene.Joined(scene.Block(90, 60, 40), scene.Block({0, 0, 30}, {100, 60, 40}));
  const std::vector<EdgeAt> rim{{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}}, edge{{100, 30, 40}};
  const auto countFaces = [&](const std::vector<EdgeAt>& edges, int level) {
    // The level stays set in the shared scene, so each call sets it before the body is built and
    // redone.
    scene.configuration.SetHoxLevel("PreciseSharpEdgesToFillet", level);
    return FaceCount(Redone(Moved(scene.Filleted(table, edges, 2), {50, 30, 40}, {0, 0, -20}))->GetBody());
  };
  // Six faces of the remaining block and four ribbons. The new border lies between ribbons of
  // radius 2, so it is rounded at either level.
  EXPECT_EQ(countFaces(rim, ZavHoxVersionLevel_RiloShapeLevelM), 10);
  EXPECT_EQ(countFaces(edge, ZavHoxVersionLevel_RiloShapeLevelM), 7);
  EXPECT_EQ(countFaces(rim, ZavHoxVersionLevel_RiloShapeLevelL), 10);
  // The single fillet has no neighbours to continue, so at this level the new border stays sharp
  // and the plain 6 faces remain. The other level above rounds it, which makes 7.
  EXPECT_EQ(countFaces(edge, ZavHoxVersionLevel_RiloShapeLevelL), 6);
}

TEST_F(FeatureRedo, AStoppedRedoSaysSo) {
  ZavPersistentBody* moved =
      Moved(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {50, 0, 20}, {0, -10, 0});
  const auto op = ZavCreateRiloRedoFeatureOpe(&scene.factory, &scene.topData, moved, &infra, {input}, Number);
  ZavfynPersistentContext& context = *op->GetPersistentOperatorImpl()->GetPersistentContext();
  // The callback has to be in place before the run; it asks for a stop at one checkpoint and lets
  // the others pass.
  context.SetInterruptCallback([](int checkpoint) { return checkpoint == 7001002; });
  op->Run();
  // The interruption shows in the context. It must not pass for a lost feature, so no warning may
  // be left in infra.
  EXPECT_TRUE(context.GetInterruptionRequested());
  EXPECT_EQ(infra.GetLastWarning(), nullptr);
}
