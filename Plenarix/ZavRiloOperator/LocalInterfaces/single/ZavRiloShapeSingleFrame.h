#pragma once
#include <memory>

#include "ZavDeclOpFactory.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynTrace.h"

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

// Creates implementation and front in one step: on a body of a running edit when an infrastructure is given with it,
// else on a plain body. Null, with a note, when one of the given objects is missing.
template <class Front, class Impl, class... Arguments>
std::unique_ptr<Front> ZavCreateRiloShapeSingle(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                                ZavPersistentBody* body, ZavRiloInfra* infra,
                                                const Arguments&... arguments) {
  if (!factory || !data || !body || !infra) return ZavHoxnull(), nullptr;
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(factory, *data,
                                       std::make_unique<Impl>(factory, ZavListPtrZavPersistentBody{body},
                                                              data->GetSoftwareConfiguration(), *infra, arguments...));
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 1);
  return front;
}

template <class Front, class Impl, class... Arguments>
std::unique_ptr<Front> ZavCreateRiloShapeSingle(int traceNumber, ZavGeoFactory* factory, const ZavTopData* data,
                                                ZavBody* body, const Arguments&... arguments) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 0);
  auto front = std::make_unique<Front>(
      factory, *data,
      std::make_unique<Impl>(factory, ZavListPtrZavBody{body}, data->GetSoftwareConfiguration(), arguments...));
  if (traceNumber) FYNTraceLevel1or2(traceNumber, 1);
  return front;
}
