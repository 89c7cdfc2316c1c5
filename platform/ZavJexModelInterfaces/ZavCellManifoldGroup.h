#pragma once
#include "ZavManifold.h"

#include <memory>

class ZavManifoldAttribute;

// Groups of one kind: patterns, offsets, extrusions, logos, stamps, drafts.
class ZavCellManifoldGroupLayer {
 public:
  explicit ZavCellManifoldGroupLayer(const char* name) : _Name(name) {}
  const char* GetName() const { return _Name; }

 private:
  const char* _Name;
};

// Cell manifolds, and groups of them, that stand for one feature. Its attribute says what for.
class ZavCellManifoldGroup : public ZavManifold {
 public:
  static constexpr int TypeId = ZavTypeId_CellManifoldGroup;
  ZavCellManifoldGroup(ZavGeoFactory* factory, unsigned long tag, const ZavCellManifoldGroupLayer* layer,
                       const ZavListPtrZavCellManifold& cellManifolds)
      : ZavManifold(factory, tag), _Layer(layer), _CellManifolds(cellManifolds) {}
  int GetType() const override { return TypeId; }

  const ZavCellManifoldGroupLayer* GetLayer() const { return _Layer; }
  const ZavListPtrZavCellManifold& GetCellManifolds() const { return _CellManifolds; }
  bool Contains(const ZavCellManifold* manifold) const { return _CellManifolds.Contains(manifold); }

 private:
  const ZavCellManifoldGroupLayer* _Layer;
  ZavListPtrZavCellManifold _CellManifolds;
};
