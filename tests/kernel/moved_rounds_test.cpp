// What rounds and bevels do beside moved faces.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepAlgoAPI_Fuse.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepOffsetAPI_DraftAngle.hxx>
#include <BRepOffsetAPI_MakeThickSolid.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeWedge.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <gp_Pln.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "KernelSolids.h"
#include "MovedSolids.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "UntangleKernel.h"

using namespace kernel_test;

namespace {

// A corner of a plate whose edge is round all over, with a parting line. The rounds still fill its thickness.
TEST(MoveFaces, APlateWithARoundEdgeGetsThicker) {
  const auto make = [](double height) {
    const double radius = height / 2, over = radius * std::sqrt(0.5);
    BRepBuilderAPI_MakePolygon flat;
    for (const auto& [x, z] : {std::pair(10., height), {0., height}, {0., 0.}, {10., 0.}}) flat.Add(gp_Pnt(x, 0, z));
    BRepBuilderAPI_MakeWire section(flat.Wire());
    const gp_Pnt foot(10, 0, 0), parting(10 + radius, 0, radius), top(10, 0, height);
    section.Add(
        BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(foot, gp_Pnt(10 + over, 0, radius - over), parting).Value()));
    section.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(parting, gp_Pnt(10 + over, 0, radius + over), top).Value()));
    const TopoDS_Face end = BRepBuilderAPI_MakeFace(section.Wire());
    gp_Trsf turn;
    turn.SetRotation(gp::OZ(), std::numbers::pi / 2);
    const TopoDS_Shape corner = BRepPrimAPI_MakeRevol(end, gp::OZ(), std::numbers::pi / 2);
    const TopoDS_Shape sides[] = {BRepPrimAPI_MakePrism(end, gp_Vec(0, -20, 0)),
                                  BRepPrimAPI_MakePrism(end.Moved(turn), gp_Vec(-20, 0, 0))};
    return ToSolid(Join({corner, sides[0], sides[1], Block(20, 20, height).Moved(Shift(-20, -20, 0))}).shape).shape;
  };
  const TopoDS_Shape plate = make(4);
  for (const double way : {0.2, -0.2}) {
    const TopoDS_Shape moved = MoveFaces(plate, {FaceAt(plate, -5, -5, 4)}, Shift(0, 0, way), true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(make(4 + way)), FaceCount(plate), 1e-4)) << way;
  }
}

// A bevel gets wider as it sinks into its tooth, and could reach the next one.
TEST(MoveFaces, ASinkingBevelStaysWithinItsTooth) {
  TopoDS_Shape teeth = Block(34, 18, 10);  // on a ridge, from 0 to 10 and from 14 to 24
  for (const double gap : {10., 24.})
    teeth =
        BRepAlgoAPI_Cut(teeth, BRepPrimAPI_MakeBox(gp_Pnt(gap, 10, -1), gp_Pnt(gap == 10 ? 14 : 35, 19, 11)).Solid());
  const TopoDS_Shape solid = Chamfer(teeth, {{{EdgeAt(teeth, 24, 14, 10)}, 2}}).shape;
  const TopoDS_Face bevel = FaceAt(solid, 23, 14, 9);
  for (const auto& [way, left] : {std::pair{7., 8.}, {10., 0.}}) {  // of a section of 98
    const TopoDS_Shape sunk = MoveFaces(solid, {bevel}, Shift(-way, 0, -way)).shape;
    EXPECT_TRUE(IsValid(sunk)) << way;
    EXPECT_NEAR(Volume(sunk), Volume(solid) - (98 - left) * 8, 1e-5) << way;
  }
}

// The straight side of a plate runs into a round corner at an angle of 1.4 degrees. Outwards it would leave that
// behind.
TEST(MoveFaces, AnAlmostSmoothNeighbourFollows) {
  const double angle = 1.4 * std::numbers::pi / 180;
  const gp_Pnt centre(30 - 3 * std::sin(angle), 3 * std::cos(angle), 0), end = centre.Translated({3, 0, 0});
  const gp_Pnt over = centre.Translated(gp_Vec(1, -1, 0).Normalized() * 3);
  BRepBuilderAPI_MakeWire outline;
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(30, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(gp_Pnt(30, 0, 0), over, end).Value()));
  outline.Add(BRepBuilderAPI_MakeEdge(end, gp_Pnt(end.X(), 20, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(end.X(), 20, 0), gp_Pnt(0, 20, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 20, 0), gp_Pnt(0, 0, 0)));
  const TopoDS_Shape plate =
      ToSolid(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 2)).Shape()).shape;
  for (const double by : {0.02, 0.1}) {
    const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 15, 0, 1)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result) - Volume(plate), 2 * by * end.X(), 1e-4);
  }
}

// A free-form wall leads from one side of a plate to another and bends by 0.8 degrees where it meets them.
TEST(MoveFaces, AnAlmostSmoothTransitionIsShapedAnew) {
  TColgp_Array1OfPnt poles(1, 4);
  const double rise = 10 * std::tan(0.8 * std::numbers::pi / 180);
  poles(1) = {30, 0, 0}, poles(2) = {40, rise, 0}, poles(3) = {50, 6 - rise, 0}, poles(4) = {60, 6, 0};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(30, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  const gp_Pnt corners[] = {{60, 6, 0}, {90, 6, 0}, {90, 20, 0}, {0, 20, 0}, {0, 0, 0}};
  for (int i = 0; i < 4; i++) outline.Add(BRepBuilderAPI_MakeEdge(corners[i], corners[i + 1]));
  const TopoDS_Shape bar = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
  const TopoDS_Shape plate = ToSolid(BRepBuilderAPI_NurbsConvert(bar).Shape()).shape;
  for (const double by : {0.5, -0.5}) {
    const TopoDS_Shape result = MoveFaces(plate, {FaceAt(plate, 15, 0, 5)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsSolid(result, Volume(plate) + 10 * by * (30 + 15), 8, 30));
  }
}

// Corners and edges that lie as near to each other become one, as in files of other systems.
static TopoDS_Shape JoinedRoughly(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double ROUGH = 1e-4;
  BRepAlgoAPI_Fuse join;
  TopTools_ListOfShape first, second;
  first.Append(one), second.Append(other);
  join.SetArguments(first), join.SetTools(second);
  join.SetFuzzyValue(ROUGH);
  join.Build();
  return CellsOf(join.Shape(), TopAbs_SOLID).front();
}

// The moulded body of a chip leans above its parting line only: there, its corners end in crescents narrower than the
// way. The side takes these along.
TEST(MoveFaces, RoundCornersPassEachOtherAtAPartingLine) {
  constexpr double LEAN = 0.2, RADIUS = 0.2;
  const auto rounded = [](const TopoDS_Shape& body, double depth) {
    std::vector<TopoDS_Edge> edges;
    for (const double x : {0., 8.})
      for (const double z : {0., depth}) edges.push_back(EdgeAt(body, x, 0, z));
    return Fillet(body, {{edges, RADIUS}}).shape;
  };
  const auto upper = [&](double depth) {
    const TopoDS_Shape wedge =
        BRepPrimAPI_MakeWedge(8 + 2 * LEAN, 2, depth + 2 * LEAN, 2 * LEAN, 2 * LEAN, 8, depth).Solid();
    return rounded(wedge.Moved(Shift(-LEAN, -1, -LEAN)), depth);
  };
  const TopoDS_Shape lower = rounded(Block(8, 2, 4).Moved(Shift(0, -1, 0)), 4);
  const TopoDS_Shape below = Block(10, 2, 6).Moved(Shift(-1, -2, -1));
  const TopoDS_Shape body = JoinedRoughly(Boolean(BooleanKind::Difference, upper(4), below).shape,
                                          Boolean(BooleanKind::Intersection, lower, below).shape);
  for (const double way : {0.01, -0.01}) {
    const TopoDS_Shape expected = Boolean(BooleanKind::Intersection, upper(4 + way), lower).shape;
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 4, 0.5, 3.9)}, Shift(0, 0, way), true).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_NEAR(Volume(result), Volume(expected), 2e-4) << way;
  }
}

