#include "JoinPiecesKernel.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Eigen/Dense>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <set>

#include "BorderSides.h"
#include "CrossingKernel.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// The point where planes meet, or as near to that as it gets without going farther than `within`: planes that are
// nearly one would send it far away.
gp_Pnt MeetingOf(const std::vector<gp_Pln>& planes, const gp_Pnt& from, double within) {
  using Vector = Eigen::Vector3d;
  Eigen::Matrix3d rows = Eigen::Matrix3d::Zero();
  Vector ways = Vector::Zero();
  for (const gp_Pln& plane : planes) {
    const gp_Dir& n = plane.Axis().Direction();
    const Vector normal(n.X(), n.Y(), n.Z());
    rows += normal * normal.transpose();
    ways += normal * gp_Vec(from, plane.Location()).Dot(n);
  }
  const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> axes(rows);
  Vector move = Vector::Zero();
  for (int i = 0; i < 3; i++) {
    const Vector axis = axes.eigenvectors().col(i);
    const double way = axis.dot(ways) / axes.eigenvalues()(i);
    if (std::abs(way) <= within) move += way * axis;
  }
  return from.Translated(gp_Vec(move.x(), move.y(), move.z()));
}

class Joining {
 public:
  // Corners of edges that `before` does not have may go, too.
  Joining(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
          const TopoDS_Shape& before = {})
      : _Solid(solid), _Graph(solid), _Sides(_Graph), _Within(within), _Groups(size_t(_Graph.NbFaces())) {
    if (!before.IsNull()) TopExp::MapShapes(before, TopAbs_EDGE, _Before);
    std::iota(_Groups.begin(), _Groups.end(), 0);
    for (int i = 0; i < _Graph.NbFaces(); i++) {
      const TopoDS_Face& face = _Graph.Face(i);
      _Skins.push_back({{i}, IsFlat(face) ? WholeSurfaceOf(face) : BRep_Tool::Surface(face)});
    }
    for (const FaceRenewal& renewal : faces) {
      Skin joined = {{}, renewal.surface};
      for (const TopoDS_Face& piece : renewal.pieces) {
        joined.faces.push_back(_Graph.FindFace(piece));
        _Groups[joined.faces.back()] = int(_Skins.size());
      }
      _Skins.push_back(joined);
    }
  }

  KernelResult Run() {
    FindCorners();
    FindLines();
    BeginSurfaces();
    for (size_t i = 0; i < _Lines.size(); i++)
      if (_Lines[i].isRing) DivideRing(_Lines[i], _Lines[i + 1]), i++;
    for (Line& line : _Lines) Place(line);
    for (Corner& corner : _Corners) Make(corner);
    for (Line& line : _Lines) Make(line);
    KernelResult result;
    for (int group = 0; group < int(_Skins.size()); group++) Make(group, *result.history);
    result.shape = Rebuilt(_Solid);
    Report(*result.history);
    CloseRoundFaces(result);
    return result;
  }

 private:
  // What becomes a face: one of the solid's or several.
  struct Skin {
    std::vector<int> faces;
    Handle(Geom_Surface) surface;
    TopoDS_Face face = {};   // null while nothing has changed
    bool goesRound = false;  // its axis

    bool IsJoined() const { return faces.size() > 1; }
    Handle(Geom_Plane) Plane() const { return Handle(Geom_Plane)::DownCast(surface); }
  };
  struct Corner {
    std::vector<int> links;  // that remain
    gp_Pnt point;
    double reach = 0;  // that it needs
    TopoDS_Vertex vertex = {};
    bool isTouched = false, isPassed = false, isNew = false;

    bool IsMoved() const { return vertex.IsNull() || !point.IsEqual(BRep_Tool::Pnt(vertex), VertexSize / 2); }
  };
  // An edge of the result, with the sides that it takes the place of. Its curve runs as they do, or the other way.
  // Where they make a ring, it takes a share of them, and the next line the rest.
  struct Line {
    std::vector<int> sides;
    bool isRing = false, runsAlong = true;
    int start = -1, end = -1;  // corners
    double from = 0, to = 1;
    CurvePiece piece = {};  // null while it is the old one
    std::vector<std::pair<int, Handle(Geom2d_Curve)>> images = {};
    double reach = 0;
    bool isNew = false;
    TopoDS_Edge edge = {};
  };
  struct Step {
    int line;
    bool isAlong;  // with its curve
  };

