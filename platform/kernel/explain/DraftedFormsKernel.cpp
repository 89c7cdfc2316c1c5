/*
 * Describes pads, pockets and bosses with leaning sides as extrusions with a draft. DraftedFormOf
 * starts from a feature whose walls each touch its contour, and measures their lean between a near
 * and a far outline; flat sides that lean differently become a straight extrusion with one wedge
 * for each leaning side. LeaningFormOf tries several directions on a feature and sorts its faces
 * into walls, ends and blends. DraftedPads needs no feature: it starts from the flat faces of the
 * graph and follows the sides around their borders.
 */
#include "DraftedFormsKernel.h"

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <TopTools_MapOfShape.hxx>
#include <iterator>

#include "GroupsKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

bool IsFlat(const TopoDS_Face& face) {
  return FormOf(face).kind == SurfaceKind::Plane;
}

// One of the two outlines between which the sides run.
struct Outline {
  TopoDS_Wire border;
  gp_Ax3 plane;
  // Tells the wider outline from the narrower one in WithWedges.
  double area = 0;
};

// Nothing for a border in which no flat face can be made.
std::optional<Outline> OutlineIn(const TopoDS_Wire& border) {
  const TopoDS_Face inside = FlatFaceIn(border);
  if (inside.IsNull()) return {};
  return Outline{border, FormOf(inside).frame, MeasureArea(inside).amount};
}

// The outward normals of a pocket's sides point into its hollow, those of a pad's away from it.
// Turning the direction over for pockets gives narrowing the same sign in both.
std::optional<double> LeanOf(const TopoDS_Face& side, const gp_Dir& direction, bool adds) {
  return SlopeAlong(side, adds ? direction : direction.Reversed());
}

// What lies between a leaning side and the wall that would stand on the wider outline.
Extrusion WedgeAt(const TopoDS_Face& side, const Outline& wide, const gp_Dir& inwards, double depth) {
  const gp_Dir normal = FormOf(side).frame.Direction(), along(gp_Vec(normal).Crossed(gp_Vec(inwards)));
  const gp_Vec across = gp_Vec(inwards).Crossed(gp_Vec(along));
  double from = 1e100, to = -1e100;
  gp_Pnt foot;  // where the side meets the outline
  for (const TopoDS_Vertex& each : EachVertex(wide.border)) {
    const gp_Pnt corner = BRep_Tool::Pnt(each);
    from = std::min(from, Along(corner, along)), to = std::max(to, Along(corner, along));
    if (std::abs(gp_Vec(FormOf(side).frame.Location(), corner) * gp_Vec(normal)) <= LengthTolerance) foot = corner;
  }
  // Slides the foot along the side to where the outline begins, so that the sweep from there
  // covers the outline up to `to`.
  const gp_Pnt start = foot.Translated(gp_Vec(along) * (from - Along(foot, along)));
  const gp_Pnt below = start.Translated(gp_Vec(inwards) * depth);
  // The third corner has to lie in the plane of the side again at full depth, which gives the
  // offset across. A side that leans by 1 in 10 is 1 away from the upright wall at a depth of 10.
  const double lean = -gp_Vec(inwards).Dot(gp_Vec(normal)) / across.Dot(gp_Vec(normal)) * depth;
  Extrusion wedge;
  wedge.direction = along, wedge.depth = to - from;
  wedge.profile = BRepBuilderAPI_MakePolygon(start, below, below.Translated(across * lean), true).Wire();
  wedge.walls = {side};
  return wedge;
}

// Its sides lean by different angles: its wider outline raised, and for each side a wedge that takes off, or of a
// pocket puts back, what that is too much.
std::vector<Extrusion> WithWedges(Extrusion whole, Outline wide, Outline narrow) {
  // The straight part must stand on the wider outline, because the wedges work from there inwards.
  // If that is the far one, the direction turns over with it.
  if (wide.area < narrow.area) std::swap(wide, narrow), whole.direction.Reverse();
  whole.profile = wide.border;
  std::vector<Extrusion> parts{whole};
  // The leaning sides are not walls of the straight part, just faces it accounts for. Each becomes
  // the wall of its wedge; `whole` keeps the list for the loop.
  parts[0].blends = std::exchange(parts[0].walls, {});
  for (const TopoDS_Face& side : whole.walls)
    if (!RunsAlong(side, whole.direction)) {
      parts.push_back(WedgeAt(side, wide, whole.direction, whole.depth));
      // Off a pad the wedges take material away, in a pocket they put it back.
      parts.back().adds = !whole.adds;
    }
  return parts;
}

