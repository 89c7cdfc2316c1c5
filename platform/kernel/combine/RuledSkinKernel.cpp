#include "RuledSkinKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFill.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopoDS_Compound.hxx>

#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr int Samples = 32;

gp_Dir NormalAt(const EdgeOnFace& at, double fraction) {
  return OutwardNormal(at.face, BRepAdaptor_Curve(at.edge).Value(ParameterAt(at.edge, fraction)));
}

// The one direction of all normals along the edge, if there is one.
std::optional<gp_Dir> CommonNormal(const EdgeOnFace& at) {
  const gp_Dir first = NormalAt(at, 0);
  for (const double fraction : {0.25, 0.5, 0.75, 1.0})
    if (first.Angle(NormalAt(at, fraction)) > 1e-6) return {};
  return first;
}

TopoDS_Shape Prism(const TopoDS_Shape& edges, const gp_Dir& normal, double length) {
  gp_Trsf back;
  back.SetTranslation(gp_Vec(normal) * -length);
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
    const gp_Vec out(curve.frame.Location(), BRepAdaptor_Curve(at.edge).Value(ParameterAt(at.edge, fraction)));
    if (std::abs(axis.Angle(normal) - halfAngle) > 1e-6 || !axis.Crossed(normal).IsNormal(out, 1e-6)) return {};
  }
  const bool isFlat = halfAngle > M_PI / 2;  // the normal leads down
  const gp_Dir up = isFlat ? axis.Reversed() : axis;
  const gp_Vec out(curve.frame.Location(), BRepAdaptor_Curve(at.edge).Value(ParameterAt(at.edge, 0)));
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
    const gp_Pnt p = BRepAdaptor_Curve(at.edge).Value(ParameterAt(at.edge, a)),
                 q = BRepAdaptor_Curve(at.edge).Value(ParameterAt(at.edge, b));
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
      points(i) = BRepAdaptor_Curve(at.edge)
                      .Value(ParameterAt(at.edge, fraction))
                      .Translated(gp_Vec(NormalAt(at, fraction)) * reach);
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
      TopoDS_Compound together;
      BRep_Builder().MakeCompound(together);
      for (const EdgeOnFace& at : edges) BRep_Builder().Add(together, at.edge);
      result.shape = Prism(together, *normal, length);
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

}  // namespace kernel
