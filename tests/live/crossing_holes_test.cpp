// Holes that run across each other, as in a manifold block, change as they were drilled: one never fills another.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>

#include "IsSolid.h"
#include "Recognised.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// A drill as a body to cut with. The tip comes on top of the depth, so the hole reaches depth +
// tip from where it starts.
struct Drill {
  gp_Pnt from;
  gp_Dir way;
  double radius, depth;
  double tip = 0;  // its length

  TopoDS_Shape Body() const {
    const TopoDS_Shape shank = BRepPrimAPI_MakeCylinder(gp_Ax2(from, way), radius, depth).Shape();
    // A flat end is done here, since there is no cone of length 0 to build.
    if (tip == 0) return shank;
    // A direction has length 1, so this is the centre of the end of the shank, where the cone goes
    // on with the same radius and runs out to a point.
    const gp_Ax2 end(from.Translated(gp_Vec(way) * depth), way);
    return BRepAlgoAPI_Fuse(shank, BRepPrimAPI_MakeCone(end, radius, 0, tip).Shape()).Shape();
  }
};

// Tests build a part twice with one lambda, as it is and as it should become. The operator changes
// the first, and its result has to match the second, which was cut afresh, so no volume is worked
// out by hand.
class CrossingHoles : public testing::Test {
 protected:
  ZavBody* Block(const std::vector<Drill>& drills) {
    TopoDS_Shape block = BRepPrimAPI_MakeBox(100, 50, 40).Shape();
    for (const Drill& drill : drills) block = BRepAlgoAPI_Cut(block, drill.Body()).Shape();
    return ZavBodyOf(scene.factory, block);
  }
  // Compares volume, within 0.01, and number of faces, so a leftover sliver or a wall in too many
  // pieces shows even where it hardly changes the volume. A run that fails gives the operator's
  // own text.
  testing::AssertionResult Becomes(ZavRiloShapeOperator& op, const ZavBody* wanted) {
    op.SetDRepBehavior(&scene.behavior);
    if (op.Run() != 0) return testing::AssertionFailure() << op.GetLastErrorText();
    return IsSolid(op.GetResult(), Volume(wanted), FaceCount(wanted), 0.01);
  }
  Scene scene;
};

TEST_F(CrossingHoles, ADrillEndsWhereItIsToWhateverItReaches) {
  for (const double tip : {0., 2.}) {
    const auto block = [&](double depth, double beside) {
      return Block({{{0, 25, 20}, gp::DX(), 5, 100}, {{50, 0, 20 + beside}, gp::DY(), 4, depth, tip}});
    };
    ZavBody* body = block(38, 0);
    // The cone narrows from 4 at y = 38 to nothing at y = 40, so halfway its radius is 2 and z =
    // 22 lies on it.
    const ZavMathPoint end = tip > 0 ? ZavMathPoint(50, 39, 22) : ZavMathPoint(50, 38, 20);
    for (const double depth : {12., 25., 44.}) {  // before the other hole, within it, and beyond
      // Just the end is picked, and the walls have to follow. The other hole takes y 20 to 30: at
      // 12 the piece of wall behind it has to go, at 25 the end is out of sight within it, and at
      // 44 the piece behind gets longer by 6.
      const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, end)},
                                                           By(0, depth - 38, 0));
      EXPECT_TRUE(Becomes(*move, block(depth, 0))) << tip << ' ' << depth;
    }
    // The other hole reaches up to z = 25. Raised by 1.5 the drill still crosses it, but raised by
    // 13 it spans z 29 to 37 and needs one whole wall where it had two pieces.
    for (const double beside : {1.5, 13.}) {
      const auto move = ZavCreateRiloShapeTransformFaceOpe(
          &scene.factory, &scene.topData, body,
          {FaceAt(body, {50, 5, 24}), FaceAt(body, {50, 35, 24}), FaceAt(body, end)}, Up(beside));
      EXPECT_TRUE(Becomes(*move, block(38, beside))) << tip << ' ' << beside;
    }
  }
}

