/*
 * Puts spherical caps on a block and checks that they are recognised as buttons, with their
 * radius, height and support. The recognised body carries a live body, on which a navigator
 * answers for a given face. The same search is also run as an operator, whose output can be
 * recorded and compared, and through a bridge that starts from a cell manifold.
 */
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeSphere.hxx>
#include <TopoDS_Solid.hxx>
#include <gp.hxx>
#include <gp_Ax2.hxx>

#include "IsSolid.h"
#include "RecognisedScene.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRecognizerAdvBridges.h"
#include "ZavRiloShapeGlobalButtonNavigator.h"

namespace {

class Buttons : public testing::Test {
 protected:
  // A cap over a circle of radius 10 on the top of the block, 5 high.
  ZavBody* Capped(const ZavBody* body, double x, double y) {
    // The centre lies 7.5 below the top at 40, so the circle there has radius √(12.5² - 7.5²) = 10
    // and the cap ends at 32.5 + 12.5 = 45. The rest of the ball, down to z 20, disappears in the
    // block.
    const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Ax2(gp_Pnt(x, y, 32.5), gp::DZ()), 12.5).Solid();
    return scene.Joined(body, ZavBodyOf(scene.factory, ball));
  }
  std::unique_ptr<ZavRiloShapeGlobalButtonNavigator> Navigator(ZavBody* body) {
    return ZavCreateRiloShapeGlobalButtonNavigator(body->GetLiveBody(), &scene.configuration, &scene.factory);
  }
  RecognisedScene scene;
};

}  // namespace

TEST_F(Buttons, AreFoundFromTheirTopAndFromTheirSupport) {
  ZavBody* body = scene.Recognised(Capped(scene.Block(100, 60, 40), 30, 30));
  // The cap adds π · 5² · (3 · 12.5 - 5) / 3 = 850.848 to 240000, and two faces to the block's
  // six.
  ASSERT_TRUE(IsSolid(body, 240850.848, 8));
  for (const ZavMathPoint& at : {ZavMathPoint(30, 30, 45), ZavMathPoint(90, 30, 40)}) {
    SCOPED_TRACE(at.GetX());
    // A new navigator for each point, so that the count of searches starts afresh.
    const auto buttons = Navigator(body);
    const ZavRiloShapeButtonData* button = buttons->GetButtonDataOfFace(FaceAt(body, at));
    ASSERT_TRUE(button);
    EXPECT_NEAR(button->GetSphereRadius(), 12.5, 1e-6);
    EXPECT_EQ(button->GetButtonSide(), ZavRiloShapeButtonData::Bump);
    EXPECT_NEAR(button->GetCircularEdgeRadius(), 10, 1e-6);
    EXPECT_NEAR(button->GetButtonHeight(), 5, 1e-6);
    EXPECT_EQ(button->GetSupportCellManifoldList().Size(), 1);
    EXPECT_EQ(buttons->GetButtonDataListOfFace(FaceAt(body, at)).size(), 1u);
    // Two questions about the same face cost one search: the second is answered from what the
    // first found.
    EXPECT_EQ(buttons->GetNbSearches(), 1);
  }
  // A side of the block neither belongs to a cap nor carries one.
  EXPECT_FALSE(Navigator(body)->GetButtonDataOfFace(FaceAt(body, {50, 0, 20})));
}

TEST_F(Buttons, ASupportKnowsAllOfThem) {
  ZavBody* body = scene.Recognised(Capped(Capped(scene.Block(100, 60, 40), 30, 30), 70, 30));
  const auto buttons = Navigator(body);
  const ZavRiloShapeButtonData* first = buttons->GetButtonDataOfFace(FaceAt(body, {30, 30, 45}));
  ASSERT_TRUE(first);
  // This asks from the support, after the first cap was already found from its own top. The list
  // must contain the same object, not a second one for the same cap.
  const auto both = buttons->GetButtonDataListOfFace(FaceAt(body, {1, 1, 40}));
  ASSERT_EQ(both.size(), 2u);
  EXPECT_EQ(both[0], first) << "what was handed out before stays where it is";
}

TEST_F(Buttons, MayStandInARow) {
  ZavBody* row = Capped(Capped(Capped(scene.Block(100, 60, 40), 20, 30), 50, 30), 80, 30);
  // Here patterns are looked for as well, and the middle one of three caps must still be found as
  // a button.
  const auto known =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, row, ZavDRepBehavior::Patterns);
  ASSERT_EQ(known->Run(), 0);
  EXPECT_TRUE(Navigator(known->GetResult())->GetButtonDataOfFace(FaceAt(known->GetResult(), {50, 30, 45})));
}

TEST_F(Buttons, CanBeRecorded) {
  ZavBody* body = scene.Recognised(Capped(scene.Block(100, 60, 40), 30, 30));
  // Returns the operator after its run, so that its output can be written, compared or dumped.
  const auto recogniser = [&](const ZavMathPoint& at) {
    auto op = ZavCreateRiloShapeButtonRecognizerOpe(&scene.factory, body, &scene.topData);
    op->SetInputCell(FaceAt(body, at));
    EXPECT_EQ(op->Run(), 0);
    return op;
  };
  const auto found = recogniser({30, 30, 45});
  ZavMathStream findings;
  found->WriteOutput(findings);
  for (const ZavMathPoint& at : {ZavMathPoint(30, 30, 45), ZavMathPoint(90, 30, 40), ZavMathPoint(50, 0, 20)}) {
    // A fresh stream for each comparison, so that each reads the findings from their beginning.
    ZavMathStream recorded(findings.GetBytes());
    ZavHoxOutput text;
    // The cap and its support lead to the same button and match the record. The side of the block,
    // the point with z 20, finds none and must not match.
    EXPECT_EQ(recogniser(at)->ValidateOutput(recorded, text), at.GetZ() != 20);
  }
  ZavHoxOutput text;
  found->DumpOutput(text);
  EXPECT_NE(text.GetText().find("# Number of Button Data : 1\n"), std::string::npos);

  const auto bridge = ZavCreateRiloShapeButtonRecognizerAdvBridge(&scene.factory, body, &scene.configuration);
  bridge->SetInputCellManifold(body->GetLiveBody()->GetCellManifold(FaceAt(body, {30, 30, 45})));
  ASSERT_EQ(bridge->Run(), 0);
  EXPECT_TRUE(bridge->GetResultButtonData());
}
