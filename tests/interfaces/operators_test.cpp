// Operators that are reached through their interfaces alone.

#include <gtest/gtest.h>

#include <numbers>

#include "Builder.h"
#include "IsSolid.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavHoxOutput.h"
#include "ZavIPJexBRepToDRepOperator.h"
#include "ZavIPJexContextualFeatureFollower.h"
#include "ZavIPJexContextualRedo.h"
#include "ZavIPJexContextualRemove.h"
#include "ZavIPJexDefeatureOpe.h"
#include "ZavIPJexManifoldEditor.h"
#include "ZavIPJexRefeatureOpe.h"
#include "ZavIPJexfynAutoPartitioningOpe.h"
#include "ZavIPRiloShapeChamferOpe.h"
#include "ZavIPRiloShapeCircularShapeOpe.h"
#include "ZavIPRiloShapeCloseOperator.h"
#include "ZavIPRiloShapeCornerFaceOpe.h"
#include "ZavIPRiloShapeDraftFaceOpe.h"
#include "ZavIPRiloShapeEraseFaceOpe.h"
#include "ZavIPRiloShapeExtrapolOpe.h"
#include "ZavIPRiloShapeFillOpe.h"
#include "ZavIPRiloShapeFilletOpe.h"
#include "ZavIPRiloShapeReplaceFaceOpe.h"
#include "ZavIPRiloShapeRunnerOpe.h"
#include "ZavIPRiloShapeSplitOpe.h"
#include "ZavIPRiloShapeThicknessFaceOpe.h"
#include "ZavIPRiloShapeTransformFaceOpe.h"
#include "ZavIPRiloTopDeformationOpe.h"
#include "ZavLiveBody.h"
#include "ZavManifoldParameter.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynPartitionQualityCheckerOpe.h"

