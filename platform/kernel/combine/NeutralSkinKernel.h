#pragma once
// Skins across thin walls.

#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// A ruled skin from one side of a wall to the other, half way up: it follows the wall where that bends, rises or falls.
// Each side is made of faces that hang together and whose surfaces have lines along the wall, as drafted ones do.
KernelResult NeutralSkin(const std::vector<TopoDS_Face>& side, const std::vector<TopoDS_Face>& otherSide,
                         const gp_Dir& pull);

}  // namespace kernel
