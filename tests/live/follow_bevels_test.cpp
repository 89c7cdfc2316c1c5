// Bevels beside an edited face stay on the solid, with their widths and as the features that they were.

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

namespace {

class BevelsBesideEditedFaces : public testing::Test {
 protected:
  ZavBody* BevelledAllOver(double x) {
    std::vector<EdgeAt> edges;
    for (double one : {0., 1.})
      for (double other : {0., 1.})
        for (const EdgeAt& edge :
             {EdgeAt{x / 2, 60 * one, 40 * other}, EdgeAt{x * one, 30, 40 * other}, EdgeAt{x * one, 60 * other, 20}})
          edges.push_back(edge);
    return scene.Chamfered(scene.Block(x, 60, 40), edges, 2);
  }
  template <class Operator>
  ZavBody* Run(Operator& op) {
    op.SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op.Run(), 0) << op.GetLastErrorText();
    EXPECT_EQ(op.GetLastWarning(), nullptr) << op.GetLastWarningText();
    return op.GetResult();
  }
  static int CountBevels(const ZavBody* body, double width) {
    ZavListPtrZavDeclarativeManifold features;
    body->GetLiveBody()->GetDeclarativeManifolds(features);
    return static_cast<int>(std::count_if(features.begin(), features.end(), [&](ZavDeclarativeManifold* feature) {
      const ZavBoneChamfer* bevel = feature->GetAsBoneChamfer();
      return bevel && std::abs(bevel->GetDefinition().firstValue - width) < 1e-6;
    }));
  }
  RecognisedScene scene;
};

TEST_F(BevelsBesideEditedFaces, FollowEditAfterEdit) {
  ZavBody* body = BevelledAllOver(100);
  const ZavFace* farBevel = FaceAt(body, {0, 0, 20});
  for (const auto& [length, by] : {std::pair(112., 12.), std::pair(95., -17.)}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {length - by, 30, 20})}, By(by, 0));
    body = Run(*move);
    EXPECT_TRUE(IsSolid(body, Volume(BevelledAllOver(length)), 26));
    EXPECT_EQ(CountBevels(body, 2), 12);
    EXPECT_EQ(FaceAt(body, {0, 0, 20}), farBevel) << "what the edit does not touch stays the same object";
  }
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {95, 30, 20})});
  offset->SetThicknessValue(5);
  body = Run(*offset);
  EXPECT_TRUE(IsSolid(body, Volume(BevelledAllOver(100)), 26));
  EXPECT_EQ(CountBevels(body, 2), 12);
}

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
  const auto clamp = [&](double side) {
    ZavBody* plate = scene.Joined(scene.Block(60, 40, 5), scene.Block({0, 0, 5}, {60, side, 20}));
    return scene.Chamfered(scene.Joined(plate, scene.Block({0, 20, -10}, {60, 40, 0})), {{30, 20, -10}, {30, side, 20}},
                           2);
  };
  ZavBody* body = clamp(20);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 20, 12})}, By(0, 2));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(clamp(22)), FaceCount(body)));
}

// The next part of the wall lies a little farther in: they are whole there, too. A bore is none of their edges.
TEST_F(BevelsBesideEditedFaces, AndRoundsGetPastAGroove) {
  const auto pin = [&](double height, double bore) {
    ZavBody* body = scene.Cylinder(0, 0, 9.5, std::min(height, 15.));
    if (height > 10) body = scene.Joined(scene.Cylinder(0, 0, 10, 5), body);
    if (height > 15) body = scene.Joined(body, scene.Cylinder(0, 0, 10, height - 15, 15));
    return bore > 0 ? scene.Cut(body, scene.Cylinder(0, 0, bore, 40, -1)) : body;
  };
  const auto edge = [](double radius, double height) {
    return std::vector<EdgeAt>{{radius * std::sqrt(0.5), radius * std::sqrt(0.5), height}};
  };
  for (const double bore : {0., 4.}) {
    ZavBody *high = pin(20, bore), *low = pin(12, bore);
    for (const auto& [before, after] :
         {std::pair(scene.Chamfered(high, edge(10, 20), 1), scene.Chamfered(low, edge(9.5, 12), 1)),
          {scene.Filleted(high, edge(10, 20), 1), scene.Filleted(low, edge(9.5, 12), 1)}}) {
      const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, before,
                                                           {FaceAt(before, {6, 1, 20})}, By(0, 0, -8));
      EXPECT_TRUE(IsSolid(Run(*move), Volume(after), FaceCount(after))) << bore;
    }
  }
}

TEST_F(BevelsBesideEditedFaces, FollowASideThatLeansMoreAndMore) {
  const auto lean = [&](ZavBody* body, double degrees) {
    const auto op =
        ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 0, 10})}, 0);
    op->SetNeutral(ZavMathPlane());
    op->SetPullDir(ZavMathDirection(0, 0, 1));
    op->SetAngle(degrees * ZavDegreeToRadian);
    return Run(*op);
  };
  const double depth = 40 * std::tan(3 * ZavDegreeToRadian);
  ZavBody* block = scene.Block(100, 60, 40);
  const ZavBody* leaning = scene.Chamfered(lean(block, 3), {{0, depth / 2, 20}}, 5);
  ZavBody* bevelled = scene.Chamfered(block, {{0, 0, 20}}, 5);
  EXPECT_TRUE(IsSolid(lean(bevelled, 3), Volume(leaning), 7));
  EXPECT_TRUE(IsSolid(lean(lean(bevelled, 1), 3), Volume(leaning), 7));
}

