#pragma once
#include "ZavRiloShapeOperator.h"

class ZavRiloInfra;

// In a larger edit: takes walls out between volumes of a body, so that neighbours become one.
std::unique_ptr<ZavRiloShapeOperator> ZavCreateRiloShapeSingleJoinVolumesOpe(ZavGeoFactory* factory,
                                                                             const ZavTopData* data,
                                                                             ZavPersistentBody* body,
                                                                             const ZavListPtrZavFace& walls,
                                                                             ZavRiloInfra& infra);
