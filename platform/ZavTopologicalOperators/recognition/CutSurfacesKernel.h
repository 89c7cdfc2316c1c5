#pragma once
// Where an engineer would cut a solid for sweep meshing: planes, cylinders and columns that its faces and edges tell.

#include <Bnd_Box.hxx>
#include <TopoDS_Wire.hxx>
#include <optional>
#include <vector>

#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// A plane, a cylinder, or what an outline of other forms sweeps over along the normal of its plane.
struct CutSurface : SurfaceForm {
  TopoDS_Wire outline = {};  // of a column, else null
  double depth = 0;          // of a column that begins at its outline; 0: it goes through
  TopoDS_Face part = {};     // all that cuts, where the surface does not go on
  bool isWall = false;       // that lies in the inside, ends on faces of what it cuts, and is soon cut with
};
CutSurface WallAlong(const TopoDS_Face& wall);

// Each once. The plain ones do for most solids.
enum class CutSurfaces {
  Rings,  // only around faces with rounds along all of their border that meet in balls
  Plain,
  Pockets,   // also around what lies below the floors of pockets
  All,       // also those needed where slanted faces meet
  Openings,  // also along the walls of openings, as where these lead different ways
  Main       // plain ones and walls of openings, first those that end most inner corners: where all would be too many
};
std::vector<CutSurface> FindCutSurfaces(const TopoDS_Shape& solid, CutSurfaces which);

constexpr double ShortestEdge = 10 * LengthTolerance;  // that a mesh can follow
// So narrow that a mesh leaves it out, as a step of a few ten thousandths. It makes no corner to cut from, and the cuts
// across it are as short.
bool IsSliver(const TopoDS_Face& face);

// A plane that nothing but the solid itself stands across, so that its halves are easier to cut.
std::optional<CutSurface> FindHalvingPlane(const TopoDS_Shape& solid);
// Walls that part a large solid into boxes with few faces each, and cross little of it. Each ends where its box does.
std::vector<CutSurface> FindHalves(const TopoDS_Shape& solid, size_t few);

// The tight box of a solid that each plan asks for again: where free forms bulge, it takes long to find.
Bnd_Box KnownBoxOf(const TopoDS_Shape& solid);
// As faces that reach out of a box on all sides.
std::vector<TopoDS_Face> FacesThrough(const Bnd_Box& box, const CutSurface& surface);

}  // namespace kernel
