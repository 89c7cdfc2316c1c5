/*
 * Checks which faces of a cube a flat blade cuts or touches. CutBy builds the blade, wraps both
 * bodies in an operator and asks for the faces, which are added to those already known.
 */
#include <gmock/gmock.h>

#include <BRepBuilderAPI_MakeFace.hxx>
#include <gp_Pln.hxx>

#include "Solids.h"
#include "ZavBodyKernel.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavRiloSplitUtilities.h"
#include "ZavfynContext.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Stands in for a real operator to supply the persistent bodies and their context. The body is
// input 1 and the blade input 2, and the operator itself is not run.
struct Splitting : ZavPersistentExtTopOperator {
  Splitting(Scene& scene, ZavBody* body, ZavBody* blade)
      : ZavPersistentExtTopOperator(&scene.factory, ZavListPtrZavBody{body, blade}, &scene.configuration) {
    ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(body, this));
  }
  int RunPersistentOperator() override { return 0; }
};

struct CutFaces : testing::Test {
  Scene scene;
  ZavBody* cube = scene.Block(10, 10, 10);
  ZavFace* At(double x, double y, double z) { return FaceAt(cube, {x, y, z}); }

  ZavListPtrZavFace CutBy(const gp_Pln& plane, const ZavListPtrZavFace& known = {}) {
    ZavBody* blade = ZavBodyOf(scene.factory, BRepBuilderAPI_MakeFace(plane, -50, 50, -50, 50).Shape());
    Splitting op(scene, cube, blade);
    ZavListPtrZavFace faces = known;
    ZavListPtrZavBody before, after;
    scene.factory.GetBodies(before);
    ZavRiloSplitUtilities::ComputeFacesCutByBlade(op.GetInputPersistentBody(2), op.GetInputPersistentBody(1),
                                                  op.GetPersistentContext(), faces);
    scene.factory.GetBodies(after);
    EXPECT_EQ(after, before);  // the intersection is gone
    return faces;
  }
};

TEST_F(CutFaces, AreThoseThatTheBladeCrosses) {
  // The plane at z = 5 passes through the four sides and misses top and bottom.
  EXPECT_THAT(CutBy(gp_Pln({0, 0, 5}, {0, 0, 1})),
              UnorderedElementsAre(At(5, 0, 5), At(5, 10, 5), At(0, 5, 5), At(10, 5, 5)));
}

TEST_F(CutFaces, AreBothNeighboursOfATouchedEdge) {
  // The tilted plane meets the cube just along the edge at x = 10, y = 10, and both faces beside
  // it count.
  EXPECT_THAT(CutBy(gp_Pln({10, 10, 0}, {1, 1, 0})), UnorderedElementsAre(At(10, 5, 5), At(5, 10, 5)));
}

TEST_F(CutFaces, JoinTheOnesKnownAlready) {
  ZavFace* top = At(5, 5, 10);
  // At z = 50 the blade misses the cube, and the known face is kept.
  EXPECT_THAT(CutBy(gp_Pln({0, 0, 50}, {0, 0, 1}), {top}), ElementsAre(top));
  // The plane at x = 5 cuts top, bottom, front and back. The top was known already and is not
  // listed twice.
  EXPECT_EQ(CutBy(gp_Pln({5, 0, 0}, {1, 0, 0}), {top}).Size(), 4);
}

TEST_F(CutFaces, NeedBothBodies) {
  Splitting op(scene, cube, scene.Block(1, 1, 1));
  ZavListPtrZavFace faces;
  EXPECT_THROW(ZavRiloSplitUtilities::ComputeFacesCutByBlade(nullptr, op.GetInputPersistentBody(1),
                                                             op.GetPersistentContext(), faces),
               ZavInternalError);
}

}  // namespace
