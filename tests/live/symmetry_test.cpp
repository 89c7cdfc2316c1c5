// Edits on both sides of a plane of symmetry, and where such planes are found.

#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopoDS.hxx>
#include <gp_Ax1.hxx>
#include <numbers>

#include "FeatureValues.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepNavigator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavLiveBody.h"
#include "ZavManifoldEditor.h"
#include "ZavMathConstants.h"
#include "ZavRecognizerAdvBridges.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloSelectionAnalyzerOpe.h"
#include "ZavRiloShapeAutoMirrorOpe.h"
#include "ZavRiloShapeMathUtilities.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

using std::numbers::pi;

namespace {

// One corner is at the origin, so the sides lie at x = 0 and 100, y = 0 and 60, z = 0 and 40. The
// volume is 240000.
ZavBody* Block(Scene& scene) {
  return scene.Block(100, 60, 40);
}

}  // namespace

// The plane x = 50 maps the hole at x = 25 onto the one at x = 75. Just the first is picked, yet
// both have to change, first in radius and then in place.
TEST_F(FeatureValues, AreTheSameBeyondAMirror) {
  ZavBody* plate = Recognised(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}}));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  const auto editor = Edit(plate, {30, 30, 5}, &services);
  // The same editor runs twice with the smaller radius last, so the second run must also give back
  // material that the first one took.
  for (const double radius : {7, 6}) {
    ValueOf(*editor, Key::CylinderRadius)->SetValue(radius);
    ASSERT_EQ(editor->Run(), 0);
    // Two holes through a thickness of 10 take 2 * 10 * pi * r * r. If the far hole kept its
    // radius of 5, r = 7 would leave 60000 - 10 * pi * (49 + 25) instead.
    EXPECT_NEAR(Volume(editor->GetResult()), 60000 - 20 * pi * radius * radius, 0.01);
  }
  // This starts from the plate and not from the editor's result, so both holes still have radius
  // 5: 60000 - 20 * pi * 25 = 58429.204.
  const auto move =
      ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, plate, {FaceAt(plate, {30, 30, 5})},
                                         ZavMathTransformation(ZavMathVector(5, 0, 0)));
  move->SetDRepBehavior(&scene.behavior);
  move->SetWumBaseServices(&services);
  ASSERT_EQ(move->Run(), 0);
  EXPECT_NEAR(Volume(move->GetResult()), 58429.204, 0.01);
  // The volume does not tell where the holes are. The picked one goes from x = 25 to 30, which
  // puts its wall at 35. Its image goes the opposite way, from 75 to 70, so x = 75 changes from
  // its axis to its wall.
  for (const double x : {35, 75}) EXPECT_LE(FaceAt(move->GetResult(), {x, 30, 5})->Locate({x, 30, 5}), 0);
}

// Circles are split at other places on the other side.
TEST_F(FeatureValues, AreTheSameBeyondADiagonal) {
  ZavBody* plate = Recognised(scene.Drilled(scene.Block(60, 60, 10), {{20, 40, 5}, {40, 20, 5}}));
  ZavWumBaseServices services;
  // A normal of (1, -1, 0) through the origin gives the plane x = y. It swaps the two coordinates
  // and so takes the hole at (20, 40) to the one at (40, 20).
  services.AppendMirrorPlane(ZavMathPlane({0, 0, 0}, {1, -1, 0}));
  const auto editor = Edit(plate, {25, 40, 5}, &services);
  ValueOf(*editor, Key::CylinderRadius)->SetValue(6);
  ASSERT_EQ(editor->Run(), 0);
  EXPECT_NEAR(Volume(editor->GetResult()), 36000 - 720 * pi, 0.01);
}