TEST(MoveFaces, ARoundBelowABoreGetsIntoItAndOut) {
  const auto withFloorAt = [](double z) {
    const TopoDS_Shape block = Block(30, 20, 20 - z).Moved(Shift(0, 0, z));
    const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 15, 0, z)}, 3}}).shape;
    return Boolean(BooleanKind::Difference, rounded, Cylinder({14, -1, 6}, 2.9, 22, gp::DY())).shape;
  };
  for (const auto& [from, to] : {std::pair{0., 0.3}, {0.3, 0.}}) {
    const TopoDS_Shape body = withFloorAt(from), expected = withFloorAt(to);
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 15, 15, from)}, Shift(0, 0, to - from), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(expected), FaceCount(expected)));
    EXPECT_EQ(CellsOf(result, TopAbs_EDGE).size(), CellsOf(expected, TopAbs_EDGE).size());
  }
}

// The skirt runs on smoothly from the middle of a block's side only, and ends there: its upper border goes along, the
// lower one stays.
TEST(MoveFaces, ASkirtThatTouchesInTheMiddleIsStretched) {
  BRepOffsetAPI_ThruSections skirt(true, true);
  for (const double depth : {0., 3.}) {
    const gp_Pnt corners[] = {{20, 0, -4 * depth}, {20, 16, -4 * depth}, {0, 16, -4 * depth}, {0, 0, -4 * depth}};
    TColgp_Array1OfPnt poles(1, 3);
    poles(1) = corners[3].Translated({0, depth, 0}), poles(2) = {10, -depth, -4 * depth};
    poles(3) = corners[0].Translated({0, depth, 0});
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
    outline.Add(BRepBuilderAPI_MakeEdge(poles(3), corners[1]));
    outline.Add(BRepBuilderAPI_MakeEdge(corners[1], corners[2]));
    outline.Add(BRepBuilderAPI_MakeEdge(corners[2], poles(1)));
    skirt.AddWire(outline.Wire());
  }
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(20, 16, 10), ToSolid(skirt.Shape()).shape).shape;
  for (const double by : {0.1, -0.1}) {
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 10, 0, 5)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsSolid(result, Volume(body) + (20 * 10 + 20 * 12 / 2) * by, FaceCount(body)));
  }
}

// A block with one wall bent around a far axis; the edge where this meets the flat end is rounded.
TopoDS_Shape BentWall(double length) {
  const TopoDS_Shape round = Cylinder({50, -50, -10}, 100, 60);
  const TopoDS_Shape body = Boolean(BooleanKind::Intersection, Block(length, 60, 40), round).shape;
  return Fillet(body, {{{EdgeAt(body, length, -50 + std::sqrt(10000 - (length - 50) * (length - 50)), 20)}, 5}}).shape;
}

TopoDS_Shape RoundedHole(double x) {
  const TopoDS_Shape plate = Drilled(Block(100, 60, 20), {{x, 30, 0}}, 6);
  return Fillet(plate, {{{EdgeAt(plate, x, 36, 20), EdgeAt(plate, x, 24, 20)}, 2}}).shape;
}

TopoDS_Shape SmallCorner(double height) {
  const TopoDS_Shape block = Block(4, 2, height);
  return Fillet(block, {{{EdgeAt(block, 2, 0, height)}, 0.1},
                        {{EdgeAt(block, 4, 1, height)}, 0.1},
                        {{EdgeAt(block, 4, 0, height / 2)}, 0.1}})
      .shape;
}

// The fillets meet in a free-form patch.
TopoDS_Shape UnequalCorner(double height) {
  const TopoDS_Shape block = Block(40, 30, height);
  return Fillet(block, {{{EdgeAt(block, 20, 0, height)}, 2},
                        {{EdgeAt(block, 40, 15, height)}, 3},
                        {{EdgeAt(block, 40, 0, height / 2)}, 4}})
      .shape;
}

// The fillet between a flat end and a cone that stands askew on it is free-form all along.
TopoDS_Shape AskewCone(double height) {
  const TopoDS_Shape cone = BRepPrimAPI_MakeCone(gp_Ax2({0, 0, -40}, gp_Dir(0.1, 0, 1)), 30, 20, 100).Shape();
  const TopoDS_Shape body =
      Boolean(BooleanKind::Intersection, ToNormalForm(cone).shape,
              ToNormalForm(BRepPrimAPI_MakeBox(gp_Pnt(-60, -60, 0), gp_Pnt(60, 60, height)).Shape()).shape)
          .shape;
  std::vector<TopoDS_Edge> rim;
  for (const TopoDS_Shape& edge : CellsOf(FaceAt(body, 3, 0, height), TopAbs_EDGE)) rim.push_back(TopoDS::Edge(edge));
  return Fillet(body, {{rim, 3}}).shape;
}

// A slanted cut goes through the fillet, too.
TopoDS_Shape SlicedCone(double height) {
  const TopoDS_Shape away = BRepPrimAPI_MakeBox(gp_Ax2({12, -60, -20}, gp_Dir(-0.2, 0.3, 1)), 60, 160, 100).Shape();
  return Boolean(BooleanKind::Difference, AskewCone(height), ToNormalForm(away).shape).shape;
}

