#pragma once
#include <TopoDS_Face.hxx>

inline namespace kernel {

// Free-form faces are looked at in nets of places, some to each span, and smaller crossings than that are not seen.
// What it takes depends on the number of spans alone, where the kernel may need seconds, or never end.

// Whether a face runs through itself, as an extruded loop does.
bool RunsThroughItself(const TopoDS_Face& face);
// Whether two faces cross anywhere but along their borders.
bool RunThroughEachOther(const TopoDS_Face& one, const TopoDS_Face& other);

}  // namespace kernel