// One side has a pocket that the other one lacks.
TEST_F(FeatureValues, AndMovesReachSidesThatDifferWithin) {
  // The pocket is 10 deep and 20 by 20 wide, open at x = 100. The tool reaches to 101, past the
  // side, so that no face of it coincides with the side it opens.
  ZavBody* block = scene.Cut(Block(scene), scene.Block({90, 20, 10}, {101, 40, 30}));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({50, 0, 0}, {1, 0, 0}));
  for (const auto& [x, way] : {std::pair{0, -10}, {100, 10}}) {
    // Either side is picked in turn and moved outwards by 10. At y = 10 the point misses the
    // pocket, which begins at y = 20. Adding 0.0 turns the int into a double, as braces do not
    // allow that narrowing for a variable.
    const auto move = ZavCreateRiloShapeTransformFaceOpe(&scene.factory, &scene.topData, block,
                                                         {FaceAt(block, {x + 0.0, 10, 20})}, By(way, 0));
    move->SetDRepBehavior(&scene.behavior);
    move->SetWumBaseServices(&services);
    ASSERT_EQ(move->Run(), 0);
    // With both sides moved the block is 120 long, or 288000. The pocket's floor stays at x = 90,
    // so it is now 20 deep and takes 8000. Moving just one side would leave 260000 or 256000.
    EXPECT_NEAR(Volume(move->GetResult()), 280000, 0.01) << x;
  }
}

// The fillets run along x at y = 0 and y = 60, and the plane y = 30 maps one onto the other. A
// radius set at one place along the picked fillet has to turn up at the same x on both.
TEST_F(FeatureValues, AlongAFilletReachItsMirrorImage) {
  ZavBody* body = Recognised(scene.Filleted(Block(scene), {{50, 0, 40}, {50, 60, 40}}, 5));
  ZavWumBaseServices services;
  services.AppendMirrorPlane(ZavMathPlane({0, 30, 0}, {0, 1, 0}));
  for (const auto& [x, radius] : {std::pair{100, 8}, {25, 3}}) {
    SCOPED_TRACE(x);
    // A fillet of radius 5 has its middle at 5 - 5 / sqrt(2) = 1.46 from either side, hence y =
    // 1.4 and z = 38.6. The mirrored point is at y = 60 - 1.4 = 58.6.
    const auto editor = Edit(body, {50, 1.4, 38.6}, &services);
    ZavManifoldHValue* there = RadiusAt(*editor, x);
    ASSERT_TRUE(there);
    there->SetValue(radius);
    there->SetActive(true);
    ASSERT_EQ(editor->Run(), 0) << editor->GetLastErrorText();
    // The next pass edits this result, so the radius of 3 at x = 25 is set on a fillet that
    // already varies towards 8 at x = 100.
    body = editor->GetResult();
    for (const double y : {1.4, 58.6}) {
      // No services are passed here: both fillets are read as they are in the body, without help
      // from the plane.
      const auto next = Edit(body, {50, y, 38.6});
      ASSERT_TRUE(RadiusAt(*next, x));
      EXPECT_NEAR(RadiusAt(*next, x)->GetValue(), radius, 1e-3) << y;
    }
  }
}

