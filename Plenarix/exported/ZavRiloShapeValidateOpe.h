#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// Makes one valid body of several that belong together, whether they overlap, touch or lie apart: they are cut by each
// other, and neighbours share the faces between them. Wires that close with edges of skins and solids become faces; wires
// alone stay wires. A single body is refused: there is nothing to do.
//
//   auto validate = ZavCreateRiloShapeValidate(&factory, &data, {skin, line});
//   if (validate->Run() == 0) result = validate->GetResult();
class ZavRiloShapeValidateOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  void DisableDrawClosure();  // wires stay wires. Default: they are closed where they can be
};

std::unique_ptr<ZavRiloShapeValidateOpe> ZavCreateRiloShapeValidate(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    const ZavListPtrZavBody& bodies);
// On bodies of a larger edit.
std::unique_ptr<ZavRiloShapeValidateOpe> ZavCreateRiloShapeValidate(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    const ZavListPtr<ZavPersistentBody>& bodies,
                                                                    ZavRiloInfra* infra);
// After somebody drew on a body: the result is that body with the faces that closed. Refused when none did.
std::unique_ptr<ZavRiloShapeValidateOpe> ZavCreateRiloShapeValidateForDraw(ZavGeoFactory* factory,
                                                                           const ZavTopData* data,
                                                                           const ZavListPtrZavBody& bodies,
                                                                           ZavBody* drawBody);

std::unique_ptr<ZavRiloShapeValidateOpe> ZavLoadRiloShapeValidate(ZavMathStream& stream, double scale = 1);
