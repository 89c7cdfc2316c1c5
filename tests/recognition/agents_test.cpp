// Agents that declare what an edit made: repeated features as patterns, thickened walls as offsets.

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>

#include "Solids.h"
#include "ZavCellManifoldOffsetCreator.h"
#include "ZavCellManifoldPatternGroupCarrier.h"
#include "ZavCellManifoldSimplePatternCreator.h"
#include "ZavDRepNavigator.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapePatternDRepCreatorOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavShellOperator.h"
#include "ZavTopRepeatFaces.h"
#include "ZavfynTrace.h"

namespace {

// Edits go through infra, which keeps the bodies as persistent bodies: a test describes a body,
// derives a result from it, then describes the result with one extra agent that declares the
// pattern or offset. The operators report to the journal through data.
class Agents : public testing::Test {
 protected:
  // The input gets its manifolds before anything is derived from it, so that the result can later
  // be described with reference to them.
  ZavPersistentBody* Described(ZavBody* body) {
    ZavPersistentBody* input = infra.AppendInputBody(body);
    EXPECT_EQ(infra.CreateManifolds(input, nullptr, nullptr), S_OK);
    return input;
  }
  ZavPersistentBody* Run(ZavTopOperator& op, ZavPersistentBody* from) {
    ZavPersistentBody* result = infra.RunTopOperator(&op, {from});
    EXPECT_NE(result, nullptr);
    return result;
  }
  // Faces repeated at equal steps, so far without representation.
  ZavPersistentBody* Repeated(ZavPersistentBody* from, const ZavListPtrZavFace& faces,
                              const std::vector<ZavMathTransformation>& places) {
    // Leaves only the records of this repetition in the journal that data passes to the operator.
    journal.RemoveAll();
    const auto op = ZavCreateTopRepeatFaces(&scene.factory, &data, from->GetBody(), faces, places);
    return Run(*op, from);
  }
  HRESULT Describe(ZavPersistentBody* body, ZavPersistentBody* from,
                   std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
    ZavRiloInfra::ManifoldCreation how;
    how.references = {from};
    // The list holds a bare pointer. The agent stays alive through CreateManifolds because this
    // function owns it, and is gone once the function returns.
    how.extraAgents = {agent.get()};
    return infra.CreateManifolds(body, nullptr, nullptr, how);
  }
  static ZavListPtrZavFace FacesOf(const ZavBody* body, const std::vector<ZavMathPoint>& points) {
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& point : points) faces.Append(FaceAt(body, point));
    return faces;
  }
  // The body as another session finds it in a file.
  ZavBody* ReadBack(const ZavBody* body) {
    // Writes the whole factory, not just the body, and finds the body again by its tag, which is
    // the same in both factories.
    std::stringstream file;
    scene.factory.Write(file);
    other.Read(file);
    return other.FindByTag<ZavBody>(body->GetTag());
  }

  // The order of the members matters: journal, data and infra take addresses or references of
  // members declared above them.
  Scene scene;
  ZavGeoFactory other;
  ZavHoxJournalList journal{&scene.configuration};
  ZavTopData data{&scene.configuration, &journal};
  ZavRiloInfra infra{scene.factory, &scene.configuration};
  // One point on the floor at z 5 first, then one on each of the four walls.
  const std::vector<ZavMathPoint> pocket{{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}};
};

}  // namespace