  const FaceGraph::Link& Link(int side) const { return _Graph.Links()[BorderSides::LinkOf(side)]; }
  int GroupOf(int side) const { return _Groups[_Sides.FaceOf(side)]; }
  int GroupBeyond(int side) const { return _Sides.Across(side) < 0 ? -1 : GroupOf(_Sides.Across(side)); }

  // --- Corners --------------------------------------------------------------------------------------------------

  void FindCorners() {
    _Corners.resize(_Graph.Points().size());
    for (int link = 0; link < int(_Graph.Links().size()); link++) {
      const FaceGraph::Link& edge = _Graph.Links()[link];
      const int one = _Groups[edge.first], other = edge.second < 0 ? -1 : _Groups[edge.second];
      for (const int end : {edge.start, edge.end}) {
        if (one != other) _Corners[end].links.push_back(link);
        _Corners[end].isTouched |= _Skins[one].IsJoined() || (other >= 0 && _Skins[other].IsJoined()) ||
                                   (!_Before.IsEmpty() && !_Before.Contains(edge.edge));
        _Corners[end].vertex = end == edge.start ? TopExp::FirstVertex(edge.edge) : TopExp::LastVertex(edge.edge);
      }
    }
    TopTools_MapOfShape poles;
    for (TopExp_Explorer it(_Solid, TopAbs_EDGE); it.More(); it.Next())
      if (const TopoDS_Edge& edge = TopoDS::Edge(it.Current()); BRep_Tool::Degenerated(edge))
        poles.Add(TopExp::FirstVertex(edge));
    for (int i = 0; i < int(_Corners.size()); i++) {
      Corner& corner = _Corners[i];
      corner.point = _Graph.PointOf(i);
      corner.isPassed = corner.isTouched && corner.links.size() == 2 && !poles.Contains(corner.vertex) && RunsOn(i);
    }
    for (Corner& corner : _Corners)
      if (corner.isTouched && !corner.isPassed) Place(corner);
  }

  bool IsStraight(int link) const {
    double first = 0, last = 0;
    return BRep_Tool::Curve(_Graph.Links()[link].edge, first, last)->IsKind(STANDARD_TYPE(Geom_Line));
  }

  // Whether the two edges at a corner are one.
  bool RunsOn(int corner) const {
    gp_Vec ways[2];  // away from it
    gp_Pnt ends[2];
    bool isStraight = true;
    for (const int i : {0, 1}) {
      const FaceGraph::Link& link = _Graph.Links()[_Corners[corner].links[i]];
      const bool begins = link.start == corner;
      const TopoDS_Edge forward = TopoDS::Edge(link.edge.Oriented(TopAbs_FORWARD));
      ends[i] = _Graph.PointOf(begins ? link.end : link.start);
      ways[i] = gp_Vec(TangentAt(forward, ParameterAt(forward, begins ? 0 : 1))) * (begins ? 1 : -1);
      isStraight = isStraight && IsStraight(_Corners[corner].links[i]);
    }
    if (!isStraight) return ways[0].Angle(-ways[1]) < SmoothAngle;
    const gp_Vec across(ends[0], ends[1]), to(ends[0], _Graph.PointOf(corner));
    return across.Magnitude() > _Within && ways[0].Dot(ways[1]) < 0 &&
           to.Crossed(across).Magnitude() <= _Within * across.Magnitude();
  }

  void Place(Corner& corner) {
    std::set<int> around;
    for (const int link : corner.links)
      for (const int face : {_Graph.Links()[link].first, _Graph.Links()[link].second}) {
        if (face < 0 || _Skins[_Groups[face]].Plane().IsNull()) return;
        around.insert(_Groups[face]);
      }
    std::vector<gp_Pln> planes;
    for (const int group : around) planes.push_back(_Skins[group].Plane()->Pln());
    const auto lies = [&](const gp_Pln& plane) { return plane.Distance(corner.point) <= VertexSize / 2; };
    if (!std::ranges::all_of(planes, lies)) corner.point = MeetingOf(planes, corner.point, _Within);
    for (const gp_Pln& plane : planes) corner.reach = std::max(corner.reach, plane.Distance(corner.point));
  }

  // --- Surfaces -------------------------------------------------------------------------------------------------

