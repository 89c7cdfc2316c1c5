// New values for features: the solid follows, with all that stands around them.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <gp_Elips.hxx>
#include <numbers>

#include "LeanedBody.h"
#include "RecordToRead.h"
#include "ShapeQueriesKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavHVertex.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathConstants.h"
#include "ZavRecognizerAdvBridges.h"
#include "ZavRecognizers.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloPatternChecker.h"
#include "ZavRiloSelectionAnalyzerOpe.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavRiloShapeAutoMirrorOpe.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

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
  ZavBody* Repeated(ZavBody* plate, const Hole& hole, const ZavMathTransformation& step, int copies) {
    const auto& [x, y, radius] = hole;
    const auto copy = ZavCreateRiloShapeTransformFaceOpe(
        &scene.factory, &scene.topData, plate, {FaceAt(plate, {x + radius, y, 5}), FaceAt(plate, {x - radius, y, 5})},
        step);
    copy->SetDRepBehavior(&scene.behavior);
    copy->SetNbDuplicatedInstances(copies, true);
    EXPECT_EQ(copy->Run(), 0);
    return copy->GetResult();
  }
  // Each hole is the first of three in a row.
  ZavBody* WithRows(ZavBody* block, const std::vector<Hole>& holes, double step) {
    ZavBody* plate = scene.Drilled(block, holes);
    for (const Hole& hole : holes) plate = Repeated(plate, hole, By(step, 0), 2);
    return plate;
  }
  // A block whose upper front edge is rounded by a radius at each x.
  ZavBody* Varying(const std::vector<std::pair<double, double>>& radii) {
    ZavBody* block = scene.Block(100, 60, 40);
    ZavEdge* edge = EdgeNear(block, {50, 0, 40});
    std::vector<ZavDynFilletRadius> given;
    ZavListPtrZavDynFilletRadius list;
    for (const auto& [x, radius] : radii)
      given.emplace_back(radius, edge),
          given.back().SetRatio(edge->GetStartVertex()->GetPoint().GetX() < 50 ? x / 100 : 1 - x / 100);
    for (ZavDynFilletRadius& each : given) list.Append(&each);
    const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, block);
    EXPECT_EQ(fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, list)), S_OK);
    EXPECT_EQ(fillet->Run(), 0);
    return fillet->GetResult();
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
  // The features at a place, apart by one step and then by another one, give what is built with that.
  void ExpectSpread(const std::function<ZavBody*(double)>& build, const ZavMathPoint& at, double from, double to);
  Scene scene;
};

template <class T>
T* Value(const ZavManifoldEditor& editor, int key) {
  ZavListPtrZavManifoldParameter parameters;
  editor.GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (each->GetKey() == key && each->GetAs<T>()) return each->GetAs<T>();
  ADD_FAILURE() << "no value " << key;
  return nullptr;
}
ZavManifoldHValue* RadiusAt(const ZavManifoldEditor& editor, double x) {
  ZavListPtrZavManifoldParameter parameters;
  editor.GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters) {
    ZavMathPoint at;
    ZavManifoldHValue* radius = each->GetAsHValue();
    if (radius && radius->GetHVertex()->GetPosition(at) && std::abs(at.GetX() - x) < 1e-6) return radius;
  }
  return nullptr;
}

void SetSpacing(const ZavManifoldEditor& editor, double spacing) {
  auto* step = Value<ZavManifoldVector>(editor, Key::PatternVector);
  step->SetValue(step->GetValue() * (spacing / step->GetValue().Norm()));
}
void SetCount(const ZavManifoldEditor& editor, int count) {
  Value<ZavManifoldIntValue>(editor, Key::PatternCount)->SetValue(count);
}

void FeatureValues::ExpectSpread(const std::function<ZavBody*(double)>& build, const ZavMathPoint& at, double from,
                                 double to) {
  const auto editor = Edit(Recognised(build(from), ZavDRepBehavior::Patterns), at);
  SetSpacing(*editor, to);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_EQ(editor->GetLastWarning(), nullptr);
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(build(to)), 0.01);
  EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(build(to)));
}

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
// 5 high over a circle of radius 10.
ZavBody* Capped(Scene& scene) {
  ZavBody* rod = scene.Cylinder(0, 0, 10, 40);
  const auto cap =
      ZavCreateRiloShapeCircularShapeOpe(scene.factory, scene.topData, *rod, {FaceAt(rod, {0, 0, 40})}, 5, true);
  cap->SetDRepBehavior(&scene.behavior);
  EXPECT_EQ(cap->Run(), 0);
  return cap->GetResult();
}
ZavBody* Drilled(Scene& scene) {
  return scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
}
ZavBody* Row(Scene& scene) {
  return scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}, {50, 30, 5}, {80, 30, 5}});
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
        Case{"end of a slot",
             [](Scene& scene) {
               ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{30, 30, 5}, {70, 30, 5}});
               return scene.Cut(plate, scene.Block({30, 25, -1}, {70, 35, 11}));
             },
             {25, 30, 5},
             {{Key::CylinderRadius, 6}},
             56000 - 250 * pi,
             55200 - 360 * pi,
             10},
        Case{"fillet", Rounded, {50, 1.4, 38.6}, {{Key::FilletRadius, 8}}, 239463.495, 238626.548, 7},
        Case{
            "chamfer", Bevelled, {50, 2.5, 37.5}, {{Key::ChamferFirst, 8}, {Key::ChamferSecond, 8}}, 238750, 236800, 7},
        Case{"height of a button", Capped, {0, 0, 45}, {{Key::ButtonHeight, 4}}, 13417.219, 13228.200, 4},
        Case{"radius of a button", Capped, {0, 0, 45}, {{Key::ButtonRadius, 14.5}}, 13417.219, 13228.200, 4},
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

TEST_F(FeatureValues, OfAFilletSayWhetherItIsRound) {
  ZavBody* body = Recognised(Rounded(scene));
  constexpr double Parabolic = 240000 - 100 * 25 / 6.;
  const struct {
    int section;
    double volume;
  } steps[] = {{1, Parabolic}, {0, 239463.495}};
  for (const auto& [section, volume] : steps) {
    const auto editor = Edit(body, {50, 1.4, 38.6});
    Value<ZavManifoldIntValue>(*editor, Key::FilletSectionType)->SetValue(section);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), volume, 0.01);
  }
}

// A shallow groove runs across the round, so that this lies below it, too.
TEST_F(FeatureValues, OfARoundBelowAGrooveLeaveTheGroove) {
  const auto grooved = [&](double radius) {
    return scene.Cut(scene.Filleted(scene.Block(60, 20, 10), {{30, 0, 10}}, radius),
                     scene.Block({27, -1, 9.5}, {33, 21, 11}));
  };
  for (const double radius : {1.2, 3.}) {
    const auto editor = Edit(Recognised(grooved(2)), {10, 0.5858, 9.4142});
    Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(grooved(radius)), 1e-3);
  }
}

TEST_F(FeatureValues, OfABallMayStandAskew) {
  const auto ball = [](double radius) { return BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 30), radius).Shape(); };
  const auto volume = [](double radius) {
    const double up = std::sqrt(radius * radius - 36), cap = radius - up;
    return pi * (4 * std::pow(radius, 3) / 3 + 36 * (30 - up) - cap * cap * (3 * radius - cap) / 3);
  };
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1({3, 5, 7}, {1, 2, 3}), 1);
  const ZavBody* rod = scene.Joined(scene.Cylinder(0, 0, 6, 30), ZavBodyOf(scene.factory, ball(10)));
  ZavBody* body = Recognised(ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*rod), turn).Shape()));
  const gp_Pnt centre = gp_Pnt(0, 0, 30).Transformed(turn);
  for (const double radius : {7.5, 12.5}) {
    const auto editor = Edit(body, {centre.X() + 10, centre.Y(), centre.Z()});
    Value<ZavManifoldValue>(*editor, Key::SphereRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), volume(radius), 0.01);
  }
}

// A ledge is as high as the rounds at its foot and its head: with a smaller one there is a wall again.
TEST_F(FeatureValues, OfRoundsBringTheWallBetweenThemBack) {
  const auto ledge = [&](double foot, double head, double height) {
    ZavBody* block = scene.Cut(scene.Block(60, 20, 20 + height), scene.Block({30, -1, 20}, {61, 21, 99}));
    return scene.Filleted(scene.Filleted(block, {{30, 10, 20}}, foot), {{30, 10, 20 + height}}, head);
  };
  const struct {
    double foot, head, nextFoot, nextHead;
  } cases[] = {{4, 3, 4, 2}, {4, 3, 2, 3}, {4, 5, 2, 5}, {3.5, 3.5, 3.5, 1}};
  const double inside = 1 - std::sqrt(0.5);
  for (const auto& [foot, head, nextFoot, nextHead] : cases) {
    SCOPED_TRACE(testing::Message() << foot << " and " << head << " to " << nextFoot << " and " << nextHead);
    const double height = foot + head, top = 20 + height;
    const bool isHead = nextFoot == foot;
    const auto editor =
        Edit(Recognised(ledge(foot, head, height)), isHead ? ZavMathPoint(30 - inside * head, 10, top - inside * head)
                                                           : ZavMathPoint(30 + inside * foot, 10, 20 + inside * foot));
    ASSERT_TRUE(ValueOf(*editor, Key::FilletRadius));
    ValueOf(*editor, Key::FilletRadius)->SetValue(isHead ? nextHead : nextFoot);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(ledge(nextFoot, nextHead, height)), 1e-3);
  }
}

// The outer round of the bend ends in the edge of a longer wall beside it, from where it cannot come off.
TEST_F(FeatureValues, OfABendBesideALongerWall) {
  const auto sheet = [&](double outer, double inner) {
    const ZavBody* bend = scene.Joined(scene.Block({0, -5, 0}, {10, 3, 1}), scene.Block({0, 2, 0}, {10, 3, 10}));
    ZavBody* body = scene.Joined(bend, scene.Block({10, 2, 1.9}, {20, 3, 10}));
    return scene.Filleted(scene.Filleted(body, {{5, 3, 0}}, outer), {{5, 2, 1}}, inner);
  };
  const double outwards = std::sqrt(0.5);
  const struct {
    ZavMathPoint at;
    double outer, inner;
  } cases[] = {{{5, 3 - 1.9 * (1 - outwards), 1.9 * (1 - outwards)}, 1.7, 0.9},
               {{5, 2 - 0.9 * (1 - outwards), 1 + 0.9 * (1 - outwards)}, 1.9, 1.1},
               {{5, 2 - 0.9 * (1 - outwards), 1 + 0.9 * (1 - outwards)}, 1.9, 0.6}};
  for (const auto& [at, outer, inner] : cases) {
    SCOPED_TRACE(testing::Message() << outer << " and " << inner);
    const auto editor = Edit(Recognised(sheet(1.9, 0.9)), at);
    ASSERT_TRUE(ValueOf(*editor, Key::FilletRadius));
    ValueOf(*editor, Key::FilletRadius)->SetValue(inner == 0.9 ? outer : inner);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(sheet(outer, inner)), 1e-3);
  }
}

// All around a boss that is as high as its two rounds.
TEST_F(FeatureValues, OfRoundsBringTheWallOfABossBack) {
  const auto boss = [&](double head) {
    const auto at = [](double out, double up) { return gp_Pnt(30 + out, 20, 12 + up); };
    const auto arc = [](const gp_Pnt& from, const gp_Vec& along, const gp_Pnt& to) {
      return BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, along, to).Value()).Edge();
    };
    BRepBuilderAPI_MakeWire half(BRepBuilderAPI_MakeEdge(at(0, -1), at(10, -1)),
                                 BRepBuilderAPI_MakeEdge(at(10, -1), at(10, 0)), arc(at(10, 0), -gp::DX(), at(8, 2)));
    if (head < 3) half.Add(BRepBuilderAPI_MakeEdge(at(8, 2), at(8, 5 - head)));
    half.Add(arc(at(8, 5 - head), gp::DZ(), at(8 - head, 5)));
    half.Add(BRepBuilderAPI_MakeEdge(at(8 - head, 5), at(0, 5)));
    half.Add(BRepBuilderAPI_MakeEdge(at(0, 5), at(0, -1)));
    BRepPrimAPI_MakeRevol whole(BRepBuilderAPI_MakeFace(half.Wire()).Face(), gp_Ax1(at(0, 0), gp::DZ()));
    return scene.Joined(scene.Block(60, 40, 12), ZavBodyOf(scene.factory, whole.Shape()));
  };
  const double inside = 3 * (1 - std::sqrt(0.5));
  const auto editor = Edit(Recognised(boss(3)), {38 - inside, 20, 17 - inside});
  ValueOf(*editor, Key::FilletRadius)->SetValue(1);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(boss(1)), 1e-3);
}

TEST_F(FeatureValues, OfAHoleMayReachARoundedEdge) {
  const struct {
    double round, x;
    std::vector<double> radii;
  } cases[] = {{4, 8, {3, 6, 7, 3}}, {2.5, 5.9, {2.8, 5.3}}};
  for (const auto& [round, x, radii] : cases) {
    const auto drilled = [&, round = round, x = x](double radius) {
      return scene.Drilled(scene.Filleted(scene.Block(60, 40, 20), {{0, 20, 20}}, round), {{x, 20, radius}});
    };
    ZavBody* body = Recognised(drilled(radii[0]));
    for (size_t i = 1; i < radii.size(); ++i) {
      SCOPED_TRACE(testing::Message() << radii[i - 1] << " to " << radii[i]);
      const auto editor = Edit(body, {x + radii[i - 1], 20, 10});
      ValueOf(*editor, Key::CylinderRadius)->SetValue(radii[i]);
      ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
      body = editor->GetResult();
      EXPECT_NEAR(Volume(body), Volume(drilled(radii[i])), 1e-3);
      EXPECT_EQ(FaceCount(body), FaceCount(drilled(radii[i])));
    }
  }
}

