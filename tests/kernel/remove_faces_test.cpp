/*
 * Builds small solids whose volume and face count are known, takes faces off them, and compares
 * the outcome with a twin built without those faces or with a figure worked out by hand. A typical
 * test picks its faces by points near them, or by their form, and hands them to RemoveFaces. A
 * refusal comes as a KernelFailure; with a list passed as third argument, faces that have to stay
 * can be reported there instead. Some tests call the steps beneath directly, such as CloseGap and
 * CloseByCells, or the guards around them. No test depends on another.
 */
#include <gtest/gtest.h>

#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_Line.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <cmath>
#include <ctime>
#include <gp_Elips.hxx>

#include "BlendKernel.h"
#include "BordersOnPlanes.h"
#include "Cells.h"
#include "ChamferFeaturesKernel.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FaceNet.h"
#include "FormsInRoundsKernel.h"
#include "GapCellsKernel.h"
#include "GapKernel.h"
#include "HollowKernel.h"
#include "InputGuard.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "RemovalCheck.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

using namespace kernel_test;

namespace {

// Extrudes a closed outline straight up from the height its points have, so an outline at z 20
// with height 10 fills z 20 to 30. The last point must not repeat the first, as Close adds that
// side.
TopoDS_Shape Prism(const std::vector<gp_Pnt>& outline, double height) {
  BRepBuilderAPI_MakePolygon polygon;
  for (const gp_Pnt& point : outline) polygon.Add(point);
  polygon.Close();
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(polygon.Wire()).Face(), gp_Vec(0, 0, height)).Shape();
}

// Collects the faces that are not plane. With radius 0 that takes in bores, cones and splines as
// well as blends, so a solid that has other curved faces needs a radius to tell them apart.
std::vector<TopoDS_Face> RoundFaces(const TopoDS_Shape& solid, double radius = 0) {
  std::vector<TopoDS_Face> faces;
  for (const TopoDS_Shape& face : CellsOf(solid, TopAbs_FACE)) {
    const SurfaceForm form = FormOf(TopoDS::Face(face));
    // A round that follows an arc is a torus, and its rounding radius is that of the tube. A rim
    // of 3 around a corner of 10 thus matches 3, like the cylinders beside it.
    const double own = form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius;
    if (form.kind != SurfaceKind::Plane && (radius == 0 || std::abs(own - radius) < 1e-6))
      faces.push_back(TopoDS::Face(face));
  }
  return faces;
}

// One row of the table in TakesBlendsOff: the solid with its blends, and the one that has to come
// back once they are off.
struct Case {
  const char* name;
  TopoDS_Shape blended, sharp;
  // Volume of the blended solid. Zero skips that check.
  double before;
  // Face count of the blended solid. Zero skips that check too.
  int facesBefore;
  double radius = 0;  // of the faces to take off, where others are round too
};

// The countersinks go on until they cover the plate. Their halves have to stay on one axis to the last digit: the
// kernel would follow the crossing of two such cones without end.
TEST(RemoveFaces, CountersinksGrowTogetherAboveTheirPlate) {
  // The countersinks open from radius 2 at z 2 to radius 5 at the top, z 5, so each cone is as
  // high as it is wide: z equals the distance from its axis.
  TopoDS_Shape plate = BRepPrimAPI_MakeBox(gp_Pnt(-120, -120, 0), 240, 240, 5).Shape();
  for (const double x : {-85., 85.})
    for (const double y : {-85., 85.}) {
      // The x direction is off the world axis by 4e-15. That is far below any modelling tolerance,
      // but enough to change the last digits of a frame that is worked out anew.
      const gp_Ax2 place({x, y, 2}, gp::DZ(), {-1, 4e-15, 0});
      plate = BRepAlgoAPI_Cut(plate, BRepPrimAPI_MakeCone(place, 2, 5, 3).Shape()).Shape();
    }
  plate = ToNormalForm(plate).shape;
  // Without the top each cone climbs until it meets its neighbours or the sides of the plate. The
  // 17 faces are the bottom, four sides, four hole floors and four cones in two halves each.
  const auto closed = CloseByCells(plate, {FaceAt(plate, 0, 0, 5)});
  ASSERT_TRUE(closed);
  EXPECT_TRUE(IsSolid(closed->shape, 3161161.89, 17));  // as high everywhere as the next hole is far
}

// Runs each row through the same steps: check the blended input where figures are given, take the
// round faces off, and compare with the sharp solid. The first two checks tell a fillet that came
// out differently from a removal that failed.
TEST(RemoveFaces, TakesBlendsOff) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // An L of 2800 by 50 high, which makes 140000. A round of 6 in its inner edge adds (1 - pi/4) *
  // 36 * 50 = 386.283, hence the figure in the table.
  const TopoDS_Shape bracket = Prism({{0, 0, 0}, {80, 0, 0}, {80, 20, 0}, {20, 20, 0}, {20, 80, 0}, {0, 80, 0}}, 50);
  // Its tread ends at a wall that the round makes longer.
  const TopoDS_Shape stair = Boolean(BooleanKind::Union, Block(100, 60, 20), Block(100, 10, 50)).shape;
  const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, stair, Cylinder({50, 40, -1}, 8, 30)).shape;
  // Half the width of a wedge that is 200 long and has a tip of 10 degrees. At so sharp a tip a
  // round of 2 begins 2 / tan(5 degrees) = 22.9 before the edge, so both sides have to grow by
  // more than ten times the radius.
  const double y = 200 * std::tan(M_PI / 36);
  const TopoDS_Shape wedge = Prism({{0, 0, 0}, {200, -y, 0}, {200, y, 0}}, 10);
  // Each edge gets a ribbon of its own. The rounds then meet in mitres without corner faces: 6 + 4
  // = 10 faces.
  const auto ring = [&] {
    std::vector<FilletRibbon> ribbons;
    for (const gp_Pnt& at : {gp_Pnt(50, 0, 40), gp_Pnt(50, 60, 40), gp_Pnt(0, 30, 40), gp_Pnt(100, 30, 40)})
      ribbons.push_back({{EdgeAt(block, at.X(), at.Y(), at.Z())}, 5});
    return Fillet(block, ribbons).shape;
  };
  // Puts every edge of one kind into a single ribbon. On a block the 12 edges and 8 corners then
  // give 6 + 12 + 8 = 26 faces.
  const auto all = [&](const TopoDS_Shape& solid, EdgeKind kind, double radius) {
    const FaceGraph graph(solid);
    FilletRibbon ribbon{{}, radius};
    for (size_t link = 0; link < graph.Links().size(); link++)
      if (KindOfEdge(graph, int(link)) == kind) ribbon.edges.push_back(graph.Links()[link].edge);
    return Fillet(solid, {ribbon}).shape;
  };
  // The corner row can be followed by hand. Three edges shortened by 5 lose (1 - pi/4) * 25 * 185
  // = 992.53 and the corner itself 125 * (1 - pi/6) = 59.55, which leaves 238947.916 of 240000.
  // The last row names radius 1 because the bore of 8 is curved too and has to stay.
  const Case cases[] = {
      {"corner",
       Fillet(block,
              {{{EdgeAt(block, 50, 0, 40)}, 5}, {{EdgeAt(block, 100, 30, 40)}, 5}, {{EdgeAt(block, 100, 0, 20)}, 5}})
           .shape,
       block, 238947.916, 10},
      {"between walls", Fillet(stair, {{{EdgeAt(stair, 0, 30, 20)}, 4}}).shape, stair, 0, 9},
      {"inner edge", Fillet(bracket, {{{EdgeAt(bracket, 20, 20, 25)}, 6}}).shape, bracket, 140386.283, 9},
      {"sharp tip", Fillet(wedge, {{{EdgeAt(wedge, 0, 0, 5)}, 2}}).shape, wedge, 34597.605, 6},
      {"ring of four", ring(), block, 0, 10},
      {"all edges", all(block, EdgeKind::Convex, 5), block, 0, 26},
      {"all edges of a stair with a hole", all(drilled, EdgeKind::Convex, 1), drilled, 0, 0, 1},
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.name);
    if (it.before > 0) {
      EXPECT_NEAR(Volume(it.blended), it.before, 0.01);
    }
    if (it.facesBefore > 0) {
      EXPECT_EQ(FaceCount(it.blended), it.facesBefore);
    }
    const TopoDS_Shape result = RemoveFaces(it.blended, RoundFaces(it.blended, it.radius)).shape;
    // The sharp solid itself sets the measure, so a row needs no figures for its result.
    EXPECT_TRUE(IsSolid(result, Volume(it.sharp), FaceCount(it.sharp), 0.001));
  }
}

// Five faces meet in one corner, and the floor's rounds cross each other twice.
TEST(RemoveFaces, LetsRoundsMeetInACorner) {
  // The tool ends at z 27, one above the block, so that the pocket is open at the top. Its floor
  // is at z 13.
  const TopoDS_Shape pocket =
      Boolean(BooleanKind::Difference, Block(84, 72, 26), BRepPrimAPI_MakeBox(gp_Pnt(12, 12, 13), 60, 48, 14).Solid())
          .shape;
  // Rounds the four floor edges of whichever solid it gets. The same step serves the pocket with
  // the sharp upright edge and the one with the round edge, so the two differ in that corner only.
  const auto floor = [](const TopoDS_Shape& solid) {
    FilletRibbon ribbon{{}, 4.5};
    for (const gp_Pnt& at : {gp_Pnt(42, 12, 13), gp_Pnt(42, 60, 13), gp_Pnt(12, 36, 13), gp_Pnt(72, 36, 13)})
      ribbon.edges.push_back(EdgeAt(solid, at));
    return Fillet(solid, {ribbon}).shape;
  };
  const TopoDS_Shape wanted = floor(pocket);
  const TopoDS_Shape round = floor(Fillet(pocket, {{{EdgeAt(pocket, 72, 12, 20)}, 8}}).shape);
  // The upright round has its axis at (64, 20) and radius 8. Its middle is 8 / sqrt(2) = 5.657
  // away from that in x and y, at (69.657, 14.343). The second point is near the curved piece that
  // joins the floor rounds below it.
  const std::vector<TopoDS_Face> corner{FaceAt(round, 69.657, 14.343, 22), FaceAt(round, 68.6, 15.4, 14.3)};
  EXPECT_TRUE(IsSolid(RemoveFaces(round, corner).shape, Volume(wanted), FaceCount(wanted)));

  const TopoDS_Shape block = Block(100, 60, 40);  // with a corner that is hardly rounder than its rim
  // With 1.8 at the corner and 1.5 at the rim, the piece of rim around the corner is a torus whose
  // tube runs only 0.3 from the axis.
  const TopoDS_Shape upright = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 1.8}}).shape;
  // One edge is enough here: the fillet runs on along edges that join smoothly, around the corner
  // and down the next side. The mitred solid has a sharp corner there, so it has to name both
  // edges.
  const TopoDS_Shape rim = Fillet(upright, {{{EdgeAt(upright, 50, 0, 40)}, 1.5}}).shape;
  const TopoDS_Shape mitred =
      Fillet(block, {{{EdgeAt(block, 50, 0, 40)}, 1.5}, {{EdgeAt(block, 100, 30, 40)}, 1.5}}).shape;
  const TopoDS_Shape sharp = RemoveFaces(rim, {FaceAt(rim, 99.47, 0.53, 20), FaceAt(rim, 99.16, 0.84, 39.56)}).shape;
  EXPECT_TRUE(IsSolid(sharp, Volume(mitred), FaceCount(mitred), 1e-3));
}

