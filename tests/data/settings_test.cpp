/*
 * Checks what a feature removal is told and what it reports. The settings are read back from a
 * stream, once as written by themselves and once from records of three earlier versions put
 * together by hand. The result data compares a body before and after a removal and sorts the faces
 * asked for, and those that went along with them, into separate lists.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRemoveFeatureResultData.h"
#include "ZavRiloInfra.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavfynRemoveFeatureSettings.h"

using Catalog = ZavCellManifoldGroupLayerCatalog;

TEST(RemoveFeatureSettings, ComeBackFromARecord) {
  Scene scene;
  ZavRiloInfra infra(scene.factory, &scene.configuration);
  ZavPersistentBody* body = infra.AppendInputBody(scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 5));
  ASSERT_EQ(infra.CreateManifolds(body, nullptr, nullptr), S_OK);
  ZavListPtrZavDeclarativeManifold features;
  body->GetBody()->GetLiveBody()->GetDeclarativeManifolds(features);

  ZavfynRemoveFeatureSettings settings(7);
  settings.SetMainOptions(true, false, false, false);
  settings.SetMorvanexMode(true);
  // The null and the repeated entry are dropped: the list read back holds features[1] once.
  settings.AppendNotMandatoryManifoldsToRemove({features[1], nullptr, features[1]});
  ZavMathStream out;
  settings.Stream(out);

  ZavfynRemoveFeatureSettings read;
  ZavMathStream in(out.GetBytes());
  // The record refers to the feature, and the scene's factory leads back to the same object.
  read.Unstream(in, scene.factory);
  ZavHoxOutput before, after;
  settings.Dump(before);
  read.Dump(after);
  EXPECT_EQ(after.GetText(), before.GetText());
  EXPECT_FALSE(read.GetAllowPatternRemoveRedo());
  EXPECT_EQ(read.GetNotMandatoryManifoldsToRemove(), ZavListPtrZavManifold{features[1]});
}

// What older blocks do not carry keeps its value; they are written here as their time wrote them.
TEST(RemoveFeatureSettings, ReadOlderRecords) {
  for (const short version : {1, 2, 3}) {
    SCOPED_TRACE(version);
    ZavMathStream out;
    out.OpenWriteStreamHeader(1, "");
    out.WriteShort(version, "RftSettingsVers");
    out.WriteLong(9, "_NumOperatorId");
    for (const char* key : {"_MinPropagation", "_KeepAllSelectedFeatures", "_AllowFilletChamferRemoveRedo"})
      out.WriteBoolean(true, key);
    if (version == 1)
      out.WriteBoolean(false, "_AllowPatternRemoveRedo");
    else
      Catalog::StreamLayerList(out, {Catalog::GetCellManifoldLogoLayer()});
    // These come after the part that differs between versions, so a reader that took the wrong
    // kind there would misread the simulation mode.
    for (const char* key : {"_StraightRemoval", "_FollowersCreation", "_SimulationMode"}) out.WriteBoolean(true, key);
    out.WriteObjects(ZavListPtrZavManifold());
    if (version == 3) out.WriteBoolean(true, "_DefeatureModePropagation");
    out.CloseWriteStreamHeader();

    ZavfynRemoveFeatureSettings settings;
    ZavMathStream in(out.GetBytes());
    // An empty factory will do, since the record lists no objects.
    settings.Unstream(in, ZavGeoFactory());
    EXPECT_EQ(settings.GetNumOperatorID(), 9);
    EXPECT_TRUE(settings.GetSimulationMode());
    // Version 1 wrote false and true is still expected, so that flag is read past. From version 2
    // on the setting follows the layer list, and one with the logo layer alone gives false.
    EXPECT_EQ(settings.GetAllowPatternRemoveRedo(), version == 1);
    EXPECT_EQ(settings.GetDefeatureModePropagation(), version == 3);
    EXPECT_FALSE(settings.GetMorvanexMode());
  }
}

TEST(RemoveFeatureResultData, TellsWhatWentAndWhatStayed) {
  Scene scene;
  ZavRiloInfra infra(scene.factory, &scene.configuration);
  // Three rounded edges with a corner patch, and one rounded edge apart that stays.
  ZavBody* rounded = scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5),
                                    {{100, 60, 20}}, 5);
  ZavPersistentBody* body = infra.AppendInputBody(rounded);
  infra.SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(infra.CreateManifolds(body, nullptr, nullptr), S_OK);
  ZavListPtrZavFace ribbons;
  // The middle of a rounding lies 5 - 5 / sqrt(2) = 1.4645 in from both sides, so z = 40 - 1.4645
  // = 38.5355.
  for (const ZavMathPoint& at : {ZavMathPoint{50, 1.4645, 38.5355}, {1.4645, 30, 38.5355}, {1.4645, 1.4645, 20}})
    ribbons.Append(FaceAt(rounded, at));
  // The patch is part of a sphere of radius 5 about (5, 5, 35); its middle is 5 - 5 / sqrt(3) =
  // 2.1132 in from the three sides.
  ZavFace* corner = FaceAt(rounded, {2.1132, 2.1132, 37.8868});
  ZavFace* stays = FaceAt(rounded, {98.5355, 58.5355, 20});
  ZavListPtrZavFace all = ribbons;
  all.Append(corner);
  const auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, &scene.topData, rounded, all);
  ZavPersistentBody* bared = infra.RunTopOperator(op.get(), {body});
  ASSERT_TRUE(bared);

  ZavRemoveFeatureResultData outcome;
  // Asks for stays, which was not removed, and leaves out corner, which was, so that both kinds of
  // mismatch occur.
  ZavListPtrZavFace asked = ribbons;
  asked.Append(stays);
  outcome.ComputeSuccessAndFailureInputBodyFaces(&infra, body, bared, asked);
  ZavListPtrZavFace faces;
  outcome.GetInputBodyRemovedSuccessFaceList(faces);
  EXPECT_EQ(faces, ribbons);
  // The getters replace what the list held before, so faces can be used again.
  outcome.GetInputBodyRemovedFailureFaceList(faces);
  EXPECT_EQ(faces, ZavListPtrZavFace{stays});
  outcome.GetInputBodyAdditionalRemovedFaceList(faces);
  EXPECT_EQ(faces, ZavListPtrZavFace{corner});
  outcome.GetInputBodyAdditionalFailureFaceList(faces);
  EXPECT_TRUE(faces.IsEmpty());
  ZavHoxOutput text;
  outcome.Dump(text);
  EXPECT_NE(text.GetText().find("Nb RemovedSuccessFaces = 3 / 4   75%"), std::string::npos) << text.GetText();
  // An object takes one computation; another comparison needs a new object, as below.
  EXPECT_THROW(outcome.ComputeSuccessAndFailureInputBodyFaces(&infra, body, bared, asked), ZavError);

  ZavRemoveFeatureResultData ofOne;
  // The other two ribbons also went without being asked for here, yet the corner alone is expected
  // as additional.
  ofOne.ComputeSuccessAndFailureInputBodyFaces(&infra, body, bared, {ribbons[1]});
  ofOne.GetInputBodyAdditionalRemovedFaceList(faces);
  EXPECT_EQ(faces, ZavListPtrZavFace{corner});
}