// One that leads outside never gets a roof, alone or in a row.
TEST_F(FeatureValues, OfAHoleTakeAwayTheStepThatItReaches) {
  const auto plate = [&](double radius, bool isRow) {
    ZavBody* step = scene.Joined(scene.Block(120, 60, 12), scene.Block({35, 0, 0}, {120, 60, 20}));
    if (!isRow) return scene.Drilled(step, {{30, 30, radius}});
    return scene.Drilled(step, {{30, 10, radius}, {30, 30, radius}, {30, 50, radius}});
  };
  for (const bool isRow : {false, true}) {
    const auto editor = Edit(Recognised(plate(4, isRow), ZavDRepBehavior::Patterns), {26, 30, 6});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate(6, isRow)), 1e-3);
  }
}

TEST_F(FeatureValues, OfAHoleTellWhatItSwallows) {
  ZavBody* body = Recognised(scene.Drilled(scene.Block(60, 40, 12), {{30, 20, 4}, {36, 20, 1}}));
  for (const auto& [before, radius] : {std::pair(4., 4.5), std::pair(4.5, 8.)}) {
    const auto editor = Edit(body, {30 - before, 20, 6});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_EQ(editor->GetLastWarning() != nullptr, radius > 7);
    body = editor->GetResult();
  }
  EXPECT_NEAR(Volume(body), 12 * (2400 - 64 * pi), 1e-3);
}

TEST_F(FeatureValues, OfABossLeaveAHoleOpenThatItGetsOver) {
  const auto plate = [&](double radius) {
    return scene.Drilled(scene.Joined(scene.Block(120, 60, 12), scene.Cylinder(60, 30, radius, 9, 11)), {{40, 30, 4}});
  };
  const auto editor = Edit(Recognised(plate(10)), {70, 30, 16});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(27);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate(27)), 1e-3);
}

TEST_F(FeatureValues, OfAShaftTakeItsFlatsAway) {
  ZavBody* shaft = scene.Cut(scene.Cylinder(0, 0, 10, 30), scene.Block({-20, 9, 10}, {20, 20, 20}));
  const auto editor = Edit(Recognised(shaft), {0, -10, 15});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(8);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), 30 * 64 * pi, 1e-3);
  EXPECT_TRUE(editor->GetLastWarning());
}

TEST_F(FeatureValues, OfAHoleMayPartItFromAnotherOne) {
  const auto drilled = [&](double radius) {
    return scene.Drilled(scene.Drilled(scene.Block(60, 40, 12), {{20, 20, radius}}), {{28, 20, 4}});
  };
  ZavBody* body = Recognised(drilled(6));
  for (const auto& [before, radius] : {std::pair(6., 3.), std::pair(3., 5.), std::pair(5., 2.)}) {
    const auto editor = Edit(body, {20 - before, 20, 6});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), Volume(drilled(radius)), 1e-3);
  }
}

// The wall comes in two pieces, one on each side of the bore across.
TEST_F(FeatureValues, OfABoreReachAllOfItAcrossAnotherOne) {
  const auto bored = [&](double radius) {
    ZavBody* block = scene.Block(60, 60, 40);
    for (const auto& [along, size] : {std::pair(gp::DX(), radius), std::pair(gp::DY(), 6.)}) {
      const gp_Ax2 axis(gp_Pnt(30, 30, 20).Translated(gp_Vec(along) * -40), along);
      block = scene.Cut(block, ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(axis, size, 80).Solid()));
    }
    return block;
  };
  for (const double radius : {5.5, 7.}) {
    const auto editor = Edit(Recognised(bored(5)), {3, 30, 25});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(bored(radius)), 0.01);
  }
}

TEST_F(FeatureValues, OfAHoleTakeAwayTheFootOfABossBesideIt) {
  ZavBody* boss = scene.Joined(scene.Block(80, 50, 20), scene.Cylinder(25, 25, 10, 15, 20));
  boss = scene.Filleted(boss, {{35, 25, 20}}, 2);
  const auto drilled = [&](double radius) { return scene.Cut(boss, scene.Cylinder(45, 25, radius, 40, 8)); };
  const auto editor = Edit(Recognised(drilled(5)), {45, 30, 12});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(9);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(drilled(9)), 0.01);
}

// Below the neck, the round of the lower mouth takes the whole thickness of the plate.
TEST_F(FeatureValues, OfABoreNeverLeaveAWallOfNoHeight) {
  ZavBody* plate = scene.Joined(scene.Block(60, 40, 2), scene.Cylinder(30, 20, 7.5, 5, 2));
  plate = scene.Filleted(scene.Drilled(plate, {{30, 20, 6.9}}), {{36.9, 20, 0}, {23.1, 20, 0}}, 2);
  const auto editor = Edit(Recognised(plate), {36.9, 20, 5});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(10);
  if (editor->Run() != 0) return;
  ZavListPtrZavFace faces;
  editor->GetResult()->GetAllFaces(faces);
  for (const ZavFace* face : faces) EXPECT_GT(face->GetArea(), 0.01);
}

// The bevelled end of the neck gets wider than the shaft below it, and reaches the head above.
TEST_F(FeatureValues, OfABossNeverTurnItInsideOut) {
  ZavBody* neck = scene.Chamfered(scene.Cylinder(0, 0, 4, 3, 10), {{0, 4, 10}, {0, -4, 10}}, 1);
  ZavBody* body = scene.Joined(scene.Joined(scene.Cylinder(0, 0, 6, 10), neck), scene.Cylinder(0, 0, 12, 5, 13));
  const auto editor = Edit(Recognised(body), {4, 0, 12});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(9);
  EXPECT_TRUE(editor->Run() != 0 || Volume(editor->GetResult()) > Volume(body));
}

// Two notches part its side, and end where the bevel does: one piece gets larger, with its share of that.
TEST_F(FeatureValues, OfAPieceOfAShaftTakeItsBevelledEndAlong) {
  const auto shaft = [&](double radius) {
    ZavBody* rod = scene.Chamfered(scene.Cylinder(0, 0, radius, 30), {{0, radius, 30}, {0, -radius, 30}}, 1);
    for (const double angle : {pi / 4, 5 * pi / 4}) {
      gp_Trsf turn, out;
      turn.SetRotation(gp::OZ(), angle);
      out.SetTranslation(gp_Vec(0, angle < pi ? 9 : -9, 0));
      const ZavBody* notch = scene.Block({0, 0, -1}, {9, 9, 31});
      rod = scene.Cut(rod, ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*notch), out * turn).Shape()));
    }
    return rod;
  };
  const auto editor = Edit(Recognised(shaft(10)), {10, 0, 15});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(11);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), (Volume(shaft(10)) + Volume(shaft(11))) / 2, 1e-3);
}

// Its arc leaves both sides with a bend of a degree and a half, too much for a fillet.
TEST_F(FeatureValues, OfARoughCornerMakeItARoundProper) {
  const double inside = 3 - 3 * std::sqrt(0.5);
  const gp_Pnt corners[] = {{0, 0, 0}, {17, 0, 0}, {20, 3, 0}, {20, 10, 0}, {0, 10, 0}};
  const gp_Pnt middle(20 - inside - 0.02, inside + 0.02, 0);
  BRepBuilderAPI_MakeWire outline;
  for (int i = 0; i < 5; ++i)
    outline.Add(i == 1 ? BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[1], middle, corners[2]).Value())
                       : BRepBuilderAPI_MakeEdge(corners[i], corners[(i + 1) % 5]));
  ZavBody* plate =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()), gp_Vec(0, 0, 2)).Shape());
  const auto editor = Edit(Recognised(plate), {middle.X(), middle.Y(), 1});
  ASSERT_TRUE(ValueOf(*editor, Key::CylinderRadius));
  ValueOf(*editor, Key::CylinderRadius)->SetValue(2);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), 400 - 8 * (1 - pi / 4), 1e-3);
}

// The middle of a much smaller round is far from where it was.
TEST_F(FeatureValues, OfARoundMayChangeALot) {
  const auto rounded = [&](double radius) { return scene.Filleted(scene.Block(60, 40, 10), {{0, 0, 5}}, radius); };
  for (const auto& [before, after] : {std::pair(5.2, 0.4), std::pair(1., 20.)}) {
    const double inside = before * (1 - std::sqrt(0.5));
    const auto editor = Edit(Recognised(rounded(before)), {inside, inside, 5});
    Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(after);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_TRUE(IsValid(editor->GetResult()));
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(rounded(after)), 1e-3);
  }
}

TEST_F(FeatureValues, OfARoundMayPassTheOneThatItHad) {
  ZavBody* block = scene.Block(60, 40, 10);
  const auto editor = Edit(Recognised(scene.Filleted(block, {{0, 0, 5}}, 3)), {0, 0, 5});
  for (const double radius : {2., 3., 4.}) {
    Value<ZavManifoldValue>(*editor, Key::FilletRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0) << radius;
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(scene.Filleted(block, {{0, 0, 5}}, radius)), 1e-3);
  }
}

// Its pieces meet beyond the corner then, and leave a tip between them.
TEST_F(FeatureValues, OfABevelWiderThanTheRoundBelowReachAllOfIt) {
  struct Case {
    double radius, before, after;
  };
  for (const auto& [radius, before, after] : {Case{2, 3, 3.5}, {2, 3, 1}, {3, 3.5, 2}, {3, 2, 3.5}}) {
    const auto bevelled = [&, round = radius](double width) {
      return scene.Chamfered(scene.Filleted(scene.Block(60, 40, 20), {{0, 0, 10}}, round), {{30, 0, 20}}, width);
    };
    const auto editor = Edit(Recognised(bevelled(before)), {30, before / 2, 20 - before / 2});
    for (const int key : {Key::ChamferFirst, Key::ChamferSecond}) ValueOf(*editor, key)->SetValue(after);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(bevelled(after)), 1e-3) << radius << ": " << before;
  }
}

// The small face in which they meet gets as large as they need it.
TEST_F(FeatureValues, OfBevelsThatMeetInACorner) {
  const auto bevelled = [&](double width) {
    return scene.Chamfered(scene.Block(60, 40, 30), {{60, 40, 15}, {60, 20, 30}, {30, 40, 30}}, width);
  };
  for (const double width : {1., 3.}) {
    ZavBody* block = Recognised(bevelled(2));
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, block);
    editor->SetDRepBehavior(&scene.behavior);
    ZavListPtrZavFace all;
    block->GetAllFaces(all);
    ASSERT_EQ(editor->RetrieveManifoldUpdaters(all), S_OK);
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    for (ZavManifoldParameter* each : parameters)
      if (each->GetKey() == Key::ChamferFirst || each->GetKey() == Key::ChamferSecond)
        each->GetAsValue()->SetValue(width);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(bevelled(width)), 1e-3);
    EXPECT_NEAR(Area(editor->GetResult()), Area(bevelled(width)), 1e-3);
  }
}

TEST_F(FeatureValues, OfABevelDontGrowWithTheSideThatMoves) {
  ZavBody* block = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 4);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, block);
  editor->SetDRepBehavior(&scene.behavior);
  editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(block, {50, 2, 38}), FaceAt(block, {50, 30, 40})});
  for (const int key : {Key::ChamferFirst, Key::ChamferSecond}) ValueOf(*editor, key)->SetValue(6);
  ValueOf(*editor, Key::PlaneOffset)->SetValue(5);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 268200, 0.01);
}

// The edge beside a bevel goes with that when a wider one needs its room: it was a success that changed nothing.
TEST_F(FeatureValues, OfABevelThatLosesItsEdgeAreRefused) {
  ZavBody* block = scene.Cut(scene.Block(100, 60, 40), scene.Block({40, 20, 35}, {60, 40, 41}));
  block = scene.Chamfered(block, {{50, 20, 40}, {50, 40, 40}, {40, 30, 40}, {60, 30, 40}}, 0.4);
  for (const double width : {0.3, 0.7}) {
    const auto chamfer =
        ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block, {EdgeNear(block, {50, 19.6, 40})}, {},
                                     ZavDynChamfer_TwoLengths, width, width);
    chamfer->SetDRepBehavior(&scene.behavior);
    if (chamfer->Run() == 0)
      EXPECT_LT(Volume(chamfer->GetResult()), Volume(block) - 0.1) << width;
    else
      EXPECT_EQ(chamfer->GetResult(), nullptr) << width;
  }
}

// Whatever was edited before: the length and the angle, not the length on the other side, are what the designer gave.
TEST_F(FeatureValues, OfABevelByLengthAndAngleAreThese) {
  ZavBody* block = Block(scene);
  const auto chamfer = ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block,
                                                    {EdgeNear(block, {50, 0, 40}), EdgeNear(block, {50, 60, 40})},
                                                    {FaceAt(block, {50, 30, 40})}, ZavDynChamfer_LengthAngle, 6, 30);
  chamfer->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(chamfer->Run(), 0);
  const auto raise = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, chamfer->GetResult(),
                                                        {FaceAt(chamfer->GetResult(), {50, 50, 40})}, Up(5));
  raise->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(raise->Run(), 0);
  ZavBody* body = raise->GetResult();
  const struct {
    double y;
    int key;
    double value, volume;
  } steps[] = {{1.5, Key::ChamferFirst, 4, 268498.890},
               {1.5, Key::ChamferSecond, 45, 268160.770},
               {1.5, Key::ChamferFirst, 8, 265760.770},
               {58.5, Key::ChamferFirst, 4, 266338.120}};  // built together with the other one
  for (const auto& [y, key, value, volume] : steps) {
    const auto editor = Edit(body, {50, y, 44});
    ASSERT_TRUE(ValueOf(*editor, key));
    ValueOf(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), volume, 0.01);
  }
}

// The faces around them are free forms, too, and end where the smaller shaft did.
TEST_F(FeatureValues, OfAShaftStoredAsFreeFormsMayGrowBeyondItsEnds) {
  ZavBody* shaft = scene.Joined(scene.Cylinder(0, 0, 12, 10), scene.Cylinder(0, 0, 6, 20, 10));
  ZavBody* body = Recognised(ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*shaft), true).Shape()));
  for (const double radius : {7, 5, 8}) {
    const auto editor = Edit(body, {0, 6, 20});
    ASSERT_TRUE(ValueOf(*editor, Key::CylinderRadius));
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), pi * (1440 + 20 * radius * radius), 0.01);
  }
}

