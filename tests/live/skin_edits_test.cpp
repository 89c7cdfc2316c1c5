// Open skins and wires: closed, filled, extended, run parallel, their corners rounded.

#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepPrimAPI_MakeTorus.hxx>
#include <GeomAPI_PointsToBSpline.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <cmath>
#include <functional>
#include <gp_Pln.hxx>
#include <numbers>

#include "RecordToRead.h"
#include "Solids.h"
#include "SurfaceFormKernel.h"
#include "ZavBodyKernel.h"
#include "ZavError.h"
#include "ZavMathBox.h"
#include "ZavMathPlane.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCloseOperator.h"
#include "ZavRiloShapeCornerFaceOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeExtrapolOpe.h"
#include "ZavRiloShapeFillOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeParallelOpe.h"
#include "ZavRiloShapeSingleCornerFaceOpe.h"
#include "ZavRiloShapeSingleExtrapolOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloShapeValidateOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"

namespace {

// Cuts open skins and wires out of solids built in a scene, lets one operator work on each, and
// compares the area, length, volume or face count of its result with numbers worked out by hand.
// Skin, Sheet and Tube make the input, Rim and RimOfBall pick the edges to work on, and ResultOf
// runs the operator and gives back the new body or null. GoogleTest makes a new fixture for each
// test, so no test sees the scene of another.
class SkinEdits : public testing::Test {
 protected:
  // Looks up one face for each point and extracts those faces into a body of their own. What is
  // left out becomes a hole or a free border, so the choice of points decides what the operators
  // find open.
  ZavBody* Skin(const ZavBody* solid, const std::vector<ZavMathPoint>& on) {
    ZavListPtrZavCell faces;
    for (const ZavMathPoint& point : on) faces.Append(FaceAt(solid, point));
    return ZavfynBodyUtil::CreateBodyByExtract(faces, solid);
  }
  ZavBody* Sheet() { return Skin(scene.Block(100, 60, 40), {{50, 30, 40}}); }  // 100 x 60 at height 40
  // The side of a cylinder comes in two halves that meet at x = -radius and x = radius, so it
  // takes a point on each half. The default has 2 pi * 10 * 40 = 2513.27 of area and goes around a
  // volume of 12566.371.
  ZavBody* Tube(double radius = 10, double height = 40) {
    return Skin(scene.Cylinder(0, 0, radius, height), {{0, radius, height / 2}, {0, -radius, height / 2}});
  }
  // Goes by the middle of each border edge, so the height has to be that of the whole edge. For a
  // tube that means its two half circles at one end; for a sheet at height 40 it means all four
  // sides.
  static ZavListPtrZavEdge Rim(const ZavBody* skin, double height) {
    ZavListPtrZavEdge border, rim;
    ZavRiloShapeUtilities::GetBorderEdgeList(skin, border);
    for (ZavEdge* edge : border)
      if (std::abs(edge->GetMiddlePoint().GetZ() - height) < 0.01) rim.Append(edge);
    return rim;
  }
  // Collects the faces that are parts of a sphere and takes the border of these alone, which is
  // the rim of the dent a ball has left. Any other spherical face of the solid would bring its own
  // border in as well.
  static ZavListPtrZavEdge RimOfBall(const ZavBody* solid) {
    ZavListPtrZavFace faces;
    ZavListPtrZavCell ball;
    solid->GetAllFaces(faces);
    for (ZavFace* face : faces)
      if (FormOf(ZavFaceOf(*face)).kind == SurfaceKind::Sphere) ball.Append(face);
    ZavListPtrZavEdge border;
    ZavRiloShapeUtilities::GetBorderEdgeList(ZavfynBodyUtil::CreateBodyByExtract(ball, solid), border);
    return border;
  }
  // Adds up all edges of the body, not just those of a border. It is a measure for wires; on a
  // skin it would count the inner edges too.
  static double Length(const ZavBody* wires) {
    ZavListPtrZavEdge edges;
    wires->GetAllEdges(edges);
    double length = 0;
    for (const ZavEdge* edge : edges) length += edge->GetLength();
    return length;
  }
  // The result of a run; null when it was refused, which must be said then.
  ZavBody* ResultOf(ZavRiloShapeOperator& op) {
    op.SetDRepBehavior(&scene.behavior);
    const int status = op.Run();
    // Status, result and error text have to tell the same story: 0 with a body and no text, or
    // anything else with no body and some text. So a test that expects null also checks that a
    // reason was given.
    EXPECT_EQ(status == 0, op.GetResult() != nullptr);
    EXPECT_EQ(status == 0, op.GetLastErrorText().empty()) << op.GetLastErrorText();
    return status == 0 ? op.GetResult() : nullptr;
  }

  Scene scene;
  // Both point into the scene of this fixture, so they are good for as long as the test runs.
  ZavGeoFactory* factory = &scene.factory;
  const ZavTopData* data = &scene.topData;
};

// A circle has vertices, and a tube edges, because neither closes on itself here. Who erases them keeps all.
TEST_F(SkinEdits, HalvesOfCirclesStayTogether) {
  ZavBody *disc = Skin(scene.Cylinder(0, 0, 10, 40), {{0, 0, 40}}), *tube = Tube();
  for (ZavBody* body : {disc, tube}) {
    // The list of faces to erase is empty on purpose: what shall go is named afterwards, by vertex
    // or by edge.
    auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, body, ZavListPtrZavFace());
    ZavListPtrZavVertex vertices;
    body->GetAllVertices(vertices);
    // Lists count from 1 here, so this is the first vertex.
    erase->SetVertexToEraseList({vertices[1]});
    ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
    EXPECT_NEAR(Area(erase->GetResult()), Area(body), 1e-6);
  }
  auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, tube, ZavListPtrZavFace());
  // This is the seam at x = 10, where the two halves of the tube meet. Without it the halves may
  // become one face, but no area may be lost.
  erase->SetEdgeToEraseList({EdgeNear(tube, {10, 0, 20})});
  ASSERT_EQ(erase->Run(), 0) << erase->GetLastErrorText();
  EXPECT_NEAR(Area(erase->GetResult()), Area(tube), 1e-6);
}

TEST_F(SkinEdits, ABentSheetGetsAnotherRadius) {
  // Top, front and the round of radius 5 between them. The front and the top have to stay in their
  // planes when the round moves, and can only get longer or shorter.
  ZavBody* sheet =
      Skin(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5), {{50, 30, 40}, {50, 0, 20}, {50, 1, 39}});
  for (const double by : {-1, 1}) {
    SCOPED_TRACE(by);
    const ZavBody* result =
        ResultOf(*ZavCreateRiloShapeThicknessFaceOpe(factory, data, sheet, {FaceAt(sheet, {50, 1.5, 38.5})}, by));
    ASSERT_TRUE(result);
    // Seen from the end, the sharp sheet is 60 + 40 = 100 long, and a round of radius r puts pi /
    // 2 * r in place of 2 * r. Moving the round outwards by 1 leaves a radius of 4 and an area of
    // 9828.32; inwards by 1 makes it 6 and 9742.48.
    EXPECT_NEAR(Area(result), 100 * (100 - (2 - std::numbers::pi / 2) * (5 - by)), 0.01);
  }
}

// Where the halves of a tube meet, and at the corners of a box, an old edge is the border. Wires are refused.
// Nothing beyond the round tells where it belongs.
TEST_F(SkinEdits, RoundsAtTheBorderGoWithTheSideThatMoves) {
  // Makes three walls and all four rounded corners, but leaves out the front at y = 0. The two
  // rounds at the front therefore have a neighbour on one side and the free border on the other.
  const auto walls = [&](double length) {
    const std::vector<EdgeAt> uprights{{0, 0, 20}, {length, 0, 20}, {0, 60, 20}, {length, 60, 20}};
    // The middle of a round of radius 5 lies 5 * (1 - 0.7071) = 1.464 away from each of the two
    // sides it touches.
    const double far = 5 * (1 - std::numbers::sqrt2 / 2);
    return Skin(scene.Filleted(scene.Block(length, 60, 40), uprights, 5), {{0, 30, 20},
                                                                           {length, 30, 20},
                                                                           {50, 60, 20},
                                                                           {far, far, 20},
                                                                           {length - far, far, 20},
                                                                           {far, 60 - far, 20},
                                                                           {length - far, 60 - far, 20}});
  };
  ZavBody* open = walls(100);
  for (const double by : {-4, 1}) {
    const auto op = ZavCreateRiloShapeTransformFaceOpe(factory, data, open, {FaceAt(open, {100, 30, 20})}, By(by, 0));
    const ZavBody* moved = ResultOf(*op);
    ASSERT_TRUE(moved) << by;
    // The skin to compare with is built anew at the new length. As the front is missing, only the
    // back wall changes its size: by = -4 takes 4 * 40 = 160 of area away and by = 1 adds 40,
    // while the rounds keep their radius.
    EXPECT_NEAR(Area(moved), Area(walls(100 + by)), 0.01) << by;
  }
}

