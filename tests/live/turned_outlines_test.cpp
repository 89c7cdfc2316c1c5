// Knobs, handles and bottles: bodies whose side is a free outline turned about an axis.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BezierCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_HArray1OfPnt.hxx>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// 40 high, with a waist, or wider towards the top.
TopoDS_Shape Turned(double foot, double waist, double top) {
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {foot, 0, 0}, poles(2) = {waist, 0, 12}, poles(3) = {waist, 0, 28}, poles(4) = {top, 0, 40};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge());
  const gp_Pnt corners[] = {{top, 0, 40}, {0, 0, 40}, {0, 0, 0}, {foot, 0, 0}};
  for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp::OZ()).Shape();
}

}  // namespace

// The round goes, the outline ends sooner, and the round is there again.
TEST(TurnedOutlines, KeepTheRoundAtAnEndThatMoves) {
  RecognisedScene scene;
  for (const auto& [foot, waist, top] : {std::array{20., 8., 18.}, {10., 12., 20.}, {14., 22., 15.}}) {
    SCOPED_TRACE(waist);
    const auto part = [&](double height) {
      const TopoDS_Shape beyond = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, height), gp_Pnt(50, 50, 50)).Shape();
      const ZavBody* sharp = ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(Turned(foot, waist, top), beyond).Shape());
      return scene.Filleted(sharp, {{0, 16, height}}, 2);
    };
    ZavBody* body = part(40);
    const ZavBody* wanted = part(35);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 1, 40})},
                                           ZavMathTransformation(ZavMathVector(0, 0, -5)));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(wanted), FaceCount(wanted), 0.05));
  }
}

// It ends nearly upright there, so that a thicker band does not meet it any more.
TEST(TurnedOutlines, AreNotFilledByTheBandAboveThem) {
  const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, 5);
  int count = 0;
  for (const auto& [radius, height] : {std::pair(20, 0), {16, 10}, {12, 20}, {15, 30}, {18, 40}})
    points->SetValue(++count, gp_Pnt(radius, 0, height));
  GeomAPI_Interpolate waist(points, false, 1e-7);
  waist.Perform();
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(waist.Curve()).Edge());
  const gp_Pnt corners[] = {{18, 0, 40}, {18, 0, 48}, {0, 0, 48}, {0, 0, 0}, {20, 0, 0}};
  for (const int i : {0, 1, 2, 3}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
  const TopoDS_Shape turned = BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp::OZ()).Shape();
  for (const double thicker : {0.7, 1.5}) {
    RecognisedScene scene;
    ZavBody* body = ZavBodyOf(scene.factory, turned);
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 18, 44})}, thicker);
    EXPECT_NE(offset->Run(), 0) << Volume(body) << " became " << Volume(offset->GetResult());
  }
}
