/*
 * Turns the rounds and bevels along a solid's edges into straight and turned steps that cut
 * material away or add it. Recognised faces become strips; bevelled mouths get the first pick of
 * them, and strips used as walls there are dropped before the rest go to the finder one by one.
 * For each, the finder cuts a section across the edge, closes it into a border and sweeps it along
 * a line or about an axis. Ball-shaped corners follow as turned steps. Taking the result comes
 * last, since corners between flat faces are filled from places gathered while the straight strips
 * were added.
 */
#include "EdgeStepsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <map>

#include "Cells.h"
#include "ChamferFeaturesKernel.h"
#include "FeaturesKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Cut across: where the strip ends on its sides, and where these meet.
struct Section {
  // The corner is where the sides would meet if the edge were still sharp, so ends and corner
  // enclose what the step cuts or adds.
  gp_Pnt ends[2], corner;
  gp_Vec out[2];  // of the sides, away from what stays as it is
  // The longer of the two sides; it sets how far a step reaches beyond its sides and its ends.
  double Size() const { return std::max(corner.Distance(ends[0]), corner.Distance(ends[1])); }
  void Move(const gp_Trsf& move) {
    for (gp_Pnt* place : {&ends[0], &ends[1], &corner}) place->Transform(move);
    for (gp_Vec& one : out) one.Transform(move);
  }
};
// Starts at a and walks within side A, square to across, until it reaches the plane through b with
// normal B. With across = z, a = (-2, 0) under normal y and b = (0, -2) under normal x, along is
// -x and turn is -1; the way is 2 / -1 = -2, which puts the corner at (0, 0). A cut reaches out
// along the normals into the open, an added step against them into the solid.
std::optional<Section> SectionAt(const gp_Pnt& a, const gp_Dir& normalA, const gp_Pnt& b, const gp_Dir& normalB,
                                 const gp_Dir& across, bool adds) {
  const gp_Vec along = gp_Vec(across).Crossed(gp_Vec(normalA));
  const double turn = along.Dot(gp_Vec(normalB)), way = adds ? -1 : 1;
  // Sides that run on smoothly into each other have no corner, and the division by turn below
  // would blow up.
  if (std::abs(turn) <= SmoothAngle) return {};
  return Section{{a, b},
                 a.Translated(along * (gp_Vec(a, b).Dot(gp_Vec(normalB)) / turn)),
                 {gp_Vec(normalA) * way, gp_Vec(normalB) * way}};
}

// The strip is an arc about a centre, or straight without one. The feature reaches a little beyond the sides: a round
// would meet them in a border without an angle.
constexpr double Beyond = 0.2;  // of its size
// Goes from a out over the corner to b, then back along the strip. The wire is empty if the arc
// cannot be made, so callers test the border before they use it.
TopoDS_Wire BorderOf(const Section& section, const std::optional<gp_Pnt>& centre) {
  const double more = Beyond * section.Size();
  const auto& [a, b] = section.ends;
  // Moves the corner by the same amount off both sides: for unit vectors its product with either
  // one is 1. Sides at a right angle give (1, 1); at 60 degrees between them the sum is divided by
  // 1.5.
  const gp_Vec both = (section.out[0] + section.out[1]) / (1 + section.out[0].Dot(section.out[1]));
  const gp_Pnt border[] = {a, a.Translated(section.out[0] * more), section.corner.Translated(both * more),
                           b.Translated(section.out[1] * more), b};
  std::vector<TopoDS_Edge> edges;
  for (int i = 0; i < 4; ++i) edges.push_back(BRepBuilderAPI_MakeEdge(border[i], border[i + 1]));
  if (!centre) {
    edges.push_back(BRepBuilderAPI_MakeEdge(b, a));
  } else {
    // The arc needs a third point, taken on the ray from the centre through the middle of the
    // chord, which picks the shorter way round. With the centre at (0, 0), a = (2, 0) and b = (0,
    // 2), the chord's middle is (1, 1) and the point is about (1.41, 1.41).
    const gp_Vec arm(*centre, gp_Pnt((a.XYZ() + b.XYZ()) / 2));
    const GC_MakeArcOfCircle arc(b, centre->Translated(arm.Normalized() * centre->Distance(a)), a);
    if (!arc.IsDone()) return {};
    edges.push_back(BRepBuilderAPI_MakeEdge(arc.Value()));
  }
  return ClosedWireOf(edges);
}

