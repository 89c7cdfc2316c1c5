/*
 * Moves the top of a pad up and checks when a run works on a zone of the plate alone and what it
 * then returns. ZavScopedSwitch sets level 29 for one scope: with the negative levels, runs not
 * marked as last may return a preview with fewer faces, with 16 to 18 a declared local run still
 * returns the whole body. The first fixture drives the operator for a single domain; the second
 * repeats this with the edit that callers use. A run marked as last must give the full result.
 */
#include <gtest/gtest.h>

#include "RecognisedScene.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeTransformFaceImpl.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynProjectPilot.h"

namespace {

// A plate with a round pad. The runs before the last one may edit a zone of it, in many ways.
class LocalRuns : public testing::Test {
 protected:
  LocalRuns() { Start(); }
  // The operator was given the address of options, which belongs to the fixture, so it is taken
  // back before the members go.
  ~LocalRuns() override { op->SetRunOptions(nullptr); }
  void Start() {
    const ZavListPtrZavFace top{FaceAt(plate, {100, 50, 30})};
    op = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, plate, top, Up(5));
    op->SetDRepBehavior(&scene.behavior);
    op->SetRunOptions(&options);
    // Points into op, so it has to be fetched again whenever Start() replaces the operator.
    pipeline = dynamic_cast<ZavRiloShapeSingleTransformFaceImpl*>(op->GetPersistentOperatorImpl());
  }
  // The height is that of the pad, which is 10 at first. Each move counts from the input body and
  // not from the run before: RunTo(13) and then RunTo(17) move by 3 and by 7. A failed run gives
  // 0, which matches no height used here.
  double RunTo(double height) {
    op->SetMathTransformation(Up(height - 10));
    return op->Run() == 0 ? Volume(op->GetResult()) - Volume(plate) : 0;
  }
  // The pad is 20 x 20, and its fillets travel with the top, so each unit of height adds 400; a
  // height of 15 adds 2000.
  double Grown(double height) const { return 400 * (height - 10); }

  RecognisedScene scene;
  ZavBody* pad = scene.Joined(scene.Block(200, 100, 20), scene.Block({90, 40, 20}, {110, 60, 30}));
  ZavBody* plate = scene.Recognised(scene.Filleted(scene.Drilled(pad, {{20, 20, 5},
                                                                       {20, 50, 5},
                                                                       {20, 80, 5},
                                                                       {50, 20, 5},
                                                                       {50, 80, 5},
                                                                       {180, 20, 5},
                                                                       {180, 50, 5},
                                                                       {180, 80, 5},
                                                                       {150, 20, 5},
                                                                       {150, 80, 5}}),
                                                   {{90, 50, 30}, {110, 50, 30}, {100, 40, 30}, {100, 60, 30}}, 2));
  ZavRiloShapeRunOptions options;
  std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> op;
  ZavRiloShapeSingleTransformFaceImpl* pipeline = nullptr;
};

}  // namespace

TEST_F(LocalRuns, PreviewsMayShowTheZoneAlone) {
  options.SetBestResultAsked(true);
  for (const int level : {-1, -5, -15}) {
    SCOPED_TRACE(level);
    const auto local = ZavScopedSwitch::Level(29, level);
    options.SetLastRun(false);
    // A new operator for each level, so that nothing from the last level's full run is carried
    // over.
    Start();
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(pipeline->IsLocalBuild());
    if (level == -15)
      EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(plate) - 4) << "without the fillets around the face";
    else
      EXPECT_LE(FaceCount(op->GetResult()), 10);
    EXPECT_EQ(op->GetInterruptLevel(), level == -1 ? ZavRiloShapeInterruptLevel_NotChecked : 0);
    options.SetLastRun(true);
    EXPECT_NEAR(RunTo(15), Grown(15), 0.01);
    EXPECT_FALSE(pipeline->IsLocalBuild());
    EXPECT_EQ(op->GetInterruptLevel(), 0);
  }
}

TEST_F(LocalRuns, AZoneCanBeDeclared) {
  ZavListPtrZavFace faces{FaceAt(plate, {100, 50, 30})};
  // The first ring brings the fillets around the top, the second the walls of the pad. Faces
  // reached more than once are dropped afterwards.
  for (int ring = 0; ring < 2; ++ring) ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), plate, faces);
  faces.RemoveDuplicates();
  ZavListPtrZavPersistentFace zone;
  // The zone is given in persistent faces, which are looked up in the operator's own input body.
  pipeline->GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, pipeline->GetInputPersistentBody(),
                                                                          zone);
  for (const int level : {16, 17}) {
    SCOPED_TRACE(level);
    const auto local = ZavScopedSwitch::Level(29, level);
    pipeline->DeclareRunAsLocal(&zone);
    EXPECT_NEAR(RunTo(13), Grown(13), 0.01);
    EXPECT_NEAR(RunTo(17), Grown(17), 0.01);
    EXPECT_TRUE(pipeline->IsActivatedLocalBuild());
    // Unlike a preview, a declared local run returns all faces, with the zone put back into its
    // surroundings.
    EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(plate));
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
}

