/*
 * Moves one face and reports a failed run or a warning, with its text, as a failure of the calling
 * test; it does not stop there, so the result is handed out in either case.
 */
#pragma once
// A move that succeeds and has nothing to warn of.

#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavRiloShapeTransformFaceOpe.h"

inline ZavBody* QuietlyMoved(RecognisedScene& scene, ZavBody* body, const ZavMathPoint& face,
                             const ZavMathTransformation& way) {
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, way);
  move->SetDRepBehavior(&scene.behavior);
  EXPECT_EQ(move->Run(), 0) << move->GetLastErrorText();
  EXPECT_EQ(move->GetLastWarning(), nullptr) << move->GetLastWarningText();
  return move->GetResult();
}
