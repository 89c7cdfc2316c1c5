#pragma once
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Ax3.hxx>
#include <vector>

inline namespace kernel {

// The lines along which a free-form face turns away from who looks along the main direction of the frame, drawn on its
// plane. The kernel may follow such a line without end, as where it leaves a border that is seen edge on.
std::vector<TopoDS_Edge> OutlinesOnForm(const TopoDS_Face& face, const gp_Ax3& frame);

}  // namespace kernel
