#include "RuledSkinKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFill.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <TColgp_Array1OfPnt.hxx>

#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GuardedKernel.h"
#include "NormalFormKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WiresKernel.h"

inline namespace kernel {

namespace {

constexpr int Samples = 32;

gp_Dir NormalAt(const EdgeOnFace& at, double fraction) {
  return OutwardNormal(at.face, PointAt(at.edge, fraction));
}

// The one direction of all normals along the edge, if there is one.
std::optional<gp_Dir> CommonNormal(const EdgeOnFace& at) {
  const gp_Dir first = NormalAt(at, 0);
  for (const double fraction : {0.25, 0.5, 0.75, 1.0})
    if (first.Angle(NormalAt(at, fraction)) > 1e-6) return {};
  return first;
}

TopoDS_Shape Prism(const TopoDS_Shape& edges, const gp_Dir& normal, double length) {
  const gp_Trsf back = ShiftBy(gp_Vec(normal) * -length);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Transform(edges, back, true).Shape(), gp_Vec(normal) * (2 * length));
}

// Normals of a round face along one of its circles may lie in the plane of that circle.
TopoDS_Shape PlaneOfCircle(const EdgeOnFace& at, double length) {
  const CurveForm curve = FormOf(at.edge);
  if (curve.kind != CurveKind::Circle) return {};
  for (const double fraction : {0.0, 0.5, 1.0})
    if (!curve.frame.Direction().IsNormal(NormalAt(at, fraction), 1e-6)) return {};
  return BRepBuilderAPI_MakeFace(gp_Pln(gp_Ax3(curve.frame)), -length, length, -length, length).Face();
}

// Normals of a turned face along one of its circles make a cone; it ends at its tip.
TopoDS_Shape ConeOfCircle(const EdgeOnFace& at, double length) {
  const CurveForm curve = FormOf(at.edge);
  if (curve.kind != CurveKind::Circle) return {};
  const gp_Dir axis = curve.frame.Direction();
  const double halfAngle = axis.Angle(NormalAt(at, 0));
  for (const double fraction : {0.0, 0.5, 1.0}) {
    const gp_Dir normal = NormalAt(at, fraction);
    const gp_Vec out(curve.frame.Location(), PointAt(at.edge, fraction));
    if (std::abs(axis.Angle(normal) - halfAngle) > 1e-6 || !axis.Crossed(normal).IsNormal(out, 1e-6)) return {};
  }
  const bool isFlat = halfAngle > M_PI / 2;  // the normal leads down
  const gp_Dir up = isFlat ? axis.Reversed() : axis;
  const gp_Vec out(curve.frame.Location(), PointAt(at.edge, 0));
  const double opening = (isFlat ? M_PI - halfAngle : halfAngle) * (out.Dot(NormalAt(at, 0)) > 0 ? 1 : -1);
  const Handle(Geom_Surface) cone =
      new Geom_ConicalSurface(gp_Ax3(curve.frame.Location(), up, out), opening, curve.radius);
  const double tip = -curve.radius / std::sin(opening);  // along the rulings
  return BRepBuilderAPI_MakeFace(cone, 0, 2 * M_PI, opening > 0 ? std::max(-length, tip) : -length,
                                 opening < 0 ? std::min(length, tip) : length, LengthTolerance)
      .Face();
}

// How far the rulings run before neighbouring ones cross.
double RoomAlong(const EdgeOnFace& at, double length, int side) {
  double room = length;
  for (int i = 0; i < Samples; ++i) {
    const double a = double(i) / Samples, b = double(i + 1) / Samples;
    const gp_Pnt p = PointAt(at.edge, a), q = PointAt(at.edge, b);
    const gp_Vec apart(p, q), turn = (gp_Vec(NormalAt(at, b)) - gp_Vec(NormalAt(at, a))) * side;
    const double closing = -apart.Dot(turn) / apart.SquareMagnitude();
    if (closing > 1e-9) room = std::min(room, 0.9 / closing);
  }
  return room;
}

TopoDS_Shape Ruled(const EdgeOnFace& at, double length) {
  // Where a round face meets another one askew, the skin and the edge lie almost on each other: what cuts with it works
  // for seconds, and in vain.
  if (FormOf(at.face).kind != SurfaceKind::Free) throw KernelFailure("the normals turn along the edge", {at.edge});
  const auto rim = [&](int side) {
    const double reach = side * RoomAlong(at, length, side);
    TColgp_Array1OfPnt points(0, Samples);
    for (int i = 0; i <= Samples; ++i) {
      const double fraction = double(i) / Samples;
      points(i) = PointAt(at.edge, fraction).Translated(gp_Vec(NormalAt(at, fraction)) * reach);
    }
    return BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(points, 3, 8, GeomAbs_C2, 1e-5).Curve()).Edge();
  };
  return BRepFill::Face(rim(-1), rim(1));
}

}  // namespace

