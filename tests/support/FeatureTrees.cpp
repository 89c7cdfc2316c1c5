/*
 * Rebuilds a solid from the feature tree that an operator found and measures how far it is from
 * the solid it came from. The operator has to have run before its tree and warnings are read.
 * Differing volumes come from kernel booleans, which count only when they add up to the volumes of
 * the solids, and otherwise from sampling with parallel lines.
 */
#include "FeatureTrees.h"

#include <gtest/gtest.h>

#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBndLib.hxx>
#include <BRepGProp.hxx>
#include <Bnd_Box.hxx>
#include <GProp_GProps.hxx>
#include <IntCurvesFace_ShapeIntersector.hxx>
#include <TopTools_ListOfShape.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "ZavBodyKernel.h"
#include "ZavHoxDiagnosis.h"
#include "ZavRebuiltFeatureTree.h"

namespace {

double VolumeOf(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  if (!shape.IsNull()) BRepGProp::VolumeProperties(shape, properties);
  return properties.Mass();
}

// 0 can mean an empty result as well as a failed boolean, so Differences checks the sums. The
// arguments stay unchanged because the same shapes go through several booleans in a row.
double VolumeOf(BOPAlgo_Operation operation, const TopoDS_Shape& a, const TopoDS_Shape& b, double tolerance) {
  BRepAlgoAPI_BooleanOperation boolean;
  TopTools_ListOfShape first, second;
  first.Append(a), second.Append(b);
  boolean.SetArguments(first);
  boolean.SetTools(second);
  boolean.SetOperation(operation);
  boolean.SetFuzzyValue(tolerance);
  boolean.SetNonDestructive(true);
  boolean.Build();
  return boolean.IsDone() ? VolumeOf(boolean.Shape()) : 0;
}

// Where parallel lines run through each solid: rough, but no boolean can spoil it.
std::pair<double, double> SampledDifferences(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  constexpr int Lines = 40;  // each way
  Bnd_Box box;
  BRepBndLib::Add(a, box), BRepBndLib::Add(b, box);
  const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
  const double x = (high.X() - low.X()) / Lines, y = (high.Y() - low.Y()) / Lines;
  IntCurvesFace_ShapeIntersector sides[2];
  sides[0].Load(a, 1e-7), sides[1].Load(b, 1e-7);
  double only[2] = {0, 0};
  for (int i = 0; i < Lines * Lines; ++i) {
    // Remainder and quotient pick a cell of the grid, and the line goes through its middle: i = 41
    // is column 1 of row 1, so 1.5 x and 1.5 y from the low corner.
    const gp_Pnt start(low.X() + (i % Lines + 0.5) * x, low.Y() + (i / Lines + 0.5) * y, low.Z() - 1);
    std::vector<std::pair<double, int>> crossings;  // and the solid that begins or ends there
    for (int solid : {0, 1}) {
      sides[solid].Perform(gp_Lin(start, gp::DZ()), 0, high.Z() - low.Z() + 2);
      // A hit kept twice would switch the solid on and at once off again, so one within 1e-6 of
      // the last is dropped.
      double last = -1;  // on the border of two faces both answer
      for (int n = 1; n <= sides[solid].NbPnt(); ++n)
        if (const double at = sides[solid].WParameter(n); at - last > 1e-6) crossings.push_back({last = at, solid});
    }
    std::sort(crossings.begin(), crossings.end());
    bool isIn[2] = {false, false};
    // Each crossing flips its own solid. If the first spans 1 to 11 and the second 1 to 9, the
    // stretch from 9 to 11 adds 2 times the cell's area to the first.
    for (std::size_t n = 0; n + 1 < crossings.size(); ++n) {
      isIn[crossings[n].second] ^= true;
      if (isIn[0] != isIn[1]) only[isIn[1]] += (crossings[n + 1].first - crossings[n].first) * x * y;
    }
  }
  return {only[0], only[1]};
}

// Volumes that one solid has and the other has not. Solids that nearly coincide may seem to have nothing in common,
// unless what lies closer than a thousandth counts as one: of both answers the one with more in common holds.
std::pair<double, double> Differences(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  std::optional<std::pair<double, double>> least;
  double most = -1;
  const double volumeOfA = VolumeOf(a), volumeOfB = VolumeOf(b);
  for (const double tolerance : {0., 1e-3}) {
    const double common = VolumeOf(BOPAlgo_COMMON, a, b, tolerance);
    // With -1 to beat, the exact common volume is looked at even if it is 0.
    if (common <= most * 1.000001) continue;
    const double onlyA = VolumeOf(BOPAlgo_CUT, a, b, tolerance), onlyB = VolumeOf(BOPAlgo_CUT, b, a, tolerance);
    // With a volume of 1000 and 900 in common, 100 left over passes, while a failed cut that gave
    // 0 is off by 100, so that tolerance is dismissed.
    const auto addsUp = [&](double volume, double only) { return std::abs(only + common - volume) < 1e-3 * volume; };
    if (addsUp(volumeOfA, onlyA) && addsUp(volumeOfB, onlyB)) most = common, least = {onlyA, onlyB};
  }
  // A common part of at most a thousandth of the first solid is not believed either.
  return least && most > 1e-3 * volumeOfA ? *least : SampledDifferences(a, b);
}

std::string NameOf(ZavIPJexFeature& feature) {
  if (feature.GetAsDigitizationSplit()) return "split";
  if (feature.GetAsDigitizationHole()) return "hole";
  if (feature.GetAsDigitizationEdgeFillet()) return "fillet";
  const std::pair<const char*, ZavIPJexProfileSurface*> kinds[] = {
      {"extrude", feature.GetAsDigitizationExtrude()},
      {"drafted", feature.GetAsDigitizationDraftedExtrude()},
      {"revolve", feature.GetAsDigitizationRevolve()}};
  bool removes = false;
  // A kind whose sign cannot be asked is passed over, so such a feature may end as a question
  // mark.
  for (const auto& [name, surface] : kinds)
    if (surface && !FAILED(surface->IsRemoveVolume(removes))) return std::string(name) + (removes ? "-" : "+");
  return "?";
}

int FacesIn(const ZavRefeatureOpe& op, const std::string& warning) {
  int faces = 0;
  for (const ZavHoxDiagnosis* diagnosis : op.RequireExtensible()->GetWarnings())
    if (diagnosis->GetKey() == warning)
      for (const ZavBody* body : diagnosis->GetLocation()) faces += FaceCount(body);
  return faces;
}

}  // namespace

