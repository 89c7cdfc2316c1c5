/*
 * Fits a small box in a free direction around points. It starts from the main directions of their
 * scatter, then turns the box about one axis at a time as long as the volume shrinks. Each turn
 * looks at the points along the fixed axis, takes their flat hull and tries the rectangle on every
 * side of it. The best axes are at last sorted by length and stored with the centre and half
 * lengths.
 */
#include "ZavMathOBB.h"

#include <algorithm>
#include <array>

#include "ZavMath3x3Matrix.h"
#include "ZavMathPoint2D.h"

namespace {

using Axes = std::array<ZavMathVector, 3>;

// The list counts from 1, and its first point starts the range, so there must be at least one.
void GetRange(const ZavListValZavMathPoint& points, const ZavMathVector& along, double& low, double& high) {
  low = high = (points[1] - ZavMathPoint()).Dot(along);
  for (const ZavMathPoint& point : points) {
    const double at = (point - ZavMathPoint()).Dot(along);
    low = std::min(low, at), high = std::max(high, at);
  }
}

double GetVolume(const ZavListValZavMathPoint& points, const Axes& axes) {
  double volume = 1;
  for (const ZavMathVector& axis : axes) {
    double low, high;
    GetRange(points, axis, low, high);
    volume *= high - low + 1e-9;  // flat boxes still differ in their other sides
  }
  return volume;
}

// Main directions of the points' scatter.
Axes GetScatter(const ZavListValZavMathPoint& points) {
  ZavMathVector sum;
  for (const ZavMathPoint& point : points) sum += point - ZavMathPoint();
  // The scatter is taken about the mean, so that the place of the points does not affect the
  // directions. The sums stay undivided, as a common factor does not change eigenvectors.
  const ZavMathPoint centre = ZavMathPoint() + sum / points.Size();
  ZavMath3x3Matrix scatter({0, 0, 0}, {0, 0, 0}, {0, 0, 0});
  for (const ZavMathPoint& point : points)
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column)
        scatter(row, column) += (point - centre)[row] * (point - centre)[column];
  ZavMathVector vectors[3];
  int flags[3];
  scatter.EigenVectors(vectors, flags);
  return {vectors[0], vectors[1], vectors[2]};
}

// Walks the sorted points once each way and drops the last corner while the path does not turn
// left there, which also removes points within a straight side. The hull comes out
// counterclockwise. A single point gives an empty hull.
std::vector<ZavMathPoint2D> GetHull(std::vector<ZavMathPoint2D> points) {
  std::sort(points.begin(), points.end(), [](const ZavMathPoint2D& a, const ZavMathPoint2D& b) {
    return std::pair(a.GetX(), a.GetY()) < std::pair(b.GetX(), b.GetY());
  });
  std::vector<ZavMathPoint2D> hull;
  for (int side = 0; side < 2; ++side) {  // below, then above
    const std::size_t start = hull.size();
    for (const ZavMathPoint2D& point : points) {
      // The bound start + 2 keeps the second walk from removing corners of the first. With (0, 0),
      // (1, 1) and then (2, 0) the cross product is -2, so (1, 1) goes.
      while (hull.size() >= start + 2 && (hull.back() - hull[hull.size() - 2]).Cross(point - hull.back()) <= 0)
        hull.pop_back();
      hull.push_back(point);
    }
    hull.pop_back();  // starts the other side
    std::reverse(points.begin(), points.end());
  }
  return hull;
}

