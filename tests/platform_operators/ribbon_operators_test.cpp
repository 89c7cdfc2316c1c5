/*
 * Rounds and breaks edges of small solids and compares the volumes with calculated ones. A ribbon
 * holds edges together with their radii or lengths; an operator takes the ribbon, runs and gives a
 * new body. Radii are handed over by address, so they are kept alive until the run is over. Some
 * tests check one description against another that must give the same shape, such as a chord width
 * against a radius.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavIPJexDynAdvancedChamfer.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavTopOpInError.h"
#include "ZavTopOpIntError.h"

namespace {
class RibbonOperators : public testing::Test {
 protected:
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavEdge* edge = EdgeNear(block, {50, 0, 40});
};
}  // namespace

TEST_F(RibbonOperators, RoundEdges) {
  // The first radius holds for the whole edge. The other two are tied to its ends, so their order
  // in the list makes no difference.
  ZavDynFilletRadius five(5), atStart(5, VertexNear(block, {0, 0, 40})), atEnd(10, VertexNear(block, {100, 0, 40}));
  ZavDynFilletRadius tooLarge(70);
  const struct {
    ZavDynEdgeFilletRibbon ribbon;
    double volume;
    bool growsAlongX;
  } cases[] = {{{{edge}, {&five}}, 239463.495, false},
               {{{edge}, {&atStart, &atEnd}}, 238737, true},
               {{{edge}, {&atEnd, &atStart}}, 238737, true}};
  for (const auto& [ribbon, volume, growsAlongX] : cases) {
    ZavRibbonsReorderTracker tracker(&scene.configuration);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, &scene.topData, block);
    op->Append(ribbon);
    op->SetRibbonsReorderTracker(&tracker);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 1);
    // A fillet of 5 ends at y = 5 and leaves the point (98, 7, 40) to the top. One that grows to
    // 10 has taken that place by x = 98, so both points find the fillet.
    EXPECT_EQ(FaceAt(op->GetResult(), {98, 7, 40}) == FaceAt(op->GetResult(), {50, 1, 37}), growsAlongX);
    ASSERT_EQ(tracker.GetRibbons().size(), 1u);
    EXPECT_EQ(tracker.GetRibbons()[0], ZavListPtrZavFace{FaceAt(op->GetResult(), {50, 2, 38})});
  }
  const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, nullptr, block);
  op->Append({{edge}, {&tooLarge}});
  EXPECT_THROW(op->Run(), ZavTopOpInError);
}

// A conic touches the sides where the circle would.
TEST_F(RibbonOperators, RoundEdgesWithOtherSections) {
  ZavBody* pin = scene.Cylinder(0, 0, 30, 50);
  ZavDynFilletRadius five(5);
  const auto removed = [&](ZavBody* body, const ZavListPtrZavEdge& edges, double parameter) {
    ZavDynEdgeFilletRibbon ribbon(edges, {&five});
    ribbon.SetFilletSectionType(ZavFilletSectionType_Conic, parameter);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, nullptr, body);
    op->Append(ribbon);
    EXPECT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsValid(op->GetResult()));
    return Volume(body) - Volume(op->GetResult());
  };
  const ZavListPtrZavEdge rim{EdgeNear(pin, {0, 30, 50}), EdgeNear(pin, {0, -30, 50})};
  // Per unit of length a circle takes r * r * (1 - pi / 4) off a right angle and a parabola r * r
  // / 6, here with r = 5.
  EXPECT_NEAR(removed(block, {edge}, std::sqrt(2) - 1), 100 * 25 * (1 - M_PI / 4), 0.01) << "a circle again";
  EXPECT_NEAR(removed(block, {edge}, 0.5), 100 * 25. / 6, 0.01) << "a parabola";
  EXPECT_NEAR(removed(block, {edge}, 0.7), 100 * 25 * 0.07315093, 0.01) << "a hyperbola";
  // The centre of what the parabola leaves out lies a fifth of the radius inside the rim.
  EXPECT_NEAR(removed(pin, rim, 0.5), 2 * M_PI * 29 * 25. / 6, 0.01);
  // The radius may vary: at every place the parabola takes the same share of what the circle takes.
  ZavDynFilletRadius atStart(5, VertexNear(block, {0, 0, 40})), atEnd(10, VertexNear(block, {100, 0, 40}));
  double volumes[2];
  for (const int section : {ZavFilletSectionType_Circle, ZavFilletSectionType_Conic}) {
    ZavDynEdgeFilletRibbon ribbon({edge}, {&atStart, &atEnd});
    // With no parameter given the conic is a parabola, as the ratio below shows: (1 / 6) / 0.2146
    // is about 0.777.
    ribbon.SetFilletSectionType(section);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, nullptr, block);
    op->Append(ribbon);
    ASSERT_EQ(op->Run(), 0);
    volumes[section] = 240000 - Volume(op->GetResult());
  }
  EXPECT_NEAR(volumes[1] / volumes[0], (1. / 6) / (1 - M_PI / 4), 1e-4);
  EXPECT_THROW(removed(block, {edge}, 1), ZavTopOpIntError);
  const ZavListPtrZavEdge corner{edge, EdgeNear(block, {0, 30, 40}), EdgeNear(block, {0, 0, 20})};
  EXPECT_THROW(removed(block, corner, 0.5), ZavTopOpInError) << "never a circle instead";
}

TEST_F(RibbonOperators, RoundEdgesByTheWidthOfTheFillet) {
  ZavBody* pin = scene.Cylinder(0, 0, 10, 20);
  // The chamfer takes the whole front side away. The slope runs from y = 40 at the top down to the
  // floor edge at y = 0, which leaves 45 degrees there.
  ZavBody* wedge = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 40);
  // A fillet of radius 2 inside the round of 10 has its centre 8 from the axis and 2 from the cut,
  // at (4, 6.928). It touches at (6, 6.928) and (5, 8.660), which are 2 apart, so width equals
  // radius.
  ZavBody* flattened = scene.Cut(pin, scene.Block({6, -20, -1}, {20, 20, 21}));
  const auto rounded = [&](ZavBody* body, const ZavListPtrZavEdge& edges, double size, int type) {
    ZavDynFilletRadius radius(size);
    ZavDynEdgeFilletRibbon ribbon(edges, {&radius});
    ribbon.SetFilletRadiusType(type);
    const auto op = ZavPJexCreateDynAdvancedFillet(&scene.factory, &scene.topData, body);
    op->Append(ribbon);
    return op->Run() == 0 ? Volume(op->GetResult()) : 0;
  };
  // Between flat faces at an angle a, the chord is 2 * r * sin((pi - a) / 2), which for 45 degrees
  // is 2 * r * sin(3 * pi / 8).
  const double acute = 2 * std::sin(3 * M_PI / 8);  // between the slope and the floor
  const struct {
    const char* name;
    ZavBody* body;
    ZavListPtrZavEdge edges;
    double radius, width;
  } cases[] = {{"right angle", block, {edge}, 5, 5 * std::sqrt(2)},
               {"sharp angle", wedge, {EdgeNear(wedge, {50, 0, 0})}, 2, 2 * acute},
               {"rim", pin, {EdgeNear(pin, {0, 10, 20}), EdgeNear(pin, {0, -10, 20})}, 2, 2 * std::sqrt(2)},
               {"beside a curved face", flattened, {EdgeNear(flattened, {6, 8, 10})}, 2, 2}};
  for (const auto& [name, body, edges, radius, width] : cases)
    EXPECT_NEAR(rounded(body, edges, width, ZavFilletRadiusType_Chord),
                rounded(body, edges, radius, ZavFilletRadiusType_Radius), 1e-3)
        << name;
  const auto removed = [&](const ZavListPtrZavEdge& edges) {
    return Volume(wedge) - rounded(wedge, edges, 3, ZavFilletRadiusType_Chord);
  };
  // A chord of 3 needs a radius of about 1.62 at the sharp edge and 2.12 at the square one.
  ZavEdge *sharp = EdgeNear(wedge, {50, 0, 0}), *square = EdgeNear(wedge, {50, 60, 0});
  EXPECT_NEAR(removed({sharp, square}), removed({sharp}) + removed({square}), 1e-3) << "each has a radius of its own";
}

TEST_F(RibbonOperators, BreakEdges) {
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {50, 0, 20});
  // On a length of 100, the two lengths take off 10 * 5 / 2 * 100 = 2500, and 10 with 30 degrees
  // takes 10 * 10 * tan(30) / 2 * 100 = 2886.751. The last two rows describe equally large
  // chamfers, starting from either face.
  const struct {
    ZavDynChamferRibbon ribbon;
    double volume;
  } cases[] = {{{{edge}, {top}, ZavDynChamfer_TwoLengths, 10, 5}, 237500},
               {{{edge}, {top}, ZavDynChamfer_LengthAngle, 10, 30}, 237113.249},
               {{{edge}, {side}, ZavDynChamfer_AngleLength, 30, 10}, 237113.249}};
  for (const auto& [ribbon, volume] : cases) {
    const auto op = ZavPJexCreateDynAdvancedChamfer(&scene.factory, &scene.topData, block);
    op->Append(ribbon);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), volume, 0.01);
  }
}
