/*
 * Finds what was swept along a straight direction in a solid: walls that share a direction, pads,
 * pockets and slots. RunsAlong and IsAcross sort faces into walls and ends by their surface forms,
 * and ExtentOf measures how far they reach, which gives the depth. ExtrusionOf applies this to a
 * feature found already, while OuterPads starts from flat faces of the graph. SlotsBetweenEnds
 * goes the other way: it builds the path between two hollow round ends, then checks it against the
 * faces and with SlotSizeOf. Lists of forms and areas are indexed by the face numbers of the
 * graph.
 */
#include "SweptFeaturesKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopTools_MapOfShape.hxx>
#include <gp_Lin.hxx>
#include <iterator>

#include "AxialPlaces.h"
#include "Cells.h"
#include "FaceRange.h"
#include "FlatRegionKernel.h"
#include "GroupsKernel.h"
#include "HollowsKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WeighedDirections.h"

inline namespace kernel {

namespace {

// A plane runs along a direction that lies in it, a cylinder along its axis. A free surface is
// judged by sampled normals, which must all be square to the direction; other kinds, such as
// cones, never qualify.
bool RunsAlong(const TopoDS_Face& face, const SurfaceForm& form, const gp_Dir& direction) {
  switch (form.kind) {
    case SurfaceKind::Plane:
      return form.frame.Direction().IsNormal(direction, SmoothAngle);
    case SurfaceKind::Cylinder:
      return form.frame.Direction().IsParallel(direction, SmoothAngle);
    case SurfaceKind::Free:
      break;
    default:
      return false;
  }
  return std::ranges::all_of(FaceRange(face).Grid({0.1, 0.5, 0.9}), [&](const gp_Pnt2d& at) {
    return OutwardNormal(face, at).IsNormal(direction, SmoothAngle);
  });
}

// Directions of axes and straight edges, each once, the most frequent first.
std::vector<gp_Dir> CandidateDirections(const FaceGraph& graph, const std::vector<SurfaceForm>& forms) {
  // Each cylinder face and each straight edge has one vote, so a direction shared by many short
  // edges comes before that of one long edge.
  std::vector<WeighedDirection> candidates;
  for (const SurfaceForm& form : forms)
    if (form.kind == SurfaceKind::Cylinder) Weigh(candidates, form.frame.Direction(), 1);
  for (const FaceGraph::Link& link : graph.Links())
    if (const CurveForm form = FormOf(link.edge); form.kind == CurveKind::Line)
      Weigh(candidates, form.frame.Direction(), 1);
  std::ranges::stable_sort(candidates, std::greater(), &WeighedDirection::weight);
  constexpr size_t Enough = 32;
  if (candidates.size() > Enough) candidates.resize(Enough);
  std::vector<gp_Dir> directions;
  for (const auto& [d, votes] : candidates) {  // the same way for every body
    // The first component that is not nearly zero is made positive: (0, -1, 0) becomes (0, 1, 0).
    // Opposite directions thus end up as one.
    const double leading = std::abs(d.X()) > 1e-6 ? d.X() : std::abs(d.Y()) > 1e-6 ? d.Y() : d.Z();
    directions.push_back(leading < 0 ? d.Reversed() : d);
  }
  return directions;
}

// The borders where it comes out again, without those between its steps: these have its own faces on both sides. What
// is beyond may be a side of the body with many others in it.
std::vector<TopoDS_Edge> ExitRims(const FormFeature& feature) {
  // The map ignores orientation, so an edge that two faces of the feature share is met twice even
  // though they run through it in opposite ways.
  TopTools_MapOfShape once, twice;
  for (const TopoDS_Face& face : feature.faces)
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (!once.Add(edge)) twice.Add(edge);
  std::vector<TopoDS_Edge> rims;
  // The rims must begin with the edges of the contour, in any order: as many as the contour has
  // are skipped as the entry.
  std::copy_if(feature.rims.begin() + static_cast<long>(feature.contour.size()), feature.rims.end(),
               std::back_inserter(rims), [&](const TopoDS_Edge& rim) { return !twice.Contains(rim); });
  return rims;
}

}  // namespace

bool IsAcross(const SurfaceForm& form, const gp_Dir& direction) {
  return form.kind == SurfaceKind::Plane && form.frame.Direction().IsParallel(direction, SmoothAngle);
}

std::vector<SurfaceForm> FormsOf(const FaceGraph& graph) {
  std::vector<SurfaceForm> forms;
  for (int face = 0; face < graph.NbFaces(); ++face) forms.push_back(FormOf(graph.Face(face)));
  return forms;
}

// Keeps the first of several axes that coincide, so a stepped hole gives one axis.
std::vector<gp_Ax1> RoundAxesOf(const std::vector<SurfaceForm>& forms) {
  std::vector<gp_Ax1> axes;
  for (const SurfaceForm& form : forms) {
    if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Cone && form.kind != SurfaceKind::Torus)
      continue;
    const auto isSame = [&](const gp_Ax1& axis) { return AreOneAxis(axis, form.frame.Axis()); };
    if (std::ranges::none_of(axes, isSame)) axes.push_back(form.frame.Axis());
  }
  return axes;
}

