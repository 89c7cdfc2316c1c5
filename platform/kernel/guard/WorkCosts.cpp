#include "WorkCosts.h"

#include <BRepAdaptor_Surface.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>

inline namespace kernel {

// Two flat faces are soon done; what takes time is where two others meet, and free forms the more the more poles they
// have.
double CostOfStep(const TopTools_ListOfShape& given) {
  TopTools_IndexedMapOfShape faces;
  for (const TopoDS_Shape& shape : given) TopExp::MapShapes(shape, TopAbs_FACE, faces);
  if (faces.IsEmpty()) return 1e-5;
  double bent = 0, poles = 0;
  for (int i = 1; i <= faces.Extent(); i++) {
    const BRepAdaptor_Surface surface(TopoDS::Face(faces(i)), false);
    bent += surface.GetType() != GeomAbs_Plane;
    if (surface.GetType() == GeomAbs_BSplineSurface) poles += surface.NbUPoles() * surface.NbVPoles();
  }
  const double all = faces.Extent();
  return 5e-6 + 1.5e-4 * (bent / all) * (bent / all) + 2e-6 * poles / all;
}

static bool IsSimple(const Handle(Geom_Surface) & surface) {
  return GeomAdaptor_Surface(surface).GetType() < GeomAbs_Torus;
}

static bool IsFlat(const Handle(Geom_Surface) & surface) {
  return GeomAdaptor_Surface(surface).GetType() == GeomAbs_Plane;
}

double CostOfCrossing(const Handle(Geom_Curve) & curve, const Handle(Geom_Surface) & surface) {
  if (IsSimple(surface)) return 3e-6;
  const bool isSpline = GeomAdaptor_Curve(curve).GetType() == GeomAbs_BSplineCurve;
  return isSpline && GeomAdaptor_Surface(surface).GetType() == GeomAbs_BSplineSurface ? 7e-4 : 8e-3;
}

double CostOfCrossing(const Handle(Geom_Surface) & one, const Handle(Geom_Surface) & other) {
  const bool isFlat = IsFlat(one) || IsFlat(other);
  if (!IsSimple(one) || !IsSimple(other)) return isFlat ? 2e-3 : 1e-2;
  return isFlat ? 5e-4 : 5e-5;
}

double CostOfPassing(const Handle(Geom_Curve) & one, const Handle(Geom_Curve) & other) {
  const auto isLine = [](const Handle(Geom_Curve) & curve) {
    return GeomAdaptor_Curve(curve).GetType() == GeomAbs_Line;
  };
  return isLine(one) || isLine(other) ? 5e-6 : 7e-4;
}

static int CountEdges(const TopoDS_Shape& shape) {
  int edges = 0;
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next()) edges++;
  return edges;
}

double CostOfCheck(const TopoDS_Shape& face) {
  return 3.5e-5 * CountEdges(face);
}

// Each edge is seen from two faces, and looked at before and after, too.
double CostOfRibbons(const TopoDS_Shape& solid) {
  return 0.01 + 4e-5 * CountEdges(solid);
}

}  // namespace kernel
