/*
 * Samples a deformation on a box-shaped grid and afterwards answers from the samples by polynomial
 * interpolation, so that it can be stored without the deformation itself. Create fills the
 * corners, count and images, trying finer grids until the result agrees with the real map at
 * points on the body's faces; Exchange passes the same fields through a record. Map needs one of
 * the two to have run first and relies on the order in which Create lays down the images.
 */
#include "ZavRecordedTopoMap.h"

#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "DeformKernel.h"
#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"
#include "ZavOperatorRecord.h"

// Grid lines lie closer to each other towards the borders, which keeps the polynomial between them calm.
static double LineAt(int i, int count) {
  // Runs from -1 to 1: 5 lines lie at -1, -0.707, 0, 0.707 and 1. A count of 1 would divide by
  // zero.
  return -std::cos(std::numbers::pi * i / (count - 1));
}

// What each grid line has to say about a place from -1 to 1.
static std::vector<double> SharesAt(double place, int count) {
  std::vector<double> shares(count);
  double sum = 0;
  for (int i = 0; i < count; ++i) {
    const double away = place - LineAt(i, count);
    // Right on a line the division below would blow up, so that line alone gets the whole share.
    if (std::abs(away) < 1e-14) {
      std::fill(shares.begin(), shares.end(), 0.);
      return shares[i] = 1, shares;
    }
    // Barycentric weights: the signs alternate and both ends count half. For 3 lines and place 0.5
    // the raw shares are 0.333, -2 and -1; divided by their sum of -2.667 they become -0.125, 0.75
    // and 0.375.
    shares[i] = (i % 2 ? -1 : 1) * (i == 0 || i == count - 1 ? 0.5 : 1) / away;
    sum += shares[i];
  }
  for (double& share : shares) share /= sum;
  return shares;
}

ZavMathPoint ZavRecordedTopoMap::Map(const ZavMathPoint& point) const {
  const auto sharesAlong = [&](double at, double low, double high) {
    return SharesAt((2 * at - low - high) / (high - low), _Count);
  };
  const std::vector<double> x = sharesAlong(point.GetX(), _Low.GetX(), _High.GetX()),
                            y = sharesAlong(point.GetY(), _Low.GetY(), _High.GetY()),
                            z = sharesAlong(point.GetZ(), _Low.GetZ(), _High.GetZ());
  double sum[3]{};
  // x runs slowest and z fastest, as in Create; another order would pair shares with the wrong
  // images.
  auto image = _Images.begin();
  for (int i = 0; i < _Count; ++i)
    for (int j = 0; j < _Count; ++j)
      for (int k = 0; k < _Count; ++k, ++image) {
        const double share = x[i] * y[j] * z[k];
        sum[0] += share * image->GetX(), sum[1] += share * image->GetY(), sum[2] += share * image->GetZ();
      }
  return {sum[0], sum[1], sum[2]};
}

std::shared_ptr<ZavRecordedTopoMap> ZavRecordedTopoMap::Create(const ZavSpaceDeformationTopoMap& map,
                                                               const ZavBody& body, double tolerance) {
  const TopoDS_Shape& shape = ZavShapeOf(body);
  std::vector<gp_Pnt> tests;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    const std::vector<gp_Pnt> on = PointsOn(TopoDS::Face(face.Current()));
    tests.insert(tests.end(), on.begin(), on.end());
  }
  if (tests.empty()) return nullptr;
  Bnd_Box box = BoxOf(shape);
  box.Enlarge(std::sqrt(box.SquareExtent()) / 1000);  // flat skins have no height
  auto recorded = std::make_shared<ZavRecordedTopoMap>();
  recorded->_Low = FromKernel(box.CornerMin()), recorded->_High = FromKernel(box.CornerMax());
  // Two lines per axis already reproduce an affine map. The finest grid costs 17 * 17 * 17 = 4913
  // calls of the map, and when even that one misses the tolerance at a test point the result is
  // null.
  for (const int count : {2, 3, 5, 9, 17}) {
    recorded->_Count = count;
    recorded->_Images.clear();
    const auto along = [&](int i, double low, double high) {
      return (low + high + (high - low) * LineAt(i, count)) / 2;
    };
    const ZavMathPoint &low = recorded->_Low, &high = recorded->_High;
    for (int i = 0; i < count; ++i)
      for (int j = 0; j < count; ++j)
        for (int k = 0; k < count; ++k)
          recorded->_Images.push_back(map.Map({along(i, low.GetX(), high.GetX()), along(j, low.GetY(), high.GetY()),
                                               along(k, low.GetZ(), high.GetZ())}));
    const auto agrees = [&](const gp_Pnt& test) {
      const ZavMathPoint point = FromKernel(test);
      return recorded->Map(point).DistanceTo(map.Map(point)) < tolerance;
    };
    if (std::all_of(tests.begin(), tests.end(), agrees)) return recorded;
  }
  return nullptr;
}

void ZavRecordedTopoMap::Exchange(ZavOperatorRecord& record) {
  constexpr int Most = 17;
  record.Point(_Low, "Low");
  record.Point(_High, "High");
  record.Long(_Count, "Count");
  // Has to come before the resize, which takes the cube of the count, and before Map, which
  // divides by the count less one. The limit is the finest grid that Create tries.
  if (_Count < 2 || _Count > Most) ZAV_THROW(InvalidInputData);
  _Images.resize(_Count * _Count * _Count);
  for (ZavMathPoint& image : _Images) record.Point(image);
}
