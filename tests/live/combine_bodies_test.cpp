// Bodies that are cut, united, subtracted or made to share walls.

#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeSphere.hxx>
#include <numbers>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "IsSolid.h"
#include "Recognised.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeSingleCompatibleOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavTopCheckJournal.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// Every test starts with its own scene and a block that runs from the origin to (100, 60, 40), so
// volumes can be worked out by hand: a slice of length d along x holds d * 2400, and the whole
// holds 240000. The scene has to be declared before the block, as the block is made from it while
// the fixture is being built.
class Combined : public testing::Test {
 protected:
  // The blade is trimmed to a box that is 10 larger than the block on each side, so it overhangs
  // the block instead of ending on its faces. Its normal is +x, which makes the part beyond x the
  // first, positive side.
  ZavBody* BladeAt(double x) {
    const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-10, -10, -10}, {110, 70, 50})));
    return ZavBodyOf(scene.factory, PlaneThrough({{x, 0, 0}, {1, 0, 0}}, around));
  }
  static double VolumeOf(const ZavListPtrZavDomain& domains, Scene& scene, int& faces) {
    // Anything but a single domain gives 0 and leaves faces as it was, so a wrong number of pieces
    // shows up as a wrong volume.
    if (domains.Size() != 1) return 0;
    const ZavBody* body = ZavfynBodyUtil::CreateBodyWithDomains(domains, &scene.factory);
    faces = FaceCount(body);
    return Volume(body);
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

}  // namespace

TEST_F(Combined, ABladeKeepsBothSidesOrTheOneItPointsTo) {
  ZavBody* drilled = scene.Drilled(block, {{30, 30, 10}});
  const auto split = [&](ZavDynSplitType type) {
    auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, drilled, BladeAt(30), type);
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_TRUE(op->GetResult() && IsValid(op->GetResult()));
    return op;
  };
  const auto both = split(ZavDynSplit_BothSides);
  ZavListPtrZavDomain positive, negative;
  both->GetPositiveDomainList(positive);
  both->GetNegativeDomainList(negative);
  int faces = 0;
  // Beyond x = 30 lie 70 * 2400 = 168000, less half of the hole, pi * 100 * 40 / 2 = 6283.185,
  // which makes 161716.815. The other side has 72000 less the same half.
  EXPECT_NEAR(VolumeOf(positive, scene, faces), 161716.815, 0.01);
  // Five sides of the box, the section in two strips because the hole runs through it, and the
  // half wall of the hole make 8.
  EXPECT_EQ(faces, 8);
  EXPECT_NEAR(VolumeOf(negative, scene, faces), 65716.815, 0.01);
  EXPECT_EQ(faces, 8);
  EXPECT_EQ(both->GetResult()->GetNbDomains(), 2);

  // With one side asked for, that side is the whole result, so its volume has to match the one
  // from the domain lists above.
  EXPECT_NEAR(Volume(split(ZavDynSplit_FirstSide)->GetResult()), 161716.815, 0.01);
  EXPECT_NEAR(Volume(split(ZavDynSplit_SecondSide)->GetResult()), 65716.815, 0.01);
}

// A program that checks what it shows asks the operator.
TEST_F(Combined, PreviewsMayHoldPiecesSideBySide) {
  // The answer depends on the split type and is there before a run. With both sides kept, two
  // pieces that touch along the section are to be expected; the first side alone leaves one piece
  // and no such excuse.
  for (const auto& [type, allowed] : {std::pair(ZavDynSplit_BothSides, true), {ZavDynSplit_FirstSide, false}}) {
    const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, BladeAt(30), type);
    op->SetDRepBehavior(&scene.behavior);
    ZavCX_AuthorizedAnomaliesForHoxOperator anomalies;
    op->GetPersistentOperatorImpl()->GetParametersForDynFilteringOfAnomalies(&anomalies);
    EXPECT_EQ(anomalies.AllowsPreviewAnomalies(), allowed) << type;
  }
}

