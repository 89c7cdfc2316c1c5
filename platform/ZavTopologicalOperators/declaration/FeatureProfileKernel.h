#pragma once
// The profile of a feature, as callers can read it from a tree, and what it passes through along a line.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <cmath>
#include <gp_Dir.hxx>
#include <vector>

#include "ResultKernel.h"

class ZavIPJexFeature;
class ZavIPJexProfileSurface;
class ZavMathVector;

inline namespace kernel {

// Refuses a feature that makes no sense.
inline void Require(bool holds, const char* otherwise) {
  if (!holds) throw KernelFailure(otherwise);
}
template <class... Numbers>
bool AreFinite(Numbers... numbers) {
  return (std::isfinite(numbers) && ...);
}

ZavIPJexProfileSurface* ProfileSurfaceOf(ZavIPJexFeature& feature);  // null for those without a profile to sweep
std::vector<TopoDS_Edge> ProfileEdgesOf(const ZavIPJexProfileSurface& surface);
// A profile may have windows: then its widest border lies around all others.
TopoDS_Face ProfileFaceOf(const ZavIPJexProfileSurface& surface);

gp_Dir KernelDirection(const ZavMathVector& vector);
TopoDS_Shape Extruded(const TopoDS_Shape& profile, const gp_Dir& direction, double along, double against);

}  // namespace kernel