  static constexpr double Turn = 2 * std::numbers::pi;
  static double TurnOf(const Handle(Geom_Surface) & round, const gp_Pnt& at) {
    return Sheet(round).FootOf(at, {Turn / 2, 0}).parameter.X();
  }

  // A round surface begins beside its face. Where that goes all round, it begins in a corner, and so do those of all
  // such neighbours: their seams meet.
  void BeginSurfaces() {
    std::vector<int> around;
    for (int group = _Graph.NbFaces(); group < int(_Skins.size()); group++) {
      const auto round = Handle(Geom_ElementarySurface)::DownCast(_Skins[group].surface);
      if (round.IsNull() || round->IsKind(STANDARD_TYPE(Geom_Plane))) continue;
      const std::optional<double> gap = GapBeside(_Skins[group]);
      if (gap) TurnTo(_Skins[group], *gap);
      _Skins[group].goesRound = !gap;
      if (!gap) around.push_back(group);
    }
    gp_Pnt start(1e5, 2e5, 3e5);  // where there is no corner, any will do
    for (const int group : around)
      for (const int face : _Skins[group].faces)
        for (const int link : _Graph.LinksOf(face))
          for (const int end : {_Graph.Links()[link].start, _Graph.Links()[link].end})
            if (_Corners[end].links.size() > 2) start = _Corners[end].point;
    for (const int group : around) TurnTo(_Skins[group], TurnOf(_Skins[group].surface, start));
  }

  static void TurnTo(Skin& skin, double begin) {
    const auto next = Handle(Geom_ElementarySurface)::DownCast(skin.surface->Copy());
    next->Rotate(next->Axis(), next->Position().Direct() ? begin : -begin);
    skin.surface = next;
  }

  // The middle of the widest part of the turn that a face leaves free; nothing when it goes all round.
  std::optional<double> GapBeside(const Skin& skin) const {
    constexpr int NbSteps = 128;
    constexpr double Gap = 0.05;  // farther than one step leads
    std::vector<double> turns;
    for (const int face : skin.faces)
      for (const int link : _Graph.LinksOf(face)) {
        if (_LineOf[link] < 0) continue;
        double first = 0, last = 0;
        const Handle(Geom_Curve) curve = BRep_Tool::Curve(_Graph.Links()[link].edge, first, last);
        for (int i = 0; i <= NbSteps; i++)
          turns.push_back(TurnOf(skin.surface, curve->Value(first + i * (last - first) / NbSteps)));
      }
    if (turns.empty()) return {};
    std::ranges::sort(turns);
    double widest = turns.front() + Turn - turns.back(), middle = turns.front() - widest / 2;
    for (size_t i = 1; i < turns.size(); i++)
      if (const double gap = turns[i] - turns[i - 1]; gap > widest) widest = gap, middle = turns[i] - gap / 2;
    return widest > Gap ? std::optional(middle) : std::nullopt;
  }

  // --- Edges ----------------------------------------------------------------------------------------------------

  // The side of the same face or group at the other edge that ends there.
  int Beside(int side, int corner) const {
    const std::vector<int>& links = _Corners[corner].links;
    const int next = 2 * (links[0] == BorderSides::LinkOf(side) ? links[1] : links[0]);
    return GroupOf(next) == GroupOf(side) ? next : next + 1;
  }

  // The sides between two corners that stay, or all of a ring without.
  std::vector<int> SidesThrough(int side, bool& isRing) const {
    int first = side;
    isRing = false;
    while (!isRing && _Corners[_Sides.StartOf(first)].isPassed)
      isRing = (first = Beside(first, _Sides.StartOf(first))) == side;
    std::vector<int> sides = {first};
    while (_Corners[_Sides.EndOf(sides.back())].isPassed) {
      const int next = Beside(sides.back(), _Sides.EndOf(sides.back()));
      if (next == first) break;
      sides.push_back(next);
    }
    return sides;
  }

