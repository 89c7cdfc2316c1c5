#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"
#include "ZavRiloShapeDRepPatternLevel.h"

class ZavMathAxis;
class ZavMathDirection;
class ZavMathPlane;
class ZavMathTransformation;

// Moves faces; see ZavRiloShapeTransformFaceOpe.h.
// clang-format off
#define ZavIPRiloShapeTransformFaceOpeMethods(METHOD)                                                                \
  METHOD(void, SetMathTransformation, (const ZavMathTransformation& transformation), transformation)                 \
  METHOD(void, GetMathTransformation, (ZavMathTransformation& transformation) const, transformation)                 \
  METHOD(void, SetUpToBody, (const ZavMathTransformation& transformation, ZavBody* body), transformation, body)      \
  METHOD(void, SetRevolParam, (double angle, const ZavMathAxis& axis), angle, axis)                                  \
  METHOD(void, SetRevolModeAngle, (double angle), angle)                                                             \
  METHOD(void, SetKeepDanglingFaces, (bool keep), keep)                                                              \
  METHOD(void, SetKeepInitialFaces, (bool keep), keep)                                                               \
  METHOD(void, SetRequireVolumicResult, (bool require), require)                                                     \
  METHOD(void, SetExtrudeDraftParam, (double angle, bool outwards, bool fromEnd, const ZavMathDirection* direction), \
         angle, outwards, fromEnd, direction)                                                                        \
  METHOD(HRESULT, SetBothSideParam, (bool bothSides, const ZavMathPlane& plane), bothSides, plane)                   \
  METHOD(void, SetNbDuplicatedInstances, (int count, bool drepPattern), count, drepPattern)                          \
  METHOD(void, SetTryToCloseForPasteMode, (bool close), close)                                                       \
  METHOD(void, ComputeTransformedDomainList, (ZavListPtrZavDomain& domains), domains)                                \
  METHOD(ZavRiloShapeDRepPatternLevel, GetDRepPatternLevel, ())
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeTransformFaceOpe, ZavIPRiloShapeModifyFaceOperator);
