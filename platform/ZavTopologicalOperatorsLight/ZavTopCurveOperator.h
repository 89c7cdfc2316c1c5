#pragma once
#include <vector>

#include "ZavBodyOperator.h"

class ZavMathPlane;
class ZavMathPoint;

// Operators that make a wire body of one curve. Running one throws when its points coincide.
//
//   auto op = ZavPJexCreateTopLineOperatorFromPoints(&factory, &data, from, to);
//   if (op && op->Run() == 0) wire = op->GetResult();

std::unique_ptr<ZavTopOperator> ZavPJexCreateTopLineOperatorFromPoints(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       const ZavMathPoint& from,
                                                                       const ZavMathPoint& to);

// The circle around the origin of a plane, counter-clockwise about its normal; the arc of it from one point to another.
std::unique_ptr<ZavTopOperator> ZavPJexCreateTopCircleCenterRadius(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   const ZavMathPlane& plane, double radius);
std::unique_ptr<ZavTopOperator> ZavPJexCreateTopCircle(ZavGeoFactory* factory, const ZavTopData* data,
                                                       const ZavMathPlane& plane, double radius,
                                                       const ZavMathPoint& from, const ZavMathPoint& to);

// A smooth curve through the points.
std::unique_ptr<ZavTopOperator> ZavPJexCreateTopStableSplineOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     const std::vector<ZavMathPoint>& points);