// A pad from one of its ends, or a pocket from its floor. What stands on that beside its border, or was cut into it
// there, may hide a flat side.
std::vector<Extrusion> DraftedPadsFrom(const FaceGraph& graph, const TopoDS_Face& end, bool adds) {
  Extrusion pad;
  pad.adds = adds;
  // A pad runs from its end into the material, a pocket from its floor out into the open.
  pad.direction = OutwardNormal(end, gp_Pnt2d(0, 0));
  if (adds) pad.direction.Reverse();
  pad.profile = BRepTools::OuterWire(end);
  std::size_t hidden = 0;
  for (const TopoDS_Edge& edge : EachEdge(pad.profile)) {
    const int link = graph.FindLink(edge), side = link < 0 ? -1 : graph.Across(link, graph.FindFace(end));
    if (side < 0) return {};
    // At such an edge the neighbour turns the other way than a side of this form would, so it
    // belongs to something else. It is passed over if the edge is straight.
    if (BendAt(graph, link) * (adds ? 1 : -1) < -SmoothAngle) {
      if (FormOf(graph.Edge(link)).kind != CurveKind::Line) return {};
      ++hidden;
      continue;
    }
    const auto lean = LeanOf(graph.Face(side), pad.direction, adds);
    if (!lean || std::abs(*lean) <= NearlySameDirection || std::abs(*lean) > MostDraft) return {};
    // Every side that counts has to lean like the one before it; a single other one ends the
    // attempt.
    if (!pad.walls.empty() && std::abs(*lean - pad.draft) > NearlySameDirection) return {};
    pad.draft = *lean;
    AddOnce(pad.walls, graph.Face(side));
  }
  // With more hidden sides than visible ones too little is left to go by.
  if (hidden > pad.walls.size()) return {};
  if (std::ranges::none_of(pad.walls, IsFlat)) return {};  // it turned
  std::vector<TopoDS_Face> across;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (IsAcross(FormOf(graph.Face(face)), pad.direction)) across.push_back(graph.Face(face));
  pad.ends = EnclosedFaces(graph, across, pad.walls);
  AddOnce(pad.ends, end);
  // A side may go on beyond the others, as the corner of a block does where a post stands on it.
  double least = 1e100;
  for (const TopoDS_Face& wall : pad.walls) {
    const double height = ExtentOf({wall}, FormOf(end).frame.Location(), pad.direction).second;
    least = std::min(least, height), pad.depth = std::max(pad.depth, height);
  }
  std::vector<Extrusion> pads{pad};
  // Offers both heights where the walls end differently. With walls that reach 10, 10 and 14, the
  // first pad is 14 deep and the second 10.
  if (least < pad.depth - LengthTolerance) pads.push_back(pad), pads[1].depth = least;
  return pads;
}

}  // namespace

// Each flat face is tried as the end of a pad and as the floor of a pocket, since the tests in
// DraftedPadsFrom tell which it can be.
std::vector<Extrusion> DraftedPads(const FaceGraph& graph) {
  std::vector<Extrusion> pads;
  for (int face = 0; face < graph.NbFaces(); ++face)
    for (const bool adds : {true, false})
      if (IsFlat(graph.Face(face)))
        std::ranges::move(DraftedPadsFrom(graph, graph.Face(face), adds), std::back_inserter(pads));
  // From its wider end alone, where both tell the same.
  const auto isKnown = [&](const Extrusion& narrow) {
    return narrow.draft < 0 && std::ranges::any_of(pads, [&](const Extrusion& wide) {
             return wide.draft > 0 && wide.ends.size() > 1 && wide.walls.size() == narrow.walls.size() &&
                    wide.ends[0].IsSame(narrow.ends[0]);
           });
  };
  // Copied instead of erased in place, because `isKnown` reads the complete list for each pad.
  std::vector<Extrusion> kept;
  std::ranges::copy_if(pads, std::back_inserter(kept), [&](const Extrusion& pad) { return !isKnown(pad); });
  return kept;
}

