#pragma once
// Which ways of the searches have led to a solid: so one sees which of them nobody needs. They are noted only where the
// environment says `ZavShowWays=1`; live operators then tell those of their result on standard error, and why others
// did not do.
//
//   if (const auto result = work.Orderly()) return By("in order", *result);

#include <set>
#include <string>

#include "ResultKernel.h"

inline namespace kernel {

bool AreWaysWanted();
KernelResult By(const char* way, const KernelResult& result);
void NoteWay(const char* way, const TopoDS_Shape& shape);
// What has led to one shape has led to the next one, too.
void CarryWays(const TopoDS_Shape& from, const TopoDS_Shape& to);
std::set<std::string> WaysTo(const TopoDS_Shape& shape);

}  // namespace kernel
