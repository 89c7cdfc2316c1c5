/*
 * Asks the kernel about the first body of the list and turns its directions and planes into math
 * types. Both queries leave the analyzer as it is; a recognition that was set is used for the
 * directions, not for the symmetry.
 */
#include "ZavBodyAnalyzer.h"

#include <algorithm>

#include "SymmetryKernel.h"
#include "ZavBodyKernel.h"
#include "ZavFormRecognitionKernel.h"
#include "ZavHoxnull.h"
#include "ZavMathKernel.h"

std::vector<ZavMathDirection> ZavBodyAnalyzer::GetPilotDirections(bool findsBlock) const {
  // The list counts from 1. Without a given recognition, a new one is made at each call.
  const auto recognition = _Recognition ? _Recognition : std::make_shared<ZavFormRecognition>(*_Bodies[1]);
  std::vector<ZavMathDirection> pilots;
  for (const WallDirection& walls : WallDirections(recognition->GetKernel().graph))
    pilots.push_back(FromKernel(gp_Vec(walls.direction)));
  if (!findsBlock) return pilots;
  for (const Extrusion& block : recognition->GetKernel().Open().stock) {
    const ZavMathVector along = FromKernel(gp_Vec(block.direction));
    const auto isSame = [&](const ZavMathDirection& pilot) { return pilot.IsParallel(along, SmoothAngle); };
    // Comparing with the list as it grows also keeps out blocks that share a direction with each
    // other.
    if (std::none_of(pilots.begin(), pilots.end(), isSame)) pilots.push_back(along);
  }
  return pilots;
}

std::vector<ZavMathPlane> ZavBodyAnalyzer::GetSymmetryPlanes() const {
  std::vector<ZavMathPlane> planes;
  for (const gp_Pln& plane : SymmetryPlanes(ZavShapeOf(*_Bodies[1])))
    planes.push_back(PlaneFromKernel(plane.Position()));
  return planes;
}

std::unique_ptr<ZavBodyAnalyzer> ZavCreateBodyAnalyzer(ZavGeoFactory* factory, ZavSoftwareConfiguration*,
                                                       const ZavListPtrZavBody& bodies) {
  if (!factory || bodies.IsEmpty()) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavBodyAnalyzer>(bodies);
}
