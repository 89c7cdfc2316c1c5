/*
 * Derives directions from the walls and stock blocks that form recognition finds, and symmetry
 * planes from the shape itself. Nothing is kept between calls: without a given recognition, each
 * request for directions analyses every body again.
 */
#include "ZavBodyAnalyzer.h"

#include <algorithm>

#include "RepetitionKernel.h"
#include "ZavBodyKernel.h"
#include "ZavFormRecognitionKernel.h"
#include "ZavHoxnull.h"
#include "ZavMathKernel.h"

std::vector<ZavBodyAnalyzer::PilotDirection> ZavBodyAnalyzer::GetPilotDirections() const {
  std::vector<PilotDirection> pilots;
  for (const ZavBody* body : _Bodies) {
    // A given recognition serves every turn of the loop, so it has to go with a list of just its
    // own body.
    const auto recognition = _Recognition ? _Recognition : std::make_shared<ZavFormRecognition>(*body);
    for (const WallDirection& walls : WallDirections(recognition->GetKernel().graph)) {
      PilotDirection& pilot = pilots.emplace_back(PilotDirection{FromKernel(gp_Vec(walls.direction)), {}});
      for (const TopoDS_Face& face : walls.walls) pilot.faces.Append(ZavCellOf(*body->GetFactory(), face)->GetAsFace());
    }
    for (const Extrusion& block : recognition->GetKernel().Open().stock) {
      const ZavMathVector along = FromKernel(gp_Vec(block.direction));
      const auto isSame = [&](const PilotDirection& pilot) { return pilot.direction.IsParallel(along, SmoothAngle); };
      // The comparison covers the directions of earlier bodies too. A block's direction that is
      // new comes with an empty face list, so callers cannot count on a first face.
      if (std::none_of(pilots.begin(), pilots.end(), isSame)) pilots.push_back({along, {}});
    }
  }
  return pilots;
}

std::vector<ZavMathPlane> ZavBodyAnalyzer::GetSymmetryPlanes() const {
  std::vector<ZavMathPlane> planes;
  // Lists count from 1. The list must not be empty, which the creator below sees to.
  for (const gp_Pln& plane : SymmetryPlanes(ZavShapeOf(*_Bodies[1])))
    planes.push_back(PlaneFromKernel(plane.Position()));
  return planes;
}

std::unique_ptr<ZavBodyAnalyzer> ZavCreateBodyAnalyzer(ZavGeoFactory* factory, ZavSoftwareConfiguration*,
                                                       const ZavListPtrZavBody& bodies) {
  if (!factory || bodies.IsEmpty()) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavBodyAnalyzer>(bodies);
}
