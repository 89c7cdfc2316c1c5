// Solids as files bring them that write few digits: nothing meets exactly, and still they can be edited.

#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom2d_Line.hxx>
#include <GeomProjLib.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <STEPControl_Reader.hxx>
#include <STEPControl_Writer.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <array>
#include <cmath>
#include <fstream>
#include <gp_Circ.hxx>
#include <gp_Pln.hxx>
#include <numbers>
#include <regex>
#include <sstream>

#include "BlendKernel.h"
#include "BordersKernel.h"
#include "CollisionKernel.h"
#include "CombineKernel.h"
#include "DraftKernel.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "SoundKernel.h"
#include "TemporaryFile.h"
#include "ToleranceGuard.h"

using namespace kernel_test;

namespace {

// The axis is askew to x, y and z, so that a turned solid has hardly a flat side or an edge left
// along them, and its points need many decimals. Tests turn their probe points and moves with the
// same function to find faces again after FromFile.
gp_Trsf Turned(double degrees) {
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1(gp::Origin(), gp_Dir(1, 2, 0.5)), degrees * std::numbers::pi / 180);
  return turn;
}

// The vector is given in the frame of the solid before its turn, and turned with it. With the
// default of 0 degrees it stays as it is.
gp_Trsf Shifted(double x, double y, double z, double degrees = 0) {
  gp_Trsf shift;
  shift.SetTranslation(gp_Vec(x, y, z).Transformed(Turned(degrees)));
  return shift;
}

// Turned, written to a file whose points have few decimals, and read again.
TopoDS_Shape FromFile(const TopoDS_Shape& solid, double degrees, int decimals) {
  // The translators report to this messenger. It is shared by the whole process, so its printers
  // stay cleared for the tests that run later.
  Message::DefaultMessenger()->ChangePrinters().Clear();
  const TemporaryFolder folder;
  const std::string exactFile = folder / "exact.step", roughFile = folder / "rough.step";
  STEPControl_Writer writer;
  // The last argument asks for a copy of the geometry, so the solid that is passed in stays as it
  // is and can serve as the exact one afterwards.
  writer.Transfer(BRepBuilderAPI_Transform(solid, Turned(degrees), true).Shape(), STEPControl_AsIs);
  writer.Write(exactFile.c_str());
  std::ifstream exact(exactFile);
  std::ofstream rough(roughFile);
  // Digits are cut off, not rounded: with 3 decimals 12.34567 becomes 12.345. Numbers with no more
  // digits than that stay, and an exponent behind them is kept, so 1.23456E-02 becomes 1.234E-02.
  const std::regex digits("(\\.[0-9]{" + std::to_string(decimals) + "})[0-9]+");
  // Just the lines with points are cut. Directions and radii on other lines keep their digits, so
  // planes, curves and corners each miss by another small amount, up to about 0.001 in each
  // coordinate with 3 decimals.
  for (std::string line; std::getline(exact, line);)
    rough << (line.find("CARTESIAN_POINT") == std::string::npos ? line : std::regex_replace(line, digits, "$1"))
          << "\n";
  // The reader opens the file by its name, so what the stream still holds must be written before.
  rough.close();
  STEPControl_Reader reader;
  reader.ReadFile(roughFile.c_str());
  reader.TransferRoots();
  return ToSolid(reader.OneShape()).shape;
}

}  // namespace

// A corner is shared by all shapes that hold it, so a change of its tolerance reaches the input as
// well. The guard has to give the input its old value back, while the result keeps the rougher
// corner as a cell of its own, which the history tells.
TEST(RoughSolids, CornersThatGetRougherAreNotThoseOfTheInput) {
  const TopoDS_Shape block = Block(30, 20, 10);
  const TopoDS_Shape corner = CellsOf(block, TopAbs_VERTEX).front();
  const double before = BRep_Tool::Tolerance(TopoDS::Vertex(corner));
  KernelResult result;
  {
    // The guard must exist before the corner gets rougher, since it has to know the old tolerance.
    // The braces end its life before the input is compared below.
    const ToleranceGuard tolerances(block);
    // This writes into the corner that `block` itself holds. The builder can raise a tolerance in
    // this way, but not lower it.
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 0.1);
    result.shape = block;
    result = tolerances.Separated(result);
  }
  EXPECT_EQ(BRep_Tool::Tolerance(TopoDS::Vertex(corner)), before);
  const std::vector<TopoDS_Shape> now = ImagesOf(std::vector{corner}, *result.history);
  ASSERT_EQ(now.size(), 1);
  EXPECT_EQ(BRep_Tool::Tolerance(TopoDS::Vertex(now[0])), 0.1);
  EXPECT_TRUE(IsSolid(result.shape, 6000, 6, 1e-9));
  // Three of the six sides of a block meet in a corner. They have to be new ones to hold the new
  // corner, and the other three stay shared with the input.
  EXPECT_EQ(FacesExchanged(block, result.shape).come.size(), 3) << "those around the corner";
}

// Builders exchange images of edges that they only read, and make these rougher.
TEST(RoughSolids, EdgesGetTheirImagesBackWithTheirTolerance) {
  const TopoDS_Shape rod = Cylinder({0, 0, 0}, 5, 10);
  const TopoDS_Face side = FaceAt(rod, 0, 5, 5);
  const TopoDS_Edge rim = EdgeAt(rod, 0, 5, 10);
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(rim, side, first, last);
  {
    const ToleranceGuard tolerances(rod);
    // The copy lies 0.01 farther along the axis of the rod, as the second parameter of a cylinder
    // is a length. `image` still refers to the old curve, which can so be told from the copy
    // later.
    const Handle(Geom2d_Curve) rough = Handle(Geom2d_Curve)::DownCast(image->Translated({0, 0.01}));
    // The image is exchanged within the edge's own list, as a builder would do to an edge that it
    // shares with its input. The search is for this very object, so images on other faces stay.
    for (const auto& curve : static_cast<BRep_TEdge&>(*rim.TShape()).Curves())
      if (curve->IsCurveOnSurface() && curve->PCurve() == image) curve->PCurve(rough);
    // The tolerance has to cover the 0.01 by which the image now lies beside the rim.
    BRep_Builder().UpdateEdge(rim, 0.02);
  }
  // Handles are equal when they point to the same object, so a copy with the same values would not
  // do here. The test asks for the old image itself.
  EXPECT_EQ(BRep_Tool::CurveOnSurface(rim, side, first, last), image);
  EXPECT_TRUE(IsValid(rod));
}