// Other systems store them as free forms that bow by some last digits, and that would fold back further on.
TEST_F(BevelsBesideEditedFaces, FollowThoughTheyAreHardlyFlat) {
  const auto at = [](int end, double y, double z) { return gp_Pnt(end ? 30 - z / 10 : z / 10, y, z); };
  const gp_Pnt bottom[] = {at(0, 0, 0), at(1, 0, 0), at(1, 20, 0), at(0, 20, 0)},
               back[] = {at(0, 20, 10), at(1, 20, 10)}, low[] = {at(0, 0, 8), at(1, 0, 8)},
               high[] = {at(0, 2, 10), at(1, 2, 10)};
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
  TColgp_Array2OfPnt poles(1, 3, 1, 2);
  for (const int i : {0, 1, 2})
    for (const int side : {0, 1}) {
      const gp_Pnt* ends = side ? low : high;
      poles(i + 1, side + 1) = (ends[0].XYZ() * (2 - i) + ends[1].XYZ() * i) / 2 + gp_XYZ(0, -1e-4, 1e-4) * (i == 1);
    }
  TColStd_Array1OfReal across(1, 2), along(1, 2);
  across(1) = 0, across(2) = 1, along(1) = 100, along(2) = 101;
  TColStd_Array1OfInteger three(1, 2), two(1, 2);
  three.Init(3), two.Init(2);
  skin.Add(BRepBuilderAPI_MakeFace(new Geom_BSplineSurface(poles, across, along, three, two, 2, 1), 1e-7).Face());
  skin.Perform();
  const TopExp_Explorer shell(skin.SewedShape(), TopAbs_SHELL);
  TopoDS_Solid solid = BRepBuilderAPI_MakeSolid(TopoDS::Shell(shell.Current())).Solid();
  BRepLib::OrientClosedSolid(solid);
  ZavBody* body = ZavBodyOf(scene.factory, solid);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 10, 10})}, Up(0.1));
  const double layer = 20 * 0.1 * (28 - 0.01), bevel = 2 * 2 / 2. * 0.02;  // of the top; the bevel gets shorter
  EXPECT_TRUE(IsSolid(Run(*move), Volume(body) + layer + bevel, 7, 1e-3));
}

// Steep bevels and the free forms at their corners are one chain. Its other pieces stand square to a side: it slides
// along those.
TEST_F(BevelsBesideEditedFaces, GoWithTheSideOfALoftedPlug) {
  const auto solid = [&](double end) {
    const auto layer = [&](double in, double low, double high, double round) {
      const double far = end - in, back = 16 - in * 0.8, z = (low + high) / 2;
      return scene.Filleted(scene.Block({in, in * 0.8, low}, {far, back, high}),
                            {{in, in * 0.8, z}, {in, back, z}, {far, in * 0.8, z}, {far, back, z}}, round);
    };
    const ZavBody* block = layer(0, 0, 22, 3);
    BRepOffsetAPI_ThruSections rim(true, true);
    for (const ZavFace* section : {FaceAt(block, {10, 8, 22}), FaceAt(layer(3, 29, 30, 2.5), {10, 8, 30})})
      rim.AddWire(BRepTools::OuterWire(TopoDS::Face(ZavShapeOf(*section))));
    return scene.Joined(block, ZavBodyOf(scene.factory, rim.Shape()));
  };
  ZavBody* plug = solid(20);
  for (const double end : {0., 20.}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plug,
                                                         {FaceAt(plug, {end, 8, 9})}, By(end / 10 - 1, 0));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(solid(21)), 18));
  }
}

// What stands on a bevel or is cut into it may take up most of its border. It still belongs to the top and the wall,
// and goes on where it gets past a floor.
TEST_F(BevelsBesideEditedFaces, ArePartedByRibsAndGrooves) {
  const struct {
    const char* what;
    bool cuts;
    ZavMathPoint low, high;
    double side, height;  // afterwards; 0 and 15 before
  } rows[] = {{"a wide rib within its height", false, {5, -6, 3}, {45, 10, 14}, 2, 15},
              {"a wide groove within its height", true, {10, -1, 13.5}, {61, 12, 16}, 0, 15.2},
              {"a groove that leaves little of the top", true, {14, -1, 13.3}, {61, 41, 16}, 0, 15.9},
              {"a groove whose floor it gets past", true, {20, -1, 11.5}, {30, 30, 16}, 0, 14},
              {"a slot that it swallows in part", true, {20, 1, 14}, {30, 2.5, 16}, 1, 15}};
  for (const auto& row : rows) {
    const auto solid = [&](double side, double height) {
      ZavBody* block = scene.Chamfered(scene.Block({0, side, 0}, {60, 40, height}), {{30, side, height}}, 3);
      ZavBody* other = scene.Block(row.low, row.high);
      return row.cuts ? scene.Cut(block, other) : scene.Joined(block, other);
    };
    ZavBody* body = solid(0, 15);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, body,
        {FaceAt(body, row.side == 0 ? ZavMathPoint(5, 35, 15) : ZavMathPoint(58, 0, 5))},
        By(0, row.side, row.height - 15));
    const ZavBody* wanted = solid(row.side, row.height);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << row.what;
  }
}

// Below them the plate has a wall, a sharp edge, and then less than the whole bevel.
TEST_F(BevelsBesideEditedFaces, StayOnAPlateThatGetsAsThinAsTheyAreHigh) {
  for (const double thickness : {5.5, 5., 4.5}) {
    ZavBody* body = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}, {50, 60, 40}}, 5);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {50, 30, 40})}, Up(thickness - 40));
    move->SetDRepBehavior(&scene.behavior);
    const double cut = std::min(thickness, 5.);
    const double bevel = cut * (5 - cut / 2);
    EXPECT_TRUE(IsSolid(Run(*move), 100 * (60 * thickness - 2 * bevel), thickness > 5 ? 8 : 6)) << thickness;
    EXPECT_EQ(move->GetLastWarningText(), "");
  }
}