TEST_F(Agents, APocketThatWasRepeatedIsAPattern) {
  ZavPersistentBody* plate = Described(scene.Cut(scene.Block(100, 60, 10), scene.Block({10, 10, 5}, {20, 20, 15})));
  const ZavListPtrZavFace faces = FacesOf(plate->GetBody(), pocket);
  // The pocket's faces as a body of their own, described with the plate as reference. This is the
  // object that the agent declares as repeated.
  ZavPersistentBody* object = infra.CreateExtractPersistentBody(plate, ZavListPtrZavCell(faces));
  ASSERT_EQ(infra.CreateManifolds(object, nullptr, nullptr, {plate}), S_OK);
  // Two copies beside the original make three pockets, starting at x 10, 35 and 60.
  ZavPersistentBody* result = Repeated(plate, faces, {By(25, 0), By(50, 0)});
  const ZavMathTransformation step = By(25, 0);
  const auto agent = [&](int objects) {
    auto made = std::make_unique<ZavCellManifoldSimplePatternCreator>(&infra, 1);
    made->SetInstanceObjects(objects == 1 ? ZavListPtrZavPersistentBody{object}
                                          : ZavListPtrZavPersistentBody{object, object});
    // The agent is given the address of step, so step has to outlive each agent made here.
    made->SetInstanceTransformations({const_cast<ZavMathTransformation*>(&step)});
    // One more than there are pockets: the fourth would start at x 10 + 75 = 85, where the plate
    // is whole. The pattern is still declared, with instance 3 as missing.
    made->SetInstanceNumbers({4});
    return made;
  };
  EXPECT_EQ(Describe(result, plate, agent(2)), E_FAIL);  // two objects, one step
  // A refused declaration leaves no live body behind, so the same result can be described again
  // below.
  EXPECT_EQ(result->GetBody()->GetLiveBody(), nullptr);
  ZavHoxOutput trace;
  {
    // Listens only within this block, so the trace holds the output of the successful description.
    const ZavScopedTrace listening(trace);
    ASSERT_EQ(Describe(result, plate, agent(1)), S_OK);
  }
  // Drops what was traced before the graph. If the graph is absent, find returns npos and substr
  // throws, which fails the test.
  const std::string graph = trace.GetText().substr(trace.GetText().find("digraph ZavLiveBody {"));
  EXPECT_NE(graph.find("Translation Pattern "), std::string::npos);
  EXPECT_NE(graph.find("[color=green, label=\"2\"]"), std::string::npos);
  // Equal numbers of opening and closing braces show that the graph was written to its end.
  EXPECT_EQ(std::count(graph.begin(), graph.end(), '{'), std::count(graph.begin(), graph.end(), '}'));

  const ZavBody* again = ReadBack(result->GetBody());
  // The pattern must answer alike on the fresh body and on the one read back from the stream.
  for (const ZavBody* body : {static_cast<const ZavBody*>(result->GetBody()), again}) {
    const auto patterns = ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators();
    ASSERT_EQ(patterns.size(), 1u);
    const ZavCellManifoldPatternNavigator& row = *patterns[0];
    EXPECT_EQ(row.GetExplicitType(), 1);
    EXPECT_EQ(row.GetInstanceOf(FaceAt(body, {15, 15, 5})), 0);
    // The wall at x 60 is the one at x 10 moved by two steps of 25.
    EXPECT_EQ(row.GetInstanceOf(FaceAt(body, {60, 15, 7})), 2);
    EXPECT_EQ(row.GetActivationStatus(3), ZavPatternManifoldSpecificationAttribute::Missing);
    // Goes from the floor to its counterpart in the reference and from there to the image in
    // instance 2, which is the floor at x 15 + 50 = 65.
    ZavCellManifold* floor =
        row.GetReferenceCellManifold(body->GetLiveBody()->GetCellManifold(FaceAt(body, {15, 15, 5})));
    ZavListPtrZavCellManifold images;
    row.GetReferenceCellManifoldImages(floor, 2, images);
    EXPECT_EQ(images, ZavListPtrZavCellManifold{body->GetLiveBody()->GetCellManifold(FaceAt(body, {65, 15, 5}))});
  }
}

TEST_F(Agents, AFinishedBodyGetsAPatternFromAJournal) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 50, 10), {{20, 25, 5}, {50, 25, 5}, {80, 25, 5}});
  Described(plate);
  ZavLiveBody* live = plate->GetLiveBody();
  // The holes have radius 5 around y 25, so y 30 is on their wall.
  const auto hole = [&](double x) { return live->GetCellManifold(FaceAt(plate, {x, 30, 5})); };
  ZavPersistentBody* single =
      infra.CreateExtractPersistentBody(infra.GetPersistentBodyFromBody(plate), hole(20)->GetCells());
  ASSERT_EQ(infra.CreateManifolds(single, nullptr, nullptr, {infra.GetPersistentBodyFromBody(plate)}), S_OK);
  ZavCellManifold* reference =
      single->GetBody()->GetLiveBody()->GetCellManifold(FaceAt(single->GetBody(), {20, 30, 5}));
  // Filled by hand in place of a real edit: the hole that served as reference counts as modified,
  // the two others as created from it. The last number is the instance, 0 to 2 along the row.
  ZavHoxJournalList repeats;
  repeats.Report(ZavJournal_Modification, {reference}, {hole(20)}, 0);
  repeats.Report(ZavJournal_Creation, {reference}, {hole(50)}, 1);
  repeats.Report(ZavJournal_Creation, {reference}, {hole(80)}, 2);
  // With a step of 25 the second hole would be at x 45 instead of 50. The run must fail and leave
  // the plate without a pattern, as the next operator works on the same plate.
  const auto astray = ZavCreateRiloShapePatternDRepCreatorOpe(&scene.factory, &scene.topData, plate, single->GetBody(),
                                                              &repeats, 3, By(25, 0), 1);
  EXPECT_NE(astray->Run(), 0);
  EXPECT_TRUE(ZavDRepNavigator(live).GetCellManifoldPatternNavigators().empty());
  const auto op = ZavCreateRiloShapePatternDRepCreatorOpe(&scene.factory, &scene.topData, plate, single->GetBody(),
                                                          &repeats, 3, By(30, 0), 1);
  ZavMathStream record;
  // Recorded before the run, because the run declares the pattern on the plate itself. The single
  // pattern found after the replay is thus the work of the replayed run.
  ASSERT_TRUE(ZavSaveHoxReplay(*op, record));
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), plate);
  const auto patterns = ZavDRepNavigator(live).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 1u);
  EXPECT_EQ(patterns[0]->GetExplicitType(), 1);
  // The wall opposite to the side on which the journal's manifolds were looked up.
  EXPECT_EQ(patterns[0]->GetInstanceOf(FaceAt(plate, {80, 20, 5})), 2);
  EXPECT_EQ(patterns[0]->GetUnitaryTransformation().GetTranslation(), ZavMathVector(30, 0, 0));

  ZavMathStream read(record.GetBytes());
  const auto replay = ZavRebindOnLoadHoxReplay(read);
  ASSERT_EQ(replay->GetReplayDefinition()->Run(), 0);
  const ZavBody* again = replay->GetReplayDefinition()->GetResult();
  EXPECT_EQ(ZavDRepNavigator(again->GetLiveBody()).GetCellManifoldPatternNavigators().size(), 1u);
}

