#pragma once
// Where an engineer would cut a solid for sweep meshing: planes and cylinders that its faces and edges tell.

#include <Bnd_Box.hxx>
#include <optional>
#include <vector>

#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// Each once. The plain ones do for most solids.
enum class CutSurfaces {
  Plain,
  All,       // also those needed where slanted faces meet
  Openings,  // also along the walls of openings, as where these lead different ways
  Main       // plain ones and walls of openings, first those that end most inner corners: where all would be too many
};
std::vector<SurfaceForm> FindCutSurfaces(const TopoDS_Shape& solid, CutSurfaces which);

constexpr double ShortestEdge = 10 * LengthTolerance;  // that a mesh can follow
// So narrow that a mesh leaves it out, as a step of a few ten thousandths. It makes no corner to cut from, and the cuts
// across it are as short.
bool IsSliver(const TopoDS_Face& face);

// A plane that nothing but the solid itself stands across, so that its halves are easier to cut.
std::optional<SurfaceForm> FindHalvingPlane(const TopoDS_Shape& solid);

// A plane or cylinder as faces that reach out of a box on all sides.
std::vector<TopoDS_Face> FacesThrough(const Bnd_Box& box, const SurfaceForm& surface);

}  // namespace kernel
