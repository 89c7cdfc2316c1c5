// Tops of blocks with a bowed side, every edge of which is rounded or bevelled: free forms lie in between.

#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavMathConstants.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// Moves the top or end face of blocks with rounded, bevelled or bowed sides and compares the
// outcome with the same block built directly at its new size. In the tests a lambda named part
// makes the body from one measure, so the start and the wanted end differ in that alone.
// ExpectToFollow runs the operation on the first and takes volume and face count from the second.
// The move given has to match the change of the measure, or the two cannot agree.
class BowedBlocks : public testing::Test {
 protected:
  // The side at x = 0 bows out, evenly or not.
  ZavBody* Block(double length, double depth, double height, double bow, bool isEven) {
    const gp_Pnt from(0, depth, 0), to(0, 0, 0);
    const Handle(TColgp_HArray1OfPnt) through = new TColgp_HArray1OfPnt(1, 4, from);
    through->SetValue(2, {-bow, 0.7 * depth, 0}), through->SetValue(3, {-0.4 * bow, 0.3 * depth, 0});
    through->SetValue(4, to);
    GeomAPI_Interpolate spline(through, false, 1e-7);
    spline.Perform();
    const TopoDS_Edge side =
        isEven ? BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, gp_Pnt(-bow, depth / 2, 0), to).Value()).Edge()
               : BRepBuilderAPI_MakeEdge(spline.Curve()).Edge();
    BRepBuilderAPI_MakeWire outline(side);
    const gp_Pnt corners[] = {to, {length, 0, 0}, {length, depth, 0}, from};
    // A wire takes an edge only where it meets what is there already, so the straight edges start
    // where the curve ended and lead back to its beginning.
    for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
    const gp_Vec up(0, 0, height);
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), up).Shape());
  }
  // Of all sides, towards the top.
  ZavBody* Leaning(const ZavBody* body, double degrees) {
    // The lean turns about the plane z = 0, where the outline stays as it is. Blocks of different
    // height thus share their walls, and one can be compared with the other after a move.
    BRepOffsetAPI_DraftAngle lean(ZavShapeOf(*body));
    for (TopExp_Explorer it(ZavShapeOf(*body), TopAbs_FACE); it.More(); it.Next()) {
      const TopoDS_Face& face = TopoDS::Face(it.Current());
      const BRepAdaptor_Surface surface(face);
      // Flat faces with a mostly vertical normal are top and bottom and stay out; bowed or rounded
      // sides lean too, although they are no planes.
      if (surface.GetType() != GeomAbs_Plane || std::abs(surface.Plane().Axis().Direction().Z()) < 0.5)
        lean.Add(face, gp::DZ(), degrees * ZavDegreeToRadian, gp_Pln(gp::XOY()));
    }
    lean.Build();
    return ZavBodyOf(scene.factory, lean.Shape());
  }
  // The point has to lie on the face that moves. The tolerance follows the change in volume, not
  // the volume itself: sinking a top of 40 by 20 by 0.1 changes about 80, so 0.04 is allowed, and
  // a face that stayed where it was fails.
  void ExpectToFollow(ZavBody* body, const ZavMathPoint& top, const ZavMathVector& way, const ZavBody* wanted) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, top)},
                                                         ZavMathTransformation(way));
    move->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
    const double gain = Volume(wanted) - Volume(body);
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(wanted), FaceCount(wanted), 5e-4 * std::abs(gain))) << gain;
  }
  RecognisedScene scene;
};

// A patch where rounds meet bends a little less than they do, and is not what they measure.
TEST_F(BowedBlocks, KeepTheRadiusOfRoundsBesideALeaningTop) {
  const double lean = 7 * ZavDegreeToRadian;
  const auto part = [&](double rise) {
    // The plane has the normal (0, sin, cos) and lies 20 + rise from the origin, so a rise of 0.5
    // equals a move of 0.5 along that normal. Without a rise it is at about 20.15 for y = 0 and
    // 16.34 for y = 31.
    const auto heightAt = [&](double y) { return (20 + rise) / std::cos(lean) - y * std::tan(lean); };
    BRepBuilderAPI_MakeWire above;
    const gp_Pnt corners[] = {{-20, -5, heightAt(-5)}, {-20, 40, heightAt(40)}, {-20, 40, 60}, {-20, -5, 60}};
    for (const int i : {0, 1, 2, 3}) above.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[(i + 1) % 4]).Edge());
    const TopoDS_Face end = BRepBuilderAPI_MakeFace(above.Wire()).Face();
    const ZavBody* body = scene.Cut(Block(30, 31, 40, 10, false),
                                    ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(end, gp_Vec(70, 0, 0)).Shape()));
    return scene.Filleted(body,
                          {{0, 0, 10},
                           {30, 0, 10},
                           {30, 31, 10},
                           {0, 31, 10},
                           {15, 0, heightAt(0)},
                           {30, 15, heightAt(15)},
                           {15, 31, heightAt(31)},
                           {-7, 15, heightAt(15)}},
                          2);
  };
  ExpectToFollow(part(0), {15, 15, 20 / std::cos(lean) - 15 * std::tan(lean)},
                 ZavMathVector(0, std::sin(lean), std::cos(lean)) * 0.5, part(0.5));
}

