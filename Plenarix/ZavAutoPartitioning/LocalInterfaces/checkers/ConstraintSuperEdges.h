#pragma once
#include "ZavfynAPSweepableBody.h"

// The curves that a mesh of the volume has to follow: those where two of its sides meet, and the borders of what its
// neighbours share with it. They end where others meet them, and at the corners of a neighbour.
std::vector<ZavfynAPSuperEdge> ComputeConstraintSuperEdges(const ZavfynAPSweepableBody& body);

// The length of the shortest one, which is copied; infinite without any. Those made of ignored edges alone do not
// count.
double FindSmallestConstraintSuperEdge(const std::vector<ZavfynAPSuperEdge>& superEdges,
                                       const ZavEdgeHashTable& ignored, ZavfynAPSuperEdge& smallest);
