#pragma once
// What has to come out of a solid so that only walls remain.

#include <TopoDS_Face.hxx>
#include <functional>

#include "FaceGraph.h"

inline namespace kernel {

// Makes the core: what lies so much deeper than all walls. Openings end `beyond` their old place.
struct CoreMaker {
  std::function<KernelResult(double depth, double beyond)> make;
  double share;  // of the effort of an edit: the next one may be quicker
};

// Ways to the core of a solid, those that find most first. Each refuses where it finds none.
std::vector<CoreMaker> WaysToCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings);

std::vector<TopoDS_Face> AllBut(const std::vector<TopoDS_Face>& openings, const TopoDS_Shape& solid);

}  // namespace kernel
