#pragma once
// Finds out whether a changed solid has grown into itself.

#include <TopTools_DataMapOfShapeShape.hxx>
#include <map>
#include <set>

#include "FaceGraph.h"

inline namespace kernel {

// `next` holds the new faces and edges by the old ones, `rebuilt` the indices of those faces.

// Where each of the rebuilt faces has changed.
std::map<int, Bnd_Box> ChangedRegions(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                                      const std::set<int>& rebuilt);

// Looks only where something has changed, and only at faces that do not border on each other.
bool FacesCollide(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                  const std::map<int, Bnd_Box>& regions);

// Holds the shape for certain when none of its edges bends by more than three quarters of a circle. Quick.
Bnd_Box RoughBox(const TopoDS_Shape& shape);

}  // namespace kernel
