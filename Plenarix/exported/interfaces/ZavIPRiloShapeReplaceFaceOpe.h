#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Puts a skin in the place of faces; see ZavRiloShapeReplaceFaceOpe.h.
// clang-format off
#define ZavIPRiloShapeReplaceFaceOpeMethods(METHOD)                                                                \
  METHOD(void, SetSubstituteSkin, (ZavBody* skin, ZavHoxJournalList* journal, ZavListPtrZavFace* skinFaces), skin, \
         journal, skinFaces)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeReplaceFaceOpe, ZavIPRiloShapeModifyFaceOperator);
