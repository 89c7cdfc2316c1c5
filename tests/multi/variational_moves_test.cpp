// Moves of faces, edges and corners that the rest of the body follows.

#include <gtest/gtest.h>

#include <numbers>

#include "IsSolid.h"
#include "Recognised.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDRepLabelRequest.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPRiloRunnerOperator.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavManifoldModification.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavVariationalManager.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// Fixture whose block measures 100 x 60 x 40, a volume of 240000 from which many of the expected
// values are derived. The behaviour is set on the shared topData before a test creates an operator
// from it.
class VariationalMoves : public testing::Test {
 protected:
  VariationalMoves() { scene.topData.SetDRepBehavior(&scene.behavior); }
  // Creates the operator without running it, so that a test can record its input, add further
  // groups or set modes first.
  auto Move(ZavBody* body, const ZavListPtrZavCell& cells, const ZavMathTransformation& by) {
    return ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, body, cells, by);
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

// The section across y becomes a trapezoid with a top of 110 and a bottom of 100: 105 * 40 * 60 =
// 252000. The top gets longer and the side at x = 100 leans, so there are still six faces.
TEST_F(VariationalMoves, LetTheFacesBesideAnEdgeLean) {
  ZavEdge* edge = EdgeNear(block, {100, 30, 40});
  const auto move = Move(block, {edge}, By(10, 0));
  ZavMathStream record;
  move->WriteInput(record);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_TRUE(IsSolid(move->GetResult(), 252000, 6));
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(edge, images);
  ASSERT_EQ(images.Size(), 1);
  EXPECT_TRUE(move->GetResult()->Contains(ZavCast<ZavCell>(images[1])));
  EXPECT_EQ(move->GetNbMovingEdges(), 1);
  EXPECT_TRUE(move->GetImpactDetected());
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeVariationalTransformCell), 252000, 0.01);

  // Run again, the operator starts from the block: a top of 120 gives 110 * 40 * 60 = 264000.
  // Added to the first move it would be a top of 130 and 276000.
  move->SetMathTransformation(By(20, 0));
  ASSERT_EQ(move->Run(), 0) << "the newest value, from the input again";
  EXPECT_TRUE(IsSolid(move->GetResult(), 264000, 6));
}

// The side between the edge and the round turns about the corner below that, also where another side moves as well.
TEST_F(VariationalMoves, OfASideAndAnEdgeKeepRoundsBesideTheLeaningSide) {
  ZavBody* rounded = scene.Filleted(block, {{100, 60, 20}, {0, 60, 20}}, 5);
  // The side at x = 0 goes to -5 and the edge at (100, 0) to (110, 0), while the corner at (100,
  // 60) stays. Lengths of 115 at y = 0 and 105 at y = 60 give 110 * 60 = 6600 before the rounds
  // are taken off.
  const auto move = Move(rounded, {FaceAt(rounded, {0, 30, 20})}, By(-5, 0));
  move->AppendOtherTransformation(ZavListPtrZavEdge{EdgeNear(rounded, {100, 0, 20})}, By(10, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  double area = 6600;
  // A round of radius r in a corner where the border turns by t takes r * r * (tan(t / 2) - t / 2)
  // away. A right angle loses about 5.37; at the leaning side the border turns by about 80.5
  // degrees and loses about 3.61.
  for (const double turn : {std::atan2(60, 10), std::numbers::pi / 2})  // of the border, around each round
    area -= 25 * (std::tan(turn / 2) - turn / 2);
  EXPECT_TRUE(IsSolid(move->GetResult(), 40 * area, 8));
}

TEST_F(VariationalMoves, ReachAllInstancesAndBothSidesOfAMirror) {
  ZavBody* pads = scene.Block(100, 60, 10);
  for (const double x : {10, 40, 70}) pads = scene.Joined(pads, scene.Block({x, 20, 10}, {x + 10, 40, 20}));
  ZavBody* body = Recognised(scene, pads);
  ASSERT_NE(body, nullptr);
  // The edge at x = 50 belongs to the middle pad. Raising it by 5 makes that top lean and adds a
  // wedge of 10 * 5 / 2 * 20 = 500; the other two pads have to follow, hence three times 500.
  const auto edge = Move(body, {EdgeNear(body, {50, 30, 20})}, Up(5));
  ASSERT_EQ(edge->Run(), 0) << edge->GetLastErrorText();
  EXPECT_TRUE(IsSolid(edge->GetResult(), 66000 + 3 * 500, FaceCount(pads)));

  // With the mirror plane at x = 50, what moves out by 10 on the right also moves out by 10 on the
  // left. The face gives 120 * 60 * 40 = 288000; the edge gives a top of 120 over a bottom of 100,
  // so 110 * 60 * 40 = 264000.
  ZavWumBaseServices mirrors;
  mirrors.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  for (ZavCell* cell : ZavListPtrZavCell{FaceAt(block, {100, 30, 20}), EdgeNear(block, {100, 30, 40})}) {
    const auto move = Move(block, {cell}, By(10, 0));
    move->SetWumBaseServices(&mirrors);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), cell->GetAsFace() ? 288000 : 264000, 6));
  }
}

