#pragma once
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// What files call a solid may be none. Each of these throws KernelFailure, with the parts at fault, for shapes that no
// order could make one of.

// Solids that a program made itself may be unsound, but not with faces apart in one shell: these could run through each
// other, and nobody who follows them from neighbour to neighbour would notice.
void RefuseFacesApart(const TopoDS_Shape& shape);

// A solid whose shells all close, with their faces to one side. Faces that look to the other one are turned.
TopoDS_Shape WithClosedShells(const TopoDS_Shape& solid);

// Once the material is on the inner side: shells that are no skin with hollows inside, and solids thinner than what
// counts as a length. Tells its volume.
void RefuseShellsAstray(const TopoDS_Shape& solid);
void RefuseThinSolid(const TopoDS_Shape& solid, double volume);

}  // namespace kernel
