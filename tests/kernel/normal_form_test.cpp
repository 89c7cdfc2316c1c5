/*
 * Builds solids that are hard to take in, sends them through the kernel's functions for entering
 * and leaving, and checks what comes out. ToNormalForm and ToSolid divide closed faces and mend
 * what files and booleans leave behind; WholeFaces joins the halves again. Where a boolean does
 * not yield the wanted flaw, a test writes it into the shape with BRep_Builder and
 * BRepTools_ReShape. The builder writes into data that all handles to a shape share, so a const
 * handle does not protect it. Results are judged mainly by validity, volume and the numbers of
 * faces and edges.
 */
#include <gtest/gtest.h>

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepAlgoAPI_BuilderAlgo.hxx>
#include <BRepAlgoAPI_Common.hxx>
#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepGProp.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GProp_GProps.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <GeomConvert.hxx>
#include <GeomLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <gp_Elips.hxx>
#include <numbers>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "Cells.h"
#include "DivideClosedKernel.h"
#include "EnclosureKernel.h"
#include "ExactFormsKernel.h"
#include "FileFaultsKernel.h"
#include "KernelSolids.h"
#include "NormalFormKernel.h"
#include "PlacementKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceReachKernel.h"
#include "WholeFacesKernel.h"

namespace {

// The map compares shapes without regard to their orientation, so an edge between two faces counts
// once: a box has 12 edges here, not 24.
int Count(const TopoDS_Shape& shape, TopAbs_ShapeEnum type) {
  TopTools_IndexedMapOfShape found;
  TopExp::MapShapes(shape, type, found);
  return found.Extent();
}

// The sign follows from the way the faces are turned: a solid that is inside out gives a negative
// volume. The last argument asks the integration for a relative error of 1e-9, far below what the
// tests allow.
double Volume(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::VolumeProperties(shape, properties, 1e-9);
  return properties.Mass();
}

// This is the centre of the area, which for a curved face generally lies beside the surface and
// not on it.
gp_Pnt CentreOf(const TopoDS_Shape& face) {
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(face, properties);
  return properties.CentreOfMass();
}

TopoDS_Shape DrilledBlock() {
  // The drill starts at z -1 and ends at 41, so that it pierces the block without ends that
  // coincide with its faces.
  gp_Ax2 hole(gp_Pnt(50, 30, -1), gp::DZ());
  return BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(100, 60, 40).Solid(), BRepPrimAPI_MakeCylinder(hole, 8, 42).Solid());
}

// The half axes are 9 and 5, so the area is 45 pi, about 141.37. Pushed up by 20 it fills 2827.43;
// led by one radian round an axis 50 away, its centre travels 50 and it fills 7068.58.
TopoDS_Face EllipseAt(double x) {
  const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(gp_Elips(gp_Ax2({x, 0, 0}, {0, 0, 1}), 9, 5));
  return BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(edge).Wire());
}

TEST(NormalForm, ClosedFacesAndEdgesAreDivided) {
  struct Case {
    const char* name;
    TopoDS_Shape shape;
    int faces;
    double volume;
  };
  // A side that closes one way counts twice, and one that closes both ways four times: the block
  // has 6 flat faces and 2 halves, the cylinder 2 and 2, the torus 2 times 2. A ball gets only 2,
  // since its meridians end at the poles. The volume of the block is 240000 less pi * 64 * 40.
  const Case cases[] = {
      {"drilled block", DrilledBlock(), 8, 231957.5228},
      {"cylinder", BRepPrimAPI_MakeCylinder(10, 20).Solid(), 4, 6283.1853},
      {"cone with a tip", BRepPrimAPI_MakeCone(10, 0, 30).Solid(), 3, 3141.5927},
      {"sphere", BRepPrimAPI_MakeSphere(10).Solid(), 2, 4188.7902},
      {"torus", BRepPrimAPI_MakeTorus(20, 5).Solid(), 4, 9869.6044},
      {"elliptical rod", BRepPrimAPI_MakePrism(EllipseAt(0), gp_Vec(0, 0, 20)).Shape(), 4, 2827.4334},
      {"bent one", BRepPrimAPI_MakeRevol(EllipseAt(50), gp_Ax1({0, 0, 0}, {0, 1, 0}), 1.0).Shape(), 4, 7068.5835},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    KernelResult result = ToNormalForm(c.shape);
    EXPECT_EQ(Count(result.shape, TopAbs_FACE), c.faces);
    EXPECT_NEAR(Volume(result.shape), c.volume, 0.01);
    EXPECT_TRUE(BRepCheck_Analyzer(result.shape).IsValid());
    TopTools_IndexedMapOfShape edges;
    TopExp::MapShapes(result.shape, TopAbs_EDGE, edges);
    for (int i = 1; i <= edges.Extent(); ++i) {
      const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
      // A closed edge has one vertex at both ends. Those at the tip of a cone or the pole of a
      // ball have that too, but they have no length that could be divided.
      EXPECT_TRUE(BRep_Tool::Degenerated(edge) || !TopExp::FirstVertex(edge).IsSame(TopExp::LastVertex(edge)));
    }
    EXPECT_TRUE(ToNormalForm(result.shape).shape.IsSame(result.shape)) << "what is fine stays the same object";
  }
}

TEST(NormalForm, UntouchedFacesAreSharedAndHalvesKnowTheirOrigin) {
  TopoDS_Shape block = DrilledBlock();
  KernelResult result = ToNormalForm(block);
  TopTools_IndexedMapOfShape before, after;
  TopExp::MapShapes(block, TopAbs_FACE, before);
  TopExp::MapShapes(result.shape, TopAbs_FACE, after);
  // Of the 7 faces, the 4 outer walls do not touch the bore and must come back as the same
  // objects. Top and bottom are replaced because the rims of the bore are divided, and only the
  // bore itself turns into two.
  int same = 0, halved = 0;
  for (int i = 1; i <= before.Extent(); ++i) {
    same += after.Contains(before(i));
    halved += result.history->Modified(before(i)).Extent() == 2;
  }
  EXPECT_EQ(same, 4);
  EXPECT_EQ(halved, 1);
}

TEST(NormalForm, ShapesFromOutsideBecomeSolidsWithMaterialInside) {
  TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
  TopTools_IndexedMapOfShape shells;
  TopExp::MapShapes(block, TopAbs_SHELL, shells);
  for (const TopoDS_Shape& input : {block.Reversed(), shells(1), shells(1).Reversed()}) {
    TopoDS_Shape solid = ToSolid(input).shape;
    EXPECT_EQ(solid.ShapeType(), TopAbs_SOLID);
    // Setting the solid forward drops its own orientation. The volume is then 1000 only if the
    // shell inside is turned the right way; a solid that owed its sign to its own reversal would
    // give -1000.
    EXPECT_NEAR(Volume(solid.Oriented(TopAbs_FORWARD)), 1000, 1e-6) << "whoever takes it by itself";
  }
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(block, TopAbs_FACE, faces);
  // A single face encloses nothing, and a null shape has nothing at all: both must be refused with
  // an exception instead of coming back as some shape.
  EXPECT_THROW(ToSolid(faces(1)), KernelFailure);
  EXPECT_THROW(ToSolid(TopoDS_Shape()), KernelFailure);
}

struct Entering {
  const char* name;
  TopoDS_Shape shape;
  int faces;  // afterwards
};

static void ExpectToEnterWhole(const std::vector<Entering>& cases) {
  for (const auto& [name, shape, faces] : cases) {
    SCOPED_TRACE(name);
    const TopoDS_Shape solid = ToSolid(shape).shape;
    EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
    EXPECT_EQ(Count(solid, TopAbs_FACE), faces);
    // The given volume is the measure here, so a shape in the list must already have its material
    // inside.
    EXPECT_NEAR(Volume(solid), Volume(shape), 1e-6 * Volume(shape));
  }
}