namespace {

// Runs modelling operators on simple solids and compares the outcome with volumes, areas and face
// counts that can be worked out by hand. An operator comes from the builder, is wrapped with Held,
// gets its inputs, runs, and only then is asked for its result; ResultOf packs these steps where
// nothing has to be set before the run. Most expected numbers rest on the fixture's block, 100 by
// 60 by 40 with a corner at the origin, so 240000 in volume with 6 faces. Cells are picked by
// points on them, so resizing the block means changing those points as well.
class Operators : public BuilderTest {
 protected:
  // The result is fetched before the wrapper goes out of scope, and callers use the body after
  // that, so it has to outlive its operator. A null operator or a run that returns anything but 0
  // gives null.
  template <class Interface>
  ZavBody* ResultOf(Interface* op) {
    const auto held = Held(op);
    if (!op || op->Run() != 0) return nullptr;
    return op->GetResult();
  }
  // Looks up one face of the solid for each point and extracts them into a body of their own. The
  // points should lie inside the faces, since a point on a shared edge belongs to two of them.
  static ZavBody* Skin(const ZavBody* solid, const std::vector<ZavMathPoint>& on) {
    ZavListPtrZavCell faces;
    for (const ZavMathPoint& point : on) faces.Append(FaceAt(solid, point));
    return ZavfynBodyUtil::CreateBodyByExtract(faces, solid);
  }
  ZavListPtrZavFace Top() const { return {FaceAt(block, {50, 30, 40})}; }
  // A split hands out lists of domains rather than bodies, so they are put into a body before they
  // can be measured.
  static double VolumeOf(const ZavListPtrZavDomain& domains, ZavGeoFactory& factory) {
    return Volume(ZavfynBodyUtil::CreateBodyWithDomains(domains, &factory));
  }
};

// The top face covers 100 * 60 = 6000. Moving it up by 10 adds 60000, while a thickness of 5 takes
// 30000 off, which gives 300000 and 270000.
TEST_F(Operators, EditFaces) {
  EXPECT_TRUE(
      IsSolid(ResultOf(builder->CreateRiloShapeTransformFaceOpe(factory, data, block, Top(), Up(10))), 300000, 6));
  EXPECT_TRUE(IsSolid(ResultOf(builder->CreateRiloShapeThicknessFaceOpe(factory, data, block, Top(), 5)), 270000, 6));

  // The pocket is 40 by 20 by 10 and open at the top, so it takes 8000 off the block. Erasing its
  // floor and four walls must close the top again and bring back 240000 with 6 faces.
  ZavBody* pocket = scene.Cut(block, scene.Block({30, 20, 30}, {70, 40, 40}));
  ZavListPtrZavFace walls;
  // The first point names its type so that the list's element type can be deduced; the braced ones
  // after it are converted to that type.
  for (const ZavMathPoint& on : {ZavMathPoint(50, 30, 30), {30, 30, 35}, {70, 30, 35}, {50, 20, 35}, {50, 40, 35}})
    walls.Append(FaceAt(pocket, on));
  EXPECT_TRUE(IsSolid(ResultOf(builder->CreateRiloShapeEraseFaceOpe(factory, data, pocket, walls)), 240000, 6));

  // The angle is in radians. With the bottom as neutral face, the side at x = 100 turns about its
  // lower edge and leans in by 40 * tan(5°) = 3.4995 at the top. The wedge lost is 60 * 40 *
  // 3.4995 / 2 = 4199.456.
  auto draft = Held(builder->CreateRiloShapeDraftFaceOpe(factory, data, block, {FaceAt(block, {100, 30, 20})},
                                                         5 * std::numbers::pi / 180));
  draft->SetNeutral(ZavListPtrZavFace{FaceAt(block, {50, 30, 0})});
  EXPECT_EQ(draft->Run(), 0);
  EXPECT_TRUE(IsSolid(draft->GetResult(), 235800.544, 6));

  auto replace = Held(builder->CreateRiloShapeReplaceFaceOpe(factory, data, block, Top()));
  // The substitute lies at z = 35 and reaches 50 beyond the block on each side, so it cuts right
  // through. What stays below it is 6000 * 35 = 210000.
  replace->SetSubstituteSkin(Skin(scene.Block({-50, -50, 0}, {150, 110, 35}), {{50, 30, 35}}), nullptr, nullptr);
  EXPECT_EQ(replace->Run(), 0);
  EXPECT_TRUE(IsSolid(replace->GetResult(), 210000, 6));

  // The blade is the face at x = 30 of a larger block, whose outward side looks along +x. The
  // positive part is therefore 70 * 60 * 40 = 168000 and the negative one 30 * 60 * 40 = 72000.
  ZavBody* blade = Skin(scene.Block({-50, -50, -50}, {30, 110, 90}), {{30, 30, 20}});
  auto split = Held(builder->CreateRiloShapeSplitOpe(factory, data, block, blade, ZavDynSplit_BothSides,
                                                     ZavDynSelection_KeptSide, ZavDynExtrapolation_None));
  ASSERT_EQ(split->Run(), 0);
  ZavListPtrZavDomain ahead, behind;
  split->GetPositiveDomainList(ahead), split->GetNegativeDomainList(behind);
  EXPECT_NEAR(VolumeOf(ahead, scene.factory), 168000, 0.01);
  EXPECT_NEAR(VolumeOf(behind, scene.factory), 72000, 0.01);

  // The rod has radius 10 and height 40, so 12566.371 in volume. The bulge is a spherical cap of
  // height 5 over its end: pi * 5 / 6 * (3 * 100 + 25) = 850.848. The face count stays at 4
  // because the cap replaces the flat end.
  ZavBody* rod = scene.Cylinder(0, 0, 10, 40);
  ZavBody* bulged = ResultOf(
      builder->CreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *rod, {FaceAt(rod, {1, 1, 40})}, 5, true));
  EXPECT_TRUE(IsSolid(bulged, 13417.219, 4));
}

