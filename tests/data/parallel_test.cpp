/*
 * Checks parallel copies of faces and parallel curves of edges, made at multiples of an offset.
 * StartOn prepares operator and context, and Make wraps the data of a case into an input on that
 * body. The input must be extracted first, by CreateInvertedExtract for faces or
 * CreateExtractedCurveBody for edges, before ComputeParallelResult gives a body; its flag asks for
 * both sides instead of one. Results are judged by heights, areas and lengths.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Receiver.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"

using Input = ZavfynParallelInputData;

namespace {

// Offsets parts of a block of 100 x 60 x 40.
class ParallelInputs : public testing::Test {
 protected:
  // The raw pointer is taken before the move, because front owns the receiver afterwards while the
  // context and the tests still need it.
  void StartOn(ZavBody* body) {
    auto made = std::make_unique<Receiver>(scene, body);
    op = made.get();
    front = std::make_unique<ZavRiloShapeOperator>(&scene.factory, scene.topData, std::move(made));
    context = std::make_unique<ZavfynPersistentContext>(body, op);
    context->AttachChainMaster("Parallel");
  }
  Input& Make(Input::Data data) {
    data.body = context->GetInputBody();
    auto* input = new Input(context.get(), context->GetAdmin(0), data);
    input->SetInputPersistentBody(context->GetInputPersistentBody());
    return *input;
  }
  // One height per domain, in domain order, which the comparisons rely on.
  static std::vector<double> HeightsOf(const ZavBody* body) {
    std::vector<double> heights;
    for (int i = 1; i <= body->GetNbDomains(); ++i)
      heights.push_back(body->GetDomain(i)->GetBoundingBox().GetHighLimit().GetZ());
    return heights;
  }
  static double LengthOf(const ZavBody* wire) {
    double length = 0;
    ZavListPtrZavEdge edges;
    wire->GetAllEdges(edges);
    for (const ZavEdge* edge : edges) length += edge->GetLength();
    return length;
  }

  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace* top = FaceAt(block, {50, 30, 40});
  Receiver* op = nullptr;
  std::unique_ptr<ZavRiloShapeOperator> front;
  std::unique_ptr<ZavfynPersistentContext> context;
};

TEST_F(ParallelInputs, FacesAreCopiedOutOfTheSolidAndIntoIt) {
  StartOn(block);
  Input& input = Make({.faces = {top}, .offset = 1.5, .instances = 2, .type = Input::Faces});
  EXPECT_EQ(input.ComputeParallelResult(true), nullptr) << "nothing extracted yet";
  EXPECT_EQ(input.CreateExtractedCurveBody(), E_FAIL);
  EXPECT_EQ(input.CreateInvertedExtract(), S_OK);
  // S_FALSE is still a success code: the extract of the first call is there already.
  EXPECT_EQ(input.CreateInvertedExtract(), S_FALSE);
  const ZavPersistentBody* result = input.ComputeParallelResult(true);
  ASSERT_TRUE(result);
  // The face lies at z = 40: outwards 40 + 1.5 and 40 + 3, then inwards 40 - 1.5 and 40 - 3.
  EXPECT_THAT(HeightsOf(result->GetBody()), testing::Pointwise(testing::DoubleNear(0.01), {41.5, 43., 38.5, 37.}));
  EXPECT_NEAR(Area(result->GetBody()), 4 * 6000, 0.01);
}

TEST_F(ParallelInputs, CurvesRunInsideTheirFaceWhateverWayTheyAreGiven) {
  const ZavBody* drilled = scene.Drilled(block, {{50, 30, 10}});
  ZavFace* plate = FaceAt(drilled, {10, 10, 40});
  StartOn(const_cast<ZavBody*>(drilled));
  struct Case {
    int loop;
    double offset, length;
  };
  // A positive offset runs into the face. From the outer loop, 5 leaves 90 x 50 and -5 gives 110 x
  // 70; around the hole of radius 10, 5 gives radius 15 and -4 radius 6. No room is left at 35,
  // more than half of the width 60, nor at -12, which exceeds the radius.
  for (const Case& each : {Case{1, 5, 2 * (90 + 50)},
                           {1, -5, 2 * (110 + 70)},
                           {2, 5, 2 * M_PI * 15},
                           {2, -4, 2 * M_PI * 6},
                           {1, 35, 0},
                           {2, -12, 0}}) {
    SCOPED_TRACE(each.offset);
    ZavListPtrZavEdge edges;
    plate->GetLoopEdges(each.loop, edges);
    Input& input = Make({.edges = edges, .offset = each.offset, .type = Input::Edges});
    input.SetSupportCells({plate});
    ASSERT_EQ(input.CreateExtractedCurveBody(), S_OK);
    const ZavPersistentBody* result = input.ComputeParallelResult(false);
    ASSERT_EQ(result != nullptr, each.length > 0) << "without room there is no curve";
    EXPECT_NEAR(result ? LengthOf(result->GetBody()) : 0, each.length, 0.01);
  }
}

TEST_F(ParallelInputs, OneWireOnAClearSupportIsNeeded) {
  StartOn(block);
  // Hides the fixture's member front within this test. The two edges lie on opposite sides, so
  // they do not form one wire.
  ZavEdge *front = EdgeNear(block, {50, 0, 40}), *back = EdgeNear(block, {50, 60, 40});
  EXPECT_EQ(Make({.edges = {front, back}, .offset = 1, .type = Input::Edges}).CreateExtractedCurveBody(), E_FAIL);
  Input& input = Make({.edges = {front}, .offset = 1, .type = Input::Edges});
  // The answer is 1 for a support that is new and 0 for one already set.
  EXPECT_EQ(input.SetSupportBody(block), 1);
  EXPECT_EQ(input.SetSupportBody(block), 0);
  ASSERT_EQ(input.CreateExtractedCurveBody(), S_OK);
  EXPECT_EQ(input.ComputeParallelResult(false), nullptr) << "on the top or on the front?";
}

TEST_F(ParallelInputs, CurvesRunAroundCorners) {
  StartOn(block);
  ZavListPtrZavEdge rim;
  top->GetLoopEdges(1, rim);
  Input& input = Make({.edges = rim, .offset = 3, .type = Input::Edges});
  input.SetSupportCells({FaceAt(block, {50, 0, 20}), FaceAt(block, {100, 30, 20}), FaceAt(block, {50, 60, 20}),
                         FaceAt(block, {0, 30, 20})});
  ASSERT_EQ(input.CreateExtractedCurveBody(), S_OK);
  const ZavPersistentBody* result = input.ComputeParallelResult(true);
  ASSERT_TRUE(result);
  // The walls are the support, so the rim at z = 40 moves straight down to 37 and up to 43. Its
  // length stays 2 * (100 + 60) = 320 both times.
  EXPECT_THAT(HeightsOf(result->GetBody()), testing::Pointwise(testing::DoubleNear(0.01), {37., 43.}));
  EXPECT_NEAR(LengthOf(result->GetBody()), 2 * 320, 0.01);
}

TEST_F(ParallelInputs, RecordsAreReadBack) {
  StartOn(block);
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});
  // Writes the data through one input and reads it through a fresh one, which hands it to the
  // operator by way of front. Clearing taken first makes sure that the answer stems from this
  // read.
  const auto read = [&](const Input::Data& data) {
    ZavMathStream stream;
    Make(data).WriteInputData(stream);
    op->taken.clear();
    Input(context.get(), context->GetAdmin(0)).ReadInputData(stream, &scene.factory, front.get());
    return op->taken;
  };
  EXPECT_EQ(read({.faces = {top}, .offset = 1.5, .instances = 2, .type = Input::Faces}),
            Receiver::Line(block, ZavListPtrZavFace{top}, 1.5, 2));
  EXPECT_EQ(read({.edges = {edge}, .offset = 2, .instances = 3, .support = block, .type = Input::Edges}),
            Receiver::Line(block, ZavListPtrZavEdge{edge}, 2., 3, block));
  EXPECT_EQ(read({}), "");
  EXPECT_THROW(read({.faces = {top}, .instances = -5, .type = Input::Faces}), ZavError);
}

TEST_F(ParallelInputs, CurvesFollowRoundSupports) {
  ZavBody* round = scene.Cylinder(0, 0, 10, 40);
  StartOn(round);
  ZavFace* side = FaceAt(round, {10, 0, 20});
  ZavListPtrZavEdge edges, rim;
  side->GetLoopEdges(1, edges);
  // Keeps the bottom circle at z = 0; offsets of 3 then climb the wall to 3 and 6.
  for (ZavEdge* edge : edges)
    if (edge->GetMiddlePoint().GetZ() < 0.1) rim.Append(edge);
  Input& input = Make({.edges = rim, .offset = 3, .instances = 2, .type = Input::Edges});
  input.SetSupportCells({side});
  ASSERT_EQ(input.CreateExtractedCurveBody(), S_OK);
  const ZavPersistentBody* result = input.ComputeParallelResult(false);
  ASSERT_TRUE(result);
  EXPECT_THAT(HeightsOf(result->GetBody()), testing::Pointwise(testing::DoubleNear(0.01), {3., 6.}));
}

}  // namespace
