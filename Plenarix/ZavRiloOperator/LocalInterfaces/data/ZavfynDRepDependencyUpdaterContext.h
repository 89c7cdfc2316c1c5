#pragma once
#include "ZavHoxJournalList.h"
#include "ZavfynLiveContext.h"

// The body that an operator is bringing up to date, with the way from the input body to it.
class ZavfynDRepDependencyUpdaterBody : public ZavfynAlgoElt {
 public:
  // Without a body, the one that the persistent body stands for. The journal, of cell manifolds, is copied; it may be
  // null.
  ZavfynDRepDependencyUpdaterBody(ZavBody* body, ZavPersistentBody* persistentBody, const ZavHoxJournalList* journal,
                                  ZavfynLiveContext& context);

  ZavBody* GetBody() const { return _Body; }
  void SetBody(ZavBody* body, const ZavHoxJournalList* journal);  // without a journal the earlier one stays
  // Made when it is asked for first. Broken internal data without body or journal.
  ZavPersistentBody* GetPersistentBody();
  void AppendPersistentBody(ZavListPtrZavPersistentBody& bodies) const;  // when it was made

  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;

 private:
  void CopyJournal(const ZavHoxJournalList* journal);
  ZavfynLiveContext& _Context;
  ZavBody* _Body;
  ZavPersistentBody* _PersistentBody;
  std::unique_ptr<ZavHoxJournalList> _JournalFromInputBody;
};

class ZavfynDRepDependencyUpdaterContext : public ZavfynLiveContext {
 public:
  ZavfynDRepDependencyUpdaterContext(ZavBody& body, ZavPersistentExtTopOperator* op) : ZavfynLiveContext(body, op) {
    SetKind(4);
    AttachChainMaster("DDUBody");
  }
  void Dump(ZavHoxOutput&) const override {}
};
