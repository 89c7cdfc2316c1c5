#include "FinishRoundsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "GroovesKernel.h"
#include "KernelBasics.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "RoundsOverBoresKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A straight edge between two flat sides that is rounded outwards, maybe in several pieces.
struct RoundedEdge {
  SurfaceForm form;
  std::vector<gp_Dir> sides;  // their normals
  double from, to;            // along the axis
  std::vector<TopoDS_Face> faces;

  double Along(const gp_Pnt& point) const {
    return gp_Vec(form.frame.Location(), point).Dot(gp_Vec(form.frame.Direction()));
  }
  gp_Pnt Centre(const gp_Pnt& beside) const {
    return form.frame.Location().Translated(gp_Vec(form.frame.Direction()) * Along(beside));
  }
  // How far a point stands out of the sides and the round between them; less than nothing within.
  double HeightOf(const gp_Pnt& point) const {
    const gp_Vec out(Centre(point), point), one(sides[0]), other(sides[1]);
    const double first = out.Dot(one), second = out.Dot(other), turn = one.Dot(other);
    const bool isInCorner = first > turn * second && second > turn * first;
    return std::max({first - form.radius, second - form.radius, isInCorner ? out.Magnitude() - form.radius : -1.});
  }
  bool IsBeyondSides(const gp_Pnt& point) const {
    const gp_Vec out(Centre(point), point);
    return std::ranges::any_of(sides,
                               [&](const gp_Dir& side) { return out.Dot(side) > form.radius + LengthTolerance; });
  }
};

}  // namespace

static std::vector<RoundedEdge> RoundedEdgesOf(const FaceGraph& graph, const FaceGraph& other) {
  std::vector<RoundedEdge> edges;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (other.FindFace(graph.Face(face)) >= 0) continue;  // the edit has left it alone
    const SurfaceForm form = FormOf(graph.Face(face));
    if (form.kind != SurfaceKind::Cylinder) continue;
    const gp_Vec axis(form.frame.Direction());
    std::vector<gp_Dir> sides;
    double from = RealLast(), to = -from;
    for (const int link : graph.LinksOf(face)) {
      for (const int corner : {graph.Links()[link].start, graph.Links()[link].end}) {
        const double at = gp_Vec(form.frame.Location(), graph.PointOf(corner)).Dot(axis);
        from = std::min(from, at), to = std::max(to, at);
      }
      const int side = graph.Across(link, face);
      if (side < 0 || !IsFlat(graph.Face(side)) || std::abs(BendAt(graph, link)) > SmoothAngle) continue;
      const gp_Pnt on = MiddlePoint(graph.Links()[link].edge);
      const gp_Dir normal = OutwardNormal(graph.Face(side), on);
      const gp_Vec out = gp_Vec(form.frame.Location(), on) - axis * gp_Vec(form.frame.Location(), on).Dot(axis);
      if (out.Dot(normal) > form.radius / 2) sides.push_back(normal);
    }
    if (sides.empty()) continue;
    const auto same =
        std::ranges::find_if(edges, [&](const RoundedEdge& edge) { return SameSurface(edge.form, form); });
    RoundedEdge& edge = same == edges.end() ? edges.emplace_back(RoundedEdge{form, {}, from, to, {}}) : *same;
    const double shift = edge.Along(form.frame.Location()), turn = axis.Dot(gp_Vec(edge.form.frame.Direction()));
    edge.from = std::min({edge.from, shift + turn * from, shift + turn * to});
    edge.to = std::max({edge.to, shift + turn * from, shift + turn * to});
    edge.faces.push_back(graph.Face(face));
    for (const gp_Dir& side : sides)
      if (std::ranges::none_of(edge.sides, [&](const gp_Dir& own) { return own.IsEqual(side, SmoothAngle); }))
        edge.sides.push_back(side);
  }
  std::erase_if(edges, [](const RoundedEdge& edge) { return edge.sides.size() != 2; });
  return edges;
}

// Sharp edges above a round that run along it, between faces that lie like its sides.
static std::vector<int> TeethOn(const RoundedEdge& round, const FaceGraph& graph) {
  std::vector<int> teeth;
  std::vector<bool> isFlat;
  for (int face = 0; face < graph.NbFaces(); ++face) isFlat.push_back(IsFlat(graph.Face(face)));
  for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link) {
    const FaceGraph::Link& each = graph.Links()[link];
    if (each.second < 0 || !isFlat[each.first] || !isFlat[each.second]) continue;
    const gp_Pnt middle = MiddlePoint(each.edge);
    const double along = round.Along(middle);
    if (along < round.from || along > round.to || round.IsBeyondSides(middle) ||
        round.HeightOf(middle) < LengthTolerance)
      continue;
    const gp_Dir one = OutwardNormal(graph.Face(each.first), middle),
                 other = OutwardNormal(graph.Face(each.second), middle);
    const auto areLike = [&](const gp_Dir& first, const gp_Dir& second) {
      return one.IsEqual(first, SmoothAngle) && other.IsEqual(second, SmoothAngle);
    };
    if (areLike(round.sides[0], round.sides[1]) || areLike(round.sides[1], round.sides[0])) teeth.push_back(link);
  }
  return teeth;
}