// Heights are signed and counted from the given point. Without faces the result is inverted, with
// low at 1e100 and high at -1e100, so callers need at least one face.
std::pair<double, double> ExtentOf(const std::vector<TopoDS_Face>& faces, const gp_Pnt& from, const gp_Dir& direction) {
  double low = 1e100, high = -1e100;
  const auto isBeyond = [&](double at) { return at < low || at > high; };
  const auto add = [&](double at) { low = std::min(low, at), high = std::max(high, at); };
  const gp_Ax1 axis(from, direction);
  for (const TopoDS_Face& face : faces) {
    for (const TopoDS_Edge& edge : EachEdge(face))
      for (double fraction : {0.0, 0.25, 0.5, 0.75, 1.0})
        if (!BRep_Tool::Degenerated(edge)) add(HeightOver(axis, PointAt(edge, fraction)));
    if (FormOf(face).kind == SurfaceKind::Plane) continue;
    // Edges come first, so that LocateInFace is asked just for grid places that would widen the
    // range. Places off the trimmed face must not count.
    for (const gp_Pnt2d& place : FaceRange(face).Grid({0, 0.5, 1}))  // a round bottom reaches beyond its border
      if (const double at = HeightOver(axis, PointAt(face, place)); isBeyond(at) && LocateInFace(face, place) <= 0)
        add(at);
  }
  return {low, high};
}

bool RunsAlong(const TopoDS_Face& face, const gp_Dir& direction) {
  return RunsAlong(face, FormOf(face), direction);
}

// The angle in radians by which the outward normal leans towards the direction: 0 for an upright
// wall, about 0.52 (30 degrees) where their product is 0.5. One place is enough, because planes
// and round faces about that direction lean the same everywhere. Other faces give nothing.
std::optional<double> SlopeAlong(const TopoDS_Face& face, const gp_Dir& direction) {
  const SurfaceForm form = FormOf(face);
  const bool isRound = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
  const bool isEven =
      form.kind == SurfaceKind::Plane || (isRound && form.frame.Direction().IsParallel(direction, NearlySameDirection));
  if (!isEven) return {};
  // Rounding may push the product slightly past 1, where asin would give no number.
  return std::asin(std::clamp(OutwardNormal(face, InnerParameter(face)).Dot(direction), -1., 1.));
}

std::vector<WallDirection> WallDirections(const FaceGraph& graph) {
  const std::vector<SurfaceForm> forms = FormsOf(graph);
  std::vector<double> areas;
  for (int face = 0; face < graph.NbFaces(); ++face) areas.push_back(MeasureArea(graph.Face(face)).amount);
  std::vector<std::pair<double, WallDirection>> found;
  for (const gp_Dir& direction : CandidateDirections(graph, forms)) {
    std::pair<double, WallDirection> one{0, {direction, {}}};
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (RunsAlong(graph.Face(face), forms[face], direction)) {
        one.first += areas[face];
        one.second.walls.push_back(graph.Face(face));
      }
    // One wall alone does not make a direction.
    if (one.second.walls.size() > 1) found.push_back(std::move(one));
  }
  std::ranges::stable_sort(found, [](auto& a, auto& b) { return a.first > b.first * (1 + 1e-9); });
  std::vector<WallDirection> directions;
  for (auto& [area, one] : found) directions.push_back(std::move(one));
  return directions;
}

