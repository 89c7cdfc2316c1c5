// How the ribbon model sees edges, faces, vertices and borders of a body.

#include <gmock/gmock.h>

#include <numbers>

#include "RibbonModel.h"
#include "ZavHoxOutput.h"
#include "ZavRfoStif.h"
#include "ZavTopOpIntError.h"

namespace {

constexpr double Pi = std::numbers::pi;

class RibbonTopology : public testing::Test {
 protected:
  // Each test gets a fresh scene. The RibbonModel is a local built over it, so the model is gone
  // before the scene that made its bodies.
  RecognisedScene scene;
};

TEST_F(RibbonTopology, EdgesKnowHowTheirFacesMeet) {
  // The cut takes x 20 to 80 and z 20 to 80 out over the full depth and leaves an L: a floor 20
  // high and a wall 20 thick. Its inner corner runs along y at x = 20, z = 20. The rounding sits
  // on the outer top edge of the wall, at x = 0, z = 80.
  ZavBody* ell = scene.Cut(scene.Block(80, 50, 80), scene.Block({20, 0, 20}, {80, 50, 80}));
  RibbonModel model(scene, scene.Recognised(scene.Filleted(ell, {EdgeAt{0, 25, 80}}, 5)));
  const struct {
    ZavMathPoint at;
    bool smooth, convex, concave;
    // Signed: a quarter turn is positive at an outer corner, negative at the inner one, and 0
    // where the faces run on smoothly. The radius 5 rounding reaches the top 5 in from x = 0,
    // hence the smooth edge at x = 5.
    double angle;
  } cases[] = {
      {{80, 25, 0}, false, true, false, Pi / 2},
      {{20, 25, 20}, false, false, true, -Pi / 2},
      {{5, 25, 80}, true, false, false, 0},
  };
  for (const auto& each : cases) {
    ZavTopRfoEdg* edge = model.EdgAt(each.at);
    ASSERT_TRUE(edge->IsComplete());
    EXPECT_FALSE(edge->IsFreeBorder());
    EXPECT_EQ(edge->HasSharpnessKind2(), each.smooth);
    EXPECT_EQ(edge->IsConvex(), each.convex);
    EXPECT_EQ(edge->IsConcave(), each.concave);
    // The smooth edge is neither convex nor concave and still has to answer false here, so this
    // query is not the mere absence of the other two.
    EXPECT_FALSE(edge->HasNoConvexity());
    EXPECT_NEAR(edge->GetFacesAngle(), each.angle, 1e-6);
  }
}

TEST_F(RibbonTopology, TangentsPointAwayFromTheEdge) {
  RibbonModel model(scene, scene.Recognised(scene.Block(100, 60, 40)));
  ZavTopRfoEdg *along = model.EdgAt({50, 0, 0}), *across = model.EdgAt({100, 30, 0}),
               *apart = model.EdgAt({50, 60, 40});
  ZavTopRfoVtx* corner = along->GetCommonVertex(across);
  ASSERT_NE(corner, nullptr);
  // The tangent leaves the edge at the given vertex, whichever way the curve runs. The corner is
  // (100, 0, 0): one edge arrives there along +X, the other, which spans y 0 to 60, along -Y.
  EXPECT_NEAR(along->GetTangent(corner).GetX(), 1, 1e-9);
  EXPECT_NEAR(across->GetTangent(corner).GetY(), -1, 1e-9);
  EXPECT_EQ(along->GetCommonVertex(apart), nullptr);
  // A vertex that is not an end of the edge throws instead of giving some direction.
  EXPECT_THROW(along->GetTangent(apart->GetStVertex()), ZavTopOpIntError);
  EXPECT_THROW(along->GetFace(3), ZavTopOpIntError);
}

TEST_F(RibbonTopology, HowAnEdgeRunsAlongAnAxis) {
  ZavBody* body = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  RibbonModel model(scene, scene.Recognised(body));
  const ZavMathLine axis({50, 30, 0}, {0, 0, 1}), other({0, 0, 0}, {1, 0, 0});
  double low, high;
  // The rim lies square to the axis and at one distance from it, so it makes no way along it: 0.
  EXPECT_EQ(model.EdgAt({50, 38, 40})->GetAxialBehaviour(&axis, low, high), 0);
  ZavTopRfoEdg* upright = model.EdgAt({100, 60, 20});
  // The sign depends on the direction of the edge, which the test leaves open. The bounds are
  // positions along the axis from its origin, so 0 and 40 are the bottom and top of the block.
  EXPECT_EQ(std::abs(upright->GetAxialBehaviour(&axis, low, high)), 1);
  EXPECT_NEAR(low, 0, 1e-9);
  EXPECT_NEAR(high, 40, 1e-9);
  // The upright is square to this axis too, but unlike the rim it is no arc around it. That case
  // throws instead of giving 0.
  EXPECT_THROW(upright->GetAxialBehaviour(&other, low, high), ZavTopOpIntError);
  // Half a circle goes there and back.
  const ZavMathLine sideways({50, 30, 40}, {0, 1, 0}), square({50, 30, 40}, {1, 0, 0});
  ZavTopRfoEdg* arc = model.EdgAt({50, 38, 0});
  // Where the circle is split decides which axis shows the turn. With the ends at y = 30, the half
  // through y = 38 goes out and back along Y; otherwise the X axis is taken.
  const bool splitsAlongX = std::abs(arc->GetCell()->GetStartVertex()->GetPoint().GetY() - 30) < 1e-6;
  EXPECT_EQ(std::abs(arc->GetAxialBehaviour(splitsAlongX ? &sideways : &square, low, high)), 2);
}

TEST_F(RibbonTopology, FacesKnowTheirLoopsAndSurface) {
  RibbonModel model(scene, scene.Recognised(scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}})));
  ZavTopRfoFac* top = model.FacAt({10, 10, 40});
  ASSERT_EQ(top->GetNbLoops(), 2);
  ZavListPtrZavTopRfoEdg all, rim;
  // Loop 0 stands for all loops together: four outer edges and the two halves of the rim make 6.
  // Single loops count from 1, with the hole second.
  top->GetEdges(all, 0);
  top->GetEdges(rim, 2);
  EXPECT_EQ(all.Size(), 6);
  ASSERT_EQ(rim.Size(), 2);
  // Next and previous wrap around within one loop. Before the first outer edge comes the fourth,
  // not the sixth entry of the full list.
  EXPECT_EQ(top->GetNextEdge(rim[2]), rim[1]);
  EXPECT_EQ(top->GetPreviousEdge(rim[1]), rim[2]);
  EXPECT_EQ(top->GetPreviousEdge(all[1]), all[4]);
  EXPECT_EQ(top->GetLoopOfEdge(rim[1]), 2);
  EXPECT_THROW(top->GetEdges(all, 3), ZavTopOpIntError);
  // The edges were read above, so they exist already, and building them a second time is refused.
  EXPECT_THROW(top->BuildEdges(), ZavTopOpIntError);

  ASSERT_TRUE(top->IsPlane());
  EXPECT_NEAR(top->GetOrientedPlaneNormal().GetZ(), 1, 1e-9);
  // 100 x 60 less the hole, 8 squared times pi: about 5798.94.
  EXPECT_NEAR(top->GetArea(), 6000 - 64 * Pi, 1e-6);
  ZavTopRfoFac* wall = model.FacAt({50, 38, 20});
  EXPECT_THROW(wall->GetRadius(), ZavTopOpIntError);  // nobody asked yet what it is
  // Asking has a lasting effect: after this answer the radius and the axis can be read, so keep
  // the question before them.
  ASSERT_TRUE(wall->IsCylinder());
  EXPECT_NEAR(wall->GetRadius(), 8, 1e-9);
  EXPECT_NEAR(std::abs(wall->GetAxisDirection().GetZ()), 1, 1e-9);
  EXPECT_THROW(wall->GetPlaneNormal(), ZavTopOpIntError);
}