// Whether one of the others runs on smoothly from a wall.
static bool IsRounded(const std::vector<TopoDS_Face>& walls, const std::vector<TopoDS_Face>& others) {
  for (const TopoDS_Face& wall : walls) {
    TopTools_MapOfShape edges;
    TopExp::MapShapes(wall, edges);
    for (const TopoDS_Face& other : others)
      for (const TopoDS_Edge& edge : EachEdge(other))
        if (edges.Contains(edge) && std::abs(BendAt(edge, wall, other, ParameterAt(edge, 0.5))) <= SmoothAngle)
          return true;
  }
  return false;
}

std::vector<Extrusion> DraftedFormOf(const FormFeature& feature) {
  if (feature.kind != FormKind::Pad && feature.kind != FormKind::Pocket) return {};
  Extrusion whole;
  whole.adds = feature.kind == FormKind::Pad;
  whole.contour = feature.contour, whole.supports = feature.bases, whole.exits = feature.exits;
  TopTools_MapOfShape contour;
  for (const TopoDS_Edge& edge : feature.contour) contour.Add(edge);
  for (const TopoDS_Face& face : feature.faces) {
    TopTools_MapOfShape edges;
    TopExp::MapShapes(face, edges);
    (edges.HasIntersection(contour) ? whole.walls : whole.ends).push_back(face);
  }
  // The rims start with the contour, so whatever follows it belongs to the other end.
  const std::vector<TopoDS_Edge> exit(feature.rims.begin() + static_cast<long>(feature.contour.size()),
                                      feature.rims.end());
  // One wall for each edge of the contour; a divided or missing wall breaks the match and ends the
  // attempt.
  if (whole.walls.size() != feature.contour.size()) return {};
  std::optional<Outline> far, near = OutlineIn(ClosedWireOf(feature.contour));
  // The far end is clear if there is exactly one: a single floor without an exit, or an exit
  // without a floor. One floor and an exit together make 2, and `far` stays empty.
  if (whole.ends.size() + !exit.empty() == 1)  // else other features divide it
    far = OutlineIn(exit.empty() ? BRepTools::OuterWire(whole.ends[0]) : ClosedWireOf(exit));
  // Without a far outline the contour alone has to do, and a rounding beside the walls would hide
  // where they end.
  if (!far && (!near || IsRounded(whole.walls, whole.ends))) return {};
  whole.direction = (far ? far : near)->plane.Direction();
  const gp_Pnt start = MiddlePoint(feature.contour[0]);
  // The normal of an outline may point either way. If the walls reach further against it than
  // along it, as from -8 to 1, it is turned over.
  if (const auto [low, high] = ExtentOf(whole.walls, start, whole.direction); high < -low) whole.direction.Reverse();

  std::vector<double> leans;
  for (const TopoDS_Face& side : whole.walls)
    if (const auto lean = LeanOf(side, whole.direction, whole.adds)) leans.push_back(*lean);
  if (leans.size() != whole.walls.size()) return {};
  const auto [least, most] = std::ranges::minmax(leans);
  // The larger amount of both extremes: leans of -0.05 and 0.02 give 0.05. Upright walls are left
  // to others, and without a far outline the draft must stay within MostDraft.
  if (std::max(-least, most) <= NearlySameDirection || (!far && std::max(-least, most) > MostDraft)) return {};

  if (!HasFlatContour(whole)) near.reset();
  const auto [low, high] = HeightsAround(feature.contour, whole.direction);
  whole.depth =
      far ? Along(far->plane.Location(), whole.direction) - low : ExtentOf(whole.walls, start, whole.direction).second;
  whole.draft = (least + most) / 2;
  // One draft cannot describe such sides. Wedges can, but they need both outlines and flat walls.
  if (most - least > NearlySameDirection) {
    whole.draft = 0;
    const bool hasWedges = near && far && std::ranges::all_of(whole.walls, IsFlat);
    return hasWedges ? WithWedges(whole, *near, *far) : std::vector<Extrusion>();
  }
  // An end counts as long as it is flat and lies at the full depth, which the extrusion itself
  // would produce.
  std::erase_if(whole.ends, [&](const TopoDS_Face& end) {
    const gp_Vec way(start, FormOf(end).frame.Location());
    return !IsFlat(end) || std::abs(way * gp_Vec(whole.direction) - whole.depth) > LengthTolerance;
  });
  whole.profile = near ? near->border : far->border;
  // The extrusion starts from the far outline here and runs back. What narrowed by 0.05 on the way
  // there widens by 0.05 on the way back, so the sign changes too.
  if (!near) whole.direction.Reverse(), whole.draft = -whole.draft;  // its foot follows a slope
  return {whole};
}

