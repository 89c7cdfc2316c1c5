#include "ZavPlenarixBridgeImpl.h"

#include "HoxTkCompatCtx.h"
#include "ZavCellManifoldGroupOperator.h"
#include "ZavRemoveFacesInShell.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"

template <class Operator>
static HRESULT RemoveFaces(ZavSoftwareConfiguration* configuration, ZavBody* body, const ZavListPtrZavFace& faces,
                           ZavBody*& result, ZavHoxJournalList* journal) {
  if (!body || faces.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace own;
  for (ZavFace* face : faces)
    if (body->Contains(face)) own.AppendIfAbsent(face);
  if (own.IsEmpty()) return result = body, S_OK;

  ZavHoxJournalList local(configuration);
  const ZavTopData data(configuration, &local);
  Operator op(body->GetFactory(), &data, body, own);
  if (!HoxTkCompatCtx().Run([&] { op.Run(); })) return E_FAIL;
  result = op.GetLiveResult();
  if (journal) local.Duplicate(journal);
  return S_OK;
}

HRESULT ZavPlenarixBridgeImpl::RunRemoveFace(ZavBody* body, ZavListPtrZavFace faces, ZavBody*& result,
                                             ZavHoxJournalList* journal) const {
  return RemoveFaces<ZavRemoveFacePlus>(_Configuration, body, faces, result, journal);
}

HRESULT ZavPlenarixBridgeImpl::RunRemoveFacesInShell(ZavBody* body, ZavListPtrZavFace faces, ZavBody*& result,
                                                     ZavHoxJournalList* journal) const {
  return RemoveFaces<ZavRemoveFacesInShell>(_Configuration, body, faces, result, journal);
}

// Runs one request on the patterns of the body itself.
template <class Request>
static std::unique_ptr<ZavCellManifoldGroupOperator> RunOnPatterns(ZavSoftwareConfiguration* configuration,
                                                                   ZavBody* body, ZavHoxJournalList* journal,
                                                                   Request request) {
  if (!body) ZAV_THROW(InvalidInternalData);
  const ZavTopData data(configuration);
  auto op = ZavCreateCellManifoldGroupOperator(body->GetFactory(), &data, body,
                                               ZavCellManifoldGroupLayerCatalog::GetCellManifoldPatternLayer());
  op->InputLiveBodyIsModifiable();
  request(*op);
  if (op->Run() != 0) return nullptr;
  if (journal) op->FillCellManifoldGroupJournal(journal);
  return op;
}

HRESULT ZavPlenarixBridgeImpl::RunGroupOperator_AddCMInPatternGroup(ZavBody* body, ZavCellManifoldGroup* group,
                                                                    const ZavListPtrZavCellManifold& manifolds,
                                                                    ZavHoxJournalList* journal) const {
  const auto add = [&](ZavCellManifoldGroupOperator& op) { op.AddElementToGroup(group, manifolds); };
  return RunOnPatterns(_Configuration, body, journal, add) ? S_OK : E_FAIL;
}

HRESULT ZavPlenarixBridgeImpl::RunGroupOperator_DeletePatternGroup(ZavBody* body, ZavCellManifoldGroup* group,
                                                                   ZavHoxJournalList* journal) const {
  const auto remove = [&](ZavCellManifoldGroupOperator& op) { op.RemoveGroupWithAllChildren(group); };
  return RunOnPatterns(_Configuration, body, journal, remove) ? S_OK : E_FAIL;
}

HRESULT ZavPlenarixBridgeImpl::RunGroupOperator_DeleteGroup(ZavBody* body, const ZavListPtrZavCellManifoldGroup& groups,
                                                            ZavHoxJournalList* journal) const {
  const auto remove = [&](ZavCellManifoldGroupOperator& op) {
    op.SetAllowRecursivity(true);
    op.RemoveGroup(groups);
  };
  return RunOnPatterns(_Configuration, body, journal, remove) ? S_OK : E_FAIL;
}

HRESULT ZavPlenarixBridgeImpl::RunGroupOperator_CreatePatternGroup(ZavBody* body,
                                                                   const ZavListPtrZavCellManifold& manifolds,
                                                                   const ZavListPtrZavCellManifoldGroup& children,
                                                                   ZavCellManifoldGroup*& group) const {
  const auto add = [&](ZavCellManifoldGroupOperator& op) { op.AddGroup(manifolds, children); };
  const auto op = RunOnPatterns(_Configuration, body, nullptr, add);
  if (!op) ZAV_THROW(InvalidInternalData);
  group = op->GetAddedGroup();
  return S_OK;
}