TEST_F(RibbonTopology, AVertexCollectsWhatIsAroundIt) {
  RibbonModel model(scene, scene.Recognised(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5)));
  // Here the rounding, the top and the side at x = 0 meet. The seam between rounding and top is
  // smooth, the two edges on the side are sharp, and none is free, which gives 1, 2, 0.
  ZavTopRfoVtx* vertex = model.container.GetOrCreateVtx(VertexNear(model.body, {0, 5, 40}));
  // Needs ComputeNeighbourhood first; until then the vertex refuses to list its edges.
  EXPECT_THROW(vertex->GetEdges(), ZavTopOpIntError);
  vertex->ComputeNeighbourhood();
  EXPECT_EQ(vertex->GetNbFaces(), 3);
  int smooth, sharp, free;
  vertex->CountEdges(smooth, sharp, free);
  EXPECT_EQ((std::array{smooth, sharp, free}), (std::array{1, 2, 0}));
  EXPECT_EQ(vertex->GetNbEdges(), 3);
  EXPECT_FALSE(vertex->IsFreeLinked());
}

TEST_F(RibbonTopology, ASkinHasItsBordersInOrder) {
  RibbonModel model(scene, scene.Recognised(scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}})));
  ZavTopRfoFac *top = model.FacAt({10, 10, 40}), *front = model.FacAt({50, 0, 20}), *bottom = model.FacAt({10, 10, 0});
  bool irregular;
  ZavTopRfoSki* skin = model.container.CreateSkin({top, front}, 0);
  skin->BuildWires(irregular);
  EXPECT_FALSE(irregular);
  ASSERT_EQ(skin->GetNbWires(), 2);
  ZavTopRfoWir *outer = skin->GetWire(1), *inner = skin->GetWire(2);
  // Top and front have four outer edges each. The one they share is inside the skin and drops out
  // on both sides: 8 - 2 = 6.
  EXPECT_EQ(outer->GetNbEdges(), 6);
  EXPECT_TRUE(outer->IsClosed() && inner->IsClosed());
  EXPECT_FALSE(skin->IsInnerWire(outer));
  EXPECT_TRUE(skin->IsInnerWire(inner));
  EXPECT_FALSE(skin->HasSeveralOuterWires());
  EXPECT_TRUE(outer->IsGloballyConvex());
  // Neighbours in the list must touch. The pair of last and first is left to IsClosed above.
  for (int i = 1; i < 6; ++i) EXPECT_NE(outer->GetEdge(i)->GetCommonVertex(outer->GetEdge(i + 1)), nullptr);
  EXPECT_TRUE(outer->HasFaceAtVertex(bottom));
  ZavListPtrZavTopRfoFac across;
  skin->GetNeighbourFacesAlong(outer, across);
  // Six edges but four faces: the left and right sides each run along both top and front and are
  // listed once.
  EXPECT_EQ(across.Size(), 4);

  // The order of the faces does not make a new skin, so the same pair gives null. CreateExtraSkin
  // hands one out all the same.
  EXPECT_EQ(model.container.CreateSkin({front, top}, 0), nullptr);
  EXPECT_NE(model.container.CreateExtraSkin({front, top}), nullptr);
  EXPECT_THROW(model.container.CreateSkin({top, top}, 0), ZavTopOpIntError);
  // Top and bottom share no edge. Creating the skin passes; it is the walk along the border that
  // throws.
  ZavTopRfoSki* apart = model.container.CreateSkin({top, bottom}, 0);
  EXPECT_THROW(apart->BuildWires(irregular), ZavTopOpIntError);
}

