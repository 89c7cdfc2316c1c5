#pragma once
#include <map>
#include <memory>
#include <vector>

#include "ZavJexJsonObject.h"

class QelCADFeature_3D;
class QelCADProfileSurface;
class ZavJexJsonParser;

// The features of a part in the order in which they are built. Copies share the features.
//
//   QelCADFeatureTree tree;
//   tree.addProfileSurfaceFeature(pad);
//   tree.addOther3DFeature(fillet);
//   std::string text = tree.exportToJson().ToString();
class QelCADFeatureTree {
 public:
  QelCADFeatureTree() = default;
  explicit QelCADFeatureTree(const ZavJexJsonParser& json);  // throws as importFromJson
  QelCADFeatureTree(const QelCADFeatureTree&) = default;
  QelCADFeatureTree(QelCADFeatureTree&&) = default;
  QelCADFeatureTree& operator=(const QelCADFeatureTree&) = default;
  QelCADFeatureTree& operator=(QelCADFeatureTree&&) = default;
  virtual ~QelCADFeatureTree() = default;

  void addProfileSurfaceFeature(const std::shared_ptr<QelCADProfileSurface>& feature);
  void addOther3DFeature(const std::shared_ptr<QelCADFeature_3D>& feature);

  const std::vector<std::shared_ptr<QelCADFeature_3D>>& getFeatures() const { return _Features; }
  // The same features by their place in the order, each in one of the two maps.
  const std::map<unsigned, std::shared_ptr<QelCADProfileSurface>>& getProfileSurfaceFeatures() const {
    return _ProfileSurfaces;
  }
  const std::map<unsigned, std::shared_ptr<QelCADFeature_3D>>& getOther3DFeatures() const { return _Others; }

  // Lets every limiting feature of a profile surface be the feature built just before it, and says so on standard
  // output. Throws std::runtime_error when there is none.
  void updateConstraintFeatures();

  ZavJexJsonObject exportToJson() const;
  // Appends the features of the document. Bad input throws std::runtime_error and leaves the tree as it was.
  virtual void importFromJson(const ZavJexJsonParser& json);

 private:
  std::vector<std::shared_ptr<QelCADFeature_3D>> _Features;
  std::map<unsigned, std::shared_ptr<QelCADProfileSurface>> _ProfileSurfaces;
  std::map<unsigned, std::shared_ptr<QelCADFeature_3D>> _Others;
};
