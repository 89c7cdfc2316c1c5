#pragma once
#include "HRESULT.h"
#include "ZavListVal.h"
#include "ZavMathAxis.h"

// A box in any direction around a set of points. Small, though not always the smallest; around a flat set it is flat.
class ZavMathOBB {
 public:
  HRESULT DefineElements(const ZavListValZavMathPoint& points);  // E_INVALIDARG, and nothing changed, without points

  const ZavMathPoint& GetCenter() const { return _Axes.GetOrigin(); }
  const ZavMathAxis& GetAxes() const { return _Axes; }  // through the centre; the longest side first
  const ZavMathVector& GetHalfLengths() const { return _HalfLengths; }
  double Volume() const { return 8 * _HalfLengths[0] * _HalfLengths[1] * _HalfLengths[2]; }
  void GetCorners(ZavListValZavMathPoint& corners) const;  // appends eight

 private:
  ZavMathAxis _Axes;
  ZavMathVector _HalfLengths;
};

using ZavMathOBBBase = ZavMathOBB;
