// Skins that take the place of faces.

#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <tuple>

#include "IsSolid.h"
#include "Recognised.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavfynBodyUtil.h"

// Swaps picked faces of small bodies for pieces of other surfaces and checks what comes back: its
// volume or area, its face count, its validity, or the refusal. Each test makes a Scene of its
// own, whose factory and topology data go into the operation. The face is picked by a point, the
// skin is set before Run, and the result is read after it. Expected numbers come from formulas
// worked out over the old outline, or from a second body that was built with the new shape at
// once. A body that comes out of one run may be the input of the next.
TEST(ReplacedFaces, TakeTheShapeOfASkinAnywhere) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  // The hole has radius 10 and its wall counts as two half faces. That gives 6 + 2 = 8 faces, and
  // under the slope it takes pi * 100 * 55 = 17278.76 off 330000.
  ZavBody* drilled = scene.Drilled(block, {{50, 30, 10}});
  // Reaches 50 beyond the block on each side in x and y, so that planes and cylinders made for
  // this box overhang the face they replace.
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto skin = [&](const TopoDS_Shape& shape) { return ZavBodyOf(scene.factory, shape); };
  // This plane is z = 50 + x / 10, which is 55 high in the middle of the block: 6000 * 55 =
  // 330000.
  ZavBody* slope = skin(PlaneThrough({{0, 0, 50}, {-1, 0, 10}}, around));
  // The cylinder is 40 high at y = 0 and y = 60, just where the old top ends, and 50 high at y =
  // 30. So it meets the walls at their old upper edges.
  ZavBody* vault = skin(CylinderThrough({{0, 30, 0}, {1, 0, 0}}, 50, around));
  // Both halves fall by 1 in 10 away from x = 50. Over the block from 0 to 100 the mean height is
  // therefore ridge - 2.5, and a full roof adds one face, as it has two halves.
  const auto roofAt = [&](double ridge) {
    BRepBuilderAPI_MakePolygon gable({-10, -10, ridge - 6}, {50, -10, ridge}, {110, -10, ridge - 6});
    return skin(BRepPrimAPI_MakePrism(gable.Wire(), gp_Vec(0, 80, 0)).Shape());
  };
  ZavBody* pocket = scene.Cut(block, scene.Block({20, 10, 30}, {80, 50, 40}));
  ZavBody* studs = scene.Joined(scene.Joined(scene.Block(100, 60, 10), scene.Cone(50, 30, 15, 10, 30, 10)),
                                scene.Cone(82, 30, 15, 10, 30, 10));
  // The post stands on the top and has to keep its own end at 60. Below it the roof with its ridge
  // at 42 is 41.75 high on average, which leaves 60 - 41.75 = 18.25 of the post above the roof.
  ZavBody* post = scene.Joined(block, scene.Block({45, 25, 30}, {55, 35, 60}));
  // Some skins lie partly below the old face. The roof at 42 crosses the top of 40 at x = 30 and x
  // = 70, and the one at 32 is 29 high at the ends of the pocket, whose floor is at 30. Over that
  // floor its mean is 30.5, so the pocket is 9.5 deep. At the second stud the roof is only 36.8
  // high, but that stud has to stay 40 high, as its end was not picked.
  const struct {
    const char* name;
    ZavBody *body, *skin;
    double volume;
    int faces;
    // Cases without a point of their own use this one near the corner of the block's top, away
    // from the hole and the post.
    ZavMathPoint at = {5, 5, 40};
  } cases[] = {{"slope", block, slope, 330000, 6},
               {"slope over a hole", drilled, slope, 312721.240, 8},
               {"vault", block, vault, 280875.277, 6},
               {"roof", block, roofAt(50), 6000 * 47.5, 7},
               {"roof partly below a top with a post", post, roofAt(42), 6000 * 39.5 + 100 * 18.25, 12},
               {"roof over one of two studs, below the other's top", studs, roofAt(40), 89709.129, 13, {50, 28, 40}},
               {"roof partly above a floor", pocket, roofAt(32), 240000 - 2400 * 9.5, 12, {25, 15, 30}}};
  for (const auto& [name, body, with, volume, faces, at] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, at)});
    op->SetSubstituteSkin(with);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op->GetResult()), faces);
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}