TEST_F(VariationalMoves, TakeSeveralGroupsEachItsOwnWay) {
  const auto move = Move(block, {FaceAt(block, {50, 30, 40})}, Up(10));
  move->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(block, {100, 30, 20})}, By(5, 0));
  // A second way for the same face replaces the first: the length becomes 110, not 105 or 115, and
  // the moving areas remain two.
  move->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(block, {100, 30, 20})}, By(10, 0));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_TRUE(IsSolid(move->GetResult(), 110 * 60 * 50, 6));
  EXPECT_EQ(move->GetNbMovingAreas(), 2);
  ZavListPtrZavFace faces;
  ZavMathTransformation by;
  // Areas are counted from 0, so with two of them the index 2 is out of range and is answered with
  // an exception.
  EXPECT_THROW(move->GetDataFromMovingArea(2, faces, by), ZavHoxInputError);

  const auto lean = Move(block, {EdgeNear(block, {100, 0, 20})}, By(10, 0));  // two sides lean, the top rises
  lean->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(block, {50, 30, 40})}, Up(5));
  ASSERT_EQ(lean->Run(), 0) << lean->GetLastErrorText();
  // The base is a trapezoid of (110 + 100) / 2 * 60 = 6300, and the raised top makes it 45 high.
  EXPECT_TRUE(IsSolid(lean->GetResult(), 6300 * 45, 6));

  const auto asked = Move(block, {FaceAt(block, {50, 30, 40})}, Up(10));
  asked->SetNoTopologicalBuild();
  ASSERT_EQ(asked->Run(), 0);
  EXPECT_EQ(asked->GetResult(), nullptr) << "only told what moves";
  asked->GetDataFromMovingArea(0, faces, by);
  EXPECT_EQ(faces, ZavListPtrZavFace{FaceAt(block, {50, 30, 40})});
}

TEST_F(VariationalMoves, AreCalledInModes) {
  ZavHoxOutput moving, fixing;
  Move(block, {FaceAt(block, {50, 30, 40})}, Up(10))->Dump(moving);
  EXPECT_NE(moving.GetText().find("_CallingMode = MoveCell"), std::string::npos);
  ZavFace* top = FaceAt(block, {50, 30, 40});
  // Called with a flag in place of a transformation, the operator holds the given cells still, and
  // what moves comes in through AppendOtherTransformation.
  const auto fix = ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block, {top}, false);
  fix->Dump(fixing);
  EXPECT_NE(fixing.GetText().find("_CallingMode = ConstraintUpdate"), std::string::npos);
  fix->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(block, {100, 30, 20})}, By(10, 0));
  ASSERT_EQ(fix->Run(), 0) << fix->GetLastErrorText();
  EXPECT_TRUE(IsSolid(fix->GetResult(), 264000, 6));
  // The top is already among the cells to hold. The failed run also drops the body of the run
  // before.
  fix->AppendOtherTransformation(ZavListPtrZavFace{top}, Up(10));
  EXPECT_NE(fix->Run(), 0) << "it is to stay";
  EXPECT_EQ(fix->GetResult(), nullptr);
}

TEST_F(VariationalMoves, GetTheirWayLater) {
  const auto move = ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block,
                                                                  {FaceAt(block, {50, 30, 40})}, {});
  move->SetMathTransformation(Up(10));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_TRUE(IsSolid(move->GetResult(), 300000, 6));
}