// One face of a round or bevel. A convex one lies on an outer edge and becomes a cut; any other
// adds material.
struct Strip {
  TopoDS_Face face;
  bool convex;
  std::vector<TopoDS_Edge> tracks[2] = {}, ends = {};  // its borders on its sides, and the others
};

// Of a `Bone` or a `Bevel`, which may run on around corners.
template <class Strips>
void AddStrips(const FaceGraph& graph, const Strips& whole, std::vector<Strip>& strips) {
  // Each face gets a strip of its own, since a run around corners changes between straight and
  // turned pieces, which need different steps.
  for (const TopoDS_Face& face : whole.faces) {
    Strip strip{face, whole.convex};
    for (const int link : graph.LinksOf(graph.FindFace(face))) {
      const auto isTrack = [&](const std::vector<TopoDS_Edge>& track) {
        return std::ranges::any_of(track, [&](const TopoDS_Edge& one) { return graph.FindLink(one) == link; });
      };
      (isTrack(whole.tracks[0])   ? strip.tracks[0]
       : isTrack(whole.tracks[1]) ? strip.tracks[1]
                                  : strip.ends)
          .push_back(graph.Edge(link));
    }
    // A face must touch both tracks and have a border across them, or there is no section to sweep
    // and no end to judge.
    if (strip.tracks[0].empty() || strip.tracks[1].empty() || strip.ends.empty()) continue;
    // The first edge stands for its whole track. Both must be lines or both circles, with parallel
    // directions, so that one section fits all along; a strip that narrows towards one end is left
    // out.
    const CurveForm one = FormOf(strip.tracks[0][0]), other = FormOf(strip.tracks[1][0]);
    if (one.kind == other.kind && (one.kind == CurveKind::Line || one.kind == CurveKind::Circle) &&
        one.frame.Direction().IsParallel(other.frame.Direction(), SmoothAngle))
      strips.push_back(std::move(strip));
  }
}

std::vector<Strip> StripsIn(const FaceGraph& graph) {
  std::vector<Strip> strips;
  for (const Bone& round : RecogniseFillets(graph).bones) AddStrips(graph, round, strips);
  for (const Bevel& bevel : RecogniseChamfers(graph).chamfers) AddStrips(graph, bevel, strips);
  return strips;
}

