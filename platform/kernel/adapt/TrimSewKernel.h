#pragma once
// Skins that take the place of faces.

#include <TopoDS_Face.hxx>
#include <gp_Dir.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// The solid with a skin in the place of some faces. The faces around grow up to a skin that lies on one surface; any
// other has to cut through the solid, and both are trimmed where they meet. The old faces lead to the new ones. What
// goes is what holds the old faces; with `trustSide`, what the skin's normals point to.
KernelResult PutSkinInPlaceOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                              const TopoDS_Shape& skin, bool trustSide = false);

// Wires as they fall on a skin, along a direction or else along its normals. A wire that misses the skin gives nothing.
KernelResult ProjectOnSkin(const TopoDS_Shape& wires, const TopoDS_Shape& skin, const gp_Dir* direction = nullptr);

}  // namespace kernel