TEST_F(FeatureValues, OfAHoleStoredAsFreeFormsChangeAgainAndAgain) {
  const TopoDS_Shape plate = BRepBuilderAPI_NurbsConvert(ZavShapeOf(*Drilled(scene)), true).Shape();
  ZavBody* body = Recognised(ZavBodyOf(scene.factory, plate));
  double radius = 5;
  for (const double next : {4, 3, 8}) {
    const auto editor = Edit(body, {50 + radius, 30, 5});
    ASSERT_TRUE(ValueOf(*editor, Key::CylinderRadius));
    ValueOf(*editor, Key::CylinderRadius)->SetValue(next);
    ASSERT_EQ(editor->Run(), 0);
    body = editor->GetResult();
    EXPECT_TRUE(IsValid(body));
    EXPECT_NEAR(FaceAt(body, {1, 1, 10})->GetArea(), 6000 - pi * next * next, 0.01);
    radius = next;
  }
}

// Also when the chamfer came off for another edit and returned.
TEST_F(FeatureValues, OfAChamferStayOnTheirSides) {
  for (const ZavMathPoint& side : {ZavMathPoint(50, 30, 40), ZavMathPoint(50, 0, 20)}) {
    ZavBody* block = Block(scene);
    const auto chamfer =
        ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, block, {EdgeNear(block, {50, 0, 40})},
                                     {FaceAt(block, side)}, ZavDynChamfer_TwoLengths, 3, 8);
    ASSERT_EQ(chamfer->Run(), 0);
    ZavBody* body = Recognised(chamfer->GetResult());
    const auto raise =
        ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 50, 40})}, Up(5));
    raise->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(raise->Run(), 0);
    const bool onTop = side.GetZ() == 40;
    const ZavMathPoint middle = onTop ? ZavMathPoint(50, 1.5, 41) : ZavMathPoint(50, 4, 43.5);
    const auto editor = Edit(raise->GetResult(), middle);
    EXPECT_NEAR(ValueOf(*editor, Key::ChamferFirst)->GetValue(), 3, 1e-6);
    ValueOf(*editor, Key::ChamferFirst)->SetValue(4);
    ASSERT_EQ(editor->Run(), 0);
    const ZavMathPoint end = onTop ? ZavMathPoint(50, 4, 45) : ZavMathPoint(50, 8, 45);
    EXPECT_LE(EdgeNear(editor->GetResult(), end)->GetMiddlePoint().DistanceTo(end), 1e-6);
  }
}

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

TEST_F(FeatureValues, OfTheRoundBackOfAWallAreShownOnly) {
  ZavBody* wall = Recognised(scene.Joined(scene.Block(50, 10, 20), scene.Cylinder(50, 5, 5, 20)));
  const auto editor = Edit(wall, {55, 5, 10});
  ZavManifoldValue* radius = ValueOf(*editor, Key::FilletRadius);
  ASSERT_TRUE(radius);
  EXPECT_EQ(radius->GetValue(), 5);
  EXPECT_EQ(radius->SetValue(4), E_FAIL);
}

TEST_F(FeatureValues, ThatProgramsHaveNamedAreShownOnly) {
  ZavBody* body = Recognised(Rounded(scene));
  ZavLiveBody* live = body->GetLiveBody();
  const ZavMathPoint round(50, 1.4, 38.6);
  ASSERT_EQ(ZavJexDRepLabelUtilities().PushLabelRequest(
                live, "Clearance", {live->GetDeclarativeManifold(FaceAt(body, round))}, {Key::FilletRadius}),
            S_OK);
  const auto editor = Edit(body, round);
  EXPECT_EQ(ValueOf(*editor, Key::FilletRadius)->SetValue(4), E_FAIL);
  ZavManifoldHValue* atEnd = RadiusAt(*editor, 100);
  atEnd->SetActive(true);
  EXPECT_TRUE(atEnd->SetValue(4) == E_FAIL && !atEnd->GetActive()) << "nor may it vary";
}

// A wall along an ellipse has none of its own.
TEST_F(FeatureValues, OfAllThatIsSelectedAreOffered) {
  const TopoDS_Wire ellipse =
      BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Elips(gp_Ax2({50, 40, -5}, {0, 0, 1}), 9, 5)));
  const ZavBody* tool =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(ellipse), gp_Vec(0, 0, 50)));
  ZavBody* body = Recognised(scene.Cut(Rounded(scene), tool));
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
  const ZavLiveBody& live = *body->GetLiveBody();
  ASSERT_FALSE(live.GetDeclarativeManifold(FaceAt(body, {59, 40, 20})));
  EXPECT_EQ(editor->RetrieveManifoldUpdaters({live.GetCellManifold(FaceAt(body, {59, 40, 20})),
                                              live.GetCellManifold(FaceAt(body, {50, 1.4, 38.6}))}),
            S_OK);
  EXPECT_TRUE(ValueOf(*editor, Key::FilletRadius));
}

// Asked for after the values were, as callers do.
TEST_F(FeatureValues, LeaveFeaturesAloneWhenAskedTo) {
  const auto editor = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  ValueOf(*editor, Key::FilletRadius)->SetValue(8);
  editor->SetNoTopologicalBuild();
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 238626.548, 0.01);
}

TEST_F(FeatureValues, RecordsLeaveFeaturesAloneBeforeAnyIsAskedFor) {
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, Recognised(Rounded(scene)));
  editor->SetNoTopologicalBuild();
  ZavMathStream record;
  editor->WriteInput(record);
  RecordToRead stream(record);
  ZavHoxOutput dump;
  ZavLoadManifoldEditor(stream)->Dump(dump);
  EXPECT_NE(dump.GetText().find("_NoTopologicalBuild  = 1"), std::string::npos);
}

// A fillet of one radius offers others along its way.
TEST_F(FeatureValues, LetAFilletVary) {
  ZavBody* body = Recognised(Rounded(scene));
  const auto expected = [&](const auto& radii) { return Volume(Varying(radii)); };
  const struct {
    double x, radius;
    std::vector<std::pair<double, double>> all;
  } cases[] = {{100, 8, {{0, 5}, {100, 8}}}, {50, 3, {{0, 5}, {50, 3}, {100, 5}}}};
  for (const auto& [x, wanted, all] : cases) {
    const auto editor = Edit(body, {50, 1.4, 38.6});
    ZavManifoldHValue* radius = RadiusAt(*editor, x);
    ASSERT_TRUE(radius);
    EXPECT_FALSE(radius->GetActive());
    radius->SetValue(wanted);
    radius->SetActive(true);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    ZavBody* result = editor->GetResult();
    EXPECT_NEAR(Volume(result), expected(all), 0.01);
    const auto next = Edit(result, {50, 1.4, 38.6});
    ASSERT_TRUE(RadiusAt(*next, x));
    EXPECT_TRUE(RadiusAt(*next, x)->GetActive());
    EXPECT_NEAR(RadiusAt(*next, x)->GetValue(), wanted, 1e-3);
    EXPECT_FALSE(ValueOf(*next, Key::FilletRadius));

    // An offset of the round changes all radii, and none of their places.
    std::vector<std::pair<double, double>> smaller = all;
    for (auto& each : smaller) each.second -= 1;
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, result,
                                                           {FaceAt(result, {50, 1.4, 38.6})}, 1.0);
    offset->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(offset->Run(), 0) << offset->GetLastErrorText();
    EXPECT_NEAR(Volume(offset->GetResult()), expected(smaller), 0.01);
  }
}

// One that was taken along by a move still has the radii that it was built with, and no more.
TEST_F(FeatureValues, OfAVaryingFilletFollowIt) {
  const auto first = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  RadiusAt(*first, 100)->SetValue(8);
  RadiusAt(*first, 100)->SetActive(true);
  ASSERT_EQ(first->Run(), 0);
  EXPECT_FALSE(first->GetLastWarning()) << first->GetLastWarningText();
  ZavBody* varying = first->GetResult();
  const auto raise = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, varying,
                                                        {FaceAt(varying, {50, 50, 40})}, Up(5));
  raise->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(raise->Run(), 0);
  const ZavMathPoint round(50, 1.9, 43.1);
  const auto next = Edit(raise->GetResult(), round);
  ZavListPtrZavManifoldParameter parameters;
  next->GetManifoldParameters(parameters);
  int active = 0;
  for (const ZavManifoldParameter* each : parameters)
    if (each->GetAs<ZavManifoldHValue>() && each->GetActive()) ++active;
  EXPECT_EQ(active, 2);
  ZavMathPoint end;
  ASSERT_TRUE(RadiusAt(*next, 100) && RadiusAt(*next, 100)->GetHVertex()->GetPosition(end));
  EXPECT_EQ(FaceAt(raise->GetResult(), round)->Locate(end), 0) << end.GetY() << ", " << end.GetZ();
}

// All around a hole; the radius that it had stays on the far side.
TEST_F(FeatureValues, LetAClosedFilletVary) {
  ZavBody* plate = Recognised(scene.Filleted(Drilled(scene), {{50, 35, 10}, {50, 25, 10}}, 2));
  const ZavMathPoint rim(50 + 7 - std::sqrt(2), 30, 10 - 2 + std::sqrt(2));
  const auto editor = Edit(plate, rim);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  ZavManifoldHValue* radius = nullptr;
  for (ZavManifoldParameter* each : parameters)
    if (each->GetAsHValue()) radius = each->GetAsHValue();
  ASSERT_TRUE(radius);
  ZavMathPoint at;
  radius->GetHVertex()->GetPosition(at);
  radius->SetValue(1);
  radius->SetActive(true);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const ZavBody* result = editor->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_GT(Volume(result), Volume(plate));
  const ZavMathVector out = (at - ZavMathPoint(50, 30, at.GetZ())) / at.DistanceTo({50, 30, at.GetZ()});
  const ZavFace* top = FaceAt(result, {1, 1, 10});
  for (const auto& [side, wanted] : {std::pair{1, 1.0}, {-1, 2.0}}) {
    EXPECT_EQ(top->Locate(ZavMathPoint(50, 30, 10) + out * (side * (5.01 + wanted))), -1) << wanted;
    EXPECT_EQ(top->Locate(ZavMathPoint(50, 30, 10) + out * (side * (4.99 + wanted))), 1) << wanted;
  }
}

// The loop of edges begins elsewhere than the places are counted from.
TEST_F(FeatureValues, LetTheRimOfABoxVaryWhereItIsAskedTo) {
  const std::vector<EdgeAt> uprights{{0, 0, 15}, {90, 0, 15}, {0, 60, 15}, {90, 60, 15}};
  ZavBody* box = Recognised(scene.Filleted(scene.Filleted(scene.Block(90, 60, 30), uprights, 8), {{45, 0, 30}}, 3));
  int tried = 0;
  for (int i = 0; i < 6; i++) {
    const auto editor = Edit(box, {45, 0.8787, 29.1213});
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    std::vector<ZavManifoldHValue*> radii;
    for (ZavManifoldParameter* each : parameters)
      if (each->GetAsHValue()) radii.push_back(each->GetAsHValue());
    ASSERT_EQ(radii.size(), 6u);
    ZavMathPoint at;
    radii[i]->GetHVertex()->GetPosition(at);
    if (at.GetX() < 15 || at.GetX() > 75) continue;  // beside the long sides it is easily measured
    SCOPED_TRACE(at.GetX());
    tried++;
    radii[i]->SetValue(5);
    radii[i]->SetActive(true);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    const ZavFace* top = FaceAt(editor->GetResult(), {45, 30, 30});
    const auto within = [&](double y) { return ZavMathPoint(at.GetX(), at.GetY() < 30 ? y : 60 - y, 30); };
    EXPECT_EQ(top->Locate(within(4.95)), 1);
    EXPECT_EQ(top->Locate(within(5.05)), -1);
  }
  EXPECT_GE(tried, 2);
}

TEST_F(FeatureValues, OfAFilletMayMeanItsWidth) {
  const auto editor = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  Value<ZavManifoldIntValue>(*editor, Key::FilletRadiusType)->SetValue(ZavFilletRadiusType_Chord);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const double radius = 5 / std::sqrt(2);
  EXPECT_NEAR(Volume(editor->GetResult()), 240000 - 100 * radius * radius * (1 - pi / 4), 0.01);

  const auto both = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  Value<ZavManifoldIntValue>(*both, Key::FilletRadiusType)->SetValue(ZavFilletRadiusType_Chord);
  const auto again = Edit(editor->GetResult(), {50, 1, 39});
  for (ZavManifoldEditor* wider : {both.get(), again.get()}) {
    ValueOf(*wider, Key::FilletRadius)->SetValue(8);
    ASSERT_EQ(wider->Run(), 0) << wider->GetLastErrorText();
    EXPECT_NEAR(Volume(wider->GetResult()), 240000 - 3200 * (1 - pi / 4), 0.01);
  }
}

// Rounded and then leaned, a block is the same as leaned and then rounded.
TEST_F(FeatureValues, AFilletKeepsItsWidthAsASideLeans) {
  const auto rounded = [&](ZavBody* body, double y) {
    ZavDynFilletRadius five(5);
    auto* ribbon = new ZavDynEdgeFilletRibbon({EdgeNear(body, {50, y, 40})}, {&five});
    ribbon->SetFilletRadiusType(ZavFilletRadiusType_Chord);
    const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, body);
    fillet->AppendRibbon(ribbon);
    fillet->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(fillet->Run(), 0) << fillet->GetLastErrorText();
    return fillet->GetResult();
  };
  const auto leaned = [&](ZavBody* body) {
    const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, body, {FaceAt(body, {50, 0, 15})},
                                                      5 * ZavDegreeToRadian);
    draft->SetNeutral(ZavListPtrZavFace{FaceAt(body, {50, 30, 0})});
    EXPECT_EQ(draft->Run(), 0) << draft->GetLastErrorText();
    return draft->GetResult();
  };
  const double top = 40 * std::tan(5 * ZavDegreeToRadian);
  EXPECT_NEAR(Volume(leaned(rounded(scene.Block(100, 60, 40), 0))),
              Volume(rounded(leaned(scene.Block(100, 60, 40)), top)), 0.01);
}