// Nothing is left of the walls between both sides of the plate then, nor of the rounds at its corners.
TEST_F(BevelsBesideEditedFaces, MeetWhereAPlateGetsTooThin) {
  for (const double round : {0., 2.}) {
    ZavBody* plate = scene.Block(30, 20, 1);
    if (round > 0) plate = scene.Filleted(plate, {{0, 0, 0.5}, {30, 0, 0.5}, {0, 20, 0.5}, {30, 20, 0.5}}, round);
    std::vector<EdgeAt> edges;
    for (const double z : {0, 1}) edges.insert(edges.end(), {{15, 0, z}, {15, 20, z}, {0, 10, z}, {30, 10, z}});
    if (round > 0) edges = {{15, 0, 0}, {15, 0, 1}};
    ZavBody* body = scene.Chamfered(plate, edges, 0.4);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {15, 10, 1})}, Up(-0.25));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    const auto sectionAt = [&](double z) {
      const double in = 0.4 - z, corner = round > 0 ? round - in : 0;
      return (30 - 2 * in) * (20 - 2 * in) - (4 - std::numbers::pi) * corner * corner;
    };
    const double half = 0.375 / 6 * (sectionAt(0) + 4 * sectionAt(0.1875) + sectionAt(0.375));
    EXPECT_TRUE(IsSolid(move->GetResult(), 2 * half, round > 0 ? 18 : 10, 1e-4)) << round;
  }
}

// A bridge between two sinks that reach beyond the sides, and the corners behind them. They also stay with the face
// while the round below another bevel finds its place.
TEST_F(BevelsBesideEditedFaces, TakeCrumbsOfTheFaceAlong) {
  const auto bar = [&](double height, bool hasBevel) {
    const gp_Ax2 frame({100, 0, 0}, gp::DY(), -gp::DX());
    const double lean = hasBevel ? 0.1 : 0;  // of the end with the bevel
    ZavBody* body =
        ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(frame, 100, height, 10, 100 - lean * height).Solid());
    body = scene.Drilled(body, {{80, 5, 3}, {93, 5, 3}});
    for (const double x : {80, 93}) body = scene.Cut(body, scene.Cone(x, 5, 3, 6, 3, height - 3));
    return hasBevel ? scene.Filleted(scene.Chamfered(body, {{1, 5, height}}, 2), {{1, 5, height - 2}}, 1) : body;
  };
  for (const bool hasBevel : {false, true}) {
    ZavBody* body = bar(10, hasBevel);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 5, 10})}, Up(0.1));
    const ZavBody* wanted = bar(10.1, hasBevel);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 1e-4)) << hasBevel;
  }
}

// Along a free-form wall, and around the round corner of walls that lean alike.
TEST_F(BevelsBesideEditedFaces, FollowAlongFreeForms) {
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
    ZavBody* body = scene.Chamfered(plain, {{middle.X() + way.X(), middle.Y(), 10}}, 0.5);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 12, 10})}, Up(0.1));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(body) + Volume(plain) / 100, FaceCount(body), 1e-3)) << way.X();
  }
  // The wall between two rims is no bevel, though it lies between slanted strips.
  const ZavBody* plain = prism({15, -2, 0}, {0, 0, 10});
  ZavBody* body = scene.Chamfered(plain, {{15, -1, 10}, {30, 10, 10}, {0, 10, 10}, {15, 20, 10}, {15, -1, 0}}, 0.5);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 12, 10})}, Up(0.1));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(body) + Volume(plain) / 100, FaceCount(body), 1e-3));
}

// Along a bowed wall with a bore that cuts into them, in a solid that leans by the last digits of its file.
TEST_F(BevelsBesideEditedFaces, GoAlongAsOneChainPastABore) {
  gp_Trsf lean;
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
    const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({10, -5, 9}, gp::DY()), 0.8, 30).Solid();
    const ZavBody* bored = scene.Cut(bevelled, ZavBodyOf(scene.factory, bore));
    return ZavBodyOf(scene.factory, ZavShapeOf(*bored).Moved(lean));
  };
  ZavBody* body = plate(10);
  for (const double by : {0.1, -0.1}) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {15, 12, 10})}, Up(by));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(plate(10 + by)), FaceCount(body), 1e-3)) << by;
  }
}

// A block stands on the straight piece of a chain and hides its upper border: there nobody tells it for a bevel.
TEST_F(BevelsBesideEditedFaces, GoOnBelowABlockOnTheirChain) {
  const auto make = [&](double y) {
    ZavBody* rounded = scene.Filleted(scene.Block({0, y, 0}, {100, 60, 40}), {{100, y, 20}}, 10);
    return scene.Joined(scene.Chamfered(rounded, {{50, y, 40}}, 3), scene.Block({0, 1.5, 35}, {92, 30, 60}));
  };
  for (const double by : {0.3, -0.3}) {
    ZavBody* body = make(0);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {30, 0, 20})}, By(0, by));
    const ZavBody* wanted = make(by);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << by;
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
  const auto bevelled = [&](ZavBody* body) { return scene.Cut(body, scene.Cone(14, 15, 2.8, 5, 2.2, 17.8)); };
  ZavBody* body = bevelled(rounded(3.1));
  const auto deepen =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {14, 15, 16.9})}, Up(-2));
  EXPECT_TRUE(IsSolid(Run(*deepen), Volume(scene.Cut(rounded(5.1), scene.Cone(14, 15, 3.2, 5, 1.8, 18.2))), 13));
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body,
                                                    {FaceAt(body, {14, 19.1, 19.1}), FaceAt(body, {14, 10.9, 19.1})});
  EXPECT_TRUE(IsSolid(Run(*erase), Volume(rounded(3.1)), 11));
  const auto sharpen = ZavCreateRiloShapeEraseFaceOpe(
      &scene.factory, &scene.topData, body, {FaceAt(body, {14, 17.67, 17.43}), FaceAt(body, {14, 12.33, 17.43})});
  EXPECT_TRUE(IsSolid(Run(*sharpen), Volume(bevelled(sharp(3.1))), 11));
  // From below: the kernel may hold that floor the other way round.
  const auto fromBelow = [&](double depth) {
    const ZavBody* pocket = scene.Cut(scene.Block(40, 30, 20), scene.Cylinder(14, 15, 3.2, 10, depth - 10));
    return scene.Filleted(pocket, {{14, 18.2, depth}, {14, 11.8, depth}}, 1.8);
  };
  ZavBody* turned = scene.Cut(fromBelow(3.1), scene.Cone(14, 15, 5, 2.8, 2.2));
  const auto raise = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, turned,
                                                        {FaceAt(turned, {14, 15, 3.1})}, Up(2));
  EXPECT_TRUE(IsSolid(Run(*raise), Volume(scene.Cut(fromBelow(5.1), scene.Cone(14, 15, 5, 3.2, 1.8))), 13));
}

