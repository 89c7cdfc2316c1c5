#pragma once
// Finds what repeats in a plain solid: equal features in rows, grids and rings, and planes of symmetry.

#include <gp_Pln.hxx>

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
};

// Equal features on the same bases, two or more.
std::vector<Pattern> RecognisePatterns(const FaceGraph& graph, const std::vector<FormFeature>& features);

// Planes through the middle of a solid or skin that mirror it onto itself. Of a body that looks the same in many
// directions around an axis only some are named.
std::vector<gp_Pln> SymmetryPlanes(const TopoDS_Shape& body);

}  // namespace kernel
