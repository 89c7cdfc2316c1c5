/*
 * Runs the feature search on small made-up bodies: a body has a list of region areas, and a
 * candidate adds or removes material, covering some regions and holding others in its interior. A
 * test builds the body, turns it into an optimization, calls optimizeFeatureTree and then asks for
 * the best sequence, whose numbers are positions in the order of the offers. Other tests go one
 * level deeper, to a sequence node or to the order relations between candidates. The debugger, the
 * logger and the time limits are static state shared by the tests, so whoever changes them has to
 * put them back.
 */
#include <gmock/gmock.h>

#include <fstream>
#include <iostream>
#include <sstream>

#include "Candidates.h"
#include "QelFeatureTreeOptimizationMCTSDebug.h"
#include "TemporaryFile.h"
#include "VopLoggerInterface.h"
#include "ZavfynProjectPilot.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Debug = QelFeatureTreeOptimizationMCTSDebug;
constexpr auto Add = QelDigitizationProfileShape::Add;
constexpr auto Remove = QelDigitizationProfileShape::Remove;

// The temporary stream lives until the end of the statement, long enough for its buffer to be
// copied. A file that cannot be opened gives the same empty text as an empty one, so a test for
// absence has to ask the file system instead.
std::string TextOf(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

// Gathers what the search says, on standard output and in the log.
class Search : public testing::Test {
 protected:
  // Clears the static debugger, or counts and scores from an earlier test would leak into this
  // one.
  Search() : _Standard(std::cout.rdbuf(_Said.rdbuf())) { Debug::resetDebuggerInstance("", false); }
  // std::cout has to get its own buffer back before _Said is destroyed, or later output would go
  // to a dead buffer.
  ~Search() override {
    std::cout.rdbuf(_Standard);
    VopLoggerInterface::setVerbosity(-1);
  }
  std::string Said() const { return _Said.str(); }

 private:
  // Must stay declared before _Standard: members are initialized in this order, and initializing
  // _Standard already uses the buffer of _Said.
  std::ostringstream _Said;
  std::streambuf* _Standard;
};

MadeUpBody BlockWithPocket() {
  MadeUpBody body({70, 30});
  body.Offer(Add, {0}, {1});
  body.Offer(Remove, {1}, {});
  return body;
}

TEST_F(Search, CutsThePocketIntoTheBlock) {
  // The MadeUpBody is a temporary that dies at the end of this statement, so the optimization has
  // to work without that object.
  const auto optimization = BlockWithPocket().Optimization();
  EXPECT_THROW(optimization->getBestSequence(), std::runtime_error);
  optimization->optimizeFeatureTree({});
  EXPECT_THAT(optimization->getBestSequence().getSequenceFeaturesIdx(), ElementsAre(0, 1));
  for (const char* line : {"max reachable cover: 1\n", "Order relations computation: 0s\n", "Optimization step: 0s\n",
                           "best sequence score: 0.999136\n", "final coverage: 1\n", "final complexity: 0\n"})
    EXPECT_THAT(Said(), HasSubstr(line));
  // Asking for 0 still gives one sequence, and asking for 9 gives just the two there are. The
  // second one reaches 0.7, which is the block alone: 70 of 100.
  EXPECT_EQ(optimization->getkBestSequences(0).size(), 1);
  EXPECT_EQ(optimization->getkBestSequences(9).size(), 2);
  EXPECT_THAT(Said(), HasSubstr("tree 1 coverage: 0.7\n"));
}

// After a run without candidates the best sequence is empty instead of an exception, but there is
// no best node, and asking for the k best throws.
TEST_F(Search, FindsNothingWithoutCandidates) {
  const auto optimization = MadeUpBody({1}).Optimization();
  optimization->optimizeFeatureTree({});
  EXPECT_TRUE(optimization->getBestSequence().getSequenceFeatures().empty());
  EXPECT_EQ(optimization->getOptimizationOp()->getBestSequenceNode(), nullptr);
  EXPECT_THROW(optimization->getkBestSequences(1), std::logic_error);
}

// Candidates 0 and 1 together cover 40 + 60 = 100, as candidate 2 does alone, so only the length
// can decide.
TEST_F(Search, PrefersTheShorterOfEqualSequences) {
  MadeUpBody body({40, 40, 20});
  body.Offer(Add, {0}, {});
  body.Offer(Add, {1, 2}, {});
  body.Offer(Add, {0, 1, 2}, {});
  const auto optimization = body.Optimization();
  optimization->optimizeFeatureTree({});
  EXPECT_THAT(optimization->getBestSequence().getSequenceFeaturesIdx(), ElementsAre(2));
}

// The rounded edge lies inside the block; a groove's bottom lies outside of it.
TEST_F(Search, AddsFilletsThatRoundTheEdgesOfTheSequence) {
  MadeUpBody body({80, 15, 5});
  body.Offer(Add, {0}, {1});
  body.OfferFillet(3, {1}, {0});
  // Competes with the next fillet for region 2, which is not in the block's interior. The one with
  // -3 wins, and the cover is 80 + 15 + 5 = 100.
  body.OfferFillet(3, {2}, {0});
  body.OfferFillet(-3, {2}, {0, 1});
  const auto optimization = body.Optimization();
  optimization->optimizeFeatureTree({});
  const QelFeatureSequence best = optimization->getBestSequence();
  EXPECT_THAT(best.getSequenceFillets(), ElementsAre(body.fillets[0], body.fillets[2]));
  EXPECT_DOUBLE_EQ(best.computeCurrentCoverArea(Regions(body.areas)), 100);
}

// With no roll-outs allowed the search still ends normally, and getBestSequence gives an empty
// sequence where it would throw before any run.
TEST_F(Search, StopsAtItsBudget) {
  const auto optimization = BlockWithPocket().Optimization();
  optimization->optimizeFeatureTree({.rollOutBudget = 0});
  EXPECT_EQ(Debug::getNbRollOuts(), 0);
  EXPECT_TRUE(optimization->getBestSequence().getSequenceFeatures().empty());
}

// The second pad would bury the first one. Leaving it out keeps its number in the sequence, without a feature.
TEST_F(Search, LeavesOutACandidateThatBuriesMoreThanItAdds) {
  // The second pad would add 10 and bury 50 + 40, so the cover stays at 90.
  MadeUpBody body({50, 40, 10});
  body.Offer(Add, {0, 1}, {});
  body.Offer(Add, {2}, {0, 1});
  const std::vector<QelFeatureDomains> nothing(2);
  const QelCandidateList noSplits;
  const QelFilletPrereqMap noFilletPrereq;
  const QelMeshPartition partition = Regions(body.areas);
  // A candidate's set names those that come before it, and itself. With only itself in the set,
  // neither candidate waits for the other.
  const QelPrecedenceMap precedence{{0, {0}}, {1, {1}}};
  const QelPrereqMap noPrereq{{0, {{}, {}, {}}}, {1, {{}, {}, {}}}};
  const QelFeatureSequenceNode::Candidates shared{
      body.candidates,     body.domains, noSplits,   nothing,        body.fillets,
      body.filletsDomains, partition,    precedence, noFilletPrereq, noPrereq};
  QelFeatureSequenceNode root(shared);
  QelFeatureSequenceNode& first = *root.getChildSequences().at(0);
  const QelFeatureSequenceNode& second = *first.getChildSequences().at(0);
  EXPECT_THAT(second.getSequenceFeaturesIdx(), ElementsAre(0, 1));
  EXPECT_THAT(second.getSequenceFeatures(), ElementsAre(body.candidates[0], nullptr));
  EXPECT_DOUBLE_EQ(second.getCoverArea(), 90);
  // The candidate left out counts as used and is not offered again further down.
  EXPECT_TRUE(second.getAvailableFeaturesIdx().empty());
}

TEST_F(Search, FindsTheBodyAmongDecoys) {
  // Filled by BlockAmongDecoys with the numbers of the real features; their order in the result is
  // left open.
  std::vector<unsigned> truth;
  const auto optimization = BlockAmongDecoys(truth).Optimization();
  optimization->optimizeFeatureTree({});
  EXPECT_THAT(optimization->getBestSequence().getSequenceFeaturesIdx(), testing::UnorderedElementsAreArray(truth));
  EXPECT_THAT(Said(), HasSubstr("max reachable cover: 1\n"));
}

TEST_F(Search, RepeatsItself) {
  // Overlapping candidates of both kinds, so that there is something to choose.
  MadeUpBody body;
  // The standard fixes the output of mt19937 for a given seed, but not that of its distributions.
  // Taking remainders therefore keeps the expected numbers below the same everywhere.
  std::mt19937 random(7);
  for (unsigned i = 0; i < 40; ++i) body.areas.push_back(1 + random() % 50);
  for (unsigned i = 0; i < 12; ++i) {
    std::vector<unsigned> cover, interior;
    for (unsigned region = 0; region < 40; ++region) {
      // Of the eight values 0 covers the region, 1 puts it in the interior, and the other six
      // leave it alone.
      if (const unsigned kind = random() % 8; kind < 2) (kind ? interior : cover).push_back(region);
    }
    body.Offer(i % 3 ? Add : Remove, cover, interior);
  }
  // The tuple holds copies, so resetting the debugger for the next run does not change the result
  // of the one before.
  const auto run = [&] {
    Debug::resetDebuggerInstance("", false);
    const auto optimization = body.Optimization();
    optimization->optimizeFeatureTree({});
    return std::tuple(optimization->getBestSequence().getSequenceFeaturesIdx(), Debug::getBestScores(),
                      Debug::getMapDepthToVisitedSequences(), Debug::getNbSequencesVisitedBeforeBestSequence());
  };
  const auto first = run();
  EXPECT_EQ(run(), first);
  const auto& [best, scores, visited, visitedBeforeBest] = first;  // the same on every machine
  EXPECT_THAT(best, ElementsAre(4, 11, 10, 7, 0, 8));
  EXPECT_EQ(scores.size(), 201);
  EXPECT_NEAR(scores.back(), 0.45323, 1e-5);
  EXPECT_EQ(visitedBeforeBest, 346);
  // Needs a name to stay alive during the next run, which must then differ for the same
  // candidates.
  const ZavScopedSwitch older = ZavScopedSwitch::Environment("K3R_Fix_IR_1322098", "0");
  EXPECT_NE(run(), first);
}

TEST_F(Search, WritesItsBestScoresBesideTheLog) {
  const TemporaryFolder folder;
  VopLoggerInterface::setOutput(folder / "run.log");
  BlockWithPocket().Optimization()->optimizeFeatureTree({});
  const std::string scores = folder / "run_bestScorebyIteration.txt";
  VopLoggerInterface::setVerbosity(1);
  Debug::exportBestScores(4);
  // Level 4 is above the verbosity of 1, so nothing is written; level 1 is written.
  EXPECT_FALSE(std::filesystem::exists(scores));
  Debug::exportBestScores(1);
  VopLoggerInterface::log_info(1) << "still here" << std::endl;
  // Takes the log off the file before it is read and before the folder goes out of scope.
  VopLoggerInterface::setOutput(std::cout);
  VopLoggerInterface::setVerbosity(-1);
  EXPECT_EQ(TextOf(scores), "0.999136\n");
  EXPECT_THAT(TextOf(folder / "run.log"), testing::EndsWith("still here\n"));
}

// Candidate 1 has region 1 of candidate 0 in its interior, and candidate 2 has region 0 of
// candidate 1. The real relations hold only these direct steps; propagation then follows the chain
// from 0 over 1 to 2.
TEST(OrderRelations, WhoSwallowsComesFirst) {
  const MadeUpBody body = [] {
    MadeUpBody made({10, 10, 10, 0.4});
    made.Offer(Remove, {1}, {});  // inside the next one
    made.Offer(Add, {0}, {1});
    made.Offer(Add, {2}, {0});       // around that one
    made.Offer(Remove, {2, 3}, {});  // takes part of the same surface
    return made;
  }();
  const QelMeshPartition partition = Regions(body.areas);
  QelFeatureOrderRelationComputation relations(body.domains, partition, 0.05);
  relations.buildRealRelations();
  EXPECT_EQ(relations.getPrecedenceMap(), (QelPrecedenceMap{{0, {0, 1}}, {1, {1, 2}}, {2, {2}}, {3, {3}}}));
  relations.propagateOrderConstraints();
  EXPECT_EQ(relations.getPrecedenceMap().at(0), (std::set<unsigned>{0, 1, 2}));
}

// Candidates 0 and 1 share region 0 without swallowing each other, so 0 goes first with 20 against
// 10. Candidate 1 swallows region 2 and so precedes candidate 2, whose set also holds 0.
TEST(OrderRelations, WhoCoversMoreComesFirstWhereNobodySwallows) {
  MadeUpBody body({10, 10, 10});
  body.Offer(Add, {0, 1}, {});
  body.Offer(Add, {0}, {2});
  body.Offer(Add, {2}, {});
  const QelMeshPartition partition = Regions(body.areas);
  QelFeatureOrderRelationComputation relations(body.domains, partition, 0.05);
  relations.buildRelations();
  EXPECT_EQ(relations.getPrecedenceMap(), (QelPrecedenceMap{{0, {0}}, {1, {0, 1}}, {2, {0, 1, 2}}}));

  // The limit is static and -1 has passed before the work starts. EXPECT_THROW does not end the
  // test on failure, so the limit is reset below in either case.
  QelFeatureOrderRelationComputation::setMaxTime(-1);
  EXPECT_THROW(relations.addVirtualConstraints(), std::logic_error);
  QelFeatureOrderRelationComputation::setMaxTime(std::numeric_limits<int>::max());
}

TEST_F(Search, GivesUpInTimeAndKeepsWhatItFound) {
  const auto optimization = BlockWithPocket().Optimization();
  QelSequenceOptimizationMCTS::setMaxTime(-1);
  EXPECT_THROW(optimization->optimizeFeatureTree({}), std::logic_error);
  QelSequenceOptimizationMCTS::setMaxTime(std::numeric_limits<int>::max());
  // The exception does not discard the best sequence found before it.
  EXPECT_THAT(optimization->getBestSequence().getSequenceFeaturesIdx(), ElementsAre(0, 1));
}

}  // namespace
