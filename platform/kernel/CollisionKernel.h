#pragma once
// Finds out whether a changed solid has grown into itself.

#include <TopTools_DataMapOfShapeShape.hxx>
#include <set>

#include "ShapeQueriesKernel.h"

// `next` holds the new faces and edges by the old ones, `rebuilt` the indices of those faces. Looks only where something
// has changed, and only at faces that do not border on each other.
bool FacesCollide(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next, const std::set<int>& rebuilt);
