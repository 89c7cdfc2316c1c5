/*
 * Removes faces, edges and vertices from small solids, skins and wires, and checks what is left by
 * volume, area, number of cells and error key. Erase() prepares an operator for the faces found at
 * given points; the tests then set options or lists of edges and vertices, and only after that
 * call Run(). On solids the question is whether the neighbours can close the gap, and what the
 * options allow if they cannot. Bodies that pass through Described() also carry features, on which
 * the pattern and group tests build. The last two tests read the operator back from streams.
 */
#include <gtest/gtest.h>

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFill.hxx>
#include <Geom_BezierCurve.hxx>
#include <map>

#include "IsSolid.h"
#include "RecordToRead.h"
#include "SewKernel.h"
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyKernel.h"
#include "ZavCellManifoldGroup.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"

namespace {

using Front = ZavRiloShapeSingleEraseFaceOpe;
constexpr double Pi = 3.14159265358979;

class SingleEraseFace : public testing::Test {
 protected:
  // Nothing runs here, so that the caller can still set options. Several points may hit the same
  // face, which is then listed once. With no points the operator starts without faces, for tests
  // that erase edges or vertices.
  std::unique_ptr<Front> Erase(ZavBody* body, const std::vector<ZavMathPoint>& faces) {
    ZavListPtrZavFace selected;
    for (const ZavMathPoint& at : faces) selected.AppendIfAbsent(FaceAt(body, at));
    auto op = ZavCreateRiloShapeSingleEraseFaceOpe(&scene.factory, &scene.topData, body, selected);
    op->SetDRepBehavior(&scene.behavior);
    return op;
  }
  // An open skin of all faces but these.
  ZavBody* Without(ZavBody* body, const std::vector<ZavMathPoint>& faces) {
    ZavListPtrZavCell rest;
    body->GetAllCells(2, rest);
    for (const ZavMathPoint& at : faces) rest.Remove(FaceAt(body, at));
    return ZavfynBodyUtil::CreateBodyByExtract(rest, body);
  }
  // A flat skin of polygons.
  ZavBody* Sheet(const std::vector<std::vector<std::pair<double, double>>>& polygons) {
    // Polygons that touch must share their vertices and edges, or the sheet would fall into
    // separate pieces. Both are therefore looked up here before they are created, vertices by
    // their exact coordinates.
    std::map<std::pair<double, double>, ZavVertex*> vertices;
    std::map<std::pair<ZavVertex*, ZavVertex*>, ZavEdge*> edges;
    ZavBody* sheet = scene.factory.CreateBody();
    ZavDomain* shell = sheet->CreateDomain(2);
    for (const auto& polygon : polygons) {
      ZavListPtrZavEdge loop;
      for (size_t i = 0; i < polygon.size(); ++i) {
        const auto vertexAt = [&](const std::pair<double, double>& at) {
          ZavVertex*& vertex = vertices[at];
          if (!vertex) vertex = scene.factory.CreateVertex({at.first, at.second, 0});
          return vertex;
        };
        // The remainder leads from the last corner back to the first and so closes the loop.
        ZavVertex *from = vertexAt(polygon[i]), *to = vertexAt(polygon[(i + 1) % polygon.size()]);
        // Neighbours run along a common edge in opposite directions, as from (60, 0) to (60, 50)
        // and back. Ordering the two pointers gives both the same key.
        ZavEdge*& edge = edges[std::minmax(from, to)];
        if (!edge)
          edge = scene.factory.CreateEdge(scene.factory.CreateLine(from->GetPoint(), to->GetPoint()), from, to);
        loop.Append(edge);
      }
      shell->AddCell(scene.factory.CreateFace(scene.factory.CreatePlane(ZavMathPlane()), {loop}));
    }
    sheet->Completed();
    return sheet;
  }
  // With the features that an edit of the whole body would find.
  ZavBody* Described(ZavBody* body) {
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&scene.factory, &scene.topData, body));
    // Null when the recognition fails.
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  // An empty string means that no error was recorded, so tests can compare it after successful
  // runs too.
  static std::string ErrorOf(const Front& op) {
    const ZavError* error = op.GetImpl()->GetPersistentCellInfra()->GetLastError();
    return error ? error->GetKey() : "";
  }
  Scene scene;
};

}  // namespace

