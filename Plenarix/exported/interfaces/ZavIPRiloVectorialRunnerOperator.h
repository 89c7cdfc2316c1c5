#pragma once
#include "ZavIPJexVirtual.h"
#include "ZavListPtrTypes.h"

class ZavHoxJournalList;

// The same for those that work on several bodies, and what they made of each.
// clang-format off
#define ZavIPRiloVectorialRunnerOperatorMethods(METHOD)                       \
  METHOD(bool, IsInMultiBodiesContext, () const)                              \
  METHOD(void, SetBodiesInSession, (const ZavListPtrZavBody& bodies), bodies) \
  METHOD(void, GetBodyResults, (ZavListPtrZavBody& bodies), bodies)           \
  METHOD(void, GetBodyInputs, (ZavListPtrZavBody& bodies), bodies)            \
  METHOD(ZavHoxJournalList*, GetBodyJournal, ())
// clang-format on
ZAV_INTERFACE(ZavIPRiloVectorialRunnerOperator, ZavIPJexVirtual);
