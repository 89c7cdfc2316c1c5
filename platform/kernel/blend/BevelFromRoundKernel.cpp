/*
 * Makes a bevel by way of a fillet: RoundAsWide finds the radii at which a round touches both
 * sides at the asked length, Fillet builds it, and Straightener puts a ruled face in the place of
 * each round. The round's long edges stay as the bevel's rails, so the faces beside them keep
 * their borders, while the arcs across become lines. The two histories are chained, which leads
 * from the original edges to the bevels. The end result must be one solid and a sound change, else
 * nothing is returned.
 */
#include "BevelFromRoundKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomFill.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <set>

#include "FaceBorderKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The round that touches both sides this far from the edges, which may change their angle on the way.
std::optional<FilletRibbon> RoundAsWide(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain, double length) {
  constexpr int Steps = 4;
  FilletRibbon round{chain};
  double total = 0, run = 0, least = 1e100, most = 0;
  for (const TopoDS_Edge& edge : chain) total += MeasureLength(edge).amount;
  for (const TopoDS_Edge& edge : chain) {
    const double own = MeasureLength(edge).amount;
    for (int i = 0; i <= Steps; i++) {
      const double at = double(i) / Steps;
      const double bend =
          std::abs(BendAt(graph, graph.FindLink(edge), edge.Orientation() == TopAbs_REVERSED ? 1 - at : at));
      // Where the sides are nearly smooth the tangent below nears zero and the radius would grow
      // without bound.
      if (bend < SmoothAngle) return {};
      // A round of radius r touches the sides at r * tan(bend / 2) from the edge. For length 2, a
      // bend of 90 degrees gives 2 and one of 60 degrees about 3.46.
      const double radius = length / std::tan(bend / 2);
      // The place is a share of the whole chain: with edges 1 and 3 long, the second starts at
      // 0.25. Both edges give a radius at their joint.
      round.radii.emplace_back((run + at * own) / total, radius);
      least = std::min(least, radius), most = std::max(most, radius);
    }
    run += own;
  }
  // Radii that differ by less than one part in ten thousand, such as 10 and 10.0005, count as one
  // constant radius.
  if (most < (1 + 1e-4) * least) round.radius = most, round.radii.clear();
  return round;
}

// Puts bevels in the place of rounds.
class Straightener {
 public:
  // The graph is that of the filleted solid, so `rounds` must be its faces. All of them are to be
  // known before the first bevel is made, as an edge between two rounds is treated differently
  // from one beside a face that stays.
  explicit Straightener(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& rounds)
      : _Solid(solid), _Graph(solid) {
    for (const TopoDS_Face& round : rounds) _Rounds.insert(_Graph.FindFace(round));
  }

  // Null when a round cannot become one.
  KernelResult Run() {
    BRepTools_ReShape change;
    std::vector<std::pair<TopoDS_Shape, TopoDS_Shape>> images;
    for (const int round : _Rounds) {
      const TopoDS_Face bevel = BevelOf(round);
      if (bevel.IsNull()) return {};
      images.emplace_back(_Graph.Face(round), bevel);
    }
    // This must follow the loop above, since making the bevels is what fills `_Lines`.
    for (TopTools_DataMapOfShapeShape::Iterator it(_Lines); it.More(); it.Next())
      images.emplace_back(it.Key(), it.Value());
    for (const auto& [old, now] : images)  // the surfaces may point the other way
      change.Replace(old.Oriented(TopAbs_FORWARD), old.Orientation() == TopAbs_REVERSED ? now.Reversed() : now);
    const auto modified = [&](const TopoDS_Shape& cell) {
      TopTools_ListOfShape found;
      for (const auto& [old, now] : images)
        if (cell.IsSame(old)) found.Append(now);
      return found;
    };
    // Bevels count as modified rounds, not as generated, so the history from edge to round carries
    // on to them.
    return OutcomeOf({_Solid}, change.Apply(_Solid), {modified, [](auto&) { return TopTools_ListOfShape(); }});
  }

 private:
  // An arc across the round becomes a line; null where a face that stays could not follow it.
  TopoDS_Edge LineFor(int link, int round) {
    // Taken forward, the arc gives the same key and direction whichever round asks, and two
    // adjoining rounds share one line.
    const TopoDS_Edge arc = TopoDS::Edge(_Graph.Links()[link].edge.Oriented(TopAbs_FORWARD));
    if (const TopoDS_Shape* known = _Lines.Seek(arc)) return TopoDS::Edge(*known);
    const int beside = _Graph.Across(link, round);
    // A plane that stays holds the straight line between any two of its points; a curved face in
    // general does not.
    if (beside < 0 || (!_Rounds.contains(beside) && FormOf(_Graph.Face(beside)).kind != SurfaceKind::Plane)) return {};
    // The arc's own vertices are used again, so the line still meets the rails.
    BRepBuilderAPI_MakeEdge line(TopExp::FirstVertex(arc), TopExp::LastVertex(arc));
    if (!line.IsDone()) return {};
    _Lines.Bind(arc, line.Edge());
    return line.Edge();
  }