// The mouth of a hole or pocket that is bevelled all around, as one cut with leaning sides: where two bevels meet in a
// corner, what one took off its edge reaches into the other's side. Nothing for a border without such corners.
std::optional<Extrusion> BevelledMouth(const FaceGraph& graph, const TopoDS_Face& seat, const TopoDS_Wire& border,
                                       const std::vector<Strip>& strips) {
  // Follows the border edge by edge and takes the face across each as a wall. One extrusion has a
  // single draft and depth, so a wall that differs from those before it rules out the whole mouth.
  Extrusion mouth;
  const gp_Dir up = OutwardNormal(seat, gp_Pnt2d());
  mouth.direction = up.Reversed();
  mouth.supports = {seat};
  mouth.profile = border;
  const gp_Pnt start = FormOf(seat).frame.Location();
  for (const TopoDS_Edge& edge : EachEdge(border)) {
    // Without a face on the other side of the edge there is no wall to lean.
    const int link = graph.FindLink(edge), side = link < 0 ? -1 : graph.Across(link, graph.FindFace(seat));
    if (side < 0) return {};
    const TopoDS_Face& face = graph.Face(side);
    const auto lean = SlopeAlong(face, up);
    // The wall must truly lean: neither flat with the seat nor upright, as a plain pocket's wall
    // is.
    if (!lean || *lean <= SmoothAngle || *lean >= ZavMathPI / 2 - SmoothAngle) return {};
    if (std::ranges::none_of(strips, [&](const Strip& strip) { return strip.convex && strip.face.IsSame(face); }))
      return {};
    // Measured from the seat's plane inwards, to the farthest place of the wall.
    const double depth = ExtentOf({face}, start, mouth.direction).second;
    if (!mouth.walls.empty() &&
        (std::abs(*lean - mouth.draft) > NearlySameDirection || std::abs(depth - mouth.depth) > LengthTolerance))
      return {};
    mouth.draft = *lean, mouth.depth = depth;
    mouth.walls.push_back(face);
  }
  // One inner corner between two walls is enough to need the mouth as a whole. Without any, as
  // around a round hole, the strips can be handled one at a time.
  const auto isWall = [&](int face) { return HasCell(mouth.walls, graph.Face(face)); };
  for (const TopoDS_Face& wall : mouth.walls)
    for (const int link : graph.LinksOf(graph.FindFace(wall)))
      if (isWall(graph.Across(link, graph.FindFace(wall))) && BendAt(graph, link) < -SmoothAngle) return mouth;
  return {};
}
std::vector<Extrusion> BevelledMouths(const FaceGraph& graph, const std::vector<Strip>& strips) {
  std::vector<Extrusion> mouths;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    // A face with a single wire has no inner border, so it cannot hold a mouth.
    if (graph.Face(face).NbChildren() < 2 || FormOf(graph.Face(face)).kind != SurfaceKind::Plane) continue;
    const TopoDS_Wire outer = BRepTools::OuterWire(graph.Face(face));
    for (const TopoDS_Wire& each : EachPart<TopoDS_Wire>(graph.Face(face)))
      if (!each.IsSame(outer))
        if (auto mouth = BevelledMouth(graph, graph.Face(face), each, strips)) mouths.push_back(std::move(*mouth));
  }
  return mouths;
}

// Keeps a reference to the graph, which must outlive it. Adding fills both the found steps and the
// places around corners; a strip or ball that fits no known form adds nothing.
class Finder {
 public:
  explicit Finder(const FaceGraph& graph) : _Graph(graph) {}

