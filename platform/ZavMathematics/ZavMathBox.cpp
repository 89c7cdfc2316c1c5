/*
 * Grows, resizes and tests a box through its lowest and highest corner. An empty box has low at
 * plus and high at minus infinity, so the first point added sets both limits without a special
 * case.
 */
#include "ZavMathBox.h"

#include <algorithm>

void ZavMathBox::AddInside(const ZavMathPoint& point) {
  _Low.SetCoord(std::min(_Low.GetX(), point.GetX()), std::min(_Low.GetY(), point.GetY()),
                std::min(_Low.GetZ(), point.GetZ()));
  _High.SetCoord(std::max(_High.GetX(), point.GetX()), std::max(_High.GetY(), point.GetY()),
                 std::max(_High.GetZ(), point.GetZ()));
}

void ZavMathBox::AddInside(const ZavMathBox& box) {
  if (box.IsEmpty()) return;
  const ZavMathPoint low = box._Low, high = box._High;  // may be this box
  AddInside(low);
  AddInside(high);
}

void ZavMathBox::SetToUnion(const ZavMathBox& a, const ZavMathBox& b) {
  // The union grows in a local copy, so that either argument may be this box itself.
  ZavMathBox both = a;
  both.AddInside(b);
  *this = both;
}

void ZavMathBox::Inflate(double distance) {
  if (IsEmpty()) return;
  const ZavMathVector by(distance, distance, distance);
  _Low -= by;
  _High += by;
  // Each axis needs its own test, as IsEmpty looks at x alone: 4 x 1 x 4 inflated by -0.6 ends
  // inside out in y only.
  for (int i = 0; i < 3; ++i)
    if (_Low[i] > _High[i]) return SetEmpty();
}

void ZavMathBox::LocalScale(double factor) {
  // An empty box gives zeros as centre and extents and would turn into a point at the origin.
  if (IsEmpty()) return;
  const ZavMathPoint centre = GetBoxCenter();
  const ZavMathVector half = GetExtents() * (std::abs(factor) / 2);
  _Low = centre - half;
  _High = centre + half;
}

void ZavMathBox::GetCorners(ZavListValZavMathPoint& corners) const {
  if (IsEmpty()) return;
  // The bits of i choose high or low for x, y and z: corner 5 is high, low, high.
  for (int i = 0; i < 8; ++i)
    corners.Append({(i & 1 ? _High : _Low).GetX(), (i & 2 ? _High : _Low).GetY(), (i & 4 ? _High : _Low).GetZ()});
}

bool ZavMathBox::IsContaining(const ZavMathPoint& point) const {
  for (int i = 0; i < 3; ++i)
    if (point[i] < _Low[i] || point[i] > _High[i]) return false;
  return true;
}

bool ZavMathBox::IsContaining(const ZavMathBox& box) const {
  return box.IsEmpty() || (IsContaining(box._Low) && IsContaining(box._High));
}

bool ZavMathBox::IsIntersecting(const ZavMathBox& box) const {
  for (int i = 0; i < 3; ++i)
    if (box._High[i] < _Low[i] || box._Low[i] > _High[i]) return false;
  return !IsEmpty() && !box.IsEmpty();
}
