// Operators that run as one over body systems.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "IsSolid.h"
#include "Recognised.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPJexTopMultiResult.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeFillOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeParallelOpe.h"
#include "ZavRiloShapeRunnerOpe.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynTransformFaceContext.h"

namespace {

// Each test builds operators on bodies as they stand before anything runs, hands them to one
// runner together with the body systems that hold those bodies, and runs them in the order of the
// list. The runner then has to carry faces and edges named on the input over to what earlier
// operators made of them, and to put the results into the systems. Tests read these through
// GetBody: 2 for wires, 3 for skins, 4 for solids. GoogleTest makes a new fixture for each test,
// so edits to the part don't carry over to the next one.
class Runner : public testing::Test {
 protected:
  // The members are initialized before this body runs, so the block already exists when the
  // behavior is set on the data that the runners get.
  Runner() { scene.topData.SetDRepBehavior(&scene.behavior); }
  // The face is looked up at once, on the body as it is now. Points in the tests are therefore
  // places on the input, even where an earlier operator will have moved the face by the time this
  // one runs.
  std::unique_ptr<ZavRiloShapeOperator> Move(ZavBody* body, const ZavMathPoint& face, const ZavMathVector& by) {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, body, ZavListPtrZavFace{FaceAt(body, face)},
                                              ZavMathTransformation(by));
  }
  std::unique_ptr<ZavRiloShapeOperator> Round(ZavBody* body, const ZavMathPoint& edge, double radius) {
    auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &data, body);
    ZavDynFilletRadius value(radius);
    fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(body, edge)}, {&value}));
    return fillet;
  }
  // The runner gets bare pointers, so the operators and systems stay with the caller and must be
  // there for as long as it runs them.
  std::unique_ptr<ZavRiloShapeRunnerOpe> Run(const ZavListPtr<ZavRiloShapeOperator>& operators,
                                             const ZavListPtrZavRiloShapeBodySystem& systems) {
    return ZavCreateRiloShapeRunnerOpe(&scene.factory, &scene.topData, operators, systems, true, false);
  }
  // Asks the factory for the bodies it holds, so that tests can tell whether a run left some
  // behind.
  ZavListPtrZavBody Bodies() const {
    ZavListPtrZavBody bodies;
    scene.factory.GetBodies(bodies);
    return bodies;
  }

  Scene scene;
  // The operators write here, while the runner works with the data of the scene. Tests that follow
  // a face through the whole run look in the journal of the scene instead.
  ZavHoxJournalList journal{&scene.configuration};  // of the sons
  ZavTopData data{&scene.configuration, &journal};
  ZavBody* block = scene.Block(100, 60, 40);
  // The four places are read back as GetBody(1) to GetBody(4); the block goes into the last one,
  // for solids.
  ZavRiloShapeBodySystem part{nullptr, nullptr, nullptr, block};
};

// The face moves out by 10, then its upright edge is rounded where it is now.
TEST_F(Runner, OperatorsGoOnFromWhatEarlierOnesMade) {
  auto move = Move(block, {100, 30, 20}, {10, 0, 0}), round = Round(block, {100, 0, 20}, 5);
  auto runner = Run({move.get(), round.get()}, {&part});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  ZavBody* result = part.GetBody(4);
  // The block becomes 110 x 60 x 40 = 264000. Rounding an edge of length 40 with radius 5 takes
  // away (1 - pi/4) * 25 * 40 = 214.602, which leaves 263785.398. The round is the seventh face.
  EXPECT_TRUE(IsSolid(result, 263785.398, 7));
  EXPECT_EQ(runner->GetResult(), result);
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(FaceAt(block, {100, 30, 20}), images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(result, {110, 30, 20})}) << "one journal for both";
  // The runner goes first because it was given pointers to the other two. Only with all three gone
  // can the list of bodies show what remains for good.
  runner.reset(), move.reset(), round.reset();
  EXPECT_EQ(Bodies(), (ZavListPtrZavBody{block, result})) << "those in between are gone";
}

