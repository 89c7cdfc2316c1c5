#pragma once
// The flat closed profiles from which recognised features can be swept again.

#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Lies where the feature begins; when its contour is bent, at the very first point. Null when there is none.
TopoDS_Wire ProfileOf(const Extrusion& extrusion);
bool HasFlatContour(const Extrusion& extrusion);

// Between which heights along a direction, counted from the origin, a border lies. What is swept from a flat profile
// there has to reach through a bent one: then there is a little more at either end, a part of its height.
std::pair<double, double> HeightsAround(const std::vector<TopoDS_Edge>& border, const gp_Dir& direction,
                                        double beyond = 0.015);

// Where a feature with such a contour begins along its direction: never beyond the faces on which it stands.
double BeginOf(const std::vector<TopoDS_Edge>& contour, const std::vector<TopoDS_Face>& supports,
               const gp_Dir& direction);

// The half-section of a turned feature in the plane through its axis where it begins: what its faces are made of,
// closed along the axis where they leave it open. Null when they do not make one chain.
TopoDS_Wire ProfileOf(const Revolution& revolution);
// The same, closed at a distance from its axis: there its ends lead, on along pieces that other sides have cut off.
TopoDS_Wire ProfileUpTo(const Revolution& revolution, double radius);
// How long its border is, as far as faces of the feature make it; 0 unless nothing is open but, of a part that was put
// on, the side on which it stands.
double LengthAroundSection(const Revolution& revolution);

// Where the axis of a ball along a direction runs through a face of it.
std::vector<gp_Pnt> PolesIn(const TopoDS_Face& face, const SurfaceForm& ball, const gp_Dir& direction);

// The closed section of faces across a direction at one height, brought to another; heights count from the origin. Null
// when the faces do not stand in one ring there.
TopoDS_Wire SectionOf(const std::vector<TopoDS_Face>& faces, const gp_Dir& direction, double height, double place);

// A flat border whose sides have moved inwards, or outwards by a negative distance; null where the kernel fails.
TopoDS_Wire MovedInwards(const TopoDS_Wire& border, double distance);

// All closed borders of what a plane cuts out of a solid: outer ones and those of holes.
std::vector<TopoDS_Wire> BordersAcross(const FaceGraph& solid, const gp_Pln& plane);

// In which a cylinder meets a plane across its axis, at a height from the origin.
TopoDS_Wire CircleAt(const SurfaceForm& cylinder, const gp_Dir& direction, double height);

// Edges that share their vertices as one closed wire, and the flat face within a wire; null when there is none.
TopoDS_Wire ClosedWireOf(const std::vector<TopoDS_Edge>& edges);
constexpr double FlatWithin = 0.01;  // mm: borders that were read may lie so far off their plane
TopoDS_Face FlatFaceIn(const TopoDS_Wire& border);
TopoDS_Face SoundFaceIn(const TopoDS_Wire& border);  // null, too, for a border that crosses itself

}  // namespace kernel