// The round at its foot is wider than those of its upright edges.
TopoDS_Shape PostOn(double floor) {
  const TopoDS_Shape post = Block(20, 20, 20).Moved(Shift(20, 20, 0));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, Block(60, 60, floor), post).shape;
  std::vector<TopoDS_Edge> upright;
  for (const double x : {20, 40})
    for (const double y : {20, 40}) upright.push_back(EdgeAt(body, x, y, 15));
  const TopoDS_Shape rounded = Fillet(body, {{upright, 1}}).shape;
  return Fillet(rounded, {{SmoothChain(FaceGraph(rounded), EdgeAt(rounded, 30, 20, floor)), 1.5}}).shape;
}

TEST(MoveFaces, FilletsFollowAndKeepTheirRadius) {
  const TopoDS_Shape block = Block(100, 60, 40);
  const TopoDS_Shape oneEdge = Fillet(block, {{{EdgeAt(block, 100, 0, 20)}, 5}}).shape;
  const TopoDS_Shape corner =
      Fillet(block,
             {{{EdgeAt(block, 50, 0, 40)}, 5}, {{EdgeAt(block, 100, 30, 40)}, 5}, {{EdgeAt(block, 100, 0, 20)}, 5}})
          .shape;
  const struct {
    const char* name;
    TopoDS_Shape body;
    gp_Pnt face;
    gp_Vec by;
    double volume, within = 0.01;
  } cases[] = {
      {"one edge", oneEdge, {100, 30, 20}, {10, 0, 0}, 264000 - 214.6018},
      {"three edges and the corner between them", corner, {50, 30, 40}, {0, 0, 10}, 300000 - 1052.084 - 53.650},
      {"a step of a hundredth", SmallCorner(1), {2, 1, 1}, {0, 0, 0.01}, Volume(SmallCorner(1.01))},
      {"one support is round", BentWall(100), {100, 10, 20}, {5, 0, 0}, Volume(BentWall(105))},
      {"unequal fillets meet", UnequalCorner(20), {20, 15, 20}, {0, 0, 0.5}, Volume(UnequalCorner(20.5))},
      {"a free-form fillet", AskewCone(20), {3, 0, 20}, {0, 0, 0.3}, Volume(AskewCone(20.3)), 0.5},
      {"one that is cut off", SlicedCone(20), {3, 0, 20}, {0, 0, 0.3}, Volume(SlicedCone(20.3)), 0.05},
      {"a floor around a post", PostOn(10), {5, 5, 10}, {0, 0, -0.5}, Volume(PostOn(9.5))},
      {"a rounded hole moves far", RoundedHole(30), {30, 36, 10}, {40, 0, 0}, Volume(RoundedHole(30))},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TopoDS_Shape result =
        MoveFaces(c.body, ContinuedFace(FaceGraph(c.body), FaceAt(c.body, c.face)), Shift(c.by.X(), c.by.Y(), c.by.Z()))
            .shape;
    EXPECT_TRUE(IsSolid(result, c.volume, FaceCount(c.body), c.within));
  }
}

// A block whose sides lean inwards as far as its upright corners get sharper on their way up.
TopoDS_Shape LeaningBlock(double x, double y, double height, double radius, double in) {
  BRepOffsetAPI_ThruSections sides(true, true);
  for (const double z : {0., height}) {
    const double r = z ? radius - in : radius;
    const gp_Pnt centres[] = {
        {radius, radius, z}, {x - radius, radius, z}, {x - radius, y - radius, z}, {radius, y - radius, z}};
    BRepBuilderAPI_MakeWire outline;
    for (int i = 0; i < 4; i++) {
      const gp_Dir out(i == 1 || i == 2 ? 1 : -1, i < 2 ? -1 : 1, 0);
      const gp_Vec before(i % 2 ? 0 : out.X(), i % 2 ? out.Y() : 0, 0),
          after(i % 2 ? out.X() : 0, i % 2 ? 0 : out.Y(), 0);
      const gp_Pnt start = centres[i].Translated(before.Normalized() * r),
                   end = centres[i].Translated(after.Normalized() * r);
      const gp_Pnt& next = centres[(i + 1) % 4];
      outline.Add(
          BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(start, centres[i].Translated(gp_Vec(out) * r), end).Value()));
      outline.Add(BRepBuilderAPI_MakeEdge(end, next.Translated(after.Normalized() * r)));
    }
    sides.AddWire(outline);
  }
  return ToNormalForm(sides.Shape()).shape;
}

// Its sides lean by 2 degrees; one corner goes on as a post.
TopoDS_Shape WithCornerPost(double x, double y) {
  const double slope = std::tan(2 * std::numbers::pi / 180);
  const TopoDS_Shape post = BRepPrimAPI_MakeCone(gp_Ax2({3, 3, 0}, gp::DZ()), 3, 3 - 20 * slope, 20);
  return Boolean(BooleanKind::Union, LeaningBlock(x, y, 10, 3, 10 * slope), ToNormalForm(post).shape).shape;
}

