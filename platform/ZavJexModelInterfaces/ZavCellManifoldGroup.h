#pragma once
#include <vector>

#include "ZavManifoldAttribute.h"

// Groups of one kind: patterns, offsets, extrusions, logos, stamps, drafts.
class ZavCellManifoldGroupLayer {
 public:
  ZavCellManifoldGroupLayer(const char* name, bool keepsGroups) : _Name(name), _KeepsGroups(keepsGroups) {}
  ZavCellManifoldGroupLayer(const ZavCellManifoldGroupLayer&) = delete;
  ZavCellManifoldGroupLayer& operator=(const ZavCellManifoldGroupLayer&) = delete;

  const char* GetName() const { return _Name; }
  // Its groups stay as they are when the groups of a body are made anew from those of its inputs.
  bool KeepsGroups() const { return _KeepsGroups; }

 private:
  const char* _Name;
  bool _KeepsGroups;
};

// The layers there are. Compared by address.
class ZavCellManifoldGroupLayerCatalog {
 public:
  static const ZavCellManifoldGroupLayer* GetCellManifoldPatternLayer();
  static const ZavCellManifoldGroupLayer* GetCellManifoldOffsetLayer();
  static const ZavCellManifoldGroupLayer* GetCellManifoldAdvancedStampLayer();
  static const ZavCellManifoldGroupLayer* GetCellManifoldExtrusionLayer();  // holes, pockets, pads, slots
  static const ZavCellManifoldGroupLayer* GetCellManifoldLogoLayer();
  static const ZavCellManifoldGroupLayer* GetCellManifoldRigidBlockLayer();
  static const ZavCellManifoldGroupLayer* GetCellManifoldVolatileDraftGroupLayer();
  static const ZavCellManifoldGroupLayer* GetDRepGroupThreadLayer();           // groups that users made
  static const ZavCellManifoldGroupLayer* FindLayer(const std::string& name);  // null for a name that is none

  static void StreamLayerList(ZavMathStream& stream, const ZavListPtr<const ZavCellManifoldGroupLayer>& layers);
  static void UnstreamLayerList(ZavMathStream& stream, ZavListPtr<const ZavCellManifoldGroupLayer>& layers);
};

using ZavListPtrZavCellManifoldGroup = ZavListPtr<class ZavCellManifoldGroup>;

// Cell manifolds, and groups of them, that stand for one feature. Its attributes say what for; without one it only
// holds others together.
class ZavCellManifoldGroup : public ZavManifold {
 public:
  static constexpr int TypeId = ZavTypeId_CellManifoldGroup;
  ZavCellManifoldGroup(ZavGeoFactory* factory, unsigned long tag, const ZavCellManifoldGroupLayer* layer,
                       const ZavListPtrZavCellManifold& cellManifolds,
                       const ZavListPtrZavCellManifoldGroup& children = {});
  int GetType() const override { return TypeId; }

  const ZavCellManifoldGroupLayer* GetLayer() const { return _Layer; }
  const ZavListPtrZavCellManifold& GetCellManifolds() const {
    return _CellManifolds;
  }  // its own, without those of children
  const ZavListPtrZavCellManifoldGroup& GetChildren() const { return _Children; }
  void GetAllCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const;  // with those of all children
  void GetFaces(ZavListPtrZavFace& faces) const;                             // of all these
  bool Contains(const ZavCellManifold* manifold) const;                      // itself or a child

  // Manifolds that it depends on without holding them, each with a number of the caller's.
  const ZavListPtrZavCellManifold& GetContextualCellManifolds() const { return _Contextual; }
  const std::vector<short>& GetContextualFlags() const { return _ContextualFlags; }
  void SetContextualCellManifolds(const ZavListPtrZavCellManifold& manifolds, std::vector<short> flags = {});

  // One of each class; a new one replaces the one before. Null when there is none.
  void SetManifoldAttribute(ZavManifoldAttribute* attribute);
  template <class T>
  T* GetManifoldAttribute() const {
    for (const auto& each : _Attributes)
      if (auto* found = dynamic_cast<T*>(each.get())) return found;
    return nullptr;
  }
  const std::vector<SharedPtr<ZavManifoldAttribute>>& GetManifoldAttributes() const { return _Attributes; }

 private:
  const ZavCellManifoldGroupLayer* _Layer;
  ZavListPtrZavCellManifold _CellManifolds, _Contextual;
  ZavListPtrZavCellManifoldGroup _Children;
  std::vector<short> _ContextualFlags;  // parallel
  std::vector<SharedPtr<ZavManifoldAttribute>> _Attributes;
};
