#pragma once
// The one way in which operators reach the algorithms of the kernel folder.

#include <functional>

#include "ResultKernel.h"
#include "ZavBodyKernel.h"
#include "ZavTopOpInError.h"

class ZavTopOperator;

// Runs an algorithm: its shape becomes a body of the operator's factory, its history goes into the operator's journal.
// Null when nothing is left. A refusal is thrown as an error with this key, the cause as its parameter, and the cells
// to show.
ZavBody* ZavRunAlgorithm(const ZavTopOperator& op, const ZavListPtrZavBody& inputs, const char* name,
                         const char* errorKey, const std::function<KernelResult()>& algorithm);

// The refusal alone, for algorithms that give more than one shape.
ZavTopOpInError ZavErrorOf(const KernelFailure& failure, ZavGeoFactory* factory, const char* errorKey);

// Refuse cells that are not on the body that is worked on.
void ZavCheckCells(const ZavBody& body, const ZavListPtrZavCell& cells);
std::vector<TopoDS_Face> ZavFacesOf(const ZavBody& body, const ZavListPtrZavFace& faces);
