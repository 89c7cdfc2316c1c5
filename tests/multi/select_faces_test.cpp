/*
 * Picking one face of a pocket, boss or hole selects the faces of that whole form, while a picked
 * plane yields itself alone. The bodies are built first and passed through ZavBRepToDRepOperator;
 * the selection refuses the one that has not been. One list serves the whole table of picks.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavRiloShapeSelectFacesThroughOperator.h"

TEST(SelectFacesThroughOperator, TakesWholeForms) {
  Scene scene;
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15}));
  ZavBody* plain = scene.Drilled(scene.Joined(plate, scene.Block({40, 10, 5}, {50, 20, 20})), {{75, 30, 5}});
  ZavListPtrZavFace selected;
  EXPECT_EQ(ZavRiloShapeSelectFacesThroughOperator(&scene.configuration, plain, {FaceAt(plain, {15, 15, 5})}, selected),
            E_FAIL);
  const auto describe = [&](ZavBody* solid) {
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, solid));
    return op->Run() == 0 ? op->GetResult() : nullptr;
  };
  ZavBody* body = describe(plain);
  ZavBody* round = describe(scene.Filleted(scene.Block(100, 60, 40), {EdgeAt{50, 0, 40}}, 5));
  // A pocket counts four walls and a floor, a boss four walls and a top. The hole's wall consists
  // of two faces.
  const struct {
    const char* name;
    ZavBody* body;
    ZavMathPoint at;
    int faces;
  } cases[] = {{"pocket", body, {15, 15, 5}, 5},
               {"boss", body, {45, 15, 20}, 5},
               {"hole", body, {80, 30, 5}, 2},
               {"plate", body, {0, 30, 5}, 1},
               {"beside a fillet", round, {50, 30, 40}, 1}};
  for (const auto& it : cases) {
    EXPECT_EQ(ZavRiloShapeSelectFacesThroughOperator(&scene.configuration, it.body, {FaceAt(it.body, it.at)}, selected),
              S_OK);
    EXPECT_EQ(selected.Size(), it.faces) << it.name;
  }
}
