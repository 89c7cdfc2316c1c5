/*
 * Checks how bodies are tested for a clash, how the touched input cells are found again through
 * the journal, and how the domains of an edited body are sorted into unchanged and modified. The
 * blocks are placed so that they share a face, share an edge or stay apart.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynContext.h"

using testing::ElementsAre;

namespace {

class BodyClash : public testing::Test {
 protected:
  ZavListPtrZavDomain Domains(const ZavBody* body) {
    ZavListPtrZavDomain domains;
    body->GetDomains(0, 3, domains);
    return domains;
  }
  Scene scene;
  ZavfynContext context{&scene.factory, nullptr};
  ZavBody* block = scene.Block(10, 10, 10);
};

}  // namespace

TEST_F(BodyClash, ContactIsAClashAndNothingIsLeftBehind) {
  ZavBody *beside = scene.Block({10, 0, 0}, {20, 10, 10}), *apart = scene.Block({11, 0, 0}, {20, 10, 10});
  ZavListPtrZavBody before, after;
  scene.factory.GetBodies(before);
  // The blocks share the face at x = 10, and contact alone counts. The other one starts at 11 and
  // leaves a gap of 1.
  EXPECT_EQ(ZavfynBodyClashUtil::ComputeClash(block, beside, &context), 1);
  EXPECT_EQ(ZavfynBodyClashUtil::ComputeClash(block, apart, &context), 0);
  EXPECT_TRUE(ZavfynBodyClashUtil::RelimitByVolume(scene.Block({1, 1, 1}, {2, 2, 2}), block, &context));
  // Contact is not enough here: beside has no volume in common with block.
  EXPECT_FALSE(ZavfynBodyClashUtil::RelimitByVolume(beside, block, &context));
  EXPECT_EQ(ZavfynBodyClashUtil::ComputeDifference(&context, block, beside), 1) << "no skins";
  scene.factory.GetBodies(after);
  // The one body more is the small block made inside the RelimitByVolume call; the helpers leave
  // none of their own.
  EXPECT_EQ(after.Size(), before.Size() + 1);
  EXPECT_THROW(ZavfynBodyClashUtil::ComputeClash(block, beside, nullptr), ZavError);
}

TEST_F(BodyClash, NamesTheInputEdgeOfAThinClash) {
  ZavBody* common = nullptr;
  // The blocks meet just along the upright at x = 10, y = 10, whose middle is (10, 10, 5).
  ASSERT_EQ(ZavfynBodyClashUtil::ComputeClash(block, scene.Block({10, 10, 0}, {20, 20, 10}), &context, &common,
                                              &scene.journal),
            1);
  ZavListPtrZavCell cells;
  ZavfynBodyClashUtil::GetInputCellsAtClash(common, &scene.journal, cells);
  ASSERT_EQ(cells.Size(), 1);
  EXPECT_NEAR(cells[1]->GetAsEdge()->GetMiddlePoint().DistanceTo({10, 10, 5}), 0, 1e-6);
}

TEST_F(BodyClash, SortsDomainsByWhatTheEditChanged) {
  ZavListPtrZavDomain domains = Domains(block);
  domains.Append(Domains(scene.Block({20, 0, 0}, {30, 10, 10})));
  ZavBody* before = ZavfynBodyClashUtil::CreateBodyFromDomains(domains, &context);
  ZavListPtrZavDomain edited = Domains(scene.Block({20, 0, 0}, {30, 10, 15}));
  // The first domain is used again with its own cells, the second is a new block 15 high instead
  // of 10. That is what sorts them apart.
  ZavBody* after = ZavfynBodyClashUtil::CreateBodyFromDomains({domains[1], edited[1]}, &context);

  ZavListPtrZavDomain unchanged, modified, all, none;
  ZavfynBodyClashUtil::SortDomainsByCells(before, after, &scene.journal, unchanged, modified);
  EXPECT_THAT(unchanged, ElementsAre(domains[1]));
  EXPECT_THAT(modified, ElementsAre(edited[1]));
  // Compared with itself, a body has no modified domains.
  ZavfynBodyClashUtil::SortDomainsByCells(before, before, &scene.journal, all, none);
  EXPECT_EQ(all, domains);
  EXPECT_TRUE(none.IsEmpty());
  EXPECT_TRUE(ZavfynBodyClashUtil::CompareSizes(block, before) && !ZavfynBodyClashUtil::CompareSizes(before, nullptr));
  EXPECT_EQ(ZavfynBodyClashUtil::CountDomainsByPattern(before, domains), 2);
}
