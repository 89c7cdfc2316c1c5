/*
 * Checks the memory that lasts as long as a WorkOnce object lives: answers, refusals and kept
 * intermediate data are found again by a task's name and the values streamed into it. The fixture
 * counts in runs how often the work is really done, so a remembered answer shows as a count that
 * stands still. Further tests see the same memory at work in MoveFaces, Fillet and
 * RemoveFacesForNow, where time already spent or an identical shape reveals it.
 */
#include <gtest/gtest.h>

#include <BRepPrimAPI_MakeBox.hxx>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "EditEffort.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "WorkTask.h"

using namespace kernel_test;

namespace {

struct WorkOnceTest : testing::Test {
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(1, 2, 3).Shape(), other = BRepPrimAPI_MakeBox(4, 5, 6).Shape();
  int runs = 0;

  // A negative size makes the work refuse, with the shape as culprit. The count goes up before
  // that, so refused runs are counted too.
  KernelResult Run(const TopoDS_Shape& shape, double size) {
    const auto work = [&] {
      runs++;
      if (size < 0) throw KernelFailure("too small", {shape});
      KernelResult result;
      result.shape = other;
      return result;
    };
    return (WorkTask("test") << shape << size).Answer(work);
  }
};

TEST_F(WorkOnceTest, DoesTheSameWorkOnTheSameShapesOncePerEdit) {
  Run(block, 1), Run(block, 1);
  EXPECT_EQ(runs, 2) << "no edit remembers";
  runs = 0;
  {
    const WorkOnce edit;
    KernelResult first = Run(block, 1);
    // Changes the history of the first result, to prove below that the remembered answer does not
    // share it with the caller.
    first.history->Remove(BRepPrimAPI_MakeBox(1, 1, 1).TopFace());
    // An edit opened within another must go on with the outer one's memory, so the next Run adds
    // nothing to the count.
    const WorkOnce inner;
    const KernelResult second = Run(block, 1);
    EXPECT_EQ(runs, 1);
    EXPECT_TRUE(second.shape.IsSame(other));
    EXPECT_FALSE(second.history->HasRemoved()) << "what a caller added to its own result";
    // Another size, another shape and the same shape reversed are three different tasks, which
    // brings the count from 1 to 4.
    for (const auto& [shape, size] : {std::pair(block, 2.), std::pair(other, 1.), std::pair(block.Reversed(), 1.)})
      Run(shape, size);
    EXPECT_EQ(runs, 4);
  }
  Run(block, 1);
  EXPECT_EQ(runs, 5) << "the next edit starts afresh";
}

TEST_F(WorkOnceTest, RemembersRefusalsButNotThoseForLackOfTime) {
  const WorkOnce edit;
  {
    // With no time at all the refusal may be due to haste, so it must not be kept.
    const EditEffort none(0);
    EXPECT_THROW(Run(block, -1), KernelFailure);
  }
  for (int i = 0; i < 2; i++) try {
      Run(block, -1);
      FAIL();
    } catch (const KernelFailure& refusal) {
      EXPECT_STREQ(refusal.what(), "too small");
      EXPECT_EQ(refusal.culprits.size(), 1u);
    }
  // One run was without time and one was the first in the loop; the second in the loop got the
  // remembered refusal, with its text and culprit intact.
  EXPECT_EQ(runs, 2);
}

// What it has cost in vain is taken off the time for the next one.
TEST_F(WorkOnceTest, FacesAreNotSortedOutAgainAndAgain) {
  gp_Trsf slot, beyondTheBorder;
  slot.SetTranslation({70, 16, 10});
  // The round end of the slot goes from x = 66 to 78, still inside the block, but its centre goes
  // from 70 to 82, past the side at 80.
  beyondTheBorder.SetTranslation({12, 0, 0});
  const TopoDS_Shape body =
      Boolean(BooleanKind::Difference,
              Boolean(BooleanKind::Difference, Block(80, 40, 20), Block(20, 8, 10).Moved(slot)).shape,
              Cylinder({70, 20, 10}, 4, 20))
          .shape;
  const std::vector<TopoDS_Face> walls = {FaceAt(body, 75, 16, 15), FaceAt(body, 75, 24, 15), FaceAt(body, 66, 20, 15),
                                          FaceAt(body, 75, 20, 10)};
  for (const double seconds : {0., 10.}) {
    const WorkOnce edit;
    // Pretends that earlier sorting has already cost this many seconds. Keep has no effect without
    // a living edit, so the edit must be opened first.
    WorkTask("SortingTime").Keep(std::make_shared<double>(seconds));
    const auto move = [&] { return MoveFaces(body, walls, beyondTheBorder); };
    if (seconds > 0)
      EXPECT_THROW(move(), KernelFailure);
    else
      EXPECT_NO_THROW(move());
  }
}

TEST_F(WorkOnceTest, MayRememberRefusalsAlone) {
  const WorkOnce edit;
  const auto run = [&](double size) {
    return (WorkTask("test") << size).AnswerUnlessRefused([&]() -> KernelResult {
      runs++;
      if (size < 0) throw KernelFailure("too small");
      return {};
    });
  };
  run(1), run(1);
  // Successful work is done again at each call, which makes two runs; the two refused calls below
  // add just one more.
  EXPECT_EQ(runs, 2);
  for (int i = 0; i < 2; i++) EXPECT_THROW(run(-1), KernelFailure);
  EXPECT_EQ(runs, 3);
}

TEST_F(WorkOnceTest, KeepsWhatOthersGoOnWith) {
  const auto task = [&](double size) { return WorkTask("test") << block << size; };
  task(1).Keep(std::make_shared<int>(1));
  EXPECT_FALSE(task(1).Kept()) << "no edit remembers";
  const WorkOnce edit;
  (WorkTask("other") << block).Keep(std::make_shared<int>(0));
  // Six entries under one name are enough to push out the first, while the entry named "other"
  // stays although it is older, because the bound holds per name.
  for (int size = 1; size <= 6; size++) task(size).Keep(std::make_shared<int>(size));
  task(6).Keep(std::make_shared<int>(7));
  // What is kept comes back without its type, so the reader must cast to the very type that was
  // stored.
  EXPECT_EQ(*std::static_pointer_cast<int>(task(6).Kept()), 7) << "the newest";
  EXPECT_TRUE(task(5).Kept());
  EXPECT_FALSE(task(1).Kept()) << "they are large: few stay";
  EXPECT_TRUE((WorkTask("other") << block).Kept()) << "of each name";
}

TEST(WorkOnce, RoundsComeAndGoOnceInWhateverOrderTheyAreNamed) {
  const TopoDS_Shape block = Block(10, 20, 30);
  // The two edges have different radii, so order may be ignored between the ribbons, but each edge
  // must stay tied to its own radius.
  const FilletRibbon one = {{EdgeAt(block, 0, 0, 15)}, 1}, other = {{EdgeAt(block, 10, 20, 15)}, 2};
  const WorkOnce edit;
  const TopoDS_Shape rounded = Fillet(block, {one, other}).shape;
  // IsSame asks for the identical underlying shape, so an equal solid computed a second time would
  // fail.
  EXPECT_TRUE(Fillet(block, {other, one}).shape.IsSame(rounded));
  const TopoDS_Face first = FaceAt(rounded, 0, 0, 15), second = FaceAt(rounded, 10, 20, 15);
  const TopoDS_Shape bared = RemoveFacesForNow(rounded, {first, second}).shape;
  EXPECT_TRUE(RemoveFacesForNow(rounded, {second, first}).shape.IsSame(bared));
}

}  // namespace
