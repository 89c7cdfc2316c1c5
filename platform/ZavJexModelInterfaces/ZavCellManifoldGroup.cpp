/*
 * Holds the fixed table of group layers and the tree of groups that refer to them. A layer is
 * known by its address in the table within the program and by its name in a stream, and FindLayer
 * leads from the name back to the address. A group has manifolds of its own and child groups, and
 * the queries over all of them descend recursively, so a group must never be among its own
 * descendants.
 */
#include "ZavCellManifoldGroup.h"

#include <algorithm>
#include <iterator>
#include <typeinfo>

#include "ZavMathStream.h"

// --- Layers -----------------------------------------------------------------------------------------------------

namespace {
// These are indices into Layers, so both must keep the same order; a new layer goes to the same
// position in each.
enum LayerId { Pattern, Offset, AdvancedStamp, Extrusion, Logo, RigidBlock, VolatileDraft, Thread, Sheet };
// The flag is KeepsGroups. The names are what streams contain, so a renamed layer is no longer
// found when older data is read. Sheet has no getter in the catalog and is reached by its name.
const ZavCellManifoldGroupLayer Layers[] = {
    {"Pattern", false},   {"Offset", false},       {"AdvancedStamp", true}, {"Extrusion", true}, {"Logo", true},
    {"RigidBlock", true}, {"VolatileDraft", true}, {"Thread", true},        {"Sheet", true},
};
}  // namespace

using Catalog = ZavCellManifoldGroupLayerCatalog;
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldPatternLayer() {
  return &Layers[Pattern];
}
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldOffsetLayer() {
  return &Layers[Offset];
}
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldAdvancedStampLayer() {
  return &Layers[AdvancedStamp];
}
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldExtrusionLayer() {
  return &Layers[Extrusion];
}
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldLogoLayer() {
  return &Layers[Logo];
}
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldRigidBlockLayer() {
  return &Layers[RigidBlock];
}
const ZavCellManifoldGroupLayer* Catalog::GetCellManifoldVolatileDraftGroupLayer() {
  return &Layers[VolatileDraft];
}
const ZavCellManifoldGroupLayer* Catalog::GetDRepGroupThreadLayer() {
  return &Layers[Thread];
}

const ZavCellManifoldGroupLayer* Catalog::FindLayer(const std::string& name) {
  // Compares the text of the names and returns the address of the table's own entry, which is what
  // makes comparison by address work for layers that were read.
  const auto* found =
      std::find_if(std::begin(Layers), std::end(Layers), [&](const auto& each) { return name == each.GetName(); });
  return found == std::end(Layers) ? nullptr : found;
}

void Catalog::StreamLayerList(ZavMathStream& stream, const ZavListPtr<const ZavCellManifoldGroupLayer>& layers) {
  stream.WriteLong(layers.Size(), "NbLayers");
  // A null layer still gets an entry, as the count written before includes it and the reader
  // relies on that count.
  for (const ZavCellManifoldGroupLayer* layer : layers) stream.WriteString(layer ? layer->GetName() : "", "Layer");
}

void Catalog::UnstreamLayerList(ZavMathStream& stream, ZavListPtr<const ZavCellManifoldGroupLayer>& layers) {
  // Each name is read even when no layer has it, which keeps the stream in step for what follows.
  // Such names and repeated ones are dropped, so the list can grow by less than the count. What it
  // already held stays.
  for (int left = stream.ReadCount("NbLayers"); left > 0; --left) {
    std::string name;
    stream.ReadString(name, "Layer");
    if (const ZavCellManifoldGroupLayer* layer = FindLayer(name)) layers.AppendIfAbsent(layer);
  }
}

// --- Groups -----------------------------------------------------------------------------------------------------

ZavCellManifoldGroup::ZavCellManifoldGroup(ZavGeoFactory* factory, unsigned long tag,
                                           const ZavCellManifoldGroupLayer* layer,
                                           const ZavListPtrZavCellManifold& cellManifolds,
                                           const ZavListPtrZavCellManifoldGroup& children)
    : ZavManifold(factory, tag), _Layer(layer), _CellManifolds(cellManifolds), _Children(children) {}

void ZavCellManifoldGroup::GetAllCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  cellManifolds.AppendIfAbsent(_CellManifolds);
  for (const ZavCellManifoldGroup* child : _Children) child->GetAllCellManifolds(cellManifolds);
}

void ZavCellManifoldGroup::GetFaces(ZavListPtrZavFace& faces) const {
  // Collecting the manifolds first means that one held by both a group and its child is asked for
  // its faces once.
  ZavListPtrZavCellManifold all;
  GetAllCellManifolds(all);
  for (const ZavCellManifold* manifold : all) manifold->GetFaces(faces);
}

bool ZavCellManifoldGroup::Contains(const ZavCellManifold* manifold) const {
  return _CellManifolds.Contains(manifold) ||
         std::any_of(_Children.begin(), _Children.end(), [&](const auto* child) { return child->Contains(manifold); });
}

void ZavCellManifoldGroup::SetContextualCellManifolds(const ZavListPtrZavCellManifold& manifolds,
                                                      std::vector<short> flags) {
  // Keeps the flags parallel to the manifolds: three manifolds with the flags {5} get {5, 0, 0},
  // and surplus flags are cut off.
  flags.resize(manifolds.Size(), 0);
  _Contextual = manifolds;
  _ContextualFlags = std::move(flags);
}

void ZavCellManifoldGroup::SetManifoldAttribute(ZavManifoldAttribute* attribute) {
  if (!attribute) return;
  // Compares the exact class of the objects, so an attribute of a derived class does not replace
  // one of its base. Both then stay side by side, and GetManifoldAttribute for the base returns
  // the one that was added earlier, because its dynamic_cast accepts either.
  std::erase_if(_Attributes, [&](const auto& each) {
    const ZavManifoldAttribute &present = *each, &replacing = *attribute;
    return typeid(present) == typeid(replacing);
  });
  _Attributes.emplace_back(attribute);
}
