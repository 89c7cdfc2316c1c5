#pragma once
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

class FaceNet;

// The kernel's own remover, for gaps whose neighbours vanish or split. Nothing where it fails, or leaves something that
// is not sound.
std::optional<KernelResult> RemoveByKernel(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);

// Whether it would search for minutes, and find nothing.
bool RemoverHasNoEnd(const FaceNet& net, const std::vector<int>& faces);

}  // namespace kernel
