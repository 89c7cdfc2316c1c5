/*
 * Builds small solids whose results can be worked out on paper, runs joins, cuts, fillings,
 * offsets and hollows on them, and compares volumes, areas and numbers of faces. An operation
 * returns a KernelResult: its shape goes on into the next step or into a measurement, and its
 * history leads from old faces to new ones. Where no sound result exists, the tests expect a
 * KernelFailure. Faces and edges are picked by a point on them, so these points have to follow
 * when a test changes the size of its solid.
 */
#include <gtest/gtest.h>

#include <BOPAlgo_MakerVolume.hxx>
#include <BOPDS_DS.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_TEdge.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <ShapeCustom.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Iterator.hxx>
#include <cmath>
#include <ctime>
#include <functional>
#include <gp_Pln.hxx>
#include <numbers>
#include <vector>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FillWireKernel.h"
#include "HollowKernel.h"
#include "JoinVolumesKernel.h"
#include "KernelSolids.h"
#include "OffsetSkinKernel.h"
#include "ParallelRoomKernel.h"
#include "PartKernel.h"
#include "RemovalCheck.h"
#include "RuledSkinKernel.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WallThicknessKernel.h"
#include "WiresKernel.h"

using namespace kernel_test;

namespace {

double AreaOf(const TopoDS_Shape& shape) {
  GProp_GProps properties;
  BRepGProp::SurfaceProperties(shape, properties);
  return properties.Mass();
}

// The face is a square around the given point with sides of twice the size: a size of 200 reaches
// 200 to each side, far enough to cut right through the blocks used here.
TopoDS_Face Plane(const gp_Pnt& at, const gp_Dir& normal, double size) {
  return BRepBuilderAPI_MakeFace(gp_Pln(at, normal), -size, size, -size, size).Face();
}

TopoDS_Shape Moved(const TopoDS_Shape& shape, double x, double y, double z) {
  gp_Trsf motion;
  motion.SetTranslation({x, y, z});
  // Only the location changes, so the result shares its geometry with the original. A test that
  // alters the one in place alters the other as well.
  return shape.Moved(motion);
}

TopoDS_Wire Polygon(const std::vector<gp_Pnt>& points) {
  BRepBuilderAPI_MakePolygon maker;
  for (const gp_Pnt& point : points) maker.Add(point);
  maker.Close();
  return maker.Wire();
}

// The open skin of a solid without one face.
TopoDS_Shape Without(const TopoDS_Shape& solid, const TopoDS_Face& left) {
  std::vector<TopoDS_Shape> faces;
  // IsSame ignores orientation, so the face is found whichever way round the caller holds it. The
  // remaining faces are sewn together, which gives the shell its free border where the face was.
  for (const TopoDS_Shape& face : CellsOf(solid, TopAbs_FACE))
    if (!face.IsSame(left)) faces.push_back(face);
  return Sew(faces).shape;
}

TEST(Combine, UnitesCutsAndIntersects) {
  // The pin starts at the floor of the block and rises 20 above it. So 40 of its 60 lie inside,
  // worth 12566.371, and the union gains only the upper 20, worth 6283.185. Its round wall is
  // stored as two halves, hence 6 + 2 + 1 faces for the union and 6 + 2 for the difference.
  const TopoDS_Shape block = Block(100, 60, 40), pin = Cylinder({50, 30, 0}, 10, 60);
  const TopoDS_Shape beside = Moved(block, 100, 0, 0);
  const struct {
    const char* name;
    TopoDS_Shape shape;
    double volume;
    int faces;
  } cases[] = {
      {"union", Boolean(BooleanKind::Union, block, pin).shape, 246283.185, 9},
      {"difference", Boolean(BooleanKind::Difference, block, pin).shape, 227433.629, 8},
      {"intersection", Boolean(BooleanKind::Intersection, block, pin).shape, 12566.371, 4},
      {"side by side, seams merged", Boolean(BooleanKind::Union, block, beside).shape, 480000, 6},
      {"side by side, seams kept", Boolean(BooleanKind::Union, block, beside, false).shape, 480000, 10},
      {"three in one", Join({block, beside, pin}).shape, 486283.185, 9},
  };
  // With the seams merged, two blocks side by side have the 6 faces of one long block. With the
  // seams kept, each block still shows 5 faces of its own, because only the two that touch
  // disappear.
  for (const auto& it : cases) {
    EXPECT_TRUE(IsSolid(it.shape, it.volume, it.faces)) << it.name;
    EXPECT_EQ(it.shape.ShapeType(), TopAbs_SOLID) << it.name;
  }
  // The pin lies wholly within the tool. Nothing is left of it, and that has to come back as a
  // shape without faces and not as a failure.
  EXPECT_EQ(FaceCount(Boolean(BooleanKind::Difference, pin, Block(200, 200, 200).Moved(gp_Trsf())).shape), 0);
}

TEST(Combine, JoinsARoundThatIsStoredInTwoWays) {
  // The second half starts at the opposite side, so the two halves complete one cylinder. It is
  // converted to a surface of revolution to make the two walls differ in type while they agree in
  // shape. Two ends and two half walls make 4 faces, so the flat cuts between the halves have to
  // be gone.
  const gp_Ax2 turned(gp::Origin(), gp::DZ(), -gp::DX());
  const TopoDS_Shape half = BRepPrimAPI_MakeCylinder(5, 10, std::numbers::pi).Solid();
  const TopoDS_Shape other = BRepPrimAPI_MakeCylinder(turned, 5, 10, std::numbers::pi).Solid();
  const TopoDS_Shape both =
      Boolean(BooleanKind::Union, ToNormalForm(half).shape, ToNormalForm(ShapeCustom::ConvertToRevolution(other)).shape)
          .shape;
  EXPECT_TRUE(IsSolid(both, 250 * std::numbers::pi, 4));
}

// The tip of a drill begins right on the wall of a bore.
TEST(Combine, CutsWithAConeThatTouches) {
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 25, 20}, gp::DX()), 6, 102).Solid();
  const KernelResult block = Boolean(BooleanKind::Difference, BRepPrimAPI_MakeBox(100, 50, 40).Solid(), bore);
  // The bore's axis lies at y = 25 and z = 20, so the highest line of its wall is at z = 26. The
  // drill's cylinder ends at y = 25 with a radius of 4 around z = 22, and its rim touches exactly
  // that line where the cone begins.
  const gp_Ax2 from({50, 0, 22}, gp::DY()), end({50, 25, 22}, gp::DY());
  const TopoDS_Shape drill = Boolean(BooleanKind::Union, BRepPrimAPI_MakeCylinder(from, 4, 25).Solid(),
                                     BRepPrimAPI_MakeCone(end, 4, 0, 2).Solid())
                                 .shape;
  const double whole = MeasureVolume(block.shape).amount;
  EXPECT_NEAR(whole - MeasureVolume(Boolean(BooleanKind::Difference, block.shape, drill).shape).amount, 995.608, 0.001);
}

// The kernel takes the chord for one of the arcs along which they cross, 0.04 beside it.
TEST(Combine, AWideBladeThatGrazesAConeCutsItExactly) {
  const TopoDS_Shape cone = ToNormalForm(BRepPrimAPI_MakeCone(4.9, 3.8, 1.1).Solid()).shape;
  // The blade comes nearest to the cone's axis at x = -126.9 + 123.3 = -3.6. The upper rim has a
  // radius of 3.8, so the blade takes off a sliver that is only 0.2 wide at the top and 1.3 at the
  // foot.
  const Handle(Geom_Surface) side = new Geom_CylindricalSurface(gp_Ax3({-126.9, 1.55, 0}, gp::DZ()), 123.3);
  const TopoDS_Face blade = BRepBuilderAPI_MakeFace(side, -0.2, 0.2, -10, 10, 1e-6);
  const TopoDS_Shape pieces = CutBySkin(cone, blade).shape;
  EXPECT_EQ(CellsOf(pieces, TopAbs_SOLID).size(), 2u);
  // An edge laid along the chord could only cover the true arc with a tolerance of about 0.04. The
  // limit of 1e-5 therefore shows that the edges follow the real crossing, which the number of
  // solids alone would not tell.
  for (const TopoDS_Shape& edge : CellsOf(pieces, TopAbs_EDGE))
    EXPECT_LT(BRep_Tool::Tolerance(TopoDS::Edge(edge)), 1e-5);
}

// Their axes differ in the last digits, as those of files do: the kernel's curves end too soon, or run elsewhere.
TEST(Combine, DrillsBesideABoreNextToParallelToIt) {
  struct {
    double boreLean, lean, bore, radius, apart, turn;
  } drills[] = {{-2.2455e-8, -4.855e-10, 4.3473, 1.69277, 5.61069, 5.36182},
                {2.00136e-8, 1.96658e-8, 5.41133, 1.20966, 5.65418, 4.92368}};
  for (const auto& [boreLean, lean, bore, radius, apart, turn] : drills) {
    const TopoDS_Shape block = BRepPrimAPI_MakeBox(gp_Pnt(-15, -15, -11.4603), gp_Pnt(15, 15, 0)).Solid();
    const TopoDS_Shape wide = BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 20}, gp_Dir(boreLean, 0, -1)), bore, 40).Solid();
    // The drill's place is given in polar form, as a distance and an angle in radians around the
    // bore. In both rows the distance is less than the sum of the two radii, so the drill breaks
    // into the bore: 5.61 against 4.35 + 1.69 in the first one.
    const gp_Pnt foot(apart * std::cos(turn), apart * std::sin(turn), -9.81531);
    const TopoDS_Shape drill = BRepPrimAPI_MakeCylinder(gp_Ax2(foot, gp_Dir(lean, 0, -1)), radius, 2.084).Solid();
    const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, block, wide).shape;
    // Area that the common chord of the two circles cuts off from the circle with the radius
    // `own`. The law of cosines gives half the angle that the chord spans, and the sector less its
    // triangle gives the segment.
    const auto segment = [&](double own, double other) {
      const double half = std::acos((apart * apart + own * own - other * other) / (2 * apart * own));
      return own * own * (half - std::sin(2 * half) / 2);
    };
    // The two segments together make up the lens in which the circles overlap. That part is gone
    // already when the drill arrives, so only the rest of its circle counts as material removed.
    const double within = M_PI * radius * radius - segment(radius, bore) - segment(bore, radius);
    const double lost =
        MeasureVolume(drilled).amount - MeasureVolume(Boolean(BooleanKind::Difference, drilled, drill).shape).amount;
    // The drill is longer than the material below its start: it would end at about -11.9, but the
    // block stops at -11.4603. So the height that counts is 11.4603 - 9.81531.
    EXPECT_NEAR(lost, within * (11.4603 - 9.81531), 1e-3) << bore;
  }
}

