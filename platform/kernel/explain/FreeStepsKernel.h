#pragma once
// Explains free forms of a solid by themselves, such as rounds and bevels at the mouths of holes in round sides.

#include "SweptFeaturesKernel.h"

inline namespace kernel {

// What brings another body, which is nearly the solid but for them, up to its free forms: each is cut down to them, or
// filled up to them. Found without comparing the two, which takes the kernel long where free forms are about.
std::vector<Extrusion> StepsAtFreeForms(const TopoDS_Shape& other, const TopoDS_Shape& solid, const FaceGraph& graph);

}  // namespace kernel
