#include "ZavFeatureTree.h"

#include "QelCADFeatureTree.h"
#include "QelDigitizationExtrude.h"
#include "ZavDigitizationHole.h"
#include "ZavDigitizationRevolve.h"
#include "ZavDigitizationSplit.h"

namespace {

std::unique_ptr<ZavIPJexFeature> Wrap(const QelCADFeature_3D* feature) {
  if (const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(feature)) {
    if (extrude->GetHoleNavigatorItf()) return std::make_unique<ZavDigitizationHole>(*extrude);
    return std::make_unique<ZavDigitizationExtrude>(*extrude);
  }
  if (const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(feature)) {
    if (revolve->GetHoleNavigatorItf()) return std::make_unique<ZavDigitizationHole>(*revolve);
    return std::make_unique<ZavDigitizationRevolve>(*revolve);
  }
  if (const auto* split = dynamic_cast<const QelCADSplit*>(feature))
    return std::make_unique<ZavDigitizationSplit>(*split);
  return std::make_unique<ZavFeature>(feature);
}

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

}  // namespace

ZavFeatureTree::ZavFeatureTree(const QelCADFeatureTree* tree) : _Tree(tree) {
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
