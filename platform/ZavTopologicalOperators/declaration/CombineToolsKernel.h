#pragma once
// Joins many tools with a body, or cuts them from it, and looks whether the kernel lost something on the way.

#include <BOPAlgo_Operation.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Shape.hxx>

inline namespace kernel {

constexpr double MostSecondsToCombine = 10;  // of work, at once; sound tools take far less
constexpr double UnevenPlanes = 2e-5;        // mm: so far apart, files may keep the planes of one side

// Where a line runs in the plane in which a free wall ends, the kernel takes up to seconds to find where they cross, in
// which nobody can stop it. Refuses to combine solids with more of these than there is work left for.
void RefuseManyLinesAtFreeWalls(const TopTools_ListOfShape& solids);

// Where surfaces nearly coincide, the kernel may tie corners together that lie apart. What is between them is lost, and
// neither its own check nor the volume tells. Such a result counts only where no other can be had.
bool HasTornCorner(const TopoDS_Shape& made);

// Null where the kernel cannot combine them. `isCareful` also asks whether borders cross each other, which takes long.
TopoDS_Shape CombinedWithTools(BOPAlgo_Operation operation, const TopoDS_Shape& body, const TopTools_ListOfShape& tools,
                               bool isCareful);

}  // namespace kernel
