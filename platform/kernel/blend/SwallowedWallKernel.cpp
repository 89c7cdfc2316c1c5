#include "SwallowedWallKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <numbers>
#include <set>

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GuardedKernel.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr double SQUARE = std::numbers::pi / 2;  // how far a round turns from the floor to a wall

// By the numbers of a graph.
struct Pocket {
  int floor = -1, top = -1;
  std::set<int> rounds, bevels;
};

bool IsPlane(const FaceGraph& graph, int face) {
  return BRepAdaptor_Surface(graph.Face(face), false).GetType() == GeomAbs_Plane;
}

// The pocket around a floor, if its round ends all around at a bevel before it is square to the floor.
std::optional<Pocket> PocketAround(const FaceGraph& graph, int floor) {
  if (!IsPlane(graph, floor)) return {};
  Pocket pocket{floor, -1, {}, {}};
  for (TopExp_Explorer edge(BRepTools::OuterWire(graph.Face(floor)), TopAbs_EDGE); edge.More(); edge.Next()) {
    const int link = graph.FindLink(edge.Current()), round = link < 0 ? -1 : graph.Across(link, floor);
    if (round < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) return {};
    const GeomAbs_SurfaceType type = BRepAdaptor_Surface(graph.Face(round), false).GetType();
    if (type != GeomAbs_Cylinder && type != GeomAbs_Torus) return {};
    pocket.rounds.insert(round);
  }
  for (const int round : pocket.rounds)
    for (const int link : graph.LinksOf(round)) {
      const int beside = graph.Across(link, round);
      if (beside == floor || pocket.rounds.contains(beside)) continue;
      if (beside < 0 || KindOfEdge(graph, link) == EdgeKind::Smooth) return {};
      pocket.bevels.insert(beside);
    }
  for (const int bevel : pocket.bevels)
    for (const int link : graph.LinksOf(bevel)) {
      const int beside = graph.Across(link, bevel);
      if (pocket.rounds.contains(beside) || pocket.bevels.contains(beside)) continue;
      if (beside < 0 || beside == floor || (pocket.top >= 0 && beside != pocket.top)) return {};
      pocket.top = beside;
    }
  const auto normalOf = [&](int face) { return OutwardNormal(graph.Face(face), InnerParameter(graph.Face(face))); };
  if (pocket.top < 0 || !IsPlane(graph, pocket.top) || !normalOf(pocket.top).IsEqual(normalOf(floor), SmoothAngle))
    return {};
  return pocket;
}

// The pocket as it was before somebody bevelled its mouth.
class SharpPocket {
 public:
  SharpPocket(const FaceGraph& graph, const Pocket& pocket);
  // The walls and their upper edges are generated from the bevel.
  KernelResult Build(const TopoDS_Shape& solid);
  const std::vector<TopoDS_Edge>& Mouth() const { return _Mouth; }  // on the solid that was built

 private:
  void Raise(int round);
  TopoDS_Face WithNewMouth(const std::vector<TopoDS_Edge>& edges) const;

  const FaceGraph& _Graph;
  const Pocket& _Pocket;
  gp_Vec _Up;          // square to the floor
  double _Height = 0;  // of the top above it
  std::vector<std::pair<int, TopoDS_Face>> _Rounds;
  std::vector<TopoDS_Face> _Walls;
  std::vector<TopoDS_Edge> _Rims, _Mouth;
};

SharpPocket::SharpPocket(const FaceGraph& graph, const Pocket& pocket) : _Graph(graph), _Pocket(pocket) {
  const TopoDS_Face &floor = graph.Face(pocket.floor), &top = graph.Face(pocket.top);
  const gp_Pnt2d inside = InnerParameter(floor);
  _Up = gp_Vec(OutwardNormal(floor, inside));
  _Height = gp_Vec(PointAt(floor, inside), PointAt(top, InnerParameter(top))).Dot(_Up);
}

// The whole round, from the floor to where it is square to that, and the wall above.
void SharpPocket::Raise(int round) {
  const TopoDS_Face& face = _Graph.Face(round);
  const gp_Pnt onFloor = PointAt(_Graph.Face(_Pocket.floor), InnerParameter(_Graph.Face(_Pocket.floor)));
  TopLoc_Location location;
  const Handle(Geom_Surface) surface =
      Handle(Geom_Surface)::DownCast(BRep_Tool::Surface(face, location)->Transformed(location.Transformation()));
  const bool isTorus = BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Torus;
  FaceRange range(face);
  double &low = isTorus ? range.v1 : range.u1, &high = isTorus ? range.v2 : range.u2;  // around the ball
  const auto at = [&](double around, double share) {
    const double along = isTorus ? std::lerp(range.u1, range.u2, share) : std::lerp(range.v1, range.v2, share);
    return isTorus ? surface->Value(along, around) : surface->Value(around, along);
  };
  const auto heightOf = [&](double around) { return gp_Vec(onFloor, at(around, 0.5)).Dot(_Up); };
  const bool startsBelow = heightOf(low) < heightOf(high);
  const double square = startsBelow ? low + SQUARE : high - SQUARE;
  if (std::abs(heightOf(startsBelow ? low : high)) > LengthTolerance || high - low > SQUARE - SmoothAngle)
    throw KernelFailure("the round has nothing left to turn", {face});
  (startsBelow ? high : low) = square;
  const double left = _Height - heightOf(square);
  if (left < LengthTolerance) throw KernelFailure("there is no room for a wall", {face});
  _Rounds.emplace_back(
      round, BRepBuilderAPI_MakeFace(surface, range.u1, range.u2, range.v1, range.v2, Precision::Confusion()).Face());
  const TopoDS_Edge foot = isTorus ? BRepBuilderAPI_MakeEdge(surface->VIso(square), range.u1, range.u2)
                                   : BRepBuilderAPI_MakeEdge(surface->UIso(square), range.v1, range.v2);
  BRepPrimAPI_MakePrism wall(foot, _Up * left);
  _Walls.push_back(TopoDS::Face(wall.Shape()));
  _Rims.push_back(TopoDS::Edge(wall.LastShape()));
}

