#pragma once
#include <TopoDS_Edge.hxx>
#include <vector>

inline namespace kernel {

// The builder of chamfers measures across a curve that it makes of all edges of a chain, and between two arcs of one
// ellipse it gets that wrong: the chamfer becomes narrower there, by up to a thirtieth. Arcs of one spline it joins
// exactly. Writes into the edges of the chain; an InputGuard puts them back.
void MakeGuideSmooth(const std::vector<TopoDS_Edge>& chain);

}  // namespace kernel