// The kernel makes the rounds in the corners of a hollowed block as parallels to those outside, wider than their way.
// Some systems store all faces as splines, the flat ones included.
TEST(MoveFaces, AWallOfAHousingMovesWithItsRounds) {
  constexpr double Wall = 1.5, Inside = 2.7 - Wall;
  const TopoDS_Shape block = Block(50, 40, 20);
  BRepFilletAPI_MakeFillet upright(block);
  for (const double x : {0, 50})
    for (const double y : {0, 40}) upright.Add(3, EdgeAt(block, x, y, 9));
  BRepFilletAPI_MakeFillet below(upright.Shape());
  below.Add(2.7, EdgeAt(upright.Shape(), 25, 0, 0));
  TopTools_ListOfShape open;
  open.Append(FaceAt(below.Shape(), 25, 20, 20));
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(below.Shape(), open, -Wall, 1e-4, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  const TopoDS_Shape housing = ToSolid(hollow.Shape()).shape,
                     splines = ToSolid(BRepBuilderAPI_NurbsConvert(hollow.Shape()).Shape()).shape;

  const double section = (50 - 2 * Wall) * (20 - Wall) - 2 * (1 - std::numbers::pi / 4) * Inside * Inside;
  for (const TopoDS_Shape& solid : {housing, splines})
    for (double way : {0.5, -0.5}) {
      const TopoDS_Shape result = MoveFaces(solid, {FaceAt(solid, 25, Wall, 10)}, Shift(0, way, 0), true).shape;
      EXPECT_TRUE(IsSolid(result, Volume(housing) + way * section, FaceCount(housing)));
    }
}

// Some files store the corners of a housing as turned arcs.
TEST(MoveFaces, AWallMovesBesideTurnedCorners) {
  TopoDS_Shape block = Block(50, 40, 20);
  block = Fillet(block, {{{EdgeAt(block, 0, 0, 10), EdgeAt(block, 0, 40, 10)}, 6}}).shape;
  block = Fillet(block, {{{EdgeAt(block, 0, 20, 0)}, 3}}).shape;
  TopTools_ListOfShape open;
  open.Append(FaceAt(block, 25, 20, 20));
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(block, open, -1.5, 1e-4, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  const TopoDS_Shape housing = ToSolid(hollow.Shape()).shape;
  std::vector<SurfaceChange> turned;
  for (const TopoDS_Shape& face : CellsOf(housing, TopAbs_FACE))
    if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(BRep_Tool::Surface(TopoDS::Face(face))))
      turned.push_back({TopoDS::Face(face), new Geom_SurfaceOfRevolution(torus->UIso(0), torus->Axis())});
  const TopoDS_Shape stored = ReplaceSurfaces(housing, turned).shape;
  for (const double way : {0.2, -0.2}) {
    const auto moved = [&](const TopoDS_Shape& solid) {
      return MoveFaces(solid, {FaceAt(solid, 1.5, 20, 10)}, Shift(way, 0, 0), true).shape;
    };
    EXPECT_TRUE(IsSolid(moved(stored), Volume(moved(housing)), FaceCount(housing)));
  }
}

// Its round side touches the wall along a line above it.
TEST(MoveFaces, AHingeGetsAFootWhereItsWallMovesBack) {
  const TopoDS_Shape block = Block(10, 40, 20), wall = Fillet(block, {{{EdgeAt(block, 0, 0, 10)}, 3}}).shape;
  const TopoDS_Shape arm = BRepPrimAPI_MakeBox(gp_Pnt(-2.5, 10, 8), gp_Pnt(1, 20, 13)).Solid();
  const TopoDS_Shape hinge = BRepAlgoAPI_Fuse(arm, Cylinder({-2.5, 10, 13}, 2.5, 10, gp::DY()));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, wall, hinge).shape;
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 0, 30, 10)}, Shift(0.2, 0, 0)).shape;
  const double gain = -0.2 * 40 * 20 + 0.2 * 10 * 5;
  EXPECT_TRUE(IsSolid(result, Volume(body) + gain, FaceCount(body) + 1));
}

// An oval case with round edges, which came in two halves, and a pin that stands on the border between these.
TEST(MoveFaces, RoundsInPiecesFollowBesideAPin) {
  const auto box = [](const gp_Pnt& from, const gp_Pnt& to) { return BRepPrimAPI_MakeBox(from, to).Solid(); };
  const TopoDS_Shape oval =
      Join({box({0, -1.5, 0}, {5, 1.5, 5.5}), Cylinder({0, 0, 0}, 1.5, 5.5), Cylinder({5, 0, 0}, 1.5, 5.5)}).shape;
  BRepFilletAPI_MakeFillet rounds(oval);
  for (const double z : {0., 5.5}) rounds.Add(1.2, EdgeAt(oval, 2.5, 1.5, z));
  const TopoDS_Shape whole = Join({rounds.Shape(), Cylinder({0, 0, -4}, 0.35, 5)}).shape;
  const TopoDS_Shape back = BRepAlgoAPI_Cut(whole, box({-9, -9, -9}, {9, 0, 9})),
                     front = BRepAlgoAPI_Cut(whole, box({-9, 0, -9}, {9, 9, 9}));
  const TopoDS_Shape halves = TopExp_Explorer(BRepAlgoAPI_Fuse(back, front), TopAbs_SOLID).Current();
  ASSERT_GT(FaceCount(halves), FaceCount(whole));
  const auto moved = [](const TopoDS_Shape& solid, double way) {
    return MoveFaces(solid, {FaceAt(solid, 2.5, 1.5, 2.5)}, Shift(0, way, 0), true).shape;
  };
  for (const double way : {0.03, -0.03})
    EXPECT_NEAR(Volume(moved(halves, way)), Volume(moved(whole, way)), 1e-4) << way;
}

// Its bottom round touches the plate all around.
TEST(MoveFaces, APlateRisesAroundACanThatStandsOnIt) {
  const TopoDS_Shape can = Cylinder({20, 20, 10}, 8, 20);
  const std::vector<FilletRibbon> round{{{EdgeAt(can, 20, 28, 10), EdgeAt(can, 20, 12, 10)}, 2}};
  const auto on = [&](double height) {
    return Boolean(BooleanKind::Union, Fillet(can, round).shape, Block(40, 40, height)).shape;
  };
  const TopoDS_Shape body = on(10), wanted = on(10.05);
  const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 2, 2, 10)}, Shift(0, 0, 0.05)).shape;
  EXPECT_TRUE(IsSolid(result, Volume(wanted), FaceCount(wanted), 1e-4));
}

// The flat of a shaft just touches its bore: each half of it goes its way.
TEST(MoveFaces, AFlatThatTouchesABoreGoesAlone) {
  const double end = std::sqrt(11);
  const auto at = [](double x, double y) { return BRepBuilderAPI_MakeVertex({x, y, 0}).Vertex(); };
  const TopoDS_Vertex right = at(end, -5), touching = at(0, -5), there = at(0, -5), left = at(-end, -5), top = at(0, 5);
  const gp_Circ shaft(gp::XOY(), 6), bore(gp_Ax2(gp::Origin(), -gp::DZ()), 5);
  TopoDS_Wire outline;
  const BRep_Builder builder;
  builder.MakeWire(outline);
  for (const TopoDS_Edge& edge :
       {BRepBuilderAPI_MakeEdge(shaft, right, left).Edge(), BRepBuilderAPI_MakeEdge(left, touching).Edge(),
        BRepBuilderAPI_MakeEdge(bore, touching, top).Edge(), BRepBuilderAPI_MakeEdge(bore, top, there).Edge(),
        BRepBuilderAPI_MakeEdge(there, right).Edge()})
    builder.Add(outline, edge);
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(gp_Pln(), outline);
  BRepPrimAPI_MakePrism prism(section, gp_Vec(0, 0, 20));
  BRepTools_ReShape joined;  // both corners are one
  joined.Replace(prism.FirstShape(there), prism.FirstShape(touching));
  joined.Replace(prism.LastShape(there), prism.LastShape(touching));
  const TopoDS_Shape body = ToNormalForm(joined.Apply(prism.Shape())).shape;
  const auto under = [](double radius, double height) {  // the integral of half a disc's width
    return (height * std::sqrt(radius * radius - height * height) + radius * radius * std::asin(height / radius)) / 2;
  };
  const auto moved = [&](double way) { return MoveFaces(body, {FaceAt(body, 2, -5, 10)}, Shift(0, way, 0)).shape; };
  const double lost = under(6, 5) - under(6, 4.8) - under(5, 5) + under(5, 4.8), gained = under(6, 5.2) - under(6, 5);
  EXPECT_TRUE(IsSolid(moved(0.2), Volume(body) - lost * 20, FaceCount(body), 1e-3));
  EXPECT_TRUE(IsSolid(moved(-0.2), Volume(body) + gained * 20, FaceCount(body) + 1, 1e-3));  // with a step
}

