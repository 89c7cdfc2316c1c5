#pragma once
#include "ResultKernel.h"
#include "RigidZonesKernel.h"

inline namespace kernel {

struct Deforming {
  double tolerance = 1e-3;                      // how closely free forms follow the map
  std::vector<std::vector<TopoDS_Face>> rigid;  // zones that move as they are
  bool rigidTogether = false;                   // as one, instead of each its own way
  bool plain = true;                            // planes, round faces, lines and circles remain so wherever they can
  std::function<void(double)> progress = {};    // hears how far it has got, in percent
};

// Sends every point of a shape where the map says; faces, edges and corners stay the same ones, and faces that
// neither move nor border on one that does stay the same objects. Affine maps give exact surfaces, others free forms.
// Refuses maps that are too wild for that, and those that fold the shape.
KernelResult Deform(const TopoDS_Shape& shape, const SpaceMap& map, const Deforming& how);

}  // namespace kernel
