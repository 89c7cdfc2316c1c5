#pragma once
// Moves faces and tells what became of them, for the tests of moving, copying and passing others.

#include <gtest/gtest.h>

#include "RecordToRead.h"
#include "Solids.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// What becomes of faces that do more than move: they fill their way, or are copied.
class MovedFaces : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeTransformFaceOpe> Move(
      ZavBody* body, const std::vector<ZavMathPoint>& points, const ZavMathTransformation& by,
      ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None) {
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& point : points) faces.Append(FaceAt(body, point));
    auto op = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, faces, by, mode);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  static double VolumeOfReplay(ZavRiloShapeTransformFaceOpe& op) {  // twice as large
    ZavMathStream record;
    op.WriteInput(record);
    return ::VolumeOfReplay(record, ZavLoadRiloShapeTransformFace, 2);
  }
  Scene scene;
  const std::vector<ZavMathPoint> pocket{{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}};
};
