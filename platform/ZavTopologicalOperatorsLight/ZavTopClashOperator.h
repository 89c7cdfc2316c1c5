#pragma once
#include "ZavBodyOperator.h"

// Tells whether two bodies meet, contact included. The result is what they have in common, in the highest dimension in
// which they meet; none when they lie apart. The journal leads from the cells of both bodies to their parts in the
// result and names nothing else.
class ZavTopClashOperator : public ZavBodyOperator {
 public:
  ZavTopClashOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* first, ZavBody* second)
      : ZavBodyOperator(factory, data), _First(first), _Second(second) {}
  bool IsClashing() const { return _Clashing; }

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_First, *_Second;
  bool _Clashing = false;
};

inline std::unique_ptr<ZavTopClashOperator> ZavCreateTopClashOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      ZavBody* first, ZavBody* second) {
  return ZavCreateBodyOperator<ZavTopClashOperator>(factory, data, first, second);
}
