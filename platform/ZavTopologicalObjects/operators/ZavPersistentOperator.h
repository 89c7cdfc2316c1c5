#pragma once
#include "ZavPersistentExtTopOperator.h"
#include "ZavTopOperator.h"

// Front of the operators that can run inside the infrastructure of a larger edit.
class ZavPersistentOperator : public ZavTopOperator {
 public:
  ZavPersistentOperator(ZavGeoFactory* factory, const ZavTopData& data,
                        std::unique_ptr<ZavPersistentExtTopOperator> implementation);
  static ZavHoxVirtualMetaClass& StaticMetaClass();

  ZavPersistentExtTopOperator* GetPersistentOperatorImpl() const;
  ZavPersistentBody* GetResultPersistentBody() const;
  virtual ZavPersistentOperator* GetAsPersistentOperator() { return this; }
  void EnableInterrupt(InterruptCheck check) override;
  void ReadInputBodies(ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy) const override;
};