// They are neighbours of what moves, and would be taken along.
TEST_F(VariationalMoves, KeepFixedCellsWhereTheyAre) {
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {100, 30, 20});
  // The top edge and its corner would rise with the top, so holding either fails and names it as
  // the error cell. With ifPossible set, the demand gives way and the run succeeds. The upright
  // edge may be extended along its own line and the side within its own plane, which still counts
  // as fixed.
  const struct {
    ZavCell* fixed;
    bool ifPossible, succeeds;
  } cases[] = {{EdgeNear(block, {100, 30, 40}), false, false},
               {VertexNear(block, {100, 60, 40}), false, false},
               {EdgeNear(block, {100, 30, 40}), true, true},
               {EdgeNear(block, {100, 60, 20}), false, true},  // becomes longer
               {side, false, true}};
  for (const auto& [fixed, ifPossible, succeeds] : cases) {
    SCOPED_TRACE(testing::Message() << "dimension " << fixed->GetDimension() << (ifPossible ? ", if possible" : ""));
    const auto move =
        ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block, {fixed}, ifPossible);
    move->AppendOtherTransformation(ZavListPtrZavFace{top}, Up(10));
    EXPECT_EQ(move->Run() == 0, succeeds) << move->GetLastErrorText();
    EXPECT_EQ(move->GetResult() != nullptr, succeeds);
    EXPECT_EQ(move->GetLastErrorCells(), succeeds ? ZavListPtrZavCell() : ZavListPtrZavCell{fixed});
  }
  const auto lean = ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block, {side}, false);
  lean->AppendOtherTransformation(ZavListPtrZavEdge{EdgeNear(block, {100, 30, 40})}, By(10, 0));
  EXPECT_NE(lean->Run(), 0) << "the side would lean";
}

// The skin is 100 x 60, at z = 40; its border edge at x = 100 moves.
TEST_F(VariationalMoves, OfBordersChangeSkins) {
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(block, {50, 30, 40})}, block);
  ZavBody *beside = scene.Block({130, -50, 0}, {150, 100, 100}), *above = scene.Block({-50, -50, 70}, {150, 100, 100});
  ZavCell *border = EdgeNear(skin, {100, 30, 40}), *corner = VertexNear(skin, {100, 60, 40});
  const ZavMathAxis hinge({100, 0, 50}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  constexpr auto None = ZavRiloShapeRevolPrismMode_None, Prism = ZavRiloShapeRevolPrismMode_Prism,
                 Revolution = ZavRiloShapeRevolPrismMode_Revolution;
  // An edge moved in the plane of the skin changes its length, as in 110 * 60 = 6600; the corner
  // alone adds a triangle of 10 * 60 / 2 = 300. With a body to reach, the transformation gives the
  // direction: x = 130 makes 130 * 60 = 7800, and z = 70 makes a wall of 30 * 60 = 1800 on the
  // 6000. The tube has a radius of 10, from z = 40 to the hinge at 50, so its quarter is 5 * pi
  // long and 60 wide: 300 * pi.
  const struct {
    const char* name;
    ZavCell* cell;
    ZavMathTransformation by;
    ZavRiloShapeRevolPrismMode wall;
    ZavBody* upTo;
    double area;  // 0: refused
    int faces;
  } cases[] = {{"longer", border, By(10, 0), None, nullptr, 6600, 1},
               {"shorter", border, By(-10, 0), None, nullptr, 5400, 1},
               {"a corner pulled out", corner, By(10, 0), None, nullptr, 6300, 1},
               {"up to a body", border, By(1, 0), None, beside, 7800, 1},
               {"a wall", border, Up(10), Prism, nullptr, 6600, 2},
               {"a wall up to a body", border, Up(1), Prism, above, 7800, 2},
               {"a quarter of a tube", border, {}, Revolution, nullptr, 6000 + 300 * std::numbers::pi, 2},
               {"a wall behind a corner", corner, Up(10), Prism, nullptr, 0, 0}};
  for (const auto& [name, cell, by, wall, upTo, area, faces] : cases) {
    SCOPED_TRACE(name);
    const auto move = Move(skin, {cell}, by);
    if (upTo) move->SetUpToBody(by, upTo);
    move->SetRevolPrismMode(wall, wall == Revolution ? std::numbers::pi / 2 : 0, &hinge);
    ZavMathStream record;
    move->WriteInput(record);
    EXPECT_EQ(move->Run() == 0, area > 0) << move->GetLastErrorText();
    ASSERT_EQ(move->GetResult() != nullptr, area > 0);
    if (!area) continue;
    EXPECT_TRUE(IsValid(move->GetResult()));
    EXPECT_NEAR(Area(move->GetResult()), area, 0.01);
    EXPECT_EQ(FaceCount(move->GetResult()), faces);
    RecordToRead stream(record);
    const auto again = ZavLoadRiloShapeVariationalTransformCell(stream);
    ASSERT_EQ(again->Run(), 0) << again->GetLastErrorText();
    EXPECT_NEAR(Area(again->GetResult()), area, 0.01);
  }
  // The corner is an end of the border and is named besides it. It moves by 10 once, not twice, so
  // the added strip is 10 * 60.
  const auto together = Move(skin, {border, corner}, By(10, 0));
  ASSERT_EQ(together->Run(), 0) << together->GetLastErrorText();
  EXPECT_NEAR(Area(together->GetResult()), 6600, 0.01) << "an edge with its own end";
  const auto inside = Move(block, {EdgeNear(block, {100, 30, 40})}, Up(10));
  inside->SetRevolPrismMode(Prism);
  EXPECT_NE(inside->Run(), 0) << "a solid has no place for a wall";
  EXPECT_EQ(inside->GetResult(), nullptr);
  const auto lifted = Move(block, {FaceAt(block, {50, 30, 40})}, Up(1));
  lifted->SetUpToBody(Up(1), above);
  EXPECT_NE(lifted->Run(), 0) << "only what is extruded can end on a body";
}

