// The model behind the answers: sides, elements, groups.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <filesystem>
#include <numbers>

#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavfynAugmentedBody.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"
#include "ZavfynTrace.h"

namespace {

using Side = ZavfynSweepableElementSide;

// Hands the context to the caller, who keeps it after the hunter is gone. The scene and the body
// must live on, since ElementAt reads the body through the context.
std::unique_ptr<ZavfynSweepableElementContext> Hunt(Scene& scene, ZavBody* body) {
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *body);
  EXPECT_EQ(hunter->Run(), 0);
  return hunter->GetOutputContext();
}

// A wall can belong to several ribbons, as each side of a block lies in two of its bands. The
// first element found is returned, or null if there is none, so callers assert the result.
const ZavfynSweepableElement* ElementAt(const ZavfynSweepableElementContext& context, const ZavMathPoint& point) {
  for (const ZavfynSweepableElement* element : context.GetSweepableElements())
    if (element->GetRibbonFaces().Contains(FaceAt(context.GetBody(), point))) return element;
  return nullptr;
}

}  // namespace

TEST(SweepableElements, OfABlockAreItsThreeBands) {
  Scene scene;
  const auto context = Hunt(scene, scene.Block(10, 20, 30));
  ASSERT_EQ(context->GetNbSweepableElements(), 3);
  std::vector<double> thicknesses;
  for (const ZavfynSweepableElement* element : context->GetSweepableElements()) {
    EXPECT_EQ(element->GetRibbonSides().Size(), 4);
    EXPECT_TRUE(element->IsClosed() && element->IsRoof() && element->IsOut() &&
                element->HasOrthogonalConvexNeighbours());
    // The size is the diagonal of the whole block: the root of 10 * 10 + 20 * 20 + 30 * 30 = 1400
    // is 37.41657.
    EXPECT_NEAR(element->GetSize(), 37.41657, 1e-4);
    EXPECT_NEAR(element->GetOrientedSize(), 37.41657, 1e-4);
    thicknesses.push_back(element->GetThickness());
  }
  // Each band is as thick as the block is long along its axis. The order of the elements is not
  // part of the test, so the values are sorted first.
  std::sort(thicknesses.begin(), thicknesses.end());
  EXPECT_THAT(thicknesses, testing::ElementsAre(testing::DoubleNear(10, 1e-6), testing::DoubleNear(20, 1e-6),
                                                testing::DoubleNear(30, 1e-6)));
  EXPECT_EQ(context->GetSameStartTargetGroups().size(), 3);
}

TEST(SweepableElements, TellBossesFromHoles) {
  Scene scene;
  ZavBody* plate = scene.Block(100, 100, 20);
  const auto withBoss = Hunt(scene, scene.Joined(plate, scene.Cylinder(50, 50, 20, 30, 20)));
  const ZavfynSweepableElement* boss = ElementAt(*withBoss, {70, 50, 35});
  ASSERT_TRUE(boss);
  EXPECT_TRUE(boss->IsProtrusion() && boss->IsCylinder() && boss->IsClosed());
  EXPECT_NEAR(boss->GetMaxRadius(), 20, 1e-6);
  EXPECT_NEAR(boss->GetThickness(), 30, 1e-6);

  // The drill starts at z = 10 and leaves through the top at z = 20, so the hole is blind and the
  // point at z = 15 is halfway up its wall.
  const auto withHole = Hunt(scene, scene.Cut(plate, scene.Cylinder(50, 50, 10, 20, 10)));
  const ZavfynSweepableElement* hole = ElementAt(*withHole, {60, 50, 15});
  ASSERT_TRUE(hole);
  EXPECT_TRUE(hole->IsDepression() && !hole->IsProtrusion());
}

