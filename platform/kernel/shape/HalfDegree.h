#pragma once
#include "TolerancesKernel.h"

inline namespace kernel {

// Moulded sides often lean by just half a degree, where faces begin to meet sharply. A hair less, so that rounding does
// not decide what they are, and a turned copy is told as the solid is.
constexpr double JustSmooth = SmoothAngle - 1e-6;

}  // namespace kernel
