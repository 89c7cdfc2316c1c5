// The boxes are declared in ShapeQueriesKernel.h. The kernel searches every round face for its farthest points, which
// are known for simple surfaces.

#include "BoxKernel.h"

#include <BRepBndLib.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <ElSLib.hxx>

#include "Cells.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

std::vector<BRepAdaptor_Curve> CurvesOf(const TopoDS_Shape& shape) {
  std::vector<BRepAdaptor_Curve> curves;
  for (const TopoDS_Shape& edge : CellListOf(shape, TopAbs_EDGE))
    if (!BRep_Tool::Degenerated(TopoDS::Edge(edge))) curves.emplace_back(TopoDS::Edge(edge));
  return curves;
}

bool IsPolyhedron(const TopoDS_Shape& shape) {
  return std::ranges::all_of(
             EachFace(shape),
             [](const TopoDS_Face& face) { return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane; }) &&
         std::ranges::all_of(CurvesOf(shape), [](auto& curve) { return curve.GetType() == GeomAbs_Line; });
}

// Where a whole sphere or torus is farthest along the axes, both ways.
std::vector<gp_Pnt> FarthestPoints(const BRepAdaptor_Surface& surface) {
  std::vector<gp_Pnt> points;
  for (const gp_Vec& along : {gp_Vec(1, 0, 0), gp_Vec(0, 1, 0), gp_Vec(0, 0, 1)})
    for (const double side : {1.0, -1.0}) {
      if (surface.GetType() == GeomAbs_Sphere) {
        points.push_back(surface.Sphere().Location().Translated(along * side * surface.Sphere().Radius()));
        continue;
      }
      const gp_Torus torus = surface.Torus();
      const gp_Vec axis(torus.Axis().Direction()), outwards = along - axis * axis.Dot(along);
      if (outwards.Magnitude() < Precision::Angular()) continue;  // a whole circle, which reaches the borders
      const gp_Pnt tube = torus.Location().Translated(outwards.Normalized() * side * torus.MajorRadius());
      points.push_back(tube.Translated(along * torus.MinorRadius()));
      points.push_back(tube.Translated(along * -torus.MinorRadius()));
    }
  return points;
}

// Whether a point on a sphere or torus lies within the parameters of a face. Most rounds have a small part of them.
bool IsAbout(const TopoDS_Face& face, const BRepAdaptor_Surface& surface, const gp_Pnt& point) {
  double u = 0, v = 0, low[2], high[2];
  if (surface.GetType() == GeomAbs_Sphere)
    ElSLib::Parameters(surface.Sphere(), point, u, v);
  else
    ElSLib::Parameters(surface.Torus(), point, u, v);
  BRepTools::UVBounds(face, low[0], high[0], low[1], high[1]);
  const auto isIn = [](double at, double from, double to) {
    constexpr double Slack = 1e-3, Turn = 2 * M_PI;
    const double beyond = at - from + Slack - Turn * std::floor((at - from + Slack) / Turn);
    return beyond <= to - from + 2 * Slack;
  };
  return isIn(u, low[0], high[0]) && isIn(v, low[1], high[1]);
}

// Told from the poles of its surface, which takes no search.
bool Holds(const Bnd_Box& box, const TopoDS_Face& face) {
  Bnd_Box wide;
  BRepBndLib::Add(face, wide, false);
  return !box.IsVoid() && !wide.IsOpen() && !box.IsOut(wide.CornerMin()) && !box.IsOut(wide.CornerMax());
}

// Free forms on the rectangle of parameters that a face lies in. The kernel's own search for farthest points takes
// a hundred times as long.
class Bulges {
 public:
  Bulges(const TopoDS_Face& face, const BRepAdaptor_Surface& surface) : _Face(face), _Surface(surface) {
    constexpr int InSpan = 2, Least = 12, Most = 1500;
    BRepTools::UVBounds(face, _Low.ChangeCoord(1), _High.ChangeCoord(1), _Low.ChangeCoord(2), _High.ChangeCoord(2));
    _Across = std::clamp(InSpan * surface.NbUIntervals(GeomAbs_CN), Least, Most);
    _Along = std::clamp(InSpan * surface.NbVIntervals(GeomAbs_CN), Least, Most);
    _Step = (_High - _Low).Multiplied(gp_XY(1. / _Across, 1. / _Along));
    for (int i = 0; i <= _Across; i++)
      for (int k = 0; k <= _Along; k++) _Net.push_back(At(PlaceOf(i, k)));
  }

