#pragma once
#include <functional>
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavCellManifoldGroup.h"

// Makes, changes and dissolves groups of one layer. Requests are carried out in their order. A run that names anything
// which the body does not hold answers non-zero and changes nothing.
//
//   auto op = ZavCreateCellManifoldGroupOperator(&factory, &data, body,
//   ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer()); op->AddGroup(holes); if (op->Run() == 0) group =
//   op->GetAddedGroup();
class ZavCellManifoldGroupOperator : public ZavBodyOperator {
 public:
  ZavCellManifoldGroupOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                               const ZavCellManifoldGroupLayer* layer)
      : ZavBodyOperator(factory, data), _Body(body), _Layer(layer) {}

  // The body itself is changed. Default: the result is another body that shares all its cells.
  void InputLiveBodyIsModifiable() { _InPlace = true; }
  // RemoveGroup takes the groups inside a group with it. Default: they stay as groups of their own.
  void SetAllowRecursivity(bool recursive) { _Recursive = recursive; }

  void AddGroup(const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifoldGroup& children = {},
                const ZavListPtrZavCellManifold& contextual = {}, const std::vector<short>& contextualFlags = {},
                ZavManifoldAttribute* attribute = nullptr);
  // Elements are cell manifolds or groups. A group that changes is replaced, as are those that hold it; see the
  // journal.
  void AddElementToGroup(ZavCellManifoldGroup* group, const ZavListPtrZavManifold& elements);
  void RemoveElementFromGroup(ZavCellManifoldGroup* group, ZavManifold* element);
  void RemoveGroup(const ZavListPtrZavCellManifoldGroup& groups);
  void RemoveGroupWithAllChildren(ZavCellManifoldGroup* group);
  void ClearInputs();  // ready for the next requests

  int RunOperator() override;
  ZavCellManifoldGroup* GetAddedGroup() const { return _Added; }  // the last one of the run; null without one
  // What became of the groups in the last run: created, changed, gone.
  void FillCellManifoldGroupJournal(ZavHoxJournalList* journal) const { _GroupJournal.Duplicate(journal); }

 protected:
  ZavBody* Compute() override;

 private:
  using Request = std::function<void(ZavLiveBody& live)>;
  void Append(const ZavListPtrZavManifold& named, Request request);
  ZavCellManifoldGroup* Current(ZavCellManifoldGroup* group) const;
  void Replace(ZavLiveBody& live, ZavCellManifoldGroup* group, const ZavListPtrZavCellManifold& manifolds,
               const ZavListPtrZavCellManifoldGroup& children);
  void Remove(ZavLiveBody& live, ZavCellManifoldGroup* group, bool withChildren);

  ZavBody* _Body;
  const ZavCellManifoldGroupLayer* _Layer;
  bool _InPlace = false, _Recursive = false;
  ZavListPtrZavManifold _Named;
  std::vector<Request> _Requests;
  ZavCellManifoldGroup* _Added = nullptr;
  ZavHoxJournalList _GroupJournal;
};

inline std::unique_ptr<ZavCellManifoldGroupOperator> ZavCreateCellManifoldGroupOperator(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavCellManifoldGroupLayer* layer) {
  return ZavCreateBodyOperator<ZavCellManifoldGroupOperator>(factory, data, body, layer);
}
