// What all interface objects have in common: who lives how long, which interfaces an operator has, what is the same
// through each of them.

#include <gtest/gtest.h>

#include <thread>

#include "Builder.h"
#include "IsSolid.h"
#include "ZavHoxnull.h"
#include "ZavIPJexAdvancedOperator.h"
#include "ZavIPJexBRepToDRepOperator.h"
#include "ZavIPJexContextualRedo.h"
#include "ZavIPJexContextualRemove.h"
#include "ZavIPJexDeclarativeOperator.h"
#include "ZavIPJexDefeatureOpe.h"
#include "ZavIPJexManifoldEditor.h"
#include "ZavIPJexRefeatureOpe.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPJexfynAutoPartitioningOpe.h"
#include "ZavIPRiloExtrudeOpe.h"
#include "ZavIPRiloRunnerOperator.h"
#include "ZavIPRiloSelectionAnalyzerOpe.h"
#include "ZavIPRiloShapeAdvancedStampOpe.h"
#include "ZavIPRiloShapeChamferOpe.h"
#include "ZavIPRiloShapeCircularShapeOpe.h"
#include "ZavIPRiloShapeClashStatusOpe.h"
#include "ZavIPRiloShapeCloseOperator.h"
#include "ZavIPRiloShapeCornerFaceOpe.h"
#include "ZavIPRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavIPRiloShapeDRepGroupOpe.h"
#include "ZavIPRiloShapeDraftFaceOpe.h"
#include "ZavIPRiloShapeEraseFaceOpe.h"
#include "ZavIPRiloShapeExtrapolOpe.h"
#include "ZavIPRiloShapeFillOpe.h"
#include "ZavIPRiloShapeFilletOpe.h"
#include "ZavIPRiloShapeOperatorImpl.h"
#include "ZavIPRiloShapeParallelOpe.h"
#include "ZavIPRiloShapePatternDRepCreatorOpe.h"
#include "ZavIPRiloShapeReplaceFaceOpe.h"
#include "ZavIPRiloShapeRunnerOpe.h"
#include "ZavIPRiloShapeSolveClashOpe.h"
#include "ZavIPRiloShapeSolveSystemOpe.h"
#include "ZavIPRiloShapeSplitOpe.h"
#include "ZavIPRiloShapeThicknessFaceOpe.h"
#include "ZavIPRiloShapeTransformFaceOpe.h"
#include "ZavIPRiloShapeValidateOpe.h"
#include "ZavIPRiloShapeVariationalTransformCellOpe.h"
#include "ZavIPRiloTopDeformationOpe.h"
#include "ZavIPRiloVectorialRunnerOperator.h"
#include "ZavMetaClass.h"
#include "ZavRiloShapeTransformFaceOpe.h"

