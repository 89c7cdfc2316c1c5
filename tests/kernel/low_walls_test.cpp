#include <gtest/gtest.h>

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakeBox.hxx>

#include "BlendKernel.h"
#include "ChamferFeaturesKernel.h"
#include "KernelSolids.h"
#include "ReintersectKernel.h"

using namespace kernel_test;

namespace {

// The mouth of a recess has a bevel that leaves little of its walls. Nothing is left of these as the top sinks.
TEST(MoveFaces, ABevelEndsOnTheFloorOfAShallowRecess) {
  const TopoDS_Shape recess = BRepPrimAPI_MakeBox(gp_Pnt(10, 10, 9.4), gp_Pnt(20, 16, 11)).Solid();
  const TopoDS_Shape sharp = ToNormalForm(BRepAlgoAPI_Cut(Block(40, 30, 10), recess).Shape()).shape;
  ChamferRibbon mouth{{}, 0.5};
  for (const gp_Pnt& middle : {gp_Pnt(15, 10, 10), gp_Pnt(15, 16, 10), gp_Pnt(10, 13, 10), gp_Pnt(20, 13, 10)})
    mouth.edges.push_back(EdgeAt(sharp, middle));
  const TopoDS_Shape solid = Chamfer(sharp, {mouth}).shape;
  std::vector<BevelToKeep> bevels;
  for (const Bevel& bevel : RecogniseChamfers(FaceGraph(solid)).chamfers)
    bevels.push_back({bevel.faces, {bevel.supports[0], bevel.supports[1]}});
  gp_Trsf down;
  down.SetTranslation({0, 0, -0.2});
  const TopoDS_Shape lower = MoveFaces(solid, {FaceAt(solid, 30, 20, 10)}, down, true, bevels).shape;
  const double hollow = 0.4 / 6 * (11 * 7 + 4 * 10.6 * 6.6 + 10.2 * 6.2);  // from the mouth to the floor
  EXPECT_TRUE(IsSolid(lower, 40 * 30 * 9.8 - hollow, 11, 1e-3));
}

}  // namespace
