#pragma once
// Takes faces off an open skin, as `RemoveFaces` does for any body. The skin bounds a solid meanwhile.

#include <TopoDS_Face.hxx>
#include <functional>

#include "ResultKernel.h"

inline namespace kernel {

// Lists faces that stay in `left`, or refuses them without it.
using RemoveFromSolid = std::function<KernelResult(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                   std::vector<TopoDS_Face>* left)>;

// The other faces of the skin all stay, but for small ones that the removed faces cut off from the rest.
KernelResult RemoveFromSkin(const TopoDS_Shape& skin, const std::vector<TopoDS_Face>& faces,
                            std::vector<TopoDS_Face>* left, const RemoveFromSolid& remove);

}  // namespace kernel
