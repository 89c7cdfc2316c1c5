/*
 * Compares a solid before and after an edit and repairs what the edit did to its cylindrical
 * rounds. `WithRoundsFinished` first gives rounds that roll over a bore their cylinder back; when
 * that changes the solid, it stops there. Otherwise it gathers the rounded edges whose faces the
 * other solid lacks, pairs the new ones with the nearest former ones, fills grooves, takes out
 * corner patches and cuts teeth off last. The steps hand one `KernelResult` along, and its shape
 * tells in the end whether anything was done. `BringMitresBack` can also be used by itself.
 */
#include "FinishRoundsKernel.h"

#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "BoxKernel.h"
#include "CombineKernel.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GroovesKernel.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The normals of the flat sides that a cylinder runs into smoothly, from its outer side or from its hollow one.
std::vector<gp_Dir> SidesOf(const FaceGraph& graph, int face, const SurfaceForm& form, bool isOuter) {
  std::vector<gp_Dir> sides;
  for (const auto [link, side] : graph.Around(face)) {
    // Across an open border `side` is negative, which has to be ruled out before `Face` is asked
    // for it.
    if (side < 0 || !IsFlat(graph.Face(side)) || std::abs(BendAt(graph, link)) > SmoothAngle) continue;
    const gp_Pnt on = MiddlePoint(graph.Edge(link));
    const gp_Dir normal = OutwardNormal(graph.Face(side), on);
    // Runs from the axis straight to the middle of the shared edge. With radius 2 its product with
    // the normal is 2 where the flat side touches the outer side and -2 where it touches the
    // hollow one; half the radius, here 1, parts the two clearly.
    const gp_Vec out = gp_Vec(form.frame.Location(), on) - gp_Vec(form.frame.Direction()) * HeightOver(form.frame, on);
    if (out.Dot(normal) * (isOuter ? 1 : -1) > form.radius / 2) sides.push_back(normal);
  }
  return sides;
}

// A straight edge between two flat sides that is rounded, maybe in several pieces.
struct RoundedEdge {
  SurfaceForm form;
  std::vector<gp_Dir> sides = {};              // their normals
  // An empty range to begin with: the first face that `Add` gets sets both bounds.
  double from = RealLast(), to = RealFirst();  // along the axis, as `HeightOver` tells it
  std::vector<TopoDS_Face> faces = {};

  void Add(const TopoDS_Face& face) {
    const auto [low, high] = CornerReach(face, form.frame.Direction());
    // Reaches are counted from the origin of space, the range from the location of the axis; hence
    // the difference.
    const double start = Along(form.frame.Location(), form.frame.Direction());
    from = std::min(from, low - start), to = std::max(to, high - start);
    faces.push_back(face);
  }
  gp_Pnt AxisAt(double height) const {
    return form.frame.Location().Translated(gp_Vec(form.frame.Direction()) * height);
  }
  // The foot of the point on the axis, so that what is measured from it lies square to the axis.
  gp_Pnt Centre(const gp_Pnt& beside) const { return AxisAt(HeightOver(form.frame, beside)); }
  // How far a point stands out of the sides and the round between them; less than nothing within.
  double HeightOf(const gp_Pnt& point) const {
    const gp_Vec out(Centre(point), point), one(sides[0]), other(sides[1]);
    const double first = out.Dot(one), second = out.Dot(other), turn = one.Dot(other);
    // True when `out` points between the two normals. Elsewhere a flat side bounds the corner, not
    // the round, and -1 takes the place of the round's part.
    const bool isInCorner = first > turn * second && second > turn * first;
    // With sides at right angles and radius 2, the sharp corner at (2, 2) from the axis stands out
    // by 2.83 - 2 = 0.83, while a point at (1, 1) gives 1.41 - 2 = -0.59.
    return std::max({first - form.radius, second - form.radius, isInCorner ? out.Magnitude() - form.radius : -1.});
  }
  bool IsBeyondSides(const gp_Pnt& point) const {
    const gp_Vec out(Centre(point), point);
    return std::ranges::any_of(sides,
                               [&](const gp_Dir& side) { return out.Dot(side) > form.radius + LengthTolerance; });
  }
};

