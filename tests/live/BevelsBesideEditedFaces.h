/*
 * Offers tests a box with each of its edges bevelled, a run of an edit that must end with neither
 * error nor warning, and a count of the bevels of one width in a live body.
 */
#pragma once
// Bevels beside an edited face stay on the solid, with their widths and as the features that they were.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavLiveBody.h"

class BevelsBesideEditedFaces : public testing::Test {
 protected:
  ZavBody* BevelledAllOver(double x) {
    std::vector<EdgeAt> edges;
    // Each pass adds the middles of one edge along x, y and z: one = 1 and other = 0 give (x/2,
    // 60, 0), (x, 30, 0) and (x, 0, 20).
    for (double one : {0., 1.})
      for (double other : {0., 1.})
        for (const EdgeAt& edge :
             {EdgeAt{x / 2, 60 * one, 40 * other}, EdgeAt{x * one, 30, 40 * other}, EdgeAt{x * one, 60 * other, 20}})
          edges.push_back(edge);
    return scene.Chamfered(scene.Block(x, 60, 40), edges, 2);
  }
  template <class Operator>
  ZavBody* Run(Operator& op) {
    op.SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op.Run(), 0) << op.GetLastErrorText();
    EXPECT_EQ(op.GetLastWarning(), nullptr) << op.GetLastWarningText();
    return op.GetResult();
  }
  // The body must have a live body. Only the first width of a bevel is compared.
  static int CountBevels(const ZavBody* body, double width) {
    ZavListPtrZavDeclarativeManifold features;
    body->GetLiveBody()->GetDeclarativeManifolds(features);
    return static_cast<int>(std::count_if(features.begin(), features.end(), [&](ZavDeclarativeManifold* feature) {
      const ZavBoneChamfer* bevel = feature->GetAsBoneChamfer();
      return bevel && std::abs(bevel->GetDefinition().firstValue - width) < 1e-6;
    }));
  }
  RecognisedScene scene;
};
