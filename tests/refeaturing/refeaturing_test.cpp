/*
 * Takes rounds and holes off solids and compares what is left with volumes, faces and edges known
 * beforehand. The fixture makes an operator for a body, has it recognise features and asks for
 * them by number; one that comes off yields a spec with the body before the feature and the values
 * to make it again. Putting back runs from the last number to the first, and the operator is told
 * of a result, with its journal, before it updates the next spec. The last tests read features
 * through the navigators of a recognised body.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <functional>
#include <gp.hxx>

#include "LeanedBody.h"
#include "RecordToRead.h"
#include "Solids.h"
#include "ZavBToD_BdgAdv.h"
#include "ZavBodyKernel.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavDomain.h"
#include "ZavHoxFeatSpecFilletCst.h"
#include "ZavHoxFeatSpecHoleBasic.h"
#include "ZavHoxOutput.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavRefeatureSeed.h"
#include "ZavRefeaturingInputs.h"
#include "ZavTopDrill.h"
#include "ZavTopMoveFaces.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRefeaturing.h"
#include "ZavfynProjectPilot.h"

namespace {

// Other exceptions pass through the handler and fail the test by themselves; the failure after the
// call is for one that returns normally.
void ExpectInvalidInput(const std::function<void()>& call) {
  try {
    call();
    ADD_FAILURE() << "nothing was refused";
  } catch (const ZavTopOpIntError& error) {
    EXPECT_EQ(error.GetKey(), "TopOpIntInvalidInput");
  }
}

// Scene lends the factory, the data and the configuration that the helpers share, so a body made
// in one step can be used in the next.
class Refeaturing : public testing::Test, protected Scene {
 protected:
  using Operator = std::unique_ptr<ZavTopRefeaturing>;

  ZavBody* Rounded(const std::vector<EdgeAt>& edges, double radius) {
    return Filleted(Block(100, 60, 40), edges, radius);
  }

  using Types = std::vector<ZavRftFeatType>;
  // Lists of this library count from 1, so faces[1] is the first face, and its shell stands for
  // the body. Nothing is recognised yet, which leaves room to set the mode before one of the Init
  // calls.
  Operator Create(ZavBody* body, const Types& types = {ZavRftFeatType_FilletCst}) {
    Operator op(ZavCreateRefeaturingOperator(&factory, &topData, body));
    ZavListPtrZavFace faces;
    body->GetAllFaces(faces);
    op->SetShell(body->GetShell(faces[1]));
    for (const ZavRftFeatType type : types) op->SetFeatureType(type);
    return op;
  }
  Operator Found(ZavBody* body, const Types& types = {ZavRftFeatType_FilletCst}) {
    Operator op = Create(body, types);
    EXPECT_EQ(op->InitInteractiveRefeaturing(), 0);
    return op;
  }
  // After the preparing call comes a pair of recognising and graph building. The pair can be run
  // again once features are off, to find what shows up then; the tests that mix holes and fillets
  // do so.
  Operator FoundInPasses(ZavBody* body, const Types& types = {ZavRftFeatType_FilletCst}) {
    Operator op = Create(body, types);
    op->InitInteractiveRefeaturing_Inc();
    EXPECT_EQ(op->RecognizeInc(), 0);
    EXPECT_EQ(op->BuildGraphInc(), 0);
    return op;
  }

  // A null spec is a regular answer: the feature stays on the body, and the status has to say so.
  // Numbers start at 1.
  static ZavHoxFeatSpec* SpecOf(ZavTopRefeaturing& op, int index) {
    ZavRftStatusType status;
    ZavHoxFeatSpec* spec;
    op.GetRootDftBodyAndSpec(index, status, spec);
    EXPECT_EQ(status, spec ? ZavRftStatusType_Available : ZavRftStatusType_Kept);
    return spec;
  }
  // Null when the feature stayed and also when it is of another kind, so one check covers both.
  static ZavHoxFeatSpecFilletCst* FilletOf(ZavTopRefeaturing& op, int index) {
    return dynamic_cast<ZavHoxFeatSpecFilletCst*>(SpecOf(op, index));
  }
  // Gives the feature as it fits a body that has been changed or rebuilt since: the edges and the
  // input body of the spec are then those of the given body, not the ones first found.
  static ZavHoxFeatSpecFilletCst* UpdatedFilletOf(ZavTopRefeaturing& op, int index, ZavBody* body) {
    ZavRftStatusType status;
    ZavHoxFeatSpec* spec;
    op.GetUpdatedSpec(index, body, status, spec);
    return dynamic_cast<ZavHoxFeatSpecFilletCst*>(spec);
  }
  static ZavListPtrZavEdge EdgesOf(const ZavHoxFeatSpecFilletCst& spec) {
    ZavListPtrZavEdge edges;
    spec.GetSuperEdge(edges);
    return edges;
  }
  // The input body of a spec is the solid without the feature, and volumeWithout is its volume. A
  // failed ASSERT leaves this helper, not the test that called it.
  static void ExpectFillet(const ZavHoxFeatSpecFilletCst* spec, double radius, int edges, double volumeWithout) {
    ASSERT_TRUE(spec);
    EXPECT_NEAR(spec->GetRadius(), radius, 1e-6);
    EXPECT_EQ(EdgesOf(*spec).Size(), edges);
    EXPECT_NEAR(Volume(spec->GetInputBody()), volumeWithout, 0.01);
    EXPECT_TRUE(IsValid(spec->GetInputBody()));
  }

  // The volume alone would not show a face left in pieces, and the number of faces would not show
  // a wrong shape, so both are compared.
  static void ExpectRun(ZavTopRefeaturing& op, double volume, int faces) {
    ASSERT_EQ(op.Run(), 0);
    ASSERT_TRUE(op.GetResult());
    EXPECT_NEAR(Volume(op.GetResult()), volume, 0.01);
    EXPECT_EQ(FaceCount(op.GetResult()), faces);
    EXPECT_TRUE(IsValid(op.GetResult()));
  }

  // As a caller would do it, by a system of its own.
  ZavBody* PutBack(const ZavHoxFeatSpecFilletCst& spec, double radius, ZavHoxJournalList& ownJournal) {
    // The steps are written to the journal of the caller, who passes it on to SetFeatureResult. A
    // run that fails gives null instead of a body.
    const ZavTopData data(&configuration, &ownJournal);
    ZavDynFilletRadius value(radius);
    const auto op = ZavPJexCreateDynAdvancedFillet(&factory, &data, spec.GetInputBody());
    op->Append(ZavDynEdgeFilletRibbon(EdgesOf(spec), {&value}));
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
};

// An edge is named by a point on it, here its middle: (50, 0, 40) lies on the upper front edge of
// the 100 x 60 x 40 block. The three edges of Corner meet at (0, 0, 40).
const EdgeAt Front{50, 0, 40}, Back{50, 60, 40};
const std::vector<EdgeAt> Uprights{{0, 0, 20}, {100, 0, 20}, {100, 60, 20}, {0, 60, 20}};
const std::vector<EdgeAt> Corner{{50, 0, 40}, {0, 30, 40}, {0, 0, 20}};

TEST_F(Refeaturing, AFilletComesBackAsEdgesAndARadius) {
  const Operator op = Found(Rounded({Front}, 5));
  ASSERT_EQ(op->GetNbRekFeatures(), 1);
  const ZavHoxFeatSpecFilletCst* spec = FilletOf(*op, 1);
  // A round takes (1 - pi / 4) * r * r per unit of length, which is 536.505 for radius 5 over 100.
  // With the edge sharp again the block has its full 240000.
  ExpectFillet(spec, 5, 1, 240000);
  EXPECT_EQ(FaceCount(spec->GetInputBody()), 6);
  EXPECT_NEAR(EdgesOf(*spec)[1]->GetLength(), 100, 1e-6);
  // Asking again hands out the same spec, not a second one.
  EXPECT_EQ(FilletOf(*op, 1), spec);
}

TEST_F(Refeaturing, SmallRadiiComeOffFirst) {
  ZavBody* body = Filleted(Rounded({Front}, 5), {Back}, 3);
  ASSERT_NEAR(Volume(body), 239270.354, 0.01);
  // Feature 2 rests on the body that is left when 1 is off. Asked for first, it must lead to the
  // same bodies as the usual order: 240000 - 536.505 = 239463.495 without the radius of 3, then
  // the full block.
  for (const bool lastFirst : {false, true}) {
    const Operator op = Found(body);
    ASSERT_EQ(op->GetNbRekFeatures(), 2);
    if (lastFirst) FilletOf(*op, 2);
    ExpectFillet(FilletOf(*op, 1), 3, 1, 239463.495);
    ExpectFillet(FilletOf(*op, 2), 5, 1, 240000);
  }
}

// The round at the foot runs around those of the uprights, which could not be there without them.
TEST_F(Refeaturing, WhatRunsOverSmallerRoundsComesOffBeforeThem) {
  ZavBody* sharp = Joined(Block(80, 60, 20), Block({20, 15, 20}, {60, 45, 40}));
  ZavBody* upright = Filleted(sharp, {{20, 15, 30}, {60, 15, 30}, {60, 45, 30}, {20, 45, 30}}, 4);
  ZavBody* footed = Filleted(upright, {{40, 15, 20}}, 4.9);
  const Operator op = Found(Filleted(footed, {{40, 15, 40}}, 3));
  // The order is 3, 4.9, 4. Size alone would put 4 before 4.9, but the round at the foot follows
  // the corners that the uprights made. Its 8 edges are 4 sides and 4 arcs, although one edge was
  // picked: the round spreads along smooth joins.
  ASSERT_EQ(op->GetNbRekFeatures(), 3);
  ExpectFillet(FilletOf(*op, 1), 3, 8, Volume(footed));
  ExpectFillet(FilletOf(*op, 2), 4.9, 8, Volume(upright));
  ExpectFillet(FilletOf(*op, 3), 4, 4, Volume(sharp));
}

// Whichever were made first: the others run over them in the corners.
TEST_F(Refeaturing, AllRoundsOfAPocketComeOff) {
  ZavBody* sharp = Cut(Block(60, 40, 20), Block({10, 10, 8}, {50, 30, 20}));
  const std::vector<EdgeAt> foot{{30, 10, 8}, {30, 30, 8}, {10, 20, 8}, {50, 20, 8}};
  const std::vector<EdgeAt> uprights{{10, 10, 18}, {50, 10, 18}, {50, 30, 18}, {10, 30, 18}};
  for (ZavBody* rounded :
       {Filleted(Filleted(sharp, foot, 4), uprights, 3), Filleted(Filleted(sharp, uprights, 2), {foot[0]}, 5)}) {
    const Operator op = Create(rounded);
    op->SetMode(ZavRftModeType_Lenient);
    op->InitInteractiveRefeaturing();
    ZavBody* left = rounded;
    // The number of features is asked for at every turn, because it can grow while they come off.
    // Those that stay have no spec, so left ends up as the body of the last one that did come off.
    for (int i = 1; i <= op->GetNbRekFeatures(); ++i)
      if (ZavHoxFeatSpec* spec = SpecOf(*op, i)) left = spec->GetInputBody();
    EXPECT_NEAR(Volume(left), Volume(sharp), 0.01);
    EXPECT_EQ(FaceCount(left), FaceCount(sharp));
  }
}

// The round of the bend ends on those along the sides of its base, and is put back in the same way.
TEST_F(Refeaturing, ABendComesOffThatWasRoundedAfterTheSidesOfItsBase) {
  ZavBody* angle = Joined(Block(80, 40, 8), Block(8, 40, 60));
  // The bend is expected first in both rows. With 2 at the sides and 3 at the bend the larger
  // radius comes off before the smaller, so what ends on what counts for more than size.
  for (const auto& [sides, bend] : {std::pair(2., 3.), {3., 2.}}) {
    ZavBody* base = Filleted(angle, {{40, 0, 8}, {40, 40, 8}}, sides);
    const Operator op = Found(Filleted(base, {{8, 20, 8}}, bend));
    ASSERT_EQ(op->GetNbRekFeatures(), 2);
    ExpectFillet(FilletOf(*op, 1), bend, 3, Volume(base));
    ExpectFillet(FilletOf(*op, 2), sides, 2, Volume(angle));
  }
}

// One end of the slot is in two pieces, which become one where the round comes off.
TEST_F(Refeaturing, RoundsBesideSidesInPiecesComeOff) {
  // The seam of such a cylinder lies on its +x side. For the end at x = 30 that is inside the box
  // and vanishes; for the one at x = 50 it falls on the outer half, at x = 56, and splits that
  // wall.
  const auto end = [](double x) { return BRepPrimAPI_MakeCylinder(gp_Ax2({x, 30, -1}, gp::DZ()), 6, 30).Shape(); };
  const TopoDS_Shape slot =
      BRepAlgoAPI_Fuse(BRepAlgoAPI_Fuse(BRepPrimAPI_MakeBox({30, 24, -1}, 20, 12, 30), end(30)), end(50));
  ZavBody* sharp = ZavBodyOf(factory, BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(80, 60, 20), slot));
  ZavBody* rounded = Filleted(sharp, {{40, 24, 20}}, 1);
  const Operator op = Found(rounded);
  ASSERT_EQ(op->GetNbRekFeatures(), 1);
  const ZavHoxFeatSpec* spec = SpecOf(*op, 1);
  ASSERT_TRUE(spec);
  EXPECT_NEAR(Volume(spec->GetInputBody()), Volume(sharp), 0.01);
}

// The edges of the pieces that came off before stay sharp when the next one is put back.
TEST_F(Refeaturing, AllPiecesOfABendThatRibsDivideComeOff) {
  const ZavBody* angle = Joined(Block(100, 40, 10), Block(100, 10, 60));
  // The ribs at 30 to 34 and 60 to 64 leave three stretches of the bend, and the points at x = 10,
  // 45 and 80 pick one each. They still have to count as one feature.
  for (const double x : {30., 60.}) angle = Joined(angle, Block({x, 5, 5}, {x + 4, 35, 50}));
  const Operator op = Found(Filleted(angle, {{10, 10, 10}, {45, 10, 10}, {80, 10, 10}}, 3));
  ASSERT_EQ(op->GetNbRekFeatures(), 1);
  const ZavHoxFeatSpec* spec = SpecOf(*op, 1);
  ASSERT_TRUE(spec);
  EXPECT_NEAR(Volume(spec->GetInputBody()), Volume(angle), 0.01);
}

TEST_F(Refeaturing, PassesSplitWhatDoesNotHangTogether) {
  // Found as a whole, equal radii form one feature whether their edges touch or not. Passes split
  // by connection: the four uprights give 4 features of one edge, while the three edges of the
  // corner stay 1 feature.
  struct {
    std::vector<EdgeAt> edges;
    double volume;
    int featuresInPasses, edgesInPasses;
  } cases[]{{Uprights, 239141.593, 4, 1}, {Corner, 238947.916, 1, 3}};
  for (const auto& [edges, volume, features, edgesEach] : cases) {
    ZavBody* body = Rounded(edges, 5);
    ASSERT_NEAR(Volume(body), volume, 0.01);
    const Operator whole = Found(body), passes = FoundInPasses(body);
    ASSERT_EQ(whole->GetNbRekFeatures(), 1);
    ExpectFillet(FilletOf(*whole, 1), 5, static_cast<int>(edges.size()), 240000);
    ASSERT_EQ(passes->GetNbRekFeatures(), features);
    // Each feature gives back an equal share. The four uprights take 858.407 together, so with the
    // first one off three quarters are still missing: 240000 - 643.805 = 239356.195.
    for (int i = 1; i <= features; ++i)
      ExpectFillet(FilletOf(*passes, i), 5, edgesEach, 240000 - (240000 - volume) * (features - i) / features);

    ZavHoxJournalList own(&configuration);
    // Made again from the spec with the same radius, the body must match the one it came from in
    // volume and in faces.
    const ZavBody* again = PutBack(*FilletOf(*whole, 1), 5, own);
    ASSERT_TRUE(again);
    EXPECT_NEAR(Volume(again), volume, 0.01);
    EXPECT_EQ(FaceCount(again), FaceCount(body));
  }
}

TEST_F(Refeaturing, RadiiThatAreNearlyTheSameComeOffTogether) {
  // 2 and 2.005 fall into one group, 2 and 2.02 into two, and groups come in order of size, not in
  // the order they were made. The margin of 0.0051 below accepts either radius of a merged group.
  struct {
    std::vector<double> radii;
    std::vector<double> groups;
  } cases[]{{{2, 5, 2.005, 1}, {1, 2, 5}}, {{2, 2.02}, {2, 2.02}}};
  for (const auto& [radii, groups] : cases) {
    ZavBody* body = Block(100, 60, 40);
    for (std::size_t i = 0; i < radii.size(); ++i) body = Filleted(body, {Uprights[i]}, radii[i]);
    const Operator op = Found(body);
    ASSERT_EQ(op->GetNbRekFeatures(), groups.size());
    for (std::size_t i = 0; i < groups.size(); ++i)
      EXPECT_NEAR(FilletOf(*op, static_cast<int>(i) + 1)->GetRadius(), groups[i], 0.0051);
  }
}

// Of three different fillets that meet in a corner, none comes off alone.
TEST_F(Refeaturing, WhatCannotComeOffStaysWhereThatIsAllowed) {
  ZavBody* plain = Block(100, 60, 40);
  ZavBody* one = Filleted(plain, {Uprights[2]}, 3);
  const auto rounding = ZavPJexCreateDynAdvancedFillet(&factory, &topData, one);
  // The radii are 5, 4 and 3. The last one equals that of the separate upright made before, so at
  // first these two count as one feature.
  for (std::size_t i = 0; i < Corner.size(); ++i) {
    ZavDynFilletRadius radius(5 - static_cast<double>(i));
    rounding->Append(ZavDynEdgeFilletRibbon({EdgeNear(one, {Corner[i].x, Corner[i].y, Corner[i].z})}, {&radius}));
  }
  ASSERT_EQ(rounding->Run(), 0);
  ZavBody* body = rounding->GetResult();
  // Without the lenient mode, a feature that cannot come off is an error.
  EXPECT_THROW(SpecOf(*Found(body), 1), ZavTopOpIntError);

  const Operator op = Create(body);
  op->SetMode(ZavRftModeType_Lenient);
  op->InitInteractiveRefeaturing();
  ASSERT_EQ(op->GetNbRekFeatures(), 3);
  // The separate upright comes off and gives back what it had taken, Volume(plain) - Volume(one).
  // The corner edge of the same radius stays and becomes a feature of its own, which raises the
  // count from 3 to 4.
  ExpectFillet(FilletOf(*op, 1), 3, 1, Volume(body) + Volume(plain) - Volume(one));
  EXPECT_EQ(op->GetNbRekFeatures(), 4);
  for (int i = 2; i <= 4; ++i) EXPECT_FALSE(SpecOf(*op, i));
}

// The notch cuts the edge in two, and only one half is round.
TEST_F(Refeaturing, EdgesThatWereSharpAllAlongStayOut) {
  // What is left of the upper front edge runs from 0 to 40 and from 60 to 100, between the same
  // two faces. With the round gone both halves are sharp, and the feature must still name just the
  // one that was round.
  ZavBody* notched = Cut(Block(100, 60, 40), Block({40, -1, 30}, {60, 20, 41}));
  const Operator op = Found(Filleted(notched, {{20, 0, 40}}, 5));
  ASSERT_EQ(op->GetNbRekFeatures(), 1);
  ExpectFillet(FilletOf(*op, 1), 5, 1, Volume(notched));
}

TEST_F(Refeaturing, CallersPutFeaturesBackByThemselves) {
  const Operator op = Found(Filleted(Rounded({Front}, 5), {Back}, 3));
  const ZavHoxFeatSpecFilletCst* five = FilletOf(*op, 2);
  ZavHoxJournalList own(&configuration);
  // Radius 6 takes 36 * (1 - pi / 4) * 100 = 772.567 off the block, hence 239227.433.
  ZavBody* six = PutBack(*five, 6, own);
  ASSERT_TRUE(six);
  EXPECT_NEAR(Volume(six), 239227.433, 0.01);
  // The operator did not make this body itself. It is told the body before, the one after and the
  // journal that links them, and can then find the edge of fillet 1 in the new one.
  op->SetFeatureResult(2, five->GetInputBody(), six, &own);
  ExpectFillet(UpdatedFilletOf(*op, 1, six), 3, 1, 239227.433);
}

// Both steps have changed the edge of the next fillet.
TEST_F(Refeaturing, CallersMayChangeTheSolidOnTheWay) {
  const Operator op = Found(Filleted(Rounded({{50, 60, 0}}, 5), {{100, 30, 0}}, 3));
  const ZavHoxFeatSpecFilletCst* five = FilletOf(*op, 2);
  ZavHoxJournalList own(&configuration);
  const ZavTopData data(&configuration, &own);
  ZavBody* body = PutBack(*five, 5, own);
  ASSERT_TRUE(body);
  const auto move = ZavCreateTopMoveFaces(&factory, &data, body);
  // The round of 5 has already shortened the lower edge at x = 100; now the face it bounds goes 10
  // outwards. Both steps write to the same journal, so the edge can be followed from the input
  // body of five to the moved one.
  move->Append(ZavListPtrZavFace{FaceAt(body, {100, 30, 20})}, By(10, 0));
  ASSERT_EQ(move->Run(), 0);
  op->SetFeatureResult(2, five->GetInputBody(), move->GetResult(), &own);
  const ZavHoxFeatSpecFilletCst* three = UpdatedFilletOf(*op, 1, move->GetResult());
  ASSERT_TRUE(three);
  ZavBody* both = PutBack(*three, 3, own);
  ASSERT_TRUE(both);
  // The same shape made directly, on a block that is 110 long from the start.
  EXPECT_NEAR(Volume(both), Volume(Filleted(Filleted(Block(110, 60, 40), {{50, 60, 0}}, 5), {{110, 30, 0}}, 3)), 0.01);
}

// The small fillet runs along the large ones, or around the hole: also once these have come back in another size.
TEST_F(Refeaturing, FeaturesLeanOnOthersThatCameBackInAnotherSize) {
  ZavBody* round = Rounded(Uprights, 5);
  const Operator fillets = Found(Filleted(round, {Front}, 2));
  ASSERT_EQ(fillets->GetNbRekFeatures(), 2);
  // The upper rim consists of 4 sides and 4 arcs. When the uprights come back with 8 instead of 5
  // the arcs are other edges, but there are again 8 in all.
  EXPECT_EQ(EdgesOf(*FilletOf(*fillets, 1)).Size(), 8);
  const ZavHoxFeatSpecFilletCst* five = FilletOf(*fillets, 2);
  ZavHoxJournalList own(&configuration);
  ZavBody* eight = PutBack(*five, 8, own);
  ASSERT_TRUE(eight);
  fillets->SetFeatureResult(2, five->GetInputBody(), eight, &own);
  ExpectFillet(UpdatedFilletOf(*fillets, 1, eight), 2, 8, Volume(eight));

  ZavBody* drilled = Cut(Block(100, 60, 40), Cylinder(50, 30, 5, 16, 25));
  const Operator both =
      FoundInPasses(Filleted(drilled, {{55, 30, 40}}, 1), {ZavRftFeatType_HoleBasic, ZavRftFeatType_FilletCst});
  ASSERT_TRUE(FilletOf(*both, 1));
  // With the round at its mouth gone, a second pass over what is left has to bring the hole as
  // feature 2.
  both->RecognizeInc(), both->BuildGraphInc();
  ASSERT_EQ(both->GetNbRekFeatures(), 2);
  ZavBody* plain = SpecOf(*both, 2)->GetInputBody();
  ZavHoxJournalList journal(&configuration);
  const ZavTopData data(&configuration, &journal);
  // The hole comes back 14 wide instead of 10. The circle at its mouth, where the round belongs
  // now, consists of two edges.
  const auto drill = ZavCreateTopDrill(&factory, &data, plain, ZavMathLine({50, 30, 40}, {0, 0, -1}), 14, 15);
  ASSERT_EQ(drill->Run(), 0);
  both->SetFeatureResult(2, plain, drill->GetResult(), &journal);
  ExpectFillet(UpdatedFilletOf(*both, 1, drill->GetResult()), 1, 2, Volume(drill->GetResult()));
}

// What is known of the first ones by then has been told of earlier bodies.
TEST_F(Refeaturing, AllComeBackOneAfterTheOther) {
  ZavBody* drilled = Drilled(Cut(Block(100, 60, 40), Cylinder(30, 30, 5, 16, 25)), {{70, 30, 4}});
  ZavBody* whole = Filleted(drilled, {{35, 30, 40}}, 1);
  const Operator op = FoundInPasses(whole, {ZavRftFeatType_HoleBasic, ZavRftFeatType_FilletCst});
  // Asking for feature 1 takes it off, so that the second pass has a barer body to look at. The
  // pointer itself is set again below, to the block without any feature.
  ZavBody* body = SpecOf(*op, 1)->GetInputBody();
  op->RecognizeInc(), op->BuildGraphInc();
  ASSERT_EQ(op->GetNbRekFeatures(), 3);
  body = SpecOf(*op, 3)->GetInputBody();
  EXPECT_NEAR(Volume(body), 240000, 0.01);
  // The operator is given the address of each journal. Held through pointers, they keep their
  // place when the vector grows and last until the loop is long over.
  std::vector<std::unique_ptr<ZavHoxJournalList>> journals;
  // What came off last goes back first. Feature 3 belongs to the bare block, so its spec serves as
  // it was found; 2 and 1 have to be fitted to the body as rebuilt so far.
  for (int i = 3; i > 0; --i) {
    ZavRftStatusType status;
    ZavHoxFeatSpec* spec = SpecOf(*op, i);
    if (i < 3) op->GetUpdatedSpec(i, body, status, spec);
    ASSERT_TRUE(spec);
    ZavHoxJournalList& journal = *journals.emplace_back(std::make_unique<ZavHoxJournalList>(&configuration));
    if (const auto* fillet = dynamic_cast<ZavHoxFeatSpecFilletCst*>(spec)) {
      body = PutBack(*fillet, fillet->GetRadius(), journal);
    } else {
      // What is no fillet has to be a hole here: the cast to a reference throws if it is not.
      const auto& hole = dynamic_cast<const ZavHoxFeatSpecHoleBasic&>(*spec);
      ZavMathPoint point;
      ZavMathVector direction;
      hole.GetPoint(point), hole.GetExtrDir(direction);
      const ZavTopData data(&configuration, &journal);
      const auto drill = ZavCreateTopDrill(&factory, &data, hole.GetInputBody(), ZavMathLine(point, direction),
                                           hole.GetDiameter(), hole.GetDepth());
      body = drill->Run() == 0 ? drill->GetResult() : nullptr;
    }
    ASSERT_TRUE(body) << i;
    op->SetFeatureResult(i, spec->GetInputBody(), body, &journal);
  }
  EXPECT_NEAR(Volume(body), Volume(whole), 0.01);
  EXPECT_EQ(FaceCount(body), FaceCount(whole));
}

TEST_F(Refeaturing, RefusesWrongValuesAndOrders) {
  ZavBody* body = Rounded({Front}, 5);
  const Operator op = Create(body);
  ZavRftStatusType status;
  ZavHoxFeatSpec* spec;
  ExpectInvalidInput([&] { op->SetFeatureType(static_cast<ZavRftFeatType>(3)); });
  ExpectInvalidInput([&] { op->SetMode(static_cast<ZavRftModeType>(2)); });
  // Create has already given the operator a shell.
  ExpectInvalidInput([&] { op->SetShell(body->GetShell(FaceAt(body, {50, 30, 0}))); });
  // Before recognition there is nothing to count or to take off. Afterwards it is the other way
  // round: a second recognition is refused.
  ExpectInvalidInput([&] { op->GetNbRekFeatures(); });
  ExpectInvalidInput([&] { op->DefeatureAll(); });
  EXPECT_EQ(op->InitInteractiveRefeaturing(), 0);  // nothing of it has changed the operator
  EXPECT_EQ(op->GetNbRekFeatures(), 1);
  ExpectInvalidInput([&] { op->InitInteractiveRefeaturing(); });
  // Zero is refused, since numbers start at 1. A number past the end, as in the next call, is not
  // refused but gives a null spec.
  ExpectInvalidInput([&] { op->GetUpdatedSpec(0, body, status, spec); });
  op->GetRootDftBodyAndSpec(2, status, spec);
  EXPECT_FALSE(spec);
  op->DefeatureAll();
  ExpectInvalidInput([&] { op->DefeatureAll(); });

  const Operator withoutShell(ZavCreateRefeaturingOperator(&factory, &topData, body));
  withoutShell->SetFeatureType(ZavRftFeatType_FilletCst);
  ExpectInvalidInput([&] { withoutShell->InitInteractiveRefeaturing(); });
  withoutShell->InitInteractiveRefeaturing_Inc();  // passes do without
  EXPECT_EQ(withoutShell->RecognizeInc() + withoutShell->BuildGraphInc(), 0);
  EXPECT_EQ(withoutShell->GetNbRekFeatures(), 1);
}

// --- Holes ------------------------------------------------------------------------------------------------------

TEST_F(Refeaturing, AHoleComesBackAsPointDirectionWidthAndDepth) {
  // The cylinder stands from 25 to 41, one beyond the top, so the hole is 15 deep and takes pi *
  // 25 * 15 = 1178.097.
  ZavBody* drilled = Cut(Block(100, 60, 40), Cylinder(50, 30, 5, 16, 25));
  ASSERT_NEAR(Volume(drilled), 238821.903, 0.01);
  const Operator op = Found(drilled, {ZavRftFeatType_HoleBasic});
  ASSERT_EQ(op->GetNbRekFeatures(), 1);
  const auto* hole = dynamic_cast<ZavHoxFeatSpecHoleBasic*>(SpecOf(*op, 1));
  ASSERT_TRUE(hole);
  EXPECT_NEAR(Volume(hole->GetInputBody()), 240000, 0.01);
  EXPECT_NEAR(hole->GetDiameter(), 10, 1e-6);
  EXPECT_NEAR(hole->GetDepth(), 15, 1e-6);
  ZavMathPoint point;
  ZavMathVector direction;
  hole->GetPoint(point), hole->GetExtrDir(direction);
  // The point lies at the mouth of the hole and the direction leads into the solid, so the two can
  // be handed to the drill as they are.
  EXPECT_LT(point.DistanceTo({50, 30, 40}), 1e-6);
  EXPECT_NEAR(direction.GetZ(), -1, 1e-9);
  EXPECT_EQ(hole->GetClogType(), ZavCellManifoldHoleNavigatorInterface::FlatEnd);

  const auto drill = ZavCreateTopDrill(&factory, &topData, hole->GetInputBody(), ZavMathLine(point, direction),
                                       hole->GetDiameter(), hole->GetDepth());
  ASSERT_EQ(drill->Run(), 0);
  EXPECT_NEAR(Volume(drill->GetResult()), 238821.903, 0.01);
  // Six faces of the block, the floor, and the wall in two halves.
  EXPECT_EQ(FaceCount(drill->GetResult()), 9);
}

TEST_F(Refeaturing, ABlindHoleInALeaningFaceIsAsDeepAsItsAxis) {
  ZavBody* wedge = Chamfered(Block(100, 60, 40), {Front}, 20);  // 30 high at y = 10
  // The hole goes down to 10. Its wall is 17 high at y = 7, where the leaning face is at 27, and
  // 23 at y = 13; the depth is what the axis has, 30 - 10 = 20.
  const Operator op = Found(Cut(wedge, Cylinder(50, 10, 3, 31, 10)), {ZavRftFeatType_HoleBasic});
  ASSERT_EQ(op->GetNbRekFeatures(), 1);
  const auto* hole = dynamic_cast<ZavHoxFeatSpecHoleBasic*>(SpecOf(*op, 1));
  ASSERT_TRUE(hole);
  EXPECT_NEAR(Volume(hole->GetInputBody()), Volume(wedge), 0.01);
  EXPECT_NEAR(hole->GetDepth(), 20, 1e-6);
}

// The narrow hole ends in the round wall of the bore, and must not touch its far side when it is put back. The bore can
// come off only after it.
TEST_F(Refeaturing, AHoleComesOffBeforeTheBoreThatItRunsInto) {
  ZavBody* bored = Drilled(Block(100, 60, 40), {{50, 30, 2.1}});
  // From x = 100 the hole runs 50 and stops on the axis of the bore. With radius 2 against 2.1 it
  // meets the wall between x = 52.1 in the middle and 50.6 at the sides, and stays clear of the
  // far side at 47.9.
  const auto drill = ZavCreateTopDrill(&factory, &topData, bored, ZavMathLine({100, 30, 20}, {-1, 0, 0}), 4, 50);
  ASSERT_EQ(drill->Run(), 0);
  const Operator op = Found(drill->GetResult(), {ZavRftFeatType_HoleBasic});
  ASSERT_EQ(op->GetNbRekFeatures(), 2);
  EXPECT_NEAR(Volume(SpecOf(*op, 1)->GetInputBody()), Volume(bored), 0.01);
  EXPECT_NEAR(Volume(SpecOf(*op, 2)->GetInputBody()), 240000, 0.01);
}

// A counterbore stays; a hole that leaves through a face that leans comes off like others.
TEST_F(Refeaturing, PlainHolesComeOffAndOthersStay) {
  ZavBody* bored = Cut(Drilled(Block(100, 60, 40), {{30, 30, 5}, {70, 30, 5}}), Cylinder(70, 30, 10, 11, 30));
  ASSERT_NEAR(Volume(bored), 231360.620, 0.01);
  ZavBody* rounded = Filleted(Cut(Block(100, 60, 40), Cylinder(50, 30, 5, 16, 25)), {Front}, 5);
  ASSERT_NEAR(Volume(rounded), 238285.398, 0.01);
  ZavBody* wedge = Chamfered(Block(100, 60, 40), {Front}, 20);
  ZavBody* leaning = Drilled(wedge, {{50, 10, 3}});
  const Types holes{ZavRftFeatType_HoleBasic}, both{ZavRftFeatType_HoleBasic, ZavRftFeatType_FilletCst};
  // A plain hole of radius 5 gives back pi * 25 * 40 = 3141.593, which leads from 231360.620 to
  // 234502.213 with the counterbore still there. The wedge has 7 faces, six and its chamfer.
  struct {
    ZavBody* body;
    Types types;
    int features;
    double volume;
    int faces;
  } cases[]{{bored, holes, 1, 234502.213, 11}, {rounded, both, 2, 240000, 6}, {leaning, holes, 1, Volume(wedge), 7}};
  // Run throws without this switch, while recognising does without it. The object has to stay
  // alive through the loop.
  const auto enabled = ZavScopedSwitch::Environment("Refeat_Enabled", "Yes");
  for (const auto& [body, types, features, volume, faces] : cases) {
    EXPECT_EQ(Found(body, types)->GetNbRekFeatures(), features);
    ExpectRun(*Create(body, types), volume, faces);
  }
}

// --- Runs -------------------------------------------------------------------------------------------------------

TEST_F(Refeaturing, ARunTakesEverythingOffOnce) {
  ZavBody* body = Filleted(Rounded({Front}, 5), {Back}, 3);
  EXPECT_THROW(Create(body)->Run(), ZavTopOpIntError);  // not enabled
  const auto enabled = ZavScopedSwitch::Environment("Refeat_Enabled", "Yes");
  const Operator op = Create(body);
  ExpectRun(*op, 240000, 6);
  ExpectInvalidInput([&] { op->Run(); });
  ExpectRun(*Create(Filleted(Rounded({{0, 0, 20}}, 1), {Front}, 3)), 240000, 6);  // the smaller one goes last
  ZavListPtrZavGeometry images;
  // The journal has to lead from the upper face of the first body through both removals to the one
  // upper face of the result.
  topData.GetJournal()->FindLasts(FaceAt(body, {50, 30, 40}), images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(op->GetResult(), {50, 30, 40})});

  // From here on runs work in passes and must reach the same end. When nothing is found, a run
  // succeeds and hands back the very body it was given.
  const auto inPasses = ZavScopedSwitch::Environment("Refeat_IncrRecog", "Yes");
  ExpectRun(*Create(body), 240000, 6);
  ZavBody* plain = Block(100, 60, 40);
  const Operator nothing = Create(plain);
  EXPECT_EQ(nothing->Run(), 0);
  EXPECT_EQ(nothing->GetResult(), plain);
}

TEST_F(Refeaturing, SeedsPutFilletsBackTheirWay) {
  // There is one seed for all calls: CreateSeed overwrites its spec and returns the same address,
  // which is enough for a body with a single fillet. Compute reads that spec, so it has to come
  // after CreateSeed.
  struct Seed : ZavRefeatureSeed {
    std::function<ZavBody*(ZavHoxFeatSpecFilletCst&, ZavHoxJournalList&)> putBack;
    ZavHoxFeatSpecFilletCst spec{nullptr};
    ZavHoxJournalList journal;
    ZavBody *without = nullptr, *result = nullptr;
    void SetDefeaturedBody(ZavBody* body) override { without = body; }
    void Compute() override { result = putBack(spec, journal); }
    ZavHoxFeatSpec* GetSpec() override { return &spec; }
    ZavBody* GetResBody() override { return result; }
    ZavHoxJournalList* GetResJournal() override { return &journal; }
  };
  struct Seeds : ZavRefeatureSeedFactory {
    Seed seed;
    int received = 0;
    ZavRefeatureSeed* CreateSeed(const ZavHoxFeatSpecFilletCst& spec) override { return seed.spec = spec, &seed; }
    void ReceiveSeed(ZavRefeatureSeed&) override { ++received; }
  } seeds;
  // The fillet is put back with 6 instead of 5, but in the seed alone. The result of the run is
  // still the sharp block with 240000 and 6 faces.
  seeds.seed.putBack = [&](auto& spec, auto& own) { return PutBack(spec, 6, own); };
  const Operator op = Create(Rounded({Front}, 5));
  op->SetOnSeed();
  op->SetFilletSeedFactory(&seeds);
  ExpectRun(*op, 240000, 6);
  EXPECT_EQ(seeds.received, 1);
  ASSERT_TRUE(seeds.seed.result);
  EXPECT_NEAR(Volume(seeds.seed.result), 239227.433, 0.01);
}

TEST_F(Refeaturing, RecordsKeepWhatWasAskedFor) {
  const auto enabled = ZavScopedSwitch::Environment("Refeat_Enabled", "Yes");
  ZavBody* body = Filleted(Cut(Block(100, 60, 40), Cylinder(50, 30, 5, 16, 25)), {Front}, 5);
  const Operator op = Create(body, {ZavRftFeatType_FilletCst, ZavRftFeatType_HoleBasic});
  op->SetMode(ZavRftModeType_Lenient);
  ZavMathStream record;
  op->WriteInput(record);
  const auto load = [](ZavMathStream& in, double) { return Operator(ZavLoadRefeaturing(in)); };
  // Output is captured as long as this object lives, so it is made before the replay and read
  // after it.
  const ZavHoxOutputCapture written;
  EXPECT_NEAR(VolumeOfReplay(record, load), 240000, 0.01);
  const std::string told = written.GetText();
  // The inner search gives the outer one its start. If the first line is missing the start is npos
  // and the outer search finds nothing, so a missing line and a wrong order both fail.
  EXPECT_NE(told.find("\nConcatJournal apres Tass\n", told.find("\nConcatJournal avant Tass\n")), std::string::npos);
}

// Records of the first version have no mode. Numbers that cannot be are refused before anything is made of them.
TEST(RefeaturingInputs, AreReadWithCare) {
  // The unsound rows have one wrong number each: a count far beyond the single type that is
  // stored, a negative count, a type of 3 and a mode of 7.
  struct {
    int version, count, type, mode;
    bool isSound;
  } cases[]{{2, 1, 2, 1, true},   {1, 1, 2, 0, true},  {2, 2'000'000'000, 2, 1, false},
            {2, -1, 2, 1, false}, {2, 1, 3, 1, false}, {2, 1, 2, 7, false}};
  const ZavGeoFactory factory;
  for (const auto& [version, count, type, mode, isSound] : cases) {
    ZavMathStream written;
    ZavOperatorRecord toWrite(written);
    int number = count, kind = type, how = mode;
    toWrite.Long(number, "LFeatTypesSize"), toWrite.Long(kind, "");
    if (version > 1) toWrite.Long(how, "");
    ZavMathStream read(written.GetBytes());
    ZavOperatorRecord record(read, factory);
    // The reader is told the version, as it is not among the values written above. For version 1
    // it must not look for a mode, and the mode is then 0.
    record.SetVersion(static_cast<short>(version));
    ZavRefeaturingInputs inputs;
    if (!isSound) {
      EXPECT_THROW(inputs.Exchange(record), ZavError) << count << " " << type << " " << mode;
      continue;
    }
    inputs.Exchange(record);
    EXPECT_EQ(inputs.types, ZavRawCollint{type});
    EXPECT_EQ(inputs.mode, mode);
  }
}

TEST_F(Refeaturing, TheBridgeFindsFilletsByItself) {
  // No kind of feature is asked for here, and the round is still expected among the ribbons.
  const std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, Rounded({Front}, 5)));
  ASSERT_EQ(bridge->Run(), 0);
  ZavBody* recognised;
  bridge->GetResult(recognised);
  const auto navigator = ZavPJexCreateDRepNavigatorInterface(&configuration, recognised);
  ASSERT_TRUE(navigator);
  const auto fillets = navigator->GetManifoldRibbonNavigatorsItf();
  double radius = 0;
  ASSERT_EQ(fillets.size(), 1);
  EXPECT_TRUE(fillets[0]->GetRadius(radius));
  EXPECT_NEAR(radius, 5, 1e-6);
  // The result is handed over once; a second call sets the pointer to null.
  bridge->GetResult(recognised);
  EXPECT_FALSE(recognised);
}

TEST_F(Refeaturing, TheBridgeFindsWhatItIsAskedFor) {
  ZavBody* plate = Block(100, 60, 10);
  // An angle of sheet, 2 thick. The inner radius of 3 and the outer one of 5 = 3 + 2 share their
  // axis, so the bend is as thick as the rest. Two walls and the bend make 3 groups.
  ZavBody* sheet = Cut(Block(60, 80, 40), Block({2, -1, 2}, {61, 81, 41}));
  sheet = Filleted(Filleted(sheet, {{2, 40, 2}}, 3), {{0, 40, 0}}, 5);
  ZavBody* slot = Cut(Drilled(plate, {{30, 30, 5}, {60, 30, 5}}), Block({30, 25, -1}, {60, 35, 11}));
  // Four corners cut by 9 leave 12 of the short side of 30. They run the full height, but are not
  // to be taken for notches.
  ZavBody* octagon = Chamfered(Block(30, 60, 10), {EdgeAt{0, 0, 5}, {30, 0, 5}, {0, 60, 5}, {30, 60, 5}}, 9);
  using Bridge = ZavBToD_BdgAdv;
  struct {
    Bridge::FeatureType type;
    ZavBody* body;
    int found;
  } cases[]{{Bridge::Holes, Drilled(plate, {{30, 30, 5}}), 1},
            {Bridge::Slots, slot, 1},
            {Bridge::PadsAndPockets, Cut(plate, Block({20, 20, 5}, {50, 40, 11})), 1},
            {Bridge::PadsAndPockets, Cut(plate, Cut(Cylinder(50, 30, 20, 6, 5), Cylinder(50, 30, 15, 6, 5))), 2},
            {Bridge::Notches, Cut(plate, Block({30, -1, 5}, {60, 20, 11})), 1},
            {Bridge::Notches, Cut(plate, Block({30, -1, 5}, {60, 61, 11})), 1},  // right across
            {Bridge::Notches, octagon, 0},
            {Bridge::Cutouts, Cut(plate, Block({20, 20, -1}, {50, 40, 11})), 1},
            {Bridge::WallsAndBends, sheet, 3}};
  for (const auto& [type, body, found] : cases) {
    SCOPED_TRACE(type);
    const std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, body));
    // The answer is 1 for an unknown kind and 2 for a known one, also when it is asked for again.
    // Asking twice must not double what is found.
    EXPECT_EQ(bridge->AddFeatureType(5), 1);  // nobody knows this kind
    EXPECT_EQ(bridge->AddFeatureType(type), 2);
    EXPECT_EQ(bridge->AddFeatureType(type), 2);
    if (type == Bridge::WallsAndBends) bridge->SetReferenceFace(FaceAt(body, {0, 40, 30}));
    ASSERT_EQ(bridge->Run(), 0);
    ZavBody* recognised;
    bridge->GetResult(recognised);
    const auto navigator = ZavPJexCreateDRepNavigatorInterface(&configuration, recognised);
    ASSERT_TRUE(navigator);
    EXPECT_EQ(navigator->GetGroupNavigators().size(), found);
  }
}

// The block around the body is higher than the plate: that is no concern of the notches.
TEST_F(Refeaturing, NotchesAreAsDeepAsTheirWallsWhateverStandsElsewhere) {
  // The first notch goes down from 20 to 13 and the second to 12, so they are 7 and 8 deep from
  // above; seen from the side both reach in by 10.
  ZavBody* plate = Cut(Block(120, 70, 20), Block({20, -1, 13}, {28, 10, 21}));
  plate = Cut(plate, Block({95, 60, 12}, {105, 71, 21}));
  ZavBody* body = Joined(plate, Block({80, 30, -5}, {90, 40, 0}));
  // The second turn adds a pad that rises to 34. The whole then measures 39 in height instead of
  // 25, and the depths to expect stay the same.
  for (int pads = 1; pads <= 2; ++pads, body = Joined(body, Block({40, 30, 20}, {50, 40, 34}))) {
    SCOPED_TRACE(pads);
    const std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, body));
    bridge->AddFeatureType(ZavBToD_BdgAdv::Notches);
    ASSERT_EQ(bridge->Run(), 0);
    ZavBody* recognised;
    bridge->GetResult(recognised);
    const auto groups = ZavPJexCreateDRepNavigatorInterface(&configuration, recognised)->GetGroupNavigators();
    ASSERT_EQ(groups.size(), 2u);
    for (const auto& group : groups) {
      const auto* notch = group->GetAsNotchNavigatorInterface();
      ASSERT_TRUE(notch);
      const bool isFirst = notch->GetAxis().GetOrigin().GetX() < 50;
      // These notches are open at the top and at the side and can be read either way, so the depth
      // to expect follows from the direction that is told.
      const bool isUpright = std::abs(notch->GetExtrusionDirection().GetZ()) > 0.5;  // else it was cut from the side
      EXPECT_NEAR(notch->GetDepth(), isUpright ? (isFirst ? 7 : 8) : 10, 1e-6);
    }
  }
}

TEST_F(Refeaturing, TheFloorOfAGrooveAroundARodIsNoPad) {
  const auto bar = [](double radius, double from, double to) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, from}, gp::DZ()), radius, to - from).Shape();
  };
  const TopoDS_Shape groove = BRepAlgoAPI_Cut(bar(20, 40, 43), bar(10, 40, 43)).Shape();
  const TopoDS_Shape rod = BRepAlgoAPI_Fuse(bar(12, 0, 100), bar(5, 100, 110)).Shape();  // with a pin at its end
  // The groove leaves a core of radius 10 in a rod of radius 12, and the pin has radius 5. With
  // both on the body, no more than one group may be found.
  ZavBody* body = ZavSolidBodyOf(factory, BRepAlgoAPI_Cut(rod, groove).Shape());
  const std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, body));
  bridge->AddFeatureType(ZavBToD_BdgAdv::PadsAndPockets);
  ASSERT_EQ(bridge->Run(), 0);
  bridge->GetResult(body);
  EXPECT_EQ(ZavPJexCreateDRepNavigatorInterface(&configuration, body)->GetGroupNavigators().size(), 1u);
}

// Two bores that cross are as long as the body, however wide they are; a slanted one is as deep as its axis runs.
TEST_F(Refeaturing, ATableOfHolesHasThemAsTheyWereDrilled) {
  const auto along = [](gp_Pnt from, gp_Dir way, double radius, double depth) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2(from, way), radius, depth).Shape();
  };
  const TopoDS_Shape sink = BRepPrimAPI_MakeCone(gp_Ax2({30, 30, 30}, -gp::DZ()), 6, 3, 3).Shape();
  // An entry is diameter, sink diameter and depth. The bore of radius 3 is drilled from y = -1 to
  // 29, but ends at the wall of the other at 30 - 5 = 25. The slanted one crosses 30 in height and
  // 30 in width, which is 42.4. In the last row a wide bore takes the lowest 5, and the hole still
  // counts as 30 deep.
  const struct {
    std::vector<TopoDS_Shape> cuts;
    std::vector<std::string> holes;
  } cases[]{
      {{along({-1, 30, 15}, gp::DX(), 5, 62), along({30, -1, 15}, gp::DY(), 5, 62)}, {"10 0 60.0", "10 0 60.0"}},
      {{along({-1, 30, 15}, gp::DX(), 5, 62), along({30, -1, 15}, gp::DY(), 3, 30)}, {"10 0 60.0", "6 0 25.0"}},
      {{along({10, 30, 40}, {1, 0, -1}, 2, 60)}, {"4 0 42.4"}},
      {{along({30, 30, -1}, gp::DZ(), 3, 32), sink}, {"6 12 30.0"}},
      {{along({30, 30, -1}, gp::DZ(), 3, 32), sink, along({30, 30, -1}, gp::DZ(), 7, 6)}, {"6 12 30.0"}},
  };
  for (const auto& [cuts, holes] : cases) {
    SCOPED_TRACE(holes[0]);
    TopoDS_Shape solid = BRepPrimAPI_MakeBox(60, 60, 30).Shape();
    for (const TopoDS_Shape& cut : cuts) solid = BRepAlgoAPI_Cut(solid, cut).Shape();
    ZavBody* body = ZavSolidBodyOf(factory, solid);
    const std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, body));
    bridge->AddFeatureType(ZavBToD_BdgAdv::Holes);
    // Asked for as well, so that a bore taken for a pocket would turn up as an extra entry, "no
    // hole", and spoil the comparison.
    bridge->AddFeatureType(ZavBToD_BdgAdv::PadsAndPockets);
    ASSERT_EQ(bridge->Run(), 0);
    bridge->GetResult(body);
    std::vector<std::string> found;
    for (const auto& group : ZavPJexCreateDRepNavigatorInterface(&configuration, body)->GetGroupNavigators()) {
      char text[99] = "no hole";
      if (const auto* hole = group->GetAsHoleNavigatorInterface())
        snprintf(text, sizeof text, "%.0f %.0f %.1f", hole->GetDiameter(), hole->GetSinkDiameter(), hole->GetDepth());
      found.push_back(text);
    }
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(holes));
  }
}

// As deep as they rise from the body, whatever they are rounded with.
TEST_F(Refeaturing, MouldedPadsAndPocketsAreToldWithTheirDraft) {
  // Over a height of 9, a lean of 3 degrees moves a side by 9 * tan(3 degrees), about 0.47. The
  // upper edges of the pad are therefore at x = 30.47 and y = 20.47, where the rounds are placed.
  const double degrees = 3, lean = degrees * ZavDegreeToRadian, top = 9 * std::tan(lean);
  // The four sides are tilted about the height z, where the block keeps its 30 x 20. A negative
  // angle lets it widen upwards, as a pocket cut with it has to.
  const auto leaning = [&](double z, double inwards) {
    return Leaned(*this, Block({30, 20, z}, {60, 40, z + 9}),
                  {{30, 30, z + 4}, {60, 30, z + 4}, {45, 20, z + 4}, {45, 40, z + 4}}, {45, 30, z}, inwards);
  };
  ZavBody* plate = Block(100, 60, 30);
  ZavBody* pad = Joined(plate, leaning(30, degrees));
  // More of its faces run along it than stand around it.
  ZavBody* groove = Cut(plate, Filleted(Block({30, 20, 21}, {60, 40, 31}), {{45, 20, 21}, {45, 40, 21}}, 2));
  const std::pair<ZavBody*, double> cases[]{{pad, lean},
                                            {Filleted(pad, {{30 + top, 30, 39}, {45, 20 + top, 39}}, 1), lean},
                                            {Cut(plate, leaning(21, -degrees)), lean},
                                            {Joined(plate, Cone(45, 30, 8, 8 - top, 9, 30)), lean},
                                            {Chamfered(groove, {{45, 20, 30}}, 1), 0}};
  // The pairs are copied, because GetResult writes the recognised body into the same variable.
  for (auto [body, draft] : cases) {
    const std::unique_ptr<ZavBToD_Bdg> bridge(ZavBToD_BdgAdvCreate(&factory, &topData, body));
    bridge->AddFeatureType(ZavBToD_BdgAdv::PadsAndPockets);
    ASSERT_EQ(bridge->Run(), 0);
    bridge->GetResult(body);
    const auto groups = ZavPJexCreateDRepNavigatorInterface(&configuration, body)->GetGroupNavigators();
    ASSERT_EQ(groups.size(), 1u);
    const auto* told = groups[0]->GetAsPadPocketNavigatorInterface();
    ASSERT_TRUE(told);
    EXPECT_NEAR(told->GetDepth(), 9, 1e-6);
    EXPECT_NEAR(told->GetDraftAngle(), draft, 1e-6);
    EXPECT_NEAR(std::abs(told->GetExtrusionDirectionForApp().GetZ()), 1, 1e-9);
  }
}

}  // namespace
