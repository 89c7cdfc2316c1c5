/*
 * Cuts the range into equal pieces and calls `at` six times in each, with a place and the width it
 * stands for; the caller does the summing.
 */
#pragma once
// Integrals of smooth functions by Gauss' rule with six places.

#include <array>
#include <utility>

inline namespace kernel {

template <class Integrand>
void Integrate(double first, double last, int pieces, const Integrand& at) {  // at(place, width)
  static constexpr std::array<std::pair<double, double>, 6> PLACES = {{{0.033765242898424, 0.085662246189585},
                                                                       {0.169395306766868, 0.180380786524069},
                                                                       {0.380690406958402, 0.233956967286346},
                                                                       {0.619309593041598, 0.233956967286346},
                                                                       {0.830604693233132, 0.180380786524069},
                                                                       {0.966234757101576, 0.085662246189585}}};
  // `pieces` must be positive. The weights add up to 1, so the widths add up to the range: from 0
  // to 2 in 2 pieces makes 12 calls whose widths sum to 2.
  const double length = (last - first) / pieces;
  for (int piece = 0; piece < pieces; piece++)
    for (const auto& [place, weight] : PLACES) at(first + (piece + place) * length, weight * length);
}

}  // namespace kernel
