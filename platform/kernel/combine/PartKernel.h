#pragma once
// Lets an algorithm work on a smaller solid, so that it costs what it touches and not what the body holds.

#include <Bnd_Box.hxx>
#include <TopoDS_Face.hxx>
#include <functional>
#include <optional>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// The solid without the holes, pockets and bosses that lie outside a region. It shares its edges, its vertices and most
// faces with the whole one; faces that lost a hole have to be asked for.
struct SolidPart {
  TopoDS_Shape solid;
  std::function<TopoDS_Face(const TopoDS_Face&)> faceOf;
};

// `work` changes the part, within the region only, and its outcome is put back into the solid. Nothing when there is
// not enough to leave out, when `work` has no answer, or when its change reached farther; the whole solid has to be
// worked on then.
std::optional<KernelResult> ChangeWithin(const TopoDS_Shape& solid, const FaceGraph& graph, const Bnd_Box& region,
                                         const std::function<std::optional<KernelResult>(const SolidPart&)>& work);

}  // namespace kernel
