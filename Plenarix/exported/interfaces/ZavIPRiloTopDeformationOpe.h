#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"
#include "ZavTopDeformation.h"

// Sends every point of a body somewhere else; see ZavRiloTopDeformationOpe.h.
// clang-format off
#define ZavIPRiloTopDeformationOpeMethods(METHOD)                                           \
  METHOD(void, SetGeometricalApply, (ZavFDFGeoApplyType type), type)                        \
  METHOD(void, SetApproxStrategy, (const ZavApproxStrategy* strategy), strategy)            \
  METHOD(void, SetProgressBarAuthorized, (bool authorized), authorized)                     \
  METHOD(void, SetWarningForNewGap, ())                                                     \
  METHOD(int, SetSubBodiesToMove, (ZavBody* rigidZone, bool together), rigidZone, together) \
  METHOD(int, G0MaxError, (ZavEdge* edge, double& error, bool before), edge, error, before) \
  METHOD(int, G1MaxError, (ZavEdge* edge, double& error, bool before), edge, error, before) \
  METHOD(int, GetOpenEdges, (ZavListPtrZavEdge& edges), edges)                              \
  METHOD(int, GetSharpEdges, (ZavListPtrZavEdge& edges), edges)                             \
  METHOD(ZavListPtrZavBody, GetNotKeptRigidZones, (ZavHoxJournalList* journal), journal)    \
  METHOD(ZavListPtrZavBody, GetRigidZonesWithSmoothCommonEdges, (ZavHoxJournalList* journal), journal)
// clang-format on
ZAV_INTERFACE(ZavIPRiloTopDeformationOpe, ZavIPRiloShapeModifyFaceOperator);
