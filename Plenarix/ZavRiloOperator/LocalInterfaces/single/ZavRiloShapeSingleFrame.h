#pragma once
#include <memory>

#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeOperator.h"

// What the operators that edit one domain have in common. An operator is a pair of classes:
//
//   class ZavRiloShapeSingleFillImpl : public ZavRiloShapeSingleModifyFaceImpl { ... };
//   class ZavRiloShapeSingleFillOpe : public ZavRiloShapeSingleFront<ZavRiloShapeSingleFillOpe,
//   ZavRiloShapeSingleFillImpl> {
//    public:
//     static constexpr const char* Name = "ZavRiloShapeSingleFillOpe";
//     using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
//     void SetBlade(ZavBody* blade) { if (auto* impl = GetImpl()) impl->blade = blade; }
//   };
//
// The front holds nothing; without implementation its setters change nothing.
template <class Front, class Impl>
class ZavRiloShapeSingleFront : public ZavRiloShapeOperator {
 public:
  ZavRiloShapeSingleFront(ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<Impl> implementation)
      : ZavRiloShapeOperator(factory, data, std::move(implementation)) {}

  static ZavHoxVirtualMetaClass& StaticMetaClass() {
    static ZavHoxVirtualMetaClass metaClass(Front::Name, &ZavRiloShapeOperator::StaticMetaClass());
    return metaClass;
  }
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  Impl* GetImpl() const {
    auto* implementation = static_cast<Impl*>(RequireExtensible());
    if (!implementation) ZavHoxnull();
    return implementation;
  }
};
