/*
 * Turns a CAD feature tree into interface objects and lends them out. The constructor wraps each
 * feature once and stores the wrappers in three owned lists. The getters fill the caller's lists
 * with raw pointers to those wrappers, so the pointers must not outlive this tree. Dump describes
 * the main list through the same interfaces.
 */
#include "ZavFeatureTree.h"

#include <cmath>

#include "QelCADFeatureTree.h"
#include "QelDigitizationExtrude.h"
#include "ZavDigitizationEdgeFillet.h"
#include "ZavDigitizationHole.h"
#include "ZavDigitizationRevolve.h"
#include "ZavDigitizationSplit.h"
#include "ZavDigitizationSweep.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavMathVector.h"

namespace {

// Tries the concrete types in turn. A feature that matches none, and also a null one, ends in the
// plain ZavFeature at the bottom.
std::unique_ptr<ZavIPJexFeature> Wrap(const QelCADFeature_3D* feature) {
  if (const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(feature)) {
    // The hole test comes before the plain extrusion, since a hole is an extrusion that also has a
    // navigator.
    if (extrude->GetHoleNavigatorItf()) return std::make_unique<ZavDigitizationHole>(*extrude);
    return std::make_unique<ZavDigitizationExtrude>(*extrude);
  }
  if (const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(feature)) {
    if (revolve->GetHoleNavigatorItf()) return std::make_unique<ZavDigitizationHole>(*revolve);
    return std::make_unique<ZavDigitizationRevolve>(*revolve);
  }
  if (const auto* split = dynamic_cast<const QelCADSplit*>(feature))
    return std::make_unique<ZavDigitizationSplit>(*split);
  if (const auto* fillet = dynamic_cast<const QelCADEdgeFillet*>(feature))
    return std::make_unique<ZavDigitizationEdgeFillet>(*fillet);
  if (const auto* sweep = dynamic_cast<const QelCADSimpleSweep*>(feature))
    return std::make_unique<ZavDigitizationSweep>(*sweep);
  return std::make_unique<ZavFeature>(feature);
}

// Splits owned pairs into two parallel lists, so places and features match by position. Ownership
// stays with the tree.
template <class Owned, class Feature>
HRESULT Lend(const Owned& owned, ZavRawCollint& places, std::vector<Feature*>& features) {
  places.RemoveAll();
  features.clear();
  for (const auto& [place, feature] : owned) {
    places.Append(place);
    features.push_back(feature.get());
  }
  return S_OK;
}

void Describe(const ZavIPJexDigitizationExtrude& extrude, ZavHoxOutput& output) {
  double first = 0, second = 0;
  ZavMathVector along;
  extrude.GetHeightLimits(first, second), extrude.GetDirection(along);
  output << "extrusion of " << first + second << " along";
  // Rounding noise below 1e-9, and negative zero, print as 0: a part of -3e-17 would otherwise
  // clutter the text.
  for (const double part : {along.GetX(), along.GetY(), along.GetZ()})
    output << " " << (std::abs(part) < 1e-9 ? 0. : part);
}
void Describe(ZavIPJexFeature& feature, ZavHoxOutput& output) {
  double first = 0, second = 0;
  if (const auto* extrude = feature.GetAsDigitizationExtrude()) {
    Describe(*extrude, output);
  } else if (const auto* drafted = feature.GetAsDigitizationDraftedExtrude()) {
    // The pointer is to const, so this picks the overload for extrusions and does not recurse.
    // After it, first is free to take the draft angle in radians.
    Describe(*drafted, output), drafted->GetDraftAngle(first);
    output << ", drafted by " << first * ZavRadianToDegree << " degrees";
  } else if (auto* revolve = feature.GetAsDigitizationRevolve()) {
    revolve->GetAngleLimits(first, second);
    // The limits may come in either order: 30 and 120, or 120 and 30, both give 90.
    output << "revolution by " << std::abs(second - first) << " degrees";
  } else if (auto* hole = feature.GetAsDigitizationHole()) {
    hole->GetDepth(first);
    output << "hole, " << first << " deep";
  } else if (const auto* fillet = feature.GetAsDigitizationEdgeFillet()) {
    output << "edges rounded by " << fillet->GetRadius();
  } else {
    output << (feature.GetAsDigitizationSplit() ? "split" : feature.GetAsDigitizationSweep() ? "sweep" : "feature");
  }
}

}  // namespace

ZavFeatureTree::ZavFeatureTree(const QelCADFeatureTree* tree) : _Tree(tree) {
  // With a null tree the three lists stay empty, the getters return E_FAIL and Dump writes
  // nothing.
  if (!tree) return;
  for (const auto& feature : tree->getFeatures()) _Features.push_back(Wrap(feature.get()));
  for (const auto& [place, surface] : tree->getProfileSurfaceFeatures())
    _ProfileSurfaces.emplace_back(place, std::make_unique<ZavProfileSurface>(*surface));
  for (const auto& [place, feature] : tree->getOther3DFeatures())
    _Others.emplace_back(place, std::make_unique<ZavFeature_3D>(feature.get()));
}

HRESULT ZavFeatureTree::GetFeatures(std::vector<ZavIPJexFeature*>& features) const {
  if (!_Tree) return E_FAIL;
  features.clear();
  for (const auto& feature : _Features) features.push_back(feature.get());
  return S_OK;
}

HRESULT ZavFeatureTree::GetProfileSurfaceFeatures(ZavRawCollint& places,
                                                  std::vector<ZavIPJexProfileSurface*>& features) const {
  return _Tree ? Lend(_ProfileSurfaces, places, features) : E_FAIL;
}

HRESULT ZavFeatureTree::GetOther3DFeatures(ZavRawCollint& places, std::vector<ZavIPJexFeature_3D*>& features) const {
  return _Tree ? Lend(_Others, places, features) : E_FAIL;
}

void ZavFeatureTree::Dump(ZavHoxOutput& output) const {
  int number = 0;
  for (const auto& feature : _Features) {
    bool removes = false;
    // Features that are no profile surface fail the cast and keep false, so they are never marked
    // as a cut. A removing hole as second feature reads "2 cut, hole, 5 deep".
    if (const auto* profile = dynamic_cast<ZavIPJexProfileSurface*>(feature.get())) profile->IsRemoveVolume(removes);
    output << ++number << (removes ? " cut, " : " ");
    Describe(*feature, output);
    output << "\n";
  }
}
