/*
 * Cuts solids for sweep meshing, and lets a run be written to a stream and later compared with a
 * recorded one. ValidateOutput answers with a bool and uses level 3 when none is given, while
 * DumpOutput answers nothing and needs its level spelled out.
 */
#pragma once
#include "ZavIPJexPersistentOperator.h"

// Passed by reference throughout the table, so the stream stays the caller's and its full
// definition is not needed here.
class ZavMathStream;

// Cuts solids into volumes that can be meshed by sweeping; see ZavfynAutoPartitioningOpe.h.
// clang-format off
#define ZavIPJexfynAutoPartitioningOpeMethods(METHOD)                                                           \
  METHOD(void, SetOnePartitionMode, ())                                                                         \
  METHOD(void, WriteOutput, (ZavMathStream& stream), stream)                                                    \
  METHOD(bool, ReadReferenceOutput, (ZavMathStream& stream), stream)                                            \
  METHOD(void, DumpOutput, (ZavMathStream& recorded, ZavHoxOutput& output, int level), recorded, output, level) \
  METHOD(bool, ValidateOutput, (ZavMathStream& recorded, ZavHoxOutput& output, int level = 3), recorded,        \
         output, level)
// clang-format on
ZAV_INTERFACE(ZavIPJexfynAutoPartitioningOpe, ZavIPJexPersistentOperator);
