// Bodies of feature trees that a caller implements: right, or an error that names the feature.

#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <cmath>
#include <gp_Circ.hxx>
#include <limits>
#include <numbers>

#include "SolidDifferenceKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavHoxOutput.h"
#include "ZavMathPoint.h"
#include "ZavRebuiltFeatureTree.h"
#include "ZavRefeatureOpe.h"

namespace {

// Answers what the kinds of feature below have in common from plain fields. The comma operator
// sets the output and then returns S_OK. The profile is only pointed to and has to outlive the
// feature.
template <class Interface>
struct Own : Interface {
  HRESULT IsSolid(bool& solid) const override { return solid = true, S_OK; }
  HRESULT IsRemoveVolume(bool& its) const override { return its = removes, S_OK; }
  HRESULT GetProfileBody(ZavBody*& body) const override { return body = profile, S_OK; }
  HRESULT IsUpToSurface(bool& first, bool& second) const override { return first = second = false, S_OK; }
  HRESULT IsProfileSupport(bool& first, bool& second) const override { return first = second = false, S_OK; }
  // There are no limiting features to give, in keeping with IsUpToSurface, which says false for
  // both ends.
  HRESULT GetLimitingFeatures(ZavIPJexFeature_3D*&, ZavIPJexFeature_3D*&) const override { return E_FAIL; }

  ZavBody* profile = nullptr;
  ZavMathVector direction;
  double first = 0, second = 0;
  bool removes = false;
};
struct OwnPad : Own<ZavIPJexDigitizationExtrude> {
  int GetType() const override { return Extrude; }
  ZavIPJexDigitizationExtrude* GetAsDigitizationExtrude() override { return this; }
  HRESULT GetDirection(ZavMathVector& its) const override { return its = direction, S_OK; }
  HRESULT GetHeightLimits(double& one, double& other) const override { return one = first, other = second, S_OK; }
};
struct OwnDraftedPad : Own<ZavIPJexDigitizationDraftedExtrude> {
  int GetType() const override { return DraftedExtrude; }
  ZavIPJexDigitizationDraftedExtrude* GetAsDigitizationDraftedExtrude() override { return this; }
  HRESULT GetDirection(ZavMathVector& its) const override { return its = direction, S_OK; }
  HRESULT GetHeightLimits(double& one, double& other) const override { return one = first, other = second, S_OK; }
  HRESULT GetDraftAngle(double& its) const override { return its = angle, S_OK; }
  // Each side moves by half a unit for every unit of height.
  double angle = std::atan(0.5);
};
struct OwnShaft : Own<ZavIPJexDigitizationRevolve> {
  int GetType() const override { return Revolve; }
  ZavIPJexDigitizationRevolve* GetAsDigitizationRevolve() override { return this; }
  HRESULT GetAngleLimits(double& one, double& other) const override { return one = first, other = second, S_OK; }
  // The axis runs through the origin; only its direction can be chosen.
  HRESULT GetAxis(ZavMathPoint& at, ZavMathVector& its) const override { return at = {}, its = direction, S_OK; }
};
struct OwnFillet : ZavIPJexDigitizationEdgeFillet {
  OwnFillet(double its, const ZavMathPoint& on) : radius(its), place(on) {}
  int GetType() const override { return Plain; }
  ZavIPJexDigitizationEdgeFillet* GetAsDigitizationEdgeFillet() override { return this; }
  HRESULT IsSolid(bool& solid) const override { return solid = true, S_OK; }
  HRESULT GetPlacesNearEdges(std::vector<std::vector<ZavMathPoint>>& places) const override {
    return places = {{{-99, 0, 0}, place}}, S_OK;  // the first one lies on no edge
  }
  double GetRadius() const override { return radius; }
  double radius;
  ZavMathPoint place;
};
struct OwnTree : ZavIPJexFeatureTree {
  explicit OwnTree(std::vector<ZavIPJexFeature*> features) : all(std::move(features)) {}
  HRESULT GetFeatures(std::vector<ZavIPJexFeature*>& features) const override { return features = all, S_OK; }
  // Fails on purpose, as does the next one, so a builder has to manage with GetFeatures alone.
  HRESULT GetProfileSurfaceFeatures(ZavRawCollint&, std::vector<ZavIPJexProfileSurface*>&) const override {
    return E_FAIL;
  }
  HRESULT GetOther3DFeatures(ZavRawCollint&, std::vector<ZavIPJexFeature_3D*>&) const override { return E_FAIL; }
  // Not owned, and an entry may be null.
  std::vector<ZavIPJexFeature*> all;
};

class OwnTrees : public testing::Test {
 protected:
  ZavBody* Sketch(const std::vector<gp_Pnt>& corners, bool isClosed = true) {
    BRepBuilderAPI_MakePolygon border;
    for (const gp_Pnt& corner : corners) border.Add(corner);
    // Left open, the corners form a wire that bounds no area.
    if (isClosed) border.Close();
    return ZavBodyOf(scene.factory, border.Shape());
  }
  template <class Feature>
  Feature Make(ZavBody* profile, const ZavMathVector& direction, double first, double second = 0) {
    Feature feature;
    feature.profile = profile, feature.direction = direction, feature.first = first, feature.second = second;
    return feature;
  }
  ZavBody* Build(const std::vector<ZavIPJexFeature*>& features, std::string* text = nullptr) {
    // Catches what is printed from here on, so it has to exist before the body is built.
    const ZavHoxOutputCapture output;
    const OwnTree tree(features);
    ZavBody* body = nullptr;
    // The function takes a pointer to a tree that is not const, while the getters of OwnTree are
    // const.
    const bool isBuilt = !FAILED(GetZavBodyFromFeatureTree(const_cast<OwnTree*>(&tree), &scene.factory, body));
    if (text) *text = output.GetText();
    // A failure gives null, whatever body was set to.
    return isBuilt ? body : nullptr;
  }

