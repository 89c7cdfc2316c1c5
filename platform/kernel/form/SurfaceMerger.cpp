#include "SurfaceMerger.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_ElementarySurface.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <numbers>
#include <vector>

#include "SurfaceFormKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

constexpr double Turn = 2 * std::numbers::pi;

// How many whole turns the second face lies beyond the first one, in the parameters of their round surfaces.
gp_XY TurnsBetween(const TopoDS_Edge& edge, const TopoDS_Face& one, const TopoDS_Face& other) {
  TopLoc_Location place;
  const Handle(Geom_Surface) first = BRep_Tool::Surface(one, place), second = BRep_Tool::Surface(other, place);
  if (first == second || first->DynamicType() != second->DynamicType() ||
      !first->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) || !first->IsUPeriodic())
    return {0, 0};
  const auto middleOn = [&](const TopoDS_Face& face) {
    double from = 0, to = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, from, to);
    return image.IsNull() ? gp_XY() : image->Value((from + to) / 2).XY();
  };
  const gp_XY way = middleOn(other) - middleOn(one);
  return {std::round(way.X() / Turn), first->IsVPeriodic() ? std::round(way.Y() / Turn) : 0};
}

using Around = TopTools_IndexedDataMapOfShapeListOfShape;  // faces around an edge

// Shifts the images of a face's borders, and those of neighbours that share them.
void Shift(const Around& around, const TopoDS_Face& face, const gp_XY& turns) {
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
  std::vector<TopoDS_Shape> faces{face};
  TopTools_MapOfShape known, shifted;
  known.Add(face);
  for (size_t i = 0; i < faces.size(); i++)
    for (TopExp_Explorer it(faces[i], TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      double from = 0, to = 0;
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, surface, place, from, to);
      if (!shifted.Add(edge) || image.IsNull()) continue;
      const auto moved = Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(turns * Turn)));
      BRep_Builder().UpdateEdge(edge, moved, surface, place, BRep_Tool::Tolerance(edge));
      BRep_Builder().Range(edge, surface, place, from, to);
      for (const TopoDS_Shape& next : around.FindFromKey(edge))
        if (TopLoc_Location other; BRep_Tool::Surface(TopoDS::Face(next), other) == surface && known.Add(next))
          faces.push_back(next);
    }
}

// Neighbours on one round surface may lie several turns apart in its parameters. The kernel's merger bridges one turn;
// where there are more, it would search without end. From face to face, as each that is shifted takes the next ones
// along.
void BringWithinATurn(const TopoDS_Shape& shape) {
  Around around;
  TopExp::MapShapesAndAncestors(shape, TopAbs_EDGE, TopAbs_FACE, around);
  const auto areApart = [](const gp_XY& turns) { return std::max(std::abs(turns.X()), std::abs(turns.Y())) > 1; };
  std::vector<TopoDS_Shape> faces;
  for (int i = 1; i <= around.Extent(); i++)
    if (around(i).Extent() == 2 &&
        areApart(TurnsBetween(TopoDS::Edge(around.FindKey(i)), TopoDS::Face(around(i).First()),
                              TopoDS::Face(around(i).Last()))))
      faces.push_back(around(i).First());
  TopTools_MapOfShape known;
  for (size_t i = 0; i < faces.size(); i++) {
    known.Add(faces[i]);
    for (TopExp_Explorer it(faces[i], TopAbs_EDGE); it.More(); it.Next())
      for (const TopoDS_Shape& next : around.FindFromKey(it.Current())) {
        const TopoDS_Face &one = TopoDS::Face(faces[i]), &other = TopoDS::Face(next);
        if (known.Contains(other) || !OnSameSurface(one, other, 1e-6)) continue;
        const gp_XY turns = TurnsBetween(TopoDS::Edge(it.Current()), one, other);
        if (areApart(turns)) Shift(around, other, -turns);
        known.Add(other);
        faces.push_back(other);
      }
  }
}

}  // namespace

SurfaceMerger::SurfaceMerger(const TopoDS_Shape& shape, bool mergesFaces)
    : ShapeUpgrade_UnifySameDomain(shape, true, mergesFaces, false) {
  SetAngularTolerance(SameDirection);
  if (mergesFaces) BringWithinATurn(shape);
}

}  // namespace kernel