// Two curves run through the point where round tops cross; only one of them is the mitre.
TEST(RemoveFaces, FindsTheMitreBetweenRounds) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // Edges are rounded with the large radius first, then one more edge with the smaller one across
  // their ends. Taking off what the second step added has to bring back the mitre of the first.
  const struct {
    std::vector<gp_Pnt> mitred;
    double radius;
    gp_Pnt over;
    double smaller;
  } cases[] = {{{{50, 0, 40}, {100, 30, 40}}, 5, {100, 0, 10}, 3},
               {{{50, 60, 40}, {100, 60, 20}, {100, 0, 20}}, 3.4, {50, 0, 40}, 1.7}};
  for (const auto& each : cases) {
    FilletRibbon large{{}, each.radius};
    for (const gp_Pnt& at : each.mitred) large.edges.push_back(EdgeAt(block, at));
    const TopoDS_Shape mitred = Fillet(block, {large}).shape;
    const TopoDS_Shape round = Fillet(mitred, {{{EdgeAt(mitred, each.over)}, each.smaller}}).shape;
    std::vector<TopoDS_Face> blends;
    // Whatever does not have the large radius came from the second fillet, including the small
    // pieces where the rounds run into each other.
    for (const TopoDS_Face& face : RoundFaces(round))
      if (std::abs(FormOf(face).radius - each.radius) > 1e-6) blends.push_back(face);
    // The number must equal the faces that the second fillet added. Otherwise a large round was
    // picked too, or a piece was missed, and the check below would test something else.
    ASSERT_EQ(blends.size(), size_t(FaceCount(round) - FaceCount(mitred)));
    EXPECT_TRUE(IsSolid(RemoveFaces(round, blends).shape, Volume(mitred), FaceCount(mitred), 0.001)) << each.radius;
  }
}

// The arc between the rounds ends on the bevel and goes on to the corner.
TEST(RemoveFaces, TakesABevelOffBesideRounds) {
  // Both rounds and the bevel end in the corner (100, 60, 0). The bevel is made first, so the
  // rounds are cut to its shape there and have to grow into a plain mitre when it goes.
  const auto rounded = [](const TopoDS_Shape& solid) {
    return Fillet(solid, {{{EdgeAt(solid, 100, 30, 0)}, 1}, {{EdgeAt(solid, 100, 60, 20)}, 1}}).shape;
  };
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape both = rounded(Chamfer(block, {{{EdgeAt(block, 50, 60, 0)}, 1}}).shape);
  // Checks the input: an edge with a wide tolerance could hide a gap and let the removal pass for
  // the wrong reason.
  for (const TopoDS_Shape& edge : CellsOf(both, TopAbs_EDGE)) EXPECT_LT(BRep_Tool::Tolerance(TopoDS::Edge(edge)), 1e-3);
  const TopoDS_Shape without = RemoveFaces(both, {FaceAt(both, 50, 59.5, 0.5)}).shape;
  // Six sides and two rounds make 8 faces, as there is no corner face between the rounds.
  EXPECT_TRUE(IsSolid(without, Volume(rounded(block)), 8, 1e-3));
}

// Where one of them ends at the other, a free-form patch with a point lies between them.
TEST(RemoveFaces, TheRoundsAtTheFootAndAtTheEdgeOfAPostGoOneByOne) {
  const TopoDS_Shape post = Boolean(BooleanKind::Union, Block(60, 60, 20), Block(30, 30, 40)).shape;
  // Both radii go into one fillet run, which makes the kernel build the patch between them. Two
  // runs in a row would end one round on the other instead.
  BRepFilletAPI_MakeFillet rounds(post);
  rounds.Add(2, EdgeAt(post, 15, 30, 20)), rounds.Add(3, EdgeAt(post, 30, 30, 30));
  const TopoDS_Shape both = ToNormalForm(rounds.Shape()).shape;
  // The sharp post has 60 * 60 * 20 + 30 * 30 * 20 = 90000. The round at the foot adds material
  // along 30, about 25.75, and the one at the upright edge takes about 38.63 away along 20, hence
  // the negative sign.
  const double atFoot = (4 - M_PI) * 30, atEdge = (M_PI / 4 - 1) * 9 * 20;  // quarters of 2 and of 3
  EXPECT_TRUE(IsSolid(RemoveFaces(both, {FaceAt(both, 29.1, 29.1, 33)}).shape, 90000 + atFoot, 10));
  EXPECT_TRUE(IsSolid(RemoveFaces(both, {FaceAt(both, 10, 30, 21)}).shape, 90000 + atEdge, 10));
}

// Two low walls meet in a rounded corner. A higher one stands on the first, level with its side, and just reaches past
// the corner: the side below grows until it is one with that above.
TEST(RemoveFaces, ACornerGetsSharpBelowAWallThatIsLevelWithOneSide) {
  const auto box = [](const gp_Pnt& a, const gp_Pnt& b) { return BRepPrimAPI_MakeBox(a, b).Solid(); };
  // The volumes are 12000, 7500 and 8800. The low and the high wall share 20 * 1 * 20 = 400, so
  // the joined solid has 27900.
  const TopoDS_Shape low = box({-20, 0, 0}, {0, 30, 20}), other = box({0, -10, 0}, {30, 0, 25}),
                     high = box({-20, -10, 0}, {0, 1, 40});
  const TopoDS_Shape sharp = Join({low, other, high}).shape;
  // What a round of 5 adds in the inner corner: a square column less the quarter of a cylinder
  // around (5, 5).
  const TopoDS_Shape filling =
      Boolean(BooleanKind::Difference, box({0, 0, 0}, {5, 5, 20}), Cylinder({5, 5, -1}, 5, 30)).shape;
  const TopoDS_Shape rounded = ToNormalForm(Join({sharp, filling}).shape).shape;
  const TopoDS_Face round = FaceAt(rounded, 1.5, 1.5, 10);
  std::vector<TopoDS_Face> left;
  EXPECT_TRUE(IsSolid(RemoveFaces(rounded, {round}).shape, 27900, FaceCount(sharp)));
  // The same removal once more with a list for what stays, since passing one may change which way
  // is taken.
  EXPECT_TRUE(IsSolid(RemoveFaces(rounded, {round}, &left).shape, 27900, FaceCount(sharp)));
  EXPECT_TRUE(CloseGap(FaceNet(rounded), {FaceNet(rounded).FindFace(round)})) << "without the kernel's remover";
}

TEST(RemoveFaces, LeavesTheEdgeThatIsRoundedAgain) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // The upright edge is rounded first, so the rim round that follows is a chain of three: a
  // straight piece, one around the corner of 10 and another straight one.
  const TopoDS_Shape upright = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 10}}).shape;
  const TopoDS_Shape chain = Fillet(upright, {{{EdgeAt(upright, 50, 0, 40)}, 3}}).shape;
  EXPECT_NEAR(Volume(chain), 238842.889, 0.01);

  const KernelResult open = RemoveFaces(chain, RoundFaces(chain, 3));
  EXPECT_NEAR(Volume(open.shape), Volume(upright), 0.001);
  // History gives the edge that each removed round came back as. Those edges have to be good
  // enough to round again, which is how a radius can be changed: take off, then fillet anew.
  FilletRibbon ribbon{{}, 3};
  for (const TopoDS_Face& face : RoundFaces(chain, 3))
    for (const TopoDS_Shape& edge : open.history->Generated(face)) ribbon.edges.push_back(TopoDS::Edge(edge));
  // One edge for each round of the chain. A missing one would show in the volume, but this tells
  // where it was lost.
  EXPECT_EQ(ribbon.edges.size(), 3u);
  EXPECT_NEAR(Volume(Fillet(open.shape, {ribbon}).shape), 238842.889, 0.01);

  // Only the upright round of 10 is left now, so no radius is needed to pick it.
  const TopoDS_Shape sharp = RemoveFaces(open.shape, RoundFaces(open.shape)).shape;
  EXPECT_TRUE(IsSolid(sharp, 240000, 6, 0.001));
}

TEST(RemoveFaces, FollowsAFaceThatLosesAHoleAndARound) {
  const TopoDS_Shape drilled =
      Boolean(BooleanKind::Difference, Block(100, 60, 10), Cylinder({25, 30, -1}, 5, 20)).shape;
  const TopoDS_Shape solid = Fillet(drilled, {{{EdgeAt(drilled, 100, 0, 5)}, 8}}).shape;
  const KernelResult plain = RemoveFaces(solid, RoundFaces(solid));
  EXPECT_TRUE(IsSolid(plain.shape, 60000, 6, 0.001));
  // The top face changes for two reasons in one call, as it loses a hole and gets its corner back.
  // History must still lead to a single face, and to the one that is really in the result, not to
  // one of a step between.
  const TopTools_ListOfShape& top = plain.history->Modified(FaceAt(solid, 50, 30, 10));
  ASSERT_EQ(top.Extent(), 1);
  EXPECT_TRUE(top.First().IsSame(FaceAt(plain.shape, 50, 30, 10)));
}