namespace {

// The tests put one kind of edit, a face of the block moved upwards, through the interface objects
// and look at what surrounds it: reference counts, the change from one interface to another, notes
// kept on the operator, interruption and journals. An operator comes from the builder with one
// reference, which Held gives back at the end of its scope or the test releases by hand. Results
// are read after Run has returned 0 and before the last reference goes. The two tests at the end
// run nothing and examine the registered interfaces and the builder itself.
class InterfaceObjects : public BuilderTest {
 protected:
  // Each call makes a new operator whose one reference belongs to the caller. It raises the upper
  // face of the block by 10, from z = 40 to z = 50.
  ZavIPRiloShapeTransformFaceOpe* Move() {
    return builder->CreateRiloShapeTransformFaceOpe(factory, data, block, {FaceAt(block, {50, 30, 40})}, Up(10));
  }
};

// An operator that reports its own destruction. The flag is written from the destructor, so it has
// to outlive the operator; the test declares it first for that reason.
struct Watched : ZavRiloShapeTransformFaceOpe {
  Watched(ZavGeoFactory* factory, const ZavTopData& data, bool& gone)
      : ZavRiloShapeTransformFaceOpe(factory, data, nullptr), gone(gone) {}
  ~Watched() override { gone = true; }
  bool& gone;
};

TEST_F(InterfaceObjects, TakeTheirOperatorWithThem) {
  for (const bool owned : {true, false}) {
    bool gone = false;
    auto op = std::make_unique<Watched>(factory, *data, gone);
    // The interface is told at creation whether it deletes the operator or leaves it alone. It
    // starts with one reference, so AddRef gives 2.
    auto* itf = new ZavIPRiloShapeModifyFaceOperatorImpl(*op, owned ? ZavHoxItfDestr_Delete : ZavHoxItfDestr_Keep);
    EXPECT_EQ(itf->AddRef(), 2u);
    EXPECT_EQ(itf->Release(), 1u);
    EXPECT_FALSE(gone);
    // The interface will delete the operator, so the unique_ptr has to let go of it; otherwise it
    // would be deleted twice. In the other case the unique_ptr deletes it at the end of the turn.
    if (owned) op.release();
    EXPECT_EQ(itf->Release(), 0u);
    // The last Release destroys the operator only if the interface owns it. A kept one is still
    // alive at this point.
    EXPECT_EQ(gone, owned);
  }
}

TEST_F(InterfaceObjects, AnswerForAllInterfacesOfTheirOperator) {
  auto move = Held(Move());
  EXPECT_EQ(&move->GetItfMetaClass(), &ZavIPRiloShapeTransformFaceOpe::ItfMetaClass);
  auto base = Ask<ZavIPRiloShapeModifyFaceOperator>(*move, IID_ZavIPRiloShapeModifyFaceOperator);
  EXPECT_EQ(base.get(), move.get()) << "it is one itself";
  // An interface that the operator does not have gives null, and so does an identifier that
  // belongs to none.
  EXPECT_FALSE(Ask<ZavIPRiloShapeSplitOpe>(*move, IID_ZavIPRiloShapeSplitOpe));
  EXPECT_FALSE(Ask<ZavHoxVirtualItf>(*move, GUID{1, 2, 3, {}}));
  EXPECT_EQ(move->IsTopological(), move.get());

  // Another object for the same operator, which stays as long as one of them does.
  auto runner = Ask<ZavIPJexRunnerOperator>(*move, IID_ZavIPJexRunnerOperator);
  // Each interface is asked of the one before, which shows that they can be reached from one
  // another and not only from the first object.
  auto live = Ask<ZavIPRiloRunnerOperator>(*runner, IID_ZavIPRiloRunnerOperator);
  auto several = Ask<ZavIPRiloVectorialRunnerOperator>(*live, IID_ZavIPRiloVectorialRunnerOperator);
  ASSERT_TRUE(runner && live && several);
  // Both have to go, as they are the same object. From here on only the other interfaces keep the
  // operator alive, and the run below would fail without it.
  base = {}, move = {};
  EXPECT_EQ(live->AppendTransfo({}, Up(1)), E_NOTIMPL);
  EXPECT_TRUE(several->IsInMultiBodiesContext());
  ASSERT_EQ(runner->Run(), 0);
  // The upper face went from 40 to 50, so the volume is 100 * 60 * 50 = 300000, still with 6
  // faces.
  EXPECT_TRUE(IsSolid(runner->GetResult(), 300000, 6));
  ASSERT_TRUE(runner->GetCMJournal());
  ZavListPtrZavBody results, inputs, untouched;
  several->GetBodyResults(results), runner->GetInputBodies(inputs, untouched);
  EXPECT_EQ(results, ZavListPtrZavBody{runner->GetResult()});
  // The size is asserted first because the next line takes element 1, the first in these lists.
  ASSERT_EQ(inputs.Size(), 1);
  EXPECT_TRUE(inputs[1]->Contains(FaceAt(block, {50, 30, 40})));
}

// An object that stands for nothing, as one is that outlived a kept operator.
TEST_F(InterfaceObjects, WithoutOperatorAnswerNeutrally) {
  // It lives on the stack, so its counts are fixed at 1 and nothing deletes it. Its internal data
  // is as the default constructor leaves it, with no operator set.
  struct Empty : ZavHoxVirtualItf {
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    unsigned long AddRef() override { return 1; }
    unsigned long Release() override { return 1; }
    const ZavHoxItfMetaClass& GetItfMetaClass() const override { return ZavIPJexVirtual::ItfMetaClass; }
    ZavHoxItfInternalData& GetInternalData() override { return data; }
    ZavHoxItfInternalData data;
  } empty;
  const auto op = Held(new ZavIPRiloShapeOperatorImpl(empty));
  // Each of the four calls below is counted once, hence `before + 4` at the end. A call added
  // between the two counts changes that sum.
  const int before = ZavHoxnullCount();
  // Without an operator Run returns 0, the same value as after success, so the number alone does
  // not show that nothing was run.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  EXPECT_EQ(op->IsTopological(), nullptr);
  op->SetPreviewMode(true);
  EXPECT_EQ(ZavHoxnullCount(), before + 4);
}

TEST_F(InterfaceObjects, CarryWhatProgramsNoteOnOperators) {
  // The second operator serves only to show that two of them never share a session identifier.
  const auto move = Held(Move()), other = Held(Move());
  const ZavString mine("mine");
  // Until a program sets its own, an operator carries the default identifier that the builder
  // reports for its kind.
  EXPECT_EQ(*move->GetOperatorId(), *builder->GetRiloShapeTransformFaceOpeDefaultOperatorId());
  move->SetOperatorId(mine);
  EXPECT_EQ(*move->GetOperatorId(), "mine");
  EXPECT_NE(move->GetSessionIdentifier(), other->GetSessionIdentifier());
  short status = 0, detail = 0;
  move->SetResultStatus(3, 4), move->GetResultStatus(status, detail);
  EXPECT_EQ(std::pair(status, detail), std::pair(short(3), short(4)));
  EXPECT_EQ(move->GetFreezeMode(), 1);
  EXPECT_EQ(move->CreateCellTracker(), nullptr) << "off";
  // The tracker is switched on before the run and fetched after it. While it was off, the line
  // above got null.
  move->EnableCellTracker(true);
  const ZavError* reason = nullptr;
  // There is no result before the run, so the answer is no; the same question is asked again
  // afterwards.
  EXPECT_FALSE(move->HasConsistentResult(reason));

  ASSERT_EQ(move->Run(), 0);
  EXPECT_TRUE(move->HasConsistentResult(reason));
  ZavListPtrZavCell origins;
  const auto tracker = move->CreateCellTracker();
  ASSERT_TRUE(tracker);
  // The face is looked up at z = 50 in the result and traced back to the one at z = 40 in the
  // block.
  tracker->GetOrigins(FaceAt(move->GetResult(), {50, 30, 50}), origins);
  EXPECT_EQ(origins, ZavListPtrZavCell{FaceAt(block, {50, 30, 40})});
  ZavHoxJournalList copy;
  // This form returns the same body and also fills the given journal, with as many items as the
  // operator's own.
  EXPECT_EQ(move->GetResult(&copy), move->GetResult());
  EXPECT_EQ(copy.GetNbItems(), move->GetJournal()->GetNbItems());
  EXPECT_EQ(move->BasicCheckJournal(nullptr), 0);
  EXPECT_EQ(move->GetWarning(), nullptr);
  auto* remark = new ZavHoxDiagnosis("Remark");
  // The operator holds its own reference to the warning, which can therefore still be read after
  // the test has given up the one from `new`.
  move->AppendWarning(remark), remark->Release();
  ASSERT_TRUE(move->GetWarning());
  EXPECT_EQ(move->GetWarning()->GetKey(), "Remark");
  move->RemoveAllWarning();
  EXPECT_EQ(move->GetWarning(), nullptr);
}

TEST_F(InterfaceObjects, RunsCanBeStopped) {
  const auto move = Held(Move());
  // A callback that returns 1 stops the run, which then ends with an error and without a result.
  move->EnableInterrupt([](int, int) -> unsigned char { return 1; });
  EXPECT_NE(move->Run(), 0);
  EXPECT_EQ(move->GetResult(), nullptr);
  // With the callback removed the same operator can run again, and the earlier stop leaves no
  // trace in its return value.
  move->EnableInterrupt(nullptr);
  EXPECT_EQ(move->Run(), 0);
}

// It uses no fixture: every thread makes its own scene and its own builder, so the threads share
// no objects of the test but the array of volumes.
TEST(InterfaceThreads, RunTheirOwnOperators) {
  const auto edit = [](double height, double& volume) {
    Scene scene;
    void* found = nullptr;
    // If there is no builder the thread ends with its volume at 0, and the comparison after the
    // joins fails.
    if (FAILED(ZavFillDictionary::Create("ZavHoxObjectBuilder", IID_ZavIPJexDeclOpeItfBldr, &found))) return;
    // Take adopts the reference that came with the pointer, so the builder is released when the
    // thread's function ends.
    const auto builder = SharedPtr<ZavIPJexDeclOpeItfBldr>::Take(static_cast<ZavIPJexDeclOpeItfBldr*>(found));
    ZavBody* block = scene.Block(100, 60, 40);
    // Each of the ten edits starts from the same block, not from the result before, so all add the
    // same volume.
    for (int i = 0; i < 10; ++i) {
      auto* move = builder->CreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block,
                                                            {FaceAt(block, {50, 30, 40})}, Up(height));
      // The volume is taken before the operator is released, as its result is not to be used
      // afterwards.
      if (move->Run() == 0) volume += Volume(move->GetResult());
      move->Release();
    }
  };
  double volumes[4] = {};
  std::vector<std::thread> threads;
  // The heights are 10, 20, 30 and 40. A thread copies its arguments, so `std::ref` is needed to
  // reach the array. Each thread writes to its own element, which makes a lock unnecessary.
  for (int i = 0; i < 4; ++i) threads.emplace_back(edit, 10. * i + 10, std::ref(volumes[i]));
  // Only after all threads are joined may the volumes be read.
  for (std::thread& thread : threads) thread.join();
  // The first thread raises 40 to 50 and sums 10 * 6000 * 50 = 3000000; the last reaches 80 and
  // sums 4800000.
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(volumes[i], 10 * 6000 * (50 + 10 * i), 0.01);
}

