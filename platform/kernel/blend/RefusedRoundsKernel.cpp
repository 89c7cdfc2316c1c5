/*
 * Finds rounds and bevels that the builder would fail on, hang on or get wrong, partly before the
 * build and partly from its result. The checks before it work on the FaceGraph, where a link
 * stands for an edge with its two faces and two corners; some throw a KernelFailure that names the
 * edge, others only answer the caller. Several of them use link numbers without a test, so the
 * edges have to pass CheckEdges first. The checks after the build compare the new faces in the
 * result with the edges and widths that were asked for.
 */
#include "RefusedRoundsKernel.h"

#include <Geom_Plane.hxx>
#include <TopTools_MapOfShape.hxx>
#include <gp_Lin.hxx>

#include "BevelSectionsKernel.h"
#include "BoxKernel.h"
#include "GainKernel.h"
#include "OutcomeKernel.h"
#include "RibbonGroups.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// Two edges of one smooth chain give a single chain, as the second is already in the set. The set
// ignores orientation, so a reversed edge counts as the same.
std::vector<std::vector<TopoDS_Edge>> ChainsOf(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges) {
  std::vector<std::vector<TopoDS_Edge>> chains;
  TopTools_MapOfShape seen;
  for (const TopoDS_Edge& edge : edges) {
    if (seen.Contains(edge)) continue;
    for (const TopoDS_Edge& next : chains.emplace_back(SmoothChain(graph, edge))) seen.Add(next);
  }
  return chains;
}

// Where the borders of two pockets touch, the builder would follow them without end.
static bool ComesByTwice(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain) {
  // A chain that passes a corner leaves two edge ends there, and so does a closed edge at its only
  // corner. Three or more mean that it comes by again, as the four in the middle of a figure of
  // eight.
  std::map<int, int> ends;  // by corner
  for (const TopoDS_Edge& next : chain) {
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(next)];
    ends[link.start]++, ends[link.end]++;
  }
  return std::ranges::any_of(ends, [](const auto& corner) { return corner.second > 2; });
}

void CheckEdges(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges) {
  if (edges.empty()) throw KernelFailure("no edge to work on");
  for (const TopoDS_Edge& edge : edges) {
    // A null edge is sorted out before the graph is asked, and an edge with only one face is
    // refused as well.
    const int link = edge.IsNull() ? -1 : graph.FindLink(edge);
    if (link < 0 || graph.Links()[link].second < 0 || graph.Links()[link].crowded)
      throw KernelFailure("the edge does not lie between two faces of the solid", {edge});
  }
  // The chains can hold more edges than were given, so a corner passed twice may lie far from the
  // chosen edge.
  for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, edges))
    if (ComesByTwice(graph, chain)) throw KernelFailure("the edge runs on through one corner twice", {chain.front()});
}