TEST(RemoveFaces, ClosesHolesBossesAndRims) {
  const auto cut = [](const TopoDS_Shape& a, const TopoDS_Shape& b) {
    return Boolean(BooleanKind::Difference, a, b).shape;
  };
  const TopoDS_Shape plate = cut(cut(Block(100, 60, 10), Cylinder({25, 30, -1}, 5, 20)), Cylinder({75, 30, -1}, 5, 20));
  // Each bore is two half faces, so both are named. One hole takes pi * 25 * 10 = 785.398 of
  // 60000, and with the other hole left there are 6 + 2 = 8 faces.
  const KernelResult oneLeft = RemoveFaces(plate, {FaceAt(plate, 25, 25, 5), FaceAt(plate, 25, 35, 5)});
  EXPECT_TRUE(IsSolid(oneLeft.shape, 59214.602, 8));
  // A side that the removal does not touch must remain the very same face, so that references to
  // it still hold.
  EXPECT_TRUE(FaceAt(plate, 0, 30, 5).IsSame(FaceAt(oneLeft.shape, 0, 30, 5)));

  // The boss begins at z 5 inside the block, so the two overlap instead of touching in a plane,
  // and it stands 20 above the top.
  const TopoDS_Shape boss = Boolean(BooleanKind::Union, Block(100, 60, 10), Cylinder({50, 30, 5}, 10, 25)).shape;
  const TopoDS_Shape foot = Fillet(boss, {{{EdgeAt(boss, 60, 30, 10)}, 3}}).shape;
  EXPECT_NEAR(Volume(RemoveFaces(foot, {FaceAt(foot, 50, 19, 10.5), FaceAt(foot, 50, 41, 10.5)}).shape), Volume(boss),
              0.001);
  const TopoDS_Shape flat =
      RemoveFaces(boss, {FaceAt(boss, 50, 20, 20), FaceAt(boss, 50, 40, 20), FaceAt(boss, 50, 30, 30)}).shape;
  EXPECT_TRUE(IsSolid(flat, 60000, 6, 0.001));

  // Here the top of the boss is not named. It has nothing to stand on once the sides are gone, so
  // it goes along, and history has to say so.
  const KernelResult sides = RemoveFaces(boss, {FaceAt(boss, 50, 20, 20), FaceAt(boss, 50, 40, 20)});
  EXPECT_NEAR(Volume(sides.shape), 60000, 0.001) << "its top does not float on";
  EXPECT_TRUE(sides.history->IsRemoved(FaceAt(boss, 50, 30, 30)));
  // A blind hole from z 20 up in the boss. It is bounded by the boss alone and has to go with it,
  // although none of its faces is named.
  const TopoDS_Shape bored = cut(boss, Cylinder({50, 30, 20}, 4, 20));
  const TopoDS_Shape bare = RemoveFaces(bored, {FaceAt(bored, 50, 20, 20), FaceAt(bored, 50, 40, 20)}).shape;
  EXPECT_TRUE(IsSolid(bare, 60000, 6, 0.001)) << "nor does the hole in its top";

  // Without its floor a pocket goes through. Without its side a wider bore leaves the hole below it.
  const TopoDS_Shape pocket = cut(Block(100, 60, 10), Block(10, 14, 10).Moved(gp_Trsf([] {
    gp_Trsf t;
    t.SetTranslation({45, 23, 4});
    return t;
  }())));
  // The walls run on down to the bottom, so the pocket takes 10 * 14 * 10 = 1400 instead of 840.
  EXPECT_NEAR(Volume(RemoveFaces(pocket, {FaceAt(pocket, 50, 30, 4)}).shape), 60000 - 1400, 0.001);
  // A bore of 8 from z 6 up over the hole of 5. Without its side the narrow hole goes on to the
  // top, and the 10 faces are six sides and two holes in two halves each.
  const TopoDS_Shape bore = cut(plate, Cylinder({25, 30, 6}, 8, 20));
  const TopoDS_Shape narrow = RemoveFaces(bore, {FaceAt(bore, 25, 22, 8), FaceAt(bore, 25, 38, 8)}).shape;
  EXPECT_TRUE(IsSolid(narrow, Volume(plate), 10, 0.001));

  // A slot right across parts the top face; its halves become one again.
  const TopoDS_Shape slotted = cut(Block(100, 60, 40), Block(10, 60, 10).Moved(gp_Trsf([] {
    gp_Trsf t;
    t.SetTranslation({45, 0, 30});
    return t;
  }())));
  const TopoDS_Shape whole =
      RemoveFaces(slotted, {FaceAt(slotted, 45, 30, 35), FaceAt(slotted, 55, 30, 35), FaceAt(slotted, 50, 30, 30)})
          .shape;
  EXPECT_TRUE(IsSolid(whole, 240000, 6, 0.001));
}

// The top was in two pieces; whichever of them becomes the whole one takes over the hole of the other.
TEST(RemoveFaces, ASlotGoesBesideHoles) {
  // The slot reaches past the block at y -1 and 41 and at z 31, so it parts the top cleanly into
  // one piece on either side.
  const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(20, -1, 10), gp_Pnt(30, 41, 31)).Solid();
  const TopoDS_Shape slotted = Boolean(BooleanKind::Difference, Block(50, 40, 30), slot).shape;
  for (const double x : {10., 40.}) {
    const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, slotted, Cylinder({x, 20, 15}, 5, 20)).shape;
    const std::vector<TopoDS_Face> sides{FaceAt(drilled, 20, 20, 20), FaceAt(drilled, 25, 20, 10),
                                         FaceAt(drilled, 30, 20, 20)};
    const TopoDS_Shape whole = RemoveFaces(drilled, sides).shape;
    // The blind hole goes from z 15 to 30 and has two half walls and a floor: 6 + 2 + 1 = 9 faces.
    EXPECT_TRUE(IsSolid(whole, 50 * 40 * 30 - 15 * 25 * M_PI, 9, 0.001));
  }
}

// Wherever the mantle begins; with the last of several grooves it becomes a ring again.
TEST(RemoveFaces, AShaftClosesOverItsGrooves) {
  for (const int count : {1, 3})
    for (const double begin : {0., 0.05, 0.2, 1., M_PI}) {
      SCOPED_TRACE(testing::Message() << count << " from " << begin);
      TopoDS_Shape shaft = Cylinder({0, 0, 0}, 20, 30);
      for (int i = 0; i < count; ++i) {
        gp_Trsf turn;
        // A groove is 4 wide on a radius of 20, thus about 0.1 rad to each side. From 0 and 0.05
        // the first one lies across angle 0, from 0.2 on it lies clear of it.
        turn.SetRotation(gp::OZ(), begin + i * 2 * M_PI / count);
        const TopoDS_Shape groove = BRepPrimAPI_MakeBox(gp_Pnt(16, -2, -1), gp_Pnt(26, 2, 31)).Solid();
        shaft = Boolean(BooleanKind::Difference, shaft, BRepBuilderAPI_Transform(groove, turn, true).Shape()).shape;
      }
      shaft = ToNormalForm(shaft).shape;
      std::vector<TopoDS_Face> grooves;
      for (TopExp_Explorer it(shaft, TopAbs_FACE); it.More(); it.Next()) {
        const TopoDS_Face& face = TopoDS::Face(it.Current());
        const bool isFlat = BRepAdaptor_Surface(face).GetType() == GeomAbs_Plane;
        // The two ends of the shaft are flat as well, but their normals run along the axis. Those
        // of a groove's floor and sides are level.
        if (isFlat && std::abs(OutwardNormal(face, InnerParameter(face)).Z()) < 0.5) grooves.push_back(face);
      }
      // Two sides and a floor for each groove. This guards the selection above before the removal
      // is judged.
      ASSERT_EQ(int(grooves.size()), 3 * count);
      std::vector<TopoDS_Face> left;
      // Once where a refusal would be thrown and once where it would be listed. In both cases the
      // bare shaft has to come back, with its mantle in two halves and two ends.
      for (std::vector<TopoDS_Face>* standing : {static_cast<std::vector<TopoDS_Face>*>(nullptr), &left})
        EXPECT_TRUE(IsSolid(RemoveFaces(shaft, grooves, standing).shape, M_PI * 400 * 30, 4));
      EXPECT_TRUE(left.empty());
    }
}

// No single face lies between the bore and the top, and a hole across the bore parts its halves on both sides.
TEST(RemoveFaces, ACounterboreGoesFromABoreThatAnotherOneCrosses) {
  TopoDS_Shape crossed = Block(60, 40, 40);
  for (const TopoDS_Shape& bore : {Cylinder({30, 20, 5}, 5, 40), Cylinder({-1, 20, 20}, 3, 62, gp::DX())})
    crossed = Boolean(BooleanKind::Difference, crossed, bore).shape;
  // A step of radius 9 from z 36 up over the bore of 5. The third point below lies 7 from the
  // axis, on the ring between the two radii.
  const TopoDS_Shape stepped = Boolean(BooleanKind::Difference, crossed, Cylinder({30, 20, 36}, 9, 10)).shape;
  const std::vector<TopoDS_Face> counterbore{FaceAt(stepped, 30, 29, 38), FaceAt(stepped, 30, 11, 38),
                                             FaceAt(stepped, 30, 27, 36)};
  EXPECT_TRUE(IsSolid(RemoveFaces(stepped, counterbore).shape, Volume(crossed), FaceCount(crossed)));
}

// Behind the groove the shaft goes on in one piece, before it in two halves.
TEST(RemoveFaces, AShaftClosesOverAGrooveBetweenRibsWhereItsHalvesMeet) {
  TopoDS_Shape ribbed = Cylinder({0, 0, 0}, 20, 30);
  for (const double y : {-7., 4.}) {
    const TopoDS_Shape rib = BRepPrimAPI_MakeBox(gp_Pnt(10, y, 0), gp_Pnt(26, y + 3, 20)).Solid();
    ribbed = Boolean(BooleanKind::Union, ribbed, rib).shape;
  }
  // Fills the space between the ribs, which stand at y -7 to -4 and 4 to 7. Cutting the ring down
  // to this keeps the groove out of the ribs.
  const TopoDS_Shape between = BRepPrimAPI_MakeBox(gp_Pnt(10, -4, 0), gp_Pnt(30, 4, 20)).Solid();
  const TopoDS_Shape ring = ToNormalForm(BRepPrimAPI_MakeTorus(gp_Ax2({0, 0, 10}, gp::DZ()), 21, 3).Solid()).shape;
  const TopoDS_Shape groove = Boolean(BooleanKind::Intersection, between, ring).shape;
  const TopoDS_Shape grooved = Boolean(BooleanKind::Difference, ribbed, groove).shape;
  // The case depends on this: under the groove the mantle between the ribs is one face on both
  // sides of y 0. Were it parted there, the test would no longer show what it is for.
  ASSERT_TRUE(FaceAt(grooved, 20, -2, 4).IsSame(FaceAt(grooved, 20, 2, 4)));
  // The tube has radius 3 around a circle of 21, so the groove is deepest at x 18.
  EXPECT_TRUE(IsSolid(RemoveFaces(grooved, {FaceAt(grooved, 18, 0, 10)}).shape, Volume(ribbed), FaceCount(ribbed)));
}