// Eleven waves in a row; between the sixth one, the sharpest, and the seventh lies the strongest bend.
TEST(SweepableElements, LongWavesArePartedWhereTheyBendMostWhenAsked) {
  Scene scene;
  BRepBuilderAPI_MakeWire border;
  double x = 0;
  for (int i = 0; i < 11; ++i) {
    // With a rise of tan(pi / 24) times half the width, an arc turns by 4 * pi / 24, or 30
    // degrees, whatever its width. Arcs bulge up and down in turn, so each begins at the slope at
    // which the last one ended and the waves join smoothly. The radii are about 7.7, 15.5 and 23.2
    // for the widths 4, 8 and 12. The curvature thus jumps by 0.13 + 0.06 after the sixth wave,
    // but only by 0.13 + 0.04 before it.
    const double width = i == 5   ? 4
                         : i == 6 ? 8
                                  : 12,
                 rise = (i % 2 ? -1 : 1) * width * std::tan(std::numbers::pi / 24) / 2;
    border.Add(BRepBuilderAPI_MakeEdge(
        GC_MakeArcOfCircle(gp_Pnt(x, 0, 20), gp_Pnt(x + width / 2, 0, 20 + rise), gp_Pnt(x + width, 0, 20)).Value()));
    x += width;
  }
  // By now x is the full width, 9 * 12 + 4 + 8 = 120. The polygon goes down, back along the bottom
  // and up to the start of the first wave, which closes the border.
  border.Add(BRepBuilderAPI_MakePolygon({x, 0, 20}, {x, 0, 0}, {0, 0, 0}, {0, 0, 20}).Wire());
  ZavBody* solid =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 30, 0)).Shape());
  // Hunts afresh at each call, so that the second call sees the switch set in between. Flat walls
  // are sides of a single face and are left out, which leaves the waves alone.
  const auto facesOfSide = [&] {
    const auto context = Hunt(scene, solid);
    std::vector<int> sizes;
    for (const Side* side : context->GetSides())
      if (side->GetFaces().Size() > 1) sizes.push_back(side->GetFaces().Size());
    return sizes;
  };
  EXPECT_THAT(facesOfSide(), testing::ElementsAre(11));
  const auto asked = ZavScopedSwitch::Named("AP_CurvatureBasedSeparation", 1);
  // Waves one to six and seven to eleven now form a side each.
  EXPECT_THAT(facesOfSide(), testing::UnorderedElementsAre(6, 5));
}

TEST(SweepableElements, AroundOneAxisAreGrouped) {
  Scene scene;
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 10, 30), scene.Cylinder(0, 0, 5, 20, 30));
  const auto context = Hunt(scene, scene.Joined(shaft, scene.Block({-50, -50, -10}, {50, 50, 0})));
  // The points lie halfway along each wall: the thick part goes from z = 0 to 30 and the thin one
  // from 30 to 50.
  const ZavfynSweepableElement *thick = ElementAt(*context, {10, 0, 15}), *thin = ElementAt(*context, {5, 0, 40});
  ASSERT_TRUE(thick && thin);
  const auto groups = context->GetGroupsOf(*thick, 5);
  ASSERT_EQ(groups.Size(), 1);
  EXPECT_TRUE(groups[1]->Contains(thin));
  EXPECT_NEAR(groups[1]->GetMinRadius(), 5, 1e-6);
  EXPECT_NEAR(groups[1]->GetMaxRadius(), 10, 1e-6);
  EXPECT_EQ(context->GetParallelCylinderGroups().size(), 1);
}

TEST(SweepableElements, KeepTheFirstIssueOfASide) {
  Scene scene;
  const auto context = Hunt(scene, scene.Block(10, 20, 30));
  // A reference, not a copy, so the issues are recorded in the element that the context holds. The
  // order of the calls below is what is tested.
  ZavfynSweepableElement& element = *context->GetSweepableElements()[1];
  const ZavListPtrZavFace start = element.GetStartFaces();
  element.AddStartInterfaceIssue(ZavfynSweepableElement::InterfaceIssue, start);
  EXPECT_TRUE(element.HasOneInterfaceIssue());
  // The start already has an issue, so this second one is dropped. The target has none yet and
  // accepts the same kind of issue afterwards.
  element.AddInconsistentSweepDirectionFaces(start);
  EXPECT_FALSE(element.HasInconsistentSweepDirection());
  element.AddInconsistentSweepDirectionFaces(element.GetTargetFaces());
  EXPECT_TRUE(element.HasInconsistentSweepDirection());
  EXPECT_EQ(element.GetStartInterfaceIssueFaces(ZavfynSweepableElement::InterfaceIssue), start);
}

TEST(SweepableElements, AreNamedByTheWordsOfCuttingRules) {
  EXPECT_EQ(ZavfynSweepableElement::GetFeatureNumber("sphere"), 5);
  EXPECT_EQ(ZavfynSweepableElement::GetFeatureNumber("planarest"), 51);
  EXPECT_THROW(ZavfynSweepableElement::GetFeatureNumber("Sphere"), ZavError);
  // Number to keyword and back must give the same number for each method. Beyond the last one the
  // keyword is empty, whereas an unknown feature word throws.
  for (int method = 1; method <= 13; ++method)
    EXPECT_EQ(ZavfynSweepableElement::GetCuttingMethodNumber(ZavfynSweepableElement::GetCuttingMethodKeyword(method)),
              method);
  EXPECT_EQ(ZavfynSweepableElement::GetCuttingMethodKeyword(14), "");
}

