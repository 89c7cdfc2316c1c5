#pragma once
// Faces that one line makes when it is moved: their direction, and the line across it.

#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>
#include <gp_Pln.hxx>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// The direction along which all faces run. A single flat face runs along many: one of its straight edges tells.
std::optional<gp_Dir> ExtrusionOfFaces(const std::vector<TopoDS_Face>& faces);

// The line that makes faces which run along the normal of a plane, in that plane, as one wire in running order. Throws
// KernelFailure when the faces do not continue each other.
KernelResult LineOfFaces(const std::vector<TopoDS_Face>& faces, const gp_Pln& plane);

}  // namespace kernel
