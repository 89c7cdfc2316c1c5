// Volumes of a partition with their neighbours.

#include "SweptVolumes.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSweepDirectionCheckerOpe.h"
#include "ZavfynSweepabilityCheckerOpe.h"
#include "ZavfynSweepableElementContext.h"
#include "ZavfynSweepableElementsHunterOpe.h"

namespace {

// A slab on a slab, each with one direction.
struct TwoSlabs {
  // Glues two blocks that meet at z = 20 and leaves each with one direction. The second volume
  // ends on the shared face in both variants. The first runs along that face if firstRunsAlong is
  // set and ends on it otherwise, so either way the two want different things from one face.
  TwoSlabs(bool firstRunsAlong) {
    ZavBody* body = scene.Glued({scene.Block(100, 60, 20), scene.Block({0, 0, 20}, {100, 60, 40})});
    checker = ZavCreatefynPartitionQualityCheckerOpe(&scene.factory, scene.topData, *body);
    checker->Run();
    // The checker counts its bodies from 1, the vector from 0: body 1 becomes volumes[0] and
    // list[1].
    for (int i : {1, 2}) {
      // These are copies, so narrowing their directions leaves the checker's own bodies as they
      // were. Each has its own allocation, which keeps the pointers in the list valid while the
      // vector grows.
      volumes.push_back(std::make_unique<ZavfynAPSweepableBody>(*checker->GetSweepableBody(i)));
      list.Append(volumes.back().get());
    }
    shared = FaceAt(body, {50, 30, 20});
    KeepOne(*volumes[0], [&](const auto& direction) {
      return (firstRunsAlong ? direction.GetRibbonFaces() : direction.GetTargetFaces()).Contains(shared);
    });
    KeepOne(*volumes[1], [&](const auto& direction) { return direction.GetTargetFaces().Contains(shared); });
  }

  // Reduces the volume to the first direction that fits. If none fits, the volume keeps all it
  // had. The return matters, since the loop must not go on over a list that has just been
  // replaced.
  template <class Fits>
  static void KeepOne(ZavfynAPSweepableBody& volume, Fits fits) {
    for (ZavfynAPSweepDirection* direction : volume.GetSweepDirections())
      if (fits(*direction)) return volume.SetSweepDirections({direction});
  }

  // Declared first and therefore destroyed last: the checker and the volumes below are built on
  // its factory.
  Scene scene;
  std::unique_ptr<ZavfynPartitionQualityCheckerOpe> checker;
  std::vector<std::unique_ptr<ZavfynAPSweepableBody>> volumes;
  // Does not own its entries; they belong to the vector above.
  ZavListPtrZavfynAPSweepableBody list;
  ZavFace* shared;
};

}  // namespace

// In both variants the first volume keeps its direction and the second, which ends on the shared
// face, loses its own.
TEST(SweepDirections, DoNotEndOnWhatANeighbourSweepsAlongOrEndsOn) {
  for (const bool firstRunsAlong : {true, false}) {
    TwoSlabs slabs(firstRunsAlong);
    // Has to come before the checks, which need to know who neighbours whom. The next line shows
    // the result for the first volume.
    ZavfynAPSweepableBody::ComputeInterfaces(slabs.list);
    EXPECT_EQ(slabs.volumes[0]->GetNeighbourSweepableBodies(), ZavListPtrZavfynAPSweepableBody{slabs.list[2]});
    ZavfynSweepDirectionCheckerOpe::DirectionTable table;
    table.Insert(slabs.list[1], slabs.list[1]->GetSweepDirections());
    EXPECT_FALSE(ZavfynSweepDirectionCheckerOpe::CheckDirectionTable(table));  // nothing new is bound

    const auto checker = ZavCreatefynSweepDirectionCheckerOpe(&slabs.scene.factory, slabs.scene.topData,
                                                              *slabs.volumes[0]->GetBody(), slabs.list);
    // Zero means that the run went through, not that the directions agreed; the disagreement is
    // reported in the list of inconsistent faces.
    ASSERT_EQ(checker->Run(), 0);
    ZavListPtrZavFace inconsistent;
    checker->GetInconsistentInterfaceList(inconsistent);
    EXPECT_EQ(inconsistent, ZavListPtrZavFace{slabs.shared});
    const auto agreed = checker->GetOutputSweepableBodyList();
    // This result counts from 0, unlike the pointer lists, so agreed[1] belongs to slabs.list[2].
    ASSERT_EQ(agreed.size(), 2);
    EXPECT_TRUE(agreed[0]->HasSweepDirection());
    EXPECT_FALSE(agreed[1]->HasSweepDirection());
    EXPECT_TRUE(slabs.volumes[1]->HasSweepDirection());  // what was given stays
  }
}