// A ledge, slot or pocket that is less deep than the bevel leaves one face of it, with a border in steps.
TEST_F(BevelsBesideEditedFaces, FollowWhereSomethingShallowIsCutIntoThem) {
  struct Cut {
    ZavMathPoint from, to;
  };
  const auto plate = [&](double length, const Cut& cut) {
    return scene.Cut(scene.Chamfered(scene.Block(length, 60, 40), {{length, 30, 40}}, 4),
                     scene.Block(cut.from, cut.to));
  };
  const Cut ledge{{-1, -1, 38}, {200, 25, 41}}, slot{{-1, 20, 38}, {200, 30, 41}}, pocket{{80, 20, 38}, {200, 30, 41}};
  for (const Cut& cut : {ledge, slot, pocket}) {
    ZavBody* body = plate(100, cut);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {100, 40, 9})}, By(3, 0));
    const ZavBody* wanted = plate(103, cut);
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
  }
  // It would get wider where one half of the top rises, whichever that is.
  ZavBody* pin = scene.Joined(scene.Cylinder(0, 0, 15, 36), scene.Cone(0, 0, 15, 11, 4, 36));
  for (const auto& [body, half] :
       {std::pair(plate(100, slot), ZavMathPoint{50, 45, 40}),
        std::pair(scene.Cut(pin, scene.Block({-99, -3, 38}, {99, 3, 41})), ZavMathPoint{0, -8, 40})}) {
    const auto rise =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, half)}, Up(1));
    rise->SetDRepBehavior(&scene.behavior);
    EXPECT_NE(rise->Run(), 0);
  }
}

// The rounds of a rim rest on the bevels of upright edges, too. A bore that cuts into them keeps them on the solid:
// built again, they would run around its mouth.
TEST_F(BevelsBesideEditedFaces, CarryTheRoundsOfALeaningRim) {
  const auto part = [&](double height) {
    const double in = height / 24;
    const gp_Ax2 upright({0, 0, 0}, gp::DX(), gp::DY()), across({30, -1, 9.5}, gp::DY());
    ZavBody* body =
        ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(upright, 40, height, 60, in, in, 40 - in, 60 - in).Solid());
    body = scene.Chamfered(body, {{0, 0, 5}, {60, 0, 5}, {60, 40, 5}, {0, 40, 5}}, 3);
    const std::vector<EdgeAt> rim{{30, 0, height},  {59, 1, height}, {60, 20, height}, {59, 39, height},
                                  {30, 40, height}, {1, 39, height}, {0, 20, height},  {1, 1, height}};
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
    return scene.Drilled(body, {{20, 1, 2}});  // rounds that were built again would run around it
  };
  ZavBody* body = part(41.6);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {41.5, 17, 8})}, By(-0.166, 0));
  const ZavBody* wanted = part(41.6 - 0.166);
  EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 0.001));
}

// It runs down the round at its end, and further: where the floor rises, its round meets that one.
TEST_F(BevelsBesideEditedFaces, RunAroundASlotWhoseFloorRises) {
  const auto slotted = [&](double floor) {
    ZavBody* body = scene.Cut(scene.Block(60, 40, 26), scene.Block({0, 8, floor}, {60, 30, 26}));
    body = scene.Filleted(body, {{30, 8, floor}, {30, 30, floor}}, 2);
    body = scene.Filleted(body, {{60, 4, 26}, {60, 35, 26}}, 3.2);
    return scene.Chamfered(body, {{30, 8, 26}, {30, 30, 26}}, 1.2);
  };
  ZavBody* body = slotted(18);
  const auto rise =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 19, 18})}, Up(3));
  EXPECT_NEAR(Volume(Run(*rise)), Volume(slotted(21)), 1e-3);
}

// All around it goes another way.
TEST_F(BevelsBesideEditedFaces, FollowADiscThatGrows) {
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
  EXPECT_NEAR(Volume(edited({5, 0, 3}, By(0.2, 0))), Volume(nut(8, 5.2)), 1e-3);

  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({6, 0, 8}, gp::DY()), -0.05);  // inwards
  ZavBody* above = ZavBodyOf(scene.factory, BRepPrimAPI_MakeBox({-20, -20, 8}, {20, 20, 20}).Shape().Moved(lean));
  EXPECT_NEAR(Volume(edited({0, 0, 8}, ZavMathTransformation(ZavMathLine({6, 0, 8}, {0, 1, 0}), -0.05))),
              Volume(scene.Cut(nut(8), above)), 1e-3);
}

