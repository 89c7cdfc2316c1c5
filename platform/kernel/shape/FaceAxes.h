#pragma once

#include <TopoDS_Face.hxx>
#include <gp_Trsf.hxx>

inline namespace kernel {

// Turns a face so that its normal runs along z and its longest side along x. Boxes of what lies around it are as tight
// then, however the solid lies.
gp_Trsf IntoAxesOf(const TopoDS_Face& face);

}  // namespace kernel
