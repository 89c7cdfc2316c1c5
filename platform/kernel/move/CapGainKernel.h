#pragma once
// What can be told exactly about faces that moved.

#include <TopoDS_Face.hxx>
#include <gp_Vec.hxx>
#include <optional>
#include <vector>

inline namespace kernel {

// What a solid gains when a cap of it, such as a flat face with the rounds and bevels around it, slides along the walls
// that it ends at, through free space or solid material: exactly what its border sweeps over. Nothing where the walls
// lean, or something else is in the way.
std::optional<double> GainOfCap(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& cap, const gp_Vec& way);

// Whether two new faces lie back on each other along an edge, without material or without room between them: a round
// that runs on beyond the side that it leads into.
bool FoldsBack(const TopoDS_Shape& before, const TopoDS_Shape& after);

}  // namespace kernel
