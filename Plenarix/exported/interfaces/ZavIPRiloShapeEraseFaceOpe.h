/*
 * Removes edges and vertices as well as faces, under settings for how the gap is closed and how
 * far the result may deviate. The table has lists for edges and vertices only, so faces have no
 * row here. GetDimensionChanged and GetClosureSuccess report on the outcome and are not const.
 * SetAllowLocalRegularization takes a short level although its neighbours take bool, so passing
 * true compiles and means level 1.
 */
#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// Returned by IsRecordable as a pointer, so this declaration is enough.
class ZavExtHoxReplay;

// Takes faces, edges and vertices off; see ZavRiloShapeEraseFaceOpe.h.
// clang-format off
#define ZavIPRiloShapeEraseFaceOpeMethods(METHOD)                                     \
  METHOD(void, SetEdgeToEraseList, (const ZavListPtrZavEdge& edges), edges)           \
  METHOD(void, SetVertexToEraseList, (const ZavListPtrZavVertex& vertices), vertices) \
  METHOD(void, SetClosureMode, (short mode), mode)                                    \
  METHOD(void, SetAllowDimensionChange, (bool allow), allow)                          \
  METHOD(void, SetAllowPartialErase, (bool allow), allow)                             \
  METHOD(void, SetKeepBoundaries, (bool keep), keep)                                  \
  METHOD(void, SetStraightRemoval, (bool straight), straight)                         \
  METHOD(void, SetStraightRibbonRemoval, (bool straight), straight)                   \
  METHOD(void, SetAllowLocalRegularization, (short level), level)                     \
  METHOD(void, SetMaxDeviationAllowed, (double deviation), deviation)                 \
  METHOD(bool, GetDimensionChanged, ())                                               \
  METHOD(bool, GetClosureSuccess, ())                                                 \
  METHOD(ZavExtHoxReplay*, IsRecordable, (short& first, short& second), first, second)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeEraseFaceOpe, ZavIPRiloShapeModifyFaceOperator);
