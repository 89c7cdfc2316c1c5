#include "SkinColumnsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <IntCurvesFace_ShapeIntersector.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <gp_Circ.hxx>
#include <gp_Lin.hxx>

#include "FaceGraph.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "VolumeOutline.h"

inline namespace kernel {

namespace {

class Columns {
 public:
  Columns(const TopoDS_Shape& solid, const gp_Dir& up)
      : _Graph(solid), _Up(up), _Size(std::sqrt(BoxOf(solid).SquareExtent())) {
    _Solid.Load(solid, Precision::Confusion());
    MarkWalls(solid);
    for (int face = 0; face < _Graph.NbFaces(); ++face) _Middles.push_back(FindMiddle(face));
  }

  std::vector<CutSurface> Find() {
    std::vector<CutSurface> walls;
    const auto add = [&](const TopoDS_Edge& edge, const gp_Dir& way) {
      const TopoDS_Face wall = TopoDS::Face(BRepPrimAPI_MakePrism(edge, DepthFrom(edge, way) * gp_Vec(way)).Shape());
      walls.push_back({FormOf(wall), {}, 0, wall});
    };
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (!_Middles[face].IsNull()) {
        const gp_Dir out = OutwardNormal(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
        add(_Middles[face], out.Dot(_Up) > 0 ? _Up.Reversed() : _Up);
      }
    for (int link = 0; link < static_cast<int>(_Graph.Links().size()); ++link)
      for (const gp_Dir& way : {_Up, _Up.Reversed()})
        if (GoesOn(link, way)) add(_Graph.Links()[link].edge, way);
    return walls;
  }

 private:
  static constexpr double MostRidge = 40 * ZavDegreeToRadian;  // that a start may have
  static double Steep() { return std::sin(VolumeOutline::Corner); }
  static double Level() { return std::cos(VolumeOutline::Corner); }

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

  // Upright ones, and bevels between these and a level face, which are folds of the walls.
  void MarkWalls(const TopoDS_Shape& solid) {
    int whole = 0;
    const VolumeNet net({solid}, [&](const TopoDS_Face&) { return VolumeNet::Origin{whole++}; });
    const VolumeOutline outline(net, {0}, {0});
    std::vector<bool> isFourSided(_Graph.NbFaces());
    for (const VolumeOutline::Face& face : outline.faces)
      for (const int piece : face.pieces) isFourSided[_Graph.FindFace(net.faceShapes(piece + 1))] = face.isFourSided;
    std::vector<bool> isLevel, isBevel;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      const auto [least, most] = SlopesOf(face);
      _IsWall.push_back(most < Steep()), _IsRoundToWall.push_back(least < Steep() && most > Steep());
      isLevel.push_back(least > Level()), isBevel.push_back(least > Steep() && most < Level());
    }
    Clusters bevels(isBevel.size());
    for (const FaceGraph::Link& link : _Graph.Links())
      if (link.second >= 0 && isBevel[link.first] && isBevel[link.second]) bevels.Join(link.first, link.second);
    std::vector<bool> isOther(isBevel.size());
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (!isBevel[face]) continue;
      const std::vector<int>& links = _Graph.LinksOf(face);
      const bool isAtLevel = std::any_of(links.begin(), links.end(), [&](int link) {
        const int other = _Graph.Across(link, face);
        return other >= 0 && isLevel[other];
      });
      const bool isConvex = std::none_of(links.begin(), links.end(), [&](int link) {
        const EdgeKind kind = _Graph.Across(link, face) < 0 ? EdgeKind::Mixed : KindOfEdge(_Graph, link);
        return kind == EdgeKind::Concave || kind == EdgeKind::Mixed;
      });
      if (!isFourSided[face] || !isAtLevel || !isConvex) isOther[bevels.Of(face)] = true;
    }
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (isBevel[face] && !isOther[bevels.Of(face)]) _IsWall[face] = true;
  }

  // Where an inner round between a floor and a wall leans by half a right angle: a wall from its border would graze it.
  TopoDS_Edge FindMiddle(int face) const {
    if (!_IsRoundToWall[face]) return {};
    const SurfaceForm form = FormOf(_Graph.Face(face));
    const SurfacePoint at = EvaluateFace(_Graph.Face(face), InnerParameter(_Graph.Face(face)));
    const double height = at.normal.Dot(_Up);
    const gp_Vec level = gp_Vec(at.normal) - height * gp_Vec(_Up);
    if (std::max(at.curvature[0], at.curvature[1]) <= Precision::Confusion() || level.Magnitude() < 0.05) return {};
    const gp_Vec upright = (height > 0 ? 1 : -1) * gp_Vec(_Up);
    const gp_Dir side(level);
    std::vector<gp_Pnt> corners;
    for (const int link : _Graph.LinksOf(face))
      for (const double part : {0., 1.}) corners.push_back(PointAt(_Graph.Links()[link].edge, part));
    const bool isTorus = form.kind == SurfaceKind::Torus;
    const double radius = isTorus ? form.minorRadius : form.radius;
    if (form.kind == SurfaceKind::Cylinder && form.frame.Direction().IsNormal(_Up, SmoothAngle)) {
      const gp_Vec along(form.frame.Direction());
      const gp_Pnt origin = form.frame.Location().Translated(-radius * std::sqrt(0.5) * (gp_Vec(side) + upright));
      double from = 1e300, to = -1e300;
      for (const gp_Pnt& corner : corners) {
        const double place = gp_Vec(origin, corner).Dot(along);
        from = std::min(from, place), to = std::max(to, place);
      }
      return BRepBuilderAPI_MakeEdge(origin.Translated(from * along), origin.Translated(to * along)).Edge();
    }
    if (form.kind != SurfaceKind::Sphere && !(isTorus && form.frame.Direction().IsParallel(_Up, SmoothAngle)))
      return {};
    const gp_Pnt centre = form.frame.Location();
    gp_Vec out(centre, at.point);
    out -= out.Dot(gp_Vec(_Up)) * gp_Vec(_Up);
    if (out.Magnitude() < LengthTolerance) return {};
    const double inwards = out.Dot(gp_Vec(side)) > 0 ? 1 : -1;
    const double wide = (isTorus ? form.radius : 0) - inwards * radius * std::sqrt(0.5);
    const gp_Ax2 frame(centre.Translated(-radius * std::sqrt(0.5) * upright), _Up, gp_Dir(out));
    if (std::abs(wide) < ShortestEdge) return {};
    double from = 1e300, to = -1e300;
    for (const gp_Pnt& corner : corners) {
      const gp_Vec way(centre, corner);
      const double x = way.Dot(gp_Vec(frame.XDirection())), y = way.Dot(gp_Vec(frame.YDirection()));
      if (std::hypot(x, y) < ShortestEdge) continue;
      const double angle = std::atan2(y, x);
      from = std::min(from, angle), to = std::max(to, angle);
    }
    if (to - from < SmoothAngle) return {};
    return BRepBuilderAPI_MakeEdge(gp_Circ(frame, std::abs(wide)), from, to).Edge();
  }

  // Whether there is material that way from an edge, and not just beside a wall.
  bool GoesOn(int link, const gp_Dir& way) const {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if (second < 0 || crowded || first == second || (_IsWall[first] && _IsWall[second])) return false;
    if (TangentAt(edge, ParameterAt(edge, 0.5)).IsParallel(_Up, SmoothAngle)) return false;
    const EdgeKind kind = KindOfEdge(_Graph, link);
    if (kind == EdgeKind::Smooth && (!_Middles[first].IsNull() || !_Middles[second].IsNull())) return false;
    if (kind == EdgeKind::Smooth && !_IsRoundToWall[first] && !_IsRoundToWall[second]) return false;
    const gp_Pnt middle = MiddlePoint(edge);
    if (!_IsWall[first] && !_IsWall[second] && std::abs(BendAt(_Graph, link)) < MostRidge) return false;
    const auto goesOnUnder = [&](int face) {
      return _IsWall[face] ? 0 : -OutwardNormal(_Graph.Face(face), middle).Dot(way);
    };
    const double one = goesOnUnder(first), other = goesOnUnder(second);
    const bool isInner = kind == EdgeKind::Concave || kind == EdgeKind::Mixed;
    return (isInner ? std::max(one, other) : std::min(one, other)) > Steep();
  }

  // Half way to where there is material again.
  double DepthFrom(const TopoDS_Edge& edge, const gp_Dir& way) {
    double depth = 0;
    for (const double part : {0.02, 0.25, 0.5, 0.75, 0.98}) {
      _Solid.Perform(gp_Lin(PointAt(edge, part), way), ShortestEdge, 2 * _Size);
      std::vector<double> ends;
      for (int i = 1; i <= _Solid.NbPnt(); ++i) ends.push_back(_Solid.WParameter(i));
      std::sort(ends.begin(), ends.end());
      if (ends.empty()) continue;
      const auto next = std::find_if(ends.begin(), ends.end(), [&](double at) { return at > ends[0] + ShortestEdge; });
      depth = std::max(depth, next == ends.end() ? ends[0] + 1 : (ends[0] + *next) / 2);
    }
    return depth > 0 ? depth : _Size;
  }

  const FaceGraph _Graph;
  const gp_Dir _Up;
  const double _Size;
  std::vector<bool> _IsWall, _IsRoundToWall;  // by face
  std::vector<TopoDS_Edge> _Middles;          // likewise: of inner rounds
  IntCurvesFace_ShapeIntersector _Solid;
};

}  // namespace

std::vector<CutSurface> FindColumns(const TopoDS_Shape& solid, const gp_Dir& up) {
  return Columns(solid, up).Find();
}

}  // namespace kernel
