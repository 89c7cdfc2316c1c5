#pragma once
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Shape.hxx>
#include <vector>

inline namespace kernel {

class FaceGraph;

// Neighbours on one round surface without an edge to keep between them, by their numbers.
std::vector<std::vector<int>> RoundPiecesToMerge(const FaceGraph& solid, const TopTools_MapOfShape& kept);

// Finds faces of one round surface that are no piece of it together, as where a solid runs through itself. Merging
// them, the kernel loses its way around them, and crashes or never ends: their edges join those to keep. True when
// there were any. Faces whose borders nearly meet, but not quite, are kept apart for the same reason.
// `isCombined`: the faces come from several bodies, or from a file, and each drew its surface for itself. Then pieces
// are kept apart, too, whose surfaces begin at odd angles to each other.
bool KeepWhatMakesNoFace(const TopoDS_Shape& shape, TopTools_MapOfShape& kept, bool isCombined = false);

}  // namespace kernel