// Those that are rounded outwards.
std::vector<RoundedEdge> RoundedEdgesOf(const FaceGraph& graph, const FaceGraph& other) {
  std::vector<RoundedEdge> edges;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (other.FindFace(graph.Face(face)) >= 0) continue;  // the edit has left it alone
    const SurfaceForm form = FormOf(graph.Face(face));
    if (form.kind != SurfaceKind::Cylinder) continue;
    const std::vector<gp_Dir> sides = SidesOf(graph, face, form, true);
    if (sides.empty()) continue;
    // Pieces of one cylinder are gathered in one edge, as a piece may touch just one of the two
    // sides.
    const auto same =
        std::ranges::find_if(edges, [&](const RoundedEdge& edge) { return SameSurface(edge.form, form); });
    RoundedEdge& edge = same == edges.end() ? edges.emplace_back(RoundedEdge{form}) : *same;
    edge.Add(graph.Face(face));
    for (const gp_Dir& side : sides)
      if (std::ranges::none_of(edge.sides, [&](const gp_Dir& own) { return own.IsEqual(side, SmoothAngle); }))
        edge.sides.push_back(side);
  }
  // Judged after all pieces are in: a cylinder with one side or with three is no edge between two
  // sides.
  std::erase_if(edges, [](const RoundedEdge& edge) { return edge.sides.size() != 2; });
  return edges;
}

// Sharp edges above a round that run along it, between faces that lie like its sides.
std::vector<int> TeethOn(const RoundedEdge& round, const FaceGraph& graph) {
  std::vector<int> teeth;
  std::vector<bool> isFlat;
  for (int face = 0; face < graph.NbFaces(); ++face) isFlat.push_back(IsFlat(graph.Face(face)));
  for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link) {
    const FaceGraph::Link& each = graph.Links()[link];
    if (each.second < 0 || !isFlat[each.first] || !isFlat[each.second]) continue;
    const gp_Pnt middle = MiddlePoint(each.edge);
    const double along = HeightOver(round.form.frame, middle);
    // The middle stands for the whole edge. It has to lie within the length of the round and not
    // outside its sides, yet clear of the round itself.
    if (along < round.from || along > round.to || round.IsBeyondSides(middle) ||
        round.HeightOf(middle) < LengthTolerance)
      continue;
    const gp_Dir one = OutwardNormal(graph.Face(each.first), middle),
                 other = OutwardNormal(graph.Face(each.second), middle);
    const auto areLike = [&](const gp_Dir& first, const gp_Dir& second) {
      return one.IsEqual(first, SmoothAngle) && other.IsEqual(second, SmoothAngle);
    };
    // Which face of a link comes first is not tied to the order of the sides, so both orders are
    // tried.
    if (areLike(round.sides[0], round.sides[1]) || areLike(round.sides[1], round.sides[0])) teeth.push_back(link);
  }
  return teeth;
}

// What lies between an edge and the round below it.
TopoDS_Shape ToothAt(const TopoDS_Edge& edge, const RoundedEdge& round) {
  const gp_Pnt start = BRep_Tool::Pnt(TopExp::FirstVertex(edge)), end = BRep_Tool::Pnt(TopExp::LastVertex(edge));
  const gp_Pnt centre = round.Centre(start);
  const gp_Vec out(centre, start);
  const auto downAlong = [&](const gp_Dir& side, const gp_Dir& other) {
    // Lies in the side, square to the edge, and leads away from the other side: for normals (1, 0)
    // and (0, 1) it is (0, -1).
    const gp_Vec down = (gp_Vec(side) * side.Dot(other) - gp_Vec(other)).Normalized();
    const double half = out.Dot(down), above = out.SquareMagnitude() - round.form.radius * round.form.radius;
    // The nearer solution of |out + t * down| = radius, where the side meets the round. From (2,
    // 2) with radius 2, `half` is -2 and `above` is 4, so t is 2 and the way ends at (2, 0), just
    // touching. There rounding can push the value under the root below zero, hence the clamp.
    return start.Translated(down * (-half - std::sqrt(std::max(0., half * half - above))));
  };
  const gp_Pnt one = downAlong(round.sides[0], round.sides[1]), other = downAlong(round.sides[1], round.sides[0]);
  // A third point on the arc, halfway between the other two.
  const gp_Vec middle = (gp_Vec(centre, one) + gp_Vec(centre, other)).Normalized() * round.form.radius;
  return BRepPrimAPI_MakePrism(FaceBeyondArc(start, one, centre.Translated(middle), other), gp_Vec(start, end)).Shape();
}

// The same edge before: the one that lies nearest.
const RoundedEdge* FormerOf(const RoundedEdge& round, const std::vector<RoundedEdge>& before) {
  const RoundedEdge* former = nullptr;
  const auto distanceTo = [&](const RoundedEdge& other) {
    // Measured square to the axis of `round`, so a shift along the axis counts as no distance.
    return round.Centre(other.form.frame.Location()).Distance(other.form.frame.Location());
  };
  for (const RoundedEdge& each : before) {
    const auto isSide = [&](const gp_Dir& side) {
      return std::ranges::any_of(round.sides, [&](const gp_Dir& own) { return own.IsEqual(side, SmoothAngle); });
    };
    if (std::abs(each.form.radius - round.form.radius) < LengthTolerance && std::ranges::all_of(each.sides, isSide) &&
        (!former || distanceTo(each) < distanceTo(*former)))
      former = &each;
  }
  // When the nearest one lies in the same place, the edge has not moved, and the caller skips it.
  return former && distanceTo(*former) > LengthTolerance ? former : nullptr;
}