// What lies between an edge and the round below it.
static TopoDS_Shape ToothAt(const TopoDS_Edge& edge, const RoundedEdge& round) {
  const gp_Pnt start = BRep_Tool::Pnt(TopExp::FirstVertex(edge)), end = BRep_Tool::Pnt(TopExp::LastVertex(edge));
  const gp_Pnt centre = round.Centre(start);
  const gp_Vec out(centre, start);
  const auto downAlong = [&](const gp_Dir& side, const gp_Dir& other) {
    const gp_Vec down = (gp_Vec(side) * side.Dot(other) - gp_Vec(other)).Normalized();
    const double half = out.Dot(down), above = out.SquareMagnitude() - round.form.radius * round.form.radius;
    return start.Translated(down * (-half - std::sqrt(std::max(0., half * half - above))));
  };
  const gp_Pnt one = downAlong(round.sides[0], round.sides[1]), other = downAlong(round.sides[1], round.sides[0]);
  const gp_Vec middle = (gp_Vec(centre, one) + gp_Vec(centre, other)).Normalized() * round.form.radius;
  BRepBuilderAPI_MakeWire outline(
      BRepBuilderAPI_MakeEdge(start, one),
      BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(one, centre.Translated(middle), other).Value()),
      BRepBuilderAPI_MakeEdge(other, start));
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face(), gp_Vec(start, end)).Shape();
}

// The same edge before: the one that lies nearest.
static const RoundedEdge* FormerOf(const RoundedEdge& round, const std::vector<RoundedEdge>& before) {
  const RoundedEdge* former = nullptr;
  const auto distanceTo = [&](const RoundedEdge& other) {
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
  return former && distanceTo(*former) > LengthTolerance ? former : nullptr;
}

std::optional<KernelResult> WithRoundsFinished(const TopoDS_Shape& before, const TopoDS_Shape& now) {
  const auto isRound = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Cylinder; };
  const FacesOfTwo exchanged = FacesExchanged(before, now);
  if (std::ranges::none_of(exchanged.come, isRound)) return {};
  KernelResult result{now};
  LetRoundsRunOverBores(before, exchanged, result);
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
    if (!TeethOn(*former, first).empty()) continue;
    for (const int link : TeethOn(round, last))
      if (former->HeightOf(MiddlePoint(last.Links()[link].edge)) < LengthTolerance)
        teeth.push_back(ToothAt(last.Links()[link].edge, round));
  }
  BringMitresBack(before, result);
  for (const TopoDS_Shape& tooth : teeth) result.Then(Boolean(BooleanKind::Difference, result.shape, tooth));
  return result.shape.IsSame(now) ? std::nullopt : std::optional(result);
}

namespace {

struct Mitre {
  gp_Pnt tip;
  double radius;  // the largest one
};

}  // namespace

static std::optional<double> RoundOf(const TopoDS_Face& face) {
  if (IsFlat(face)) return {};
  const SurfaceForm form = FormOf(face);
  return form.kind == SurfaceKind::Cylinder ? std::optional(form.radius) : std::nullopt;
}

static std::vector<Mitre> MitresOf(const FaceGraph& graph, const FaceGraph& now) {
  std::vector<Mitre> mitres;
  for (int vertex = 1; vertex <= graph.Vertices().Extent(); ++vertex) {
    if (now.Vertices().Contains(graph.Vertices()(vertex))) continue;
    const std::vector<int> links = graph.LinksAt(TopoDS::Vertex(graph.Vertices()(vertex)));
    if (links.size() != 3) continue;
    std::set<int> faces;
    for (const int link : links) faces.insert({graph.Links()[link].first, graph.Links()[link].second});
    if (faces.size() != 3 || faces.contains(-1)) continue;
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
static bool IsPatch(const FaceGraph& graph, int face) {
  if (IsFlat(graph.Face(face)) || RoundOf(graph.Face(face))) return false;
  std::set<int> rounds;
  for (const int link : graph.LinksOf(face)) {
    const int next = graph.Across(link, face);
    if (next < 0 || std::abs(BendAt(graph, link)) > SmoothAngle) return false;
    if (RoundOf(graph.Face(next))) rounds.insert(next);
  }
  return rounds.size() > 2;
}

void BringMitresBack(const TopoDS_Shape& before, KernelResult& now) {
  const FaceGraph first(before), last(now.shape);
  const std::vector<Mitre> mitres = MitresOf(first, last);
  if (mitres.empty()) return;
  std::vector<TopoDS_Face> patches, left;
  for (int i = 0; i < last.NbFaces(); ++i) {
    const TopoDS_Face& face = last.Face(i);
    if (first.FindFace(face) >= 0 || !IsPatch(last, i)) continue;
    const gp_Pnt middle = PointAt(face, InnerParameter(face));
    if (std::ranges::any_of(mitres, [&](const Mitre& mitre) { return middle.Distance(mitre.tip) < mitre.radius; }))
      patches.push_back(face);
  }
  if (patches.empty()) return;
  if (const auto mitred = OrNone([&] { return std::optional(RemoveFaces(now.shape, patches, &left)); }))
    now.Then(*mitred);
}

}  // namespace kernel
