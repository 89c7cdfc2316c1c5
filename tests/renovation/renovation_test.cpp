/*
 * Tests an operator that makes whole, exact faces again out of faces that are in pieces or lie a
 * little off. The functions at the top build such bodies from clean ones with known volumes, and
 * the fixture creates the operator with its shell and modes. A test then runs it and compares
 * faces, edges, vertices, volume and sometimes a radius with the clean solid. Refusals arrive as a
 * thrown ZavError, which KeyOf turns into a key. An operator runs once, so each run needs a new
 * one, and an environment switch has to be on meanwhile.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <TopoDS_Shell.hxx>
#include <functional>
#include <gp_Pln.hxx>
#include <optional>

#include "ConvertedSolid.h"
#include "IsSolid.h"
#include "RecordToRead.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavMathConstants.h"
#include "ZavTopOpInError.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRenovateMeshBRep.h"
#include "ZavfynProjectPilot.h"

namespace {

using Renovation = std::unique_ptr<ZavTopRenovateMeshBRep>;

// --- Solids with faces in pieces, or a little off ---------------------------------------------------------------

ZavBody* Clean(Scene& scene) {
  return scene.Block(100, 60, 40);
}

ZavBody* NarrowingBlock(Scene& scene) {  // its sides lean inwards by 2 mm
  // The wedge narrows along its local y. With -Y as main direction and X as x direction that local
  // y points up, so the foot is 100 x 60 and the top reaches from 2 to 98 and from 2 to 58.
  const gp_Ax2 upwards({0, 60, 0}, -gp::DY(), gp::DX());
  return ZavBodyOf(scene.factory, BRepPrimAPI_MakeWedge(upwards, 100, 40, 60, 2, 2, 98, 58).Solid());
}

// The cut at x = 30 leaves 30 x 60 and 70 x 60. The tests expect the top back at z = 40, the
// height of the larger piece: an average by area would lift it by 0.006 and add 36 to the volume.
ZavBody* SplitTop(Scene& scene, double higher) {  // its smaller piece lies higher
  return ConvertedSolid(Clean(scene))
      .Split({50, 30, 40}, {30, 0, 0}, {1, 0, 0})
      .Shift({10, 30, 40}, {0, 0, higher})
      .Put(scene);
}
// An overload of its own, because a Case holds a plain pointer to a function that takes just the
// scene.
ZavBody* SplitTop(Scene& scene) {
  return SplitTop(scene, 0.02);
}

// The cutting plane holds the axis of the fillet, y = 5 and z = 35, and halves its arc. Radii of
// 4.999 and 5.001 on nearly equal areas average to 5. Returned unfinished, so that the strips can
// still be turned into free forms.
ConvertedSolid StripsOfFillet(Scene& scene) {
  return ConvertedSolid(scene.Filleted(Clean(scene), {{50, 0, 40}}, 5))
      .Split({50, 1.4645, 38.5355}, {0, 5, 35}, {0, 1, 1})
      .SetRadius({50, 0.2, 36}, 4.999)
      .SetRadius({50, 4, 39.8}, 5.001);
}
ZavBody* FilletInStrips(Scene& scene) {
  return StripsOfFillet(scene).Put(scene);
}
ZavBody* FreeFormStrips(Scene& scene) {
  return StripsOfFillet(scene).DescribeAsFreeForms().Put(scene);
}

// Turned about an upright axis through its middle: at the ends, 50 mm away, 0.02 degrees make
// 0.017 mm.
ZavBody* TurnedFillet(Scene& scene) {
  return ConvertedSolid(scene.Filleted(Clean(scene), {{50, 0, 40}}, 5))
      .Turn({50, 1.4645, 38.5355}, {50, 5, 35}, {0, 0, 1}, 0.02)
      .Put(scene);
}

ZavBody* TurnedFilletOverCavity(Scene& scene) {  // whose ceiling leans a little, and cuts the top
  // The ceiling is 0.005 below the top. Turned by 0.1 degrees about its middle it rises by 0.017
  // at one end, 10 mm away, to z = 40.012 and so through the top.
  const ZavBody* hollow = scene.Cut(Clean(scene), scene.Block({40, 4.9, 20}, {60, 20, 39.995}));
  return ConvertedSolid(scene.Filleted(hollow, {{30, 0, 40}}, 5))
      .Turn({30, 1.4645, 38.5355}, {50, 5, 35}, {0, 0, 1}, 0.02)
      .Turn({50, 12.45, 39.995}, {50, 12.45, 39.995}, {0, 1, 0}, 0.1)
      .Put(scene);
}

ZavBody* TurnedInnerFillet(Scene& scene) {
  // Leaves a wall 20 thick and a foot 10 thick. The fillet of 5 in their inner edge has its axis
  // at y = 25, z = 15 and adds material: 120000 + 536.505.
  const ZavBody* angle = scene.Cut(Clean(scene), scene.Block({-1, 20, 10}, {101, 61, 41}));
  return ConvertedSolid(scene.Filleted(angle, {{50, 20, 10}}, 5))
      .Turn({50, 21.4645, 11.4645}, {50, 25, 15}, {0, 0, 1}, 0.02)
      .Put(scene);
}

// Half a cylinder of radius 30 at x = 100, in two pieces.
ConvertedSolid RoundEndInTwo(Scene& scene, const ZavMathVector& across) {
  // Removes the half of the cylinder inside the block, so the round end touches the sides y = 0
  // and y = 60. It adds pi * 900 / 2 * 40 = 56548.668 to the volume.
  const ZavBody* end = scene.Cut(scene.Cylinder(100, 30, 30, 40), scene.Block({60, -5, -1}, {100, 65, 41}));
  return ConvertedSolid(scene.Joined(Clean(scene), end)).Split({130, 30, 20}, {100, 30, 0}, across);
}
ConvertedSolid TwoQuarters(Scene& scene) {
  // The quarters move by 0.01 in opposite directions, so the mean axis stays at x = 100.
  return RoundEndInTwo(scene, {0, 1, 0}).Shift({121, 8.8, 20}, {-0.01, 0, 0}).Shift({121, 51.2, 20}, {0.01, 0, 0});
}
ZavBody* QuartersApart(Scene& scene) {
  return TwoQuarters(scene).Put(scene);
}
ZavBody* FreeFormQuarters(Scene& scene) {
  return TwoQuarters(scene).DescribeAsFreeForms().Put(scene);
}
// Both pieces lean the same way, by 0.03 degrees, which is 0.01 mm at the top and the foot. They
// fit each other but not an upright axis. The slanted cut makes them unequal, about 72 and 108
// degrees.
ZavBody* LeaningEnd(Scene& scene) {
  return RoundEndInTwo(scene, {1, 3, 0})
      .Turn({121, 8.8, 20}, {100, 30, 20}, {0, 1, 0}, 0.03)
      .Turn({121, 51.2, 20}, {100, 30, 20}, {0, 1, 0}, 0.03)
      .Put(scene);
}

ZavBody* RimAroundRound(Scene& scene, double radius) {  // its long fillet is thicker than the others
  const ZavBody* upright = scene.Filleted(Clean(scene), {{100, 60, 20}}, 8);
  // The middle of the upright round of 8 is at 92 + 8 / sqrt(2) = 97.657. The three fillets make
  // one rim: two straight ones with a piece of a torus between them.
  return ConvertedSolid(scene.Filleted(upright, {{40, 60, 40}, {97.657, 57.657, 40}, {100, 30, 40}}, 3))
      .SetRadius({40, 59.1213, 39.1213}, radius)
      .Put(scene);
}
ZavBody* RimAroundRound(Scene& scene) {
  return RimAroundRound(scene, 3.008);
}

ZavBody* RoundedCorner(Scene& scene, double z) {  // its long fillet is thicker than the others
  // The fillet's middle is 5 - 5 / sqrt(2) = 1.4645 inside the top or the foot, whichever z names.
  const double inside = z > 20 ? 38.5355 : 1.4645;
  return ConvertedSolid(scene.Filleted(Clean(scene), {{50, 60, z}, {100, 30, z}, {100, 60, 20}}, 5))
      .SetRadius({50, 58.5355, inside}, 5.008)
      .Put(scene);
}
ZavBody* UpperCorner(Scene& scene) {
  return RoundedCorner(scene, 40);
}
ZavBody* LowerCorner(Scene& scene) {
  return RoundedCorner(scene, 0);
}

ZavBody* TwoRoundedCorners(Scene& scene) {  // the fillet between them is thicker than the others
  return ConvertedSolid(
             scene.Filleted(Clean(scene), {{50, 60, 40}, {100, 30, 40}, {0, 30, 40}, {100, 60, 20}, {0, 60, 20}}, 5))
      .SetRadius({50, 58.5355, 38.5355}, 5.008)
      .SetRadius({98.5355, 30, 38.5355}, 5.0005)  // nearly right
      .Put(scene);
}

// Legs of 40 x 60 with a gap of 20 between them. Their tops do not touch and so must not become
// one face: the volume keeps the extra 2400 * 0.02 = 48.
ZavBody* TwoLegs(Scene& scene) {  // their tops nearly level
  return ConvertedSolid(scene.Cut(Clean(scene), scene.Block({40, -1, 20}, {60, 61, 41})))
      .Shift({20, 30, 40}, {0, 0, 0.02})
      .Put(scene);
}

// The cut at x = 30 misses the hole, which reaches from x = 50 to 70; the top's larger piece keeps
// both rim edges.
ZavBody* WithHole(Scene& scene) {
  return ConvertedSolid(scene.Drilled(Clean(scene), {{60, 30, 10}}))
      .Split({20, 30, 40}, {30, 0, 0}, {1, 0, 0})
      .Shift({10, 30, 40}, {0, 0, 0.02})
      .Put(scene);
}

// The wall has two halves that meet at y = 30, and the plane x = 60 cuts both. Radii alternate, so
// quarters opposite each other agree. The mean by area is (9.99² + 10.01²) / 20 = 10.00001.
ZavBody* HoleInQuarters(Scene& scene) {
  return ConvertedSolid(scene.Drilled(Clean(scene), {{60, 30, 10}}))
      .Split({60, 20, 20}, {60, 30, 0}, {1, 0, 0})
      .Split({60, 40, 20}, {60, 30, 0}, {1, 0, 0})
      .SetRadius({67.07, 37.07, 20}, 9.99)
      .SetRadius({52.93, 37.07, 20}, 10.01)
      .SetRadius({52.93, 22.93, 20}, 9.99)
      .SetRadius({67.07, 22.93, 20}, 10.01)
      .Put(scene);
}

// Cuts the faces at the given points with one leaning plane through (60, 30, 20), so the new edges
// run slantwise over a round wall instead of along it.
ConvertedSolid CutAslant(const ZavBody* solid, const std::vector<ZavMathPoint>& at) {
  ConvertedSolid cut(solid);
  for (const ZavMathPoint& each : at) cut.Split(each, {60, 30, 20}, {1, 0.4, 1});
  return cut;
}
ZavBody* HoleCutAslant(Scene& scene) {
  return CutAslant(scene.Drilled(Clean(scene), {{60, 30, 10}}), {{60, 20, 20}, {60, 40, 20}}).Put(scene);
}
ZavBody* BevelledPinCutAslant(Scene& scene) {  // through the pin and its bevel
  const ZavBody* pin = scene.Chamfered(scene.Cylinder(60, 30, 20, 25), {{60, 10, 25}, {60, 50, 25}}, 3);
  return CutAslant(pin, {{60, 10, 12}, {60, 50, 12}, {60, 11.5, 23.5}, {60, 48.5, 23.5}}).Put(scene);
}
ZavBody* SlantedFootCutAslant(Scene& scene) {  // a free form around a pin on a slope
  // The slope runs from z = 10 at y = 0 to z = 40 at y = 30. It meets the pin of radius 8 around y
  // = 15 at z = 17 and z = 33, where the fillet starts.
  const ZavBody* slope = scene.Chamfered(Clean(scene), {{50, 0, 40}}, 30);
  const ZavBody* pin = scene.Joined(slope, scene.Cylinder(60, 15, 8, 60));
  return ConvertedSolid(scene.Filleted(pin, {{60, 7, 17}, {60, 23, 33}}, 2))
      .Split({60, 6.2, 17.5}, {60, 15, 20}, {1, 0.4, 0})
      .Put(scene);
}
ZavBody* RoundedPinInPieces(Scene& scene) {  // its round end in quarters
  const ZavBody* pin = scene.Filleted(scene.Cylinder(60, 30, 20, 25), {{60, 10, 25}, {60, 50, 25}}, 3);
  // The wall is cut by the leaning plane, the round end by an upright one through the axis, which
  // makes quarters of its halves.
  return CutAslant(pin, {{60, 10, 12}, {60, 50, 12}})
      .Split({60, 10.9, 24.1}, {60, 30, 0}, {1, 0.4, 0})
      .Split({60, 49.1, 24.1}, {60, 30, 0}, {1, 0.4, 0})
      .Put(scene);
}

ZavBody* RoundEndOfPin(Scene& scene) {  // the poles of its ball lie where the pin begins
  ZavBody* pin = ZavBodyOf(scene.factory, BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 0}, gp::DX()), 5, 40).Solid());
  // A sphere's poles lie above and below its centre by default, here at (40, 0, 5) and (40, 0,
  // -5), on the circle that ends the pin. The cut at x = 41 leaves a narrow band beside them and a
  // large cap, which is moved.
  ZavBody* end = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(gp_Pnt(40, 0, 0), 5).Solid());
  return ConvertedSolid(scene.Joined(pin, end))
      .Split({45, 0, 0}, {41, 0, 0}, {1, 0, 0})
      .Shift({45, 0, 0}, {0, 0.01, 0})
      .Put(scene);
}

ZavBody* WithCone(Scene& scene) {
  // The radius grows from 5 to 9 over the height of 40, so the hole takes pi * 40 / 3 * (25 + 45 +
  // 81) = 6325.07 away.
  return ConvertedSolid(scene.Cut(Clean(scene), scene.Cone(60, 30, 5, 9, 40)))
      .Split({20, 30, 40}, {30, 0, 0}, {1, 0, 0})
      .Shift({10, 30, 40}, {0, 0, 0.02})
      .Put(scene);
}

ZavBody* ConeOutOfASide(Scene& scene) {  // and out of the top
  // Starts inside the block at z = 15 with radius 10 around x = 5 and ends at z = 45, so it sticks
  // out of the side x = 0 and of the top. At z = 42 its radius is 5.5, which gives the points at y
  // = 24.5 and 35.5.
  return ConvertedSolid(scene.Joined(Clean(scene), scene.Cone(5, 30, 10, 5, 30, 15)))
      .Split({5, 24.5, 42}, {8.389, 25.704, 36.02}, {0.0795, -0.889, 0.45})
      .Split({5, 35.5, 42}, {8.389, 25.704, 36.02}, {0.0795, -0.889, 0.45})
      .Put(scene);
}

// The plane y = 30 crosses the opening, so the two pieces of the top meet along two separate
// edges, left and right of it.
ZavBody* CutThroughOpening(Scene& scene) {
  return ConvertedSolid(scene.Cut(Clean(scene), scene.Block({40, 20, -1}, {60, 40, 41})))
      .Split({10, 10, 40}, {0, 30, 0}, {0, 1, 0})
      .Shift({10, 10, 40}, {0, 0, 0.02})
      .Put(scene);
}

ZavBody* EndOfShaft(Scene& scene) {
  return ConvertedSolid(scene.Cylinder(0, 30, 20, 50))
      .Split({0, 30, 50}, {-5, 0, 0}, {1, 0, 0})
      .Shift({-12, 30, 50}, {0, 0, 0.02})
      .Put(scene);
}

// The cut is in the foot, whose smaller piece moves up into the solid. The tip stays a vertex, the
// third beside two on the foot's rim.
ZavBody* ConeWithTip(Scene& scene) {
  return ConvertedSolid(scene.Cone(0, 30, 20, 0, 30))
      .Split({0, 30, 0}, {-5, 0, 0}, {1, 0, 0})
      .Shift({-12, 30, 0}, {0, 0, 0.02})
      .Put(scene);
}

ZavBody* FilletBesideRound(Scene& scene) {  // between a side and a round bump on it
  // The bump of radius 15 around (50, 0) meets the side at x = 35, in an inner edge that is
  // rounded with 3.
  return scene.Filleted(scene.Joined(Clean(scene), scene.Cylinder(50, 0, 15, 40)), {{35, 0, 20}}, 3);
}

ZavBody* RimTooLong(Scene& scene) {  // its fillet along y = 0 runs on into the corner, for 0.1 mm
  const ZavBody* upright = scene.Filleted(Clean(scene), {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}, {100, 60, 20}}, 8);
  // At the rim, 8 mm from the corner's axis, the slightly tilted plane is at x = 8 - 0.0125 * 8 =
  // 7.9. The sliver up to x = 8 is cut off the corner round and then laid on the surface of the
  // straight fillet.
  return ConvertedSolid(scene.Filleted(upright, {{50, 0, 40}}, 2))
      .Split({2.76, 2.76, 39.414}, {8, 8, 40}, {1, -0.0125, 0})
      .Continue({7.95, 0.586, 39.414}, {50, 0.586, 39.414})
      .Put(scene);
}

// --- Running ----------------------------------------------------------------------------------------------------

class RenovationTest : public testing::Test {
 protected:
  Renovation Create(ZavBody* body, int mode, int adjustMode) {
    Renovation op(ZavCreateTopRenovateMeshBRep(&scene.factory, &scene.topData, body));
    // The shell is found through the side x = 0, so the body needs a face near that point.
    op->SetShell(body->GetShell(FaceAt(body, {0, 30, 20})));
    op->SetMode(static_cast<ZavRmbMode>(mode));
    // 0 stands for a mode that is not set at all, which leaves the operator with its default.
    if (adjustMode != 0) op->SetAdjustMode(static_cast<ZavRmbAdjustMode>(adjustMode));
    return op;
  }

  // Declared first, so that it is set before the rest and lasts until the test is over. The
  // operator looks at it when it runs, not when it is made.
  ZavScopedSwitch enabled = ZavScopedSwitch::Environment("ZavRMB_Enabled", "Yes");
  Scene scene;
  ZavHoxOutputCapture output;
};

// The key of the ZavError that a call throws, or an empty string if it returns. Other exceptions
// pass through and fail the test.
std::string KeyOf(const std::function<void()>& run) {
  try {
    run();
  } catch (const ZavError& error) {
    return error.GetKey();
  }
  return "";
}

// The cylinder through a point of the result: its axis runs through another one.
struct Round {
  ZavMathPoint at, centre;
  ZavMathVector axis;
  double radius;
};
void ExpectRound(const ZavBody* body, const Round& expected) {
  const ZavSurface* surface = FaceAt(body, expected.at)->GetSurface();
  ZavMathAxis axis;
  double radius = 0;
  // Ends just this function, not the test that called it; it fails if the face is of a kind
  // without axis or radius.
  ASSERT_TRUE(surface->GetAxisSystem(axis) && surface->GetRadius(radius));
  EXPECT_NEAR(radius, expected.radius, 1e-5);
  EXPECT_TRUE(axis.GetThirdDirection().IsParallel(expected.axis, 1e-6));
  // Measured to the endless line of the axis, so the expected centre may be any point along it.
  EXPECT_LT(ZavMathLine(axis.GetOrigin(), axis.GetThirdDirection()).DistanceTo(expected.centre), 1e-4);
}

// A damaged body, the adjust modes to run it with and what has to come out, which is the same for
// each of these modes. Without a round no radius is checked.
struct Case {
  const char* name;
  ZavBody* (*make)(Scene&);
  std::vector<int> adjustModes;
  int faces, edges, vertices;
  double volume;
  std::optional<Round> round = {};
  bool canonical = false;
};
// Found by GoogleTest through the argument's type; without it a failing case would be printed as
// bytes.
void PrintTo(const Case& each, std::ostream* out) {
  *out << each.name;
}

class CleanSolid : public RenovationTest, public testing::WithParamInterface<Case> {};

TEST_P(CleanSolid, HasTheFacesThatWereMeant) {
  const Case& expected = GetParam();
  for (const int mode : expected.adjustModes) {
    SCOPED_TRACE("adjust mode " + std::to_string(mode));
    // The body is made anew for each mode, so that no run sees what another one left.
    const Renovation op = Create(expected.make(scene), ZavRmbMode_Renovation, mode);
    // Lets an axis that nearly follows a main direction take it: LeaningEnd then comes out upright
    // in modes 1 and 2, too, where it would otherwise keep its lean.
    if (expected.canonical) op->AllowUsageOfCanonicalDirections();
    ASSERT_EQ(op->Run(), 0);
    const ZavBody* result = op->GetResult();
    EXPECT_TRUE(IsSolid(result, expected.volume, expected.faces, 0.02));
    // Cells of dimension 1 are edges and of dimension 0 vertices. They show leftover cuts that
    // volume and number of faces would miss.
    EXPECT_EQ(result->GetNbCells(1), expected.edges);
    EXPECT_EQ(result->GetNbCells(0), expected.vertices);
    if (expected.round) ExpectRound(result, *expected.round);
  }
}

// Modes 2 to 4 are those in which rounds are fitted to touch their neighbours.
const std::vector<int> all = {0, 1, 2, 3, 4}, touching = {2, 3, 4};
const ZavMathVector alongX(1, 0, 0), upright(0, 0, 1);
// The middle of the fillet's arc: 5 - 5 / sqrt(2) = 1.4645 from the front and from the top.
const ZavMathPoint onFillet(50, 1.4645, 38.5355);
const Round fillet = {onFillet, {0, 5, 35}, alongX, 5}, end = {{130, 30, 20}, {100, 30, 0}, upright, 30};
// Means of the three radii, by area.
constexpr double RimRadius = 3.004758, CornerRadius = 5.004003, TopRadius = 5.002672;

INSTANTIATE_TEST_SUITE_P(
    Renovation, CleanSolid,
    testing::Values(Case{"Block", Clean, {0}, 6, 12, 8, 240000}, Case{"SplitTop", SplitTop, all, 6, 12, 8, 240000},
                    Case{"HigherPiece", [](Scene& scene) { return SplitTop(scene, 0.09); }, {0}, 6, 12, 8, 240000},
                    Case{"TwoLegs", TwoLegs, {0}, 10, 24, 16, 216048},
                    Case{"Hole", WithHole, {0}, 8, 18, 12, 227433.629},
                    Case{"HoleInQuarters",
                         HoleInQuarters,
                         {0, 2},
                         8,
                         18,
                         12,
                         227433.604,
                         Round{{60, 20, 20}, {60, 30, 0}, upright, 10.00001}},
                    Case{"HoleCutAslant", HoleCutAslant, {0, 2}, 8, 18, 12, 227433.629},
                    Case{"BevelledPinCutAslant", BevelledPinCutAslant, {0}, 6, 10, 6, 30878.714},
                    Case{"SlantedFootCutAslant", SlantedFootCutAslant, {0}, 12, 25, 16, 202133.596},
                    Case{"RoundedPinInPieces", RoundedPinInPieces, {0}, 6, 10, 6, 31181.35},
                    Case{"RoundEndOfPin", RoundEndOfPin, {0}, 5, 8, 5, 3403.392},
                    Case{"ConicalHole", WithCone, {0}, 8, 18, 12, 233674.926},
                    Case{"ConeOutOfASide", ConeOutOfASide, {0}, 10, 23, 15, 241146.693},
                    Case{"CutThroughOpening", CutThroughOpening, {0}, 10, 24, 16, 224000},
                    Case{"EndOfShaft", EndOfShaft, {0}, 4, 6, 4, 62831.853},
                    Case{"ConeWithTip", ConeWithTip, {0}, 3, 4, 3, 12566.371},
                    Case{"RimTooLong", RimTooLong, {0, 2}, 18, 40, 24, 237541.987},
                    Case{"FilletInStrips", FilletInStrips, all, 7, 15, 10, 239463.495, fillet},
                    Case{"QuartersApart", QuartersApart, all, 6, 12, 8, 296548.668, end},
                    Case{"FreeFormStrips", FreeFormStrips, {0, 2}, 7, 15, 10, 239463.495, fillet},
                    Case{"FreeFormQuarters", FreeFormQuarters, {0, 2}, 6, 12, 8, 296548.668, end},
                    Case{"TurnedFillet", TurnedFillet, touching, 7, 15, 10, 239463.495, fillet},
                    Case{"TurnedInnerFillet", TurnedInnerFillet, touching, 9, 21, 14, 120536.505,
                         Round{{50, 21.4645, 11.4645}, {0, 25, 15}, alongX, 5}},
                    Case{"LeaningEnd", LeaningEnd, {3, 4}, 6, 12, 8, 296548.668, end},
                    Case{"LeaningEndNearAMainAxis", LeaningEnd, {1, 2}, 6, 12, 8, 296548.668, end, true},
                    Case{"RimAroundRound", RimAroundRound, touching, 10, 22, 14, 239149.307,
                         Round{{40, 59.1213, 39.1213}, {0, 60 - RimRadius, 40 - RimRadius}, alongX, RimRadius}},
                    Case{
                        "UpperCorner", UpperCorner, touching, 10, 21, 13, 238946.248,
                        Round{{50, 58.5355, 38.5355}, {0, 60 - CornerRadius, 40 - CornerRadius}, alongX, CornerRadius}},
                    Case{"TurnedFilletOverCavity", TurnedFilletOverCavity, touching, 13, 27, 18, 233425.005, fillet},
                    Case{"TwoRoundedCorners", TwoRoundedCorners, touching, 13, 27, 16, 238430.684,
                         Round{{50, 58.5355, 38.5355}, {0, 60 - TopRadius, 40 - TopRadius}, alongX, TopRadius}},
                    Case{"LowerCorner", LowerCorner, touching, 10, 21, 13, 238946.248,
                         Round{{50, 58.5355, 1.4645}, {0, 60 - CornerRadius, CornerRadius}, alongX, CornerRadius}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(RenovationTest, TrianglesBecomeFlatFacesHoweverTheyLie) {
  // The allowed error follows from the frame's surface of 27200 mm²: with corners 0.001 mm off the
  // volume can change by about 27, so 30 is granted, and 3 for a tenth of that. The case of size
  // 5000 has few digits left for such large coordinates and is granted far more.
  const struct {
    double noise;  // mm
    int digits;
    double uncertain;  // mm3
    double size = 1;
    int every = 1, cuts = 0;
  } cases[] = {{0, 0, 0.1},
               {0.0001, 0, 3},
               {0.001, 0, 30},
               {0, 7, 1},
               {0, 6, 10},
               {0, 7, 3e10, 5000},
               {0.001, 0, 30, 1, 8},
               {0.00001, 0, 1, 1, 1, 2},
               {0.00001, 0, 1, 1, 2, 1}};
  for (const auto& [noise, digits, uncertain, size, every, cuts] : cases) {
    SCOPED_TRACE(std::to_string(noise) + " mm off, digits: " + std::to_string(digits));
    const ZavBody* frame = scene.Cut(scene.Block(100 * size, 60 * size, 40 * size),
                                     scene.Block({40 * size, 20 * size, -1}, {60 * size, 40 * size, 41 * size}));
    ZavBody* triangles = ConvertedSolid(frame).DivideIntoTriangles(noise, digits, every, cuts).Put(scene);
    // Makes sure the input really is in triangles: 2 for each of the 8 rectangles and 8 for both
    // of the faces with the opening, 32 together.
    ASSERT_GE(FaceCount(triangles), 32);
    const Renovation op = Create(triangles, ZavRmbMode_Renovation, 0);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetWarning(), nullptr);
    // The frame again: 10 faces with 24 edges and 16 vertices, so no edge between triangles of one
    // plane is left.
    EXPECT_TRUE(IsSolid(op->GetResult(), 224000 * size * size * size, 10, uncertain));
    EXPECT_EQ(op->GetResult()->GetNbCells(1), 24);
    EXPECT_EQ(op->GetResult()->GetNbCells(0), 16);
  }
}

// A triangle with one of them lies on no plane of others.
TEST_F(RenovationTest, FewRoughCornersLeaveNoPieces) {
  BRepBuilderAPI_MakePolygon outline(gp_Pnt(20, 0, 0), gp_Pnt(-10, 17, 0), gp_Pnt(-10, -17, 0), true);
  const TopoDS_Face foot = BRepBuilderAPI_MakeFace(outline.Wire());
  const ZavBody* wedge = ZavBodyOf(scene.factory, BRepPrimAPI_MakePrism(foot, gp_Vec(0, 0, 36)).Shape());
  // Two cuts make 16 triangles of one. With two to a side and one to an end that is 8 * 16 = 128
  // triangles and 66 corners, of which the 16th, 32nd, 48th and 64th lie off.
  ZavBody* triangles = ConvertedSolid(wedge).DivideIntoTriangles(0.001, 0, 16, 2).Put(scene);
  const Renovation op = Create(triangles, ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetWarning(), nullptr);
  EXPECT_EQ(FaceCount(op->GetResult()), 5);
}

// Its facets lean by less than a corner may lie off, and to both sides: two triangles each, between exact planes.
TEST_F(RenovationTest, FacetsOfARingStayApart) {
  constexpr int Around = 80, Across = 24;
  constexpr double Wide = 0.8, Narrow = 0.2;
  // A point on the upper half of a torus: v goes from 0 at the outside over the top to pi at the
  // inside. The remainder makes the last column end in exactly the points where the first begins.
  const auto at = [&](int i, int j) {
    const double u = 2 * M_PI * (i % Around) / Around, v = M_PI * j / Across;
    const double reach = Wide + Narrow * std::cos(v);
    return gp_Pnt(reach * std::cos(u), reach * std::sin(u), Narrow * std::sin(v));
  };
  BRepBuilderAPI_Sewing skin;
  const auto add = [&](const gp_Pnt& a, const gp_Pnt& b, const gp_Pnt& c) {
    skin.Add(BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(a, b, c, true).Wire(), true).Face());
  };
  for (int i = 0; i < Around; ++i) {
    // The two triangles of a facet share the diagonal from (i, j) to (i + 1, j + 1). Their four
    // corners lie in one plane, as both rims of a facet are parallel chords.
    for (int j = 0; j < Across; ++j)
      add(at(i, j), at(i + 1, j), at(i + 1, j + 1)), add(at(i, j), at(i + 1, j + 1), at(i, j + 1));
    add(at(i, 0), at(i, Across), at(i + 1, 0)), add(at(i, Across), at(i + 1, Across), at(i + 1, 0));  // the ground
  }
  skin.Perform();
  const Renovation op = Create(ZavSolidBodyOf(scene.factory, skin.SewedShape()), ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetWarning(), nullptr);
  // One face for each facet and one for the whole ground: 80 * 24 + 1 = 1921. Fewer would mean
  // that facets with different planes were joined.
  EXPECT_EQ(FaceCount(op->GetResult()), Around * Across + 1);
}

// Some facets of a rounded foot are almost flat together. Nobody has to be told of them.
TEST_F(RenovationTest, FacetsOfARoundedFootAreNoPieces) {
  for (const auto& [radius, foot] : {std::pair(10, 0.5), {15, 2.}}) {
    // The cylinder starts at z = 5 inside the block, so that they join soundly, and leaves it at z
    // = 10, where the foot is rounded.
    const ZavBody* boss = scene.Joined(scene.Block(60, 60, 10), scene.Cylinder(30, 30, radius, 20, 5));
    ZavBody* triangles =
        ConvertedSolid(scene.Filleted(boss, {{30, 30. + radius, 10}}, foot)).DivideIntoTriangles().Put(scene);
    const Renovation op = Create(triangles, ZavRmbMode_Renovation, 0);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(op->GetWarning(), nullptr);
    // Facets of the round foot may stay as they are, so no number is fixed; the flat sides alone
    // make it smaller.
    EXPECT_LT(FaceCount(op->GetResult()), FaceCount(triangles));
  }
}

// The facets of the rim lean farther than its corners lie off, all to one side.
TEST_F(RenovationTest, FlatSidesBesideAFinelyMeshedRimAreFoundToo) {
  const ZavBody* pin = scene.Joined(scene.Block(60, 60, 10), scene.Cylinder(30, 30, 20, 20, 5));
  const ZavBody* rounded = scene.Filleted(pin, {{30, 50, 25}}, 1);
  // Set by the run without noise and then demanded of the run with corners 0.0001 mm off.
  int faces = 0;
  for (const double noise : {0., 0.0001}) {
    const Renovation op =
        Create(ConvertedSolid(rounded).DivideIntoTriangles(noise).Put(scene), ZavRmbMode_Renovation, 0);
    ASSERT_EQ(op->Run(), 0);
    if (faces == 0) faces = FaceCount(op->GetResult());
    EXPECT_EQ(FaceCount(op->GetResult()), faces);
  }
}

TEST_F(RenovationTest, TellsHowManyFacesStayInPieces) {
  // No sound face can be made of a ring that touches itself on its axis.
  BRepAlgoAPI_Splitter cut;
  TopTools_ListOfShape skin, blade;
  // With both radii 5 the tube reaches the axis. An angle of 4 radians leaves the ring open, with
  // a disc at either end.
  skin.Append(BRepPrimAPI_MakeTorus(5, 5, 4).Shell());
  // The plane z = 1 cuts both discs in two, and the tube in three, because its own seam at the
  // outside counts as a border as well.
  blade.Append(BRepBuilderAPI_MakeFace(gp_Pln(gp_Pnt(0, 0, 1), gp::DZ()), -20, 20, -20, 20).Face());
  cut.SetArguments(skin);
  cut.SetTools(blade);
  cut.Build();
  ZavBody* ring = ZavSolidBodyOf(scene.factory, cut.Shape());
  const Renovation op = Create(ring, ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  // The discs become whole again and the three pieces of the tube stay: 2 + 3 = 5. The warning has
  // to name those 3.
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(ring), 5));
  const auto warning = op->GetWarning();
  ASSERT_TRUE(warning);
  EXPECT_EQ(warning->GetKey(), "TopOpInWarningFacesInPieces");
  EXPECT_EQ(warning->GetParameters(), std::vector<std::string>{"3"});
}

// --- What stays -------------------------------------------------------------------------------------------------

TEST_F(RenovationTest, FacesInOnePieceStayUnlessTheyAreAdjusted) {
  const auto allFaces = [](const ZavBody* body) {
    ZavListPtrZavFace faces;
    body->GetAllFaces(faces);
    return faces;
  };
  // Pairs a body with the modes that must not touch it. Its rounds are a little off but in one
  // piece, so joining has nothing to do, and these modes do not correct them.
  const struct {
    ZavBody* (*make)(Scene&);
    std::vector<int> adjustModes;
  } cases[] = {{TurnedFillet, {0, 1}},
               {UpperCorner, {0, 1}},
               {LowerCorner, {0, 1}},
               {RimAroundRound, {0}},
               {FilletBesideRound, {2, 4}}};
  for (const auto& each : cases)
    for (const int mode : each.adjustModes) {
      ZavBody* body = each.make(scene);
      const Renovation op = Create(body, ZavRmbMode_Renovation, mode);
      ASSERT_EQ(op->Run(), 0);
      // Compares the face objects themselves, so a new face of the same shape would fail, too.
      EXPECT_TRUE(allFaces(op->GetResult()).IsSameSet(allFaces(body)));
    }
}

TEST_F(RenovationTest, AxesLeanUntilTheyAreToStandOnPlanes) {
  for (const int mode : {0, 1, 2}) {
    const Renovation op = Create(LeaningEnd(scene), ZavRmbMode_Renovation, mode);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_EQ(FaceCount(op->GetResult()), 6);
    ZavMathAxis axis;
    ASSERT_TRUE(FaceAt(op->GetResult(), end.at)->GetSurface()->GetAxisSystem(axis));
    // The pieces were turned by 0.03 degrees, and the joined cylinder keeps that angle in these
    // modes.
    EXPECT_NEAR(axis.GetThirdDirection().GetAngleTo(upright) * ZavRadianToDegree, 0.03, 1e-4);
  }
}

TEST_F(RenovationTest, FacesThatAdjustAloneMayMissTheirNeighbours) {
  const Renovation op = Create(RimAroundRound(scene), ZavRmbMode_Renovation, 1);
  ASSERT_EQ(op->Run(), 0);
  const ZavBody* result = op->GetResult();
  EXPECT_TRUE(IsValid(result));
  double major = 0, minor = 0;
  // In mode 1 the torus takes the mean radius while the long fillet beside it keeps its 3.008, so
  // the two no longer touch exactly. The point is the middle of the corner: 92 + (8 - 0.8787) /
  // sqrt(2) = 97.035.
  ASSERT_TRUE(FaceAt(result, {97.035, 57.035, 39.121})->GetSurface()->GetTorus(major, minor));
  EXPECT_NEAR(minor, RimRadius, 1e-5);
  ExpectRound(result, {{40, 59.1213, 39.1213}, {0, 57, 37}, alongX, 3.008});
}

TEST_F(RenovationTest, FacesMissTheirNeighboursNoFartherThanAllowed) {
  for (const double allowed : {0.01, 0.1}) {
    // With a radius of 3.05 instead of 3 the gap is too wide for a tolerance of 0.01, but not for
    // 0.1. The comparison with 0.05 just tells the two runs apart.
    const Renovation op = Create(RimAroundRound(scene, 3.05), ZavRmbMode_Renovation, 1);
    op->SetGapCreationTolerance(allowed);
    EXPECT_EQ(KeyOf([&] { op->Run(); }), allowed > 0.05 ? "" : "TopOpIntBadTopology");
    EXPECT_EQ(op->GetResult() != nullptr, allowed > 0.05);
  }
}

TEST_F(RenovationTest, FacesToIgnoreStay) {
  ZavBody* body = UpperCorner(scene);
  ZavFace* thicker = FaceAt(body, {50, 58.5355, 38.5355});
  const Renovation op = Create(body, ZavRmbMode_Renovation, 2);
  op->SetFacesToIgnore({thicker});
  ASSERT_EQ(op->Run(), 0);
  // The very same face is in the result, though mode 2 replaces it in the UpperCorner case.
  EXPECT_TRUE(op->GetResult()->Contains(thicker));
}

// A piece is one with the others of its flat face before anything is adjusted.
TEST_F(RenovationTest, FacesToIgnoreMayBePieces) {
  ZavBody* body = ConvertedSolid(scene.Filleted(Clean(scene), {{100, 60, 20}}, 5))
                      .Split({50, 30, 40}, {30, 0, 0}, {1, 0, 0})
                      .Put(scene);
  const Renovation op = Create(body, ZavRmbMode_Renovation, 2);
  op->SetFacesToIgnore({FaceAt(body, {20, 30, 40})});
  ASSERT_EQ(op->Run(), 0);
  // One face less: the ignored piece was still joined with the rest of the top.
  EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(body) - 1);
}

TEST_F(RenovationTest, CleansOpenSkins) {
  ZavBody* skin = ConvertedSolid(Clean(scene))
                      .Split({50, 30, 40}, {30, 0, 0}, {1, 0, 0})
                      .Shift({10, 30, 40}, {0, 0, 0.02})
                      .Open({50, 30, 0})
                      .Put(scene);
  const Renovation op = Create(skin, ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsValid(op->GetResult()));
  EXPECT_EQ(FaceCount(op->GetResult()), 5);
  EXPECT_NEAR(op->GetResult()->GetArea(), 18800, 0.01);

  // One whose first corner goes.
  const ZavMathPoint onRound(50, 1.4645, 38.5355), on(33.3, 0, 0);
  ConvertedSolid round(scene.Filleted(Clean(scene), {{50, 0, 40}}, 5));
  // Cuts the five faces that run along x at x = 33.3, then opens the end at x = 0. Of 7 faces 6
  // are left once the cuts are healed.
  for (const ZavMathPoint& at : {ZavMathPoint(50, 30, 40), {50, 0, 20}, {50, 60, 20}, {50, 30, 0}, onRound})
    round.Split(at, on, {1, 0, 0});
  const Renovation whole = Create(round.Open({0, 30, 20}).Put(scene), ZavRmbMode_Renovation, 0);
  ASSERT_EQ(whole->Run(), 0);
  EXPECT_EQ(FaceCount(whole->GetResult()), 6);
  EXPECT_FALSE(whole->GetWarning());
}

// Its faces lie up to 0.01 mm off. Between their planes again, they still meet in three points around the ball.
TEST_F(RenovationTest, RoundsMeetInCornersWithoutSpecksBetween) {
  const ZavBody* clean = scene.Filleted(Clean(scene), {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5);
  // How far the middle of a fillet lies from its two sides, 1.46, and the middle of the ball from
  // its three, 2.11.
  const double in = 5 - 5 / std::sqrt(2), ball = 5 - 5 / std::sqrt(3);
  ConvertedSolid loose(clean);
  // Moves the three rounds, the ball between them, the top and the front in unrelated directions,
  // so that no two neighbours fit exactly.
  loose.Shift({50, in, 40 - in}, {0.004, 0.007, -0.006})
      .Shift({in, 30, 40 - in}, {-0.008, 0.003, 0.005})
      .Shift({in, in, 20}, {0.006, -0.007, 0.004})
      .Shift({ball, ball, 40 - ball}, {-0.005, -0.005, -0.007})
      .Shift({50, 30, 40}, {0, 0, 0.008})
      .Shift({50, 0, 20}, {0, -0.006, 0});
  const Renovation op = Create(loose.Put(scene), ZavRmbMode_Renovation, 2);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(clean));
  // A tiny extra edge in the corner would show here, even if the number of faces were right.
  EXPECT_EQ(op->GetResult()->GetNbCells(1), clean->GetNbCells(1));
  EXPECT_TRUE(IsValid(op->GetResult()));
}

// The rounds below the top, and of the upright edge where they turn, are in pieces up to 0.001 mm apart.
TEST_F(RenovationTest, PiecesOfRoundsMeetInCornersWithoutSpecksBetween) {
  const ZavBody* upright = scene.Filleted(Clean(scene), {{100, 60, 20}, {0, 60, 20}}, 8);
  const ZavBody* clean = scene.Filleted(upright, {{50, 60, 40}}, 3);
  const double in = 3 - 3 / std::sqrt(2), z = 40 - in;
  // A point around the upright axis at (92, 52): radius 8 is on the upright round, 8 - in on the
  // round below the top, which turns there.
  const auto atCorner = [](double radius, double degrees, double height) {
    const double angle = degrees * ZavDegreeToRadian;
    return ZavMathPoint(92 + radius * std::cos(angle), 52 + radius * std::sin(angle), height);
  };
  ConvertedSolid loose(clean);
  // Cuts the long rim, the upright round with a leaning plane, and the turning rim at 45 degrees.
  // Pieces then move by different amounts, so none of the cuts closes exactly.
  loose.Split({50, 60 - in, z}, {40, 0, 0}, {1, 0.1, 0})
      .Split(atCorner(8, 45, 20), {0, 0, 20}, {0.1, 0, 1})
      .Split(atCorner(8 - in, 45, z), {92, 52, 0}, {1, -1, 0})
      .Shift({70, 60 - in, z}, {0.0005, -0.0002, 0.0007})
      .Shift({30, 60 - in, z}, {0.0005, -0.0007, 0.0006})
      .Shift(atCorner(8, 45, 30), {-0.0003, 0.0008, 0})
      .Shift(atCorner(8 - in, 25, z), {-0.0003, -0.0004, -0.0006})
      .Shift({50, 60, 20}, {-0.0009, 0.0008, -0.0009});
  const Renovation op = Create(loose.Put(scene), ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult()->GetNbCells(1), clean->GetNbCells(1));
  EXPECT_TRUE(IsValid(op->GetResult()));
}

// Rounds that lay beside the edges of their sides touch these in the corner, where all would nearly do so beside it,
// too.
TEST_F(RenovationTest, CornersLieWhereTheirRoundsTouch) {
  const double in = 5 - 5 / std::sqrt(2);
  ConvertedSolid loose(scene.Filleted(Clean(scene), {{50, 0, 40}, {0, 30, 40}, {0, 0, 20}}, 5));
  // The first round moves away from both its sides, the second one beyond its sides, while the
  // upright one stays.
  loose.Shift({50, in, 40 - in}, {0, 0.006, -0.006}).Shift({in, 30, 40 - in}, {-0.006, 0, 0.005});
  const Renovation op = Create(loose.Put(scene), ZavRmbMode_Renovation, 2);
  ASSERT_EQ(op->Run(), 0);
  // The ball of radius 5 around (5, 5, 35) touches the three sides in these points, so the corners
  // belong there and not merely nearby.
  for (const ZavMathPoint& corner : {ZavMathPoint(5, 5, 40), {5, 0, 35}, {0, 5, 35}})
    EXPECT_LT(VertexNear(op->GetResult(), corner)->GetPoint().DistanceTo(corner), 1e-5);
}

// Around a leaning upright, a round looks like a torus, but is none that would touch the top.
TEST_F(RenovationTest, RoundsAroundLeaningUprightsStay) {
  const ZavBody* block = NarrowingBlock(scene);
  for (const double radius : {1., 1.5}) {
    const ZavBody* clean = scene.Filleted(scene.Filleted(block, {{99, 59, 20}}, 3), {{98, 30, 40}}, radius);
    ConvertedSolid pieces(clean);
    // Cuts the round where it turns around the leaning upright, so that there is something to
    // join; the result has to match the clean body again.
    pieces.Split({97.6, 57.6, 39.6}, {97.6, 57.6, 0}, {1, -1, 0});
    const Renovation op = Create(pieces.Put(scene), ZavRmbMode_Renovation, 2);
    ASSERT_EQ(op->Run(), 0);
    EXPECT_TRUE(IsSolid(op->GetResult(), Volume(clean), FaceCount(clean)));
  }
}

// The rest of an edge, cut off with pieces of its faces, is short; the edge is not.
TEST_F(RenovationTest, EdgesStayThatHadShortRests) {
  const ZavBody* flange = scene.Joined(scene.Cone(0, 0, 16, 22, 0.5, 9.7), scene.Cylinder(0, 0, 22, 5, 10.2));
  const ZavBody* clean =
      scene.Filleted(scene.Joined(scene.Cylinder(0, 0, 16, 9.7), flange), {{0, 16, 9.7}, {0, -16, 9.7}}, 0.5);
  ConvertedSolid pieces(clean);
  // The halves of these faces meet at y = 0. A plane at y = 0.3 leaves strips 0.3 mm wide beside
  // that seam, and with them very short ends of the edges.
  for (const ZavMathPoint& at : {ZavMathPoint(0, 16.13, 9.57), {0, 19, 9.95}}) pieces.Split(at, {0, 0.3, 0}, {0, 1, 0});
  const Renovation op = Create(pieces.Put(scene), ZavRmbMode_Renovation, 2);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), Volume(clean), FaceCount(clean)));
}

TEST_F(RenovationTest, RefusesWhatWouldNotBeSound) {
  const ZavBody* block = NarrowingBlock(scene);
  ConvertedSolid pieces(scene.Filleted(scene.Filleted(block, {{99, 59, 20}}, 3), {{100, 30, 0}}, 2));
  pieces.Split({99.6, 59.6, 0.4}, {99.6, 59.6, 0}, {1, -1, 0});
  const Renovation op = Create(pieces.Put(scene), ZavRmbMode_Renovation, 2);
  // Both outcomes are accepted: a refusal, whose key does not matter, or a result. What must not
  // happen is a result that is not valid.
  KeyOf([&] { op->Run(); });
  EXPECT_TRUE(!op->GetResult() || IsValid(op->GetResult()));
}

TEST_F(RenovationTest, FacesThatAWallStandsBetweenAreNoPieces) {
  // The cylinder stands on the top at z = 40 without being merged with the block. The disc between
  // them stays as a wall, so faces on either side of it must not be joined.
  ZavBody* pinned = scene.Glued({Clean(scene), scene.Cylinder(25, 30, 10, 20, 40)});
  const Renovation op = Create(pinned, ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult()->GetNbCells(2), pinned->GetNbCells(2));
  EXPECT_FALSE(op->GetWarning());
}

TEST_F(RenovationTest, TheJournalNamesWhatBecameOfEachFace) {
  // The larger piece of the top is at z = 40, the smaller one 0.02 higher, which the two points
  // below follow.
  ZavBody* body = SplitTop(scene);
  ZavFace *larger = FaceAt(body, {70, 30, 40}), *smaller = FaceAt(body, {10, 30, 40.02});
  const Renovation op = Create(body, ZavRmbMode_Renovation, 0);
  ASSERT_EQ(op->Run(), 0);
  int nbKept = 0, nbAbsorbed = 0;
  // Starting with a null pointer gives the first entry, and the loop ends when no next one comes.
  for (const ZavHoxJournalItem* item = scene.journal.Next(nullptr); item; item = scene.journal.Next(item)) {
    nbKept += item->GetType() == ZavJournal_Modification;
    if (item->GetType() != ZavJournal_Absorption) continue;
    ++nbAbsorbed;
    EXPECT_EQ(item->GetFirstObjs(), ZavListPtrZavGeometry{smaller});
    // An absorbed face has no successor: it is named as gone, while the larger piece leads to the
    // new top.
    EXPECT_TRUE(item->GetLastObjs().IsEmpty());
  }
  // Of the 7 faces of the body 6 live on and 1 is absorbed.
  EXPECT_EQ(nbKept, 6);
  EXPECT_EQ(nbAbsorbed, 1);
  ZavListPtrZavGeometry images;
  scene.journal.FindLasts(larger, images);
  EXPECT_EQ(images, ZavListPtrZavGeometry{FaceAt(op->GetResult(), {50, 30, 40})});
}

// --- Refusals ---------------------------------------------------------------------------------------------------

TEST_F(RenovationTest, RefusesWhatItCannotCleanAndGivesNoResult) {
  const auto split = [](Scene& scene) { return SplitTop(scene); };
  // 0.15 is refused, while the HigherPiece case above with 0.09 is still joined.
  const auto stepped = [](Scene& scene) { return SplitTop(scene, 0.15); };  // too high to be one face
  const auto nothing = [](ZavTopRenovateMeshBRep&) {};
  const struct {
    const char* what;
    ZavBody* (*make)(Scene&);
    // Plain numbers, because some are meant to be wrong, such as adjust mode 5. Mode 4 gets as far
    // as judging the body and the settings; 3 and 5 are turned down as not implemented.
    int mode, adjustMode;
    void (*prepare)(ZavTopRenovateMeshBRep&);
    const char* key;
  } cases[] = {
      {"a step", stepped, 4, 0, nothing, "TopOpIntBadTopology"},
      {"another mode", split, 3, 0, nothing, "TopOpIntNotImplemented"},
      {"defeaturing", split, 5, 0, nothing, "TopOpIntNotImplemented"},
      {"an unknown adjustment", FilletInStrips, 4, 5, nothing, "TopOpIntInvalidInput"},
      {"a gap below the resolution", split, 4, 0, [](auto& op) { op.SetGapCreationTolerance(0.0099); },
       "TopOpIntInvalidInput"},
      {"too small an angle", split, 4, 0, [](auto& op) { op.SetAdjustAngTolerance(0.09); }, "TopOpIntInvalidInput"},
  };
  for (const auto& each : cases) {
    const Renovation op = Create(each.make(scene), each.mode, each.adjustMode);
    // Outside KeyOf, like Create: the setters have to accept these values, and the refusal comes
    // from the run.
    each.prepare(*op);
    EXPECT_EQ(KeyOf([&] { op->Run(); }), each.key) << each.what;
    EXPECT_EQ(op->GetResult(), nullptr) << each.what;
  }
}

TEST_F(RenovationTest, RunsOnceAndOnlyWhereItIsEnabled) {
  const Renovation op = Create(Clean(scene), ZavRmbMode_Renovation, 0);
  {
    // The value is compared exactly, so "yes" with a small letter does not enable it. At the end
    // of the block the fixture's "Yes" is back.
    const ZavScopedSwitch disabled = ZavScopedSwitch::Environment("ZavRMB_Enabled", "yes");
    EXPECT_EQ(KeyOf([&] { op->Run(); }), "TopOpIntNotImplemented");
  }
  // The refused attempt does not count as the one run. A second one after this throws, and the
  // first result is no longer given out.
  EXPECT_EQ(op->Run(), 0);
  EXPECT_EQ(KeyOf([&] { op->Run(); }), "TopOpIntBadTopology");
  EXPECT_EQ(op->GetResult(), nullptr);
}

TEST_F(RenovationTest, SettingsThatAreRefusedChangeNothing) {
  const Renovation op = Create(Clean(scene), ZavRmbMode_Renovation, 0);
  const auto refuses = [](const std::function<void()>& set) { return KeyOf(set) == "TopOpIntInvalidInput"; };
  EXPECT_TRUE(refuses([&] { op->SetGapCreationTolerance(-0.5); }));
  EXPECT_TRUE(refuses([&] { op->SetMode(static_cast<ZavRmbMode>(7)); }));
  EXPECT_TRUE(refuses([&] { op->SetFacesToIgnore({}); }));
  // The first call is accepted; a second one with another mode is refused.
  op->SetAdjustMode(ZavRmbAdjustMode_AtOnce);
  EXPECT_TRUE(refuses([&] { op->SetAdjustMode(ZavRmbAdjustMode_ByLevel); }));
  ZavHoxOutput dump;
  op->Dump(dump);
  // Shows that the refused mode 7 and the refused tolerance of -0.5 left no trace: the mode from
  // Create and the -1 of an unset tolerance are still there.
  EXPECT_NE(dump.GetText().find("- Mode  :  Renovation\n- _GapCreationTol : -1\n"), std::string::npos);
}

// --- Reports ----------------------------------------------------------------------------------------------------

TEST_F(RenovationTest, ReportsWhatIsWrongAndGivesNoResult) {
  const ZavScopedSwitch traced = ZavScopedSwitch::Environment("ZavRMB_DbgDiag", "1");
  const auto stepped = [](Scene& scene) { return SplitTop(scene, 0.15); };
  // The percentages are shares of the surface by direction: for the block 12000, 8000 and 4800 of
  // 24800. In FilletInStrips the fillet counts with the direction of its axis, x: 4789.27 + 785.40
  // of 24574.67 make 22.6846.
  const struct {
    ZavBody* (*make)(Scene&);
    std::vector<std::string> findings;  // in this order
  } cases[] = {
      {Clean,
       {"Axe_1[ 0 ,0 ,1 ]", "Aire = 12000     soit 48.387", "Axe_2[ 0 ,1 ,0 ]", "Aire = 8000     soit 32.258",
        "Axe_3[ 1 ,0 ,0 ]", "Aire = 4800     soit 19.354"}},
      {FilletInStrips,
       {"Rayon min = 4.999", "Rayon max = 5.001", "soit 46.7962", "soit 30.5192", "soit 22.6846",
        "Ppg Flt_1 avec 2 faces"}},
      {stepped, {"GlobalGap = 0.15", "GlobalGap = 0.15", "GlobalGap = 0.15", "GlobalGap = 0.15"}},
      {WithHole, {"cylindre de rayon = 10"}},
  };
  for (const auto& each : cases) {
    ZavHoxOutputCapture report;
    const Renovation op = Create(each.make(scene), ZavRmbMode_Diagnosis, 0);
    EXPECT_EQ(op->Run(), 0);
    // A diagnosis succeeds without a result, as it just writes its report.
    EXPECT_EQ(op->GetResult(), nullptr);
    const std::string text = report.GetText();
    std::size_t at = 0;
    for (const std::string& finding : each.findings) {
      const std::size_t found = text.find(finding, at);
      ASSERT_NE(found, std::string::npos) << finding << " is missing in\n" << text;
      // The search goes on behind the last hit. So the findings must come in the given order, and
      // a text listed four times must appear four times.
      at = found + finding.size();
    }
  }
}

TEST_F(RenovationTest, ShowsItsFindingsAsBodiesWhileTheOperatorLives) {
  const ZavScopedSwitch shown = ZavScopedSwitch::Environment("ZavRMB_DbgCBdy", "1");
  ZavBody* body = FilletInStrips(scene);
  const auto findShown = [&]() -> const ZavBody* {
    ZavListPtrZavBody bodies;
    scene.factory.GetBodies(bodies);
    for (const ZavBody* each : bodies)
      if (each->GetName() == "DbgBodyFltFacs") return each;
    return nullptr;
  };
  {
    const Renovation op = Create(body, ZavRmbMode_Diagnosis, 0);
    op->Run();
    ASSERT_TRUE(findShown());
    EXPECT_EQ(FaceCount(findShown()), 2);
  }
  // The operator was destroyed at the end of the block and took the shown body with it. The input
  // keeps its 8 faces, 7 of the filleted block and one more from the cut.
  EXPECT_FALSE(findShown());
  EXPECT_EQ(FaceCount(body), 8);
}

// --- Records ----------------------------------------------------------------------------------------------------

TEST_F(RenovationTest, TakesBodiesThatKnowTheirFeatures) {
  const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, FilletInStrips(scene)));
  ASSERT_EQ(recogniser->Run(), 0);
  // Works on the recogniser's result, which the operator has to clean just like a plain body: the
  // two strips become one fillet again.
  const Renovation op = Create(recogniser->GetResult(), ZavRmbMode_Renovation, 2);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_TRUE(IsSolid(op->GetResult(), 239463.495, 7));
}

TEST_F(RenovationTest, ReportsOnlyOnShellsOfItsBody) {
  const std::unique_ptr<ZavBRepToDRepOperator> recogniser(
      ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, FilletInStrips(scene)));
  ASSERT_EQ(recogniser->Run(), 0);
  ZavBody* other = Clean(scene);
  for (ZavBody* body : {recogniser->GetResult(), FilletInStrips(scene)}) {
    // Not made with Create, which would set a shell of the body itself. A foreign shell has to be
    // refused both for a body with features and for one without.
    const Renovation op(ZavCreateTopRenovateMeshBRep(&scene.factory, &scene.topData, body));
    op->SetShell(other->GetShell(FaceAt(other, {0, 30, 20})));
    op->SetMode(ZavRmbMode_Diagnosis);
    EXPECT_EQ(KeyOf([&] { op->Run(); }), "TopOpIntInvalidInput");
  }
}

TEST_F(RenovationTest, LeavesNothingBehindButItsResult) {
  ZavBody* body = UpperCorner(scene);
  ZavListPtrZavBody before, after;
  // Taken after the input was built, so that the bodies needed to make it do not count as left
  // behind.
  scene.factory.GetBodies(before);
  const Renovation op = Create(body, ZavRmbMode_Renovation, 2);
  ASSERT_EQ(op->Run(), 0);
  scene.factory.GetBodies(after);
  EXPECT_EQ(after.Difference(before), ZavListPtrZavBody{op->GetResult()});
}

TEST_F(RenovationTest, ARecordGivesTheSame) {
  const Renovation op = Create(LeaningEnd(scene), ZavRmbMode_Renovation, 3);
  op->AllowUsageOfCanonicalDirections();
  ZavMathStream record;
  // Written after the settings, so that the record holds them, and before the run. Mode 3 with
  // main directions allowed has to give the same volume when it is replayed.
  op->WriteInput(record);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_NEAR(VolumeOfReplay(record, ZavLoadRenovateMeshBRep), Volume(op->GetResult()), 1e-6);
}

}  // namespace