TEST_F(RibbonTopology, ABorderThatTouchesItselfIsFollowedAroundItsFaces) {
  // Four heights around the middle: the tops at 20 meet only there.
  ZavBody* body = scene.Joined(scene.Block(40, 40, 10), scene.Block(20, 20, 30));
  body = scene.Joined(body, scene.Block({20, 0, 0}, {40, 20, 20}));
  body = scene.Joined(body, scene.Block({0, 20, 0}, {20, 40, 20}));
  ASSERT_EQ(FaceCount(body), 13);
  RibbonModel model(scene, scene.Recognised(body));
  ZavTopRfoFac *one = model.FacAt({30, 10, 20}), *other = model.FacAt({10, 30, 20});
  // A chain: one top, the side at y = 0, the side at x = 0, the other top. Its two ends touch in a
  // single point, so the border is one wire that passes there twice.
  ZavTopRfoSki* skin = model.container.CreateSkin({one, model.FacAt({30, 0, 5}), model.FacAt({0, 30, 5}), other}, 0);
  bool irregular;
  skin->BuildWires(irregular);
  EXPECT_TRUE(irregular);
  ASSERT_EQ(skin->GetNbWires(), 1);
  const ZavTopRfoVtx* middle = model.container.GetOrCreateVtx(VertexNear(body, {20, 20, 20}));
  const ZavListPtrZavTopRfoEdg& edges = skin->GetWire(1)->GetEdges();
  int passes = 0;
  for (int i = 1; i <= edges.Size(); ++i) {
    // The lists count from 1, so i % Size + 1 leads from the last edge back to the first.
    const ZavTopRfoEdg *edge = edges[i], *next = edges[i % edges.Size() + 1];
    ASSERT_NE(edge->GetCommonVertex(next), nullptr);
    if (edge->GetCommonVertex(next) != middle) continue;
    ++passes;
    // At the touching point the walk has to stay with the face it came along and not jump over to
    // the other top.
    EXPECT_EQ(skin->GetFaceInSkin(edge), skin->GetFaceInSkin(next));
  }
  EXPECT_EQ(passes, 2);

  // The tall part in the middle is a feature: one border runs along it, the other one around the whole.
  ZavRfoStif* tall = model.container.CreateStif();
  tall->SetFaces({model.FacAt({20, 10, 25}), model.FacAt({10, 20, 25})});
  // Cuts the wire at the point it passes twice. The part along the tall feature becomes wire 1,
  // the part around the outside wire 2.
  skin->SplitWire(one, other, tall);
  ASSERT_EQ(skin->GetNbWires(), 2);
  EXPECT_TRUE(skin->GetWire(1)->IsClosed() && skin->GetWire(2)->IsClosed());
  EXPECT_EQ(skin->GetWire(1)->GetNbEdges() + skin->GetWire(2)->GetNbEdges(), edges.Size());
  EXPECT_TRUE(skin->GetWire(1)->HasFace(model.FacAt({20, 10, 25})));
  EXPECT_FALSE(skin->GetWire(2)->HasFace(model.FacAt({20, 10, 25})));
  // With the border already in two wires there is nothing left to split, and the call throws.
  EXPECT_THROW(skin->SplitWire(one, other, tall), ZavTopOpIntError);
}

