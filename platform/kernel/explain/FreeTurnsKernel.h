#pragma once
#include <Geom_Curve.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Ax1.hxx>
#include <optional>

#include "SurfaceFormKernel.h"

inline namespace kernel {

// A free-form face as a line that turned about an axis.
struct FreeTurn {
  gp_Ax1 axis;
  Handle(Geom_Curve) line;  // where the face lies in the middle of its turn
  double first = 0, last = 0;
  double angle = 0;  // of the whole turn
};
// Nothing for any other face, nor for what is a simple form within the tolerance. Its own axis tells, or that of a
// round border.
std::optional<FreeTurn> FreeTurnOf(const TopoDS_Face& face, double tolerance = LengthTolerance);

}  // namespace kernel