// The bore just touches the border of the round, and cuts into it once that sinks.
TEST_F(BowedBlocks, SinkWithTheirRoundIntoABoreThatItTouched) {
  const auto part = [&](double height) {
    // The bore reaches from its axis at z = 7 up to 9. A round of 1 ends at 9 on a block of 10,
    // but at 8.9 on one of 9.9. The bore begins ahead of the front face, so that the cut does not
    // start flush with it.
    const gp_Ax2 across({20, -1, 7}, gp::DY());
    return scene.Cut(scene.Filleted(scene.Block(40, 20, height), {{20, 0, height}}, 1),
                     ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(across, 2, 6).Solid()));
  };
  ExpectToFollow(part(10), {20, 10, 10}, {0, 0, -0.1}, part(9.9));
}

// The bevel goes over the round on top and down the corner, and turns a little before it gets there.
TEST_F(BowedBlocks, TakeBevelsAlongThatRunOverTheirRim) {
  const auto edgeAt = [](const TopoDS_Shape& shape, const gp_Pnt& place) {
    TopoDS_Edge nearest;
    double least = RealLast();
    for (TopExp_Explorer it(shape, TopAbs_EDGE); it.More(); it.Next()) {
      const BRepExtrema_DistShapeShape gap(it.Current(), BRepBuilderAPI_MakeVertex(place).Vertex());
      // An edge between two faces is visited twice; the strict comparison keeps the first visit.
      if (gap.Value() < least) least = gap.Value(), nearest = TopoDS::Edge(it.Current());
    }
    return nearest;
  };
  const auto part = [&](double height) {
    const double in = height * std::tan(0.5 * ZavDegreeToRadian);
    const TopoDS_Shape body = ZavShapeOf(*Leaning(Block(49.7, 37, height, 2.6, true), 0.5));
    BRepFilletAPI_MakeFillet round(body);
    round.Add(1.4, edgeAt(body, {in - 2.6, 18, height}));
    BRepFilletAPI_MakeChamfer bevel(round.Shape());
    // The edge is looked up in the rounded shape, as the bevel works on that one and can only take
    // edges that belong to it.
    bevel.Add(0.4, edgeAt(round.Shape(), {25, 37 - in, height}));
    return ZavBodyOf(scene.factory, bevel.Shape());
  };
  ExpectToFollow(part(17.8), {20, 20, 17.8}, {0, 0, -0.071}, part(17.729));
}

// Where the radius of a leaning corner has got smaller than that of the rim, the patch between their rounds is rough.
TEST_F(BowedBlocks, TakeRoughCornersOfTheirRimAlong) {
  const auto part = [&](double height) {
    // At a height of 18 the walls have come in by about 0.94, which leaves about 0.56 of the
    // corner radius of 1.5, less than the 1.2 of the rim.
    const double in = height * std::tan(3 * ZavDegreeToRadian);
    const ZavBody* body =
        Leaning(scene.Filleted(scene.Block(45, 34, height), {{0, 0, 9}, {45, 0, 9}, {45, 34, 9}, {0, 34, 9}}, 1.5), 3);
    return scene.Filleted(body, {{20, in, height}}, 1.2);
  };
  ExpectToFollow(part(18), {20, 20, 18}, {0, 0, 0.054}, part(18.054));
}

// It is nearly a cylinder, and each length of it measures a little differently.
TEST_F(BowedBlocks, LetASideThatHardlyBowsGetLonger) {
  const auto part = [&](double share) {
    TColgp_Array1OfPnt poles(1, 3);
    // For any share the poles describe the same parabola, x = 20 + 0.6u(1 - u) at y = 10u, from u
    // = 0 to share. It bows by 0.15 at u = 0.5 and ends at x = 20 for a share of 1, at 20.096 for
    // 0.8. The side thus keeps its shape and only changes in length.
    poles(1) = {20, 0, 0}, poles(2) = {20 + 0.3 * share, 5 * share, 0};
    poles(3) = {20 + 0.6 * share * (1 - share), 10 * share, 0};
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge());
    const gp_Pnt corners[] = {poles(3), {0, 10 * share, 0}, {0, 0, 0}, poles(1)};
    for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(0, 0, 10)).Shape());
  };
  // The face at y = 10 moves here, not the top; the shares wanted are 0.8 and 1.05.
  for (const double by : {-2., 0.5}) ExpectToFollow(part(1), {10, 10, 5}, {0, by, 0}, part(1 + by / 10));
}

}  // namespace
