#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "DefeatureRuns.h"
#include "LeanedBody.h"
#include "Solids.h"
#include "ZavMathConstants.h"
#include "ZavfynProjectPilot.h"

TEST_F(Defeature, DraftsArePutUpright) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* block = Block(100, 60, 40);
  const auto draft = [&](ZavBody* body, const ZavMathPoint& side, double degrees) {
    return Drafted(body, side, degrees, {50, 30, 0});
  };
  ZavBody* drafted = draft(draft(block, {100, 30, 20}, 5), {50, 60, 20}, 2);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  const auto op = Create(drafted);
  ExpectResult(*op, 240000, 6);
  EXPECT_EQ(CountsOf(*op).NbRemovedDrafts, 2);
  op->AppendSelectionFilter(filter.get());
  filter->SetAngleInterval(4, 6);
  ExpectResult(*op, Volume(draft(block, {50, 60, 20}, 2)), 6);
  filter->SetPullingDirection({0, 0.05, 1}, 5);
  ExpectResult(*op, Volume(draft(block, {50, 60, 20}, 2)), 6);
  filter->SetPullingDirection({0, 0, -1}, 5);
  ExpectResult(*op, Volume(drafted), 6);

  options = ZavCreateDefeatureRunOptions();
  const ZavScopedSwitch set = ZavScopedSwitch::Environment("ZavDefeature_AddDraftFilter", "[Angle:4,6]");
  ExpectResult(*Create(drafted), Volume(draft(block, {50, 60, 20}, 2)), 6);
}

// A direction that is a little off means the pad's own one: against the given one, other sides would lean, too.
TEST_F(Defeature, AFilterForDraftsMeansADirectionThatTheSolidHas) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* pad = Drafted(Block({40, 20, 40}, {50, 30, 45}), {50, 25, 43}, 3, {45, 25, 40});
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetPullingDirection({0, 0.05, 1}, 5);
  const auto op = Create(Joined(Block(100, 60, 40), pad));
  op->AppendSelectionFilter(filter.get());
  ExpectResult(*op, 240500, 11);
}

// Its sides are the largest faces: what may be pulled up and down is still not pulled across them.
// It stays as wide as its rim.
TEST_F(Defeature, AShallowCupThatMayBePulledBothWaysGetsUpright) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto leaning = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    ZavBody* box = Block(from, to);
    const ZavMathPoint middle(40, 25, from.GetZ());
    for (const ZavMathPoint& side :
         {ZavMathPoint(from.GetX(), 25, 15), {to.GetX(), 25, 15}, {40, from.GetY(), 15}, {40, to.GetY(), 15}})
      box = Drafted(box, side, -1.7, middle);
    return box;
  };
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetPullingDirection({0, 0, 1}, 180);
  const auto op = Create(Cut(leaning({0, 0, 0}, {80, 50, 30}), leaning({3, 3, 3}, {77, 47, 30})));
  op->AppendSelectionFilter(filter.get());
  const double lean = 2 * std::tan(1.7 * ZavDegreeToRadian), rim = 30 * lean, bore = 27 * lean;  // both sides together
  ExpectResult(*op, (80 + rim) * (50 + rim) * 30 - (74 + bore) * (44 + bore) * 27, 11);
}

// Where a mould parts in the middle of the sides, and of a hole. About their own ends, the halves would not meet again.
TEST_F(Defeature, DraftsTurnAboutTheLineWhereTheMouldParts) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto half = [&](double from, double to, double degrees) {
    ZavBody* body = Block({0, 0, from}, {60, 40, to});
    const double middle = (from + to) / 2;
    for (const ZavMathPoint& side : {ZavMathPoint{0, 20, middle}, {60, 20, middle}, {30, 0, middle}, {30, 40, middle}})
      body = Drafted(body, side, degrees, {30, 20, 0});
    return body;
  };
  for (const double degrees : {3., 2.}) {
    ZavBody* moulded = Joined(half(0, 10, 3), half(-5, 0, degrees));
    ExpectResult(*Create(moulded), 60 * 40 * 15, 6);
    ZavBody* drilled = Cut(Cut(moulded, Cone(30, 20, 8, 9, 10)), Cone(30, 20, 8 + degrees / 10, 8, 5, -5));
    const auto op = Create(drilled);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_NEAR(Volume(op->GetResult()), (60 * 40 - 64 * M_PI) * 15, 0.01);
  }
}