TEST_F(SingleEraseFace, TheGapIsClosedByTheFacesAround) {
  struct Case {
    const char* what;
    ZavBody* body;
    std::vector<ZavMathPoint> faces;
    double volume;
    int faceCount;
  };
  ZavBody* block = scene.Block(100, 60, 40);
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
  ZavBody* pocket = scene.Cut(block, scene.Block({20, 20, 30}, {60, 40, 50}));
  ZavBody* round = scene.Filleted(block, {{50, 0, 40}}, 5);
  ZavBody* softPocket = scene.Filleted(pocket, {{40, 20, 30}}, 3);
  ZavBody* boss = scene.Joined(scene.Block(100, 60, 10), scene.Cylinder(50, 30, 10, 20));
  // Volumes and counts follow from what must stay. A bore of radius 5 through the plate of 10
  // takes 25 * Pi * 10 = 250 * Pi and adds two half faces, so 6 + 2 = 8. Four bores of radius 1.5
  // take 4 * 2.25 * Pi * 10 = 90 * Pi and add eight, so 14. Through bores outlive the boss around
  // them, but the blind one ends at z = 15, above the plate, and goes with the boss.
  for (const Case& each : std::vector<Case>{
           {"a boss with a through bore, by its side",
            scene.Cut(boss, scene.Cylinder(50, 30, 5, 20)),
            {{60, 30, 15}},
            60000 - 250 * Pi,
            8},
           {"a boss with four through bores, by its side",
            scene.Drilled(boss, {{45, 30, 1.5}, {55, 30, 1.5}, {50, 25, 1.5}, {50, 35, 1.5}}),
            {{60, 30, 15}},
            60000 - 90 * Pi,
            14},
           {"a boss with a blind bore, by its side and its top",
            scene.Cut(boss, scene.Cylinder(50, 30, 5, 10, 15)),
            {{60, 30, 15}, {57, 30, 20}},
            60000,
            6},
           {"one hole of two, by one half of it", plate, {{25, 25, 5}}, 60000 - 250 * Pi, 8},
           {"a pocket", pocket, {{40, 30, 30}, {20, 30, 35}, {60, 30, 35}, {40, 20, 35}, {40, 40, 35}}, 240000, 6},
           {"a pocket with a rounded foot",
            softPocket,
            {{40, 30, 30}, {20, 30, 35}, {60, 30, 35}, {40, 20, 38}, {40, 40, 35}, {40, 20.9, 30.9}},
            240000,
            6},
           {"a fillet", round, {{50, 1.5, 38.5}}, 240000, 6},
       }) {
    // Each case runs on the bare body and on the one with features, and both must give the same
    // solid.
    for (ZavBody* body : {each.body, Described(each.body)}) {
      SCOPED_TRACE(std::string(each.what) + (body == each.body ? "" : ", described"));
      const auto op = Erase(body, each.faces);
      EXPECT_EQ(op->Run(), 0) << ErrorOf(*op);
      // After a failed run there may be no result to measure; the other cases still get their
      // turn.
      if (!op->GetResult()) continue;
      EXPECT_TRUE(IsSolid(op->GetResult(), each.volume, each.faceCount));
      EXPECT_TRUE(op->GetClosureSuccess());
      EXPECT_FALSE(op->GetDimensionChanged());
      EXPECT_EQ(ErrorOf(*op), "");
    }
  }
}