// What the kernel's tools leave unfinished when they divide closed faces must not show.
TEST(NormalForm, SoundSolidsStaySound) {
  const TopoDS_Shape rod = BRepPrimAPI_MakeCylinder(10, 100).Solid();
  // The ball around (0, 0, 10) cuts the rod's wall at z = 10 + sqrt(625 - 100), about 32.9. What
  // remains has a flat foot, two halves of the wall and two of the cap.
  const TopoDS_Shape dome = BRepAlgoAPI_Common(rod, BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 10), 25).Solid());
  BRepAlgoAPI_BuilderAlgo parted;  // three solids with common faces
  TopTools_ListOfShape bodies;
  bodies.Append(BRepPrimAPI_MakeBox(40, 40, 40).Solid());
  bodies.Append(BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(0, 20, 20), gp::DX()), 10, 60).Solid());
  parted.SetArguments(bodies);
  parted.Build();
  const TopoDS_Shape mould = BRepPrimAPI_MakeBox(gp_Pnt(-20, -20, 0), gp_Pnt(20, 20, 40)).Solid();
  // The rod is parted at z 40 and joined again, which leaves an edge all around there. Two halves
  // below it, two above and the two ends make six faces.
  const TopoDS_Shape moulded = BRepAlgoAPI_Fuse(BRepAlgoAPI_Common(rod, mould), BRepAlgoAPI_Cut(rod, mould));
  BRepBuilderAPI_Sewing quarters;  // of a ball; the two round ones meet from pole to pole, and do not merge
  // The two pieces cover the turns from 0 to 90 and from 90 to 180 degrees. Both have a flat face
  // on the plane x = 0, and its centre has x 0 as well. These two are left out, so that a closed
  // skin of two round and two flat faces gets sewn.
  for (const gp_Dir& start : {gp::DX(), gp::DY()})
    for (TopExp_Explorer face(
             BRepPrimAPI_MakeSphere(gp_Ax2(gp::Origin(), gp::DZ(), start), 10, std::numbers::pi / 2).Shape(),
             TopAbs_FACE);
         face.More(); face.Next())
      if (std::abs(CentreOf(face.Current()).X()) > 1e-6) quarters.Add(face.Current());
  quarters.Perform();
  // The 13 of the parted bodies are six walls of the box, discs at x 0, 40 and 60, and two halves
  // each of the pin inside and outside the box. Faces that two solids share count once.
  ExpectToEnterWhole({{"dome", dome, 5},
                      {"spline rod", BRepBuilderAPI_NurbsConvert(rod).Shape(), 4},
                      {"parted", parted.Shape(), 13},
                      {"moulded in two halves", moulded, 6},
                      {"half a ball", ToSolid(quarters.SewedShape()).shape, 4}});
}

// The kernel divides what was turned all around in the wrong places, unless its outline goes on round and round.
TEST(NormalForm, TurnedRingsStayWhole) {
  const auto ring = [](const Handle(Geom_Curve) & outline) {
    const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(outline, outline->FirstParameter(), outline->LastParameter());
    const TopoDS_Face section = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(edge).Wire(), true);
    return BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape();
  };
  const gp_Ax2 place(gp_Pnt(40, 0, 0), gp::DY());
  const Handle(Geom_Curve) circle = new Geom_Circle(place, 5);
  const Handle(Geom_BSplineCurve) spline = GeomConvert::CurveToBSplineCurve(new Geom_Ellipse(place, 5, 3));
  // A spline that is not periodic has a start and an end that merely meet, so this outline does
  // not go on round and round as the circle does.
  spline->SetNotPeriodic();
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2(gp::Origin(), gp::DX()), 2, 60).Solid();
  const TopoDS_Shape spoke = BRepPrimAPI_MakeCylinder(gp_Ax2(gp::Origin(), gp::DX()), 2, 40).Solid();
  const TopoDS_Shape turned = ring(circle);
  const TopoDS_Edge touching = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(gp_Pnt(5, 0, 0), gp::DY()), 5));
  const TopoDS_Face rod = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(touching).Wire(), true);
  // A whole ring closes both ways and gets four faces. The pin runs through the tube between x 35
  // and 45 and adds two halves of a bore. The spoke ends in the middle of the tube and adds two
  // halves and the disc at the origin. The last rod has radius 5 around x 5, so it touches the
  // axis that it is turned about.
  ExpectToEnterWhole({{"ring", turned, 4},
                      {"oval ring, as a spline", ring(spline), 4},
                      {"bored ring", BRepAlgoAPI_Cut(turned, pin), 6},
                      {"ring with a spoke", BRepAlgoAPI_Fuse(turned, spoke), 7},
                      {"rod bent as tightly as it is thick", BRepPrimAPI_MakeRevol(rod, gp::OZ(), 1.5).Shape(), 4}});
}

// It encloses no volume that its halves could be compared by.
TEST(NormalForm, ATurnedTubeWithAWindowEnters) {
  const TopoDS_Shape tube = BRepPrimAPI_MakeCylinder(30, 41).Face(),
                     window = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 29}, {-0.4, 0.9, 0}), 4.1, 99).Solid();
  gp_Trsf turn;
  turn.SetRotation(gp_Ax1({1, 2, 3}, {1, 1, 1}), 1);
  // As a copy is asked for, the turn is worked into the geometry itself and not just noted as a
  // location.
  const TopoDS_Shape turned = BRepBuilderAPI_Transform(BRepAlgoAPI_Cut(tube, window), turn, true).Shape();
  EXPECT_EQ(CellsIn(ToNormalFormSoundly(turned).shape, TopAbs_FACE).Extent(), 2);
}

// The tip of a drilled hole just gets to the line where the bore below it is divided.
TEST(NormalForm, ABoreIsDividedBesideWhatTouchesItsHalves) {
  // The bore has its axis at y 20, z 20 and its seam at y 24, so the line opposite the seam lies
  // at y 16, z 20. The tip narrows from radius 2 at z 20.5 to nothing at 19.5. At z 20 its radius
  // is 1, and 15 + 1 is just that 16.
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({41, 20, 20}, -gp::DX(), gp::DY()), 4, 42).Solid(),
                     hole = BRepPrimAPI_MakeCylinder(gp_Ax2({20, 15, 50}, -gp::DZ(), gp::DX()), 2, 29.5).Solid(),
                     tip = BRepPrimAPI_MakeCone(gp_Ax2({20, 15, 20.5}, -gp::DZ(), gp::DX()), 2, 0, 1).Solid();
  TopoDS_Shape block = kernel_test::Block(40, 40, 40);
  for (const TopoDS_Shape& tool : {tip, hole, bore}) block = BRepAlgoAPI_Cut(block, tool);
  const TopoDS_Shape solid = ToSolid(block).shape;
  EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
  EXPECT_NEAR(kernel_test::Volume(solid), kernel_test::Volume(block), 1e-3);
}

// Merging what is left of the halves of one bore changes edges that it shares with the next one.
TEST(NormalForm, BoresThatCrossStaySound) {
  const auto bore = [](const gp_Pnt& from, const gp_Dir& axis, double radius, double depth) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2(from, axis), radius, depth).Solid();
  };
  TopoDS_Shape block = BRepPrimAPI_MakeBox(111.1, 38.2, 40.7).Solid();
  // The wide bore ends at x 9.6 and reaches up to z 24.6. The first one covers x 7.5 to 12 and
  // reaches down to z 22.9, so these two cut into each other near the end of the wide one.
  for (const TopoDS_Shape& tool :
       {bore({9.75, -1, 25.15}, gp::DY(), 2.25, 41), bore({-1, 31.85, 16.15}, gp::DX(), 4.75, 30.6),
        bore({-1, 31.85, 16.15}, gp::DX(), 8.45, 10.6), bore({13.5, 25.5, -1}, gp::DZ(), 4.2, 43)})
    block = BRepAlgoAPI_Cut(block, tool);
  ASSERT_TRUE(BRepCheck_Analyzer(block).IsValid());
  GProp_GProps before, after;
  BRepGProp::VolumeProperties(block, before);
  const TopoDS_Shape solid = ToSolid(block).shape;
  BRepGProp::VolumeProperties(solid, after);
  EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
  EXPECT_NEAR(after.Mass(), before.Mass(), 0.01);
}

// A solid that leaves has the faces and edges that it came with.
TEST(NormalForm, HalvesBecomeWholeAgain) {
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(20, 20, -1), gp::DZ()), 5, 20).Solid();
  const TopoDS_Shape cases[] = {
      BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(40, 40, 10).Solid(), pin),
      BRepAlgoAPI_Fuse(BRepPrimAPI_MakeBox(40, 40, 10).Solid(), pin), BRepPrimAPI_MakeCone(10, 0, 5).Solid(),
      BRepPrimAPI_MakeTorus(10, 3, std::numbers::pi / 2).Solid(),
      // A countersink has its seam elsewhere than the hole below it.
      BRepAlgoAPI_Cut(BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(40, 40, 10).Solid(), pin),
                      BRepPrimAPI_MakeCone(gp_Ax2({20, 20, 8}, gp::DZ(), gp::DY()), 5, 7, 2))};
  // The text holds geometry, images and tolerances as well as the structure, so it also shows a
  // change within an edge, which the counts below would miss.
  const auto written = [](const TopoDS_Shape& shape) {
    std::ostringstream text;
    BRepTools::Write(shape, text);
    return text.str();
  };
  for (const TopoDS_Shape& given : cases) {
    const TopoDS_Shape solid = ToSolid(given).shape;
    const std::string before = written(solid);
    const TopoDS_Shape whole = WholeFaces(solid).shape;
    EXPECT_TRUE(written(solid) == before) << "what was written into it would lead the kernel astray the next time";
    EXPECT_TRUE(BRepCheck_Analyzer(whole).IsValid());
    EXPECT_NEAR(Volume(whole), Volume(given), 1e-6);
    EXPECT_EQ(Count(whole, TopAbs_FACE), Count(given, TopAbs_FACE));
    EXPECT_EQ(Count(whole, TopAbs_EDGE), Count(given, TopAbs_EDGE));
  }
}