TEST(PlaneOfSymmetry, StandsBetweenWhatIsPicked) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{25, 20, 5}, {75, 20, 5}});
  const ZavRiloMirrorUtilities utilities({block});
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, block, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  ZavLiveBody& live = *recogniser->GetResult()->GetLiveBody();
  const auto face = [&](double x, double y, double z) { return FaceAt(block, {x, y, z}); };
  // An origin is any point that the plane must contain, and a normal may point either way. A
  // normal of zero length marks a selection that has no plane. For the corner, the sides x = 0 and
  // y = 0 have two bisectors, and the one through the block, x = y, is expected.
  const struct {
    const char* name;
    ZavListPtrZavCell picked;
    ZavMathPoint origin;
    ZavMathVector normal;
  } cases[] = {{"opposite sides", {face(0, 30, 20), face(100, 30, 20)}, {50, 30, 20}, {1, 0, 0}},
               {"sides of a corner", {face(0, 30, 20), face(50, 0, 20)}, {15, 15, 20}, {1, -1, 0}},
               {"top and a corner below", {face(50, 50, 40), VertexNear(block, {0, 0, 0})}, {0, 0, 20}, {0, 0, 1}},
               {"holes", {face(30, 20, 20), face(80, 20, 20)}, {50, 20, 20}, {1, 0, 0}},
               {"an edge", {EdgeNear(block, {50, 0, 0})}, {}, {}}};
  for (const auto& [name, picked, origin, normal] : cases) {
    SCOPED_TRACE(name);
    // This starts with a plane that no case expects, so that a failed search can be seen to leave
    // it untouched.
    ZavMathPlane plane({1, 2, 3}, {0, 1, 0});
    const HRESULT found = utilities.ComputePlaneOfSymmetry(picked, plane);
    EXPECT_EQ(found, normal.Norm() > 0 ? S_OK : E_FAIL);
    EXPECT_EQ(utilities.CheckPlaneOfSymmetryInput(picked), found);
    ZavListPtrZavCellManifold manifolds;
    ZavMathPlane same;
    // The same selection is asked for again as manifolds of the recognised body, and must give the
    // same verdict and plane. Cells that share a manifold add it once.
    for (ZavCell* cell : picked) manifolds.AppendIfAbsent(live.RequireCellManifold(cell));
    EXPECT_EQ(utilities.ComputePlaneOfSymmetry(manifolds, same), found);
    if (found != S_OK) {
      EXPECT_EQ(plane.GetOrigin(), ZavMathPoint(1, 2, 3));
      continue;
    }
    EXPECT_NEAR(plane.DistanceTo(origin), 0, 1e-6);
    EXPECT_NEAR(normal.Cross(plane.GetNormal()).Norm(), 0, 1e-6);
    EXPECT_TRUE(ZavRiloShapeMathUtilities::AreSamePlane(plane, same));
  }
}

TEST(PlaneOfSymmetry, StandsBetweenFacesThatLeanOrHaveNoSide) {
  Scene scene;
  gp_Trsf lean;
  // The plate is tilted about a diagonal axis, so neither its faces nor the plane between them is
  // square to the coordinate axes.
  lean.SetRotation(gp_Ax1(gp::Origin(), gp_Dir(1, 1, 0)), 0.6);
  const TopoDS_Shape triangle = BRepBuilderAPI_MakePolygon({0, 0, 0}, {40, 0, 0}, {0, 30, 0}, true).Wire();
  const gp_Vec thick(0, 0, 10);
  ZavBody* plate = ZavBodyOf(
      scene.factory,
      BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(TopoDS::Wire(triangle)).Face(), thick).Shape().Moved(lean));
  // The point is given as on the upright plate and tilted along with it. (10, 10) is inside the
  // triangle, as 10 / 40 + 10 / 30 is less than 1.
  const auto leaning = [&](double z) {
    const gp_Pnt at = gp_Pnt(10, 10, z).Transformed(lean);
    return FaceAt(plate, {at.X(), at.Y(), at.Z()});
  };
  ZavMathPlane plane, side;
  ASSERT_EQ(ZavRiloMirrorUtilities({plate}).ComputePlaneOfSymmetry({leaning(0), leaning(10)}, plane), S_OK);
  for (const double z : {0, 10}) {
    ASSERT_TRUE(leaning(z)->GetSurface()->GetPlane(side));
    // The faces are 10 apart, so a point that is 5 from both of their planes lies halfway between
    // them.
    EXPECT_NEAR(side.DistanceTo(plane.GetOrigin()), 5, 1e-6);
  }
  // The middle of the side is as high as the floor: either half of it does.
  ZavBody* drilled = scene.Cut(scene.Block(100, 60, 40), scene.Cylinder(50, 30, 5, 20, 20));
  const ZavListPtrZavCell picked{FaceAt(drilled, {0, 30, 20}), FaceAt(drilled, {50, 30, 20})};
  ASSERT_EQ(ZavRiloMirrorUtilities({drilled}).ComputePlaneOfSymmetry(picked, plane), S_OK);
  // The side x = 0 and the floor z = 20 meet in a line through (0, 30, 20). Both of their
  // bisectors contain that line and have normals with x and z parts of equal size, so the signs
  // are left open.
  EXPECT_NEAR(std::abs(plane.GetNormal().GetX()), std::abs(plane.GetNormal().GetZ()), 1e-9);
  EXPECT_NEAR(plane.DistanceTo({0, 30, 20}), 0, 1e-6);
}

