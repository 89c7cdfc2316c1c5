#pragma once
#include "ZavBodyOperator.h"

enum class ZavHybSelectionMode { FirstSide = 1, SecondSide = 4, Outside = 5 };

// Cuts a skin with another skin, or along wires that lie on it, and keeps one side. The first side is the one that the
// cutting skin's normals point to; closed wires have what they surround on their second side. No result when that side
// is empty.
class ZavTopSplitShell : public ZavBodyOperator {
 public:
  ZavTopSplitShell(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin, ZavBody* cutter,
                   ZavHybSelectionMode mode)
      : ZavBodyOperator(factory, data), _Skin(skin), _Cutter(cutter), _Mode(mode) {}
  int GetNbDroppedFaces() const { return _NbDropped; }  // on the other side, after a run

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Skin, *_Cutter;
  ZavHybSelectionMode _Mode;
  int _NbDropped = 0;
};

inline std::unique_ptr<ZavTopSplitShell> ZavCreateTopSplitShell(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* skin, ZavBody* cutter,
                                                                ZavHybSelectionMode mode) {
  return ZavCreateBodyOperator<ZavTopSplitShell>(factory, data, skin, cutter, mode);
}
