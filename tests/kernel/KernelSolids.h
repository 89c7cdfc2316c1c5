/*
 * Builds small solids with the kernel and finds, counts and measures their parts. Tests name a
 * face or an edge by a point on it; the lookup goes through the distinct cells of that type and
 * takes the nearest, so it needs no knowledge of the kernel's numbering. The checks at the end
 * reduce a shape to volume, face count and validity and leave the verdict to the shared IsSolid.
 */
#pragma once
// Solids, and ways to point at their parts, for tests that work on kernel shapes.

#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepGProp.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <GProp_GProps.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <cmath>
#include <gp_Ax2.hxx>
#include <vector>

#include "IsSolid.h"
#include "NormalFormKernel.h"

namespace kernel_test {

// One corner at the origin, edges along the axes.
inline TopoDS_Shape Block(double x, double y, double z) {
  return BRepPrimAPI_MakeBox(x, y, z).Solid();
}

// The foot is the centre of the base circle. The solid is brought to normal form, so its faces may
// differ from those of the kernel's own cylinder.
inline TopoDS_Shape Cylinder(const gp_Pnt& foot, double radius, double height, const gp_Dir& axis = gp::DZ()) {
  return ToNormalForm(BRepPrimAPI_MakeCylinder(gp_Ax2(foot, axis), radius, height).Solid()).shape;
}

// The map holds each cell once, however many neighbours share it: a box gives 12 edges, not 24.
// Its indices start at 1.
inline std::vector<TopoDS_Shape> CellsOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
  TopTools_IndexedMapOfShape cells;
  TopExp::MapShapes(shape, type, cells);
  std::vector<TopoDS_Shape> list;
  for (int i = 1; i <= cells.Extent(); i++) list.push_back(cells(i));
  return list;
}

// The cell through, or nearest to, a point.
inline TopoDS_Shape CellAt(const TopoDS_Shape& shape, const gp_Pnt& point, TopAbs_ShapeEnum type) {
  const TopoDS_Shape vertex = BRepBuilderAPI_MakeVertex(point);
  TopoDS_Shape nearest;
  // Larger than any real distance, so the first cell is taken. Later ones must be nearer by more
  // than 1e-9, so at a tie the first in map order stays: a point on an edge is at distance 0 from
  // two faces. A shape without such cells gives a null shape.
  double least = 1e100;
  for (const TopoDS_Shape& cell : CellsOf(shape, type)) {
    const double distance = BRepExtrema_DistShapeShape(vertex, cell).Value();
    if (distance < least - 1e-9) {
      least = distance;
      nearest = cell;
    }
  }
  return nearest;
}
inline TopoDS_Edge EdgeAt(const TopoDS_Shape& shape, const gp_Pnt& point) {
  return TopoDS::Edge(CellAt(shape, point, TopAbs_EDGE));
}
inline TopoDS_Face FaceAt(const TopoDS_Shape& shape, const gp_Pnt& point) {
  return TopoDS::Face(CellAt(shape, point, TopAbs_FACE));
}
inline TopoDS_Edge EdgeAt(const TopoDS_Shape& shape, double x, double y, double z) {
  return EdgeAt(shape, {x, y, z});
}
inline TopoDS_Face FaceAt(const TopoDS_Shape& shape, double x, double y, double z) {
  return FaceAt(shape, {x, y, z});
}

// An arm that stands out of a boss, as the kernel makes it. Its foot is rounded, then its long edges: free-form patches
// lie where the rounds meet.
inline TopoDS_Shape ArmOnBoss(double top, double radius, double side = 8) {
  // Each call returns a new solid, so edges are looked up by point on the solid passed in, never
  // carried over from an earlier one.
  const auto rounded = [&](const TopoDS_Shape& solid, const std::vector<gp_Pnt>& edges) {
    BRepFilletAPI_MakeFillet rounds(solid);
    for (const gp_Pnt& edge : edges) rounds.Add(radius, EdgeAt(solid, edge));
    return rounds.Shape();
  };
  // The boss spans z from -5 to 20. Its X direction points to -x, which puts the seam of the
  // cylinder on the side away from the arm.
  const gp_Ax2 foot({0, 0, -5}, gp::DZ(), -gp::DX());
  TopoDS_Shape solid = BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCylinder(foot, 12, 25).Solid(),
                                        BRepPrimAPI_MakeBox(gp_Pnt(0, -8, 0), gp_Pnt(40, side, top)).Solid());
  // Where a side of the arm meets the boss, at half the arm's height. For y = -8 that is x =
  // sqrt(144 - 64) = 8.944; side must stay below the radius of 12.
  const auto beside = [&](double y) { return gp_Pnt(std::sqrt(12 * 12 - y * y), y, top / 2); };
  solid = rounded(solid, {{12, 0, 0}, {12, 0, top}, beside(-8), beside(side)});
  for (const double y : {-8., side}) solid = rounded(solid, {{30, y, top}});
  return solid;
}

inline int FaceCount(const TopoDS_Shape& shape) {
  return int(CellsOf(shape, TopAbs_FACE).size());
}
// The null test comes first, so the analyzer is only given a real shape.
inline bool IsValid(const TopoDS_Shape& shape) {
  return !shape.IsNull() && BRepCheck_Analyzer(shape).IsValid();
}
inline double Volume(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::VolumeProperties(shape, properties, 1e-7);
  return properties.Mass();
}
inline testing::AssertionResult IsSolid(const TopoDS_Shape& shape, double volume, int faces, double within = 0.01) {
  // The leading :: is needed, as the function of the same name in this namespace hides the global
  // one.
  return ::IsSolid(Volume(shape), FaceCount(shape), IsValid(shape), volume, faces, within);
}

}  // namespace kernel_test
