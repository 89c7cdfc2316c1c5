/*
 * Takes the fillets off a body, may change the bare body, puts the fillets on again and compares
 * the outcome with known volumes, areas, faces and edges. Bared runs the remover and leaves its
 * followers in infra, Moved replaces the surface of one face, and Rounds is then handed the fillet
 * structure of the same infra and builds each ribbon with the dynamic fillet operator. All steps
 * share that infra and one operator number, so Bared has to come first. The last test stands apart
 * and runs the fillet operator directly.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepTools_ReShape.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>

#include "IsSolid.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavGeoFactory.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoSpecificRibbons.h"
#include "ZavRiloRemoveSpecificRibbonsOpe.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavfynBodyUtil.h"

namespace {

// The remover, the redo and the calls that list or clean followers all have to use this same
// number, since followers are looked up by operator.
constexpr int Number = 7;

// The plainest redo: every ribbon with its old radius, in one go.
class Rounds : public ZavRiloRedoSpecificRibbons {
 public:
  Rounds(const ZavTopData& data, ZavPersistentBody* body, ZavRiloInfra& infra)
      : ZavRiloRedoSpecificRibbons(data, body, infra.GetFilletStructure(), infra, Number, nullptr) {}
  // One entry for each place handed over, in that order; filled even when fails is set, as the
  // edges are noted before the operator would run.
  std::vector<ZavListPtrZavEdge> places;
  bool fails = false;

 protected:
  ZavPersistentBody* CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                          ZavHoxJournalList& journal) override {
    // The operator gets the journal of the caller, so that what it does to faces and edges can be
    // followed from outside.
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto op = ZavPJexCreateDynAdvancedFillet(GetFactory(), &data, body.GetBody());
    for (const RibbonPlace& place : ordered) {
      ZavDynFilletRadius radius(place.follower->GetBoneManifold()->GetAsBoneFillet()->GetRadius());
      op->Append({place.edges, {&radius}, place.follower->IsPropagationManual() ? 0 : 2});
      places.push_back(place.edges);
    }
    // With fails set the operator is built but not run, so there is neither a result nor an entry
    // of it in the journal.
    ZavPersistentBody* result = fails ? nullptr : GetLiveInfra().RunTopOperatorRethrowingError(op.get(), {&body});
    return result;
  }
};

class RibbonRedo : public testing::Test {
 protected:
  // Takes all fillets off.
  ZavPersistentBody* Bared(ZavBody* body, const ZavMathPoint& picked) {
    // Kept as a member because the journal is later asked for the way from this first body to the
    // final result.
    input = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    ZavListPtrZavDeclarativeManifold all, ribbons;
    body->GetLiveBody()->GetDeclarativeManifolds(all);
    // Joint fillets have to go along with the bone fillets; with the bones alone, the patches at
    // corners would not be handed to the remover.
    for (ZavDeclarativeManifold* each : all)
      if (each->GetAsBoneFillet() || each->GetAsJointFillet()) ribbons.Append(each);
    const auto remover = ZavCreateRiloRemoveFilletOpe(&scene.factory, &scene.topData, input, ribbons, &infra, Number);
    EXPECT_EQ(remover->Run(), 0);
    ZavRiloFeatureFollowers followers = remover->TakeFeatureFollowers();
    ZavListPtrZavPersistentFace selected;
    infra.GetListOfPersistentFacesInContainer({FaceAt(body, picked)}, input, selected);
    // This has to happen before the followers are moved into infra, because the local list no
    // longer owns them afterwards.
    for (const auto& follower : followers) follower->SetSelectedPersistentFaces(selected);
    infra.AddContextualFeatureFollowers(std::move(followers));
    return remover->GetResultPersistentBody();
  }
  ZavPersistentBody* Moved(ZavPersistentBody* body, const ZavMathPoint& face, const ZavMathVector& move) {
    ZavHoxJournalList journal;
    const ZavTopData data(&scene.configuration, &journal);
    const auto op = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, &data, body->GetBody());
    ZavMathPlane plane;
    FaceAt(body->GetBody(), face)->GetSurface()->GetPlane(plane);
    // A plane has no borders, so only the part of the move along its normal has an effect. The
    // picked face has to be planar.
    plane.Translate(move);
    op->Append(FaceAt(body->GetBody(), face), scene.factory.CreatePlane(plane));
    ZavPersistentBody* result = infra.RunTopOperatorRethrowingError(op.get(), {body});
    // The new body needs manifolds of its own before the redo runs on it; the body it came from is
    // named as their origin.
    EXPECT_EQ(infra.CreateManifolds(result, nullptr, nullptr, ZavRiloInfra::Bodies{body}), S_OK);
    return result;
  }
  Scene scene;
  // Built from scene, which therefore has to be declared before it: members are built in the order
  // of their declaration and destroyed in reverse.
  ZavRiloInfra infra{scene.factory, &scene.configuration};
  ZavPersistentBody* input = nullptr;
};

}  // namespace

TEST_F(RibbonRedo, RibbonsComeBackWhereTheirSidesMeetNow) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5);
  ZavPersistentBody* moved = Moved(Bared(round, {50, 30, 40}), {50, 30, 40}, {0, 0, 10});
  Rounds redo(scene.topData, moved, infra);
  ASSERT_EQ(redo.RunOperator(), 0);
  ZavPersistentBody* result = redo.GetResultPersistentBody();
  ASSERT_TRUE(result);
  // The block is now 50 high, and the fillet takes (1 - pi/4) * 25 * 50 = 268.252 from its 300000.
  // Six sides and one ribbon make 7 faces.
  EXPECT_TRUE(IsSolid(result->GetBody(), 299731.748, 7, 0.001));

  // The point is close to the middle of the ribbon: its axis runs through (95, 5), and 5 * cos(45
  // degrees) is about 3.54.
  ZavFace *before = FaceAt(round, {98.5, 1.5, 20}), *now = FaceAt(result->GetBody(), {98.5, 1.5, 20});
  ZavListPtrZavRiloContextualFeatureFollower followers;
  infra.GetFilletStructure()->GetListOfContextualFollower(Number, followers);
  ZavListPtrZavFace known;
  infra.GetListOfPersistentFacesRepresentation(followers[1]->GetAsBoneFollower()->GetFilletedPFaces(), result, known);
  EXPECT_EQ(known, ZavListPtrZavFace{now});

  // For the caller it is the same fillet, and its edges are the same edges.
  ZavHoxJournalList journal;
  // The journal spans removal, move and redo together, so the old ribbon has to lead to exactly
  // one face of the result.
  infra.FillHoxJournal(result, &journal, {input});
  ZavListPtrZavGeometry images;
  journal.FindLasts(before, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{now});
  // Emptied so that the face found above cannot count in the next comparison, which wants a single
  // edge.
  images.RemoveAll();
  journal.FindLasts(EdgeNear(round, {95, 0, 20}), images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{EdgeNear(result->GetBody(), {95, 0, 20})});
}

TEST_F(RibbonRedo, FindsTheEdgesHoweverTheEditChangedThem) {
  ZavBody* block = scene.Block(100, 60, 40);
  const std::vector<EdgeAt> rim = {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}};
  // The slot cuts the front top edge in two, from 0 to 45 and from 55 to 100. Only the first part
  // is rounded: 228000 + 3800 * 5 - 45 * 5.365 gives the 246758.573 below.
  const auto slotted = [&] { return scene.Cut(block, scene.Block({45, -1, 20}, {55, 61, 41})); };
  const auto mushroom = [&] { return scene.Joined(scene.Cylinder(0, 0, 20, 40), scene.Cylinder(0, 0, 30, 10, 30)); };
  // The upper 10 mm stick out from x = 90 to x = 100. Once the top has sunk to 20 it ends at x =
  // 90, at a side that it did not touch before.
  const auto undercut = [&] { return scene.Joined(scene.Block(90, 60, 40), scene.Block({0, 0, 30}, {100, 60, 40})); };
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint face;
    ZavMathVector move;
    double volume;
    int faces;
  } cases[] = {
      {"a rim goes up", scene.Filleted(block, rim, 5), {50, 30, 40}, {0, 0, 10}, 298331.120, 10},
      {"a corner goes up",
       scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5),
       {50, 30, 40},
       {0, 0, 10},
       298894.266,
       10},
      {"the other part of the edge stays sharp",
       scene.Filleted(slotted(), {{20, 0, 40}}, 5),
       {50, 0, 10},
       {0, -5, 0},
       246758.573,
       11},
      // The top sinks below the faces that it met: its new borders are rounded as the old ones were.
      {"new neighbours", scene.Filleted(undercut(), rim, 2), {50, 30, 40}, {0, 0, -20}, 107745.546, 10},
      {"new round neighbour", scene.Filleted(mushroom(), {{0, 30, 40}}, 2), {0, 0, 40}, {0, 0, -20}, 25027.280, 6},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    // The cases share one infra, so the followers of the case before would otherwise still be
    // there for this redo.
    infra.CleanFollowersForOperator(Number);
    Rounds redo(scene.topData, Moved(Bared(each.body, each.face), each.face, each.move), infra);
    ASSERT_EQ(redo.RunOperator(), 0);
    ASSERT_TRUE(redo.GetResultPersistentBody());
    EXPECT_TRUE(IsSolid(redo.GetResultPersistentBody()->GetBody(), each.volume, each.faces));
  }
}

TEST_F(RibbonRedo, SkinsKeepTheirRibbonsToo) {
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}, {100, 0, 20}}, 5);
  ZavListPtrZavFace faces;
  round->GetAllFaces(faces);
  faces.Remove(FaceAt(round, {50, 30, 40}));
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract(faces, round);
  ZavPersistentBody* bared = Bared(skin, {50, 0, 20});
  // The five sharp sides without the top: 6000 + 2 * 4000 + 2 * 2400 = 18800. It shows that both
  // ribbons were really gone before the redo.
  EXPECT_NEAR(Area(bared->GetBody()), 18800, 0.001);
  Rounds redo(scene.topData, bared, infra);
  ASSERT_EQ(redo.RunOperator(), 0);
  ASSERT_TRUE(redo.GetResultPersistentBody());
  EXPECT_NEAR(Area(redo.GetResultPersistentBody()->GetBody()), Area(skin), 0.001);
}

TEST_F(RibbonRedo, LeavesFacesAloneThatAreToBeKept) {
  ZavPersistentBody* bared =
      Bared(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {0, 60, 20}}, 5), {50, 30, 40});
  ZavListPtrZavPersistentFace kept;
  // The side x = 100 borders on the first of the two edges but not on the second, so just the edge
  // at (0, 60) may be handed over for rounding.
  infra.GetListOfPersistentFacesInContainer({FaceAt(bared->GetBody(), {100, 30, 20})}, bared, kept);
  Rounds redo(scene.topData, bared, infra);
  redo.SetPersistentFacesToKeep(kept);
  ASSERT_EQ(redo.RunOperator(), 0);
  ASSERT_EQ(redo.places.size(), 1u);
  EXPECT_EQ(redo.places[0], ZavListPtrZavEdge{EdgeNear(bared->GetBody(), {0, 60, 20})});
}

TEST_F(RibbonRedo, WhatIsLostIsNamed) {
  ZavPersistentBody* bared = Bared(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5), {50, 30, 40});
  Rounds redo(scene.topData, bared, infra);
  redo.fails = true;
  // A ribbon that cannot be built does not make the run fail: it returns 0 without a result, and
  // the loss shows in the warning, with the sharp edge as its cell.
  EXPECT_EQ(redo.RunOperator(), 0);
  EXPECT_EQ(redo.GetResultPersistentBody(), nullptr);
  ASSERT_TRUE(infra.GetLastWarning());
  EXPECT_EQ(infra.GetLastWarning()->GetKey(), "TopOpInWarningRedoFeatureLost_WNG_8807");
  EXPECT_EQ(infra.GetLastWarningCells(), ZavListPtrZavCell{EdgeNear(bared->GetBody(), {100, 0, 20})});
}

// The builder loses its way along one of these edges when that runs the other way round.
TEST(RoundsAroundAnInnerCorner, DoNotDependOnTheWayThatEdgesRun) {
  Scene scene;
  const ZavBody* angle = scene.Cut(scene.Block(50, 45, 20), scene.Block({20, 20, -1}, {51, 46, 21}));
  // A chain of three edges: along the top, down the inner corner and on along the bottom. Each
  // pass turns another one round and fillets all three.
  const std::vector<ZavMathPoint> places{{36, 20, 20}, {20, 20, 10}, {20, 32, 0}};
  for (const ZavMathPoint& turned : places) {
    const TopoDS_Edge edge = TopoDS::Edge(ZavShapeOf(*EdgeNear(angle, turned)).Oriented(TopAbs_FORWARD));
    BRepTools_ReShape exchange;
    // The new edge runs from the last vertex to the first and is put in reversed, so the wires
    // still pass it in their old sense. The edge is taken as FORWARD to give this exchange a fixed
    // reference.
    exchange.Replace(edge,
                     BRepBuilderAPI_MakeEdge(TopExp::LastVertex(edge), TopExp::FirstVertex(edge)).Edge().Reversed());
    ZavBody* body = ZavBodyOf(scene.factory, exchange.Apply(ZavShapeOf(*angle)));
    ZavListPtrZavEdge edges;
    // The exchange builds a new body, so the edges have to be looked up there again by their
    // places.
    for (const ZavMathPoint& place : places) edges.Append(EdgeNear(body, place));
    ZavDynFilletRadius radius(1.7);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, &scene.topData, body);
    op->Append({edges, {&radius}});
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}
