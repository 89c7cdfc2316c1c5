#include "ZavMathAxis.h"

ZavMathAxis::ZavMathAxis(const ZavMathPoint& origin, const ZavMathVector& axis) : _Origin(origin), _Third(axis) {
  // The main direction farthest from the axis, the first of equals; the bias keeps rounding from choosing.
  int best = 0;
  for (int i = 1; i < 3; ++i)
    if (std::abs(_Third[i]) < std::abs(_Third[best]) - 1e-6) best = i;
  const ZavMathVector main(best == 0, best == 1, best == 2);
  _First = main - _Third * main.Dot(_Third);
  _Second = _Third.Cross(_First);
}

HRESULT ZavMathAxis::Set(const ZavMathPoint& origin, const ZavMathVector& first, const ZavMathVector& second,
                         const ZavMathVector& third) {
  const ZavMathAxis axis(origin, first, second, third);
  if (std::abs(axis._First.Cross(axis._Second).Dot(axis._Third)) < 1e-9) return E_INVALIDARG;
  *this = axis;
  return S_OK;
}
