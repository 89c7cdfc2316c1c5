#include "BulgeKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "CombineKernel.h"
#include "ShapeQueriesKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

gp_Sphere BallOf(const Bulge& bulge) {
  const double high = std::abs(bulge.height), radius = (bulge.radius * bulge.radius + high * high) / (2 * high);
  gp_Ax2 frame = bulge.frame.Ax2();
  if (bulge.height < 0) frame.SetDirection(frame.Direction().Reversed());
  frame.SetLocation(frame.Location().Translated(gp_Vec(frame.Direction()) * (high - radius)));
  return gp_Sphere(gp_Ax3(frame), radius);
}

// Between the circle and the cap over it.
TopoDS_Shape SolidOf(const Bulge& bulge) {
  const gp_Sphere ball = BallOf(bulge);
  const double from = std::asin(1 - std::abs(bulge.height) / ball.Radius());
  return BRepPrimAPI_MakeSphere(ball.Position().Ax2(), ball.Radius(), from, std::numbers::pi / 2).Solid();
}

bool IsOn(const TopoDS_Face& face, const gp_Sphere& ball) {
  const BRepAdaptor_Surface surface(face, false);
  return surface.GetType() == GeomAbs_Sphere &&
         surface.Sphere().Location().Distance(ball.Location()) < LengthTolerance &&
         std::abs(surface.Sphere().Radius() - ball.Radius()) < LengthTolerance;
}

}  // namespace

bool MayMeetOthers(const TopoDS_Shape& solid, const std::vector<Bulge>& bulges) {
  std::vector<Bnd_Box> rooms;
  for (const Bulge& bulge : bulges) {
    const Bnd_Box room = BoxOf(SolidOf(bulge));
    if (std::ranges::any_of(rooms, [&](const Bnd_Box& other) { return !other.IsOut(room); })) return true;
    rooms.push_back(room);
    TopTools_MapOfShape border;  // what ends there runs on beside the cap
    for (const TopoDS_Face& face : bulge.faces)
      for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) border.Add(edge.Current());
    for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next()) {
      TopExp_Explorer edge(face.Current(), TopAbs_EDGE);
      while (edge.More() && !border.Contains(edge.Current())) edge.Next();
      if (!edge.More() && !BoxOf(face.Current()).IsOut(room)) return true;
    }
  }
  return false;
}

KernelResult WithBulges(const TopoDS_Shape& solid, const std::vector<Bulge>& bulges) {
  KernelResult result;
  result.shape = solid;
  for (const Bulge& bulge : bulges) {
    double area = 0;
    for (const TopoDS_Face& face : bulge.faces) area += MeasureArea(face).amount;
    const double circle = std::numbers::pi * bulge.radius * bulge.radius;
    if (std::abs(area - circle) > LengthTolerance * bulge.radius || std::abs(bulge.height) < LengthTolerance)
      throw KernelFailure("the faces do not fill their circle", {bulge.faces.begin(), bulge.faces.end()});
    result.Then(Boolean(bulge.height > 0 ? BooleanKind::Union : BooleanKind::Difference, result.shape, SolidOf(bulge)));
    for (TopExp_Explorer it(result.shape, TopAbs_FACE); it.More(); it.Next())
      if (IsOn(TopoDS::Face(it.Current()), BallOf(bulge)))
        for (const TopoDS_Face& face : bulge.faces) result.history->AddModified(face, it.Current());
  }
  return result;
}

}  // namespace kernel