  // Has to stay above square, whose initializer already uses the factory.
  Scene scene;
  // 20 x 20 = 400 in area, between 10 and 30 from the y axis, with its middle at 20.
  ZavBody* square = Sketch({{10, 0, 0}, {30, 0, 0}, {30, 20, 0}, {10, 20, 0}});
};

TEST_F(OwnTrees, AreBuilt) {
  // The direction has length 2, but the heights are not scaled by it: the pad runs from -4 to 9.
  // The cut takes the layer from -1 to 0 out of it and leaves two pieces of 12 in height together.
  OwnPad pad = Make<OwnPad>(square, {0, 0, 2}, 9, 4), cut = Make<OwnPad>(square, {0, 0, -1}, 1);
  OwnShaft ring = Make<OwnShaft>(square, {0, 1, 0}, 360);
  cut.removes = true;
  EXPECT_NEAR(Volume(Build({&pad})), 400 * 13, 1e-6);
  EXPECT_NEAR(Volume(Build({&pad, &cut})), 400 * 12, 1e-6);
  // The area times the way of its middle, a circle of radius 20.
  EXPECT_NEAR(Volume(Build({&ring})), 400 * 2 * std::numbers::pi * 20, 1e-3);
  // Four up takes 2 off each side, 20 - 4 = 16; eight down adds 4 to each, 20 + 8 = 28. The volume
  // is that of a pyramid cut off 12 high.
  OwnDraftedPad hull = Make<OwnDraftedPad>(square, {0, 0, 1}, 4, 8);  // from 28 wide to 16
  EXPECT_NEAR(Volume(Build({&hull})), 12 * (28 * 28 + 28 * 16 + 16 * 16) / 3., 1e-6);
  OwnPad beside = Make<OwnPad>(square, {0, 0, 1}, 9);  // leaves edges on the sides, which part nothing
  // Lies on the middle of a top edge 20 long. Rounding it by 2 takes away a square of 2 x 2 less a
  // quarter circle along the edge, 20 * (4 - pi).
  OwnFillet fillet(2, {20, 0, 9});
  EXPECT_NEAR(Volume(Build({&pad, &beside, &fillet})), 400 * 13 - 20 * (4 - std::numbers::pi), 1e-6);
}

TEST_F(OwnTrees, BendRodsAboutTheirOwnSide) {
  const gp_Circ border(gp_Ax2({2, 0, 0}, gp::DZ(), {1, 1, 0}), 2);  // has no corner on the axis, which touches it
  ZavBody* disc = ZavBodyOf(scene.factory, BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(border)).Wire());
  OwnPad leg = Make<OwnPad>(disc, {0, 0, -1}, 10);
  OwnShaft bend = Make<OwnShaft>(disc, {0, -1, 0}, 0, 90);
  const double pi = std::numbers::pi;
  // The disc has area 4 * pi and its middle is 2 from the axis, so a quarter turn moves it by pi.
  // The leg adds 10, and the sum holds only if the two meet in the disc without overlapping.
  EXPECT_NEAR(Volume(Build({&leg, &bend})), 4 * pi * (10 + pi), 1e-6);
}

