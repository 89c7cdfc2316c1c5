/*
 * Holds the manifolds and groups of a body and answers how they relate to its cells. Lookups start
 * from an index that leads from a cell to its cell manifold, and from there to the declarative
 * manifold; AddCellManifold fills that index together with the owning list. The queries append
 * plain pointers to the caller's list and do not clear it first. Duplicate copies the body first
 * and then has the manifolds recreated on the copy from the journal of that copying.
 */
#include "ZavLiveBody.h"

#include <algorithm>

#include "ZavBody.h"
#include "ZavCellManifoldGroup.h"
#include "ZavCellManifoldsManager.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavMathTransformation.h"
#include "ZavfynBodyUtil.h"

ZavLiveBody::ZavLiveBody(ZavBody* body) : _Body(body) {}

ZavLiveBody::~ZavLiveBody() {
  // Groups name manifolds, declarative manifolds name cell manifolds.
  _Groups.clear();
  _DeclarativeManifolds.clear();
}

ZavLiveBody* ZavLiveBody::GetLiveBody(const ZavBody* body) {
  return body ? body->GetLiveBody() : nullptr;
}

ZavCellManifold* ZavLiveBody::GetCellManifold(const ZavCell* cell) const {
  const auto found = _ManifoldOfCell.find(cell);
  return found == _ManifoldOfCell.end() ? nullptr : found->second;
}

ZavCellManifold* ZavLiveBody::RequireCellManifold(ZavCell* cell) {
  // A cell of another body gets null rather than a manifold, so the index does not take in foreign
  // cells.
  if (!cell || !_Body->Contains(cell)) return nullptr;
  if (ZavCellManifold* known = GetCellManifold(cell)) return known;
  AddCellManifold(std::make_shared<ZavCellManifold>(_Body->GetFactory(), 0, ZavListPtrZavCell{cell}));
  // AddCellManifold appends at the end, so the last entry is the one just made.
  return _CellManifolds.back().get();
}

void ZavLiveBody::GetCellManifolds(int dimension, ZavListPtrZavCellManifold& cellManifolds) const {
  for (const auto& each : _CellManifolds)
    if (dimension < 0 || each->GetDimension() == dimension) cellManifolds.Append(each.get());
}

void ZavLiveBody::GetCellManifolds(const ZavListPtrZavCell& cells, ZavListPtrZavCellManifold& cellManifolds) const {
  // Cells without a manifold are passed over, and three faces of one manifold yield it once.
  for (const ZavCell* cell : cells)
    if (ZavCellManifold* manifold = GetCellManifold(cell)) cellManifolds.AppendIfAbsent(manifold);
}

void ZavLiveBody::GetCellManifoldsNeighbourhood(const ZavListPtrZavCellManifold& of,
                                                ZavListPtrZavCellManifold& neighbours) const {
  for (const ZavCellManifold* manifold : of)
    for (ZavCell* cell : manifold->GetCells()) {
      ZavListPtrZavCell edges;
      cell->GetCells(1, edges);
      for (ZavCell* edge : edges) {
        ZavListPtrZavFace faces;
        _Body->GetBnddFaces(edge->GetAsEdge(), faces);
        // An edge between two faces of the same manifold leads back to that manifold, which the
        // test against the given ones drops. A neighbour met over several edges is appended once.
        for (ZavFace* face : faces)
          if (ZavCellManifold* other = GetCellManifold(face); other && !of.Contains(other))
            neighbours.AppendIfAbsent(other);
      }
    }
}

void ZavLiveBody::GetDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& manifolds) const {
  for (const auto& each : _DeclarativeManifolds) manifolds.Append(each.get());
}

ZavDeclarativeManifold* ZavLiveBody::GetDeclarativeManifold(const ZavCell* cell) const {
  const ZavCellManifold* manifold = GetCellManifold(cell);
  return manifold ? manifold->GetDeclarativeManifold() : nullptr;
}

bool ZavLiveBody::Contains(const ZavManifold* manifold) const {
  const auto holds = [&](const auto& list) {
    return std::any_of(list.begin(), list.end(), [&](const auto& each) { return each.get() == manifold; });
  };
  // Goes by address, and null is never contained. A group that RemoveGroup has set aside no longer
  // counts.
  return manifold && (holds(_CellManifolds) || holds(_DeclarativeManifolds) || holds(_Groups));
}

void ZavLiveBody::GetCellManifoldGroups(ZavListPtrZavCellManifoldGroup& groups) const {
  for (const auto& each : _Groups) groups.Append(each.get());
}

void ZavLiveBody::GetCellManifoldGroups(const ZavCellManifoldGroupLayer* layer, const ZavCellManifold* holding,
                                        ZavListPtrZavCellManifoldGroup& groups) const {
  // A null layer or a null manifold sets no condition, so with both null all groups are appended.
  for (const auto& each : _Groups)
    if ((!layer || each->GetLayer() == layer) && (!holding || each->Contains(holding))) groups.Append(each.get());
}

void ZavLiveBody::AddCellManifold(std::shared_ptr<ZavCellManifold> manifold) {
  // The index must be filled before the move below, which leaves the pointer empty. A cell that
  // already had a manifold is now led to the new one.
  for (ZavCell* cell : manifold->GetCells()) _ManifoldOfCell[cell] = manifold.get();
  _CellManifolds.push_back(std::move(manifold));
}

void ZavLiveBody::AddDeclarativeManifold(std::shared_ptr<ZavDeclarativeManifold> manifold) {
  _DeclarativeManifolds.push_back(std::move(manifold));
}

void ZavLiveBody::AddGroup(std::shared_ptr<ZavCellManifoldGroup> group) {
  _Groups.push_back(std::move(group));
}

void ZavLiveBody::RemoveDeclarativeManifold(ZavDeclarativeManifold* manifold) {
  // Labels name the manifold by plain pointer, so they go before the list gives up its share in
  // it.
  std::erase_if(_Labels, [&](const Label& label) { return label.manifold == manifold; });
  std::erase_if(_DeclarativeManifolds, [&](const auto& each) { return each.get() == manifold; });
}

void ZavLiveBody::RemoveGroup(ZavCellManifoldGroup* group) {
  const auto found =
      std::find_if(_Groups.begin(), _Groups.end(), [&](const auto& each) { return each.get() == group; });
  if (found == _Groups.end()) return;
  // Moved aside before the erase, so the group outlives its place in the list and pointers to it
  // stay valid.
  _RemovedGroups.push_back(std::move(*found));
  _Groups.erase(found);
}

HRESULT ZavLiveBody::Duplicate(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody*& copy,
                               ZavHoxJournalList* manifoldJournal) const {
  ZavHoxJournalList journal(configuration);
  // This journal tells the manager below which cell of the copy came from which cell of the body;
  // it is not the one that the caller receives.
  copy = ZavfynBodyUtil::DuplicateBody(_Body, factory, &journal);
  if (!copy) return E_FAIL;
  // Declared before the manager, which is given its address, so that it also outlives the manager.
  const ZavMathTransformation unmoved;
  ZavCellManifoldsManager manager(copy, {_Body}, &journal);
  manager.SetGlobalTransformation(&unmoved);  // everything fits as it did
  if (manager.CreateImageManifolds(manifoldJournal) == S_OK) return S_OK;
  // A copy without its features is of no use to the caller, so it leaves the factory and the
  // pointer is cleared along with it.
  factory->Remove(copy);
  copy = nullptr;
  return E_FAIL;
}