  void FindLines() {
    _LineOf.assign(_Graph.Links().size(), -1);
    for (int link = 0; link < int(_Graph.Links().size()); link++) {
      const FaceGraph::Link& edge = _Graph.Links()[link];
      if (_LineOf[link] >= 0 || (edge.second >= 0 && _Groups[edge.first] == _Groups[edge.second])) continue;
      const int side = 2 * link;
      Line line;
      line.sides = SidesThrough(edge.second < 0 || _Sides.IsForward(side) ? side : side + 1, line.isRing);
      for (const int each : line.sides) _LineOf[BorderSides::LinkOf(each)] = int(_Lines.size());
      line.runsAlong = line.sides.size() > 1 || _Sides.IsForward(line.sides.front());
      line.start = _Sides.StartOf(line.sides.front()), line.end = _Sides.EndOf(line.sides.back());
      if (!line.runsAlong) std::swap(line.start, line.end);
      _Lines.push_back(line);
      if (line.isRing) _Lines.push_back(line);  // no edge closes on itself
    }
  }

  // Gives the halves of a ring their ends: where a face that goes round has its seams, else anywhere.
  void DivideRing(Line& first, Line& second) {
    double places[2] = {0, 0.5};
    for (const int group : GroupsOf(first))
      if (_Skins[group].goesRound) {
        const auto begin = PlaceAt(first, _Skins[group].surface, 0),
                   half = PlaceAt(first, _Skins[group].surface, Turn / 2);
        if (begin && half) places[0] = *begin, places[1] = *half;
      }
    if (places[0] > places[1]) std::swap(places[0], places[1]);
    first.from = places[0], first.to = second.from = places[1], second.to = places[0] + 1;
    first.start = second.end = int(_Corners.size()), first.end = second.start = first.start + 1;
    for (const double place : places) _Corners.push_back({{}, PointOn(first.sides, place), 0, {}, true});
  }

  // Where a ring passes a certain turn of a surface, as a share of its length.
  std::optional<double> PlaceAt(const Line& ring, const Handle(Geom_Surface) & round, double turn) const {
    constexpr int NbSteps = 64, NbHalves = 40;
    const auto beyond = [&](double place) {
      return std::remainder(TurnOf(round, PointOn(ring.sides, place)) - turn, Turn);
    };
    for (int i = 0; i < NbSteps; i++) {
      double from = double(i) / NbSteps, to = double(i + 1) / NbSteps;
      const double before = beyond(from), after = beyond(to);
      if (std::abs(before - after) > Turn / 4 || (before < 0) == (after < 0)) continue;
      for (int half = 0; half < NbHalves; half++) {
        const double middle = (from + to) / 2;
        ((beyond(middle) < 0) == (before < 0) ? from : to) = middle;
      }
      return from;
    }
    return {};
  }

  std::vector<int> GroupsOf(const Line& line) const {
    const int beyond = GroupBeyond(line.sides.front());
    return beyond < 0 ? std::vector{GroupOf(line.sides.front())} : std::vector{GroupOf(line.sides.front()), beyond};
  }

  // A point on edges that follow each other. Each takes as much of the way as it is long.
  gp_Pnt PointOn(const std::vector<int>& sides, double place) const {
    double length = 0;
    for (const int side : sides) length += LengthOf(side);
    double at = (place - std::floor(place == 1 ? 0 : place)) * length;
    size_t i = 0;
    while (i + 1 < sides.size() && at > LengthOf(sides[i])) at -= LengthOf(sides[i++]);
    const double within = std::clamp(at / LengthOf(sides[i]), 0., 1.);
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(Link(sides[i]).edge, first, last);
    return curve->Value(first + (_Sides.IsForward(sides[i]) ? within : 1 - within) * (last - first));
  }
  double LengthOf(int side) const {
    const auto [known, isNew] = _Lengths.try_emplace(BorderSides::LinkOf(side));
    if (isNew) known->second = MeasureLength(Link(side).edge).amount;
    return known->second;
  }

  CurvePiece PieceOf(const Line& line) const {
    CurvePiece piece = line.piece;
    if (piece.curve.IsNull()) piece.curve = BRep_Tool::Curve(Link(line.sides.front()).edge, piece.first, piece.last);
    return piece;
  }