// As where one half of a bore was drawn anew, from its other side.
TEST(NormalForm, HalvesThatBeginApartBecomeWholeAgain) {
  // Each half sweeps half a turn from its own beginning, so the two sides lie on surfaces that
  // start half a turn apart. The fusion leaves two half sides, and two half discs at each end: six
  // faces. Only the round halves are joined again, so five remain and not three.
  const auto half = [](const gp_Dir& beginning) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2({}, gp::DZ(), beginning), 5, 20, std::numbers::pi).Solid();
  };
  const TopoDS_Shape pin = ToSolid(BRepAlgoAPI_Fuse(half(gp::DX()), half(-gp::DX())).Shape()).shape;
  ASSERT_EQ(Count(pin, TopAbs_FACE), 6);
  const TopoDS_Shape whole = WholeFaces(pin).shape;
  EXPECT_EQ(Count(whole, TopAbs_FACE), 5);
  EXPECT_TRUE(BRepCheck_Analyzer(whole).IsValid());
}

// Its mouth was open on one side until the slope around that moved out: what came then is no half of it.
TEST(NormalForm, ABoreThatClosesBecomesWhole) {
  // The slope runs from (30, 20) to (0, 40). At x 18 it is at y 28, below the foot of the pin at
  // 28.5, so the bore is open there. Moved out by 1 along its normal, it rises by about 1.2 to y
  // 29.2 and closes the mouth. The eight faces are the six of the wedge, the wall of the bore and
  // its floor.
  BRepBuilderAPI_MakePolygon outline({0, 0, 0}, {30, 0, 0}, {30, 20, 0}, {0, 40, 0}, true);
  const TopoDS_Shape wedge =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 20)).Shape();
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2({15, 28.5, 10}, gp::DY(), gp::DX()), 3, 20).Solid();
  std::stringstream file;
  BRepTools::Write(BRepAlgoAPI_Cut(wedge, pin), file);
  TopoDS_Shape read;
  // Reading the text back builds new objects throughout, so the solid shares nothing with what the
  // boolean made.
  BRepTools::Read(read, file, BRep_Builder());
  const TopoDS_Shape solid = ToSolid(read).shape;
  gp_Trsf out;
  out.SetTranslation({0.5547, 0.83205, 0});
  const TopoDS_Shape moved = MoveFaces(solid, {kernel_test::FaceAt(solid, 25, 23.3333, 5)}, out).shape;
  EXPECT_EQ(Count(WholeFaces(moved).shape, TopAbs_FACE), 8);
}

// A ball that is cut off on two sides beside its poles.
TEST(NormalForm, ABallThatIsCutOffAskewLeavesSoundly) {
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(gp_Ax2({}, gp::DY()), 1, 4).Solid();
  // The poles are at (0, 0, 3) and (0, 0, -3). The slab begins at y 0.3 and leaves them out, but
  // its first cut passes close beside them.
  const TopoDS_Shape ball =
      BRepAlgoAPI_Common(BRepPrimAPI_MakeSphere(3).Solid(), BRepPrimAPI_MakeBox({-4, 0.3, -4}, {4, 1.6, 4}).Solid());
  const TopoDS_Shape solid = ToSolid(BRepAlgoAPI_Fuse(ball, pin)).shape, whole = WholeFaces(solid).shape;
  EXPECT_LT(Count(whole, TopAbs_FACE), Count(solid, TopAbs_FACE));
  EXPECT_TRUE(BRepCheck_Analyzer(whole).IsValid());
  EXPECT_NEAR(Volume(whole), Volume(solid), 1e-6);
}

// Booleans and merges leave faces on trimmed surfaces. One of the pins only touches the other's wall from inside, so
// that nothing but a point joins the two parts of its half.
TEST(NormalForm, TheGivenShapeStaysAsItIs) {
  const auto pin = [](const gp_Pnt& foot, const gp_Dir& axis, double radius, double height) {
    return BRepPrimAPI_MakeCylinder(gp_Ax2(foot, axis), radius, height).Solid();
  };
  // The slim pin has radius 5 around y 3, so it reaches to y 8 and touches the wall of radius 8
  // from inside. The disc has radius 14 around x 6 and ends at x -8, so a strip of the wall of
  // radius 10 stays bare on that side.
  const struct {
    const char* name;
    TopoDS_Shape shape;
    int faces;
  } cases[] = {
      {"a disc around a pin", BRepAlgoAPI_Fuse(pin({0, 0, 0}, gp::DZ(), 10, 60), pin({6, 0, 20}, gp::DZ(), 14, 10)), 7},
      {"crossing pins", BRepAlgoAPI_Fuse(pin({0, 0, 0}, gp::DZ(), 8, 50), pin({-20, 3, 25}, gp::DX(), 5, 40)), 11},
  };
  for (const auto& [name, shape, faces] : cases) {
    SCOPED_TRACE(name);
    ShapeUpgrade_UnifySameDomain unify(shape);
    unify.Build();
    const TopoDS_Shape own = unify.Shape();
    const double volume = Volume(own);
    const TopoDS_Shape solid = ToSolid(own).shape;
    // The input is looked at again after ToSolid has run, which could have written into parts that
    // it shares with the result.
    for (const TopoDS_Shape& each : {own, solid}) {
      EXPECT_TRUE(BRepCheck_Analyzer(each).IsValid());
      EXPECT_NEAR(Volume(each), volume, 1e-3);
    }
    EXPECT_EQ(Count(solid, TopAbs_FACE), faces);
  }
}

// Also those that lie wholly within one rough corner.
TEST(NormalForm, EdgesWithoutALengthAreTakenOut) {
  // The speck is 2e-8 long at a corner with tolerance 1e-7, or 0.02 long at one with 0.03. Its
  // only vertex covers it in both cases, although 0.02 is a real length by itself.
  for (const auto& [length, tolerance] : {std::pair(2e-8, 1e-7), {0.02, 0.03}}) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
    TopTools_IndexedDataMapOfShapeListOfShape faces;
    TopExp::MapShapesAndAncestors(block, TopAbs_EDGE, TopAbs_FACE, faces);
    const TopoDS_Edge beside = TopoDS::Edge(faces.FindKey(1));
    const TopoDS_Vertex corner = TopExp::FirstVertex(beside);
    const BRep_Builder builder;
    builder.UpdateVertex(corner, tolerance);
    TopoDS_Edge speck;
    builder.MakeEdge(speck, new Geom_Line(BRep_Tool::Pnt(corner), gp::DX()), 1e-7);
    builder.Add(speck, corner.Oriented(TopAbs_FORWARD));
    builder.Add(speck, corner.Oriented(TopAbs_REVERSED));
    builder.Range(speck, 0, length);
    BRepTools_ReShape changes;
    TopAbs_Orientation along = TopAbs_FORWARD;
    // Both faces beside the chosen edge get the speck, one forward and the other reversed, so that
    // the two uses cancel and the shell stays closed. A box has 12 edges, and the speck is the
    // thirteenth.
    for (const TopoDS_Shape& face : faces(1)) {
      const TopoDS_Shape wire = TopoDS_Iterator(face).Value().Oriented(TopAbs_FORWARD);
      TopoDS_Shape longer = wire.EmptyCopied();
      for (TopoDS_Iterator edge(wire); edge.More(); edge.Next()) builder.Add(longer, edge.Value());
      builder.Add(longer, speck.Oriented(along));
      along = TopAbs_REVERSED;
      changes.Replace(wire, longer);
    }
    const TopoDS_Shape written = changes.Apply(block);
    ASSERT_EQ(Count(written, TopAbs_EDGE), 13);
    const TopoDS_Shape solid = ToSolid(written).shape;
    EXPECT_EQ(Count(solid, TopAbs_EDGE), 12) << length;
    EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
  }
}

