/*
 * Checks the geometric helpers used for cutting on small solids whose radii, lengths and angles
 * can be worked out by hand. Faces on a common cylinder or plane are gathered into one object,
 * corners of a face are measured, and chains of edges are split at vertices. Each test builds its
 * own scene and shares nothing with the others. The order of calls matters within the last test,
 * because a closed chain remembers where it was split.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavfynAPCylinder.h"
#include "ZavfynAPPlane.h"
#include "ZavfynAPSuperEdge.h"
#include "ZavfynAPUtilities.h"

// Picks out the faces of one surface type, because CreateCylinders yields nothing as soon as one
// of the faces it gets is not round.
static ZavListPtrZavFace FacesOf(const ZavBody* body, int kind) {
  ZavListPtrZavFace all, faces;
  body->GetAllFaces(all);
  for (ZavFace* face : all)
    if (face->GetSurface()->GetCanonicalType() == kind) faces.Append(face);
  return faces;
}

TEST(CuttingTools, OfASteppedShaftAreTwoCylinders) {
  Scene scene;
  const ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 10, 30), scene.Cylinder(0, 0, 5, 20, 30));
  std::vector<std::unique_ptr<ZavfynAPCylinder>> cylinders;
  ZavListPtrZavFace all;
  shaft->GetAllFaces(all);
  ZavfynAPCylinder::CreateCylinders(all, cylinders);
  EXPECT_TRUE(cylinders.empty());  // not all of them are round
  ZavfynAPCylinder::CreateCylinders(FacesOf(shaft, ZavTypeId_Cylinder), cylinders);
  ASSERT_EQ(cylinders.size(), 2);

  // The limit of 7 lies between the radii 5 and 10. The flag then serves as an index: if the thick
  // one is at 0, !isThickFirst is 0 and isThickFirst is 1.
  const bool isThickFirst = cylinders[0]->GetRadius() > 7;
  const ZavfynAPCylinder &thick = *cylinders[!isThickFirst], &thin = *cylinders[isThickFirst];
  EXPECT_EQ(thick.GetFaces().Size(), 2);
  EXPECT_NEAR(thick.GetRadius(), 10, 1e-9);
  EXPECT_NEAR(thin.GetRadius(), 5, 1e-9);
  ZavMathPoint start, end, near;
  thin.GetAxisEnds(start, end);
  EXPECT_NEAR(start.DistanceTo(end), 20, 1e-9);

  // The thick cylinder goes from z = 0 to 30 and the thin one from 30 to 50. Both touch the
  // shoulder without crossing it, whereas the middle plane halves the thick one and stays 15 below
  // the thin one.
  const ZavMathPlane shoulder({0, 0, 30}, ZavMathVector(0, 0, 1)), middle({0, 0, 15}, ZavMathVector(0, 0, 1));
  for (const ZavfynAPCylinder* cylinder : {&thick, &thin}) {
    EXPECT_TRUE(cylinder->IsMetByPlane(shoulder, 1e-3));
    EXPECT_FALSE(cylinder->IsSeparatedByPlane(shoulder, 1e-3));
  }
  EXPECT_TRUE(thick.IsMetByPlane(middle, 1e-3) && thick.IsSeparatedByPlane(middle, 1e-3));
  EXPECT_FALSE(thin.IsMetByPlane(middle, 1e-3));
  EXPECT_NEAR(thin.GetAxisEndNearPlane(middle, near), 15, 1e-9);
  EXPECT_NEAR(near.GetZ(), 30, 1e-9);
  EXPECT_EQ(thick.GetAxisEndNearPlane(middle, near), 0);  // half-way
}

TEST(CuttingTools, GatherFacesOnOnePlane) {
  Scene scene;
  const ZavBody* grooved = scene.Cut(scene.Block(100, 60, 20), scene.Block({40, -1, 10}, {60, 61, 21}));
  std::vector<std::unique_ptr<ZavfynAPPlane>> planes;
  // The groove leaves two strips of the top at z = 20, which share one plane. The bottom, four
  // outer walls, the groove's floor and its two walls have a plane each, so ten faces give 9.
  ZavfynAPPlane::CreatePlanes(FacesOf(grooved, ZavTypeId_Plane), planes);
  EXPECT_EQ(planes.size(), 9);  // of ten faces
  const auto top =
      std::find_if(planes.begin(), planes.end(), [](auto& plane) { return plane->GetFaces().Size() == 2; });
  ASSERT_NE(top, planes.end());
  EXPECT_TRUE((*top)->IsParallelTo(ZavMathPlane()));
}

TEST(Corners, AreMeasuredInThreeWays) {
  Scene scene;
  const ZavBody* bracket = scene.Cut(scene.Block(100, 20, 100), scene.Block({20, -1, 20}, {101, 21, 101}));
  const ZavFace* face = FaceAt(bracket, {10, 0, 50});
  ZavListPtrZavEdge edges;
  face->GetLoopEdges(1, edges);
  ASSERT_EQ(edges.Size(), 6);
  for (int i = 1; i <= edges.Size(); ++i) {
    // Wraps around in a list that counts from 1: after edge 6 comes 6 % 6 + 1 = 1.
    const ZavEdge *edge = edges[i], *next = edges[i % edges.Size() + 1];
    // An edge that runs against the loop is left at its start vertex, so that is where the next
    // edge begins.
    const ZavVertex* corner = edge->GetOrientationOn(face) == -1 ? edge->GetStartVertex() : edge->GetEndVertex();
    const bool isInner = corner->GetPoint().DistanceTo({20, 0, 20}) < 1e-6;
    const auto degrees = [](double angle) { return angle * ZavRadianToDegree; };
    EXPECT_NEAR(degrees(ZavfynAPUtilities::ComputeAngleBetweenEdges(corner, edge, next)), 90, 1e-6);
    // The L-shaped face has five corners of 90 degrees and one of 270 at {20, 0, 20}. The angle
    // between the edges is 90 at each of them, and the oriented angle is what the corner angle
    // lacks to 360.
    EXPECT_NEAR(degrees(ZavfynAPUtilities::ComputeCornerAngleInFace(corner, edge, next, face)), isInner ? 270 : 90,
                1e-6);
    EXPECT_NEAR(degrees(ZavfynAPUtilities::ComputeOrientedAngleInLoop(corner, edge, next, face)), isInner ? 90 : 270,
                1e-6);
  }
}

TEST(SuperEdges, AreSplitWhereOthersMeetThem) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 20);
  ZavListPtrZavEdge loop;
  FaceAt(block, {50, 30, 20})->GetLoopEdges(1, loop);
  ZavfynAPSuperEdge first, second;
  ZavVertex *corner = VertexNear(block, {0, 0, 20}), *opposite = VertexNear(block, {100, 60, 20});

  ZavfynAPSuperEdge closed(loop);
  EXPECT_TRUE(closed.GetExtremities().IsEmpty());
  EXPECT_FALSE(closed.SplitAtVertex(corner, first, second));  // one place does not split a loop
  // The failed call has still marked the first corner, so this one completes the split. Opposite
  // corners halve the perimeter of 320 into 160 each, and after that the loop takes no further
  // split.
  ASSERT_TRUE(closed.SplitAtVertex(opposite, first, second));
  EXPECT_NEAR(first.GetLength(), 160, 1e-9);
  EXPECT_NEAR(second.GetLength(), 160, 1e-9);
  EXPECT_FALSE(closed.SplitAtVertex(VertexNear(block, {0, 60, 20}), first, second));

  ZavfynAPSuperEdge open = first, before, after;
  EXPECT_FALSE(open.SplitAtVertex(corner, before, after));  // its end
  ASSERT_TRUE(open.SplitAtVertex(open.GetInnerVertices()[1], before, after));
  // Which of the two halves comes first is left open, so the inner corner may give 100 and 60 or
  // the reverse, and only the sum is checked.
  EXPECT_NEAR(before.GetLength() + after.GetLength(), 160, 1e-9);
  EXPECT_EQ(open.GetExtremityEdge(corner)->GetOrientationOn(FaceAt(block, {50, 30, 20})) == 2, false);
}
