#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepGProp.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <GProp_GProps.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>

#include "NormalFormKernel.h"

namespace {

int Count(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
  TopTools_IndexedMapOfShape found;
  TopExp::MapShapes(shape, type, found);
  return found.Extent();
}

double Volume(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::VolumeProperties(shape, properties, 1e-9);
  return properties.Mass();
}

TopoDS_Shape DrilledBlock() {
  gp_Ax2 hole(gp_Pnt(50, 30, -1), gp::DZ());
  return BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(100, 60, 40).Solid(), BRepPrimAPI_MakeCylinder(hole, 8, 42).Solid());
}

TEST(NormalForm, ClosedFacesAndEdgesAreDivided) {
  struct Case {
    const char* name;
    TopoDS_Shape shape;
    int faces;
    double volume;
  };
  const Case cases[] = {
      {"drilled block", DrilledBlock(), 8, 231957.5228},
      {"cylinder", BRepPrimAPI_MakeCylinder(10, 20).Solid(), 4, 6283.1853},
      {"cone with a tip", BRepPrimAPI_MakeCone(10, 0, 30).Solid(), 3, 3141.5927},
      {"sphere", BRepPrimAPI_MakeSphere(10).Solid(), 2, 4188.7902},
      {"torus", BRepPrimAPI_MakeTorus(20, 5).Solid(), 4, 9869.6044},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    KernelResult result = ToNormalForm(c.shape);
    EXPECT_EQ(Count(result.shape, TopAbs_FACE), c.faces);
    EXPECT_NEAR(Volume(result.shape), c.volume, 0.01);
    EXPECT_TRUE(BRepCheck_Analyzer(result.shape).IsValid());
    TopTools_IndexedMapOfShape edges;
    TopExp::MapShapes(result.shape, TopAbs_EDGE, edges);
    for (int i = 1; i <= edges.Extent(); ++i) {
      const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
      EXPECT_TRUE(BRep_Tool::Degenerated(edge) || !TopExp::FirstVertex(edge).IsSame(TopExp::LastVertex(edge)));
    }
    EXPECT_TRUE(ToNormalForm(result.shape).shape.IsSame(result.shape)) << "what is fine stays the same object";
  }
}

TEST(NormalForm, UntouchedFacesAreSharedAndHalvesKnowTheirOrigin) {
  TopoDS_Shape block = DrilledBlock();
  KernelResult result = ToNormalForm(block);
  TopTools_IndexedMapOfShape before, after;
  TopExp::MapShapes(block, TopAbs_FACE, before);
  TopExp::MapShapes(result.shape, TopAbs_FACE, after);
  int same = 0, halved = 0;
  for (int i = 1; i <= before.Extent(); ++i) {
    same += after.Contains(before(i));
    halved += result.history->Modified(before(i)).Extent() == 2;
  }
  EXPECT_EQ(same, 4);
  EXPECT_EQ(halved, 1);
}

TEST(NormalForm, ShapesFromOutsideBecomeSolidsWithMaterialInside) {
  TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
  TopTools_IndexedMapOfShape shells;
  TopExp::MapShapes(block, TopAbs_SHELL, shells);
  for (const TopoDS_Shape& input : {block.Reversed(), shells(1), shells(1).Reversed()}) {
    TopoDS_Shape solid = ToSolid(input).shape;
    EXPECT_EQ(solid.ShapeType(), TopAbs_SOLID);
    EXPECT_NEAR(Volume(solid), 1000, 1e-6);
  }
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(block, TopAbs_FACE, faces);
  EXPECT_THROW(ToSolid(faces(1)), KernelFailure);
  EXPECT_THROW(ToSolid(TopoDS_Shape()), KernelFailure);
}

}  // namespace