TEST_F(SkinEdits, CanBeCutAlongTheirEdges) {
  ZavBody* cube = scene.Block(10, 10, 10);
  // The four upright walls, without floor and lid.
  ZavBody* box = Skin(cube, {{5, 0, 5}, {5, 10, 5}, {0, 5, 5}, {10, 5, 5}});
  ZavBody* wire = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{EdgeNear(cube, {5, 0, 0})}, cube);
  // A square of 100 by 100 around the axis through (5, 5), so it reaches well past the cube and
  // the tube whichever way it is turned.
  const auto plane = [&](const gp_Dir& normal) {
    return ZavBodyOf(scene.factory, BRepBuilderAPI_MakeFace(gp_Pln({5, 5, 0}, normal), -50, 50, -50, 50).Face());
  };
  for (const auto side : {ZavDynSplit_FirstSide, ZavDynSplit_SecondSide}) {
    // The plane with normal (1, 1, 0) runs through the upright edges at (10, 0) and (0, 10). It
    // cuts along edges that are there already, so no wall is divided and two whole walls remain on
    // either side.
    const auto corners = ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, box, plane({1, 1, 0}), side);
    ASSERT_EQ(corners->Run(), 0) << corners->GetLastErrorText();
    EXPECT_EQ(FaceCount(corners->GetResult()), 2);
    // The plane x = 5 crosses the middle of this edge, and still the run has to fail: a wire is
    // not something to split here.
    EXPECT_NE(ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, wire, plane(gp::DX()), side)->Run(), 0);
  }
  // The seams of the tube lie in the plane y = 5. The normal DY therefore cuts along both of them,
  // while DX cuts across the middle of both halves.
  for (const gp_Dir& normal : {gp::DX(), gp::DY()}) {
    ZavBody* tube = Skin(scene.Cylinder(5, 5, 3, 10), {{5, 8, 5}, {5, 2, 5}});
    const auto halved =
        ZavCreateRiloShapeSplitOpe(&scene.factory, &scene.topData, tube, plane(normal), ZavDynSplit_FirstSide);
    ASSERT_EQ(halved->Run(), 0) << halved->GetLastErrorText();
  }
}

TEST_F(SkinEdits, OpenSkinsBecomeSolids) {
  const ZavBody* cube = scene.Block(10, 10, 10);
  // Five faces, with the top left open. Closing has to add one lid for 6 faces and a volume of
  // 1000; the tube needs two lids, which makes 4 faces with its two halves.
  ZavBody* box = Skin(cube, {{5, 5, 0}, {5, 0, 5}, {5, 10, 5}, {0, 5, 5}, {10, 5, 5}});
  const struct {
    ZavBody* skin;
    double volume;
    int faces;
  } cases[] = {{box, 1000, 6}, {Tube(), 12566.371, 4}};
  for (const auto& [skin, volume, faces] : cases) {
    const auto op = ZavCreateRiloShapeCloseOperator(factory, data, skin, {skin->GetDomain(1)});
    const ZavBody* solid = ResultOf(*op);
    ASSERT_TRUE(solid);
    EXPECT_NEAR(Volume(solid), volume, 0.01);
    EXPECT_EQ(FaceCount(solid), faces);
    EXPECT_TRUE(IsValid(solid));
  }
  ZavBody* flat = Sheet();
  // A lid over the border of a flat sheet would lie in the sheet itself and enclose nothing, so
  // the run is refused.
  EXPECT_FALSE(ResultOf(*ZavCreateRiloShapeCloseOperator(factory, data, flat, {flat->GetDomain(1)})));
  // Here all six faces are present, so there is no border left to close.
  ZavBody* closed = Skin(cube, {{5, 5, 0}, {5, 5, 10}, {5, 0, 5}, {5, 10, 5}, {0, 5, 5}, {10, 5, 5}});
  const auto op = ZavCreateRiloShapeCloseOperator(factory, data, closed, {closed->GetDomain(1)});
  EXPECT_FALSE(ResultOf(*op));
  EXPECT_EQ(op->GetLastError()->GetKey(), "TopOpIntInvalidInput");
  // The cells of the error are the six faces of the skin that was closed already.
  EXPECT_EQ(op->GetLastErrorCells().Size(), 6);
  // The domain was handed over when the operator was made. Naming it again changes nothing and
  // gives S_FALSE, whereas a null domain is an error.
  EXPECT_EQ(op->Append(closed, closed->GetDomain(1)), S_FALSE);
  EXPECT_EQ(op->Append(closed, static_cast<ZavDomain*>(nullptr)), E_FAIL);
}

TEST_F(SkinEdits, OnlyTheSkinThatIsClosedChanges) {
  ZavBody *sheet = Sheet(), *tube = Tube();
  ZavListPtrZavDomain domains;
  // The domains are gathered in the order of the bodies, so domains[1] is the sheet and domains[2]
  // the tube. The operator below depends on that order.
  for (const ZavBody* body : {sheet, tube}) body->GetDomains(2, 2, domains);
  ZavBody* both = ZavfynBodyUtil::CreateBodyWithDomains(domains, factory);
  const auto op = ZavCreateRiloShapeCloseOperator(factory, data, both, {domains[2]});
  const ZavBody* result = ResultOf(*op);
  ASSERT_TRUE(result);
  EXPECT_NEAR(Volume(result), 12566.371, 0.01);
  // One face of the sheet, two halves of the tube and two lids.
  EXPECT_EQ(FaceCount(result), 5);
  ZavListPtrZavCell untouched;
  sheet->GetAllCells(-1, untouched);
  // The test is for the very same cells, not for equal ones: the sheet has to pass into the result
  // without being copied.
  for (const ZavCell* cell : untouched) EXPECT_TRUE(result->Contains(cell));
}

TEST_F(SkinEdits, HolesAreFilled) {
  ZavBody* tube = Tube();
  const ZavListPtrZavEdge rim = Rim(tube, 40);
  ASSERT_EQ(rim.Size(), 2);
  const auto op = ZavCreateRiloShapeFillOpe(factory, data);
  // Modes go with the edges one by one, so the two lists have to be of the same length.
  EXPECT_THROW(op->AppendEdgeSet({tube}, rim, {0}), ZavError) << "one mode for two edges";
  EXPECT_EQ(op->AppendEdgeSet({tube}, rim, {0, 0}), 1);
  // The same edges again are no second hole: the first call gave 1 for a new set, this one gives
  // 0.
  EXPECT_EQ(op->AppendEdgeSet({tube}, rim, {0, 0}), 0);
  // An update has to name the edges of a set that was appended before. One edge of each rim
  // matches none, so nothing is updated.
  EXPECT_EQ(op->Update({rim[1], Rim(tube, 0)[1]}, {1, 1}), E_FAIL) << "the other rim is no hole here";
  const ZavBody* lid = ResultOf(*op);
  ASSERT_TRUE(lid);
  // Mode 0 asks for no smooth passage into the tube, so the lid is the flat disc of 100 pi. The
  // two edges of the rim still get a single face.
  EXPECT_NEAR(Area(lid), 314.159, 0.001);
  EXPECT_EQ(FaceCount(lid), 1);
  EXPECT_EQ(op->Update(rim, {1, 1}), S_OK);
  lid = ResultOf(*op);
  ASSERT_TRUE(lid);
  EXPECT_NEAR(Area(lid), 2 * 314.159, 0.01) << "what runs on smoothly from the whole rim of a tube is half a ball";
  EXPECT_TRUE(IsValid(lid));
  // The modes are still 1 from the update above. The flat mode outweighs them, and the same
  // operator makes the disc again.
  op->SetFlatFaceMode(1);
  lid = ResultOf(*op);
  ASSERT_TRUE(lid);
  EXPECT_NEAR(Area(lid), 314.159, 0.001);
}

TEST_F(SkinEdits, HolesAreFilledWithWhatIsMissingOfTheFacesAround) {
  ZavBody *block = scene.Block(100, 60, 40), *pin = scene.Cylinder(0, 0, 20, 60);
  TColgp_Array1OfPnt places(1, 5);
  // The five points run back from x = 60 to x = 0 with y going 28, 30, 28, 30, 28. The curve
  // through them is closed by straight lines along x = 0, y = 0 and x = 60 and then drawn up to a
  // height of 40, which gives a block with one wavy side.
  for (int i = 0; i < 5; ++i) places(i + 1) = gp_Pnt(60 - 15 * i, i % 2 ? 30 : 28, 0);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(GeomAPI_PointsToBSpline(places).Curve()).Edge());
  outline.Add(BRepBuilderAPI_MakePolygon(places.Last(), {0, 0, 0}, {60, 0, 0}, places.First()).Wire());
  const TopoDS_Shape wavy =
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire()).Face(), gp_Vec(0, 0, 40)).Shape();
  // Each case names the centre of a ball of radius 8 and how many faces the filling must have.
  // That number counts missing pieces: the low rib needs 5, its top and two sides and the block's
  // top on either side of it. A seam does not divide a piece: the ball at {20, 0, 30} sits on the
  // seam of the pin, and one face is expected.
  const struct {
    const char* name;
    ZavBody* solid;
    gp_Pnt hole;
    int faces;
  } cases[] = {
      {"over an edge", block, {50, 0, 40}, 2},
      {"over a corner", block, {100, 0, 40}, 3},
      {"over a rim", pin, {20, 0, 60}, 2},
      {"in a round side", pin, {20, 0, 30}, 1},
      {"over a rounded edge", scene.Filleted(block, {{50, 0, 40}}, 2), {50, 0, 40}, 3},
      {"over a corner with one rounded edge", scene.Filleted(block, {{100, 0, 20}}, 2), {100, 0, 40}, 4},
      {"where two rounded rims meet", scene.Filleted(block, {{50, 0, 40}, {100, 30, 40}}, 2), {100, 0, 40}, 5},
      {"where two bevels meet", scene.Chamfered(block, {{50, 0, 40}, {100, 30, 40}}, 2), {100, 0, 40}, 5},
      {"past the end of a rounded edge", scene.Filleted(block, {{50, 0, 40}}, 2), {95, 0, 38}, 4},
      {"over a low rib", scene.Joined(block, scene.Block({47, 20, 40}, {53, 60, 42})), {50, 40, 42}, 5},
      {"at the end of a slot", scene.Cut(block, scene.Block({-1, 25, 35}, {101, 29, 41})), {0, 26, 40}, 6},
      {"at the end of a wave", scene.Filleted(ZavBodyOf(scene.factory, wavy), {{60, 10, 40}}, 1), {60, 28, 39}, 4},
      {"at a flat in a cone",
       scene.Cut(scene.Cone(0, 0, 30, 20, 60), scene.Block({15, -40, 30}, {40, 40, 70})),
       {15, 20, 30},
       3},
      {"over a joint of pipes", scene.Joined(pin, scene.Cylinder(0, 0, 8, 80)), {8, 0, 60}, 2}};
  // Both modes have to give the same, since the faces around the hole, carried on, already tell
  // what is missing.
  for (const auto& [name, solid, hole, faces] : cases)
    for (const int mode : {0, 1}) {
      SCOPED_TRACE(name);
      const TopoDS_Shape shell = TopExp_Explorer(ZavShapeOf(*solid), TopAbs_SHELL).Current();
      // Only the shell is cut here, so the ball leaves a plain hole with a free border and no wall
      // of its own. What it took away is the area of the whole less that of the open skin, and the
      // filling has to bring back just that.
      ZavBody *whole = ZavBodyOf(scene.factory, shell),
              *open = ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(shell, BRepPrimAPI_MakeSphere(hole, 8).Shape()).Shape());
      ZavListPtrZavEdge border;
      ZavRiloShapeUtilities::GetBorderEdgeList(open, border);
      ZavRawCollint modes;
      // The number of edges around the hole differs from case to case, and the operator wants one
      // mode for each.
      for (int i = 0; i < border.Size(); ++i) modes.Append(mode);
      const auto op = ZavCreateRiloShapeFillOpe(factory, data);
      op->AppendEdgeSet({open}, border, modes);
      const ZavBody* rest = ResultOf(*op);
      ASSERT_TRUE(rest);
      EXPECT_NEAR(Area(rest), Area(whole) - Area(open), 0.01);
      EXPECT_EQ(FaceCount(rest), faces);
      EXPECT_TRUE(IsValid(rest));

      // Now the solid is cut instead, and the ball leaves a round dent with no free border. The
      // rim of the dent takes the place of the border, and the lid over it must have the same area
      // as the filling before.
      const TopoDS_Shape dented = BRepAlgoAPI_Cut(ZavShapeOf(*solid), BRepPrimAPI_MakeSphere(hole, 8).Shape());
      ZavBody* dent = ZavBodyOf(scene.factory, dented);
      const auto inDent = ZavCreateRiloShapeFillOpe(factory, data);
      const ZavListPtrZavEdge rim = RimOfBall(dent);
      // The rim of the dent need not have as many edges as the border of the open shell, so the
      // modes are counted out again.
      modes.RemoveAll();
      for (int i = 0; i < rim.Size(); ++i) modes.Append(mode);
      inDent->AppendEdgeSet({dent}, rim, modes);
      const ZavBody* lid = ResultOf(*inDent);
      ASSERT_TRUE(lid);
      EXPECT_NEAR(Area(lid), Area(rest), 0.01);
    }
}