// It falls into pieces with three borders each.
TEST_F(BevelsBesideEditedFaces, FollowTheEndOfANutWhoseSidesTheyJustTouch) {
  const auto nut = [&](double height) {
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
    const double end = (5 - side / 2) / std::cos(std::numbers::pi / 6);
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, y] :
         {std::pair(side, end), {0., corner}, {-5., corner / 2}, {-5., -corner / 2}, {0., -corner}, {side, -end}})
      outline.Add(gp_Pnt(x, y, 4));
    outline.Close();
    const TopoDS_Face floor = BRepBuilderAPI_MakeFace(outline.Wire());
    ZavBody* room = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(floor, gp_Vec(0, 0, 7)).Shape());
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

// Where a groove cuts the cone, its border lies a little beside it.
TEST_F(BevelsBesideEditedFaces, FollowTheEndOfAGroovedNut) {
  const auto nut = [&](double height) {
    ZavBody* around =
        scene.Cut(scene.Block({-20, -20, height - 2}, {20, 20, height + 1}), scene.Cone(0, 0, 7.8, 4.8, 2, height - 2));
    return scene.Cut(scene.Cut(scene.Block({-5, -5, 0}, {5, 5, height}), around), scene.Cylinder(6, 3, 2, 20, -1));
  };
  ZavBody* body = nut(8);
  const auto rise =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {0, 0, 8})}, Up(0.5));
  EXPECT_NEAR(Volume(Run(*rise)), Volume(nut(8.5)), 1e-3);
}

// Where a side gets within the cone it parts that; rounds at the other end make no ring of flat bevels of it.
TEST_F(BevelsBesideEditedFaces, OfABoltStayConical) {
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
  ZavBody* nut = scene.Joined(scene.Cut(scene.Block({-5, -5, 0}, {5, 5, 8}), around), scene.Cylinder(0, 0, 4.4, 4, 8));
  ZavBody* slotted =
      scene.Cut(scene.Cut(nut, scene.Cylinder(0, 0, 2.5, 20, -1)), scene.Block({-9, -1, 8.4}, {9, 1, 13}));
  for (ZavBody* body : {nut, slotted}) {
    const auto narrower = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                             {FaceAt(body, {5, 0, 3})}, By(-1.2, 0));
    narrower->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(narrower->Run(), 0);
    EXPECT_NEAR(Volume(narrower->GetResult()), Volume(scene.Cut(body, scene.Block({3.8, -9, -1}, {9, 9, 8}))), 1e-3);
  }
}

// Without the slot there is no mouth to be bevelled, however far its wall gets into the other one.
TEST_F(BevelsBesideEditedFaces, GoWithTheSlotThatAWallCloses) {
  const std::vector<EdgeAt> outside{{10, 0, 20}, {10, 40, 20}, {42, 0, 20}, {42, 40, 20}};
  std::vector<EdgeAt> all = outside;
  all.insert(all.end(), {{20, 20, 20}, {24, 20, 20}});
  ZavBody* plain = scene.Chamfered(scene.Block(60, 40, 20), outside, 1);
  ZavBody* slotted =
      scene.Chamfered(scene.Cut(scene.Block(60, 40, 20), scene.Block({20, -1, 10}, {24, 41, 21})), all, 1);
  for (const double by : {4., 5.}) {
    const auto close = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, slotted,
                                                          {FaceAt(slotted, {20, 20, 15})}, By(by, 0));
    close->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(close->Run(), 0) << close->GetLastErrorText();
    EXPECT_TRUE(IsSolid(close->GetResult(), Volume(plain), FaceCount(plain)));
  }
}

// The floor of a pocket that gets out of the plate leaves an opening with straight walls.
TEST_F(BevelsBesideEditedFaces, DoNotGrowAfterAFloorThatLeavesThePlate) {
  ZavBody* pocket = scene.Cut(scene.Block(80, 50, 14), scene.Block({10, 10, -1}, {70, 40, 12}));
  ZavBody* bevelled = scene.Chamfered(pocket, {{40, 10, 12}, {40, 40, 12}, {10, 25, 12}, {70, 25, 12}}, 2);
  const auto through = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, bevelled,
                                                          {FaceAt(bevelled, {40, 25, 12})}, Up(5));
  through->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(through->Run(), 0) << through->GetLastErrorText();
  EXPECT_TRUE(IsSolid(through->GetResult(), (80 * 50 - 60 * 30) * 14, 10));
}

TEST_F(BevelsBesideEditedFaces, DoNotHideThatAPlateWouldVanishBehindItsFace) {
  ZavBody* round = scene.Filleted(scene.Block(60, 40, 10), {{0, 0, 5}, {0, 40, 5}, {60, 0, 5}, {60, 40, 5}}, 8);
  ZavBody* plate = scene.Joined(round, scene.Cylinder(30, 20, 8, 15, -12));
  ZavBody* bevelled = scene.Chamfered(plate, {{30, 0, 0}}, 1);
  const auto through = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, bevelled,
                                                          {FaceAt(bevelled, {5, 5, 0})}, Up(11));
  through->SetDRepBehavior(&scene.behavior);
  EXPECT_NE(through->Run(), 0);
}

// The bore runs up through the bevel at the foot of a wall and just misses the wall. Once that runs over it, it goes on
// as a groove.
TEST_F(BevelsBesideEditedFaces, LeaveABoreOpenThatTheirWallRunsOver) {
  const auto angle = [&](double wall) {
    ZavBody* sharp = scene.Joined(scene.Block(40, 40, 4), scene.Block(40, wall, 30));
    return scene.Drilled(scene.Chamfered(sharp, {{20, wall, 4}}, 1), {{20, 11.25, 1.2}});
  };
  ZavBody* body = angle(10);
  for (const auto& [way, faces] : {std::pair(0.04, 11), std::pair(0.1, 13)}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {20, 10, 20})}, By(0, way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(angle(10 + way)), faces));
    const auto offset =
        ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 10, 20})}, way);
    EXPECT_TRUE(IsSolid(Run(*offset), Volume(angle(10 + way)), faces));
  }
}

