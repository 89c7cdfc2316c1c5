/*
 * Builds one solid with a drilled hole, a standing shaft and a rounded edge, converts it to its
 * feature form, and checks which side of each feature the matter is on. The input body must be
 * appended to the infrastructure before its features are looked up by a point on them.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeConvexityUtilities.h"

namespace {

TEST(MatterConvexity, TellsHolesFromShafts) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 8}});
  ZavBody* plain = scene.Filleted(scene.Joined(block, scene.Cylinder(70, 30, 10, 60)), {EdgeAt{50, 0, 40}}, 5);
  std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, plain));
  ASSERT_EQ(op->Run(), 0);
  ZavPersistentCellInfra infra(&scene.factory, &scene.configuration);
  ZavPersistentBody* body = infra.AppendInputBody(op->GetResult());

  const struct {
    const char* name;
    ZavMathPoint at;
    short convexity;
  } cases[] = {
      {"hole", {38, 30, 20}, -1}, {"shaft", {80, 30, 50}, 1}, {"fillet", {50, 1, 39}, 1}, {"plane", {0, 30, 20}, 1}};
  for (const auto& [name, at, convexity] : cases) {
    ZavDeclarativeManifold* feature =
        body->GetBody()->GetLiveBody()->GetDeclarativeManifold(FaceAt(body->GetBody(), at));
    ASSERT_TRUE(feature) << name;
    const int notes = ZavHoxnullCount();
    EXPECT_EQ(ZavRiloShapeConvexityUtilities::ComputeMatterConvexity(&scene.configuration, feature, body, &infra),
              convexity)
        << name;
    // A note belongs to an answer of 0. The rows hold 1 or -1, so the count must stand still.
    EXPECT_EQ(ZavHoxnullCount() - notes, convexity == 0) << name;
  }
}

}  // namespace
