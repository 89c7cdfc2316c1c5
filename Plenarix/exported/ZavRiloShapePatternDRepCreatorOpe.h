#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavHoxJournalList.h"
#include "ZavMathTransformation.h"
#include "ZavRiloShapeOperator.h"

// Declares on a body that some of its faces repeat each other, as a program knows that has built them. The reference
// body is one instance; the journal leads from its cell manifolds to those of all instances, with the number of the
// instance on each item. The body itself is changed, and is the result. Throws when that makes no sound pattern.
//
//   auto op = ZavCreateRiloShapePatternDRepCreatorOpe(&factory, &topData, body, pocket, &journal, 3, step);
//   op->Run();
class ZavRiloShapePatternDRepCreatorOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
};

// The step leads from one instance to the next. The mode is kept as the caller's wish: 1 or 2, anything else counts as
// 3. Throws when something is missing.
std::unique_ptr<ZavRiloShapePatternDRepCreatorOpe> ZavCreateRiloShapePatternDRepCreatorOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* reference, const ZavHoxJournalList* journal,
    short instances, const ZavMathTransformation& step, int patternMode = 3);

// Makes the operator again from its record, `scale` times as large; with its mode; null for a record of an unknown
// version.
std::unique_ptr<ZavRiloShapePatternDRepCreatorOpe> ZavLoadRiloShapePatternDRepCreator(ZavMathStream& stream,
                                                                                      double scale = 1);
