#pragma once
// Takes out borders that part nothing, for good or while a skin changes.

#include <TopoDS_Edge.hxx>
#include <functional>

#include "ResultKernel.h"

inline namespace kernel {

constexpr double SameSurfaceGap = 1e-5;  // mm: so far apart, two surfaces still are one

// Merges neighbouring faces on one surface and edges on one curve. `tolerance` is the distance up to which two surfaces
// count as one. With edges and vertices, only what these separate merges; the ends of such edges may go too.
KernelResult Simplify(const TopoDS_Shape& shape, double tolerance = SameSurfaceGap,
                      const std::vector<TopoDS_Shape>& across = {});

// An edge that runs on beyond one of its ends, as it is oriented, where its curve does. Free forms stay.
TopoDS_Edge Lengthened(const TopoDS_Edge& edge, bool atStart, double length);

// The edges between faces that meet at a vertex.
std::vector<TopoDS_Edge> InnerEdgesAt(const TopoDS_Shape& skin, const TopoDS_Vertex& vertex);

// The faces beside these edges change as if they were one, and are parted again afterwards: the edges end where the new
// border is. Refused where they don't part it.
KernelResult ChangeAsOneFace(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& between,
                             const std::function<KernelResult(const KernelResult& whole)>& change);

}  // namespace kernel
