#include "ZavPersistentOperator.h"

#include "ZavHoxnull.h"
#include "ZavfynContext.h"

ZavPersistentOperator::ZavPersistentOperator(ZavGeoFactory* factory, const ZavTopData& data,
                                             std::unique_ptr<ZavPersistentExtTopOperator> implementation)
    : ZavTopOperator(factory, data, std::move(implementation)) {}

ZavHoxVirtualMetaClass& ZavPersistentOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavPersistentOperator", &ZavTopOperator::StaticMetaClass());
  return metaClass;
}

ZavPersistentExtTopOperator* ZavPersistentOperator::GetPersistentOperatorImpl() const {
  return static_cast<ZavPersistentExtTopOperator*>(RequireExtensible());
}

ZavPersistentBody* ZavPersistentOperator::GetResultPersistentBody() const {
  ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation) ZavHoxnull();
  return implementation ? implementation->GetResultPersistentBody() : nullptr;
}

void ZavPersistentOperator::EnableInterrupt(InterruptCheck check) {
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  ZavfynPersistentContext* context = implementation ? implementation->GetPersistentContext() : nullptr;
  if (!context) return ZavHoxnull();
  if (!check) return context->SetInterruptCallback({});
  context->SetInterruptCallback(
      [context, check](int checkpoint) { return check(checkpoint, static_cast<int>(context->GetProgress())) != 0; });
}

void ZavPersistentOperator::ReadInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody&) const {
  const ZavPersistentExtTopOperator* implementation = GetPersistentOperatorImpl();
  if (!implementation) return ZavHoxnull();
  implementation->GetRefInputBodies(toCopy);
}