// Seen across one of its sides, the top and the bottom lean, and are larger than all sides together.
TEST_F(Defeature, ABossOnAPlateDoesNotHideWhereItWasPulled) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* upright = Drafted(Block(60, 40, 8), {30, 40, 4}, 10, {0, 20, 4});  // narrower towards one end
  ZavBody* plate = upright;
  for (const ZavMathPoint& side : {ZavMathPoint{0, 20, 4}, {60, 20, 4}, {30, 0, 4}, {30, 40, 4}})
    plate = Drafted(plate, side, 5, {30, 20, 0});
  ExpectResult(*Create(Joined(plate, Block({20, 15, 8}, {30, 25, 13}))), Volume(upright) + 500, 11);
}

// The round uprights of a moulded block are cones.
TEST_F(Defeature, LeaningRoundsGetUprightWithTheirDraftUnderARoundedRim) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const std::vector<EdgeAt> uprights{{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}};
  ZavBody* block = Filleted(Block(100, 60, 40), uprights, 6);
  const auto rounded = [&](ZavBody* body) { return Filleted(body, {{50, 0, 40}}, 2); };
  ZavBody* moulded = Leaned(
      *this, block,
      {{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}, {1, 1, 20}, {99, 1, 20}, {1, 59, 20}, {99, 59, 20}},
      {50, 30, 0}, 3);
  ASSERT_TRUE(moulded);
  ExpectResult(*Create(rounded(moulded)), Volume(rounded(block)), 18);
}

// The core for what stands on the end of the block was pulled along it.
TEST_F(Defeature, DraftsOfSideCoresGoWithTheOthers) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* body =
      Joined(Joined(Block(100, 60, 40), Block({20, 20, 40}, {40, 40, 60})), Block({100, 20, 10}, {120, 40, 30}));
  for (const ZavMathPoint& wall : {ZavMathPoint{20, 30, 50}, {40, 30, 50}, {30, 20, 50}, {30, 40, 50}})
    body = Drafted(body, wall, 3, {5, 5, 40});
  for (const ZavMathPoint& wall : {ZavMathPoint{110, 20, 20}, {110, 40, 20}, {110, 30, 10}, {110, 30, 30}})
    body = Drafted(body, wall, 4, {100, 5, 5});
  ExpectResult(*Create(body), 256000, 16);
}

// With its walls as thick as they were, and as wide at its rim.
TEST_F(Defeature, ACapWithLeaningWallsGetsUprightOnBothSides) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto leaning = [&](ZavBody* box, double x, double y, double low) {
    for (const ZavMathPoint& side : {ZavMathPoint(low, 25, 14), {x, 25, 14}, {40, low, 14}, {40, y, 14}})
      box = Drafted(box, side, 3, {40, 25, 0});
    return box;
  };
  ZavBody* cap = Cut(leaning(Block(80, 50, 30), 80, 50, 0), leaning(Block({2, 2, 0}, {78, 48, 28}), 78, 48, 2));
  const auto op = Create(cap);
  ExpectResult(*op, 22112, 11);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  op->AppendSelectionFilter(filter.get());
  for (const double up : {1, -1})
    for (const double tolerance : {1, 180}) {
      filter->SetPullingDirection({0, 0, up}, tolerance);
      ExpectResult(*op, 22112, 11);
    }
  filter->SetPullingDirection({1, 0, 0}, 5);
  ExpectResult(*op, Volume(cap), 11);

  // Its boss and rib lean as it does, and each turns about its own foot.
  const auto hanging = [&](const ZavMathPoint& from, const ZavMathPoint& to, const std::vector<ZavMathPoint>& sides) {
    ZavBody* body = Block(from, to);
    for (const ZavMathPoint& side : sides) body = Drafted(body, side, 3, {from.GetX() + 1, 25, 28});
    return body;
  };
  ZavBody* boss = hanging({10, 18, 10}, {25, 32, 28}, {{10, 25, 20}, {25, 25, 20}, {18, 18, 20}, {18, 32, 20}});
  ExpectResult(*Create(Joined(cap, boss)), 22112 + 15 * 14 * 18, 16);
  ZavBody* rib = hanging({39, 2, 10}, {42, 48, 28}, {{39, 25, 20}, {42, 25, 20}});
  ExpectResult(*Create(Joined(cap, rib)), 22112 + 3 * 46 * 18, 15);

  const double lean = std::tan(3 * ZavDegreeToRadian);
  ZavBody* cup = Cut(Cone(0, 0, 20, 20 - 30 * lean, 30), Cone(0, 0, 18, 18 - 28 * lean, 28));
  ExpectResult(*Create(cup), M_PI * (20 * 20 * 30 - 18 * 18 * 28), FaceCount(cup));
}