// The block stays as it is, level or not.
TEST_F(BevelsBesideEditedFaces, GoWithTheBossThatSinksIntoItsBlock) {
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({0, 0, 20}, gp::DY()), 0.1);
  ZavBody* above = ZavBodyOf(scene.factory, BRepPrimAPI_MakeBox({-9, -9, 20}, {99, 99, 60}).Shape().Moved(lean));
  ZavBody* level = scene.Block(60, 40, 20);
  for (ZavBody* block : {level, scene.Cut(level, above)}) {
    ZavBody* boss = scene.Joined(block, scene.Block({20, 10, 10}, {28, 30, 30}));
    boss = scene.Chamfered(boss, {{24, 10, 30}, {24, 30, 30}, {20, 20, 30}, {28, 20, 30}}, 1);
    const auto sink =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, boss, {FaceAt(boss, {24, 20, 30})}, Up(-17));
    sink->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(sink->Run(), 0) << sink->GetLastErrorText();
    EXPECT_TRUE(IsSolid(sink->GetResult(), Volume(scene.Cut(block, scene.Block({20, 10, 13}, {28, 30, 30}))), 11));
  }
}

// The side of a pocket gets past the edge between the top and its bevel.
TEST_F(BevelsBesideEditedFaces, AreCutByAPocketThatGetsWider) {
  ZavBody* block = scene.Chamfered(scene.Block(40, 40, 20), {{40, 20, 20}}, 3);
  const auto pocketed = [&](double end) { return scene.Cut(block, scene.Block({15, 15, 10}, {end, 25, 30})); };
  ZavBody* narrow = pocketed(30);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, narrow,
                                                       {FaceAt(narrow, {30, 20, 15})}, By(8.5, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(pocketed(38.5)), 12, 0.001));
}

// A slot in a bevel was filled as soon as the bevel got past its front wall.
TEST_F(BevelsBesideEditedFaces, LeaveTheSlotsThatTheyComePast) {
  const auto slotted = [&](double side) {
    ZavBody* block = scene.Chamfered(scene.Block({0, side, 0}, {60, 37, 20}), {EdgeAt{30, side, 20}}, 6);
    return scene.Cut(block, scene.Block({20, 2, 15}, {32, 5, 24}));
  };
  for (const double way : {1.2, 2., 2.8}) {
    SCOPED_TRACE(way);
    ZavBody* body = slotted(0);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {10, 0, 4})}, By(0, way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(slotted(way)), 11, 0.001));
  }
}

// What stands in a bevel went with it, without a word. A refusal is sound.
TEST_F(BevelsBesideEditedFaces, TakeNoPostsAlong) {
  const auto withPost = [&](double top) {
    ZavBody* block = scene.Chamfered(scene.Block(60, 37, top), {EdgeAt{30, 0, top}}, 5);
    return scene.Joined(block, scene.Block({20, 0.5, 1}, {25, 5.5, 18.5}));
  };
  ZavBody* body = withPost(20);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {10, 20, 20})}, By(0, 0, -2));
  move->SetDRepBehavior(&scene.behavior);
  if (move->Run() == 0) {
    EXPECT_NEAR(Volume(move->GetResult()), Volume(withPost(18)), 0.001);
  }
}

// A pad with leaning sides on a plate: its back is bevelled, then one end all around, then its foot is rounded.
class BevelsAboveARoundFoot : public BevelsBesideEditedFaces {
 protected:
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
  EXPECT_TRUE(IsSolid(Run(*erase), Volume(Pad(25, 0)), 20, 0.001));
}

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
    if (back < 1.2 && status != 0) continue;  // a refusal is sound, too
    ASSERT_EQ(status, 0) << editor->GetLastErrorText();
    EXPECT_TRUE(IsSolid(editor->GetResult(), Volume(Pad(25, back, 0.875)), 24, 0.001));
  }
}

// Nothing tells how far a gusset went on inside of the block: it stays as it is, and a warning tells of the step there.
TEST_F(BevelsBesideEditedFaces, TellOfAGussetThatStandsOutBehindThem) {
  BRepBuilderAPI_MakePolygon outline;
  for (const auto& [y, z] : {std::pair(0., 0.), {0., 7.}, {-3., 0.}}) outline.Add(gp_Pnt(20, y, z));
  outline.Close();
  const ZavBody* gusset = ZavBodyOf(
      scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(3, 0, 0)).Shape());
  ZavBody* body = scene.Joined(scene.Chamfered(scene.Block(40, 30, 10), {{20, 0, 10}}, 1.5), gusset);
  for (const auto& [by, stands] : {std::pair(-1., false), {-2., true}}) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 15, 10})}, Up(by));
    move->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
    EXPECT_TRUE(IsSolid(move->GetResult(), Volume(body) + by * 40 * 30, FaceCount(body) + 2 * stands)) << by;
    EXPECT_EQ(move->GetLastWarning() != nullptr, stands) << by << " " << move->GetLastWarningText();
  }
}

// A pocket begins within the bevel of a rim and ends behind it. As the bevel passes its front, the top goes on there:
// the bevel gets no higher than that.
TEST_F(BevelsBesideEditedFaces, EndAtTheTopBeforeAPocket) {
  const auto solid = [&](double front) {
    const ZavBody* block = scene.Block({0, front, 0}, {60, 37, 20});
    const ZavBody* rounded = scene.Filleted(block, {{0, front, 10}, {60, front, 10}, {0, 37, 10}, {60, 37, 10}}, 4);
    const ZavBody* bevelled = scene.Chamfered(rounded, {{30, front, 20}}, 3);
    return scene.Cut(bevelled, scene.Block({20, 1.4, 15}, {28, 3.5, 21}));
  };
  const ZavBody* expected = solid(-4);
  ZavBody* body = solid(0);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {10, 0, 4})},
                                                       ZavMathTransformation(ZavMathVector(0, -4, 0)));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected)));
}