TEST_F(Combined, ABladeHasItsLikeBeyondAPlaneOfSymmetry) {
  ZavBody* beside = scene.Block({120, 0, 0}, {220, 60, 40});
  // With the mirror at 50 the blade at 30 has its like at 70, and what both keep is 30 to 70, or
  // 40 * 2400. With the mirror at 110 the like lies at 190, misses the block and shortens the one
  // beside it, its mirror image, to 120 to 190. When that body is not in the session, the block is
  // the only result.
  const struct {
    double mirror;
    ZavListPtrZavBody session;
    std::vector<double> volumes;
  } cases[] = {{50, {}, {40 * 2400}}, {110, {beside}, {70 * 2400, 70 * 2400}}, {110, {}, {70 * 2400}}};
  for (const auto& [mirror, session, volumes] : cases) {
    ZavWumBaseServices services;
    services.AppendMirrorPlane(ZavMathPlane({mirror, 0, 0}, {1, 0, 0}));
    const auto op =
        ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, BladeAt(30), ZavDynSplit_FirstSide);
    op->SetWumBaseServices(&services);
    if (!session.IsEmpty()) op->SetBodiesInSession(session);
    // A second run of the same operator has to give the same bodies: neither results nor mirrored
    // blades may pile up from the first.
    for (int run : {1, 2}) {
      SCOPED_TRACE(run);
      ASSERT_EQ(op->Run(), 0);
      ZavListPtrZavBody results;
      op->GetBodyResults(results);
      ASSERT_EQ(results.Size(), static_cast<int>(volumes.size()));
      // The list counts from 1 and the vector from 0.
      for (int i = 1; i <= results.Size(); ++i) EXPECT_NEAR(Volume(results[i]), volumes[i - 1], 0.01);
    }
  }
}

TEST_F(Combined, SidesOfASplitAreComparedWithThoseOfAnEarlierOne) {
  const auto split = [&](double x) {
    auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, BladeAt(x), ZavDynSplit_BothSides);
    EXPECT_EQ(op->Run(), 0);
    return op;
  };
  const auto first = split(30);
  ZavMathStream sides;
  first->WriteOutput(sides);
  ZavTopCheckJournal result(first->GetResult());
  // A blade at 30 gives the recorded sides again and passes. At 50 the pieces are others, and the
  // comparison has to fail.
  for (const double x : {30, 50}) {
    const auto again = split(x);
    // Each round has its own stream over the same bytes, so the second comparison starts from the
    // beginning just as the first does.
    ZavMathStream recorded(sides.GetBytes());
    ZavHoxOutput differences;
    again->ValidateTopOutput(&result, differences);
    EXPECT_EQ(again->ValidateOutput(recorded, differences), x == 30) << x;
  }
}

// All of them cut first; a piece lies on a side of those only that it touches.
TEST_F(Combined, SeveralBladesKeepWhatAnyOfThemHolds) {
  const auto tubeAt = [&](double x) {
    // The rod stands from z = -20 to 80 and sticks out of the block at both ends. Only its wall is
    // taken, picked at y = 40 and y = 20, so the blade is an open tube without caps.
    const ZavBody* rod = scene.Cylinder(x, 30, 10, 100, -20);
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(rod, {x, 40, 0}), FaceAt(rod, {x, 20, 0})}, rod);
  };
  ZavBody *one = tubeAt(25), *other = tubeAt(75);
  const double core = std::numbers::pi * 100;
  const ZavBody* top = scene.Block({0, 0, 0}, {100, 60, 40});
  ZavBody* sheet = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(top, {50, 30, 40})}, top);
  // The upper side has 100 * 60 = 6000, and each tube cuts a disc of pi * 100 = 314.159 out of it.
  // What lies outside the tubes is the first side and stays in one piece; the second side is the
  // two discs. The side lists are filled only when both sides stay, hence the zeros in the other
  // rows.
  const struct {
    ZavDynSplitType type;
    double kept;  // of the upper side
    int domains, positive, negative;
  } cases[] = {{ZavDynSplit_BothSides, 6000, 3, 1, 2},
               {ZavDynSplit_FirstSide, 6000 - 2 * core, 1, 0, 0},
               {ZavDynSplit_SecondSide, 2 * core, 2, 0, 0}};
  for (const auto& [type, kept, domains, positive, negative] : cases)
    for (ZavBody* body : {block, sheet}) {
      SCOPED_TRACE(testing::Message() << type << (body == sheet ? ", a sheet" : ""));
      const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, body, one, type);
      op->AppendSplitInputData(other, type);
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      const ZavBody* result = op->GetResult();
      EXPECT_TRUE(IsValid(result));
      // Dividing by the height of 40 turns the volume of the block into the area of its upper
      // side, so one expected number serves both the block and the sheet.
      EXPECT_NEAR(body == sheet ? Area(result) : Volume(result) / 40, kept, 0.01);
      EXPECT_EQ(result->GetNbDomains(), domains);
      ZavListPtrZavDomain above, below;
      op->GetPositiveDomainList(above);
      op->GetNegativeDomainList(below);
      EXPECT_EQ(above.Size(), positive);
      EXPECT_EQ(below.Size(), negative);
      EXPECT_FALSE(op->GetLastWarning());
    }
}

