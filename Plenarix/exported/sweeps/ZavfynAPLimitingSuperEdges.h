#pragma once
#include <vector>

#include "ZavfynAPSuperEdge.h"

// One wall of a sweep with its borders: those at both ends, and those that run from end to end. Ratios are shorter over
// longer, and 1 where there are not two to compare.
struct ZavfynAPLimitingSuperEdges {
  ZavListPtrZavFace ribbonSide;
  std::vector<ZavfynAPSuperEdge> first, second;  // at the start and at the target
  std::vector<ZavfynAPSuperEdge> crossing;
  double limitingRatio = 1, crossingRatio = 1;
  double maxAngleDivergence = 0;  // of its corners, from a right angle
  double grade = 1;

  static double GetLength(const std::vector<ZavfynAPSuperEdge>& superEdges);
  ZavListPtrZavEdge GetLimitingEdgesAtVertex(const ZavVertex* vertex) const;  // those that end there
  ZavListPtrZavVertex GetCrossingExtremities() const;

  void Exchange(ZavOperatorRecord& record);
};
