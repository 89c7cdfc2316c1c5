/*
 * Shows the cells of feature manifolds as coloured bodies while debugging. The cells are extracted
 * out of the live body into new bodies, which are remembered and removed from the factory when
 * this object is destroyed.
 */
#include "ZavRiloShapeDebugUtilities.h"

#include "ZavGeoFactory.h"
#include "ZavHoxDebug.h"
#include "ZavLiveBody.h"
#include "ZavfynBodyUtil.h"

ZavRiloShapeDebugUtilities::~ZavRiloShapeDebugUtilities() {
  for (ZavBody* body : _Shown) _Factory.Remove(body);
}

void ZavRiloShapeDebugUtilities::ShowCellPack(const ZavDeclarativeManifold* manifold, const ZavLiveBody* liveBody,
                                              int red, int green, int blue, bool checkPoint, const std::string& name) {
  if (!manifold || !liveBody || !liveBody->GetBody()) return;
  ZavListPtrZavCell cells;
  for (const ZavCellManifold* cellManifold : manifold->GetCellManifolds()) cellManifold->GetCells(cells);
  if (ZavBody* body = ZavfynBodyUtil::CreateBodyByExtract(cells, liveBody->GetBody())) {
    _Shown.Append(body);
    ZavHoxDebug::PutColor(body, red, green, blue);
    ZavHoxDebug::Show(body);
  }
  // The checkpoint is reached even when no body could be extracted, but not after the early return
  // above, so null manifolds in a list given to ShowCellPacks pass without one.
  if (checkPoint) ZavHoxDebug::CheckPoint(name);
}

void ZavRiloShapeDebugUtilities::ShowCellPacks(const ZavListPtrZavDeclarativeManifold& manifolds,
                                               const ZavLiveBody* liveBody, int red, int green, int blue,
                                               bool checkPoint, const std::string& name) {
  for (const ZavDeclarativeManifold* manifold : manifolds)
    ShowCellPack(manifold, liveBody, red, green, blue, checkPoint, name);
}
