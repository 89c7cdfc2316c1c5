#pragma once
// What every algorithm of this folder hands back and how it refuses. These headers are the only ones that show kernel
// types; everything above the platform layer compiles without them.

#include <BRepTools_History.hxx>
#include <Standard_Handle.hxx>
#include <TopoDS_Shape.hxx>
#include <stdexcept>
#include <string>
#include <vector>

#include "ZavRefusals.h"

inline namespace kernel {

// The new shape, and what became of each face, edge and vertex of the input: `Modified` for what stands in its place
// (several images: it was split; one image for several: they were merged), `Generated` for new geometry that grew out
// of it (a fillet face from its edge), `IsRemoved` for what is gone. A sub-shape without entry is still the same object
// in the result.
struct KernelResult {
  TopoDS_Shape shape;
  Handle(BRepTools_History) history = new BRepTools_History;

  // Appends a further step, so that the history leads from the first input to the newest shape.
  void Then(const KernelResult& next);
};

// What stands in the place of cells after some steps, each once: themselves where they stayed, nothing for those that
// are gone.
std::vector<TopoDS_Shape> ImagesOf(const std::vector<TopoDS_Shape>& cells, const BRepTools_History& steps);
template <class Cell>  // faces stay faces, edges edges
std::vector<Cell> ImagesOf(const std::vector<Cell>& cells, const BRepTools_History& steps) {
  std::vector<Cell> images;
  for (const TopoDS_Shape& image : ImagesOf(std::vector<TopoDS_Shape>(cells.begin(), cells.end()), steps))
    images.push_back(static_cast<const Cell&>(image));
  return images;
}

// A refusal. `culprits` are the sub-shapes of the input that caused it, so that callers can name them.
class KernelFailure : public std::runtime_error {
 public:
  explicit KernelFailure(const ZavReason& why, std::vector<TopoDS_Shape> shapes = {})
      : std::runtime_error(why.GetText()), reason(why), culprits(std::move(shapes)) {}
  ZavReason reason;
  std::vector<TopoDS_Shape> culprits;
};

}  // namespace kernel