// Volumes that share a wall stay together but for where a blade parts them, also along the wall.
TEST_F(Combined, ABladePartsVolumesWithAWall) {
  // Here the blade becomes a wall at x = 50, which makes two volumes of the block without taking
  // them apart.
  const auto glue = ZavCreateRiloShapeSingleCompatibleOpe(&scene.factory, &scene.topData, {block, BladeAt(50)});
  ASSERT_EQ(glue->Run(), 0);
  ZavBody* walled = glue->GetResult();
  const ZavBody* lower = scene.Block({-10, -10, -10}, {110, 70, 10});
  ZavBody* level = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(lower, {50, 30, 10})}, lower);
  // The level blade at z = 10 passes through both volumes. Four come out, but in two domains, as
  // the two above it still share their part of the wall, and so do the two below. The blade at 50
  // coincides with the wall: the volumes stay two, and each becomes a domain of its own.
  for (const auto& [blade, volumes] : {std::pair{level, 4}, {BladeAt(50), 2}}) {
    const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, walled, blade, ZavDynSplit_BothSides);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetResult()->GetNbCells(3), volumes);
    EXPECT_EQ(op->GetResult()->GetNbDomains(), 2);
    ZavListPtrZavDomain above, below;
    op->GetPositiveDomainList(above);
    op->GetNegativeDomainList(below);
    EXPECT_EQ(above.Size(), 1);
    EXPECT_EQ(below.Size(), 1);
    EXPECT_TRUE(above.Intersection(below).IsEmpty());
    EXPECT_FALSE(op->GetLastWarning());
  }
  // The half behind the wall lies on no blade, and still on one side.
  const auto op =
      ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, walled, BladeAt(30), ZavDynSplit_SecondSide);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // Only 0 to 30 is on the second side. The piece from 30 to 50 goes, and the volume from 50 to
  // 100, which the blade never touches, has to go with it because they share the wall.
  EXPECT_NEAR(Volume(op->GetResult()), 30 * 60 * 40, 0.01);
}

TEST_F(Combined, ABladeCutsWhereARoundBegins) {
  // The step is 40 high up to x = 30 and 20 high beyond. The cutter reaches 1 past the block so
  // that no skin is left over at its sides. The blade at 30 lies in the plane of the riser and
  // meets the round just where it begins.
  ZavBody* step = scene.Filleted(scene.Cut(block, scene.Block({30, -1, 20}, {101, 61, 41})), {EdgeAt{30, 30, 20}}, 5);
  // A round of radius 5 in an inner corner fills a square less a quarter of a disc, (1 - pi / 4) *
  // 25, over a width of 60, or about 321.9. It lies beyond x = 30, on top of 70 * 60 * 20 = 84000;
  // the whole step has 72000 more.
  const double foot = (1 - std::numbers::pi / 4) * 5 * 5 * 60;
  for (const auto& [type, volume] :
       {std::pair(ZavDynSplit_FirstSide, 84000 + foot), {ZavDynSplit_BothSides, 156000 + foot}}) {
    const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, step, BladeAt(30), type);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsValid(op->GetResult()));
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
  }
}

