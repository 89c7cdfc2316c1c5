/*
 * Takes rounded edges off a solid, moves a face of the sharp body and puts the rounds back, then
 * compares volume, face count and identity with hand-computed values. Most tests build a body with
 * Filleted and pass it to MoveUnderFillets; the others query LiftedFillets directly about what it
 * lifted, or expect a KernelFailure.
 */
#include <gtest/gtest.h>

#include "CombineKernel.h"
#include "KernelSolids.h"
#include "RefilletKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"

using namespace kernel_test;

namespace {

// One ribbon per edge, yet a single Fillet call, so edges that share a corner are rounded
// together. Nest two calls to lay a later round over an earlier one; the points must then lie on
// edges of the already rounded body.
TopoDS_Shape Filleted(const TopoDS_Shape& body, std::initializer_list<gp_Pnt> edges, double radius) {
  std::vector<FilletRibbon> ribbons;
  for (const gp_Pnt& edge : edges) ribbons.push_back({{EdgeAt(body, edge)}, radius});
  return Fillet(body, ribbons).shape;
}

// The face belongs to the rounded body, while MoveFaces needs one of the bare body, so Follow
// translates it first.
KernelResult MoveUnderFillets(const TopoDS_Shape& body, const TopoDS_Face& face, const gp_Vec& by) {
  gp_Trsf motion;
  motion.SetTranslation(by);
  LiftedFillets fillets(body, {face});
  return fillets.PutBack(MoveFaces(fillets.Bare().shape, fillets.Follow({face}), motion));
}

TEST(LiftedFillets, ComeBackAfterTheMove) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // A round of radius r takes r² · (1 - π/4) per mm: 25 · 0.2146 · 100 = 536.505 for one edge.
  // Upright rounds grow with the block, hence the second terms: 53.650 and 214.602 are 10 mm more
  // at radius 5 and 10.
  const struct {
    const char* name;
    TopoDS_Shape body;
    double volume;  // with the top 10 mm higher
  } cases[] = {
      {"one edge", Filleted(block, {{50, 0, 40}}, 5), 300000 - 536.505},
      {"corner", Filleted(block, {{50, 0, 40}, {100, 30, 40}, {100, 0, 20}}, 5), 300000 - 1052.084 - 53.650},
      {"later over earlier", Filleted(Filleted(block, {{100, 0, 20}}, 10), {{50, 0, 40}}, 3),
       300000 - 1157.111 - 214.602},
      {"mitre", Filleted(block, {{50, 0, 40}, {100, 30, 40}}, 5), 300000 - 846.424},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.name);
    const KernelResult result = MoveUnderFillets(one.body, FaceAt(one.body, {50, 30, 40}), {0, 0, 10});
    EXPECT_TRUE(IsSolid(result.shape, one.volume, FaceCount(one.body)));
  }
}

TEST(LiftedFillets, KeepTheCourseOfTheirRadius) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // The radius runs from 4 to 8 along the edge, so putting it back the wrong way round would swap
  // the ends.
  for (TopAbs_Orientation way : {TopAbs_FORWARD, TopAbs_REVERSED}) {
    const TopoDS_Edge edge = TopoDS::Edge(EdgeAt(block, {50, 0, 40}).Oriented(way));
    const TopoDS_Shape body = Fillet(block, {{{edge}, 0, {{0, 4}, {1, 8}}}}).shape;
    const TopoDS_Shape moved = MoveUnderFillets(body, FaceAt(body, {50, 30, 40}), {0, 0, 10}).shape;
    // The strip's border on the top lies as far from the old edge as the radius is long.
    for (double x : {1.0, 99.0}) {
      const double before =
          NearestPoints(FaceAt(body, {50, 40, 40}), BRepBuilderAPI_MakeVertex({x, 0, 40}).Shape()).distance;
      const double after =
          NearestPoints(FaceAt(moved, {50, 40, 50}), BRepBuilderAPI_MakeVertex({x, 0, 50}).Shape()).distance;
      EXPECT_NEAR(after, before, 0.01);
    }
  }
}

TEST(LiftedFillets, LeaveOtherFacesAlone) {
  const TopoDS_Shape body = Filleted(Block(100, 60, 40), {{50, 0, 40}}, 5);
  const KernelResult result = MoveUnderFillets(body, FaceAt(body, {50, 30, 40}), {0, 0, 10});
  // IsSame asks for the very same face, not just an equal one.
  EXPECT_TRUE(FaceAt(result.shape, {50, 30, 0}).IsSame(FaceAt(body, {50, 30, 0})));
}

