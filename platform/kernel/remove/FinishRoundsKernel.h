#pragma once
// What rounded edges leave behind when they move past something that was cut into them or stands at them, and the
// corners where they meet without anything between them.

#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

// A letter, a groove or a notch parts a rounded edge in two. Where an edit has brought the edge nearer to its floor or
// its end, the round runs on below: the tooth between its two parts is cut off. Where a round has got past a post or a
// rib that ended in it, the groove behind that is filled. `before` is the solid from which the edit has led to `now`;
// what was there before is meant. Nothing: all is well.
std::optional<KernelResult> WithRoundsFinished(const TopoDS_Shape& before, const TopoDS_Shape& now);

// Rounds that were made one after the other, or on the profiles of a solid, cut each other in its corners. Taken off
// and built at once, they get a patch between them there. Takes out those that were not in `before`.
void BringMitresBack(const TopoDS_Shape& before, KernelResult& now);

}  // namespace kernel
