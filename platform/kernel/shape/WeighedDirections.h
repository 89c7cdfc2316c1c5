#pragma once
#include <algorithm>
#include <gp_Dir.hxx>
#include <vector>

#include "TolerancesKernel.h"

inline namespace kernel {

// Directions and how much speaks for each: opposite ones are one.
struct WeighedDirection {
  gp_Dir direction;
  double weight = 0;
};
inline void Weigh(std::vector<WeighedDirection>& all, const gp_Dir& direction, double weight) {
  const auto isSame = [&](const WeighedDirection& one) { return one.direction.IsParallel(direction, SmoothAngle); };
  const auto known = std::ranges::find_if(all, isSame);
  if (known == all.end())
    all.push_back({direction, weight});
  else
    known->weight += weight;
}

}  // namespace kernel
