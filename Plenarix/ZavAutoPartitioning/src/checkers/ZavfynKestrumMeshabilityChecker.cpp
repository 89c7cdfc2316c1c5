/*
 * Looks up a creation function by name at run time and hands its checker over in a unique_ptr,
 * which is null when the lookup fails.
 */
#include "ZavfynKestrumMeshabilityChecker.h"

#include "ZavGetFunctionAddress.h"

std::unique_ptr<ZavfynKestrumMeshabilityChecker> ZavCreatefynKestrumMeshabilityChecker(ZavGeoFactory* factory) {
  using Create = ZavfynKestrumMeshabilityChecker*(ZavGeoFactory*);
  const auto create = reinterpret_cast<Create*>(
      ZavGetFunctionAddress("ZavfynMeshabilityChecker", "ZavCreatefynTstKestrumMeshabilityChecker"));
  return std::unique_ptr<ZavfynKestrumMeshabilityChecker>(create ? create(factory) : nullptr);
}
