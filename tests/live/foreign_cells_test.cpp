/*
 * Runs face, edge and reference edits on a block with cells taken from a different body, and
 * checks that each run fails with a stated cause. The helper builds one operator per kind of edit,
 * runs it, and inspects its error key, text, reported cells and result. The test calls it twice,
 * with the other body made first by the block's own scene and then by a second scene. It ends with
 * two operators whose edited face is valid but whose reference comes from the second scene.
 */
#include <gtest/gtest.h>

#include <functional>

#include "Solids.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavTopOpInError.h"

// An edit of cells that lie on another body must not pass for a success that changed nothing, or only a part. Cells of
// another factory have tags that stand for faces of the edited body here.
static void ExpectRefusals(Scene& scene, ZavBody* block, ZavBody* other) {
  // Both points are face centres: the foreign box spans (200,0,0) to (220,20,20), so (210,10,20)
  // is the middle of its top.
  ZavFace *own = FaceAt(block, {50, 30, 40}), *foreign = FaceAt(other, {210, 10, 20});
  ZavEdge* edge = EdgeNear(other, {210, 0, 20});
  const ZavMathTransformation up(ZavMathVector(0, 0, 5));
  ZavDynFilletRadius five(5);

  using Operator = std::unique_ptr<ZavRiloShapeOperator>;
  // The entries hold callables, so an operator is built only in the loop, under its own trace
  // name. They capture locals by reference and must not outlive this call.
  const std::pair<const char*, std::function<Operator()>> edits[] = {
      {"move",
       [&]() -> Operator {
         return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {foreign}, up,
                                                   ZavRiloShapeRevolPrismMode_None);
       }},
      {"move beside an own face",
       [&]() -> Operator {
         // The mixed list catches an operator that would move the own face and silently drop the
         // foreign one.
         return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {own, foreign}, up,
                                                   ZavRiloShapeRevolPrismMode_None);
       }},
      {"further move",
       [&]() -> Operator {
         auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {own}, up,
                                                      ZavRiloShapeRevolPrismMode_None);
         // Creation gets a valid face here, so the foreign one arrives only through the appended
         // transformation.
         op->AppendOtherTransformation({foreign}, up);
         return op;
       }},
      {"offset",
       [&]() -> Operator {
         return ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, {foreign}, 2);
       }},
      {"erase",
       [&]() -> Operator { return ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, block, {foreign}); }},
      {"single move",
       [&]() -> Operator {
         return ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, block,
                                                         ZavListPtrZavFace{foreign}, up);
       }},
      {"single erase",
       [&]() -> Operator {
         return ZavCreateRiloShapeSingleEraseFaceOpe(&scene.factory, &scene.topData, block, ZavListPtrZavFace{foreign});
       }},
      {"chamfer",
       [&]() -> Operator {
         return ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block, {edge}, {},
                                             ZavDynChamfer_TwoLengths, 5, 5);
       }},
      {"fillet",
       [&]() -> Operator {
         auto op = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, block);
         // The ribbon takes the address of a local radius, which outlives each operator because
         // those die within the loop.
         op->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&five}));
         return op;
       }},
  };
  for (const auto& [name, create] : edits) {
    SCOPED_TRACE(name);
    const Operator op = create();
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_NE(op->Run(), 0);
    // ASSERT stops before the null dereference below, but it also leaves the helper, so later
    // edits go unchecked.
    ASSERT_TRUE(op->GetLastError());
    EXPECT_EQ(op->GetLastError()->GetKey(), "TopOpIntInvalidInput");
    EXPECT_EQ(op->GetLastErrorText(), "A selected cell belongs to none of the edited bodies.");
    EXPECT_FALSE(op->GetLastErrorCells().IsEmpty());
    // This matters for the edits that mix both faces: the error must name the foreign cell alone.
    EXPECT_FALSE(op->GetLastErrorCells().Contains(own));
    EXPECT_EQ(op->GetResult(), nullptr);
  }
}

TEST(ForeignCells, AreRefusedByEveryOperatorWithTheirCause) {
  Scene scene, elsewhere;
  ZavBody* block = scene.Block(100, 60, 40);
  ExpectRefusals(scene, block, scene.Block({200, 0, 0}, {220, 20, 20}));
  // Same corners as the previous box, so the helper's fixed points find matching cells in the
  // second scene.
  ZavBody* apart = elsewhere.Block({200, 0, 0}, {220, 20, 20});
  ExpectRefusals(scene, block, apart);

  const ZavListPtrZavFace side{FaceAt(block, {100, 30, 20})};
  const auto upTo = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block, side, 1);
  upTo->SetUpToSurface(apart);
  const auto lean = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, side, .1);
  lean->SetNeutral(ZavListPtrZavFace{FaceAt(apart, {210, 10, 20})});
  // The two pointers have different types, so both are cast to the base for one initializer list.
  for (ZavRiloShapeOperator* op :
       {static_cast<ZavRiloShapeOperator*>(upTo.get()), static_cast<ZavRiloShapeOperator*>(lean.get())}) {
    EXPECT_NE(op->Run(), 0);
    EXPECT_EQ(op->GetLastErrorText(), "A tool or reference belongs to another factory than the edited body.");
  }
}