  // Of a round's four edges, those that run along it lie beside other faces, opposite each other.
  TopoDS_Face BevelOf(int round) {
    const TopoDS_Face& face = _Graph.Face(round);
    const TopoDS_Wire wire = TopoDS::Wire(TopoDS_Iterator(face.Oriented(TopAbs_FORWARD)).Value());
    RunningEdges border = RunningEdgesOf(face, wire);
    const auto isTip = [&](const TopoDS_Edge& edge) { return _Graph.FindLink(edge) < 0; };
    // A round that has shrunk to a tip, or whose border is split, has no two rails facing each
    // other.
    if (border.size() != 4 || std::ranges::any_of(border, isTip)) return {};
    const auto isAcross = [&](const TopoDS_Edge& edge) {
      const int beside = _Graph.Across(_Graph.FindLink(edge), round);
      // A round meets its sides smoothly along its length, so a sharp edge, another round or no
      // neighbour at all marks an end.
      return beside < 0 || _Rounds.contains(beside) || KindOfEdge(_Graph, _Graph.FindLink(edge)) != EdgeKind::Smooth;
    };
    // One turn is enough, as the two kinds must alternate: the ends come to 0 and 2, the rails to
    // 1 and 3. The next line refuses any other pattern.
    if (!isAcross(border[0])) std::rotate(border.begin(), border.begin() + 1, border.end());
    if (!isAcross(border[0]) || isAcross(border[1]) || !isAcross(border[2]) || isAcross(border[3])) return {};
    Handle(Geom_Curve) rails[2];
    for (const int i : {0, 1}) {
      double first = 0, last = 0;
      const TopoDS_Edge& rail = border[2 * i + 1];
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(rail, first, last);
      rails[i] = new Geom_TrimmedCurve(curve, first, last);
      // Around the border the two rails run in opposite directions. The first curve is made to
      // follow it and the second to go against it, so both run alike and the surface is not
      // twisted.
      if ((rail.Orientation() == TopAbs_REVERSED) != (i == 1)) rails[i]->Reverse();
    }
    for (const int i : {0, 2}) {
      const TopoDS_Edge line = LineFor(_Graph.FindLink(border[i]), round);
      if (line.IsNull()) return {};
      // The line has the arc's direction, so it can take over the arc's orientation and the border
      // stays closed.
      border[i] = TopoDS::Edge(line.Oriented(border[i].Orientation()));
    }
    TopoDS_Face like;
    BRep_Builder().MakeFace(like, GeomFill::Surface(rails[0], rails[1]), LengthTolerance);
    const gp_Pnt middle = PointAt(face, InnerParameter(face));
    // The ruled surface may face either way; the round it replaces tells which side is outside.
    if (OutwardNormal(like, middle).Dot(OutwardNormal(face, middle)) < 0) like.Reverse();
    const TopoDS_Face bevel = FaceWithBorders(
        like, {}, {border}, [&](const gp_Pnt& point) { return ProjectOnSurface(like, point).parameter; });
    return !bevel.IsNull() && IsSound(bevel, [](auto&) { return false; }) ? bevel : TopoDS_Face();
  }

  TopoDS_Shape _Solid;
  FaceGraph _Graph;
  std::set<int> _Rounds;
  TopTools_DataMapOfShapeShape _Lines;  // by the arc in whose place they come
};

}  // namespace

std::optional<KernelResult> BevelFromRound(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                           double length) {
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  const std::optional<FilletRibbon> ribbon = RoundAsWide(graph, chain, length);
  if (!ribbon) return {};
  try {
    OCC_CATCH_SIGNALS
    KernelResult steps = Fillet(solid, {*ribbon});
    std::vector<TopoDS_Face> rounds;
    for (const TopoDS_Edge& each : chain)
      for (const TopoDS_Shape& made : steps.history->Generated(each))
        if (made.ShapeType() == TopAbs_FACE) rounds.push_back(TopoDS::Face(made));
    if (rounds.empty()) return {};
    const KernelResult straight = Straightener(steps.shape, rounds).Run();
    if (straight.shape.IsNull()) return {};
    // Must come before the solid is taken out, as it brings both the straightened shape and its
    // history into `steps`.
    steps.Then(straight);
    const TopoDS_Shape whole = OnlySolidOf(steps.shape);
    if (whole.IsNull() || !ChangeIsSound(solid, whole)) return {};
    return steps;
  } catch (const Standard_Failure&) {
  } catch (const KernelFailure&) {
  }
  return {};
}

}  // namespace kernel
