/*
 * Rounds chosen edges of a block, then moves a face, erases a round or gives it another radius. A
 * round is named by the middle of the sharp edge that it replaced, and RoundAt leads from there to
 * its face. WithRadius and Without run their edit themselves and expect no warning. Move hands
 * back an edit that has yet to be run; Run checks its error alone, so that a test can look at the
 * warning itself.
 */
#pragma once
// What becomes of rounds and bevels when something beside them changes: each keeps its edge and its size, sharp edges
// stay sharp, and a warning tells of what had no room, and of that alone.

#include <gtest/gtest.h>

#include <TopoDS.hxx>

#include "BlendKernel.h"
#include "LeanedBody.h"
#include "Recognised.h"
#include "RecognisedScene.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathBox.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

struct RoundedEdge {
  EdgeAt edge;
  double radius;
};
// Middles of edges of a block of 100 by 60 by 40, as Block makes it; they fit no other size.
const EdgeAt Front{50, 0, 40}, Right{100, 30, 40}, Back{50, 60, 40}, Left{0, 30, 40}, Upright{100, 0, 20};

class RoundsBesideEdits : public testing::Test {
 protected:
  // All in one go, as corners depend on it.
  ZavBody* Rounded(const ZavBody* body, const std::vector<RoundedEdge>& rounds) {
    std::vector<FilletRibbon> ribbons;
    for (const RoundedEdge& each : rounds)
      ribbons.push_back(
          {{TopoDS::Edge(ZavShapeOf(*EdgeNear(body, {each.edge.x, each.edge.y, each.edge.z})))}, each.radius});
    return ZavBodyOf(scene.factory, Fillet(ZavShapeOf(*body), ribbons).shape);
  }
  ZavBody* Block(const std::vector<RoundedEdge>& rounds) { return Rounded(scene.Block(100, 60, 40), rounds); }
  // The place lies off the face that is wanted: a round of radius 5 between square sides passes
  // the old edge at 5 * (sqrt(2) - 1), about 2.07.
  ZavFace* RoundAt(const ZavBody* body, const EdgeAt& edge) { return FaceAt(body, {edge.x, edge.y, edge.z}); }

  ZavBody* WithRadius(ZavBody* solid, const EdgeAt& edge, double radius) {
    // A solid that has a live body already is used as it is, so the result of one edit can go into
    // the next.
    ZavBody* body = solid->GetLiveBody() ? solid : scene.Recognised(solid);
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(RoundAt(body, edge))});
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    // Parameters with another key, and radii that are not plain values, are left alone.
    for (ZavManifoldParameter* parameter : parameters)
      if (parameter->GetKey() == ZavManifoldParameter::FilletRadius && parameter->GetAsValue())
        parameter->GetAsValue()->SetValue(radius);
    editor->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_EQ(editor->GetLastWarning(), nullptr) << editor->GetLastWarningText();
    return editor->GetResult();
  }
  template <class Operator>
  ZavBody* Run(Operator& op) {
    op.SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op.Run(), 0) << op.GetLastErrorText();
    return op.GetResult();
  }
  ZavBody* Without(ZavBody* body, const EdgeAt& edge) {
    const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, {RoundAt(body, edge)});
    ZavBody* result = Run(*erase);
    EXPECT_EQ(erase->GetLastWarning(), nullptr) << erase->GetLastWarningText();
    return result;
  }
  auto Move(ZavBody* body, const ZavMathPoint& face, const ZavMathTransformation& way) {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, face)}, way);
  }
  RecognisedScene scene;
};
