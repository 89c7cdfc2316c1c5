/*
 * Takes a feature off a body, lets an operator edit what is left, puts the feature back, and
 * checks that a recorded redo gives the same. The described body has to be stored as the input
 * first, because both the removal and the redo refer to it. The steps share one infra, which
 * connects the bodies with each other.
 */
#pragma once
#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "ZavError.h"
#include "ZavHoxReplay.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoFeatureOpe.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavfynRemoveFeatureSettings.h"

// Features come off a body, somebody edits it, and they return.
class RedoTest : public testing::Test {
 protected:
  static constexpr int Number = 7;

  ZavPersistentBody* Described(ZavBody* body, const ZavRiloInfra::ManifoldCreation& how = {}) {
    infra.SetDRepBehavior(&scene.behavior);
    ZavPersistentBody* described = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(described, nullptr, nullptr, how), S_OK);
    return described;
  }
  // Works on input, which starts as null and has to be set before.
  ZavPersistentBody* Off(const ZavListPtrZavFace& picked,
                         const ZavfynRemoveFeatureSettings& settings = ZavfynRemoveFeatureSettings(Number)) {
    ZavListPtrZavPersistentFace identities;
    infra.GetListOfPersistentFacesInContainer(picked, input, identities);
    return infra.RemoveFeature(input, identities, settings);
  }
  std::string Refusal() const { return infra.GetLastError() ? infra.GetLastError()->what() : "without reason"; }
  ZavPersistentBody* Edited(ZavPersistentBody* body, ZavTopOperator& op) {
    ZavPersistentBody* edited = infra.RunTopOperatorRethrowingError(&op, {body});
    EXPECT_EQ(infra.CreateManifolds(edited, nullptr, nullptr, ZavRiloInfra::Bodies{body}), S_OK);
    return edited;
  }
  // With a flat face elsewhere.
  ZavPersistentBody* Moved(ZavPersistentBody* body, const ZavMathPoint& at, const ZavMathVector& move) {
    // The data points to the journal and the operator is given the data's address, so both stay in
    // scope until Edited has run it.
    ZavHoxJournalList journal;
    const ZavTopData data(&scene.configuration, &journal);
    const auto op = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, &data, body->GetBody());
    ZavFace* face = FaceAt(body->GetBody(), at);
    ZavMathPlane plane;
    face->GetSurface()->GetPlane(plane);
    plane.Translate(move);
    op->Append(face, scene.factory.CreatePlane(plane));
    return Edited(body, *op);
  }
  ZavBody* Redone(ZavPersistentBody* edited, int number = Number) {
    // Written before the redo, so the record holds the state that the redo starts from.
    const std::string record = RecordOfRedo(edited, number);
    ZavPersistentBody* result = infra.RedoFeature(edited, number, {input});
    ExpectFromRecord(record, result);
    return result ? result->GetBody() : nullptr;
  }
  // A redo can be recorded, and gives the same again in another process.
  std::string RecordOfRedo(ZavPersistentBody* edited, int number = Number) {
    ZavMathStream record;
    EXPECT_TRUE(ZavSaveHoxReplay(
        *ZavCreateRiloRedoFeatureOpe(&scene.factory, &scene.topData, edited, &infra, {input}, number), record));
    return record.GetBytes();
  }
  static void ExpectFromRecord(const std::string& record, const ZavPersistentBody* expected) {
    ZavMathStream in(record);
    const auto replay = ZavRebindOnLoadHoxReplay(in);
    // An assertion leaves just this function, which therefore returns nothing; Redone goes on.
    ASSERT_TRUE(replay && replay->GetReplayDefinition());
    ZavTopOperator& again = *replay->GetReplayDefinition();
    // A null body means that the redo was refused, and then the replay has to fail too.
    EXPECT_EQ(again.Run() == 0, expected != nullptr);
    if (!expected || !again.GetResult()) return;
    // Relative: a volume of 300000 may differ by 0.3.
    EXPECT_NEAR(Volume(again.GetResult()), Volume(expected->GetBody()), 1e-6 * Volume(expected->GetBody()));
    EXPECT_EQ(FaceCount(again.GetResult()), FaceCount(expected->GetBody()));
  }

  // Declared before the infra, which is built on its factory and configuration and so has to be
  // destroyed first.
  RecognisedScene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
  ZavPersistentBody* input = nullptr;
};
