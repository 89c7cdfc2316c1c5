#pragma once
// Walls of any form that lean evenly.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>
#include <gp_Pln.hxx>
#include <vector>

#include "ReintersectKernel.h"

inline namespace kernel {

// What stays where it is when a wall leans: its line in the plane, or edges that lie on it.
struct SlopeHinge {
  gp_Pln plane;
  std::vector<TopoDS_Edge> edges;  // count before the plane
};

// Whether a face is steep all over, so that it can lean.
bool IsWall(const TopoDS_Face& face, const gp_Dir& direction);

// Gives a wall the surface whose normal rises by `angle` (radians) along `direction` all over. It runs on beyond the
// face, and walls that meet smoothly do so afterwards when their hinges meet, too. Refused where the hinge is as steep
// as the wall would be, or where the wall does not reach it.
SurfaceChange LeaningWall(const TopoDS_Face& wall, const SlopeHinge& hinge, const gp_Dir& direction, double angle);

// The normal of such a surface at a place of its hinge, on the side where the old one pointed.
gp_Dir SlopeNormal(const gp_Vec& hinge, const gp_Vec& outward, const gp_Dir& direction, double angle);

}  // namespace kernel