// Collects the angles of the outward normals about the direction and asks for a sector wider than
// ZavMathPI. The four walls of a square pocket have normals a quarter turn apart, which span three
// quarters of a turn; the two sides of an open groove span just half of one and fail.
bool GoAround(const std::vector<TopoDS_Face>& walls, const gp_Dir& direction) {
  constexpr int Places = 16;
  const gp_Ax2 frame(gp_Pnt(), direction);
  std::vector<double> ways;
  for (const TopoDS_Face& wall : walls) {
    const FaceRange range(wall);
    for (int i = 0; i < Places; ++i)
      ways.push_back(AngleAbout(frame, gp_Vec(OutwardNormal(wall, range.At((i + 0.5) / Places, 0.5)))));
  }
  return !ways.empty() && SectorOf(ways).angle > ZavMathPI + SmoothAngle;
}

// Tries several directions, keeps the one along which the most faces run, then measures the depth
// and sorts the faces. The feature must have at least one contour edge and one base, as the first
// of each is read unchecked.
std::optional<Extrusion> ExtrusionOf(const FormFeature& feature) {
  Extrusion extrusion;
  extrusion.adds = feature.kind == FormKind::Boss || feature.kind == FormKind::Pad;
  extrusion.contour = feature.contour;
  extrusion.supports = feature.bases;
  extrusion.exits = feature.exits;
  const gp_Pnt start = MiddlePoint(feature.contour[0]);

  // Mostly across the base; on a round one, along the walls. Of both the axis of a round wall is exact.
  std::vector<gp_Dir> candidates{OutwardNormal(feature.bases[0], start)};
  std::vector<gp_Dir> normals;
  for (const TopoDS_Face& face : feature.faces) {
    const SurfaceForm form = FormOf(face);
    if (form.kind == SurfaceKind::Cylinder) {
      const gp_Dir& axis = form.frame.Direction();
      // A base normal that nearly matches the axis of a round wall gives way to it, so the
      // direction does not take over the small error of the base.
      if (candidates[0].IsParallel(axis, SmoothAngle)) candidates[0] = axis;
      if (std::ranges::none_of(candidates, [&](const gp_Dir& one) { return one.IsParallel(axis, SameDirection); }))
        candidates.push_back(axis);
    }
    if (form.kind == SurfaceKind::Plane) normals.push_back(form.frame.Direction());
  }
  // Two flat walls that are not parallel both run along the cross product of their normals.
  // Parallel ones are passed over, since their product vanishes and has no direction. The limit
  // keeps the search short.
  for (size_t i = 1; i < normals.size() && candidates.size() < 8; ++i)
    if (!normals[i].IsParallel(normals[0], SmoothAngle)) candidates.push_back(normals[0].Crossed(normals[i]));
  size_t most = 0;
  for (const gp_Dir& candidate : candidates) {
    std::vector<TopoDS_Face> walls;
    std::ranges::copy_if(feature.faces, std::back_inserter(walls),
                         [&](const TopoDS_Face& face) { return RunsAlong(face, candidate); });
    // Only a greater count replaces the choice, so on a tie the earlier candidate stays, above all
    // the one across the base.
    if (walls.size() > most) most = walls.size(), extrusion.direction = candidate;
    // More faces run along a slot whose floor or mouth is rounded than stand around it.
    if (candidates.size() > 1 && &candidate == &candidates[0] && GoAround(walls, candidate)) break;
  }
  // No face runs along any candidate, so nothing was swept.
  if (most == 0) return {};

  const auto [low, high] = ExtentOf(feature.faces, start, extrusion.direction);
  // The direction is turned to where the faces reach further. With low = -20 and high = 2 it is
  // reversed, and the depth becomes 20.
  if (high < -low) extrusion.direction.Reverse();
  extrusion.depth = std::max(high, -low);
  // A bent contour belongs to the feature as a whole, and so does a bent border where it comes out again.
  const std::vector<TopoDS_Edge> exits = ExitRims(feature);
  const double begin = BeginOf(feature.contour, feature.bases, extrusion.direction);
  const double origin = Along(start, extrusion.direction);
  // So far the depth counts from the middle of the first contour edge; this moves its start to
  // where the contour begins. With that edge at 10, the beginning at 8 and a depth of 20, the
  // deepest place is at 30 and the depth becomes 22.
  extrusion.depth += origin - begin;
  // Unless a floor tells where it ends.
  const bool hasFloor = std::ranges::any_of(feature.faces, [&](const TopoDS_Face& face) {
    // Measured from the same start as low and high and along the direction as already turned, so
    // the furthest reach is positive here.
    const SurfaceForm form = FormOf(face);
    const double height = gp_Vec(start, form.frame.Location()).Dot(gp_Vec(extrusion.direction));
    return IsAcross(form, extrusion.direction) && std::abs(height - std::max(high, -low)) <= LengthTolerance;
  });
  // The exit rims can only lengthen the sweep, never shorten it.
  if (!hasFloor && !exits.empty())
    extrusion.depth = std::max(extrusion.depth, HeightsAround(exits, extrusion.direction).second - begin);
  // Each face lands in exactly one list: along the direction it is a wall, flat and across it an
  // end, anything else a blend.
  for (const TopoDS_Face& face : feature.faces) {
    const SurfaceForm form = FormOf(face);
    (RunsAlong(face, form, extrusion.direction) ? extrusion.walls
     : IsAcross(form, extrusion.direction)      ? extrusion.ends
                                                : extrusion.blends)
        .push_back(face);
  }
  return extrusion;
}

