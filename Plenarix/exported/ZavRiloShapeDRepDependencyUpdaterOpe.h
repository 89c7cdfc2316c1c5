#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavRiloShapeOperator.h"

class ZavMathStream;

// For callers that edit a body by their own means: takes the features off that stand in the way of some faces, and puts
// them back on what the caller has made of the bared body.
//
//   auto op = ZavCreateRiloShapeDRepDependencyUpdaterOpe(&factory, &data, body, {top});
//   if (op->Run() == 0) mine = EditMyself(op->GetResult(), &journal);
//   op->AppendIntermediateBody(mine, &journal);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeDRepDependencyUpdaterOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // With the journal of its cells, from the bared body or from the input. A second one takes the place of the first.
  // Given before the first run, both steps are done at once.
  void AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal);
  void SetAllowRemovePattern(bool allow);  // whether patterns may come off as a whole. Default: on
};

std::unique_ptr<ZavRiloShapeDRepDependencyUpdaterOpe> ZavCreateRiloShapeDRepDependencyUpdaterOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& movingFaces);

// Makes the operator again from its record, `scale` times as large; null for a record of an unknown version.
std::unique_ptr<ZavRiloShapeDRepDependencyUpdaterOpe> ZavLoadRiloShapeDRepDependencyUpdater(ZavMathStream& stream,
                                                                                            double scale = 1);