// Two halves meet at x = 50. A table with directions for one of them shows what is left for the
// other, while the volumes themselves stay unchanged.
TEST(SweepDirections, ThatWouldBindANeighbourAreToldBefore) {
  Scene scene;
  const SweptVolumes halves(scene, scene.Glued({scene.Block(50, 60, 20), scene.Block({50, 0, 0}, {100, 60, 20})}));
  ZavfynAPSweepableBody first(*halves.checker->GetSweepableBody(1)), second(*halves.checker->GetSweepableBody(2));
  ZavfynAPSweepableBody::ComputeInterfaces({&first, &second});
  const ZavFace* shared = FaceAt(first.GetBody(), {50, 30, 10});
  // The first half can run along the shared face in the four directions across x. The second can
  // end on it in one, towards lower x.
  ZavListPtrZavfynAPSweepDirection along, onto;
  for (ZavfynAPSweepDirection* direction : first.GetSweepDirections())
    if (direction->GetRibbonFaces().Contains(shared)) along.Append(direction);
  for (ZavfynAPSweepDirection* direction : second.GetSweepDirections())
    if (direction->GetTargetFaces().Contains(shared)) onto.Append(direction);
  ZavfynSweepDirectionCheckerOpe::DirectionTable table;
  table.Insert(&first, along);
  EXPECT_FALSE(ZavfynSweepDirectionCheckerOpe::CheckDirectionTable(table));
  // The check has added the neighbour to the table by itself: of its 6 directions, the one that
  // ends on the shared face is gone, which leaves 5.
  EXPECT_EQ(table[&second].Size(), 5);
  // The check above left an entry for the second half, so the table is emptied before both get
  // entries of the test's choosing.
  table.RemoveAll();
  table.Insert(&first, along);
  table.Insert(&second, onto);
  // Now the second half comes with a choice of its own that clashes with the first, and the answer
  // turns true.
  EXPECT_TRUE(ZavfynSweepDirectionCheckerOpe::CheckDirectionTable(table));
  EXPECT_EQ(second.GetNbSweepDirections(), 6);
}

// The middle cylinder, radius 20 from z = 30 to 70, carries a smaller neighbour on each end:
// radius 10 below and radius 12 above. Both ends are thus divided by a print, and the volume
// cannot be swept.
TEST(SweptVolume, TellsWhichEndsNeighboursPrintOn) {
  Scene scene;
  ZavBody* shaft =
      scene.Glued({scene.Cylinder(0, 0, 10, 30), scene.Cylinder(0, 0, 20, 40, 30), scene.Cylinder(0, 0, 12, 25, 70)});
  ZavPersistentCellInfra infra(&scene.factory, &scene.configuration);
  ZavListPtrZavPersistentBody parts;
  ZavfynBodyUtil::GetMonoVolumePBodyList(infra.AppendInputBody(shaft), parts);
  ZavListPtrZavFace shared;
  ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(shaft, shared);

  const auto hunter = ZavCreatefynSweepableElementsHunterOpe(&scene.factory, scene.topData, *parts[2], infra);
  ASSERT_EQ(hunter->Run(), 0);
  const auto elements = hunter->GetOutputContext();
  const auto checker = ZavCreatefynSweepabilityCheckerOpe(&scene.factory, scene.topData, *parts[2], infra);
  // The checker gets a plain pointer and elements keeps the ownership, so elements has to live as
  // long as the checker uses it.
  checker->SetSEContext(elements.get());
  checker->SetInterfaces(shared);
  checker->SetNeighbourBodies(ZavListPtrZavPersistentBody{parts[1], parts[3]});
  // The run succeeds although the answer is no: the return code and the sweepability are separate
  // results.
  ASSERT_EQ(checker->Run(), 0);
  EXPECT_FALSE(checker->GetSweepability());
  // The reason is noted on the element in the hunter's context, which is found again through the
  // faces of the checked body.
  EXPECT_TRUE(elements->GetElementWithFaces(checker->GetSweepableBody()->GetFaces())->HasTwoInterfaceIssues());
}