// A round hole in the top and a notch in its edge, where it meets a side. The bodies of all holes come with each.
TEST_F(SkinEdits, HolesAreFilledBetweenSeveralBodies) {
  const ZavBody* plate =
      scene.Cut(scene.Drilled(scene.Block(100, 60, 40), {{25, 30, 5}}), scene.Block({60, -1, 35}, {80, 10, 41}));
  ZavBody *side = Skin(plate, {{5, 0, 5}}), *top = Skin(plate, {{5, 5, 40}});
  // Collects the borders of both skins into one list and keeps the edges whose middle lies in the
  // box. Long edges that merely end at the notch have their middle elsewhere and stay out.
  const auto rimIn = [&](const ZavMathPoint& low, const ZavMathPoint& high) {
    ZavListPtrZavEdge border, rim;
    ZavRiloShapeUtilities::GetBorderEdgeList(side, border);
    ZavRiloShapeUtilities::GetBorderEdgeList(top, border);
    for (ZavEdge* edge : border)
      if (ZavMathBox(low, high).IsContaining(edge->GetMiddlePoint())) rim.Append(edge);
    return rim;
  };
  const auto op = ZavCreateRiloShapeFillOpe(factory, data);
  op->AppendEdgeSet({side, top}, rimIn({15, 20, 39}, {35, 40, 41}), {0, 0});
  const ZavBody* lid = ResultOf(*op);
  ASSERT_TRUE(lid);
  EXPECT_NEAR(Area(lid), 25 * M_PI, 1e-6);
  // Six edges: the notch has three on the top, along x = 60, x = 80 and y = 10, and three on the
  // side, along x = 60, x = 80 and z = 35. The round hole from the call before is still part of
  // the operator.
  op->AppendEdgeSet({side, top}, rimIn({59, -1, 34}, {81, 11, 41}), {0, 0, 0, 0, 0, 0});
  lid = ResultOf(*op);
  ASSERT_TRUE(lid);
  // The disc once more, then 20 * 10 of the top and 20 * 5 of the side.
  EXPECT_NEAR(Area(lid), 25 * M_PI + 200 + 100, 1e-6);
}

TEST_F(SkinEdits, FillingsKeepTheCurvatureOfABall) {
  ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(20, -M_PI / 2, M_PI / 3).Solid());
  // The ball ends flat at a latitude of 60 degrees. Points on its two round halves leave that flat
  // face out, so the skin has an opening of radius 10 at a height of 17.32.
  ZavBody* open = Skin(ball, {{0, 20, 0}, {0, -20, 0}});
  const ZavListPtrZavEdge rim = Rim(open, 20 * std::sin(M_PI / 3));
  ASSERT_EQ(rim.Size(), 2);
  const auto op = ZavCreateRiloShapeFillOpe(factory, data);
  op->AppendEdgeSet({open}, rim, {2, 2});
  const ZavBody* lid = ResultOf(*op);
  ASSERT_TRUE(lid);
  // A cap of height h on a ball of radius R has the area 2 pi R h, here with h = 20 - 17.32 =
  // 2.68, which gives 336.7. A flat lid would have just 314.16, so the difference shows that mode
  // 2 carries the curve of the ball on.
  EXPECT_NEAR(Area(lid), 2 * M_PI * 20 * (20 - 20 * std::sin(M_PI / 3)), 0.01);
}

TEST_F(SkinEdits, HolesGoWithTheirEdges) {
  ZavBody* plate = Skin(scene.Drilled(scene.Block(100, 60, 40), {{30, 30, 8}, {70, 30, 5}}), {{5, 5, 40}});
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(factory, data, plate, ZavListPtrZavFace());
  // Both halves of the rim of the hole with radius 8. With them the hole itself goes and the face
  // closes over it; the hole with radius 5 was not named and still takes its 25 pi.
  erase->SetEdgeToEraseList({EdgeNear(plate, {30, 22, 40}), EdgeNear(plate, {30, 38, 40})});
  const ZavBody* rest = ResultOf(*erase);
  ASSERT_TRUE(rest);
  EXPECT_NEAR(Area(rest), 6000 - 25 * M_PI, 1e-6);
}

// Between borders that bend much the kernel's own fillings lose their way.
TEST_F(SkinEdits, FillingsStayWithinTheirBorder) {
  for (const double radius : {2, 10, 50}) {
    ZavBody* half = Skin(scene.Cylinder(0, 0, radius, 40), {{0, radius, 20}});
    ZavListPtrZavEdge border;
    ZavRiloShapeUtilities::GetBorderEdgeList(half, border);
    const auto op = ZavCreateRiloShapeFillOpe(factory, data);
    // The border of half a tube has four edges: two straight ones and two half circles.
    op->AppendEdgeSet({half}, border, {0, 0, 0, 0});
    const ZavBody* other = ResultOf(*op);
    ASSERT_TRUE(other);
    // More than one surface fits this border, so the area is not fixed. It may exceed that of the
    // half tube by 1 percent at most, which a surface that swings out past its border would not
    // keep to.
    EXPECT_LT(Area(other), 1.01 * Area(half));
    EXPECT_TRUE(IsValid(other));
  }
}

// The rail is a body of its own.
TEST_F(SkinEdits, FillingsPassThroughInnerEdges) {
  const ZavBody *cube = scene.Block(10, 10, 10), *above = scene.Block({2, 5, 12}, {8, 20, 20});
  ZavBody* box = Skin(cube, {{5, 0, 5}, {5, 10, 5}, {0, 5, 5}, {10, 5, 5}});
  // The edge runs from x = 2 to x = 8 at y = 5 and a height of 12, which is 2 above the open top
  // of the box.
  ZavBody* rail = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{EdgeNear(above, {5, 5, 12})}, above);
  const ZavListPtrZavEdge rim = Rim(box, 10), inner{EdgeNear(rail, {5, 5, 12})};
  const ZavRawCollint flat{0};
  const auto op = ZavCreateRiloShapeFillOpe(factory, data);
  EXPECT_EQ(op->AppendEdgeSet({box, rail}, rim, {0, 0, 0, 0}, &inner, &flat), 1);
  // One inner edge together with one of the rim: the update is refused as a whole, because rim[1]
  // is an outer edge.
  EXPECT_EQ(op->UpdateInnerEdges({inner[1], rim[1]}, {0, 0}), E_FAIL);
  EXPECT_EQ(op->UpdateInnerEdges(inner, {0}), S_OK);
  const ZavBody* roof = ResultOf(*op);
  ASSERT_TRUE(roof);
  EXPECT_EQ(FaceCount(roof), 1);
  // A lid that ignored the rail would stay at a height of 10. To pass through it the roof has to
  // rise to 12.
  EXPECT_GT(roof->GetBoundingBox().GetHighLimit().GetZ(), 11.9);
}