TEST(PlaneOfSymmetry, MapsFacesWhoseBordersAreDividedElsewhere) {
  Scene scene;
  ZavBody* plate = scene.Block(100, 60, 40);
  // The holes overlap in pairs, so the border they leave in the top and bottom consists of arcs of
  // two circles. Under x = 50, 25 goes to 75 and 29 to 71, so each face is its own image.
  for (const auto& [x, y] : {std::pair(25, 30), {29, 34}, {75, 30}, {71, 34}})
    plate = scene.Cut(plate, scene.Cylinder(x, y, 6, 60, -5));
  const ZavRiloMirrorUtilities utilities({plate});
  for (const double z : {0, 40}) {
    ZavFace* face = FaceAt(plate, {50, 10, z});
    EXPECT_EQ(utilities.GetSymmetricFace(face, {{50, 30, 20}, {1, 0, 0}}), face);
    EXPECT_EQ(utilities.GetSymmetricCell(face, {{50, 30, 20}, {1, 0, 0}}), face);
    // Under y = 30 the hole at (29, 34) would have to be at (29, 26), where there is none, so the
    // face has no image although its outline would fit.
    EXPECT_EQ(utilities.GetSymmetricFace(face, {{50, 30, 20}, {0, 1, 0}}), nullptr);
  }
}

// The halves of the two holes do not lie mirrored.
TEST(PlaneOfSymmetry, MapsHolesBesideADiagonal) {
  Scene scene;
  ZavBody* plate = scene.Block(80, 80, 20);
  for (const auto& [x, y] : {std::pair(60, 20), {20, 60}}) plate = scene.Cut(plate, scene.Cylinder(x, y, 8, 60, -5));
  const ZavRiloMirrorUtilities utilities({plate});
  // The offset (4.8, 6.4) has length 8, so the point is on the wall of the hole. The plane is x =
  // y, which takes it to (26.4, 64.8) on the other hole, and the face returned must contain that
  // point.
  const ZavFace* image = utilities.GetSymmetricFace(FaceAt(plate, {60 + 4.8, 20 + 6.4, 10}), {{40, 40, 0}, {1, -1, 0}});
  ASSERT_TRUE(image);
  EXPECT_NE(image->Locate({20 + 6.4, 60 + 4.8, 10}), 1) << "it lies elsewhere";
}

// A later call of SetBodiesInSession replaces the bodies given before, whether by an earlier call
// or at creation, but the main body stays. The three blocks share the place (0, 5, 5), so a face
// has to be found by what it is and not by where it lies.
TEST(PlaneOfSymmetry, IsSoughtInWhatIsOpenNow) {
  Scene scene;
  ZavBody *one = scene.Block(10, 10, 10), *other = scene.Block(20, 10, 10), *main = scene.Block(30, 10, 10);
  const auto sides = ZavCreateRiloMirrorUtilities();
  sides->SetBodiesInSession({one});
  sides->SetBodiesInSession({other});
  EXPECT_EQ(sides->GetBody(FaceAt(one, {0, 5, 5})), nullptr);
  EXPECT_EQ(sides->GetBody(FaceAt(other, {0, 5, 5})), other);
  const auto around = ZavCreateRiloMirrorUtilities(main, {one});
  around->SetBodiesInSession({other});
  EXPECT_EQ(around->GetBody(FaceAt(main, {0, 5, 5})), main);
  EXPECT_EQ(around->GetBody(FaceAt(one, {0, 5, 5})), nullptr);
}

