#pragma once
// What recognisers work on: the faces that need a meaning, with as much around them as tells what they are.

#include "FaceGraph.h"
#include "ZavCellManifoldsManager.h"

struct ZavCellManifoldsManager::Kernel {
  FaceGraph graph;
};

// The faces as the body's material uses them, for questions about a part of it.
FaceGraph ZavGraphOf(const ZavBody& body, const ZavListPtrZavFace& faces);

// Whether all faces lean by the angle against a direction in which a mould opens; see LeanOf.
bool ZavLeanBy(const ZavBody& body, const ZavListPtrZavFace& faces, const ZavMathDirection& pulling, double angle);
