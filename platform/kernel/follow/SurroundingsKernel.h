#pragma once
#include <set>
#include <string_view>

#include "ChangeKernel.h"
#include "WorkTask.h"

inline namespace kernel {

// A task whose answer depends on some faces alone, as they were, and on what lies around them, before and after the
// changes. It is the same in every solid that has them there, whatever was done to the others.
WorkTask TaskAround(std::string_view name, FaceChanges& changes, const std::set<int>& faces);
// Where a changed face is now, however it got there: a plane that has also slid along itself is where one is that has
// not.
void AddPlaceTo(WorkTask& task, FaceChanges& changes, int face);

std::vector<gp_Pnt2d> PlacesOn(const TopoDS_Face& face);  // all over it, in the parameters of its surface

}  // namespace kernel
