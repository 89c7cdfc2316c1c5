/*
 * Checks bodies that come from Open CASCADE shapes, from boolean edits and from cells put together
 * by hand. Most tests build a solid in a Scene, whose factory owns the cells and whose journal
 * records edits, then pick cells by a nearby point and compare them by pointer. That comparison
 * carries much of the meaning: a cell which an edit or a repeated import leaves alone has to be
 * the same object afterwards. Volumes and areas are worked out by hand from the dimensions. The
 * Zav lists and the loops of a face count from 1.
 */
#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRep_Builder.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Circ.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "IsSolid.h"
#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavError.h"
#include "ZavHoxCellTracker.h"
#include "ZavMathBox.h"

// Locate answers -1 inside, 0 on the boundary and 1 outside, as the three points at z = 20, 40 and
// 41 show. The other tests rely on this.
TEST(Body, BlockHasTheCellsAndMeasuresOfABlock) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 40);
  EXPECT_EQ(block->GetNbCells(2), 6);
  EXPECT_EQ(block->GetNbCells(1), 12);
  EXPECT_EQ(block->GetNbCells(0), 8);
  EXPECT_EQ(block->GetNbDomains(), 1);
  EXPECT_TRUE(block->IsVolumic());
  EXPECT_FALSE(block->IsNonManifold());
  EXPECT_NEAR(Volume(block), 240000, 1e-6);
  // Twice 100 x 60 + 100 x 40 + 60 x 40, which is 2 x 12400.
  EXPECT_NEAR(Area(block), 24800, 1e-6);
  // The margin is wide because a bounding box may be padded: 1e-5 on each side would already add
  // about 0.25.
  EXPECT_NEAR(block->GetBoundingBox().Volume(), 240000, 1);
  EXPECT_EQ(block->Locate({50, 30, 20}), -1);
  EXPECT_EQ(block->Locate({50, 30, 40}), 0);
  EXPECT_EQ(block->Locate({50, 30, 41}), 1);
}

// Surfaces that close on themselves come in as several faces, so that none has to meet itself
// along a seam. Cylinder, ball and ring are the three cases.
TEST(Body, NoCellIsClosed) {
  Scene scene;
  const ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  // The block has 240000 and the hole takes 64 pi x 40, about 8042.477. Six sides and two half
  // cylinders make 8 faces.
  EXPECT_TRUE(IsSolid(drilled, 231957.523, 8));  // the hole is two faces
  ZavListPtrZavFace halves{FaceAt(drilled, {58, 30, 20}), FaceAt(drilled, {42, 30, 20})};
  // Where the halves part is not fixed. If they part at the two points along x, both lookups may
  // find the same half; the points along y then lie in different ones.
  if (halves[1] == halves[2]) halves = {FaceAt(drilled, {50, 38, 20}), FaceAt(drilled, {50, 22, 20})};
  ASSERT_NE(halves[1], halves[2]);
  // The halves are two faces on one surface object, not on two equal ones.
  EXPECT_EQ(halves[1]->GetSurface(), halves[2]->GetSurface());

  const ZavBody* ball = ZavBodyOf(scene.factory, BRepPrimAPI_MakeSphere(10).Solid());
  EXPECT_TRUE(IsValid(ball));
  EXPECT_NEAR(Volume(ball), 4188.790, 0.01);

  // A circle of radius 5 at distance 20 from the z axis sweeps out a ring of 2 pi² x 20 x 25 =
  // 9869.604. It closes both around the axis and around the tube, so it is halved twice: 4 faces.
  const TopoDS_Edge circle = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(gp_Pnt(20, 0, 0), gp::DY()), 5));
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(circle).Wire(), true);
  const ZavBody* ring = ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape());
  EXPECT_TRUE(IsSolid(ring, 9869.604, 4));
}