namespace {

// Where a ball that rolls along an edge touches the face, up to its curvature. Nothing where the faces run on smoothly.
std::optional<gp_Pnt> ContactAt(const FaceGraph& graph, int link, double share, const TopoDS_Face& face,
                                const TopoDS_Face& other, double radius) {
  const TopoDS_Edge& edge = graph.Edge(link);
  const double parameter = ParameterAt(edge, share), bend = BendAt(graph, link, share);
  const gp_Vec normal = OutwardNormal(face, ParameterOn(face, edge, parameter));
  const gp_Vec across = OutwardNormal(other, ParameterOn(other, edge, parameter));
  // This is the part of the other normal that lies in the face, turned to point from the edge into
  // it. On a box with normals (0,0,1) above and (1,0,0) beside, it is (-1,0,0) on the top; at an
  // inner corner the sign flips.
  const gp_Vec inwards = (normal * normal.Dot(across) - across) * (bend > 0 ? 1 : -1);
  if (inwards.Magnitude() < SmoothAngle) return {};
  // The ball touches a flat face at radius times the tangent of half the bend: at 90 degrees a
  // radius of 5 gives 5, at 60 degrees about 2.89.
  const gp_Vec way = inwards.Normalized() * (radius * std::tan(std::abs(bend) / 2));
  return BRepAdaptor_Curve(edge).Value(parameter).Translated(way);
}

// The same where a face bends a good deal on the way there, as below a deep dent: the ball grows from the edge on.
std::optional<gp_Pnt> BentContactAt(const FaceGraph& graph, int link, double share, const TopoDS_Face& face,
                                    const TopoDS_Face& other, double radius) {
  constexpr int Steps = 12;
  const TopoDS_Edge& edge = graph.Edge(link);
  const double parameter = ParameterAt(edge, share), out = BendAt(graph, link, share) > 0 ? -1 : 1;
  const gp_Pnt at = BRepAdaptor_Curve(edge).Value(parameter);
  const Sheet sheets[] = {Sheet(BRep_Tool::Surface(face)), Sheet(BRep_Tool::Surface(other))};
  // This plane stands square to the edge and keeps the centre of the ball in the cross-section at
  // that point.
  const Sheet across(new Geom_Plane(at, TangentAt(edge, parameter)));
  std::vector<SheetNear> near;
  gp_Vec normals[2];
  double sides[2];
  for (const int i : {0, 1}) {
    const TopoDS_Face& own = i == 0 ? face : other;
    const gp_Pnt2d foot = ParameterOn(own, edge, parameter);
    normals[i] = OutwardNormal(own, foot);
    // The ball lies inside the solid at an outer edge and outside at an inner one. The natural
    // normal of a surface may point either way, so the sign is taken against the outward normal of
    // the face.
    sides[i] = out * (normals[i].Dot(gp_Vec(sheets[i].FootOf(at, foot).normal)) > 0 ? 1 : -1);
    near.push_back({&sheets[i], foot});
  }
  near.push_back({&across, {}});
  // For two flat faces this is the exact way of the centre, for one twelfth of the radius. With
  // normals at right angles and a radius of 12, it moves by 1 away from each face.
  gp_Vec step = (normals[0] + normals[1]) * (out * radius / Steps / (1 + normals[0].Dot(normals[1])));
  gp_Pnt centre = at;
  for (int i = 1; i <= Steps; i++) {
    // The distance to both faces grows by equal shares, so each search starts close to its answer.
    for (const int side : {0, 1}) near[side].beside = sides[side] * radius * i / Steps;
    const std::optional<gp_Pnt> next = MeetingPoint(centre.Translated(step), near, {});
    if (!next) return {};
    // The last move serves as the guess for the next, and the feet found for this centre as hints,
    // so that the search stays on the same part of a bent surface.
    step = gp_Vec(centre, *next), centre = *next;
    for (const int side : {0, 1}) near[side].hint = sheets[side].FootNear(centre, near[side].hint).parameter;
  }
  return sheets[0].FootNear(centre, near[0].hint).point;
}

// Whether the ball that rolls along an edge would only turn on the spot, so that its way on the face is a point.
bool TurnsOnTheSpot(const FaceGraph& graph, int link, const TopoDS_Face& face, const TopoDS_Face& other,
                    double radius) {
  // Five places along the edge are compared with the first. On the flat end of a cylinder of
  // radius 5, a ball of radius 5 touches the centre from all of them.
  constexpr int STEPS = 4;
  std::optional<gp_Pnt> start;
  for (int i = 0; i <= STEPS; i++) {
    const auto contact = ContactAt(graph, link, double(i) / STEPS, face, other, radius);
    if (!contact) return false;
    if (!start) start = contact;
    if (start->Distance(*contact) > LengthTolerance) return false;
  }
  return true;
}

// Whether a point is a corner of a face where this really ends.
bool IsOuterCorner(const FaceGraph& graph, int face, const gp_Pnt& point) {
  // Corners that only smooth edges reach do not count, since the face goes on there.
  return std::ranges::any_of(graph.LinksOf(face), [&](int link) {
    if (KindOfEdge(graph, link) == EdgeKind::Smooth) return false;
    const TopoDS_Edge& edge = graph.Edge(link);
    return BRep_Tool::Pnt(TopExp::FirstVertex(edge)).Distance(point) < LengthTolerance ||
           BRep_Tool::Pnt(TopExp::LastVertex(edge)).Distance(point) < LengthTolerance;
  });
}

// Whether a point lies beyond a face and all that continue it smoothly, or just in a corner of it.
// Where a leaning wall goes over into a round one, or a face bends away on a long way from the edge, the point lies
// beside that.
bool IsBeyond(const FaceGraph& graph, int face, const gp_Pnt& point, double way) {
  constexpr double BESIDE = 0.5;
  // The list grows while it is walked, by the faces that go on smoothly, so it is read by index.
  std::vector<int> reached{face};
  for (size_t i = 0; i < reached.size(); i++) {
    const SurfaceFoot foot = ProjectOnSurface(graph.Face(reached[i]), point);
    // A foot counts only if it is nearer than half the way: for a way of 4, a surface 2 or more
    // from the point is treated as if the point lay outside.
    const int place = foot.distance < BESIDE * way ? LocateInFace(graph.Face(reached[i]), foot.parameter) : 1;
    // Below zero the point is within the face; at zero it is on its border, which counts as within
    // unless the face really ends in a corner there.
    if (place < 0 || (place == 0 && !IsOuterCorner(graph, reached[i], point))) return false;
    for (const auto [link, next] : graph.Around(reached[i])) {
      if (next >= 0 && std::ranges::find(reached, next) == reached.end() && KindOfEdge(graph, link) == EdgeKind::Smooth)
        reached.push_back(next);
    }
  }
  return true;
}

// Whether the faces beside an edge have a corner as far from it as `reachAt` says, but beside its ends.
bool HasCornerAt(const FaceGraph& graph, int link, const std::function<double(double share)>& reachAt) {
  constexpr double HAIR = 5e-9, END = 1e-6;
  const FaceGraph::Link& own = graph.Links()[link];
  double from = 0, to = 0;
  BRep_Tool::Range(own.edge, from, to);
  Bnd_Box near = BoxOf(own.edge);
  // A cheap box around the edge sorts out most corners before the costly projection; it is wider
  // than the reach because this can vary along the edge.
  near.Enlarge(2 * reachAt(0.5));
  const auto isThere = [&](int vertex) {
    if (near.IsOut(graph.PointOf(vertex))) return false;
    const EdgeFoot foot = ProjectOnEdge(own.edge, graph.PointOf(vertex));
    const double share = (foot.parameter - from) / (to - from);
    // The corner must lie almost exactly on the line where the round would end. For an edge with
    // parameters 0 to 10 and a foot at 4, the share is 0.4, and only the distance to the edge is
    // left to compare with the reach there.
    return share > END && share < 1 - END && std::abs(foot.distance - reachAt(share)) < HAIR;
  };
  for (const int side : {own.first, own.second})
    for (const int border : graph.LinksOf(side))
      if (isThere(graph.Links()[border].start) || isThere(graph.Links()[border].end)) return true;
  return false;
}

// Whether there is one beside an end of the edge, where two straight pieces of a border go on into each other. The
// piece that comes first there may end in it.
bool HasJointBeside(const FaceGraph& graph, int link, double reach) {
  constexpr double Hair = 5e-9;
  const FaceGraph::Link& own = graph.Links()[link];
  const auto isAway = [&](int corner) {
    return std::ranges::any_of(std::array{own.start, own.end}, [&](int end) {
      return std::abs(graph.PointOf(corner).Distance(graph.PointOf(end)) - reach) < Hair;
    });
  };
  const auto wayOf = [&](int border) {
    return gp_Vec(graph.PointOf(graph.Links()[border].start), graph.PointOf(graph.Links()[border].end));
  };
  for (const int side : {own.first, own.second}) {
    std::map<int, std::vector<int>> around;  // straight borders by corner
    for (const int border : graph.LinksOf(side)) {
      const FaceGraph::Link& piece = graph.Links()[border];
      const bool isFirst = std::ranges::any_of(std::array{piece.start, piece.end},
                                               [&](int end) { return end == own.start || end == own.end; });
      // Pieces that touch the edge itself are left out, so only joints further along the border
      // remain.
      if (isFirst || BRepAdaptor_Curve(piece.edge).GetType() != GeomAbs_Line) continue;
      for (const int corner : {piece.start, piece.end}) around[corner].push_back(border);
    }
    // Just two straight pieces may meet there, and pieces stored in opposite directions still
    // count as parallel.
    for (const auto& [corner, borders] : around)
      if (borders.size() == 2 && isAway(corner) && wayOf(borders[0]).IsParallel(wayOf(borders[1]), SmoothAngle))
        return true;
  }
  return false;
}

}  // namespace

