#pragma once
#include "ZavRiloShapeOperator.h"

// Front of the direct edits that callers use: they cut their input into domains and edit each.
class ZavRiloShapeModifyFaceOperator : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  void AddSelectedCellsFromBody(const ZavListPtrZavCell& cells, ZavBody* body);
  void SetNoSplitInDomains();
};