  void Add(const Strip& strip) {
    const CurveForm track = FormOf(strip.tracks[0][0]);
    // Strips come with tracks that are both lines or both circles, so whatever is no line has an
    // axis to turn about.
    if (track.kind == CurveKind::Line)
      AddStraight(strip, track.frame.Direction());
    else
      AddTurned(strip, track.frame.Axis());
  }
  // The round corner between three rounds, one of whose edges is square to both others: about that edge's direction.
  void AddCorner(int face) {
    // Looks for one arc, the foot, whose axis is square to those of the two others. Seen along
    // that axis the foot is the ball's equator and the others run up to its pole, so a
    // quarter-round section turned along the foot covers the patch.
    const SurfaceForm ball = FormOf(_Graph.Face(face));
    const gp_Pnt& centre = ball.frame.Location();
    std::vector<int> all = _Graph.LinksOf(face), links;  // an arc may have a short piece beside it
    // Longest first, so that of several pieces on one circle the longest stands for it and the
    // short ones are passed over.
    std::ranges::sort(all, std::greater(), [&](int link) { return MeasureLength(_Graph.Edge(link)).amount; });
    std::vector<CurveForm> arcs;
    for (const int link : all) {
      const CurveForm arc = FormOf(_Graph.Edge(link));
      // Each border must be a great circle of the ball. This also makes parallel axes below mean
      // the same circle.
      if (arc.kind != CurveKind::Circle || arc.frame.Location().Distance(centre) > LengthTolerance) return;
      const auto goesOn = [&](const CurveForm& other) {
        return other.frame.Direction().IsParallel(arc.frame.Direction(), SmoothAngle);
      };
      if (std::ranges::none_of(arcs, goesOn)) links.push_back(link), arcs.push_back(arc);
    }
    if (arcs.size() != 3) return;
    for (std::size_t i = 0; i < 3; ++i) {
      const CurveForm &foot = arcs[i], &one = arcs[(i + 1) % 3], &other = arcs[(i + 2) % 3];
      gp_Dir up = foot.frame.Direction();
      if (!up.IsNormal(one.frame.Direction(), SmoothAngle) || !up.IsNormal(other.frame.Direction(), SmoothAngle))
        continue;
      const gp_Pnt inner = InnerPoint(_Graph.Face(face));
      // The axis must point to the half of the ball where the patch lies, because the section
      // rises from the equator along it.
      if (gp_Vec(centre, inner).Dot(gp_Vec(up)) < 0) up.Reverse();
      const TopoDS_Edge& border = _Graph.Edge(links[i]);
      const BRepAdaptor_Curve curve(border);
      const gp_Dir first(gp_Vec(centre, curve.Value(ParameterAt(border, 0)))),
          last(gp_Vec(centre, curve.Value(ParameterAt(border, 1))));
      const double turn = first.AngleWithRef(last, up);
      // The patch bulges outwards if its outward normal leads away from the centre; then the step
      // cuts, otherwise it fills.
      const bool isConvex = gp_Vec(OutwardNormal(_Graph.Face(face), inner)).Dot(gp_Vec(centre, inner)) > 0;
      // The step turns by a positive angle about the axis, so it begins at whichever end of the
      // foot has the other one ahead of it.
      const gp_Dir start = turn > 0 ? first : last;
      const gp_Vec out = gp_Vec(start) * ball.radius, rise = gp_Vec(up) * ball.radius;
      // For a foot of 90 degrees this is 1 / cos 45 = 1.414. The section's size is the ball's
      // radius r, so the stretched vector moves the side by 0.2 r + 0.414 r, to 1.614 r from the
      // axis, which takes in the sharp corner at 1.414 r.
      const double corner = 1 / std::cos(turn / 2);  // it lies farther from the axis than the ball
      const Section section{{centre.Translated(out), centre.Translated(rise)},
                            centre.Translated(out + rise),
                            {gp_Vec(start) * (1 + (corner - 1) / Beyond), gp_Vec(up)}};
      AddTurn(face, gp_Ax1(centre, up), start, std::abs(turn), !isConvex, BorderOf(section, centre));
      return;
    }
  }
  // To be called once, after all strips are added: a corner needs the places from the strips on
  // both of its sides, and the result is moved out.
  EdgeSteps Take() {
    for (const auto& [link, places] : _Corners) OrNone([&] { FillCorner(link, places); });
    return std::move(_Found);
  }

 private:
  void AddTurn(int face, const gp_Ax1& axis, const gp_Dir& start, double angle, bool adds, const TopoDS_Wire& profile) {
    // A border that encloses no sound face gives no step at all.
    if (SoundFaceIn(profile).IsNull()) return;
    Revolution step;
    step.axis = axis;
    step.start = start;
    step.angle = angle;
    step.isPart = true;
    step.adds = adds;
    step.faces = {_Graph.Face(face)};
    step.profile = profile;
    _Found.turned.push_back(std::move(step));
  }
  // The first edge of the track decides which neighbouring face counts as the side.
  gp_Dir SideAt(const Strip& strip, int side, const gp_Pnt& place) const {
    return OutwardNormal(
        _Graph.Face(_Graph.Across(_Graph.FindLink(strip.tracks[side][0]), _Graph.FindFace(strip.face))), place);
  }
  // Whether a step may go on beyond this end without changing the solid.
  bool GoesOn(const TopoDS_Edge& end, bool adds) const {
    const int link = _Graph.FindLink(end);
    // A positive bend is an outer edge: a cut that runs on past it meets only open space. An added
    // step is the reverse and may run on into the solid behind an inner edge. An edge with a face
    // on one side only gives no leave to go on.
    return link >= 0 && _Graph.Links()[link].second >= 0 && BendAt(_Graph, link) * (adds ? -1 : 1) > SmoothAngle;
  }

