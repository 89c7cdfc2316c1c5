#pragma once
// How much a change adds to a solid or takes away, from the faces alone that changed.

#include <TopTools_MapOfShape.hxx>
#include <gp_Pln.hxx>

#include "ChangeKernel.h"

// Whether a solid gained or lost no more than the changed faces can have swept over. A result with faces on the wrong
// side of the material can pass every other check. Where faces run into others on their way, they may have been as
// large in between as the solid is wide.
bool GainIsPlausible(const TopoDS_Shape& before, const KernelResult& after, const FaceChanges& changes,
                     bool runIntoOthers);

// The room between a face and a plane, negative where the face looks down on it. Those of all faces of a solid add up
// to its volume, whatever the plane. Borders of flat faces can be left out, where another face has them, too.
struct Share {
  double volume = 0, area = 0;
};
Share ShareOf(const TopoDS_Face& face, const gp_Pln& from, const TopTools_MapOfShape& without = {});
