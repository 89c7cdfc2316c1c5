// What `GetZavBodyFromFeatureTree` loads.

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavRebuiltFeatureTree.h"

extern "C" HRESULT RunFeatureTreeToZavBody(ZavIPJexFeatureTree* tree, ZavGeoFactory* factory, ZavBody*& body) {
  if (!tree || !factory) return E_FAIL;
  try {
    const ZavRebuiltFeatureTree rebuilt(*tree);
    for (const auto& [place, reason] : rebuilt.GetFailed())
      ZavHoxOutput::GetOut() << "Feature " << place + 1 << " cannot be built: " << reason << "\n";
    ZavBody* made = rebuilt.IsComplete() ? rebuilt.CreateBody(*factory) : nullptr;
    if (!made) return E_FAIL;
    body = made;
    return S_OK;
  } catch (const ZavError&) {
    return E_FAIL;
  }
}
