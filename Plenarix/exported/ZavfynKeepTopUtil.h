#pragma once
#include <memory>

#include "ZavManifold.h"

class ZavGeoFactory;
class ZavfynAdvancedStampData;

// Whether an edit of some faces must leave the top of a stamp where it is.
class ZavfynKeepTopUtil {
 public:
  static bool ContainsAFilletOrADraft(const ZavListPtrZavDeclarativeManifold& features);
  // True when the manifolds touch one end of a stamp and reach beyond it; `data` then tells which. In doubt false.
  static bool IsATopToKeep(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavCellManifold& manifolds,
                           std::unique_ptr<ZavfynAdvancedStampData>& data);
};
