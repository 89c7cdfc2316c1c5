/*
 * Puts each advanced stamp of the output body into a cell manifold group of its own. One
 * recognizer is run from one manifold after another, and manifolds that already belong to a stamp
 * are passed over.
 */
#include "ZavStampRecognizer.h"

#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManager.h"
#include "ZavJexLocalAdvancedStampRecognizerOpe.h"
#include "ZavLiveBody.h"

HRESULT ZavStampRecognizer::CreateImageManifolds() {
  ZavLiveBody* live = GetManager() ? GetManager()->GetOutputLiveBody() : nullptr;
  if (!live) return E_FAIL;
  const ZavCellManifoldGroupLayer* layer = ZavCellManifoldGroupLayerCatalog::GetCellManifoldAdvancedStampLayer();
  const ZavTopData data(nullptr);
  const auto recognizer =
      ZavCreateJexLocalAdvancedStampRecognizerOpe(live->GetBody()->GetFactory(), &data, live->GetBody(), nullptr);
  ZavListPtrZavCellManifold manifolds, seen;
  live->GetCellManifolds(2, manifolds);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavCellManifoldGroup known;
    live->GetCellManifoldGroups(layer, manifold, known);
    // Without seen, a stamp of three manifolds would be found three times; known covers groups
    // that were on the body before.
    if (seen.Contains(manifold) || !known.IsEmpty()) continue;
    recognizer->SetInputCellManifold(manifold);
    // A nonzero result only means that no stamp starts here, so the search goes on.
    if (recognizer->Run() != 0) continue;
    // What it stands on may be the top of another one.
    const ZavListPtrZavCellManifold stamp = recognizer->GetResultAdvancedStampLiveData()->GetStampCellManifolds();
    seen.Append(stamp);
    live->AddGroup(std::make_shared<ZavCellManifoldGroup>(live->GetBody()->GetFactory(), 0, layer, stamp));
  }
  return S_OK;
}