  // Whether two flat faces meet there in an edge.
  bool IsFlatCorner(const TopoDS_Edge& end) const {
    const int link = _Graph.FindLink(end);
    const auto isFlat = [&](int face) { return face >= 0 && FormOf(_Graph.Face(face)).kind == SurfaceKind::Plane; };
    return link >= 0 && isFlat(_Graph.Links()[link].first) && isFlat(_Graph.Links()[link].second) &&
           std::abs(BendAt(_Graph, link)) > SmoothAngle;
  }
  // What the steps leave between two flat faces that lean against each other, as bevels do in the corner of a pocket:
  // along the edge in which both meet.
  void FillCorner(int link, std::vector<gp_Pnt> places) {
    // Builds a prism along the edge whose section is a parallelogram with two sides on the two
    // faces, large enough to hold the places where the neighbouring steps stopped.
    const FaceGraph::Link& corner = _Graph.Links()[link];
    for (const double end : {0., 1.}) places.push_back(PointAt(corner.edge, end));
    const gp_Ax3 line = FormOf(corner.edge).frame;
    const gp_Dir& along = line.Direction();
    Extrusion step;
    step.direction = along;
    // In an inner corner the strips were cuts, and what is left must be cut too; at an outer edge
    // the strips added material, and so does this.
    step.adds = BendAt(_Graph, link) > 0;
    step.walls = {_Graph.Face(corner.first), _Graph.Face(corner.second)};
    const gp_Vec normals[2] = {OutwardNormal(step.walls[0], gp_Pnt2d()), OutwardNormal(step.walls[1], gp_Pnt2d())};
    gp_Vec ways[2];  // on both faces away from the edge, as far as the places lie
    double low = 1e100, high = -1e100, size = 0;
    for (const gp_Pnt& place : places)
      low = std::min(low, Along(place, along)), high = std::max(high, Along(place, along));
    for (const int side : {0, 1}) {
      const gp_Vec& other = normals[1 - side];
      // The other face's normal, flattened into this face, is square to the edge. It leads away
      // from the edge over this face in an inner corner, and the opposite way at an outer one,
      // hence the sign.
      const gp_Vec way = (other - normals[side] * other.Dot(normals[side])).Normalized() * (step.adds ? -1 : 1);
      double reach = 0;
      for (const gp_Pnt& place : places)
        reach = std::max(reach, gp_Vec(line.Location(), place).Dot(other) / way.Dot(other));
      size = std::max(size, reach), ways[side] = way * reach * (1 + Beyond);
    }
    // The same margin lengthwise at both ends: with places from 0 to 10 and a size of 3 it is 0.6,
    // so the prism starts at -0.6 and is 11.2 long.
    const double more = Beyond * size;
    step.depth = high - low + 2 * more;
    const gp_Pnt start = line.Location().Translated(gp_Vec(along) * (low - more - Along(line.Location(), along)));
    step.profile = BRepBuilderAPI_MakePolygon(start, start.Translated(ways[0]), start.Translated(ways[0] + ways[1]),
                                              start.Translated(ways[1]), true);
    if (!SoundFaceIn(step.profile).IsNull()) _Found.straight.push_back(std::move(step));
  }

