// What callers choose, change and get to read of a feature tree.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRep_Tool.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <functional>
#include <numbers>

#include "FeatureTrees.h"
#include "QelCADExtrude.h"
#include "QelCADFeatureTree.h"
#include "QelCADProfileSurface.h"
#include "QelCADSplit.h"
#include "Reconstruction.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavHoxRefeatureImpl.h"
#include "ZavRefeatureRecognition.h"
#include "ZavfynProjectPilot.h"

// A post that winds and grows wider in the middle: nothing makes it, and the warning names its skins.
TEST_F(Reconstruction, TellsWhatItCannotExplain) {
  // The first argument asks for a closed solid. Ruled sides are not asked for, so the skins run
  // smoothly through all three wires instead of breaking at the middle one.
  BRepOffsetAPI_ThruSections post(true);
  // Each square is given by its height, the distance of its corners from the axis and its turn in
  // radians. The distance goes 10, 15, 9 while the turn grows to 1.4, so neither a prism, a
  // revolution nor a plain draft fits.
  for (const auto& [height, half, turn] : {std::tuple(0, 10, 0.), {20, 15, 0.5}, {45, 9, 1.4}}) {
    BRepBuilderAPI_MakePolygon border;
    for (int i = 0; i < 4; ++i)
      border.Add(gp_Pnt(half * std::cos(turn + i * std::numbers::pi / 2),
                        half * std::sin(turn + i * std::numbers::pi / 2), height));
    border.Close();
    post.AddWire(border.Wire());
  }
  const TreeMatch match = MatchTree(scene, ZavBodyOf(scene.factory, post.Shape()));
  EXPECT_GT(match.uncovered, 0);
  EXPECT_TRUE(match.isOther);
}

// Each solid leads recognition to a remark of its own, which is looked for in the captured text.
// The tree itself is not judged here.
TEST_F(Reconstruction, TellsHowItReadsFeatures) {
  // Two plates of 50 by 50, at heights 0 to 10 and 50 to 60, held apart by a post of 10 by 10.
  // From above, the post lies wholly within both plates.
  ZavBody* column = scene.Joined(scene.Joined(scene.Block(50, 50, 10), scene.Block({20, 20, 10}, {30, 30, 50})),
                                 scene.Block({0, 0, 50}, {50, 50, 60}));
  // The line is compared letter by letter, including its blanks and the line end. Changing the
  // wording of a message therefore means changing it here, too.
  const struct {
    ZavBody* solid;
    const char* line;
  } cases[] = {
      {scene.Joined(Block(), scene.Block({0, 0, 40}, {20, 20, 50})), "Notch : Multiple lateral faces !\n"},
      {scene.Cut(scene.Cut(Block(), scene.Cylinder(50, 30, 5, 31, 10)), scene.Cone(50, 30, 0, 5, 3, 7)),
       "Hole with transition faces  !\n"},
      {scene.Cut(PostOnSlantedBlock(), scene.Block({50, 20, 10}, {70, 40, 90})),
       "### Non-planar closed profile of Pad/Pocket --> Creating planar closed profile.. \n"},
      {column, "Morvanex : Pad on border\n"},
  };
  for (const auto& [solid, line] : cases) {
    // The capture has to exist before recognition starts. As it belongs to one round of the loop,
    // text from an earlier solid cannot satisfy a later case.
    const ZavHoxOutputCapture told;
    MatchTree(scene, solid);
    EXPECT_NE(told.GetText().find(line), std::string::npos) << line;
  }
}

// A plain cylinder of radius 10 and length 40 is normally told as "extrude+". With the switch set,
// the same solid has to come out as a revolution that is just as exact.
TEST_F(Reconstruction, TurnsCylindersWhenOnlyRevolutionsAreWanted) {
  const ZavScopedSwitch only = ZavScopedSwitch::Environment("K3R_REVOLVE_ONLY", "1");
  const TreeMatch match = MatchTree(scene, Shaft({{10, 40}}));
  EXPECT_EQ(match.features, "revolve+");
  EXPECT_LT(match.error, Exact);
}