  // Where the face bulges out of a box, which holds its border. It is as far out nowhere else.
  void AddTo(Bnd_Box& box) {
    for (int side = 0; side < 6; side++) {
      const auto height = [side](const gp_Pnt& point) { return (side < 3 ? 1 : -1) * point.Coord(side % 3 + 1); };
      const double known = height(side < 3 ? box.CornerMax() : box.CornerMin()) + Precision::Confusion();
      std::vector<std::pair<double, gp_XY>> tops;
      for (int i = 0; i <= _Across; i++)
        for (int k = 0; k <= _Along; k++) {
          const double most = MostNear(i, k, height);
          if (most <= known) continue;
          const gp_XY top = TopNear(PlaceOf(i, k), height, most, known);
          if (const double reached = height(At(top)); reached > known) tops.emplace_back(reached, top);
        }
      std::ranges::stable_sort(tops, std::greater(), [](const auto& top) { return top.first; });
      const auto highest = std::ranges::find_if(tops, [&](const auto& top) { return IsInside(top.second); });
      if (highest != tops.end()) box.Add(At(highest->second));
    }
  }

 private:
  gp_XY PlaceOf(int i, int k) const { return _Low + _Step.Multiplied(gp_XY(i, k)); }
  gp_Pnt At(const gp_XY& place) const { return _Surface.Value(place.X(), place.Y()); }
  bool IsInside(const gp_XY& place) {
    if (!_Borders) _Borders.emplace(_Face, 1e-9);
    return _Borders->Perform(place) == TopAbs_IN;
  }

  // What the surface can reach around a place of the net that is higher than those beside it. Nothing for others.
  template <class Height>
  double MostNear(int i, int k, const Height& height) const {
    const double own = height(_Net[i * (_Along + 1) + k]);
    double lowest = own;
    for (int n = std::max(i - 1, 0); n <= std::min(i + 1, _Across); n++)
      for (int m = std::max(k - 1, 0); m <= std::min(k + 1, _Along); m++) {
        const double beside = height(_Net[n * (_Along + 1) + m]);
        if (beside > own) return -1e100;
        lowest = std::min(lowest, beside);
      }
    return 2 * own - lowest;
  }

  // Heights near a top change with the square of the way to it: that tells soon whether it can get above what is known.
  template <class Height>
  gp_XY TopNear(gp_XY place, const Height& height, double most, double known) const {
    constexpr double Enough = 1e-9, Doubt = 4;  // mm; times
    double highest = height(At(place));
    const double slope = Doubt * (most - highest);
    for (double scale = 0.5; scale > 1e-6;) {
      const gp_XY from = place;
      for (const int i : {-1, 0, 1})
        for (const int k : {-1, 0, 1}) {
          gp_XY next = from + _Step.Multiplied(gp_XY(i, k)) * scale;
          next = {std::clamp(next.X(), _Low.X(), _High.X()), std::clamp(next.Y(), _Low.Y(), _High.Y())};
          if (const double reached = height(At(next)); reached > highest) highest = reached, place = next;
        }
      if (!place.IsEqual(from, 0)) continue;
      if (const double left = slope * scale * scale; left < Enough || highest + left <= known) break;
      scale /= 2;
    }
    return place;
  }

  const TopoDS_Face& _Face;
  const BRepAdaptor_Surface& _Surface;
  gp_XY _Low, _High, _Step;
  int _Across, _Along;
  std::vector<gp_Pnt> _Net;
  std::optional<BRepTopAdaptor_FClass2d> _Borders;  // made once, as many places may be asked for
};

// Other faces are made of straight lines, so that their borders reach as far.
void AddInside(const TopoDS_Face& face, Bnd_Box& box) {
  const BRepAdaptor_Surface surface(face, false);
  switch (surface.GetType()) {
    case GeomAbs_Plane:
    case GeomAbs_Cylinder:
    case GeomAbs_Cone:
    case GeomAbs_SurfaceOfExtrusion:
      return;
    case GeomAbs_Sphere:
    case GeomAbs_Torus:
      for (const gp_Pnt& point : FarthestPoints(surface))
        if (box.IsOut(point) && IsAbout(face, surface, point) && LocateInFace(face, point) != 1) box.Add(point);
      return;
    default:
      if (!Holds(box, face)) Bulges(face, surface).AddTo(box);
  }
}