TEST_F(FeatureValues, LeanDraftedSidesAnew) {
  for (const bool isWire : {false, true}) {
    SCOPED_TRACE(isWire);
    ZavBody* block = scene.Block(100, 60, 40);
    const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                      {FaceAt(block, {100, 30, 20})}, 5 * ZavDegreeToRadian);
    if (isWire)
      draft->SetNeutralWire({EdgeNear(block, {100, 30, 0})});
    else
      draft->SetNeutral({FaceAt(block, {50, 30, 0})});
    draft->SetPullDir({0, 0, 1});
    draft->SetDRepBehavior(&scene.behavior);
    ASSERT_EQ(draft->Run(), 0);
    ZavBody* leaning = draft->GetResult();
    for (const auto& [angle, volume] : {std::pair{10.0, 231536.305}, {0.0, 240000.0}}) {
      const auto editor = Edit(leaning, {99, 30, 10});
      ZavManifoldValue* value = ValueOf(*editor, Key::DraftAngle);
      ASSERT_TRUE(value);
      EXPECT_NEAR(value->GetValue(), 5 * ZavDegreeToRadian, 1e-9);
      value->SetValue(angle * ZavDegreeToRadian);
      ASSERT_EQ(editor->Run(), 0);
      EXPECT_NEAR(Volume(editor->GetResult()), volume, 0.01);
      EXPECT_EQ(FaceCount(editor->GetResult()), 6);
      const auto next = Edit(editor->GetResult(), {98, 30, 10});
      if (angle > 0)
        EXPECT_NEAR(ValueOf(*next, Key::DraftAngle)->GetValue(), angle * ZavDegreeToRadian, 1e-9);
      else
        EXPECT_TRUE(ValueOf(*next, Key::PlaneOffset)) << "upright, it is a plane like any other";
    }
  }
}

TEST_F(FeatureValues, TheRimOfAPastedStampGetsWiderAlone) {
  ZavBody* plate = scene.Block(100, 60, 10);
  ZavBody* disc = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(scene.Cylinder(50, 30, 12, 16), {50, 30, 16})});
  const auto stamp =
      ZavCreateRiloShapeAdvancedStampOpe(&scene.factory, &scene.topData, disc, 1.5, true, {0, 0, 1}, 0, 6);
  ASSERT_EQ(stamp->Run(), 0);
  constexpr int Protrusion = 2;
  const auto paste = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, stamp->GetResult(), plate,
                                                        ZavMathTransformation(), Protrusion);
  ASSERT_EQ(paste->Run(), 0);
  const auto editor =
      Edit(paste->GetResult(), {50, 30 + 12 - 1.5 * (1 - std::sqrt(0.5)), 16 - 1.5 * (1 - std::sqrt(0.5))});
  ValueOf(*editor, Key::FilletRadius)->SetValue(2.5);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  ZavBody* pad = scene.Joined(plate, scene.Cylinder(50, 30, 12, 16));
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(scene.Filleted(pad, {{50, 42, 16}, {50, 18, 16}}, 2.5)), 0.01);
}

// A leaning side with a round rim: with a larger radius, or leaning more, it gives way when the top is to stay.
TEST_F(FeatureValues, MayLeaveTheTopOfAStampWhereItIs) {
  const double lean = 10 * ZavDegreeToRadian;
  ZavBody* block = scene.Block(100, 60, 40);
  const auto draft =
      ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block, {FaceAt(block, {100, 30, 20})}, lean);
  draft->SetNeutral({FaceAt(block, {50, 30, 0})});
  draft->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(draft->Run(), 0);
  ZavBody* leaning = draft->GetResult();
  ZavDynFilletRadius radius(5);
  const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, leaning);
  fillet->SetDRepBehavior(&scene.behavior);
  fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(leaning, {100 - 40 * std::tan(lean), 30, 40})}, {&radius}));
  ASSERT_EQ(fillet->Run(), 0);
  ZavBody* stamp = fillet->GetResult();
  // How far the rim of the top is from the sharp edge that the fillet rounds.
  const auto setback = [](double radius, double lean) { return radius * std::tan(pi / 4 - lean / 2); };
  const double end = 100 - 40 * std::tan(lean) - setback(5, lean);
  const ZavMathPoint onRound(end + 5 * std::sin(pi / 5), 30, 35 + 5 * std::cos(pi / 5));
  for (const bool keeps : {false, true}) {
    SCOPED_TRACE(keeps);
    const auto editor = Edit(stamp, onRound);
    ValueOf(*editor, Key::FilletRadius)->SetValue(8);
    Value<ZavManifoldKeepTopValueImpl>(*editor, Key::KeepStampTop)->SetValue(keeps);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    ZavBody* result = editor->GetResult();
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), 7);
    const double wanted = keeps ? end : end + setback(5, lean) - setback(8, lean);
    const ZavFace* top = FaceAt(result, {10, 30, 40});
    EXPECT_EQ(top->Locate({wanted - 0.01, 30, 40}), -1);
    EXPECT_EQ(top->Locate({wanted + 0.01, 30, 40}), 1);
  }
}

// A pad with four leaning sides. Those at the ends of a round only meet it in a corner.
TEST_F(FeatureValues, MoveOnlyTheWallUnderARoundForTheTop) {
  const double in = 10 * std::tan(10 * ZavDegreeToRadian);
  const gp_Ax2 foot(gp_Pnt(30, 45, 40), gp_Dir(0, -1, 0), gp::DX());
  ZavBody* pad = ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(foot, 40, 10, 30, in, in, 40 - in, 30 - in).Solid());
  const std::vector<EdgeAt> rim{{50, 15 + in, 50}, {50, 45 - in, 50}, {30 + in, 30, 50}, {70 - in, 30, 50}};
  const auto op = ZavCreateAdvancedBRepToDRepOperator(
      &scene.factory, &scene.topData, scene.Filleted(scene.Joined(scene.Block(100, 60, 40), pad), rim, 2),
      ZavDRepBehavior::DirectEditing);
  op->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
  ASSERT_EQ(op->Run(), 0);
  const auto editor = Edit(op->GetResult(), {70 - in - 0.6, 30, 49.5});
  ValueOf(*editor, Key::FilletRadius)->SetValue(3);
  Value<ZavManifoldKeepTopValueImpl>(*editor, Key::KeepStampTop)->SetValue(true);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const auto wallStays = [&](double x, double y) {
    return FaceAt(editor->GetResult(), {x, y, 45})->Locate({x, y, 45}) == -1;
  };
  EXPECT_TRUE(wallStays(30 + in / 2, 30) && wallStays(50, 15 + in / 2) && wallStays(50, 45 - in / 2));
  EXPECT_FALSE(wallStays(70 - in / 2, 30));
  EXPECT_NEAR(FaceAt(editor->GetResult(), {50, 30, 50})->GetArea(), FaceAt(op->GetResult(), {50, 30, 50})->GetArea(),
              1e-3);
}

TEST_F(FeatureValues, ReachBothSidesOfAWallBetweenVolumes) {
  ZavBody *block = scene.Block(100, 60, 40), *filling = scene.Block({30, 20, 20}, {70, 40, 40});
  ZavBody* filled = Recognised(scene.Glued({scene.Cut(block, filling), filling}));
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 5}});
  ZavBody* pinned = Recognised(scene.Glued({plate, scene.Cylinder(50, 30, 5, 10)}));
  const struct {
    ZavBody* body;
    ZavMathPoint at;
    int key;
    double value, smallVolume;
  } cases[] = {{filled, {50, 30, 20}, Key::PlaneOffset, 5, 12000},
               {filled, {50, 30, 20}, Key::PlaneOffset, -5, 20000},
               {pinned, {55, 30, 5}, Key::CylinderRadius, 7, 490 * pi},
               {pinned, {55, 30, 5}, Key::CylinderRadius, 3, 90 * pi}};
  for (const auto& [body, at, key, value, smallVolume] : cases) {
    SCOPED_TRACE(value);
    const auto editor = Edit(body, at);
    ValueOf(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(body), 0.01);
    double smallest = 1e9;
    for (TopExp_Explorer solid(ZavShapeOf(*editor->GetResult()), TopAbs_SOLID); solid.More(); solid.Next())
      smallest = std::min(smallest, MeasureVolume(solid.Current()).amount);
    EXPECT_NEAR(smallest, smallVolume, 0.01);
  }
}

// Of features that were not picked as well, on plain bodies and on those that know theirs.
TEST_F(FeatureValues, AreTakenOverFromAnotherEditor) {
  ZavBody* plain = scene.Drilled(scene.Block(100, 60, 20), {{30, 30, 5}, {70, 30, 5}});
  for (ZavBody* body : {plain, Recognised(plain)}) {
    const auto edit = [&](const ZavMathPoint& at) {
      auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
      EXPECT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(body, at)}), S_OK);
      return editor;
    };
    const auto editor = edit({35, 30, 10}), hole = edit({75, 30, 10}), top = edit({50, 50, 20});
    ValueOf(*editor, Key::CylinderRadius)->SetValue(4);
    ValueOf(*hole, Key::CylinderRadius)->SetValue(6);
    ValueOf(*top, Key::PlaneOffset)->SetValue(5);
    editor->AppendParameter(ValueOf(*hole, Key::CylinderRadius));
    editor->AppendParameter(ValueOf(*top, Key::PlaneOffset));
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), (6000 - 52 * pi) * 25, 0.01);
  }
}

TEST_F(FeatureValues, AreRefusedWithFacesOfABodyThatNobodyDescribed) {
  ZavBody *plate = scene.Block(100, 60, 10), *beside = scene.Block({0, 100, 0}, {100, 160, 10});
  ZavDRepBehavior leavesPlain(nullptr, ZavDRepBehavior::Patterns);
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&leavesPlain);
  editor->AddSelectedCellsFromBody({FaceAt(beside, {50, 130, 10})}, beside);
  EXPECT_NE(editor->Run(), 0);
  EXPECT_EQ(editor->GetResult(), nullptr);
}

// --- Both sides of a plane of symmetry --------------------------------------------------------------------------

TEST_F(FeatureValues, AreTheSameBeyondAMirror) {
  ZavBody* plate = Recognised(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}}));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&scene.behavior);
  editor->SetWumBaseServices(&services);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {30, 30, 5}))}),
            S_OK);
  for (const double radius : {7, 6}) {
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 20 * pi * radius * radius, 0.01);
  }
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, {30, 30, 5})},
                                         ZavMathTransformation(ZavMathVector(5, 0, 0)));
  move->SetDRepBehavior(&scene.behavior);
  move->SetWumBaseServices(&services);
  ASSERT_EQ(move->Run(), 0);
  EXPECT_NEAR(Volume(move->GetResult()), 58429.204, 0.01);
  for (const double x : {35, 75}) EXPECT_LE(FaceAt(move->GetResult(), {x, 30, 5})->Locate({x, 30, 5}), 0);
}

// Circles are split at other places on the other side.
TEST_F(FeatureValues, AreTheSameBeyondADiagonal) {
  ZavBody* plate = Recognised(scene.Drilled(scene.Block(60, 60, 10), {{20, 40, 5}, {40, 20, 5}}));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {1, -1, 0}));
  auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&scene.behavior);
  editor->SetWumBaseServices(&services);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {25, 40, 5}))}),
            S_OK);
  ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 36000 - 720 * pi, 0.01);
}

// One side has a pocket that the other one lacks.
TEST_F(FeatureValues, AndMovesReachSidesThatDifferWithin) {
  ZavBody* block = scene.Cut(Block(scene), scene.Block({90, 20, 10}, {101, 40, 30}));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  for (const auto& [x, way] : {std::pair{0, -10}, {100, 10}}) {
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block,
                                                         {FaceAt(block, {x + 0.0, 10, 20})}, By(way, 0));
    move->SetDRepBehavior(&scene.behavior);
    move->SetWumBaseServices(&services);
    ASSERT_EQ(move->Run(), 0);
    EXPECT_NEAR(Volume(move->GetResult()), 280000, 0.01) << x;
  }
}

TEST_F(FeatureValues, OfAPatternReachItsMirrorImage) {
  ZavBody* plate = WithRows(scene.Block(100, 60, 10), {{20, 15, 5}, {20, 45, 5}}, 25);
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&scene.behavior);
  editor->SetWumBaseServices(&services);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {50, 15, 5}))}),
            S_OK);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (auto* step = each->GetAs<ZavManifoldVector>()) step->SetValue(step->GetValue() * 1.2);
  ASSERT_EQ(editor->Run(), 0);
  const ZavBody* result = editor->GetResult();
  EXPECT_NEAR(Volume(result), 60000 - 1500 * pi, 0.01);
  for (const double y : {20, 50})
    for (const double x : {20, 50, 80}) EXPECT_LE(FaceAt(result, {x, y, 5})->Locate({x, y, 5}), 0) << x << ", " << y;
}

// One that was hinged on a plane, which no face shows; the round beside it leans along.
TEST_F(FeatureValues, OfADraftAboutAPlaneHingeItThereAgain) {
  const auto leaning = [&](double degrees) {
    ZavBody* block = scene.Filleted(Block(scene), {{100, 0, 20}}, 4);
    const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, block,
                                                      {FaceAt(block, {100, 30, 20})}, degrees * ZavDegreeToRadian);
    draft->SetDRepBehavior(&scene.behavior);
    draft->SetNeutral(ZavMathPlane({0, 0, 10}, {0, 0, 1}));
    EXPECT_EQ(draft->Run(), 0);
    return draft->GetResult();
  };
  ZavBody* body = leaning(3);
  for (const double degrees : {5., 1.}) {
    const auto editor = Edit(body, {100, 30, 10});
    ValueOf(*editor, Key::DraftAngle)->SetValue(degrees * ZavDegreeToRadian);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), Volume(leaning(degrees)), 1e-2);
  }
}