// Through the interface and directly: the same faces, the same journal.
TEST_F(InterfaceObjects, ChangeNothingOfAnEdit) {
  ZavBody* round = scene.Drilled(scene.Filleted(block, {{100, 0, 20}}, 5), {{50, 30, 8}});
  // This side borders on the rounded edge, so the edit involves more than one plain face.
  const ZavListPtrZavFace side{FaceAt(round, {100, 30, 20})};
  ZavHoxJournalList journals[2];
  int faces[2];
  double volumes[2];
  for (const int way : {0, 1}) {
    // Each way gets its own data with its own journal. With a shared one the items of both runs
    // would be mixed and could not be compared.
    ZavTopData own(&scene.configuration, &journals[way]);
    own.SetDRepBehavior(&scene.behavior);
    const auto direct = ZavCreateRiloShapeTransformFaceOpe(factory, &own, round, side, By(10, 0));
    const auto itf = Held(builder->CreateRiloShapeTransformFaceOpe(factory, &own, round, side, By(10, 0)));
    // Both operators are made in every turn but only one is run: the direct one at 0, the one
    // behind the interface at 1.
    ASSERT_EQ(way ? itf->Run() : direct->Run(), 0);
    ZavBody* result = way ? itf->GetResult() : direct->GetResult();
    faces[way] = FaceCount(result), volumes[way] = Volume(result);
  }
  EXPECT_EQ(faces[0], faces[1]);
  EXPECT_DOUBLE_EQ(volumes[0], volumes[1]);
  const ZavHoxJournalItem *a = nullptr, *b = nullptr;
  // Next gives the first item for a null pointer and null after the last. The loop stops with the
  // shorter journal, so surplus items in the other are noticed only by comparing the counts below.
  while ((a = journals[0].Next(a)) && (b = journals[1].Next(b))) {
    EXPECT_EQ(a->GetType(), b->GetType());
    EXPECT_EQ(a->GetFirstObjs(), b->GetFirstObjs());
  }
  EXPECT_EQ(journals[0].GetNbItems(), journals[1].GetNbItems());
}

