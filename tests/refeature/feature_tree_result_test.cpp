/*
 * Fills a feature tree with one feature after another, wraps it in a result object and reads it
 * back through the result's interfaces. The kind reported for a feature decides which of the typed
 * interfaces it offers, and values may come out in another form than they were put in. Errors are
 * reported as result codes, so each call is checked before its output is used.
 */
#include <gmock/gmock.h>

#include "Candidates.h"
#include "QelCADFeatureTree.h"
#include "QelCADSplit.h"
#include "QelDigitizationRevolve.h"
#include "QelDigitizationShell.h"
#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavFeatureTree.h"
#include "ZavMathLine.h"

namespace {

using testing::ElementsAre;
using Feature = ZavIPJexFeature;

struct HoleAlongX : ZavCellManifoldHoleNavigatorInterface {
  HRESULT GetAxis(ZavMathLine& axis, double&) const override { return axis.Set({0, 0, 0}, {1, 0, 0}); }
  // The comma expression sets both outputs first and then returns S_OK.
  HRESULT GetDiameterAndDepth(double& diameter, double& depth) const override { return diameter = 6, depth = 25, S_OK; }
};

std::shared_ptr<QelDigitizationRevolve> Turned(double first, double second) {
  auto revolve = std::make_shared<QelDigitizationRevolve>(Polygon({{0, 0}, {3, 0}, {3, 25}}));
  revolve->setRevolveAngles(first, second);
  return revolve;
}

TEST(FeatureTreeResult, ShowsEveryFeatureAsItsKind) {
  // Declared before the features that get its address, so it is destroyed after them.
  HoleAlongX navigator;
  const auto pad = Extrusion(QelDigitizationProfileShape::Add, {0, 0}, {9, 9}, -2, 10);
  const auto drilled = Extrusion(QelDigitizationProfileShape::Remove, {4, 4}, {5, 5}, -3, 4);
  drilled->SetHoleNavigatorItf(&navigator);
  const auto sunk = Turned(360, 0);
  sunk->SetHoleNavigatorItf(&navigator);
  QelCADFeatureTree tree;
  tree.addProfileSurfaceFeature(pad);
  tree.addProfileSurfaceFeature(drilled);
  tree.addProfileSurfaceFeature(sunk);
  tree.addOther3DFeature(std::make_shared<QelCADSplit>(Turned(90, 30), true));
  tree.addOther3DFeature(std::make_shared<QelDigitizationFillet>());
  tree.addOther3DFeature(std::make_shared<QelDigitizationShell>(2, QelCADShell::PointLists{{{4, 4, 8}}}));

  const ZavFeatureTree result(&tree);
  std::vector<Feature*> features;
  ASSERT_EQ(result.GetFeatures(features), S_OK);
  std::vector<int> types;
  for (const Feature* feature : features) types.push_back(feature->GetType());
  // A hole navigator turns both an extrusion and a revolve into a hole. Fillet and shell have no
  // kind of their own here.
  EXPECT_THAT(types, ElementsAre(Feature::Extrude, Feature::Hole, Feature::Hole, Feature::Split, Feature::Plain,
                                 Feature::Plain));

  double first = 0, second = 0;
  ZavMathVector direction;
  bool flag = false, other = false;
  ZavIPJexDigitizationExtrude* extrude = features[0]->GetAsDigitizationExtrude();
  ASSERT_TRUE(extrude);
  EXPECT_EQ(extrude->GetHeightLimits(first, second), S_OK);
  // The pad reaches from -2 to 10; the second limit is counted against the direction and so
  // becomes positive.
  EXPECT_EQ(std::pair(first, second), std::pair(10., 2.));
  ZavIPJexFeature_3D *limit = nullptr, *otherLimit = nullptr;
  EXPECT_EQ(extrude->GetLimitingFeatures(limit, otherLimit), S_OK);
  // Even without a limiting feature the pointer can be called, and the call reports the lack.
  EXPECT_EQ(limit->IsSolid(flag), E_FAIL);  // it has none

  EXPECT_EQ(features[1]->GetAsDigitizationExtrude(), nullptr);
  ZavIPJexDigitizationHole* hole = features[1]->GetAsDigitizationHole();
  EXPECT_EQ(hole->GetDepth(first), S_OK);
  // The depth is the extent of the extrusion, 4 - (-3) = 7, not the 25 that the navigator would
  // give.
  EXPECT_EQ(first, 7);
  EXPECT_EQ(hole->IsRemoveVolume(flag), S_OK);
  EXPECT_TRUE(flag);
  hole = features[2]->GetAsDigitizationHole();
  EXPECT_EQ(hole->GetDepth(first), S_OK);
  EXPECT_EQ(first, 25);
  EXPECT_EQ(hole->GetDirection(direction), S_OK);
  // The direction is the navigator's axis along x.
  EXPECT_EQ(direction.GetX(), 1);
  EXPECT_EQ(hole->IsUpToSurface(flag, other), E_FAIL);

  ZavIPJexProfileSurface* surface = nullptr;
  ZavIPJexDigitizationSplit* split = features[3]->GetAsDigitizationSplit();
  EXPECT_EQ(split->GetSplitSurface(surface), S_OK);
  EXPECT_EQ(surface->GetAsDigitizationRevolve()->GetAngleLimits(first, second), S_OK);
  // The revolve was given 90 and 30; here the second angle is negated and comes first.
  EXPECT_NEAR(first, -30, 1e-9);
  EXPECT_NEAR(second, 90, 1e-9);

  ZavRawCollint places;
  std::vector<ZavIPJexProfileSurface*> surfaces;
  EXPECT_EQ(result.GetProfileSurfaceFeatures(places, surfaces), S_OK);
  // Places are positions in the whole tree, not within the list returned, so the other features
  // below start at 3. Both outputs are filled anew on each call.
  EXPECT_EQ(places, (ZavRawCollint{0, 1, 2}));
  EXPECT_EQ(surfaces.at(0)->GetType(), Feature::Plain);
  std::vector<ZavIPJexFeature_3D*> others;
  EXPECT_EQ(result.GetOther3DFeatures(places, others), S_OK);
  EXPECT_EQ(places, (ZavRawCollint{3, 4, 5}));
}

TEST(FeatureTreeResult, TellsNothingWithoutATree) {
  std::vector<Feature*> features;
  EXPECT_EQ(ZavFeatureTree(nullptr).GetFeatures(features), E_FAIL);
}

}  // namespace
