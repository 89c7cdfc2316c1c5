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
  ZavListPtrZavCellManifold manifolds, seen, looked;
  live->GetCellManifolds(2, manifolds);
  for (ZavCellManifold* manifold : manifolds) {
    ZavListPtrZavCellManifoldGroup known;
    live->GetCellManifoldGroups(layer, manifold, known);
    if (seen.Contains(manifold) || !known.IsEmpty()) continue;
    recognizer->SetInputCellManifold(manifold);
    if (recognizer->Run() != 0) continue;
    recognizer->GetAnalyzedCellManifoldList(looked);
    seen.Append(looked);
    live->AddGroup(
        std::make_shared<ZavCellManifoldGroup>(live->GetBody()->GetFactory(), 0, layer,
                                               recognizer->GetResultAdvancedStampLiveData()->GetStampCellManifolds()));
  }
  return S_OK;
}
