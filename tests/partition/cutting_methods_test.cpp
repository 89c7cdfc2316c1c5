// What a solid is cut with, by method: each gives a skin inside it, whose area can be worked out by hand.

#include <gtest/gtest.h>

#include <functional>
#include <numbers>

#include "CuttingMethods.h"
#include "Solids.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"

using std::numbers::pi;

namespace {

// The two points pick the element to cut off: onBand lies on a face of its ribbon, onStart on a
// face of either end. The area is what the cutter's skin must measure.
struct Cut {
  const char* method;
  std::function<ZavBody*(Scene&)> make;
  ZavMathPoint onBand;   // a wall of the element
  ZavMathPoint onStart;  // one of its ends
  double area;
  bool alongFillets = false;
};

// The outer radius is 30 at z = 0 and z = 20 and 40 at z = 10. The drill reaches from -5 to 25,
// past both ends, so the hole goes right through.
ZavBody* Barrel(Scene& s) {  // widest in the middle, with a hole along its axis
  return s.Cut(s.Joined(s.Cone(0, 0, 30, 40, 10), s.Cone(0, 0, 40, 30, 10, 10)), s.Cylinder(0, 0, 10, 30, -5));
}

// The areas follow from the sizes. The blind hole's wall is 2 pi * 10 * 10 = 200 pi, and the boss
// stands on a disc of pi * 20 * 20 = 400 pi. The offset skin lies 1 inside the block, with a
// perimeter of 2 * (98 + 58) = 312. The cone's skin goes straight down from its upper rim, 2 pi *
// 35 * 10 = 700 pi, and the barrel's joins the rims of its ends, 2 pi * 30 * 20 = 1200 pi.
const Cut Cuts[] = {
    {"ribbonextrapolation",
     [](Scene& s) { return s.Cut(s.Block(100, 60, 20), s.Cylinder(50, 30, 10, 20, 10)); },
     {60, 30, 15},
     {50, 30, 10},
     200 * pi},
    {"ribbonextrapolation",
     [](Scene& s) {  // a spool whose neck is rounded towards both flanges
       ZavBody* spool =
           s.Joined(s.Joined(s.Cylinder(0, 0, 30, 10), s.Cylinder(0, 0, 10, 40, 10)), s.Cylinder(0, 0, 30, 10, 50));
       // Each rim is named by two opposite points, since a round wall can consist of two half
       // faces with an edge each.
       return s.Filleted(spool, {{10, 0, 10}, {-10, 0, 10}, {10, 0, 50}, {-10, 0, 50}}, 3);
     },
     {10, 0, 30},
     {20, 0, 10},
     1360 * pi,  // around the neck through both flanges, and once more within it
     true},
    {"neighbourextrapolation",
     [](Scene& s) { return s.Joined(s.Block(100, 100, 20), s.Cylinder(50, 50, 20, 30, 20)); },
     {70, 50, 35},
     {50, 50, 50},
     400 * pi},
    {"ribbonoffset", [](Scene& s) { return s.Block(100, 60, 20); }, {50, 0, 10}, {50, 30, 20}, 312 * 20},
    {"meetingzone", [](Scene& s) { return s.Block(100, 60, 20); }, {50, 0, 10}, {50, 30, 20}, 6000},
    {"convexfillettrack",
     [](Scene& s) {
       // Rounding the four upper edges by 5 leaves a flat top of 90 by 50, whose perimeter of 280
       // is the length of the skin.
       return s.Filleted(s.Block(100, 60, 20), {{50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}}, 5);
     },
     {50, 0, 10},
     {50, 30, 20},
     280 * 20,
     true},
    {"starttargetneighbourborder",
     [](Scene& s) { return s.Cut(s.Cone(0, 0, 40, 35, 10), s.Cylinder(0, 0, 10, 30, -5)); },
     {10, 0, 5},
     {20, 0, 10},
     700 * pi},
    {"starttargetconnection", Barrel, {10, 0, 10}, {20, 0, 20}, 1200 * pi},
};

class CuttingMethodsOf : public testing::TestWithParam<Cut> {};

}  // namespace

TEST_P(CuttingMethodsOf, EndsOnTheSkinOfTheSolid) {
  const Cut& cut = GetParam();
  Scene scene;
  ZavBody* body = cut.make(scene);
  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *body);
  if (cut.alongFillets) hunter->SetDefeaturingMode(ZavfynAutoPartitioningDefeaturingMode::OnlyFillets);
  ASSERT_EQ(hunter->Run(), 0);
  const auto elements = hunter->GetOutputContext();
  const ZavfynSweepableElement* element = nullptr;
  // Several elements can share the band and the end, so the one with the fewest faces is taken,
  // and the first of these on a tie.
  for (const ZavfynSweepableElement* each : elements->GetSweepableElements()) {
    ZavListPtrZavFace ends = each->GetStartFaces();
    ends.Append(each->GetTargetFaces());
    if (each->GetRibbonFaces().Contains(FaceAt(body, cut.onBand)) && ends.Contains(FaceAt(body, cut.onStart)) &&
        (!element || each->GetAllFaces().Size() < element->GetAllFaces().Size()))
      element = each;
  }
  ASSERT_TRUE(element);
  CutterMaker maker(*body, &scene.configuration);
  CuttingMethods methods(*elements, *body, maker);
  const ZavBody* cutter = methods.MakeCutter(*element, ZavfynSweepableElement::GetCuttingMethodNumber(cut.method));
  ASSERT_TRUE(cutter);
  EXPECT_NEAR(Area(cutter), cut.area, 1e-4 * cut.area);
}

// The suffix keeps the names unique, as googletest demands: ribbonextrapolation occurs twice, once
// with fillets and once without.
INSTANTIATE_TEST_SUITE_P(By, CuttingMethodsOf, testing::ValuesIn(Cuts), [](const auto& info) {
  return info.param.method + std::string(info.param.alongFillets ? "_at_fillets" : "");
});
