#pragma once
// Threads: grooves that wind about an axis, around a shaft or in a hole.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Ax1.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// A way about an axis that goes on along it: by `pitch` in one turn, where a negative one winds to the left.
struct ScrewWay {
  gp_Ax1 axis;
  double pitch = 0, turns = 0;
};
// Of an edge that winds about an axis; without turns where it does not.
ScrewWay ScrewWayOf(const TopoDS_Edge& edge, const gp_Ax1& axis);
TopoDS_Edge ScrewLine(const gp_Pnt& from, const ScrewWay& way);

// What a flat face in one plane with the axis passes through.
TopoDS_Shape SweptAlong(const TopoDS_Face& profile, const ScrewWay& way);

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
