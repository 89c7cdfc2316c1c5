#include "WallKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib_FindSurface.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <functional>
#include <ranges>

#include "BorderGrowthKernel.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double ON_WALL = 1e-6;
constexpr size_t MANY_EDGES = 200;  // of a border that no few faces fill
constexpr double ALONG = 0.9;       // of a wall's normal and that of its face: the two hardly cross

struct BorderEdge {
  TopoDS_Edge edge;
  TopoDS_Face face;
  gp_Dir NormalAt(double fraction) const {
    return OutwardNormal(face, ParameterOn(face, edge, ParameterAt(edge, fraction)));
  }
  gp_Pnt PointAt(double fraction) const {
    double first = 0, last = 0;
    return BRep_Tool::Curve(edge, first, last)->Value(first + fraction * (last - first));
  }
};

constexpr double FRACTIONS[] = {0.02, 0.25, 0.5, 0.75, 0.98};

bool LiesOn(const BorderEdge& border, const Sheet& wall) {
  return std::all_of(std::begin(FRACTIONS), std::end(FRACTIONS), [&](double fraction) {
    return std::abs(wall.FootOf(border.PointAt(fraction), {}).distance) < ON_WALL;
  });
}

bool CutsOff(const Sheet& wall, const BorderEdge& border) {
  return std::all_of(std::begin(FRACTIONS), std::end(FRACTIONS), [&](double fraction) {
    return std::abs(wall.FootOf(border.PointAt(fraction), {}).normal.Dot(border.NormalAt(fraction))) < ALONG;
  });
}

void AddPlane(const TopoDS_Shape& through, std::vector<Sheet>& walls) {
  const BRepLib_FindSurface found(through, ON_WALL, true);
  if (!found.Found()) return;
  walls.emplace_back(Handle(Geom_Surface)::DownCast(found.Surface()->Transformed(found.Location().Transformation())));
}

// What stands upright on the face along its edge.
void AddUpright(const BorderEdge& border, std::vector<Sheet>& walls) {
  const CurveForm form = FormOf(border.edge);
  const gp_Dir up = border.NormalAt(0.5);
  if (form.kind == CurveKind::Line) {
    walls.emplace_back(new Geom_Plane(border.PointAt(0.5), form.frame.Direction().Crossed(up)));
  } else if (form.kind == CurveKind::Circle && form.frame.Direction().IsParallel(up, 1e-9)) {
    const gp_Pnt centre = form.frame.Location();
    const gp_Vec awayFromEdge(border.PointAt(0.5), centre);  // its parameters begin opposite the edge
    walls.emplace_back(new Geom_CylindricalSurface(gp_Ax3(centre, form.frame.Direction(), awayFromEdge), form.radius));
  } else {
    double first = 0, last = 0;
    walls.emplace_back(new Geom_SurfaceOfLinearExtrusion(BRep_Tool::Curve(border.edge, first, last), up));
  }
}

}  // namespace

Handle(Geom_Surface) WallOn(const FaceGraph& graph, int link) {
  const auto borderAt = [&](int at) { return BorderEdge{graph.Edge(at), graph.Face(graph.Links()[at].first)}; };
  const BorderEdge border = borderAt(link);
  std::vector<BorderEdge> next;
  for (const TopoDS_Vertex& end : {TopExp::FirstVertex(border.edge), TopExp::LastVertex(border.edge)})
    for (int other : graph.LinksAt(end))
      if (other != link && graph.Links()[other].second < 0) next.push_back(borderAt(other));

  std::vector<Sheet> walls;
  if (FormOf(border.edge).kind != CurveKind::Line) AddPlane(border.edge, walls);
  AddUpright(border, walls);
  for (const BorderEdge& each : next) {
    AddPlane(CompoundOf({border.edge, each.edge}), walls);
    AddUpright(each, walls);
  }
  const Sheet* best = nullptr;
  long most = -1;
  for (const Sheet& wall : walls) {
    if (!LiesOn(border, wall) || !CutsOff(wall, border)) continue;
    const long along =
        std::ranges::count_if(next, [&](const BorderEdge& each) { return LiesOn(each, wall) && CutsOff(wall, each); });
    if (along > most) most = along, best = &wall;
  }
  if (!best) throw KernelFailure("A free border cannot follow the change.", {border.edge});
  return best->Surface();
}

