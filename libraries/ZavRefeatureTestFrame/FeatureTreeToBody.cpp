// What `GetZavBodyFromFeatureTree` loads.

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavError.h"
#include "ZavRebuiltFeatureTree.h"

extern "C" HRESULT RunFeatureTreeToZavBody(ZavIPJexFeatureTree* tree, ZavGeoFactory* factory, ZavBody*& body) {
  if (!tree || !factory) return E_FAIL;
  try {
    const ZavRebuiltFeatureTree rebuilt(*tree);
    ZavBody* made = rebuilt.IsComplete() ? rebuilt.CreateBody(*factory) : nullptr;
    if (!made) return E_FAIL;
    body = made;
    return S_OK;
  } catch (const ZavError&) {
    return E_FAIL;
  }
}
