/*
 * Checks how the clash status of a whole system answers from the statuses of its bodies. Add makes
 * such a status for the fixture's one block and one shared system, and the whole takes ownership
 * of it. The tests then change single statuses through the references they got back, and ask the
 * whole for its options, its selection and its streamed form.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavfynSystemClashStatus.h"

namespace {

class SystemClashStatus : public testing::Test {
 protected:
  ZavfynBodyClashStatus& Add(bool clashes) {
    auto status = std::make_unique<ZavfynBodyClashStatus>(body, nullptr, system, nullptr);
    status->SetClashDetected(clashes);
    // The reference has to be taken before the move, which leaves the pointer null.
    ZavfynBodyClashStatus& added = *status;
    whole.Append(std::move(status));
    return added;
  }
  Scene scene;
  ZavBody* body = scene.Block(10, 10, 10);
  std::shared_ptr<ZavRiloShapeBodySystem> system = std::make_shared<ZavRiloShapeBodySystem>(body);
  ZavfynSystemClashStatus whole;
  int count = 9;
};

}  // namespace

TEST_F(SystemClashStatus, AnEmptySystemOffersOnlyNewSystems) {
  // The count starts at 9, so a 0 shows that it is written even where an option is refused.
  // Options 0 to 2 are refused here; -1, 3 and 4 are not.
  for (const int option : {-1, 0, 1, 2, 3, 4}) {
    EXPECT_EQ(whole.ClashOptionAvailable(option, count), option < 0 || option > 2) << option;
    EXPECT_EQ(count, 0);
  }
  EXPECT_FALSE(whole.ClashDetected());
  EXPECT_FALSE(whole.HasOptionWithBodiesToCreate());
  EXPECT_EQ(whole.GetSelectedClashOption(), ZavClashSolver_Unknown);
  EXPECT_EQ(whole.SetDrawClosure(true), S_OK);
}

TEST_F(SystemClashStatus, OnlyBodiesThatClashAreAskedForCombiningOptions) {
  Add(false);
  ZavfynBodyClashStatus& clashing = Add(true);
  EXPECT_TRUE(whole.ClashDetected());
  EXPECT_FALSE(whole.ClashOptionAvailable(ZavClashSolver_Union, count));
  clashing.SetOptionAvailability(ZavClashSolver_Union, true);
  EXPECT_TRUE(whole.ClashOptionAvailable(ZavClashSolver_Union, count));
  clashing.SetOptionAvailability(ZavClashSolver_CreateOneSystem, true, 2);
  EXPECT_FALSE(whole.ClashOptionAvailable(ZavClashSolver_CreateOneSystem, count)) << "the other one refuses";
  EXPECT_EQ(count, 0);

  clashing.SetSelectedClashOption(ZavClashSolver_Union);
  // One body has chosen Union and the other was given no choice, so there is no common answer
  // until the whole sets one.
  EXPECT_THROW(whole.GetSelectedClashOption(), ZavError);
  whole.SetSelectedClashOption(ZavClashSolver_Difference);
  EXPECT_EQ(whole.GetSelectedClashOption(), ZavClashSolver_Difference);
}

TEST_F(SystemClashStatus, IsReadBackWithItsEmptyPlaces) {
  Add(true);
  whole.Append(nullptr);
  EXPECT_EQ(whole.SetCallJoin(true, 2), E_FAIL);
  ZavMathStream out;
  whole.Stream(out);
  ZavfynSystemClashStatus read;
  ZavMathStream in(out.GetBytes());
  read.UnStream(in, scene.factory, &scene.configuration);
  std::vector<ZavfynBodyClashStatus*> statuses;
  read.GetAllBodyClashStatus(statuses);
  ASSERT_EQ(statuses.size(), 2u);
  EXPECT_EQ(statuses[1], nullptr);
  ZavHoxOutput before, after;
  whole.Dump(before), read.Dump(after);
  EXPECT_EQ(after.GetText(), before.GetText());
  EXPECT_TRUE(after.GetText().starts_with("  System\n"));
  EXPECT_EQ(read.GetBodyForOperatorConstructor(), body);

  // Half of the bytes are too few to read, and the failed attempt must leave the two entries of
  // the earlier read in place.
  ZavMathStream cut(out.GetBytes().substr(0, out.GetBytes().size() / 2));
  EXPECT_THROW(read.UnStream(cut, scene.factory, &scene.configuration), ZavError);
  read.GetAllBodyClashStatus(statuses = {});
  EXPECT_EQ(statuses.size(), 2u);

  whole.CleanAllBodySystem();
  // The one share left is the fixture's own, as the body statuses have let go of theirs.
  EXPECT_EQ(system.use_count(), 1);
}
