/*
 * Builds one block with a drilled hole, two bosses, a fillet and two chamfers, and checks in which
 * passes ZavRiloComputeInterFeatureOrder hands them out. The block goes through the manifold
 * operator first, because the features are then looked up in the live body of its result. The
 * passes lambda asks for the next group, strikes it off its list and asks again until the answer
 * is empty, under several switch levels and forced kinds.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavFormRecognizers.h"
#include "ZavLiveBody.h"
#include "ZavRecognizers.h"
#include "ZavRiloInterFeatureOrderOpe.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavfynProjectPilot.h"

using Kind = ZavRiloFeatureKind;

// In passes, the kind that was built last first.
TEST(FeatureOrder, OneKindComesOffAfterTheOther) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{80, 30, 5}});
  for (const double x : {10, 40}) block = scene.Joined(block, scene.Block({x, 20, 40}, {x + 10, 30, 45}));
  block = scene.Chamfered(scene.Filleted(block, {{0, 0, 20}}, 3), {{100, 0, 20}, {100, 60, 20}}, 3);
  const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, block));
  for (auto& agent : ZavCreateBaseAgents()) op->AddDeclarativeManifoldAgent(std::move(agent));
  op->AddDeclarativeManifoldAgent(std::make_unique<ZavHoleManifoldCreator>());
  ASSERT_EQ(op->Run(), 0);
  ZavBody* body = op->GetResult();
  // One list per boss with its top and four sides. The boss at x 10 is 10 wide and 5 high, so its
  // sides are probed at x 10 and 20 and at y 20 and 30, at height 42.
  std::vector<ZavListPtrZavFace> bosses;
  for (const double x : {10, 40})
    bosses.push_back({FaceAt(body, {x + 5, 25, 45}), FaceAt(body, {x, 25, 42}), FaceAt(body, {x + 10, 25, 42}),
                      FaceAt(body, {x + 5, 20, 42}), FaceAt(body, {x + 5, 30, 42})});
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(2, ZavMathVector(30, 0, 0), ZavPatternBuilding_Created));
  ZavCellManifoldGroup* pattern = ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), bosses, row);
  ASSERT_NE(pattern, nullptr);

  ZavListPtrZavManifold features{pattern};
  ZavListPtrZavCellManifoldGroup holes;
  body->GetLiveBody()->GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetCellManifoldExtrusionLayer(), nullptr,
                                             holes);
  features.Append(ZavListPtrZavManifold(holes));
  ZavListPtrZavDeclarativeManifold declared;
  body->GetLiveBody()->GetDeclarativeManifolds(declared);
  features.Append(ZavListPtrZavManifold(declared));
  ZavManifold* plane = body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, {50, 30, 0}));

  // Works on a copy of the features, so that each call starts from the full list. It notes the
  // kind of the first entry, next[1] as the list counts from 1, and the size of the group.
  const auto passes = [&](const ZavManifoldForceTypes& forced) {
    ZavListPtrZavManifold left = features, next;
    std::vector<std::pair<Kind, int>> kinds;
    for (;; left.Remove(next)) {
      EXPECT_EQ(ZavRiloComputeInterFeatureOrder(&scene.factory, &scene.configuration, body, left, next, forced), S_OK);
      if (next.IsEmpty()) break;
      kinds.push_back({ZavRiloGetFeatureKind(next[1], forced), next.Size()});
    }
    return kinds;
  };
  using Passes = std::vector<std::pair<Kind, int>>;
  {
    const ZavScopedSwitch all = ZavScopedSwitch::Level(18, 2);
    EXPECT_EQ(passes({}), (Passes{{Kind::Chamfer, 2}, {Kind::Fillet, 1}, {Kind::Hole, 1}, {Kind::Pattern, 1}}));
    // Forced to be a hole, the bottom plane joins the drilled hole in its pass, which makes 2.
    EXPECT_EQ(passes({{{plane}, ZavManifoldForceTypeData::Hole}}),
              (Passes{{Kind::Chamfer, 2}, {Kind::Fillet, 1}, {Kind::Hole, 2}, {Kind::Pattern, 1}}));
    const ZavManifoldForceTypes logo = {{{plane}, ZavManifoldForceTypeData::Logo}};
    EXPECT_EQ(passes(logo).front(), std::pair(Kind::Logo, 1));
    // One level below LogoFirst the logo loses its first place and comes after the hole.
    scene.configuration.SetHoxLevel("LiveInterFeatureOrder", ZavHoxVersionLevel_LiveInterFeatureOrder_LogoFirst - 1);
    EXPECT_EQ(passes(logo),
              (Passes{{Kind::Chamfer, 2}, {Kind::Fillet, 1}, {Kind::Hole, 1}, {Kind::Logo, 1}, {Kind::Pattern, 1}}));
    ZavListPtrZavManifold next;
    EXPECT_EQ(ZavRiloComputeInterFeatureOrder(&scene.factory, &scene.configuration, body, {nullptr}, next), E_FAIL);
    EXPECT_EQ(ZavRiloComputeInterFeatureOrder(&scene.factory, &scene.configuration, nullptr, features, next), E_FAIL);
  }
  // Level 1 leaves out the hole that level 2 handed out; level 0 hands out nothing at all.
  const ZavScopedSwitch some = ZavScopedSwitch::Level(18, 1);
  EXPECT_EQ(passes({}), (Passes{{Kind::Chamfer, 2}, {Kind::Fillet, 1}, {Kind::Pattern, 1}}));
  const ZavScopedSwitch none = ZavScopedSwitch::Level(18, 0);
  EXPECT_EQ(passes({}), Passes{});
}
