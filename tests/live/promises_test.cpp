// What every operator promises to programs: the settings reach the run, and a refusal tells why.
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxDiagnosis.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRefeatureOpe.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavfynContext.h"

namespace {

// The block comes out of the scene's own factory, 70 x 45 x 30, while the operator gets whichever
// factory is passed in, so a caller can make the two disagree. The point (35, 22, 30) picks the
// top face. A negative distance lowers it, and anything beyond -30 would take it past the bottom.
std::unique_ptr<ZavRiloShapeTransformFaceOpe> TopUp(Scene& scene, ZavGeoFactory& factory, double by) {
  ZavBody* block = scene.Block(70, 45, 30);
  return std::unique_ptr<ZavRiloShapeTransformFaceOpe>(ZavCreateRiloShapeTransformFaceOpe(
      &factory, &scene.topData, block, {FaceAt(block, {35, 22, 30})}, Up(by), ZavRiloShapeRevolPrismMode_None));
}

}  // namespace

TEST(Promises, AConfigurationThatIsSetLaterCounts) {
  Scene scene;
  // These data name no configuration, so the run depends on the one that is set on the operator
  // afterwards.
  ZavTopData none(nullptr, &scene.journal);
  ZavBody* plate = scene.Drilled(scene.Block(100, 40, 10), {{20, 20, 5}, {40, 20, 5}, {60, 20, 5}, {80, 20, 5}});
  const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &none, plate, ZavDRepBehavior::Patterns);
  op->SetSoftwareConfiguration(&scene.configuration);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(ZavDRepNavigator(op->GetResult()->GetLiveBody()).GetCellManifoldPatternNavigators().size(), 1);

  const auto move = TopUp(scene, scene.factory, 7);
  ZavSoftwareConfiguration other;
  move->SetSoftwareConfiguration(&other);
  // Compared by address: the cell infra and the context must both point to this very object, not
  // to an equal one.
  EXPECT_EQ(move->GetLiveImplementation()->GetPersistentCellInfra()->GetSoftwareConfiguration(), &other);
  EXPECT_EQ(move->GetLiveImplementation()->GetPersistentContext()->GetSoftwareConfiguration(), &other);
}

TEST(Promises, ABodyOfAnotherFactoryIsRefused) {
  Scene scene;
  ZavGeoFactory other;
  const auto move = TopUp(scene, other, 7);
  EXPECT_NE(move->Run(), 0);
  EXPECT_EQ(move->GetResult(), nullptr);
  EXPECT_NE(std::string(move->GetLastError()->what()).find("another factory"), std::string::npos);
}

TEST(Promises, AFeatureSearchStopsWhenItIsTold) {
  Scene scene;
  const std::unique_ptr<ZavRefeatureOpe> search(
      ZavCreateRefeatureOpe(&scene.factory, &scene.topData, scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 8}})));
  for (const int stopAt : {1, 4}) {  // also within a step
    int asked = 0;
    search->EnableInterrupt([&](int, int) { return ++asked == stopAt; });
    try {
      search->Run();
      ADD_FAILURE() << "it went on after question " << stopAt;
    } catch (const ZavError& error) {
      EXPECT_TRUE(error.IsInterruption());
    }
    // The count shows that no further question came after the one that was answered with true.
    EXPECT_EQ(asked, stopAt);
  }
  // The last callback refers to a counter that ended with the loop, so it has to go before the
  // search runs again. The same search must then get to its end, although it was broken off twice.
  search->EnableInterrupt(nullptr);
  EXPECT_EQ(search->Run(), 0);
}

TEST(Promises, InFailsafeModeARefusalGivesItsReason) {
  Scene scene;
  // From a height of 30 this would put the top 10 below the bottom, which cannot be done.
  const auto move = TopUp(scene, scene.factory, -40);
  move->SetFailsafeMode(true);
  EXPECT_NE(move->Run(), 0);
  ZavListPtrZavHoxDiagnosis reasons;
  move->GetFailsafeDiagnosis(reasons);
  ASSERT_EQ(reasons.Size(), 1);
  // The list counts from 1.
  EXPECT_EQ(reasons[1]->GetKey(), move->GetLastError()->GetKey());
}