// Above a parting line the sides lean. The ledge between the rounds of a corner looks down there, and up as soon as the
// lower one is sharp. The rounds need not end at quite the same place.
TEST(RemoveFaces, ASharpCornerStandsOutUnderARoundOne) {
  // The wedge's own y axis points up in the world and its z axis along x. From z 20 to 40 two
  // sides come in by 15, from x 100 to 85 and from y 0 to 15, so the middle of the leaning corner
  // edge is at (92.5, 7.5, 30).
  const TopoDS_Shape leaning =  // by 3 in 4
      BRepPrimAPI_MakeWedge(gp_Ax2({0, 0, 20}, gp::DX(), gp::DY()), 60, 20, 100, 15, 0, 60, 85).Solid();
  const TopoDS_Shape top = Fillet(leaning, {{{EdgeAt(leaning, 92.5, 7.5, 30)}, 10}}).shape, block = Block(100, 60, 20);
  const TopoDS_Shape wanted = Boolean(BooleanKind::Union, block, top).shape;
  // At z 20 the leaning round of 10 leaves the front side at x 92, which is 8 from the corner. An
  // upright round of 8 below ends at the same point, one of 8.01 misses it by a hundredth.
  for (const double radius : {8., 8.01}) {
    const TopoDS_Shape base = Fillet(block, {{{EdgeAt(block, 100, 0, 10)}, radius}}).shape;
    const TopoDS_Shape both = Boolean(BooleanKind::Union, base, top).shape;
    // The radius keeps the leaning round of 10 out of the selection, so that one has to stay.
    const TopoDS_Shape sharp = RemoveFaces(both, RoundFaces(both, radius)).shape;
    EXPECT_TRUE(IsSolid(sharp, Volume(wanted), FaceCount(wanted), 0.001)) << radius;
  }
}

TEST(RemoveFaces, LeavesTheHoleInsideItsRim) {
  const TopoDS_Shape hole = Boolean(BooleanKind::Difference, Block(60, 60, 20), Cylinder({30, 30, 12}, 5, 20)).shape;
  // The first bevel widens the rim from radius 5 to 5.9. The second is put on that new edge, so it
  // shares an edge with the first, not with the bore.
  const TopoDS_Shape one = Chamfer(hole, {{{EdgeAt(hole, 30, 35, 20)}, 0.9}}).shape;
  const TopoDS_Shape two = Chamfer(one, {{{EdgeAt(one, 30, 35.9, 20)}, 0.6}}).shape;
  std::vector<TopoDS_Face> rim{FaceAt(two, 30, 36, 19.83), FaceAt(two, 30, 24, 19.83)};
  EXPECT_NEAR(Volume(RemoveFaces(two, rim).shape), Volume(one), 0.001);
  // Now both rings go in one call. The bore has to grow through where two faces were, not just
  // one.
  rim.insert(rim.end(), {FaceAt(two, 30, 35.15, 19.37), FaceAt(two, 30, 24.85, 19.37)});
  EXPECT_NEAR(Volume(RemoveFaces(two, rim).shape), Volume(hole), 0.001);
}

// A round rim leaves the wall in a closed curve that the kernel cuts somewhere, perhaps where it is needed.
TEST(RemoveFaces, FollowsRimsIntoAWall) {
  const TopoDS_Shape wall = Boolean(BooleanKind::Union, Block(70, 60, 10), Block(10, 60, 80)).shape;
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp_Ax2({12, 30, 5}, {0, 0, 1}), 14, 10, 55).Shape();
  // The upright cylinder and the cone both run into the wall that ends at x 10, as their axis is
  // only 2 in front of it.
  for (const TopoDS_Shape& boss : {Cylinder({12, 30, 5}, 12, 55), cone}) {
    const TopoDS_Shape sharp = Boolean(BooleanKind::Union, wall, boss).shape;
    const TopoDS_Shape rim = Fillet(sharp, {{{EdgeAt(sharp, 24, 30, 60)}, 3}}).shape;
    const KernelResult foot = Fillet(rim, {{{EdgeAt(rim, 10, 30, 60)}, 2}});
    // One edge was named for the fillet, but it runs on along its smooth neighbours. Asking
    // history for every edge finds all the faces it made, without a point for each.
    std::vector<TopoDS_Face> blends;
    for (const TopoDS_Shape& edge : CellsOf(rim, TopAbs_EDGE))
      for (const TopoDS_Shape& face : foot.history->Generated(edge)) blends.push_back(TopoDS::Face(face));
    ASSERT_FALSE(blends.empty());
    const TopoDS_Shape result = RemoveFaces(foot.shape, blends).shape;
    EXPECT_TRUE(IsSolid(result, Volume(rim), FaceCount(rim), 0.001));
  }
}

// The mouth is an ellipse there, or a curve that bends with the shaft.
TEST(RemoveFaces, TakesTheRimOfAHoleOffALeaningSideOrAShaft) {
  const TopoDS_Shape leaning = Prism({{0, 0, 0}, {80, 0, 0}, {78, 60, 0}, {0, 60, 0}}, 40);
  const TopoDS_Shape shaft = Cylinder({59, 30, 0}, 20, 40);
  // At y 34 the leaning side is at x 78.87 and the shaft at 59 + sqrt(400 - 16) = 78.6. The bore
  // leaves both at nearly the same place, so the same points find the mouth on either.
  for (const TopoDS_Shape& body : {leaning, shaft}) {
    const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, body, Cylinder({55, 34, 20}, 5, 50, gp::DX())).shape;
    // The mouth consists of two edges. The points are (3, 4) and (-3, -4) from the axis in y and
    // z, thus on the circle of 5.
    const KernelResult rounded = Fillet(drilled, {{{EdgeAt(drilled, 78, 37, 24), EdgeAt(drilled, 78, 31, 16)}, 1}});
    std::vector<TopoDS_Face> rim;
    for (const TopoDS_Shape& edge : CellsOf(drilled, TopAbs_EDGE))
      for (const TopoDS_Shape& face : rounded.history->Generated(edge)) rim.push_back(TopoDS::Face(face));
    ASSERT_FALSE(rim.empty());
    EXPECT_TRUE(IsSolid(RemoveFaces(rounded.shape, rim).shape, Volume(drilled), FaceCount(drilled), 0.001));
  }
}

// Its wall is one closed spline, which may run on below the floor or end there.
TEST(RemoveFaces, TakesTheRoundAroundALoftedGripOff) {
  constexpr double TOP = 60;
  // How far the section has grown at a height: 1 at the floor and 1.2 at z 60.
  const auto shareAt = [](double z) { return 1 + z / 300; };
  for (const double bottom : {-5., 0.}) {
    BRepOffsetAPI_ThruSections loft(true, true);
    for (const double z : {bottom, TOP})
      loft.AddWire(BRepBuilderAPI_MakeWire(
          BRepBuilderAPI_MakeEdge(gp_Elips(gp_Ax2({0, 0, z}, gp::DZ(), gp::DX()), 14 * shareAt(z), 10 * shareAt(z)))));
    // Takes away what the loft has below z 0. With a bottom of -5 the wall's surface is longer
    // than the wall itself, with 0 it ends at the floor, and the sharp wall has to come back from
    // either.
    const TopoDS_Shape below = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, -9), gp_Pnt(50, 50, 0)).Shape(),
                       grip = BRepAlgoAPI_Cut(loft.Shape(), below).Shape();
    BRepFilletAPI_MakeFillet fillet(grip);
    fillet.Add(2, EdgeAt(grip, 0, 10, 0));
    const TopoDS_Shape rounded = ToSolid(fillet.Shape()).shape;
    const std::vector<TopoDS_Face> round{FaceAt(rounded, 0, 9.5, 0.5), FaceAt(rounded, 0, -9.5, 0.5)};
    // The volume of a truncated cone with elliptic ends: the areas go with the square of the
    // share, so the middle term is the product of both shares. That makes pi * 140 * 60 * (1 + 1.2
    // + 1.44) / 3, about 32019.
    const double volume = M_PI * 14 * 10 * TOP * (1 + shareAt(TOP) + shareAt(TOP) * shareAt(TOP)) / 3;
    EXPECT_TRUE(IsSolid(RemoveFaces(rounded, round).shape, volume, 4, 0.001)) << bottom;
  }
}