// Collects the edge ends at each corner of a chain, once for each side, and refuses the ribbon
// where two of them show that the round finds no room on their faces.
void RefuseLostAtJoint(const FaceGraph& graph, const FilletRibbon& ribbon) {
  struct End {  // of an edge, as one of its sides sees it
    int link, side, across;
    double share;
  };
  const auto meet = [&](int a, int b) {
    return std::ranges::any_of(graph.LinksOf(a), [&](int link) {
      return graph.Across(link, a) == b && KindOfEdge(graph, link) == EdgeKind::Smooth;
    });
  };
  // Two sides form a joint only if a smooth edge connects them and at least one is flat.
  const auto isJoint = [&](int one, int other) {
    return (IsFlat(graph.Face(one)) || IsFlat(graph.Face(other))) && meet(one, other);
  };
  const auto isTooNarrowAt = [&](const End& end, double share) {
    const TopoDS_Face &side = graph.Face(end.side), &across = graph.Face(end.across);
    const TopoDS_Edge& edge = graph.Edge(end.link);
    const auto isBeyond = [&](const gp_Pnt& contact) {
      const double way = contact.Distance(BRepAdaptor_Curve(edge).Value(ParameterAt(edge, share)));
      // At a shallow bend the contact is close to the edge, so the way counts as at least the
      // radius; otherwise hardly any foot would be near enough.
      return IsBeyond(graph, end.side, contact, std::max(way, ribbon.radius));
    };
    const auto contact = ContactAt(graph, end.link, share, side, across, ribbon.radius);
    if (!contact || !isBeyond(*contact)) return false;
    // Between two flat faces the quick contact is exact. For others it only raises the suspicion,
    // and the slower search decides; if that finds no place for the ball, the side counts as too
    // narrow.
    if (IsFlat(side) && IsFlat(across)) return true;
    const auto bent = BentContactAt(graph, end.link, share, side, across, ribbon.radius);
    return !bent || isBeyond(*bent);
  };
  const auto isTooNarrow = [&](const End& end) { return isTooNarrowAt(end, end.share); };
  // Holes beside the edge are passed, and so is a border that the ball just touches.
  std::map<std::pair<int, int>, bool> rims;  // by edge and side
  // A side is a rim if it is too narrow at the start, middle and end of the edge. The answer is
  // kept, as both ends of an edge ask for it.
  const auto isRim = [&](const End& end) {
    const auto [known, isNew] = rims.try_emplace({end.link, end.side});
    if (isNew)
      known->second =
          std::ranges::all_of(std::array{0., 0.5, 1.}, [&](double share) { return isTooNarrowAt(end, share); });
    return known->second;
  };
  for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, ribbon.edges)) {
    if (chain.size() < 2) continue;
    std::map<int, std::vector<End>> known;  // by corner
    for (const TopoDS_Edge& next : chain) {
      const int index = graph.FindLink(next);
      const FaceGraph::Link& link = graph.Links()[index];
      for (const auto& [side, across] : {std::pair(link.first, link.second), std::pair(link.second, link.first)})
        for (const auto& [corner, share] : {std::pair(link.start, 0.), std::pair(link.end, 1.)}) {
          // Each end is compared with those already at its corner and only then added, so a pair
          // is looked at once and never with itself.
          const End own{index, side, across, share};
          // Few sides make a joint, and it takes long to find out whether they are wide enough.
          for (const End& other : known[corner])
            if (side == other.side ? isRim(own) && isRim(other)
                                   : isJoint(side, other.side) && isTooNarrow(own) && isTooNarrow(other))
              throw KernelFailure("the faces beside the edge are too narrow for its round", {next});
          known[corner].push_back(own);
        }
    }
  }
}