// Else one might cross the next border beside their corner.
TEST(RoughSolids, BordersThatGoAlongAsTheyWereAreAsRough) {
  constexpr double Rough = 2e-4;
  const TopoDS_Shape pin = Cylinder({0, 0, 0}, 5, 10);
  // The rim at the foot of the moved end gets rough in place. It must come out at z = 11 with just
  // this tolerance, neither the default one nor a greater one.
  BRep_Builder().UpdateEdge(EdgeAt(pin, 5, 0, 10), Rough);
  const TopoDS_Shape moved = MoveFaces(pin, {FaceAt(pin, 1, 1, 10)}, Shifted(0, 0, 1)).shape;
  EXPECT_DOUBLE_EQ(BRep_Tool::Tolerance(EdgeAt(moved, 5, 0, 11)), Rough);
}

// The edges of a bowed side go along at its upright end, and get longer at the one that leans.
TEST(RoughSolids, BordersThatGetLongerWithTheirSideLieOnIt) {
  TColgp_Array1OfPnt bow(1, 3);
  // The middle of this curve is at y = 20 / 4 + 26 / 2 + 20 / 4 = 23, which is where the probes
  // below look for the bowed side and its edges.
  bow(1) = gp_Pnt(0, 20, 0), bow(2) = gp_Pnt(15, 26, 0), bow(3) = gp_Pnt(30, 20, 0);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(20, 0, 0)),
                                  BRepBuilderAPI_MakeEdge(gp_Pnt(20, 0, 0), gp_Pnt(30, 20, 0)),
                                  BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(bow)),
                                  BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt(0, 0, 0)));
  const TopoDS_Shape plate = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 5));
  // Both long edges of the bowed side, at the bottom and at the top, become rough while their
  // curves stay exact. The expected volume therefore needs no allowance for them.
  for (const double z : {0, 5}) BRep_Builder().UpdateEdge(EdgeAt(plate, 15, 23, z), 1e-3);
  const TopoDS_Shape moved = MoveFaces(plate, {FaceAt(plate, 15, 23, 2.5)}, Shifted(0, 1, 0)).shape;
  // At x = 30 the moved bow is 1 above the old corner. From there the leaning side climbs by 2 for
  // each step in x and the bow falls by 0.4, so they meet 1 / 2.4 farther out. Half of that is the
  // area of the triangle, with the bow taken as straight.
  const double atTheEnd = 0.5 / 2.4;  // a triangle between the leaning side and the bow that goes on
  EXPECT_TRUE(IsSolid(moved, Volume(plate) + 5 * (30 + atTheEnd), 6));
}

// Of the round between a leaning side and the next one only its border beside the ball gets farther along its axis.
TEST(RoughSolids, RoundsMeetBesideASideThatLeans) {
  constexpr double Lean = 0.2;
  // Builds the same solid for any length, so that the one with length 41 tells what moving the
  // side of the one with length 40 has to give. The three edges with radius 3 end in the same
  // corner at the top, where their rounds are joined by a ball.
  const auto make = [](double length) {
    const TopoDS_Shape block = Block(length, 30, 20);
    const TopoDS_Shape leaning =
        Draft(block, {{{FaceAt(block, length, 15, 10)}, gp_Pln(gp_Pnt(), gp::DZ()), gp::DZ(), Lean}}).shape;
    // The draft turns the side about its line on the ground, so its upper edge comes in by 20 *
    // tan(0.2), about 4.05: from 40 to 35.95.
    const double top = length - 20 * std::tan(Lean);
    return Fillet(
               leaning,
               {{{EdgeAt(leaning, top, 15, 20), EdgeAt(leaning, 10, 0, 20), EdgeAt(leaning, (length + top) / 2, 0, 10)},
                 3}})
        .shape;
  };
  const TopoDS_Shape solid = make(40);
  for (const TopoDS_Shape& edge : CellsOf(solid, TopAbs_EDGE))
    if (BRepAdaptor_Curve(TopoDS::Edge(edge)).GetType() == GeomAbs_Circle)
      BRep_Builder().UpdateEdge(TopoDS::Edge(edge), 1e-3);
  // The side faces (cos, 0, sin) of its lean. A step of cos(Lean) in this direction takes its line
  // on the ground outward by cos / cos = 1, so the result must be the solid with length 41.
  const gp_Vec across = gp_Vec(std::cos(Lean), 0, std::sin(Lean)) * std::cos(Lean);
  const TopoDS_Face side = FaceAt(solid, 40 - 10 * std::tan(Lean), 15, 10);
  const TopoDS_Shape moved = MoveFaces(solid, {side}, Shifted(across.X(), 0, across.Z())).shape;
  EXPECT_TRUE(IsSolid(moved, Volume(make(41)), FaceCount(solid)));
}

// The kernel's bevels of a leaning side and of an upright one miss each other by a little.
TEST(RoughSolids, EdgesBesideLooseCornersStayOnTheirFlatSides) {
  const TopoDS_Shape block = Block(96, 66, 18);
  const gp_Pln ground(gp_Pnt(), gp::DZ());
  TopoDS_Shape solid = Draft(block, {{{FaceAt(block, 96, 30, 9)}, ground, gp::DZ(), 0.035}}).shape;
  BRepFilletAPI_MakeChamfer bevels(solid);
  // The upper edge of the leaning side is at 96 - 18 * tan(0.035), about 95.37. The two bevels
  // meet in the corner above its far end.
  for (const gp_Pnt& edge : {gp_Pnt(96 - 18 * std::tan(0.035), 30, 18), gp_Pnt(40, 66, 18)})
    bevels.Add(1.1, EdgeAt(solid, edge));
  solid = bevels.Shape();
  const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 0, 30, 9)}, Shifted(-10, 0, 0)).shape;
  // The section at x = 0, where the moved side is: the whole rectangle without the triangle that
  // the bevel along y = 66 takes, 1188 - 0.605. The bevel of the leaning side is at the other end
  // and does not count.
  const double behind = 66 * 18 - 1.1 * 1.1 / 2;
  EXPECT_TRUE(IsSolid(moved, Volume(solid) + 10 * behind, 8, 0.02));
}

