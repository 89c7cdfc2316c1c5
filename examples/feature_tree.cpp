// Prints how a plain solid could have been built.
//
//   feature_tree [FILE]         .step, .stp or .brep; without FILE, a built-in solid

#include <cstdio>

#include "SolidFiles.h"
#include "ZavHoxOutput.h"
#include "ZavMathPoint.h"
#include "ZavRefeatureOpe.h"
#include "ZavTopData.h"

static void Print(int number, ZavIPJexFeature& feature) {
  double first = 0, second = 0;
  bool removes = false;
  ZavMathVector along;
  if (auto* profile = dynamic_cast<ZavIPJexProfileSurface*>(&feature)) profile->IsRemoveVolume(removes);
  std::printf("%d %s", number, removes ? "cut, " : "");
  if (auto* extrude = feature.GetAsDigitizationExtrude()) {
    extrude->GetHeightLimits(first, second), extrude->GetDirection(along);
    std::printf("extrusion of %g along %g %g %g\n", first + second, along.GetX(), along.GetY(), along.GetZ());
  } else if (auto* revolve = feature.GetAsDigitizationRevolve()) {
    revolve->GetAngleLimits(first, second);
    std::printf("revolution by %g degrees\n", first + second);
  } else if (auto* hole = feature.GetAsDigitizationHole()) {
    hole->GetDepth(first);
    std::printf("hole, %g deep\n", first);
  } else if (auto* fillet = feature.GetAsDigitizationFillet()) {
    std::printf("fillet of radius %g\n", fillet->GetRadius());
  } else if (feature.GetAsDigitizationChamfer()) {
    std::printf("chamfer\n");
  } else if (feature.GetAsDigitizationDraft()) {
    std::printf("draft\n");
  } else {
    std::printf("%s\n", feature.GetAsDigitizationSplit() ? "split" : "feature");
  }
}

int main(int count, char** words) try {
  const ZavHoxOutputCapture quiet;
  ZavGeoFactory factory;
  const ZavTopData data;
  ZavBody* const body = count > 1 ? ReadSolid(factory, words[1]) : BuiltInSolid(factory);

  const std::unique_ptr<ZavRefeatureOpe> search(ZavCreateRefeatureOpe(&factory, &data, body));
  if (search->Run() != 0) return std::fprintf(stderr, "there is no feature tree\n"), 1;
  std::vector<ZavIPJexFeature*> features;
  search->GetFeatureTree()->GetFeatures(features);
  int number = 0;
  for (ZavIPJexFeature* feature : features) Print(++number, *feature);
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
