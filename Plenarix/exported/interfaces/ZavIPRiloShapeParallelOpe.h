#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Runs curves and skins beside others; see ZavRiloShapeParallelOpe.h.
// clang-format off
#define ZavIPRiloShapeParallelOpeMethods(METHOD)                                                                     \
  METHOD(int, AppendFaces, (ZavBody* body, const ZavListPtrZavCell& faces, double offset, unsigned int count), body, \
         faces, offset, count)                                                                                       \
  METHOD(int, AppendEdges,                                                                                           \
         (ZavBody* body, const ZavListPtrZavCell& edges, double offset, unsigned int count,                          \
          const ZavListPtrZavCell& support),                                                                         \
         body, edges, offset, count, support)                                                                        \
  METHOD(int, AppendEdges,                                                                                           \
         (ZavBody* body, const ZavListPtrZavCell& edges, double offset, unsigned int count, ZavBody* support), body, \
         edges, offset, count, support)                                                                              \
  METHOD(void, SetBothSide, (bool both), both)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeParallelOpe, ZavIPRiloShapeModifyFaceOperator);
