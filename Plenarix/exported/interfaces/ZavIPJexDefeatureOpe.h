#pragma once
#include "ZavIPJexPersistentOperator.h"

// Takes small features off, ready for simulation; see ZavDefeatureOpe.h.
// clang-format off
#define ZavIPJexDefeatureOpeMethods(METHOD)                                               \
  METHOD(void, SetInputFaceList, (const ZavListPtrZavFace& faces), faces)                 \
  METHOD(void, SetWorkArea, (const ZavListPtrZavFace& faces, bool frozen), faces, frozen) \
  METHOD(void, SetStoppingFaceList, (const ZavListPtrZavFace& faces), faces)              \
  METHOD(void, SetRecognizeOnly, (bool only), only)                                       \
  METHOD(void, AppendSelectionFilter, (ZavPJexDefeatureSelectionFilter* filter), filter)  \
  METHOD(void, GetPropagatedFaceList, (ZavListPtrZavFace& faces) const, faces)            \
  METHOD(void, GetUnremovableFaceList, (ZavListPtrZavFace& faces) const, faces)           \
  METHOD(int, GetChosenIndustry, ())
// clang-format on
ZAV_INTERFACE(ZavIPJexDefeatureOpe, ZavIPJexPersistentOperator);