// Between two lines that are one but for the last digits, as files have it: such a face would cross itself as soon as
// it gets longer.
TEST(NormalForm, FacesAsNarrowAsANeedleAreTakenOut) {
  for (const bool roundFirst : {false, true}) {
    const TopoDS_Shape quarter = BRepPrimAPI_MakeCylinder(10, 20, std::numbers::pi / 2).Solid();
    const TopoDS_Edge edge = kernel_test::EdgeAt(quarter, {10, 0, 10});
    const TopoDS_Face side = kernel_test::FaceAt(quarter, {10 * std::sqrt(0.5), 10 * std::sqrt(0.5), 10});
    const BRep_Builder builder;
    const double off = 2e-4;
    TopLoc_Location place;
    double first = 0, last = 0;
    const Handle(Geom_Curve) line = BRep_Tool::Curve(edge, first, last);
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, side, first, last);
    TopoDS_Edge beside;
    builder.MakeEdge(beside, Handle(Geom_Curve)::DownCast(line->Translated(gp_Vec(0, off, 0))), 1e-7);
    // On a radius of 10, a way of 2e-4 is an angle of 2e-5, hence off / 10. The two lines share
    // their end vertices, whose tolerance of 3e-4 set below spans the gap.
    builder.UpdateEdge(beside, Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(off / 10, 0))),
                       BRep_Tool::Surface(side, place), place, 1e-7);
    builder.Range(beside, first, last);
    for (TopoDS_Iterator end(edge.Oriented(TopAbs_FORWARD)); end.More(); end.Next()) {
      builder.UpdateVertex(TopoDS::Vertex(end.Value()), 1.5 * off);
      builder.Add(beside, end.Value());
    }
    TopoDS_Shell shell;
    builder.MakeShell(shell);
    std::vector<TopoDS_Shape> border;  // of the needle
    for (TopExp_Explorer face(quarter, TopAbs_FACE); face.More(); face.Next()) {
      TopoDS_Shape copy = face.Current().EmptyCopied();
      TopoDS_Wire wire;
      builder.MakeWire(wire);
      for (TopExp_Explorer it(face.Current().Oriented(TopAbs_FORWARD), TopAbs_EDGE); it.More(); it.Next()) {
        const bool isSide = face.Current().IsSame(side), isEdge = it.Current().IsSame(edge);
        const TopoDS_Shape next = isSide && isEdge ? beside.Oriented(it.Current().Orientation()) : it.Current();
        builder.Add(wire, next);
        // An edge of the needle has to run against its use in the neighbour. The neighbour's edges
        // are read with the face set forward, so for a reversed face the direction is the opposite
        // one already. The copy still has the orientation of the face at this point; it is set
        // forward only after the loop.
        if (isEdge) border.push_back(copy.Orientation() == TopAbs_REVERSED ? next : next.Reversed());
      }
      wire.Closed(true);
      copy.Orientation(TopAbs_FORWARD);
      builder.Add(copy, wire);
      builder.Add(shell, copy.Oriented(face.Current().Orientation()));
    }
    ASSERT_EQ(border.size(), 2u);
    // The needle's border may be written with either line first, and the outcome must not depend
    // on it.
    if (roundFirst) std::swap(border[0], border[1]);
    TopoDS_Wire around;
    builder.MakeWire(around);
    for (const TopoDS_Shape& each : border) builder.Add(around, each);
    around.Closed(true);
    TopoDS_Face needle;
    builder.MakeFace(needle, new Geom_Plane(gp_Pnt(10, 0, 0), gp::DX()), 1e-7);
    builder.Add(needle, around);
    builder.Add(shell, needle);
    shell.Closed(true);
    TopoDS_Solid written;
    builder.MakeSolid(written);
    builder.Add(written, shell);
    ASSERT_EQ(Count(written, TopAbs_FACE), 6);
    const TopoDS_Shape solid = ToSolid(written).shape;
    // A quarter of a rod has two ends, two flat walls and a round one, with nine edges. The needle
    // and the second line must be gone, and the volume is a quarter of pi * 100 * 20.
    EXPECT_EQ(Count(solid, TopAbs_FACE), 5);
    EXPECT_EQ(Count(solid, TopAbs_EDGE), 9);
    EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
    EXPECT_NEAR(Volume(solid), 500 * std::numbers::pi, 0.01);
  }
}

// As files have them that write few digits: the images of the rims start a little beside that of the seam.
TEST(NormalForm, BordersOfClosedFacesStartAtTheSeam) {
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(1.1, 4.5).Solid();
  const TopoDS_Face side = kernel_test::FaceAt(pin, {1.1, 0, 2});
  const auto imageOf = [](const TopoDS_Edge& edge, const TopoDS_Face& face, double beside = 0) {
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
    return Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(beside, 0)));
  };
  // The first rim is shifted by -7e-5, and std::exchange leaves 5e-4 for the second. These are
  // angles on a radius of 1.1, so the ways stay within the 1e-3 given to edges and vertices. The
  // seam, which has two images, is not moved.
  double off = -7e-5;
  for (TopExp_Explorer it(side, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge edge = TopoDS::Edge(it.Current().Oriented(TopAbs_FORWARD));
    BRep_Builder().UpdateVertex(TopExp::FirstVertex(edge), 1e-3);
    if (!BRep_Tool::IsClosed(edge, side))
      BRep_Builder().UpdateEdge(edge, imageOf(edge, side, std::exchange(off, 5e-4)), side, 1e-3);
  }
  const TopoDS_Shape met = WithSeamsMet(pin).shape;
  const TopoDS_Face now = kernel_test::FaceAt(met, {1.1, 0, 2});
  EXPECT_FALSE(now.IsSame(side)) << "the given one stays as it is";
  for (TopExp_Explorer it(now, TopAbs_EDGE); it.More(); it.Next()) {
    // A start at 0 and one at a whole turn both lie on the seam, so it is the remainder by a turn
    // that has to vanish.
    const double start = imageOf(TopoDS::Edge(it.Current()), now)->Value(0).X();
    EXPECT_NEAR(std::remainder(start, 2 * std::numbers::pi), 0, 1e-12);
  }
  EXPECT_TRUE(BRepCheck_Analyzer(ToSolid(pin).shape).IsValid());
  EXPECT_TRUE(WithSeamsMet(met).shape.IsSame(met));
}

// A boss on the round end of a lug: below the seam, a border lies in line with it, but for a hundredth of a micron.
TEST(NormalForm, BordersBelowASeamLieInLineWithIt) {
  // Below z 12 only the half with y above 0 stands: 50 pi * 12 and 100 pi * 8 make 1400 pi. The
  // border at (10, 0) continues the seam above it, at angle 0. Shifted by -1e-8, its image lies
  // just outside the range from 0 to a turn.
  const TopoDS_Shape lug = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(10, 20).Solid(),
                                           BRepPrimAPI_MakeBox(gp_Pnt(-20, -20, -1), gp_Pnt(20, 0, 12)).Solid());
  const TopoDS_Face side = kernel_test::FaceAt(lug, {0, 10, 6});
  const TopoDS_Edge border = kernel_test::EdgeAt(side, {10, 0, 6});
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(border, side, first, last);
  BRep_Builder().UpdateEdge(border, Handle(Geom2d_Curve)(), side, 1e-7);  // as a part of the seam it had two
  BRep_Builder().UpdateEdge(border, Handle(Geom2d_Curve)::DownCast(image->Translated(gp_Vec2d(-1e-8, 0))), side, 1e-7);
  const TopoDS_Shape solid = ToSolid(lug).shape;
  EXPECT_TRUE(kernel_test::IsSolid(solid, 1400 * std::numbers::pi, 6));
  EXPECT_TRUE(ToNormalForm(solid).shape.IsSame(solid));
}