TEST_F(SkinEdits, CurvesAndSkinsRunBesideOthers) {
  ZavBody *sheet = Sheet(), *tube = Tube();
  const ZavListPtrZavCell face{FaceAt(sheet, {50, 30, 40})};
  const ZavListPtrZavCell side{EdgeNear(sheet, {50, 0, 40})}, border(Rim(sheet, 40));
  const struct {
    const ZavListPtrZavCell& edges;
    double offset;
    unsigned int count;
    int wires;
    double length;
  } cases[] = {{side, 10, 3, 3, 300}, {border, 10, 1, 1, 240}, {border, -10, 1, 1, 400}};
  // The count gives lines at 10, 20 and 30, so one side of 100 yields three wires and a length of
  // 300. A positive offset runs into the face: around the border 10 leaves 80 by 40, a length of
  // 240. With -10 the corners stay sharp around 120 by 80, a length of 400.
  for (const auto& [edges, offset, count, wires, length] : cases) {
    const auto op = ZavCreateRiloShapeParallelOpe(factory, data);
    EXPECT_EQ(op->AppendEdges(sheet, edges, offset, count, face), 1);
    const ZavBody* curves = ResultOf(*op);
    ASSERT_TRUE(curves);
    EXPECT_EQ(curves->GetNbDomains(), wires);
    EXPECT_NEAR(Length(curves), length, 0.01);
  }
  const auto op = ZavCreateRiloShapeParallelOpe(factory, data);
  ZavListPtrZavFace faces;
  tube->GetAllFaces(faces);
  EXPECT_EQ(op->AppendFaces(tube, ZavListPtrZavCell(faces), 5, 1), 1);
  // The same faces again give 0 and replace the distance. Thus 2 counts and not 5, and the tube
  // gets a radius of 12: 2 pi * 12 * 40 = 3015.929.
  EXPECT_EQ(op->AppendFaces(tube, ZavListPtrZavCell(faces), 2, 1), 0);
  const ZavBody* wider = ResultOf(*op);
  ASSERT_TRUE(wider);
  EXPECT_NEAR(Area(wider), 3015.929, 0.01);
  EXPECT_EQ(FaceCount(wider), 2);
  // From a radius of 10 this would lead to -2.
  EXPECT_EQ(op->AppendFaces(tube, ZavListPtrZavCell(faces), -12, 1), 0);
  EXPECT_FALSE(ResultOf(*op)) << "past its axis";

  ZavBody* block = scene.Block(100, 60, 40);
  // Once a body with one domain, once the same block with a second one standing apart from it.
  // Either way three skins of 6000 are expected, at 5, 10 and 15 above the top.
  for (ZavBody* body : {block, scene.Joined(block, scene.Block({200, 0, 0}, {220, 20, 20}))}) {
    const auto above = ZavCreateRiloShapeParallelOpe(factory, data);
    above->AppendFaces(body, ZavListPtrZavCell{FaceAt(body, {50, 30, 40})}, 5, 3);
    const ZavBody* three = ResultOf(*above);
    ASSERT_TRUE(three) << body->GetNbDomains();
    EXPECT_NEAR(Area(three), 18000, 0.01);
  }

  const auto opposite = ZavCreateRiloShapeParallelOpe(factory, data);
  opposite->AppendEdges(block, ZavListPtrZavCell{EdgeNear(block, {50, 0, 40})}, 10, 1,
                        ZavListPtrZavCell{FaceAt(block, {50, 30, 40})});
  // Two walls of 60 * 40 that do not touch each other, so they make two skins. With the curve
  // asked for before them that gives three domains.
  opposite->AppendFaces(block, ZavListPtrZavCell{FaceAt(block, {0, 30, 20}), FaceAt(block, {100, 30, 20})}, 3, 1);
  const ZavBody* skinsAndCurve = ResultOf(*opposite);
  ASSERT_TRUE(skinsAndCurve);
  EXPECT_NEAR(Area(skinsAndCurve), 4800, 0.01);
  ASSERT_EQ(skinsAndCurve->GetNbDomains(), 3);
  EXPECT_TRUE(skinsAndCurve->GetDomain(3)->IsWire()) << "skins come first, whenever they were asked for";

  ZavBody* drilled = scene.Drilled(block, {{50, 30, 10}});
  const auto inside = ZavCreateRiloShapeParallelOpe(factory, data);
  // The outside of a solid is inside its bore, so a distance of 2 makes the radius of 10 smaller:
  // the lining has a radius of 8. One half of the bore is named, both are expected.
  inside->AppendFaces(drilled, ZavListPtrZavCell{FaceAt(drilled, {50, 40, 20})}, 2, 1);
  const ZavBody* lining = ResultOf(*inside);
  ASSERT_TRUE(lining);
  EXPECT_NEAR(Area(lining), 2 * M_PI * 8 * 40, 0.01) << "also beside the other half";
  ZavBody* pin = scene.Chamfered(scene.Cylinder(0, 0, 10, 22), {{0, 10, 22}, {0, -10, 22}}, 2);
  const auto sleeve = ZavCreateRiloShapeParallelOpe(factory, data);
  // One half of the side and one half of the bevel are named; the area below counts the full turn
  // for both.
  sleeve->AppendFaces(pin, ZavListPtrZavCell{FaceAt(pin, {0, 10, 10}), FaceAt(pin, {0, 9, 21})}, 1, 1);
  const ZavBody* bevelled = ResultOf(*sleeve);
  ASSERT_TRUE(bevelled);
  // At a distance of 1 the side has a radius of 11, and it meets the bevel, now on r + z = 30 +
  // sqrt(2), at a height of 20.414. The far end of the bevel moves from radius 8 squarely outwards
  // to 8.707. Between these two radii the area of the cone is sqrt(2) * pi * (11^2 - 8.707^2).
  const double corner = 20 + std::tan(M_PI / 8), end = 8 + std::sqrt(0.5);
  EXPECT_NEAR(Area(bevelled), M_PI * (22 * corner + std::sqrt(2) * (11 * 11 - end * end)), 0.01);
  const auto around = ZavCreateRiloShapeParallelOpe(factory, data);
  // The edge is half of the bore's rim, and the curve runs on the top, away from the bore: 10 + 2
  // = 12 for the radius, all the way around.
  around->AppendEdges(drilled, ZavListPtrZavCell{EdgeNear(drilled, {50, 40, 40})}, 2, 1,
                      ZavListPtrZavCell{FaceAt(drilled, {5, 5, 40})});
  const ZavBody* ring = ResultOf(*around);
  ASSERT_TRUE(ring);
  EXPECT_NEAR(Length(ring), 2 * M_PI * 12, 0.01);

  // The kernel cannot always bring two faces together again, and leaves endless planes then.
  ZavBody* round =
      Skin(scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}, {0, 60, 20}}, 10), {{50, 30, 40}, {0, 30, 20}});
  for (const double distance : {2, -2}) {
    const auto beside = ZavCreateRiloShapeParallelOpe(factory, data);
    ZavListPtrZavFace both;
    round->GetAllFaces(both);
    beside->AppendFaces(round, ZavListPtrZavCell(both), distance, 1);
    const ZavBody* parallel = ResultOf(*beside);
    // Either answer will do, a refusal or a skin of sensible size. The limit of 600 catches planes
    // that were not trimmed, whose area would be far larger.
    EXPECT_TRUE(!parallel || std::abs(Area(parallel) - Area(round)) < 600);
  }
}

// Three planes that meet two by two: the front shares just a corner with one of the bevels.
TEST_F(SkinEdits, SkinsAlsoRunBesideFacesThatShareJustACorner) {
  ZavBody* block = scene.Chamfered(scene.Block(60, 40, 20), {{30, 0, 20}, {0, 20, 20}}, 3);
  // The front and its bevel turn by 45 degrees, so at a distance d each gets longer by d *
  // tan(22.5 degrees), here 0.166. The bevels are 3 * sqrt(2) wide, and moving one outwards shifts
  // it by d / sqrt(2) = 0.283 along each axis.
  const double d = 0.4, gain = d * std::tan(M_PI / 8), in = d / std::sqrt(2), width = 3 * std::sqrt(2);
  // Adds up strips across the bevel. At a way w up the slope a strip is length + in - w / sqrt(2)
  // long, and summing from 'from' to the full width gives the formula. A negative 'from' is the
  // part gained at the foot.
  const auto bevel = [&](double length, double from) {  // its end runs askew, where the other bevel meets it
    return (length + in) * (width - from) - (width * width - from * from) / std::sqrt(8);
  };
  const auto op = ZavCreateRiloShapeParallelOpe(factory, data);
  op->AppendFaces(
      block,
      ZavListPtrZavCell{FaceAt(block, {30, 0, 10}), FaceAt(block, {30, 1.5, 18.5}), FaceAt(block, {1.5, 20, 18.5})}, d,
      1);
  const ZavBody* parallel = ResultOf(*op);
  ASSERT_TRUE(parallel);
  EXPECT_EQ(FaceCount(parallel), 3);
  // The front keeps its 60 and gains at the top of its 17. The first bevel gains at its foot,
  // where it meets the front. The second starts at 0, as the side below it was not asked for.
  EXPECT_NEAR(Area(parallel), 60 * (17 + gain) + bevel(60, -gain) + bevel(40, 0), 1e-4);
}

