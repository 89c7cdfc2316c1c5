#pragma once
#include "ZavTopHealPerf.h"

// Where the time of a ribbon order goes, for those who ask with "RFO_DbgPerf".
class ZavRfoPerfs {
 public:
  enum Step : int {
    MdlInit,
    Recog,
    CascChk,
    CascPpg,
    BariChk,
    BariPpg,
    RaidChk,
    RaidPpg,
    ChkRSCO,
    ChkStep,
    ChkPpln,
    ChkSRad,
    ChkTrtg,
    ChkNtch,
    CreateR,
    NbSteps
  };
  ZavTopHealPerf total, run, steps[NbSteps];

  void Print(ZavHoxOutput& output) const;
};
