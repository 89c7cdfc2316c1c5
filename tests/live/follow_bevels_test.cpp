// Where bevels follow the sides, corners and ends that they belong to.

#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeSolid.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "BevelsBesideEditedFaces.h"
#include "IsSolid.h"
#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathConstants.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// Most tests build a small solid with bevels or rounds, run one face operation on it, and compare
// the result with the same shape modelled directly at its new size. The lambdas therefore take the
// dimension that the edit changes, so that one recipe yields both the input and the wanted solid.
// Faces are looked up by a point on the body that the operation is about to receive, so a chain of
// edits has to look them up again on the latest result. Volume shows whether the bevels kept their
// size and place, and the face count whether a piece was lost or split. Where warnings or failures
// matter, a test sets the behavior and calls the operation's own Run, to read its status, rather
// than going through the fixture's helper.
TEST_F(BevelsBesideEditedFaces, FollowEditAfterEdit) {
  ZavBody* body = BevelledAllOver(100);
  // Taken before the first edit and compared by address after the moves, so a bevel that was
  // rebuilt with the same geometry would fail the test.
  const ZavFace* farBevel = FaceAt(body, {0, 0, 20});
  // The moves are chained: 100 grows by 12 to 112, then shrinks by 17 to 95. The side therefore
  // stands at length - by before a move, at 100 for the first and at 112 for the second.
  for (const auto& [length, by] : {std::pair(112., 12.), std::pair(95., -17.)}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {length - by, 30, 20})}, By(by, 0));
    body = Run(*move);
    // The 26 faces are six sides, twelve bevels and eight corner pieces. A corner that was lost or
    // split would show here even if the volume hardly changed.
    EXPECT_TRUE(IsSolid(body, Volume(BevelledAllOver(length)), 26));
    EXPECT_EQ(CountBevels(body, 2), 12);
    EXPECT_EQ(FaceAt(body, {0, 0, 20}), farBevel) << "what the edit does not touch stays the same object";
  }
  // The last edit takes another operation to the same goal: an offset of 5 brings the side from 95
  // back to 100, so the bevels have to follow it just as they follow a move.
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {95, 30, 20})});
  offset->SetThicknessValue(5);
  body = Run(*offset);
  EXPECT_TRUE(IsSolid(body, Volume(BevelledAllOver(100)), 26));
  EXPECT_EQ(CountBevels(body, 2), 12);
}

// The front side turns by 3 degrees about an upright line through its own middle, so one half goes
// in and the other comes out. The bevel on the opposite upper edge touches neither that side nor
// its bevels and has to remain the same object, while the count of twelve shows that the bevels
// beside the turned side survive.
TEST_F(BevelsBesideEditedFaces, StayTheSameObjectsFarFromASideThatTurns) {
  ZavBody* body = BevelledAllOver(100);
  const ZavFace* farBevel = FaceAt(body, {50, 60, 40});
  const ZavMathTransformation turn(ZavMathLine({50, 0, 20}, ZavMathDirection(0, 0, 1)), 3 * ZavDegreeToRadian);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 0, 20})}, turn);
  body = Run(*move);
  EXPECT_EQ(FaceAt(body, {50, 60, 40}), farBevel);
  EXPECT_EQ(CountBevels(body, 2), 12);
}

// Their foot looks the other way there, and belongs to something else.
TEST_F(BevelsBesideEditedFaces, StayWhereAFootOnlyLiesOnThePlaneOfAMovedSide) {
  // The upper block fills y from 0 to side and the lower one y from 20 to 40. With side at 20 both
  // walls lie on the plane y = 20 but face opposite ways, and both have a bevel. Calling it with
  // 22 shifts the upper wall and its bevel while the lower ones stay at 20.
  const auto clamp = [&](double side) {
    ZavBody* plate = scene.Joined(scene.Block(60, 40, 5), scene.Block({0, 0, 5}, {60, side, 20}));
    return scene.Chamfered(scene.Joined(plate, scene.Block({0, 20, -10}, {60, 40, 0})), {{30, 20, -10}, {30, side, 20}},
                           2);
  };
  ZavBody* body = clamp(20);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 20, 12})}, By(0, 2));
  // The wanted volume comes from the model with the upper wall at 22. A lower bevel that was
  // dragged along by 2 would change the volume though not the number of faces.
  EXPECT_TRUE(IsSolid(Run(*move), Volume(clamp(22)), FaceCount(body)));
}

// The next part of the wall lies a little farther in: they are whole there, too. A bore is none of their edges.
TEST_F(BevelsBesideEditedFaces, AndRoundsGetPastAGroove) {
  // At height 20 this is a pin of radius 10 with a groove of radius 9.5 between z = 5 and z = 15.
  // At height 12 the upper collar is gone and the pin ends inside the groove, so the rim that
  // carries the bevel has radius 9.5 instead of 10.
  const auto pin = [&](double height, double bore) {
    ZavBody* body = scene.Cylinder(0, 0, 9.5, std::min(height, 15.));
    if (height > 10) body = scene.Joined(scene.Cylinder(0, 0, 10, 5), body);
    if (height > 15) body = scene.Joined(body, scene.Cylinder(0, 0, 10, height - 15, 15));
    return bore > 0 ? scene.Cut(body, scene.Cylinder(0, 0, bore, 40, -1)) : body;
  };
  // A point on the rim at 45 degrees: both coordinates are the radius times the root of one half,
  // which puts it exactly on the circle.
  const auto edge = [](double radius, double height) {
    return std::vector<EdgeAt>{{radius * std::sqrt(0.5), radius * std::sqrt(0.5), height}};
  };
  for (const double bore : {0., 4.}) {
    ZavBody *high = pin(20, bore), *low = pin(12, bore);
    // The expected solids get their bevel or round of 1 directly on the smaller rim. The edited
    // ones have to come out with the same full size, not with what the cut at z = 12 would leave
    // of the old rim.
    for (const auto& [before, after] :
         {std::pair(scene.Chamfered(high, edge(10, 20), 1), scene.Chamfered(low, edge(9.5, 12), 1)),
          {scene.Filleted(high, edge(10, 20), 1), scene.Filleted(low, edge(9.5, 12), 1)}}) {
      // The top goes from 20 to 12. The point at x = 6 lies outside the bore of radius 4, so it
      // finds the top in both variants.
      const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, before,
                                                           {FaceAt(before, {6, 1, 20})}, By(0, 0, -8));
      EXPECT_TRUE(IsSolid(Run(*move), Volume(after), FaceCount(after))) << bore;
    }
  }
}

