#pragma once
#include "ZavfynLiveContext.h"

// The context in which an edit of one domain runs its helpers. Its first chain holds the followers of the patterns
// whose reference the edit changes.
class ZavfynSingleModifyFaceContext : public ZavfynLiveContext {
 public:
  ZavfynSingleModifyFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op);
  ZavfynSingleModifyFaceContext* CastToSingleModifyFaceContext() override { return this; }
  ZavfynChainMaster* GetPatternFollowers() const { return GetAdmin(0); }
  void Dump(ZavHoxOutput& output) const override;
};

// What the chains of such a context hold.
class ZavfynSingleModifyFaceAlgoElt : public ZavfynAlgoElt {
 public:
  ZavfynSingleModifyFaceAlgoElt(ZavfynSingleModifyFaceContext* context, ZavfynChainMaster* chain)
      : ZavfynAlgoElt(context, chain), _Context(context) {}
  ZavfynSingleModifyFaceContext* GetSingleModifyFaceContext() const { return _Context; }
  void SetRecordBestResult(bool record) { _Context->SetBestResultRequired(record); }

 private:
  ZavfynSingleModifyFaceContext* _Context;
};