TEST(ReplacedFaces, MayHaveBeenBentBelowARoof) {
  Scene scene;
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  BRepBuilderAPI_MakePolygon gable({-10, -10, 54}, {50, -10, 60}, {110, -10, 54});
  const TopoDS_Shape roof = BRepPrimAPI_MakePrism(gable.Wire(), gp_Vec(0, 80, 0)).Shape();
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace* top = FaceAt(block, {50, 30, 40});
  // The order matters: the roof has to replace the cylinder that the first round left, not the
  // flat top.
  for (const TopoDS_Shape& skin : {TopoDS_Shape(CylinderThrough({{0, 30, 0}, {1, 0, 0}}, 50, around)), roof}) {
    const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {top});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, skin));
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // The next round starts from this result and picks the crown of the vault, which is 50 high at
    // y = 30.
    block = op->GetResult(), top = FaceAt(block, {50, 30, 50});
  }
  // The roof is 55 high at both ends and 60 at the ridge, so 57.5 on average. Nothing of the vault
  // may be left in the volume.
  EXPECT_TRUE(IsSolid(block, 6000 * 57.5, 7));
}

// Its angle is another one beside a roof or a vault, but not its lengths.
TEST(ReplacedFaces, KeepTheBevelsBesideThem) {
  Scene scene;
  const ZavMathPoint front{50, 0, 40}, side{100, 30, 40};
  // The rounded upright edge at the far corner ends on the replaced face as well, so that a fillet
  // has to be made longer or shorter in the same run as the bevel.
  const auto bevelled = [&](const ZavMathPoint& edge) {
    return scene.Chamfered(scene.Filleted(scene.Block(100, 60, 40), {{0, 60, 20}}, 5),
                           {{edge.GetX(), edge.GetY(), edge.GetZ()}}, 2);
  };
  BRepBuilderAPI_MakePolygon gable({-10, -10, 35}, {50, -10, 41}, {110, -10, 35});
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  // For the roof, 6000 * 38.5 = 231000 is the plain volume. The fillet takes about 193.74 off it.
  // The bevel keeps its two lengths of 2 on walls that now meet at about 95.7 degrees, so its
  // section is 2 * sin(95.7) = 1.99 and it takes 60 * 1.99 = 119.40. That leaves 230686.86. The
  // vault gets a wider tolerance through its own field.
  const struct {
    const char* name;
    TopoDS_Shape skin;
    ZavMathPoint edge;
    double volume, off;
    int faces;
  } cases[] = {{"roof", BRepPrimAPI_MakePrism(gable.Wire(), gp_Vec(0, 80, 0)).Shape(), side, 230686.855, 0.01, 9},
               {"vault", CylinderThrough({{0, 30, 0}, {1, 0, 0}}, 50, around), front, 280493, 2, 8},
               {"hollow whose end is bevelled", CylinderThrough({{0, 30, 140}, {1, 0, 0}}, 100, around), side,
                248766.240, 0.01, 8}};
  for (const auto& [name, skin, edge, volume, off, faces] : cases) {
    SCOPED_TRACE(name);
    ZavBody* block = bevelled(edge);
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {50, 30, 40})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, skin));
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // A run that succeeds but leaves a warning counts as a failure here.
    EXPECT_EQ(op->GetLastWarningText(), std::string());
    EXPECT_NEAR(Volume(op->GetResult()), volume, off);
    EXPECT_EQ(FaceCount(op->GetResult()), faces);
  }
}

// Where its walls lean, a skin with an edge has to cut them: with the post on it, that cannot be done.
TEST(ReplacedFaces, AreNotCutOffWithWhatStandsOnThem) {
  Scene scene;
  // The cone narrows from radius 15 to 10 at a height of 30, and a pin of radius 3 stands on its
  // end. The picked point is 6 from the axis, on the ring between the pin and the rim.
  ZavBody* stud = scene.Joined(scene.Cone(50, 30, 15, 10, 30), scene.Cylinder(50, 30, 3, 10, 30));
  // The ridge just touches the old end at 30, and at the rim, 10 away from it, the roof is 29
  // high. So the leaning wall would have to be cut lower there.
  BRepBuilderAPI_MakePolygon gable({10, -10, 26}, {50, -10, 30}, {90, -10, 26});
  const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, stud, {FaceAt(stud, {50, 24, 30})});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(gable.Wire(), gp_Vec(0, 80, 0)).Shape()));
  op->SetDRepBehavior(&scene.behavior);
  // Refusing is the wanted outcome, and it has to come with a text that says why.
  EXPECT_NE(op->Run(), 0);
  EXPECT_FALSE(op->GetLastErrorText().empty());
}

