#include "ZavTopConstructionElementsForFeature.h"

#include <BRepBuilderAPI_Copy.hxx>

#include "ZavBodyKernel.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavFormProfileKernel.h"

ZavBody* ZavTopConstructionElementsForFeature::Compute() {
  const auto profile = _Feature ? _Feature->GetForm().profile : nullptr;
  if (!profile) return nullptr;
  // What is done with the profile must not touch the solid, whose edges it may be made of.
  return ZavBodyOf(*GetFactory(), BRepBuilderAPI_Copy(profile->wire).Shape(), "Profile");
}