// A side that nearly runs on into a round end gets farther than that reaches: it ends with a step where that is widest.
TEST(MoveFaces, ASideLeavesARoundEnd) {
  const double width = 15.96, past = std::sqrt(64 - width * width / 4);
  const TopoDS_Shape end = Cylinder({60 + past, width / 2, 0}, 8, 6);
  const TopoDS_Shape bar = Boolean(BooleanKind::Union, Block(60, width, 6), end).shape;
  const TopoDS_Shape result = MoveFaces(bar, {FaceAt(bar, 30, 0, 3)}, Shift(0, -0.2, 0)).shape;
  const double bulge = 64 * std::asin(past / 8) - past * width / 2;  // of the end, beyond the side
  EXPECT_TRUE(IsSolid(result, Volume(bar) + ((60 + past) * 0.2 - bulge / 2) * 6, FaceCount(bar) + 1, 1e-4));
}

// A fin of a heat sink, whose sides lean by 2 degrees: its round end just misses them. It gets as much wider as the
// fin.
TEST(MoveFaces, ARoundEndGrowsThoughItOnlyNearlyTouchesTheSides) {
  const double lean = std::tan(2 * std::numbers::pi / 180);
  const auto fin = Leaning({{-1, 30, 0}, {-1 - 30 * lean, 0, 0}, {1 + 30 * lean, 0, 0}, {1, 30, 0}}, gp_Vec(0, 0, 20));
  const TopoDS_Shape body = Boolean(BooleanKind::Union, fin, Cylinder({0, 30, 0}, 1, 20)).shape;
  const gp_Vec out = gp_Vec(1, lean, 0).Normalized();
  for (const double way : {0.1, -0.1}) {
    const TopoDS_Shape result =
        MoveFaces(body, {FaceAt(body, 1 + 15 * lean, 15, 10)}, Shift(out.X() * way, out.Y() * way, 0)).shape;
    EXPECT_TRUE(
        IsSolid(result, Volume(body) + way * 20 * (30 + std::numbers::pi * (1 + way / 4) / 2), FaceCount(body), 0.2))
        << way;
  }
  gp_Trsf turn;  // about its middle: as much thicker at one end as thinner at the other
  turn.SetRotation(gp_Ax1(gp_Pnt(1 + 15 * lean, 15, 10), gp_Vec(-lean, 1, 0)), std::numbers::pi / 90);
  const TopoDS_Shape turned = MoveFaces(body, {FaceAt(body, 1 + 15 * lean, 15, 10)}, turn).shape;
  EXPECT_TRUE(IsSolid(turned, Volume(body), FaceCount(body), 0.5));
}

// The round ends of the slot become cones between the side that turns and the upright one. Level sections
// through these are ellipses, and as wide as the slot.
TEST(MoveFaces, TheSideOfASlotLeansWithItsRoundEnds) {
  const double angle = 3 * std::numbers::pi / 180, wider = std::tan(angle) / 2, flatter = std::tan(angle / 2);
  const double ends = std::numbers::pi * std::sqrt(1 - flatter * flatter) * (250 + wider * wider * 1000 / 12);
  TopoDS_Shape slot = BRepPrimAPI_MakeBox(gp_Pnt(20, 10, 0), gp_Pnt(40, 20, 10)).Solid();
  for (const double x : {20., 40.}) slot = Boolean(BooleanKind::Union, slot, Cylinder({x, 15, 0}, 5, 10)).shape;
  const TopoDS_Shape plate = Boolean(BooleanKind::Difference, Block(60, 30, 10), slot).shape;
  for (const double side : {10., 20.}) {
    gp_Trsf lean;
    lean.SetRotation(gp_Ax1(gp_Pnt(30, side, 5), gp::DX()), angle);
    const KernelResult result = MoveFaces(plate, {FaceAt(plate, 30, side, 5)}, lean);
    EXPECT_TRUE(IsSolid(result.shape, 18000 - 2000 - ends, FaceCount(plate))) << side;
    const TopoDS_Shape back = MoveFaces(result.shape, {FaceAt(result.shape, 30, side, 5)}, lean.Inverted()).shape;
    EXPECT_TRUE(IsSolid(back, Volume(plate), FaceCount(plate))) << side;
  }
}

// A head with rounded edges below stands on a shaft that reaches out under them. The bits of the shaft that can be seen
// from above end where the rounds touch them: nothing bounds their way down.
TEST(MoveFaces, ABitOfAShaftDoesNotTakeOthersAlong) {
  const TopoDS_Shape block = Block(20, 20, 10);
  std::vector<FilletRibbon> rounds(1);
  rounds[0].radius = 1;
  for (const gp_Pnt& at : {gp_Pnt(10, 0, 0), gp_Pnt(20, 10, 0), gp_Pnt(10, 20, 0), gp_Pnt(0, 10, 0)})
    rounds[0].edges.push_back(EdgeAt(block, at.X(), at.Y(), at.Z()));
  const TopoDS_Shape head = Fillet(block, rounds).shape;
  const auto on = [&](double radius) {
    return Boolean(BooleanKind::Union, head, Cylinder({radius, 10, -20}, radius, 20, gp::DZ())).shape;
  };
  const TopoDS_Shape one = on(8), four = on(10);
  const TopoDS_Face bit = FaceAt(one, 0.5, 10, 0);
  const TopoDS_Shape sunk = MoveFaces(one, {bit}, Shift(0, 0, -4)).shape;
  EXPECT_TRUE(IsSolid(sunk, Volume(one) - 4 * MeasureArea(bit).amount, FaceCount(one) + 1));
  EXPECT_THROW(MoveFaces(four, {FaceAt(four, 0.5, 10, 0)}, Shift(0, 0, -4)), KernelFailure);
}

