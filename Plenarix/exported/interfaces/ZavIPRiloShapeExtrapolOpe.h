#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Extends skins and wires; see ZavRiloShapeExtrapolOpe.h.
// clang-format off
#define ZavIPRiloShapeExtrapolOpeMethods(METHOD)                                             \
  METHOD(void, AppendCell, (ZavCell* cell, double length), cell, length)                     \
  METHOD(void, AppendCell, (const ZavListPtrZavCell& cells, double length), cells, length)   \
  METHOD(void, AppendEdge, (const ZavListPtrZavEdge& edges, ZavBody* target), edges, target) \
  METHOD(void, AppendEdge, (ZavEdge* edge, ZavBody* target), edge, target)                   \
  METHOD(void, SetContinuityMode, (short mode), mode)                                        \
  METHOD(void, SetPropagationMode, (short mode), mode)                                       \
  METHOD(void, SetNormalExtrapolation, (short mode), mode)                                   \
  METHOD(void, SetTargetBodiesTrimmingMode, (short mode), mode)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeExtrapolOpe, ZavIPRiloShapeModifyFaceOperator);