TEST_F(SingleEraseFace, AGapThatStaysOpenIsRefusedUnlessTheCallerAllowsMore) {
  ZavBody* block = scene.Block(100, 60, 40);
  const std::vector<ZavMathPoint> side{{100, 30, 20}};
  auto op = Erase(block, side);
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(op->GetResult(), nullptr);
  EXPECT_EQ(ErrorOf(*op), "TopOpInDirectEditEraseOpe_ERR_8425");
  // The error also names the cells at fault, here the side that was to go: its four neighbours are
  // parallel in pairs and cannot meet to close the gap.
  EXPECT_EQ(op->GetImpl()->GetPersistentCellInfra()->GetLastErrorCells(), ZavListPtrZavCell{FaceAt(block, side[0])});

  op = Erase(block, side);
  op->SetAllowPartialErase(true);
  ASSERT_EQ(op->Run(), 0);
  // The run succeeds although nothing was erased: the volume is that of the whole block, and the
  // side is reported as left over.
  EXPECT_NEAR(Volume(op->GetResult()), 240000, 0.01);
  ZavListPtrZavFace left;
  op->GetNotErasedFaces(left);
  EXPECT_EQ(left, ZavListPtrZavFace{FaceAt(block, side[0])});

  op = Erase(block, side);
  op->SetAllowDimensionChange(true);
  ASSERT_EQ(op->Run(), 0);
  EXPECT_EQ(op->GetResult()->GetHighestDimension(), 2);
  // The block's whole surface is 24800; without the side of 60 x 40 = 2400 an open skin of 22400
  // remains.
  EXPECT_NEAR(Area(op->GetResult()), 2 * (6000 + 4000 + 2400) - 2400, 0.01);
  EXPECT_TRUE(op->GetDimensionChanged());
  EXPECT_FALSE(op->GetClosureSuccess());
}

TEST_F(SingleEraseFace, WithoutClosureEvenAHoleStaysOpen) {
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}});
  auto op = Erase(plate, {{25, 25, 5}});
  op->SetClosureMode(0);
  // The plate could close over this hole, but with mode 0 that is not tried, and a solid may not
  // become a skin unless allowed.
  EXPECT_NE(op->Run(), 0);
  EXPECT_EQ(ErrorOf(*op), "TopOpInDirectEditEraseOpe_ERR_8425");
  op = Erase(plate, {{25, 25, 5}});
  op->SetClosureMode(0);
  op->SetAllowDimensionChange(true);
  ASSERT_EQ(op->Run(), 0);
  // Only the six faces of the plate are left: the second half of the hole went too, though one
  // half was picked.
  EXPECT_EQ(FaceCount(op->GetResult()), 6);
  EXPECT_TRUE(op->GetDimensionChanged());
}

TEST_F(SingleEraseFace, SkinsLoseFacesWithOrWithoutTheirBoundaries) {
  ZavBody* box = Without(scene.Block(100, 60, 40), {{50, 30, 40}});
  auto op = Erase(box, {{100, 30, 20}});
  op->SetClosureMode(0);
  ASSERT_EQ(op->Run(), 0) << ErrorOf(*op);
  EXPECT_EQ(FaceCount(op->GetResult()), 4);
  // The input was a skin already, so losing a face does not lower its dimension.
  EXPECT_FALSE(op->GetDimensionChanged());
  ZavListPtrZavCell gone;
  ZavfynJournalUtil::OriginalCellListFromDeletion(&scene.journal, gone);
  // The box has no top, so the upper edge of this side bounds no other face and goes with it. The
  // side's other three edges still belong to its neighbours.
  EXPECT_EQ(gone, (ZavListPtrZavCell{FaceAt(box, {100, 30, 20}), EdgeNear(box, {100, 30, 40})})) << "and its free edge";

  op = Erase(box, {{100, 30, 20}});
  op->SetKeepBoundaries(true);
  ASSERT_EQ(op->Run(), 0) << ErrorOf(*op);
  // With boundaries kept, that free edge stays as a domain of dimension 1 beside the skin.
  EXPECT_EQ(op->GetResult()->GetNbDomains(), 2);
  EXPECT_EQ(op->GetResult()->GetLowestDimension(), 1);
}