// With leaning walls, these corners are parallels to free forms.
TEST(MoveFaces, TheFloorOfAMouldedHousingMovesWithItsRounds) {
  const TopoDS_Shape block = BRepPrimAPI_MakeWedge(50, 20, 40, 1, 1, 49, 39).Solid();  // open at y = 0
  BRepFilletAPI_MakeFillet upright(block);
  for (const double x : {0.5, 49.5})
    for (const double z : {0.5, 39.5}) upright.Add(4, EdgeAt(block, x, 10, z));
  BRepFilletAPI_MakeFillet below(upright.Shape());
  below.Add(2.7, EdgeAt(upright.Shape(), 25, 20, 1));
  TopTools_ListOfShape open;
  open.Append(FaceAt(below.Shape(), 25, 0, 20));
  BRepOffsetAPI_MakeThickSolid hollow;
  hollow.MakeThickSolidByJoin(below.Shape(), open, -2, 1e-4, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  const TopoDS_Shape housing = ToSolid(hollow.Shape()).shape;
  const TopoDS_Face floor = FaceAt(housing, 25, 18, 20);

  const TopoDS_Shape result = MoveFaces(housing, {floor}, Shift(0, -0.5, 0), true).shape;
  EXPECT_TRUE(IsValid(result));
  EXPECT_EQ(FaceCount(result), FaceCount(housing));
  const double gain = Volume(result) - Volume(housing);
  EXPECT_GT(gain, 0.5 * MeasureArea(floor).amount);
  EXPECT_LT(gain, 0.5 * 46 * 36);  // the opening
}

// The rounds run on below a shallow groove in the top: they are parted where its wall stands.
TEST(MoveFaces, AGroovedTopMovesInPieces) {
  const TopoDS_Shape block = Block(60, 20, 10);
  const TopoDS_Shape rounded = Fillet(block, {{{EdgeAt(block, 30, 0, 10), EdgeAt(block, 30, 20, 10)}, 2}}).shape;
  const TopoDS_Shape body = Boolean(BooleanKind::Difference, rounded, Block(6, 22, 2).Moved(Shift(27, -1, 9.5))).shape;
  for (const auto& [by, faces] : {std::pair{0.1, 14}, {-0.1, 16}}) {  // a step down has walls of its own
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 10, 10, 10)}, Shift(0, 0, by), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(body) + 27 * 20 * by, faces));
  }
}

// The kernel stores the round between a flat side and a bent one as a free form.
// The top between the tabs passed for a round beside theirs: part of it went along with both.
TEST(MoveFaces, ATopStoredAsAFreeFormIsNoRoundBesideItsTabs) {
  TopoDS_Shape solid = BRepBuilderAPI_NurbsConvert(Block(10, 30, 10)).Shape();
  for (const double y : {5., 20.})
    solid = BRepAlgoAPI_Fuse(solid, BRepPrimAPI_MakeBox({10, y, 5}, {15, y + 5, 10}).Solid());
  solid = ToSolid(solid).shape;
  const KernelResult risen = MoveFaces(solid, {FaceAt(solid, 13, 7, 10)}, Shift(0, 0, 3));
  EXPECT_TRUE(IsSolid(risen.shape, 3250 + 350 * 3, FaceCount(solid)));
}

TEST(MoveFaces, RoundsStoredAsFreeFormsKeepTheirRadius) {
  constexpr double Radius = 3;
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = {40, 20, 0}, poles(2) = {20, 30, 0}, poles(3) = {0, 20, 0};
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(poles)));
  outline.Add(BRepBuilderAPI_MakeEdge(poles(3), gp_Pnt(0, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(40, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(40, 0, 0), poles(1)));
  const TopoDS_Shape block = BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 10));
  BRepFilletAPI_MakeFillet fillet(block);
  fillet.Add(Radius, EdgeAt(block, 40, 20, 5));
  const TopoDS_Shape body = ToSolid(fillet.Shape()).shape;
  for (const double by : {0.2, -0.2}) {
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 40, 10, 5)}, Shift(by, 0, 0), true).shape;
    ASSERT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(body));
    const SurfaceForm round = FormOf(FaceAt(result, 39.5 + by, 18.5, 5));
    EXPECT_EQ(round.kind, SurfaceKind::Cylinder);
    EXPECT_NEAR(round.radius, Radius, 1e-4);
  }
}

TEST(MoveFaces, RoundCornersOfLeaningWallsFollow) {
  const TopoDS_Shape block = WithCornerPost(40, 30);
  for (const double by : {0.5, -0.5}) {
    const TopoDS_Shape result = MoveFaces(block, {FaceAt(block, 20, 0.17, 5)}, Shift(0, -by, 0)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(block));
    EXPECT_NEAR(Volume(result), Volume(WithCornerPost(40, 30 + by)), 0.01);
  }
}

// The walls of a lid lean by 1.5 degrees, but for a straight rim, and are round in the corners: one side moves as a
// whole.
TEST(MoveFaces, AStraightRimFollowsALeaningWall) {
  constexpr double Lean = 1.5 * std::numbers::pi / 180;
  const auto outline = [](double height) {
    const TopoDS_Shape block = Block(60, 40, height);
    std::vector<TopoDS_Edge> corners;
    for (const double x : {0., 60.})
      for (const double y : {0., 40.}) corners.push_back(EdgeAt(block, x, y, height / 2));
    return Fillet(block, {{corners, 5}}).shape;
  };
  const TopoDS_Shape upper = outline(12), rim = outline(1).Moved(Shift(0, 0, -1));
  BRepOffsetAPI_DraftAngle lean(upper);
  for (const TopoDS_Shape& face : CellsOf(upper, TopAbs_FACE))
    if (const gp_Pnt inside = PointAt(TopoDS::Face(face), InnerParameter(TopoDS::Face(face)));
        inside.Z() > 0.1 && inside.Z() < 11.9)
      lean.Add(TopoDS::Face(face), gp::DZ(), Lean, gp_Pln(gp::Origin(), gp::DZ()));
  const TopoDS_Shape lid = Boolean(BooleanKind::Union, lean.Shape(), rim).shape;
  for (const double by : {0.2, -0.2}) {
    const TopoDS_Shape result = MoveFaces(lid, {FaceAt(lid, 30, 0.15, 6)}, Shift(0, -by, 0), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(lid) + by * (60 * 13 - 12 * 12 * std::tan(Lean)), FaceCount(lid), 0.1));
  }
}

