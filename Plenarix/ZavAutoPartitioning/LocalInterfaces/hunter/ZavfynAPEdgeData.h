#pragma once
#include "ZavCell.h"

// An edge with what decides where a set of faces is split: how much its faces turn there, then how long it is.
struct ZavfynAPEdgeData {
  ZavEdge* edge;
  double angle;  // mean of both ends
  double length;

  static bool IsLess(const ZavfynAPEdgeData& a, const ZavfynAPEdgeData& b, const ZavTolerance& tolerance) {
    const double difference = a.angle - b.angle;
    if (std::abs(difference) > tolerance.GetEpsilonAngle()) return difference < 0;
    return tolerance.IsGreater(b.length, a.length);
  }
};