// A kernel shape may carry a location apart from its geometry. The body must stand at the place
// the location gives, and faces that the caller picks on the placed solid must still lead to the
// body's cells.
TEST(Body, MayStandWhereALocationPutsIt) {
  Scene scene;
  gp_Trsf shift;
  shift.SetTranslation({200, 0, 0});
  const TopoDS_Shape placed = BRepPrimAPI_MakeBox(100, 60, 40).Solid().Moved(shift);
  const ZavBody* block = ZavBodyOf(scene.factory, placed);
  EXPECT_TRUE(IsValid(block));
  EXPECT_NEAR(Volume(block), 240000, 1e-6);
  for (TopExp_Explorer face(placed, TopAbs_FACE); face.More(); face.Next())
    EXPECT_TRUE(block->Contains(ZavCellOf(scene.factory, face.Current()))) << "picked on the caller's own solid";
}

// The hole of radius 20 covers the middle of the top face, so a point taken simply from the centre
// of the face's extent would not be in material. Loop 1 is the outline and loop 2 the hole.
TEST(Body, FaceLiesInItsMaterialNotInItsHoles) {
  Scene scene;
  const ZavBody* ring = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 20}});
  ZavFace* top = FaceAt(ring, {5, 5, 10});
  EXPECT_EQ(top->GetNbLoops(), 2);
  ZavListPtrZavEdge outer, inner;
  top->GetLoopEdges(1, outer);
  top->GetLoopEdges(2, inner);
  EXPECT_EQ(outer.Size(), 4);
  EXPECT_EQ(inner.Size(), 2);
  EXPECT_EQ(top->GetLoopOf(inner[1]), 2);
  EXPECT_EQ(top->Locate(top->GetInnerParam()), -1);
  EXPECT_EQ(top->Locate(ZavMathPoint(50, 30, 10)), 1);
  // The hole's rim is at x = 50 + 20, hence on the boundary.
  EXPECT_EQ(top->Locate(ZavMathPoint(70, 30, 10)), 0);
  EXPECT_EQ(top->Locate(ZavMathPoint(5, 5, 10)), -1);
}

TEST(Body, EdgesOfALoopRunOneAfterTheOther) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 40);
  const ZavFace* top = FaceAt(block, {50, 30, 40});
  ZavListPtrZavEdge edges;
  top->GetLoopEdges(1, edges);
  ASSERT_EQ(edges.Size(), 4);
  // Gives the vertex where the loop enters or leaves an edge. An edge with orientation 1 runs with
  // the loop; otherwise the loop passes it backwards, and its end vertex is where the loop comes
  // in.
  const auto end = [&](const ZavEdge* edge, bool last) {
    return (edge->GetOrientationOn(top) == 1) == last ? edge->GetEndVertex() : edge->GetStartVertex();
  };
  // i % 4 + 1 leads from edge 4 back to edge 1, so the closing of the loop is checked too.
  for (int i = 1; i <= 4; ++i) EXPECT_EQ(end(edges[i], true), end(edges[i % 4 + 1], false));
}

// Fixes the meaning of two signs: how the face lies on its surface and how it lies in its shell.
// Their product turns the surface's own normal into the material, whereas GetOutwardNormal has the
// signs worked in already and points out.
TEST(Body, NormalsAgainstTheShellPointIntoTheMaterial) {
  Scene scene;
  const ZavBody* drilled = scene.Drilled(scene.Block(100, 60, 40), {{50, 30, 8}});
  ZavListPtrZavFace faces;
  drilled->GetAllFaces(faces);
  for (const ZavFace* face : faces) {
    short onSurface, inShell;
    const ZavSurface* surface = face->GetSurface(&onSurface);
    ASSERT_NE(drilled->GetShell(face, &inShell), nullptr);
    const ZavSurParam at = face->GetInnerParam();
    ZavMathVector normal, outward;
    ASSERT_TRUE(surface->EvalNormal(at, normal));
    ASSERT_TRUE(drilled->GetOutwardNormal(face, at, outward));
    // The step of 0.1 is small against the block and the hole of radius 8, so it cannot run
    // through to another side.
    EXPECT_EQ(drilled->Locate(surface->EvalPoint(at) + normal * (0.1 * onSurface * inShell)), -1);
    EXPECT_EQ(drilled->Locate(surface->EvalPoint(at) + outward * 0.1), 1);
  }
}

