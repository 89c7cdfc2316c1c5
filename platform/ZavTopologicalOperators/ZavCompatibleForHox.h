#pragma once
#include "ZavBodyOperator.h"

// Cuts two bodies by each other and keeps all pieces in one body; where they meet they share cells. A skin cuts a
// volume into volumes; what lies outside the volume is left out, unless all is to be kept.
class ZavCompatibleForHox : public ZavBodyOperator {
 public:
  ZavCompatibleForHox(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* first, ZavBody* second)
      : ZavBodyOperator(factory, data), _First(first), _Second(second) {}
  void KeepAll() { _KeepsAll = true; }
  void SetFittingSkin() { _IsFitting = true; }        // it lies inside of the volume and ends on its faces: cuts sooner
  void Append(ZavBody* like) { _More.Append(like); }  // of the same kind as the first two, cut together with them

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_First, *_Second;
  ZavListPtrZavBody _More;
  bool _KeepsAll = false, _IsFitting = false;
};

inline std::unique_ptr<ZavCompatibleForHox> ZavCreateCompatibleForHox(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      ZavBody* first, ZavBody* second) {
  return ZavCreateBodyOperator<ZavCompatibleForHox>(factory, data, first, second);
}