// Nothing makes the end, which is bent both ways: the second look must not bring the pad back.
TEST_F(Reconstruction, TurnsWhatCouldBeExtrudedWhenThatIsPreferred) {
  // Splits stay off for both rounds. Otherwise a pad cut off by a surface could explain the bent
  // end, and the tree would have more than the one feature asked for below.
  const ZavScopedSwitch noSplits = ZavScopedSwitch::Environment("K3R_SPLIT", "0");
  ZavBody* solid = scene.Cut(scene.Cylinder(30, 20, 10, 60), BeyondArch());
  for (const bool turns : {false, true}) {
    // A new operation for each preference, so that nothing found in the first round carries over
    // to the second.
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
    auto* run = static_cast<ZavHoxRefeatureImpl*>(op->RequireExtensible());
    // The preference has to be set before Run, which does the choosing.
    op->PreferRevolveThanExtrude(turns);
    ASSERT_EQ(op->Run(), 0);
    const QelCandidateList& features = run->GetBestSequence().getSequenceFeatures();
    // The check for exactly one feature stops the test before features[0] is read from an empty
    // list. It also shows that no second feature was added for the bent end.
    ASSERT_EQ(features.size(), 1u);
    // The comparison works both ways: the feature must be a revolution when turning is preferred,
    // and must not be one otherwise.
    EXPECT_EQ(dynamic_cast<const QelDigitizationRevolve*>(features[0].get()) != nullptr, turns);
  }
}

// Each solid is matched with a search at its default and again with it switched off. This shows
// that the search contributes something that the others do not make up for.
TEST_F(Reconstruction, ExplainsLessWithASearchSwitchedOff) {
  const struct {
    const char* name;
    ZavBody* solid;
  } cases[] = {
      {"K3R_REVOLVE", BevelledShaft()},
      {"K3R_PartialRevolves", Rod(8, {{30, 90}})},
      {"K3R_RecogMorePads", scene.Chamfered(Block(), AllEdges(), 5)},
      {"K3R_SPLIT", scene.Cut(scene.Cut(scene.Cylinder(0, 0, 10, 60), Leaning(0.4)), Leaning(-0.4))},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    // Has to come before the switch is set, as it gives the values to compare with.
    const TreeMatch on = MatchTree(scene, one.solid);
    const ZavScopedSwitch isOff = ZavScopedSwitch::Environment(one.name, "0");
    const TreeMatch off = MatchTree(scene, one.solid);
    // A missing search may show in two ways: the rebuilt body gets worse by more than the
    // tolerance, or it stays exact but takes more features. Either is enough.
    EXPECT_TRUE(off.error > on.error + Exact || off.count > on.count) << on.features << ", then " << off.features;
  }
}