// Seams, rims and the places where neighbours are divided miss each other by a little.
TEST(RoughSolids, RoundFacesAreDividedSoundly) {
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(11, 10).Solid();
  const TopoDS_Shape rim = BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(0, 0, 10), gp::DZ()), 11, 9, 2).Solid();
  // The seam of the pin runs up at y = 0 on the side of positive x. The bore starts at the axis
  // and leaves through just that side, so it cuts the seam.
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(0, 0, 5), gp::DX()), 3, 20).Solid();
  const struct {
    const char* name;
    TopoDS_Shape solid;
  } cases[] = {{"bevelled pin", BRepAlgoAPI_Fuse(pin, rim)},
               {"pin with a bore across its seam", BRepAlgoAPI_Cut(pin, bore)},
               {"bent pipe", BRepPrimAPI_MakeTorus(30, 5, std::numbers::pi / 2).Solid()}};
  // Each solid is tried in eleven turns from 7 to 177 degrees, since the cut digits miss in other
  // ways in each of them.
  for (const auto& [name, solid] : cases)
    for (int degrees = 7; degrees < 180; degrees += 17) {
      SCOPED_TRACE(std::string(name) + " turned by " + std::to_string(degrees));
      // FromFile ends with ToSolid, which may change the number of faces. The exact solid
      // therefore goes through the same step before its faces are counted.
      EXPECT_TRUE(IsSolid(FromFile(solid, degrees, 3), Volume(solid), FaceCount(ToSolid(solid).shape), 2));
    }
}

// Where a round runs around the corner of leaning walls, four faces meet smoothly in one point. A wall that moves along
// itself still nearly touches the rounds, which says nothing about where they meet.
TEST(RoughSolids, LeaningWallsMoveWithTheRoundsAroundThem) {
  const TopoDS_Shape block = Block(40, 30, 10);
  TopoDS_Shape solid = Fillet(block, {{{EdgeAt(block, 40, 30, 5)}, 5}}).shape;
  const double lean = 2 * std::numbers::pi / 180;
  BRepOffsetAPI_DraftAngle leaning(solid);
  // The upright round is drafted together with its two walls, so that all three keep touching
  // smoothly. Its probe is near its middle: the axis is at (35, 25), and 5 * sqrt(0.5) beyond that
  // is 38.54.
  for (const gp_Pnt& side : {gp_Pnt(40, 10, 5), gp_Pnt(10, 30, 5), gp_Pnt(38.5, 28.5, 5)})
    leaning.Add(FaceAt(solid, side), gp::DZ(), lean, gp_Pln(gp_Pnt(), gp::DZ()));
  solid = leaning.Shape();
  // One chain of rounds along the top of the wall, the leaning round and the next wall. Where two
  // of its pieces join, they meet the two faces below them in one point.
  solid =
      Fillet(solid, {{{EdgeAt(solid, 40, 10, 10), EdgeAt(solid, 10, 30, 10), EdgeAt(solid, 38.5, 28.5, 10)}, 2}}).shape;
  for (const double degrees : {24, 58, 109})
    for (const double way : {0.3, -0.3}) {
      SCOPED_TRACE(degrees);
      const TopoDS_Shape rough = FromFile(solid, degrees, 3);
      // The wall leans in by 5 * tan(2 degrees) = 0.17 at half its height, so it is looked for at
      // 29.8 instead of 30.
      const TopoDS_Face wall = FaceAt(rough, gp_Pnt(10, 29.8, 5).Transformed(Turned(degrees)));
      gp_Trsf move;
      // The way is along the normal of the leaning wall, which faces up a little: tan(lean) in z
      // for each step in y. It is turned with the solid.
      move.SetTranslation(gp_Vec(0, way, way * std::tan(lean)).Transformed(Turned(degrees)));
      const TopoDS_Shape moved = MoveFaces(rough, {wall}, move).shape;
      EXPECT_TRUE(IsValid(moved));
      EXPECT_NEAR(Volume(moved) - Volume(rough), 396 * way, 3);  // what lies behind the wall, on average
    }
}

// The rounds at the foot of a boss and of its rib touch the plate where they meet. Rough ones pass each other there.
TEST(RoughSolids, APlateMovesBelowRoundsThatMeet) {
  // The rib goes from the middle of the boss to x = 60, flush with the end of the plate. The two
  // overlap, so that they become one body before it is joined with the plate.
  const TopoDS_Shape boss =
      BRepAlgoAPI_Fuse(Cylinder({20, 20, 0}, 10, 20), Block(40, 10, 15).Moved(Shifted(20, 15, 0)));
  TopoDS_Shape solid = Join({Block(60, 40, 5), boss}).shape;
  // The foot of the rib is named on both its sides, the foot of the boss by a point on either side
  // of y = 20: 20 - 10 * sqrt(0.5) is about 12.9.
  solid = Fillet(solid, {{{EdgeAt(solid, 45, 15, 5), EdgeAt(solid, 45, 25, 5), EdgeAt(solid, 12.9, 12.9, 5),
                           EdgeAt(solid, 12.9, 27.1, 5)},
                          2}})
              .shape;
  for (int degrees = 7; degrees < 90; degrees += 17) {
    SCOPED_TRACE(degrees);
    const TopoDS_Shape rough = FromFile(solid, degrees, 3);
    // Moves the top of the plate along its own upright, which is turned with the solid. Both calls
    // start from the same rough solid, so the ways do not add up.
    const auto after = [&](double way) {
      const TopoDS_Face plate = FaceAt(rough, gp_Pnt(2, 2, 5).Transformed(Turned(degrees)));
      return MoveFaces(rough, {plate}, Shifted(0, 0, way, degrees)).shape;
    };
    const TopoDS_Shape higher = after(0.2), lower = after(-0.2);
    EXPECT_TRUE(IsValid(higher) && IsValid(lower));
    EXPECT_EQ(FaceCount(higher), FaceCount(rough));
    // No exact volume is at hand here. Instead, 0.2 up has to add about as much as 0.2 down takes
    // away.
    EXPECT_NEAR(Volume(higher) - Volume(rough), Volume(rough) - Volume(lower), 1);
  }
}

// Where unequal rounds meet under a side, they touch each other in a point, and nearly along their mitre.
TEST(RoughSolids, UnequalRoundsMeetInTheirMitre) {
  const TopoDS_Shape block = Block(40, 30, 20);
  // Three radii end in the corner at (40, 30, 20), so the builder closes the gap between them with
  // a patch of its own. This is the face that the test removes.
  const TopoDS_Shape round =
      Fillet(block,
             {{{EdgeAt(block, 20, 30, 20)}, 3}, {{EdgeAt(block, 40, 15, 20)}, 2}, {{EdgeAt(block, 40, 30, 10)}, 4}})
          .shape;
  const double mitred = 23834.473;  // the heights under the three rounds, added up over a fine grid
  // The pairs are the decimals left in the file and the volume by which the result may miss. With
  // 7 decimals more is allowed than with 8 or 13.
  for (const auto& [decimals, slack] : std::vector<std::pair<int, double>>{{13, 0.02}, {8, 0.02}, {7, 0.1}})
    for (int degrees = 7; degrees < 180; degrees += 17) {
      SCOPED_TRACE(degrees);
      const TopoDS_Shape rough = FromFile(round, degrees, decimals);
      const TopoDS_Face corner = FaceAt(rough, gp_Pnt(38.31, 28.31, 19.27).Transformed(Turned(degrees)));
      // The nine faces are the six sides of the block and the three rounds. The rounds have to be
      // extended until they close the place of the corner.
      EXPECT_TRUE(IsSolid(RemoveFaces(rough, {corner}).shape, mitred, 9, slack));
    }
}

