#pragma once
#include "ZavPersistentCellInfra.h"

// The infrastructure of one live edit, shared by every operator that takes part in it.
class ZavRiloInfra : public ZavPersistentCellInfra {
 public:
  ZavRiloInfra(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration) : ZavPersistentCellInfra(&factory, configuration) {}
  ZavRiloInfra* GetAsRiloInfra() override { return this; }
};
