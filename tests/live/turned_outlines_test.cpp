// Knobs, handles and bottles: bodies whose side is a free outline turned about an axis.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <GC_MakeArcOfCircle.hxx>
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
  // Only the outer poles lie on the curve, the two in the middle just pull it. With 20, 8 and 18
  // the radius halfway up is (20 + 3 * 8 + 3 * 8 + 18) / 8 = 10.75.
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {foot, 0, 0}, poles(2) = {waist, 0, 12}, poles(3) = {waist, 0, 28}, poles(4) = {top, 0, 40};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge());
  const gp_Pnt corners[] = {{top, 0, 40}, {0, 0, 40}, {0, 0, 0}, {foot, 0, 0}};
  // The curve ends at the top, so these edges go on from there along the lid, down the axis and
  // back along the ground to where it began.
  for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
  return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp::OZ()).Shape();
}

}  // namespace

// The round goes, the outline ends sooner, and the round is there again.
TEST(TurnedOutlines, KeepTheRoundAtAnEndThatMoves) {
  RecognisedScene scene;
  for (const auto& [foot, waist, top] : {std::array{20., 8., 18.}, {10., 12., 20.}, {14., 22., 15.}}) {
    SCOPED_TRACE(waist);
    // Cuts the sharp body off at a height and rounds the rim there by 2. At 40 the box only
    // touches the lid and takes nothing away. The point at 16 is merely near the rim, whose radius
    // at 40 is 18, 20 or 15.
    const auto part = [&](double height) {
      const TopoDS_Shape beyond = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, height), gp_Pnt(50, 50, 50)).Shape();
      const ZavBody* sharp = ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(Turned(foot, waist, top), beyond).Shape());
      return scene.Filleted(sharp, {{0, 16, height}}, 2);
    };
    ZavBody* body = part(40);
    const ZavBody* wanted = part(35);
    // Lowering the lid by 5 must give what cutting at 35 and rounding there gives. The rim has
    // another radius at that height, so the old round cannot just be shifted.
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
  // The array counts from 1, hence the increment comes before the use.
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
    // The band is the cylinder of radius 18 from 40 to 48. At 18.7 or 19.5 it is off the end of
    // the curve below, which stays at 18, and the run has to fail.
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 18, 44})}, thicker);
    // The message is put together only if the run succeeds against expectation, so no result is
    // read after a failure.
    EXPECT_NE(offset->Run(), 0) << Volume(body) << " became " << Volume(offset->GetResult());
  }
}

// The round between two of them finds its place in several steps. It took the one along that nobody had touched.
TEST(BowedSides, StayBehindTheRoundsThatFollowOthers) {
  RecognisedScene scene;
  const auto arc = [](const gp_Pnt& from, const gp_Pnt& middle, const gp_Pnt& to) {
    return BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, middle, to).Value()).Edge();
  };
  const auto offset = [&](ZavBody* body, const ZavMathPoint& face, double value, const ZavBody* wanted) {
    const auto op =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, value);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(wanted), FaceCount(wanted), 0.01));
  };
  // The outline already holds one arc. The corners have to start at its end and finish at its
  // start, or the wire stays open and bounds no face.
  const auto turned = [&](BRepBuilderAPI_MakeWire& outline, const std::vector<gp_Pnt>& corners) {
    for (size_t i = 1; i < corners.size(); ++i) outline.Add(BRepBuilderAPI_MakeEdge(corners[i - 1], corners[i]).Edge());
    const TopoDS_Face section = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape());
  };
  // A ring with a bulging end, whose bore is a waist.
  const auto ring = [&](double bow) {
    BRepBuilderAPI_MakeWire end(arc({19.3, 0, 0}, {12.3, 0, -2.8}, {3, 0, 3.3}));
    // The waist is an arc about (15.74, 4.35) whose ends lie 8.35 above and below that centre, so
    // bow has to be more than 8.35. With 11.31 the bore's radius is 4.43 at its narrowest and
    // about 8.11 at its mouths.
    const double mouth = 15.74 - std::sqrt(bow * bow - 8.35 * 8.35);
    BRepBuilderAPI_MakeWire waist(arc({mouth, 0, -4}, {15.74 - bow, 0, 4.35}, {mouth, 0, 12.7}));
    const ZavBody* disc = turned(end, {{3, 0, 3.3}, {3, 0, 8.7}, {19.3, 0, 8.7}, {19.3, 0, 0}});
    // From -4 to 12.7 the bore is longer than the disc, and it is wider than the disc's own hole
    // of radius 3, of which nothing stays.
    const ZavBody* bore = turned(waist, {{mouth, 0, 12.7}, {0, 0, 12.7}, {0, 0, -4}, {mouth, 0, -4}});
    return scene.Filleted(scene.Cut(disc, bore), {{0, 4.5, 1}}, 3.1);
  };
  // Thickening the bore by 0.9 moves its arc towards the axis about the same centre, and so 11.31
  // becomes 12.21.
  offset(ring(11.31), {0, 4.44, 4.8}, 0.9, ring(12.21));
  // A column with a rim all around.
  const auto column = [&](double radius) {
    // The section's side at y = 0 bulges outwards, the one at x = 0 bows into the body. The radius
    // goes to the upright edge where these two meet.
    BRepBuilderAPI_MakeWire outline(arc({0, 0, 0}, {4, -1.6, 0}, {8, 0, 0}));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(8, 0, 0), gp_Pnt(8, 12, 0)).Edge());
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(8, 12, 0), gp_Pnt(0, 12, 0)).Edge());
    outline.Add(arc({0, 12, 0}, {1.2, 6, 0}, {0, 0, 0}));
    const TopoDS_Face foot = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
    ZavBody* sharp = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(foot, gp_Vec(0, 0, 20)).Shape());
    ZavBody* upright = scene.Filleted(sharp, {{0, 0, 10}}, radius);
    return scene.Filleted(upright, {{4, -1.6, 20}}, 0.7);
  };
  // The point lies on that round. Taking 0.5 off there widens its radius from 2.9 to 3.4, as the
  // sides beside it stay.
  offset(column(2.9), {0.9, 0.05, 10}, -0.5, column(3.4));
}
