#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

// Whether a solid gained or lost no more than can lie behind removed faces. Neighbours that were extended to the wrong
// side, or met far out, can close a gap soundly and still wall in half of the solid. `gone` are the removed faces and
// those around them as they were, `come` what closes the gap.
bool GapGainIsPlausible(const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& gone,
                        const std::vector<TopoDS_Face>& come);

}  // namespace kernel
