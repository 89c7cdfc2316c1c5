#include "BoresKernel.h"

#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "FaceRange.h"
#include "GroupsKernel.h"
#include "HollowsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether a wall is that of a groove, which ends at another step, too.
bool IsOfGroove(const FaceGraph& graph, int wall, int step) {
  return std::ranges::any_of(graph.LinksOf(wall), [&](int link) {
    const int other = graph.Across(link, wall);
    return other >= 0 && other != step && KindOfEdge(graph, link) == EdgeKind::Concave;
  });
}

// Flat faces that holes can end at, each looked at once: many holes share one.
class Steps {
 public:
  explicit Steps(const FaceGraph& graph) : _Graph(graph) {}

  // Whether a hole ends at a step of a wider hollow around its axis: together they are one. The hollow may be open at a
  // side, or run into others of its kind. A groove belongs to none.
  bool HoldEndOf(const FormFeature& hole) {
    const auto isStep = [&](const std::vector<TopoDS_Face>& end) {
      if (end.size() != 1) return false;
      const std::vector<SurfaceForm>& walls = WallsOn(_Graph.FindFace(end[0]));
      const auto isAround = [&](const SurfaceForm& wall) { return AreOneAxis(hole.axis, wall.frame.Axis()); };
      return std::ranges::any_of(walls, isAround) && std::ranges::all_of(walls, [&](const SurfaceForm& wall) {
               return wall.frame.Direction().IsParallel(hole.axis.Direction(), SmoothAngle);
             });
    };
    return hole.kind == FormKind::Hole && (isStep(hole.bases) || isStep(hole.exits));
  }

 private:
  // The round walls that rise from a flat face; none where anything else does.
  const std::vector<SurfaceForm>& WallsOn(int step) {
    const auto [known, isNew] = _Walls.try_emplace(step);
    if (!isNew || FormOf(_Graph.Face(step)).kind != SurfaceKind::Plane) return known->second;
    std::vector<SurfaceForm> walls;
    for (const auto [link, other] : _Graph.Around(step)) {
      if (other < 0) return known->second;
      const EdgeKind kind = KindOfEdge(_Graph, link);
      if (kind == EdgeKind::Convex) continue;
      walls.push_back(FormOf(_Graph.Face(other)));
      if (kind != EdgeKind::Concave || walls.back().kind != SurfaceKind::Cylinder || IsOfGroove(_Graph, other, step))
        return known->second;
    }
    return known->second = walls;
  }

  const FaceGraph& _Graph;
  std::map<int, std::vector<SurfaceForm>> _Walls;
};

class BoreFinder {
 public:
  BoreFinder(const FaceGraph& graph, const std::vector<FormFeature>& forms)
      : _Graph(graph), _Walls(graph.NbFaces()), _IsDrilled(graph.NbFaces()), _Groups(graph.NbFaces()) {
    std::vector<bool> isKnown(graph.NbFaces(), false);
    Steps steps(graph);
    for (const FormFeature& form : forms) {
      if (form.kind != FormKind::Hole) continue;
      std::vector<bool>& own = steps.HoldEndOf(form) ? _IsDrilled : isKnown;
      for (const TopoDS_Face& face : form.faces) own[graph.FindFace(face)] = true;
    }
    for (int face = 0; face < graph.NbFaces(); ++face) {
      _Forms.push_back(FormOf(graph.Face(face)));
      const SurfaceKind kind = _Forms[face].kind;
      const bool turns = kind == SurfaceKind::Cylinder || kind == SurfaceKind::Cone || kind == SurfaceKind::Torus;
      _Walls[face] = !isKnown[face] && turns && IsHollow(graph.Face(face));
    }
  }

  std::vector<FormFeature> Run() {
    for (const FaceGraph::Link& link : _Graph.Links())
      if (link.second >= 0 && _Walls[link.first] && _Walls[link.second] && OnOneAxis(link.first, link.second))
        _Groups.Join(link.first, link.second);
    for (int face = 0; face < _Graph.NbFaces(); ++face) JoinStepOrBottom(face), JoinOpenBottom(face);
    for (int face = 0; face < _Graph.NbFaces(); ++face) JoinAcrossRib(face);
    std::vector<FormFeature> bores;
    for (const std::vector<int>& faces : _Groups.Members()) {
      if (!_Walls[faces[0]] && faces.size() < 2) continue;
      std::optional<FormFeature> bore = BoreOf(faces);
      if (!bore) bore = OpenBoreOf(faces);
      if (bore) bores.push_back(std::move(*bore));
    }
    return bores;
  }

