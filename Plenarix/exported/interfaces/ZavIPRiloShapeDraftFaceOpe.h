/*
 * Tilts faces about a neutral element, either with settings for the whole operator or domain by
 * domain. SetAngle, SetPullDir and the neutral setters each give one value, while
 * AppendInputDomain carries faces, direction, angle and neutral element together. Its three forms
 * differ only in the type of the neutral argument: a plane, edges or faces. A draft of 3 degrees
 * is passed as about 0.0524; a plain 3 compiles as well, but means roughly 172 degrees.
 */
#pragma once
#include "ZavIPRiloShapeModifyFaceOperator.h"

// IsRecordable returns a pointer to this type rather than a bool, and needs two short variables
// from the caller to write to.
class ZavExtHoxReplay;
// Taken by const reference, so a call cannot pass null for a direction.
class ZavMathDirection;
// A neutral plane is likewise a reference. The option after it is an unsigned char, so a larger
// int is cut down without an error: 257 arrives as 1.
class ZavMathPlane;

// Leans faces for a mould; see ZavRiloShapeDraftFaceOpe.h. Angles are radians.
// clang-format off
#define ZavIPRiloShapeDraftFaceOpeMethods(METHOD)                                                         \
  METHOD(void, SetAngle, (double angle), angle)                                                           \
  METHOD(void, SetPullDir, (const ZavMathDirection& direction), direction)                                \
  METHOD(void, SetNeutral, (const ZavMathPlane& plane), plane)                                            \
  METHOD(void, SetNeutral, (const ZavListPtrZavFace& faces), faces)                                       \
  METHOD(void, SetNeutralWire, (const ZavListPtrZavEdge& edges), edges)                                   \
  METHOD(void, AppendInputDomain,                                                                         \
         (const ZavListPtrZavFace& faces, const ZavMathDirection& direction, double angle,                \
          const ZavMathPlane& neutralPlane, unsigned char option),                                        \
         faces, direction, angle, neutralPlane, option)                                                   \
  METHOD(void, AppendInputDomain,                                                                         \
         (const ZavListPtrZavFace& faces, const ZavMathDirection& direction, double angle,                \
          const ZavListPtrZavEdge& neutralWire, unsigned char option),                                    \
         faces, direction, angle, neutralWire, option)                                                    \
  METHOD(void, AppendInputDomain,                                                                         \
         (const ZavListPtrZavFace& faces, const ZavMathDirection& direction, double angle,                \
          const ZavListPtrZavFace& neutralFaces, unsigned char option),                                   \
         faces, direction, angle, neutralFaces, option)                                                   \
  METHOD(void, SetSingleInputDomain, (const ZavMathDirection& direction, double angle), direction, angle) \
  METHOD(void, SetInitialFacePropag, (unsigned char propagate), propagate)                                \
  METHOD(void, AddLimiting, (ZavBody* body, short kind, unsigned char option), body, kind, option)        \
  METHOD(ZavExtHoxReplay*, IsRecordable, (short& first, short& second), first, second)
// clang-format on
ZAV_INTERFACE(ZavIPRiloShapeDraftFaceOpe, ZavIPRiloShapeModifyFaceOperator);
