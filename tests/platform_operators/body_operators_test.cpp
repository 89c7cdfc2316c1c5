/*
 * Runs the body operators on small solids whose volumes, areas and face counts can be worked out
 * by hand. The fixture holds a block of 100 x 60 x 40, so 240000 in volume, and a scene that makes
 * further bodies and supplies factory and journal. A test creates an operator, gives it bodies or
 * faces, runs it and reads the result. Faces are picked by a point on them, and comparing face
 * pointers tells whether an operator kept a face or made a new one.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Solid.hxx>
#include <numbers>

#include "FaceGraph.h"
#include "NormalFormKernel.h"
#include "ReintersectKernel.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavCloseOperator.h"
#include "ZavDisconnectOneCellOnly.h"
#include "ZavDynBoolean.h"
#include "ZavEdgeCurveQuality.h"
#include "ZavJexMultiBodyMergerOpe.h"
#include "ZavMathBox.h"
#include "ZavNewTopAssemble.h"
#include "ZavRelimitByVolume.h"
#include "ZavShellOperator.h"
#include "ZavThick.h"
#include "ZavTopClashOperator.h"
#include "ZavTopFaceReplaceSurface.h"
#include "ZavTopHealOperator.h"
#include "ZavTopMoveFaces.h"
#include "ZavTopOpInError.h"
#include "ZavTopRemoveFaceG1G2OpeBridge.h"
#include "ZavTopSimplify.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"

using testing::ElementsAre;

namespace {

// Owns the operator and destroys it on return, so callers use the body after its operator is gone.
// The body may be null, which some tests expect; a failed run is noted but does not stop the
// caller.
ZavBody* ResultOf(std::unique_ptr<ZavTopOperator> op) {
  EXPECT_EQ(op->Run(), 0);
  return op->GetResult();
}

class BodyOperators : public testing::Test {
 protected:
  ZavBody* Combined(ZavDynBooleanType type, ZavBody* a, ZavBody* b) {
    return ResultOf(ZavCreateDynBoolean(&scene.factory, &scene.topData, type, a, b));
  }
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
};

// The hole is wider than its edges tell.
TEST_F(BodyOperators, HealingClosesGapsOnTheSurfacesThatAreThere) {
  // The edges stay at radius 5, so the gap is 5.004 - 5 = 0.004, which the edge tolerance of 0.005
  // set below covers.
  constexpr double Radius = 5.004;
  ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 20), {{50, 30, 5}});
  const TopoDS_Shape shape = ZavShapeOf(*drilled);
  const BRep_Builder builder;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) {
    TopLoc_Location place;
    const auto wall =
        Handle(Geom_CylindricalSurface)::DownCast(BRep_Tool::Surface(TopoDS::Face(face.Current()), place));
    if (wall.IsNull()) continue;
    // Changes the surface in place, through the handle the face shares. The curves of the edges
    // are not touched, and this opens the gap.
    wall->SetRadius(Radius);
    for (TopExp_Explorer edge(face.Current(), TopAbs_EDGE); edge.More(); edge.Next())
      builder.UpdateEdge(TopoDS::Edge(edge.Current()), 0.005);
  }
  const std::string file = testing::TempDir() + "wide_hole.brep";
  BRepTools::Write(shape, file.c_str());
  ZavBody* gaping = scene.Read(file);
  const auto gapOf = [](const ZavBody* body, ZavListPtrZavEdge& edges) {
    double gap = 0;
    body->GetAllEdges(edges);
    for (const ZavEdge* edge : edges) gap = std::max(gap, ZavEdgeCurveQuality::GetMaximumGap(*edge, *body));
    return gap;
  };
  ZavListPtrZavEdge edges, healed;
  EXPECT_NEAR(gapOf(gaping, edges), 0.004, 1e-6);
  auto op = ZavCreateTopHealOperator(&scene.factory, &scene.topData, gaping);
  op->AddEdges(edges);
  const ZavBody* result = ResultOf(std::move(op));
  ASSERT_TRUE(result);
  EXPECT_LT(gapOf(result, healed), 1e-6);
  EXPECT_NEAR(Volume(result), 120000 - std::numbers::pi * Radius * Radius * 20, 0.001);
}

// What a whole boss is taken off for must not be longer than its own bore is deep.
TEST_F(BodyOperators, AHollowDoesNotGrowThroughItsWalls) {
  // A flange of radius 40 and height 5 carries a boss of radius 20 up to z = 40, and a bore of
  // radius 16 goes 36 deep from below. Without the boss only 5 of height remain, so the bore would
  // come out at the top and the removal has to be refused.
  ZavBody* cup =
      scene.Cut(scene.Joined(scene.Cylinder(0, 0, 40, 5), scene.Cylinder(0, 0, 20, 40)), scene.Cylinder(0, 0, 16, 36));
  const auto op = ZavCreateTopRemoveFaceG1G2OpeBridge(
      &scene.factory, &scene.topData, cup,
      {FaceAt(cup, {0, 20, 20}), FaceAt(cup, {0, -20, 20}), FaceAt(cup, {0, 0, 40})});
  op->SetForNow();
  EXPECT_THROW(op->Run(), ZavTopOpInError);
}

}  // namespace

TEST_F(BodyOperators, CombineBodies) {
  // The pin of radius 10 stands 20 out of the block. Its inner part is pi * 100 * 40 = 12566.371
  // and its outer part 6283.185; the three volumes follow from these and 240000.
  ZavBody* pin = scene.Cylinder(50, 30, 10, 60);
  EXPECT_NEAR(Volume(Combined(ZavDynBooleanType::Union, block, pin)), 246283.185, 0.01);
  EXPECT_NEAR(Volume(Combined(ZavDynBooleanType::Difference, block, pin)), 227433.629, 0.01);
  EXPECT_NEAR(Volume(Combined(ZavDynBooleanType::Intersection, block, pin)), 12566.371, 0.01);
  EXPECT_EQ(Combined(ZavDynBooleanType::Difference, scene.Cylinder(50, 30, 10, 30), block), nullptr)
      << "nothing is left";
  // Both blocks end at x = 100, so all they have in common is a face of 60 x 40 = 2400, which
  // comes back as a skin.
  ZavBody* beside = scene.Block({100, 0, 0}, {120, 60, 40});
  const ZavBody* wall = Combined(ZavDynBooleanType::Intersection, block, beside);
  EXPECT_TRUE(wall->IsSurfacic());
  EXPECT_NEAR(Area(wall), 2400, 0.01);
  EXPECT_EQ(ZavCreateDynBoolean(&scene.factory, nullptr, ZavDynBooleanType::Union, block, nullptr), nullptr);
}

TEST_F(BodyOperators, MergeWhatTouchesAndKeepTheRestApart) {
  // The first two share the plane x = 100, the third stands alone: 240000 + 48000 + 1000 = 289000
  // in two domains.
  const ZavListPtrZavBody bodies{block, scene.Block({100, 0, 0}, {120, 60, 40}),
                                 scene.Block({200, 0, 0}, {210, 10, 10})};
  const auto merger = ZavCreateJexMultiBodyMergerOpe(&scene.factory, &scene.topData, bodies);
  merger->Run();
  EXPECT_NEAR(Volume(merger->GetResult()), 289000, 0.01);
  EXPECT_EQ(merger->GetResult()->GetNbDomains(), 2);
  // Merged, the touching blocks are one box of 6 faces, and the third block adds 6. With
  // simplification off, each of the two keeps its 5 outer faces, which makes 10 + 6 = 16.
  EXPECT_EQ(FaceCount(merger->GetResult()), 12);
  merger->SetSimplificationBetweenVolums(false);
  merger->Run();
  EXPECT_EQ(FaceCount(merger->GetResult()), 16) << "the seams stay";
}

TEST_F(BodyOperators, TellWhereBodiesMeet) {
  ZavBody* beside = scene.Block({100, 0, 0}, {120, 60, 40});
  const auto clash = ZavCreateTopClashOperator(&scene.factory, &scene.topData, block, beside);
  clash->Run();
  EXPECT_TRUE(clash->IsClashing());
  ZavListPtrZavCell touched;
  ZavfynJournalUtil::OriginalCellListFromNoKeep(&scene.journal, touched);
  EXPECT_TRUE(touched.Contains(FaceAt(block, {100, 30, 20})) ||
              clash->GetResult()->Contains(FaceAt(block, {100, 30, 20})));
  EXPECT_FALSE(touched.Contains(FaceAt(block, {0, 30, 20})));
  const auto apart = ZavCreateTopClashOperator(&scene.factory, nullptr, block, scene.Block({101, 0, 0}, {120, 60, 40}));
  apart->Run();
  EXPECT_FALSE(apart->IsClashing());

  // By default the part outside the limiting body is kept: of the pin nothing, of the block from
  // 100 to 120 the piece beyond 110, which is 10 x 60 x 40 = 24000.
  EXPECT_EQ(ResultOf(ZavCreateRelimitByVolume(&scene.factory, nullptr, scene.Cylinder(50, 30, 10, 40), block)),
            nullptr);
  EXPECT_NEAR(Volume(ResultOf(ZavCreateRelimitByVolume(&scene.factory, nullptr, beside, scene.Block(110, 60, 40)))),
              24000, 0.01);
}

TEST_F(BodyOperators, RemoveFacesAndNameThoseThatCannotGo) {
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  ZavFace* fillet = FaceAt(round, {50, 1.5, 38.5});
  EXPECT_NEAR(Volume(ResultOf(ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, &scene.topData, round, {fillet}))),
              240000, 0.01);

  // The neighbours of this side are two pairs of parallel planes, which cannot be extended until
  // they close the gap.
  ZavFace* side = FaceAt(round, {50, 60, 20});
  const auto refused = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, nullptr, round, {side});
  EXPECT_THROW(refused->Run(), ZavTopOpInError);
  ZavListPtrZavFace left;
  refused->GetNotRemovedFaces(left);
  EXPECT_THAT(left, ElementsAre(side));
}

// Free forms beside a gap may be described anew, so that they reach further.
TEST_F(BodyOperators, AHoleLeavesFreeFormsFurtherOffAsTheyAre) {
  const double inside = 8 - 8 / std::numbers::sqrt2;
  const ZavMathPoint onRound(inside, inside, 20);
  const ZavBody* plain = scene.Cut(scene.Filleted(block, {{0, 0, 20}}, 8), scene.Cylinder(50, 30, 5, 60));
  const TopoDS_Face& round = ZavFaceOf(*FaceAt(plain, onRound));
  double u1, u2, v1, v2;
  BRepTools::UVBounds(round, u1, u2, v1, v2);
  // A cylinder has no end along its axis, and the conversion needs a bounded surface, so it is
  // first trimmed to the range of the face.
  const Handle(Geom_Surface) piece = new Geom_RectangularTrimmedSurface(BRep_Tool::Surface(round), u1, u2, v1, v2);
  ZavBody* drilled = ZavBodyOf(
      scene.factory, ReplaceSurfaces(ZavShapeOf(*plain), {{round, GeomConvert::SurfaceToBSplineSurface(piece)}}).shape);
  const ZavBody* result = ResultOf(ZavCreateTopRemoveFaceG1G2OpeBridge(
      &scene.factory, &scene.topData, drilled, {FaceAt(drilled, {50, 35, 20}), FaceAt(drilled, {50, 25, 20})}));
  EXPECT_NEAR(Volume(result), Volume(plain) + 40 * 25 * std::numbers::pi, 0.1);
  // The same pointer on both sides shows that the free form was passed on, not rebuilt.
  EXPECT_EQ(FaceAt(result, onRound), FaceAt(drilled, onRound));
}

TEST_F(BodyOperators, GiveFacesAnotherPlace) {
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {100, 30, 20});
  const auto replace = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, &scene.topData, block);
  replace->Append(top, scene.factory.CreatePlane(ZavMathPlane({0, 0, 50}, {0, 0, 1})));
  replace->Run();
  EXPECT_NEAR(Volume(replace->GetResult()), 300000, 0.01);
  EXPECT_EQ(FaceAt(replace->GetResult(), {50, 30, 0}), FaceAt(block, {50, 30, 0})) << "untouched";

  const auto some = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, &scene.topData, block);
  // With this set, the run goes through and lists the faces that cannot reach their new surface.
  // The sphere spans x = 490 to 510, out of reach for the side at x = 100.
  some->SetMayLeaveSome(true);
  some->Append(top, top->GetSurface());
  some->Append(side, scene.factory.CreateSphere({{500, 0, 0}, {0, 0, 1}}, 10));  // far away
  some->Run();
  EXPECT_EQ(some->GetFacesLeft(), ZavListPtrZavFace{side});

  ZavThick thick(&scene.factory, nullptr, block);
  thick.Append({top}, 10);
  thick.Append({side}, -10);
  thick.Run();
  EXPECT_NEAR(Volume(thick.GetResult()), 90 * 60 * 50, 0.01);

  ZavThick beyond(&scene.factory, nullptr, block);  // each side passes the old place of the other one
  // The right side goes to 100 + 150 = 250 and the left one to 120, which leaves 130 between them.
  beyond.Append({side}, 150);
  beyond.Append({FaceAt(block, {0, 30, 20})}, -120);
  beyond.Run();
  EXPECT_NEAR(Volume(beyond.GetResult()), 130 * 60 * 40, 0.01);
}

TEST_F(BodyOperators, OffsetFacesAddMaterialOnEverySide) {
  // Volume by parts: 240000 for the block and 64 * 20 * pi for the boss above it, less 25 * 40 *
  // pi for the hole and 20 * 20 * 10 = 4000 for the pocket.
  ZavBody* body = scene.Cut(scene.Drilled(scene.Joined(block, scene.Cylinder(50, 30, 8, 60)), {{20, 30, 5}}),
                            scene.Block({70, 20, 30}, {90, 40, 50}));
  // As some files store it: with the shell turned inwards.
  TopoDS_Solid turned;
  BRep_Builder().MakeSolid(turned);
  for (TopoDS_Iterator shell(ZavShapeOf(*body)); shell.More(); shell.Next())
    BRep_Builder().Add(turned, shell.Value().Reversed());
  const double pi = std::numbers::pi;
  // Flat faces change the volume by their area, the top by 6000 - 400 for the pocket - 89 * pi for
  // boss and hole. Round ones differ by direction: the hole shrinks to radius 4 and gains 25 - 16
  // = 9, or widens to 6 and loses 36 - 25 = 11, each times 40 * pi.
  const struct {
    const char* face;
    ZavMathPoint at;
    double added, taken;  // by +1 and -1
  } cases[] = {{"left", {0, 30, 20}, 2400, 2400},
               {"right", {100, 30, 20}, 2400, 2400},
               {"front", {50, 0, 20}, 4000, 4000},
               {"back", {50, 60, 20}, 4000, 4000},
               {"bottom", {50, 30, 0}, 6000 - 25 * pi, 6000 - 25 * pi},
               {"top", {5, 5, 40}, 5600 - 89 * pi, 5600 - 89 * pi},
               {"hole", {25, 30, 20}, 9 * 40 * pi, 11 * 40 * pi},
               {"boss", {58, 30, 50}, 17 * 20 * pi, 15 * 20 * pi},
               {"end of the boss", {50, 30, 60}, 64 * pi, 64 * pi},
               {"floor of the pocket", {80, 30, 30}, 400, 400},
               {"wall of the pocket", {70, 30, 35}, 200, 200}};
  for (ZavBody* solid : {body, ZavBodyOf(scene.factory, ToSolid(turned).shape)}) {
    const double before = Volume(solid);
    EXPECT_NEAR(before, 236000 + 64 * 20 * pi - 25 * 40 * pi, 0.01);
    for (const auto& [face, at, added, taken] : cases)
      for (double by : {1., -1.}) {
        SCOPED_TRACE(std::string(face) + (by > 0 ? " out" : " in"));
        ZavThick thick(&scene.factory, nullptr, solid);
        ZavListPtrZavFace faces;  // both halves of a round one
        // The table counts whole rounds, so the halves must be offset together; a flat face is
        // gathered the same way.
        for (const TopoDS_Face& half : ContinuedFace(FaceGraph(ZavShapeOf(*solid)), ZavFaceOf(*FaceAt(solid, at))))
          faces.Append(static_cast<ZavFace*>(ZavCellOf(scene.factory, half)));
        thick.Append(faces, by);
        thick.Run();
        EXPECT_NEAR(Volume(thick.GetResult()) - before, by > 0 ? added : -taken, 0.01);
      }
  }
}

// Around a bore that they get wider than.
TEST_F(BodyOperators, OffsetHolesIntoEachOther) {
  const auto tube = [&](double radius) {
    TopoDS_Shape shape = ZavShapeOf(*scene.Drilled(scene.Cylinder(0, 0, 20, 60), {{0, 0, 6}}));
    for (const gp_Dir& way : {gp::DX(), gp::DY(), -gp::DX(), -gp::DY()})
      shape = BRepAlgoAPI_Cut(shape, BRepPrimAPI_MakeCylinder(gp_Ax2({0, 0, 30}, way), radius, 30).Shape()).Shape();
    return ZavBodyOf(scene.factory, shape);
  };
  ZavBody* narrow = tube(4);
  ZavListPtrZavFace holes, faces;
  narrow->GetAllFaces(faces);
  // A radius below 5 picks the side holes, not the bore of 6 or the outer wall of 20.
  for (ZavFace* face : faces)
    if (const SurfaceForm form = FormOf(ZavFaceOf(*face)); form.kind == SurfaceKind::Cylinder && form.radius < 5)
      holes.Append(face);
  ZavThick thick(&scene.factory, nullptr, narrow);
  // Takes 3 of material, so radius 4 becomes 7, wider than the bore of 6, and the holes run into
  // each other. A tube built with 7 from the start gives the volume to compare with.
  thick.Append(holes, -3);
  thick.Run();
  EXPECT_NEAR(Volume(thick.GetResult()), Volume(tube(7)), 0.01);
}

TEST_F(BodyOperators, OffsetBlocks) {
  ZavThick all(&scene.factory, nullptr, block);
  all.SetDefaultOffsetValue(1);
  all.Run();
  EXPECT_NEAR(Volume(all.GetResult()), 102 * 62 * 42, 0.01);
  ZavThick gone(&scene.factory, nullptr, block);
  gone.Append({FaceAt(block, {0, 30, 20})}, -101);
  EXPECT_THROW(gone.Run(), ZavTopOpInError) << "nothing is left";
}

TEST_F(BodyOperators, HollowVolumes) {
  ZavFace* top = FaceAt(block, {50, 30, 40});
  // Walls of 2 go inwards: the hollow is 96 x 56 x 38 = 204288, as the open top has no wall, and
  // 240000 - 204288 = 35712 remains.
  ZavShellOperator shell(&scene.factory, nullptr, block, 0, 2);
  shell.SetOpenings({top});
  shell.Run();
  EXPECT_NEAR(Volume(shell.GetResult()), 35712, 0.01);
  // With -2 the block itself becomes the hollow. Walls lie around it and below, none above, hence
  // 42 and not 44.
  ZavShellOperator around(&scene.factory, nullptr, block, -2, 0);
  around.SetOpenings({top});
  around.Run();
  EXPECT_NEAR(Volume(around.GetResult()), 104 * 64 * 42 - 240000, 0.01);
}

TEST_F(BodyOperators, JoinCloseAndSimplifySkins) {
  ZavListPtrZavCell faces;
  block->GetAllCells(2, faces);
  faces.Remove(FaceAt(block, {50, 30, 40}));
  ZavListPtrZavBody skins;
  for (ZavCell* face : faces) skins.Append(ZavfynBodyUtil::CreateBodyByExtract({face}, block));
  ZavBody* open = ResultOf(ZavPJexCreateNewTopAssemble(&scene.factory, nullptr, skins));
  EXPECT_TRUE(open->IsSurfacic() && open->GetNbDomains() == 1);
  EXPECT_NEAR(Volume(ResultOf(ZavCreateCloseOperator(&scene.factory, nullptr, open))), 240000, 0.01);
  EXPECT_EQ(ResultOf(ZavCreateTopSimplify(&scene.factory, nullptr, block)), nullptr) << "simple already";
}

TEST_F(BodyOperators, RefuseFacesOfAnotherBody) {
  ZavBody* other = scene.Block({200, 0, 0}, {220, 20, 20});
  ZavFace *own = FaceAt(block, {50, 30, 40}), *foreign = FaceAt(other, {210, 10, 20});
  auto moved = ZavCreateTopMoveFaces(&scene.factory, nullptr, block);
  moved->Append(ZavListPtrZavFace{own, foreign}, Up(5));
  auto replaced = ZavCreateFaceReplaceSurfaceOperator(&scene.factory, nullptr, block);
  replaced->Append(foreign, own->GetSurface());
  auto thick = std::make_unique<ZavThick>(&scene.factory, nullptr, block);
  thick->Append({foreign}, 2);
  const auto removed = ZavCreateTopRemoveFaceG1G2OpeBridge(&scene.factory, nullptr, block, {foreign});
  // The faces were accepted when handed over; Run is what refuses them. The error names one cell
  // even for the move, which was given a face of its own body as well.
  for (ZavTopOperator* op :
       std::initializer_list<ZavTopOperator*>{moved.get(), replaced.get(), thick.get(), removed.get()})
    try {
      op->Run();
      ADD_FAILURE() << "no error";
    } catch (const ZavTopOpInError& error) {
      EXPECT_THAT(error.what(), testing::HasSubstr("another body"));
      EXPECT_EQ(error.GetCells().Size(), 1);
    }
}

// A skin that ends a little beside the walls, and one that runs elsewhere.
TEST_F(BodyOperators, OneVolumeIsCutAndItsNeighbourIsNot) {
  ZavBody* both = scene.Glued({scene.Block(50, 60, 40), scene.Block({50, 0, 0}, {100, 60, 40})});
  const auto skinOf = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    ZavBody* frame = scene.Block(from, to);
    return ZavfynBodyUtil::CreateBodyByExtract({FaceAt(frame, {75, from.GetY(), 20})}, frame);
  };
  // The first skin ends 0.002 short of the walls around it; the second lies at y = 80, outside
  // both volumes.
  const ZavListPtrZavBody skins{skinOf({50.002, 20, 0.002}, {99.998, 25, 39.998}), skinOf({60, 80, 0}, {90, 90, 40})};
  ZavListPtrZavCell volumes;
  both->GetAllCells(3, volumes);
  // The right volume is known by its centre, x = 75 against 25, whatever order the list has. These
  // lists count from 1.
  ZavCell* right = volumes[volumes[1]->GetBoundingBox().GetBoxCenter().GetX() > 50 ? 1 : 2];
  // Without the projection the skin does not reach the walls and the cut is refused; with it, the
  // small gaps are bridged.
  EXPECT_THROW(ZavCreateDisconnectOneCellOnly(&scene.factory, &scene.topData, both, right, skins)->Run(),
               ZavTopOpInError);
  const auto cut = ZavCreateDisconnectOneCellOnly(&scene.factory, &scene.topData, both, right, skins);
  cut->UseSmartProjection(true);
  ASSERT_EQ(cut->Run(), 0);
  std::vector<double> amounts;
  volumes.RemoveAll();
  cut->GetResult()->GetAllCells(3, volumes);
  for (const ZavCell* volume : volumes) amounts.push_back(static_cast<const ZavVolume*>(volume)->GetVolume());
  // The left block stays at 120000; the skin at y = 20 divides the right one into 50 x 20 x 40 and
  // 50 x 40 x 40.
  EXPECT_THAT(amounts, testing::UnorderedElementsAre(testing::DoubleNear(120000, 10), testing::DoubleNear(40000, 10),
                                                     testing::DoubleNear(80000, 10)));
  EXPECT_TRUE(IsValid(cut->GetResult()));
  EXPECT_EQ(FaceCount(cut->GetResult()), 16);  // 5, 4 and 4 on the outside; the neighbour shares two, the pieces one
}
