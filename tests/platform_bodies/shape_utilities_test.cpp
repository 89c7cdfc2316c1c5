/*
 * Checks the topological and geometric helpers for sets of faces and edges, mostly on a plate of
 * 100 by 60 by 10 with two drilled holes of radius 5. The wall of each hole consists of two half
 * faces, and the expected counts follow from that. Results come back through list parameters;
 * where two lists are filled together, equal indices belong together. IsSameSet is used where the
 * order of the result doesn't matter, plain equality where it does.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavMathBox.h"
#include "ZavMathCircle.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"

using Utilities = ZavRiloShapeUtilities;

class ShapeUtilities : public testing::Test {
 protected:
  Scene scene;
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavFace *top = FaceAt(plate, {1, 1, 10}), *bottom = FaceAt(plate, {1, 1, 0}), *side = FaceAt(plate, {100, 30, 5});
  ZavListPtrZavFace hole{FaceAt(plate, {25, 35, 5}), FaceAt(plate, {25, 25, 5})};
};

TEST_F(ShapeUtilities, BordersOfAHoleAreItsTwoRims) {
  ZavListPtrZavEdge borders, inner, withTop;
  ZavListPtrZavFace faceOfEdge, ofHole, ofTop;
  Utilities::GetBorders(hole, borders, &faceOfEdge);
  // Two rims of two arcs each. The two seams between the halves are not borders but internal
  // edges.
  EXPECT_EQ(borders.Size(), 4);
  for (int i = 1; i <= borders.Size(); ++i) EXPECT_NE(borders[i]->GetOrientationOn(faceOfEdge[i]), 2);
  Utilities::GetInternalEdges(hole, inner);
  EXPECT_EQ(inner.Size(), 2);
  Utilities::GetCommonBoundingEdges(hole, {top}, withTop, &ofHole, &ofTop);
  EXPECT_EQ(withTop.Size(), 2);
  EXPECT_TRUE(ofHole.IsSameSet(hole));
  // The lists of faces run parallel to the edges, so top appears once for each of its two arcs.
  EXPECT_EQ(ofTop, (ZavListPtrZavFace{top, top}));

  ZavMathCircle circle;
  ASSERT_TRUE(Utilities::GetCircle(withTop[1], circle));
  EXPECT_NEAR(circle.GetRadius(), 5, 1e-9);
  EXPECT_NEAR(circle.GetCenter().DistanceTo({25, 30, 10}), 0, 1e-9);
}

TEST_F(ShapeUtilities, NeighboursOverEdgesAndOverVertices) {
  ZavListPtrZavFace adjacent, connected, smooth;
  Utilities::GetAdjacentFaces(ZavListPtrZavCell(hole), plate, adjacent);
  EXPECT_TRUE(adjacent.IsSameSet({top, bottom}));
  // The assignment in the argument empties the list before the call, so the count is that of this
  // call alone.
  Utilities::GetAdjacentFaces(side, plate, adjacent = {});
  EXPECT_EQ(adjacent.Size(), 4);
  Utilities::GetConnectedFaces({side}, plate, connected);
  EXPECT_EQ(connected.Size(), 4);  // nothing more meets it in a corner only
  // Only the other half continues the wall smoothly; top and bottom meet it at a right angle.
  Utilities::GetSmoothAdjacentFaces({hole[1]}, plate, smooth);
  EXPECT_EQ(smooth, ZavListPtrZavFace{hole[2]});
  EXPECT_TRUE(Utilities::AreConnected(side, ZavListPtrZavFace{top}));
  EXPECT_FALSE(Utilities::AreConnected(side, hole));
  EXPECT_EQ(Utilities::GetFrontierContinuity(hole, {top}, plate), 1);
}

TEST_F(ShapeUtilities, GroupsAndChains) {
  ZavListPtrZavEdge rims, ordered;
  Utilities::GetBorders(hole, rims);
  std::vector<ZavListPtrZavEdge> groups;
  Utilities::GetGroupsOfConnexEdges(rims, groups);
  ASSERT_EQ(groups.size(), 2u);
  ZavVertex *first, *last;
  EXPECT_TRUE(Utilities::OrderPseudoWireEdges(groups[0], ordered, &first, &last));
  // A closed chain has no first vertex, and that is how a caller tells it from an open one.
  EXPECT_EQ(first, nullptr);
  // Two separate rims can't be put into one chain.
  EXPECT_FALSE(Utilities::OrderPseudoWireEdges(rims, ordered));

  ZavListPtrZavFace all, reached;
  plate->GetAllFaces(all);
  ZavListPtrZavEdge rimsOfTop;
  Utilities::GetCommonEdges({top}, all.Difference({top}), rimsOfTop);
  // The last list holds edges not to be crossed. With all edges of the top in it the walk can't
  // leave its seed; without it the walk reaches the whole plate.
  Utilities::PropagateFacesAmongFaces({top}, all, reached, rimsOfTop);
  EXPECT_EQ(reached, ZavListPtrZavFace{top});
  Utilities::PropagateFacesAmongFaces({top}, all, reached);
  EXPECT_EQ(reached.Size(), FaceCount(plate));
}

TEST_F(ShapeUtilities, AFilletedCornerCarriesTheChainOverTheTop) {
  const ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}, {100, 60, 20}}, 5);
  ZavListPtrZavEdge chain;
  Utilities::PropagateEdge({EdgeNear(block, {50, 0, 40})}, block, chain);
  // The rounded corners at x = 100 are tangent to the sides, so the chain runs front, arc, right,
  // arc, back. It ends at the two sharp corners at x = 0.
  EXPECT_EQ(chain.Size(), 5);  // three sides and two arcs
  ZavListPtrZavVertex ends;
  Utilities::GetExtremities(chain, ends);
  EXPECT_EQ(ends.Size(), 2);
  // The last list stops the chain: with the right side in it only the front and the first arc
  // remain.
  Utilities::PropagateEdge({EdgeNear(block, {50, 0, 40})}, block, chain = {}, {EdgeNear(block, {100, 30, 40})});
  EXPECT_EQ(chain.Size(), 2);
}

TEST_F(ShapeUtilities, GeometryOfFaceSets) {
  ZavMathVector normal;
  ZavMathPoint point;
  ASSERT_TRUE(Utilities::EvalAverageNormal({top, side}, plate, normal, point));
  // Normals are weighted by area: about 5843 for the top against 600 for the side. Unweighted,
  // both components would be equal.
  EXPECT_GT(normal.GetZ(), normal.GetX());
  EXPECT_GT(normal.GetX(), 0);
  // Opposite normals of equal area cancel out, which leaves no direction to give.
  EXPECT_FALSE(Utilities::EvalAverageNormal({top, bottom}, plate, normal, point));
  EXPECT_NEAR(Utilities::CalculateLengthOfFeatureAlongAnAxis(hole, ZavMathLine({25, 30, 7}, {0, 0, -1}), point), 10,
              1e-6);
  // The axis points down from z = 7, yet the point is the hole's upper end: the start of the
  // feature along the axis, not the origin of the line.
  EXPECT_NEAR(point.DistanceTo({25, 30, 10}), 0, 1e-6);
  ZavListPtrZavFace found;
  Utilities::GetFacesFromSurface(hole[1]->GetSurface(), plate, found);
  EXPECT_TRUE(found.IsSameSet(hole));
  // The box reaches from z = 4 to 6 and stays clear of top and bottom, so only the wall is hit.
  Utilities::GetImpactedByBBFaceList(plate, ZavMathBox({20, 25, 4}, {30, 35, 6}), found = {});
  EXPECT_TRUE(found.IsSameSet(hole));
}

TEST_F(ShapeUtilities, FreeBordersOfASkin) {
  const ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({top, side}, plate);
  EXPECT_TRUE(skin->IsSurfacic());
  EXPECT_EQ(skin->GetNbDomains(), 1);
  EXPECT_TRUE(skin->Contains(top));
  ZavListPtrZavEdge edges;
  Utilities::GetBorderEdgeList(skin, edges);
  // The top has 4 outer edges and 4 arcs, the side has 4 edges, and one is shared: 7 + 3 = 10 are
  // free.
  EXPECT_EQ(edges.Size(), 10);
  EXPECT_FALSE(Utilities::IsClosedSkin(skin));
  EXPECT_TRUE(Utilities::IsFreeBorderFaces({side}, skin));
  // In the closed plate the same face has a neighbour over each of its edges.
  EXPECT_FALSE(Utilities::IsFreeBorderFaces({side}, plate));
  EXPECT_FALSE(Utilities::OnlyOnOnePlaneBody(skin));
}