// The kernel makes free forms of them where a direction is a hair off their axis, and then may search without end.
TEST_F(OwnTrees, KeepRoundWallsRound) {
  ZavBody* disc = ZavBodyOf(
      scene.factory, BRepBuilderAPI_MakeWire(BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2({5, 0, 0}, gp::DZ()), 4))).Wire());
  OwnPad pad = Make<OwnPad>(disc, {1e-8, 0, 1}, 10);
  const ZavBody* made = Build({&pad});
  // Stops here on failure, since the loop below dereferences the body.
  ASSERT_TRUE(made);
  // Planes and cylinders are the first two values of the kernel's list of surface types, so
  // anything beyond is a cone, a free form or the like.
  for (TopExp_Explorer face(ZavShapeOf(*made), TopAbs_FACE); face.More(); face.Next())
    EXPECT_LE(BRepAdaptor_Surface(TopoDS::Face(face.Current())).GetType(), GeomAbs_Cylinder);
}

TEST_F(OwnTrees, MayHaveProfilesWithWindows) {
  const auto frameOf = [&](const std::vector<gp_Pnt>& window) {
    TopoDS_Compound borders;
    BRep_Builder().MakeCompound(borders);
    // The profile becomes one compound of two separate wires, the border and the window.
    for (const ZavBody* border : {square, Sketch(window)}) BRep_Builder().Add(borders, ZavShapeOf(*border));
    return ZavBodyOf(scene.factory, borders);
  };
  // The window runs the same way as the border, and the other way around.
  for (const auto& window : {std::vector<gp_Pnt>{{15, 5, 0}, {25, 5, 0}, {25, 15, 0}, {15, 15, 0}},
                             std::vector<gp_Pnt>{{15, 5, 0}, {15, 15, 0}, {25, 15, 0}, {25, 5, 0}}}) {
    OwnPad pad = Make<OwnPad>(frameOf(window), {0, 0, 1}, 10);
    // The window takes 10 x 10 from 400, which leaves 300 over a height of 10, whichever way it
    // runs.
    EXPECT_NEAR(Volume(Build({&pad})), 3000, 1e-6);
  }
}

TEST_F(OwnTrees, GoOnFromWhatAnotherOneCouldBuild) {
  // Without a profile, lone cannot be built, but the feature after it still can.
  OwnPad base = Make<OwnPad>(square, {0, 0, 1}, 5), lone = Make<OwnPad>(nullptr, {0, 0, 1}, 5);
  OwnPad more = Make<OwnPad>(square, {0, 0, -1}, 2), cut = Make<OwnPad>(square, {0, 0, 1}, 1);
  cut.removes = true;
  const OwnTree first({&base, &lone, &more}), second({&base, &more, &cut});
  // Declared in this order because rebuilt starts from begun. The trees share base and more,
  // though more stands at another place in each.
  const ZavRebuiltFeatureTree begun(first), rebuilt(second, &begun);
  // Indices count from 0 here, unlike the numbers in the error messages.
  EXPECT_EQ(begun.GetUnbuilt(), std::set{1});
  EXPECT_TRUE(rebuilt.IsComplete());
  // From -2 to 5 makes 7, less the layer from 0 to 1 that is cut.
  EXPECT_NEAR(Volume(rebuilt.CreateBody(scene.factory)), 400 * 6, 1e-6);
}