// Two holes in a row, copied together to the other side of the plate.
TEST_F(Agents, CopiesOfAPatternArePatterns) {
  ZavPersistentBody* plate = Described(scene.Drilled(scene.Block(100, 60, 10), {{20, 15, 4}, {40, 15, 4}}));
  // Each hole is two half walls, at y 19 and y 11. Lists count from 1, so faces 1 and 2 are the
  // first hole, 3 and 4 the second.
  const ZavListPtrZavFace faces = FacesOf(plate->GetBody(), {{20, 19, 5}, {20, 11, 5}, {40, 19, 5}, {40, 11, 5}});
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(2, ZavMathVector(20, 0, 0), ZavPatternBuilding_Created));
  // The row is declared by hand on the plate before it is copied, so that the carrier has a
  // pattern to hand on to the copies.
  ASSERT_NE(ZavRiloPatternUtilities::DeclarePattern(*plate->GetBody()->GetLiveBody(),
                                                    {{faces[1], faces[2]}, {faces[3], faces[4]}}, row),
            nullptr);
  ZavPersistentBody* result = Repeated(plate, faces, {By(0, 30)});
  ASSERT_EQ(Describe(result, plate, std::make_unique<ZavCellManifoldPatternGroupCarrier>()), S_OK);
  const ZavBody* body = ReadBack(result->GetBody());
  const auto patterns = ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators();
  ASSERT_EQ(patterns.size(), 2u);
  // The sum holds whichever of the two patterns comes first.
  EXPECT_EQ(
      patterns[0]->GetInstanceOf(FaceAt(body, {40, 19, 5})) + patterns[1]->GetInstanceOf(FaceAt(body, {40, 19, 5})),
      0);  // 1 in its own, -1 in the other
  EXPECT_EQ(
      patterns[0]->GetInstanceOf(FaceAt(body, {40, 49, 5})) + patterns[1]->GetInstanceOf(FaceAt(body, {40, 49, 5})), 0);
}

TEST_F(Agents, AHollowBlockIsAnOffset) {
  ZavPersistentBody* block = Described(scene.Block(60, 40, 20));
  // Nothing is added outside and the walls are 4 thick inwards. The agent below gets the same two
  // values, 0 and 4, in the same order.
  ZavShellOperator op(&scene.factory, &data, block->GetBody(), 0, 4);
  op.SetOpenings({FaceAt(block->GetBody(), {30, 20, 20})});
  ZavPersistentBody* box = Run(op, block);
  auto agent = std::make_unique<ZavCellManifoldOffsetCreator>(std::vector<double>{0, 4}, &infra);
  agent->SetLinkedObject(block);
  // Has to be set before the agent is moved into Describe, which leaves this pointer empty.
  agent->mode = ZavCellManifoldOffsetCreator::Shell;
  ZavHoxOutputCapture notices;
  ASSERT_EQ(Describe(box, block, std::move(agent)), S_OK);

  const ZavBody* body = ReadBack(box->GetBody());
  const auto offsets = ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldOffsetNavigators();
  ASSERT_EQ(offsets.size(), 1u);
  const ZavCellManifoldOffsetNavigator& walls = *offsets[0];
  // Skin 0 is the outside, which coincides with the block, and skin 1 the inside at a distance of
  // 4.
  EXPECT_EQ(walls.GetNumberOfSkins(), 2);
  EXPECT_TRUE(walls.IsNullOffset(0));
  EXPECT_EQ(walls.GetOffsetValue(1), 4);
  ZavListPtrZavFace outer, inner;
  walls.GetSkinFaces(0, outer);
  walls.GetSkinFaces(1, inner);
  EXPECT_TRUE(outer.IsSameSet(FacesOf(body, {{30, 20, 0}, {0, 20, 10}, {60, 20, 10}, {30, 0, 10}, {30, 40, 10}})));
  // Each inner face lies 4 further in than its outer one: the side at x 60 gives 56, the one at y
  // 40 gives 36.
  EXPECT_TRUE(inner.IsSameSet(FacesOf(body, {{30, 20, 4}, {4, 20, 10}, {56, 20, 10}, {30, 4, 10}, {30, 36, 10}})));
  ZavListPtrZavCellManifold rim, references;
  walls.GetLateralCellManifolds(rim);
  // The open top leaves one ring between the two skins, and it belongs to neither.
  EXPECT_EQ(rim.Size(), 1);
  walls.GetReferenceCellManifold(body->GetLiveBody()->GetCellManifold(inner[1]), references);
  EXPECT_EQ(references.Size(), 1);
}
