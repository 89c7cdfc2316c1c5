/*
 * Gives the defeaturing tests a fixture that builds solids, holds the run options and compares a
 * result with an expected volume and face count. The operators that a test creates are all handed
 * the same options object, so a test sets the options before it creates and runs the operator that
 * should follow them.
 */
#pragma once
// Runs defeaturing on small solids, and checks what is left of them.

#include <gtest/gtest.h>

#include <memory>

#include "Solids.h"
#include "ZavDefeatureOpe.h"
#include "ZavMathConstants.h"
#include "ZavRiloShapeDraftFaceOpe.h"

class Defeature : public testing::Test, protected Scene {
 protected:
  // Runs on a body, and checks what is left of it.
  std::unique_ptr<ZavDefeatureOpe> Create(ZavBody* body) {
    return ZavCreateDefeatureOpe(&factory, &topData, body, options.get());
  }
  static void ExpectResult(ZavDefeatureOpe& op, double volume, int faces) {
    // A failed ASSERT returns from this helper alone; the test that called it goes on with its
    // next line.
    ASSERT_EQ(op.Run(), 0);
    ASSERT_TRUE(op.GetResult());
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op.GetResult()), faces);
    EXPECT_TRUE(IsValid(op.GetResult()));
  }
  static ZavDefeatureRunCounts CountsOf(const ZavDefeatureOpe& op) {
    ZavDefeatureRunCounts counts;
    op.GetDefeatureRunCounts(counts);
    return counts;
  }
  void AskForAllFillets() { options->SetRecognizeFillets(true), options->SetSelectAllFilletFaces(true); }
  void AskForAllHoles() { options->SetRecognizeHoles(true), options->SetSelectAllFacesFromHoles(true); }

  ZavBody* TwoRounds() {
    return Filleted(Filleted(Block(100, 60, 20), {EdgeAt{0, 0, 10}}, 3), {EdgeAt{100, 60, 10}}, 8);
  }
  ZavBody* Drafted(ZavBody* body, const ZavMathPoint& side, double degrees, const ZavMathPoint& neutral) {
    auto op =
        ZavCreateRiloShapeDraftFaceOpe(&factory, &topData, body, {FaceAt(body, side)}, degrees * ZavDegreeToRadian);
    op->SetNeutral(ZavListPtrZavFace{FaceAt(body, neutral)});
    op->SetDRepBehavior(&behavior);
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  // The entries are x, y and radius. The holes take 2 * 4 * pi + 2 * 25 * pi of area, so 60000 -
  // 580 * pi, about 58177.88, is left.
  ZavBody* FourHoles() { return Drilled(Block(100, 60, 10), {{20, 20, 2}, {20, 40, 2}, {70, 20, 5}, {70, 40, 5}}); }

  std::unique_ptr<ZavPJexDefeatureRunOptions> options = ZavCreateDefeatureRunOptions();
};
