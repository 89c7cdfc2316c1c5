/*
 * Turns the profile kept in a feature's form into bodies: Compute copies its border and windows as
 * one compound, and CreateEnds wraps the sheets that bound it. Both need the feature to be set
 * first and give nothing without it or its profile.
 */
#include "ZavTopConstructionElementsForFeature.h"

#include <BRepBuilderAPI_Copy.hxx>

#include "CompoundKernel.h"
#include "ZavBodyKernel.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavFormProfileKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopConstructionElementsForFeature::Compute() {
  const auto profile = _Feature ? _Feature->GetForm().profile : nullptr;
  if (!profile) return nullptr;
  // What is done with the profile must not touch the solid, whose edges it may be made of.
  std::vector<TopoDS_Wire> borders{profile->wire};
  std::ranges::copy(profile->windows, std::back_inserter(borders));
  return ZavBodyOf(*GetFactory(), BRepBuilderAPI_Copy(Unpacked(CompoundOf(borders))).Shape(), "Profile");
}

std::array<std::optional<ZavTopConstructionElementsForFeature::End>, 2>
ZavTopConstructionElementsForFeature::CreateEnds() {
  std::array<std::optional<End>, 2> ends;
  const auto profile = _Feature ? _Feature->GetForm().profile : nullptr;
  // Without a profile the loop does not run. An end without a sheet stays empty at its own index,
  // so the other keeps its place.
  for (std::size_t i = 0; profile && i < ends.size(); ++i)
    if (const auto& sheet = profile->between[i]) {
      const ZavMathLine axis(FromKernel(sheet->axis.Location()), FromKernel(gp_Vec(sheet->axis.Direction())));
      ends[i] = {ZavBodyOf(*GetFactory(), sheet->profile, "End"), axis, sheet->amount, sheet->isTurned};
    }
  return ends;
}