// Refuses a radius whose contact lines would lie further from the edge than the corners of the
// solid are apart. For a cube of 10 the limit is about 17.3, so at its right-angled edges a radius
// of 18 is refused.
void RefuseTooLarge(const FaceGraph& graph, const FilletRibbon& ribbon) {
  Bnd_Box box;
  for (const gp_Pnt& corner : graph.Points()) box.Add(corner);
  const double farthest = std::sqrt(box.SquareExtent());
  for (const TopoDS_Edge& edge : ribbon.edges) {
    const int link = graph.FindLink(edge);
    if (link < 0 || graph.Links()[link].second < 0) continue;
    const FaceGraph::Link& sides = graph.Links()[link];
    // Only between flat faces does the tangent of half the bend give the true distance.
    if (IsFlat(graph.Face(sides.first)) && IsFlat(graph.Face(sides.second)) &&
        ribbon.radius * std::tan(std::abs(BendAt(graph, link)) / 2) > farthest)
      throw KernelFailure("the radius is larger than the solid", {edge});
  }
}

// Refuses edges beside a free-form face where the contact of the ball stays in one point, on
// either side of the edge.
void RefuseEndless(const FaceGraph& graph, const FilletRibbon& ribbon) {
  const auto isSimple = [](const TopoDS_Face& face) {
    // The types up to the torus are plane, cylinder, cone, sphere and torus; Bezier, spline and
    // other surfaces come after it.
    return BRepAdaptor_Surface(face, false).GetType() <= GeomAbs_Torus;
  };
  for (const TopoDS_Edge& next : AllEdgesOf<FilletRibbon>(graph, {ribbon})) {
    const int link = graph.FindLink(next);
    const TopoDS_Face &first = graph.Face(graph.Links()[link].first), &second = graph.Face(graph.Links()[link].second);
    if (isSimple(first) && isSimple(second)) continue;
    if (TurnsOnTheSpot(graph, link, first, second, ribbon.radius) ||
        TurnsOnTheSpot(graph, link, second, first, ribbon.radius))
      throw KernelFailure("a free-form edge is bent at the radius of its round", {next});
  }
}