// From an edge to its faces, from a face across an edge to the next face, and from a vertex to its
// edges: the answers must fit together.
TEST(Body, NeighboursAnswerFromBothSides) {
  Scene scene;
  const ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *top = FaceAt(block, {50, 30, 40}), *side = FaceAt(block, {100, 30, 20});
  const ZavEdge* between = EdgeNear(block, {100, 30, 40});
  ZavListPtrZavFace faces;
  block->GetBnddFaces(between, faces);
  EXPECT_TRUE(faces.IsSameSet({top, side}));
  EXPECT_EQ(block->GetAdjacentFace(top, between), side);
  ZavListPtrZavEdge edges;
  block->GetEdgesAround(VertexNear(block, {100, 60, 40}), edges);
  EXPECT_EQ(edges.Size(), 3);
}

TEST(Body, AnEditKeepsTheCellsThatItLeavesAlone) {
  Scene scene;
  ZavBody* block = scene.Block(100, 60, 40);
  ZavFace *top = FaceAt(block, {50, 30, 40}), *bottom = FaceAt(block, {50, 30, 0}),
          *side = FaceAt(block, {100, 30, 20});
  // The tool reaches from z = 20 to 50 and so sticks out 10 above the block. The hole is 20 deep,
  // and no face of the tool lies in the top face.
  const KernelResult cut =
      Boolean(BooleanKind::Difference, ZavShapeOf(*block), ZavShapeOf(*scene.Cylinder(50, 30, 8, 30, 20)));
  // Builds the body from the kernel's result and writes the changes to the journal. The input body
  // is passed along so that its untouched cells can be taken over.
  ZavBody* drilled = ZavReportResult(scene.factory, cut, {block}, &scene.journal);

  ZavFace* newTop = FaceAt(drilled, {5, 5, 40});
  EXPECT_TRUE(drilled->Contains(bottom));
  EXPECT_TRUE(drilled->Contains(side));
  EXPECT_NE(newTop, top);

  // The journal names the face that got the hole, and what the hole is made of; nothing else.
  ZavListPtrZavGeometry lasts;
  scene.journal.FindLasts(top, lasts);
  EXPECT_EQ(lasts, ZavListPtrZavGeometry{newTop});
  int creations = 0;
  for (auto* item = scene.journal.Next(nullptr); item; item = scene.journal.Next(item)) {
    if (item->GetType() == ZavJournal_Creation)
      ++creations;
    else
      EXPECT_EQ(item->GetFirstObjs(), ZavListPtrZavGeometry{top});
  }
  // In numbers: 2 half cylinders and the ground; 2 arcs above, 2 below and 2 seams; 2 vertices at
  // each rim. That makes 13.
  EXPECT_EQ(creations, 3 + 6 + 4);  // half cylinders and ground; arcs and seams; vertices

  ZavHoxCellTracker tracker;
  tracker.Init(drilled, &scene.journal);
  ZavListPtrZavCell origins;
  tracker.GetOrigins(newTop, origins);
  // GetOrigins appends, so the list holds both answers. An untouched face is its own origin.
  tracker.GetOrigins(side, origins);
  EXPECT_EQ(origins, (ZavListPtrZavCell{top, side}));

  // Cells that live on in another body survive the removal of the first one.
  scene.factory.Remove(block);
  // The bottom is also in the drilled body, the old top was in the block alone. A removed cell can
  // still be asked whether it is alive and for its tag, but the factory no longer finds it.
  EXPECT_TRUE(bottom->IsAlive());
  EXPECT_FALSE(top->IsAlive());
  EXPECT_EQ(scene.factory.FindByTag(top->GetTag()), nullptr);
  EXPECT_EQ(scene.factory.FindByTag<ZavFace>(bottom->GetTag()), bottom);
  EXPECT_NEAR(Volume(drilled), 240000 - 64 * 3.14159265 * 20, 0.01);
}

