#pragma once
// Chooses among features that were found those that take a solid, which is nearly right, to another one.

#include <TopoDS_Shape.hxx>
#include <vector>

inline namespace kernel {

// What a feature puts on or takes away.
struct SolidStep {
  TopoDS_Shape solid;
  bool adds = false;
};

// Cuts that leave `solid` as it is, and pads that lie within it: such steps fit into any tree. Few of them, those that
// do most first, and none that does only what the others do. Told by their places.
std::vector<std::size_t> StepsTowards(const TopoDS_Shape& solid, const TopoDS_Shape& made,
                                      const std::vector<SolidStep>& steps);

// How much of a shape lies within a solid, by places all over it: far sooner than a boolean would tell.
double RoughVolumeWithin(const TopoDS_Shape& shape, const TopoDS_Shape& solid);

}  // namespace kernel
