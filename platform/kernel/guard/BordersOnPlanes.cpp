/*
 * Writes the missing plane curves into the edges' own lists and notes each one, so that the
 * destructor takes out just those.
 */
#include "BordersOnPlanes.h"

#include <BRepLib.hxx>
#include <Geom_Plane.hxx>

#include "EachCell.h"
#include "KernelBasics.h"
#include "StoredCurves.h"

inline namespace kernel {

BordersOnPlanes::BordersOnPlanes(const std::vector<TopoDS_Shape>& shapes) {
  for (const TopoDS_Shape& shape : shapes)
    for (const TopoDS_Face& face : EachFace(shape)) {
      TopLoc_Location place;
      if (!BRep_Tool::Surface(face, place)->IsKind(STANDARD_TYPE(Geom_Plane))) continue;
      for (const TopoDS_Edge& edge : EachEdge(face)) {
        const int before = StoredCurvesOf(edge).Extent();
        BRepLib::BuildPCurveForEdgeOnPlane(edge, face);
        // No growth means that the edge already had its curve, which has to outlast this object.
        if (StoredCurvesOf(edge).Extent() > before) _Stored.emplace_back(edge, StoredCurvesOf(edge).Last());
      }
    }
}

BordersOnPlanes::~BordersOnPlanes() {
  // Goes by handle, since places in the list may have shifted meanwhile.
  for (const auto& [edge, curve] : _Stored) StoredCurvesOf(edge).Remove(curve);
}

}  // namespace kernel
