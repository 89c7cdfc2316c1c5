#pragma once
// The cone that was turned around the end of a nut, of a bolt's head or of a shaft with flats.

#include <vector>

#include "FaceGraph.h"

inline namespace kernel {

// Flat sides cut such a cone in bows, so that it is no bevel of their edges: it belongs to the end alone.
struct EndCone {
  TopoDS_Face end;
  std::vector<TopoDS_Face> faces;
};
std::vector<EndCone> RecogniseEndCones(const FaceGraph& graph);
std::vector<EndCone> RecogniseEndCones(const TopoDS_Shape& solid);  // costs nothing where there are no cones

// Whether such a cone goes on beyond its end after a change, as a ceiling in what rises there.
bool RunsBeyondEnds(const TopoDS_Shape& before, const TopoDS_Shape& after);

}  // namespace kernel
