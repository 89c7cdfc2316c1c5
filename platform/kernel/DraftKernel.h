#pragma once
// Leans faces against a pulling direction.

#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>
#include <gp_Pln.hxx>

#include "ResultKernel.h"

// Turns each face about its line in the neutral plane until it stands at `angle` (radians) to `direction`. A positive
// angle takes material away on the side of the plane that the direction points to. Smooth neighbours follow.
KernelResult Draft(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Pln& neutral,
                   const gp_Dir& direction, double angle);
