/*
 * Changes which faces touch where moved faces no longer meet as before. Either an edge is swapped
 * for one across it, so that the two faces beside it part and those at its ends meet, or a corner
 * of four faces opens into a new edge. Both ways fill in the roles of the faces and then share one
 * path: find the two new corners, check that the faces stay simple around them, trace the edge
 * between, and give it its images on curved faces. Nothing is returned when a step fails, so that
 * callers can try otherwise.
 */
#include "SwapKernel.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "NormalFormKernel.h"
#include "TangencyKernel.h"

Corner NewCorner(const gp_Pnt& point) {
  Corner corner{point, {}};
  BRep_Builder().MakeVertex(corner.next, point, Precision::Confusion());
  return corner;
}

// The piece has to run from start to end: its first parameter belongs to the forward vertex, its
// last to the reversed one.
TopoDS_Edge EdgeBetween(const CurvePiece& piece, const Corner& start, const Corner& end) {
  const BRep_Builder builder;
  TopoDS_Edge edge;
  builder.MakeEdge(edge, piece.curve, Precision::Confusion());
  builder.Add(edge, start.next.Oriented(TopAbs_FORWARD));
  builder.Add(edge, end.next.Oriented(TopAbs_REVERSED));
  builder.Range(edge, piece.first, piece.last);
  return edge;
}

// The new edge runs from the corner on the first parted face to that on the second. A border that
// arrives along the first one therefore goes on forward, and one that arrives along the second
// goes backward.
TopAbs_Orientation Swap::DirectionAfter(const FaceChanges& changes, const TopoDS_Edge& before) const {
  return changes.Bounds(changes.graph.FindLink(before), parted[0]) ? TopAbs_FORWARD : TopAbs_REVERSED;
}