namespace {

// Border edges on one plane, and the edges between that and the other planes.
struct Lid {
  Sheet plane;
  std::vector<TopoDS_Edge> edges;
};

// A border vertex from which an edge between two lids starts.
struct Seam {
  TopoDS_Vertex from;
  int lids[2];
  bool Joins(const Seam& other) const {
    return std::is_permutation(std::begin(lids), std::end(lids), std::begin(other.lids));
  }
};

// In running order, or empty.
std::vector<int> LinksAlong(const FaceGraph& graph, const TopoDS_Wire& border) {
  std::vector<int> links;
  for (const TopoDS_Edge& edge : EachEdge(border)) links.push_back(graph.FindLink(edge));
  const auto meet = [&](int one, int other) {
    const FaceGraph::Link &a = graph.Links()[one], &b = graph.Links()[other];
    return a.start == b.start || a.start == b.end || a.end == b.start || a.end == b.end;
  };
  for (size_t i = 0; i < links.size(); i++) {
    if (links[i] < 0) return {};
    const auto next = std::find_if(links.begin() + i + 1, links.end(), [&](int link) { return meet(links[i], link); });
    if (i + 1 < links.size() && next == links.end()) return {};
    if (i + 1 < links.size()) std::iter_swap(links.begin() + i + 1, next);
  }
  return links.size() > 1 && meet(links.back(), links.front()) ? links : std::vector<int>();
}

TopoDS_Face FaceWithin(const Handle(Geom_Surface) & surface, const std::vector<TopoDS_Edge>& edges) {
  BRepBuilderAPI_MakeWire wire;
  wire.Add(ListOf(edges));
  if (!wire.IsDone() || !BRep_Tool::IsClosed(wire.Wire())) return {};
  RunningEdges border;
  for (BRepTools_WireExplorer it(wire.Wire()); it.More(); it.Next()) border.push_back(it.Current());
  if (border.size() != edges.size()) return {};
  TopoDS_Face whole;
  BRep_Builder().MakeFace(whole, surface, LengthTolerance);
  for (const bool turned : {false, true}) {
    if (turned) {
      std::ranges::reverse(border);
      for (TopoDS_Edge& edge : border) edge.Reverse();
    }
    const TopoDS_Face face = FaceWithBorders(
        whole, {}, {border}, [&](const gp_Pnt& point) { return ProjectOnSurface(whole, point).parameter; });
    const bool isOn = !face.IsNull() &&
                      OrNone([&] { return std::ranges::for_each(border, [](auto& e) { AdmitDeviation(e); }), true; });
    if (isOn && BRepCheck_Analyzer(face).IsValid() && MeasureArea(face).amount > 0) return face;
  }
  return {};
}

// Where two lids end on the same two border vertices an edge runs across; three that meet in a corner have one each.
bool AddSeams(std::vector<Seam> seams, std::vector<Lid>& lids) {
  const auto add = [&](const Seam& seam, const TopoDS_Vertex& to) {
    BRepBuilderAPI_MakeEdge edge(seam.from, to);
    if (edge.IsDone())
      for (int lid : seam.lids) lids[lid].edges.push_back(TopoDS::Edge(edge.Shape()));
    return edge.IsDone();
  };
  if (seams.size() == 3 && lids.size() == 3) {
    const std::vector<SheetNear> planes = {{&lids[0].plane, {}}, {&lids[1].plane, {}}, {&lids[2].plane, {}}};
    const std::optional<gp_Pnt> corner = MeetingPoint(BRep_Tool::Pnt(seams[0].from), planes, {});
    if (!corner) return false;
    const TopoDS_Vertex apex = BRepBuilderAPI_MakeVertex(*corner);
    return std::ranges::all_of(seams, [&](const Seam& seam) { return add(seam, apex); });
  }
  while (!seams.empty()) {
    const Seam seam = seams.back();
    seams.pop_back();
    const auto other = std::ranges::find_if(seams, [&](const Seam& each) { return each.Joins(seam); });
    if (other == seams.end() || !add(seam, other->from)) return false;
    seams.erase(other);
    if (std::ranges::any_of(seams, [&](const Seam& each) { return each.Joins(seam); })) return false;
  }
  return true;
}

std::vector<TopoDS_Face> FindMissingFaces(const FaceGraph& graph, const TopoDS_Wire& border) {
  const std::vector<int> links = LinksAlong(graph, border);
  if (links.size() > MANY_EDGES) return {};
  // Each edge belongs to the surface that holds most of the border.
  struct Candidate {
    Sheet surface;
    std::vector<bool> holds;
  };
  std::vector<Candidate> candidates;
  std::vector<TopoDS_Edge> edges;
  std::vector<BorderEdge> borders;
  std::vector<gp_Pnt> insides;  // of the faces that are there
  for (int link : links) {
    edges.push_back(graph.Edge(link));
    borders.push_back({edges.back(), graph.Face(graph.Links()[link].first)});
    insides.push_back(InnerPoint(borders.back().face));
    candidates.push_back({Sheet(WallOn(graph, link)), {}});
    const GeomAbs_SurfaceType type = candidates.back().surface.Type();
    if (type != GeomAbs_Plane && type != GeomAbs_Cylinder) return {};
  }
  // A missing face may run on smoothly from the one that is there, also as the other half of a hole, but a flat one is
  // no part of it.
  for (Candidate& each : candidates)
    for (size_t i = 0; i < links.size(); i++)
      each.holds.push_back(
          LiesOn(borders[i], each.surface) &&
          (each.surface.Type() != GeomAbs_Plane || std::abs(each.surface.FootOf(insides[i], {}).distance) > ON_WALL));
  const auto heldBy = [](const Candidate& each) { return std::ranges::count(each.holds, true); };
  std::ranges::stable_sort(candidates, [&](const Candidate& a, const Candidate& b) { return heldBy(a) > heldBy(b); });
  std::vector<Lid> lids;
  std::vector<int> lidOf, used;
  for (size_t i = 0; i < links.size(); i++) {
    const auto best = std::ranges::find_if(candidates, [&](const Candidate& each) { return each.holds[i]; });
    if (best == candidates.end()) return {};
    const auto known = std::ranges::find(used, int(best - candidates.begin()));
    lidOf.push_back(int(known - used.begin()));
    if (known == used.end()) used.push_back(int(best - candidates.begin())), lids.push_back({best->surface, {}});
    lids[lidOf.back()].edges.push_back(edges[i]);
  }
  for (const Lid& lid : lids) {
    if (lid.plane.Type() == GeomAbs_Plane) continue;
    const TopoDS_Face face = lids.size() == 1 ? FaceWithin(lid.plane.Surface(), edges) : TopoDS_Face();
    return face.IsNull() ? std::vector<TopoDS_Face>() : std::vector{face};
  }
  std::vector<Seam> seams;
  for (size_t i = 0; i < links.size(); i++) {
    const size_t next = (i + 1) % links.size();
    TopoDS_Vertex common;
    if (lidOf[i] != lidOf[next] && TopExp::CommonVertex(edges[i], edges[next], common))
      seams.push_back({common, {lidOf[i], lidOf[next]}});
  }
  std::vector<TopoDS_Face> faces;
  if (lids.size() < 2 || !AddSeams(seams, lids)) return faces;
  for (const Lid& lid : lids) {
    faces.push_back(FaceWithin(lid.plane.Surface(), lid.edges));
    if (faces.back().IsNull()) return {};
  }
  return faces;
}

// Where two faces that end at a border would go on meeting each other.
struct Ridge {
  TopoDS_Vertex end;
  int lids[2];                    // before and behind it along the border
  Handle(Geom_Curve) curve = {};  // null when there is nothing of it yet
  int sense = 0;                  // the way along the curve that leads on; 0: the shorter one
};

TopoDS_Edge RestAlong(const Ridge& ridge, const TopoDS_Vertex& to) {
  const std::optional<double> start = ParameterOn(ridge.curve, BRep_Tool::Pnt(ridge.end), LengthTolerance),
                              found = ParameterOn(ridge.curve, BRep_Tool::Pnt(to), LengthTolerance);
  if (!start || !found) return {};
  const double period = PeriodOf(ridge.curve);
  double ahead = *found - *start;
  if (period > 0) ahead -= period * std::floor(ahead / period);
  const auto lengthOf = [&](double way) { return LengthBetween(ridge.curve, *start, *start + way); };
  if (period > 0 && (ridge.sense ? ridge.sense < 0 : lengthOf(ahead) > lengthOf(ahead - period))) ahead -= period;
  if (std::abs(ahead) < LengthTolerance || ahead * ridge.sense < 0) return {};
  return ahead > 0 ? EdgeAlong({ridge.curve, *start, *start + ahead}, ridge.end, to)
                   : EdgeAlong({ridge.curve, *start + ahead, *start}, to, ridge.end);
}

// Lets ridges run into each other until none is left.
class RidgeJoiner {
 public:
  // `closes` tells whether the edges that the lids have then are their borders.
  RidgeJoiner(std::vector<Lid>& lids, const TopoDS_Wire& border, std::function<bool()> closes)
      : _Lids(lids), _Region(BoxOf(border)), _Closes(std::move(closes)) {
    _Region.Enlarge(std::sqrt(_Region.SquareExtent()));
  }

