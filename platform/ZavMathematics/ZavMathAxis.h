#pragma once
#include "HRESULT.h"
#include "ZavMathDirection.h"
#include "ZavMathPoint.h"

// An axis system: an origin and three directions. The third one is "the axis" of whatever turns around it.
class ZavMathAxis {
 public:
  ZavMathAxis() : ZavMathAxis(ZavMathPoint()) {}
  // Along the main axes.
  explicit ZavMathAxis(const ZavMathPoint& origin) : ZavMathAxis(origin, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}) {}
  // Around an axis; the other two directions depend on it alone, so that results repeat.
  ZavMathAxis(const ZavMathPoint& origin, const ZavMathVector& axis);
  ZavMathAxis(const ZavMathPoint& origin, const ZavMathVector& first, const ZavMathVector& second,
              const ZavMathVector& third)
      : _Origin(origin), _First(first), _Second(second), _Third(third) {}

  const ZavMathPoint& GetOrigin() const { return _Origin; }
  const ZavMathDirection& GetFirstDirection() const { return _First; }
  const ZavMathDirection& GetSecondDirection() const { return _Second; }
  const ZavMathDirection& GetThirdDirection() const { return _Third; }
  HRESULT GetOrigin(ZavMathPoint& origin) const { return origin = _Origin, S_OK; }
  HRESULT GetDirections(ZavMathVector& first, ZavMathVector& second, ZavMathVector& third) const {
    return first = _First, second = _Second, third = _Third, S_OK;
  }
  // E_INVALIDARG, and nothing changed, for directions in one plane.
  HRESULT Set(const ZavMathPoint& origin, const ZavMathVector& first, const ZavMathVector& second,
              const ZavMathVector& third);
  void SetOrigin(const ZavMathPoint& origin) { _Origin = origin; }
  bool IsDirect() const { return _First.Cross(_Second).Dot(_Third) > 0; }  // right-handed

 private:
  ZavMathPoint _Origin;
  ZavMathDirection _First, _Second, _Third;
};
