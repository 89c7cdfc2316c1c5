// Repeated features of a plain body are found and declared as patterns.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <cmath>
#include <gp.hxx>
#include <numbers>
#include <set>

#include "Recognised.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDeclarativeAdvancedAgentCreatorUtil.h"
#include "ZavPatternManifoldAttribute.h"

namespace {

// Holes of radius 4, 25 apart along x from 15 and 15 apart along y from 10. Three columns and four
// rows end at x 65 and y 55, still inside a plate of 100 by 65.
std::vector<Hole> Holes(int columns, int rows) {
  std::vector<Hole> holes;
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) holes.push_back({15.0 + 25 * column, 10.0 + 15 * row, 4});
  return holes;
}

TEST(PatternRecognition, HolesInRowsGridsAndRings) {
  using Specification = ZavPatternManifoldSpecificationAttribute;
  std::vector<Hole> ring;
  for (int i = 0; i < 5; ++i) {
    // Steps of 0.4π, or 72 degrees, so that five holes close the ring of radius 20.
    const double angle = 0.4 * std::numbers::pi * i;
    ring.push_back({50 + 20 * std::cos(angle), 30 + 20 * std::sin(angle), 3});
  }
  const struct {
    const char* name;
    std::vector<Hole> holes;
    int type;
    short instances, inRow;
    // How far the first step moves a hole. In the grid it is 15, not 25, since its rows are the
    // four holes along y. In the ring it is the chord 2 · 20 · sin 36° = 23.511.
    double step;
  } cases[] = {{"row of three", Holes(3, 1), Specification::Translation, 3, 3, 25},
               {"three by four", Holes(3, 4), Specification::General, 12, 4, 15},
               {"ring of five", ring, Specification::Rotation, 5, 5, 23.511}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    Scene scene;
    const ZavBody* plate = Recognised(scene, scene.Drilled(scene.Block(100, 65, 10), one.holes));
    ASSERT_NE(plate, nullptr);
    const auto patterns = ZavDRepNavigator(plate->GetLiveBody()).GetCellManifoldPatternNavigators();
    ASSERT_EQ(patterns.size(), 1u);
    const ZavCellManifoldPatternNavigator& pattern = *patterns[0];
    EXPECT_EQ(pattern.GetSpecification().GetPatternType(), one.type);
    EXPECT_EQ(pattern.GetNumberOfInstances(), one.instances);
    EXPECT_EQ(pattern.GetSpecification().GetRowLength(), one.inRow);
    ASSERT_NE(pattern.GetReferenceLiveBody(), nullptr);
    // The reference holds a single hole, which is two half walls.
    EXPECT_EQ(FaceCount(pattern.GetReferenceLiveBody()->GetBody()), 2);

    // Every hole is an instance, each stands where its transformation brings the first one.
    std::set<short> seen;
    ZavListPtrZavCell first;
    pattern.GetInstanceCells(0, first);
    ASSERT_FALSE(first.IsEmpty());
    // Some point on the wall of the first instance. Lists count from 1.
    const ZavMathPoint start = first[1]->GetAsFace()->GetInnerPoint();
    for (const Hole& hole : one.holes) {
      const short instance = pattern.GetInstanceOf(FaceAt(plate, {hole.x + hole.radius, hole.y, 5}));
      ZavMathTransformation place;
      ASSERT_EQ(pattern.GetInstanceTransformation(instance, place), S_OK);
      const ZavMathPoint at = place * start;
      // The image must lie on the wall of this hole, at its radius from the axis. Height is left
      // out, and which hole became instance 0 does not matter.
      EXPECT_NEAR(std::hypot(at.GetX() - hole.x, at.GetY() - hole.y), hole.radius, 1e-3);
      seen.insert(instance);
    }
    // No two holes may share an instance.
    EXPECT_EQ(seen.size(), one.holes.size());
    ZavMathTransformation next;
    pattern.GetInstanceTransformation(1, next);
    // Any hole of the case will do: a translation moves all points equally, and a turn moves all
    // centres on the ring by the same chord.
    const Hole& hole = one.holes[0];
    const ZavMathPoint centre(hole.x, hole.y, 0);
    EXPECT_NEAR((next * centre).DistanceTo(centre), one.step, 0.01);
  }
}