TEST_F(Operators, DeformBodies) {
  // Doubles x and leaves y and z alone, so the volume doubles to 480000. The operator gets the
  // address of this map, which is declared first and so outlives it.
  struct Widening : ZavSpaceDeformationTopoMap {
    ZavMathPoint Map(const ZavMathPoint& point) const override {
      return ZavMathPoint(2 * point.GetX(), point.GetY(), point.GetZ());
    }
  } twice;
  const auto deform = Held(builder->CreateRiloTopDeformationOpe(factory, data, block, &twice));
  EXPECT_EQ(deform->SetSubBodiesToMove(nullptr, false), 0);
  ASSERT_EQ(deform->Run(), 0);
  EXPECT_TRUE(IsSolid(deform->GetResult(), 480000, 6));
  // A closed solid has to stay closed under the map, so no open edges may be reported.
  ZavListPtrZavEdge open;
  EXPECT_EQ(deform->GetOpenEdges(open), 0);
  EXPECT_TRUE(open.IsEmpty());
  EXPECT_TRUE(deform->GetNotKeptRigidZones(nullptr).IsEmpty());
}

TEST_F(Operators, EditEdgesAndTheirFillets) {
  // The edge is 100 long. A fillet of radius r along it removes (1 - pi / 4) * r * r * 100, which
  // is 536.505 for r = 5, and adds one face to the six. The chamfer with two lengths of 5 removes
  // a triangle instead: 5 * 5 / 2 * 100 = 1250.
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});
  auto fillet = Held(builder->CreateRiloShapeFilletOpe(factory, data, block));
  ZavDynFilletRadius five(5);
  EXPECT_EQ(fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&five}), nullptr), S_OK);
  ASSERT_EQ(fillet->Run(), 0);
  ZavBody* round = fillet->GetResult();
  EXPECT_TRUE(IsSolid(round, 239463.495, 7));
  EXPECT_TRUE(IsSolid(
      ResultOf(builder->CreateRiloShapeChamferOpe(factory, data, block, {edge}, {}, ZavDynChamfer_TwoLengths, 5, 5)),
      238750, 7));

  // The conversion gives the filleted body the live body that the manifold lookups below depend
  // on, hence the check before it is used.
  ZavBody* known =
      ResultOf(builder->CreateAdvancedBRepToDRepOperator(factory, data, round, ZavDRepBehavior::DirectEditing));
  ASSERT_TRUE(known && known->GetLiveBody());
  // This is the middle of the fillet. Its axis runs at y = 5, z = 35, and 5 * cos(45°) = 3.5355,
  // which leads to y = 1.4645 and z = 38.5355.
  ZavFace* band = FaceAt(known, {50, 1.4645, 38.5355});
  ZavCellManifold* selected = known->GetLiveBody()->GetCellManifold(band);
  auto editor = Held(builder->CreateManifoldEditor(scene.factory, scene.topData, *known));
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({selected}, true), S_OK);
  ZavListPtrZavManifoldParameter values;
  editor->GetManifoldParameters(values);
  ASSERT_FALSE(values.IsEmpty());
  // Changes the fillet radius from 5 to 8. The corner removed grows to (1 - pi / 4) * 64 * 100 =
  // 1373.452, which leaves 238626.548.
  values[1]->GetAsValue()->SetValue(8);
  EXPECT_EQ(editor->SetLocationCell(band, known->GetLiveBody()->GetDeclarativeManifold(band)), S_OK);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_TRUE(IsSolid(editor->GetResult(), 238626.548, 7));
  ZavBody* shown = nullptr;
  ZavListPtrZavBody ofValues;
  EXPECT_EQ(editor->CreateUXDRep(shown, ofValues, values), S_OK);
  EXPECT_EQ(ofValues.Size(), values.Size());
  ASSERT_TRUE(shown);
  // A quarter of a cylinder, 100 long. With the old radius of 5 the area would be 785.398 instead
  // of 1256.637.
  EXPECT_NEAR(Area(shown), 100 * 8 * std::numbers::pi / 2, 0.01) << "the fillet as it is now";
}

