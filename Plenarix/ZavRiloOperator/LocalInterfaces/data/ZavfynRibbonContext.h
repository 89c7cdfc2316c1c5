#pragma once
#include <memory>

#include "ZavDynChamferRibbon.h"
#include "ZavfynInputs.h"

class ZavRiloShapeExtTopOperator;

// One fillet or chamfer that an operator is asked to build.
class ZavfynRibbonInputData : public ZavfynAlgoElt {
 public:
  // The ribbon is deleted with the input when its owner is the context's own operator.
  ZavfynRibbonInputData(ZavDynFilletRibbon* ribbon, ZavfynPersistentContext* context, ZavRiloShapeExtTopOperator* owner,
                        ZavfynChainMaster* chain);

  ZavDynFilletRibbon* const ribbon;

 private:
  std::unique_ptr<ZavDynFilletRibbon> _Owned;
};

// The ribbons that an operator is asked to build, each edge list once, in the order in which they came.
class ZavfynRibbonContext : public ZavfynPersistentContext {
 public:
  ZavfynRibbonContext(ZavBody& body, ZavPersistentExtTopOperator* op);

  // False for a second ribbon on the same edges, which stays the caller's.
  bool AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner);
  bool HasRibbonOnSameInputs(const ZavDynFilletRibbon* ribbon) const;
  // Ribbons on the same edges take the values of the given one over, which is deleted in any case.
  int UpdateRibbon(ZavDynFilletRibbon* ribbon);

  // These append.
  void GetChamferRibbons(ZavListPtrZavDynChamferRibbon& ribbons) const;
  void GetFilletRibbons(ZavListPtrZavDynFilletRibbon& ribbons) const;
  int GetNbRibbons() const { return GetAdmin(0)->GetNbElts(); }
  ZavListPtr<const ZavDynFilletRibbon> GetRibbonsToRecord(int type) const;

  void SetBestResultPersistentBody(ZavPersistentBody* body, ZavHoxJournalList* journal) override;
  void Dump(ZavHoxOutput& output) const override;

 private:
  ZavfynInputs<ZavfynRibbonInputData> GetInputs() const { return ZavfynInputs<ZavfynRibbonInputData>(GetAdmin(0)); }
};