 private:
  struct Border {
    std::vector<int> links;
    double turn = 0;  // about the axis, in radians
  };

  bool OnOneAxis(int face, int other) const;
  void JoinStepOrBottom(int face);
  void JoinOpenBottom(int face);
  void JoinAcrossRib(int face);
  std::optional<FormFeature> BoreOf(const std::vector<int>& faces);
  bool ClosesOver(int side, const gp_Ax1& axis) const;
  bool AreOpposite(int face, int other) const;
  bool IsOpenAtOneSide(const std::vector<int>& faces, int wall);
  std::optional<FormFeature> OpenBoreOf(const std::vector<int>& faces);
  bool RunsAlong(int link, const gp_Ax1& axis) const;
  std::optional<std::vector<Border>> BordersOf(const std::vector<int>& faces, const gp_Ax1& axis);

  const FaceGraph& _Graph;
  std::vector<SurfaceForm> _Forms;
  std::vector<bool> _Walls;      // round ones that are hollow
  std::vector<bool> _IsDrilled;  // through the floor of a wider hole
  Groups _Groups;
  int _Name = -1;  // of the group that is looked at
};

bool BoreFinder::OnOneAxis(int face, int other) const {
  return AreOneAxis(_Forms[other].frame.Axis(), _Forms[face].frame.Axis());
}

// A flat or spherical face that touches nothing but walls around one axis.
void BoreFinder::JoinStepOrBottom(int face) {
  const SurfaceForm& form = _Forms[face];
  if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Sphere) return;
  std::vector<int> walls;
  for (int other : _Graph.NeighboursOf(face)) {
    if (other == face) continue;
    if (other < 0 || !_Walls[other] || (!walls.empty() && !OnOneAxis(walls[0], other))) return;
    walls.push_back(other);
  }
  if (walls.empty()) return;
  const gp_Ax1 axis = _Forms[walls[0]].frame.Axis();
  const bool fits = form.kind == SurfaceKind::Plane ? form.frame.Direction().IsParallel(axis.Direction(), SmoothAngle)
                                                    : gp_Lin(axis).Distance(form.frame.Location()) <= LengthTolerance;
  for (int wall : fits ? walls : std::vector<int>()) _Groups.Join(face, wall);
}

// The floor of a hole that is open at a side, or of holes that run into each other: these go together, as the walls of
// one would go on through the body without it. What is drilled through the floor around the same axis is one with them.
void BoreFinder::JoinOpenBottom(int face) {
  const SurfaceForm& form = _Forms[face];
  if (form.kind != SurfaceKind::Plane) return;
  std::vector<int> walls, beyond;
  for (const auto [link, other] : _Graph.Around(face)) {
    if (other < 0 || other == face) return;
    const EdgeKind kind = KindOfEdge(_Graph, link);
    if (kind == EdgeKind::Convex) {
      if (_Forms[other].kind == SurfaceKind::Cylinder) beyond.push_back(other);
      continue;
    }
    if (kind != EdgeKind::Concave || !_Walls[other] ||
        !form.frame.Direction().IsParallel(_Forms[other].frame.Direction(), SmoothAngle))
      return;
    walls.push_back(other);
  }
  std::erase_if(
      beyond, [&](int other) { return std::ranges::none_of(walls, [&](int wall) { return OnOneAxis(wall, other); }); });
  if (!beyond.empty() && std::ranges::any_of(walls, [&](int wall) { return IsOfGroove(_Graph, wall, face); })) return;
  for (int wall : walls) _Groups.Join(face, wall);
  for (int drilled : beyond)
    if (_Walls[drilled]) _Groups.Join(face, drilled);
}