// What others have taken of its walls is cut where it gets to.
TEST_F(CrossingHoles, ADrillMovesOutOfATunnelAndStaysOpenThere) {
  const auto block = [&](double x) {
    return scene.Cut(Block({{{x, 25, 0}, gp::DZ(), 4, 40}}), scene.Block({40, -1, 15}, {60, 51, 22}));
  };
  // The tunnel begins at x = 40. At 41 the drill spans x 37 to 45 and needs a wall between the
  // pieces for just the part before that. At 30 it ends at x = 34 and needs one all around.
  for (const double x : {41., 30.}) {
    ZavBody* body = block(50);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, body,
        {FaceAt(body, {50, 29, 5}), FaceAt(body, {50, 21, 5}), FaceAt(body, {50, 29, 30}), FaceAt(body, {50, 21, 30})},
        By(x - 50, 0, 0));
    EXPECT_TRUE(Becomes(*move, block(x))) << x;
  }
}

// Above the floor of the pocket it had no wall on that side. It needs one there when it gets past the pocket's own.
TEST_F(CrossingHoles, ADrillGetsPastTheWallOfAPocket) {
  const auto block = [&](double x) {
    return scene.Cut(Block({{{x, 25, 12}, gp::DZ(), 4.4, 30}}), scene.Block({27, 23, 30}, {31, 30, 41}));
  };
  ZavBody* body = block(33);
  // The drill goes from x 28.6 to 37.4 over to 25.6 to 34.4, which is 1.4 past the wall of the
  // pocket at x = 27. It has to close there above z = 30, where it was open into the pocket.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body,
      {FaceAt(body, {33, 29.4, 20}), FaceAt(body, {33, 20.6, 20}), FaceAt(body, {33, 25, 12})}, By(-3, 0, 0));
  EXPECT_TRUE(Becomes(*move, block(30)));
}

// The floor of the other one would stay as a ledge in it.
TEST_F(CrossingHoles, ADrillSinksPastTheFloorOfOneBesideIt) {
  const auto block = [&](double depth) {
    return Block({{{30, 25, 40}, -gp::DZ(), 5, depth}, {{36, 25, 40}, -gp::DZ(), 4, 15}});
  };
  ZavBody* body = block(12);
  // The floor sinks from z = 28 to 24 or 20, below the other one at z = 25. With radii 5 and 4 at
  // a distance of 6 the two overlap, so the part of that floor within the drill has to go.
  for (const double depth : {16., 20.}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, body, {FaceAt(body, {30, 30, 35}), FaceAt(body, {27, 25, 28})}, Up(12 - depth));
    EXPECT_TRUE(Becomes(*move, block(depth))) << depth;
  }
}

// Each is cut as if the other had never taken a corner of it.
TEST_F(CrossingHoles, APocketMovesAsTheBoxThatCutIt) {
  const auto pockets = [&](double x) {
    return scene.Cut(scene.Cut(Block({}), scene.Block({x, 10, 30}, {x + 20, 25, 41})),
                     scene.Block({38, 18, 20}, {60, 40, 41}));
  };
  ZavBody* body = pockets(20);
  // The pockets share x 38 to 40 and y 18 to 25. Moved by 4, the first one ends at x = 36 and
  // leaves 2 between them, so both have to get back the piece of wall that the other had taken.
  const auto aside = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body,
      {FaceAt(body, {20, 17, 35}), FaceAt(body, {30, 10, 35}), FaceAt(body, {30, 25, 35}), FaceAt(body, {40, 14, 35}),
       FaceAt(body, {30, 17, 30})},
      By(-4, 0, 0));
  EXPECT_TRUE(Becomes(*aside, pockets(16)));

  const auto tunnel = [&](double z) {
    return scene.Cut(Block({{{40, 25, 40}, -gp::DZ(), 6, 20}}), scene.Block({30, -1, z}, {44, 51, z + 7}));
  };
  body = tunnel(15);
  // The round hole ends at z = 20, within the tunnel's 15 to 22, and keeps just the part of its
  // floor beyond x = 44. Once the tunnel begins at z = 21, that floor has to be whole again,
  // though it was not picked.
  const auto up = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body,
      {FaceAt(body, {30, 25, 18}), FaceAt(body, {44, 25, 17}), FaceAt(body, {37, 5, 15}), FaceAt(body, {37, 5, 22})},
      Up(6));
  EXPECT_TRUE(Becomes(*up, tunnel(21)));
}