// A hundredth below the skin of a shaft's thin part.
TEST_F(Combined, ABladeMayGrazeTheBodySomewhere) {
  // With the axis at 20.01, the thin part of radius 10 reaches to 30.01. The blade at 30 shaves a
  // sliver off it while it cuts well into the thick part of radius 20.
  ZavBody* shaft = scene.Joined(scene.Cylinder(20.01, 30, 20, 20), scene.Cylinder(20.01, 30, 10, 20, 20));
  const auto op =
      ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, shaft, BladeAt(30), ZavDynSplit_SecondSide);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetLastWarning(), nullptr);
  // The whole shaft has pi * (400 + 100) * 20 = 10000 pi. Taking the smaller of the result and the
  // rest makes the check hold whichever side of the blade is kept.
  EXPECT_NEAR(std::min(Volume(op->GetResult()), 10000 * std::numbers::pi - Volume(op->GetResult())), 4920.527, 0.01);
}

TEST_F(Combined, ABladeThatEndsInsideIsRefused) {
  // The face at x = 30 ends at y = 30, halfway across the block, so it does not part the block in
  // two.
  const ZavBody* half = scene.Block({30, -10, -10}, {40, 30, 50});
  ZavBody* blade = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(half, {30, 10, 20})}, half);
  const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, blade, ZavDynSplit_BothSides);
  op->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(op->Run(), 0);
  // A failed run leaves no body behind, and the caller learns the reason from the key of the
  // error.
  EXPECT_EQ(op->GetResult(), nullptr);
  const ZavError* error = op->GetLastError();
  ASSERT_TRUE(error);
  EXPECT_EQ(error->GetKey(), "TopOpInDirectEditSplitOpe_ERR_8426");
}

// It crosses no face.
TEST_F(Combined, AClosedBladeTakesACoreOut) {
  ZavListPtrZavFace faces;
  scene.Block({30, 20, 10}, {60, 40, 30})->GetAllFaces(faces);
  // The six faces of a box that lies wholly inside the block form a closed shell, and that is the
  // blade.
  ZavBody* blade = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces));
  // The core has 30 * 20 * 20 = 12000. Both sides together show the 6 faces of the block, 6 around
  // the hollow and 6 of the core, which makes 18; without the core there are 12.
  for (const auto& [type, volume, count] : {std::tuple(ZavDynSplit_BothSides, 240000., 18),
                                            {ZavDynSplit_FirstSide, 228000., 12},
                                            {ZavDynSplit_SecondSide, 12000., 6}}) {
    const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, blade, type);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), volume, count)) << type;
  }
  ZavBody* beside = scene.Block({200, 0, 0}, {210, 10, 10});
  // The blade does not reach the small block, which has to stay all the same. Together with the
  // hollowed block and the core that makes three domains.
  ZavBody* two = ZavfynBodyUtil::CreateBodyWithDomains({beside->GetDomain(1), block->GetDomain(1)}, &scene.factory);
  const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, two, blade, ZavDynSplit_BothSides);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetResult()->GetNbDomains(), 3);
}

TEST_F(Combined, ABladeWithoutEffectIsNamed) {
  const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, BladeAt(30), ZavDynSplit_BothSides);
  // The block ends at 100, so this blade does nothing. As the other one cuts, the run still
  // succeeds and the idle blade only leads to a warning.
  ZavBody* beside = BladeAt(180);
  op->AppendSplitInputData(beside, ZavDynSplit_BothSides);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetResult()->GetNbDomains(), 2);
  ASSERT_TRUE(op->GetLastWarning());
  EXPECT_EQ(op->GetLastWarning()->GetKey(), "TopOpInWarningWithoutImpactLiveSplitOpe_WNG_8438");
  // The cells of the warning count from 1 and belong to the idle blade, which tells the caller
  // which of the two it was.
  EXPECT_TRUE(beside->Contains(op->GetLastWarningCells()[1]));

  const ZavBody* small = scene.Block({30, 20, 10}, {40, 30, 20});
  // The only blade here is a patch of 10 by 10 that reaches no side of the block. That is an error
  // and not a warning, with the same key as for a blade that ends halfway.
  ZavBody* within = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(small, {30, 25, 15})}, small);
  const auto inside = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, within, ZavDynSplit_BothSides);
  EXPECT_NE(inside->Run(), 0);
  EXPECT_EQ(inside->GetLastError()->GetKey(), "TopOpInDirectEditSplitOpe_ERR_8426");
}

