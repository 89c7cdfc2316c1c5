// Live edits that were recorded run again, in another process too.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>

#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "Solids.h"
#include "TemporaryFile.h"
#include "ZavBodyKernel.h"
#include "ZavDeclOpFactory.h"
#include "ZavHoxReplay.h"
#include "ZavManifoldEditor.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"
#include "ZavWumBaseServices.h"

namespace {

using Edit = std::unique_ptr<ZavRiloShapeOperator>;
// The index of a kind here is also the argument of Make and the index of its scene, so the order
// must match the branches there.
const char* const kinds[] = {"move", "erase", "fillet"};

// Everything that a user can tell of a result: sizes, faces in order, and what became of every face.
std::string Describe(ZavTopOperator& edit) {
  // Nine significant digits are fewer than a double holds, so noise in the last bits of a volume
  // does not make two texts differ.
  std::ostringstream text;
  text.precision(9);
  // Each call runs the operator again, so the text belongs to its input at that moment. Two failed
  // runs give equal texts, which a caller has to rule out itself.
  if (edit.Run() != 0 || !edit.GetResult()) return "no result";
  const auto place = [](const ZavGeometry* object) {
    std::ostringstream at;
    // Only faces get a place, rounded to thousandths. Any other object in the journal gives an
    // empty string, so of edges just their number shows, as blanks after the colon.
    if (const auto* face = ZavCast<ZavFace>(object)) {
      const ZavMathPoint point = face->GetInnerPoint();
      at << std::lround(point.GetX() * 1000) << ' ' << std::lround(point.GetY() * 1000) << ' '
         << std::lround(point.GetZ() * 1000);
    }
    return at.str();
  };
  text << Volume(edit.GetResult()) << '\n';
  ZavListPtrZavFace faces;
  edit.GetResult()->GetAllFaces(faces);
  for (const ZavFace* face : faces) text << place(face) << '\n';
  const ZavHoxJournalList* journal = edit.GetJournal();
  // Next(nullptr) gives the first item, and a null pointer ends the loop.
  for (const ZavHoxJournalItem* item = journal->Next(nullptr); item; item = journal->Next(item)) {
    text << item->GetType() << ':';
    for (const ZavGeometry* last : item->GetLastObjs()) text << ' ' << place(last);
    text << '\n';
  }
  return text.str();
}

std::string RecordOf(ZavTopOperator& edit) {
  ZavMathStream record;
  // EXPECT rather than ASSERT, because ASSERT returns without a value and this function has to
  // return one. After a failure the bytes are handed back all the same.
  EXPECT_TRUE(ZavSaveHoxReplay(edit, record));
  return record.GetBytes();
}

// One edit of each kind, each on the only body of its scene.
class Records : public testing::Test {
 protected:
  // Builds the body in the scene of that kind and returns the operator without running it, so that
  // a test can record it before its first run.
  Edit Make(size_t kind) {
    Scene& scene = scenes[kind];
    Edit edit;
    if (kind == 0) {
      ZavBody* block = scene.Block(100, 60, 40);
      ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
      // The filleted body is a second one beside the block. The block goes, so that the scene
      // holds a single body.
      scene.factory.Remove(block);
      edit = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, round,
                                                ZavListPtrZavFace{FaceAt(round, {50, 0, 10})}, By(0, -10));
    } else if (kind == 1) {
      ZavBody* block = scene.Block(100, 60, 10);
      ZavBody* plate = scene.Drilled(block, {{25, 30, 5}});
      scene.factory.Remove(block);
      // The hole has a radius of 5 around (25, 30), so these two points lie on opposite sides of
      // its wall, at y = 35 and y = 25. Both are named so that the whole wall is erased even where
      // it consists of two halves.
      edit = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, plate,
                                            ZavListPtrZavFace{FaceAt(plate, {25, 35, 5}), FaceAt(plate, {25, 25, 5})});
    } else {
      ZavBody* block = scene.Block(100, 60, 40);
      // Kept under its own type until the ribbon is in, since AppendRibbon is called on the fillet
      // operator; only then does it become an Edit.
      auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, block);
      ZavDynFilletRadius radius(5);
      fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({EdgeNear(block, {50, 0, 40})}, {&radius}));
      edit = std::move(fillet);
    }
    edit->SetDRepBehavior(&scene.behavior);
    return edit;
  }
  // The operators get pointers into these scenes. As members of the fixture, the scenes outlive
  // the edits, which are locals of the test bodies.
  Scene scenes[std::size(kinds)];
};

