#pragma once
#include <numbers>

constexpr double ZavMathPI = std::numbers::pi;
constexpr double ZavMath2PI = 2 * ZavMathPI;
constexpr double ZavRadianToDegree = 180 / ZavMathPI;
constexpr double ZavDegreeToRadian = ZavMathPI / 180;
constexpr double ZavMathInfinite = 1e100;  // "no limit"; still safe to add and compare

// What is less than these does not count in a model.
constexpr double ZavResolution = 0.001;                     // mm: points nearer to each other are one
constexpr double ZavSmoothAngle = 0.5 * ZavDegreeToRadian;  // radians: faces that bend less at their edge are smooth
