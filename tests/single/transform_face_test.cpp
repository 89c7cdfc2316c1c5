/*
 * Moves faces, edges and vertices of bodies, or pastes one body onto another, and compares the
 * results with volumes worked out by hand. A test builds an operator on the fixture's scene, adds
 * changes or options, runs it and measures what comes out; a run returns 0 on success. Several
 * tests also write the operator's input to a record and replay it, because the record has to give
 * the same result as the direct run. Refusals show as a nonzero status and, where the reason
 * matters, as the number of the last error.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavDeclarativeContext.h"
#include "ZavError.h"
#include "ZavGlobalDRepModification.h"
#include "ZavLiveBody.h"
#include "ZavManifoldParameter.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

namespace {

class SingleTransformFace : public testing::Test {
 protected:
  // Builds the operator without running it, so that a caller can still add changes or options. The
  // point picks the face on the input body, and the behaviour belongs to the scene, which outlives
  // the operator.
  std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> Move(ZavBody* body, const ZavMathPoint& face,
                                                           const ZavMathTransformation& by) {
    auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       ZavListPtrZavFace{FaceAt(body, face)}, by);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  Scene scene;
};

}  // namespace

TEST_F(SingleTransformFace, MovesTheTopOfABlock) {
  ZavBody* block = scene.Block(100, 60, 40);
  auto op = Move(block, {50, 30, 40}, Up(10));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 300000, 6));
  // The journal leads from the face of the input to its image in the result, which now lies at z =
  // 50.
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(FaceAt(block, {50, 30, 40}), images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(op->GetResult(), {50, 30, 50})});

  // The same operator runs again with another move. It starts from the input body, not from the
  // first result: 6000 * (40 + 20) = 360000, where 20 on top of the first 10 would give 420000.
  op->SetMathTransformation(Up(20));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 360000, 0.01);
}

TEST_F(SingleTransformFace, TakesBothHalvesOfAHole) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  // The point names only one half of the hole's wall. The other half has to come along, or the
  // hole would change its shape.
  auto op = Move(plate, {25, 25, 5}, By(5, 0));
  ASSERT_EQ(op->Run(), 0);
  // Each hole of radius 5 takes 250 * pi from the 60000, wherever it stands. The faces are six of
  // the plate and two for each hole.
  EXPECT_TRUE(IsSolid(op->GetResult(), 58429.2037, 10));
  // The hole that was not asked for keeps its very face, not a copy of it.
  EXPECT_EQ(FaceAt(op->GetResult(), {75, 25, 5}), FaceAt(plate, {75, 25, 5}));
}

TEST_F(SingleTransformFace, TurnsAFaceAboutAnAxisThroughTheOrigin) {
  const double lean = 0.05;
  // The axis is the edge of the bottom at y = 0. The negative angle takes the edge at y = 60 down,
  // so the block gains a wedge 100 long, 60 wide and 60 * tan(lean) high, and half of that box is
  // added.
  const ZavMathTransformation turn(ZavMathLine({0, 0, 0}, {1, 0, 0}), -lean);
  auto op = Move(scene.Block(100, 60, 40), {50, 30, 0}, turn);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 240000 + 100 * 60 * 60 * std::tan(lean) / 2, 0.01);
}

// Everything that can change, run directly and from its record, also enlarged.
TEST_F(SingleTransformFace, AllChangesRunAndAreRecorded) {
  ZavBody* block = scene.Block(100, 60, 40);
  // The tool reaches above the top at z = 40, so the pocket is 10 by 10 and 5 deep and takes 500
  // from the 240000.
  ZavBody* plate = scene.Cut(block, scene.Block({10, 10, 35}, {20, 20, 50}));
  const auto edge = [&](double x, double y, double z) { return EdgeNear(block, {x, y, z}); };
  ZavListPtrZavFace pocket;
  for (const ZavMathPoint& at :
       std::vector<ZavMathPoint>{{15, 15, 35}, {10, 15, 37}, {20, 15, 37}, {15, 10, 37}, {15, 20, 37}})
    pocket.Append(FaceAt(plate, at));
  using Ope = ZavRiloShapeSingleTransformFaceOpe;
  // The volumes are those of a direct run at scale 1. A change that names no body of its own works
  // on points of the block or the plate, so the body beside it must be the one these were taken
  // from.
  const struct {
    const char* name;
    ZavBody* body;
    std::function<void(Ope&)> change;
    double volume;
  } cases[] = {
      {"a prism", block,
       [&](Ope& op) {
         ZavfynRevolPrismData prism;
         prism.mode = ZavRiloShapeRevolPrismMode_Prism;
         op.AppendOtherTransformation(ZavListPtrZavFace{FaceAt(block, {50, 30, 40})}, Up(10), prism);
       },
       300000},
      {"an edge", block, [&](Ope& op) { op.AppendOtherTransformation(ZavListPtrZavEdge{edge(100, 30, 40)}, Up(10)); },
       270000},
      {"a vertex", block,
       [&](Ope& op) {
         op.AppendOtherTransformation(ZavListPtrZavVertex{VertexNear(block, {100, 60, 40})}, Up(12));
       },
       276000},
      {"a point for a vertex", block,
       [&](Ope& op) {
         op.AppendPointResult(VertexNear(block, {100, 60, 40}), ZavMathPoint(100, 60, 52));
       },
       276000},
      {"a curve for an edge", block,
       [&](Ope& op) {
         const ZavEdge* higher = EdgeNear(scene.Block(100, 60, 50), {100, 30, 50});
         const ZavCrvLimits limits = higher->GetLimits();
         op.AppendEdgeCurveResult({edge(100, 30, 40)}, higher->GetCurve(), &limits, 1);
       },
       270000},
      {"a surface", block,
       [&](Ope& op) {
         ZavSurface* lower = FaceAt(plate, {15, 15, 35})->GetSurface();
         op.AppendSurfaceResult({FaceAt(block, {50, 30, 40})}, lower, lower->GetLimits(), 1);
       },
       210000},
      {"a pocket goes half out of the side", plate, [&](Ope& op) { op.AppendOtherTransformation(pocket, By(85, 0)); },
       240000 - 250},
      {"copies", plate,
       [&](Ope& op) {
         op.AppendOtherTransformation(pocket, By(25, 0));
         // Two further pockets beside the one that stays make three of 500 each.
         op.SetNbDuplicatedInstances(2, false);
       },
       240000 - 3 * 500},
      {"a clone", plate,
       [&](Ope& op) {
         op.AppendOtherTransformation(pocket, By(25, 0));
         // The pocket stays where it was and a second one appears, where a plain move would leave
         // just one.
         op.SetCloningMode(true);
       },
       240000 - 2 * 500},
  };
  for (const auto& it : cases) {
    // Starts with no faces and no move, so that the outcome depends on the change of the case
    // alone.
    auto op =
        ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, it.body, ZavListPtrZavFace(), {});
    op->SetDRepBehavior(&scene.behavior);
    it.change(*op);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    ZavMathStream record;
    op->WriteInput(record);
    // Replaying at scale 2 doubles each length and so multiplies the volume by 8. A length that
    // the record forgot to scale would show here; the tolerance is wider for the larger number.
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeSingleTransformFace, 2), it.volume * 8, 0.1) << it.name;
  }
}

TEST_F(SingleTransformFace, WallsThatBordersLeaveBehindAreRecorded) {
  const ZavBody* block = scene.Block(100, 60, 40);
  // The body is a single open face of 6000, so there is no volume to compare and the test measures
  // area.
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{FaceAt(block, {50, 30, 40})}, block);
  auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, skin, ZavListPtrZavFace(), {});
  ZavfynRevolPrismData prism;
  prism.mode = ZavRiloShapeRevolPrismMode_Prism;
  // In prism mode the face stays and the moved edge leaves a wall behind, 60 long and 10 high:
  // 6000 + 600 = 6600.
  op->AppendOtherTransformation(ZavListPtrZavEdge{EdgeNear(skin, {100, 30, 40})}, Up(10), prism);
  ZavMathStream record;
  op->WriteInput(record);
  RecordToRead stream(record);
  const auto replayed = ZavLoadRiloShapeSingleTransformFace(stream);
  // The replayed operator is built from the record before either one runs, so it can owe nothing
  // to the first run.
  for (ZavRiloShapeOperator* each : {op.get(), replayed.get()}) {
    ASSERT_EQ(each->Run(), 0);
    EXPECT_NEAR(Area(each->GetResult()), 6600, 0.01);
  }
}

// The fillet along the leaning top follows it.
TEST_F(SingleTransformFace, AMovedEdgeTakesTheFeaturesAroundItAlong) {
  // Finds the features first, because the fillet can only follow as a feature if the body declares
  // it as one.
  const std::unique_ptr<ZavBRepToDRepOperator> features(ZavCreateBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5)));
  ASSERT_EQ(features->Run(), 0);
  ZavBody* round = features->GetResult();
  auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, round, ZavListPtrZavFace(), {});
  op->SetDRepBehavior(&scene.behavior);
  op->AppendOtherTransformation(ZavListPtrZavEdge{EdgeNear(round, {100, 30, 40})}, Up(10));
  ASSERT_EQ(op->Run(), 0);
  // The wedge makes 270000 and the rounding takes 25 * (1 - pi / 4) for each unit of length. The
  // formula counts 100 units while the leaning edge is about 100.5 long, so it is some 2.7 off and
  // cannot be compared exactly.
  EXPECT_TRUE(IsSolid(op->GetResult(), 270000 - 100 * 25 * (1 - std::numbers::pi / 4), 7, 3));
}

// A fillet for which there is no room any more is left out, unless the caller wants something of it.
TEST_F(SingleTransformFace, AFilletThatIsToChangeMayNotGetLost) {
  const std::unique_ptr<ZavBRepToDRepOperator> features(ZavCreateBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5)));
  ASSERT_EQ(features->Run(), 0);
  ZavBody* round = features->GetResult();
  // The middle of the rounding: its axis runs at y = 5, z = 35, and 5 * cos(45 degrees) is 3.54,
  // which gives y = 1.46 and z = 38.54.
  ZavManifold* fillet = round->GetLiveBody()->GetDeclarativeManifold(FaceAt(round, {50, 1.46, 38.54}));
  for (const bool wished : {false, true}) {
    // The top comes down to z = 3, too low for a radius of 5.
    auto op = Move(round, {50, 30, 40}, Up(-37));
    const auto wish = SharedPtr<ZavOneDRepModification>::Take(
        new ZavOneDRepModification(round, fillet, ZavManifoldParameter::FilletRadius, 6));
    // With a wish for radius 6 on that fillet, dropping it would lose the wish silently, so the
    // run has to fail with its own error number.
    if (wished) op->GetImpl()->AppendDRepModification(wish.get());
    if (!wished) {
      EXPECT_EQ(op->Run(), 0);
      continue;
    }
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetPersistentOperatorImpl()->GetPersistentCellInfra()->GetLastError()->GetNumber(), 8814);
  }
}

// Alone or beside a face that goes elsewhere it would stay where it is.
TEST_F(SingleTransformFace, AChamferMovesOnlyWithItsNeighbours) {
  const std::unique_ptr<ZavBRepToDRepOperator> features(ZavCreateBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Chamfered(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5)));
  ASSERT_EQ(features->Run(), 0);
  ZavBody* body = features->GetResult();
  // How far the top moves beside the chamfer's 4: not at all, farther, and just as far. Only the
  // last is accepted.
  for (const double top : {0, 6, 4}) {
    auto op = Move(body, {50, 2.5, 37.5}, Up(4));
    if (top > 0) op->AppendOtherTransformation(ZavListPtrZavFace{FaceAt(body, {50, 30, 40})}, Up(top));
    if (top == 4) {
      ASSERT_EQ(op->Run(), 0);
      // The section is 60 by 44 less the chamfer's triangle of 5 * 5 / 2 = 12.5, so the chamfer
      // kept its size.
      EXPECT_NEAR(Volume(op->GetResult()), 100 * (60 * 44 - 12.5), 0.01);
      continue;
    }
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetPersistentOperatorImpl()->GetPersistentCellInfra()->GetLastError()->GetNumber(), 8414);
  }
  ZavFace* chamfer = FaceAt(body, {50, 2.5, 37.5});
  const auto op = ZavCreateRiloShapeSingleTransformFaceOpe(
      &scene.factory, &scene.topData, body, ZavListPtrZavFace{chamfer, FaceAt(body, {50, 60, 20})}, By(0, 3));
  EXPECT_NE(op->Run(), 0);  // the other face is not beside it
  // Only the chamfer is blamed, although two faces were given.
  EXPECT_EQ(op->GetLastErrorCells(), ZavListPtrZavCell{chamfer});
}

// A boss of its own, a pocket, or a body beside the other one.
TEST_F(SingleTransformFace, ABodyIsPastedOntoAnother) {
  ZavBody* plate = scene.Block(100, 60, 10);
  const struct {
    const char* name;
    int type;
    double volume;
    int domains;
  } cases[] = {
      {"as it fits", 0, 60500, 1}, {"depression", 1, 59500, 1}, {"protrusion", 2, 60500, 1}, {"beside", 3, 61000, 2}};
  for (const auto& it : cases) {
    // The cube is made anew for each case. Moved by 5 in z it stands half in the plate: the upper
    // half adds 500, a depression takes the lower 500 away, and beside each other both count in
    // full, 61000 in two domains.
    ZavBody* cube = scene.Block({0, 0, 0}, {10, 10, 10});
    auto op =
        ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, cube, plate, By(20, 20, 5), it.type);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << it.name;
    EXPECT_NEAR(Volume(op->GetResult()), it.volume, 0.01) << it.name;
    EXPECT_EQ(op->GetResult()->GetNbDomains(), it.domains) << it.name;
    ZavListPtrZavDomain domains;
    op->ComputeTransformedDomainList(domains);
    EXPECT_EQ(domains.Size(), 1) << it.name;
    // A side of the plate that the paste does not touch stays the same face.
    EXPECT_TRUE(op->GetResult()->Contains(FaceAt(plate, {0, 30, 5}))) << it.name;
    ZavMathStream record;
    op->WriteInput(record);
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeSingleTransformFace), it.volume, 0.01) << it.name;
  }
  // Two places for one cube, each adding the 500 that stand out of the plate.
  auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, scene.Block(10, 10, 10), plate,
                                                     {Up(5), By(30, 0, 5)}, {1, 2}, 2);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(Volume(op->GetResult()), 61000, 0.01);
}

// Each option beside the same change without it; 0 for a refusal.
TEST_F(SingleTransformFace, OptionsChangeWhatComesOut) {
  const auto skin = [&](const ZavBody* body, const std::vector<ZavMathPoint>& faces) {
    ZavListPtrZavCell cells;
    for (const ZavMathPoint& at : faces) cells.Append(FaceAt(body, at));
    return ZavfynBodyUtil::CreateBodyByExtract(cells, body);
  };
  ZavBody* block = scene.Block(100, 60, 40);
  // The bottom and the four sides without the top, so the body is open.
  ZavBody* tray = skin(block, {{50, 30, 0}, {0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}});
  ZavBody* stadium = scene.Joined(scene.Joined(scene.Block({10, 0, 0}, {50, 20, 10}), scene.Cylinder(10, 10, 10, 10)),
                                  scene.Cylinder(50, 10, 10, 10));
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}});
  ZavBody* ceiling = skin(scene.Block({-10, -10, 20}, {110, 70, 60}), {{50, 30, 20}});  // its normal points down
  ZavBody* roof =
      skin(scene.Chamfered(scene.Block({10, 10, 0}, {90, 50, 30}), {{10, 30, 30}}, 15), {{50, 30, 30}, {17, 30, 22}});
  const ZavListPtrZavFace top{FaceAt(block, {50, 30, 40})};

  using Ope = ZavRiloShapeSingleTransformFaceOpe;
  // The function returned runs only later, when the arguments of this call are gone, so it has to
  // hold them by value.
  const auto move = [&](ZavBody* body, const ZavMathPoint& face, const ZavMathVector& by) {
    return [=, this] { return Move(body, face, ZavMathTransformation(by)); };
  };
  const auto replaceTop = [&](ZavBody* with) {
    return [=, this] {
      auto op =
          ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, block, ZavListPtrZavFace(), {});
      op->AppendSkinResult(top, with);
      return op;
    };
  };
  // Each case makes its operator twice, so that the option cannot leak into the run without it. A
  // negative value in without means only that the result has to differ from the one with the
  // option.
  const struct {
    const char* name;
    std::function<std::unique_ptr<Ope>()> create;
    std::function<void(Ope&)> choose;
    double without, with;
  } cases[] = {
      {"a skin is closed", move(tray, {50, 30, 0}, {0, 0, -5}), [](Ope& op) { op.SetPowerClosedMode(true); }, 0,
       6000 * 45},
      {"smooth neighbours stay", move(stadium, {30, 0, 5}, {0, -2, 0}),
       [](Ope& op) { op.SetAlwaysWallForSmoothContact(true); }, -1, 8000 + 1000 * std::numbers::pi + 800},
      {"bodies cut each other",
       [&] {
         return ZavCreateRiloShapeSingleTransformFaceOpe(
             &scene.factory, &scene.topData, scene.Block({20, 20, 5}, {30, 30, 15}), scene.Block(100, 60, 10), {}, 3);
       },
       [](Ope& op) { op.SetIntersectionSolving(true); }, 61000, 60500},
      {"the skin tells the side", replaceTop(ceiling), [](Ope& op) { op.SetTrustMatterSideMode(true); }, 120000, 0},
      {"a skin grows to the borders", replaceTop(roof), [](Ope& op) { op.SetNeedLaydownInitMode(true); }, 0, 161250},
      {"nothing may get lost", move(plate, {0, 30, 5}, {40, 0, 0}),
       [&](Ope& op) {
         const auto& edit = *op.GetPersistentOperatorImpl();
         op.SetToKeepPCellList({edit.GetPersistentCellInfra()->CreatePersistentFace(FaceAt(plate, {25, 25, 5}),
                                                                                    edit.GetInputPersistentBody())});
       },
       36000, 0},
  };
  for (const auto& each : cases)
    for (const bool chosen : {false, true}) {
      SCOPED_TRACE(testing::Message() << each.name << (chosen ? ", chosen" : ""));
      const auto op = each.create();
      if (chosen) each.choose(*op);
      const double volume = op->Run() == 0 ? Volume(op->GetResult()) : 0;
      if (chosen || each.without >= 0)
        EXPECT_NEAR(volume, chosen ? each.with : each.without, 0.01);
      else
        EXPECT_GT(std::abs(volume - each.with), 1);
    }
}

// Limits in millimetres mean nothing in a model that is a hundred times as coarse.
TEST_F(SingleTransformFace, APasteNeedsAModelOfTheIndustrysScale) {
  const auto industry = SharedPtr<ZavDeclarativeContext>::Take(
      ZavDeclarativeContext::ZavCreateDeclarativeContext(ZavIndustry_Plastic, &scene.configuration, &scene.factory));
  ZavDRepBehavior behavior(industry.get(), ZavDRepBehavior::DirectEditing);
  ZavGeoFactory coarse(0.1);
  ZavBody *plate = scene.Block(100, 60, 10), *cube = scene.Block(10, 10, 10);
  for (ZavGeoFactory* factory : {&scene.factory, &coarse}) {
    // Both bodies are copied into the factory under test, so that each operator works on bodies of
    // its own factory. The fine one gives the usual 60000 + 500.
    auto op =
        ZavCreateRiloShapeSingleTransformFaceOpe(factory, &scene.topData, ZavfynBodyUtil::DuplicateBody(cube, factory),
                                                 ZavfynBodyUtil::DuplicateBody(plate, factory), Up(5), 2);
    op->SetDRepBehavior(&behavior);
    if (factory != &coarse) {
      ASSERT_EQ(op->Run(), 0);
      EXPECT_NEAR(Volume(op->GetResult()), 60500, 0.01);
      continue;
    }
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetPersistentOperatorImpl()->GetPersistentCellInfra()->GetLastError()->GetNumber(), 8428);
  }
}

// Older records lack what came later and hold the filling as two plain numbers.
TEST_F(SingleTransformFace, OldRecordsAreRead) {
  // Writes the fields by hand in the layout of the version it is given. The order and types of the
  // calls are the layout, so none of them may be moved or merged.
  class OldRecord : public ZavRiloShapeSingleTransformFaceImpl {
   public:
    using ZavRiloShapeSingleTransformFaceImpl::ZavRiloShapeSingleTransformFaceImpl;
    short version = 9;
    void WriteInput(ZavMathStream& stream) override {
      // Goes past the WriteInput of the class above it, whose part is written out below instead.
      ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      stream.WriteObjects(GetInputFacesToModify(), "");
      stream.Write(Up(10), "FaceTransformation");
      for (const char* key : {"DuplicateMode", "PasteMode"}) {
        stream.WriteBoolean(false, key);
        // The count stands between the two flags, right behind the first.
        if (key[0] == 'D') stream.WriteLong(0, "NbInstances");
      }
      stream.WriteULong(0, "");
      stream.WriteLong(0, "");
      for (const char* key : {"GetTryToCloseForPasteMode", "DrepPattern", "IsoTopologicalBuildOnly", "powerClosedMode"})
        stream.WriteBoolean(false, key);
      stream.WriteLong(ZavRiloShapeRevolPrismMode_Prism, "RevolPrismMode");
      stream.WriteDouble(0, "RevolAngle");
      stream.WriteLong(1, "NbOtherFacesList");
      stream.Write(Up(10), "Transfo");
      // This wall moves up within its own plane, so it leaves the volume alone; only the top adds
      // to it.
      stream.WriteObjects(ZavListPtrZavFace{FaceAt(GetInputBody(), {0, 30, 20})}, "");
      stream.WriteULong(0, "");
      ZavfynBodyUtil::StreamJournal(stream, nullptr);
      stream.WriteULong(0, "");
      stream.WriteLong(ZavRiloShapeRevolPrismMode_None, "RevolPrismMode");
      // The one difference between versions 9 and 10 here. A reader that got it wrong would take
      // every later field from the wrong place.
      if (version >= 10) stream.WriteDouble(0, "RevolModeAngle");
      stream.WriteLong(0, "NbOtherEdgesList");
      stream.WriteLong(0, "NbOtherVertexList");
      stream.CloseWriteStreamHeader();
    }
  };
  ZavBody* block = scene.Block(100, 60, 40);
  for (const short version : {9, 10, 17}) {
    auto impl =
        std::make_unique<OldRecord>(&scene.factory, ZavListPtrZavBody{block}, &scene.configuration,
                                    ZavListPtrZavFace{FaceAt(block, {50, 30, 40})}, Up(10), ZavfynRevolPrismData());
    // Has to be set before the operator takes over the implementation.
    impl->version = version;
    ZavRiloShapeSingleTransformFaceOpe op(&scene.factory, scene.topData, std::move(impl));
    ZavMathStream record;
    op.WriteInput(record);
    // Up to version 16 these fields are enough, and the top raised by 10 gives 300000. Version 17
    // promises more than the record holds, so its replay yields 0.
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeSingleTransformFace), version <= 16 ? 300000 : 0, 0.01);
  }
}

TEST_F(SingleTransformFace, AMoveThatLeavesNoSolidIsRefused) {
  // The top would end at z = -10, below the bottom at z = 0.
  auto op = Move(scene.Block(100, 60, 40), {50, 30, 40}, Up(-50));
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
}

TEST_F(SingleTransformFace, EditsOfAZoneAloneGiveTheSameBody) {
  ZavBody* plate = scene.Joined(scene.Block(200, 100, 20), scene.Block({90, 40, 20}, {110, 60, 30}));
  ZavBody* round = scene.Filleted(plate, {{90, 50, 30}, {110, 50, 30}, {100, 40, 30}, {100, 60, 30}}, 2);
  const std::unique_ptr<ZavBRepToDRepOperator> recognise(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, round));
  ASSERT_EQ(recognise->Run(), 0);
  round = recognise->GetResult();
  // A slot 20 high, open on three sides, under a roof from z = 40 to 60. The boss in it reaches z
  // = 30, so 4 and then twice 4 stay below the roof, while 40 goes right through it.
  ZavBody* clamp = scene.Cut(scene.Block(100, 100, 60), scene.Block({20, -1, 20}, {101, 101, 40}));
  ZavBody* underRoof = scene.Joined(clamp, scene.Block({50, 40, 20}, {60, 50, 30}));
  struct Case {
    ZavBody* body;
    ZavMathPoint face;
    ZavMathVector by;
    bool local;  // what reaches out of its zone is done on the whole body
  };
  for (const Case& each : {Case{plate, {100, 50, 30}, {0, 0, 5}, true}, Case{plate, {110, 50, 25}, {5, 0, 0}, true},
                           Case{underRoof, {55, 45, 30}, {0, 0, 4}, true},
                           Case{underRoof, {55, 45, 30}, {0, 0, 40}, false},  // and out of it
                           Case{round, {100, 50, 30}, {0, 0, 5}, true}, Case{round, {110, 50, 25}, {5, 0, 0}, true}}) {
    SCOPED_TRACE(testing::Message() << FaceCount(each.body) << " faces, from x = " << each.face.GetX());
    auto whole = Move(each.body, each.face, ZavMathTransformation(each.by));
    auto part = Move(each.body, each.face, ZavMathTransformation(each.by));
    const auto& pipeline = dynamic_cast<ZavRiloShapeSingleTransformFaceImpl&>(*part->GetPersistentOperatorImpl());
    // The whole body is edited before the switch is set; it holds only for the second run and ends
    // with this function. A failed ASSERT leaves just this function, not the test.
    const auto runBoth = [&] {
      ASSERT_EQ(whole->Run(), 0);
      const auto local = ZavScopedSwitch::Level(29, -14);
      ASSERT_EQ(part->Run(), 0);
      EXPECT_TRUE(IsSolid(part->GetResult(), Volume(whole->GetResult()), FaceCount(whole->GetResult())));
    };
    runBoth();
    EXPECT_EQ(pipeline.IsLocalBuild(), each.local);
    // Each operator is used again, with twice the move, so that a second run is also seen to take
    // the same way as the first.
    for (auto* op : {whole.get(), part.get()}) op->SetMathTransformation(ZavMathTransformation(each.by * 2));
    runBoth();
    EXPECT_EQ(pipeline.IsLocalBuild(), each.local);
    ZavRiloShapeRunOptions last;
    // The last run is to be done on the whole body, even where the earlier ones were local.
    last.SetLastRun(true);
    for (auto* op : {whole.get(), part.get()}) op->SetRunOptions(&last);
    runBoth();
    EXPECT_FALSE(pipeline.IsLocalBuild());
  }
}

TEST_F(SingleTransformFace, AMirrorPutsFacesToTheOtherSide) {
  ZavBody* plate = scene.Block(100, 80, 20);
  ZavBody* step = scene.Joined(plate, scene.Block({0, 0, 20}, {30, 80, 40}));
  ZavBody* stud = scene.Joined(plate, scene.Cylinder(20, 20, 6, 10, 20));
  ZavBody* window = scene.Cut(plate, scene.Block({10, 10, -1}, {30, 30, 21}));
  const ZavMathPlane above({0, 0, 25}, {0, 0, 1}), across({50, 0, 0}, {1, 0, 0});
  struct Case {
    const char* what;
    ZavBody* body;
    // A reference, so the planes have to be named variables that outlive the cases.
    const ZavMathPlane& mirror;
    double volume;
    std::vector<ZavMathPoint> faces;
  };
  // The top goes from z = 20 to 30, and the step's side from x = 30 to 70, which makes 160000 + 70
  // * 80 * 20. The stud and the hole only change places and keep their volumes.
  for (const Case& each :
       {Case{"a top", plate, above, 240000, {{50, 40, 20}}},
        Case{"a step's side", step, across, 272000, {{30, 40, 30}}},
        Case{"a stud", stud, across, 160000 + 360 * std::numbers::pi, {{26, 20, 25}, {20, 20, 30}}},
        Case{"a square hole", window, across, 152000, {{10, 20, 9}, {30, 20, 9}, {20, 10, 9}, {20, 30, 9}}}}) {
    SCOPED_TRACE(each.what);
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& at : each.faces) faces.Append(FaceAt(each.body, at));
    const ZavMathTransformation mirror(each.mirror);
    auto op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, each.body, faces, mirror);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), each.volume, FaceCount(each.body)));
    // A stud or hole that never moved would have the right volume and face count too. So a point
    // of the first face is mirrored, and the face found there has to pass through it.
    const ZavMathPoint there = mirror * faces[1]->GetInnerPoint();
    const ZavSurface* arrived = FaceAt(op->GetResult(), there)->GetSurface();
    ZavSurParam at;
    ASSERT_TRUE(arrived->GetParamOfPoint(there, at));
    EXPECT_LT(arrived->EvalPoint(at).DistanceTo(there), 1e-6);
  }
}
