/*
 * Lets a caller tell an operator what a part of a solid should or should not be taken for. The
 * table yields one pure virtual method per row, on top of those inherited from the face-modifying
 * operator. Corrections come in pairs, one for a list and one for a single object. The single
 * form's last entry wraps its pointer in a one-element list, so both forms of a pair hand on the
 * same kind of argument. The interface itself drops that entry, and it matters to the object built
 * from the same table.
 */
#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// The fixed underlying type makes this a complete type without its enumerators, so it can be
// passed by value here; the full definition must name short as well. The two AppendRequest forms
// differ in context too: the one with this enum takes a pointer, which can be null, the one with a
// plain short needs a list.
enum ZavJexDeclarativeRequestType : short;  // see ZavDeclarativeOperator.h

// Corrects what features are taken for; see ZavDeclarativeOperator.h.
// clang-format off
#define ZavIPJexDeclarativeOperatorMethods(METHOD)                                                              \
  METHOD(HRESULT, AppendRequest,                                                                                \
         (const ZavManifold* manifold, short type, const ZavListPtrZavCellManifold& context), manifold, type,   \
         context)                                                                                               \
  METHOD(HRESULT, AppendRequest,                                                                                \
         (const ZavManifold* manifold, ZavJexDeclarativeRequestType type,                                       \
          const ZavListPtrZavCellManifold* context), manifold, type, context)                                   \
  METHOD(void, IsNotAFillet, (const ZavListPtrZavDeclarativeManifold& features), features)                      \
  METHOD(void, IsNotAFillet, (ZavDeclarativeManifold* feature), ZavListPtrZavDeclarativeManifold{feature})      \
  METHOD(void, IsNotAChamfer, (const ZavListPtrZavDeclarativeManifold& features), features)                     \
  METHOD(void, IsNotAChamfer, (ZavDeclarativeManifold* feature), ZavListPtrZavDeclarativeManifold{feature})     \
  METHOD(void, IsNotAPattern, (const ZavListPtrZavCellManifoldGroup& groups), groups)                           \
  METHOD(void, IsNotAPattern, (ZavCellManifoldGroup* group), ZavListPtrZavCellManifoldGroup{group})             \
  METHOD(void, IsNotAButton, (const ZavListPtrZavDeclarativeManifold& features), features)                      \
  METHOD(void, IsNotAButton, (ZavDeclarativeManifold* feature), ZavListPtrZavDeclarativeManifold{feature})      \
  METHOD(void, IsNotADraft, (const ZavListPtrZavDeclarativeManifold& features), features)                       \
  METHOD(void, IsNotADraft, (ZavDeclarativeManifold* feature), ZavListPtrZavDeclarativeManifold{feature})       \
  METHOD(void, RedeclareDRep, (const ZavListPtrZavManifoldNavigator& navigators), navigators)                   \
  METHOD(void, RedeclareDRep, (ZavManifoldNavigator* navigator), ZavListPtrZavManifoldNavigator{navigator})
// clang-format on
ZAV_INTERFACE(ZavIPJexDeclarativeOperator, ZavIPRiloShapeModifyFaceOperator);