// Below a wavy wall. The bar's edges lie in the planes in which the wall ends, across it or beside it.
TEST(Combine, LeavesOutEdgesThatPassByAFreeWall) {
  TColgp_Array1OfPnt poles(1, 4);
  // The wall swings above and below y = 10 and has a mean height of 10, the average of the four
  // poles. The piece is 30 wide and 5 thick and thus has a volume of 1500.
  for (int i = 0; i < 4; ++i) poles(i + 1) = {10. * i, std::array{10., 20., 0., 10.}[i], 0};
  BRepBuilderAPI_MakeWire border(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  for (const auto& [from, to] :
       {std::pair(gp_Pnt(30, 10, 0), gp_Pnt(30, 0, 0)), {{30, 0, 0}, {0, 0, 0}}, {{0, 0, 0}, {0, 10, 0}}})
    border.Add(BRepBuilderAPI_MakeEdge(from, to));
  const TopoDS_Shape wavy = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(border.Wire()), gp_Vec(0, 0, 5)).Shape();
  const struct {
    BOPAlgo_Operation operation;
    double start, volume;
  } cases[] = {{BOPAlgo_CUT, -1, 1000}, {BOPAlgo_CUT, 16, 1500}, {BOPAlgo_FUSE, 16, 2200}, {BOPAlgo_FUSE, 0, 2500}};
  for (const auto& [operation, start, volume] : cases) {
    SCOPED_TRACE(volume);
    NearBoolean boolean;
    boolean.SetArguments(ListOf({wavy}));
    boolean.SetTools(ListOf({BRepPrimAPI_MakeBox(gp_Pnt(10, start, 0), gp_Pnt(20, 30, 5)).Shape()}));
    boolean.SetOperation(operation);
    // Failures inside the operation show in IsDone, which has to be asked before Shape is used.
    boolean.Build({});
    ASSERT_TRUE(boolean.IsDone());
    EXPECT_NEAR(Volume(boolean.Shape()), volume, 1e-6);
  }
}

// Two blocks as shells of one solid: where they overlap, the kernel loses its way and does not say so.
TEST(Combine, RefusesWhatCannotBe) {
  const TopoDS_Shape block = Block(10, 10, 10);
  // EmptyCopied gives a solid without shells, so both shells can be added without touching the
  // block. The second one is shifted by less than the block's size, which makes the two intersect.
  TopoDS_Shape both = block.EmptyCopied();
  for (const TopoDS_Shape& each : {block, Moved(block, 5, 3, 2)})
    for (TopoDS_Iterator shell(each); shell.More(); shell.Next()) BRep_Builder().Add(both, shell.Value());
  EXPECT_THROW(Boolean(BooleanKind::Union, both, Moved(Block(6, 7, 8), 4, 4, 4)), KernelFailure);
}

// Two sheets along one bent line, the second one turned over and further on: one sheet without seams.
TEST(Combine, SheetsThatLieOnEachOtherAreOne) {
  // Unlike Polygon, this leaves the line open, so that extruding it gives a sheet with a border.
  const auto line = [](const std::vector<gp_Pnt>& points) {
    BRepBuilderAPI_MakePolygon maker;
    for (const gp_Pnt& point : points) maker.Add(point);
    return maker.Wire();
  };
  // The bent line measures 25 + 20 = 45. The sheets cover y from 0 to 30 and from 10 to 40, so
  // their union is 40 deep. One face on each side of the bend is left, and the border has two
  // edges along each bent end and one at each straight end, 6 in all.
  const TopoDS_Shape first = BRepPrimAPI_MakePrism(line({{-20, 0, 15}, {0, 0, 0}, {20, 0, 0}}), gp_Vec(0, 30, 0));
  const TopoDS_Shape second = BRepPrimAPI_MakePrism(line({{20, 10, 0}, {0, 10, 0}, {-20, 10, 15}}), gp_Vec(0, 30, 0));
  const TopoDS_Shape both = Boolean(BooleanKind::Union, first, second).shape;
  EXPECT_NEAR(AreaOf(both), 45 * 40, 1e-6);
  EXPECT_EQ(FaceCount(both), 2);
  EXPECT_EQ(FreeEdges(both).size(), 6u);
  // This strip lies in the flat half alone and sticks out beyond x = 20. It widens that face
  // instead of adding one.
  const TopoDS_Shape longer = BRepPrimAPI_MakePrism(line({{5, 10, 0}, {40, 10, 0}}), gp_Vec(0, 10, 0));
  EXPECT_EQ(FaceCount(Boolean(BooleanKind::Union, first, longer).shape), 2);
  // The fork shares the flat half and then goes down where the first sheet goes up. Three faces
  // meet along the line x = 0, so there is no side towards which a thickness could be measured.
  const TopoDS_Shape fork = BRepPrimAPI_MakePrism(line({{20, 0, 0}, {0, 0, 0}, {-20, 0, -15}}), gp_Vec(0, 30, 0));
  EXPECT_THROW(Thicken(Boolean(BooleanKind::Union, first, fork).shape, 0, 1), KernelFailure) << "it has no two sides";
  const TopoDS_Shape wires = Boolean(BooleanKind::Union, line({{0, 0, 0}, {20, 0, 0}, {20, 9, 0}}),
                                     line({{10, 0, 0}, {20, 0, 0}, {20, 15, 0}}))
                                 .shape;
  // Both wires run along x from 10 to 20 and up from y = 0 to 9. These stretches count once: 20
  // along x and 15 along y.
  EXPECT_NEAR(MeasureLength(wires).amount, 35, 1e-6);
}

// The block on top shares its lower edges with the one below.
TEST(Combine, LeavesNoCornersOnEdgesThatRunOn) {
  const TopoDS_Shape block = Block(10, 10, 10);
  // The prism is drawn up from the block's own top face, so the two have the four edges at z = 10
  // in common. If these were kept after the union, their four corners would remain in the middle
  // of straight edges, and 12 vertices would be counted instead of 8.
  const TopoDS_Shape above = BRepPrimAPI_MakePrism(FaceAt(block, 5, 5, 10), gp_Vec(0, 0, 5)).Shape();
  EXPECT_EQ(CellsOf(Boolean(BooleanKind::Union, block, above).shape, TopAbs_VERTEX).size(), 8u);
}

// A strip on a plate ends flush with its side, on a face of its own. The plate grows by twice its height around it.
TEST(Combine, ASideThatGrowsAroundAFlushEndStaysOne) {
  const auto slab = [](double height) { return BRepPrimAPI_MakeBox({0, 0, 2}, {10, 20, 2 + height}).Shape(); };
  const auto strip = [](double height) { return BRepPrimAPI_MakeBox({4, 0, 2}, {7, 5, 2 + height}).Shape(); };
  // The seams are kept here on purpose: the strip's end at y = 0 remains a face of its own, next
  // to the plate's side in the same plane.
  const TopoDS_Shape plate = Boolean(BooleanKind::Union, Block(10, 20, 2), strip(1), false).shape;
  const TopoDS_Shape around = Boolean(BooleanKind::Difference, slab(2), strip(2), true).shape;
  // The plate has 10 * 20 * 2 = 400 and the strip 3 * 5 * 1 = 15. The part around it is a slab of
  // 400 without the strip's 3 * 5 * 2 = 30. The number of faces must not change, although the
  // plate's side is now extended to the left and to the right of the strip's end.
  EXPECT_TRUE(IsSolid(Boolean(BooleanKind::Union, plate, around, true).shape, 400 + 15 + 370, FaceCount(plate)));
}

// As two cross products give the side of a solid that is turned in space, or corners with seven digits that of a wall.
TEST(Combine, SidesWithNextToTheSameDirectionAreOne) {
  // Both angles are above OCCT's Precision::Angular of 1e-12, so comparing directions with that
  // limit would keep the sides apart. Over the 60 that the block measures, the larger one moves a
  // point by only about 1e-7.
  for (const double angle : {5e-12, 2e-9}) {
    gp_Trsf turn;
    turn.SetRotation(gp_Ax1({100, 30, 0}, gp_Dir(1, 2, 3)), angle);
    const TopoDS_Shape longer = Moved(Block(10, 60, 40), 100, 0, 0).Moved(turn);
    EXPECT_EQ(FaceCount(Boolean(BooleanKind::Union, Block(100, 60, 40), longer).shape), 6) << angle;
  }
}

TEST(Combine, LeavesFarFacesTheSameObjects) {
  const TopoDS_Shape drilled =
      Boolean(BooleanKind::Difference, Block(100, 60, 40), Cylinder({20, 30, -1}, 5, 50)).shape;
  const TopoDS_Face hole = FaceAt(drilled, 25, 30, 20), side = FaceAt(drilled, 100, 30, 20);
  const KernelResult result = Boolean(BooleanKind::Difference, drilled, Cylinder({70, 30, -1}, 5, 50));
  const auto faces = CellsOf(result.shape, TopAbs_FACE);
  // IsSame holds only for the same underlying object at the same place. An equal face that was
  // built anew would not pass, and whoever refers to far faces by identity would lose them.
  const auto holds = [&](const TopoDS_Shape& face) {
    return std::any_of(faces.begin(), faces.end(), [&](const auto& f) { return f.IsSame(face); });
  };
  EXPECT_EQ(faces.size(), 10u);
  EXPECT_TRUE(holds(hole));
  EXPECT_TRUE(holds(side));
  // The top gets a second hole and is still one face, so its history must name one successor.
  EXPECT_EQ(result.history->Modified(FaceAt(drilled, 50, 30, 40)).Extent(), 1);
}

// On a large body only what lies near the tool takes part; the outcome is the same.
TEST(Combine, ReachesOnlyWhatTheToolReaches) {
  TopoDS_Shape plate = Block(100, 100, 10);
  for (int x = 10; x < 100; x += 20)
    for (int y = 10; y < 100; y += 20)
      plate = Boolean(BooleanKind::Difference, plate, Cylinder({double(x), double(y), -1}, 3, 12)).shape;
  // Each of the 25 holes adds two half walls to the 6 faces of the block.
  EXPECT_EQ(FaceCount(plate), 56);
  const double volume = Volume(plate);

  // The slot covers y from 15 to 25, while the nearest holes end at y = 13 and begin again at y =
  // 27. It meets no hole, so it removes its full 30 * 10 * 4 = 1200.
  const KernelResult slot = Boolean(BooleanKind::Difference, plate, Moved(Block(30, 10, 4), 0, 15, 6));
  EXPECT_NEAR(volume - Volume(slot.shape), 1200, 0.001);
  EXPECT_TRUE(IsValid(slot.shape));
  // The wall of the hole at the far corner stays the same object. The top is cut by the slot and
  // has one successor; the bottom is not reached, and an empty list in the history means
  // unchanged.
  EXPECT_TRUE(FaceAt(plate, 93, 90, 5).IsSame(FaceAt(slot.shape, 93, 90, 5)));
  EXPECT_EQ(slot.history->Modified(FaceAt(plate, 50, 20, 10)).Extent(), 1);
  EXPECT_TRUE(slot.history->Modified(FaceAt(plate, 50, 20, 0)).IsEmpty());

  // Here the large body is the second argument, so the restriction to the neighbourhood has to
  // work from either side. The pin starts at z = 5 inside the plate, so 15 of its 20 stand out,
  // and its wall and its top add 3 faces.
  const KernelResult pin = Boolean(BooleanKind::Union, Cylinder({20, 20, 5}, 4, 20), plate);
  EXPECT_NEAR(Volume(pin.shape) - volume, 15 * M_PI * 16, 0.001);
  EXPECT_EQ(FaceCount(pin.shape), 59);
  EXPECT_TRUE(IsValid(pin.shape));
  // Solids that do not touch have to stay two solids in the result. The part of the plate that was
  // left out of the operation must not get lost when the tool reaches nothing at all.
  EXPECT_EQ(CellsOf(Boolean(BooleanKind::Union, plate, Cylinder({0, 0, 50}, 4, 20)).shape, TopAbs_SOLID).size(), 2u);
  // A cut right across leaves two bodies.
  const TopoDS_Shape halves = Boolean(BooleanKind::Difference, plate, Moved(Block(2, 200, 20), 49, -1, -1)).shape;
  EXPECT_EQ(CellsOf(halves, TopAbs_SOLID).size(), 2u);
  const TopoDS_Shape apart = Boolean(BooleanKind::Union, plate, Moved(Block(5, 5, 5), 200, 0, 0)).shape;
  EXPECT_EQ(CellsOf(apart, TopAbs_SOLID).size(), 2u);
  // The tool lies between z = 2 and z = 7 and meets no face of the plate. The cavity can only show
  // up as a second shell of the same solid.
  const TopoDS_Shape hollow = Boolean(BooleanKind::Difference, plate, Moved(Block(5, 5, 5), 18, 18, 2)).shape;
  EXPECT_EQ(CellsOf(hollow, TopAbs_SHELL).size(), 2u);
  EXPECT_NEAR(Volume(hollow), volume - 125, 0.001);
}

