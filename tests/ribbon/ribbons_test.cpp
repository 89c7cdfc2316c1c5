/*
 * Checks fillet and chamfer ribbons laid on the edges and faces of one block. They are compared by
 * kind and edges, updated from one another, and written to a stream and read back at another
 * scale. Reading has to follow the order of writing, since several records share one stream.
 */
#include <gmock/gmock.h>

#include "Solids.h"
#include "ZavError.h"
#include "ZavMathStream.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavVertexRibbonOrder.h"

namespace {

struct Ribbons : testing::Test {
  Scene scene;
  ZavListPtrZavEdge edges;
  ZavListPtrZavFace faces;
  // Ribbons are given pointers to these radii, so the fixture has to outlive them; the tests also
  // look here for unwanted changes.
  ZavDynFilletRadius nothing{0}, two{2}, five{5};

  Ribbons() {
    const ZavBody* block = scene.Block(100, 60, 40);
    block->GetAllEdges(edges);
    block->GetAllFaces(faces);
  }
};

TEST_F(Ribbons, AreComparedByKindAndEdges) {
  using Utilities = ZavRiloRibbonUtilities;
  ZavDynEdgeFilletRibbon fillet({edges[1], edges[2]}, {&two}), turned({edges[2], edges[1]}, {&five}),
      other({edges[3]}, {&two});
  ZavDynChamferRibbon chamfer({edges[1], edges[2]}, {faces[1]}, ZavDynChamfer_TwoLengths, 1, 1);

  // Neither the order of the edges nor the radii count, but a chamfer on the same edges is no
  // match.
  EXPECT_TRUE(Utilities::AreRibbonsOnSameInputs(&fillet, &turned));
  EXPECT_FALSE(Utilities::AreRibbonsOnSameInputs(&fillet, &chamfer));
  EXPECT_FALSE(Utilities::AreRibbonsOnSameInputs(&fillet, nullptr));
  EXPECT_TRUE(Utilities::AreRibbonsInputs(&fillet, {edges[2]}));
  EXPECT_FALSE(Utilities::AreRibbonsInputs(&chamfer, {edges[2]}));
  // Null entries are passed over and the first match wins: turned stands before the fillet itself.
  EXPECT_EQ(Utilities::EquivalentEdgeFilletRibbonInList(&fillet, {nullptr, &other, &turned, &fillet}), &turned);
  EXPECT_FALSE(Utilities::EquivalentChamferRibbonInList(&fillet, {&chamfer}));
  EXPECT_EQ(Utilities::ConvertZavDynChamferRibbonTypeByBoneChamferType(static_cast<ZavDynTypeChamfer>(7)), 7);
  // 7 is still carried over as it is; 8 falls back to 0.
  EXPECT_EQ(Utilities::ConvertZavDynChamferRibbonTypeByBoneChamferType(static_cast<ZavDynTypeChamfer>(8)), 0);

  // A ribbon without radii counts as all null, and so does a missing radius in the list below.
  EXPECT_TRUE(Utilities::AllRadiiNull(std::make_unique<ZavDynEdgeFilletRibbon>().get(), scene.factory));
  EXPECT_FALSE(Utilities::AllRadiiNull(&fillet, scene.factory));
  fillet.SetRadii({&nothing, nullptr, &nothing});
  EXPECT_TRUE(Utilities::AllRadiiNull(&fillet, scene.factory));
}

TEST_F(Ribbons, TakeOverRadiiButKeepTheirEdges) {
  ZavDynEdgeFilletRibbon target({edges[1]}, {&two, &two}), source({edges[2]}, {&five, &nothing}),
      longer({edges[2]}, {&five});
  source.SetFilletSectionType(ZavFilletSectionType_Conic, 0.3);
  ZavRiloRibbonUtilities::UpdateRibbon(&target, &source);
  EXPECT_EQ(target.GetRadii()[1]->GetRadius(), 5);
  EXPECT_EQ(target.GetRadii()[2]->GetRadius(), 0);
  EXPECT_EQ(target.GetConicParameter(), 0.3);
  EXPECT_EQ(target.GetSupport()[1], edges[1]);
  // The target took the values 5 and 0 over, but not by writing through its pointers: the shared
  // radius is still 2.
  EXPECT_EQ(two.GetRadius(), 2);

  // One radius against two in the target. The mismatch and a null source both throw and leave the
  // target as it was.
  EXPECT_THROW(ZavRiloRibbonUtilities::UpdateRibbon(&target, &longer), ZavInternalError);
  EXPECT_THROW(ZavRiloRibbonUtilities::UpdateRibbon(&target, nullptr), ZavInternalError);
  EXPECT_EQ(target.GetConicParameter(), 0.3);
}

TEST_F(Ribbons, ComeBackFromARecordAtItsScale) {
  ZavVertex* corner = edges[1]->GetStartVertex();
  ZavDynLiveFilletRadius named(3, nullptr, corner);
  named.SetManifoldParameterDescription(42);
  ZavDynEdgeFilletRibbon fillet({edges[1], edges[2]}, {&two, &named}, ZavDynEdgeFilletRibbon::Limited);
  fillet.SetVariable();
  ZavDynChamferRibbon chamfer({edges[3]}, {faces[2]}, ZavDynChamfer_AngleLength, 45, 6);
  const ZavVertexRibbonOrder order(corner, {{edges[1]}, {edges[2], edges[3]}});

  ZavMathStream out;
  fillet.Stream(&scene.factory, out, 1);
  chamfer.Stream(&scene.factory, out, 1);
  order.WriteInput(out, &scene.factory);

  ZavMathStream in(out.GetBytes());
  ZavDynEdgeFilletRibbon filletRead;
  ZavDynChamferRibbon chamferRead;
  // Read at scale 2: the radii 2 and 3 become 4 and 6 and the chamfer length 6 becomes 12, while
  // the angle of 45 stays.
  filletRead.UnStream(scene.factory, in, 1, 2);
  chamferRead.UnStream(scene.factory, in, 1, 2);
  const auto orderRead = ZavVertexRibbonOrder::CreateFromStream(in, scene.factory);

  EXPECT_EQ(filletRead.GetSupport(), fillet.GetSupport());
  EXPECT_EQ(filletRead.GetPropagationType(), ZavDynEdgeFilletRibbon::Limited);
  EXPECT_TRUE(filletRead.IsVariable());
  ASSERT_EQ(filletRead.GetRadii().Size(), 2);
  EXPECT_EQ(filletRead.GetRadii()[1]->GetRadius(), 4);
  ZavDynLiveFilletRadius* namedRead = filletRead.GetRadii()[2]->GetAsZavDynLiveFilletRadius();
  ASSERT_TRUE(namedRead);
  EXPECT_EQ(namedRead->GetRadius(), 6);
  // Cells come back as the very ones in the scene, not as copies.
  EXPECT_EQ(namedRead->GetLocation(), corner);
  EXPECT_EQ(namedRead->GetManifoldParameterDescription(), 42);
  EXPECT_EQ(chamferRead.GetLeftValue(), 45);  // an angle
  EXPECT_EQ(chamferRead.GetRightValue(), 12);
  EXPECT_EQ(chamferRead.GetSupport(), chamfer.GetSupport());
  EXPECT_EQ(orderRead->GetVertex(), corner);
  EXPECT_EQ(orderRead->GetListsOfEdges(), order.GetListsOfEdges());
}

}  // namespace
