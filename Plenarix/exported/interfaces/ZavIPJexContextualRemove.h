/*
 * Lets a caller drive the removal through an interface object: limits go in as pairs of lower and
 * upper value, then the run is made, and the body, the followers and the faces are read back.
 * Lists are filled through references that the caller passes in. Drafts have lists of faces but no
 * interval here. The table repeats the argument names after the parameters, because a macro cannot
 * pick them out of a parameter list.
 */
#pragma once
#include <vector>

#include "ZavIPJexTopOperator.h"

// Only pointers to it are listed here, so the name is enough. A follower from this list is what
// CreateContextualRedoOpe of the builder takes.
class ZavIPJexContextualFeatureFollower;

// Takes fillets and chamfers of some sizes off a plain body; see ZavContextualRemoveOpe.h.
// clang-format off
#define ZavIPJexContextualRemoveMethods(METHOD)                                                             \
  METHOD(void, SetFilletRadiusInterval, (double min, double max), min, max)                                 \
  METHOD(void, SetChamferChordLengthInterval, (double min, double max), min, max)                           \
  METHOD(ZavBody*, GetBodyWithoutContextuals, ())                                                           \
  METHOD(void, GetContextualFeatureFollowers, (std::vector<ZavIPJexContextualFeatureFollower*>& followers), \
         followers)                                                                                         \
  METHOD(void, GetRemovedFilletFaces, (ZavListPtrZavFace& faces) const, faces)                              \
  METHOD(void, GetRemovedChamferFaces, (ZavListPtrZavFace& faces) const, faces)                             \
  METHOD(void, GetRemovedDraftFaces, (ZavListPtrZavFace& faces) const, faces)                               \
  METHOD(void, GetUnRemovedFilletFaces, (ZavListPtrZavFace& faces) const, faces)                            \
  METHOD(void, GetUnRemovedChamferFaces, (ZavListPtrZavFace& faces) const, faces)                           \
  METHOD(void, GetUnRemovedDraftFaces, (ZavListPtrZavFace& faces) const, faces)
// clang-format on
ZAV_INTERFACE(ZavIPJexContextualRemove, ZavIPJexTopOperator);
