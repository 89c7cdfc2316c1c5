/*
 * Wraps a remover as a shape operator and forwards requests for its input body and followers,
 * answering with null or an empty list while there is no remover.
 */
#include "ZavRiloRemoveSpecificFeatureOpe.h"

ZavHoxVirtualMetaClass& ZavRiloRemoveSpecificFeatureOpe::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRemoveSpecificFeatureOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

ZavPersistentBody* ZavRiloRemoveSpecificFeatureOpe::GetInputPersistentBody() const {
  const ZavRiloRemoveSpecificFeature* remover = GetRemover();
  return remover ? remover->GetInputPersistentBody() : nullptr;
}

ZavRiloFeatureFollowers ZavRiloRemoveSpecificFeatureOpe::TakeFeatureFollowers() {
  ZavRiloRemoveSpecificFeature* remover = GetRemover();
  return remover ? remover->TakeFeatureFollowers() : ZavRiloFeatureFollowers();
}