  // Decides where the edge runs, and how far it then lies from its faces.
  void Place(Line& line) {
    const std::vector<int> groups = GroupsOf(line);
    const auto isJoined = [&](int group) { return _Skins[group].IsJoined(); };
    const auto isFlat = [&](int group) { return !_Skins[group].Plane().IsNull(); };
    const auto isStraight = [&](int side) { return IsStraight(BorderSides::LinkOf(side)); };
    const Corner &start = _Corners[line.start], &end = _Corners[line.end];
    const bool isMoved = start.IsMoved() || end.IsMoved();
    if (!isMoved && line.sides.size() == 1 && std::ranges::none_of(groups, isJoined)) return;
    const bool staysStraight = std::ranges::all_of(line.sides, isStraight);
    if (staysStraight && (isMoved || line.sides.size() > 1))
      line.piece = StraightPiece(start.point, end.point);
    else if (line.sides.size() > 1)
      line.piece =
          CurveThrough([&](double share) { return PointOn(line.sides, line.from + share * (line.to - line.from)); });
    line.isNew = !line.piece.curve.IsNull() || !std::ranges::all_of(groups, isFlat);
    for (const int group : groups) {
      if (isFlat(group))
        ReachPlane(line, _Skins[group].Plane()->Pln());
      else if (isJoined(group) || !line.piece.curve.IsNull())
        ReachSurface(line, group);
    }
    const CurvePiece piece = PieceOf(line);
    for (const auto& [corner, at] : {std::pair(line.start, piece.first), std::pair(line.end, piece.last)})
      _Corners[corner].reach =
          std::max({_Corners[corner].reach, line.reach, _Corners[corner].point.Distance(piece.curve->Value(at))});
  }

  static constexpr int NbSteps = 20;
  template <class Distance>
  static double FarthestOf(const CurvePiece& piece, const Distance& distance) {
    constexpr double Between = 1.1;  // what it may be more between the steps
    double farthest = 0;
    for (int i = 0; i <= NbSteps; i++)
      farthest = std::max(farthest, distance(piece.first + i * (piece.last - piece.first) / NbSteps));
    return Between * farthest;
  }

  void ReachPlane(Line& line, const gp_Pln& plane) const {
    const CurvePiece piece = PieceOf(line);
    const auto distance = [&](double at) { return plane.Distance(piece.curve->Value(at)); };
    line.reach = std::max(line.reach, FarthestOf(piece, distance));
  }

  // The surface begins on the far side of its face, so that all of its parameters are near those half round.
  void ReachSurface(Line& line, int group) const {
    const CurvePiece piece = PieceOf(line);
    const Skin& skin = _Skins[group];
    const Sheet sheet(skin.surface);
    const gp_Pnt middle = piece.curve->Value((piece.first + piece.last) / 2);
    const int side = line.sides[line.sides.size() / 2];
    const int own = GroupOf(side) == group ? side : _Sides.Across(side);
    const TopoDS_Edge edge = _Graph.EdgeOn(BorderSides::LinkOf(own), _Sides.FaceOf(own));
    const gp_Pnt2d hint = skin.IsJoined() ? sheet.FootOf(middle, {std::numbers::pi, 0}).parameter
                                          : ParameterOn(_Graph.Face(_Sides.FaceOf(own)), edge, ParameterAt(edge, 0.5));
    const Handle(Geom2d_Curve) image = ImageOn(sheet, piece, hint);
    const auto distance = [&](double at) {
      const gp_Pnt2d on = image->Value(at);
      return piece.curve->Value(at).Distance(skin.surface->Value(on.X(), on.Y()));
    };
    line.reach = std::max(line.reach, FarthestOf(piece, distance));
    line.images.emplace_back(group, image);
  }

  // --- Making them ----------------------------------------------------------------------------------------------

  // Cells of the input are never changed.
  void Make(Corner& corner) const {
    if (!corner.isTouched || corner.isPassed) return;
    if (!corner.IsMoved() && corner.reach <= BRep_Tool::Tolerance(corner.vertex)) return;
    BRep_Builder().MakeVertex(corner.vertex, corner.point, std::max(VertexSize, 1.01 * corner.reach));
    corner.isNew = true;
  }

  void Make(Line& line) const {
    const TopoDS_Edge& old = Link(line.sides.front()).edge;
    const Corner &start = _Corners[line.start], &end = _Corners[line.end];
    line.isNew = line.isNew || start.isNew || end.isNew || line.reach > BRep_Tool::Tolerance(old);
    if (!line.isNew) {
      line.edge = TopoDS::Edge(old.Oriented(TopAbs_FORWARD));
      return;
    }
    const BRep_Builder builder;
    if (line.piece.curve.IsNull()) {
      line.edge = TopoDS::Edge(old.EmptyCopied().Oriented(TopAbs_FORWARD));
      builder.UpdateEdge(line.edge, line.reach);
    } else {
      builder.MakeEdge(line.edge, line.piece.curve, std::max(VertexSize, line.reach));
    }
    builder.Add(line.edge, start.vertex.Oriented(TopAbs_FORWARD));
    builder.Add(line.edge, end.vertex.Oriented(TopAbs_REVERSED));
    if (!line.piece.curve.IsNull()) builder.Range(line.edge, line.piece.first, line.piece.last);
    for (const auto& [group, image] : line.images) AddImage(line.edge, image, _Skins[group].surface, {});
  }