// A low strip of a tube and a tall one cut the same core out of a block.
TEST_F(Combined, ARoundBladeGrowsAllAround) {
  // This hides the block of the fixture. Its middle is at z = 10, and both tubes are centred
  // there: the low one runs from 8 to 12, the tall one from -90 to 110.
  ZavBody* block = scene.Block(80, 60, 20);
  for (const double height : {4., 200.}) {
    ZavBody* tube = scene.Cylinder(40, 30, 25, height, 10 - height / 2);
    // Taking away what lies below x = 60 leaves an arc from 60 to 65 of a tube of radius 25, about
    // 74 degrees of the full round.
    ZavBody* strip = scene.Cut(tube, scene.Block({0, 0, -100}, {60, 60, 120}));
    ZavBody* blade = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(strip, {65, 30, 10})}, strip);
    // The extrapolation has to close the arc to a full tube, and for the low strip also lengthen
    // it, since 4 does not span the block's 20. The inside is then pi * 625 * 20 for either strip.
    const auto core = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, blade, ZavDynSplit_SecondSide,
                                                 ZavDynSelection_KeptSide, ZavDynExtrapolation_Skin);
    ASSERT_EQ(core->Run(), 0) << height << ": " << core->GetLastErrorText();
    EXPECT_NEAR(Volume(core->GetResult()), std::numbers::pi * 25 * 25 * 20, 0.01);
  }
}

TEST_F(Combined, OnlyDomainsWithPickedFacesAreCut) {
  ZavBody* blocks = ZavfynBodyUtil::CreateBodyWithDomains(
      {scene.Block(100, 60, 40)->GetDomain(1), scene.Block({0, 100, 0}, {100, 160, 40})->GetDomain(1)}, &scene.factory);
  // The box reaches to y = 170 so that one blade passes through both blocks.
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-10, -10, -10}, {110, 170, 50})));
  ZavBody* blade = ZavBodyOf(scene.factory, PlaneThrough({{30, 0, 0}, {1, 0, 0}}, around));
  for (const bool picks : {false, true}) {
    const auto op = ZavCreateRiloShapeSplitOpe(scene.factory, scene.topData, *blocks);
    // Without picked faces both domains are cut, which gives 4. The picked face is the top of the
    // second block, so that one is cut and the first stays whole: 1 + 2 = 3.
    op->AppendSplitInputData(picks ? ZavListPtrZavFace{FaceAt(blocks, {50, 130, 40})} : ZavListPtrZavFace(), blade,
                             ZavDynSplit_BothSides, ZavDynSelection_KeptSide, ZavDynExtrapolation_None);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetResult()->GetNbDomains(), picks ? 3 : 4);

    // What was recorded of the sides can be read first and compared later.
    ZavMathStream sides;
    op->WriteOutput(sides);
    ZavTopCheckJournal recorded(op->GetResult());
    ZavHoxOutput text;
    ZavMathStream stream(sides.GetBytes());
    // This call reads the sides from the stream, and ValidateOutput below is given the same
    // stream, already read. The comparison therefore has to work with what the operator kept from
    // here.
    EXPECT_TRUE(op->ReadReferenceOutput(stream));
    EXPECT_TRUE(op->ValidateTopOutput(&recorded, text));
    EXPECT_TRUE(op->ValidateOutput(stream, text)) << text.GetText();
  }
}

// A blade that was made from the section, and one that lies on a face.
TEST_F(Combined, BladesMayEndOnTheBody) {
  const ZavBody* half = scene.Block({30, 0, 0}, {100, 60, 40});
  // At 30 the blade is exactly the section of 60 by 40, with its border on the skin of the block,
  // and that is enough to part it. At 100 it covers the end face, cuts nothing and is warned
  // about.
  for (const double x : {30, 100}) {
    ZavBody* blade = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(half, {x, 30, 20})}, half);
    const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, blade, ZavDynSplit_BothSides);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetResult()->GetNbDomains(), x == 30 ? 2 : 1);
    EXPECT_EQ(op->GetLastWarning() != nullptr, x == 100);
  }
}