// The top cuts through the round between a slope and a bore, which hardly touches both.
TEST(RoughSolids, ATopMovesAcrossARoundThatNearlyTouchesItsSides) {
  // The slope goes from x = 40 at the bottom to x = 20 at y = 20, so it is at x = 40 - y. The axis
  // of the bore at x = 30 meets it at y = 10, and its rim reaches from y = 6 to y = 14.
  const TopoDS_Shape slope = BRepPrimAPI_MakeWedge(40, 20, 30, 20).Solid();
  const TopoDS_Shape bored = Boolean(BooleanKind::Difference, slope, Cylinder({30, -1, 15}, 4, 30, gp::DY())).shape;
  BRepFilletAPI_MakeFillet rounds(bored);
  for (const double z : {11, 19}) rounds.Add(1, EdgeAt(bored, 30, 10, z));
  const TopoDS_Shape round = rounds.Shape();
  // Cuts the finished round off at the given height, so the result is exact for each height. At 9
  // and 0.1 to either side the cut goes through the rim of the bore and its round.
  const auto upTo = [&](double top) {
    const TopoDS_Shape above = BRepPrimAPI_MakeBox(gp_Pnt(-1, top, -1), 60, 30, 60).Solid();
    return Boolean(BooleanKind::Difference, round, above).shape;
  };
  constexpr double Top = 9;
  const TopoDS_Shape rough = FromFile(upTo(Top), 0, 2);
  for (const double by : {0.1, -0.1}) {
    const TopoDS_Shape moved = MoveFaces(rough, {FaceAt(rough, 5, Top, 5)}, Shifted(0, by, 0), true).shape;
    // The gain is taken between two exact solids and added to the volume of the rough one. What
    // the file itself has changed in the volume does not count then.
    const double gain = Volume(upTo(Top + by)) - Volume(upTo(Top));
    EXPECT_TRUE(IsSolid(moved, Volume(rough) + gain, FaceCount(rough), 0.1)) << by;
  }
}

// Of such arcs the kernel tells one crossing as a stretch without length.
TEST(RoughSolids, BordersCrossBehindTheCornerOfTwoArcs) {
  // The test needs two arcs that share a corner and cross once more. These circles meet at x =
  // 13.41 and y = 1.53 or -1.53: the upper point becomes the corner, the lower one the crossing
  // that has to be found.
  const gp_Circ wide(gp::XOY(), 13.5), narrow(gp_Ax2({17, 0, 0}, gp::DZ()), 3.9);
  const double along = (13.5 * 13.5 - 3.9 * 3.9 + 17 * 17) / 34, aside = std::sqrt(13.5 * 13.5 - along * along);
  const gp_Pnt corner(along, aside, 0), below(13.5 * std::cos(1), -13.5 * std::sin(1), 0), beside(17, -3.9, 0),
      far(17, -15, 0);
  // Both arcs run counterclockwise. The wide one comes up from -1 radian to the corner at about
  // 0.11 and passes the lower crossing at -0.11. The narrow one goes from the corner down its left
  // side to its lowest point and passes the same crossing.
  BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(wide, below, corner));
  border.Add(BRepBuilderAPI_MakeEdge(narrow, corner, beside));
  border.Add(BRepBuilderAPI_MakeEdge(beside, far));
  border.Add(BRepBuilderAPI_MakeEdge(far, below));
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(), border.Wire());
  std::vector<TopoDS_Edge> edges;
  for (const TopoDS_Shape& edge : CellsOf(face, TopAbs_EDGE)) edges.push_back(TopoDS::Edge(edge));
  ASSERT_EQ(edges.size(), 4);
  EXPECT_TRUE(BordersCross(face, edges, RoughBox(face)));
  const auto isLine = [](const TopoDS_Edge& edge) { return BRepAdaptor_Curve(edge).GetType() == GeomAbs_Line; };
  // Asked about one straight edge alone, the answer must be no, although the arcs of the same face
  // do cross.
  EXPECT_FALSE(BordersCross(face, {*std::ranges::find_if(edges, isLine)}, RoughBox(face))) << "the outline is right";
}

// Rough borders pass each other in space where they cross on their face.
TEST(RoughSolids, BordersCrossThoughOneLiesBesideTheFace) {
  constexpr double Off = 1e-4;
  // With radius 3 the hole reaches x = -0.02 in the first case, across the border at x = 0. In the
  // second it ends at x = 0.02 and stays inside, so a gap of 0.02 must not be taken for a
  // crossing.
  for (const double x : {2.98, 3.02}) {
    TopoDS_Face face = BRepBuilderAPI_MakeFace(gp_Pln(), 0, 40, 0, 30);
    // The axis points down, so that the rim runs clockwise as the border of a hole does. It lies
    // 1e-4 above the plane of the face, so in space it does not meet the border at all.
    const gp_Circ rim(gp_Ax2(gp_Pnt(x, 15, Off), -gp::DZ()), 3);
    BRepBuilderAPI_MakeWire hole;
    // The rim is divided at its greatest and least y. The place next to the border is then in the
    // middle of one half and not at a corner.
    for (const double start : {std::numbers::pi / 2, 3 * std::numbers::pi / 2})
      hole.Add(BRepBuilderAPI_MakeEdge(rim, start, start + std::numbers::pi).Edge());
    std::vector<TopoDS_Edge> halves;
    for (const TopoDS_Shape& half : CellsOf(hole.Wire(), TopAbs_EDGE)) {
      halves.push_back(TopoDS::Edge(half));
      // Twice the offset, so that the tolerance covers the distance between the edge and its face.
      BRep_Builder().UpdateEdge(halves.back(), 2 * Off);
    }
    BRep_Builder().Add(face, hole.Wire());
    EXPECT_EQ(BordersCross(face, halves, RoughBox(face)), x < 3);
  }
}