// The kernel reads the borders of some surfaces a turn apart, and bridges the way with poles.
TEST(NormalForm, PolesWhereTheFaceHasNoneGo) {
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(2, 5).Solid();
  const TopoDS_Face side = kernel_test::FaceAt(pin, {0, 2, 2});
  const BRep_Builder builder;
  constexpr double Turn = 2 * std::numbers::pi;
  const auto along = [](double from, double height, const gp_Dir2d& way) {
    return new Geom2d_Line(gp_Pnt2d(from, height), way);
  };
  TopoDS_Shape wire = TopoDS_Iterator(side.Oriented(TopAbs_FORWARD)).Value();
  // A shape that was added to another is frozen, and the builder refuses to add to it unless it is
  // set free.
  wire.Free(true);
  for (const TopoDS_Shape& each : kernel_test::CellsOf(side, TopAbs_EDGE)) {
    const TopoDS_Edge edge = TopoDS::Edge(each.Oriented(TopAbs_FORWARD));
    if (BRep_Tool::IsClosed(edge, side)) {
      // The images of the seam are set two turns apart. Along the bottom, the border then takes a
      // pole from -Turn to 0 and the rim from 0 to Turn. It goes up and comes back at height 5 by
      // a pole from Turn to 0 and the rim from 0 to -Turn. It closes only with the poles.
      builder.UpdateEdge(edge, along(Turn, 0, gp::DY2d()), along(-Turn, 0, gp::DY2d()), side, 1e-7);
      continue;
    }
    const TopoDS_Vertex corner = TopExp::FirstVertex(edge);
    const bool isTop = BRep_Tool::Pnt(corner).Z() > 1;
    if (isTop) builder.UpdateEdge(edge, along(-Turn, 5, gp::DX2d()), side, 1e-7);
    TopoDS_Edge pole;
    builder.MakeEdge(pole);
    builder.UpdateEdge(pole, along(isTop ? 0 : -Turn, isTop ? 5 : 0, gp::DX2d()), side, 1e-7);
    builder.Range(pole, 0, Turn);
    builder.Degenerated(pole, true);
    builder.Add(pole, corner.Oriented(TopAbs_FORWARD));
    builder.Add(pole, corner.Oriented(TopAbs_REVERSED));
    builder.Add(wire, pole.Oriented(isTop ? TopAbs_REVERSED : TopAbs_FORWARD));
  }
  EXPECT_TRUE(kernel_test::IsSolid(ToSolid(pin).shape, 20 * std::numbers::pi, 4));
}

// A rough corner may cover a short edge as a whole: the ridge of a hipped roof is there on its two sides alone.
TEST(NormalForm, BordersThatACornerCoversStay) {
  constexpr double Half = 0.03, Height = 8;
  // The upper face of the wedge shrinks to a line from x 4.97 to 5.03. A corner in the middle with
  // tolerance 0.03003 covers both of its ends, each 0.03 away.
  const TopoDS_Shape roof = BRepPrimAPI_MakeWedge(10, Height, 10, 5 - Half, 5, 5 + Half, 5).Solid();
  const TopoDS_Edge ridge = kernel_test::EdgeAt(roof, 5, Height, 5);
  const BRep_Builder builder;
  TopoDS_Vertex corner;
  builder.MakeVertex(corner, {5, Height, 5}, 1.001 * Half);
  BRepTools_ReShape sides, corners;
  // In the two long sides a pole takes the place of the ridge, with the image and the range that
  // the ridge has there. At 0.4 of the height these slopes have come in by 0.4 of 5, which gives z
  // 2 and 8.
  for (const double z : {2., 8.}) {
    const TopoDS_Face side = kernel_test::FaceAt(roof, 5, Height * 0.4, z);
    TopoDS_Shape next = side.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (TopoDS_Iterator wire(side.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next()) {
      TopoDS_Shape border = wire.Value().EmptyCopied().Oriented(TopAbs_FORWARD);
      for (TopoDS_Iterator edge(wire.Value().Oriented(TopAbs_FORWARD)); edge.More(); edge.Next()) {
        TopoDS_Edge pole;
        double from = 0, to = 0;
        const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(ridge, side, from, to);
        builder.MakeEdge(pole);
        builder.UpdateEdge(pole, image, side, 1e-7);
        builder.Range(pole, from, to);
        builder.Degenerated(pole, true);
        for (const TopAbs_Orientation end : {TopAbs_FORWARD, TopAbs_REVERSED}) builder.Add(pole, corner.Oriented(end));
        builder.Add(border, edge.Value().IsSame(ridge) ? pole.Oriented(edge.Value().Orientation()) : edge.Value());
      }
      builder.Add(next, border.Oriented(wire.Value().Orientation()));
    }
    sides.Replace(side, next.Oriented(side.Orientation()));
  }
  // Both ends of the ridge become the one corner, so that the four sloping edges meet there.
  for (TopoDS_Iterator end(ridge); end.More(); end.Next())
    corners.Replace(end.Value().Oriented(TopAbs_FORWARD), corner);
  const TopoDS_Shape given = corners.Apply(sides.Apply(roof));
  ASSERT_TRUE(BRepCheck_Analyzer(given).IsValid());

  EXPECT_TRUE(kernel_test::IsSolid(ToSolid(given).shape, Volume(roof), 5));
}

// Many systems write all faces as free forms.
TEST(NormalForm, FreeFormsThatAreSimpleBecomeWhatTheyAre) {
  const auto rounded = [](const TopoDS_Shape& solid, const std::vector<gp_Pnt>& edges) {
    BRepFilletAPI_MakeFillet rounds(solid);
    // For the block, the first three points pick edges that meet at the corner (100, 60, 40), and
    // the last one picks the rim of the hole, 8 beside its axis.
    for (const gp_Pnt& edge : edges) rounds.Add(2, kernel_test::EdgeAt(solid, edge));
    return rounds.Shape();
  };
  const TopoDS_Shape solids[] = {
      rounded(DrilledBlock(), {{100, 60, 20}, {50, 60, 40}, {100, 30, 40}, {58, 30, 40}}),
      BRepPrimAPI_MakeSphere(10).Solid(),
      BRepPrimAPI_MakeCone(10, 0, 30).Solid(),
      BRepAlgoAPI_Cut(BRepPrimAPI_MakeSphere(10).Solid(), BRepPrimAPI_MakeBox(20, 20, 20).Solid()),
      BRepPrimAPI_MakeTorus(20, 5).Solid(),
  };
  const auto kindsOf = [](const TopoDS_Shape& solid) {
    // A multiset also keeps how often a kind occurs, so one face that stays a free form, or is
    // taken for another kind, makes the comparison fail.
    std::multiset<GeomAbs_SurfaceType> kinds;
    for (const TopoDS_Shape& face : kernel_test::CellsOf(solid, TopAbs_FACE))
      kinds.insert(BRepAdaptor_Surface(TopoDS::Face(face)).GetType());
    return kinds;
  };
  for (const TopoDS_Shape& solid : solids) {
    const TopoDS_Shape exact = ToSolid(solid).shape, free = ToSolid(BRepBuilderAPI_NurbsConvert(solid).Shape()).shape;
    EXPECT_EQ(kindsOf(free), kindsOf(exact));
    EXPECT_TRUE(BRepCheck_Analyzer(free).IsValid());
    EXPECT_NEAR(Volume(free), Volume(exact), 1e-6 * Volume(exact));
  }
}

// As booleans leave them where a tool touches a face along a line.
TEST(NormalForm, OneFreeFormThatIsNotSimpleLeavesTheOthersExact) {
  const TopoDS_Shape free = ToNormalForm(BRepBuilderAPI_NurbsConvert(DrilledBlock()).Shape()).shape;
  std::vector<SurfaceChange> changes = SimpleSurfacesOf(FacesIn(free), [](const TopoDS_Face&) { return 1e-6; });
  ASSERT_EQ(changes.size(), 8);
  const auto hole = std::ranges::find_if(
      changes, [](auto& each) { return each.surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)); });
  // Of six flat faces and two halves of the hole, one half gets a surface that does not fit. It
  // must be named in left and stay a free form while the other seven become exact, and the volume
  // must not suffer from the attempt.
  hole->surface = new Geom_CylindricalSurface(gp_Ax3(), 500);  // far away
  std::vector<TopoDS_Face> left;
  const TopoDS_Shape result = WithFittingSurfaces(free, changes, 2e-6, &left).shape;
  ASSERT_EQ(left.size(), 1);
  EXPECT_TRUE(left[0].IsSame(hole->face));
  EXPECT_EQ(std::ranges::count_if(FacesIn(result), IsFree), 1);
  EXPECT_NEAR(Volume(result), Volume(free), 1e-3);
}

TEST(NormalForm, ArcsOnPlanesHaveOneImageThere) {
  const gp_Circ circle(gp::XOY(), 10);
  const TopoDS_Edge arc = BRepBuilderAPI_MakeEdge(circle, 5, 6);  // its parameters begin elsewhere than the new ones
  const TopoDS_Edge chord = BRepBuilderAPI_MakeEdge(TopExp::LastVertex(arc), TopExp::FirstVertex(arc));
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(arc, chord).Wire(), true);
  TopTools_ListOfShape faces;
  faces.Append(face);
  // The circle turned by 5 radians runs through the same points from 0 to 1 as the old one did
  // from 5 to 6.
  ASSERT_TRUE(LeadAlong({new Geom_Circle(circle.Rotated(gp::OZ(), 5)), 0, 1}, arc, faces));
  double first = 0, last = 0;
  // This compares handles, not forms. An edge with a pair of images, as at a seam, would give a
  // different one for each direction.
  EXPECT_EQ(BRep_Tool::CurveOnSurface(TopoDS::Edge(arc.Reversed()), face, first, last),
            BRep_Tool::CurveOnSurface(arc, face, first, last));
}

