// New values for features: the solid follows, with all that stands around them.

#include <gtest/gtest.h>

#include <numbers>

#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"

using std::numbers::pi;
using Key = ZavManifoldParameter::Key;

namespace {

class FeatureValues : public testing::Test {
 protected:
  ZavBody* Recognised(ZavBody* body, int application = ZavDRepBehavior::DirectEditing) {
    const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, application);
    EXPECT_EQ(op->Run(), 0);
    return op->GetResult();
  }
  std::unique_ptr<ZavManifoldEditor> Edit(ZavBody* body, const ZavMathPoint& at) {
    auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, at))}), S_OK);
    return editor;
  }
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
  Scene scene;
};

struct Case {
  const char* name;
  ZavBody* (*build)(Scene&);
  ZavMathPoint at;
  std::vector<std::pair<int, double>> values;
  double before, volume;
  int faces;
};
void PrintTo(const Case& each, std::ostream* out) {
  *out << each.name;
}

class SingleFeatures : public FeatureValues, public testing::WithParamInterface<Case> {};

ZavBody* Block(Scene& scene) {
  return scene.Block(100, 60, 40);
}
ZavBody* Rounded(Scene& scene) {
  return scene.Filleted(Block(scene), {{50, 0, 40}}, 5);
}
ZavBody* Bevelled(Scene& scene) {
  return scene.Chamfered(Block(scene), {{50, 0, 40}}, 5);
}
ZavBody* Drilled(Scene& scene) {
  return scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
}

}  // namespace

TEST_P(SingleFeatures, TakeNewValues) {
  const Case& each = GetParam();
  ZavBody* body = Recognised(each.build(scene));
  EXPECT_NEAR(Volume(body), each.before, 0.01);
  const auto editor = Edit(body, each.at);
  for (const auto& [key, value] : each.values) {
    ASSERT_TRUE(ValueOf(*editor, key));
    EXPECT_EQ(ValueOf(*editor, key)->SetValue(value), S_OK);
  }
  ASSERT_EQ(editor->Run(), 0);
  ZavBody* result = editor->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), each.volume, 0.01);
  EXPECT_EQ(FaceCount(result), each.faces);
  // The next edit finds the new values.
  const auto next = Edit(result, each.at);
  for (const auto& [key, value] : each.values)
    if (key != Key::PlaneOffset) {
      ASSERT_TRUE(ValueOf(*next, key));
      EXPECT_NEAR(ValueOf(*next, key)->GetValue(), value, 1e-6);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Of, SingleFeatures,
    testing::Values(
        Case{"plane", Block, {50, 30, 40}, {{Key::PlaneOffset, 5}}, 240000, 270000, 6},
        Case{"shaft",
             [](Scene& scene) { return scene.Cylinder(0, 0, 10, 50); },
             {10, 0, 25},
             {{Key::CylinderRadius, 12}},
             5000 * pi,
             7200 * pi,
             4},
        Case{"hole", Drilled, {55, 30, 5}, {{Key::CylinderRadius, 6}}, 60000 - 250 * pi, 60000 - 360 * pi, 8},
        Case{"hole with a round rim",
             [](Scene& scene) {
               return scene.Filleted(Drilled(scene), {{50, 35, 10}, {50, 25, 10}}, 2);
             },
             {55, 30, 4},
             {{Key::CylinderRadius, 6}},
             59185.225,
             58834.256,
             10},
        Case{"fillet", Rounded, {50, 1.4, 38.6}, {{Key::FilletRadius, 8}}, 239463.495, 238626.548, 7},
        Case{
            "chamfer", Bevelled, {50, 2.5, 37.5}, {{Key::ChamferFirst, 8}, {Key::ChamferSecond, 8}}, 238750, 236800, 7},
        Case{"uneven chamfer",
             Bevelled,
             {50, 2.5, 37.5},
             {{Key::ChamferFirst, 3}, {Key::ChamferSecond, 8}},
             238750,
             238800,
             7}),
    [](const auto& info) {
      std::string name = info.param.name;
      for (char& each : name) each = each == ' ' ? '_' : each;
      return name;
    });

TEST_F(FeatureValues, StayWhenTheNewOneHasNoPlace) {
  ZavBody* body = Recognised(Rounded(scene));
  const auto editor = Edit(body, {50, 1.4, 38.6});
  ZavManifoldValue* radius = ValueOf(*editor, Key::FilletRadius);
  ASSERT_TRUE(radius);
  radius->SetValue(45);
  int status = 1;
  try {
    status = editor->Run();
  } catch (const ZavError&) {
  }
  EXPECT_NE(status, 0);
  EXPECT_FALSE(editor->GetResult());
  EXPECT_EQ(radius->GetValue(), 5);
  EXPECT_NEAR(Volume(body), 239463.495, 0.01);
  radius->SetValue(8);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 238626.548, 0.01);
}