// A side that swings between flat pieces, stored up to the rounds above it.
TEST(RemoveFaces, SidesThatEndBelowRoundsGrow) {
  for (const int swings : {1, 8}) {
    // Each swing takes 20 in x and changes between y 0 and 6. After an even number the outline is
    // back at 0; one swing ends at x 30 and y 6, eight end at x 170 and y 0.
    const double end = 20. * swings + 10, back = swings % 2 == 0 ? 0 : 6;
    BRepBuilderAPI_MakeWire outline;
    std::vector<gp_Pnt> round;
    // Adds an edge whose side will have a round above it, and notes a place on that round. With
    // radius 1 below z 8, its middle is 1 - 1 / sqrt(2) = 0.29 in from the side and as far below
    // the top, hence 0.3 and 7.7.
    const auto add = [&](const TopoDS_Edge& edge) {
      outline.Add(edge);
      round.push_back(MiddlePoint(edge).Translated({0, 0.3, 7.7}));
    };
    for (int i = 0; i < swings; i++) {
      const double x = 20 * i, from = i % 2 == 0 ? 0 : 6, to = 6 - from;
      // The first two poles share one y and the last two the other, so the curve leaves and
      // arrives along x. It joins the flat pieces smoothly, which lets one fillet run over all of
      // them.
      TColgp_Array1OfPnt poles(1, 4);
      poles(1) = {x + 10, from, 0}, poles(2) = {x + 16, from, 0}, poles(3) = {x + 14, to, 0},
      poles(4) = {x + 20, to, 0};
      add(BRepBuilderAPI_MakeEdge(gp_Pnt(x, from, 0), poles(1)));
      add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    }
    add(BRepBuilderAPI_MakeEdge(gp_Pnt(end - 10, back, 0), gp_Pnt(end, back, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(end, back, 0), gp_Pnt(end, 20, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(end, 20, 0), gp_Pnt(0, 20, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt(0, 0, 0)));
    const TopoDS_Shape sharp =
        BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 8)).Shape();
    BRepFilletAPI_MakeFillet rounds(sharp);
    // One edge starts the chain; the others follow as they join without a corner. The three plain
    // sides are not part of it.
    rounds.Add(1, EdgeAt(sharp, 5, 0, 8));
    // The conversion turns each surface into a spline with bounds of its own. A side then ends
    // where the round begins, and cannot simply be used farther up as a plane could.
    const TopoDS_Shape solid = ToNormalForm(BRepBuilderAPI_NurbsConvert(rounds.Shape()).Shape()).shape;
    std::vector<TopoDS_Face> faces;
    for (const gp_Pnt& place : round) faces.push_back(FaceAt(solid, place));
    EXPECT_TRUE(IsSolid(RemoveFaces(solid, faces).shape, Volume(sharp), FaceCount(sharp))) << swings;
  }
}

TEST(RemoveFaces, AClosedNeckLeavesAVoid) {
  // The inner block lies 5 from each side, which makes a closed space of 90 by 50 by 30.
  gp_Trsf inside;
  inside.SetTranslation({5, 5, 5});
  const TopoDS_Shape hollow =
      Boolean(BooleanKind::Difference, Block(100, 60, 40), Block(90, 50, 30).Moved(inside)).shape;
  const TopoDS_Shape bottle = Boolean(BooleanKind::Difference, hollow, Cylinder({50, 30, 30}, 8, 20)).shape;
  // The neck is in two halves. ContinuedFace gives them all from the one that is found.
  const KernelResult closed = RemoveFaces(bottle, ContinuedFace(FaceGraph(bottle), FaceAt(bottle, 50, 38, 37)));
  EXPECT_NEAR(Volume(closed.shape), 240000 - 90 * 50 * 30, 0.001);
  // The outer skin and the skin of the space inside, which nothing connects any more.
  EXPECT_EQ(CellsOf(closed.shape, TopAbs_SHELL).size(), 2u);
  EXPECT_TRUE(IsValid(closed.shape));
}

// As other systems store them. They get farther off where the gap makes them longer.
TEST(RemoveFaces, EdgesBesideTheirFacesStillCloseTheGap) {
  // Makes a straight edge drift off its faces in place: it starts where it did, but at its end
  // lies off to the side by the given distance. Edge and vertices get that distance as tolerance,
  // so the solid still counts as joined. The solid passed in is changed, as its faces share the
  // edge.
  const auto turnAside = [](const TopoDS_Edge& edge, double off) {
    double first = 0, last = 0;
    const Handle(Geom_Curve) line = BRep_Tool::Curve(edge, first, last);
    const gp_Dir along(gp_Vec(line->Value(first), line->Value(last)) + gp_Vec(0, -off, 0));
    // The line's origin is set back by the first parameter, so the value at that parameter is the
    // old starting point and the edge keeps its range.
    BRep_Builder().UpdateEdge(edge, new Geom_Line(line->Value(first).Translated(gp_Vec(along) * -first), along), off);
    for (TopExp_Explorer end(edge, TopAbs_VERTEX); end.More(); end.Next())
      BRep_Builder().UpdateVertex(TopoDS::Vertex(end.Current()), off);
  };
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 10}}).shape;
  const TopoDS_Shape solid = Chamfer(rounded, {{{EdgeAt(rounded, 50, 0, 40)}, 5}}).shape;
  turnAside(EdgeAt(solid, 90, 0, 15), 2e-6);
  const FaceNet net(solid);
  std::vector<int> bevel;
  const Chamfers found = RecogniseChamfers(FaceGraph(solid));
  // Three faces: a flat bevel on each side and a piece of cone around the round corner.
  for (const TopoDS_Face& face : found.chamfers.at(0).faces) bevel.push_back(net.FindFace(face));
  EXPECT_EQ(bevel.size(), 3u);
  EXPECT_TRUE(CloseGap(net, bevel));

  const TopoDS_Shape plate = Block(100, 60, 10.2);  // its round leaves a short edge, which gets 50 times as long
  const TopoDS_Shape round = Fillet(plate, {{{EdgeAt(plate, 50, 0, 10.2)}, 10}}).shape;
  // The round of 10 leaves 0.2 of the edge, which grows to 10.2, or 51 times. A drift of 3e-4 over
  // the short piece becomes about 0.015 at the new end.
  turnAside(EdgeAt(round, 100, 0, 0.1), 3e-4);
  const FaceNet all(round);
  EXPECT_TRUE(CloseGap(all, {all.FindFace(RoundFaces(round)[0])}));

  const TopoDS_Shape rough = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 10}}).shape;
  // The edges above and below grow from 90 to 100, so here the drift grows little, but it is much
  // larger from the start.
  for (const double height : {0, 40}) turnAside(EdgeAt(rough, 50, 0, height), 5e-3);
  const FaceNet beside(rough);
  EXPECT_TRUE(CloseGap(beside, {beside.FindFace(RoundFaces(rough)[0])}));
}

// Beside it the walls are far narrower than the round, and yet they meet in front of it.
TEST(RemoveFaces, ARoundBetweenLowWallsGoes) {
  // The walls are 0.1 high and the round has a radius of 20, so both walls have to run on by 200
  // times their height before they meet.
  const TopoDS_Shape sheet = Block(100, 60, 0.1);
  const TopoDS_Shape round = Fillet(sheet, {{{EdgeAt(sheet, 100, 0, 0.05)}, 20}}).shape;
  const FaceNet net(round);
  EXPECT_TRUE(CloseGap(net, {net.FindFace(RoundFaces(round)[0])}));
}

// The other two sides have nothing left between them.
// A letter "O" over the rim of a hole: what it surrounds is the top again, picked or not.
TEST(RemoveFaces, ALetterGoesWithItsIslandBesideAHole) {
  const auto cut = [](const TopoDS_Shape& a, const TopoDS_Shape& b) {
    return Boolean(BooleanKind::Difference, a, b).shape;
  };
  const TopoDS_Shape hole = Cylinder({20, 15, -1}, 3, 20), plate = cut(Block(40, 30, 6), hole);
  // A ring from radius 2 to 4 around x 23. The hole goes from x 17 to 23, so the ring lies across
  // its rim.
  const auto ring = [&](double from) { return cut(Cylinder({23, 15, from}, 4, 3), Cylinder({23, 15, 0}, 2, 20)); };
  // The first one stands 1 above the plate, the second is cut 1 deep. The hole is cut again after
  // the union, as the ring had covered part of it.
  for (const TopoDS_Shape& lettered :
       {cut(Boolean(BooleanKind::Union, plate, ring(4)).shape, hole), cut(plate, ring(5))}) {
    const double height = BoxOf(lettered).CornerMax().Z() > 6.5 ? 7 : 5;
    // In order: the outer wall, the inner wall, the flat of the letter, and the island inside it,
    // which is named although it is part of the top.
    const std::vector<TopoDS_Face> letter{FaceAt(lettered, 27, 15, (6 + height) / 2),
                                          FaceAt(lettered, 25, 15, (6 + height) / 2), FaceAt(lettered, 26, 15, height),
                                          FaceAt(lettered, 24, 15, 6)};
    EXPECT_TRUE(IsSolid(RemoveFaces(lettered, letter).shape, Volume(plate), 8, 0.001));
  }
}

TEST(RemoveFaces, AThreeSidedHoleGoesWithOneOfItsSides) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape drilled =
      Boolean(BooleanKind::Difference, block, Prism({{30, 20, 0}, {60, 20, 0}, {45, 40, 0}}, 40)).shape;
  // Only one of three sides is named. The other two then run on until they meet beyond it, which
  // leaves nothing of the hole.
  const KernelResult filled = RemoveFaces(drilled, {FaceAt(drilled, 45, 20, 20)});
  EXPECT_TRUE(IsSolid(filled.shape, 240000, 6, 0.001));
  EXPECT_TRUE(filled.history->IsRemoved(FaceAt(drilled, 52.5, 30, 20)));
}

// The sides of a rib have nothing left between them either. The edge that it had parted is one again.
TEST(RemoveFaces, ARibGoesWithItsSlope) {
  const TopoDS_Shape bracket = Prism({{0, 0, 0}, {80, 0, 0}, {80, 20, 0}, {20, 20, 0}, {20, 80, 0}, {0, 80, 0}}, 50);
  const TopoDS_Shape rib = Prism({{20, 20, 20}, {50, 20, 20}, {20, 50, 20}}, 10);
  const TopoDS_Shape ribbed = Boolean(BooleanKind::Union, bracket, rib).shape;
  // The slanting side of a three-cornered rib between z 20 and 30. Its flat top and underside are
  // not named.
  const TopoDS_Face slope = FaceAt(ribbed, 35, 35, 25);
  const FaceNet net(ribbed);
  EXPECT_TRUE(CloseGap(net, {net.FindFace(slope)}));
  const KernelResult plain = RemoveFaces(ribbed, {slope});
  EXPECT_TRUE(IsSolid(plain.shape, 140000, 8, 0.001));
  // An L has six corners, so its prism has 3 * 6 = 18 edges. More would mean that the inner edge,
  // which the rib had interrupted, is still in pieces.
  EXPECT_EQ(CellsOf(plain.shape, TopAbs_EDGE).size(), 18u);
  EXPECT_TRUE(plain.history->IsRemoved(FaceAt(ribbed, 25, 25, 30)));
}

// Below its end the edge goes on as an arc: built on the sharp edge again, the round would run on along that.
TEST(RemoveFaces, ARoundThatEndsOnALedgeStaysForNow) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // A round of 20 along the bottom front edge, so the front side begins at z 20. The upright edge
  // that is cut next begins there too.
  const TopoDS_Shape sharp = Fillet(block, {{{EdgeAt(block, 50, 0, 0)}, 20}}).shape;
  const TopoDS_Shape corner = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 20), gp_Pnt(5, 5, 40)).Solid();
  // What a round of 5 takes from the corner, but from z 20 up only. It therefore ends on a small
  // ledge.
  const TopoDS_Shape waste = Boolean(BooleanKind::Difference, corner, Cylinder({5, 5, 10}, 5, 40)).shape;
  const TopoDS_Shape round = Boolean(BooleanKind::Difference, sharp, waste).shape;
  // The middle of the round, 5 / sqrt(2) = sqrt(12.5) from its axis at (5, 5) in both directions.
  const TopoDS_Face side = FaceAt(round, 5 - std::sqrt(12.5), 5 - std::sqrt(12.5), 30);
  EXPECT_THROW(RemoveFacesForNow(round, {side}), KernelFailure);
  EXPECT_TRUE(IsSolid(RemoveFaces(round, {side}).shape, Volume(sharp), FaceCount(sharp), 0.001));
}

// Without the shoulder between them, a bar would run on into one plate and its sides would stand in its corners.
TEST(RemoveFaces, NeighboursStayWhereTheyWere) {
  // A slice of the same bar of 20 by 12, with its four long sides set in by the given amount.
  const auto part = [](double from, double to, double inset) {
    return BRepPrimAPI_MakeBox(gp_Pnt(from, inset, inset), gp_Pnt(to, 20 - inset, 12 - inset)).Solid();
  };
  FilletRibbon rounds{{}, 0.6};
  const TopoDS_Shape plate = part(19, 25, 0);
  for (const double y : {0, 20})
    for (const double z : {0, 12}) rounds.edges.push_back(EdgeAt(plate, 22, y, z));
  // The bar is set in by 0.6, just as much as the radius of the rounded plate, so its corners lie
  // on the axes of those rounds.
  const TopoDS_Shape solid = Join({part(0, 6, 0), part(6, 19, 0.6), Fillet(plate, {rounds}).shape}).shape;
  EXPECT_THROW(RemoveFaces(solid, {FaceAt(solid, 6, 0.3, 6)}), KernelFailure);
}