TEST(Sides, RunOutIntoFilletsWhenTheseAreRecognised) {
  Scene scene;
  ZavBody* rounded = scene.Filleted(scene.Block(100, 60, 20), {{50, 0, 20}}, 5);
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *rounded);
  hunter->SetDefeaturingMode(ZavfynAutoPartitioningDefeaturingMode::OnlyFillets);
  ASSERT_EQ(hunter->Run(), 0);
  const auto context = hunter->GetOutputContext();
  // The solid has seven faces, but the fillet does not count as a side of its own.
  ASSERT_EQ(context->GetSides().Size(), 6);  // as if it were sharp
  // The point is where the sharp edge would be. It is 5 * (sqrt(2) - 1), about 2.07, away from the
  // fillet and 5 from the flat faces next to it.
  const ZavFace* fillet = FaceAt(rounded, {50, 0, 20});
  // Only the top and the wall at y = 0 run into the fillet, so two sides are expected to stop
  // there.
  int beside = 0;
  for (const Side* side : context->GetSides()) {
    if (!side->HasStoppingZone()) continue;
    ++beside;
    EXPECT_EQ(side->GetStoppingFillet(fillet).convexity, 1);
    EXPECT_NEAR(side->GetStoppingFillet(fillet).radius, 5, 1e-6);
  }
  EXPECT_EQ(beside, 2);
  EXPECT_EQ(context->GetSameStartTargetGroups().size(), 3);

  // A block without fillets gives this mode nothing to work on. The run still succeeds and leaves
  // an empty context instead of an error.
  const auto plain = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *scene.Block(10, 10, 10));
  plain->SetDefeaturingMode(ZavfynAutoPartitioningDefeaturingMode::OnlyFillets);
  EXPECT_EQ(plain->Run(), 0);
  EXPECT_TRUE(plain->GetOutputContext()->GetSides().IsEmpty());
}

TEST(AugmentedBody, PointsToTheSideWithMoreVertices) {
  Scene scene;
  const ZavfynAugmentedBody block(*scene.Block(10, 20, 30), &scene.configuration);
  // A plain block has as many vertices on one side as on the other along each axis, so no
  // direction is preferred and the vectors stay zero.
  for (const ZavMathVector& direction : block.GetBodyAxisSystem().directions) EXPECT_EQ(direction.Norm(), 0);
  // A step at one end of a long block.
  ZavBody* stepped = scene.Cut(scene.Block(100, 20, 10), scene.Block({80, -1, 5}, {101, 21, 11}));
  const ZavfynAugmentedBody body(*stepped, &scene.configuration);
  // The step puts four vertices at x = 80 and four at x = 100, against four at x = 0, so the first
  // direction has to point towards positive x.
  EXPECT_GT(body.GetBodyAxisSystem().directions[0].GetX(), 0.9);
}

TEST(SweepableElements, AreFoundAlikeEveryTime) {
  Scene scene;
  ZavBody* body = scene.Drilled(scene.Block(10, 20, 30), {{5, 5, 2}});
  // The two contexts come from separate hunts, so they must be compared by content. The second
  // check makes sure that the comparison can fail at all, by setting the drilled block against a
  // plain one.
  EXPECT_TRUE(Hunt(scene, body)->IsSameAs(*Hunt(scene, body)));
  EXPECT_FALSE(Hunt(scene, body)->IsSameAs(*Hunt(scene, scene.Block(10, 20, 30))));
}

TEST(SweepableElements, AreToldToWhoeverListens) {
  Scene scene;
  ZavHoxOutput trace;
  // Has to exist before the hunt, since the text is gathered while the hunter runs.
  const ZavScopedTrace listening(trace);
  const auto context = Hunt(scene, scene.Block(10, 20, 30));
  EXPECT_THAT(trace.GetText(), testing::HasSubstr("#Ribbon Sides"));
  const std::string path = context->WriteTraceFile("_Block");
  EXPECT_THAT(path, testing::EndsWith("_Block.txt"));
  // file_size throws if there is no such file, so a trace that was not written fails the test here
  // as well. The file is removed afterwards so that repeated runs leave nothing behind.
  EXPECT_GT(std::filesystem::file_size(path), 100);
  std::filesystem::remove(path);
}
