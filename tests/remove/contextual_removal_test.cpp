/*
 * Checks an operation that takes rounds and bevels off a solid, and a second one that finds the
 * place of such a feature again on a given body. A test builds its body in a Scene, may narrow
 * what goes by an interval of fillet radii or chamfer lengths, calls Run, and compares the outcome
 * by volume and number of faces with figures worked out by hand or with a body built without the
 * feature. The removal also hands out followers; given one of these and a target body, the redo
 * operation yields a feature that names the edges or support faces there. Results are read after
 * Run has returned 0.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <cmath>

#include "BluntPrism.h"
#include "IsSolid.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavContextualRedoOpe.h"
#include "ZavContextualRemoveOpe.h"
#include "ZavHoxOutput.h"

TEST(ContextualRemoval, TakesOffWhatIsWithinTheLimitsAndTellsWhereItWas) {
  Scene scene;
  ZavBody* body = scene.Block(100, 60, 40);
  body = scene.Filleted(body, {{0, 0, 20}}, 1);
  body = scene.Filleted(body, {{100, 0, 20}}, 3);
  body = scene.Filleted(body, {{100, 60, 20}}, 6);
  const auto remove = ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, body);
  // Of the radii 1, 3 and 6 only 3 lies between these limits, so one round goes and its neighbours
  // on both sides of the interval stay.
  remove->SetFilletRadiusInterval(2, 5);
  // The second pass runs the same operation again: its results must replace those of the first and
  // not add to them, so one removed face is expected both times, not two.
  for (int run = 1; run <= 2; ++run) {
    SCOPED_TRACE(run);
    ZavHoxOutputCapture told;
    ASSERT_EQ(remove->Run(), 0);
    EXPECT_NE(told.GetText().find(" :IndustryContext:  ZavDeclarativeContextDefeaturing \n"), std::string::npos);
    EXPECT_NE(told.GetText().find(" :NbFilletsRecog: 1 "), std::string::npos);
    // A round of radius r takes (1 - pi/4) * r * r * 40 off an upright of length 40. The two that
    // stay take 8.584 and 309.027 from 240000, which leaves 239682.389, and they add two faces to
    // the six of the block.
    EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), 239682.389, 8));
    ZavListPtrZavFace removed, left;
    remove->GetRemovedFilletFaces(removed);
    remove->GetUnRemovedFilletFaces(left);
    EXPECT_EQ(removed.Size(), 1);
    EXPECT_TRUE(left.IsEmpty());
    ZavListPtrZavGeometry images;
    // The journal has to lead from a face of the input to its successor in the result. This wall
    // lay between the removed round and the one of radius 6, so it was changed but not lost.
    scene.journal.FindLasts(FaceAt(body, {100, 30, 20}), images);
    EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(remove->GetBodyWithoutContextuals(), {100, 30, 20})});
    ZavContextualRemoveOpe::Followers followers;
    remove->GetContextualFeatureFollowers(followers);
    ASSERT_EQ(followers.size(), 1u);

    // On a body that never heard of the others.
    ZavBody* sharp = scene.Block(100, 60, 40);
    const auto redo = ZavCreateContextualRedoOpe(&scene.factory, &scene.topData, sharp, followers[0]);
    ASSERT_EQ(redo->Run(), 0);
    ZavIPJexFeature_3D* feature = redo->GetContextualFeature();
    ASSERT_TRUE(feature);
    EXPECT_EQ(feature->GetType(), 5);
    ZavListPtrZavEdge edges;
    ASSERT_TRUE(feature->GetAsDigitizationFillet());
    feature->GetAsDigitizationFillet()->GetEdges(edges);
    EXPECT_NEAR(feature->GetAsDigitizationFillet()->GetRadius(), 3, 1e-6);
    // The follower carries the place and the radius over to a block with no history in common: the
    // feature must name the sharp upright where the round of radius 3 had been.
    EXPECT_EQ(edges, ZavListPtrZavEdge{EdgeNear(sharp, {100, 0, 20})});
    // These lists count from one, so this is the first and only edge.
    EXPECT_NEAR(edges[1]->GetLength(), 40, 1e-6);
    EXPECT_TRUE(redo->GetContextualLocation());
  }
}

// The socket of a star screw: twelve rounds that lean on nothing but each other.
static ZavBody* StarSocketed(Scene& scene, const ZavBody* block, double depth) {
  // Lobe is the radius of the outward rounds and LobeAt the distance of their centres from the
  // axis, so the tips reach 7. DentAt is the distance of the centres of the inward rounds.
  constexpr double Lobe = 1.4, LobeAt = 5.6, DentAt = 7.485;
  // Even parts are lobes and odd ones dents, 30 degrees apart around the middle of the block's
  // top. Part numbers of 12 and more simply wrap around, which the callers below rely on.
  const auto at = [&](double distance, int part) {
    const double angle = part * M_PI / 6;
    return gp_Pnt(50 + distance * std::cos(angle), 30 + distance * std::sin(angle), 40 - depth);
  };
  // Neighbouring circles touch without a kink when their centres are as far apart as their radii
  // together. Here that distance is about 3.845, which leaves about 2.445 for the dent.
  const double dent = at(LobeAt, 0).Distance(at(DentAt, 1)) - Lobe;
  // Gives the point where part and part + 1 touch. It lies on the line between the two centres,
  // one lobe radius away from that of the lobe.
  const auto between = [&](int part) {  // a lobe and the dent after or before it
    const int lobe = part % 2 ? part + 1 : part, other = part % 2 ? part : part + 1;
    const gp_Vec towards(at(LobeAt, lobe), at(DentAt, other));
    return at(LobeAt, lobe).Translated(towards.Normalized() * Lobe);
  };
  BRepBuilderAPI_MakeWire outline;
  for (int part = 0; part < 12; ++part) {
    // An arc needs a third point halfway: the outermost of a lobe, at 7, or the innermost of a
    // dent, at about 5.04.
    const gp_Pnt middle = at(part % 2 ? DentAt - dent : LobeAt + Lobe, part);
    // The arc starts where the previous part ends; part + 11 stands for part - 1 without going
    // negative at part 0.
    outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(between(part + 11), middle, between(part)).Value()));
  }
  const TopoDS_Face foot = BRepBuilderAPI_MakeFace(outline.Wire());
  // The tool rises 5 above the top of a block 40 high, so that the cut leaves no skin there.
  return scene.Cut(block, ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(foot, gp_Vec(0, 0, depth + 5)).Shape()));
}

TEST(ContextualRemoval, RoundsWithoutWallsBetweenThemStay) {
  Scene scene;
  const double solid = Volume(StarSocketed(scene, scene.Block(100, 60, 40), 8));
  // Makes sure that the socket was really cut, with a section of more than 80, before its volume
  // serves as the measure.
  ASSERT_LT(solid, 240000 - 8 * 80);
  const auto remove =
      ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData,
                                   scene.Filleted(StarSocketed(scene, scene.Block(100, 60, 40), 8), {{0, 0, 20}}, 3));
  ASSERT_EQ(remove->Run(), 0);
  // Six faces of the block, twelve rounds and the floor of the socket make 19; only the upright's
  // round has gone.
  EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), solid, 19));
}

TEST(ContextualRemoval, BevelsBesideThoseOfTheGivenWidthsStay) {
  Scene scene;
  ZavBody* narrow = scene.Chamfered(scene.Block(100, 60, 40), {{0, 0, 20}}, 1);
  const auto remove =
      ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, scene.Chamfered(narrow, {{50, 0, 40}}, 2));
  remove->SetChamferChordLengthInterval(1.5, 3.5);
  ASSERT_EQ(remove->Run(), 0);
  // The bevel of width 1 stays and costs 1 * 1 / 2 * 40 = 20. It is the seventh face.
  EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), 240000 - 20, 7));
}

// Whatever the size of the facets between them: some of these stayed.
TEST(ContextualRemoval, ABevelledRimGoesWithTheFacetsOfBluntCorners) {
  Scene scene;
  const BluntPrism prism(scene, 6);
  ZavBody* wanted = scene.Chamfered(prism.body, prism.uprights, 3);
  // Both widths go into one maker, so that rim and upright bevels are worked out together where
  // they meet at the corners. The edges are looked up on prism.body because the maker accepts only
  // edges of its own shape.
  BRepFilletAPI_MakeChamfer both(ZavShapeOf(*prism.body));
  for (const auto& [edges, width] : {std::pair(prism.rim, 1.4), {prism.uprights, 3.}})
    for (const EdgeAt& at : edges)
      both.Add(width, TopoDS::Edge(ZavShapeOf(*static_cast<ZavCell*>(EdgeNear(prism.body, {at.x, at.y, at.z})))));
  const auto remove =
      ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, ZavBodyOf(scene.factory, both.Shape()));
  // Takes in the rim's 1.4 and leaves out the uprights' 3, so what remains must match the body
  // with bevelled uprights alone.
  remove->SetChamferChordLengthInterval(1.35, 1.5);
  ASSERT_EQ(remove->Run(), 0);
  EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), Volume(wanted), FaceCount(wanted)));
}

// However much larger it is: the corner between its ends goes with it.
TEST(ContextualRemoval, ARoundComesOffThatRanOverASmallerOne) {
  Scene scene;
  ZavBody* small = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 1);
  for (const double radius : {2, 4}) {
    SCOPED_TRACE(radius);
    const auto remove =
        ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, scene.Filleted(small, {{100, 30, 40}}, radius));
    // The small round of radius 1 stays below the limits, while 2 and 4 both lie within them. The
    // seventh face expected below is the small round.
    remove->SetFilletRadiusInterval(1.5, 5);
    ASSERT_EQ(remove->Run(), 0);
    EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), Volume(small), 7));
  }
}

// Rings that turned the corners over them meet there now. One at the foot of a boss would have no way around.
TEST(ContextualRemoval, UprightsGoBetweenRingsThatStay) {
  for (const bool isBoss : {false, true}) {
    SCOPED_TRACE(isBoss);
    Scene scene;
    // The pocket reaches from 20 up to the top at 40, the boss from 40 to 60. The middle is the
    // height at which the uprights are picked.
    const double foot = isBoss ? 40 : 20, rim = foot + 20, middle = foot + 10;
    const auto around = [](double z) {
      return std::vector<EdgeAt>{{50, 15, z}, {50, 45, z}, {20, 30, z}, {80, 30, z}};
    };
    const auto form = [&](bool hasUprights) {
      ZavBody *body = scene.Block(100, 60, 40), *block = scene.Block({20, 15, foot}, {80, 45, rim});
      body = isBoss ? scene.Joined(body, block) : scene.Cut(body, block);
      if (hasUprights)
        body = scene.Filleted(body, {{20, 15, middle}, {80, 15, middle}, {20, 45, middle}, {80, 45, middle}}, 6);
      // The uprights come first, so that the rings at foot and rim run on around the rounded
      // corners.
      return scene.Chamfered(scene.Filleted(body, around(foot), 1.5), around(rim), 1);
    };
    const auto remove = ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, form(true));
    remove->SetFilletRadiusInterval(5, 7);
    // Keeps the rim's bevels of width 1 far outside the limits, so that only the uprights of
    // radius 6 are up for removal.
    remove->SetChamferChordLengthInterval(50, 60);
    ASSERT_EQ(remove->Run(), 0);
    ZavListPtrZavFace left;
    remove->GetUnRemovedFilletFaces(left);
    EXPECT_EQ(left.Size(), isBoss ? 4 : 0);
    // The flag serves as the expectation too: the pocket must equal a form built with sharp
    // uprights, the boss one that still has its rounds.
    EXPECT_NEAR(Volume(remove->GetBodyWithoutContextuals()), Volume(form(isBoss)), 0.01);
  }
}

TEST(ContextualRemoval, RoundsComeOffVolumesThatShareAWall) {
  Scene scene;
  ZavBody* left = scene.Filleted(scene.Block(50, 60, 40), {{0, 60, 20}}, 3);
  ZavBody* body = scene.Glued({left, scene.Block({50, 0, 0}, {100, 60, 40})});
  const auto remove = ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, body);
  ASSERT_EQ(remove->Run(), 0);
  ZavBody* bare = remove->GetBodyWithoutContextuals();
  ASSERT_TRUE(bare);
  EXPECT_NEAR(Volume(bare), 240000, 0.01);
  // Two blocks of six faces that share one wall have 11 faces between them; the wall must still be
  // shared after the removal.
  EXPECT_EQ(FaceCount(bare), 11);
}

// Level edges lie nearer to where the round was than the edge that has its place now.
// An upright, the rim of a hole, whose walls lie nearer than the new rim, and that of a step, whose foot does.
TEST(ContextualRemoval, AFeatureIsFoundOnTheEdgeThatHasMoved) {
  Scene scene;
  const auto drilled = [&](double height) { return scene.Drilled(scene.Block(100, 60, height), {{50, 30, 8}}); };
  const auto stepped = [&](double height) {
    return scene.Cut(scene.Block(100, 60, height), scene.Block({0, 0, height - 8}, {15, 60, height}));
  };
  // The upright moves by 40, while level edges pass 20 from its old middle. The step's rim moves
  // from 27 to 34, and its new foot at 26 lies only 1 from the old rim. The hole's rim consists of
  // two half circles, so both must be named.
  const struct {
    ZavBody *rounded, *changed;
    std::vector<ZavMathPoint> edges;
  } cases[] = {
      {scene.Filleted(scene.Block(100, 60, 40), {{100, 60, 20}}, 4), scene.Block(140, 60, 40), {{140, 60, 20}}},
      {scene.Filleted(drilled(20), {{50, 22, 20}}, 1), drilled(27), {{50, 22, 27}, {50, 38, 27}}},
      {scene.Filleted(stepped(27), {{15, 30, 27}}, 3), stepped(34), {{15, 30, 34}}}};
  for (const auto& [rounded, changed, wanted] : cases) {
    const auto remove = ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, rounded);
    ASSERT_EQ(remove->Run(), 0);
    ZavContextualRemoveOpe::Followers followers;
    remove->GetContextualFeatureFollowers(followers);
    ASSERT_EQ(followers.size(), 1u);
    const auto redo = ZavCreateContextualRedoOpe(&scene.factory, &scene.topData, changed, followers[0]);
    ASSERT_EQ(redo->Run(), 0);
    ASSERT_TRUE(redo->GetContextualFeature() && redo->GetContextualFeature()->GetAsDigitizationFillet());
    ZavListPtrZavEdge edges;
    redo->GetContextualFeature()->GetAsDigitizationFillet()->GetEdges(edges);
    ASSERT_EQ(edges.Size(), int(wanted.size()));
    // With the number of edges already checked, finding each wanted middle proves the match,
    // whatever the order of the list.
    for (const ZavMathPoint& middle : wanted)
      EXPECT_TRUE(std::ranges::any_of(
          edges, [&](const ZavEdge* edge) { return edge->GetMiddlePoint().DistanceTo(middle) < 1e-6; }));
  }
}

// Who builds them again in this order gets the same solid.
TEST(ContextualRemoval, TellsFirstWhatWasBuiltFirst) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 40);
  // The types stand in the order in which the features were built. In both cases the two edges
  // meet at the corner (0, 60, 0), so the later feature shapes its end on the earlier one.
  const struct {
    const char* what;
    ZavBody* body;
    std::vector<int> types;
  } cases[] = {{"a round that ends on a chamfer",
                scene.Filleted(scene.Chamfered(block, {{50, 60, 0}}, 4), {{0, 30, 0}}, 3),
                {ZavIPJexFeature::Chamfer, ZavIPJexFeature::Fillet}},
               {"a chamfer that runs over a round's end",
                scene.Chamfered(scene.Filleted(block, {{0, 60, 20}}, 8), {{50, 60, 0}}, 2),
                {ZavIPJexFeature::Fillet, ZavIPJexFeature::Chamfer}}};
  for (const auto& [what, body, types] : cases) {
    SCOPED_TRACE(what);
    const auto remove = ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData, body);
    ASSERT_EQ(remove->Run(), 0);
    EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), 240000, 6));
    ZavContextualRemoveOpe::Followers followers;
    remove->GetContextualFeatureFollowers(followers);
    std::vector<int> told;
    for (auto* follower : followers) {
      // Each follower is tried on the bare body by itself; only the order of the types is
      // gathered, nothing is built again.
      const auto redo =
          ZavCreateContextualRedoOpe(&scene.factory, &scene.topData, remove->GetBodyWithoutContextuals(), follower);
      ASSERT_EQ(redo->Run(), 0);
      ASSERT_TRUE(redo->GetContextualFeature());
      told.push_back(redo->GetContextualFeature()->GetType());
    }
    EXPECT_EQ(told, types);
  }
}

TEST(ContextualRemoval, BothLengthsOfAChamferCount) {
  Scene scene;
  const auto remove = ZavCreateContextualRemoveOpe(&scene.factory, &scene.topData,
                                                   scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 8));
  remove->SetChamferChordLengthInterval(0, 5);
  ASSERT_EQ(remove->Run(), 0);
  // When nothing lies within the limits, Run still succeeds and there is no body, not a copy of
  // the input.
  EXPECT_EQ(remove->GetBodyWithoutContextuals(), nullptr);
  // The limits are held against the width of 8, not the distance across the bevel, which is about
  // 11.3 and would still be too long for 10. The same operation is run again with the new limits.
  remove->SetChamferChordLengthInterval(0, 10);
  ASSERT_EQ(remove->Run(), 0);
  EXPECT_TRUE(IsSolid(remove->GetBodyWithoutContextuals(), 240000, 6));
  ZavContextualRemoveOpe::Followers followers;
  remove->GetContextualFeatureFollowers(followers);
  ASSERT_EQ(followers.size(), 1u);
  const auto redo =
      ZavCreateContextualRedoOpe(&scene.factory, &scene.topData, remove->GetBodyWithoutContextuals(), followers[0]);
  ASSERT_EQ(redo->Run(), 0);
  ASSERT_TRUE(redo->GetContextualFeature() && redo->GetContextualFeature()->GetAsDigitizationChamfer());
  ZavListPtrZavFace first, second;
  redo->GetContextualFeature()->GetAsDigitizationChamfer()->GetSupportFaces(first, second);
  // The top and the front wall that met at the edge, counted over both sides together.
  EXPECT_EQ(first.Size() + second.Size(), 2);
}
