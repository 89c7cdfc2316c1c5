#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"
#include "ZavfynRevolPrismData.h"

class ZavMathAxis;
class ZavMathPlane;
class ZavMathTransformation;

// Moves faces, edges and vertices; see ZavRiloShapeVariationalTransformCellOpe.h.
// clang-format off
#define ZavIPRiloShapeVariationalTransformCellOpeMethods(METHOD)                                                    \
  METHOD(void, SetMathTransformation, (const ZavMathTransformation& transformation), transformation)                \
  METHOD(void, AppendOtherTransformation,                                                                           \
         (const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,                              \
          ZavRiloShapeRevolPrismMode mode, double angle),                                                           \
         faces, transformation, mode, angle)                                                                        \
  METHOD(void, AppendOtherTransformation,                                                                           \
         (const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation), edges, transformation)      \
  METHOD(void, SetUpToBody, (const ZavMathTransformation& transformation, ZavBody* body), transformation, body)     \
  METHOD(void, SetRevolPrismMode, (ZavRiloShapeRevolPrismMode mode, double angle, const ZavMathAxis* axis), mode,   \
         angle, axis)                                                                                               \
  METHOD(HRESULT, SetBothSideParam, (bool bothSides, const ZavMathPlane& plane), bothSides, plane)                  \
  METHOD(void, SetNoTopologicalBuild, ())                                                                           \
  METHOD(void, SetIsoTopologicalBuildOnly, (bool only), only)                                                       \
  METHOD(void, SetAllBodySystemsInSession, (const ZavListPtrZavRiloShapeBodySystem& systems), systems)              \
  METHOD(void, AppendWorkBody, (ZavBody* body, ZavHoxJournalList* journal), body, journal)                          \
  METHOD(HRESULT, AppendDRepLabelRequest, (const ZavListPtrZavDRepLabelRequest& requests), requests)                \
  METHOD(HRESULT, RemoveDRepLabelRequest, (const ZavListPtrZavDRepLabelRequest& requests), requests)                \
  /* After a run; groups count from 0 */                                                                            \
  METHOD(int, GetNbMovingAreas, ())                                                                                 \
  METHOD(int, GetNbMovingEdges, ())                                                                                 \
  METHOD(int, GetNbMovingVertices, ())                                                                              \
  METHOD(void, GetDataFromMovingArea, (int i, ZavListPtrZavFace& faces, ZavMathTransformation& transformation), i,  \
         faces, transformation)                                                                                     \
  METHOD(void, GetDataFromMovingEdges, (int i, ZavListPtrZavEdge& edges, ZavMathTransformation& transformation), i, \
         edges, transformation)                                                                                     \
  METHOD(void, GetDataFromMovingVertices,                                                                           \
         (int i, ZavListPtrZavVertex& vertices, ZavMathTransformation& transformation), i, vertices, transformation)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeVariationalTransformCellOpe, ZavIPRiloShapeModifyFaceOperator);