// Gives the radius of a round beside the ends of the ribbon if that is smaller by less than a
// ten-thousandth. For a radius of 5, a neighbour of 4.9998 is taken over, while 4.999 leaves the
// 5.
double RadiusBesideRounds(const FaceGraph& graph, const FilletRibbon& ribbon) {
  constexpr double Hair = 1e-4;  // of the radius; the builder is quick beside all others
  const auto radiusOf = [&](int face) {
    const BRepAdaptor_Surface surface(graph.Face(face), false);
    return surface.GetType() == GeomAbs_Cylinder ? surface.Cylinder().Radius()
           : surface.GetType() == GeomAbs_Torus  ? surface.Torus().MinorRadius()
                                                 : 0;
  };
  // Other surfaces report 0, which is never close enough, and the first match wins.
  for (const TopoDS_Edge& next : AllEdgesOf<FilletRibbon>(graph, {ribbon}))
    for (const TopoDS_Vertex& end : EachVertex(next))
      for (const int face : graph.FacesAt(end))
        if (const double other = radiusOf(face); other < ribbon.radius && other > ribbon.radius * (1 - Hair))
          return other;
  return ribbon.radius;
}

bool EndsInCorner(const FaceGraph& graph, const FilletRibbon& ribbon) {
  // The reach below follows from one radius, so ribbons with several are not examined.
  if (!ribbon.radii.empty()) return false;
  return std::ranges::any_of(AllEdgesOf<FilletRibbon>(graph, {ribbon}), [&](const TopoDS_Edge& next) {
    const int link = graph.FindLink(next);
    const auto reachAt = [&](double share) {
      return ribbon.radius * std::tan(std::abs(BendAt(graph, link, share)) / 2);
    };
    // The reach follows the bend along the edge for corners beside it, while the joint beside an
    // end is measured with the bend in the middle.
    return HasCornerAt(graph, link, reachAt) || HasJointBeside(graph, link, reachAt(0.5));
  });
}

bool EndsInCorner(const FaceGraph& graph, const ChamferRibbon& ribbon) {
  const auto endsAt = [&](const TopoDS_Edge& edge, double length) {
    // A bevel reaches equally far along the whole edge, whatever the bend. A length of zero or
    // less is not set and matches nothing.
    return length > 0 && HasCornerAt(graph, graph.FindLink(edge), [&](double) { return length; });
  };
  return std::ranges::any_of(AllEdgesOf<ChamferRibbon>(graph, {ribbon}), [&](const TopoDS_Edge& next) {
    return endsAt(next, ribbon.length) || endsAt(next, ribbon.otherLength);
  });
}

bool IsSymmetric(const ChamferRibbon& ribbon) {
  // Without an angle, a length of 2 is symmetric alone or with another 2, but not with a 3.
  return ribbon.angle <= 0 && (ribbon.otherLength <= 0 || ribbon.otherLength == ribbon.length);
}

