#pragma once
#include <optional>

#include "ZavRmbLists.h"
#include "ZavTopRibEdg.h"

// An edge of the solid: how well its faces meet there, and the edge that it becomes.
class ZavTopRmbEdg : public ZavTopRibEdg {
 public:
  using ZavTopRibEdg::ZavTopRibEdg;

  bool IsSmooth() const { return HasSharpnessKind2(); }  // also a free border
  ZavTopRmbFac* GetFace(int i) const;                    // 1 or 2
  ZavTopRmbFac* GetOtherFace(const ZavTopRibFac* face) const;
  bool IsNonManifold() const;  // more than two faces meet

  // How far apart its two faces lie at most.
  double GetMaxGap();
  // The least and the greatest angle between its faces, in radians, negative where they are concave; 0 on a free
  // border.
  double GetMinAngle() { return GetAngles().first; }
  double GetMaxAngle() { return GetAngles().second; }

  bool IsMicro() const { return _Micro; }
  void MarkMicro() { _Micro = true; }
  // What it is to a strip of fillet faces.
  enum FltMark { NoMark = 0, BetweenSurfaces = 1, AlongSupport = 2 };
  FltMark GetFltMark() const { return _FltMark; }
  void SetFltMark(FltMark mark);                           // once
  ZavSpcRmbEdg* GetTargetEdge() const { return _Target; }  // null between pieces of one face
  void SetTargetEdge(ZavSpcRmbEdg* target);                // once

 private:
  const std::pair<double, double>& GetAngles();

  bool _Micro = false;
  FltMark _FltMark = NoMark;
  ZavSpcRmbEdg* _Target = nullptr;
  std::optional<double> _MaxGap;
  std::optional<std::pair<double, double>> _Angles;
};
