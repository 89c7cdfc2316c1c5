#include "BordersOnPlanes.h"

#include <BRepLib.hxx>
#include <BRep_ListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <Geom_Plane.hxx>

#include "KernelBasics.h"

inline namespace kernel {

static BRep_ListOfCurveRepresentation& CurvesOf(const TopoDS_Edge& edge) {
  return Handle(BRep_TEdge)::DownCast(edge.TShape())->ChangeCurves();
}

BordersOnPlanes::BordersOnPlanes(const std::vector<TopoDS_Shape>& shapes) {
  for (const TopoDS_Shape& shape : shapes)
    for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next()) {
      const TopoDS_Face& face = TopoDS::Face(it.Current());
      TopLoc_Location place;
      if (!BRep_Tool::Surface(face, place)->IsKind(STANDARD_TYPE(Geom_Plane))) continue;
      for (TopExp_Explorer border(face, TopAbs_EDGE); border.More(); border.Next()) {
        const TopoDS_Edge& edge = TopoDS::Edge(border.Current());
        const int before = CurvesOf(edge).Extent();
        BRepLib::BuildPCurveForEdgeOnPlane(edge, face);
        if (CurvesOf(edge).Extent() > before) _Stored.emplace_back(edge, CurvesOf(edge).Last());
      }
    }
}

BordersOnPlanes::~BordersOnPlanes() {
  for (const auto& [edge, curve] : _Stored) CurvesOf(edge).Remove(curve);
}

}  // namespace kernel
