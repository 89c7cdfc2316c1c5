#pragma once
// What can be told exactly about faces that moved.

#include <gp_Vec.hxx>

#include "GainKernel.h"

inline namespace kernel {

// Whether a solid gained exactly what a cap of it, such as a flat face with the rounds and bevels around it, sweeps
// over when it slides along the walls that it ends at. True also where that is not known: where the walls lean, or
// something else is in the way.
bool GainsWhatCapSweeps(const SolidChange& change, const std::vector<TopoDS_Face>& cap, const gp_Vec& way);

}  // namespace kernel
