#include "ZavCellMappingInBodies.h"

#include <algorithm>

#include "ZavDistanceBodyBody.h"
#include "ZavHoxnull.h"

// Inside the cell, so that cells beside it are farther away.
static std::vector<ZavMathPoint> SamplePoints(ZavCell& cell) {
  constexpr int Count = 5;
  std::vector<ZavMathPoint> points;
  if (const ZavEdge* edge = cell.GetAsEdge()) {
    const ZavCrvLimits limits = edge->GetLimits();
    for (int k = 1; k <= Count; ++k)
      points.push_back(edge->GetPointAt(limits.GetLow() + k * (limits.GetHigh() - limits.GetLow()) / (Count + 1)));
  } else if (const ZavFace* face = cell.GetAsFace()) {
    double u1, v1, u2, v2;
    face->GetSurLimits().GetExtremities(u1, v1, u2, v2);
    points.push_back(face->GetInnerPoint());
    for (int u = 1; u <= Count; ++u)
      for (int v = 1; v <= Count; ++v) {
        const ZavSurParam at{u1 + u * (u2 - u1) / (Count + 1), v1 + v * (v2 - v1) / (Count + 1)};
        if (face->Locate(at) == -1) points.push_back(face->GetSurface()->EvalPoint(at));
      }
  }
  return points;
}

int ZavCellMappingInBodies::RunOperator() {
  _Images.clear();
  if (!_From || !_To) return ZavHoxnull(), 0;
  _Cells.RemoveDuplicates();
  for (ZavCell* cell : _Cells) {
    if (!cell || !_From->Contains(cell)) continue;
    if (_To->Contains(cell)) {
      _Images[cell] = {cell};
      continue;
    }
    ZavListPtrZavCell candidates, there, nearest;
    _To->GetAllCells(cell->GetDimension(), candidates);
    for (const ZavMathPoint& point : SamplePoints(*cell)) {
      constexpr double Same = 0.0015;
      double distance = 0;
      ZavCell* found = ZavFindNearestCell(point, candidates, distance, Same);
      if (found) (distance <= Same ? there : nearest).AppendIfAbsent(found);
    }
    if (!there.IsEmpty() || !nearest.IsEmpty()) _Images[cell] = there.IsEmpty() ? nearest : there;
  }
  return 0;
}

void ZavCellMappingInBodies::GetMappingCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const {
  for (const ZavCell* cell : cells)
    if (const auto found = _Images.find(cell); found != _Images.end()) images.Append(found->second);
}