// What an edge or a vertex separates becomes one, where it continues; else it goes too.
TEST_F(SingleEraseFace, EdgesAndVerticesGoByThemselvesOrWithTheFacesAround) {
  // Uses EXPECT because an ASSERT cannot leave a function that returns a value; callers check the
  // result for null before they measure it.
  const auto eraseCells = [&](ZavBody* body, const ZavListPtrZavEdge& edges, const ZavListPtrZavVertex& vertices) {
    auto op = Erase(body, {});
    op->SetEdgeToEraseList(edges);
    op->SetVertexToEraseList(vertices);
    EXPECT_EQ(op->Run(), 0) << ErrorOf(*op);
    return op;
  };
  // A plate in two pieces, 60 and 40 long, whose common line is the edge.
  ZavBody* sheet = Sheet({{{0, 0}, {60, 0}, {60, 50}, {0, 50}}, {{60, 0}, {100, 0}, {100, 50}, {60, 50}}});
  ASSERT_EQ(FaceCount(sheet), 2);
  auto op = eraseCells(sheet, {EdgeNear(sheet, {60, 25, 0})}, {});
  ASSERT_NE(op->GetResult(), nullptr);
  EXPECT_EQ(FaceCount(op->GetResult()), 1);
  EXPECT_NEAR(Area(op->GetResult()), 5000, 0.01);

  // A corner that was cut off comes back without its border edge.
  ZavBody* cut = Sheet({{{0, 0}, {100, 0}, {100, 40}, {90, 50}, {0, 50}}});
  op = eraseCells(cut, {EdgeNear(cut, {95, 45, 0})}, {});
  ASSERT_NE(op->GetResult(), nullptr);
  EXPECT_NEAR(Area(op->GetResult()), 5000, 0.01);
  // The four remaining borders are extended until they meet at (100, 50), which adds the triangle
  // of 0.5 * 10 * 10 = 50 to the 4950 before.
  EXPECT_EQ(op->GetResult()->GetNbCells(1), 4);

  // A vertex in the middle of a border.
  ZavBody* knot = Sheet({{{0, 0}, {50, 0}, {100, 0}, {100, 50}, {0, 50}}});
  ASSERT_EQ(knot->GetNbCells(1), 5);
  op = eraseCells(knot, {}, {VertexNear(knot, {50, 0, 0})});
  ASSERT_NE(op->GetResult(), nullptr);
  // The two halves of the lower border lie on one line and become one edge.
  EXPECT_EQ(op->GetResult()->GetNbCells(1), 4);

  // The rim of a hole takes the hole along, and the face that it lies in: refused on a block, whose top cannot go.
  ZavBody* chamfered = scene.Chamfered(scene.Block(100, 60, 40), {{50, 0, 40}}, 5);
  op = Erase(chamfered, {});
  // The lower rim of the chamfer, at z = 40 - 5 = 35. Chamfer and front meet at an angle here, so
  // neither continues the other.
  op->SetEdgeToEraseList({EdgeNear(chamfered, {50, 0, 35})});
  EXPECT_NE(op->Run(), 0);
}

// 100 x 60 x 40, with a bulge on its top from x = 60 on.
static TopoDS_Shape BulgedBlock() {
  // Outline in x and z. Edges 0 to 3 join the corners in this order and are straight; edge 4 leads
  // from (100, 40) back to (60, 40) over the bulge.
  const double corners[][2] = {{60, 40}, {0, 40}, {0, 0}, {100, 0}, {100, 40}};
  TopoDS_Edge edges[2][5];  // front and back; the last one runs over the bulge
  BRepBuilderAPI_MakeWire outlines[2];
  std::vector<TopoDS_Shape> faces;
  for (const int side : {0, 1}) {
    const auto at = [&](int i) { return gp_Pnt(corners[i % 5][0], 60 * side, corners[i % 5][1]); };
    TColgp_Array1OfPnt bulge(1, 3);
    // The middle point pulls the curve up without lying on it: the top is at z = 42, halfway to
    // 44. The area under the curve is 2 / 3 of the triangle 0.5 * 40 * 4 = 80, and over 60 of
    // depth this makes 3200.
    bulge(1) = at(4), bulge(2) = gp_Pnt(80, 60 * side, 44), bulge(3) = at(0);
    for (int i = 0; i < 5; ++i) {
      edges[side][i] =
          i < 4 ? BRepBuilderAPI_MakeEdge(at(i), at(i + 1)) : BRepBuilderAPI_MakeEdge(new Geom_BezierCurve(bulge));
      outlines[side].Add(edges[side][i]);
    }
    faces.push_back(BRepBuilderAPI_MakeFace(outlines[side].Wire(), true));
  }
  // Rules a face between each front edge and its partner at the back, five in all; with the two
  // ends the block has seven.
  for (int i = 0; i < 5; ++i) faces.push_back(BRepFill::Face(edges[0][i], edges[1][i]));
  return Sew(faces).shape;
}

