/*
 * Blends whose strips meet on a side, or reach its far border, are built 4e-5 smaller, so that a
 * sliver of the side remains for the builder to work with. The sliver's corners are then joined in
 * pairs, its short ends dropped and its long borders merged into one edge. Last, the blends get
 * the surfaces of their full size, which closes the hair that was held back. The callback does the
 * building itself. A blend that cannot shrink, a sliver that does not pair up, or an unsound solid
 * ends in an empty result.
 */
#include "FullRoundsKernel.h"

#include <BRepTools_ReShape.hxx>

#include "Cells.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "RefusedRoundsKernel.h"
#include "ResizeKernel.h"
#include "RibbonGroups.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"

inline namespace kernel {

namespace {

constexpr double Spare = 4e-5;  // between the rounds: less is nothing to the builder

// Takes out what is left of sides that are as good as gone: the corners and borders across become one.
class Closing {
 public:
  // Borders of the rounds may move; those of others stay.
  Closing(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& rounds) : _Solid(solid), _Graph(solid) {
    for (const SurfaceChange& round : rounds) _Rounds.insert(_Graph.FindFace(round.face));
  }

  // Works in a fixed order: corners first, since IsEnd and LieTogether look up the joined ones;
  // then the borders across; then the long ones. After a refusal some replacements are already
  // recorded, so Result is of no use then.
  bool TakeOut(const TopoDS_Face& rest) {
    const int index = _Graph.FindFace(rest);
    for (const TopoDS_Vertex& corner : EachVertex(rest))
      if (!JoinCorner(corner, rest)) return false;
    std::vector<int> links = _Graph.LinksOf(index);
    // An edge whose two corners became the same one has no length left, so it goes without a
    // successor.
    for (const int link : links)
      if (IsEnd(link)) _Exchanged.Remove(_Graph.Edge(link));
    std::erase_if(links, [&](int link) { return IsEnd(link); });
    // The borders that remain must pair up completely. One without a partner, as where a third
    // border is longer than a hair, refuses the whole side.
    while (!links.empty()) {
      const int one = links.back();
      links.pop_back();
      const auto other = std::ranges::find_if(links, [&](int link) { return LieTogether(one, link); });
      if (other == links.end() || !JoinBorders(one, *other, index)) return false;
      links.erase(other);
    }
    _Exchanged.Remove(rest);
    return true;
  }
  std::vector<TopoDS_Face> OthersBeside(const TopoDS_Face& rest) const {
    std::vector<TopoDS_Face> others;
    const int index = _Graph.FindFace(rest);
    for (const int link : _Graph.LinksOf(index))
      if (Stays(link, index)) others.push_back(_Graph.Face(_Graph.Across(link, index)));
    return others;
  }
  // Until here replacements are only recorded. The graph keeps describing the solid as it was, so
  // face and link numbers hold while several rests are taken out.
  KernelResult Result() { return StepOf(_Solid, _Exchanged); }

 private:
  // 1.6e-4. Two rounds at right angles that are each 4e-5 too small leave 8e-5 between them, which
  // is half of this.
  static constexpr double Near = 4 * Spare;  // in corners farther than across

  const TopoDS_Vertex* Joined(const TopoDS_Vertex& corner) const {
    const auto known = std::ranges::find_if(_Corners, [&](const auto& each) { return each.first.IsSame(corner); });
    return known == _Corners.end() ? nullptr : &known->second;
  }
  // Gives a corner and its partner on the same rest one common vertex. A corner that an earlier
  // call or a neighbouring rest has joined counts as done; one without a free partner close by
  // fails.
  bool JoinCorner(const TopoDS_Vertex& corner, const TopoDS_Face& rest) {
    if (Joined(corner)) return true;
    const gp_Pnt at = BRep_Tool::Pnt(corner);
    for (const TopoDS_Vertex& other : EachVertex(rest)) {
      const gp_Pnt there = BRep_Tool::Pnt(other);
      if (other.IsSame(corner) || Joined(other) || there.Distance(at) > Near) continue;
      TopoDS_Vertex joined;
      const int index = _Graph.FindFace(rest);
      // A corner on a border that stays must not move, or that border would no longer end there.
      // Only where neither is held do they meet halfway.
      const gp_Pnt place = Stays(corner, index) ? at : Stays(other, index) ? there : Middle(at, there);
      // The tolerance is the full distance between the two, so the new vertex covers both old
      // places wherever it was put.
      BRep_Builder().MakeVertex(joined, place, at.Distance(there));
      for (const TopoDS_Vertex& each : {corner, other}) {
        _Corners.emplace_back(each, joined);
        _Exchanged.Replace(each.Oriented(TopAbs_FORWARD), joined);
      }
      return true;
    }
    return false;
  }
  static gp_Pnt Middle(const gp_Pnt& one, const gp_Pnt& other) { return one.Translated(gp_Vec(one, other) / 2); }
  // A border is fixed if a face other than a round lies across it and it is no mere short end.
  bool Stays(int link, int rest) const {
    return !_Rounds.contains(_Graph.Across(link, rest)) && MeasureLength(_Graph.Edge(link)).amount > Near;
  }
  bool Stays(const TopoDS_Vertex& corner, int rest) const {
    return std::ranges::any_of(_Graph.LinksOf(rest), [&](int link) {
      return Stays(link, rest) && CellsIn(_Graph.Edge(link)).Contains(corner);
    });
  }
  // Null for a corner that is not joined yet, and callers do not check: JoinCorner has to succeed
  // for every corner of the rest first. The pointers lead into _Corners and do not outlast another
  // joining.
  std::array<const TopoDS_Vertex*, 2> EndsOf(int link) const {
    const TopoDS_Edge edge = TopoDS::Edge(_Graph.Edge(link).Oriented(TopAbs_FORWARD));
    return {Joined(TopExp::FirstVertex(edge)), Joined(TopExp::LastVertex(edge))};
  }
  bool IsEnd(int link) const { return EndsOf(link)[0]->IsSame(*EndsOf(link)[1]); }
  bool LieTogether(int one, int other) const {
    const auto a = EndsOf(one), b = EndsOf(other);
    const bool haveSameEnds =
        (a[0]->IsSame(*b[0]) && a[1]->IsSame(*b[1])) || (a[0]->IsSame(*b[1]) && a[1]->IsSame(*b[0]));
    // Equal ends are not enough, since two different borders can run between the same corners. The
    // middle of one must lie close to the other, too.
    return haveSameEnds && ProjectOnEdge(_Graph.Edge(other), PointAt(_Graph.Edge(one), 0.5)).distance < Near;
  }

  bool JoinBorders(int one, int other, int rest) {
    // From here on `one` is the border that stays, if either does; its curve is kept as it is.
    // Otherwise the new curve runs midway between both.
    if (Stays(other, rest)) std::swap(one, other);
    const TopoDS_Edge edges[] = {TopoDS::Edge(_Graph.Edge(one).Oriented(TopAbs_FORWARD)),
                                 TopoDS::Edge(_Graph.Edge(other).Oriented(TopAbs_FORWARD))};
    const auto ends = EndsOf(one);
    const CurvePiece piece = Stays(one, rest) ? PieceOf(edges[0]) : CurveThrough([&](double share) {
      const gp_Pnt at = PointAt(edges[0], share);
      return Middle(at, ProjectOnEdge(edges[1], at).point);
    });
    TopoDS_Edge next;
    BRep_Builder().MakeEdge(next, piece.curve, Spare);
    BRep_Builder().Add(next, ends[0]->Oriented(TopAbs_FORWARD));
    BRep_Builder().Add(next, ends[1]->Oriented(TopAbs_REVERSED));
    BRep_Builder().Range(next, piece.first, piece.last);
    // The new edge bounds the faces on both sides of the former rest, so it needs an image on each
    // of their surfaces. A face without an old image, or with a location of its own, is refused.
    for (const int link : {one, other}) {
      const TopoDS_Face& round = _Graph.Face(_Graph.Across(link, rest));
      TopLoc_Location place;
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(round, place);
      const ImagePiece old = ImageOn(TopoDS::Face(round.Oriented(TopAbs_FORWARD)), _Graph.Edge(link));
      if (old.curve.IsNull() || !place.IsIdentity()) return false;
      AddImage(next, ImageOn(Sheet(surface), piece, old.Middle()), surface, place);
    }
    // The new edge runs like `one`. If `other` ran the opposite way, its wires need the new edge
    // reversed to stay connected.
    const bool isTurned = !EndsOf(other)[0]->IsSame(*ends[0]);
    _Exchanged.Replace(edges[0], next);
    _Exchanged.Replace(edges[1], isTurned ? next.Reversed() : next);
    return true;
  }

  const TopoDS_Shape _Solid;
  const FaceGraph _Graph;
  std::set<int> _Rounds;
  BRepTools_ReShape _Exchanged;
  std::vector<std::pair<TopoDS_Vertex, TopoDS_Vertex>> _Corners;  // with what takes their place
};

}  // namespace

// Compares at three places, to within 2e-5. On a rim 4 wide, reaches of 2 and 2 give 4 - 2 - 2 = 0
// and touch; 2 and 1.9 leave 0.1 and do not. Strips that overlap by more do not count either.
static bool Touch(const StripBeside& one, const StripBeside& other) {
  return std::ranges::all_of(std::array{0.2, 0.5, 0.8}, [&](double share) {
    const double apart = ProjectOnEdge(other.edge, PointAt(one.edge, share)).distance;
    return std::abs(apart - one.reach - other.reach) < Spare / 2;
  });
}

// Both edges of a pair must border the same side. The edges have to be links of this graph, as
// what FindLink returns is used as an index unchecked.
std::vector<TopoDS_Face> SidesFilledBy(const FaceGraph& graph, const std::vector<StripBeside>& strips) {
  std::vector<TopoDS_Face> sides;
  for (size_t i = 0; i < strips.size(); i++)
    for (size_t k = i + 1; k < strips.size(); k++) {
      const FaceGraph::Link &a = graph.Links()[graph.FindLink(strips[i].edge)],
                            &b = graph.Links()[graph.FindLink(strips[k].edge)];
      for (const int side : {a.first, a.second})
        if ((side == b.first || side == b.second) && !HasCell(sides, graph.Face(side)) && Touch(strips[i], strips[k]))
          sides.push_back(graph.Face(side));
    }
  return sides;
}

std::vector<TopoDS_Face> SidesFilledByOne(const FaceGraph& graph, const std::vector<StripBeside>& strips) {
  std::vector<TopoDS_Face> sides;
  for (const StripBeside& strip : strips) {
    const FaceGraph::Link& own = graph.Links()[graph.FindLink(strip.edge)];
    for (const int side : {own.first, own.second})
      if (!HasCell(sides, graph.Face(side)) && std::ranges::any_of(graph.LinksOf(side), [&](int link) {
            return Touch(strip, {graph.Edge(link), 0});
          }))
        sides.push_back(graph.Face(side));
  }
  return sides;
}

// Takes out what smaller rounds or bevels have left of such sides, and lays these on their own surfaces.
static std::optional<KernelResult> Closed(const TopoDS_Shape& solid, KernelResult steps,
                                          const std::vector<TopoDS_Face>& filled, std::vector<SurfaceChange> exact) {
  // Made before the neighbours join `exact` below: only the blends may count as rounds here, or
  // the borders of those neighbours could move.
  Closing closing(steps.shape, exact);
  for (const TopoDS_Face& rest : ImagesOf(filled, *steps.history)) {
    for (const TopoDS_Face& other : closing.OthersBeside(rest))  // they would follow
      exact.push_back({other, BRep_Tool::Surface(other), true});
    if (!closing.TakeOut(rest)) return {};
  }
  const KernelResult closed = closing.Result();
  // Closing has rebuilt faces whose edges or corners were exchanged, so each change must point to
  // the face as it is now before surfaces are replaced.
  for (SurfaceChange& change : exact) {
    const std::vector<TopoDS_Face> now = ImagesOf(std::vector{change.face}, *closed.history);
    if (now.empty()) return {};
    change.face = now.front();
  }
  steps.Then(closed);
  steps.Then(ReplaceSurfaces(steps.shape, exact, false, true));
  return ChangeIsSound(solid, steps.shape) ? std::optional(steps) : std::nullopt;
}

template <class Ribbon>
static std::vector<TopoDS_Face> FacesOf(const FaceGraph& graph, const Ribbon& ribbon, const BRepTools_History& steps) {
  std::vector<TopoDS_Face> faces;
  // Looks up the edges of the original solid, which a ribbon and its smaller copy share, so either
  // finds the faces built on them.
  for (const TopoDS_Edge& edge : AllEdgesOf<Ribbon>(graph, {ribbon}))
    for (const TopoDS_Shape& face : steps.Generated(edge))
      if (face.ShapeType() == TopAbs_FACE) faces.push_back(TopoDS::Face(face));
  return faces;
}

std::optional<KernelResult> FilletWholeRims(
    const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons,
    const std::vector<TopoDS_Face>& filled,
    const std::function<std::optional<KernelResult>(const std::vector<FilletRibbon>&)>& build) {
  // A ribbon with a list of radii is refused, and so is a radius up to 8e-5, so that more than
  // 4e-5 is left to build with.
  const auto canShrink = [](const FilletRibbon& ribbon) { return ribbon.radii.empty() && ribbon.radius > 2 * Spare; };
  if (!std::ranges::all_of(ribbons, canShrink)) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    std::vector<FilletRibbon> smaller = ribbons;
    for (FilletRibbon& ribbon : smaller) ribbon.radius -= Spare;
    const std::optional<KernelResult> steps = build(smaller);
    if (!steps) return {};
    std::vector<RoundToResize> rounds;
    for (const FilletRibbon& ribbon : ribbons)
      rounds.push_back({FacesOf(graph, ribbon, *steps->history), ribbon.radius});
    return Closed(solid, *steps, filled, ResizedSurfaces(steps->shape, rounds));
  });
}

