#pragma once

#include <TopoDS_Face.hxx>
#include <gp_Ax3.hxx>
#include <gp_Trsf.hxx>

inline namespace kernel {

// At the origin, with the normal of a face as z and its longest side as x. Boxes along them are as tight, however the
// solid lies.
gp_Ax3 AxesOf(const TopoDS_Face& face);

}  // namespace kernel
