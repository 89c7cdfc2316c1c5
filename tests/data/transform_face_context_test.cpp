/*
 * Checks the context of a face transformation and the result domain made from it, on one
 * recognised block. The operator supplies the run options and the base services, and the domain
 * reaches them by way of its context. So the tests change the operator or the context, and then
 * look at what the other objects answer.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "Receiver.h"
#include "RecognisedScene.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynTransformFaceContext2.h"
#include "ZavfynTransformFaceResultDomain2.h"

namespace {

class TransformContext : public testing::Test {
 protected:
  // This runs after the default initialisers below, which go from top to bottom. Their order
  // matters: the operator needs the block, the persistent body needs the operator, and the domain
  // needs the context.
  TransformContext() { context.SetInputPersistentBodyWithRibbons(body); }
  RecognisedScene scene;
  ZavBody* block = scene.Recognised(scene.Block(100, 60, 40));
  Receiver op{scene, block};
  ZavPersistentBody* body = op.GetInputPersistentBody();
  ZavfynTransformFaceContext2 context{*block, &op};
  ZavfynTransformFaceResultDomain& domain = context.CreateOneTranformFaceResultDomain(nullptr, 1);
  const ZavListPtrZavFace top{FaceAt(block, {50, 30, 40})};
};

}  // namespace

TEST_F(TransformContext, KeepsABestResultOnlyForRunsThatAskForOne) {
  context.SetBestResultRequired(true);
  context.SetBestResultPersistentBody(body, nullptr);
  // Requiring a best result is not enough while the operator has no run options.
  EXPECT_EQ(context.GetBestResultPersistentBody(), nullptr);
  ZavRiloShapeRunOptions options;
  op.SetRunOptions(&options);
  for (const bool asked : {false, true}) {
    options.SetBestResultAsked(asked);
    context.SetBestResultPersistentBody(body, nullptr);
    EXPECT_EQ(context.GetBestResultPersistentBody(), asked ? body : nullptr);
  }
  EXPECT_THROW(ZavfynTransformFaceContext2(*block, nullptr).SetBestResultPersistentBody(body, nullptr), ZavError);
}

TEST_F(TransformContext, DraftsWhatAdjoinsNeutralFaces) {
  ZavHoxJournalList journal(&scene.configuration);
  ZavPersistentBody* leaning = domain.DraftAdjacentFaces(body, top, -0.1, {0, 0, 7}, &journal);
  ASSERT_TRUE(leaning);
  const double t = 40 * std::tan(0.1);  // what each side loses at the foot
  // With k = tan(0.1), the section at depth s below the top is (100 - 2ks)(60 - 2ks). Summed over
  // the height of 40 this gives the formula below, where t is about 4.013 and the volume about
  // 215173.
  EXPECT_NEAR(Volume(leaning->GetBody()), 40 * (6000 - 160 * t + 4 * t * t / 3), 0.01);
  EXPECT_GT(journal.GetNbItems(), 0);

  EXPECT_EQ(domain.DraftAdjacentFaces(nullptr, top, 0.1, {0, 0, 1}), nullptr);
  EXPECT_EQ(domain.DraftAdjacentFaces(body, {}, 0.1, {0, 0, 1}), nullptr);
  EXPECT_EQ(domain.DraftAdjacentFaces(body, top, -1e-9, {0, 0, 1}), nullptr);
  ZavListPtrZavFace all;
  block->GetAllFaces(all);
  EXPECT_EQ(domain.DraftAdjacentFaces(body, all, 0.1, {0, 0, 1}), nullptr) << "nothing adjoins them";
}

TEST_F(TransformContext, HandsOnWhatTheDataModelSays) {
  ZavWumBaseServices services;
  EXPECT_FALSE(domain.HasBaseServicesData());
  op.SetWumBaseServices(&services);
  EXPECT_FALSE(domain.HasBaseServicesData()) << "it says nothing yet";
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {0, 1, 0}, {0, 0, 1}));
  EXPECT_TRUE(domain.HasBaseServicesData());
  const auto son = ZavCreateRiloShapeSingleDraftFaceOpe(&scene.factory, &scene.topData, block);
  domain.TransferWumBaseServices(son.get());
  EXPECT_EQ(son->GetImpl()->GetWumBaseServices(), &services);
  // The services are still set on the operator, yet without an input body the domain finds no
  // data.
  context.SetInputPersistentBodyWithRibbons(nullptr);
  EXPECT_FALSE(domain.HasBaseServicesData());

  ZavfynTransformFaceResultDomain2 alone(nullptr, 1, nullptr);
  // A null son passes even where the domain was made from null pointers; a real son makes it
  // throw.
  alone.TransferWumBaseServices(nullptr);
  EXPECT_THROW(alone.TransferWumBaseServices(son.get()), ZavError);
  EXPECT_THROW(alone.HasBaseServicesData(), ZavError);
}