// A hole that cuts a rib in two down to its foot leaves two pieces of its wall there, which nothing else holds
// together.
void BoreFinder::JoinAcrossRib(int face) {
  const gp_Ax1 axis = _Forms[face].frame.Axis();
  const auto sidesOf = [&](int wall) {
    std::vector<int> sides;
    for (const auto [link, side] : _Graph.Around(wall))
      if (side >= 0 && RunsAlong(link, axis)) sides.push_back(side);
    return sides;
  };
  for (int other = face + 1; other < _Graph.NbFaces(); ++other) {
    if (!AreOpposite(face, other)) continue;
    const std::vector<int> sides = sidesOf(face), beyond = sidesOf(other);
    const auto goesOn = [&](int side) {
      return ClosesOver(side, axis) &&
             std::ranges::any_of(beyond, [&](int next) { return SameSurface(_Forms[side], _Forms[next]); });
    };
    if (sides.size() == 2 && beyond.size() == 2 && std::ranges::all_of(sides, goesOn)) _Groups.Join(face, other);
  }
}

// How far an edge leads around an axis.
double TurnOf(const TopoDS_Edge& edge, const gp_Ax3& frame) {
  constexpr int Steps = 8;
  const BRepAdaptor_Curve curve(edge);
  double turn = 0, last = 0;
  for (int i = 0; i <= Steps; ++i) {
    const double angle = AngleAbout(frame, curve.Value(ParameterAt(edge, static_cast<double>(i) / Steps)));
    if (i > 0) turn += std::remainder(angle - last, 2 * ZavMathPI);
    last = angle;
  }
  return edge.Orientation() == TopAbs_REVERSED ? -turn : turn;
}

bool BoreFinder::RunsAlong(int link, const gp_Ax1& axis) const {
  const CurveForm curve = FormOf(_Graph.Edge(link));
  return curve.kind == CurveKind::Line && curve.frame.Direction().IsParallel(axis.Direction(), SmoothAngle);
}

// Whether the face beyond an edge rounds the rim there: it bulges away all along it. Where a pipe bends, what is
// beyond bulges on one side alone.
bool RoundsRim(const TopoDS_Edge& edge, const TopoDS_Face& beyond) {
  return std::ranges::all_of(std::array{0.1, 0.5, 0.9}, [&](double fraction) {
    const double at = ParameterAt(edge, fraction);
    const SurfacePoint place = EvaluateFace(beyond, ParameterOn(beyond, edge, at));
    return place.CurvatureAlong(place.normal.Crossed(TangentAt(edge, at))) < -1e-6;
  });
}

// The closed borders of the faces. They may step down where a groove runs across the mouth. Nothing where a border runs
// along the axis in an inner corner, or smoothly into what is beyond, as where a pipe bends.
std::optional<std::vector<BoreFinder::Border>> BoreFinder::BordersOf(const std::vector<int>& faces,
                                                                     const gp_Ax1& axis) {
  std::vector<int> links;
  for (int face : faces)
    for (const auto [link, other] : _Graph.Around(face)) {
      if (other >= 0 && _Groups.Find(other) == _Name) continue;
      if (other < 0) return {};
      const EdgeKind kind = KindOfEdge(_Graph, link);
      if (RunsAlong(link, axis) && kind != EdgeKind::Convex) return {};
      if (kind == EdgeKind::Smooth && !RoundsRim(_Graph.EdgeOn(link, other), _Graph.Face(other))) return {};
      links.push_back(link);
    }
  std::vector<Border> borders;
  for (const std::vector<int>& loop : BorderLoops(_Graph, links)) {
    Border& border = borders.emplace_back();
    border.links = loop;
    for (int link : loop) {
      const FaceGraph::Link& at = _Graph.Links()[link];
      const int own = _Groups.Find(at.first) == _Name ? at.first : at.second;
      border.turn += TurnOf(_Graph.EdgeOn(link, own), gp_Ax3(axis.Location(), axis.Direction()));
    }
  }
  return borders;
}

