/*
 * Repeats edits whose results are removed again, and checks that what the factory's kernel owns
 * does not pile up. Removing a body comes first, and ZavForgetRemoved then lets go of what
 * belonged to it, so the count is only meaningful after both. The first round is not measured but
 * sets the mark, which leaves out whatever one edit adds for good. The last test asks the same of
 * the shapes themselves, by how many holders their faces have.
 */
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeCylinder.hxx>
#include <TopExp_Explorer.hxx>

#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavForgetRemoved.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// Whoever tries a face in many places keeps only what is still there.
TEST(LongSession, DoesNotGrowWithEditsThatAreTakenBack) {
  RecognisedScene scene;
  ZavBody* block =
      scene.Recognised(scene.Drilled(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5), {{25, 30, 5}}));
  const double volume = Volume(block);
  const auto tryAt = [&](double distance) {
    // Journal and data belong to one try and end with it, so they cannot hold on to anything
    // between two tries.
    ZavHoxJournalList journal(&scene.configuration);
    ZavTopData data(&scene.configuration, &journal);
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, block, {FaceAt(block, {50, 0, 10})},
                                                         ZavMathTransformation(ZavMathVector(0, -distance, 0)));
    move->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(move->Run(), 0);
    ASSERT_TRUE(move->GetResult());
    // The front side measures 100 by 40, which makes 4000 for each unit of the way.
    EXPECT_NEAR(Volume(move->GetResult()), volume + 4000 * distance, 0.01);
    scene.factory.Remove(move->GetResult());
  };
  tryAt(1);
  EXPECT_GT(ZavForgetRemoved(scene.factory), 0u);
  const size_t before = scene.factory.GetKernel().owned.size();
  // Three tries pile up before a single call clears them together, and a second call must find
  // nothing left.
  for (double distance : {2, 3, 4}) tryAt(distance);
  ZavForgetRemoved(scene.factory);
  EXPECT_EQ(scene.factory.GetKernel().owned.size(), before);
  EXPECT_EQ(ZavForgetRemoved(scene.factory), 0u);
}

// What their walls are measured from goes with them.
TEST(LongSession, DoesNotGrowWithHollowsThatAreTakenBack) {
  RecognisedScene scene;
  ZavBody* block = scene.Recognised(scene.Block(100, 60, 40));
  const auto hollow = [&](double thickness) {
    ZavHoxJournalList journal(&scene.configuration);
    const ZavTopData data(&scene.configuration, &journal);
    const auto shell = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &data, block, {FaceAt(block, {50, 30, 40})});
    shell->SetShellValues(0, thickness);
    shell->SetDRepBehavior(&scene.behavior);
    // This ASSERT leaves only the lambda, before anything is removed.
    ASSERT_EQ(shell->Run(), 0);
    const auto round = ZavCreateRiloShapeFilletOpe(&scene.factory, &data, shell->GetResult());
    // The ribbon gets the address of this radius, so it has to live until the run is over.
    ZavDynFilletRadius five(5);
    round->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(shell->GetResult(), {100, 0, 20})}, {&five}));
    round->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(round->Run(), 0);
    // The rounded body was made from the hollow one; both have to go, or the later count would
    // include them.
    scene.factory.Remove(round->GetResult());
    scene.factory.Remove(shell->GetResult());
  };
  hollow(1);
  ZavForgetRemoved(scene.factory);
  const size_t before = scene.factory.GetKernel().owned.size();
  for (const double thickness : {2, 3}) hollow(thickness);
  ZavForgetRemoved(scene.factory);
  EXPECT_EQ(scene.factory.GetKernel().owned.size(), before);
}

TEST(LongSession, LetsGoOfShapesWhoseBodiesAreGone) {
  Scene scene;
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(10, 20).Solid();
  // Adds up the reference counts of the pin's faces. The explorer and the pin hold some
  // themselves, but as many at each count, so only differences tell something.
  const auto countHolders = [&] {
    int count = 0;
    for (TopExp_Explorer face(pin, TopAbs_FACE); face.More(); face.Next())
      count += face.Current().TShape()->GetRefCount();
    return count;
  };
  const int before = countHolders();
  ZavBody* body = ZavBodyOf(scene.factory, pin);
  ZavForgetRemoved(scene.factory);
  // Clearing up must not take the shape from a body that is still there. Only after its removal
  // may the count fall back.
  EXPECT_GT(countHolders(), before);
  scene.factory.Remove(body);
  ZavForgetRemoved(scene.factory);
  EXPECT_EQ(countHolders(), before);
}