// The foot of a stud passes the sides of its plate, where nothing is below it; then the stud itself does.
TEST_F(BevelsBesideEditedFaces, EndAtTheSidesOfTheirPlate) {
  ZavBody* plate = scene.Joined(scene.Block(100, 80, 30), scene.Cylinder(50, 40, 10, 18, 20));
  ZavBody* body = scene.Chamfered(plate, {{50, 50, 30}, {50, 30, 30}}, 2);
  for (const auto& [radius, volume] : {std::pair(38.5, 277743.497), {41., 282677.973}, {45., 291283.844}}) {
    const auto grow = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {60, 40, 35})}, radius - 10);
    ZavBody* result = Run(*grow);
    ASSERT_TRUE(result) << radius;
    EXPECT_NEAR(Volume(result), volume, 0.01);
  }
  for (const auto& [way, volume] : {std::pair(29., 155644.758), {32., 146616.537}}) {  // the side gets below it
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {5, 0, 15})},
                                           ZavMathTransformation(ZavMathVector(0, way, 0)));
    ZavBody* result = Run(*move);
    ASSERT_TRUE(result) << way;
    EXPECT_NEAR(Volume(result), volume, 0.01);
  }
}

// One with a round foot that cannot be built again there is still all there.
TEST_F(BevelsBesideEditedFaces, LetAStudHangOverTheSideOfItsPlate) {
  ZavBody* plate = scene.Joined(scene.Block(100, 80, 20), scene.Cylinder(50, 40, 12.4, 13.7, 10));
  ZavBody* body = scene.Filleted(plate, {{50, 52.4, 20}, {50, 27.6, 20}}, 2.4);
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                       {FaceAt(body, {62.4, 40, 23}), FaceAt(body, {50, 40, 23.7})},
                                                       ZavMathTransformation(ZavMathVector(-25.1, -29.3, 0)));
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0);
  EXPECT_GT(Volume(move->GetResult()), Volume(plate) - 0.01);
}

// A bore beside a wall cuts the bevel at its foot: when the wall gets there, the bore goes on up along it.
TEST_F(BevelsBesideEditedFaces, LetBoresAtTheFootGoOn) {
  const auto make = [&](double wall) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [y, z] :
         {std::pair(0., 0.), {40., 0.}, {40., 4.}, {wall + 1, 4.}, {wall, 5.}, {wall, 30.}, {0., 30.}})
      outline.Add(gp_Pnt(0, y, z));
    outline.Close();
    const TopoDS_Shape angle =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(40, 0, 0)).Shape();
    return scene.Drilled(ZavBodyOf(scene.factory, angle), {{20, 11.2, 1.19}});
  };
  ZavBody* body = make(10);
  for (const double by : {0.07, 0.3}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                                         {FaceAt(body, {20, 10, 15})}, By(0, by));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(make(10 + by)), 13)) << by;
  }
}

// One rim around the top, and a pocket that begins in it: it gets past the pocket's back as the side moves in.
TEST_F(BevelsBesideEditedFaces, GetPastAPocketAsPartOfARim) {
  const auto make = [&](double front) {
    const ZavBody* block = scene.Block({0, front, 0}, {60, 40, 8});
    block = scene.Filleted(block, {{0, front, 4}, {60, front, 4}, {0, 40, 4}, {60, 40, 4}}, 4);
    block = scene.Chamfered(block, {{30, front, 8}, {30, 40, 8}, {0, 20, 8}, {60, 20, 8}}, 2);
    return scene.Cut(block, scene.Block({40, -1, 6}, {44, 3.3, 9}));
  };
  ZavBody* body = make(0);
  const ZavBody* expected = make(1.86);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 0, 3})}, By(0, 1.86));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(expected), FaceCount(expected)));
}

// At the corner a slot leaves a tip of one that touches a piece of the front alone, and not the top.
TEST_F(BevelsBesideEditedFaces, TakeTheirTipBehindASlotAlong) {
  const auto solid = [&](double height) {
    const ZavBody* block = scene.Chamfered(scene.Block(40, 30, height), {{20, 0, height}, {0, 15, height}}, 2.5);
    return scene.Cut(block, scene.Block({2, -1, -1}, {5, 4, 20}));
  };
  for (const double way : {-0.4, 0.6}) {
    ZavBody *body = solid(10), *wanted = solid(10 + way);
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 15, 10})}, Up(way));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted))) << way;
  }
}

// Posts and what is cut into bevels and rounds meet other faces once these have passed their ends.
TEST_F(BevelsBesideEditedFaces, PassTheEndsOfWhatStandsOnThem) {
  struct Row {
    const char* name;
    bool isRound, adds;
    ZavBody* form;
    double side, top;  // how far they go
  };
  const Row rows[] = {
      {"post in front, top sinks", false, true, scene.Cylinder(26, 1.5, 3, 16.5, 1), 0, -2.8},
      {"post on a round, top sinks", true, true, scene.Cylinder(26, 1.5, 3, 17.5, 1), 0, -2.8},
      {"slot in a round, side goes in", true, false, scene.Block({20, 2, 15}, {32, 5, 99}), -2.8, 0},
      {"bore, top sinks", false, false, scene.Cylinder(26, 3.5, 1.5, 90, 14), 0, -2.8},
      {"flat bore in a round, top sinks", true, false, scene.Cylinder(26, 8, 5, 90, 18.2), 0, -1.7},
      {"bore that was open, side comes out", true, false, scene.Cylinder(26, 1.7, 2.4, 90, 12), 1.5, 0},
  };
  for (const Row& row : rows) {
    SCOPED_TRACE(row.name);
    const auto made = [&](double side, double top) {
      const ZavBody* block = scene.Block({0, -side, 0}, {60, 37, 20 + top});
      const std::vector<EdgeAt> edge{{30, -side, 20 + top}};
      const ZavBody* plain = row.isRound ? scene.Filleted(block, edge, 5) : scene.Chamfered(block, edge, 5);
      return row.adds ? scene.Joined(plain, row.form) : scene.Cut(plain, row.form);
    };
    ZavBody *body = made(0, 0), *wanted = made(row.side, row.top);
    const bool isTop = row.top != 0;
    const auto move = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, body, {FaceAt(body, isTop ? ZavMathPoint(10, 20, 20) : ZavMathPoint(10, 0, 4))},
        isTop ? Up(row.top) : By(0, -row.side));
    EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted), 0.001));
  }
}