TEST(NormalForm, EdgesMayRememberSurfacesThatTheyHaveLeft) {
  const TopoDS_Shape notch = BRepPrimAPI_MakeBox(gp_Pnt(8, -20, 10), gp_Pnt(20, 20, 20)).Solid();
  const TopoDS_Shape shaft = BRepAlgoAPI_Cut(BRepPrimAPI_MakeCylinder(10, 50).Solid(), notch).Shape();
  int nbSeams = 0;  // in two parts, one above the notch
  for (TopExp_Explorer it(shaft, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
    const auto isOnSeam = [&](double at) {
      return curve->Value(at).Distance(gp_Pnt(10, 0, curve->Value(at).Z())) < 1e-6;
    };
    // The explorer comes by a seam twice, once for each direction. On the second visit the curve
    // is a spline and no longer a line, so it is passed over and nbSeams ends at 2. The rims also
    // start and end on the seam, and are passed over because they are circles.
    if (!isOnSeam(first) || !isOnSeam(last) || !curve->IsKind(STANDARD_TYPE(Geom_Line))) continue;
    BRep_Builder().UpdateEdge(edge, GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, first, last)), 1e-7);
    // It has the form of the shaft's own surface but is another object, so the edge gets an image
    // that belongs to none of its faces.
    const Handle(Geom_Surface) left = new Geom_CylindricalSurface(gp_Ax3(), 10);
    BRep_Builder().UpdateEdge(edge, new Geom2d_Line(gp_Pnt2d(), gp::DY2d()), left, {}, 1e-7);
    BRep_Builder().Range(edge, first, last);
    nbSeams++;
  }
  ASSERT_EQ(nbSeams, 2);
  const TopoDS_Shape solid = ToSolid(shaft).shape;
  EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
  EXPECT_NEAR(MeasureVolume(solid).amount, MeasureVolume(shaft).amount, 1e-6);
}

TEST(NormalForm, EdgesThatBorderNothingAreTakenOut) {
  TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
  const TopoDS_Shape top = kernel_test::FaceAt(block, {5, 5, 10});
  TopoDS_Shape scarred = top.EmptyCopied().Oriented(TopAbs_FORWARD);
  for (TopoDS_Iterator wire(top.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next())
    BRep_Builder().Add(scarred, wire.Value());
  // The scar goes into a wire of its own with internal orientation, which means that there is
  // material on both sides of it.
  const TopoDS_Edge scar = BRepBuilderAPI_MakeEdge(gp_Pnt(2, 5, 10), gp_Pnt(8, 5, 10));
  BRep_Builder().Add(scarred, BRepBuilderAPI_MakeWire(TopoDS::Edge(scar.Oriented(TopAbs_INTERNAL))).Wire());
  BRepTools_ReShape changes;
  changes.Replace(top, scarred.Oriented(top.Orientation()));
  const TopoDS_Shape written = changes.Apply(block);
  ASSERT_EQ(Count(written, TopAbs_EDGE), 13);
  const TopoDS_Shape solid = ToSolid(written).shape;
  EXPECT_EQ(Count(solid, TopAbs_EDGE), 12);
  EXPECT_NEAR(Volume(solid), 1000, 1e-6);
  EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
}

// As sorting out rough faces leaves them: here a bump on the top of a block, and one on its corner.
TEST(NormalForm, FacesWithoutASizeAreTakenOut) {
  constexpr double Size = 1e-4;
  // The second bump is flush with the walls at x 10 and y 10, so taking it out concerns these
  // walls and their edges too, and not only the top.
  for (const gp_Pnt& place : {gp_Pnt(5, 5, 10), gp_Pnt(10 - Size, 10 - Size, 10)}) {
    const TopoDS_Shape bump = BRepPrimAPI_MakeBox(place, Size, Size, Size).Solid();
    const TopoDS_Shape written = BRepAlgoAPI_Fuse(BRepPrimAPI_MakeBox(10, 10, 10).Solid(), bump);
    ASSERT_GT(Count(written, TopAbs_FACE), 8);
    const TopoDS_Shape solid = ToSolid(written).shape;
    EXPECT_EQ(Count(solid, TopAbs_FACE), 6);
    EXPECT_EQ(Count(solid, TopAbs_EDGE), 12);
    EXPECT_TRUE(BRepCheck_Analyzer(solid).IsValid());
  }
}

// As booleans leave them where a corner was cut off by next to nothing: each end is replaced by one that was replaced
// already.
TEST(NormalForm, RingsOfEdgesWithoutALengthAreTakenOut) {
  // The sides measure 3e-6, 4.2e-6 and 3e-6, more than the usual tolerance of 1e-7. Taking out one
  // of them moves an end of another. Only the long edge to (9, 9) may remain, although it starts
  // at a corner of the ring.
  BRepBuilderAPI_MakePolygon ring(gp_Pnt(5, 5, 0), gp_Pnt(5, 5 + 3e-6, 0), gp_Pnt(5 + 3e-6, 5, 0), true);
  std::vector<TopoDS_Edge> sides;
  for (TopoDS_Iterator side(ring.Wire()); side.More(); side.Next()) sides.push_back(TopoDS::Edge(side.Value()));
  TopoDS_Compound drawing;
  BRep_Builder().MakeCompound(drawing);
  for (int side : {0, 2, 1}) BRep_Builder().Add(drawing, sides[side]);
  const TopoDS_Vertex far = BRepBuilderAPI_MakeVertex(gp_Pnt(9, 9, 0));
  BRep_Builder().Add(drawing, BRepBuilderAPI_MakeEdge(TopExp::FirstVertex(sides[0]), far).Edge());
  EXPECT_EQ(Count(ToNormalForm(drawing).shape, TopAbs_EDGE), 1);
}

}  // namespace

// As some files have it: a face that begins at the first meridian has its border led the long way round the poles.
static TopoDS_Shape LedTheLongWay(const TopoDS_Shape& solid, const TopoDS_Face& face) {
  constexpr double Turn = 2 * std::numbers::pi;
  const BRep_Builder builder;
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  TopoDS_Shape astray = forward.EmptyCopied();
  for (TopoDS_Iterator wire(forward); wire.More(); wire.Next()) {
    for (TopoDS_Iterator it(wire.Value()); it.More(); it.Next()) {
      const TopoDS_Edge edge = TopoDS::Edge(it.Value().Oriented(TopAbs_FORWARD));
      double from = 0, to = 0;
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, forward, from, to);
      gp_Pnt2d ends[] = {image->Value(from), image->Value(to)};
      // A border at angle 0 is moved to a full turn, which is the same line in space. A face from
      // 0 to 1.2 is then bordered at 1.2 and at 2 pi, so that its image covers the rest of the
      // turn.
      for (gp_Pnt2d& end : ends)
        if (std::abs(end.X()) < 1e-6) end.SetX(Turn);
      const double length = ends[0].Distance(ends[1]);
      // An edge at a pole has no curve in space, so its range may become 0 to length. The others
      // keep theirs, and their line is shifted back by from, so that at the parameter from it lies
      // at its first end.
      if (BRep_Tool::Degenerated(edge)) builder.Range(edge, 0, length);
      const Handle(Geom2d_Line) line = new Geom2d_Line(ends[0], gp_Vec2d(ends[0], ends[1]));
      line->Translate(gp_Vec2d(line->Direction()) * (BRep_Tool::Degenerated(edge) ? 0 : -from));
      builder.UpdateEdge(edge, line, forward, BRep_Tool::Tolerance(edge));
    }
    // With its left side moved to the right, the outline runs the other way round. Reversing the
    // wire makes up for that, and reversing the face below makes up for the reversed wire, so each
    // edge is still used in the direction that its neighbours expect.
    builder.Add(astray, wire.Value().Reversed());
  }
  BRepTools_ReShape exchange;
  exchange.Replace(face, astray.Oriented(TopAbs::Reverse(face.Orientation())));
  return exchange.Apply(solid);
}

