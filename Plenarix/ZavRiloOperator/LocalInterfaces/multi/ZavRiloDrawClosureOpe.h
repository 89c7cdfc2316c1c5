#pragma once
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// Turns a wire that was drawn on a body into faces: looks for ways to close it along edges of the body, in one plane,
// and lays a face over each one that is open there. The body holds the wire together with everything else; the wire is
// a body of its own. There is no result when nothing closes; the run fails without a single wire.
//
//   auto closure = ZavCreateRiloDrawClosureOpe(&factory, &data, body, wire);
//   if (closure->Run() == 0) faces = closure->GetResult();
class ZavRiloDrawClosureOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  void SetDebugMode();  // tells on the standard output which ways it found
};

std::unique_ptr<ZavRiloDrawClosureOpe> ZavCreateRiloDrawClosureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavBody* body, ZavBody* wire);
// On bodies of a larger edit.
std::unique_ptr<ZavRiloDrawClosureOpe> ZavCreateRiloDrawClosureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body, ZavPersistentBody* wire,
                                                                   ZavRiloInfra* infra);

std::unique_ptr<ZavRiloDrawClosureOpe> ZavLoadRiloDrawClosure(ZavMathStream& stream, double scale = 1);