// A corner that coincides with another one gives way to a new one, on faces that are compared with nothing, too.
TEST(Combine, FacesThatAreLeftOutOfASearchTakeNewCorners) {
  BOPAlgo_MakerVolume maker;
  const std::vector<TopoDS_Shape> faces = CellsOf(Block(10, 10, 10), TopAbs_FACE);
  for (const TopoDS_Shape& face : faces) maker.AddArgument(face);
  // This vertex lies on a corner of the block, so the two are merged into a new one. At least two
  // of the three faces that meet there are left out of the search and still have to receive it, or
  // the six faces would no longer close.
  maker.AddArgument(BRepBuilderAPI_MakeVertex({0, 0, 0}).Shape());
  const auto isLeftOut = [&](const TopoDS_Shape& cell) {
    return cell.ShapeType() == TopAbs_FACE && !cell.IsSame(faces[0]);
  };
  // A pair is passed over when the function returns true. The test asks for either cell because it
  // does not rely on the order in which a pair is handed in.
  CrossingSearch search([&](const TopoDS_Shape& a, const TopoDS_Shape& b) { return isLeftOut(a) || isLeftOut(b); });
  search.SetArguments(maker.Arguments());
  search.SetNonDestructive(true);
  search.Perform();
  maker.SetIntersect(true);
  // The maker takes over the finished search, so the search has to be performed first, and on the
  // same arguments.
  maker.PerformWithFiller(search);
  EXPECT_NEAR(Volume(maker.Shape()), 1000, 1e-6);
}

// All of the face lies within the tolerance of the edge, in which the kernel would compare them piece by piece.
TEST(Combine, ARoughEdgeCrossesASmallFreeFormFaceInTime) {
  TColgp_Array2OfPnt points(1, 3, 1, 3);
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) points(i + 1, j + 1) = {1. * i, 1.5 * j, std::cos(0.3 * i) + 0.05 * std::sin(1.5 * j)};
  const Handle(Geom_BSplineSurface) surface = GeomAPI_PointsToBSplineSurface(points).Surface();
  const gp_Pnt middle = surface->Value(0.41, 0.01);
  // The edge starts 0.1 below the patch and ends about 1 above it, so it passes right through. The
  // tolerance set next is 0.02, which is of the order of the patch itself.
  const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(middle.Translated({0, 0, -0.1}), middle.Translated({0.02, 0.03, 1}));
  BRep_Builder().UpdateEdge(edge, 0.02);
  FineSearch search;
  search.SetArguments(ListOf({edge, BRepBuilderAPI_MakeFace(surface, 0.4, 0.42, 0, 0.02, VertexSize).Face()}));
  search.Perform();
  // New shapes are stored behind the source shapes in the data structure, so a larger total shows
  // that the search has made something. The edge's own tolerance must not have grown in the
  // process.
  EXPECT_GT(search.PDS()->NbShapes(), search.PDS()->NbSourceShapes()) << "a corner where they cross";
  EXPECT_EQ(BRep_Tool::Tolerance(edge), 0.02);
}

// The bosses were left out while a plane took the place of the top that they stand on.
TEST(Combine, FarBossesStandOnAPlaneThatIsStoredAnew) {
  TopoDS_Shape plate = Block(100, 20, 10);
  for (const double x : {50., 60., 70., 80., 90.})
    plate = Boolean(BooleanKind::Union, plate, Moved(Block(4, 4, 4), x, 8, 10)).shape;
  // Plays the part of an operation that keeps the shape but stores the top on another plane
  // object, with its origin at (3, 4) instead. Curves in the parameters of the old plane do not
  // fit the new one, so whatever is put back on this face has to be placed on it afresh.
  const auto storeAnew = [](const SolidPart& part) -> std::optional<KernelResult> {
    BRepTools_ReShape change;
    const TopoDS_Face top = FaceAt(part.solid, 5, 10, 10);
    const Handle(Geom_Surface) plane = new Geom_Plane(gp_Pln({3, 4, 10}, gp::DZ()));
    TopoDS_Face next;
    BRep_Builder().MakeFace(next, plane, VertexSize);
    // The face is turned forward first, because the iterator combines its orientation with that of
    // the wires. The wires then enter the new face just as they were stored in the old one.
    for (TopoDS_Iterator wire(top.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next())
      BRep_Builder().Add(next, wire.Value());
    change.Replace(top.Oriented(TopAbs_FORWARD), next);
    KernelResult result;
    result.shape = change.Apply(part.solid);
    // The history has to be filled by hand. It is the record in the result that links the old top
    // to the new one.
    result.history->AddModified(top, next);
    return result;
  };
  const Bnd_Box region = BoxOf(Block(10, 20, 10));
  const auto result = ChangeWithin(plate, FaceGraph(plate), region, storeAnew);
  ASSERT_TRUE(result);
  // The region ends at x = 10 and the bosses begin at x = 50, so the step never saw them. All
  // five, 4 * 4 * 4 = 64 each, have to be back on the new top.
  EXPECT_TRUE(IsSolid(result->shape, 20000 + 5 * 64, FaceCount(plate)));
}

// As a step leaves it that has to be refused: the end of the process before.
TEST(Combine, FacesWithoutABorderBelongToEachPart) {
  TopoDS_Shape plate = Block(100, 20, 10);
  for (const double x : {50., 60., 70., 80., 90.})
    plate = Boolean(BooleanKind::Union, plate, Moved(Block(4, 4, 4), x, 8, 10)).shape;
  TopoDS_Face ball;
  // A sphere as a bare surface: the face has no wire and therefore no edge by which it could be
  // connected to a neighbour. It floats inside the plate, away from the region.
  BRep_Builder().MakeFace(ball, new Geom_SphericalSurface(gp_Ax3({80, 10, 5}, gp::DZ()), 2), VertexSize);
  TopoDS_Shape shell = CellsOf(plate, TopAbs_SHELL).front();
  // A shape that is not free refuses additions, so the flag is set first. The copy shares its
  // content with the shell in the plate, and adding the ball changes the plate too.
  shell.Free(true);
  BRep_Builder().Add(shell, ball);
  int faces = 0;
  // Returning nothing stands for a step that does not succeed. ChangeWithin then has no result
  // either, and only the number of faces that the part had is kept.
  const auto count = [&](const SolidPart& part) -> std::optional<KernelResult> {
    faces = FaceCount(part.solid);
    return {};
  };
  EXPECT_FALSE(ChangeWithin(plate, FaceGraph(plate), BoxOf(Block(10, 20, 10)), count));
  // The plate's 6 sides and the ball: the bosses are left out, but a face without edges is handed
  // over with the part however far away it is.
  EXPECT_EQ(faces, 7);
}

TEST(Combine, SplitsASolidBySides) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const SplitPieces pieces = SplitBySkin(block, Plane({30, 0, 0}, gp::DX(), 200));
  // What lies on the side to which the plane's normal points is "above": 70 * 60 * 40 = 168000
  // beyond x = 30, and 30 * 60 * 40 = 72000 before it.
  ASSERT_EQ(pieces.above.size(), 1u);
  ASSERT_EQ(pieces.below.size(), 1u);
  EXPECT_NEAR(Volume(pieces.above[0]), 168000, 0.01);
  EXPECT_NEAR(Volume(pieces.below[0]), 72000, 0.01);
  EXPECT_EQ(FaceCount(pieces.result.shape), 11);  // the cut is shared
  // A plane that misses the solid still sorts it. All of it lies before x = 150, so the whole
  // block is one piece below.
  const SplitPieces missed = SplitBySkin(block, Plane({150, 0, 0}, gp::DX(), 200));
  EXPECT_EQ(missed.above.size(), 0u);
  EXPECT_EQ(missed.below.size(), 1u);
  const TopoDS_Shape cross = CompoundOf({Plane({30, 0, 0}, gp::DX(), 200), Plane({0, 20, 0}, gp::DY(), 200)});
  EXPECT_EQ(CellsOf(CutBySkin(block, cross).shape, TopAbs_SOLID).size(), 4u);
  // The pin sticks out of the block. The pieces are the block without the pin, the part common to
  // both, and the pin's upper end.
  EXPECT_EQ(CellsOf(GeneralFuse({block, Cylinder({50, 30, 0}, 10, 60)}).shape, TopAbs_SOLID).size(), 3u);
}

static std::vector<TopoDS_Face> WallsBetween(const TopoDS_Shape& solids) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndUniqueAncestors(solids, TopAbs_FACE, TopAbs_SOLID, around);
  std::vector<TopoDS_Face> between;
  for (int i = 1; i <= around.Extent(); i++)
    if (around(i).Extent() == 2) between.push_back(TopoDS::Face(around.FindKey(i)));
  return between;
}

// Faces that continue each other where a wall stood become one, and leave the borders to further solids as they are.
TEST(Combine, KeepsJoinedSlicesGluedToTheNextOne) {
  const struct {
    TopoDS_Shape solid;
    // The number of outer faces that each slice has around it, without the cuts. When two slices
    // are joined, that many pairs merge into one face each, and the wall between them disappears
    // as well.
    std::size_t sides;
  } cases[] = {{BRepPrimAPI_MakeTorus(20, 5).Solid(), 4},
               {BRepPrimAPI_MakeSphere(10).Solid(), 2},
               {BRepPrimAPI_MakeCone(10, 5, 10).Solid(), 2},
               {Cylinder(gp::Origin(), 10, 10), 2},
               {Block(10, 10, 10), 4}};
  for (const auto& [solid, sides] : cases) {
    TopoDS_Shape slices = ToNormalForm(solid).shape;
    for (const double height : {1, 3}) slices = CutBySkin(slices, Plane({0, 0, height}, gp::DZ(), 50)).shape;
    ASSERT_EQ(CellsOf(slices, TopAbs_SOLID).size(), 3);
    std::vector<TopoDS_Face> lower = WallsBetween(slices);
    // The walls stand at z = 1 and z = 3, so the limit of 2 keeps the lower one. Only the first
    // two slices are joined; the third has to remain attached by its shared wall.
    std::erase_if(lower, [](const TopoDS_Face& wall) { return PointAt(wall, InnerParameter(wall)).Z() > 2; });
    const TopoDS_Shape joined = JoinAcross(slices, lower).shape;
    EXPECT_EQ(CellsOf(joined, TopAbs_SOLID).size(), 2);
    EXPECT_EQ(WallsBetween(joined).size(), 1);
    EXPECT_TRUE(BRepCheck_Analyzer(joined).IsValid());
    // For the block, 4 sides merge with the 4 above them and 1 wall goes, so there are 5 faces
    // fewer.
    EXPECT_EQ(CellsOf(joined, TopAbs_FACE).size(), CellsOf(slices, TopAbs_FACE).size() - sides - 1);
    EXPECT_NEAR(Volume(joined), Volume(slices), 1e-6);
  }
}

