#pragma once
#include <vector>

#include "ZavIPJexPersistentOperator.h"

class ZavMathTransformation;
class ZavRiloShapeRunOptions;
class ZavWumBaseServices;

// What every live operator answers; see ZavRiloShapeOperator.h. Options and services stay the caller's and must outlive
// the runs.
// clang-format off
#define ZavIPRiloShapeOperatorMethods(METHOD)                                                                   \
  METHOD(void, SetRunOptions, (ZavRiloShapeRunOptions* options), options)                                       \
  METHOD(int, GetInterruptLevel, ())                                                                            \
  METHOD(void, SetWumBaseServices, (ZavWumBaseServices* services), services)                                    \
  METHOD(void, SetBodiesInSession, (const ZavListPtrZavBody& bodies), bodies)                                   \
  METHOD(void, SetPreviewMode, (bool preview), preview)                                                         \
  METHOD(void, SetDirectEditingMode, ())                                                                        \
  METHOD(HRESULT, AppendTransfo, (const ZavListPtrZavCell& cells, const ZavMathTransformation& transformation), \
         cells, transformation)                                                                                 \
  METHOD(void, GetListOfMovingCellAreaOnInput, (std::vector<ZavListPtrZavCell>& areas), areas)                  \
  METHOD(void, GetListOfMovingCellAreaOnInput, (ZavListPtrListPOfZavCell& areas), areas)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeOperator, ZavIPJexPersistentOperator);