TEST(NormalForm, BordersGoTheShortWayRoundPoles) {
  // Parts of a ball, and of a lens: in two pieces, each turned from a bow between two poles.
  for (const auto& [bulge, angle] :
       {std::pair(10., std::numbers::pi / 2), {6., std::numbers::pi / 2}, {10., 1.2}, {6., 0.7}}) {
    SCOPED_TRACE(testing::Message() << bulge << " " << angle);
    const TopoDS_Edge bow =
        BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(gp_Pnt(0, 0, -10), gp_Pnt(bulge, 0, 0), gp_Pnt(0, 0, 10)).Value());
    const TopoDS_Edge axis = BRepBuilderAPI_MakeEdge(TopExp::LastVertex(bow), TopExp::FirstVertex(bow));
    const TopoDS_Face section = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(bow, axis));
    const TopoDS_Shape piece = BRepPrimAPI_MakeRevol(section, gp::OZ(), angle).Shape();
    gp_Trsf turn;
    // The second piece is turned by the angle that the first one covers, so the two meet in a
    // plane and together cover twice the angle.
    turn.SetRotation(gp::OZ(), angle);
    const TopoDS_Shape both = BRepAlgoAPI_Fuse(piece, BRepBuilderAPI_Transform(piece, turn, true).Shape());
    const double volume = Volume(both);
    const TopoDS_Shape given = LedTheLongWay(both, kernel_test::FaceAt(both, bulge, bulge, 0));
    // This makes sure that the border really went the long way, as otherwise the test would prove
    // nothing.
    ASSERT_GT(std::abs(Volume(given) - volume), 1);
    EXPECT_TRUE(kernel_test::IsSolid(ToSolid(given).shape, volume, kernel_test::FaceCount(both)));
  }
}

// The head of a screw that lies across the axis of its surface. Files draw such borders with few points, and do not say
// how far these stray.
TEST(NormalForm, RoughBordersAreExactOnceDivided) {
  // The axis of the ball lies along x, so both poles are at z 0, outside the slab from z 1 to 8.
  // The dome is one band with two round borders that does not close around the axis, and with the
  // two flats it makes three faces.
  const TopoDS_Shape ball = BRepPrimAPI_MakeSphere(gp_Ax2({}, gp::DX(), -gp::DZ()), 10).Solid();
  const TopoDS_Shape head = BRepAlgoAPI_Common(ball, BRepPrimAPI_MakeBox(gp_Pnt(-20, -20, 1), gp_Pnt(20, 20, 8)));
  const double volume = Volume(head);
  const TopoDS_Face dome = kernel_test::FaceAt(head, 0, 8, 6);
  const BRep_Builder builder;
  for (const TopoDS_Shape& border : kernel_test::CellsOf(dome, TopAbs_EDGE)) {
    const TopoDS_Edge edge = TopoDS::Edge(border);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, dome, first, last);
    const auto curve = Handle(Geom_Circle)::DownCast(BRep_Tool::Curve(edge, first, last));
    constexpr int Points = 23;  // where the kernel looks
    const Handle(TColgp_HArray1OfPnt2d) points = new TColgp_HArray1OfPnt2d(1, Points);
    const Handle(TColStd_HArray1OfReal) at = new TColStd_HArray1OfReal(1, Points);
    for (int i = 1; i <= Points; i++) {
      const double way = first + (last - first) * (i - 1) / (Points - 1);
      points->SetValue(i, image->Value(way));
      // The circle is turned by pi about its own axis below, so a point of it is now found at a
      // parameter that differs by pi. The image gets the same shift, since otherwise the two would
      // run half a turn apart.
      at->SetValue(i, way + std::numbers::pi);  // such circles begin anywhere
    }
    Geom2dAPI_Interpolate rough(points, at, false, 1e-7);
    rough.Perform();
    DropImages(edge);
    builder.UpdateEdge(edge, Handle(Geom_Curve)::DownCast(curve->Rotated(curve->Circ().Axis(), std::numbers::pi)),
                       1e-7);
    // The edge claims a tolerance of 1e-7, although its image is only known to be right at the 23
    // points.
    builder.UpdateEdge(edge, rough.Curve(), dome, 1e-7);
    builder.Range(edge, at->First(), at->Last());
  }
  const TopoDS_Shape solid = ToSolid(head).shape;
  EXPECT_TRUE(kernel_test::IsSolid(solid, volume, 3, 1e-3));
  for (const TopoDS_Shape& corner : kernel_test::CellsOf(solid, TopAbs_VERTEX))
    EXPECT_LT(BRep_Tool::Tolerance(TopoDS::Vertex(corner)), 1e-5);
}

// The border of a patch between rounds comes back to its pole: it does not touch itself there.
TEST(NormalForm, PatchesWithAPoleStayWhole) {
  const TopoDS_Shape arm = kernel_test::ArmOnBoss(10, 1.5);
  const double volume = Volume(arm);
  EXPECT_TRUE(
      kernel_test::IsSolid(ToNormalForm(arm).shape, volume, kernel_test::FaceCount(arm) + 1));  // the boss in halves
}

// The round end of a bolt: its surface reaches beyond its axis, where parallels lie on the other side.
TEST(NormalForm, ParallelsOfDomesStayInPlace) {
  // The radius of the tube, 50, exceeds that of the ring, 8. At angle 1 a point of the dome lies 8
  // + 50 * cos(1), about 35, from the axis. At 4.4 the same sum gives about -7.4, which is on the
  // other side.
  const Handle(Geom_Surface) dome = new Geom_ToroidalSurface(gp_Ax3(), 8, 50);
  for (const double from : {1., 4.4}) {  // on both sides of the axis
    const TopoDS_Face inner =
        BRepBuilderAPI_MakeFace(new Geom_OffsetSurface(dome, -0.5), 0, 2, from, from + 0.1, 1e-7).Face();
    const TopoDS_Face settled = TopoDS::Face(WithoutLocations(inner).shape);
    // The middle of the patch as it was given must still lie on the settled face; one that was
    // turned to the other side of the axis would be far from it.
    EXPECT_LT(NearestPoints(settled, BRepBuilderAPI_MakeVertex(PointAt(inner, {1, from + 0.05})).Shape()).distance,
              1e-6);
  }
}

// The curve that leaves the corner at (5, 10) first turns back and crosses the edge that leads there.
TEST(NormalForm, BordersThatCrossByALittleAreMended) {
  const std::array corners = {gp_Pnt(0, 11, 0), gp_Pnt(0, 0, 0), gp_Pnt(10, 0, 0), gp_Pnt(10, 10, 0), gp_Pnt(5, 10, 0)};
  TColgp_Array1OfPnt poles(1, 3);
  // The height of the curve is 10 - 0.06 t + 1.06 t * t. So it dips below the edge at y 10 and
  // meets it again at t of about 0.057, where x is about 5.2 and the edge still runs.
  poles(1) = corners.back(), poles(2) = gp_Pnt(7, 9.97, 0), poles(3) = corners.front();
  BRepBuilderAPI_MakeWire border;
  for (size_t i = 0; i + 1 < corners.size(); i++) border.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  border.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  const TopoDS_Shape given = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()).Face(), gp_Vec(0, 0, 5));
  ASSERT_FALSE(BRepCheck_Analyzer(given).IsValid());
  EXPECT_TRUE(kernel_test::IsSolid(ToSolid(given).shape, std::abs(Volume(given)), 7));
  EXPECT_FALSE(BRepCheck_Analyzer(given).IsValid());  // it stays as it was
}

// A rod whose side lies in four pieces, three on one surface and one on another that begins half a turn on: two pairs
// of them merge beside each other once all are drawn on one surface.
TEST(NormalForm, PiecesMergeBesideOthersThatBeginElsewhere) {
  const Handle(Geom_Surface) side = new Geom_CylindricalSurface(gp_Ax3(), 21);
  const Handle(Geom_Surface) other = new Geom_CylindricalSurface(gp_Ax3(gp::Origin(), gp::DZ(), -gp::DX()), 21);
  constexpr double Pi = std::numbers::pi, A = 0.3, B = 0.7;
  BRepBuilderAPI_Sewing sewing;
  // Measured on the first surface, its pieces cover pi + 0.3 to pi + 0.7, 0.7 to pi + 0.3 and 0.3
  // to 0.7. The piece on the other one covers pi + 0.7 to 2 pi + 0.3. Without the seams at 0.7 and
  // pi + 0.7 two pieces remain, which makes four faces with the ends.
  sewing.Add(BRepBuilderAPI_MakeFace(side, Pi + A, Pi + B, 0, 4, 1e-7).Face());
  sewing.Add(BRepBuilderAPI_MakeFace(side, B, Pi + A, 0, 4, 1e-7).Face());
  sewing.Add(BRepBuilderAPI_MakeFace(side, A, B, 0, 4, 1e-7).Face());
  sewing.Add(BRepBuilderAPI_MakeFace(other, B, Pi + A, 0, 4, 1e-7).Face());
  const std::array turns = {A, B, Pi + A, Pi + B, 2 * Pi + A};
  for (const double height : {0., 4.}) {
    const gp_Circ rim(gp_Ax2({0, 0, height}, gp::DZ()), 21);
    BRepBuilderAPI_MakeWire border;
    // The rims are divided at the same angles as the sides, so that sewing finds a partner for
    // each edge.
    for (size_t i = 0; i + 1 < turns.size(); i++)
      border.Add(BRepBuilderAPI_MakeEdge(rim, turns[i], turns[i + 1]).Edge());
    sewing.Add(BRepBuilderAPI_MakeFace(border.Wire()).Face());
  }
  sewing.Perform();
  BRep_Builder builder;
  TopoDS_Solid rod;
  builder.MakeSolid(rod);
  builder.Add(rod, sewing.SewedShape());
  std::vector<TopoDS_Edge> seams;
  for (const double turn : {B, Pi + B})
    for (TopExp_Explorer edge(rod, TopAbs_EDGE); edge.More(); edge.Next())
      if (MiddlePoint(TopoDS::Edge(edge.Current())).Distance({21 * std::cos(turn), 21 * std::sin(turn), 2}) < 1e-6) {
        // An edge between two faces is met once in each of them; the break keeps it from being
        // listed twice.
        seams.push_back(TopoDS::Edge(edge.Current()));
        break;
      }
  ASSERT_EQ(seams.size(), 2);
  const TopoDS_Shape merged = WithoutSeams(rod, seams).shape;
  EXPECT_TRUE(kernel_test::IsSolid(merged, 21 * 21 * Pi * 4, 4));
}

