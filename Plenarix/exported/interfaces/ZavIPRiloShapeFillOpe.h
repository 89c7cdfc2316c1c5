#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"
#include "ZavTopologicalFillType.h"

// Fills holes in skins; see ZavRiloShapeFillOpe.h.
// clang-format off
#define ZavIPRiloShapeFillOpeMethods(METHOD)                                                                    \
  METHOD(int, AppendEdgeSet,                                                                                    \
         (const ZavListPtrZavBody& bodies, const ZavListPtrZavEdge& edges, const ZavRawCollint& modes,          \
          const ZavListPtrZavEdge* innerEdges, const ZavRawCollint* innerModes),                                \
         bodies, edges, modes, innerEdges, innerModes)                                                          \
  METHOD(HRESULT, Update, (const ZavListPtrZavEdge& edges, const ZavRawCollint& modes), edges, modes)           \
  METHOD(HRESULT, UpdateInnerEdges, (const ZavListPtrZavEdge& edges, const ZavRawCollint& modes), edges, modes) \
  METHOD(void, SetFlatFaceMode, (int mode), mode)                                                               \
  METHOD(void, SetCanonicalDetection, (bool detect), detect)                                                    \
  METHOD(void, SetTopologicalFillType, (ZavTopologicalFillType type), type)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeFillOpe, ZavIPRiloShapeModifyFaceOperator);