TEST_F(BevelsBesideEditedFaces, FollowASideThatLeansMoreAndMore) {
  // Drafts the front side about a neutral plane through the origin. The angle is measured from the
  // pull direction and is not added to a lean that is already there, which the last check of this
  // test relies on.
  const auto lean = [&](ZavBody* body, double degrees) {
    const auto op =
        ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 0, 10})}, 0);
    op->SetNeutral(ZavMathPlane());
    op->SetPullDir(ZavMathDirection(0, 0, 1));
    op->SetAngle(degrees * ZavDegreeToRadian);
    return Run(*op);
  };
  // Over the height of 40 a lean of 3 degrees shifts the top edge by about 2.1. Halfway up, at z =
  // 20, it is half of that, which is where the upright edge has to be picked for the reference
  // bevel.
  const double depth = 40 * std::tan(3 * ZavDegreeToRadian);
  ZavBody* block = scene.Block(100, 60, 40);
  const ZavBody* leaning = scene.Chamfered(lean(block, 3), {{0, depth / 2, 20}}, 5);
  ZavBody* bevelled = scene.Chamfered(block, {{0, 0, 20}}, 5);
  EXPECT_TRUE(IsSolid(lean(bevelled, 3), Volume(leaning), 7));
  // Leaning by 1 degree and then by 3 has to give the same solid as leaning by 3 at once, so the
  // bevel must not gather errors from the step between.
  EXPECT_TRUE(IsSolid(lean(lean(bevelled, 1), 3), Volume(leaning), 7));
}

// Other systems store them as free forms that bow by some last digits, and that would fold back further on.
TEST_F(BevelsBesideEditedFaces, FollowThoughTheyAreHardlyFlat) {
  // The two end walls lean inwards by a tenth of the height: at z = 10 they stand at x = 1 and x =
  // 29. The bevel therefore changes its length when the top moves.
  const auto at = [](int end, double y, double z) { return gp_Pnt(end ? 30 - z / 10 : z / 10, y, z); };
  const gp_Pnt bottom[] = {at(0, 0, 0), at(1, 0, 0), at(1, 20, 0), at(0, 20, 0)},
               back[] = {at(0, 20, 10), at(1, 20, 10)}, low[] = {at(0, 0, 8), at(1, 0, 8)},
               high[] = {at(0, 2, 10), at(1, 2, 10)};
  // The faces are made one by one and joined within 1e-3. That tolerance has to be wider than the
  // bow of the bevel, or its borders would not join those of the flat neighbours.
  BRepBuilderAPI_Sewing skin(1e-3);
  for (const std::vector<gp_Pnt>& corners : {std::vector{bottom[0], bottom[1], bottom[2], bottom[3]},
                                             {bottom[0], bottom[1], low[1], low[0]},
                                             {bottom[2], bottom[3], back[0], back[1]},
                                             {high[0], high[1], back[1], back[0]},
                                             {bottom[1], bottom[2], back[1], high[1], low[1]},
                                             {bottom[0], bottom[3], back[0], high[0], low[0]}}) {
    BRepBuilderAPI_MakePolygon outline;
    for (const gp_Pnt& corner : corners) outline.Add(corner);
    outline.Close();
    skin.Add(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face());
  }
  // Three poles run along the bevel and two across it, from the top border to the front border.
  // Only the middle pair is pushed out, by 1e-4 in y and z. At the middle of a quadratic curve
  // that pole counts for one half, so the surface bows by about 7e-5.
  TColgp_Array2OfPnt poles(1, 3, 1, 2);
  for (const int i : {0, 1, 2})
    for (const int side : {0, 1}) {
      const gp_Pnt* ends = side ? low : high;
      poles(i + 1, side + 1) = (ends[0].XYZ() * (2 - i) + ends[1].XYZ() * i) / 2 + gp_XYZ(0, -1e-4, 1e-4) * (i == 1);
    }
  TColStd_Array1OfReal across(1, 2), along(1, 2);
  // The second knot range starts at 100 instead of 0, so code that takes parameters to lie between
  // 0 and 1 would miss the patch.
  across(1) = 0, across(2) = 1, along(1) = 100, along(2) = 101;
  TColStd_Array1OfInteger three(1, 2), two(1, 2);
  // The multiplicities are one more than the degrees, 2 and 1. That clamps the surface to its
  // outer poles, so its corners coincide with those of the flat faces around it.
  three.Init(3), two.Init(2);
  skin.Add(BRepBuilderAPI_MakeFace(new Geom_BSplineSurface(poles, across, along, three, two, 2, 1), 1e-7).Face());
  skin.Perform();
  const TopExp_Explorer shell(skin.SewedShape(), TopAbs_SHELL);
  TopoDS_Solid solid = BRepBuilderAPI_MakeSolid(TopoDS::Shell(shell.Current())).Solid();
  // A solid made from a sewn shell may have its material on the outside. Volumes and face
  // directions are meaningful only after it has been turned so that it encloses a finite space.
  BRepLib::OrientClosedSolid(solid);
  ZavBody* body = ZavBodyOf(scene.factory, solid);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 10, 10})}, Up(0.1));
  // The top is 28 wide at z = 10 and 27.98 at 10.1, hence 27.99 on average and a layer of 55.98.
  // The bevel cuts a triangle of area 2 off the edge. As its length shrinks by 0.02, it takes away
  // 0.04 less, which adds up to a gain of 56.02.
  const double layer = 20 * 0.1 * (28 - 0.01), bevel = 2 * 2 / 2. * 0.02;  // of the top; the bevel gets shorter
  EXPECT_TRUE(IsSolid(Run(*move), Volume(body) + layer + bevel, 7, 1e-3));
}

