#include "CapGainKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "CollisionKernel.h"
#include "GainKernel.h"
#include "Quadrature.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

bool IsWall(const TopoDS_Face& face, const gp_Dir& along) {
  constexpr double Straight = 1e-9;
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() == GeomAbs_Plane) return surface.Plane().Axis().Direction().IsNormal(along, Straight);
  return surface.GetType() == GeomAbs_Cylinder && surface.Cylinder().Axis().Direction().IsParallel(along, Straight);
}

// Half of what `point x tangent` adds up to around a face is its area, as a vector.
gp_Vec ShareOfArea(const TopoDS_Edge& edge, const gp_Pnt& from) {
  const BRepAdaptor_Curve curve(edge);
  const int pieces = curve.GetType() == GeomAbs_Line ? 1 : 8;
  gp_Vec sum;
  Integrate(curve.FirstParameter(), curve.LastParameter(), pieces, [&](double t, double width) {
    gp_Pnt point;
    gp_Vec tangent;
    curve.D1(t, point, tangent);
    sum += gp_Vec(from, point).Crossed(tangent) * (width / 2);
  });
  return edge.Orientation() == TopAbs_REVERSED ? -sum : sum;
}

// Whether boxes share room, not only a side. Flat ones may lie inside of others.
bool Overlap(const Bnd_Box& a, const Bnd_Box& b) {
  constexpr double Touching = 1e-5;
  const gp_XYZ low1 = a.CornerMin().XYZ(), high1 = a.CornerMax().XYZ(), low2 = b.CornerMin().XYZ(),
               high2 = b.CornerMax().XYZ();
  for (int i = 1; i <= 3; i++) {
    const double low = std::max(low1.Coord(i), low2.Coord(i)), high = std::min(high1.Coord(i), high2.Coord(i));
    const auto isInside = [&](const gp_XYZ& from, const gp_XYZ& to) {
      return low > from.Coord(i) + Touching && high < to.Coord(i) - Touching;
    };
    if (high < low - Touching || (high < low + Touching && !isInside(low1, high1) && !isInside(low2, high2)))
      return false;
  }
  return true;
}

// Edges between two of the faces along which these lie back on each other.
int CountFolds(const std::vector<TopoDS_Face>& faces) {
  constexpr double KnifeEdge = std::numbers::pi - 1e-3;
  TopTools_IndexedDataMapOfShapeListOfShape around;
  for (const TopoDS_Face& face : faces) TopExp::MapShapesAndAncestors(face, TopAbs_EDGE, TopAbs_FACE, around);
  int folds = 0;
  for (int i = 1; i <= around.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(around.FindKey(i));
    if (around(i).Extent() != 2 || BRep_Tool::Degenerated(edge)) continue;
    const TopoDS_Face &first = TopoDS::Face(around(i).First()), &second = TopoDS::Face(around(i).Last());
    folds += std::abs(BendAt(edge, first, second, ParameterAt(edge, 0.5))) > KnifeEdge;
  }
  return folds;
}

}  // namespace

std::optional<double> GainOfCap(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& cap, const gp_Vec& way) {
  if (cap.empty() || way.Magnitude() < LengthTolerance) return {};
  const gp_Dir along(way);
  TopTools_MapOfShape own, walls;
  TopTools_IndexedDataMapOfShapeListOfShape around;
  for (const TopoDS_Face& face : cap) own.Add(face);
  std::vector<TopoDS_Face> oriented;  // as the solid has them
  for (const TopoDS_Face& face : cap)
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) around.Add(edge.Current(), {});
  for (TopExp_Explorer face(before, TopAbs_FACE); face.More(); face.Next()) {
    if (own.Contains(face.Current())) oriented.push_back(TopoDS::Face(face.Current()));
    for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next())
      if (const int place = around.FindIndex(edge.Current())) around(place).Append(face.Current());
  }
  const gp_Pnt from = PointAt(cap.front(), InnerParameter(cap.front()));
  gp_Vec area;
  Bnd_Box swept;
  for (const TopoDS_Face& face : oriented) {
    const Bnd_Box box = BoxOf(face);
    swept.Add(box);
    gp_Trsf moved;
    moved.SetTranslation(way);
    swept.Add(box.Transformed(moved));
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      if (BRep_Tool::Degenerated(edge)) continue;
      bool isInner = true;
      for (const TopoDS_Shape& other : around.FindFromKey(edge)) {
        if (own.Contains(other)) continue;
        if (!IsWall(TopoDS::Face(other), along)) return {};
        walls.Add(other);
        isInner = false;
      }
      if (!isInner) area += ShareOfArea(edge, from);
    }
  }
  for (TopExp_Explorer it(before, TopAbs_FACE); it.More(); it.Next())
    if (!own.Contains(it.Current()) && !walls.Contains(it.Current()) && !RoughBox(it.Current()).IsOut(swept) &&
        Overlap(BoxOf(it.Current()), swept))
      return {};
  return area.Dot(way);
}

bool FoldsBack(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const FacesOfTwo exchanged = FacesExchanged(before, after);
  const int folds = CountFolds(exchanged.come);
  return folds > 0 && folds > CountFolds(exchanged.gone);  // slits without width may move along
}

}  // namespace kernel
