/*
 * Searches for all ways in which a drawn wire can be closed with edges of a body, and checks the
 * area and the side of each closure. Draw builds the wire on the body's own vertices where it can,
 * since the search goes on from the edges around the path's last vertex. Close then follows every
 * branch with its own copy of the path, fills each closed loop with a face and asks the path
 * whether that face fits. The last test covers input that starts no path.
 */
#include <gtest/gtest.h>

#include "Solids.h"
#include "ZavHoxOutput.h"
#include "ZavNewTopAssemble.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopologicalAutomaticFill.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynEdgePath.h"

namespace {

// One way to close the wire. The area is rounded to a whole number before it is stored, so
// comparing with == is reliable.
struct Closure {
  double area;
  bool raysFit, onMatterSide;
  bool operator==(const Closure&) const = default;
};

class EdgePath : public testing::Test {
 protected:
  Scene scene;
  ZavPersistentCellInfra infra{&scene.factory, &scene.configuration};

  // A wire through points; those at corners of the body share its vertices.
  ZavDomain* Draw(const ZavBody* on, const std::vector<ZavMathPoint>& points) {
    ZavBody* body = scene.factory.CreateBody("Drawn");
    ZavDomain* wire = body->CreateDomain(1);
    ZavVertex* last = nullptr;
    for (const ZavMathPoint& point : points) {
      ZavVertex* vertex = VertexNear(on, point);
      // The nearest vertex is used only if it lies within 1e-6 of the point; otherwise the point
      // gets a vertex of its own that no edge of the body touches.
      if (vertex->GetPoint().DistanceTo(point) > 1e-6) vertex = scene.factory.CreateVertex(point);
      if (last)
        wire->AddCell(scene.factory.CreateEdge(scene.factory.CreateLine(last->GetPoint(), point), last, vertex));
      last = vertex;
    }
    body->Completed();
    return body->GetDomain(1);
  }

  // All ways to close a wire with edges of the body, by area.
  std::vector<Closure> Close(ZavBody* body, const ZavDomain* wire) {
    ZavPersistentBody* input = infra.AppendInputBody(body);
    std::vector<std::unique_ptr<ZavfynEdgePath>> open, closed;
    open.push_back(std::make_unique<ZavfynEdgePath>(input, &infra));
    EXPECT_TRUE(open[0]->InitFromWire(wire));
    // Works on the last path put in, until none is left. A path that is neither closed nor alive
    // after a step is dropped.
    while (!open.empty()) {
      const auto path = std::move(open.back());
      open.pop_back();
      ZavListPtrZavEdge around, candidates;
      body->GetEdgesAround(path->GetCurrentVertex(), around);
      path->GetCandidateNextEdges(around, candidates);
      for (ZavEdge* next : candidates) {
        // Each candidate needs its own copy, because adding an edge changes the path and the
        // others must start from the same state.
        auto copy = std::make_unique<ZavfynEdgePath>(*path);
        EXPECT_NE(copy->GetId(), path->GetId());
        // Comes before AddEdge, as it judges the next edge against the other candidates from the
        // vertex where they part.
        if (copy->AcceptsNextEdge(next)) copy->UpdateLineMode(next, candidates);
        EXPECT_EQ(copy->AddEdge(next), S_OK);
        if (copy->IsClosed())
          closed.push_back(std::move(copy));
        else if (copy->IsAlive())
          open.push_back(std::move(copy));
      }
    }
    std::vector<Closure> closures;
    for (const auto& path : closed) {
      ZavListPtrZavCell edges;
      path->GetEdgesAsCells(edges);
      ZavBody* loop = ZavfynBodyUtil::CreateBodyByExtract(edges);
      ZavListPtrZavEdge rim;
      loop->GetAllEdges(rim);
      const auto fill = ZavCreateTopologicalAutomaticFill(&scene.factory, &scene.topData, loop, rim);
      EXPECT_EQ(fill->Run(), 0);
      ZavPersistentBody* closure = infra.AppendInputBody(fill->GetResult());
      // The three calls build on each other: the filled face is compared with the half lines, then
      // set as closure, and only after CheckMatterSide is the side asked for.
      const bool raysFit = path->CloseWithHalfLines(closure);
      EXPECT_EQ(path->SetClosureBody(closure), S_OK);
      EXPECT_EQ(path->CheckMatterSide(input), S_OK);
      closures.push_back({std::round(Area(fill->GetResult())), raysFit, path->IsClosedOnMatterSide()});
    }
    // Makes the result independent of the order of the search. Closures of equal area may still
    // come in any order, so tests with equal areas expect equal entries.
    std::sort(closures.begin(), closures.end(), [](const Closure& a, const Closure& b) { return a.area < b.area; });
    return closures;
  }
};

}  // namespace