// Steep bevels and the free forms at their corners are one chain. Its other pieces stand square to a side: it slides
// along those.
TEST_F(BevelsBesideEditedFaces, GoWithTheSideOfALoftedPlug) {
  const auto solid = [&](double end) {
    // A slab whose upright edges are rounded, inset by in at the ends and by 0.8 times as much at
    // the other two sides. An inset of 3 with end at 20 gives x from 3 to 17 and y from 2.4 to
    // 13.6.
    const auto layer = [&](double in, double low, double high, double round) {
      const double far = end - in, back = 16 - in * 0.8, z = (low + high) / 2;
      return scene.Filleted(scene.Block({in, in * 0.8, low}, {far, back, high}),
                            {{in, in * 0.8, z}, {in, back, z}, {far, in * 0.8, z}, {far, back, z}}, round);
    };
    const ZavBody* block = layer(0, 0, 22, 3);
    BRepOffsetAPI_ThruSections rim(true, true);
    // The loft runs between the top of the lower block at z = 22 and the top of a smaller slab at
    // z = 30. The radii 3 and 2.5 differ, so the corner pieces between them narrow on their way
    // up.
    for (const ZavFace* section : {FaceAt(block, {10, 8, 22}), FaceAt(layer(3, 29, 30, 2.5), {10, 8, 30})})
      rim.AddWire(BRepTools::OuterWire(TopoDS::Face(ZavShapeOf(*section))));
    return scene.Joined(block, ZavBodyOf(scene.factory, rim.Shape()));
  };
  ZavBody* plug = solid(20);
  // The step end / 10 - 1 is -1 for the side at 0 and +1 for the side at 20. Both make the plug
  // longer by 1, so both have the volume of a plug with its end at 21, even though the first
  // result starts at x = -1.
  for (const double end : {0., 20.}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plug,
                                                         {FaceAt(plug, {end, 8, 9})}, By(end / 10 - 1, 0));
    // The 18 faces are eight around the block, eight around the loft, the bottom and the top.
    EXPECT_TRUE(IsSolid(Run(*move), Volume(solid(21)), 18));
  }
}

// Below them the plate has a wall, a sharp edge, and then less than the whole bevel. Without the wall they are slopes.
TEST_F(BevelsBesideEditedFaces, StayOnAPlateThatGetsAsThinAsTheyAreHigh) {
  for (const double thickness : {5.5, 5., 4.5}) {
    ZavBody* body = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}, {50, 60, 40}}, 5);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {50, 30, 40})}, Up(thickness - 40));
    move->SetDRepBehavior(&scene.behavior);
    // The height of bevel that is left: the full 5 while the plate is thicker than that, else the
    // thickness itself.
    const double cut = std::min(thickness, 5.);
    // This is the section area missing at one edge. The inset is 5 at the top and 5 - cut at the
    // lower end, so 5 - cut / 2 on average. A cut of 5 gives the full triangle of 12.5, a cut of
    // 4.5 gives 4.5 times 2.75, or 12.375.
    const double bevel = cut * (5 - cut / 2);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // Above 5 the two side walls remain and there are eight faces. At exactly 5 they have no
    // height any more, so that case already counts with the thinner one and has six.
    EXPECT_TRUE(IsSolid(move->GetResult(), 100 * (60 * thickness - 2 * bevel), thickness > 5 ? 8 : 6)) << thickness;
    // A wall that vanishes has to be reported though the operation succeeds. A plate of 5.5, which
    // keeps its walls, must not raise a warning.
    EXPECT_EQ(move->GetLastWarning() == nullptr, thickness > 5) << move->GetLastWarningText();
  }
}

// Nothing is left of the walls between both sides of the plate then, nor of the rounds at its corners.
TEST_F(BevelsBesideEditedFaces, MeetWhereAPlateGetsTooThin) {
  for (const double round : {0., 2.}) {
    ZavBody* plate = scene.Block(30, 20, 1);
    if (round > 0) plate = scene.Filleted(plate, {{0, 0, 0.5}, {30, 0, 0.5}, {0, 20, 0.5}, {30, 20, 0.5}}, round);
    std::vector<EdgeAt> edges;
    for (const double z : {0, 1}) edges.insert(edges.end(), {{15, 0, z}, {15, 20, z}, {0, 10, z}, {30, 10, z}});
    // With rounded corners a rim is one smooth chain, so a single place on the lower and one on
    // the upper rim is enough to bevel it all around.
    if (round > 0) edges = {{15, 0, 0}, {15, 0, 1}};
    ZavBody* body = scene.Chamfered(plate, edges, 0.4);
    // Two bevels of 0.4 leave 0.2 of wall in a plate of 1. At a thickness of 0.75 they would need
    // 0.8, so they meet at half height, 0.375, before they reach the old outline.
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {15, 10, 1})}, Up(-0.25));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    // Area of the plate at height z within the lower half. The inset is 0.4 at the face and 0.025
    // where the bevels meet. Four round corners take away (4 - pi) times the square of their
    // radius, which shrinks by the same inset.
    const auto sectionAt = [&](double z) {
      const double in = 0.4 - z, corner = round > 0 ? round - in : 0;
      return (30 - 2 * in) * (20 - 2 * in) - (4 - std::numbers::pi) * corner * corner;
    };
    // The section area is quadratic in z, so Simpson's rule gives the exact volume of one half
    // from three sections.
    const double half = 0.375 / 6 * (sectionAt(0) + 4 * sectionAt(0.1875) + sectionAt(0.375));
    // Without rounds there are two faces and eight bevels. With rounds the corners add four
    // conical pieces on either side, which makes 18.
    EXPECT_TRUE(IsSolid(move->GetResult(), 2 * half, round > 0 ? 18 : 10, 1e-4)) << round;
  }
}

// A bridge between two sinks that reach beyond the sides, and the corners behind them. They also stay with the face
// while the round below another bevel finds its place.
TEST_F(BevelsBesideEditedFaces, TakeCrumbsOfTheFaceAlong) {
  const auto bar = [&](double height, bool hasBevel) {
    // In this frame the wedge runs from x = 100 towards 0, its height points up and its depth lies
    // along y. The end that may lean is thus the one at x = 0, and with a lean of 0.1 its upper
    // edge is at x = 1 for a height of 10.
    const gp_Ax2 frame({100, 0, 0}, gp::DY(), -gp::DX());
    const double lean = hasBevel ? 0.1 : 0;  // of the end with the bevel
    ZavBody* body =
        ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(frame, 100, height, 10, 100 - lean * height).Solid());
    body = scene.Drilled(body, {{80, 5, 3}, {93, 5, 3}});
    // The sinks widen from radius 3 to 6 while the bar reaches only 5 to either side of their
    // axes, so they cut the top into separate faces. Between them, from x = 86 to 87 on the middle
    // line, a bridge remains, and another piece lies beyond x = 99.
    for (const double x : {80, 93}) body = scene.Cut(body, scene.Cone(x, 5, 3, 6, 3, height - 3));
    return hasBevel ? scene.Filleted(scene.Chamfered(body, {{1, 5, height}}, 2), {{1, 5, height - 2}}, 1) : body;
  };
  for (const bool hasBevel : {false, true}) {
    ZavBody* body = bar(10, hasBevel);
    // The point picks just the long piece of the top. The bridge and the end piece are not in the
    // list and still have to rise by 0.1, as the sinks keep their size and go up with them.
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 5, 10})}, Up(0.1));
    const ZavBody* wanted = bar(10.1, hasBevel);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 1e-4)) << hasBevel;
  }
}

