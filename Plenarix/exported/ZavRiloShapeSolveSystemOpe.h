#pragma once
#include <memory>

#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeOperator.h"

// Repairs body systems whose bodies overlap: in each system, the bodies that clash are cut by each other and share
// their cells afterwards. The systems are updated; those without a clash stay as they are. Domains of one and the same
// body that overlap are no clash here: see ZavRiloShapeClashStatusOpe.
//
//   ZavRiloShapeBodySystem part(nullptr, nullptr, blade, block);
//   auto solve = ZavCreateRiloShapeSolveSystemOpe(&factory, &data, {&part});
//   if (solve->Run() == 0) result = part.GetBody(4);
class ZavRiloShapeSolveSystemOpe : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  void DisableDrawClosure();  // wires stay wires. Default: they become faces where they close
};

// The systems stay the caller's. Throws when none has a body.
std::unique_ptr<ZavRiloShapeSolveSystemOpe> ZavCreateRiloShapeSolveSystemOpe(
    ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavRiloShapeBodySystem& systems);

std::unique_ptr<ZavRiloShapeSolveSystemOpe> ZavLoadRiloShapeSolveSystem(ZavMathStream& stream, double scale = 1);