// Takes each flat face that looks against the direction as the foot of a pad, provided that walls
// adjoin its whole outer border. Holes within the foot do not matter, as just the outer wire is
// followed.
std::vector<Extrusion> OuterPads(const FaceGraph& graph, const gp_Dir& direction) {
  const std::vector<SurfaceForm> forms = FormsOf(graph);
  std::vector<bool> wall(graph.NbFaces());
  for (int face = 0; face < graph.NbFaces(); ++face) wall[face] = RunsAlong(graph.Face(face), forms[face], direction);
  // The normal of a plane is the same everywhere, so any parameters will do, even those outside
  // the face. The form is checked first for that reason.
  const auto faces = [&](int face, int way) {
    return IsAcross(forms[face], direction) && OutwardNormal(graph.Face(face), gp_Pnt2d(0, 0)).Dot(direction) * way > 0;
  };
  std::vector<Extrusion> pads;
  for (int support = 0; support < graph.NbFaces(); ++support) {
    if (!faces(support, -1)) continue;
    Extrusion pad;
    std::vector<int> walls;
    bool enclosed = true;
    for (TopExp_Explorer edge(BRepTools::OuterWire(graph.Face(support)), TopAbs_EDGE); edge.More() && enclosed;
         edge.Next()) {
      const int link = graph.FindLink(edge.Current()), other = link < 0 ? -1 : graph.Across(link, support);
      // An edge without a neighbour, a neighbour that is no wall, or a bend of SmoothAngle or less
      // rules the foot out.
      enclosed = other >= 0 && wall[other] && BendAt(graph, link) > SmoothAngle;
      if (!enclosed) break;
      pad.contour.push_back(graph.Edge(link));
      AddOnce(walls, other);
    }
    const TopoDS_Face outline = enclosed ? FlatFaceIn(BRepTools::OuterWire(graph.Face(support))) : TopoDS_Face();
    if (outline.IsNull()) continue;
    const gp_Pnt start = MiddlePoint(pad.contour[0]);
    // Where something lies seen along the direction: -1 within the outline, 0 on it.
    const FlatRegion region(outline);
    const auto locate = [&](const gp_Pnt& point) { return region.Locate(point); };
    const auto place = [&](int face) { return locate(InnerPoint(graph.Face(face))); };
    const auto standsOnOutline = [&](const TopoDS_Face& face) {
      return std::ranges::all_of(EachEdge(face), [&](auto& edge) { return locate(MiddlePoint(edge)) == 0; });
    };
    // Walls go on around corners that run along the direction, as far as they stand on the outline.
    for (size_t i = 0; i < walls.size(); ++i)
      for (const auto [link, other] : graph.Around(walls[i])) {
        // The list grows while it is walked, so walls found late pass the search on to their own
        // neighbours. Skipping the known ones ends it.
        if (other < 0 || !wall[other] || std::ranges::find(walls, other) != walls.end()) continue;
        const CurveForm corner = FormOf(graph.Edge(link));
        if (corner.kind == CurveKind::Line && corner.frame.Direction().IsParallel(direction, SmoothAngle) &&
            place(other) == 0)
          walls.push_back(other);
      }
    for (int face : walls) pad.walls.push_back(graph.Face(face));
    pad.direction = direction;
    pad.adds = true;
    pad.supports = {graph.Face(support)};
    // Sets the depth to the highest place of the given faces and collects the flat faces at that
    // height that look along the direction and lie inside the outline.
    const auto reach = [&](const std::vector<TopoDS_Face>& upTo) {
      pad.depth = ExtentOf(upTo, start, direction).second;
      for (int exit = 0; exit < graph.NbFaces(); ++exit)
        if (faces(exit, 1) &&
            std::abs(gp_Vec(start, forms[exit].frame.Location()) * gp_Vec(direction) - pad.depth) <= LengthTolerance &&
            place(exit) < 0)
          pad.exits.push_back(graph.Face(exit));
    };
    reach(pad.walls);
    // Where no flat face tells its top, a wall that it shares with something wider does not either.
    std::vector<TopoDS_Face> own;
    // A wall is the pad's own when the middle of each of its edges, seen along the direction,
    // falls on the outline. One that continues into something wider has edges beyond it.
    for (const TopoDS_Face& face : pad.walls)
      if (standsOnOutline(face)) own.push_back(face);
    // This second call replaces the depth. It runs only while the exits are empty, so none can be
    // listed twice.
    if (pad.exits.empty() && !own.empty() && own.size() < pad.walls.size()) reach(own);
    pads.push_back(std::move(pad));
  }
  return pads;
}