TEST_F(Combined, AWireDividesTheFaceThatItLiesOn) {
  const ZavBody* half = scene.Block({30, 0, 0}, {100, 60, 40});
  // The wire is the edge that runs across the top at x = 30. It makes two faces of one, 7 instead
  // of 6, and leaves the volume alone.
  ZavBody* line = ZavfynBodyUtil::CreateBodyByExtract({EdgeNear(half, {30, 30, 40})}, half);
  const auto op = ZavCreateRiloShapeSingleCompatibleOpe(&scene.factory, &scene.topData, {block, line});
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(FaceCount(op->GetResult()), 7);
  EXPECT_NEAR(Volume(op->GetResult()), 240000, 0.01);
}

TEST_F(Combined, BooleansOfABlockAndARod) {
  ZavBody* rod = scene.Cylinder(50, 30, 10, 60);
  // The rod rises from 0 to 60, so 20 of it stick out and add 6283.185, while the 40 inside make
  // 12566.371. Its wall counts as two faces: the difference has 6 + 2, the intersection 2 + 2. The
  // union comes to 6 + 2 + 1 because the foot of the rod merges with the underside of the block.
  const struct {
    int option;
    double volume;
    int faces;
  } cases[] = {{ZavClashSolver_Union, 246283.185, 9},
               {ZavClashSolver_Difference, 227433.629, 8},
               {ZavClashSolver_Intersection, 12566.371, 4}};
  for (const auto& [option, volume, faces] : cases) {
    const auto op = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, block, rod, option);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op->GetResult()), faces);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}

// Its halves meet along a meridian that some of the block's sides cross.
TEST_F(Combined, ABallSitsInAnySideOfABlock) {
  constexpr double Radius = 9, Depth = 3;  // of its middle below the side, or above it
  // Volume of a cap cut off the ball. With the middle 3 below the side, a cap of 9 - 3 = 6 sticks
  // out, pi * 36 * 7 = 791.68, and one of 12 lies inside, pi * 144 * 5 = 2261.95. With a depth of
  // -3 the two change places.
  const auto cap = [](double height) { return std::numbers::pi * height * height * (Radius - height / 3); };
  for (const gp_Pnt& inside : {gp_Pnt(100 - Depth, 30, 20), gp_Pnt(50, 60 - Depth, 20), gp_Pnt(50, 30, 40 - Depth)})
    for (const double depth : {Depth, -Depth}) {
      // Coordinates at the middle of the block stay, and the one near a side moves to 3 beyond it,
      // so (97, 30, 20) becomes (103, 30, 20).
      const gp_Pnt outside(inside.X() == 50 ? 50 : 100 + Depth, inside.Y() == 30 ? 30 : 60 + Depth,
                           inside.Z() == 20 ? 20 : 40 + Depth);
      ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(depth > 0 ? inside : outside, Radius).Solid());
      for (const auto& [option, volume] : {std::pair(ZavClashSolver_Union, 240000 + cap(Radius - depth)),
                                           std::pair(ZavClashSolver_Difference, 240000 - cap(Radius + depth))}) {
        const auto op = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, block, ball, option);
        ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
        EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
      }
    }
}

// The holes of the plate leave pins between what remains of the block.
TEST_F(Combined, WhatIsTakenAwayMayHavePatterns) {
  const ZavBody* upright =
      scene.Drilled(scene.Block({-10, -10, 40}, {70, 50, 60}), {{15, 20, 5}, {30, 20, 5}, {45, 20, 5}});
  // This takes (x, y, z) to (z, x, y). The plate then stands across the block from x = 40 to 60,
  // overhangs its section, and has its holes running along x.
  const ZavMathTransformation lay(ZavMathAxis(), ZavMathAxis({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}));
  ZavBody* plate = ZavfynBodyUtil::TransformBody(upright, lay, &scene.factory);
  plate = Recognised(scene, plate);
  ASSERT_NE(plate, nullptr);
  // The rest only means something if the plate really carries a pattern, so this is asserted
  // before the cut.
  ASSERT_TRUE(ZavDRepNavigator(plate->GetLiveBody()).LiveBodyHasPatterns());
  const auto op =
      ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, block, plate, ZavClashSolver_Difference);
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  // The plate takes 20 * 2400 = 48000, and its three holes of radius 5 give back 3 * pi * 25 * 20
  // = 4712.389.
  EXPECT_NEAR(Volume(op->GetResult()), 196712.389, 0.01);
  // Two end blocks with 6 faces each and three pins with two half walls each make 18.
  EXPECT_EQ(FaceCount(op->GetResult()), 18);
  EXPECT_TRUE(IsValid(op->GetResult()));
}

