#pragma once
#include "ZavfynLiveContext.h"

// The context in which an edit of several domains runs its helpers. Its first chain holds a follower for each input
// body.
class ZavfynModifyFaceContext : public ZavfynLiveContext {
 public:
  explicit ZavfynModifyFaceContext(ZavPersistentExtTopOperator& op);
  ZavfynModifyFaceContext* CastToModifyFaceContext() override { return this; }
  ZavfynChainMaster* GetBodyFollowers() const { return GetAdmin(0); }

  // Gives a body that was made on the way the features of its origins. Nothing to do when these have none; false when
  // it fails.
  bool Describe(ZavPersistentBody*& body, const ZavListPtrZavPersistentBody& origins);

  // Off: an input that nothing changed gives no body of its own. Default: on.
  bool GetDuplicateMode() const { return _DuplicateMode; }
  void SetDuplicateMode(bool duplicate) { _DuplicateMode = duplicate; }
  void Dump(ZavHoxOutput& output) const override;

 private:
  bool _DuplicateMode = true;
};

// What the chains of such a context hold.
class ZavfynModifyFaceAlgoElt : public ZavfynAlgoElt {
 public:
  ZavfynModifyFaceAlgoElt(ZavfynModifyFaceContext* context, ZavfynChainMaster* chain)
      : ZavfynAlgoElt(context, chain), _Context(context) {}
  ZavfynModifyFaceContext* GetModifyFaceContext() const { return _Context; }

 private:
  ZavfynModifyFaceContext* _Context;
};