// What it gives back is broken as the rest of the edge; its walls stood out above that, or left it narrower.
TEST_F(CrossingHoles, APocketMovesAlongAndAcrossABrokenEdge) {
  for (const bool isRound : {true, false}) {
    SCOPED_TRACE(isRound ? "round" : "bevel");
    const auto cut = [&](double x, double y) {
      ZavBody* block = scene.Block(16, 10, 9);
      block = isRound ? scene.Filleted(block, {{8, 0, 9}}, 3) : scene.Chamfered(block, {{8, 0, 9}}, 3);
      return scene.Cut(block, scene.Block({x, y, 4}, {x + 3, y + 3, 10}));
    };
    // The broken strip covers y 0 to 3. The pocket goes up to the front, or out of it until just 1
    // of its 3 is left, or to y = 5, behind the strip, which then has to close over the old place.
    for (const auto& [from, to] : {std::pair(2., 0.), std::pair(0., -2.), std::pair(2., 5.)}) {
      ZavBody* body = cut(6, from);
      ZavListPtrZavFace faces;
      for (const ZavMathPoint& at : {ZavMathPoint(7.5, from + 1.5, 4), ZavMathPoint(6, from + 2, 5),
                                     ZavMathPoint(9, from + 2, 5), ZavMathPoint(7.5, from + 3, 5)})
        faces.Append(FaceAt(body, at));
      // At y = 0 the pocket is open to the front and has no wall there to pick.
      if (from > 0) faces.Append(FaceAt(body, {7.5, from, 5}));
      const auto op =
          ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, By(2, to - from, 0));
      EXPECT_TRUE(Becomes(*op, cut(8, to))) << from << " to " << to;
    }
  }
}

// The end of the pocket is as wide below the floor of the hole as it has to be above that, once it has left the hole.
TEST_F(CrossingHoles, APocketLeavesAHoleAsWideAsItIs) {
  const auto block = [&](double by) {
    return scene.Cut(Block({{{39.2, 18.8, 13.2}, gp::DZ(), 3.1, 30}}),
                     scene.Block({32 + by, 15.5, 7.8}, {39.7 + by, 18.4, 41}));
  };
  ZavBody* body = block(0);
  // Above z = 13.2 the end at x = 39.7 lies within the hole but for a sliver at y 15.5 to 15.74.
  // Moved to x = 42.9 it is past the hole, which ends at 42.3, and needs its full width of 2.9 up
  // to the top.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body,
      {FaceAt(body, {32, 17, 20}), FaceAt(body, {39.7, 17, 10}), FaceAt(body, {34, 15.5, 20}),
       FaceAt(body, {34, 18.4, 20}), FaceAt(body, {36, 17, 7.8})},
      By(3.2, 0, 0));
  EXPECT_TRUE(Becomes(*move, block(3.2)));
}

