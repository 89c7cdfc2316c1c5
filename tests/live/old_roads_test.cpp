// Models that were made with an older configuration are edited as they were then, and give the same solids.

#include <gtest/gtest.h>

#include <vector>

#include "IsSolid.h"
#include "Roads.h"
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavLiveBody.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"

namespace {

// Edits small solids under several configurations and compares what comes out with volumes and
// face counts worked out beforehand. A Scene supplies the factory, the data and the bodies; the
// helpers create an operator, hand it the scene's behavior, run it and return the new body, or
// null when Run reports an error. An edit leaves its input usable, so one block or rounded body
// serves several edits in a row. The switches have to be in force while the operators run, so
// scoped locals hold them for as long as their case lasts.
ZavBody* Result(ZavRiloShapeOperator& op, Scene& scene) {
  op.SetDRepBehavior(&scene.behavior);
  return op.Run() == 0 ? op.GetResult() : nullptr;
}

// The face is found by a point, so the body needs its top at that height over (50, 30). The
// operator is a temporary that is gone on return, while callers go on using its body.
ZavBody* Raised(Scene& scene, ZavBody* body, double height, double by = 5) {
  return Result(*ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                    {FaceAt(body, {50, 30, height})}, Up(by)),
                scene);
}

ZavListPtrZavFace RoundFacesOf(const ZavBody* body) {
  ZavListPtrZavFace all, round;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (!face->GetSurface()->IsPlane()) round.Append(face);
  return round;
}

ZavBody* Erased(Scene& scene, ZavBody* body, const ZavListPtrZavFace& faces) {
  return Result(*ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, faces), scene);
}

}  // namespace

TEST(OldRoads, LeadToTheSameSolids) {
  for (const Road& road : AllRoads()) {
    SCOPED_TRACE(road.name);
    Scene scene;
    // Declared after the scene because it needs the scene's configuration, and therefore destroyed
    // before that configuration goes.
    const RoadTaken taken(road, scene.configuration);
    ZavBody* block = scene.Block(100, 60, 40);
    EXPECT_TRUE(IsSolid(Raised(scene, block, 40), 270000, 6));
    // A round of radius 5 takes (1 - pi/4) * 25 = 5.365 off the cross-section, or 536.505 over a
    // length of 100. 270000 - 536.505 = 269463.495 holds only if the round went up with the top at
    // its old size.
    EXPECT_TRUE(IsSolid(Raised(scene, scene.Filleted(block, {{50, 0, 40}}, 5), 40), 269463.495, 7));
    EXPECT_TRUE(IsSolid(Raised(scene, scene.Chamfered(block, {{50, 0, 40}}, 5), 40), 268750, 7));
    // The three edges meet in one corner, so a piece of a sphere joins the rounds: 6 + 3 + 1 = 10
    // faces. After the move the rounds are 95, 55 and 40 long; 190 * 5.365 and 59.550 for the
    // corner make 1078.909 less than 270000.
    EXPECT_TRUE(
        IsSolid(Raised(scene, scene.Filleted(block, {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5), 40), 268921.091, 10));

    // Rounding the uprights first makes the outline of the top smooth, so one picked edge carries
    // the second round right around: 6 + 4 + 8 = 18 faces.
    ZavBody* rounded = scene.Filleted(scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 8),
                                      {{50, 0, 40}}, 3);
    EXPECT_TRUE(IsSolid(rounded, 237219.083, 18));
    EXPECT_TRUE(IsSolid(Raised(scene, rounded, 40), 266944.393, 18));

    EXPECT_TRUE(IsSolid(Erased(scene, rounded, RoundFacesOf(rounded)), 240000, 6));
    ZavListPtrZavFace all;
    rounded->GetAllFaces(all);
    // Taking away the whole skin is expected to succeed with a body that has no domains, unlike
    // the null of a failed run.
    const ZavBody* nothing = Erased(scene, rounded, all);
    EXPECT_TRUE(nothing && nothing->GetNbDomains() == 0);

    // All built in one go: one goes, and leaves a sharp edge.
    std::vector<EdgeAt> edges{{0, 0, 20},    {100, 0, 20}, {0, 60, 20}, {100, 60, 20},
                              {100, 30, 40}, {50, 60, 40}, {0, 30, 40}};
    const double withoutOne = Volume(scene.Filleted(block, edges, 5));
    edges.push_back({50, 0, 40});
    ZavBody* atOnce = scene.Filleted(block, edges, 5);
    // The axis of the round runs at y = 5, z = 35; its middle lies 5 / sqrt(2) = 3.54 from there
    // on both axes. Left are 6 flat faces, 7 rounds and the 2 corners where three rounds still
    // meet.
    EXPECT_TRUE(IsSolid(Erased(scene, atOnce, {FaceAt(atOnce, {50, 1.46, 38.54})}), withoutOne, 15));

    // The second one runs on over the first and down the upright edge.
    ZavBody* twice = scene.Filleted(scene.Filleted(block, {{100, 30, 40}}, 5), {{50, 0, 40}}, 3);
    EXPECT_TRUE(IsSolid(twice, 239413.877, 10));
    // The upright round takes 9 * (1 - pi/4) = 1.931 off the footprint, so the move adds 5998.069
    // * 5 = 29990.343.
    EXPECT_TRUE(IsSolid(Raised(scene, twice, 40), 269404.220, 10));
    EXPECT_TRUE(IsSolid(Erased(scene, twice, RoundFacesOf(twice)), 240000, 6));

    // One lip of a round groove goes; the groove and the other lip stay.
    ZavBody* groove = scene.Cut(block, scene.Cylinder(50, 0, 5, 60, -10));
    ZavBody* lips = scene.Filleted(groove, {{45, 0, 20}, {55, 0, 20}}, 2);
    // The groove splits the front face in two, which gives 7 flat faces, the groove and the
    // remaining lip.
    EXPECT_TRUE(IsSolid(Erased(scene, lips, {FaceAt(lips, {44.6, 0.6, 20})}),
                        Volume(scene.Filleted(groove, {{55, 0, 20}}, 2)), 9));

    ZavBody* boss =
        scene.Filleted(scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(50, 30, 15, 25)), {{50, 45, 10}}, 3);
    EXPECT_TRUE(IsSolid(boss, 70793.039, 11));
    EXPECT_TRUE(IsSolid(Raised(scene, boss, 25), 74327.331, 11));
    EXPECT_TRUE(
        IsSolid(Erased(scene, boss, {FaceAt(boss, {50, 45.9, 10.9}), FaceAt(boss, {50, 14.1, 10.9})}), 70602.875, 9));
  }
}