TEST(Combine, JoinsARodThatWasCutAlongAndAcross) {
  TopoDS_Shape pieces = ToNormalForm(Cylinder(gp::Origin(), 10, 10)).shape;
  // One plane runs along the axis and the other across it at z = 4, which leaves four quarter
  // pieces. All walls are removed in a single call, so faces have to merge in both directions at
  // once, down to two half walls and two ends.
  for (const gp_Dir& normal : {gp::DX(), gp::DZ()}) pieces = CutBySkin(pieces, Plane({0, 0, 4}, normal, 50)).shape;
  ASSERT_EQ(CellsOf(pieces, TopAbs_SOLID).size(), 4);
  const TopoDS_Shape rod = JoinAcross(pieces, WallsBetween(pieces)).shape;
  EXPECT_EQ(CellsOf(rod, TopAbs_FACE).size(), 4);
  EXPECT_NEAR(Volume(rod), Volume(pieces), 1e-6);
}

TEST(Combine, SpansWiresAndLeavesTheirEdgesAlone) {
  const TopoDS_Shape low = Cylinder({0, 0, 0}, 10, 10), high = Cylinder({0, 0, 20}, 10, 10);
  // The rim of a cylinder consists of two half circles, and only the one through the given point
  // is taken.
  const auto wireAt = [](const TopoDS_Shape& solid, const gp_Pnt& point) {
    return TopoDS::Wire(JoinWires({EdgeAt(solid, point)}, 1e-3).shape);
  };
  const auto countImages = [&] {
    int count = 0;
    // An edge stores one curve for its shape in space and one for each surface it lies on. A skin
    // built directly on the edges of the solids would add such curves to them, so their number is
    // compared before and after.
    for (const TopoDS_Shape& solid : {low, high})
      for (const TopoDS_Shape& edge : CellsOf(solid, TopAbs_EDGE))
        count += Handle(BRep_TEdge)::DownCast(edge.TShape())->Curves().Extent();
    return count;
  };
  const int before = countImages();
  // Two half circles with a radius of 10, at a distance of 10: half of the full wall of 2 * pi *
  // 10 * 10.
  EXPECT_NEAR(AreaOf(SkinBetween(wireAt(low, {0, 10, 10}), wireAt(high, {0, 10, 20})).shape), 100 * M_PI, 1e-3);
  EXPECT_EQ(countImages(), before);
}

TEST(Combine, ClosesAndFills) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape open = Without(block, FaceAt(block, 50, 30, 40));
  EXPECT_EQ(open.ShapeType(), TopAbs_SHELL);
  const TopoDS_Shape closed = CloseShell(open).shape;
  EXPECT_TRUE(IsSolid(closed, 240000, 6));

  // Through windows over an edge, a corner and a rim, and in a side, the faces run on as they did.
  const TopoDS_Shape pin = Cylinder({0, 0, 0}, 20, 40);
  // The tool is a ball with a radius of 8 around the given point, cut out of the bare shell. The
  // hole may touch one, two or three faces. Closing it has to extend these faces until they meet
  // again, so that the original volume comes back; a lid straight across the hole would give less.
  const struct {
    TopoDS_Shape solid;
    gp_Pnt window;
    double volume;
  } cases[] = {{block, {50, 0, 40}, 240000},
               {block, {100, 0, 40}, 240000},
               {pin, {20, 0, 40}, 16000 * M_PI},
               {pin, {20, 0, 20}, 16000 * M_PI}};
  for (const auto& [solid, window, volume] : cases) {
    const TopoDS_Shape shell = TopExp_Explorer(solid, TopAbs_SHELL).Current(),
                       ball = BRepPrimAPI_MakeSphere(window, 8).Shape();
    EXPECT_NEAR(Volume(CloseShell(Boolean(BooleanKind::Difference, shell, ball).shape).shape), volume, 0.01);
  }

  const TopoDS_Shape flat = FillWire(Polygon({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}})).shape;
  EXPECT_NEAR(AreaOf(flat), 100, 1e-6);
  const TopoDS_Shape saddle = FillWire(Polygon({{0, 0, 0}, {10, 0, 2}, {10, 10, 0}, {0, 10, 2}})).shape;
  EXPECT_TRUE(IsValid(saddle));
  // Opposite corners are raised by 2, so the face has to bend and is larger than its square
  // outline seen from above.
  EXPECT_GT(AreaOf(saddle), 100);
  // No smooth face has the corners of a window over a ridge.
  const TopoDS_Shape ridge =
      FillWire(Polygon({{0, 0, 0}, {0, 10, 0}, {20, 10, 0}, {20, 0, 0}, {20, 0, -10}, {0, 0, -10}})).shape;
  EXPECT_TRUE(IsValid(ridge));
  EXPECT_EQ(FaceCount(ridge), 2);
  EXPECT_NEAR(AreaOf(ridge), 400, 1e-6);
  const TopoDS_Shape ball = ToNormalForm(BRepPrimAPI_MakeSphere(10).Solid()).shape;
  const TopoDS_Shape bowl = Boolean(BooleanKind::Difference, ball, Moved(Block(40, 40, 40), -20, -20, 6)).shape;
  const FaceGraph graph(bowl);
  const int lid = graph.FindFace(FaceAt(bowl, 0, 0, 6));
  std::vector<FillingContact> contacts;
  // Collects the edges around the lid, each with the face on its far side, so that the filling can
  // run on from these faces. The lid itself is not among them.
  for (int link : graph.LinksOf(lid))
    contacts.push_back({graph.Links()[link].edge, graph.Face(graph.Across(link, lid)), 1});
  const TopoDS_Wire rim = TopoDS::Wire(CellsOf(graph.Face(lid), TopAbs_WIRE)[0]);
  const TopoDS_Shape dome = FillWire(rim, contacts).shape;
  // With contacts, the rim is closed by the missing cap of the ball: 10 - 6 = 4 high, 2 * pi * 10
  // * 4. Without them the same rim, with a radius of 8, gets a flat disc of 64 * pi.
  EXPECT_NEAR(MeasureArea(dome).amount, 2 * M_PI * 10 * 4, 1e-5) << "what was cut off the ball";
  EXPECT_NEAR(MeasureArea(FillWire(rim).shape).amount, 64 * M_PI, 0.001);

  const TopoDS_Shape pipe = Cylinder({0, 0, 0}, 10, 30);
  const TopoDS_Shape window = Boolean(BooleanKind::Difference, pipe, Moved(Block(20, 6, 6), -10, 3, 10)).shape;
  const TopoDS_Face side = FaceAt(window, 0, 10, 2);
  contacts.clear();
  TopoDS_Wire hole;
  for (const TopoDS_Shape& wire : CellsOf(side, TopAbs_WIRE))
    if (BoxOf(wire).CornerMax().Z() < 20) hole = TopoDS::Wire(wire);
  for (const TopoDS_Shape& edge : CellsOf(hole, TopAbs_EDGE)) contacts.push_back({TopoDS::Edge(edge), side, 1});
  // The window spans y from 3 to 9 on a circle with a radius of 10. Its width along the wall is
  // the arc between the two angles, and its height is 6.
  const double arc = 10 * (std::asin(0.9) - std::asin(0.3));
  EXPECT_NEAR(MeasureArea(FillWire(hole, contacts).shape).amount, 6 * arc, 1e-9) << "of the same cylinder";

  // A free form that runs on smoothly from a square hole stays near the ball.
  const TopoDS_Shape dented = Boolean(BooleanKind::Difference, ball, Moved(Block(6, 6, 20), -3, -3, 5)).shape;
  const FaceGraph dent(dented);
  const auto isBall = [&](int face) { return FormOf(dent.Face(face)).kind == SurfaceKind::Sphere; };
  contacts.clear();
  TopTools_ListOfShape square;
  for (const FaceGraph::Link& link : dent.Links())
    if (isBall(link.first) != isBall(link.second)) {
      contacts.push_back({link.edge, dent.Face(isBall(link.first) ? link.first : link.second), 1});
      square.Append(link.edge);
    }
  BRepBuilderAPI_MakeWire opening;
  opening.Add(square);
  // The ball's top is at z = 10. A flat filling would stay below, at the height of the hole's
  // corners, the root of 100 - 18, which is about 9.06.
  EXPECT_NEAR(BoxOf(FillWire(opening.Wire(), contacts).shape).CornerMax().Z(), 10, 0.05);

  // Over the outermost circle, where the surface begins.
  const TopoDS_Shape ring = ToNormalForm(BRepPrimAPI_MakeTorus(30, 8).Solid()).shape;
  // The drill starts in the middle of the tube and leaves it at x = 38, right on the outermost
  // circle. The patch lies across the line where the surface's parameter begins and still has to
  // be recognised as one part of the torus.
  const TopoDS_Shape pierced = Boolean(BooleanKind::Difference, ring, Cylinder({30, 0, 0}, 3, 20, gp::DX())).shape;
  const FaceGraph around(pierced);
  const auto isRing = [&](int face) { return FormOf(around.Face(face)).kind == SurfaceKind::Torus; };
  contacts.clear();
  for (const FaceGraph::Link& link : around.Links())
    if (isRing(link.first) != isRing(link.second) && MiddlePoint(link.edge).X() > 35)
      contacts.push_back({link.edge, around.Face(isRing(link.first) ? link.first : link.second), 1});
  BRepBuilderAPI_MakeWire mouth;
  TopTools_ListOfShape edges;
  for (const FillingContact& contact : contacts) edges.Append(contact.edge);
  mouth.Add(edges);
  const TopoDS_Shape patch = FillWire(mouth.Wire(), contacts).shape;
  EXPECT_EQ(FormOf(FaceAt(patch, 38, 0, 0)).kind, SurfaceKind::Torus);

  BRepBuilderAPI_MakePolygon line({0, 0, 0}, {1, 0, 0}, {1, 1, 0});
  // A wire that is not closed has no inside that could be filled.
  EXPECT_THROW(FillWire(line.Wire()), KernelFailure);
}

// A ball that meets a rim of this radius, whose wall leans inwards by an angle, has its centre below the rim.
TEST(Combine, SmoothLidsOfRoundRimsArePartsOfBalls) {
  for (const double lean : {0., 0.4, -0.9})
    for (const double radius : {0.5, 3., 16., 20., 26., 41., 50., 80., 300.}) {
      // The wall is as high as half the radius, and the foot is set so that the wall reaches the
      // rim at the wanted angle. For -0.9 the foot is still about 0.37 of the radius, so the cone
      // does not come to a point.
      const double height = radius / 2, foot = radius + height * std::tan(lean);
      const TopoDS_Shape solid = lean == 0 ? Cylinder({0, 0, 0}, radius, height)
                                           : ToNormalForm(BRepPrimAPI_MakeCone(foot, radius, height).Solid()).shape;
      const FaceGraph graph(solid);
      const int lid = graph.FindFace(FaceAt(solid, 0, 0, height));
      std::vector<FillingContact> contacts;
      for (int link : graph.LinksOf(lid))
        contacts.push_back({graph.Links()[link].edge, graph.Face(graph.Across(link, lid)), 1});
      const TopoDS_Shape dome = FillWire(TopoDS::Wire(CellsOf(graph.Face(lid), TopAbs_WIRE)[0]), contacts).shape;
      // The ball touches the wall along the rim, so its radius is that of the rim divided by the
      // cosine. The centre lies below the rim by the ball's radius times the sine, which leaves a
      // cap of height ball * (1 - sin). Without any lean this is half a ball; with a negative lean
      // it is more than half.
      const double ball = radius / std::cos(lean), area = 2 * M_PI * ball * ball * (1 - std::sin(lean));
      // The ratio is compared and not the difference, so that one limit serves radii from 0.5 to
      // 300.
      EXPECT_NEAR(MeasureArea(dome).amount / area, 1, 1e-6) << radius << ", leaning by " << lean;
      EXPECT_TRUE(IsValid(dome)) << radius << ", leaning by " << lean;
      EXPECT_EQ(FormOf(FaceAt(dome, 0, 0, height + ball * (1 - std::sin(lean)))).kind, SurfaceKind::Sphere);
    }
}