// Along a free-form wall, and around the round corner of walls that lean alike.
TEST_F(BevelsBesideEditedFaces, FollowAlongFreeForms) {
  // The outline has one curved side through three points and three straight ones, swept along way.
  // A sideways part in way makes the ends lean while the front stays a free form.
  const auto prism = [&](const gp_Pnt& middle, const gp_Vec& way) {
    TColgp_Array1OfPnt places(1, 3);
    places(1) = {0, 0, 0}, places(2) = middle, places(3) = {30, 0, 0};
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(places).Curve()).Edge());
    const gp_Pnt corners[] = {{30, 0, 0}, {30, 20, 0}, {0, 20, 0}, {0, 0, 0}};
    for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), way).Shape());
  };
  for (const auto& [middle, way] :
       {std::pair(gp_Pnt(15, -2, 0), gp_Vec(0, 0, 10)), {gp_Pnt(15, -2, 0), gp_Vec(2, 0, 10)}}) {
    const ZavBody* plain = prism(middle, way);
    // The curved top edge is found above the middle point of the curve, shifted by the sideways
    // part of the sweep. Without that shift the point would miss its middle in the leaning case by
    // 2.
    ZavBody* body = scene.Chamfered(plain, {{middle.X() + way.X(), middle.Y(), 10}}, 0.5);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 12, 10})}, Up(0.1));
    // The plain prism is 10 high and keeps its section, so a rise of 0.1 adds a hundredth of its
    // volume. The bevel only shifts along the sweep and takes away as much as before.
    EXPECT_TRUE(IsSolid(Run(*move), Volume(body) + Volume(plain) / 100, FaceCount(body), 1e-3)) << way.X();
  }
  // The wall between two rims is no bevel, though it lies between slanted strips.
  const ZavBody* plain = prism({15, -2, 0}, {0, 0, 10});
  // Here the curved front has a bevel at its top and another at its foot. The wall between them
  // has to grow by 0.1, while the lower bevel stays at the bottom.
  ZavBody* body = scene.Chamfered(plain, {{15, -1, 10}, {30, 10, 10}, {0, 10, 10}, {15, 20, 10}, {15, -1, 0}}, 0.5);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 12, 10})}, Up(0.1));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(body) + Volume(plain) / 100, FaceCount(body), 1e-3));
}

// Along a bowed wall with a bore that cuts into them, in a solid that leans by the last digits of its file.
TEST_F(BevelsBesideEditedFaces, GoAlongAsOneChainPastABore) {
  gp_Trsf lean;
  // The rotation of 5e-8 shifts points by about 1e-6 at a distance of 30. Faces that were meant to
  // be level or upright are so no longer exactly, which comparisons without a tolerance would
  // notice.
  lean.SetRotation(gp::OY(), 5e-8);
  const auto plate = [&](double height) {
    TColgp_Array1OfPnt places(1, 3);
    places(1) = {0, 0, 0}, places(2) = {15, -2, 0}, places(3) = {30, 0, 0};
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(places).Curve()).Edge());
    const gp_Pnt corners[] = {{30, 0, 0}, {30, 20, 0}, {0, 20, 0}, {0, 0, 0}};
    for (const int i : {0, 1, 2}) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]).Edge());
    const TopoDS_Shape whole =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, height)).Shape();
    const ZavBody* bevelled =
        scene.Chamfered(ZavBodyOf(scene.factory, whole), {{15, -2, height}, {30, 10, height}, {0, 10, height}}, 0.5);
    // The bore lies at z = 9 with radius 0.8, so it reaches up to 9.8, whereas the bevel of the
    // top at 10 starts at 9.5. It therefore takes a bite out of the front bevel.
    const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({10, -5, 9}, gp::DY()), 0.8, 30).Solid();
    const ZavBody* bored = scene.Cut(bevelled, ZavBodyOf(scene.factory, bore));
    // The lean comes last, over the finished shape, so the reference plates are tilted in the same
    // way as the one that is edited.
    return ZavBodyOf(scene.factory, ZavShapeOf(*bored).Moved(lean));
  };
  ZavBody* body = plate(10);
  // The bore stays in place while the top moves. Raised, the bevel starts at 9.6 and is cut less;
  // lowered, it starts at 9.4 and is cut more. Both times the bore still ends at 9.8 and the
  // number of faces remains.
  for (const double by : {0.1, -0.1}) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 12, 10})}, Up(by));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(plate(10 + by)), FaceCount(body), 1e-3)) << by;
  }
}

// Nothing is left of the wall between the bevel at the mouth and the round at the floor.
TEST_F(BevelsBesideEditedFaces, GiveTheWallBackThatTheyHaveSwallowed) {
  const auto sharp = [&](double depth) {
    return scene.Cut(scene.Block(40, 30, 20), scene.Cylinder(14, 15, 3.2, 10, 20 - depth));
  };
  const auto rounded = [&](double depth) {
    return scene.Filleted(sharp(depth), {{14, 18.2, 20 - depth}, {14, 11.8, 20 - depth}}, 1.8);
  };
  // The cone has radius z - 15, so it meets the wall of radius 3.2 at z = 18.2. In a pocket 3.1
  // deep the round of 1.8 starts at 16.9 and would end at 18.7, above that. Bevel and round thus
  // cut each other and no wall is left.
  const auto bevelled = [&](ZavBody* body) { return scene.Cut(body, scene.Cone(14, 15, 2.8, 5, 2.2, 17.8)); };
  ZavBody* body = bevelled(rounded(3.1));
  const auto deepen =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {14, 15, 16.9})}, Up(-2));
  // With the floor at 14.9 the round ends at 16.7, so a wall from there up to the bevel at 18.2
  // has to come back. Its two halves raise the count from 11 to 13.
  EXPECT_TRUE(IsSolid(Run(*deepen), Volume(scene.Cut(rounded(5.1), scene.Cone(14, 15, 3.2, 5, 1.8, 18.2))), 13));
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                                    {FaceAt(body, {14, 19.1, 19.1}), FaceAt(body, {14, 10.9, 19.1})});
  // Without the bevel the round reaches its full height of 18.7 again, and the wall continues from
  // there to the top at 20.
  EXPECT_TRUE(IsSolid(Run(*erase), Volume(rounded(3.1)), 11));
  const auto sharpen = ZavCreateRiloShapeEraseFaceOpe(
      &scene.factory, &scene.topData, body, {FaceAt(body, {14, 17.67, 17.43}), FaceAt(body, {14, 12.33, 17.43})});
  // Taking the round away instead brings back a sharp floor and the wall from it up to the bevel.
  // The count stays at 11, as two wall halves replace the two halves of the round.
  EXPECT_TRUE(IsSolid(Run(*sharpen), Volume(bevelled(sharp(3.1))), 11));
  // From below: the kernel may hold that floor the other way round.
  const auto fromBelow = [&](double depth) {
    const ZavBody* pocket = scene.Cut(scene.Block(40, 30, 20), scene.Cylinder(14, 15, 3.2, 10, depth - 10));
    return scene.Filleted(pocket, {{14, 18.2, depth}, {14, 11.8, depth}}, 1.8);
  };
  // The same numbers, mirrored: the cone narrows from 5 at the underside and meets the wall at z =
  // 1.8, while the round of the pocket at depth 3.1 would reach down to 1.3.
  ZavBody* turned = scene.Cut(fromBelow(3.1), scene.Cone(14, 15, 5, 2.8, 2.2));
  const auto raise = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, turned,
                                                        {FaceAt(turned, {14, 15, 3.1})}, Up(2));
  EXPECT_TRUE(IsSolid(Run(*raise), Volume(scene.Cut(fromBelow(5.1), scene.Cone(14, 15, 5, 3.2, 1.8))), 13));
}

