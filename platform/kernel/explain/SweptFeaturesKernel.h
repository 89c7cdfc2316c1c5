#pragma once
// Explains faces of a plain solid as extruded profiles: along which directions it was built.

#include <TopoDS_Wire.hxx>
#include <array>
#include <optional>

#include "FormFeaturesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

std::vector<SurfaceForm> FormsOf(const FaceGraph& graph);                // of all its faces
std::vector<gp_Ax1> RoundAxesOf(const std::vector<SurfaceForm>& forms);  // of cylinders, cones and tori, each once
bool IsAcross(const SurfaceForm& form, const gp_Dir& direction);         // a plane square to it

// Whether a face is made of straight lines along a direction.
bool RunsAlong(const TopoDS_Face& face, const gp_Dir& direction);

// By which the outward normal of a flat or round face rises along a direction, in radians; nothing where that differs
// from place to place.
std::optional<double> SlopeAlong(const TopoDS_Face& face, const gp_Dir& direction);
constexpr double MostDraft = ZavMathPI / 9;  // what slopes more beside an end is its bevel

// Whether walls stand all around a direction, rather than beside it: they face more than half of all ways across it.
bool GoAround(const std::vector<TopoDS_Face>& walls, const gp_Dir& direction);

// Those of some faces whose outer border lies on the walls alone.
std::vector<TopoDS_Face> EnclosedFaces(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces,
                                       const std::vector<TopoDS_Face>& walls);

// A direction with the faces that run along it.
struct WallDirection {
  gp_Dir direction;
  std::vector<TopoDS_Face> walls;
};
// Those with two walls or more, the largest area of walls first.
std::vector<WallDirection> WallDirections(const FaceGraph& graph);

// Where faces reach along a direction, measured from a point.
std::pair<double, double> ExtentOf(const std::vector<TopoDS_Face>& faces, const gp_Pnt& from, const gp_Dir& direction);

// An open line that is swept along an axis, or turned about it. Or a surface that nothing sweeps, by itself: then there
// is no amount, and its border stands over that of what ends at it.
struct SweptSheet {
  TopoDS_Shape profile;
  gp_Ax1 axis;
  double amount = 0;  // a length, or radians
  bool isTurned = false;
};

struct Extrusion {
  gp_Dir direction;  // from the contour through the feature
  double depth = 0;
  double draft = 0;                   // by which its sides lean inwards along the direction, in radians
  bool adds = false;                  // puts material on; otherwise takes it away
  std::vector<TopoDS_Edge> contour;   // the closed border where it begins
  std::vector<TopoDS_Face> walls;     // run along the direction
  std::vector<TopoDS_Face> supports;  // hold the contour, without being part of the feature
  std::vector<TopoDS_Face> exits;     // where it comes out again
  std::vector<TopoDS_Face> ends;      // its own flat faces across the direction: floor, top, steps
  std::vector<TopoDS_Face> blends;    // whatever else belongs to it
  std::vector<TopoDS_Face> sides;     // where it runs out of the body, or, of a pad, into its border
  TopoDS_Wire profile;                // closed and flat; null unless the contour does not tell it, see ProfileOf
  std::vector<TopoDS_Wire> windows;   // in that profile
  // Surfaces on which it begins and ends; its depth is what it takes to reach them. None for flat ends across it.
  std::array<std::optional<SweptSheet>, 2> between = {};
};
// Nothing for a feature without walls.
std::optional<Extrusion> ExtrusionOf(const FormFeature& feature);

// A pocket between two parallel straight walls with round ends; a wider hole may be one of them. Where all of them lean
// alike, its size is that of its wider end.
struct SlotSize {
  double width = 0;   // between the straight walls
  double length = 0;  // from tip to tip
};
std::optional<SlotSize> SlotSizeOf(const Extrusion& pocket);

// Slots that others run across, which leaves no closed border around them: told by two round ends with the sides
// between them. Those that nothing crosses are among them.
std::vector<Extrusion> SlotsBetweenEnds(const FaceGraph& graph);

// The body itself, or a part of it, as a pad: the outer walls that stand around a flat face across the direction. That
// face is its support, the flat faces at the far end are its exits.
std::vector<Extrusion> OuterPads(const FaceGraph& graph, const gp_Dir& direction);

}  // namespace kernel