TopoDS_Face SharpPocket::WithNewMouth(const std::vector<TopoDS_Edge>& edges) const {
  const TopoDS_Face& top = _Graph.Face(_Pocket.top);
  TopTools_ListOfShape rims;
  for (const TopoDS_Edge& edge : edges) rims.Append(edge);
  BRepBuilderAPI_MakeWire mouth;
  mouth.Add(rims);
  if (!mouth.IsDone()) throw KernelFailure("the walls do not close", {top});
  const auto isOld = [&](const TopoDS_Shape& wire) {
    for (TopExp_Explorer edge(wire, TopAbs_EDGE); edge.More(); edge.Next())
      if (_Pocket.bevels.contains(_Graph.Across(_Graph.FindLink(edge.Current()), _Pocket.top))) return true;
    return false;
  };
  const TopoDS_Shape forward = top.Oriented(TopAbs_FORWARD);
  for (const TopAbs_Orientation side : {TopAbs_FORWARD, TopAbs_REVERSED}) {
    TopoDS_Face next = TopoDS::Face(forward.EmptyCopied());
    for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
      if (!isOld(wire.Value())) BRep_Builder().Add(next, wire.Value());
    BRep_Builder().Add(next, mouth.Wire().Oriented(side));
    if (MeasureArea(next).amount > MeasureArea(top).amount && BRepCheck_Analyzer(next).IsValid())
      return TopoDS::Face(next.Oriented(top.Orientation()));
  }
  throw KernelFailure("the walls do not end at the top", {top});
}

KernelResult SharpPocket::Build(const TopoDS_Shape& solid) {
  for (const int round : _Pocket.rounds) Raise(round);
  const TopoDS_Face top = WithNewMouth(_Rims);
  std::vector<TopoDS_Shape> skins{top};
  for (int face = 0; face < _Graph.NbFaces(); face++)
    if (face != _Pocket.top && !_Pocket.rounds.contains(face) && !_Pocket.bevels.contains(face))
      skins.push_back(_Graph.Face(face));
  for (const auto& [round, face] : _Rounds) skins.push_back(face);
  skins.insert(skins.end(), _Walls.begin(), _Walls.end());
  const KernelResult sewn = Sew(skins);
  if (!ChangeIsSound(solid, sewn.shape)) throw KernelFailure("the walls leave no sound solid");

  KernelResult result;
  result.shape = sewn.shape;
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(sewn.shape, cells);
  const auto imageOf = [&](const TopoDS_Shape& cell) { return ImagesOf(std::vector{cell}, *sewn.history); };
  const auto follow = [&](const TopoDS_Shape& old, const TopoDS_Shape& next) {
    for (const TopoDS_Shape& image : imageOf(next))
      if (!image.IsSame(old) && cells.Contains(image)) result.history->AddModified(old, image);
  };
  TopTools_IndexedMapOfShape before;
  TopExp::MapShapes(solid, before);
  for (int i = 1; i <= before.Extent(); i++) {
    const TopoDS_Shape& cell = before(i);
    if (!BRepTools_History::IsSupportedType(cell) || cells.Contains(cell)) continue;
    const int face = cell.ShapeType() == TopAbs_FACE ? _Graph.FindFace(cell) : -1;
    const auto round = std::ranges::find(_Rounds, face, &std::pair<int, TopoDS_Face>::first);
    follow(cell, face == _Pocket.top ? top : round != _Rounds.end() ? round->second : cell);
    if (result.history->Modified(cell).IsEmpty()) result.history->Remove(cell);
  }
  for (const TopoDS_Edge& rim : _Rims)
    for (const TopoDS_Shape& image : imageOf(rim)) {
      _Mouth.push_back(TopoDS::Edge(image));
      for (const int bevel : _Pocket.bevels) result.history->AddGenerated(_Graph.Face(bevel), image);
    }
  return result;
}