TEST(LiftedFillets, ComeBackAllAroundABracket) {
  const TopoDS_Shape bracket = Join({Block(80, 20, 50), Block(20, 80, 50)}).shape;
  std::vector<FilletRibbon> ribbons;
  for (const TopoDS_Shape& edge : CellsOf(bracket, TopAbs_EDGE)) ribbons.push_back({{TopoDS::Edge(edge)}, 3});
  const TopoDS_Shape body = Fillet(bracket, ribbons).shape;
  const KernelResult result = MoveUnderFillets(body, FaceAt(body, {10, 10, 50}), {0, 0, 10});
  EXPECT_TRUE(IsValid(result.shape));
  EXPECT_EQ(FaceCount(result.shape), FaceCount(body));
  // Five upright edges lose material and one gains it.
  const double corner = 9 * (1 - std::numbers::pi / 4);
  // The L-shaped top measures 1600 + 1600 - 400 = 2800. Five losses less one gain leave four
  // corners of about 1.93 each, so 10 mm add about 27922.7.
  EXPECT_NEAR(Volume(result.shape) - Volume(body), 10 * (2800 - 4 * corner), 0.01);
}

TEST(LiftedFillets, AreRefusedUnderAChamfer) {
  const TopoDS_Shape round = Filleted(Block(100, 60, 40), {{100, 0, 20}}, 10);
  const TopoDS_Shape body = Chamfer(round, {{{EdgeAt(round, {50, 0, 40})}, 3}}).shape;
  // The chamfer does not count as a fillet, so the one ribbon is the upright round.
  EXPECT_EQ(RecogniseFillets(body).ribbons.size(), 1u);
  EXPECT_THROW(LiftedFillets(body, {FaceAt(body, {50, 0, 20})}), KernelFailure);
}

// The round outside reaches beyond the sharp corner inside, and only what meets goes on together.
TEST(LiftedFillets, TellHowToPutThemBack) {
  const TopoDS_Shape room = BRepPrimAPI_MakeBox(gp_Pnt(2, 2, 2), gp_Pnt(98, 58, 41)).Solid();
  TopoDS_Shape tray = Boolean(BooleanKind::Difference, Block(100, 60, 40), room).shape;
  tray = Filleted(tray, {{2, 2, 20}, {98, 2, 20}}, 5.5);
  tray = Filleted(tray, {{0, 0, 20}, {100, 0, 20}}, 7.5);
  tray = Filleted(tray, {{50, 2, 2}, {50, 58, 2}, {2, 58, 20}, {98, 58, 20}}, 1);
  const LiftedFillets fillets(tray);
  EXPECT_EQ(FaceCount(fillets.Bare().shape), 11);
  std::vector<double> radii;
  TopoDS_Shape made = fillets.Bare().shape;
  // Order matters: on the diagonal the outer round reaches 7.5 · (√2 - 1) = 3.11 inwards, past the
  // sharp inner corner at 2 · √2 = 2.83. Each step changes the body, so the edges are looked up
  // anew in it.
  for (const LiftedRound& round : fillets.Rounds()) {
    radii.push_back(std::round(10 * round.radius) / 10);
    FilletRibbon ribbon{{}, round.radius};
    for (const auto& places : round.places) ribbon.edges.push_back(EdgeAt(made, places[0]));
    made = Fillet(made, {ribbon}).shape;
  }
  EXPECT_EQ(radii, (std::vector{5.5, 7.5, 1.}));
  EXPECT_NEAR(Volume(made), Volume(tray), 0.01);
}

TEST(LiftedFillets, StayWhereNothingIsInTheWay) {
  const TopoDS_Shape body = Filleted(Block(100, 60, 40), {{50, 0, 40}}, 5);
  // The strip merely ends at this side.
  const LiftedFillets fillets(body, {FaceAt(body, {0, 30, 20})});
  EXPECT_TRUE(fillets.IsEmpty());
  EXPECT_TRUE(fillets.Bare().shape.IsSame(body));
}

TEST(LiftedFillets, RefuseWhatNoLongerFits) {
  const TopoDS_Shape body = Filleted(Block(100, 60, 40), {{50, 0, 40}}, 10);
  // Only 5 mm of height remain for a radius of 10.
  EXPECT_THROW(MoveUnderFillets(body, FaceAt(body, {50, 30, 40}), {0, 0, -35}), KernelFailure);
}

}  // namespace