// Picks the faces whose outer border touches nothing but the given walls. Borders of holes in them
// are not looked at, and an edge without a neighbour excludes the face.
std::vector<TopoDS_Face> EnclosedFaces(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces,
                                       const std::vector<TopoDS_Face>& walls) {
  const auto isWall = [&](const TopoDS_Shape& edge, const TopoDS_Face& face) {
    const int link = graph.FindLink(edge), other = link < 0 ? -1 : graph.Across(link, graph.FindFace(face));
    return other >= 0 && HasCell(walls, graph.Face(other));
  };
  std::vector<TopoDS_Face> enclosed;
  for (const TopoDS_Face& face : faces)
    if (std::ranges::all_of(EachEdge(BRepTools::OuterWire(face)), [&](auto& edge) { return isWall(edge, face); }))
      enclosed.push_back(face);
  return enclosed;
}

// The wall that would stand upright where a leaning one runs through a place.
static SurfaceForm UprightAt(const SurfaceForm& leaning, const gp_Pnt& place, const gp_Dir& direction) {
  SurfaceForm form = leaning;
  const gp_Ax3& frame = leaning.frame;
  const gp_Vec way(frame.Location(), place), up(direction);
  if (form.kind == SurfaceKind::Plane) {
    // Drops the part of the normal along the direction, then slides the place sideways onto the
    // leaning plane. For a plane through the origin with normal (0.8, 0, 0.6), direction z and
    // place (0, 0, 4), the shift is (-3, 0, 0), and (-3, 0, 4) does lie on the plane. The plane
    // must not be across the direction, or no sideways part remains to divide by.
    const gp_Vec normal(frame.Direction()), across = normal - up * up.Dot(normal);
    form.frame = gp_Ax3(place.Translated(across * (-way.Dot(normal) / across.Dot(normal))), across);
  } else if (form.kind == SurfaceKind::Cone) {
    form.kind = SurfaceKind::Cylinder;
    // The radius is taken at the height of the place: 5 with a half angle of 45 degrees becomes 7
    // at 2 along the axis. The exchange also clears the angle, as the form is a cylinder now.
    form.radius += way.Dot(gp_Vec(frame.Direction())) * std::tan(std::exchange(form.halfAngle, 0));
  }
  return form;
}