// A round in an inner corner, as the corner of a pocket, where a piece of it rolls over the border of a bore.
struct RolledRound {
  RoundedEdge round;  // along that piece
  SurfaceForm bore;
};

std::optional<RolledRound> RolledRoundAt(const FaceGraph& graph, int face) {
  if (FormOf(graph.Face(face)).kind != SurfaceKind::Free) return {};
  RolledRound rolled;
  for (const auto [link, beside] : graph.Around(face)) {
    if (beside < 0) return {};
    const SurfaceForm form = FormOf(graph.Face(beside));
    if (form.kind != SurfaceKind::Cylinder) continue;
    // A sharp border with a cylinder marks the bore, a smooth one with a hollow cylinder between
    // two flat sides marks the round.
    if (std::abs(BendAt(graph, link)) > SmoothAngle)
      rolled.bore = form;
    else if (const std::vector<gp_Dir> sides = SidesOf(graph, beside, form, false); sides.size() == 2)
      rolled.round = {form, sides};
  }
  if (rolled.round.sides.empty() || rolled.bore.kind != SurfaceKind::Cylinder) return {};
  // The range comes from the rolled piece alone, not from the cylinder beside it, as the corner is
  // to be filled just there.
  rolled.round.Add(graph.Face(face));
  return rolled;
}

// What fills the corner below the round there, but for the bore.
TopoDS_Shape CornerBelow(const RolledRound& rolled) {
  const auto& [round, bore] = rolled;
  const double radius = round.form.radius, length = round.to - round.from, reach = 2 * (length + radius);
  const gp_Vec one(round.sides[0]), other(round.sides[1]), both = one + other;
  const gp_Pnt centre = round.AxisAt(round.from);
  // The normals point away from the walls into the hollow, so the walls lie at minus `radius`
  // along them. With radius 2 and a right angle, `both` is (1, 1) and its factor 2, which puts the
  // corner at (-2, -2); the arc runs from (-2, 0) to (0, -2).
  const TopoDS_Face section =
      FaceBeyondArc(centre.Translated(-both * (radius / (1 + one.Dot(other)))), centre.Translated(-one * radius),
                    centre.Translated(-both.Normalized() * radius), centre.Translated(-other * radius));
  const gp_Vec up(bore.frame.Direction());
  // The cylinder starts `reach` below the piece and is twice as long: with length 3 and radius 2
  // it runs from -10 to 10 along the bore, counted from where the piece begins.
  const gp_Ax2 start(bore.frame.Location().Translated(up * (HeightOver(bore.frame, centre) - reach)), up);
  return Boolean(BooleanKind::Difference,
                 BRepPrimAPI_MakePrism(section, gp_Vec(round.form.frame.Direction()) * length).Shape(),
                 BRepPrimAPI_MakeCylinder(start, bore.radius, 2 * reach).Solid())
      .shape;
}

// Built anew beside a bore that cuts it a little, such a round rolls over the bore's border and cuts in too deep there.
// It was there first: this gives it its cylinder back, cut by the bore. What looked like that `before` stays.
void LetRoundsRunOverBores(const TopoDS_Shape& before, const FacesOfTwo& exchanged, KernelResult& steps) {
  const auto isFree = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Free; };
  if (std::ranges::none_of(exchanged.come, isFree)) return;
  const FaceGraph first(before), last(steps.shape);
  const auto isRolled = [&](const TopoDS_Face& face) { return RolledRoundAt(first, first.FindFace(face)).has_value(); };
  // A single such face among those that are gone is enough to leave all the new ones as they are.
  if (std::ranges::any_of(exchanged.gone, isRolled)) return;
  // `last` goes on describing the solid as it came in, so its faces can still be looked up while
  // `steps` changes.
  for (const TopoDS_Face& face : exchanged.come)
    if (const auto rolled = RolledRoundAt(last, last.FindFace(face)))
      steps.Then(Boolean(BooleanKind::Union, steps.shape, CornerBelow(*rolled)));
}

}  // namespace

