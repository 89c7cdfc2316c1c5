/*
 * Checks what the journal of an operation tells about bodies and cells, and how it is rewritten.
 * Tests report changes by hand, run a utility over the journal and read the items back.
 * Subdivisions turn into modifications, stay, or become a creation and a deletion, depending on
 * how many pieces there are and in which bodies. The last test builds a full journal from two
 * unrelated blocks.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavError.h"
#include "ZavfynBodyJournalUtil.h"
#include "ZavfynContext.h"
#include "ZavfynJournalUtil.h"

using testing::ElementsAre;

TEST(BodyJournal, NamesInputAndResultBodies) {
  Scene scene;
  ZavBody *a = scene.Block(1, 1, 1), *b = scene.Block(2, 2, 2), *result = scene.Block(3, 3, 3),
          *gone = scene.Block(4, 4, 4);
  scene.journal.Report(ZavJournal_Merge, {a, b}, {result});
  scene.journal.ReportDeletion(gone);
  ZavListPtrZavBody inputs, results, withoutGone;
  const ZavListPtrZavBody excluded{gone};
  ZavfynBodyJournalUtil::GetInputBodies(&scene.journal, inputs);
  ZavfynBodyJournalUtil::GetResultBodies(&scene.journal, results);
  ZavfynBodyJournalUtil::GetResultBodies(&scene.journal, withoutGone, &excluded);
  // A deleted body shows up among the inputs and also among the results, unless the caller
  // excludes it.
  EXPECT_THAT(inputs, ElementsAre(a, b, gone));
  EXPECT_THAT(results, ElementsAre(result, gone));
  EXPECT_THAT(withoutGone, ElementsAre(result));
  EXPECT_THROW(ZavfynBodyJournalUtil::KeepOnlyCreations(nullptr), ZavError);
}

TEST(BodyJournal, FacesThatKeptTheirPointsDidNotChange) {
  Scene scene;
  const ZavBody *before = scene.Block(10, 10, 10), *after = scene.Block(10, 10, 12);
  ZavFace* bottom = FaceAt(after, {5, 5, 0});
  ZavFace* top = FaceAt(after, {5, 5, 12});
  scene.journal.ReportModification(FaceAt(before, {5, 5, 0}), bottom);
  scene.journal.ReportModification(FaceAt(before, {5, 5, 10}), top);
  const ZavfynContext context(&scene.factory, nullptr);
  ZavListPtrZavFace all, changed;
  // With 0 each face reported as modified is listed. With 1 only those whose points moved: the top
  // went from z = 10 to 12, the bottom stayed.
  ZavfynBodyJournalUtil::CollectChangedFaces(&scene.journal, &context, all, 0);
  ZavfynBodyJournalUtil::CollectChangedFaces(&scene.journal, &context, changed, 1);
  EXPECT_THAT(all, ElementsAre(bottom, top));
  EXPECT_THAT(changed, ElementsAre(top));
}

TEST(BodyJournal, PiecesInSeveralBodiesBecomeNumberedModifications) {
  Scene scene;
  ZavBody *left = scene.Block(10, 10, 10), *right = scene.Block({20, 0, 0}, {30, 10, 10});
  ZavFace* whole = FaceAt(scene.Block(30, 10, 10), {15, 5, 10});
  ZavFace *first = FaceAt(left, {5, 5, 10}), *second = FaceAt(right, {25, 5, 10});
  scene.journal.Report(ZavJournal_Subdivision, {whole}, {first, second});
  // The item is replaced, not added to: one subdivision becomes two modifications of the same
  // face, and the info numbers them 1 and 2 in the order of the pieces.
  ZavfynBodyJournalUtil::SplitSubdivisionsByBody(&scene.journal, {left, right});
  const ZavHoxJournalItem* one = scene.journal.Next(nullptr);
  const ZavHoxJournalItem* two = scene.journal.Next(one);
  ASSERT_EQ(scene.journal.GetNbItems(), 2);
  EXPECT_TRUE(one->GetType() == ZavJournal_Modification && one->GetInfo() == 1 && one->GetLastObjs().Contains(first));
  EXPECT_TRUE(two->GetType() == ZavJournal_Modification && two->GetInfo() == 2 && two->GetLastObjs().Contains(second));
}

TEST(BodyJournal, PiecesWithinOneBodyStaySubdividedUnlessThereAreMany) {
  Scene scene;
  ZavBody *body = scene.Block(10, 10, 10), *old = scene.Block(20, 20, 20);
  // The pieces lie in one body, and top and side share an edge. That is why the first subdivision
  // can stay, marked with an info.
  ZavFace *top = FaceAt(body, {5, 5, 10}), *side = FaceAt(body, {0, 5, 5});
  ZavFace *bottom = FaceAt(body, {5, 5, 0}), *front = FaceAt(body, {5, 0, 5}), *back = FaceAt(body, {5, 10, 5});
  ZavFace *halved = FaceAt(old, {10, 10, 20}), *shattered = FaceAt(old, {10, 10, 0});
  scene.journal.Report(ZavJournal_Subdivision, {halved}, {top, side});
  scene.journal.Report(ZavJournal_Subdivision, {shattered}, {bottom, front, back});
  ZavfynBodyJournalUtil::SplitSubdivisionsByBody(&scene.journal, {body});
  const ZavHoxJournalItem* item = scene.journal.Next(nullptr);
  // The two-piece item stays one item. The three-piece one becomes two, a creation and a deletion
  // of the old face: 1 + 2 = 3.
  ASSERT_EQ(scene.journal.GetNbItems(), 3);
  EXPECT_EQ(item->GetType(), ZavJournal_Subdivision);
  EXPECT_TRUE(item->HasInfo()) << "the pieces touch";
  item = scene.journal.Next(item);
  EXPECT_EQ(item->GetType(), ZavJournal_Creation);
  item = scene.journal.Next(item);
  EXPECT_TRUE(item->GetType() == ZavJournal_Deletion && item->GetFirstObjs().Contains(shattered));
}

TEST(JournalQueries, AccountForEveryCell) {
  Scene scene;
  ZavBody *block = scene.Block(10, 10, 10), *taller = scene.Block(10, 10, 12);
  ZavListPtrZavCell gone, made;
  // The two blocks have no cell in common, so each cell of the first is recorded as gone and each
  // of the second as made.
  ZavfynJournalUtil::CompleteMinimalValidJournal(&scene.journal, {block}, taller);
  ZavfynJournalUtil::OriginalCellListFromDeletion(&scene.journal, gone);
  // The -1 sets no limit on the dimension, as the count of 27 shows.
  ZavfynJournalUtil::ResultCellListFromCreation(&scene.journal, -1, made);
  EXPECT_EQ(gone.Size(), 27) << "a volume, six faces, twelve edges, eight vertices";
  EXPECT_EQ(made.Size(), 27);
  // False while the deletions are still in the journal. Removing them leaves creations alone, and
  // the answer turns.
  EXPECT_TRUE(!ZavfynJournalUtil::OnlyCreationOrder(&scene.journal, 2));
  ZavfynJournalUtil::RemoveDeletionOrder(&scene.journal);
  EXPECT_TRUE(ZavfynJournalUtil::OnlyCreationOrder(&scene.journal, 2));
}
