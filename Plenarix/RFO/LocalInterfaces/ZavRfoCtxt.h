#pragma once
#include "ZavHoxVirtual.h"

// Which variants of the analyses one run uses: decided once, by the level of the configuration or by debug variables.
class ZavRfoCtxt : public ZavHoxVirtual {
 public:
  explicit ZavRfoCtxt(int dataLevel);

  int GetDataLevel() const { return _DataLevel; }
  bool GetMultiStifMode() const { return _MultiStifMode; }
  bool GetPairingMode() const { return _PairingMode; }  // recorded sides of walls count as one support
  bool GetCneStifMode() const { return _CneStifMode; }
  int GetBossMode() const { return _BossMode; }  // 0 none, else the generation of the boss analysis

 private:
  int _DataLevel;
  bool _MultiStifMode, _PairingMode, _CneStifMode;
  int _BossMode;
};
