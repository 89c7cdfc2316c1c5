#pragma once
// The part of a skin that lies inside a solid, and where it ends.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

struct InnerSkin {
  KernelResult result;  // a compound of faces; a null shape when nothing lies inside
  // Every border edge of it with the faces of the solid that it lies on: none where the skin ends within the material.
  std::vector<std::pair<TopoDS_Edge, std::vector<TopoDS_Face>>> border;
};

// What lies on the faces of the solid is not inside.
InnerSkin SkinInside(const TopoDS_Shape& skin, const TopoDS_Shape& solid);

}  // namespace kernel
