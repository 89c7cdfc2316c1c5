/*
 * Exercises sweeping, repeating, moving and pasting of faces on small blocks whose volumes can be
 * worked out by hand. The helpers at the top fill in a FaceSweep for a straight way, a turn, a
 * body to stop at or a way with draft. The tests mostly build a solid with Boolean, name its faces
 * by points lying on them, run the operation and compare volume, face count or history. The points
 * depend on the sizes of the blocks, so both have to change together.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "KernelSolids.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SweepFacesKernel.h"

using namespace kernel_test;

namespace {

const gp_Ax1 EdgeOfTop(gp_Pnt(0, 0, 40), gp::DY());

FaceSweep Along(double x, double y, double z) {
  FaceSweep sweep;
  sweep.along = gp_Vec(x, y, z);
  return sweep;
}
// About an axis along +Y a negative angle lifts what lies at positive x, which is why the quarter
// turn below uses -pi / 2 to leave the block.
FaceSweep Around(const gp_Ax1& axis, double angle) {
  FaceSweep sweep;
  sweep.axis = axis, sweep.angle = angle;
  return sweep;
}
FaceSweep UpTo(const TopoDS_Shape& body) {
  FaceSweep sweep;
  sweep.upTo = body;
  return sweep;
}
FaceSweep Leaning(double height, double angle) {
  FaceSweep sweep = Along(0, 0, height);
  sweep.draft = angle;
  return sweep;
}

// Gives a null face unless the history names exactly one image, so a face that was split or is not
// recorded as modified fails the callers' checks.
TopoDS_Face OnlyImage(const KernelResult& result, const TopoDS_Face& face) {
  const TopTools_ListOfShape& images = result.history->Modified(face);
  return images.Extent() == 1 ? TopoDS::Face(images.First()) : TopoDS_Face();
}

}  // namespace

TEST(SweepFaces, FillsTheWayAndLeavesTheNeighbours) {
  const TopoDS_Shape block = Block(100, 60, 40);
  // The underside of a lying cylinder of radius 20 about z = 80. It spans x = 30 to 70 at most,
  // while the face to be swept is 100 wide and would partly meet nothing.
  const TopoDS_Shape roof = CellAt(Cylinder({50, -10, 80}, 20, 200, gp::DY()), {50, 30, 60}, TopAbs_FACE);
  // At height z a side with draft 0.1 has moved in by z * t. The integral of (100 - 2zt)(60 - 2zt)
  // from 0 to 10 gives the 60000 - 16000t + 4000 / 3 * t * t that the last case adds.
  const double t = std::tan(0.1);
  const struct {
    const char* name;
    FaceSweep sweep;
    // The block holds 240000 and its top measures 6000. A slanted way counts with its height
    // alone, so (5, 0, 10) adds 60000 like (0, 0, 10). The centre of the turned face is 50 from
    // the axis and travels 50 * pi / 2. The solid above begins at z = 55, which leaves 15 * 6000 =
    // 90000 to fill.
    double volume;
  } cases[] = {
      {"out", Along(0, 0, 10), 300000},
      {"in", Along(0, 0, -10), 180000},
      {"aslant", Along(5, 0, 10), 300000},
      {"quarter turn", Around(EdgeOfTop, -std::numbers::pi / 2), 240000 + 6000 * 50 * std::numbers::pi / 2},
      {"up to a solid", UpTo(BRepPrimAPI_MakeBox(gp_Pnt(-10, -10, 55), 200, 200, 5).Solid()), 330000},
      {"leaning sides", Leaning(10, 0.1), 240000 + 10 * 6000 - 160 * 100 * t + 4 * 1000 / 3. * t * t},
  };
  for (const auto& it : cases) {
    const TopoDS_Face top = FaceAt(block, {50, 30, 40});
    const KernelResult result = SweepFaces(block, {top}, it.sweep);
    EXPECT_NEAR(Volume(result.shape), it.volume, 0.01) << it.name;
    EXPECT_TRUE(BRepCheck_Analyzer(result.shape).IsValid()) << it.name;
    EXPECT_FALSE(OnlyImage(result, top).IsNull()) << it.name;
  }
  EXPECT_THROW(SweepFaces(block, {FaceAt(block, {50, 30, 40})}, UpTo(roof)), KernelFailure) << "narrower than the face";
}

TEST(SweepFaces, GoesToBothSidesOfAPlane) {
  const TopoDS_Shape bar =
      Boolean(BooleanKind::Union, Block(100, 60, 40), BRepPrimAPI_MakeBox(gp_Pnt(100, 20, 10), 10, 20, 20).Solid())
          .shape;
  // The swept end is 20 x 20, so a way of 5 adds 2000, and the mirrored side adds as much again.
  FaceSweep sweep = Along(5, 0, 0);
  sweep.mirror = gp_Pln(gp_Pnt(50, 0, 0), gp::DX());
  const KernelResult result = SweepFaces(bar, {FaceAt(bar, {110, 30, 20})}, sweep);
  EXPECT_NEAR(Volume(result.shape), Volume(bar) + 2 * 5 * 400, 0.01);
}

TEST(RepeatFaces, CopiesHolesPocketsAndBosses) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  const TopoDS_Shape cube = BRepPrimAPI_MakeBox(gp_Pnt(10, 10, 5), 10, 10, 10).Solid();
  const struct {
    const char* name;
    TopoDS_Shape solid;
    std::vector<gp_Pnt> faces;
  } cases[] = {
      {"pocket",
       Boolean(BooleanKind::Difference, plate, cube).shape,
       {{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}}},
      {"boss",
       Boolean(BooleanKind::Union, plate, cube).shape,
       {{15, 15, 15}, {10, 15, 12}, {20, 15, 12}, {15, 10, 12}, {15, 20, 12}}},
      {"hole",
       Boolean(BooleanKind::Difference, plate, Cylinder({15, 15, -1}, 5, 12)).shape,
       {{15, 10, 5}, {15, 20, 5}}},
  };
  for (const auto& it : cases) {
    std::vector<TopoDS_Face> faces;
    for (const gp_Pnt& point : it.faces) faces.push_back(FaceAt(it.solid, point));
    gp_Trsf once, twice;
    once.SetTranslation(gp_Vec(20, 0, 0)), twice.SetTranslation(gp_Vec(40, 0, 0));
    const KernelResult result = RepeatFaces(it.solid, faces, {once, twice});
    // Measured against the bare plate of 60000, the form must count three times: a pocket of 10 x
    // 10 x 5 makes -500 before and -1500 after.
    EXPECT_NEAR(Volume(result.shape) - 60000, 3 * (Volume(it.solid) - 60000), 0.01) << it.name;
    // The plate keeps its 6 faces and those of the form come three times, so a pocket of five
    // faces gives 6 + 15 = 21. A split face would show here, though not in the volume.
    EXPECT_EQ(CellsOf(result.shape, TopAbs_FACE).size(), 6 + 3 * faces.size()) << it.name;
    for (const TopoDS_Face& face : faces) {
      // Copies are recorded as generated, one per placement, while the source face stays as it was
      // and so must not appear as modified.
      EXPECT_EQ(result.history->Generated(face).Extent(), 2) << it.name;
      EXPECT_TRUE(result.history->Modified(face).IsEmpty()) << it.name;
    }
  }
}

// A plate is higher from x = 50 on, or lower.
TEST(RepeatFaces, CopiesReachAsFarAsTheSolidDoes) {
  const TopoDS_Shape low = Block(50, 40, 10), hole = Cylinder({20, 20, -1}, 5, 50), pin = Cylinder({20, 20, 5}, 5, 15);
  const double disc = 25 * std::numbers::pi;
  const struct {
    const char* name;
    BooleanKind kind;
    // The copy lands at x = 70, on the part with this height. A hole must go through all of it, be
    // it 17 or 6. The pin keeps its top at z = 20, so it gains 20 - 6 = 14 or 20 - 17 = 3.
    double height, gain;
  } cases[] = {{"hole", BooleanKind::Difference, 17, -17 * disc},
               {"hole in a thinner part", BooleanKind::Difference, 6, -6 * disc},
               {"pin", BooleanKind::Union, 6, 14 * disc},
               {"pin on a higher part", BooleanKind::Union, 17, 3 * disc}};
  for (const auto& [name, kind, height, gain] : cases) {
    SCOPED_TRACE(name);
    const TopoDS_Shape next = BRepPrimAPI_MakeBox(gp_Pnt(50, 0, 0), 50, 40, height).Solid();
    const TopoDS_Shape plate = Boolean(BooleanKind::Union, low, next).shape;
    const bool isHole = kind == BooleanKind::Difference;
    const TopoDS_Shape solid = Boolean(kind, plate, isHole ? hole : pin).shape;
    // The points at y = 25 and y = 15 name the two halves of the round wall. For the pin they must
    // lie above the plate's 10, where its wall is free.
    std::vector<TopoDS_Face> faces{FaceAt(solid, 20, 25, isHole ? 5 : 15), FaceAt(solid, 20, 15, isHole ? 5 : 15)};
    if (!isHole) faces.push_back(FaceAt(solid, 20, 20, 20));
    gp_Trsf place;
    place.SetTranslation(gp_Vec(50, 0, 0));
    EXPECT_NEAR(Volume(RepeatFaces(solid, faces, {place}).shape) - Volume(solid), gain, 1e-3);
  }
}

TEST(RepeatFaces, TheWideSideOfACounterboreEndsAtItsLedge) {
  const TopoDS_Shape drilled =
      Boolean(BooleanKind::Difference, Block(100, 40, 20), Cylinder({20, 20, -1}, 4, 30)).shape;
  const TopoDS_Shape solid = Boolean(BooleanKind::Difference, drilled, Cylinder({20, 20, 14}, 8, 10)).shape;
  // The ledge at z = 14 and the narrow bore are not among the faces. The copied wall reaches from
  // 14 to the top at 20, so the copy takes away 64 * pi * 6 and must not run on to the underside.
  const KernelResult result =
      RepeatFaces(solid, {FaceAt(solid, 20, 28, 17), FaceAt(solid, 20, 12, 17)}, {ShiftBy(gp_Vec(40, 0, 0))});
  EXPECT_NEAR(Volume(result.shape) - Volume(solid), -64 * std::numbers::pi * 6, 1e-3);
}

// Faces of a skin grow walls, or become a solid.
TEST(MoveForms, ARoundPocketGetsOutOfTheSide) {
  const TopoDS_Shape block = Block(60, 60, 20);
  // With radius 8 the pocket at x = 10 spans 2 to 18 and stays inside; at x = 2 it spans -6 to 10
  // and breaks through the side. The shift by -8 must give the same body as cutting it there
  // afresh.
  const auto pocketed = [&](double x) {
    return Boolean(BooleanKind::Difference, block, Cylinder({x, 30, 10}, 8, 11)).shape;
  };
  const TopoDS_Shape solid = pocketed(10), wanted = pocketed(2);
  const TopoDS_Face floor = FaceAt(solid, 10, 30, 10), walls[] = {FaceAt(solid, 10, 38, 15), FaceAt(solid, 10, 22, 15)};
  const KernelResult result = MoveForms(solid, {{{floor, walls[0], walls[1]}, ShiftBy(gp_Vec(-8, 0, 0))}});
  EXPECT_TRUE(IsSolid(result.shape, MeasureVolume(wanted).amount, FaceCount(wanted), 1e-3));
  EXPECT_FALSE(OnlyImage(result, floor).IsNull());
  // Half of the round wall cannot leave without the rest of the pocket, and the whole pocket may
  // not rise by 1 on its way out.
  EXPECT_THROW(MoveForms(solid, {{{walls[0]}, ShiftBy(gp_Vec(-8, 0, 0))}}), KernelFailure);
  EXPECT_THROW(MoveForms(solid, {{{floor, walls[0], walls[1]}, ShiftBy(gp_Vec(-8, 0, 1))}}), KernelFailure);
}

TEST(SweepFaces, ExtrudesSkins) {
  const TopoDS_Shape face = FaceAt(Block(100, 60, 40), {50, 30, 40});
  const struct {
    bool solid, keepStart;
    // The border is 320 long, so a way of 10 makes walls of 3200. A skin has one end and four
    // walls; a solid has both ends, hence 12000 + 3200 and six faces.
    double area;
    int faces;
  } cases[] = {{false, false, 6000 + 3200, 5}, {true, false, 12000 + 3200, 6}};
  for (const auto& it : cases) {
    FaceSweep sweep = Along(0, 0, 10);
    sweep.solidFromSkin = it.solid, sweep.keepSeams = it.keepStart;
    const KernelResult result = SweepFaces(Sew({face}).shape, {TopoDS::Face(face)}, sweep);
    EXPECT_NEAR(MeasureArea(result.shape).amount, it.area, 0.01);
    EXPECT_EQ(FaceCount(result.shape), it.faces);
  }
}

TEST(Paste, AddsBossesAndCutsPockets) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  const auto cube = [](double z) { return BRepPrimAPI_MakeBox(gp_Pnt(10, 10, z), 10, 10, 10).Solid(); };
  // What a copy of a pocket is: its faces, turned as they were around it.
  const TopoDS_Shape pocket = Boolean(BooleanKind::Difference, plate, cube(5)).shape;
  std::vector<TopoDS_Shape> skin;
  for (const gp_Pnt& point : std::vector<gp_Pnt>{{15, 15, 5}, {10, 15, 7}, {20, 15, 7}, {15, 10, 7}, {15, 20, 7}})
    skin.push_back(FaceAt(pocket, point));
  const struct {
    const char* name;
    TopoDS_Shape body;
    PasteKind kind;
    // Half of the cube from z = 5 stands above the plate, so it adds 500 when joined and takes 500
    // when cut. From z = 0 it lies wholly inside and takes its full 1000. The sewn skin is open at
    // the top, yet must cut like the pocket it came from.
    double volume;
  } cases[] = {
      {"sticks out", cube(5), PasteKind::Automatic, 60500},
      {"lies inside", cube(0), PasteKind::Automatic, 59000},
      {"cut by order", cube(5), PasteKind::Depression, 59500},
      {"copied pocket", Sew(skin).shape, PasteKind::Automatic, 59500},
  };
  for (const auto& it : cases) EXPECT_NEAR(Volume(Paste(plate, it.body, it.kind).shape), it.volume, 0.01) << it.name;
  EXPECT_THROW(Paste(plate, cube(15), PasteKind::Depression), KernelFailure) << "far above: it would be gone";

  const TopoDS_Shape halves =
      GeneralFuse({Block(14, 60, 10), Boolean(BooleanKind::Difference, plate, Block(14, 60, 10)).shape}).shape;
  const std::vector<TopoDS_Shape> volumes = Lumps(Paste(halves, cube(5), PasteKind::Automatic).shape);
  ASSERT_EQ(volumes.size(), 2) << "the wall between them stays";
  // The larger part is expected first. It gets the whole 500 above the plate, although the cube
  // from x = 10 to 20 also stands over the smaller part, which ends at x = 14.
  EXPECT_NEAR(Volume(volumes[1]), 14 * 600, 0.01);
  EXPECT_NEAR(Volume(volumes[0]), 86 * 600 + 500, 0.01);
}

// Walls that leave the material and walls that enter it together move a pocket.
TEST(SweepFaces, MovesPocketsAndBossesSideways) {
  const TopoDS_Shape plate = Block(100, 60, 10);
  const TopoDS_Shape cube = BRepPrimAPI_MakeBox(gp_Pnt(10, 10, 5), 10, 10, 10).Solid();
  for (const BooleanKind kind : {BooleanKind::Difference, BooleanKind::Union})
    for (const double way : {5, 15}) {
      // The form is 10 wide, so a way of 5 overlaps its old place and a way of 15 clears it.
      const TopoDS_Shape solid = Boolean(kind, plate, cube).shape;
      const double z = kind == BooleanKind::Union ? 12 : 7;
      std::vector<TopoDS_Face> walls;  // held as cells hold them, without a side
      // With both walls FORWARD the faces no longer tell where the material lies, so the sweep has
      // to learn that from the solid.
      for (const double x : {10, 20}) walls.push_back(TopoDS::Face(FaceAt(solid, {x, 15, z}).Oriented(TopAbs_FORWARD)));
      const KernelResult result = SweepFaces(solid, walls, Along(way, 0, 0));
      EXPECT_TRUE(IsSolid(result.shape, Volume(solid), 11)) << way;
    }
}