// Round uprights between its sides, and the rounds above and below them.
TEST_F(Defeature, DraftsOfAPadWithRoundsAllOverGo) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const std::vector<ZavMathPoint> sides{{20, 30, 23}, {80, 30, 23}, {50, 10, 23}, {50, 50, 23},
                                        {21, 11, 23}, {79, 11, 23}, {21, 49, 23}, {79, 49, 23}};
  const auto pad = [&](double degrees) {
    ZavBody* body = Joined(Block(100, 60, 20), Block({20, 10, 20}, {80, 50, 27}));
    body = Filleted(body, {{20, 10, 23}, {80, 10, 23}, {20, 50, 23}, {80, 50, 23}}, 4);
    if (degrees > 0) body = Leaned(*this, body, sides, {5, 5, 20}, degrees);
    return Filleted(Filleted(body, {{50, 10, 27}}, 1.5), {{50, 10, 20}}, 1.5);
  };
  ExpectResult(*Create(pad(2.5)), Volume(pad(0)), FaceCount(pad(0)));
}

// One opens upwards, the other to the side.
TEST_F(Defeature, EachSolidOfABodyHasAMouldOfItsOwn) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody *high = Block(100, 60, 40), *lying = Block({200, 0, 0}, {300, 40, 60});
  for (const ZavMathPoint& side : {ZavMathPoint{0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}})
    high = Drafted(high, side, 3, {50, 30, 0});
  for (const ZavMathPoint& side : {ZavMathPoint{200, 20, 30}, {300, 20, 30}, {250, 20, 0}, {250, 20, 60}})
    lying = Drafted(lying, side, 3, {250, 0, 30});
  ExpectResult(*Create(Joined(high, lying)), 480000, 12);
}

// Few small walls tell where a mould opens when they go around something.
TEST_F(Defeature, SmallDraftsAreFoundAsWell) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* block = Block(100, 60, 40);
  ExpectResult(*Create(Joined(block, Cone(50, 30, 10, 9, 15, 40))), 240000 + 1500 * M_PI, 9);

  for (const double degrees : {3., 0.5})  // a single one
    ExpectResult(*Create(Drafted(block, {100, 30, 20}, degrees, {50, 30, 0})), 240000, 6);

  ZavBody* hollow = Filleted(Block({20, 20, 20}, {60, 40, 40}),
                             {EdgeAt{20, 20, 30}, EdgeAt{60, 20, 30}, EdgeAt{20, 40, 30}, EdgeAt{60, 40, 30}}, 4);
  const double upright = Volume(hollow);
  for (const ZavMathPoint& side :
       {ZavMathPoint{40, 20, 30}, ZavMathPoint{60, 30, 30}, ZavMathPoint{40, 40, 30}, ZavMathPoint{20, 30, 30}})
    hollow = Drafted(hollow, side, -3, {40, 30, 20});
  ExpectResult(*Create(Cut(block, hollow)), 240000 - upright, 15);

  // A single wall does not, but who knows the direction may say so.
  ZavBody* notch = Drafted(Block({20, 10, 20}, {60, 30, 41}), {40, 10, 30}, -3, {40, 20, 20});
  const auto op = Create(Cut(block, notch));
  ExpectResult(*op, Volume(Cut(block, notch)), 11);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetPullingDirection({0, 0, 1}, 5);
  op->AppendSelectionFilter(filter.get());
  ExpectResult(*op, 240000 - 40 * 20 * 20, 11);
}

// Upright, they lie in the side again, and nothing is left between them and it.
TEST_F(Defeature, DraftsAlongPartOfASideFallBackIntoIt) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetPullingDirection({0, 0, 1}, 180);
  ZavBody* block = Block(100, 60, 40);
  for (const double from : {0., 10.}) {  // where the wall begins to lean
    ZavBody* recess = Drafted(Block({20, -10, from}, {60, 0, 40}), {40, 0, (from + 40) / 2}, -5, {40, -5, from});
    ZavBody* leaning = Cut(block, recess);
    const auto op = Create(leaning);
    op->AppendSelectionFilter(filter.get());
    ExpectResult(*op, 240000, 6);
    op->SetStoppingFaceList({FaceAt(leaning, {20, 1, 38})});
    ExpectResult(*op, Volume(leaning), FaceCount(leaning));
  }
}