// Both shapes share one kernel geometry and differ just in their location. Cells recognised by the
// geometry alone would be mixed up: the second body would get the faces of the first, 10 away from
// its place.
TEST(Body, MovedKernelShapesComeInWithoutLocation) {
  Scene scene;
  gp_Trsf move;
  move.SetTranslation(gp_Vec(10, 0, 0));
  const TopoDS_Shape block = BRepPrimAPI_MakeBox(10, 10, 10).Solid();
  const ZavBody* here = ZavBodyOf(scene.factory, block);
  const ZavBody* there = ZavBodyOf(scene.factory, block.Moved(move));
  EXPECT_EQ(FaceAt(here, {5, 5, 10})->GetInnerPoint().GetZ(), 10);
  EXPECT_NE(FaceAt(there, {15, 5, 10}), FaceAt(here, {5, 5, 10}));
  EXPECT_EQ(there->Locate({15, 5, 5}), -1);
  EXPECT_TRUE(IsValid(there));
}

// Rounds beside a face that moves follow as rings, not as free forms.
TEST(Body, ArcsThatTheKernelTurnedAreRings) {
  // The arc bulges away from the z axis, from z = 5 through x = 45 to z = -5, and the chord closes
  // it. Revolved, the arc gives a ring surface and the chord a cylinder of radius 40.
  const gp_Circ arc(gp_Ax2(gp_Pnt(40, 0, 0), gp::DY()), 5);
  const gp_Pnt up(40, 0, 5), down(40, 0, -5);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(arc, up, down), BRepBuilderAPI_MakeEdge(down, up));
  const TopoDS_Face section = BRepBuilderAPI_MakeFace(outline.Wire()).Face();
  Scene scene;
  const ZavBody* ring = ZavBodyOf(scene.factory, BRepPrimAPI_MakeRevol(section, gp::OZ()).Shape());
  ZavListPtrZavFace faces;
  ring->GetAllFaces(faces);
  // The stored type must already be the simplest one that describes the surface.
  for (const ZavFace* face : faces) EXPECT_EQ(face->GetSurface()->GetType(), face->GetSurface()->GetCanonicalType());
  EXPECT_TRUE(IsValid(ring));
}

// The kernel leaves a mere corner in the face that the tip touches. No edit could do anything with it.
TEST(Body, FacesHaveNoCornersWithoutEdges) {
  Scene scene;
  // The cone stands on its tip at z = 40, on the top of the block, and widens upwards. The cut
  // takes no material away.
  const TopoDS_Shape tip = BRepPrimAPI_MakeCone(gp_Ax2({30, 20, 40}, gp::DZ()), 0, 5, 10).Solid();
  const TopoDS_Shape touched = BRepAlgoAPI_Cut(BRepPrimAPI_MakeBox(100, 60, 40).Solid(), tip).Shape();
  TopTools_IndexedMapOfShape given, kept;
  TopExp::MapShapes(touched, TopAbs_VERTEX, given);
  // Eight corners and the one at the tip. Without the ninth the rest of the test would prove
  // nothing.
  ASSERT_EQ(given.Extent(), 9);
  const ZavBody* block = ZavBodyOf(scene.factory, touched);
  TopExp::MapShapes(ZavShapeOf(*block), TopAbs_VERTEX, kept);
  EXPECT_EQ(kept.Extent(), 8);
  EXPECT_TRUE(IsSolid(block, 240000, 6));
  // The body's shape is no longer quite what the caller passed, but the caller's own faces must
  // still lead to its cells.
  for (TopExp_Explorer face(touched, TopAbs_FACE); face.More(); face.Next())
    EXPECT_TRUE(block->Contains(ZavCellOf(scene.factory, face.Current())));
}