TEST(Combine, ThickensAndHollows) {
  const TopoDS_Shape block = Block(100, 60, 40), pin = Cylinder({0, 0, 0}, 10, 30);
  const TopoDS_Face top = FaceAt(block, 50, 30, 40);
  const TopoDS_Shape pocketed = Boolean(BooleanKind::Difference, block, Moved(Block(20, 20, 20), 40, 20, 30)).shape;
  const TopoDS_Shape corner = Sew({top, FaceAt(block, 100, 30, 20)}).shape;
  const TopoDS_Shape tube = Sew({FaceAt(pin, 0, 10, 15), FaceAt(pin, 0, -10, 15)}).shape;
  // Thicken counts distances outwards from the skin, HollowBetween counts them inwards from the
  // faces: -2 to 0 puts the walls of a hollow outside. Edges stay sharp, so the layer from 0 to 2
  // over the corner gets 102 * 2 on top and 40 * 2 at the side. An opening has no wall, which is
  // why the room in the open block is 38 high and not 36.
  const struct {
    const char* name;
    TopoDS_Shape shape;
    double volume;
    int faces;
  } cases[] = {
      {"flat, both ways", Thicken(top, -1, 2).shape, 18000, 6},
      {"over an edge, outwards", Thicken(corner, 0, 2).shape, 60 * (102 * 2 + 40 * 2), 8},
      {"over an edge, inwards", Thicken(corner, 0, -2).shape, 60 * (100 * 2 + 38 * 2), 8},
      {"away from the skin", Thicken(corner, 1, 3).shape, 60 * (103 * 2 + 41 * 2), 8},
      {"tube", Thicken(tube, -1, 1).shape, M_PI * (121 - 81) * 30, 6},
      {"open on top", HollowBetween(block, {top}, 0, 2).shape, 35712, 11},
      {"walls outside", HollowBetween(block, {top}, -2, 0).shape, 104 * 64 * 42 - 240000, 11},
      {"closed", HollowBetween(block, {}, 0, 2).shape, 240000 - 96 * 56 * 36, 12},
      {"closed, outwards", HollowBetween(block, {}, -2, 0).shape, 104 * 64 * 44 - 240000, 12},
      {"open on top, around the old faces", HollowBetween(block, {top}, -1, 2).shape, 102 * 62 * 41 - 96 * 56 * 38, 11},
      {"closed, away from the old faces", HollowBetween(block, {}, 1, 3).shape, 98 * 58 * 38 - 94 * 54 * 34, 12},
      {"a pocket in the opening goes with it", HollowBetween(pocketed, {FaceAt(pocketed, 5, 5, 40)}, 0, 2).shape, 35712,
       11},
      {"cup", HollowBetween(pin, {FaceAt(pin, 0, 0, 30)}, 0, 2).shape, M_PI * (100 * 30 - 64 * 28), 7},
  };
  for (const auto& it : cases) {
    EXPECT_TRUE(IsSolid(it.shape, it.volume, it.faces)) << it.name;
  }
  EXPECT_THROW(HollowBetween(block, {}, 0, 25), KernelFailure) << "nothing is left inside";
  // Both limits are equal, so the layer would have no thickness.
  EXPECT_THROW(Thicken(top, 1, 1), KernelFailure);
}

// The round around the end of a pin turns inside out 2 below it. One wall of a slot gets past the other, and the slot
// would vanish.
TEST(Combine, RefusesParallelsThatDoNotLieBeside) {
  const TopoDS_Shape pin = Cylinder({0, 0, 0}, 10, 30);
  const TopoDS_Shape round = Fillet(pin, {{{EdgeAt(pin, {0, 10, 30}), EdgeAt(pin, {0, -10, 30})}, 1}}).shape;
  std::vector<TopoDS_Shape> sides = CellsOf(round, TopAbs_FACE);
  // The flat foot of the pin is taken away, which leaves an open skin of the wall, the round and
  // the upper end.
  std::erase_if(sides, [&](const TopoDS_Shape& side) { return side.IsSame(FaceAt(round, 0, 0, 0)); });
  const TopoDS_Shape end = Sew(sides).shape;
  // Moved in by 0.5, the round keeps a radius of 0.5 around a circle of 9. The wall then has a
  // radius of 9.5 over a height of 29, and the end is a disc with a radius of 9. At 2 the round
  // with its radius of 1 would be used up.
  const double ring = M_PI * M_PI * 9 * 0.5 + 2 * M_PI * 0.25;  // of a quarter of a circle of 0.5 around 9
  EXPECT_NEAR(MeasureArea(OffsetSkin(end, -0.5).shape).amount, 2 * M_PI * 9.5 * 29 + 81 * M_PI + ring, 1e-3);
  EXPECT_THROW(OffsetSkin(end, -2), KernelFailure);

  const TopoDS_Shape plate = Boolean(BooleanKind::Difference, Block(60, 40, 3), Moved(Block(1, 5, 3), 20, 20, 0)).shape;
  // The slot is 1 wide. Moved by 1.2, its wall at x = 20 would stand beyond the opposite one at x
  // = 21.
  const std::vector<TopoDS_Shape> around = {FaceAt(plate, 5, 5, 3), FaceAt(plate, 5, 5, 0), FaceAt(plate, 20, 22, 1)};
  EXPECT_THROW(OffsetSkin(Sew(around).shape, 1.2), KernelFailure);
}

// The lids over both ends of this sheet would be in pieces, some of them without a border.
TEST(Combine, DoesNotCloseAFoldedSheetWithLidsWithoutBorder) {
  BRepBuilderAPI_MakePolygon outline;
  // Seen from the end, a straight line from the first point to the last passes y = 20.2 at about z
  // = -3.4. There it crosses the upright part in the middle, so a lid bounded by this line would
  // fall into pieces on both sides of the sheet.
  for (const gp_Pnt& at :
       {gp_Pnt(0, 0, 0), gp_Pnt(0, 0, 16.9), gp_Pnt(0, 20.2, 16.9), gp_Pnt(0, 20.2, -7.3), gp_Pnt(0, 44, -7.3)})
    outline.Add(at);
  const TopoDS_Shape sheet = BRepPrimAPI_MakePrism(outline.Wire(), gp_Vec(35.9, 0, 0)).Shape();
  const TopoDS_Shape round = Fillet(sheet, {{{EdgeAt(sheet, {18, 0, 16.9})}, 8}}).shape;
  EXPECT_THROW(CloseShell(round), KernelFailure);
}

// Two sheets at a right angle whose common edge reaches the border askew. Rims stand square on the sheets, and a flat
// piece closes the corner between them.
TEST(Combine, ThickensASheetThatIsCutOffAskew) {
  const TopoDS_Face floor = BRepBuilderAPI_MakeFace(Polygon({{0, 0, 0}, {20, 0, 0}, {20, 50, 0}, {0, 40, 0}})).Face();
  const TopoDS_Face side = BRepBuilderAPI_MakeFace(Polygon({{0, 0, 0}, {0, 40, 0}, {0, 30, 20}, {0, 0, 20}})).Face();
  const TopoDS_Shape angle = Sew({floor, side}).shape;
  // The sheets have areas of 900 and 700 and meet along 40. A layer of 2 on the outside gains a
  // bar of 2 * 2 * 40 = 160 along the edge, and one on the inside loses as much, because the two
  // layers overlap there.
  const double outside = 2 * (900 + 700) + 160, inside = 2 * (900 + 700) - 160;
  // Sewing may turn the faces either way. The angle opens towards positive z above the floor, so a
  // normal that points up means that positive distances lead inwards, and the signs are swapped.
  const bool isTurned = OutwardNormal(TopoDS::Face(FaceAt(angle, 10, 10, 0)), gp_Pnt(10, 10, 0)).Z() > 0;
  const double out = isTurned ? -1 : 1;
  // The lower limit has to come first, so min and max put the two in order for either sign.
  EXPECT_TRUE(IsSolid(ThickenPastRounds(angle, std::min(0., 2 * out), std::max(0., 2 * out)).shape, outside, 10));
  // In the corner inside, one of the sheets has its rim and the other one ends there.
  EXPECT_NEAR(Volume(ThickenPastRounds(angle, std::min(0., -2 * out), std::max(0., -2 * out)).shape), inside, 1);
  const TopoDS_Shape both = ThickenPastRounds(angle, -2, 2).shape;
  EXPECT_NEAR(Volume(both), outside + inside, 1);
  EXPECT_TRUE(IsValid(both));
  // The layer from 1 to 2 is the whole one without its inner half: 900 + 700 for the sheets and a
  // bar of 1 * 1 * 40 at the edge.
  const double away = outside - (900 + 700) - 40;  // without what is nearer than 1
  EXPECT_NEAR(Volume(ThickenPastRounds(angle, std::min(out, 2 * out), std::max(out, 2 * out)).shape), away, 1e-3);
}

// Its skin has no border, so that no rims close the wall.
TEST(Combine, LeavesTheInsideOfAClosedSkinEmpty) {
  // The outer skin measures 30 * 40 * 50 = 60000 and the block itself 6000. Six faces outside and
  // six inside are left, and the block's own space stays empty.
  EXPECT_TRUE(IsSolid(ThickenPastRounds(Sew(CellsOf(Block(10, 20, 30), TopAbs_FACE)).shape, 0, 10).shape, 54000, 12));
}

// The kernel's own offsets do not get round corners where rounds meet under sharp edges, nor past narrow rounds.
TEST(Combine, ThickensATrayWithNarrowRoundsAroundItsFloor) {
  const TopoDS_Shape block = Block(60, 40, 20);
  const TopoDS_Shape round = Fillet(block, {{{EdgeAt(block, {30, 0, 0}), EdgeAt(block, {60, 20, 0}),
                                              EdgeAt(block, {30, 40, 0}), EdgeAt(block, {0, 20, 0})},
                                             1}})
                                 .shape;
  std::vector<TopoDS_Shape> sides = CellsOf(round, TopAbs_FACE);
  std::erase_if(sides, [&](const TopoDS_Shape& side) { return side.IsSame(FaceAt(round, 30, 20, 20)); });
  // A round of 1 takes 1 - pi / 4 off each unit of the 200 around the floor. At both ends of the
  // four edges the rounds are mitred, and each of these 8 ends counts 5/6 - pi / 4 less, the
  // integral over the slanted cut.
  const double rounded = 200 * (1 - M_PI / 4) - 8 * (5. / 6 - M_PI / 4);  // off all around, mitred in the corners
  // The rounds are narrower than the wall, so the room inside keeps its sharp edges and measures
  // 56 * 36 * 18. Outside there are 5 faces and 4 rounds, inside 5 faces, and one rim joins them.
  EXPECT_TRUE(IsSolid(ThickenPastRounds(Sew(sides).shape, -2, 0).shape, 48000 - 56 * 36 * 18 - rounded, 15));
}

}  // namespace