  // Those first that have the shortest way, others where these lead nowhere: past a round, for one, the walls beside it
  // meet in a corner that there never was.
  bool Join(const std::vector<Ridge>& ridges) {
    constexpr int MostSteps = 60;
    if (ridges.empty()) return _Closes();
    if (++_Steps > MostSteps) return false;
    std::vector<std::pair<Junction, size_t>> junctions;
    for (size_t i = 0; i < ridges.size() && ridges.size() > 1; i++)
      if (auto found = JunctionAt(ridges[i], ridges[(i + 1) % ridges.size()])) junctions.emplace_back(*found, i);
    std::ranges::stable_sort(junctions, {}, [](const auto& each) { return each.first.length; });
    const std::vector<Lid> before = _Lids;
    for (const auto& [junction, first] : junctions)
      for (size_t rest = 0; const bool takesAlong : {true, false}) {
        const std::vector<Ridge> left = Joined(ridges, junction, first, takesAlong);
        if ((takesAlong || left.size() != rest) && Join(left)) return true;
        rest = left.size();
        _Lids = before;
      }
    return false;
  }

 private:
  // Where a ridge and the next one along the border end: at each other, or in a corner with the faces beside them.
  struct Junction {
    std::vector<TopoDS_Edge> edges = {};  // one for both when they are two ends of one ridge
    TopoDS_Vertex corner = {};
    double length = 0;
  };

