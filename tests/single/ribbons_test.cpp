/*
 * Rounds edges of a block and checks the ribbon, the run and the records of the operator. Each
 * test starts from a fresh fixture whose ribbon is already appended, and so already extended over
 * the smooth edges. The tests then offer further ribbons, interrupt the run, replay a written
 * record, or feed records written by hand in older layouts to the reader.
 */
#include <gtest/gtest.h>

#include "RecordToRead.h"
#include "Solids.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleFilletOpe.h"
#include "ZavfynContext.h"

namespace {

class SingleFillet : public testing::Test {
 protected:
  // Members are initialised in the order of their declaration, so scene, block and ribbon must
  // stay above the operator that is built from them.
  SingleFillet() {
    op->SetDRepBehavior(&scene.behavior);
    EXPECT_EQ(op->AppendRibbon(ribbon), S_OK);
  }
  Scene scene;
  // One upright edge is round already, so that the rim above has smooth pieces.
  ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{100, 0, 20}}, 10);
  ZavDynFilletRadius five{5};
  ZavDynEdgeFilletRibbon* ribbon = new ZavDynEdgeFilletRibbon({EdgeNear(block, {50, 0, 40})}, {&five});
  std::unique_ptr<ZavRiloShapeSingleFilletOpe> op =
      ZavCreateRiloShapeSingleFilletOpe(&scene.factory, &scene.topData, block);
};

}  // namespace

TEST_F(SingleFillet, RunsOnOverSmoothEdges) {
  EXPECT_EQ(ribbon->GetSupport().Size(), 3) << "two long edges and the arc between them";
  EXPECT_EQ(op->AppendRibbon(ribbon), E_FAIL);
  // The first edge is one of the three that the ribbon has already taken over; the second belongs
  // to a different body.
  ZavDynEdgeFilletRibbon same({EdgeNear(block, {100, 30, 40})}, {&five}),
      elsewhere({EdgeNear(scene.Block(10, 10, 10), {5, 0, 0})}, {&five});
  EXPECT_EQ(op->AppendRibbon(&same), E_FAIL);
  EXPECT_EQ(same.GetSupport().Size(), 1) << "a refused ribbon stays as it was";
  EXPECT_EQ(op->AppendRibbon(&elsewhere), E_FAIL);
}

TEST_F(SingleFillet, AStoppedRunLeavesTheFilletWhenAskedTo) {
  ZavRiloShapeRunOptions options;
  op->SetRunOptions(&options);
  op->GetPersistentOperatorImpl()->GetPersistentContext()->SetInterruptCallback(
      [](int checkpoint) { return checkpoint == 7000001; });
  options.SetBestResultAsked(true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetInterruptLevel(), ZavRiloShapeInterruptLevel_AllMovingFaces);
  // The block has 7 faces, six and the round edge, and the fillet adds one for each of its three
  // edges.
  EXPECT_EQ(FaceCount(op->GetResult()), 10);
  // The options die with this test body, before the fixture's operator does.
  op->SetRunOptions(nullptr);
}

TEST_F(SingleFillet, ARecordRunsAgain) {
  ASSERT_EQ(op->Run(), 0);
  ZavMathStream record;
  op->WriteInput(record);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRiloShapeSingleFillet), Volume(op->GetResult()), 1e-6);
}

// What later versions added has its default in the older ones.
TEST_F(SingleFillet, OldRecordsLackTheLaterFields) {
  ZavVertexRibbonOrder order(VertexNear(block, {0, 0, 40}), EdgeNear(block, {0, 30, 40}));
  for (const short version : {1, 2, 3, 4, 5, 6}) {
    SCOPED_TRACE(version);
    ZavMathStream out;
    out.WriteLong(1, "NbEdgesToModify");
    out.WriteObject(ribbon->GetSupport()[1], "");
    out.WriteDouble(5, "Radius");
    if (version >= 2) out.WriteShort(0, "RadiusType"), out.WriteShort(0, "SectionType"), out.WriteDouble(0.5, "");
    if (version >= 3) {
      out.WriteShort(1, "LocalSpecsCount");
      out.WriteDouble(3, "LocalRadius"), out.WriteDouble(0, "Direction"), out.WriteShort(0, "HasDirection");
    }
    if (version >= 4) out.WriteBoolean(false, "MultiRibbonSafeMode");
    if (version >= 5) {
      out.WriteLong(1, "RibbonStreamVersion"), out.WriteLong(1, "RibbonsCount"), out.WriteShort(1, "RibbonType");
      ribbon->Stream(&scene.factory, out, 1);
    }
    if (version >= 6) out.WriteLong(1, "NbVertexRibbonOrderList"), order.WriteInput(out, &scene.factory);
    ZavMathStream in(out.GetBytes());
    struct : ZavRiloShapeSingleFilletImpl::Inputs {
      using Inputs::ExchangeFillets;
    } record;
    ZavOperatorRecord fields(in, scene.factory, 2);
    fields.SetVersion(version);
    record.ExchangeFillets(fields);
    EXPECT_EQ(record.edges, ZavListPtrZavEdge{ribbon->GetSupport()[1]});
    // Version 4 is the first to write the flag, here as false; without it the reader falls back to
    // true.
    EXPECT_EQ(record.safeMode, version < 4);
    ASSERT_EQ(record.ribbons.read.size(), version >= 5 ? 1u : 0u);
    if (version >= 5) {
      // The record is read at scale 2, so radius 5 comes back as 10. These lists count from 1.
      EXPECT_EQ(record.ribbons.read[0]->GetRadii()[1]->GetRadius(), 10);
    }
    EXPECT_EQ(record.GetOrders().Size(), version >= 6 ? 1 : 0);
    // Shows that the reader took exactly the fields of this version and left none over.
    EXPECT_TRUE(in.IsAtEnd());
  }
}
