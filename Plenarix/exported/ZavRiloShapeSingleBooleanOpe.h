#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavClashSolverOption.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// Unites two bodies of the same kind, takes the second one away from the first, or keeps what they have in common.
// Patterns live on where their instances do. Refused are bodies of different kinds and two bodies that
// both have patterns: Run answers non-zero or throws, there is no result, and the inputs are as they were.
//
//   auto op = ZavCreateRiloShapeSingleBooleanOpe(&factory, &topData, part, tool, ZavClashSolver_Difference);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleBooleanOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleBooleanOpe* CastToSingleBooleanOpe() override { return this; }

  // An intersection leaves those domains of the first body alone that the second one does not reach. Default: no.
  void SetKeepUntouchedDomains(bool keep);
  // Faces that the edit is about. Without effect on the result: both bodies say all there is to do.
  void SetFacesToModify(const ZavListPtrZavFace& faces);
  // The first body is the reference of a pattern: the journal names faces that became one as new ones. Default: no.
  void SetFromReferenceEdition(bool fromReference);
};

// Union, difference or intersection.
std::unique_ptr<ZavRiloShapeSingleBooleanOpe> ZavCreateRiloShapeSingleBooleanOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data, ZavBody* part,
                                                                                 ZavBody* tool, int option);
// On bodies of a larger edit.
std::unique_ptr<ZavRiloShapeSingleBooleanOpe> ZavCreateRiloShapeSingleBooleanOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data,
                                                                                 ZavPersistentBody* part,
                                                                                 ZavPersistentBody* tool, int option,
                                                                                 ZavRiloInfra* infra);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeSingleBooleanOpe> ZavLoadRiloShapeSingleBoolean(ZavMathStream& stream, double scale = 1);