// As moulded parts have them: cones, narrower with each degree.
TEST_F(FeatureValues, OfADraftTakeItsRoundCornersAlong) {
  const auto moulded = [&](double degrees) {
    return Leaned(
        scene, scene.Filleted(Block(scene), {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 6),
        {{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}, {1, 1, 20}, {99, 1, 20}, {1, 59, 20}, {99, 59, 20}},
        {50, 30, 0}, degrees);
  };
  const auto known =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, moulded(3), ZavDRepBehavior::DirectEditing);
  known->AddDeclarativeManifoldAgent(std::make_unique<ZavDraftAdvancedRecognizer>());
  ASSERT_EQ(known->Run(), 0);
  for (const double degrees : {0., 1., 5.}) {
    const auto editor = Edit(known->GetResult(), {99, 30, 20});
    ValueOf(*editor, Key::DraftAngle)->SetValue(degrees * ZavDegreeToRadian);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(moulded(degrees)), 1e-2) << degrees;
  }
}

TEST_F(FeatureValues, OfAButtonTellWhenItIsNone) {
  ZavBody* body = Recognised(Capped(scene));
  const auto editor = Edit(body, {0, 0, 45});
  Value<ZavManifoldBooleanValue>(*editor, Key::ButtonRemoval)->SetValue(true);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(body), 1e-6);
  EXPECT_TRUE(ValueOf(*Edit(body, {0, 0, 45}), Key::ButtonRadius)) << "the input has changed";
  // Nor after the next edit.
  const auto widen = Edit(editor->GetResult(), {10, 0, 20});
  ValueOf(*widen, Key::CylinderRadius)->SetValue(10.5);
  ASSERT_EQ(widen->Run(), 0);
  for (ZavBody* each : {editor->GetResult(), widen->GetResult()}) {
    EXPECT_FALSE(ValueOf(*Edit(each, {0, 0, 45}), Key::ButtonRadius));
    EXPECT_TRUE(ValueOf(*Edit(each, {0, 0, 45}), Key::SphereRadius));
  }
}

TEST_F(FeatureValues, OfRowsOfHolesSpreadThemBothWays) {
  ZavBody* body =
      Recognised(scene.Drilled(scene.Block(100, 60, 10),
                               {{20, 10, 4}, {20, 25, 4}, {20, 40, 4}, {45, 10, 4}, {45, 25, 4}, {45, 40, 4}}),
                 ZavDRepBehavior::Patterns);
  const auto editor = Edit(body, {24, 10, 5});
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (auto* step = each->GetAs<ZavManifoldVector>())
      step->SetValue(step->GetValue().GetX() > 1 ? ZavMathVector(60, 0, 0) : ZavMathVector(0, 20, 0));
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 960 * pi, 0.01);
  for (const double x : {20, 80})
    for (const double y : {10, 30, 50})
      EXPECT_LE(FaceAt(editor->GetResult(), {x + 4, y, 5})->Locate({x + 4, y, 5}), 0) << x << ", " << y;
}

// Nearer to each other than their holes are, so that these could be one heap.
TEST_F(FeatureValues, OfRowsSideBySideLetThemHaveStepsOfTheirOwn) {
  const auto plate = [&](double step) {
    std::vector<Hole> holes;
    for (int i = 0; i < 4; ++i) holes.push_back({15 + i * step, 15, 4});
    for (int i = 0; i < 5; ++i) holes.push_back({15. + i * 22, 35, 4});
    return scene.Drilled(scene.Block(140, 50, 10), holes);
  };
  const auto editor = Edit(Recognised(plate(30), ZavDRepBehavior::Patterns), {19, 15, 5});
  SetSpacing(*editor, 25);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate(25)), 0.01);
  for (const double x : {40, 65, 90}) EXPECT_EQ(editor->GetResult()->Locate({x, 15, 5}), 1);
}

// Two mirrors ask for another way of each hole than the pattern does; they stay a pattern, with other steps.
TEST_F(FeatureValues, KnowHolesThatMirrorsMovedApart) {
  ZavBody* body =
      Recognised(scene.Drilled(scene.Block(100, 60, 10), {{20, 15, 4}, {80, 15, 4}, {20, 45, 4}, {80, 45, 4}}),
                 ZavDRepBehavior::Patterns);
  ZavWumBaseServices mirrors;
  mirrors.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  mirrors.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  const auto move = ZavCreateRiloShapeTransformFaceOpe(
      &scene.factory, &scene.topData, body, {FaceAt(body, {80, 49, 5}), FaceAt(body, {80, 41, 5})}, By(5, -3));
  move->SetWumBaseServices(&mirrors);
  move->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(move->Run(), 0) << move->GetLastErrorText();
  body = move->GetResult();
  for (const double x : {15, 85})
    for (const double y : {18, 42}) EXPECT_LE(FaceAt(body, {x + 4, y, 5})->Locate({x + 4, y, 5}), 0) << x << ", " << y;
  const auto editor = Edit(body, {89, 42, 5});
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters)
    if (auto* step = each->GetAs<ZavManifoldVector>()) {
      EXPECT_NEAR(step->GetValue().Norm(), std::abs(step->GetValue().GetX()) > 1 ? 70 : 24, 1e-6);
    }
  EXPECT_EQ(ValueOf(*editor, Key::CylinderRadius)->SetValue(5), S_OK);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 1000 * pi, 0.01);
}

// The last row may be incomplete.
TEST_F(FeatureValues, OfGridsLetThemGrowRowByRow) {
  const auto plateOf = [&](int count) {
    ZavBody* plate = scene.Block(100, 60, 10);
    for (int i = 0; i < count; ++i) plate = scene.Cut(plate, scene.Cylinder(20 + i / 2 * 25, 15 + i % 2 * 20, 4, 10));
    return plate;
  };
  ZavBody* body = Recognised(plateOf(4), ZavDRepBehavior::Patterns);
  for (const int count : {5, 3, 6, 4}) {
    SCOPED_TRACE(count);
    const auto editor = Edit(body, {24, 15, 5});
    SetCount(*editor, count);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    EXPECT_NEAR(Volume(body), Volume(plateOf(count)), 0.01);
  }
}

// Between slanted grooves, strips of the top are left that are no bevels, and a rounded edge runs over all of them.
TEST_F(FeatureValues, OfGroovesAcrossARoundedBarSpreadThem) {
  const auto barOf = [&](double step) {
    ZavBody* bar = scene.Filleted(scene.Block(10, 60, 8), {{0, 30, 8}, {10, 30, 8}}, 1);
    for (int i = 0; i < 4; ++i) {
      gp_Trsf turn, move;
      turn.SetRotation(gp::OX(), pi / 4), move.SetTranslation({0, 20 + i * step, 8});
      const TopoDS_Shape tool = ZavShapeOf(*scene.Block({-1, -0.5, -0.5}, {11, 0.5, 0.5}));
      bar = scene.Cut(bar, ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(tool, move * turn, true).Shape()));
    }
    return bar;
  };
  const auto editor = Edit(Recognised(barOf(2), ZavDRepBehavior::Patterns), {5, 20.3, 7.6});
  SetSpacing(*editor, 3);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(barOf(3)), 0.01);
  EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(barOf(3)));
}

// Its holes lie on either side of a groove, in faces of their own.
// Whichever of them is asked for its spacing. The holes end in the bosses, on the plate, in it or below.
TEST_F(FeatureValues, OfScrewBossesSpreadThemWithTheirHoles) {
  for (const double floor : {8., 5., 2., -1.})
    for (const double radius : {6., 3.}) {
      SCOPED_TRACE(std::to_string(floor) + " " + std::to_string(radius));
      ZavBody* plate = scene.Block(100, 40, 5);
      for (const double x : {15., 40., 65.}) {
        plate = scene.Joined(plate, scene.Cylinder(x, 20, 6, 12, 4));
        plate = scene.Cut(plate, scene.Cylinder(x, 20, 3, 30, floor));
      }
      ZavBody* body = Recognised(plate, ZavDRepBehavior::Patterns);
      const auto editor = Edit(body, {15 + radius, 20, 12});
      SetSpacing(*editor, 30);
      ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
      EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate), 0.01);
      EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(plate));
      EXPECT_EQ(editor->GetResult()->Locate({75 + 4.5, 20, 12}), -1);
      EXPECT_EQ(editor->GetResult()->Locate({75, 20, 12}), 1);
    }
}

TEST_F(FeatureValues, OfABoreThroughSeveralRibsReachAllAndGoWithThem) {
  const auto ribsOf = [&](double step, double radius, bool hasTwo) {
    ZavBody* wall = scene.Block(5, 100, 100);
    for (int i = 0; i < 3; ++i) wall = scene.Joined(wall, scene.Block({4, 20, 15 + i * step}, {60, 80, 20 + i * step}));
    if (hasTwo) wall = scene.Cut(wall, scene.Cylinder(20, 50, 3, 100));
    return scene.Cut(wall, scene.Cylinder(40, 50, radius, 100));
  };
  for (const bool hasTwo : {false, true}) {
    SCOPED_TRACE(hasTwo);
    ZavBody* body = Recognised(ribsOf(20, 5, hasTwo), ZavDRepBehavior::Patterns);
    const auto bore = Edit(body, {45, 50, 37});
    EXPECT_EQ(ValueOf(*bore, Key::CylinderRadius)->SetValue(8), S_OK);
    ASSERT_EQ(bore->Run(), 0) << bore->GetLastErrorText();
    EXPECT_NEAR(Volume(bore->GetResult()), Volume(ribsOf(20, 8, hasTwo)), 0.01);
    const auto rib = Edit(body, {60, 50, 17});
    SetSpacing(*rib, 30);
    ASSERT_EQ(rib->Run(), 0) << rib->GetLastErrorText();
    EXPECT_NEAR(Volume(rib->GetResult()), Volume(ribsOf(30, 5, hasTwo)), 0.01);
  }
}

// The sides of the plate reach up along ribs, and the floor of a groove passes for a pin.
TEST_F(FeatureValues, OfWhatRunsRightAcrossOrAroundABodySpreadIt) {
  const auto ribsOf = [&](double step) {
    ZavBody* plate = scene.Block(100, 40, 5);
    for (int i = 0; i < 4; ++i)
      plate = scene.Joined(plate, scene.Block({10 + i * step, 0, 4}, {13 + i * step, 40, 20}));
    return plate;
  };
  const auto trayOf = [&](double step) {
    ZavBody* tray = scene.Cut(scene.Block({-4, -4, -4}, {104, 44, 30}), scene.Block({0, 0, 0}, {100, 40, 31}));
    for (int i = 0; i < 4; ++i)
      tray = scene.Joined(tray, scene.Block({10 + i * step, -1, -1}, {13 + i * step, 41, 12}));
    return tray;
  };
  const auto shaftOf = [&](double step) {
    ZavBody* shaft = scene.Cylinder(0, 0, 10, 100);
    for (int i = 0; i < 4; ++i) {
      ZavBody* ring = scene.Cut(scene.Cylinder(0, 0, 15, 3, 10 + i * step), scene.Cylinder(0, 0, 8, 100));
      shaft = scene.Cut(shaft, ring);
    }
    return shaft;
  };
  const struct {
    const char* name;
    std::function<ZavBody*(double)> build;
    ZavMathPoint at;
  } cases[] = {{"ribs", ribsOf, {11.5, 20, 20}},
               {"ribs between the walls of a tray", trayOf, {11.5, 20, 12}},
               {"grooves", shaftOf, {8, 0, 11.5}}};
  for (const auto& [name, build, at] : cases) {
    SCOPED_TRACE(name);
    ExpectSpread(build, at, 20, 25);
  }
}

// The floor of the bore touches all its grooves, and the bars between them are one with it, as the shaft between its
// teeth. Each hole in a hexagonal bar has a flat side of its own.
TEST_F(FeatureValues, OfOneFormAroundAnAxisReachAll) {
  const auto around = [&](ZavBody* body, int count, ZavBody* form, bool isCut) {
    for (int i = 0; i < count; ++i) {
      gp_Trsf turn;
      turn.SetRotation(gp::OZ(), i * 2 * pi / count);
      ZavBody* each = ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*form), turn, true).Shape());
      body = isCut ? scene.Cut(body, each) : scene.Joined(body, each);
    }
    return body;
  };
  const auto boreOf = [&](double reach) {
    ZavBody* block = scene.Cut(scene.Block({-30, -30, 0}, {30, 30, 40}), scene.Cylinder(0, 0, 10, 40, 10));
    return around(block, 6, scene.Block({0, -1.5, 10}, {reach, 1.5, 50}), true);
  };
  const auto wheelOf = [&](double reach) {
    return around(scene.Cylinder(0, 0, 10, 20), 5, scene.Block({5, -1.5, 0}, {reach, 1.5, 20}), false);
  };
  const auto barOf = [&](double radius) {
    ZavBody* bar = around(scene.Cylinder(0, 0, 20, 30), 6, scene.Block({12, -30, -1}, {30, 30, 31}), true);
    const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2({8, 0, 15}, gp::DX()), radius, 10).Solid();
    return around(bar, 3, ZavBodyOf(scene.factory, hole), true);
  };
  const auto tubeOf = [&](double radius) {  // those on opposite sides are one bore, too
    const TopoDS_Shape hole = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 10}, gp::DX()), radius, 60).Solid();
    ZavBody* tube = scene.Cut(scene.Cylinder(0, 0, 50, 20), scene.Cylinder(0, 0, 30, 20));
    return around(tube, 6, ZavBodyOf(scene.factory, hole), true);
  };
  const struct {
    const char* name;
    std::function<ZavBody*(double)> build;
    double before, after;
    ZavMathPoint at;
    Key key;
    double value;
  } cases[] = {{"hole in a tube", tubeOf, 4, 6, {40, 4, 10}, Key::CylinderRadius, 6},
               {"groove in a blind bore", boreOf, 12, 13, {12, 0, 20}, Key::PlaneOffset, -1},
               {"tooth on a shaft", wheelOf, 14, 15, {14, 0, 10}, Key::PlaneOffset, 1},
               {"hole in a hexagonal bar", barOf, 2, 3, {11, 2, 15}, Key::CylinderRadius, 3}};
  for (const auto& [name, build, before, after, at, key, value] : cases) {
    SCOPED_TRACE(name);
    const auto editor = Edit(Recognised(build(before), ZavDRepBehavior::Patterns), at);
    ValueOf(*editor, key)->SetValue(value);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(build(after)), 0.01);
  }
}

