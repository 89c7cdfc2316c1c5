/*
 * Makes a body of the wire of a feature's form profile, or gives null without a feature or a
 * profile.
 */
#include "ZavTopConstructionElementsForFeature.h"

#include "ZavBodyKernel.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavFormProfileKernel.h"

ZavBody* ZavTopConstructionElementsForFeature::Compute() {
  const auto profile = _Feature ? _Feature->GetForm().profile : nullptr;
  return profile ? ZavBodyOf(*GetFactory(), profile->wire, "Profile") : nullptr;
}
