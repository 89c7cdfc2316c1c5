#include "ZavPersistentOperator.h"

#include "ZavHoxnull.h"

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
