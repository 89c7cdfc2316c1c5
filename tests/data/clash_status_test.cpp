/*
 * Checks a body clash status: which options it offers, how it is written and read back, what a
 * comparison reports, and how its bodies enter an edit. The tests share a fixture that is built
 * afresh for each of them, so settings made in one do not reach the next.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavfynBodySystemUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynClashStatus.h"

namespace {

class ClashStatus : public testing::Test {
 protected:
  Scene scene;
  ZavBody* before = scene.Block(10, 10, 10);
  ZavBody* after = scene.Block(20, 10, 10);
  std::shared_ptr<ZavRiloShapeBodySystem> system = std::make_shared<ZavRiloShapeBodySystem>(after);
  // Must stay below the scene, the bodies and the system: members are built in the order of their
  // declaration, and this one takes them all.
  ZavfynBodyClashStatus status{after, before, system, &scene.journal};

  std::string Compare(const ZavfynClashStatus& other) {
    ZavHoxOutput text;
    return status.AreEqual(&other, text) ? "equal" : text.GetText();
  }
};

}  // namespace

TEST_F(ClashStatus, OptionsAreOfferedAsTheyWereSet) {
  int count = 9;
  EXPECT_FALSE(status.ClashOptionAvailable(ZavClashSolver_Union, count));
  // The 9 from above is still there: an option that is not offered leaves the count alone.
  EXPECT_EQ(count, 9);
  status.SetOptionAvailability(ZavClashSolver_Union, true);
  EXPECT_TRUE(status.ClashOptionAvailable(ZavClashSolver_Union, count));
  EXPECT_EQ(count, 0);
  status.SetOptionAvailability(ZavClashSolver_CreateSeveralSystems, true, 3);
  // With one domain to keep, several systems are no longer offered, but one system is, with a
  // count of 1.
  status.SetForceToKeepDomainList_2({after->GetDomain(1)});
  EXPECT_FALSE(status.ClashOptionAvailable(ZavClashSolver_CreateSeveralSystems, count));
  EXPECT_TRUE(status.ClashOptionAvailable(ZavClashSolver_CreateOneSystem, count));
  EXPECT_EQ(count, 1);
  for (const auto& [option, bodies] : {std::pair(3, 0), std::pair(1, 2)}) {  // systems need bodies, others have none
    // Setting a count that does not fit the option is accepted; the error comes only when the
    // option is asked for.
    status.SetOptionAvailability(option, true, bodies);
    EXPECT_THROW(status.ClashOptionAvailable(option, count), ZavError);
  }
  EXPECT_THROW(status.ClashOptionAvailable(-1, count), ZavError);
  EXPECT_EQ(ZavfynClashStatus::GetOptionName(4), "Create Several Systems");
  EXPECT_EQ(ZavfynClashStatus::GetOptionName(5), "Not defined");
}

TEST_F(ClashStatus, RecordsOfEveryVersionAreRead) {
  status.SetClashDetected(true);
  status.SetOptionAvailability(ZavClashSolver_Difference, true);
  status.SetSelectedClashOption(ZavClashSolver_Difference);
  status.SetForceToKeepDomainList({after->GetDomain(1)});
  status.SetDrawClosure(false);
  status.SetCallJoin(true, 2.5);
  ZavMathStream out;
  status.Stream(out);
  ZavMathStream in(out.GetBytes());
  ZavfynBodyClashStatus read;
  read.UnStream(in, scene.factory, &scene.configuration);
  EXPECT_EQ(Compare(read), "equal");
  // The comparison does not cover everything: further down it finds records equal whose closure
  // and join settings differ. These are therefore checked one by one.
  EXPECT_EQ(read.GetForceToKeepDomainList(), status.GetForceToKeepDomainList());
  EXPECT_FALSE(read.IsDrawClosureEnabled());
  EXPECT_EQ(read.GetCallJoinToleranceFactor(), 2.5);

  // Writes the older layout by hand, as Stream is not asked for a version. The journal is there
  // only from version 1 on, and the closure and join settings are missing.
  const auto write = [&](short version, int nbOptions) {
    ZavMathStream old;
    old.WriteShort(version, "version");
    old.WriteObject(after), old.WriteObject(before);
    ZavfynBodySystemUtil::StreamSystem(system.get(), old);
    if (version >= 1) ZavfynBodyUtil::StreamJournal(old, nullptr);
    old.WriteBoolean(true, "ClashDetected"), old.WriteLong(1, "SelectedOption"), old.WriteLong(nbOptions);
    for (int i = 0; i < nbOptions; ++i) old.WriteLong(i == 1 ? -1 : 0, "ClashOptionAvailableList");
    return ZavMathStream(old.GetBytes());
  };
  for (const short version : {short{0}, short{1}}) {
    ZavMathStream old = write(version, 2);
    ZavfynBodyClashStatus fromOld;
    fromOld.UnStream(old, scene.factory, &scene.configuration);
    EXPECT_EQ(Compare(fromOld), "equal");
    // What an old record does not hold gets its default: closure drawn, no join, and a factor of
    // 1.
    EXPECT_TRUE(fromOld.IsDrawClosureEnabled());
    EXPECT_FALSE(fromOld.IsCallJoinEnabled());
    EXPECT_EQ(fromOld.GetCallJoinToleranceFactor(), 1);
  }
  // Taken by value because reading moves the stream on, and the elements of the list are constant.
  for (ZavMathStream damaged : {write(6, 5), write(1, 6)}) {
    EXPECT_THROW(read.UnStream(damaged, scene.factory, &scene.configuration), ZavError);
    // The object was filled by the round trip above, so it would differ if a refused record had
    // been read halfway.
    EXPECT_EQ(Compare(read), "equal") << "a refused record changes nothing";
  }
}

TEST_F(ClashStatus, DifferencesAreWrittenDown) {
  ZavfynBodyClashStatus other(after, before, system, nullptr);
  other.SetSelectedClashOption(ZavClashSolver_Union);
  // The first difference does not end the comparison: both are listed, in this order. That one has
  // a journal and the other none is not reported.
  EXPECT_EQ(Compare(other),
            "  Error : Different BodyClashStatus : Not similar selected options.\n"
            "  Error : Different BodyClashStatus : Not similar clash detected.\n");
}

TEST_F(ClashStatus, BodiesAreTakenIntoAnEditOnce) {
  ZavPersistentCellInfra infra(&scene.factory, &scene.configuration);
  ZavfynBodyClashStatus plain(after, before, system, nullptr);
  plain.CreatePersistentBodies(&infra);
  // The second call must add nothing: the edit still has two input bodies, not four.
  plain.CreatePersistentBodies(&infra);
  ZavListPtrZavPersistentBody bodies;
  plain.GetPersistentBodies(bodies);
  ASSERT_EQ(bodies.Size(), 2);
  EXPECT_EQ(bodies[1]->GetBody(), after);
  EXPECT_EQ(infra.GetInputPersistentBodies().Size(), 2);
}