  // What takes the place of a side, as it runs.
  std::vector<TopoDS_Shape> EdgesAlong(int side) const {
    const int number = _LineOf[BorderSides::LinkOf(side)];
    const Line& line = _Lines[number];
    const bool isSameWay = std::ranges::find(line.sides, side) != line.sides.end();
    const TopAbs_Orientation way = isSameWay == line.runsAlong ? TopAbs_FORWARD : TopAbs_REVERSED;
    std::vector<TopoDS_Shape> edges = {line.edge.Oriented(way)};
    if (line.isRing) edges.insert(isSameWay ? edges.end() : edges.begin(), _Lines[number + 1].edge.Oriented(way));
    return edges;
  }

  // Its borders as they run around it.
  std::vector<TopoDS_Wire> BordersOf(const Skin& skin) const {
    std::vector<TopoDS_Wire> borders;
    std::set<int> met;
    for (const int face : skin.faces)
      for (const int link : _Graph.LinksOf(face)) {
        const int first = _Sides.SideOf(link, face);
        if (GroupBeyond(first) == _Groups[face] || met.contains(first)) continue;
        BRep_Builder().MakeWire(borders.emplace_back());
        std::set<int> lines;
        for (int side = first; met.insert(side).second; side = _Sides.Next(side, _Groups))
          if (lines.insert(_LineOf[BorderSides::LinkOf(side)]).second)
            for (const TopoDS_Shape& edge : EdgesAlong(side)) BRep_Builder().Add(borders.back(), edge);
        borders.back().Closed(true);
      }
    return borders;
  }

  bool IsTurned(const Skin& skin) const {
    const auto area = [&](int face) { return std::abs(AreaOf(_Graph.Face(face))); };
    const TopoDS_Face& largest = _Graph.Face(*std::ranges::max_element(skin.faces, {}, area));
    const gp_Pnt2d inside = InnerParameter(largest);
    return OutwardNormal(largest, inside).Dot(Sheet(skin.surface).FootOf(PointAt(largest, inside), inside).normal) < 0;
  }

  void Make(int group, BRepTools_History& history) {
    Skin& skin = _Skins[group];
    if (group < _Graph.NbFaces() && (_Groups[group] != group || !HasNewEdge(group))) return;
    skin.face = skin.IsJoined() ? JoinedFace(skin) : WithNewEdges(_Graph.Face(group));
    for (const int face : skin.faces) history.AddModified(_Graph.Face(face), skin.face);
  }

  bool HasNewEdge(int face) const {
    return std::ranges::any_of(_Graph.LinksOf(face), [&](int link) { return _Lines[_LineOf[link]].isNew; });
  }

  TopoDS_Face JoinedFace(const Skin& skin) const {
    const BRep_Builder builder;
    const bool isTurned = IsTurned(skin);
    TopoDS_Face face;
    builder.MakeFace(face, skin.surface, VertexSize);
    for (const TopoDS_Wire& border : BordersOf(skin))
      builder.Add(face, isTurned ? border.Reversed() : TopoDS_Shape(border));
    return isTurned ? TopoDS::Face(face.Reversed()) : face;
  }

  // The same face; poles stay where they are.
  TopoDS_Face WithNewEdges(const TopoDS_Face& old) const {
    const BRep_Builder builder;
    const int face = _Graph.FindFace(old);
    TopoDS_Shape next = old.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (TopoDS_Iterator it(old.Oriented(TopAbs_FORWARD)); it.More(); it.Next()) {
      TopoDS_Wire wire;
      builder.MakeWire(wire);
      std::set<int> lines;
      for (TopoDS_Iterator edge(it.Value()); edge.More(); edge.Next()) {
        const int link = _Graph.FindLink(edge.Value());
        if (link < 0) {
          builder.Add(wire, PoleAt(TopoDS::Edge(edge.Value())));
        } else if (lines.insert(_LineOf[link]).second) {
          for (const TopoDS_Shape& along : EdgesAlong(_Sides.SideOf(link, face)))
            builder.Add(wire, old.Orientation() == TopAbs_REVERSED ? along.Reversed() : along);
        }
      }
      wire.Closed(it.Value().Closed());
      builder.Add(next, wire);
    }
    return TopoDS::Face(next.Oriented(old.Orientation()));
  }

