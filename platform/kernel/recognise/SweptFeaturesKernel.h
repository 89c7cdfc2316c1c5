#pragma once
// Explains faces of a plain solid as swept profiles: along which directions and about which axes it was built.

#include <TopoDS_Wire.hxx>
#include <optional>

#include "FormFeaturesKernel.h"

inline namespace kernel {

// Whether a face is made of straight lines along a direction.
bool RunsAlong(const TopoDS_Face& face, const gp_Dir& direction);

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

struct Extrusion {
  gp_Dir direction;  // from the contour through the feature
  double depth = 0;
  bool adds = false;                  // puts material on; otherwise takes it away
  std::vector<TopoDS_Edge> contour;   // the closed border where it begins
  std::vector<TopoDS_Face> walls;     // run along the direction
  std::vector<TopoDS_Face> supports;  // hold the contour, without being part of the feature
  std::vector<TopoDS_Face> exits;     // where it comes out again
  std::vector<TopoDS_Face> ends;      // its own flat faces across the direction: floor, top, steps
  std::vector<TopoDS_Face> blends;    // whatever else belongs to it
  std::vector<TopoDS_Face> sides;     // where it runs out of the body, or, of a pad, into its border
  TopoDS_Wire profile;                // closed and flat; null unless the contour does not tell it, see ProfileOf
};
// Nothing for a feature without walls.
std::optional<Extrusion> ExtrusionOf(const FormFeature& feature);

// A pocket between two parallel straight walls with round ends.
struct SlotSize {
  double width = 0;   // between the straight walls
  double length = 0;  // from tip to tip
};
std::optional<SlotSize> SlotSizeOf(const Extrusion& pocket);

// The body itself, or a part of it, as a pad: the outer walls that stand around a flat face across the direction. That
// face is its support, the flat faces at the far end are its exits.
std::vector<Extrusion> OuterPads(const FaceGraph& graph, const gp_Dir& direction);

struct Revolution {
  gp_Ax1 axis;
  double angle = 0;                 // how far it turns, in radians
  gp_Dir start;                     // from the axis to where the turn begins; with angle 0 or a whole turn anywhere
  bool adds = false;                // a shaft; otherwise a bore or groove
  std::vector<TopoDS_Face> faces;   // turned about the axis
  std::vector<TopoDS_Face> caps;    // flat rings and discs across the axis, between or beside them
  std::vector<TopoDS_Face> seats;   // larger flat faces across the axis, on which it stands or ends
  std::vector<TopoDS_Face> limits;  // flat faces through the axis that cut a whole turn off
  bool isPart = false;              // it was turned by its angle only, as the bend of a rod is; then without limits
  std::vector<TopoDS_Face> ends;    // flat faces where such a part begins and ends
  TopoDS_Wire profile;              // closed and flat; null unless its faces do not tell it, see ProfileOf
};
std::vector<Revolution> RecogniseRevolutions(const FaceGraph& graph);
Revolution RevolutionOf(const FormFeature& round);  // a hole or boss as a turned feature

}  // namespace kernel
