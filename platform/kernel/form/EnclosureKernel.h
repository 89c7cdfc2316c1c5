#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// What files call a solid may be none. Each of these throws KernelFailure, with the parts at fault, for shapes that no
// order could make one of.

// Solids that a program made itself may be unsound, but not with faces apart in one shell: these could run through each
// other, and nobody who follows them from neighbour to neighbour would notice.
void RefuseFacesApart(const TopoDS_Shape& shape);

// Whether there is an edge where the faces end.
bool IsOpen(const TopoDS_Shape& shape);

// A solid of the faces of a shape, whose shells all close and hang together, with their faces to one side. Files may
// have the faces in several shells, hollows in the shell around them, faces twice, or such that look to the other side.
// A solid that is in order is returned as it is.
TopoDS_Shape WithClosedShells(const TopoDS_Shape& given);

// Shells within the solid surround hollows, even where they look outwards.
TopoDS_Shape WithHollowsTurned(const TopoDS_Shape& solid);

// Once the material is on the inner side: shells that are no skin with hollows inside, and solids thinner than what
// counts as a length. Tells its volume.
void RefuseShellsAstray(const TopoDS_Shape& solid);
void RefuseThinSolid(const TopoDS_Shape& solid, double volume);

// Last, whatever was done to bring a solid into order: each face that the file gives it is still there, on its own or
// as a part of another one. Only what is no wider than a gap may go. Faces that lie inside the material border nothing:
// the kernel leaves them where it fails to cut a slot into a ball, beside a pole, and the ball would enter whole.
void RefuseFacesLost(const TopoDS_Shape& read, const KernelResult& entered);

}  // namespace kernel
