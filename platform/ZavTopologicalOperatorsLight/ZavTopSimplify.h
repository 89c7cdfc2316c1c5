#pragma once
#include "ZavBodyOperator.h"

// Merges neighbouring faces on one surface and edges on one curve. No result when there is nothing to merge.
class ZavTopSimplify : public ZavBodyOperator {
 public:
  ZavTopSimplify(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void SetTolerance(double distance) {
    _Tolerance = distance;
  }  // up to which two surfaces count as one; 1e-5 unless set
  // Only these edges between faces and vertices between edges go. All that can unless set.
  void SetCellsToMergeAcross(const ZavListPtrZavCell& cells) { _MergeAcross = cells; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavListPtrZavCell _MergeAcross;
  double _Tolerance = 1e-5;
};

inline std::unique_ptr<ZavTopSimplify> ZavCreateTopSimplify(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopSimplify>(factory, data, body);
}