// As where a thread runs out at the end of its screw: beside such a tip the borders hardly part.
TEST(RoughSolids, AnEndMovesWhereASlopeRunsOutInRoughCorners) {
  constexpr double Off = 2e-4, Radius = 6, Lean = 0.05;
  gp_Trsf slope;
  // Turned by a negative angle about y, the lower side of the box rises by 0.05 for each step in x
  // and goes through the y axis. What is left of the rod below it is a wedge, 0.3 high at x = 6.
  slope.SetRotation(gp_Ax1(gp::Origin(), gp::DY()), -std::atan(Lean));
  const TopoDS_Shape above = BRepPrimAPI_MakeBox(gp_Pnt(-20, -20, 0), gp_Pnt(20, 20, 20)).Solid().Moved(slope);
  const auto wedgeFrom = [&](double end) {  // its tip is at x = 0 when it ends at z = 0
    return Boolean(BooleanKind::Difference, Cylinder({0, 0, end}, Radius, 10), above).shape;
  };
  // The corners are tried above and below the end. The solid is made anew for each case, since the
  // loop below changes its edges and corners in place.
  for (const double off : {Off, -Off}) {
    const TopoDS_Shape solid = wedgeFrom(0);
    for (const double y : {Radius, -Radius}) {
      // The probe is as high as the slope gets at x = 6. At this place the slope is about 0.21
      // high, so the probe is nearer to the upper border than to the one at z = 0.
      BRep_Builder().UpdateEdge(EdgeAt(solid, Radius * std::sqrt(0.5), y * std::sqrt(0.5), Radius * Lean), 2 * Off);
      // The corner at the end of the tip goes off by 2e-4 in z, and its tolerance of 6e-4 still
      // covers the old place, where the curves end.
      BRep_Builder().UpdateVertex(TopoDS::Vertex(CellAt(solid, {0, y, 0}, TopAbs_VERTEX)), gp_Pnt(0, y, off), 3 * Off);
    }
    // A small move goes far here: 0.03 in z takes the tip 0.03 / 0.05 = 0.6 along x. The borders
    // at the end must be found anew and cannot just be shifted.
    for (const double way : {0.03, -0.03}) {
      const TopoDS_Shape moved = MoveFaces(solid, {FaceAt(solid, 3, 0, 0)}, Shifted(0, 0, way), true).shape;
      EXPECT_TRUE(IsSolid(moved, Volume(wedgeFrom(way)), FaceCount(solid), 0.02)) << off << " " << way;
    }
  }
}

TEST(RoughSolids, TheBevelOfAPinGoesWithItsEnd) {
  const TopoDS_Shape rim = BRepPrimAPI_MakeCone(gp_Ax2(gp_Pnt(0, 0, 10), gp::DZ()), 11, 9, 2).Solid();
  const TopoDS_Shape pin = BRepAlgoAPI_Fuse(BRepPrimAPI_MakeCylinder(11, 10).Solid(), rim);
  for (const double degrees : {7, 24, 41, 58, 75, 92}) {
    const TopoDS_Shape rough = FromFile(pin, degrees, 3);
    const auto at = [&](double x, double y, double z) {
      return FaceAt(rough, gp_Pnt(x, y, z).Transformed(Turned(degrees)));
    };
    // The round faces are named by two halves each, at y above and below 0. First comes the bevel,
    // at z = 11 with radius 10, then the end on its one side and the halves of the pin on the
    // other.
    const BevelToKeep bevel{{at(0, 10, 11), at(0, -10, 11)}, {{at(1, 1, 12)}, {at(0, 11, 5), at(0, -11, 5)}}};
    gp_Trsf move;
    move.SetTranslation(gp_Vec(0, 0, 0.3).Transformed(Turned(degrees)));
    const TopoDS_Shape moved = MoveFaces(rough, {at(1, 1, 12)}, move, true, {bevel}).shape;
    // The bevel keeps its size and goes up with the end, so the pin gets longer by 0.3 at its full
    // radius of 11. Had the cone just been extended, the end would get narrower instead.
    EXPECT_TRUE(IsSolid(moved, Volume(rough) + std::numbers::pi * 121 * 0.3, FaceCount(rough), 0.5)) << degrees;
  }
}

// The barrel of a hinge touches the wall beside it in one line, or passes it by a little.
TEST(RoughSolids, ABarrelGetsLongerBesideTheWallThatItTouches) {
  // The barrel has its axis 2.5 beside the wall at x = 0, which is also its radius, so they touch
  // in the line at z = 13. The box below it reaches 1 into the wall and so ties the parts
  // together.
  TopoDS_Shape hinge = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(-2.5, 10, 13), gp::DY()), 2.5, 10).Solid();
  hinge = BRepAlgoAPI_Fuse(hinge, BRepPrimAPI_MakeBox(gp_Pnt(-5, 10, 8), gp_Pnt(1, 20, 13)).Solid());
  hinge = BRepAlgoAPI_Fuse(hinge, Block(20, 50, 16));
  // The ends of the barrel and of the box lie in one plane. They are merged here, so that the test
  // can move them as a single face.
  ShapeUpgrade_UnifySameDomain whole(hinge);
  whole.Build();
  for (const double degrees : {7, 24, 41, 58, 75, 92}) {
    const TopoDS_Shape rough = FromFile(whole.Shape(), degrees, 3);
    gp_Trsf move;
    move.SetTranslation(gp_Vec(0, 0.2, 0).Transformed(Turned(degrees)));
    const TopoDS_Face end = FaceAt(rough, gp_Pnt(-2.5, 20, 13).Transformed(Turned(degrees)));
    // The end outside the wall: the square of the box, 5 by 5, and the upper half of the barrel.
    // Its lower half lies within the square and must not count twice.
    const double section = 5 * 5 + std::numbers::pi * 2.5 * 2.5 / 2;
    const TopoDS_Shape moved = MoveFaces(rough, {end}, move).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(rough) + 0.2 * section, FaceCount(rough), 0.2)) << degrees;
  }
}

