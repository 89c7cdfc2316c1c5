#include "SkinColumnsKernel.h"

#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <deque>
#include <gp_Circ.hxx>
#include <gp_Lin.hxx>
#include <map>
#include <numbers>
#include <optional>

#include "FaceGraph.h"
#include "RimStripsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "VolumeOutline.h"

inline namespace kernel {

namespace {

class Columns {
 public:
  Columns(const TopoDS_Shape& solid, const gp_Dir& up, bool isPiece, ColumnWalls which)
      : _Graph(solid),
        _Up(up),
        _IsPiece(isPiece),
        _MostRidge((which == ColumnWalls::All ? 2 : 40) * ZavDegreeToRadian),
        _Strips(_Graph, up, which == ColumnWalls::All),
        _Size(std::sqrt(BoxOf(solid).SquareExtent())) {
    // Rays along walls ask for their borders again and again, which the kernel projects each time on flat faces.
    const TopoDS_Shape own = BRepBuilderAPI_Copy(solid, false).Shape();
    for (const TopoDS_Face& face : FacesIn(own))
      if (FormOf(face).kind == SurfaceKind::Plane)
        for (const TopoDS_Shape& edge : CellListOf(face, TopAbs_EDGE))
          BRepLib::BuildPCurveForEdgeOnPlane(TopoDS::Edge(edge), face);
    for (const TopoDS_Face& face : FacesIn(own)) _Skin.emplace_back(face);
    MarkWalls(solid);
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Middles.push_back(FindMiddle(face));
  }

  std::vector<CutSurface> Find(const TopoDS_Shape& solid) {
    if (!_IsPiece) UnfoldWalls();
    std::vector<CutSurface> walls;
    const auto add = [&](const TopoDS_Face& wall) { walls.push_back({FormOf(wall), {}, 0, wall}); };
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (!_Middles[face].IsNull()) {
        const gp_Dir out = OutwardNormal(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
        add(WallFrom(_Middles[face], out.Dot(_Up) > 0 ? _Up.Reversed() : _Up));
      }
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (_IsPointed[face]) walls.push_back({FormOf(_Graph.Face(face))});
    for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link)
      for (const gp_Dir& way : {_Up, _Up.Reversed()})
        if (GoesOn(link, way)) add(WallFrom(link, way));
    return _Strips.WithEnds(solid, walls);
  }

 private:
  struct SkinFace {                             // for rays, which pass by most of them
    explicit SkinFace(const TopoDS_Face& face)  // within tolerances of borders each ray would take far longer
        : crossings(face, Precision::Confusion(), true, false) {
      BRepBndLib::Add(face, box, false);
    }
    Bnd_Box box;
    IntCurvesFace_Intersector crossings;
  };
  static double Steep() { return std::sin(VolumeOutline::Corner); }
  static double Level() { return std::cos(VolumeOutline::Corner); }

  // A bevel is no fold of a wall, but skin, where a wall from the other skin ends on it.
  void UnfoldWalls() {
    for (bool changes = true; changes;) {
      changes = false;
      for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link)
        for (const gp_Dir& way : {_Up, _Up.Reversed()})
          if (GoesOn(link, way))
            for (const Ray& ray : RaysFrom(_Graph.Edge(link), way))
              if (ray.end >= 0 && _Folds[ray.end] >= 0) Unfold(_Folds[ray.end]), changes = true;
    }
  }

  void Unfold(int bevels) {
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (_Folds[face] == bevels) _Folds[face] = -1, _IsWall[face] = false;
  }

  TopoDS_Face WallFrom(const TopoDS_Edge& edge, const gp_Dir& way) {
    return TopoDS::Face(BRepPrimAPI_MakePrism(edge, DepthFrom(edge, way) * gp_Vec(way)).Shape());
  }
  // Keeps up with what leans away from it at either end.
  TopoDS_Face WallFrom(int link, const gp_Dir& way) {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    const gp_Pnt from = _Graph.PointOf(start), to = _Graph.PointOf(end);
    if (FormOf(edge).kind != CurveKind::Line) return WallFrom(edge, way);
    const gp_Dir along = gp_Vec(from, to);
    const double before = LeanAt(start, along.Reversed(), way), after = LeanAt(end, along, way);
    if (std::max(std::abs(before), std::abs(after)) < Precision::Angular()) return WallFrom(edge, way);
    const gp_Vec depth = DepthFrom(edge, way) * gp_Vec(way);
    BRepBuilderAPI_MakePolygon outline(from, to, to.Translated(depth + after * depth.Magnitude() * gp_Vec(along)),
                                       from.Translated(depth - before * depth.Magnitude() * gp_Vec(along)), true);
    return BRepBuilderAPI_MakeFace(outline.Wire(), true).Face();
  }
  // How far walls at a corner lead out, for each step up or down: those beside them end on them.
  double LeanAt(int corner, const gp_Dir& out, const gp_Dir& way) const {
    constexpr double Past = 1.1;   // so that nothing stays beside it
    constexpr double Hair = 0.01;  // less can only be followed: such a wall and its border would hardly part
    std::optional<double> most;
    for (const FaceGraph::Link& link : _Graph.Links())
      if (link.start == corner || link.end == corner)
        for (const int face : {link.first, link.second}) {
          if (face < 0 || !_IsWall[face]) continue;
          const gp_Dir normal = OutwardNormal(_Graph.Face(face), _Graph.PointOf(corner));
          if (std::abs(normal.Dot(way)) >= Steep() || normal.Dot(out) <= Steep()) continue;
          const double lean = -normal.Dot(way) / normal.Dot(out);
          const bool isHair = FormOf(_Graph.Face(face)).kind == SurfaceKind::Plane && std::abs(lean) < Hair;
          most = std::max(most.value_or(-1), isHair ? lean : std::max(0., Past * lean));
        }
    return most.value_or(0);
  }

  // How steeply a face leads up or down at the middle of each of its edges.
  std::pair<double, double> SlopesOf(int face) const {
    double least = 1, most = 0;
    for (const int link : _Graph.LinksOf(face)) {
      const gp_Pnt middle = MiddlePoint(_Graph.Links()[link].edge);
      const double slope = std::abs(OutwardNormal(_Graph.Face(face), middle).Dot(_Up));
      least = std::min(least, slope), most = std::max(most, slope);
    }
    return {least, most};
  }

  bool DoMeet(int link, int other) const {
    const FaceGraph::Link &one = _Graph.Links()[link], &next = _Graph.Links()[other];
    return one.start == next.start || one.start == next.end || one.end == next.start || one.end == next.end;
  }

  // Whether a bevel falls off from a level face to a wall, which it may be a fold of. An upright bevel at its end has
  // no other lower side than where they meet, so that both cannot be walls.
  bool LeadsIntoWall(int face, const std::vector<bool>& isLevel, const std::vector<bool>& hasFourCorners) const {
    const std::vector<int>& links = _Graph.LinksOf(face);
    const auto isAtLevel = [&](int link) {
      const int other = _Graph.Across(link, face);
      return other >= 0 && isLevel[other];
    };
    const auto isEnd = [&](int link) {
      return !isAtLevel(link) &&
             std::ranges::any_of(links, [&](int next) { return isAtLevel(next) && DoMeet(link, next); });
    };
    const auto doesFit = [&](int link) {
      const int other = _Graph.Across(link, face);
      const EdgeKind kind = other < 0 ? EdgeKind::Mixed : KindOfEdge(_Graph, link);
      if (kind == EdgeKind::Mixed) return false;
      return isEnd(link) && !_IsPiece ? !_IsWall[other] || !hasFourCorners[other] : kind != EdgeKind::Concave;
    };
    return std::ranges::any_of(links, isAtLevel) && std::ranges::all_of(links, doesFit);
  }

  // Upright ones, and bevels between these and a level face, which are folds of the walls.
  void MarkWalls(const TopoDS_Shape& solid) {
    int whole = 0;
    const VolumeNet net({solid}, [&](const TopoDS_Face&) { return VolumeNet::Origin{whole++}; });
    const VolumeOutline outline(net, {0}, {0});
    std::vector<bool> isFourSided(_Graph.NbFaces()), hasFourCorners(_Graph.NbFaces()), hasPoint(_Graph.NbFaces());
    const auto isCorner = [](const auto& step) { return step.angle < std::numbers::pi - VolumeOutline::Corner; };
    const auto goesInwards = [](const auto& step) { return step.angle > std::numbers::pi + VolumeOutline::Corner; };
    for (const VolumeOutline::Face& face : outline.faces)
      for (const int piece : face.pieces) {
        const int own = _Graph.FindFace(net.faceShapes(piece + 1));
        isFourSided[own] = face.isFourSided;
        hasFourCorners[own] =
            std::ranges::count_if(face.border, isCorner) == 4 && std::ranges::none_of(face.border, goesInwards);
        hasPoint[own] =
            std::ranges::any_of(face.border, [](const auto& step) { return step.angle < VolumeOutline::Corner; });
      }
    std::vector<bool> isLevel, isBevel;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      const auto [least, most] = SlopesOf(face);
      _IsWall.push_back(most < Steep()), _IsRoundToWall.push_back(least < Steep() && most > Steep());
      _IsPointed.push_back(hasPoint[face] && least > Level() && FormOf(_Graph.Face(face)).kind == SurfaceKind::Plane);
      isLevel.push_back(least > Level()), isBevel.push_back(least > Steep() && most < Level());
    }
    Clusters bevels(isBevel.size());
    for (const FaceGraph::Link& link : _Graph.Links())
      if (link.second >= 0 && isBevel[link.first] && isBevel[link.second]) bevels.Join(link.first, link.second);
    std::vector<bool> isOther(isBevel.size());
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (isBevel[face] && (!isFourSided[face] || !LeadsIntoWall(face, isLevel, hasFourCorners)))
        isOther[bevels.Of(face)] = true;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (_Folds.push_back(isBevel[face] && !isOther[bevels.Of(face)] ? bevels.Of(face) : -1); _Folds[face] >= 0)
        _IsWall[face] = true;
  }

  // Where an inner round between a floor and a wall leans by half a right angle: a wall from its border would graze it.
  // Likewise on rims with balls, which have no side along that border.
  TopoDS_Edge FindMiddle(int face) const {
    if (!_IsRoundToWall[face]) return {};
    const SurfaceForm form = FormOf(_Graph.Face(face));
    const SurfacePoint at = EvaluateFace(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
    const double height = at.normal.Dot(_Up);
    const gp_Vec level = gp_Vec(at.normal) - height * gp_Vec(_Up);
    const bool isInner = std::max(at.curvature[0], at.curvature[1]) > Precision::Confusion();
    if (level.Magnitude() < 0.05 || (_Strips.IsRound(face) ? !_Strips.HasMiddle(face) : !isInner)) return {};
    const gp_Vec upright = (height > 0 ? 1 : -1) * gp_Vec(_Up);
    const gp_Dir side(level);
    const bool isTorus = form.kind == SurfaceKind::Torus;
    const double radius = (isTorus ? form.minorRadius : form.radius) * (_Strips.IsRound(face) ? -1 : 1);
    const gp_Pnt centre = form.frame.Location(), middle = centre.Translated(-radius * std::sqrt(0.5) * upright);
    const std::vector<gp_Pnt> ends = FindBordersAt(middle, face);
    if (form.kind == SurfaceKind::Cylinder && form.frame.Direction().IsNormal(_Up, SmoothAngle)) {
      const gp_Vec along(form.frame.Direction());
      const gp_Pnt origin = middle.Translated(-radius * std::sqrt(0.5) * gp_Vec(side));
      double from = 1e300, to = -1e300;
      for (const gp_Pnt& end : ends) {
        const double place = gp_Vec(origin, end).Dot(along);
        from = std::min(from, place), to = std::max(to, place);
      }
      if (to - from < ShortestEdge) return {};
      return BRepBuilderAPI_MakeEdge(origin.Translated(from * along), origin.Translated(to * along)).Edge();
    }
    if (form.kind != SurfaceKind::Sphere && !(isTorus && form.frame.Direction().IsParallel(_Up, SmoothAngle)))
      return {};
    gp_Vec out(centre, at.point);
    out -= out.Dot(gp_Vec(_Up)) * gp_Vec(_Up);
    if (out.Magnitude() < LengthTolerance) return {};
    const double inwards = out.Dot(gp_Vec(side)) > 0 ? 1 : -1;
    const double wide = (isTorus ? form.radius : 0) - inwards * radius * std::sqrt(0.5);
    const gp_Ax2 frame(middle, _Up, gp_Dir(out));
    if (std::abs(wide) < ShortestEdge) return {};
    double from = 1e300, to = -1e300;
    for (const gp_Pnt& end : ends) {
      const gp_Vec way(centre, end);
      const double x = way.Dot(gp_Vec(frame.XDirection())), y = way.Dot(gp_Vec(frame.YDirection()));
      const double angle = std::atan2(y, x);
      from = std::min(from, angle), to = std::max(to, angle);
    }
    double around[2], along[2];
    BRepTools::UVBounds(_Graph.Face(face), around[0], around[1], along[0], along[1]);
    if (isTorus && around[1] - around[0] > 2 * std::numbers::pi - SmoothAngle) from = around[0], to = around[1];
    if (to - from < SmoothAngle) return {};
    return BRepBuilderAPI_MakeEdge(gp_Circ(frame, std::abs(wide)), from, to).Edge();
  }

  // Where the borders of a round are as high as a point. Only another round goes on there; else all of the border
  // counts, so that no gap stays beside it.
  std::vector<gp_Pnt> FindBordersAt(const gp_Pnt& level, int face) const {
    constexpr int Steps = 16, Halvings = 40;
    std::vector<gp_Pnt> places;
    for (const int link : _Graph.LinksOf(face)) {
      const TopoDS_Edge& edge = _Graph.Links()[link].edge;
      const int other = _Graph.Across(link, face);
      const auto above = [&](double part) { return gp_Vec(level, PointAt(edge, part)).Dot(_Up); };
      for (int i = 0; i < Steps; ++i) {
        double low = double(i) / Steps, high = double(i + 1) / Steps;
        if (above(low) * above(high) > 0) continue;
        const bool goesUp = above(low) < above(high);
        for (int k = 0; k < Halvings; ++k) {
          const double half = (low + high) / 2;
          ((above(half) < 0) == goesUp ? low : high) = half;
        }
        const bool goesOn = other >= 0 && _IsRoundToWall[other];
        for (const double part : goesOn ? std::vector{low} : std::vector{0., 1.}) places.push_back(PointAt(edge, part));
      }
    }
    return places;
  }

  // Where a fold ends on a wall that stands on the floor beside it: what goes on below that does so below the fold.
  bool IsBesideStep(int link, const gp_Dir& way) const {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if ((_Folds[first] >= 0) == (_Folds[second] >= 0) || KindOfEdge(_Graph, link) != EdgeKind::Concave) return false;
    const int wall = _Folds[first] >= 0 ? second : first, fold = first + second - wall;
    const std::vector<int>& links = _Graph.LinksOf(wall);
    return std::ranges::any_of(links, [&](int next) {
      const int floor = _Graph.Across(next, wall);
      if (floor < 0 || _IsWall[floor] || !DoMeet(link, next)) return false;
      const std::vector<int>& around = _Graph.LinksOf(fold);
      return std::ranges::any_of(around, [&](int other) { return _Graph.Across(other, fold) == floor; }) &&
             GoesOn(next, way);
    });
  }

  // Whether there is material that way from an edge, and not just beside a wall.
  bool GoesOn(int link, const gp_Dir& way) const {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if (second < 0 || crowded || first == second || _Strips.IsBetweenRounds(link)) return false;
    if (_IsWall[first] && _IsWall[second]) return !_IsPiece && IsBesideStep(link, way);
    if (TangentAt(edge, ParameterAt(edge, 0.5)).IsParallel(_Up, SmoothAngle)) return false;
    if (_Strips.IsInnerBorder(link))
      return _Strips.HasWall(link) && OutwardNormal(_Graph.Face(first), MiddlePoint(edge)).Dot(way) < 0;
    const EdgeKind kind = KindOfEdge(_Graph, link);
    const int nbMiddles = !_Middles[first].IsNull() + !_Middles[second].IsNull();
    if (nbMiddles == 2 || (nbMiddles == 1 && kind == EdgeKind::Smooth)) return false;
    if (kind == EdgeKind::Smooth && !_IsRoundToWall[first] && !_IsRoundToWall[second]) return false;
    const gp_Pnt middle = MiddlePoint(edge);
    const bool isAtRound =
        kind == EdgeKind::Smooth && nbMiddles == 0 && _IsRoundToWall[first] != _IsRoundToWall[second];
    if (!_IsWall[first] && !_IsWall[second] && !isAtRound && std::abs(BendAt(_Graph, link)) < _MostRidge) return false;
    const auto goesOnUnder = [&](int face) {
      return _IsWall[face] || _IsPointed[face] ? 0 : -OutwardNormal(_Graph.Face(face), middle).Dot(way);
    };
    const double one = goesOnUnder(first), other = goesOnUnder(second);
    const bool isInner = kind == EdgeKind::Concave || kind == EdgeKind::Mixed;
    return (isInner ? std::max(one, other) : std::min(one, other)) > Steep();
  }

  // Half way to where there is material again, and nowhere within it: what one end of the edge stands above may be
  // hollow, and full below the other one.
  double DepthFrom(const TopoDS_Edge& edge, const gp_Dir& way) {
    double depth = 0;
    for (double before = -1; depth > before;) {
      before = depth;
      for (const Ray& ray : RaysFrom(edge, way)) {
        const std::vector<double>& skin = ray.skin;
        for (size_t i = 0; i < skin.size(); i += 2) {  // from where it leaves the material to where it enters it again
          const double next = i + 1 < skin.size() ? skin[i + 1] : skin[i] + 2;
          if (next <= depth && i + 2 < skin.size()) continue;
          if (depth <= skin[i]) depth = (skin[i] + next) / 2;
          break;
        }
      }
    }
    return depth > 0 ? depth : _Size;
  }

  struct Ray {
    std::vector<double> skin;  // where it crosses this
    int end = -1;              // the face that it crosses first
  };
  // On either side of an edge: a wall from there may run along borders of the skin.
  const std::vector<Ray>& RaysFrom(const TopoDS_Edge& edge, const gp_Dir& way) {
    constexpr double Beside = 2 * LengthTolerance;
    const auto [known, isNew] = _Rays[way.Dot(_Up) > 0].emplace(edge.TShape().get(), std::vector<Ray>());
    std::vector<Ray>& rays = known->second;
    if (isNew)
      for (const double part : {0.02, 0.26, 0.49, 0.76, 0.98}) {  // not where ridges are
        const gp_Vec side = gp_Vec(TangentAt(edge, ParameterAt(edge, part))).Crossed(way).Normalized();
        for (const double beside : {-Beside, Beside})
          rays.push_back(Follow(gp_Lin(PointAt(edge, part).Translated(beside * side), way)));
      }
    return rays;
  }
  Ray Follow(const gp_Lin& line) {
    std::vector<std::pair<double, int>> places;
    for (int face = 0; face < static_cast<int>(_Skin.size()); ++face) {
      if (_Skin[face].box.IsOut(line)) continue;
      IntCurvesFace_Intersector& crossings = _Skin[face].crossings;
      crossings.Perform(line, ShortestEdge, 2 * _Size);
      for (int i = 1; i <= crossings.NbPnt(); ++i) places.emplace_back(crossings.WParameter(i), face);
    }
    std::sort(places.begin(), places.end());
    Ray ray;
    for (const auto& [place, face] : places)
      if (ray.skin.empty() || place >= ray.skin.back() + ShortestEdge) ray.skin.push_back(place);
    if (!places.empty()) ray.end = places[0].second;
    return ray;
  }

  const FaceGraph _Graph;
  const gp_Dir _Up;
  const bool _IsPiece;      // whose bevels go on beyond it: what they meet there is not known
  const double _MostRidge;  // without a wall: a target may have the least ones, a start also others
  const RimStrips _Strips;
  const double _Size;
  std::vector<bool> _IsWall, _IsRoundToWall;  // by face
  std::vector<int> _Folds;                    // likewise: one number for bevels that hang together, -1 for all else
  std::vector<bool> _IsPointed;       // likewise: floors that end in points between walls that touch; their planes cut
  std::vector<TopoDS_Edge> _Middles;  // likewise: of inner rounds
  std::deque<SkinFace> _Skin;         // likewise
  std::map<const TopoDS_TShape*, std::vector<Ray>> _Rays[2];  // by edge, downwards and upwards
};

}  // namespace

std::vector<CutSurface> FindColumns(const TopoDS_Shape& solid, const gp_Dir& up, bool isPiece, ColumnWalls which) {
  return Columns(solid, up, isPiece, which).Find(solid);
}

}  // namespace kernel