// The rounds of a rim rest on the bevels of upright edges, too. A bore that cuts into them keeps them on the solid:
// built again, they would run around its mouth.
TEST_F(BevelsBesideEditedFaces, CarryTheRoundsOfALeaningRim) {
  const auto part = [&](double height) {
    // The inset of the top grows with the height, 0.5 at 12 and about 0.504 at 12.1, so the walls
    // have the same slope in both solids and a raised top can be compared with a part built at
    // that height.
    const double in = height / 24;
    const gp_Ax2 upright({0, 0, 0}, gp::DX(), gp::DY()), across({30, -1, 9.5}, gp::DY());
    ZavBody* body =
        ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(upright, 40, height, 60, in, in, 40 - in, 60 - in).Solid());
    body = scene.Chamfered(body, {{0, 0, 5}, {60, 0, 5}, {60, 40, 5}, {0, 40, 5}}, 3);
    const std::vector<EdgeAt> rim{{30, 0, height},  {59, 1, height}, {60, 20, height}, {59, 39, height},
                                  {30, 40, height}, {1, 39, height}, {0, 20, height},  {1, 1, height}};
    // The bore is centred at 9.5 with radius 2 and ends at 11.5. The rounds of a rim at 12 begin
    // near 11, so it cuts into the one along the front.
    return scene.Cut(scene.Filleted(body, rim, 1),
                     ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(across, 2, 9).Solid()));
  };
  ZavBody* body = part(12);
  const auto rise =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 20, 12})}, Up(0.1));
  const ZavBody* wanted = part(12.1);
  EXPECT_TRUE(IsSolid(Run(*rise), Volume(wanted), FaceCount(wanted), 0.001));
}

// Where rounds meet roughly, borders that are found anew may cross: the end of a bar goes as one piece.
TEST_F(BevelsBesideEditedFaces, GoWithTheEndOfALeaningBar) {
  const auto part = [&](double length) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(length, 34.9, 14).Solid();
    BRepOffsetAPI_DraftAngle lean(block);
    for (TopExp_Explorer it(block, TopAbs_FACE); it.More(); it.Next())
      if (const TopoDS_Face face = TopoDS::Face(it.Current());
          BRepAdaptor_Surface(face).Plane().Axis().Direction().Z() == 0)
        lean.Add(face, gp::DZ(), 0.5 * M_PI / 180, gp_Pln(gp::XOY()));
    lean.Build();
    ZavBody* body = ZavBodyOf(scene.factory, lean.Shape());
    body = scene.Chamfered(body, {{0, 0, 5}, {length, 0, 5}, {length, 34.9, 5}, {0, 34.9, 5}}, 4.4);
    body = scene.Filleted(body,
                          {{length / 2, 0, 0},
                           {length - 2, 2, 0},
                           {length, 17, 0},
                           {length - 2, 33, 0},
                           {length / 2, 34.9, 0},
                           {2, 33, 0},
                           {0, 17, 0},
                           {2, 2, 0}},
                          1.1);
    // The hole is centred 1 from the side, within the 1.1 that the round takes up along the bottom
    // edge.
    return scene.Drilled(body, {{20, 1, 2}});  // rounds that were built again would run around it
  };
  ZavBody* body = part(41.6);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {41.5, 17, 8})}, By(-0.166, 0));
  const ZavBody* wanted = part(41.6 - 0.166);
  EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 0.001));
}

// All around it goes another way.
TEST_F(BevelsBesideEditedFaces, FollowADiscThatGrows) {
  // The rim is picked at two opposite points because the wall consists of two halves. With the
  // bevel halves, the top and the bottom this makes the six faces expected below.
  const auto disc = [&](double radius) {
    return scene.Chamfered(scene.Cylinder(0, 0, radius, 10), {{0, radius, 10}, {0, -radius, 10}}, 2);
  };
  ZavBody* body = disc(50);
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 50, 4})});
  offset->SetThicknessValue(5);
  EXPECT_TRUE(IsSolid(Run(*offset), Volume(disc(55)), 6));
}

