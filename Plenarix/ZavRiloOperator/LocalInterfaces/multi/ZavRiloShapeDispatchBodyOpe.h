#pragma once
#include "ZavRiloShapeOperator.h"
#include "ZavfynBodySystemUtil.h"

// Brings results of edits back into the body systems that their inputs came from. What a result replaces or took in
// leaves the systems, closed skins become solids, and each dimension goes to its slot. When that fails, the systems are
// as they were.
//
//   auto dispatch = ZavCreateRiloShapeDispatchBodyOpe(&factory, &data, {&edited}, {&system}, true, false);
//   if (dispatch->Run() == 0) solid = system.GetBody(4);
class ZavRiloShapeDispatchBodyOpe : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  void SetCreateVolumeMode(bool create);  // closed skins become solids. Default: on
  void DisableDomainDispatch();           // results stay in one piece, in the slot of their inputs
};

// The lists are parallel. What they point to stays the caller's; the systems change. With `absorption`, bodies that a
// result took in leave their systems.
std::unique_ptr<ZavRiloShapeDispatchBodyOpe> ZavCreateRiloShapeDispatchBodyOpe(
    ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavfynDispatchBodyInputData& entries,
    const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption, bool preview);

std::unique_ptr<ZavRiloShapeDispatchBodyOpe> ZavLoadRiloShapeDispatchBody(ZavMathStream& stream, double scale = 1);