// Without its inner round the corner of a thin wall would stick out through the outer one.
TEST(RemoveFaces, DoesNotRunThroughOtherFaces) {
  const auto roundBlock = [](double x, double y, double z, double radius) {
    const TopoDS_Shape block = Block(x, y, z);
    return Fillet(block, {{{EdgeAt(block, 0, 0, z / 2)}, radius}}).shape;
  };
  gp_Trsf inwards;
  inwards.SetTranslation({2, 2, 2});
  // Both rounds have the axis (10, 10) and the wall is 2 thick throughout. A sharp inner corner at
  // (2, 2) would be 8 * sqrt(2) = 11.3 from that axis, beyond the outer round of 10.
  const TopoDS_Shape outer = roundBlock(100, 60, 40, 10), inner = roundBlock(96, 56, 36, 8).Moved(inwards);
  const TopoDS_Shape hollow = Boolean(BooleanKind::Difference, outer, inner).shape;
  ASSERT_EQ(RoundFaces(hollow, 8).size(), 1u);
  EXPECT_THROW(RemoveFaces(hollow, RoundFaces(hollow, 8)), KernelFailure);
  // The variant for an intermediate step accepts the crossing. Outer and inner skin have seven
  // faces each, and one goes: 14 - 1 = 13.
  EXPECT_EQ(FaceCount(RemoveFacesForNow(hollow, RoundFaces(hollow, 8)).shape), 13);
  EXPECT_EQ(FaceCount(RemoveFaces(hollow, RoundFaces(hollow, 10)).shape), 13);

  const TopoDS_Shape open = HollowBetween(outer, {FaceAt(outer, 50, 30, 40)}, 0, 2).shape;
  EXPECT_THROW(RemoveFaces(open, RoundFaces(open, 8)), KernelFailure) << "nor does the hollow close over";

  // Nor do curved sides that come together only behind the outer wall.
  const TopoDS_Shape lens =
      Boolean(BooleanKind::Intersection, Cylinder({0, 35, 0}, 50, 20), Cylinder({0, -35, 0}, 50, 20)).shape;
  // Half the length of the block. Without the end wall of the room its sides meet at 35.7: outside
  // a block that ends at 32, inside one that ends at 37.
  for (const double wall : {32, 37}) {
    gp_Trsf place;
    place.SetTranslation({-wall, -17, -5});
    const TopoDS_Shape block = Block(2 * wall, 34, 30).Moved(place);
    place.SetTranslation({-30, -17, -5});
    const TopoDS_Shape room = Boolean(BooleanKind::Intersection, lens, Block(60, 34, 30).Moved(place)).shape;
    const TopoDS_Shape vessel = Boolean(BooleanKind::Difference, block, room).shape;
    const std::vector<TopoDS_Face> end = {FaceAt(vessel, 30, 0, 10)};
    if (wall > 35) {
      // Six faces outside and six inside, less the one end.
      EXPECT_EQ(FaceCount(RemoveFaces(vessel, end).shape), 11);
      continue;
    }
    EXPECT_THROW(RemoveFaces(vessel, end), CrossingFailure);
    // It does not hold others back.
    const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, vessel, Cylinder({28, 13, -6}, 1, 40)).shape;
    std::vector<TopoDS_Face> faces = RoundFaces(drilled, 1), left;
    faces.push_back(FaceAt(drilled, 30, 0, 10));
    EXPECT_EQ(FaceCount(RemoveFaces(drilled, faces, &left).shape), FaceCount(vessel));
    // Just the end of the room stays; the hole went although both were asked for at once.
    EXPECT_EQ(left.size(), 1u);
  }
}

// A strip lies on the top of a block and ends over its round. Without that, nothing is left of the strip's underside.
TEST(RemoveFaces, ARoundGoesBelowWhatHangsOverIt) {
  const TopoDS_Shape plain = Block(40, 40, 10), block = Fillet(plain, {{{EdgeAt(plain, 40, 20, 10)}, 1}}).shape;
  // The round begins at x 39. The first strip ends above it, the second just over the block's
  // edge, the third 5 beyond that.
  for (const double end : {39.5, 40., 45.}) {
    const TopoDS_Shape strip = BRepPrimAPI_MakeBox(gp_Pnt(20, 15, 10), gp_Pnt(end, 25, 12)).Solid();
    const TopoDS_Shape solid = Join({block, strip}).shape;
    EXPECT_NEAR(Volume(RemoveFaces(solid, RoundFaces(solid, 1)).shape), 16000 + 20 * (end - 20), 1e-3) << end;
    // The longest strip keeps an underside from 40 to 45 that still hangs free. For the others
    // that face vanishes with the round, so the strict call has to refuse.
    if (end > 40) continue;
    EXPECT_THROW(RemoveFaces(solid, RoundFaces(solid, 1), nullptr, true), KernelFailure) << "it could not come back";
  }
}

TEST(RemoveFaces, NamesWhatCannotGo) {
  const TopoDS_Shape plain = Block(100, 60, 40);
  const TopoDS_Face side = FaceAt(plain, 0, 30, 20);
  try {
    RemoveFaces(plain, {side});
    FAIL() << "a side of a block cannot go";
  } catch (const KernelFailure& failure) {
    // The exception has to name the face at fault, and the same face that was passed in, so that a
    // caller can point to it.
    ASSERT_EQ(failure.culprits.size(), 1u);
    EXPECT_TRUE(failure.culprits[0].IsSame(side));
  }
  // What can go goes when that is asked for.
  const TopoDS_Shape holed = Boolean(BooleanKind::Difference, plain, Cylinder({30, 30, -1}, 5, 50)).shape;
  // With a list for what stays, the hole closes and only the side of the block ends up in it.
  std::vector<TopoDS_Face> left;
  const TopoDS_Shape result =
      RemoveFaces(holed, {FaceAt(holed, 0, 30, 20), FaceAt(holed, 30, 25, 20), FaceAt(holed, 30, 35, 20)}, &left).shape;
  EXPECT_NEAR(Volume(result), 240000, 0.001);
  ASSERT_EQ(left.size(), 1u);
  EXPECT_TRUE(left[0].IsSame(FaceAt(holed, 0, 30, 20)));
  EXPECT_THROW(RemoveFaces(holed, {FaceAt(holed, 30, 25, 20)}), KernelFailure);  // half of a hole
  EXPECT_THROW(RemoveFaces(plain, {FaceAt(holed, 30, 25, 20)}), KernelFailure);  // of another solid
}

// Its rounds have taken the whole ends of the walls and the floor there: without them, the faces around would close
// below the floor.
TEST(RemoveFaces, ATrayThatIsOpenAtASideKeepsItsFloor) {
  // Rounds the four upright edges, two of them at the given far end, and then the foot. One foot
  // edge is enough, as the chain runs around the round corners. For the room the far end is 120,
  // well outside the tray.
  const auto rounded = [](const TopoDS_Shape& block, double far, double radius, double foot) {
    std::vector<TopoDS_Edge> uprights;
    const Bnd_Box box = BoxOf(block);
    const gp_Pnt low = box.CornerMin(), high = box.CornerMax();
    for (const double x : {low.X(), far})
      for (const double y : {low.Y(), high.Y()}) uprights.push_back(EdgeAt(block, x, y, 15));
    const TopoDS_Shape round = Fillet(block, {{uprights, radius}}).shape;
    return Fillet(round, {{{EdgeAt(round, 40, low.Y(), low.Z())}, foot}}).shape;
  };
  const TopoDS_Shape room = BRepPrimAPI_MakeBox(gp_Pnt(3, 3, 3), gp_Pnt(120, 57, 40)).Shape();
  // The room reaches from 3 to beyond the block at x 80, which opens the tray there. Walls and
  // floor are 3 thick, and the inner radius 7 = 10 - 3 shares its axis with the outer one.
  const TopoDS_Shape tray =
      Boolean(BooleanKind::Difference, rounded(Block(80, 60, 30), 80, 10, 5), rounded(room, 120, 7, 2)).shape;
  std::vector<TopoDS_Face> rounds = RoundFaces(tray), left;
  std::erase_if(rounds, [](const TopoDS_Face& face) {  // that run into the inner sides
    const gp_Pnt inside = PointAt(face, InnerParameter(face));
    return inside.X() > 70 && inside.Z() > 6;
  });
  // Starts with the volume of the tray, so a refusal of everything passes as well. What must not
  // happen is a result with less material, as when the floor is lost.
  double after = Volume(tray);
  try {
    after = Volume(RemoveFaces(tray, rounds, &left).shape);
  } catch (const KernelFailure&) {  // they may all have to stay
  }
  EXPECT_GE(after, Volume(tray));
}

// A nut whose corners one cone has cut, just up to the sides or further in.
TEST(RemoveFaces, ASurfaceDoesNotCloseTheGapInItself) {
  // The square has corners 10 from the axis and sides at 10 / sqrt(2) = 7.07. A cone that ends at
  // 7.9 cuts only the corners, in separate pieces. One that ends at 6 also cuts the sides near the
  // top and runs all around.
  const auto nut = [](double top) {
    gp_Trsf turn;
    turn.SetRotation(gp::OZ(), 0.3);  // away from the seam
    const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp::XOY(), 19, top, 10).Shape().Moved(turn);
    return Boolean(BooleanKind::Intersection, Prism({{10, 0, 0}, {0, 10, 0}, {-10, 0, 0}, {0, -10, 0}}, 10), cone)
        .shape;
  };
  for (const double top : {7.9, 6.}) {
    const TopoDS_Shape solid = nut(top);
    EXPECT_THROW(RemoveFaces(solid, {FaceAt(solid, 0, 0, 10)}), KernelFailure) << "not up to the tip, nor for ever";
  }
  const TopoDS_Shape around = nut(6), apart = nut(7.9);
  ASSERT_EQ(RoundFaces(around).size(), 2u);
  EXPECT_THROW(RemoveFaces(around, {RoundFaces(around)[0]}), KernelFailure) << "the other half would take its place";
  // Here each corner has a piece of its own. The flat sides meet again at the sharp corner, which
  // adds material.
  EXPECT_GT(Volume(RemoveFaces(apart, {RoundFaces(apart)[0]}).shape), Volume(apart) + 1);
}

// As the kernel's remover does when it merges faces.
void WriteIntoEdges(const TopoDS_Shape& solid) {
  for (const TopoDS_Face& face : RoundFaces(solid))
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
      double first = 0, last = 0;
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
      BRep_Builder().UpdateEdge(edge, Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(0, 1))), face, 1e-7);
    }
}