// The kernel crosses walls along arcs of hundreds of metres for minutes.
TEST(NormalForm, KeepsEdgesFreeThatHardlyBend) {
  const auto arcsWith = [](double radius) {
    // For a radius of 50 the bulge is 50 - 40 = 10; for 200000 it is only about 0.00225 on a
    // length of 60. The prism has the arc at its foot and at its head, so two circles are expected
    // of the first and none of the second.
    const double bulge = radius - std::sqrt(radius * radius - 30 * 30);
    const gp_Pnt corners[] = {{-30, 0, 0}, {30, 0, 0}, {30, 20, 0}, {-30, 20, 0}};
    BRepBuilderAPI_MakeWire border;
    border.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(corners[0], gp_Pnt(0, -bulge, 0), corners[1]).Value()));
    for (int i = 1; i < 4; ++i) border.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[(i + 1) % 4]));
    const TopoDS_Shape solid = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 0, 10));
    // The conversion makes splines of the arcs, so a circle that is counted afterwards comes from
    // MakeArcsRound, which changes the edges of plain in place.
    const TopoDS_Shape plain = BRepBuilderAPI_NurbsConvert(solid, true).Shape();
    MakeArcsRound(plain, {});
    TopTools_IndexedMapOfShape edges;
    TopExp::MapShapes(plain, TopAbs_EDGE, edges);
    return std::count_if(edges.cbegin(), edges.cend(), [](const TopoDS_Shape& edge) {
      return BRepAdaptor_Curve(TopoDS::Edge(edge)).GetType() == GeomAbs_Circle;
    });
  };
  EXPECT_EQ(arcsWith(50), 2);
  EXPECT_EQ(arcsWith(2e5), 0);
}

// Copies lie elsewhere in memory, which may decide nothing.
TEST(NormalForm, SortsShellsAlikeEachTime) {
  using kernel_test::CellsOf;
  std::vector<std::vector<TopoDS_Shape>> boxes = {CellsOf(kernel_test::Block(100, 100, 100), TopAbs_FACE)};
  for (double x = 10; x < 90; x += 10) {
    const TopoDS_Shape hollow = BRepPrimAPI_MakeBox(gp_Pnt(x, 10, 10), 5, 5, 5).Solid();
    boxes.push_back(CellsOf(hollow.Reversed(), TopAbs_FACE));
  }
  const BRep_Builder builder;
  TopoDS_Shell mixed;
  builder.MakeShell(mixed);
  // Adds the first face of each box, then the second of each, and so on. The 54 faces end up in
  // one shell where those that follow each other come from different boxes.
  for (size_t side = 0; side < 6; side++)
    for (const auto& faces : boxes) builder.Add(mixed, faces[side]);
  TopoDS_Solid solid;
  builder.MakeSolid(solid);
  builder.Add(solid, mixed);

  std::vector<TopoDS_Shape> copies;  // all are kept, so that no place is used twice
  std::set<std::vector<double>> orders;
  for (int i = 0; i < 30; i++) {
    copies.push_back(BRepBuilderAPI_Copy(solid).Shape());
    std::vector<double> order;
    // The x of its centre tells a shell apart: 50 for the block, and 12.5, 22.5 and so on up to
    // 82.5 for the eight hollows. The list of them records the order of the shells, and the set
    // keeps a single entry if the copies agree.
    for (const TopoDS_Shape& shell : CellsOf(WithClosedShells(copies.back()), TopAbs_SHELL)) {
      GProp_GProps properties;
      BRepGProp::SurfaceProperties(shell, properties);
      order.push_back(std::round(properties.CentreOfMass().X()));
    }
    EXPECT_EQ(order.size(), boxes.size());
    orders.insert(order);
  }
  EXPECT_EQ(orders.size(), 1u);
}

// The first parameter runs along the bow from x 2 to 6, the second from z 0 to 1, and both go from
// 0 to 1. The middle pole at y 1 pulls the wall out to y 0.5, at x 4.
Handle(Geom_BSplineSurface) BowedWall() {
  TColgp_Array2OfPnt poles(1, 3, 1, 2);
  for (int i = 1; i <= 3; i++)
    for (int height : {0, 1}) poles(i, height + 1) = gp_Pnt(2 * i, i == 2 ? 1 : 0, height);
  return GeomConvert::SurfaceToBSplineSurface(new Geom_BezierSurface(poles));
}

// A leaning wall between two curved lines is asked for more of its surface than there is.
TEST(SurfaceThatReaches, GoesOnAsItEnds) {
  const Handle(Geom_Surface) wall = BowedWall();
  // What reaches far enough already comes back as the same handle.
  EXPECT_EQ(SurfaceThatReaches({wall, 0, 1, 0.2, 1}), wall);

  const Handle(Geom_Surface) longer = SurfaceThatReaches({wall, -0.1, 1, 0, 3});
  double ends[4];
  longer->Bounds(ends[0], ends[1], ends[2], ends[3]);
  // Bounds gives both ends of the first parameter and then those of the second, so ends[0] and
  // ends[3] are the two that had to move.
  EXPECT_LE(ends[0], -0.1);
  EXPECT_GE(ends[3], 3);
  // Within the old range a parameter still leads to the same point, so images drawn on the wall
  // stay good. Above it the wall goes on straight: half way along the bow at height 3 that is (4,
  // 0.5, 3).
  EXPECT_LT(longer->Value(0.3, 0.7).Distance(wall->Value(0.3, 0.7)), 1e-9);
  EXPECT_LT(longer->Value(0.5, 3).Distance(gp_Pnt(4, 0.5, 3)), 1e-9);
}

// Where a gap was closed beside it, the edges of a wall also know a surface that goes on straight.
TEST(SurfaceThatReaches, LeavesTheBordersOnTheFace) {
  const Handle(Geom_Surface) wall = BowedWall();
  // The face goes to 1.2 while the wall ends at 1. Beyond that, bowedOn and straightOn are two
  // ways to carry it on, and the edges in space are drawn on bowedOn.
  const Handle(Geom_Surface) bowedOn = SurfaceThatReaches({wall, 0, 1.2, 0, 1});
  Handle(Geom_BoundedSurface) straightOn = Handle(Geom_BoundedSurface)::DownCast(wall->Copy());
  GeomLib::ExtendSurfByLength(straightOn, 2, 1, true, true);
  const TopoDS_Face face = BRepBuilderAPI_MakeFace(bowedOn, 0, 1.2, 0, 1, 1e-7);
  const BRep_Builder builder;
  for (const TopoDS_Shape& each : kernel_test::CellsOf(face, TopAbs_EDGE)) {
    const TopoDS_Edge edge = TopoDS::Edge(each);
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
    // An empty curve removes the image on bowedOn. The edges then know only the wall and
    // straightOn, and the face is set on the wall, which is too short for it. A longer surface has
    // to meet the edges where they lie in space, or the check fails.
    builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), bowedOn, {}, 1e-7);
    for (const Handle(Geom_Surface) & surface : {wall, Handle(Geom_Surface)(straightOn)})
      builder.UpdateEdge(edge, image, surface, {}, 1e-7);
  }
  builder.UpdateFace(face, wall, {}, 1e-7);
  EXPECT_TRUE(BRepCheck_Analyzer(WithSurfacesThatReach(face, BRepPrimAPI_MakeBox(1, 1, 1).Shape()).shape).IsValid());
}
