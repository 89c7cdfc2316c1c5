// The language of the cutting rules, and what the built-in ones choose.

#include <gtest/gtest.h>

#include <fstream>

#include "Solids.h"
#include "TemporaryFile.h"
#include "ZavError.h"
#include "ZavfynAPCuttingMethodChoice.h"
#include "ZavfynAPRibbonChoice.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"
#include "ZavfynSweepableElementsSawyerOpe.h"
#include "ZavfynTrace.h"

using Configuration = ZavfynAutoPartition_Configuration;

namespace {

// A plate with a boss: a closed wall that stands out.
struct CuttingRules : testing::Test {
  // The point {70, 50, 35} is on the wall of the boss, which has radius 20 and stands from z = 20
  // to z = 50. If no ribbon contains that wall, boss stays null, which is why a test asserts it
  // before dereferencing it.
  CuttingRules() {
    ZavBody* plate = scene.Joined(scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20));
    const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *plate);
    hunter->Run();
    elements = hunter->GetOutputContext();
    for (ZavfynSweepableElement* each : elements->GetSweepableElements())
      if (each->GetRibbonFaces().Contains(FaceAt(plate, {70, 50, 35}))) boss = each;
  }
  // Declared before the elements so that it is destroyed after them, as they were found on a body
  // of this scene.
  Scene scene;
  std::unique_ptr<ZavfynSweepableElementContext> elements;
  ZavfynSweepableElement* boss = nullptr;
};

}  // namespace

TEST_F(CuttingRules, CombineFeaturesWithOrAndNot) {
  ASSERT_TRUE(boss);
  // The boss is closed and cylindrical but not planar. That makes "planar&closed|cylinder"
  // telling: read as (planar&closed)|cylinder it holds, while planar&(closed|cylinder) would not.
  const struct {
    const char* text;
    bool holds;
  } cases[] = {
      {"", true},
      {"closed", true},
      {"closed|", true},
      {"planar|closed", true},
      {"closed&protrusion&!planar", true},
      {"closed&planar", false},
      {"planar&closed|cylinder", true},  // "&" binds more tightly
      {"!", false},
      {"planar!depression", false},  // not a word
      {"smallest", false},           // orders elements, and is none of their features
  };
  for (const auto& [text, holds] : cases) EXPECT_EQ(ZavfynAPFeatureCondition(text).Evaluate(*boss), holds) << text;
  // Words are matched by case, and a faulty rule throws as soon as it is constructed, before any
  // element is looked at.
  EXPECT_THROW(ZavfynAPFeatureCondition("closed&Planar"), ZavError);
  EXPECT_THROW(ZavfynAPRibbonChoice({"closed,smallest,thin"}), ZavError);
  EXPECT_THROW(ZavfynAPCuttingMethodChoice({"sawing,closed"}), ZavError);
}

TEST_F(CuttingRules, ChooseTheFirstThatHolds) {
  const ZavListPtrZavfynSweepableElement all = elements->GetSweepableElements();
  // No element here is a sphere, so the first rule finds nothing and the second one decides. It
  // takes whatever is left and puts the smallest first.
  const ZavfynAPRibbonChoice bySize({"sphere", "revolution|planar|nonplanar,smallest"});
  // The second argument lists elements that must not be chosen again, hence one fewer than all
  // here and none at all further down.
  const ZavListPtrZavfynSweepableElement chosen = bySize.Choose(*elements, {boss});
  ASSERT_EQ(chosen.Size(), all.Size() - 1);
  // Lists count from 1, so the second entry is the first with a predecessor. The tolerance lets
  // elements of practically equal size come in either order.
  for (int i = 2; i <= chosen.Size(); ++i) EXPECT_LE(chosen[i - 1]->GetSize(), chosen[i]->GetSize() + 1e-3);
  EXPECT_TRUE(bySize.Choose(*elements, all).IsEmpty());

  EXPECT_EQ(ZavfynAPRibbonChoice::GetBuiltIn(Configuration::Normal).Choose(*elements, {})[1], boss);
  const auto& methods = ZavfynAPCuttingMethodChoice::GetBuiltIn(Configuration::Normal);
  const int neighbours = ZavfynSweepableElement::GetCuttingMethodNumber("neighbourextrapolation");
  EXPECT_EQ(methods.Choose(*boss, {}), neighbours);
  // With its first choice excluded, the rules move on to the next method that suits the boss.
  EXPECT_EQ(methods.Choose(*boss, {neighbours}), ZavfynSweepableElement::GetCuttingMethodNumber("axial"));
}

TEST(CuttingRuleFiles, TakeThePlaceOfTheBuiltInRules) {
  const TemporaryFolder folder;
  const ZavScopedSwitch fromFiles = ZavScopedSwitch::Level(88, 1);
  const ZavScopedSwitch where = ZavScopedSwitch::Environment("AUTO_PARTITIONING_RULES", folder / "");
  // In the third case the first line alone would be enough to cut the plate, as the first case
  // shows. An unknown word in a later line still makes the run fail.
  const struct {
    const char *elements, *methods;
    bool cuts;
    const char* trace;
  } cases[] = {
      {"closed&protrusion\n", "neighbourextrapolation\n", true, "using neighbourextrapolation - OK"},
      {"sphere\n", "neighbourextrapolation\n", false, ""},
      {"closed&protrusion\nclosed&round\n", "neighbourextrapolation\n", false, "ERROR: Unrecognized Feature: round"},
      {"closed&protrusion\n", "sawing\n", false, "ERROR: Unrecognized Cutting Method: sawing"},
  };
  for (const auto& [ofElements, ofMethods, cuts, expected] : cases) {
    // Each stream is a temporary that replaces the old content and closes at the end of its
    // statement, so both files are complete before the sawyer runs.
    std::ofstream(folder / "RibbonChoice.fynap") << ofElements;
    std::ofstream(folder / "CuttingMethodChoice.fynap") << ofMethods;
    Scene scene;
    ZavBody* plate = scene.Joined(scene.Block(100, 100, 20), scene.Cylinder(50, 50, 20, 30, 20));
    ZavHoxOutput text;
    const ZavScopedTrace trace(text);
    ZavHoxOutputCapture output;
    EXPECT_EQ(ZavCreatefynSweepableElementsSawyerOpe(&scene.factory, scene.topData, *plate)->Run() == 0, cuts);
    // The message may arrive in the trace or in the captured output, so both are searched as one
    // text.
    EXPECT_NE((text.GetText() + output.GetText()).find(expected), std::string::npos) << text.GetText();
  }
}
