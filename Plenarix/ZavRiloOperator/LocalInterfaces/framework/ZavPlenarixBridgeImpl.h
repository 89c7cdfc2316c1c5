/*
 * Implements the bridge's face removals and pattern group edits on plain bodies. Each call answers
 * with an HRESULT and hands back a new body or group, where there is one, through a reference
 * parameter. The configuration given at construction is the only state that calls share.
 */
#pragma once
#include "ZavPlenarixBridge.h"

class ZavSoftwareConfiguration;

class ZavPlenarixBridgeImpl : public ZavPlenarixBridge {
 public:
  /* The pointer is kept as it is and not deleted here, so the configuration must outlive the
     bridge. */
  explicit ZavPlenarixBridgeImpl(ZavSoftwareConfiguration* configuration) : _Configuration(configuration) {}

  /* The faces come by value: changes to the list inside leave the caller's list alone. */
  HRESULT RunRemoveFace(ZavBody* body, ZavListPtrZavFace faces, ZavBody*& result,
                        ZavHoxJournalList* journal) const override;
  HRESULT RunRemoveFacesInShell(ZavBody* body, ZavListPtrZavFace faces, ZavBody*& result,
                                ZavHoxJournalList* journal) const override;
  /* const covers the bridge alone; body and group come as pointers to non-const. */
  HRESULT RunGroupOperator_AddCMInPatternGroup(ZavBody* body, ZavCellManifoldGroup* group,
                                               const ZavListPtrZavCellManifold& manifolds,
                                               ZavHoxJournalList* journal) const override;
  HRESULT RunGroupOperator_DeletePatternGroup(ZavBody* body, ZavCellManifoldGroup* group,
                                              ZavHoxJournalList* journal) const override;
  HRESULT RunGroupOperator_DeleteGroup(ZavBody* body, const ZavListPtrZavCellManifoldGroup& groups,
                                       ZavHoxJournalList* journal) const override;
  HRESULT RunGroupOperator_CreatePatternGroup(ZavBody* body, const ZavListPtrZavCellManifold& manifolds,
                                              const ZavListPtrZavCellManifoldGroup& children,
                                              ZavCellManifoldGroup*& group) const override;

 private:
  ZavSoftwareConfiguration* _Configuration;
};
