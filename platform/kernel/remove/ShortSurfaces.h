#pragma once
// Free-form walls end where their surface does. Modellers often trim that to the face, or draw the wall just up to the
// floor: when the round between them goes, both meet beyond the end of the surface.

#include <BRepTools_History.hxx>

#include "GapRim.h"

inline namespace kernel {

// Where a ring of faces goes, gives the faces beside it surfaces that go on smoothly if they end there. False: nothing
// had to change. The history leads from the faces of the net to the new ones.
bool LengthenSurfaces(FaceNet& net, const GapRim& rim, BRepTools_History& history);

}  // namespace kernel
