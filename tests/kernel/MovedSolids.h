#pragma once
// Solids whose faces several tests move.

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include "CombineKernel.h"
#include "KernelSolids.h"

namespace kernel_test {

inline gp_Trsf Shift(double x, double y, double z) {
  gp_Trsf motion;
  motion.SetTranslation({x, y, z});
  return motion;
}

inline TopoDS_Shape Drilled(TopoDS_Shape block, const std::vector<gp_Pnt>& feet, double radius) {
  for (const gp_Pnt& foot : feet) block = BRepAlgoAPI_Cut(block, Cylinder(foot.Translated({0, 0, -1}), radius, 200));
  return ToNormalForm(block).shape;
}

inline int Shared(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(a, TopAbs_FACE, faces);
  int count = 0;
  for (const TopoDS_Shape& face : CellsOf(b, TopAbs_FACE)) count += faces.Contains(face);
  return count;
}

inline TopoDS_Shape Leaning(const std::vector<gp_Pnt>& profile, const gp_Vec& along) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& point : profile) outline.Add(point);
  outline.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), along).Shape();
}

// A shaft along z with a hole across it; the lines that divide the two round faces start out from common corners.
inline TopoDS_Shape CrossDrilled(double aside, double radius) {
  return Boolean(BooleanKind::Difference, Cylinder({0, 0, 0}, 10, 40), Cylinder({-20, aside, 20}, radius, 40, gp::DX()))
      .shape;
}

}  // namespace kernel_test