// The values of features are found anew, whether anybody had recognised these on the input or not.
TEST_F(Runner, NewValuesOfFeaturesComeAfterOtherEdits) {
  // The middle of the round: its axis is at (5, 5), and the point lies 5 * sqrt(0.5) from it along
  // x and along y, so both are about 1.464.
  const double inCorner = 5 * (1 - std::sqrt(0.5));
  for (const bool isKnown : {false, true}) {
    ZavBody* body = scene.Filleted(block, {EdgeAt{0, 0, 20}}, 5);
    // Everything below must use the body that comes back, since faces are looked up on it and the
    // system has to hold the same body that the operators name.
    if (isKnown) body = Recognised(scene, body);
    ZavRiloShapeBodySystem system{nullptr, nullptr, nullptr, body};
    const auto move = Move(body, {50, 30, 0}, {0, 0, -10});
    // The editor is made on the body before the move, and its new radius is set before the run.
    // The runner has to bring that value to the body that the move leaves.
    const auto editor = ZavCreateManifoldEditor(&scene.factory, &data, body);
    ASSERT_EQ(editor->RetrieveManifoldUpdaters(ZavListPtrZavFace{FaceAt(body, {inCorner, inCorner, 20})}), S_OK);
    ZavListPtrZavManifoldParameter values;
    editor->GetManifoldParameters(values);
    for (ZavManifoldParameter* value : values)
      if (value->GetKey() == ZavManifoldParameter::FilletRadius) value->GetAsValue()->SetValue(8);
    const auto runner = Run({move.get(), editor.get()}, {&system});
    ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
    // The bottom goes down by 10, so the height is 50. The round of radius 8 takes (1 - pi/4) * 64
    // = 13.735 from the base of 6000, giving about 299313.27. A radius still at 5 would give more.
    const double wanted = (100 * 60 - (1 - std::numbers::pi / 4) * 64) * 50;
    EXPECT_NEAR(Volume(system.GetBody(4)), wanted, 1e-3) << isKnown;
    ZavMathStream record;
    runner->WriteInput(record);
    // The replay must reach the same volume, so the record has to hold the changed radius as well
    // as the move.
    EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeRunner), wanted, 1e-3) << isKnown;
  }
}

// A ceiling goes up, then the block goes up to it: the second operator edits another body than the first one.
TEST_F(Runner, OperatorsGoOnFromWhatTheyOnlyRead) {
  ZavBody* upper = scene.Block({-10, -10, 60}, {110, 70, 80});
  // The sheet is the underside of the upper block at height 60. It reaches 10 beyond the block on
  // each side, so it covers the whole top that goes up to it.
  ZavBody* ceiling = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(upper, {50, 30, 60})}, upper);
  ZavRiloShapeBodySystem skin(nullptr, nullptr, ceiling, nullptr);
  auto move = Move(ceiling, {50, 30, 60}, {0, 0, 10});
  auto upTo = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, block, {FaceAt(block, {50, 30, 40})},
                                                 By(0, 0, 1), ZavRiloShapeRevolPrismMode_Prism);
  upTo->SetUpToBody(By(0, 0, 1), ceiling);
  auto runner = Run({move.get(), upTo.get()}, {&skin, &part});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  // The ceiling ends at 70, hence 100 * 60 * 70 = 420000. Had the second operator read the ceiling
  // as it was at first, the block would stop at 60 with 360000.
  EXPECT_TRUE(IsSolid(part.GetBody(4), 420000, 6));
}

