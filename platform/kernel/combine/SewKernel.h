#pragma once
// Joins faces along their borders, and closes what is open.

#include "ResultKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// Joins faces and skins along coincident borders; a closed outcome becomes a solid.
KernelResult Sew(const std::vector<TopoDS_Shape>& skins, double tolerance = LengthTolerance);

// Shells of faces that share their edges already, as skins or as the borders of one solid. The faces stay the same
// objects.
KernelResult JoinNeighbours(const std::vector<std::vector<TopoDS_Shape>>& shells, bool solid);

// The solid that a file holds, in normal form, even if its faces only lie side by side. Throws what ToSolid does.
KernelResult SolidFrom(const TopoDS_Shape& read);

// Fills the free borders of a skin and makes it a solid.
KernelResult CloseShell(const TopoDS_Shape& skin);

}  // namespace kernel
