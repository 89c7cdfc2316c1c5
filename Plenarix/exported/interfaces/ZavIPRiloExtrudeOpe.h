#pragma once
#include "ZavIPRiloShapeTransformFaceOpe.h"

// Sweeps faces into solids; see ZavRiloExtrudeOpe.h.
// clang-format off
#define ZavIPRiloExtrudeOpeMethods(METHOD)                                                                      \
  METHOD(void, AppendExtrude, (const ZavListPtrZavFace& faces, const ZavListPtrZavBody& bodies), faces, bodies) \
  METHOD(void, AppendFeatures, (const ZavListPtrZavRiloShapeBodySystem& systems), systems)
// clang-format on
ZAV_INTERFACE(ZavIPRiloExtrudeOpe, ZavIPRiloShapeTransformFaceOpe);