// What has no closed border of its own, also within a bore or on a pad, and what lies on both halves of a shaft.
TEST(PatternRecognition, NotchesRibsAndGrooves) {
  Scene scene;
  ZavBody *comb = scene.Block(120, 40, 20), *plate = scene.Block(120, 40, 6);
  ZavBody* pad = scene.Joined(scene.Block(120, 40, 6), scene.Block({5, 5, 6}, {115, 35, 20}));
  ZavBody* pegged = plate;
  std::vector<EdgeAt> feet, mouths;
  for (int i = 0; i < 5; ++i) {
    // The forms start at x 10, 32, 54, 76 and 98. The points in the first five cases lie on the
    // third one or its rounds, from x 54.
    const double x = 10 + 22 * i;
    // Both edges of each rib's foot, and below both edges of each notch's mouth, are collected for
    // the cases that fillet them.
    feet.insert(feet.end(), {{x, 20, 6}, {x + 3, 20, 6}});
    mouths.insert(mouths.end(), {{x, 20, 20}, {x + 10, 20, 20}});
    // The tool reaches 1 beyond the block at the front, back and top, so that the notch is open
    // there.
    comb = scene.Cut(comb, scene.Block({x, -1, 12}, {x + 10, 41, 21}));
    plate = scene.Joined(plate, scene.Block({x, 0, 6}, {x + 3, 40, 18}));
    pegged = scene.Joined(scene.Joined(pegged, scene.Block({x, 0, 6}, {x + 3, 40, 18})),
                          scene.Block({x + 3, 15, 10}, {x + 7, 25, 14}));
    // The floor at 12 stays above the plate's top at 6, so the grooves cut only the pad and never
    // reach the border of the plate.
    pad = scene.Cut(pad, scene.Block({x, 0, 12}, {x + 10, 40, 21}));
  }
  // Cuts six grooves, 4 wide and 60 degrees apart. On a shaft of radius 20 they are 4 deep, with
  // the floor at 16. In a bore of radius 20 they go 5 into the material, with the floor at 25.
  // From 5 to 25 they end within the height of 30, from -1 to 31 they run through.
  const auto grooved = [&](ZavBody* shaft, double from, double to) {
    for (int i = 0; i < 6; ++i) {
      gp_Trsf turn;
      turn.SetRotation(gp::OZ(), i * std::numbers::pi / 3);
      const TopoDS_Shape tool = ZavShapeOf(*scene.Block({16, -2, from}, {25, 2, to}));
      shaft = scene.Cut(shaft, ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(tool, turn, true)));
    }
    return shaft;
  };
  ZavBody* hub = scene.Cut(scene.Block({-40, -40, 0}, {40, 40, 30}), scene.Cylinder(0, 0, 20, 30));
  // The centres lie on the edge of the plate, so only half of each hole is cut and its wall is not
  // closed. The point at y 4 is the deepest of the second one.
  const std::vector<Hole> open = {{15, 0, 4}, {40, 0, 4}, {65, 0, 4}, {90, 0, 4}};
  const struct {
    const char* name;
    ZavBody* body;
    short instances;
    ZavMathPoint at;
  } cases[] = {{"notches across a block", comb, 5, {59, 20, 12}},
               {"ribs as wide as their plate", plate, 5, {55.5, 20, 18}},
               {"pegs on the sides of ribs", pegged, 5, {58, 25, 12}},
               {"rounds at the feet of ribs", scene.Filleted(plate, feet, 1), 5, {53.7, 20, 6.3}},
               {"rounds at the mouths of notches", scene.Filleted(comb, mouths, 1), 5, {53.7, 20, 19.7}},
               {"keyways", grooved(scene.Cylinder(0, 0, 20, 30), 5, 25), 6, {-16, 0, 15}},
               {"grooves along a shaft", grooved(scene.Cylinder(0, 0, 20, 30), -1, 31), 6, {-16, 0, 15}},
               {"splines of a bore", grooved(hub, -1, 31), 6, {-25, 0, 15}},
               {"grooves across a pad", pad, 5, {59, 20, 12}},
               {"holes that are open to the side", scene.Drilled(scene.Block(100, 60, 10), open), 4, {40, 4, 5}}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const ZavBody* body = Recognised(scene, one.body);
    const auto patterns = ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators();
    ASSERT_EQ(patterns.size(), 1u);
    EXPECT_EQ(patterns[0]->GetNumberOfInstances(), one.instances);
    // A face outside the pattern would give -1. This makes sure that the pattern consists of the
    // intended forms and not of something else that repeats five times.
    EXPECT_GE(patterns[0]->GetInstanceOf(FaceAt(body, one.at)), 0);
  }
}

