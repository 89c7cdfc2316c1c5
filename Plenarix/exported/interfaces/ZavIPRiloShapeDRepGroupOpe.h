/*
 * Makes and removes groups of cell manifolds on a body. AppendGroup takes the members apart from
 * the contextual ones, whose flags travel in a separate vector. Both RemoveGroup rows pass their
 * argument on as it is, so the object behind them needs a list form and a single form.
 */
#pragma once
#include <vector>

#include "ZavIPRiloShapeModifyFaceOperator.h"

// Handed to AppendGroup as a raw pointer, whose type does not say who frees it.
class ZavManifoldAttribute;

// Groups parts of a body; see ZavRiloShapeDRepGroupOpe.h.
// clang-format off
#define ZavIPRiloShapeDRepGroupOpeMethods(METHOD)                                                  \
  METHOD(HRESULT, AppendGroup,                                                                     \
         (const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifold& contextual, \
          const std::vector<short>& contextualFlags, ZavManifoldAttribute* attribute),             \
         manifolds, contextual, contextualFlags, attribute)                                        \
  METHOD(HRESULT, RemoveGroup, (const ZavListPtrZavCellManifoldGroup& groups), groups)             \
  METHOD(HRESULT, RemoveGroup, (ZavCellManifoldGroup* group), group)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeDRepGroupOpe, ZavIPRiloShapeModifyFaceOperator);