std::optional<KernelResult> WithRoundsFinished(const TopoDS_Shape& before, const TopoDS_Shape& now) {
  const auto isRound = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Cylinder; };
  const FacesOfTwo exchanged = FacesExchanged(before, now);
  if (std::ranges::none_of(exchanged.come, isRound)) return {};
  KernelResult result{now};
  LetRoundsRunOverBores(before, exchanged, result);
  // The rounds below are sought in `now`, which is no longer the solid at hand then.
  if (!result.shape.IsSame(now)) return result;
  const FaceGraph first(before), last(now);
  const std::vector<RoundedEdge> rounds = RoundedEdgesOf(last, first);
  if (rounds.empty()) return {};
  const std::vector<RoundedEdge> formerRounds = RoundedEdgesOf(first, last);
  std::vector<TopoDS_Shape> teeth;
  for (const RoundedEdge& round : rounds) {
    const RoundedEdge* former = FormerOf(round, formerRounds);
    if (!former) continue;
    result = WithGroovesFilled(before, result, former->faces, round.faces);
    // A round that had teeth before the edit keeps those it has now.
    if (!TeethOn(*former, first).empty()) continue;
    // An edge counts when its middle lay within the former round or on it; one that stood out of
    // that round stays.
    for (const int link : TeethOn(round, last))
      if (former->HeightOf(MiddlePoint(last.Edge(link))) < LengthTolerance)
        teeth.push_back(ToothAt(last.Edge(link), round));
  }
  BringMitresBack(before, result);
  for (const TopoDS_Shape& tooth : teeth) result.Then(Boolean(BooleanKind::Difference, result.shape, tooth));
  // Whether anything was done shows in the identity of the shape: without a step it is still that
  // of `now`.
  return result.shape.IsSame(now) ? std::nullopt : std::optional(result);
}

namespace {

struct Mitre {
  gp_Pnt tip;
  double radius;  // the largest one
};

std::optional<double> RoundOf(const TopoDS_Face& face) {
  if (IsFlat(face)) return {};
  const SurfaceForm form = FormOf(face);
  return form.kind == SurfaceKind::Cylinder ? std::optional(form.radius) : std::nullopt;
}

// Corners of `graph` that `now` has lost, where exactly three cylinders and three sharp edges
// meet. `isRound` gathers the largest radius on the way; it stops at the first other face, but
// then the corner is dropped and the radius with it.
std::vector<Mitre> MitresOf(const FaceGraph& graph, const FaceGraph& now) {
  std::vector<Mitre> mitres;
  for (int vertex = 1; vertex <= graph.Vertices().Extent(); ++vertex) {
    const TopoDS_Vertex& corner = TopoDS::Vertex(graph.Vertices()(vertex));
    if (now.Vertices().Contains(corner)) continue;
    const std::vector<int> links = graph.LinksAt(corner);
    if (links.size() != 3) continue;
    const std::set<int> faces = graph.FacesAt(corner);
    if (faces.size() != 3) continue;
    // The map counts from 1, `PointOf` from 0.
    Mitre mitre{graph.PointOf(vertex - 1), 0};
    const auto isRound = [&](int face) {
      const std::optional<double> radius = RoundOf(graph.Face(face));
      mitre.radius = std::max(mitre.radius, radius.value_or(0));
      return radius.has_value();
    };
    const auto isSharp = [&](int link) { return std::abs(BendAt(graph, link)) > SmoothAngle; };
    if (std::ranges::all_of(faces, isRound) && std::ranges::all_of(links, isSharp)) mitres.push_back(mitre);
  }
  return mitres;
}

// What lies smoothly between three rounds or more.
bool IsPatch(const FaceGraph& graph, int face) {
  if (IsFlat(graph.Face(face)) || RoundOf(graph.Face(face))) return false;
  // A set, as one round may meet the face along several edges. Flat neighbours are allowed but do
  // not count.
  std::set<int> rounds;
  for (const auto [link, next] : graph.Around(face)) {
    if (next < 0 || std::abs(BendAt(graph, link)) > SmoothAngle) return false;
    if (RoundOf(graph.Face(next))) rounds.insert(next);
  }
  return rounds.size() > 2;
}

}  // namespace

void BringMitresBack(const TopoDS_Shape& before, KernelResult& now) {
  const FaceGraph first(before), last(now.shape);
  const std::vector<Mitre> mitres = MitresOf(first, last);
  if (mitres.empty()) return;
  std::vector<TopoDS_Face> patches, left;
  for (int i = 0; i < last.NbFaces(); ++i) {
    const TopoDS_Face& face = last.Face(i);
    if (first.FindFace(face) >= 0 || !IsPatch(last, i)) continue;
    const gp_Pnt middle = InnerPoint(face);
    // The largest radius bounds how far a patch may lie from the lost corner. With three rounds of
    // radius 2 on the corner of a cube, counted from where their axes meet, the tip lies at 1.41
    // in each direction and the middle of a ball patch at 1.15, so they are 0.45 apart.
    if (std::ranges::any_of(mitres, [&](const Mitre& mitre) { return middle.Distance(mitre.tip) < mitre.radius; }))
      patches.push_back(face);
  }
  if (patches.empty()) return;
  // When the removal comes to nothing, the patches stay and `now` is left as it was.
  if (const auto mitred = OrNone([&] { return std::optional(RemoveFaces(now.shape, patches, &left)); }))
    now.Then(*mitred);
}

}  // namespace kernel
