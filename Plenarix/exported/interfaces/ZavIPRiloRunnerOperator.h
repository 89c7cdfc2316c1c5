#pragma once
#include "ZavIPJexVirtual.h"
#include "ZavListPtrTypes.h"

class ZavDRepBehavior;
class ZavMathTransformation;
class ZavWumBaseServices;

// How a program that runs live operators one after the other prepares each of them.
// clang-format off
#define ZavIPRiloRunnerOperatorMethods(METHOD)                                                                  \
  METHOD(int, GetInterruptLevel, ())                                                                            \
  METHOD(void, SetWumBaseServices, (ZavWumBaseServices* services), services)                                    \
  METHOD(void, SetDRepBehavior, (ZavDRepBehavior* behavior), behavior)                                          \
  METHOD(void, SetPreviewMode, (bool preview), preview)                                                         \
  METHOD(HRESULT, AppendTransfo, (const ZavListPtrZavCell& cells, const ZavMathTransformation& transformation), \
         cells, transformation)
// clang-format on
ZAV_INTERFACE(ZavIPRiloRunnerOperator, ZavIPJexVirtual);