// A free-form face beside a plane takes on the plane when their common edge goes.
TEST_F(SingleEraseFace, AnEdgeBesideAPlaneFlattensTheOtherFace) {
  ZavBody* body = ZavBodyOf(scene.factory, BulgedBlock());
  // 240000 + 3200 = 243200, so the bulge is really there before the edge goes.
  ASSERT_GT(Volume(body), 243000);
  const auto op = Erase(body, {});
  op->SetEdgeToEraseList({EdgeNear(body, {60, 30, 40})});
  ASSERT_EQ(op->Run(), 0) << ErrorOf(*op);
  EXPECT_TRUE(IsSolid(op->GetResult(), 240000, 6));
}

TEST_F(SingleEraseFace, AnEdgeOfOneInstanceGoesFromAll) {
  // The base reaches up to z = 5 and swallows the blocks' bottoms, so an instance below has six
  // faces rather than seven.
  ZavBody* plate = scene.Block({-10, -10, -10}, {420, 70, 5});
  for (const double x : {0, 150, 300}) {
    gp_Trsf place;
    place.SetTranslation({x, 0, 0});
    plate = scene.Joined(plate, ZavBodyOf(scene.factory, BRepBuilderAPI_Transform(BulgedBlock(), place).Shape()));
  }
  ZavBody* body = Described(plate);
  std::vector<ZavListPtrZavFace> blocks;
  for (const double x : {0, 150, 300})
    blocks.push_back({FaceAt(body, {x + 30, 30, 40}), FaceAt(body, {x + 80, 30, 42}), FaceAt(body, {x, 30, 20}),
                      FaceAt(body, {x + 100, 30, 20}), FaceAt(body, {x + 50, 0, 20}), FaceAt(body, {x + 50, 60, 20})});
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(150, 0, 0), ZavPatternBuilding_Created));
  ASSERT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), blocks, row), nullptr);
  const auto edge = [&](double x) { return EdgeNear(body, {x + 60, 30, 40}); };
  // One edge, two or all three must lead to the same result, as the pattern passes the change on
  // to the instances that were not named.
  for (const ZavListPtrZavEdge& edges :
       {ZavListPtrZavEdge{edge(150)}, {edge(0), edge(300)}, {edge(0), edge(150), edge(300)}}) {
    const auto op = Erase(body, {});
    op->SetEdgeToEraseList(edges);
    ASSERT_EQ(op->Run(), 0) << ErrorOf(*op);
    // In each instance the flat top and the bulge become one face, and the 3200 of the bulge are
    // lost.
    EXPECT_EQ(FaceCount(op->GetResult()), FaceCount(body) - 3);
    EXPECT_NEAR(Volume(body) - Volume(op->GetResult()), 3 * 3200, 0.01);
    EXPECT_TRUE(ZavDRepNavigator(op->GetResult()->GetLiveBody()).LiveBodyHasPatterns());
  }

  // An upright corner between two walls of the second block. It cannot go, and the error is the
  // one about the pattern.
  const auto upright = Erase(body, {});
  upright->SetEdgeToEraseList({EdgeNear(body, {150, 0, 20})});
  EXPECT_NE(upright->Run(), 0);
  EXPECT_EQ(ErrorOf(*upright), "TopOpInDirectEditOpeInvalidPattern_ERR_8806");
}

