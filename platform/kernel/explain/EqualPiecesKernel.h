#pragma once
#include <gp_Trsf.hxx>
#include <optional>

#include "PrismKernel.h"

inline namespace kernel {

// How a piece gets to the place of another one that has the same shape, or is its mirror image. Nothing for others.
std::optional<gp_Trsf> MoveOnto(const TopoDS_Shape& piece, const TopoDS_Shape& other);

Prism Moved(const Prism& prism, const gp_Trsf& move);

}  // namespace kernel