TEST_F(VariationalMoves, OfPointsTakeTheLinesOfAWireAlong) {
  ZavBody* angle = ZavfynBodyUtil::CreateBodyByExtract(
      ZavListPtrZavCell{EdgeNear(block, {50, 0, 40}), EdgeNear(block, {100, 30, 40})}, block);
  // The two edges meet at (100, 0, 40), which moves to (100, 30, 40). The free ends stay, so one
  // line stretches to the hypotenuse of 100 and 30 and the other shrinks from 60 to 30.
  const auto move = Move(angle, {VertexNear(angle, {100, 0, 40})}, By(0, 30));
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  ZavListPtrZavEdge lines;
  move->GetResult()->GetAllEdges(lines);
  ASSERT_EQ(lines.Size(), 2);
  EXPECT_NEAR(lines[1]->GetLength() + lines[2]->GetLength(), std::hypot(100, 30) + 30, 1e-6);
}

// Where a drag begins.
TEST_F(VariationalMoves, ThatLeadNowhereGiveTheInputBack) {
  const ZavListPtrZavCell cells = {FaceAt(block, {50, 30, 40}), EdgeNear(block, {100, 30, 40}),
                                   VertexNear(block, {100, 60, 40})};
  for (ZavCell* cell : cells) {
    const auto move = Move(block, {cell}, ZavMathTransformation());
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), 240000, 6));
  }
}

// The bevel stays where it is while the sides beside it get longer.
TEST_F(VariationalMoves, NameFeaturesOfTheResult) {
  ZavBody* round = scene.Chamfered(scene.Filleted(block, {{50, 0, 40}}, 5), {{0, 60, 20}}, 2);
  const auto describe = ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, round);
  ASSERT_EQ(describe->Run(), 0);
  // Points on the two features: the middle of the round of 5 lies at 5 - 5 * sqrt(0.5), about 1.5,
  // from both faces beside it, and that of the bevel of 2 lies at 1. They serve for the result
  // too, since the move shifts the side at x = 100 and leaves these places alone.
  const std::pair<const char*, ZavMathPoint> names[] = {{"Grip", {50, 1.5, 38.5}}, {"Edge", {1, 59, 20}}};
  const auto requestFor = [&](ZavBody* body, const auto& named) {
    return SharedPtr<ZavDRepLabelRequest>::Take(new ZavDRepLabelRequest(
        body, body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, named.second)), named.first));
  };
  ZavBody* live = describe->GetResult();
  const auto move = Move(live, {FaceAt(live, {100, 30, 20})}, By(10, 0));
  EXPECT_EQ(move->AppendDRepLabelRequest({}), E_FAIL);
  for (const auto& named : names) EXPECT_EQ(move->AppendDRepLabelRequest({requestFor(live, named).get()}), S_OK);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  ZavBody* result = move->GetResult();
  for (const auto& [name, place] : names) {
    SCOPED_TRACE(name);
    ZavListPtrZavFace faces;
    const ZavManifold* found = ZavJexDRepLabelUtilities().GetManifold(name, {result});
    ASSERT_NE(found, nullptr);
    ZavCast<ZavDeclarativeManifold>(found)->GetFaces(faces);
    EXPECT_EQ(faces, ZavListPtrZavFace{FaceAt(result, place)});
  }

  // Moves the side back from x = 110 and takes one name off. The request to remove is made for the
  // body of the first move, and the other name has to survive.
  const auto back = Move(result, {FaceAt(result, {110, 30, 20})}, By(-10, 0));
  EXPECT_EQ(back->RemoveDRepLabelRequest({requestFor(result, names[0]).get()}), S_OK);
  ASSERT_EQ(back->Run(), 0) << back->GetLastErrorText();
  EXPECT_EQ(ZavJexDRepLabelUtilities().GetManifold("Grip", {back->GetResult()}), nullptr);
  EXPECT_NE(ZavJexDRepLabelUtilities().GetManifold("Edge", {back->GetResult()}), nullptr);
}