// Without the search for what is open at a side, two others can stand in.
TEST_F(Reconstruction, FindsMoreWhenAsked) {
  // Both stay off for the whole test. With them on, the solids could be exact from the start, and
  // the first expectation in the loop would fail.
  const ZavScopedSwitch noNotches = ZavScopedSwitch::Environment("K3R_NOTCH", "0"),
                        noRoughOnes = ZavScopedSwitch::Environment("K3R_RecogMoreBasePads", "0");
  // The four points are the middles of the top edges of the block, which measures 100 by 60 by 40.
  ZavBody* bevelled = scene.Chamfered(Block(), {{50, 0, 40}, {50, 60, 40}, {0, 30, 40}, {100, 30, 40}}, 14);
  // Takes a corner of 50 by 40 by 30 off the block. The tool reaches 1 beyond the block at 101, 61
  // and 41, so that no faces coincide in the cut.
  ZavBody* step = Without(Block(), {50, 20, 10}, {101, 61, 41});
  const struct {
    const char* name;
    ZavBody* solid;
    const char* features;
  } cases[] = {
      {"K3R_RecogMoreSplits", bevelled, "extrude+ split split split split"},
      {"K3R_RecogMorePocketsPlaneSupp", step, "extrude+ extrude-"},
      {"K3R_AdvancedPadRecog_1", step, "extrude+ extrude+"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    // Matched before the search is switched on, to show that the solid is not yet explained
    // exactly. Without this the second half would prove nothing about the search.
    EXPECT_GT(MatchTree(scene, one.solid).error, Exact);
    const ZavScopedSwitch on = ZavScopedSwitch::Environment(one.name, "1");
    const TreeMatch match = MatchTree(scene, one.solid);
    // The step is used twice on purpose: one search tells it as a block with a pocket, the other
    // as two pads. The text shows which of them was at work.
    EXPECT_EQ(match.features, one.features);
    EXPECT_LT(match.error, Exact);
    EXPECT_EQ(match.uncovered, 0);
  }
}

// Without a split for the slanted top nothing makes it exactly: layers come nearer than cuts alone.
TEST_F(Reconstruction, ComesNearWhereNothingIsExact) {
  // With splits on, this solid is told exactly as "extrude+ split extrude+". Switching them off
  // leaves the slanted top without a feature that makes it.
  const ZavScopedSwitch noSplits = ZavScopedSwitch::Environment("K3R_SPLIT", "0");
  ZavBody* solid = PostOnSlantedBlock();
  const TreeMatch match = MatchTree(scene, solid);
  EXPECT_LT(match.error, 0.08);
  EXPECT_GT(match.uncovered, 0);
  // Comes on top of the first switch, which is still in effect. The two results differ by the
  // layers alone.
  const ZavScopedSwitch noLayers = ZavScopedSwitch::Environment("K3R_RecogMoreBasePads", "0");
  EXPECT_GT(MatchTree(scene, solid).error, match.error);
}

// A shaft with bevelled ends is a pad along its axis, too, but for the bevels.
TEST_F(Reconstruction, DropsPadsThatAShaftExplainsBetter) {
  // Recognition is driven step by step here instead of through an operation, as the candidates
  // have to be counted between finding and removing.
  ZavRefeatureRecognition recognition(BevelledShaft(), &scene.factory, scene.topData, 0.01);
  // Reads the candidate list anew at each call, so the same lambda counts before and after the
  // removal. Candidates that are no extrusions, or no external pads, are passed over.
  const auto pads = [&] {
    const QelCandidateList& all = recognition.GetCandidates();
    return std::count_if(all.begin(), all.end(), [](const auto& candidate) {
      const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(candidate.get());
      return extrude && extrude->isExternalPad();
    });
  };
  recognition.RecognizeAllFeatures();
  EXPECT_EQ(pads(), 1);
  recognition.RemoveRedundantExternalPadsWithDeco();
  EXPECT_EQ(pads(), 0);
  // One candidate in all is left. As the count before shows that it is no external pad, the
  // removal took the pad and not the shaft.
  EXPECT_EQ(recognition.GetCandidates().size(), 1u);
}

TEST_F(Reconstruction, TellsWhereFeaturesBeginAndEndWhenAsked) {
  ZavBody* solid = scene.Drilled(Block(), {{50, 30, 10}});
  // Runs a new operation at each call, so that the switch in effect at that moment counts.
  // ASSERT_EQ cannot be used in a lambda that returns a value, hence EXPECT_EQ. The hole is
  // feature 1, after the block, and is returned by value because the operation ends with the call.
  const auto holeIn = [&] {
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
    EXPECT_EQ(op->Run(), 0);
    return static_cast<ZavHoxRefeatureImpl*>(op->RequireExtensible())->GetBestSequence().getSequenceFeatures().at(1);
  };
  EXPECT_TRUE(holeIn()->getInfUpToFaces().empty());
  const ZavScopedSwitch on = ZavScopedSwitch::Environment("K3R_SKETCH_AND_UPTO", "1");
  const auto hole = holeIn();
  EXPECT_FALSE(hole->getInfUpToFaces().empty());
  // The lower end of the hole lies where its sketch does, so both lists name the same faces. The
  // upper end must name others, or the two ends would have been mixed up.
  EXPECT_EQ(hole->getInfUpToFaces(), hole->getInfSketchSupportFaces());
  EXPECT_FALSE(hole->getSupUpToFaces().empty());
  EXPECT_NE(hole->getSupUpToFaces(), hole->getInfUpToFaces());
}

TEST_F(Reconstruction, LeavesTheSolidAsItWas) {
  ZavBody* solid = Without(Shaft({{20, 10}, {10, 40}}), {-30, -2, -1}, {30, 2, 4});
  // Collects the tolerances of edges, then of vertices. The explorer meets an edge again for each
  // face that uses it, which does no harm: both calls walk the same shape in the same order.
  const auto tolerances = [&] {
    std::vector<double> all;
    for (TopExp_Explorer edge(ZavShapeOf(*solid), TopAbs_EDGE); edge.More(); edge.Next())
      all.push_back(BRep_Tool::Tolerance(TopoDS::Edge(edge.Current())));
    for (TopExp_Explorer vertex(ZavShapeOf(*solid), TopAbs_VERTEX); vertex.More(); vertex.Next())
      all.push_back(BRep_Tool::Tolerance(TopoDS::Vertex(vertex.Current())));
    return all;
  };
  const std::vector<double> before = tolerances();
  const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
  ASSERT_EQ(op->Run(), 0);
  // Compared without any margin, as even a slightly widened tolerance would mean that the caller's
  // solid was changed.
  EXPECT_EQ(tolerances(), before);
}

TEST_F(Reconstruction, NamesFacesOfASolidStoredAsSplines) {
  const ZavBody* drilled = scene.Drilled(Block(), {{50, 30, 10}});
  // The second argument makes the conversion work on a copy, so the drilled block keeps its own
  // surfaces.
  ZavBody* solid = ZavBodyOf(scene.factory, BRepBuilderAPI_NurbsConvert(ZavShapeOf(*drilled), true).Shape());
  const TreeMatch match = MatchTree(scene, solid);
  EXPECT_EQ(match.count, 2);
  const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, solid));
  ASSERT_EQ(op->Run(), 0);
  ZavListPtrZavFace hole;
  static_cast<ZavHoxRefeatureImpl*>(op->RequireExtensible())
      ->GetQelFeatureTree()
      ->getFeatures()
      .at(1)
      ->GetFeatureBrepFaces(hole);
  // The wall of a bore consists of two faces. The point (60, 30, 20) lies on it, 10 from the axis
  // at (50, 30), and so tells that the faces are those of the given solid.
  EXPECT_TRUE(hole.Size() == 2 && hole.Contains(FaceAt(solid, {60, 30, 20})));
}