TEST_F(SkinEdits, CurvesGoByWhatIsTooNarrowForThem) {
  ZavBody* block = scene.Block(100, 60, 40);
  const struct {
    const char* name;
    ZavBody* solid;
    // Within 3 of the border the block leaves 94 by 54. A tab of 5 or 6 has no room for 3 on both
    // sides and is passed by. Around the slot, 4 wide, the distance is measured outwards, so a
    // circle of radius 33 remains. The narrow waist would divide the curve in two, and there none
    // is expected.
    double distance, length;  // 0: no room
  } cases[] = {
      {"narrow tab", scene.Joined(block, scene.Block({50, 60, 0}, {55, 67, 40})), 3, 2 * (94 + 54)},
      {"tab on a step",
       scene.Joined(scene.Joined(block, scene.Block({50, 60, 0}, {55, 70, 40})),
                    scene.Block({55, 60, 0}, {100, 65, 40})),
       3, 2 * (94 + 59)},
      {"tight rounds", scene.Filleted(block, {{0, 0, 20}, {100, 0, 20}, {0, 60, 20}}, 2), 3, 2 * (94 + 54)},
      {"slot", scene.Cut(scene.Cylinder(50, 30, 30, 40), scene.Block({48, 50, -1}, {52, 70, 41})), -3, 66 * M_PI},
      {"tab just as wide", scene.Joined(block, scene.Block({50, 60, 0}, {56, 67, 40})), 3, 2 * (94 + 54)},
      {"narrow waist",
       scene.Cut(scene.Cut(block, scene.Block({40, -1, -1}, {60, 28, 41})), scene.Block({40, 32, -1}, {60, 61, 41})), 3,
       0},
      {"too far in", block, 31, 0},
  };
  for (const auto& [name, solid, distance, length] : cases) {
    SCOPED_TRACE(name);
    ZavBody* top = Skin(solid, {{30, 30, 40}});
    ZavListPtrZavEdge rim;
    top->GetAllEdges(rim);
    const auto op = ZavCreateRiloShapeParallelOpe(factory, data);
    op->AppendEdges(top, ZavListPtrZavCell(rim), distance, 1, ZavListPtrZavCell{FaceAt(top, {30, 30, 40})});
    const ZavBody* curve = ResultOf(*op);
    // A refused run counts as a length of 0, which is how the table marks it.
    EXPECT_NEAR(curve ? Length(curve) : 0, length, 0.01);
  }
}

TEST_F(SkinEdits, BordersOfSkinsMove) {
  ZavBody *sheet = Sheet(), *half = Skin(scene.Cylinder(0, 0, 10, 40), {{0, 10, 20}});
  ZavEdge *end = EdgeNear(sheet, {100, 30, 40}), *side = EdgeNear(half, {10, 0, 20});
  // As a free form, a quarter of a tube is no tube any more.
  ZavBody* free = ZavBodyOf(
      scene.factory,
      BRepBuilderAPI_NurbsConvert(
          ZavShapeOf(*Skin(scene.Filleted(scene.Block(40, 40, 40), {{40, 0, 20}}, 20), {{34.142, 5.858, 20}})))
          .Shape());
  ZavEdge* top = EdgeNear(free, {34.142, 5.858, 40});
  ZavBody* bend = Skin(ZavBodyOf(scene.factory, BRepPrimAPI_MakeTorus(30, 8, M_PI / 2).Solid()),
                       {{21.213, 21.213, 8}, {21.213, 21.213, -8}});
  // The opening of the bend at y = 0 consists of two half circles, one above and one below the
  // middle of the pipe.
  const ZavListPtrZavCell mouth{EdgeNear(bend, {30, 0, 8}), EdgeNear(bend, {30, 0, -8})};
  ZavBody* dome = Skin(ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(20, M_PI / 6, M_PI / 2).Solid()),
                       {{0, 14.142, 14.142}, {0, -14.142, 14.142}});
  // Lengths are measured along the skin. The pipe's bend has a middle line of 15 pi and a girth of
  // 16 pi, and grows by a piece of 5. On the dome 5 along a radius of 20 are an angle of 0.25,
  // added to the 60 degrees it spans from its top. All around the sheet, 10 make 120 by 80.
  const struct {
    const char* name;
    ZavBody* skin;
    ZavListPtrZavCell edges;
    double length, area;
  } cases[] = {{"one side", sheet, {end}, 10, 6600},
               {"all around", sheet, ZavListPtrZavCell(Rim(sheet, 40)), 10, 9600},
               {"shorter", sheet, {end}, -10, 5400},
               {"half a tube", half, {side}, 5, 1456.637},
               {"a free form", free, {top}, 6, 46 * 10 * M_PI},
               {"a free form, shorter", free, {top}, -6, 34 * 10 * M_PI},
               {"a pipe's bend", bend, mouth, 5, 16 * M_PI * (15 * M_PI + 5)},
               {"a pipe's bend, shorter", bend, mouth, -4, 16 * M_PI * (15 * M_PI - 4)},
               {"a dome", dome, ZavListPtrZavCell(Rim(dome, 10)), 5, 800 * M_PI * (1 - std::cos(M_PI / 3 + 0.25))}};
  for (const auto& [name, skin, edges, length, area] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, skin);
    op->AppendCell(edges, length);
    const ZavBody* longer = ResultOf(*op);
    ASSERT_TRUE(longer);
    EXPECT_NEAR(Area(longer), area, 0.001);
    // The faces themselves have to grow; no strips may be added beside them.
    EXPECT_EQ(FaceCount(longer), FaceCount(skin));
    EXPECT_TRUE(IsValid(longer));
  }
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
  op->AppendCell(end, 5);
  // The same edge now has a target instead of a length. The block begins at x = 130, so the sheet
  // becomes 130 by 60 and the 5 from before no longer counts.
  op->AppendEdge(end, scene.Block({130, -10, 0}, {200, 70, 90}));
  const ZavBody* longer = ResultOf(*op);
  ASSERT_TRUE(longer);
  EXPECT_NEAR(Area(longer), 7800, 0.001);
  op->AppendCell(end, 20);
  longer = ResultOf(*op);
  ASSERT_TRUE(longer);
  EXPECT_NEAR(Area(longer), 7200, 0.001) << "the last wish counts";
  // A solid has no border to move, and this is told when the operator is made, before any run.
  EXPECT_THROW(ZavCreateRiloShapeExtrapolOpe(factory, data, scene.Block(1, 1, 1)), ZavError);
}

TEST_F(SkinEdits, WhatIsGainedEndsBesideItsNeighboursOrSquare) {
  const ZavBody* block = scene.Block(100, 60, 40);
  const ZavMathPoint top{30, 30, 40}, side{30, 60, 40};
  // The side at y = 60 is 80 long beside the bevel. If its end follows the slant, the strip of 10
  // narrows from 80 to 70 and gains 750; if it goes on squarely, it gains 800. Beside the round
  // corner the straight part is 90 long and gains 900, as with propagation 0 the arc does not
  // move.
  const struct {
    const char* name;
    ZavBody* skin;
    short normal, propagation;
    double gain;
  } cases[] = {{"along a slanted side", Skin(scene.Chamfered(block, {{100, 60, 20}}, 20), {top}), 0, 1, 750},
               {"square beside it", Skin(scene.Chamfered(block, {{100, 60, 20}}, 20), {top}), 1, 1, 800},
               {"beside a round corner", Skin(scene.Filleted(block, {{100, 60, 20}}, 10), {top}), 0, 0, 900}};
  for (const auto& [name, skin, normal, propagation, gain] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, skin);
    op->SetNormalExtrapolation(normal);
    op->SetPropagationMode(propagation);
    op->AppendCell(EdgeNear(skin, side), 10);
    const ZavBody* longer = ResultOf(*op);
    ASSERT_TRUE(longer);
    EXPECT_NEAR(Area(longer) - Area(skin), gain, 0.001);
    EXPECT_TRUE(IsValid(longer));
  }
}

// A sheet grows up to an upright one, which loses what lies above or below.
TEST_F(SkinEdits, TargetsAreTrimmedWithTheSkinThatReachesThem) {
  ZavBody* sheet = Sheet();
  ZavBody* wall = Skin(scene.Block({130, 0, 0}, {200, 60, 100}), {{130, 30, 50}});
  ZavBody* wider = Skin(scene.Block({130, -20, 0}, {200, 80, 100}), {{130, 30, 50}});
  // The sheet reaches x = 130 and has 7800 then. Of the wall, 100 high, mode 1 leaves the 60 above
  // the sheet and mode 2 the 40 below it; mode 0 leaves it out of the result. The wider wall is
  // divided over its full 100, though the sheet touches just 60 of them.
  const struct {
    ZavBody* target;
    short mode;
    double area;
  } cases[] = {{wall, 0, 7800},
               {wall, 1, 7800 + 3600},
               {wall, 2, 7800 + 2400},
               {wider, 1, 7800 + 6000},
               {wider, 2, 7800 + 4000}};
  for (const auto& [target, mode, area] : cases) {
    SCOPED_TRACE(testing::Message() << mode << (target == wider ? ", a wider one" : ""));
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
    op->AppendEdge(EdgeNear(sheet, {100, 30, 40}), target);
    op->SetTargetBodiesTrimmingMode(mode);
    const ZavBody* result = ResultOf(*op);
    ASSERT_TRUE(result) << op->GetLastErrorText();
    EXPECT_NEAR(Area(result), area, 0.001);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(IsValid(result));
  }
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
  // A solid will do as a target when it only sets the end. To be trimmed and joined to the result
  // it has to be a skin, so this run is refused.
  op->AppendEdge(EdgeNear(sheet, {100, 30, 40}), scene.Block({130, 0, 0}, {200, 60, 100}));
  op->SetTargetBodiesTrimmingMode(1);
  EXPECT_FALSE(ResultOf(*op)) << "a solid";
}

// Its sides would run together 5 mm behind the target.
TEST_F(SkinEdits, ReachTargetsThatLieJustBeforeTheirTip) {
  ZavBody* plate = scene.Chamfered(scene.Block(100, 60, 40), {EdgeAt{100, 0, 20}, EdgeAt{100, 60, 20}}, 20);
  ZavBody* sheet = Skin(plate, {{50, 30, 40}});
  ZavBody* wall = Skin(scene.Block({105, 0, 0}, {200, 60, 100}), {{105, 30, 50}});
  for (const auto& [mode, ofWall] : {std::pair<short, double>{0, 0}, {1, 3600}, {2, 2400}}) {
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
    op->AppendEdge(EdgeNear(sheet, {100, 30, 40}), wall);
    op->SetTargetBodiesTrimmingMode(mode);
    const ZavBody* result = ResultOf(*op);
    ASSERT_TRUE(result) << op->GetLastErrorText();
    // The sheet has 6000 - 2 * 200 = 5600, and its end at x = 100 is 20 wide. The sides close in
    // by 2 for each 1 of way and would meet at x = 110, so at x = 105 the width is 10 and the gain
    // 5 * 15 = 75.
    EXPECT_NEAR(Area(result), 5600 + 75 + ofWall, 0.001) << mode;
  }
}

