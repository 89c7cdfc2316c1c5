/*
 * Opens an editor on the feature behind a picked face, so that a test can change its values, run
 * it and measure the result. Recognised comes first, as Edit reads the live body; then a helper
 * such as SetSpacing sets a value, and the test runs the editor. Rows of holes and a round of
 * varying radius serve as solids, all made in the one scene of the fixture.
 */
#pragma once
// Edits the values of features, for tests that do so.

#include <gtest/gtest.h>

#include "Recognised.h"
#include "Solids.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavHVertex.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"

using Key = ZavManifoldParameter::Key;

class FeatureValues : public testing::Test {
 protected:
  ZavBody* Recognised(ZavBody* body, int application = ZavDRepBehavior::DirectEditing) {
    // The scope operator reaches the free function, which this method hides. A failed check does
    // not stop here: null is handed on.
    ZavBody* recognised = ::Recognised(scene, body, application);
    EXPECT_TRUE(recognised);
    return recognised;
  }
  std::unique_ptr<ZavManifoldEditor> Edit(ZavBody* body, const ZavMathPoint& at,
                                          ZavWumBaseServices* services = nullptr) {
    auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->SetDRepBehavior(&scene.behavior);
    if (services) editor->SetWumBaseServices(services);
    EXPECT_EQ(editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, at))}), S_OK);
    return editor;
  }
  ZavBody* Repeated(ZavBody* plate, const Hole& hole, const ZavMathTransformation& step, int copies) {
    // The wall is picked at height 5 on both sides of the axis, so the plate must reach there: a
    // hole {20, 30, 5} is picked at x = 25 and x = 15.
    const auto& [x, y, radius] = hole;
    const auto copy = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, plate, {FaceAt(plate, {x + radius, y, 5}), FaceAt(plate, {x - radius, y, 5})},
        step);
    copy->SetDRepBehavior(&scene.behavior);
    // The first hole is not counted: 2 copies make a row of three.
    copy->SetNbDuplicatedInstances(copies, true);
    EXPECT_EQ(copy->Run(), 0);
    return copy->GetResult();
  }
  // Each hole is the first of three in a row.
  ZavBody* WithRows(ZavBody* block, const std::vector<Hole>& holes, double step) {
    ZavBody* plate = scene.Drilled(block, holes);
    // Each row is added to the plate that the last one gave, so the faces are looked up anew every
    // time.
    for (const Hole& hole : holes) plate = Repeated(plate, hole, By(step, 0), 2);
    return plate;
  }
  // A block whose upper front edge is rounded by a radius at each x.
  ZavBody* Varying(const std::vector<std::pair<double, double>>& radii) {
    ZavBody* block = scene.Block(100, 60, 40);
    ZavEdge* edge = EdgeNear(block, {50, 0, 40});
    std::vector<ZavDynFilletRadius> given;
    ZavListPtrZavDynFilletRadius list;
    // The ratio counts from the start of the edge, which may be at either end: x = 30 becomes 0.3
    // if the edge starts at x = 0, and 0.7 if it starts at x = 100.
    for (const auto& [x, radius] : radii)
      given.emplace_back(radius, edge),
          given.back().SetRatio(edge->GetStartVertex()->GetPoint().GetX() < 50 ? x / 100 : 1 - x / 100);
    // Pointers are taken only now that the vector has stopped growing: a reallocation would leave
    // earlier ones dangling.
    for (ZavDynFilletRadius& each : given) list.Append(&each);
    const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, block);
    EXPECT_EQ(fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, list)), S_OK);
    EXPECT_EQ(fillet->Run(), 0);
    return fillet->GetResult();
  }
  // An absent key gives null without a failure. One that comes twice fails the test, and the later
  // value is returned.
  static ZavManifoldValue* ValueOf(const ZavManifoldEditor& editor, int key) {
    ZavListPtrZavManifoldParameter parameters;
    editor.GetManifoldParameters(parameters);
    ZavManifoldValue* found = nullptr;
    for (ZavManifoldParameter* each : parameters)
      if (each->GetKey() == key) {
        EXPECT_FALSE(found) << "offered twice";
        found = each->GetAsValue();
      }
    return found;
  }
  // The features at a place, apart by one step and then by another one, give what is built with that.
  void ExpectSpread(const std::function<ZavBody*(double)>& build, const ZavMathPoint& at, double from, double to);
  Scene scene;
};

// Takes the first parameter that has both the key and the type, so one with the same key but
// another type is passed over. A miss fails the test and gives null.
template <class T>
T* Value(const ZavManifoldEditor& editor, int key) {
  ZavListPtrZavManifoldParameter parameters;
  editor.GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (each->GetKey() == key && each->GetAs<T>()) return each->GetAs<T>();
  ADD_FAILURE() << "no value " << key;
  return nullptr;
}
// Tells the radii along an edge apart by the x of their vertex. No match gives null without a
// failure, so the caller has to check.
inline ZavManifoldHValue* RadiusAt(const ZavManifoldEditor& editor, double x) {
  ZavListPtrZavManifoldParameter parameters;
  editor.GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters) {
    ZavMathPoint at;
    ZavManifoldHValue* radius = each->GetAsHValue();
    if (radius && radius->GetHVertex()->GetPosition(at) && std::abs(at.GetX() - x) < 1e-6) return radius;
  }
  return nullptr;
}

inline void SetSpacing(const ZavManifoldEditor& editor, double spacing) {
  auto* step = Value<ZavManifoldVector>(editor, Key::PatternVector);
  // Scaling keeps the direction: (20, 0, 0) with a spacing of 25 is multiplied by 1.25. The step
  // must not have zero length.
  step->SetValue(step->GetValue() * (spacing / step->GetValue().Norm()));
}
inline void SetCount(const ZavManifoldEditor& editor, int count) {
  Value<ZavManifoldIntValue>(editor, Key::PatternCount)->SetValue(count);
}

// The edited solid is held against one built with the wanted step right away. A failed ASSERT
// leaves only this function, not the test that called it.
inline void FeatureValues::ExpectSpread(const std::function<ZavBody*(double)>& build, const ZavMathPoint& at,
                                        double from, double to) {
  const auto editor = Edit(Recognised(build(from), ZavDRepBehavior::Patterns), at);
  SetSpacing(*editor, to);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_EQ(editor->GetLastWarning(), nullptr);
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(build(to)), 0.01);
  EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(build(to)));
}