// They are one hole with a wavy wall then, and still a pattern.
TEST_F(FeatureValues, OfHolesLetThemOverlap) {
  const auto plateOf = [&](double step) {
    ZavBody* plate = scene.Block(100, 40, 10);
    for (int i = 0; i < 3; ++i) plate = scene.Cut(plate, scene.Cylinder(15 + i * step, 20, 5, 10));
    return plate;
  };
  const auto closer = Edit(Recognised(plateOf(30), ZavDRepBehavior::Patterns), {20, 20, 5});
  SetSpacing(*closer, 8);
  ASSERT_EQ(closer->Run(), 0) << closer->GetLastErrorText();
  EXPECT_EQ(closer->GetLastWarning(), nullptr);
  EXPECT_NEAR(Volume(closer->GetResult()), Volume(plateOf(8)), 0.01);
  const auto apart = Edit(closer->GetResult(), {10, 20, 5});
  SetSpacing(*apart, 25);
  ASSERT_EQ(apart->Run(), 0) << apart->GetLastErrorText();
  EXPECT_NEAR(Volume(apart->GetResult()), Volume(plateOf(25)), 0.01);
}

TEST_F(FeatureValues, OfAPatternTellWhenThereIsNoRoomForAll) {
  for (const int count : {4, 5}) {
    const auto editor = Edit(WithRows(scene.Block(100, 60, 10), {{20, 30, 5}}, 22), {25, 30, 5});
    SetCount(*editor, count);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 4 * 250 * pi, 0.01);
    EXPECT_EQ(editor->GetLastWarning() != nullptr, count > 4);
  }
}

// Any of them, the first one too, whether the others are there or not.
TEST_F(FeatureValues, OfAPatternSwitchInstancesOffAndOn) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  const auto pick = [&](bool isThere) { return ZavMathPoint(isThere ? 55 : 25, 30, 5); };
  const struct {
    std::vector<std::pair<int, int>> modes;
    std::vector<bool> isThere;
  } steps[] = {{{{0, -1}}, {false, true, true}},
               {{{2, -1}}, {false, true, false}},
               {{{0, 1}, {1, -1}}, {true, false, false}},
               {{{1, 1}, {2, 1}}, {true, true, true}}};
  bool isMiddleThere = true;
  for (const auto& [modes, isThere] : steps) {
    SCOPED_TRACE(testing::PrintToString(isThere));
    const auto editor = Edit(plate, pick(isMiddleThere));
    ZavListPtrZavManifoldParameter parameters;
    editor->GetManifoldParameters(parameters);
    for (ZavManifoldParameter* each : parameters)
      if (auto* instance = each->GetAs<ZavManifoldPatternActivationInstanceValue>())
        for (const auto& [number, mode] : modes)
          if (instance->GetValue().GetInstance() == number) instance->SetValue({short(number), mode});
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    plate = editor->GetResult();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(plate->Locate({20. + 30 * i, 30, 5}) > 0, isThere[size_t(i)]) << i;
    isMiddleThere = isThere[1];
  }
}

// Those that go need not get the size of those that stay.
TEST_F(FeatureValues, OfAPatternMayChangeTogetherWithItsCount) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  for (const int count : {2, 4}) {
    const auto editor = Edit(plate, {25, 30, 5});
    SetCount(*editor, count), SetSpacing(*editor, 20);
    ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), 60000 - count * 360 * pi, 0.01);
  }
}

// Nor one that a shorter number would take for 3.
TEST_F(FeatureValues, OfAPatternRefuseCountsBeyondAny) {
  const auto editor = Edit(Recognised(Row(scene), ZavDRepBehavior::Patterns), {25, 30, 5});
  ZavManifoldIntValue* count = Value<ZavManifoldIntValue>(*editor, Key::PatternCount);
  EXPECT_TRUE(count->SetValue(65539) != S_OK || editor->Run() != 0);
}

TEST_F(FeatureValues, OfAPatternKeepInstancesApart) {
  const auto editor = Edit(Recognised(Row(scene), ZavDRepBehavior::Patterns), {25, 30, 5});
  Value<ZavManifoldVector>(*editor, Key::PatternVector)->SetValue({0, 0, 0});
  EXPECT_NE(editor->Run(), 0);
  EXPECT_EQ(editor->GetResult(), nullptr);
}

// They end on the plate, so that their floors look like a part of it.
TEST_F(FeatureValues, OfOneTubeDeepenAllOfThem) {
  ZavBody* plate = scene.Block(100, 40, 5);
  for (const double x : {15., 40., 65.})
    plate = scene.Cut(scene.Joined(plate, scene.Cylinder(x, 20, 6, 12, 4)), scene.Cylinder(x, 20, 3, 30, 5));
  const auto editor = Edit(Recognised(plate, ZavDRepBehavior::Patterns), {40, 20, 5});
  ValueOf(*editor, Key::PlaneOffset)->SetValue(-2);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate) - 54 * pi, 0.01);
}

TEST_F(FeatureValues, NeverLetASolidFallApart) {
  ZavBody* ends = scene.Joined(scene.Block(20, 20, 20), scene.Block({40, 0, 0}, {60, 20, 20}));
  ZavBody* body = Recognised(scene.Joined(ends, scene.Block({10, 0, 0}, {50, 20, 4})));
  const auto editor = Edit(body, {30, 10, 4});
  EXPECT_EQ(ValueOf(*editor, Key::PlaneOffset)->SetValue(-5), S_OK);
  EXPECT_NE(editor->Run(), 0);
  EXPECT_EQ(editor->GetResult(), nullptr);
}

TEST_F(FeatureValues, OfARoundedCornerTakeTheRimAroundItAlong) {
  const auto cornerOf = [&](double radius) {
    return scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}}, radius), {{50, 0, 40}}, 1);
  };
  const auto editor = Edit(Recognised(cornerOf(5)), {1.464, 1.464, 20});
  EXPECT_EQ(ValueOf(*editor, Key::FilletRadius)->SetValue(8), S_OK);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(cornerOf(8)), 0.01);
  EXPECT_EQ(FaceCount(editor->GetResult()), FaceCount(cornerOf(8)));
}

// A rib, a groove or a bore runs along the row, narrower than its holes, and is parted by them.
TEST_F(FeatureValues, OfHolesAcrossWhatRunsAlongThemSpreadThem) {
  ZavBody* plate = scene.Block(160, 60, 12);
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 30, 5}, gp::DX()), 2, 162).Solid();
  const struct {
    const char* name;
    ZavBody* ground;
  } cases[] = {{"rib", scene.Joined(plate, scene.Block({0, 28, 12}, {160, 32, 18}))},
               {"groove", scene.Cut(plate, scene.Block({-1, 28, 6}, {161, 32, 13}))},
               {"bore", scene.Cut(plate, ZavBodyOf(scene.factory, bore))}};
  for (const auto& [name, ground] : cases) {
    SCOPED_TRACE(name);
    const auto drilled = [&, ground = ground](double step) {
      ZavBody* body = ground;
      for (int i = 0; i < 5; ++i) body = scene.Cut(body, scene.Cylinder(20 + i * step, 30, 4, 40, -10));
      return body;
    };
    ExpectSpread(drilled, {20, 34, 2}, 25, 28);
  }
}

// A parting line runs through the plate and its ribs.
TEST_F(FeatureValues, OfRibsThatAPlaneHasCutSpreadThem) {
  const auto ribsOf = [&](double step) {
    ZavBody* plate = scene.Block(160, 60, 4);
    for (int i = 0; i < 4; ++i)
      plate = scene.Joined(plate, scene.Block({20 + i * step, 0, 3}, {26 + i * step, 60, 12}));
    return plate;
  };
  const TopoDS_Shape ribs = ZavShapeOf(*ribsOf(25));
  for (const ZavMathPoint& from : {ZavMathPoint(-9, -9, 6), ZavMathPoint(-9, 30, -9), ZavMathPoint(45, -9, -9)}) {
    SCOPED_TRACE(testing::Message() << from.GetX() << ", " << from.GetY() << ", " << from.GetZ());
    const TopoDS_Shape half = ZavShapeOf(*scene.Block(from, {200, 99, 99}));
    BRepAlgoAPI_Fuse parted(BRepAlgoAPI_Cut(ribs, half).Shape(), BRepAlgoAPI_Common(ribs, half).Shape());
    ZavBody* body = ZavBodyOf(scene.factory, parted.Shape());
    ASSERT_GT(FaceCount(body), FaceCount(ribsOf(25)));
    const auto editor = Edit(Recognised(body, ZavDRepBehavior::Patterns), {23, 20, 12});
    SetSpacing(*editor, 30);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    EXPECT_NEAR(Volume(editor->GetResult()), Volume(ribsOf(30)), 0.01);
    EXPECT_TRUE(IsValid(editor->GetResult()));
  }
}

// The holes lie in the lugs, whose ends are those of the plate, go through both walls of a tube, or have a groove for a
// circlip.
TEST_F(FeatureValues, OfPatternsTakeAllThatBelongsToAHoleAlong) {
  const auto lugsOf = [&](double step) {
    ZavBody* plate = scene.Block(160, 60, 12);
    for (int i = 0; i < 4; ++i) {
      const double x = 20 + i * step;
      plate = scene.Joined(scene.Joined(plate, scene.Block({x - 6, -10, 0}, {x + 6, 1, 12})),
                           scene.Cylinder(x, -10, 6, 12));
      plate = scene.Cut(plate, scene.Cylinder(x, -10, 3, 12));
    }
    return plate;
  };
  const auto tubeOf = [&](double step) {
    const auto rod = [&](double radius) {
      return ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2(gp::Origin(), gp::DX()), radius, 160).Solid());
    };
    ZavBody* tube = scene.Cut(rod(30), rod(25));
    for (int i = 0; i < 4; ++i) tube = scene.Cut(tube, scene.Cylinder(20 + i * step, 0, 4, 80, -40));
    return tube;
  };
  const auto grooved = [&](double step) {
    ZavBody* plate = scene.Block(160, 60, 12);
    for (int i = 0; i < 4; ++i)
      plate = scene.Cut(scene.Cut(plate, scene.Cylinder(20 + i * step, 30, 4, 12)),
                        scene.Cylinder(20 + i * step, 30, 5, 2, 5));
    return plate;
  };
  const struct {
    const char* name;
    std::function<ZavBody*(double)> build;
    ZavMathPoint at;
  } cases[] = {{"lug", lugsOf, {20, -16, 6}},
               {"hole in a lug", lugsOf, {20, -7, 6}},
               {"tube", tubeOf, {20, 4, 28}},
               {"groove", grooved, {20, 34, 2}}};
  for (const auto& [name, build, at] : cases) {
    SCOPED_TRACE(name);
    ExpectSpread(build, at, 30, 35);
  }
}

// The third one would stand inside the higher part of the plate.
TEST_F(FeatureValues, OfBossesTellWhichOnesTheGroundSwallows) {
  ZavBody* plate = scene.Joined(scene.Block(160, 60, 12), scene.Block({80, 0, 12}, {160, 60, 30}));
  ZavBody* body = plate;
  for (const double x : {15, 40, 65}) body = scene.Joined(body, scene.Cylinder(x, 30, 5, 9, 11));
  const auto editor = Edit(Recognised(body, ZavDRepBehavior::Patterns), {15, 35, 16});
  SetSpacing(*editor, 40);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_TRUE(editor->GetLastWarning());
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(plate) + 400 * pi, 0.01);
}

TEST_F(FeatureValues, OfAPatternReachOtherFaces) {
  ZavBody* plate = scene.Cut(scene.Block(100, 60, 10), scene.Block({40, -1, 6}, {60, 61, 11}));
  ZavBody* body = Recognised(scene.Drilled(plate, {{20, 30, 5}, {80, 30, 5}}), ZavDRepBehavior::Patterns);
  const auto editor = Edit(body, {25, 30, 5});
  SetSpacing(*editor, 55);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_EQ(editor->GetLastWarning(), nullptr);
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 4800 - 500 * pi, 0.01);
}

TEST_F(FeatureValues, AlongAFilletReachItsMirrorImage) {
  ZavBody* body = Recognised(scene.Filleted(Block(scene), {{50, 0, 40}, {50, 60, 40}}, 5));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  for (const auto& [x, radius] : {std::pair{100, 8}, {25, 3}}) {
    SCOPED_TRACE(x);
    auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->SetDRepBehavior(&scene.behavior);
    editor->SetWumBaseServices(&services);
    ASSERT_EQ(editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, {50, 1.4, 38.6}))}),
              S_OK);
    ZavManifoldHValue* there = RadiusAt(*editor, x);
    ASSERT_TRUE(there);
    there->SetValue(radius);
    there->SetActive(true);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    body = editor->GetResult();
    for (const double y : {1.4, 58.6}) {
      const auto next = Edit(body, {50, y, 38.6});
      ASSERT_TRUE(RadiusAt(*next, x));
      EXPECT_NEAR(RadiusAt(*next, x)->GetValue(), radius, 1e-3) << y;
    }
  }
}