// A lip that grows through the opposite wall of its channel.
TEST_F(SkinEdits, SkinsThatRunThroughThemselvesShareAnEdgeThere) {
  const ZavBody* solid = scene.Joined(scene.Block({-20, 0, 0}, {0, 60, 60}), scene.Block({0, 0, 0}, {100, 60, 20}));
  solid =
      scene.Joined(scene.Joined(solid, scene.Block({0, 0, 50}, {20, 60, 60})), scene.Block({60, 0, 20}, {100, 60, 80}));
  // The underside of the lip, the left wall, the floor and the right wall: 1200 + 1800 + 3600 +
  // 3600 = 10200.
  ZavBody* channel = Skin(solid, {{10, 30, 50}, {0, 30, 35}, {30, 30, 20}, {60, 30, 50}});
  for (const bool solves : {true, false}) {
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, channel);
    // The lip ends at x = 20 and grows to x = 70, straight through the wall at x = 60. When the
    // crossing is solved, lip and wall are each divided there, which makes 6 faces out of 4
    // without a change of area.
    op->AppendCell(EdgeNear(channel, {20, 30, 50}), 50);
    op->SolveAutoIntersections(solves);
    const ZavBody* result = ResultOf(*op);
    ASSERT_TRUE(result) << op->GetLastErrorText();
    EXPECT_NEAR(Area(result), 10200 + 3000, 0.001);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_EQ(FaceCount(result), solves ? 6 : 4) << "previews need not care";
  }
}

// The edge between two faces ends where the shorter one does; the other has the rest of it as its border.
TEST_F(SkinEdits, EachFaceOfAFoldHasItsOwnLength) {
  ZavBody* fold = Skin(scene.Block(100, 60, 40), {{50, 30, 40}, {50, 0, 20}});
  const ZavMathPoint topRight{100, 30, 40}, topLeft{0, 30, 40}, sideRight{100, 0, 20};
  // Top and front have 6000 and 4000 at first. Moving an end of the top by 10 changes 10 * 60,
  // moving one of the front by 5 changes 5 * 40, and each face counts for itself: -10 and -20 give
  // 10000 - 600 - 800 = 8600.
  const struct {
    std::vector<std::pair<ZavMathPoint, double>> moved;
    double area;
  } cases[] = {{{{topRight, -10}}, 9400},
               {{{topRight, 10}, {topLeft, 10}}, 11200},
               {{{topRight, -10}, {topLeft, -10}}, 8800},
               {{{topRight, 10}, {sideRight, 5}}, 10800},
               {{{topRight, -10}, {sideRight, -20}}, 8600}};
  for (const auto& [moved, area] : cases) {
    SCOPED_TRACE(area);
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, fold);
    for (const auto& [edge, length] : moved) op->AppendCell(EdgeNear(fold, edge), length);
    const ZavBody* result = ResultOf(*op);
    ASSERT_TRUE(result);
    EXPECT_NEAR(Area(result), area, 0.001);
    EXPECT_EQ(result->GetNbDomains(), 1);
    EXPECT_TRUE(IsValid(result));
  }
}

// Its foot is an edge of three faces, which ends where their borders do.
TEST_F(SkinEdits, BordersMoveWhereASheetStandsOnAnother) {
  ZavBody* wall = Skin(scene.Block({50, 0, 40}, {90, 60, 80}), {{50, 30, 60}});
  // Joining the two makes them share the line at x = 50 where the wall stands, so each of the long
  // borders of the sheet is divided there.
  const auto joined = ZavCreateRiloShapeValidate(factory, data, {Sheet(), wall});
  ASSERT_EQ(joined->Run(), 0);
  ZavBody* both = joined->GetResult();
  const ZavMathPoint front{25, 0, 40}, standing{50, 0, 60};
  // The pairs hold how far the front of the sheet and the upright border of the wall move. A 0
  // means that the border is not named to the operator at all.
  for (const auto& [ground, rise] : {std::pair(10, 0), {0, 10}, {10, 10}, {10, 5}, {-10, 0}, {-10, -5}}) {
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, both);
    if (ground) op->AppendCell(EdgeNear(both, front), ground);
    if (rise) op->AppendCell(EdgeNear(both, standing), rise);
    const ZavBody* result = ResultOf(*op);
    ASSERT_TRUE(result);
    // 6000 for the sheet and 2400 for the wall. The point in front lies on the left half of the
    // border, but the full length of 100 is expected to move; the upright border is 40 long.
    EXPECT_NEAR(Area(result), 8400 + 100 * ground + 40 * rise, 0.001) << ground << " " << rise;
    EXPECT_EQ(result->GetNbDomains(), 1);
  }
}

// One end cuts its hole in two, the other goes past one.
TEST_F(SkinEdits, EndsGetShorterByTheirOwnLengthsThroughHoles) {
  ZavBody* sheet = Skin(scene.Drilled(scene.Block(100, 60, 40), {{15, 30, 10}, {85, 30, 10}}), {{50, 30, 40}});
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
  op->AppendCell(EdgeNear(sheet, {0, 30, 40}), -15);
  op->AppendCell(EdgeNear(sheet, {100, 30, 40}), -30);
  // The left end stops at x = 15, the middle of its hole, and keeps half of it, 50 pi. The right
  // end stops at x = 70, short of the hole that began at 75, so that hole is gone. What is left is
  // 55 long.
  EXPECT_NEAR(Area(ResultOf(*op)), 55 * 60 - 50 * std::numbers::pi, 0.001);

  ZavBody* fold = Skin(scene.Drilled(scene.Block(100, 60, 40), {{85, 30, 10}}), {{5, 5, 40}, {50, 0, 20}});
  const auto both = ZavCreateRiloShapeExtrapolOpe(factory, data, fold);
  both->AppendCell(EdgeNear(fold, {100, 30, 40}), -30);
  both->AppendCell(EdgeNear(fold, {100, 0, 20}), -15);
  // The top ends at x = 70 and so loses its hole, the front ends at x = 85, and the edge they
  // share must not force one length on both.
  EXPECT_NEAR(Area(ResultOf(*both)), 70 * 60 + 85 * 40, 0.001);
}

// Arcs of 15 around the old centres end where they meet the plane of the side.
TEST_F(SkinEdits, RoundCornersGrowUpToTheNextFace) {
  const ZavBody* block = scene.Filleted(scene.Block(100, 60, 40), {{0, 0, 20}, {0, 60, 20}}, 10);
  ZavBody* skin = Skin(block, {{50, 30, 40}, {0, 30, 20}});
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, skin);
  op->AppendCell({EdgeNear(skin, {50, 0, 40}), EdgeNear(skin, {100, 30, 40}), EdgeNear(skin, {50, 60, 40})}, 5);
  const ZavBody* longer = ResultOf(*op);
  ASSERT_TRUE(longer);
  // The wall keeps its 40 * 40 = 1600. The top would become 105 by 70, less what each arc leaves
  // out between x = 0 and x = 10: 150 - (10 * sqrt(125) + 225 * asin(2 / 3)) / 2 = 12.0039.
  EXPECT_NEAR(Area(longer), 1600 + 105 * 70 - 2 * 12.0039, 0.001);
  EXPECT_TRUE(IsValid(longer));
}

// Where rounds of two sizes meet, the kernel ends their patch in a point.
TEST_F(SkinEdits, GrowFarFromAPatchThatEndsInAPoint) {
  const ZavBody* block = scene.Filleted(scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 1), {{0, 30, 40}}, 2);
  ZavListPtrZavFace faces;
  block->GetAllFaces(faces);
  // Without the face at x = 100 the skin has its one opening there, at the far end from the patch
  // near x = 0 where the two rounds meet.
  faces.Remove(FaceAt(block, {100, 30, 20}));
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces), block);
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetBorderEdgeList(skin, border);
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, skin);
  op->AppendCell(ZavListPtrZavCell(border), 5);
  const ZavBody* longer = ResultOf(*op);
  ASSERT_TRUE(longer);
  // The border is the outline of the missing face. Its 200 lose 2 at the corner with radius 1 and
  // get an arc of pi / 2, and that length moves by 5 along the block.
  EXPECT_NEAR(Area(longer), Area(skin) + 5 * (198 + std::numbers::pi / 2), 0.001);
}

TEST_F(SkinEdits, ABorderReachesItsTargetThoughItIsNamedEdgeByEdge) {
  ZavBody *tube = Tube(), *target = scene.Block({-50, -50, 60}, {50, 50, 90});
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, tube);
  op->SetPropagationMode(1);
  // With propagation on, each half of the rim would bring the other along by itself. Naming both
  // with the same target must not count twice: the tube ends at 60, where the block begins.
  for (ZavEdge* edge : Rim(tube, 40)) op->AppendEdge(edge, target);
  EXPECT_NEAR(Area(ResultOf(*op)), 2 * std::numbers::pi * 10 * 60, 0.001);
}