// The kernel's own search for the farthest points of free forms takes a hundred times as long, again.
void AddFree(const BRepAdaptor_Curve& curve, Bnd_Box& box) {
  constexpr int InSpan = 4, Least = 16, Most = 3000, Thirds = 36;  // which leave a millionth of a step
  const int count = std::clamp(InSpan * curve.NbIntervals(GeomAbs_CN), Least, Most);
  const double first = curve.FirstParameter(), step = (curve.LastParameter() - first) / count;
  std::vector<gp_Pnt> points;
  for (int i = 0; i <= count; i++) box.Add(points.emplace_back(curve.Value(first + i * step)));
  for (int side = 0; side < 6; side++) {
    const auto height = [side](const gp_Pnt& point) { return (side < 3 ? 1 : -1) * point.Coord(side % 3 + 1); };
    for (int i = 0; i <= count; i++) {
      const double own = height(points[i]), before = height(points[std::max(i - 1, 0)]),
                   after = height(points[std::min(i + 1, count)]);
      const double known = height(side < 3 ? box.CornerMax() : box.CornerMin());
      if (own < std::max(before, after) || 2 * own - std::min(before, after) <= known) continue;
      double low = first + std::max(i - 1, 0) * step, high = first + std::min(i + 1, count) * step;
      for (int part = 0; part < Thirds; part++) {  // heights near a top change with the square of the way to it
        const double third = (high - low) / 3;
        if (height(curve.Value(low + third)) < height(curve.Value(high - third)))
          low += third;
        else
          high -= third;
      }
      box.Add(curve.Value((low + high) / 2));
    }
  }
}

}  // namespace

Bnd_Box BoxOf(const TopoDS_Shape& shape) {
  Bnd_Box box;
  for (const TopoDS_Shape& vertex : CellListOf(shape, TopAbs_VERTEX)) box.Add(BRep_Tool::Pnt(TopoDS::Vertex(vertex)));
  for (const BRepAdaptor_Curve& curve : CurvesOf(shape))
    if (curve.GetType() >= GeomAbs_BezierCurve)
      AddFree(curve, box);
    else if (curve.GetType() != GeomAbs_Line)
      BndLib_Add3dCurve::AddOptimal(curve, 0, box);
  for (const TopoDS_Shape& face : CellListOf(shape, TopAbs_FACE)) AddInside(TopoDS::Face(face), box);
  return box;
}

// The kernel leaves out what some tori have beyond their borders, and sometimes the borders.
Bnd_Box WideBoxOf(const TopoDS_Shape& shape) {
  Bnd_Box box;
  BRepBndLib::Add(shape, box, false);
  for (const TopoDS_Shape& face : CellListOf(shape, TopAbs_FACE)) {
    const BRepAdaptor_Surface surface(TopoDS::Face(face), false);
    if (surface.GetType() == GeomAbs_Plane) continue;
    for (const BRepAdaptor_Curve& curve : CurvesOf(face)) BndLib_Add3dCurve::Add(curve, 0, box);
    if (surface.GetType() == GeomAbs_Torus) AddInside(TopoDS::Face(face), box);
  }
  return box;
}

Bnd_OBB OrientedBoxOf(const TopoDS_Shape& shape) {
  Bnd_OBB box;
  const bool isPolyhedron = IsPolyhedron(shape);
  BRepBndLib::AddOBB(shape, box, false, isPolyhedron, false);
  if (isPolyhedron || box.IsVoid()) return box;
  const gp_Ax3 axes(box.Center(), box.ZDirection(), box.XDirection());
  gp_Trsf intoAxes;
  intoAxes.SetTransformation(axes);
  const Bnd_Box tight = BoxOf(shape.Moved(intoAxes));
  const gp_Pnt low = tight.CornerMin(), high = tight.CornerMax();
  const gp_Pnt centre = gp_Pnt((low.XYZ() + high.XYZ()) / 2).Transformed(intoAxes.Inverted());
  return Bnd_OBB(centre, axes.XDirection(), axes.YDirection(), axes.Direction(), (high.X() - low.X()) / 2,
                 (high.Y() - low.Y()) / 2, (high.Z() - low.Z()) / 2);
}

std::pair<double, double> CornerReach(const TopoDS_Shape& shape, const gp_Dir& along) {
  double low = RealLast(), high = RealFirst();
  for (const TopoDS_Vertex& corner : EachVertex(shape)) {
    const double at = BRep_Tool::Pnt(corner).XYZ() * along.XYZ();
    low = std::min(low, at), high = std::max(high, at);
  }
  return {low, high};
}

gp_Ax3 AxesOf(const TopoDS_Face& face) {
  const gp_Vec normal(OutwardNormal(face, InnerParameter(face)));
  gp_Vec along;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    constexpr double Longer = 1 + 1e-6;  // of equal sides the first one counts
    const gp_Vec chord(BRep_Tool::Pnt(TopExp::FirstVertex(edge)), BRep_Tool::Pnt(TopExp::LastVertex(edge)));
    const gp_Vec level = chord - normal * (normal * chord);
    if (level.Magnitude() > along.Magnitude() * Longer) along = level;
  }
  const gp_Pnt origin;
  return along.Magnitude() < gp::Resolution() ? gp_Ax3(origin, normal) : gp_Ax3(origin, normal, along);
}

}  // namespace kernel
