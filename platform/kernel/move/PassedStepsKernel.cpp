#include "PassedStepsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepTools.hxx>
#include <Precision.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>
#include <set>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

gp_Pnt PointOf(const TopoDS_Edge& edge, double fraction) {
  return BRepAdaptor_Curve(edge).Value(ParameterAt(edge, fraction));
}

class Steps {
 public:
  explicit Steps(const TopoDS_Shape& solid) : _Graph(solid) {}

  void SetMoving(const std::vector<TopoDS_Face>& faces) {
    for (const TopoDS_Face& face : faces) _Moving.insert(_Graph.FindFace(face));
  }
  gp_Dir NormalOf(const TopoDS_Face& given) const {  // which may be turned
    const int face = _Graph.FindFace(given);
    return PlaneNear(face < 0 ? given : _Graph.Face(face)).Axis().Direction();
  }

  void FindOnWayOf(const TopoDS_Face& given, double distance) {
    const int face = _Graph.FindFace(given);
    if (face < 0) return;
    if (IsFlat(_Graph.Face(face)))
      FindInMiddleOf(face, distance);
    else
      FindAroundBore(face, distance);
  }

  std::vector<FacesToOffset> found;

 private:
  bool StaysAt(int face) const { return face >= 0 && !_Moving.contains(face); }

  // From the plane on, the way that the face goes.
  std::pair<double, double> ReachOf(int face, const gp_Pln& plane, double way) const {
    const gp_Vec along = gp_Vec(plane.Axis().Direction()) * (way < 0 ? -1 : 1);
    const TopoDS_Face& there = _Graph.Face(face);
    double low = gp_Vec(plane.Location(), PointAt(there, InnerParameter(there))) * along, high = low;
    for (TopExp_Explorer edge(there, TopAbs_EDGE); edge.More(); edge.Next())
      for (const double at : {0., .25, .5, .75, 1.}) {
        const double reach = gp_Vec(plane.Location(), PointOf(TopoDS::Edge(edge.Current()), at)) * along;
        low = std::min(low, reach), high = std::max(high, reach);
      }
    return {low, high};
  }

  // What can be reached from its inner borders without leaving the space that it passes through.
  void FindInMiddleOf(int face, double distance) {
    const gp_Pln plane = PlaneNear(_Graph.Face(face));
    TopTools_IndexedMapOfShape outline;
    TopExp::MapShapes(BRepTools::OuterWire(_Graph.Face(face)), TopAbs_EDGE, outline);
    std::vector<int> inside;
    const auto add = [&](int next) {
      if (StaysAt(next) && _Seen.insert(next).second) inside.push_back(next);
    };
    for (const int link : _Graph.LinksOf(face))
      if (!outline.Contains(_Graph.Links()[link].edge)) add(_Graph.Across(link, face));
    for (size_t i = 0; i < inside.size(); i++) {
      const auto [low, high] = ReachOf(inside[i], plane, distance);
      if (low < -LengthTolerance || high > std::abs(distance) + LengthTolerance) continue;
      for (const int link : _Graph.LinksOf(inside[i])) add(_Graph.Across(link, inside[i]));
      const TopoDS_Face& step = _Graph.Face(inside[i]);
      if (high - low < LengthTolerance && low > LengthTolerance && high < std::abs(distance) - LengthTolerance &&
          IsFlat(step) && PlaneNear(step).Axis().Direction() * plane.Axis().Direction() > 0)
        found.push_back({{step}, std::copysign(std::abs(distance) - low, distance)});
    }
  }

  // The radius of a hole; 0 for other faces.
  double RadiusOfHole(int face, gp_Ax1& axis) const {
    const TopoDS_Face& round = _Graph.Face(face);
    const SurfaceForm form = FormOf(round);
    if (form.kind != SurfaceKind::Cylinder) return 0;
    axis = gp_Ax1(form.frame.Location(), form.frame.Direction());
    const gp_Pnt2d at = InnerParameter(round);
    const gp_Vec outwards(gp_Pnt(form.frame.Location()), PointAt(round, at));
    return outwards * gp_Vec(OutwardNormal(round, at)) < 0 ? form.radius : 0;
  }

  // The wall that stands around the bore on a flat step, all around it.
  void FindAroundBore(int bore, double distance) {
    gp_Ax1 axis;
    const double radius = RadiusOfHole(bore, axis), wanted = radius - distance;
    if (radius == 0 || distance >= 0) return;
    for (const int link : _Graph.LinksOf(bore)) {
      const int step = _Graph.Across(link, bore);
      if (!StaysAt(step) || !IsFlat(_Graph.Face(step)) || KindOfEdge(_Graph, link) != EdgeKind::Convex) continue;
      std::set<int> walls;
      double widest = 0;
      const bool isRing = std::ranges::all_of(_Graph.LinksOf(step), [&](int border) {
        const int wall = _Graph.Across(border, step);
        gp_Ax1 own;
        if (_Moving.contains(wall)) return true;
        const double around = wall < 0 ? 0 : RadiusOfHole(wall, own);
        if (around <= radius || !own.IsParallel(axis, Precision::Angular()) ||
            gp_Lin(axis).Distance(own.Location()) > LengthTolerance)
          return false;
        walls.insert(wall), widest = std::max(widest, around);
        return KindOfEdge(_Graph, border) == EdgeKind::Concave;
      });
      if (!isRing || walls.empty() || widest > wanted - LengthTolerance) continue;
      for (const int wall : walls)
        if (_Seen.insert(wall).second) found.push_back({{_Graph.Face(wall)}, widest - wanted});
    }
  }

  FaceGraph _Graph;
  std::set<int> _Moving, _Seen;
};

// Whether there can be a step that it passes: else nobody has to look at the whole solid.
bool MayPass(const TopoDS_Face& face) {
  if (!IsFlat(face)) return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Cylinder;
  return face.NbChildren() > 1;
}

}  // namespace

std::vector<FacesToOffset> StepsPassed(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets) {
  const auto mayPass = [](const FacesToOffset& offset) { return std::ranges::any_of(offset.faces, MayPass); };
  if (std::ranges::none_of(offsets, mayPass)) return {};
  Steps steps(solid);
  for (const FacesToOffset& offset : offsets) steps.SetMoving(offset.faces);
  for (const FacesToOffset& offset : offsets)
    for (const TopoDS_Face& face : offset.faces) steps.FindOnWayOf(face, offset.distance);
  return steps.found;
}

std::vector<FacesToOffset> StepsPassed(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                       const gp_Trsf& motion) {
  if (motion.Form() != gp_Translation || !std::ranges::all_of(faces, IsFlat)) return {};
  if (std::ranges::none_of(faces, MayPass)) return {};
  Steps steps(solid);
  steps.SetMoving(faces);
  for (const TopoDS_Face& face : faces)
    steps.FindOnWayOf(face, gp_Vec(steps.NormalOf(face)) * motion.TranslationPart());
  return steps.found;
}

}  // namespace kernel
