#pragma once
#include "ZavIPJexAdvancedOperator.h"

// Tells which edits a selection allows; see ZavRiloSelectionAnalyzerOpe.h.
// clang-format off
#define ZavIPRiloSelectionAnalyzerOpeMethods(METHOD)                                                                \
  METHOD(HRESULT, Append, (ZavBody* body, const ZavListPtrZavCell& cells, const ZavListPtrZavCell* neutralCells),   \
         body, cells, neutralCells)                                                                                 \
  METHOD(HRESULT, IsMoveWorkable, () const)                                                                         \
  METHOD(HRESULT, IsDraftWorkable, () const)                                                                        \
  METHOD(HRESULT, IsFilletWorkable, () const)                                                                       \
  METHOD(HRESULT, IsChamferWorkable, () const)                                                                      \
  METHOD(void, GetWorkableServices, (HRESULT* move, HRESULT* draft, HRESULT* fillet, HRESULT* chamfer) const, move, \
         draft, fillet, chamfer)                                                                                    \
  METHOD(void, SetAllowExtendingForDraftService, (bool allow), allow)
// clang-format on
ZAV_INTERFACE(ZavIPRiloSelectionAnalyzerOpe, ZavIPJexAdvancedOperator);