// The place of a radius may be given as a share of the way or as a length; the other one follows, here and in the
// mirror.
TEST_F(FeatureValues, OfAPlaceAlongAFilletAgree) {
  constexpr double Rough = 0.2;  // its border bends where it varies, and is a little longer than the edge was
  ZavBody* body = Recognised(scene.Filleted(Block(scene), {{50, 0, 40}, {50, 60, 40}}, 5));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  const auto edit = [&] {
    auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, body);
    editor->SetDRepBehavior(&scene.behavior);
    editor->SetWumBaseServices(&services);
    editor->RetrieveManifoldUpdaters({body->GetLiveBody()->GetCellManifold(FaceAt(body, {50, 1.4, 38.6}))});
    return editor;
  };
  const auto vary = edit();
  RadiusAt(*vary, 50)->SetValue(3);
  RadiusAt(*vary, 50)->SetActive(true);
  ASSERT_EQ(vary->Run(), 0);
  body = vary->GetResult();

  const auto editor = edit();
  ValueOf(*editor, Key::FilletLocalDistance)->SetValue(40);
  editor->UpdateParameters();
  EXPECT_NEAR(ValueOf(*editor, Key::FilletLocalRatio)->GetValue(), 0.4, Rough / 100);
  ValueOf(*editor, Key::FilletLocalRatio)->SetValue(0.3);
  editor->UpdateParameters();
  EXPECT_NEAR(ValueOf(*editor, Key::FilletLocalDistance)->GetValue(), 30, Rough);
  ValueOf(*editor, Key::FilletLocalDistance)->SetValue(20);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const double block = Volume(Block(scene)), one = Volume(Varying({{0, 5}, {20, 3}, {100, 5}}));
  EXPECT_NEAR(Volume(editor->GetResult()), block - 2 * (block - one), Rough);
}

// Each edit of a series changes another one of those that exclude each other, and the last one counts.
TEST_F(FeatureValues, ThatExcludeEachOtherFollowTheLastOne) {
  const auto cap = Edit(Recognised(Capped(scene)), {0, 0, 45});
  for (const auto& [key, value, volume] :
       {std::tuple(Key::ButtonHeight, 5.5, 13517.422), std::tuple(Key::ButtonRadius, 14.5, 13228.2),
        std::tuple(Key::ButtonHeight, 4.0, 13228.2)}) {
    ValueOf(*cap, key)->SetValue(value);
    ASSERT_EQ(cap->Run(), 0);
    EXPECT_NEAR(Volume(cap->GetResult()), volume, 0.01);
  }
  const auto fillet = Edit(Recognised(Rounded(scene)), {50, 1.4, 38.6});
  ZavManifoldValue* single = ValueOf(*fillet, Key::FilletRadius);
  for (const bool switchesOn : {true, false}) {
    RadiusAt(*fillet, 0)->SetActive(true);
    RadiusAt(*fillet, 0)->SetValue(3);
    ASSERT_EQ(fillet->Run(), 0);
    EXPECT_GT(Volume(fillet->GetResult()), 239463.495);
    switchesOn ? single->SetActive(true) : RadiusAt(*fillet, 0)->SetActive(false);
    single->SetValue(8);
    ASSERT_EQ(fillet->Run(), 0);
    EXPECT_NEAR(Volume(fillet->GetResult()), 238626.548, 0.01);
    single->SetValue(5);
  }
}

// The circle below the cap goes up the ball as the pin gets thinner; the new height counts from there.
TEST_F(FeatureValues, OfAPinAndItsCapReachTheNextPin) {
  constexpr double pi = std::numbers::pi;
  ZavBody* pins = scene.Block(60, 30, 10);
  for (const double x : {15, 45}) {
    const gp_Ax2 centre({x, 15, 14}, gp::DZ());
    ZavBody* cap = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(centre, 10, std::asin(0.6), pi / 2).Shape());
    pins = scene.Joined(scene.Joined(pins, scene.Cylinder(x, 15, 8, 15, 5)), cap);
  }
  pins = Recognised(pins, ZavDRepBehavior::Patterns);
  const auto editor = Edit(pins, {15, 15, 24});
  editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(pins, {15, 15, 24}), FaceAt(pins, {23, 15, 15})});
  ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
  ValueOf(*editor, Key::ButtonHeight)->SetValue(3);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 18000 + 2 * pi * (36 * 12 + 58.5), 0.01);
}

// Both rows are counted from the left: the mirror image of the first hole is the last one of the other row.
TEST_F(FeatureValues, OfAPatternReachAnImageThatCountsBackwards) {
  ZavBody* plate = WithRows(scene.Block(300, 60, 10), {{20, 30, 5}, {220, 30, 5}}, 30);
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({150, 0, 0}, {1, 0, 0}));
  auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&scene.behavior);
  editor->SetWumBaseServices(&services);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {25, 30, 5}))}),
            S_OK);
  ZavListPtrZavManifoldParameter parameters;
  editor->GetManifoldParameters(parameters);
  for (ZavManifoldParameter* each : parameters) {
    if (auto* step = each->GetAs<ZavManifoldVector>()) step->SetValue({25, 0, 0});
    if (each->GetKey() == Key::PatternCount) each->GetAs<ZavManifoldIntValue>()->SetValue(4);
  }
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const ZavBody* result = editor->GetResult();
  EXPECT_NEAR(Volume(result), 180000 - 2000 * pi, 0.01);
  for (const double x : {20, 45, 70, 95, 205, 230, 255, 280})
    EXPECT_LE(FaceAt(result, {x, 35, 5})->Locate({x, 35, 5}), 0) << x;
}

// Both rings are counted from their right: the mirror image of the first hole lies within the other one.
// The middle stays where it is, with or without an instance there.
TEST_F(FeatureValues, OfAPatternAcrossAMirrorKeepItSymmetrical) {
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({70, 0, 0}, {1, 0, 0}));
  const auto row = [&](int count, double step, double y) {
    std::vector<Hole> holes;
    for (int i = 0; i < count; ++i) holes.push_back({70 + (i - (count - 1) / 2.0) * step, y, 4});
    return holes;
  };
  const struct {
    int count, newCount;
    double newStep;
  } cases[] = {{4, 4, 20}, {4, 5, 25}, {3, 2, 25}, {3, 3, 32}};
  for (const auto& [count, newCount, newStep] : cases) {
    SCOPED_TRACE(testing::Message() << count << " to " << newCount << ", " << newStep << " apart");
    ZavBody* plate = Recognised(scene.Drilled(scene.Block(140, 60, 10), row(count, 25, 30)), ZavDRepBehavior::Patterns);
    const Hole first = row(count, 25, 30)[0];
    const auto editor = Edit(plate, {first.x + 4, 30, 5});
    editor->SetWumBaseServices(&services);
    newCount == count ? SetSpacing(*editor, newStep) : SetCount(*editor, newCount);
    ASSERT_EQ(editor->Run(), 0);
    EXPECT_NEAR(Volume(editor->GetResult()), 84000 - newCount * 160 * pi, 0.01);
    for (const Hole& hole : row(newCount, newStep, 30))
      EXPECT_EQ(FaceAt(editor->GetResult(), {hole.x, 34, 5})->Locate({hole.x, 34, 5}) <= 0, true) << hole.x;
  }
}

TEST_F(FeatureValues, OfARingReachAnImageThatBeginsElsewhere) {
  ZavBody* plate = scene.Drilled(scene.Block(260, 100, 10), {{90, 50, 5}, {230, 50, 5}});
  for (const double x : {60, 200})
    plate = Repeated(plate, {x + 30, 50, 5}, ZavMathTransformation(ZavMathLine({x, 50, 0}, {0, 0, 1}), pi / 2), 3);
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({130, 0, 0}, {1, 0, 0}));
  auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, plate);
  editor->SetDRepBehavior(&scene.behavior);
  editor->SetWumBaseServices(&services);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters({plate->GetLiveBody()->GetCellManifold(FaceAt(plate, {95, 50, 5}))}),
            S_OK);
  SetCount(*editor, 3);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  const ZavBody* result = editor->GetResult();
  EXPECT_NEAR(Volume(result), 260000 - 1500 * pi, 0.01);
  const double x = 15, y = 15 * std::sqrt(3);
  for (const auto& [dx, dy] : {std::pair{30.0, 0.0}, {-x, y}, {-x, -y}})
    for (const ZavMathPoint& wall : {ZavMathPoint(60 + dx, 55 + dy, 5), ZavMathPoint(200 - dx, 55 + dy, 5)})
      EXPECT_LE(FaceAt(result, wall)->Locate(wall), 0) << wall.GetX() << ", " << wall.GetY();
}

// Posts with round rims: fewer, and thicker.
TEST_F(FeatureValues, OfAPatternAndItsInstancesChangeTogether) {
  const auto posts = [&](const std::vector<double>& places, double radius) {
    ZavBody* body = scene.Block(160, 60, 10);
    std::vector<EdgeAt> rims;
    for (const double x : places) {
      body = scene.Joined(body, scene.Cylinder(x, 30, radius, 10, 10));
      rims.push_back({x, 30 + radius, 20});
    }
    return scene.Filleted(body, rims, 1);
  };
  const auto editor = Edit(Recognised(posts({30, 80, 130}, 10), ZavDRepBehavior::Patterns), {30, 40, 15});
  SetCount(*editor, 2);
  ValueOf(*editor, Key::CylinderRadius)->SetValue(12);
  ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
  EXPECT_NEAR(Volume(editor->GetResult()), Volume(posts({30, 80}, 12)), 0.01);
}

TEST_F(FeatureValues, BringInstancesBackThatHadNoPlace) {
  ZavBody* plate = Recognised(Row(scene), ZavDRepBehavior::Patterns);
  for (const auto& [spacing, holes] : {std::pair{39, 2}, {25, 3}}) {
    const auto editor = Edit(plate, {25, 30, 5});
    Value<ZavManifoldVector>(*editor, Key::PatternVector)->SetValue({static_cast<double>(spacing), 0, 0});
    ASSERT_EQ(editor->Run(), 0);
    plate = editor->GetResult();
    EXPECT_NEAR(Volume(plate), 60000 - 250 * pi * holes, 0.01);
  }
}

TEST(PlaneOfSymmetry, StandsBetweenWhatIsPicked) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{25, 20, 5}, {75, 20, 5}});
  const ZavRiloMirrorUtilities utilities({block});
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, block, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  ZavLiveBody& live = *recogniser->GetResult()->GetLiveBody();
  const auto face = [&](double x, double y, double z) { return FaceAt(block, {x, y, z}); };
  const struct {
    const char* name;
    ZavListPtrZavCell picked;
    ZavMathPoint origin;
    ZavMathVector normal;
  } cases[] = {{"opposite sides", {face(0, 30, 20), face(100, 30, 20)}, {50, 30, 20}, {1, 0, 0}},
               {"sides of a corner", {face(0, 30, 20), face(50, 0, 20)}, {15, 15, 20}, {1, -1, 0}},
               {"top and a corner below", {face(50, 50, 40), VertexNear(block, {0, 0, 0})}, {0, 0, 20}, {0, 0, 1}},
               {"holes", {face(30, 20, 20), face(80, 20, 20)}, {50, 20, 20}, {1, 0, 0}},
               {"an edge", {EdgeNear(block, {50, 0, 0})}, {}, {}}};
  for (const auto& [name, picked, origin, normal] : cases) {
    SCOPED_TRACE(name);
    ZavMathPlane plane({1, 2, 3}, {0, 1, 0});
    const HRESULT found = utilities.ComputePlaneOfSymmetry(picked, plane);
    EXPECT_EQ(found, normal.Norm() > 0 ? S_OK : E_FAIL);
    EXPECT_EQ(utilities.CheckPlaneOfSymmetryInput(picked), found);
    ZavListPtrZavCellManifold manifolds;
    ZavMathPlane same;
    for (ZavCell* cell : picked) manifolds.AppendIfAbsent(live.RequireCellManifold(cell));
    EXPECT_EQ(utilities.ComputePlaneOfSymmetry(manifolds, same), found);
    if (found != S_OK) {
      EXPECT_EQ(plane.GetOrigin(), ZavMathPoint(1, 2, 3));
      continue;
    }
    EXPECT_NEAR(plane.DistanceTo(origin), 0, 1e-6);
    EXPECT_NEAR(normal.Cross(plane.GetNormal()).Norm(), 0, 1e-6);
    EXPECT_TRUE(ZavRiloShapeMathUtilities::AreSamePlane(plane, same));
  }
}

TEST(PlaneOfSymmetry, StandsBetweenFacesThatLeanOrHaveNoSide) {
  Scene scene;
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1(gp::Origin(), gp_Dir(1, 1, 0)), 0.6);
  const TopoDS_Shape triangle = BRepBuilderAPI_MakePolygon({0, 0, 0}, {40, 0, 0}, {0, 30, 0}, true).Wire();
  const gp_Vec thick(0, 0, 10);
  ZavBody* plate = ZavBodyOf(
      scene.factory,
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(TopoDS::Wire(triangle)).Face(), thick).Shape().Moved(lean));
  const auto leaning = [&](double z) {
    const gp_Pnt at = gp_Pnt(10, 10, z).Transformed(lean);
    return FaceAt(plate, {at.X(), at.Y(), at.Z()});
  };
  ZavMathPlane plane, side;
  ASSERT_EQ(ZavRiloMirrorUtilities({plate}).ComputePlaneOfSymmetry({leaning(0), leaning(10)}, plane), S_OK);
  for (const double z : {0, 10}) {
    ASSERT_TRUE(leaning(z)->GetSurface()->GetPlane(side));
    EXPECT_NEAR(side.DistanceTo(plane.GetOrigin()), 5, 1e-6);
  }
  // The middle of the side is as high as the floor: either half of it does.
  ZavBody* drilled = scene.Cut(scene.Block(100, 60, 40), scene.Cylinder(50, 30, 5, 20, 20));
  const ZavListPtrZavCell picked{FaceAt(drilled, {0, 30, 20}), FaceAt(drilled, {50, 30, 20})};
  ASSERT_EQ(ZavRiloMirrorUtilities({drilled}).ComputePlaneOfSymmetry(picked, plane), S_OK);
  EXPECT_NEAR(std::abs(plane.GetNormal().GetX()), std::abs(plane.GetNormal().GetZ()), 1e-9);
  EXPECT_NEAR(plane.DistanceTo({0, 30, 20}), 0, 1e-6);
}

