#pragma once
// The cone that was turned around the end of a nut, of a bolt's head or of a shaft with flats.

#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

// Flat sides cut such a cone in bows, so that it is no bevel of their edges: it belongs to the end alone.
struct EndCone {
  TopoDS_Face end;
  std::vector<TopoDS_Face> faces;
};
std::vector<EndCone> RecogniseEndCones(const TopoDS_Shape& solid);

}  // namespace kernel