// A round of 8 leads a smaller one smoothly around the corner. When that gets larger, it falls into two, one on each
// edge.
TEST_F(VariationalMoves, NameTheFirstPieceOfAFeatureThatFallsApart) {
  const auto describe = ZavCreateBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(scene.Filleted(block, {{0, 30, 40}}, 8), {{50, 0, 40}}, 7));
  ASSERT_EQ(describe->Run(), 0);
  ZavBody* live = describe->GetResult();
  ZavDeclarativeManifold* fillet = live->GetLiveBody()->GetDeclarativeManifold(FaceAt(live, {50, 2, 38}));
  const auto value =
      SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldValue(ZavManifoldParameter::FilletRadius, fillet, 9.));
  // The modification carries both the new radius and the name, so it can be handed over as a label
  // request, without a cell to move. The name must still lead to a manifold after the split.
  const auto grip = SharedPtr<ZavManifoldModification>::Take(new ZavManifoldModification(live, value.get(), "Grip"));
  const auto move = Move(live, {}, {});
  ASSERT_EQ(move->AppendDRepLabelRequest({grip.get()}), S_OK);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_NE(ZavJexDRepLabelUtilities().GetManifold("Grip", {move->GetResult()}), nullptr);
}

// The edge at y = 0 is rounded at 5; the side at x = 100 makes it longer.
TEST_F(VariationalMoves, GiveFeaturesNewValuesOnTheWay) {
  const auto describe =
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, scene.Filleted(block, {{50, 0, 40}}, 5));
  ASSERT_EQ(describe->Run(), 0);
  ZavBody* live = describe->GetResult();
  ZavDeclarativeManifold* fillet = live->GetLiveBody()->GetDeclarativeManifold(FaceAt(live, {50, 1.5, 38.5}));
  const auto changeTo = [&](double radius, const char* name) {
    const auto value =
        SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldValue(ZavManifoldParameter::FilletRadius, fillet, radius));
    return SharedPtr<ZavManifoldModification>::Take(new ZavManifoldModification(live, value.get(), name));
  };
  const double corner = 1 - std::numbers::pi / 4;
  for (const double out : {0., 10.}) {
    SCOPED_TRACE(out);
    const ZavListPtrZavCell cells = out > 0 ? ZavListPtrZavCell{FaceAt(live, {100, 30, 20})} : ZavListPtrZavCell();
    const auto move = Move(live, cells, By(out, 0));
    EXPECT_EQ(move->AppendManifoldModification({}), 1);
    EXPECT_EQ(move->AppendManifoldModification({changeTo(8, "").get()}), 0);
    ZavMathStream record;
    move->WriteInput(record);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // A round of radius r takes r * r * (1 - pi / 4) from the section of 60 * 40 = 2400. For the
    // radius of 8 that is about 13.73, so the volume is about 238627 at length 100 and 262489 at
    // 110.
    const double volume = (100 + out) * (2400 - 64 * corner);
    EXPECT_TRUE(IsSolid(move->GetResult(), volume, 7));
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeVariationalTransformCell), volume, 0.01);
  }

  const auto named = Move(live, {FaceAt(live, {100, 30, 20})}, By(10, 0));
  // One object given as a label request sets the radius to 6 and the name at once, while the side
  // moves: 36 takes the place of 64.
  ASSERT_EQ(named->AppendDRepLabelRequest({changeTo(6, "Grip").get()}), S_OK);
  ASSERT_EQ(named->Run(), 0) << named->GetLastErrorText();
  EXPECT_TRUE(IsSolid(named->GetResult(), 110 * (2400 - 36 * corner), 7));
  EXPECT_NE(ZavJexDRepLabelUtilities().GetManifold("Grip", {named->GetResult()}), nullptr);

  const auto tooLarge = Move(live, {}, ZavMathTransformation());
  // A radius of 70 is more than the 60 and 40 of the two faces beside the edge, so the fillet does
  // not fit; no body is left behind.
  tooLarge->AppendManifoldModification({changeTo(70, "").get()});
  EXPECT_NE(tooLarge->Run(), 0);
  EXPECT_EQ(tooLarge->GetResult(), nullptr);
}

