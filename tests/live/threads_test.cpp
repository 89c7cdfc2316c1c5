/*
 * Checks that edits of plates on several threads at once give the same text as on one thread. Each
 * edit builds a scene of its own, rounds four edges of a drilled plate and moves one side of the
 * result. The outcome becomes one string of status, volume, faces in their order and journal, so
 * comparing strings finds a difference in any of them. The texts made on a single thread come
 * first and are the measure for the others.
 */
#include <gtest/gtest.h>

#include <thread>

#include "RecognisedScene.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavHoxOutput.h"
#include "ZavMathBox.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// Everything that a caller can read of a result: its faces in their order, and the journal.
std::string Describe(ZavRiloShapeOperator& op) {
  ZavHoxOutput text;
  const int status = op.Run();
  text << status;
  if (!op.GetResult()) return text.GetText() + op.GetLastErrorText();
  text << " " << Volume(op.GetResult()) << "\n";
  ZavListPtrZavFace faces;
  op.GetResult()->GetAllFaces(faces);
  for (const ZavFace* face : faces) text << face->GetTag() << " " << face->GetBoundingBox().GetLowLimit() << "\n";
  op.GetJournal()->Dump(text);
  return text.GetText();
}

// A plate whose upright edges and one long edge are rounded while others do the same, and whose side is moved then.
std::string EditPlate(int kind) {
  Scene scene;
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10 + kind), {{25, 30, 5}, {75, 30, 5}});
  ZavDynFilletRadius radius(2 + kind);
  auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, plate);
  fillet->SetDRepBehavior(&scene.behavior);
  for (const ZavMathPoint& at : std::vector<ZavMathPoint>{{0, 0, 5}, {100, 0, 5}, {100, 60, 5}, {50, 0, 10. + kind}})
    fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(plate, at)}, {&radius}));
  std::string text = Describe(*fillet);
  // A failed fillet leaves no body to move, so its status and error text are the whole answer.
  if (!fillet->GetResult()) return text;
  auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, fillet->GetResult(),
                                                 {FaceAt(fillet->GetResult(), {100, 30, 5})},
                                                 ZavMathTransformation(ZavMathVector(3, 0, 0)));
  move->SetDRepBehavior(&scene.behavior);
  return text + Describe(*move);
}

}  // namespace

TEST(Threads, WithFactoriesOfTheirOwnGetWhatOneThreadGets) {
  constexpr int Kinds = 4, Rounds = 3;
  std::vector<std::string> alone(Kinds), together(Kinds * Rounds);
  for (int kind = 0; kind < Kinds; ++kind) {
    alone[kind] = EditPlate(kind);
    // Two equal failures would pass the comparison below, hence the fillet's status, which leads
    // the text, has to be 0.
    EXPECT_EQ(alone[kind][0], '0') << alone[kind];
  }
  std::vector<std::thread> threads;
  for (int first = 0; first < Kinds; ++first)
    threads.emplace_back([&, first] {
      // Thread 3 makes the kinds 3, 0 and 1, in the slots 9 to 11. No two threads share a slot, so
      // the vector needs no lock.
      for (int round = 0; round < Rounds; ++round)
        together[first * Rounds + round] = EditPlate((first + round) % Kinds);
    });
  for (std::thread& thread : threads) thread.join();
  for (int first = 0; first < Kinds; ++first)
    for (int round = 0; round < Rounds; ++round)
      EXPECT_EQ(together[first * Rounds + round], alone[(first + round) % Kinds]);
}