// A bar gets wider and cuts a slot right through the top of a block; both pieces of the top go up.
TEST_F(Runner, FacesThatWereCutMoveWhole) {
  ZavBody* bar = scene.Block({45, -10, 30}, {55, 70, 60});
  ZavRiloShapeBodySystem tool(nullptr, nullptr, nullptr, bar);
  // The top is named by a point on one side of the later slot, while it is still one face. After
  // the cut it is two, and both have to rise.
  const auto wider = Move(bar, {55, 30, 45}, {5, 0, 0}), top = Move(block, {90, 30, 40}, {0, 0, 5});
  const auto cut = ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &data, block, bar, ZavClashSolver_Difference);
  const auto runner = Run({wider.get(), cut.get(), top.get()}, {&part, &tool});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  // The bar spans 45 to 60 in x after it is widened, and its bottom is at 30. With the top at 45
  // the slot is 15 wide and 15 deep: 270000 - 13500 = 256500. A top that rose on one side only
  // would give less. The ten faces are the bottom, four outer sides, two pieces of the top, and
  // the floor and two walls of the slot.
  EXPECT_TRUE(IsSolid(part.GetBody(4), 100 * 60 * 45 - 15 * 60 * 15, 10)) << "in the system of the part";
  // The bar was used up by the cut, so its system is left without a solid.
  EXPECT_EQ(tool.GetBody(4), nullptr);
}

// Two like blocks beside a plane of symmetry: a side moves, then the top.
TEST_F(Runner, RecordsKnowTheBodiesInSession) {
  ZavWumBaseServices symmetry;
  symmetry.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {1, 0, 0}));
  ZavBody* like = scene.Block({-100, 0, 0}, {0, 60, 40});
  ZavRiloShapeBodySystem other(nullptr, nullptr, nullptr, like);
  const auto side = Move(block, {100, 30, 20}, {10, 0, 0}), top = Move(block, {50, 30, 40}, {0, 0, 10});
  const auto runner = Run({side.get(), top.get()}, {&part, &other});
  // The symmetry and the systems in session are given before the run, and the record written
  // afterwards has to bring both back.
  runner->SetWumBaseServices(&symmetry);
  runner->SetAllBodySystemsInSession({&part, &other});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  // Both operators name faces of one block only. That one becomes 110 x 60 x 50 = 330000, and its
  // mirror image the same, so the result holds 660000.
  EXPECT_NEAR(Volume(runner->GetResult()), 660000, 0.01);
  ZavMathStream record;
  runner->WriteInput(record);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeRunner), 660000, 0.01);
}

// An operator that a program has written itself, and that this library knows by its interface alone.
struct OwnOperator : ZavIPJexRunnerOperator {
  // Hands out several results one by one. It has no count of its own: queries and references go to
  // the operator, so that both interfaces behave as one object, as COM asks.
  struct Results : ZavIPJexTopMultiResult {
    explicit Results(OwnOperator& op) : op(op) {}
    HRESULT QueryInterface(const GUID& identifier, void** object) override {
      return op.QueryInterface(identifier, object);
    }
    unsigned long AddRef() override { return op.AddRef(); }
    unsigned long Release() override { return op.Release(); }
    const ZavHoxItfMetaClass& GetItfMetaClass() const override { return ZavIPJexVirtual::ItfMetaClass; }
    ZavHoxItfInternalData& GetInternalData() override { return op.data; }
    int GetNumberOfResults() override { return op.made.Size(); }
    void BeginningResult() override { at = 1; }
    // Lists count from 1, and BeginningResult already stands on the first result. With two bodies
    // the first call moves to 2 and returns true, the next one moves to 3 and returns false.
    bool NextResult() override { return ++at <= op.made.Size(); }
    ZavBody* GetLiveResult(ZavHoxJournalList*) override { return op.made[at]; }
    OwnOperator& op;
    int at = 1;
  };
  // The interface for several results is offered only when there is more than one. With a single
  // body the caller has to make do with GetResult.
  HRESULT QueryInterface(const GUID& identifier, void** object) override {
    *object = identifier == IID_ZavIPJexRunnerOperator                      ? static_cast<void*>(this)
              : identifier == IID_ZavIPJexTopMultiResult && made.Size() > 1 ? &results
                                                                            : nullptr;
    // A pointer that is handed out counts as one more holder, so whoever asked has to release it.
    return *object ? (AddRef(), S_OK) : E_NOINTERFACE;
  }
  unsigned long AddRef() override { return ++holders; }
  // Nothing is deleted at zero, because the test keeps the object on its stack.
  unsigned long Release() override { return --holders; }
  const ZavHoxItfMetaClass& GetItfMetaClass() const override { return ZavIPJexRunnerOperator::ItfMetaClass; }
  ZavHoxItfInternalData& GetInternalData() override { return data; }
  int Run() override { return made.IsEmpty() ? E_FAIL : 0; }
  ZavBody* GetResult() override { return made[1]; }
  ZavHoxJournalList* GetCMJournal() override { return nullptr; }
  // The input goes into the first list, for bodies that the result takes the place of; the second
  // list is left as it came.
  void GetInputBodies(ZavListPtrZavBody& replaced, ZavListPtrZavBody&) override { replaced.Append(input); }

