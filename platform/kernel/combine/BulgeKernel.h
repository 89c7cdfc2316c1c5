#pragma once
#include <TopoDS_Face.hxx>
#include <gp_Ax3.hxx>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// A cap over faces that fill a circle around the frame's axis. The frame points out of the material, and so does a
// positive height.
struct Bulge {
  std::vector<TopoDS_Face> faces;
  gp_Ax3 frame;
  double radius, height;
};

// The solid with what the caps add to it, and without what they take away, whatever is in their way; with a flat disc
// for no height. The history leads from the faces to the caps.
KernelResult WithBulges(const TopoDS_Shape& solid, const std::vector<Bulge>& bulges);

}  // namespace kernel