TEST(RoughSolids, SidesOfABlockMoveSoundly) {
  for (const double degrees : {43, 169, 175}) {
    const TopoDS_Shape rough = FromFile(Block(40, 30, 10), degrees, 3);
    for (const gp_Vec& out :
         {gp_Vec(1, 0, 0), gp_Vec(-1, 0, 0), gp_Vec(0, 1, 0), gp_Vec(0, -1, 0), gp_Vec(0, 0, 1), gp_Vec(0, 0, -1)}) {
      // Half the size of the block in the direction of `out` leads from its middle to the middle
      // of that side: (1, 0, 0) gives (40, 15, 5).
      const gp_Pnt side = gp_Pnt(20, 15, 5).Translated(gp_Vec(20 * out.X(), 15 * out.Y(), 5 * out.Z()));
      gp_Trsf move;
      move.SetTranslation((out * 0.1).Transformed(Turned(degrees)));
      EXPECT_TRUE(IsValid(MoveFaces(rough, {FaceAt(rough, side.Transformed(Turned(degrees)))}, move).shape)) << degrees;
    }
  }
}

// A peg whose top comes to a tip in four bent slopes. The wall at x = `wall` cuts the edge between two of them.
static TopoDS_Shape PointedPeg(double wall) {
  BRepOffsetAPI_ThruSections slopes(true);
  // The lower outline has its corners 10 from the axis, the one at height 12 has them at 6.
  // Together with the vertex at 20 they make the sides bend on their way up.
  for (const auto& [reach, height] : {std::pair{10., 0.}, {6., 12.}}) {
    BRepBuilderAPI_MakeWire outline;
    for (int i = 0; i < 4; i++) {
      const gp_Vec from(std::array{reach, 0., -reach, 0.}[i], std::array{0., reach, 0., -reach}[i], 0);
      // Each arc ends a quarter turn after its start. Its middle is at 0.6 of the sum of both: (6,
      // 6) for a reach of 10, where a straight side has (5, 5) and a full circle about (7.07,
      // 7.07). So the sides bulge and still meet in edges.
      const gp_Vec to(-from.Y(), from.X(), 0), up(0, 0, height);
      const auto at = [&](const gp_Vec& place) { return gp_Pnt((place + up).XYZ()); };
      outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(at(from), at((from + to) * 0.6), at(to)).Value()));
    }
    slopes.AddWire(outline);
  }
  slopes.AddVertex(BRepBuilderAPI_MakeVertex({0, 0, 20}));
  // The box keeps a narrow core around the axis. Its side at `wall` crosses the edge that starts
  // at (10, 0, 0) and leads to the tip.
  const TopoDS_Shape peg =
      BRepAlgoAPI_Common(slopes.Shape(), BRepPrimAPI_MakeBox(gp_Pnt(-2, -2, 0), gp_Pnt(wall, 2, 20)));
  return ToNormalForm(peg).shape;
}

TEST(RoughSolids, WallsMoveBelowATipThatLiesBesideItsPole) {
  const TopoDS_Shape peg = PointedPeg(2);
  const TopoDS_Vertex tip = TopoDS::Vertex(CellAt(peg, {0, 0, 20}, TopAbs_VERTEX));
  // The edges that lead to the tip get rough together with it. Those without length at the pole
  // are left out, as they have no curve in space.
  for (TopExp_Explorer edge(peg, TopAbs_EDGE); edge.More(); edge.Next())
    if (const TopoDS_Edge& down = TopoDS::Edge(edge.Current());
        !BRep_Tool::Degenerated(down) &&
        (TopExp::FirstVertex(down).IsSame(tip) || TopExp::LastVertex(down).IsSame(tip)))
      BRep_Builder().UpdateEdge(down, 0.01);
  // The tip goes about 0.024 away from the pole, where the slopes still end, so 0.03 is enough to
  // cover it.
  BRep_Builder().UpdateVertex(tip, {0.01, 0.02, 19.99}, 0.03);
  for (const double by : {0.1, -0.1}) {
    gp_Trsf move;
    move.SetTranslation({by, 0, 0});
    const TopoDS_Shape moved = MoveFaces(peg, {FaceAt(peg, {2, 0, 5})}, move, true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(PointedPeg(2 + by)), FaceCount(peg), 0.001)) << by;
  }
}

// The kernel's check passes an edge that no file can hold.
TEST(RoughSolids, AnEdgeThatNeverEndsIsNotSound) {
  const TopoDS_Shape peg = PointedPeg(2);
  // The small block shares no face with the peg, so each face of the peg counts as new and gets
  // looked at.
  const auto isSound = [&] { return NewFacesAreSound(Block(1, 1, 1), peg); };
  EXPECT_TRUE(isSound());
  for (TopExp_Explorer edge(peg, TopAbs_EDGE); edge.More(); edge.Next())
    if (const TopoDS_Edge& pole = TopoDS::Edge(edge.Current()); BRep_Tool::Degenerated(pole)) {
      // The edge at the pole gets one more image, on a plane that no face of the peg lies on. Its
      // range there has no end, while its images on the slopes stay as they were.
      const Handle(Geom_Surface) other = new Geom_Plane(gp::XOY());
      BRep_Builder().UpdateEdge(pole, new Geom2d_Line(gp::OX2d()), other, {}, 1e-7);
      BRep_Builder().Range(pole, other, {}, -Precision::Infinite(), Precision::Infinite());
    }
  EXPECT_TRUE(IsValid(peg));
  EXPECT_FALSE(isSound());
}

// The kernel's fillet builder leaves corners that reach around half of the solid.
TEST(RoughSolids, CornersThatReachFarDoNoHarm) {
  const TopoDS_Shape made = Block(40, 30, 10);
  // The tolerance is a ball around the corner: 25 is about half of the block's diagonal of 51 and
  // more than its height of 10.
  BRep_Builder().UpdateVertex(TopoDS::Vertex(TopExp_Explorer(made, TopAbs_VERTEX).Current()), 25);
  const TopoDS_Shape block = ToSolid(made).shape;
  gp_Trsf move;
  move.SetTranslation(gp_Vec(0, 0, 1));
  // The big corner belongs to just one of these two sides, so the test moves one that has it and
  // one that does not. Going up by 1 makes the block lower at the bottom side and higher at the
  // top.
  for (const double height : {0., 10.}) {
    const TopoDS_Shape moved = MoveFaces(block, {FaceAt(block, {20, 15, height})}, move).shape;
    EXPECT_TRUE(ChangeIsSound(block, moved)) << height;
  }
}