KernelResult SquareSkin(const std::vector<EdgeOnFace>& edges, double length) {
  if (edges.empty()) throw KernelFailure("there is no edge to start from");
  std::vector<TopoDS_Shape> culprits;
  for (const EdgeOnFace& at : edges) culprits.push_back(at.edge);
  return Guarded("no skin stands square on the faces there", culprits, [&]() -> KernelResult {
    const std::optional<gp_Dir> normal = CommonNormal(edges.front());
    const bool isStraight = normal && std::ranges::all_of(edges, [&](const EdgeOnFace& at) {
                              const std::optional<gp_Dir> other = CommonNormal(at);
                              return other && normal->IsParallel(*other, 1e-6);
                            });
    KernelResult result;
    if (isStraight) {
      result.shape = Prism(CompoundOf(culprits), *normal, length);
    } else {
      std::vector<TopoDS_Shape> parts;
      for (const EdgeOnFace& at : edges) {
        const std::optional<gp_Dir> own = CommonNormal(at);
        TopoDS_Shape whole = own ? TopoDS_Shape() : PlaneOfCircle(at, length);
        if (!own && whole.IsNull()) whole = ConeOfCircle(at, length);
        if (!whole.IsNull()) return ToNormalForm(whole);  // one for the whole circle
        parts.push_back(own ? Prism(at.edge, *own, length) : Ruled(at, length));
      }
      result = parts.size() == 1 ? KernelResult{parts.front()} : Sew(parts);
    }
    result.Then(ToNormalForm(result.shape));
    return result;
  });
}

KernelResult SkinBetween(const TopoDS_Wire& from, const TopoDS_Wire& to) {
  if (from.IsNull() || to.IsNull()) throw KernelFailure("a wire is missing");
  if (BRep_Tool::IsClosed(from) != BRep_Tool::IsClosed(to))
    throw KernelFailure("only one of the wires is closed", {from, to});
  return Guarded("the wires cannot be joined by a skin", {from, to}, [&]() -> KernelResult {
    BRepOffsetAPI_ThruSections loft(Standard_False, Standard_True);
    for (const TopoDS_Wire& wire : {from, to})  // copies, as it changes the edges that it is given
      loft.AddWire(TopoDS::Wire(BRepBuilderAPI_Copy(wire, false).Shape()));
    loft.Build();
    if (!loft.IsDone()) throw KernelFailure("the wires cannot be joined by a skin", {from, to});
    return ToNormalForm(loft.Shape());
  });
}

namespace {

// Whether the lines that run along a wall are those on which v is the same; else u is.
bool RunsAlongU(const TopoDS_Face& face, const gp_Pnt2d& at, const gp_Dir& pull) {
  const SurfaceDerivatives slopes = FirstDerivatives(face, at);
  const auto steepness = [&](const gp_Vec& slope) {
    return slope.Magnitude() < 1e-12 ? 0 : std::abs(slope.Normalized().Dot(pull));
  };
  return steepness(slopes.u) < steepness(slopes.v);
}

// Half way between foot and head of a side, in its middle.
gp_Pnt2d HalfWayUp(const TopoDS_Face& face, const gp_Dir& pull) {
  const FaceRange range(face);
  const BRepTopAdaptor_FClass2d border(face, 1e-9);
  gp_Pnt2d inside = range.At(0.5, 0.5);
  if (border.Perform(inside, false) != TopAbs_IN) inside = InnerParameter(face);
  const int up = RunsAlongU(face, inside, pull) ? 2 : 1;
  double ends[2] = {up == 1 ? range.u1 : range.v1, up == 1 ? range.u2 : range.v2};
  for (double& end : ends)
    for (double in = inside.Coord(up); std::abs(end - in) > 1e-9;) {
      gp_Pnt2d at = inside;
      at.SetCoord(up, (in + end) / 2);
      (border.Perform(at, false) == TopAbs_IN ? in : end) = at.Coord(up);
    }
  inside.SetCoord(up, (ends[0] + ends[1]) / 2);
  return inside;
}

// The line of the surface that runs along the wall through a place of the face, from one end of the face to the other.
TopoDS_Edge LineAlong(const TopoDS_Face& face, const gp_Pnt2d& through, const gp_Dir& pull) {
  const bool alongU = RunsAlongU(face, through, pull);
  const FaceRange range(face);
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  const Handle(Geom_Curve) line = alongU ? surface->VIso(through.Y()) : surface->UIso(through.X());
  return BRepBuilderAPI_MakeEdge(line, alongU ? range.u1 : range.v1, alongU ? range.u2 : range.v2);
}

// On a side of several faces, the line goes on from each to the next where it leaves it.
TopoDS_Wire LineAlong(const std::vector<TopoDS_Face>& side, const gp_Dir& pull) {
  const FaceGraph graph(CompoundOf(side));
  const auto largest = std::ranges::max_element(
      side, [](const auto& a, const auto& b) { return MeasureArea(a).amount < MeasureArea(b).amount; });
  std::vector<TopoDS_Shape> lines(graph.NbFaces());
  std::vector<int> reached{graph.FindFace(*largest)};
  lines[reached[0]] = LineAlong(*largest, HalfWayUp(*largest, pull), pull);
  for (size_t i = 0; i < reached.size(); i++)
    for (const auto [link, next] : graph.Around(reached[i])) {
      if (next < 0 || !lines[next].IsNull()) continue;
      const gp_Pnt at = NearestPoints(lines[reached[i]], graph.Edge(link)).onSecond;
      lines[next] = LineAlong(graph.Face(next), ProjectOnSurface(graph.Face(next), at).parameter, pull);
      reached.push_back(next);
    }
  std::erase_if(lines, [](const TopoDS_Shape& line) { return line.IsNull(); });
  return TopoDS::Wire(JoinWires(lines, LengthTolerance).shape);
}

}  // namespace

KernelResult NeutralSkin(const std::vector<TopoDS_Face>& side, const std::vector<TopoDS_Face>& otherSide,
                         const gp_Dir& pull) {
  if (side.empty() || otherSide.empty()) throw KernelFailure("the wall has no two sides");
  return SkinBetween(LineAlong(side, pull), LineAlong(otherSide, pull));
}

}  // namespace kernel