// The cone that was turned around its end is no bevel of edges: it goes along with the end and stays when a side moves
// or the end leans.
TEST_F(BevelsBesideEditedFaces, FollowTheEndOfANut) {
  // Everything outside a cone is cut from a square bar. The cone has radius 7.8 at its foot,
  // beyond the corners at about 7.07, and 4.8 at the end, inside the sides at 5. It therefore
  // crosses the sides in arcs but leaves a full circle on the end.
  const auto nut = [&](double height, double side = 5) {
    ZavBody* around =
        scene.Cut(scene.Block({-20, -20, height - 2}, {20, 20, height + 1}), scene.Cone(0, 0, 7.8, 4.8, 2, height - 2));
    return scene.Cut(scene.Block({-5, -5, 0}, {side, 5, height}), around);
  };
  const auto edited = [&](const ZavMathPoint& face, const ZavMathTransformation& by) {
    ZavBody* body = nut(8);
    return Run(*ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, by));
  };
  EXPECT_NEAR(Volume(edited({0, 0, 8}, Up(0.5))), Volume(nut(8.5)), 1e-3);
  // Only the side goes from 5 to 5.2. The cone stays centred on the axis, so the arc on that side
  // gets lower rather than moving out with it.
  EXPECT_NEAR(Volume(edited({5, 0, 3}, By(0.2, 0))), Volume(nut(8, 5.2)), 1e-3);

  gp_Trsf lean;
  // The axis lies at x = 6, outside the nut, so the whole end goes down: by about 0.05 at x = 5
  // and by 0.55 at x = -5.
  lean.SetRotation(gp_Ax1({6, 0, 8}, gp::DY()), -0.05);  // inwards
  // A large box above the end is turned in the same way and cut from the unedited nut. That gives
  // the wanted shape with the cone where it was, merely trimmed by the leaning plane.
  ZavBody* above = ZavBodyOf(scene.factory, BRepPrimAPI_MakeBox({-20, -20, 8}, {20, 20, 20}).Shape().Moved(lean));
  EXPECT_NEAR(Volume(edited({0, 0, 8}, ZavMathTransformation(ZavMathLine({6, 0, 8}, {0, 1, 0}), -0.05))),
              Volume(scene.Cut(nut(8), above)), 1e-3);
}

// It falls into pieces with three borders each.
TEST_F(BevelsBesideEditedFaces, FollowTheEndOfANutWhoseSidesTheyJustTouch) {
  const auto nut = [&](double height) {
    // The cone ends at radius 5, which is exactly half the width. Its circle touches the four
    // sides at their middles, and that is where the cone parts into one piece per corner.
    ZavBody* around =
        scene.Cut(scene.Block({-20, -20, height - 2}, {20, 20, height + 1}), scene.Cone(0, 0, 8, 5, 2, height - 2));
    return scene.Cut(scene.Block({-5, -5, 0}, {5, 5, height}), around);
  };
  ZavBody* body = nut(8);
  const auto rise =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 0, 8})}, Up(0.5));
  EXPECT_NEAR(Volume(Run(*rise)), Volume(nut(8.5)), 1e-3);
}

// A countersink that just reaches the corners of a hexagon socket falls into pieces, too. They belong to the top: a
// side that moves leaves them where they are.
TEST_F(BevelsBesideEditedFaces, LeaveTheMouthOfASocketInPlace) {
  const double corner = 5 / std::cos(std::numbers::pi / 6);
  const auto socket = [&](double side) {
    // Where the moved side meets its slanted neighbours. Their lines satisfy x / 2 + y * cos 30 =
    // 5, so x = 5 gives y = 2.89, half the corner distance of 5.77, and x = 3 gives 4.04.
    const double end = (5 - side / 2) / std::cos(std::numbers::pi / 6);
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, y] :
         {std::pair(side, end), {0., corner}, {-5., corner / 2}, {-5., -corner / 2}, {0., -corner}, {side, -end}})
      outline.Add(gp_Pnt(x, y, 4));
    outline.Close();
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(outline.Wire());
    ZavBody* room = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(0, 0, 7)).Shape());
    // The countersink reaches the corner distance at the top face, z = 10, so its circle runs just
    // through the corners of the regular socket.
    return scene.Cut(scene.Cut(scene.Block({-12, -12, 0}, {12, 12, 10}), room),
                     scene.Cone(0, 0, corner - 2, corner, 2, 8));
  };
  ZavBody* body = socket(5);
  for (const double by : {-0.3, 0.3}) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {5, 0, 5})}, By(by, 0));
    EXPECT_NEAR(Volume(Run(*move)), Volume(socket(5 + by)), 1e-3) << by;
  }
  // What is left of the countersink around a corner is one piece. Nor is a side a bevel because its neighbour has
  // moved.
  for (const auto& [before, by] : {std::pair(5., -0.02), {4.98, -0.02}, {3., 2.}}) {
    body = socket(before);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {before, 0, 5})}, By(by, 0));
    ZavBody* wanted = socket(before + by);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << before;
  }
}

// The head of its screw takes up most of a thin, narrow bar.
TEST_F(BevelsBesideEditedFaces, KeepTheSizeOfACountersinkThatLeavesLittleOfItsBar) {
  const auto bar = [&](double thickness) {
    ZavBody* drilled = scene.Drilled(scene.Block(40, 9, thickness), {{20, 4.5, 1.75}});
    // The sink is 7.5 wide in a bar of 9, which leaves 0.75 on either side. It is 2 deep, so the
    // straight hole below is 0.8 high at first, 1.8 after the rise and 0.6 after the drop. The
    // cone itself must keep its radii.
    return scene.Cut(drilled, scene.Cone(20, 4.5, 1.75, 3.75, 2, thickness - 2));
  };
  for (const double by : {1., -0.2}) {
    ZavBody* body = bar(2.8);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {1, 1, 2.8})}, Up(by));
    EXPECT_NEAR(Volume(Run(*move)), Volume(bar(2.8 + by)), 1e-3) << by;
  }
}

// Where a groove cuts the cone, its border lies a little beside it.
TEST_F(BevelsBesideEditedFaces, FollowTheEndOfAGroovedNut) {
  const auto nut = [&](double height) {
    ZavBody* around =
        scene.Cut(scene.Block({-20, -20, height - 2}, {20, 20, height + 1}), scene.Cone(0, 0, 7.8, 4.8, 2, height - 2));
    // The groove runs the full height at x = 6 with radius 2, so it cuts in as far as x = 4 and
    // removes part of the cone together with the side.
    return scene.Cut(scene.Cut(scene.Block({-5, -5, 0}, {5, 5, height}), around), scene.Cylinder(6, 3, 2, 20, -1));
  };
  ZavBody* body = nut(8);
  const auto rise =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 0, 8})}, Up(0.5));
  EXPECT_NEAR(Volume(Run(*rise)), Volume(nut(8.5)), 1e-3);
}

// Where a side gets within the cone it parts that; rounds at the other end make no ring of flat bevels of it.
TEST_F(BevelsBesideEditedFaces, OfABoltStayConical) {
  // The end circle has radius 4.8. With the side at 5 it is whole; at 4.5 the side cuts through it
  // and the cone is parted there. The four lower edges are rounded, which surrounds the bottom
  // with strips of its own.
  const auto head = [&](double width) {
    ZavBody* around = scene.Cut(scene.Block({-20, -20, 6}, {20, 20, 9}), scene.Cone(0, 0, 8.26, 4.8, 2, 6));
    ZavBody* sharp = scene.Cut(scene.Block({-5, -5, 0}, {width, 5, 8}), around);
    return scene.Filleted(sharp, {{0, -5, 0}, {0, 5, 0}, {-5, 0, 0}, {width, 0, 0}}, 1);
  };
  ZavBody* body = head(5);
  const auto narrower =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {5, 0, 3})}, By(-0.5, 0));
  narrower->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(narrower->Run(), 0);  // it warns of the piece that is no longer there
  EXPECT_NEAR(Volume(narrower->GetResult()), Volume(head(4.5)), 1e-3);
}