TEST_F(CrossingHoles, AllOfADrillGetsTheRadiusOfAPieceAndKeepsItsBevel) {
  for (const double bevel : {0., 1.}) {
    const auto block = [&](double radius) {
      ZavBody* drilled = Block({{{0, 25, 20}, gp::DX(), 5, 100}, {{50, 0, 20}, gp::DY(), radius, 38}});
      if (bevel == 0) return drilled;
      // The cone goes from radius + bevel down to radius over a length of bevel, so the wanted
      // bevel has the same size at each radius.
      const TopoDS_Shape mouth = BRepPrimAPI_MakeCone({{50, 0, 20}, gp::DY()}, radius + bevel, radius, bevel).Shape();
      return scene.Cut(drilled, ZavBodyOf(scene.factory, mouth));
    };
    ZavBody* body = block(4);
    for (const double radius : {2., 6.}) {
      const auto offset =
          ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 5, 24})});
      // A positive value narrows the hole: 2 takes it from 4 to 2, and -2 to 6. Just the piece
      // before the other hole is picked, so the piece behind it and the bevel have to follow. At 6
      // it is wider than the other one of 5, and now parts that one.
      offset->SetThicknessValue(4 - radius);
      EXPECT_TRUE(Becomes(*offset, block(radius))) << bevel << ' ' << radius;
    }
  }
}

TEST_F(CrossingHoles, TheOtherEarOfAForkKeepsItsHole) {
  // The slot at x 30 to 70 leaves two ears, whose holes lie on one axis and, at equal radius, on
  // one cylinder. The upright holes part the hole of each ear once more.
  const auto fork = [&](double radius, double other) {
    ZavBody* body = Block({{{0, 25, 28}, gp::DX(), radius, 50},
                           {{50, 25, 28}, gp::DX(), other, 50},
                           {{15, 25, 0}, gp::DZ(), 7, 40},
                           {{85, 25, 0}, gp::DZ(), 7, 40}});
    return scene.Cut(body, scene.Block({30, 0, 10}, {70, 50, 40}));
  };
  ZavBody* body = fork(5, 5);
  for (const double radius : {4., 6.}) {
    // This is the outer piece, x 0 to 8. The inner one at x 22 to 30 belongs to the same ear and
    // changes too, while those beyond the slot must not.
    const ZavListPtrZavFace wall = {FaceAt(body, {3, 25, 33})};
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, wall, 5 - radius);
    EXPECT_TRUE(Becomes(*offset, fork(radius, 5))) << radius;
  }
}

// The crossing one has left two slivers of its floor, or all but a line of it.
// Above the groove, which gets narrower there, it has a rim of its own.
TEST_F(CrossingHoles, AHoleBesideAGrooveStaysOpenIntoItBelowTheTop) {
  const auto block = [&](double height) {
    ZavBody* body = scene.Block(100, 50, height);
    for (const Drill& drill : {Drill{{0, 25, 38}, gp::DX(), 2.7, 100}, Drill{{50, 28.3, 0}, gp::DZ(), 1.7, 50}})
      body = scene.Cut(body, ZavBodyOf(scene.factory, drill.Body()));
    return body;
  };
  ZavBody* body = block(40);
  // The groove parts the top in two, so both halves rise. At z = 40 it reaches y = 26.81, into the
  // hole that begins at 26.6. At z = 40.3 it reaches just 26.41, so a thin bridge closes the rim
  // there, while farther down the two stay open to each other.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body, {FaceAt(body, {50, 5, 40}), FaceAt(body, {50, 45, 40})}, Up(0.3));
  EXPECT_TRUE(Becomes(*move, block(40.3)));
}

TEST_F(CrossingHoles, AFloorWithinAnotherHoleStaysWhereItIs) {
  // At z = 19 the lengthwise hole is 4.9 wide to each side, which leaves two slivers of 0.1 of a
  // floor of radius 5. At z = 15 it touches the floor along its lowest line.
  for (const double floor : {19., 15.}) {
    const auto block = [&](double radius, double height) {
      return Block({{{0, 25, height}, gp::DX(), radius, 100}, {{50, 25, floor}, gp::DZ(), 5, 40}});
    };
    ZavBody* body = block(5, 20);
    // Three across and four up make 5, the radius, so both points lie on the wall.
    const ZavListPtrZavFace wall{FaceAt(body, {10, 25 - 3, 20 + 4}), FaceAt(body, {10, 25 + 3, 20 + 4})};
    const auto narrower = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, wall, 0.5);
    EXPECT_TRUE(Becomes(*narrower, block(4.5, 20))) << floor;
    // The lowest line is now at z = 16, so the floor at 15 gets whole, and the slivers at 19 grow
    // to 0.42. The floor was not picked and must not rise along.
    const auto higher = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, wall, Up(1));
    EXPECT_TRUE(Becomes(*higher, block(5, 21))) << floor;
  }
}