// A disc with a hub gets a skin that was turned about the same axis, and met on its far side, too, where it is a ball.
TEST(ReplacedFaces, GiveWayAroundAHub) {
  using std::numbers::pi;
  Scene scene;
  ZavBody* disc = scene.Joined(scene.Cylinder(0, 0, 40, 10), scene.Cylinder(0, 0, 20, 30));
  // Takes only the mantle of the cone, without its flat ends. It consists of two halves, one on
  // each side of y = 0, so both are picked by mirroring the point.
  const auto sideOf = [&](ZavBody* body, const ZavMathPoint& at) {
    ZavListPtrZavCell halves;
    for (const double side : {1, -1}) halves.Append(FaceAt(body, {at.GetX(), side * at.GetY(), at.GetZ()}));
    return ZavfynBodyUtil::CreateBodyByExtract(halves, body);
  };
  ZavBody* dish = sideOf(scene.Cone(0, 0, 10, 90, 40, 2), {0, 50, 22});
  // Above the ring the ball is 15.83 high at radius 20 and comes down to 0 at radius 40, since
  // sqrt(2500 - 1600) = 30. It thus reaches the lower rim of the disc.
  ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, -30), 50).Shell());
  // Of a cone from 7 to 17 high between the radii, and of the ring below a ball.
  const double core = 30 * pi * 400, cone = 2 * pi * (-3 * (1600 - 400) / 2. + 0.5 * (64000 - 8000) / 3),
               vault = 2 * pi * (-30 * (1600 - 400) / 2. + (std::pow(2100, 1.5) - std::pow(900, 1.5)) / 3);
  for (const auto& [skin, ring] : {std::pair(dish, cone), {ball, vault}})
    for (const bool trusts : {false, true}) {
      SCOPED_TRACE(ring);
      const auto op =
          ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, disc, {FaceAt(disc, {0, 30, 10})});
      op->SetSubstituteSkin(skin);
      // Only the ball is tried with the mode switched on. The dish runs the same way in both
      // rounds.
      op->SetTrustMatterSideMode(trusts && skin == ball);
      op->SetDRepBehavior(&scene.behavior);
      ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
      EXPECT_NEAR(Volume(op->GetResult()), core + ring, 0.01);
      EXPECT_TRUE(IsValid(op->GetResult()));
    }
}

// As if it was turned: the round ends of a slot or tongue follow.
TEST(ReplacedFaces, MayLeanBetweenRoundEnds) {
  Scene scene;
  ZavBody* tongue = scene.Joined(scene.Joined(scene.Block({20, 13, 0}, {40, 17, 1}), scene.Cylinder(20, 15, 2, 1)),
                                 scene.Cylinder(40, 15, 2, 1));
  // The same outline is used once as a body and once as a hole, so the replaced wall faces
  // outwards in one case and into the slot in the other.
  ZavBody* slotted = scene.Cut(scene.Block(60, 30, 1), tongue);
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {100, 100, 50})));
  // The plane turns about the middle of the wall's height: it is at y = 17.025 below and at 16.975
  // above. What is gained below is lost above, so the volumes stay those of the upright walls.
  ZavBody* slope = ZavBodyOf(scene.factory, PlaneThrough({{30, 17, 0.5}, {0, 1, 0.05}}, around));
  const double area = 80 + 4 * std::numbers::pi;
  for (const auto& [body, volume, faces] : {std::tuple{tongue, area, 6}, {slotted, 1800 - area, 10}}) {
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {30, 17, 0.5})});
    op->SetSubstituteSkin(slope);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_TRUE(IsSolid(op->GetResult(), volume, faces, 0.01));
  }
}

