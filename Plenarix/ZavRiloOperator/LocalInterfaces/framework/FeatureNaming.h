#pragma once
#include "ZavPersistentCell.h"

class ZavHoxJournalList;
class ZavLiveBody;
class ZavRiloShapeExtTopOperator;

// Features that programs gave names to: none may get lost in an edit, and new names are given after it.
class FeatureNaming {
 public:
  explicit FeatureNaming(const ZavRiloShapeExtTopOperator& op) : _Operator(op) {}

  // Throws when the result misses a named feature; the operator's last error says which. False without features.
  bool UpdatePersistentNamingOnResult();

 private:
  void CheckPreservationDRepRegardingNaming(const ZavListPtrZavPersistentBody& inputs, const ZavLiveBody& result,
                                            const ZavHoxJournalList& journal) const;
  void NameWhatParametersAskFor(ZavLiveBody& result, const ZavHoxJournalList& journal) const;

  const ZavRiloShapeExtTopOperator& _Operator;
};