// Directions can be carried over to a body that holds the same cells. The glued input holds those
// of its first part, whereas the second part does not have them all.
TEST(SweptVolume, KeepsItsDirectionsOnALaterBody) {
  Scene scene;
  ZavPersistentCellInfra infra(&scene.factory, &scene.configuration);
  ZavBody* body = scene.Glued({scene.Block(50, 60, 20), scene.Block({50, 0, 0}, {100, 60, 20})});
  ZavPersistentBody* input = infra.AppendInputBody(body);
  ZavListPtrZavPersistentBody parts;
  ZavfynBodyUtil::GetMonoVolumePBodyList(input, parts);
  const SweptVolumes halves(scene, parts[1]->GetBody());
  const ZavfynAPSweepableBody& half = *halves.checker->GetSweepableBody(1);
  ZavfynAPSweepableBody image, elsewhere;
  EXPECT_EQ(image.SetFromMappedBody(half, parts[1], input), 0);
  EXPECT_EQ(image.GetNbSweepDirections(), 6);
  // Refused with 1, and the target is left without directions.
  EXPECT_EQ(elsewhere.SetFromMappedBody(half, parts[1], parts[2]), 1);
  EXPECT_FALSE(elsewhere.HasSweepDirection());
  // Two boxes of 50 x 60 x 20 make 2 x 60000.
  EXPECT_NEAR(ZavfynAPUtilities::ComputeBoundingBoxesVolume(parts), 120000, 1e-3);
}

// Without the switch there is no moved body at all, just null. With it, the inverse call must
// bring the block back to where it stood.
TEST(StabilityCheck, MovesABodyThereAndBackWhenItIsAskedFor) {
  Scene scene;
  ZavPersistentCellInfra infra(&scene.factory, &scene.configuration);
  ZavPersistentBody* input = infra.AppendInputBody(scene.Block(10, 20, 30));
  EXPECT_EQ(ZavfynAPUtilities::ApplyAlgoStabilityTransformation(input), nullptr);
  const auto active = ZavScopedSwitch::Environment("ZavAlgoStabilityCheck_active", "1");
  const auto turn = ZavScopedSwitch::Environment("ZavAlgoStabilityCheck_rotation_z", "90");
  const auto shift = ZavScopedSwitch::Environment("ZavAlgoStabilityCheck_translation_x", "5");
  ZavPersistentBody* moved = ZavfynAPUtilities::ApplyAlgoStabilityTransformation(input);
  const ZavMathBox box = moved->GetBody()->GetBoundingBox();
  // The shift comes before the turn. The block spans x 0 to 10 and y 0 to 20; shifted, x is 5 to
  // 15; turned by 90 degrees, (x, y) becomes (-y, x), so x starts at -20 and y at 5. The other
  // order would give -15 and 0.
  EXPECT_NEAR(box.GetLowLimit().GetX(), -20, 1e-6);
  EXPECT_NEAR(box.GetLowLimit().GetY(), 5, 1e-6);
  ZavPersistentBody* back = ZavfynAPUtilities::ApplyInverseAlgoStabilityTransformation(moved);
  EXPECT_NEAR(back->GetBody()->GetBoundingBox().GetHighLimit().GetZ(), 30, 1e-6);
  EXPECT_NEAR(back->GetBody()->GetBoundingBox().GetLowLimit().GetX(), 0, 1e-6);
}