  ZavBody* input = nullptr;
  ZavListPtrZavBody made;
  // Starts at 1 for the test itself, so the count is back at 1 once others have released all they
  // took.
  unsigned long holders = 1;
  ZavHoxItfInternalData data;
  Results results{*this};
};

TEST_F(Runner, ProgramsBringOperatorsOfTheirOwn) {
  OwnOperator own;
  own.input = block;
  const ZavListPtrZavBody halves{scene.Block({0, 0, 0}, {40, 60, 40}), scene.Block({60, 0, 0}, {100, 60, 40})};
  // One result, then two, then none, which makes Run of the operator return E_FAIL.
  for (const ZavListPtrZavBody& made : {ZavListPtrZavBody{halves[1]}, halves, ZavListPtrZavBody()}) {
    own.made = made;
    ZavRiloShapeBodySystem system(nullptr, nullptr, nullptr, block);
    auto runner = ZavCreateRiloShapeRunnerOpe(&scene.factory, &scene.topData, ZavListPtr<ZavHoxVirtualItf>{&own},
                                              {&system}, true, false);
    EXPECT_EQ(runner->Run() == 0, !made.IsEmpty()) << runner->GetLastErrorText();
    EXPECT_EQ(system.GetBody(4) == block, made.IsEmpty());
    // Each half is 40 x 60 x 40 = 96000, so one gives 96000 and two together 192000. After the
    // failure the system still holds the block with 240000.
    EXPECT_NEAR(Volume(system.GetBody(4)), made.IsEmpty() ? 240000 : made.Size() * 96000, 0.01);
    runner.reset();
    // The runner must have given back each reference by the time it is destroyed, after a failed
    // run too.
    EXPECT_EQ(own.holders, 1u);
  }
}

TEST_F(Runner, AFailureLeavesEverythingAsItWas) {
  // A radius of 65 can't fit on a block that is 60 wide, so the second operator fails after the
  // first one has already worked.
  const auto move = Move(block, {100, 30, 20}, {10, 0, 0}), tooLarge = Round(block, {100, 0, 20}, 65);
  const ZavListPtrZavBody before = Bodies();
  const auto failing = Run({move.get(), tooLarge.get()}, {&part});
  EXPECT_EQ(failing->Run(), 1);
  EXPECT_FALSE(failing->GetLastErrorText().empty());
  EXPECT_EQ(failing->GetResult(), nullptr);
  EXPECT_EQ(part.GetBody(4), block);
  EXPECT_LE(Bodies().Size(), before.Size() + 1) << "what the first operator knows of the block";
  // The move did succeed, but its result is taken back with the rest. That lets the same operator
  // go into another runner below.
  EXPECT_EQ(move->GetResult(), nullptr);

  const auto round = Round(block, {100, 0, 20}, 5);
  const auto runner = Run({move.get(), round.get()}, {&part});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  EXPECT_TRUE(IsSolid(part.GetBody(4), 263785.398, 7));
  // A second run must not go on from the first result: the side would then be at 120 instead of
  // 110.
  ASSERT_EQ(runner->Run(), 0) << "from the same bodies again";
  EXPECT_TRUE(IsSolid(part.GetBody(4), 263785.398, 7));
}