// Rounded corners lean with the wall, and stand upright with it; also where drafts are taken one by one.
TEST_F(Defeature, RoundsBesideADraftStayOn) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* block = Filleted(Block(100, 60, 40), {EdgeAt{0, 0, 20}, EdgeAt{100, 0, 20}}, 10);
  ZavBody* leaning = Drafted(block, {50, 0, 20}, 3, {50, 30, 0});
  const ZavScopedSwitch pilot = ZavScopedSwitch::Environment("ZavfynDefeaturePilot", "GetEnv");
  for (const char* level : {"1", "2"}) {
    const ZavScopedSwitch removal = ZavScopedSwitch::Environment("ZavfynDefeature_NRF", level);
    const auto op = Create(leaning);
    ExpectResult(*op, Volume(block), FaceCount(block));
    EXPECT_EQ(CountsOf(*op).NbUnremovableFaces, 0);
  }
}

// The rounds of the corners hang together with those of the upright band, and with those around the top.
TEST_F(Defeature, DraftsOnBothSidesOfABandGoAlsoBetweenRounds) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const std::vector<EdgeAt> top{{30, 0, 24}, {30, 40, 24}, {0, 20, 24}, {60, 20, 24}};
  std::vector<EdgeAt> corners, all, uprights = top;
  for (const double x : {0., 60.})
    for (const double y : {0., 40.}) {
      for (const double z : {5., 12., 19.}) corners.push_back({x, y, z});
      uprights.push_back({x, y, 12});
    }
  all = corners, all.insert(all.end(), top.begin(), top.end());
  ZavBody* rounded = Filleted(Block(60, 40, 24), uprights, 1);
  for (const double degrees : {6., 15.}) {
    const auto half = [&](double from, double to, double neutral) {
      const double middle = (from + to) / 2;
      ZavBody* body = Block({0, 0, from}, {60, 40, to});
      for (const ZavMathPoint& side :
           {ZavMathPoint{0, 20, middle}, {60, 20, middle}, {30, 0, middle}, {30, 40, middle}})
        body = Drafted(body, side, degrees, {30, 20, neutral});
      return body;
    };
    ZavBody* sharp = Joined(Joined(Block({0, 0, 10}, {60, 40, 14}), half(14, 24, 14)), half(0, 10, 10));
    ExpectResult(*Create(sharp), 60 * 40 * 24, 6);
    ExpectResult(*Create(Filleted(sharp, corners, 1)), (60 * 40 - 4 + M_PI) * 24, 10);
    if (degrees < 10) ExpectResult(*Create(Filleted(sharp, all, 1)), Volume(rounded), FaceCount(rounded));
  }
}

// Seen across one slope of the valley in its top, both ends of the block lean.
TEST_F(Defeature, SlopesMakeNoDraftsOfUprightSides) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* left = Drafted(Block({-1, -1, 65}, {50, 61, 101}), {25, 30, 65}, 14, {50, 30, 80});
  ZavBody* right = Drafted(Block({50, -1, 65}, {101, 61, 101}), {75, 30, 65}, 14, {50, 30, 80});
  ZavBody* opening = Drafted(Drafted(Block({60, -1, 34}, {95, 101, 50}), {60, 50, 40}, 24, {70, 50, 34}), {95, 50, 40},
                             45, {70, 50, 34});
  ZavBody* block = Chamfered(Cut(Cut(Cut(Block(100, 100, 100), left), right), opening), {EdgeAt{0, 50, 0}}, 31);
  ExpectResult(*Create(block), Volume(block), FaceCount(block));
}

// Those of a rib stay, others go.
TEST_F(Defeature, DraftsOnBothSidesOfAWallMayStay) {
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  ZavBody* ribbed = Joined(Block(100, 60, 20), Block({40, 10, 20}, {43, 50, 40}));
  for (const double x : {40., 43.}) ribbed = Drafted(ribbed, {x, 30, 30}, 2, {10, 30, 20});
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  filter->SetThinWallDraftsFiltering(nullptr);
  const auto op = Create(Drafted(ribbed, {100, 30, 10}, 2, {50, 30, 0}));
  op->AppendSelectionFilter(filter.get());
  ExpectResult(*op, Volume(ribbed), FaceCount(ribbed));
  EXPECT_EQ(CountsOf(*op).NbRemovedDrafts, 1);
}
