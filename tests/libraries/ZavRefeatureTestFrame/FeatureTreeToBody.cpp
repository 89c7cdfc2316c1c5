// What a host may bring: builds the body that a feature tree describes.

#include "TreeReplay.h"
#include "ZavBodyKernel.h"

extern "C" HRESULT RunFeatureTreeToZavBody(ZavIPJexFeatureTree* tree, ZavGeoFactory* factory, ZavBody*& body) {
  const ReplayedTree replayed = tree ? Replay(*tree) : ReplayedTree();
  if (!factory || replayed.shape.IsNull()) return E_FAIL;
  body = ZavBodyOf(*factory, replayed.shape);
  return S_OK;
}