// What an operator only reads stays in its system; what went into the result leaves, also another system.
TEST_F(Runner, BodiesThatWereReadStayAndOthersLeave) {
  struct Row {
    const char* what;
    std::function<std::unique_ptr<ZavRiloShapeOperator>()> make;
    // Volume of the solid in the system of the block, volume of the solid in the system of the
    // boss, and area of the skin in the system of the block; 0 stands for no body.
    double volumeHere, volumeThere, skins;
  };
  // A cube of side 10 that stands on top of the block, with a volume of 1000.
  ZavBody* boss = scene.Block({10, 10, 40}, {20, 20, 50});
  const auto along = [&] {
    auto parallel = ZavCreateRiloShapeParallelOpe(&scene.factory, &data);
    parallel->AppendFaces(block, ZavListPtrZavCell{FaceAt(block, {50, 30, 40})}, 5, 1);
    return parallel;
  };
  // Without a list of faces the whole body is transformed, and the copy stands clear of the block
  // at 200.
  const auto copy = [&] { return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, block, By(200, 0)); };
  const auto paste = [&] {
    return ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, boss, block, Up(0),
                                              ZavfynTransformFaceContext::FullDomain);
  };
  const auto unite = [&] {
    return ZavCreateRiloShapeSingleBooleanOpe(&scene.factory, &data, block, boss, ZavClashSolver_Union);
  };
  // The skin has the area of the top, 100 * 60 = 6000. The copy doubles 240000 within the same
  // system. Pasting and uniting both add the 1000 of the boss to the block and empty the other
  // system.
  for (const Row& row : {Row{"a skin along it", along, 240000, 1000, 6000}, Row{"a copy of it", copy, 480000, 1000, 0},
                         Row{"a boss pasted onto it", paste, 241000, 0, 0}, Row{"a union", unite, 241000, 0, 0}}) {
    SCOPED_TRACE(row.what);
    // The systems are made anew for each row because a run changes what they hold, while the block
    // and the boss are used again.
    ZavRiloShapeBodySystem here(nullptr, nullptr, nullptr, block), there(nullptr, nullptr, nullptr, boss);
    const auto op = row.make();
    const auto runner = Run({op.get()}, {&here, &there});
    ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
    EXPECT_NEAR(Volume(here.GetBody(4)), row.volumeHere, 0.01);
    EXPECT_NEAR(there.GetBody(4) ? Volume(there.GetBody(4)) : 0, row.volumeThere, 0.01);
    EXPECT_NEAR(here.GetBody(3) ? Area(here.GetBody(3)) : 0, row.skins, 0.01);
  }
}

TEST_F(Runner, FilledWiresBecomeTheBordersOfTheirFaces) {
  const ZavBody* other = scene.Block({200, 0, 0}, {250, 60, 40});
  ZavListPtrZavEdge rims[2];
  FaceAt(block, {50, 30, 40})->GetLoopEdges(1, rims[0]);
  FaceAt(other, {225, 30, 40})->GetLoopEdges(1, rims[1]);
  // Both rims go into one wire body with a domain each, so that the test can tell a wire that was
  // used from one that was not.
  ZavBody* wires = ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(
      {ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(rims[0])),
       ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(rims[1]))});
  for (const size_t filled : {1, 2}) {
    auto fill = ZavCreateRiloShapeFillOpe(&scene.factory, &data);
    for (size_t i = 0; i < filled; i++) fill->AppendEdgeSet({wires}, rims[i], {0, 0, 0, 0});
    ZavRiloShapeBodySystem system(nullptr, wires, nullptr, nullptr);
    const auto runner = Run({fill.get()}, {&system});
    ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
    // With one rim filled, the other wire stays as a single domain. With both filled, there may be
    // no wire body left at all, which counts as 0.
    EXPECT_EQ(system.GetBody(2) ? system.GetBody(2)->GetNbDomains() : 0, 2 - static_cast<int>(filled));
    EXPECT_EQ(system.GetBody(3)->GetNbDomains(), static_cast<int>(filled));
  }
}