// Answers whether the bevel is pinched on a bent edge, and throws where it is pinched without a
// way to build it. The loop goes on after the first tip, so that a later edge can still be
// refused.
bool HasTip(const FaceGraph& graph, const ChamferRibbon& ribbon) {
  bool hasTip = false;
  for (const TopoDS_Edge& edge : ribbon.edges) {
    const int link = graph.FindLink(edge);
    // An edge whose faces run on smoothly at one end is passed over, as are straight ones, which
    // cannot pinch.
    const bool fadesOut = std::min(std::abs(BendAt(graph, link, 0)), std::abs(BendAt(graph, link, 1))) < SmoothAngle;
    if (fadesOut || FormOf(edge).kind == CurveKind::Line) continue;
    const std::optional<Widths> widths = WidthsBeside(graph, ribbon, edge);
    if (!widths) continue;
    const Stretch stretch(edge, SidesOf(graph, edge), *widths);
    if (!stretch.IsPinched()) continue;
    // Either of the two conditions is enough to keep the pinched edge as a tip.
    if (!stretch.AxisWithin() && !SlopeUnder(graph, ribbon.edges, *widths))
      throw KernelFailure("the edge is bent tighter than the bevel is wide", {edge});
    hasTip = true;
  }
  return hasTip;
}

bool LeavesLedge(const TopoDS_Shape& before, const KernelResult& result, const std::vector<ChamferRibbon>& ribbons) {
  for (const TopoDS_Face& face : NewFacesOf(before, result)) {
    const SurfaceForm form = FormOf(face);
    // The face of a bevel runs along its edge, so its normal is square to that. A new flat face
    // whose normal runs along the edge stands across it instead, as a step at its end.
    for (const ChamferRibbon& ribbon : ribbons)
      for (const TopoDS_Edge& edge : ribbon.edges)
        if (form.kind == SurfaceKind::Plane && FormOf(edge).kind == CurveKind::Line &&
            form.frame.Direction().IsParallel(TangentAt(edge, ParameterAt(edge, 0.5)), SmoothAngle))
          return true;
  }
  return false;
}

// Looks at the middle of each edge and expects the border of a new face at the asked width on both
// sides.
bool KeepsWidths(const TopoDS_Shape& before, const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons,
                 const KernelResult& result, double within) {
  // The boxes are made once, as they are compared with points from all edges.
  std::vector<std::pair<TopoDS_Face, Bnd_Box>> fresh;
  for (const TopoDS_Face& face : NewFacesOf(before, result)) fresh.emplace_back(face, WideBoxOf(face));
  TopTools_MapOfShape seen;
  for (const ChamferRibbon& ribbon : ribbons) {
    const auto isOnBorder = [&](const gp_Pnt& point, double width) {
      // The allowance grows with the width but never falls below half the length tolerance: 0.01
      // of a width of 2 allows 0.02.
      const double tolerance = std::max(within * width, LengthTolerance / 2);
      Bnd_Box near;
      near.Add(point);
      near.Enlarge(tolerance);
      return std::ranges::any_of(fresh, [&](const auto& each) {
        const auto& [face, box] = each;
        return !box.IsOut(near) && ProjectOnSurface(face, point).distance < tolerance &&
               LocateInFace(face, point, tolerance) == 0;
      });
    };
    const auto isAsWide = [&](const TopoDS_Edge& edge) {
      const std::optional<Widths> widths = WidthsBeside(graph, ribbon, edge);
      // Where no widths can be given there is nothing to compare, so the edge passes.
      if (!widths) return true;
      const Stretch stretch(edge, SidesOf(graph, edge), *widths);
      for (const int side : {0, 1}) {
        const gp_Pnt rail = stretch.RailAt(side, 0.5);
        // Only a point within the side face is tested; if the width reaches its border or beyond,
        // the bevel has no border of its own to find there.
        if (LocateInFace(stretch.Beside()[side], rail) < 0 && !isOnBorder(rail, widths->On(side))) return false;
      }
      return true;
    };
    for (const TopoDS_Edge& edge : ribbon.edges)
      for (const TopoDS_Edge& next : SmoothChain(graph, edge))
        if (seen.Add(next) && !isAsWide(next)) return false;
  }
  return true;
}