TEST(PlaneOfSymmetry, ShowsWhatItCovers) {
  Scene scene;
  ZavBody* block = scene.Drilled(scene.Block(100, 60, 40), {{25, 20, 5}});
  const auto sides = ZavCreateRiloMirrorUtilities(block);
  ZavListPtrZavCell covered, without;
  sides->GetSymmetricCells(ZavMathPlane({50, 0, 0}, {1, 0, 0}), covered, &without);
  EXPECT_TRUE(covered.Contains(FaceAt(block, {0, 30, 20})));
  EXPECT_FALSE(covered.Contains(FaceAt(block, {50, 50, 40}))) << "its hole has no image";
  // This edge crosses the plane at its middle and is its own image, so it counts as covered.
  EXPECT_TRUE(covered.Contains(EdgeNear(block, {50, 60, 40})));
  EXPECT_TRUE(without.Contains(EdgeNear(block, {25, 25, 40})));

  const ZavMathPlane middle({50, 0, 0}, {1, 0, 0});
  ZavListPtrZavFace faces;
  ZavListPtrZavVertex corners;
  sides->GetAllSymmetricFaces(middle, faces);
  sides->GetAllSymmetricVertices(middle, corners);
  EXPECT_EQ(faces.Size(), 6) << "the ends, and twice the sides that it cuts; not the top, the bottom and the hole";
  EXPECT_EQ(corners.Size(), 8);
  ZavListPtrZavCell images;
  sides->GetSymmetricCellList({FaceAt(block, {0, 30, 20}), FaceAt(block, {30, 20, 20})}, middle, images);
  // The images keep the order of the cells asked for, and a cell without one, here the wall of the
  // hole, leaves a null in its place. Callers can match both lists by index but must expect nulls.
  EXPECT_TRUE(images == ZavListPtrZavCell({FaceAt(block, {100, 30, 20}), nullptr}));
}

TEST(PlaneOfSymmetry, OfWholeBodiesAreSquareToEachOther) {
  Scene scene;
  ZavBody *block = scene.Block(100, 60, 40), *cube = scene.Block(10, 10, 10);
  // In the lopsided body the hole and the rounded upright edge spoil the planes across x and y,
  // which leaves z = 20. For one side, the planes pass through the middle of that face and not of
  // the block.
  const struct {
    const char* name;
    ZavBody* body;
    ZavListPtrZavFace faces;
    std::vector<ZavMathPlane> planes;
  } cases[] = {{"block", block, {}, {{{50, 30, 20}, {1, 0, 0}}, {{50, 30, 20}, {0, 1, 0}}, {{50, 30, 20}, {0, 0, 1}}}},
               {"cube", cube, {}, {{{5, 5, 5}, {1, 0, 0}}, {{5, 5, 5}, {0, 1, 0}}, {{5, 5, 5}, {0, 0, 1}}}},
               {"lopsided",
                scene.Filleted(scene.Drilled(block, {{20, 20, 5}}), {{100, 0, 20}}, 3),
                {},
                {{{50, 30, 20}, {0, 0, 1}}}},
               {"one side", block, {FaceAt(block, {0, 30, 20})}, {{{0, 30, 20}, {0, 1, 0}}, {{0, 30, 20}, {0, 0, 1}}}}};
  for (const auto& [name, body, faces, planes] : cases) {
    SCOPED_TRACE(name);
    const auto op = ZavCreateRiloShapeAutoMirrorOpe(&scene.factory, &scene.topData, body, faces);
    ASSERT_EQ(op->Run(), 0);
    const auto found = op->GetPlaneOfSymmetryList();
    // Each expected plane must occur exactly once, so neither a missing nor a repeated one passes.
    for (const ZavMathPlane& plane : planes)
      EXPECT_EQ(
          std::count_if(found.begin(), found.end(),
                        [&](const ZavMathPlane& each) { return ZavRiloShapeMathUtilities::AreSamePlane(each, plane); }),
          1);
    // A cube is also symmetric about its diagonal planes. The limit of three keeps those out of
    // the list.
    EXPECT_LE(found.size(), 3u);
    ZavMathPlane only;
    // A single plane is handed out just when there is no choice, which here holds for the lopsided
    // body alone.
    EXPECT_EQ(op->GetPlaneOfSymmetry(only), planes.size() == 1);
    EXPECT_EQ(ZavRiloMirrorUtilities({body}).ComputePlaneOfSymmetryList(faces).size(), found.size());
    // The bridge is given a body but no faces, so it can be compared just where the whole body was
    // searched.
    if (!faces.IsEmpty()) continue;
    EXPECT_EQ(ZavCreateRiloMirrorUtilitiesAdvBridge(*body)->ComputePlaneOfSymmetryList().size(), found.size());
  }
}

