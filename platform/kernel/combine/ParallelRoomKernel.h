#pragma once
// The room inside a solid, found between parallels to its walls; also what a solid becomes when these move outwards.

#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// All that lies so much deeper than the walls, up to the openings. Each wall gets a parallel of its own, without regard
// to what its neighbours become; the parallels cut each other, and the cells between them that lie deep enough are the
// room. So walls may vanish on the way inwards, pass each other, or leave several rooms. Corners stay sharp.
// The history leads from each wall to the faces of the room beside it. Refused where nothing lies as deep. `swallowed`
// are walls that leave none inside, so that their neighbours meet.
KernelResult RoomBetweenParallels(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                                  const std::vector<TopoDS_Face>& swallowed = {});

// The solid with its walls so much farther out, up to the openings, which end in their old planes: all but the room
// around it. Corners stay sharp.
KernelResult GrownBetweenParallels(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings,
                                   double distance);

}  // namespace kernel