TEST_F(Runner, ASkinStaysBesideTheOneThatIsMadeFromIt) {
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract({FaceAt(block, {50, 30, 40})}, block);
  ZavRiloShapeBodySystem system(nullptr, nullptr, skin, nullptr);
  auto parallel = ZavCreateRiloShapeParallelOpe(&scene.factory, &data);
  parallel->AppendFaces(skin, ZavListPtrZavCell{FaceAt(skin, {50, 30, 40})}, 5, 1);
  const auto runner = Run({parallel.get()}, {&system});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  // One domain is the skin that was read and the other is the new one, since both share the place
  // for skins in the system.
  EXPECT_EQ(system.GetBody(3)->GetNbDomains(), 2);
}

// The skin runs along the block as it is after the move, and both are there.
TEST_F(Runner, WhatAnEarlierOperatorMadeIsStillThereAfterItWasRead) {
  const auto move = Move(block, {50, 30, 40}, {0, 0, 10});
  const auto along = ZavCreateRiloShapeParallelOpe(&scene.factory, &data);
  // The top is named at height 40, before the move. The runner has to lead this to the face at 50.
  along->AppendFaces(block, ZavListPtrZavCell{FaceAt(block, {50, 30, 40})}, 5, 1);
  const auto runner = Run({move.get(), along.get()}, {&part});
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  EXPECT_TRUE(IsSolid(part.GetBody(4), 300000, 6));
  ASSERT_TRUE(part.GetBody(3));
  // The skin may lie on either side of the moved top, at 45 or 55, so only the distance of 5 is
  // checked. A skin made from the top at 40 would fail this.
  EXPECT_NEAR(std::abs(FaceAt(part.GetBody(3), {50, 30, 50})->GetInnerPoint().GetZ() - 50), 5, 1e-6);
  ZavListPtrZavGeometry images;
  runner->GetBodyJournal()->FindLasts(block, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{part.GetBody(4)}) << "the skin is new beside it";
}

// What is constrained to the moved face follows it; here nothing is.
TEST_F(Runner, ConstraintsFollow) {
  const auto move = Move(block, {100, 30, 20}, {10, 0, 0});
  const auto runner = Run({move.get()}, {&part});
  // The mode is set before the run. With nothing constrained the outcome equals a plain move: 110
  // * 60 * 40 = 264000.
  runner->SetVariationalMode();
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  EXPECT_TRUE(IsSolid(part.GetBody(4), 264000, 6));
}

TEST_F(Runner, PreviewsShowTheNewestValues) {
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, block,
                                                       ZavListPtrZavFace{FaceAt(block, {100, 30, 20})}, By(1, 0));
  const auto round = Round(block, {100, 0, 20}, 5);
  // The last argument is true here, where the helper of the fixture passes false; a runner made
  // this way offers nothing to record, as the end of the test checks.
  const auto runner =
      ZavCreateRiloShapeRunnerOpe(&scene.factory, &scene.topData, {move.get(), round.get()}, {&part}, true, true);
  // Going back from 20 to 10 shows that each run starts from the input. Each unit of x adds 60 *
  // 40 = 2400, and the round takes 214.602 whatever x is.
  for (const double x : {1., 20., 10.}) {
    move->SetMathTransformation(By(x, 0));
    ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
    EXPECT_NEAR(Volume(part.GetBody(4)), 239785.398 + 2400 * x, 0.01);
  }
  short first = 0, second = 0;
  EXPECT_EQ(runner->IsRecordable(first, second), nullptr);
}