// Not a test by itself: what the other process does.
constexpr const char* RecordVariable = "PLENARIX_TEST_RECORD";

}  // namespace

// The prefix DISABLED_ keeps this out of ordinary runs. The parent process passes the path of the
// record in the environment, and the answer goes to the same path with ".result" added.
TEST(RecordsElsewhere, DISABLED_RunTheRecordOfAnotherProcess) {
  const char* name = getenv(RecordVariable);
  // Must come before the string is made, which may not be constructed from a null pointer.
  ASSERT_NE(name, nullptr) << "only for the process that GiveTheSameResultInANewProcess starts";
  const std::string file = name;
  std::ifstream in(file, std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(in), {}};
  ZavMathStream record(bytes);
  // The loader gets no hint of the kind of operator: it has to find that in the record. The
  // temporaries live until the end of the statement, so the replay is still there while Describe
  // runs it, and the file is closed afterwards.
  std::ofstream(file + ".result") << Describe(*ZavRebindOnLoadHoxReplay(record)->GetReplayDefinition());
}

// Writes each record to a file, starts this same program on it, and compares the text which that
// leaves with the one made here.
TEST_F(Records, GiveTheSameResultInANewProcess) {
  const TemporaryFolder folder;
  for (size_t i = 0; i < std::size(kinds); ++i) {
    SCOPED_TRACE(kinds[i]);
    const std::string file = folder / kinds[i];
    const Edit edit = Make(i);
    // The stream is a temporary, so the file is flushed and closed at the semicolon, before the
    // other process opens it.
    std::ofstream(file, std::ios::binary) << RecordOf(*edit);
    // With the sharding variables inherited, the wanted test could fall to another shard, and the
    // process would end with 0 without having run it. The link is resolved here because inside the
    // command /proc/self would mean another process. The filter does not match the suite Records,
    // so the child starts no further children.
    const std::string command = "env -u GTEST_TOTAL_SHARDS -u GTEST_SHARD_INDEX " + std::string(RecordVariable) + "='" +
                                file + "' " + std::filesystem::read_symlink("/proc/self/exe").string() +
                                " --gtest_also_run_disabled_tests --gtest_filter=RecordsElsewhere.* > /dev/null";
    ASSERT_EQ(std::system(command.c_str()), 0);
    std::ostringstream result;
    // Were the file missing, nothing would be inserted and the comparison below would fail, as
    // Describe never returns an empty text.
    result << std::ifstream(file + ".result").rdbuf();
    // Here the edit runs for the first time in this test, after its record was written, so the
    // record cannot lean on a result of Describe.
    EXPECT_EQ(result.str(), Describe(*edit));
    // "no result" has 9 characters, so this keeps two failures from passing as agreement.
    EXPECT_GT(result.str().size(), 100u);
  }
}

TEST(RecordsElsewhere, OfUnknownOperatorsAreRefusedByName) {
  ZavMathStream record;
  // A record made by hand in the layout that the loader expects: first the name of the operator,
  // then its input as a stream of its own.
  record.WriteString("OfALaterVersion", "Operator");
  record.WriteStream(ZavMathStream(), "Record");
  ZavMathStream read(record.GetBytes());
  try {
    ZavRebindOnLoadHoxReplay(read);
    // Reached only if nothing was thrown. An exception of another type is not caught here, and
    // GoogleTest reports it as a failure.
    FAIL();
  } catch (const ZavError& error) {
    EXPECT_EQ(error.GetParameters(), (std::vector<std::string>{"OfALaterVersion", "of ZavRiloOperator"}));
  }
}

