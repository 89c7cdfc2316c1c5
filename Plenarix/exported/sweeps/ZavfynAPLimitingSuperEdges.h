#pragma once
#include <vector>

#include "ZavfynAPSuperEdge.h"

class ZavfynSweepableElementSide;
class ZavSoftwareConfiguration;

// One wall of a sweep with its borders: those at both ends, and those that run from end to end. Ratios are shorter over
// longer, and 1 where there are not two to compare.
struct ZavfynAPLimitingSuperEdges {
  ZavListPtrZavFace ribbonSide;
  std::vector<ZavfynAPSuperEdge> first, second;  // at the start and at the target
  std::vector<ZavfynAPSuperEdge> crossing;
  double limitingRatio = 1, crossingRatio = 1;
  double maxAngleDivergence = 0;  // of its corners, from a right angle
  double grade = 1;

  void AppendFirstLimitingSuperEdge(const ZavListPtrZavEdge& edges) { first.emplace_back(edges); }
  void AppendSecondLimitingSuperEdge(const ZavListPtrZavEdge& edges) { second.emplace_back(edges); }
  void AppendCrossingSuperEdge(const ZavListPtrZavEdge& edges) { crossing.emplace_back(edges); }
  int GetNbFirstLimitingSuperEdges() const { return static_cast<int>(first.size()); }
  int GetNbSecondLimitingSuperEdges() const { return static_cast<int>(second.size()); }
  int GetNbCrossingSuperEdges() const { return static_cast<int>(crossing.size()); }
  // From 1; null when there is none.
  const ZavfynAPSuperEdge* GetFirstLimitingSuperEdge(int i) const { return Find(first, i); }
  const ZavfynAPSuperEdge* GetSecondLimitingSuperEdge(int i) const { return Find(second, i); }
  const ZavfynAPSuperEdge* GetCrossingSuperEdge(int i) const { return Find(crossing, i); }
  // Lengths need no configuration; without that super-edge 0.
  double GetFirstLimitingLength(const ZavSoftwareConfiguration* = nullptr) const { return GetLength(first); }
  double GetSecondLimitingLength(const ZavSoftwareConfiguration* = nullptr) const { return GetLength(second); }
  double GetCrossingSuperEdgeLength(const ZavSoftwareConfiguration*, int i) const {
    const ZavfynAPSuperEdge* superEdge = GetCrossingSuperEdge(i);
    return superEdge ? superEdge->GetLength() : 0;
  }
  void SetLimitingRatio(double ratio) { limitingRatio = ratio; }
  void SetCrossingRatio(double ratio) { crossingRatio = ratio; }
  void SetMaxAngleDivergence(double angle) { maxAngleDivergence = angle; }
  void SetGrade(double value) { grade = value; }
  void SetRibbonSide(const ZavfynSweepableElementSide* side);  // its faces; none for null

  static double GetLength(const std::vector<ZavfynAPSuperEdge>& superEdges);
  ZavListPtrZavEdge GetLimitingEdgesAtVertex(const ZavVertex* vertex) const;  // those that end there
  ZavListPtrZavVertex GetCrossingExtremities() const;

  void Exchange(ZavOperatorRecord& record);

 private:
  static const ZavfynAPSuperEdge* Find(const std::vector<ZavfynAPSuperEdge>& superEdges, int i) {
    return i < 1 || i > static_cast<int>(superEdges.size()) ? nullptr : &superEdges[i - 1];
  }
};