TEST_F(Operators, CompleteAndExtendSkins) {
  const ZavBody* cube = scene.Block(10, 10, 10);
  // Five faces of the cube, without the one at z = 10. Closing the box has to supply that sixth
  // face and give the full 1000.
  ZavBody* box = Skin(cube, {{5, 5, 0}, {5, 0, 5}, {5, 10, 5}, {0, 5, 5}, {10, 5, 5}});
  EXPECT_TRUE(
      IsSolid(ResultOf(builder->CreateRiloShapeCloseOperator(factory, data, box, {box->GetDomain(1)})), 1000, 6));

  // The side of the cylinder consists of two half faces, so its upper rim is two edges, and both
  // are needed to bound the fill. The disc that fills it has the area pi * 10 * 10.
  ZavBody* tube = Skin(scene.Cylinder(0, 0, 10, 40), {{0, 10, 20}, {0, -10, 20}});
  auto fill = Held(builder->CreateRiloShapeFillOpe(factory, data, ZavTopologicalFillType_autofill_level1));
  fill->AppendEdgeSet({tube}, {EdgeNear(tube, {0, 10, 40}), EdgeNear(tube, {0, -10, 40})}, {0, 0}, nullptr, nullptr);
  ASSERT_EQ(fill->Run(), 0);
  EXPECT_NEAR(Area(fill->GetResult()), 314.159, 0.001);

  // The sheet is 100 by 60. Extending the edge at x = 100 by 10 adds 60 * 10 = 600 to its 6000.
  ZavBody* sheet = Skin(block, {{50, 30, 40}});
  auto extend = Held(builder->CreateRiloShapeExtrapolOpe(factory, data, sheet));
  extend->AppendCell(EdgeNear(sheet, {100, 30, 40}), 10);
  ASSERT_EQ(extend->Run(), 0);
  EXPECT_NEAR(Area(extend->GetResult()), 6600, 0.01);
  // Works on the sheet as it was before the extension. Rounding one corner with radius 10 removes
  // (1 - pi / 4) * 100 = 21.460 from 6000.
  auto corner = Held(builder->CreateRiloShapeCornerFaceOpe(factory, data, sheet));
  corner->AppendVertex(VertexNear(sheet, {100, 0, 40}), 10);
  ASSERT_EQ(corner->Run(), 0);
  EXPECT_NEAR(Area(corner->GetResult()), 5978.540, 0.001);
}

// The caller lets go of both operators before the run.
TEST_F(Operators, RunTogetherHeldByTheRunnerAlone) {
  // The journal and the data are declared before the runner, so they are still there when it is
  // destroyed.
  ZavHoxJournalList journal{&scene.configuration};
  ZavTopData own(&scene.configuration, &journal);
  own.SetDRepBehavior(&scene.behavior);
  ZavIPJexTopOperator* move = builder->CreateRiloShapeTransformFaceOpe(factory, &own, block, Top(), Up(10));
  ZavIPRiloShapeFilletOpe* round = builder->CreateRiloShapeFilletOpe(factory, &own, block);
  ZavDynFilletRadius five(5);
  round->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(block, {100, 0, 20})}, {&five}), nullptr);
  const auto part = builder->CreateRiloShapeBodySystem(nullptr, nullptr, nullptr, block);
  auto runner = Held(builder->CreateRiloShapeRunnerOpe(
      scene.factory, scene.topData, ZavListPtrZavIPJexTopOperator{move, round}, {part.get()}, true, false));
  // A count of 1 after the caller's release shows that the runner holds a reference of its own.
  // From here on the raw pointers must not be used.
  EXPECT_EQ(move->Release(), 1u);
  EXPECT_EQ(round->Release(), 1u);
  ASSERT_EQ(runner->Run(), 0);
  // The fillet has to act on the block that has already been raised: its edge is then 50 long, not
  // 40, and loses (1 - pi / 4) * 25 * 50 = 268.252 from 300000.
  EXPECT_TRUE(IsSolid(part->GetBody(4), 299731.748, 7));
}