TEST_F(CrossingHoles, WhatEndsInAMovedOneStillDoes) {
  const auto block = [&](double height) {
    return Block({{{0, 25, height}, gp::DX(), 5, 100},
                  {{30, 25, height}, gp::DZ(), 3, 40},
                  {{70, 0, 21}, gp::DY(), 4, 38}});  // runs through it
  };
  ZavBody* body = block(20);
  // The upright hole begins on the axis of the moved one and has to go on ending in it, so it gets
  // longer by 8 or shorter by 3. The one across spans z 17 to 25 and stays there: after -8 the
  // moved one just touches it from below.
  for (const double up : {-8., 3.}) {
    const auto move =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {10, 25, 25})}, Up(up));
    EXPECT_TRUE(Becomes(*move, block(20 + up))) << up;
  }
}

// On a ball its mouths reach farther out between their corners: no piece of the ball closes them.
TEST_F(CrossingHoles, ADrillStaysOpenInABall) {
  const auto ball = [&](double y) {
    const ZavBody* above = scene.Block({-40, -40, 0.9}, {40, 40, 40});
    const TopoDS_Shape dome = BRepAlgoAPI_Common(BRepPrimAPI_MakeSphere(29.7).Solid(), ZavShapeOf(*above)).Shape();
    // It begins and ends outside the ball of radius 29.7, so both mouths lie on the ball.
    const Drill drill{{-40, y, 10.2}, gp::DX(), 3.1, 80};
    return ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(dome, drill.Body()).Shape());
  };
  ZavBody* body = ball(3.5);
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body,
                                         {FaceAt(body, {0, 6.6, 10.2}), FaceAt(body, {0, 0.4, 10.2})}, By(0, -1.1, 0));
  EXPECT_TRUE(Becomes(*move, ball(2.4)));
}

// It would run on through the far side of the block.
TEST_F(CrossingHoles, OneThatEndsInAnErasedOneGetsAFloor) {
  const Drill across{{50, 25, 0}, gp::DZ(), 6, 40};
  // Here it gives just the drill, which goes into the body beside others.
  const auto block = [&](double depth) { return Drill{{0, 25, 20}, gp::DX(), 4, depth}; };
  // Drilled to x = 52, the hole ends where the upright one is still 5.66 wide to each side. Its
  // own radius is 4, so nothing is left of its floor.
  ZavBody* body = Block({across, block(52), {{80, 25, 0}, gp::DZ(), 5, 40}});
  const ZavListPtrZavFace own{FaceAt(body, {50, 31, 5}), FaceAt(body, {50, 19, 5})};
  ZavListPtrZavFace withAnother = own;
  withAnother.Append({FaceAt(body, {80, 30, 5}), FaceAt(body, {80, 20, 5})});
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, own);
  // The body holds no trace of the 52, so the floor is expected on the axis of the erased hole, at
  // x = 50. Without one it would run on into the hole at x = 80.
  EXPECT_TRUE(Becomes(*erase, Block({block(50), {{80, 25, 0}, gp::DZ(), 5, 40}})));
  const auto both = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, withAnother);
  // With the hole at x = 80 gone too, nothing else could stop it before the far side.
  EXPECT_TRUE(Becomes(*both, Block({block(50)})));
}