TEST_F(Reconstruction, LeavesNothingBehind) {
  ZavBody* solids[] = {scene.Drilled(Without(Block(), {70, 40, 25}, {101, 61, 41}), {{15, 30, 5}}),
                       PostOnSlantedBlock()};  // which takes a second look
  const auto bodies = [&] {
    ZavListPtrZavBody all;
    scene.factory.GetBodies(all);
    return all.Size();
  };
  // Counted after the solids have been made, or these would count as left behind. It is not taken
  // again in the loop, so a body left by the first solid would show in the second round, too.
  const int before = bodies();
  for (ZavBody* solid : solids) {
    const TreeMatch match = MatchTree(scene, solid);
    EXPECT_EQ(match.count, 3);
    EXPECT_EQ(bodies(), before + (match.twice > 0));  // the warning keeps one that shows where
  }
}

// Two kinds of refusal: without a body no operation is made at all, while an empty body gives an
// operation whose Run returns 1 and which has no tree.
TEST_F(Reconstruction, RefusesWhatIsNoSolid) {
  EXPECT_EQ(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, nullptr), nullptr);
  const std::unique_ptr<ZavRefeatureOpe> op(
      ZavCreateRefeatureOpe(&scene.factory, &scene.topData, scene.factory.CreateBody()));
  EXPECT_EQ(op->Run(), 1);
  EXPECT_EQ(op->GetFeatureTree(), nullptr);
}