TEST(Combine, AWallThatFillsALimbIsNone) {
  const TopoDS_Shape arm = Boolean(BooleanKind::Union, Block(100, 60, 40), Cylinder({90, 50, 40}, 4, 15)).shape;
  // The main room keeps 1 to each side of the block. The room in the pin has a radius of 3 instead
  // of 4 and ends at z = 54 below the top at 55; it starts at z = 38 so that it overlaps the main
  // room, which ends at 39.
  const TopoDS_Shape room = Moved(Block(98, 58, 38), 1, 1, 1), inPin = Cylinder({90, 50, 38}, 3, 16);
  const TopoDS_Shape full = Boolean(BooleanKind::Difference, arm, room).shape,
                     hollow = Boolean(BooleanKind::Difference, full, inPin).shape;
  // With the pin left solid, the walls of the block are right but those of the pin are missing, so
  // the whole counts as wrong.
  EXPECT_FALSE(IsHollowedRight(full, arm, FacesIn(arm), {}, 1));
  EXPECT_TRUE(IsHollowedRight(hollow, arm, FacesIn(arm), {}, 1));
}

// Searching on would only tell which faces had been in the way last.
TEST(Combine, HollowsTellThatThereIsNoRoom) {
  const TopoDS_Shape plate = Block(40, 40, 10), pin = Cylinder({0, 0, 0}, 5, 30);
  // Twice the wall is just more than what there is: 11 against a plate of 10, and 10.4 against a
  // pin of 10.
  for (const auto& [solid, thickness] : {std::pair(plate, 5.5), std::pair(pin, 5.2)}) try {
      HollowBetween(solid, {}, 0, thickness);
      // Without an exception the test would pass unnoticed, so getting past the call is reported
      // as a failure. The text of the message is compared as well.
      ADD_FAILURE() << thickness;
    } catch (const KernelFailure& failure) {
      EXPECT_STREQ(failure.what(), "The walls run into each other.") << thickness;
    }
}

// The room has to end where parallels are in the way of each other: in a rib just twice as thick as a wall they meet in
// the middle, and below a round rib that of the rib comes back before it reaches the one of the floor.
TEST(Combine, RoomsEndBelowRibs) {
  const TopoDS_Shape block = Block(40, 40, 20);
  const TopoDS_Shape thin = Boolean(BooleanKind::Union, block, Moved(Block(2, 40, 10), 20, 0, 20)).shape;
  const TopoDS_Shape round = Boolean(BooleanKind::Union, block, Cylinder({20, 0, 20}, 3, 40, gp::DY())).shape;
  const auto roomIn = [](const TopoDS_Shape& solid, double depth) {
    return Volume(RoomBetweenParallels(solid, {FaceAt(solid, 20, 20, 0)}, depth).shape);
  };
  // The room keeps 1 from each side and reaches the open floor: 38 * 38 * 19. Nothing is added for
  // the rib.
  EXPECT_NEAR(roomIn(thin, 1), 38 * 38 * 19, 1e-3);
  // The parallel to the rib is a circle with a radius of 1 around z = 20, and the floor of the rib
  // lies at z = 18 inside. Above the plain room there is a passage 2 wide and 2 high with half a
  // disc on top, pi / 2, all of it 36 long.
  EXPECT_NEAR(roomIn(round, 2), 36 * (36 * 18 + 2 * 2 + M_PI / 2), 1e-3);
}

// Else solids that were turned in space would be refused for lack of time.
TEST(Combine, RoomsTakeAsMuchWorkHoweverTheSolidLies) {
  TopoDS_Shape plate = Block(100, 60, 20);
  for (int i = 0; i < 4; i++)
    plate = Boolean(BooleanKind::Difference, plate, Moved(Block(8, 40, 10), 6 + 23 * i, 10, 12)).shape;
  // Each slot is 8 deep and grows by the wall of 1 to every side, from 8 * 40 to 10 * 42. Its
  // depth within the room stays 8, because floor and ceiling both move down by 1.
  const double volume = 98 * 58 * 18 - 4 * 10 * 42 * 8;
  std::vector<double> work;
  for (const double turn : {0., 1.1}) {
    gp_Trsf way;
    way.SetRotation({gp_Pnt(), gp_Dir(0.3, 0.5, 0.8)}, turn);
    // The copy makes the turned coordinates part of the geometry. A mere location would leave the
    // surfaces as they were and would not test the position.
    const TopoDS_Shape turned = BRepBuilderAPI_Transform(plate, way, true).Shape();
    // The counter runs on from one operation to the next, so only the difference belongs to this
    // call.
    const double before = EditEffort::Worked();
    EXPECT_NEAR(Volume(RoomBetweenParallels(turned, {}, 1).shape), volume, 1e-3);
    work.push_back(EditEffort::Worked() - before);
  }
  // The turned plate may cost at most 5 percent more or less than the upright one.
  EXPECT_NEAR(work[1], work[0], 0.05 * work[0]);
}

// Walls that stand on an opening end at its place; those that lean go on to it beside a smooth border.
TEST(Combine, WallsReachTheOpening) {
  const TopoDS_Shape step = Boolean(BooleanKind::Union, Block(100, 60, 40), Moved(Block(30, 60, 60), 70, 0, 0)).shape;
  const TopoDS_Shape open = HollowBetween(step, {FaceAt(step, 30, 30, 40)}, 0, 2).shape;
  EXPECT_TRUE(IsValid(open));
  // The lower room reaches the opening at z = 40 and measures 96 * 56 * 38. In the step the walls
  // leave 30 - 4 = 26, and the room goes on for 18 more, up to 2 below the top at z = 60.
  EXPECT_NEAR(Volume(open), 240000 + 36000 - 96 * 56 * 38 - 26 * 56 * 18, 1e-3);

  const TopoDS_Wire outline = Polygon({{0, 0, 0}, {100, 0, 0}, {90, 0, 40}, {0, 0, 40}});
  const TopoDS_Shape leaning = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline).Face(), gp_Vec(0, 60, 0)).Shape();
  const TopoDS_Shape smooth = Fillet(leaning, {{{EdgeAt(leaning, {0, 30, 40})}, 5}}).shape;
  // The leaning side recedes by 10 over a height of 40. A wall of 2 square to it is 2 * sqrt(1 +
  // 1/16) wide when measured level.
  const double lost = 1 - M_PI / 4, wall = 2 * std::sqrt(17. / 16);  // of a corner; measured level
  // From z = 2 to 38 the leaning side stands at x = 95 on average, and the round inside has a
  // radius of 3. In the last 2 below the opening the left wall ends at x = 5, where the smooth
  // border is, and the right one averages 100 - 39 / 4.
  const double room = 36 * (100 - 5 - wall - 2) - 9 * lost, passage = 2 * (100 - 39 / 4. - wall - 5);
  const TopoDS_Shape trough = HollowBetween(smooth, {FaceAt(smooth, 50, 30, 40)}, 0, 2).shape;
  EXPECT_TRUE(IsValid(trough));
  EXPECT_NEAR(Volume(trough), 60 * (95 * 40 - 25 * lost) - 56 * (room + passage), 1e-3);
}

// A face that was divided is found by each of its pieces: one program crashed over the others.
TEST(Combine, PiecesLeadBackToTheFaceThatWasDivided) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Face top = FaceAt(block, 50, 30, 40);
  const TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(40, -1, 30), gp_Pnt(60, 61, 41)).Solid();
  const KernelResult slotted = Boolean(BooleanKind::Difference, block, slot);
  // Each piece is looked up by itself, since a lookup that knows only the first image of a face
  // would pass for one half and not for the other.
  for (const double x : {20., 80.}) {
    const std::vector<TopoDS_Face> piece{FaceAt(slotted.shape, x, 30, 40)};
    const std::vector<TopoDS_Face> origins = FacesThatBecame(piece, FacesIn(block), *slotted.history);
    ASSERT_EQ(origins.size(), 1u) << x;
    EXPECT_TRUE(origins[0].IsSame(top)) << x;
  }
}

// The corner of a pocket lies within the boss, but inside not within its bore: the wall was half as thick there.
TEST(Combine, WallsAreAsThickWhereAPocketCutsIntoABoss) {
  const auto made = [](double wall) {  // all lies so much farther inside
    const auto box = [](const gp_Pnt& a, const gp_Pnt& b) { return BRepPrimAPI_MakeBox(a, b).Solid(); };
    const TopoDS_Shape block = box({wall, wall, wall}, {80 - wall, 50 - wall, 30 - wall});
    const TopoDS_Shape boss = Cylinder({30, 25, 20}, 12 - wall, 15 - wall);
    const TopoDS_Shape pocket = box({41 - wall, 22 - wall, 20 - wall}, {60 + wall, 40 + wall, 50});
    return Boolean(BooleanKind::Difference, Boolean(BooleanKind::Union, block, boss).shape, pocket).shape;
  };
  // The expected room is built like the solid, with outer walls moved in and the pocket grown by
  // 4. The pocket's corner at (41, 22) is 11.4 from the boss's axis and lies within its radius of
  // 12. Inside, the corner at (37, 18) is 9.9 away, but the bore has a radius of only 8.
  const TopoDS_Shape solid = made(0);
  EXPECT_NEAR(Volume(HollowBetween(solid, {}, 0, 4).shape), Volume(solid) - Volume(made(4)), 1e-3);
}

TEST(Combine, NextToNothingOfABevelIsNotMadeInside) {
  const TopoDS_Shape block = Block(100, 60, 40);
  std::vector<TopoDS_Edge> rim;
  for (const gp_Pnt& at : {gp_Pnt(50, 0, 40), gp_Pnt(100, 30, 40), gp_Pnt(50, 60, 40), gp_Pnt(0, 30, 40)})
    rim.push_back(EdgeAt(block, at));
  const TopoDS_Shape bevelled = Chamfer(block, {{rim, 1.3}}).shape;
  const TopoDS_Shape hollow = HollowBetween(bevelled, {FaceAt(bevelled, 50, 30, 0)}, 0, 2).shape;
  // Along the rim the sharp room comes within 2.83 of the block's edge, and the parallel to the
  // bevel lies at 0.92 + 2 = 2.92. The bevel inside would have legs of just 0.13, so it is left
  // out and the room keeps its full 96 * 56 * 38.
  EXPECT_TRUE(IsSolid(hollow, Volume(bevelled) - 96 * 56 * 38, 15));

  const TopoDS_Shape open = HollowBetween(bevelled, {FaceAt(bevelled, 50, 30, 40)}, 0, 2).shape;
  // At the opening, the parallel to the bevel lies 1.3 + sqrt(8) from the side, and the wall takes
  // up 2 of that. So the room narrows by 2.13 all around.
  const double neck = 1.3 - 2 + std::sqrt(8);  // where the room gets narrower under the opening
  // A wedge of half of neck squared goes along a length of 2 * (96 + 56). In the four corners two
  // wedges overlap in a pyramid of a third of neck cubed, which is added back.
  const double room = 96 * 56 * 38 - (96 + 56) * neck * neck + 4 * neck * neck * neck / 3;
  EXPECT_NEAR(Volume(open), Volume(bevelled) - room, 1e-3) << "the bevel around the opening keeps its wall";
}

