#pragma once
// What was turned about an axis around which the solid itself is not round: the ends of nuts, of bolts' heads and of
// pencils, grooves in square bars, the tips of fans, rings in sockets.

#include "RevolutionsKernel.h"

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

// Sides of the solid leave only pieces of what was turned. All pieces about one axis that belong together make one
// feature. Its profile reaches as far beyond them as it can without changing the solid, whatever else is built before
// or after it.
std::vector<Revolution> TurnsAmongSides(const FaceGraph& graph);

}  // namespace kernel
