/*
 * Checks the helpers that copy, take apart, repack and store bodies, and those that order edges,
 * sample faces and compare geometry. The tests build small blocks in a Scene, call a helper and
 * compare the result with known points, volumes or cell pointers. Cells are shared wherever a body
 * is built from parts of another, so a pointer picked on the source is also valid for looking into
 * the result. Pointer lists count from 1.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <numbers>

#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavEdgeChain.h"
#include "ZavJexTopoUtilities.h"
#include "ZavMathOBB.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynEdgeUtil.h"
#include "ZavfynFaceUtil.h"
#include "ZavfynXTrimUtil.h"

// The mirror stands at x = 100, so x becomes 200 - x: the hole moves from 20 to 180 and the side
// at 0 to 200. Mirroring swaps left and right, so the orientations must be turned for the copy to
// remain a valid solid.
TEST(BodyUtilities, MirroredCopyIsASolidOfItsOwn) {
  Scene scene;
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{20, 30, 8}});
  const ZavMathPlane mirror({100, 0, 0}, {1, 0, 0});
  const ZavBody* copy =
      ZavfynBodyUtil::TransformBody(drilled, ZavMathTransformation(mirror), &scene.factory, &scene.journal);
  EXPECT_NEAR(Volume(copy), Volume(drilled), 1e-6);
  EXPECT_TRUE(IsValid(copy));
  EXPECT_EQ(copy->Locate({180, 30, 20}), 1);  // in the hole
  EXPECT_EQ(copy->Locate({150, 30, 20}), -1);
  ZavListPtrZavGeometry images;
  // The journal leads from each face to its image, here from the side at x = 0.
  scene.journal.FindLasts(FaceAt(drilled, {0, 30, 20}), images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(copy, {200, 30, 20})});
  ZavMathTransformation stretch;
  // Doubles x and leaves y and z alone. The round hole would become an ellipse, so the call throws
  // instead.
  const double uneven[12] = {2, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
  stretch.SetCoefficients(12, uneven);
  EXPECT_THROW(ZavfynBodyUtil::TransformBody(drilled, stretch, &scene.factory), ZavError);
}

// A body made from the domains of others holds their cells, not copies. It must therefore stay
// whole when one of the sources is removed.
TEST(BodyUtilities, BodiesOfPartsShareTheirCells) {
  Scene scene;
  ZavBody *left = scene.Block(10, 10, 10), *right = scene.Block({20, 0, 0}, {30, 10, 10});
  ZavListPtrZavDomain domains;
  ZavfynBodyUtil::GetAllDomains(left, domains);
  ZavfynBodyUtil::GetAllDomains(right, domains);
  const ZavBody* both = ZavfynBodyUtil::CreateBodyWithDomains(domains, &scene.factory);
  EXPECT_EQ(both->GetNbDomains(), 2);
  EXPECT_NEAR(Volume(both), 2000, 1e-6);
  scene.factory.Remove(left);
  EXPECT_TRUE(both->Contains(FaceAt(both, {0, 5, 5})));
  EXPECT_NEAR(Volume(both), 2000, 1e-6);

  // The first two faces share an edge and form one skin. The third lies on the other block. The
  // edge touches that face in a corner only, which is not enough to join them.
  ZavBody* pack = ZavPersistentUtilities(&scene.factory)
                      .CreateBodyFromCellPack({FaceAt(both, {0, 5, 5}), FaceAt(both, {5, 5, 10}),
                                               FaceAt(both, {30, 5, 5}), EdgeNear(both, {25, 0, 0})});
  int lowest, highest;
  ZavfynBodyUtil::GetBodyDimensions(pack, lowest, highest);
  EXPECT_EQ(lowest, 1);
  EXPECT_EQ(highest, 2);
  EXPECT_EQ(pack->GetNbDomains(), 3);  // two skins and a wire
  EXPECT_TRUE(ZavfynBodyUtil::IsMixedDimensionWithLineic(pack));
  ZavMathVector normal;
  const ZavFace* side = FaceAt(pack, {0, 5, 5});
  // A skin has no inside to tell the direction from, so the faces must keep the orientation that
  // they had on the solid.
  ASSERT_TRUE(pack->GetOutwardNormal(side, side->GetInnerParam(), normal));
  EXPECT_NEAR(normal.GetX(), -1, 1e-9);  // as on the solid
}

TEST(BodyUtilities, PersistentBodyForEachPart) {
  Scene scene;
  ZavPersistentCellInfra infra(&scene.factory, &scene.configuration);
  ZavBody* block = scene.Block(10, 10, 10);
  // Takes the domains of two blocks, so the body has two lumps to be separated again.
  ZavPersistentBody* body = infra.AppendInputBody(ZavfynBodyUtil::CreateBodyWithDomains(
      {block->GetDomain(1), scene.Block({20, 0, 0}, {30, 10, 10})->GetDomain(1)}, &scene.factory));
  ZavListPtrZavPersistentBody parts, volumes;
  ZavfynBodyUtil::ExplodePersistentBodyPerDomain(body, parts);
  ZavfynBodyUtil::GetMonoVolumePBodyList(body, volumes);
  // Both lists are indexed below, so a wrong size ends the test here.
  ASSERT_EQ(parts.Size(), 2);
  ASSERT_EQ(volumes.Size(), 2);
  EXPECT_TRUE(parts[1]->GetBody()->Contains(FaceAt(block, {0, 5, 5})));
  EXPECT_NEAR(Volume(volumes[2]->GetBody()), 1000, 1e-6);
  // The body consists of volumes alone. With nothing of dimension 1 to extract there is no body,
  // not an empty one.
  EXPECT_EQ(ZavfynBodyUtil::CreatePersistentBodyExtractFromDimension(body, 1), nullptr);
  // Without one of its six faces the block no longer encloses anything, and what remains is a skin
  // of five.
  ZavPersistentBody* open = ZavfynXTrimUtil::CreatePersistentBodyByRemovingCells(parts[1], {FaceAt(block, {0, 5, 5})});
  ASSERT_NE(open, nullptr);
  EXPECT_EQ(FaceCount(open->GetBody()), 5);
  EXPECT_TRUE(open->GetBody()->IsSurfacic());
}

// Records name their objects in such a way that reading with the same factory finds the same
// bodies again, not copies.
TEST(BodyUtilities, JournalsComeBackFromRecords) {
  Scene scene;
  ZavBody *a = scene.factory.CreateBody("a"), *b = scene.factory.CreateBody("b");
  scene.journal.Report(ZavJournal_Modification, {a}, {b}, 7);
  scene.journal.ReportDeletion(b);
  ZavMathStream out;
  ZavfynBodyUtil::StreamJournal(out, &scene.journal);
  // A missing journal leaves a record too. The reader then gets null for it, in the order of
  // writing.
  ZavfynBodyUtil::StreamJournal(out, nullptr);
  ZavMathStream in(out.GetBytes());
  const auto journal = ZavfynBodyUtil::UnStreamJournal(in, &scene.factory, &scene.configuration);
  ASSERT_EQ(journal->GetNbItems(), 2);
  EXPECT_EQ(journal->Next(nullptr)->GetInfo(), 7);
  EXPECT_EQ(journal->Next(nullptr)->GetLastObjs(), ZavListPtrZavGeometry{b});
  EXPECT_EQ(ZavfynBodyUtil::UnStreamJournal(in, &scene.factory, &scene.configuration), nullptr);
}

// The three edges form a U that is open at x = 0, given with its middle edge first. The chain has
// to start at an end, so the middle edge moves to place 2, and both ends are at x = 0.
TEST(BodyUtilities, ChainsAreWalkedFromTheirEnds) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 40);
  const ZavListPtrZavEdge edges{EdgeNear(block, {100, 30, 40}), EdgeNear(block, {50, 60, 40}),
                                EdgeNear(block, {50, 0, 40})};
  const ZavEdgeChain chain(edges);
  ASSERT_TRUE(chain.IsChain());
  EXPECT_EQ(chain.GetEdges()[2], edges[1]);
  EXPECT_NEAR(chain.GetStart()->GetPoint().GetX(), 0, 1e-9);
  EXPECT_NEAR(chain.GetEnd()->GetPoint().GetX(), 0, 1e-9);
  // The fourth edge closes the U. A closed chain has no end to start from, so it starts with the
  // first edge given and runs in the sense asked for.
  const ZavListPtrZavEdge rim{edges[1], edges[2], edges[3], EdgeNear(block, {0, 30, 40})};
  for (const short sense : {1, -1}) {
    const ZavEdgeChain loop(rim, sense);
    EXPECT_EQ(loop.GetEdges()[1], rim[1]);
    EXPECT_EQ(loop.GetOrientation(1), sense);
  }
  ZavListPtrZavEdge ordered;
  // The edges at y = 60 and y = 0 are parallel and have no vertex in common.
  EXPECT_FALSE(ZavJexTopoUtilities::FastEdgeOrdering({edges[2], edges[3]}, nullptr, ordered));  // a gap
  ZavListPtrZavFace atStart, atEnd;
  ZavPersistentUtilities::GetLimitingFaces(edges, block, atStart, atEnd);
  // The open ends are the corners (0, 0, 40) and (0, 60, 40). The side at x = 0 meets the chain at
  // both, so the two lists are equal.
  EXPECT_EQ(atStart, ZavListPtrZavFace{FaceAt(block, {0, 30, 20})});
  EXPECT_EQ(atEnd, atStart);
  ZavEdge *before, *after;
  ASSERT_TRUE(ZavfynEdgeUtil::GetAdjacentEdgesOnFace(edges[1], FaceAt(block, {50, 30, 40}), before, after));
  // Which neighbour comes before and which after depends on how the loop runs, so they are
  // compared as a set.
  EXPECT_TRUE((ZavListPtrZavEdge{before, after}.IsSameSet({edges[2], edges[3]})));
}

// The hole of radius 25 takes about a third of the face and leaves strips of 5 beside it. Samples
// spread over the whole rectangle would often fall into it.
TEST(BodyUtilities, SamplesLieInTheMaterialOfTheFace) {
  Scene scene;
  const ZavBody* ring = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 25}});
  const ZavFace* top = FaceAt(ring, {1, 1, 10});
  std::vector<ZavSurParam> samples;
  ZavfynFaceUtil::ComputeSamples(top, 20, samples);
  EXPECT_GT(samples.size(), 5u);
  for (const ZavSurParam& at : samples) EXPECT_EQ(top->Locate(at), -1);
  // The hole does not count for the box: 100 x 60 x 10, with a thousandth of margin.
  EXPECT_NEAR(ring->GetOrientedBox().Volume(), 60000, 60);
}

TEST(MathUtilities, SimpleSurfacesAreFoundBehindFreeForms) {
  Scene scene;
  // Turns the cylinder into a free form of the same shape. The type check below makes sure that
  // there is really something to recognise.
  const ZavBody* shaft =
      ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*scene.Cylinder(10, 0, 5, 20)), true).Shape());
  const ZavFace* side = FaceAt(shaft, {15, 0, 10});
  ASSERT_EQ(side->GetSurface()->GetType(), ZavTypeId_NurbsSurface);
  bool created;
  ZavSurface* cylinder = ZavRiloShapeMathUtilities::GetElementarySurface(side, created);
  ASSERT_NE(cylinder, nullptr);
  // Tells that the surface was made for this call and is not the one the face lies on.
  EXPECT_TRUE(created);
  EXPECT_EQ(cylinder->GetType(), ZavTypeId_Cylinder);
  double radius;
  ASSERT_TRUE(cylinder->GetRadius(radius));
  EXPECT_NEAR(radius, 5, 1e-6);
  // The comparison goes by shape, so a cylinder and a free form can be the same.
  EXPECT_TRUE(cylinder->IsSameAs(side->GetSurface()));
}

// Planes and lines are given by a point and a direction, and many such pairs describe the same
// one. sameFloor has another point and the opposite normal but is the same plane; higher differs
// by 1 in z.
TEST(MathUtilities, PlanesAndLinesCompareByTheirPoints) {
  using Utilities = ZavRiloShapeMathUtilities;
  const ZavMathPlane floor({0, 0, 0}, {0, 0, 1}), sameFloor({5, 9, 0}, {0, 0, -1}), higher({0, 0, 1}, {0, 0, 1});
  EXPECT_TRUE(Utilities::AreSamePlane(floor, sameFloor));
  EXPECT_FALSE(Utilities::AreSamePlane(floor, higher));
  // The order of the planes in the lists does not matter.
  EXPECT_TRUE(Utilities::AreSameMathPlaneList({floor, higher}, {higher, sameFloor}));
  // Both lines lie in z = 0 and cross. Raised by 1, the second passes over the first and no plane
  // holds both.
  EXPECT_TRUE(Utilities::AreCoplanarMathLine({{0, 0, 0}, {1, 0, 0}}, {{3, 3, 0}, {0, 1, 0}}));
  EXPECT_FALSE(Utilities::AreCoplanarMathLine({{0, 0, 0}, {1, 0, 0}}, {{3, 3, 1}, {0, 1, 0}}));
  // The line rises by 1 for each 1 along x, so it stands at 45 degrees to the floor.
  EXPECT_NEAR(Utilities::GetAngle(floor, {{0, 0, 0}, {1, 0, 1}}), std::numbers::pi / 4, 1e-9);
  EXPECT_EQ(Utilities::GetTransformationType(ZavMathTransformation(ZavMathLine({5, 0, 0}, {0, 0, 1}), 1)), 2);
  EXPECT_EQ(Utilities::GetTransformationType(ZavMathTransformation(floor)), 3);
}
