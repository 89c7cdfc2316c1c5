#pragma once
#include "ZavHoxVirtual.h"

// Which variants of the analyses one run uses: decided once, by the level of the configuration or by debug variables.
class ZavRibCtxt : public ZavHoxVirtual {
 public:
  explicit ZavRibCtxt(int dataLevel);

  int GetDataLevel() const { return _DataLevel; }
  bool GetBariPointMode() const { return _BariPointMode; }  // a ring around a boss may close in a single point
  bool GetMultiStifMode() const { return _MultiStifMode; }
  bool GetPairingMode() const { return _PairingMode; }  // recorded sides of walls count as one support
  bool GetCneStifMode() const { return _CneStifMode; }
  bool GetIncStifMode() const { return _IncStifMode; }    // the ring along a stiffener may be open
  int GetBossMode() const { return _BossMode; }           // 0 none, else the generation of the boss analysis
  bool GetBariSupports() const { return _BariSupports; }  // bosses may stand on cylinders, too
  bool GetCrossMode() const { return _CrossMode; }        // the ring along a stiffener goes on where two cross
  bool GetBossMarch() const { return _BossMarch; }        // doubtful lowest corners of a ring are told apart

 private:
  int _DataLevel;
  bool _BariPointMode, _MultiStifMode, _PairingMode, _CneStifMode, _IncStifMode;
  int _BossMode;
  bool _BariSupports, _CrossMode, _BossMarch;
};