// They rise above the old face here and dip below it there. The low ones hardly reach it, and part it nowhere.
TEST(ReplacedFaces, MayGiveWayToWaves) {
  Scene scene;
  // The first waves lie between 35 and 55 and cross the old top at 40 widely. The second ones lie
  // between 21 and 41, so only their crests get above it. They also overhang the block by just 3
  // instead of 20.
  for (const auto& [height, width, beyond] : {std::array{45., 12., 20.}, {31., 16., 3.}}) {
    ZavBody* block = scene.Block(100, 60, 40);
    TColgp_Array2OfPnt points(1, 12, 1, 12);
    for (int i = 1; i <= 12; ++i)
      for (int k = 1; k <= 12; ++k) {
        const double x = -beyond + (100 + 2 * beyond) * (i - 1) / 11., y = -beyond + (60 + 2 * beyond) * (k - 1) / 11.;
        points(i, k) = gp_Pnt(x, y, height + 10 * std::sin(x / 15) * std::cos(y / width));
      }
    const TopoDS_Face waves = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1e-6);
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {50, 30, 40})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, waves));
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << height;
    // The integral of the wave over the block: 6000 * height for the level, and 10 times the
    // integrals of sin(x / 15) from 0 to 100 and of cos(y / width) from 0 to 60.
    const double volume = 6000 * height + 10 * 15 * (1 - std::cos(100 / 15.)) * width * std::sin(60 / width);
    EXPECT_TRUE(IsSolid(op->GetResult(), volume, 6, 30)) << height;  // a spline through few points
  }
}

// Such a skin cuts the solid: a bevel that stayed below it would get as wide as it is high.
TEST(ReplacedFaces, TakeBevelsAlongAlsoWhereTheSkinTellsTheSide) {
  Scene scene;
  ZavBody* block = scene.Chamfered(scene.Block(100, 60, 40), {{100, 30, 40}}, 2);
  // The ball's axis lies along x and its zero direction points down, which keeps the poles far
  // from the patch. The lowest point is at 40, in the middle of the old top, and 0.025 * 3000 = 75
  // is enough to reach beyond the block.
  const Handle(Geom_Surface) ball = new Geom_SphericalSurface(gp_Ax3({50, 30, 3040}, gp::DX(), -gp::DZ()), 3000);
  const TopoDS_Face hollow = BRepBuilderAPI_MakeFace(ball, -0.025, 0.025, -0.025, 0.025, 1e-7);
  for (const bool trusts : {false, true}) {
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {50, 30, 40})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, hollow));
    op->SetTrustMatterSideMode(trusts);
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // Under the hollow alone there are about 240000 + 1133.3. A bevel that is still 2 by 2 takes
    // nearly 2 * 60 = 120 off that, and the result must not depend on the mode.
    EXPECT_NEAR(Volume(op->GetResult()), 241013.415, 0.01) << trusts;
  }
}

// The same comes out of a flat top and of an arch with the same bevel.
TEST(ReplacedFaces, BendTheBevelsOfAnArch) {
  Scene scene;
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const Handle(Geom_Surface) ball = new Geom_SphericalSurface(gp_Ax3({50, 30, 340}, gp::DX(), -gp::DZ()), 300);
  const TopoDS_Face hollow = BRepBuilderAPI_MakeFace(ball, -0.25, 0.25, -0.25, 0.25, 1e-7);
  // ASSERT_EQ returns without a value and so cannot stand in a lambda that returns a body.
  // Failures are only noted here, and the callers test the pointer before they measure it.
  const auto replaced = [&](ZavBody* block, const TopoDS_Shape& skin) {
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {50, 30, 40})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, skin));
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    return op->GetResult();
  };
  // One point serves both bodies: the edge at x = 100 is 40 high on the flat block and about 36.86
  // high on the arch.
  const auto bevelled = [&](ZavBody* block) { return scene.Chamfered(block, {{100, 30, 37}}, 2); };
  ZavBody* flat = scene.Block(100, 60, 40);
  ZavBody* arch = replaced(flat, CylinderThrough({{50, 0, -360}, {0, 1, 0}}, 400, around));
  ASSERT_TRUE(arch);
  const ZavBody *one = replaced(bevelled(flat), hollow), *other = replaced(bevelled(arch), hollow);
  ASSERT_TRUE(one && other);
  EXPECT_NEAR(Volume(other), Volume(one), 0.5);
}

