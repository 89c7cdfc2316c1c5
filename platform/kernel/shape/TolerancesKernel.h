#pragma once
// Up to which things count as the same.

#include "ZavMathConstants.h"

inline namespace kernel {

constexpr double LengthTolerance = ZavResolution;  // mm
constexpr double SmoothAngle = ZavSmoothAngle;     // radians
constexpr double SameDirection = 1e-9;             // radians: files keep some twelve digits
constexpr double VertexSize = 1e-7;                // mm: the tolerance of new corners and edges

}  // namespace kernel