TEST_F(Runner, GoesOnWhenNobodyStopsItAnyMore) {
  const auto move = Move(block, {100, 30, 20}, {10, 0, 0});
  const auto runner = Run({move.get()}, {&part});
  // A callback that returns 1 stops the run. The same runner must then work from the untouched
  // block once the callback is taken away.
  runner->EnableInterrupt([](int, int) -> unsigned char { return 1; });
  ASSERT_NE(runner->Run(), 0);
  runner->EnableInterrupt(nullptr);
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  EXPECT_TRUE(IsSolid(part.GetBody(4), 264000, 6));
}

TEST_F(Runner, ResultsFindTheSystemOfTheirInputs) {
  ZavBody* plate = scene.Drilled(scene.Block({0, 100, 0}, {100, 160, 10}), {{25, 130, 5}});
  ZavRiloShapeBodySystem other(nullptr, nullptr, nullptr, plate);
  const auto move = Move(block, {50, 30, 40}, {0, 0, 10});
  // The wall of the hole consists of two faces, one on each side of its axis at y = 130, and both
  // have to go for the hole to close.
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(
      &scene.factory, &data, plate, ZavListPtrZavFace{FaceAt(plate, {25, 135, 5}), FaceAt(plate, {25, 125, 5})});
  const auto runner = Run({erase.get(), move.get()}, {&part, &other});  // in another order than the systems
  ASSERT_EQ(runner->Run(), 0) << runner->GetLastErrorText();
  EXPECT_TRUE(IsSolid(part.GetBody(4), 300000, 6));
  // Without the hole the plate is a plain box again: 100 * 60 * 10 = 60000 with six faces.
  EXPECT_TRUE(IsSolid(other.GetBody(4), 60000, 6));
}

TEST_F(Runner, BodiesThatNoSystemHoldsAreRefused) {
  ZavBody* stranger = scene.Block({0, 100, 0}, {10, 110, 10});
  // The operator is fine by itself, but its body is in none of the systems given to the runner, so
  // the run has to fail with a message and leave the part alone.
  const auto move = Move(stranger, {10, 105, 5}, {5, 0, 0});
  const auto runner = Run({move.get()}, {&part});
  EXPECT_NE(runner->Run(), 0);
  EXPECT_NE(runner->GetLastErrorText().find("is not in Session"), std::string::npos) << runner->GetLastErrorText();
  EXPECT_EQ(part.GetBody(4), block);
}

TEST_F(Runner, WhatAnEarlierOperatorTookAwayIsMissedByName) {
  ZavBody* plate = scene.Drilled(block, {{25, 30, 5}});
  ZavRiloShapeBodySystem system(nullptr, nullptr, nullptr, plate);
  const ZavListPtrZavFace hole{FaceAt(plate, {25, 35, 5}), FaceAt(plate, {25, 25, 5})};
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &data, plate, hole);
  // Both operators name the same faces while the hole still exists. The first one removes them, so
  // the second finds nothing to move.
  const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &data, plate, hole, By(10, 0));
  const auto runner = Run({erase.get(), move.get()}, {&system});
  EXPECT_EQ(runner->Run(), 1);
  EXPECT_NE(runner->GetLastErrorText().find("earlier edit"), std::string::npos) << runner->GetLastErrorText();
  // The erasing worked, yet the system keeps the plate with its hole, because a run that fails
  // halfway gives no partial result.
  EXPECT_EQ(system.GetBody(4), plate);
}

TEST_F(Runner, ComesBackFromARecordWithAllOperators) {
  const auto move = Move(block, {100, 30, 20}, {10, 0, 0}), round = Round(block, {100, 0, 20}, 5);
  const auto runner = Run({move.get(), round.get()}, {&part});
  ZavMathStream record;
  // The record is written without a run before it, so it has to hold the input of both operators
  // rather than a result.
  runner->WriteInput(record);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeRunner), 263785.398, 0.01);
  EXPECT_EQ(Run({}, {&part})->Run(), 1) << "nothing to run";
}

}  // namespace
