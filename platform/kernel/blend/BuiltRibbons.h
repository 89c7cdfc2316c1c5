#pragma once
#include <mutex>
#include <optional>

#include "ResultKernel.h"

class BRepBuilderAPI_MakeShape;

inline namespace kernel {

// The kernel's builders of fillets and chamfers share state among all threads: one of them lives at a time. Held from
// before a builder is made until it is gone.
std::recursive_mutex& BlendBuilders();

// Runs a builder of fillets or chamfers that has all its edges, and mends what it is known to get wrong. Nothing when
// the outcome is unsound or runs through other faces; the solid is as it was then. A KernelFailure when the builder
// does not come to an end. `runsThroughOthers` is set where the ribbons as such would do that, however they are built.
std::optional<KernelResult> Built(BRepBuilderAPI_MakeShape& maker, const TopoDS_Shape& solid,
                                  bool* runsThroughOthers = nullptr);

}  // namespace kernel
