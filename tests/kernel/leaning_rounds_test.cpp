// Flat sides that lean or turn below their rounds. These roll along the sides as they are then, with their radius.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <numbers>

#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

const gp_Pnt Middle(40, 15, 10);  // of the side that leans

gp_Trsf Lean(const gp_Dir& axis, double degrees) {
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1(Middle, axis), degrees * std::numbers::pi / 180);
  return turn;
}

// A block with rounds along its uprights and around its top. A countersink cuts through those of one edge.
TopoDS_Shape RoundedBlock(const gp_Trsf& lean, double upright, double rim) {
  const TopoDS_Shape beyond = BRepPrimAPI_MakeBox(gp_Pnt(40, -50, -50), gp_Pnt(140, 80, 70)).Solid();
  TopoDS_Shape solid = BRepAlgoAPI_Cut(Block(60, 30, 20), BRepBuilderAPI_Transform(beyond, lean, true).Shape());
  const auto round = [&](double radius, const std::vector<gp_Pnt>& edges) {
    BRepFilletAPI_MakeFillet rounds(solid);
    for (const gp_Pnt& edge : edges) rounds.Add(radius, EdgeAt(solid, edge));
    solid = rounds.Shape();
  };
  const std::vector<gp_Pnt> uprights = {{40, 0, 10}, {40, 30, 10}}, top = {{40, 15, 20}, {20, 0, 20}, {20, 30, 20}};
  if (upright == rim) {
    round(rim, {uprights[0], uprights[1], top[0], top[1], top[2]});
  } else {
    round(upright, uprights);
    round(rim, {top[0]});
  }
  const TopoDS_Shape sink = Cylinder({20, 0, 18}, 4, 10, {0, -1, 1});
  return ToNormalForm(BRepAlgoAPI_Cut(solid, sink)).shape;
}

// The end of a plate: two arcs, the narrow one of which touches the long side, and the wide one a slope. `out` is how
// far that stands out.
TopoDS_Shape RoundEnd(double out) {
  constexpr double Narrow = 8, Wide = 12, Slope = -std::numbers::pi / 3;
  const gp_Vec across(std::cos(Slope), std::sin(Slope), 0), along(across.Y(), -across.X(), 0);
  const double turn = Slope - std::acos((out - 0.7) / (Wide - Narrow));  // to the centre of the wide one
  const gp_Pnt centre(4 * std::cos(turn), 4 * std::sin(turn), 0);
  const gp_Pnt top(0, Narrow, 0), joint(-Narrow * std::cos(turn), -Narrow * std::sin(turn), 0),
      foot = centre.Translated(across * Wide), end = foot.Translated(along * ((foot.Y() + 30) / -along.Y()));
  const gp_Vec onward(joint.Y(), -joint.X(), 0);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(top, gp_Vec(1, 0, 0), joint).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(joint, onward, foot).Value()));
  const gp_Pnt corners[] = {foot, end, {-50, -30, 0}, {-50, Narrow, 0}, top};
  for (int i = 0; i < 4; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  return ToNormalForm(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 5))).shape;
}

}  // namespace

TEST(LeaningRounds, RollAlongTheirSidesAsTheyAreThen) {
  const struct {
    gp_Dir axis;
    double degrees, upright, rim;
  } cases[] = {{gp::DZ(), 0.5, 3, 3},
               {gp::DY(), -0.5, 3, 3},
               {gp::DZ(), -3, 5, 2},
               {gp::DY(), 3, 5, 2},
               {gp_Dir(0, 1, 1), 0.5, 5, 2}};
  for (const auto& [axis, degrees, upright, rim] : cases) {
    const TopoDS_Shape block = RoundedBlock({}, upright, rim), wanted = RoundedBlock(Lean(axis, degrees), upright, rim);
    const KernelResult leaning = MoveFaces(block, {FaceAt(block, Middle)}, Lean(axis, degrees), true);
    EXPECT_TRUE(IsSolid(leaning.shape, Volume(wanted), FaceCount(wanted))) << degrees << " " << upright;
  }
}

// The balls in its corners touch it where they have their poles.
TEST(LeaningRounds, KeepTheirBallsWholeInTheCornersOfATop) {
  const gp_Pnt top(20, 15, 20);
  const auto block = [&](const gp_Trsf& lean) {
    const TopoDS_Shape above = BRepPrimAPI_MakeBox(gp_Pnt(-50, -50, 20), gp_Pnt(90, 80, 70)).Solid();
    const TopoDS_Shape cut = BRepAlgoAPI_Cut(Block(40, 30, 30), BRepBuilderAPI_Transform(above, lean, true).Shape());
    BRepFilletAPI_MakeFillet rounds(cut);
    for (const gp_Pnt& edge : {gp_Pnt(0, 0, 10), gp_Pnt(40, 0, 10), gp_Pnt(40, 30, 10), gp_Pnt(0, 30, 10),
                               gp_Pnt(20, 0, 20), gp_Pnt(40, 15, 20), gp_Pnt(20, 30, 20), gp_Pnt(0, 15, 20)})
      rounds.Add(2, EdgeAt(cut, edge));
    return ToNormalForm(rounds.Shape()).shape;
  };
  const TopoDS_Shape level = block({});
  for (const double angle : {0.01, -0.01, 0.1}) {
    gp_Trsf lean;
    lean.SetRotation(gp_Ax1(top, gp::DX()), angle);
    const KernelResult leaning = MoveFaces(level, {FaceAt(level, top)}, lean, true);
    EXPECT_TRUE(IsSolid(leaning.shape, Volume(block(lean)), 18)) << angle;
  }
}

// Else the rounds of a plate would get another radius.
TEST(LeaningRounds, AreNoneWhereTheirSideHasNoRoomForThem) {
  const TopoDS_Shape plate = RoundEnd(0);
  const gp_Vec across(0.5, -std::sqrt(0.75), 0);
  const auto moved = [&](double by) {
    gp_Trsf way;
    way.SetTranslation(across * by);
    return MoveFaces(plate, {FaceAt(plate, {-10, -20, 2.5})}, way, true).shape;
  };
  EXPECT_TRUE(IsSolid(moved(1), Volume(RoundEnd(1)), 8));
  EXPECT_THROW(moved(5), KernelFailure);
}