// Width and length of a pocket with two parallel flat sides and two round ends; nothing for pads
// or any other set of walls. Leaning walls are first replaced by upright ones at one height, so
// that the same measures apply.
std::optional<SlotSize> SlotSizeOf(const Extrusion& pocket) {
  gp_Pnt mouth;
  if (pocket.draft != 0) {
    // Heights count from the origin, where the place still is, so moving it by one of them puts it
    // level with that end of the walls. Its sideways position does not matter to UprightAt.
    const auto [low, high] = ExtentOf(pocket.walls, mouth, pocket.direction);
    mouth.Translate(gp_Vec(pocket.direction) * (pocket.draft > 0 ? low : high));
  }
  const auto formOf = [&](const TopoDS_Face& wall) {
    return pocket.draft == 0 ? FormOf(wall) : UprightAt(FormOf(wall), mouth, pocket.direction);
  };
  std::vector<SurfaceForm> sides, rounds;  // each once
  for (const TopoDS_Face& wall : pocket.walls) {
    const SurfaceForm form = formOf(wall);
    if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Cylinder) return {};
    std::vector<SurfaceForm>& known = form.kind == SurfaceKind::Plane ? sides : rounds;
    // A side split into several faces still counts as one, or the test for two and two below would
    // fail.
    if (std::ranges::none_of(known, [&](const SurfaceForm& other) { return SameSurface(form, other); }))
      known.push_back(form);
  }
  if (pocket.adds || sides.size() != 2 || rounds.size() != 2) return {};
  const gp_Vec normal(sides[0].frame.Direction());
  SlotSize size;
  size.width = std::abs(gp_Vec(sides[0].frame.Location(), sides[1].frame.Location()) * normal);
  const bool isParallel = sides[0].frame.Direction().IsParallel(sides[1].frame.Direction(), SmoothAngle);
  // An end either fits the width, as radius 5 does for a width of 10, or is a wider hole centred
  // between the sides.
  const auto isEnd = [&](const SurfaceForm& round) {
    if (std::abs(2 * round.radius - size.width) < LengthTolerance) return true;
    // A wider hole there: in the middle between the sides, and its wall reaches beyond both.
    std::vector<TopoDS_Face> hole;
    std::ranges::copy_if(pocket.walls, std::back_inserter(hole),
                         [&](const TopoDS_Face& wall) { return SameSurface(formOf(wall), round); });
    const auto [from, to] = ExtentOf(hole, round.frame.Location(), normal);
    const double off = std::abs(gp_Vec(sides[0].frame.Location(), round.frame.Location()) * normal);
    return to - from > size.width + LengthTolerance && std::abs(off - size.width / 2) < LengthTolerance;
  };
  // The parallel test comes first, since the width means nothing between sides that are not
  // parallel.
  if (!isParallel || !isEnd(rounds[0]) || !isEnd(rounds[1])) return {};
  // From tip to tip: radii of 5 and axes 30 apart give 40. The distance is taken from a line, so
  // it does not matter at which heights the axes are placed.
  size.length =
      rounds[0].radius + gp_Lin(rounds[0].frame.Axis()).Distance(rounds[1].frame.Location()) + rounds[1].radius;
  return size;
}

namespace {

struct End {  // of one radius about one axis
  SurfaceForm form;
  std::vector<TopoDS_Face> faces;
};

// Gathers hollow cylinder faces by surface, so that a round end cut into pieces is one entry with
// several faces.
std::vector<End> RoundEnds(const FaceGraph& graph) {
  std::vector<End> ends;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const SurfaceForm form = FormOf(graph.Face(face));
    if (form.kind != SurfaceKind::Cylinder || !IsHollow(graph.Face(face))) continue;
    auto known = std::ranges::find_if(ends, [&](const End& end) { return SameSurface(end.form, form); });
    if (known == ends.end()) known = ends.insert(known, {form, {}});
    known->faces.push_back(graph.Face(face));
  }
  return ends;
}