// Its sides are as high inside, though they are lower than the wall is thick.
TEST(Combine, ALowPadIsMadeInside) {
  const TopoDS_Shape pad = Moved(Block(30, 30, 41), 60, 15, 0);
  const TopoDS_Shape solid = Boolean(BooleanKind::Union, Block(100, 60, 40), pad).shape;
  const TopoDS_Shape hollow = HollowBetween(solid, {FaceAt(solid, 50, 30, 0)}, 0, 2).shape;
  // The pad is 1 high, and its room of 26 * 26 is lifted by 1 as well. Ten faces outside, ten
  // inside and the rim at the open floor give 21.
  EXPECT_TRUE(IsSolid(hollow, 240000 + 900 - 96 * 56 * 38 - 26 * 26, 21));
}

// Such a bevel has its wall, too, however narrow it is.
TEST(Combine, ABevelBesideAnOpeningIsMadeInside) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape bevelled = Chamfer(block, {{{EdgeAt(block, {50, 0, 40})}, 1.2}}).shape;
  const TopoDS_Shape hollow = HollowBetween(bevelled, {FaceAt(bevelled, 50, 30, 40)}, 0, 2).shape;
  // The level width of the slanted wall is 2 * sqrt(2). Added to the bevel's 1.2 and less the 2 of
  // the upright wall, it leaves 2.03, and the room loses a triangle with legs of that length.
  const double deeper = 1.2 + 2 * std::sqrt(2.) - 2;  // into the room, at the opening
  EXPECT_TRUE(IsValid(hollow));
  EXPECT_NEAR(Volume(hollow), Volume(bevelled) - 96 * (56 * 38 - deeper * deeper / 2), 1e-3);
}

TEST(Combine, WallsThatMeetOverTheOpeningAreRefused) {
  // The roof's sides rise at 45 degrees and leave 6 between them at the top. Walls of 3 are 4.24
  // wide when measured level, so the two of them would cover the opening.
  const TopoDS_Wire roof = Polygon({{0, 0, 0}, {40, 0, 0}, {23, 0, 17}, {17, 0, 17}});
  const TopoDS_Shape solid = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(roof).Face(), gp_Vec(0, 60, 0)).Shape();
  EXPECT_THROW(HollowBetween(solid, {FaceAt(solid, 20, 30, 17)}, 0, 3), KernelFailure);
  const TopoDS_Shape block = Block(60, 40, 30), rounded = Fillet(block, {{{EdgeAt(block, {0, 0, 15})}, 1}}).shape;
  // The opening is only the round of 1 along an upright edge, and the walls of 2 behind both
  // neighbours close over it.
  EXPECT_THROW(HollowBetween(rounded, {FaceAt(rounded, 0.3, 0.3, 15)}, 0, 2), KernelFailure);
  const TopoDS_Shape bevelled = Chamfer(block, {{{EdgeAt(block, {0, 0, 15})}, 1}}).shape;
  for (const double outside : {0., -2.})
    for (const TopAbs_Orientation turn : {TopAbs_FORWARD, TopAbs_REVERSED}) {
      const TopoDS_Face bevel = TopoDS::Face(FaceAt(bevelled, 0.5, 0.5, 15).Oriented(turn));
      EXPECT_THROW(HollowBetween(bevelled, {bevel}, outside, 2), KernelFailure) << outside << ", " << turn;
    }
}

// Outside, walls meet where their parallels do, however far that is.
TEST(Combine, WallsGrowOutwardsToWhereTheyMeet) {
  const double radius = 10, height = 30, slope = std::hypot(radius, height);
  const TopoDS_Shape cone = ToNormalForm(BRepPrimAPI_MakeCone(radius, 0, height).Solid()).shape;
  // Moving the slanted skin out by `out` widens the base by out * slope / height and lifts the tip
  // by out * slope / radius. For 2 the tip rises by 6.3, since it stays sharp. Negative distances
  // give the room inside by the same formula.
  const auto volume = [&](double out) {  // of the cone with its skin so much farther out, cut off at its base
    return M_PI / 3 * std::pow(radius + out * slope / height, 2) * (height + out * slope / radius);
  };
  const TopoDS_Face base = FaceAt(cone, 0, 0, 0);
  EXPECT_NEAR(Volume(HollowBetween(cone, {base}, -2, 0).shape), volume(2) - volume(0), 1e-3);
  EXPECT_NEAR(Volume(HollowBetween(cone, {base}, -1, 1).shape), volume(1) - volume(-1), 1e-3);
}

TEST(Combine, RoomsCanBeShallow) {
  const TopoDS_Shape plate = Block(60, 40, 2.1);
  const TopoDS_Shape hollow = HollowBetween(plate, {FaceAt(plate, 30, 20, 2.1)}, 0, 2).shape;
  // Between the floor's wall and the opening only 0.1 is left, and the room still has to be made.
  EXPECT_NEAR(Volume(hollow), 60 * 40 * 2.1 - 56 * 36 * 0.1, 1e-6);
}

TEST(Combine, TinySolidsGetThinWalls) {
  const TopoDS_Shape corner = Boolean(BooleanKind::Difference, Block(2, 2, 1), Block(1, 1, 1)).shape;
  const double wall = 0.007;  // a few times what counts as a length
  const TopoDS_Shape hollow = HollowBetween(corner, {FaceAt(corner, 1.5, 1.5, 1)}, 0, wall).shape;
  // The notch of 1 by 1 grows by the wall at its two inner sides and loses as much to the outer
  // walls, so it still takes exactly 1 out of the square room.
  EXPECT_NEAR(Volume(hollow), 3 - (std::pow(2 - 2 * wall, 2) - 1) * (1 - wall), 1e-9);
}

// The patch at which one of them ends is a free form without any width at one side.
TEST(Combine, RoundsSmallerThanTheWallLeaveNothingInside) {
  const TopoDS_Shape notch = Moved(Block(30, 30, 30), 30, 0, 0);
  const TopoDS_Shape corner = Boolean(BooleanKind::Difference, Block(60, 60, 30), notch).shape;
  BRepFilletAPI_MakeFillet rounds(corner);
  for (const gp_Pnt& at : {gp_Pnt(30, 30, 15), gp_Pnt(45, 30, 30)}) rounds.Add(0.65, EdgeAt(corner, at));
  const TopoDS_Shape rounded = ToNormalForm(rounds.Shape()).shape;
  const TopoDS_Shape hollow = HollowBetween(rounded, {FaceAt(rounded, 15, 45, 30)}, 0, 1).shape;
  // The notch takes 30 * 30 out of the room. The round in its upright corner adds material, so its
  // parallel has the larger radius 0.65 + 1 = 1.65 and leaves more room there. The other round,
  // 0.65 under a wall of 1, has no counterpart inside.
  const double room = 58 * 58 - 30 * 30 + (1 - M_PI / 4) * 1.65 * 1.65;
  EXPECT_NEAR(Volume(hollow), Volume(rounded) - 29 * room, 0.01);
}

// The patches between them bend so much that what lies parallel to them folds back.
TEST(Combine, WallsGoRoundCornersOfUnequalRounds) {
  // Builds the solid for 0 and its room for the wall's thickness. Sides and floor move in, the top
  // stays at z = 30 because it is open, and the radii of 2 and 4 shrink by the same amount.
  const auto rounded = [](double within) {
    const double from = within, to = 40 - within;
    const TopoDS_Shape block = Moved(Block(to - from, to - from, 30 - from), from, from, from);
    BRepFilletAPI_MakeFillet rounds(block);
    for (const auto& [x, y] : {std::pair(from, from), {from, to}, {to, from}, {to, to}})
      rounds.Add(2 - within, EdgeAt(block, gp_Pnt(x, y, 15)));
    for (const auto& [x, y] : {std::pair(from, 20.), {to, 20.}, {20., from}, {20., to}})
      rounds.Add(4 - within, EdgeAt(block, gp_Pnt(x, y, from)));
    return ToNormalForm(rounds.Shape()).shape;
  };
  const TopoDS_Shape solid = rounded(0), hollow = HollowBetween(solid, {FaceAt(solid, 20, 20, 30)}, 0, 1).shape;
  EXPECT_NEAR(Volume(hollow), Volume(solid) - Volume(rounded(1)), 1);
}

// One after the other: what fills the corner between them is no parallel of what fills it outside.
TEST(Combine, WallsGoRoundCornersWhereALargerRoundFollowsASmallerOne) {
  const auto rounded = [](double within) {
    const double to = 40 - within;
    TopoDS_Shape block = Moved(Block(to - within, to - within, to - within), within, within, within);
    // Each call replaces the block, so the larger rounds are applied to a solid that already has
    // the small one. The order matters for the patch that arises in the corner.
    const auto round = [&](double radius, const std::vector<gp_Pnt>& edges) {
      BRepFilletAPI_MakeFillet rounds(block);
      for (const gp_Pnt& at : edges) rounds.Add(radius - within, EdgeAt(block, at));
      block = rounds.Shape();
    };
    round(1, {{to, 20, to}});
    round(3, {{20, within, to}, {to, within, 20}});
    return ToNormalForm(block).shape;
  };
  const TopoDS_Shape solid = rounded(0), hollow = HollowBetween(solid, {}, 0, 0.5).shape;
  EXPECT_NEAR(Volume(hollow), Volume(solid) - Volume(rounded(0.5)), 0.5);
}

TEST(Combine, AWallThatARoomReachesIsFaulty) {
  const TopoDS_Shape notched = Boolean(BooleanKind::Difference, Block(60, 60, 40), Block(20, 60, 10)).shape;
  const TopoDS_Shape room = Moved(Block(36, 56, 36), 20, 2, 2);
  const TopoDS_Shape hollow = Boolean(BooleanKind::Difference, notched, room).shape;
  const std::vector<TopoDS_Face> without = FaultyWalls(hollow, notched, FacesIn(notched), {}, 2);
  // The room starts at x = 20, exactly in the plane of the notch's upright side, so nothing is
  // left of the wall there. The other walls are at least 2 thick and must not be reported.
  ASSERT_EQ(without.size(), 1u);
  EXPECT_TRUE(without[0].IsSame(FaceAt(notched, 20, 30, 5)));
  // The hollow made properly goes round the notch. It takes 20 * 10 out of the room's section,
  // because its two sides move in by as much as the outer walls do.
  EXPECT_NEAR(Volume(HollowBetween(notched, {}, 0, 2).shape), Volume(notched) - 56 * (56 * 36 - 20 * 10), 0.01);
}

TEST(Combine, WallsGoRoundInnerCorners) {
  const TopoDS_Shape notched = Boolean(BooleanKind::Difference, Block(40, 40, 40), Block(20, 20, 20)).shape;
  const TopoDS_Shape hollow = HollowBetween(notched, {}, 0, 2).shape;
  EXPECT_NEAR(Volume(hollow), Volume(notched) - (36 * 36 * 36 - 20 * 20 * 20), 0.01);
}

TEST(Combine, WallsGoRoundTheFloorOfAHole) {
  const TopoDS_Shape drilled = Boolean(BooleanKind::Difference, Block(40, 40, 40), Cylinder({20, 20, 20}, 3, 20)).shape;
  for (const double wall : {2., 4.}) {  // thinner and thicker than the hole
    // The wall around the hole gives a column with a radius of 3 + wall. Its lower end and the
    // ceiling of the room both move down by the wall, so it stays 20 long.
    const double room = std::pow(40 - 2 * wall, 3) - M_PI * std::pow(3 + wall, 2) * 20;
    EXPECT_NEAR(Volume(HollowBetween(drilled, {}, 0, wall).shape), Volume(drilled) - room, 0.01) << wall;
  }
}