  // The ridges that are left when the first of these and the next one have run into each other.
  std::vector<Ridge> Joined(std::vector<Ridge> ridges, const Junction& junction, size_t first, bool takesAlong) {
    std::ranges::rotate(ridges, ridges.begin() + first);
    for (size_t i = 0; i < junction.edges.size(); i++)
      for (const int lid : ridges[i].lids) _Lids[lid].edges.push_back(junction.edges[i]);
    Ridge next{junction.corner, {ridges[0].lids[0], ridges[1].lids[1]}};
    ridges.erase(ridges.begin(), ridges.begin() + 2);
    if (next.end.IsNull()) return ridges;
    if (takesAlong) TakeAlong(next, ridges);
    if (next.lids[0] != next.lids[1]) ridges.push_back(next);
    return ridges;
  }

  // More than two may run into one corner, as where two rims meet above an upright edge. What is left of them begins
  // there. Others just lead past it, as the border of a top beyond a slot.
  void TakeAlong(Ridge& next, std::vector<Ridge>& ridges) {
    const auto take = [&](const Ridge& ridge) {
      if (ridge.curve.IsNull() || !StaysSmooth(ridge, BRep_Tool::Pnt(next.end))) return false;
      const TopoDS_Edge rest = RestAlong(ridge, next.end);
      if (rest.IsNull()) return false;
      for (const int lid : ridge.lids) _Lids[lid].edges.push_back(rest);
      return true;
    };
    for (; !ridges.empty() && take(ridges.front()); ridges.erase(ridges.begin())) next.lids[1] = ridges.front().lids[1];
    for (; !ridges.empty() && take(ridges.back()); ridges.pop_back()) next.lids[0] = ridges.back().lids[0];
  }

  std::optional<Junction> JunctionAt(const Ridge& one, const Ridge& next) const {
    if (one.lids[0] == next.lids[1])
      return Along({RestOf(one.curve.IsNull() ? next : one, one.curve.IsNull() ? one.end : next.end)});
    if (const auto corner = CornerNear(BRep_Tool::Pnt(one.end), one, next)) return corner;
    // The nearest one may lie behind them: a wall meets the hole beside it twice.
    std::optional<Junction> nearest;
    for (const auto& [ridge, lid] : {std::pair(&one, next.lids[1]), {&next, one.lids[0]}}) {
      if (ridge->curve.IsNull()) continue;
      for (const double at : CrossingsOf(ridge->curve, _Lids[lid].plane.Surface()))
        if (const auto corner = CornerNear(ridge->curve->Value(at), one, next);
            corner && (!nearest || corner->length < nearest->length))
          nearest = corner;
    }
    return nearest;
  }