// How wide the bevel is that met the round: on the top, and down the wall that is no longer there.
std::pair<double, double> WidthsOf(const FaceGraph& graph, const Pocket& pocket, const std::vector<TopoDS_Edge>& mouth,
                                   const gp_Vec& up) {
  const auto footOf = [&](const gp_Pnt& point) {
    EdgeFoot nearest{std::numeric_limits<double>::max(), 0, {}};
    for (const TopoDS_Edge& edge : mouth)
      if (const EdgeFoot foot = ProjectOnEdge(edge, point); foot.distance < nearest.distance) nearest = foot;
    return nearest;
  };
  double onTop = 0, away = 0, down = 0;  // of its two borders
  for (const int link : graph.LinksOf(*pocket.bevels.begin())) {
    const int beside = graph.Across(link, *pocket.bevels.begin());
    const gp_Pnt middle = MiddlePoint(graph.Links()[link].edge);
    const EdgeFoot foot = footOf(middle);
    if (beside == pocket.top) onTop = foot.distance;
    if (pocket.rounds.contains(beside)) away = foot.distance, down = gp_Vec(middle, foot.point).Dot(up);
  }
  // Most systems measure there, too, as far as from the corner to the border. Else it runs on to the wall.
  constexpr double SAME = 1e-4;
  if (std::abs(away - onTop) < SAME * onTop) return {onTop, onTop};
  const double inwards = std::sqrt(std::max(0., away * away - down * down));
  return {onTop, down * onTop / (onTop + inwards)};
}

// Each face of the old bevel lives on in the nearest one of the new.
void NameBevels(const FaceGraph& graph, const Pocket& pocket, const std::vector<TopoDS_Face>& returned,
                BRepTools_History& history) {
  const auto placeOf = [](const TopoDS_Face& face) { return MeasureArea(face).centre; };
  for (const int bevel : pocket.bevels) {
    const gp_Pnt place = placeOf(graph.Face(bevel));
    const auto nearest =
        std::ranges::min_element(returned, {}, [&](const TopoDS_Face& face) { return place.Distance(placeOf(face)); });
    if (nearest != returned.end()) history.AddModified(graph.Face(bevel), *nearest);
  }
}

}  // namespace

std::optional<KernelResult> RemoveBevelBeforeWall(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  const auto isRound = [](const TopoDS_Face& face) {
    const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
    return type == GeomAbs_Cylinder || type == GeomAbs_Sphere || type == GeomAbs_Torus;
  };
  if (std::ranges::any_of(faces, isRound)) return {};  // no bevel: most removals end here
  const FaceGraph graph(solid);
  std::set<int> bevels, floors;
  for (const TopoDS_Face& face : faces) bevels.insert(graph.FindFace(face));
  if (bevels.empty() || bevels.contains(-1)) return {};
  const std::vector<int>& around = graph.LinksOf(*bevels.begin());
  for (const int link : around)
    if (const int round = graph.Across(link, *bevels.begin()); round >= 0 && !bevels.contains(round))
      for (const int next : graph.LinksOf(round))
        if (const int floor = graph.Across(next, round); floor >= 0 && !bevels.contains(floor)) floors.insert(floor);
  for (const int floor : floors)
    if (const std::optional<Pocket> pocket = PocketAround(graph, floor); pocket && pocket->bevels == bevels) try {
        return SharpPocket(graph, *pocket).Build(solid);
      } catch (const KernelFailure&) {
      } catch (const Standard_Failure& failure) {
        Heed(failure);
      }
  return {};
}

std::optional<KernelResult> DeepenBelowBevel(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                             const gp_Vec& move) {
  if (faces.size() != 1 || BRepAdaptor_Surface(faces[0], false).GetType() != GeomAbs_Plane) return {};
  const gp_Vec up(OutwardNormal(faces[0], InnerParameter(faces[0])));
  if (move.Dot(up) >= 0 || !move.IsParallel(up, SmoothAngle)) return {};
  const FaceGraph graph(solid);
  const int floor = graph.FindFace(faces[0]);
  const std::optional<Pocket> pocket = floor < 0 ? std::nullopt : PocketAround(graph, floor);
  if (!pocket) return {};
  try {
    SharpPocket sharp(graph, *pocket);
    KernelResult result = sharp.Build(solid);
    const auto [onTop, onWall] = WidthsOf(graph, *pocket, sharp.Mouth(), up);
    gp_Trsf way;
    way.SetTranslation(move);
    const KernelResult moved = MoveFaces(result.shape, ImagesOf(faces, *result.history), way);
    result.Then(moved);
    const ChamferRibbon ribbon{ImagesOf(sharp.Mouth(), *moved.history), onTop, onWall, 0,
                               ImagesOf(std::vector{graph.Face(pocket->top)}, *result.history)};
    const KernelResult bevelled = Chamfer(result.shape, {ribbon});
    result.Then(bevelled);
    std::vector<TopoDS_Face> returned;
    for (const TopoDS_Edge& edge : ribbon.edges)
      for (const TopoDS_Shape& face : bevelled.history->Generated(edge)) returned.push_back(TopoDS::Face(face));
    NameBevels(graph, *pocket, returned, *result.history);
    return result;
  } catch (const KernelFailure&) {  // the bevel would have no room, either
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return {};
}

}  // namespace kernel
