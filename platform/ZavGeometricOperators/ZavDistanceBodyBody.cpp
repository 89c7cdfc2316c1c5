/*
 * Finds the nearest pair between two sets of cells by measuring each pair, and the cell nearest to
 * a point by measuring candidates in order of their box distance. Both pass over null cells and
 * cells that are no longer alive.
 */
#include "ZavDistanceBodyBody.h"

#include <BRepBuilderAPI_MakeVertex.hxx>
#include <Bnd_Box.hxx>
#include <Precision.hxx>
#include <TopoDS_Vertex.hxx>
#include <algorithm>
#include <vector>

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

int ZavDistanceBodyBody::Run() {
  _FirstCell = _SecondCell = nullptr;
  for (ZavCell* first : _First)
    for (ZavCell* second : _Second) {
      if (!first || !second || !first->IsAlive() || !second->IsAlive()) continue;
      const Nearest nearest = NearestPoints(ZavShapeOf(*first), ZavShapeOf(*second));
      // A later pair must be nearer by more than Precision::Confusion(), 1e-7, so rounding cannot
      // displace the first of equally near pairs.
      if (_FirstCell && nearest.distance >= _Distance - Precision::Confusion()) continue;
      _Distance = nearest.distance;
      _FirstCell = first, _SecondCell = second;
      _FirstPoint = FromKernel(nearest.onFirst), _SecondPoint = FromKernel(nearest.onSecond);
    }
  // After a 1 the cells are null, but distance and points keep their earlier values.
  return _FirstCell ? 0 : 1;
}

std::unique_ptr<ZavDistanceBodyBody> ZavHoxCreateDistanceBodyBodyOp(const ZavListPtrZavCell& first,
                                                                    const ZavListPtrZavCell& second) {
  return std::make_unique<ZavDistanceBodyBody>(first, second);
}

ZavCell* ZavFindNearestCell(const ZavMathPoint& point, const ZavListPtrZavCell& cells, double& distance,
                            double nearEnough) {
  const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(KernelPoint(point));
  Bnd_Box at;
  at.Add(KernelPoint(point));
  std::vector<std::pair<double, ZavCell*>> candidates;
  for (ZavCell* cell : cells) {
    if (!cell || !cell->IsAlive()) continue;
    // The box distance serves as a lower bound that is cheap to get; it is 0 for a point inside
    // the box.
    candidates.emplace_back(WideBoxOf(ZavShapeOf(*cell)).Distance(at), cell);
  }
  std::stable_sort(candidates.begin(), candidates.end(), [](auto& a, auto& b) { return a.first < b.first; });
  ZavCell* nearest = nullptr;
  distance = 0;
  for (const auto& [atLeast, cell] : candidates) {
    // Bounds rise from here on. With a cell found at 3, a next bound of 3.5 ends the search, as no
    // later cell can be nearer.
    if (nearest && (atLeast >= distance || distance <= nearEnough)) break;
    const double found = NearestPoints(vertex, ZavShapeOf(*cell)).distance;
    if (!nearest || found < distance - Precision::Confusion()) nearest = cell, distance = found;
  }
  return nearest;
}