TEST_F(Operators, TakeFeaturesOffAndTellWhereTheyWere) {
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  const auto options = builder->CreateDefeatureRunOptions();
  options->SetRecognizeFillets(true), options->SetSelectAllFilletFaces(true);
  EXPECT_TRUE(IsSolid(ResultOf(builder->CreateDefeatureOpe(factory, data, round, options.get())), 240000, 6));

  // Goes full circle: the fillet is taken off, its follower is replayed on the sharp body to get
  // the edges and radius back, and a new fillet made from them must give the first volume again.
  auto remove = Held(builder->CreateContextualRemoveOpe(factory, data, round));
  ASSERT_EQ(remove->Run(), 0);
  ZavBody* sharp = remove->GetBodyWithoutContextuals();
  EXPECT_TRUE(IsSolid(sharp, 240000, 6));
  std::vector<ZavIPJexContextualFeatureFollower*> removed;
  remove->GetContextualFeatureFollowers(removed);
  ASSERT_EQ(removed.size(), 1u);
  auto redo = Held(builder->CreateContextualRedoOpe(factory, data, sharp, removed[0]));
  ASSERT_EQ(redo->Run(), 0);
  ZavIPJexDigitizationFillet* feature = redo->GetContextualFeature()->GetAsDigitizationFillet();
  ASSERT_TRUE(feature);
  ZavListPtrZavEdge edges;
  feature->GetEdges(edges);
  ZavDynFilletRadius radius(feature->GetRadius());
  auto fillet = Held(builder->CreateRiloShapeFilletOpe(factory, data, sharp));
  fillet->AppendRibbon(new ZavDynEdgeFilletRibbon(edges, {&radius}), nullptr);
  ASSERT_EQ(fillet->Run(), 0);
  EXPECT_TRUE(IsSolid(fillet->GetResult(), 239463.495, 7));
}

TEST_F(Operators, ExplainAndDivideSolids) {
  ZavBody* pocket = scene.Cut(block, scene.Block({30, 20, 30}, {70, 40, 40}));
  auto refeature = Held(builder->CreateRefeatureOpe(factory, data, pocket));
  ASSERT_EQ(refeature->Run(), 0);
  std::vector<ZavIPJexFeature*> features;
  refeature->GetFeatureTree()->GetFeatures(features);
  ASSERT_EQ(features.size(), 2u);
  // The block itself comes first as an extrusion that adds, the pocket second as one that removes;
  // the flag serves as the index 0 or 1.
  for (const bool removes : {false, true}) {
    ZavIPJexDigitizationExtrude* extrude = features[removes]->GetAsDigitizationExtrude();
    // Starts as the opposite of the expected answer, so a call that leaves the variable alone
    // fails the check.
    bool found = !removes;
    ASSERT_TRUE(extrude);
    extrude->IsRemoveVolume(found);
    EXPECT_EQ(found, removes);
  }

  // The plate holds 200000 and the boss pi * 20 * 20 * 30 = 37699.112. Partitioning divides the
  // solid but must keep the sum.
  ZavBody* boss = scene.Joined(scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20));
  auto partition = Held(builder->CreatefynAutoPartitioningOpe(scene.factory, scene.topData, *boss));
  ASSERT_EQ(partition->Run(), 0);
  EXPECT_NEAR(Volume(partition->GetResult()), 237699.112, 0.01);
  const auto checker = ZavCreatefynPartitionQualityCheckerOpe(factory, *data, *partition->GetResult());
  ASSERT_EQ(checker->Run(), 0);
  EXPECT_GT(checker->GetSweepableBodyNumber(), 1);
  // Sweepable bodies are counted from 1.
  for (int i = 1; i <= checker->GetSweepableBodyNumber(); ++i) EXPECT_GT(checker->GetSweepDirectionsNumber(i), 0) << i;
  // The recorded output is fed back as its own reference, so the validation has to find both
  // equal.
  ZavMathStream record;
  partition->WriteOutput(record);
  ZavMathStream reference(record.GetBytes());
  ZavHoxOutput differences;
  EXPECT_TRUE(partition->ReadReferenceOutput(reference));
  EXPECT_TRUE(partition->ValidateOutput(record, differences)) << "with the one that it keeps";
}

}  // namespace