// Also what a user gets to read.
TEST_F(Reconstruction, TellsSizesAsTheyWereDrawn) {
  // A bore of radius 5 through the block, widened to radius 10 from height 30 up. Both belong to
  // one hole, so the text has to give the whole depth of 40.
  ZavBody* bored = scene.Cut(scene.Drilled(Block(), {{50, 30, 5}}), scene.Cylinder(50, 30, 10, 15, 30));
  const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, bored));
  ASSERT_EQ(op->Run(), 0);
  ZavHoxOutput text;
  op->DumpOutput(text);
  // The whole text is compared, so numbering, order, spacing and number format all count.
  EXPECT_EQ(text.GetText(), "1 extrusion of 40 along 0 0 1\n2 cut, hole, 40 deep\n");
  const auto& pad = dynamic_cast<const QelCADProfileSurface&>(*op->GetQelFeatureTree()->getFeatures().at(0));
  EXPECT_NEAR(pad.pickCornerPointAndNormal().first.z(), 40, 1e-9);
}

TEST_F(Reconstruction, PointsOutOfTheMaterialAtCorners) {
  const std::unique_ptr<ZavRefeatureOpe> op(
      ZavCreateRefeatureOpe(&scene.factory, &scene.topData, scene.Drilled(Block(), {{50, 30, 10}})));
  ASSERT_EQ(op->Run(), 0);
  // Goes the given distance from the corner along its normal and measures how far that is from the
  // upright axis at (50, 30). Taking the corner's own height for the axis leaves the distance
  // across.
  const auto distanceFromAxis = [&](int feature, double beyond) {
    const auto& swept = dynamic_cast<const QelCADProfileSurface&>(*op->GetQelFeatureTree()->getFeatures().at(feature));
    const auto [corner, outwards] = swept.pickCornerPointAndNormal();
    return (corner + beyond * outwards - Eigen::Vector3d(50, 30, corner.z())).norm();
  };
  EXPECT_GT(distanceFromAxis(0, 1), distanceFromAxis(0, 0));
  EXPECT_NEAR(distanceFromAxis(1, 0), 10, 0.1);
  // Out of the material means into the hole: one step along the normal leads from 10 to 9 from the
  // axis. At the block the same step leads away from it.
  EXPECT_NEAR(distanceFromAxis(1, 1), 9, 0.1);
}