TEST_F(OwnTrees, NameWhatCannotBeBuilt) {
  constexpr double NotANumber = std::numeric_limits<double>::quiet_NaN(),
                   Endless = std::numeric_limits<double>::infinity();
  const ZavMathVector up(0, 0, 1), aside(1, 0, 0);
  OwnPad base = Make<OwnPad>(square, up, 5), lone = Make<OwnPad>(nullptr, up, 5);
  OwnPad line = Make<OwnPad>(Sketch({{0, 0, 0}, {9, 0, 0}}, false), up, 5);
  // The third corner is raised by 1, so no plane holds all four.
  OwnPad bent = Make<OwnPad>(Sketch({{0, 0, 0}, {9, 0, 0}, {9, 9, 1}, {0, 9, 0}}), up, 5);
  OwnPad crossed = Make<OwnPad>(Sketch({{0, 0, 0}, {9, 9, 0}, {9, 0, 0}, {0, 9, 0}}), up, 5);
  // Comes back to (5, 5) half way, so two squares touch in one corner without any sides crossing.
  OwnPad pinched = Make<OwnPad>(
      Sketch({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {9, 5, 0}, {9, 9, 0}, {5, 9, 0}, {5, 5, 0}, {0, 5, 0}}), up, 5);
  // The sketch lies in the plane z = 0, so a direction along x would sweep it within itself.
  OwnPad still = Make<OwnPad>(square, {0, 0, 0}, 5), flat = Make<OwnPad>(square, aside, 5);
  OwnPad lost = Make<OwnPad>(square, {0, 0, NotANumber}, 5), high = Make<OwnPad>(square, up, Endless);
  // The second limit takes back what the first gives, which leaves a height of 0.
  OwnPad low = Make<OwnPad>(square, up, 5, -5);
  // An axis along z stands upright on the sketch instead of lying in its plane.
  OwnShaft across = Make<OwnShaft>(square, up, 360), through = Make<OwnShaft>(nullptr, {0, 1, 0}, 360);
  OwnShaft unturned = Make<OwnShaft>(square, {0, 1, 0}, NotANumber);
  // At a height of 30 the sides would have moved in by 15, but the middle is only 10 away.
  OwnDraftedPad spike = Make<OwnDraftedPad>(square, up, 30), level = Make<OwnDraftedPad>(square, up, 5);
  level.angle = std::numbers::pi / 2;
  // The corners lie on both sides of x = 0, where the axis runs.
  through.profile = Sketch({{-5, 0, 0}, {9, 0, 0}, {9, 9, 0}});
  // The base is 5 high: 4 is a point on its side face away from the edges, while 5 is on the top
  // edge. A radius of 30 exceeds the whole base of 20 x 20 x 5.
  OwnFillet apart(1, {20, 0, 4}), sharp(0, {20, 0, 5}), wide(30, {20, 0, 5});
  const struct {
    ZavIPJexFeature* feature;
    const char* reason;
  } cases[] = {{nullptr, "it is missing"},
               {&lone, "it has no profile"},
               {&line, "its profile is not closed"},
               {&bent, "its profile is not flat"},
               {&crossed, "its profile crosses itself"},
               {&pinched, "its profile is not closed"},
               {&still, "it has no direction"},
               {&lost, "it has no direction"},
               {&flat, "its direction lies in its profile's plane"},
               {&high, "it has no height"},
               {&low, "it has no height"},
               {&spike, "its sides lean too much"},
               {&level, "its sides lean too much"},
               {&across, "its axis does not lie in its profile's plane"},
               {&through, "its axis runs through its profile"},
               {&unturned, "it has no angle"},
               {&apart, "there is no edge near its places"},
               {&sharp, "it has no radius"},
               {&wide, "the radius is larger than the solid"}};
  for (const auto& [feature, reason] : cases) {
    SCOPED_TRACE(reason);
    std::string text;
    // The base alone is fine, so the failure comes from the second feature, and no partial body
    // may be returned.
    EXPECT_EQ(Build({&base, feature}, &text), nullptr);
    // The whole output is compared, so a second message would fail the test too. Features are
    // numbered from 1.
    EXPECT_EQ(text, std::string("Feature 2 cannot be built: ") + reason + "\n");
  }
  std::string text;
  // Runs from -1 to 9 and so encloses the base from 0 to 5 completely.
  OwnPad all = Make<OwnPad>(square, up, 9, 1);
  all.removes = true;
  EXPECT_EQ(Build({&base, &all}, &text), nullptr);
  EXPECT_EQ(text, "Feature 2 cannot be built: it takes the whole body away\n");
  // Changes base itself, so this has to come after everything that builds on it.
  base.removes = true;
  EXPECT_EQ(Build({&base}), nullptr);  // from nothing
}

// The kernel ties corners together where surfaces nearly coincide: as much volume may be missing as it put elsewhere.
TEST(RebuiltSolids, AreOthersWhereCornersAreTiedTogether) {
  constexpr double Same = 1e-7;
  // The copy has corners of its own; otherwise the change below would reach the block as well.
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Shape(), torn = BRepBuilderAPI_Copy(block).Shape();
  EXPECT_LE(DifferenceBetween(block, torn, Same), Same);
  // Only the tolerance of one corner grows, to 0.1. No face moves, and still the copy must count
  // as different.
  BRep_Builder().UpdateVertex(TopoDS::Vertex(TopExp_Explorer(torn, TopAbs_VERTEX).Current()), 0.1);
  EXPECT_GT(DifferenceBetween(block, torn, Same), Same);
}

TEST(RebuiltSolids, AreVisiblyOffByATenThousandth) {
  const auto bar = [](double from, double to) { return BRepPrimAPI_MakeBox({from, 0, 0}, {to, 10, 10}).Shape(); };
  EXPECT_FALSE(IsVisiblyOff(bar(0, 1000), bar(0, 1000)));
  // Half a hundredth at either end makes 0.01 in 1000, a tenth of a ten thousandth, and the middle
  // stays where it was.
  EXPECT_FALSE(IsVisiblyOff(bar(0, 1000), bar(-0.005, 1000.005)));
  // Here the length grows by 0.2 in 1000, which is two ten thousandths.
  EXPECT_TRUE(IsVisiblyOff(bar(0, 1000), bar(-0.1, 1000.1)));   // larger
  // The volume is the same as before, so comparing volumes alone would not notice the shift.
  EXPECT_TRUE(IsVisiblyOff(bar(0, 1000), bar(0.01, 1000.01)));  // elsewhere
}

}  // namespace
