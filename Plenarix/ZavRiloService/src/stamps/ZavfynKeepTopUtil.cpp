#include "ZavfynKeepTopUtil.h"

#include <algorithm>

#include "HoxTkCompatCtx.h"
#include "ZavfynAdvancedStampDetectionOpe.h"

bool ZavfynKeepTopUtil::ContainsAFilletOrADraft(const ZavListPtrZavDeclarativeManifold& features) {
  return std::any_of(features.begin(), features.end(), [](ZavDeclarativeManifold* feature) {
    return feature && (feature->GetAsBoneFillet() || feature->GetAsJointFillet() || feature->GetAsDraftManifold());
  });
}

bool ZavfynKeepTopUtil::IsATopToKeep(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavCellManifold& manifolds,
                                     std::unique_ptr<ZavfynAdvancedStampData>& data) {
  ZavListPtrZavDeclarativeManifold features;
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) {
    features.Append(manifold->GetDeclarativeManifold());
    manifold->GetFaces(faces);
  }
  if (manifolds.IsEmpty() || ContainsAFilletOrADraft(features)) return false;

  std::unique_ptr<ZavfynAdvancedStampData> top, bottom;
  const bool done = HoxTkCompatCtx().Run([&] {
    const auto detection = ZavCreateZavfynAdvancedStampDetectionOpe(factory, ZavTopData(nullptr), body, manifolds);
    detection->Run();
    top = detection->GetTopAdvancedStampData();
    bottom = detection->GetBottomAdvancedStampData();
  });
  if (!done || (top != nullptr) == (bottom != nullptr)) return false;
  std::unique_ptr<ZavfynAdvancedStampData>& found = top ? top : bottom;
  if (faces.Difference(found->GetTopFaces()).IsEmpty()) return false;
  data = std::move(found);
  return true;
}