TEST_F(SkinEdits, FoldsAreRoundedAndBevelledAndSharpAgain) {
  // The groove gives five strips in a row: top, wall, floor, wall and top. They meet in four
  // folds, of which three are worked on below.
  ZavBody* hat = Skin(scene.Cut(scene.Block(100, 60, 40), scene.Block({30, -1, 20}, {70, 61, 41})),
                      {{10, 30, 40}, {30, 30, 30}, {50, 30, 20}, {70, 30, 30}, {90, 30, 40}});
  const double area = (30 + 20 + 40 + 20 + 30) * 60;
  const ZavListPtrZavEdge folds{EdgeNear(hat, {30, 30, 40}), EdgeNear(hat, {30, 30, 20}), EdgeNear(hat, {70, 30, 20})};
  const auto bevel =
      ZavCreateRiloShapeChamferOpe(&scene.factory, &scene.topData, hat, folds, {}, ZavDynChamfer_TwoLengths, 4, 4);
  ASSERT_TRUE(ResultOf(*bevel));
  // A bevel of 4 and 4 puts sqrt(32) = 5.657 in place of 8 along each fold. The fillets below put
  // 2.5 pi in place of 10.
  EXPECT_NEAR(Area(bevel->GetResult()), area - 3 * (8 - std::sqrt(32)) * 60, 0.01);
  const auto fillet = ZavCreateRiloShapeFilletOpe(&scene.factory, &scene.topData, hat);
  ZavDynFilletRadius radius(5);
  // The three ribbons all refer to the one radius above, which stays alive until the run is over.
  for (ZavEdge* fold : folds) fillet->AppendRibbon(new ZavDynEdgeFilletRibbon({fold}, {&radius}));
  ZavBody* round = ResultOf(*fillet);
  ASSERT_TRUE(round);
  EXPECT_NEAR(Area(round), area - 3 * (10 - 2.5 * M_PI) * 60, 0.01);
  EXPECT_EQ(FaceCount(round), 8);
  const auto erase =
      ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, round, {FaceAt(round, {31.5, 30, 21.5})});
  ASSERT_TRUE(ResultOf(*erase));
  EXPECT_TRUE(erase->GetClosureSuccess());
  // The two walls on either side of the erased round run on until they meet again, so that fold is
  // sharp and two rounds are left.
  EXPECT_NEAR(Area(erase->GetResult()), area - 2 * (10 - 2.5 * M_PI) * 60, 0.01);
}

// What has no part in the gap stays, where nothing can close it and the default leaves it open.
// Two rows of three strips. The middle ones would reach a lid over the uneven border, which closes the skin meanwhile.
TEST_F(SkinEdits, FacesDoNotGrowWhereTheirNeighboursWere) {
  BRepBuilderAPI_MakePolygon bent(gp_Pnt(0, 0, 0), gp_Pnt(10, 0, 0.5), gp_Pnt(20, 0, 0.1), gp_Pnt(30, 0, -2.7));
  BRepBuilderAPI_Sewing rows;
  // Each pass draws the bent line out to another side of y = 0, which gives the two rows; the
  // sewing then joins them along that line.
  for (const double y : {-10, 10}) rows.Add(BRepPrimAPI_MakePrism(bent.Wire(), gp_Vec(0, y, 0)).Shape());
  rows.Perform();
  ZavBody* skin = ZavBodyOf(scene.factory, rows.SewedShape());
  ZavFace* middle = FaceAt(skin, {15, 5, 0.3});
  const auto erase =
      ZavCreateRiloShapeEraseFaceOpe(factory, data, skin, {FaceAt(skin, {5, 5, 0.25}), FaceAt(skin, {25, 5, -1.3})});
  const ZavBody* left = ResultOf(*erase);
  ASSERT_TRUE(left);
  // Only the end strips at y > 0 are named. Each lies in one plane with the strip next to it at y
  // < 0, and those go as well, so the two middle strips are all that is expected to remain.
  EXPECT_NEAR(Area(left), 2 * middle->GetArea(), 1e-6);

  const auto corner = ZavCreateRiloShapeEraseFaceOpe(factory, data, skin, ZavListPtrZavFace());
  corner->SetVertexToEraseList({VertexNear(skin, {10, 0, 0.5})});
  left = ResultOf(*corner);
  ASSERT_TRUE(left);
  EXPECT_NEAR(Area(left), 2 * FaceAt(skin, {25, 5, -1.3})->GetArea(), 1e-6) << "the faces around it go";
}

TEST_F(SkinEdits, StayWhereErasedSidesLeaveAGap) {
  ZavBody* hood = Skin(scene.Block(100, 60, 40), {{50, 30, 40}, {50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}});
  ZavBody* tray = Skin(scene.Block(100, 60, 40), {{50, 30, 0}, {50, 0, 20}, {50, 60, 20}, {0, 30, 20}, {100, 30, 20}});
  ZavBody* boss = scene.Joined(scene.Block(100, 60, 40), scene.Block({20, 20, 40}, {40, 40, 50}));
  // The whole of the block with its boss, except for the wall at x = 0.
  ZavBody* open = Skin(boss, {{50, 0, 20},
                              {50, 60, 20},
                              {100, 30, 20},
                              {50, 30, 0},
                              {70, 30, 40},
                              {20, 30, 45},
                              {40, 30, 45},
                              {30, 20, 45},
                              {30, 40, 45},
                              {30, 30, 50}});
  // The area is that of the faces left over, unchanged in size. For the block with the boss, front
  // and back give 8000, the right wall 2400, the floor 6000, the sides of the boss 800 and its top
  // 400. That boss stands apart once the top around it is gone, and still has to be kept.
  const struct {
    ZavBody* skin;
    std::vector<ZavMathPoint> erased;
    double area;
  } cases[] = {{hood, {{50, 0, 20}, {100, 30, 20}}, 6000 + 4000 + 2400},
               {tray, {{0, 30, 20}, {50, 30, 0}}, 2 * 4000 + 2400},
               {open, {{70, 30, 40}}, 17600}};
  for (const auto& [skin, erased, area] : cases) {
    ZavListPtrZavFace faces;
    for (const ZavMathPoint& at : erased) faces.Append(FaceAt(skin, at));
    const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, skin, faces);
    ASSERT_TRUE(ResultOf(*erase));
    // Leaving the gap is a success of the run, but the operator has to say that the closing did
    // not come about.
    EXPECT_FALSE(erase->GetClosureSuccess());
    EXPECT_NEAR(Area(erase->GetResult()), area, 0.01);
  }
}

// Bores that cross bring the kernel's own builder of parallel skins down.
TEST_F(SkinEdits, WithCrossingBoresSurviveAnErase) {
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{28, 21, 6}});
  // The cylinder starts at x = -1 and is 102 long, so it comes out of the block on both sides. At
  // y from 11 to 21 it crosses the upright bore, which takes up y from 15 to 27.
  const TopoDS_Shape bore = BRepPrimAPI_MakeCylinder(gp_Ax2({-1, 16, 25}, gp::DX()), 5, 102).Shape();
  ZavBody* open = scene.Cut(block, ZavBodyOf(scene.factory, bore));
  ZavListPtrZavFace faces;
  open->GetAllFaces(faces);
  // One half of the level bore is left out, so the skin is open inside and not only where a face
  // gets erased.
  faces.Remove({FaceAt(open, {60, 11, 25})});
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell(faces), open);
  const auto erase = ZavCreateRiloShapeEraseFaceOpe(&scene.factory, &scene.topData, skin, {FaceAt(skin, {50, 60, 20})});
  ASSERT_TRUE(ResultOf(*erase));
  EXPECT_NEAR(Area(erase->GetResult()), Area(skin) - 4000, 0.01);
}

TEST_F(SkinEdits, WallsOfSheetsLean) {
  ZavBody* sheet = Skin(scene.Block(100, 60, 40), {{50, 30, 0}, {100, 30, 20}});
  const auto lean =
      ZavCreateRiloShapeDraftFaceOpe(factory, data, sheet, {FaceAt(sheet, {100, 30, 20})}, std::atan(0.1));
  // The floor is the neutral face: the wall turns about the line they share, and the floor keeps
  // its 6000. A slope of 0.1 makes the wall's 40 longer by the factor sqrt(1 + 0.1^2).
  lean->SetNeutral({FaceAt(sheet, {50, 30, 0})});
  ASSERT_TRUE(ResultOf(*lean));
  EXPECT_NEAR(Area(lean->GetResult()), 6000 + 60 * 40 * std::sqrt(1.01), 0.01);
}

TEST_F(SkinEdits, EndsOfWiresMove) {
  const ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* line = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{EdgeNear(block, {50, 0, 0})}, block);
  for (const double length : {10., -10.}) {
    const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, line);
    // For a wire an end is named by its vertex, as a border edge is for a skin. The other end must
    // remain the same vertex, which is checked below.
    op->AppendCell(VertexNear(line, {100, 0, 0}), length);
    const ZavBody* result = ResultOf(*op);
    ASSERT_TRUE(result);
    EXPECT_NEAR(Length(result), 100 + length, 0.001);
    EXPECT_TRUE(result->Contains(VertexNear(line, {0, 0, 0})));
  }
  ZavBody* solid = scene.Block(100, 60, 40);
  ZavBody* edge = ZavfynBodyUtil::CreateBodyByExtract(ZavListPtrZavCell{EdgeNear(solid, {50, 0, 0})}, solid);
  const auto alone = ZavCreateRiloShapeExtrapolOpe(factory, data, edge);
  alone->AppendCell(VertexNear(edge, {0, 0, 0}), 10);
  EXPECT_NEAR(Length(ResultOf(*alone)), 110, 0.001) << "a single edge, in no wire";
  // An end that comes again in another list gets the new length.
  ZavVertex *start = VertexNear(line, {0, 0, 0}), *end = VertexNear(line, {100, 0, 0});
  const auto op = ZavCreateRiloShapeExtrapolOpe(factory, data, line);
  op->AppendCell(start, 10);
  // Replaces the 10 at the start, so that both ends lose 30 and 40 remain. With 25 for the start
  // alone the end keeps its -30: 100 + 25 - 30 = 95.
  op->AppendCell({start, end}, -30);
  EXPECT_NEAR(Length(ResultOf(*op)), 40, 0.001);
  op->AppendCell(start, 25);
  EXPECT_NEAR(Length(ResultOf(*op)), 95, 0.001);
}