// Both blocks have a rounded edge; the operator works on the first one.
TEST_F(VariationalMoves, GiveFeaturesOfSeveralBodiesNewValues) {
  ZavListPtrZavBody bodies;
  // The list handed to the operator holds plain pointers; this vector keeps the modifications
  // alive until the run is over.
  std::vector<SharedPtr<ZavManifoldModification>> changes;
  ZavListPtrZavManifoldModification asked;
  for (const double x : {0., 200.}) {
    ZavBody* round = scene.Filleted(scene.Block({x, 0, 0}, {x + 100, 60, 40}), {{x + 50, 0, 40}}, 5);
    const auto describe = ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, round);
    ASSERT_EQ(describe->Run(), 0);
    bodies.Append(describe->GetResult());
    ZavDeclarativeManifold* fillet = describe->GetResult()->GetLiveBody()->GetDeclarativeManifold(
        FaceAt(describe->GetResult(), {x + 50, 1.5, 38.5}));
    const auto radius =
        SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldValue(ZavManifoldParameter::FilletRadius, fillet, 8.));
    changes.push_back(
        SharedPtr<ZavManifoldModification>::Take(new ZavManifoldModification(describe->GetResult(), radius.get(), "")));
    asked.Append(changes.back().get());
  }
  // The operator is created for the first body, yet the modifications name features of both, so
  // both come back from GetBodyResults with a radius of 8.
  const auto change = Move(bodies[1], {}, {});
  change->AppendManifoldModification(asked);
  ASSERT_EQ(change->Run(), 0) << change->GetLastErrorText();
  ZavListPtrZavBody results;
  change->GetBodyResults(results);
  ASSERT_EQ(results.Size(), 2);
  for (ZavBody* result : results) EXPECT_TRUE(IsSolid(result, 100 * (2400 - 64 * (1 - std::numbers::pi / 4)), 7));
}

TEST_F(VariationalMoves, DescribeTheSessionForAnotherIndustry) {
  const auto industry = [&](int which) {
    return SharedPtr<ZavDeclarativeContext>::Take(
        ZavDeclarativeContext::ZavCreateDeclarativeContext(which, &scene.configuration, &scene.factory));
  };
  // The contexts come before the behaviours that get plain pointers to them, and so are destroyed
  // after them.
  const auto plastic = industry(ZavIndustry_Plastic), metal = industry(ZavIndustry_PowerTrain);
  ZavDRepBehavior before(plastic.get(), ZavDRepBehavior::DirectEditing),
      after(metal.get(), ZavDRepBehavior::DirectEditing);
  ZavListPtrZavBody session;
  for (const double x : {0., 200.}) {
    const auto describe =
        ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, scene.Block({x, 0, 0}, {x + 50, 50, 50}));
    describe->SetDRepBehavior(&before);
    ASSERT_EQ(describe->Run(), 0);
    session.Append(describe->GetResult());
  }
  // No cell moves. The bodies of the session are handed over as a whole, and the one the operator
  // was not created for has to change to the new industry too.
  const auto change = Move(session[1], {}, {});
  change->SetDRepBehavior(&after);
  change->SetBodiesInSession(session);
  ASSERT_EQ(change->Run(), 0) << change->GetLastErrorText();
  ZavListPtrZavBody results;
  change->GetBodyResults(results);
  ASSERT_EQ(results.Size(), 2);
  for (const ZavBody* result : results) EXPECT_EQ(result->GetLiveBody()->GetIndustry(), ZavIndustry_PowerTrain);
}