TEST_F(LocalRuns, AFirstRunLeavesAZoneWithoutFeaturesForOthers) {
  const auto local = ZavScopedSwitch::Level(29, 18);
  EXPECT_NEAR(RunTo(13), Grown(13), 0.01);
  // An ordinary first run does not make the operator local; it has to be declared, here without a
  // zone of the test's own.
  EXPECT_EQ(pipeline->GetLocalBuild(), ZavfynLocalBuildStatus_Undeclared);
  pipeline->DeclareRunAsLocal();
  // The second height is lower than the first, so the pad must also shrink again, from 2000 added
  // to 800.
  for (const double height : {15., 12.}) {
    EXPECT_NEAR(RunTo(height), Grown(height), 0.01);
    EXPECT_TRUE(pipeline->IsActivatedLocalBuild());
    EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(plate));
    EXPECT_TRUE(IsValid(op->GetResult()));
  }
  pipeline->UnDeclareRunAsLocal();
  options.SetLastRun(true);
  EXPECT_NEAR(RunTo(20), Grown(20), 0.01);
}

// The edit that callers use hands all this on to the edits of its domains.
class LocalRunsOfDomains : public LocalRuns {
 protected:
  LocalRunsOfDomains() {
    edit->SetDRepBehavior(&scene.behavior);
    edit->SetRunOptions(&options);
  }
  ~LocalRunsOfDomains() override { edit->SetRunOptions(nullptr); }
  void ExpectTheWholeBody() const {
    EXPECT_EQ(FaceCount(edit->GetResult()), FaceCount(plate));
    // The edit moves the top by 5, from 10 to 15.
    EXPECT_NEAR(Volume(edit->GetResult()) - Volume(plate), Grown(15), 0.01);
  }
  std::unique_ptr<ZavRiloShapeTransformFaceOpe> edit =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, {100, 50, 30})}, Up(5));
  // A cast to a reference throws if the type does not fit. It needs edit, which is therefore
  // declared first.
  ZavRiloShapeTransformFaceImpl& driver =
      dynamic_cast<ZavRiloShapeTransformFaceImpl&>(*edit->GetPersistentOperatorImpl());
};

TEST_F(LocalRunsOfDomains, APreviewOfAZoneIsNeverTheLastResult) {
  const auto local = ZavScopedSwitch::Level(29, -15);
  options.SetLastRun(false);
  // The second run shows that a repeated preview stays a preview.
  for (int run = 0; run < 2; ++run) {
    ASSERT_EQ(edit->Run(), 0);
    EXPECT_TRUE(edit->GetLastRun()->ThisRunIsLocal());
    EXPECT_LT(FaceCount(edit->GetResult()), FaceCount(plate));
  }
  // The edit holds a pointer to options, so the change reaches it without another SetRunOptions.
  options.SetLastRun(true);
  ASSERT_EQ(edit->Run(), 0);
  EXPECT_FALSE(edit->GetLastRun()->ThisRunIsLocal());
  ExpectTheWholeBody();
}

TEST_F(LocalRunsOfDomains, AreDeclaredForAll) {
  const auto local = ZavScopedSwitch::Level(29, 16);
  options.SetLastRun(false);
  ASSERT_EQ(edit->Run(), 0);
  // At this level a run is not local just because it is not the last one; the declaration below
  // makes the difference.
  EXPECT_FALSE(edit->GetLastRun()->ThisRunIsLocal());
  ZavListPtrZavFace faces{FaceAt(plate, {100, 50, 30})};
  for (int ring = 0; ring < 2; ++ring) ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), plate, faces);
  faces.RemoveDuplicates();
  ZavListPtrZavPersistentFace zone;
  // The zone comes from the driver's own persistent body, not from that of the pipeline in the
  // base fixture.
  driver.GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, driver.GetInputPersistentBody(), zone);
  driver.DeclareRunAsLocal(&zone);
  ASSERT_EQ(edit->Run(), 0);
  EXPECT_TRUE(edit->GetLastRun()->ThisRunIsLocal());
  ExpectTheWholeBody();
  driver.UnDeclareRunAsLocal();
  options.SetLastRun(true);
  ASSERT_EQ(edit->Run(), 0);
  EXPECT_FALSE(edit->GetLastRun()->ThisRunIsLocal());
  ExpectTheWholeBody();
}
