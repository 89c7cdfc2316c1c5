#include <gtest/gtest.h>

#include <functional>

#include "Solids.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavDynFilletRadius.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavTopOpInError.h"

// An edit of cells that lie on another body must not pass for a success that changed nothing, or only a part.
TEST(ForeignCells, AreRefusedByEveryOperatorWithTheirCause) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* other = scene.Block({200, 0, 0}, {220, 20, 20});
  ZavFace *own = FaceAt(block, {50, 30, 40}), *foreign = FaceAt(other, {210, 10, 20});
  ZavEdge* edge = EdgeNear(other, {210, 0, 20});
  const ZavMathTransformation up(ZavMathVector(0, 0, 5));
  ZavDynFilletRadius five(5);

  using Operator = std::unique_ptr<ZavRiloShapeOperator>;
  const std::pair<const char*, std::function<Operator()>> edits[] = {
      {"move",
       [&]() -> Operator {
         return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {foreign}, up,
                                                   ZavRiloShapeRevolPrismMode_None);
       }},
      {"move beside an own face",
       [&]() -> Operator {
         return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {own, foreign}, up,
                                                   ZavRiloShapeRevolPrismMode_None);
       }},
      {"further move",
       [&]() -> Operator {
         auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block, {own}, up,
                                                      ZavRiloShapeRevolPrismMode_None);
         op->AppendOtherTransformation({foreign}, up);
         return op;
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
         op->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&five}));
         return op;
       }},
  };
  for (const auto& [name, create] : edits) {
    SCOPED_TRACE(name);
    const Operator op = create();
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_NE(op->Run(), 0);
    ASSERT_TRUE(op->GetLastError());
    EXPECT_EQ(op->GetLastError()->GetKey(), "TopOpIntInvalidInput");
    EXPECT_EQ(op->GetLastErrorText(), "A selected cell belongs to none of the edited bodies.");
    EXPECT_FALSE(op->GetLastErrorCells().IsEmpty());
    EXPECT_FALSE(op->GetLastErrorCells().Contains(own));
    EXPECT_EQ(op->GetResult(), nullptr);
  }
}
