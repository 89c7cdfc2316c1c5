#pragma once
// Rounds along edges that are neither straight nor circles, which are free forms.

#include <Geom_BSplineSurface.hxx>

#include "ChangeKernel.h"

inline namespace kernel {

// Rolls the ball that made a face along its sides again, after these have changed. `rough` touches them roughly and has
// the parameters of the old surface; so has the answer, where the borders keep theirs. Null for faces that no ball has
// made, and for those whose borders do not run along and across its way.
Handle(Geom_BSplineSurface)
    RolledAgain(FaceChanges& changes, int face, const Handle(Geom_BSplineSurface) & rough, double radius);
// Rounds of some files bend unevenly, so that no ball has quite made them. One goes where that of a ball would go, and
// stays as uneven as it was. `old` is its surface as a spline. Null as above.
Handle(Geom_BSplineSurface) ShiftedAsRolled(FaceChanges& changes, int face, const Handle(Geom_BSplineSurface) & old,
                                            const Handle(Geom_BSplineSurface) & rough, double radius);

// How far the border of a round may stray from a line of its parameters, by their range, and still run along or across
// the way of the ball. A flat side that leans a little against it cuts it off like any other.
double StrayAllowed(FaceChanges& changes, int link, int round);

}  // namespace kernel