// A knuckle stands out of a wall, its round touches the top up to there. Files end such a line of contact in a hook.
TEST(RoughSolids, AWallMovesWhereALineOfContactEndsInAHook) {
  constexpr double Hook = 0.0018, Radius = 3;
  const gp_Pnt corner(10, 0, 10), hooked(10, -Hook, 10);
  const TopoDS_Shape knuckle =
      BRepAlgoAPI_Fuse(BRepPrimAPI_MakeBox(gp_Pnt(5, 0, 0), gp_Pnt(14, 5, 10)).Solid(),
                       BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(5, 0, 7), gp::DX()), Radius, 9).Solid());
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(0, -10, 0), gp_Pnt(10, 10, 10)).Solid();
  ShapeUpgrade_UnifySameDomain whole(BRepAlgoAPI_Fuse(block, knuckle).Shape());
  whole.Build();
  const TopoDS_Shape solid = ToNormalForm(whole.Shape()).shape;
  const TopoDS_Face wall = FaceAt(solid, 10, -8, 2), top = FaceAt(solid, 5, -5, 10), round = FaceAt(solid, 12, -3, 7.1);
  // Both edges end in `corner`. As the round touches the top there, the arc arrives in the same
  // direction as the line, and the two hardly part near it.
  const TopoDS_Edge line = EdgeAt(solid, 10, -5, 10), arc = EdgeAt(solid, 10, -2.5, 7 + std::sqrt(9 - 2.5 * 2.5));

  const BRep_Builder builder;
  const TopoDS_Vertex atCorner = TopoDS::Vertex(CellAt(solid, corner, TopAbs_VERTEX));
  TopoDS_Vertex atHook;
  builder.MakeVertex(atHook, hooked, 2e-6);
  // The short edge runs from the hook's tip to the true corner, with its length as parameter. Its
  // direction decides how it must be oriented in the borders below.
  const TopoDS_Edge hook = BRepBuilderAPI_MakeEdge(new Geom_Line(hooked, gp::DY()), atHook, atCorner, 0, Hook);
  // Gives a copy of the edge that stops at the hook's tip instead of the corner, at whichever of
  // its ends the corner is. The other end keeps its vertex, so the neighbours still join there.
  const auto shortened = [&](const TopoDS_Edge& edge) {
    const BRepAdaptor_Curve curve(edge);
    const TopoDS_Vertex first = TopExp::FirstVertex(edge), last = TopExp::LastVertex(edge);
    const bool fromCorner = first.IsSame(atCorner);
    // Turns a length into a step of the parameter: 0.0018 on the line, but 0.0018 / 3 = 0.0006 on
    // an arc with radius 3 measured in radians. The speed is the same all along a line or a
    // circle, so it may be taken at the start.
    const double by = Hook / curve.DN(curve.FirstParameter(), 1).Magnitude();
    // The copy has the curve but no vertices. It is turned forward, so that the vertices added
    // below mean its start and its end.
    TopoDS_Edge next = TopoDS::Edge(edge.EmptyCopied().Oriented(TopAbs_FORWARD));
    builder.Range(next, curve.FirstParameter() + (fromCorner ? by : 0), curve.LastParameter() - (fromCorner ? 0 : by));
    builder.Add(next, (fromCorner ? atHook : first).Oriented(TopAbs_FORWARD));
    builder.Add(next, (fromCorner ? last : atHook).Oriented(TopAbs_REVERSED));
    return next;
  };
  const TopoDS_Edge shortLine = shortened(line), shortArc = shortened(arc);
  BRepTools_ReShape hookedFaces;
  // All three faces at the corner have to take the same shortened edges, or the solid would come
  // apart between them.
  for (const TopoDS_Face& face : {wall, top, round}) {
    TopoDS_Shape next = face.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (TopoDS_Iterator wires(face.Oriented(TopAbs_FORWARD)); wires.More(); wires.Next()) {
      TopoDS_Wire border;
      builder.MakeWire(border);
      for (TopoDS_Iterator edge(wires.Value().Oriented(TopAbs_FORWARD)); edge.More(); edge.Next()) {
        const bool isLine = edge.Value().IsSame(line), isArc = edge.Value().IsSame(arc);
        builder.Add(border, isLine  ? shortLine.Oriented(edge.Value().Orientation())
                            : isArc ? shortArc.Oriented(edge.Value().Orientation())
                                    : edge.Value());
        // On the wall the shortened line and arc meet at the tip of the hook, so its border is
        // closed without it. On the top and the round one of them is missing, and the hook leads
        // on to the old corner.
        if (face.IsSame(wall) || (!isLine && !isArc)) continue;
        // If the border starts this edge at the corner, it must first come from the corner to the
        // tip, against the hook's own direction. Otherwise it goes from the tip to the corner,
        // along it.
        const bool leaves = TopExp::FirstVertex(TopoDS::Edge(edge.Value()), true).IsSame(atCorner);
        builder.Add(border, hook.Oriented(leaves ? TopAbs_REVERSED : TopAbs_FORWARD));
      }
      border.Closed(true);
      builder.Add(next, border.Oriented(wires.Value().Orientation()));
    }
    hookedFaces.Replace(face.Oriented(TopAbs_FORWARD), next);
  }
  const TopoDS_Shape rough = hookedFaces.Apply(solid);
  const Handle(Geom_Surface) tube = BRep_Tool::Surface(round);
  // The round needs an image of the hook on its surface. The straight hook leaves the tube by
  // about 0.0018 * 0.0018 / 6 = 5.4e-7 at its tip, which the tolerance of 2e-6 covers.
  builder.UpdateEdge(hook, GeomProjLib::Curve2d(new Geom_Line(hooked, gp::DY()), 0, Hook, tube), tube, {}, 2e-6);
  ASSERT_TRUE(IsSolid(rough, Volume(solid), FaceCount(solid)));

  // The part of the wall that moves: 10 by 10 at y below 0, without the half of the tube that
  // stands out there.
  const double area = 10 * 10 - Radius * Radius * std::numbers::pi / 2;
  for (const double by : {0.1, -0.1}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(by, 0, 0));
    const TopoDS_Shape moved = MoveFaces(rough, {FaceAt(rough, 10, -8, 2)}, way, true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(solid) + by * area, FaceCount(solid))) << by;
  }
}

