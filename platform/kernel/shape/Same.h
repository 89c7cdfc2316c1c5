#pragma once
// Up to which sizes and directions of features count as the same, for all who compare them. Places, smoothness and what
// files keep exactly: TolerancesKernel.h.

#include <algorithm>
#include <cmath>

inline namespace kernel {

// Radii and widths that a surface or an edit tells. Below a millimetre, what counts is the thousandth of one.
inline bool IsSameSize(double one, double other) {
  return std::abs(one - other) <= 1e-3 * std::max(1., std::abs(other));
}
constexpr double SameMeasuredSize = 0.01;     // relative: free forms only bend nearly as their rounds do
constexpr double NearlySameDirection = 1e-6;  // radians: computed anew

}  // namespace kernel