TEST_F(InterfaceObjects, AreFoundByIdentifierWithTheInterfaceThatTheyExtend) {
  // The rows refer to the identifiers and do not copy them. The base is the direct one: from the
  // extrude interface the rows lead over transform face, modify face, vectorial, shape, persistent
  // and top operator to ZavIPJexVirtual, one step per row.
  const struct {
    const GUID &interface, &base;
  } rows[] = {
      {IID_ZavIPJexTopOperator, IID_ZavIPJexVirtual},
      {IID_ZavIPJexPersistentOperator, IID_ZavIPJexTopOperator},
      {IID_ZavIPJexAdvancedOperator, IID_ZavIPJexTopOperator},
      {IID_ZavIPJexBRepToDRepOperator, IID_ZavIPJexTopOperator},
      {IID_ZavIPJexContextualRedo, IID_ZavIPJexTopOperator},
      {IID_ZavIPJexContextualRemove, IID_ZavIPJexTopOperator},
      {IID_ZavIPJexDeclarativeOperator, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPJexDefeatureOpe, IID_ZavIPJexPersistentOperator},
      {IID_ZavIPRiloExtrudeOpe, IID_ZavIPRiloShapeTransformFaceOpe},
      {IID_ZavIPRiloRunnerOperator, IID_ZavIPJexVirtual},
      {IID_ZavIPRiloSelectionAnalyzerOpe, IID_ZavIPJexAdvancedOperator},
      {IID_ZavIPRiloShapeAdvancedStampOpe, IID_ZavIPRiloShapeOperator},
      {IID_ZavIPRiloShapeChamferOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeCircularShapeOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeClashStatusOpe, IID_ZavIPJexAdvancedOperator},
      {IID_ZavIPRiloShapeCloseOperator, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeCornerFaceOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeDRepDependencyUpdaterOpe, IID_ZavIPRiloShapeOperator},
      {IID_ZavIPRiloShapeDRepGroupOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeDraftFaceOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeEraseFaceOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeExtrapolOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeFillOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeFilletOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeModifyFaceOperator, IID_ZavIPRiloShapeVectorialOperator},
      {IID_ZavIPRiloShapeOperator, IID_ZavIPJexPersistentOperator},
      {IID_ZavIPRiloShapeParallelOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapePatternDRepCreatorOpe, IID_ZavIPJexTopOperator},
      {IID_ZavIPRiloShapeReplaceFaceOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeRunnerOpe, IID_ZavIPRiloShapeVectorialOperator},
      {IID_ZavIPRiloShapeSolveClashOpe, IID_ZavIPRiloShapeVectorialOperator},
      {IID_ZavIPRiloShapeSolveSystemOpe, IID_ZavIPRiloShapeVectorialOperator},
      {IID_ZavIPRiloShapeSplitOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeThicknessFaceOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeTransformFaceOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeValidateOpe, IID_ZavIPRiloShapeOperator},
      {IID_ZavIPRiloShapeVariationalTransformCellOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloShapeVectorialOperator, IID_ZavIPRiloShapeOperator},
      {IID_ZavIPRiloTopDeformationOpe, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPRiloVectorialRunnerOperator, IID_ZavIPJexVirtual},
      {IID_ZavIPJexManifoldEditor, IID_ZavIPRiloShapeModifyFaceOperator},
      {IID_ZavIPJexRefeatureOpe, IID_ZavIPJexTopOperator},
      {IID_ZavIPJexfynAutoPartitioningOpe, IID_ZavIPJexPersistentOperator},
  };
  int row = 0;
  for (const auto& [interface, base] : rows) {
    // Rows are numbered from 1 in the order of the table, so a failure can be matched to its line.
    SCOPED_TRACE(++row);
    const ZavHoxItfMetaClass* found = ZavHoxItfMetaClass::Find(interface);
    // Both must exist before the base's identifier is read. An interface that is not registered
    // ends the test at its row.
    ASSERT_TRUE(found && found->GetBase());
    EXPECT_EQ(found->GetBase()->GetIdentifier(), base);
  }
  // The table compares identifiers only with each other and would still pass if this one changed.
  // The written-out value fixes it.
  EXPECT_EQ(IID_ZavIPJexVirtual, (GUID{0xeafc7e7d, 0x2b8b, 0x5673, {0xa9, 0x04, 0x7d, 0x56, 0xee, 0x4b, 0x22, 0x41}}))
      << "programs have stored it";
}

TEST_F(InterfaceObjects, ComeFromABuilderThatKnowsItsName) {
  EXPECT_STREQ(builder->IsA(), "ZavIPJexDeclOpeItfBldrImpl");
  EXPECT_TRUE(builder->IsAKindOf("ZavIPJexDeclOpeItfBldr"));
  // This is the name under which the dictionary creates the builder in the test with threads, not
  // the name of its class.
  EXPECT_EQ(builder->GetMetaObject()->GetLateType(), "ZavHoxObjectBuilder");
  // Without a body the method gives null and throws nothing.
  EXPECT_EQ(builder->CreateRefeatureOpe(factory, data, nullptr), nullptr);
}

}  // namespace