// Two leaning walls hardly bend where they meet, and miss each other by a hair: where they cross says little.
TEST(RoughSolids, WallsThatHardlyBendTakeTheEdgeBetweenThemAlong) {
  constexpr double MISSED = LengthTolerance;
  BRepOffsetAPI_ThruSections hull(true, true);
  for (const double height : {0., 10.}) {
    // Each height has the same outline, smaller towards the origin: at height 10 by 0.8. So the
    // walls lean in, and the edge between them goes from (20, 20, 0) to (16, 16, 10).
    const auto at = [&](double x, double y) { return gp_Pnt(x * (1 - height / 50), y * (1 - height / 50), height); };
    const auto arc = [&](const gp_Pnt& from, const gp_Pnt& over, const gp_Pnt& to) {
      return BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, over, to).Value()).Edge();
    };
    BRepBuilderAPI_MakeWire wire(arc(at(20, 0), at(21.5, 10), at(20, 20)), arc(at(20, 20), at(12, 29), at(0, 30)));
    wire.Add(BRepBuilderAPI_MakeEdge(at(0, 30), at(0, 0)).Edge());
    wire.Add(BRepBuilderAPI_MakeEdge(at(0, 0), at(20, 0)).Edge());
    hull.AddWire(wire.Wire());
  }
  const TopoDS_Shape solid = ToNormalForm(hull.Shape()).shape;
  const std::vector<TopoDS_Face> walls = {FaceAt(solid, 21, 9.8, 1), FaceAt(solid, 11.76, 28.4, 1)};
  // This must come before the wall is put aside, since the changes below are made to `solid`
  // itself.
  const TopoDS_Shape exact = MoveFaces(solid, walls, Shifted(0.1, 0, 0.1)).shape;

  const auto beside = Handle(Geom_Surface)::DownCast(BRep_Tool::Surface(walls[1])->Translated({0, MISSED, 0}));
  const BRep_Builder builder;
  // The images have to be given for the new surface before the face gets it, as they are read from
  // the old one. They fit unchanged, because a shifted surface keeps its parameters.
  for (const TopoDS_Shape& cell : CellsOf(walls[1], TopAbs_EDGE)) {
    const TopoDS_Edge& edge = TopoDS::Edge(cell);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, walls[1], first, last);
    builder.UpdateEdge(edge, image, beside, {}, 1.2 * MISSED);
  }
  builder.UpdateFace(walls[1], beside, {}, 1.2 * MISSED);
  // A corner may not be finer than its edges, nor an edge finer than its faces, hence 1.3 here
  // after 1.2 for both others.
  for (const TopoDS_Shape& corner : CellsOf(walls[1], TopAbs_VERTEX))
    builder.UpdateVertex(TopoDS::Vertex(corner), 1.3 * MISSED);
  const TopoDS_Shape rough = MoveFaces(solid, walls, Shifted(0.1, 0, 0.1)).shape;
  EXPECT_TRUE(IsSolid(rough, Volume(exact), FaceCount(exact), 400 * MISSED));
  // The edge goes along with its walls: its lower end (20, 20, 0) comes to (20.1, 20, 0.1).
  // Followed down to the ground, 0.1 lower, it gets 0.04 farther out in x and y, which gives
  // (20.14, 20.04, 0).
  const TopoDS_Shape corner = CellAt(rough, {20.14, 20.04, 0}, TopAbs_VERTEX);
  EXPECT_LT(BRep_Tool::Pnt(TopoDS::Vertex(corner)).Distance({20.14, 20.04, 0}), LengthTolerance / 10);
}

// Files may divide the line along which a side touches its round, and let one piece end a little beside the next.
TEST(RoughSolids, ASideMovesWhoseBorderIsInPiecesThatMissEachOther) {
  constexpr double Off = 2e-4, Radius = 4;
  // The side leans by 1 in 5 whatever the height, as its upper edge is at 40 - z / 5. A higher
  // block therefore extends the same slope, and the one made with 20.1 or 19.9 is what the move
  // has to give.
  const auto rounded = [](double z) {
    const TopoDS_Shape block = BRepPrimAPI_MakeWedge(40, z, 30, 0, 0, 40 - z / 5, 30).Solid();  // its side leans
    return Fillet(block, {{{EdgeAt(block, 40 - z / 5, z, 15)}, Radius}}).shape;
  };
  const TopoDS_Shape solid = rounded(20);
  const TopoDS_Face round = FaceAt(solid, 35.2, 19, 15);
  const TopoDS_Edge line = EdgeAt(solid, 32, 20, 15);
  const gp_Pnt ends[] = {BRep_Tool::Pnt(TopExp::FirstVertex(line)), BRep_Tool::Pnt(TopExp::LastVertex(line))};
  const gp_Dir along(gp_Vec(ends[0], ends[1]));
  const BRep_Builder builder;
  TopoDS_Vertex middle;
  // The line is 30 long and is divided 12 after its start. The new corner has to reach both
  // pieces, which pass it at 2e-4 on either side.
  builder.MakeVertex(middle, ends[0].Translated(gp_Vec(along) * 12), 2 * Off);
  const Handle(Geom_Surface) tube = BRep_Tool::Surface(round);
  TopoDS_Wire pieces;
  builder.MakeWire(pieces);
  // Makes one piece beside the true line. Both pieces measure their parameter from the same first
  // end, so the second one starts at 12 and not at 0. On the round it needs an image as well.
  const auto add = [&](const TopoDS_Vertex& from, const TopoDS_Vertex& to, double off) {
    const Handle(Geom_Line) beside = new Geom_Line(ends[0].Translated(gp_Vec(off, 0, 0)), along);
    const double first = ends[0].Distance(BRep_Tool::Pnt(from)), last = ends[0].Distance(BRep_Tool::Pnt(to));
    const TopoDS_Edge piece = BRepBuilderAPI_MakeEdge(beside, from, to, first, last);
    builder.UpdateEdge(piece, GeomProjLib::Curve2d(beside, first, last, tube), tube, {}, 1e-6);
    builder.Add(pieces, piece);
  };
  for (const bool isLast : {false, true}) {
    const TopoDS_Vertex end = isLast ? TopExp::LastVertex(line) : TopExp::FirstVertex(line);
    // The piece will end 2e-4 beside this corner, so the corner gets a tolerance of 4e-4 to hold
    // it.
    builder.UpdateVertex(end, 2 * Off);
    // The first piece is off to one side and the last one to the other, so at the middle they miss
    // each other by 4e-4. Both run in the direction of the line that they replace.
    isLast ? add(middle, end, -Off) : add(end, middle, Off);
  }
  BRepTools_ReShape divided;
  // The wire takes the place of the edge in both faces beside it, so the flat side and the round
  // still share their border.
  divided.Replace(line.Oriented(TopAbs_FORWARD), pieces);
  const TopoDS_Shape rough = divided.Apply(solid);
  ASSERT_TRUE(IsSolid(rough, Volume(solid), FaceCount(solid)));
  for (const double by : {0.1, -0.1}) {
    gp_Trsf way;
    way.SetTranslation(gp_Vec(0, by, 0));
    const TopoDS_Shape moved = MoveFaces(rough, {FaceAt(rough, 10, 20, 15)}, way, true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(rounded(20 + by)), FaceCount(solid), 0.03)) << by;
  }
}
