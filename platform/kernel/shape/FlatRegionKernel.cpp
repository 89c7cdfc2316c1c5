#include "FlatRegionKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRep_Tool.hxx>
#include <ElSLib.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

double DistanceTo(const gp_Pnt2d& from, const gp_Pnt2d& to, const gp_Pnt2d& point) {
  const gp_Vec2d way(from, to);
  const double length = way.SquareMagnitude();
  const double part = length > 0 ? std::clamp(gp_Vec2d(from, point) * way / length, 0., 1.) : 0;
  return from.Translated(way * part).Distance(point);
}

}  // namespace

FlatRegion::FlatRegion(const TopoDS_Face& face) : _Face(face), _Plane(FormOf(face).frame) {
  constexpr int Steps = 32;  // of a bent edge
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    Border& border = _Borders.emplace_back();
    border.edge = TopoDS::Edge(it.Current());
    const BRepAdaptor_Curve curve(border.edge);
    const int steps = curve.GetType() == GeomAbs_Line ? 1 : Steps;
    const auto at = [&](double step) { return Flat(curve.Value(ParameterAt(border.edge, step / steps))); };
    border.line.push_back(at(0));
    for (int i = 1; i <= steps; ++i) {
      border.line.push_back(at(i));
      if (steps > 1) border.sag = std::max(border.sag, 2 * DistanceTo(at(i - 1), at(i), at(i - 0.5)));
    }
    // Lines end in the very same point: through any gap between them the outside would leak in.
    const auto endAt = [&](gp_Pnt2d& end, const TopoDS_Vertex& corner) {
      if (corner.IsNull()) return;
      const gp_Pnt2d place = Flat(BRep_Tool::Pnt(corner));
      if (const double off = place.Distance(end); off > LengthTolerance) border.sag = std::max(border.sag, off);
      end = place;
    };
    endAt(border.line.front(), TopExp::FirstVertex(border.edge));
    endAt(border.line.back(), TopExp::LastVertex(border.edge));
    for (const gp_Pnt2d& point : border.line) border.box.Add(point);
    border.box.Enlarge(border.sag + LengthTolerance);
  }
}

gp_Pnt2d FlatRegion::Flat(const gp_Pnt& point) const {
  double u, v;
  ElSLib::Parameters(_Plane, point, u, v);
  return {u, v};
}

int FlatRegion::Locate(const gp_Pnt& point) const {
  const gp_Pnt2d at = Flat(point);
  const gp_Pnt foot = ElSLib::Value(at.X(), at.Y(), _Plane);
  bool isInside = false, isClose = false;
  for (const Border& border : _Borders) {
    double distance = 1e100;
    const bool isFar = border.box.IsOut(at);
    for (std::size_t i = 0; i + 1 < border.line.size(); ++i) {
      const gp_Pnt2d &from = border.line[i], &to = border.line[i + 1];
      if (!isFar) distance = std::min(distance, DistanceTo(from, to, at));
      if ((from.Y() <= at.Y()) != (to.Y() <= at.Y()) &&
          at.X() < from.X() + (at.Y() - from.Y()) / (to.Y() - from.Y()) * (to.X() - from.X()))
        isInside = !isInside;
    }
    if (distance > border.sag + LengthTolerance) continue;
    if (border.sag == 0 || ProjectOnEdge(border.edge, foot).distance <= LengthTolerance) return 0;
    isClose = true;
  }
  return isClose ? LocateInFace(_Face, foot) : isInside ? -1 : 1;
}

}  // namespace kernel
