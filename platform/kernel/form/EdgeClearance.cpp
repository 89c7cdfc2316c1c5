#include "EdgeClearance.h"

#include <BRep_Tool.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// How fast a curve runs at the most, by its parameter. Nothing for curves that do not tell.
std::optional<double> MostSpeedOf(const BRepAdaptor_Curve& curve) {
  switch (curve.GetType()) {
    case GeomAbs_Line:
      return 1;
    case GeomAbs_Circle:
      return curve.Circle().Radius();
    case GeomAbs_Ellipse:
      return curve.Ellipse().MajorRadius();
    case GeomAbs_BSplineCurve: {
      double step = 0;  // of the parameter, in which it gets no farther than 1
      curve.BSpline()->Resolution(1, step);
      return 1 / step;
    }
    default:
      return {};
  }
}

// No more than the distance from a point to a whole surface, and nothing but zero on it.
double LeastDistance(const BRepAdaptor_Surface& surface, const gp_Pnt& point) {
  const auto beside = [&](const gp_Ax3& frame, double& height) {
    const gp_Vec from(frame.Location(), point);
    height = from.Dot(frame.Direction());
    return std::sqrt(std::max(0., from.SquareMagnitude() - height * height));
  };
  double height = 0;
  switch (surface.GetType()) {
    case GeomAbs_Sphere:
      return std::abs(point.Distance(surface.Sphere().Location()) - surface.Sphere().Radius());
    case GeomAbs_Cone: {
      const gp_Cone cone = surface.Cone();
      const double off = beside(cone.Position(), height);
      return std::abs(off - std::abs(cone.RefRadius() + height * std::tan(cone.SemiAngle()))) *
             std::cos(cone.SemiAngle());
    }
    case GeomAbs_Torus: {
      const gp_Torus ring = surface.Torus();
      const double off = beside(ring.Position(), height) - ring.MajorRadius();
      return std::abs(std::hypot(off, height) - ring.MinorRadius());
    }
    default:
      return 0;
  }
}

}  // namespace

EdgeClearance::Side& EdgeClearance::Known(const TopoDS_Face& face) {
  if (!_Sides.IsBound(face)) {
    Side side{BRepAdaptor_Surface(face, false), {}, {}, BRep_Tool::Tolerance(face)};
    for (TopExp_Explorer corner(face, TopAbs_VERTEX); corner.More(); corner.Next()) side.corners.Add(corner.Current());
    _Sides.Bind(face, side);
  }
  return _Sides.ChangeFind(face);
}

bool EdgeClearance::MeetInCorners(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  if (one.ShapeType() == TopAbs_FACE && other.ShapeType() == TopAbs_EDGE) return MeetInCorners(other, one);
  return one.ShapeType() == TopAbs_EDGE && other.ShapeType() == TopAbs_FACE &&
         IsClear(TopoDS::Edge(one), TopoDS::Face(other));
}

// Halves the edge until each piece lies farther off than it is long.
bool EdgeClearance::IsClear(const TopoDS_Edge& edge, const TopoDS_Face& face) {
  constexpr int Soon = 150, Few = 10;  // pieces of the edge, and of the face for each of them
  constexpr double Near = 20;          // how far from a corner an edge may still lie within all tolerances, in these
  if (BRep_Tool::Degenerated(edge)) return false;
  const BRepAdaptor_Curve curve(edge);
  Side& side = Known(face);
  if (side.surface.GetType() <= GeomAbs_Cylinder) return false;  // the kernel is quick there
  const std::optional<double> speed = MostSpeedOf(curve);
  if (!speed) return false;
  const double slack = 2 * (BRep_Tool::Tolerance(edge) + side.tolerance) + Precision::Confusion();
  std::vector<std::pair<gp_Pnt, double>> shared;
  for (const TopoDS_Vertex& corner : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)})
    if (!corner.IsNull() && side.corners.Contains(corner))
      shared.emplace_back(BRep_Tool::Pnt(corner), BRep_Tool::Tolerance(corner) + Near * slack);
  const auto isNearCorner = [&](const gp_Pnt& point, double reach) {
    return std::ranges::any_of(shared, [&](const auto& corner) { return point.Distance(corner.first) < reach; });
  };
  struct Piece {
    double from, to;
    gp_Pnt ends[2];
  };
  std::vector<Piece> pieces = {{curve.FirstParameter(),
                                curve.LastParameter(),
                                {curve.Value(curve.FirstParameter()), curve.Value(curve.LastParameter())}}};
  const double shortest = *speed * (curve.LastParameter() - curve.FirstParameter()) / 1000;
  for (int tests = 0; !pieces.empty(); tests++) {
    if (tests == Soon) return false;
    const Piece piece = pieces.back();
    pieces.pop_back();
    const double middle = (piece.from + piece.to) / 2, reach = *speed * (piece.to - piece.from) / 2;
    const gp_Pnt at = curve.Value(middle);
    if (LeastDistance(side.surface, at) > reach + slack) continue;
    if (std::ranges::any_of(shared, [&](const auto& each) { return at.Distance(each.first) + reach < each.second; }))
      continue;
    const double chord = piece.ends[0].Distance(piece.ends[1]) / 2;
    Bnd_Box box;
    for (const gp_Pnt& end : piece.ends) box.Add(end);
    box.SetGap(std::sqrt(std::max(0., reach * reach - chord * chord)) + slack);
    if (!side.patches) side.patches = std::make_shared<FacePatches>(face);
    if (side.patches->IsApartFrom(box, Few)) continue;
    if (reach < shortest && !isNearCorner(at, 8 * reach)) return false;
    pieces.push_back({piece.from, middle, {piece.ends[0], at}});
    pieces.push_back({middle, piece.to, {at, piece.ends[1]}});
  }
  return true;
}

}  // namespace kernel
