#pragma once
#include <vector>

#include "ZavIPJexFeature.h"
#include "ZavRawColl.h"

// The features of a part in the order in which they are built. Features handed out stay the tree's.
class ZavIPJexFeatureTree : public ZavHoxVirtual {
 public:
  virtual HRESULT GetFeatures(std::vector<ZavIPJexFeature*>& features) const = 0;
  // The same features once more, by what they are, with their places in the order from 0.
  virtual HRESULT GetProfileSurfaceFeatures(ZavRawCollint& places,
                                            std::vector<ZavIPJexProfileSurface*>& features) const = 0;
  virtual HRESULT GetOther3DFeatures(ZavRawCollint& places, std::vector<ZavIPJexFeature_3D*>& features) const = 0;
};