// What a caller changes in a tree counts when its body is built.
TEST_F(Reconstruction, BuildsWhatACallerChanged) {
  const auto slope = [](double z) { return ZavMathLine({0, 0, z}, ZavMathVector(0, 1, 0)); };
  ZavBody* drilled = scene.Drilled(Block(), {{50, 30, 10}});
  // A cylinder of radius 10 whose top is a plane leaning by 0.35 through (0, 0, 80). At its
  // highest it reaches 80 + 10 * tan(0.35), about 83.65.
  ZavBody* cutOff =
      scene.Cut(scene.Cylinder(0, 0, 10, 100), Turned(scene.Block({-99, -99, 80}, {99, 99, 200}), slope(80), 0.35));
  // Narrows from 40 by 40 to 20 by 20 over a height of 30. Without its draft it is a block of 40 *
  // 40 * 30 = 48000.
  ZavBody* frustum =
      ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(gp_Ax2({0, 0, 0}, {0, 0, 1}), 40, 30, 40, 10, 10, 30, 30).Shape());
  using Tree = QelCADFeatureTree;
  // The cast to a reference throws if the feature is of another kind, and at() throws if there is
  // none, so a wrong tree fails instead of being changed blindly.
  const auto extrusion = [](const Tree& tree, int place) -> QelCADExtrude& {
    return dynamic_cast<QelCADExtrude&>(*tree.getFeatures().at(place));
  };
  const struct {
    const char* name;
    ZavBody* solid;
    std::function<void(const Tree&)> change;
    double volume;  // 0: refused
  } cases[] = {
      {"a block and its hole get higher", drilled,
       [&](const Tree& tree) {
         // The hole has to grow with the block. Its two lengths, 40 and 10, add up to the new
         // height of 50, so it still runs through.
         extrusion(tree, 0).setExtrudeLengths(50, 0), extrusion(tree, 1).setExtrudeLengths(40, 10);
       },
       50 * (6000 - 100 * std::numbers::pi)},
      {"the other side of a split stays", cutOff,
       [&](const Tree& tree) {
         auto& split = dynamic_cast<QelCADSplit&>(*tree.getFeatures().at(1));
         split.setSideToKeep(!split.getSideToKeep());
         // What is left lies above the slant, which crosses the axis at 80. The pad must therefore
         // reach 100, more than the given solid did. The part has a mean height of 20 whatever the
         // angle, since one side gains what the other loses.
         extrusion(tree, 0).setExtrudeLengths(100, 0);
       },
       100 * std::numbers::pi * 20},
      {"sides lean no longer", frustum, [&](const Tree& tree) { extrusion(tree, 0).setIsDrafted(false); }, 48000},
      {"sides lean", Block(),
       [&](const Tree& tree) {
         // A slope of 0.1 over a height of 40 moves each side in by 4. The block of 100 by 60 ends
         // as 92 by 52, with 96 by 56 halfway, which gives 40 * 32288 / 6, about 215253.3.
         extrusion(tree, 0).setIsDrafted(true), extrusion(tree, 0).setDraftAngle(std::atan(0.1));
       },
       40 * (100 * 60 + 4 * 96 * 56 + 92 * 52) / 6.},
      {"a hole is to end at a surface", drilled,
       [&](const Tree& tree) {
         extrusion(tree, 1).setLimitingFeature(tree.getFeatures()[0], QelCADProfileSurface::UpToSurface, true, 0);
       },
       0}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const std::unique_ptr<ZavRefeatureOpe> op(ZavCreateRefeatureOpe(&scene.factory, &scene.topData, one.solid));
    ASSERT_EQ(op->Run(), 0);
    // Changes the operation's own tree, after Run has filled it and before the body is built from
    // it.
    one.change(*op->GetQelFeatureTree());
    ZavBody* rebuilt = nullptr;
    const ZavHoxOutputCapture output;
    const bool isBuilt = !FAILED(GetZavBodyFromFeatureTree(op->GetFeatureTree(), &scene.factory, rebuilt));
    // A refused build counts as volume 0, so that one comparison serves both outcomes. The body is
    // read only if the build succeeded.
    EXPECT_NEAR(isBuilt ? Volume(rebuilt) : 0, one.volume, 0.1);
  }
}

// The pocket is 40 by 20 and, as the tool goes past the top at 40, 10 deep: 240000 - 8000 =
// 232000. A null tree has to be refused with E_FAIL.
TEST_F(Reconstruction, GivesTheBodyOfATree) {
  const std::unique_ptr<ZavRefeatureOpe> op(
      ZavCreateRefeatureOpe(&scene.factory, &scene.topData, Without(Block(), {30, 20, 30}, {70, 40, 50})));
  ASSERT_EQ(op->Run(), 0);
  ZavBody* rebuilt = nullptr;
  ASSERT_EQ(GetZavBodyFromFeatureTree(op->GetFeatureTree(), &scene.factory, rebuilt), S_OK);
  EXPECT_NEAR(Volume(rebuilt), 232000, 0.01);
  EXPECT_EQ(GetZavBodyFromFeatureTree(nullptr, &scene.factory, rebuilt), E_FAIL);
}