// Whether an outer edge ends at a flat face on which something stands, flush with a side of the edge.
static bool EndsBelowAForm(const FaceGraph& graph, const TopoDS_Edge& edge, const TopoDS_Vertex& end,
                           const gp_Dir& outwards) {
  const int link = graph.FindLink(edge);
  if (KindOfEdge(graph, link) != EdgeKind::Convex) return false;
  const FaceGraph::Link& own = graph.Links()[link];
  // An inner edge on the border of a face shows that something rises from it.
  const auto hasFoot = [&](int face) {
    return std::ranges::any_of(graph.LinksOf(face),
                               [&](int border) { return KindOfEdge(graph, border) == EdgeKind::Concave; });
  };
  // The face must close the edge at its end: flat, neither of its two sides, and looking outwards
  // along it.
  const auto closes = [&](int face) {
    return face != own.first && face != own.second && IsFlat(graph.Face(face)) && hasFoot(face) &&
           OutwardNormal(graph.Face(face), InnerParameter(graph.Face(face))).IsEqual(outwards, SameDirection);
  };
  // A side that reaches past the end of the edge goes on as the wall of what stands there, so the
  // two are flush.
  const auto goesOn = [&](int side) {
    return CornerReach(graph.Face(side), outwards).second > Along(BRep_Tool::Pnt(end), outwards) + LengthTolerance;
  };
  return (goesOn(own.first) || goesOn(own.second)) && std::ranges::any_of(graph.FacesAt(end), closes);
}

bool RunsOnBesideItsEdge(const FaceGraph& graph, const KernelResult& result, const std::vector<TopoDS_Edge>& edges,
                         double far) {
  return std::ranges::any_of(edges, [&](const TopoDS_Edge& edge) {
    // Only a straight edge without smooth neighbours has an end beyond which its round can be
    // measured.
    if (FormOf(edge).kind != CurveKind::Line || SmoothChain(graph, edge).size() != 1) return false;
    const gp_Lin line(PointAt(edge, 0.), gp_Vec(PointAt(edge, 0.), PointAt(edge, 1.)));
    const auto continues = [&](const FaceGraph::Link& other) {
      return !other.edge.IsSame(edge) && line.Distance(PointAt(other.edge, 0.)) < LengthTolerance &&
             line.Distance(PointAt(other.edge, 1.)) < LengthTolerance;
    };
    // If another edge lies on the same line, new faces beyond the end may belong there, so the
    // edge is not judged.
    if (std::ranges::any_of(graph.Links(), continues)) return false;
    std::vector<std::pair<double, bool>> ends;  // how far it gets beyond each, and whether that is below a form
    for (const TopoDS_Vertex& end : EachVertex(edge)) {
      const gp_Dir outwards = gp_Vec(MiddlePoint(edge), BRep_Tool::Pnt(end));
      double beyond = 0;
      // The faces made from the edge are measured along its direction, and the furthest one
      // counts; an end they do not pass stays at 0.
      for (const TopoDS_Shape& ribbon : result.history->Generated(edge))
        beyond = std::max(beyond, CornerReach(ribbon, outwards).second - Along(BRep_Tool::Pnt(end), outwards));
      ends.emplace_back(beyond, EndsBelowAForm(graph, edge, end, outwards));
    }
    // What stands beyond both ends is one ground: behind a lip on that there would be a groove.
    const bool isLip = std::ranges::all_of(ends, [](const auto& end) { return end.second; });
    // An end below a form allows just the length tolerance, the others `far`. With `far` at 1,
    // getting 0.3 beyond is too much at a single end below a form, but not at a free one or on a
    // lip.
    return std::ranges::any_of(
        ends, [&](const auto& end) { return end.first > (end.second && !isLip ? LengthTolerance : far); });
  });
}

// Compares the change in volume near the first new face with the most that faces of this size
// could account for.
bool TakesTooMuch(const TopoDS_Shape& before, const KernelResult& result, double reach) {
  const std::vector<TopoDS_Face> fresh = NewFacesOf(before, result);
  // Without new faces there is no place to measure at, so nothing is reported.
  if (fresh.empty()) return false;
  double room = 4 * reach * reach * reach;  // at both ends it may run on
  // Each face may account for a layer as thick as the reach. With a reach of 2 and 30 of area, the
  // limit is 32 + 60 = 92.
  for (const TopoDS_Face& face : fresh) room += MeasureArea(face).amount * reach;
  return !SolidChange(before, result.shape).GainNear(fresh[0]).Fits(room);
}

}  // namespace kernel