// What lies above the end of the boss goes around it: a piece of the slope stayed where the top was half of the way.
TEST(ReplacedFaces, MayCrossTheEndOfABoss) {
  Scene scene;
  // The boss stands at the end x = 70 and rises 5 above the top around it. Its own end, at 26, is
  // not among the faces to replace.
  ZavBody* body = scene.Joined(scene.Block(70, 56, 21), scene.Block({58, 15, 0}, {70, 22, 26}));
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 30, 21})});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, PlaneThrough({{5, 28, 21}, {-0.111, -0.0487, 1}}, around)));
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  const auto heightAt = [](double x, double y) { return 21 + 0.111 * (x - 5) + 0.0487 * (y - 28); };
  // Over the boss the slope is at least 26.25 high, so it passes wholly above it. The boss stays
  // 26 high and becomes a notch in the slope, and the second term takes off the part that is
  // missing there. Mean heights are those at the middle of each rectangle, as the slope is flat.
  EXPECT_NEAR(Volume(op->GetResult()), 56 * 70 * heightAt(35, 28) - 7 * 12 * (heightAt(64, 18.5) - 26), 0.01);
}

// As wide as if it was made anew: sections that only slid along the pin got narrower.
TEST(ReplacedFaces, OfPinsKeepTheirBevelWhereTheyBend) {
  Scene scene;
  // Bends the end first and bevels it afterwards, so the bevel is made on the final form. This
  // gives both the pin to start from and the one to compare with.
  const auto pinBelow = [&](const TopoDS_Shape& skin, double bevel) {
    ZavBody* pin = scene.Cylinder(0, 0, 5, 20);
    const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, pin, {FaceAt(pin, {0, 1, 20})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, skin));
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    // The rim consists of two half edges, so a point on each side is needed to bevel all of it.
    return bevel > 0 ? scene.Chamfered(op->GetResult(), {{0, 5, 20}, {0, -5, 20}}, bevel) : op->GetResult();
  };
  // The zero direction points up, so the crown is at 20 for each radius. Even with radius 15 the
  // patch reaches 15 * sin(0.7) = 9.66 sideways, well past the pin's radius of 5.
  const auto arch = [](double radius, const gp_Dir& along) {
    const gp_Ax3 axes({0, 0, 20 - radius}, along, gp::DZ());
    return BRepBuilderAPI_MakeFace(new Geom_CylindricalSurface(axes, radius), -0.7, 0.7, -10, 10, 1e-7).Face();
  };
  // The two arches bend across each other, so the rim has to rise where it was low and fall where
  // it was high.
  const TopoDS_Face before = arch(15, gp::DX()), after = arch(20, gp::DY());
  ZavBody* pin = pinBelow(before, 0.6);
  const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, pin, {FaceAt(pin, {0, 1, 20})});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, after));
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_NEAR(Volume(op->GetResult()), Volume(pinBelow(after, 0.6)), 0.1);
}

// What bevels its ends gets flat, too: it was lost.
TEST(ReplacedFaces, KeepTheBevelsOfAnArchThatGetsFlat) {
  Scene scene;
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto replaced = [&](ZavBody* body, const TopoDS_Shape& skin) {
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 15, 24})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, skin));
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_EQ(op->GetLastWarningText(), std::string());
    return op->GetResult();
  };
  // The crown stays at 24 while the sides fall to about 21.98. So the point in the lambda finds
  // the top of the flat block as well as that of the arch.
  ZavBody* arch = replaced(scene.Block(40, 30, 24), CylinderThrough({{20, 0, -76}, {0, 1, 0}}, 100, around));
  const auto bevelled = [&](ZavBody* body, double z) { return scene.Chamfered(body, {{20, 0, z}, {20, 30, z}}, 1); };
  // The bevels run along the curved ends and have to become straight. The expected volume is 21600
  // - 2 * 40 * 0.5 = 21560, so a lost bevel would show by 20.
  EXPECT_NEAR(Volume(replaced(bevelled(arch, 24), PlaneThrough({{0, 0, 18}, {0, 0, 1}}, around))),
              Volume(bevelled(scene.Block(40, 30, 18), 18)), 0.01);
}

