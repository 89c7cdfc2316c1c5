/*
 * Checks how an edit of one instance of a pattern is carried over to the pattern's reference and
 * on to whoever rebuilds the instances. Declared recognises a solid and declares three instances
 * 35 apart; a Job then ties a follower to the edit. CreateRefOnTouchedArea comes first and puts a
 * copy of the reference where the edit lies, RunOnNewReference runs the edit on it and moves the
 * outcome back, and UpdatePatternFollowers passes that outcome on. Instance numbers count from 0,
 * while the library's lists count from 1.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynChamferRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavDynFilletRibbon.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleChamferImpl.h"
#include "ZavRiloShapeSingleEraseFaceImpl.h"
#include "ZavRiloShapeSingleFilletImpl.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynPatternRefFollower.h"

namespace {

using std::numbers::pi;

struct Follower : ZavfynPatternRefFollower {
  using ZavfynPatternRefFollower::CheckResultOrientation;
  using ZavfynPatternRefFollower::ChooseModelInstance;
  using ZavfynPatternRefFollower::ZavfynPatternRefFollower;
};

// A plate with three holes or bosses in a row, known as a pattern.
class PatternReference : public testing::Test {
 protected:
  // Radius 5, 6 deep, their floors at z = 4.
  ZavBody* Holes(const std::function<ZavBody*(ZavBody*)>& finish = {}) {
    ZavBody* plain = scene.Block(120, 40, 10);
    for (const double x : {20, 55, 90}) plain = scene.Cut(plain, scene.Cylinder(x, 20, 5, 10, 4));
    // The finish works on the bare solid, before recognition, so that its faces can be sorted into
    // the holes as well.
    return Declared(finish ? finish(plain) : plain);
  }
  ZavBody* Declared(ZavBody* plain) {
    const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
    EXPECT_EQ(recogniser->Run(), 0);
    ZavBody* body = recogniser->GetResult();
    std::vector<ZavListPtrZavFace> holes(3);
    ZavListPtrZavFace faces;
    body->GetAllFaces(faces);
    // Sorts faces by size and place. A floor has 25 * pi, about 79, and a wall 60 * pi, about 188,
    // while the plate's own faces have at least 400; the lower bound keeps out small cuts such as
    // a notch. (x - 20) / 35 turns 20, 55 and 90 into 0, 1 and 2.
    for (ZavFace* face : faces)
      for (const double x : {20, 55, 90})
        if (face->GetArea() > 20 && face->GetArea() < 300 && std::abs(face->GetInnerPoint().GetX() - x) < 8)
          holes[(x - 20) / 35].Append(face);
    const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
        new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(35, 0, 0), ZavPatternBuilding_Created));
    EXPECT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), holes, row), nullptr);
    return body;
  }
  // The follower for an edit that touches the second hole; its context owns it, and dies before the edit.
  struct Job {
    explicit Job(ZavRiloShapeSingleModifyFaceImpl& edit, int touched = 1)
        : context(*edit.GetInputBody(), &edit),
          follower(
              new Follower(*PatternOf(edit.GetInputBody()), touched, edit.GetInputPersistentBody(), &edit, &context)) {}
    Follower* operator->() const { return follower; }
    // Stands before follower because the follower is given its address while being built.
    ZavfynSingleModifyFaceContext context;
    Follower* follower;
  };
  // Takes the first pattern without a check, so the body must have one.
  static std::shared_ptr<ZavCellManifoldPatternNavigator> PatternOf(const ZavBody* body) {
    return std::move(ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()[0]);
  }

  // Somebody is to build the instances of the body again, but the third one.
  static void FollowInstances(const ZavRiloShapeSingleModifyFaceImpl& edit, ZavPersistentBody* body) {
    const std::shared_ptr<ZavCellManifoldPatternNavigator> pattern = PatternOf(body->GetBody());
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
    for (const short instance : {0, 1, 2}) {
      auto each = std::make_unique<ZavRiloPatternFollower>(
          pattern->GetNetworkGroup(), pattern->GetInstanceGroup(instance), instance, body, &edit.GetLiveInfra(), 0);
      each->SetPatternNavigator(pattern);
      // InstancesOf looks the followers up by this number.
      each->SetNumOperatorIdForFollowers(edit.GetNumOperatorId());
      each->edited = instance != 2;
      made.push_back(std::move(each));
    }
    edit.GetLiveInfra().AddContextualFeatureFollowers(std::move(made));
  }
  static ZavRiloInfra::Followers InstancesOf(const ZavRiloShapeSingleModifyFaceImpl& edit) {
    ZavRiloInfra::Followers instances;
    edit.GetLiveInfra().GetListPatternFollowers(edit.GetNumOperatorId(), instances);
    return instances;
  }

  Scene scene;
};

}  // namespace

// The rim lies between the hole and the plate: what lies around an instance is there when it is edited.
TEST_F(PatternReference, TheEditOfOneInstanceRunsOnIt) {
  const ZavListPtrZavBody plain{Holes()};
  // Rounds the same edge on all three holes, so that they stay alike and can be declared as a
  // pattern.
  const auto rounded = [this](double z) {
    return ZavListPtrZavBody{Holes([&](ZavBody* body) {
      return scene.Filleted(body, {{20, 25, z}, {55, 25, z}, {90, 25, z}}, 1);
    })};
  };
  const ZavListPtrZavBody roundFloors = rounded(4), roundRims = rounded(10);
  // The rounding is picked as two faces, at the point given and at its mirror image about the
  // row's axis y = 20.
  const auto halves = [](const ZavListPtrZavBody& body, const ZavMathPoint& at) {
    return ZavListPtrZavFace{FaceAt(body[1], at), FaceAt(body[1], {at.GetX(), 40 - at.GetY(), at.GetZ()})};
  };
  const ZavListPtrZavEdge rim{EdgeNear(plain[1], {55, 25, 10})};
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, plain, &scene.configuration, {});
  ZavRiloShapeSingleChamferImpl chamfer(&scene.factory, plain, &scene.configuration, {});
  // The point is the middle of the rounding's arc: the arc's centre is 4 from the axis at z = 5,
  // which gives 4 + 0.71 = 4.71 and z = 5 - 0.71 = 4.29.
  ZavRiloShapeSingleEraseFaceImpl floors(&scene.factory, roundFloors, &scene.configuration,
                                         halves(roundFloors, {55, 24.7, 4.3}));
  // Here the arc's centre is 6 from the axis at z = 9, which gives 6 - 0.71 = 5.29 and z = 9.71.
  ZavRiloShapeSingleEraseFaceImpl rims(&scene.factory, roundRims, &scene.configuration,
                                       halves(roundRims, {55, 25.3, 9.7}));
  ZavDynFilletRadius one(1);
  ASSERT_EQ(fillet.AppendRibbon(new ZavDynEdgeFilletRibbon(rim, {&one}), nullptr), S_OK);
  ASSERT_EQ(chamfer.AppendRibbon(new ZavDynChamferRibbon(rim, {}, ZavDynChamfer_TwoLengths, 1, 1), nullptr), S_OK);

  // Wall 2 * pi * 5 * 6 and floor 25 * pi. A rounding or chamfer of 1 takes the uppermost 1 off
  // the wall, which is 2 * pi * 5 = 10 * pi.
  const double hole = 60 * pi + 25 * pi, shorter = hole - 10 * pi;
  // The rounding adds 2 * pi * (6 * pi / 2 - 1) = 6 * pi * pi - 2 * pi; the chamfer is a cone from
  // radius 5 to 6 with slant sqrt(2), so pi * (5 + 6) * sqrt(2). Erasing a rounding brings back
  // the plain hole.
  const struct {
    const char* name;
    ZavRiloShapeSingleModifyFaceImpl& edit;
    double area;
    bool addsFeatures;
  } cases[] = {{"fillet on the rim", fillet, shorter + 6 * pi * pi - 2 * pi, true},
               {"chamfer on the rim", chamfer, shorter + 11 * pi * std::sqrt(2), true},
               {"no fillets around the floor", floors, hole, false},
               {"no fillets on the rim", rims, hole, false}};
  for (const auto& [name, edit, area, addsFeatures] : cases) {
    SCOPED_TRACE(name);
    const Job follower(edit);
    EXPECT_THROW(follower->RunOnNewReference(), ZavError) << "nothing lies on the touched instance yet";
    follower->CreateRefOnTouchedArea(false);
    const ZavBody* touched = follower->GetRefOnTouchedArea()->GetBody();
    // The floor has radius 5, so its inner point may lie up to 5 away from x = 55.
    EXPECT_NEAR(FaceAt(touched, {55, 20, 4})->GetInnerPoint().GetX(), 55, 5);
    EXPECT_FALSE(ZavDRepNavigator(touched->GetLiveBody()).LiveBodyHasPatterns());
    follower->RunOnNewReference();
    ASSERT_NE(follower->GetNewReference(), nullptr);
    const ZavBody* now = follower->GetNewReference()->GetBody();
    EXPECT_NEAR(Area(now), area, 0.01);
    EXPECT_NEAR(now->GetBoundingBox().GetBoxCenter().GetX(), 20, 0.01) << "back where the reference lies";
    // Edits that add faces also keep a variant of the reference without them; erasing has none.
    ASSERT_EQ(follower->GetReferenceWithoutFeatures() != nullptr, addsFeatures);
    if (addsFeatures) {
      EXPECT_NEAR(Area(follower->GetReferenceWithoutFeatures()->GetBody()), hole, 0.01);
    }
  }
}

TEST_F(PatternReference, WhoeverBuildsTheInstancesAgainLearnsOfIt) {
  ZavBody* body = Holes();
  const std::shared_ptr<ZavCellManifoldPatternNavigator> pattern = PatternOf(body);
  ZavLiveBody& old = *pattern->GetReferenceLiveBody();
  // Both edges are taken from the reference, the hole at x = 20, because the journal starts from
  // there, although the edit is on the hole at x = 55.
  const ZavCellManifold* rim = old.RequireCellManifold(EdgeNear(old.GetBody(), {20, 25, 10}));
  const ZavCellManifold* foot = old.RequireCellManifold(EdgeNear(old.GetBody(), {20, 25, 4}));
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, {body}, &scene.configuration, {});
  ZavDynFilletRadius one(1);
  ASSERT_EQ(fillet.AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, {55, 25, 10})}, {&one}), nullptr), S_OK);
  const Job job(fillet);
  FollowInstances(fillet, fillet.GetInputPersistentBody());

  EXPECT_FALSE(job->UpdatePatternFollowers()) << "there is no new reference yet";
  job->CreateRefOnTouchedArea(false);
  job->RunOnNewReference();
  EXPECT_TRUE(job->UpdatePatternFollowers());
  const ZavRiloInfra::Followers instances = InstancesOf(fillet);
  ASSERT_EQ(instances.Size(), 3);
  // This is instance 1, and instances[3] is the one marked as not edited.
  const auto* second = instances[2]->GetAsPatternFollower();
  EXPECT_EQ(second->newReference, job->GetNewReference());
  EXPECT_EQ(second->mode, 2) << "a hole";
  EXPECT_TRUE(second->singleDomain);
  EXPECT_EQ(instances[3]->GetAsPatternFollower()->newReference, nullptr) << "takes no part";

  const ZavLiveBody& now = *second->newReference->GetBody()->GetLiveBody();
  // Followed means that the journal leads from the old item to exactly one new one, and that this
  // belongs to the new reference.
  const auto followed = [&](const ZavCellManifold* manifold) {
    ZavListPtrZavGeometry lasts;
    second->GetOldRefNewRefJournal()->FindLasts(const_cast<ZavCellManifold*>(manifold), lasts);
    return lasts.Size() == 1 && now.Contains(ZavCast<ZavManifold>(lasts[1]));
  };
  ZavListPtrZavCellManifold faces;
  pattern->GetReferenceCellManifolds(faces);
  EXPECT_EQ(faces.Size(), 2);
  for (const ZavCellManifold* face : faces) EXPECT_TRUE(followed(face));
  EXPECT_TRUE(followed(foot));
  EXPECT_FALSE(followed(rim)) << "rounded off";

  ZavHoxOutput text;
  job->DumpObj(text);
  EXPECT_EQ(text.GetText(), "IndexOfTouchedInstance = 1\n");
}

TEST_F(PatternReference, FollowersOfALaterBodyLearnOfItInTheirOwnTerms) {
  ZavBody* body = Holes();
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, {body}, &scene.configuration, {});
  ZavDynFilletRadius one(1);
  ASSERT_EQ(fillet.AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, {55, 25, 10})}, {&one}), nullptr), S_OK);
  const Job job(fillet);
  // The followers are set on a moved copy of the edit's input, so their reference is not the one
  // the edit works from.
  ZavPersistentBody* later =
      fillet.GetLiveInfra().CreatePersistentLiveBodyFromTransfo(fillet.GetInputPersistentBody(), Up(50), nullptr);
  FollowInstances(fillet, later);
  job->CreateRefOnTouchedArea(false);
  job->RunOnNewReference();
  EXPECT_TRUE(job->UpdatePatternFollowers());
  const ZavHoxJournalList* oldToNew = InstancesOf(fillet)[1]->GetAsPatternFollower()->GetOldRefNewRefJournal();
  ZavListPtrZavCellManifold faces;
  PatternOf(later->GetBody())->GetReferenceCellManifolds(faces);
  EXPECT_EQ(faces.Size(), 2);
  // The journal has to start from the later body's own faces, not from those of the edited body.
  for (ZavCellManifold* face : faces) {
    ZavListPtrZavGeometry now;
    oldToNew->FindLasts(face, now);
    EXPECT_EQ(now.Size(), 1);
  }
}

TEST_F(PatternReference, EachPartOfASplitReferenceIsFollowed) {
  struct Erase : ZavRiloShapeSingleEraseFaceImpl {
    using ZavRiloShapeSingleEraseFaceImpl::ZavRiloShapeSingleEraseFaceImpl;
    bool IsSingleSplitImpl() const override { return splits; }
    bool splits = false;
  };
  ZavBody* plate = scene.Block(120, 40, 10);
  // Square holes right through the plate: four walls of 10 x 10 and no floor.
  for (const double x : {20, 55, 90}) plate = scene.Cut(plate, scene.Block({x - 5, 15, 0}, {x + 5, 25, 10}));
  ZavBody* body = Declared(plate);
  for (const bool splits : {false, true}) {
    Erase erase(&scene.factory, {body}, &scene.configuration, {FaceAt(body, {55, 15, 5}), FaceAt(body, {55, 25, 5})});
    // With the walls y = 15 and y = 25 gone and nothing closing the gap, the two others no longer
    // touch. The new reference therefore has two domains of 10 * 10 = 100 each.
    erase.options.closureMode = ZavRiloShapeEraseOptions::NoClosure;
    erase.options.allowDimensionChange = true;
    erase.splits = splits;
    const Job job(erase);
    FollowInstances(erase, erase.GetInputPersistentBody());
    job->CreateRefOnTouchedArea(false);
    job->RunOnNewReference();
    ASSERT_NE(job->GetNewReference(), nullptr);
    EXPECT_EQ(job->GetNewReference()->GetBody()->GetNbDomains(), 2);
    EXPECT_TRUE(job->UpdatePatternFollowers());
    const ZavRiloInfra::Followers instances = InstancesOf(erase);
    // Splitting adds two followers to the three, and both parts are then handed out. Without it
    // the edited instances share one part of area 100, though the new reference has two.
    EXPECT_EQ(instances.Size(), splits ? 5 : 3);
    EXPECT_EQ(job->GetPatternFollowers().Size(), splits ? 2 : 0);
    ZavListPtrZavPersistentBody parts;
    for (auto* each : instances) {
      const ZavRiloPatternFollower& follower = *each->GetAsPatternFollower();
      if (!follower.newReference) continue;
      EXPECT_FALSE(follower.singleDomain);
      EXPECT_NEAR(Area(follower.newReference->GetBody()), 100, 0.01);
      parts.AppendIfAbsent(follower.newReference);
    }
    EXPECT_EQ(parts.Size(), splits ? 2 : 1);
  }
}

TEST_F(PatternReference, AnEditThatTheReferenceCannotTakeMakesThePatternInvalid) {
  ZavBody* plate = scene.Block(120, 40, 10);
  for (const double x : {20, 55, 90}) plate = scene.Joined(plate, scene.Cylinder(x, 20, 5, 6, 10));
  ZavBody* body = Declared(plate);
  // The bosses stand on z = 10 and are 6 high, so their tops lie at 16. A straight wall can be
  // extended without ever closing the opening that the erased top leaves.
  ZavRiloShapeSingleEraseFaceImpl top(&scene.factory, {body}, &scene.configuration, {FaceAt(body, {55, 20, 16})});
  const Job job(top);
  job->CreateRefOnTouchedArea(false);
  EXPECT_THROW(job->RunOnNewReference(), ZavError);
  ASSERT_NE(top.GetLiveInfra().GetLastError(), nullptr);
  EXPECT_EQ(top.GetLiveInfra().GetLastError()->GetKey(), "TopOpInDirectEditOpeInvalidPattern_ERR_8806");
  EXPECT_EQ(job->GetNewReference(), nullptr);
}

TEST_F(PatternReference, NothingHappensWithoutInstanceOrEdit) {
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, {Holes()}, &scene.configuration, {});  // without ribbon
  // With -1 there is no touched instance; with 1 it is the missing ribbon that leaves nothing to
  // do.
  for (const int touched : {-1, 1}) {
    const Job job(fillet, touched);
    job->CreateRefOnTouchedAreaIfMissing();
    const ZavPersistentBody* there = job->GetRefOnTouchedArea();
    EXPECT_EQ(there != nullptr, touched == 1);
    job->CreateRefOnTouchedArea(true);
    EXPECT_EQ(job->GetRefOnTouchedArea(), there);
    // Returns without an error even where no body lies on the touched area, unlike the run of a
    // fillet that has a ribbon.
    job->RunOnNewReference();
    EXPECT_FALSE(job->UpdatePatternFollowers());
    EXPECT_EQ(job->GetNewReference(), nullptr);
    EXPECT_EQ(job->GetInterruptLevel(), 0);
  }
}

TEST_F(PatternReference, AnInterruptedEditLeavesOutTheVariantWithoutFeatures) {
  ZavBody* body = Holes();
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, {body}, &scene.configuration, {});
  ZavDynFilletRadius one(1);
  ASSERT_EQ(fillet.AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, {55, 25, 10})}, {&one}), nullptr), S_OK);
  const Job job(fillet);
  job->CreateRefOnTouchedArea(false);
  // Set after the touched area is made and before the run: the new reference is still finished,
  // but the variant without the fillet is skipped.
  job->GetSingleModifyFaceContext()->SetInterruptionRequested(true);
  job->RunOnNewReference();
  EXPECT_NE(job->GetNewReference(), nullptr);
  EXPECT_EQ(job->GetReferenceWithoutFeatures(), nullptr);
}

TEST_F(PatternReference, TheSimplestInstanceStandsForAll) {
  // The notch breaks through the first hole's wall at x = 25. Its faces are about 2 x 2, too small
  // for Declared to count them, but the wall now has an opening that the other two lack.
  const auto notched = [this](ZavBody* body) { return scene.Cut(body, scene.Block({24, 19, 6}, {27, 21, 8})); };
  for (const bool isFirstNotched : {false, true}) {
    ZavRiloShapeSingleFilletImpl fillet(&scene.factory, {isFirstNotched ? Holes(notched) : Holes()},
                                        &scene.configuration, {});
    EXPECT_EQ(Job(fillet)->ChooseModelInstance(), isFirstNotched ? 1 : 0);
  }
}

TEST_F(PatternReference, ASkinThatWasTurnedRoundIsTurnedBack) {
  ZavBody* body = Holes();
  ZavRiloShapeSingleFilletImpl fillet(&scene.factory, {body}, &scene.configuration, {});
  const Job job(fillet);
  job->CreateRefOnTouchedArea(false);
  ZavPersistentBody* skin = job->GetRefOnTouchedArea();
  // A skin that already faces the right way comes back as the same object, not as a copy.
  EXPECT_EQ(job->CheckResultOrientation(skin), skin);
  ZavPersistentBody* turned = ZavfynModifyFaceUtil::CallInvertShellOrientation(skin, job->GetSingleModifyFaceContext());
  ZavPersistentBody* back = job->CheckResultOrientation(turned);
  const auto normal = [](const ZavPersistentBody* of) {
    ZavFace* floor = FaceAt(of->GetBody(), {55, 20, 4});
    return ZavfynModifyFaceUtil::ComputeNormalVsShell(floor, of->GetBody()).GetZ();
  };
  EXPECT_NEAR(normal(turned), -normal(skin), 1e-6);
  EXPECT_NEAR(normal(back), normal(skin), 1e-6);
}