  TopoDS_Edge PoleAt(const TopoDS_Edge& pole) const {
    const TopoDS_Vertex old = TopExp::FirstVertex(pole);
    const auto isOld = [&](const Corner& corner) {
      return corner.isNew && corner.point.IsEqual(BRep_Tool::Pnt(old), VertexSize);
    };
    const auto corner = std::ranges::find_if(_Corners, isOld);
    if (corner == _Corners.end()) return pole;
    TopoDS_Shape next = pole.EmptyCopied().Oriented(TopAbs_FORWARD);
    BRep_Builder().Add(next, corner->vertex.Oriented(TopAbs_FORWARD));
    BRep_Builder().Add(next, corner->vertex.Oriented(TopAbs_REVERSED));
    return TopoDS::Edge(next.Oriented(pole.Orientation()));
  }

  TopoDS_Shape Rebuilt(const TopoDS_Shape& shape) {
    TopoDS_Shape next = shape.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (TopoDS_Iterator child(shape); child.More(); child.Next()) {
      if (child.Value().ShapeType() < TopAbs_FACE) {
        BRep_Builder().Add(next, Rebuilt(child.Value()));
        continue;
      }
      const int face = _Graph.FindFace(child.Value());
      const Skin& skin = _Skins[_Groups[face]];
      if (skin.face.IsNull())
        BRep_Builder().Add(next, child.Value());
      else if (skin.faces.front() == face)
        BRep_Builder().Add(next, skin.face);
    }
    next.Closed(shape.Closed());
    return next;
  }

  // Faces that go all round get the seams and poles that their surface needs.
  void CloseRoundFaces(KernelResult& result) const {
    const Handle(ShapeBuild_ReShape) changes = new ShapeBuild_ReShape;
    bool hasRound = false;
    for (const Skin& skin : _Skins)
      if (skin.IsJoined() && skin.Plane().IsNull()) {
        ShapeFix_Face fix;
        fix.SetContext(changes);
        fix.Init(skin.face);
        fix.Perform();
        hasRound = true;
      }
    if (hasRound) result.Then(StepOf(result.shape, *changes));
  }

  void Report(BRepTools_History& history) const {
    for (int link = 0; link < int(_Graph.Links().size()); link++) {
      const TopoDS_Edge& old = _Graph.Links()[link].edge;
      if (_LineOf[link] < 0)
        history.Remove(old);
      else if (_Lines[_LineOf[link]].isNew)
        for (const TopoDS_Shape& edge : EdgesAlong(2 * link)) history.AddModified(old, edge);
    }
    for (const FaceGraph::Link& link : _Graph.Links())
      for (const auto& [end, old] : {std::pair(link.start, TopExp::FirstVertex(link.edge)),
                                     std::pair(link.end, TopExp::LastVertex(link.edge))}) {
        const Corner& corner = _Corners[end];
        if (corner.isPassed || corner.links.empty())
          history.Remove(old);
        else if (corner.isNew && history.Modified(old).IsEmpty())
          history.AddModified(old, corner.vertex);
      }
  }

  const TopoDS_Shape _Solid;
  const FaceGraph _Graph;
  const BorderSides _Sides;
  const double _Within;
  TopTools_IndexedMapOfShape _Before;
  std::vector<int> _Groups;  // of the faces: their own number, or that of those that they are joined to
  std::vector<Skin> _Skins;
  std::vector<Corner> _Corners;
  std::vector<Line> _Lines;
  std::vector<int> _LineOf;                // of the links; -1 between pieces
  mutable std::map<int, double> _Lengths;  // of the links
};