// A whole instance of a pattern can go by itself. A part of one goes from all of them.
TEST_F(SingleEraseFace, OneInstanceOfAPatternGoesAsAWhole) {
  ZavBody* bosses = scene.Block(100, 60, 40);
  // Each boss adds 10 * 10 * 5 = 500, so the body has 241500 before an instance goes.
  for (const double x : {10, 40, 70}) bosses = scene.Joined(bosses, scene.Block({x, 20, 40}, {x + 10, 30, 45}));
  ZavBody* body = Described(bosses);
  const auto facesOf = [](double x) {
    return std::vector<ZavMathPoint>{{x + 5, 25, 45}, {x, 25, 42}, {x + 10, 25, 42}, {x + 5, 20, 42}, {x + 5, 30, 42}};
  };
  std::vector<ZavListPtrZavFace> instances;
  for (const double x : {10, 40, 70}) {
    instances.push_back({});
    for (const ZavMathPoint& at : facesOf(x)) instances.back().Append(FaceAt(body, at));
  }
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(30, 0, 0), ZavPatternBuilding_Created));
  ASSERT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), instances, row), nullptr);

  // With the top and all four walls of the middle boss picked, the other two stay: 241500 - 500 =
  // 241000.
  const auto whole = Erase(body, facesOf(40));
  ASSERT_EQ(whole->Run(), 0) << ErrorOf(*whole);
  EXPECT_NEAR(Volume(whole->GetResult()), 241000, 0.01);
  // Only the top is picked here, and the operator is not run itself; below it has to derive the
  // matching edit of the pattern's reference.
  const auto part = Erase(body, {{45, 25, 45}});

  // Moved out because the navigator that hands it over is a temporary.
  const auto pattern = std::move(ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()[0]);
  ZavBody* copy = nullptr;
  ZavHoxJournalList oldToNew(&scene.configuration);
  // The edit is made on a copy of the reference, and oldToNew tells which cell of the copy stands
  // for which cell of the reference.
  ASSERT_EQ(pattern->GetReferenceLiveBody()->Duplicate(&scene.factory, &scene.configuration, copy, &oldToNew), S_OK);
  std::unique_ptr<ZavRiloShapeOperator> onReference;
  part->GetImpl()->ComputeTheNewReference(part->GetImpl()->GetLiveInfra().AppendInputBody(copy), &oldToNew, *pattern, 1,
                                          true, onReference, scene.topData, 0, {}, 0);
  ASSERT_NE(onReference, nullptr);
  ASSERT_EQ(onReference->Run(), 0);
  // A loss of 10 * 10 = 100 means that the top went and nothing was closed in its place.
  EXPECT_NEAR(Area(copy) - Area(onReference->GetResult()), 100, 0.01) << "the top of the boss";

  // Nothing is known to have become of the reference.
  const auto edge = Erase(body, {});
  edge->SetEdgeToEraseList({EdgeNear(body, {45, 20, 45})});
  // Without entries in the journal the picked edge cannot be traced to the copy. The call then
  // reports an error and also empties onReference, which still held the operator from above.
  ZavHoxJournalList nothing(&scene.configuration);
  edge->GetImpl()->ComputeTheNewReference(edge->GetImpl()->GetLiveInfra().AppendInputBody(copy), &nothing, *pattern, 1,
                                          true, onReference, scene.topData, 0, {}, 0);
  EXPECT_EQ(onReference, nullptr);
  EXPECT_EQ(ErrorOf(*edge), "TopOpInDirectEditEraseOpe_ERR_8437");
}

TEST_F(SingleEraseFace, APartOfAnInstanceGoesFromAll) {
  ZavBody* bosses = scene.Block(100, 60, 40);
  for (const double x : {10, 40, 70}) bosses = scene.Joined(bosses, scene.Block({x, 20, 40}, {x + 10, 30, 45}));
  ZavBody* body = Described(scene.Chamfered(bosses, {{15, 20, 45}, {45, 20, 45}, {75, 20, 45}}, 2));
  // A bevel of 2 takes 0.5 * 2 * 2 * 10 = 20 from each boss.
  EXPECT_NEAR(Volume(body), 241500 - 3 * 20, 0.01);
  std::vector<ZavListPtrZavFace> instances;
  // The bevel has to be listed with its instance, or erasing it would not be a change to the
  // pattern. Its middle is at y = 21, z = 44.
  for (const double x : {10, 40, 70})
    instances.push_back({FaceAt(body, {x + 5, 25, 45}), FaceAt(body, {x, 25, 42}), FaceAt(body, {x + 10, 25, 42}),
                         FaceAt(body, {x + 5, 20, 42}), FaceAt(body, {x + 5, 30, 42}), FaceAt(body, {x + 5, 21, 44})});
  const auto row = SharedPtr<ZavPatternManifoldSpecificationAttribute>::Take(
      new ZavPatternManifoldSpecificationAttribute(3, ZavMathVector(30, 0, 0), ZavPatternBuilding_Created));
  ASSERT_NE(ZavRiloPatternUtilities::DeclarePattern(*body->GetLiveBody(), instances, row), nullptr);
  const auto bevel = Erase(body, {{45, 21, 44}});
  ASSERT_EQ(bevel->Run(), 0) << ErrorOf(*bevel);
  // One bevel was picked, but the full 241500 shows that all three edges are sharp again.
  EXPECT_NEAR(Volume(bevel->GetResult()), 241500, 0.01);
}