// Previews of one operator are recorded in one stream; only the first record holds the body and the selection.
TEST_F(Records, FurtherRunsFollowInTheSameStream) {
  // Kinds 0 and 2, each in its own scene of the fixture; the third operator below works in a scene
  // of this test.
  const Edit move = Make(0), fillet = Make(2);
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  const auto single = ZavCreateRiloShapeSingleTransformFaceOpe(&scene.factory, &scene.topData, block,
                                                               {FaceAt(block, {50, 30, 40})}, Up(10));
  const ZavMathTransformation farther(ZavMathVector(0, -20, 0)), higher(ZavMathVector(0, 0, 20));
  using Load = std::unique_ptr<ZavTopOperator>(ZavMathStream&);
  // The loaders return pointers to different classes. The lambdas turn these into one type and
  // capture nothing, so they fit a plain function pointer, while the changes need their captures
  // and therefore std::function.
  const struct {
    const char* name;
    ZavTopOperator& edit;
    Load* load;
    std::function<void()> change;
  } cases[] = {
      {"move", *move,
       [](ZavMathStream& in) -> std::unique_ptr<ZavTopOperator> { return ZavLoadRiloShapeTransformFace(in); },
       [&] { static_cast<ZavRiloShapeTransformFaceOpe&>(*move).SetMathTransformation(farther); }},
      {"fillet", *fillet,
       [](ZavMathStream& in) -> std::unique_ptr<ZavTopOperator> { return ZavLoadRiloShapeFillet(in); },
       [&] {
         // The first ribbon names the edge that Make has already given a radius of 5 and makes it
         // 3; the second adds the opposite edge at y = 60. Both edges are looked up in the input
         // body of the operator itself.
         ZavDynFilletRadius radius(3);
         ZavEdge* edge = EdgeNear(fillet->GetLiveImplementation()->GetInputBody(), {50, 0, 40});
         auto& op = static_cast<ZavRiloShapeFilletOpe&>(*fillet);
         op.UpdateRibbon(new ZavDynEdgeFilletRibbon({edge}, {&radius}));
         edge = EdgeNear(fillet->GetLiveImplementation()->GetInputBody(), {50, 60, 40});
         op.AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&radius}));
       }},
      {"move in one domain", *single,
       [](ZavMathStream& in) -> std::unique_ptr<ZavTopOperator> { return ZavLoadRiloShapeSingleTransformFace(in); },
       [&] { single->SetMathTransformation(higher); }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    ZavMathStream out;
    each.edit.WriteInput(out);
    // The size after the first record alone. If that is 10000 bytes, both records together must
    // stay below 15000, so the second may take less than half of the first.
    const size_t first = out.GetBytes().size();
    const std::string before = Describe(each.edit);
    each.change();
    each.edit.WriteInput(out);
    EXPECT_LT(out.GetBytes().size(), 1.5 * first);
    const std::string after = Describe(each.edit);
    // Without a difference, a replay that ignored the second record would pass as well.
    EXPECT_NE(before, after);

    ZavMathStream in(out.GetBytes());
    // The stream is given only a plain pointer to this factory, so the keeper has to stay until
    // both records are read and run.
    const auto keeper = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
    in.SetReplay(keeper.get());
    const auto replay = each.load(in);
    EXPECT_EQ(Describe(*replay), before);
    // Goes on in the same stream where the loader stopped. Records must therefore be read in the
    // order in which they were written.
    ASSERT_TRUE(replay->CreateOrUpdate(in));
    EXPECT_EQ(Describe(*replay), after);
  }
}

// A side moves out by 5, and the other one, too, once there is a plane of symmetry.
template <class Load>
static void ExpectSymmetryInLaterRecords(ZavRiloShapeOperator& edit, const Load& load) {
  // The first record is written before the operator knows of any symmetry and the second after,
  // with nothing else changed, so a difference between the two replays comes from the plane.
  ZavMathStream out;
  edit.WriteInput(out);
  ZavWumBaseServices services;
  // The plane x = 50 is the middle of the block, so the side at x = 100 has its mirror image at x
  // = 0.
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  edit.SetWumBaseServices(&services);
  edit.WriteInput(out);
  ZavMathStream in(out.GetBytes());
  const auto keeper = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
  in.SetReplay(keeper.get());
  const auto replay = load(in);
  ASSERT_EQ(replay->Run(), 0);
  // The block has a cross-section of 60 * 40 = 2400. One side moved by 5 makes it 105 long, and
  // both sides make it 110.
  EXPECT_NEAR(Volume(replay->GetResult()), 105 * 2400, 0.01);
  ASSERT_TRUE(replay->CreateOrUpdate(in));
  ASSERT_EQ(replay->Run(), 0);
  EXPECT_NEAR(Volume(replay->GetResult()), 110 * 2400, 0.01);
}

