#pragma once
#include "ZavIPJexVirtual.h"
#include "ZavListPtrTypes.h"

class ZavHoxJournalList;

// What a program that runs operators one after the other asks of each. The bodies that the result takes the place of
// come apart from those that stay; they have the cells of the inputs, and may know their features.
// clang-format off
#define ZavIPJexRunnerOperatorMethods(METHOD)  \
  METHOD(int, Run, ())                         \
  METHOD(ZavBody*, GetResult, ())              \
  METHOD(ZavHoxJournalList*, GetCMJournal, ()) \
  METHOD(void, GetInputBodies, (ZavListPtrZavBody& toCopy, ZavListPtrZavBody& notToCopy), toCopy, notToCopy)
// clang-format on
ZAV_INTERFACE(ZavIPJexRunnerOperator, ZavIPJexVirtual);