TEST_F(SingleEraseFace, WarnsWhenAGroupOfTheUserLosesAFace) {
  ZavBody* plate = Described(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}}));
  ZavLiveBody& live = *plate->GetLiveBody();
  // The group holds a single face, one half of the hole at x = 25.
  live.AddGroup(std::make_shared<ZavCellManifoldGroup>(
      &scene.factory, 0, ZavCellManifoldGroupLayerCatalog::GetDRepGroupThreadLayer(),
      ZavListPtrZavCellManifold{live.GetCellManifold(FaceAt(plate, {25, 25, 5}))}));
  // Both holes can be erased, and the warning does not make the run fail; it appears for the
  // grouped hole alone.
  for (const double x : {25, 75}) {
    const auto op = Erase(plate, {{x, 25, 5}});
    ASSERT_EQ(op->Run(), 0);
    const ZavError* warning = op->GetImpl()->GetPersistentCellInfra()->GetLastWarning();
    EXPECT_EQ(warning ? warning->GetKey() : "", x == 25 ? "TopOpInWarningThreadGroupImpactEraseOpe_WNG_8443" : "");
  }
}

TEST_F(SingleEraseFace, WiresLoseEdgesAndVertices) {
  ZavBody* sheet = Sheet({{{0, 0}, {50, 0}, {100, 0}, {100, 50}, {0, 50}}});
  ZavListPtrZavCell border;
  sheet->GetAllCells(1, border);
  ZavBody* wire = ZavfynBodyUtil::CreateBodyByExtract(border);
  struct Case {
    const char* what;
    ZavListPtrZavEdge edges;
    ZavListPtrZavVertex vertices;
    int left;
  };
  // The wire has five edges. At (50, 0) two of them lie on one line and merge, which leaves four;
  // at (100, 50) they meet at a right angle, so both go and three remain.
  for (const Case& each :
       std::vector<Case>{{"an edge", {EdgeNear(wire, {100, 25, 0})}, {}, 4},
                         {"a vertex that edges continue over", {}, {VertexNear(wire, {50, 0, 0})}, 4},
                         {"a corner with its edges", {}, {VertexNear(wire, {100, 50, 0})}, 3}}) {
    SCOPED_TRACE(each.what);
    const auto op = Erase(wire, {});
    op->SetEdgeToEraseList(each.edges);
    op->SetVertexToEraseList(each.vertices);
    EXPECT_EQ(op->Run(), 0) << ErrorOf(*op);
    if (op->GetResult()) {
      EXPECT_EQ(op->GetResult()->GetNbCells(1), each.left);
    }
  }
}

TEST_F(SingleEraseFace, ErasingEverythingLeavesAnEmptyBody) {
  ZavBody* block = scene.Block(100, 60, 40);
  const auto op = Erase(block, {{50, 30, 0}, {50, 30, 40}, {0, 30, 20}, {100, 30, 20}, {50, 0, 20}, {50, 60, 20}});
  ASSERT_EQ(op->Run(), 0) << ErrorOf(*op);
  // Unlike a refused run, which gives null, this one gives a body, only without domains.
  ASSERT_NE(op->GetResult(), nullptr);
  EXPECT_EQ(op->GetResult()->GetNbDomains(), 0);
}

