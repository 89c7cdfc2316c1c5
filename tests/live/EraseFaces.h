#pragma once
// What users do: pick a face of a solid, erase it, look at the result.

#include <gtest/gtest.h>

#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeEraseFaceOpe.h"

constexpr double Pi = 3.14159265358979;

class EraseFaces : public testing::Test {
 protected:
  std::unique_ptr<ZavRiloShapeEraseFaceOpe> Erase(ZavBody* body, const std::vector<ZavMathPoint>& faces) {
    ZavListPtrZavFace selected;
    for (const ZavMathPoint& at : faces) selected.AppendIfAbsent(FaceAt(body, at));
    auto op = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, selected);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  Scene scene;
};
