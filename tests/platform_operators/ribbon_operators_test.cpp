#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavIPJexDynAdvancedChamfer.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavTopOpInError.h"
#include "ZavTopOpIntError.h"

namespace {
class RibbonOperators : public testing::Test {
 protected:
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});
};
}  // namespace

TEST_F(RibbonOperators, RoundEdges) {
  ZavDynFilletRadius five(5), atStart(5, VertexNear(block, {0, 0, 40})), atEnd(10, VertexNear(block, {100, 0, 40}));
  ZavDynFilletRadius tooLarge(70);
  const struct {
    ZavDynEdgeFilletRibbon ribbon;
    double volume;
    bool growsAlongX;
  } cases[] = {{{{edge}, {&five}}, 239463.495, false},
               {{{edge}, {&atStart, &atEnd}}, 238737, true},
               {{{edge}, {&atEnd, &atStart}}, 238737, true}};
  for (const auto& [ribbon, volume, growsAlongX] : cases) {
    ZavRibbonsReorderTracker tracker(&scene.configuration);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, &scene.topData, block);
    op->Append(ribbon);
    op->SetRibbonsReorderTracker(&tracker);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 1);
    EXPECT_EQ(FaceAt(op->GetResult(), {98, 7, 40}) == FaceAt(op->GetResult(), {50, 1, 37}), growsAlongX);
    ASSERT_EQ(tracker.GetRibbons().size(), 1u);
    EXPECT_EQ(tracker.GetRibbons()[0], ZavListPtrZavFace{FaceAt(op->GetResult(), {50, 2, 38})});
  }
  const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, nullptr, block);
  op->Append({{edge}, {&tooLarge}});
  EXPECT_THROW(op->Run(), ZavTopOpInError);
  ZavDynEdgeFilletRibbon conic({edge}, {&five});
  conic.SetFilletSectionType(ZavFilletSectionType_Conic);
  const auto other = ZavPJexCreateDynAdvancedFillet(&scene.factory, nullptr, block);
  other->Append(conic);
  EXPECT_THROW(other->Run(), ZavTopOpIntError) << "never a circle instead";
}

TEST_F(RibbonOperators, BreakEdges) {
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {50, 0, 20});
  const struct {
    ZavDynChamferRibbon ribbon;
    double volume;
  } cases[] = {{{{edge}, {top}, ZavDynChamfer_TwoLengths, 10, 5}, 237500},
               {{{edge}, {top}, ZavDynChamfer_LengthAngle, 10, 30}, 237113.249},
               {{{edge}, {side}, ZavDynChamfer_AngleLength, 30, 10}, 237113.249}};
  for (const auto& [ribbon, volume] : cases) {
    const auto op = ZavPJexCreateDynAdvancedChamfer(&scene.factory, &scene.topData, block);
    op->Append(ribbon);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
  }
}