TEST_F(SingleEraseFace, ARecordRunsAgainAndTellsItsOptions) {
  auto op = Erase(scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}}), {{25, 25, 5}});
  ZavHoxOutput dump;
  op->Dump(dump);
  // Read before any option is set, so it shows the default, mode 1.
  EXPECT_NE(dump.GetText().find("_ClosureMode = 1 : Try closure, if failed suppress the faces from shell\n"),
            std::string::npos);
  op->SetMaxDeviationAllowed(0.2);
  op->SetClosureMode(2);
  ZavMathStream record;
  op->WriteInput(record);
  RecordToRead stream(record);
  // Loaded at twice the size: the deviation is a length and grows from 0.2 to 0.4, the mode is no
  // length and stays 2, and the volume grows eightfold, 60000 * 8 = 480000.
  const auto loaded = ZavLoadRiloShapeSingleEraseFace(stream, 2);
  ASSERT_NE(loaded, nullptr);
  EXPECT_DOUBLE_EQ(loaded->GetImpl()->options.maxDeviationAllowed, 0.4);
  EXPECT_EQ(loaded->GetImpl()->options.closureMode, 2);
  ASSERT_EQ(loaded->Run(), 0);
  EXPECT_NEAR(Volume(loaded->GetResult()), 480000, 0.01);
}

// They list the faces among the bodies, and tell only whether gaps are closed, or not even that.
TEST_F(SingleEraseFace, OldRecordsAreRead) {
  class OldRecord : public ZavRiloShapeSingleEraseFaceImpl {
   public:
    using ZavRiloShapeSingleEraseFaceImpl::ZavRiloShapeSingleEraseFaceImpl;
    short version = 0;
    // Must be called before WriteInput, because it puts the faces among the input objects, where
    // the old layout has them.
    void RequireDefinitionOfInputAndOutputObjects() override {
      ZavRiloShapeSingleEraseFaceImpl::RequireDefinitionOfInputAndOutputObjects();
      for (ZavFace* face : GetInputFacesToModify()) AddInputObject(face);
    }
    void WriteInput(ZavMathStream& stream) override {
      // Passes over the direct base class, whose own fields would follow the newer layout.
      ZavRiloShapeSingleModifyFaceImpl::WriteInput(stream);
      stream.OpenWriteStreamHeader(1, "");
      stream.WriteShort(version, "iVersion");
      // Only the number of faces is written here, since the faces themselves are among the input
      // objects.
      stream.WriteLong(GetInputFacesToModify().Size(), "NbFacesToErase");
      stream.WriteBoolean(true, "AllowDimensionChange");
      // Version 4 has no such field, and the loader then takes mode 1; the false of version 5
      // becomes mode 0.
      if (version == 5) stream.WriteBoolean(false, "ClosureMode");
      stream.WriteBoolean(false, "FromNonManifoldLump");
      stream.WriteBoolean(false, "NoRemoveFeature");
      stream.WriteLong(0, "NbEdges");
      stream.CloseWriteStreamHeader();
    }
  };
  ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}});
  for (const auto& [version, closureMode] : {std::pair<short, int>{4, 1}, {5, 0}}) {
    SCOPED_TRACE(version);
    OldRecord old(&scene.factory, ZavListPtrZavBody{plate}, &scene.configuration, {FaceAt(plate, {25, 25, 5})});
    old.version = version;
    old.RequireDefinitionOfInputAndOutputObjects();
    ZavMathStream record;
    old.WriteInput(record);
    RecordToRead stream(record);
    const auto loaded = ZavLoadRiloShapeSingleEraseFace(stream);
    ASSERT_NE(loaded, nullptr);
    EXPECT_EQ(loaded->GetImpl()->options.closureMode, closureMode);
    ASSERT_EQ(loaded->Run(), 0);
    // The count of six faces is the same in both cases, a closed plate or an open skin, so this
    // flag tells them apart. The open one is accepted because the record allows the change of
    // dimension.
    EXPECT_EQ(loaded->GetDimensionChanged(), closureMode == 0);
    EXPECT_EQ(FaceCount(loaded->GetResult()), 6);
  }
}
