#pragma once
// Cuts a solid at a plane, so that one part can change without the other, and puts both together again.

#include <BRepTools_History.hxx>
#include <gp_Pln.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// All space above a plane that a solid can reach.
TopoDS_Shape SpaceAbove(const gp_Pln& plane, const TopoDS_Shape& solid);

// What became of the cells of a solid on two ways that end in one shape.
Handle(BRepTools_History) HistoryOfBoth(const TopoDS_Shape& solid, const KernelResult& one, const KernelResult& other);

}  // namespace kernel