// Where a ball has its poles is no matter of its form.
TEST(ReplacedFaces, MayBecomeBallsAboutTheirPole) {
  Scene scene;
  const auto solid = [&](const TopoDS_Shape& shape) { return ZavBodyOf(scene.factory, shape); };
  // Cuts the ground out of the tool first, so what is left of the tool leaves a pocket with the
  // ground as its floor. The tool reaches 1 above the block, which keeps their upper faces from
  // coinciding.
  const auto pocketAbove = [&](const TopoDS_Shape& ground) {
    return scene.Cut(scene.Block(40, 30, 24), scene.Cut(scene.Block({10, 8, 8}, {24, 18, 25}), solid(ground)));
  };
  const ZavBody* wanted = pocketAbove(BRepPrimAPI_MakeSphere(gp_Pnt(17, 13, -8), 20).Solid());
  ZavBody* pocket = pocketAbove(BRepPrimAPI_MakeCylinder(gp_Ax2({17, -1, -20}, gp::DY()), 34, 40).Solid());
  // With the first direction a pole lies at 12 in the middle of the floor. With the second one the
  // poles are 20 away in x, outside the pocket.
  for (const gp_Dir& pole : {gp::DZ(), gp::DX()}) {
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, pocket, {FaceAt(pocket, {17, 13, 14})});
    op->SetSubstituteSkin(solid(BRepPrimAPI_MakeSphere(gp_Ax2({17, 13, -8}, pole), 20).Shell()));
    op->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
    EXPECT_NEAR(Volume(op->GetResult()), Volume(wanted), 0.01);
  }
}

// Places beside each other on the old face may be nearest to places far apart on the skin.
TEST(ReplacedFaces, KeepRoundHolesBelowWaves) {
  Scene scene;
  ZavBody* drilled = scene.Drilled(scene.Block(26, 35, 17), {{9, 17, 4}});
  TColgp_Array1OfPnt points(1, 6);
  const double heights[] = {27.7, 26.7, 28, 26.5, 29, 26};
  for (int i = 1; i <= 6; ++i) points(i) = gp_Pnt(6 * i - 8, -1, heights[i - 1]);
  const TopoDS_Edge wave = BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(points).Curve());
  const auto op =
      ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, drilled, {FaceAt(drilled, {22, 17, 17})});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(wave, gp_Vec(0, 37, 0)).Shape()));
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The mouth consists of two half edges, one on each side of the hole's middle at y = 17.
  for (const double y : {13, 21}) {
    const BRepAdaptor_Curve mouth(TopoDS::Edge(ZavShapeOf(*EdgeNear(op->GetResult(), {9, y, 28}))));
    constexpr int Steps = 200;
    const double first = mouth.FirstParameter(), step = (mouth.LastParameter() - first) / Steps;
    double widest = 0;
    for (int i = 0; i < Steps; ++i)
      widest = std::max(widest, mouth.Value(first + i * step).Distance(mouth.Value(first + (i + 1) * step)));
    // A half circle of radius 4 is 4 * pi long, so an even step is about 0.063. Three times that
    // leaves room for the rise and fall of the wave, but not for a jump.
    EXPECT_LT(widest, 3 * 4 * std::numbers::pi / Steps) << "it leaps over a part of the mouth";
  }
}

TEST(ReplacedFaces, KeepRoundsBesideFreeForms) {
  Scene scene;
  ZavBody* block = scene.Filleted(scene.Block(37.4, 38, 29), {{0, 19, 29}}, 2);
  TColgp_Array2OfPnt points(1, 5, 1, 5);
  for (int i = 1; i <= 5; ++i)
    for (int k = 1; k <= 5; ++k)
      points(i, k) = gp_Pnt(11.25 * i - 15.25, 11.5 * k - 15.5, 37 + std::sin(3 * i) * std::cos(i + 3 * k));
  const TopoDS_Face form = BRepBuilderAPI_MakeFace(GeomAPI_PointsToBSplineSurface(points).Surface(), 1e-6);
  const auto op =
      ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {18, 19, 29})});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, form));
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  EXPECT_EQ(op->GetLastWarningText(), std::string());
  // Six faces of the block and the fillet, which must neither vanish nor be split.
  EXPECT_EQ(FaceCount(op->GetResult()), 7);
}

// A ball that just touches the face would be met on its far side.
TEST(ReplacedFaces, DoNotGoThroughASkin) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  const auto op =
      ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {50, 30, 40})});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(50, 30, 140), 100).Shell()));
  // Refusing is fine, and so is the near side of the ball, which gives about 275600. On the far
  // side the body would be more than 220 high.
  EXPECT_TRUE(op->Run() != 0 || Volume(op->GetResult()) < 280000);
}