std::vector<ZavIPJexFeature*> FeaturesOf(const ZavRefeatureOpe& op) {
  std::vector<ZavIPJexFeature*> features;
  if (op.GetFeatureTree()) op.GetFeatureTree()->GetFeatures(features);
  return features;
}

TreeMatch Compare(const ZavBody* solid, const ZavRefeatureOpe& op) {
  TreeMatch match;
  const std::vector<ZavIPJexFeature*> features = FeaturesOf(op);
  match.count = static_cast<int>(features.size());
  for (ZavIPJexFeature* feature : features) match.features += (match.features.empty() ? "" : " ") + NameOf(*feature);
  TopoDS_Shape rebuilt;
  ZavGeoFactory factory;  // apart from the one that is looked at
  if (op.GetFeatureTree()) {
    const ZavRebuiltFeatureTree tree(*op.GetFeatureTree());
    EXPECT_TRUE(tree.IsComplete()) << "a feature cannot be rebuilt";
    // The shape is a counted handle, so the copy outlives the tree.
    if (const ZavBody* body = tree.CreateBody(factory)) rebuilt = ZavShapeOf(*body);
  }
  const TopoDS_Shape& shape = ZavShapeOf(*solid);
  const double volume = VolumeOf(shape);
  // Without a rebuilt body the whole volume is missing. Of 1000, with 30 missing and 20 in excess,
  // the error is 0.05 although the volumes differ by just 10.
  std::tie(match.missing, match.excess) = rebuilt.IsNull() ? std::pair(volume, 0.) : Differences(shape, rebuilt);
  // A boolean that fails may leave nothing; the volumes themselves tell.
  match.error = std::max(match.missing + match.excess, std::abs(VolumeOf(rebuilt) - volume)) / volume;
  match.uncovered = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9165");
  match.isOther = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9167") > 0;
  match.twice = FacesIn(op, "TopOpInRefeatureOpePartialResult_WNG_9166");
  return match;
}

TreeMatch MatchTree(Scene& scene, ZavBody* solid) {
  const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
  EXPECT_EQ(op->Run(), 0);
  return Compare(solid, *op);
}
