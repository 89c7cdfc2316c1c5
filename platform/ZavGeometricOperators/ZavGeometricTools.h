#pragma once
#include <vector>

#include "ZavCell.h"

class ZavMathLine;

// What holds all the curves: 0 a point or nothing, 1 a line, 2 a plane, 3 only space. The plane is given for 2.
int ZavCreateCurveAffineSupport(const ZavListPtr<ZavCurve>& curves, ZavMathPlane& plane);

// Grown on each side by this share of their extent.
ZavSurLimits ZavExtandSurLimits(const ZavSurLimits& limits, double ratio);

// The place of a surface within the limits that is nearest to a point. False when none is found.
bool ZavHoxCreateDistanceMinLim(const ZavMathPoint& point, const ZavSurface* surface, const ZavSurLimits& limits,
                                ZavSurParam& nearest);

// The line or circle that a curve is between its limits, as a curve of the factory; itself when it is stored so. Null
// for other curves.
ZavCurve* ZavCreateCurveToCanonic(ZavGeoFactory* factory, ZavCurve* curve);

// How far a surface can be offset along its normal before it degenerates there, at most by the distance asked; negative
// ones go against the normal.
double ZavLocalMaxOffset(const ZavSurface* surface, const ZavSurParam& at, double distance);

// Where an infinite line crosses faces, as parameters on it, in rising order.
std::vector<double> ZavFindHits(const ZavMathLine& line, const ZavListPtrZavFace& faces);