  // Lays the section at the strip's low end, then settles each end: drawn out where that changes
  // nothing, pulled back where it meets another flat face at a slant, and otherwise left as it is.
  void AddStraight(const Strip& strip, const gp_Dir& along) {
    const SurfaceForm form = FormOf(strip.face);
    if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Cylinder) return;
    auto [low, high] = ExtentOf({strip.face}, gp::Origin(), along);
    const gp_Pnt places[2] = {MiddlePoint(strip.tracks[0][0]), MiddlePoint(strip.tracks[1][0])};
    // Slides a place along the edge to a given height, so that both ends of the section lie in one
    // plane across it.
    const auto atHeight = [&](const gp_Pnt& place, double height) {
      return place.Translated(gp_Vec(along) * (height - Along(place, along)));
    };
    std::optional<Section> section =
        SectionAt(atHeight(places[0], low), SideAt(strip, 0, places[0]), atHeight(places[1], low),
                  SideAt(strip, 1, places[1]), along, !strip.convex);
    if (!section) return;
    // Both are kept from before the ends are moved: one tells low ends from high ones, the other
    // is where the section was laid.
    const double middle = (low + high) / 2, start = low;
    bool before = false, after = false;
    std::vector<int> corners;  // where it meets another face at a slant
    for (const TopoDS_Edge& end : strip.ends) {
      const bool isLow = Along(MiddlePoint(end), along) < middle;
      if (GoesOn(end, !strip.convex)) {
        (isLow ? before : after) = true;
      } else if (const auto [from, to] = HeightsAround({end}, along, 0);
                 IsFlatCorner(end) && to - from > LengthTolerance) {
        corners.push_back(_Graph.FindLink(end));
        // The strip has its full width only past the slant. If it runs from 0 to 100 and its low
        // end slants over 0 to 2, the step starts at 2, and the piece before that is left for the
        // corner.
        isLow ? low = std::max(low, to) : high = std::min(high, from);
      }
    }
    // Two slants may use up the whole length; then there is no step, and its corners get no places
    // from it.
    if (high - low <= LengthTolerance) return;
    // Waits until all ends are seen, since several may move the same limit. The places mark where
    // the step stops, under the corner's edge, which the strip on the other side shares.
    for (const int corner : corners) {
      const bool isLow = Along(MiddlePoint(_Graph.Edge(corner)), along) < middle;
      for (const gp_Pnt& place : {section->ends[0], section->ends[1], section->corner})
        _Corners[corner].push_back(atHeight(place, isLow ? low : high));
    }
    // Only after the corners have taken their places, for these belong to the strip itself and not
    // to what sticks out.
    if (before) low -= section->Size();
    if (after) high += section->Size();
    gp_Trsf toStart = ShiftBy(gp_Vec(along) * (low - start));
    section->Move(toStart);
    Extrusion step;
    step.direction = along, step.depth = high - low;
    step.adds = !strip.convex;
    step.walls = {strip.face};
    // A flat strip closes with a straight edge. A cylinder's axis may be given at any height, so
    // its centre is brought into the section's plane.
    step.profile = BorderOf(
        *section, form.kind == SurfaceKind::Plane ? std::nullopt : std::optional(atHeight(form.frame.Location(), low)));
    if (!SoundFaceIn(step.profile).IsNull()) _Found.straight.push_back(std::move(step));
  }

  // The counterpart for circular edges: angles about the axis take the place of heights along it.
  // The section is laid in the half-plane through the middle of the first track, where the angle
  // is zero, and is turned back to the start at the end.
  void AddTurned(const Strip& strip, const gp_Ax1& axis) {
    const SurfaceForm form = FormOf(strip.face);
    if (form.kind != SurfaceKind::Cone && form.kind != SurfaceKind::Torus) return;
    if (!form.frame.Direction().IsParallel(axis.Direction(), SmoothAngle)) return;
    const gp_Vec up(axis.Direction());
    // The part of the way from the axis to the place that is square to the axis.
    const auto armTo = [&](const gp_Pnt& place) {
      const gp_Vec way(axis.Location(), place);
      return way - up * way.Dot(up);
    };
    const gp_Pnt places[2] = {MiddlePoint(strip.tracks[0][0]), MiddlePoint(strip.tracks[1][0])};
    const gp_Dir reference(armTo(places[0]));
    const auto turnOf = [&](const gp_Pnt& place) {
      return reference.AngleWithRef(gp_Dir(armTo(place)), axis.Direction());
    };
    double from = 0, to = 0;
    for (const auto& track : strip.tracks)
      for (const TopoDS_Edge& edge : track)
        for (const double fraction : {0., 0.25, 0.5, 0.75, 1.}) {
          const double turn = turnOf(PointAt(edge, fraction));
          from = std::min(from, turn), to = std::max(to, turn);
        }
    // The middle of the second track may lie at another angle than that of the first, so the place
    // and its side's normal are turned into the same half-plane before the section is made.
    const gp_Pnt second = places[1].Rotated(axis, -turnOf(places[1]));
    const gp_Dir normal = SideAt(strip, 1, places[1]).Rotated(axis, -turnOf(places[1]));
    const gp_Dir across(up.Crossed(gp_Vec(reference)));
    std::optional<Section> section =
        SectionAt(places[0], SideAt(strip, 0, places[0]), second, normal, across, !strip.convex);
    if (!section) return;
    // The section's size as an angle at the corner's distance from the axis: a size of 2 at a
    // radius of 20 gives 0.1 radians.
    const double beyond = section->Size() / armTo(section->corner).Magnitude(), middle = (from + to) / 2;
    bool before = false, after = false;
    for (const TopoDS_Edge& end : strip.ends)
      if (GoesOn(end, !strip.convex)) (turnOf(MiddlePoint(end)) < middle ? before : after) = true;
    if (before) from -= beyond;
    if (after) to += beyond;
    // A step that would go all the way round, by itself or with what was added at its ends, is not
    // made here.
    if (to - from >= 2 * ZavMathPI - SmoothAngle) return;
    std::optional<gp_Pnt> centre;
    // The centre of the tube's circle in the section's half-plane. A cone has none, and its strip
    // closes with a straight edge.
    if (form.kind == SurfaceKind::Torus) centre = form.frame.Location().Translated(gp_Vec(reference) * form.radius);
    gp_Trsf toStart;
    toStart.SetRotation(axis, from);
    section->Move(toStart);
    if (centre) centre->Transform(toStart);
    AddTurn(_Graph.FindFace(strip.face), axis, reference.Rotated(axis, from), to - from, !strip.convex,
            BorderOf(*section, centre));
  }

  const FaceGraph& _Graph;
  EdgeSteps _Found;
  std::map<int, std::vector<gp_Pnt>> _Corners;  // by the edge there: around what steps leave
};

}  // namespace