// What would have been milled from one end to the other, or nothing.
Prism PathBetween(const End& one, const End& other) {
  const gp_Dir& up = one.form.frame.Direction();
  if (!up.IsParallel(other.form.frame.Direction(), SmoothAngle)) return {};
  const double radius = one.form.radius;
  if (std::abs(radius - other.form.radius) > LengthTolerance) return {};
  const gp_Pnt& from = one.form.frame.Location();
  auto [low, high] = ExtentOf(one.faces, from, up);
  // Measured from the first end along its own axis, so both ranges can be joined even if the other
  // axis points the opposite way.
  const auto [otherLow, otherHigh] = ExtentOf(other.faces, from, up);
  low = std::min(low, otherLow), high = std::max(high, otherHigh);
  const gp_Pnt start = from.Translated(gp_Vec(up) * low);
  gp_Vec way(from, other.form.frame.Location());
  // Without its part along the axis, the way lies in the plane of the profile, and the border
  // closes at one height.
  way -= gp_Vec(up) * way.Dot(up);
  if (way.Magnitude() <= LengthTolerance || high - low <= LengthTolerance) return {};
  const gp_Vec ahead = way.Normalized() * radius, aside = gp_Vec(up).Crossed(ahead);
  // For radius 5 and a way of 30 along x, the corners are (0, -5), (30, -5), (30, 5) and (0, 5).
  // The arcs pass through (35, 0) and (-5, 0), and these middle points make them bulge outwards.
  const gp_Pnt end = start.Translated(way), corners[] = {start.Translated(-aside), end.Translated(-aside),
                                                         end.Translated(aside), start.Translated(aside)};
  BRepBuilderAPI_MakeWire border;
  border.Add(BRepBuilderAPI_MakeEdge(corners[0], corners[1]));
  border.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[1], end.Translated(ahead), corners[2]).Value()));
  border.Add(BRepBuilderAPI_MakeEdge(corners[2], corners[3]));
  border.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[3], start.Translated(-ahead), corners[0]).Value()));
  return {FlatFaceIn(border.Wire()), up, high - low};
}

// The side of the material tells whether a face bounds what was milled, or only touches it from without.
bool LooksInto(const Prism& path, const TopoDS_Face& face) {
  const gp_Pnt place = InnerPoint(face);
  // A small step along the outward normal leaves the material. If it ends strictly inside the
  // path, the face bounds the path; a step from the face itself would still be on the surface.
  const gp_Pnt beside = place.Translated(gp_Vec(OutwardNormal(face, place)) * (3 * LengthTolerance));
  return path.Holds(beside) && path.Locate(beside) == Prism::Apart;
}

}  // namespace

// Tries each pair of round ends once and keeps the paths that are empty of other faces and whose
// walls, after sorting out, still measure as a slot.
std::vector<Extrusion> SlotsBetweenEnds(const FaceGraph& graph) {
  const std::vector<End> ends = RoundEnds(graph);
  std::vector<gp_Pnt> inner;
  for (int face = 0; face < graph.NbFaces(); ++face) inner.push_back(InnerPoint(graph.Face(face)));
  std::vector<Extrusion> slots;
  for (size_t i = 0; i < ends.size(); ++i)
    for (size_t k = i + 1; k < ends.size(); ++k) {
      Prism path = PathBetween(ends[i], ends[k]);
      // Something stands in a groove that runs all around.
      const auto standsIn = [&](const gp_Pnt& place) {
        return path.Holds(place) && path.Locate(place) == Prism::Apart;
      };
      // An inner point of some face strictly inside the path means that material is left there, so
      // nothing was milled straight through.
      if (path.profile.IsNull() || std::ranges::any_of(inner, standsIn)) continue;
      Extrusion slot = ExtrusionOf(path, false, graph);
      const auto isOutside = [&](const TopoDS_Face& face) { return !LooksInto(path, face); };
      // This must come before SlotSizeOf, which would count a wall that merely touches the path as
      // a third side and refuse the slot.
      std::erase_if(slot.walls, isOutside), std::erase_if(slot.ends, isOutside);
      if (!SlotSizeOf(slot)) continue;
      // Without a floor, the flat faces across the direction that adjoin the walls are its exits;
      // AddOnce is needed because several walls share them.
      if (slot.ends.empty())  // it comes out where its walls end
        for (const TopoDS_Face& wall : slot.walls)
          for (const auto [link, other] : graph.Around(graph.FindFace(wall)))
            if (other >= 0 && IsAcross(FormOf(graph.Face(other)), path.direction))
              AddOnce(slot.exits, graph.Face(other));
      slots.push_back(std::move(slot));
    }
  return slots;
}

}  // namespace kernel