// As older configurations look for it: of two planes the one that more pairs of faces agree on.
TEST(PlaneOfSymmetry, OfAWholeBodyCanBeVotedFor) {
  // Declared first, this is destroyed last, so the setting holds for everything below.
  const ZavScopedSwitch voting = ZavScopedSwitch::Level(65, 2);
  Scene scene;
  // The hole is midway along x but off the middle of y, and the fillet runs along x at the bottom.
  // That leaves x = 50 as the true plane, while the ends of the block would still fit others.
  ZavBody* body = scene.Filleted(scene.Drilled(scene.Block(100, 60, 40), {{50, 20, 5}}), {{50, 0, 0}}, 3);
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  for (ZavBody* each : {body, recogniser->GetResult()}) {
    const auto op = ZavCreateRiloShapeAutoMirrorOpe(&scene.factory, &scene.topData, each);
    ASSERT_EQ(op->Run(), 0);
    ZavMathPlane plane, picked;
    ASSERT_TRUE(op->GetPlaneOfSymmetry(plane));
    EXPECT_TRUE(ZavRiloShapeMathUtilities::AreSamePlane(plane, ZavMathPlane({50, 0, 0}, {1, 0, 0})));
    // One picked face is enough here: the hole at (50, 20) spoils the top's symmetry across y and
    // leaves the same plane as for the whole body.
    EXPECT_EQ(ZavRiloMirrorUtilities({each}).ComputePlaneOfSymmetry({FaceAt(each, {50, 50, 40})}, picked), S_OK);
    EXPECT_TRUE(ZavRiloShapeMathUtilities::AreSamePlane(plane, picked));
  }
}

TEST(Selection, TellsWhatCanBeDoneWithIt) {
  Scene scene;
  ZavBody* round = scene.Filleted(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  const auto recogniser =
      ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, round, ZavDRepBehavior::DirectEditing);
  ASSERT_EQ(recogniser->Run(), 0);
  // The cells below are picked from the recognised body, as it is the one handed to the analyzer
  // with them.
  round = recogniser->GetResult();
  ZavListPtrZavFace all;
  round->GetAllFaces(all);
  // The results are listed in the order move, draft, fillet, chamfer. S_FALSE says that a service
  // does not apply. It still passes SUCCEEDED, so the codes have to be compared exactly.
  const struct {
    const char* name;
    ZavListPtrZavCell picked;
    HRESULT move, draft, fillet, chamfer;
  } cases[] = {{"edge", {EdgeNear(round, {50, 60, 40})}, S_OK, S_FALSE, S_OK, S_OK},
               {"edge of a fillet", {EdgeNear(round, {50, 5, 40})}, S_FALSE, S_FALSE, S_FALSE, S_FALSE},
               {"all faces", all, S_OK, S_OK, S_FALSE, S_FALSE},
               {"side", {FaceAt(round, {100, 30, 20})}, S_OK, S_OK, S_FALSE, S_FALSE},
               {"fillet", {FaceAt(round, {50, 1.46, 38.54})}, S_FALSE, S_OK, S_FALSE, S_FALSE},
               {"corner", {VertexNear(round, {100, 60, 40})}, S_OK, S_FALSE, S_FALSE, S_FALSE}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    const auto analyzer = ZavCreateRiloSelectionAnalyzer(&scene.factory, &scene.topData);
    // Before a selection is added and run the answer is E_FAIL, which differs from the S_FALSE of
    // a finished analysis.
    EXPECT_EQ(analyzer->IsMoveWorkable(), E_FAIL);
    ASSERT_EQ(analyzer->Append(round, each.picked), S_OK);
    ASSERT_EQ(analyzer->Run(), 0);
    HRESULT move, draft, fillet, chamfer;
    analyzer->GetWorkableServices(&move, &draft, &fillet, &chamfer);
    EXPECT_EQ((std::array{move, draft, fillet, chamfer}),
              (std::array{each.move, each.draft, each.fillet, each.chamfer}));
  }
}