TEST(LaterRecords, BringPlanesOfSymmetry) {
  Scene scene;
  // Both operators start from this block. They are only written and not run here, just their
  // replays are.
  ZavBody* block = scene.Block(100, 60, 40);
  const ZavListPtrZavFace side{FaceAt(block, {100, 30, 20})};
  const auto move = ZavCreateRiloShapeVariationalTransformCellOpe(&scene.factory, &scene.topData, block, side,
                                                                  ZavMathTransformation(ZavMathVector(5, 0, 0)));
  ExpectSymmetryInLaterRecords(*move, [](auto& in) { return ZavLoadRiloShapeVariationalTransformCell(in); });
  const auto editor = ZavCreateManifoldEditor(&scene.factory, &scene.topData, block);
  editor->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(editor->RetrieveManifoldUpdaters(side), S_OK);
  ZavListPtrZavManifoldParameter values;
  editor->GetManifoldParameters(values);
  // Only the offset of the plane is set, to the same 5 as above, so that both operators must give
  // the same volumes.
  for (ZavManifoldParameter* value : values)
    if (value->GetKey() == ZavManifoldParameter::PlaneOffset) value->GetAsValue()->SetValue(5);
  ExpectSymmetryInLaterRecords(*editor, [](auto& in) { return ZavLoadManifoldEditor(in); });
}

// A skin and a blade that the first record does not hold. What the operators make has their tags in the replay.
TEST(LaterRecords, BringBodiesMadeSince) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  const auto across = [&](double x) {
    // A larger block, made only for its bounds, which reach 50 or more past the body on each side,
    // so that the plane cuts right through it.
    const Bnd_Box around = BoxOf(ZavShapeOf(*scene.Block({-50, -50, -50}, {150, 110, 100})));
    return ZavBodyOf(scene.factory, PlaneThrough({{x, 0, 0}, {1, 0, 0}}, around));
  };
  const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block,
                                                         ZavListPtrZavFace{FaceAt(block, {100, 30, 20})}, 5);
  const auto split =
      ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, block, across(80), ZavDynSplit_FirstSide);
  const struct {
    ZavRiloShapeOperator& edit;
    std::function<void()> change;
    std::function<std::unique_ptr<ZavRiloShapeOperator>(ZavMathStream&)> load;
  } cases[] = {
      {*offset, [&] { offset->SetUpToSurface(across(120)); },
       [](auto& in) { return ZavLoadRiloShapeThicknessFace(in); }},
      {*split, [&] { split->AppendSplitInputData(across(30), ZavDynSplit_SecondSide); },
       [](auto& in) { return ZavLoadRiloShapeSplit(in); }},
  };
  for (const auto& each : cases) {
    // Unlike in the tests above, the original is run before each record is written, so that the
    // operator has already made bodies by then.
    ASSERT_EQ(each.edit.Run(), 0);
    const double before = Volume(each.edit.GetResult());
    ZavMathStream out;
    each.edit.WriteInput(out);
    each.change();
    ASSERT_EQ(each.edit.Run(), 0);
    each.edit.WriteInput(out);
    ZavMathStream in(out.GetBytes());
    const auto keeper = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
    in.SetReplay(keeper.get());
    const auto replay = each.load(in);
    ASSERT_EQ(replay->Run(), 0);
    EXPECT_NEAR(Volume(replay->GetResult()), before, 0.01);
    ASSERT_TRUE(replay->CreateOrUpdate(in));
    ASSERT_EQ(replay->Run(), 0);
    // Shows that the change mattered; otherwise the last comparison would hold for a replay that
    // stayed as it was.
    EXPECT_GT(std::abs(Volume(each.edit.GetResult()) - before), 1);
    EXPECT_NEAR(Volume(replay->GetResult()), Volume(each.edit.GetResult()), 0.01);
  }
}

// Whoever goes on with a stream whose first operator is gone gets a record all the same.
TEST(LaterRecords, OutliveTheFirstFactory) {
  // Declared outside the loop, while the scene is made anew in each pass: in the second one the
  // stream has outlived the factory and the body that it was first written with.
  ZavMathStream out;
  for (int i = 0; i < 2; ++i) {
    Scene scene;
    ZavBody* block = scene.Block(100, 60, 40);
    const auto offset = ZavCreateRiloShapeThicknessFaceOpe(&scene.factory, &scene.topData, block,
                                                           ZavListPtrZavFace{FaceAt(block, {100, 30, 20})}, 5);
    const size_t before = out.GetBytes().size();
    offset->WriteInput(out);
    EXPECT_GT(out.GetBytes().size(), before);
  }
}
