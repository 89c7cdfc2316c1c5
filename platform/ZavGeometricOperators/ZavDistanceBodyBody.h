#pragma once
#include <memory>

#include "ZavBody.h"

// The smallest distance between two sets of cells, and which cells and points are nearest. Of equally near cells the
// first one counts.
class ZavDistanceBodyBody {
 public:
  ZavDistanceBodyBody(const ZavListPtrZavCell& first, const ZavListPtrZavCell& second)
      : _First(first), _Second(second) {}

  int Run();  // 0 on success, 1 when a set is empty
  double GetDistance() const { return _Distance; }
  void GetCells(ZavCell*& first, ZavCell*& second) const { first = _FirstCell, second = _SecondCell; }
  void GetPoints(ZavMathPoint& first, ZavMathPoint& second) const { first = _FirstPoint, second = _SecondPoint; }

 private:
  ZavListPtrZavCell _First, _Second;
  double _Distance = 0;
  ZavCell *_FirstCell = nullptr, *_SecondCell = nullptr;
  ZavMathPoint _FirstPoint, _SecondPoint;
};

std::unique_ptr<ZavDistanceBodyBody> ZavHoxCreateDistanceBodyBodyOp(const ZavListPtrZavCell& first,
                                                                    const ZavListPtrZavCell& second);

// The cell nearest to a point, or one that is near enough. Null when there is none.
ZavCell* ZavFindNearestCell(const ZavMathPoint& point, const ZavListPtrZavCell& cells, double& distance,
                            double nearEnough = 0);