// The skin is copied along with the faces that it replaces.
TEST(ReplacedFaces, NeedASkinThatReachesAsFarAsTheyDo) {
  Scene scene;
  ZavBody* block = scene.Block(60, 40, 20);
  // The waves end this far inside the outline on all four sides. Even a small gap has to be
  // refused, not bridged.
  for (const double margin : {2., 10.}) {
    TColgp_Array2OfPnt points(1, 8, 1, 8);
    for (int i = 1; i <= 8; ++i)
      for (int k = 1; k <= 8; ++k) {
        const double x = margin + (60 - 2 * margin) * (i - 1) / 7, y = margin + (40 - 2 * margin) * (k - 1) / 7;
        points(i, k) = gp_Pnt(x, y, 24 + 2 * std::sin(x / 4) + std::cos(y / 5));
      }
    const Handle(Geom_Surface) wave(GeomAPI_PointsToBSplineSurface(points).Surface());
    const auto op =
        ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {9, 9, 20})});
    op->SetSubstituteSkin(ZavBodyOf(scene.factory, BRepBuilderAPI_MakeFace(wave, 1e-6).Face()));
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetLastErrorText(), "The skin is too small: it ends before the faces do.") << margin;
  }
}

TEST(ReplacedFaces, OfOneInstanceAreReplacedOnAll) {
  Scene scene;
  ZavBody* plate = scene.Block(120, 40, 10);
  for (const double x : {20, 55, 90}) plate = scene.Cut(plate, scene.Block({x - 5, 15, 4}, {x + 5, 25, 10}));
  plate = Recognised(scene, plate);
  ASSERT_NE(plate, nullptr);
  const Bnd_Box around = BoxOf(ZavShapeOf(*plate));
  // In the middle pocket the slope is 3 high on average. At x = 20 the same plane would pass below
  // the plate, so the other pockets need it moved along to their own places.
  ZavBody* slope = ZavBodyOf(scene.factory, PlaneThrough({{55, 0, 3}, {-1, 0, 10}}, around));
  const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, {55, 20, 4})});
  op->SetSubstituteSkin(slope);
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0);
  // Each pocket is now 10 by 10 and 7 deep on average, which is 700.
  EXPECT_NEAR(Volume(op->GetResult()), 48000 - 3 * 700, 0.01);
  // The three pockets must still be known as one pattern afterwards.
  EXPECT_EQ(ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators().size(), 1u);
}

// What ends on the replaced face cannot reach a skin beyond its own other end.
TEST(ReplacedFaces, PassWholeRibbons) {
  Scene scene;
  ZavBody* step = scene.Cut(scene.Block(100, 60, 40), scene.Block({50, -1, 20}, {101, 61, 41}));
  ZavBody* sides = scene.Filleted(step, {{50, 0, 30}, {50, 60, 30}}, 4);
  ZavBody* both = scene.Filleted(scene.Filleted(step, {{50, 30, 20}}, 3), {{50, 0, 30}, {50, 60, 30}}, 4);
  const ZavMathPoint top{20, 30, 40}, tread{80, 30, 20};
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto at = [&](double z) { return ZavBodyOf(scene.factory, PlaneThrough({{0, 0, z}, {0, 0, 1}}, around)); };
  // The outcome of Run is left to the callers, who look at the result alone, since one of them
  // also accepts that there is none.
  const auto replace = [&](ZavBody* body, const ZavMathPoint& face, ZavBody* skin) {
    auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)});
    op->SetSubstituteSkin(skin);
    op->SetNeedLaydownInitMode(true);
    op->SetDRepBehavior(&scene.behavior);
    op->Run();
    return op->GetResult();
  };
  // The old upper half sinks to 10 and the tread stays at 20: 3000 * 10 + 3000 * 20 = 90000. The
  // fillets stood between 20 and 40 and have no place left, so the 8 faces of a plain step remain.
  EXPECT_TRUE(IsSolid(replace(sides, top, at(10)), 90000, 8)) << "below the tread";
  ZavBody* asTread = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(sides, tread)}, sides);
  // With both halves at 20 the riser vanishes as well, and a plain block of 6 faces is left.
  EXPECT_TRUE(IsSolid(replace(sides, top, asTread), 120000, 6)) << "flush with the tread";
  // The inner fillet fills its corner to the edge: that may be refused, but what comes back is sound.
  const ZavBody* tight = replace(both, tread, at(37));
  EXPECT_TRUE(!tight || IsValid(tight));
}