TEST(PlaneOfSymmetry, MapsFacesWhoseBordersAreDividedElsewhere) {
  Scene scene;
  ZavBody* plate = scene.Block(100, 60, 40);
  for (const auto& [x, y] : {std::pair(25, 30), {29, 34}, {75, 30}, {71, 34}})
    plate = scene.Cut(plate, scene.Cylinder(x, y, 6, 60, -5));
  const ZavRiloMirrorUtilities utilities({plate});
  for (const double z : {0, 40}) {
    ZavFace* face = FaceAt(plate, {50, 10, z});
    EXPECT_EQ(utilities.GetSymmetricFace(face, {{50, 30, 20}, {1, 0, 0}}), face);
    EXPECT_EQ(utilities.GetSymmetricCell(face, {{50, 30, 20}, {1, 0, 0}}), face);
    EXPECT_EQ(utilities.GetSymmetricFace(face, {{50, 30, 20}, {0, 1, 0}}), nullptr);
  }
}

// The halves of the two holes do not lie mirrored.
TEST(PlaneOfSymmetry, MapsHolesBesideADiagonal) {
  Scene scene;
  ZavBody* plate = scene.Block(80, 80, 20);
  for (const auto& [x, y] : {std::pair(60, 20), {20, 60}}) plate = scene.Cut(plate, scene.Cylinder(x, y, 8, 60, -5));
  const ZavRiloMirrorUtilities utilities({plate});
  const ZavFace* image = utilities.GetSymmetricFace(FaceAt(plate, {60 + 4.8, 20 + 6.4, 10}), {{40, 40, 0}, {1, -1, 0}});
  ASSERT_TRUE(image);
  EXPECT_NE(image->Locate({20 + 6.4, 60 + 4.8, 10}), 1) << "it lies elsewhere";
}

TEST(PlaneOfSymmetry, IsSoughtInWhatIsOpenNow) {
  Scene scene;
  ZavBody *one = scene.Block(10, 10, 10), *other = scene.Block(20, 10, 10), *main = scene.Block(30, 10, 10);
  const auto sides = ZavCreateRiloMirrorUtilities();
  sides->SetBodiesInSession({one});
  sides->SetBodiesInSession({other});
  EXPECT_EQ(sides->GetBody(FaceAt(one, {0, 5, 5})), nullptr);
  EXPECT_EQ(sides->GetBody(FaceAt(other, {0, 5, 5})), other);
  const auto around = ZavCreateRiloMirrorUtilities(main, {one});
  around->SetBodiesInSession({other});
  EXPECT_EQ(around->GetBody(FaceAt(main, {0, 5, 5})), main);
  EXPECT_EQ(around->GetBody(FaceAt(one, {0, 5, 5})), nullptr);
}

TEST(PlaneOfSymmetry, ShowsWhatItCovers) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{25, 20, 5}});
  const auto sides = ZavCreateRiloMirrorUtilities(block);
  ZavListPtrZavCell covered, without;
  sides->GetSymmetricCells(ZavMathPlane({50, 0, 0}, {1, 0, 0}), covered, &without);
  EXPECT_TRUE(covered.Contains(FaceAt(block, {0, 30, 20})));
  EXPECT_FALSE(covered.Contains(FaceAt(block, {50, 50, 40}))) << "its hole has no image";
  EXPECT_TRUE(covered.Contains(EdgeNear(block, {50, 60, 40})));
  EXPECT_TRUE(without.Contains(EdgeNear(block, {25, 25, 40})));

  const ZavMathPlane middle({50, 0, 0}, {1, 0, 0});
  ZavListPtrZavFace faces;
  ZavListPtrZavVertex corners;
  sides->GetAllSymmetricFaces(middle, faces);
  sides->GetAllSymmetricVertices(middle, corners);
  EXPECT_EQ(faces.Size(), 6) << "the ends, and twice the sides that it cuts; not the top, the bottom and the hole";
  EXPECT_EQ(corners.Size(), 8);
  ZavListPtrZavCell images;
  sides->GetSymmetricCellList({FaceAt(block, {0, 30, 20}), FaceAt(block, {30, 20, 20})}, middle, images);
  EXPECT_TRUE(images == ZavListPtrZavCell({FaceAt(block, {100, 30, 20}), nullptr}));
}

TEST(PlaneOfSymmetry, OfWholeBodiesAreSquareToEachOther) {
  Scene scene;
  ZavBody *block = scene.Block(100, 60, 40), *cube = scene.Block(10, 10, 10);
  const struct {
    const char* name;
    ZavBody* body;
    ZavListPtrZavFace faces;
    std::vector<ZavMathPlane> planes;
  } cases[] = {{"block", block, {}, {{{50, 30, 20}, {1, 0, 0}}, {{50, 30, 20}, {0, 1, 0}}, {{50, 30, 20}, {0, 0, 1}}}},
               {"cube", cube, {}, {{{5, 5, 5}, {1, 0, 0}}, {{5, 5, 5}, {0, 1, 0}}, {{5, 5, 5}, {0, 0, 1}}}},
               {"lopsided",
                scene.Filleted(scene.Drilled(block, {{20, 20, 5}}), {{100, 0, 20}}, 3),
                {},
                {{{50, 30, 20}, {0, 0, 1}}}},
               {"one side", block, {FaceAt(block, {0, 30, 20})}, {{{0, 30, 20}, {0, 1, 0}}, {{0, 30, 20}, {0, 0, 1}}}}};
  for (const auto& [name, body, faces, planes] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeAutoMirrorOpe(&scene.factory, &scene.topData, body, faces);
    ASSERT_EQ(op->Run(), 0);
    const auto found = op->GetPlaneOfSymmetryList();
    for (const ZavMathPlane& plane : planes)
      EXPECT_EQ(
          std::count_if(found.begin(), found.end(),
                        [&](const ZavMathPlane& each) { return ZavRiloShapeMathUtilities::AreSamePlane(each, plane); }),
          1);
    EXPECT_LE(found.size(), 3u);
    ZavMathPlane only;
    EXPECT_EQ(op->GetPlaneOfSymmetry(only), planes.size() == 1);
    EXPECT_EQ(ZavRiloMirrorUtilities({body}).ComputePlaneOfSymmetryList(faces).size(), found.size());
    if (!faces.IsEmpty()) continue;
    EXPECT_EQ(ZavCreateRiloMirrorUtilitiesAdvBridge(*body)->ComputePlaneOfSymmetryList().size(), found.size());
  }
}

// As older configurations look for it: of two planes the one that more pairs of faces agree on.
TEST(PlaneOfSymmetry, OfAWholeBodyCanBeVotedFor) {
  const ZavScopedSwitch voting = ZavScopedSwitch::Level(65, 2);
  Scene scene;
  ZavBody* body = scene.Filleted(scene.Drilled(scene.Block(100, 60, 40), {{50, 20, 5}}), {{50, 0, 0}}, 3);
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  for (ZavBody* each : {body, recogniser->GetResult()}) {
    const auto op = ZavCreateRiloShapeAutoMirrorOpe(&scene.factory, &scene.topData, each);
    ASSERT_EQ(op->Run(), 0);
    ZavMathPlane plane, picked;
    ASSERT_TRUE(op->GetPlaneOfSymmetry(plane));
    EXPECT_TRUE(ZavRiloShapeMathUtilities::AreSamePlane(plane, ZavMathPlane({50, 0, 0}, {1, 0, 0})));
    EXPECT_EQ(ZavRiloMirrorUtilities({each}).ComputePlaneOfSymmetry({FaceAt(each, {50, 50, 40})}, picked), S_OK);
    EXPECT_TRUE(ZavRiloShapeMathUtilities::AreSamePlane(plane, picked));
  }
}

TEST(Selection, TellsWhatCanBeDoneWithIt) {
  Scene scene;
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, round, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  round = recogniser->GetResult();
  ZavListPtrZavFace all;
  round->GetAllFaces(all);
  const struct {
    const char* name;
    ZavListPtrZavCell picked;
    HRESULT move, draft, fillet, chamfer;
  } cases[] = {{"edge", {EdgeNear(round, {50, 60, 40})}, S_OK, S_FALSE, S_OK, S_OK},
               {"edge of a fillet", {EdgeNear(round, {50, 5, 40})}, S_FALSE, S_FALSE, S_FALSE, S_FALSE},
               {"all faces", all, S_OK, S_OK, S_FALSE, S_FALSE},
               {"side", {FaceAt(round, {100, 30, 20})}, S_OK, S_OK, S_FALSE, S_FALSE},
               {"fillet", {FaceAt(round, {50, 1.46, 38.54})}, S_FALSE, S_OK, S_FALSE, S_FALSE},
               {"corner", {VertexNear(round, {100, 60, 40})}, S_OK, S_FALSE, S_FALSE, S_FALSE}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const auto analyzer = ZavCreateRiloSelectionAnalyzer(&scene.factory, &scene.topData);
    EXPECT_EQ(analyzer->IsMoveWorkable(), E_FAIL);
    ASSERT_EQ(analyzer->Append(round, each.picked), S_OK);
    ASSERT_EQ(analyzer->Run(), 0);
    HRESULT move, draft, fillet, chamfer;
    analyzer->GetWorkableServices(&move, &draft, &fillet, &chamfer);
    EXPECT_EQ((std::array{move, draft, fillet, chamfer}),
              (std::array{each.move, each.draft, each.fillet, each.chamfer}));
  }
}

// --- Patterns ---------------------------------------------------------------------------------------------------

namespace {

struct PatternCase {
  const char* name;
  ZavBody* (*build)(Scene&);
  ZavMathPoint at;
  void (*change)(const ZavManifoldEditor&);
  double volume;
  int faces;
  std::vector<ZavMathPoint> walls;
};
void PrintTo(const PatternCase& each, std::ostream* out) {
  *out << each.name;
}

class PatternValues : public FeatureValues, public testing::WithParamInterface<PatternCase> {};

ZavBody* Grid(Scene& scene) {
  std::vector<Hole> holes;
  for (const double y : {25, 55})
    for (const double x : {25, 60, 95}) holes.push_back({x, y, 5});
  return scene.Drilled(scene.Block(120, 80, 10), holes);
}
ZavBody* Flange(Scene& scene) {
  return scene.Drilled(scene.Cylinder(0, 0, 40, 10), {{25, 0, 4}, {0, 25, 4}, {-25, 0, 4}, {0, -25, 4}});
}

}  // namespace

TEST_P(PatternValues, ChangeAllInstances) {
  const PatternCase& each = GetParam();
  ZavBody* body = Recognised(each.build(scene), ZavDRepBehavior::Patterns);
  const auto editor = Edit(body, each.at);
  each.change(*editor);
  ASSERT_EQ(editor->Run(), 0);
  ZavBody* result = editor->GetResult();
  EXPECT_TRUE(IsValid(result));
  EXPECT_NEAR(Volume(result), each.volume, 0.01);
  EXPECT_EQ(FaceCount(result), each.faces);
  for (const ZavMathPoint& wall : each.walls) EXPECT_LE(FaceAt(result, wall)->Locate(wall), 0) << wall.GetX();
  const auto patterns = ZavDRepNavigator(result->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(ZavRiloPatternChecker(*result->GetLiveBody()).Run(), ZavRiloPatternChecker::Valid);
  for (const ZavMathPoint& wall : each.walls) {
    EXPECT_GE(patterns[0]->GetInstanceOf(FaceAt(result, wall)), 0);
    EXPECT_EQ(ValueOf(*Edit(result, wall), Key::CylinderRadius)->GetValue(),
              ValueOf(*Edit(result, each.walls[0]), Key::CylinderRadius)->GetValue());
  }
}

TEST_F(FeatureValues, ACopyThatFoundNoPlaceComesWhenTheOthersMoveCloser) {
  ZavBody* row = Repeated(scene.Drilled(scene.Block(100, 60, 10), {{20, 30, 5}}), {20, 30, 5}, By(45, 0), 2);
  ASSERT_NEAR(Volume(row), 60000 - 500 * pi, 0.01) << "the third one would lie beyond the plate";
  const auto editor = Edit(row, {25, 30, 5});
  SetSpacing(*editor, 25);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 750 * pi, 0.01);
}

INSTANTIATE_TEST_SUITE_P(
    Of, PatternValues,
    testing::Values(PatternCase{"spacing",
                                Row,
                                {55, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetSpacing(editor, 25); },
                                57643.806,
                                12,
                                {{20, 35, 5}, {45, 35, 5}, {70, 35, 5}}},
                    PatternCase{"spacing and count",
                                Row,
                                {55, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetSpacing(editor, 20), SetCount(editor, 4); },
                                56858.407,
                                14,
                                {{20, 35, 5}, {40, 35, 5}, {60, 35, 5}, {80, 35, 5}}},
                    PatternCase{"fewer",
                                Row,
                                {25, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetCount(editor, 2); },
                                60000 - 500 * pi,
                                10,
                                {{20, 35, 5}, {50, 35, 5}}},
                    PatternCase{"beyond the border",
                                Row,
                                {25, 30, 5},
                                [](const ZavManifoldEditor& editor) { SetSpacing(editor, 39); },
                                60000 - 500 * pi,
                                10,
                                {{20, 35, 5}, {59, 35, 5}}},
                    PatternCase{"radius in a grid",
                                Grid,
                                {65, 25, 5},
                                [](const ZavManifoldEditor& editor) {
                                  Value<ZavManifoldValue>(editor, Key::CylinderRadius)->SetValue(6);
                                },
                                89214.160,
                                18,
                                {{25, 31, 5}, {60, 31, 5}, {95, 31, 5}, {25, 61, 5}, {60, 61, 5}, {95, 61, 5}}},
                    PatternCase{"count in a ring",
                                Flange,
                                {29, 0, 5},
                                [](const ZavManifoldEditor& editor) { SetCount(editor, 6); },
                                47249.554,
                                16,
                                {}}),
    [](const auto& info) {
      std::string name = info.param.name;
      for (char& each : name) each = each == ' ' ? '_' : each;
      return name;
    });