TEST_F(Combined, ABladeMakesTwoVolumesWithOneWall) {
  const auto op = ZavCreateRiloShapeSingleCompatibleOpe(&scene.factory, &scene.topData, {block, BladeAt(30)});
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavCell volumes;
  op->GetResult()->GetAllCells(3, volumes);
  ASSERT_EQ(volumes.Size(), 2);
  // Each volume has five sides of its own, and the wall is a single face used by both: 5 + 5 + 1.
  EXPECT_EQ(FaceCount(op->GetResult()), 11);
  ZavListPtrZavFace walls;
  ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(op->GetResult(), walls);
  EXPECT_EQ(walls.Size(), 1);
  EXPECT_NEAR(Volume(op->GetResult()), 240000, 0.01);
}

TEST_F(Combined, PatternsLiveOnWhereTheirInstancesDo) {
  ZavBody* plate = scene.Drilled(scene.Block(120, 40, 10), {{20, 20, 5}, {45, 20, 5}, {70, 20, 5}, {95, 20, 5}});
  plate = Recognised(scene, plate);
  ASSERT_NE(plate, nullptr);
  // The cutter begins at x = 85 and takes the last hole, from 90 to 100, as a whole. The pattern
  // has to go on with the other three.
  ZavBody* end = scene.Block({85, -10, -10}, {130, 50, 20});
  const auto cut =
      ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, plate, end, ZavClashSolver_Difference);
  cut->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(cut->Run(), 0);
  const auto patterns = ZavDRepNavigator(cut->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  for (const double x : {20, 45, 70}) EXPECT_GE(patterns[0]->GetInstanceOf(FaceAt(cut->GetResult(), {x, 25, 5})), 0);

  // The cut plate lies wholly within the plate, so uniting them would add nothing. The operator
  // answers that with a failed run and no result.
  const auto both =
      ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, plate, cut->GetResult(), ZavClashSolver_Union);
  both->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(both->Run(), 0);
  EXPECT_EQ(both->GetResult(), nullptr);
}

// Two volumes with one wall: only the one that the rod reaches changes.
TEST_F(Combined, VolumesKeepTheWallsBetweenThem) {
  const auto walled = ZavCreateRiloShapeSingleCompatibleOpe(&scene.factory, &scene.topData, {block, BladeAt(30)});
  ASSERT_EQ(walled->Run(), 0);
  // The rod spans x = 60 to 80, well clear of the wall at 30. It sticks out by 20, hence the
  // 6283.185 that the union adds.
  ZavBody* rod = scene.Cylinder(70, 30, 10, 60);
  for (const auto& [option, volume] :
       {std::pair{ZavClashSolver_Union, 240000 + 6283.185}, {ZavClashSolver_Difference, 240000 - 12566.371}}) {
    const auto op =
        ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, walled->GetResult(), rod, option);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetResult()->GetNbCells(3), 2);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
  }
}

// The curve where they meet runs through its pole.
TEST_F(Combined, ABallOnTheSideOfARodIsCutByIt) {
  const TopoDS_Shape rod = ZavShapeOf(*scene.Cylinder(0, 0, 5, 80));
  const TopoDS_Shape ball = ZavShapeOf(*ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere({0, -5, 40}, 2).Solid()));
  EXPECT_EQ(Lumps(GeneralFuse({rod, ball}).shape).size(), 3u);
  // The rod has 2000 pi = 6283.185. The middle of the ball lies on its skin, and as the rod curves
  // away, a little more than half of the ball's 33.510 is added.
  EXPECT_NEAR(MeasureVolume(Join({rod, ball}).shape).amount, 6301.201, 0.01);

  const auto op = ZavCreateRiloShapeSingleBooleanOpe(
      &scene.factory, &scene.topData, scene.Cylinder(0, 0, 10, 40),
      ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere({0, 10, 20}, 4).Solid()), ZavClashSolver_Union);
  ASSERT_EQ(op->Run(), 0);  // the kernel alone would search for ever
  EXPECT_NEAR(Volume(op->GetResult()), 12710.5, 0.1);
}

