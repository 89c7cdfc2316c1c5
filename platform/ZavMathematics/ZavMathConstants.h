#pragma once

constexpr double ZavMathPI = 3.14159265358979323846;
constexpr double ZavMath2PI = 2 * ZavMathPI;
constexpr double ZavRadianToDegree = 180 / ZavMathPI;
constexpr double ZavDegreeToRadian = ZavMathPI / 180;
constexpr double ZavMathInfinite = 1e100;  // "no limit"; still safe to add and compare
