/*
 * Rebuilds a flat-sided pad or pocket with leaning sides from upright extrusions. DraftedFormOf
 * sorts the faces into sides and ends, measures the two outlines between which the sides run, and
 * extrudes the larger one straight towards the smaller. WedgeAt then makes a triangular prism for
 * each leaning side, with the opposite sign of the whole, which therefore comes first in the list.
 * A feature that does not fit this picture gives an empty list.
 */
#include "DraftedFormsKernel.h"

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>

#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// One of the two outlines between which the sides run.
struct Outline {
  TopoDS_Wire border;
  double area = 0;
  double height = 0;  // along the normal of the base
};

// Nothing comes back when the border bounds no flat face across `up`. All points of such a plane
// have the same height, so its location will do.
std::optional<Outline> OutlineIn(const TopoDS_Wire& border, const gp_Dir& up) {
  const TopoDS_Face inside = FlatFaceIn(border);
  if (inside.IsNull() || !IsAcross(FormOf(inside), up)) return {};
  return Outline{border, MeasureArea(inside).amount, Along(FormOf(inside).frame.Location(), up)};
}

// What lies between a leaning side and the wall that would stand on the wider outline.
Extrusion WedgeAt(const TopoDS_Face& side, const Outline& wide, const gp_Dir& inwards, double depth) {
  const gp_Dir normal = FormOf(side).frame.Direction(), along(gp_Vec(normal).Crossed(gp_Vec(inwards)));
  const gp_Vec across = gp_Vec(inwards).Crossed(gp_Vec(along));
  double from = 1e100, to = -1e100;
  gp_Pnt foot;  // where the side meets the outline
  for (TopExp_Explorer it(wide.border, TopAbs_VERTEX); it.More(); it.Next()) {
    const gp_Pnt corner = BRep_Tool::Pnt(TopoDS::Vertex(it.Current()));
    // The wedge runs over the full extent of the outline along the side, which may be longer than
    // the side's own edge.
    from = std::min(from, Along(corner, along)), to = std::max(to, Along(corner, along));
    if (std::abs(gp_Vec(FormOf(side).frame.Location(), corner) * gp_Vec(normal)) <= LengthTolerance) foot = corner;
  }
  const gp_Pnt start = foot.Translated(gp_Vec(along) * (from - Along(foot, along)));
  const gp_Pnt below = start.Translated(gp_Vec(inwards) * depth);
  // Chosen so that the third corner stays in the plane of the side. For a lean of 10 degrees and a
  // depth of 20 it is 20 * tan(10°), about 3.5. If `normal` pointed the other way, `across` and
  // `lean` would both change sign and the wedge would stay the same.
  const double lean = -gp_Vec(inwards).Dot(gp_Vec(normal)) / across.Dot(gp_Vec(normal)) * depth;
  Extrusion wedge;
  wedge.direction = along, wedge.depth = to - from;
  wedge.profile = BRepBuilderAPI_MakePolygon(start, below, below.Translated(across * lean), true).Wire();
  wedge.walls = {side};
  return wedge;
}

}  // namespace

std::vector<Extrusion> DraftedFormOf(const FormFeature& feature) {
  if (feature.kind != FormKind::Pad && feature.kind != FormKind::Pocket) return {};
  const gp_Dir up = OutwardNormal(feature.bases[0], MiddlePoint(feature.contour[0]));
  std::vector<TopoDS_Face> sides, ends;
  for (const TopoDS_Face& face : feature.faces) {
    const SurfaceForm form = FormOf(face);
    if (form.kind != SurfaceKind::Plane) return {};
    (IsAcross(form, up) ? ends : sides).push_back(face);
  }
  const bool isUpright = std::ranges::all_of(sides, [&](const TopoDS_Face& side) { return RunsAlong(side, up); });
  if (isUpright || sides.size() != feature.contour.size()) return {};
  std::vector<TopoDS_Edge> exit(feature.rims.begin() + static_cast<long>(feature.contour.size()), feature.rims.end());
  // Either one end face closes the feature, or it goes through and leaves a second ring of rims.
  // With both or neither there is no single outline to lean towards.
  if (ends.size() + !exit.empty() != 1) return {};
  std::optional<Outline> wide = OutlineIn(ClosedWireOf(feature.contour), up),
                         narrow = OutlineIn(ends.empty() ? ClosedWireOf(exit) : BRepTools::OuterWire(ends[0]), up);
  if (!wide || !narrow) return {};
  // By area and not by place: a form that widens away from its base is extruded back from its far
  // outline.
  if (wide->area < narrow->area) std::swap(wide, narrow);

  Extrusion whole;
  whole.adds = feature.kind == FormKind::Pad;
  whole.direction = narrow->height > wide->height ? up : up.Reversed();
  whole.depth = std::abs(narrow->height - wide->height);
  whole.profile = wide->border;
  whole.contour = feature.contour, whole.supports = feature.bases, whole.exits = feature.exits;
  whole.ends = ends, whole.blends = sides;
  std::vector<Extrusion> parts{whole};
  for (const TopoDS_Face& side : sides)
    if (!RunsAlong(side, up)) {
      parts.push_back(WedgeAt(side, *wide, whole.direction, whole.depth));
      parts.back().adds = !whole.adds;
    }
  return parts;
}

}  // namespace kernel