TEST_F(RibbonTopology, StripsHaveEnds) {
  RibbonModel model(scene, scene.Recognised(scene.Block(100, 60, 40)));
  ZavTopRfoFac *left = model.FacAt({0, 30, 20}), *top = model.FacAt({50, 30, 40}), *right = model.FacAt({100, 30, 20}),
               *bottom = model.FacAt({50, 30, 0});
  ZavTopRfoFac *first, *second;
  ZavListPtrZavTopRfoFac interior;
  // Top comes first in the list but lies between the others, so the ends follow from who touches
  // whom. Which end is first stays open.
  model.container.CreateSkin({top, left, right}, 0)->GetEndFaces(first, second, &interior);
  EXPECT_THAT((std::array{first, second}), testing::UnorderedElementsAre(left, right));
  EXPECT_THAT(interior, testing::ElementsAre(top));
  // With the bottom the strip closes into a ring. It has no ends, and both pointers come back
  // null.
  model.container.CreateSkin({top, left, right, bottom}, 0)->GetEndFaces(first, second);
  EXPECT_TRUE(!first && !second);
}

TEST_F(RibbonTopology, NeighbouringSkinsHaveTwinWires) {
  RibbonModel model(scene, scene.Recognised(scene.Block(100, 60, 40)));
  bool irregular;
  ZavTopRfoFac* top = model.FacAt({50, 30, 40});
  ZavListPtrZavTopRfoFac rest;
  for (const ZavMathPoint& at : {ZavMathPoint{0, 30, 20}, {50, 0, 20}, {100, 30, 20}, {50, 60, 20}, {50, 30, 0}})
    rest.Append(model.FacAt(at));
  // One skin is the top, the other the five remaining faces, so both have the same four edges as
  // their border.
  ZavTopRfoSki *one = model.container.CreateSkin({top}, 0), *other = model.container.CreateSkin(rest, 0);
  one->BuildWires(irregular), other->BuildWires(irregular);
  EXPECT_TRUE(one->GetWire(1)->IsTwinOf(other->GetWire(1)));
  ZavListPtrZavTopRfoEdg common;
  EXPECT_TRUE(one->GetCommonEdges(other, common));
  EXPECT_EQ(common.Size(), 4);
  // These edges already border both skins, and asking for a further twin wire on them throws.
  EXPECT_THROW(model.container.CreateTwinWire(common), ZavTopOpIntError);
}

}  // namespace