// Flat for 3, then down by 6 in an S.
// The corners of ramps go far along the ground.
TEST(MoveFaces, ARampMovesWithItsRoundCorners) {
  constexpr double Height = 0.5, In = 5;
  const TopoDS_Shape pad = LeaningBlock(40, 30, Height, 6, In);
  const gp_Vec out = gp_Vec(Height, 0, In).Normalized();
  for (const double by : {0.05, -0.05}) {
    const double longer = by / out.X();
    const TopoDS_Shape result =
        MoveFaces(pad, {FaceAt(pad, 40 - In / 2, 15, Height / 2)}, Shift(by * out.X(), 0, by * out.Z()), true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(pad) + longer * (30 - In) * Height, FaceCount(pad), 1e-3));
  }
}

TEST(MoveFaces, ABentSideGrowsEvenlyWithItsFlatEnd) {
  const auto profile = [](double z) {
    TColgp_Array1OfPnt poles(1, 6);
    const gp_Pnt points[] = {{3, 0, 0}, {8, 0, 0}, {10, 0, -1}, {14, 0, -5}, {16, 0, -6}, {21, 0, -6}};
    for (int i = 0; i < 6; i++) poles(i + 1) = points[i].Translated({0, 0, z});
    return Handle(Geom_BezierCurve)(new Geom_BezierCurve(poles));
  };
  const Handle(Geom_BezierCurve) top = profile(0), bottom = profile(-0.3);
  BRepBuilderAPI_MakeWire outline;
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, 0), gp_Pnt(3, 0, 0)));
  outline.Add(BRepBuilderAPI_MakeEdge(top));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(21, 0, -6), gp_Pnt(21, 0, -6.3)));
  outline.Add(BRepBuilderAPI_MakeEdge(bottom));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(3, 0, -0.3), gp_Pnt(0, 0, -0.3)));
  outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(0, 0, -0.3), gp_Pnt(0, 0, 0)));
  const TopoDS_Shape strip =
      ToSolid(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 12, 0)).Shape()).shape;
  const double area = MeasureArea(FaceAt(strip, 1.5, 6, 0)).amount + MeasureArea(FaceAt(strip, 12, 6, -3)).amount;
  for (const double by : {0.1, -0.1}) {
    const TopoDS_Shape result = MoveFaces(strip, {FaceAt(strip, 1.5, 6, 0)}, Shift(0, 0, by)).shape;
    EXPECT_TRUE(IsValid(result));
    EXPECT_EQ(FaceCount(result), FaceCount(strip));
    EXPECT_NEAR(Volume(result) - Volume(strip), by * area, 0.02);
  }
}

TEST(MoveFaces, ARoundSeamStillTouchesTheSide) {
  const TopoDS_Shape plug =
      Boolean(BooleanKind::Intersection, Cylinder({20, 10, 0}, 10, 5), Block(14, 30, 5).Moved(Shift(13, 0, 0))).shape;
  const TopoDS_Shape around = Boolean(BooleanKind::Difference, Block(40, 30, 5), plug).shape;
  const TopoDS_Shape both = Boolean(BooleanKind::Union, around, plug, false).shape;
  for (const double way : {0.1, 0.5, -0.5}) {
    const TopoDS_Shape moved =
        MoveFaces(both, {FaceAt(both, 5, 0, 2), FaceAt(both, 35, 0, 2)}, Shift(0, way, 0), true).shape;
    EXPECT_TRUE(IsSolid(moved, 40 * (30 - way) * 5, FaceCount(both))) << way;
  }
}

// The rounds at both ends of a slotted plate touch a side that leans with different radii; they must not run together.
TEST(MoveFaces, RoundEndsStayApartWhenTheirSideLeans) {
  TopoDS_Shape plate = Block(40, 20, 8);
  for (double x : {0., 40.}) plate = Boolean(BooleanKind::Union, plate, Cylinder({x, 10, 0}, 10, 8)).shape;
  ASSERT_EQ(FaceCount(plate), 6);
  for (double degrees : {0.1, 3., 12.}) {
    gp_Trsf lean;
    lean.SetRotation({{20, 20, 4}, gp::DZ()}, degrees * std::numbers::pi / 180);
    const TopoDS_Shape leaning = MoveFaces(plate, {FaceAt(plate, 20, 20, 4)}, lean).shape;
    EXPECT_TRUE(IsValid(leaning));
    EXPECT_NEAR(Volume(leaning), Volume(plate), 0.01 * Volume(plate)) << degrees;
  }
}

// Along the side of a lever, around the corner beside its eye and around that: the eye stays.
TEST(MoveFaces, TakeTheRoundRimOfARoundCornerAlong) {
  const auto lever = [](double width) {
    const TopoDS_Shape bar = BRepPrimAPI_MakeBox(gp_Pnt(0, -5, 0), gp_Pnt(60, width, 8)).Solid();
    const TopoDS_Shape sharp = Boolean(BooleanKind::Union, bar, Cylinder({0, 0, 0}, 10, 8)).shape;
    BRepFilletAPI_MakeFillet corner(sharp);
    corner.Add(2, EdgeAt(sharp, std::sqrt(100 - width * width), width, 4));
    const TopoDS_Shape round = corner.Shape();
    BRepFilletAPI_MakeFillet rim(round);
    rim.Add(1, EdgeAt(round, 40, width, 8));
    return ToNormalForm(rim.Shape()).shape;
  };
  const TopoDS_Shape body = lever(5);
  for (const double way : {1., -1.}) {
    gp_Trsf move;
    move.SetTranslation(gp_Vec(0, way, 0));
    const TopoDS_Shape result = MoveFaces(body, {FaceAt(body, 40, 5, 4)}, move, true).shape;
    EXPECT_TRUE(IsSolid(result, Volume(lever(5 + way)), FaceCount(body))) << way;
  }
}

// The round edge of a housing ends where it touches a lead: there is a crack between them with no angle at its ground.
TEST(MoveFaces, KeepARoundTouchingTheWallThatItLiesOn) {
  const auto solid = [](double height) {
    const TopoDS_Shape housing = BRepPrimAPI_MakeBox(gp_Pnt(0, 0, 0), gp_Pnt(20, 20, height)).Solid();
    BRepFilletAPI_MakeFillet edge(housing);
    edge.Add(1, EdgeAt(housing, 20, 10, height));
    const TopoDS_Shape lead = BRepPrimAPI_MakeBox(gp_Pnt(20, -5, 0), gp_Pnt(25, 25, 15)).Solid();
    return ToNormalForm(BRepAlgoAPI_Fuse(edge.Shape(), lead)).shape;
  };
  const TopoDS_Shape low = solid(10);
  for (const double by : {-2., 0.3, 2.}) {
    const KernelResult result = MoveFaces(low, {FaceAt(low, 5, 10, 10)}, Shift(0, 0, by), true);
    EXPECT_TRUE(IsSolid(result.shape, Volume(solid(10 + by)), FaceCount(low), 0.001)) << by;
  }
}