// The second one has the line where the shaft begins as it came; the first one, whose side is in two halves, has not.
TEST(Body, OfAShapeThatTheCallerMadeFromAnotherHasEdgesOfItsOwn) {
  Scene scene;
  const TopoDS_Shape shaft = BRepPrimAPI_MakeCylinder(10, 20).Solid();
  // The result is not used; the call is there so that the factory already knows the shaft's cells
  // when the grooved one arrives.
  ZavBodyOf(scene.factory, shaft);
  // Reaches 1 beyond the shaft at both ends and cuts it around x = -10, opposite the line at x =
  // 10 where the kernel's cylinder begins.
  const TopoDS_Shape groove = BRepPrimAPI_MakeBox(gp_Pnt(-15, -2, -1), gp_Pnt(-5, 2, 21)).Solid();
  const ZavBody* grooved = ZavBodyOf(scene.factory, BRepAlgoAPI_Cut(shaft, groove).Shape());
  ZavListPtrZavEdge edges;
  grooved->GetAllEdges(edges);
  ASSERT_FALSE(edges.IsEmpty());
  for (const ZavEdge* edge : edges) {
    ZavListPtrZavFace faces;
    grooved->GetBnddFaces(edge, faces);
    // In a closed solid each edge lies between two faces. An edge taken over from the first body
    // without belonging here would break this.
    EXPECT_EQ(faces.Size(), 2);
    for (const ZavFace* face : faces) EXPECT_NE(edge->GetOrientationOn(face), 2) << "it does not bound the face";
  }
}

// Callers compare cells to learn what changed.
TEST(Body, OfASolidThatComesInAgainHasTheSameCells) {
  Scene scene;
  gp_Trsf aside;
  aside.SetTranslation(gp_Vec(50, 0, 0));
  // The three solids stand at x = 0, 50 and 100 and do not touch; aside * aside is the shift of 50
  // done twice.
  const TopoDS_Shape pin = BRepPrimAPI_MakeCylinder(10, 20).Solid(), ball = BRepPrimAPI_MakeSphere(10).Solid(),
                     other = pin.Moved(aside), moved = ball.Moved(aside * aside);
  const ZavBody* all = ZavBodyOf(scene.factory, CompoundOf(std::vector{pin, other, moved}));
  // Passes if the cells of all four dimensions, from vertices to volumes, are already in the body
  // made first.
  const auto expectIn = [&](const ZavBody* body) {
    for (int dimension = 0; dimension <= 3; ++dimension) {
      ZavListPtrZavCell cells;
      body->GetAllCells(dimension, cells);
      EXPECT_FALSE(cells.IsEmpty());
      for (const ZavCell* cell : cells) EXPECT_TRUE(all->Contains(cell)) << dimension;
    }
  };
  for (const TopoDS_Shape& solid : {pin, other, moved}) expectIn(ZavBodyOf(scene.factory, solid));
  // Neither another order nor a smaller selection may lead to new cells.
  expectIn(ZavBodyOf(scene.factory, CompoundOf(std::vector{moved, pin})));

  // Unless the caller has hollowed it out in between.
  TopoDS_Shape hollowed = pin;
  // The copy shares its geometry with pin, so what is added here changes pin as well. The kernel
  // refuses to add to a shape that has become part of another, as pin did in the compound, unless
  // it is freed first.
  hollowed.Free(true);
  BRep_Builder().Add(hollowed, BRepPrimAPI_MakeSphere(gp_Pnt(0, 0, 10), 3).Shell().Reversed());
  // The pin has 2000 pi = 6283.185 and the hollow of radius 3 takes 113.097. Cells remembered from
  // before would still give the full pin.
  EXPECT_NEAR(Volume(ZavBodyOf(scene.factory, pin)), 6170.088, 0.01);
}

