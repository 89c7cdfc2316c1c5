#include "BordersOnPlanes.h"

#include <BRepLib.hxx>
#include <BRep_ListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <Geom_Plane.hxx>

#include "EachCell.h"
#include "KernelBasics.h"

inline namespace kernel {

static BRep_ListOfCurveRepresentation& CurvesOf(const TopoDS_Edge& edge) {
  return Handle(BRep_TEdge)::DownCast(edge.TShape())->ChangeCurves();
}

BordersOnPlanes::BordersOnPlanes(const std::vector<TopoDS_Shape>& shapes) {
  for (const TopoDS_Shape& shape : shapes)
    for (const TopoDS_Face& face : EachFace(shape)) {
      TopLoc_Location place;
      if (!BRep_Tool::Surface(face, place)->IsKind(STANDARD_TYPE(Geom_Plane))) continue;
      for (const TopoDS_Edge& edge : EachEdge(face)) {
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