TEST(Combine, ASideThatTurnsIntoAnotherIsHollowed) {
  BRepOffsetAPI_ThruSections skirt(true, true);
  for (const double depth : {0., 12.}) {
    const gp_Pnt start(0, depth / 3, -depth), end(20, depth / 3, -depth);
    TColgp_Array1OfPnt poles(1, 3);
    // At depth 0 the three poles lie on one line, flush with the block's front. At depth 12 the
    // middle pole is 8 in front of the ends, so the side starts flat and turns into a curved one
    // on its way down.
    poles(1) = start, poles(2) = {10, -depth / 3, -depth}, poles(3) = end;
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    outline.Add(BRepBuilderAPI_MakeEdge(end, {20, 16, -depth}));
    outline.Add(BRepBuilderAPI_MakeEdge({20, 16, -depth}, {0, 16, -depth}));
    outline.Add(BRepBuilderAPI_MakeEdge({0, 16, -depth}, start));
    skirt.AddWire(outline.Wire());
  }
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(20, 16, 20), ToSolid(skirt.Shape()).shape).shape;
  const TopoDS_Face back = FaceAt(body, 10, 16, 10);
  const TopoDS_Shape hollow = HollowBetween(body, {back}, 0, 0.4).shape;
  EXPECT_TRUE(IsValid(hollow));
  EXPECT_EQ(Lumps(hollow).size(), 1u);
  // Area times thickness counts the walls twice where they meet along edges, so the true volume is
  // a little less. The open back has no wall and is left out of the area.
  EXPECT_NEAR(Volume(hollow) / (0.4 * (MeasureArea(body).amount - MeasureArea(back).amount)), 0.97, 0.01);
}

TEST(Combine, RoomsLieBetweenTheParallelsToTheWalls) {
  const TopoDS_Shape block = Block(60, 40, 30), cube = Block(30, 30, 30);
  const auto joined = [](const TopoDS_Shape& a, const TopoDS_Shape& b) {
    return Boolean(BooleanKind::Union, a, b).shape;
  };
  BRepFilletAPI_MakeFillet rounds(block);
  for (const gp_Pnt& at : {gp_Pnt(0, 0, 15), gp_Pnt(60, 0, 15), gp_Pnt(30, 0, 30), gp_Pnt(60, 20, 30)})
    rounds.Add(1, EdgeAt(block, at));
  const TopoDS_Shape rounded = ToNormalForm(rounds.Shape()).shape;
  const TopoDS_Shape step = Boolean(BooleanKind::Difference, block, Moved(Block(30, 40, 10), 30, 0, 20)).shape;
  const struct {
    const char* name;
    TopoDS_Shape solid;
    std::vector<TopoDS_Face> openings;
    double volume;
    size_t rooms;
  } cases[] = {
      {"rounds smaller than the wall", rounded, {FaceAt(rounded, 30, 20, 0)}, 56 * 36 * 28, 1},
      {"a fin without room", joined(block, Moved(Block(60, 3, 20), 0, 18, 30)), {}, 56 * 36 * 26, 1},
      {"a neck without room",
       joined(joined(cube, Moved(cube, 40, 0, 0)), Moved(Block(10, 3, 3), 30, 14, 14)),
       {},
       2 * 26 * 26 * 26,
       2},
      {"an opening below a wall", step, {FaceAt(step, 45, 20, 20)}, 56 * 36 * 18 + 26 * 36 * 8, 1},
  };
  for (const auto& it : cases) {
    const KernelResult room = RoomBetweenParallels(it.solid, it.openings, 2);
    EXPECT_NEAR(Volume(room.shape), it.volume, 1e-3) << it.name;
    EXPECT_EQ(CellsOf(room.shape, TopAbs_SOLID).size(), it.rooms) << it.name;
  }
  // Two walls of 16 need more than the 30 that the block is high.
  EXPECT_THROW(RoomBetweenParallels(block, {}, 16), KernelFailure);
}

// What is thinner than its walls is all wall.
TEST(Combine, HollowsEachOfSeveralSolids) {
  const TopoDS_Shape block = Block(20, 20, 20), plate = Moved(Block(20, 20, 1), 0, 0, 30);
  const TopoDS_Shape hollow = HollowBetween(CompoundOf({block, Moved(block, 40, 0, 0), plate}), {}, 0, 1).shape;
  EXPECT_TRUE(IsValid(hollow));
  // Each cube loses a room of 18 * 18 * 18. The plate is 1 thick and has no room under walls of 1,
  // so its 400 stay whole beside the others.
  EXPECT_NEAR(Volume(hollow), 2 * (8000 - 18 * 18 * 18) + 400, 1e-6);
  // When no solid of the compound gets a room, there is nothing to hollow, and that is refused.
  EXPECT_THROW(HollowBetween(CompoundOf({plate, Moved(plate, 40, 0, 0)}), {}, 0, 1), KernelFailure);
}

// No wall of the skirt can be made longer where it meets the others.
TEST(Combine, HollowsWhatItsFacesDoNotFollow) {
  BRepOffsetAPI_ThruSections skirt(true, true);
  for (const double depth : {0., 3.}) {
    TColgp_Array1OfPnt poles(1, 3);
    poles(1) = {0, depth / 3, -4 * depth}, poles(2) = {10, -depth / 3, -4 * depth};
    poles(3) = {20, depth / 3, -4 * depth};
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    const gp_Pnt corners[] = {poles(3), {20, 16, -4 * depth}, {0, 16, -4 * depth}, poles(1)};
    for (int i = 0; i < 3; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
    skirt.AddWire(outline.Wire());
  }
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(20, 16, 10), ToSolid(skirt.Shape()).shape).shape;
  const TopoDS_Shape hollow = HollowBetween(body, {}, 0, 0.5).shape;
  EXPECT_TRUE(IsValid(hollow));
  EXPECT_NEAR(Volume(hollow) / (0.5 * MeasureArea(body).amount), 0.95, 0.02);  // walls overlap along edges
}

TEST(Combine, BallsOnARodsSkinAreNeitherLostNorLeftWhole) {
  struct Place {
    double angle, height;  // around and along the rod
    double shared;         // with a ball of 4
  };
  // Each ball has its centre on the rod's skin. At height 40 that is the rim of the rod's end, so
  // only half of the ball's share lies inside: 60.704143 is half of 121.408286. The angles move
  // the ball around to different places on the stored wall.
  for (const auto& [angle, height, shared] : {Place{120, 40, 60.704143}, {0, 40, 60.704143}, {-90, 20, 121.408286}}) {
    const double around = angle * M_PI / 180;
    const gp_Pnt middle(8 * std::cos(around), 8 * std::sin(around), height);
    const TopoDS_Shape rod = Cylinder({0, 0, 0}, 8, 40);
    const TopoDS_Shape ball = ToNormalForm(BRepPrimAPI_MakeSphere(middle, 4).Solid()).shape;
    const double ofRod = MeasureVolume(rod).amount, ofBall = MeasureVolume(ball).amount;
    const KernelResult dent = Boolean(BooleanKind::Difference, rod, ball);
    EXPECT_NEAR(MeasureVolume(dent.shape).amount, ofRod - shared, 1e-3) << angle;
    // The shared part is contained in both bodies, so the union has to be their sum without it.
    // All four operations are checked against the same number.
    EXPECT_NEAR(MeasureVolume(Boolean(BooleanKind::Union, rod, ball).shape).amount, ofRod + ofBall - shared, 1e-3)
        << angle;
    EXPECT_NEAR(MeasureVolume(Boolean(BooleanKind::Intersection, rod, ball).shape).amount, shared, 1e-3) << angle;
    EXPECT_NEAR(MeasureVolume(GeneralFuse({rod, ball}).shape).amount, ofRod + ofBall - shared, 1e-3) << angle;
    // The ball's faces live on as the walls of the dent. Each successor that the history names
    // must be a face of the result, since callers look them up there.
    const std::vector<TopoDS_Shape> skin = ImagesOf(CellsOf(ball, TopAbs_FACE), *dent.history);
    ASSERT_FALSE(skin.empty()) << angle;
    for (const TopoDS_Shape& face : skin) EXPECT_TRUE(FaceGraph(dent.shape).FindFace(face) >= 0) << angle;
  }
}

TEST(Combine, GivesFacesInTheSameOrderEveryTime) {
  std::vector<TopoDS_Shape> kept;  // so that each lies elsewhere in memory
  const auto places = [&] {
    // The shapes stay alive in the list, so the next round cannot get the same addresses again. An
    // order that depended on pointers would show in the comparison.
    kept.push_back(Block(100, 60, 40));
    for (const double x : {10, 40, 70}) {
      const TopoDS_Shape boss = BRepPrimAPI_MakeBox(gp_Pnt(x, 20, 40), gp_Pnt(x + 10, 30, 50)).Solid();
      kept.push_back(Boolean(BooleanKind::Union, kept.back(), boss).shape);
    }
    std::vector<double> found;
    for (const TopoDS_Shape& face : CellsOf(kept.back(), TopAbs_FACE)) {
      const gp_Pnt at = PointAt(TopoDS::Face(face), InnerParameter(TopoDS::Face(face)));
      // A face is told by a point inside it, packed into one number and rounded to hide the last
      // digits. Six faces and five more for each of the three bosses give 21.
      found.push_back(std::round(at.X() + 100 * at.Y() + 10000 * at.Z()));
    }
    return found;
  };
  const std::vector<double> first = places();
  EXPECT_EQ(first.size(), 21u);
  for (int i = 0; i < 20; i++) EXPECT_EQ(places(), first);
}

// The kernel takes such cones for free forms, and followed their crossing for minutes.
TEST(Combine, EndsSoonWhereNearlyFlatConesTouchAlongALine) {
  const auto turned = [](const gp_Pnt& axis, double from, const std::array<gp_Pnt2d, 3>& corners, double angle) {
    BRepBuilderAPI_MakePolygon profile;
    for (const gp_Pnt2d& at : corners)
      profile.Add({axis.X() + at.X() * std::cos(from), axis.Y() + at.X() * std::sin(from), at.Y()});
    profile.Close();
    return BRepPrimAPI_MakeRevol(BRepBuilderAPI_MakeFace(profile.Wire()).Face(), gp_Ax1(axis, gp::DZ()), angle).Shape();
  };
  // At the height `high` the radii 1.425 and 1.975 add up to 3.4, the distance between the axes.
  // Both profiles have a slope of about 0.00702, so the cones touch along the whole line between
  // the axes and not just at one point.
  const double high = 0.014990663761156, low = 0.0011234270212, along = std::atan2(3.375551954866022, 0.407);
  const TopoDS_Shape one = turned({7, 18, 0}, M_PI / 6, {{{1.4250093362388458, high}, {3.56, 0}, {3.56, high}}},
                                  along - M_PI / 6),
                     other = turned({7.407, 21.375552054866022, 0}, along + M_PI,
                                    {{{1.9749906637611252, high}, {0, low}, {0, high}}}, 1.06);
  // The clock measures processor time, so waiting for other programs does not count. The refusal
  // has to come within 5 seconds.
  const std::clock_t start = std::clock();
  EXPECT_THROW(Join({one, other}, 1e-5), KernelFailure);
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}