// Turns the box about one of its axes until a side lies along the hull of the points as seen from there: the smallest
// rectangle always does.
Axes TurnAbout(const ZavListValZavMathPoint& points, const Axes& axes, int fixed) {
  const ZavMathVector &x = axes[(fixed + 1) % 3], &y = axes[(fixed + 2) % 3];
  std::vector<ZavMathPoint2D> seen;
  for (const ZavMathPoint& point : points)
    seen.emplace_back((point - ZavMathPoint()).Dot(x), (point - ZavMathPoint()).Dot(y));
  const std::vector<ZavMathPoint2D> hull = GetHull(std::move(seen));

  // A copy, because x and y still refer to the old axes while better ones are written here; it is
  // returned unchanged if no side is usable.
  Axes best = axes;
  double smallest = -1;
  for (std::size_t i = 0; i < hull.size(); ++i) {
    const ZavMathVector2D side = hull[(i + 1) % hull.size()] - hull[i];
    // Equal points can leave a side without length, which has no direction.
    if (side.Norm() < 1e-9) continue;
    const ZavMathVector2D along = side * (1 / side.Norm()), across(-along.GetY(), along.GetX());
    double low = 0, high = 0, height = 0;
    for (const ZavMathPoint2D& point : hull) {
      const ZavMathVector2D from = point - hull[i];
      low = std::min(low, from.Dot(along)), high = std::max(high, from.Dot(along));
      // The hull lies to the left of each of its sides, so the height is measured from 0 on that
      // side alone.
      height = std::max(height, from.Dot(across));
    }
    const double area = (high - low) * height;
    // The margin lets the earlier side win among equal areas, instead of leaving the choice to
    // rounding.
    if (smallest >= 0 && area >= smallest * (1 - 1e-9)) continue;
    smallest = area;
    best[(fixed + 1) % 3] = x * along.GetX() + y * along.GetY();
    best[(fixed + 2) % 3] = x * across.GetX() + y * across.GetY();
  }
  return best;
}

}  // namespace

HRESULT ZavMathOBB::DefineElements(const ZavListValZavMathPoint& points) {
  if (points.Size() == 0) return E_INVALIDARG;

  Axes axes = GetScatter(points);
  double volume = GetVolume(points, axes);
  constexpr int MostRounds = 10;
  for (int round = 0; round < MostRounds; ++round) {
    const double before = volume;
    for (int fixed = 0; fixed < 3; ++fixed) {
      const Axes turned = TurnAbout(points, axes, fixed);
      const double found = GetVolume(points, turned);
      // Only a smaller volume is accepted, so a turn can never make the box worse.
      if (found < volume) axes = turned, volume = found;
    }
    // Ends when a whole round over the three axes gains less than a millionth of the volume.
    if (volume > before * (1 - 1e-6)) break;
  }

  struct Side {
    ZavMathVector axis;
    double middle, half;
  };
  std::vector<Side> sides;
  for (const ZavMathVector& axis : axes) {
    double low, high;
    GetRange(points, axis, low, high);
    sides.push_back({axis, (low + high) / 2, (high - low) / 2});
  }
  std::stable_sort(sides.begin(), sides.end(), [](const Side& a, const Side& b) { return a.half > b.half + 1e-9; });
  const ZavMathVector centre =
      sides[0].axis * sides[0].middle + sides[1].axis * sides[1].middle + sides[2].axis * sides[2].middle;
  // Sorting may have left the axes left-handed, so the third is made anew from the first two. It
  // may point the other way, which changes nothing for a box symmetric about its centre.
  _Axes = ZavMathAxis(ZavMathPoint() + centre, sides[0].axis, sides[1].axis, sides[0].axis.Cross(sides[1].axis));
  _HalfLengths.SetCoord(sides[0].half, sides[1].half, sides[2].half);
  return S_OK;
}

void ZavMathOBB::GetCorners(ZavListValZavMathPoint& corners) const {
  for (int i = 0; i < 8; ++i)
    corners.Append(GetCenter() + _Axes.GetFirstDirection() * (i & 1 ? _HalfLengths[0] : -_HalfLengths[0]) +
                   _Axes.GetSecondDirection() * (i & 2 ? _HalfLengths[1] : -_HalfLengths[1]) +
                   _Axes.GetThirdDirection() * (i & 4 ? _HalfLengths[2] : -_HalfLengths[2]));
}