  std::optional<Junction> CornerNear(const gp_Pnt& start, const Ridge& one, const Ridge& next) const {
    std::vector<CurvePiece> known;
    for (const Ridge* each : {&one, &next})
      if (!each->curve.IsNull())
        known.push_back({each->curve, each->curve->FirstParameter(), each->curve->LastParameter()});
    std::vector<const CurvePiece*> curves;
    for (const CurvePiece& piece : known) curves.push_back(&piece);
    const auto sheet = [&](int lid) { return SheetNear{&_Lids[lid].plane, {}}; };
    const std::optional<gp_Pnt> corner =
        MeetingPoint(start, {sheet(one.lids[0]), sheet(one.lids[1]), sheet(next.lids[1])}, curves);
    if (!corner || !StaysSmooth(one, *corner) || !StaysSmooth(next, *corner)) return {};
    const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(*corner);
    return Along({RestOf(one, vertex), RestOf(next, vertex)}, vertex);
  }

  static std::optional<Junction> Along(const std::vector<TopoDS_Edge>& edges, const TopoDS_Vertex& corner = {}) {
    Junction junction{edges, corner};
    for (const TopoDS_Edge& edge : edges) {
      if (edge.IsNull()) return {};
      junction.length += MeasureLength(edge).amount;
    }
    return junction;
  }

  // A smooth ridge that gets sharp has a round corner before it, of which nothing is known.
  bool StaysSmooth(const Ridge& ridge, const gp_Pnt& end) const {
    const auto isSmoothAt = [&](const gp_Pnt& point) {
      const auto normal = [&](int lid) { return _Lids[lid].plane.FootOf(point, {}).normal; };
      return normal(ridge.lids[0]).IsParallel(normal(ridge.lids[1]), SmoothAngle);
    };
    return !isSmoothAt(BRep_Tool::Pnt(ridge.end)) || isSmoothAt(end);
  }

  // What is missing of a ridge up to a vertex farther along. Null where it does not lead there.
  TopoDS_Edge RestOf(const Ridge& ridge, const TopoDS_Vertex& to) const {
    const TopoDS_Edge known = ridge.curve.IsNull() ? TopoDS_Edge() : RestAlong(ridge, to);
    if (!known.IsNull() || (!ridge.curve.IsNull() && !IsFree(ridge.curve))) return known;
    std::vector<TopoDS_Edge> edges;
    for (const Handle(Geom_Curve) & curve :
         CrossingsOf(_Lids[ridge.lids[0]].plane.Surface(), _Lids[ridge.lids[1]].plane.Surface(), _Region))
      if (const TopoDS_Edge rest = RestAlong({ridge.end, {}, GoingRound(curve)}, to); !rest.IsNull())
        edges.push_back(rest);
    const auto shortest =
        std::ranges::min_element(edges, {}, [](const TopoDS_Edge& edge) { return MeasureLength(edge).amount; });
    return shortest == edges.end() ? TopoDS_Edge() : *shortest;
  }

