#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// Cuts bodies by each other and keeps all pieces in one body, in which neighbours share the faces between them: a
// blade parts a solid into two volumes with one wall. What a skin has outside the solids is left out. Patterns live on
// where their instances do.
//
//   auto op = ZavCreateRiloShapeSingleCompatibleOpe(&factory, &topData, {solid, blade});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleCompatibleOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleCompatibleOpe* CastToSingleCompatibleOpe() override { return this; }

  // Faces that the edit is about. Without effect on the result: the bodies say all there is to do.
  void SetFacesToModify(const ZavListPtrZavFace& faces);
  // One body is the reference of a pattern: the journal names faces that became one as new ones. Default: no.
  void SetFromReferenceEdition(bool fromReference);
};

std::unique_ptr<ZavRiloShapeSingleCompatibleOpe> ZavCreateRiloShapeSingleCompatibleOpe(ZavGeoFactory* factory,
                                                                                       const ZavTopData* data,
                                                                                       const ZavListPtrZavBody& bodies);
// On bodies of a larger edit.
std::unique_ptr<ZavRiloShapeSingleCompatibleOpe> ZavCreateRiloShapeSingleCompatibleOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavRiloInfra* infra, const ZavListPtrZavPersistentBody& bodies);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeSingleCompatibleOpe> ZavLoadRiloShapeSingleCompatible(ZavMathStream& stream,
                                                                                  double scale = 1);
