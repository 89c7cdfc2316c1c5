#pragma once
#include "HRESULT.h"
#include "ZavCellManifoldGroup.h"

class ZavBody;
class ZavHoxJournalList;

// Edits of a body that whoever describes it may ask for. Journals may be null. E_FAIL leaves everything as it was.
class ZavPlenarixBridge {
 public:
  virtual ~ZavPlenarixBridge() = default;
  // Faces of other bodies do not count; without any left the result is the body itself.
  virtual HRESULT RunRemoveFace(ZavBody* body, ZavListPtrZavFace faces, ZavBody*& result,
                                ZavHoxJournalList* journal) const = 0;
  virtual HRESULT RunRemoveFacesInShell(ZavBody* body, ZavListPtrZavFace faces, ZavBody*& result,
                                        ZavHoxJournalList* journal) const = 0;
  // These change the representation of the body itself. Their journals tell which group became which.
  virtual HRESULT RunGroupOperator_AddCMInPatternGroup(ZavBody* body, ZavCellManifoldGroup* group,
                                                       const ZavListPtrZavCellManifold& manifolds,
                                                       ZavHoxJournalList* journal) const = 0;
  virtual HRESULT RunGroupOperator_DeletePatternGroup(ZavBody* body, ZavCellManifoldGroup* group,
                                                      ZavHoxJournalList* journal) const = 0;
  virtual HRESULT RunGroupOperator_DeleteGroup(ZavBody* body, const ZavListPtrZavCellManifoldGroup& groups,
                                               ZavHoxJournalList* journal) const = 0;
  virtual HRESULT RunGroupOperator_CreatePatternGroup(ZavBody* body, const ZavListPtrZavCellManifold& manifolds,
                                                      const ZavListPtrZavCellManifoldGroup& children,
                                                      ZavCellManifoldGroup*& group) const = 0;
};
