#pragma once
// Cuts a solid into columns between its upper and its lower skin.

#include "CutSurfacesKernel.h"

inline namespace kernel {

enum class ColumnWalls {
  All,
  Few  // none at gentle ridges and below rounded rims, as some solids are swept in fewer volumes without them
};

// Walls that run `up` or down through the material from the edges of both skins, as far as it goes on there. What leans
// a little from that way is a wall itself, as the sides of moulded parts do. Each column has one face above and one
// below, and can be swept between them; but for those that something crosses, or that are round up to a wall. On a
// piece of a solid, bevels stay parts of the walls that they fall off to.
std::vector<CutSurface> FindColumns(const TopoDS_Shape& solid, const gp_Dir& up, bool isPiece = false,
                                    ColumnWalls which = ColumnWalls::All);

}  // namespace kernel
