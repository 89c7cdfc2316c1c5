#pragma once
// Even triangle meshes of solids.

#include <array>

#include "ResultKernel.h"

inline namespace kernel {

// The triangles of one face; from outside the solid they run counter-clockwise.
struct FaceMesh {
  std::vector<gp_Pnt> points;
  std::vector<std::array<unsigned, 3>> triangles;
};

// One mesh for each face, in the order of a FaceGraph. Triangles end at the borders of their face; none is much longer
// than `step`, on flat faces either, and none lies farther from its face than `sag`.
std::vector<FaceMesh> MeshOf(const TopoDS_Shape& solid, double sag, double step);

}  // namespace kernel
