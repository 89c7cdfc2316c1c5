#pragma once
// What an edge stores of its way: its curve, and the images of that on the surfaces beside it.

#include <BRep_ListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <TopoDS_Shape.hxx>

inline namespace kernel {

inline BRep_ListOfCurveRepresentation& StoredCurvesOf(const TopoDS_Shape& edge) {
  return static_cast<BRep_TEdge&>(*edge.TShape()).ChangeCurves();
}

}  // namespace kernel