TEST_F(CrossingHoles, OneGetsWiderThanTheOtherWhileAThirdChanges) {
  const auto block = [&](double radius, double other) {
    return Block(
        {{{0, 25, 20}, gp::DX(), radius, 50}, {{50, 25, 0}, gp::DZ(), 4, 40}, {{80, 25, 0}, gp::DZ(), other, 40}});
  };
  ZavBody* body = block(3, 5);
  // The radius goes from 3 to 6, past the 4 of the upright hole in which it ends at x = 50. Its
  // end was out of sight there, but now the parts more than 4 to each side have to appear as a
  // floor.
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {20, 25, 23})}, -3);
  // The third hole has a value of its own in the same run and goes from 5 to 6.
  op->AppendThicknessFaceInputData({FaceAt(body, {80, 30, 5})}, -1);
  EXPECT_TRUE(Becomes(*op, block(6, 6)));
}

// Those opposite each other in a tube lie on one cylinder.
TEST_F(CrossingHoles, OppositeOnesOfATubeThatBothGetWiderDoSoOnce) {
  const auto tube = [&](double radius) {
    const TopoDS_Shape pipe =
        BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(30, 50).Shape(), BRepPrimAPI_MakeCylinder(18, 50).Shape());
    return ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(pipe, Drill{{-40, 0, 25}, gp::DX(), radius, 80}.Body()).Shape());
  };
  ZavBody* body = tube(3);
  const auto op =
      ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {24, 0, 28})}, -1);
  // Both walls are named with the same change. Done twice to the cylinder they share, it would
  // give radius 5.
  op->AppendThicknessFaceInputData({FaceAt(body, {-24, 0, 28})}, -1);
  EXPECT_TRUE(Becomes(*op, tube(4)));
}

TEST_F(CrossingHoles, RadialOnesOfATubeMoveAtAnyAngle) {
  // Holes run outwards from the axis of the tube, with radius 3 all the way and 5 from floor on. A
  // floor of 40 lies outside the outer radius of 30, so the wider drill cuts nothing then.
  const auto tube = [&](int count, double from, double floor, double height) {
    TopoDS_Shape body =
        BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(30, 50).Shape(), BRepPrimAPI_MakeCylinder(18, 50).Shape());
    for (int i = 0; i < count; i++) {
      const double angle = from + i * 2 * M_PI / count;
      const gp_Dir out(std::cos(angle), std::sin(angle), 0);
      const gp_Pnt middle(0, 0, height);
      for (const Drill& drill : {Drill{middle, out, 3, 40}, Drill{middle.Translated(gp_Vec(out) * floor), out, 5, 40}})
        body = BRepAlgoAPI_Cut(body, drill.Body()).Shape();
    }
    return ZavBodyOf(scene.factory, body);
  };
  const double askew = M_PI / 3;
  ZavBody* one = tube(1, askew, 26, 25);
  // The step is a ring from 3 to 5 around the axis of the hole at z = 25, so 4 above that lies on
  // it. The move goes 2 inwards along that axis, at 60 degrees and so along neither x nor y.
  const ZavMathPoint onFloor(26 * std::cos(askew), 26 * std::sin(askew), 29);
  const auto deeper = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, one, {FaceAt(one, onFloor)},
                                                         By(-2 * std::cos(askew), -2 * std::sin(askew)));
  EXPECT_TRUE(Becomes(*deeper, tube(1, askew, 24, 25)));

  ZavBody* four = Recognised(scene, tube(4, 0, 40, 25));
  ASSERT_NE(four, nullptr);
  // Just one hole is picked, at its top and its bottom, but all four of the recognised body have
  // to rise to z = 28.
  const auto along = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, four,
                                                        {FaceAt(four, {25, 0, 28}), FaceAt(four, {25, 0, 22})}, Up(3));
  EXPECT_TRUE(Becomes(*along, tube(4, 0, 40, 28)));
}

}  // namespace
