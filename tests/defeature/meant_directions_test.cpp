/*
 * Leans one side of a small pad by 3 degrees, joins the pad to a block and lets the draft be
 * removed with a filter whose direction is slightly tilted.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "Solids.h"
#include "ZavDefeatureOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"

// A filter's direction that is a little off means the pad's own one: against the given one, other sides would lean,
// too.
TEST(DraftFilters, MeanADirectionThatTheSolidHas) {
  Scene scene;
  ZavBody* pad = scene.Block({40, 20, 40}, {50, 30, 45});
  const auto draft = ZavCreateRiloShapeDraftFaceOpe(&scene.factory, &scene.topData, pad, {FaceAt(pad, {50, 25, 43})},
                                                    3 * std::numbers::pi / 180);
  // The neutral face is the pad's foot at z = 40, which keeps its size.
  draft->SetNeutral(ZavListPtrZavFace{FaceAt(pad, {45, 25, 40})}), draft->SetDRepBehavior(&scene.behavior);
  ASSERT_EQ(draft->Run(), 0);
  ZavBody* solid = scene.Joined(scene.Block(100, 60, 40), draft->GetResult());

  const auto options = ZavCreateDefeatureRunOptions();
  options->SetRecognizeDraft(true), options->SetSelectAllFacesFromDraft(true);
  const auto filter = ZavCreateDefeatureDraftSelectionFilter();
  // This is atan(0.05), about 2.9 degrees, off the z axis and so within the tolerance of 5.
  filter->SetPullingDirection({0, 0.05, 1}, 5);
  const auto op = ZavCreateDefeatureOpe(&scene.factory, &scene.topData, solid, options.get());
  op->AppendSelectionFilter(filter.get());
  ASSERT_EQ(op->Run(), 0);
  // 100 * 60 * 40 for the block and 10 * 10 * 5 for the upright pad.
  EXPECT_NEAR(Volume(op->GetResult()), 240500, 0.01);
}