std::optional<FormFeature> BoreFinder::BoreOf(const std::vector<int>& faces) {
  const auto wall = std::ranges::find_if(faces, [&](int face) { return _Forms[face].kind == SurfaceKind::Cylinder; });
  if (wall == faces.end() || !_Walls[*wall]) return {};
  _Name = _Groups.Find(*wall);
  FormFeature bore;
  bore.axis = _Forms[*wall].frame.Axis();
  std::optional<std::vector<Border>> borders = BordersOf(faces, bore.axis);
  if (!borders) return {};
  std::erase_if(*borders, [](const Border& border) { return std::abs(border.turn) < ZavMathPI; });  // windows
  if (borders->empty() || borders->size() > 2) return {};

  // It begins where it comes to the surface, not where it meets another one.
  const auto beyond = [&](int link) {
    const FaceGraph::Link& at = _Graph.Links()[link];
    return _Groups.Find(at.first) == _Name ? at.second : at.first;
  };
  const auto isAtSurface = [&](const Border& border) {
    return std::ranges::none_of(border.links, [&](int link) { return _Walls[beyond(link)]; });
  };
  std::stable_partition(borders->begin(), borders->end(), isAtSurface);
  for (const Border& border : *borders)
    for (int link : border.links) {
      const bool isMouth = &border == &borders->front();
      bore.rims.push_back(_Graph.Edge(link));
      if (isMouth) bore.contour.push_back(_Graph.Edge(link));
      AddOnce(isMouth ? bore.bases : bore.exits, _Graph.Face(beyond(link)));
    }
  double deepest = 0;
  const gp_Pnt mouth = MiddlePoint(bore.contour[0]);
  for (int face : faces) {
    bore.faces.push_back(_Graph.Face(face));
    const double depth = gp_Vec(mouth, InnerPoint(_Graph.Face(face))).Dot(gp_Vec(bore.axis.Direction()));
    if (std::abs(depth) > std::abs(deepest)) deepest = depth;
  }
  bore.radii = RadiiOf(bore.faces);
  if (deepest > 0) bore.axis.Reverse();
  return bore;
}

// Whether a flat side goes on over a hole that it has lost, as that of a rib which the hole cuts in two. The sides of a
// keyway face the axis.
bool BoreFinder::ClosesOver(int side, const gp_Ax1& axis) const {
  const gp_Vec from(_Forms[side].frame.Location(), axis.Location());
  return _Forms[side].kind == SurfaceKind::Plane &&
         from * gp_Vec(OutwardNormal(_Graph.Face(side), gp_Pnt2d(0, 0))) < -LengthTolerance;
}

// Whether two pieces of one wall that do not touch face each other.
bool BoreFinder::AreOpposite(int face, int other) const {
  if (!_Walls[face] || !_Walls[other] || _Forms[face].kind != SurfaceKind::Cylinder) return false;
  if (!SameSurface(_Forms[face], _Forms[other])) return false;
  if (std::ranges::count(_Graph.NeighboursOf(face), other) > 0) return false;
  const auto outwards = [&](int wall) {
    return gp_Vec(OutwardNormal(_Graph.Face(wall), InnerParameter(_Graph.Face(wall))));
  };
  return outwards(face) * outwards(other) < 0;
}

// Half around or more, or on both sides, with one side of the body, those of a rib, or other holes beyond the edges
// along the axis. The end of a slot has two sides there, and touches them smoothly.
bool BoreFinder::IsOpenAtOneSide(const std::vector<int>& faces, int wall) {
  constexpr double HalfAround = 0.999 * ZavMathPI;
  const bool isOnBothSides =
      std::ranges::any_of(faces, [&](int face) { return _Walls[face] && AreOpposite(wall, face); });
  double around = 0;
  int side = -1;
  bool isOpen = false;
  for (int face : faces) {
    if (!_Walls[face]) continue;
    if (std::abs(_Forms[face].radius - _Forms[wall].radius) <= LengthTolerance)
      around += FaceRange(_Graph.Face(face)).Turn();
    for (const auto [link, other] : _Graph.Around(face)) {
      if (other >= 0 && _Groups.Find(other) == _Name) continue;
      if (other < 0) return false;
      const EdgeKind kind = KindOfEdge(_Graph, link);
      const bool runsAlong = RunsAlong(link, _Forms[wall].frame.Axis());
      const bool isAtFoot = isOnBothSides && !runsAlong && kind == EdgeKind::Concave;
      if (kind != EdgeKind::Convex && !isAtFoot) return false;
      if (!runsAlong) continue;
      isOpen = true;
      if (_Walls[other]) continue;
      const gp_Ax1 axis = _Forms[wall].frame.Axis();
      if (side >= 0 && !SameSurface(_Forms[side], _Forms[other]) &&
          !(ClosesOver(side, axis) && ClosesOver(other, axis)))
        return false;
      side = other;
    }
  }
  return isOpen && (around > HalfAround || isOnBothSides);
}