namespace {

// Whether the parted faces draw back, each to its own side.
bool DrawsBack(FaceChanges& changes, const Swap& swap) {
  const gp_Pnt middle = changes.OldPoint(swap.link, 0.5);
  gp_Vec along(changes.OldPoint(swap.link, 0.49), changes.OldPoint(swap.link, 0.51));
  if (changes.Link(swap.link).edge.Orientation() == TopAbs_REVERSED) along.Reverse();
  // Seen from outside, a face lies to the left of its border, so the outward normal crossed with
  // the direction points into it. The second face runs through the same edge the other way, hence
  // the minus.
  const gp_Vec into[2] = {gp_Vec(OutwardNormal(changes.graph.Face(swap.parted[0]), middle)).Crossed(along),
                          gp_Vec(OutwardNormal(changes.graph.Face(swap.parted[1]), middle)).Crossed(-along)};
  // With the first face towards -x and the second towards +x, corners at x = -2 and x = 3 give 5 *
  // 2 > 0: they have drawn apart. Swapped corners would mean that the faces overlap.
  return gp_Vec(swap.corners[0].point, swap.corners[1].point).Dot(into[1] - into[0]) > 0;
}

// In an opened corner, a smooth edge between a face that parts and one of those that meet.
struct Seam {
  int link, met;
};
// Looks at opened corners only, where both ends are the same vertex; a swapped edge gives none.
std::optional<Seam> SeamAt(FaceChanges& changes, const Swap& swap, int side) {
  if (swap.link >= 0) return {};
  for (int link : changes.graph.LinksAt(swap.ends[0]))
    for (int met : {0, 1})
      if (changes.Bounds(link, swap.parted[side]) && changes.Bounds(link, swap.met[met]) && changes.IsSmooth(link))
        return Seam{link, met};
  return {};
}

// Whether the new edge leaves a smooth one towards the face that it bounds.
bool LeavesInto(FaceChanges& changes, const Swap& swap, int side, const Seam& seam) {
  const int face = swap.met[seam.met];
  const TopoDS_Edge edge = changes.graph.EdgeOn(seam.link, face);
  const bool atStart = changes.EndsOf(seam.link)[0].IsSame(swap.ends[0]);
  // Both steps go with the curve, at whichever end the corner is. The orientation on the face then
  // decides which way its border really runs.
  gp_Vec along(changes.OldPoint(seam.link, atStart ? 0 : 0.99), changes.OldPoint(seam.link, atStart ? 0.01 : 1));
  if (edge.Orientation() == TopAbs_REVERSED) along.Reverse();
  const gp_Vec into = gp_Vec(OutwardNormal(changes.graph.Face(face), BRep_Tool::Pnt(swap.ends[0]))).Crossed(along);
  return gp_Vec(swap.corners[side].point, swap.corners[1 - side].point).Dot(into) > 0;
}

// Whether the faces that now meet stay simple around the new edge.
bool FitsIn(FaceChanges& changes, const Swap& swap) {
  const auto first = SeamAt(changes, swap, 0), second = SeamAt(changes, swap, 1);
  // Where faces touch smoothly, the crossing of three surfaces tells little, so the direction of
  // the new edge decides instead.
  if (first || second)
    return (!first || LeavesInto(changes, swap, 0, *first)) && (!second || LeavesInto(changes, swap, 1, *second));
  for (int end : {0, 1}) {
    const gp_Pnt old = BRep_Tool::Pnt(swap.ends[end]);
    std::vector<SheetNear> faces;
    for (int face : {swap.parted[0], swap.parted[1], swap.met[end]})
      faces.push_back({&changes.SheetOf(face), changes.HintAt(face, swap.ends[end])});
    // This is where the parted faces would still meet the third one. Without such a point there is
    // nothing to compare with, and only a swapped edge whose faces draw back is accepted.
    const std::optional<gp_Pnt> crossing = MeetingPoint(old, faces, {});
    if (!crossing) return swap.link >= 0 && DrawsBack(changes, swap);
    // Two edges that both ran on beyond the point where they cross would tie a knot.
    int beyond = 0;
    for (int side : {0, 1})
      for (int link : changes.graph.LinksAt(swap.ends[end])) {
        // Leaves just the edge between the face that meets and the parted face of this side, which
        // will end in the new corner of that side.
        if (link == swap.link || !changes.Bounds(link, swap.met[end]) || !changes.Bounds(link, swap.parted[side]))
          continue;
        const bool atStart = changes.EndsOf(link)[0].IsSame(swap.ends[end]);
        const gp_Vec outwards(changes.OldPoint(link, atStart ? 0.01 : 0.99), changes.OldPoint(link, atStart ? 0 : 1));
        beyond += gp_Vec(*crossing, swap.corners[side].point).Dot(outwards) > 0;
      }
    if (beyond == 2) return false;
  }
  return true;
}

// The swap with its new edge, when there is one.
std::optional<Swap> Meet(FaceChanges& changes, Swap swap) {
  // The search for new points starts from the old place: the corner that opens, or the middle of
  // the edge that goes.
  const gp_Pnt middle = swap.link < 0 ? BRep_Tool::Pnt(swap.ends[0]) : changes.OldPoint(swap.link, 0.5);
  const Sheet &one = changes.SheetOf(swap.met[0]), &other = changes.SheetOf(swap.met[1]);
  const gp_Pnt2d hints[2] = {changes.HintAt(swap.met[0], swap.ends[0]), changes.HintAt(swap.met[1], swap.ends[1])};
  const Sheet::Foot foot = one.FootOf(middle, hints[0]);
  std::vector<SheetNear> between = {{&one, hints[0]}, {&other, hints[1]}};
  CurvePiece seam;
  std::vector<const CurvePiece*> guides;
  // Two pieces of one surface meet anywhere on it: where the edge was.
  if (std::abs(other.FootOf(foot.point, hints[1]).distance) < SAME_PLACE && one.Type() == other.Type() &&
      one.Adaptor().IsUPeriodic()) {
    // Such surfaces have no crossing to compute, so the line of constant U through the foot takes
    // their place as guide, and both sheets are dropped from the search.
    seam.curve = one.Surface()->UIso(foot.parameter.X());
    guides = {&seam};
    between.clear();
  }
  for (int side : {0, 1}) {
    std::vector<SheetNear> faces = between;
    faces.push_back({&changes.SheetOf(swap.parted[side]), changes.HintAt(swap.parted[side], swap.ends[0])});
    std::optional<gp_Pnt> point;
    if (const auto seam = SeamAt(changes, swap, side)) {
      // Surfaces that touch along a smooth edge do not cross there. The corner is sought on the
      // curve where they touch, at the other one of the faces that meet.
      const CurvePiece guide = TouchingCurve(changes, seam->link);
      const int across = 1 - seam->met;
      point = MeetingPoint(middle, {{&changes.SheetOf(swap.met[across]), hints[across]}}, {&guide});
    } else {
      point = MeetingPoint(middle, faces, guides);
    }
    if (!point) return {};
    swap.corners[side] = NewCorner(*point);
  }
  const gp_Pnt &from = swap.corners[0].point, &to = swap.corners[1].point;
  // Corners that coincide would leave an edge without length.
  if (from.Distance(to) < Precision::Confusion() || !FitsIn(changes, swap)) return {};

  // Points on the straight line between the corners are drawn onto both faces, or onto the guide.
  // Where that fails, the point on the straight line stands.
  const auto at = [&](double fraction) {
    const gp_Pnt guess = from.Translated(gp_Vec(from, to) * fraction);
    return MeetingPoint(guess, between, guides).value_or(guess);
  };
  const CurvePiece piece = CurveThrough(at);
  swap.edge = EdgeBetween(piece, swap.corners[0], swap.corners[1]);
  for (int end : {0, 1}) {
    const int face = swap.met[end];
    // An edge on a plane needs no stored image, since it can be projected whenever it is asked
    // for.
    if (changes.SheetOf(face).Type() == GeomAbs_Plane) continue;
    const Support& support = changes.SupportOf(face);
    // Walks the border of the face for the edge that ends in the old corner, as the new edge comes
    // right after it. Orienting the face forward makes its border run as its surface has it,
    // however the face lies in the solid.
    TopExp_Explorer before(changes.graph.Face(face).Oriented(TopAbs_FORWARD), TopAbs_EDGE);
    while (!TopExp::LastVertex(TopoDS::Edge(before.Current()), true).IsSame(swap.ends[end])) before.Next();
    AddImage(TopoDS::Edge(swap.edge.Oriented(swap.DirectionAfter(changes, TopoDS::Edge(before.Current())))),
             ImageOn(changes.SheetOf(face), piece, hints[end]), support.surface, support.location);
  }
  AdmitDeviation(swap.edge);
  return swap;
}

}  // namespace