// Its sides can only meet outside, those of a boss only inside.
// The round is eight times as broad as it is long, and the free-form side ends where it began.
TEST(RemoveFaces, ARoundGoesFromTheCornerOfAThinSheet) {
  TColgp_Array1OfPnt poles(1, 4);
  poles(1) = {40, 0, 0}, poles(2) = {46, 10, 0}, poles(3) = {44, 20, 0}, poles(4) = {40, 30, 0};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)).Edge());
  // The three straight sides close the outline that the curve opened. They follow on from its end,
  // so each edge meets the one before.
  for (const auto& [from, to] : {std::pair(gp_Pnt(40, 30, 0), gp_Pnt(0, 30, 0)),
                                 {gp_Pnt(0, 30, 0), gp_Pnt(0, 0, 0)},
                                 {gp_Pnt(0, 0, 0), gp_Pnt(40, 0, 0)}})
    outline.Add(BRepBuilderAPI_MakeEdge(from, to).Edge());
  const TopoDS_Shape sheet =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 0.5)).Shape();
  // The sheet is 0.5 thick and the radius is 3. The round sits where the curved side ends.
  const TopoDS_Shape round = Fillet(sheet, {{{EdgeAt(sheet, 40, 30, 0.25)}, 3}}).shape;
  // As splines the surfaces have bounds, so the curved side stops where the round took over and
  // must be continued to the corner.
  const TopoDS_Shape solid = ToNormalForm(BRepBuilderAPI_NurbsConvert(round).Shape()).shape;
  const KernelResult sharp = RemoveFaces(solid, {FaceAt(solid, 39.86, 29.31, 0.25)});
  EXPECT_TRUE(IsSolid(sharp.shape, MeasureVolume(sheet).amount, 6));
}

TEST(RemovalCheck, NoBevelTakesMoreOfTheSolidAway) {
  const TopoDS_Shape block = Block(40, 30, 20);
  const TopoDS_Shape bevelled = Chamfer(block, {{{EdgeAt(block, {20, 0, 20})}, 4}}).shape;
  const std::vector<TopoDS_Face> bevel = {FaceAt(bevelled, 20, 2, 18)};
  EXPECT_TRUE(FillsGap(bevel, FacesExchanged(bevelled, block)));
  // A block that is 1 lower has no bevel either, but it lost its whole top layer. A check for the
  // missing face alone would accept it.
  EXPECT_FALSE(FillsGap(bevel, FacesExchanged(bevelled, Block(40, 30, 19))));
}

// Where a bevel would meet a wavy top takes long to find out. The hole beside it goes.
TEST(RemoveFaces, WhatTakesLongKeepsNothingElse) {
  constexpr int Size = 14;
  TColgp_Array2OfPnt places(0, Size, 0, Size);
  for (int i = 0; i <= Size; i++)
    for (int k = 0; k <= Size; k++) places(i, k) = gp_Pnt(i, k, 20 + std::sin(i) * std::cos(k));
  // A second view on the same points that counts from 1, as the approximation expects. It does not
  // copy them, so the first array has to outlive it.
  TColgp_Array2OfPnt counted(places(0, 0), 1, Size + 1, 1, Size + 1);  // the kernel wants them so
  const Handle(Geom_BSplineSurface) top = GeomAPI_PointsToBSplineSurface(counted, 3, 3, GeomAbs_C1, 1e-2).Surface();
  const TopoDS_Shape deep = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(top, 1e-6).Face(), gp_Vec(0, 0, -20)).Shape();
  gp_Trsf lean;
  lean.SetRotation(gp_Ax1({0, 11, 20}, gp::DX()), -M_PI / 4);
  const TopoDS_Shape corner =
      BRepBuilderAPI_Transform(BRepPrimAPI_MakeBox({-9, 11, 10}, {30, 60, 50}).Solid(), lean, true);
  const TopoDS_Shape bevelled =
      Boolean(BooleanKind::Difference, ToNormalForm(deep).shape, ToNormalForm(corner).shape).shape;
  const TopoDS_Shape solid = Boolean(BooleanKind::Difference, bevelled, Cylinder({6, 6, -10}, 3, 15)).shape;
  // The hole starts below the solid and ends inside it at z 5, so its floor is added to the walls.
  std::vector<TopoDS_Face> faces = RoundFaces(solid, 3), left;
  faces.push_back(FaceAt(solid, 6, 6, 5));
  const TopoDS_Face bevel = FaceAt(solid, 10, 13, 15);
  faces.push_back(bevel);
  // The limit is not handed to any call. It works through being alive, so it needs a name and has
  // to stand until RemoveFaces is back.
  const EditEffort effort(0.3);
  RemoveFaces(solid, faces, &left);
  // Only the bevel may be left. The hole has to be gone although both were passed together and the
  // bevel used up the time.
  ASSERT_EQ(left.size(), 1);
  EXPECT_TRUE(left[0].IsSame(bevel));
}

// Between the two rounds of each step nothing is left that could run on: without one of them, the side would fold back
// onto the other.
TEST(RemoveFaces, AStepThatIsAllRoundStays) {
  BRepBuilderAPI_MakeWire outline;
  const auto line = [&](const gp_Pnt& from, const gp_Pnt& to) { outline.Add(BRepBuilderAPI_MakeEdge(from, to)); };
  // Draws a quarter circle of radius 1. The direction of the axis decides which way round it goes
  // from one point to the other; with the wrong one the edge would be the other three quarters.
  const auto arc = [&](const gp_Pnt& centre, bool isLeft, const gp_Pnt& from, const gp_Pnt& to) {
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Circ({centre, isLeft ? gp::DZ() : -gp::DZ()}, 1), from, to));
  };
  line({0, 10, 0}, {0, 0, 0}), line({0, 0, 0}, {10, 0, 0});
  // The first arc falls from y 0 to -1 and the second from -1 to -2. They meet at x 11, both
  // running straight down, and there is no flat piece between them.
  arc({10, -1, 0}, false, {10, 0, 0}, {11, -1, 0}), arc({12, -1, 0}, true, {11, -1, 0}, {12, -2, 0});
  line({12, -2, 0}, {18, -2, 0});
  arc({18, -1, 0}, true, {18, -2, 0}, {19, -1, 0}), arc({20, -1, 0}, false, {19, -1, 0}, {20, 0, 0});
  line({20, 0, 0}, {30, 0, 0}), line({30, 0, 0}, {30, 10, 0}), line({30, 10, 0}, {0, 10, 0});
  const TopoDS_Shape plate =
      ToNormalForm(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10))).shape;
  std::vector<TopoDS_Face> left;
  // None of the rounds can go. With nothing done at all, the call throws even though a list was
  // passed.
  EXPECT_THROW(RemoveFaces(plate, RoundFaces(plate), &left), KernelFailure);
}

// Each is a few edges of the two large ends of the wheel, and all of them are judged at once.
TEST(RemoveFaces, RoundsBetweenTheTeethOfAWheelGoInOnePass) {
  constexpr int Teeth = 60;
  constexpr double Inner = 40, Outer = 42, Radius = 0.5, Height = 5;
  const auto wheel = [](double radius) {
    // The round's centre is at Inner + radius, turned from the tooth's flank so that it lies one
    // radius beside it: asin(0.5 / 40.5) is about 0.0123 rad. The foot, about 40.497, is where the
    // round touches the flank.
    const double turn = std::asin(radius / (Inner + radius)), foot = (Inner + radius) * std::cos(turn);
    BRepBuilderAPI_MakeWire outline;
    for (int i = 0; i < Teeth; i++) {
      const double from = 2 * M_PI * i / Teeth, to = from + M_PI / Teeth, next = from + 2 * M_PI / Teeth;
      const auto at = [](double away, double angle) {
        return gp_Pnt(away * std::cos(angle), away * std::sin(angle), 0);
      };
      const auto arc = [&](const gp_Pnt& centre, double size, const gp_Pnt& first, const gp_Pnt& last) {
        // With radius 0 the rounds shrink to points, which the kernel cannot make an edge of.
        // Skipping them lets the same function draw the sharp wheel.
        if (first.Distance(last) < 1e-9) return;
        outline.Add(BRepBuilderAPI_MakeEdge(gp_Circ({centre, gp::DZ()}, size), first, last));
      };
      arc(at(Inner + radius, from + turn), radius, at(foot, from), at(Inner, from + turn));
      arc(gp::Origin(), Inner, at(Inner, from + turn), at(Inner, to - turn));
      arc(at(Inner + radius, to - turn), radius, at(Inner, to - turn), at(foot, to));
      outline.Add(BRepBuilderAPI_MakeEdge(at(foot, to), at(Outer, to)));
      arc(gp::Origin(), Outer, at(Outer, to), at(Outer, next));
      outline.Add(BRepBuilderAPI_MakeEdge(at(Outer, next), at(foot, next)));
    }
    return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, Height)).Shape();
  };
  const TopoDS_Shape rounded = ToNormalForm(wheel(Radius)).shape;
  const std::vector<TopoDS_Face> rounds = RoundFaces(rounded, Radius);
  ASSERT_EQ(rounds.size(), 2 * Teeth);
  // All 120 rounds have to be done within this limit. Judging them one by one, each against the
  // large ends, would cost far more.
  const EditEffort effort(1);
  std::vector<TopoDS_Face> left;
  EXPECT_NEAR(Volume(RemoveFaces(rounded, rounds, &left).shape), Volume(wheel(0)), 1e-6);
  EXPECT_TRUE(left.empty());
}

