#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

// After a cut that is unsound: the walls between the pieces of a solid without those that have to go for the others to
// be sound. What these part is one solid then. None where nothing tells which these are.
std::vector<TopoDS_Face> FindSoundWalls(const TopoDS_Shape& before, const TopoDS_Shape& cut,
                                        const std::vector<TopoDS_Shape>& pieces);

}  // namespace kernel