TEST_F(Combined, SkinsCutOutWhatLiesWithinTheOther) {
  const auto skinOf = [](ZavBody* body, const std::vector<ZavMathPoint>& at) {
    ZavListPtrZavCell faces;
    for (const ZavMathPoint& point : at) faces.Append(FaceAt(body, point));
    return ZavfynBodyUtil::CreateBodyByExtract(faces, body);
  };
  ZavBody* top = skinOf(block, {{50, 30, 40}});
  ZavBody* tube = skinOf(scene.Cylinder(50, 30, 10, 60), {{50, 40, 30}, {50, 20, 30}});
  const auto op =
      ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, top, tube, ZavClashSolver_Difference);
  ASSERT_EQ(op->Run(), 0);
  // The tube is an open skin without a volume of its own, yet what it surrounds is taken out of
  // the sheet: a disc of pi * 100.
  EXPECT_NEAR(Area(op->GetResult()), 6000 - 314.159, 0.01);
}

TEST_F(Combined, JournalsOfSkinsThatLieOnEachOtherLeadToWhatIsLeft) {
  const auto topOf = [](ZavBody* body, double x) {
    return ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{FaceAt(body, {x, 30, 40})}, body);
  };
  for (const int option : {ZavClashSolver_Difference, ZavClashSolver_Intersection}) {
    // Both tops lie at z = 40 and overlap from x = 60 to 100 over the full width, which is 40 * 60
    // = 2400 and leaves 3600 of the part.
    ZavBody *part = topOf(block, 50), *tool = topOf(scene.Block({60, -10, 0}, {130, 80, 40}), 90);
    const auto op = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &scene.topData, part, tool, option);
    ASSERT_EQ(op->Run(), 0);
    ZavListPtrZavFace faces;
    ZavListPtrZavGeometry lasts;
    op->GetResult()->GetAllFaces(faces);
    ASSERT_EQ(faces.Size(), 1);
    EXPECT_NEAR(Area(op->GetResult()), option == ZavClashSolver_Difference ? 3600 : 2400, 0.01);
    // Asked about the face as it was before, the journal has to lead to the one face of the
    // result.
    op->GetCMJournal()->FindLasts(FaceAt(part, {50, 30, 40}), lasts);
    EXPECT_EQ(lasts, ZavListPtrZavGeometry(faces));
  }
}

TEST_F(Combined, ABladeLeavesDomainsOnItsKeptSide) {
  ZavBody* two = scene.Joined(block, scene.Block({200, 0, 0}, {210, 10, 10}));
  ASSERT_EQ(two->GetNbDomains(), 2);
  // The small block of 1000 stands apart on the positive side. It stays with the first side and
  // goes with the second. When only cut domains are selected, it goes even from the first side, as
  // the blade does not cut it.
  const struct {
    ZavDynSplitType type;
    ZavDynSelectionMode selection;
    double volume;
  } cases[] = {{ZavDynSplit_FirstSide, ZavDynSelection_KeptSide, 168000 + 1000},
               {ZavDynSplit_SecondSide, ZavDynSelection_KeptSide, 72000},
               {ZavDynSplit_FirstSide, ZavDynSelection_CutDomains, 168000}};
  for (const auto& [type, selection, volume] : cases) {
    const auto op = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, two, BladeAt(30), type, selection);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    ZavFace* const apart = FaceAt(two, {205, 5, 10});
    ZavListPtr<ZavHoxJournalItem> items;
    op->GetCMJournal()->SearchReportsAbout(apart, items);
    // This checks both ways: a face that is still in the result must not be reported, and one that
    // is gone must be.
    EXPECT_EQ(items.IsEmpty(), op->GetResult()->Contains(apart)) << "the journal tells of a domain that goes";
  }
}
