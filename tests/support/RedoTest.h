#pragma once
#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "ZavError.h"
#include "ZavRiloInfra.h"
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
    ZavPersistentBody* result = infra.RedoFeature(edited, number, {input});
    return result ? result->GetBody() : nullptr;
  }

  RecognisedScene scene;
  ZavRiloInfra infra{scene.factory, &scene.configuration};
  ZavPersistentBody* input = nullptr;
};