// A lead lies a hair's breadth below its housing, with a round where they hang together. None of the faces in the gap
// is there any more when the housing gets past it.
TEST(MoveFaces, CloseAGapBetweenRounds) {
  const TopoDS_Shape lead = BRepPrimAPI_MakeBox(gp_Pnt(5, 5, 0), gp_Pnt(20, 15, 1.95)).Solid();
  const auto housing = [](double bottom) {
    return TopoDS_Shape(BRepPrimAPI_MakeBox(gp_Pnt(0, 0, bottom), gp_Pnt(20, 20, 10)).Solid());
  };
  const auto rootBeside = [](double from, double to, double axis) -> TopoDS_Shape {
    const TopoDS_Shape root = BRepPrimAPI_MakeBox(gp_Pnt(from, 5, 1.95), gp_Pnt(to, 15, 2)).Solid();
    return BRepAlgoAPI_Cut(root, BRepPrimAPI_MakeCylinder(gp_Ax2(gp_Pnt(axis, 0, 2.95), gp::DY()), 1, 20).Solid());
  };
  TopoDS_Shape apart = housing(2);
  for (const TopoDS_Shape& each : {rootBeside(5, 9, 9), rootBeside(16, 20, 16), lead})
    apart = Boolean(BooleanKind::Union, apart, each).shape;
  const TopoDS_Shape together = Boolean(BooleanKind::Union, housing(1.7), lead).shape;
  const KernelResult result = MoveFaces(apart, {FaceAt(apart, 2, 2, 2)}, Shift(0, 0, -0.3));
  EXPECT_TRUE(IsSolid(result.shape, Volume(together), FaceCount(together), 0.001));
}

// It cuts just into the round, so that its corners are near to all faces around, wherever they lie beside the line
// where the round touches the top.
TEST(MoveFaces, AHoleClosesWhereTheRoundBesideItLeaves) {
  const auto solid = [](double width) {
    const TopoDS_Shape block = Block(width, 60, 20);
    BRepFilletAPI_MakeFillet edge(block);
    edge.Add(5, EdgeAt(block, width, 30, 20));
    return ToNormalForm(BRepAlgoAPI_Cut(edge.Shape(), Cylinder({90, 30, -1}, 5.003, 30))).shape;
  };
  const TopoDS_Shape rough = solid(100);
  for (const TopoDS_Shape& corner : CellsOf(rough, TopAbs_VERTEX))
    BRep_Builder().UpdateVertex(TopoDS::Vertex(corner), 5e-4);
  for (const double by : {0.02, 0.1}) {
    const TopoDS_Shape moved = MoveFaces(rough, {FaceAt(rough, 100, 5, 5)}, Shift(by, 0, 0), true).shape;
    EXPECT_TRUE(IsSolid(moved, Volume(solid(100 + by)), FaceCount(rough), 1e-3)) << by;
  }
}

// It leads from the edge of the top back below it.
TEST(MoveFaces, ALipTakesTheHollowRoundBelowItAlong) {
  constexpr double Radius = 4;
  const auto lip = [](double height) {
    const gp_Pnt foot(-Radius, 0, height - Radius), tip(0, 0, height), corner(-20, 0, height);
    const gp_Pnt middle = gp_Pnt(0, 0, height - Radius).Translated(gp_Vec(-1, 0, 1) * (Radius * std::sqrt(0.5)));
    BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(gp_Pnt(-20, 0, 0), gp_Pnt(-Radius, 0, 0)));
    outline.Add(BRepBuilderAPI_MakeEdge(gp_Pnt(-Radius, 0, 0), foot));
    outline.Add(BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(foot, middle, tip).Value()));
    outline.Add(BRepBuilderAPI_MakeEdge(tip, corner));
    outline.Add(BRepBuilderAPI_MakeEdge(corner, gp_Pnt(-20, 0, 0)));
    return TopoDS_Shape(BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 10, 0)));
  };
  const TopoDS_Shape low = lip(20);
  const TopoDS_Shape high = MoveFaces(low, {FaceAt(low, -10, 5, 20)}, Shift(0, 0, 0.2), true).shape;
  EXPECT_TRUE(IsSolid(high, Volume(lip(20.2)), FaceCount(low), 1e-3));
}

// The edge of the wall that a ledge ends at is round: the ledge runs on to the round, or to the top behind it.
TEST(MoveFaces, RunOnToTheRoundThatTheyGetPast) {
  const auto step = [](double width, double height) { return Block(width, 10, height); };
  const auto joined = [](const TopoDS_Shape& one, const TopoDS_Shape& other) {
    return Boolean(BooleanKind::Union, one, other).shape;
  };
  const TopoDS_Shape wall = BRepPrimAPI_MakeBox(gp_Pnt(10, 0, 0), gp_Pnt(20, 10, 10)).Solid();
  BRepFilletAPI_MakeFillet edge(wall);
  edge.Add(2, EdgeAt(wall, 10, 5, 10));
  const TopoDS_Shape low = joined(step(10, 5), edge.Shape());
  for (const auto& [height, wanted] :
       {std::pair{9., joined(step(12, 9), edge.Shape())}, {12., joined(step(10, 12), wall)}})
    EXPECT_TRUE(IsSolid(MoveFaces(low, {FaceAt(low, 5, 5, 5)}, Shift(0, 0, height - 5)).shape, Volume(wanted),
                        FaceCount(wanted)))
        << height;
}

TEST(MoveFaces, FilletsTurnWithTheEdgesOfASideThatLeans) {
  const auto rounded = [](const TopoDS_Shape& block) {
    BRepFilletAPI_MakeFillet edges(block);
    for (const gp_Pnt& at : {gp_Pnt(0, 0, 10), gp_Pnt(40, 0, 10), gp_Pnt(40, 30, 10)}) edges.Add(4, EdgeAt(block, at));
    return ToNormalForm(edges.Shape()).shape;
  };
  const TopoDS_Shape block = Block(40, 30, 20), before = rounded(block);
  for (const double degrees : {2., -5.}) {
    gp_Trsf lean;
    lean.SetRotation(gp_Ax1({0, 0, 5}, gp::DX()), degrees * std::numbers::pi / 180);
    const TopoDS_Shape wanted = rounded(MoveFaces(block, {FaceAt(block, 20, 0, 10)}, lean).shape);
    const TopoDS_Shape leaning = MoveFaces(before, {FaceAt(before, 20, 0, 10)}, lean, true).shape;
    EXPECT_TRUE(IsSolid(leaning, Volume(wanted), FaceCount(wanted))) << degrees;
  }
}

}  // namespace
