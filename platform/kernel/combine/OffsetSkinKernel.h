#pragma once
// Skins at a distance from others, and the solids in between.

#include "ResultKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// What the kernel's own offsets are made with.
constexpr double OffsetTolerance = LengthTolerance;
constexpr double OffsetPatience = 60;  // seconds

// The skin at a distance along its normals. Its faces grow out of the old ones, which stay.
KernelResult OffsetSkin(const TopoDS_Shape& skin, double distance);

// The solid between two offsets of a skin along its normals.
KernelResult Thicken(const TopoDS_Shape& skin, double from, double to);
// The same also where sharp edges reach the border askew; and where rounds meet under them, or are narrower than that,
// if the border is flat. The history may lose faces of the skin.
KernelResult ThickenPastRounds(const TopoDS_Shape& skin, double from, double to);

}  // namespace kernel