// What somebody else has made of the input in the meantime.
TEST_F(VariationalMoves, MayGoOnFromAnotherBody) {
  const auto first = Move(block, {FaceAt(block, {50, 30, 40})}, Up(10));
  ASSERT_EQ(first->Run(), 0);
  ZavBody* higher = first->GetResult();
  ZavHoxJournalList journal(&scene.configuration), way(&scene.configuration);
  // Copied after the first run, so that it holds how the block became the higher body. The
  // operators below write to a journal of their own.
  scene.journal.Duplicate(&way);
  const ZavTopData data(&scene.configuration, &journal);
  for (const ZavBody* named : {higher, block}) {  // its cells or those of the input
    journal.RemoveAll();
    const auto second = ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &data, block,
                                                                      {FaceAt(named, {100, 30, 20})}, By(10, 0));
    second->SetDRepBehavior(&scene.behavior);
    // The operator was created for the block but continues from the higher body; the journal copy
    // tells how the cells of the two correspond. The result unites both moves: 110 * 60 * 50 =
    // 330000.
    second->AppendWorkBody(higher, &way);
    ASSERT_EQ(second->Run(), 0) << second->GetLastErrorText();
    EXPECT_TRUE(IsSolid(second->GetResult(), 110 * 60 * 50, 6));
    ZavListPtrZavGeometry images;
    journal.FindLasts(FaceAt(block, {50, 30, 40}), images);
    EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(second->GetResult(), {50, 30, 50})});
  }
}

TEST_F(VariationalMoves, InALargerEditMayNameCellsOfEarlierBodies) {
  ZavRiloInfra infra(scene.factory, &scene.configuration);
  infra.SetDRepBehavior(&scene.behavior);
  ZavPersistentBody* input = infra.AppendInputBody(block);
  // The face is picked on the original block whichever body is moved, so a later step can name a
  // cell from before its own input.
  const auto moveIn = [&](ZavPersistentBody* body, const ZavMathPoint& face, const ZavMathTransformation& by) {
    return ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, body, {FaceAt(block, face)},
                                                         by, infra);
  };
  ZavPersistentBody *higher = nullptr, *wider = nullptr;
  ASSERT_EQ(infra.RunSameInfraOperator(moveIn(input, {50, 30, 40}, Up(10)).get(), higher, nullptr), 0);
  const auto next = moveIn(higher, {50, 30, 40}, Up(5));
  // Pairs the input with the body made from it, so that the face of the block can be followed to
  // the one at z = 50. That top rises by 5 more, which gives 100 * 60 * 55.
  next->SetAssociatedPersistentBodyListForCellTracker({input}, {higher});
  ASSERT_EQ(infra.RunSameInfraOperator(next.get(), wider, nullptr), 0) << next->GetLastErrorText();
  EXPECT_TRUE(IsSolid(wider->GetBody(), 100 * 60 * 55, 6));
}

// Its edges go with it when it comes off.
TEST_F(VariationalMoves, LeaveEdgesOfChamfersAlone) {
  ZavBody* body = scene.Chamfered(block, {{50, 0, 40}}, 5);
  ZavEdge* edge = EdgeNear(body, {50, 0, 35});
  const auto move = Move(body, {edge}, By(0, -2));
  EXPECT_NE(move->Run(), 0);
  EXPECT_EQ(move->GetResult(), nullptr);
  EXPECT_EQ(move->GetLastError()->GetKey(), "TopOpInNoContextualMoveLiveOpe_ERR_8414");
  EXPECT_EQ(move->GetLastErrorCells(), ZavListPtrZavCell{edge});
}

