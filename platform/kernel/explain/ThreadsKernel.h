#pragma once
// Threads: grooves that wind about an axis, around a shaft or in a hole.

#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"
#include "ScrewKernel.h"

inline namespace kernel {

struct Thread {
  ScrewWay way;
  TopoDS_Wire profile;  // of the groove, where it begins; it reaches a little out of the material
  TopoDS_Wire ends[2];  // turned about the axis, they make surfaces where it begins and stops; null where it runs out
  std::vector<TopoDS_Face> faces;
};
// The solid before threads were cut into it. Its shape is null where there are none, or none that can come off.
struct WithoutThreads {
  KernelResult bare;
  std::vector<Thread> threads;
};
WithoutThreads TakeThreadsOff(const TopoDS_Shape& solid);

// The solid cut by round walls a little below its threads, so that these are solids of their own.
struct PartedThreads {
  KernelResult cut;
  std::vector<TopoDS_Face> faces;  // those of threads; none where there is nothing to cut
};
PartedThreads PartThreads(const TopoDS_Shape& solid);

}  // namespace kernel