// A flat top and one that rises cross at the front or beyond its bevels, with a wall between them on either side of
// that place. The front wall goes as the front gets past it.
TEST_F(BevelsBesideEditedFaces, GetPastTheStepWhereTwoTopsCross) {
  const auto top = [&](double front, double height, double slope, double from, double to) {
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
    const auto made = [&](double front) {
      return scene.Joined(top(front, 10, 0, 0, 20), top(front, height, 0.1, 20, 50));
    };
    ZavBody *body = made(0), *wanted = made(3);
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
    const double mouth = std::sqrt(radius * radius - 1);
    return scene.Chamfered(scene.Cut(scene.Block({1, 0, 0}, {19, 10, 10}), pin),
                           {{10 - mouth, 5, 10}, {10 + mouth, 5, 10}}, 1);
  };
  ZavBody* body = trough(6);
  const auto offset =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {10, 5, 5})}, -0.2);
  EXPECT_TRUE(IsSolid(Run(*offset), Volume(trough(6.2)), 10, 0.001));
}

// The slope of a gusset with a round foot went up with the floor, as a bevel between that and the wall would.
TEST_F(BevelsBesideEditedFaces, AreNoGussets) {
  const auto bracket = [&](double floor) {
    BRepBuilderAPI_MakePolygon outline;
    for (const auto& [x, z] : {std::pair(2., 2.), {13., 2.}, {13., 3.}, {3., 11.}, {2., 11.}})
      outline.Add(gp_Pnt(x, 13, z));
    outline.Close();
    const TopoDS_Face side = BRepBuilderAPI_MakeFace(outline.Wire());
    ZavBody* gusset = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(side, gp_Vec(0, 4, 0)).Shape());
    ZavBody* angle = scene.Joined(scene.Block(40, 30, floor), scene.Block(3, 30, 30));
    return scene.Filleted(scene.Joined(angle, gusset), {{8, 13, floor}, {8, 17, floor}, {3, 13, 7}, {3, 17, 7}}, 0.5);
  };
  ZavBody* body = bracket(3);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 15, 3})}, Up(0.5));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(bracket(3.5)), FaceCount(body), 0.001));
}

// The facet where three bevels meet stayed behind, and cut the corner off.
TEST_F(BevelsBesideEditedFaces, TakeTheirCornersAlongOnABossWithARoundFoot) {
  const auto boss = [&](double end) {
    ZavBody* plate = scene.Joined(scene.Block({-10, -10, -5}, {40, 30, 0}), scene.Block({0, 0, -1}, {end, 10, 8}));
    const double middle = end / 2;
    plate = scene.Filleted(plate, {{middle, 0, 0}, {middle, 10, 0}, {0, 5, 0}, {end, 5, 0}}, 1);
    return scene.Chamfered(
        plate,
        {{0, 0, 5}, {0, 10, 5}, {end, 0, 5}, {end, 10, 5}, {middle, 0, 8}, {middle, 10, 8}, {0, 5, 8}, {end, 5, 8}},
        0.4);
  };
  ZavBody* body = boss(20);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 5, 4})}, By(2, 0));
  EXPECT_TRUE(IsSolid(Run(*move), Volume(boss(22)), FaceCount(body), 0.001));
}

// Uprights that were rounded after the rim was bevelled: a free form leads from each round to the one between the
// bevels. Where it touches them it says little about where its corners are.
TEST_F(BevelsBesideEditedFaces, FollowWithTheRoundsThatAreYounger) {
  const auto block = [&](double length, double height, double radius) {
    ZavBody* rim = scene.Block(length, 30, height);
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
  for (const double radius : {0.4, 1.5}) {
    SCOPED_TRACE(radius);
    ZavBody* body = block(40, 20, radius);
    const auto grows = [&](const ZavMathPoint& side, const ZavMathTransformation& way, const ZavBody* wanted) {
      const auto move =
          ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, side)}, way);
      return IsSolid(Run(*move), Volume(wanted), FaceCount(body), 0.05);
    };
    EXPECT_TRUE(grows({40, 15, 9}, By(0.5, 0), block(40.5, 20, radius)));
    EXPECT_TRUE(grows({20, 15, 20}, Up(-0.5), block(40, 19.5, radius)));
  }
}

// Around the screw in a bevelled corner the material stands up to the end: its round wall is no corner of the bevels.
TEST_F(BevelsBesideEditedFaces, LeaveTheWallAroundAScrewWhereItIs) {
  const auto solid = [&](double length) {
    ZavBody* block = scene.Filleted(scene.Block({0, 0, 0}, {length, 30, 10}), {{length, 0, 5}}, 2);
    block = scene.Chamfered(block, {{length / 2, 0, 10}}, 0.5);
    return scene.Drilled(scene.Joined(block, scene.Cylinder(37.6, 2.2, 2.1, 10)), {{37.6, 2.2, 0.75}});
  };
  ZavBody* body = solid(40);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {40, 15, 5})}, By(0.1, 0));
  const ZavBody* wanted = solid(40.1);
  EXPECT_TRUE(IsSolid(Run(*move), Volume(wanted), FaceCount(wanted)));
}

}  // namespace