// The mouths are found first, and their walls leave the list, so that no bevel is cut both as part
// of a mouth and by itself. In the result the mouths stand before the other straight steps.
EdgeSteps StepsAtEdges(const FaceGraph& graph) {
  std::vector<Strip> strips = StripsIn(graph);
  std::vector<Extrusion> mouths = BevelledMouths(graph, strips);
  std::erase_if(strips, [&](const Strip& strip) {
    return std::ranges::any_of(mouths, [&](const Extrusion& mouth) { return HasCell(mouth.walls, strip.face); });
  });
  Finder finder(graph);
  for (const Strip& strip : strips) OrNone([&] { finder.Add(strip); });
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (FormOf(graph.Face(face)).kind == SurfaceKind::Sphere) OrNone([&] { finder.AddCorner(face); });
  EdgeSteps steps = finder.Take();
  steps.straight.insert(steps.straight.begin(), mouths.begin(), mouths.end());
  return steps;
}

// Lists the strips as recognised, before any step is tried, so a face may be here although no step
// came of it. Ball corners are not looked for separately.
std::vector<TopoDS_Face> FacesOfEdgeSteps(const FaceGraph& graph) {
  std::vector<TopoDS_Face> faces;
  for (const Strip& strip : StripsIn(graph)) faces.push_back(strip.face);
  return faces;
}

}  // namespace kernel