// Their flanks are drawn as splines, and only down to where the rounds begin.
TEST(RemoveFaces, RoundsGoFromTheFeetOfBentTeeth) {
  constexpr int Teeth = 10;
  constexpr double Pitch = 4, Foot = 2, High = 3, Long = Teeth * Pitch, Wide = 5;
  // Bent inwards towards its top.
  const auto flankAt = [](double x, int side, double height) {
    return gp_Pnt(x + side * (Foot / 2 - 0.05 * height * height), height, 0);
  };
  const auto rack = [&](double radius) {
    BRepBuilderAPI_MakeWire outline;
    // Starts at the origin, the default of a point, which is also where the last corner returns to
    // and closes the outline.
    gp_Pnt last;
    const auto lineTo = [&](const gp_Pnt& next) {
      outline.Add(BRepBuilderAPI_MakeEdge(last, next));
      last = next;
    };
    const auto addFlank = [&](double x, int side) {
      TColgp_Array1OfPnt poles(1, 3);
      poles(1) = flankAt(x, side, radius), poles(3) = flankAt(x, side, High);
      // The middle pole is where the tangents at both ends meet, which makes the curve follow
      // flankAt exactly. With radius 0.5 the half widths are 0.9875 and 0.55 at the ends and
      // 0.9875 - 0.0625 = 0.925 here.
      poles(2) = gp_Pnt(poles(1).X() - side * 0.05 * radius * (High - radius), (radius + High) / 2, 0);
      outline.Add(BRepBuilderAPI_MakeEdge(Handle(Geom_Curve)(new Geom_BezierCurve(poles))));
    };
    // Draws the arc from the flank down to the ground. The straight piece before a tooth has to
    // reach the arc first; after a tooth the next line starts at the arc's end. With radius 0 both
    // ends are the foot, and the arc is left out.
    const auto addRound = [&](double x, int side) {
      const gp_Pnt above = flankAt(x, side, radius), foot = flankAt(x, side, 0);
      const gp_Pnt beside = foot.Translated({side * radius, 0, 0});
      const gp_Pnt middle = foot.Translated({side * 0.3 * radius, 0.3 * radius, 0});
      if (side < 0) lineTo(beside);
      if (radius > 0) outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(above, middle, beside).Value()));
      last = beside;
    };
    for (int i = 0; i < Teeth; i++) {
      const double x = (i + 0.5) * Pitch;
      addRound(x, -1), addFlank(x, -1);
      // Continues from the top of the left flank, as the flank and the arc were added without
      // moving the pen there.
      last = flankAt(x, -1, High);
      lineTo(flankAt(x, 1, High));
      addFlank(x, 1), addRound(x, 1);
    }
    for (const gp_Pnt& corner : {gp_Pnt(Long, 0, 0), gp_Pnt(Long, -3, 0), gp_Pnt(0, -3, 0), gp_Pnt(0, 0, 0)})
      lineTo(corner);
    return ToNormalForm(
               BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, Wide)).Shape())
        .shape;
  };
  const TopoDS_Shape rounded = rack(0.5);
  std::vector<TopoDS_Face> rounds = RoundFaces(rounded);
  // The flanks are curved too and would be picked with the rounds. The radius cannot tell them
  // apart here, since an arc through three points beside a bent flank is not exactly 0.5.
  std::erase_if(rounds, [](const auto& face) { return BRepAdaptor_Surface(face).GetType() != GeomAbs_Cylinder; });
  ASSERT_EQ(rounds.size(), 2 * Teeth);
  const EditEffort effort(1);
  std::vector<TopoDS_Face> left;
  EXPECT_NEAR(Volume(RemoveFaces(rounded, rounds, &left).shape), Volume(rack(0)), 1e-3);
  EXPECT_TRUE(left.empty());
}

TEST(InputGuard, PutsEdgesBackThatWereWrittenTo) {
  const TopoDS_Shape rod = Cylinder({0, 0, 0}, 10, 20);
  {
    // The guard has to exist before anything is written, as it can only restore what it has seen.
    // Leaving the block ends it and puts the edges back.
    const InputGuard guard(rod);
    WriteIntoEdges(rod);
    ASSERT_FALSE(IsValid(rod));
  }
  EXPECT_TRUE(IsValid(rod)) << "after a refusal";
  KernelResult outcome;
  outcome.shape = rod;
  InputGuard guard(rod);
  WriteIntoEdges(rod);
  // Now the outcome is to be kept. The rod gets its old edges back, and the outcome keeps the
  // changed ones without sharing them, which is why it stays invalid.
  outcome = guard.Separated(outcome);
  EXPECT_TRUE(IsValid(rod));
  EXPECT_FALSE(IsValid(outcome.shape)) << "it goes its own way";
}

TEST(BordersOnPlanes, AreStoredForAWhile) {
  const TopoDS_Shape prism = Prism({{0, 0, 0}, {30, 0, 0}, {0, 20, 0}}, 10);
  // For an edge on a plane the kernel can work out the image by projection, so getting a curve
  // proves nothing. The flag tells whether it is really stored.
  const auto areStored = [&] {
    bool all = true;
    for (const TopoDS_Shape& face : CellsOf(prism, TopAbs_FACE))
      for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
        double first = 0, last = 0;
        bool isStored = false;
        BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), TopoDS::Face(face), first, last, &isStored);
        all = all && isStored;
      }
    return all;
  };
  ASSERT_FALSE(areStored());
  {
    // A prism with straight sides has only plane faces, so each border falls under this. The
    // images last as long as the object does.
    const BordersOnPlanes stored({prism});
    EXPECT_TRUE(areStored());
  }
  EXPECT_FALSE(areStored());
}

TEST(RemoveFaces, ASolidDoesNotFallApart) {
  const TopoDS_Shape eyes =
      Boolean(BooleanKind::Union, Cylinder({0, 0, 0}, 10, 20), Cylinder({40, 0, 0}, 10, 20)).shape;
  gp_Trsf shift;
  shift.SetTranslation({5, -3, 5});
  const TopoDS_Shape rod = Boolean(BooleanKind::Union, eyes, Block(30, 6, 10).Moved(shift)).shape;
  // The four long sides of a bar from x 5 to 35. It is the only link between the two cylinders, so
  // without it there would be two solids.
  const std::vector<TopoDS_Face> bar = {FaceAt(rod, 20, -3, 10), FaceAt(rod, 20, 3, 10), FaceAt(rod, 20, 0, 5),
                                        FaceAt(rod, 20, 0, 15)};
  EXPECT_THROW(RemoveFaces(rod, bar), KernelFailure);
}

// Four pieces of the ring meet in the hole. Its floor could also run through the whole ring.
TEST(RemoveFaces, APipeGoesFromThePoleOfABall) {
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(30).Solid();
  for (const bool isHollow : {false, true}) {
    // What has to come back: the full ball, or a shell between 27 and 30. The inner ball is cut
    // again after the pipe is joined on, as the pipe's lower end reaches into it.
    const TopoDS_Shape hull = isHollow ? BRepAlgoAPI_Cut(ball, BRepPrimAPI_MakeSphere(27).Solid()).Shape() : ball;
    const TopoDS_Shape fused = BRepAlgoAPI_Fuse(ball, Cylinder({0, 0, 20}, 8, 30)).Shape();
    const TopoDS_Shape outside = isHollow ? BRepAlgoAPI_Cut(fused, BRepPrimAPI_MakeSphere(27).Solid()).Shape() : fused;
    const TopoDS_Shape pipe = ToNormalForm(BRepAlgoAPI_Cut(outside, Cylinder({0, 0, 10}, 6, 60)).Shape()).shape;
    std::vector<TopoDS_Face> stub;
    for (const TopoDS_Shape& face : CellsOf(pipe, TopAbs_FACE))
      if (FormOf(TopoDS::Face(face)).kind != SurfaceKind::Sphere) stub.push_back(TopoDS::Face(face));
    std::vector<TopoDS_Face> left;
    const TopoDS_Shape closed = RemoveFaces(pipe, stub, &left).shape;
    EXPECT_TRUE(left.empty());
    EXPECT_NEAR(Volume(closed), Volume(hull), 0.01);
  }
}

TEST(RemoveFaces, AHoleInARingIsFilledWithItsFloor) {
  const TopoDS_Shape ring = BRepPrimAPI_MakeTorus(40, 12).Solid();
  // The bore starts at the middle of the tube and goes outwards, so it ends at a flat floor inside
  // the ring. Only its wall is named below, and the floor has to go with it.
  const TopoDS_Shape drilled = ToNormalForm(BRepAlgoAPI_Cut(ring, Cylinder({40, 0, 0}, 6, 40, gp::DX())).Shape()).shape;
  std::vector<TopoDS_Face> wall;
  for (const TopoDS_Shape& face : CellsOf(drilled, TopAbs_FACE))
    if (FormOf(TopoDS::Face(face)).kind == SurfaceKind::Cylinder) wall.push_back(TopoDS::Face(face));
  const TopoDS_Shape filled = RemoveFaces(drilled, wall).shape;
  EXPECT_TRUE(IsValid(filled));
  EXPECT_NEAR(Volume(filled), Volume(ring), 0.01);
}

// A round between the moved side and the next one ends at the ground: what stands there is no pin in it.
TEST(FormsInRounds, AreNoneWhereTheRoundOnlyEnds) {
  gp_Trsf place;
  place.SetTranslation({4.5, 4.5, 2});
  const TopoDS_Shape sharp = Boolean(BooleanKind::Union, Block(40, 40, 2), Block(31, 31, 5).Moved(place)).shape;
  BRepFilletAPI_MakeFillet corner(sharp);
  corner.Add(5, EdgeAt(sharp, 40, 40, 1));
  const TopoDS_Shape lid = corner.Shape();
  int asked = 0;
  // Counts how often it is asked and hands the solid back unchanged. Zero calls show that the
  // answer was given before any change was tried.
  const auto change = [&](const KernelResult& bare) { return asked++, bare; };
  EXPECT_FALSE(ChangePastForms(lid, {FaceAt(lid, 40, 20, 1)}, {1, 0, 0}, {}, change));
  EXPECT_EQ(asked, 0);
}

TEST(RemoveFaces, LeavesWiresBesideTheSolid) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, {50, 0, 40})}, 5}}).shape;
  const TopoDS_Shape wire = BRepBuilderAPI_MakePolygon(gp_Pnt(200, 0, 0), gp_Pnt(210, 0, 0), gp_Pnt(210, 10, 0)).Wire();
  // The wire shares nothing with the solid. It has to come through as the very same wire, not as a
  // copy.
  const TopoDS_Shape sharp = RemoveFaces(CompoundOf({round, wire}), {FaceAt(round, 50, 1.5, 38.5)}).shape;
  EXPECT_NEAR(Volume(sharp), 240000, 1e-3);
  EXPECT_TRUE(CellsIn(sharp, TopAbs_WIRE).Contains(wire));
}

}  // namespace

// The cross hole touches the tip of the countersink, where the kernel crept along their crossing for minutes.
TEST(RemoveFaces, EndsSoonWhereACylinderRunsThroughTheTipOfACone) {
  TopoDS_Shape solid = Block(40, 20, 53);
  // The cone narrows by 1 for each 1 of height, from radius 3 at z 51 to a tip at z 48. The cross
  // hole has its axis at z 45 and radius 3, so its highest line passes exactly through that tip.
  for (const TopoDS_Shape& hole : {BRepPrimAPI_MakeCylinder(gp_Ax2({20, 10, -1}, gp::DZ()), 3, 60).Shape(),
                                   BRepPrimAPI_MakeCone(gp_Ax2({20, 10, 51}, gp::DZ()), 3, 5, 2).Shape(),
                                   BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 10, 45}, gp::DX()), 3, 60).Shape()})
    solid = Boolean(BooleanKind::Difference, solid, hole).shape;
  std::vector<TopoDS_Face> bore = RoundFaces(solid, 3);
  // The cross hole has radius 3 as well. Only cylinders whose axis is upright belong to the bore.
  std::erase_if(bore, [](const TopoDS_Face& face) {
    const SurfaceForm form = FormOf(face);
    return form.kind != SurfaceKind::Cylinder || !form.frame.Direction().IsParallel(gp::DZ(), 0.1);
  });
  // Two holes of the same radius on crossing axes part each other completely, so the bore has a
  // piece above and one below, each in two halves.
  ASSERT_EQ(bore.size(), 4);
  const std::clock_t start = std::clock();
  EXPECT_THROW(RemoveFaces(solid, bore), KernelFailure);
  // Measures processor time, not time on the clock, so a busy machine does not fail the test.
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}
