#include "FlatRegionKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <ElSLib.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

FlatRegion::FlatRegion(const TopoDS_Face& face) : _Face(face), _Plane(FormOf(face).frame) {
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() != GeomAbs_Plane) return;
  _Plane = surface.Plane();
  _Inside = std::make_unique<BRepTopAdaptor_FClass2d>(face, 1e-7);
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    Border& border = _Borders.emplace_back(Border{TopoDS::Edge(it.Current()), {}});
    BRepBndLib::Add(border.edge, border.box, false);
    border.box.Enlarge(LengthTolerance);
  }
}

FlatRegion::~FlatRegion() = default;

int FlatRegion::Locate(const gp_Pnt& point) const {
  double u, v;
  ElSLib::Parameters(_Plane, point, u, v);
  const gp_Pnt foot = ElSLib::Value(u, v, _Plane);
  if (!_Inside) return LocateInFace(_Face, foot);
  const auto holds = [&](const Border& border) {
    return !border.box.IsOut(foot) && ProjectOnEdge(border.edge, foot).distance <= LengthTolerance;
  };
  if (std::ranges::any_of(_Borders, holds)) return 0;
  return _Inside->Perform({u, v}) == TopAbs_IN ? -1 : 1;
}

}  // namespace kernel
