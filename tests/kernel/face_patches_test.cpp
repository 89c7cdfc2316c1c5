#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>

#include "FacePatches.h"

namespace {

TopoDS_Face Ring(const gp_Pnt& centre, const gp_Dir& axis, double radius, double thickness, bool isFree) {
  Handle(Geom_Surface) surface = new Geom_ToroidalSurface(gp_Ax3(centre, axis), radius, thickness);
  if (isFree) surface = GeomConvert::SurfaceToBSplineSurface(surface);
  return BRepBuilderAPI_MakeFace(surface, 1e-7);
}

// Links of a chain, whose boxes lie within each other.
TEST(FacePatches, TellLinksOfAChainApartUntilTheyTouch) {
  for (const bool isFree : {false, true})
    for (const double thickness : {0.5, 2., 3.5, 5., 5.1}) {
      SCOPED_TRACE(std::to_string(thickness) + (isFree ? " free" : ""));
      FacePatches first(Ring({0, 0, 0}, gp::DZ(), 10, thickness, isFree));
      FacePatches second(Ring({10, 0, 0}, gp::DY(), 10, thickness, isFree));
      EXPECT_EQ(first.IsApartFrom(second), thickness < 5);
      EXPECT_EQ(second.IsApartFrom(first), thickness < 5);
    }
}

// A ring that runs through a hole lies on the plane of the plate around it.
TEST(FacePatches, HeedTheBordersOfAFace) {
  const TopoDS_Face plate = BRepBuilderAPI_MakeFace(gp_Pln(), -50, 50, -50, 50);
  const TopoDS_Edge rim = BRepBuilderAPI_MakeEdge(gp_Circ(gp::XOY(), 20));
  BRepBuilderAPI_MakeFace drilled(plate, TopoDS::Wire(BRepBuilderAPI_MakeWire(rim).Wire().Reversed()));
  FacePatches around(drilled.Face());
  for (const double thickness : {2., 5., 10.1}) {
    SCOPED_TRACE(thickness);
    FacePatches ring(Ring({0, 0, 0}, gp::DY(), 10, thickness, false));
    EXPECT_EQ(around.IsApartFrom(ring), thickness < 10);
  }
}

}  // namespace
