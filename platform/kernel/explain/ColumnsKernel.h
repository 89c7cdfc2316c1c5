#pragma once
// Explains small pieces of any shape: as columns that end at other surfaces than flat ones across them.

#include "PrismKernel.h"

inline namespace kernel {

// What lies between two surfaces over a flat outline, which is a piece that they and walls along a direction bound.
struct Column {
  Prism prism;
  std::array<std::optional<SweptSheet>, 2> between = {};  // none for an end that is flat and lies across it
};

// With the faces of a body that belong to it.
Extrusion ExtrusionOf(const Column& column, bool adds, const FaceGraph& graph);

// The piece, exactly, or nothing: where free forms bound it, and where it would take too many.
std::vector<Column> ColumnsOf(const TopoDS_Shape& piece);

}  // namespace kernel