TEST_F(SkinEdits, CornersAreRoundedEachWithItsOwnRadius) {
  ZavBody* sheet = Sheet();
  ZavBody* angle = Skin(scene.Cut(scene.Block(80, 80, 10), scene.Block({20, 20, -1}, {90, 90, 20})), {{10, 10, 10}});
  // A right corner loses r^2 * (1 - pi / 4), so a radius of 10 takes 21.46 from the 6000. The
  // corner of the angle points inwards, and there the same formula adds: 2800 + 7.726. Two radii
  // of 30 use up the whole side of 60 between them and are still allowed.
  const struct {
    ZavBody* skin;
    std::vector<std::pair<ZavMathPoint, double>> corners;
    double area;
  } cases[] = {{sheet, {{{100, 60, 40}, 10}}, 5978.540},
               {sheet, {{{100, 60, 40}, 2}, {{0, 60, 40}, 3}}, 5997.210},
               {sheet, {{{100, 60, 40}, 30}, {{100, 0, 40}, 30}}, 6000 - 2 * 900 * (1 - M_PI / 4)},
               {angle, {{{20, 20, 10}, 6}}, 2807.726}};
  for (const auto& [skin, corners, area] : cases) {
    SCOPED_TRACE(area);
    const auto op = ZavCreateRiloShapeCornerFaceOpe(factory, data, skin);
    for (const auto& [corner, radius] : corners) op->AppendVertex(VertexNear(skin, corner), radius);
    const ZavBody* rounded = ResultOf(*op);
    ASSERT_TRUE(rounded);
    EXPECT_FALSE(op->GetLastWarning());
    EXPECT_NEAR(Area(rounded), area, 0.001);
    EXPECT_EQ(FaceCount(rounded), 1);
    EXPECT_TRUE(IsValid(rounded));
  }
  const auto op = ZavCreateRiloShapeCornerFaceOpe(factory, data, sheet);
  ZavVertex *near = VertexNear(sheet, {100, 60, 40}), *far = VertexNear(sheet, {0, 60, 40});
  // The shorter side is 60 long, so a radius of 70 has no room. As the one corner asked for it
  // makes the run fail; once another one succeeds, it is named in a warning instead.
  op->AppendVertex(near, 70);
  EXPECT_FALSE(ResultOf(*op));
  EXPECT_EQ(op->GetLastErrorCells(), ZavListPtrZavCell{near});
  op->AppendVertex(far, 10);
  EXPECT_TRUE(ResultOf(*op));
  EXPECT_EQ(op->GetLastWarningCells(), ZavListPtrZavCell{near});
}

TEST_F(SkinEdits, CornersOfABallsPatchTakeAnyRadius) {
  ZavBody* piece = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(60, 0, 0.5, 0.6).Solid());
  ZavBody* patch = Skin(piece, {{56.2, 17.4, 11.9}});
  for (const double radius : {1.0, 1.3, 3.5}) {
    const auto op = ZavCreateRiloShapeCornerFaceOpe(factory, data, patch);
    op->AppendVertex(VertexNear(patch, {60, 0, 0}), radius);
    const ZavBody* rounded = ResultOf(*op);
    ASSERT_TRUE(rounded) << radius;
    // The patch is nearly flat at this scale, and its edges meet at a right angle in this corner,
    // so the formula for a flat corner holds to within 0.02. At a radius of 3.5 it gives 2.63.
    EXPECT_NEAR(Area(patch) - Area(rounded), radius * radius * (1 - M_PI / 4), 0.02);
  }
}

TEST_F(SkinEdits, AreDoneOnBothSidesOfAMirror) {
  ZavBody *sheet = Sheet(), *tube = Tube();
  // The operators are handed pointers to these, and being declared before them they live longer
  // than they do.
  ZavWumBaseServices across, above;
  across.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  above.AppendMirrorPlane(ZavMathPlane({0, 0, 20}, {0, 0, 1}));

  const auto corner = ZavCreateRiloShapeCornerFaceOpe(factory, data, sheet);
  corner->SetWumBaseServices(&across);
  for (const double radius : {10, 20}) {
    // In the second round the corner is known already and its radius changes from 10 to 20. The
    // mirrored corner at x = 0 has to follow, hence the factor of 2 below.
    corner->AppendVertex(VertexNear(sheet, {100, 60, 40}), radius);
    const ZavBody* rounded = ResultOf(*corner);
    ASSERT_TRUE(rounded);
    EXPECT_NEAR(Area(rounded), 6000 - 2 * radius * radius * (1 - M_PI / 4), 0.001);
  }
  const auto extend = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
  extend->SetWumBaseServices(&across);
  extend->AppendCell(EdgeNear(sheet, {100, 30, 40}), 10);
  const ZavBody* longer = ResultOf(*extend);
  ASSERT_TRUE(longer);
  EXPECT_NEAR(Area(longer), 120 * 60, 0.001);

  const auto parallel = ZavCreateRiloShapeParallelOpe(factory, data);
  parallel->SetWumBaseServices(&across);
  parallel->AppendEdges(sheet, {EdgeNear(sheet, {100, 30, 40})}, 10, 1, ZavListPtrZavCell{FaceAt(sheet, {50, 30, 40})});
  const ZavBody* curves = ResultOf(*parallel);
  ASSERT_TRUE(curves);
  // The line at x = 90 and its image at x = 10, each 60 long.
  EXPECT_NEAR(Length(curves), 120, 0.001);

  const auto fill = ZavCreateRiloShapeFillOpe(factory, data);
  fill->SetWumBaseServices(&above);
  fill->AppendEdgeSet({tube}, Rim(tube, 40), {0, 0});
  const ZavBody* lids = ResultOf(*fill);
  ASSERT_TRUE(lids);
  // The plane at z = 20 is halfway up the tube, so the lid at 40 has its image at the other end:
  // twice 100 pi.
  EXPECT_NEAR(Area(lids), 628.319, 0.001);
}

// What a record loads makes the same again; everything twice as large where that is asked.
TEST_F(SkinEdits, RecordsGiveTheSameAgain) {
  ZavBody *sheet = Sheet(), *tube = Tube();
  ZavEdge* end = EdgeNear(sheet, {100, 30, 40});
  auto close = ZavCreateRiloShapeCloseOperator(factory, data, tube, {tube->GetDomain(1)});
  auto fill = ZavCreateRiloShapeFillOpe(factory, data);
  fill->AppendEdgeSet({tube}, Rim(tube, 40), {1, 1});
  fill->SetFlatFaceMode(1);
  auto parallel = ZavCreateRiloShapeParallelOpe(factory, data);
  parallel->AppendEdges(sheet, {EdgeNear(sheet, {50, 0, 40})}, 10, 1, ZavListPtrZavCell{FaceAt(sheet, {50, 30, 40})});
  // A line on either side of the edge, so 200 in all for an edge of 100.
  parallel->SetBothSide(true);
  auto extend = ZavCreateRiloShapeExtrapolOpe(factory, data, sheet);
  extend->AppendCell(end, 10);
  // The left side has a target that ends at x = -30 and the right one a length of 10, which makes
  // 30 + 100 + 10 = 140 by 60.
  extend->AppendEdge(EdgeNear(sheet, {0, 30, 40}), scene.Block({-200, -10, 0}, {-30, 70, 90}));
  auto corner = ZavCreateRiloShapeCornerFaceOpe(factory, data, sheet);
  corner->AppendVertex(VertexNear(sheet, {100, 60, 40}), 10);
  auto singleExtend = ZavCreateRiloShapeSingleExtrapolOpe(factory, data, sheet);
  singleExtend->AppendEdges({end}, 10.);
  auto singleCorner = ZavCreateRiloShapeSingleCornerFaceOpe(factory, data, sheet);
  singleCorner->AppendVertices({VertexNear(sheet, {100, 60, 40})}, 10);

  using Edit = std::unique_ptr<ZavRiloShapeOperator>;
  const struct {
    const char* name;
    Edit edit;
    std::function<Edit(ZavMathStream&, double)> load;
    double (*measure)(const ZavBody*);
    double amount;
    // The power with which the measure follows the scale. At twice the size a volume becomes 8
    // times as large, an area 4 times and a length 2 times.
    int dimension;
  } cases[] = {
      {"close", std::move(close), ZavLoadRiloShapeClose, Volume, 12566.371, 3},
      {"fill", std::move(fill), ZavLoadRiloShapeFill, Area, 314.159, 2},
      {"parallel", std::move(parallel), ZavLoadRiloShapeParallel, Length, 200, 1},
      {"extend", std::move(extend), ZavLoadRiloShapeExtrapol, Area, 140 * 60, 2},
      {"corner", std::move(corner), ZavLoadRiloShapeCornerFace, Area, 5978.540, 2},
      {"extend one skin", std::move(singleExtend), ZavLoadRiloShapeSingleExtrapol, Area, 6600, 2},
      {"corner of one skin", std::move(singleCorner), ZavLoadRiloShapeSingleCornerFace, Area, 5978.540, 2},
  };
  for (const auto& [name, edit, load, measure, amount, dimension] : cases) {
    SCOPED_TRACE(name);
    ZavMathStream record;
    // The input is written before any run of this operator. Loading gets nothing but the record
    // and the scale, so the bodies, the chosen cells and settings such as the flat mode have to
    // come out of the record.
    edit->WriteInput(record);
    for (const double scale : {1., 2.}) {
      // Each scale reads the record through a reader of its own, from the start.
      RecordToRead stream(record);
      const Edit again = load(stream, scale);
      ASSERT_TRUE(again);
      const ZavBody* result = ResultOf(*again);
      ASSERT_TRUE(result);
      EXPECT_NEAR(measure(result), amount * std::pow(scale, dimension), 0.01);
    }
  }
}

}  // namespace