  std::vector<Lid>& _Lids;
  Bnd_Box _Region;
  std::function<bool()> _Closes;
  int _Steps = 0;
};

// One surface may be missing in several places, as a floor beside a post: the edges around each.
std::vector<std::vector<TopoDS_Edge>> ByPlace(std::vector<TopoDS_Edge> edges) {
  std::vector<std::vector<TopoDS_Edge>> places;
  while (!edges.empty()) {
    std::vector<TopoDS_Edge>& place = places.emplace_back(1, edges.back());
    edges.pop_back();
    for (size_t i = 0; i < place.size(); i++) {
      const auto isApart = [&](const TopoDS_Edge& edge) {
        TopoDS_Vertex common;
        return !TopExp::CommonVertex(place[i], edge, common);
      };
      const auto beside = std::ranges::stable_partition(edges, isApart);
      place.insert(place.end(), beside.begin(), beside.end());
      edges.erase(beside.begin(), beside.end());
    }
  }
  return places;
}

// `surfaceOf` tells on what each face goes on.
std::vector<TopoDS_Face> FindContinuedFaces(const FaceGraph& graph, const TopoDS_Wire& border,
                                            const std::function<Handle(Geom_Surface)(const TopoDS_Face&)>& surfaceOf) {
  const std::vector<int> links = LinksAlong(graph, border);
  if (links.size() > MANY_EDGES) return {};
  const auto faceOf = [&](int link) { return graph.Face(graph.Links()[link].first); };
  std::vector<Lid> lids;
  std::vector<TopoDS_Face> beside;  // each lid
  std::vector<int> lidOf;
  for (const int link : links) {
    const auto known = std::ranges::find_if(beside, [&](auto& face) { return OnSameSurface(face, faceOf(link)); });
    lidOf.push_back(int(known - beside.begin()));
    if (known == beside.end()) {
      beside.push_back(faceOf(link));
      const gp_Pnt middle = MiddlePoint(graph.Edge(link));
      lids.push_back({Sheet(BegunOpposite(surfaceOf(beside.back()), middle)), {}});
    }
    lids[lidOf.back()].edges.push_back(graph.Edge(link));
  }
  std::vector<Ridge> ridges;
  for (size_t i = 0; i < links.size(); i++) {
    const size_t next = (i + 1) % links.size();
    if (lidOf[i] == lidOf[next]) continue;
    TopoDS_Vertex end;
    const TopoDS_Edge& edge = graph.Edge(links[i]);
    for (const TopoDS_Vertex& each : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)})  // two edges share both
      if (std::ranges::count(graph.LinksAt(each), links[next]) && (ridges.empty() || !each.IsSame(ridges.back().end)))
        end = each;
    if (end.IsNull()) return {};
    const auto isBetween = [&](int link) {
      const FaceGraph::Link& each = graph.Links()[link];
      return each.second >= 0 && std::minmax(each.first, each.second) ==
                                     std::minmax(graph.Links()[links[i]].first, graph.Links()[links[next]].first);
    };
    const std::vector<int> around = graph.LinksAt(end);
    const auto ridge = std::ranges::find_if(around, isBetween);
    if (ridge == around.end()) return {};
    const TopoDS_Edge along = TopoDS::Edge(graph.Edge(*ridge).Oriented(TopAbs_FORWARD));
    ridges.push_back(
        {end, {lidOf[i], lidOf[next]}, WholeCurveOf(along), TopExp::LastVertex(along).IsSame(end) ? 1 : -1});
  }
  std::vector<TopoDS_Face> faces;
  const auto closes = [&] {
    faces.clear();
    return std::ranges::all_of(lids, [&](const Lid& lid) {
      return std::ranges::all_of(ByPlace(lid.edges), [&](const std::vector<TopoDS_Edge>& edges) {
        const TopoDS_Face& face = faces.emplace_back(FaceWithin(lid.plane.Surface(), edges));
        const auto isThere = [&](const TopoDS_Face& old) { return LocateInFace(old, InnerPoint(face)) <= 0; };
        return !face.IsNull() && std::ranges::none_of(beside, isThere);
      });
    });
  };
  return !lids.empty() && RidgeJoiner(lids, border, closes).Join(ridges) ? faces : std::vector<TopoDS_Face>();
}

}  // namespace

std::vector<TopoDS_Face> ContinuedFaces(const FaceGraph& graph, const TopoDS_Wire& border) {
  const auto find = [&](const auto& surfaceOf) {
    return OrNone([&]() -> std::vector<TopoDS_Face> { return FindContinuedFaces(graph, border, surfaceOf); });
  };
  const auto isSimple = [&](int face) { return FormOf(graph.Face(face)).kind != SurfaceKind::Free; };
  const std::vector<TopoDS_Face> faces = find(WholeSurfaceOf);
  if (!faces.empty() || std::ranges::all_of(std::views::iota(0, graph.NbFaces()), isSimple)) return faces;
  // Free forms end at the edges of their solid, so that others do not meet them there. The kernel loses its way along
  // some that are longer, but not along others.
  for (const double share : {1. / 16, 1. / 8, 1. / 4}) {
    const double length = share * MeasureLength(border).amount;
    const auto longer = [&](const TopoDS_Face& face) { return SurfaceAround(face, length, 3); };
    if (const std::vector<TopoDS_Face> found = find(longer); !found.empty()) return found;
  }
  return {};
}

std::vector<TopoDS_Face> MissingFaces(const FaceGraph& graph, const TopoDS_Wire& border) {
  return OrNone([&]() -> std::vector<TopoDS_Face> { return FindMissingFaces(graph, border); });
}

}  // namespace kernel