// Needs exactly three edges at each end, so that just one face beside the two parted ones lies
// there. With more, it would not be clear which face is to meet the one at the other end.
std::optional<Swap> SwapAcross(FaceChanges& changes, int link) {
  const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
  Swap swap{link, {ends[0], ends[1]}, {changes.Link(link).first, changes.Link(link).second}, {-1, -1}, {}, {}};
  for (int end : {0, 1}) {
    const std::vector<int> around = changes.graph.LinksAt(ends[end]);
    if (around.size() != 3) return {};
    for (int side : around)
      for (int face : {changes.Link(side).first, changes.Link(side).second})
        if (face != swap.parted[0] && face != swap.parted[1]) swap.met[end] = face;
  }
  // A missing face cannot take part, and a face cannot get an edge with itself.
  if (swap.met[0] < 0 || swap.met[1] < 0 || swap.met[0] == swap.met[1]) return {};
  return Meet(changes, swap);
}

// Of four faces A, B, C, D around the corner, either A and C part and B and D get the new edge, or
// the other way round. The first way that passes all checks is taken.
std::optional<Swap> OpenCorner(FaceChanges& changes, const TopoDS_Vertex& vertex) {
  const std::vector<int> around = changes.graph.LinksAt(vertex);
  if (around.size() != 4) return {};
  const int first = changes.Link(around[0]).first, second = changes.Link(around[0]).second;
  // The opposite face shares none of the four edges with the given one. The face itself drops out
  // too, as it shares its own edges.
  const auto opposite = [&](int face) {
    for (int link : around)
      for (int other : {changes.Link(link).first, changes.Link(link).second})
        if (std::none_of(around.begin(), around.end(),
                         [&](int l) { return changes.Bounds(l, face) && changes.Bounds(l, other); }))
          return other;
    return -1;
  };
  const int third = opposite(first), fourth = opposite(second);
  if (third < 0 || fourth < 0 || third == fourth) return {};
  // The link of -1 marks an opened corner for the steps that follow, and the vertex stands for
  // both ends.
  if (auto swap = Meet(changes, {-1, {vertex, vertex}, {first, third}, {second, fourth}, {}, {}})) return swap;
  return Meet(changes, {-1, {vertex, vertex}, {second, fourth}, {first, third}, {}, {}});
}