std::optional<KernelResult> ChamferWholeSide(
    const TopoDS_Shape& solid, const FaceGraph& graph, const ChamferRibbon& ribbon,
    const std::function<std::optional<KernelResult>(const ChamferRibbon&)>& build) {
  std::vector<StripBeside> strips;
  for (const TopoDS_Edge& edge : AllEdgesOf<ChamferRibbon>(graph, {ribbon})) strips.push_back({edge, ribbon.length});
  const std::vector<TopoDS_Face> filled = SidesFilledByOne(graph, strips);
  if (filled.empty() || !IsSymmetric(ribbon) || ribbon.length < 2 * Spare) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    ChamferRibbon smaller = ribbon;
    // A length of zero stays zero rather than turning negative.
    for (double* length : {&smaller.length, &smaller.otherLength})
      if (*length > 0) *length -= Spare;
    const std::optional<KernelResult> steps = build(smaller);
    if (!steps) return {};
    std::vector<SurfaceChange> exact;
    for (const TopoDS_Face& bevel : FacesOf(graph, ribbon, *steps->history)) {
      const gp_Pnt edge = PointAt(ribbon.edges[0], 0.5);
      const Handle(Geom_Surface) now = BRep_Tool::Surface(bevel);
      // The bevel's distance from the edge grows in proportion to its length. For length 1 at a
      // right angle, the smaller bevel of 0.99996 lies about 0.70708 from the edge; 4e-5 / 0.99996
      // of that is 0.00003 more, which gives the 0.70711 of the full one.
      const double away = -Sheet(now).FootOf(edge, {}).distance;  // along the normal, to where it has to go
      exact.push_back({bevel, GrownSurface(now, away * Spare / smaller.length, InnerParameter(bevel)), true});
    }
    return Closed(solid, *steps, filled, exact);
  });
}

}  // namespace kernel
