/*
 * Lets a caller select features, read their parameters and preview them for new values. Answers
 * come back through references that the caller supplies: covered holds the verdict on a selection
 * apart from the HRESULT, and CreateUXDRep sets the caller's body pointer and takes two lists
 * beside it. The interface is generated from the table, so a change to a row changes the object
 * behind it too.
 */
#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// The name is enough, as SetLocationCell takes a pointer to it.
class ZavManifold;

// Gives features new values; see ZavManifoldEditor.h.
// clang-format off
#define ZavIPJexManifoldEditorMethods(METHOD)                                                                    \
  METHOD(HRESULT, IsSelectionFullyCovered, (const ZavListPtrZavCellManifold& selected, bool& covered), selected, \
         covered)                                                                                                \
  METHOD(HRESULT, RetrieveManifoldUpdaters, (const ZavListPtrZavCellManifold& selected, bool create), selected,  \
         create)                                                                                                 \
  METHOD(void, GetManifoldParameters, (ZavListPtrZavManifoldParameter& parameters) const, parameters)            \
  METHOD(void, SetInputListOfCellManifold, (const ZavListPtrZavCellManifold& selected), selected)                \
  METHOD(HRESULT, SetLocationCell, (ZavCell* cell, ZavManifold* manifold), cell, manifold)                       \
  METHOD(HRESULT, CreateUXDRep, (ZavBody*& main, ZavListPtrZavBody& shown, ZavListPtrZavManifoldParameter& parameters), main, shown, parameters)
// clang-format on
ZAV_INTERFACE(ZavIPJexManifoldEditor, ZavIPRiloShapeModifyFaceOperator);