// Then one operator moves what lies in all domains of a body, instead of one for each.
TEST(OldRoads, MoveAllDomainsAtOnce) {
  const struct {
    const char* name;
    int level, value, application;
  } roads[] = {{"never", 56, 0, ZavDRepBehavior::DirectEditing},
               {"when there are several", 56, 1, ZavDRepBehavior::DirectEditing},
               {"always", 51, 1, ZavDRepBehavior::DirectEditingOfImports}};
  for (const auto& [name, level, value, application] : roads) {
    SCOPED_TRACE(name);
    const auto road = ZavScopedSwitch::Level(level, value);
    Scene scene;
    scene.behavior = ZavDRepBehavior(nullptr, application);
    ZavBody* two = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(
        {scene.Block({0, 0, 0}, {100, 60, 40}), scene.Block({200, 0, 0}, {300, 60, 40})});
    const ZavListPtrZavFace tops{FaceAt(two, {50, 30, 40}), FaceAt(two, {250, 30, 40})};
    auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, two, tops, Up(5));
    EXPECT_TRUE(IsSolid(Result(*move, scene), 540000, 12));
    // The same operator runs again from its original input: 480000 + 12000 * 10 = 600000. Were the
    // moves added up, it would be 660000.
    move->SetMathTransformation(Up(10));
    EXPECT_TRUE(IsSolid(Result(*move, scene), 600000, 12));

    ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
    const auto offset = [&](const ZavMathPoint& at, double by) {
      const auto op = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, at)});
      op->SetThicknessValue(by);
      return Result(*op, scene);
    };
    // A positive value adds material, so the hole shrinks to radius 4, and the picked half of its
    // wall takes the other half along: 60000 - 160 * pi.
    EXPECT_TRUE(IsSolid(offset({55, 30, 5}, 1), 59497.345, 8));
    EXPECT_TRUE(IsSolid(offset({20, 30, 10}, -2), 47371.681, 8));
  }
}