// A side that gets in under the crown leaves that as it is, with its slots.
TEST_F(BevelsBesideEditedFaces, OfACastleNutLeaveItsCrown) {
  ZavBody* around = scene.Cut(scene.Block({-20, -20, 6}, {20, 20, 9}), scene.Cone(0, 0, 7.8, 4.8, 2, 6));
  // The crown of radius 4.4 stands on the end at z = 8 and rises to 12.
  ZavBody* nut = scene.Joined(scene.Cut(scene.Block({-5, -5, 0}, {5, 5, 8}), around), scene.Cylinder(0, 0, 4.4, 4, 8));
  // The bore goes through the whole nut, and a slot 2 wide starts at 8.4, above the foot of the
  // crown, so the crown is split without being parted from the nut.
  ZavBody* slotted =
      scene.Cut(scene.Cut(nut, scene.Cylinder(0, 0, 2.5, 20, -1)), scene.Block({-9, -1, 8.4}, {9, 1, 13}));
  for (ZavBody* body : {nut, slotted}) {
    const auto narrower = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                             {FaceAt(body, {5, 0, 3})}, By(-1.2, 0));
    narrower->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(narrower->Run(), 0);
    // The side ends at 3.8, closer in than the crown's 4.4, which then overhangs it. The block
    // that makes the wanted shape stops at z = 8, so nothing of the crown is taken off.
    EXPECT_NEAR(Volume(narrower->GetResult()), Volume(scene.Cut(body, scene.Block({3.8, -9, -1}, {9, 9, 8}))), 1e-3);
  }
}

// The floor of a pocket that gets out of the plate leaves an opening with straight walls.
TEST_F(BevelsBesideEditedFaces, DoNotGrowAfterAFloorThatLeavesThePlate) {
  // The pocket opens at the underside and its floor looks down from z = 12, with 2 of material
  // above it. The bevels sit in the corners between that floor and the walls.
  ZavBody* pocket = scene.Cut(scene.Block(80, 50, 14), scene.Block({10, 10, -1}, {70, 40, 12}));
  ZavBody* bevelled = scene.Chamfered(pocket, {{40, 10, 12}, {40, 40, 12}, {10, 25, 12}, {70, 25, 12}}, 2);
  const auto through = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, bevelled,
                                                          {FaceAt(bevelled, {40, 25, 12})}, Up(5));
  through->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(through->Run(), 0) << through->GetLastErrorText();
  // The floor would get to 17, above the plate's top at 14, so the pocket becomes an opening. The
  // bevels have to vanish with the floor: 80 by 50 less 60 by 30, times 14, with six outer faces
  // and four straight walls.
  EXPECT_TRUE(IsSolid(through->GetResult(), (80 * 50 - 60 * 30) * 14, 10));
}

// The lower face at z = 0 is moved by 11, past the upper one at 10, so no plate would remain. The
// pin from -12 to 3 is still there, and a solid made of what is left must not pass for a result.
// The operation has to fail.
TEST_F(BevelsBesideEditedFaces, DoNotHideThatAPlateWouldVanishBehindItsFace) {
  ZavBody* round = scene.Filleted(scene.Block(60, 40, 10), {{0, 0, 5}, {0, 40, 5}, {60, 0, 5}, {60, 40, 5}}, 8);
  ZavBody* plate = scene.Joined(round, scene.Cylinder(30, 20, 8, 15, -12));
  ZavBody* bevelled = scene.Chamfered(plate, {{30, 0, 0}}, 1);
  const auto through = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, bevelled,
                                                          {FaceAt(bevelled, {5, 5, 0})}, Up(11));
  through->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(through->Run(), 0);
}

// A pad with leaning sides on a plate: its back is bevelled, then one end all around, then its foot is rounded.
class BevelsAboveARoundFoot : public BevelsBesideEditedFaces {
 protected:
  // The order of the steps counts: the back is bevelled first, so the end has two more edges to
  // bevel, at y = 9.3. The short edges at length - 0.4 along the foot exist only once the end has
  // its bevels, so the round of the foot comes last. With back at 0 the back stays sharp and those
  // two edges are left out.
  ZavBody* Pad(double length, double back, double ends = 0.8) {
    ZavBody* pad = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(length, 10, 16, 0, 2, length, 14).Solid());
    pad = scene.Joined(scene.Block({-9, -6, -9}, {42, 0, 25}), pad);
    std::vector<EdgeAt> end{{length, 5, 1}, {length, 5, 15}, {length, 10, 8}};
    if (back > 0) {
      pad = scene.Chamfered(pad, {{12, 10, 2}, {12, 10, 14}}, back);
      end.insert(end.end(), {{length, 9.3, 2.6}, {length, 9.3, 13.4}});
    }
    return scene.Filleted(
        scene.Chamfered(pad, end, ends),
        {{12, 0, 0}, {12, 0, 16}, {0, 0, 8}, {length, 0, 8}, {length - 0.4, 0, 0.4}, {length - 0.4, 0, 15.6}}, 1.2);
  }
};

TEST_F(BevelsAboveARoundFoot, ReturnBeforeItWhenOthersGo) {
  ZavBody* body = Pad(25, 1.5);
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                                    {FaceAt(body, {12, 9.3, 2.6}), FaceAt(body, {12, 9.3, 13.4})});
  // Besides the two bevels of the back, the two end bevels that ran across their ends disappear.
  // That takes the count from 24 to 20 and lets the other end bevels meet again, above a round
  // foot that stays as it is.
  EXPECT_TRUE(IsSolid(Run(*erase), Volume(Pad(25, 0)), 20, 0.001));
}

// The end goes from 25 to 28. Its bevels and the part of the foot's round that runs around it
// shift along, while the back bevels and the long sides get longer.
TEST_F(BevelsAboveARoundFoot, CarryItAlongWithTheirEnd) {
  ZavBody* body = Pad(25, 1.5);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {25, 5, 8})}, By(3, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(Pad(28, 1.5)), 24, 0.001));
}

