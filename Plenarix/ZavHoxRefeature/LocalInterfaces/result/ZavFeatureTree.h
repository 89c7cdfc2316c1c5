#pragma once
#include <memory>

#include "ZavIPJexFeatureTree.h"

class QelCADFeatureTree;
class ZavHoxOutput;

// A feature tree of the model as callers see it. Refers to the model's tree, which must outlive it and stay as it is;
// null makes a tree that answers E_FAIL.
class ZavFeatureTree : public ZavIPJexFeatureTree {
 public:
  explicit ZavFeatureTree(const QelCADFeatureTree* tree);
  ZavFeatureTree(const ZavFeatureTree&) = delete;
  ZavFeatureTree& operator=(const ZavFeatureTree&) = delete;

  HRESULT GetFeatures(std::vector<ZavIPJexFeature*>& features) const override;
  HRESULT GetProfileSurfaceFeatures(ZavRawCollint& places,
                                    std::vector<ZavIPJexProfileSurface*>& features) const override;
  HRESULT GetOther3DFeatures(ZavRawCollint& places, std::vector<ZavIPJexFeature_3D*>& features) const override;

  void Dump(ZavHoxOutput& output) const;  // a line for each feature

 private:
  const QelCADFeatureTree* _Tree;
  std::vector<std::unique_ptr<ZavIPJexFeature>> _Features;
  std::vector<std::pair<int, std::unique_ptr<ZavIPJexProfileSurface>>> _ProfileSurfaces;
  std::vector<std::pair<int, std::unique_ptr<ZavIPJexFeature_3D>>> _Others;
};
