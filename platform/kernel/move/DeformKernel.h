#pragma once
#include <functional>
#include <gp_Pnt.hxx>

#include "ResultKernel.h"

// Sends every point of a shape where the map says; faces, edges and corners stay the same ones. Affine maps give exact
// surfaces, others free forms that keep within the tolerance. Refuses maps that are too wild for that, and those that
// fold the shape.
KernelResult Deform(const TopoDS_Shape& shape, const std::function<gp_Pnt(const gp_Pnt&)>& map, double tolerance);