std::optional<FormFeature> BoreFinder::OpenBoreOf(const std::vector<int>& faces) {
  const auto widthOf = [&](int face) {
    return _Forms[face].kind == SurfaceKind::Cylinder && _Walls[face] ? _Forms[face].radius : 0;
  };
  const auto wall = std::ranges::max_element(faces, {}, widthOf);
  if (widthOf(*wall) <= 0) return {};
  _Name = _Groups.Find(*wall);
  const bool isDrilled = std::ranges::any_of(faces, [&](int face) { return _IsDrilled[face]; });
  if (!isDrilled && !IsOpenAtOneSide(faces, *wall)) return {};
  const gp_Ax1 axis = _Forms[*wall].frame.Axis();
  const auto heightOf = [&](const gp_Pnt& point) { return HeightOver(axis, point); };
  FormFeature bore;
  bore.radii = RadiiOf(FacesOf(_Graph, faces));
  std::vector<std::pair<TopoDS_Edge, TopoDS_Face>> ends;
  double low = 1e100, high = -1e100;
  for (int face : faces) {
    bore.faces.push_back(_Graph.Face(face));
    for (int link : _Walls[face] ? _Graph.LinksOf(face) : std::vector<int>()) {
      const int other = _Graph.Across(link, face);
      if (_Groups.Find(other) == _Name || RunsAlong(link, axis)) continue;
      const TopoDS_Edge& edge = _Graph.Edge(link);
      ends.push_back({edge, _Graph.Face(other)});
      low = std::min(low, heightOf(MiddlePoint(edge))), high = std::max(high, heightOf(MiddlePoint(edge)));
    }
  }
  if (ends.empty()) return {};
  const double inside = heightOf(InnerPoint(_Graph.Face(*wall)));
  bore.axis = high > inside ? axis : axis.Reversed();
  const bool isThrough = low < inside && high > inside;
  for (const bool isMouth : {true, false})
    for (const auto& [edge, beyond] : ends) {
      if ((!isThrough || heightOf(MiddlePoint(edge)) > inside) != isMouth) continue;
      bore.rims.push_back(edge);
      if (isMouth) bore.contour.push_back(edge);
      AddOnce(isMouth ? bore.bases : bore.exits, beyond);
    }
  return bore;
}

}  // namespace

std::vector<FormFeature> RecogniseBores(const FaceGraph& graph, const std::vector<FormFeature>& forms) {
  return BoreFinder(graph, forms).Run();
}

std::vector<FormFeature> RoundHoles(const FaceGraph& graph, const std::vector<FormFeature>& forms) {
  std::vector<FormFeature> holes = RecogniseBores(graph, forms);
  std::vector<bool> isKnown(graph.NbFaces()), holdsAnother(graph.NbFaces());
  for (const FormFeature& bore : holes)
    for (const TopoDS_Face& face : bore.faces) isKnown[graph.FindFace(face)] = true;
  for (const FormFeature& form : forms)
    if (form.kind == FormKind::Boss || form.kind == FormKind::Pad)
      for (const auto* ends : {&form.bases, &form.exits})
        for (const TopoDS_Face& end : *ends) holdsAnother[graph.FindFace(end)] = true;
  const auto isAny = [&](const FormFeature& form, const std::vector<bool>& which) {
    return std::ranges::any_of(form.faces, [&](const TopoDS_Face& face) { return which[graph.FindFace(face)]; });
  };
  std::vector<FormFeature> plain;
  std::ranges::copy_if(forms, std::back_inserter(plain), [&](const FormFeature& form) {
    return form.kind == FormKind::Hole && !isAny(form, isKnown) && !isAny(form, holdsAnother);
  });
  holes.insert(holes.begin(), plain.begin(), plain.end());
  return holes;
}

std::vector<std::vector<int>> BorderLoops(const FaceGraph& graph, const std::vector<int>& links) {
  Groups groups(links.size());
  std::unordered_map<int, int> atVertex;
  for (int i = 0; i < static_cast<int>(links.size()); ++i)
    for (int vertex : {graph.Links()[links[i]].start, graph.Links()[links[i]].end})
      if (const auto [place, added] = atVertex.emplace(vertex, i); !added) groups.Join(place->second, i);
  std::vector<std::vector<int>> loops = groups.Members();
  for (std::vector<int>& loop : loops)
    for (int& member : loop) member = links[member];
  return loops;
}

}  // namespace kernel