// Such patterns have no reference that is edited for all: each instance is.
TEST(OldRoads, EditPatternsInstanceByInstance) {
  const auto repeated = ZavScopedSwitch::Level(64, 1);
  Scene scene;
  std::vector<Hole> holes;
  for (const double y : {20, 60})
    for (const double x : {20, 60, 100}) holes.push_back({x, y, 5});
  ZavBody* plate = scene.Drilled(scene.Block(120, 80, 10), holes);
  const auto describer =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, plate, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(describer->Run(), 0);
  // The faces below must come from this described body, since the pattern is declared on its live
  // body.
  plate = describer->GetResult();
  std::vector<ZavListPtrZavFace> walls;
  for (const Hole& hole : holes)
    walls.push_back({FaceAt(plate, {hole.x, hole.y + 5, 5}), FaceAt(plate, {hole.x, hole.y - 5, 5})});
  const auto grid = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(6, ZavMathVector(40, 0, 0), ZavPatternBuilding_Iso));
  // The single step of 40 along x fits the first row only. Instances 3 to 5 start the second row,
  // in the same order as the holes: instance 4 is moved by (40, 40) to (60, 60).
  for (short i = 3; i < 6; ++i)
    grid->SetInstanceTransformation(i, ZavMathTransformation(ZavMathVector(40. * (i - 3), 40, 0)));
  ASSERT_NE(ZavRiloPatternUtilities::DeclarePattern(*plate->GetLiveBody(), walls, grid), nullptr);
  const auto wider = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, plate, walls[1]);
  wider->SetThicknessValue(-1);
  // One hole was picked, yet all six grow to radius 6: 96000 - 6 * 360 * pi.
  EXPECT_TRUE(IsSolid(Result(*wider, scene), 89214.160, 18));
}

// What a body is known as depends on what it is edited for.
TEST(OldRoads, DescriptionsDoNotAge) {
  for (const bool before : {false, true}) {
    Scene scene;
    const RoadTaken taken({"", {{"IsOudatedBody", before ? 1 : ZavHoxVersionLevel_Current}}}, scene.configuration);
    ZavBody* known = Raised(scene, scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5), 40);
    ZavDRepBehavior imports(nullptr, ZavDRepBehavior::DirectEditingOfImports);
    const auto op =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, known, {FaceAt(known, {50, 30, 45})}, Up(5));
    // Set by hand, because Result() would put the scene's own behavior in place.
    op->SetDRepBehavior(&imports);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetDRepOptions()->application,
              before ? ZavDRepBehavior::DirectEditing : ZavDRepBehavior::DirectEditingOfImports);
  }
}

// A switch finds the features of plain solids also where nobody asks for them, and forgets none that are known.
TEST(OldRoads, FindFeaturesForWhateverASolidIsEditedFor) {
  const auto always = ZavScopedSwitch::Level(22, 1);
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                    {FaceAt(block, {100, 30, 20})}, 5 * ZavDegreeToRadian);
  // The bottom keeps its outline, so at half height the side has come in by 20 * tan(5 degrees) =
  // 1.75, close to the x = 98 that is looked up below.
  draft->SetNeutral({FaceAt(block, {50, 30, 0})});
  ZavBody* leaning = Result(*draft, scene);
  ASSERT_TRUE(leaning);
  const ZavBody* raised = Raised(scene, leaning, 40);
  ASSERT_TRUE(raised);
  ZavDeclarativeManifold* side = raised->GetLiveBody()->GetDeclarativeManifold(FaceAt(raised, {98, 30, 20}));
  EXPECT_TRUE(side && side->GetAsDraftManifold());

  scene.behavior = ZavDRepBehavior(nullptr, ZavDRepBehavior::None);
  const ZavBody* plain = Raised(scene, scene.Filleted(block, {{50, 0, 40}}, 5), 40);
  EXPECT_TRUE(IsSolid(plain, 269463.495, 7));
  EXPECT_TRUE(plain && plain->GetLiveBody());
}