// Their free borders stand still, seen along the border's own walls.
TEST(ReplacedFaces, OfOpenSkinsKeepTheirBorders) {
  Scene scene;
  ZavBody* step = scene.Cut(scene.Block(100, 60, 40), scene.Block({50, -1, 20}, {101, 61, 41}));
  const ZavMathPoint top{20, 30, 40}, riser{50, 30, 30}, tread{80, 30, 20};
  const auto skinOf = [&](const std::vector<ZavMathPoint>& points) {
    ZavListPtrZavCell faces;
    for (const ZavMathPoint& point : points) faces.Append(FaceAt(step, point));
    return ZavfynBodyUtil::CreateBodyByExtract(faces, step);
  };
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto plane = [&](const gp_Ax3& at) { return ZavBodyOf(scene.factory, PlaneThrough(at, around)); };
  // Areas are lengths of the section times the width of 60. The leaning riser goes from x = 45
  // below to 43 above, so the top is 43 long, the riser sqrt(20 * 20 + 2 * 2) = sqrt(404) and the
  // tread 55. The tread turned about its inner edge drops by 5 over 50, while its free border
  // stays at x = 100.
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint face;
    ZavBody* skin;
    double area;
    int faces;
  } cases[] = {
      {"a riser that leans", skinOf({top, riser, tread}), riser, plane({{45, 0, 20}, {1, 0, 0.1}}),
       60 * (43 + std::sqrt(404) + 55), 3},
      {"a tread about its inner edge", skinOf({riser, tread}), tread, plane({{50, 0, 20}, {0.1, 0, 1}}),
       60 * (20 + 50 * std::sqrt(1.01)), 2},
      {"a tread as high as the top", skinOf({top, riser, tread}), tread, skinOf({top}), 6000, 2},
      {"far from other faces", skinOf({top, riser, tread, {100, 30, 10}, {50, 30, 0}}), top,
       plane({{0, 0, 35}, {0, 0, 1}}), 60 * (50 + 15 + 50 + 20 + 100), 5},
  };
  for (const auto& [name, body, face, skin, area, faces] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)});
    op->SetSubstituteSkin(skin);
    op->SetDRepBehavior(&scene.behavior);
    // The second run of the same operation has to give the same again, so nothing of the first may
    // add up.
    for (int run : {1, 2}) {
      ASSERT_EQ(op->Run(), 0) << run;
      EXPECT_NEAR(Area(op->GetResult()), area, 0.01) << run;
      EXPECT_EQ(FaceCount(op->GetResult()), faces) << run;
      EXPECT_TRUE(IsValid(op->GetResult())) << run;
    }
  }
}

TEST(ReplacedFaces, KeepFilletsOfOpenSkins) {
  Scene scene;
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{0, 30, 0}}, 5);
  const ZavMathPoint floor{50, 30, 0};
  // The third point is the middle of the fillet's arc: 5 - 5 / sqrt(2) = 1.464.
  ZavBody* bent = ZavfynBodyUtil::CreateBodyByExtract(
      {FaceAt(round, floor), FaceAt(round, {0, 30, 20}), FaceAt(round, {1.464, 30, 1.464})}, round);
  const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
  const auto op = ZavCreateRiloShapeReplaceFaceOpe(&scene.factory, &scene.topData, bent, {FaceAt(bent, floor)});
  op->SetSubstituteSkin(ZavBodyOf(scene.factory, PlaneThrough({{0, 0, 10}, {0, 0, 1}}, around)));
  op->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(op->Run(), 0) << op->GetLastErrorText();
  // The floor rises to 10 and keeps its length of 95. The fillet moves up with it and keeps its
  // quarter arc of 2.5 * pi, and the wall now starts at 15, which leaves 25 of it.
  EXPECT_NEAR(Area(op->GetResult()), 60 * (95 + 2.5 * M_PI + 25), 0.01);
  EXPECT_EQ(FaceCount(op->GetResult()), 3);
}
