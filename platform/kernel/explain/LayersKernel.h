#pragma once
// Explains a solid, whatever its shape, as a stack: rough where its sides lean or bulge, exact where they run straight.

#include <functional>

#include "PrismKernel.h"

inline namespace kernel {

// Between the heights at which flat faces lie across the direction, the section in the middle tells pads (its outer
// borders) and the openings in them (its inner ones). What goes on the same way through several layers is one.
// Nothing for a solid of one layer.
std::vector<Extrusion> LayersAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const gp_Dir& direction);

// The direction along which a solid was mostly built, with the faces that neither run along it nor lie across it. Steps
// that came later, such as holes and rounds, do not tell it.
struct MainDirection {
  gp_Dir direction;
  std::vector<TopoDS_Face> others;
};
std::optional<MainDirection> MainDirectionOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& steps);

// Whether the sides of a prism can lean inwards by so much: else bevels all around it follow as steps.
using CanLean = std::function<bool(const Prism& prism, double draft)>;

// The same for a solid before such faces were made: every layer counts, however thin, and each names the faces of the
// solid as it is now. Nothing where they are too many.
std::vector<Extrusion> ExactLayersAlong(const TopoDS_Shape& before, const gp_Dir& direction, const TopoDS_Shape& solid,
                                        const FaceGraph& now, const CanLean& canLean);

}  // namespace kernel