// Along which the sides of a feature may rise, those that are sure first.
static std::vector<gp_Dir> WaysUp(const FormFeature& feature) {
  constexpr std::size_t Enough = 8;
  std::vector<gp_Dir> ways;
  const auto add = [&](const std::vector<TopoDS_Face>& faces, SurfaceKind kind) {
    for (const TopoDS_Face& face : faces) {
      const SurfaceForm form = FormOf(face);
      const auto isKnown = [&](const gp_Dir& way) { return way.IsParallel(form.frame.Direction(), SameDirection); };
      if (form.kind == kind && ways.size() < Enough && std::ranges::none_of(ways, isKnown))
        ways.push_back(form.frame.Direction());
    }
  };
  add(feature.faces, SurfaceKind::Cone);
  add(feature.bases, SurfaceKind::Plane);
  add(feature.faces, SurfaceKind::Plane);
  return ways;
}

// Nothing where the sides do not go around that way, or stand upright.
static std::optional<Extrusion> LeaningFormAlong(const FormFeature& feature, const gp_Dir& way) {
  Extrusion form;
  form.direction = way;
  form.adds = feature.kind == FormKind::Boss || feature.kind == FormKind::Pad;
  form.contour = feature.contour, form.supports = feature.bases, form.exits = feature.exits;
  const gp_Pnt start = MiddlePoint(feature.contour[0]);
  if (const auto [low, high] = ExtentOf(feature.faces, start, way); high < -low) form.direction.Reverse();
  // The extent counts from `start`, but the beginning is a height of its own, so the height of
  // `start` is added first. With `start` at 20, a reach of 8 and a beginning at 18, the depth is
  // 10.
  form.depth = ExtentOf(feature.faces, start, form.direction).second + Along(start, form.direction) -
               BeginOf(form.contour, form.supports, form.direction);
  std::vector<double> leans;
  for (const TopoDS_Face& face : feature.faces) {
    const auto lean = LeanOf(face, form.direction, form.adds);
    // A face that leans by more than MostDraft is no wall: it is an end if it lies across, else a
    // blend.
    const bool isWall = lean && std::abs(*lean) <= MostDraft;
    (isWall ? form.walls : IsAcross(FormOf(face), way) ? form.ends : form.blends).push_back(face);
    if (isWall) leans.push_back(*lean);
  }
  if (leans.empty() || !GoAround(form.walls, way)) return {};
  const auto [least, most] = std::ranges::minmax(leans);
  if (std::max(-least, most) <= NearlySameDirection) return {};
  // This mean cannot be 0: leans of -t and t would differ by 2t, yet t exceeds the same tolerance
  // that limits their difference. So 0 is free to mean uneven sides.
  if (most - least <= NearlySameDirection) form.draft = (least + most) / 2;
  return form;
}

std::optional<Extrusion> LeaningFormOf(const FormFeature& feature) {
  std::optional<Extrusion> uneven;
  for (const gp_Dir& way : WaysUp(feature)) {
    std::optional<Extrusion> form = LeaningFormAlong(feature, way);
    if (form && form->draft != 0) return form;
    // The first uneven form is kept as a fallback, while later ways may still give an even one.
    if (!uneven) uneven = std::move(form);
  }
  return uneven;
}

}  // namespace kernel