// A round foot makes no hollows of them.
TEST(PatternRecognition, NotTheSidesOfASinglePad) {
  Scene scene;
  const ZavBody* pad = scene.Joined(scene.Block(100, 80, 12), scene.Block({10, 10, 12}, {40, 40, 30}));
  // All four edges of the foot, equal in length and radius. Their rounds repeat around the pad but
  // must not be declared as a pattern.
  const std::vector<EdgeAt> foot{{25, 10, 12}, {25, 40, 12}, {10, 25, 12}, {40, 25, 12}};
  const ZavBody* body = Recognised(scene, scene.Filleted(pad, foot, 1.5));
  EXPECT_TRUE(ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators().empty());
}

// The plate gets thicker from front to back.
TEST(PatternRecognition, FourInARingOrAnArc) {
  Scene scene;
  BRepBuilderAPI_MakePolygon outline;
  // The underside slopes from z -10 at the front to -13 at the back. Through holes therefore
  // differ in length around the ring and must still count as equal.
  for (const gp_Pnt& corner : {gp_Pnt(-40, -40, 0), {-40, -40, -10}, {-40, 40, -13}, {-40, 40, 0}}) outline.Add(corner);
  outline.Close();
  const TopoDS_Shape plate =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(80, 0, 0)).Shape();
  // Reaches down to -4 only, well above the underside, and beyond the top at 0.
  ZavBody* pocket = scene.Block({18, -3, -4}, {22, 3, 5});
  const struct {
    const char* name;
    ZavBody *added, *cut;
    // Radians from one form to the next. Four steps of π/2 close the ring, 0.4 or 0.6 leave an
    // arc.
    double step;
  } cases[] = {{"pockets in a ring", nullptr, pocket, std::numbers::pi / 2},
               {"pockets in an arc", nullptr, pocket, 0.6},
               {"holes in an arc", nullptr, scene.Cylinder(22, 0, 3, 40, -20), 0.4},
               {"bosses with holes", scene.Cylinder(22, 0, 5, 12, -4), scene.Cylinder(22, 0, 3, 40, -20), 0.6}};
  for (const auto& [name, added, cut, step] : cases) {
    SCOPED_TRACE(name);
    ZavBody* body = ZavBodyOf(scene.factory, plate);
    for (int i = 0; i < 4; ++i) {
      gp_Trsf turn;
      // Starting at 0.8 keeps the forms out of line with the sides of the plate.
      turn.SetRotation(gp::OZ(), 0.8 + i * step);
      const auto turned = [&](const ZavBody* form) {
        return ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(ZavShapeOf(*form), turn, true));
      };
      // The boss comes first, so that the hole then goes through it as well. Joined afterwards, it
      // would fill the hole again.
      if (added) body = scene.Joined(body, turned(added));
      body = scene.Cut(body, turned(cut));
    }
    const auto patterns = ZavDRepNavigator(Recognised(scene, body)->GetLiveBody()).GetCellManifoldPatternNavigators();
    ASSERT_EQ(patterns.size(), 1u);
    EXPECT_EQ(patterns[0]->GetNumberOfInstances(), 4);
    // The axis may point either way, so only the size of the angle counts.
    EXPECT_NEAR(std::abs(patterns[0]->GetSpecification().GetAngle()), step, 1e-6);
  }
}

TEST(PatternRecognition, OnlyWherePatternsAreAskedFor) {
  Scene scene;
  // The same row of three that gives a pattern in the first test, here with a behaviour that does
  // not ask for one.
  ZavBody* plate = scene.Drilled(scene.Block(100, 65, 10), Holes(3, 1));
  const ZavBody* edited = Recognised(scene, plate, ZavDRepBehavior::DirectEditing);
  ASSERT_NE(edited, nullptr);
  EXPECT_FALSE(ZavDRepNavigator(edited->GetLiveBody()).LiveBodyHasPatterns());
  // Holes of different sizes repeat nothing.
  const ZavBody* others = Recognised(scene, scene.Drilled(scene.Block(100, 65, 10), {{20, 30, 4}, {50, 30, 5}}));
  ASSERT_NE(others, nullptr);
  EXPECT_FALSE(ZavDRepNavigator(others->GetLiveBody()).LiveBodyHasPatterns());

  ZavDeclarativeManifoldAgents agents;
  // With no behaviour asked for, the call fails and leaves the list empty.
  EXPECT_EQ(ZavDeclarativeAdvancedAgentCreatorUtil::GenerateAgents(&scene.configuration, nullptr, ZavDRepBehavior::None,
                                                                   0, agents),
            E_FAIL);
  EXPECT_TRUE(agents.empty());
  // Extra agents change hands, also empty ones.
  agents.emplace_back();
  // The operator is only created here, not run: creating it already empties the caller's list.
  EXPECT_NE(ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, plate, ZavDRepBehavior::General,
                                                nullptr, 0, &agents),
            nullptr);
  EXPECT_TRUE(agents.empty());
}

}  // namespace