// A plate with round ends: the ends touch both long sides smoothly.
// A program's own object, which notes what it is to move.
struct OwnRunner : ZavBaseUnknown {
  // Gives one interface of the object. Reference counting and interface queries go to the whole,
  // so that the parts share one count and a client can get from either interface to the other.
  template <class Interface>
  struct Part : Interface {
    explicit Part(OwnRunner& whole) : whole(whole) {}
    HRESULT QueryInterface(const GUID& identifier, void** object) override {
      return whole.QueryInterface(identifier, object);
    }
    unsigned long AddRef() override { return whole.AddRef(); }
    unsigned long Release() override { return whole.Release(); }
    const ZavHoxItfMetaClass& GetItfMetaClass() const override { return Interface::ItfMetaClass; }
    ZavHoxItfInternalData& GetInternalData() override { return data; }
    // A plain reference: the part is a member of the whole, and a counted one would keep the
    // object alive through itself.
    OwnRunner& whole;
    ZavHoxItfInternalData data;
  };
  struct Moves : Part<ZavIPRiloRunnerOperator> {
    using Part::Part;
    HRESULT AppendTransfo(const ZavListPtrZavCell& cells, const ZavMathTransformation& way) override {
      whole.moved = cells, whole.way = way.GetTranslation();
      return S_OK;
    }
    int GetInterruptLevel() override { return 0; }
    void SetWumBaseServices(ZavWumBaseServices*) override {}
    void SetDRepBehavior(ZavDRepBehavior*) override {}
    void SetPreviewMode(bool) override {}
  };
  struct Runs : Part<ZavIPJexRunnerOperator> {
    using Part::Part;
    int Run() override { return whole.result ? 0 : E_FAIL; }
    ZavBody* GetResult() override { return whole.result; }
    ZavHoxJournalList* GetCMJournal() override { return nullptr; }
    void GetInputBodies(ZavListPtrZavBody&, ZavListPtrZavBody&) override {}
  };
  // Follows the COM rule: an interface that is handed out is counted for the caller, an unknown
  // one gives null and E_NOINTERFACE. The cast to void* gives the branches a common type.
  HRESULT QueryInterface(const GUID& identifier, void** object) override {
    *object = identifier == IID_ZavIPRiloRunnerOperator  ? static_cast<void*>(&moves)
              : identifier == IID_ZavIPJexRunnerOperator ? &runs
                                                         : nullptr;
    if (*object) AddRef();
    return *object ? S_OK : E_NOINTERFACE;
  }
  Moves moves{*this};
  Runs runs{*this};
  ZavListPtrZavCell moved;
  ZavMathVector way{0, 0, 0};
  ZavBody* result = nullptr;
};

TEST_F(VariationalMoves, AreLeftToARunnerThatIsLinkedToTheBody) {
  const auto runner = SharedPtr<OwnRunner>::Take(new OwnRunner);
  ZavRiloShapeBodySystem part(nullptr, nullptr, nullptr, block);
  part.SetLinkedObject(runner.get(), block);
  ZavFace* side = FaceAt(block, {100, 30, 20});
  // The runner's body is 120 long, while a move of the side by 10 would make 110, so 288000 shows
  // that the result comes from the runner. In the second pass the runner has no body and fails,
  // and the operator reports that instead of moving the face itself.
  for (ZavBody* result : {scene.Block(120, 60, 40), static_cast<ZavBody*>(nullptr)}) {
    runner->result = result;
    const auto move = Move(block, {side}, By(10, 0));
    move->SetAllBodySystemsInSession({&part});
    EXPECT_EQ(move->Run() == 0, result != nullptr) << move->GetLastErrorText();
    EXPECT_EQ(runner->moved, ZavListPtrZavCell{side});
    EXPECT_EQ(runner->way.GetX(), 10);
    if (result)
      EXPECT_NEAR(Volume(move->GetResult()), 288000, 0.01);
    else
      EXPECT_NE(move->GetLastErrorText().find("linked"), std::string::npos) << move->GetLastErrorText();
  }
}

TEST_F(VariationalMoves, ThatNeedSolvingAreRefusedByName) {
  ZavBody* plate = scene.Joined(scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(0, 30, 30, 10)),
                                scene.Cylinder(100, 30, 30, 10));
  ZavVariationalManager manager;
  ZavFace *side = FaceAt(plate, {50, 60, 5}), *top = FaceAt(plate, {50, 30, 10});
  // The ends have a radius of 30, half the width. To go on touching both sides when these are 70
  // apart they would need 35, so the manager refuses and names the opposite side as the cell
  // concerned.
  manager.SetFirstGeometriesToMove({side}, plate, By(0, 10));
  EXPECT_NE(manager.Run(), 0);
  ASSERT_NE(manager.GetError(), nullptr);
  EXPECT_EQ(manager.GetError()->GetCells(), ZavListPtrZavCell{FaceAt(plate, {50, 0, 5})});
  ZavVariationalManager upright;
  // Upwards the round ends just get longer along their axes, so nothing needs solving and the
  // first group holds the top by itself.
  upright.SetFirstGeometriesToMove({top}, plate, Up(10));
  ASSERT_EQ(upright.Run(), 0);
  EXPECT_EQ(upright.GetFinalGeometriesToMove()[0].cells, ZavListPtrZavCell{top});
}

}  // namespace