TEST_F(EdgePath, ADiagonalClosesOnBothSides) {
  ZavBody* cube = scene.Block(10, 10, 10);
  // The diagonal halves the 10 x 10 top, and each half is 50.
  EXPECT_EQ(Close(cube, Draw(cube, {{0, 0, 10}, {10, 10, 10}})),
            (std::vector<Closure>{{50, true, true}, {50, true, true}}));
}

TEST_F(EdgePath, AHoleIsClosedWhereItIsOpen) {
  // The tool reaches from z = -1 to 11, past both sides of the plate, so the hole goes right
  // through.
  ZavBody* frame = scene.Cut(scene.Block(60, 60, 10), scene.Block({20, 20, -1}, {40, 40, 11}));
  EXPECT_EQ(Close(frame, Draw(frame, {{20, 20, 10}, {40, 40, 10}})),
            (std::vector<Closure>{{200, true, true}, {200, true, true}}));
  // Drawn beside the hole: one closure would cover the frame, the other one an edge of the hole.
  const auto beside = Close(frame, Draw(frame, {{20, 20, 10}, {20, 10, 10}, {40, 10, 10}, {40, 20, 10}}));
  ASSERT_EQ(beside.size(), 2u);
  // The strip between wire and hole is 20 x 10 = 200 and lies on the frame. Going round the hole
  // adds its 20 x 20, which makes 600.
  EXPECT_EQ(beside[0].area, 200);
  EXPECT_FALSE(beside[0].onMatterSide);
  EXPECT_EQ(beside[1].area, 600);
  EXPECT_FALSE(beside[1].raysFit);
}

// Two squares side by side: the edge between them bounds no closure.
TEST_F(EdgePath, ClosuresDoNotRunAcrossAPlane) {
  ZavBody *left = scene.Block(10, 10, 10), *right = scene.Block({10, 0, 0}, {20, 10, 10});
  ZavBody* tops[] = {ZavfynBodyUtil::CreateBodyByExtract({FaceAt(left, {5, 5, 10})}, left),
                     ZavfynBodyUtil::CreateBodyByExtract({FaceAt(right, {15, 5, 10})}, right)};
  const auto sew = ZavPJexCreateNewTopAssemble(&scene.factory, &scene.topData, {tops[0], tops[1]});
  ASSERT_EQ(sew->Run(), 0);
  ZavBody* sheet = sew->GetResult();
  ASSERT_EQ(FaceCount(sheet), 2);
  std::vector<double> areas;
  for (const Closure& closure : Close(sheet, Draw(sheet, {{0, 0, 10}, {-5, 5, 10}, {0, 10, 10}})))
    areas.push_back(closure.area);
  // The drawn triangle has 10 x 5 / 2 = 25, closed by the edge at x = 0. Going round the whole
  // sheet adds 200. A loop through the shared edge would give 125 and must not appear.
  EXPECT_EQ(areas, (std::vector<double>{25, 225}));
}

TEST_F(EdgePath, WhatIsNoOpenWireIsRefused) {
  ZavBody* cube = scene.Block(10, 10, 10);
  ZavfynEdgePath path(infra.AppendInputBody(cube), &infra);
  EXPECT_FALSE(path.InitFromWire(cube->GetDomain(1)));
  EXPECT_FALSE(path.InitFromWire(nullptr));
  // The first three points lie at z = 10 and the last at z = 20, off their plane.
  EXPECT_FALSE(path.InitFromWire(Draw(cube, {{0, 0, 10}, {10, 0, 10}, {10, 10, 10}, {20, 20, 20}}))) << "in no plane";
  EXPECT_FALSE(path.IsAlive());
  // After a refusal the path is dead, and adding even an edge of the body fails with a code
  // instead of throwing.
  EXPECT_EQ(path.AddEdge(EdgeNear(cube, {5, 0, 0})), E_FAIL);
  EXPECT_THROW(ZavfynEdgePath(nullptr, &infra), ZavError);
}
