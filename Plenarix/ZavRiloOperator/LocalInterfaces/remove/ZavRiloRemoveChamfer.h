/*
 * Extends the common ribbon remover with a cast that identifies it as the chamfer remover.
 */
#pragma once
#include "ZavRiloRemoveSpecificRibbons.h"

// Takes chamfers off.
class ZavRiloRemoveChamfer : public ZavRiloRemoveSpecificRibbons {
 public:
  using ZavRiloRemoveSpecificRibbons::ZavRiloRemoveSpecificRibbons;
  ZavRiloRemoveChamfer* CastToZavRiloRemoveChamfer() override { return this; }
};
