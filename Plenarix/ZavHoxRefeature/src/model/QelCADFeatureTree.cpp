/*
 * Keeps an ordered list of CAD features and converts it to and from JSON. Two maps, keyed by
 * position in the list, tell profile surfaces from other features. On import each JSON entry is
 * built according to its type and appended, then updateConstraintFeatures ties the limits to
 * features in the list.
 */
#include "QelCADFeatureTree.h"

#include "QelCADEdgeFillet.h"
#include "QelCADShell.h"
#include "QelCADSplit.h"
#include "QelJsonReading.h"
#include "ZavHoxOutput.h"

QelCADFeatureTree::QelCADFeatureTree(const ZavJexJsonParser& json) {
  QelCADFeatureTree::importFromJson(json);
}

void QelCADFeatureTree::addProfileSurfaceFeature(const std::shared_ptr<QelCADProfileSurface>& feature) {
  // The size before push_back is the position the feature is about to take.
  _ProfileSurfaces[static_cast<unsigned>(_Features.size())] = feature;
  _Features.push_back(feature);
}

void QelCADFeatureTree::addOther3DFeature(const std::shared_ptr<QelCADFeature_3D>& feature) {
  _Others[static_cast<unsigned>(_Features.size())] = feature;
  _Features.push_back(feature);
}

// Points limits that are already set at the feature just before: if #3 has a first limiting
// feature and no second, it gets #2 and null. Import needs this because limiting features read
// from JSON are separate objects, not entries of the list.
void QelCADFeatureTree::updateConstraintFeatures() {
  for (const auto& [i, feature] : _ProfileSurfaces) {
    if (i == 0) continue;
    const std::shared_ptr<QelCADFeature_3D>& previous = _Features[i - 1];
    if (!previous) QEL_THROW("Unsupported feature tree.");
    const auto [first, second] = feature->getLimitingFeatures();
    if (!first && !second) continue;
    feature->setLimitingFeatures(first ? previous : nullptr, second ? previous : nullptr);
    ZavHoxOutput::GetOut() << "\nlimiting features have been modified for feature #" << i << " to point to feature #"
                           << i - 1 << "\n";
  }
}

ZavJexJsonObject QelCADFeatureTree::exportToJson() const {
  std::vector<ZavJexJsonObject> features;
  for (const auto& feature : _Features) features.push_back(feature->exportToJson());
  ZavJexJsonObject json;
  json.Add("main", features);
  return json;
}

void QelCADFeatureTree::importFromJson(const ZavJexJsonParser& json) {
  std::vector<ZavJexJsonParser> features;
  if (FAILED(json.ReadObjects("main", features))) QEL_UNREADABLE("QelCADFeatureTree : main");
  // Works on a copy, so an exception leaves the features of this tree in place; those already
  // present stay in front of the new ones.
  QelCADFeatureTree tree = *this;
  for (const ZavJexJsonParser& feature : features) {
    std::string type;
    feature.ReadString("type", type);
    if (type == "extrude" || type == "revolve" || type == "sweep")
      tree.addProfileSurfaceFeature(QelCADProfileSurface::getCADProfileSurfaceFromJson(feature));
    else if (type == "split")
      tree.addOther3DFeature(std::make_shared<QelCADSplit>(feature));
    else if (type == "edge fillet")
      tree.addOther3DFeature(std::make_shared<QelCADEdgeFillet>(feature));
    else if (type == "shell" && feature.Exist("thickness"))  // one without says nothing of what it hollows
      tree.addOther3DFeature(std::make_shared<QelCADShell>(feature));
    else
      QEL_THROW("Feature type not known.");
  }
  tree.updateConstraintFeatures();
  *this = std::move(tree);
}