// Builds a tetrahedron from vertices up to the volume. Corners and triangles are numbered from 1
// to 4; the edge table is filled both ways round, so edges[a][b] and edges[b][a] are the same
// edge.
TEST(Body, PutTogetherByHand) {
  Scene scene;
  ZavGeoFactory& factory = scene.factory;
  const ZavMathPoint corners[] = {{0, 0, 0}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}};
  ZavListPtrZavVertex vertices;
  for (const ZavMathPoint& corner : corners) vertices.Append(factory.CreateVertex(corner));
  ZavEdge* edges[5][5] = {};
  for (int i = 1; i <= 4; ++i)
    for (int k = i + 1; k <= 4; ++k)
      edges[i][k] = edges[k][i] =
          factory.CreateEdge(factory.CreateLine(corners[i - 1], corners[k - 1]), vertices[i], vertices[k]);
  ZavBody* skin = factory.CreateBody();
  ZavDomain* shell = skin->CreateDomain(2);
  const int triangles[][3] = {{1, 2, 3}, {1, 2, 4}, {1, 3, 4}, {2, 3, 4}};
  for (const auto& [a, b, c] : triangles) {
    const ZavMathPoint& from = corners[a - 1];
    // The four numbers add up to 10, so 10 - a - b - c is the corner left out, and 1 less is its
    // index. For 1, 2, 3 the normal points up to corner 4, giving sign 1. For 1, 2, 4 it points
    // away from corner 3, giving -1.
    const ZavMathPlane plane(from, corners[b - 1] - from, corners[c - 1] - from);
    // The fourth corner tells on which side the material is.
    const bool inwards = plane.SignedDistanceTo(corners[10 - a - b - c - 1]) > 0;
    shell->AddCell(factory.CreateFace(factory.CreatePlane(plane), {{edges[a][b], edges[b][c], edges[c][a]}}),
                   inwards ? 1 : -1);
  }
  // Closes the construction; what the body and its shell are is asked afterwards.
  skin->Completed();
  EXPECT_TRUE(skin->IsSurfacic());
  EXPECT_TRUE(shell->IsClosed());

  ZavBody* solid = factory.CreateBody();
  // The volume is made from the shell of the skin, so both bodies share the same faces.
  solid->CreateDomain(3)->AddCell(factory.CreateVolume({shell}));
  solid->Completed();
  // 6 x 6 x 6 / 6.
  EXPECT_NEAR(Volume(solid), 36, 1e-6);
  EXPECT_TRUE(IsValid(solid));
  EXPECT_TRUE(solid->Contains(shell->GetCell(1)));
  EXPECT_EQ(solid->Locate({1, 1, 1}), -1);
  // Two edges of a triangle leave the loop open, and no face is made from that.
  EXPECT_THROW(factory.CreateFace(factory.CreatePlane({}), {{edges[1][2], edges[2][3]}}), ZavError);
}

// The same loops must bound the same face on a plane that looks up and on one that looks down,
// although they run the other way round when seen from below. A mistake there would show as a
// wrong area or as material in the hole.
TEST(Body, FaceWithAHoleMadeByHand) {
  Scene scene;
  const ZavBody* ring = scene.Drilled(scene.Block(100, 60, 10), {{50, 30, 20}});
  const ZavFace* top = FaceAt(ring, {1, 1, 10});
  std::vector<ZavListPtrZavEdge> loops(2);
  top->GetLoopEdges(1, loops[0]);
  top->GetLoopEdges(2, loops[1]);
  for (const double up : {1.0, -1.0}) {
    const ZavFace* face =
        scene.factory.CreateFace(scene.factory.CreatePlane(ZavMathPlane({0, 0, 10}, {0, 0, up})), loops);
    EXPECT_NEAR(face->GetArea(), top->GetArea(), 1e-6);
    EXPECT_EQ(face->GetNbLoops(), 2);
    EXPECT_EQ(face->Locate(ZavMathPoint(50, 30, 10)), 1);
  }
}

// Remove takes away what nothing else uses and leaves the rest: the new plane goes, while the
// surface under a face and the face in a body stay.
TEST(Body, CallersRemoveOnlyWhatIsTheirs) {
  Scene scene;
  const ZavBody* block = scene.Block(10, 10, 10);
  ZavFace* top = FaceAt(block, {5, 5, 10});
  ZavMathPlane plane;
  ASSERT_TRUE(top->GetSurface()->GetPlane(plane));
  // A plane equal to an existing one is a new object. If the two were shared, removing this one
  // would concern the block.
  ZavSurface* same = scene.factory.CreatePlane(plane);
  EXPECT_NE(same, top->GetSurface());
  for (ZavGeometry* object :
       {static_cast<ZavGeometry*>(same), static_cast<ZavGeometry*>(top->GetSurface()), static_cast<ZavGeometry*>(top)})
    scene.factory.Remove(object);
  EXPECT_EQ(scene.factory.FindByTag(same->GetTag()), nullptr);
  EXPECT_EQ(scene.factory.FindByTag(top->GetSurface()->GetTag()), top->GetSurface());
  EXPECT_TRUE(top->IsAlive());
}