KernelResult JoinAll(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within) {
  KernelResult result = Joining(solid, faces, within).Run();
  const auto isFlat = [](const FaceRenewal& face) { return face.surface->IsKind(STANDARD_TYPE(Geom_Plane)); };
  if (std::ranges::all_of(faces, isFlat)) return result;
  // Round faces may have closed on themselves. Where they are divided then, other corners are needed than before.
  result.Then(ToNormalForm(result.shape));
  result.Then(WithoutLoneCorners(result.shape, solid, within));
  return result;
}

// Which faces of the solid have images that are not sound.
std::vector<bool> FaultsOf(const FaceGraph& solid, const KernelResult& result) {
  std::vector<bool> faults(size_t(solid.NbFaces()));
  TopTools_DataMapOfShapeInteger known;
  for (int face = 0; face < solid.NbFaces(); face++)
    for (const TopoDS_Shape& image : result.history->Modified(solid.Face(face))) {
      if (!known.IsBound(image)) known.Bind(image, IsSound(TopoDS::Face(image), [](auto&) { return false; }));
      if (!known(image)) faults[face] = true;
    }
  return faults;
}

// Whether pieces are the halves of a whole round, as the normal form has them. Their seams run straight over the
// surface, in different places; torus faces may go round in both directions.
bool AreHalves(const FaceRenewal& face, const FaceGraph& solid) {
  constexpr double Turn = 2 * std::numbers::pi, Same = 1e-6;
  const auto isSame = [](double a, double b) { return std::abs(std::remainder(a - b, Turn)) < Same; };
  const Sheet sheet(face.surface);
  if (!sheet.Adaptor().IsUPeriodic()) return false;
  std::set<int> own;
  for (const TopoDS_Face& piece : face.pieces) own.insert(solid.FindFace(piece));
  std::vector<double> places[2];
  for (const FaceGraph::Link& link : solid.Links()) {
    if (!own.contains(link.first) || !own.contains(link.second)) continue;
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(link.edge, first, last);
    const auto at = [&](double share) {
      return sheet.FootOf(curve->Value(first + share * (last - first)), {Turn / 2, Turn / 2}).parameter;
    };
    const gp_Pnt2d start = at(0.1), middle = at(0.5), end = at(0.9);
    const bool isAcross = isSame(start.X(), middle.X()) && isSame(middle.X(), end.X());
    const bool isAround = isSame(start.Y(), middle.Y()) && isSame(middle.Y(), end.Y()) && sheet.Adaptor().IsVPeriodic();
    if (!isAcross && !isAround) return false;
    places[!isAcross].push_back(isAcross ? middle.X() : middle.Y());
  }
  size_t halves = 1;
  for (const std::vector<double>& each : places) {
    const auto isBeyond = [&](double place) { return !isSame(place, each.front()); };
    const auto isOpposite = [&](double place) { return isSame(place, each.front() + Turn / 2); };
    if (std::ranges::none_of(each, isBeyond)) continue;
    if (!std::ranges::all_of(each, [&](double place) { return !isBeyond(place) || isOpposite(place); })) return false;
    halves *= 2;
  }
  return halves == face.pieces.size();
}

}  // namespace

KernelResult WithoutLoneCorners(const TopoDS_Shape& solid, const TopoDS_Shape& before, double within) {
  return Joining(solid, {}, within, before).Run();
}

KernelResult JoinPieces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& faces, double within,
                        std::vector<TopoDS_Face>& left) {
  const FaceGraph graph(solid);
  std::vector<FaceRenewal> next;
  std::ranges::copy_if(faces, std::back_inserter(next),
                       [&](const FaceRenewal& face) { return face.pieces.size() > 1 && !AreHalves(face, graph); });
  while (!next.empty()) {
    const KernelResult joined = JoinAll(solid, next, within);
    const std::vector<bool> faults = FaultsOf(graph, joined);
    const auto isAtFault = [&](const FaceRenewal& face) {
      return std::ranges::any_of(face.pieces, [&](const TopoDS_Face& piece) { return faults[graph.FindFace(piece)]; });
    };
    if (std::ranges::find(faults, true) == faults.end()) return joined;
    const bool isBesideAll = std::ranges::none_of(next, isAtFault);
    for (const FaceRenewal& face : next)
      if (isBesideAll || isAtFault(face)) left.insert(left.end(), face.pieces.begin(), face.pieces.end());
    std::erase_if(next, [&](const FaceRenewal& face) { return isBesideAll || isAtFault(face); });
  }
  KernelResult result;
  result.shape = solid;
  return result;
}

}  // namespace kernel