// Where it takes more than one way to get there, none may forget what was asked for.
TEST_F(BevelsAboveARoundFoot, AllGetTheirNewWidthOrNone) {
  for (const double back : {1.1, 1.5}) {
    SCOPED_TRACE(back);
    ZavBody* body = scene.Recognised(Pad(25, back, 0.7));
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    ZavListPtrZavCellManifold bevels;
    // The five places lie in the middle of the end bevels, x = 24.65 being half of 0.7 behind the
    // end. A manifold goes into the list once, even if more than one place leads to it.
    for (const ZavMathPoint& place : std::vector<ZavMathPoint>{
             {24.65, 5, 1.4}, {24.65, 5, 14.6}, {24.65, 9.65, 8}, {24.65, 9, 2.9}, {24.65, 9, 13.1}})
      bevels.AppendIfAbsent(body->GetLiveBody()->GetCellManifold(FaceAt(body, place)));
    editor->RetrieveManifoldUpdaters(bevels);
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    for (ZavManifoldParameter* parameter : parameters)
      if (parameter->GetAsValue() && (parameter->GetKey() == ZavManifoldParameter::ChamferFirst ||
                                      parameter->GetKey() == ZavManifoldParameter::ChamferSecond))
        parameter->GetAsValue()->SetValue(0.875);
    editor->SetDRepBehavior(&scene.behavior);
    const int status = editor->Run();
    // With the back at 1.1 the operation may decline, but if it reports success, the result is
    // checked like the other one. With 1.5 it has to succeed.
    if (back < 1.2 && status != 0) continue;  // a refusal is sound, too
    ASSERT_EQ(status, 0) << editor->GetLastErrorText();
    EXPECT_TRUE(IsSolid(editor->GetResult(), Volume(Pad(25, back, 0.875)), 24, 0.001));
  }
}

// A flat top and one that rises cross at the front or beyond its bevels, with a wall between them on either side of
// that place. The front wall goes as the front gets past it.
TEST_F(BevelsBesideEditedFaces, GetPastTheStepWhereTwoTopsCross) {
  const auto top = [&](double front, double height, double slope, double from, double to) {
    // The bevel measures 1 along the top and 1 down the front. On a slope of 0.1 a unit along the
    // top covers only about 0.995 in y, which along accounts for.
    const double corner = height + slope * front, along = 1 / std::hypot(1, slope);
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [y, z] : {std::pair(front, 0.),
                               {30., 0.},
                               {30., height + slope * 30},
                               {front + along, corner + slope * along},
                               {front, corner - 1}})
      outline.Add(gp_Pnt(from, y, z));
    outline.Close();
    const TopoDS_Face end = BRepBuilderAPI_MakeFace(outline.Wire());
    return ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(end, gp_Vec(to - from, 0, 0)).Shape());
  };
  for (const double height : {9.99, 9.8}) {
    SCOPED_TRACE(height);
    // The flat top lies at 10 and the other at height + 0.1 * y, so they cross at y = 0.1 for 9.99
    // and at y = 2 for 9.8. With the front at 3 the sloping one is higher throughout, and the step
    // has one wall fewer.
    const auto made = [&](double front) {
      return scene.Joined(top(front, 10, 0, 0, 20), top(front, height, 0.1, 20, 50));
    };
    ZavBody *body = made(0), *wanted = made(3);
    // Makes sure that the model really has the extra wall in front. Without it the edit would have
    // nothing to get past.
    ASSERT_EQ(FaceCount(body), FaceCount(wanted) + 1);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {10, 0, 4})}, By(0, 3));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 0.001));
  }
}

// Even bevels lean more to one side beside a round wall, and count for as much.
TEST_F(BevelsBesideEditedFaces, FollowAShallowTrough) {
  const auto trough = [&](double radius) {
    ZavBody* pin =
        ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2({10, -1, 11}, gp::DY()), radius, 12).Solid());
    // The axis lies 1 above the top face, so the trough is narrower there than its diameter: half
    // of the mouth is 5.92 for a radius of 6 and 6.12 for 6.2.
    const double mouth = std::sqrt(radius * radius - 1);
    return scene.Chamfered(scene.Cut(scene.Block({1, 0, 0}, {19, 10, 10}), pin),
                           {{10 - mouth, 5, 10}, {10 + mouth, 5, 10}}, 1);
  };
  ZavBody* body = trough(6);
  // The negative offset takes material away and widens the trough from radius 6 to 6.2. Its mouth
  // spreads by about 0.2 on either side, and the bevels have to follow it outwards with their size
  // of 1.
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {10, 5, 5})}, -0.2);
  EXPECT_TRUE(IsSolid(Run(*offset), Volume(trough(6.2)), 10, 0.001));
}

// Uprights that were rounded after the rim was bevelled: a free form leads from each round to the one between the
// bevels. Where it touches them it says little about where its corners are.
TEST_F(BevelsBesideEditedFaces, FollowWithTheRoundsThatAreYounger) {
  const auto block = [&](double length, double height, double radius) {
    ZavBody* rim = scene.Block(length, 30, height);
    // The bevels of 0.7 meet in slanted edges at the corners. Their middles are 0.35 in from both
    // sides and 0.35 below the top, which is where they are picked for rounding.
    const double x = length / 2, z = height - 0.35;
    rim = scene.Chamfered(rim, {{x, 0, height}, {x, 30, height}, {0, 15, height}, {length, 15, height}}, 0.7);
    return scene.Filleted(rim,
                          {{0, 0, 9},
                           {0, 30, 9},
                           {length, 0, 9},
                           {length, 30, 9},
                           {0.35, 0.35, z},
                           {0.35, 29.65, z},
                           {length - 0.35, 0.35, z},
                           {length - 0.35, 29.65, z}},
                          radius);
  };
  // The radii lie on either side of the bevel size of 0.7.
  for (const double radius : {0.4, 1.5}) {
    SCOPED_TRACE(radius);
    ZavBody* body = block(40, 20, radius);
    const auto grows = [&](const ZavMathPoint& side, const ZavMathTransformation& way, const ZavBody* wanted) {
      const auto move =
          ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, side)}, way);
      return IsSolid(Run(*move), Volume(wanted), FaceCount(body), 0.05);
    };
    // Both edits start from the same body. The first makes the bevels at the two sides longer and
    // shifts the corners outwards, the second lowers the rim and shortens the rounded uprights.
    // The number of faces must not change in either.
    EXPECT_TRUE(grows({40, 15, 9}, By(0.5, 0), block(40.5, 20, radius)));
    EXPECT_TRUE(grows({20, 15, 20}, Up(-0.5), block(40, 19.5, radius)));
  }
}
