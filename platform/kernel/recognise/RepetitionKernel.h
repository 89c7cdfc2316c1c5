#pragma once
// Finds what repeats in a plain solid: equal features in rows, grids and rings.

#include "FormFeaturesKernel.h"

inline namespace kernel {

enum class PatternKind {
  Row,    // one step, `counts[0]` places
  Grid,   // two steps, every place taken
  Ring,   // equal angles about `axis`, all around or part of it
  Loose,  // equal, but in no order
};

struct Pattern {
  PatternKind kind = PatternKind::Loose;
  std::vector<int> members;     // features, beginning at one end
  std::vector<gp_Trsf> places;  // how the first member gets to each of them
  int counts[2] = {0, 1};
  gp_Vec steps[2];
  gp_Ax1 axis;
  double angle = 0;  // between neighbours in a ring
  // Features that stand on each member, one pattern with it: the holes in a row of bosses.
  std::vector<std::vector<int>> carried = {};
};

// Equal features on the same bases, two or more. The walls of some may reach farther up than those of others, as under
// a leaning top.
std::vector<Pattern> RecognisePatterns(const FaceGraph& graph, const std::vector<FormFeature>& features);
// What stands on each member of a pattern at the same place becomes part of it.
std::vector<Pattern> JoinCarried(const std::vector<Pattern>& patterns, const std::vector<FormFeature>& features);

}  // namespace kernel
