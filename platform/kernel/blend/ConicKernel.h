#pragma once
#include "BlendKernel.h"

inline namespace kernel {

// Fillets get another section: an arc of a conic that leaves the two sides where the circle did. The parameter, between
// 0 and 1, says how far it reaches into the corner: half-way makes a parabola, less an ellipse, more a hyperbola.
// Exact along straight and round edges. Refused where more than two fillets meet. `made` is the body that the ribbons
// were built on, with its history.
struct ConicRibbon {
  std::vector<TopoDS_Edge> edges;
  double parameter = 0.5;
};
KernelResult WithConicSections(const KernelResult& made, const std::vector<ConicRibbon>& ribbons);

}  // namespace kernel
